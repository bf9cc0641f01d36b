#include "checks/testcheck.h"

namespace {

TEST(AntiBayes, TellsRandomWordsFromSentences) {
  const struct {
    const char *subject, *body, *causes;
  } cases[] = {
      {"Lunch", "see you at the station tomorrow, we could take the early train", ""},
      {"Lunch", "Dear Jo,\n\nyour order has been sent. It should be there in two or three days.", ""},

      // Random letters.
      {"x", "Buy now\nabcdefghijklmnopqrstuvwxyzabcdefghijklmno", "ANTIBAYES-2 (300)"},
      {"x", "Buy now\nabcdefghijklmnopqrstuvwxyzabcdefghijklmn", ""},
      {"x", "Buy now\nababababababababababababababababababababababab", ""},
      {"x", "abcdefghijklmnopqrstuvwxyzabcdefghijklmno\n1\n2\n3\n4\n5\n6\n7\n8\n9\n10", ""},

      // Commas and full stops by turns.
      {"x", "river stone, window . garden table, pencil . yellow house bridge", ""},
      {"x", "river stone, window . garden table, pencil . yellow house bridge carpet", "ANTIBAYES-2 (300)"},
      {"x", "river stone window . garden table, pencil . yellow house bridge carpet", ""},

      // Long words in a row, with whatever between them.
      {"x", "velocity harvest kingdom factory blanket picture weather history journey to me",
       "ANTIBAYES (40)"},
      {"x", "velocity harvest kingdom factory.blanket picture\tweather history journey to me",
       "ANTIBAYES (40)"},
      {"x", "velocity harvest kingdom factory blanket picture weather history to me", ""},
      {"x", "velocity harvest kingdom factory\nblanket picture weather history journey to me", ""},
      // Any words in a whole line.
      {"x", "one two six ten old new red big bad hot wet dry low far car sun", "ANTIBAYES (80)"},
      {"x", "one two six ten old new red big bad hot wet dry low far car", ""},
      {"x", "We one two six ten old new red big bad hot wet dry low far car sun", ""},
      {"x", "now. one two six ten old new red big bad hot wet dry low far car sun", ""},

      // Sentences without capitals, and in languages of long words.
      {"x", "ich habe gestern den brief bekommen und werde ihn morgen mit der post nach hause schicken", ""},
      {"x", "Mohon dibaca bersama sebelum pertemuan berikutnya supaya semua anggota keluarga dapat hadir.",
       ""},
      {"x", "Bonke abantu bazalwa bekhululekile belingana ngesithunzi nangamalungelo abantu bonke", ""},
      {"Tafadhali tuma ripoti yenye majina pamoja nambari zote kabla kesho asubuhi", "x", ""},
      // A list of words to learn isn't enough by itself.
      {"x",
       "learn: river stone window garden table pencil yellow house bridge carpet mirror kitchen bottle "
       "ladder "
       "pillow blanket",
       "ANTIBAYES (90)"},

      {"river stone window garden table PENCIL yellow house bridge carpet", "x", "SUBJECT ANTIBAYES (100)"},
      {"river stone window garden table pencil yellow house bridge", "x", ""},
      {"qzxkjv wvbntr hgkqd pzrtw lkjvbx mnqwz tgfrd vbxkq zwpjh kdfgq", "x", "SUBJECT ANTIBAYES (100)"},
      {"Neges: meddwl cydwybod chrefydd gynnwys ryddid iddynt benyw unrhyw gyfyngiadau hawl", "x", ""},
      {"powinny postepowac wobec innych duchu braterstwa wszyscy ludzie rodza wolni rowni", "x", ""},
      {"River Stone Window Garden Table Pencil Yellow House Bridge Carpet", "x", ""},

      {"x", "<html><body>Hello<font color=white>river stone window garden table bridge</font></body></html>",
       "$INVISIBLE ANTIBAYES (60)"},
      {"x", "<html><body>Hello<font color=white>river stone window garden table</font></body></html>", ""},
  };
  for (const auto& c : cases)
    EXPECT_EQ(causesOf(checkAntiBayes, std::string("Subject: ") + c.subject + "\r\n\r\n" + c.body), c.causes)
        << c.subject << ": " << c.body;
}

TEST(AntiBayes, HasItsBounds) {
  std::string words;
  for (int i = 0; i < 300; ++i) words += "velocity ";
  EXPECT_EQ(causesOf(checkAntiBayes, "Subject: " + words + "\r\n\r\n" + words),
            "ANTIBAYES (300);SUBJECT ANTIBAYES (200)");
}

}  // namespace
