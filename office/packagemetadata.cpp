/*
 * Fills the metadata from two parts by means of tables. Each row joins the patterns of a start and
 * an end tag to a member of the metadata, and one loop finds the element and stores its text in
 * the way the member's type asks for. Members whose element isn't found keep the value they had.
 */
#include "office/packagemetadata.h"

#include <variant>

#include "core/ascii.h"
#include "core/numbers.h"
#include "core/purse.h"
#include "office/patterns.h"
#include "toolkit/xml.h"

namespace {

using M = ooxml_metadata_s;
using P = OfficePattern;

// The type of the member pointer picks the store() that converts the text. A property of a fourth
// type needs another alternative here and a store() to match, or std::visit won't compile.
struct Field {
  P startTag, endTag;
  std::variant<std::string M::*, int64_t M::*, bool M::*> member;
};

constexpr Field kCoreFields[] = {
    {P::authorStart, P::authorEnd, &M::author},
    {P::categoryStart, P::categoryEnd, &M::category},
    {P::commentsStart, P::commentsEnd, &M::comments},
    {P::contentStatusStart, P::contentStatusEnd, &M::contentStatus},
    {P::createdStart, P::createdEnd, &M::created},
    {P::identifierStart, P::identifierEnd, &M::identifier},
    {P::keywordsStart, P::keywordsEnd, &M::keywords},
    {P::languageStart, P::languageEnd, &M::language},
    {P::lastModifiedByStart, P::lastModifiedByEnd, &M::lastModifiedBy},
    {P::lastPrintedStart, P::lastPrintedEnd, &M::lastPrinted},
    {P::modifiedStart, P::modifiedEnd, &M::modified},
    {P::subjectStart, P::subjectEnd, &M::subject},
    {P::titleStart, P::titleEnd, &M::title},
    {P::versionStart, P::versionEnd, &M::version},
    {P::revisionStart, P::revisionEnd, &M::revision},
};

constexpr Field kExtendedFields[] = {
    {P::templateStart, P::templateEnd, &M::applicationTemplate},
    {P::applicationStart, P::applicationEnd, &M::application},
    {P::applicationVersionStart, P::applicationVersionEnd, &M::applicationVersion},
    {P::companyStart, P::companyEnd, &M::company},
    {P::managerStart, P::managerEnd, &M::manager},
    {P::totalTimeStart, P::totalTimeEnd, &M::totalTime},
    {P::pageCountStart, P::pageCountEnd, &M::pageCount},
    {P::wordCountStart, P::wordCountEnd, &M::wordCount},
    {P::characterCountStart, P::characterCountEnd, &M::characterCount},
    {P::characterWithSpacesCountStart, P::characterWithSpacesCountEnd, &M::characterWithSpacesCount},
    {P::lineCountStart, P::lineCountEnd, &M::lineCount},
    {P::paragraphCountStart, P::paragraphCountEnd, &M::paragraphCount},
    {P::docSecurityStart, P::docSecurityEnd, &M::docSecurity},
    {P::linksUpToDateStart, P::linksUpToDateEnd, &M::linksUpToDate},
    {P::hyperLinksChangedStart, P::hyperLinksChangedEnd, &M::hyperLinksChanged},
    {P::scaleCropStart, P::scaleCropEnd, &M::scaleCrop},
    {P::sharedDocStart, P::sharedDocEnd, &M::sharedDoc},
};

// Copies the text, which is only a view until here.
void store(std::string_view text, std::string& value) {
  value = text;
}
// Text that is no number gives 0, so -1 is left to mean that the element was absent.
void store(std::string_view text, int64_t& value) {
  value = toInt64(text);
}
// Any other text, "1" for example, leaves the value as it was.
void store(std::string_view text, bool& value) {
  if (equalsNoCase(text, "true")) value = true;
  if (equalsNoCase(text, "false")) value = false;
}

template <size_t N>
bool readFields(std::string_view part, const Field (&fields)[N], M& metadata) {
  bool sound = true;
  for (const Field& field : fields) {
    XmlElement element;
    // Starts at the beginning for each field, so the order of the elements in the part needn't be
    // that of the table. The price is a search of the part for each row.
    size_t cursor = 0;
    const XmlResult result = findElement(part, office_regexp_get(field.startTag),
                                         office_regexp_get(field.endTag), element, cursor);
    // Paid before store() copies the text, so that a huge value is accounted for first.
    Purse::pay(element.value.size());
    if (result == XmlResult::found)
      std::visit([&](auto member) { store(element.value, metadata.*member); }, field.member);
    // Only noted, without leaving the loop: one damaged element must not cost the fields after it.
    sound &= result != XmlResult::malformed;
  }
  return sound;
}

}  // namespace

bool readCoreProperties(std::string_view part, M& metadata) {
  return readFields(part, kCoreFields, metadata);
}
bool readExtendedProperties(std::string_view part, M& metadata) {
  return readFields(part, kExtendedFields, metadata);
}
