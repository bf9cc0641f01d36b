/*
 * Counts, for one message at a time, how often the lines of a dictionary matched, and adds up
 * their scores. The dictionary is only read, while the counters live in this object, one per line.
 * Init ties the two together, addMatch records hits, the scoring functions read them, and
 * clearcounts makes room for the next message. matched_ holds the ids of lines with a match, so
 * keyword sections can be listed without a walk through their lines.
 */
#include "dictionary/tqxdico.h"

#include <algorithm>

#include "dictionary/tqexpr.h"

TQXDICO::TQXDICO(std::shared_ptr<const HSTUFF> index, const REGEXPOOL* pool) {
  Init(std::move(index), pool);
}

void TQXDICO::Init(std::shared_ptr<const HSTUFF> index, const REGEXPOOL* pool) {
  pool_ = pool;
  // Lines compiled here depend on the dictionary and the pool, so they go even when the dictionary
  // stays. In that case the counters are kept, and use counts carry on.
  compiledHere_.clear();
  clearcounts();
  if (index_ == index) return;
  // First, since memory may run out: counters that are too many do no harm.
  counters_.assign(index ? index->image().lineCount : 0, {});
  index_ = std::move(index);
}

const HSTUFF& TQXDICO::index() const {
  return index_ ? *index_ : *HSTUFF::none();
}

void TQXDICO::addMatch(const TQKLINE& line, uint16_t times) {
  // The id is stored only when the count leaves 0, which keeps it from being listed twice. The sum
  // is capped, not wrapped: 65000 + 1000 gives 65535. A count that wrapped to 0 would let the id
  // in again.
  uint16_t& match = counters(line).match;
  if (!match && times) matched_.push_back(line.id);
  match = static_cast<uint16_t>(std::min<uint32_t>(uint32_t{match} + times, UINT16_MAX));
}

std::vector<uint32_t> TQXDICO::matched(const TQKSECTION& section) {
  std::vector<uint32_t> lines;
  if (section.kind == kwRules) {
    for (const TQKLINE& line : index().lines(&section))
      if (counters(line).match) lines.push_back(line.id);
  } else {
    // One unsigned comparison tests both ends: with firstLine 10, id 9 wraps to 4294967295 and is
    // left out. The ids arrive in order of matching, so they are sorted into line order.
    std::ranges::copy_if(matched_, std::back_inserter(lines),
                         [&](uint32_t line) { return line - section.firstLine < section.lineCount; });
    std::ranges::sort(lines);
  }
  return lines;
}

void TQXDICO::clearcounts() {
  matched_.clear();
  // Counters are not touched for each new message. They are all reset only when the message number
  // wraps to 0, before numbers repeat.
  if (!++message_) std::fill(counters_.begin(), counters_.end(), LineCounters{});
}

uint16_t TQXDICO::nextSearch() {
  // 0 is never handed out, as it marks a counter without a failed search. After a wrap old marks
  // are wiped, so that none equals a new number.
  if (!++searches_) {
    for (KwCounters& c : counters_) c.failedSearch = 0;
    ++searches_;
  }
  return searches_;
}

void TQXDICO::clearUseCount(const TQKSECTION* section) {
  if (!section)
    for (KwCounters& c : counters_) c.use = 0;
  for (const TQKLINE& line : index().lines(section)) counters(line).use = 0;
}

void TQXDICO::clearTipCount(const TQKSECTION* section) {
  for (const TQKLINE& line : index().lines(section)) counters(line).tip = 0;
}

void TQXDICO::clearMatchCount(const TQKSECTION* section) {
  if (section && section->kind == kwRules) {
    for (const TQKLINE& line : index().lines(section)) counters(line).match = counters(line).tip = 0;
  } else if (section) {
    // The id leaves the list together with its count, so the next match enters it again.
    std::erase_if(matched_, [&](uint32_t line) {
      if (line - section->firstLine >= section->lineCount) return false;
      counters_[line].match = counters_[line].tip = 0;
      return true;
    });
  }
  for (const HSTUFF::Member& member : index().members(section)) clearMatchCount(member.section);
}

