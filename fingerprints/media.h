// Shapes of images and sound: what the headers inside such a file tell, in one line. `cut` says that the file
// was shortened before, so that its sudden end is no defect.
#pragma once

#include "core/str.h"
#include "core/tblock.h"

void describeJpeg(TBLOCK file, bool cut, STR& shape);
void describePng(TBLOCK file, bool cut, STR& shape);
void describeGif(TBLOCK file, STR& shape);
void describeMp3(TBLOCK file, STR& shape);  // empty without a frame header
