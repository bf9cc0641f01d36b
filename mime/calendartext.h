// What mail programs show of an invitation or a card.
#pragma once

#include "core/charset.h"
#include "core/str.h"

struct CalendarText {
  STR plain, page;  // in the internal form; `page` is HTML
};

// Reads text/calendar or text/vcard, in that charset.
CalendarText ReadCalendar(TBLOCK calendar, TCharset charset);
