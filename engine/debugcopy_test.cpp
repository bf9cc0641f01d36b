/*
 * Looks at the folder while a copy exists and after it has gone, and at what becomes of a link in
 * its place or of a folder open to others.
 */
#include "engine/debugcopy.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <fstream>

#include "core/block.h"
#include "core/testing.h"

namespace {

namespace fs = std::filesystem;

struct DebugCopyTest : testing::Test {
  // The files in the folder while a message is scanned.
  std::vector<fs::path> files() const {
    const DebugCopy copy(toBlock("Subject: x"), folder.c_str());
    // The list is complete before the copy is destroyed and takes its file along.
    return {fs::directory_iterator(folder), {}};
  }

  const TestFolder folder{"debugcopy"};
};

TEST_F(DebugCopyTest, ExistsWhileTheMessageIsScanned) {
  const std::vector<fs::path> copies = files();
  ASSERT_EQ(copies.size(), 1u);
  EXPECT_TRUE(fs::is_empty(folder));

  // A link in its place isn't followed.
  const fs::path victim = folder.string() + ".victim";
  std::ofstream(victim) << "mine";
  // The copy made below has the same name, since it comes from the same thread.
  fs::create_symlink(victim, copies[0]);
  {
    const DebugCopy copy(toBlock("Subject: x"), folder.c_str());
    EXPECT_EQ(BLOCK(copies[0].c_str()).block().view(), "Subject: x");
    EXPECT_EQ(fs::symlink_status(copies[0]).permissions(), fs::perms::owner_read | fs::perms::owner_write);
  }
  EXPECT_EQ(BLOCK(victim.c_str()).block().view(), "mine");
  fs::remove(victim);
}

TEST_F(DebugCopyTest, IsNotWrittenWhereOthersMayWrite) {
  fs::permissions(folder, fs::perms::all);
  EXPECT_TRUE(files().empty());
}

}  // namespace
