// Inflates data whose sender may have packed a bomb.
#pragma once

#include <zlib.h>

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

// Of each byte that is kept, besides what making it costs: memory is dearer than time.
constexpr uint64_t kForKept = 4;

// Makes room for more text, and at once for what is promised of it. Large pages halve the time that large
// data take: else most of it goes into touching one small page after the other.
void makeRoom(std::string& out, size_t more, size_t promised = 0);

// A deflated stream, which pays for each block, and for each byte that goes in or comes out.
class Inflater {
 public:
  // windowBits: as zlib names the format.
  explicit Inflater(std::string_view packed, int windowBits = MAX_WBITS);
  ~Inflater() { inflateEnd(&zlib_); }
  Inflater(const Inflater&) = delete;
  Inflater& operator=(const Inflater&) = delete;

  void ignoreChecksum() { inflateValidate(&zlib_, 0); }  // which spares working it out

  // Goes on in other data that begin with the same, at the same place; false when they don't.
  bool goOnIn(std::string_view packed);

  // Fills `out` as far as there is data. Answers how much it wrote.
  size_t read(char* out, size_t size);

  size_t taken() const { return packed_.size() - zlib_.avail_in; }  // of the packed data
  bool ended() const { return code_ == Z_STREAM_END; }
  // It can't go on here.
  bool damaged() const { return code_ != Z_OK && code_ != Z_BUF_ERROR && !ended(); }

 private:
  std::string_view packed_;
  z_stream zlib_{};
  int code_ = Z_OK;
};

enum class InflateResult : uint32_t {
  ok = 0,
  empty = 2,      // nothing in, or nothing out
  internal = 3,   // zlib refuses to work
  damaged = 4,    // no zlib data, or it needs a dictionary
  malicious = 5,  // grows beyond the limits
};

struct InflateLimits {
  uint32_t chunk = 4096;       // bytes inflated at a time, at least 1
  int32_t ratio = 150;         // of output to input; -1: none
  uint32_t period = 10;        // chunks from one test of the ratio to the next, at least 1
  uint64_t most = UINT64_MAX;  // bytes that may come out
  bool whole = true;           // else what comes before damage, or `most` of it, is enough
};

// A stream that grew beyond the limits, as far as it was inflated.
struct InflateRest {
  std::unique_ptr<Inflater> inflater;
  std::string out;
};

// `out` receives the data, or nothing unless the result is ok. A stream that breaks off gives what it has,
// and what follows its end is ignored. `rest` receives what is malicious, for another call with other limits.
InflateResult inflateZlib(std::string_view data, const InflateLimits& limits, std::string& out,
                          InflateRest* rest = nullptr);
