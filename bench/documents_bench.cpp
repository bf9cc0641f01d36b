// Times the analysers over the documents of a folder, each by itself.
//   ./dev bench documents DIRECTORY
#include <cstdio>
#include <ctime>

#include "bench/messages.h"
#include "pdf/pdf.h"

namespace {

double cpuSeconds() {
  return static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}

// False when no analyser knows the file.
bool analyse(const std::filesystem::path& file, const BLOCK& data) {
  if (file.extension() != ".pdf") return false;
  pdf_document_s* document = nullptr;
  if (parse_pdf(&document, data.data(), data.length()) != PDF_OK) std::printf("%s: failed\n", file.c_str());
  document_free(document);
  return true;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "usage: documents_bench DIRECTORY\n"), 2;
  pdf_parser_init(nullptr, 0);
  size_t files = 0;
  double total = 0, longest = 0;
  std::filesystem::path slowest;
  for (const auto& file : messageFiles(argv[1])) {
    const BLOCK data(file.c_str());
    const double begin = cpuSeconds();
    if (!analyse(file, data)) continue;
    const double seconds = cpuSeconds() - begin;
    ++files;
    total += seconds;
    if (seconds > longest) longest = seconds, slowest = file;
  }
  std::printf("%zu documents, %.0f a CPU second; the slowest took %.0f ms: %s\n", files,
              static_cast<double>(files) / total, longest * 1000, slowest.filename().c_str());
}
