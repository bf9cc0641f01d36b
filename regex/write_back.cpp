/*
 * Writes an error message and, behind it, a regex tree turned back into pattern text, into a
 * buffer of fixed size. Every piece goes through Writer::text, which adds it whole or answers
 * false, and the && chains stop at the first that fails, so what was written before stays. Nesting
 * is done by recursion: element puts parentheses and count around kind, which leads through
 * children back to element.
 */
#include "regex/write_back.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <string_view>

#include "regex/element.h"

namespace {

// Appends whole pieces to a buffer; every function answers false as soon as one doesn't fit.
class Writer {
 public:
  // `finished`: the tree has been optimised. Before that elements show neither parentheses nor counts.
  Writer(char* buf, uint32_t size, bool finished) : buf_(buf), size_(size), finished_(finished) {}

  bool text(std::string_view piece) {
    if (piece.size() > room()) return false;
    std::memcpy(buf_ + length_, piece.data(), piece.size());
    length_ += static_cast<uint32_t>(piece.size());
    return true;
  }
  // Cut when it doesn't fit.
  bool message(std::string_view piece) {
    const bool fits = piece.size() <= room();
    // The first room() bytes fit for sure; fits still tells whether some were lost.
    return text(piece.substr(0, room())) && fits;
  }
  bool element(const zb_regex_element& element);
  uint32_t length() const { return length_; }

 private:
  // Can't wrap: text checks the room before it adds to length_, so length_ stays within size_.
  uint32_t room() const { return size_ - length_; }
  bool kind(const zb_regex_element& element);
  bool children(const zb_regex_element& element);
  bool bracket(const zb_regex_element& element);
  bool byte(uint8_t b);
  bool code_point(uint32_t c);
  bool count(const zb_regex_element& element);

