/*
 * Checks a compiled dictionary for lines and sections that can't do what they were written for.
 * checkKeywords loads the image by itself and again merged with the base, reports patches that
 * don't fit, and hands both to Checker. That first collects the names in section lists, then
 * checks line by line, which adds the names that rules use, and only then asks of each section
 * whether anything needs it. Doubled lines are looked for last. Findings go into the caller's
 * vector as errors, or as warnings where the third member is false.
 */
#include "lint/kwcheck.h"

#include <algorithm>
#include <array>
#include <set>
#include <span>

#include "compiler/knownsections.h"
#include "dictionary/tqexpr.h"
#include "lint/doublecheck.h"
#include "lint/fieldcheck.h"
#include "lint/livelistcheck.h"
#include "lint/patterncheck.h"
#include "lint/wordcheck.h"

namespace {

// What stands behind a word group's name in the names of its sections.
constexpr std::string_view kGroupEnds[] = {"-aliasgroup", "-subjectgroup", "-group",
                                           "-groupregex", "-aliaswords",   "-subjectwords",
                                           "-words",      "-regex",        "-claims"};
// Takes the first four entries, so their place in kGroupEnds matters: an end inserted among them
// would count as one that can begin a group, and would push "-groupregex" out.
constexpr std::span kFirstGroupEnds(kGroupEnds, 4);  // without these a group finds nothing
// Sections whose words aren't taken from running text.
constexpr SectionName kHeaderRules = "=HeaderRegex";
// For these, faultOfKeywords is told not to expect running text: "100%" passes in HrefWords, while
// "100% free" is reported in Blackwords.
constexpr SectionName kLinkSections[] = {"AddrWords", "HrefWords", "LinkWords", "UnsubWords",
                                         "UnsubStopWords"};

using Digest = std::array<uint8_t, 16>;  // of a section's name

// The 16 bytes copied here have to match the size of Digest, or the copy would run past its end.
Digest nameOf(const TQKFILE& image, const TQKSECTION& section) {
  Digest name;
  std::ranges::copy(image.text(section.nameOffset, 16), name.begin());
  return name;
}

// Keeps references to what it is given, so the source, the merged dictionary, the base and the
// reports must outlive it. The sets named_ and scored_ grow during run() and are complete only
// when its first loop has ended.
class Checker {
 public:
  // `all` is the base with the lines of `own` in it.
  Checker(const KwSource& source, std::shared_ptr<const HSTUFF> own, const HSTUFF& all, const HSTUFF* base,
          std::vector<KwReport>& reports)
      : source_(source), own_(own), file_(own->image()), all_(all), base_(base), reports_(reports) {}

  void run() {
    // The base's lists are read as well as the merged ones, so a name that a patch takes out of a
    // list still counts as asked for.
    noteLists(all_);
    if (base_) noteLists(*base_);
    for (uint32_t i = 0; i < file_.sectionCount; ++i) {
      const TQKSECTION& section = file_.sections()[i];
      if (section.hasDigests()) continue;
      for (const TQKLINE& line : std::span(file_.lines() + section.firstLine, section.lineCount))
        if (line.patchAction <= patchInsert) checkLine(section, line);  // others name lines that are there
    }
    // Needs a loop of its own: a section may be named by a line far behind it, and would be
    // reported as unasked for if it were checked before that line.
    for (uint32_t i = 0; i < file_.sectionCount; ++i) checkSection(i);
  }

 private:
  // Drops empty texts, so that the result of a faultOf function can be passed on without a test.
  void warn(const TQKLINE& line, std::string text) {
    if (!text.empty()) reports_.push_back({source_.placeOfLine(line.id), std::move(text), false});
  }

  // The groups and sections that the lists of a dictionary name.
  void noteLists(const HSTUFF& dictionary) {
    const TQKFILE& image = dictionary.image();
    for (const TQKSECTION& section : std::span(image.sections(), image.sectionCount))
      if (section.kind == kwSectionList)
        for (const TQKLINE& line : dictionary.lines(&section)) {
          const Digest name = digestOf(withoutPlus(dictionary.lineText(line)));
          named_.insert(name);
          // Words of a section listed under a scoring section score by themselves, which is what
          // later allows a "no-" section for them.
          if (asksWords(knownSection(nameOf(image, section)))) scored_.insert(name);
        }
  }

