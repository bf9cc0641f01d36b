// Learns the points of a word group from mail.
//
// The group's rules and words are scanned for with the engine itself, in the place that the group has in the
// dictionary. Its points are then those of a logistic regression, one weight after the other, drawn to those
// learned before, or to what a line has without any evidence. It sums up as the engine does: the worst
// block of a text, so many points for a message from its words at most, and the strongest of its claims.
// Everyday words and pairs of them it chooses by itself, from lists of a language's words.
#include <getopt.h>
#include <ostrel.h>
#include <signal.h>
#include <stdlib.h>

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <map>
#include <mutex>
#include <numeric>
#include <sstream>
#include <string>
#include <syncstream>
#include <thread>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "compiler/kwsource.h"
#include "core/charset.h"
#include "dictionary/wordgroup.h"
#include "engine/trial.h"
#include "tools/mailboxfile.h"
#include "tools/outputfile.h"

namespace {

namespace fs = std::filesystem;

constexpr int kMark = 10000;     // a line's score while the mail is scanned: this and its number
constexpr double kFires = 99.5;  // points
constexpr double kScale = 12;    // points that make spam e times as likely
// Messages that must speak for a step of kScale points: away from what a line has without any evidence, and
// from points that were learned from the mail of many.
constexpr double kDraw = 25, kTrust = 40;
// So much mail of each kind, whole and cut, may move the latter. With more of it, other people's honest mail
// begins to suffer.
constexpr double kMostNew = 200;
// Other honest mail than this differs from it: so many points more are needed than it would take.
constexpr double kMargin = 16;
// That an everyday word or pair must stand in, of two folders at least, and the pairs that are tried.
constexpr uint32_t kLeastMails = 5, kLeastForPairs = 25, kMostPairs = 6000;
constexpr size_t kParts = 5;  // of the texts, of which each in turn is taken for unseen mail
// A letter can be short: each is learned from as if it ended after so many words, too.
constexpr uint32_t kShortest = 18, kShort = 45;

// What a line has without any evidence, and the most that it may get. A single trait or word is no proof, and
// whoever sends spam can claim what speaks for a message.
struct Limits {
  double start, most;
};
constexpr Limits kRule = {14, 50}, kHonestRule = {24, 40}, kClaim = {8, 12}, kWord = {3, 20},
                 kPhrase = {8, 20}, kEveryday = {0, 12};

constexpr double kLeastHonest = 3;  // what speaks for a message never falls silent

// Behind a line that may not get what others do; behind what speaks for a message, 0.
constexpr std::string_view kBound = "; at most ";

// A line of the group.
struct Line {
  size_t place;               // in the sources
  std::string options, text;  // the letters in parentheses, and what stands behind the points
  double low, high, start;    // of its points
  bool written = false;       // by people
  bool everyday = false;      // chosen by this program
  bool rule = false;
  std::string section = {};  // its header
  std::string claims = {};   // the section's name, if only its strongest rule counts
  double points = 0;
};

struct Found {
  uint32_t line;
  float times;
};

struct Message {
  std::string name, path;
  uint64_t start, length;  // in the file
  size_t folder;
  size_t part = 0;                  // of the texts
  bool known = false;               // as spam, without the group
  bool cut = false;                 // to its first words
  std::vector<uint32_t> text = {};  // its words
  std::vector<Found> rules = {};
  std::vector<std::vector<Found>> blocks = {};  // the words of each block of the text
};

struct Folder {
  std::string path;
  bool spam;
  double weight = 1;
};

[[noreturn]] void fail(const std::string& text) {
  std::cerr << "ostrel-learn: " << text << '\n';
  exit(1);
}

// The group's sources, and its lines.
class Group {
 public:
  // What people wrote in front of a line holds. With `fresh` the points learned before are forgotten.
  Group(const std::vector<std::string>& paths, bool fresh) : fresh_(fresh) {
    std::unordered_map<std::string, double> learned;  // by the section's header, and the line
    std::vector<std::pair<std::string, double>> everyday;
    for (const std::string& path : paths) read(path, learned, everyday);
    if (name.empty()) fail(paths.front() + " has no section \"[^NAME-GroupRegex]\"");

    std::unordered_set<std::string> parts, claims;  // sections that the group's lists name
    std::string header, section;
    for (const std::string& text : source_)
      if (text.starts_with('['))
        header = text;
      else if (header.starts_with("[&" + name + '-') && !text.empty())
        (header.ends_with("-Claims]") ? claims : parts).insert(text);
    namesEveryday_ = parts.contains(name + "-Everyday");
    for (size_t i = 0; i < source_.size(); ++i) {
      const std::string& text = source_[i];
      if (text.starts_with('[')) {
        header = text.substr(0, text.find(']') + 1);
        section = header.substr(0, header.size() - 1).substr(header.starts_with("[^") ? 2 : 1);
      } else if (!text.empty() && !strchr(";#$", text.front()) &&
                 (section.starts_with(name + '-') || parts.contains(section) || claims.contains(section))) {
        addLine(i, header, claims.contains(section) ? section : "", learned);
      }
    }
    if (lines.empty()) fail("the group has no lines");
    Line& front = lines.front();  // the sum begins there
    if (front.written) fail('"' + front.text + "\", where the sum begins, has points of its own");
    const auto before = learned.find(front.section + keyOf(front));
    front.low = -200;
    front.high = front.start = 0;
    // It tells how much of all mail is spam. Few know that of theirs, and the mail at hand doesn't say.
    if (!fresh && before != learned.end()) front.low = front.high = front.start = before->second + kMargin;
    for (const auto& [word, points] : everyday) addEveryday(word, points);
  }

