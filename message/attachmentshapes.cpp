/*
 * Empties the shape where a function has one and touches none of the lists, so callers get no
 * shape and no new entries.
 */
#include "message/attachmentshapes.h"

#include "message/tqxmsg.h"

// None of these formats is read yet.

void TQXMSG::getAdnFromAttach(BLOCKPART&, STR& out) {
  out.clear();
}

void newAdnFromBlockPDF(BLOCKPART&, STRVECT&, STRVECT&, STRVECT&, STRVECT&, TQXDICO&) {}

void newAdnFromBlockMSOF(TBLOCK, TQXDICO&, const SectionName&, TBLOCK, STR& out, STRVECT&, STRVECT&) {
  out.clear();
}

void AdnFromBlockZIP(BLOCKPART&, TQXDICO&, uint32_t, STR& out, STRVECT&) {
  out.clear();
}
