/*
 * Empty bodies: nothing is reported and no analyser starts.
 */
#include "engine/unbuilt.h"

void initQxgniClient(RO_CONTEXT&) {}
void closeQxgniClient(RO_CONTEXT&) {}
void sendToQxgni(RO_CONTEXT*, TQXMSG&, const WCLK&) {}
void startAnalysers(RO_CONTEXT&) {}
void stopAnalysers(RO_CONTEXT&) {}
