/*
 * Checks a keyword image, indexes it and answers lookups in it by section name, text, pattern or
 * digest. `load` validates the image, keeps its buffer, builds an `Index` over it and only then
 * adds the word groups, which are built from the finished HSTUFF. The `Index` leads from the
 * digest of a section's name to its number and keeps, under the same number, the tables that this
 * kind of section calls for. A lookup goes from name to section to table and ends at a line inside
 * the image, so the line pointers that it returns hold only as long as the HSTUFF.
 */
#include "dictionary/hstuff.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "core/asciirun.h"
#include "core/compare.h"
#include "core/lasting.h"
#include "dictionary/domainwords.h"
#include "dictionary/patternlist.h"
#include "dictionary/regexfields.h"
#include "dictionary/ruleneeds.h"
#include "dictionary/tqexpr.h"
#include "dictionary/wordgroup.h"
#include "ostrel.h"

namespace {

// The constructor builds an `Index` on this image, so `image_` and `index_` are usable even before
// `load` has put real ones in their place.
constexpr TQKFILE kNoImage{{'Q', 'X', 'K', 'W'}, 60, 60, 0, 60, 0, 60, 0, 60, 0, 60, 0, 60, 0, 60};

// How deep lists of sections may nest, and how many lines all lists may have once those that they name are
// put in their places.
constexpr uint32_t kMaxListDepth = 8;
// 65,536 lines, shared by the lists of one dictionary: once for their members and once more for
// their word groups. Depth alone is no sufficient limit, because repeated names multiply: 100
// lines on each of three levels already make a million.
constexpr uint32_t kMaxListLines = 1 << 16;

// Up to 64 lines `findLabelled` goes through the section itself; from 65 on the `Index` builds a
// PatternList for it.
constexpr uint32_t kFewStrings = 64;  // that are compared in turn

HSTUFF::Lines linesOf(const TQKFILE& image, const TQKSECTION& section) {
  const TQKLINE* first = image.lines() + section.firstLine;
  return {first, first + section.lineCount};
}

// Entry i belongs to term i of the image, so nothing may be left out or reordered here.
std::vector<NeededLetters> lettersOfTerms(const TQKFILE& image) {
  std::vector<NeededLetters> letters;
  letters.reserve(image.termCount);
  for (uint32_t i = 0; i < image.termCount; ++i) letters.emplace_back(image, image.terms()[i]);
  return letters;
}

std::vector<uint64_t> spellingsOfWords(const TQKFILE& image) {
  std::vector<uint64_t> spellings;
  spellings.reserve(image.wordCount);
  for (uint32_t i = 0; i < image.wordCount; ++i)
    spellings.push_back(neededSpelling(image.word(image.words()[i])));
  return spellings;
}

// Of a line "pattern" or "label|pattern".
TBLOCK patternOf(TBLOCK line) {
  // In "ab|c*" the bar is at 2, so the pattern starts at 3 and is "c*". Without a bar the whole
  // line is the pattern.
  const int64_t bar = line.find('|');
  return bar < 0 ? line : line.from(static_cast<uint32_t>(bar) + 1);
}

// An empty pattern, as in a line "label|", fits nothing, not even an empty text.
bool fitsPattern(TBLOCK text, TBLOCK pattern) {
  return !pattern.empty() && matchStarPattern(text, pattern);
}

// Turns the number that `hashLines` stored back into the address of a line. It starts as 0, so a
// section without such a table gives null.
const TQKLINE* lineIn(const HASHTAB* table, TBLOCK key) {
  uintptr_t line = 0;
  if (table) table->find(key, line);
  return reinterpret_cast<const TQKLINE*>(line);
}

std::string lowerCase(TBLOCK name) {
  std::string lower(name.view());
  // The cast is needed because char may be signed: a byte from 0x80 on would then index in front
  // of the table.
  for (char& c : lower) c = static_cast<char>(syntax::fold[static_cast<uint8_t>(c)]);
  return lower;
}

struct FieldNumbers : HASHTAB {
  FieldNumbers() {
    flags = asciiLower;
    // Stored from 1, which leaves 0 to mean that a name is no field.
    for (int i = 0; i < kRegexFieldCount; ++i) insert(toBlock(regexFieldNames[i]), i + 1);
  }
};

}  // namespace

