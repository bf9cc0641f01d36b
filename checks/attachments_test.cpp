#include "checks/testcheck.h"

namespace {

std::string attached(std::initializer_list<const char*> headers, const char* content = "x") {
  std::string text =
      "Content-Type: multipart/mixed; boundary=b\r\n\r\n--b\r\nContent-Type: text/plain; "
      "name=a.diff\r\n\r\nHi\r\n";
  for (const char* header : headers) text += std::string("--b\r\n") + header + "\r\n\r\n" + content + "\r\n";
  return text + "--b--\r\n";
}

TEST(Attachments, AreScoredByExtensionAndHeader) {
  const char* dictionary =
      "[#AttachExt]\n<&-20>diff\n<10>txt\n[#AttachHeader]\n<-40>Content-Type=application/pgp-signature*\n";
  const char *diff = "Content-Type: text/x-diff; name=b.diff",
             *sign = "Content-Type: application/pgp-signature";
  EXPECT_EQ(causesOf(checkAttach, attached({}), dictionary), "");
  EXPECT_EQ(causesOf(checkAttach, attached({diff, diff, diff}), dictionary), "diff attached3x (-60)");
  EXPECT_EQ(causesOf(checkAttach, attached({diff, sign, sign}), dictionary),
            "diff attached (-20);Attach header (-80)");
  EXPECT_EQ(causesOf(checkAttach, attached({diff})), "");
}

TEST(Attachments, SuspectContentIsToldOnceAndAlone) {
  const char* dictionary =
      "[#AttachContent]\n<50>application/x\n<100>application/x=Evil\n[#AttachExt]\n<10>diff\n";
  const char* type = "Content-Type: Application/X; name=b.diff";
  EXPECT_EQ(causesOf(checkAttach, attached({type, type}, "an evil text"), dictionary),
            "Suspect Attach (100)");
  EXPECT_EQ(causesOf(checkAttach, attached({type}, "a text"), dictionary), "diff attached (10)");
  EXPECT_EQ(causesOf(checkAttach, attached({"Content-Type: application/y"}, "an evil text"), dictionary), "");
  EXPECT_EQ(causesOf(checkAttach, attached({type}, "an \xC9vil text"), dictionary), "Suspect Attach (100)");
}

}  // namespace
