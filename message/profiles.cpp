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

void buildProfils(const TQXMSG& message, HostFacts& host) {
  host.profil.empty();
  host.profiles = STR(host.profiles.block().trimmed());
  for (TBLOCK rest = host.profiles.block(); !rest.empty();) {
    const TBLOCK word = TBLOCK::BlockBeforeChar(rest, ',', true);
    if (!word.empty()) host.profil.append(word);
  }
  // One after the other: rules of the second may ask for what the first gave.
  for (const SectionName& name : {SectionName("AutoProfils"), SectionName("Profils")}) {
    const TQKSECTION* section = message.dico->sectionByName(name);
    if (!section || section->kind != kwRules) continue;
    message.rules.forget(section);
    for (const TQKLINE& line : message.dico->lines(section))
      if (TBLOCK word; message.rules.holds(*section, line, word)) host.profil.addUnique(word, false, true);
  }
}
