// The life cycle of the message object and what the host sets for a scan.
#include "core/spamcause.h"
#include "message/stages.h"

namespace {

constexpr char productHeader[] = "Ostrel ";
constexpr auto codedHeader = CRP2::coded(productHeader);

}  // namespace

const TBLOCK OstrelHeader = toBlock(productHeader);
const TBLOCK EncryptedOstrelHeader = toBlock({codedHeader.data(), codedHeader.size()});

TQXMSG::TQXMSG() = default;
TQXMSG::~TQXMSG() = default;

void TQXMSG::freeMemory() {
  TQXMSG old(std::move(*this));
  // These hold nothing of messages, and cost much to make.
  dico = std::move(old.dico);
  receivedWare_ = std::move(old.receivedWare_);
  fieldLetters_ = std::move(old.fieldLetters_);
}

void TQXMSG::Init(const REGEXPOOL* patterns, std::shared_ptr<const HSTUFF> index,
                  const QxConfig* configuration) {
  bytesTaken_ += input.given.len;
  if (bytesTaken_ >= kMostTaken) {
    freeMemory();
    bytesTaken_ = 0;
  }
  if (!receivedWare_ || pool != patterns) receivedWare_ = std::make_unique<RECEIVEDWARE>(patterns);
  if (pool != patterns) reading = nullptr;  // it would keep the old ones, which may be gone when it is used
  pool = patterns;
  config = configuration;
  contextIndex = patterns ? index.get() : nullptr;
  setDictionary(std::move(index));
  clear();
}

void TQXMSG::setDictionary(std::shared_ptr<const HSTUFF> index) {
  rules.open();
  if (index != dico.shared()) reading = nullptr;  // it would keep the old one
  dico.Init(std::move(index), pool);
  dicoVersion.clear();
  dico->getVersion(dicoVersion);
}

void TQXMSG::clear() {
  rules.open();
  dico.clearcounts();
  evidence = {};
  scan = {};
  input = {};
  static_cast<FactsOfHeader&>(*this) = FactsOfHeader();
  ids = IdFacts(pool);
  msg.clear();
  headerTexts = {};
  htmlContext.clear();
  textContext.clear();
  body = {};
  links = {};
  attachments = {};
  marks = {};
  onDemand_.reset();
}

void TQXMSG::settleFacts() {
  onDemand_.reset();
  rules.settle();
  buildProfils(*this, host);
}

void TQXMSG::setParams(const char* text) {
  host.params = text;
  host.paramsExtra.clear();
}

void TQXMSG::getQXVersion(STR& text) const {
  text = STR(OstrelHeader);
  dico->getVersion(text);
  text += " AS+AV+AP";
  if (dico.empty())
    text += " (No Dictionnary)";
  else if (dico.shared().get() != contextIndex)
    text += " (No SpeedupContext)";
  text += " Profile: ";
  text += host.profiles.empty() ? "<none>" : host.profiles.c_str();
  text += "; Bailout: " + (scan.fullCheck ? std::string("N/A") : std::to_string(scan.bailout));
}
