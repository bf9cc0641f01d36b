// TTEXTCONTEXT: what the plain-text scanner learns from one body. Its views point into that text.
#pragma once

#include "content/linklist.h"
#include "content/unsubscribe.h"
#include "core/strvect.h"
#include "core/tblockvect.h"
#include "dictionary/tqxdico.h"
#include "ostrel_export.h"

struct TTEXTCONTEXT {
  bool beginsWithTag = false;  // a text began with a known HTML tag
  TLINKVECT links;
  STRVECT nestedUrls;  // owned texts of URLs nested in links
  UnsubLinks unsubs;
  uint32_t tagCount = 0;       // known HTML tags in the last text
  int32_t urlDecodeCount = 0;  // disguised URLs
  TBLOCK text;                 // the last text, rewritten
  TQXDICO* dico = nullptr;

  void clear();
  TLINKITEM* addUrl(WBLOCK url, TBLOCK before);
};

// Collects the URLs of a text and rewrites it in place (inline images become "!%IMG%!", data "!%DATA%!");
// returns its new length.
uint32_t ParseText(WBLOCK text, TTEXTCONTEXT& context, TQXDICO* dico);
// The same for hosts: the text must be writable.
OSTREL_EXPORT uint32_t QxTextParse(TBLOCK text, TTEXTCONTEXT& context, TQXDICO* dico);
