/*
 * Describes the sections that a dictionary may have and finds the description of one of them. A
 * single constant table holds the header, a sample line and a note for each section.
 * `knownSections` hands out the table in its order, and `knownSection` looks up one entry by the
 * digest of its name, through an index that is built from the table at the first call. Nothing
 * here reads or checks a dictionary, and the table doesn't change while the program runs.
 */
#include "compiler/knownsections.h"

#include <map>

#include "compiler/sectionname.h"
#include "compiler/tkwobj.h"

namespace {

// Each entry gives the header as it stands in a dictionary, with the sign of its kind in front,
// then one sample line of such a section, then a note on when or for what it is used. The order
// matters to readers: notes such as "likewise", "next", "before them" or "its coding" lean on the
// entry above, and others on the heading of their part of the table. Who moves, inserts or removes
// an entry has to read the notes behind it again. Backslashes are doubled for C++ only:
// `^192\\.0\\.2\\.` is `^192\.0\.2\.` in a dictionary.
constexpr KnownSection kSections[] = {
    // Rules that score or decide.
    {"^No-Spam", "Own-Host: SmtpIp=^192\\.0\\.2\\.", "first; when one holds, nothing is checked for spam"},
    {"^EverWhiteRegex", "<-100>Partner: Addr=@partner\\.example$",
     "next; the first that holds is the verdict"},
    {"^=HeaderRegex", "<100>No-Zone: Date= -1[3-9]00", "when the header is read; the body isn't known yet"},
    {"^=SpamRegexBeforeWhite", "<60>Link-User: Url=^https?://[^/]*@", "before all checks of the body"},
    {"^=SpamRegex", "<50>Odd-Boundary: Hdr=@...!", "among the last of these checks"},
    {"^=UceRegex", "<40>Offer: Subject=(?i)special offer", "behind `=SpamRegex`"},
    {"^=WhiteRegex", "<-60>Thread: @References=@.+@", "when the score is above 99"},
    {"&WhiteClaims", "Claims",
     "likewise: names sections of rules, of each of which only the strongest counts"},
    {"^CheckEmbedded", "All: Version=.", "when a message isn't spam: whether those inside are judged, too"},
    {"^No-Letters", "Report: To=^abuse@",
     "before that; when one holds, letters inside are none of its own text"},
    {"^SpamType", "<15>Loans: SpamCause=Loans", "when it is spam; the score becomes the status"},
    {"^blackEmailRegex", "<100>Freemail: Addr=@freemail\\.example$", "with the lists of senders"},
    {"^whiteEmailRegex", "<-50>Bank: Addr=@bank\\.example$", "with the white evidence"},
    {"^=RegexNoVirus", "Own-Tool: Filename=^setup-own\\.exe$",
     "before the check for viruses; when one holds, it is left out"},
    {"^=AlwaysRegexVirus", "Invoice-Program: AttExt=^exe$",
     "for every message; the rule's name is the virus"},
    {"^=RegexVirus", "Macro: AdnAttach=:SM=.W1", "for messages with attachments; likewise"},

    // Words and texts that score.
    {"Blackwords", "<30>act now", "for the words of the text"},
    {"BlackSubjectWords", "<30>approved", "for the words of the Subject"},
    {"TipsWords", "(~+)<80>viagra", "for both and the sender's name; only words in disguise count"},
    {"HardWords", "casino", "for words that are padded with small letters; lines of one word"},
    {"#SadWords", "<100>levitra", "for words that are cut into pieces"},
    {"#GuiltyWords", "viagra", "for words written broken, by hosts that call `checkGuiltyWords`"},
    {"SenderWords", "<40>casino", "for the sender's name"},
    {"AddrWords", "<40>credit", "for capitalised words in the sender's address: `BestCredit@...`"},
    {"LinkWords", "<40>confirm your account", "for the texts of links"},
    {"#LinkText", "<&10>*click here now*", "for each text of a link"},
    {"HrefWords", "<40>casino", "for the words in links"},
    {"#HtmlComments", "<50>*random*", "for comments in HTML"},
    {"!SubstRegex", "<60>%[A-Z]+_[A-Z_]+%", "for placeholders that a mailer forgot to fill"},
    {"WhiteSubjectWords", "<-20>minutes of", "for the Subject, when the score is above 99"},
    {"WhiteWords", "<-20>invoice number", "for Subject and text, likewise"},
    {"NoAntiBayesWhiteWords", "<-15>compiler", "likewise, unless the text is padded with random words"},
    {"&BlackWordGroups", "<250>Loans", "word groups; the first that fires gives a message its score"},
    {"&ScamGroups", "<250>Lottery", "likewise, before them"},

    // Words and rules that tell what is no spam.
    {"&TransactionalWordGroups", "<10>Orders",
     "for messages that aren't spam: orders, invoices and the like"},
    {"^Community", "<10>Network: Addr=@network\\.example$", "likewise: messages of communities"},
    {"&CommercialWordGroups", "<10>Offers", "likewise: advertising"},
    {"^MCE-Regex", "Letter: @List-Id=.", "likewise: advertising"},
    {"^DCE-Regex", "Dirty: (@List-Id=.)+(0=Unsub=.)", "likewise: advertising without manners"},
    {"^PCE-Regex", "House: (@List-Id=.)+(Unsub=.)", "of the first of these: that of good houses"},
    {"^No-CE", "Answer: @In-Reply-To=.", "when one holds, none is advertising"},
    {"SuspectEmail-Group", "<20>urgent", "for the rest: names, Subjects and texts that are suspect"},
    {"LegitEmail-Words", "<-20>regards", "when there are any: what speaks for the message"},
    {"&SuspectEmailGroups", "<10>Orders", "when it is still suspect: one of them has to fire"},
    {"^SuspectEmail-Regex", "<10>Freemail: Addr=@freemail\\.example$", "when no word is suspect"},
    {"^No-SuspectEmail", "Answer: @In-Reply-To=.", "when one holds, no message is suspect"},
    {"&ResitWordGroups", "<10>Orders", "with the white evidence"},
    {"ResitWords", "<-10>your order", "with the white evidence, for Subject and text"},

    // Header fields and attachments.
    {"#SpamHeaderField", "<100>X-Mailer=*bulk*",
     "for the header; `*=` for all fields, `X-Mailer=` when it is missing"},
    {"#HamHeaderField", "<-30>User-Agent=Mutt/*", "likewise, when the score is above 99"},
    {"$SpamHdr", "<50>DFSTMI@t7?00w", "for the field `Hdr` up to the sixth or seventh sign behind its \"@\""},
    {"#AttachHeader", "<-40>Content-Type=application/pgp-signature*",
     "for the headers of attachments, when the score is above 99"},
    {"#AttachContent", "<50>application/x=text", "likewise, for those of this type that hold the text"},
    {"#AttachExt", "<-20>diff", "likewise, for their extensions"},
    {"$HiVirusExt", "exe", "extensions of programs"},
    {"$LoVirusExt", "zip", "extensions of files that may hold one"},
    {"#Virus-MSOF", "<50>powershell", "for the macros of documents; above 0 in all is a hit"},
    {"#Virus-MSOF-Magic", "0x300905A4D",
     "for the first eight bytes of objects in documents, the last one first"},

    // Addresses, domains, links and phone numbers.
    {"$BlackAlias", "<60>account team", "for the sender's name and address"},
    {"$WhiteAlias", "<-60>news@partner.example", "for his address, with the white evidence"},
    {"$BlackEmailAddr", "<100>jo@spam.example", "for the sender's address"},
    {"$WhiteEmailAddr", "<-50>jo@partner.example", "likewise, with the white evidence"},
    {"$BlackEmailDomain", "<100>mail.spam.example", "for all that stands behind its \"@\""},
    {"$WhiteEmailDomain", "<-50>mail.partner.example", "likewise, with the white evidence"},
    {"$BlackReplyTo", "<100>jo@spam.example", "for the address that answers go to"},
    {"$WhiteReplyTo", "<-50>jo@partner.example", "likewise, with the white evidence"},
    {"$BlackHost", "<100>spam.example", "for the hosts of links"},
    {"!DomainsRegex", "<40>^[a-z]+[0-9]{5,}\\.", "for their domains"},
    {"#DomainWords", "<50>bank,pay=login,secure", "for domains with a word of each list: `pay-secure.com`"},
    {"$BlackPhones", "<100>8005550100", "for phone numbers"},
    {"#WhiteHtmlMeta", "<-50>Generator=*editor*", "for META tags, when the score is above 99"},
    {"#WhiteHtmlMetaSilent", "<-50>Generator=*editor*", "likewise, not told in the cause"},
    {"$Tld", "com", "top-level domains: where a domain begins; the score counts for links"},
    {"$Tld2", "com", "those that make a link of a word with a dot"},
    {"$EmailNames", "ann", "first names, for made-up senders and the field `AlphaAlias`"},
    {"$AdnEmailUsers", "info", "users that are written out in the shapes of addresses"},
    {"$FileExt", "txt", "what ends the name of a file: no link inside a link ends so"},

    // Languages, dates and near copies.
    {"#EasternCharset", "<200>Cyrillic|koi8*", "for charsets, when a host doesn't expect them"},
    {"#AsianCharset", "<200>Chinese|gb2312", "likewise"},
    {"$Months", "january", "for the fields `AlphaSubject` and `AlphaAlias`"},
    {"$Days", "monday", "likewise"},
    {"#LoSeHa", "<200>Name:0.8:00ff", "texts to compare with, by their fingerprints of 512 digits"},

    // Bounces and receipts.
    {"^NOTIFICATION-REGEX", "<100>Away: @Auto-Submitted=(?i)^auto-replied", "for the whole message, first"},
    {"NOTIFICATION-SUBJECT", "returned to sender", "for the Subject"},
    {"NOTIFICATION-SUBJECT-BEGIN", "undeliverable", "for its beginning"},
    {"NOTIFICATION-BODY", "delivery to the following recipient", "for the text"},
    {"#NOTIFICATION-FROM", "<100>mailer-daemon@*", "for the sender"},
    {"!NOTIFICATION-HTML", "<100>^/HT/BO", "for the tags of HTML"},
    {"#NOTIFICATION-ATTACH-HEADER", "<100>Content-Type=message/delivery-status*", "for the headers of parts"},
    {"#NOTIFICATION-ATTACH-NAME", "<100>details.txt", "for their names, when there is the section above"},
    {"#NOTIFICATION-ATTACH-CONTENT", "<100>final-recipient:*", "for their texts, likewise"},
    {"^No-Notification", "Answer: @In-Reply-To=.", "when one holds, no message is a notification"},

    // How a message is read.
    {"!BodyAnswers", "<10>(?i)^original message", "behind dashes: where the mail begins that was answered"},
    {"!BodyUseless", "(?i)^to unsubscribe",
     "behind dashes: trailers that are cut off, when they are few lines without a link"},
    {"!AntiVirusLines", "(?i)^(--|scanned for viruses)$",
     "footers of virus scanners: they are cut off when each of their lines fits"},
    {"!AntiVirusAdnHtml", "(/TA/TR).*$", "what they add to HTML: the group in parentheses is cut out"},
    {"!HdrMailingList", "<10>(?i)^List-Id:", "header lines of mailing lists"},
    {"#Forward", "forwarded message", "marks behind which a message is judged on its own"},
    {"UnsubWords", "unsubscribe", "words that announce a link to unsubscribe"},
    {"UnsubStopWords", "confirm your subscription", "words that speak against it"},
    {"!UnsubRule", "(?i)opt-?out", "addresses of such links"},
    {"^AutoProfils", "List: @List-Id=.",
     "after each stage of reading; names become words of the field `Profil`"},
    {"^Profils", "Letter: Profil=^List$", "likewise, behind `AutoProfils`"},

    // Letters that stand for values in the shapes of fields.
    {"#HdrFieldNames", "D:Date", "for the fields in `Hdr`"},
    {":HdrAdnContentType", "t:(?i)^text/plain", "for the type, in `Hdr` and `AdnParts`"},
    {":HdrAdnEncoding", "7:(?i)^7-?bit", "for the encoding"},
    {":HdrCharset", "u:(?i)^utf-?8", "for the charset"},
    {":HdrAdnMailer", "o:(?i)^microsoft outlook", "for X-Mailer"},
    {":HdrAdnUserAgent", "t:(?i)thunderbird", "for User-Agent"},
    {":HdrAdnId", "j:javamail", "for the Message-ID"},
    {":HdrAdnBound", "a:^cl+-cl+", "for the boundary"},
    {":AdnIdRegex", "Sender-Tool:^d{20}@",
     "for the field `AdnId`: Message-IDs that only senders of spam write"},
    {":AdnBoundRegex", "Sender-Tool:^lld{9}$", "for the field `AdnBound`: their boundaries"},
    {":AdnLines", "q:(?i)wrote:$", "for lines, in `AdnLines`"},
    {":AdnUrlText", "u:(?i)unsub", "for the text of a link, in `AdnUrl2`"},
    {":AdnUrlTextBefore", "l:(?i)log ?in", "for the text before a link"},
    {":AdnHtmlMacros", "CELLS:(/t[rd]){2,}", "names for runs of tags, in `AdnHtml`"},

    // Switches: the first rule that holds turns something off.
    {"^No-Virus", "Own-Host: SmtpIp=^192\\.0\\.2\\.", "the check for viruses"},
    {"^No-PdfParser", "Lists: Profil=^List$", "the analysis of PDF files"},
    {"^No-OfficeParser", "Lists: Profil=^List$", "the analysis of Office documents"},
    {"^No-ForgedRcvdLabo", "Gateway: Labo=x", "the check for forged shapes of relays"},
    {"^No-ForgedExim", "Gateway: RcvdBy=^mx\\.partner\\.example", "that for forged Exim relays"},
    {"^No-FdgSquirrelId", "md5: Id=^[0-9a-f]{32}\\.squirrel@", "that for forged ids of SquirrelMail"},
    {"^No-EarlySpring", "Letters: Profil=^List$", "that for links with random names"},
    {"^No-hidehrefurl", "Letters: Profil=^List$", "that for links that show another address"},
    {"^No-DomainWords", "Bank: Addr=@bank\\.example$", "`DomainWords`"},
    {"^No-SadWords", "Chemist: Addr=@chemist\\.example$", "`SadWords`"},
    {"^No-DuplicateLowers", "Lists: Profil=^List$", "the check for runs of one letter, which hosts may call"},
    {"^No-LoSeHa", "Lists: Profil=^List$", "the comparison with `LoSeHa`"},
    {"^NoInvisibleWords", "Preview: 4>Invisible=[A-Za-z]", "the check for words that nobody sees"},
    {"^No-CryptSpamCause", "Plain: Profil=^PlainCause$", "the coding of the cause"},
    {"^No-QXGNI", "Own: Profil=^Private$", "the report of a message"},
    {"^No-cryptedQXGNI", "Test: Profil=^Test$", "its coding"},

    // What hosts get, give and report.
    {"#param", "version=01.423.15", "the dictionary's version"},
    {"#RegexFieldByHeader", "SmtpFrom:X-Envelope-From,Return-Path",
     "fields that headers fill when the host gives no value"},
    {"^InternalParamsFields", "Words: WordGroup=.", "at the end: the fields that the host gets"},
    {"^ExtendedSpamCause", "All: Version=.", "when one holds, the coded cause holds fields"},
    {"^ExtendedSpamCauseFields", "Subject: Subject=.", "which ones"},
    {"^HeaderSpamCause", "Own: SmtpIp=^192\\.0\\.2\\.", "when one holds, such causes in the header are read"},
    {"^QXGNI", "source@50: SpamState=^1$", "when one holds, a message is reported, here every second one"},
    {"^QXGNI-Fields", "Key: Subject=.", "the fields that are reported"},
    {"#QXGNI-Servers", "192.0.2.1:9000", "where to"},
    {"#QXGNI-AESKey", "<7>AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8=", "the key, and its number"},
    {"#LiveList",
     "url=\"https://lists.example/l?\" variable=\"aftat(Addr)\" spamstate=1 spamscore=300 spamcause=X",
     "lists that are fetched while the host runs"},
};

}  // namespace