  void checkLine(const TQKSECTION& section, const TQKLINE& line) {
    const TBLOCK text = file_.lineText(line);
    // Null when the engine doesn't know the section by name. Otherwise the start of its example
    // tells which scores belong there: "<-" stands for white evidence, where a score of 9 leads to
    // the advice "<-9>". Rules are left alone up to 99.
    const KnownSection* const known = knownSection(nameOf(file_, section));
    // Rules may also take back what white evidence would earn, but none makes spam alone.
    if (known && known->line[0] == '<' && known->line[1] == '-' &&
        line.score >= (section.kind == kwRules ? 100 : 1))
      warn(line, "speaks against the message: write <-" + std::to_string(line.score) + ">");
    // Lists are left out because checkListed has its own message for a missing score. Lines that
    // begin with "@" open other rules and may go without one.
    if (known && known->line[0] == '<' && !line.score && section.kind != kwSectionList &&
        !text.view().starts_with('@'))
      warn(line, "without a score it changes nothing: write " + scoreOf(*known));
    if (known && section.kind == kwStrings) warn(line, faultOfKey(known->header, text));
    // From here each kind leaves with its own check. What gets past the strings is compiled as a
    // rule or a pattern.
    if (section.kind == kwSectionList) return checkListed(section, line, text);
    if (section.kind == kwKeywords) return checkWords(section, line);
    if (nameOf(file_, section) == SectionName("LiveList").digest())
      return warn(line, line.score ? "the score is written spamscore=" + std::to_string(line.score)
                                   : faultOfLiveList(text));
    if (section.kind == kwStrings) return checkStars(section, line, text);
    // Compiled against the merged dictionary, so that a rule may name a section which only the
    // base has.
    const CompiledLine compiled = own_->compileFor(all_, section, line);
    // Whether the fault is an error hangs on the wording of the message: one with "empty section"
    // in it becomes a warning, since the section may come from another dictionary. Rewording it
    // where rules are parsed would turn these warnings into errors.
    if (const std::string fault = faultOf(section, compiled); !fault.empty()) {
      // The dictionary to which the image is added may have a section that it hasn't.
      const bool elsewhere = fault.find("empty section") != std::string::npos;
      reports_.push_back({source_.placeOfLine(line.id), fault, !elsewhere});
    } else if (compiled.pattern) {
      // In named regexes a blank in front is reported at once, as in "q: wrote"; in other sections
      // only one before "^" is.
      checkPattern(line, *compiled.pattern, section.kind != kwNamedRegexes);
    }
    if (section.kind != kwRules) return;
    if (compiled.rule) checkRule(line, *compiled.rule, nameOf(file_, section) == kHeaderRules.digest());
    // A rule named "@Lottery" opens the section Lottery. The name is noted even when no such
    // section is found, and a section of another kind is reported like a missing one.
    if (compiled.name.empty() || compiled.name.front() != '@') return;
    const TBLOCK name = compiled.name.from(1);
    named_.insert(digestOf(name));
    const TQKSECTION* const opened = all_.sectionByName(name);
    if (!opened || opened->kind != kwRules) warn(line, "opens no section of rules");
  }

  // As the example has it: "<100>".
  static std::string scoreOf(const KnownSection& section) {
    // The callers have seen that the example begins with "<". Without a ">" the sum wraps to 0 and
    // the result is empty.
    const std::string_view line = section.line;
    return std::string(line.substr(0, line.find('>') + 1));
  }

  void checkWords(const TQKSECTION& section, const TQKLINE& line) {
    const auto isThis = [&](const SectionName& name) { return name.digest() == nameOf(file_, section); };
    // A line that fits everything is an error and gets no second report; the finer faults are
    // warnings.
    if (fitsEveryText(file_, line))
      reports_.push_back(
          {source_.placeOfLine(line.id), "fits every text: \"*\" is any word, and \"?\" makes one optional"});
    else
      warn(line, faultOfKeywords(own_, line, std::ranges::any_of(kLinkSections, isThis)));
  }

  void checkStars(const TQKSECTION& section, const TQKLINE& line, TBLOCK text) {
    // The merged section tells whether lines are hashed, so that a patch is judged by the section
    // it changes. If the merged dictionary has none of that name, the section answers for itself.
    const TQKSECTION* const target = all_.sectionByName(sectionName(section));
    if (text.find('*') < 0) return;
    if (knownSection(nameOf(file_, section)) && section.flags & kwHashed)
      warn(line, "whole lines are compared here: what a star would fit needs a rule");
    else if ((target ? target : &section)->flags & kwHashed)
      warn(line, "a star stands for any text in sections with # alone, not with $");
    else if (!fitsItself(text))
      warn(line, "a star stands for any text at the start, at the end or once inside");
  }

