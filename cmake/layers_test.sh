#!/usr/bin/env bash
# Fails when a folder includes one that stands below it in the README's list, or the list lacks a folder.
set -euo pipefail
failed=0
folders=$(grep -oP '^\| `\K\w+(?=/` \|)' README.md)
diff <(echo "$folders") <(grep -oP '^ostrel_folder\(\K\w+' CMakeLists.txt) || failed=1
below=
for folder in $(tac <<<"$folders"); do
  if [ "$below" ] && grep -rnE --include='*.h' --include='*.cpp' "^#include \"(${below#|})/" "$folder"; then failed=1; fi
  below+="|$folder"
done
exit $failed
