#include "dictionary/kwloader.h"

namespace {

const TQKFILE* loadImage(BLOCK& out, const char* path) {
  return out.loadFrom(path) ? setupKeywords(out) : nullptr;
}

TBLOCK firstWord(TBLOCK line) {
  line = line.leftTrimmed();
  uint32_t n = 0;
  while (n < line.len && !(BitChars[line[n]] & bitWhiteSpace)) ++n;
  return line.first(n);
}

}  // namespace

const TQKFILE* KwLoadKeywordsContext(BLOCK* out, const char* base, const char* list, KwContext*& context) {
  if (!context) context = new KwContext;
  if (!out || (!base && !list)) return nullptr;
  if (!list) return loadImage(*out, base);

  TKwObj& merger = context->merger;
  merger.Clean();
  bool merged = false;
  const auto merge = [&](const char* path) {
    const TQKFILE* image = loadImage(*out, path);
    if (!image) return true;
    merged = true;
    return merger.AddKwFile(image);
  };
  if (base && !merge(base)) return nullptr;

  if (!context->list.loadFrom(list)) context->list.empty();
  const std::string_view listPath(list);
  const std::string_view folder = listPath.substr(0, listPath.find_last_of("/\\") + 1);
  for (const TBLOCK line : TBLOCKVECT(context->list.block(), false, false)) {
    const TBLOCK name = firstWord(line);
    if (name.empty() || name.front() == '#') continue;
    context->path.assign(folder).append(name.view());
    if (base && TBLOCK::BlockMatchBuf(context->path.block(), toBlock(base))) continue;
    if (!merge(context->path.c_str())) return nullptr;
  }
  if (!merged || !merger.ApplyPatch()) return nullptr;
  out->empty();
  return merger.WriteToStream(*out) ? reinterpret_cast<const TQKFILE*>(out->data()) : nullptr;
}

const TQKFILE* KwLoadKeywords(BLOCK* out, const char* base, const char* list) {
  KwContext context;
  KwContext* temporary = &context;
  return KwLoadKeywordsContext(out, base, list, temporary);
}

uint32_t KwContextSpace(const KwContext* context) {
  return static_cast<uint32_t>(sizeof *context + context->list.capacity() + context->path.capacity() +
                               context->merger.Space());
}

void KwReleaseContext(KwContext*& context) {
  delete context;
  context = nullptr;
}
