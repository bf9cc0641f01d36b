// Learns the points of a word group from mail.
//
// The group's rules and words are scanned for with the engine itself, in the place that the group has in the
// dictionary. Its points are then those of a logistic regression, one weight after the other, drawn to what a
// line has without any evidence. Everyday words it chooses by itself, from lists of a language's words.
#include <getopt.h>
#include <ostrel.h>
#include <stdlib.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <mutex>
#include <sstream>
#include <string>
#include <thread>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "compiler/kwsource.h"
#include "core/charset.h"

namespace {

namespace fs = std::filesystem;

constexpr int kMark = 10000;     // a line's score while the mail is scanned: this and its number
constexpr double kFires = 99.5;  // points
constexpr double kScale = 20;    // points that make spam e times as likely
constexpr double kDraw = 1;      // messages that must speak for a step of kScale points
// Other honest mail than this differs from it: so many points more are needed than it would take.
constexpr double kMargin = 58;
constexpr uint32_t kLeastMails = 5;  // that an everyday word must stand in, of two folders at least
constexpr size_t kParts = 5;         // of each folder, of which each in turn is taken for unseen mail

// What a line has without any evidence, and the most that it may get. A single trait or word is no proof.
struct Limits {
  double start, most;
};
constexpr Limits kRule = {14, 50}, kHonestRule = {24, 40}, kWord = {5, 30}, kPhrase = {12, 50},
                 kEveryday = {0, 25};

// A line of the group.
struct Line {
  size_t place;  // in the file
  std::string text;
  double low, high, start;  // of its points
  bool everyday = false;    // chosen by this program
  double points = 0;
};

struct Message {
  std::string name;
  size_t folder;
  size_t part;                                    // of the folder
  bool known;                                     // as spam, without the group
  std::vector<std::pair<uint32_t, float>> found;  // lines, and how often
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

// The group's source, and its lines that have points.
class Group {
 public:
  explicit Group(const char* path) {
    std::ifstream file(path);
    if (!file) fail(std::string(path) + " can't be read");
    bool rules = false, scored = false, everyday = false;
    for (std::string text; std::getline(file, text); source_.push_back(text)) {
      if (text.starts_with('[')) {
        rules = text.starts_with("[^");
        scored = rules || isalpha(static_cast<unsigned char>(text[1]));
        everyday = text.ends_with("-Everyday]");
        if (everyday) everydayStart_ = source_.size() + 1;
        if (const size_t end = text.find("-GroupRegex]"); rules && end != text.npos)
          name = text.substr(2, end - 2);
      } else if (const size_t end = text.find('>'); scored && text.starts_with('<') && end != text.npos) {
        const bool honest = text[1] == '-';
        const bool phrase = text.find_first_of(" +>,", end) != text.npos;
        const auto [start, most] = rules ? (honest ? kHonestRule : kRule) : phrase ? kPhrase : kWord;
        const double written = atof(text.c_str() + 1);
        std::string rest = text.substr(end + 1);
        if (everyday)
          addEveryday(rest, source_.size());
        else if (rest.starts_with("Start:"))  // decides what is looked at, so it stays
          lines.push_back({source_.size(), rest, written, written, written});
        else  // what speaks for a message never falls silent: other people's honest mail has nothing else
          lines.push_back(
              {source_.size(), rest, honest ? -most : 0, honest ? -10 : most, honest ? -start : start});
      }
    }
    if (name.empty()) fail(std::string(path) + " has no section \"[^NAME-GroupRegex]\"");
    if (lines.empty()) fail(std::string(path) + " has no line with points");
    lines.front() = {lines.front().place, lines.front().text, -200, 0, 0};  // the sum begins there
  }

  // Takes these for the group's everyday words.
  void setEveryday(const std::vector<std::string>& words) {
    if (!everydayStart_) fail("the group has no section \"[" + name + "-Everyday]\"");
    for (size_t i = everydayStart_; i < source_.size(); ++i)
      if (source_[i].starts_with('[')) fail("the section \"[" + name + "-Everyday]\" isn't the last one");
    std::erase_if(lines, [](const Line& line) { return line.everyday; });
    source_.resize(everydayStart_);
    std::unordered_set<std::string> taken;  // by lines that people wrote
    for (const Line& line : lines) taken.insert(line.text.substr(0, line.text.find_first_of("&*")));
    for (const std::string& word : words) {
      if (taken.contains(word)) continue;
      addEveryday(word, source_.size());
      source_.emplace_back();
    }
  }

