/*
 * Runs checkNonLatin and checkSubst on small messages and compares the causes they add. Most cases
 * ask how much foreign writing a message may hold before it scores: names, signatures, notices and
 * translations pass, while a text written to the reader in another script doesn't. The switches of
 * the user, the charset's name, the Subject, links and the sender's domain are varied one after
 * another. Each helper builds its message with a small dictionary of its own, so the expected
 * points can be read here.
 */
#include "checks/testcheck.h"

namespace {

// The dictionary has both forms of a charset line: "Cyrillic|koi8*" gives a label of its own,
// while "gb2312" is pattern and label in one. Either is found by the charset's name, whatever the
// text says.
std::string scriptsIn(const std::string& text, int32_t switches = 0, const char* charset = "utf-8",
                      const char* kind = "plain") {
  return causesOf(
      [=](TQXMSG& message, Evidence& evidence) {
        // Set just before the check, which joins them with the global switches; what either allows
        // is allowed.
        message.scan.user.switches = switches;
        checkNonLatin(message, evidence);
      },
      std::string("Content-Type: text/") + kind + "; charset=" + charset + "\r\n\r\n" + text,
      "[#EasternCharset]\n<30>Cyrillic|koi8*\n[#AsianCharset]\n<50>gb2312\n");
}

TEST(Charsets, ForeignScriptsAreToldFromAccentsAndSymbols) {
  // Chinese scores twice, 200 as Asian and 300 as not Latin. The second is asked only when neither
  // Eastern nor Asian scripts are allowed, so QX_ALLOW_ASIAN takes away both, and Arabic's 300 as
  // well. Cyrillic has a cause of its own, which only QX_ALLOW_EASTERN stops. QX_FORBID_LATIN
  // works the other way: it makes plain English score.
  const struct {
    const char* text;
    int32_t switches;
    const char* causes;
  } cases[] = {
      {"Здравствуйте, отправляю договор.", 0, "Cyrillic text (200)"},
      {"Здравствуйте, отправляю договор.", QX_ALLOW_EASTERN, ""},
      {"Здравствуйте, отправляю договор.", QX_ALLOW_ASIAN, "Cyrillic text (200)"},
      {"您好，附件是合同，请查收，谢谢。", 0, "Asian text (200);Non-latin Language (300)"},
      {"您好，附件是合同，请查收，谢谢。", QX_ALLOW_ASIAN, ""},
      {"مرحبا، أرسل لكم العقد", 0, "Non-latin Language (300)"},
      {"مرحبا، أرسل لكم العقد", QX_ALLOW_ASIAN, ""},
      {"Here is the contract.", 0, ""},
      {"Here is the contract.", QX_FORBID_LATIN, "Latin text (forbidden) (200)"},
      {"Here is the contract.\n\nИван Петров", QX_FORBID_LATIN, "Latin text (forbidden) (200)"},
      {"Süße Grüße, Jörg", 0, ""},
      {"Få øl på Ærø", 0, ""},
      {"I love you ❤️❤️❤️❤️❤️❤️", 0, ""},
      {"👨‍👩‍👧‍👦👨‍👩‍👧‍👦", 0, ""},
      {"✓ a\n✓ b\n✓ c\n✓ d\n✓ e\n✓ f\n✓ g\n✓ h\n✓ i\n✓ j\n✓ k", 0, ""},
      {"\uF0B7 a \uF0B7 b \uF0B7 c \uF0B7 d \uF0B7 e \uF0B7 f \uF0B7 g \uFFFD\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD",
       0, ""},
      {"Hi \U0001F3F4\U000E0067\U000E0062\U000E0077\U000E006C\U000E0073\U000E007F", 0, ""},  // Wales
      {"Sale\uFEFF \uFEFF \uFEFF \uFEFF \uFEFF \uFEFF \uFEFF \uFEFF \uFEFF \uFEFF \uFEFF", 0, ""},
      {"Ca\u0309m o\u031Bn ba\u0323n, he\u0323\u0302n ga\u0323\u0306p la\u0323i tu\u0302\u0300n sau "
       "nhe\u0301!",
       0, ""},
      {"M\u0254h\u0254 \u025Bny\u025B \u0254d\u0254", 0, ""},  // Akan

      // Letters of others pass, unless they are much of the text, or stand in Latin words.
      {"The contract is attached.\n\nKind regards\nדוד כהן", 0, ""},
      {"The contract is attached.\n\nKind regards\n王小明、李小龙", 0, ""},
      {"Ok!\n\nИван Петров", 0, ""},
      {"Thanks!\n\nדוד כהן, מנהל מכירות", 0, ""},
      {"Thanks!\n\nΓιώργος Παπαδόπουλος, Διευθυντής Πωλήσεων", 0, ""},
      {"The contract is attached.\n\nThis mail is for the addressee only.\nЭто письмо предназначено только "
       "для адресата. Если вы получили его по ошибке, удалите его.",
       0, ""},
      {"Hello!\n\nЭто письмо предназначено только для адресата. Если вы получили его по ошибке, удалите его.",
       0, "Cyrillic text (200)"},
      {"Hello Ann, see you on Sunday!\n\nЭто письмо предназначено только для адресата. Если вы получили его "
       "по ошибке, удалите его и сообщите об этом нам.\nThis mail is for the addressee only. If you got it "
       "by "
       "mistake, delete it and tell us.",
       0, ""},
      {"Это письмо предназначено только для адресата. This mail is for the addressee only.", 0, ""},
      // Question marks are no foreign letters.
      {"How are you??\n\nSee https://a.com/?id=7 for the plan of our trip.\n\n"
       "此邮件仅供收件人使用。如果您误收此邮件，请立即通知发件人并将其删除。本邮件及其附件可能含有保密信息，"
       "未经许可不得"
       "复制、使用或向他人披露其内容。",
       0, ""},
      // Below a letter, however short, stands a firm's signature with its notice.
      {"Could we meet on Thursday instead of Friday?? I have to see a doctor then.\n\n"
       "С уважением,\nСергей Волков, начальник отдела закупок\n\nЭто сообщение и все вложения предназначены "
       "только для адресата и могут содержать конфиденциальные сведения. Если вы получили его по ошибке, "
       "сообщите об этом отправителю и удалите его.",
       0, ""},
      {"Passed on:\n\nFrom: Сергей Волков\nTo: Ann\n\nCould we meet on Thursday instead of Friday, "
       "please?\n\n"
       "С уважением,\nСергей Волков, начальник отдела закупок\nООО Балтийские насосы, г. Калининград",
       0, ""},
      {"Hello 王小明,\n\nCould we meet on Thursday instead of Friday? I have to see a doctor.\n\n"
       "此邮件仅供收件人使用。如果您误收此邮件，请立即通知发件人并将其删除。本邮件及其附件可能含有保密信息。",
       0, ""},
      {"您好 Ann,\n\n您有四封未收到的信件。这是由于服务器延迟造成的，请在下面进行更正。", 0,
       "Asian text (200);Non-latin Language (300)"},
      {"Emmaさん、ご注文ありがとうございます。商品は明日発送します。", 0, ""},
      {"Many thanks, Иван Петров, начальник отдела закупок", 0, ""},

      // Letters that look Latin are foreign in foreign words, whatever stands below.
      {"Καλημέρα, σας στέλνω το συμβόλαιο.", 0, "Greek text (200)"},
      {"Νίκο,\n\nσου στέλνω τα έγγραφα που ζήτησες.\n\nKind regards\nMaria", 0, "Greek text (200)"},
      {"Как там Анна? Отправляю вам договор.\n\nhttps://a.com/?id=7", 0, "Cyrillic text (200)"},
      {"Yo\u0561r p\u0561ck\u0561ge f\u0561iled to \u0561rrive", 0, "Non-latin Language (300)"},
      {"A\u073Fm\u073Fa\u073Fz\u073Fo\u073Fn: your account is closed", 0, "Non-latin Language (300)"},
  };
  // The text is shown on failure, as the causes alone don't tell which case it was.
  for (const auto& c : cases) EXPECT_EQ(scriptsIn(c.text, c.switches), c.causes) << c.text;

  // A translation below, which may be longer.
  EXPECT_EQ(
      scriptsIn(repeated("The contract is attached. ", 40) + repeated("Договор прилагается к письму. ", 40)),
      "");

  // Firms' signatures are longer than many answers, and tell the house that they come from.
  const auto fromPumps = [](const std::string& below) {
    // Sends from pumps.ru and lists ru as a top-level domain, so that a link below the text can be
    // of the sender's own house or of another.
    return causesOf(checkNonLatin,
                    "Content-Type: text/plain; charset=utf-8\r\nFrom: sergei@pumps.ru\r\n\r\n"
                    "Thank you!\r\n\r\n" +
                        below,
                    "[$Tld]\nru\n");
  };
  const std::string signature =
      "С уважением,\r\nСергей Волков, начальник отдела закупок\r\n"
      "ООО Балтийские насосы, г. Калининград, Ленинский проспект, дом 18\r\n";
  // An offer in whole phrases, to set against the signature: its script is the same, but it speaks
  // to the reader.
  const std::string sentence =
      "Предлагаем насосы и запасные части к ним со склада в Калининграде, доставка по "
      "всей области за два дня, скидки постоянным клиентам.\r\n";
  // These four belong together. A Cyrillic signature passes with a link to the sender's own domain
  // and scores with a link to another. The offer may stand below such a signature, but with the
  // link alone, and no signature, it scores: the domain by itself excuses nothing.
  EXPECT_EQ(fromPumps(signature + "www.pumps.ru"), "");
  EXPECT_EQ(fromPumps(signature + "www.other.ru"), "Cyrillic text (200)");
  EXPECT_EQ(fromPumps(signature + "www.pumps.ru\r\n" + sentence), "");
  EXPECT_EQ(fromPumps(sentence + "www.pumps.ru"), "Cyrillic text (200)");

  // Answers keep the Subject of what they answer.
  const auto inThread = [](const std::string& fields, const std::string& text) {
    // The Subject is Cyrillic throughout, so an English text scores only on its account. It begins
    // with "Re:" in each case; what varies is whether an In-Reply-To field bears that out.
    return causesOf(
        checkNonLatin,
        "Content-Type: text/plain; charset=utf-8\r\nSubject: Re: Договор аренды\r\n" + fields + "\r\n" + text,
        "[$Tld]\ncom\n");
  };
  EXPECT_EQ(inThread("In-Reply-To: <1@a.com>\r\n", "The contract is fine."), "");
  EXPECT_EQ(inThread("", "The contract is fine."), "");  // a name, or that of a file
  // The same short answer with a link in it is no longer excused.
  EXPECT_EQ(inThread("", "The contract is at https://a.com/1"), "Cyrillic text (200)");
  // With no text at all, the Subject is all that the reader gets.
  EXPECT_EQ(inThread("", ""), "Cyrillic text (200)");
  // A long English text outweighs the foreign Subject without any field to show a thread.
  EXPECT_EQ(inThread("",
                     "The contract is fine, but we want to rent only the shop on the ground floor, not the "
                     "flat above it. Is that possible, and what would it cost?"),
            "");
  // Each language five times over, so that neither is a mere addition to the other.
  const std::string inBoth =
      repeated("The contract is attached. ", 5) + repeated("Договор прилагается к письму. ", 5);
  // The same text passes in a thread and scores outside it: here the field alone decides.
  EXPECT_EQ(inThread("In-Reply-To: <1@a.com>\r\n", inBoth), "");
  EXPECT_EQ(inThread("", inBoth), "Cyrillic text (200)");
  // In-Reply-To excuses the Subject, not an answer that is itself written in Cyrillic.
  EXPECT_EQ(inThread("In-Reply-To: <1@a.com>\r\n", "Договор подписан, отправляю вам."),
            "Cyrillic text (200)");

  // The text is plain ASCII, so the 30 points come from the name alone. "KOI8-R" fits "koi8*" in
  // spite of its capitals, and the label before the bar gets " charset" added.
  EXPECT_EQ(scriptsIn("Hello there", 0, "KOI8-R"), "Cyrillic charset (30)");
  // With Eastern scripts allowed, the section of their charsets isn't searched at all.
  EXPECT_EQ(scriptsIn("Hello there", QX_ALLOW_EASTERN, "KOI8-R"), "");
  // A line without a bar gives its pattern as the cause, with nothing added.
  EXPECT_EQ(scriptsIn("Hello there", 0, "gb2312"), "gb2312 (50)");

  // A sentence is as much of a page whether it may be hidden or not.
  for (const char* style : {"", " style=zoom:2"})
    EXPECT_EQ(scriptsIn("<p>" + repeated("The contract is attached. ", 999) + "<p" + style +
                            ">Здравствуйте, отправляю договор.",
                        0, "utf-8", "html"),
              "")
        << style;

  // Two Greek words within an English sentence don't make it Greek, in the text of an image
  // either.
  EXPECT_EQ(scriptsIn("<img src=a alt='Greetings from Athens, where we learned καλημέρα and ευχαριστώ'>", 0,
                      "utf-8", "html"),
            "");

  // Cyrillic under the name of a Latin charset.
  std::string letters = "\xC0\xC1\xC2\xC3\xC4\xC5\xC6\xC7\xC8\xC9 \xCA\xCB\xCC\xCD\xCE\xCF\xD0\xD1\xD2\xD3";
  // Exactly 20 different bytes from 0xC0 up, the fewest that count as an alphabet. All 20 stand
  // beside another such byte, where 20 / 4 * 3 = 15 would do.
  EXPECT_EQ(scriptsIn(letters, 0, "iso-8859-1"), "Too many extended chars (150)");
  // This cause too is asked for only when neither Eastern nor Asian scripts are allowed.
  EXPECT_EQ(scriptsIn(letters, QX_ALLOW_EASTERN, "iso-8859-1"), "");
  // Without the first byte 19 different letters are left, one too few.
  EXPECT_EQ(scriptsIn(letters.substr(1), 0, "iso-8859-1"), "");
  std::string accents = letters.substr(0, 10);
  // Puts an n after each of the last ten, as accents stand in Latin words. There are still 20
  // different letters, but only the first ten touch one another, and 10 is below the 15 needed.
  for (const char c : letters.substr(10)) accents += {c, 'n'};
  EXPECT_EQ(scriptsIn(accents, 0, "iso-8859-1"), "");
}

// The letters of a link must not count as Latin text, or a long enough link would hide a foreign
// letter beside it.
TEST(Charsets, LinksSayNothingInLatin) {
  const std::string letter =
      "Предлагаем насосы и запасные части к ним со склада в Калининграде, доставка по всей области за два "
      "дня.";
  // 5,500 characters, many times the length of the letter, so that counting them would change the
  // result.
  const std::string path = repeated("abcdefghij/", 500);
  // A link has to be known with its scheme and without it.
  for (const char* link : {"https://a.com/", "www.a.com/"}) {
    // Tried above the letter and then below it, as what stands first or last in a text may be
    // weighed differently.
    EXPECT_EQ(scriptsIn(link + path + "\r\n\r\n" + letter), "Cyrillic text (200)") << link;
    EXPECT_EQ(scriptsIn(letter + "\r\n\r\n" + link + path), "Cyrillic text (200)") << link;
    // Who passes on a link writes nothing, but his phone signs.
    EXPECT_EQ(scriptsIn(link + path + "\r\n\r\nОтправлено из мобильного приложения"), "") << link;
  }
}

TEST(Charsets, PlaceholdersThatWereLeftUnfilled) {
  // A per cent sign in the charset's name is enough for 100 points, whatever surrounds it. In the
  // text the dictionary's pattern decides: it wants capitals with an underscore between two signs,
  // so "100% or 50%" passes and "%FIRST_NAME%" gets the 60 points of its line.
  const struct {
    const char *charset, *text, *causes;
  } cases[] = {
      {"utf-8", "Dear Ann, 100% or 50%", ""},
      {"\"%CHARSET%\"", "Dear Ann", "Subst'd charset (100)"},
      {"utf-8", "Dear %FIRST_NAME%", "Subst vars (60)"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkSubst,
                       std::string("Content-Type: text/plain; charset=") + c.charset + "\r\n\r\n" + c.text,
                       "[!SubstRegex]\n<60>%[A-Z]+_[A-Z_]+%\n"),
              c.causes);
}

}  // namespace
