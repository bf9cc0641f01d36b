// Compiles keyword source files into a dictionary image.
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <memory>
#include <string>

#include "compiler/kwsource.h"
#include "compiler/qxlzma.h"
#include "lint/kwcheck.h"

namespace {

int usage() {
  std::cerr << "usage: ostrel-keywords [-w] [-z] -o IMAGE SOURCE...\n"
               "  -w  treat warnings as errors\n"
               "  -z  write the image packed\n";
  return 2;
}

// A host may be reading the old image: it stays whole until the new one takes its place.
bool replaceFile(const char* path, const BLOCK& bytes) {
  const std::unique_ptr<char, decltype(&std::free)> target(realpath(path, nullptr), &std::free);
  struct stat old;
  const bool exists = target && stat(target.get(), &old) == 0;
  if (exists && !S_ISREG(old.st_mode)) return bytes.saveTo(path);
  const mode_t mask = umask(0);
  umask(mask);

  const std::string end = target ? target.get() : path;
  std::string fresh = end + ".XXXXXX";
  const int file = mkstemp(fresh.data());
  if (file < 0) return false;
  const bool readable = fchmod(file, exists ? old.st_mode & 07777 : 0666 & ~mask) == 0;
  close(file);
  if (readable && bytes.saveTo(fresh.c_str()) && std::rename(fresh.c_str(), end.c_str()) == 0) return true;
  unlink(fresh.c_str());
  return false;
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
  if (!replaceFile(output, image)) {
    std::cerr << output << ": can't be written\n";
    return 1;
  }
}
