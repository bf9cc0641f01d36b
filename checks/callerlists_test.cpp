/*
 * Gives lists to checkCallerList and compares the causes, the score and its two subtotals. The
 * table fills in mailboxes and hosts by hand, so that a case can set just what its rule depends
 * on; tests that need several senders or thousands of recipients parse a header instead. The last
 * one asks not for a score but whether the work stays within a purse.
 */
#include "checks/checks.h"
#include "core/purse.h"
#include "message/stages.h"
#include "message/testmessage.h"

namespace {

TEST(CallerLists, ScoreEveryLineThatFits) {
  // A message from ann@a.example, to bob@b.example unless the case says otherwise.
  const struct {
    const char *list, *causes;
    const char* recipient = "bob@b.example";
    bool secondRecipient = false;
    const char* params = "";
  } cases[] = {
      {"-ann@a.example\r\n+*@A.example\n", "From=ann@a.example (5000);From=*@A.example (-5000)"},
      {"-Ann Lee \n-Ann\n-\n x\n", "From=Ann Lee (5000)"},
      {"-192.0.2.*\n-192.0.3.*\n", "IP=192.0.2.7 (5000);IP=192.0.3.1 (5000)"},
      {"+192.0.2.*\n+192.0.3.*\n", "IP=192.0.3.1 (-5000)"},
      {"\xEF\xBB\xBF-sender@*\n", "Sender=sender@* (5000)"},
      {"-reply@a.example\n", "Reply-To=reply@a.example (5000)"},
      {"-bounce@*\n", "Return-Path=bounce@* (5000)", "bob@b.example", false, "mailfrom=<bounce@c.example>"},
      {"=*\n=bob@*\n=x*\n", "Copy to bob@b.example (-1000);Copy to bob@b.example (-1000)"},
      // White entries don't count for mail that seems to come from the recipient himself,
      {"+ann@a.example\n", "", "ann@a.example"},
      {"+ann@a.example\n", "From=ann@a.example (-5000)", "ann@a.example", false, "ForceWhiteList"},
      // nor do general ones for mail to one recipient in the sender's domain.
      {"+*@a.example\n+ann@a.example\n", "From=ann@a.example (-5000)", "bob@a.example"},
      {"+*@a.example\n", "From=*@a.example (-5000)", "bob@a.example", true},
      {"+*@a.example\n", "From=*@a.example (-5000)", "bob@a.example", false, "forcewhitelist"},
  };
  for (const auto& c : cases) {
    TestMessage message;
    message.setParams(c.params);
    // Has to come before smtpFrom is read below, as a case may give the envelope's sender by
    // "mailfrom=".
    buildParams(message.host, message.shapes.hdr);
    // The two IPs tell the kinds of entry apart: this one counts for black entries only, smtpIp
    // for white ones as well.
    message.host.ip.append(toBlock("192.0.2.7"));
    message.host.smtpIp = toBlock("192.0.3.1");
    message.mailboxes.fromMailbox.address = toBlock("ann@a.example");
    message.mailboxes.fromMailbox.name = toBlock("Ann Lee");
    const bool toSelf = std::string_view(c.recipient).starts_with("ann");
    // For mail to oneself all the sender's addresses must be the recipient's; a single other one
    // would let the white entry count.
    message.mailboxes.replyToMailbox.address = toBlock(toSelf ? "ann@a.example" : "reply@a.example");
    message.mailboxes.senderMailbox.address = toBlock(toSelf ? "ann@a.example" : "sender@a.example");
    // With an envelope sender the Return-Path stays empty, so that the check has to fall back on
    // smtpFrom.
    if (message.host.smtpFrom.empty()) message.mailboxes.returnPathMailbox = message.mailboxes.fromMailbox;
    message.mailboxes.firstRecipient.address = toBlock(c.recipient);
    message.mailboxes.recipients.add(message.mailboxes.firstRecipient);
    // Two recipients are enough to let a general entry for the sender's own domain count.
    if (c.secondRecipient) message.mailboxes.recipients.add(message.mailboxes.fromMailbox);
    checkCallerList(message, message.evidence, toBlock(c.list));
    EXPECT_EQ(message.causes(), c.causes) << c.list;
    // Points go into one subtotal or the other, so none may be lost or counted twice.
    EXPECT_EQ(message.evidence.subtotalA + message.evidence.subtotalB, message.evidence.score);
  }
}

TEST(CallerLists, OneBlackSenderIsEnoughWhiteMustBeAll) {
  // Joe is the second sender in the From. A black entry for him is enough. "+ann@*" alone leaves
  // him a stranger and gives 0; once "+*@c.example" covers him, Ann's entry counts. The result is
  // -5000 and not -10000, because his own entry only clears the way.
  for (const auto& [list, score] :
       {std::pair("-joe@*\n", 5000), {"+ann@*\n", 0}, {"+ann@*\n+*@c.example\n", -5000}}) {
    TestMessage message;
    message.load("From: Ann <ann@b.example>, joe@c.example\r\nTo: bob@d.example\r\n\r\n");
    message.parseHeader();
    checkCallerList(message, message.evidence, toBlock(list));
    EXPECT_EQ(message.evidence.score, score) << list;
  }
}

TEST(CallerLists, WhiteEntriesHaveASubtotal) {
  TestMessage message;
  message.mailboxes.fromMailbox.address = toBlock("ann@a.example");
  checkCallerList(message, message.evidence, toBlock("-ann@*\n+ann@*\n"));
  // White points go to subtotalA and black ones to subtotalB, though the score itself comes to 0.
  EXPECT_EQ(message.evidence.subtotalA, -5000);
  EXPECT_EQ(message.evidence.subtotalB, 5000);
}

TEST(CallerLists, ManyRecipientsPayForALongList) {
  std::string to = "To: ", list;
  // No entry fits any recipient, so no line can stop early at a match.
  for (int i = 0; i < 10'000; ++i) {
    to += std::to_string(i) + "@a.example, ";
    list += "=ann@" + std::to_string(i) + ".example\n";
  }
  TestMessage message;
  message.load((to + "\r\n\r\n").c_str());
  message.parseHeader();
  // Makes a new purse for each call, so the short list takes nothing from what the long one may
  // spend.
  const auto isEnough = [&](TBLOCK some) {
    return Purse::forText(Purse::kForText).spendOn([&] { checkCallerList(message, message.evidence, some); });
  };
  // 20,000 bytes hold some 1,170 lines of the 10,000, so the same recipients cost about a ninth of
  // the whole list.
  EXPECT_TRUE(isEnough(toBlock(list).first(20'000)));
  EXPECT_FALSE(isEnough(toBlock(list)));
}

}  // namespace
