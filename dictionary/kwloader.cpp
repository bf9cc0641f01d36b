/*
 * Makes one keyword image in the caller's block, either from a single file or from a base and the
 * files of a list. With a list, each file is read into that block in turn and handed to the
 * merger; patches are applied once all are in, and the result is written to the same block. The
 * context carries buffers and problems, both cleared when they are used again.
 */
#include "dictionary/kwloader.h"

#include <algorithm>

#include "dictionary/hostfile.h"

namespace {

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
  // Without a separator find_last_of returns npos, and npos + 1 wraps to 0, so the folder is
  // empty. "kw/my.list" gives "kw/", ready for a name to be appended.
  const std::string_view folder = listPath.substr(0, listPath.find_last_of("/\\") + 1);
  const bool own = folder.empty();  // in the working directory

  TKwObj& merger = context->merger;
  merger.Clean();
  std::vector<std::string> merged;  // the paths of the images
  bool complete = true;
  const auto merge = [&](const std::string& path) {
    // A repeat doesn't clear `complete`: the image is in the merger already, so nothing is
    // lacking.
    if (std::ranges::find(merged, path) != merged.end()) return problems.push_back(path + ": is named twice");
    out->empty();
    if (const HostFile result = loadHostFile(path.c_str(), own, *out); result != HostFile::loaded)
      problems.push_back(faultOf(path.c_str(), result));
    else if (const TQKFILE* image = setupKeywords(*out); !image)
      problems.push_back(path + ": no keyword image, as ostrel-keywords makes of sources");
    else if (!merger.AddKwFile(image))
      problems.push_back(path + ": too big");
    else
      return merged.push_back(path);
    complete = false;
  };
  if (base) merge(base);

  context->list.empty();
  const HostFile result = loadHostFile(list, own, context->list);
  const bool listed = result == HostFile::loaded;
  if (!listed && result != HostFile::missing) problems.push_back(faultOf(list, result));
  for (const TBLOCK line : TBLOCKVECT(context->list.block(), false, false)) {
    const TBLOCK name = line.firstWord();
    if (name.empty() || name.front() == '#') continue;
    const TBLOCK rest = TBLOCK::between(name.end(), line.end()).leftTrimmed();
    if (!rest.empty() && rest.front() != '#')
      problems.push_back(
          list + (": each name needs its own line: " + std::string(line.trimmed().first(100).view())));
    context->path.assign(folder).append(name.view());
    // The base went in first, so a list that names it again neither merges it twice nor causes a
    // report.
    if (base && TBLOCK::BlockMatchBuf(context->path.block(), toBlock(base))) continue;
    merge(context->path);
  }
  // Patches without their sections beside an image that didn't load: what they change is missing. A few rules
  // alone would let all spam pass.
  const bool patched = merger.ApplyPatch();
  // A patch without its section is fatal only if some file failed to load; with all files loaded
  // it is just reported.
  const bool sound = patched && !merger.empty() &&
                     (complete || std::ranges::none_of(merger.problems(), &TKwObj::Problem::isOrphan));
  // `merge` records a path only after AddKwFile has taken the image, which keeps the merger's
  // image numbers valid as indexes into `merged`.
  for (const TKwObj::Problem& problem : merger.problems())
    problems.push_back(merged[problem.image] + ": " + problem.text);
  // The block still has the bytes of the last file read.
  out->empty();
  if (sound && merger.WriteToStream(*out)) return reinterpret_cast<const TQKFILE*>(out->data());
  if (listed)
    problems.push_back(list + std::string(": makes no dictionary; it should begin with ostrel-keywords.dat"));
  return nullptr;
}

// The context is on the stack and dies with the call, and its problems with it; a caller who wants
// them needs KwLoadKeywordsContext.
const TQKFILE* KwLoadKeywords(BLOCK* out, const char* base, const char* list) {
  KwContext context;
  KwContext* temporary = &context;
  return KwLoadKeywordsContext(out, base, list, temporary);
}

// Counts capacities, not lengths, since the buffers stay reserved between loads. The context must
// not be null.
uint32_t KwContextSpace(const KwContext* context) {
  return static_cast<uint32_t>(sizeof *context + context->list.capacity() + context->path.capacity() +
                               context->merger.Space());
}

// Setting the pointer to null lets the next load make a new context instead of using a deleted
// one.
void KwReleaseContext(KwContext*& context) {
  delete context;
  context = nullptr;
}
