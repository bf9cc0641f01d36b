// The profile words of a message: those of the host and those that rules give it.
#include "message/stages.h"

void addProfile(STR& profiles, const char* words) {
  if (!words || !*words) return;
  if (!profiles.empty()) profiles += ',';
  profiles += words;
}

void TQXMSG::setProfileInfo(int32_t threshold, const char* profile) {
  if (threshold > 99) scan.bailout = threshold;
  addProfile(host.profiles, profile);
}

void TQXMSG::buildProfils() {
  host.profil.empty();
  host.profiles = STR(host.profiles.block().trimmed());
  for (TBLOCK rest = host.profiles.block(); !rest.empty();) {
    const TBLOCK word = TBLOCK::BlockBeforeChar(rest, ',', true);
    if (!word.empty()) host.profil.append(word);
  }
  onDemand_ = {};  // facts have changed
  rules.settle();
  // One after the other: rules of the second may ask for what the first gave.
  for (const SectionName& name : {SectionName("AutoProfils"), SectionName("Profils")}) {
    const TQKSECTION* section = dico->sectionByName(name);
    if (!section || section->kind != kwRules) continue;
    rules.forget(section);
    for (const TQKLINE& line : dico->lines(section))
      if (TBLOCK word; rules.holds(*section, line, word)) host.profil.addUnique(word, false, true);
  }
}
