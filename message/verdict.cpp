// The road from a loaded message to its verdict.
#include "message/filters.h"
#include "message/scanlimits.h"
#include "message/scoringstate.h"
#include "message/tqxmsg.h"

namespace {

// The text behind the first occurrence of a marker, without the rest of its line and the separating lines.
TBLOCK forwardedText(TBLOCK body, TBLOCK marker) {
  const int64_t at = TBLOCK::FindFolded(body, marker);
  if (at < 0) return {};
  TBLOCK text = body.from(static_cast<uint32_t>(at) + marker.len);
  // Drops lines while they begin with a dash or white space: the rest of a marker's line such as
  // "-----" and a blank line go, and "From: x" ends the loop.
  while (!text.empty() && (text.front() == '-' || BitChars[text.front()] & bitWhiteSpace))
    TBLOCK::BlockNextLine(text);
  return text;
}

}  // namespace

// Outside a full check, a score beyond 999 either way ends the scan and sets the state: 1000 is
// spam, -1000 is clean, while 999 goes on.
bool TQXMSG::settled() {
  if (fullCheck || (score >= -999 && score <= 999)) return false;
  spamState = score > 99 ? QX_SPAM : QX_CLEAN;
  return true;
}

// Returns the score and leaves the verdict in spamState. The steps run from the decisive to the
// fine: lists, viruses, spam, and then what else the mail is.
int32_t TQXMSG::check(const QXGLOBALSETUP& global, const QXUSERSETUP& user, TBLOCK firstList,
                      TBLOCK secondList, bool full, const char* mailbox) {
  fullCheck = full;
  parse(true);
  checkFilter(fBlackAndWhite, &global, &user, !full);
  if (settled() || bailedOut()) return score;

  // Text taken out of another message may well lack a header, so this counts at the outermost
  // level alone.
  if (!hdrFieldCount && !embedLevel) addToSpamScore(200, "This is not a mail");
  if (bailedOut()) return score;

  // A listed mailbox wipes the score gathered so far. Scans of embedded messages pass null and
  // skip this.
  if (mailbox && checkMailboxLists(mailbox)) {
    score = 0;
    spamState = QX_CLEAN;
    return score;
  }
  checkVirus(global, user);
  if (spamState == QX_VIRUS) return score;

  listFilter(firstList);
  listFilter(secondList);
  if (settled()) return score;

  checkSpam(global, user);
  // 100 is spam, 99 is not.
  spamState = score > 99 ? QX_SPAM : QX_CLEAN;
  if (spamState == QX_SPAM) return score;

  checkNotification(global, user);
  if (spamState == QX_NOTIFICATION || testRuleSection("CheckEmbedded"))
    checkEmbedded(global, user);
  else
    classify(global, user);
  return score;
}

// Mail that isn't spam: what else it is.
void TQXMSG::classify(const QXGLOBALSETUP& global, const QXUSERSETUP& user) {
  // Community is asked about when the mail isn't transactional. If either fits, suspicion is
  // checked as long as the state is still clean; for commercial mail it isn't checked.
  if (checkTransactional(global, user) || checkCommunity(global, user)) {
    if (spamState == QX_CLEAN) checkSuspect(global, user);
  } else if (!checkCommercial(global, user)) {
    checkSuspect(global, user);
  }
}

bool TQXMSG::checkEmbedded(const QXGLOBALSETUP& global, const QXUSERSETUP& user) {
  // A message at the limit itself is still searched, so the deepest scan runs one level below it.
  if (embedLevel > static_cast<int32_t>(ScanLimits::embedDepth)) return false;
  uint32_t budget = ScanLimits::embeddedScans;
  std::unique_ptr<TQXMSG> inner;

  // Judges a message inside this one; takes over a verdict of spam or virus.
  const auto judge = [&](TBLOCK text) {
    // The outermost message owns the budget and inner ones count down the same number. So nesting
    // can't multiply the scans: the limit holds for the whole tree.
    uint32_t& scansLeft = embeddedScans ? *embeddedScans : budget;
    if (!scansLeft) return false;
    --scansLeft;
    // One object serves the texts in turn, so Init() must clear it before each load.
    if (!inner) inner = std::make_unique<TQXMSG>();
    inner->Init(pool, dico.shared(), config, false, embedLevel + 1);
    inner->embeddedScans = &scansLeft;
    inner->profiles = profiles;
    inner->loadFromBlock(text, nullptr, true);
    inner->check(global, user, {}, {}, fullCheck, nullptr);
    if (inner->spamState != QX_SPAM && inner->spamState != QX_VIRUS) return false;
    // The scoring of the inner message replaces that of this one.
    ScoringState(*inner).restore(*this);
    return true;
  };

  for (BLOCKPART* part : msg.parts) {
    const bool isMessage = part->fileKind == fkMail || TBLOCK::BlockContainsStr(part->contentType, "/rfc822");
    // The message can stand among its own parts and must not be judged as its own content. Leading
    // white space goes, as a blank first line would end the header before it began.
    if (part != &msg && isMessage && judge(part->decodeContent().leftTrimmed())) return true;
  }

  const TBLOCK body = msg.getTextBlock();
  // The dictionary lists the markers behind which forwarded text begins. They are tried after the
  // attached messages, on what is left of the budget.
  for (const TQKLINE& line : dico->lines(dico->sectionByName("Forward"))) {
    const TBLOCK forwarded = forwardedText(body, dico->lineText(line));
    if (!forwarded.empty() && judge(forwarded)) return true;
  }
  return false;
}
