#!/usr/bin/env bash
# exports.sh LIBRARY SOURCES COMPILER: the library shows exactly the functions that its headers declare, the headers are
# plain C, and every function is among those that are called with nonsense.
set -euo pipefail
library=$1 sources=$2 compiler=$3

headers=$(mktemp)
trap 'rm -f "$headers"' EXIT
find "$sources/include" -name '*.h' -printf '#include "%P"\n' | sort >"$headers"

"$compiler" -std=c11 -pedantic -Wall -Wextra -Werror -I "$sources/include" -fsyntax-only -x c "$headers"

declared=$("$compiler" -E -P -I "$sources/include" -x c "$headers" | tr '\n' ' ' |
  grep -oP 'visibility\("default"\)\)\)[^(]*?\K\w+(?=\()' | sort)
visible=$(nm -D --defined-only "$library" | awk '{ print $3 }' | sort)
tried=$(grep -rhoP --include='*nonsense*' '\w+' "$sources/tests" | sort -u)

status=0
complain() {
  [ -z "$2" ] || { echo "$1:" $2; status=1; }
}
complain "declared, but not in the library" "$(comm -23 <(echo "$declared") <(echo "$visible"))"
complain "visible, but not declared" "$(comm -13 <(echo "$declared") <(echo "$visible"))"
complain "never called with nonsense" "$(comm -23 <(echo "$declared") <(echo "$tried"))"
echo "$(wc -l <<<"$declared") functions"
exit $status
