/*
 * Builds one keyword image out of others and applies patch sections to it. Records are copied into
 * growing tables with their offsets rewritten, while names, texts, words and digests go into one
 * byte pool. Images are added first, then patches are applied, then the result is written.
 * Patching writes everything to a temporary image, empties the object and copies the regular
 * sections back one by one, changing each while it is still the last, so that no other section has
 * to move. A step that returns false can leave the tables partly filled.
 */
#include "dictionary/tkwobj.h"

#include <algorithm>
#include <cstring>

namespace {

// These numbers are stored in the patchAction of line records and returned by GetPatchDicoAction,
// so they can't be renumbered on their own.
enum PatchAction : uint8_t { append = 1, insert = 2, removeOne = 3, find = 4, removeToo = 5 };

// Merged images stay below this size: an image whose records share their terms can grow without bound when
// they are copied apart.
constexpr uint64_t kMaxImage = 256u << 20;

template <class T>
uint32_t size(const std::vector<T>& table) {
  return static_cast<uint32_t>(table.size());
}

// Widened before multiplying, so that a large table can't wrap the size round 32 bits.
template <class T>
uint64_t bytes(const std::vector<T>& table) {
  return uint64_t{table.size()} * sizeof(T);
}

template <class T>
bool write(BLOCK& out, const std::vector<T>& table) {
  return table.empty() ||
         out.add(reinterpret_cast<const uint8_t*>(table.data()), static_cast<uint32_t>(bytes(table)));
}

// The counts are compared first; std::equal reads countA items from both ranges and would
// otherwise run past a shorter b.
template <class T>
bool sameRange(uint32_t countA, const T* a, uint32_t countB, const T* b, auto&& same) {
  return countA == countB && std::equal(a, a + countA, b, same);
}

std::array<uint8_t, 16> digestAt(const uint8_t* p) {
  std::array<uint8_t, 16> digest;
  std::memcpy(digest.data(), p, digest.size());
  return digest;
}

}  // namespace

void TKwObj::Clean() {
  *this = TKwObj();
}

// The text must not lie in pool_ itself, as a vector can't insert a range of its own. That is why
// patching reads from a separate image.
uint32_t TKwObj::AddBlock(TBLOCK text) {
  const uint32_t offset = size(pool_);
  pool_.insert(pool_.end(), text.begin(), text.end());
  return offset;
}

uint64_t TKwObj::ImageSize() const {
  return sizeof(TQKFILE) + bytes(sections_) + bytes(lines_) + bytes(terms_) + bytes(alternatives_) +
         bytes(words_) + bytes(pool_);
}

TKwObj::Digest TKwObj::NameOf(const TQKSECTION& section) const {
  return digestAt(pool_.data() + section.nameOffset);
}

bool TKwObj::AddKwFile(const TQKFILE* image) {
  if (!image) return false;
  // Stops at the first section refused. Those copied before it stay, so after false the object
  // holds part of the image until Clean.
  return std::all_of(image->sections(), image->sections() + image->sectionCount,
                     [&](const TQKSECTION& section) { return AddKwSection(image, &section); });
}

bool TKwObj::AddKwSection(const TQKFILE* image, const TQKSECTION* section) {
  const TBLOCK name = image->text(section->nameOffset, section->nameLength);
  const bool patch = section->flags == kwPatch;
  // A patch bears the name of the section it changes, so patches are kept out of names_ and
  // several may share a name.
  if (!patch && !names_.insert(digestAt(name.ptr)).second) return false;

  TQKSECTION record = *section;
  record.nameOffset = AddBlock(name);
  if (section->hasDigests()) {
    // Counted in 64 bits. Once this passes, lineCount * 16 in the next line fits in 32 bits.
    if (uint64_t{section->lineCount} * 16 + ImageSize() > kMaxImage) return false;
    record.firstLine = AddBlock(image->text(section->firstLine, section->lineCount * 16));
  } else {
    record.firstLine = size(lines_);
    const TQKLINE* line = image->lines() + section->firstLine;
    for (uint32_t i = 0; i < section->lineCount; ++i)
      if (!AddKwLine(image, line[i], size(lines_))) return false;
  }
  sections_.push_back(record);
  return true;
}

