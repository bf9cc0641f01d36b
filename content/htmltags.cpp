/*
 * Finds the number of a tag by its name, and the flags that say how the tag affects layout. The
 * names of TagInfos are entered at compile time into a hash table with open addressing, which
 * FindHtmlTag searches with the same hash and the same steps. Names that it doesn't find have no
 * number of their own, but NewTagFlags may still know flags for them from a short list. All tables
 * are constant, so lookups share no changing state.
 */
#include "content/htmltags.h"

#include <array>

#include "core/compare.h"

namespace {

// Short names that keep a row of the table on one line. All sets built on `closed` bring tiClosed
// along, so a row with `format` or `table` needn't repeat it.
constexpr uint32_t closed = tiClosed, space = tiSpace, lineBreak = tiLineBreak, newLine = tiNewLine;
constexpr uint32_t empty = tiEmpty, format = closed | tiFormat, scope = closed | tiScope;
constexpr uint32_t table = closed | tiTable, unseen = closed | tiUnseen, doubtful = closed | tiDoubtful;

}  // namespace

// The place of a row is the number of its tag and has to agree with the ht constants in the
// header: row 12 is htPrefixed, and the last one, without a name, is htUnknown. A row put in
// between would shift all that follow. Pattern codes may repeat, as "IM" does for IMG and IMAGE.
constexpr TAGINFO TagInfos[kTagCount] = {
    {"FONT", format, "FT"},
    {"BR", empty | newLine, "BR"},
    {"P", closed | lineBreak, "P"},
    {"TD", table | tiScope | space, "TD"},
    {"DIV", closed | lineBreak, "DV"},
    {"SPAN", closed, "SP"},
    {"B", format, "B"},
    {"A", format, "A"},
    {"TR", table | lineBreak, "TR"},
    {"IMG", empty | space, "IM"},
    {"I", format, "I"},
    {"TABLE", table | tiScope | lineBreak, "TA"},
    {"O:*", closed, "XO"},
    {"STRONG", format, "SG"},
    {"BODY", closed, "BO"},
    {"HTML", closed, "HT"},
    {"HEAD", closed, "HD"},
    {"META", empty, "MT"},
    {"LI", closed | newLine, "LI"},
    {"TBODY", table, "TB"},
    {"CENTER", closed | lineBreak, "CE"},
    {"TITLE", closed, "TI"},
    {"BLOCKQUOTE", closed | lineBreak, "BQ"},
    {"SMALL", format, "SM"},
    {"INPUT", empty | space, "IN"},
    {"U", format, "U"},
    {"STYLE", closed, "ST"},
    {"OPTION", closed, "OP"},
    {"HR", empty | newLine, "HR"},
    {"H4", closed | newLine, "H4"},
    {"UL", closed | lineBreak, "UL"},
    {"EM", format, "EM"},
    {"LINK", empty, "LK"},
    {"SUP", closed, "SU"},
    {"MARQUEE", scope | space | tiDoubtful, "MQ"},
    {"AREA", empty, "AR"},
    {"TT", format, "TT"},
    {"BIG", format, "BG"},
    {"FORM", closed | space, "FO"},
    {"PARAM", empty, "PA"},
    {"PRE", closed | lineBreak, "PR"},
    {"DD", closed | space, "DD"},
    {"H2", closed | newLine, "H2"},
    {"DT", closed | lineBreak, "DT"},
    {"H1", closed | newLine, "H1"},
    {"SCRIPT", closed | lineBreak, "SC"},
    {"H3", closed | newLine, "H3"},
    {"TH", table | tiScope | lineBreak, "TH"},
    {"MAP", closed, "MA"},
    {"SELECT", closed | space, "SE"},
    {"BASE", empty, "BA"},
    {"COL", table | empty, "CL"},
    {"OL", closed | lineBreak, "OL"},
    {"EMBED", empty | space, "EB"},
    {"OBJECT", scope | space | tiDoubtful, "OB"},
    {"BGSOUND", empty, "BS"},
    {"X-*", closed, "X"},
    {"DL", closed | lineBreak, "DL"},
    {"S", format, "S"},
    {"H5", closed | lineBreak, "H5"},
    {"LABEL", closed, "LB"},
    {"STRIKE", format, "SK"},
    {"NOBR", format, "NB"},
    {"IFRAME", closed | space, "IF"},
    {"NOEMBED", closed, "NE"},
    {"TEXTAREA", doubtful | space, "XA"},
    {"NOSCRIPT", doubtful, "NS"},
    {"H6", closed | newLine, "H6"},
    {"COMMENT", closed, "CM"},
    {"BASEFONT", empty, "BF"},
    {"ADDRESS", closed | lineBreak, "AD"},
    {"CAPTION", table | tiScope | lineBreak, "CA"},
    {"CODE", format, "CD"},
    {"BLINK", closed, "BL"},
    {"LAYER", closed, "LA"},
    {"MENU", closed | lineBreak, "ME"},
    {"DIR", closed | lineBreak, "DI"},
    {"XML", closed, "XL"},
    {"PLAINTEXT", closed | lineBreak, "PT"},
    {"FRAMESET", empty, "FS"},
    {"SERVER", closed, "SV"},
    {"ILAYER", closed, "IL"},
    {"ISINDEX", closed, "II"},
    {"NOFRAMES", closed, "NF"},
    {"NOLAYER", closed, "NL"},
    {"APPLET", scope | tiDoubtful, "AP"},
    {"FRAME", empty, "FR"},
    {"COLOR", closed, "CO"},
    {"CITE", closed, "CI"},
    {"XMP", closed | lineBreak, "XM"},
    {"KBD", closed, "KB"},
    {"SUB", closed, "SB"},
    {"VAR", closed, "VA"},
    {"WBR", empty, "WB"},
    {"CF*", closed, "CF"},
    {"THEAD", table, "TE"},
    {"TFOOT", table, "TF"},
    {"ID", closed, "ID"},
    {"EMAIL", closed, "EL"},
    {"ABBR", closed, "AB"},
    {"ACRONYM", closed, "AC"},
    {"BDO", closed, "BD"},
    {"BUTTON", closed | space, "BU"},
    {"COLGROUP", table, "CG"},
    {"DEL", closed, "DE"},
    {"DFN", closed, "DF"},
    {"FIELDSET", closed | lineBreak, "FD"},
    {"INS", closed, "IS"},
    {"LEGEND", closed | lineBreak | tiPlain, "LE"},
    {"OPTGROUP", closed, "OG"},
    {"Q", closed, "Q"},
    {"SAMP", closed, "SA"},
    {"SPACER", 0, "SR"},
    {"LISTING", closed | lineBreak, "LG"},
    {"KEYGEN", empty, "KG"},
    {"MULTICOL", closed, "MC"},
    {"TEXT", 0, "TX"},
    {"IMAGE", empty | space, "IM"},
    {"", 0, "NO"},
};

