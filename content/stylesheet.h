// The rules of STYLE elements: colours and font sizes by tag, class and id.
#pragma once

#include <array>
#include <vector>

#include "content/htmllexer.h"
#include "core/tblock.h"
#include "core/uniqueindex.h"

inline constexpr uint32_t ssfMulti = 1;   // the selector had a combinator
inline constexpr uint32_t ssfPseudo = 2;  // or a pseudo-class

// One rule for one selector. Colours and sizes: -1 not set; bgColor -2 a background image.
struct TSTYLEITEM {
  explicit TSTYLEITEM(TBLOCK selector);
  void setSelector(TBLOCK part);

  THTMLTAG tag = htUnknown;  // htUnknown: any
  TBLOCK className, id;
  int32_t color = -1, bgColor = -1;
  int16_t fontSize = -1;
  uint32_t flags = 0;
};

// The rules of a body. Of rules for the same tags only the last to set a value counts, so no more is kept and
// a tag finds its values at once, however many rules there are.
class TSTYLEITEMVECT {
 public:
  void add(const TSTYLEITEM& rule);
  void clear() { *this = {}; }
  // Overwrites the values that rules set for such a tag; -2 where it is uncertain whether a rule applies.
  void getValues(THTMLTAG tag, TBLOCK className, TBLOCK id, int32_t& color, int32_t& bgColor,
                 int16_t& fontSize);
  bool hasClasses() const { return !classes_.entries.empty(); }
  bool hasIds() const { return !ids_.entries.empty(); }

 private:
  struct Setter {
    int32_t value = 0;
    uint32_t order = 0;  // place of its rule among all, from 1; 0: none
  };
  struct Look {
    THTMLTAG tag;
    std::array<Setter, 3> setters;  // of colour, background and font size
  };
  using Looks = std::vector<Look>;  // one for each tag that the rules name
  struct Names {
    struct Entry {
      TBLOCK name;
      Looks looks;
    };
    std::vector<Entry> entries;
    UniqueIndex index;
    Looks* find(TBLOCK name);
  };

  Looks tags_;  // of rules without a class
  Names classes_, ids_;
  uint32_t count_ = 0;
};
