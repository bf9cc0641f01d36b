// The shape of a body, for rules: its tags, their sequence as short codes, and settings that few mails have.
#include <algorithm>
#include <unordered_set>

#include "content/htmlcontext.h"
#include "content/htmlstyle.h"
#include "content/namelist.h"
#include "content/tagparams.h"
#include "content/url.h"
#include "core/compare.h"
#include "core/runs.h"
#include "core/secrethash.h"

namespace {

// Attributes that many mails have, or whose values differ from mail to mail.
constexpr std::string_view kCommonParams[] = {"href",   "src",     "class",   "id",     "title", "alt",
                                              "name",   "content", "width",   "height", "value", "lowsrc",
                                              "action", "coords",  "tableid", "text",   "cite",  "usemap"};
constexpr std::string_view kCommonProps[] = {"width", "height"};

// Attributes that leave a mark in the tag pattern, by the start of their names.
constexpr struct {
  std::string_view prefix;
  const char* mark;
  // Whether "=" and the value follow the mark. The background entry has false, but appendMarks
  // writes the kind of its value.
  bool withValue;
} kMarkedTags[] = {{"background", ",bac", false}, {"onload", ",onl", false}, {"size", ",siz", true},
                   {"color", ",col", true},       {"bgcolor", ",bgc", true}, {"text", ",tex", true}};

constexpr struct {
  const char* name;
  char code;
} kAlignments[] = {{"left", 'l'},   {"right", 'r'},    {"top", 't'},   {"bottom", 'b'},
                   {"middle", 'm'}, {"baseline", 's'}, {"center", 'c'}};

void appendLower(STR& out, std::string_view name) {
  for (const char c : name) out += static_cast<char>(TBLOCK::AsciiLowerTable[static_cast<uint8_t>(c)]);
}

bool isCid(TBLOCK value) {
  return syntax::beginsWith(value, "cid");
}

// Numbers and signs alone don't count as text, so "1<b>2</b>" leaves only the codes of the tags.
bool hasLetters(const THITEM& item) {
  return item.kind == hikText && item.text.any(bitLetter);
}

void appendAlignment(STR& out, TBLOCK value) {
  // cutBefore takes the leading word off value, so that what follows it can still be tested:
  // "top=" gives the word "top" and leaves "=".
  const TBLOCK word = cutBefore(value, [](uint8_t c) { return !(BitChars[c] & bitAlpha); });
  const auto known =
      std::ranges::find_if(kAlignments, [&](const auto& a) { return syntax::isSame(word, a.name); });
  out += ",al=";
  // '_' stands for an empty value and '#' for one that doesn't begin with a known word, such as
  // "absmiddle".
  out += word.empty() && value.empty() ? '_' : known != std::end(kAlignments) ? known->code : '#';
  if (value.equals(equalBlock)) out += '!';
}

void appendFloats(STR& out, TBLOCK value) {
  // Only a value that holds the word at all is unquoted and split into its properties.
  if (!syntax::contains(value, "float")) return;
  TBLOCK::BlockUnquote(value);
  TBLOCK name, setting;
  for (StyleCursor style(value); !style.empty();) {
    GetNextStyleProp(style, name, setting);
    if (syntax::isSame(name, "float") && syntax::isSame(setting, "right")) out += ",right";
  }
}

// The marks that a tag's attributes leave behind its code.
void appendMarks(STR& out, const THITEM& tag) {
  for (const TagParam& param : tag.params) {
    const TBLOCK name = param.name, value = param.value;
    if (syntax::isSame(name, "src")) {
      out += isCid(value) ? ",cid" : ",src";
    } else if (syntax::isSame(name, "align")) {
      appendAlignment(out, value);
    } else if (syntax::isSame(name, "style")) {
      appendFloats(out, value);
    } else {
      // The first entry that begins the name wins, so longer names count too: "sizes" leaves
      // ",siz" and its value.
      const auto mark = std::ranges::find_if(
          kMarkedTags, [&](const auto& m) { return syntax::beginsWith(name, m.prefix); });
      if (mark == std::end(kMarkedTags)) continue;
      out += mark->mark;
      if (mark == kMarkedTags) {
        if (isCid(value))
          out += "=cid";
        else if (IsAbsoluteUrl(value))
          out += "=url";
      } else if (mark->withValue && !value.empty()) {
        out += '=';
        TBLOCK::AppendBlockToStr(value, out);
      }
    }
  }
}

// True only for an attribute with a value: a bare "colspan" doesn't count.
bool hasParam(const THITEM& tag, std::string_view name) {
  TBLOCK value;
  return GetTagParamValue(tag, name, value);
}

// Writes the codes of items one by one.
class PatternWriter {
 public:
  // The writer refers to the strings of the caller, so these must outlive it. Text that already
  // stands in them counts towards the limits.
  explicit PatternWriter(HtmlPatterns& out) : tags_{out.tags, 4096}, tables_{out.tables, 2048} {}
  void add(const THITEM& item) {
    // An item that finds no room in the tag pattern is kept out of the table shape too. A later
    // one with a shorter code may still fit.
    if (addToTags(item)) addToTables(item);
  }

