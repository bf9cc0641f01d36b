/*
 * Writes the analysis of a compound document as indented text. `print` at the end is the entry: it
 * goes from the sizes and flags through header, sector tables, directory, workbook, summaries and
 * encryption to the findings, and ends with the workbook's texts. The functions for sections write
 * a heading and then hold an Indented, so what follows stands deeper until they return. Nothing is
 * changed in the document; the options decide whether directory entries, sheets and the data of
 * streams are shown.
 */
#include "office/print.h"
#include "office/printing.h"

namespace {

// The names of the document's flags. printFlags gets only the flags and this array, so the place
// of a name is what ties it to its flag. A flag added in the middle needs its name at the same
// place, or the later ones are shown under wrong names.
constexpr std::string_view documentFlags[] = {"invalid summary information",
                                              "missing stream summary information",
                                              "invalid sector offset",
                                              "invalid sector id",
                                              "invalid copy sector",
                                              "stream size too big",
                                              "invalid mini-fat",
                                              "invalid difat",
                                              "invalid fat",
                                              "invalid directory",
                                              "invalid directory streams",
                                              "encrypted file",
                                              "embedded files",
                                              "invalid vba project",
                                              "invalid embedded files",
                                              "invalid encryption",
                                              "error on stream extraction",
                                              "sector extracted multiple times",
                                              "invalid document summary information",
                                              "vulnerabilities found",
                                              "encrypted ooxml document",
                                              "invalid nested files",
                                              "nested files",
                                              "suspicious clsid",
                                              "invalid workbook",
                                              "embedded files count limit reached",
                                              "nested files count limit reached",
                                              "vba code found",
                                              "hidden sheet",
                                              "very hidden sheet",
                                              "unknown hidden sheet",
                                              "excel 4.0 macro sheet found",
                                              "boundsheets found",
                                              "boundsheets count limit reached",
                                              "formulas found",
                                              "formulas count limit reached",
                                              "labels found",
                                              "labels count limit reached",
                                              "sst strings found",
                                              "sst strings count limit reached",
                                              "embedded images",
                                              "embedded images count limit reached",
                                              "infinite loop sector id"};
// For the header's own flags, in their order. They are shown at the end of the header section,
// apart from the document's flags.
constexpr std::string_view headerFlags[] = {"invalid magic",
                                            "invalid clsid",
                                            "invalid byte order",
                                            "invalid minor version",
                                            "invalid major version",
                                            "invalid sector shift",
                                            "invalid number of directory sectors",
                                            "invalid mini sector shift",
                                            "invalid mini stream cutoff",
                                            "possible mismatch num difat sectors",
                                            "possible mismatch num fat sectors",
                                            "mismatch difat info"};
// These concern the directory as a whole and are shown even without details. What is wrong with a
// single entry isn't told here.
constexpr std::string_view directoryFlags[] = {"invalid name size",
                                               "invalid object type",
                                               "invalid color",
                                               "invalid clsid",
                                               "invalid state",
                                               "invalid creation time",
                                               "invalid starting sector",
                                               "invalid stream size",
                                               "incorrect sector chain length",
                                               "root is not the first entry",
                                               "no root entry",
                                               "incorrect entry name length",
                                               "multiple root entries",
                                               "incorrect root entry name",
                                               "invalid root siblings"};
// Shown with the entry, so only when details are asked for. The document has a flag for a
// suspicious clsid too; this one tells which entry it was.
constexpr std::string_view entryFlags[] = {"vba stream", "suspicious clsid"};
// Shared by both kinds of summary information.
constexpr std::string_view propertyFlags[] = {"duplicated property"};
// The first four name the kind of encryption, the others what is wrong with its header or
// verifier. Several can be shown together.
constexpr std::string_view encryptionFlags[] = {"rc4 encryption",
                                                "aes 128-bit encryption",
                                                "aes 192-bit encryption",
                                                "aes 256-bit encryption",
                                                "invalid major version encryption info",
                                                "invalid minor version encryption info",
                                                "invalid size extra encryption header",
                                                "invalid algorithm id encryption header",
                                                "invalid key size encryption header",
                                                "invalid key size rc4 encryption header",
                                                "invalid key size aes 128-bit encryption header",
                                                "invalid key size aes 192-bit encryption header",
                                                "invalid key size aes 256-bit encryption header",
                                                "invalid salt size encryption verifier",
                                                "invalid hash size encryption verifier"};

// Shows the fields as the header holds them, also when flags call them invalid. The numbers of FAT
// sectors can be compared with the computed ones that `print` shows before.
void printHeader(Dump& out, const compound_header_s& h) {
  out.line(false, "compound header");
  const Indented inner(out);
  // The cast makes the argument fit %llx on platforms where 64-bit integers have another type.
  out.line(true, "magic: 0x%016llx", static_cast<unsigned long long>(h.magic));
  out.line(true, "version (major/minor): 0x%04x/0x%04x", h.majorVersion, h.minorVersion);
  out.line(true, "sector shift: %u", h.sectorShift);
  out.line(true, "mini sector shift: %u", h.miniSectorShift);
  out.line(true, "directory: %u sector(s), first sector=%u", h.directorySectors, h.firstDirectorySector);
  out.line(true, "difat: %u sector(s)", h.difatSectors);
  out.line(true, "fat: %u sector(s)", h.fatSectors);
  out.line(true, "transaction number: 0x%08x", h.transaction);
  out.line(true, "mini stream cutoff: %u", h.miniStreamCutoff);
  out.line(true, "mini fat: %u sector(s) first sector: %u", h.miniFatSectors, h.firstMiniFatSector);
  printFlags(out, h.flags, headerFlags);
}

// Serves the DIFAT, the FAT and the mini FAT alike. An empty table leaves no trace, not even its
// heading. The identifiers themselves aren't listed, just how many there are of each kind.
void printTable(Dump& out, const char* label, const compound_secid_array_s& table) {
  if (table.ids.empty()) return;
  out.line(false, "%s", label);
  const Indented inner(out);
  out.line(true, "total number of identifiers: %zu", table.ids.size());
  out.line(true, "number of allocated identifiers: %u", table.regular);
  out.line(true, "number of difat identifiers: %u", table.difatMarks);
  out.line(true, "number of fat identifiers: %u", table.fatMarks);
  out.line(true, "number of end of chain identifiers: %u", table.endMarks);
  out.line(true, "number of free identifiers: %u", table.freeMarks);
  out.line(true, "highest allocated secid: %u", table.highestUsed);
}

const char* nameOf(EntryType type) {
  switch (type) {
    case EntryType::storage:
      return "storage";
    case EntryType::unknown:
      return "unknown";
    case EntryType::stream:
      return "stream";
    case EntryType::root:
      return "root";
    // Also takes values that have no case of their own, so the caller gets a text for %s whatever
    // the type is.
    default:
      return "not managed";
  }
}

// Tells where the stream lies and, if asked, what is in it. An entry of size 0 has neither, so
// nothing is written for it.
void printStream(Dump& out, const compound_dir_entry_s& entry, uint32_t cutoff, bool withData) {
  if (!entry.streamSize) return;
  // Streams below the cutoff lie in the mini stream. With a cutoff of 4096, one of 4095 bytes is
  // in the minifat and one of 4096 in the fat.
  out.line(true, "location: %s", entry.streamSize < cutoff ? "minifat" : "fat");
  if (!withData || !entry.isStream()) return;
  // The entry may claim a size although no data could be had for it; this is said rather than left
  // out.
  if (entry.stream)
    printData(out, "stream", *entry.stream);
  else
    out.line(true, "stream: not found");
}

// `index` is the place in the directory, the number by which the sibling and child links below
// refer to entries.
void printEntry(Dump& out, const compound_dir_entry_s& entry, size_t index, uint32_t cutoff, bool withData) {
  out.line(false, "entry: %zu", index);
  const Indented inner(out);
  out.line(true, "name (%u): %s", entry.nameSize, entry.printableName().c_str());
  out.line(true, "full path: %s", entry.fullPath().c_str());
  // Null for a clsid without a description. Null mustn't reach %s, so both the comma and the
  // description become empty then, and the line ends after the clsid.
  const char* description = entry.clsidDescription;
  out.line(true, "clsid: %s%s%s", entry.clsidText().c_str(), description ? ", " : "",
           description ? description : "");
  out.line(true, "orphan: %s", yesNo(!entry.inTree));
  out.line(true, "type: %s", nameOf(entry.type));
  out.line(true, "color: %s", entry.color ? "black" : "red");
  out.line(true, "starting sector: %u", entry.startingSector);
  out.line(true, "stream size: %u", entry.streamSize);
  printFlags(out, entry.flags, entryFlags);
  // Links to nothing are left out. An id of 0 is a valid link and is shown, so the test must be
  // against kNone.
  const std::pair<const char*, uint32_t> links[] = {
      {"left sibling", entry.leftSibling}, {"right sibling", entry.rightSibling}, {"child", entry.child}};
  for (const auto& [label, id] : links)
    if (id != compound_dir_entry_s::kNone) out.line(true, "%s id: %u", label, id);
  printStream(out, entry, cutoff, withData);
}

// As deep as the storages are nested, so no recursion.
void printTree(Dump& out, const compound_dir_entry_s& root) {
  struct Open {
    const compound_dir_entry_s* entry;
    int depth;
  };
  // The entries still to be shown, the next one at the back. The children have to form a tree: an
  // entry among its own descendants would keep the loop going.
  for (std::vector<Open> open = {{&root, 1}}; !open.empty();) {
    // Copied out, since pop_back destroys the element and the pushes below may move the rest.
    const auto [entry, depth] = open.back();
    open.pop_back();
    // The depth counts from the root, not from the entry before, so the indent is taken back after
    // each line. The root has 2, a storage below it 4 and a stream in that storage 6, on top of
    // the indent at the call.
    out.indent(2 * depth);
    if (entry->clsidDescription)
      out.line(true, "%s, clsid: %s - %s", entry->printableName().c_str(), entry->clsidText().c_str(),
               entry->clsidDescription);
    else
      out.line(true, "%s", entry->printableName().c_str());
    out.indent(-2 * depth);
    // Pushed from last to first, so that the first child is taken next. Of the children a and b, b
    // is pushed before a; a is shown with all below it, and then b.
    for (auto child = entry->children.rbegin(); child != entry->children.rend(); ++child)
      open.push_back({*child, depth + 1});
  }
}

// The cutoff comes from the header, as the directory doesn't know it, and is passed down to tell
// where each stream lies.
void printDirectory(Dump& out, const compound_directory_s& d, uint32_t cutoff, uint32_t options) {
  out.line(false, "compound directory");
  const Indented inner(out);
  out.line(true, "number of entries: %u", d.entryCount);
  const std::pair<const char*, uint32_t> counts[] = {
      {"unknown", d.unknownEntries}, {"storage", d.storageEntries}, {"stream", d.streamEntries},
      {"root", d.rootEntries},       {"invalid", d.invalidEntries}, {"orphan", d.orphanEntries}};
  for (const auto& [label, count] : counts) out.line(true, "number of %s entries: %u", label, count);
  printFlags(out, d.flags, directoryFlags);
  // The option is part of the loop's condition, so without details no entry is visited. `&` binds
  // tighter than `&&`, which is why it needs no parentheses.
  for (size_t i = 0; options & OFFICE_PRINT_DETAILS && i < d.entries.size(); ++i) {
    const compound_dir_entry_s& entry = d.entries[i];
    // Other entries are skipped, but `i` still counts them, so the numbers shown can have gaps and
    // still fit the links between entries.
    if (entry.isStorage() || entry.isStream() || entry.type == EntryType::root)
      printEntry(out, entry, i, cutoff, options & OFFICE_PRINT_DATA);
  }
  out.line(false, "compound directory tree");
  // The tree is shown whatever the options are. Without a root the heading stands alone.
  if (d.root) printTree(out, *d.root);
}

// Shows the figures of the workbook; its formulas, labels and strings are only counted here and
// written by printWorkbookTexts. The type and the state of a sheet are numbers from the file, so
// both are checked against their tables before they are used as an index.
void printWorkbook(Dump& out, const workbook_s& workbook, uint32_t options) {
  constexpr const char* states[] = {"visible", "hidden", "very hidden"};
  const auto typeName = [](uint8_t type) {
    constexpr const char* types[] = {"worksheet or dialog sheet", "Excel 4.0 macro sheet", "chart"};
    // Types 0 to 2 are looked up and 6 has a name of its own. Anything else, such as 3, is
    // unknown.
    return type < std::size(types) ? types[type] : type == 6 ? "Visual Basic module" : "unknown";
  };
  out.line(false, "workbook information");
  const Indented inner(out);
  out.line(true, "bof id: 0x%04x", workbook.bofType);
  out.line(true, "number of sheets: %zu", workbook.boundsheets.size());
  for (size_t i = 0; options & OFFICE_PRINT_DETAILS && i < workbook.boundsheets.size(); ++i) {
    const workbook_boundsheet_s& sheet = workbook.boundsheets[i];
    out.line(true, "sheet %zu:", i);
    const Indented innermost(out);
    out.line(true, "sheet type: %s", typeName(sheet.sheetType));
    // A state of 2 is "very hidden"; 3 is past the table and becomes "unknown".
    out.line(true, "hidden state: %s",
             sheet.hiddenState < std::size(states) ? states[sheet.hiddenState] : "unknown");
  }
  out.line(true, "number of formulas: %zu", workbook.formulas.size());
  out.line(true, "number of labels: %zu", workbook.labels.size());
  // Not every workbook has a string table. Lines that don't depend on it have to stand above this
  // one.
  if (!workbook.sst) return;
  out.line(true, "number of sst strings: %u", workbook.sst->totalStrings);
  out.line(true, "number of sst unique strings: %u", workbook.sst->uniqueStrings);
}

// Takes no options, so the texts are shown in full even in a brief print. The headings with the
// counts of formulas and labels appear also when there are none.
void printWorkbookTexts(Dump& out, const workbook_s& workbook) {
  out.line(false, "formula(s) (%zu):", workbook.formulas.size());
  // The space at the end of the label lines up its colon with those of longer labels.
  for (const workbook_formula_s& formula : workbook.formulas) printSize(out, "code size ", formula.text);
  out.line(false, "label(s) (%zu):", workbook.labels.size());
  for (size_t i = 0; i < workbook.labels.size(); ++i) {
    const workbook_label_s& label = workbook.labels[i];
    out.line(true, "label: %zu", i);
    const Indented inner(out);
    out.line(true, "row   : 0x%04x", label.row);
    out.line(true, "column: 0x%04x", label.column);
    printData(out, "text", label.text);
  }
  // As in printWorkbook, what follows needs the string table, so anything independent of it
  // belongs above.
  if (!workbook.sst) return;
  out.line(false, "sst");
  const Indented inner(out);
  out.line(true, "total string: 0x%04x", workbook.sst->totalStrings);
  out.line(true, "unique string: 0x%04x", workbook.sst->uniqueStrings);
  // The number of strings held, which can differ from the two totals above: those are fields of
  // their own, shown here in hexadecimal and in printWorkbook in decimal.
  out.line(true, "strings (%zu):", workbook.sst->strings.size());
  for (size_t i = 0; i < workbook.sst->strings.size(); ++i) {
    const workbook_sst_string_s& string = workbook.sst->strings[i];
    out.line(true, "string: %zu", i);
    const Indented innermost(out);
    out.line(true, "character count: 0x%04x", string.charCount);
    out.line(true, "grbit: 0x%02x", string.options);
    printData(out, "text", string.bytes);
  }
}

// -1 stands for a count the document doesn't give, so nothing is shown. 0 is a real count and gets
// its line.
void printCount(Dump& out, const char* label, int32_t count) {
  if (count != -1) out.line(true, "%s: %d", label, count);
}
// Leaves out the line when the document names no code page. The mark for that is a constant of the
// summary information, but the document summary uses this function too, so both must keep to the
// same mark.
void printCodePage(Dump& out, const char* label, uint16_t codePage) {
  if (codePage != summary_information_s::kNoCodePage) out.line(true, "%s: 0x%04x", label, codePage);
}

// Compares the whole value, not single bits: 2 is "read only recommended", but 3 is shown as
// unknown with 0x00000003. As with the counts, -1 means that the property is missing and prints
// nothing.
void printSecurity(Dump& out, int32_t security) {
  const auto line = [&out](const char* name) { out.line(true, "document security: %s", name); };
  switch (security) {
    case -1:
      return;
    case 0:
      return line("none");
    case summary_information_s::kPasswordProtected:
      return line("password protected");
    case 2:
      return line("read only recommended");
    case 4:
      return line("read only enforced");
    case 8:
      return line("locked for annotations");
    default:
      // The cast is for %x, which takes an unsigned value; -2 appears as 0xfffffffe.
      out.line(true, "document security: unknown value 0x%08x", static_cast<uint32_t>(security));
  }
}

void printSummary(Dump& out, const summary_information_s& s) {
  out.line(false, "summary information");
  const Indented inner(out);
  printFlags(out, s.flags, propertyFlags);
  printText(out, "title", s.title);
  printText(out, "subject", s.subject);
  printText(out, "author", s.author);
  printText(out, "comments", s.comments);
  printText(out, "application_template", s.applicationTemplate);
  printText(out, "last_author", s.lastAuthor);
  printText(out, "rev_number", s.revisionNumber);
  printText(out, "app_name", s.applicationName);
  printCodePage(out, "code page    ", s.codePage);
  const std::pair<const char*, uint64_t> times[] = {{"edit time    ", s.editTime},
                                                    {"last printed ", s.lastPrinted},
                                                    {"create dtm   ", s.createTime},
                                                    {"last save dtm", s.lastSaveTime}};
  // Times are written as two halves of 32 bits and aren't converted to a date. 0x0000000200000001
  // gives low=0x00000001 high=0x00000002. A time of 0 counts as not given and is left out.
  for (const auto& [label, time] : times)
    if (time)
      out.line(true, "%s: low=0x%08x high=0x%08x", label, static_cast<uint32_t>(time),
               static_cast<uint32_t>(time >> 32));
  printCount(out, "page count   ", s.pageCount);
  printCount(out, "word count   ", s.wordCount);
  printCount(out, "char count   ", s.charCount);
  printSecurity(out, s.docSecurity);
}

// Chosen over the function above by the type of its argument; `print` calls both by the same name.
// Missing counts and code pages are left out here in the same way.
void printSummary(Dump& out, const document_summary_information_s& s) {
  out.line(false, "document summary information");
  const Indented inner(out);
  printFlags(out, s.flags, propertyFlags);
  printText(out, "category", s.category);
  printText(out, "presentation target", s.presentationTarget);
  printText(out, "manager", s.manager);
  printText(out, "company", s.company);
  printCodePage(out, "code page          ", s.codePage);
  printCount(out, "bytes count        ", s.byteCount);
  printCount(out, "lines count        ", s.lineCount);
  printCount(out, "paragraphs count   ", s.paragraphCount);
  printCount(out, "slides count       ", s.slideCount);
  printCount(out, "notes count        ", s.noteCount);
  printCount(out, "hidden slides count", s.hiddenSlideCount);
  printCount(out, "mmclips count      ", s.multimediaClipCount);
  // Unlike the counts, these two are shown whatever they hold, so a "no" doesn't tell whether the
  // document has the property at all.
  out.line(true, "scalecrop          : %s", yesNo(s.scaleCrop));
  out.line(true, "links up to date   : %s", yesNo(s.linksUpToDate));
}

// Shows the encryption header and the verifier field by field. The three inner headings stand at
// the same depth as the values below them, because the function holds a single Indented.
void printEncryption(Dump& out, const encryption_info_s& e) {
  // Makes a view of the 16 bytes without copying, so the array must outlive it. The length is
  // given explicitly, since the bytes may contain zeros.
  const auto bytes = [](const std::array<uint8_t, 16>& value) {
    return std::string_view(reinterpret_cast<const char*>(value.data()), value.size());
  };
  out.line(false, "encryption");
  const Indented inner(out);
  printFlags(out, e.flags, encryptionFlags);
  out.line(false, "encryption info");
  out.line(true, "version (major/minor): 0x%04x/0x%04x", e.majorVersion, e.minorVersion);
  out.line(true, "header flags : 0x%08x", e.headerFlags);
  out.line(true, "header size  : 0x%08x", e.headerSize);
  out.line(false, "encryption header");
  out.line(true, "flags: 0x%08x", e.header.flags);
  out.line(true, "algorithm id: 0x%08x", e.header.algorithmId);
  out.line(true, "algorithm hash: 0x%08x", e.header.hashAlgorithmId);
  out.line(true, "key size: %u", e.header.keySize);
  out.line(true, "provider type: 0x%08x", e.header.providerType);
  // Of the provider's name and, at the end, of the encrypted hash, only the size is shown, not the
  // content.
  out.line(true, "size csp name : %zu", e.header.cspName.size());
  out.line(false, "encryption verifier");
  out.line(true, "salt size: %u", e.verifier.saltSize);
  // The whole array is written, 16 bytes, whatever salt size was shown above.
  printData(out, "salt", bytes(e.verifier.salt));
  printData(out, "encrypted verifier", bytes(e.verifier.encryptedVerifier));
  out.line(true, "verifier hash size: %u", e.verifier.hashSize);
  out.line(true, "encrypted verifier hash size: %zu", e.verifier.encryptedHash.size());
}

}  // namespace

