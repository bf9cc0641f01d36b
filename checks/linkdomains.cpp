// The domains that links lead to.
#include "checks/checks.h"
#include "dictionary/domainwords.h"

void checkSpamDomains(const TQXMSG& message, Evidence& evidence) {
  // Nothing is scored without a list of links in use, not even the domains.
  if (!message.links.linksInUse) return;
  const HSTUFF& dico = message.dico.index();
  for (const STR& domain : message.links.domain) {
    const TQKLINE* line = dico.domainWords().find(domain.block());
    // Scores for each domain found, so several add up, unless the exempting rule holds.
    if (line && !message.rules.hold("No-DomainWords")) evidence.add(line->score, "DomainWords");
    line = dico.matchRegex("DomainsRegex", domain.block());
    // The first expression with points ends the whole check, including the hosts below. A line of
    // 0 points doesn't; the search goes on.
    if (line && line->score) {
      evidence.add(line->score, "SummerRegex");
      return;
    }
  }

  const TQKSECTION* const hosts = dico.sectionByName("BlackHost");
  // Goes from the last link to the first and stops at the first host found, so at most one scores.
  // Without the section the count is 0 and the loop doesn't start.
  for (uint32_t i = hosts ? message.links.linksInUse->count() : 0; i--;)
    if (const TQKLINE* line = dico.hashedFind(hosts, message.links.linksInUse->get(i)->url.host)) {
      evidence.add(line->score, "BlackHost");
      return;
    }
}

void checkTld(const TQXMSG& message, Evidence& evidence) {
  const HSTUFF& dico = message.dico.index();
  const TQKSECTION* const section = dico.sectionByName("TLD");
  const TQKLINE* const unknown = dico.hashedFind(section, toBlock("unknown"));
  int64_t sum = 0, count = 0;
  for (const TBLOCK tld : message.links.tld) {
    const TBLOCK last = tld.from(static_cast<uint32_t>(tld.view().rfind('.') + 1));  // all without a dot
    if (last.empty()) continue;
    const TQKLINE* line = dico.hashedFind(section, last);
    if (!line) line = unknown;
    if (line) sum += line->score;
    // Also counts a domain that has no line and no "unknown" to stand in, which draws the average
    // towards zero.
    ++count;
  }
  // Whole division drops the fraction: a sum of -1 over two links gives 0.
  const auto average = static_cast<int32_t>(count ? sum / count : 0);
  // Holds just for the next add and is reset after it, so later evidence isn't affected.
  evidence.subtotalSelect = average < 0;
  evidence.add(average, "Url TLD");
  evidence.subtotalSelect = false;
}
