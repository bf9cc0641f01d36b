// Undoes the encodings by which a document can hide its words.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct pdf_document_s;
struct pdf_object_s;

// What came of undoing escapes. Those that would give an unprintable character stay as they are, uncounted.
struct Unescaped {
  std::string text;  // empty when there was no escape
  uint32_t escapes = 0;
};

// How many percent of a text's bytes its escapes are; 0 for no text.
constexpr uint32_t escapes_percent(uint64_t escapes, uint64_t length) {
  return length ? static_cast<uint32_t>(escapes * 100 / length) : 0;
}

// "#41" in the names of dictionaries; elsewhere "\x41" too, but no "&#41".
Unescaped decode_hex_to_str(std::string_view text, bool dictionary);
// What a literal string says to readers. Octal escapes ("\101") that would give an unprintable character stay
// as they are, uncounted, but in a text that begins with the mark of UTF-8 or UTF-16.
struct PdfString {
  std::string text;
  uint32_t octalEscapes = 0;
  bool split = false;  // it went over several lines, with a backslash at their ends
};
PdfString decode_literal_string(std::string_view text, bool joinLines, bool octal);

// What a string, literal or hexadecimal, stands for; empty for other values.
std::string string_of(std::string_view value);
// Whether a text can be read as it is. Encryption leaves none: where there is one, it isn't encrypted.
bool is_plain(std::string_view text);

// The hexadecimal string, at least two digits long, that a text begins with, "<" and ">" included; null when
// there is none. `onlyPrintable`: all its bytes have to be below 128.
std::string_view hex_string(std::string_view text, bool onlyPrintable);
// A hexadecimal string with its "<" and ">" as a literal one with its parentheses.
std::string decode_hex_encoded_string(std::string_view text);
// Makes literal strings of the hexadecimal ones of the object's dictionary, or only of those whose bytes are
// all below 128.
void process_hex_encoded_string(pdf_document_s& document, pdf_object_s& object, bool onlyPrintable);

// The text without its comments; nothing when it has none.
std::optional<std::string> remove_comments(std::string_view text);

// Where the string ends that begins with the text, its "(" left out: at its balanced ")", or npos.
size_t find_end_string(std::string_view text);
