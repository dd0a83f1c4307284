#!/usr/bin/env bash
# Uses the program, the C host and the library from Python as people would:  program.sh BIN_FOLDER SOURCE_FOLDER
set -uo pipefail
bin=$1 source=$2
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cd "$work" || exit 1
export QT_QPA_PLATFORM=offscreen
umask 022 # some files are for other users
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
check "a list column is sorted by its words" bash -c "[ \"\$($rowframe $source/examples/orders.srf --db sales.db --sort 'customer d, id d' | cut -f1 | xargs)\" = 'id 512 510 504 511 508 509 505 501 503 506 502 507' ]"
check "filter and sort" bash -c "[ \"\$($rowframe $report --db sales.db --filter 'amount > 8000' --sort 'amount d' | sed -n 2p | cut -f7)\" = 8268.00 ]"
check "describe after modify" prints '^Hello$' "$rowframe" "$report" --modify "title.text='Hello'" --describe title.text
check "pdf" "$rowframe" "$report" --db sales.db -o sales.pdf
check "pdf text" bash -c "pdftotext -layout sales.pdf - | grep -q 'All regions .*142,453.60'"
check "a picture a page" bash -c "$rowframe $report --db sales.db -o page.png && [ -s page-1.png ] && [ -s page-3.png ]"
check "labels follow a change of their sheet" bash -c "$rowframe $source/examples/labels.srf --modify rowframe.label.columns=1 \
    -o labels.pdf && pdftotext -f 3 labels.pdf - | grep -c 'Mill Lane' | grep -qx 5"
check "newspaper columns" bash -c "$rowframe $source/examples/catalogue.srf -o catalogue.pdf &&
    pdftotext -layout catalogue.pdf - | grep -q '^ *Bindery  *[A-Z]'"
check "a crosstab has a heading for every key" bash -c "$rowframe $source/examples/crosstab.srf --db sales.db -o crosstab.pdf &&
    pdftotext -layout crosstab.pdf - | grep -q 'Q1 *Q2 *Q3 *Q4'"
sed "s/columns=\".*\"/columns=\"'Year ' + string(year(sold)), sold\"/" "$source/examples/crosstab.srf" >wide.srf
check "and on every sheet the outer ones of its columns" bash -c "$rowframe wide.srf --db sales.db -o wide.pdf && pages=\$(pdfinfo wide.pdf | sed -n 's/^Pages: *//p') &&
    [ \$pages -gt 2 ] && for ((page = 1; page <= pages; page++)); do pdftotext -f \$page -l \$page wide.pdf - | grep -q '^Year' || exit 1; done"
cp "$source/examples/crosstab.srf" .
echo 'release 25; rowframe(units=2 processing=5 print.orientation=1) detail(height=500 height.autosize=yes)
    table(column=(type=char(1) name=a dbname="a") unbound="yes")
    report(band=detail name=inner dataobject="crosstab" x="0" y="0" width="9500" height="400" height.autosize=yes)' >around.srf
check "a crosstab inside a report travels in its file" bash -c "$rowframe around.srf --db sales.db -o around.kvr &&
    $rowframe around.kvr -o around.pdf && pdftotext -layout around.pdf - | grep -q 'All regions .* 142,454'"
check "all columns of a crosstab are printed and saved, under their keys" bash -c "$rowframe --select 'select region, product, quantity + 0 as pieces from sales' \
    --style crosstab --db sales.db -o across.csv && $rowframe --select 'select region, product, quantity + 0 as pieces from sales' \
    --style crosstab --db sales.db | tr '\t' , | head -n 1 | cat - <(head -n 1 across.csv | tr -d '\r') |
    grep -cx 'region,Desk lamp,Monitor,Notebook,Office chair,Standing desk' | grep -qx 2"
check "all with the same decimals" prints '^North.[0-9]*\.[0-9][0-9].[0-9]*\.[0-9][0-9].' "$rowframe" "$source/examples/products.srf" --db sales.db
check "XML in UTF-8" bash -c "$rowframe $report --db sales.db -o rows.xml -o rows.fo && xmllint --noout rows.xml rows.fo && grep -q 'encoding=.UTF-8.' rows.xml rows.fo &&
    grep -q 'Birch &amp; Sons' rows.xml && $rowframe $report --import rows.xml | grep -q 'Birch & Sons'"
check "graphs are shapes and text" bash -c "$rowframe $source/examples/graphs.srf -o graphs.pdf && qpdf --check graphs.pdf &&
    pdftotext -f 3 graphs.pdf - | grep -qx 'Pie in 3-D' && [ \$(pdfimages -list graphs.pdf | wc -l) = 2 ]"
check "definition survives" bash -c "$rowframe $report -o a.srf && $rowframe a.srf -o b.srf && cmp a.srf b.srf"
check "with its own rows" bash -c "cp $source/examples/labels.srf own.srf && $rowframe own.srf >before.txt && $rowframe own.srf --modify rowframe.color=1 \
    --modify 'rowframe.message.title=\"Ask ~\"me~\"\"' -o own.srf && $rowframe own.srf | cmp - before.txt && $rowframe own.srf --describe rowframe.message.title | grep -q Ask"
python3 - <<'END'
import sqlite3
sqlite3.connect("listed.db").executescript("""create table t (id integer primary key, kind varchar(9)); insert into t values (1, 'S');
    create table cv_columns (cvc_tnam text, cvc_cnam text, cvc_edit text); insert into cv_columns values ('t', 'kind', 'kinds');
    create table cv_edit_styles (cve_name text, cve_flag bigint, cve_work text, cve_edit text);
    insert into cv_edit_styles values ('kinds', 2, 'values', 'Small' || char(9) || 'S/Large' || char(9) || 'L/');""")
