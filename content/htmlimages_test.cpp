#include "content/testhtml.h"

namespace {

using testing::ElementsAre;

using HtmlImages = HtmlTest;

TEST_F(HtmlImages, Counts) {
  parse(
      "<a href=l><img src='data:image/png;base64,AAAA' width=30px height=x></a><img usemap=#m alt=t>"
      "<table><td><input type=IMAGE src=cid:a><input type=images src=b></table>text</body><img src=c "
      "width=99>");
  EXPECT_THAT(images(), ElementsAre("data:image/png;base64", "cid:a", "c"));
  EXPECT_EQ(context.images.get(0)->link.url.view(), "l");
  EXPECT_EQ(context.imageCount, 4u);
  EXPECT_EQ(context.linkedImageCount, 2u);
  EXPECT_EQ(context.mapImageCount, 1u);
  EXPECT_EQ(context.tableImageCount, 1u);
  EXPECT_EQ(context.cidImageCount, 1u);
  EXPECT_EQ(context.lateImageCount, 1u);
  EXPECT_EQ(context.emptyLinkCount, 0u);
  EXPECT_TRUE(context.imageBeforeText && context.linkedImageBeforeText);
  EXPECT_EQ(context.leadImageWidth, 30);
  EXPECT_EQ(context.leadImageHeight, 0);
  EXPECT_THAT(texts(context.titles), ElementsAre("t"));
}

TEST_F(HtmlImages, CandidatesOfSrcset) {
  parse("<img srcset='a 1x, b  480w,c 1.5x,, d' src=e>");
  EXPECT_THAT(images(), ElementsAre("a", "b", "c 1.5x", "d", "e"));
  std::string many = "<img srcset='";
  for (int i = 0; i < 1000; ++i) many += std::to_string(i) + ",";
  parse(many);
  EXPECT_EQ(context.images.count(), 256u);
}

TEST_F(HtmlImages, DistinctSizesInOrder) {
  parse("<img width=2 height=A><img width=10 height=1><img width=2 height=a><img width=1>");
  EXPECT_THAT(context.imageSizes, ElementsAre("10x1", "2xA"));
  std::string many;
  for (int i = 0; i < 50; ++i) many += "<img height=1 width=" + std::to_string(i) + ">";
  parse(many);
  EXPECT_EQ(context.imageSizes.count(), 32u);
}

TEST_F(HtmlImages, Backgrounds) {
  parse(
      "<body background='cid:part1'><table background=cid:x><td background=y>"
      "<p style='background:url(http://AB.com/i)' alt=t>");
  EXPECT_EQ(context.bodyBackgroundCid.view(), "part1");
  EXPECT_THAT(texts(context.backgroundImages), ElementsAre("part1", "x"));
  EXPECT_TRUE(context.flags & hcfBodyEmbedBackground);
  EXPECT_THAT(images(), ElementsAre("cid:part1", "cid:x", "http://AB.com/i"));
  EXPECT_THAT(texts(context.titles), ElementsAre("t"));
}

}  // namespace