// Keeps a reference to the image and addresses inside it, so the image must stay in place as long
// as the `Index` lives.
struct HSTUFF::Index {
  // Works in two steps: first the sections get their slots and tables, then lists are followed and
  // "DomainWords" is read. The second step needs the first one complete, since a list may name a
  // section that comes after it.
  explicit Index(const TQKFILE& file)
      : image(file),
        termLetters(lettersOfTerms(file)),
        spellings(spellingsOfWords(file)),
        byName(std::bit_ceil(file.sectionCount * 8ull + 1)),  // most that are asked for aren't there
        bySection(file.sectionCount) {
    for (uint32_t i = 0; i < image.sectionCount; ++i) {
      const TQKSECTION& section = image.sections()[i];
      // Without a slot no lookup by name finds the section, and it gets no tables either.
      if (!section.lineCount || section.flags & kwPatch) continue;
      uint32_t& slot = byName[slotOf(nameOf(section))];
      if (slot) continue;  // the first of a name counts
      slot = i + 1;
      if (section.kind == kwKeywords)
        bySection[i].keys = std::make_unique<KeyIndex>(image, section, termLetters, marks);
      if (section.kind == kwRules) bySection[i].rules = rulesByName(section);
      if (section.kind == kwStrings && !(section.flags & kwHashed) && section.lineCount > kFewStrings) {
        bySection[i].patterns = std::make_unique<PatternList>(fitsPattern);
        // Every line gives one pattern, an empty one too, because `findLabelled` takes the index
        // of a pattern for the index of its line.
        for (const TQKLINE& line : linesOf(image, section))
          bySection[i].patterns->append(patternOf(image.lineText(line)).trimmed());
      }
      if (section.flags & kwHashed && !section.hasDigests()) {
        bySection[i].texts = hashLines(section, HASHTAB::asciiLower);
        const auto hasAccents = [&](const TQKLINE& line) { return !isAscii(image.lineText(line)); };
        // The first table folds accents away, so "PR\xCFX" finds "prix" there. A second one that
        // keeps them apart is only needed where a line has some; `hashedFindName` manages without
        // it otherwise.
        if (section.kind != kwDigests && std::ranges::any_of(linesOf(image, section), hasAccents))
          bySection[i].names = hashLines(section, HASHTAB::lower);
      }
    }
    // All lists draw on this one budget: an early list can use it up, and later ones then stay
    // short or empty.
    uint32_t budget = kMaxListLines;
    for (uint32_t i = 0; i < image.sectionCount; ++i)
      if (image.sections()[i].kind == kwSectionList)
        addMembers(image.sections()[i], nullptr, budget, bySection[i].members);
    if (const TQKSECTION* names = section("DomainWords"); names && names->kind == kwStrings)
      for (const TQKLINE& line : linesOf(image, *names)) domainWords.add(line, image.lineText(line));
  }

  // An invalid name and a free slot both give 0 and thus null; otherwise the 1 that was added in
  // the constructor is taken off again.
  const TQKSECTION* section(const SectionName& name) const {
    const uint32_t number = name.valid() ? byName[slotOf(name.digest().data())] : 0;
    return number ? image.sections() + number - 1 : nullptr;
  }

  struct NamedRule {
    std::string name;  // in small letters
    const TQKLINE* line;
  };
  // What only some kinds of sections have.
  struct Extras {
    std::unique_ptr<HASHTAB> texts;
    std::unique_ptr<HASHTAB> names;         // the same lines with their accents, if they have any
    std::unique_ptr<PatternList> patterns;  // of many strings with stars
    std::unique_ptr<KeyIndex> keys;
    std::vector<Member> members;
    std::vector<WordGroup> groups;
    std::vector<NamedRule> rules;  // by their names
  };
  // The section must be one of this image's own and not null, since its place is computed from its
  // address.
  const Extras& extras(const TQKSECTION* section) const { return bySection[section - image.sections()]; }

  // Not done in the constructor, because each group is built from the HSTUFF, whose `index_` must
  // be set by then. Call it once: a second call would append the same groups again.
  void addWordGroups(const HSTUFF& owner) {
    uint32_t budget = kMaxListLines;
    for (uint32_t i = 0; i < image.sectionCount; ++i)
      if (const TQKSECTION& section = image.sections()[i]; section.kind == kwSectionList)
        for (const TQKLINE& line : linesOf(image, section))
          bySection[i].groups.emplace_back(owner, image.lineText(line), budget);
  }

  const TQKFILE& image;
  const std::vector<NeededLetters> termLetters;
  const std::vector<uint64_t> spellings;
  SectionMarks marks;
  DomainWords domainWords;

 private:
  const uint8_t* nameOf(const TQKSECTION& section) const { return image.text(section.nameOffset, 16).ptr; }

