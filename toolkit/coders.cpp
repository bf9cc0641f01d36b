/*
 * Unpacks deflate, bzip2 and the formats of liblzma through one kind of sink, which gets the
 * output in pieces and can stop it. undoCoder chooses by the method number of an archive,
 * undoCompression by the first bytes of a file. Work and memory are charged to the Purse along the
 * way, mostly before they are spent. The functions for gzip and bzip2 answer how much they took,
 * so that a stream behind the first can be unpacked too.
 */
#include "toolkit/coders.h"

#include <bzlib.h>
#include <lzma.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>
#include <new>

#include "core/purse.h"
#include "toolkit/inflate.h"
#include "toolkit/reader.h"

using namespace std::string_view_literals;

namespace {

enum : uint64_t { kCopy = 0, kDeflate = 0x40108, kBzip2 = 0x40202 };

// What the library's filters were called at first. Their numbers are now the same.
constexpr struct {
  uint64_t method;
  lzma_vli filter;
} kOldNames[] = {{0x30101, LZMA_FILTER_LZMA1},     {0x3030103, LZMA_FILTER_X86},
                 {0x3030205, LZMA_FILTER_POWERPC}, {0x3030401, LZMA_FILTER_IA64},
                 {0x3030501, LZMA_FILTER_ARM},     {0x3030701, LZMA_FILTER_ARMTHUMB},
                 {0x3030805, LZMA_FILTER_SPARC}};

// Keeps the first `size` bytes of what `unpack` hands on.
template <class Unpack>
std::string collect(uint64_t size, Unpack unpack) {
  std::string out;
  // A sink is asked only after it got a piece, so nothing must be unpacked at all when nothing is
  // wanted.
  if (!size) return out;
  unpack([&](std::string_view piece) {
    // Cuts the piece that passes the limit: with a size of 5 and pieces of 4, it keeps 4 and then
    // 1, and answers false.
    piece = piece.substr(0, static_cast<size_t>(std::min<uint64_t>(piece.size(), size - out.size())));
    Purse::pay(kForKept * piece.size());
    makeRoom(out, piece.size());
    out += piece;
    return out.size() < size;
  });
  return out;
}

// These answer how many packed bytes they took, or 0 when there is no more to unpack behind them.
size_t inflateTo(const UnpackedSink& sink, std::string_view packed, int windowBits) {
  Inflater inflater(packed, windowBits);
  std::array<char, 1 << 14> chunk;
  size_t got = chunk.size();
  // A full chunk may have more behind it; a shorter one is the last.
  while (got == chunk.size()) {
    got = inflater.read(chunk.data(), chunk.size());
    if (got && !sink({chunk.data(), got})) return 0;
  }
  return inflater.ended() ? inflater.taken() : 0;
}

// Of each byte that a decoder takes, and that it gives.
struct Price {
  uint64_t in, out;
};
constexpr Price kForBzip2{250, 8}, kForLzma{64, 2};

// Feeds a decoder piece by piece. `step` answers whether it can go on.
template <class Stream, class Step>
size_t decodeTo(const UnpackedSink& sink, Stream& stream, std::string_view packed, Price price, Step step) {
  constexpr size_t kPiece = 4096;
  std::array<char, 1 << 14> chunk;
  size_t fed = 0;
  for (bool goesOn = true; goesOn;) {
    // Refills only when the decoder has used up its input. At the end of the data the piece is
    // empty, and the decoder can still hand out what it holds.
    if (!stream.avail_in) {
      const std::string_view piece = packed.substr(fed, kPiece);
      Purse::pay(price.in * piece.size());
      stream.next_in = reinterpret_cast<decltype(stream.next_in)>(const_cast<char*>(piece.data()));
      stream.avail_in = static_cast<decltype(stream.avail_in)>(piece.size());
      fed += piece.size();
    }
    stream.next_out = reinterpret_cast<decltype(stream.next_out)>(chunk.data());
    stream.avail_out = chunk.size();
    goesOn = step(stream);
    const size_t got = chunk.size() - stream.avail_out;
    Purse::pay(price.out * got);
    if (got && !sink({chunk.data(), got})) return 0;
    // Without output, waiting input or bytes still to feed, another step would change nothing.
    // This ends the loop for data that are cut off.
    goesOn &= got || stream.avail_in || fed < packed.size();
  }
  // The decoder may stop within a piece: with 8192 bytes fed and 100 unused it took 8092, and the
  // next stream begins there.
  return fed - stream.avail_in;
}

size_t undoBzip2(const UnpackedSink& sink, std::string_view packed) {
  constexpr uint64_t kForStream = 20'000;
  // Paid for each stream, however short, so a file of many tiny ones isn't nearly free.
  Purse::pay(kForStream);
  bz_stream stream{};
  if (BZ2_bzDecompressInit(&stream, 0, 0) != BZ_OK) throw std::bad_alloc();
  const std::unique_ptr<bz_stream, int (*)(bz_stream*)> end(&stream, BZ2_bzDecompressEnd);
  // Kept outside the step, since decodeTo doesn't tell whether the stream ended or the data ran
  // out.
  int code = BZ_OK;
  const size_t taken = decodeTo(sink, stream, packed, kForBzip2, [&](bz_stream& s) {
    code = BZ2_bzDecompress(&s);
    return code == BZ_OK;
  });
  // It unpacks a whole block before it writes a byte, so whoever looks at its start pays for the rest, but
  // not for long runs in it, which are made when they are written.
  constexpr size_t kLongestBlock = 900'000;
  // No new input, so the calls below only write out what was already read. `taken` was worked out
  // before this.
  stream.avail_in = 0;
  std::array<char, 1 << 14> rest;
  // Runs only if the last call filled its buffer, so more may be waiting. The limit allows 55
  // rounds of 16384 bytes.
  for (size_t passed = 0; code == BZ_OK && !stream.avail_out && passed < kLongestBlock;
       passed += rest.size()) {
    stream.next_out = rest.data();
    stream.avail_out = rest.size();
    code = BZ2_bzDecompress(&stream);
    Purse::pay(kForBzip2.out * (rest.size() - stream.avail_out));
  }
  // Cut-off or damaged data never reach the end of the stream, and the 0 stops the caller's loop.
  return code == BZ_STREAM_END ? taken : 0;
}

void undoLzma(const UnpackedSink& sink, lzma_stream& stream, std::string_view packed) {
  // The end of the stream and an error both stop the decoder; what came out before has already
  // reached the sink.
  decodeTo(sink, stream, packed, kForLzma, [](lzma_stream& s) { return lzma_code(&s, LZMA_RUN) == LZMA_OK; });
}

// The tables that chunks of LZMA2 make anew cost more than unpacking most of them.
uint64_t countChunks(std::string_view packed) {
  constexpr uint8_t kPacked = 0x80, kHasProperties = 0xC0;
  uint64_t count = 0;
  Reader in(packed);
  uint8_t control;
  uint16_t size;
  // A control byte of 0 ends the data. Sizes are stored less one, and the first is that of the
  // unpacked bytes.
  while (in.read(control) && control && in.read(size, std::endian::big)) {
    if (control >= kPacked) {
      ++count;
      // In a packed chunk the packed size follows and replaces the first, as it is the one to skip
      // by. From 0xC0 on, a byte of properties comes before the data.
      if (!in.read(size, std::endian::big) || (control >= kHasProperties && !in.skip(1))) break;
    }
    if (!in.skip(size + 1u)) break;
  }
  return count;
}

// As LZMA2 that isn't packed, since the library undoes filters only in front of something.
std::string asChunks(std::string_view plain) {
  constexpr size_t kLongest = 1 << 16;
  std::string chunks;
  // The first chunk has to reset the dictionary, which 1 does; 2 goes on without a reset.
  for (char control = 1; !plain.empty(); control = 2) {
    const std::string_view piece = plain.substr(0, kLongest);
    // Less one, so that the longest piece of 65536 bytes fits 16 bits. "abc" becomes 1, 0, 2, the
    // three letters and the final 0.
    const size_t size = piece.size() - 1;
    chunks += {control, static_cast<char>(size >> 8), static_cast<char>(size)};
    chunks += piece;
    plain.remove_prefix(piece.size());
  }
  return chunks += '\0';
}

std::optional<std::string> undoFilter(lzma_vli id, std::string_view properties, std::string_view packed,
                                      uint64_t size) {
  constexpr uint64_t kTables = 28'000;
  const bool isPacker = id == LZMA_FILTER_LZMA1 || id == LZMA_FILTER_LZMA2;
  // LZMA2 with three packed chunks pays for four sets of tables, any other filter for one.
  Purse::pay(kTables * (id == LZMA_FILTER_LZMA2 ? countChunks(packed) + 1 : 1));
  // The dictionary needs to be no larger than the output, nor than what the purse can still pay
  // for, within the limits of the clamp.
  const auto room = static_cast<uint32_t>(
      std::clamp<uint64_t>(std::min(size, Purse::room() / kForKept), LZMA_DICT_SIZE_MIN, 1 << 30));

  lzma_options_lzma chunks{};
  chunks.dict_size = room;
  // The chain ends at LZMA_VLI_UNKNOWN. A filter that only converts needs the LZMA2 behind it,
  // while a packer is the last itself and gets the end mark moved up to it.
  lzma_filter filters[] = {{id, nullptr}, {LZMA_FILTER_LZMA2, &chunks}, {LZMA_VLI_UNKNOWN, nullptr}};
  if (lzma_properties_decode(filters, nullptr, reinterpret_cast<const uint8_t*>(properties.data()),
                             properties.size()) != LZMA_OK)
    return {};
  // The library allocated the options with malloc, as it was given no allocator, so they are
  // released by free.
  const std::unique_ptr<void, void (*)(void*)> options(filters[0].options, std::free);
  std::string wrapped;
  if (isPacker) {
    // No text refers to what is further away than its own start.
    static_cast<lzma_options_lzma*>(options.get())->dict_size = room;
    Purse::pay(kForKept * room);
    filters[1].id = LZMA_VLI_UNKNOWN;
  } else {
    // `packed` now views `wrapped`, which therefore lives outside this block until the decoding is
    // over.
    packed = wrapped = asChunks(packed);
  }

  lzma_stream stream = LZMA_STREAM_INIT;
  const std::unique_ptr<lzma_stream, void (*)(lzma_stream*)> end(&stream, lzma_end);
  const lzma_ret begun = lzma_raw_decoder(&stream, filters);
  // Lack of memory isn't the fault of the data, so it is thrown; options the library refuses give
  // none.
  if (begun == LZMA_MEM_ERROR) throw std::bad_alloc();
  if (begun != LZMA_OK) return {};
  return collect(size, [&](const UnpackedSink& sink) { undoLzma(sink, stream, packed); });
}

}  // namespace

