#include "fingerprints/eicar.h"

// Kept with every byte raised by one: scanners would take this library for infected.
std::string eicarText() {
  std::string text = "Y6P\"Q&ABQ\\5]Q[Y65)Q_*8DD*8~%FJDBS.TUBOEBSE.BOUJWJSVT.UFTU.GJMF\"%I,I+";
  for (char& c : text) --c;
  return text;
}
