// No dictionary inside the library yet: ten empty pieces.
#include "dictionary/readykwo.h"

extern "C" {
// An array needs at least one element in standard C++. The header's extern declarations must come
// first: a const array without one would be local to this file.
const uint8_t ReadyKWO_0[1] = {};
const uint8_t ReadyKWO_1[1] = {};
const uint8_t ReadyKWO_2[1] = {};
const uint8_t ReadyKWO_3[1] = {};
const uint8_t ReadyKWO_4[1] = {};
const uint8_t ReadyKWO_5[1] = {};
const uint8_t ReadyKWO_6[1] = {};
const uint8_t ReadyKWO_7[1] = {};
const uint8_t ReadyKWO_8[1] = {};
const uint8_t ReadyKWO_9[1] = {};
// The length isn't tied to the array, so a piece that gets content needs its number changed, too.
unsigned int getReadyKWOLen_0() {
  return 0;
}
unsigned int getReadyKWOLen_1() {
  return 0;
}
unsigned int getReadyKWOLen_2() {
  return 0;
}
unsigned int getReadyKWOLen_3() {
  return 0;
}
unsigned int getReadyKWOLen_4() {
  return 0;
}
unsigned int getReadyKWOLen_5() {
  return 0;
}
unsigned int getReadyKWOLen_6() {
  return 0;
}
unsigned int getReadyKWOLen_7() {
  return 0;
}
unsigned int getReadyKWOLen_8() {
  return 0;
}
unsigned int getReadyKWOLen_9() {
  return 0;
}
}
