// Facts that cost much and that few ask for: worked out then.
//
// They must not depend on texts that later stages rewrite, or keep the piece that they need. All are
// forgotten at the end of each part of the parse, since facts have changed.
#include <algorithm>
#include <array>

#include "core/lsh.h"
#include "core/md5.h"
#include "core/scanlimits.h"
#include "dictionary/regexfields.h"
#include "message/stages.h"
#include "shapes/antibayes.h"

namespace {

constexpr uint32_t kShortestBody = 128;  // that has a fingerprint of its own

// Cuts what virus scanners add to HTML out of the text of tags: the first group of each pattern.
void cutAntiVirusMarkup(TQXDICO& dico, STR& tagText) {
  const TQKSECTION* const section = dico->sectionByName("AntiVirusAdnHtml");
  if (tagText.empty() || !section || section->kind != kwRegexes) return;
  REGEXDETAILS match;
  bool cut = true;
  // Each line cuts at most one match in a pass, and a cut can bring together text that matches
  // again, so passes go on until one cuts nothing. With /P(/A/a), "/P/A/a/A/a/TX" becomes
  // "/P/A/a/TX" and then "/P/TX". The limit on passes bounds the work when patterns go on
  // matching.
  for (uint32_t pass = 0; cut && pass < ScanLimits::markupPasses; ++pass) {
    cut = false;
    for (const TQKLINE& line : dico->lines(section)) {
      const REGEX* const pattern = dico.compiled(*section, line).pattern.get();
      int32_t start, end;
      // A first group that is empty counts as no cut. Otherwise a pattern like (x*), which matches
      // everywhere, would set cut each time and use up all passes.
      if (!pattern || !pattern->matchWithDetails(toBlock(tagText), match) ||
          !match.getDetail(1, start, end) || start < 0 || end <= start)
        continue;
      tagText.erase(static_cast<size_t>(start), static_cast<size_t>(end - start));
      cut = true;
    }
  }
}

// Expects out to be empty at first, since a comma is written only once out has text. The values
// "font.face=a b" and "font.size=1" become "font.face=a b",font.size=1 with quotes around the
// first alone, because of its space.
void joinTagParams(const STRVECT& values, STR& out) {
  for (const STR& value : values) {
    if (!out.empty()) out += ',';
    const bool quote = value.find_first_of(" \t'\",") != STR::npos;
    if (quote) out += '"';
    out += value;
    if (quote) out += '"';
  }
}

}  // namespace

const STR& TQXMSG::sortHdr() const {
  return onDemand().sortHdr.get([this](STR& out) { sortHeaderShape(hdr(), out); });
}

const HtmlPatterns& TQXMSG::html() const {
  return onDemand().html.get([this](HtmlPatterns& out) {
    // The scanners' markup is cut before the patterns are kept, so adnHtml(), which reads
    // html().tags, gets the shortened text as well.
    htmlContext.writePatterns(out);
    cutAntiVirusMarkup(dico, out.tags);
  });
}

const STR& TQXMSG::adnHtml() const {
  return onDemand().adnHtml.get(
      [this](STR& out) { getAdnFromBlock(regexField("AdnHtml"), html().tags.block(), out); });
}

const STRVECT& TQXMSG::tagParams() const {
  return onDemand().tagParams.get([this](STRVECT& out) { htmlContext.listTagParams(out); });
}

const STR& TQXMSG::adnTagParam() const {
  return onDemand().adnTagParam.get([this](STR& out) { joinTagParams(tagParams(), out); });
}

const STR& TQXMSG::adnText() const {
  return onDemand().adnText.get(
      [this](STR& out) { getAdnFromBlock(regexField("AdnText"), body.opening, out); });
}

const STR& TQXMSG::adnLines() const {
  return onDemand().adnLines.get([this](STR& out) { writeLineLetters(*this, out); });
}

