/*
 * Shows what was found inside a compound document: VBA projects, embedded files, nested files and
 * vulnerabilities, in that order. printFindings is the way in and hands the first three lists to
 * printEntries, which numbers the entries and leaves their fields to a callback. The document is
 * only read, and the output goes to the caller's Dump at whatever indentation that already has. A
 * list without entries leaves no trace, not even its heading.
 */
#include "office/print.h"
#include "office/printing.h"

namespace {

// No string carries a key, so its position alone ties it to a flag when printFlags gets this table
// with file.flags.
constexpr std::string_view embeddedFileFlags[] = {"extra data",
                                                  "mismatch between embedded file size read and compute",
                                                  "zlib memory error",
                                                  "zlib empty embedded file",
                                                  "zlib malformed embedded file",
                                                  "zlib malicious compression",
                                                  "zlib internal error"};
constexpr std::string_view projectFlags[] = {"missing dir entry",
                                             "invalid offset (default offset)",
                                             "invalid object type",
                                             "missing stream",
                                             "invalid offset (stream too short)",
                                             "failed to decompress",
                                             "invalid header chunk signature",
                                             "invalid header size plain chunk",
                                             "invalid header size compressed chunk"};

// By the numbers of the types.
constexpr const char* storageNames[] = {"OLE\u00A0file", "PPT file", "Raw data file"};
// printProject indexes this directly with the module's type, so a new type needs its name at the
// matching position.
constexpr const char* moduleNames[] = {"Module", "Document", "Class", "BaseClass"};
constexpr const char* nestedNames[] = {"Unknown",          "Word document", "Powerpoint document",
                                       "Excel document",   "OLE document",  "Linked document",
                                       "Raw data document"};

void printProject(Dump& out, const vba_project_s& project) {
  out.line(false, "vba project");
  const Indented inner(out);
  out.line(true, "fullpath: %s", project.fullPath.c_str());
  printFlags(out, project.flags, projectFlags);
  out.line(true, "code modules (%zu)", project.modules.size());
  for (size_t i = 0; i < project.modules.size(); ++i) {
    const code_module_s& module = project.modules[i];
    out.line(false, "code module %zu", i);
    // Lives for one pass of the loop, so the next module's heading is back at the outer
    // indentation.
    const Indented innermost(out);
    out.line(true, "type      : %s", moduleNames[static_cast<size_t>(module.type)]);
    printName(out, "name      ", module.name);
    // A module can be listed without its source, which gets a line of its own instead of a size of
    // 0.
    if (module.source.empty())
      out.line(true, "code: not found");
    else
      printSize(out, "code size ", module.source);
  }
}

void printFile(Dump& out, const compound_embedded_file_s& file) {
  out.line(true, "type: 0x%04x", file.type);
  printName(out, "name", file.name);
  out.line(true, "fullpath: %s", file.fullPath.c_str());
  out.line(true, "storage type: %s", storageNames[static_cast<size_t>(file.storage)]);
  printName(out, "file path", file.filePath);
  printName(out, "temporary path", file.temporaryPath);
  // The %s needs a terminated string, hence the std::string; the temporary lives until the end of
  // the whole statement, so its pointer holds for the call.
  out.line(true, "magic: %s", std::string(nameOf(file.fileType)).c_str());
  printFlags(out, file.flags, embeddedFileFlags);
  printSize(out, "data size", file.data);
}

// Entries are numbered from 0, and the callback runs two levels deeper than the heading, so it
// need not indent its own lines.
template <class T, class Print>
void printEntries(Dump& out, const char* label, const std::vector<T>& entries, Print print) {
  if (entries.empty()) return;
  out.line(false, "%s (%zu):", label, entries.size());
  const Indented inner(out);
  for (size_t i = 0; i < entries.size(); ++i) {
    out.line(false, "entry: %zu", i);
    const Indented innermost(out);
    print(entries[i]);
  }
}

}  // namespace

void printFindings(Dump& out, const compound_document_s& document) {
  printEntries(out, "vba project(s)", document.vbaProjects, [&](const auto& p) { printProject(out, p); });
  printEntries(out, "embedded file(s)", document.embeddedFiles, [&](const auto& f) { printFile(out, f); });
  printEntries(out, "nested file(s)", document.nestedFiles, [&](const auto& file) {
    out.line(true, "filepath: %s", file.fullPath.c_str());
    out.line(true, "type: %s", nestedNames[static_cast<size_t>(file.type)]);
  });
  if (document.vulnerabilities.empty()) return;
  out.line(false, "vulnerabilities found (%zu):", document.vulnerabilities.size());
  const Indented inner(out);
  for (const compound_vuln_s& vuln : document.vulnerabilities) {
    // The entry switch decides which members are shown: with it set, the entry's index identifies
    // the finding on a single line; otherwise the file name and the code follow the description.
    if (vuln.entry) {
      out.line(true, "entry id: %u - %s (%s)", vuln.entryIndex, vuln.name, vuln.description);
      continue;
    }
    out.line(true, "%s (%s)", vuln.name, vuln.description);
    printName(out, "filename", vuln.fileName);
    printSize(out, "size malicious code", vuln.code);
  }
}
