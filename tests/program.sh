#!/usr/bin/env bash
# Uses the program, the C host and the library from Python as people would:  program.sh BIN_FOLDER SOURCE_FOLDER
set -uo pipefail
bin=$1 source=$2
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cd "$work" || exit 1
export QT_QPA_PLATFORM=offscreen
passed=0 failed=0

check() { # check NAME COMMAND...: the command succeeds
    local name=$1
    shift
    if "$@" >out.txt 2>err.txt; then passed=$((passed + 1)); else
        failed=$((failed + 1))
        echo "FAILED: $name"
        tail -n 5 out.txt err.txt
    fi
}
refuses() { # refuses TEXT COMMAND...: the command fails and says TEXT
    local text=$1
    shift
    if "$@" >out.txt 2>err.txt; then echo "accepted"; return 1; fi
    grep -q -- "$text" err.txt
}
prints() { # prints TEXT COMMAND...
    local text=$1
    shift
    # Not through a pipe: grep would close it at the first match, and the program fail in the middle of a line.
    "$@" >printed.txt 2>err.txt && grep -q -- "$text" printed.txt
}

python3 "$source/examples/make_sales.py" sales.db
rowframe=$bin/rowframe report=$source/examples/sales.srf

check "rows with tabs" prints $'^1009\tNorth\tAurora Trading' "$rowframe" "$report" --db sales.db
check "filter and sort" bash -c "[ \"\$($rowframe $report --db sales.db --filter 'amount > 8000' --sort 'amount d' | sed -n 2p | cut -f7)\" = 8268 ]"
check "describe after modify" prints '^Hello$' "$rowframe" "$report" --modify "title.text='Hello'" --describe title.text
check "pdf" "$rowframe" "$report" --db sales.db -o sales.pdf
check "pdf text" bash -c "pdftotext -layout sales.pdf - | grep -q 'All regions .*142,453.60'"
check "a picture a page" bash -c "$rowframe $report --db sales.db -o page.png && [ -s page-1.png ] && [ -s page-3.png ]"
check "definition survives" bash -c "$rowframe $report -o a.srf && $rowframe a.srf -o b.srf && cmp a.srf b.srf"
check "help" prints 'REPORT.srf' "$rowframe" --help

check "no report" refuses "cannot read" "$rowframe" missing.srf
check "broken report" refuses "Line 1" bash -c "echo 'release 25; tabel()' > broken.srf; $rowframe broken.srf"
check "no database" refuses "there is no database" "$rowframe" "$report" --db missing.db
check "the database's own words" refuses "no such table: nowhere" bash -c "sed 's/FROM sales/FROM nowhere/' $report > nowhere.srf; $rowframe nowhere.srf --db sales.db"
check "unknown option" refuses "unknown option --nonsense" "$rowframe" "$report" --nonsense
check "wrong filter" refuses "no condition" "$rowframe" "$report" --db sales.db --filter "amount >"
check "no display" refuses "there is no display" "$rowframe" "$report" --db sales.db --show
check "half a set of pictures" bash -c "mkdir -p half/x-2.png; ! $rowframe $report --db sales.db -o half/x.png && [ ! -e half/x-1.png ]"
check "no folder" refuses "could not write" "$rowframe" "$report" --db sales.db -o /nowhere/x.pdf

if [ -x "$bin/example-host" ]; then
    check "a host in C" "$bin/example-host" "$report" sales.db host.pdf
    check "its PDF" bash -c "pdftotext host.pdf - | grep -q 'Sales by region'"
fi
# The sanitizers want to be loaded before Python is.
[ -n "${ROWFRAME_NO_PYTHON:-}" ] || check "a foreign host" python3 "$source/tests/foreign_host.py" "$bin/librowframe.so" "$report" sales.db

echo "$passed passed, $failed failed"
[ "$failed" -eq 0 ]
