#include "dictionary/qxconfig.h"

#include "dictionary/hostfile.h"

namespace {

// Later files add to the earlier ones.
constexpr const char* kFiles[] = {
    "/etc/fenmor/ostrel/profile.txt",     "/etc/ostrel/profile",      "profile",
    "/etc/ostrel/blacklist/current.conf", "/etc/ostrel/current.conf", "current.conf"};

// Where the lines below a header go: to a table or to a list.
struct ListSection {
  const char* header;
  HASHFILE QxConfig::*table;
  PatternList QxConfig::*list = nullptr;
};
constexpr ListSection kLists[] = {
    {"[domain]", &QxConfig::blackDomains},
    {"[blackdomain]", &QxConfig::blackDomains},
    {"[whitedomain]", &QxConfig::whiteDomains},
    {"[qxpattern]", &QxConfig::blackPatterns},
    {"[blackqxpattern]", &QxConfig::blackPatterns},
    {"[whiteqxpattern]", &QxConfig::whitePatterns},
    {"[url]", nullptr, &QxConfig::blackUrls},
    {"[blackurl]", nullptr, &QxConfig::blackUrls},
    {"[whiteurl]", nullptr, &QxConfig::whiteUrls},
    {"[from]", nullptr, &QxConfig::blackFroms},
    {"[blackfrom]", nullptr, &QxConfig::blackFroms},
    {"[whitefrom]", nullptr, &QxConfig::whiteFroms},
    {"[subject]", nullptr, &QxConfig::blackSubjects},
    {"[blacksubject]", nullptr, &QxConfig::blackSubjects},
    {"[whitesubject]", nullptr, &QxConfig::whiteSubjects},
    {"[header]", nullptr, &QxConfig::blackHeaders},
    {"[blackheader]", nullptr, &QxConfig::blackHeaders},
    {"[whiteheader]", nullptr, &QxConfig::whiteHeaders},
    {"[ip]", nullptr, &QxConfig::blackIps},
    {"[blackip]", nullptr, &QxConfig::blackIps},
    {"[whiteip]", nullptr, &QxConfig::whiteIps},
};

constexpr struct {
  const char* key;
  STR QxConfig::*value;
} kCommonKeys[] = {{"livelist_proxy", &QxConfig::livelistProxy},
                   {"livelist_dir", &QxConfig::livelistDir},
                   {"openssl_certs", &QxConfig::opensslCerts},
                   {"internal_compile_log", &QxConfig::internalCompileLog},
                   {"qxgni_mixing", &QxConfig::qxgniMixing}};

}  // namespace

void QxConfig::Init(const char* text) {
  Clear();
  for (const char* path : kFiles) LoadConfig(path);
  if (text) text_.add(toBlock(text));
  ReadConfig(text_.block());
}

void QxConfig::LoadConfig(const char* path) {
  const HostFile result = loadHostFile(path, *path != '/', text_);
  if (result != HostFile::loaded && result != HostFile::missing) problems.push_back(faultOf(path, result));
  text_.add('\n');
}

void QxConfig::Clear() {
  for (HASHFILE* table : {&blackDomains, &whiteDomains, &blackPatterns, &whitePatterns}) table->clear();
  blackDomains.flags = whiteDomains.flags = HASHTAB::lower;
  for (const ListSection& section : kLists)
    if (section.list) (this->*section.list).empty();
  for (const auto& common : kCommonKeys) (this->*common.value).clear();
  profiles.clear();
  problems.clear();
  lineCount = 0;
  realtime = true;
  text_.empty();
}

void QxConfig::ReadConfig(TBLOCK text) {
  static constexpr ListSection profileLines{}, commonKeys{}, ignored{};
  const ListSection* section = &profileLines;
  while (!text.empty()) {
    const TBLOCK line = TBLOCK::BlockNextLine(text).trimmed();
    if (line.empty() || line.front() == '#') continue;
    if (line.front() == '[') {
      section = TBLOCK::BlockCompareStr(line, "[common]") ? &commonKeys : &ignored;
      for (const ListSection& known : kLists)
        if (TBLOCK::BlockCompareStr(line, known.header)) section = &known;
      if (section == &ignored) problems.push_back("configuration: no list has the name " + STR(line));
      continue;
    }
    ++lineCount;
    if (section == &profileLines) {
      if (!profiles.empty()) profiles += ',';
      TBLOCK::AppendBlockToStr(line, profiles);
    } else if (section == &commonKeys) {
      ReadCommonKey(line);
    } else if (section->table) {
      (this->*section->table).insert(line);
    } else if (section->list) {
      (this->*section->list).append(line);
    }
  }
}

void QxConfig::ReadCommonKey(TBLOCK line) {
  TBLOCK value = line;
  const TBLOCK key = TBLOCK::BlockBeforeChar(value, '=', true);
  if (TBLOCK::BlockCompareStr(key, "realtime") && TBLOCK::BlockCompareStr(value, "disable")) realtime = false;
  for (const auto& common : kCommonKeys) {
    if (!TBLOCK::BlockCompareStr(key, common.key)) continue;
    (this->*common.value).clear();
    TBLOCK::AppendBlockToStr(value, this->*common.value);
  }
}
