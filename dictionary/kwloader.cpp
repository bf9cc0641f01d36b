#include "dictionary/kwloader.h"

#include <algorithm>

#include "dictionary/ownfile.h"

namespace {

OwnFile load(const char* path, bool own, BLOCK& out) {
  out.empty();
  if (own) return loadOwnFile(path, out);
  return out.loadFrom(path) ? OwnFile::loaded : OwnFile::unreadable;
}

const TQKFILE* loadImage(BLOCK& out, const char* path) {
  return out.loadFrom(path) ? setupKeywords(out) : nullptr;
}

}  // namespace

const TQKFILE* KwLoadKeywordsContext(BLOCK* out, const char* base, const char* list, KwContext*& context) {
  if (!context) context = new KwContext;
  std::vector<std::string>& problems = context->problems;
  problems.clear();
  if (!out || (!base && !list)) return nullptr;
  if (!list) return loadImage(*out, base);

  const std::string_view listPath(list);
  const std::string_view folder = listPath.substr(0, listPath.find_last_of("/\\") + 1);
  const bool own = folder.empty();  // in the working directory

  TKwObj& merger = context->merger;
  merger.Clean();
  std::vector<std::string> merged;  // the paths of the images
  const auto merge = [&](const char* path) {
    const OwnFile result = load(path, own, *out);
    if (result == OwnFile::foreign)
      problems.push_back(path + std::string(foreignFile));
    else if (result != OwnFile::loaded)
      problems.push_back(path + std::string(": can't be read"));
    else if (const TQKFILE* image = setupKeywords(*out); !image)
      problems.push_back(path + std::string(": no keyword image"));
    else if (!merger.AddKwFile(image))
      problems.push_back(path + std::string(": too big"));
    else
      merged.emplace_back(path);
  };
  if (base) merge(base);

  const OwnFile result = load(list, own, context->list);
  if (result == OwnFile::foreign) problems.push_back(list + std::string(foreignFile));
  const bool listed = result == OwnFile::loaded;
  if (!listed) context->list.empty();
  for (const TBLOCK line : TBLOCKVECT(context->list.block(), false, false)) {
    const TBLOCK name = line.firstWord();
    if (name.empty() || name.front() == '#') continue;
    context->path.assign(folder).append(name.view());
    if (base && TBLOCK::BlockMatchBuf(context->path.block(), toBlock(base))) continue;
    merge(context->path.c_str());
  }
  // Patches without their sections beside an image that didn't load: what they change is missing. A few rules
  // alone would let all spam pass.
  const bool complete = problems.empty();
  const bool patched = merger.ApplyPatch();
  const bool sound = patched && !merger.empty() &&
                     (complete || std::ranges::none_of(merger.problems(), &TKwObj::Problem::isOrphan));
  for (const TKwObj::Problem& problem : merger.problems())
    problems.push_back(merged[problem.image] + ": " + problem.text);
  out->empty();
  if (sound && merger.WriteToStream(*out)) return reinterpret_cast<const TQKFILE*>(out->data());
  if (listed) problems.push_back(list + std::string(": makes no dictionary"));
  return nullptr;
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