const CompiledLine& TQXDICO::compiled(const TQKSECTION& section, const TQKLINE& line) {
  // The dictionary's own compiled form comes first; otherwise the line is compiled once and kept
  // here until Init.
  if (const CompiledLine* shared = index().compiled(line)) return *shared;
  const auto it = compiledHere_.find(line.id);
  if (it != compiledHere_.end()) return it->second;
  return compiledHere_.emplace(line.id, index().compile(section, line, pool_)).first->second;
}

int32_t TQXDICO::sectionScore(const SectionName& section) {
  uint32_t points = 0;  // wraps like the score of a message
  for (const TQKLINE& line : index().lines(index().sectionByName(section)))
    points += counters(line).match * static_cast<uint32_t>(line.score);
  // Negative scores survive the unsigned sum: 3 matches of -2 wrap and come back as -6.
  return static_cast<int32_t>(points);
}

namespace {

// The tolerances of a line, as its source writes them; nothing for a plain keyword line.
std::string optionText(uint16_t flags) {
  static constexpr struct {
    uint32_t option;
    char sign;
  } signs[] = {{moNear, '~'},   {moUseless, '+'},      {moMissing, '-'}, {moPermut, '%'},
               {moDouble, '&'}, {moFinalUseless, '^'}, {moSplit, '/'}};
  // The multi flag alone gives no text, as the report shows it as "&" before the score. The signs
  // follow the table's order: moNear with moMissing gives "(~-)".
  if (!(flags & ~KWLINEFLAGMULTI)) return {};
  std::string text = "(";
  for (const auto& s : signs)
    if (flags & s.option) text += s.sign;
  return text + ')';
}

}  // namespace

WordPoints TQXDICO::getSectionScore(const TQKSECTION* section, uint32_t tipFactor, STR* report, STR* label,
                                    const char* tag) {
  WordPoints points;
  for (const HSTUFF::Member& member : index().members(section)) {
    // The label is overwritten with the member's name before going down, so report lines name the
    // member they come from.
    if (label) {
      label->clear();
      TBLOCK::AppendBlockToStr(member.name, *label);
    }
    const WordPoints more = getSectionScore(member.section, tipFactor, report, label, tag);
    points.against += more.against;
    points.praise += more.praise;
  }
  if (!section || section->kind == kwSectionList) return points;

  for (const uint32_t id : matched(*section)) {
    const TQKLINE& line = index().image().lines()[id];
    const KwCounters& count = counters(line);
    const uint32_t score = static_cast<uint32_t>(line.score);
    const bool isRule = section->kind == kwRules;
    // A rule adds its score once, however often it matched. A keyword line with 3 matches, score
    // 5, a tip and factor 2 adds 30.
    points.add(isRule ? score : count.match * score * (count.tip ? tipFactor : 1));
    if (!report) continue;
    if (isRule) {
      *report += '[' + (label ? *label : STR()) + "] " + std::to_string(line.score) + " : ";
      const CompiledLine* rule = index().compiled(line);
      // ParseRuleName shortens the block it is given, so it gets this local one.
      TBLOCK text = index().lineText(line);
      TBLOCK::AppendBlockToStr(rule ? rule->name : TQEXPR::ParseRuleName(text), *report);
    } else {
      if (label) *report += '[' + *label + "] ";
      if (tag) report->append("(").append(tag) += ") ";
      if (line.flags & KWLINEFLAGMULTI) *report += '&';
      *report += std::to_string(line.score);
      if (count.tip) *report += 'x' + std::to_string(tipFactor);
      *report += " : " + optionText(line.flags);
      index().getLineText(line, false, *report);
    }
    *report += '\n';
  }
  return points;
}