const STR& TQXMSG::alphaAlias() const {
  return onDemand().alphaAlias.get(
      [this](STR& out) { getAlphaFromBlock(regexField("AlphaAlias"), mailboxes.fromMailbox.name, out); });
}

const TBLOCKVECT& TQXMSG::hiddenTexts() const {
  return onDemand().hiddenTexts.get([this](TBLOCKVECT& out) { findHiddenTexts(*this, out); });
}

const TBLOCKVECT& TQXMSG::senderEchoes() const {
  return onDemand().senderEchoes.get([this](TBLOCKVECT& out) { findSenderEchoes(*this, out); });
}

const RareShapes& TQXMSG::rareShapes() const {
  return onDemand().rareShapes.get([this](RareShapes& out) {
    getTabAdn(*this, out.adnTab);
    getAdnFromBlock(regexField("AdnThid"), header.hdrThreadIndex, out.adnThid);
    // Without a relay the three Received shapes stay empty; the two shapes above don't need one.
    if (!relays.rcvd) return;
    getAdnFromBlock(regexField("AdnRcvdFrom"), relays.rcvd->fromPart, out.adnRcvdFrom);
    getAdnFromBlock(regexField("AdnRcvdBy"), relays.rcvd->byPart, out.adnRcvdBy);
    getAdnFromBlock(regexField("AdnRcvdWith"), relays.rcvd->withPart, out.adnRcvdWith);
  });
}

const STRVECT& TQXMSG::attachHashes() const {
  return onDemand().attachHashes.get([this](STRVECT& out) {
    // One hash for each file, in the order of the files. The content is decoded and hashed here
    // only if no digest is known yet.
    for (const AttachedFile& file : attachments.files)
      out.append(file.digest.empty() ? STR(MD5::hex(file.part->decodeContent())) : file.digest);
  });
}

const UrlFacts& TQXMSG::urls() const {
  return onDemand().urls.get([this](UrlFacts& out) { readUrls(*this, out); });
}

const UnsubscribeFacts& TQXMSG::unsubscribes() const {
  return onDemand().unsubscribes.get([this](UnsubscribeFacts& out) { readUnsubscribes(*this, out); });
}

const SampleFacts& TQXMSG::samples() const {
  return onDemand().samples.get([this](SampleFacts& out) { sampleUrls(*this, out); });
}

const STR& TQXMSG::fingerprint() const {
  return onDemand().fingerprint.get([this](STR& out) {
    // Before the body is parsed the result is empty, as it is when fingerprints are switched off
    // or there is no source.
    if (!scan.lshEnabled || !body.parsed || input.source.empty()) return;
    const TBLOCK text = input.source.from(msg.header.len).trimmed();
    // A body of fewer than 128 bytes after trimming is too short by itself, so the whole source,
    // header included, is taken instead.
    getLshFromBlock(text.len < kShortestBody ? input.source : text, out);
  });
}

const SearchedWords& TQXMSG::searched(const TBLOCKVECT& words) const {
  // Lists are told apart by their address, not by their words. Each of these four has a place of
  // its own, while any other list gets the place behind them, so the searched array needs one
  // element more than this one. That last place is built anew on each call, which ends the life of
  // what an earlier call returned for such a list. A reference to it mustn't be held across calls.
  const std::array kept = {&body.words, &body.unsureWords, &body.subjectWords, &body.aliasWords};
  const auto place = static_cast<size_t>(std::ranges::find(kept, &words) - kept.begin());
  std::unique_ptr<SearchedWords>& known = onDemand().searched[place];
  if (!known || place == kept.size()) known = std::make_unique<SearchedWords>(words);
  return *known;
}

bool TQXMSG::bodyAntiBayes() const {
  // Not kept but worked out on each call; the content is looked at only if the lines don't already
  // decide.
  return checkBodyAntiBayes2006(body.lines) || bodyAntiBayesState(body.content);
}

bool TQXMSG::subjectAntiBayes() const {
  return subjectAntiBayesState(header.hdrSubject);
}
