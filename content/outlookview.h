// Outlook obeys conditional comments, "<!--[if mso]>for it alone<![endif]-->": its readers may see another
// page.
#pragma once

#include <optional>
#include <string_view>

#include "core/str.h"
#include "core/tblock.h"

inline constexpr std::string_view kConditional = "<!--[if";  // begins such a comment

// Cuts off the condition that follows there, with its "]>", and tells whether it holds in Outlook. Nothing,
// and the text stays, when there is none.
std::optional<bool> cutOutlookCondition(TBLOCK& text);

// Writes a page as Outlook reads it. False when it shows little that others don't.
bool WriteOutlookView(TBLOCK page, STR& out);
