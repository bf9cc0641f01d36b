// Times whole scans of mail files with one shared context, on one thread and on several.
//   ./dev bench scan DIRECTORY
#include <sys/resource.h>

#include <atomic>
#include <cstdio>
#include <ctime>
#include <thread>

#include "bench/messages.h"
#include "ostrel.h"

namespace {

double cpuSeconds() {
  return static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
}

long peakMegabytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss / 1024;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 2) return std::fprintf(stderr, "usage: scan_bench DIRECTORY\n"), 2;
  const auto files = messageFiles(argv[1]);
  constexpr size_t runs = 5;
  const double begin = cpuSeconds();
  RO_CONTEXT* context = QxCreateSpeedupContext();
  std::printf("context    %7.3f CPU s       peak %3ld MB\n", cpuSeconds() - begin, peakMegabytes());

  for (const size_t threads : {1, 8}) {
    std::atomic<size_t> next = 0;
    const auto work = [&] {
      TQXMSG* buffers = QxCreateMessageContext();
      static thread_local char cause[65536];
      for (size_t i; (i = next++) < files.size() * runs;) {
        QXSCANPARAMS scan = {};
        scan.size = sizeof scan;
        scan.flags = QX_WANT_CAUSE | QX_FROM_FILE;
        scan.messageFile = files[i % files.size()].c_str();
        scan.cause = cause;
        scan.causeSize = sizeof cause;
        QxScanMessageWithContexts(&scan, context, buffers);
      }
      QxReleaseMessageContext(buffers);
    };
    const double start = cpuSeconds();
    {
      std::vector<std::jthread> pool;
      for (size_t i = 0; i < threads; ++i) pool.emplace_back(work);
    }
    std::printf("%zu thread%s %7.0f messages/CPU s  peak %3ld MB\n", threads, threads > 1 ? "s" : " ",
                static_cast<double>(files.size() * runs) / (cpuSeconds() - start), peakMegabytes());
  }
  QxReleaseSpeedupContext(context);
}