END
for style in tabular form grid; do
    check "$style keeps the lists of a database" bash -c "$rowframe --select 'select * from t' --db listed.db --style $style -o listed.pdf \
        --describe kind.edit.style | grep -x ddlb && pdftotext listed.pdf - | grep -w Small"
done
check "a title for messages alone" bash -c "echo 'release 25; table(column=(type=long name=n dbname=\"n\"))' >bare.srf &&
    $rowframe bare.srf --modify 'rowframe.message.title=\"Ask me\"' -o asks.srf && $rowframe asks.srf --describe rowframe.message.title | grep -x 'Ask me'"
check "help" prints 'REPORT.srf' "$rowframe" --help
check "help fits on a screen" bash -c "$rowframe --help | awk 'length > 80 || NR > 24 { exit 1 }'"
check "the example of the help" bash -c "mkdir -p typed/out && cd typed && cp ../sales.db out && ln -s $source/examples . &&
    eval \"$bin/\$($rowframe --help | tail -n 1 | sed 's/^ *//')\" && [ -s big.pdf ]"
check "a text that ends like a failure" prints '^Hello!$' "$rowframe" "$report" --describe "evaluate(\"'Hello!'\", 1)"
check "a changed select is the one that runs" bash -c "[ \$($rowframe $report --db sales.db --modify \\
    \"rowframe.table.select='SELECT id, region, customer, product, sold, quantity, amount FROM sales WHERE id < 1004'\" |
    wc -l) = 4 ]"

printf '\xef\xbb\xbf%s' 'release 25; rowframe(units=1) detail(height=20)
    table(column=(type=char(20) name=city dbname="city") column=(type=number name=share dbname="share")
          column=(type=decimal(3) name=price dbname="price") column=(type=datetime name=seen dbname="seen"))
    data("東京", 0.30000000000000004, 1.5, 1999-12-31 23:59:58:000000, "a~tb", null, null, null,)' >stored.srf
check "stored rows keep every digit" prints $'^東京\t0.30000000000000004\t1.500\t1999-12-31 23:59:58$' "$rowframe" stored.srf
iconv -f UTF-8 -t UTF-16LE stored.srf >wide.srf
check "a definition in UTF-16" prints 東京 "$rowframe" wide.srf
check "nulls, and a tab in the data" prints $'^a b\t\t\t$' "$rowframe" stored.srf
check "a zero in the data" prints '^a b$' "$rowframe" --db sales.db --select "select 'a' || char(0) || 'b' as t"
check "a text file" bash -c "$rowframe stored.srf -o stored.TXT && head -n 1 stored.TXT | grep -q '^city.share'"
check "no headings, out and in" bash -c "$rowframe stored.srf --no-headings -o bare.csv && [ \$(wc -l <bare.csv) = 2 ] &&
    [ \$($rowframe stored.srf --no-headings --import bare.csv | grep -c 東京) = 2 ]"
check "every ending" bash -c "$rowframe $report --db sales.db $(printf ' -o all.%s' xlsx xlsb xls sql dbf dif slk wks wk1 emf wmf kvr)"
check "a report file brings its rows" prints Aurora "$rowframe" all.kvr
check "a report file that fails" refuses "could not write" "$rowframe" stored.srf -o /nowhere/x.kvr
python3 - <<'END'
head = b"\x03\x1a\x01\x01" + (1).to_bytes(4, "little") + (65).to_bytes(2, "little") + (6).to_bytes(2, "little") + bytes(20)
open("dos.dbf", "wb").write(head + b"CITY".ljust(11, b"\0") + b"C" + bytes(4) + b"\x05" + bytes(15) + b"\r Caf\x82 \x1a")
END
printf '[Row Frame]\nCodePage=850\n' >dos.ini
printf 'city\n\310\342\340\355\n' >ansi.csv
check "letters of the code page that the country's office programs use" prints Иван env LC_ALL=ru_RU.UTF-8 "$rowframe" stored.srf --import ansi.csv
check "dBASE letters that may be others" refuses 'row 1: the file does not name the code page of "Caf' "$rowframe" stored.srf --import dos.dbf
check "dBASE letters of a code page" prints Café env ROWFRAME_SETTINGS=dos.ini "$rowframe" stored.srf --import dos.dbf
check "dBASE has no line of headings" bash -c "[ \$($rowframe $report --import all.dbf | wc -l) = \$($rowframe $report --db sales.db | wc -l) ]"

cp sales.db new.db
echo 'release 25; detail(height=80) table(column=(type=long name=id dbname="sales.id" key=yes update=yes)
    column=(type=char(9) name=region dbname="sales.region" update=yes)
    retrieve="SELECT id, region FROM sales" update="sales") column(band=detail id=1 name=id x="0" y="0" width="200" height="70")' >regions.srf
