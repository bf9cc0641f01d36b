/*
 * Feeds short pieces of HTML to the parser and compares what it leaves in the fixture's `context`:
 * the visible text, the text that perhaps is shown, the hidden texts, links, flags and counts.
 * Most tests run a table of cases through parse() or unsure() and then look at `context`, which
 * holds the result of the latest call, so checks must follow their own parse directly. Further
 * tests drive the parser to its limits, measure its time on long input, and hand it two documents
 * of one body.
 */
#include "content/testhtml.h"
#include "content/wordstats.h"

namespace {

using testing::ElementsAre;

using HtmlText = HtmlTest;

// A block writes a line end where it opens, even at the start of the text, but what its closing
// tag owes waits for more text. So "<div>a</div><hr>b" gives "\r\na\r\n----\r\nb": the end of the
// DIV and the beginning of the HR share one line end. Cells are parted by a blank, rows by a line
// end. An image with a source leaves a token, one without leaves nothing.
TEST_F(HtmlText, IsWhatAReaderSees) {
  const struct {
    const char *html, *text;
  } cases[] = {
      {"", ""},
      {"Hello <b>wor</b>ld &amp; all", "Hello world & all"},
      {"a<br>b<p>c</p>d", "a\r\nb\r\nc\r\nd"},
      {"<hr>hello", "----\r\nhello"},
      {"<hr><hr>x", "----\r\n----\r\nx"},
      {"<div>a</div><hr>b", "\r\na\r\n----\r\nb"},
      {"<table><tr><td>a<td>b<tr><td>c</table>d", "\r\na b\r\nc\r\nd"},
      {"a<div><td>b", "a\r\nb"},  // a line break makes up for a blank
      {"a<select><option>b</select>c", "a c"},
      {"<select>a<select>b", " b"},  // the second tag closes the list
      {"<select>a<input>b<select>c<input>d", " b d"},
      {"a<img src=x>b<img>c<img src=cid:1>", "a!%IMG%! bc!%CID%!"},
      {"a<!-- b --><script>c</script><style>d</style><title>e</title><xml>f</xml>g", "afg"},
      {"a</body>b", "ab"},
  };
  for (const auto& c : cases) EXPECT_EQ(parse(c.html), c.text) << c.html;
}

// Text that can't be seen is missing from the result and kept in invisibleTexts instead. A hidden
// blank is no such text: "a<font color=white> </font>b" still reads "a b" and nothing is noted.
// Colours needn't be equal to hide, as #FF0101 on red shows.
TEST_F(HtmlText, LeavesOutWhatIsHidden) {
  const struct {
    const char *html, *text;
    std::vector<std::string> invisible;
    // `useless` counts letters left out because they are too small and few behind a word, `tiny`
    // letters of very small text, left out or not. "xyz1" at 4px behind "word" gives 3 and 3,
    // since the digit is no letter. Behind a blank "xy" stays and gives 0 and 2. At 9px a single
    // "x" is dropped with 1 and 0, while "xy" stays. The size of the word before matters as well:
    // after size 1 the same 4px text stays, after size 2 it goes.
    uint32_t useless, tiny;
  } cases[] = {
      {"<font color=white>ab</font>c", "c", {"ab"}, 0, 0},
      {"<font color=white>ab</font><body>c", "c", {}, 0, 0},  // forgotten when the body begins
      {"<body bgcolor=red><font color=\"#FF0101\">ab</font>c", "c", {"ab"}, 0, 0},
      {"a<font color=white> </font>b", "a b", {}, 0, 0},
      {"<a href=x><font color=white>ab</font></a>", "", {"ab"}, 0, 0},
      {"<span style='font-size:0'>ab</span>c", "c", {"ab"}, 0, 0},
      {"<span style='display:none'>ab</span>c", "c", {"ab"}, 0, 0},
      {"<style>.h{color:#fffffe}</style><p class=h>ab<p>c", "\r\nc", {"ab"}, 0, 0},
      {"word<span style='font-size:4px'>xyz1</span>more", "wordmore", {}, 3, 3},
      {"word<span style='font-size:9px'>x</span>", "word", {}, 1, 0},
      {"word<span style='font-size:9px'>xy</span>", "wordxy", {}, 0, 0},
      {"word <span style='font-size:4px'>xy</span>", "word xy", {}, 0, 2},
      {"<font size=1>word<span style='font-size:4px'>xy</span>", "wordxy", {}, 0, 2},
      {"<font size=2>word<span style='font-size:4px'>xy</span>", "word", {}, 2, 2},
      // The end of a cell closes what is open in it.
      {"<table><tr><td><font color=white>ab</td><td>c", "\r\nc", {"ab"}, 0, 0},
      {"<table><tr><td><font color=white><b>ab<tr><td>c", "\r\nc", {"ab"}, 0, 0},
      {"<span style='color:white'><font color=red></span>a</font>b", "ab", {}, 0, 0},
      {"<td bgcolor=red><font color=red>a", "a", {}, 0, 0},  // a cell without a table
      {"<style>@media print{p{}.d{display:none}}</style><p class=d>ab", "\r\nab", {}, 0, 0},
      {"<table><tr><td style='background:#1e73be none;color:#ffffff'>ab", "\r\nab", {}, 0, 0},
      {"<font color=white><table><tr><td>a1<td bgcolor=white>b2</table>c3", "\r\na1 b2", {"c3"}, 0, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(parse(c.html), c.text) << c.html;
    EXPECT_EQ(texts(context.invisibleTexts), c.invisible) << c.html;
    EXPECT_EQ(context.uselessAlphaCount, c.useless) << c.html;
    EXPECT_EQ(context.tinyAlphaCount, c.tiny) << c.html;
  }
  parse("<font color=white>ab, cd.e f1 \x81\xE9");
  EXPECT_EQ(CountHiddenWords(context.invisibleTexts[0]), 3u);
  // All characters count here, blanks and the two bytes above ASCII included: 3 for "ab,", 4 for
  // "cd.e", 2 for "f1", 2 for the last two bytes, and 3 blanks between them make 14.
  EXPECT_EQ(context.invisibleCharCount, 14u);
}

// A byte above ASCII must not be taken for the plain letter it resembles, neither in names of
// attributes, properties and tags nor in values and selectors. Otherwise these pages would lose an
// "a" that browsers show.
TEST_F(HtmlText, AccentedNamesHideNothing) {
  // The first literal is cut in two because a hex escape takes all hex digits that follow;
  // "\xEFdden" would swallow the "dde".
  for (const char* html :
       {"<p h\xEF"
        "dden>a",
        "<p style=display:n\xF6ne>a", "<p style=d\xEFsplay:none>a", "<t\xEFtle>a</t\xEFtle>",
        "<style>.b{display:none}</style><p class=\xDF>a", "<style>.u{display:none}</style><p class=\xFC>a",
        "<style>p[title=\xFC]{display:none}</style><p title=u>a"})
    EXPECT_NE(parse(html).find('a'), std::string::npos) << html;
}

// Each style in the first list hides by itself. Some need two properties to do it: an indent or a
// height counts with a fitting display, an offset with a position.
TEST_F(HtmlText, HidesByStyleAndAttribute) {
  for (const char* style : {"display:none!important",
                            "visibility:hidden",
                            "visibility:collapse",
                            "opacity:0",
                            "font-size:0%",
                            "font:0/0 a",
                            "color:transparent",
                            "color:#fefefe01",
                            "color:rgba(0 0 0 / 5%)",
                            "color:hsl(0,0%,100%)",
                            "color:#123;background:#123",
                            "color:#000;background:black",
                            "position:absolute;left:-9999px",
                            "position:fixed;top:-99em",
                            "position:absolute;clip:rect(0 0 0 0)",
                            "margin:0 0 0 -9999px",
                            "display:inline-block;text-indent:-9999px",
                            "display:block;max-height:0;overflow:hidden",
                            "float:left;width:1px;overflow-x:clip",
                            "display&#58;none"}) {
    // The element has text before, in and behind a child, so that a style which hid just its
    // direct text, or ended with the child, would leave one of "bcd" behind.
    const std::string hidden = std::string(" style='") + style + "'>";
    EXPECT_EQ(parse("a<i" + hidden + "b<u>c</u>d</i>").find_first_of("bcd"), std::string::npos) << style;
  }
  // The attribute `hidden` hides, the value "hidden" of another attribute doesn't.
  EXPECT_EQ(parse("a<i hidden>b</i><i title=hidden>c</i>"), "ac");
  EXPECT_EQ(parse("<font color=white>a<font color='rgb(255,255,255)'>b"), "b");  // not white to browsers
  // Near misses that have to stay visible. An inline element takes no height, `left` does nothing
  // without a position, and a value that can't be parsed, like "hidden hidden" or "0.", drops its
  // declaration.
  for (const char* style :
       {"height:0;overflow:hidden", "display:block;height:0", "left:-9999px", "position:relative;left:9px",
        "color:black;background:url(x)", "opacity:0.", "visibility:hidden hidden", "color:rgba(0,0,0,.5)",
        "font-size:1.5em", "visibility:visible", "opacity:.5"}) {
    const std::string text = parse(std::string("<i style='") + style + "'>b</i>");
    EXPECT_NE(text.find('b'), std::string::npos) << style;
  }
}

// Whatever may hide a text, or show a hidden one, without being understood: such text is kept apart.
TEST_F(HtmlText, KeepsApartWhatIsntSurelySeen) {
  // Each sheet would hide the text, or show it again, if a selector or condition held that isn't
  // decided here. The result must be neither: "ab" goes to the unsure text and "cd" stays sure.
  const std::string sheets[] = {".x:not(.a){display:none}",
                                "i:is(.x){visibility:hidden}",
                                "b+.x{font-size:0}",
                                "html:hover .x{display:none}",
                                ".x:nonsense,.x{opacity:0}",
                                "i[CLASS='X' i]{display:none}",
                                "*|*.x{display:none}",
                                "body{color:red;.x{display:none}}",
                                ".x{&.x{display:none}}",
                                "@layer a{.x{display:none}}",
                                "@media (width>1px){.x{display:none}}",
                                "@media (min-width:1200px){.x{display:none}}",
                                "@supports not (a:b){.x{display:none}}",
                                ".x{display:none}.x:not(.a){display:block}",
                                ".x{color:white}@supports (a:b){.x{color:red}}",
                                "@media print{}@media (a){.x{display:none}}.y{}"};
  for (const std::string& sheet : sheets) {
    EXPECT_EQ(unsure("<style>" + sheet + "</style><i class=x>ab</i> cd"), "ab") << sheet;
    EXPECT_EQ(sure(), "cd") << sheet;
  }
  // The same for properties of the element itself: effects that aren't worked out, values that
  // depend on the program, and boxes that may lie outside the page or under others. A known value
  // followed by an unknown one, as in "display:none;display:var(--x)", is in doubt too.
  for (const char* style : {"filter:blur(9px)",
                            "translate:-999px",
                            "inset-inline:1px",
                            "-webkit-mask:url(x)",
                            "display:var(--x)",
                            "display:none;display:var(--x)",
                            "display:none;display:run-in",
                            "color:canvas",
                            "color:lab(100% 0 0)",
                            "color:white;-webkit-text-fill-color:red",
                            "color:#ddd",
                            "color:white;background:url(x)",
                            "background:linear-gradient(#000,#000)",
                            "font-size:4px",
                            "font-size:min(0px,1px)",
                            "opacity:.3",
                            "letter-spacing:-1em",
                            "display:block;line-height:0",
                            "position:absolute",
                            "position:relative;left:2000px",
                            "margin-left:2000px",
                            "transform:rotateX(90deg)",
                            "clip-path:polygon(0 0)",
                            "text-indent:2000px",
                            "display:block;height:3px;overflow:hidden",
                            "display:block;height:calc(1px - 1px);overflow:hidden"}) {
    EXPECT_EQ(unsure(std::string("<i style='") + style + "'>ab</i> cd"), "ab") << style;
    EXPECT_EQ(sure(), "cd") << style;
  }
  // Elements that programs show in different ways. Their text must not be counted as hidden
  // either, hence the third check.
  for (const char* element :
       {"<canvas>ab</canvas>", "<meter>ab</meter>", "<svg>ab</svg>", "<textarea>ab</textarea>",
        "<details>ab</details>", "<dialog>ab</dialog>", "<noscript>ab</noscript>", "<b popover>ab</b>",
        "<select><option>ab</select>", "<input value=ab>"}) {
    EXPECT_EQ(unsure(std::string(element) + " cd"), "ab") << element;
    EXPECT_EQ(sure(), "cd") << element;
    EXPECT_EQ(context.invisibleTexts.count(), 0u) << element;
  }
  // The other side: doubt must not spread to text that is surely seen. A rule for
  // "max-width:600px" leaves the text sure, while "min-width:1200px" above puts it in doubt. A
  // selector that surely misses, like "i:not( [title] )" on an element with a title, changes
  // nothing, and a child with its own font size is seen within a size of 0.
  for (const char* seen :
       {"<i style='cursor:x;-webkit-hyphens:auto;-premailer-x:1;mso-x:1;transform:none'>ab</i>",
        "<details open>ab</details>", "<details><summary>ab</summary></details>",
        "<style>a:hover,b::before,i:-webkit-full-screen{display:none}</style><i>ab</i>",
        "<style>@media (max-width:600px){i{display:none}}</style><i>ab</i>",
        "<style>@media (a){b{top:0}}@media screen{.x{display:none}}</style><i class=x>xq</i><i>ab</i>",
        "<style>.a b+i{display:none}</style><i>ab</i>",
        "<style>i:not([name]){color:#054}</style><i style='color:red'>ab</i>",
        "<style>i:not( [title] ){display:none}</style><i title=x>ab</i>", "<table><tfoot><tr><td>ab</table>",
        "<i style='font-size:0'><b style='font-size:9px'>ab"}) {
    EXPECT_EQ(unsure(seen), "") << seen;
    EXPECT_EQ(sure(), "ab") << seen;
  }
  const std::string words = repeated("words ", 1200);
  // A box of 20px may show just its first lines, and a line that can't break may run out of the
  // page. What may be cut off goes to the unsure text, so more than 600 and 900 characters must
  // arrive there.
  unsure("<div style='height:20px'>" + words);
  EXPECT_GT(context.unsureText.size(), 600u);
  unsure("<nobr>" + words);
  EXPECT_GT(context.unsureText.size(), 900u);
}

// Rules that perhaps don't hold, for a text that is hidden without them.
TEST_F(HtmlText, KeepsHiddenWhatRulesCantShow) {
  const struct {
    const char *own, *rule;
    bool staysHidden;
  } cases[] = {
      {"display:none", "display:none", true},
      {"display:none", "display:none!important;color:red;width:9px", true},
      {"font-size:0", "display:none", true},
      {"color:white", "display:none;visibility:hidden;opacity:0;font-size:0", true},
      {"visibility:hidden", "font-size:1px", true},
      {"display:none", "display:block", false},
      {"display:none", "display:unset", false},
      {"display:none", "display:none;display:var(--x)", false},
      {"visibility:hidden", "visibility:visible", false},
      {"opacity:0", "opacity:.3", false},
      {"font-size:0", "font-size:3px", false},
      {"color:white", "display:none;color:red", false},
  };
  for (const auto& c : cases) {
    const std::string sheet = std::string("<style>b+i{") + c.rule + "}</style>";
    const std::string hidden = unsure(sheet + "<i style='" + c.own + "'>ab CD.com/e</i> cd");
    EXPECT_EQ(hidden, c.staysHidden ? "" : "ab CD.com/e") << c.own << " " << c.rule;
    // The address in the text follows the verdict: it becomes a link when the text perhaps is
    // shown, and none when it is surely hidden.
    EXPECT_EQ(context.links.count(), c.staysHidden ? 0u : 1u) << c.own << " " << c.rule;
    if (!c.staysHidden) continue;
    EXPECT_THAT(texts(context.invisibleTexts), ElementsAre("ab CD.com/e")) << c.own << " " << c.rule;
  }
}

// A doubtful piece inside a word leaves several readings, and the unsure text must hold each as
// whole words: with the piece, without it, and with the parts set apart. A reading that the
// visible text has already isn't repeated: for "Vi", a 3px "a" and "gra" the visible text is
// "Vigra", so the unsure text holds just the full word and "Vi gra". Where blanks part the piece
// from its neighbours, as in "click<b> here now</b> to", it stands alone.
TEST_F(HtmlText, GivesUnsureTextItsWholeWords) {
  const struct {
    const char *html, *text, *unsure;
  } cases[] = {
      {"buy Vi<i x style=zoom:2>ag</i>ra now", "buy Viagra now", "Viagra buy Vira now buy Vi ag ra now"},
      {"re<i style=zoom:2> xq </i>ply me or my friends today", "re xq ply me or my friends today",
       "xq  reply me or my friends"},
      {"Vi<i style=zoom:2>a</i><i style=zoom:2>gr</i>a", "Viagra", "Viagra Via Vi a gr a"},
      {"a <i style=zoom:2>b<br>c</i> d", "a b\r\nc d", "b c"},
      {"<i style=zoom:2>xq</i>Viagra", "xqViagra", "xqViagra Viagra xq Viagra"},
      {"<p style=zoom:2>Vi<i style=zoom:2>xq</i>agra", "\r\nVixqagra", "Vixqagra Viagra Vi xq agra"},
      {"Vi<i style=font-size:3px>a</i>gra", "Vigra", "Viagra Vi gra"},
      {"Please click<b style=zoom:2> here now</b> to pay", "Please click here now to pay", "here now"},
      {"Vi<b style=zoom:2> xq </b>agra", "Vi xq agra", "xq  Viagra"},
      {"V\x7Fi\x1&#127;agra", "Viagra", ""},
      {"cheap<i style=color:white>x</i>pills", "cheap pills", ""},  // white letters take room
      {"Vi<i style='color:white;font-size:3px'>xq</i>ag<i style='color:white;font-size:3px'>xq</i>ra",
       "Viagra", "Vi ag ra"},  // nor do small gaps add up
      // With and without what is more doubtful than the text around it.
      {"<i style=zoom:2>my Vi<b style=zoom:2>xq</b>agra</i>s", "my Vixqagras",
       "my Vixqagras my Viagras s my Vi xq agra s"},
      {"<i style=color:canvas>Vi<b style=font-size:0>xq</b>agra</i>", "Viagra", "Vixqagra Viagra Vi agra"},
      {"<i style=zoom:2>Vi<b style=position:absolute>xq</b>agra</i>", "Vi xq agra", "Vi Vixqagra Viagra"},
      {"Vi<i style='color:white;font-size:3px'>xq</i>agra", "Viagra", "Vi agra"},  // but little
  };
  for (const auto& c : cases) {
    // Compared as a whole, so the order of the readings is fixed as well, not just their presence.
    EXPECT_EQ(unsure(c.html), c.unsure) << c.html;
    EXPECT_EQ(context.text.view(), c.text) << c.html;
  }
  // Doubtful text is searched for addresses like any other. The one outside an anchor gets its own
  // type, while the anchor keeps its address with its text "x".
  parse("<i style=zoom:2><a href=http://AB.com>x</a> CD.com/e</i>");
  EXPECT_THAT(links(), ElementsAre("http://AB.com|x", "CD.com/e|HttpTxtWithoutHref"));
}

// Where boxes may leave gaps in the text, or draw its blanks back.
TEST_F(HtmlText, ReadsWordsJoinedAndApart) {
  const struct {
    const char *html, *text, *unsure;
  } cases[] = {
      {"buy<i style='padding:0 2px'></i>now", "buy now", ""},
      {"buy<i style='margin:0 1px;padding-inline:1px'></i>now", "buy now", ""},
      {"buy<img src=x width=5 height=1>now", "buynow", "buy now"},
      {"buy<i style='padding-left:9px;margin-right:-9px'></i>now", "buynow", "buy now"},
      {"buy<i style='border-left:5px solid'></i>2<i></i>pills", "buy2pills", "buy 2 pills"},
      {"<p style='display:flex;gap:5px'><b>buy</b><b>now</b>", "\r\nbuynow", "buy now"},
      {"a b c<i></i>d e f", "a b cd e f", "b c d e f"},
      {"Vi<b style=margin-right:-4px>&nbsp;</b>agra", "Vi agra", "Viagra"},
      {"Vi<b style=margin-right:-4px><i>&nbsp;</i></b>agra", "Vi agra", "Viagra"},
      {"Vi<b style=word-spacing:-4px>&nbsp;</b>agra", "Vi agra", "Viagra"},
      {"Vi&nbsp;<b style=margin-left:-4px>agra</b>", "Vi agra", "Viagra"},
      {"Vi&nbsp;<b style=position:relative;left:-4px>agra</b>", "Vi agra", "Viagra"},
      {"my Vi<b style='zoom:2;cursor:pointer'>xq</b>agra for less", "my Vixqagra for less",
       "Vixqagra my Viagra for less my Vi xq agra for less"},
      {"see <b style=margin-left:1px>you</b> <i>soon</i>", "see you soon", ""},
      {"<b>a</b>, (<i>b</i>)", "a, (b)", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(unsure(c.html), c.unsure) << c.html;
    EXPECT_EQ(context.text.view(), c.text) << c.html;
  }
}

// What doesn't fit any more hides nothing for sure, and shows nothing.
TEST_F(HtmlText, IsUnsureBehindItsLimits) {
  // "xq" is surely hidden as long as the parser can follow the nesting. Behind the limits the
  // tests look for what becomes of it and of the text around.
  const std::string word = "Vi<b hidden><i>xq</i></b>agra";
  EXPECT_EQ(unsure("<style>#outlook a{padding:0}</style>" + repeated("<span>", 12'000) + word),
            "Viagra Vi agra");
  EXPECT_FALSE(context.isOverfull);  // long threads do it, and lists that close no tag
  // The same depth as before, but now a rule depends on ancestors, which can't be told any more,
  // so the page counts as overfull. Without such a rule it must not.
  unsure("<style>.a .h{color:red}</style>" + repeated("<span>", 12'000) + word);
  EXPECT_TRUE(context.isOverfull);
  // The closing tag of the hidden DIV comes when the nesting is too deep to follow. The text
  // behind it may be in the DIV or not, and so is unsure rather than hidden or shown.
  EXPECT_EQ(unsure("<div hidden>" + repeated("<span>", 12'000) + "</div>ab"), "ab");
  EXPECT_TRUE(context.isOverfull);
  const std::string crossing =
      repeated("</b>", 400) + repeated("<b>", 300) + repeated("</i>", 400) + repeated("<i>", 300);
  unsure("<s hidden>" + repeated(crossing, 400'000) + "ab");
  EXPECT_TRUE(context.isOverfull);
  // A selector too long to be read still needs many ancestors. With a bare P it can't match and
  // leaves no doubt; under hundreds of open B elements it might, and the text becomes unsure.
  EXPECT_EQ(unsure("<style>" + repeated("* ", 300) + "p{display:none}</style><p>ab"), "");
  EXPECT_EQ(
      unsure("<style>" + repeated("* ", 300) + "p{display:none}</style>" + repeated("<b>", 600) + "<p>ab"),
      "ab");
  std::string images, links;
  for (int i = 0; i < 60'000; ++i) {
    images += "<img srcset=" + std::to_string(i) + ">";
    links += "<a href=" + std::to_string(i) + ">a</a>";
  }
  for (const std::string& many : {images, links}) {
    // Without its first tag the list has 59'999 links or images, below kMostLinks, and the page
    // isn't overfull.
    parse(many.substr(many.find('>') + 1));
    EXPECT_FALSE(context.isOverfull);
    parse(many + "<img src=a><a href=a>a</a>");
    EXPECT_TRUE(context.isOverfull);
    // The kind that is full keeps at most 60'000, and the single link or image of the other kind
    // makes 60'001.
    EXPECT_LE(context.links.count() + context.images.count(), 60'001u);
  }
  std::string rules = ".h{display:none}";
  for (int i = 0; i < 21'000; ++i) rules += ".c" + std::to_string(i) + "{color:red}";
  // The rule for ".h" comes first and is still read, so "xq" doesn't appear as unsure. The rules
  // that no longer fit might have hidden "ab", which is why that does.
  EXPECT_EQ(unsure("<style>" + rules + "</style>ab<b class=h>xq</b>"), "ab");
  EXPECT_TRUE(context.isOverfull);
  // Here it is the matching that costs: a long list of selectors is tried on very many elements.
  // Once too much has been spent, even the simple rule for ".h" isn't applied for sure, and "xq"
  // shows up in the text and in the readings with and without it.
  const std::string costly =
      "<style>" + repeated("p .z,", 7500) + "p .z{color:red}body .h{display:none}</style>";
  EXPECT_EQ(unsure(costly + repeated("<b class=z></b>", 150'000) + "Vi<b class=h>xq</b>agra"),
            "Vixqagra Viagra Vi xq agra");
  EXPECT_EQ(context.text.view(), "Vixqagra");
  EXPECT_TRUE(context.isOverfull);
}

TEST_F(HtmlText, HasTheLookOfItsPage) {
  // The rule for all elements reaches HTML and BODY, so "a" is hidden though no tag encloses it.
  EXPECT_EQ(parse("<style>*{font-size:0}.q,.q *{font-size:16px}</style>a<div class=q>b</div>"), "\r\nb");
  EXPECT_EQ(parse("<html style='visibility:hidden'>a<b style='visibility:visible'>b"), "b");
  // "a" stands before the BODY tag and is hidden by its style all the same, because beginDocument
  // opens that element ahead of all items.
  EXPECT_EQ(parse("a<body style='visibility:hidden'>b<b style='visibility:visible'>c"), "c");
  EXPECT_EQ(parse("<style>[x=y]>b{display:none}</style><body x=y><b>a</b>b"), "b");
  // The source has neither TBODY nor TR. Selectors must match the elements that browsers put in.
  EXPECT_EQ(parse("<style>tbody>tr>td{display:none}</style><table><td>a</table>b"), "\r\nb");
  parse("a<i style='position:absolute'>b");
  // A box taken out of its place may lie over other text, which isCovered notes for the whole
  // page. So do style sheets from elsewhere, collapsed columns and large negative margins.
  EXPECT_TRUE(context.isCovered);
  for (const char* cover :
       {"<link rel=stylesheet href='data:text/css,p{}'>", "<style>@import 'data:text/css,p{}';</style>",
        "<table><col style=visibility:collapse><td>b", "<b style='margin-top:-99px'>b"}) {
    parse("a" + std::string(cover));
    EXPECT_TRUE(context.isCovered) << cover;
  }
  // No cover comes from a box that isn't displayed, nor from a rule for narrow windows that just
  // adds a margin. The boxes of a conditional comment are undone by addOutlookText, which restores
  // the value from before.
  for (const char* other : {"<i style='position:absolute;display:none'>b",
                            "<style>@media (max-width:900px){i{margin-top:25px}}</style><i>b</i>",
                            "<!--[if mso]><v:rect style='position:absolute'>b</v:rect><![endif]-->"}) {
    parse("a" + std::string(other));
    EXPECT_FALSE(context.isCovered) << other;
  }
}

// However a program wraps its source.
TEST_F(HtmlText, HasNoLinesOfBlankSource) {
  for (const char* gap : {"", " ", "\r\n", "\n  \n"}) {
    std::string html =
        "<div>_<div>a_</div>_</div>_<div>_b <i>c</i>_</div>_<table>_<tr>_<td>_d_</td>_</tr>_</table>_e";
    // Each underscore marks a place for the gap. The loop ends because no gap contains an
    // underscore itself.
    for (size_t at; (at = html.find('_')) != html.npos;) html.replace(at, 1, gap);
    EXPECT_EQ(parse(html), "\r\na\r\nb c\r\nd\r\ne") << gap;
  }
}

// As browsers nest elements, however they are closed.
TEST_F(HtmlText, HidesAllThatIsInAnElement) {
  // In SVG a slash closes the tag, so "<svg style='display:none'/>a" shows "a". In "x=y/" the
  // slash belongs to the value, the element stays open, and "a" is hidden.
  const struct {
    const char *html, *text;
  } cases[] = {
      {"<div hidden><span>a</span> b</div>c", "c"},
      {"<div hidden>a<div>b</div>c</div>d", "d"},
      {"<p hidden>a<p>b", "\r\nb"},
      {"<p hidden>a<h2>b", "\r\nb"},
      {"<ul><li hidden>a<li>b", "\r\nb"},
      {"<dl><dd hidden>a<dt>b", "\r\nb"},
      {"<a href=x hidden>a<a href=y>b", "b"},
      {"<zz hidden>a</yy>b</ZZ>c", "c"},
      {"<o:p hidden>a</v:p>b</o:p>c", "c"},
      {"<b hidden>a<p>b</b>c</p>d", "c\r\nd"},
      {"<p><b hidden>a</p>b</b>c", "\r\nc"},                 // formats go on
      {"<span hidden>a<div>b</span>c</div>d</span>e", "e"},  // blocks are left to themselves
      {"<i style='visibility:hidden'>a<b style='visibility:visible'>b", "b"},
      {"<i style='font-size:0'>a<b style='font-size:1em'>b</b><b style='font-size:9px'>c", "c"},
      {"<font color=white>a<b style='color:red'>b</b>c", "b"},
      {"<table><tr hidden><td>a<td>b<tr><td>c", "\r\nc"},
      {"<table hidden><tr>a<td>b</table>c", "ac"},  // text outside the cells stands before the table
      {"<table hidden><tr><td>a<table><tr><td>b</table>c</table>d", "d"},
      {"<table><tr><td hidden>a<table><td>b</td></table></span></div>c</td><td>d", "\r\nd"},
      {"<!DOCTYPE html><font color=white><table><tr><td>a", ""},
      {"<template>a</template><audio>b</audio>c", "c"},
      {"<body text=white bgcolor=black>a<body text=black>b", "ab"},
      {"<b><p><i style='cursor:y'><span hidden>a</b>b", "\r\nb"},
      {"<li hidden>a<legend><li>b", "\r\nb"},
      {"<li hidden>a<rp></li>b", "b"},
      {"<button hidden>a<button>b", " b"},
      {"<div style='font-size:0'>a<button>b", "\r\nb"},
      {"<form><form hidden>a", " a"},
      {"<form></form><form hidden>a", ""},
      {"<table><form hidden><td>a", "\r\na"},
      {"<object><b hidden>a</object>b", "b"},
      {"<table><select></table>a", "\r\na"},
      {"<template><table></template>a", "a"},
      {"<table><td><template></td></table>a", ""},
      {"<table><td><select><td hidden>a<td>b", "\r\nb"},
      // SVG and MathML end where HTML goes on.
      {"<svg style='display:none'>a<p>b", "\r\nb"},
      {"<svg style='display:none'>a</p>b", "\r\nb"},
      {"<math style='display:none'>a<font>b<font color=red>c", "c"},
      {"<svg style='display:none'/>a<svg><g style='display:none'/>b</svg>", "ab"},
      {"<svg style='display:none' x=y/>a", ""},
      {"<svg style='display:none'><foreignObject><p>a", ""},
      {"<svg><select><p>a", "\r\na"},
  };
  for (const auto& c : cases) EXPECT_EQ(parse(c.html), c.text) << c.html;
}

// Tags that show nothing must not cut a word in two, or the words of the text would differ from
// what a reader sees. The limits are small sizes: an inline block of 1px joins, one of 9px parts,
// and an inline element ignores its width altogether.
TEST_F(HtmlText, PartsWordsWhereItIsSeen) {
  for (const char* unseen : {"<tt></tt>",
                             "<label></label>",
                             "<zz></zz>",
                             "<o:p></o:p>",
                             "<input type=hidden>",
                             "<wbr>",
                             "<image>",
                             "<i style='width:9px'>",
                             "<img>",
                             "<img src=x width=1 height=1>",
                             "<img src=x style='display:none'>",
                             "<object></object>",
                             "<param>",
                             "<td></td>",
                             "<tr></tr>",
                             "</body></html>",
                             "<br hidden>",
                             "<hr hidden>",
                             "<p hidden>xq</p>",
                             "<dialog>xq</dialog>",
                             "<section style='display:none'>xq</section>",
                             "<center hidden> </center>",
                             "<template>xq</template>",
                             "<i style='font-size:0'> </i>",
                             "<i style='font-size:3px'>xq</i>",
                             "<div style='display:inline'></div>",
                             "<div style='display:contents'></div>",
                             "<div style='float:left'></div>",
                             "<i style='display:inline-block;width:1px'></i>",
                             "<i style='position:absolute;left:-9999px'>xq</i>",
                             "<table hidden><td>xq</table>"})
    EXPECT_EQ(parse(std::string("Via") + unseen + "gra"), "Viagra") << unseen;
  // Checked for being different only, because what parts the word varies: a blank, a line end, a
  // dash line or the token of an image.
  for (const char* seen :
       {"<br>", "</br>", "</p>", "<div></div>", "<section></section>", "<hr>", "<form></form>",
        "<iframe></iframe>", "<table><td></table>", "<span style='display:block'></span>",
        "<i style='padding:0 9px'>x</i>", "<i style='margin-left:9px'></i>",
        "<i style='display:inline-block;width:9px'></i>", "<img src=x>", "<img src=x width=auto>",
        "<input type=text>", "\f", "<div style='float:left'>x</div>"})
    EXPECT_NE(parse(std::string("Via") + seen + "gra"), "Viagra") << seen;
  // The line end owed by a closed block has to come before inline text too, or "When" and
  // "Tuesday" would become one word.
  EXPECT_EQ(parse("<table><td>When</td></tr></table><span>Tuesday"), "\r\nWhen\r\nTuesday");
  EXPECT_EQ(parse("<h1>When</h1>Tuesday"), "\r\nWhen\r\nTuesday");
}

// A float inside a word is taken out and shown at the end of its line, in the order of the source
// whichever side it floats to: "V", "x", "ia", "y", "gra" give the whole word, then "x y". At the
// start of a line it parts no word and stays, set off by blanks. Text that holds a link stays in
// place as well.
TEST_F(HtmlText, PutsTextsAside) {
  const struct {
    const char *html, *text;
  } cases[] = {
      {"V<i style='float:right'>x</i>ia<i style='float:left'>y</i>gra<br>a", "Viagra x y\r\na"},
      {"a<br><i style='float:left'>b</i>c", "a\r\n b c"},
      {"<p style='float:left'>a</p><p style='float:left'>b</p>c", " a b c"},
      {"a<b style='float:left'><a href=x>b</a></b>c", "a b c"},
      {"a<b style='float:left'>www.b.com</b>c", "a www.b.com c"},
      {"<img src=x style='float:left'>a<img src=x style='display:inline'>b", "!%IMG%! a!%IMG%! b"},
  };
  for (const auto& c : cases) EXPECT_EQ(parse(c.html), c.text) << c.html;
}

// Text of conditional comments comes behind all other text, on lines of its own: "a", comment "b",
// "c", comment "d" read "ac\r\nb\r\nd". With "[if !mso]><!-->" the comment ends before the text,
// which therefore is ordinary text in its usual place. A style sheet alone adds nothing.
TEST_F(HtmlText, ReadsWhatOnlyOutlookShows) {
  const struct {
    const char *html, *text;
  } cases[] = {
      {"<html><body>Hi<!--[if mso]><b>Viagra &amp;</b> pills<![endif]--></body></html>",
       "Hi\r\nViagra & pills"},
      {"a<!--[if (gte mso 9)|(IE)]>b<![endif]-->c<!--[IF MSO | IE]>d<![endif]-->", "ac\r\nb\r\nd"},
      {"a<!--[if !mso]>b<![endif]--><!--[if (!mso)&(!IE)]>c<![endif]--><!--[if IE]>d<![endif]-->", "a"},
      {"a<!--[if !mso]><!-->b<!--<![endif]-->c", "abc"},
      {"a<!--[if mso]><style>p{}</style><![endif]-->", "a"},
      {"a<!--[if mso]>", "a"},
  };
  for (const auto& c : cases) EXPECT_EQ(parse(c.html), c.text) << c.html;
  // Parsed again because the flag is wanted from this very page: reading the comment clears the
  // flags of the document, and they have to be back afterwards.
  parse(cases[0].html);
  EXPECT_TRUE(context.flags & hcfBodyClosed);
  const std::string much = repeated("words ", 299);
  // The page has more letters than kLittleText, so "b" isn't read. The blank is added here because
  // the last one of the page is still owed and so not in its text.
  EXPECT_EQ(parse(much + "<!--[if mso]>b<![endif]-->") + " ", much);
}

// Overridden letters are put in the order in which they are seen. Reversing "ar", an inner
// left-to-right "ag" and "iV" gives "Vi", "ag", "ra": the inner run keeps its own order. Each line
// is turned by itself, so text doesn't change places across a BR. A direction without an override
// leaves letters as they are.
TEST_F(HtmlText, TurnsLettersRound) {
  // A mark outlives the element it stands in: in "<i>&#x202E;argaiV</i> a" the "a" is turned with
  // the rest and comes first. Marks in hidden text don't count, or the hidden &#x202C; would end
  // the turn in the middle of the word.
  const struct {
    const char *html, *text;
  } cases[] = {
      {"<bdo dir=rtl>ar<b>ga</b>iV</bdo> <bdo dir=rtl>sllip</bdo> now", "Viagra pills now"},
      {"<i style='direction:rtl;unicode-bidi:bidi-override'>argaiV</i>", "Viagra"},
      {"<style>i{unicode-bidi:bidi-override}</style><i dir=rtl>argaiV</i>", "Viagra"},
      {"<i style='unicode-bidi:bidi-override'>Viagra</i>", "Viagra"},
      {"<bdo dir=rtl>ar<bdo dir=ltr>ag</bdo>iV</bdo>", "Viagra"},
      {"<bdo dir=rtl>argaiV<br>sllip</bdo>s", "Viagra\r\npillss"},
      {"<bdo dir=rtl>ar<i hidden>x</i>gaiV</bdo>", "Viagra"},
      {"<bdo dir=rtl>paehc</bdo> <bdo dir=rtl>sllip</bdo>", "cheap pills"},
      {"<bdo dir=ltr>Viagra</bdo><i dir=rtl>pills</i>", "Viagrapills"},
      {"<bdo style='direction:rtl'>argaiV</bdo>", "Viagra"},
      {"<div dir=rtl style='unicode-bidi:bidi-override'>ba<p>Viagra</p>", "\r\nab\r\nViagra"},
      // Marks of direction count up to the end of the line, whatever elements end before.
      {"&#x202E;ar<b>ga</b>iV&#8236; pills", "Viagra pills"},
      {"<i>&#x202E;argaiV</i> a<br>pills", "a Viagra\r\npills"},
      {"<bdo dir=rtl>ar&#x202D;ag&#x202C;iV</bdo>", "Viagra"},
      {"&#x202E;ar<i hidden>&#x202C;x</i>gaiV<p>pills", "Viagra\r\npills"},
      {"\x1E"
       "Viagra &#30;pills",
       "Viagra pills"},
      {"<meta charset=utf-8><p>\u202E"
       "argaiV\x1E\u202C pills",
       "\r\nViagra pills"},
  };
  for (const auto& c : cases) EXPECT_EQ(parse(c.html), c.text) << c.html;
}

TEST_F(HtmlText, DecodesWithTheCharsetOfMeta) {
  const char* html = "\xC3\xA9<meta http-equiv=Content-Type content='text/html; charset=\"utf-8\"'>\xC3\xA9";
  // The same two bytes stand on both sides of the META. Those before it are read already and stay,
  // those behind it become the one byte E9.
  EXPECT_EQ(parse(html), "\xC3\xA9\xE9");
  // With a known charset given, readItems leaves the page's own out of the decoding, so both pairs
  // stay. The META is still read, as the next check shows.
  EXPECT_EQ(parse(html, "utf-8"), "\xC3\xA9\xC3\xA9");  // already converted
  EXPECT_EQ(context.charset.name.view(), "utf-8");
  EXPECT_EQ(parse("<meta charset=\"utf-8\">\xC3\xA9"), "\xE9");
}

// The whole set of flags is compared, so a flag that is set beyond the expected ones fails as
// well.
TEST_F(HtmlText, FlagsAndCounts) {
  const struct {
    // Where an address stands among the attributes matters. In `c` before the HREF it sets
    // hcfHideHrefUrl, in `title` or behind the HREF it doesn't. If `c` comes twice, the first
    // counts even without a value.
    const char* html;
    uint32_t flags;
  } cases[] = {
      {"<html></html>", hcfHtmlOpened | hcfHtmlClosed},
      {"<body></body>", hcfBodyOpened | hcfBodyClosed},
      {"<iframe></iframe><embed>", hcfIFrame | hcfEmbed | hcfPendingSpace},
      {"<object data='//www.x'>", hcfHttpObject | hcfPendingSpace},
      {"<object data='x.swf'>", hcfPendingSpace},
      {"<link type='TEXT/CSS'>", hcfStyleSheet},
      {"<script language=JScript.Encode type='application/ld+json'>{}</script>", hcfEncodedScript},
      {"<body background=x.gif>", hcfBodyOpened | hcfBodyBackground},
      {"<a href=x>ab ", hcfNotEmpty | hcfPendingSpace},
      {"ab", hcfNotEmpty | hcfNoLinkText | hcfWord},
      {"<a title='http://b' c='http://c' href='http://d'>", hcfEmptyLink | hcfHideHrefUrl},
      {"<a title='http://b' href='http://d' c='http://c'>", hcfEmptyLink},
      {"<a title='http://b' c href='http://d' c='http://c'>", hcfEmptyLink},
      {"<base href='http://h'><a c='http://c' href=d>", hcfEmptyLink},
      {"<base href='http://h'><a c='http://c' href=d e='http://e'>", hcfEmptyLink | hcfHideHrefUrl},
      {"<img alt='http://b' src='http://d'>", hcfPendingSpace},
      {"<img c='http://b' src='http://d'>", hcfPendingSpace | hcfHideImgUrl},
  };
  for (const auto& c : cases) {
    parse(c.html);
    EXPECT_EQ(context.flags, c.flags) << c.html;
  }
  parse(
      "<body onload='window.open()'><body onload='open()'><form><zz><zz><zz a=b>a\r\rb<br> <br>c<a "
      "href=x></a>");
  EXPECT_EQ(context.popupCount, 1u);
  EXPECT_EQ(context.formCount, 1u);
  // Of the three unknown tags two are plain "<zz>"; the one with an attribute isn't among them,
  // and the single kind makes a count of 1.
  EXPECT_EQ(context.badTags.stringCount(toBlock("<zz>")), 2u);
  EXPECT_EQ(context.badTags.count(), 1);
  EXPECT_EQ(context.lineCount, 2u);
  EXPECT_EQ(context.emptyLinkCount, 1u);
  // In preformatted text angle brackets are often part of what is written, so "<vector>" is no bad
  // tag there.
  parse("<pre>#include <vector></pre>");
  EXPECT_EQ(context.badTags.count(), 0);
}

// Joins pieces that differ by their number until there are at least 300'000 characters. Unlike
// `repeated`, it gives addresses and attributes that are all different, so none can be found among
// those already known.
template <class Make>
std::string numbered(Make make) {
  std::string text;
  for (int i = 0; text.size() < 300'000; ++i) text += make(std::to_string(i));
  return text;
}

// Each took minutes if its cost grew with the square of its length.
TEST_F(HtmlText, TakesLinearTime) {
  using Number = const std::string&;
  const auto many = [](std::string_view piece) { return repeated(piece, 300'000); };
  const std::string bodies[] = {
      repeated("<span style=color:red>", 130'000) + repeated("<font color=red>", 100'000) +
          repeated("</span>", 100'000),
      "<table><tr><td>" + many("<font color=red></font>"),
      many("<b>" + repeated("<i><p>", 2000) + "</b>x"),
      repeated("<i>", 2000) + many("</zz>"),
      repeated("<bdo dir=rtl><bdo dir=ltr>", 3000) + many("a<i>b</i>"),
      many("a<i style=float:right>b</i>"),
      "<img alt='http://x' alt='http://x' " + many("b=c ") + " srcset='" + repeated("a,", 600) + "'>",
      many("<script type='application/ld+json'></script><div itemtype='http://schema.org/x' itemprop=y>"),
      "<base href='http://h/" + std::string(100'000, 'x') + "'>" + repeated("<a href=b>", 200'000),
      "<a href='http://AB.com/" + std::string(170'000, '.') + "'>" + repeated("CD.com/ ", 170'000),
      "<a href='" + std::string(170'000, '.') + "'>" +
          numbered([](Number i) { return "<img src=" + i + ">"; }),
      "<script>" + repeated(" type=''", 170'000) + std::string(170'000, ' '),
      many("AB.com?x!%IMG%!"),
      many("http://AB.com?x!%IMG%!"),
      numbered([](Number i) { return "http://AB.com/" + i + " "; }),
      numbered([](Number i) { return "<a href=" + i + ">a "; }),
      numbered([](Number i) { return "CD.com/<b>a" + i + ".com</b> "; }),
      numbered(
          [](Number i) { return "<a href=http://ABCD.com/" + i + "></a>http://A<b>BCD.com/" + i + "</b> "; }),
      numbered([](Number i) { return "<b a=" + i + ">"; }),
  };
  // Just the beginning of a body names the failing case, since the whole would flood the output.
  for (const std::string& body : bodies)
    EXPECT_LT(secondsFor([&] { parse(body); }), 2) << body.substr(0, 100);
}

TEST_F(HtmlText, TextsThatArentShown) {
  parse("<!-- a --><html><!--b--><title> t </title><body class=c><!--c--><!--[if mso]--><p id=i name=n>");
  // "a" comes before the HTML tag and "c" behind the BODY tag. "b" stands between the two, and
  // "[if mso]" is conditional, so both are left out.
  EXPECT_THAT(texts(context.comments), ElementsAre(" a ", "c"));
  EXPECT_EQ(context.title.view(), " t ");
  EXPECT_THAT(texts(context.classes), ElementsAre("c"));
  // The name comes before the id, although the tag has them the other way round.
  EXPECT_THAT(texts(context.names), ElementsAre("n", "i"));

  // Line ends in values become blanks, also behind the tags that are kept.
  parse(repeated("<i>", 3000) + "<img alt='a\nb'>");
  EXPECT_THAT(texts(context.titles), ElementsAre("a b"));

  parse(
      "<meta name=DESCRIPTION content=x><meta name=descriptions content=y>"
      "<meta http-equiv=refresh name=title content='5; URL=http://AB.com/ now'>");
  // Names of META tags are compared without regard to case but in full, so "descriptions" doesn't
  // replace the value.
  EXPECT_EQ(context.metaValues[hmDescription].view(), "x");
  // A META with `http-equiv` gives no title, even if it also has a name. Its address ends at the
  // blank, without "now".
  EXPECT_EQ(context.metaValues[hmTitle].view(), "");
  EXPECT_THAT(links(), ElementsAre("http://AB.com/|HttpRefresh"));
}

// Two documents of a body may keep to different rules, and have style sheets of their own.
TEST_F(HtmlText, ReadsEqualStylesByTheDocumentTheyStandIn) {
  const std::string first =
      "<!DOCTYPE html><style>b:after{content:attr(name)}</style><b style=color:ffffff name=ef>ab</b>";
  std::string body = first + "<b style=color:ffffff name=gh>cd</b>";
  // Both documents are views into one body, cut where the first ends, and the parser rewrites that
  // body in place. The second has no DOCTYPE and so is an old page.
  const TBLOCK all = toBlock(body), today = all.first(static_cast<uint32_t>(first.size()));
  ParseHtml(writable(body), {{HtmlDocument{today}, HtmlDocument{all.from(today.len)}}}, context, &dictionary);
  EXPECT_EQ(context.text.view(), "ab");
  EXPECT_THAT(texts(context.invisibleTexts), ElementsAre("cd"));
  // The text that the sheet adds behind a B is taken from its name, "ef". "gh" is missing because
  // the sheet ends with its document.
  EXPECT_EQ(context.unsureText, "\nefab");
}

}  // namespace