bool TKwObj::AddKwLine(const TQKFILE* image, const TQKLINE& line, uint32_t index) {
  // For a string line count is the length of its text in bytes; for a pattern it is the number of
  // terms.
  if (ImageSize() + line.count > kMaxImage) return false;
  TQKLINE record = line;
  // Right for a line put at the end. One inserted further up leaves the lines behind it with old
  // ids, which the second copy in ApplyPatch renumbers.
  record.id = index;
  if (line.flags & KWLINEFLAGSTRING) {
    record.first = AddBlock(image->lineText(line));
  } else {
    record.first = size(terms_);
    for (uint32_t t = 0; t < line.count; ++t) {
      TQKTERM term = image->terms()[line.first + t];
      const TQKALT* alternative = image->alternatives() + term.first;
      term.first = size(alternatives_);
      for (uint32_t a = 0; a < term.count; ++a, ++alternative) {
        if (ImageSize() > kMaxImage) return false;
        // The alternative records where its words will begin, so it must be added before them, and
        // nothing else may add words until its loop is done.
        alternatives_.push_back({size(words_), alternative->count});
        for (uint32_t w = 0; w < alternative->count; ++w) {
          const TBLOCK word = image->word(image->words()[alternative->first + w]);
          if (ImageSize() + word.len > kMaxImage) return false;
          words_.push_back({AddBlock(word), word.len});
        }
      }
      terms_.push_back(term);
    }
  }
  // Inserting moves up all lines behind the index, but no section's firstLine is adjusted. An
  // index short of the end is therefore right only within the last section.
  lines_.insert(lines_.begin() + index, record);
  return true;
}

bool TKwObj::ApplyPatch() {
  const auto isPatch = [](const TQKSECTION& section) { return section.flags == kwPatch; };
  const auto firstPatch = std::find_if(sections_.begin(), sections_.end(), isPatch);
  if (firstPatch == sections_.end()) return true;
  // One regular section behind a patch makes the whole call fail, before anything has been
  // changed.
  if (!std::all_of(firstPatch, sections_.end(), isPatch)) return false;

  // Patches of the same name keep the order in which they were added and are applied in that
  // order.
  std::map<Digest, std::vector<uint32_t>> patches;
  for (auto patch = firstPatch; patch != sections_.end(); ++patch)
    patches[NameOf(*patch)].push_back(static_cast<uint32_t>(patch - sections_.begin()));
  const auto regular = static_cast<uint32_t>(firstPatch - sections_.begin());

  BLOCK merged;
  // The image has the sections in the order of sections_, so the indexes collected above are good
  // for it too. It must stay in memory while the sections are copied back.
  if (!WriteToStream(merged)) return false;
  Clean();
  const auto* image = reinterpret_cast<const TQKFILE*>(merged.data());
  for (uint32_t i = 0; i < regular; ++i) {
    if (!AddKwSection(image, image->sections() + i)) return false;
    const auto found = patches.find(NameOf(sections_.back()));
    if (found == patches.end()) continue;
    for (const uint32_t patch : found->second)
      if (!ApplyPatchSection(image, image->sections()[patch])) return false;
    patches.erase(found);
  }
  // Applied patches were erased, so whatever is left names a section that doesn't exist.
  if (!patches.empty()) return false;

  // Once more, to number the lines anew and to leave behind what removed lines held.
  merged.empty();
  if (!WriteToStream(merged)) return false;
  Clean();
  return AddKwFile(reinterpret_cast<const TQKFILE*>(merged.data()));
}

// The target is the last section, so its lines end the line table, and its digests the pool.
bool TKwObj::ApplyPatchSection(const TQKFILE* image, const TQKSECTION& patch) {
  const TQKSECTION& target = sections_.back();
  // Sorts kinds into three groups: 2 for digests, 0 for keywords, 1 for the rest. A patch fits a
  // target of its own group, so strings can't be patched into keywords.
  const auto holds = [](uint16_t kind) {
    return kind == kwDigests || kind == kwSortedDigests ? 2 : kind != kwKeywords;
  };
  if (holds(patch.kind) != holds(target.kind)) return false;
  const TQKLINE* lines = image->lines() + patch.firstLine;
  // Starts at the first line, so an insertion before any find or removal goes to the top of the
  // section.
  uint32_t cursor = target.firstLine;
  return std::all_of(lines, lines + patch.lineCount, [&](const TQKLINE& line) {
    return target.hasDigests() ? ApplyPatchSortedMd5Line(image->lineText(line), line.patchAction)
                               : ApplyPatchLine(image, line, cursor);
  });
}

// The cursor carries over from one patch line to the next. With the lines one, two, three, "=two"
// sets it behind two, "+new" goes there and moves it on, and "+newer" lands behind new.
bool TKwObj::ApplyPatchLine(const TQKFILE* image, const TQKLINE& patch, uint32_t& cursor) {
  TQKSECTION& target = sections_.back();
  switch (patch.patchAction) {
    case append:
    case insert: {
      TQKLINE line = patch;
      // The action is cleared in the copy, since the line is now an ordinary one of its section.
      line.patchAction = 0;
      const bool atCursor = patch.patchAction == insert;
      if (!AddKwLine(image, line, atCursor ? cursor : size(lines_))) return false;
      ++target.lineCount;
      cursor += atCursor;
      return true;
    }
    case removeOne:
    case find:
    case removeToo: {
      // Each search begins at the top of the section, not at the cursor, so patch lines needn't
      // follow the order of the section. The first line that fits is taken.
      const auto line = std::find_if(lines_.begin() + target.firstLine, lines_.end(),
                                     [&](const TQKLINE& l) { return SameLine(image, patch, l); });
      if (line == lines_.end()) return false;
      // Computed before erasing, which makes the iterator invalid. After a removal the cursor
      // stands on the line that followed, so the next insertion fills the gap.
      cursor = static_cast<uint32_t>(line - lines_.begin());
      if (patch.patchAction == find) {
        ++cursor;
      } else {
        lines_.erase(line);
        --target.lineCount;
      }
      return true;
    }
  }
  return false;
}

