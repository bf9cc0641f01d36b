#include "checks/verdict.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <vector>

#include "checks/checks.h"
#include "checks/filters.h"
#include "checks/scoring.h"
#include "core/compare.h"
#include "core/scanlimits.h"
#include "message/readings.h"
#include "mime/othersource.h"

namespace {

constexpr int32_t kDoubt = 1000;  // scores this far from zero are beyond all doubt

// Sets the status when the score is beyond all doubt, and tells whether it was.
bool settle(const TQXMSG& message, Evidence& evidence) {
  if (message.scan.fullCheck || std::abs(int64_t{evidence.score}) < kDoubt) return false;
  evidence.spamState = evidence.score >= kSpamScore ? QX_SPAM : QX_CLEAN;
  return true;
}

// Mail that isn't spam: what else it is.
void classify(const TQXMSG& message, Evidence& evidence) {
  if (checkTransactional(message, evidence) || checkCommunity(message, evidence)) {
    if (evidence.spamState == QX_CLEAN) checkSuspect(message, evidence);
  } else if (!checkCommercial(message, evidence)) {
    checkSuspect(message, evidence);
  }
}

// The text behind the first occurrence of a marker, without the rest of its line and the separating lines.
TBLOCK forwardedText(TBLOCK body, TBLOCK marker) {
  const int64_t at = TBLOCK::FindFolded(body, marker);
  if (at < 0) return {};
  TBLOCK text = body.from(static_cast<uint32_t>(at) + marker.len);
  while (!text.empty() && (text.front() == '-' || BitChars[text.front()] & bitWhiteSpace))
    TBLOCK::BlockNextLine(text);
  return text;
}

// Whether a message is returned or passed on without its body, for which it isn't to blame.
bool isHeader(TBLOCK message) {
  const std::string_view text = message.rightTrimmed().view();
  return text.find("\n\r\n") == text.npos && text.find("\n\n") == text.npos;
}

// What a host gives with a message.
struct HostLists {
  TBLOCK first, second;
  const char* mailbox;
};

constexpr uint64_t kForMessage = 1024;  // what the price of each text in bytes is at least
constexpr uint64_t kSearched = 16;  // bytes in which texts are looked for, for the price of one that is read

// The budget that pays for what is judged besides a main text.
TextBudget& budgetOf(const TQXMSG& message) {
  return message.scan.texts ? *message.scan.texts : message.input.otherTexts;
}

// What it costs to judge a text: each dot may belong to a link.
uint64_t priceOf(TBLOCK text) {
  constexpr uint64_t kForTag = 2, kForDot = 20;
  return text.len / 2 + kForTag * text.count('<') + kForDot * text.count('.');
}

// What a page takes that names more links and images than honest ones do. It stays while others are judged.
uint64_t priceOfLinks(const THTMLCONTEXT& page) {
  constexpr uint64_t kUsual = 3000, kForLink = 30;
  const uint64_t count = uint64_t{page.links.count()} + page.images.count();
  return count > kUsual ? kForLink * (count - kUsual) : 0;
}

// Reads the body. False when it isn't the main one and its texts are more than the budget pays for.
bool readBody(TQXMSG& message) {
  if (message.body.parsed) return true;
  if (TextBudget* const budget = message.scan.texts) {
    message.msg.parsePart();
    uint64_t price = message.msg.header.len / 4;
    for (const BLOCKPART* const part : message.msg.parts)
      if (message.msg.isMain(part) || part->fileKind == fkHtml) price += priceOf(part->body);
    if (!budget->pay(price)) return false;
  }
  message.parseBody();
  budgetOf(message).pay(priceOfLinks(message.htmlContext));
  return true;
}

// Makes a message ready to be judged for another one, with all that the host set.
void prepare(TQXMSG& other, const TQXMSG& message) {
  other.Init(message.pool, message.dico.shared(), message.config);
  other.scan = message.scan;
  other.scan.texts = &budgetOf(message);
  if (!other.scan.purse) other.scan.purse = &message.attachments.purse;
  other.host.profiles = message.host.profiles;
}

// Judges the message as other programs read its source. What is spam or a virus there counts.
void checkOtherSource(const TQXMSG& message, Evidence& evidence, const HostLists& lists) {
  constexpr int32_t most = 3;
  STR text;
  if (message.scan.sourceReadings == most || !WriteOtherSource(message.msg, text) ||
      !budgetOf(message).pay(kForMessage + text.size() / kSearched))
    return;
  const auto other = std::make_unique<TQXMSG>();
  prepare(*other, message);
  other->setParams(message.host.params.c_str());
  ++other->scan.sourceReadings;
  other->loadFromBlock(text.block());
  checkMessage(*other, lists.first, lists.second, lists.mailbox);
  const int32_t state = other->evidence.spamState;
  if (state == QX_SPAM || state == QX_VIRUS) evidence.restore(other->evidence);
}

// A message inside this one, which is judged by its own header.
class InnerMessage {
 public:
  explicit InnerMessage(const TQXMSG& outer) : outer_(outer) {}

