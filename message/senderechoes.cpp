// The words of a message, and the pieces of the sender's name that repeat his address, the Subject or the
// body: a mark of made-up names.
#include <algorithm>
#include <vector>

#include "content/wordkind.h"
#include "message/patternletter.h"
#include "message/scanlimits.h"
#include "message/tqxmsg.h"

namespace {

constexpr uint32_t kBodyWords = 1023;   // kept: the first and last ones
constexpr uint32_t kShortestEcho = 10;  // shorter ones must be a good part of the name

// The words from one place of a list on that stand elsewhere too.
struct Echo {
  uint32_t words = 0;
  uint32_t reach = 0;  // of the longest, which may be another than the last
};

// Words that begin with the separator end every run.
bool endsRun(TBLOCK word) {
  return word.empty() || word.front() == TBLOCKVECT::sep;
}

// How many words from `first` on occur in a text.
Echo echoIn(TBLOCK text, const TBLOCKVECT& words, uint32_t first) {
  uint32_t n = 0;
  if (text.len <= ScanLimits::addressLength)
    while (first + n < words.count() && !endsRun(words[first + n]) &&
           TBLOCK::FindFolded(text, words[first + n]) >= 0)
      ++n;
  return {n, n};
}

// For each word how many from there on follow each other in `other` too, at the last place where it stands.
std::vector<Echo> echoesIn(const TBLOCKVECT& other, const TBLOCKVECT& words) {
  std::vector<Echo> echoes(words.count());
  if (echoes.empty()) return echoes;
  // Equal words have equal numbers. `words` is the shorter list by far.
  UniqueIndex index;
  const UniqueIndex::Entry entry = [&](uint32_t i) { return words[i]; };
  const auto number = [&](TBLOCK word) {
    return endsRun(word) ? -1 : index.find(word, false, words.count(), entry);
  };
  std::vector<int64_t> numbers;
  for (const TBLOCK word : other) numbers.push_back(number(word));
  std::vector<uint32_t> runs(other.count() + 1);  // from each place of `other`, for the word at hand
  for (uint32_t i = words.count(); i--;) {
    const int64_t wanted = number(words[i]);
    for (uint32_t place = 0; place < other.count(); ++place) {
      runs[place] = wanted >= 0 && numbers[place] == wanted ? runs[place + 1] + 1 : 0;
      if (runs[place]) echoes[i] = {runs[place], std::max(runs[place], echoes[i].reach)};
    }
  }
  return echoes;
}

}  // namespace

void TQXMSG::parseWords() {
  TBLOCK subject = hdrSubject, name = fromMailbox.name;
  ParseBlockWords(subject, subjectWords, &emails, &smtpTo, &dico.index());
  ParseBlockWords(name, aliasWords, &emails, &smtpTo, &dico.index());
  ParseLinesWords(lines, words, lineWords, &emails, &smtpTo, pool, &dico.index());

  adnLines = lineWords;
  for (uint32_t i = 0; i < std::min<size_t>(adnLines.size(), lines.count()); ++i)
    if (char& c = adnLines[i]; (c >= '1' && c <= '9') || (c >= 'A' && c <= 'D'))
      c = PatternLetter(dico.index(), "AdnLines", lines[i].trimmed(), '#');

  if (const uint32_t count = words.count(); count > kBodyWords) {
    const uint32_t first = kBodyWords / 2 + 1;
    for (uint32_t i = first; i < kBodyWords; ++i) words.set(words[count - kBodyWords + i], i);
    words.resize(kBodyWords);
  }
  parseSender();
}

void TQXMSG::parseSender() {
  const TBLOCK from = fromMailbox.domain;
  const size_t dot = from.view().rfind('.');
  const TBLOCK site = dot == std::string_view::npos ? from : from.first(static_cast<uint32_t>(dot));
  TBLOCK rest = fromMailbox.address;
  const TBLOCK user = TBLOCK::BlockBeforeChar(rest, '@');

  const std::vector<Echo> inSubject = echoesIn(subjectWords, aliasWords),
                          inBody = echoesIn(words, aliasWords);
  for (uint32_t i = 0; i < aliasWords.count() && !endsRun(aliasWords[i]);) {
    Echo best;
    for (const Echo& echo :
         {echoIn(site, aliasWords, i), echoIn(user, aliasWords, i), inSubject[i], inBody[i]})
      if (echo.words > best.words) best = echo;
    if (!best.words) {
      ++i;
      continue;
    }
    const TBLOCK span = TBLOCK::between(aliasWords[i].begin(), aliasWords[i + best.reach - 1].end());
    if (span.len >= kShortestEcho || uint64_t{span.len} * 10 > uint64_t{fromMailbox.name.len} * 3)
      sender.addUnique(span, true);
    i += best.words;
  }

  if (from.len > ScanLimits::addressLength) return;
  const auto anyFits = [](const TBLOCKVECT& patterns, TBLOCK text) {
    return std::ranges::any_of(patterns, [=](TBLOCK p) { return TBLOCK::BlockMatchBuf(text, p); });
  };
  if (anyFits(aliasWords, from) || anyFits(subjectWords, from))
    sender.addUnique(from, true);
  else if (anyFits(subjectWords, site) || anyFits(words, site))
    sender.addUnique(site, true);
}
