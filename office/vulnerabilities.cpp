/*
 * Searches the streams of a parsed document for DDE fields and its embedded files for deep links,
 * and adds one finding for each stream or file that matches. Both searches add through one helper,
 * which sets the document's flag as well. Directory and embedded files must be filled before.
 */
#include "office/vulnerabilities.h"

#include "core/purse.h"
#include "office/compound.h"
#include "office/patterns.h"
#include "toolkit/xml.h"

namespace {

bool hasDdeField(std::string_view data) {
  constexpr char kFieldBegin = 0x13;
  // The expression sees the text from the first field mark on, so a stream without a mark never
  // costs a search by expression.
  const size_t first = data.find(kFieldBegin);
  return first != data.npos && office_regexp_get(OfficePattern::dde).find(data.substr(first));
}

// Files of this kind are told by their name, if they have one.
bool hasDeepLink(const compound_embedded_file_s& file, XmlElement& link) {
  if (!file.name.empty() && file.name.find("SettingContent-ms") == std::string::npos) return false;
  size_t cursor = 0;
  return findElement(file.data, office_regexp_get(OfficePattern::deepLinkStart),
                     office_regexp_get(OfficePattern::deepLinkEnd), link, cursor) == XmlResult::found;
}

}  // namespace

void findVulnerabilities(compound_document_s& document) {
  const auto add = [&document](const char* name, const char* description) -> compound_vuln_s& {
    document.flags.set(CompoundFlag::vulnerabilitiesFound);
    compound_vuln_s& added = document.vulnerabilities.emplace_back();
    added.name = name;
    added.description = description;
    return added;
  };
  const auto& entries = document.directory.entries;
  for (uint32_t i = 0; i < entries.size(); ++i) {
    if (!entries[i].isStream() || !entries[i].hasData() || !hasDdeField(*entries[i].stream)) continue;
    compound_vuln_s& field = add("DDE", "Dynamic Data Exchange");
    field.entryIndex = i;
    // Points into the directory, so the entries must stay where they are as long as the finding is
    // used.
    field.entry = &entries[i];
  }
  for (const compound_embedded_file_s& file : document.embeddedFiles) {
    XmlElement link;
    if (!hasDeepLink(file, link)) continue;
    compound_vuln_s& found = add("DeepLink", "Deep Link SettingContent-ms");
    found.fileName = file.name;
    Purse::pay(link.value.size());
    found.code = link.value;
  }
}
