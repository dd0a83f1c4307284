#!/usr/bin/env bash
# exports.sh LIBRARY SOURCES COMPILER: the library shows exactly the functions that its header declares, the header is
# plain C, and every function is among those that are called with nonsense.
set -euo pipefail
library=$1 sources=$2 compiler=$3

"$compiler" -std=c11 -pedantic -Wall -Wextra -Werror -fsyntax-only -x c "$sources/include/rowframe.h"

declared=$("$compiler" -E -P -x c "$sources/include/rowframe.h" | tr '\n' ' ' |
  grep -oP 'visibility\("default"\)\)\)[^(]*?\K\w+(?=\()' | sort)
visible=$(nm -D --defined-only "$library" | awk '{ print $3 }' | sort)
tried=$(grep -oP '\w+' "$sources/tests/rf/host/nonsense_test.cpp" | sort -u)

status=0
complain() {
  [ -z "$2" ] || { echo "$1:" $2; status=1; }
}
complain "declared, but not in the library" "$(comm -23 <(echo "$declared") <(echo "$visible"))"
complain "visible, but not declared" "$(comm -13 <(echo "$declared") <(echo "$visible"))"
complain "never called with nonsense" "$(comm -23 <(echo "$declared") <(echo "$tried"))"
echo "$(wc -l <<<"$declared") functions"
exit $status
