#include "content/htmltags.h"

#include <array>

namespace {

constexpr uint32_t closed = tiClosed, space = tiSpace, lineBreak = tiLineBreak, newLine = tiNewLine;

}  // namespace

constexpr TAGINFO TagInfos[kTagCount] = {
    {"FONT", closed, "FT"},
    {"BR", newLine, "BR"},
    {"P", closed | lineBreak, "P"},
    {"TD", closed | space, "TD"},
    {"DIV", closed | lineBreak, "DV"},
    {"SPAN", closed, "SP"},
    {"B", closed, "B"},
    {"A", closed, "A"},
    {"TR", closed | lineBreak, "TR"},
    {"IMG", space, "IM"},
    {"I", closed, "I"},
    {"TABLE", closed | lineBreak, "TA"},
    {"O:*", closed, "XO"},
    {"STRONG", closed, "SG"},
    {"BODY", closed, "BO"},
    {"HTML", closed, "HT"},
    {"HEAD", closed, "HD"},
    {"META", 0, "MT"},
    {"LI", closed | newLine, "LI"},
    {"TBODY", closed, "TB"},
    {"CENTER", closed | lineBreak, "CE"},
    {"TITLE", closed, "TI"},
    {"BLOCKQUOTE", closed | lineBreak, "BQ"},
    {"SMALL", closed, "SM"},
    {"INPUT", space, "IN"},
    {"U", closed, "U"},
    {"STYLE", closed, "ST"},
    {"OPTION", closed, "OP"},
    {"HR", newLine, "HR"},
    {"H4", closed | newLine, "H4"},
    {"UL", closed | lineBreak, "UL"},
    {"EM", closed, "EM"},
    {"LINK", 0, "LK"},
    {"SUP", closed, "SU"},
    {"MARQUEE", closed | space, "MQ"},
    {"AREA", 0, "AR"},
    {"TT", closed | space, "TT"},
    {"BIG", closed, "BG"},
    {"FORM", closed | space, "FO"},
    {"PARAM", space, "PA"},
    {"PRE", closed, "PR"},
    {"DD", closed | space, "DD"},
    {"H2", closed | newLine, "H2"},
    {"DT", closed | lineBreak, "DT"},
    {"H1", closed | newLine, "H1"},
    {"SCRIPT", closed | lineBreak, "SC"},
    {"H3", closed | newLine, "H3"},
    {"TH", closed | lineBreak, "TH"},
    {"MAP", closed, "MA"},
    {"SELECT", closed | space, "SE"},
    {"BASE", 0, "BA"},
    {"COL", closed, "CL"},
    {"OL", closed | lineBreak, "OL"},
    {"EMBED", closed | space, "EB"},
    {"OBJECT", closed | space, "OB"},
    {"BGSOUND", closed, "BS"},
    {"X-*", closed, "X"},
    {"DL", closed | lineBreak, "DL"},
    {"S", closed, "S"},
    {"H5", closed | lineBreak, "H5"},
    {"LABEL", closed | space, "LB"},
    {"STRIKE", closed, "SK"},
    {"NOBR", closed, "NB"},
    {"IFRAME", closed | space, "IF"},
    {"NOEMBED", closed, "NE"},
    {"TEXTAREA", closed | space, "XA"},
    {"NOSCRIPT", closed, "NS"},
    {"H6", closed | newLine, "H6"},
    {"COMMENT", closed, "CM"},
    {"BASEFONT", 0, "BF"},
    {"ADDRESS", closed, "AD"},
    {"CAPTION", closed, "CA"},
    {"CODE", closed, "CD"},
    {"BLINK", closed, "BL"},
    {"LAYER", closed, "LA"},
    {"MENU", closed, "ME"},
    {"DIR", closed, "DI"},
    {"XML", closed, "XL"},
    {"PLAINTEXT", closed | lineBreak, "PT"},
    {"FRAMESET", closed | lineBreak, "FS"},
    {"SERVER", closed, "SV"},
    {"ILAYER", closed, "IL"},
    {"ISINDEX", lineBreak, "II"},
    {"NOFRAMES", closed, "NF"},
    {"NOLAYER", closed, "NL"},
    {"APPLET", closed, "AP"},
    {"FRAME", 0, "FR"},
    {"COLOR", closed, "CO"},
    {"CITE", closed, "CI"},
    {"XMP", closed, "XM"},
    {"KBD", closed, "KB"},
    {"SUB", closed, "SB"},
    {"VAR", closed, "VA"},
    {"WBR", 0, "WB"},
    {"CF*", closed, "CF"},
    {"THEAD", closed, "TE"},
    {"TFOOT", closed, "TF"},
    {"ID", closed, "ID"},
    {"EMAIL", closed, "EL"},
    {"ABBR", closed, "AB"},
    {"ACRONYM", closed, "AC"},
    {"BDO", closed, "BD"},
    {"BUTTON", closed | space, "BU"},
    {"COLGROUP", closed, "CG"},
    {"DEL", closed, "DE"},
    {"DFN", closed, "DF"},
    {"FIELDSET", closed, "FD"},
    {"INS", closed, "IS"},
    {"LEGEND", closed, "LE"},
    {"OPTGROUP", closed, "OG"},
    {"Q", closed, "Q"},
    {"SAMP", closed, "SA"},
    {"SPACER", 0, "SR"},
    {"LISTING", closed, "LG"},
    {"KEYGEN", 0, "KG"},
    {"MULTICOL", closed, "MC"},
    {"TEXT", 0, "TX"},
    {"IMAGE", space, "IM"},
    {"", 0, "NO"},
};

namespace {

// Tags by a hash of their names that hardly two of them share.
constexpr uint32_t kSlots = 512;

template <class Text>
constexpr uint32_t slotOf(const Text& name, uint32_t length) {
  const auto letter = [&](uint32_t i) -> uint32_t {
    return TBLOCK::LowerConvTable[static_cast<uint8_t>(name[i])];
  };
  return (letter(0) * 3 + letter(length / 2) * 24 + letter(length - 1) * 48 + length) % kSlots;
}

constexpr std::array<uint8_t, kSlots> tagsBySlot = [] {
  std::array<uint8_t, kSlots> tags;
  tags.fill(htUnknown);
  for (uint8_t tag = 0; tag < htUnknown; ++tag) {
    const std::string_view name = TagInfos[tag].name;
    uint32_t slot = slotOf(name, static_cast<uint32_t>(name.size()));
    while (tags[slot] != htUnknown) slot = (slot + 1) % kSlots;
    tags[slot] = tag;
  }
  return tags;
}();

}  // namespace

THTMLTAG FindHtmlTag(TBLOCK name) {
  if (name.empty()) return htUnknown;
  for (uint32_t slot = slotOf(name, name.len);; slot = (slot + 1) % kSlots) {
    const THTMLTAG tag = tagsBySlot[slot];
    if (tag == htUnknown || TBLOCK::EqualFolded(name, toBlock(TagInfos[tag].name), tagNameFold)) return tag;
  }
}
