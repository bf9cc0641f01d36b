/*
 * Checks the JSON that parsing a whole HTML text leaves in context.emailMarkup. One test compares
 * a table of pages with their exact results, among them some that must give nothing; the other
 * nests objects deeper than the limit.
 */
#include "content/testhtml.h"

namespace {

using EmailMarkup = HtmlTest;

// A macro, because only literals join with their neighbours while compiling.
#define TYPE(name) "itemscope itemtype='http://schema.org/" name "'"
// The closing brace is left out, so that each case can add members before it.
#define ORDER "{\"@context\":\"http://schema.org\",\"@type\":\"Order\""

TEST_F(EmailMarkup, IsOneJsonText) {
  const struct {
    const char *html, *json;
  } cases[] = {
      {"<script type='application/ld+json'> x {\n \"a b\" : [ 1 , 2 ] }; </script>", "{\"a b\":[1,2]}"},
      {"<script type='application/ld+json'>none</script>", ""},
      {"<script type='application/ld+json; x'>{}</script>", ""},
      {"<div itemtype='other/Order'>x</div>", ""},
      {"<div " TYPE(
           "Order") "><span itemprop=orderNumber>123</span><meta itemprop=priceCurrency content=EUR></div>",
       ORDER ",\"orderNumber\":\"123\",\"priceCurrency\":\"EUR\"}"},
      {"<div " TYPE("Order") "><div itemprop=o " TYPE(
           "Offer") "><i itemprop=n>1</i></div><!-- -->"
                    "<div itemprop=o " TYPE("Offer") "><i itemprop=n>2</i></div></div>",
       ORDER ",\"o\":[{\"@type\":\"Offer\",\"n\":\"1\"},{\"@type\":\"Offer\",\"n\":\"2\"}]}"},
      {"<div " TYPE("Order") "><div><div itemprop=seller " TYPE(
           "Shop") "></div></div><b itemprop=x>y</b></div>",
       ORDER ",\"seller\":{\"@type\":\"Shop\"},\"x\":\"y\"}"},
      {"<div " TYPE("Order") "></div><!-- --><div " TYPE("Order") "></div>x", "[" ORDER "}," ORDER "}]"},
      {"<div " TYPE("Order") "><span itemprop=name><b>x</b></span><i itemprop=late>x</i></div>",
       ORDER ",\"name\":\"\"}"},
  };
  for (const auto& c : cases) {
    parse(c.html);
    // The input is printed as well, since all cases fail at this same line.
    EXPECT_EQ(context.emailMarkup, c.json) << c.html;
  }
}

TEST_F(EmailMarkup, EndsAtTheEighthLevel) {
  std::string html = "<div " TYPE("Order") ">";
  // The order has depth 0, so p0 to p6 take depths 1 to 7, and p7 is the first beyond them. That
  // makes seven types in the expected text.
  for (int i = 0; i < 9; ++i) html += "<div itemprop=p" + std::to_string(i) + " " TYPE("T") ">";
  html += "<i itemprop=n>1</i>";
  for (int i = 0; i < 10; ++i) html += "</div>";
  parse(html + "x");
  std::string json = ORDER;
  for (int i = 0; i < 7; ++i) json += ",\"p" + std::to_string(i) + "\":{\"@type\":\"T\"";
  EXPECT_EQ(context.emailMarkup.substr(0, json.size() + 2), json + "{}");
}

}  // namespace