  // Takes these for the group's everyday words.
  void setEveryday(const std::vector<std::string>& words) {
    if (!namesEveryday_)
      fail("the group has no list \"[&" + name + "-Words]\" with \"" + name + "-Everyday\"");
    std::unordered_map<std::string, double> known;
    for (const Line& line : lines)
      if (line.everyday) known.emplace(line.text, line.start);
    std::erase_if(lines, [](const Line& line) { return line.everyday; });
    std::unordered_set<std::string> taken;  // by lines that people wrote, and the pairs in them
    for (const Line& line : lines) {
      if (line.rule) continue;
      std::istringstream reader(line.text);
      std::string before;
      for (std::string word; reader >> word; before = word) {
        word.resize(std::min(word.size(), word.find_first_of("&*")));
        if (!before.empty()) taken.insert(before + ' ' + word);
      }
      if (line.text.find(' ') == line.text.npos) taken.insert(before);
    }
    for (const std::string& word : words)
      if (!taken.contains(word)) addEveryday(word, known[word]);
  }

  // All sources in one, in which each line has its number behind kMark for its score.
  std::string marked() const {
    std::string text;
    size_t next = 0;
    const auto add = [&] {
      text += lines[next].options + '<' + std::to_string(kMark + next) + '>' + lines[next].text;
    };
    for (size_t i = 0; i < source_.size(); ++i) {
      if (next < lines.size() && !lines[next].everyday && lines[next].place == i) {
        add();
        ++next;
      } else {
        text += source_[i];
      }
      text += '\n';
    }
    if (next < lines.size()) text += '[' + name + "-Everyday]\n";
    for (; next < lines.size(); ++next) {
      add();
      text += '\n';
    }
    return text;
  }

  // The source that gives the lines their points.
  std::string learned() const {
    std::string text =
        "; Written by \"ostrel-learn\": the points that it learned for the lines of the group \"" + name +
        "\", and the everyday\n; words that it chose. People write theirs in front of the lines "
        "themselves.\n";
    std::string_view section;
    for (const Line& line : lines) {
      const long points = std::lround(line.points);
      if (line.everyday ? !points : line.written) continue;
      if (line.section != section) {
        section = line.section;
        text += line.everyday ? "\n" + line.section + '\n' : "\n[points " + line.section.substr(1) + '\n';
      }
      text += '<' + std::to_string(points) + '>' + keyOf(line) + '\n';
    }
    return text;
  }

  std::string name;
  std::vector<Line> lines;  // the everyday ones last

 private:
  void read(const std::string& path, std::unordered_map<std::string, double>& learned,
            std::vector<std::pair<std::string, double>>& everyday) {
    std::ifstream file(path);
    if (!file) fail(path + " can't be read");
    constexpr std::string_view mark = "[points ";
    std::string points;  // the header of the section that they are for
    bool isEveryday = false;
    for (std::string text; std::getline(file, text);) {
      if (text.starts_with('[')) {
        points = text.starts_with(mark) ? '[' + text.substr(mark.size()) : "";
        isEveryday = text.ends_with("-Everyday]");
        if (const size_t end = text.find("-GroupRegex]");
            points.empty() && text.starts_with("[^") && end != text.npos)
          name = text.substr(2, end - 2);
      }
      const size_t end = text.find('>');
      if (points.empty() && !isEveryday)
        source_.push_back(text);
      else if (text.starts_with('<') && end != text.npos && isEveryday)
        everyday.emplace_back(text.substr(end + 1), atof(text.c_str() + 1));
      else if (text.starts_with('<') && end != text.npos)
        learned.emplace(points + text.substr(end + 1), atof(text.c_str() + 1));
    }
  }

  void addLine(size_t place, const std::string& header, const std::string& claims,
               const std::unordered_map<std::string, double>& learned) {
    const std::string& text = source_[place];
    const bool rule = header.starts_with("[^");
    const size_t options = !rule && text.starts_with('(') ? text.find(')') + 1 : 0;
    const size_t front = std::min(text.find_first_not_of(' ', options), text.size());
    const size_t written = text.substr(front, 1) == "<" ? text.find('>', front) + 1 : 0;
    const size_t begin = written ? written : text.starts_with('\\') ? 1 : front;
    Line line = {place, text.substr(0, options), text.substr(begin), 0, 0, 0};
    if (!rule) line.text.resize(std::min(line.text.size(), line.text.find(';')));
    line.rule = rule;
    line.section = header;
    line.claims = claims;
    line.written = written;
    if (written) {
      line.low = line.high = line.start = atof(text.c_str() + front + 1);
    } else {
      const size_t bound = text.find(kBound);
      const double bounded = bound == text.npos ? HUGE_VAL : atof(text.c_str() + bound + kBound.size());
      const bool honest = bounded == 0, phrase = line.text.find_first_of(" +>,") != text.npos;
      auto [start, most] = !claims.empty() && honest ? kClaim
                           : rule                    ? (honest ? kHonestRule : kRule)
                           : phrase                  ? kPhrase
                                                     : kWord;
      if (!honest && bound != text.npos) most = bounded;
      // What speaks for a message never falls silent: other people's honest mail has nothing else.
      line.low = honest ? -most : 0;
      line.high = honest ? -kLeastHonest : most;
      const auto before = learned.find(header + keyOf(line));
      line.start =
          fresh_ || before == learned.end() ? (honest ? -start : std::min(start, most)) : before->second;
      line.start = std::clamp(line.start, line.low, line.high);
    }
    lines.push_back(std::move(line));
  }

