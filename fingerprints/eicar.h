#pragma once

#include <string>

// The harmless text of 68 characters that all virus scanners report, for tests.
std::string eicarText();
