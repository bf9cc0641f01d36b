#include "toolkit/inflate.h"

#include <sys/mman.h>

#include <algorithm>
#include <new>

#include "toolkit/purse.h"

namespace {

// Halves the time that large data takes: else most of it goes into touching one small page after the other.
void useHugePages(const std::string& buffer) {
  constexpr uintptr_t page = 2 << 20;
  const auto data = reinterpret_cast<uintptr_t>(buffer.data());
  const uintptr_t begin = (data + page - 1) / page * page, end = (data + buffer.capacity()) / page * page;
  if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}

}  // namespace

Inflater::Inflater(std::string_view packed, int windowBits) : packed_(packed), rest_(packed) {
  Purse::pay(1000);  // for its tables
  code_ = inflateInit2(&zlib_, windowBits);
  if (code_ == Z_MEM_ERROR) throw std::bad_alloc();
}

size_t Inflater::read(char* out, size_t size) {
  constexpr size_t kPiece = 512;
  // Blocks that hold nothing but tables make more work than their size tells.
  constexpr uint64_t kForPackedByte = 16;
  size_t written = 0;
  while (code_ == Z_OK || code_ == Z_BUF_ERROR) {
    if (!zlib_.avail_in) {
      // The stream's end may still stand behind what fills `out`.
      const std::string_view piece = rest_.substr(0, kPiece);
      if (piece.empty()) break;
      Purse::pay(kForPackedByte * piece.size());
      zlib_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(piece.data()));
      zlib_.avail_in = static_cast<uInt>(piece.size());
      rest_.remove_prefix(piece.size());
    }
    const auto room = static_cast<uInt>(std::min<size_t>(size - written, 1 << 16));
    zlib_.next_out = reinterpret_cast<Bytef*>(out + written);
    zlib_.avail_out = room;
    code_ = inflate(&zlib_, Z_NO_FLUSH);
    if (code_ == Z_MEM_ERROR) throw std::bad_alloc();
    const size_t now = room - zlib_.avail_out;
    written += now;
    Purse::pay(now);
    if (written == size && zlib_.avail_in) break;
  }
  return written;
}

InflateResult inflateZlib(std::string_view data, const InflateLimits& limits, std::string& out) {
  out.clear();
  if (data.empty()) return InflateResult::empty;
  Inflater inflater(data);
  if (inflater.damaged()) return InflateResult::internal;
  std::string chunk(limits.chunk, '\0');
  uint32_t passes = 0;
  InflateResult result = InflateResult::ok;
  for (size_t produced = chunk.size(); produced == chunk.size() && !inflater.damaged();) {
    produced = inflater.read(chunk.data(), chunk.size());
    if (inflater.damaged() && limits.whole) {
      result = InflateResult::damaged;
      break;
    }
    if (produced > limits.most - out.size()) {
      if (limits.whole) result = InflateResult::malicious;
      break;
    }
    // Makes room at once for what all of the data promises: moving much of it costs more than inflating it.
    const uint64_t taken = inflater.taken();
    if (out.size() + produced > out.capacity() && taken) {
      const uint64_t promised = (out.size() + produced) * data.size() / taken;
      out.reserve(out.size() + produced +
                  static_cast<size_t>(std::min({promised, limits.most - out.size(), Purse::room()})));
      useHugePages(out);
    }
    out.append(chunk, 0, produced);
    if (limits.ratio != -1 && produced && taken && ++passes % limits.period == 0 &&
        out.size() > static_cast<uint64_t>(limits.ratio) * taken) {
      result = InflateResult::malicious;
      break;
    }
  }
  if (result != InflateResult::ok) out.clear();
  // Streams that promised more than they had mustn't hold the room: many of them would use up a 32-bit host.
  if (out.capacity() / 2 > out.size()) out.shrink_to_fit();
  return result == InflateResult::ok && out.empty() ? InflateResult::empty : result;
}
