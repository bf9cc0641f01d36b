// The dictionary that ships with the engine judges letters as everybody gets them.
#include <algorithm>
#include <regex>
#include <string>
#include <vector>

#include "engine/testhost.h"
#include "message/tqxmsg.h"

namespace {

// The parts in which the letters of a test differ; verdictOn() supplies the rest. The pointers own
// nothing and lead to string literals. `from` holds the name and the address, `text` separates its
// lines with CRLF.
struct Letter {
  const char *from, *subject, *text;
};

// Scans the letter with a host of its own, so that one letter can't influence the next. `relays`
// goes in front of the From line as it is: it may hold any header fields, but its last line must
// end in CRLF, or it runs into the From line. Without it the letter has no Received line. Date and
// Message-ID are given, so that their absence doesn't count against a letter, and the recipient is
// Jane Miller, whom some letters address by name.
int verdictOn(const Letter& letter, const std::string& relays = "") {
  TestHost host;
  return host.scan(
      relays + "From: " + letter.from + "\r\nTo: Jane <jane.miller@host.com>\r\nSubject: " + letter.subject +
      "\r\nDate: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <20240701100000.GA1@sender.com>\r\n"
      "\r\n" +
      letter.text + "\r\n");
}

// Sent by a machine without a name, as most spam is. The dictionary owes no line to any of these letters:
// what it learned from others has to do for most.
TEST(Dictionary, KnowsTheSubjectsOfSpam) {
  // Letters in seven languages, with a link, a telephone number, a free mailbox or nothing but
  // words to go by. The list may hold letters that aren't recognised, as the test asks for a share
  // of it.
  const Letter letters[] = {
      {"John <john@freemail.com>", "Urgent business proposal",
       "I am the barrister of a late client who left no next of kin. The sum of 12,500,000.00 dollars is "
       "yours. Send your account number and keep this strictly confidential."},
      {"Awards <claims@win.com>", "Winning notification",
       "Your email address won our lottery. Batch number 7741. Contact the claims agent to claim your "
       "prize."},
      {"Account Team <notice@mail-check.com>", "Your account has been limited",
       "Dear customer, we noticed unusual activity. Verify your identity within 24 hours to avoid "
       "suspension: http://203.0.113.9/login"},
      {"Parcels <info@post-track.com>", "Your package could not be delivered",
       "The customs fee was not paid. Pay the delivery fee within 48 hours: https://other-site.com/pay"},
      {"x <x@random.com>", "Hello",
       "I hacked your computer and recorded you through your webcam. Send 900 dollars in bitcoin to my "
       "wallet."},
      {"Shop <shop@meds.com>", "V1agra", "Cheap meds without prescription: viagra, cialis. Order now!"},
      {"Finance <loans@money.com>", "Loan offer",
       "Personal loans at a low interest rate, even with bad credit. No credit check. Apply now."},
      {"Banque <info@verif.com>", "Votre compte a ete suspendu",
       "Cher client, merci de confirmer votre compte sous 24 heures. Cliquez ici: http://autre-site.com/"},
      {"Bank <info@pruefung.com>", "Ihr Konto wurde gesperrt",
       "Sehr geehrter Kunde, bestaetigen Sie Ihre Daten innerhalb von 24 Stunden. Klicken Sie hier: "
       "http://andere-seite.com/"},
      {"Banco <info@seguro.com>", "Su cuenta ha sido suspendida",
       "Estimado cliente, verifique su identidad. Haga clic: http://otro-sitio.com/"},
      {"Banca <info@sicura.com>", "Il tuo conto e stato sospeso",
       "Gentile cliente, verifica il tuo account entro 24 ore. Clicca qui: http://altro-sito.com/"},
      {"Banco <info@modulo.com>", "Sua conta foi bloqueada",
       "Prezado cliente, confirme seus dados em 24 horas. Clique aqui: http://outro-site.com/"},
      {"Billing <billing4471@gmail.com>", "Invoice 88120",
       "Your antivirus subscription was renewed and $399.99 was debited. If you did not place this order, "
       "call +1 (888) 555-0199 to cancel and get a refund."},
      {"Peter Brown <office.chief@gmail.com>", "Quick request",
       "Are you available? I am in a meeting and can't talk. Purchase five gift cards and send me the "
       "codes."},
      {"Recruiting <team@global-jobs.com>", "Part time job",
       "We are hiring! Work from home and earn $300 per day. No experience needed. Write to our manager on "
       "WhatsApp."},
      {"Amit <amit@ranking-team.com>", "SEO proposal",
       "Your website is not ranking on the first page of Google. Our SEO packages are affordable. May I send "
       "you a quote? Please share your phone number."},
      {"Bank <service@mijn-update.com>", "Uw rekening is geblokkeerd",
       "Geachte klant, bevestig uw gegevens binnen 24 uur: https://mijn-update.com/"},
      {"Frau Berger <monika.berger@gmail.com>", "Spende",
       "Ich bin schwer krank. Mein verstorbener Mann hat mir 4,5 Millionen Euro hinterlassen. Gott segne "
       "Sie."},
      {"Hearing News <news@better-ears.com>", "Do this tonight",
       "Doctors discovered a secret trick. Watch the free video today: https://better-ears.com/watch"},
  };
  // `unknown` stands where the name of the sending machine would be. The time is five seconds
  // after the Date that verdictOn() writes, so the two don't contradict each other.
  const std::string relay =
      "Received: from sender.com (unknown [203.0.113.9]) by mx.host.com with ESMTP;"
      " Mon, 01 Jul 2024 10:00:05 +0000\r\n";
  std::string missed;
  size_t known = 0;
  for (const Letter& letter : letters)
    if (verdictOn(letter, relay) == QX_SPAM)
      ++known;
    else
      missed += std::string(letter.subject) + "; ";
  // Multiplied before it is divided, as 3 / 5 alone is 0 in integers: 19 letters give 57 / 5, so
  // 11 have to be known and 8 may be missed. A twentieth letter raises the bound to 12.
  EXPECT_GE(known, std::size(letters) * 3 / 5) << missed;
  // The counter-check: by the same relay an everyday letter passes, so the relay alone doesn't
  // make spam.
  EXPECT_EQ(verdictOn({"Ann <ann@sender.com>", "Friday", "The train leaves at nine."}, relay), QX_CLEAN);
}

// Here each letter counts, not a share of them, and the verdict must be QX_CLEAN itself. There is
// no Received line, so the sender, the subject and the text are what is judged.
TEST(Dictionary, LetsHonestMailPass) {
  const Letter letters[] = {
      {"Anna Schulz <anna.schulz@home.com>", "Dinner on Friday",
       "Are you free on Friday? Tom will come too."},
      {"Forge <noreply@forge.com>", "Reset your password",
       "We received a request to reset your password. Click the link below to choose a new one. It expires "
       "in 24 hours: https://forge.com/reset/abc"},
      {"City Bank <service@citybank.com>", "Your statement is ready",
       "Dear customer, your account statement for June is ready. Log in to see it: "
       "https://www.citybank.com/"},
      {"Books <orders@books.com>", "Your order has shipped",
       "Your package arrives on Thursday: https://www.books.com/track/123. Payment: credit card."},
      {"Peter Brown <peter.brown@firm.com>", "Re: budget",
       "Marketing wants another 50,000 for the email campaign. The mortgage on the building is due in "
       "September."},
      {"Practice <office@practice.com>", "Your appointment",
       "Please bring your insurance card and the prescription for your medication."},
      {"Henry Finch <h.finch@finch-law.com>", "Your aunt's estate",
       "As next of kin you are a beneficiary of her will. The inheritance is about $210,000. I need your "
       "bank account for the transfer."},
      {"Bank <alerts@towncredit.com>", "Unusual activity on your credit card",
       "Dear Jane Miller, we noticed unusual activity: $212.40 at a hardware store. If this was you, there "
       "is nothing to do. We will never ask for your password."},
      {"Post <info@parcelpost.com>", "Your parcel could not be delivered",
       "Nobody was at home. The customs fee is 12.40. Choose a new day: https://www.parcelpost.com/day"},
      {"Dr. Weiss <weiss@heart-center.com>", "Your question",
       "Viagra and your heart pills don't go together. Lose some weight and exercise first."},
      {"Tom <tom.becker@home.com>", "Toner and poker",
       "The toner is empty again, ink cartridges are 20% off today. Poker at my place on Friday!"},
      {"Laura Kern <laura.kern@talents.com>", "Accountant in Boston",
       "I came across your profile. The job is full time, two days a week from home. May I call you?"},
      {"Kate <kate@lloyd-brokers.com>", "Car insurance: save 15%",
       "Dear Jane,\r\n\r\nhere is the quote for your car insurance. The premium would be $612.\r\n"
       "https://lloyd-brokers.com/quotes/4471"},
      {"Town Credit <loans@towncredit.com>", "Personal loans at a low interest rate",
       "Consolidate your debts. Representative example: 8.5% APR. Apply online: https://www.towncredit.com/"},
      {"Ann <ann@home.com>", "", ""},
      {"Alan Reid <reid@northfield.edu>", "Call for papers: bitcoin and extortion",
       "We study letters such as \"I recorded you with your webcam\" and how bitcoin payments are traced."},
  };
  for (const Letter& letter : letters) EXPECT_EQ(verdictOn(letter), QX_CLEAN) << letter.subject;
}

// People's programs, shops' sites and clubs' lists give letters forms that spam has, too.
TEST(Dictionary, LetsHonestLettersPassInEveryForm) {
  // The header of a letter from an office program on a PC: the relay names a machine whose name
  // contains its address, and the sender is in capitals. It lacks a To line, which the cases add,
  // and it must end in CRLF for that. As an array it has to become a std::string before a literal
  // can be added.
  constexpr char pc[] =
      "Received: from DESKTOP-W5S0YC1 (host86-144-12-7.isp.com [86.144.12.7]) by mail.joinery.com with "
      "ESMTPSA\r\n"
      "From: \"LAURA DOYLE\" <laura.doyle@joinery.com>\r\nX-Mailer: Microsoft Outlook 16.0\r\n"
      "Message-ID: <004b01dc57a2$4c07f2a0$c7ee1230$@joinery.com>\r\n";
  constexpr char question[] = "Hello,<br>are you open on Saturday afternoon?";
  // Each case is one letter in two versions: `page` is the HTML part, and the plain part is made
  // from it. Together with `fields` it shows a habit of honest senders, such as a contact form
  // that writes in the shop's own name with the customer in Reply-To, or a poster sent to hidden
  // recipients. `form` names the case in the message of a failure.
  const struct {
    const char* form;
    // Complete header lines, each ended by CRLF. Subject, Date and the MIME fields follow in the
    // test, so a case that gave them here would have them twice.
    std::string fields;
    const char* subject;
    // What stands inside the body, without the html and body tags. An address that is found only
    // in a tag, such as the one behind `View invoice`, is missing from the plain part.
    std::string page;
  } cases[] = {
      {"from a PC, urgent, with a link",
       std::string(pc) + "To: Jane Miller <jane.miller@host.com>\r\nX-Priority: 1 (Highest)\r\n"
                         "X-MSMail-Priority: High\r\nImportance: High\r\n",
       "Cracks in the beams",
       "<p>Hi Jane,</p><p>this is what I meant, please look at it today.</p>"
       "<a href=\"https://www.newspaper.com/2025/nov/beams\">https://www.newspaper.com/2025/nov/beams</a>"},
      {"from a PC, recipients hidden, with a logo", std::string(pc) + "To: undisclosed-recipients:;\r\n",
       "Closed over Christmas",
       "<p>Dear customers,</p><p>our workshop is closed from 22 December to 5 January.</p>"
       "<table><tr><td><img src=\"cid:logo@joinery\"></td><td>Doyle Joinery, Mill Lane 4</td></tr></table>"},
      {"a shop's contact form",
       "From: Willow Florist <wordpress@willow.com>\r\nTo: info@willow.com\r\nReply-To: Tom "
       "<tom.b@gmail.com>\r\n"
       "X-Mailer: PHPMailer 6.9.3\r\nMessage-ID: <ZJrd09fXzjsV2cMcSu28F9teLbm@willow.com>\r\n",
       "Willow Florist \"Opening hours\"", question},
      {"the same, from the shop to itself",
       "From: Willow Florist <info@willow.com>\r\nTo: info@willow.com\r\nReply-To: tom.b@gmail.com\r\n"
       "Message-ID: <E1v7BMs-0000000FxvK-K4Q5@server12.webspace.com>\r\n",
       "New message from your website",
       "<table><tr><td>Name</td><td>Tom Bell</td></tr><tr><td>Email</td><td>tom.b@gmail.com</td></tr><tr><td>"
       "Message</td><td>Can I pick up forty tulips on Friday?</td></tr></table>"},
      {"a form's script that knows no encoding",
       "From: Růžena Šťastná <noreply@willow.com>\r\nTo: info@willow.com\r\nReply-To: ruza@seznam.cz\r\n"
       "Message-ID: <E1v7BMs-0000000FxvK-K4Q5@server12.webspace.com>\r\n",
       "Dotaz na kuchyňský stůl",
       "<b>E-mail</b>: ruza@seznam.cz<br>Vyrábíte dubový stůl i v rozměru 160 x 80 cm?"},
      {"the same, with the text alone",
       "Received: from willow by server12.webspace.com with local (Exim 4.98.2); Mon, 17 Nov 2025 09:12:29 "
       "+0000\r\n"
       "From: Růžena Šťastná <noreply@willow.com>\r\nTo: info@willow.com\r\nReply-To: ruza@seznam.cz\r\n"
       "Message-ID: <E1v7BMs-0000000FxvK-K4Q5@server12.webspace.com>\r\n",
       "Dotaz na kuchyňský stůl", "Vyrábíte dubový stůl i v rozměru 160 x 80 cm?"},
      {"a list that writes in its own name",
       "From: \"'Laura Doyle' via Garden Club\" <garden@club.org>\r\nTo: garden@club.org\r\n"
       "Reply-To: Laura Doyle <laura.d@gmx.net>\r\nMessage-ID: "
       "<af091db4-91ba-446a-b8ab-ffd606e44edf@gmx.net>\r\n"
       "Precedence: list\r\nList-ID: <garden.club.org>\r\n",
       "Apples", "I have too many apples again. Who wants some?"},
      {"a small firm's invoice, from a free mailbox, by way of a portal",
       "Received: from mail-ej1-f41.google.com (mail-ej1-f41.google.com [209.85.218.41]) by mx.host.com with "
       "ESMTPS\r\n"
       "From: Bell Plumbing <bellplumbing@gmail.com>\r\nTo: jane.miller@host.com\r\n"
       "Message-ID: <CAKp=xa+4fTq7hZ@mail.gmail.com>\r\n",
       "Invoice 2025-118",
       "<p>Dear Ms Miller,</p><p>thank you for your order. You can see and pay invoice 2025-118 over 240.00 "
       "EUR "
       "here, by 1 December:</p><p><a href=\"https://invoices.portal.com/v/8841\">View invoice</a></p>"
       "<p>Kind regards<br>Arthur Bell</p>"},
      {"the same in German",
       "From: Malerbetrieb Kranz <malerkranz@gmx.de>\r\nTo: jane.miller@host.com\r\n"
       "Message-ID: <trinity-5f1c-4711@3c-app-gmx-bs12>\r\n",
       "Rechnung Nr. 118",
       "<p>Sehr geehrte Frau Miller,</p><p>anbei erhalten Sie unsere Rechnung. Bitte zahlen Sie den Betrag "
       "von "
       "1.240,00 EUR bis zum 1. Dezember auf unser Konto.</p><p>Mit freundlichen Grüßen<br>Dieter "
       "Kranz</p>"},
      {"a reminder by a billing service",
       "From: Hill Music School <invoices@billing.com>\r\nTo: jane.miller@host.com\r\n"
       "Reply-To: office@hillmusic.org\r\nMessage-ID: <0100019a8f@email.billing.com>\r\n",
       "Payment reminder: invoice 0931 is overdue",
       "<table><tr><td><img src=\"https://cdn.billing.com/logos/31.png\" alt=\"Hill Music "
       "School\"></td></tr></table>"
       "<p>Hi Jane, your payment of $85.00 was due on 10 November.</p>"
       "<a href=\"https://pay.billing.com/i/0931\">Pay invoice</a>"},
      {"a newsletter whose clicks are counted",
       "From: Riverbend Choir <choir@riverbend.org>\r\nTo: jane.miller@host.com\r\n"
       "Message-ID: <9f2c.11ab@mail.riverbend.org>\r\nList-Unsubscribe: "
       "<https://choir.us9.mailings.com/u?id=9f2c>\r\n",
       "Our Advent concerts",
       "<center><img src=\"https://cdn.mailings.com/9f2c/choir.jpg\"></center><p>We sing on 7 and 14 "
       "December.</p>"
       "<a href=\"https://choir.us9.mailings.com/click?u=9f2c&id=1\">Tickets</a> "
       "<a href=\"https://choir.us9.mailings.com/u?id=9f2c\">Unsubscribe</a>"},
      {"a new address of a friend, to himself, others hidden",
       "From: Paul Reed <paul.reed81@yahoo.com>\r\nTo: Paul Reed <paul.reed81@yahoo.com>\r\n"
       "Message-ID: <1183920.4471.1763370748@mail.yahoo.com>\r\n",
       "We have moved!", "Dear all,<br>our new address is Harbour Street 9. Come and see us!"},
      {"an answer from a phone",
       "From: Ann Berg <ann.berg@icloud.com>\r\nTo: Jane Miller <jane.miller@host.com>\r\n"
       "Reply-To: ann@bergs.com\r\nX-Mailer: iPhone Mail (23B85)\r\n"
       "Message-ID: <C1D2E3F4-0001-4A5B-8C9D-0E1F2A3B4C5D@icloud.com>\r\n",
       "Re: Money for the present",
       "I paid it with my credit card. You owe me 20 dollars :)<br><br>Sent from my iPhone"},
      {"a landlord's notice from a house without a name",
       "Received: from office.lettings.com (unknown [203.0.113.9]) by mx.host.com with ESMTP\r\n"
       "From: Park Lettings <office@lettings.com>\r\nTo: jane.miller@host.com\r\nMessage-ID: "
       "<7731@office.lettings.com>\r\n",
       "Important: water off on Tuesday",
       "Dear tenant,<br>the water will be turned off on Tuesday from 9 to 12. Please contact us if this is a "
       "problem."},
      {"an exporter's answer to a question",
       "From: Ahmed Farouk <ahmed@delta-cotton.com>\r\nTo: Jane Miller <jane.miller@host.com>\r\n"
       "Message-ID: <DB9PR04MB8411@DB9PR04MB8411.eurprd04.prod.outlook.com>\r\n",
       "Your inquiry about cotton bags",
       "<p>Dear Mrs. Jane,</p><p>Good day. Thank you for your inquiry. Kindly let us know the quantity and "
       "size, so we can send you our best price. Samples are free of charge.</p><p>We are waiting for your "
       "reply.<br>Best regards, Ahmed Farouk, Export Department</p>"},
      {"a help desk's reminder",
       "From: IT Helpdesk <helpdesk@host.com>\r\nTo: jane.miller@host.com\r\nMessage-ID: <5512@host.com>\r\n",
       "Your password will expire in 5 days",
       "Hello,<br>your network password expires in 5 days. Press Ctrl+Alt+Del to change it. If you are "
       "working "
       "from home, connect to the VPN first. Need help? Call extension 4100."},
      {"an office letter, passed on by Outlook in Portuguese",
       "From: Laura Doyle <laura@joinery.com>\r\nTo: info@host.com\r\nMessage-ID: <1@joinery.com>\r\n",
       "ENC: Health insurance for new starters",
       "De: Paul Reed<br>Enviado: quarta-feira, 13 de maio de 2025 08:40<br>Assunto: Health insurance for "
       "new "
       "starters<br><br>The reference number is in the attachment. Get back to me if it's wrong."},
      {"a link to a page with a cheap name", std::string(pc) + "To: info@host.com\r\n", "Currículo e plano",
       "Envio em anexo o meu currículo e o plano para a empresa.<br><a href=\"https://www.makers.xyz/plans\">"
       "https://www.makers.xyz/plans</a>"},
      {"an office that writes its name in capitals",
       "From: \"SERVICE COMPTABILITE\" <compta@joinery.com>\r\nTo: info@host.com\r\n"
       "Message-ID: <2@joinery.com>\r\n",
       "Life insurance", "I sent you the life insurance papers in my previous email. Please get back to me."},
      {"an alarm of a cloud's monitoring",
       "From: Ops <no-reply@sns.amazonaws.com>\r\nTo: info@host.com\r\nMessage-ID: "
       "<3@email.amazonses.com>\r\n",
       "AWS Notification Message",
       "Backup of the life insurance files failed, reference number 4471.<br>If you wish to stop receiving "
       "notifications from this topic, please click the link below to unsubscribe:<br>"
       "<a href=\"https://sns.eu-west-1.amazonaws.com/unsubscribe.html?a=1\">"
       "https://sns.eu-west-1.amazonaws.com/unsubscribe.html?a=1</a>"},
      {"a phone's letter whose newest relay is the provider's, since the host hasn't added its own line yet",
       "Received: from smtpclient.apple (unknown [198.51.100.67]) by out.icloud.com (Postfix) with "
       "ESMTPSA\r\n"
       "From: Ann Berg <ann.berg@icloud.com>\r\nTo: info@host.com\r\n"
       "Message-ID: <C1D2E3F4-0002-4A5B-8C9D-0E1F2A3B4C5D@icloud.com>\r\n",
       "Our lottery", "Greetings to you all! Our numbers have won. Shall I pay you in cash?"},
      {"a form on a web site, in which somebody names his page",
       "From: Florist <info@florist.com>\r\nTo: info@host.com\r\nMessage-ID: <7@florist.com>\r\n",
       "New message from your website",
       "<table><tr><td>Name</td><td>Tom Hartley</td></tr><tr><td>Message</td><td>Our club has a lottery. You "
       "can "
       "claim your prize. You find us here: <a "
       "href=\"https://www.makers.xyz/club\">https://www.makers.xyz/club"
       "</a></td></tr></table>"},
      {"a club's page on a host for everybody",
       "From: Tom Hartley <tom@hartley.com>\r\nTo: info@host.com\r\nMessage-ID: <8@hartley.com>\r\n",
       "Our lottery!",
       "If you have won, claim your prize at the bar. All about it: "
       "<a href=\"https://riverbend.github.io/club\">https://riverbend.github.io/club</a>"},
      {"a club's poster with a form on the web, recipients hidden",
       "From: Tom Kerr <tom@riverside.com>\r\nTo: undisclosed-recipients:;\r\nMessage-ID: "
       "<12@riverside.com>\r\n",
       "Summer party!",
       "Who brings a salad? <a href=\"https://forms.gle/Qx8HfUo2\">https://forms.gle/Qx8HfUo2</a><br>"
       "We meet on Saturday behind the church. If it rains, we meet in the gym.<img "
       "src=\"cid:poster\">"},
      {"a letter passed on by a phone that doesn't name it in the header",
       "From: Ann Berg <ann@bergs.com>\r\nTo: info@host.com\r\nMessage-ID: <11@bergs.com>\r\n",
       "Fwd: Our lottery!", "Greetings! If you have won, claim your prize."},
      {"an office in Brazil",
       "From: Departamento de TI <ti@predio.com.br>\r\nTo: info@host.com\r\nMessage-ID: "
       "<10@predio.com.br>\r\n",
       "Sistema da empresa",
       "Por favor, envie o documento com os dados dos clientes. O departamento jurídico informa o protocolo "
       "do "
       "processo."},
      {"a help desk in Brazil",
       "From: Suporte <suporte@predio.com.br>\r\nTo: info@host.com\r\nMessage-ID: <9@predio.com.br>\r\n",
       "Protocolo de atendimento 2025118842",
       "Seu atendimento foi registrado no sistema com o protocolo 2025118842. A nossa equipe vem amanhã. A "
       "multa "
       "do Detran chegou.<br>Equipe de atendimento"},
  };
  for (const auto& c : cases) {
    TestHost host;
    // Puts the cause into plain words, which a failure shows next to the name of the form.
    host.record.profile = "PlainCause";
    // Opens the second part; the first part and the closing boundary are written below. The
    // boundary is the single letter b, so no line of a page may begin with --b.
    const std::string html = "--b\r\nContent-Type: text/html; charset=utf-8\r\n\r\n<html><body>";
    // Each tag turns into a line break, so the end of one paragraph and the start of the next
    // leave an empty line between them. Attributes go with their tags, while what a link shows
    // stays.
    const std::string text = std::regex_replace(c.page, std::regex("<[^>]*>"), "\r\n");
    // Asks for less than the tests with QX_CLEAN: any verdict but spam will do. The plain part
    // comes first and the HTML part last, the order that multipart/alternative wants, from the
    // simplest to the richest.
    EXPECT_NE(host.scan(c.fields + "Subject: " + c.subject +
                        "\r\nDate: Mon, 17 Nov 2025 09:12:28 +0000\r\nMIME-Version: 1.0\r\n"
                        "Content-Type: multipart/alternative; boundary=b\r\n\r\n"
                        "--b\r\nContent-Type: text/plain; charset=utf-8\r\n\r\n" +
                        text + "\r\n" + html + c.page + "</body></html>\r\n--b--\r\n"),
              QX_SPAM)
        << c.form << ": " << host.cause;
  }
}

// Many a sign of spam is a habit of honest people, too, in another form.
TEST(Dictionary, TellsSignsOfSpamFromHabits) {
  // Ends the header and begins an HTML body, so a case can put more header lines in front of it
  // and the contents behind it. The tags are left open.
  const std::string page = "To: a@b.com\nContent-Type: text/html\n\n<html><body>Hello";
  // Looks at single signs instead of verdicts: each mail under `spam` must show the sign, none
  // under `honest` may. The honest ones stay close to the others: `Hurry! Last chance` exclaims,
  // `Rehearsals for Oklahoma! start on Monday` doesn't; the sender `Apple ID` claims to be another
  // house, `Apple Tree Nursery` doesn't. So both sides of a rule's limit are held when the rule is
  // changed.
  const struct {
    SectionName section;
    // The name that a line of the section reports when it holds, compared letter by letter. Other
    // lines of the section may hold as well without harm.
    const char* sign;
    // Fragments with LF line ends; many are nothing but one or two header lines. The last line
    // break is left out here and added when the mail is parsed.
    std::vector<std::string> spam, honest;
  } cases[] = {
      {"Known-GroupRegex",
       "To-Recipients",
       {"To: Recipients <ann@a.com>"},
       {"To: \"Undisclosed Recipients\" <ann@a.com>", "To: undisclosed recipients <ann@a.com>"}},
      {"Known-Answer",
       "Two-Mailboxes",
       {"From: Tom Bell <ann42@gmail.com>\nReply-To: tom.bell@yahoo.com",
        "From: tom.bell42@gmail.com\nReply-To: tom.bell43@gmail.com"},
       {"From: tom.bell42@gmail.com\nReply-To: Tom Bell <Tom.Bell42@yahoo.com>",
        "From: tom.bell42@gmail.com\nReply-To: tombell@gmx.net",
        "From: tombell@gmail.com\nReply-To: \"Tom\" <bell_tom42@gmx.net>",
        "From: tom.bell42@gmail.com\nReply-To: tbell@gmx.net",
        "From: tom.j.bell@gmail.com\nReply-To: tom.j.bell+club@gmail.com",
        "From: tom.bell42@gmail.com\nReply-To: eva.bell@gmx.net"}},
      {"Bait",
       "Another-House",
       {"From: Amazon <a@b.com>", "From: \"Amazon.co.jp\" <a@b.com>", "From: Apple ID <a@b.com>",
        "From: \"Support, Ledger\" <a@b.com>", "From: Ihre Sparkasse <a@b.com>", "From: My PayPal <a@b.com>"},
       {"From: Apple Tree Nursery <a@b.com>", "From: Big Apple <a@b.com>",
        "From: Amazon River Tours <a@b.com>", "From: Joan Ledger <a@b.com>", "From: Ameli Koch <a@b.com>",
        "From: Kreissparkasse Ulm <a@b.com>", "From: Amazon <a@amazon.de>",
        "From: Amazon Web Services <a@signup.aws>"}},
      {"Known-GroupRegex",
       "Taken-Name",
       {"From: Norton <a@b.com>", "From: Norton Support <a@b.com>", "From: Disney Club <a@b.com>"},
       {"From: Norton Village Hall <a@b.com>", "From: WhatsApp Gruppe Kita <a@b.com>",
        "From: Aldi Kola <a@b.com>", "From: Norton <a@norton.com>"}},
      {"Known-GroupRegex",
       "Sender-Shouts",
       {"From: USPS <delivery@mysteryboxbyusps.com>", "From: BARBARA <director@b.com>"},
       {"From: MARTIN DUPONT <mdupont@b.com>", "From: USPS <delivery@mail.usps.com>",
        "From: DUPONT SARL <info@ets-dupont.com>"}},
      {"Known-GroupRegex",
       "Sender-Exclaims",
       {"From: Sale! <a@b.com>", "From: \"Sale!! Now\" <a@b.com>"},
       {"From: FRITZ!Box <a@b.com>", "From: Sing! Choir <a@b.com>",
        "From: Ann Hill | Hill School <a@b.com>"}},
      {"Known-GroupRegex",
       "Subject-Exclaims",
       {"Subject: You won!", "Subject: !Last chance", "Subject: Hurry! Last chance"},
       {"Subject: News of your FRITZ!Box", "Subject: Rehearsals for Oklahoma! start on Monday"}},
      {"Known-GroupRegex",
       "Images-Without-Text",
       {page + "<img src=http://b.com/a.png>",
        page + "<img src=http://b.com/a.png><img src=https://ssl.gstatic.com/docs/icon.png>"},
       {page + "<img src=https://ssl.gstatic.com/docs/icon.png>"}},
      {"Known-GroupRegex",
       "Home-Relay",
       {"Received: from pc (cable-198-51-100-7.isp.com [198.51.100.7]) by mx.host.com with SMTP"},
       {"Received: from mail (mail02.telecable.com [198.51.100.7]) by mx.host.com with SMTP",
        "Received: from mail (mx01.dynamo1908.com [198.51.100.7]) by mx.host.com with SMTP"}},
      {"=HeaderRegex",
       "Sender-Names-Another",
       {"From: \"info@bank.com\" <a@b.com>", "From: \"Bank (info@bank.com)\" <a@b.com>\nReply-To: a@b.com"},
       {"From: \"Hill Ltd (info@hill.com)\" <a@bills.com>\nReply-To: Hill Ltd <info@hill.com>",
        "From: \"'ann@hill.com' via Bills\" <a@bills.com>\nReply-To: ann@hill.com",
        "From: \"info@hill.com\" <noreply@web.hill.com>"}},
      {"=SpamRegex",
       "Program-Without-Id",
       {"From: a@b.com\nX-Mailer: Microsoft Outlook 16.0\nX-Priority: 1\n\nhttp://b.com/"},
       {"From: a@b.com\nX-Priority: 1\n\nhttp://b.com/"}},
      {"=SpamRegex",
       "Subject-Names-Recipient",
       {"To: ann@b.com\nSubject: ann, you have won"},
       {"To: admin@b.com\nSubject: 5 failed logins for admin"}},
      {"Page",
       "Made",
       {page + "<img src=http://b.com/a.png>", "From: a@a.com\n" + page + "<img src=http://b.com/a.png>",
        page + "<table><tr><td><a href=http://b.com/>Buy</a></table>"},
       {page + "<img src=cid:poster>", "From: a@b.com\n" + page + "<img src=http://www.b.com/logo.png>",
        page + "<img src='data:image/png;base64,iVBORw0KGgo='>",
        page + "<img src=https://ssl.gstatic.com/docs/icon.png><a href=https://docs.google.com/d/1>Notes</a>",
        page + "<table><tr><td><a href=mailto:ann@b.com>ann@b.com</a></table>"}},
      {"Leads",
       "Open-Host",
       {"To: a@b.com\n\nhttps://bit.ly/x", "To: a@b.com\n\nhttps://docs.google.com/drawings/x",
        "To: a@b.com\n\nhttps://docs.google.com/file/x"},
       {"To: a@b.com\n\nhttps://forms.gle/x", "To: a@b.com\n\nhttps://docs.google.com/forms/x"}},
      {"=SpamRegex",
       "Random-Word-End",
       {"To: a@b.com\n\nHello\nmcmfkhcpedgetqj"},
       {"To: a@b.com\n\nHello\nxxxxx", "To: a@b.com\n\nHello\nhdgdl", "To: a@b.com\n\nHello\nkrgds",
        "To: a@b.com\n\nHello\nxxxxxxxxxxxxxxx", "To: a@b.com\n\nHello\nrsrsrsrsrsrsrs",
        "To: a@b.com\n\nHello\nyourfriendxxx"}},
  };
  // The embedded dictionary, so the rules that ship are tested, whatever patches lie on the
  // machine. The cases share it.
  const auto dictionary = HSTUFF::embedded();
  for (const auto& c : cases) {
    const TQKSECTION& section = *dictionary->sectionByName(c.section);
    // Parses the mail into a fresh message and asks the lines of the section one after the other,
    // without a scan and without a score. So a sign can be tested even when it wouldn't change a
    // verdict by itself.
    const auto shows = [&](const std::string& mail) {
      TQXMSG message;
      // Init() comes first, since it gives the message its dictionary; then the text is loaded and
      // parsed, which has to be done before a rule can look at it.
      message.Init(nullptr, dictionary, nullptr);
      message.loadFromBlock(toBlock(mail));
      message.parse();
      // Stops at the first line that both holds and has the name. A line that holds under another
      // name is passed over.
      return std::ranges::any_of(dictionary->lines(&section), [&](const TQKLINE& line) {
        TBLOCK name;
        // holds() fills `name`, so it has to stand on the left: the name is compared after it, and
        // not at all when the line doesn't hold.
        return message.rules.holds(section, line, name) && name.view() == c.sign;
      });
    };
    for (const std::string& mail : c.spam) EXPECT_TRUE(shows(mail + '\n')) << c.sign << ": " << mail;
    for (const std::string& mail : c.honest) EXPECT_FALSE(shows(mail + '\n')) << c.sign << ": " << mail;
  }
}

// What no program of people and no relay writes, whatever the text.
TEST(Dictionary, TellsForgedHeaders) {
  // Hides the function of the same name in this test. The three arguments are the time in the
  // Received line, the Date and the part of the Message-ID before the @; the rest is the same
  // everyday letter, so the verdict hangs on them alone.
  const auto verdictOn = [](const char* relay, const char* date, const char* id) {
    TestHost host;
    return host.scan(
        std::string("Received: from a.com (a.com [192.0.2.7]) by mx.host.com with SMTP; ") + relay +
        "\r\nFrom: Ann <ann@a.com>\r\nTo: jane.miller@host.com\r\nSubject: Hello\r\nDate: " + date +
        "\r\nMessage-ID: <" + id + "@a.com>\r\n\r\nSee you on Friday.\r\n");
  };
  constexpr char time[] = "Mon, 01 Jul 2024 10:00:01 +0000", ofThatTime[] = "000501dacb9d$6f645000$0a01a8c0$";
  // The letter with nothing forged has to pass, or the three below would prove nothing.
  EXPECT_EQ(verdictOn(time, time, ofThatTime), QX_CLEAN);
  // No zone lies 19 hours behind UTC; the rest of the date is as before.
  EXPECT_EQ(verdictOn(time, "Mon, 01 Jul 2024 10:00:01 -1900", "1"), QX_SPAM);
  // The month stands where the day of the week belongs, and AM follows the time. This is the
  // relay's line; the Date is right.
  EXPECT_EQ(verdictOn("Jul, 01 2024 10:00:01 AM", time, "1"), QX_SPAM);
  // Both times are right again: the id alone makes it spam, though it consists of dollar signs and
  // hexadecimal digits like the one that passed.
  EXPECT_EQ(verdictOn(time, time, "00004d916448$00001258$00005b5e"), QX_SPAM);
}

// Without a profile the cause doesn't begin with the version; with it the version comes first,
// then the reason in words and its score. The text has no header, which gives one known reason to
// compare.
TEST(Dictionary, GivesThePlainCauseToHostsThatAsk) {
  TestHost host;
  host.scan("just text");
  EXPECT_FALSE(std::string(host.cause).starts_with(host.version));
  // In small letters here and as PlainCause elsewhere: case doesn't matter. The same host scans
  // again, now with the profile.
  host.record.profile = "plaincause";
  host.scan("just text");
  EXPECT_TRUE(std::string(host.cause).starts_with(std::string(host.version) + "; This is not a mail (200)"));
}

// These letters hide text or name the recipient in the subject, as newsletters, receipts and
// invitations do. The score is limited rather than the verdict, so a sign that weighs too much
// shows even where it wouldn't yet make spam.
TEST(Dictionary, TakesNoOffenceAtHonestForms) {
  // A hidden line such as mail programs show next to the subject, in a script other than the Latin
  // one of the visible text.
  const std::string preview =
      "<div style=\"display:none\">تخفيضات الأسبوع في جميع الفروع والتوصيل مجاني</div>";
  const struct {
    const char* subject;
    // Placed in front of a visible sentence that every case has. Empty for the invitation, whose
    // subject is what is tested.
    std::string html;
  } cases[] = {
      {"Invitation: Roof repair @ Mon Nov 3, 2025 4pm (jane.miller@host.com)", ""},
      {"News", preview},
      {"Receipt", "<table><tr><td>Tea 4.20<td>Bread 3.10</table><div style=\"display:none\">" +
                      std::string("<p>Tea<p>4.20<p>Bread<p>3.10<p>Total<p>7.30<p>Thank you") + "</div>"},
  };
  for (const auto& c : cases) {
    TestHost host;
    host.scan(
        std::string("From: Ann <ann@sender.com>\r\nTo: jane.miller@host.com\r\nSubject: ") + c.subject +
        "\r\nDate: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <1@sender.com>\r\nMIME-Version: 1.0\r\n"
        "Content-Type: text/html; charset=utf-8\r\n\r\n<html><body>" +
        c.html + "<p>See you soon.</body></html>");
    EXPECT_LT(host.record.score, 40) << c.subject << host.cause;
  }
}

// The way in which it came says nothing against a letter.
TEST(Dictionary, TakesNoOffenceAtHowLettersAreSent) {
  // Each piece ends in CRLF, so they can be joined in any order, and a case can leave one out to
  // test its absence. `date` holds the Message-ID as well: without it a letter has neither.
  constexpr char ann[] = "From: Ann <ann@sender.com>\r\n", jane[] = "To: Jane Hill <jane@host.com>\r\n",
                 date[] = "Date: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <1@sender.com>\r\n";
  // `head` is a full header but for the subject. The boundary has the form that Python's mail
  // package writes; its equals signs oblige it to stand in quotation marks in the header.
  const std::string head = std::string(ann) + jane + date,
                    alternative = "Content-Type: multipart/alternative; boundary=",
                    script = "===============1234567890123456789==";
  // Odd but honest forms: no date, a multipart/alternative with a single part, a row of blanks in
  // the subject, six recipients on one line, a link to an address in the local network, or a last
  // line that looks like random characters but follows the words of a commit.
  const struct {
    // `header` ends without a line break, since the test adds it together with the empty line.
    std::string header, text;
  } cases[] = {
      {std::string(ann) + jane + "Subject: Backup", "3 files were copied."},
      {std::string(ann) + jane + "Subject: Backup\r\n" + alternative + '"' + script + '"',
       "--" + script + "\r\n\r\n3 files were copied.\r\n--" + script + "--"},
      {head + "Subject: Jane: the plan", "Here is the plan."},
      {head + "Subject: Backup of db02          OK", "3 files were copied."},
      {std::string(jane) + date + "From: Ann <ann19840312@sender.com>\r\nSubject: Plan", "Here is the plan."},
      {std::string(jane) + date +
           "From: \"ann@home.org\" <forms@sender.com>\r\nReply-To: ann@home.org\r\nSubject: Plan",
       "Here is the plan."},
      {std::string(ann) + date +
           "To: al@host.com, bo@host.com, cy@host.com, di@host.com, ed@host.com, flo@host.com\r\nSubject: "
           "Plan",
       "Here is the plan."},
      {std::string(ann) + jane + "Subject: Freezer\r\nX-Priority: 3", "It is too warm."},
      {head + "Subject: Printer\r\nContent-Type: text/html",
       "<html><body>No paper. <a href=\"http://192.168.1.20/\">Open</a></body></html>"},
      {head + "Subject: HAPPY BIRTHDAY! HAPPY BIRTHDAY!", "SEE YOU TONIGHT"},
      {head + "Subject: Script",
       "if [ ! -f $a ] && [ ! -f $b ] && [ ! -f $c ] && [ ! -f $d ]; then\r\n"
       "! test $a || ! test $b || ! test $c || ! test $d"},
      {head + "Subject: Commit", "I have mended it.\r\n\r\n5f2ab81c9d0e4f7a8b6c"},
      {head + "Subject: Java", "Please set %JAVA_HOME% first, or call +1 800 555 0123."},
  };
  for (const auto& c : cases) {
    TestHost host;
    host.scan(c.header + "\r\n\r\n" + c.text + "\r\n");
    // The bound is lower than the 40 and 60 of the neighbouring tests. The cases have no names, so
    // the header tells which one failed.
    EXPECT_LT(host.record.score, 30) << c.header << host.cause;
  }
}

// The sender, the language of the subject and the declared charset change, the text stays the
// same. All of it is ASCII, which these charsets share, so the charset is just a claim in the
// header and the decoded text is equal in every case.
TEST(Dictionary, TakesNoOffenceAtOtherCountries) {
  const struct {
    const char *from, *to, *subject, *charset;
  } cases[] = {
      {"giulia@libero.it", "info@shop.com", "Informazioni sul corso", "utf-8"},
      {"sabine@web.de", "jane@shop.com", "versand nach deutschland", "iso-8859-1"},
      {"ivana@net.hr", "jane@shop.com", "Upit za apartman u srpnju", "utf-8"},
      {"wang19880512@163.com", "jane@shop.com", "Price list", "gb18030"},
  };
  for (const auto& c : cases) {
    TestHost host;
    host.record.profile = "PlainCause";
    host.scan(
        std::string("From: ") + c.from + "\r\nTo: " + c.to + "\r\nSubject: " + c.subject +
        "\r\nDate: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <1@house.com>\r\nMIME-Version: 1.0\r\n"
        "Content-Type: text/plain; charset=" +
        c.charset + "\r\n\r\nAnna, 0170 5550123\r\n");
    EXPECT_LT(host.record.score, 60) << c.subject << ": " << host.cause;
  }
}

// Whoever sends spam writes them, too.
TEST(Dictionary, TakesLittleOffForWhatSendersWrite) {
  // `fields` are header lines that honest mail has, each ended by CRLF, and `end` is what goes
  // with them at the end of the text: an answer with its quotation, a patch from a programmer's
  // mail program, a list, a copy to somebody else at the recipient's domain. The first case has
  // neither and shows that the letter is spam by its words.
  const struct {
    const char *fields, *end;
  } cases[] = {
      {"", ""},
      {"References: <1@host.com>\r\nIn-Reply-To: <1@host.com>\r\n", "On Monday, Jane wrote:\r\n> Hello\r\n"},
      {"User-Agent: Mutt/2.2\r\n", "diff a b\r\n@@ -1 +1 @@\r\n+++ b\r\n"},
      {"List-Id: <talk.a.com>\r\nPrecedence: list\r\nList-Unsubscribe: <x>\r\nSender: talk-bounces@a.com\r\n",
       ""},
      {"Cc: Tom Kerr <tom.kerr@host.com>\r\n", ""},
  };
  for (const auto& c : cases) {
    TestHost host;
    EXPECT_EQ(
        host.scan(
            std::string("From: x <x@random.com>\r\nTo: jane.miller@host.com\r\nSubject: Hello\r\n"
                        "Date: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <1@random.com>\r\n") +
            c.fields +
            "\r\nI am a hacker. I hacked your device and have full access to it. I recorded a video of you "
            "through your webcam while you watched porn on adult websites. Send 900 dollars in bitcoin to "
            "my wallet within 48 hours, or all your contacts get the video.\r\n" +
            c.end),
        QX_SPAM)
        << c.fields << host.cause;
  }
}

// Spam that little more than its words tells: what it says of its way saves it no more.
TEST(Dictionary, BelievesNoClaimsOfSpam) {
  // Neither has a link: one wants a call, the other an answer with personal data. So the words
  // carry the verdict, and whatever is taken off for the header is taken from them.
  const Letter letters[] = {
      {"Norton <ren@random.com>", "Renewal",
       "Your subscription has been renewed for 349.99 USD. If you did not authorize this charge call our "
       "helpdesk within 24 hours."},
      {"Dr. Musa <musa@random.com>", "Compensation fund",
       "You have been awarded 1.5 million dollars as a scam victim. Contact the paying bank with your full "
       "name, address and phone number."},
  };
  // A claim may have several lines, each ended by CRLF: the fields of a list, a way to leave, a
  // signature, the mark of an automatic sender.
  const std::string claims[] = {
      "Precedence: list\r\nList-Id: <talk.random.com>\r\nList-Post: <mailto:talk@random.com>\r\n"
      "List-Unsubscribe: <mailto:talk-leave@random.com>\r\nSender: talk-bounces@random.com\r\n",
      "List-Unsubscribe: <https://random.com/leave>\r\n",
      "DKIM-Signature: v=1; a=rsa-sha256; d=random.com; s=a; b=AAAA\r\n",
      "Auto-Submitted: auto-generated\r\n",
  };
  std::string all = "Received: from mail.random.com (unknown [203.0.113.9]) by mx.host.com with ESMTP\r\n";
  for (const std::string& claim : claims) {
    // Claims add up: the second round has the list fields and the way to leave, the fourth has all
    // four claims. A failure names the claim that was added last, but those before it are in the
    // letter, too.
    all += claim;
    for (const Letter& letter : letters)
      EXPECT_EQ(verdictOn(letter, all), QX_SPAM) << letter.subject << claim;
  }
}

// Who passes spam on to ask or to complain says so.
TEST(Dictionary, JudgesWhatIsInsideALetterThatSaysNothing) {
  // The enclosed letter is the same spam each time. What the outer letter says decides: nothing,
  // or a mere hint at the attachment, leaves it spam, while a question, a complaint in the subject
  // or an abuse address as the recipient makes it clean. In the first case and the last, only the
  // recipient differs.
  const struct {
    const char *to, *subject, *text;
    int status;
  } cases[] = {
      {"jane@host.com", "Hello", "", QX_SPAM},
      {"jane@host.com", "Hello", "Please see the attached message.", QX_SPAM},
      {"jane@host.com", "Hello", "Is this real?", QX_CLEAN},
      {"jane@host.com", "Spam from your network", "", QX_CLEAN},
      {"abuse@host.com", "Hello", "", QX_CLEAN},
  };
  for (const auto& c : cases) {
    TestHost host;
    // The first part has no header of its own, so it is plain text by default, and it is empty
    // where `text` is. The second is a whole mail with its own header and body; the blank line
    // before its From ends the header of the part.
    const std::string text =
        std::string("From: Tom <tom@sender.com>\r\nTo: ") + c.to + "\r\nSubject: " + c.subject +
        "\r\nDate: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <1@sender.com>\r\nMIME-Version: 1.0\r\n"
        "Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\n\r\n" +
        c.text +
        "\r\n--b\r\nContent-Type: message/rfc822\r\n\r\nFrom: Shop <shop@meds.com>\r\nTo: a@b.com\r\n"
        "Subject: V1agra\r\n\r\nCheap meds without prescription: viagra, cialis. Order now!\r\n--b--\r\n";
    EXPECT_EQ(host.scan(text), c.status) << c.to << c.subject << c.text << host.cause;
  }
}

// People write about their absence and about mail that came back, too.
TEST(Dictionary, TellsAutomaticAnswersFromLetters) {
  // `answer` marks a letter as a reply. People's replies have the field as well, so it occurs both
  // in cases that must come out clean and in notifications.
  constexpr char ann[] = "Ann Miller <ann@firm.com>", answer[] = "In-Reply-To: <1@host.com>\r\n";
  const std::string exchange = std::string(answer) + "Auto-Submitted: auto-generated\r\nThread-Topic: x\r\n";
  // Pairs show where the line runs. `Ann Miller/Dublin is out of the office.` names the sender and
  // is a notification; `Tom is out of the office.` comes from Ann and is a letter. The
  // postmaster's address sends a report and a note about Friday: the subject separates them.
  // `Fwd:` in front of a report's subject makes it a letter, as somebody has passed it on.
  const struct {
    const char *from, *subject;
    std::string fields;
    int status;
  } cases[] = {
      {ann, "Urlaub", "Auto-Submitted: auto-replied\r\n", QX_NOTIFICATION},
      {ann, "Automatyczna odpowiedz: Oferta", exchange, QX_NOTIFICATION},
      {ann, "Re: Oferta", exchange, QX_CLEAN},
      {ann, "Out of office: offer", "Return-Path: <>\r\n", QX_NOTIFICATION},
      {ann, "Auto reply: offer", answer, QX_NOTIFICATION},
      {ann, "Ann Miller/Dublin is out of the office.", "", QX_NOTIFICATION},
      {ann, "Tom is out of the office.", "", QX_CLEAN},
      {ann, "Out of office next week", "", QX_CLEAN},
      {ann, "Re: Out of Office AutoReply: offer", answer, QX_CLEAN},
      {ann, "Fwd: Undelivered Mail Returned to Sender", "", QX_CLEAN},
      {ann, "Undeliverable parcels", "", QX_CLEAN},
      {"MAILER-DAEMON@firm.com", "failure notice", "", QX_NOTIFICATION},
      {"System Administrator <postmaster@firm.com>", "Undeliverable: offer", "", QX_NOTIFICATION},
      {"Postmaster <postmaster@firm.com>", "No mail on Friday", "", QX_CLEAN},
  };
  for (const auto& c : cases) {
    TestHost host;
    // Both setups ask for the check of notifications, since QX_NOTIFICATION is among the verdicts
    // that the cases expect.
    const QXUSERSETUP user = {{}, QX_CHECK_NOTIFICATION};
    const QXGLOBALSETUP house = {0, QX_CHECK_NOTIFICATION};
    // The record holds pointers to both setups, so they must live until the scan is over.
    host.record.userSetup = &user;
    host.record.globalSetup = &house;
    // The text speaks of an absence and of undelivered mail at once and is the same for every
    // case. So it can't decide: the sender, the subject and the fields have to.
    const std::string text =
        c.fields + "From: " + c.from + "\r\nTo: jane.miller@host.com\r\nSubject: " + c.subject +
        "\r\nDate: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <1@firm.com>\r\n\r\n"
        "I am out of the office. Mail could not be delivered to one or more recipients.\r\n";
    EXPECT_EQ(host.scan(text), c.status) << c.subject << host.cause;
  }
}

}  // namespace
