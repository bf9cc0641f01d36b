/*
 * Merges keyword images by copying their sections into growing tables, where each record refers to
 * others by index or pool offset. AddKwFile copies section by section, and AddKwLine renumbers
 * every reference on the way. ApplyPatch comes after all images are added: it writes the tables
 * out as one image, clears the object and rebuilds it from that image with the patches worked in.
 * WriteToStream lays the tables one behind the other after a header. What doesn't fit is collected
 * as problems instead of stopping the merge.
 */
#include "compiler/tkwobj.h"

#include <algorithm>
#include <cstring>

#include "compiler/knownsections.h"
#include "compiler/patchedsection.h"

namespace {

constexpr uint64_t kMaxImage = 256u << 20;  // merged images stay below this size

template <class T>
uint32_t size(const std::vector<T>& table) {
  return static_cast<uint32_t>(table.size());
}

template <class T>
uint64_t bytes(const std::vector<T>& table) {
  return uint64_t{table.size()} * sizeof(T);
}

template <class T>
bool write(BLOCK& out, const std::vector<T>& table) {
  return table.empty() ||
         out.add(reinterpret_cast<const uint8_t*>(table.data()), static_cast<uint32_t>(bytes(table)));
}

std::array<uint8_t, 16> digestAt(const uint8_t* p) {
  std::array<uint8_t, 16> digest;
  std::memcpy(digest.data(), p, digest.size());
  return digest;
}

std::string printable(std::string_view text) {
  constexpr size_t longest = 100;
  std::string shown(text.substr(0, longest));
  // The cast keeps bytes from 0x80 up, as in UTF-8 text, from counting as negative and turning
  // into question marks.
  for (char& c : shown)
    if (static_cast<uint8_t>(c) < ' ') c = '?';
  return shown + (text.size() > longest ? "..." : "");
}

// An image has only the digests of its sections' names. Those that the engine doesn't know are told by their
// first lines.
std::string titleOf(const TQKFILE& image, const TQKSECTION& section) {
  if (const KnownSection* known = knownSection(digestAt(image.text(section.nameOffset, 16).ptr)))
    return '[' + std::string(known->header) + ']';
  if (!section.lineCount || section.hasDigests()) return "a section";
  STR line;
  appendLineText(image, image.lines()[section.firstLine], false, line);
  return "the section of \"" + printable(line) + '"';
}

}  // namespace

void TKwObj::Clean() {
  *this = TKwObj();
}

// `text` must not lie in pool_ itself, since the insertion may move the pool while reading from
// it.
uint32_t TKwObj::AddBlock(TBLOCK text) {
  const uint32_t offset = size(pool_);
  pool_.insert(pool_.end(), text.begin(), text.end());
  return offset;
}

uint64_t TKwObj::ImageSize() const {
  return sizeof(TQKFILE) + bytes(sections_) + bytes(lines_) + bytes(terms_) + bytes(alternatives_) +
         bytes(words_) + bytes(pool_);
}

bool TKwObj::AddKwFile(const TQKFILE* image) {
  // The sum is taken in 64 bits and counts both headers, so it is slightly more than the merged
  // size.
  if (!image || ImageSize() + image->totalSize > kMaxImage) return false;
  for (const TQKSECTION *section = image->sections(), *end = section + image->sectionCount; section != end;
       ++section)
    if (!AddKwSection(image, section))
      Report(images_,
             titleOf(*image, *section) + ": there is one of this name already, which a patch changes");
  ++images_;
  return true;
}

bool TKwObj::AddKwSection(const TQKFILE* image, const TQKSECTION* section) {
  const TBLOCK name = image->text(section->nameOffset, section->nameLength);
  // Patches skip the name check, so several may share a name with each other and with the section
  // they change.
  if (section->flags != kwPatch && !names_.insert(digestAt(name.ptr)).second) return false;

  TQKSECTION record = *section;
  record.nameOffset = AddBlock(name);
  if (section->hasDigests()) {
    record.firstLine = AddBlock(image->text(section->firstLine, section->lineCount * 16));
  } else {
    record.firstLine = size(lines_);
    for (uint32_t i = 0; i < section->lineCount; ++i)
      AddKwLine(*image, image->lines()[section->firstLine + i]);
  }
  sections_.push_back(record);
  origins_.push_back(images_);
  return true;
}

void TKwObj::AddKwLine(const TQKFILE& image, TQKLINE line) {
  // Keeps the old references for reading, while `line` gets its new ones. With 10 terms in the
  // table already, a line whose terms began at 3 now begins at 10.
  const TQKLINE source = line;
  line.id = size(lines_);
  if (line.flags & KWLINEFLAGSTRING) {
    line.first = AddBlock(image.lineText(source));
  } else {
    line.first = size(terms_);
    for (uint32_t t = 0; t < source.count; ++t) {
      TQKTERM term = image.terms()[source.first + t];
      // Must be taken before term.first is overwritten, as it still points into the source image.
      const TQKALT* alternative = image.alternatives() + term.first;
      term.first = size(alternatives_);
      for (uint32_t a = 0; a < term.count; ++a, ++alternative) {
        // The alternative is stored before its words, so the current size of words_ is the index
        // its first word will get.
        alternatives_.push_back({size(words_), alternative->count});
        for (uint32_t w = 0; w < alternative->count; ++w) {
          const TBLOCK word = image.word(image.words()[alternative->first + w]);
          words_.push_back({AddBlock(word), word.len});
        }
      }
      terms_.push_back(term);
    }
  }
  lines_.push_back(line);
}

