/*
 * Loads the host's files and the caller's text into one buffer, notes where each ends, and then
 * runs a fresh Reader over each slice, the caller's last. A Reader goes line by line: a heading
 * decides whether the lines below are settings or entries of a black or white list, and what
 * stands before any heading is a profile word. Lists and profile words add up over the sources,
 * while a setting given again replaces the earlier value. Faults go to problems and don't stop the
 * other sources.
 */
#include "dictionary/qxconfig.h"

#include "core/compare.h"
#include "dictionary/hostfile.h"

namespace {

// Later files add to the earlier ones.
enum class Sort : uint8_t { profile, lists, caller };
constexpr struct {
  const char* path;
  Sort sort;
} kFiles[] = {{"/etc/fenmor/ostrel/profile.txt", Sort::profile},
              {"/etc/ostrel/profile", Sort::profile},
              {"profile", Sort::profile},
              {"/etc/ostrel/blacklist/current.conf", Sort::lists},
              {"/etc/ostrel/current.conf", Sort::lists},
              {"current.conf", Sort::lists}};
constexpr std::string_view kFolder = "/etc/ostrel/";

// The lists of a kind are [black...] and [white...]; the name alone stands for the black one.
struct Lists {
  const char* name;
  // A kind has either both tables or both pattern lists: addEntry takes a null table to mean that
  // the entry goes to a pattern list.
  HASHFILE QxConfig::*blackTable;
  HASHFILE QxConfig::*whiteTable;
  PatternList QxConfig::*black = nullptr;
  PatternList QxConfig::*white = nullptr;
};
// addEntry casts a row's index to ListKind, so the rows must keep the order of that enum: ip is
// row 6 in both.
constexpr Lists kLists[] = {
    // by ListKind
    {"domain", &QxConfig::blackDomains, &QxConfig::whiteDomains},
    {"qxpattern", &QxConfig::blackPatterns, &QxConfig::whitePatterns},
    {"url", nullptr, nullptr, &QxConfig::blackUrls, &QxConfig::whiteUrls},
    {"from", nullptr, nullptr, &QxConfig::blackFroms, &QxConfig::whiteFroms},
    {"subject", nullptr, nullptr, &QxConfig::blackSubjects, &QxConfig::whiteSubjects},
    {"header", nullptr, nullptr, &QxConfig::blackHeaders, &QxConfig::whiteHeaders},
    {"ip", nullptr, nullptr, &QxConfig::blackIps, &QxConfig::whiteIps},
};

constexpr struct {
  const char* key;
  STR QxConfig::*value;
} kSettings[] = {{"livelist_proxy", &QxConfig::livelistProxy},
                 {"livelist_dir", &QxConfig::livelistDir},
                 {"openssl_certs", &QxConfig::opensslCerts},
                 {"internal_compile_log", &QxConfig::internalCompileLog},
                 {"qxgni_mixing", &QxConfig::qxgniMixing}};

constexpr size_t kMostProblems = 200;  // that are told: a file may be anything

// Whether a line has a variable or a command of a script. Other tools have files called profile, too, such as
// the shell.
bool isOfScript(TBLOCK line) {
  const int64_t sign = line.find('$');
  // Without a sign, or with one at the very end, nothing is left behind it, and front isn't asked
  // of an empty block. A price such as $5 doesn't count, since a digit follows.
  const TBLOCK behind = line.from(sign < 0 ? line.len : static_cast<uint32_t>(sign) + 1);
  return !behind.empty() &&
         (BitChars[behind.front()] & bitAlpha || behind.front() == '(' || behind.front() == '{');
}

// Whether a blank or semicolon stands in what looks like words, not like a name such as "Jo & Co (Nord)".
bool hasSeveralWords(TBLOCK line) {
  while (!line.empty()) {
    const TBLOCK word = TBLOCK::BlockBeforeChar(line, ',', true);
    // In "A,B_1 # note" the part A has no blank, but "B_1 # note" has two and nothing that a bare
    // name couldn't have beside them, so the line is told.
    if ((word.any(bitWhiteSpace) || word.find(';') >= 0) && std::ranges::all_of(word, [](uint8_t c) {
          return BitChars[c] & (bitDomain | bitWhiteSpace) || c == '_' || c == '#' || c == ';';
        }))
      return true;
  }
  return false;
}

// Reads one file, or the caller's text. Each begins anew, whatever list the one before ended in.
class Reader {
 public:
  Reader(QxConfig& config, std::string name, Sort sort, const QxConfig::EntryCheck& check)
      : config_(config), name_(std::move(name)), sort_(sort), check_(check) {}

