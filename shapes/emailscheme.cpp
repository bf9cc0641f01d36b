/*
 * Judges whether the local part of an address fits the name beside it. CheckEmailScheme looks for
 * the name's words in the local part and gives 1 for a fit, 0 for none and -1 for a repeated
 * filler. CheckForgedMailBox builds on it: a fit clears the mailbox, a filler marks it, and only a
 * 0 lets the counts of unusual letter sequences decide. GetFallScheme works on its own and looks
 * for a local part written from the name by a fixed scheme with two odd letters behind it.
 */
#include "shapes/emailscheme.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "core/ascii.h"
#include "core/compare.h"
#include "core/domainname.h"
#include "core/hashfile.h"
#include "core/runs.h"
#include "core/str.h"
#include "core/tblockvect.h"
#include "mime/namewords.h"
#include "shapes/trigrams.h"

namespace {

constexpr auto& fold = TBLOCK::LowerConvTable;
constexpr uint32_t wordSeps = bitDash | bitWordSep;

// CheckCommonEmail compares these with the start of a local part, GetFallScheme looks for them
// inside names and local parts. Many are stems, so that "abonn" or "reserv" cover longer words.
constexpr const char* RoleWordList[] = {
    "webmaster",     "post",      "contact", "info",    "support", "announce", "news",
    "communication", "mail",      "daemon",  "alert",   "notif",   "reply",    "noreply",
    "sales",         "doc",       "admini",  "promo",   "annonce", "emploi",   "publipost",
    "actu",          "quotidien", "hebdo",   "mensuel", "lettre",  "liste",    "client",
    "vente",         "abonn",     "facteur", "reserv",  "diffus",  "result",   "mktg"};

bool beginsWith(TBLOCK text, TBLOCK start) {
  return TBLOCK::EqualFolded(text.first(start.len), start);
}

bool contains(TBLOCK text, TBLOCK part) {
  return TBLOCK::FindFolded(text, part) >= 0;
}

// Whether the bytes of `part` stand in the text in their order; one byte may serve for equal neighbours.
bool containsInOrder(TBLOCK text, TBLOCK part) {
  constexpr auto& table = TBLOCK::AsciiLowerTable;
  const uint8_t* at = text.begin();
  for (const uint8_t c : part) {
    // The search goes on from the byte just found, not the one after it, so "anna" is found in
    // "Ana".
    at = std::find_if(at, text.end(), [&](uint8_t x) { return table[x] == table[c]; });
    if (at == text.end()) return false;
  }
  return true;
}

// For a local part that begins with one word: 'johnXsmithX' hides the filler X twice.
int checkFiller(TBLOCK rest, TBLOCK word) {
  const int64_t found = TBLOCK::FindFolded(rest, word);
  // For "johnxsmithx" the rest is "xsmithx" and the word stands at 1, so the length must be 5 + 2
  // * 1 = 7. A word that is absent or follows at once is no filler and counts as a fit.
  if (found <= 0 || rest.len != word.len + 2 * found) return 1;
  const TBLOCK filler = rest.from(word.len + static_cast<uint32_t>(found));
  return filler.all(bitAlpha) && TBLOCK::EqualFolded(filler, rest.first(filler.len)) ? -1 : 1;
}

int checkWordPair(TBLOCK local, const NameWord& first, const NameWord& second) {
  const auto joins = [&](uint32_t front, uint32_t back) {  // at most one byte between them
    // For "j.smith" one letter and five make 6 of 7 bytes, which leaves one for the separator.
    // More than three letters must match in all, so that chance hits don't count.
    return front + back > 3 && front + back <= local.len && local.len <= front + back + 1;
  };
  const auto areInitials = [](uint32_t front, uint32_t back) {
    return front >= 1 && front <= 2 && back >= 1 && back <= 2;
  };
  if (joins(first.begins, second.ends) || joins(second.begins, first.ends)) return 1;
  // A whole first word at the start settles the pair here, as checkFiller gives 1 or -1 but never
  // 0.
  if (first.begins > 3 && first.begins == first.text.len)
    return checkFiller(local.from(first.begins), second.text);
  if ((second.begins > 3 && second.begins == second.text.len) || second.begins > 4 ||
      (second.ends > 3 && second.ends == second.text.len))
    return 1;
  if (local.len < 5 && (areInitials(first.begins, second.ends) || areInitials(second.begins, first.ends)))
    return 1;
  // Three letters such as "jsh" for John Smith: both first letters and the last letter of the
  // second word.
  return local.len == 3 && second.text.len > 2 && fold[local[0]] == fold[first.text.front()] &&
         fold[local[1]] == fold[second.text.front()] && fold[local[2]] == fold[second.text.back()];
}

// Writes a name by a scheme of letters: F and L are its first and last word, f and m the first letters of its
// first two words; any other character is itself.
STR writeName(std::string_view scheme, const TBLOCKVECT& words) {
  // For John Smith "f.L" gives "J.Smith". A scheme with m reads the second word, so the caller
  // must have at least two.
  STR text;
  for (const char& c : scheme)
    TBLOCK::AppendBlockToStr(c == 'F'   ? words[0]
                             : c == 'L' ? words.back()
                             : c == 'f' ? words[0].first(1)
                             : c == 'm' ? words[1].first(1)
                                        : toBlock({&c, 1}),
                             text);
  return text;
}

}  // namespace

bool CheckCommonEmail(const TMAILBOX& mailbox) {
  return beginsWithAny(UserWithoutNumber(mailbox.address), RoleWordList);
}