  void addEveryday(const std::string& word, double before) {
    Line line = {0, "", word, -kEveryday.most, kEveryday.most, fresh_ ? kEveryday.start : before};
    line.everyday = true;
    line.section = '[' + name + "-Everyday]";
    lines.push_back(std::move(line));
  }

  // What tells a line from the others of its section.
  static std::string keyOf(const Line& line) {
    return line.rule ? line.text.substr(0, line.text.find(':')) : line.options + line.text;
  }

  const bool fresh_;
  std::vector<std::string> source_;  // without what was learned
  bool namesEveryday_ = false;
};

// A folder with a dictionary: the given one, and in front of it sections that take the place of its own.
class Dictionary {
 public:
  Dictionary(const std::string& image, const std::string& sections) {
    if (!std::ifstream(image)) fail(image + " can't be read");
    KwSource source;
    source.addText(toBlock(sections), "group");
    BLOCK compiled;
    source.compile(compiled);
    for (const KwReport& report : source.reports())
      if (report.error) fail(report.place + ": " + report.text);
    // Contexts are made of files. Nothing ends the program before they are gone.
    sigset_t all, before;
    sigfillset(&all);
    sigprocmask(SIG_BLOCK, &all, &before);
    char path[] = "/tmp/ostrel-learn.XXXXXX";
    if (!mkdtemp(path)) fail("no temporary folder can be made");
    const fs::path folder = path;
    compiled.saveTo((folder / "own.dat").c_str());
    std::error_code error;
    fs::create_symlink(fs::absolute(image), folder / "base.dat", error);
    std::ofstream(folder / "qxpatch.list") << "own.dat\nbase.dat\n";
    context = QxCreateSpeedupContextWith(folder.c_str());
    fs::remove_all(folder, error);
    sigprocmask(SIG_SETMASK, &before, nullptr);
  }
  Dictionary(const Dictionary&) = delete;
  ~Dictionary() { QxReleaseSpeedupContext(context); }

  RO_CONTEXT* context;
};

std::string textOf(const Message& message) {
  std::string text(message.length, '\0');
  std::ifstream file(message.path, std::ios::binary);
  file.seekg(static_cast<std::streamoff>(message.start));
  if (!file.read(text.data(), static_cast<std::streamsize>(text.size()))) text.clear();
  return text;
}

int scan(const Dictionary& dictionary, TQXMSG* buffers, const std::string& text, std::string& fields) {
  constexpr int32_t scripts = QX_ALLOW_EASTERN | QX_ALLOW_ASIAN;
  const QXGLOBALSETUP global = {8, scripts};
  const QXUSERSETUP user = {{20, -100, 200, 0}, scripts};
  QXSCANPARAMS record = {};
  record.size = sizeof record;
  record.message = text.data();
  record.messageLength = static_cast<uint32_t>(text.size());
  record.globalSetup = &global;
  record.userSetup = &user;
  fields.assign(1 << 18, '\0');
  record.fields = fields.data();
  record.fieldsSize = static_cast<int32_t>(fields.size());
  const int status = QxScanMessageWithContexts(&record, dictionary.context, buffers);
  fields.resize(strlen(fields.c_str()));
  return status;
}

// Whether a text begins like a mailbox file or with a header field.
bool isMail(std::string_view text) {
  const size_t name =
      text.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_");
  return text.starts_with("From ") || (name && name != text.npos && text[name] == ':');
}

std::vector<std::string> filesOf(const std::string& folder) {
  std::error_code error, unread;
  if (fs::is_regular_file(folder, unread)) return {folder};
  std::vector<std::string> names;
  for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error))
    if (entry->is_regular_file(unread)) names.push_back(entry->path());
  if (error) fail(folder + ": " + error.message());
  std::ranges::sort(names);
  return names;
}

// The files of each folder. Mail servers keep a folder for spam within that for all mail: what several have
// counts for the innermost alone.
std::vector<std::vector<std::string>> filesOf(const std::vector<Folder>& folders) {
  std::vector<std::vector<std::string>> files;
  for (const Folder& folder : folders) files.push_back(filesOf(folder.path));
  std::vector<size_t> innerFirst(folders.size());  // an inner folder has fewer files, or a longer path
  std::iota(innerFirst.begin(), innerFirst.end(), 0);
  std::ranges::sort(innerFirst, {}, [&](size_t i) {
    return std::pair(files[i].size(), -static_cast<int64_t>(fs::canonical(folders[i].path).native().size()));
  });
  std::unordered_map<std::string, size_t> owners;
  for (const size_t i : innerFirst) {
    std::map<size_t, size_t> taken;  // by folder
    const size_t all = files[i].size();
    std::erase_if(files[i], [&](const std::string& name) {
      std::error_code gone;  // mail moves while servers run
      const fs::path file = fs::canonical(name, gone);
      const size_t owner = owners.emplace(gone ? name : file.native(), i).first->second;
      taken[owner] += owner != i;
      return owner != i;
    });
    for (const auto& [owner, count] : taken)
      if (count)
        std::cerr << folders[i].path << ": " << count << " of " << all << " files count for "
                  << folders[owner].path << " alone\n";
  }
  return files;
}

