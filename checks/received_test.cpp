/*
 * Runs checkReceived on headers made mostly of Received lines and compares the causes with their
 * points; an empty string means that nothing speaks against the relays. Many records share one
 * date, so their ids can be worked out from that moment, and rows that step just over a limit show
 * where it lies. The later tests cover two relays of one client, records of Microsoft's server and
 * the fields of Hotmail.
 */
#include "checks/testcheck.h"

namespace {

constexpr const char* kDate = "Mon, 1 Jan 2024 10:00:00 +0000";  // 1704103200

// The date goes behind the semicolon, and the id is compared with it. Each result is a whole
// header line, so relays can be strung together, the upper one first.
std::string relay(const std::string& record, const std::string& date = kDate) {
  return "Received: " + record + "; " + date + "\r\n";
}

// Sendmail's id 401A00aa012345 begins with the time: 4 gives the year 1996 + (4 + 60 - 36) % 60 =
// 2024, then come month 0, day 1, hour A = 10, minute 0 and second 0, which is kDate itself.
// Exactly 35 days are still allowed. In o01A00aa012345 the o is 50, which gives 2010. With a date
// that can't be read the first id is forged too.
TEST(Received, QueueIdsFitTheirServers) {
  // Exim's 1rK counts units of 62^3 = 238328 seconds. An id may be an hour older than the date, so
  // 1rJ still passes when the digit changes, but not two hours later. S6K is kDate in base 36.
  // Netscape's S6KUG0 is 1704103200 in that base, and S7KUG0 lies 36^4 = 1679616 seconds later.
  // The Sun Java id has the same six digits at positions 1 to 3 and 9 to 11, counted from 0; M for
  // K adds 2 * 46656 = 93312 seconds, more than the day allowed.
  const struct {
    const char *record, *date, *causes;
  } cases[] = {
      // The month and day of the id, then 35 days later and one second more.
      {"from a by b (8.14.4/8.14.4) with ESMTP id 401A00aa012345", kDate, ""},
      {"from a by b (8.14.4/8.14.4) with ESMTP id 401A00aa012345", "Mon, 5 Feb 2024 10:00:00 +0000", ""},
      {"from a by b (8.14.4/8.14.4) with ESMTP id 401A00aa012345", "Mon, 5 Feb 2024 10:00:01 +0000",
       "Forged rcvd Sendmail (303)"},
      {"from a by b (8.14.4/8.14.4) with ESMTP id 401A00aa012345 (comment)", "long ago",
       "Forged rcvd Sendmail (303)"},
      {"from a by b (8.13.1/8.13.1) with ESMTP id 401A00aa012345", kDate, ""},
      {"from a by b (8.13.1/8.13.1) with ESMTP id 401A00aa01234", kDate, "Forged rcvd Sendmail (303)"},
      {"from a by b (8.9.3/8.9.3) with SMTP id KAA12345 (comment)", kDate, ""},
      {"from a by b (8.9.3/8.9.3) with SMTP id 20240101100000", kDate, "Forged rcvd Sendmail (303)"},
      {"from a by b (8.9.3/8.9.3) with SMTP id 1rKFAx-0001Ab-CD", kDate, ""},
      {"from a by b (8.10.2/8.10.2) with ESMTP id 401A00aa012345", kDate, ""},
      {"from a by b (8.14.4/Switch-3.4.4) with ESMTP id 12345", kDate, ""},  // counts on its own
      {"from a by b (8.17.1/8.17.1) with SMTP id 20240101100000", kDate, ""},
      {"from a by b with ESMTP id o01A00aa012345", kDate, "Forged rcvd Sendmail (303)"},

      // The first three digits are new since 17:53:20 of the day before.
      {"from a by b with esmtp (Exim 4.96) id 1rKFAx-0001Ab-1C", kDate, ""},
      {"from a by b with esmtp (Exim 4.97) id 1rKFAx-00000001234-1abc", kDate, ""},
      {"from a by b with esmtp id 1qKFAx-0001Ab-1C", kDate, "Forged rcvd Exim (303)"},
      {"from a by b with esmtp (Exim 4.96) id 1rJzzz-0001Ab-1C", "Sun, 31 Dec 2023 17:53:20 +0000", ""},
      {"from a by b with esmtp (Exim 4.96) id 1rJzzz-0001Ab-1C", "Sun, 31 Dec 2023 20:00:00 +0000",
       "Forged rcvd Exim (303)"},
      {"from a by b with esmtp (Exim 4.96) id S6KAxx-0001Ab-1C", kDate, ""},
      {"from a by b with esmtp (Gmexim) id 1aaaaa-0001Ab-1C", kDate, ""},
      {"from a by b with esmtp id 1AlnuQ-0007hv-00", kDate, ""},

      {"from a by b (Netscape Messaging Server 3.6) with SMTP id AAA12F4", kDate, ""},
      {"from a by b (Netscape Messaging Server 3.6) with SMTP id 12F45", kDate, "Forged rcvd Netscape (303)"},
      {"from a by b (Netscape Messaging Server 5.0) with SMTP id 123", kDate, "Forged rcvd Netscape (303)"},
      {"from a by b (Netscape Messaging Server of ours) with SMTP id 123", kDate, ""},
      {"from a by b (Netscape Messaging Server 4.0b2 x) with SMTP id ?", kDate, ""},
      {"from a by b (Netscape Messaging Server 4.15) with SMTP id S6KUG000.ABC", kDate, ""},
      {"from a by b (Netscape Messaging Server 4.15) with SMTP id S7KUG000.ABC", kDate,
       "Forged rcvd Netscape (303)"},

      {"from a by b (Sun Java System Messaging Server 6.2) with ESMTP id <0S6K00AB0UG0CD10@c>", kDate, ""},
      {"from a by b (Sun Java System Messaging Server 6.2) with ESMTP id <0S6M00AB0UG0CD10@c>", kDate,
       "Forged rcvd Sun Java (303)"},
      {"from a by b (Sun Java System Messaging Server 6.2) with ESMTP id <0S6K00AB0UG0CD1@c>", kDate,
       "Forged rcvd Sun Java (303)"},
      {"from a by b (Sun Java System Messaging Server 6.2) with ESMTP id <0s6K00AB0UG0CD10@c>", kDate,
       "Forged rcvd Sun Java (303)"},

      // Twelve hours, and a second more. Zoho's ids are nearly of this form.
      {"from a by b with ESMTPSA id q12sm1234567wmf.12.2023.12.31.22.00.00 for <a@b.example>", kDate, ""},
      {"from a by b with ESMTPSA id q12sm1234567wmf.12.2023.12.31.21.59.59", kDate,
       "Forged rcvd Gmail (303)"},
      {"from a by b with SMTPS id a640c23a62f3amr123.12.1704103200123", kDate, ""},
      {"from a by b with SMTPS id a640c23a62f3amr123.12.1704013200123", kDate, "Forged rcvd Gmail (303)"},
      {"by b with SMTPS id 1774116525995553.4001256750511", kDate, ""},

      {"from a by b (Postfix) with ESMTP id 4T3X7k2Z1Yz9rxl", kDate, ""},
      {"from a by b with SMTP", kDate, ""},
  };
  // A header with one relay has only `rcvd`, so no cause here names `labo`.
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkReceived, relay(c.record, c.date) + "\r\n"), c.causes) << c.record << c.date;

  // The q in place of r puts the id 62^4 = 14776336 seconds back, about 171 days.
  const std::string forged = relay("from a by b with esmtp (Exim 4.96) id 1qKFAx-0001Ab-1C");
  // Above another relay the forged one becomes `labo`. The lower one has no id and is left alone.
  EXPECT_EQ(causesOf(checkReceived, forged + relay("from c by a with SMTP") + "\r\n"),
            "Forged labo Exim (303)");
  // A rule of this name that holds ends the check after Sendmail's turn, so it excuses ids of
  // Netscape, Sun Java and Gmail as well as Exim's.
  EXPECT_EQ(causesOf(checkReceived, forged + "\r\n", "[^No-ForgedExim]\nalways: (Version=.)\n"), "");
}