int CheckEmailScheme(const TMAILBOX& mailbox) {
  const TBLOCK address = mailbox.address, name = mailbox.name;
  if (address.empty()) return 0;
  const TBLOCK local = UserWithoutNumber(address);
  const TBLOCK host = address.from(UserOf(address).len + 1);

  if (name.all(bitWhiteSpace | bitDigit | bitParenthesis) &&
      std::count_if(name.begin(), name.end(), isDigit) > 8)
    return 1;  // a telephone number
  if (host.len > 3 && commonStart(host, name) == host.len) return 1;
  if (name.len > 3 && commonStart(name, local) == name.len) return 1;

  const std::vector<NameWord> words = FindNameWords(name, local);
  if (words.size() == 1) {
    const NameWord& word = words.front();
    // Either the local part is just the beginning of the word, as "rob" is of "Robert", or a whole
    // word of more than three letters stands at one of its ends.
    if (word.begins == local.len || (word.text.len > 3 && std::max(word.begins, word.ends) == word.text.len))
      return 1;
  } else if (words.size() > 1) {
    // The first pair with a result decides, so a filler found early is not outweighed by a later
    // pair that fits.
    for (auto first = words.begin(); first != words.end(); ++first)
      for (auto second = first + 1; second != words.end(); ++second)
        if (const int result = checkWordPair(local, *first, *second)) return result;
    if (containsInOrder(name, local)) return 1;
  }
  return contains(address, name) || contains(name, local);
}

int CheckForgedMailBox(const TMAILBOX& mailbox) {
  const TBLOCK local = UserOf(mailbox.address);
  // Short local parts, those with other characters or a digit at the end, and those for roles or
  // services are left out, since their letters say little about a name.
  if (local.len <= 5 || !local.all(bitAlpha | bitDigit) || isAny(local.back(), bitDigit) ||
      TBLOCK::BlockContainsStr(local, "web") || TBLOCK::BlockContainsStr(local, "mail") ||
      TBLOCK::BlockContainsStr(local, "helpdesk") || CheckCommonEmail(mailbox))
    return 0;

  const int unknown = BadSeqCount(local);
  if (unknown > 2 && local.all(bitLower)) {
    // Looks for a name that merely repeats the local part, as in "abc" <abc@. This has to come
    // before the scheme test, which would take such a name for a fit and return 0.
    STR start("\"");
    start.add(local);
    start += "\" <";
    start.add(local);
    start += "@";
    if (beginsWith(mailbox.text, start.block())) return 3;
  }
  if (const int scheme = CheckEmailScheme(mailbox)) return scheme > 0 ? 0 : 1;
  if (unknown > 3) return 2;

  TBLOCKVECT words;
  TBLOCK::GetBlockWordList(mailbox.name, words, bitWordSep, 2);
  const std::string_view shape = mailbox.adn;
  if (shape == "qccb" && words[1].len > 5 && BadSeqCount(words[1]) > 3) return 4;
  if (shape == "qllb") {
    HASHCOUNT counts;
    counts.flags = HASHTAB::lower;
    // Both words of the name and the local part are counted into one table, so the limit holds for
    // the three together.
    for (const TBLOCK text : {words[0], words[1], local}) CountUnknownTrigramsInto(text, counts);
    if (counts.count() > 3) return 5;
  }
  return 0;
}

int GetFallScheme(const TMAILBOX& mailbox) {
  // How a local part is written: see writeName. The last nine are for names of three words.
  constexpr std::string_view schemes[] = {"L",     "FL",   "F.L",  "F_L", "fL",   "f.L",  "f_L",   "F.m.L",
                                          "F_m_L", "F.mL", "F_mL", "FmL", "fm.L", "fm_L", "f_m_L", "f.mL"};
  // These schemes use only the first and last word, so they also serve names of four words or
  // more.
  constexpr uint32_t schemesOfTwo = 7;

  const TBLOCK local = UserOf(mailbox.address), name = mailbox.name;
  if (local.len <= 3 || name.empty()) return 0;
  for (const char* role : RoleWordList)
    if (TBLOCK::BlockContainsStr(name, role) || TBLOCK::BlockContainsStr(local, role)) return -1;

  TBLOCKVECT words;
  TBLOCK::GetBlockWordList(name, words, wordSeps, UINT32_MAX);
  if (words.count() < 2) return 0;
  // Each word must begin with a capital and not be all capitals; a single initial is allowed.
  for (const TBLOCK word : words)
    if (!isAny(word.front(), bitUpper) || (word.len > 1 && word.all(bitUpper | bitDigit))) return 0;

  const bool three = words.count() == 3;
  const STR initials = writeName("fm", words);
  // The position in the list becomes the result, so moving a scheme changes the codes of those
  // behind it.
  for (uint32_t k = 0; k < (three ? std::size(schemes) : schemesOfTwo); ++k) {
    const STR written = writeName(schemes[k], words);
    if (!beginsWith(local, written.block())) continue;
    TBLOCK rest = local.from(written.block().len);
    const bool underscore = rest.len == 3 && rest.front() == '_';
    if (underscore) rest.advance(1);
    // Two small letters must be left over, and they must not come from the name itself: neither
    // the start of the first word nor, with three words, the initials. "jsmithxq" for John Smith
    // fits "fL" at position 4 and gives 'E'; "jsmith_xq" gives 'e'.
    if (rest.len == 2 && rest.all(bitLower) && !TBLOCK::EqualFolded(rest, words[0].first(2)) &&
        !(three && TBLOCK::EqualFolded(rest, initials.block())))
      return (underscore ? 'a' : 'A') + static_cast<int>(k);
  }
  return 0;
}
