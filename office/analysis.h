// What the steps of one analysis share.
#pragma once

#include <memory>

#include "office/config.h"
#include "toolkit/budget.h"
#include "toolkit/vbadecompress.h"

struct Analysis {
  std::shared_ptr<const office_config_s> config = office_config();
  Budget budget;  // of the whole document, with all documents inside it
  Budget macros{kMacroSources};
};
