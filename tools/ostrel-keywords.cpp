// Compiles keyword source files into a dictionary image.
#include <getopt.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iostream>
#include <memory>
#include <string>

#include "compiler/kwsource.h"
#include "compiler/qxlzma.h"
#include "lint/kwcheck.h"
#include "ostrel.h"
#include "tools/outputfile.h"

namespace {

// Printed to standard output with exit code 0 when asked for with -h, to standard error with code
// 2 when the arguments are wrong.
constexpr char usage[] =
    "usage: ostrel-keywords [-a] [-w] [-z] -o IMAGE SOURCE...\n"
    "Compiles keyword sources and tells what in them can't work.\n"
    "  -a          the image stands alone; else it may name and patch what the built-in dictionary has\n"
    "  -w          treat warnings as errors: write no image then\n"
    "  -z          write the image packed\n"
    "  --version   show the version\n"
    "  -h, --help  show this\n";

// The built-in dictionary, as it was built or installed with this program; null when it isn't there.
std::shared_ptr<const HSTUFF> builtIn() {
  // Errors land here instead of being thrown. If the link can't be read, the folder is empty and
  // both places below are tried relative to the current directory.
  std::error_code error;
  const auto folder = std::filesystem::read_symlink("/proc/self/exe", error).parent_path();
  for (const char* place : {"ostrel-keywords.dat", "../share/ostrel/ostrel-keywords.dat"})
    if (const auto dictionary = HSTUFF::loadFile((folder / place).c_str())) return dictionary;
  return nullptr;
}

bool isFile(const char* path) {
  std::error_code missing;
  return std::filesystem::is_regular_file(path, missing);
}

// Whether a file is none that this program writes: "-o rules/*.kw" without an image's name takes the first
// source for it.
bool isText(const char* path) {
  // A missing file is no text, so a new image's name passes.
  if (!isFile(path)) return false;
  const BLOCK bytes(path);
  // One zero byte is enough to count as an image. An empty file isn't text either and may be
  // replaced.
  return bytes.length() && bytes.block().find('\0') < 0;
}

// Whether an image is a whole dictionary, which has a version, and not a part for one.
bool isWhole(TBLOCK bytes) {
  // load() takes over the block that it gets, so it is given one of its own: main() still has to
  // pack and write the image.
  BLOCK image;
  image.add(bytes);
  const auto dictionary = HSTUFF::load(std::move(image));
  return dictionary && !dictionary->image().hasPatches() &&
         !dictionary->stringValue("param", "version").empty();
}

}  // namespace

int main(int argc, char** argv) {
  const char* output = nullptr;
  bool alone = false, strict = false, packed = false;
  // No letter has this value, so --version can't be mistaken for a short option.
  constexpr int versionOption = 1;
  const option names[] = {
      {"version", no_argument, nullptr, versionOption}, {"help", no_argument, nullptr, 'h'}, {}};
  for (int letter; (letter = getopt_long(argc, argv, "ahwzo:", names, nullptr)) != -1;) {
    if (letter == 'a') {
      alone = true;
    } else if (letter == 'w') {
      strict = true;
    } else if (letter == 'z') {
      packed = true;
    } else if (letter == 'o') {
      output = optarg;
    } else if (letter == versionOption) {
      std::cout << "Ostrel " << ostrel_engine_version << '\n';
      return 0;
    } else {
      (letter == 'h' ? std::cout : std::cerr) << usage;
      return letter == 'h' ? 0 : 2;
    }
  }
  if (!output || optind == argc) {
    std::cerr << usage;
    return 2;
  }

  if (isText(output)) {
    std::cerr << output << ": holds text, such as a source, no image: name the image behind -o\n";
    return 2;
  }

  KwSource source;
  for (int i = optind; i < argc; ++i) source.addFile(argv[i]);
  BLOCK image;
  source.compile(image);
  std::vector<KwReport> reports = source.reports();
  // Without a built-in dictionary the check gets null, just as with -a. The temporary pointer
  // keeps the dictionary alive until the call returns.
  checkKeywords(source, image, alone ? nullptr : builtIn().get(), reports);

  const auto place = [](const KwReport& report) {
    const size_t colon = report.place.rfind(':');
    return std::pair(report.place.substr(0, colon),
                     atoi(report.place.c_str() + std::min(colon, report.place.size() - 1) + 1));
  };
  // Stable, so reports for the same line stay in the order in which they were made.
  std::ranges::stable_sort(reports, {}, place);
  bool failed = false;
  for (const KwReport& report : reports) {
    std::cerr << report.place << (report.error ? ": error: " : ": warning: ") << report.text << '\n';
    failed |= report.error || strict;
  }
  if (failed) return 1;
  // Has to come before packing, which changes the image in place.
  if (isFile(output) && isWhole(BLOCK(output).block()) && !isWhole(image.block())) {
    std::cerr << output
              << ": holds a whole dictionary, and this is only a part for one: name another image behind -o, "
                 "and both in qxpatch.list; or remove this one first\n";
    return 2;
  }
  if (packed && QXLZMA::Encode(image) != QXLZMA::kOk) {
    std::cerr << output << ": can't be packed\n";
    return 1;
  }
  if (!replaceFile(output, image)) {
    std::cerr << output << ": can't be written\n";
    return 1;
  }
}
