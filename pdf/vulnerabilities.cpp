/*
 * Runs a fixed table of checks over a parsed document and records a finding for each match. The
 * entries left by the settings are picked once; then the dictionary and the stream data of each
 * object are checked, and after them the scripts. An entry's kind decides which bytes its check
 * receives, and its pattern matters just to the checks that search with a regular expression.
 * Findings keep a pointer to the object, so the objects have to stay where they are.
 */
#include <algorithm>

#include "core/numbers.h"
#include "pdf/cursor.h"
#include "pdf/find.h"
#include "pdf/findings.h"
#include "pdf/values.h"

namespace {

enum class Kind { dictionary, stream, javascript };  // what is looked through

// What a check needs beyond the bytes, to extract values through the document. It holds references
// and is made anew for one call.
struct Place {
  pdf_document_s& document;
  const pdf_object_s& object;
};

struct pdf_cve_entry_s {
  const char* identifier;
  const char* description;
  Kind kind;
  bool (*check)(Place place, std::string_view data, PdfPattern pattern);
  PdfPattern pattern = {};
};

bool vuln_check_regexp(Place, std::string_view data, PdfPattern pattern) {
  return pdf_regexp_get(pattern).find(data).has_value();
}

// A link that leads into the system's folder: "%", any number of "../" and "windows/" in its line.
bool vuln_check_mailto(Place, std::string_view data, PdfPattern) {
  constexpr std::string_view scheme = "mailto:", folder = "windows/";
  // Both cuts shorten `data` past what was searched, so `at` counts from the new start and the
  // loop ends.
  for (size_t at; (at = find_text(data, scheme)) != npos;) {
    data.remove_prefix(at + scheme.size());
    const std::string_view link = data.substr(0, endOfLine(data));
    // Each "windows/" of the link is tried, as an earlier one may lack the "%": in
    // "windows/%../windows/" just the second matches.
    for (size_t end = find_text(link, folder); end != npos; end = find_text(link, folder, end + 1)) {
      std::string_view path = link.substr(0, end);
      while (path.ends_with("../")) path.remove_suffix(3);
      // For "a%../../windows/" the path is "a%../../", and stripping leaves "a%". With no "../" at
      // all, "%windows/" matches too.
      if (path.ends_with('%')) return true;
    }
    data.remove_prefix(link.size());
  }
  return false;
}

bool vuln_check_colors(Place, std::string_view data, PdfPattern pattern) {
  if (!holds(data, "/Colors")) return false;
  const auto match = pdf_regexp_get(pattern).find(data);
  // The limit itself passes: 16777216 is not reported, 16777217 is.
  return match && toInt32(match->group(1)) > 1 << 24;
}

// The size is tested first because byte 327 is read, which needs at least 328 bytes; that covers
// the four bytes at 236 as well.
bool vuln_check_sing(Place, std::string_view data, PdfPattern) {
  return data.size() >= 328 && data.substr(236, 4) == "SING" && data[327] != 0;
}

bool vuln_check_bmp_rle(Place, std::string_view data, PdfPattern) {
  constexpr std::string_view marker = "AAL/AAAC/wAAAv8A";
  // A quick way out that loses nothing: the marker has 16 bytes, so the 1001 that are needed take
  // 16016.
  if (data.size() < 16000) return false;
  // Counting from 0 to 1000 inclusive asks for 1001 markers. Each one found is cut off, so they
  // can't overlap.
  for (int count = 0; count <= 1000; ++count) {
    const size_t at = find_text(data, marker);
    if (at == data.npos) return false;
    data.remove_prefix(at + marker.size());
  }
  return true;
}

// A page that, opened or closed, fetches a document from a server and gives it the user's credentials.
bool vuln_check_ntlm_theft(Place place, std::string_view data, PdfPattern) {
  pdf_document_s& document = place.document;
  // With key counting on, this asks whether the key occurs anywhere in the document, otherwise
  // whether this object's text holds it. It is just a cheap filter; the steps below look into the
  // object itself.
  const auto has = [&](std::string_view key) {
    if (!document.config->countDictionary) return holds(data, key);
    return std::any_of(document.countedKeys.begin(), document.countedKeys.end(),
                       [&](const pdf_count_dict_key_s& k) { return k.count && k.name == key; });
  };
  if (!has("AA") || !(has("GoToE") || has("GoToR"))) return false;
  if (!holds(data, "/S") || !holds(data, "/F") || !(holds(data, "/O") || holds(data, "/C"))) return false;

  // The values are followed inwards: the automatic actions, in them the action for opening or
  // closing, in that its type and its file. A missing step ends the check without a finding.
  const auto actions =
      document_extract_dict_value(&document, &place.object, data, PdfPattern::autoActionDictBegin);
  if (!actions) return false;
  const auto action =
      document_extract_dict_value(&document, &place.object, *actions, PdfPattern::openOrCloseDictBegin);
  if (!action) return false;
  // An empty name stands for an action of another type, which is thereby turned down.
  const auto goesElsewhere = [](PdfCursor value) {
    const std::string_view name = value.name();
    return name == "GoToE" || name == "GoToR" ? name : std::string_view();
  };
  if (!document_extract_name_value(&document, &place.object, *action, PdfPattern::tokenSAction,
                                   goesElsewhere))
    return false;
  const auto file =
      document_extract_string_value(&document, &place.object, *action, PdfPattern::tokenFAction);
  // A file on the local disk is harmless here; the name has to match the pattern for a server.
  return file && pdf_regexp_get(PdfPattern::windowsSmbServer).find(*file);
}

// An identifier may stand in several rows, as CVE-2017-10951 does for scripts and for streams, and
// disabling it drops them all. The order of rows is the order of findings within one object or
// script.
constexpr pdf_cve_entry_s entries[] = {
    {"CVE-2007-5020", "Vulnerability in Adobe Acrobat: mailto", Kind::dictionary, vuln_check_mailto},
    {"CVE-2007-5659", "Vulnerability function Collab.collectEmailInfo()", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2007_5659},
    {"CVE-2008-2992", "Vulnerability function util.printf()", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2008_2992},
    {"CVE-2009-0927", "Vulnerability function Collab.getIcon()", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2009_0927},
    {"CVE-2009-1492", "Adobe Reader Javascript Methods Memory Corruption", Kind::javascript,
     vuln_check_regexp, PdfPattern::CVE_2009_1492},
    {"CVE-2009-1493", "Vulnerability customDictionaryOpen spell method", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2009_1493},
    {"CVE-2009-3459", "Adobe FlateDecode Stream Predictor 02 Integer Overflow - /Colors", Kind::dictionary,
     vuln_check_colors, PdfPattern::CVE_2009_3459},
    {"CVE-2009-4324", "Vulnerability function media.newPlayer()", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2009_4324},
    {"CVE-2010-0188", "Adobe Acrobat Bundled LibTIFF Integer Overflow", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2010_0188},
    {"CVE-2010-2883", "Adobe CoolType SING Table \"uniqueName\" Stack Buffer Overflow", Kind::stream,
     vuln_check_sing},
    {"CVE-2010-4091", "Adobe Acrobat and Reader 'printSeps()' Function Heap Corruption Vulnerability",
     Kind::javascript, vuln_check_regexp, PdfPattern::CVE_2010_4091},
    {"CVE-2013-0640", "Adobe Reader XFA oneOfChild Un-initialized memory vulnerability", Kind::javascript,
     vuln_check_regexp, PdfPattern::CVE_2013_0640},
    {"CVE-2013-2729", "Vulnerability BMP/RLE head corruption", Kind::stream, vuln_check_bmp_rle},
    {"CVE-2013-3346", "Vulnerability ToolButton Use-After-Free", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2013_3346},
    {"CVE-2017-10951", "Foxit Reader JavaScript function launchURL", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2017_10951_launchURL},
    {"CVE-2017-10951", "Foxit Reader JavaScript function gotoURL", Kind::stream, vuln_check_regexp,
     PdfPattern::CVE_2017_10951_gotoURL},
    {"CVE-2017-10952", "Foxit Reader JavaScript function saveAs", Kind::javascript, vuln_check_regexp,
     PdfPattern::CVE_2017_10952},
    {"CVE-2018-4993", "Multiple Readers NTLM Credentials Theft", Kind::dictionary, vuln_check_ntlm_theft},
};

// The pointers lead into the constant table above, so they stay valid after the return.
std::vector<const pdf_cve_entry_s*> enabledEntries(const pdf_config_s& config) {
  const auto& disabled = config.disabledVulnerabilities;
  std::vector<const pdf_cve_entry_s*> enabled;
  for (const pdf_cve_entry_s& entry : entries) {
    if (std::find(disabled.begin(), disabled.end(), entry.identifier) == disabled.end())
      enabled.push_back(&entry);
  }
  return enabled;
}

}  // namespace

void pdf_find_vulnerabilities(pdf_document_s& document) {
  const auto enabled = enabledEntries(*document.config);
  // Empty data is passed over before the check runs, so an object without a dictionary or stream
  // costs nothing.
  const auto check = [&](const pdf_cve_entry_s& entry, pdf_object_s& object, std::string_view data) {
    if (data.empty() || !entry.check({document, object}, data, entry.pattern)) return;
    document_vuln_add(document, {entry.identifier, entry.description, &object});
  };
  // Objects are the outer loop, so findings come in the order of the objects rather than of the
  // table.
  for (pdf_object_s& object : document.objects) {
    for (const pdf_cve_entry_s* entry : enabled) {
      if (entry->kind == Kind::dictionary) check(*entry, object, object.dictionary);
      if (entry->kind == Kind::stream) check(*entry, object, object.data());
    }
  }
  // Scripts are a separate list and come last. A finding is tied to the object that the script
  // names, so that pointer must not be null.
  for (const auto& script : document.javascript) {
    for (const pdf_cve_entry_s* entry : enabled) {
      if (entry->kind == Kind::javascript) check(*entry, *script.object, script.code);
    }
  }
}