std::vector<Message> listed(const std::vector<Folder>& folders) {
  std::vector<Message> messages;
  const std::vector<std::vector<std::string>> files = filesOf(folders);
  for (size_t i = 0; i < folders.size(); ++i) {
    const std::vector<std::string>& names = files[i];
    size_t others = 0;  // such as the indexes that servers keep beside the mail
    for (const std::string& name : names) {
      std::ifstream file(name, std::ios::binary);
      const std::string text{std::istreambuf_iterator<char>(file), {}};
      if (!isMail(text)) {
        ++others;
        continue;
      }
      const std::vector<std::string_view> all = messagesIn(text);
      for (const std::string_view& one : all) {
        const std::string number = all.size() > 1 ? ':' + std::to_string(&one - all.data() + 1) : "";
        const auto start = static_cast<uint64_t>(one.data() - text.data());
        messages.push_back({name + number, name, start, one.size(), i});
      }
    }
    if (others == names.size()) fail(folders[i].path + " has no mail");
    if (others)
      std::cerr << folders[i].path << ": " << others << " of " << names.size() << " files are no mail\n";
  }
  return messages;
}

// Calls work(next) on several threads. To them next() gives each number below `count` once, then `count`.
template <class Work>
void share(size_t count, Work work) {
  std::atomic<size_t> taken = 0;
  std::vector<std::jthread> threads(std::max(1u, std::thread::hardware_concurrency() / 2));
  for (std::jthread& thread : threads)
    thread = std::jthread([&] { work([&] { return std::min(taken++, count); }); });
}

// Calls work(message, buffers) for each message, on several threads.
template <class Work>
void forEach(std::vector<Message>& messages, Work work) {
  share(messages.size(), [&](auto next) {
    TQXMSG* buffers = QxCreateMessageContext();
    for (size_t i; (i = next()) < messages.size();) work(messages[i], buffers);
    QxReleaseMessageContext(buffers);
  });
}

// Calls work(i) for each number below `count`, on several threads.
template <class Work>
void inParallel(size_t count, Work work) {
  share(count, [&](auto next) {
    for (size_t i; (i = next()) < count;) work(i);
  });
}

// As the dictionary writes them: small letters without accents. Empty when there are others in it.
std::string plain(TBLOCK word) {
  std::string text;
  for (const uint8_t c : word) {
    const uint8_t letter = TBLOCK::LowerConvTable[c];
    if (letter < 'a' || letter > 'z') return {};
    text += static_cast<char>(letter);
  }
  return text;
}

// The words of a list, a line each. Those that it has with a capital alone are names, in most languages. The
// list's file.
std::string addWords(std::string path, std::unordered_set<std::string>& words,
                     std::unordered_set<std::string>& names) {
  const bool capitals = path.ends_with(":capitals");
  if (capitals) path.resize(path.rfind(':'));
  std::ifstream file(path);
  if (!file) fail(path + " can't be read");
  TCharset charset;
  std::unordered_set<std::string> plainWords, capitalized;
  for (std::string line; std::getline(file, line);) {
    if (line.empty()) continue;
    const bool name = !capitals && isupper(static_cast<unsigned char>(line.front()));
    WBLOCK text = writable(line);
    charset.decode(text, text);
    if (std::string word = plain(text); word.size() > 2)
      (name ? capitalized : plainWords).insert(std::move(word));
  }
  std::erase_if(capitalized, [&](const std::string& word) { return plainWords.contains(word); });
  names.merge(capitalized);
  words.merge(plainWords);
  return path;
}

// The words of all messages, by numbers.
class Vocabulary {
 public:
  uint32_t number(const std::string& word) {
    const auto [entry, isNew] = numbers_.emplace(word, words_.size());
    if (isNew) words_.push_back(word);
    return entry->second;
  }
  const std::string& word(uint32_t number) const { return words_[number]; }
  size_t size() const { return words_.size(); }

 private:
  std::unordered_map<std::string, uint32_t> numbers_;
  std::vector<std::string> words_;
};

// Finds the words of each message, and whether it is spam without the group.
void readTexts(std::vector<Message>& messages, const std::string& group, const std::string& image,
               Vocabulary& vocabulary) {
  const Dictionary without(
      image, "[^No-" + group + "-Regex]\nOff: Version=.\n[^InternalParamsFields]\nWords: Words=.\n");
  std::mutex mutex;
  forEach(messages, [&](Message& message, TQXMSG* buffers) {
    std::string fields;
    message.known = scan(without, buffers, textOf(message), fields) == QX_SPAM;
    std::vector<std::string> words;
    std::istringstream reader(fields);
    constexpr std::string_view title = "Words=";
    for (std::string text; std::getline(reader, text);)
      if (text.starts_with(title)) words.push_back(plain(toBlock(text).from(title.size()).trimmed()));
    const std::lock_guard lock(mutex);
    for (const std::string& word : words) message.text.push_back(vocabulary.number(word));
  });
}

// Parts the messages. Copies of a text, and other forms of it, stay together: they share many runs of words.
void part(std::vector<Message>& messages) {
  constexpr size_t kRun = 4, kMostRuns = 250;
  std::unordered_map<uint64_t, size_t> texts;  // by their runs: the first that had it
  size_t count = 0;
  for (Message& message : messages) {
    std::vector<uint64_t> runs;
    for (size_t i = 0; i + kRun <= message.text.size() && i < kMostRuns; ++i) {
      uint64_t run = 0;
      for (size_t n = 0; n < kRun; ++n) run = (run + message.text[i + n] + 1) * 0x9e3779b97f4a7c15;
      runs.push_back(run);
    }
    std::unordered_map<size_t, size_t> shared;
    size_t text = count;
    for (const uint64_t run : runs)
      if (const auto known = texts.find(run); known != texts.end())
        if (const size_t runsShared = ++shared[known->second];
            3 * runsShared >= runs.size() && runsShared >= shared[text])
          text = known->second;
    count += text == count;
    for (const uint64_t run : runs) texts.emplace(run, text);
    message.part = text % kParts;
  }
}

