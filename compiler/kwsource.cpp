/*
 * Turns source text into a keyword image and gathers reports that name where each fault stands.
 * Adding a source only runs the preprocessor, which appends to text_, values_ and its own list of
 * places, one for each line put out. compile then splits text_ into sections, moves points to the
 * lines they belong to, puts patches last and hands the sections to a TKwObj. Sections are views
 * into text_ and scoredLines_, so those bytes must stay put meanwhile. Call compile once, after
 * the sources: it appends to linePlaces_ and sections_, whose indexes follow the image.
 */
#include "compiler/kwsource.h"

#include <algorithm>
#include <cstring>
#include <string_view>

namespace {

bool isAscii(TBLOCK text) {
  return std::all_of(text.begin(), text.end(), [](uint8_t c) { return c < 0x80; });
}

}  // namespace

// Maps each byte through the table in place. The cast to uint8_t keeps bytes from 0x80 up from
// becoming negative indexes where char is signed.
std::string KwSource::folded(TBLOCK name) {
  std::string out(name.view());
  for (char& c : out) c = static_cast<char>(TBLOCK::LowerConvTable[static_cast<uint8_t>(c)]);
  return out;
}

void KwSource::addFile(const char* path) {
  // Taken before the preprocessor runs, the number of places so far is the index of this source's
  // first line.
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
  // Conditions may stay open from one source to the next, so a missing $endif can be told only now
  // that all are in.
  for (const Place begin : preprocessor_.openConditions()) report(begin, "missing $endif");

  std::vector<Section> sections = split(TBLOCKVECT(text_.block(), false, true));
  givePoints(sections);
  // Stable, so that sections keep their written order on both sides. Patches must come after the
  // plain sections for the check below too: a patch's name in `seen` would otherwise make the
  // section it patches look like a second one.
  std::stable_partition(sections.begin(), sections.end(),
                        [](const Section& s) { return s.sort != Sort::patch; });
  std::map<std::array<uint8_t, 16>, Place> seen;
  TKwObj compiled;
  compiled.values = values_;
  for (const Section& section : sections) {
    const SectionName name(NameWithoutKind(section.name));
    // The key leaves out the kind, so "[#A]" and "[^a]" collide. emplace keeps the first entry,
    // whose place the report then names.
    const auto [first, isNew] = seen.emplace(name.digest(), section.place);
    if (!name.valid())
      report(section.place, "not a section's name");
    else if (!isNew && section.sort != Sort::patch)
      report(section.place,
             "section " + std::string(section.name.view()) + " is also in " + place(first->second));
    else
      compileSection(section, compiled);
  }
  image.empty();
  // There is no source line to blame here, so the place is just "image". It counts as an error and
  // makes failed() true.
  if (!compiled.WriteToStream(image)) reports_.push_back({"image", "too big"});
}

// Line i of the text was written at places()[i], as the preprocessor adds both together.
std::vector<KwSource::Section> KwSource::split(const TBLOCKVECT& lines) {
  std::vector<Section> sections;
  auto start = starts_.begin();
  bool inside = false;
  for (uint32_t i = 0; i < lines.count(); ++i) {
    // Ends the section of the source before. Sources that gave no lines have equal starts, and the
    // loop passes them all at once.
    for (; start != starts_.end() && *start <= i; ++start) inside = false;
    const TBLOCK line = lines[i];
    const Place where = preprocessor_.places()[i];
    if (!isAscii(line)) report(where, "not ASCII: only Windows-1252 would be understood", false);
    if (line.front() == '[') {
      inside = true;
      // A lone "[" doesn't end in "]", so the length is at least 2 when 2 is subtracted. Without
      // the bracket the name stays empty, and compile reports it.
      TBLOCK name = line.back() == ']' ? TBLOCK{line.len - 2, line.ptr + 1}.trimmed() : TBLOCK{};
      Sort sort = Sort::plain;
      // At most one prefix is taken: "[patch points A]" is a patch of "points A". The match heeds
      // case, so "[Patch Notes]" is a plain section.
      for (const auto& [prefix, other] :
           {std::pair("patch ", Sort::patch), std::pair("points ", Sort::points)})
        if (sort == Sort::plain && TBLOCK::IsBlockPrefixedByStr(name, prefix, true)) {
          sort = other;
          name = name.from(static_cast<uint32_t>(strlen(prefix))).leftTrimmed();
        }
      sections.push_back({name, sort, where, {}, {}});
    } else if (inside) {
      sections.back().lines.append(line);
      sections.back().places.push_back(where);
    } else {
      report(where, "line outside of a section");
    }
  }
  return sections;
}

