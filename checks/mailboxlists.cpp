/*
 * Decides whether a mailbox accepts all senders of a message without further checks. The mailbox's
 * name is split into domain and user, which lead to two files, one of domains and one of
 * addresses. The files are read again at each question, so a change counts from the next message
 * on.
 */
#include "checks/mailboxlists.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <set>

#include "checks/checks.h"
#include "core/charset.h"
#include "core/compare.h"
#include "core/domainname.h"

const char* mailboxFolder = "/etc/fenmor/Mail";

namespace {

// Whoever sends to a mailbox chooses its name: it must stay one step of the path.
bool isFolderName(TBLOCK name) {
  return !name.empty() && !name.equals(toBlock(".")) && !name.equals(toBlock("..")) &&
         std::ranges::all_of(name, [](uint8_t c) { return c >= ' ' && c != '/'; });
}

bool isListed(TBLOCK sender, const STR& domain, const STR& local, const char* file) {
  if (sender.empty()) return false;
  STRVECT list;
  readClientListFile(list, domain.c_str(), local.c_str(), file);
  return std::ranges::any_of(list, [=](const STR& entry) { return syntax::equal(entry.block(), sender); });
}

}  // namespace

void readClientListFile(STRVECT& list, const char* domain, const char* local, const char* file) {
  // Comes before the file is opened, so a missing file leaves an empty list and not the old one.
  list.empty();
  const std::string path = std::string(mailboxFolder) + '/' + domain + '/' + local + '/' + file;
  const std::unique_ptr<FILE, int (*)(FILE*)> in(std::fopen(path.c_str(), "re"), std::fclose);
  if (!in) return;
  std::set<std::string> entries;
  char line[4095];
  // Reads 4094 characters at most; the rest of a longer line becomes an entry of its own.
  while (std::fgets(line, sizeof line, in.get())) {
    STR entry(withoutByteOrderMark(toBlock(line)).trimmed());
    entry.toLower();
    // The set sorts the entries and drops doubles.
    if (!entry.empty()) entries.insert(std::move(entry));
  }
  for (const std::string& entry : entries) list.append(STR(entry));
}

bool checkMailboxLists(const TQXMSG& message, const char* mailbox) {
  TBLOCK domain = toBlock(mailbox ? mailbox : "");
  if (!domain.empty() && domain.front() == '<') domain.advance(1);
  if (!domain.empty() && domain.back() == '>') --domain.len;
  if (domain.find('@') < 0) return false;
  // Takes the user off, so domain holds what follows the @ from here on.
  const TBLOCK local = TBLOCK::BlockBeforeChar(domain, '@');
  if (!isFolderName(local) || !isFolderName(domain)) return false;

  const STR domainName(domain), localName(local);
  const auto isWhite = [&](const TMAILBOX& sender) {
    return isListed(DomainOf(sender.address), domainName, localName, "whitedomains") ||
           isListed(sender.address, domainName, localName, "whiteaddresses");
  };
  // One unlisted sender is enough to refuse, or a listed address could be put beside a foreign
  // one.
  return isWhite(message.mailboxes.fromMailbox) &&
         std::ranges::all_of(message.mailboxes.otherSenders, isWhite);
}