  // The slot of a name, or the free one where it belongs. A digest is its own hash.
  size_t slotOf(const uint8_t* digest) const {
    const size_t mask = byName.size() - 1;
    uint32_t hash;
    std::memcpy(&hash, digest, sizeof hash);
    // A taken slot sends the search on to the next, around the end: with 32 slots the hash 63
    // starts at 31 and, if another name sits there, goes on at 0.
    size_t i = hash & mask;
    while (byName[i] && std::memcmp(nameOf(image.sections()[byName[i] - 1]), digest, 16) != 0)
      i = (i + 1) & mask;
    return i;
  }

  std::unique_ptr<HASHTAB> hashLines(const TQKSECTION& section, HASHTAB::Fold fold) const {
    auto table = std::make_unique<HASHTAB>();
    // Digests are bytes, not letters: folding them would make different digests equal.
    table->flags = section.kind == kwDigests ? HASHTAB::exact : fold;
    // Twice the room: most texts aren't there, and each slot that is taken costs another look.
    table->setCapacity(static_cast<int32_t>(std::min(2 * uint64_t{section.lineCount}, uint64_t{INT32_MAX})));
    for (const TQKLINE& line : linesOf(image, section))
      table->insert(image.lineText(line), reinterpret_cast<uintptr_t>(&line));
    return table;
  }

  std::vector<NamedRule> rulesByName(const TQKSECTION& section) const {
    std::vector<NamedRule> rules;
    for (const TQKLINE& line : linesOf(image, section)) {
      TBLOCK rule = image.lineText(line);
      rules.push_back({lowerCase(TQEXPR::ParseRuleName(rule)), &line});
    }
    // The order lets `rulesNamed` use a binary search. Rules without a name stand under the empty
    // one, in front.
    std::ranges::sort(rules, {}, &NamedRule::name);
    return rules;
  }

  // The lists that are being followed, innermost first.
  struct Path {
    const TQKSECTION* list;
    const Path* up;
    uint32_t depth;
    // Follows the calls of `addMembers` that are still open; each keeps its `Path` on the stack
    // while it recurses.
    bool has(const TQKSECTION* other) const { return list == other || (up && up->has(other)); }
  };
  // The outermost list has depth 1 and another is entered only from a depth below 8, so at most
  // eight are open at once. Only lists on the open path are held back: one that is named twice in
  // a row is expanded twice, and the budget bounds that. A line costs one even when no section has
  // its name.
  void addMembers(const TQKSECTION& list, const Path* up, uint32_t& budget, std::vector<Member>& out) const {
    const Path path{&list, up, up ? up->depth + 1 : 1};
    for (const TQKLINE& line : linesOf(image, list)) {
      if (!budget) return;
      --budget;
      const TBLOCK name = image.lineText(line);
      const TQKSECTION* member = section(SectionName(name));
      if (!member) continue;
      if (member->kind != kwSectionList)
        out.push_back({member, name});
      else if (path.depth < kMaxListDepth && !path.has(member))
        addMembers(*member, &path, budget, out);
    }
  }

  // At least eight slots for each section, rounded up to a power of two so that a mask can replace
  // the division: 3 sections give 25 and thus 32 slots, none gives 1. A free slot therefore always
  // remains, and the search in `slotOf` ends.
  std::vector<uint32_t> byName;  // section numbers + 1, 0 for a free slot
  std::vector<Extras> bySection;
};

// Defined here, where TQEXPR is a complete type: the header only declares it, and a unique_ptr
// can't delete an incomplete one. The same holds for `Index` and RuleNeeds in ~HSTUFF.
CompiledLine::CompiledLine() = default;
CompiledLine::CompiledLine(CompiledLine&&) noexcept = default;
CompiledLine& CompiledLine::operator=(CompiledLine&&) noexcept = default;
CompiledLine::~CompiledLine() = default;

HSTUFF::HSTUFF() : image_(&kNoImage), index_(std::make_unique<Index>(kNoImage)) {}
HSTUFF::~HSTUFF() = default;

const std::shared_ptr<const HSTUFF>& HSTUFF::none() {
  return lasting([] {
    // Uses new because the constructor is private, and make_shared couldn't call it.
    return std::make_unique<const std::shared_ptr<const HSTUFF>>(std::shared_ptr<const HSTUFF>(new HSTUFF));
  });
}