  char* const buf_;
  const uint32_t size_;
  const bool finished_;
  uint32_t length_ = 0;
};

bool Writer::element(const zb_regex_element& element) {
  const bool captures = finished_ && element.group > 0;
  if (captures && !text("(")) return false;
  if (!kind(element)) return false;
  if (captures && !text(")")) return false;
  return !finished_ || !element.repeats() || count(element);
}

bool Writer::kind(const zb_regex_element& element) {
  switch (element.kind) {
    case zb_reg_type::subexp:
    case zb_reg_type::alt:
      return children(element);
    case zb_reg_type::start_line:
      return text("^");
    case zb_reg_type::end_line:
      return text("$");
    case zb_reg_type::any_character:
      return text(".");
    case zb_reg_type::digit:
      return text("\\") && text(element.positive ? "d" : "D");
    case zb_reg_type::space:
      return text("\\") && text(element.positive ? "s" : "S");
    case zb_reg_type::word:
      return text("\\") && text(element.positive ? "w" : "W");
    case zb_reg_type::backref: {
      char digits[12] = "\\";
      char* end = digits + 1;
      // Group 0 leaves a lone backslash.
      if (element.ref_group) end = std::to_chars(end, std::end(digits), element.ref_group).ptr;
      return text({digits, static_cast<size_t>(end - digits)});
    }
    case zb_reg_type::character_ascii:
    case zb_reg_type::characters_ascii:
      return std::all_of(element.bytes.begin(), element.bytes.end(),
                         [this](char b) { return byte(static_cast<uint8_t>(b)); });
    case zb_reg_type::character_utf8:
    case zb_reg_type::characters_utf8:
      return std::all_of(element.points.begin(), element.points.end(),
                         [this](uint32_t c) { return code_point(c); });
    case zb_reg_type::other_character_ascii:
      return text("[^") && byte(static_cast<uint8_t>(element.bytes[0])) && text("]");
    default:
      return bracket(element);
  }
}

// A sequence or an alternation, with the case switches that bring back every child's mode.
bool Writer::children(const zb_regex_element& element) {
  // The mode in force so far. An element of group 0 starts case-sensitive whatever its own flag,
  // so a switch is written if its first child ignores case. Children a, b and c of which only b
  // ignores case give a(?i)b(?-i)c.
  bool case_sensitive = element.case_sensitive || element.group == 0;
  bool first = true;
  for (const ElementPtr& child : element.children) {
    if (element.kind == zb_reg_type::alt && !first && !text("|")) return false;
    first = false;
    if (child->case_sensitive != case_sensitive) {
      case_sensitive = child->case_sensitive;
      if (!text(case_sensitive ? "(?-i)" : "(?i)")) return false;
    }
    if (!this->element(*child)) return false;
  }
  return true;
}

bool Writer::bracket(const zb_regex_element& element) {
  const bool points = element.kind == zb_reg_type::interval_utf8;
  const auto member = [&](uint32_t c) { return points ? code_point(c) : byte(static_cast<uint8_t>(c)); };
  if (!text("[") || (!element.positive && !text("^"))) return false;
  for (const zb_regex_range& r : element.ranges) {
    // Bounds are escaped in the same way as single members: a range from a to c and the point x
    // give [a-cx].
    if (!member(r.lo) || !text("-") || !member(r.hi)) return false;
  }
  return std::all_of(element.points.begin(), element.points.end(), member) && text("]");
}

constexpr std::string_view control_letters = "abtnvfr";  // of the bytes 7 to 13

bool Writer::byte(uint8_t b) {
  // An escape needs two bytes; with room for one the byte is written bare.
  if (room() >= 2) {
    const char c = static_cast<char>(b);
    // Byte 9 takes the letter at 9 - 7 = 2, so it becomes \t.
    if (b >= 7 && b <= 13) return text("\\") && text(control_letters.substr(b - 7, 1));
    if (std::string_view("+.|()[]").find(c) != std::string_view::npos) return text("\\") && text({&c, 1});
  }
  const char c = static_cast<char>(b);
  return text({&c, 1});
}

bool Writer::code_point(uint32_t c) {
  if (c >= 7 && c <= 13) return byte(static_cast<uint8_t>(c));
  char bytes[6];
  if (c < 0x80) {
    bytes[0] = static_cast<char>(c);
    return text({bytes, 1});
  }
  // A sequence of n bytes holds 5n + 1 bits: 11 for 2, 16 for 3, up to 31 for 6. 0x20AC needs more
  // than 11 and fits in 16, so it takes 3 bytes.
  uint32_t length = 2;
  while (length < 6 && c >> (5 * length + 1)) ++length;
  // Fills from the back, six bits at a time, so that the top bits are left in c for the first
  // byte: 0x20AC gives AC, then 82, and leaves 2.
  for (uint32_t i = length; i-- > 1; c >>= 6) bytes[i] = static_cast<char>(0x80 | (c & 0x3F));
  // The shift leaves as many leading ones in the low byte as there are bytes, and the cast drops
  // what lies above: for 3, 0x1FE0 | 2 becomes E2.
  bytes[0] = static_cast<char>((0xFF00u >> length) | c);
  return text({bytes, length});
}

// 1000 is what * and + stand for, and so shows as no bound.
bool Writer::count(const zb_regex_element& element) {
  const bool open = element.max == unbounded || element.max == 1000;
  bool fits;
  if (element.min == 0 && element.max == 1) {
    fits = text("?");
  } else if (element.min <= 1 && open) {
    fits = text(element.min ? "+" : "*");
  } else {
    // A minimum of 0 stays unwritten: 0 to 3 gives {,3}, 2 or more gives {2,} and exactly 2 gives
    // {2}.
    const std::string least = element.min ? std::to_string(element.min) : "";
    const std::string most = open ? "" : std::to_string(element.max);
    fits = element.min == element.max ? text("{" + least + "}") : text("{" + least + ",") && text(most + "}");
  }
  return fits && (!element.lazy || text("?"));
}

// Each text ends in a colon and a space, since the pattern follows directly; a code without a case
// of its own gets the last one.
const char* message_of(zb_reg_errcode_t errcode) {
  switch (errcode) {
    case ZB_REG_OK:
      return "Succes : ";
    case ZB_REG_NOMATCH:
      return "No match found : ";
    case ZB_REG_MEMORY:
      return "Not enough memory : ";
    case ZB_REG_REPEAT:
      return "Illegal use of repeat operator : ";
    case ZB_REG_INTERVAL:
      return "Illegal use of interval operator : ";
    case ZB_REG_ESCAPE:
      return "Invalid escape character : ";
    case ZB_REG_BACKREF:
      return "Invalid back reference : ";
    case ZB_REG_MISSING_BRACE:
      return "Brace missing } : ";
    case ZB_REG_PAREN:
      return "Parenthesis missing ) : ";
    case ZB_REG_BRACKET:
      return "Bracket missing ] : ";
    case ZB_REG_BRACE:
      return "Invalid brace content { } : ";
    case ZB_REG_UNSPECIFIED:
      return "Not spetified error : ";
    case ZB_REG_CLOSING_PAREN:
      return "Invalid closing parenthesis ) : ";
    case ZB_REG_CHARACTER:
      return "Forbidden character : ";
    default:
      return "Unknown error code : ";
  }
}

}  // namespace

// re may be null or have no root; then the message stands alone. size is the room for the text:
// the closing zero comes behind it, at buf[size] when the text fills it. A cut answer gives
// ZB_REG_MEMORY but is still closed by its zero.
zb_reg_errcode_t write_message(zb_reg_errcode_t errcode, const zb_regex* re, char* buf, uint32_t size) {
  Writer writer(buf, size, re && re->compiled);
  const bool fits = writer.message(message_of(errcode)) && (!re || !re->root || writer.element(*re->root));
  buf[writer.length()] = 0;
  return fits ? ZB_REG_OK : ZB_REG_MEMORY;
}
