/*
 * Keeps compiled patterns under their own text, so that a later lookup costs one hash.
 * addCompiledRegex asks find first and stores a form only after compile_pattern succeeded, so an
 * entry has at least one form and none is ever replaced. The pointers that find hands out
 * therefore hold until the pool is destroyed.
 */
#include "regex/regexpool.h"

#include <string>
#include <unordered_map>

#include "regex/compile.h"

namespace {

constexpr const char* kHardCoded[] = {
#define HARD_CODED_REGEX(name, pattern) pattern,
#include "regex/hardcoded_regexes.inc"
#undef HARD_CODED_REGEX
};

}  // namespace

struct REGEXPOOL::Table {
  // A pattern compiled with its groups, without them, or both.
  struct Forms {
    std::unique_ptr<zb_regex> withGroups, plain;
  };
  struct Hash : std::hash<std::string_view> {
    using is_transparent = void;
  };
  // The transparent hash and comparison let find look up a string_view without building a string.
  std::unordered_map<std::string, Forms, Hash, std::equal_to<>> patterns;
};

REGEXPOOL::REGEXPOOL() : table_(std::make_unique<Table>()) {}
REGEXPOOL::~REGEXPOOL() = default;

void REGEXPOOL::addCompiledRegex(TBLOCK pattern, zb_reg_errcode_t& err, bool noSubmatch) {
  err = ZB_REG_OK;
  // An empty pattern leaves err at ZB_REG_OK though nothing is added.
  if (pattern.empty() || find(pattern, noSubmatch)) return;
  auto re = std::make_unique<zb_regex>();
  noSubmatch = noSubmatch && pattern.find('(') >= 0;  // else both forms are the same
  err = compile_pattern(*re, pattern.view(), noSubmatch ? ZB_REG_NOSUBMATCH : 0);
  if (err) return;
  Table::Forms& forms = table_->patterns[std::string(pattern.view())];
  (noSubmatch ? forms.plain : forms.withGroups) = std::move(re);
}

void REGEXPOOL::addAllHardCodedRegexes() {
  zb_reg_errcode_t ignored;
  for (const char* pattern : kHardCoded) addCompiledRegex(toBlock(pattern), ignored);
}

const zb_regex* REGEXPOOL::find(TBLOCK pattern, bool noSubmatch) const {
  const auto found = table_->patterns.find(pattern.view());
  if (found == table_->patterns.end()) return nullptr;
  const Table::Forms& forms = found->second;
  // Null if the text was added without groups alone and groups are wanted; addCompiledRegex then
  // adds that form.
  return (noSubmatch && forms.plain ? forms.plain : forms.withGroups).get();
}

uint32_t REGEXPOOL::count() const {
  // Counts texts: one kept in both forms counts once.
  return static_cast<uint32_t>(table_->patterns.size());
}