bool TKwObj::SameLine(const TQKFILE* image, const TQKLINE& patch, const TQKLINE& line) const {
  // A score or flags of 0 in the patch accept any value in the line, except that both must be
  // strings or both patterns. The key has to agree in any case.
  if (patch.key != line.key || (patch.score && patch.score != line.score) ||
      (patch.flags && patch.flags != line.flags) || (patch.flags ^ line.flags) & KWLINEFLAGSTRING)
    return false;
  if (line.flags & KWLINEFLAGSTRING) return image->lineText(patch).equals(Text(line.first, line.count));

  const auto sameWord = [&](const TQKWORD& a, const TQKWORD& b) {
    return image->word(a).equals(Text(b.offset, b.length));
  };
  const auto sameAlternative = [&](const TQKALT& a, const TQKALT& b) {
    return sameRange(a.count, image->words() + a.first, b.count, words_.data() + b.first, sameWord);
  };
  // The two sides index different tables, the patch those of the image and the line those of this
  // object, so records are compared by what they lead to and not by their offsets.
  const auto sameTerm = [&](const TQKTERM& a, const TQKTERM& b) {
    return a.op == b.op && sameRange(a.count, image->alternatives() + a.first, b.count,
                                     alternatives_.data() + b.first, sameAlternative);
  };
  return sameRange(patch.count, image->terms() + patch.first, line.count, terms_.data() + line.first,
                   sameTerm);
}

bool TKwObj::ApplyPatchSortedMd5Line(TBLOCK text, uint8_t action) {
  TQKSECTION& target = sections_.back();
  if (text.len != 16) return false;
  const Digest digest = digestAt(text.ptr);
  // Looks for the first digest not below the wanted one. If all are below it, low ends at
  // lineCount and `place` is the end of the pool.
  uint32_t low = 0, high = target.lineCount;
  while (low < high) {
    const uint32_t middle = low + (high - low) / 2;
    if (digestAt(pool_.data() + target.firstLine + middle * 16) < digest)
      low = middle + 1;
    else
      high = middle;
  }
  const auto place = pool_.begin() + target.firstLine + low * 16;
  // The bound is tested first, as at the end of the pool there is nothing to compare with.
  const bool present = low < target.lineCount && std::equal(digest.begin(), digest.end(), place);
  switch (action) {
    case append:
    case insert:
      // Adding a digest that is there already is refused, as is removing one that isn't. Inserting
      // at `place` keeps the ascending order that the binary searches need.
      if (present) return false;
      pool_.insert(place, digest.begin(), digest.end());
      ++target.lineCount;
      return true;
    case removeOne:
    case removeToo:
      if (!present) return false;
      pool_.erase(place, place + 16);
      --target.lineCount;
      return true;
    case find:
      return present;
  }
  return false;
}

bool TKwObj::WriteToStream(BLOCK& out) const {
  TQKFILE header{{'Q', 'X', 'K', 'W'}, sizeof(TQKFILE), 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  uint64_t end = sizeof(TQKFILE);
  // Gives each table the next free offset. The tables must be written below in the order in which
  // they are placed here, or the offsets in the header point to the wrong ones.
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

  // The limit is tested before anything is written; beyond 32 bits the offsets and totalSize above
  // would have been cut short.
  return end <= UINT32_MAX && out.addSpace(header.totalSize) &&
         out.add(reinterpret_cast<const uint8_t*>(&header), sizeof header) && write(out, sections_) &&
         write(out, lines_) && write(out, terms_) && write(out, alternatives_) && write(out, words_) &&
         write(out, pool_);
}

uint32_t TKwObj::Space() const {
  const auto held = [](const auto& table) { return table.capacity() * sizeof(table[0]); };
  return static_cast<uint32_t>(sizeof *this + held(sections_) + held(lines_) + held(terms_) +
                               held(alternatives_) + held(words_) + held(pool_) +
                               names_.size() * sizeof(Digest));
}

uint8_t GetPatchDicoAction(TBLOCK& text) {
  if (text.empty()) return 0;
  const uint8_t first = text.front();
  // A doubled sign is one action of its own and both characters are taken. For "=" just one is
  // taken, so "==a" leaves "=a" as the text to find. Without an action the text stays as it was.
  const bool twice = text.len > 1 && text[1] == first;
  uint8_t action = 0;
  switch (first) {
    case '+':
      action = twice ? append : insert;
      break;
    case '-':
      action = twice ? removeToo : removeOne;
      break;
    case '=':
      text.advance(1);
      return find;
    default:
      return 0;
  }
  text.advance(twice ? 2 : 1);
  return action;
}