 private:
  struct Pattern {
    STR& text;
    uint32_t limit;  // of its length
    THTMLTAG lastTag = htUnknown;

    // Notes the last tag; text after text leaves no code.
    const char* textCode(const THITEM& item) {
      // Text without letters leaves lastTag as it is, so it doesn't split a run of text.
      if (lastTag == htText || !hasLetters(item)) return "";
      lastTag = htText;
      return "TX";
    }
  };

  bool addToTags(const THITEM& item);  // false when there is no room
  void addToTables(const THITEM& item);

  // Each has a last tag of its own: "Hello <b>world</b>" gives TX/B/TX/b in the tags but a single
  // TX in the tables, where B has no code.
  Pattern tags_, tables_;
  // Scratch space for the code of the current item. Both steps use it, so each clears it first.
  STR segment_;
};

bool PatternWriter::addToTags(const THITEM& item) {
  const std::string_view code = TagInfos[item.tag].pattern;
  const uint32_t room = tags_.limit - static_cast<uint32_t>(tags_.text.size());
  STR& segment = segment_;
  segment.clear();
  switch (item.kind) {
    case hikText:
      segment = tags_.textCode(item);
      break;
    case hikOpen:
      tags_.lastTag = item.tag;
      segment = code;
      // A code that alone fills the room is refused below, so its attributes needn't be read.
      if (segment.size() < room) appendMarks(segment, item);
      break;
    case hikClose:
      // Text behind a closing tag gets a code again, even when text stood right before that tag.
      tags_.lastTag = htUnknown;
      appendLower(segment, code);
      break;
    // Comments, titles, styles and scripts leave lastTag alone, so text on both sides of a comment
    // gives one TX.
    case hikComment:
      segment = "CM";
      break;
    case hikTitle:
      segment = "TI";
      break;
    case hikStyle:
      segment = "ST";
      break;
    case hikScript: {
      TBLOCK type;
      GetTagParamValue(item, "type", type);
      segment = syntax::isSame(type, "application/ld+json") ? "SC,markup" : "SC";
      break;
    }
  }
  // An item without a code is no lack of room, so it still goes on to the tables.
  if (segment.empty()) return true;
  // The slash needs one byte of the room, so a segment of exactly that length is too long. With
  // 4095 bytes written the room is 1, too little for even one letter.
  if (segment.size() >= room) return false;
  tags_.text.append("/").append(segment);
  return true;
}

// Only text, line breaks, images and the tags of tables have codes here. Other items leave lastTag
// unchanged, so text around them counts as one run.
void PatternWriter::addToTables(const THITEM& item) {
  const std::string_view code = TagInfos[item.tag].pattern;
  STR& segment = segment_;
  segment.clear();
  const bool isTable = item.tag == htTd || item.tag == htTr || item.tag == htTable;
  const bool isImage = item.tag == htImg || item.tag == htImage;
  if (item.kind == hikText) {
    segment = tables_.textCode(item);
  } else if (item.kind == hikOpen && (isTable || isImage || item.tag == htBr)) {
    tables_.lastTag = item.tag;
    segment = code;
    if (hasParam(item, "colspan")) segment += ",col";
    if (hasParam(item, "rowspan")) segment += ",row";
  } else if (item.kind == hikClose && isTable) {
    tables_.lastTag = item.tag;
    appendLower(segment, code);
  }
  STR& shape = tables_.text;
  // The middle term is the slash, which is needed from the second code on. An item that doesn't
  // fit is skipped, and shorter ones may follow.
  if (segment.empty() || shape.size() + !shape.empty() + segment.size() > tables_.limit) return;
  if (!shape.empty()) shape += '/';
  shape += segment;
}

// This appends to prefix itself, so a caller that goes on using it must cut it back first.
void addTagParam(STR& prefix, TBLOCK name, TBLOCK value, STRVECT& out) {
  prefix += '.';
  TBLOCK::AppendBlockToStr(name, prefix);
  prefix += '=';
  TBLOCK::AppendBlockToStr(value, prefix);
  out.addUnique(prefix.block());
}

void addTagParams(const THITEM& tag, STRVECT& out) {
  if (tag.tag == htUnknown || tag.tag == htPrefixed || tag.tag == htExtension || tag.tag == htCf) return;
  const auto begins = [](TBLOCK b, std::string_view prefix) { return syntax::beginsWith(b, prefix); };
  const auto holds = [](TBLOCK b, const char* part) { return syntax::contains(b, part); };
  STR setting;
  for (const auto& [name, value] : tag.params) {
    // "color=a/b" is dropped for its slash, and event handlers such as onclick for the "on" that
    // begins their names.
    if (!name.all(bitAlpha) || begins(name, "on") || begins(name, "xmlns") || isListed(name, kCommonParams) ||
        value.empty() || std::ranges::any_of(value, isSlash) || begins(value, "mailto:") ||
        begins(value, "cid:"))
      continue;
    setting.clear();
    // The tag is written in small letters but the attribute as it stands, so "font.face=Arial" and
    // "font.FACE=Arial" are two settings.
    appendLower(setting, TagInfos[tag.tag].name);
    if (!syntax::isSame(name, "style")) {
      addTagParam(setting, name, value, out);
      continue;
    }
    setting += ".style";
    // The length to cut back to behind each property. Without that the next one would be appended
    // to the last.
    const size_t prefix = setting.size();
    StyleCursor style(value);
    TBLOCK prop, propValue;
    // The end is tested at the bottom, since the style is already empty once its last property has
    // been read. Empty names, as between ";;", are skipped.
    for (GetFirstStyleProp(style, prop, propValue);; GetNextStyleProp(style, prop, propValue)) {
      if (!prop.empty() && !isListed(prop, kCommonProps) && !propValue.empty() && !holds(prop, "mso-") &&
          !holds(propValue, "image") && !holds(propValue, "mailto:") && !holds(propValue, "cid:")) {
        addTagParam(setting, prop, propValue, out);
        setting.resize(prefix);
      }
      if (style.empty()) break;
    }
  }
}

}  // namespace

void THTMLCONTEXT::writePatterns(HtmlPatterns& out) const {
  PatternWriter writer(out);
  for (const THITEM& item : items)
    if (!(item.flags & hifHidden)) writer.add(item);
}

void THTMLCONTEXT::listTagParams(STRVECT& out) const {
  // The set holds views of the items' own texts, which stay unchanged here. Tags that differ in a
  // single byte are both read, and addUnique then drops the settings they share.
  std::unordered_set<std::string_view, SecretHash> read;  // most tags stand in a body many times
  for (const THITEM& item : items)
    if (item.kind == hikOpen && read.insert(item.text.view()).second) addTagParams(item, out);
}
