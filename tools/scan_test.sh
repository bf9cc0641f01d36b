#!/usr/bin/env bash
# What people see of ostrel-scan: verdicts, complaints and exit codes.
#   scan_test.sh BUILD_DIRECTORY [EMULATOR]
set -uo pipefail
build=$1 emulator=("${@:2}") failed=0
readme=$(realpath "$(dirname "${BASH_SOURCE[0]}")/../README.md")
directory=$(mktemp -d)
trap 'rm -rf "$directory"' EXIT
cd "$directory" || exit

# Runs ostrel-scan with the arguments behind the exit code and the pattern that all it prints has to fit.
expect() {
  local code=$1 pattern=$2 output result
  output=$("${emulator[@]}" "$build/ostrel-scan" "${@:3}" 2>&1 </dev/null)
  result=$?
  # shellcheck disable=SC2053
  [[ $result == "$code" && $output == $pattern ]] && return
  printf 'ostrel-scan %s\n  ends with %s and prints: %s\n  not with %s: %s\n' \
    "${*:3}" "$result" "$output" "$code" "$pattern"
  failed=1
}

# The first message of the README.
eval "$(sed -n '/^    cat >mail.eml/,/^    END/s/^    //p' "$readme")"
expect 0 "$(sed -n 's/^    \(mail.eml: spam .*\)/\1/p' "$readme" | sed 's/[*]/\\*/')" mail.eml

mkdir host
printf '[#param]\nversion=1\n[^=SpamRegexBeforeWhite]\n<300>hello: (Subject=hello)\n[^InternalParamsFields]\nS: Subject=.\n' >whole.kw
printf '[patch ^=SpamRegexBeforeWhite]\n-<300>hello: (Subject=hello)\n++<400>friend: (Subject=friend)\n' >patch.kw
for name in whole patch; do "${emulator[@]}" "$build/ostrel-keywords" -o host/$name.dat $name.kw || failed=1; done
"${emulator[@]}" "$build/ostrel-keywords" -o patch.kw whole.kw 2>/dev/null && failed=1
grep -q friend patch.kw || failed=1 # no image has taken the place of the source
# No part takes the place of a whole dictionary, also behind a link; other images are replaced.
ln -s host/whole.dat linked.dat
cp host/whole.dat before.dat
printf '[^=SpamRegexBeforeWhite]\n<300>hello: (Subject=hello)\n' >part.kw
for source in patch part; do
  "${emulator[@]}" "$build/ostrel-keywords" -o linked.dat $source.kw 2>fault && failed=1
  grep -q 'whole dictionary' fault || failed=1
  cmp linked.dat before.dat || failed=1
done
for source in part patch part whole whole; do
  "${emulator[@]}" "$build/ostrel-keywords" -o own.dat $source.kw 2>/dev/null || failed=1
done
cmp own.dat host/whole.dat || failed=1
"${emulator[@]}" "$build/ostrel-keywords" -o linked.dat whole.kw 2>/dev/null || failed=1
[ -L linked.dat ] || failed=1
ln -s /proc/self/fd/1 out
"${emulator[@]}" "$build/ostrel-keywords" -o out whole.kw 2>/dev/null | cmp - host/whole.dat || failed=1
printf 'Subject: hello friend\n\nBuy!\n' >mail
: >empty

expect 0 '-: clean 0'
expect 1 $'empty: clean 0\nmissing: No such file or directory\nhost: Is a directory' empty missing host
expect 0 $'mail: spam 300 ^hello (300)\n  S=hello friend' -v -k host/whole.dat mail
printf 'Subject: =?utf-8?q?hello_caf=C3=A9_=E2=82=AC?=\n\n' >accents
expect 0 $'accents: spam 300 ^hello (300)\n  S=hello caf\xc3\xa9 \xe2\x82\xac' -v -k host/whole.dat accents
expect 1 'host/patch.dat: has patches*' -k host/patch.dat mail
expect 1 'whole.kw: no dictionary*' -k whole.kw mail

expect 1 'host: has no qxpatch.list*' -d host empty
expect 1 'nowhere: No such file or directory*' -d nowhere empty
printf '\xEF\xBB\xBF[blacksubject]\r\nhello*\r\n' >host/current.conf
expect 0 'mail: spam 2010 ClientBlackSubject : hello\* (2010)' -d host mail
printf '[whitefrom]\nshop.com\n' >host/current.conf
expect 1 'host/current.conf:2: shop.com: *\*@shop.com*' -d host mail
rm host/current.conf
printf 'whole.dat\npatch.dat\n' >host/qxpatch.list
expect 0 'mail: spam 400 ^friend (400)' -d host mail
printf '[^=SpamRegex]\n<20>odd: (Subject$=Nowhere)\n' >odd.kw
"${emulator[@]}" "$build/ostrel-keywords" -o host/patch.dat odd.kw 2>&1 | grep -q Nowhere || failed=1
expect 1 $'odd - *Nowhere\nmail: spam 300 ^hello (300)' -d host mail

expect 0 'Ostrel 01; *Pharmacy (250)' --cause $'nlnpqnnosmnirijqrjkk\r\n\trijkolneomnojnmoqmoerijisjkeqjjj'
expect 1 '*no coded cause' --cause 'Ostrel 01'
expect 0 'usage: *' --help
expect 0 'Ostrel *, dictionary *' --version

# A mailbox file, and groups that lack some points.
printf '[&BlackWordGroups]\n<200>Loans\n[Loans-Group]\n<60>cheap loans\n[Loans-Words]\n<40>rate\n' >loans.kw
"${emulator[@]}" "$build/ostrel-keywords" -o loans.dat loans.kw || failed=1
printf 'From a Mon\nSubject: x\n\nCheap loans.\n\nFrom b Mon\nSubject: y\n\nCheap loans, low rate.\n' >box
expect 0 $'box:1: *\n  Loans has 60 of 100 points:\n  [[]Loans-Group] (BodyWords) 60 : cheap loans\nbox:2: spam *\\*Loans (200)' -v -k loans.dat box
expect 2 '*usage: *' -x
if "${emulator[@]}" "$build/ostrel-scan" mail >/dev/full 2>&1; then
  echo 'a full disk goes unnoticed'
  failed=1
fi
exit $failed