python3 -c 'import sqlite3; sqlite3.connect("new.db").executescript("drop table sales; create table sales (id, region)")'
printf 'id,region\n1,North\nx,South\n' >bad.csv
printf 'id,region\n1,North\n2,South\n' >new.csv
check "a bad row is named" refuses 'bad.csv: line 3: "x" is not valid for id' "$rowframe" regions.srf --db new.db --import bad.csv --update
printf 'id,region\n1,Northernmost\n' >long.csv
check "so is a column that nothing shows" refuses '"Northernmost" is not valid for region' "$rowframe" regions.srf --import long.csv
check "imported rows are inserted" bash -c "$rowframe regions.srf --db new.db --import new.csv --update >/dev/null &&
    [ \"\$($rowframe regions.srf --db new.db | cut -f2 | xargs)\" = 'region North South' ]"
python3 -c 'import sqlite3; sqlite3.connect("new.db").execute("create table p (id integer primary key, name text)")'
printf 'id,name\n77,Ann\n' >keys.csv && echo '[{"id": 88, "name": "Bob"}, {"name": "Eve"}]' >keys.json
check "a file brings its keys" bash -c "$rowframe --select 'select * from p' --db new.db --import keys.csv --import keys.json --update &&
    [ \"\$($rowframe --select 'select * from p' --db new.db | xargs)\" = 'id name 77 Ann 88 Bob 89 Eve' ]"
check "what the database refuses is named as in the file" refuses 'keys.csv: line 2: ' "$rowframe" --select 'select * from p' --db new.db \
    --import keys.csv --update
check "JSON that others read" bash -c "$rowframe $report --db sales.db -o all.json && python3 -m json.tool all.json >/dev/null"
check "JSON comes back" bash -c "$rowframe $report --import all.json -o again.json && cmp all.json again.json"
echo '[{"Region": "Süd 😀", "id": 3, "more": [1]}]' >named.json
check "JSON by name" prints 'Süd 😀' "$rowframe" regions.srf --import named.json
check "JSON by position" refuses 'row 1: "Süd 😀" is not valid for id' "$rowframe" regions.srf --import named.json --no-headings
check "JSON of other names" refuses "no name fits a column. The file has: Region, id, more. The report has: city, share" "$rowframe" stored.srf --import named.json
printf '[{"region": "S\xfcd"}]' >latin.json && printf '[]\0[{"id": 1}]' >zero.json && echo '[[1]]' >arrays.json
check "JSON in another encoding" refuses "not a text in UTF-8" "$rowframe" regions.srf --import latin.json
check "JSON with a zero" refuses "not a text in UTF-8" "$rowframe" regions.srf --import zero.json
check "JSON without names" refuses "go by position" "$rowframe" regions.srf --import arrays.json
check "no rows as JSON" bash -c "$rowframe stored.srf --filter 1=2 -o none.json && grep -qxF '[]' none.json"
mkdir bare && cp -a "$bin"/librowframe.so* bare
check "no import without the parser" refuses cvjson.so env LD_LIBRARY_PATH="$PWD/bare" "$rowframe" regions.srf --import named.json
check "but exports" env LD_LIBRARY_PATH="$PWD/bare" "$rowframe" stored.srf -o bare.json
check "no workbook" refuses "Save the sheet as CSV" "$rowframe" stored.srf --import all.xlsx
check "nothing to import" refuses "cannot read" "$rowframe" stored.srf --import missing.csv
check "columns on a terminal" prints '^東京  0.30000000000000004  1.500  1999' script -qec "$rowframe stored.srf" /dev/null

mkdir service && cp "$source/tests/rf/service/server.py" service
/usr/bin/python3 -B service/server.py service >/dev/null 2>&1 &
server=$!
for _ in $(seq 600); do [ -s service/ports ] && break; sleep 0.1; done
wsdl="http://127.0.0.1:$(cut -d' ' -f1 service/ports)/soap11?wsdl"
echo "release 25; table(column=(type=long update=yes name=id dbname=\"id\") column=(type=char(9) update=yes name=name dbname=\"name\")
    webservice=(wsdl=\"$wsdl\" method=\"items\") insert.type=WS insert.webservice=(wsdl=\"$wsdl\" method=\"change\")
    insert.arguments=((\"id\", COLUMN=(\"id\", NEW, IN)), (\"name\", COLUMN=(\"name\", NEW, IN)), (\"before\", COLUMN=(\"name\", NEW, IN))))" >things.srf
printf 'name,id\nCup,1\nPot,2\nbad,3\nJug,4\n' >things.csv
check "an import that stops half way into a service says how far it came" refuses 'only the first 2 of 4 rows are saved.*No such name' \
    env no_proxy='*' "$rowframe" things.srf --import things.csv --update
kill $server

check "a number is an argument for texts, too" prints '^97$' "$rowframe" --db sales.db --arg 2026 --arg 2 \
    --select "select count(*) as n from sales where strftime('%Y', sold) = :year and quantity * 2 > :pieces - 2"
check "also for one that has a name" prints $'^2026\t97$' "$rowframe" --db sales.db --arg 2026 \
    --select "select substr(sold, 1, 4) as y, count(*) as n from sales group by 1 having y = :year"
sed 's/FROM sales ORDER BY region, customer, sold"/FROM sales WHERE id in (:ids)" arguments=(("ids", numberlist))/' "$report" >listed.srf
check "a list as argument" bash -c "[ \$($rowframe listed.srf --db sales.db --arg '1001, 1002' | wc -l) = 3 ]"
check "a list with something that is no number" refuses 'rgument 1' "$rowframe" listed.srf --db sales.db --arg '1001, x1002'

sed 's/FROM sales ORDER BY region, customer, sold"/FROM sales WHERE sold >= :since" arguments=(("since", date))/' "$report" >since.srf
check "an argument" bash -c "[ \"\$($rowframe since.srf --db=sales.db --arg=2026-11-01 | sed 1d | cut -f5 | cut -c1-7 | uniq)\" = 2026-11 ]"
check "an argument is missing" refuses "takes --arg <since>" "$rowframe" since.srf --db sales.db
check "an argument is no date" refuses "rgument 1" "$rowframe" since.srf --db sales.db --arg soon

check "no report" refuses "cannot read" "$rowframe" missing.srf
check "broken report" refuses "broken.srf:1:18: " bash -c "echo 'release 25; tabel()' > broken.srf; $rowframe broken.srf"
check "no database" refuses "there is no database" "$rowframe" "$report" --db missing.db
check "rows without a database" refuses "name one with --db" "$rowframe" "$report" -o empty.pdf
check "a database without a select" refuses "no use for --db" "$rowframe" stored.srf --db sales.db
check "an update without a database" refuses "name one with --db" "$rowframe" stored.srf --update
check "a password in sight" refuses "seen by everybody" "$rowframe" "$report" --db "DSN=x; pwd = {a;b}"
check "unknown property" refuses "no answer" "$rowframe" "$report" --describe "title.text title.nonsense"
check "unknown ending, before any work" bash -c "! $rowframe stored.srf -o early.pdf -o x.doc && [ ! -e early.pdf ]"
check "a full disk" refuses "could not write" bash -c "$rowframe stored.srf >/dev/full"
check "why a file was not written" refuses "full.csv: No space left on device" bash -c "ln -s /dev/full full.csv && $rowframe stored.srf -o full.csv"
check "a link to a file stays one, also before there is a file" bash -c "mkdir -p far && for e in json csv; do
    ln -s far/real.\$e link.\$e && $rowframe stored.srf -o link.\$e && $rowframe stored.srf -o link.\$e &&
    [ -L link.\$e ] && [ -s far/real.\$e ] || exit 1; done"
check "the database's own words" refuses "no such table: nowhere" bash -c "sed 's/FROM sales/FROM nowhere/' $report > nowhere.srf; $rowframe nowhere.srf --db sales.db"
check "unknown option" refuses "unknown option --nonsense" "$rowframe" "$report" --nonsense
check "wrong filter" refuses "no condition" "$rowframe" "$report" --db sales.db --filter "amount >"
check "no display" refuses "there is no display" "$rowframe" "$report" --db sales.db --show
check "half a set of pictures" bash -c "mkdir -p half/x-2.png; ! $rowframe $report --db sales.db -o half/x.png && [ ! -e half/x-1.png ]"
check "a photograph with a page's name stays" refuses "holiday-2.png is no page" bash -c "cp $source/examples/hills.png holiday-2.png && $rowframe $report --db sales.db -o holiday.png"
check "no folder" refuses "could not write" "$rowframe" "$report" --db sales.db -o /nowhere/x.pdf

says() { # says TEXT COMMAND...: once, in one line, whether the command succeeds or not
    local text=$1
    shift
    "$@" >printed.txt 2>said.txt
    cat said.txt
    [ "$(grep -c -- "$text" said.txt)" = 1 ]
}
quietly() { # quietly COMMAND...: it succeeds, and a nightly job would send no mail
    "$@" >printed.txt 2>said.txt
    local result=$?
    cat said.txt
    [ $result = 0 ] && [ ! -s printed.txt ] && [ ! -s said.txt ]
}
changed() { # changed SCRIPT OPTION...: the sample, changed by sed, as a PDF
    sed "$1" "$report" >changed.srf
    shift
    "$rowframe" changed.srf --db sales.db -o changed.pdf "$@"
}
sed 's/東京/\xfc/' stored.srf >latin.srf
check "a definition in another encoding" says 'latin.srf is not in UTF-8' "$rowframe" latin.srf
mkdir -p letters
echo '{\rtf1 Dear {\field{\*\fldinst MERGEFIELD nme}{\fldrslt }}}' >letters/dear.rtf
echo 'release 25; rowframe(units=1 processing=7 richtext.initialfile="dear.rtf")
    table(column=(type=char(9) name=name dbname="name")) data("Ann", "Bob")' >letters/dear.srf
check "a letter beside its definition, and its mistyped field" says 'field "nme"' "$rowframe" letters/dear.srf -o dear.pdf
echo '{\rtf1 {\field{\*\fldinst GREETINGLINE \\f "Dear"}{\fldrslt Dear Mr Miller}}}' >letters/greeting.rtf
sed 's/dear.rtf/greeting.rtf/' letters/dear.srf >letters/greeting.srf
check "a rule that is not carried out" says 'field GREETINGLINE, which is not carried out' "$rowframe" letters/greeting.srf -o dear.pdf
sed 's/dear.rtf/other.rtf/' letters/dear.srf >letters/other.srf
check "a letter without its text" refuses 'initial file "other.rtf" cannot be read' "$rowframe" letters/other.srf -o dear.pdf
check "the place of a mistake" says '^                   ^$' changed 's/^summary(height=450/summary(height="450"/'
check "and its file" says '^rowframe: changed.srf:5:16: incorrect syntax. "height" takes a whole number without quotes, not "450".$' changed 's/^summary(height=450/summary(height="450"/'
check "in a request too" says '^    title.x=1 nope.text=1$' changed '' --modify 'title.x=1 nope.text=1'
check "an expression that does not compile" says 'total: expression="totl.2" does not compile.*"totl"' changed 's/sum(amount for all)/totl*2/'
check "a colour that is none" says 'subtitle: color="#ff0000"' changed '/name=subtitle/,+1s/color="7303023"/color="#ff0000"/'
check "a group by nothing" says 'group 1: by="regoin" does not compile' changed 's/by=("region"/by=("regoin"/'
check "a band's colour" says 'color=.*does not compile.*"totl"' changed 's/^summary(/summary(color="0~tif(totl > 1, 1, 2)" /'
check "a cut number" says 'amount: It is too narrow for [0-9]' changed '' --modify 'amount.width=300'
check "a cut text" says 'subtitle: It is too small for ".*", which is cut' changed '' --modify 'subtitle.width=300'
check "a report without objects" says 'no object in any band' "$rowframe" "$source/examples/guide/1-rows.srf" --db sales.db -o rows.pdf
check "a band without height" says 'page_number: Its band has no height' changed '/^footer/d'
check "a missing picture" says 'logo.png is missing' changed '$a bitmap(band=detail filename="logo.png" x="0" y="0" width="99" height="99")'
check "an argument that is not declared" says 'names an argument that' changed 's/ FROM sales/ FROM sales WHERE id > :n/'
check "fewer columns" says 'fewer columns' changed 's/, amount FROM/ FROM/'
check "who looks on is told what was done" bash -c "script -qec \"'$rowframe' '$report' --db sales.db -o seen.csv\" /dev/null | grep 'Wrote seen.csv'"
check "more columns" says '"extra" is left out' changed 's/, amount FROM/, amount, 1 AS extra FROM/'
check "columns in another order" says '"product" goes into the column "customer"' changed 's/customer, product, sold, q/product, customer, sold, q/'
check "columns that do not fit" says '"region", does not fit.*"id"' changed 's/SELECT id, region/SELECT region, id/'
check "sheets across" says 'title: It reaches beyond the paper' changed '' --modify 'title.width=9000'
check "which are gone with what needed them" quietly changed '' --modify title.width=9000 --modify title.width=4500
check "a filter of the definition" says 'The filter "totl > 1".*"totl"' changed 's/ sort=/ filter="totl > 1" sort=/'
sed '/name=amount/d' "$source/examples/products.srf" | sed '/id=2/d' >narrow.srf
check "a crosstab whose table is too narrow" refuses 'wants 2 columns' "$rowframe" narrow.srf --db sales.db -o narrow.pdf
check "a filter sees the rows in their order" bash -c "[ \"\$($rowframe regions.srf --db new.db --sort 'id d' --filter 'getrow() = 1' | xargs)\" = 'id region 2 South' ]"
check "an unknown name in a filter" says 'Nothing is called "totl"' changed '' --filter 'totl > 1'
check "and in a sort" says 'Nothing is called "totl"' changed '' --sort 'region a, totl d'
check "a folder that is missing" says 'there is no folder /nowhere' changed '' -o /nowhere/x.pdf
check "a range without pages" says 'page range "7-9" has none of the 3 pages' changed '' --modify "rowframe.print.page.range='7-9'"
check "an address as database" says 'no address like postgresql://\.\.\.,' "$rowframe" "$report" --db postgresql://anna:secret@host/shop
check "a message under its own title" says '^rowframe: XML Web Rowframe Error: Resource.*css' "$rowframe" stored.srf --describe rowframe.data.xhtml
check "version" prints '^rowframe [0-9]' "$rowframe" --version

select="select region, customer, sold, amount from sales"
check "a report from a select" bash -c "$rowframe --db sales.db --select '$select' --group-by REGION --title '\"Q~1\"' -o made.pdf &&
    pdftotext -layout made.pdf - >made.txt && grep -q '142,453.60' made.txt && grep -q '\"Q~1\"' made.txt"
wide="select * from sales a join sales b on a.id = b.id + 1"
check "a wide one takes one sheet across" quietly "$rowframe" --db sales.db --select "$wide" --title Pairs -o wide.pdf -o wide.srf
check "and its definition gives the same pages" bash -c "$rowframe wide.srf --db sales.db -o again.pdf && cmp <(pdftoppm -r 60 wide.pdf) <(pdftoppm -r 60 again.pdf)"
check "also in groups" quietly "$rowframe" --db sales.db --select "$wide" --group-by 2 -o groups.pdf
check "totals of what can be added up, and whose" bash -c "$rowframe --db sales.db --select 'select region, id, amount, 0.19 as vat_rate from sales' \
    --group-by region -o totals.pdf && pdftotext -layout totals.pdf - | grep -qx ' *Total North  *55,375.60'"
check "a level for each group" bash -c "$rowframe --db sales.db --select 'select region, customer, amount from sales' \
    --group-by 'region, customer' -o levels.pdf && pdftotext -layout levels.pdf - | grep -c 'Total Aurora Trading  *15,922.60\|Total North  *55,375.60' | grep -qx 2"
check "an open tree" bash -c "$rowframe --db sales.db --select 'select region, customer, product, amount from sales' --style tree \
    --group-by 'region, customer' -o tree.pdf && pdftotext -layout tree.pdf - | grep -q 'Standing desk  *[1-9]'"
check "letters that can be read, in a page of 14 columns" bash -c "pdftotext -bbox wide.pdf - |
    awk -F'\"' '/<word/ { if (\$8 - \$4 < 7) exit 1 }'"
check "or of 16 with amounts" bash -c "! $rowframe --db sales.db -o amounts.pdf --select \"select customer, 'a remark' as remark$(printf ', amount * 7 as month_%s' {1..13}), id
    from sales\" 2>&1 | grep -q ."
check "as many decimals in each row, and few of an endless fraction" bash -c "$rowframe --db sales.db -o mean.pdf \
    --select 'select region, avg(amount) as mean, avg(quantity) / 100 as share, max(id) * 0.125 as fee from sales group by region' &&
    pdftotext -layout mean.pdf - | grep -Ec ' [0-9,]*\.[0-9]{2}  *0\.[0-9]{4}  *[0-9]*\.[0-9]{3}$' | grep -qx 3"
python3 -c 'import sqlite3
sqlite3.connect("members.db").executescript("create table members (name text, paid boolean); insert into members values (\"Ann\", 1), (\"Ben\", 0)")'
check "a declared boolean is an answer, without a total" bash -c "$rowframe --db members.db --select 'select paid, name from members' --group-by paid -o members.pdf -o members.csv &&
    pdftotext members.pdf - | grep -c '^Yes$\|^No$\|^Total' | grep -qx 2 && grep -q '^1,Ann' members.csv"
check "and takes the words that it shows" bash -c "printf 'name,paid\nCy,Yes\nDi,No\n' >answers.csv &&
    $rowframe --db members.db --select 'select name, paid from members' --import answers.csv | grep -c '^Cy.1$\|^Di.0$' | grep -qx 2"
python3 -c 'import sqlite3
sqlite3.connect("members.db").executescript("""create table "paid fees" (bill int, part int, member int references members, paid boolean, fee int,
    primary key (bill, part)); insert into "paid fees" values (1001, 1, 1002, 1, 5), (1001, 2, 1002, 0, 6)""")'
check "also in a table whose name has a blank, where keys have no total either" bash -c "$rowframe --db members.db --group-by bill -o fees.pdf \
    --select 'select * from \"paid fees\"' && pdftotext -layout fees.pdf - | tr -s ' ' | grep -c '^ 1 1002 Yes 5$\|^Total 1001 11$\|^Total 11$' | grep -qx 3"
check "also those of a spreadsheet, in its language" bash -c "printf 'name;paid\nEd;WAHR\nFay;no\n' >answers.csv &&
    $rowframe --db members.db --select 'select name, paid from members' --import answers.csv | grep -c '^Ed.1$\|^Fay.0$' | grep -qx 2"
python3 -c 'import sqlite3
sqlite3.connect("guesses.db").execute("create table p (name text, code text, price decimal(9,2))")'
printf 'name;code;price\na;4.00638E+12;1,250\nb;7;1\nc;8;2\nTotal;;1,253\n' >guesses.csv
for guess in '"4.00638E+12" in code is a long number that a spreadsheet has shortened' '"1,250" in price is 1250, as your region writes it, and not 1.250' \
    'The last row has the sum of price'; do
  check "is told: $guess" bash -c "LC_ALL=en_US.UTF-8 $rowframe --db guesses.db --select 'select * from p' --import guesses.csv 2>&1 | grep -qF '$guess'"
done
for answer in maybe 5; do
  printf 'name,paid\nGus,%s\n' $answer >answers.csv
  check "and says what it takes instead of $answer" refuses "line 2: \"$answer\" is not valid for paid: it takes Yes, No" "$rowframe" \
      --db members.db --select 'select name, paid from members' --import answers.csv
done
check "pictures and the like are counted, not spelled" bash -c "$rowframe --db members.db --select 'select name, zeroblob(5000) as photo from members' -o bytes.pdf &&
    pdftotext bytes.pdf - | grep -c '^5,000 bytes$' | grep -qx 2"
check "a name twice" quietly "$rowframe" --db sales.db --select "select amount, id as amount from sales" -o twice.pdf
check "a long text is not cut" bash -c "$rowframe --db sales.db --select \"select 1 as n, replace(hex(zeroblob(40)), '00', 'word ') || 'end' as note\" -o long.pdf &&
    pdftotext -raw long.pdf - | grep -c word | grep -qvx 1"
for style in tabular grid form label tree "style(type=grid) text(color=255)"; do
    check "style $style" quietly "$rowframe" --db sales.db --select "$select" --style "$style" --group-by 1 -o style.pdf
done
echo 'release 25; rowframe(units=1) header(height=30) detail(height=30) table(column=(type=char(9) name=name dbname="name")) data("Anna")
    text(band=header text="Salt&Pepper & R&&D, &Name" x="0" y="0" width="400" height="20")
    column(band=detail id=1 accelerator="n" x="0" y="0" width="100" height="20")' >and.srf
check "an & stays in texts on paper and in files" bash -c "$rowframe and.srf -o and.pdf -o and.html && pdftotext and.pdf && sed -i 's/&amp;/\\&/g' and.html &&
    grep -l 'Salt&Pepper & R&D, Name' and.txt and.html | grep -c and | grep -qx 2"
check "the totals of a tree leave its long headings whole" bash -c "$rowframe --db sales.db --style tree --group-by area -o tree.pdf \
    --select \"select region || ' and all the places around it' as area, quantity, amount from sales\" && pdftotext tree.pdf - | grep -q '^North and all the places around it$'"
check "nor does a total repeat them" bash -c "$rowframe --db sales.db --group-by area -o group.pdf \
    --select \"select region || ' and all the places around it, as far as people from there go shopping' as area, sold, amount from sales\" && pdftotext -layout group.pdf - |
    grep -c '^ *Total *[0-9]\|^ *Grand total *[0-9]' | grep -qx 4"
check "columns stand apart under whole names" bash -c "$rowframe --db sales.db --select 'select amount, sold as \"R&D\" from sales' --style tabular \
    --title 'Q&A' -o apart.pdf && pdftotext -layout apart.pdf - | tr -s ' ' | head -n 3 | tr '\\n' '|' | grep -q '^Q&A| *Amount R&D| *1,743.00 11/2/2026|'"
check "a crosstab from a select has its title and whole headings" bash -c "$rowframe --db sales.db \
    --select 'select region, product, quantity from sales' --style crosstab --title Pieces -o across.pdf &&
    pdftotext -layout across.pdf - | tr -s ' ' | head -n 3 | tr '\\n' '|' | grep -q '^Pieces|.*Office chair Standing desk Grand Total|'"
check "of two tables the shorter names" prints '^who.fee.paid_fees_paid.members_paid$' "$rowframe" --db members.db \
    --select 'select m.name as who, f.fee, f.paid, m.paid from "paid fees" f, members m' --describe rowframe.table.columns
check "also when the others only take part" prints '^who.fees$' "$rowframe" --db members.db --describe rowframe.table.columns \
    --select 'select m.name as who, sum(f.fee) as fees from "paid fees" f, members m group by m.name'
check "a name that begins with the table's" prints '^paid.members_name$' "$rowframe" --db members.db --describe rowframe.table.columns \
    --select 'select paid, name as members_name from members'
check "rows that cannot be saved are not edited first" refuses 'whole primary key' "$rowframe" --db members.db --update \
    --select 'select count(*) as n from members'
check "a select with arguments" prints '^Ben$' "$rowframe" --db members.db --select "select name from members where paid = :paid and name <> ':x'" --arg 0
check "or with a list" bash -c "[ \"\$($rowframe --db members.db --select 'select name from members where name in (:names) order by 1' \
    --arg \"Ann, 'Ben'\" | xargs)\" = 'name Ann Ben' ]"
check "decimals have a point where the region has a sign of its own" prints '^249.00$' env LC_ALL=fa_IR.UTF-8 "$rowframe" --db sales.db \
    --select 'select price from orders where id = 501'
check "files have the names of a select, and come back" bash -c "twice='select name, paid as name, name as \"Full name\" from members' &&
    $rowframe --db members.db --select \"\$twice\" -o twice.csv && head -1 twice.csv | grep -q '^name,name,Full name' &&
    $rowframe --db members.db --select \"\$twice\" --import twice.csv | grep -c '^Ann.1.Ann$' | grep -qx 2"
check "which its definition declares" prints '^paid.decimal$' "$rowframe" --db members.db --select 'select name from members where paid = :paid' \
    --arg 0 --describe rowframe.table.arguments
check "and which cannot be left out" refuses 'takes --arg <paid>' "$rowframe" --db members.db --select 'select name from members where paid = :paid'
check "on a sheet as wide as it needs" bash -c "! $rowframe --db sales.db --select \"select region, quantity > 5 as many, amount from sales\" \
    --style crosstab --title Sales -o narrow.pdf 2>&1 | grep -q ."
check "also under long names" bash -c "! $rowframe --db sales.db --style crosstab -o long.pdf --select \"select region, customer || ' and all the others of them' as friends, amount
    from sales\" 2>&1 | grep -q ."
check "with the average of measures" bash -c "$rowframe --db sales.db --select 'select region, quantity > 5 as many, id % 4 as price from sales' \
    --style crosstab -o prices.pdf && pdftotext -layout prices.pdf - | grep -q 'Grand Total  *1\.[0-9][0-9]  *1\.[0-9][0-9]  *1\.[0-9][0-9]$'"
check "with the names of its rows on every sheet" bash -c "$rowframe --db sales.db --select 'select region, sold, amount from sales' --style crosstab -o days.pdf &&
    pages=\$(pdfinfo days.pdf | sed -n 's/^Pages: *//p') && [ \$pages -gt 2 ] && pdftotext -raw days.pdf - | grep -c '^North' | grep -qx \$pages"
check "turned when it has too many keys, so that its totals are of everything" bash -c "$rowframe --db sales.db --style crosstab -o many.pdf \
    --select 'with recursive n(i) as (select 1 union all select i + 1 from n where i < 400) select i % 2 as side, i as day, count(*) as pieces from n group by 1, 2' &&
    pdftotext -layout many.pdf - | tr -s ' ' | grep -q '^Grand Total 200 200 400\$'"
check "and whole names of what makes its columns" bash -c "$rowframe --db sales.db --select 'select id % 2 as a, id % 3 as b,
    id % 2 as what_comes_across, 1 as n from sales' --style crosstab -o names.pdf && pdftotext -layout names.pdf - | grep -q 'What Comes Across'"
check "pages in Hebrew begin at the right, for eyes and ears" bash -c "$rowframe --db sales.db -o hebrew.html \
    --select 'select region as \"אזור\", amount as \"סכום\" from sales' && tr -d '\n' < hebrew.html | grep -q 'DIR=RTL.*DIRECTION:rtl.*<TH.*>אזור<.*>סכום<'"
check "and letters where people read so" bash -c "LC_ALL=he_IL.UTF-8 $rowframe --db sales.db --select 'select region from sales' \
    --style richtext -o letter.srf && grep -q rtlpar letter.srf"
check "a graph from a select" bash -c "$rowframe --db sales.db --select 'select region, amount from sales' --style graph --title Takings -o graph.pdf &&
    pdftotext graph.pdf graph.txt && grep -q Takings graph.txt && grep -q North graph.txt && grep -q '000$' graph.txt"
check "with axes that bear the headings" prints '^Sum of gross & net$' "$rowframe" --db sales.db --style graph \
    --select 'select sold, amount as "gross & net" from sales' --describe gr_1.values.label
check "with a series for each column of numbers" prints "^'Quantity', 'Amount'$" "$rowframe" --db sales.db --style graph \
    --select 'select region, id, quantity, amount from sales' --describe gr_1.series
check "or of those that are named" prints '^sum(quantity for graph)$' "$rowframe" --db sales.db --style graph --total quantity \
    --select 'select region, id, quantity, amount from sales' --describe gr_1.values
check "with the average of measures" prints '^avg(price for graph)$' "$rowframe" --db sales.db --style graph \
    --select 'select region, amount / quantity as price from sales' --describe gr_1.values
check "in the program's colours" bash -c "qpdf --qdf graph.pdf - | grep -qax '0.231 0.435 0.69 rg'"
check "with its dates in their order" prints '^1$' "$rowframe" --db sales.db --select "select sold, amount from sales" --style graph --describe gr_1.category.sort
check "a database in the place of a report" refuses "sales.db is a database: name it with --db" "$rowframe" sales.db
check "an unknown group" refuses "only region, customer, sold, amount" "$rowframe" --db sales.db --select "$select" --group-by town
check "an unknown style" refuses "the styles are" "$rowframe" --db sales.db --select "$select" --style fancy
check "a definition alone takes no more than the first rows" timeout 30 "$rowframe" --db sales.db -o endless.srf \
    --select "with recursive n(i) as (select 1 union all select i + 1 from n) select i from n"
check "what gives no columns does not run" refuses "gives no columns" "$rowframe" --db new.db --select "delete from p"
check "and has changed nothing" prints Ann "$rowframe" --db new.db --select "select name from p"
check "a crosstab of too few columns" refuses "rows, columns and a value" "$rowframe" --db sales.db --style crosstab --select "select region, amount from sales"
check "a title has its place in a style string" refuses "title('" "$rowframe" --db sales.db --select "$select" --style "style(type=grid)" --title Sales
check "long texts go on below in a workbook" bash -c "$rowframe --db sales.db --select \"select id, replace(hex(zeroblob(40)), '00', 'word ') as note from sales\" \
    -o notes.xlsx && unzip -p notes.xlsx xl/styles.xml | grep -q 'wrapText=.1' && unzip -p notes.xlsx xl/worksheets/sheet1.xml | grep -q 'r=.B2. s='"
check "a wrong select" refuses "no such column: town" "$rowframe" --db sales.db --select "select town from sales"

mkdir away
cp "$source/examples/hills.png" away/logo.png
cp "$source/docs/orders.png" away/ground.png
echo "no picture" >logo.png
cat >away/pictures.srf <<'END'
release 25; rowframe(units=1 brushmode=6 picture.file="ground.png" print.background=yes) detail(height=50)
table(column=(type=long name=n dbname="n")) data(1)
bitmap(band=detail filename="logo.png" x="0" y="0" width="50" height="50")
END
check "pictures beside the definition come first" bash -c "'$rowframe' away/pictures.srf -o pictures.pdf &&
    [ \$(pdfimages -list pictures.pdf | grep -c ' image ') = 2 ]"

cp -r "$source/examples/nested" .
check "a composite" bash -c "'$rowframe' nested/composite.srf --db sales.db -o year.pdf && pdftotext year.pdf - | grep -q 'Page 3 of 3'"
$rowframe --select 'select product, sold, amount from sales' --style crosstab --db sales.db -o nested/days.srf 2>err.txt
sed 's/^report(band=detail name=customers/report(band=detail name=days dataobject="days" x="0" y="102" width="680" height="6" height.autosize=yes slideup=allabove newpage=yes)\n&/' \
    nested/composite.srf >nested/wide.srf
check "a wide child leaves no empty sheets beside the others" bash -c "$rowframe nested/wide.srf --db sales.db -o year.pdf 2>&1 | grep -q 'days: It reaches' &&
    ! pdftotext year.pdf - | tr '\f' '\001' | tr -d ' \n' | grep -q \$'\001\001'"
check "which has no rows" refuses 'no rows of its own' "$rowframe" nested/composite.srf --db sales.db -o year.csv
check "customers that keep together" bash -c "CV_NoPageBreakForNestedReport=1 '$rowframe' nested/customers.srf --db sales.db -o whole.pdf &&
    pdftotext -f 2 -l 2 whole.pdf - | grep -q 'Casa Verde'"
check "a composite without its database" refuses "transaction" "$rowframe" nested/composite.srf -o year.pdf
sed -i 's/FROM sales/FROM nowhere/' nested/sales_of_customer.srf
check "a child whose select fails" refuses "no such table: nowhere" "$rowframe" nested/composite.srf --db sales.db -o year.pdf
rm nested/sales_of_customer.srf
check "a missing child" refuses "Load of the nested report sales_of_customer" "$rowframe" nested/customers.srf --db sales.db -o year.pdf

somebody="setpriv --reuid 1001 --regid 1002 --clear-groups"
if $somebody test -x "$rowframe" 2>err.txt; then # only root can make files of others
    chmod 755 . && mkdir closed
    cp sales.db closed && chmod 644 closed/sales.db
    for kind in csv json pdf srf xml; do
        echo theirs >closed/a.$kind
        chown 1001:1002 closed/a.$kind
        check "a saved $kind keeps its owner" bash -c "'$rowframe' '$report' --db sales.db -o closed/a.$kind &&
            [ \$(stat -c %u:%g closed/a.$kind) = 1001:1002 ]"
        echo theirs >closed/a.$kind
        check "a $kind is saved in a closed folder" bash -c "$somebody \
            '$rowframe' '$report' --db closed/sales.db -o closed/a.$kind && ! grep -q theirs closed/a.$kind"
    done
fi

if [ -x "$bin/example-host" ]; then
    check "a host in C" "$bin/example-host" "$report" sales.db host.pdf
    check "its PDF" bash -c "pdftotext host.pdf - | grep -q 'Sales by region'"
    check "charts from C" bash -c "'$bin/example-chart' | tr '\n' ' ' | grep -q 'North (FF0000): apples=1 pears=12 South.* 2026=1.5'"
fi
# The sanitizers want to be loaded before Python is.
[ -n "${ROWFRAME_NO_PYTHON:-}" ] || check "a foreign host" python3 "$source/tests/foreign_host.py" "$bin/librowframe.so" "$report" sales.db

echo "$passed passed, $failed failed"
[ "$failed" -eq 0 ]