  // Whether a text with stars, or its part behind a name, fits what remains without them.
  static bool fitsItself(TBLOCK text) {
    // The text without its stars is the simplest one that the pattern should fit. If even this
    // fails, the stars stand where the matcher doesn't take them as such.
    std::string rest(text.view());
    std::erase(rest, '*');
    // Tries the whole text, then what follows each "=", "|" or ":". "To=*a*" may fail as a whole,
    // but behind the name "*a*" is compared with "a" and fits. Both sides lose the same separator,
    // as only stars were erased, so they stay in step. "*a*b*" has no separator, so one failure
    // decides.
    for (TBLOCK pattern = text; !pattern.empty();) {
      if (matchStarPattern(toBlock(rest), pattern)) return true;
      const size_t name = pattern.view().find_first_of("=|:");
      if (name == std::string_view::npos) break;
      pattern.advance(static_cast<uint32_t>(name) + 1);
      rest.erase(0, rest.find_first_of("=|:") + 1);
    }
    return false;
  }

  // The index is the distance from the first section of file_, so a section of the merged
  // dictionary must not be passed here. It also relies on the source numbering its sections as the
  // image does.
  TBLOCK sectionName(const TQKSECTION& section) const {
    return toBlock(source_.nameOfSection(static_cast<uint32_t>(&section - file_.sections())));
  }

  // Blanks behind a colon or an operator aren't skipped. Some are `meant`.
  void checkPattern(const TQKLINE& line, const REGEX& regex, bool meant) {
    const TBLOCK pattern = regex.pattern();
    if (fitsEveryText(regex))
      reports_.push_back({source_.placeOfLine(line.id), "fits every text: an alternative needs nothing"});
    else if (pattern.view().starts_with(meant ? " ^" : " "))
      warn(line, "the blank in front belongs to the pattern");
    else
      warn(line, faultOfPattern(pattern));
  }

  // The missing name comes first: without it the rest of the line says little. An empty result
  // means that the line is sound, so a failed rule with no message of its own gets "not a rule".
  static std::string faultOf(const TQKSECTION& section, const CompiledLine& line) {
    const bool needsName = section.kind == kwRules || section.kind == kwNamedRegexes;
    if (needsName && line.name.empty())
      return "line without a name, which has letters, digits, \"-\", \".\" and \"@\" alone and a colon "
             "behind it";
    if (line.rule && line.rule->failed) return line.rule->error.empty() ? "not a rule" : line.rule->error;
    return line.pattern && line.pattern->failed() ? line.pattern->getError() : "";
  }

  void checkListed(const TQKSECTION& list, const TQKLINE& line, TBLOCK text) {
    const TBLOCK name = withoutPlus(text);
    const KnownSection* const known = knownSection(nameOf(file_, list));
    // Only the first fault of the name is reported, from the plainest to the finest: a name that
    // exists nowhere, one written with the end of a section, and a group with none of the sections
    // that begin it.
    if (!source_.hasSectionOrGroup(name) && !isInBase(name))
      warn(line, "no section " + std::string(name.view()));
    else if (const std::string group = groupOf(name); known && isForGroups(*known) && !group.empty())
      warn(line, "groups are named without the ends of their sections: " + group);
    else if (known && isForGroups(*known) && !hasSectionFor(all_, name, kFirstGroupEnds))
      warn(line, "never fires: a group begins with [" + std::string(name.view()) + "-Group] or [^" +
                     std::string(name.view()) + "-GroupRegex]");
    // Stands apart from the chain above, so one line can get two reports, one for its name and one
    // for its score.
    if (known && *known->line == '<' && !line.score)
      warn(line, "without a score it takes a message's score away");
  }

  static bool isForGroups(const KnownSection& list) {
    return std::string_view(list.header).ends_with("Groups");
  }

  // Of the name of one of its sections; else empty.
  static std::string groupOf(TBLOCK name) {
    // The ends are written in small letters, so the name is compared folded but cut from the
    // original to keep its capitals. Folding must not change the length: "Loans-Group" has 11
    // characters, the end 6, and "Loans" remains.
    const std::string folded = KwSource::folded(name);
    for (const std::string_view end : kGroupEnds)
      if (folded.ends_with(end)) return std::string(name.first(name.len - end.size()).view());
    return {};
  }

  bool isInBase(TBLOCK name) const {
    return base_ && (base_->sectionByName(name) || hasSectionFor(*base_, name, kGroupEnds));
  }

