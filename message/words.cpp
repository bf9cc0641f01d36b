// The words of a message, and the pieces of the sender's name that repeat his address, the Subject or the
// body: a mark of made-up names.
#include "core/words.h"

#include <algorithm>
#include <span>
#include <vector>

#include "content/wordkind.h"
#include "core/domainname.h"
#include "core/scanlimits.h"
#include "message/stages.h"
#include "shapes/patternletter.h"

namespace {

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
    return index.find(word, TBLOCK::LowerConvTable, static_cast<uint32_t>(words.size()), entry);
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

// All words of a text that perhaps nobody sees: useless ones in front hide no others.
void readUnsureWords(const HSTUFF& dico, BodyFacts& body) {
  for (TBLOCK rest = body.unsure.block(); !rest.empty() && body.unsureWords.count() < textWordLimit;) {
    TBLOCKVECT words;
    ParseBlockWords(rest, words, nullptr, nullptr, &dico);
    ParseDashWords(words, 0);
    for (const TBLOCK word : words) body.unsureWords.append(word);
  }
}

// Moves the text and its lines into a copy: amounts of money will be marked in it, and links keep their text.
// So are pieces of the text.
void copyText(BodyFacts& body, std::vector<TBLOCK>& pieces) {
  body.opening = body.content;
  body.marked.assign(body.content.view());
  const auto moved = [&, old = body.content.ptr](TBLOCK line) {
    return line.ptr ? TBLOCK{line.len, body.marked.block().ptr + (line.ptr - old)} : line;
  };
  for (uint32_t i = 0; i < body.lines.count(); ++i) body.lines.set(moved(body.lines[i]), i);
  std::ranges::transform(pieces, pieces.begin(), moved);
  body.content = moved(body.content);
}

}  // namespace

void parseWords(const TQXMSG& message, BodyFacts& body, LinkFacts& links) {
  TBLOCK subject = message.header.hdrSubject, name = message.mailboxes.fromMailbox.name;
  ParseBlockWords(subject, body.subjectWords, &links.emails, &message.host.smtpTo, &message.dico.index());
  ParseBlockWords(name, body.aliasWords, &links.emails, &message.host.smtpTo, &message.dico.index());
  // These words are listed as unsure ones.
  std::vector<TBLOCK> unsure;
  if (body.isHtml) unsure = message.htmlContext.unsurePieces;
  copyText(body, unsure);
  TBLOCKVECT& words = body.isHtml && message.htmlContext.isCovered ? body.unsureWords : body.words;
  ParseLinesWords(writable(body.marked), body.lines, words, body.lineWords, &links.emails,
                  &message.host.smtpTo, &message.dico.index(), unsure);

  readUnsureWords(message.dico.index(), body);
}

TBLOCKVECT outerWords(const TBLOCKVECT& words) {
  constexpr uint32_t most = 1023, first = most / 2 + 1;
  const uint32_t count = words.count();
  if (count <= most) return words;
  TBLOCKVECT outer;
  for (uint32_t i = 0; i < most; ++i) outer.append(words[i < first ? i : count - most + i]);
  return outer;
}

// A letter for each line that holds words: what begins a letter, a quotation and so on.
void writeLineLetters(const TQXMSG& message, STR& adnLines) {
  adnLines = message.body.lineWords;
  for (uint32_t i = 0; i < std::min<size_t>(adnLines.size(), message.body.lines.count()); ++i)
    if (char& c = adnLines[i]; (c >= '1' && c <= '9') || (c >= 'A' && c <= 'D'))
      c = PatternLetter(message.dico.index(), "AdnLines", message.body.lines[i].trimmed(), '#');
}

void findSenderEchoes(const TQXMSG& message, TBLOCKVECT& out) {
  const TBLOCK from = message.mailboxes.fromMailbox.domain;
  const size_t dot = from.view().rfind('.');
  const TBLOCK site = dot == std::string_view::npos ? from : from.first(static_cast<uint32_t>(dot));
  const TBLOCK user = UserOf(message.mailboxes.fromMailbox.address);

  // The parts of words, behind the separator, don't count.
  const Words name(message.body.aliasWords.begin(),
                   std::ranges::find_if(message.body.aliasWords, [](TBLOCK word) {
                     return word.empty() || word.front() == TBLOCKVECT::sep;
                   }));
  const TBLOCKVECT bodyWords = outerWords(message.body.words), unsure = outerWords(message.body.unsureWords);
  const std::vector<Echo> inSubject = echoesIn(message.body.subjectWords, name),
                          inBody = echoesIn(bodyWords, name), inUnsure = echoesIn(unsure, name);
  uint32_t listed = 0;  // bytes: pieces may overlap
  for (size_t i = 0; i < name.size() && listed < ScanLimits::senderEchoes;) {
    const Words rest = name.subspan(i);
    Echo best;
    for (const Echo& echo : {echoIn(site, rest), echoIn(user, rest), inSubject[i], inBody[i], inUnsure[i]})
      if (echo.words > best.words) best = echo;
    if (!best.words) {
      ++i;
      continue;
    }
    const TBLOCK span = TBLOCK::between(rest.front().begin(), rest[best.reach - 1].end());
    if (span.len >= kShortestEcho ||
        uint64_t{span.len} * 10 > uint64_t{message.mailboxes.fromMailbox.name.len} * 3) {
      out.addUnique(span, true);
      listed += span.len;
    }
    i += best.words;
  }

  if (from.len > ScanLimits::addressLength) return;
  const auto anyFits = [](const TBLOCKVECT& patterns, TBLOCK text) {
    return std::ranges::any_of(patterns, [=](TBLOCK p) { return TBLOCK::BlockMatchBuf(text, p); });
  };
  if (anyFits(message.body.aliasWords, from) || anyFits(message.body.subjectWords, from))
    out.addName(from, true);
  else if (anyFits(message.body.subjectWords, site) || anyFits(bodyWords, site) || anyFits(unsure, site))
    out.addName(site, true);
}
