// Outlook obeys conditional comments, "<!--[if mso]>for it alone<![endif]-->": its readers may see another
// page.
#pragma once

#include "core/str.h"
#include "core/tblock.h"

// Writes a page as Outlook reads it. False when it shows little that others don't.
bool WriteOutlookView(TBLOCK page, STR& out);
