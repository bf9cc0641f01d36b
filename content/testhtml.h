// For tests: interprets small bodies.
#pragma once

#include <gmock/gmock.h>

#include <algorithm>
#include <string>

#include "content/htmlcontext.h"
#include "core/testing.h"
#include "dictionary/testdictionary.h"

class HtmlTest : public testing::Test {
 protected:
  // The visible text.
  std::string parse(std::string_view html, const char* charset = "") {
    TCharset named;
    named.setName(toBlock(charset));
    body_ = html;
    context.clear();
    const uint32_t length = QxHtmlParse(toBlock(body_), context, &dictionary, &named);
    EXPECT_EQ(length, context.text.len);
    return std::string(context.text.view());
  }
  // The text that perhaps is hidden, as the words in it.
  std::string unsure(std::string_view html) {
    parse(html);
    std::string words = context.unsureText;
    std::ranges::replace(words, '\n', ' ');
    return std::string(toBlock(words).trimmed().view());
  }
  // The other words of the visible text.
  std::string sure() const {
    std::string words(context.text.view());
    for (auto piece = context.unsurePieces.rbegin(); piece != context.unsurePieces.rend(); ++piece)
      words.erase(static_cast<size_t>(piece->ptr - context.text.ptr), piece->len);
    return std::string(toBlock(words).trimmed().view());
  }
  // The links as "URL|text|text", with a mark before nested ones.
  std::vector<std::string> links() const {
    std::vector<std::string> all;
    for (const TLINKITEM& link : context.links) {
      std::string line = (link.nested ? ">" : "") + std::string(link.url.url.view());
      for (const TBLOCK text : link.texts) line.append("|").append(text.view());
      all.push_back(line);
    }
    return all;
  }
  std::vector<std::string> images() const {
    std::vector<std::string> all;
    for (const TIMGITEM& image : context.images) all.emplace_back(image.image.url.view());
    return all;
  }

  TQXDICO dictionary{testDictionary("[$Tld]\ncom\n[UnsubWords]\nunsubscribe\n")};
  THTMLCONTEXT context;

 private:
  std::string body_;
};
