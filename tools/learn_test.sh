#!/usr/bin/env bash
# ostrel-learn finds points that tell two mailbox files apart, and moves those that stand there only a little.
#   learn_test.sh BUILD_DIRECTORY [EMULATOR]
set -euo pipefail
build=$1 emulator=("${@:2}")
directory=$(mktemp -d)
trap 'rm -rf "$directory"' EXIT
cd "$directory"

cat >loans.kw <<'END'
[&BlackWordGroups]
<200>Loans
[^Loans-GroupRegex]
Any: Version=.
<90>Start: Version=.
[Loans-Words]
cheap
minutes
(~) pills
<7>own
END
cat >learned.kw <<'END'
[points ^Loans-GroupRegex]
<-20>Any
[points Loans-Words]
<10>cheap
<10>minutes
<10>(~)pills
END
"${emulator[@]}" "$build/ostrel-keywords" -a -w -o loans.dat loans.kw learned.kw
box() { for ((i = 0; i < $1; ++i)); do printf 'From a Mon\nFrom: a@a.example\nSubject: %s\n\n%s\n\n' "$i" "$2"; done; }

# The points of both words, learned from so many spams and honest messages.
learn() {
  box "$1" 'Cheap loans.' >spam
  box "$2" 'The minutes of Monday.' >honest
  "${emulator[@]}" "$build/ostrel-learn" "${@:3}" -k loans.dat -o new.kw loans.kw learned.kw spam=spam honest=honest >table
  grep -q "^spam .* $1 |" table
  sed -n 's/^<\(.*\)>\(cheap\|minutes\)$/\1/p' new.kw
}
read -rd '' cheap minutes < <(learn 200 200 -f) || true
((cheap > 15 && minutes < 3))
# How much of all mail is spam isn't learned from what is at hand.
for spams in 10 300; do
  read -rd '' cheap minutes < <(learn $spams 10) || true
  ((cheap > 10 && cheap < 15 && minutes > 5 && minutes < 10))
  grep -qx '<-20>Any' new.kw
done

# What was learned says so, takes the place of what was learned before, and leaves alone what people wrote.
head -n 1 new.kw | grep -q 'Written by "ostrel-learn"'
grep -qE 'own|Start' new.kw && exit 1
"${emulator[@]}" "$build/ostrel-keywords" -a -w -o new.dat loans.kw new.kw

# Copies of a text are neighbours, so none is judged by points that the others taught.
box 200 'Cheap loans for all who want to build a house.' >spam
box 200 'The minutes of Monday.' >honest
"${emulator[@]}" "$build/ostrel-learn" -f -x -k loans.dat loans.kw spam=spam honest=honest >table
marked() { sed -n "s/^spam *$1 .*|.*| *\([0-9]*\)\..*/\1/p" table; } # with the bar 20 points lower
(($(marked learned) == 100 && $(marked unseen) == 0))

# Points need mail of both kinds, and options that are wrong are told.
for wrong in "-o new.kw loans.kw spam=spam" "-o new.kw loans.kw spam=spam:0 honest=honest" \
  "-m x loans.kw spam=spam honest=honest"; do
  "${emulator[@]}" "$build/ostrel-learn" -k loans.dat $wrong 2>fault && exit 1
  [ -s fault ]
done

# Folders in one another, as mail servers have them: a mail counts for the innermost. The same one twice is a
# mistake.
mkdir -p maildir/cur maildir/.Junk/cur
box 1 'The minutes of Monday.' | tee maildir/cur/1 >maildir/cur/2
box 1 'Cheap loans.' | tee maildir/.Junk/cur/{1,2} >maildir/.Junk/cur/3
ln -s maildir/.Junk junk
for folders in "spam=junk honest=maildir" "honest=maildir/ spam=maildir/.Junk"; do
  "${emulator[@]}" "$build/ostrel-learn" -k loans.dat loans.kw $folders >table 2>told
  grep -Eq '^maildir/?: 3 of 5 files count for .*unk alone$' told
  grep -Eq '^maildir/? .* 2 \|' table
  grep -Eq '^(maildir/.J|j)unk .* 3 \|' table
done
for folders in "spam=junk honest=maildir/.Junk/" "spam=spam spam=./spam honest=honest"; do
  "${emulator[@]}" "$build/ostrel-learn" -k loans.dat loans.kw $folders 2>fault && exit 1
  grep -q 'same mail' fault
done

# What would be lost stays: the program's own inputs, and other mail.
box 2 Hello. >mine
cp mine other
cp loans.dat image
for file in mine other loans.kw learned.kw loans.dat image; do
  for option in -o -n; do
    "${emulator[@]}" "$build/ostrel-learn" -k loans.dat $option $file loans.kw learned.kw spam=spam honest=mine 2>/dev/null && exit 1
  done
done
cmp mine other
cmp image loans.dat
grep -q cheap loans.kw
grep -q cheap learned.kw
