// The sections that the engine asks for. dictionary/keywords/README.md shows the same table.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

struct KnownSection {
  const char* header;  // the name behind the character that tells the kind of lines, if any
  const char* line;    // an example
  const char* asked;   // when, and for what
};
std::span<const KnownSection> knownSections();
// By the digest of its name; null for one that the engine doesn't ask for by itself.
const KnownSection* knownSection(const std::array<uint8_t, 16>& name);

// The filters. Rules in "No-" + name undo what a filter found when one holds, those in "Only-" + name when
// none does.
inline constexpr std::string_view filterNames[] = {
    "Dates",      "From",          "To",           "Subject",      "Received",   "Header",
    "MessageId",  "Boundary",      "Subst",        "ThreadIndex",  "NonLatin",   "HtmlContext",
    "Html",       "LinkText",      "MsgStructure", "BlackLinks",   "HiddenUrl",  "Scam",
    "Phishing",   "Javascript",    "TipsWords",    "Wordgroups",   "BlackWords", "AntiBayes",
    "Tld",        "Regex",         "Summer",       "ForgedMailer", "Cid",        "Phone",
    "MailSpring", "BlackAndWhite", "Hdr",          "HeaderRegex",  "SpamCause",  ""};
