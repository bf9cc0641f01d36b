#include "engine/livelist.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <new>
#include <utility>

#include "content/tagparams.h"
#include "core/ascii.h"
#include "core/compare.h"
#include "core/md5.h"
#include "dictionary/hstuff.h"
#include "engine/writeall.h"

namespace {

constexpr uint32_t kLongestText = 64 << 20;
constexpr uint32_t kRoom = 1 << 16;  // for lines, taken at once

// The windows of minutes that servers tell changes for.
struct Window {
  int64_t seconds;
  const char* name;
};
constexpr Window kWindows[] = {{60, "1m"}, {2 * 60, "2m"}, {5 * 60, "5m"}, {60 * 60, "1h"}};
constexpr const Window& kLongest = kWindows[std::size(kWindows) - 1];

// The one that holds so many seconds, or the longest.
const Window& windowOf(int64_t seconds) {
  return *std::find_if(kWindows, &kLongest, [=](const Window& window) { return seconds <= window.seconds; });
}

// The text before the last `c`; all when there is none.
TBLOCK beforeLast(TBLOCK text, char c) {
  return text.first(static_cast<uint32_t>(std::min(text.view().rfind(c), text.view().size())));
}

// Whether a text is a page, such as that of a portal, and no list. Keys may be Message-IDs: "<id@host>".
bool isPage(std::string_view text, bool isHtml) {
  const size_t start = isHtml ? text.find('<') : text.find_first_not_of(" \t\r\n");
  if (start == text.npos || text[start] != '<') return false;
  const std::string_view name = text.substr(start + 1, text.find_first_of(" \t\r\n>", start) - start - 1);
  return !name.empty() && (isLetter(name[0]) || name[0] == '!' || name[0] == '?') &&
         name.find('@') == name.npos;
}

}  // namespace

QXRT_variable::QXRT_variable(TBLOCK item) {
  int32_t from = 0, to = -1;
  TQEXPR::Function wanted = TQEXPR::fnNone;
  if (!item.empty() && item.back() == ')') {
    item.len--;
    const int64_t open = item.find('(');
    const TBLOCK name = open < 0 ? item : item.first(static_cast<uint32_t>(open));
    wanted = TQEXPR::_FuncNo(name);
    item = item.from(name.len + 1);
  }
  if (!item.empty() && item.back() == ']') {
    item.len--;
    const TBLOCK name = beforeLast(item, '[');
    TBLOCK right = item.from(name.len + 1);
    item = name;
    if (right.find(':') >= 0) {
      const TBLOCK left = TBLOCK::BlockBeforeChar(right, ':', true);
      from = left.empty() ? 0 : TBLOCK::BlockToInt(left, -1);
      to = right.empty() ? -1 : TBLOCK::BlockToInt(right, 0);
      if (from == -1 || to == 0) return;
    }
  }
  field = HSTUFF::getRegexField(item);
  function = wanted;
  first = from;
  last = to;
}

TBLOCK QXRT_variable::part(TBLOCK value) const {
  const auto length = static_cast<int64_t>(value.len);
  const int64_t from = first < 0 ? std::max<int64_t>(first + length, 0) : first;
  int64_t to = last < 0 ? last + length : last;
  if (to < 0 || to >= length) to = length - 1;
  return from > to ? TBLOCK{}
                   : value.from(static_cast<uint32_t>(from)).first(static_cast<uint32_t>(to - from + 1));
}

// The line is read like the attributes of an HTML tag.
QXRT_list::QXRT_list(TBLOCK line, const STR& directory, int64_t timestamp) : attributes_("< " + STR(line)) {
  const auto text = [this](const char* name) {
    TBLOCK value;
    GetTagParamValue(attributes_.block(), name, value);
    return value;
  };
  const auto number = [&](const char* name, int32_t otherwise) {
    return TBLOCK::BlockToInt(text(name), otherwise);
  };
  TBLOCK::AppendBlockToStr(text("url"), url);
  TBLOCKVECT items;
  items.fillFromBigBlock(text("variable"), ',', true);
  for (const TBLOCK item : items) variables.emplace_back(item);
  profiles.fillFromBigBlock(text("profil"), ',', true);
  excludedProfiles.fillFromBigBlock(text("profilexclude"), ',', true);
  spamState = number("spamstate", 0);
  spamScore = number("spamscore", 0);
  TBLOCK::AppendBlockToStr(text("spamcause"), cause);
  cause.append(" (").append(std::to_string(spamScore)).append(")");
  updateFrequency = number("updatefrequency", 30);
  onlyChanges_ = number("incremental", 0);
  since = onlyChanges_ ? timestamp : 0;
  patterns_ = number("match", 0);
  icase_ = number("icase", 0);
  commentFields_ = number("comments", -1);
  text_ = newText();

  if (directory.empty()) return;
  cachePath = directory;
  cachePath.append("/").append(MD5::hex(text("url")));
  loadCache();
}