// Those of the words, and pairs of them, that enough messages of several folders hold.
std::vector<std::string> inUse(const std::unordered_set<std::string>& words,
                               const std::unordered_set<std::string>& function,
                               const std::vector<Message>& messages, const std::vector<Folder>& folders,
                               const Vocabulary& vocabulary) {
  enum Kind : uint8_t { kOther, kFunction, kWord };
  std::vector<Kind> kinds(vocabulary.size());
  for (uint32_t i = 0; i < kinds.size(); ++i)
    kinds[i] = words.contains(vocabulary.word(i))      ? kWord
               : function.contains(vocabulary.word(i)) ? kFunction
                                                       : kOther;
  struct Use {
    uint32_t mails = 0, last = 0;
    size_t folder = 0;
    bool several = false;
  };
  std::unordered_map<uint64_t, Use> uses;  // of pairs, and of words as pairs with themselves
  uint32_t mail = 0;
  for (const Message& message : messages) {
    if (!folders[message.folder].weight) continue;  // only judged
    ++mail;
    const auto count = [&](uint64_t first, uint64_t second) {
      Use& use = uses[first << 32 | second];
      if (use.last == mail) return;
      use.last = mail;
      use.several |= use.mails++ && use.folder != message.folder;
      use.folder = message.folder;
    };
    for (size_t i = 0; i < message.text.size(); ++i) {
      const uint32_t word = message.text[i], before = i ? message.text[i - 1] : word;
      if (kinds[word] == kWord) count(word, word);
      if (word != before && kinds[word] + kinds[before] > kWord && kinds[word] && kinds[before])
        count(before, word);
    }
  }
  std::vector<std::string> used;
  std::vector<std::pair<uint32_t, std::string>> pairs;
  for (const auto& [key, use] : uses) {
    if (!use.several) continue;
    const auto first = static_cast<uint32_t>(key >> 32), second = static_cast<uint32_t>(key);
    if (first == second) {
      if (use.mails >= kLeastMails) used.push_back(vocabulary.word(first));
    } else if (use.mails >= kLeastForPairs) {
      pairs.emplace_back(use.mails, vocabulary.word(first) + ' ' + vocabulary.word(second));
    }
  }
  std::ranges::sort(pairs, std::greater());
  if (pairs.size() > kMostPairs) pairs.resize(kMostPairs);
  for (auto& [mails, pair] : pairs) used.push_back(std::move(pair));
  std::ranges::sort(used);
  return used;
}

// Finds what the group finds in each message, and adds the same messages cut to their first words.
void read(std::vector<Message>& messages, const Group& group, const std::string& image) {
  const Dictionary marked(image, group.marked());
  std::vector<Message> cut(messages.size());
  forEach(messages, [&](Message& message, TQXMSG* buffers) {
    const auto take = [&](Message& to, const std::string& findings) {
      std::vector<Found> words;
      std::istringstream reader(findings);
      for (std::string line; std::getline(reader, line);) {
        // "[Known-Words] (BodyWords) 10017 : airdrop"
        const size_t end = line.find(" : "), begin = line.rfind(' ', end - 1);
        if (end == line.npos || begin == line.npos) continue;
        const int mark = atoi(line.c_str() + begin + 1) - kMark;
        if (mark < 0 || static_cast<size_t>(mark) >= group.lines.size()) continue;
        const auto number = static_cast<uint32_t>(mark);
        const size_t factor = line.find('x', begin);  // of words in disguise: "10017x2"
        const auto times = factor < end ? strtof(line.c_str() + factor + 1, nullptr) : 1.f;
        std::vector<Found>& found = group.lines[number].rule ? to.rules : words;
        const auto old = std::ranges::find(found, number, &Found::line);
        if (old == found.end())
          found.push_back({number, times});
        else if (!group.lines[number].rule)
          old->times += times;
      }
      to.blocks.push_back(std::move(words));
    };
    std::string fields;
    const std::string text = textOf(message);
    scan(marked, buffers, text, fields);
    for (const std::string& findings : groupFindings(buffers, group.name)) take(message, findings);
    Message& opening = cut[static_cast<size_t>(&message - messages.data())];
    opening = {message.name,   message.path, message.start, message.length,
               message.folder, message.part, message.known, true};
    const uint32_t length = kShortest + static_cast<uint32_t>(text.size() % (kShort - kShortest + 1));
    take(opening, groupFindings(buffers, group.name, length).front());
  });
  std::ranges::move(cut, std::back_inserter(messages));
}

// Points as the engine sums them up.
struct Sum {
  double rules = 0, against = 0, praise = 0;  // of words the latter two
  static constexpr double most = WordGroup::mostPraise;
  double total() const { return rules + against - std::min(praise, most); }
  double& part(const Line& line, double points) { return line.rule ? rules : points < 0 ? praise : against; }
  void add(const Line& line, double points) { part(line, points) += line.rule ? points : std::abs(points); }
};

