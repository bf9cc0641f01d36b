// What a compound file holds, once its structure is read.
#pragma once

#include "office/analysis.h"
#include "office/compound.h"

void process_compound_document(compound_document_s& document, Analysis& analysis);