  void read(TBLOCK text) {
    line_ = 1;
    // Without an LF the whole text would pass as one line, and a note at its start would hide all
    // entries behind it.
    if (text.find('\n') < 0 && text.trimmed().find('\r') >= 0)
      return report("lines end in CR alone, not in LF");
    // isProfile moves through its own copy of the block, so the loop below starts at the first
    // line again.
    if (sort_ == Sort::profile && !isProfile(text)) return;
    for (line_ = 1; !text.empty(); ++line_) {
      const TBLOCK line = contentOf(text);
      if (line.empty()) continue;
      if (line.front() == '[') {
        if (!readHeading(line)) reportHeading(line);
        continue;
      }
      // Settings and lines under an unknown heading count as well, though the latter match no
      // branch below and are dropped.
      ++config_.lineCount;
      if (heading_ == words)
        addProfile(line);
      else if (heading_ == settings)
        readSetting(line);
      else if (heading_ == list)
        addEntry(line);
    }
  }

 private:
  // The next line without blanks around it; empty for a comment.
  static TBLOCK contentOf(TBLOCK& text) {
    const TBLOCK whole = TBLOCK::BlockNextLine(text);
    // The trimming takes A0 for a blank but leaves the C2 before it, which the loop then removes.
    // A C2 with another byte behind it is kept as a letter. The end of whole bounds the look at
    // that next byte.
    TBLOCK line = whole.trimmed();
    // Half of a no-break space in UTF-8, as web pages have it.
    while (!line.empty() && line.end() < whole.end() && line.back() == 0xC2 && *line.end() == 0xA0)
      line = line.first(line.len - 1).trimmed();
    return line.empty() || line.front() == '#' ? TBLOCK{} : line;
  }

  // Whether there are words up to the first list, if there is one.
  bool isProfile(TBLOCK text) {
    // A known heading ends the search, so a dollar sign in a list's entry does no harm. An unknown
    // one doesn't. As readHeading changes heading_, it is set back to words afterwards.
    for (line_ = 1; !text.empty(); ++line_) {
      const TBLOCK line = contentOf(text);
      if (!line.empty() && line.front() == '[' && readHeading(line)) break;
      if (!isOfScript(line)) continue;
      report("a script, so nothing of this file is used");
      return false;
    }
    heading_ = words;
    return true;
  }

  bool readHeading(TBLOCK line) {
    // Set first, so that lines below a misspelt heading are dropped instead of joining the list
    // before it.
    heading_ = unknown;
    if (syntax::isSame(line, "[common]")) heading_ = settings;
    for (const Lists& lists : kLists)
      for (const char* colour : {"", "black", "white"})
        if (syntax::equal(line, toBlock('[' + std::string(colour) + lists.name + ']'))) {
          heading_ = list;
          lists_ = &lists;
          isWhite_ = *colour == 'w';
        }
    return heading_ != unknown;
  }

  void reportHeading(TBLOCK line) {
    std::string text(line.first(100).view());
    if (line.back() != ']')
      return report(text +
                    ": no list, so what follows isn't used; an entry needs a star in place of the bracket");
    text += ": no list has this name, so what follows isn't used; there are [common]";
    for (const Lists& lists : kLists)
      text.append(" [white").append(lists.name).append("] [black").append(lists.name) += ']';
    report(text);
  }

  void addProfile(TBLOCK line) {
    if (sort_ == Sort::lists)
      report("no list's name stands above this line: it counts as a profile word");
    else if (hasSeveralWords(line))
      report(std::string(line.first(100).view()) +
             ": counts as one word; each, and each remark, needs its own line");
    if (!config_.profiles.empty()) config_.profiles += ',';
    TBLOCK::AppendBlockToStr(line, config_.profiles);
  }

  void readSetting(TBLOCK line) {
    TBLOCK value = line;
    // Splits at the first sign only: "livelist_dir = /a=b" gives the value "/a=b".
    const TBLOCK key = TBLOCK::BlockBeforeChar(value, '=', true);
    if (syntax::isSame(key, "realtime")) {
      if (syntax::isSame(value, "disable"))
        config_.realtime = false;
      else if (!syntax::isSame(value, "enable"))
        report("realtime is enable or disable");
      return;
    }
    std::string known = "realtime";
    for (const auto& setting : kSettings) {
      // The old value is cleared because the call below it appends. An empty value thus erases
      // what an earlier line or file had set.
      if (syntax::isSame(key, setting.key)) {
        (config_.*setting.value).clear();
        return TBLOCK::AppendBlockToStr(value, config_.*setting.value);
      }
      known.append(" ").append(setting.key);
    }
    report(std::string(key.first(100).view()) + ": no setting has this name; there are " + known);
  }

