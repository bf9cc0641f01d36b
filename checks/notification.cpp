// Bounces, delivery reports and automatic answers: a score of their own tells them.
#include "checks/checks.h"
#include "core/compare.h"

namespace {

constexpr int32_t kSure = 100;  // the score that ends the search

// Of the first line that fits.
int32_t mailboxPoints(const TQXMSG& message, const TMAILBOX& mailbox) {
  // The order of the lines decides, not their scores: the first that fits ends the search. Without
  // any, the result is 0.
  const HSTUFF& dico = message.dico.index();
  for (const TQKLINE& line : dico.lines(dico.sectionByName("NOTIFICATION-FROM"))) {
    if (mailbox.fits(dico.lineText(line))) return line.score;
  }
  return 0;
}

// A hit replaces the points, even by fewer; no hit leaves them as they are.
void take(const TQKLINE* line, int32_t& points) {
  if (line) points = line->score;
}

// Looks the names of an archive's files up, each behind a flag: "Z:+mail.eml,...".
void checkArchive(TQXDICO& dico, const BLOCKPART& part, int32_t& points) {
  // This drops the "Z:" in front. Each round then cuts one name off, so the loop ends when the
  // list is used up. The flag stays on the name, which is why a pattern needs a star before it:
  // "*mail.eml".
  TBLOCK names = part.archiveListing.block();
  TBLOCK::BlockBeforeChar(names, ':');
  while (!names.empty()) {
    const TQKLINE* line =
        dico.scanBlock("NOTIFICATION-ATTACH-NAME", TBLOCK::BlockBeforeChar(names, ','), true);
    take(line, points);
    if (line) break;
  }
}

void checkAttachment(const TQXMSG& message, BLOCKPART& part, int32_t& points) {
  constexpr uint32_t smallBody = 4095;
  TQXDICO& dico = message.dico;
  for (const TQKLINE& line : dico->lines(dico->sectionByName("NOTIFICATION-ATTACH-HEADER"))) {
    // A line reads "Field=pattern"; what is left behind the "=" is the pattern. A missing field
    // never fits, while one that is there but empty fits an empty pattern.
    TBLOCK pattern = dico->lineText(line), value;
    const TBLOCK field = TBLOCK::BlockBeforeChar(pattern, '=');
    if (part.headerFieldIndex(field, value) < 0 || !matchStarPattern(value, pattern)) continue;
    points = line.score;
    break;
  }
  // Points may also stem from earlier steps, and any but 0 skip the name and the content. The
  // fields above and the names in a zip file are looked up regardless and can replace them.
  if (!points) take(dico.scanBlock("NOTIFICATION-ATTACH-NAME", part.fileName, true), points);
  if (!points && part.bodyLength <= smallBody)
    take(dico.scanBlock("NOTIFICATION-ATTACH-CONTENT", part.decodeContent(), true), points);
  if (part.fileKind == fkZip) checkArchive(dico, part, points);
}

int32_t notificationPoints(const TQXMSG& message) {
  const MailboxFacts& mailboxes = message.mailboxes;
  const BodyFacts& body = message.body;
  TQXDICO& dico = message.dico;
  // A delivery report is certain by its form, so no dictionary is asked.
  if (message.msg.flags & pfDsn) return 10000;

  const TBLOCK from = mailboxes.fromMailbox.address, to = mailboxes.firstRecipient.address;
  int32_t points = 0;
  take(message.rules.first("NOTIFICATION-REGEX").line, points);
  // The only step that adds: 20 from a rule and 7 from the sender make 27. The later ones replace,
  // so 99 from the Subject and then 1 from the body leave 1.
  if (points < kSure && (from.empty() || !syntax::equal(from, to)))
    points += mailboxPoints(message, mailboxes.fromMailbox);
  const bool toSelf = message.shapes.adnRecip.find('F') != STR::npos;
  if (points < kSure && !toSelf)
    take(dico.findFirstKeyword("NOTIFICATION-SUBJECT", message.searched(body.subjectWords)), points);
  if (points < kSure && !toSelf)
    take(dico.beginByKeywords("NOTIFICATION-SUBJECT-BEGIN", message.searched(body.subjectWords)), points);
  if (points < kSure) take(dico.findFirstKeyword("NOTIFICATION-BODY", message.searched(body.words)), points);
  if (points < kSure && dico->sectionByName("NOTIFICATION-HTML"))
    take(dico->matchRegex("NOTIFICATION-HTML", message.html().tags.block()), points);
  // Without this section, attachments aren't looked at, even if the dictionary lists names or
  // contents for them.
  if (points < kSure && dico->sectionByName("NOTIFICATION-ATTACH-HEADER"))
    for (BLOCKPART* part : message.msg.parts)
      if (part != message.msg.htmlPart && part != message.msg.textPart)
        checkAttachment(message, *part, points);
  return points;
}

}  // namespace

void checkNotification(const TQXMSG& message, Evidence& evidence) {
  if (!message.scan.isOn(QX_CHECK_NOTIFICATION)) return;
  const int32_t points = notificationPoints(message);
  // Negative points are a notification, too; only 0 is none.
  if (!points || message.rules.hold("No-Notification")) return;
  // What other checks found before is dropped, so this has to come before add().
  evidence.clear();
  evidence.spamState = QX_NOTIFICATION;
  evidence.add(points, "Notification");
}
