// Tell the outside what the dictionary asks for: each rule of a section that holds gives its name and the
// values that it matched.
#include "core/kvdata.h"
#include "dictionary/tqexpr.h"
#include "message/tqxmsg.h"

namespace {

// A value as the rest of a line: senders must not be able to add lines of their own.
STR onOneLine(TBLOCK value) {
  STR text(value);
  for (char& c : text)
    if (c == '\r' || c == '\n' || !c) c = ' ';
  return text;
}

// Calls write(name, values) for the rules that hold, until it returns false. Each is evaluated afresh.
template <class Write>
void forMatchedValues(TQXMSG& message, const SectionName& name, Write write) {
  const TQKSECTION* section = message.dico->sectionByName(name);
  if (!section || section->kind != kwRules) return;
  message.dico.clearUseCount(section);
  const TBLOCKVECT& values = message.regexFieldValues;
  for (const TQKLINE& line : message.dico->lines(section)) {
    TBLOCK rule;
    if (message.checkRule(*section, line, rule) && values.count() && !write(rule, values)) return;
  }
}

}  // namespace

void TQXMSG::writeRegexFieldsInline(const SectionName& section, STR& text) {
  forMatchedValues(*this, section, [&](TBLOCK name, const TBLOCKVECT& values) {
    text += "; ";
    text.add(name);
    char separator = '=';
    for (const TBLOCK value : values) {
      if (separator == ',' && value.empty()) continue;
      text += separator;
      TBLOCK::AppendBlockToStr(value, text);
      separator = ',';
    }
    return true;
  });
}

void TQXMSG::writeRegexFields(const SectionName& section, KVData& writer) {
  forMatchedValues(*this, section, [&](TBLOCK name, const TBLOCKVECT& values) {
    for (const TBLOCK value : values)
      if (!value.empty() && !writer.writeBlock(name, onOneLine(value).block())) return false;
    return true;
  });
}

void TQXMSG::writeRegexFields(const SectionName& section, TBLOCK& out, uint32_t size) {
  if (out.len >= size) return;
  uint8_t* const buffer = writable(out.ptr);
  const auto add = [&](TBLOCK piece) {
    std::copy(piece.begin(), piece.end(), buffer + out.len);
    out.len += piece.len;
  };
  forMatchedValues(*this, section, [&](TBLOCK name, const TBLOCKVECT& values) {
    for (const TBLOCK value : values) {
      if (value.empty()) continue;
      const uint64_t length = uint64_t{name.len} + equalBlock.len + value.len + crlfBlock.len;
      if (length >= size - out.len) return false;  // a NUL follows
      const STR text = onOneLine(value);
      for (const TBLOCK piece : {name, equalBlock, text.block(), crlfBlock}) add(piece);
    }
    return true;
  });
  buffer[out.len] = 0;
}
