/*
 * Collects the text of a document's pages and of the text notes on them. detect_text takes the
 * first Pages object, walks the objects its Kids refer to and hands each page to one PageTexts,
 * which reads the page's contents and then its annotations. Finding a place for text sets flags on
 * object and document; the text itself is stored only if extraction is on and the character limit
 * leaves room. That limit is shared by all pages through the document's total.
 */
#include <algorithm>
#include <map>

#include "core/ascii.h"
#include "pdf/find.h"
#include "pdf/steps.h"
#include "pdf/text.h"
#include "pdf/unpack.h"
#include "pdf/values.h"

namespace {

class PageTexts {
 public:
  explicit PageTexts(pdf_document_s& document) : document_(document), config_(*document.config) {}

  void read(const pdf_object_s& page, uint32_t number) {
    const std::string_view dictionary = page.dictionary;
    const auto resources =
        document_extract_dict_value(&document_, &page, dictionary, PdfPattern::tokenResources);
    // Without a font among its resources, a page's contents are passed over; its annotations are
    // still read.
    if (resources && document_extract_dict_value(&document_, &page, *resources, PdfPattern::tokenFont)) {
      for (pdf_object_s* content : contents(dictionary)) {
        if (!content->stream) continue;
        // Flagged before anything is extracted, so the flags are set even when extraction is off
        // or no strings turn up.
        tell(*content);
        add(*content, number, shownText(*content));
      }
    }
    const auto annotations = document_extract_array_value(dictionary, PdfPattern::annotsToken);
    if (!annotations) return;
    for (pdf_object_s* note : document_get_referenced_objects(document_, *annotations)) {
      if (note->subtype != PdfSubtype::text || !holds(note->dictionary, "/Contents")) continue;
      tell(*note);
      const auto text =
          document_extract_string_value(&document_, note, note->dictionary, PdfPattern::tokenContents);
      if (text && text->size() >= 3) add(*note, number, *text);
    }
  }

 private:
  std::vector<pdf_object_s*> contents(std::string_view page) const {
    // Contents may be an array of references or a single one; the array is tried first.
    if (const auto array = document_extract_array_value(page, PdfPattern::tokenContents)) {
      return document_get_referenced_objects(document_, *array);
    }
    const auto id = document_extract_object_reference(page, PdfPattern::tokenContents);
    pdf_object_s* object = id ? document_get_object(document_, *id, PdfWanted::anything) : nullptr;
    return object ? std::vector{object} : std::vector<pdf_object_s*>();
  }

  void tell(pdf_object_s& object) {
    object.flags.set(PdfObjectFlag::textFound);
    document_.flags.set(PdfFlag::textFound);
  }

  // Characters that may still be added.
  size_t left() const {
    const uint32_t limit = config_.characterTextCountLimit;
    // Zero means no limit. The min keeps the subtraction from wrapping: with a limit of 100 and a
    // total of 90, ten are left; with a total of 120, none.
    return limit ? limit - std::min(limit, document_.totalTextCharacters) : SIZE_MAX;
  }

  void add(pdf_object_s& object, uint32_t page, std::string_view text) {
    if (!config_.extractText) return;
    // Cuts the text to the room left, so the total can't pass a limit that is set.
    text = text.substr(0, left());
    if (text.empty()) return;
    Purse::pay(text.size());
    document_.totalTextCharacters += static_cast<uint32_t>(text.size());
    document_text_add(document_, {&object, page, std::string(text)});
  }

  // The strings of a page's content, joined. Pages may name one content many times: it is read once.
  std::string_view shownText(pdf_object_s& object) {
    const size_t most = left();
    if (!config_.extractText || !most) return {};
    // Entries of a map stay in place when others are added, so views of earlier texts remain
    // valid.
    const auto [found, isNew] = shown_.try_emplace(&object);
    std::string& text = found->second;
    // A content named by several pages is added, and counted, for each of them; only the reading
    // is saved.
    if (!isNew) return text;
    std::string_view data = read_stream(document_, object);
    for (size_t open = data.find('('); open != data.npos && text.size() < most; open = data.find('(')) {
      data.remove_prefix(open + 1);
      const size_t end = find_end_string(data);
      // A string without end stops the search, and what was joined so far is kept.
      if (end == data.npos) break;
      for (const char c : data.substr(0, end)) {
        // Zero bytes are dropped, so characters stored as two bytes with a zero first come out as
        // single ones.
        if (c && text.size() < most) text += c;
      }
      data.remove_prefix(end + 1);
    }
    return text;
  }

  pdf_document_s& document_;
  const pdf_config_s& config_;
  std::map<const pdf_object_s*, std::string> shown_;
};

}  // namespace

void detect_text(pdf_document_s& document) {
  const auto& objects = document.objects;
  const auto pages = std::find_if(objects.begin(), objects.end(),
                                  [](const pdf_object_s& object) { return object.type == PdfType::pages; });
  if (pages == objects.end()) return;
  const auto kids = document_extract_array_value(pages->dictionary, PdfPattern::tokenKids);
  if (!kids) return;
  const uint32_t limit = document.config->textPagesCountLimit;
  // Shared by all pages, since it holds the texts already read.
  PageTexts texts(document);
  uint32_t number = 0;
  for (const pdf_object_s* kid : document_get_referenced_objects(document, *kids)) {
    if (limit && number == limit) break;
    // Counts each kid, not only pages: a nested Pages object uses up a number and part of the
    // limit, but isn't descended into.
    ++number;
    if (kid->type == PdfType::page) texts.read(*kid, number);
  }
}
