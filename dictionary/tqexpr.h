// TQEXPR: one compiled rule: a criterion on the values of a message's fields, or a tree of them. Compiled
// once and then only read, by any number of threads. The rule's text must outlive it.
//
// A criterion is written [count< > =] variable[$] operator value; the variable is a field, two fields with a
// comma between, either inside function(...) and with [index], [from,to] or [from:to] (characters) behind it,
// or, before "$", a section. A rule is one criterion, or criteria in parentheses joined by | & +.
#pragma once

#include <memory>
#include <string>

#include "core/str.h"
#include "core/tblock.h"
#include "core/tblockvect.h"
#include "dictionary/hstuff.h"
#include "regex/regex.h"

class TQEXPR {
 public:
  enum Op : uint8_t { countMatching = 0, countOthers = 1, allMatch = 2, noneMatches = 3 };  // = <> == !=
  enum Function : uint8_t {
    fnNone,
    fnCvd,
    fnSort,
    fnBefat,
    fnAftat,
    fnClass,
    fnAlpha,
    fnAtsort,
    fnLen,
    fnRev,
    fnLower,
    fnSeq,
    fnUniq,
    fnHost,
    fnDomain
  };

  // Patterns are taken from the pool where it has them. With `share` all are compiled into that pool, equal
  // ones once. The pools must outlive the rule.
  TQEXPR(const HSTUFF* dictionary, const REGEXPOOL* patterns, REGEXPOOL* share = nullptr)
      : index(dictionary), pool(patterns), shared(share) {}
  ~TQEXPR();

  // Parses a rule, once per object. False with `failed` set, and in most cases `error`: a rule with a mistake
  // anywhere never holds.
  bool ParseRule(TBLOCK rule);
  bool parse(TBLOCK criterion);  // one criterion

  // 0 the value satisfies the criterion, 1 it doesn't, 2 the pattern came to no decision.
  int checkBlock(TBLOCK value, STR& scratch) const;
  // Over the values of the criterion's fields: 1 it holds, 0 it doesn't, -1 no decision. `values` is narrowed
  // by the selectors; `matched` receives the values that satisfied it, or the one that brought no decision.
  int checkBlockList(TBLOCKVECT& values, TBLOCKVECT& matched, STR& scratch) const;

  // Whether it asks for a match in any value as it is: then no other value can keep it from holding.
  bool isMetByMoreValues() const {
    return op == countMatching && countMax == -1u && function == fnNone && !indexFrom && indexTo == -1 &&
           !rangeFrom && rangeTo == -1;
  }

  // The value transformed: a view of it or of `out`.
  static TBLOCK ApplyFunc(TBLOCK value, Function function, STR& out, const HSTUFF* index);
  static Function _FuncNo(TBLOCK name);
  // Takes "name:" off the front of a line; empty, line unchanged, when it has none.
  static TBLOCK ParseRuleName(TBLOCK& line);

  const HSTUFF* index;
  const REGEXPOOL* pool;
  Op op = countMatching;
  Function function = fnNone;
  TBLOCK variable, variable2, value, text;
  int field = 0, field2 = 0;  // HSTUFF::getRegexField
  int32_t indexFrom = 0, indexTo = -1;
  int32_t rangeFrom = 0, rangeTo = -1;
  uint32_t countMin = 1, countMax = -1u;
  bool failed = false;
  std::string error;
  const TQKSECTION* section = nullptr;  // tested in place of a pattern
  std::vector<const TQKLINE*> rules;    // when it has rules: those whose names fit the value
  REGEX regex;
  std::unique_ptr<TQEXPR> left;   // a parenthesised group in place of a criterion
  std::unique_ptr<TQEXPR> right;  // what follows, joined by `join`
  char join = 0;                  // '|', '&' (same field: on the values matched before) or '+'

 private:
  bool fail(std::string message);
  bool fail(const char* message, TBLOCK piece);
  bool parseChain(TBLOCK rest, int levels);
  bool parseParentheses(TBLOCK& rest, int levels);
  bool parseCount(TBLOCK& rest);
  bool parseOperator(TBLOCK& rest);
  bool parseFunction();
  bool parseSelector();
  bool compilePattern();
  bool findSection();
  bool invertCount();
  std::unique_ptr<TQEXPR> another() const { return std::make_unique<TQEXPR>(index, pool, shared); }
  void select(TBLOCKVECT& values, TBLOCKVECT& spare) const;

  REGEXPOOL* shared;
};
