// Marks of the mailer that made a body: its tags, their parameters, its charset.
#include <algorithm>

#include "core/scanlimits.h"
#include "message/tqxmsg.h"
#include "shapes/randomwords.h"

// Cuts what virus scanners add to HTML out of the text of tags: the first group of each pattern.
void TQXMSG::cutAntiVirusMarkup() {
  std::string& tagText = htmlContext.tagPattern.text;
  const TQKSECTION* const section = dico->sectionByName("AntiVirusAdnHtml");
  if (tagText.empty() || !section || section->kind != kwRegexes) return;
  REGEXDETAILS match;
  bool cut = true;
  for (uint32_t pass = 0; cut && pass < ScanLimits::markupPasses; ++pass) {
    cut = false;
    for (const TQKLINE& line : dico->lines(section)) {
      const REGEX* const pattern = dico.compiled(*section, line).pattern.get();
      int32_t start, end;
      if (!pattern || !pattern->matchWithDetails(toBlock(tagText), match) ||
          !match.getDetail(1, start, end) || start < 0 || end <= start)
        continue;
      tagText.erase(static_cast<size_t>(start), static_cast<size_t>(end - start));
      cut = true;
    }
  }
}

// Counts the characters of body and Subject by script, with what the charsets of the body's part found when
// it was decoded.
void TQXMSG::countCharZones() {
  const auto take = [this](TCharset& charset) {
    if (charset.name.empty()) return;
    charset.addZoneCounts(body.textCharset);
    body.textCharset = charset;
  };
  if (body.isHtml) {
    body.textCharset = msg.charset;
    take(msg.htmlPart->charset);
    take(htmlContext.charset);
  } else if (msg.textPart) {
    take(msg.textPart->charset);
  }
  body.highCharCount = std::max(HighCharCount(textContext.text), HighCharCount(htmlContext.text));
  body.textCharset.zoneUpdate(body.content);
  header.subjectCharset.zoneUpdate(header.hdrSubject);
}

void TQXMSG::joinTagParams() {
  if (htmlContext.tagParamValues.isEmpty()) return;
  body.adnTagParam.clear();
  for (const STR& value : htmlContext.tagParamValues) {
    if (!body.adnTagParam.empty()) body.adnTagParam += ',';
    const bool quote = value.find_first_of(" \t'\",") != STR::npos;
    if (quote) body.adnTagParam += '"';
    body.adnTagParam += value;
    if (quote) body.adnTagParam += '"';
  }
}
