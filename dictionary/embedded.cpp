/*
 * Builds the dictionary that is linked into the program: joins its ten pieces in order into one
 * image, loads that and precompiles the result before it is handed on.
 */
#include "core/lasting.h"
#include "dictionary/hstuff.h"
#include "dictionary/readykwo.h"

std::shared_ptr<const HSTUFF> HSTUFF::embedded() {
  return lasting([] {
    const TBLOCK pieces[] = {{getReadyKWOLen_0(), ReadyKWO_0}, {getReadyKWOLen_1(), ReadyKWO_1},
                             {getReadyKWOLen_2(), ReadyKWO_2}, {getReadyKWOLen_3(), ReadyKWO_3},
                             {getReadyKWOLen_4(), ReadyKWO_4}, {getReadyKWOLen_5(), ReadyKWO_5},
                             {getReadyKWOLen_6(), ReadyKWO_6}, {getReadyKWOLen_7(), ReadyKWO_7},
                             {getReadyKWOLen_8(), ReadyKWO_8}, {getReadyKWOLen_9(), ReadyKWO_9}};
    BLOCK image;
    for (TBLOCK piece : pieces) image.add(piece);
    auto index = load(std::move(image));
    if (index) index->precompile();
    // The shared pointer kept here is null when the load failed.
    return std::make_unique<const std::shared_ptr<const HSTUFF>>(std::move(index));
  });
}