  void addEntry(TBLOCK entry) {
    if (const auto table = isWhite_ ? lists_->whiteTable : lists_->blackTable)
      (config_.*table).insert(entry);
    else
      (config_.*(isWhite_ ? lists_->white : lists_->black)).append(entry);
    // The entry is in its list already: a fault found by the check is told but doesn't remove it.
    if (!check_) return;
    if (const std::string fault = check_(static_cast<ListKind>(lists_ - kLists), entry); !fault.empty())
      report(std::string(entry.first(100).view()) + ": " + fault);
  }

  void report(const std::string& text) {
    // After 200 problems one last message is added. That makes 201, which fits neither branch, so
    // later ones are dropped. Files that Init couldn't load count towards the limit, too.
    if (config_.problems.size() < kMostProblems)
      config_.problems.push_back(name_ + ':' + std::to_string(line_) + ": " + text);
    else if (config_.problems.size() == kMostProblems)
      config_.problems.push_back(name_ + ": there is more that can't be used");
  }

  QxConfig& config_;
  const std::string name_;
  const Sort sort_;
  const QxConfig::EntryCheck& check_;
  enum { words, settings, list, unknown } heading_ = words;
  const Lists* lists_ = nullptr;
  bool isWhite_ = false;
  uint32_t line_ = 0;
};

}  // namespace

void QxConfig::Init(const char* text, const EntryCheck& check, const char* folder) {
  Clear();
  struct Source {
    std::string name;
    Sort sort;
    // An offset, not a pointer, since text_ may move while it grows.
    uint32_t end;
  };
  std::vector<Source> sources;  // entries view the text: it is complete before they are read
  for (const auto& file : kFiles) {
    std::string path = file.path;
    // With the folder "new", "/etc/ostrel/profile" becomes "new/profile". An absolute path outside
    // kFolder, such as the first in kFiles, stays as it is.
    if (folder && path.starts_with(kFolder))
      path.replace(0, kFolder.size(), std::string(folder) + '/');
    else if (folder && path.front() != '/')
      continue;
    // The flag is true for files of the working directory only. A relative folder also gives paths
    // without a leading slash, hence the second condition.
    const HostFile result = loadHostFile(path.c_str(), path.front() != '/' && !folder, text_);
    if (result != HostFile::loaded && result != HostFile::missing)
      problems.push_back(faultOf(path.c_str(), result));
    sources.push_back({path, file.sort, text_.length()});
  }
  if (text) text_.add(toBlock(text));
  sources.push_back({"configuration", Sort::caller, text_.length()});
  uint32_t begin = 0;
  for (const Source& source : sources) {
    // Sources that end at 10 and 15 give the slices 0 to 10 and 10 to 15. So a file whose last
    // line has no LF doesn't run into the next one's first line.
    Reader(*this, source.name, source.sort, check).read(text_.block().first(source.end).from(begin));
    begin = source.end;
  }
}

// A white entry for a Subject line ignores accents as the subject lists do; in other headers a
// sender whose name differs by an accent must not profit from it.
bool QxConfig::matchesWhiteLine(TBLOCK line, TBLOCK pattern) {
  return syntax::beginsWith(line, "Subject:") ? TBLOCK::BlockMatchBuf(line, pattern)
                                              : syntax::matchBuf(line, pattern);
}

void QxConfig::Clear() {
  for (HASHFILE* table : {&blackDomains, &whiteDomains, &blackPatterns, &whitePatterns}) table->clear();
  blackDomains.flags = whiteDomains.flags = HASHTAB::lower;
  for (const Lists& lists : kLists)
    for (const auto list : {lists.black, lists.white})
      if (list) (this->*list).empty();
  for (const auto& setting : kSettings) (this->*setting.value).clear();
  profiles.clear();
  problems.clear();
  lineCount = 0;
  realtime = true;
  // Entries view this text, so it may go only together with the lists. Init also counts its
  // offsets from 0 and needs the buffer empty.
  text_.empty();
}
