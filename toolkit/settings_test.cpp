#include "toolkit/settings.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

namespace {

TEST(SettingsTest, ReadsFilesUpToTheFirstBadLine) {
  const std::string path = testing::TempDir() + "settings_test." + std::to_string(getpid());
  const struct {
    std::string text;
    const char* result;  // whether all was accepted, then the values
  } cases[] = {
      {"", "1 7 0 -"},
      {"# comment\n\n  COUNT =\t12 and more\nflag=ON\nlist=a,b c\n", "1 12 1 a,b"},
      {"count=1\ncount=2", "1 2 0 -"},
      {"count=-1", "1 4294967295 0 -"},
      {"count=4294967296", "0 4294967295 0 -"},
      {"count=0", "1 0 0 -"},
      {"positive=0", "0 7 0 -"},
      {"count=12a", "0 7 0 -"},
      {"count=", "0 7 0 -"},
      {"flag=yes", "0 7 0 -"},
      {"flag=1\ncount\nflag=0", "0 7 1 -"},
      {"flag=1\r\n\r\n", "0 7 1 -"},
      {"list=", "1 7 0 "},
      {"list=refused", "0 7 0 -"},
      {"flag x=1", "0 7 0 -"},
      {"=1", "0 7 0 -"},
      {" ", "0 7 0 -"},
      {" # comment", "0 7 0 -"},
      {"other=1", "0 7 0 -"},
      {"#" + std::string(4094, '.') + "flag=1", "1 7 1 -"},
  };
  for (const auto& c : cases) {
    std::ofstream(path) << c.text;
    uint32_t count = 7;
    bool flag = false;
    std::string list = "-";
    const Setting settings[] = {
        {"Count", &count}, {"Flag", &flag}, {"Positive", &count, 1}, {"List", [&](std::string_view value) {
                                                                        if (value == "refused") return false;
                                                                        list = value;
                                                                        return true;
                                                                      }}};
    const bool accepted = readSettings(settings, path.c_str());
    EXPECT_EQ(
        std::to_string(accepted) + " " + std::to_string(count) + " " + std::to_string(flag) + " " + list,
        c.result)
        << c.text;
  }
  std::filesystem::remove(path);
  EXPECT_FALSE(readSettings({}, path.c_str()));
}

}  // namespace
