// The words of a message, and the pieces of the sender's name that repeat his address, the Subject or the
// body: a mark of made-up names.
#include <algorithm>
#include <span>
#include <vector>

#include "content/wordkind.h"
#include "core/scanlimits.h"
#include "dictionary/regexfields.h"
#include "message/tqxmsg.h"
#include "shapes/patternletter.h"

namespace {

constexpr uint32_t kBodyWords = 1023;   // kept: the first and last ones
constexpr uint32_t kShortestEcho = 10;  // shorter ones must be a good part of the name

// The words from one place of a list on that stand elsewhere too.
struct Echo {
  uint32_t words = 0;
  uint32_t reach = 0;  // of the longest, which may be another than the last
};

using Words = std::span<const TBLOCK>;

// How many words from the first on occur in a text.
Echo echoIn(TBLOCK text, Words words) {
  if (text.len > ScanLimits::addressLength) return {};
  const auto missing =
      std::ranges::find_if(words, [=](TBLOCK word) { return TBLOCK::FindFolded(text, word) < 0; });
  const auto n = static_cast<uint32_t>(missing - words.begin());
  return {n, n};
}

// For each word how many from there on follow each other in `other` too, at the last place where it stands.
std::vector<Echo> echoesIn(Words other, Words words) {
  other = other.first(std::min<size_t>(other.size(), wordLimit));  // parts of words may have made it longer
  // Equal words have equal numbers. `words` is the shorter list by far.
  UniqueIndex index;
  const UniqueIndex::Entry entry = [=](uint32_t i) { return words[i]; };
  const auto number = [&](TBLOCK word) {
    return index.find(word, false, static_cast<uint32_t>(words.size()), entry);
  };
  std::vector<int64_t> numbers;
  for (const TBLOCK word : other) numbers.push_back(number(word));
  std::vector<Echo> echoes(words.size());
  std::vector<uint32_t> runs(other.size() + 1);  // from each place of `other`, for the word at hand
  for (size_t i = words.size(); i--;) {
    const int64_t wanted = number(words[i]);
    for (size_t place = 0; place < other.size(); ++place) {
      runs[place] = numbers[place] == wanted ? runs[place + 1] + 1 : 0;
      if (runs[place]) echoes[i] = {runs[place], std::max(runs[place], echoes[i].reach)};
    }
  }
  return echoes;
}

}  // namespace

void TQXMSG::parseWords() {
  TBLOCK subject = header.hdrSubject, name = mailboxes.fromMailbox.name;
  ParseBlockWords(subject, body.subjectWords, &mailboxes.emails, &host.smtpTo, &dico.index());
  ParseBlockWords(name, body.aliasWords, &mailboxes.emails, &host.smtpTo, &dico.index());
  ParseLinesWords(body.lines, body.words, body.lineWords, &mailboxes.emails, &host.smtpTo, pool,
                  &dico.index());

  if (dico->asksAbout({regexField("AdnLines")})) writeLineLetters();

  if (const uint32_t count = body.words.count(); count > kBodyWords) {
    const uint32_t first = kBodyWords / 2 + 1;
    for (uint32_t i = first; i < kBodyWords; ++i) body.words.set(body.words[count - kBodyWords + i], i);
    body.words.resize(kBodyWords);
  }
  if (dico->asksAbout({regexField("Sender")})) parseSender();
}

// A letter for each line that holds words: what begins a letter, a quotation and so on.
void TQXMSG::writeLineLetters() {
  body.adnLines = body.lineWords;
  for (uint32_t i = 0; i < std::min<size_t>(body.adnLines.size(), body.lines.count()); ++i)
    if (char& c = body.adnLines[i]; (c >= '1' && c <= '9') || (c >= 'A' && c <= 'D'))
      c = PatternLetter(dico.index(), "AdnLines", body.lines[i].trimmed(), '#');
}

void TQXMSG::parseSender() {
  const TBLOCK from = mailboxes.fromMailbox.domain;
  const size_t dot = from.view().rfind('.');
  const TBLOCK site = dot == std::string_view::npos ? from : from.first(static_cast<uint32_t>(dot));
  TBLOCK address = mailboxes.fromMailbox.address;
  const TBLOCK user = TBLOCK::BlockBeforeChar(address, '@');

  // The parts of words, behind the separator, don't count.
  const Words name(body.aliasWords.begin(), std::ranges::find_if(body.aliasWords, [](TBLOCK word) {
                     return word.empty() || word.front() == TBLOCKVECT::sep;
                   }));
  const std::vector<Echo> inSubject = echoesIn(body.subjectWords, name), inBody = echoesIn(body.words, name);
  uint32_t listed = 0;  // bytes: pieces may overlap
  for (size_t i = 0; i < name.size() && listed < ScanLimits::senderEchoes;) {
    const Words rest = name.subspan(i);
    Echo best;
    for (const Echo& echo : {echoIn(site, rest), echoIn(user, rest), inSubject[i], inBody[i]})
      if (echo.words > best.words) best = echo;
    if (!best.words) {
      ++i;
      continue;
    }
    const TBLOCK span = TBLOCK::between(rest.front().begin(), rest[best.reach - 1].end());
    if (span.len >= kShortestEcho || uint64_t{span.len} * 10 > uint64_t{mailboxes.fromMailbox.name.len} * 3) {
      body.sender.addUnique(span, true);
      listed += span.len;
    }
    i += best.words;
  }

  if (from.len > ScanLimits::addressLength) return;
  const auto anyFits = [](const TBLOCKVECT& patterns, TBLOCK text) {
    return std::ranges::any_of(patterns, [=](TBLOCK p) { return TBLOCK::BlockMatchBuf(text, p); });
  };
  if (anyFits(body.aliasWords, from) || anyFits(body.subjectWords, from))
    body.sender.addUnique(from, true);
  else if (anyFits(body.subjectWords, site) || anyFits(body.words, site))
    body.sender.addUnique(site, true);
}