  // Whether a dictionary has a section of a group with one of the ends.
  static bool hasSectionFor(const HSTUFF& dictionary, TBLOCK group, std::span<const std::string_view> ends) {
    // Appends ends in small letters, and so relies on sectionByName finding [Loans-Group] by
    // "Loans-group".
    return std::ranges::any_of(ends, [&](std::string_view end) {
      return dictionary.sectionByName(toBlock(std::string(group.view()).append(end)));
    });
  }

  void checkRule(const TQKLINE& line, const TQEXPR& rule, bool isForHeader) {
    // Joined criteria hang on `right` and are walked in this loop; what stands in parentheses
    // hangs on `left` and is checked by recursion. The flag for the header is handed down
    // unchanged.
    for (const TQEXPR* criterion = &rule; criterion; criterion = criterion->right.get()) {
      if (criterion->left) checkRule(line, *criterion->left, isForHeader);
      if (isForHeader && isOfBody(criterion->field))
        warn(line, std::string(criterion->variable.view()) +
                       " isn't known yet when the header is read: put the rule into [^=SpamRegex]");
      if (!criterion->section) {
        warn(line, faultOfVariable(*criterion));
        warn(line, faultOfJoint(criterion->value));
        if (!criterion->field2) warn(line, faultOfValue(criterion->field, criterion->value));
        // With blanks on both sides of the operator, as in "Subject = a", the one before the value
        // is taken for a slip. In "Subject= a" it counts as meant.
        checkPattern(line, criterion->regex, !isSpaced(*criterion));
        continue;
      }
      // The section belongs to the merged dictionary, so its name must be read from that image and
      // not from file_.
      named_.insert(nameOf(all_.image(), *criterion->section));
      // With a field the section has to hold texts to compare it with. Without one, as in
      // "0=Own$=Answer", the section holds rules and the value names one of them.
      if (criterion->field && sortOf(criterion->section->kind) != ofTexts)
        warn(line, "never holds: a section of words or rules is compared with no text");
      if (!criterion->field && !hasRule(*criterion->section, criterion->value))
        warn(line, "no rule " + std::string(criterion->value.view()) + " in the section");
    }
  }

  // As in "Subject = x".
  static bool isSpaced(const TQEXPR& criterion) {
    const std::string_view text = criterion.text.view();
    // In "Subject = x" the value " x" has 2 of 11 characters, so `end` is 9. The last character
    // before it that is no operator is the blank at 7, and both blanks are there. In "Subject= x"
    // that character is the "t", and the answer is false. This needs the value to be the tail of
    // the criterion's text.
    const size_t end = text.size() - criterion.value.len, name = text.substr(0, end).find_last_not_of("=<>!");
    return text.substr(end).starts_with(' ') && name != text.npos && text[name] == ' ';
  }

  // Whether a section of rules has one whose name fits.
  bool hasRule(const TQKSECTION& section, TBLOCK pattern) const {
    // The value is a pattern, so "*" fits as soon as there is a named rule. Rules that a patch
    // adds are found too, since the merged lines are searched. A section of another kind has no
    // rule that fits.
    return section.kind == kwRules && std::ranges::any_of(all_.lines(&section), [&](const TQKLINE& line) {
             TBLOCK text = all_.lineText(line);
             return TBLOCK::BlockMatchBuf(TQEXPR::ParseRuleName(text), pattern);
           });
  }

  void checkSection(uint32_t i) {
    const TQKSECTION& section = file_.sections()[i];
    const auto report = [&](std::string text) {
      reports_.push_back({source_.placeOfSection(i), std::move(text), false});
    };
    if (const KnownSection* const known = knownSection(nameOf(file_, section)))
      if (sortOf(*known->header) != sortOf(section.kind) ||
          (*known->header == '$' && !(section.flags & (kwHashed | kwPatch))))
        report("the engine asks for [" + std::string(known->header) + ']');
    if (section.flags & kwPatch) return;  // what it changes lies elsewhere
    if (!isAskedFor(section, source_.nameOfSection(i)))
      report("neither the engine nor a line asks for this section");
    if (base_ && base_->sectionByName(toBlock(source_.nameOfSection(i))))
      report(
          "the built-in dictionary has this section: write [patch NAME], or -a when this one stands alone");
  }

