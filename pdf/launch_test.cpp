/*
 * Runs whole documents of one object through the analysis and compares the first local command and
 * the number of vulnerabilities with what each dictionary should give.
 */
#include <gtest/gtest.h>

#include "pdf/testing.h"

namespace {

TEST(PdfLaunch, CommandsOfActionsAreFound) {
  const std::string open = "<</OpenAction<</S/Launch", window = "<</S/Launch/NewWindow ";
  // The third to fifth cases lack a usable string: no parameters, blank ones, and a two-byte
  // program.
  const struct {
    std::string dictionary, command;  // the program, a blank and its parameters
    bool vulnerable = false;
  } cases[] = {
      {open + "/Win<</F(cmd.exe)/P(/c calc)>>>>>>", "cmd.exe /c calc"},
      {open + "/Launch<</F(cmd.exe)/P(/c calc)>>>>>>", "cmd.exe /c calc"},
      {open + "/Win<</F(cmd.exe)>>>>>>", ""},
      {open + "/Win<</F(cmd.exe)/P(  )>>>>>>", ""},
      {open + "/Win<</F(ab)/P(/c calc)>>>>>>", ""},
      {window + "true/F(\\\\\\\\host\\\\x)>>", "\\\\\\\\host\\\\x ", true},
      {window + "false/F(calc.exe)>>", ""},
      {"<</S/Launch/F(calc.exe)>>", ""},
  };
  for (const auto& c : cases) {
    const auto document = analysed(object(1, c.dictionary));
    const auto& commands = document->localCommands;
    // The blank is joined on even without parameters, hence the trailing one in the window case.
    EXPECT_EQ(commands.empty() ? "" : commands[0].application + " " + commands[0].parameters, c.command)
        << c.dictionary;
    // The flag compares as a number: true means exactly one entry.
    EXPECT_EQ(document->vulnerabilities.size(), c.vulnerable) << c.dictionary;
  }
  EXPECT_TRUE(analysed(object(1, cases[0].dictionary), [](pdf_config_s& c) {
                c.countDictionary = false;
              })->localCommands.empty());
}

}  // namespace
