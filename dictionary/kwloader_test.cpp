/*
 * Writes images made from short sources into a temporary folder, loads them through a list file or
 * singly, and compares the lines of the result and the problems told. A test's loads through lists
 * share one block and one context, so each later one also shows that nothing of the earlier is
 * left over. `load` rewrites the list file every time, and `problems` speaks of the last load
 * alone.
 */
#include "dictionary/kwloader.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "compiler/qxlzma.h"
#include "dictionary/testdictionary.h"

namespace {

// The process number in the folder's name keeps test processes that run at the same time apart.
// The folder goes with the fixture, so each test starts without the images of another.
class KwLoader : public testing::Test {
 protected:
  KwLoader() { std::filesystem::create_directories(folder_); }
  ~KwLoader() override {
    KwReleaseContext(context_);
    std::filesystem::remove_all(folder_);
  }

  std::string path(const char* name) const { return folder_ + "/" + name; }
  void image(const char* name, const char* source, bool packed = false) {
    BLOCK bytes = testImage(source);
    if (packed) {
      ASSERT_EQ(QXLZMA::Encode(bytes), QXLZMA::kOk);
    }
    ASSERT_TRUE(bytes.saveTo(path(name).c_str()));
  }
  // The texts of all lines after loading the list, or "null".
  std::string load(const char* list, const char* base = nullptr) {
    // The stream is a temporary: it is closed at the end of this statement, so the list is
    // complete on disk before the load opens it.
    std::ofstream(path("qxpatch.list")) << list;
    return texts(KwLoadKeywordsContext(&out_, base, path("qxpatch.list").c_str(), context_));
  }
  static std::string texts(const TQKFILE* image) {
    if (!image) return "null";
    std::string all;
    for (uint32_t i = 0; i < image->lineCount; ++i) {
      // Ids must run from 0 in the merged image too, because HSTUFF uses them as indexes of its
      // compiled lines.
      EXPECT_EQ(image->lines()[i].id, i);
      all.append(image->lineText(image->lines()[i]).view()).append("/");
    }
    return all;
  }

  // What the last load left out, without the folder.
  std::string problems() const {
    std::string all;
    // Cuts off the folder and the slash, so it needs each problem to begin with a path in that
    // folder.
    for (const std::string& problem : context_->problems) all += problem.substr(folder_.size() + 1) + '\n';
    return all;
  }

