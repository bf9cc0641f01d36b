// REGEXPOOL: compiled patterns by their text, shared by the scans of a context, and the built-in patterns.
//
// The pool is filled while a context is built and only read afterwards: scans take it as const and compile
// privately what it lacks, so that no scan ever writes what another reads.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "core/tblock.h"
#include "regex/zb_regex.h"

class REGEXPOOL {
 public:
  REGEXPOOL();
  ~REGEXPOOL();

  // Compiles a pattern into the pool unless it is there. A pattern that doesn't compile isn't kept.
  void addCompiledRegex(TBLOCK pattern, zb_reg_errcode_t& err, bool noSubmatch = false);
  void addAllHardCodedRegexes();
  // The compiled pattern, or null. With noSubmatch one compiled with groups serves as well.
  const zb_regex* find(TBLOCK pattern, bool noSubmatch = false) const;
  uint32_t count() const;
  uint32_t space() const;  // bytes, for reports

  // The built-in patterns; pass them by these names.
  static const char* const _BLOCKRECEIVED_PARSE;
  static const char* const _RECEIVEDWARE_EXPRDATE;
  static const char* const _RECEIVEDWARE_EXPRADDR;
  static const char* const _RECEIVEDWARE_EXCHANGE;
  static const char* const _RECEIVEDWARE_LOTUS;
  static const char* const _RECEIVEDWARE_NETSCAPE;
  static const char* const _RECEIVEDWARE_SENDMAIL;
  static const char* const _RECEIVEDWARE_SUN_JAVA;
  static const char* const _MobRegex;
  static const char* const _SENDMAIL_VERSION;
  static const char* const _SENDMAIL_ID_10_PLUS;
  static const char* const _SENDMAIL_8_9_OK;
  static const char* const _SENDMAIL_10_13_OK;
  static const char* const _SENDMAIL_13_OK;
  static const char* const _ID_EXIM;
  static const char* const _X_ORIGINAL_ARRIVAL_TIME;
  static const char* const _HOTMAIL_TYPE_1;
  static const char* const _HOTMAIL_TYPE_2;
  static const char* const _NMS_VERSION;
  static const char* const _NMS_3XX;
  static const char* const _NMS_4XX;
  static const char* const _HOTMAIL_WITH_HTTP;
  static const char* const _MimeOleIdRegex;
  static const char* const _MimeOleIdRegexNotHexa;
  static const char* const _MIRTA_PREFIX;
  static const char* const _MIRTA1;
  static const char* const _VONTY5;
  static const char* const _SUBST_MONEY_2;
  static const char* const _SENDMAIL_ID_EXIM;
  static const char* const _PDF_STUFF;
  static const char* const _SENDMAIL_ID_LEG1;
  static const char* const _SENDMAIL_BY_LEG2;
  static const char* const _CHECKFROM_MACHINE;
  static const char* const _SMI2_MESSAGE_ID;
  static const char* const _SMI3_MESSAGE_ID;
  static const char* const _SMI3_AUX_MESSAGE_ID;
  static const char* const _APPLE_MAIL_MSG_ID;
  static const char* const _4VUV_EZA_RA;
  static const char* const _GMAIL_ID;
  static const char* const _GMAIL_ID_ESMTP;

 private:
  struct Table;
  std::unique_ptr<Table> table_;
};