TEST(Received, TwoRelaysOfOneClient) {
  // The upper relay becomes `labo` and changes only in its address; `first` becomes `rcvd`, whose
  // shape is compared with the known ones.
  const auto causes = [](const std::string& ip, const std::string& first) {
    return causesOf(checkReceived,
                    relay("from x [" + ip + "] by mx.b.example with SMTP") + relay(first) + "\r\n");
  };
  EXPECT_EQ(causes("8.8.4.4", "from [8.8.4.4] by mail.example"), "Forged rcvd/labo (303)");
  EXPECT_EQ(causes("8.8.8.8", "from [8.8.4.4] by mail.example"), "");
  // The loopback address in both records proves nothing.
  EXPECT_EQ(causes("127.0.0.1", "from [127.0.0.1] by mail.example"), "");
  // The client's name, the server's program and the id give `first` a shape that isn't listed, so
  // the shared address alone doesn't count.
  EXPECT_EQ(causes("8.8.4.4", "from a.example [8.8.4.4] by mail.example (Postfix) with ESMTP id 12AB"), "");
}

TEST(Received, MicrosoftRelaysKnowTheirClients) {
  const char* const microsoft = " by b with Microsoft SMTPSVC(5.0.2195.6713)";
  EXPECT_EQ(causesOf(checkReceived, relay("from a ([8.8.4.4])" + std::string(microsoft)) + "\r\n"), "");
  // Either sign is enough: here "unknown (" at the start, in the next case a recipient.
  EXPECT_EQ(causesOf(checkReceived, relay("from unknown (192.0.2.1)" + std::string(microsoft)) + "\r\n"),
            "LoSMTPSVC (60)");
  EXPECT_EQ(causesOf(checkReceived, relay("from a" + std::string(microsoft) + " for <a@b.example>") + "\r\n"),
            "LoSMTPSVC (60)");
}

