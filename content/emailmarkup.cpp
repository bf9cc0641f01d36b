/*
 * Makes one JSON text from lexed items, beginning at a given one. In a script it cuts out the JSON
 * and shrinks it; from an element on, Microdata walks through the items, with index_ as the state
 * that its methods share. getJsonObject and addNestedObject call each other for objects in
 * objects, while addProperty writes plain values. The loops step forward before they look at an
 * item, so each method has to leave index_ on the last item it used.
 */
#include "content/emailmarkup.h"

#include "content/tagparams.h"

namespace {

// sizeof counts the terminating zero too, hence 2 and not 1.
constexpr std::string_view kContext(kMarkupVocabulary, sizeof kMarkupVocabulary - 2);  // without its last "/"
// Objects are written at depths 0 to 7, which bounds the recursion however deep the elements nest.
constexpr int kMaxDepth = 7;

// The first JSON value of a script, without the blanks outside its strings.
STR compactJson(TBLOCK script) {
  STR json;
  const size_t start = script.view().find_first_of("{[");
  if (start == std::string_view::npos) return json;
  script.advance(static_cast<uint32_t>(start));
  // The last bracket of the same kind ends the value, so the ";" in "{...};" is dropped. Without
  // one the script is taken to its end.
  const size_t end = script.view().rfind(script.front() == '{' ? '}' : ']');
  if (end != std::string_view::npos) script = script.first(static_cast<uint32_t>(end) + 1);
  bool quoted = false;
  for (const uint8_t c : script) {
    quoted ^= c == '"';
    if (quoted || !(BitChars[c] & bitWhiteSpace)) json += static_cast<char>(c ? c : 0xA7);
  }
  return json;
}

bool isGroup(const THITEM& item) {
  return item.tag == htDiv || item.tag == htSpan;
}

// Turns the microdata of nested DIV and SPAN elements into JSON.
class Microdata {
 public:
  Microdata(const std::vector<THITEM>& items, uint32_t index) : items_(items), index_(index) {}

  STR read() {
    STR all;
    for (;;) {
      STR object;
      getJsonObject(object, 0, false);
      bool more = false;
      if (!atEnd()) {
        ++index_;
        skipHtmlComment();
        const TMICRODATA data = dataOf(item());
        more =
            item().kind == hikOpen && item().tag == htDiv && data.itemProp.empty() && !data.itemType.empty();
      }
      // The bracket is added only once a second object is known to follow, so a single one stays a
      // plain object.
      if (more && all.empty()) all += '[';
      all += object;
      if (!more) break;
      all += ',';
    }
    if (all.starts_with('[')) all += ']';
    return all;
  }

 private:
  const THITEM& item() const { return items_[index_]; }
  // True on the last item already, so that a step forward after this check stays inside the items.
  bool atEnd() const { return index_ + 1 >= items_.size(); }
  static TMICRODATA dataOf(const THITEM& item) {
    return item.kind == hikText || item.kind == hikComment ? TMICRODATA{} : ReadMicroData(item);
  }

  void skipHtmlComment() {
    while (item().kind == hikComment && !atEnd()) ++index_;
  }

  // Appends the object that begins at the current item, and moves to the last item that belongs to it.
  void getJsonObject(STR& out, int depth, bool inArray);
  void addNestedObject(STR& out, int depth, const STR& property);
  void addProperty(STR& out, const TMICRODATA& data);

  const std::vector<THITEM>& items_;
  uint32_t index_;
};

void Microdata::getJsonObject(STR& out, int depth, bool inArray) {
  if (depth > kMaxDepth) {
    out += "{}";
    return;
  }
  const TMICRODATA start = dataOf(item());
  if (depth == 0)
    out.append("{\"@context\":\"").append(kContext).append("\",");
  else if (inArray)
    out += ",{";
  else
    out.append(",\"").append(start.itemProp).append("\":{");
  out.append("\"@type\":\"").append(start.itemType).append("\"");

  // Lets a plain group's close tag be told from the object's own: a DIV without a type raises it
  // to 1, its close tag brings it back to 0, and the next one ends the object.
  uint32_t open = 0;  // groups inside it that are no objects
  while (!atEnd()) {
    ++index_;
    const bool opensGroup = isGroup(item()) && item().kind == hikOpen;
    if (isGroup(item()) && item().kind == hikClose) {
      if (!open) break;
      --open;
      continue;
    }
    if (item().kind == hikClose) continue;
    const TMICRODATA data = dataOf(item());
    if (opensGroup && !data.itemType.empty())
      addNestedObject(out, depth, data.itemProp);
    else if (item().tag != htUnknown && !data.itemProp.empty())
      addProperty(out, data);
    else
      open += opensGroup;
  }
  out += '}';
}

// Neighbours with the same property become an array.
void Microdata::addNestedObject(STR& out, int depth, const STR& property) {
  STR object;
  getJsonObject(object, depth + 1, false);
  bool isArray = false;
  for (;;) {
    if (atEnd()) return;
    ++index_;
    skipHtmlComment();
    if (property.empty() || dataOf(item()).itemProp != property) break;
    getJsonObject(object, depth + 1, true);
    isArray = true;
  }
  if (isArray) {
    // The first object was written as a property and the others with a comma before them, so
    // ,"o":{A},{B} only needs its beginning replaced to become ,"o":[{A},{B}].
    const size_t first = object.find('{') + 1;
    out.append(",\"").append(property).append("\":[{").append(object, first).append("]");
  } else {
    out += object;
  }
  // The item looked at last belongs to the caller, whose loop steps onto it again.
  --index_;
}

void Microdata::addProperty(STR& out, const TMICRODATA& data) {
  out.append(",\"").append(data.itemProp).append("\":\"");
  // The 2 leaves room for the text and the close tag, to which index_ moves below.
  const bool hasText = index_ + 2 < items_.size() && TagInfos[item().tag].flags & tiClosed;
  if (hasText) {
    ++index_;
    if (item().kind == hikText) {
      TBLOCK::AppendBlockToStr(item().text.trimmed(), out);
      ++index_;  // the close tag
    }
  } else {
    out += data.content;
  }
  out += '"';
}

}  // namespace

// start must be an item of this very vector, not a copy, since its index comes from its address.
STR parseEmailMarkup(const std::vector<THITEM>& items, const THITEM& start) {
  if (start.tag == htScript) return compactJson(start.text);
  return Microdata(items, static_cast<uint32_t>(&start - items.data())).read();
}