namespace {

// Tags by a hash of their names that hardly two of them share.
constexpr uint32_t kTagSlots = 512;

// Mixes the first, middle and last letter with the length: for "TABLE" these are T, B and E,
// weighted by 3, 24 and 48, plus 5. The name must not be empty, since length - 1 would wrap. As a
// template it serves both the table's names and those looked up, which have to get the same slot.
template <class Text>
constexpr uint32_t slotOf(const Text& name, uint32_t length) {
  // Without the cast, bytes above 127 would be negative indexes where char is signed.
  const auto letter = [&](uint32_t i) -> uint32_t { return syntax::fold[static_cast<uint8_t>(name[i])]; };
  return (letter(0) * 3 + letter(length / 2) * 24 + letter(length - 1) * 48 + length) % kTagSlots;
}

// htUnknown marks a free slot. The 118 names leave most of the 512 slots free, and a search relies
// on meeting a free one to end.
constexpr std::array<uint8_t, kTagSlots> tagsBySlot = [] {
  std::array<uint8_t, kTagSlots> tags;
  tags.fill(htUnknown);
  // The row of htUnknown stays out: its name is empty, which slotOf can't take, and its number
  // means a free slot.
  for (uint8_t tag = 0; tag < htUnknown; ++tag) {
    const std::string_view name = TagInfos[tag].name;
    // When the slot is taken, the tag moves on to the next free one, from 511 to 0. FindHtmlTag
    // must walk the same way to meet it.
    uint32_t slot = slotOf(name, static_cast<uint32_t>(name.size()));
    while (tags[slot] != htUnknown) slot = (slot + 1) % kTagSlots;
    tags[slot] = tag;
  }
  return tags;
}();

// Names that share their flags. A group has room for 14 of them.
struct NewTags {
  uint32_t flags;
  std::string_view names[14];
};
constexpr NewTags kNewTags[] = {
    {closed | lineBreak,
     {"ARTICLE", "ASIDE", "FIGCAPTION", "FIGURE", "FOOTER", "HEADER", "HGROUP", "MAIN", "NAV", "SEARCH",
      "SECTION"}},
    {closed | lineBreak | tiShut, {"DETAILS"}},
    {closed | lineBreak | tiHeading, {"SUMMARY"}},
    {closed | lineBreak | tiPlain | tiShut, {"DIALOG"}},
    {unseen | tiScope, {"TEMPLATE"}},
    {unseen, {"DATALIST", "RP", "AUDIO", "VIDEO", "CANVAS", "METER", "PROGRESS"}},
    {empty, {"SOURCE", "TRACK"}},
};

}  // namespace

// The loop ends at the tag or at the first free slot, whose htUnknown is then the answer. That
// test stands before the comparison, so the empty name of htUnknown is never compared. An empty
// name returns early, as it has no letters to hash.
THTMLTAG FindHtmlTag(TBLOCK name) {
  if (name.empty()) return htUnknown;
  for (uint32_t slot = slotOf(name, name.len);; slot = (slot + 1) % kTagSlots) {
    const THTMLTAG tag = tagsBySlot[slot];
    if (tag == htUnknown || syntax::equal(name, toBlock(TagInfos[tag].name))) return tag;
  }
}

// Doesn't look into TagInfos, so "TABLE" gives 0 here, too; FindHtmlTag has to be asked first.
// Each group has some flag set, so 0 can only mean an unknown name.
uint32_t NewTagFlags(TBLOCK name) {
  for (const NewTags& tags : kNewTags)
    for (const std::string_view known : tags.names)
      if (syntax::isSame(name, known)) return tags.flags;
  return 0;
}
