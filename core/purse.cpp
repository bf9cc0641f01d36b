/*
 * Books a payment as far as the purse reaches, beyond its own share on the common one too, then
 * throws for a shortfall.
 */
#include "core/purse.h"

constinit thread_local Purse* Purse::open_ = nullptr;

void Purse::payForText(uint64_t bytes) {
  if (isForText()) open_->take(bytes);
}

void Purse::take(uint64_t bytes) {
  const uint64_t paid = std::min(bytes, left_);
  left_ -= paid;
  const uint64_t own = std::min(paid, own_);
  own_ -= own;
  if (common_) common_->left_ -= paid - own;
  if (paid < bytes) throw Empty();
}
