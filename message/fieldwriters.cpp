#include "message/fieldwriters.h"

#include <algorithm>

namespace {

// A value as the rest of a line: senders must not be able to add lines of their own.
STR onOneLine(TBLOCK value) {
  STR text(value);
  for (char& c : text)
    if (c == '\r' || c == '\n' || !c) c = ' ';
  return text;
}

// A value as a part of an entry: whoever reads the entries back splits them at these characters.
STR inOneEntry(TBLOCK value) {
  STR text(value);
  std::ranges::replace_if(
      text, [](char c) { return c == ';' || c == ',' || c == '"'; }, ' ');
  return text;
}

// Calls write(name, values) for the rules that hold, until it returns false. Each is evaluated afresh.
template <class Write>
void forMatchedValues(const TQXMSG& message, const SectionName& name, Write write) {
  const TQKSECTION* section = message.dico->sectionByName(name);
  if (!section || section->kind != kwRules) return;
  message.rules.forget(section);
  TBLOCKVECT values;
  for (const TQKLINE& line : message.dico->lines(section)) {
    TBLOCK rule;
    values.empty();
    if (message.rules.holds(*section, line, rule, &values) && values.count() && !write(rule, values)) return;
  }
}

}  // namespace

void writeRegexFieldsInline(const TQXMSG& message, const SectionName& section, STR& text) {
  forMatchedValues(message, section, [&](TBLOCK name, const TBLOCKVECT& values) {
    text += "; ";
    text.add(name);
    char separator = '=';
    for (const TBLOCK value : values) {
      if (separator == ',' && value.empty()) continue;
      text += separator;
      TBLOCK::AppendBlockToStr(inOneEntry(value).block(), text);
      separator = ',';
    }
    return true;
  });
}

void writeRegexFields(const TQXMSG& message, const SectionName& section, KVData& writer) {
  forMatchedValues(message, section, [&](TBLOCK name, const TBLOCKVECT& values) {
    for (const TBLOCK value : values)
      if (!value.empty() && !writer.writeBlock(name, onOneLine(value).block())) return false;
    return true;
  });
}

void writeRegexFields(const TQXMSG& message, const SectionName& section, WBLOCK& out, uint32_t size) {
  if (out.len >= size) return;
  const auto add = [&](TBLOCK piece) {
    std::copy(piece.begin(), piece.end(), out.end());
    out.len += piece.len;
  };
  forMatchedValues(message, section, [&](TBLOCK name, const TBLOCKVECT& values) {
    for (const TBLOCK value : values) {
      if (value.empty()) continue;
      const uint64_t length = uint64_t{name.len} + equalBlock.len + value.len + crlfBlock.len;
      if (length >= size - out.len) return false;  // a NUL follows
      const STR text = onOneLine(value);
      for (const TBLOCK piece : {name, equalBlock, text.block(), crlfBlock}) add(piece);
    }
    return true;
  });
  *out.end() = 0;
}
