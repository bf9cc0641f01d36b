/*
 * Feeds small made-up messages to checkNonLatin and compares the causes it reports, with their
 * points, to an expected string; an empty string means that nothing counts. One table varies the
 * body text and an attached picture, the other varies header lines and text. Neighbouring rows
 * often differ in a single thing, which shows what tips the result.
 */
#include "checks/testcheck.h"

namespace {

TEST(OtherScripts, SignaturesOfFilesAndPhonesAreNoLetters) {
  // Begins with its own delimiter and ends with a line break, since the message below puts it
  // between the text and the closing delimiter. Empty `parts` leave the text as the only part.
  const std::string picture =
      "--b\r\nContent-Type: image/png; name=a.png\r\nContent-Transfer-Encoding: "
      "base64\r\n\r\niVBORw0KGgo=\r\n";
  const std::string note = "Посылаю счёт, оплатите до пятницы. Анна";
  const struct {
    std::string text, parts, causes;
  } cases[] = {
      {"Отправлено с iPhone", picture, ""},
      {"Отправлено с iPhone", "", ""},
      {"--\r\nΣτάλθηκε από το Samsung κινητό μου", "", ""},
      {"Купите айфон дёшево", "", "Cyrillic text (200)"},
      {"Купите дешёвый iPhone: ivan@a.ru", "", "Cyrillic text (200)"},
      {"Отправлено из Outlook https://aka.ms/o0ukef", "", ""},
      {"Με εκτίμηση,\r\nΝίκος Παπαδόπουλος\r\nwww.pumps.gr", picture, ""},
      {"Με εκτίμηση,\r\nΝίκος Παπαδόπουλος\r\nwww.pumps.gr", "", "Greek text (200)"},
      {"ขอแสดงความนับถือ\r\nสมชาย ใจดี", picture, ""},
      {note, picture, ""},
      {note + ", Москва, улица Ленина, www.a.ru", picture, "Cyrillic text (200)"},
      {note + ", Москва, улица Ленина, 8-495-123-45-67", picture, "Cyrillic text (200)"},
      {"Анна Орлова\r\nул. Ленина, 8-495-123-45-67", picture, ""},
      {note + "\r\nhttp://a.ru/1", picture, "Cyrillic text (200)"},
      {repeated(note + " ", 300), picture, "Cyrillic text (200);Non-latin Language (300)"},
      {"Yo\u0561r p\u0561ck\u0561ge f\u0561iled to \u0561rrive", picture, "Non-latin Language (300)"},
  };
  // The boundary b in the header must match the delimiters around the parts. EXPECT_EQ goes on
  // after a mismatch, so one run shows all rows that fail.
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkNonLatin,
                       "Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n"
                       "Content-Type: text/plain; charset=utf-8\r\nContent-Id: <1>\r\n\r\n" +
                           c.text + "\r\n" + c.parts + "--b--",
                       "[$Tld]\nru\n"),
              c.causes)
        << c.text;
}

TEST(OtherScripts, WhatIsSaidInLatinCountsWhereverItStands) {
  // Pieces that the rows put together. Header pieces end with their own line break, since the loop
  // adds only the blank line after them; `english` and `link` begin with line breaks, so they can
  // follow a text directly.
  const std::string
      subject = "Subject: Running late, start without me\r\n",
      signature = "С уважением,\r\nСергей Волков", answer = "In-Reply-To: <1@a.com>\r\n",
      thanks = "Thanks, it comes on Monday.\r\n\r\n", wrote = "On 17 Nov 2025, at 08:40, Ann Berg wrote:\r\n",
      fields = "From: ann@own.com\r\nSent: Monday\r\nTo: Tom\r\nSubject: Hello\r\n\r\n",
      link = "\r\nhttps://a.com/1",
      note = "Договор прилагается. Оплатите счёт до пятницы, мы ждём машину в понедельник.",
      english =
          "\r\n\r\nThe contract is attached. Please pay until Friday, since we expect the car on Monday.",
      letter = repeated(note, 1000);
  // An answer may quote a Cyrillic letter under `wrote` or `fields`; it counts 200 without
  // In-Reply-To, without such a heading, or with a link after the quotation. A translation excuses
  // `note` even with a link, but not the far longer `letter`. For the Greek title of two words two
  // Latin words suffice, one doesn't. The Chinese text gets both causes although an English line
  // follows it.
  const struct {
    std::string header, text, causes;
  } cases[] = {
      {subject, signature, ""},
      {subject, signature + "\r\n+7 495 123-45-67", "Cyrillic text (200)"},
      {subject, note, "Cyrillic text (200)"},
      {answer, thanks + wrote + letter, ""},
      {answer, thanks + fields + letter, ""},
      {answer, thanks + letter, "Cyrillic text (200)"},
      {answer, thanks + "On Monday Tom Bell wrote:\r\n" + letter, "Cyrillic text (200)"},
      {answer, thanks + wrote + letter + link, "Cyrillic text (200)"},
      {"", thanks + wrote + letter, "Cyrillic text (200)"},
      {answer + "Auto-Submitted: auto-replied\r\n", note, ""},
      {answer + "Auto-Submitted: auto-replied\r\n", letter, "Cyrillic text (200)"},
      {answer + "Subject: Автоматический ответ: Hello\r\n", thanks, ""},
      {"Subject: Иван Петров\r\n", thanks, ""},
      {"Subject: Договор прилагается, оплатите счёт до пятницы, пожалуйста\r\n", thanks,
       "Cyrillic text (200)"},
      {"", note + english, ""},
      {"", note + english + link, ""},
      {"", "Дорогие жильцы!\r\nDear tenants,\r\n" + note + english + link, ""},
      {"", letter + english + link, "Cyrillic text (200)"},
      {"", "Χριστουγεννιάτικο παζάρι\r\nChristmas bazaar", ""},
      {"", "Χριστουγεννιάτικο παζάρι\r\nChristmas", "Greek text (200)"},
      {"",
       "由于管道维修，周四上午九点至下午一点将停水。请提前一晚储备几瓶水。\r\nClick here to get no more "
       "mail.",
       "Asian text (200);Non-latin Language (300)"},
      {"Subject: Договор прилагается, оплатите его до пятницы / Please pay until Friday\r\n",
       note + english + link, ""},
      {"Subject: Договор прилагается, оплатите его до пятницы, пожалуйста\r\n", note + english + link, ""},
      {"Subject: Договор прилагается, оплатите его до пятницы, мы ждём машину / Hello\r\n", thanks,
       "Cyrillic text (200)"},
      {"",
       "配管の修理のため、木曜日の午前9時から午後1時まで断水いたします。\r\n"
       "There will be no water on Thursday from 9 to 1 because of repairs.",
       ""},
  };
  // `header` may be empty or hold several lines, as long as each is whole.
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkNonLatin,
                       "Content-Type: text/plain; charset=utf-8\r\nTo: Ann Berg <ann@own.com>\r\n" +
                           c.header + "\r\n" + c.text,
                       "[$Tld]\ncom\n"),
              c.causes)
        << c.header << c.text;
}

}  // namespace