  // The source with other points.
  template <class Points>
  std::string with(Points points) const {
    std::string text;
    size_t next = 0;
    for (size_t i = 0; i < source_.size(); ++i) {
      if (next < lines.size() && lines[next].place == i) {
        const auto score = points(next);
        const Line& line = lines[next++];
        if (line.everyday && !score) continue;
        text += '<' + std::to_string(score) + '>' + line.text;
      } else {
        text += source_[i];
      }
      text += '\n';
    }
    return text;
  }

  std::string name;
  std::vector<Line> lines;

 private:
  void addEveryday(const std::string& word, size_t place) {
    lines.push_back({place, word, -kEveryday.most, kEveryday.most, kEveryday.start, true});
  }

  std::vector<std::string> source_;
  size_t everydayStart_ = 0;  // of its section's lines, the last ones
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
    char path[] = "/tmp/ostrel-learn.XXXXXX";
    if (!mkdtemp(path)) fail("no temporary folder can be made");
    folder_ = path;
    compiled.saveTo((folder_ / "own.dat").c_str());
    fs::create_symlink(fs::absolute(image), folder_ / "base.dat");
    std::ofstream(folder_ / "qxpatch.list") << "own.dat\nbase.dat\n";
    context = QxCreateSpeedupContextWith(folder_.c_str());
  }
  Dictionary(const Dictionary&) = delete;
  ~Dictionary() {
    QxReleaseSpeedupContext(context);
    fs::remove_all(folder_);
  }

  RO_CONTEXT* context;

