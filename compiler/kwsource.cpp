#include "compiler/kwsource.h"

#include <algorithm>

namespace {

bool isAscii(TBLOCK text) {
  return std::all_of(text.begin(), text.end(), [](uint8_t c) { return c < 0x80; });
}

}  // namespace

std::string KwSource::folded(TBLOCK name) {
  std::string out(name.view());
  for (char& c : out) c = static_cast<char>(TBLOCK::LowerConvTable[static_cast<uint8_t>(c)]);
  return out;
}

void KwSource::addFile(const char* path) {
  starts_.push_back(preprocessor_.places().size());
  preprocessor_.Process(path, text_, values_);
}

void KwSource::addText(TBLOCK text, const std::string& name) {
  starts_.push_back(preprocessor_.places().size());
  preprocessor_.ProcessText(text, name, text_, values_);
}

void KwSource::compile(BLOCK& image) {
  for (const TPreProcessor::Fault& fault : preprocessor_.faults())
    report(fault.place, fault.text, fault.isError);
  for (const Place begin : preprocessor_.openConditions()) report(begin, "missing $endif");

  std::vector<Section> sections = split(TBLOCKVECT(text_.block(), false, true));
  std::stable_partition(sections.begin(), sections.end(), [](const Section& s) { return !s.patch; });
  std::map<std::array<uint8_t, 16>, Place> seen;
  TKwObj compiled;
  compiled.values = values_;
  for (const Section& section : sections) {
    const SectionName name(NameWithoutKind(section.name));
    const auto [first, isNew] = seen.emplace(name.digest(), section.place);
    if (!name.valid())
      report(section.place, "not a section's name");
    else if (!isNew && !section.patch)
      report(section.place,
             "section " + std::string(section.name.view()) + " is also in " + place(first->second));
    else
      compileSection(section, compiled);
  }
  image.empty();
  if (!compiled.WriteToStream(image)) reports_.push_back({"image", "too big"});
}

std::vector<KwSource::Section> KwSource::split(const TBLOCKVECT& lines) {
  std::vector<Section> sections;
  auto start = starts_.begin();
  bool inside = false;
  for (uint32_t i = 0; i < lines.count(); ++i) {
    for (; start != starts_.end() && *start <= i; ++start) inside = false;
    const TBLOCK line = lines[i];
    const Place where = preprocessor_.places()[i];
    if (!isAscii(line)) report(where, "not ASCII: only Windows-1252 would be understood", false);
    if (line.front() == '[') {
      inside = true;
      TBLOCK name = line.back() == ']' ? TBLOCK{line.len - 2, line.ptr + 1}.trimmed() : TBLOCK{};
      const bool patch = TBLOCK::IsBlockPrefixedByStr(name, "patch ", true);
      if (patch) name = name.from(6).leftTrimmed();
      sections.push_back({name, patch, where, {}, {}});
    } else if (inside) {
      sections.back().lines.append(line);
      sections.back().places.push_back(where);
    } else {
      report(where, "line outside of a section");
    }
  }
  return sections;
}

void KwSource::compileSection(const Section& section, TKwObj& image) {
  if (section.patch && !section.lines.count()) return report(section.place, "patch section without lines");
  const uint32_t before = image.lineCount();
  image.AddSection(section.name, section.lines, section.patch);
  sections_.push_back({folded(NameWithoutKind(section.name)), section.place});

  std::vector<bool> dropped(section.places.size());
  for (const TKwObj::Remark& remark : image.remarks()) {
    const Place where = section.places[remark.line];
    switch (remark.what) {
      case TKwObj::Remark::unreadScore:
        report(where, "score not read, it stays in the text", false);
        break;
      case TKwObj::Remark::unreadOptions:
        report(where, "options not read, they stay in the text", false);
        break;
      case TKwObj::Remark::lateOptions:
        report(where, "the letters in parentheses stand before the score", false);
        break;
      case TKwObj::Remark::blankInFront:
        report(where, "a blank in front makes it text", false);
        break;
      case TKwObj::Remark::noText:
        report(where, "nothing to look for", false);
        break;
      case TKwObj::Remark::droppedLine:
        dropped[remark.line] = true;
        report(where, "malformed bytes");
        break;
      case TKwObj::Remark::noPatchAction:
        report(where, "a patch line begins with +, ++, -, -- or =");
        break;
    }
  }
  if (image.lineCount() == before) return;  // sorted digests have no lines
  for (size_t i = 0; i < section.places.size(); ++i)
    if (!dropped[i]) linePlaces_.push_back(section.places[i]);
}

bool KwSource::hasSectionOrGroup(TBLOCK name) const {
  const std::string wanted = folded(name);
  return std::ranges::any_of(sections_, [&](const CompiledSection& compiled) {
    // Sub-groups stand behind their group's name and a backslash.
    const std::string& section = compiled.name;
    const size_t at = section.find_last_of('\\') + 1;
    return section == wanted ||
           (section.compare(at, wanted.size(), wanted) == 0 &&
            (section.size() == at + wanted.size() || section[at + wanted.size()] == '-'));
  });
}

bool KwSource::failed() const {
  return std::any_of(reports_.begin(), reports_.end(), [](const KwReport& r) { return r.error; });
}

std::string KwSource::place(Place place) const {
  std::string text = preprocessor_.files()[place.file];
  if (place.line) text += ":" + std::to_string(place.line);
  return text;
}

void KwSource::report(Place where, std::string text, bool error) {
  reports_.push_back({place(where), std::move(text), error});
}