// The move must leave the bytes where they are, because `image_` and the index go on using the
// address that `setupKeywords` returned. The new index has to be in place before `addWordGroups`
// hands the HSTUFF to the groups.
std::shared_ptr<HSTUFF> HSTUFF::load(BLOCK image) {
  const TQKFILE* file = setupKeywords(image);
  if (!file) return nullptr;
  std::shared_ptr<HSTUFF> loaded(new HSTUFF);
  loaded->buffer_ = std::move(image);
  loaded->image_ = file;
  loaded->index_ = std::make_unique<Index>(*file);
  loaded->index_->addWordGroups(*loaded);
  return loaded;
}

std::shared_ptr<HSTUFF> HSTUFF::loadFile(const char* path) {
  return load(BLOCK(path));
}

const TQKSECTION* HSTUFF::sectionByName(const SectionName& name) const {
  return index_->section(name);
}

HSTUFF::Lines HSTUFF::lines(const TQKSECTION* section) const {
  return section && !section->hasDigests() ? linesOf(*image_, *section) : Lines{nullptr, nullptr};
}

std::span<const HSTUFF::Member> HSTUFF::members(const TQKSECTION* list) const {
  if (!list) return {};
  return index_->extras(list).members;
}

const KeyIndex* HSTUFF::keyIndex(const TQKSECTION* section) const {
  return section ? index_->extras(section).keys.get() : nullptr;
}

std::span<const WordGroup> HSTUFF::wordGroups(const TQKSECTION* list) const {
  if (!list) return {};
  return index_->extras(list).groups;
}

// The part before the star selects a range of the sorted names, and `matchBuf` then decides. With
// the names "", "ab", "ab", "ab-c", "abc" and "bb", the pattern "aB*" starts at the first "ab" and
// stops at "bb". A pattern that begins with a star has an empty start and so walks through all
// names.
std::vector<const TQKLINE*> HSTUFF::rulesNamed(const TQKSECTION* section, TBLOCK pattern) const {
  std::vector<const TQKLINE*> fitting;
  if (!section) return fitting;
  const auto& rules = index_->extras(section).rules;
  // Without a star find returns npos, which becomes the largest uint32_t, so the start is the
  // whole pattern and `isWhole` holds.
  const std::string start = lowerCase(pattern.first(static_cast<uint32_t>(pattern.view().find('*'))));
  const bool isWhole = start.size() == pattern.len;
  for (auto rule = std::ranges::lower_bound(rules, start, {}, &Index::NamedRule::name);
       rule != rules.end() && (isWhole ? rule->name == start : rule->name.starts_with(start)); ++rule)
    if (syntax::matchBuf(toBlock(rule->name), pattern)) fitting.push_back(rule->line);
  // Addresses rise with the place in the image, so this brings back the order of the lines.
  std::ranges::sort(fitting);
  return fitting;
}

const DomainWords& HSTUFF::domainWords() const {
  return index_->domainWords;
}

const SectionMarks& HSTUFF::sectionMarks() const {
  return index_->marks;
}

std::span<const NeededLetters> HSTUFF::termLetters() const {
  return index_->termLetters;
}

std::span<const uint64_t> HSTUFF::spellings() const {
  return index_->spellings;
}

void HSTUFF::getLineText(const TQKLINE& line, bool withScore, STR& out) const {
  appendLineText(*image_, line, withScore, out);
}

void HSTUFF::sectionToBlockList(const SectionName& section, TBLOCKVECT& out) const {
  out.empty();
  for (const TQKLINE& line : lines(sectionByName(section))) out.append(lineText(line));
}

// `BlockToken` leaves only the value in `text` when the key fits. The first line with the key
// counts.
TBLOCK HSTUFF::stringValue(const SectionName& section, const char* key) const {
  const TQKSECTION* found = sectionByName(section);
  if (!found || found->kind != kwStrings || !key) return {};
  for (const TQKLINE& line : lines(found)) {
    TBLOCK text = lineText(line);
    if (TBLOCK::BlockToken(text, key, '=')) return text;
  }
  return {};
}

// An id counts through the whole image: with a `firstLine` of 3 the line with id 4 has place 1.
// The line must belong to the section, or the difference means nothing.
int32_t HSTUFF::lineIndex(const SectionName& section, const TQKLINE* line) const {
  const TQKSECTION* found = sectionByName(section);
  return found && line ? static_cast<int32_t>(line->id - found->firstLine) : -1;
}

// A section of kind kwDigests holds MD5 digests instead of texts, so the text is hashed first.
// Nothing is folded before that: "B.EXAMPLE" doesn't find "b.example".
const TQKLINE* HSTUFF::hashedFind(const TQKSECTION* section, TBLOCK text) const {
  if (!section || text.empty()) return nullptr;
  if (section->kind != kwDigests) return findHashed(section, text);
  const MD5::Digest digest = MD5::digest(text);
  return findHashed(section, {sizeof digest, digest.data()});
}

