// Times the analysers over the documents of a folder, each by itself.
//   ./dev bench documents DIRECTORY
#include <cstdio>
#include <ctime>

#include "bench/messages.h"
#include "core/ascii.h"
#include "office/document.h"
#include "pdf/pdf.h"

namespace {

// Of one kind of documents.
class Times {
 public:
  explicit Times(const char* kind) : kind_(kind) {}

  template <class Analyse>
  void measure(const std::filesystem::path& file, Analyse analyse) {
    const BLOCK data(file.c_str());
    const std::clock_t begin = std::clock();
    analyse(data);
    const double seconds = static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC;
    ++files_;
    total_ += seconds;
    if (seconds > longest_) longest_ = seconds, slowest_ = file;
  }

  void print() const {
    if (!files_) return;
    std::printf("%-6s %4zu files, %5.0f a CPU second; the slowest took %.0f ms: %s\n", kind_, files_,
                static_cast<double>(files_) / total_, longest_ * 1000, slowest_.filename().c_str());
  }

 private:
  const char* kind_;
  size_t files_ = 0;
  double total_ = 0, longest_ = 0;
  std::filesystem::path slowest_;
};

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "usage: documents_bench DIRECTORY\n"), 2;
  pdf_parser_init(nullptr, 0);
  office_parser_init(nullptr, 0);
  Times pdf("PDF"), office("Office");
  for (const auto& file : messageFiles(argv[1])) {
    const std::string name = file.filename();
    if (endsWithNoCase(name, ".pdf")) {
      pdf.measure(file, [](const BLOCK& data) {
        pdf_document_s* document = nullptr;
        parse_pdf(&document, data.data(), data.length());
        document_free(document);
      });
    } else if (!endsWithNoCase(name, ".md")) {
      office.measure(file, [&](const BLOCK& data) {
        office_document_s* document = nullptr;
        parse_office_document(&document, name.c_str(), data.data(), data.length());
        office_document_free(document);
      });
    }
  }
  pdf.print();
  office.print();
}