// What counts of a message: the strongest of each kind of claims, all other rules, the worst block's words.
struct Counted {
  Counted(const std::vector<Line>& lines, const Message& message) {
    std::unordered_map<std::string_view, uint32_t> strongest;
    for (const auto& [number, times] : message.rules) {
      const Line& line = lines[number];
      if (line.claims.empty()) {
        take(lines, {number, times});
        continue;
      }
      uint32_t& other = strongest.emplace(line.claims, number).first->second;
      if (std::abs(line.points) > std::abs(lines[other].points)) other = number;
    }
    for (const auto& [claims, number] : strongest) take(lines, {number, 1});
    const std::vector<Found>* worst = nullptr;
    Sum most;
    for (const std::vector<Found>& block : message.blocks) {
      Sum words;
      for (const auto& [number, times] : block) words.add(lines[number], times * lines[number].points);
      if (worst && words.total() <= most.total()) continue;
      worst = &block;
      most = words;
    }
    if (worst) found.insert(found.end(), worst->begin(), worst->end());
    sum.against = most.against;
    sum.praise = most.praise;
  }

  std::vector<Found> found;
  Sum sum;

 private:
  void take(const std::vector<Line>& lines, Found rule) {
    found.push_back(rule);
    sum.add(lines[rule.line], lines[rule.line].points);
  }
};

// Coordinate descent: each line's points in turn take the step that lowers the loss most, shortened by what
// draws them to their start. What counts of each message is chosen anew now and then, since it hangs on the
// points. `learnsFrom` chooses the messages.
template <class Filter>
void learn(std::vector<Line>& lines, const std::vector<Message>& messages, const std::vector<Folder>& folders,
           bool fresh, Filter learnsFrom) {
  struct Example {
    double weight, label;
    Sum sum;
    double p = 0;  // that it is spam
    void judge() { p = 1 / (1 + std::exp((kFires - sum.total()) / kScale)); }
  };
  struct Find {
    uint32_t example;
    float times;
  };
  std::vector<Example> examples;
  std::vector<std::vector<Find>> finds(lines.size());
  constexpr int kRounds = 60, kKept = 4;
  // Points that were learned from the mail of many mustn't follow how much there is at hand, nor how much of
  // it is spam: both kinds weigh the same.
  const auto balance = [&] {
    double weights[2] = {};
    for (const Example& e : examples) weights[e.label > 0] += e.weight;
    const double both = std::min({weights[0], weights[1], kMostNew});
    for (Example& e : examples) e.weight *= both / weights[e.label > 0];
  };
  const double draw = fresh ? kDraw : kTrust;
  double moved = 0;
  for (int round = 0; round < kRounds; ++round) {
    if (round % kKept == 0) {
      if (round && moved < 0.02) break;
      examples.clear();
      for (auto& found : finds) found.clear();
      for (const Message& message : messages) {
        const Folder& folder = folders[message.folder];
        if (!learnsFrom(message) || !folder.weight || message.rules.empty() || (message.known && folder.spam))
          continue;
        const Counted counted(lines, message);
        for (const auto& [line, times] : counted.found)
          finds[line].push_back({static_cast<uint32_t>(examples.size()), times});
        examples.push_back({folder.weight, folder.spam ? 1.0 : 0.0, counted.sum});
        examples.back().judge();
      }
      if (!fresh) balance();
    }
    moved = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
      Line& line = lines[i];
      if (line.low == line.high) continue;
      // A word that speaks for a message changes nothing beyond the bound, so its points go one way at a
      // time.
      const auto best = [&](double low, double high) {
        double slope = 0, bend = 1e-3;
        for (const auto& [at, times] : finds[i]) {
          const Example& e = examples[at];
          if (!line.rule && high <= 0 && e.sum.praise > Sum::most) continue;
          slope += e.weight * times * (e.p - e.label);
          bend += e.weight * times * times * std::max(e.p * (1 - e.p), 0.02);
        }
        const double pull = i ? draw : 0;
        return std::clamp(line.points - (kScale * slope + pull * (line.points - line.start)) / (bend + pull),
                          low, high);
      };
      double to = line.points;
      if (line.rule || line.low >= 0 || line.high <= 0) {
        to = best(line.low, line.high);
      } else {
        if (to >= 0) to = best(0, line.high);
        if (to <= 0) to = best(line.low, 0);
      }
      const double step = (to - line.points) / kScale;
      if (std::abs(step) < 1e-3) continue;
      for (const auto& [at, times] : finds[i]) {
        Sum& sum = examples[at].sum;
        sum.add(line, times * to);
        sum.part(line, line.points) -= line.rule ? times * line.points : std::abs(times * line.points);
        examples[at].judge();
      }
      line.points = to;
      moved = std::max(moved, std::abs(step));
    }
  }
}

// Learns with all lines, then with those everyday words alone that tell most.
template <class Filter>
std::vector<Line> learned(std::vector<Line> lines, const std::vector<Message>& messages,
                          const std::vector<Folder>& folders, size_t mostWords, bool fresh,
                          Filter learnsFrom) {
  for (Line& line : lines) line.points = line.start;
  learn(lines, messages, folders, fresh, learnsFrom);

  std::vector<double> found(lines.size());
  for (const Message& message : messages)
    if (learnsFrom(message) && folders[message.folder].weight)
      for (const auto& [line, times] : Counted(lines, message).found) found[line] += times;
  std::vector<std::pair<double, size_t>> worth;
  for (size_t i = 0; i < lines.size(); ++i)
    if (lines[i].everyday) worth.emplace_back(-std::abs(lines[i].points) * std::sqrt(found[i]), i);
  if (worth.size() > mostWords) {
    std::ranges::nth_element(worth, worth.begin() + static_cast<ptrdiff_t>(mostWords));
    for (size_t i = mostWords; i < worth.size(); ++i) {
      Line& line = lines[worth[i].second];
      line.points = line.low = line.high = 0;
    }
    learn(lines, messages, folders, fresh, learnsFrom);
  }
  for (Line& line : lines) line.points = std::round(line.points);
  lines.front().points -= kMargin;
  return lines;
}