// Takes the key in the form that the table holds: for kwDigests a ready digest, not a text.
const TQKLINE* HSTUFF::findHashed(const TQKSECTION* section, TBLOCK key) const {
  return section ? lineIn(index_->extras(section).texts.get(), key) : nullptr;
}

// A hashed section without the `names` table has no line with accents, so a name with one can't be
// listed. `hashedFind` would fold it and find the plain spelling, hence the test. Digests are
// compared exactly and don't need it.
const TQKLINE* HSTUFF::hashedFindName(const TQKSECTION* section, TBLOCK name) const {
  const HASHTAB* const names = section ? index_->extras(section).names.get() : nullptr;
  if (names) return lineIn(names, name);
  const bool isExact = section && section->kind == kwDigests;
  return isExact || isAscii(name) ? hashedFind(section, name) : nullptr;
}

const TQKLINE* HSTUFF::hashedFindMD5Key(const SectionName& section, TBLOCK digest) const {
  const TQKSECTION* found = sectionByName(section);
  return found && found->kind == kwDigests && digest.len == 16 ? findHashed(found, digest) : nullptr;
}

const TQKLINE* HSTUFF::hashedFindFromBlockList(const SectionName& section, const TBLOCKVECT& items,
                                               uint32_t n, bool domainOnly) const {
  const TQKSECTION* found = sectionByName(section);
  if (!found) return nullptr;
  n = std::min(n, items.count());
  for (uint32_t i = 0; i < n; ++i) {
    TBLOCK item = items[i];
    if (domainOnly) item = toBlock(item.view().substr(item.view().rfind('@') + 1));  // all without an "@"
    if (const TQKLINE* line = hashedFindName(found, item)) return line;
  }
  return nullptr;
}

// Looks the items up as they are, so for kwDigests they must be digests already. The order of the
// items decides, not that of the lines.
const TQKLINE* HSTUFF::findFirstHashed(const SectionName& section, const TBLOCKVECT& items) const {
  const TQKSECTION* found = sectionByName(section);
  for (TBLOCK item : items)
    if (const TQKLINE* line = findHashed(found, item)) return line;
  return nullptr;
}

bool HSTUFF::fitsLabelled(TBLOCK text, const TQKLINE& line) const {
  return fitsPattern(text, patternOf(lineText(line)));
}

// Expects a section, not null, because `extras` computes a place from the pointer.
const TQKLINE* HSTUFF::findLabelled(const TQKSECTION* section, TBLOCK text) const {
  if (const PatternList* const patterns = index_->extras(section).patterns.get()) {
    const std::optional<uint32_t> found = patterns->findIndex(text);
    return found ? lines(section).begin() + *found : nullptr;
  }
  const Lines all = lines(section);
  const TQKLINE* const found =
      std::ranges::find_if(all, [&](const TQKLINE& line) { return fitsLabelled(text, line); });
  return found == all.end() ? nullptr : found;
}

void HSTUFF::getVersion(STR& out) const {
  const std::string_view engine = ostrel_engine_version;
  const TBLOCK dictionary = stringValue("param", "version");
  if (dictionary.empty()) {
    out += engine;
    return;
  }
  out.add(dictionary);
  const auto release = [](std::string_view version) {
    return toBlock(version.substr(0, version.rfind('.')));
  };
  // Only what stands before the last dot is compared: 01.423.15 and 01.423.00 agree, 01.424.02 and
  // 01.423.00 don't. A version without a dot is compared whole.
  if (!TBLOCK::EqualFolded(release(engine), release(dictionary.view()), TBLOCK::UpperConvTable))
    out.append(" (").append(engine) += ')';
}

// The argument changes only for a header field: "@Subject" becomes "Subject", while a lone "@"
// becomes empty and gives 0. Other names are looked up without regard to case, and unknown ones
// give 0.
int HSTUFF::getRegexField(TBLOCK& name) {
  if (name.empty()) return 0;
  if (name.front() == '@') {
    name.advance(1);
    return name.empty() ? 0 : regexField("@Hdr");
  }
  const FieldNumbers& numbers = lasting([] { return std::make_unique<const FieldNumbers>(); });
  uintptr_t number;
  numbers.find(name, number);
  return static_cast<int>(number);
}

// The number k from `getRegexField` belongs to n = k - 1 here.
TBLOCK HSTUFF::getRegexFieldName(int n) {
  return n >= 0 && n < kRegexFieldCount ? toBlock(regexFieldNames[n]) : TBLOCK{};
}
