#!/usr/bin/env bash
# Fails when the library given exports a symbol whose declaration isn't marked OSTREL_EXPORT or
# OSTREL_CONSTANT, when it lacks a constant, or when the headers for hosts don't serve them.
set -euo pipefail
failed=0

exported=$(nm -DC --defined-only "$1" | cut -d' ' -f3-)

# The names of the marked constants; those of regular expressions stand in a list of their own.
constants=$(grep -rhoP --include='*.h' --exclude-dir='build*' '^ *(static )?OSTREL_CONSTANT [^=]*?\K\w+(?=(\[\])? =)' .
  grep -rhoP --include='*.inc' --exclude-dir='build*' '^HARD_CODED_REGEX\(\K\w+' .)
for name in $(comm -23 <(sort -u <<<"$constants") <(sed 's/.*:://' <<<"$exported" | sort -u)); do
  echo "not exported: $name"
  failed=1
done

# Every word of the marked declarations: the line of the mark and, where it is long, the next one.
marked=$(grep -rhwA1 --include='*.h' --include='*.cpp' --exclude-dir='build*' OSTREL_EXPORT . |
  grep -oE '\w+' | cat - <(echo "$constants") | sort -u)
# Of "Class::function(type)" or "typeinfo for Class" any name may bear the mark.
awk 'NR == FNR { marked[$0]; next }
  {
    names = $0
    sub(/^.* for /, "", names)
    sub(/\(.*/, "", names)
    for (i = split(names, name, /[^A-Za-z0-9_]+/); i > 0; --i) if (name[i] in marked) next
    print "exported without OSTREL_EXPORT: " $0
    failed = 1
  }
  END { exit failed }' <(echo "$marked") <(echo "$exported") || failed=1

# Programs keep the variables that they set in memory of their own.
for name in $(grep -oP '^ +\K\w+(?=;)' cmake/hostvariables.list); do
  if ! readelf -rW "$1" | grep "_GLOB_DAT .* $name" >/dev/null; then
    echo "not read where hosts set it: $name"
    failed=1
  fi
done

for header in include/*.h; do
  cc -x c -std=c99 -Wall -Werror -fsyntax-only "$header" || failed=1
done

# Installed headers serve hosts that have no other.
prefix=$(mktemp -d)
trap 'rm -rf "$prefix"' EXIT
cmake -DCMAKE_INSTALL_PREFIX="$prefix" -P cmake/headers.cmake
cp include/*.h "$prefix/include"
(cd "$prefix/include" && printf '#include <%s>\n' ostrel/*/*.h) |
  c++ -x c++ -std=c++20 -I "$prefix/include" -fsyntax-only - || failed=1
exit $failed
