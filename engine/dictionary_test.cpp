// The dictionary that ships with the engine judges letters as everybody gets them.
#include <string>

#include "engine/testhost.h"

namespace {

struct Letter {
  const char *from, *subject, *text;
};

int verdictOn(const Letter& letter) {
  TestHost host;
  return host.scan(
      std::string("From: ") + letter.from +
      "\r\nTo: Jane <jane.miller@host.com>\r\nSubject: " + letter.subject +
      "\r\nDate: Mon, 01 Jul 2024 10:00:00 +0000\r\nMessage-ID: <20240701100000.GA1@sender.com>\r\n"
      "\r\n" +
      letter.text + "\r\n");
}

TEST(Dictionary, KnowsTheSubjectsOfSpam) {
  const Letter letters[] = {
      {"John <john@freemail.com>", "Urgent business proposal",
       "I am the barrister of a late client who left no next of kin. The sum of 12,500,000.00 dollars is "
       "yours. "
       "Send your account number and keep this strictly confidential."},
      {"Awards <claims@win.com>", "Winning notification",
       "Your email address won our lottery. Batch number 7741. Contact the claims agent to claim your "
       "prize."},
      {"Account Team <notice@mail-check.com>", "Your account has been limited",
       "Dear customer, we noticed unusual activity. Verify your identity within 24 hours to avoid "
       "suspension: "
       "http://203.0.113.9/login"},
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
  };
  for (const Letter& letter : letters) EXPECT_EQ(verdictOn(letter), QX_SPAM) << letter.subject;
}

TEST(Dictionary, LetsHonestMailPass) {
  const Letter letters[] = {
      {"Anna Schulz <anna.schulz@home.com>", "Dinner on Friday",
       "Are you free on Friday? Tom will come too."},
      {"Forge <noreply@forge.com>", "Reset your password",
       "We received a request to reset your password. Click the link below to choose a new one. It expires "
       "in 24 "
       "hours: https://forge.com/reset/abc"},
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
  };
  for (const Letter& letter : letters) EXPECT_EQ(verdictOn(letter), QX_CLEAN) << letter.subject;
}

TEST(Dictionary, GivesThePlainCauseToHostsThatAsk) {
  TestHost host;
  host.scan("just text");
  EXPECT_FALSE(std::string(host.cause).starts_with(host.version));
  host.record.profile = "plaincause";
  host.scan("just text");
  EXPECT_TRUE(std::string(host.cause).starts_with(std::string(host.version) + "; This is not a mail (200)"));
}

}  // namespace
