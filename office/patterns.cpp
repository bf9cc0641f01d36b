/*
 * Builds the table of regular expressions that the Office readers look up by OfficePattern. Two
 * are written out, and the others are made from the XML names in kXmlNames. makeTable collects
 * them all as texts, turns these into rows and builds the table, which office_patterns hands out.
 * The position of a row is its identity, so the order here and in OfficePattern must change
 * together.
 */
#include "office/patterns.h"

#include <string>
#include <vector>

#include "core/lasting.h"
#include "toolkit/xml.h"

namespace {

// Of an element there are two patterns, of an attribute one, in the order of OfficePattern.
struct XmlName {
  std::string_view label;
  std::string_view name;
  bool attribute = false;
};

// An element takes two places and an attribute one. After the two written patterns at 0 and 1,
// "xml deeplink" has 2 and 3, "xml dde attr link service" has 8 and "xml author" starts at 10. An
// entry put in between shifts all that follow.
constexpr XmlName kXmlNames[] = {
    {"xml deeplink", "DeepLink"},
    {"xml dde auto", "w:instrText"},
    {"xml dde link", "ddeLink"},
    {"xml dde attr link service", "ddeService", true},
    {"xml dde attr link topic", "ddeTopic", true},
    {"xml author", "dc:creator"},
    {"xml comments", "dc:description"},
    {"xml content status", "cp:contentStatus"},
    {"xml created", "dcterms:created"},
    {"xml category", "cp:category"},
    {"xml identifier", "dc:identifier"},
    {"xml keywords", "cp:keywords"},
    {"xml language", "dc:language"},
    {"xml last_modified_by", "cp:lastModifiedBy"},
    {"xml last_printed", "cp:lastPrinted"},
    {"xml modified", "dcterms:modified"},
    {"xml subject", "dc:subject"},
    {"xml title", "dc:title"},
    {"xml version", "cp:version"},
    {"xml revision", "cp:revision"},
    {"xml template", "Template"},
    {"xml application", "Application"},
    {"xml application version", "AppVersion"},
    {"xml company", "Company"},
    {"xml manager", "Manager"},
    {"xml total time", "TotalTime"},
    {"xml page count", "Pages"},
    {"xml word count", "Words"},
    {"xml character count", "Characters"},
    {"xml character with spaces count", "CharactersWithSpaces"},
    {"xml line count", "Lines"},
    {"xml paragraph count", "Paragraphs"},
    {"xml doc security", "DocSecurity"},
    {"xml links up to date", "LinksUpToDate"},
    {"xml hyper links changed", "HyperLinksChanged"},
    {"xml scale crop", "ScaleCrop"},
    {"xml shared doc", "SharedDoc"},
};

std::unique_ptr<const PatternTable> makeTable() {
  // Owns the strings put together below, which must last until the table is built from the rows.
  struct Text {
    std::string label, pattern;
    operator PatternTable::Row() const { return {label, pattern}; }
  };
  std::vector<Text> texts = {
      // A field's code behind the byte that begins it, in bytes or in UTF-16.
      {"dde", R"(\x13(\x00|\s)*D(\x00)?D(\x00)?E(\x00)?(A(\x00)?U(\x00)?T(\x00)?O)?)"},
      {"encrypted ooxml", R"(<encryption\s*xmlns.*>.*</encryption>)"},
  };
  for (const XmlName& xml : kXmlNames) {
    const std::string label(xml.label);
    if (xml.attribute) {
      texts.push_back({label, xmlAttribute(xml.name)});
    } else {
      texts.push_back({label + " start", xmlStartTag(xml.name)});
      texts.push_back({label + " end", xmlEndTag(xml.name)});
    }
  }
  // Each Text becomes a Row through its conversion operator, in the same order.
  const std::vector<PatternTable::Row> rows(texts.begin(), texts.end());
  return std::make_unique<const PatternTable>(rows);
}

}  // namespace

const PatternTable& office_patterns() {
  return lasting([] { return makeTable(); });
}
