#include "checks/verdict.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "checks/checks.h"
#include "checks/filters.h"
#include "checks/othertext.h"
#include "checks/scoring.h"
#include "core/compare.h"
#include "core/scanlimits.h"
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

// Reads the body. False when it isn't the main one and its texts are more than the budget pays for.
bool readBody(TQXMSG& message) {
  if (message.body.parsed) return true;
  if (TextBudget* const budget = message.scan.texts) {
    message.msg.parsePart();
    uint64_t length = message.msg.header.len;
    for (const BLOCKPART* const part : message.msg.parts)
      if (message.msg.isMain(part) || part->fileKind == fkHtml) length += part->body.len;
    if (!budget->pay(length)) return false;
  }
  message.parseBody();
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

// Makes it ready to be judged in place of one that other mail programs show in another way.
void prepareAnew(TQXMSG& other, const TQXMSG& message) {
  prepare(other, message);
  other.setParams(message.host.params.c_str());
}

// Judges the message as other programs read its source. What is spam or a virus there counts.
void checkOtherSource(const TQXMSG& message, Evidence& evidence, const HostLists& lists) {
  constexpr int32_t most = 3;
  STR text;
  if (message.scan.sourceReadings == most || !WriteOtherSource(message.msg, text) ||
      !budgetOf(message).pay(kForMessage + text.size() / kSearched))
    return;
  const auto other = std::make_unique<TQXMSG>();
  prepareAnew(*other, message);
  ++other->scan.sourceReadings;
  other->loadFromBlock(text.block());
  checkMessage(*other, lists.first, lists.second, lists.mailbox);
  const int32_t state = other->evidence.spamState;
  if (state == QX_SPAM || state == QX_VIRUS) evidence.restore(other->evidence);
}

// Judges the message by the texts that other programs show, or by the files and letters inside it, until it
// is spam.
void checkOtherReadings(const TQXMSG& message, Evidence& evidence, const HostLists& lists, bool inside) {
  std::unique_ptr<TQXMSG> other;
  for (const ShownTexts& reading : message.msg.otherReadings) {
    const bool isInside = reading.kind != ShownTexts::ownTexts;
    if (isInside != inside || !mayCondemn(message, evidence, reading)) continue;
    if (!budgetOf(message).pay(kForMessage)) return;
    if (!other) other = std::make_unique<TQXMSG>();
    prepareAnew(*other, message);
    other->scan.user.switches &= ~QX_CHECK_VIRUS;
    other->scan.isReading = true;
    other->scan.hasAnyScript = reading.kind == ShownTexts::files;
    other->loadFromBlock(message.input.source);
    other->parseHeader();
    other->msg.takeTexts(reading);
    checkMessage(*other, lists.first, lists.second, lists.mailbox);
    if (other->evidence.spamState != QX_SPAM) continue;
    evidence.restore(other->evidence);
    return;
  }
}

// Judges the messages inside this one, until one is spam or a virus: its verdict is taken over.
void checkEmbedded(const TQXMSG& message, Evidence& evidence) {
  if (message.scan.embedLevel > static_cast<int32_t>(ScanLimits::embedDepth)) return;
  std::unique_ptr<TQXMSG> inner;

  const auto decidedBy = [&](TBLOCK text) {
    if (!budgetOf(message).pay(kForMessage + text.len / kSearched)) return false;
    if (!inner) inner = std::make_unique<TQXMSG>();
    prepare(*inner, message);
    inner->scan.headerOnly = isHeader(text);
    inner->scan.sourceReadings = 0;
    ++inner->scan.embedLevel;
    // What comes back was written by its reader, in whatever script.
    if (evidence.spamState == QX_NOTIFICATION) inner->scan.user.switches |= QX_ALLOW_EASTERN | QX_ALLOW_ASIAN;
    inner->loadFromBlock(text);
    inner->parseHeader();
    if (!readBody(*inner)) return false;
    checkMessage(*inner);
    if (inner->evidence.spamState != QX_SPAM && inner->evidence.spamState != QX_VIRUS) return false;
    evidence.takeOver(inner->evidence);
    return true;
  };

  for (BLOCKPART* part : message.msg.parts) {
    const bool isMessage = part->fileKind == fkMail || syntax::contains(part->contentType, "/rfc822");
    const bool isInside = part != &message.msg || part->contentKind == pcMessage;
    if (isInside && isMessage && decidedBy(part->decodeContent().leftTrimmed())) return;
  }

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
  if (evidence.spamState != QX_NOTIFICATION && !message.rules.hold("No-Letters"))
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
