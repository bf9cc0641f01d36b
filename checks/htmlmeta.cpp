// What the meta elements of an HTML text tell of the program that wrote it.
#include "checks/checks.h"

void checkHtmlMeta(const TQXMSG& message, Evidence& evidence, const SectionName& section, bool silent) {
  for (const TQKLINE& line : message.dico->lines(message.dico->sectionByName(section))) {
    const TBLOCK text = message.dico->lineText(line);
    TBLOCK pattern = text;
    const TBLOCK name = TBLOCK::BlockBeforeChar(pattern, '=');
    const TBLOCK* value = message.htmlContext.metaValue(name);
    if (pattern.empty() || !value || !matchStarPattern(*value, pattern)) continue;
    STR label(name);
    label += ':';
    label.add(pattern);
    evidence.add(line.score, silent ? "" : label);
  }
}