  // Marks and kinds are both reduced to these three, as several marks stand for texts and can't be
  // compared with a kind directly.
  enum Sort { ofRules, ofWords, ofTexts };
  static Sort sortOf(uint16_t kind) {
    return kind == kwRules ? ofRules : kind == kwKeywords || kind == kwSectionList ? ofWords : ofTexts;
  }
  // "&" isn't among the marks of texts and so falls to words, where the other overload puts
  // kwSectionList. The two must agree, or checkSection would report sound sections.
  static Sort sortOf(char mark) {
    if (mark == '^') return ofRules;
    return std::string_view("!#$%*:@").find(mark) == std::string_view::npos ? ofWords : ofTexts;
  }

  bool isAskedFor(const TQKSECTION& section, const std::string& name) const {
    return knownSection(nameOf(file_, section)) || (base_ && base_->sectionByName(toBlock(name))) ||
           isNamed(name) || isOfGroup(name) || isSwitch(name);
  }
  bool isNamed(std::string_view name) const { return named_.contains(digestOf(toBlock(name))); }

  // Compares as the names stand, so they must come folded. Of a name with backslashes only the
  // part behind the last counts; without one npos + 1 is 0 and the whole name is taken.
  bool isOfGroup(std::string_view name) const {
    return std::ranges::any_of(kGroupEnds, [&](std::string_view end) {
      if (!name.ends_with(end)) return false;
      const std::string_view group = name.substr(0, name.size() - end.size());
      return isNamed(group.substr(group.find_last_of('\\') + 1));
    });
  }

  // Rules that switch off a filter, a section of words or a group.
  bool isSwitch(std::string_view name) const {
    // "only-" is accepted for filters alone, "no-" for words and groups too. If Loans is a listed
    // group, "no-loans-regex" passes as its "-regex" section, but "no-loans-group" doesn't.
    const bool off = name.starts_with("no-");
    if (!off && !name.starts_with("only-")) return false;
    const std::string what(name.substr(name.find('-') + 1));
    const auto isFilter = [&](std::string_view filter) { return KwSource::folded(toBlock(filter)) == what; };
    if (std::ranges::any_of(filterNames, isFilter)) return true;
    return off &&
           ((what.ends_with("-regex") && isOfGroup(what)) || scored_.contains(digestOf(toBlock(what))) ||
            asksWords(knownSection(digestOf(toBlock(what)))));
  }

  // Whether the engine scores the words of a section, or of those that it lists.
  static bool asksWords(const KnownSection* section) {
    // A known list of groups has "&" in its header and is ruled out, though sortOf counts it as
    // words. A section of words that is written as a list, as [&Blackwords], still passes, since
    // its known header has no mark.
    return section && *section->header != '&' && sortOf(*section->header) == ofWords;
  }

  static TBLOCK withoutPlus(TBLOCK name) {
    return !name.empty() && name.front() == '+' ? name.from(1) : name;
  }
  static Digest digestOf(TBLOCK name) { return SectionName(name).digest(); }

  const KwSource& source_;
  TQXDICO own_;
  const TQKFILE& file_;
  const HSTUFF& all_;
  const HSTUFF* const base_;
  std::vector<KwReport>& reports_;
  std::set<Digest> named_;   // sections and groups that lines name
  std::set<Digest> scored_;  // sections whose words score by themselves
};

}  // namespace

void checkKeywords(const KwSource& source, const BLOCK& image, const HSTUFF* base,
                   std::vector<KwReport>& reports) {
  BLOCK copy, merged;
  // load takes over the block it gets, so it is given a copy and the caller's image stays whole.
  copy.add(image.block());
  const std::shared_ptr<const HSTUFF> own = HSTUFF::load(std::move(copy));
  if (!own) return reports.push_back({"image", "not valid"});
  TKwObj merger;
  // The image has to be added before the base: the loop below takes problems of image 0 for those
  // of `source`, whose lines alone placeOfLine can find.
  merger.AddKwFile(&own->image());
  if (base) merger.AddKwFile(&base->image());
  merger.ApplyPatch();
  // Without a base its sections are missing.
  for (const TKwObj::Problem& problem : merger.problems())
    if (!problem.image && problem.line != problem.none && (base || !problem.isOrphan))
      reports.push_back({source.placeOfLine(problem.line),
                         problem.text + (problem.isOrphan ? "; new ones begin without \"patch\"" : ""),
                         false});
  merger.WriteToStream(merged);
  // The merged dictionary must live as long as the Checker and checkDoubles, which only refer to
  // it.
  if (const auto all = HSTUFF::load(std::move(merged))) {
    Checker(source, own, *all, base, reports).run();
    checkDoubles(source, own->image(), *all, base, reports);
  }
}
