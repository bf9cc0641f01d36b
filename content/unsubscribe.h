// UnsubLinks: the links of a body that unsubscribe. Each link is noted when it is met, with the text before
// it; which ones unsubscribe is told when somebody asks.
#pragma once

#include <string>
#include <vector>

#include "core/strvect.h"
#include "core/tblockvect.h"
#include "dictionary/tqxdico.h"

class UnsubLinks {
 public:
  // Copies the URL, since adding a link decodes it in place, but not the text before it.
  void add(TBLOCK url, TBLOCK before);
  // Appends the links that unsubscribe and the words that tell so.
  void find(TQXDICO& dico, STRVECT& urls, TBLOCKVECT& texts) const;
  void clear();

 private:
  struct Link {
    size_t start, end;  // in urls_
    TBLOCK before;
  };
  std::vector<Link> links_;
  std::string urls_;
};