// Groups the patches by the name they change, then rebuilds the object one regular section at a
// time. The section indexes collected here stay valid in the written image, because WriteToStream
// keeps the order.
bool TKwObj::ApplyPatch() {
  std::map<Digest, std::vector<uint32_t>> patches;  // by the section that they change
  for (uint32_t i = 0; i < sections_.size(); ++i)
    if (sections_[i].flags == kwPatch) patches[digestAt(pool_.data() + sections_[i].nameOffset)].push_back(i);
  if (patches.empty()) return true;

  // The copy gives the rebuild a source that Clean doesn't destroy.
  BLOCK merged;
  if (!WriteToStream(merged)) return false;
  // Saved before Clean, since faults found below are reported under the image that each patch came
  // from.
  const std::vector<uint32_t> origins = std::move(origins_);
  std::vector<Problem> known = std::move(problems_);
  Clean();
  problems_ = std::move(known);

  const TQKFILE& image = *reinterpret_cast<const TQKFILE*>(merged.data());
  for (uint32_t i = 0; i < image.sectionCount; ++i) {
    const TQKSECTION& section = image.sections()[i];
    if (section.flags == kwPatch) continue;
    const auto found = patches.find(digestAt(image.text(section.nameOffset, 16).ptr));
    if (found == patches.end()) {
      AddKwSection(&image, &section);
      continue;
    }
    PatchedSection patched(image, section);
    for (const uint32_t patch : found->second)
      patched.apply(image.sections()[patch], [&](const std::string& fault, const TQKLINE& line) {
        Report(origins[patch], "patch of " + titleOf(image, section) + ": " + printable(fault), false,
               line.id);
      });
    AddPatched(image, section, patched);
    // Whatever is left in the map after the loop has found no section and is reported as an
    // orphan.
    patches.erase(found);
  }
  for (const auto& [name, unused] : patches)
    for (const uint32_t patch : unused)
      Report(origins[patch], "patch of " + titleOf(image, image.sections()[patch]) + ": no such section",
             true, image.sections()[patch].firstLine);
  return true;
}

void TKwObj::AddPatched(const TQKFILE& image, const TQKSECTION& section, const PatchedSection& patched) {
  // Adding the section without lines stores its name and sets firstLine to the current end of the
  // pool or line table. The digests or lines must follow directly, with nothing else added
  // between, to be found from there.
  TQKSECTION empty = section;
  empty.lineCount = 0;
  AddKwSection(&image, &empty);
  // This reference stays valid because the calls below don't add to sections_.
  TQKSECTION& record = sections_.back();
  for (const Digest& digest : patched.digests()) AddBlock({16, digest.data()});
  for (const PatchedSection::Line& line : patched.lines()) {
    AddKwLine(image, *line.record);
    // Lines that came from a patch carry an action, which has no meaning once they belong to a
    // regular section.
    lines_.back().patchAction = 0;
  }
  record.lineCount = static_cast<uint32_t>(patched.digests().size() + patched.lines().size());
}

bool TKwObj::WriteToStream(BLOCK& out) const {
  TQKFILE header{{'Q', 'X', 'K', 'W'}, sizeof(TQKFILE), 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  uint64_t end = sizeof(TQKFILE);
  // Gives each table the next free offset, so the calls must come in the same order as the writes
  // below. With a 60-byte header and one section of 20 bytes, the lines start at 80.
  const auto place = [&](const auto& table, uint32_t& count, uint32_t& offset) {
    count = size(table);
    offset = static_cast<uint32_t>(end);
    end += bytes(table);
  };
  place(sections_, header.sectionCount, header.sectionOffset);
  place(lines_, header.lineCount, header.lineOffset);
  place(terms_, header.termCount, header.termOffset);
  place(alternatives_, header.altCount, header.altOffset);
  place(words_, header.wordCount, header.wordOffset);
  place(pool_, header.poolSize, header.poolOffset);
  header.totalSize = static_cast<uint32_t>(end);

  // The offsets above were cut to 32 bits unchecked; this test rejects the image if the end went
  // past that.
  return end <= UINT32_MAX && out.addSpace(header.totalSize) &&
         out.add(reinterpret_cast<const uint8_t*>(&header), sizeof header) && write(out, sections_) &&
         write(out, lines_) && write(out, terms_) && write(out, alternatives_) && write(out, words_) &&
         write(out, pool_);
}

// Counts capacities, not sizes, because reserved room is held too.
uint32_t TKwObj::Space() const {
  const auto held = [](const auto& table) { return table.capacity() * sizeof(table[0]); };
  return static_cast<uint32_t>(sizeof *this + held(sections_) + held(lines_) + held(terms_) +
                               held(alternatives_) + held(words_) + held(pool_) +
                               names_.size() * sizeof(Digest));
}

uint8_t GetPatchDicoAction(TBLOCK& text) {
  if (text.empty()) return 0;
  const uint8_t first = text.front();
  const bool twice = text.len > 1 && text[1] == first;
  uint8_t action = 0;
  switch (first) {
    case '+':
      action = twice ? patchAppend : patchInsert;
      break;
    case '-':
      action = twice ? patchRemoveToo : patchRemove;
      break;
    case '=':
      // Takes a single sign even when it is doubled: "==a" finds the line "=a".
      text.advance(1);
      return patchFind;
    default:
      return 0;
  }
  text.advance(twice ? 2 : 1);
  return action;
}
