// The dictionary that ships inside the library: one packed keyword image in ten pieces of any length, which
// the build makes from the keyword sources.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {
extern const uint8_t ReadyKWO_0[];
extern const uint8_t ReadyKWO_1[];
extern const uint8_t ReadyKWO_2[];
extern const uint8_t ReadyKWO_3[];
extern const uint8_t ReadyKWO_4[];
extern const uint8_t ReadyKWO_5[];
extern const uint8_t ReadyKWO_6[];
extern const uint8_t ReadyKWO_7[];
extern const uint8_t ReadyKWO_8[];
extern const uint8_t ReadyKWO_9[];
unsigned int getReadyKWOLen_0();
unsigned int getReadyKWOLen_1();
unsigned int getReadyKWOLen_2();
unsigned int getReadyKWOLen_3();
unsigned int getReadyKWOLen_4();
unsigned int getReadyKWOLen_5();
unsigned int getReadyKWOLen_6();
unsigned int getReadyKWOLen_7();
unsigned int getReadyKWOLen_8();
unsigned int getReadyKWOLen_9();
}
#pragma GCC visibility pop