 private:
  fs::path folder_;
};

int scan(const Dictionary& dictionary, TQXMSG* buffers, const std::string& file, std::string& fields) {
  constexpr int32_t scripts = QX_ALLOW_EASTERN | QX_ALLOW_ASIAN;
  const QXGLOBALSETUP global = {8, scripts};
  const QXUSERSETUP user = {{20, -100, 200, 0}, scripts};
  QXSCANPARAMS record = {};
  record.size = sizeof record;
  record.flags = QX_FROM_FILE;
  record.messageFile = file.c_str();
  record.globalSetup = &global;
  record.userSetup = &user;
  fields.assign(1 << 18, '\0');
  record.fields = fields.data();
  record.fieldsSize = static_cast<int32_t>(fields.size());
  const int status = QxScanMessageWithContexts(&record, dictionary.context, buffers);
  fields.resize(strlen(fields.c_str()));
  return status;
}

std::vector<Message> listed(const std::vector<Folder>& folders) {
  std::vector<Message> messages;
  for (size_t i = 0; i < folders.size(); ++i) {
    std::vector<std::string> names;
    std::error_code error, unread;
    for (fs::recursive_directory_iterator entry(folders[i].path, error), end; !error && entry != end;
         entry.increment(error))
      if (entry->is_regular_file(unread)) names.push_back(entry->path());
    if (error) fail(folders[i].path + ": " + error.message());
    if (names.empty()) fail(folders[i].path + " has no mail");
    std::ranges::sort(names);
    // Neighbours may be copies: they stay together.
    for (size_t n = 0; n < names.size(); ++n) messages.push_back({names[n], i, n / 8 % kParts, false, {}});
  }
  return messages;
}

// Calls work(message, buffers) for each message, on several threads.
template <class Work>
void forEach(std::vector<Message>& messages, Work work) {
  std::atomic<size_t> next = 0;
  std::vector<std::jthread> threads(std::max(1u, std::thread::hardware_concurrency() / 2));
  for (std::jthread& thread : threads)
    thread = std::jthread([&] {
      TQXMSG* buffers = QxCreateMessageContext();
      for (size_t i; (i = next++) < messages.size();) work(messages[i], buffers);
      QxReleaseMessageContext(buffers);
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

// The words of a list, a line each. Those that begin with a capital are names, in most languages.
void addWords(std::string path, std::unordered_set<std::string>& words) {
  const bool capitals = path.ends_with(":capitals");
  if (capitals) path.resize(path.rfind(':'));
  std::ifstream file(path);
  if (!file) fail(path + " can't be read");
  TCharset charset;
  for (std::string line; std::getline(file, line);) {
    if (line.empty() || (!capitals && isupper(static_cast<unsigned char>(line.front())))) continue;
    WBLOCK text = writable(line);
    charset.decode(text, text);
    if (std::string word = plain(text); word.size() > 2) words.insert(std::move(word));
  }
}

// Those of the words that enough messages of several folders hold.
std::vector<std::string> wordsInUse(const std::unordered_set<std::string>& words, const std::string& image,
                                    const std::vector<Folder>& folders) {
  std::vector<Message> messages = listed(folders);
  const Dictionary dictionary(image, "[^InternalParamsFields]\nWords: Words=.\n");
  struct Use {
    uint32_t mails = 0;
    size_t folder = 0;
    bool several = false;
  };
  std::unordered_map<std::string, Use> uses;
  std::mutex mutex;
  forEach(messages, [&](Message& message, TQXMSG* buffers) {
    if (!folders[message.folder].weight) return;  // only judged
    std::string fields;
    scan(dictionary, buffers, message.name, fields);
    std::unordered_set<std::string> said;
    std::istringstream reader(fields);
    constexpr std::string_view title = "Words=";
    for (std::string text; std::getline(reader, text);) {
      if (!text.starts_with(title)) continue;
      const std::string word = plain(toBlock(text).from(title.size()).trimmed());
      if (words.contains(word)) said.insert(word);
    }
    const std::lock_guard lock(mutex);
    for (const std::string& word : said) {
      Use& use = uses[word];
      use.several |= use.mails++ && use.folder != message.folder;
      use.folder = message.folder;
    }
  });
  std::vector<std::string> used;
  for (const auto& [word, use] : uses)
    if (use.mails >= kLeastMails && use.several) used.push_back(word);
  std::ranges::sort(used);
  return used;
}

// What the group finds in each message.
std::vector<Message> read(const Group& group, const std::string& image, const std::vector<Folder>& folders) {
  // What may fail comes first: it would leave the folders of dictionaries behind.
  std::vector<Message> messages = listed(folders);
  const Dictionary marked(image, group.with([](size_t i) { return kMark + i; }) +
                                     "[^InternalParamsFields]\nWords: WordGroup=.\n");
  const Dictionary without(image, "[^No-" + group.name + "-Regex]\nOff: Version=.\n");
  forEach(messages, [&](Message& message, TQXMSG* buffers) {
    std::string fields;
    message.known = scan(without, buffers, message.name, fields) == QX_SPAM;
    scan(marked, buffers, message.name, fields);
    std::istringstream reader(fields);
    for (std::string text; std::getline(reader, text);) {
      // "[Known-Words] (BodyWords) 10017 : airdrop"
      const size_t end = text.find(" : "), begin = text.rfind(' ', end - 1);
      if (end == text.npos || begin == text.npos) continue;
      const int mark = atoi(text.c_str() + begin + 1) - kMark;
      if (mark < 0 || static_cast<size_t>(mark) >= group.lines.size()) continue;
      const auto line = static_cast<uint32_t>(mark);
      const auto old = std::ranges::find(message.found, line, &std::pair<uint32_t, float>::first);
      if (old != message.found.end())
        ++old->second;
      else
        message.found.emplace_back(line, 1);
    }
  });
  return messages;
}

double sum(const std::vector<Line>& lines, const Message& message) {
  double total = 0;
  for (const auto& [line, count] : message.found) total += count * lines[line].points;
  return total;
}

// Coordinate descent: each line's points in turn take the step that lowers the loss most, shortened by what
// draws them to their start. `learnsFrom` chooses the messages.
template <class Filter>
void learn(std::vector<Line>& lines, const std::vector<Message>& messages, const std::vector<Folder>& folders,
           Filter learnsFrom) {
  struct Example {
    double weight, label, margin;
  };
  std::vector<Example> examples;
  std::vector<std::vector<std::pair<uint32_t, float>>> finds(lines.size());
  for (const Message& message : messages) {
    const Folder& folder = folders[message.folder];
    if (!learnsFrom(message) || message.found.empty() || (message.known && folder.spam)) continue;
    for (const auto& [line, count] : message.found)
      finds[line].emplace_back(static_cast<uint32_t>(examples.size()), count);
    examples.push_back({folder.weight, folder.spam ? 1.0 : 0.0, (sum(lines, message) - kFires) / kScale});
  }
  for (int round = 0; round < 60; ++round) {
    double moved = 0;
    for (size_t i = 0; i < lines.size(); ++i) {
      Line& line = lines[i];
      if (line.low == line.high) continue;
      double slope = 0, bend = 1e-3;
      for (const auto& [at, count] : finds[i]) {
        const Example& e = examples[at];
        const double p = 1 / (1 + std::exp(-e.margin));
        slope += e.weight * count * (p - e.label);
        bend += e.weight * count * count * std::max(p * (1 - p), 0.02);
      }
      const double draw = i ? kDraw : 0, now = line.points / kScale;
      const double to =
          std::clamp(kScale * now - kScale * (slope + draw * (now - line.start / kScale)) / (bend + draw),
                     line.low, line.high) /
          kScale;
      const double step = to - now;
      if (std::abs(step) < 1e-6) continue;
      for (const auto& [at, count] : finds[i]) examples[at].margin += step * count;
      line.points = to * kScale;
      moved = std::max(moved, std::abs(step));
    }
    if (moved < 0.01) break;
  }
}

// Learns with all lines, then with those everyday words alone that tell most.
template <class Filter>
std::vector<Line> learned(std::vector<Line> lines, const std::vector<Message>& messages,
                          const std::vector<Folder>& folders, size_t mostWords, Filter learnsFrom) {
  for (Line& line : lines) line.points = line.start;
  learn(lines, messages, folders, learnsFrom);

  std::vector<double> found(lines.size());
  for (const Message& message : messages)
    if (learnsFrom(message) && folders[message.folder].weight)
      for (const auto& [line, count] : message.found) found[line] += count;
  std::vector<std::pair<double, size_t>> worth;
  for (size_t i = 0; i < lines.size(); ++i)
    if (lines[i].everyday) worth.emplace_back(-std::abs(lines[i].points) * std::sqrt(found[i]), i);
  if (worth.size() > mostWords) {
    std::ranges::nth_element(worth, worth.begin() + static_cast<ptrdiff_t>(mostWords));
    for (size_t i = mostWords; i < worth.size(); ++i) {
      Line& line = lines[worth[i].second];
      line.points = line.low = line.high = 0;
    }
    learn(lines, messages, folders, learnsFrom);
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
      if (!filter(message)) continue;
      totals_[i] = sum(lines, message);
      if (!names_ || message.known || (!folders_[message.folder].spam && totals_[i] < 70)) continue;
      *names_ << std::lround(totals_[i]) << '\t' << message.name << '\t';
      for (const auto& [line, count] : message.found)
        if (lines[line].points != 0)
          *names_ << lines[line].text.substr(0, lines[line].text.find(':')) << ' '
                  << count * lines[line].points << "; ";
      *names_ << '\n';
    }
  }

  // A line for each folder: what is marked, were the bar lower or higher than it is.
  void print(const char* how) const {
    for (size_t i = 0; i < folders_.size(); ++i) {
      size_t all = 0, known = 0, marked[7] = {};
      for (size_t n = 0; n < messages_.size(); ++n) {
        const Message& message = messages_[n];
        if (message.folder != i) continue;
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
    const bool spam = folders[message.folder].spam;
    const double total = sum(lines, message);
    for (const auto& [line, count] : message.found) {
      ++tallies[line].found[spam];
      if (!message.known && (total > 99) != (total - count * lines[line].points > 99))
        ++tallies[line].alone[spam];
    }
  }
  printf("points   spam honest | verdicts that hang on it: spam honest\n");
  for (size_t i = 0; i < lines.size(); ++i)
    printf("%6.0f %6zu %6zu | %5zu %5zu  %.60s\n", lines[i].points, tallies[i].found[1], tallies[i].found[0],
           tallies[i].alone[1], tallies[i].alone[0], lines[i].text.c_str());
}

int usage(bool asked = false) {
  (asked ? std::cout : std::cerr)
      << "usage: ostrel-learn [-k IMAGE] [-o OUT] [-a WORDS]... [-b WORDS]... [-m MOST] [-w] [-x] [-n NAMES] "
         "GROUP.kw spam=FOLDER... honest=FOLDER...\n"
         "  -k  the dictionary that the group belongs to (build/ostrel-keywords.dat)\n"
         "  -o  write the group with the points learned\n"
         "  -a  choose the group's everyday words anew, from this list; with \":capitals\" behind it those\n"
         "      with a capital are no names\n"
         "  -b  but none of this list\n"
         "  -m  so many of them at most (1500)\n"
         "  -w  tell what each line finds\n"
         "  -x  judge by points that were learned without a message's neighbours, and without its folder, "
         "too\n"
         "  -n  write what is found in honest mail that comes near, and in spam that nothing else knows\n"
         "FOLDER may end in \":4\": each of its mails counts as four.\n";
  return asked ? 0 : 2;
}

}  // namespace

int main(int argc, char** argv) {
  const char *image = "build/ostrel-keywords.dat", *output = nullptr, *names = nullptr;
  bool weighed = false, crossed = false;
  size_t mostWords = 1500;
  std::unordered_set<std::string> words, everywhere;
  const option longNames[] = {{"help", no_argument, nullptr, 'h'}, {}};
  for (int letter; (letter = getopt_long(argc, argv, "hk:o:a:b:m:n:wx", longNames, nullptr)) != -1;)
    switch (letter) {
      case 'k':
        image = optarg;
        break;
      case 'o':
        output = optarg;
        break;
      case 'a':
        addWords(optarg, words);
        break;
      case 'b':
        addWords(optarg, everywhere);
        break;
      case 'm':
        mostWords = strtoul(optarg, nullptr, 10);
        break;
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
  for (int i = optind + 1; i < argc; ++i) {
    std::string path = argv[i];
    const bool spam = path.starts_with("spam=");
    if (!spam && !path.starts_with("honest=")) return usage();
    path.erase(0, path.find('=') + 1);
    double weight = 1;
    if (const size_t colon = path.rfind(':'); colon != path.npos) {
      weight = atof(path.c_str() + colon + 1);
      path.resize(colon);
    }
    if (!fs::is_directory(path)) fail(path + " is no folder");
    folders.push_back({path, spam, weight});
  }
  if (folders.empty()) return usage();
  for (const char* file : {output, names})
    if (file && !std::ofstream(file, std::ios::app)) fail(std::string(file) + " can't be written");

  Group group(argv[optind]);
  std::erase_if(words, [&](const std::string& word) { return everywhere.contains(word); });
  if (!words.empty()) group.setEveryday(wordsInUse(words, image, folders));
  const std::vector<Message> messages = read(group, image, folders);
  std::ofstream near;
  if (names) near.open(names);
  Judgement judgement(messages, folders, names ? &near : nullptr);
  // Learns from the messages for which the filter is false, and judges the others.
  const auto judgeUnseen = [&](auto isUnseen) {
    judgement.judge(learned(group.lines, messages, folders, mostWords, std::not_fn(isUnseen)), isUnseen);
  };
  printf("%-45s mails | known | marked with the bar 20 points lower, as it is, and 20 to 100 higher\n", "");
  if (crossed) {
    for (size_t part = 0; part < kParts; ++part)
      judgeUnseen([&](const Message& message) { return message.part == part; });
    judgement.print("unseen");
    for (size_t folder = 0; folder < folders.size(); ++folder)
      judgeUnseen([&](const Message& message) { return message.folder == folder; });
    judgement.print("left out");
  }
  const auto all = [](const Message&) { return true; };
  group.lines = learned(group.lines, messages, folders, mostWords, all);
  judgement.judge(group.lines, all);
  judgement.print("learned");
  if (weighed) weigh(group.lines, messages, folders);
  const auto points = [&](size_t i) { return std::lround(group.lines[i].points); };
  if (output && !(std::ofstream(output) << group.with(points)).flush())
    fail(std::string(output) + " can't be written");
}