  // Whether it is spam or a virus. `isReturned`: its reader wrote it, in whatever script.
  bool isCondemned(TBLOCK text, bool isReturned) {
    if (!budgetOf(outer_).pay(kForMessage + text.len / kSearched)) return false;
    if (!message_) message_ = std::make_unique<TQXMSG>();
    prepare(*message_, outer_);
    message_->scan.headerOnly = isHeader(text);
    message_->scan.sourceReadings = 0;
    ++message_->scan.embedLevel;
    if (isReturned) message_->scan.user.switches |= QX_ALLOW_EASTERN | QX_ALLOW_ASIAN;
    message_->loadFromBlock(text);
    message_->parseHeader();
    if (!readBody(*message_)) return false;
    checkMessage(*message_);
    return evidence().spamState == QX_SPAM || evidence().spamState == QX_VIRUS;
  }
  const Evidence& evidence() const { return message_->evidence; }

 private:
  const TQXMSG& outer_;
  std::unique_ptr<TQXMSG> message_;
};

bool mayLookInside(const TQXMSG& message) {
  return message.scan.embedLevel <= static_cast<int32_t>(ScanLimits::embedDepth);
}

// The messages attached to this one.
std::vector<TBLOCK> attachedMessages(const TQXMSG& message) {
  std::vector<TBLOCK> texts;
  for (BLOCKPART* part : message.msg.parts) {
    const bool isMessage = part->fileKind == fkMail || syntax::contains(part->contentType, "/rfc822");
    const bool isInside = part != &message.msg || part->contentKind == pcMessage;
    if (isInside && isMessage) texts.push_back(part->decodeContent().leftTrimmed());
  }
  return texts;
}

// Whether none of the letters inside is spam by itself. Many honest ones together may look so.
bool areLettersHonest(const TQXMSG& message) {
  const std::vector<TBLOCK> letters = attachedMessages(message);
  InnerMessage inner(message);
  return !letters.empty() && mayLookInside(message) &&
         std::ranges::none_of(letters, [&](TBLOCK letter) { return inner.isCondemned(letter, false); });
}

bool isInside(const ShownTexts& reading) {
  return reading.kind != ShownTexts::ownTexts;
}

// Judges the message by the texts that other programs show, or by the files and letters inside it, until it
// is spam.
void checkOtherReadings(const TQXMSG& message, Evidence& evidence, const HostLists& lists, bool inside) {
  std::optional<bool> honest;  // the letters inside, each by itself
  for (const ShownTexts& reading : message.msg.otherReadings) {
    if (isInside(reading) != inside || !saysMore(message, reading)) continue;
    if (!budgetOf(message).pay(kForMessage)) return;
    if (!message.reading) message.reading = std::make_unique<TQXMSG>();
    TQXMSG& other = *message.reading;
    prepare(other, message);
    other.scan.user.switches &= ~QX_CHECK_VIRUS;
    other.scan.isReading = true;
    other.scan.hasAnyScript = reading.kind == ShownTexts::files;
    other.loadReading(message, reading);
    checkMessage(other, lists.first, lists.second, lists.mailbox);
    if (other.evidence.spamState != QX_SPAM) continue;
    if (reading.kind == ShownTexts::letters) {
      if (!honest) honest = areLettersHonest(message);
      if (*honest) continue;
    }
    evidence.restore(other.evidence);
    return;
  }
}

// Judges the messages inside this one, until one is spam or a virus: its verdict is taken over.
void checkEmbedded(const TQXMSG& message, Evidence& evidence) {
  if (!mayLookInside(message)) return;
  InnerMessage inner(message);
  const auto decidedBy = [&](TBLOCK text) {
    if (!inner.isCondemned(text, evidence.spamState == QX_NOTIFICATION)) return false;
    evidence.takeOver(inner.evidence());
    return true;
  };
  if (std::ranges::any_of(attachedMessages(message), decidedBy)) return;

  const TBLOCK text = message.msg.getTextBlock();
  for (const TQKLINE& line : message.dico->lines(message.dico->sectionByName("Forward"))) {
    const TBLOCK forwarded = forwardedText(text, message.dico->lineText(line));
    if (!forwarded.empty() && decidedBy(forwarded)) return;
  }
}

void checkParsed(const TQXMSG& message, Evidence& evidence, const HostLists& lists) {
  const auto ended = [&] { return message.scan.endsAt(evidence.score); };
  checkClientLists(message, evidence);
  if (settle(message, evidence) || ended()) return;

  if (!message.header.isMail && !message.scan.embedLevel) evidence.add(200, "This is not a mail");
  if (ended()) return;

  if (lists.mailbox && checkMailboxLists(message, lists.mailbox)) {
    evidence.score = 0;
    evidence.spamState = QX_CLEAN;
    return;
  }
  checkVirus(message, evidence);
  if (evidence.spamState == QX_VIRUS) return;

  checkCallerList(message, evidence, lists.first);
  checkCallerList(message, evidence, lists.second);
  if (settle(message, evidence)) return;

  checkSpam(message, evidence);
  evidence.spamState = evidence.score >= kSpamScore ? QX_SPAM : QX_CLEAN;
  if (evidence.spamState == QX_SPAM || message.scan.isReading) return;

  checkOtherReadings(message, evidence, lists, false);
  if (evidence.spamState == QX_SPAM) return;
  checkOtherSource(message, evidence, lists);
  if (evidence.spamState == QX_SPAM || evidence.spamState == QX_VIRUS) return;

  checkNotification(message, evidence);
  if (evidence.spamState != QX_NOTIFICATION && std::ranges::any_of(message.msg.otherReadings, isInside) &&
      !message.rules.hold("No-Letters"))
    checkOtherReadings(message, evidence, lists, true);
  if (evidence.spamState == QX_SPAM) return;
  const bool isAround = evidence.spamState == QX_NOTIFICATION || message.rules.hold("CheckEmbedded");
  if (isAround) checkEmbedded(message, evidence);
  // Nobody writes so much, and it may hide what wasn't judged.
  if (message.input.otherTexts.isShort()) evidence.add(kSpamScore, "Too many texts");
  if (!isAround && evidence.spamState != QX_SPAM) classify(message, evidence);
}

}  // namespace

void checkMessage(TQXMSG& message, TBLOCK firstList, TBLOCK secondList, const char* mailbox) {
  message.parseHeader();
  checkHeaderFilters(message, message.evidence);
  if (!message.scan.endsAt(message.evidence.score) && !readBody(message)) return;
  checkParsed(message, message.evidence, {firstList, secondList, mailbox});
}

void checkSpam(const TQXMSG& message, Evidence& evidence) {
  message.rules.forget(message.dico->sectionByName("No-Spam"));
  if (message.rules.hold("No-Spam")) return;
  if (const Rules::Match match = message.rules.first("EverWhiteRegex")) {
    STR label = "EverWhite--";
    TBLOCK::AppendBlockToStr(match.name, label);
    evidence.add(match.line->score, label);
    return;
  }
  checkRuleSection(message, evidence, "=SpamRegexBeforeWhite", !message.scan.fullCheck);
  if (message.scan.endsAt(evidence.score)) return;
  checkBlack(message, evidence);
  if (message.scan.endsAt(evidence.score)) return;
  if (message.scan.fullCheck || evidence.score >= kSpamScore) checkWhite(message, evidence);
  if (evidence.spamState == QX_CLEAN && evidence.score >= kSpamScore) evidence.spamState = QX_SPAM;
}
