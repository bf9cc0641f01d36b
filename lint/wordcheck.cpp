/*
 * Tests a keyword line against texts made up from the line itself. Its words are first searched
 * for signs that mean something else here; then sample texts are built, cut into words and
 * searched for the line, and a sample in which it isn't found is reported with the words it was
 * cut into. A line is a run of terms, a term a run of alternatives and an alternative a run of
 * words, and each names its run in the next table of the image by `first` and `count`.
 */
#include "lint/wordcheck.h"

#include <algorithm>
#include <span>

#include "content/wordkind.h"
#include "core/words.h"
#include "dictionary/keywordsearch.h"

namespace {

constexpr char kReference[] = "jo@partner.com";  // the address that "@" and "?" stand for

// A word that a keyword stands for.
std::string sampleOf(std::string_view keyword) {
  if (keyword == "@" || keyword == "@@") return kReference;
  if (keyword == "?") return "jo";
  // Has to be caught before the loop below, which drops each star and would leave an empty word.
  if (keyword == "*" || keyword == "*?") return "x";
  if (keyword.ends_with('?')) keyword.remove_suffix(1);
  while (keyword.ends_with('&')) keyword.remove_suffix(1);
  std::string word;
  // A backslash keeps the next byte as it is, so "~o#*\*" becomes "xo1*".
  for (size_t i = 0; i < keyword.size(); ++i) {
    const char c = keyword[i];
    if (c == '\\' && i + 1 < keyword.size())
      word += keyword[++i];
    else if (c != '*')
      word += c == '~' ? 'x' : c == '#' ? '1' : c;
  }
  return word;
}

// A text that the line stands for, by the n-th alternative of each term, or the last one.
std::string sampleOf(const TQKFILE& image, const TQKLINE& line, uint32_t n) {
  std::string text;
  for (uint32_t t = 0; t < line.count; ++t) {
    const TQKTERM& term = image.terms()[line.first + t];
    // With terms of one and three alternatives, n = 2 takes the first of the one and the third of
    // the other. A term needs at least one alternative, or count - 1 would wrap around.
    const TQKALT& alternative = image.alternatives()[term.first + std::min(n, term.count - 1)];
    for (uint32_t w = 0; w < alternative.count; ++w)
      text += (text.empty() ? "" : " ") + sampleOf(image.word(image.words()[alternative.first + w]).view());
  }
  return text;
}

// Whether any word will do for a keyword, or none.
bool fitsAnyWord(std::string_view keyword) {
  // An empty keyword counts as well, since nothing in it is other than a star. A lone "?" doesn't.
  return (keyword.size() > 1 && keyword.ends_with('?')) || keyword.find_first_not_of('*') == keyword.npos;
}

// What a writer will have meant otherwise in one of the last words, or in any other.
std::string faultOfWord(TBLOCK word, bool isLast) {
  const std::string text(word.view());
  if (isLast && word.len > 1 && word.back() == '?')
    return "the line fits without " + text + " too: a last \"?\" makes a word optional";
  const size_t escape = text.find('\\');
  if (escape != text.npos && escape + 1 < text.size() &&
      BitChars[word[static_cast<uint32_t>(escape) + 1]] & bitAlpha)
    return text.substr(escape, 2) + " is only the letter: keywords are whole words, no regular expressions";
  // "Sale" is reported, "SALE" and "sale" are not.
  if (word.any(bitUpper) && word.any(bitLower))
    return "a capital fits only capitals, a small letter both: " + text;
  return {};
}

// Whether there is a "#" among words that only blanks part.
bool hasRemark(const TQKFILE& image, const TQKALT& alternative) {
  // Only a "#" with words on both sides counts, as in "a # b"; one at either end may well be meant
  // as a number.
  for (uint32_t w = 1; w + 1 < alternative.count; ++w)
    if (image.word(image.words()[alternative.first + w]).view() == "#") return true;
  return false;
}

std::string faultOfWords(const TQKFILE& image, const TQKLINE& line) {
  for (uint32_t t = 0; t < line.count; ++t) {
    const TQKTERM& term = image.terms()[line.first + t];
    for (const TQKALT& alternative : std::span(image.alternatives() + term.first, term.count)) {
      if (hasRemark(image, alternative))
        return "\"#\" is a number here: remarks begin with \";\", and numbers stand between plus signs";
      for (uint32_t w = 0; w < alternative.count; ++w) {
        // Each alternative of the last term has a last word of its own, so in a last term of "a b"
        // or "c" both "b" and "c" count.
        const bool isLast = t + 1 == line.count && w + 1 == alternative.count;
        const TBLOCK word = image.word(image.words()[alternative.first + w]);
        if (std::string fault = faultOfWord(word, isLast); !fault.empty()) return fault;
      }
    }
  }
  return {};
}

}  // namespace

bool fitsEveryText(const TQKFILE& image, const TQKLINE& line) {
  const auto needsNothing = [&](const TQKALT& alternative) {
    const TQKWORD* const words = image.words() + alternative.first;
    return std::all_of(words, words + alternative.count,
                       [&](const TQKWORD& word) { return fitsAnyWord(image.word(word).view()); });
  };
  const TQKTERM* const terms = image.terms() + line.first;
  // One alternative that needs nothing is enough for a term, but each term must have one. The
  // count is asked first because all_of() is true for a line without terms.
  return line.count && std::all_of(terms, terms + line.count, [&](const TQKTERM& term) {
           const TQKALT* const alternatives = image.alternatives() + term.first;
           return std::any_of(alternatives, alternatives + term.count, needsNothing);
         });
}

std::string faultOfKeywords(TQXDICO& dictionary, const TQKLINE& line, bool plain) {
  const TQKFILE& image = dictionary->image();
  if (std::string fault = faultOfWords(image, line); !fault.empty()) return fault;
  const TQKTERM* const terms = image.terms() + line.first;
  uint32_t alternatives = 0;
  // The longest term sets the number of texts: with terms of two and three alternatives three
  // texts use each alternative at least once, though not all six combinations.
  for (uint32_t t = 0; t < line.count; ++t) alternatives = std::max<uint32_t>(alternatives, terms[t].count);
  for (uint32_t n = 0; n < alternatives; ++n) {
    std::string text = sampleOf(image, line, n);
    TBLOCK rest = toBlock(text);
    TBLOCKVECT words;
    if (plain)
      BlockToWords(rest, words, 0);
    else
      ParseBlockWords(rest, words, nullptr, nullptr, nullptr);
    // All rounds share the dictionary, so its counts are reset before each search.
    dictionary.clearcounts();
    const SearchedWords searched(words);
    KeywordSearch search(dictionary, searched, toBlock(kReference));
    bool fits = false;
    // The line may begin at any word of the sample, and one fit is enough. A sample that is cut
    // into no words at all never enters the loop and is reported.
    for (uint32_t start = 0; start < words.count() && !fits; ++start) fits = search.match(line, start);
    if (fits) continue;
    std::string cut;
    for (const TBLOCK word : words) cut.append(cut.empty() ? "" : " ").append(word.view());
    return "never fits: texts have these words there: " + cut;
  }
  return {};
}
