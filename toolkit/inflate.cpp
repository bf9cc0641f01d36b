#include "toolkit/inflate.h"

#include <sys/mman.h>

#include <algorithm>
#include <memory>
#include <new>

#include "core/purse.h"

namespace {

// A block may have tables of its own, and no data.
constexpr uint64_t kForBlock = 1000, kForByte = 4;
constexpr size_t kPiece = 1 << 17;  // of what comes out before it is paid and kept; most streams have less

// Whether a zlib stream that has ended has the checksum of its text, which comes in two pieces.
bool hasChecksum(std::string_view stream, std::string_view text, std::string_view more) {
  uLong sum = adler32(0, nullptr, 0);
  for (const std::string_view piece : {text, more})
    sum = adler32_z(sum, reinterpret_cast<const Bytef*>(piece.data()), piece.size());
  const char stored[] = {static_cast<char>(sum >> 24), static_cast<char>(sum >> 16),
                         static_cast<char>(sum >> 8), static_cast<char>(sum)};
  return stream.ends_with(std::string_view(stored, sizeof stored));
}

}  // namespace

void makeRoom(std::string& out, size_t more, size_t promised) {
  constexpr uintptr_t page = 2 << 20;
  if (more <= out.capacity() - out.size()) return;
  out.reserve(std::max(out.size() + more + promised, 2 * out.capacity()));
  const auto data = reinterpret_cast<uintptr_t>(out.data());
  const uintptr_t begin = (data + page - 1) / page * page, end = (data + out.capacity()) / page * page;
  if (begin < end) madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}

Inflater::Inflater(std::string_view packed, int windowBits) : packed_(packed.substr(0, UINT32_MAX)) {
  Purse::pay(kForBlock);
  code_ = inflateInit2(&zlib_, windowBits);
  if (code_ == Z_MEM_ERROR) throw std::bad_alloc();
  zlib_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed_.data()));
  zlib_.avail_in = static_cast<uInt>(packed_.size());
}

bool Inflater::goOnIn(std::string_view packed) {
  const size_t behind = taken();
  if (packed.data() != packed_.data() || packed.size() < behind) return false;
  packed_ = packed.substr(0, UINT32_MAX);
  zlib_.avail_in = static_cast<uInt>(packed_.size() - behind);
  return true;
}

size_t Inflater::read(char* out, size_t size) {
  constexpr int kBehindBlock = 128;
  size_t written = 0;
  for (bool goesOn = true; goesOn && (code_ == Z_OK || code_ == Z_BUF_ERROR);) {
    const auto room = static_cast<uInt>(std::min(size - written, kPiece));
    const size_t before = taken();
    zlib_.next_out = reinterpret_cast<Bytef*>(out + written);
    zlib_.avail_out = room;
    code_ = inflate(&zlib_, Z_BLOCK);
    if (code_ == Z_MEM_ERROR) throw std::bad_alloc();
    const size_t now = room - zlib_.avail_out, read = taken() - before;
    written += now;
    const bool isBehindBlock = zlib_.data_type & kBehindBlock;
    Purse::pay(kForByte * (read + now) + (isBehindBlock ? kForBlock : 0));
    // The stream's end may still stand behind what fills `out`.
    goesOn = isBehindBlock || (written < size && read + now);
  }
  return written;
}

InflateResult inflateZlib(std::string_view data, const InflateLimits& limits, std::string& out,
                          InflateRest* rest) {
  out.clear();
  if (data.empty()) return InflateResult::empty;
  std::unique_ptr<Inflater> stream;
  if (rest && rest->inflater && rest->inflater->goOnIn(data)) {
    stream = std::move(rest->inflater);
    out = std::move(rest->out);
  } else {
    stream = std::make_unique<Inflater>(data);
  }
  Inflater& inflater = *stream;
  if (inflater.damaged()) return InflateResult::internal;
  inflater.ignoreChecksum();  // worked out at the end: most of what grows beyond the limits never gets there
  const auto piece = std::make_unique_for_overwrite<char[]>(kPiece);
  // Bytes from one test of the ratio to the next. The end counts as that of its chunk.
  const uint64_t period = limits.ratio == -1 ? UINT64_MAX : uint64_t{limits.chunk} * limits.period;
  InflateResult result = InflateResult::ok;
  for (bool goesOn = true; goesOn;) {
    const uint64_t before = out.size(), room = std::min<uint64_t>(limits.most - before, kPiece);
    const auto size = static_cast<size_t>(std::min<uint64_t>({kPiece, period - before % period, room + 1}));
    const size_t produced = inflater.read(piece.get(), size);
    const auto isSound = [&] {
      if (!inflater.ended()) return !inflater.damaged();
      return hasChecksum(data.substr(0, inflater.taken()), out, {piece.get(), produced});
    };
    if (limits.whole && !isSound()) {
      result = InflateResult::damaged;
      break;
    }
    goesOn = produced == size && produced <= room;
    const uint64_t length = before + produced, taken = inflater.taken();
    const bool isTested = goesOn ? length % period == 0 : length % period > period - limits.chunk;
    const bool isMalicious = (produced > room && limits.whole) ||
                             (isTested && length > static_cast<uint64_t>(limits.ratio) * taken);
    if (isMalicious) {
      result = InflateResult::malicious;
      if (rest) *rest = {std::move(stream), std::move(out.append(piece.get(), produced))};
      break;
    }
    // Makes room at once for what all of the data promises: moving much of it costs more than inflating it.
    const uint64_t promised = goesOn ? length * (data.size() - taken) / taken : 0;
    makeRoom(out, produced,
             static_cast<size_t>(std::min({promised, limits.most - before, Purse::room() / kForByte})));
    out.append(piece.get(), std::min(produced, static_cast<size_t>(room)));
  }
  if (result != InflateResult::ok) out.clear();
  // Streams that promised more than they had mustn't hold the room: many of them would use up a 32-bit host.
  if (out.capacity() / 2 > out.size()) out.shrink_to_fit();
  return result == InflateResult::ok && out.empty() ? InflateResult::empty : result;
}
