// Rules: the rules of the dictionary, asked about one message. What a rule found is returned, never left
// behind.
//
// A rule is evaluated once a message; its answer is remembered.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <vector>

#include "core/str.h"
#include "core/tblockvect.h"
#include "dictionary/tqexpr.h"
#include "message/rulefilter.h"

class Evidence;
struct TQXMSG;

class Rules {
 public:
  explicit Rules(const TQXMSG& message) : message_(message) {}

  // Whether a rule of a section holds: how every switch of the engine is read. What isn't there doesn't hold.
  bool hold(const SectionName& section) const { return static_cast<bool>(first(section)); }
  bool hold(const TQKSECTION* section) const { return static_cast<bool>(first(section)); }

  // The first rule of a section that holds.
  struct Match {
    const TQKLINE* line = nullptr;  // with its score
    TBLOCK name;
    explicit operator bool() const { return line != nullptr; }
  };
  Match first(const SectionName& section) const;
  Match first(const TQKSECTION* section) const;
  // The name of the first rule that holds and has no negative points, else of the last that holds; none when
  // none holds. Rules that open sections are followed.
  std::optional<STR> name(const SectionName& section) const;

  // The rule of a section with the most points, for or against a message, among those that hold.
  Match strongest(const TQKSECTION* section) const;
  // Whether one rule line holds. `name` views the dictionary. `values`, when given, receives the values that
  // it matched, unless the answer was remembered.
  bool holds(const TQKSECTION& section, const TQKLINE& line, TBLOCK& name,
             TBLOCKVECT* values = nullptr) const;
  // Lets the rules of a section be evaluated anew.
  void forget(const TQKSECTION* section) const;

  // How a section is evaluated, and what it came to.
  struct Run {
    int32_t points = 0;            // with those that it starts with
    int32_t limit = -1;            // of points, at which a match ends the run; -1 none
    bool eachAlone = false;        // `points` are those of the last match, not a sum
    STR* label = nullptr;          // the name of the last match replaces what follows its text
    Evidence* evidence = nullptr;  // each match scores under `label`
    TBLOCKVECT* names = nullptr;   // receives the names of the matches
  };
  // The number of rules that hold, with those of nested sections. Each gets `bonus` points more. With
  // `chosen` only these rules of the section are asked.
  int32_t run(const TQKSECTION* section, Run& run, int32_t bonus = 0,
              const std::vector<const TQKLINE*>* chosen = nullptr) const;

  // Bounds sections that name each other: use(section) unless it is in use already or too many are.
  template <class Use>
  int32_t within(const TQKSECTION* section, Use use) const {
    if (!mayOpen(section)) return 0;
    openSections_.push_back(section);
    const int32_t result = use();
    openSections_.pop_back();
    return result;
  }

  // While the facts of a message change every rule may hold; once they are settled most are told apart
  // quickly.
  void open();
  void settle();

 private:
  // Of one rule: what its last criterion matched, and which that was, if it asked about one field.
  struct Evaluation {
    TBLOCKVECT matched, values;
    const TQEXPR* last = nullptr;
    bool against = false;  // the rule speaks against a message
  };
  bool evaluate(const TQEXPR* rule, bool against, TBLOCKVECT* values) const;
  bool holds(const TQEXPR* rule, char op, Evaluation& evaluation) const;
  bool criterionHolds(const TQEXPR& criterion, char op, Evaluation& evaluation) const;
  bool mayOpen(const TQKSECTION* section) const;

  const TQXMSG& message_;
  mutable RuleFilter filter_;
  mutable std::vector<const TQKSECTION*> openSections_;  // those being evaluated, each within the one before
  mutable std::deque<Evaluation> evaluations_;           // buffers: those in use, then spare ones
  mutable size_t evaluationsInUse_ = 0;
  mutable STR scratch_;
};
