// Purse: what work on a message may cost, in bytes that are read, written or kept: about a nanosecond each.
//
// Whoever works pays for it from the purse that is open on his thread, in the few places through which all
// work goes. So no combination of inputs makes much work, and a verdict doesn't depend on the machine.
//
// A scan has one for the message's text. Most work on it is cheap, so only hard searches for patterns and
// what is done with long pieces count. The analysis of attached files opens others, from which all work is
// paid.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

class Purse {
 public:
  // Thrown by pay() when the purse is empty. It ends the analysis, from any depth; what was found stands.
  struct Empty {};

  static constexpr uint64_t kCommon = 128 << 20;  // for all attachments of a message together
  static constexpr uint64_t kForByte = 512;       // and for each byte of one that is examined
  static constexpr uint64_t kForAnalysis = 1000;

  static constexpr uint64_t kForText = 400'000'000;  // of a message; honest ones hardly draw on it

  // What it pays, but for the first `own` bytes, is taken from `common` too, which must outlive it.
  Purse() = default;
  explicit Purse(uint64_t common) : left_(common) {}
  Purse(Purse& common, uint64_t own) : left_(own + common.left_), own_(own), common_(&common) {}

  // For the text of a message.
  static Purse forText(uint64_t most) {
    Purse purse(most);
    purse.isForText_ = true;
    return purse;
  }

  uint64_t left() const { return left_; }

  // Runs an analysis that pays from this purse. False when the purse ran empty or was told to be short.
  template <class Analysis>
  bool spendOn(Analysis&& analysis) {
    const Opened opened(this);
    try {
      std::forward<Analysis>(analysis)();
    } catch (const Empty&) {
      isShort_ = true;
    }
    return !isShort_;
  }

  // Pays from the open purse. Without one, as in a host's own calls, work is free.
  static void pay(uint64_t bytes) {
    if (open_) open_->take(bytes);
  }
  // Pay for a search that passed over so many bytes, and for a copy, when it is the text's purse that is
  // open: in files the reader pays. Short pieces are free, since a message has only so many.
  static void payForSearch(uint64_t bytes) {
    if (bytes >= kShortSearch) payForText(bytes / 4);
  }
  static void payForCopy(uint64_t bytes) {
    if (bytes >= kShortCopy) payForText(bytes * 4);
  }
  // Pays for so many comparisons with short patterns: lists may be long, and be asked for each link.
  static void payForPatterns(uint64_t count) { payForText(count * 8); }
  // What the open purse has left.
  static uint64_t room() { return open_ ? open_->left_ : UINT64_MAX; }
  static bool isOpen() { return open_; }
  static bool isForText() { return open_ && open_->isForText_; }
  // For an analysis that went on behind a part that cost too much: the open purse wasn't enough.
  static void tellShort() {
    if (open_) open_->isShort_ = true;
  }
  // Runs the analysis of a document within another, or one of several analyses, on half of what is left, so
  // that a bomb leaves enough for what stands beside it. False when that half was used up.
  template <class Analysis>
  static bool payHalfFor(Analysis&& analysis) {
    if (!open_) {
      std::forward<Analysis>(analysis)();
      return true;
    }
    pay(kForAnalysis);  // or many that find the purse empty would cost much together
    Purse& outer = *open_;
    const uint64_t half = outer.left_ / 2;
    Purse inner(half);
    const bool isEnough = inner.spendOn(std::forward<Analysis>(analysis));
    outer.take(half - inner.left_);
    return isEnough;
  }

 private:
  // Opens a purse in place of the one that is open, until the end of its life.
  class Opened {
   public:
    explicit Opened(Purse* purse) : before_(std::exchange(open_, purse)) {}
    ~Opened() { open_ = before_; }
    Opened(const Opened&) = delete;
    Opened& operator=(const Opened&) = delete;

   private:
    Purse* const before_;
  };

  static constexpr uint64_t kShortSearch = 1024, kShortCopy = 64;

  static void payForText(uint64_t bytes);
  void take(uint64_t bytes);

  uint64_t left_ = kCommon;
  uint64_t own_ = 0;
  bool isShort_ = false, isForText_ = false;
  Purse* common_ = nullptr;
  static constinit thread_local Purse* open_;
};
