// Places for what contexts and scans don't have yet. Whoever builds one moves it to a file of its own.
#pragma once

#include <ctime>

#include "engine/context.h"

using WCLK = timespec;  // when a scan began

// The statistics report, with its cipher.
void initQxgniClient(RO_CONTEXT& context);
void closeQxgniClient(RO_CONTEXT& context);
void sendToQxgni(RO_CONTEXT* context, TQXMSG& message, const WCLK& start);

// The PDF and Office analysers: set pdfReady and officeReady when they run, and stop those that do.
void startAnalysers(RO_CONTEXT& context);
void stopAnalysers(RO_CONTEXT& context);
