// The forms of a URL that rules match: without personal data, case, fragment, query and deeper directories.
#pragma once

#include "core/strvect.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"

// Without its fragment and the "/", "?" and "\" at its end.
TBLOCK UrlWithoutFragment(TBLOCK url);

// Adds the forms to `forms`, each once: views into the URL or into texts that `store` owns.
void AddUrlForms(TBLOCK url, const HSTUFF* dico, TBLOCKVECT& forms, STRVECT& store);
