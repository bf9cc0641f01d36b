#include "toolkit/inflate.h"

#include <sys/mman.h>
#include <zlib.h>

#include <algorithm>
#include <new>

namespace {

// Halves the time that large data takes: else most of it goes into touching one small page after the other.
void useHugePages(const std::string& buffer) {
  constexpr uintptr_t page = 2 << 20;
  const auto data = reinterpret_cast<uintptr_t>(buffer.data());
  const uintptr_t begin = (data + page - 1) / page * page, end = (data + buffer.capacity()) / page * page;
  if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}

InflateResult inflateAll(z_stream& zlib, const InflateLimits& limits, Budget& budget, std::string& out) {
  const uint64_t input = zlib.avail_in;
  std::string chunk(limits.chunk, '\0');
  uint32_t passes = 0;
  bool damaged = false;
  do {
    zlib.next_out = reinterpret_cast<Bytef*>(chunk.data());
    zlib.avail_out = limits.chunk;
    const int code = inflate(&zlib, Z_NO_FLUSH);
    damaged = code == Z_DATA_ERROR || code == Z_NEED_DICT;
    if (damaged && limits.whole) return InflateResult::damaged;
    if (code == Z_MEM_ERROR) throw std::bad_alloc();
    if (!damaged && code != Z_OK && code != Z_STREAM_END && code != Z_BUF_ERROR)
      return InflateResult::internal;

    const size_t produced = limits.chunk - zlib.avail_out;
    if (!budget.take(produced)) {
      if (limits.whole) return InflateResult::malicious;
      break;
    }
    // Makes room at once for what all of the data promises: moving much of it costs more than inflating it.
    if (out.size() + produced > out.capacity() && zlib.total_in) {
      const uint64_t promised = (out.size() + produced) * input / zlib.total_in;
      out.reserve(out.size() + produced + static_cast<size_t>(std::min(promised, budget.left())));
      useHugePages(out);
    }
    out.append(chunk, 0, produced);
    if (limits.ratio != -1 && produced && zlib.total_in && ++passes % limits.period == 0 &&
        static_cast<int64_t>(out.size()) > int64_t{limits.ratio} * static_cast<int64_t>(zlib.total_in)) {
      return InflateResult::malicious;
    }
  } while (!zlib.avail_out && !damaged);
  return out.empty() ? InflateResult::empty : InflateResult::ok;
}

}  // namespace

InflateResult inflateZlib(std::string_view data, const InflateLimits& limits, Budget& budget,
                          std::string& out) {
  out.clear();
  if (data.empty()) return InflateResult::empty;
  z_stream zlib{};
  zlib.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
  zlib.avail_in = static_cast<uInt>(std::min<size_t>(data.size(), UINT32_MAX));
  const int begun = inflateInit(&zlib);
  if (begun == Z_MEM_ERROR) throw std::bad_alloc();
  if (begun != Z_OK) return InflateResult::internal;
  struct End {
    z_stream& zlib;
    ~End() { inflateEnd(&zlib); }
  } end{zlib};
  const InflateResult result = inflateAll(zlib, limits, budget, out);
  if (result != InflateResult::ok) out.clear();
  // Streams that promised more than they had mustn't hold the room: many of them would use up a 32-bit host.
  if (out.capacity() / 2 > out.size()) out.shrink_to_fit();
  return result;
}
