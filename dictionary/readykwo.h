// The dictionary that ships inside the library: one packed keyword image in ten pieces of any length, which
// the build makes from the keyword sources.
#pragma once

#include <cstdint>

#include "ostrel_export.h"

extern "C" {
extern OSTREL_EXPORT const uint8_t ReadyKWO_0[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_1[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_2[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_3[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_4[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_5[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_6[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_7[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_8[];
extern OSTREL_EXPORT const uint8_t ReadyKWO_9[];
OSTREL_EXPORT unsigned int getReadyKWOLen_0();
OSTREL_EXPORT unsigned int getReadyKWOLen_1();
OSTREL_EXPORT unsigned int getReadyKWOLen_2();
OSTREL_EXPORT unsigned int getReadyKWOLen_3();
OSTREL_EXPORT unsigned int getReadyKWOLen_4();
OSTREL_EXPORT unsigned int getReadyKWOLen_5();
OSTREL_EXPORT unsigned int getReadyKWOLen_6();
OSTREL_EXPORT unsigned int getReadyKWOLen_7();
OSTREL_EXPORT unsigned int getReadyKWOLen_8();
OSTREL_EXPORT unsigned int getReadyKWOLen_9();
}
