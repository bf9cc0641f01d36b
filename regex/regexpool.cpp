#include "regex/regexpool.h"

#include "core/hashfile.h"
#include "regex/compile.h"

namespace {

constexpr const char* kHardCoded[] = {
#define HARD_CODED_REGEX(name, pattern) pattern,
#include "regex/hardcoded_regexes.inc"
#undef HARD_CODED_REGEX
};

// A pattern compiled with its groups, without them, or both. Zero when new.
struct Forms {
  zb_regex* withGroups;
  zb_regex* plain;
};

}  // namespace

struct REGEXPOOL::Table {
  HASHFILE patterns;  // to Forms

  Table() {
    patterns.setRecSize(sizeof(Forms));
    patterns.setCapacity(4096);
  }
  ~Table() {
    for (int32_t i = patterns.first(); i >= 0; patterns.next(i)) {
      const Forms* forms = at(i);
      zb_regfree(forms->withGroups);
      zb_regfree(forms->plain);
    }
  }
  Forms* at(int32_t slot) const { return reinterpret_cast<Forms*>(patterns.getData(slot)); }
};

REGEXPOOL::REGEXPOOL() : table_(std::make_unique<Table>()) {}
REGEXPOOL::~REGEXPOOL() = default;

void REGEXPOOL::addCompiledRegex(TBLOCK pattern, zb_reg_errcode_t& err, bool noSubmatch) {
  err = ZB_REG_OK;
  if (pattern.empty() || find(pattern, noSubmatch)) return;
  auto re = std::make_unique<zb_regex>();
  noSubmatch = noSubmatch && pattern.find('(') >= 0;  // else both forms are the same
  err = compile_pattern(*re, pattern.view(), noSubmatch ? ZB_REG_NOSUBMATCH : 0);
  uintptr_t record = 0;
  if (err || !table_->patterns.insertData(pattern, record)) return;
  auto* forms = reinterpret_cast<Forms*>(record);
  (noSubmatch ? forms->plain : forms->withGroups) = re.release();
}

void REGEXPOOL::addAllHardCodedRegexes() {
  zb_reg_errcode_t ignored;
  for (const char* pattern : kHardCoded) addCompiledRegex(toBlock(pattern), ignored);
}

const zb_regex* REGEXPOOL::find(TBLOCK pattern, bool noSubmatch) const {
  const int32_t slot = table_->patterns.findKey(pattern);
  if (slot < 0) return nullptr;
  const Forms& forms = *table_->at(slot);
  return noSubmatch && forms.plain ? forms.plain : forms.withGroups;
}

uint32_t REGEXPOOL::count() const {
  return static_cast<uint32_t>(table_->patterns.count());
}

uint32_t REGEXPOOL::space() const {
  return table_->patterns.space();
}