// The order is that of the file's structure first and of its content after it. Workbook, summaries
// and encryption are optional, so each is tested before it is dereferenced. Those that are missing
// leave no heading.
void print(Dump& out, const compound_document_s& d, uint32_t options) {
  out.line(false, "compound document");
  const Indented inner(out);
  out.line(true, "document size: %u", d.documentSize);
  out.line(true, "sector size: %u", d.sectorSize);
  out.line(true, "num sectors: %u", d.sectorCount);
  // Computed from the file, while printHeader shows what the header claims. Both are printed, so a
  // mismatch can be seen.
  out.line(true, "num fat sectors (computed): %u", d.computedFatSectors);
  out.line(true, "num difat sectors (computed): %u", d.computedDifatSectors);
  out.line(true, "mini sector size: %u", d.miniSectorSize);
  out.line(true, "num secid per sector: %u", d.idsPerSector);
  printFlags(out, d.flags, documentFlags);
  printHeader(out, d.header);
  printTable(out, "compound difat", d.difat);
  printTable(out, "compound fat", d.fat);
  printTable(out, "compound minifat", d.miniFat);
  // Without OFFICE_PRINT_DATA the size is still told, so a reader knows that there is a mini
  // stream. An empty one isn't mentioned.
  if (!d.miniStream.empty()) {
    out.line(false, "minifat stream");
    if (options & OFFICE_PRINT_DATA)
      printData(out, "data", d.miniStream);
    else
      out.line(true, "data (%zu): not displayed", d.miniStream.size());
  }
  printDirectory(out, d.directory, d.header.miniStreamCutoff, options);
  if (d.workbook) printWorkbook(out, *d.workbook, options);
  if (d.summary) printSummary(out, *d.summary);
  if (d.documentSummary) printSummary(out, *d.documentSummary);
  if (d.encryption) printEncryption(out, *d.encryption);
  // Called whatever the options are, so a brief print includes the findings too. The workbook's
  // texts follow them, apart from its figures above.
  printFindings(out, d);
  if (d.workbook) printWorkbookTexts(out, *d.workbook);
}