// The span points into the constant table, so it stays valid for the whole run and callers have
// nothing to free. Its length comes from the array, so a new entry shows up here without further
// changes.
std::span<const KnownSection> knownSections() {
  return kSections;
}

// Takes the digest of a name without the sign of its kind, so a caller who has only these 16 bytes
// gets back the readable header, the sample and the note. The digest has to be made as in the loop
// below; one made of the full header, `^No-Virus` instead of `No-Virus`, finds nothing. As the
// sign isn't part of the key, a section is also found when the caller doesn't know its kind, and
// the `header` of the entry then tells which kind is expected.
const KnownSection* knownSection(const std::array<uint8_t, 16>& name) {
  // Built once, at the first call, because making a digest for each entry at every lookup would be
  // wasted work. C++ lets other threads wait while a static local is initialised, and afterwards
  // the map is only read, so lookups need no lock.
  static const auto byName = [] {
    // `std::array` compares byte by byte, which is all the order that the map needs; the order of
    // the table is lost here, so listings have to use `knownSections`.
    std::map<std::array<uint8_t, 16>, const KnownSection*> names;
    // The loop variable must stay a reference: its address goes into the map, and that of a copy
    // would be dead after each turn. For `^No-Virus` the sign is taken off, the digest of
    // `No-Virus` becomes the key, and the value points to the entry in the table. `emplace`
    // doesn't replace what is there, so of two entries whose names differ only in the sign the
    // first would be found and the second would show up in the list alone. Names in the table
    // therefore have to differ without their signs, too.
    for (const KnownSection& section : kSections)
      names.emplace(SectionName(NameWithoutKind(toBlock(section.header))).digest(), &section);
    return names;
  }();
  const auto found = byName.find(name);
  // Null means that the table has no such name, which is an ordinary result: dictionaries may name
  // sections as they like, as word groups do with `G-Group` or `G-Words`. Callers have to test for
  // it before they use the entry. Any other result points into the constant table and may be kept.
  return found == byName.end() ? nullptr : found->second;
}
