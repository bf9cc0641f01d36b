/*
 * Finds out the PDF version of a document and flags what doesn't fit it. parse_header has to come
 * first, since process_pdf_document and find_version_mismatch go by the version and the
 * headerNotPresent flag that it leaves in the document. process_pdf_document may replace the
 * version with a higher one from a catalog, so the comparison with the feature tables belongs
 * after it. find_eof stands apart and only looks at the end of the file.
 */
#include <algorithm>
#include <tuple>

#include "pdf/cursor.h"
#include "pdf/findings.h"
#include "pdf/steps.h"
#include "pdf/values.h"

namespace {

constexpr size_t searched = 1024;  // bytes at either end of the file

struct Version {
  uint32_t major, minor;
};

// What is only allowed from a version on.
struct Feature {
  std::string_view name;
  Version since;
};
constexpr Feature filterFeatures[] = {{"FlateDecode", {1, 2}},
                                      {"Fl", {1, 2}},
                                      {"JBIG2Decode", {1, 4}},
                                      {"JPXDecode", {1, 5}},
                                      {"Crypt", {1, 5}}};
constexpr Feature keyFeatures[] = {{"Encrypt", {1, 1}},       {"ID", {1, 1}},         {"Linearized", {1, 2}},
                                   {"AcroForm", {1, 2}},      {"JavaScript", {1, 3}}, {"Version", {1, 4}},
                                   {"EmbeddedFiles", {1, 4}}, {"XFA", {1, 5}},        {"AA", {1, 3}},
                                   {"ObjStm", {1, 4}},        {"XRef", {1, 4}}};

bool isNewer(const pdf_document_s& document, const Feature& feature) {
  // The features in both tables have major version 1, so for a 1.x document the minor version
  // decides: 1.3 is too old for 1.4, as 3 < 4. For 2.0 no feature is newer, since 2 <= 1 fails.
  return document.versionMajor <= feature.since.major && document.versionMinor < feature.since.minor;
}

template <size_t count>
bool isNewer(const pdf_document_s& document, const Feature (&features)[count], std::string_view name) {
  return std::any_of(std::begin(features), std::end(features),
                     [&](const Feature& f) { return f.name == name && isNewer(document, f); });
}

bool hasNewerKey(const pdf_document_s& document, std::string_view dictionary) {
  // Looks at what follows each slash, so names that are values count like keys, as "XRef" does in
  // "/Type/XRef", and so do those in nested dictionaries.
  for (size_t i = dictionary.find('/'); i != dictionary.npos; i = dictionary.find('/', i + 1)) {
    if (isNewer(document, keyFeatures, PdfCursor(dictionary.substr(i)).name())) return true;
  }
  return false;
}

bool hasNewerFilter(const pdf_document_s& document, const pdf_object_s& object) {
  return object.stream &&
         std::any_of(object.stream->filters.begin(), object.stream->filters.end(),
                     [&](const pdf_filter_s* f) { return isNewer(document, filterFeatures, f->name); });
}

void checkVersion(pdf_document_s& document) {
  const uint32_t major = document.versionMajor, minor = document.versionMinor;
  if (major == 2) document.flags.set(PdfFlag::documentVersion2);
  // Accepts 1.0 to 1.7 and 2.0. The flags are only set here and not cleared, so what the header's
  // version caused stays when a catalog's version is checked later.
  if (!((major == 1 && minor < 8) || (major == 2 && !minor))) document.flags.set(PdfFlag::invalidVersion);
}

// The number with a dot in it that stands there.
std::string_view numberAt(PdfCursor value) {
  const std::string_view text = value.rest();
  // The result is cut from the text as it was before the cursor moved. For " 1.7 " begin is 1 and
  // the offset behind the digits 4, which leaves 3 bytes. Digits are needed on both sides of the
  // dot.
  const size_t begin = value.spaces().size();
  if (value.digits().empty() || !value.pass(".") || value.digits().empty()) return {};
  return text.substr(begin, value.offset() - begin);
}

// A catalog may raise the version that the header tells.
void searchCatalogVersion(pdf_document_s& document) {
  for (const pdf_object_s& object : document.objects) {
    if (object.type != PdfType::catalog) continue;
    const auto value =
        document_extract_name_value(nullptr, &object, object.dictionary, PdfPattern::versionToken, numberAt);
    if (!value) continue;
    // numberAt gives nothing without a dot, so one is found here.
    const size_t dot = value->find('.');
    const Version version{numberOf(value->substr(0, dot)), numberOf(value->substr(dot + 1))};
    // Compares the major version first, then the minor. A catalog that doesn't raise the version
    // is passed over, and the first that does ends the search.
    if (std::tie(version.major, version.minor) <= std::tie(document.versionMajor, document.versionMinor))
      continue;
    document.versionMajor = version.major;
    document.versionMinor = version.minor;
    return;
  }
}

}  // namespace

void parse_header(pdf_document_s& document) {
  const std::string_view start = std::string_view(document.source).substr(0, searched);
  const auto match = pdf_regexp_get(PdfPattern::documentHeader).find(start);
  if (match) {
    document.versionMajor = numberOf(match->group(1));
    document.versionMinor = numberOf(match->group(2));
  } else {
    document.flags.set(PdfFlag::headerNotPresent);
  }
}

void find_eof(pdf_document_s& document) {
  std::string_view end = document.source;
  // The minimum keeps the subtraction from wrapping around in a short file: of 5000 bytes 3976 are
  // cut off, of 300 none.
  end.remove_prefix(end.size() - std::min(end.size(), searched));
  constexpr std::string_view marker = "%%EOF";
  // The last marker counts, as a file that was updated by appending has earlier ones too. Only
  // white space may follow it.
  const size_t at = end.rfind(marker);
  if (at == end.npos) {
    document.flags.set(PdfFlag::eofNotFound);
  } else if (!isBlank(end.substr(at + marker.size()))) {
    document.flags.set(PdfFlag::dataAfterEof);
  }
}

void process_pdf_document(pdf_document_s& document) {
  if (!document.flags.has(PdfFlag::headerNotPresent)) checkVersion(document);
  if (document.config->searchCatalogVersion) searchCatalogVersion(document);
  if (document.versionMajor && document.versionMinor) checkVersion(document);
}

void find_version_mismatch(pdf_document_s& document) {
  if (document.flags.has(PdfFlag::headerNotPresent)) return;
  const auto newer = [&](const Feature& f) { return isNewer(document, f); };
  // Saves the walk through all objects when no feature can be too new, which is so from 1.5 on,
  // the highest version in the tables.
  if (std::none_of(std::begin(filterFeatures), std::end(filterFeatures), newer) &&
      std::none_of(std::begin(keyFeatures), std::end(keyFeatures), newer)) {
    return;
  }
  const auto& objects = document.objects;
  const auto& trailers = document.trailers;
  if (std::any_of(objects.begin(), objects.end(),
                  [&](const pdf_object_s& object) {
                    return hasNewerFilter(document, object) || hasNewerKey(document, object.dictionary);
                  }) ||
      std::any_of(trailers.begin(), trailers.end(),
                  [&](const pdf_trailer_s& trailer) { return hasNewerKey(document, trailer.dictionary); })) {
    document.flags.set(PdfFlag::mismatchVersionFeature);
  }
}
