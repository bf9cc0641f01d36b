// Writes the dictionary sections that are taken from lists of the build machine's system: "Tld" from the
// public suffix list, "FileExt" from mime.types, "Months" and "Days" from the sources of the locales.
#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <set>
#include <sstream>
#include <string>
#include <vector>

#include "core/charset.h"
#include "core/str.h"
#include "core/tblock.h"

namespace {

using Words = std::set<std::string>;

std::vector<std::string> readLines(const std::string& path) {
  std::ifstream file(path);
  if (!file) {
    std::cerr << path << ": can't be read\n";
    std::exit(1);
  }
  std::vector<std::string> lines;
  for (std::string line; std::getline(file, line);) lines.push_back(line);
  return lines;
}

std::vector<std::string> split(const std::string& text, char separator) {
  std::vector<std::string> parts;
  std::istringstream in(text);
  for (std::string part; std::getline(in, part, separator);) parts.push_back(part);
  return parts;
}

std::u32string codePoints(const std::string& utf8) {
  std::u32string points;
  for (TBLOCK rest = toBlock(utf8); !rest.empty();) {
    uint32_t point = 0;
    rest.advance(Utf8ToUc(rest, point));
    points += static_cast<char32_t>(point);
  }
  return points;
}

// The ASCII form of a domain label (RFC 3492).
std::string punycode(const std::string& label) {
  const std::u32string points = codePoints(label);
  std::string out;
  for (const char32_t c : points)
    if (c < 0x80) out += static_cast<char>(c);
  if (out.size() == points.size()) return out;

  uint32_t handled = static_cast<uint32_t>(out.size()), n = 0x80, delta = 0, bias = 72;
  bool first = true;
  if (handled) out += '-';
  while (handled < points.size()) {
    char32_t next = 0x10FFFF;
    for (const char32_t c : points)
      if (c >= n) next = std::min(next, c);
    delta += (next - n) * (handled + 1);
    n = next;
    for (const char32_t c : points) {
      if (c < n) ++delta;
      if (c != n) continue;
      uint32_t q = delta;
      for (uint32_t k = 36;; k += 36) {
        const uint32_t t = k <= bias ? 1 : std::min(k - bias, 26u);
        const uint32_t digit = q < t ? q : t + (q - t) % (36 - t);
        out += static_cast<char>(digit < 26 ? 'a' + digit : '0' + digit - 26);
        if (q < t) break;
        q = (q - t) / (36 - t);
      }
      ++handled;
      delta = first ? delta / 700 : delta / 2;
      first = false;
      delta += delta / handled;
      for (bias = 0; delta > 455; bias += 36) delta /= 35;
      bias += 36 * delta / (delta + 38);
      delta = 0;
    }
    ++delta;
    ++n;
  }
  return "xn--" + out;
}

std::string asciiDomain(const std::string& domain) {
  std::string out;
  for (const std::string& label : split(domain, '.')) out += (out.empty() ? "" : ".") + punycode(label);
  return out;
}

// All suffixes of the registries, and of the hosting services those of two labels, which make each customer a
// domain of its own.
Words domains(const std::string& path) {
  Words words;
  bool registries = true;
  for (std::string rule : readLines(path)) {
    if (rule.find("===BEGIN PRIVATE DOMAINS===") != std::string::npos) registries = false;
    rule = rule.substr(0, rule.find_first_of(" \t"));
    if (rule.empty() || rule.starts_with("//") || rule.starts_with("!")) continue;
    const bool open = rule.starts_with("*.");  // any label: the dictionary can only list the usual ones
    if (open) rule = rule.substr(2);
    const auto dots = std::count(rule.begin(), rule.end(), '.');
    if (!registries && (open || dots != 1)) continue;
    rule = asciiDomain(rule);
    words.insert(rule);
    if (open && !dots)
      for (const char* label : {"ac", "co", "com", "edu", "gov", "info", "mil", "net", "or", "org"})
        words.insert(label + ("." + rule));
  }
  return words;
}

Words fileExtensions(const std::string& path) {
  Words words;
  for (const std::string& line : readLines(path)) {
    std::istringstream columns(line.substr(0, line.find('#')));
    std::string extension;
    columns >> extension;  // the media type
    while (columns >> extension) {
      STR lower(extension);
      lower.toLower();
      const bool plain = std::all_of(lower.begin(), lower.end(), [](char c) {
        return BitChars[static_cast<uint8_t>(c)] & (bitLower | bitDigit);
      });
      // Programs for DOS: the end of a host far more often than of a file.
      if (plain && lower != "com") words.insert(lower);
    }
  }
  return words;
}

// A name of the locale sources as messages show it to the dictionary: one word of plain small letters; empty
// when it isn't.
std::string plainWord(const std::string& source) {
  std::string utf8;
  for (size_t i = 0; i < source.size(); ++i) {
    const size_t end = source.compare(i, 2, "<U") == 0 ? source.find('>', i) : std::string::npos;
    if (end == std::string::npos) {
      utf8 += source[i];
      continue;
    }
    uint8_t bytes[8];
    const auto point = static_cast<uint32_t>(std::stoul(source.substr(i + 2, end - i - 2), nullptr, 16));
    utf8.append(bytes, UcToUtf8(point, bytes));
    i = end;
  }
  std::string word;
  for (const char32_t point : codePoints(utf8)) {
    const uint8_t letter = TBLOCK::LowerConvTable[UcToCp1252(point)];
    if (!(BitChars[letter] & bitLower)) return {};
    word += static_cast<char>(letter);
  }
  return word;
}

// The names that a keyword like "mon" or "day" lists in the main locale of each language.
Words calendarNames(const std::string& locales, const std::string& keyword) {
  // Everyday words, in one language or another.
  static const Words ambiguous{"luni",   "mai",  "maj",     "march", "mars", "mart",   "may",   "mei",
                               "quarta", "sali", "segunda", "sexta", "joi",  "quinta", "terca", "senin"};
  Words words;
  for (const char* locale : {"ca_ES", "cs_CZ", "da_DK", "de_AT", "de_DE", "en_US", "es_ES", "et_EE", "fi_FI",
                             "fr_FR", "hr_HR", "hu_HU", "id_ID", "it_IT", "lt_LT", "lv_LV", "nb_NO", "nl_NL",
                             "pl_PL", "pt_PT", "ro_RO", "sk_SK", "sl_SI", "sv_SE", "tr_TR"}) {
    bool inside = false;
    for (const std::string& line : readLines(locales + "/" + locale)) {
      inside |= line.starts_with(keyword) && line.find_first_of(" \t") == keyword.size();
      if (!inside) continue;
      const std::vector<std::string> quoted = split(line, '"');
      for (size_t i = 1; i < quoted.size(); i += 2)
        if (const std::string word = plainWord(quoted[i]); word.size() > 2 && !ambiguous.count(word))
          words.insert(word);
      if (!line.ends_with('/')) break;
    }
  }
  return words;
}

void write(std::ostream& out, const char* section, const Words& words) {
  out << '[' << section << "]\n";
  for (const std::string& word : words) out << word << '\n';
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 5) {
    std::cerr << "usage: ostrel-wordlists OUTPUT PUBLIC_SUFFIX_LIST MIME_TYPES LOCALES\n";
    return 2;
  }
  std::ofstream out(argv[1]);
  out << "; Made from the lists of this system. The domains come from the Public Suffix List\n"
         "; (https://publicsuffix.org), which is subject to the Mozilla Public License, v. 2.0\n"
         "; (https://mozilla.org/MPL/2.0/).\n";
  write(out, "$Tld", domains(argv[2]));
  write(out, "$FileExt", fileExtensions(argv[3]));
  write(out, "$Months", calendarNames(argv[4], "mon"));
  write(out, "$Days", calendarNames(argv[4], "day"));
  out.close();
  if (!out) {
    std::cerr << argv[1] << ": can't be written\n";
    return 1;
  }
}
