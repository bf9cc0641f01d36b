/*
 * Unpacks LZMA2 data chunk by chunk into a string that the caller has sized to the length
 * expected. The string itself serves as the decoder's dictionary, so matches copy straight from
 * earlier output. Plain and compressed chunks both move the same position forward. Unpacking stops
 * when the string is full, at the end mark or at a bad chunk, and the string is then cut to what
 * was written.
 */
#include "toolkit/lzma2.h"

#include <lzma/LzmaDec.h>

#include <algorithm>
#include <cstdlib>
#include <new>

#include "toolkit/purse.h"
#include "toolkit/reader.h"

// The SDK has it for this format alone.
extern "C" void LzmaDec_InitDicAndState(CLzmaDec* decoder, Bool initDic, Bool initState);

namespace {

ISzAlloc allocator = {[](void*, size_t n) { return std::malloc(n); }, [](void*, void* p) { std::free(p); }};

// Unpacks into a text of a fixed size, to which later chunks refer.
class Lzma2Chunks {
 public:
  // `out` must neither move nor change its size while this lives, as the decoder writes through a
  // bare pointer to it.
  explicit Lzma2Chunks(std::string& out) {
    decoder_.dic = reinterpret_cast<Byte*>(out.data());
    decoder_.dicBufSize = out.size();
  }
  // Frees the tables alone; the dictionary belongs to the string.
  ~Lzma2Chunks() { LzmaDec_FreeProbs(&decoder_, &allocator); }
  Lzma2Chunks(const Lzma2Chunks&) = delete;
  Lzma2Chunks& operator=(const Lzma2Chunks&) = delete;

  size_t size() const { return decoder_.dicPos; }

  // False at the end, and at a chunk that can't be unpacked.
  bool unpack(Reader& in) {
    constexpr uint8_t plainAnew = 1, plain = 2, lzma = 0x80, newState = 0xA0, newProperties = 0xC0,
                      allAnew = 0xE0;
    uint8_t control, properties;
    uint16_t low, packedSize;
    std::string_view bytes;
    // A control byte of 0 marks the end.
    if (!in.read(control) || !control || !in.read(low, std::endian::big)) return false;
    // Sizes are stored less one, so a chunk is never empty. Controls from 3 to 0x7F are refused.
    if (control < lzma)
      return control <= plain && in.read(bytes, low + 1u) && add(bytes, control == plainAnew);

    if (!in.read(packedSize, std::endian::big)) return false;
    if (control >= newProperties && (!in.read(properties) || !use(properties))) return false;
    // There are no tables until a chunk has brought properties, so the first compressed one must.
    if (!decoder_.probs || !in.read(bytes, packedSize + 1u)) return false;
    // The control's low five bits go on top of `low`: 0xE1 with 5 gives 65536 + 5 + 1 = 65542.
    const size_t size = ((control & 0x1Fu) << 16) + low + 1;
    Purse::pay(kLzmaTables + bytes.size() + size);
    LzmaDec_InitDicAndState(&decoder_, control >= allAnew, control >= newState);
    SizeT read = bytes.size();
    ELzmaStatus status;
    // A last chunk longer than the string is unpacked only as far as there is room.
    const size_t limit = std::min(decoder_.dicBufSize, decoder_.dicPos + size);
    return LzmaDec_DecodeToDic(&decoder_, limit, reinterpret_cast<const Byte*>(bytes.data()), &read,
                               LZMA_FINISH_ANY, &status) == SZ_OK &&
           decoder_.dicPos == limit;
  }

 private:
  bool add(std::string_view bytes, bool anew) {
    Purse::pay(bytes.size());
    LzmaDec_InitDicAndState(&decoder_, anew, False);
    bytes = bytes.substr(0, decoder_.dicBufSize - decoder_.dicPos);
    std::copy(bytes.begin(), bytes.end(), decoder_.dic + decoder_.dicPos);
    decoder_.dicPos += bytes.size();
    // The decoder moves this count only for what it decodes itself. It judges by it how far back a
    // match may reach, so copied bytes must be added here.
    decoder_.processedPos += static_cast<UInt32>(bytes.size());
    return true;
  }
  bool use(uint8_t properties) {
    // The byte is (pb * 5 + lp) * 9 + lc, and this sums lc and lp: 0x5D, or 93, gives 3 + 0.
    if (properties % 9 + properties / 9 % 5 > 4) return false;  // the format has no larger tables
    const Byte all[LZMA_PROPS_SIZE] = {properties, 0xFF, 0xFF, 0xFF, 0xFF};  // the whole text is at hand
    // Allocates tables without a dictionary. Lack of memory throws, while bad properties merely
    // end the unpacking.
    const SRes result = LzmaDec_AllocateProbs(&decoder_, all, sizeof all, &allocator);
    if (result == SZ_ERROR_MEM) throw std::bad_alloc();
    return result == SZ_OK;
  }

  CLzmaDec decoder_{};
};

}  // namespace

void unpackLzma2(std::string_view packed, std::string& out) {
  Lzma2Chunks chunks(out);
  Reader in(packed);
  // The room is tested first, so a full string ends the loop without a look at the end mark.
  while (chunks.size() < out.size() && chunks.unpack(in)) {
  }
  out.resize(chunks.size());
}