std::optional<std::string> undoCoder(uint64_t method, std::string_view properties, std::string_view packed,
                                     uint64_t size) {
  if (method == kCopy) {
    Purse::pay(packed.size());
    return std::string(packed.substr(0, static_cast<size_t>(std::min<uint64_t>(size, packed.size()))));
  }
  if (method == kBzip2) return collect(size, [&](const auto& sink) { undoBzip2(sink, packed); });
  if (method == kDeflate)
    return collect(size, [&](const auto& sink) { inflateTo(sink, packed, -MAX_WBITS); });
  const auto* const old = std::ranges::find(kOldNames, method, [](const auto& name) { return name.method; });
  // A number that isn't in the table is taken as the library's own, and refused below if it has no
  // decoder for it.
  const lzma_vli filter = old == std::end(kOldNames) ? method : old->filter;
  if (!lzma_filter_decoder_is_supported(filter)) return {};
  return undoFilter(filter, properties, packed, size);
}

bool undoCompression(std::string_view file, const UnpackedSink& sink) {
  constexpr uint64_t kMostMemory = 64 << 20;
  constexpr auto kGzip = "\x1F\x8B"sv, kBzip = "BZh"sv;
  // What was packed piece by piece is unpacked as one.
  if (file.starts_with(kGzip)) {
    // `taken` starts at 1 only to enter the loop. Each round drops one stream, and a 0 or other
    // bytes behind it end the loop.
    for (size_t taken = 1; taken && file.starts_with(kGzip); file.remove_prefix(taken))
      taken = inflateTo(sink, file, 16 + MAX_WBITS);
    return true;
  }
  if (file.starts_with(kBzip)) {
    for (size_t taken = 1; taken && file.starts_with(kBzip); file.remove_prefix(taken))
      taken = undoBzip2(sink, file);
    return true;
  }
  // The zero bytes belong to the signature, hence the sv: a plain literal would end at the first.
  if (!file.starts_with("\xFD\x37zXZ") && !file.starts_with("\x5D\0\0"sv)) return false;
  lzma_stream stream = LZMA_STREAM_INIT;
  const std::unique_ptr<lzma_stream, void (*)(lzma_stream*)> end(&stream, lzma_end);
  if (lzma_auto_decoder(&stream, kMostMemory, LZMA_CONCATENATED) != LZMA_OK) throw std::bad_alloc();
  undoLzma(sink, stream, file);
  return true;
}

std::optional<std::string> undoCompression(std::string_view file, uint64_t most) {
  bool isPacked = false;
  // With `most` at 0 the lambda wouldn't run, and even a packed file would give none.
  std::string out = collect(most, [&](const UnpackedSink& sink) { isPacked = undoCompression(file, sink); });
  return isPacked ? std::optional(std::move(out)) : std::nullopt;
}
