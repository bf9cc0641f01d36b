// Compiles keyword source files into a dictionary image.
#include <unistd.h>

#include <iostream>

#include "dictionary/kwcheck.h"
#include "dictionary/kwsource.h"
#include "dictionary/qxlzma.h"

namespace {

int usage() {
  std::cerr << "usage: ostrel-keywords [-w] [-z] -o IMAGE SOURCE...\n"
               "  -w  treat warnings as errors\n"
               "  -z  write the image packed\n";
  return 2;
}

}  // namespace

int main(int argc, char** argv) {
  const char* output = nullptr;
  bool strict = false, packed = false;
  for (int option; (option = getopt(argc, argv, "wzo:")) != -1;) {
    if (option == 'w')
      strict = true;
    else if (option == 'z')
      packed = true;
    else if (option == 'o')
      output = optarg;
    else
      return usage();
  }
  if (!output || optind == argc) return usage();

  KwSource source;
  for (int i = optind; i < argc; ++i) source.addFile(argv[i]);
  BLOCK image;
  source.compile(image);
  std::vector<KwReport> reports = source.reports();
  checkKeywords(source, image, reports);

  bool failed = false;
  for (const KwReport& report : reports) {
    std::cerr << report.place << (report.error ? ": error: " : ": warning: ") << report.text << '\n';
    failed |= report.error || strict;
  }
  if (failed) return 1;
  if (packed && QXLZMA::Encode(image) != QXLZMA::kOk) {
    std::cerr << output << ": can't be packed\n";
    return 1;
  }
  if (!image.saveTo(output)) {
    std::cerr << output << ": can't be written\n";
    return 1;
  }
}
