/*
 * Reads the measures of image objects and flags those that can't be right. read_images has to run
 * before check_image, which compares the fields it fills.
 */
#include "pdf/findings.h"
#include "pdf/steps.h"
#include "pdf/values.h"

void read_images(pdf_document_s& document) {
  for (pdf_object_s& object : document.objects) {
    if (object.subtype != PdfSubtype::image) continue;
    ++document.images;
    // A key that is missing leaves the field at the value it had.
    const auto read = [&](PdfPattern key, int32_t& value) {
      const auto found = document_extract_int_value(&document, &object, object.dictionary, key);
      if (found) value = static_cast<int32_t>(*found);
    };
    read(PdfPattern::widthToken, object.imageWidth);
    read(PdfPattern::heightToken, object.imageHeight);
    read(PdfPattern::bitsPerComponentToken, object.bitsPerComponent);
    object.interpolate = pdf_regexp_get(PdfPattern::interpolateToken).find(object.dictionary).has_value();
  }
}

void check_image(pdf_object_s& object) {
  const bool image = object.subtype == PdfSubtype::image;
  if (image && (object.imageWidth < 2 || object.imageHeight < 2))
    object.flags.set(PdfObjectFlag::invalidImageSize);
  if (!object.stream) return;
  const PdfFilters& filters = object.stream->filters;
  for (size_t i = 0; i < filters.size(); ++i) {
    // Such a filter belongs to an image and has to be the last one: Flate before DCT passes, DCT
    // before Flate is flagged.
    if (filters[i]->imageSpecific && (!image || i + 1 < filters.size()))
      object.flags.set(PdfObjectFlag::invalidImageSpecificFilter);
  }
}