QXRT_list::Text QXRT_list::newText() const {
  Text text;
  text.keys.flags = icase_ ? HASHTAB::lower : HASHTAB::exact;
  text.keys.setCapacity(10000);
  return text;
}

void QXRT_list::loadCache() {
  if (cachePath.empty()) return;
  const BLOCK cached(cachePath.c_str());
  add(text_, cached.block());
}

bool QXRT_list::holds(TBLOCK value) const {
  if (value.empty()) return false;
  const std::lock_guard lock(mutex_);
  return patterns_ ? !text_.patterns.find(value).empty() : text_.keys.findKey(value) >= 0;
}

// What a line says besides its comment; empty when it is no key.
TBLOCK QXRT_list::entry(TBLOCK line) const {
  if (commentFields_ == -1) line = TBLOCK::BlockBeforeChar(line, ';');
  for (int32_t i = 0; i < commentFields_; ++i) {
    const TBLOCK shorter = beforeLast(line, ';');
    if (shorter.len == line.len) break;
    line = shorter;
  }
  while (!line.empty() && BitChars[line.back()] & bitWhiteSpace) line.len--;
  return syntax::isSame(line, "(null)") ? TBLOCK{} : line;
}

void QXRT_list::add(Text& text, TBLOCK lines) const {
  if (lines.empty()) return;
  addLine(text, text.last.block());
  for (;;) {
    const TBLOCK line = TBLOCK::NextHeaderLine(lines);
    if (lines.empty()) {
      text.last = STR(line);
      return;
    }
    addLine(text, line);
  }
}

// Only lines that bring new keys are kept, so that a server that repeats itself costs no memory.
void QXRT_list::addLine(Text& text, TBLOCK line) const {
  const TBLOCK found = entry(line);
  if (found.empty() || text.keys.findKey(found) >= 0) return;
  std::unique_lock lock(mutex_, std::defer_lock);
  if (&text == &text_) lock.lock();  // lookups needn't wait while old lines are read
  if (text.lines.empty() || text.lines.back().capacity() - text.lines.back().length() <= line.len)
    text.lines.emplace_back(std::max(kRoom, line.len + 1));
  BLOCK& room = text.lines.back();
  const uint32_t start = room.length();
  room.add(line);
  room.add('\n');
  text.size += line.len + 1;
  const TBLOCK key{found.len, room.data() + start + (found.ptr - line.ptr)};
  if (patterns_) text.patterns.append(key);
  text.keys.insert(key, 0);
}

const char* QXRT_list::update() try {
  WBLOCK body = download.writable();
  body = body.from(body.len - withoutByteOrderMark(body).len);
  charset.decode(body, body);
  if (isPage(body.view(), isHtml)) return "a page in HTML is no list";
  const bool all = asksForAll();
  // Changes that came while a slow server was asked may be missing: they are asked for again.
  const bool late =
      !all && answered - since >= windowOf(asked - since).seconds && asked - since < kLongest.seconds;
  const int64_t next = late ? since : asked;
  if (body.empty()) {
    if (!download.capacity()) loadCache();  // nothing ever came; another process may know more
    since = next;
    return nullptr;
  }
  const bool tooLong = uint64_t{size()} + body.len > kLongestText;
  if (all || tooLong) {
    Text text = newText();
    add(text, body);
    const std::lock_guard lock(mutex_);
    std::swap(text_, text);
  } else {
    add(text_, body);
  }
  since = tooLong && !all ? 0 : next;  // 0: all of it is needed next time
  if (!cachePath.empty()) save();
  return nullptr;
} catch (const std::bad_alloc&) {
  return "not enough memory";
}

// A new file takes the place of the old one, so that no reader ever sees half of one.
void QXRT_list::save() const {
  STR path = cachePath;
  path.append(".XXXXXX");
  const int file = mkostemp(path.data(), O_CLOEXEC);
  if (file < 0) return;
  const auto write = [file](const BLOCK& text) { return writeAll(file, text.block()); };
  const bool written = std::ranges::all_of(text_.lines, write) && writeAll(file, text_.last.block());
  if (close(file) || !written || rename(path.c_str(), cachePath.c_str())) unlink(path.c_str());
}

bool QXRT_list::asksForAll() const {
  return !since || since >= asked || (!onlyChanges_ && asked - since > kLongest.seconds);
}

STR QXRT_list::request() const {
  if (asksForAll()) return url;
  const int32_t old = url.hasin("since=", 0, true);
  STR address((old < 0 ? url.block() : url.block().first(static_cast<uint32_t>(old))).trimmed());
  if (!address.empty() && address.back() != '&' && address.back() != '?') address += '&';
  address.append("since=").append(windowOf(asked - since).name);
  return address;
}