KwSource::Points KwSource::takePoints(std::vector<Section>& sections) {
  Points points;
  for (const Section& section : sections) {
    if (section.sort != Sort::points) continue;
    const std::string name = section.foldedName();
    // A patch section of that name doesn't count, since givePoints passes patches over.
    if (std::ranges::none_of(sections, [&](const Section& other) {
          return other.sort == Sort::plain && other.foldedName() == name;
        }))
      report(section.place, "no section " + std::string(section.name.view()) + " in these sources", false);
    for (uint32_t i = 0; i < section.lines.count(); ++i) {
      const std::string_view line = section.lines[i].view();
      // Without a ">" this is npos + 1, which is 0. For "<5>a" it is 3: the score is "<5>" and the
      // key "a".
      const size_t end = line.find('>') + 1;
      if (!line.starts_with('<') || !end) {
        report(section.places[i], "no points");
        continue;
      }
      // The first points for a text hold: after "<5>a" a later "<6>a" changes nothing and gets a
      // warning.
      const auto [known, isNew] =
          points[name].emplace(line.substr(end), PointsOfLine{line.substr(0, end), section.places[i]});
      if (!isNew)
        report(section.places[i], "has points in " + place(known->second.place) + " already", false);
    }
  }
  // The map's views point to the source text and not into the sections, so they outlive this.
  std::erase_if(sections, [](const Section& section) { return section.sort == Sort::points; });
  return points;
}

void KwSource::givePoints(std::vector<Section>& sections) {
  const Points points = takePoints(sections);
  for (Section& section : sections) {
    const auto known = points.find(section.foldedName());
    if (known == points.end() || section.sort == Sort::patch) continue;
    const bool isRules = section.name.view().starts_with('^');
    // A keyword section has no kind character, so nothing was cut off its name.
    const bool isKeywords = NameWithoutKind(section.name).len == section.name.len;
    TBLOCKVECT lines;
    for (uint32_t i = 0; i < section.lines.count(); ++i) {
      std::string_view line = section.lines[i].view();
      // The backslash kept the preprocessor or split from taking the line for something else.
      // Points are written without it: "\#+meds" is looked up as "#+meds".
      if (line.size() > 1 && line[0] == '\\' && strchr("#$[", line[1])) line.remove_prefix(1);
      // Without a ")" the length is npos + 1, so 0, and there are no options. "(~+) meds" gives
      // "(~+)" and the text "meds", looked up as "(~+)meds".
      const std::string options(line.substr(0, isKeywords && line.starts_with('(') ? line.find(')') + 1 : 0));
      const std::string text(toBlock(line.substr(options.size())).leftTrimmed().view());
      const auto found = known->second.find(options + text.substr(0, isRules ? text.find(':') : text.npos));
      // Asked first, because a line with its own score isn't in the map under that text and would
      // be reported as having none.
      if (text.starts_with('<')) {
        lines.append(section.lines[i]);
      } else if (found == known->second.end()) {
        report(section.places[i], "has no points: write some in front of it, or have them learned", false);
        lines.append(section.lines[i]);
      } else {
        // The score goes between options and text, as in "(~+)<9>meds". A deque doesn't move its
        // strings when it grows, so the blocks made from earlier ones stay valid.
        scoredLines_.push_back(options + std::string(found->second.score) + text);
        lines.append(toBlock(scoredLines_.back()));
      }
    }
    // Each line was replaced by one line, so `places` still fits by index.
    section.lines = lines;
  }
}

void KwSource::compileSection(const Section& section, TKwObj& image) {
  const bool patch = section.sort == Sort::patch;
  // Returns before anything is added, so that sections_ stays in step with the image.
  if (patch && !section.lines.count()) return report(section.place, "patch section without lines");
  const uint32_t before = image.lineCount();
  image.AddSection(section.name, section.lines, patch);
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
        // A dropped line is not in the image and must get no entry in linePlaces_, or the places
        // of all later lines would be off by one.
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

// Useful only after compile, which fills sections_.
bool KwSource::hasSectionOrGroup(TBLOCK name) const {
  const std::string wanted = folded(name);
  return std::ranges::any_of(sections_, [&](const CompiledSection& compiled) {
    // Sub-groups stand behind their group's name and a backslash.
    const std::string& section = compiled.name;
    const size_t at = section.find_last_of('\\') + 1;
    // For "b" the sections "b", "a\b" and "b-words" match, but "bc" doesn't. The comparison of
    // whole names lets a name with its group, "a\b", match too.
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
