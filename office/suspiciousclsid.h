// Classes of embedded objects that are known from attacks.
#pragma once

#include <array>
#include <cstdint>

// What a class, as stored in a directory entry, is known for; null for all others.
const char* suspiciousClass(const std::array<uint8_t, 16>& clsid);