TEST(Received, HotmailWritesItsOwnFields) {
  // The server in `dav` and the start of `id` agree in BAY7-DAV3, while `otherId` has BAY8.
  // `fields` stand apart so that a case can leave them out.
  const std::string pickup = relay("from mail pickup service by hotmail.com with Microsoft SMTPSVC"),
                    dav =
                        "Received: from 192.0.2.1 by BAY7-DAV3.hotmail.com with DAV;"
                        "\r\n\tMon, 01 Jan 2024 10:00:00 +0000\r\n",
                    fields =
                        "X-Originating-IP: [192.0.2.1]\r\n"
                        "X-Originating-Email: [ann@hotmail.example]\r\n"
                        "X-Sender: ann@hotmail.example\r\n"
                        "X-OriginalArrivalTime: 01 Jan 2024 10:00:00.0123 (UTC) "
                        "FILETIME=[C2D3E4F5:01DA3C99]\r\n",
                    id = "Message-ID: <BAY7-DAV3A1B2C3D@phx.example>\r\n",
                    otherId = "Message-ID: <BAY8-DAV3A1B2C3D@phx.example>\r\n";
  EXPECT_EQ(causesOf(checkReceived, pickup + dav + id + fields + "\r\n"), "");
  EXPECT_EQ(causesOf(checkReceived, dav + id + fields + "\r\n"), "");
  EXPECT_EQ(causesOf(checkReceived, dav + otherId + fields + "\r\n"), "Fgd Hotmail (200)");
  // Neither the pickup relay nor the matching id makes up for the missing `fields`.
  EXPECT_EQ(causesOf(checkReceived, pickup + dav + id + "\r\n"), "Fgd Hotmail (200)");

  // Only the server and the Message-ID vary and `fields` are there each time, so a cause comes
  // from those two.
  const auto http = [&](const std::string& server, const std::string& messageId) {
    return causesOf(checkReceived, "Received: from 192.0.2.1 by " + server +
                                       " with HTTP;"
                                       "\r\n\tMon, 01 Jan 2024 10:00:00 GMT\r\nMessage-ID: <" +
                                       messageId + "@phx.example>\r\n" + fields + "\r\n");
  };
  // Without the pickup service nothing else may be odd.
  EXPECT_EQ(http("by2fd.bay2.hotmail.msn.com", "BAY2-F12ABC"), "");
  // The numbers must agree: bay2 meets BAY3 here, bay3 meets BAY2 in the next case.
  EXPECT_EQ(http("by2fd.bay2.hotmail.msn.com", "BAY3-F12ABC"), "Fgd Hotmail (200)");
  EXPECT_EQ(http("by2fd.bay3.hotmail.msn.com", "BAY2-F12ABC"), "Fgd Hotmail (200)");
  // Agreement alone isn't enough: 30 stands on both sides and is still refused.
  EXPECT_EQ(http("by30fd.bay30.hotmail.msn.com", "BAY30-F12ABC"), "Fgd Hotmail (200)");
  // Without a bay part in the server's name there is nothing for the id to agree with.
  EXPECT_EQ(http("by2fd.hotmail.msn.com", "BAY2-F12ABC"), "Fgd Hotmail (200)");
}

}  // namespace