// Judges messages, and keeps what they got for the tables.
class Judgement {
 public:
  Judgement(const std::vector<Message>& messages, const std::vector<Folder>& folders, std::ostream* names)
      : messages_(messages), folders_(folders), names_(names), totals_(messages.size()) {}

  // Those that the filter chooses.
  template <class Filter>
  void judge(const std::vector<Line>& lines, Filter filter) {
    for (size_t i = 0; i < messages_.size(); ++i) {
      const Message& message = messages_[i];
      if (message.cut || !filter(message)) continue;
      const Counted counted(lines, message);
      totals_[i] = counted.sum.total();
      if (!names_ || message.known || (!folders_[message.folder].spam && totals_[i] < 70)) continue;
      std::osyncstream names(*names_);
      names << std::lround(totals_[i]) << '\t' << message.name << '\t';
      for (const auto& [line, times] : counted.found)
        if (lines[line].points != 0)
          names << lines[line].text.substr(0, lines[line].text.find(':')) << ' ' << times * lines[line].points
                << "; ";
      names << '\n';
    }
  }

  // A line for each folder: what is marked, were the bar lower or higher than it is.
  void print(const char* how) const {
    for (size_t i = 0; i < folders_.size(); ++i) {
      size_t all = 0, known = 0, marked[7] = {};
      for (size_t n = 0; n < messages_.size(); ++n) {
        const Message& message = messages_[n];
        if (message.folder != i || message.cut) continue;
        ++all;
        known += message.known;
        for (int step = 0; step < 7; ++step) marked[step] += message.known || totals_[n] > 79 + 20 * step;
      }
      printf("%-24s %-12s %6zu | %5.1f |", folders_[i].path.c_str(), how, all, 100.0 * known / all);
      for (const size_t count : marked) printf(" %5.1f", 100.0 * count / all);
      printf("\n");
    }
  }

 private:
  const std::vector<Message>& messages_;
  const std::vector<Folder>& folders_;
  std::ostream* const names_;
  std::vector<double> totals_;
};

// What each line finds, and the verdicts that hang on it alone.
void weigh(const std::vector<Line>& lines, const std::vector<Message>& messages,
           const std::vector<Folder>& folders) {
  struct Tally {
    size_t found[2] = {}, alone[2] = {};
  };
  std::vector<Tally> tallies(lines.size());
  for (const Message& message : messages) {
    if (message.cut) continue;
    const bool spam = folders[message.folder].spam;
    const Counted counted(lines, message);
    const double total = counted.sum.total();
    for (const auto& [line, times] : counted.found) {
      ++tallies[line].found[spam];
      if (!message.known && (total > 99) != (total - times * lines[line].points > 99))
        ++tallies[line].alone[spam];
    }
  }
  printf("points   spam honest | verdicts that hang on it: spam honest\n");
  for (size_t i = 0; i < lines.size(); ++i)
    printf("%6.0f %6zu %6zu | %5zu %5zu  %.60s\n", lines[i].points, tallies[i].found[1], tallies[i].found[0],
           tallies[i].alone[1], tallies[i].alone[0], lines[i].text.c_str());
}

// Nobody means to lose what a report or a new group would replace: what this program reads, or mail.
void checkOutput(const char* path, const std::vector<std::string>& inputs) {
  std::error_code error;
  if (fs::is_directory(path, error)) fail(std::string(path) + " is a folder; a file is written");
  const fs::path own = fs::weakly_canonical(fs::absolute(path, error), error);
  for (const std::string& input : inputs) {
    const fs::path other = fs::weakly_canonical(fs::absolute(input, error), error);
    if (std::ranges::mismatch(other, own).in1 == other.end())
      fail(std::string(path) + " is read, so it can't be written, too: name another file");
  }
  if (!fs::is_regular_file(path, error)) {
    if (!fs::exists(path, error) && access(own.parent_path().c_str(), W_OK))
      fail(std::string(path) + " can't be written");
    return;
  }
  std::string line;
  std::getline(std::ifstream(path), line);
  if (isMail(line)) fail(std::string(path) + " holds mail: name another file to write");
  if (line.find('\0') != line.npos) fail(std::string(path) + " holds no text: name another file to write");
}

void write(const char* path, const std::string& text) {
  BLOCK bytes;
  if (!bytes.add(toBlock(text)) || !replaceFile(path, bytes)) fail(std::string(path) + " can't be written");
}

int usage(bool asked = false) {
  (asked ? std::cout : std::cerr)
      << "usage: ostrel-learn [-f] [-k IMAGE] [-o OUT] [-a WORDS]... [-b WORDS]... [-m MOST] [-w] [-x]\n"
         "                    [-n NAMES] GROUP.kw... spam=MAIL... honest=MAIL...\n"
         "Learns the points of a word group from mail: folders with a message or a mailbox in each file, or "
         "such\n"
         "a file. A message is judged as the engine does: by its worst 300 words, of which those that speak "
         "for "
         "it\n"
         "take off 25 points at most, and by the strongest of each kind of claims.\n"
         "GROUP.kw are the group's sources: those that people write, whose lines keep the points that stand "
         "in front\n"
         "of them, and what was learned for the others.\n"
         "  -f  forget what was learned; without, points move a little, and both kinds of mail weigh alike\n"
         "  -k  the dictionary that the group belongs to (build/ostrel-keywords.dat)\n"
         "  -o  write what is learned: a source that gives the lines of the others their points\n"
         "  -a  choose the group's everyday words anew, from this list; with \":capitals\" behind it those\n"
         "      with a capital are no names\n"
         "  -b  but none of this list\n"
         "  -m  so many of them at most (1500)\n"
         "  -w  tell what each line finds\n"
         "  -x  judge by points that were learned without a message's neighbours, and without its folder, "
         "too\n"
         "  -n  write to this file what is found in honest mail that comes near, and in spam that nothing "
         "else\n"
         "      knows\n"
         "MAIL may end in \":4\": each of its messages counts as four. What lies in several of these folders "
         "counts\n"
         "for the innermost alone.\n";
  return asked ? 0 : 2;
}

}  // namespace