  std::string folder_ = testing::TempDir() + "kwloader" + std::to_string(getpid());
  BLOCK out_;
  KwContext* context_ = nullptr;
};

TEST_F(KwLoader, ListNamesImagesBesideIt) {
  image("a.dat", "[#A]\na\n");
  image("b.dat", "[#B]\nb\nb\nb\nb\nb\nb\nb\nb\nb\nb\nb\nb\nb\nb\nb\nb\n", true);
  image("c.dat", "[#C]\nc\n");
  // Carriage returns, blank lines, indentation and notes are accepted, and a missing file costs
  // only itself.
  EXPECT_EQ(load("a.dat\r\n\n  b.dat  # note\n#c.dat\nmissing.dat\n"), "a/b/b/b/b/b/b/b/b/b/b/b/b/b/b/b/b/");
  EXPECT_EQ(load("c.dat"), "c/");  // the context serves again
  // The byte order mark doesn't become part of the first name. Of the first line only c.dat
  // counts, so a.dat isn't loaded, and the second line is the repeat.
  EXPECT_EQ(load("\xEF\xBB\xBF"
                 "c.dat a.dat\nc.dat\n"),
            "c/");
  EXPECT_EQ(problems(), "qxpatch.list: each name needs its own line: c.dat a.dat\nc.dat: is named twice\n");
  EXPECT_GE(KwContextSpace(context_), sizeof(KwContext));
  EXPECT_EQ(load("missing.dat"), "null");
  EXPECT_EQ(problems(),
            "missing.dat: can't be read\n"
            "qxpatch.list: makes no dictionary; it should begin with ostrel-keywords.dat\n");
  // A list that isn't there gives no image, but no problem either.
  EXPECT_EQ(KwLoadKeywordsContext(&out_, nullptr, path("none.list").c_str(), context_), nullptr);
  EXPECT_EQ(problems(), "");
}

// The base is found again in the list whatever its case, so A.DAT and a.dat are both skipped. A
// star in it works as in a pattern: "*a.dat" names no file that loads, yet it matches a.dat in the
// list, and only b is left; "*" matches both.
TEST_F(KwLoader, BaseComesFirstAndIsNotLoadedTwice) {
  image("a.dat", "[#A]\na\n");
  image("b.dat", "[#B]\nb\n");
  EXPECT_EQ(load("b.dat\nA.DAT\na.dat\n", path("a.dat").c_str()), "a/b/");
  EXPECT_EQ(load("b.dat\na.dat\n", "*a.dat"), "b/");
  EXPECT_EQ(load("b.dat\na.dat\n", "*"), "null");
}

TEST_F(KwLoader, WhatDoesNotFitCostsOnlyItself) {
  image("a.dat", "[#A]\na\n");
  image("again.dat", "[#a]\nother\n[#B]\nb\n");
  image("patch.dat", "[patch #A]\n++z\n");
  image("bad.dat", "[patch #A]\n-missing\n++y\n[patch $Tlds]\n++no\n[patch $Tld]\n++no\n");
  EXPECT_EQ(load("a.dat\npatch.dat\n"), "a/z/");
  // The patch may stand before the image that it changes, since patches are applied after the
  // whole list is read.
  EXPECT_EQ(load("patch.dat\na.dat\n"), "a/z/");
  EXPECT_EQ(problems(), "");
  // again.dat comes first, so its section #a stays and the one of a.dat is dropped. Both patches
  // then add to it, y before z in the order of the list, which gives other, y, z and then b of the
  // next section.
  EXPECT_EQ(load("again.dat\nbad.dat\na.dat\npatch.dat\n"), "other/y/z/b/");
  EXPECT_THAT(
      context_->problems,
      testing::UnorderedElementsAre(
          path("a.dat: the section of \"a\": there is one of this name already, which a patch changes"),
          path("bad.dat: patch of the section of \"other\": no line <0>missing"),
          path("bad.dat: patch of the section of \"no\": no such section"),
          path("bad.dat: patch of [$Tld]: no such section")));
}

TEST_F(KwLoader, PatchesAloneAreNoDictionary) {
  image("a.dat", "[#A]\na\n");
  image("patch.dat", "[patch #A]\n++z\n");
  image("own.dat", "[#Own]\no\n[patch #A]\n++z\n");
  std::ofstream(path("source.kw")) << "[#A]\na\n";
  // The source fails to load, but the patch finds its section in a.dat, so nothing is orphaned and
  // the result counts.
  EXPECT_EQ(load("a.dat\nsource.kw\npatch.dat\n"), "a/z/");
  EXPECT_EQ(problems(), "source.kw: no keyword image, as ostrel-keywords makes of sources\n");
  EXPECT_EQ(load("patch.dat\n"), "null");
  // Every listed file loaded and there is a section besides the patch, so the orphaned patch is
  // left out and the rest is used.
  EXPECT_EQ(load("own.dat\n"), "o/");
  EXPECT_EQ(load("source.kw\nown.dat\n"), "null");  // what it changes isn't there
}

TEST_F(KwLoader, SingleImage) {
  image("a.dat", "[#A]\naaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa\n",
        true);
  // The line has 79 letters, and `texts` adds a slash.
  EXPECT_EQ(texts(KwLoadKeywords(&out_, path("a.dat").c_str(), nullptr)).size(), 80u);
  EXPECT_EQ(KwLoadKeywords(&out_, path("b.dat").c_str(), nullptr), nullptr);
  EXPECT_EQ(KwLoadKeywords(&out_, nullptr, nullptr), nullptr);
  EXPECT_EQ(KwLoadKeywords(nullptr, path("a.dat").c_str(), nullptr), nullptr);
  // No load of this test used context_, so it is null here and releasing it must do no harm.
  KwReleaseContext(context_);
  EXPECT_EQ(context_, nullptr);
}

}  // namespace