int main(int argc, char** argv) {
  const char *image = "build/ostrel-keywords.dat", *output = nullptr, *names = nullptr;
  bool weighed = false, crossed = false, fresh = false;
  size_t mostWords = 1500;
  std::unordered_set<std::string> words, everywhere;
  std::vector<std::string> inputs;
  const option longNames[] = {{"help", no_argument, nullptr, 'h'}, {}};
  for (int letter; (letter = getopt_long(argc, argv, "fhk:o:a:b:m:n:wx", longNames, nullptr)) != -1;)
    switch (letter) {
      case 'f':
        fresh = true;
        break;
      case 'k':
        image = optarg;
        break;
      case 'o':
        output = optarg;
        break;
      case 'a':
        inputs.push_back(addWords(optarg, words, everywhere));
        break;
      case 'b':
        inputs.push_back(addWords(optarg, everywhere, everywhere));
        break;
      case 'm': {
        const std::string_view number = optarg;
        const auto [end, error] = std::from_chars(number.begin(), number.end(), mostWords);
        if (error != std::errc() || end != number.end())
          fail("-m " + std::string(number) + ": a number tells how many everyday words there may be");
        break;
      }
      case 'n':
        names = optarg;
        break;
      case 'w':
        weighed = true;
        break;
      case 'x':
        crossed = true;
        break;
      default:
        return usage(letter == 'h');
    }
  std::vector<Folder> folders;
  std::vector<std::string> sources;
  const auto isSource = [](std::string_view text) {
    return text.starts_with("spam=") || text.starts_with("honest=");
  };
  for (; optind < argc && !isSource(argv[optind]); ++optind) sources.push_back(argv[optind]);
  for (int i = optind; i < argc; ++i) {
    std::string path = argv[i];
    if (!isSource(path)) return usage();
    const bool spam = path.starts_with("spam=");
    path.erase(0, path.find('=') + 1);
    double weight = 1;
    if (const size_t colon = path.rfind(':'); colon != path.npos) {
      char* end;
      const double written = strtod(path.c_str() + colon + 1, &end);
      if (*end || end == path.c_str() + colon + 1 || !(written >= 0))
        fail(path.substr(colon) + ": a number stands behind the colon, how often each of these mails counts");
      weight = written;
      path.resize(colon);
    }
    if (!fs::exists(path)) fail(path + " doesn't exist");
    for (const Folder& folder : folders)
      if (fs::equivalent(folder.path, path))
        fail(path + " is the same mail as " + folder.path + ": name it once, as spam or as honest");
    folders.push_back({path, spam, weight});
  }
  if (folders.empty() || sources.empty()) return usage();
  const auto learnsFrom = [&](bool spam) {
    return std::ranges::any_of(folders, [=](const Folder& f) { return f.spam == spam && f.weight > 0; });
  };
  if (output && !(learnsFrom(true) && learnsFrom(false)))
    fail("-o needs mail of both kinds to learn from, spam=MAIL and honest=MAIL");
  inputs.insert(inputs.end(), sources.begin(), sources.end());
  inputs.push_back(image);
  for (const Folder& folder : folders) inputs.push_back(folder.path);
  for (const char* file : {output, names})
    if (file) checkOutput(file, inputs);

  Group group(sources, fresh);
  std::erase_if(words, [&](const std::string& word) { return everywhere.contains(word); });
  std::vector<Message> messages = listed(folders);
  Vocabulary vocabulary;
  readTexts(messages, group.name, image, vocabulary);
  part(messages);
  if (!words.empty()) group.setEveryday(inUse(words, everywhere, messages, folders, vocabulary));
  read(messages, group, image);
  std::ostringstream near;
  Judgement judgement(messages, folders, names ? &near : nullptr);
  // Learns from the messages for which the filter is false, and judges the others.
  const auto judgeUnseen = [&](auto isUnseen) {
    judgement.judge(learned(group.lines, messages, folders, mostWords, fresh, std::not_fn(isUnseen)),
                    isUnseen);
  };
  printf("%-45s mails | known | marked with the bar 20 points lower, as it is, and 20 to 100 higher\n", "");
  if (crossed) {
    inParallel(kParts, [&](size_t part) {
      judgeUnseen([&](const Message& message) { return message.part == part; });
    });
    judgement.print("unseen");
    inParallel(folders.size(), [&](size_t folder) {
      judgeUnseen([&](const Message& message) { return message.folder == folder; });
    });
    judgement.print("left out");
  }
  const auto all = [](const Message&) { return true; };
  group.lines = learned(group.lines, messages, folders, mostWords, fresh, all);
  judgement.judge(group.lines, all);
  judgement.print("learned");
  if (weighed) weigh(group.lines, messages, folders);
  if (names) write(names, near.str());
  if (output) write(output, group.learned());
}
