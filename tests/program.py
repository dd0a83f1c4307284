#!/usr/bin/env python3
"""program.py BIN_FOLDER SOURCE_FOLDER [WORDS]: the program, the C hosts and the library from Python, used as people would.

Each check is a command for a shell, in a folder of its own with the files below and the examples. With words only those
checks run that have them in their name: program.py build/dev/bin . "full disk"
"""
import concurrent.futures
import os
import pathlib
import re
import shutil
import sqlite3
import subprocess
import sys
import tempfile

programs, source = (pathlib.Path(word).resolve() for word in sys.argv[1:3])
wanted = " ".join(sys.argv[3:])
checks = []


def prints(name, text, command, times=None):
    """It succeeds, and a line that it prints has the text, or so many of them."""
    def judge(done):
        found = linesWith(text, done.stdout)
        return done.returncode == 0 and (found > 0 if times is None else found == times)
    checks.append((name, command, judge))


def refuses(name, text, command):
    """It fails, and says the text."""
    checks.append((name, command, lambda done: done.returncode != 0 and linesWith(text, done.stderr) > 0))


def says(name, text, command):
    """It says the text once, in one line, whether it succeeds or not."""
    checks.append((name, command, lambda done: linesWith(text, done.stderr) == 1))


def quietly(name, command):
    """It succeeds, and a nightly job would send no mail."""
    checks.append((name, command, lambda done: done.returncode == 0 and not done.stdout + done.stderr))


def works(name, command):
    checks.append((name, command, lambda done: done.returncode == 0))


def linesWith(text, output):
    return sum(bool(re.search(text, line)) for line in output.split("\n"))


def changed(edit, options=""):
    """The sample, changed by sed, as a PDF."""
    return f"sed -i '{edit}' sales.srf && rowframe sales.srf --db sales.db -o sales.pdf {options}"


DATABASES = {
    "untyped.db": "create table t (id integer primary key, a, b money, code);",
    "new.db": """create table sales (id, region); create table p (id integer primary key, name text);""",
    "listed.db": """create table t (id integer primary key, kind varchar(9)); insert into t values (1, 'S');
        create table cv_columns (cvc_tnam text, cvc_cnam text, cvc_edit text); insert into cv_columns values ('t', 'kind', 'kinds');
        create table cv_edit_styles (cve_name text, cve_flag bigint, cve_work text, cve_edit text);
        insert into cv_edit_styles values ('kinds', 2, 'values', 'Small' || char(9) || 'S/Large' || char(9) || 'L/');""",
    "days.db": """create table days (day date); create table hours (hour datetime);
        insert into hours values ('2026-01-03 10:20:30');
        insert into days with recursive n(i) as (select 1 union all select i + 1 from n where i < 2000)
            select date('2020-01-01', i || ' days') from n""",
    "members.db": """create table members (name text, paid boolean); insert into members values ('Ann', 1), ('Ben', 0);
        create table "paid fees" (bill int, part int, member int references members, paid boolean, fee int, primary key (bill, part));
        insert into "paid fees" values (1001, 1, 1002, 1, 5), (1001, 2, 1002, 0, 6);""",
    "guesses.db": "create table p (name text, code text, price decimal(9,2));",
    "jobs.db": """create table site (name text primary key); create table job (no integer primary key, site text, title text, note text);
        insert into site values ('North'), ('South'); insert into job (site, title) values ('North', 'roof'), ('South', 'gate'), ('South', 'wall');""",
    "keys.db": """create table artikel (nr text primary key, price decimal(9,2)); create table preise (nr text primary key, price decimal(9,2));
        create table goods (code text primary key, price decimal(9,2));""",
    "unseen.db": "create table p (id integer primary key, name text, code text, price decimal(9,2));",
}
STORED = """release 25; rowframe(units=1) detail(height=20)
    table(column=(type=char(20) name=city dbname="city") column=(type=number name=share dbname="share")
          column=(type=decimal(3) name=price dbname="price") column=(type=datetime name=seen dbname="seen"))
    data("東京", 0.30000000000000004, 1.5, 1999-12-31 23:59:58:000000, "a~tb", null, null, null,)"""
LETTER = """release 25; rowframe(units=1 processing=7 richtext.initialfile="%s.rtf")
    table(column=(type=char(9) name=name dbname="name")) data("Ann", "Bob")"""
FILES = {
    "stored.srf": "\ufeff" + STORED,
    "utf16.srf": STORED.encode("utf-16-le"),
    "latin.srf": STORED.replace("東京", "ü").encode("latin-1"),
    "bare.srf": 'release 25; table(column=(type=long name=n dbname="n"))',
    "broken.srf": "release 25; tabel()",
    "around.srf": """release 25; rowframe(units=2 processing=5 print.orientation=1) detail(height=500 height.autosize=yes)
        table(column=(type=char(1) name=a dbname="a") unbound="yes")
        report(band=detail name=inner dataobject="crosstab" x="0" y="0" width="9500" height="400" height.autosize=yes)""",
    "regions.srf": """release 25; detail(height=80) table(column=(type=long name=id dbname="sales.id" key=yes update=yes)
        column=(type=char(9) name=region dbname="sales.region" update=yes)
        retrieve="SELECT id, region FROM sales" update="sales") column(band=detail id=1 name=id x="0" y="0" width="200" height="70")""",
    "sites.srf": """release 25; detail(height=60) table(column=(type=char(9) name=name dbname="name" key=yes)
        retrieve="select name from site order by name" update="site")
        report(band=detail name=jobs dataobject="jobs" nest_arguments=(("name")) x="0" y="0" width="300" height="60")""",
    "jobs.srf": """release 25; detail(height=20) table(column=(type=long name=no dbname="no" key=yes)
        column=(type=char(9) name=title dbname="title" update=yes) column=(type=char(9) name=note dbname="note" update=yes)
        retrieve="select no, title, note from job where site = :site order by no" arguments=(("site", string)) update="job" updatewhere=1)""",
    "joined.srf": """release 25; detail(height=80) table(column=(type=char(9) name=region dbname="sales.region")
        column=(type=long name=id dbname="p.id" key=yes identity=yes) column=(type=char(9) name=name dbname="p.name" update=yes)
        retrieve="select sales.region, p.id, p.name from sales left join p on p.id = sales.id" update="p")
        column(band=detail id=1 x="0" y="0" width="200" height="70")""",
    "and.srf": """release 25; rowframe(units=1) header(height=30) detail(height=30)
        table(column=(type=char(9) name=name dbname="name")) data("Anna")
        text(band=header text="Salt&Pepper & R&&D, &Name" x="0" y="0" width="400" height="20")
        column(band=detail id=1 accelerator="n" x="0" y="0" width="100" height="20")""",
    "dos.dbf": b"\x03\x1a\x01\x01" + bytes([1, 0, 0, 0, 65, 0, 6, 0]) + bytes(20) + b"CITY".ljust(11, b"\0") + b"C" + bytes(4) +
               b"\x05" + bytes(15) + b"\r Caf\x82 \x1a",
    "dos.ini": "[Row Frame]\nCodePage=850\n",
    "ansi.csv": "city\nИван\n".encode("cp1251"),
    "bad.csv": "id,region\n1,North\nx,South\n",
    "new.csv": "id,region\n1,North\n2,South\n",
    "long.csv": "id,region\n1,Northernmost\n",
    "keys.csv": "id,name\n77,Ann\n",
    "keys.json": '[{"id": 88, "name": "Bob"}, {"name": "Eve"}]',
    "named.json": '[{"Region": "Süd 😀", "id": 3, "more": [1]}]',
    "latin.json": '[{"region": "Süd"}]'.encode("latin-1"),
    "zero.json": '[]\0[{"id": 1}]',
    "arrays.json": "[[1]]",
    "guesses.csv": "name;code;price\na;4.00638E+12;1,250\nb;7;1\nc;8;2\nTotal;;1,253\n",
    "theirs/items.srf": """release 25; detail(height=20) table(column=(type=long name=id dbname="id")
        webservice=(wsdl="WSDL" method="items") arguments=(("least", number))) column(band=detail id=1 x="0" y="0" width="99" height="20")""",
    "theirs/composite.srf": """release 25; rowframe(units=1 processing=5) detail(height=99) table(unbound="yes") report(band=detail name=inside
        dataobject="items" nest_arguments=(("profileint('secrets.ini', 'a', 'b', 2)")) x="0" y="0" width="99" height="99")""",
    "theirs/files.srf": """release 25; detail(height=20) table(column=(type=long name=n dbname="n")) data(1)"""
        + "".join(f' compute(band=detail expression="{call}" x="0" y="0" width="99" height="20")'
                  for call in ("richtextfile('FILE')", "bitmap('FILE')", "profilestring('FILE', 'a', 'b', 'c')")),
    "letters/dear.srf": LETTER % "dear",
    "letters/dear.rtf": r"{\rtf1 Dear {\field{\*\fldinst MERGEFIELD nme}{\fldrslt }}}",
    "letters/greeting.srf": LETTER % "greeting",
    "letters/greeting.rtf": r'{\rtf1 {\field{\*\fldinst GREETINGLINE \\f "Dear"}{\fldrslt Dear Mr Miller}}}',
    "letters/other.srf": LETTER % "other",
    "letters/ended.srf": LETTER % "ended",
    "letters/ended.rtf": "{\\rtf1 Dear all}\0",
    "logo.png": "no picture",
    "away/pictures.srf": """release 25; rowframe(units=1 brushmode=6 picture.file="ground.png" print.background=yes) detail(height=50)
        table(column=(type=long name=n dbname="n")) data(1)
        bitmap(band=detail filename="logo.png" x="0" y="0" width="50" height="50")""",
    "things.srf": """release 25; table(column=(type=long update=yes name=id dbname="id")
        column=(type=char(9) update=yes name=name dbname="name")
        webservice=(wsdl="WSDL" method="items") insert.type=WS insert.webservice=(wsdl="WSDL" method="change")
        insert.arguments=(("id", COLUMN=("id", NEW, IN)), ("name", COLUMN=("name", NEW, IN)), ("before", COLUMN=("name", NEW, IN))))""",
    "things.csv": "name,id\nCup,1\nPot,2\nbad,3\nJug,4\n",
}


def fill(folder):
    """What every check finds."""
    shutil.copytree(source / "examples", folder, ignore=shutil.ignore_patterns("shop", "*.c", "*.cpp", "*.txt"))
    subprocess.run([sys.executable, "make_sales.py", "sales.db"], cwd=folder, check=True)
    for name, content in FILES.items():
        (folder / name).parent.mkdir(exist_ok=True)
        (folder / name).write_bytes(content if isinstance(content, bytes) else content.encode())
    for name, statements in DATABASES.items():
        sqlite3.connect(folder / name).executescript(statements)
    shutil.copy(source / "examples/hills.png", folder / "away/logo.png")
    shutil.copy(source / "docs/orders.png", folder / "away/ground.png")


# Rows and reports
prints("rows with tabs", r"^1009\tNorth\tAurora Trading", "rowframe sales.srf --db sales.db")
prints("a list column is sorted by its words", "^id 512 510 504 511 508 509 505 501 503 506 502 507$",
       "rowframe orders.srf --db sales.db --sort 'customer d, id d' | cut -f1 | xargs")
prints("filter and sort", "^amount 8268.00 ",
       "rowframe sales.srf --db sales.db --filter 'amount > 8000' --sort 'amount d' | cut -f7 | xargs")
prints("a filter that no row fits", "no row fits --filter region = 'Nroth'",
       """rowframe sales.srf --db sales.db --filter "region = 'Nroth'" -o none.pdf 2>&1""")
prints("a filter sees the rows in their order", "^id region 2 South$",
       "rowframe regions.srf --db new.db --import new.csv --update && "
       "rowframe regions.srf --db new.db --sort 'id d' --filter 'getrow() = 1' | xargs")
prints("describe after modify", "^Hello$", "rowframe sales.srf --modify \"title.text='Hello'\" --describe title.text")
prints("a text that ends like a failure", "^Hello!$", """rowframe sales.srf --describe "evaluate(\\"'Hello!'\\", 1)" """)
prints("a changed select is the one that runs", "^4$",
       """rowframe sales.srf --db sales.db --modify "rowframe.table.select='SELECT id,
    region, customer, product, sold, quantity, amount FROM sales WHERE id < 1004'" | wc -l""")
prints("a PDF has its texts", "All regions .*142,453.60",
       "rowframe sales.srf --db sales.db -o sales.pdf && pdftotext -layout sales.pdf -")
works("a picture a page", "rowframe sales.srf --db sales.db -o page.png && [ -s page-1.png ] && [ -s page-3.png ]")
prints("labels follow a change of their sheet", "Mill Lane",
       "rowframe labels.srf --modify rowframe.label.columns=1 -o labels.pdf && pdftotext -f 3 labels.pdf -", times=5)
prints("newspaper columns", "^ *Bindery  *[A-Z]", "rowframe catalogue.srf -o catalogue.pdf && pdftotext -layout catalogue.pdf -")
prints("all with the same decimals", r"^North.[0-9]*\.[0-9][0-9].[0-9]*\.[0-9][0-9].", "rowframe products.srf --db sales.db")
prints("graphs are shapes and text", "^Pie in 3-D$", "rowframe graphs.srf -o graphs.pdf && qpdf --check graphs.pdf >&2 && "
       "[ $(pdfimages -list graphs.pdf | wc -l) = 2 ] && pdftotext -f 3 graphs.pdf -")
works("a definition survives", "rowframe sales.srf -o a.srf && rowframe a.srf -o b.srf && cmp a.srf b.srf")
prints("a definition keeps its own rows, and its changes", "Ask",
       """rowframe labels.srf >before.txt && rowframe labels.srf --modify rowframe.color=1 \\
    --modify 'rowframe.message.title="Ask ~"me~""' -o labels.srf && rowframe labels.srf | cmp - before.txt &&
    rowframe labels.srf --describe rowframe.message.title""")
prints("a title for messages alone", "^Ask me$",
       "rowframe bare.srf --modify 'rowframe.message.title=\"Ask me\"' -o asks.srf && "
       "rowframe asks.srf --describe rowframe.message.title")
prints("pictures beside the definition come first", " image ",
       "rowframe away/pictures.srf -o pictures.pdf && pdfimages -list pictures.pdf", times=2)
prints("version", r"^rowframe [0-9.]+ \([0-9a-f]{7,}, 2\d\d\d-\d\d-\d\d(, changed)?\)$", "rowframe --version")
refuses("settings that are named are there", "cannot read nowhere.ini", "ROWFRAME_SETTINGS=nowhere.ini rowframe stored.srf")
works("a desktop's platform is no reason to fail without a display",
      "env -u DISPLAY -u WAYLAND_DISPLAY QT_QPA_PLATFORM=wayland rowframe stored.srf -o wayland.pdf")
prints("help", "REPORT.srf", "rowframe --help")
works("help fits on a screen", "rowframe --help | awk 'length > 80 || NR > 24 { exit 1 }'")
works("the example of the help",
      "mkdir out && cp sales.db out && ln -s . examples && eval \"$(rowframe --help | tail -n 1)\" && [ -s big.pdf ]")

# Crosstabs
prints("a crosstab has a heading for every key", "Q1 *Q2 *Q3 *Q4",
       "rowframe crosstab.srf --db sales.db -o crosstab.pdf && pdftotext -layout crosstab.pdf -")
works("a wide crosstab has the outer headings of its columns on every sheet", """
    sed -i "s/columns=\\".*\\"/columns=\\"'Year ' + string(year(sold)), sold\\"/" crosstab.srf &&
    rowframe crosstab.srf --db sales.db -o wide.pdf &&
    pages=$(pdfinfo wide.pdf | sed -n 's/^Pages: *//p') && [ $pages -gt 2 ] &&
    for ((page = 1; page <= pages; page++)); do pdftotext -f $page -l $page wide.pdf - | grep '^Year' || exit 1; done""")
prints("a crosstab inside a report travels in its file", "All regions .* 142,454",
       "rowframe around.srf --db sales.db -o around.kvr && rowframe around.kvr -o around.pdf && pdftotext -layout around.pdf -")
prints("all columns of a crosstab are printed and saved, under their keys",
       "^region,Desk lamp,Monitor,Notebook,Office chair,Standing desk$",
       """crosstab() { rowframe --select 'select region, product, quantity + 0 as pieces from sales' --style crosstab --db sales.db "$@"; }
    crosstab -o across.csv && tr -d '\\r' <across.csv && crosstab | tr '\\t' ,""", times=2)
works("a crosstab is filtered by the rows that it adds up, and sorted by their totals", r'''
    rows="select column1 as region, column2 as month, column3 as amount from (values ('North', 'May', 900),
        ('North', 'June', 50), ('South', 'May', 60), ('South', 'June', 860), ('East', 'May', 170), ('East', 'June', 70))"
    expect() { rowframe "$@" --db sales.db | tr -d '\r' | tr '\t\n' ,/ | grep -Fx -- "$lines"; }
    lines=region,May,June/East,170,/North,900,/South,,860/ expect --select "$rows" --style crosstab --filter 'amount > 100' &&
    lines=region,May,June/North,900,50/South,60,860/East,170,70/ expect --select "$rows" --style crosstab --sort 'amount d, region' &&
    rowframe --select "$rows" --style crosstab --filter 'amount > 800' --sort 'region d' --db sales.db -o kept.srf -o kept.kvr &&
    lines=region,May,June/South,,860/North,900,/ && expect kept.srf && expect kept.kvr &&
    lines=region,June/South,860/ expect kept.srf --filter "month = 'June' and amount > 100"''')
refuses("a crosstab whose lines are sorted by its columns", "quarter makes the columns",
        "rowframe --select 'select region, quantity as quarter, amount from sales' --style crosstab --db sales.db --sort quarter")
prints("a calculation behind all columns may have another name than in an older definition", "^5 10$", '''
    echo "release 25; table(column=(type=long name=a dbname='a') column=(type=long name=b dbname='b') column=(type=number name=compute_0003 dbname='compute_0003')
        retrieve='select *, b * 2 from (select 1 as a, 5 as b)')" | tr "'" '"' >older.srf && rowframe older.srf --db sales.db | sed 1d | cut -f2- | xargs''')
works("a kept select of all columns follows its table, and fails when one is gone", """
    sqlite3 moved.db "create table t (id integer, name text, amount real); insert into t values (1, 'a', 5)"
    rowframe --db moved.db --select 'select * from t' -o kept.srf && sqlite3 moved.db "create table u (id integer, name text, discount real, amount real);
        insert into u select id, name, 0.1, amount from t; drop table t; alter table u rename to t"
    [ "$(rowframe kept.srf --db moved.db 2>told | xargs)" = 'id name amount 1 a 5' ] && grep 'discount.*left out' told &&
    sqlite3 moved.db 'alter table t drop column name' && ! rowframe kept.srf --db moved.db""")
refuses("a crosstab whose table is too narrow", "wants 2 columns",
        "sed -i '/name=amount/d; /id=2/d' products.srf && rowframe products.srf --db sales.db -o narrow.pdf")

# Lists of a database
for style in "tabular", "form", "grid":
    prints(f"{style} keeps the lists of a database", r"^ddlb$|\bSmall$",
           f"""rowframe --select 'select * from t' --db listed.db --style {style} -o listed.pdf \\
        --describe kind.edit.style && pdftotext listed.pdf -""", times=2)

# Letters, and files of every kind
prints("stored rows keep every digit", "^東京\t0.30000000000000004\t1.500\t1999-12-31 23:59:58$", "rowframe stored.srf")
prints("a definition in UTF-16", "東京", "rowframe utf16.srf")
says("a definition in another encoding", "latin.srf is not in UTF-8", "rowframe latin.srf")
prints("nulls, and a tab in the data", "^a b\t\t\t$", "rowframe stored.srf")
prints("a zero in the data", "^a b$", "rowframe --db sales.db --select \"select 'a' || char(0) || 'b' as t\"")
prints("a text file", "^city.share", "rowframe stored.srf -o stored.TXT && cat stored.TXT")
works("printed rows without headings", """[ "$(rowframe stored.srf --no-headings)" = "$(rowframe stored.srf | tail -n +2)" ] &&
    [ "$(rowframe --db sales.db --no-headings --select 'select 7 as n')" = 7 ]""")
prints("no headings, out and in", "東京", "rowframe stored.srf --no-headings -o bare.csv && [ $(wc -l <bare.csv) = 2 ] && "
       "rowframe stored.srf --no-headings --import bare.csv", times=2)
works("every ending",
      f"rowframe sales.srf --db sales.db {' '.join(f'-o all.{e}' for e in 'xlsx xlsb xls sql dbf dif slk wks wk1 emf wmf kvr'.split())}")
prints("a report file brings its rows", "Aurora", "rowframe sales.srf --db sales.db -o all.kvr && rowframe all.kvr")
refuses("a report file that fails", "could not write", "rowframe stored.srf -o /nowhere/x.kvr")
works("XML in UTF-8 comes back", """rowframe sales.srf --db sales.db -o rows.xml -o rows.fo && xmllint --noout rows.xml rows.fo &&
    grep 'encoding=.UTF-8.' rows.xml && grep 'encoding=.UTF-8.' rows.fo && grep 'Birch &amp; Sons' rows.xml &&
    rowframe sales.srf --import rows.xml | grep 'Birch & Sons'""")
prints("letters of the code page that the country's office programs use", "Иван",
       "LC_ALL=ru_RU.UTF-8 rowframe stored.srf --import ansi.csv")
prints("letters of a language that shares its code page with others", "Viðtakandi", r"""printf 'city\nVi\360takandi\nver\360\n' >is.csv &&
    LC_ALL=is_IS.UTF-8 rowframe stored.srf --import is.csv""")
refuses("dBASE letters that may be others", 'row 1: the file does not name the code page of "Caf',
        "rowframe stored.srf --import dos.dbf")
prints("dBASE letters of a code page", "Café", "ROWFRAME_SETTINGS=dos.ini rowframe stored.srf --import dos.dbf")
works("dBASE has no line of headings", "rowframe sales.srf --db sales.db -o all.dbf && "
      "[ $(rowframe sales.srf --import all.dbf | wc -l) = $(rowframe sales.srf --db sales.db | wc -l) ]")
prints("an & stays in texts on paper and in files", "Salt&Pepper & R&D, Name",
       "rowframe and.srf -o and.pdf -o and.html && pdftotext and.pdf - | grep Salt && sed 's/&amp;/\\&/g' and.html", times=2)
prints("a web page has one line below its headings, and no page number", "^4 0$", """rowframe --db sales.db -o lines.html \\
    --select "select id, product from sales limit 4" && echo $(grep -c '<hr' lines.html) $(grep -c 'Page 1' lines.html)""")
prints("long texts go on below in a workbook", "wrapText=.1|r=.B2. s=", """rowframe --db sales.db -o notes.xlsx \\
    --select "select id, replace(hex(zeroblob(40)), '00', 'word ') as note from sales" &&
    unzip -p notes.xlsx xl/styles.xml | grep -o 'wrapText=.1' | sed 1q &&
    unzip -p notes.xlsx xl/worksheets/sheet1.xml | grep -o 'r=.B2. s='""", times=2)
prints("columns on a terminal", r"^東京  0\.30000000000000004  1\.500  1999", "script -qec 'rowframe stored.srf' /dev/null")
prints("who looks on is told what was done", "Wrote seen.csv",
       "script -qec 'rowframe sales.srf --db sales.db -o seen.csv' /dev/null")

# Rows from files
refuses("a bad row is named", 'bad.csv: line 3: "x" is not valid for id',
        "rowframe regions.srf --db new.db --import bad.csv --update")
refuses("so is a bad value in a column that nothing shows", '"Northernmost" is not valid for region',
        "rowframe regions.srf --import long.csv")
prints("imported rows are inserted", "^region North South$",
       "rowframe regions.srf --db new.db --import new.csv --update >/dev/null && "
       "rowframe regions.srf --db new.db | cut -f2 | xargs")
prints("a file brings its keys", "^id name 77 Ann 88 Bob 89 Eve$",
       "rowframe --select 'select * from p' --db new.db --import keys.csv --import keys.json --update && "
       "rowframe --select 'select * from p' --db new.db | xargs")
works("who cannot write the file says that the rows are saved", """ln -s /dev/full full.csv
    rowframe --select 'select * from p' --db new.db --import keys.csv --update -o full.csv 2>said
    [ $? = 2 ] && grep 'saved all the same' said && [ $(sqlite3 new.db 'select count(*) from p') != 0 ]""")
few = r"""rm -f few.db; sqlite3 few.db 'create table few (id integer primary key, pieces integer check (pieces < 5))'
    printf 'pieces\n7\n8\n' > few.csv; rowframe --db few.db --select 'select * from few' --import few.csv --update"""
refuses("what the database refuses is named as in the file", "few.csv: line 2: ", few)
refuses("rows that are refused for one reason are named together", r"line 2: [^.]*\. The same holds for line 3\. Nothing was saved", few)
refuses("a row comes in once, by its key", "its row is in p already",
        "for time in 1 2; do rowframe --select 'select * from p' --db new.db --import keys.csv --update || exit 1; done")
rates = r"""sqlite3 rates.db 'create table rate (code varchar(3) primary key, euro decimal(9, 2))'
    printf 'code,name,euro\nUSD,Dollar,1.08\nJPY,Yen,158.21\n' > rates.csv
    import() { rowframe --db rates.db --select 'select code, euro from rate' --import rates.csv --update; }; import"""
quietly("a select leaves out fields on purpose", rates)
refuses("rows that have other values by now lead to the way to change them", "With other values there: line 2, line 3.*#change-rows-that-are-there",
        f"{rates} && sed -i s/,1/,2/ rates.csv && import")
paid = r"""rm -f paid.db; sqlite3 paid.db 'create table payments (id integer primary key, day date, payer varchar(40), amount decimal(10, 2))'
    printf 'Booked,payer,amount\n2026-01-05,Łukasz,19.99\n2026-01-06,,-2\n2026-01-06,,-2\n' > january.csv
    printf 'Booked,payer,amount\n2026-01-06,,-2\n2026-01-06,,-2\n2026-01-06,,-2\n2026-02-01,Ann,7\n' > february.csv
    import() { rowframe --db paid.db --select "select id, day as \"Booked$1\", payer, amount from payments" --import $2 --update; }
    import '' january.csv && sqlite3 paid.db "insert or ignore into payments (id) values (99999999)" &&"""
refuses("a bank's file that comes twice is saved once", r'all 3 rows are in payments already, from 2026-01-05 to 2026-01-06\. .*"Booked -saved"',
        f"{paid} import '' january.csv")
refuses("neither are payments of two statements", "2 of 4 rows are in payments already, of 2026-01-06",
        f"{paid} import '' february.csv")
prints("the select leaves out what is there", r"^6\|9\.99$", f"""{paid} import ' -saved' february.csv && import ' -saved' january.csv &&
    sqlite3 paid.db 'select count(*), round(sum(amount) - 11, 2) from payments'""")
prints("also below many newer ones, and where the table writes its texts in other letters", "^210004$",
       f"""{paid} sqlite3 paid.db "update payments set payer = upper(payer);
    with recursive n(i) as (select 1 union all select i + 1 from n where i < 210000) insert into payments (day) select '2020-01-01' from n" &&
    import ' -saved' january.csv && sqlite3 paid.db 'select count(*) from payments'""")
refuses("a payment that somebody has corrected since is not saved again", "line 2 may be in payments already, with another value",
        f"""{paid} sqlite3 paid.db "delete from payments where payer is null; update payments set payer = 'Luke'" &&
    import '' january.csv""")
prints("or says that these are others", "^8$", f"{paid} import ' +saved' february.csv && sqlite3 paid.db 'select count(*) from payments'")
refuses("also where days are texts", "nothing is saved, for 1 of 2 rows is in book already, of 2026-01-07",
        r"""sqlite3 book.db "create table book (id integer primary key, day text, price decimal(10, 2));
    insert into book (day, price) values ('28.12.2025', 1), ('07.01.2026', 1.1)" && printf 'day,price\n07.01.2026,1.10\n08.01.2026,7\n' > book.csv &&
    rowframe --db book.db --select 'select * from book' --import book.csv --update""")
refuses("nor are people who stand in two lists", r'b.csv: nothing is saved, for 2 of 3 rows are in people already\. .*"name -saved"',
        r"""sqlite3 people.db 'create table people (id integer primary key, name varchar(9), city varchar(9))'
    printf 'name,city\nAnn,Ulm\nBob,Hof\nCy,Ulm\n' > a.csv; sed 's/Cy/Dee/' a.csv > b.csv
    for file in a b; do rowframe --db people.db --select 'select * from people' --import $file.csv --update || exit 1; done""")
refuses("two files of one import may overlap, too", "february.csv: nothing is saved, for 2 of 4 rows",
        f"""{paid} sqlite3 paid.db 'delete from payments' &&
    rowframe --db paid.db --select 'select id, day as "Booked", payer, amount from payments' --import january.csv --import february.csv --update""")
# Work in a report file
kept = "rowframe regions.srf --import new.csv -o work.kvr && "
refuses("a retrieve does not throw away what nobody has saved", "work.kvr has 2 changed rows that nobody has saved",
        kept + "rowframe work.kvr --db new.db -o work.kvr")
refuses("nor do newer rows for a file of the same name", "work.kvr has 2 changed rows that nobody has saved: save them first",
        kept + "rowframe regions.srf --db new.db -o work.kvr")
refuses("nor do the rows of another report file", "work.kvr has 2 changed rows that nobody has saved: save them first",
        kept + "cp work.kvr other.kvr && rowframe other.kvr -o work.kvr")
prints("what a report file brings is saved once, and before the retrieve", "^id region 3 East 1 North 2 South$",
       kept + """sqlite3 new.db "insert into sales values (3, 'East')" &&
    for time in 1 2; do rowframe work.kvr --db new.db --update -o work.kvr || exit 1; done && rowframe work.kvr | xargs""")
works("who cannot retrieve after that says that all is saved", kept + """rowframe work.kvr --db new.db --update \\
    --modify "rowframe.table.select='select gone from sales'" -o work.kvr 2>said
    [ $? = 2 ] && grep 'saved all the same' said && [ $(sqlite3 new.db 'select count(*) from sales') = 2 ]""")
works("a blank field of a file is an empty text where the column takes no null, also by way of a report file",
      """sqlite3 blank.db 'create table lift (id integer primary key, name text not null, note text)' &&
    printf 'name,note\\nOpera,\\n,new\\n' >blank.csv && rowframe --db blank.db --select 'select * from lift' -o lift.srf &&
    rowframe lift.srf --db blank.db -o lift.kvr && rowframe lift.kvr --import blank.csv -o lift.kvr &&
    rowframe lift.kvr --db blank.db --update -o lift.kvr &&
    [ "$(sqlite3 blank.db "select count(*) from lift where name = '' or note is null")" = 2 ]""")
refuses("what the database refuses stays in the file", "work.kvr has 2 changed rows that nobody has saved",
        kept + """sqlite3 new.db "create unique index one on sales (id); insert into sales values (2, 'East')" &&
    ! rowframe work.kvr --db new.db --update -o work.kvr && rowframe work.kvr --db new.db""")
prints("a row without a number that a join brings is no work", "^0$", """sqlite3 new.db "insert into sales values (1, 'North')" &&
    rowframe joined.srf --db new.db -o joined.kvr && rowframe joined.kvr --db new.db &&
    rowframe joined.kvr --db new.db --update -o joined.kvr && sqlite3 new.db 'select count(*) from p'""")
prints("after that its rows come anew, with the arguments that the file has", "^id name 77 Ann$",
       """rowframe --select 'select * from p where name = :name' --arg Ann --db new.db -o ann.kvr &&
    rowframe ann.kvr --import keys.csv -o ann.kvr && sqlite3 new.db "insert into p values (5, 'Eve')" && rowframe ann.kvr --db new.db --update -o ann.kvr &&
    rowframe ann.kvr | xargs""")
prints("--modify leaves the file with the work whole", "^id region 1 North 2 South$",
       kept + """rowframe work.kvr --db new.db --update --modify 'destroy column region' -o ids.csv &&
    rowframe work.kvr | xargs""")

works("JSON that others read", "rowframe sales.srf --db sales.db -o all.json && python3 -m json.tool all.json")
works("JSON comes back",
      "rowframe sales.srf --db sales.db -o all.json && rowframe sales.srf --import all.json -o again.json && "
      "cmp all.json again.json")
prints("JSON by name", "Süd 😀", "rowframe regions.srf --import named.json")
refuses("JSON by position", 'row 1: "Süd 😀" is not valid for id', "rowframe regions.srf --import named.json --no-headings")
refuses("JSON of other names", "no name fits a column. The file has: Region, id, more. The report has: city, share",
        "rowframe stored.srf --import named.json")
refuses("JSON in another encoding", "not a text in UTF-8", "rowframe regions.srf --import latin.json")
refuses("JSON with a zero", "not a text in UTF-8", "rowframe regions.srf --import zero.json")
refuses("JSON without names", "go by position", "rowframe regions.srf --import arrays.json")
prints("no rows as JSON", r"^\[\]$", "rowframe stored.srf --filter 1=2 -o none.json && cat none.json")
alone = f"mkdir alone && cp -a {programs}/librowframe.so* alone && LD_LIBRARY_PATH=$PWD/alone"
refuses("no JSON is read without the parser", "cvjson.so", f"{alone} rowframe regions.srf --import named.json")
works("JSON is written without the parser", f"{alone} rowframe stored.srf -o bare.json")
refuses("no workbook", "Save the sheet as CSV",
        "rowframe sales.srf --db sales.db -o all.xlsx && rowframe stored.srf --import all.xlsx")
refuses("nothing to import", "cannot read", "rowframe stored.srf --import missing.csv")
with_service = f"""
    mkdir service
    /usr/bin/python3 -B {source}/tests/rf/service/server.py service >server.txt 2>&1 & server=$!; trap 'kill $server' EXIT
    for ((wait = 0; wait < 600; ++wait)); do [ -s service/ports ] && break; sleep 0.1; done
    export no_proxy='*' host=127.0.0.1:$(cut -d' ' -f1 service/ports)
    sed -i "s|WSDL|http://$host/soap11?wsdl|g" things.srf theirs/items.srf; """
refuses("an import that stops half way into a service says how far it came", "only the first 2 of 4 rows are saved.*No such name",
        with_service + "rowframe things.srf --import things.csv --update --service $host")
answers = "rowframe --db members.db --select 'select name, paid from members' --import answers.csv"
prints("a boolean takes the words that it shows", "^Cy.1$|^Di.0$",
       rf"printf 'name,paid\nCy,Yes\nDi,No\n' >answers.csv && {answers}", times=2)
prints("a boolean takes the words of a spreadsheet in its language", "^Ed.1$|^Fay.0$",
       rf"printf 'name;paid\nEd;WAHR\nFay;no\n' >answers.csv && {answers}", times=2)
for answer in "maybe", "5":
    refuses(f"a boolean says what it takes instead of {answer}", f'line 2: "{answer}" is not valid for paid: it takes Yes, No',
            rf"printf 'name,paid\nGus,{answer}\n' >answers.csv && {answers}")
for guess in ('"4.00638E+12" in code is a long number that a spreadsheet has shortened', "adds up lines 2 to"):
    prints(f"is told: {guess}",
           re.escape(guess), "LC_ALL=en_US.UTF-8 rowframe --db guesses.db --select 'select * from p' --import guesses.csv 2>&1 || true")
prints("is told how a number is read that no other of its file explains",
       '"1,250" in price is 1250, as your region writes it, and not 1.250', r"""printf 'name\tprice\na\t1,250\n' >number.txt
       LC_ALL=en_US.UTF-8 rowframe --db guesses.db --select 'select name, price from p' --import number.txt 2>&1""")
prints("a last row that has a value for each column, but calls itself a sum, is told", "adds up lines 2 to 3",
       r"printf 'code,price\nA,5.00\nB,6.50\nTotal:,11.50\n' >total.csv && "
       "rowframe --db guesses.db --select 'select code, price from p' --import total.csv 2>&1")
for doubt, file, content in (
        ("shortened: save all its digits", "codes.csv", r"name;code\nx;4.00638E+12\n"),
        ("take it out of the file", "sums.csv", r"name;price\nA;5\nB;6\nTotal;11\n"),
        ("take it out of the file", "balances.csv", r"name;price\nAnfangssaldo;5\nB;6\nEndsaldo;11\n"),
        ("leave the field empty, and else put it in quotes", "nulls.csv", r"name,code\nx,NULL\n"),
        ("a select without this column", "several.json", r'[{"name": "x", "price": 5, "goods": [{"id": 1, "code": "y"}, {"id": 2}]}]'),
        ("Call it .D/C. if it says", "bank.csv", r"name;;price\nA;S;5\nB;H;6\n"),
        ("B/A may tell what went out", "banka.csv", r"name;B/A;price\nA;B;5\nB;A;6\n"),
        ("the amounts may be in Soll and Haben", "sides.csv", r"name;Soll;Haben\nA;5;\nB;;6\n"),
        ("Type may tell what went out", "debits.csv", r"name;Type;price\nA;DR;5\nB;DR;6\n"),
        ("code as .goods code.", "orders.json", r'[{"name": "x", "price": 5, "goods": {"id": 1, "code": "y"}}]'),
        ("the setting CodePage decides", "words.csv", None)):
    write = (f"printf '{content}' >{file}" if content else
             "printf 'name,code\\n\\371\\354\\345\\355 \\372\\354 \\340\\341\\351\\341,y\\n' >words.csv")
    refuses(f"nobody saves unseen what may mean something else: {file}", doubt, f"""{write}
        rowframe --db unseen.db --select 'select * from p' --import {file} --update; result=$?
        [ $(sqlite3 unseen.db 'select count(*) from p') = 0 ] || exit 0; exit $result""")
prints("amounts have a control sum on the terminal, and balances have none", "^price 1050.50$|^fee [0-9]", r"""
    printf 'name,price,fee\nA,1000.25,3000.25\nB,50.25,3050.50\n' >summed.csv
    sqlite3 summed.db 'create table p (id integer primary key, name varchar(9), price decimal(10, 2), fee decimal(10, 2))'
    script -qec "rowframe --db summed.db --select 'select name, price, fee from p' --import summed.csv" /dev/null | tr -d '\r'""", times=1)
refuses("what decides calls the column as its table does", "code as .goods ware.", """
    echo '[{"name": "x", "price": 5, "goods": {"id": 1, "ware": "y"}, "old": {"id": 2, "ware": "z"}}]' >lamps.json
    rowframe --db unseen.db --select 'select id, name, price, code as ware from p' --import lamps.json --update""")
keys = "printf 'Artikel-Nr.;price\\n0815;5,00\\n' >keys.csv && rowframe --db keys.db --import keys.csv --update --select"
prints("a key is found with its table in front", "^0815.5", f"{keys} 'select * from artikel' && sqlite3 keys.db 'select * from artikel'")
refuses("letters of other countries name the setting that decides", "no name fits.*setting CodePage decides",
        r"printf '\371\354\345\355\n\372\354 \340\341\351\341\n' >hebrew.csv && rowframe --db keys.db --select 'select * from goods' --import hebrew.csv")
refuses("no row comes in without its key", "nr as .Artikel-Nr..", f"{keys} 'select * from preise'")
refuses("a key that nobody fills is asked for", "No field fits the key code", f"{keys} 'select * from goods'")
prints("amounts are amounts in SQLite's columns without a type", "^1237.06.1237.06.1.5$", r"""
    printf 'a;b;code\n1.234,56;1.234,56;007\n2,50;2,50;1,5\n' >untyped.csv && export LC_ALL=de_DE.UTF-8
    rowframe --db untyped.db --select 'select * from t' --import untyped.csv --update &&
    LC_ALL=C.UTF-8 rowframe --db untyped.db --select "select sum(a) a, sum(b) b, max(replace(code, ',', '.')) c from t" """)
refuses("a code keeps its zeros in a column of SQLite without a type", '"007" is not valid for a: the database gives', """
    sqlite3 untyped.db "insert into t values (1, 5, 5, 5)" && printf 'id,a\\n2,007\\n' >codes.csv &&
    rowframe --db untyped.db --select 'select * from t' --import codes.csv --update""")
prints("files have the names of a select, and come back", "^name,name,Full name|^Ann.1.Ann$", """
    twice='select name, paid as name, name as "Full name" from members'
    rowframe --db members.db --select "$twice" -o twice.csv && sed 1q twice.csv &&
    rowframe --db members.db --select "$twice" --import twice.csv""", times=3)

prints("pages, files and --sort call a calculation by one name", "^region,count...,sum.amount...South,36", r"""
    rowframe --db sales.db --select "select region, count(*), sum(amount) from sales group by 1" --sort "count(*) d" -o o.csv &&
    sed 2q o.csv | xargs | tr ' ' '.'""")
prints("a calculation can be called by its function, also beside a column with its name", "^West South North$", r"""
    rowframe --db sales.db --select "select region, sum(amount) as sum_amount, sum(amount) from sales group by 1" --total sum --sort 'sum a' -o o.csv -o o.pdf &&
    sed 1d o.csv | cut -d, -f1 | xargs""")
prints("a name in quotes sorts", "^2 1$", """rowframe --db sales.db --select 'select 1 as "incl. VAT" union select 2' --sort '"incl. VAT" d' | sed 1d | xargs""")
refuses("a name in quotes that is no column's", "cannot sort by", """rowframe --db sales.db --select 'select region from sales' --sort '"no column" d'""")
works("a definition is the same whether its report is printed, too", """
    rows='with recursive n (i) as (select 1 union all select i + 1 from n where i < 3000) select i % 3 as a, i / 1000 as b, i * 1.005 as amount from n'
    rowframe --db sales.db --style crosstab --select "$rows" -o alone.srf &&
    rowframe --db sales.db --style crosstab --select "$rows" -o printed.srf -o printed.pdf && cmp alone.srf printed.srf""")

# Arguments
prints("a number is an argument for texts, too", "^97$", """rowframe --db sales.db --arg 2026 --arg 2 \\
    --select "select count(*) as n from sales where strftime('%Y', sold) = :year and quantity * 2 > :pieces - 2" """)
prints("a number is an argument for texts that have a name", "^2026\t97$", """rowframe --db sales.db --arg 2026 \\
    --select "select substr(sold, 1, 4) as y, count(*) as n from sales group by 1 having y = :year" """)
prints("a number is an argument for texts in parentheses and functions, and comments want none", "^97$", """rowframe --db sales.db --arg 2026 \\
    --select "select count(*) as n from sales where (strftime('%Y', sold)) = :y and coalesce(substr(sold, 1, 4), '') = :y /* :x */" """)
works("a select holds a text of any length", """long=$(head -c 60000 /dev/zero | tr '\\0' a) &&
    timeout 60 rowframe --db members.db --group-by 1 -o long.csv --select "select a.name from members a join members b on a.name = b.name and a.name <> '$long' " """)
listed = """sed -i 's/FROM sales ORDER BY region, customer, sold"/FROM sales WHERE id in (:ids)" arguments=(("ids", numberlist))/' sales.srf &&
    rowframe sales.srf --db sales.db"""
prints("a list as argument", "^3$", f"{listed} --arg '1001, 1002' | wc -l")
refuses("a list with something that is no number", ":ids \"x1002\" is compared with numbers", f"{listed} --arg '1001, x1002'")
since = """sed -i 's/FROM sales ORDER BY region, customer, sold"/FROM sales WHERE sold >= :since" arguments=(("since", date))/' sales.srf &&
    rowframe sales.srf"""
prints("an argument", "^2026-11$", f"{since} --db=sales.db --arg=2026-11-01 | sed 1d | cut -f5 | cut -c1-7 | uniq | xargs")
refuses("an argument is missing", "takes --arg <since>", f"{since} --db sales.db")
refuses("an argument is no date", ":since \"soon\" is compared with days", f"{since} --db sales.db --arg soon")
prints("a select with arguments", "^Ben$",
       """rowframe --db members.db --select "select name from members where paid = :paid and name <> ':x'" --arg 0""")
prints("a select with a list", "^name Ann Ben$", """rowframe --db members.db --arg "Ann, 'Ben'" \\
    --select 'select name from members where name in (:names) order by 1' | xargs""")
paid = "rowframe --db members.db --select 'select name from members where paid = :paid'"
prints("a select's arguments are declared", "^paid.decimal$", f"{paid} --arg 0 --describe rowframe.table.arguments")
refuses("a point that may part thousands", ":n \"30.000\" can be 30000 or 30", """export LC_ALL=de_DE.UTF-8
    rowframe --db sales.db --arg 12,5 --select 'select id from sales where amount > :n' -o kept.srf && rowframe kept.srf --db sales.db --arg 30.000""")
prints("a kept select reads lists and days as it did", "^1001 1003.same$", """
    ask="select id, sold from sales where id in (:ids) and sold >= :day"
    rowframe --db sales.db --arg 7 --arg 31.12.2026 --select "$ask" -o kept.srf && rowframe kept.srf --db sales.db --arg 1001,1003 --arg 1.1.2026 > kept.txt &&
    rowframe --db sales.db --arg 1001,1003 --arg 1.1.2026 --select "$ask" | cmp - kept.txt && echo $(sed 1d kept.txt | cut -f1 | sort | xargs).same""")
prints("a kept select takes the words that it was made with", "^Ben$", """
    rowframe --db members.db --arg ja --select 'select name from members where paid = :paid' -o kept.srf &&
    rowframe kept.srf --db members.db --arg nein""")
works("an argument that is declared as a text means what it is compared with", r'''
    sqlite3 shifts.db "create table v (id integer, day date, at time, price decimal(9,2), paid boolean);
        insert into v values (1, '2026-10-30', '17:00:00', 12.5, 1), (2, '2026-11-01', '18:00:00', 13.75, 0), (3, '2026-12-31', '19:30:00', 50, 1)"
    while IFS='|' read -r condition type argument ids; do
        echo "release 25; table(column=(type=long name=id dbname='id') retrieve=\"select id from v where $condition\" arguments=((\"x\", $type)))" >shifts.srf
        found=$(rowframe shifts.srf --db shifts.db --arg "$argument" | sed 1d | xargs)
        [ "$found" = "$ids" ] || { echo "$condition $type $argument: $found"; exit 1; }
    done <<'END'
day >= :x|string|2026-11-01|2 3
day >= :x|string|1.11.2026|2 3
price >= :x|string|13|2 3
price in (:x)|stringlist|12.5, 50|1 3
price in (:x)|numberlist|12,50, 13,75|1 2
paid = :x|string|yes|1 3
id = cast(:x as integer)|string|2|2
at >= :x|string|18.00|2 3
at >= :x|time|6.00 pm|2 3
time(at) = :x|string|6 pm|2
END''')
refuses("a day that the window would read otherwise", "2031-12-26 or 2026-12-31",
        "LC_ALL=ko_KR.UTF-8 rowframe --db sales.db --select 'select id from sales where sold > :day' --arg 26.12.31")
refuses("a select's arguments cannot be left out", "takes --arg <paid>", paid)

# What is refused, and why
refuses("no report", "cannot read", "rowframe missing.srf")
refuses("a broken report", "broken.srf:1:18: ", "rowframe broken.srf")
refuses("no database", "there is no database", "rowframe sales.srf --db missing.db")
refuses("rows without a database", "name one with --db", "rowframe sales.srf -o empty.pdf")
refuses("a database without a select", "no use for --db", "rowframe stored.srf --db sales.db")
refuses("an update without a database", "name one with --db", "rowframe stored.srf --update")
refuses("a password in sight", "seen by everybody", "rowframe sales.srf --db 'DSN=x; pwd = {a;b}'")
refuses("unknown property", "no answer", "rowframe sales.srf --describe 'title.text title.nonsense'")
works("unknown ending, before any work", "! rowframe stored.srf -o early.pdf -o x.doc && [ ! -e early.pdf ]")
refuses("a full disk", "could not write", "rowframe stored.srf >/dev/full")
refuses("a reader that has enough", "could not write to the standard output",
        "trap '' PIPE; rowframe --db days.db --select 'select a.day from days a join days b' | head -1")
works("a reader that leaves before the first row ends the select", """
    endless='with recursive n(i) as (select 1 union all select i + 1 from n) select count(*) from n'
    timeout 20 rowframe --db sales.db --select "$endless" | true; [ ${PIPESTATUS[0]} = 141 ]""")
works("the standard output is a file that never holds a part of the rows", """
    rows='with recursive n(i) as (select 1 union all select i + 1 from n where i < 5000) select'
    rowframe --db sales.db --select "$rows i from n" >all.txt && [ $(wc -l <all.txt) = 5001 ] &&
    ! rowframe --db sales.db --select "$rows iif(i = 4000, json('['), i) as i from n" >part.txt && [ ! -s part.txt ]""")
refuses("why a file was not written", "full.csv: No space left on device",
        "ln -s /dev/full full.csv && rowframe stored.srf -o full.csv")
for ending in "json", "csv":
    works(f"a link to a {ending} file stays one, also before there is a file",
          f"""mkdir far && ln -s far/real.{ending} link.{ending} &&
        for time in 1 2; do rowframe stored.srf -o link.{ending} && [ -L link.{ending} ] &&
        [ -s far/real.{ending} ] || exit 1; done""")
refuses("the database's own words", "no such table: nowhere",
        "sed -i 's/FROM sales/FROM nowhere/' sales.srf && rowframe sales.srf --db sales.db")
refuses("unknown option", "unknown option --nonsense", "rowframe sales.srf --nonsense")
refuses("an option that would not count", "--db is there twice", "rowframe sales.srf --db fees.db --db sales.db")
refuses("a wrong filter", "no condition", "rowframe sales.srf --db sales.db --filter 'amount >'")
refuses("no display", "there is no display", "rowframe sales.srf --db sales.db --show")
works("a page whose text no font can draw is a failure that tells which to install", """
    echo '<fontconfig><dir>/nowhere</dir><cachedir>fonts</cachedir></fontconfig>' >none.conf
    for ending in pdf png; do
        FONTCONFIG_FILE=$PWD/none.conf rowframe sales.srf --db sales.db -o textless.$ending 2>said && exit 1
        grep 'Install fonts.*fonts-dejavu-core' said && [ ! -e textless.$ending ] || exit 1
    done
    FONTCONFIG_FILE=$PWD/none.conf rowframe graphs.srf -o textless.html 2>said && exit 1
    grep 'Install fonts.*fonts-dejavu-core' said && [ ! -e textless.html ]""")
works("a script without a font leaves boxes and costs no other text", """
    rowframe --db sales.db --select "select '12 गली' as way" -o ways.pdf && pdftotext ways.pdf - | grep 12""")
works("half a set of pictures",
      "mkdir -p half/x-2.png; ! rowframe sales.srf --db sales.db -o half/x.png && [ ! -e half/x-1.png ]")
works("older pages stay when new ones fail", """rowframe sales.srf --db sales.db -o page.png && cp page-1.png first.png &&
    cp hills.png page-2.png && ! rowframe sales.srf --db sales.db -o page.png && cmp first.png page-1.png && [ -s page-3.png ]""")
works("a shorter report leaves no older page", """rowframe sales.srf --db sales.db -o page.png && count=$(ls page-*.png | wc -l) &&
    cp page-1.png page-$((count + 1)).png && rowframe sales.srf --db sales.db -o page.png && [ $(ls page-*.png | wc -l) = $count ]""")
works("nor does one that has a single page now, which leaves other reports alone", """
    rowframe sales.srf --db sales.db -o one.png && rowframe sales.srf --db sales.db --filter 'id = 1009' -o other-1.png &&
    [ -s one-2.png ] && rowframe sales.srf --db sales.db --filter 'id = 1009' -o one.png && ! ls one-*.png &&
    rowframe sales.srf --db sales.db -o one.png && [ ! -e one.png ] && rowframe sales.srf --db sales.db --filter 'id = 1009' -o one.png &&
    rowframe sales.srf --db sales.db --filter 'id = 1009' -o other.png && [ -s one.png ] && [ -s other-1.png ]""")
refuses("a photograph with a page's name stays", "holiday-2.png is no page",
        "cp hills.png holiday-2.png && rowframe sales.srf --db sales.db -o holiday.png")
refuses("no folder", "could not write", "rowframe sales.srf --db sales.db -o /nowhere/x.pdf")
says("a folder that is missing", "there is no folder /nowhere", "rowframe sales.srf --db sales.db -o /nowhere/x.pdf")
refuses("a database in the place of a report", "sales.db is a database: name it with --db", "rowframe sales.db")
says("which report, which database and why, in one line",
     "^rowframe: sales.srf: shop at 127.0.0.1:9: the rows could not be retrieved: .*Connection refused",
     "ROWFRAME_PASSWORD=x rowframe sales.srf --db 'Driver={PostgreSQL Unicode};SERVER=127.0.0.1;PORT=9;DATABASE=shop;UID=a'")
says("an address as database", r"no address like postgresql://\.\.\.,",
     "rowframe sales.srf --db postgresql://anna:secret@host/shop")
works("nothing of a login in another form is shown", """
    rowframe sales.srf --db '{"host":"x","password":"SECRET"}' 2>said; [ $? = 1 ] && grep 'no ODBC connection string' said &&
    ! grep SECRET said""")
for login, told in {"host=db user=anna password=SECRET": "no ODBC connection string",
                    "DSN=shop;UID=anna;PWD=top;SECRET": "Write that in braces",
                    "DSN=shop PWD=SECRET": "the database: the rows could not be retrieved",
                    "Driver=none;DATABASE=shop PWD=SECRET": "the database: the rows could not be retrieved",
                    "Driver=none;SERVER=anna:SECRET@127.0.0.1;UID=anna": "SERVER takes the host alone",
                    "PWD=SECRET postgresql://host/shop": "no ODBC connection string"}.items():
    works(f"nothing of a login is shown: {login}", f"""
        echo '{login}' >conn; ROWFRAME_PASSWORD=x rowframe sales.srf --db @conn 2>said && exit 1
        grep '{told}' said && ! grep SECRET said""")

# What is told about a report
says("a letter beside its definition, and its mistyped field", 'field "nme"', "rowframe letters/dear.srf -o dear.pdf")
says("a rule that is not carried out", "field GREETINGLINE .*, which is not carried out",
     "rowframe letters/greeting.srf -o dear.pdf")
works("a letter whose file ends in a zero is whole in a definition", """rowframe letters/ended.srf -o whole.srf &&
    rowframe whole.srf -o whole.pdf && pdftotext whole.pdf - | grep "Dear all" """)
refuses("a letter without its text", 'initial file "other.rtf" cannot be read', "rowframe letters/other.srf -o dear.pdf")
quoted = changed('s/^summary(height=450/summary(height="450"/')
says("the place of a mistake", r"^                   \^$", quoted)
says("the file of a mistake", r'^rowframe: sales.srf:5:16: incorrect syntax. "height" takes a whole number without quotes, not "450".$',
     quoted)
says("the place of a mistake in a request", r"^    title.x=1 nope.text=1$", changed("", "--modify 'title.x=1 nope.text=1'"))
refuses("an expression that does not compile, with its line", 'total, line 61: expression="totl.2" does not compile.*"totl"',
     changed("s/sum(amount for all)/totl*2/"))
says("a colour that is none", 'subtitle, line 22: color="#ff0000"', changed('/name=subtitle/,+1s/color="7303023"/color="#ff0000"/'))
says("a fault in the columns of a crosstab, once", 'color="red" does not compile.* 255 is red',
     """sed '/id=3 name=amount/,+1s/color="0"/color="red"/' crosstab.srf >red.srf && rowframe red.srf --db sales.db -o red.pdf""")
says("a word where a number stands", 'alignment="right".* 0 is left, 1 right', changed('/name=quantity_t/s/alignment="1"/alignment="right"/'))
refuses("a group by nothing", 'group 1, line 18: by="regoin" does not compile', changed('s/by=("region"/by=("regoin"/'))
says("a band's colour", 'color=.*does not compile.*"totl"', changed('s/^summary(/summary(color="0~tif(totl > 1, 1, 2)" /'))
says("a cut number", "amount: It is too narrow for [0-9]", changed("", "--modify amount.width=300"))
says("a cut text", 'subtitle: It is too small for ".*", which is cut', changed("", "--modify subtitle.width=300"))
says("a report without objects", "no object in any band", "rowframe guide/1-rows.srf --db sales.db -o rows.pdf")
quietly("a footer that is left out on purpose", "rowframe sales.srf --db sales.db -o none.pdf --modify rowframe.footer.height=0")
says("an object without height", "title: Its height is 0, so it is not shown", changed("", "--modify title.height=0"))
says("a form that begins in the margins", "title: It begins in the margin of the page, and is cut",
     changed("s/name=title band=header/name=title band=background/", "--modify 'title.x=-99 title.y=-99'"))
says("a band without height", "page_number: Its band has no height", changed("/^footer/d"))
says("a missing picture", "missing.png is missing",
     changed('$a bitmap(band=detail filename="missing.png" x="0" y="0" width="99" height="99")'))
says("an argument that is not declared", 'names an argument that .* declare: "n".$',
     changed("s/ FROM sales/ FROM sales WHERE id > :n/"))
says("fewer columns", "fewer columns", changed("s/, amount FROM/ FROM/"))
says("more columns", '"extra" is left out', changed("s/, amount FROM/, amount, 1 AS extra FROM/"))
says("columns in another order", '"product" goes into the column "customer"',
     changed("s/customer, product, sold, q/product, customer, sold, q/"))
says("values of a file that the definition does not save", '"region": the file has values',
     "sed -i 's/name=region dbname=\"region\" update=yes/name=region dbname=\"region\"/; s/tabsequence=20//' form.srf && "
     "printf 'name,region\\nZed,North\\n' > new.csv && rowframe form.srf --db sales.db --import new.csv --update")
for change, told in {'s/update="customers"/update="customer"/': 'no table "customer".*did you mean "customers"',
                     's/update="customers"/update="sales"/': 'rows come from "customers".* in "sales"',
                     "s/key=yes //": 'No column has key=yes.*"customers", "id"'}.items():
    says(f"a form that cannot save all: {change}", told, f"sed -i '{change}' form.srf && rowframe form.srf --db sales.db -o form.pdf")
quietly("a form that reads its table through a view", """sqlite3 sales.db 'create view people as select * from customers' &&
    sed -i 's/FROM customers/FROM people/' form.srf && rowframe form.srf --db sales.db -o form.pdf""")
says("columns that do not fit", '"region", does not fit.*"id"', changed("s/SELECT id, region/SELECT region, id/"))
says("sheets across", "title: It reaches beyond the paper", changed("", "--modify title.width=9000"))
quietly("sheets across are gone with what needed them", changed("", "--modify title.width=9000 --modify title.width=4500"))
says("a filter of the definition", 'The filter "totl > 1".*"totl"', changed('s/ sort=/ filter="totl > 1" sort=/'))
for word in "filter", "sort":
    refuses(f"a {word} of the report that does not compile", 'did you mean "amount"', changed(f's/ sort=.*"/ {word}="amunt"/'))
refuses("a column by the beginning of its name", 'did you mean "amount__"',
        """rowframe --db sales.db --select 'select amount as "Amount €" from sales' --modify amount.color=255 -o red.pdf""")
either = "region = 'North' or region = 'South' and amount > 900"
says("a filter that SQL reads otherwise", "write: region = 'North' or \\(region = 'South' and amount > 900\\)",
     changed("", f'--filter "{either}"'))
works("a filter with its own parentheses",
      changed("", f'--filter "({either.replace(" and", ") and")}" 2>&1 | (! grep "left to right")'))
scattered = """sed -i 's/ sort="[^"]*"//; s/BY region, customer, sold/BY sold/' sales.srf && rowframe sales.srf --db sales.db -o sales.pdf"""
says("groups whose rows do not stand together", 'group 1 do not.*comes back later.*sort="region a"', scattered)
quietly("groups whose rows the user has put together", scattered + " --sort 'region a'")
says("a list that knows none of the values", "The list customers has none of its values.*has another type",
     "sed -i 's/datacolumn=id/datacolumn=name/' orders.srf && rowframe orders.srf --db sales.db -o orders.pdf")
says("a total that is forgotten", r'Write "sum\(quantity \* price for all\)"',
     """(sed 's/^summary(height=0/summary(height=30/' orders.srf
        echo 'compute(band=summary expression="quantity * price" x="0" y="0" width="90" height="20")') >last.srf && rowframe last.srf --db sales.db -o last.pdf""")
says("a day that hides a time", '"at" is a date, and the database has a time there', """sqlite3 moments.db "create table t (id integer primary key, at timestamp)"
    printf %s "release 25; detail(height=30) table(column=(type=long name=id dbname='id' key=yes) column=(type=date name=at dbname='at' update=yes)
        retrieve='select id, at from t' update='t') column(band=detail id=2 x='0' y='0' width='90' height='20')" >moments.srf && rowframe moments.srf --db moments.db""")
for edit, told in ("checkbox.text='Here' checkbox.on='Y' checkbox.off='N'", 'town: The database has "Hull", which is neither checkbox.on="Y".*without a tick'), \
                  ("radiobuttons.columns=2", 'town: The database has "York", and no button stands for it: values="Hull/Kiel/"'):
    says(f"a choice that does not know what is stored: {edit[:5]}", told, f"""sqlite3 towns.db "create table t (town varchar(9)); insert into t values (null), (''), ('Hull'), ('York')"
        printf %s "release 25; detail(height=30) table(column=(type=char(9) name=town dbname='town' values='Hull/Kiel/') retrieve='select town from t')
            column(band=detail id=1 x='0' y='0' width='90' height='20' {edit})" >towns.srf && rowframe towns.srf --db towns.db -o towns.pdf""")
nobody = """sqlite3 sales.db "update sales set region = null where id = 1087" && rowframe sales.srf --db sales.db --filter "region not in ('North')%s\""""
says("a filter that keeps rows without a value", r"rows: 1\). .*add: and not isNull\(region\)", nobody % "")
works("a filter that leaves out rows without a value", nobody % " and not isNull(region)" + " 2>&1 | (! grep warning)")
says("an unknown name in a filter", 'Nothing is called "totl"', changed("", "--filter 'totl > 1'"))
says("an unknown name in a sort", 'Nothing is called "totl"', changed("", "--sort 'region a, totl d'"))
says("a range without pages", 'page range "7-9" has none of the 3 pages',
     changed("", "--modify \"rowframe.print.page.range='7-9'\""))
says("a message under its own title", "^rowframe: stored.srf: XML Web Rowframe Error: Resource.*css",
     "rowframe stored.srf --describe rowframe.data.xhtml")

# Pages for a select
customers = "--db sales.db --select 'select region, customer, sold, amount from sales'"
refuses("a chart whose column gets a format", "The axis of the chart has .gr_1.values.dispattr.format",
        """rowframe --db sales.db --style graph --select 'select region, amount from sales' --modify "amount.format='0'" -o chart.pdf""")
prints("a file into a pipe", "^142453.60$", "rowframe sales.srf --db sales.db -o -.json | python3 -c 'import json, sys; print(\"%.2f\" % sum(row[\"amount\"] for row in json.load(sys.stdin)))'")
refuses("pages into a pipe", "only one can be passed on", "TMPDIR=$PWD/pipes; export TMPDIR; mkdir pipes; rowframe sales.srf --db sales.db -o -.png | cat; exit 1")
refuses("two files into a pipe", "only one file can be passed on", "rowframe sales.srf --db sales.db -o -.json -o -.pdf | cat; exit 1")
refuses("a pipe that finds no room", "could not keep what --import reads", "trap '' XFSZ; ulimit -f 1; seq 99999 | rowframe regions.srf --import -.csv -o r.json")
works("a pipe leaves no file", "export TMPDIR=$PWD/pipe; mkdir pipe; rowframe sales.srf --db sales.db -o -.pdf | pdftotext - - | grep -c Aurora && ! ls pipe | grep rowframe")
prints("rows from a pipe, and on into another", '"region": ?"South"', "cat new.csv | rowframe regions.srf --import -.csv -o -.json | cat")
prints("a database without a file", "^Ann\t5$", "rowframe --db :memory: --select \"select 'Ann' as name, 5 as n\"")
prints("a report from a select", '142,453.60|"Q~1"', f"""rowframe {customers} --group-by REGION --title '"Q~1"' -o made.pdf &&
    pdftotext -layout made.pdf made.txt && grep -o '"Q~1"' made.txt | sed 1q && grep -o 142,453.60 made.txt | sed 1q""", times=2)
pairs = "rowframe --db sales.db --select 'select * from sales a join sales b on a.id = b.id + 1' -o wide.pdf"
quietly("a wide select takes one sheet across", f"{pairs} --title Pairs -o wide.srf")
works("a wide select's definition gives the same pages",
      f"""{pairs} -o wide.srf && rowframe wide.srf --db sales.db -o again.pdf &&
    cmp <(pdftoppm -r 60 wide.pdf) <(pdftoppm -r 60 again.pdf)""")
for style in ("group --group-by region", "crosstab"):
    prints(f"a long format has its room, also in totals: {style}", r"142,453\.60 EUR$", f"""rowframe --db sales.db --style {style} -o euro.pdf \\
        --select 'select region, product, amount from sales' --modify "amount.format='#,##0.00 EUR'" && pdftotext -layout euro.pdf -""")
quietly("a wide select takes one sheet across in groups", f"{pairs} --group-by 2 --total none")
says("a total that is missing says why", "No total of discount: one row of bills may stand in several lines",
     """sqlite3 sales.db "create table bills (id integer primary key, discount integer); create table lines (bill integer references bills, pieces integer);
    create view billed as select b.*, l.* from bills b join lines l on l.bill = b.id" &&
    rowframe --db sales.db --select 'select id, discount, pieces from billed' --group-by id -o bills.pdf""")
works("letters can be read in a page of 14 columns",
      pairs + """ && pdftotext -bbox wide.pdf - | awk -F'"' '/<word/ { if ($8 - $4 < 7) exit 1 }'""")
quietly("letters can be read in a page of 16 columns with amounts", """rowframe --db sales.db -o amounts.pdf \\
    --select "select customer, 'a remark' as remark$(printf ', amount * 7 as month_%s' {1..13}), id from sales" """)
prints("totals of what can be added up, and whose", "^ *Total North  *55,375.60$", """rowframe --db sales.db -o totals.pdf \\
    --select 'select region, id, amount, 0.19 as vat_rate from sales' --group-by region && pdftotext -layout totals.pdf -""")
prints("a level for each group", "Total Aurora Trading  *15,922.60|Total North  *55,375.60",
       """rowframe --db sales.db -o levels.pdf \\
    --select 'select region, customer, amount from sales' --group-by 'region, customer' &&
    pdftotext -layout levels.pdf -""", times=2)
prints("a chart with a dot for each row adds up nothing", "^Amount$",
       "rowframe --db sales.db --style graph --select 'select quantity, amount from sales' --modify gr_1.graphtype=14 "
       "--describe gr_1.values.label")
prints("an open tree", "Standing desk  *[1-9]",
       """rowframe --db sales.db --select 'select region, customer, product, amount from sales' \\
    --style tree --group-by 'region, customer' -o tree.pdf && pdftotext -layout tree.pdf -""")
prints("as many decimals in each row, and few of an endless fraction", r" [0-9,]*\.[0-9]{2}  *0\.[0-9]{4}  *[0-9]*\.[0-9]{2}$",
       """rowframe --db sales.db -o mean.pdf \\
    --select 'select region, avg(amount) as mean, avg(quantity) / 100 as share, max(id) * 0.125 as fee from sales group by region' &&
    pdftotext -layout mean.pdf -""", times=3)
prints("a declared boolean is an answer, without a total", "^Yes$|^No$|^Total|^1,Ann",
       """rowframe --db members.db --select 'select paid, name from members' \\
    --group-by paid -o members.pdf -o members.csv && pdftotext members.pdf - && cat members.csv""", times=3)
prints("answers and keys have no total in a table whose name has a blank", "^ 1 1002 Yes 5 5$|^Total 1001 11$|^Total 11$",
       """rowframe --db members.db \\
    --group-by bill -o fees.pdf --select 'select *, fee as amount from "paid fees"' && pdftotext -layout fees.pdf - | tr -s ' '""", times=3)
prints("pictures and the like are counted, not spelled", "^5,000 bytes$",
       "rowframe --db members.db --select 'select name, zeroblob(5000) as photo from members' -o bytes.pdf && "
       "pdftotext bytes.pdf -", times=2)
quietly("a name twice", "rowframe --db sales.db --select 'select amount, id as amount from sales' -o twice.pdf")
works("a long text is not cut",
      """rowframe --db sales.db --select "select 1 as n, replace(hex(zeroblob(40)), '00', 'word ') || 'end' as note" -o long.pdf &&
    [ $(pdftotext -raw long.pdf - | grep -c word) != 1 ]""")
for style in "tabular", "grid", "form", "label", "tree", "style(type=grid) text(color=255)":
    quietly(f"style {style}", f"rowframe {customers} --style '{style}' --group-by 1 -o style.pdf")
area = "region || ' and all the places around it"
prints("the totals of a tree leave its long headings whole", "^North and all the places around it$",
       f"""rowframe --db sales.db --style tree --group-by area -o tree.pdf --select "select {area}' as area, quantity, amount from sales" &&
    pdftotext tree.pdf -""")
prints("a total does not repeat a long heading", "^ *Total *[0-9]|^ *Grand Total *[0-9]",
       f"""rowframe --db sales.db --group-by area -o group.pdf \\
    --select "select {area}, as far as people from there go shopping' as area, sold, amount from sales" &&
    pdftotext -layout group.pdf -""", times=4)
prints("columns stand apart under whole names", r"^Q&A\| *Amount R&D\| *1,743.00 11/2/2026\|",
       """rowframe --db sales.db --select 'select amount, sold as "R&D" from sales' \\
    --style tabular --title 'Q&A' -o apart.pdf && pdftotext -layout apart.pdf - | tr -s ' ' | tr '\\n' '|'""")
members = "rowframe --db members.db --describe rowframe.table.columns --select"
prints("a moment below many days keeps its time", "^2026-01-03 10:20:30$",
       "rowframe --db days.db --select 'select day from days union all select hour from hours'")
prints("of two tables the shorter names", "^who.fee.paid_fees_paid.members_paid$",
       f"""{members} 'select m.name as who, f.fee, f.paid, m.paid from "paid fees" f, members m'""")
prints("of two tables the shorter names, also when the others only take part", "^who.fees$",
       f"""{members} 'select m.name as who, sum(f.fee) as fees from "paid fees" f, members m group by m.name'""")
prints("a name that begins with the table's", "^paid.members_name$",
       f"{members} 'select paid, name as members_name from members'")
count = "rowframe --db members.db --update --select 'select count(*) as n from members'"
refuses("rows that cannot be saved are not imported first", "whole primary key", f"{count} --import answers.csv")
prints("a select may have functions that write, and nothing to save", "^n 2$", f"{count} | xargs")
prints("decimals have a point where the region has a sign of its own", "^249.00$",
       "LC_ALL=fa_IR.UTF-8 rowframe --db sales.db --select 'select price from orders where id = 501'")
prints("a page has its words in the language of its reader", "^Ja$|^Nein$|^Gesamtsumme|^Seite 1 von 1$|Suma: Amount$|^Strona 1 z 1$|^1002 yhteensä$",
       """LC_ALL=de_DE.UTF-8 rowframe --db members.db --group-by "member, paid" -o words.pdf \\
    --select 'select member, paid, fee as amount from "paid fees"' && pdftotext words.pdf - &&
LC_ALL=pl_PL.UTF-8 rowframe --db members.db --style crosstab -o words.pdf \\
    --select 'select member, paid, fee as amount from "paid fees"' && pdftotext words.pdf - &&
LC_ALL=fi_FI.UTF-8 rowframe --db members.db --group-by member -o words.pdf \\
    --select 'select member, fee as amount from "paid fees"' && pdftotext words.pdf -""", times=7)
prints("pages in Hebrew begin at the right, for eyes and ears", "DIR=RTL.*<TH.* DIR=AUTO>אזור<.*>סכום<",
       """rowframe --db sales.db -o hebrew.html \\
    --select 'select region as "אזור", amount as "סכום" from sales' && tr -d '\\n' <hebrew.html""")
prints("letters begin at the right where people read so", "rtlpar",
       "LC_ALL=he_IL.UTF-8 rowframe --db sales.db --select 'select region from sales' --style richtext -o letter.srf && "
       "cat letter.srf")
refuses("an unknown group", "only region, customer, sold, amount", f"rowframe {customers} --group-by town")
refuses("an unknown style", "the styles are", f"rowframe {customers} --style fancy")
refuses("a title has its place in a style string", r"title\('", f"rowframe {customers} --style 'style(type=grid)' --title Sales")
refuses("a wrong select", "no such column: town", "rowframe --db sales.db --select 'select town from sales'")
refuses("what gives no columns does not run", "gives no columns", "rowframe --db listed.db --update --select 'delete from t'")
prints("what gives no columns changes nothing", "^1$",
       "! rowframe --db listed.db --update --select 'delete from t' && rowframe --db listed.db --select 'select count(*) as n from t'")
deleting = "rowframe --db listed.db --select 'delete from t returning *'"
refuses("who only looks changes nothing", "Add --update", deleting)

# Crosstabs and graphs of a select
crosstab = "rowframe --db sales.db --style crosstab"
prints("a crosstab from a select has its title and whole headings", r"^Pieces\|.*Office Standing Grand Total\| lamp chair desk\|",
       f"{crosstab} --select 'select region, product, quantity from sales' --title Pieces -o across.pdf && "
       f"pdftotext -layout across.pdf - | tr -s ' ' | sed 4q | tr '\\n' '|'")
quietly("a crosstab's sheet is as wide as it needs",
        f"{crosstab} --select 'select region, quantity > 5 as many, amount from sales' --title Sales -o narrow.pdf")
quietly("a crosstab's sheet is as wide as long names need",
        f"""{crosstab} -o long.pdf --select "select region, customer || ' and all the others of them' as friends, amount from sales" """)
prints("a crosstab has the average of measures", r"Grand Total  *1\.[0-9][0-9]  *1\.[0-9][0-9]  *1\.[0-9][0-9]$",
       f"{crosstab} --select 'select region, quantity > 5 as many, id % 4 as price from sales' -o prices.pdf && "
       f"pdftotext -layout prices.pdf -")
works("a crosstab has the names of its rows on every sheet",
      f"""{crosstab} --select 'select region, sold, amount from sales' -o days.pdf &&
    pages=$(pdfinfo days.pdf | sed -n 's/^Pages: *//p') && [ $pages -gt 2 ] &&
    [ $(pdftotext -raw days.pdf - | grep -c '^North') = $pages ]""")
prints("a crosstab is turned when it has too many keys, so that its totals are of everything", "^Grand Total 200 200 400$",
       f"""{crosstab} -o many.pdf \\
    --select 'with recursive n(i) as (select 1 union all select i + 1 from n where i < 400)
        select i % 2 as side, i as day, count(*) as pieces from n group by 1, 2' &&
    pdftotext -layout many.pdf - | tr -s ' '""")
prints("a crosstab has whole names of what makes its columns", "What Comes Across", f"""{crosstab} -o names.pdf \\
    --select 'select id % 2 as a, id % 3 as b, id % 2 as what_comes_across, 1 as n from sales' &&
    pdftotext -layout names.pdf -""")
refuses("a crosstab of too few columns", "rows, columns and a value", f"{crosstab} --select 'select region, amount from sales'")
graph = "rowframe --db sales.db --style graph --select"
takings = f"{graph} 'select region, amount from sales' --title Takings -o graph.pdf"
works("a graph from a select",
      f"{takings} && pdftotext graph.pdf graph.txt && grep Takings graph.txt && grep North graph.txt && grep '000$' graph.txt")
prints("a graph has the program's colours", "0.188 0.408 0.659 rg", f"{takings} && qpdf --qdf graph.pdf -")
prints("a graph's axes bear the headings", "^Sum of gross & net$",
       f"""{graph} 'select sold, amount as "gross & net" from sales' --describe gr_1.values.label""")
pieces = f"{graph} 'select region, id, quantity, amount from sales'"
prints("a graph has a series for each column of numbers", "^'Quantity', 'Amount'$", f"{pieces} --describe gr_1.series")
prints("a graph has one for those that are named", r"^sum\(quantity for graph\)$",
       f"{pieces} --total quantity --describe gr_1.values")
prints("a graph has the average of measures", r"^avg\(price for graph\)$",
       f"{graph} 'select region, amount / quantity as price from sales' --describe gr_1.values")
prints("a graph has months in the order of the year", "^month February March April$", f'''{graph} \\
    "select column1 as month, column2 as amount from (values ('April', 4), ('February', 2), ('March', 3))" -o months.csv && cut -d, -f1 months.csv | tr -d '\\r' | xargs''')
prints("a graph has the months of a database's groups in the order of the year", "^month March April May$", f'''{graph} \\
    "select column1 as month, sum(column2) as amount from (values ('April  ', 4), ('May    ', 2), ('March  ', 3))
     group by length(trim(column1)), column1" -o groups.csv && cut -d, -f1 groups.csv | tr -d '\\r' | xargs''')
for what, rows, sql, order in (
        ("groups by name, whichever the database finds first", "('Xray', 1), ('Bandage', 2)",
         "sum(column2) as n from rows group by length(column1), column1", "Bandage Xray"),
        ("what a union puts below its groups there", "('Xray', 1), ('Bandage', 2)",
         "sum(column2) as n from rows group by 1 union all select 'All', 3", "Bandage Xray All"),
        ("the months of stored rows in the order of the year", "('March', 1), ('May', 2), ('April', 3)",
         "column2 as n from rows", "March April May"),
        ("a business year as it was stored", "('November', 1), ('January', 2), ('February', 3)",
         "column2 as n from rows", "November January February")):
    prints(f"a graph has {what}", f"^name {order}$",
           f"""{graph} "with rows as (values {rows}) select column1 as name, {sql}" -o order.csv &&
               cut -d, -f1 order.csv | tr -d '\\r' | xargs""")
prints("a graph sorts by the totals that it shows", "^name Cat Dog$", f"""{graph} "with rows as (values ('Dog', 5), ('Cat', 4), ('Cat', 3))
    select column1 as name, column2 as fee from rows" --total fee --sort 'fee d' -o fees.xlsx && unzip -p fees.xlsx xl/worksheets/sheet1.xml |
    grep -o 'A[0-9]"[^/]*<t>[^<]*' | sed 's/.*>//; s/Name/name/' | xargs""")
prints("a crosstab has months in the order of the year", "^region March April North 3 4$", '''rowframe --db sales.db --style crosstab --select \\
    "select column1 as region, column2 as month, column3 as amount from (values ('North', 'April', 4), ('North', 'March', 3))" -o months.srf && rowframe months.srf --db sales.db | xargs''')
prints("a graph of a year's days is marked by months", "^mmm$", f'''{graph} \\
    "with recursive d(day) as (select date('2026-01-01') union all select date(day, '+1 day') from d where day < '2026-12-31') select day, 1 as n from d" --describe gr_1.category.dispattr.format''')
prints("a graph has its dates in their order", r'^"?1\b', f"{graph} 'select sold, amount from sales' --describe gr_1.category.sort")

prints("a workbook of a graph has what was drawn", "^4$", f"""{graph} 'select id % 3 as third, amount from sales' -o drawn.xlsx &&
    unzip -p drawn.xlsx xl/worksheets/sheet1.xml | grep -o '<row ' | wc -l""")

prints("averages that lie close together have the places that tell them apart", "^hell +1.053$", """rowframe --db sales.db -o near.pdf --select \\
    "select column1 as beer, avg(column2) as gravity from (values ('hell', 1.0521), ('hell', 1.0532), ('stout', 1.0641), ('stout', 1.0653)) group by 1" &&
    pdftotext -layout near.pdf -""")
prints("a page has the hundredths of a race", "^Ann +00:00:40.97$", """sqlite3 race.db "create table race(name varchar(9), swum time); insert into race values ('Ann', '00:00:40.97')" &&
    rowframe --db race.db --select "select * from race" -o race.pdf && pdftotext -layout race.pdf -""")
prints("the numbers of a workbook's column end at one place in LibreOffice", "^3$", """rowframe --db sales.db -o ends.xlsx --select \\
    "select 11 as a, 2.25 as b, 33.125 as c, null as d from sales union all select 11, 2.25, 33.125, 7.5 from sales" &&
    soffice -env:UserInstallation=file://$PWD/profile --headless --convert-to pdf ends.xlsx >office.log 2>&1 &&
    pdftotext -bbox ends.pdf - | grep -E '>(11|2.25|33.125)<' | sed 's/.*xMax="\\([^"]*\\)" yMax="[^"]*">/\\1 /' | sort -u | wc -l""")
works("rows that go into a workbook as they come look as on a page, whose last row may decide", """
    many="with recursive n(i) as (select 1 union all select i + 1 from n where i < 1200)
        select i, iif(i < 900, i, i / 8.0) as share, iif(i < 900, 1990, i) as founded, i as year, iif(i < 900, null, 'x') as note from n"
    mkdir alone page && rowframe --db sales.db -o alone/x.xlsx --select "$many" && rowframe --db sales.db -o page/x.xlsx -o page.csv --select "$many" &&
    for each in alone page; do unzip -p $each/x.xlsx >$each.txt; done; cmp alone.txt page.txt && grep -q '#,##0.00' page.txt""")
works("rows of a kept definition go into files as they come, and these are as ever", """
    rowframe --db days.db --select 'select rowid as n, day, rowid / 8.0 as share from days' -o kept.srf &&
    echo 'compute(name=twice band=detail expression="n * 2" x="0" y="0" width="900" height="381" format="#,##0")' >>kept.srf &&
    for type in csv json xlsx; do
        rowframe kept.srf --db days.db -o alone.$type && rowframe kept.srf --db days.db -o whole.$type -o two.srf || exit 1
        for each in alone whole; do [ $type = xlsx ] && unzip -p $each.xlsx xl/worksheets/sheet1.xml xl/styles.xml >$each.$type.xml
            mv $each.$type.xml $each.$type 2>&-; done; cmp alone.$type whole.$type || exit 1; done; grep -q 4000 whole.xlsx""")
number = """echo 'release 25; table(column=(type=decimal(30) name=n dbname="n")) data(%s)' >n.srf && rowframe n.srf -o n.xlsx"""
quietly("a workbook of an average", number % "12345678901.3333333333333333")
quietly("a workbook of a long number, which is a text there", number % "12345678901234567")
says("a workbook that cannot hold all digits", "numbers lost the digits", number % "123456789012345678.25")
prints("two long numbers stay two in a workbook", "123456789012345678<|123456789012345679<",
       """rowframe --db new.db --select 'select 123456789012345678 as n union select 123456789012345679' -o long.xlsx &&
    unzip -p long.xlsx xl/worksheets/sheet1.xml | tr '/' '\\n'""", times=2)
prints("a workbook is the page: without what is hidden, with its headings, its totals, and buttons that filter",
       "^Where,Amount$|^Total,11$|autoFilter ref=.A1:B3.|_FilterDatabase",
       """rowframe --db members.db --select 'select member as place, paid, fee as amount from "paid fees"' --total amount \\
    --modify "paid.visible=0 place_t.text='Where'" -o page.xlsx && soffice -env:UserInstallation=file://$PWD/profile --headless --convert-to csv page.xlsx >office.log 2>&1 &&
    tr -d '"' <page.csv && unzip -p page.xlsx xl/worksheets/sheet1.xml xl/workbook.xml | tr '>' '\\n'""", times=4)
prints("a workbook of groups has each total below its column, and headings as Poles write them", "^Kwota netto<|^Razem<|^SUBTOTAL.109,C2:C3.<",
       """LC_ALL=pl_PL.UTF-8 rowframe --db members.db --group-by member --select 'select member, part, fee as kwota_netto from "paid fees"' -o groups.xlsx &&
    unzip -p groups.xlsx xl/worksheets/sheet1.xml | tr '>' '\\n'""", times=3)
says("hidden columns are in the files of rows", "rows.csv has fee, too, which the page hides",
     """rowframe --db members.db --select 'select * from "paid fees"' --modify fee.visible=0 -o rows.csv""")

# Reports in reports
prints("a composite", "Page 3 of 3", "rowframe nested/composite.srf --db sales.db -o year.pdf && pdftotext year.pdf -")
days = """report(band=detail name=days dataobject="days" x="0" y="102" width="680" height="6" height.autosize=yes
    slideup=allabove newpage=yes)""".replace("\n", "\\\n")
works("a wide child leaves no empty sheets beside the others", f"""
    rowframe --select 'select product, sold, amount from sales' --style crosstab --db sales.db -o nested/days.srf
    sed -i '/^report(band=detail name=customers/i {days}' nested/composite.srf
    rowframe nested/composite.srf --db sales.db -o year.pdf 2>&1 | grep 'days: It reaches' &&
    ! pdftotext year.pdf - | tr '\\f' '\\001' | tr -d ' \\n' | grep $'\\001\\001'""")
refuses("a composite has no rows to save", "no rows of its own", "rowframe nested/composite.srf --db sales.db -o year.csv")
prints("customers that keep together", "Casa Verde",
       "CV_NoPageBreakForNestedReport=1 rowframe nested/customers.srf --db sales.db -o whole.pdf && "
       "pdftotext -f 2 -l 2 whole.pdf -")
refuses("a composite without its database", "transaction", "rowframe nested/composite.srf -o year.pdf")
refuses("a child whose select fails", "no such table: nowhere",
        "sed -i 's/FROM sales/FROM nowhere/' nested/sales_of_customer.srf && "
        "rowframe nested/composite.srf --db sales.db -o year.pdf")
works("a file stays where a nested report is missing or stands in itself", """
    for name in missing itself; do
        echo 'release 25; detail(height=100) table(column=(type=long name=id dbname="id")) data(1, 2)
            report(band=detail name=inside dataobject="'$name'" x="0" y="0" width="90" height="90")' >itself.srf
        for ending in pdf png; do
            echo old >old.$ending; rowframe itself.srf -o old.$ending; [ $? = 1 ] && [ "$(cat old.$ending*)" = old ] || exit 1
        done
    done""")
refuses("a missing child", "Load of the nested report sales_of_customer",
        "rm nested/sales_of_customer.srf && rowframe nested/customers.srf --db sales.db -o year.pdf")

# Reports of strangers
refuses("a composite calls no service that nobody has agreed to", "if you agree .*, add --service 127.0.0.1:",
        with_service + "rowframe theirs/composite.srf -o theirs.pdf")
refuses("consent is for the host that is really called", "if you agree .*, add --service 127.0.0.1:", with_service +
        "sed -i 's|\\(http://[^/]*\\)/|\\1?@shop.example/|' theirs/*.srf && grep -rq '?@shop.example' theirs && "
        "rowframe theirs/composite.srf --service shop.example -o theirs.pdf")
prints("what a report file brings along is seen", 'webservice=.*method="items"',
       with_service + "rowframe theirs/composite.srf --service $host -o theirs.kvr && rowframe theirs.kvr -o look.srf && cat look.reports.txt")
reader = """printf 'PWD=swordfish\\n' >login.txt; cat >reader.srf <<'END'
release 25; detail(height=80) table(column=(type=char(40) name=n dbname="n")) data("a")
compute(band=detail name=c x="0" y="0" width="700" height="80" expression="profilestring('login.txt', '', 'PWD', 'without')")
END
"""
says("a report reads no settings unasked", "does without the settings in .*/login.txt.* add --settings login.txt", reader +
     "rowframe reader.srf -o reader.pdf && pdftotext reader.pdf - | grep -q without || echo read >&2")
prints("a report reads settings that it may read", "^swordfish$", reader +
       "rowframe reader.srf --settings login.txt -o reader.pdf && pdftotext reader.pdf -")
prints("no message makes the terminal do anything", r"^warning.* a \[31m is missing", r"""
    printf 'release 25; detail(height=20) table(column=(type=char(9) name=n dbname="n")) data("a")
    bitmap(band=detail name=b filename="a\033[31m" x="0" y="0" width="9" height="9")' >colour.srf
    rowframe colour.srf -o colour.pdf 2>&1 | sed 's/^rowframe: //; s/colour.srf: b: The picture //'""")
spying = """printf 'release 25; detail(height=20) table(column=(type=char(9) name=n dbname="n")) data("a")
    bitmap(band=detail name=b filename="https://shop.example/a.png" x="0" y="0" width="9" height="9")' >spying.srf
    rowframe spying.srf -o spying.html """
says("a web page tells nobody who looks at it", "shows no pictures from shop.example.* add --service shop.example", spying)
prints("a web page fetches what it may", "default-src [^;]* https://shop.example; script-src 'none'",
       spying + "--service shop.example && cat spying.html")
works("a web page leads nobody elsewhere by itself", r"""
    { printf 'release 25; detail(height=20) table(column=(type=char(0) name=n dbname="n"))
    column(band=detail id=1 x="0" y="0" width="900" height="9" html.valueishtml="yes") data('
    for row in $(seq 3000); do printf '"<b>%s</b><MeTa http-equiv=refresh content=0;url=//shop.example>",' $row; done
    echo '"")'; } >away.srf
    rowframe away.srf -o away.html && grep -q '<b>3000</b>' away.html && [ "$(grep -oi '<meta http-equiv' away.html | wc -l)" = 1 ]""")
refuses("a report calls no service unasked", "if you agree .*, add --service 127.0.0.1:", with_service + "rowframe things.srf -o things.pdf")
works("a report that is printed publishes no page", r"""
    mkdir published; cat >publisher.srf <<'END'
release 25; detail(height=80) table(column=(type=char(40) name=style dbname="style"))
cssgen(publishPath="published") jsgen(publishPath="published")
compute(band=detail name=page x="0" y="0" width="700" height="80" expression="describe('rowframe.data.xhtml') + 'printed'")
data("a")
END
    rowframe publisher.srf -o publisher.pdf && pdftotext publisher.pdf - | grep printed && [ -z "$(ls published)" ]""")
works("what a report names may be a pipe, a device or a file without end", """
    (ulimit -v 4000000; rowframe --version) 2>/dev/null && ulimit -v 4000000 # which the sanitizers do not bear
    mkfifo pipe && for file in $PWD/pipe /dev/zero /proc/self/pagemap; do
        sed "s|FILE|$file|g" theirs/files.srf >files.srf && timeout 20 rowframe files.srf -o files.pdf || exit 1
        sed "s|other.rtf|$file|" letters/other.srf >letter.srf
        (timeout 20 rowframe letter.srf -o letter.pdf || true) 2>&1 | grep 'initial file' || exit 1
    done""")

works("rows without end are a failure where memory has one", r"""
    (ulimit -v 4000000; rowframe --version) 2>/dev/null || exit 0 # the sanitizers do not bear it
    cat >endless.srf <<'END'
release 25; detail(height=20) table(column=(type=long name=n dbname="n") column=(type=char(0) name=s dbname="s")
retrieve="with recursive r(n) as (select 1 union all select n + 1 from r) select n, 'that takes room ' || n as s from r")
END
    ulimit -v 500000; timeout 60 rowframe endless.srf --db sales.db -o endless.pdf 2>said; [ $? = 1 ] && grep 'Out of memory' said""")
works("a picture that finds no memory is a failure, and the program ends", r"""
    (ulimit -v 4000000; rowframe --version) 2>/dev/null || exit 0 # the sanitizers do not bear it
    /usr/bin/python3 - <<'END'
import struct, zlib
part = lambda kind, data: struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
lines = zlib.compressobj(1)
open("wall.png", "wb").write(b"\x89PNG\r\n\x1a\n" + part(b"IHDR", struct.pack(">2I5B", 8000, 6200, 8, 2, 0, 0, 0)) +
    part(b"IDAT", b"".join(lines.compress(bytes(24001)) for _ in range(6200)) + lines.flush()) + part(b"IEND", b""))
END
    sed 's/^bitmap.*/bitmap(band=header filename="wall.png" x="0" y="0" width="99" height="99")/' invoice/invoice.srf >wall.srf
    ulimit -v 300000; timeout 60 rowframe wall.srf --db sales.db -o wall.pdf 2>said; [ $? = 1 ] && grep 'Out of memory' said""")

# Files of others, which only root can make
somebody = "setpriv --reuid 1001 --regid 1002 --clear-groups"
if subprocess.run(f"{somebody} test -x {programs}/rowframe", shell=True, capture_output=True).returncode == 0:
    for kind in "csv", "json", "pdf", "srf", "xml":
        theirs = (f"mkdir closed && cp sales.srf sales.db closed && chmod 644 closed/* && "
                  f"echo theirs >closed/a.{kind} && chown 1001:1002 closed/a.{kind} && ")
        prints(f"a saved {kind} keeps its owner", "^1001:1002$",
               f"{theirs} rowframe sales.srf --db sales.db -o closed/a.{kind} && stat -c %u:%g closed/a.{kind}")
        works(f"a {kind} is saved in a closed folder",
              f"{theirs} {somebody} rowframe closed/sales.srf --db closed/sales.db -o closed/a.{kind} && "
              f"! grep theirs closed/a.{kind}")

# Hosts
if (programs / "example-host").exists():
    prints("a host in C", "Sales by region", "example-host sales.srf sales.db host.pdf >&2 && pdftotext host.pdf -")
    prints("charts from C", r"North \(FF0000\): apples=1 pears=12 South.* 2026=1.5", "example-chart | tr '\\n' ' '")
if "ROWFRAME_NO_PYTHON" not in os.environ: # the sanitizers want to be loaded before Python is
    nested = f"""rowframe sites.srf --db jobs.db -o work.kvr && QT_QPA_PLATFORM=offscreen python3 -B - <<'END' &&
import rowframe
rf = rowframe.Library("{programs}/librowframe.so", "{source}/include")
sites = rf.rfLoadFile("work.kvr", None)
window = rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, sites)
rf.rfLoadData("work.kvr", window)
for site in 1, 2:
    jobs = rowframe.Report(rf, rf.CreateExternalFunctions().AcquireNestedInstance(sites, "jobs", site)[0])
    jobs.note[1] = "mended"
rf.rfSetFilter(window, "name > 'O'"), rf.rfSaveAs(window, "work.kvr", 12, 0)
END
"""
    refuses("what is changed in nested reports is not thrown away", "2 changed rows that nobody has saved",
            nested + "rowframe work.kvr --db jobs.db -o work.kvr")
    prints("what is changed in nested reports is saved", "^roof mended gate mended wall$", nested +
           """rowframe work.kvr --db jobs.db --update -o work.kvr && rowframe work.kvr --db jobs.db -o site.csv &&
    sqlite3 -separator ' ' jobs.db 'select title, note from job' | xargs""")
    refuses("what the database refuses of them stays in the file", "work.kvr has 1 changed row that nobody has saved", nested +
            """sqlite3 jobs.db "update job set note = 'painted' where title = 'gate'" &&
    ! rowframe work.kvr --db jobs.db --update -o work.kvr && rowframe work.kvr --db jobs.db""")
    def edits(file, work):
        return f"""QT_QPA_PLATFORM=offscreen python3 -B - <<'END' &&
import rowframe
rf = rowframe.Library("{programs}/librowframe.so", "{source}/include")
report = rowframe.Report(rf, rf.rfLoadFile("{file}", None))
window = rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, report)
rf.rfLoadUnsavedData("{file}", window)
{work}
rf.rfSaveAs(window, "{file}", 12, 0)
END
"""
    refuses("a row of a nested report that others have changed is named, also when it was to be deleted",
            r'not saved: 1 changed row: jobs: "1 roof": Somebody else has changed Note \(now "painted"\)',
            "rowframe --select 'select no, title, note from job where site = :site' --arg North --db jobs.db -o jobs.srf && "
            "rowframe sites.srf --db jobs.db -o work.kvr && " +
            edits("work.kvr", 'rowframe.Report(rf, report.AcquireNestedInstance("jobs", 1)[0]).DeleteRow(1)') +
            """sqlite3 jobs.db "update job set note = 'painted'" && rowframe work.kvr --db jobs.db --update""")
    refuses("a row of a nested report that cannot be deleted comes back",
            'jobs: "1 roof": Other records belong to it, so it cannot be deleted. What could not be deleted is there again',
            "rowframe --select 'select no, title, note from job where site = :site' --arg North --db jobs.db -o jobs.srf && "
            "rowframe sites.srf --db jobs.db -o work.kvr && " +
            edits("work.kvr", 'rowframe.Report(rf, report.AcquireNestedInstance("jobs", 1)[0]).DeleteRow(1)') +
            """sqlite3 jobs.db "create table bill (job integer references job (no)); insert into bill values (1)" &&
    rowframe work.kvr --db jobs.db --update""")
    prints("a new row belongs to its outer one, also where the list does not show by which column", "^shed South$",
           "rowframe --select 'select no, title from job where site = :site' --arg North --db jobs.db -o jobs.srf && "
           "rowframe sites.srf --db jobs.db -o work.kvr && " +
           edits("work.kvr", """jobs = rowframe.Report(rf, report.AcquireNestedInstance("jobs", 2)[0])
jobs.title[jobs.InsertRow(0)] = "shed\"""") +
           """rowframe work.kvr --db jobs.db --update -o work.kvr &&
    sqlite3 -separator ' ' jobs.db "select title, site from job where title = 'shed'\"""")
    corrected = edits("job.kvr", "report.note[1] = 'mine'")
    prints("who sets an item once more that others have changed, too, saves it", "^painted mine$",
           "rowframe --select 'select * from job where no = 1' --db jobs.db -o job.kvr && " + corrected +
           """sqlite3 jobs.db "update job set note = 'painted' where no = 1" &&
    for time in 1 2; do ! rowframe job.kvr --db jobs.db --update || exit 1; done &&
    before=$(sqlite3 jobs.db 'select note from job where no = 1') && """ + corrected + """rowframe job.kvr --db jobs.db --update &&
    echo $before $(sqlite3 jobs.db 'select note from job where no = 1')""")
    for whose, rows in ("mine", "1|mine|5 2|mine|7 3|mine|5"), ("theirs", "1|theirs|5 2|mine|7"):
        prints(f"--keep settles a conflict: {whose}", "^" + re.escape(rows) + "$",
               """sqlite3 n.db "create table n (id integer primary key, note text, km int); insert into n values
    (1, 'a', 5), (2, 'a', 5), (3, 'a', 5)" && rowframe --db n.db --select 'select * from n' -o n.kvr && """ +
               edits("n.kvr", "for row in 1, 2, 3: report.note[row] = 'mine'") +
               f"""sqlite3 n.db "update n set note = 'theirs' where id = 1; update n set km = 7 where id = 2; delete from n where id = 3" &&
    ! rowframe n.kvr --db n.db --update && rowframe n.kvr --db n.db --update --keep {whose} && sqlite3 n.db 'select * from n' | xargs""")
    prints("--keep mine enters a row anew that a colleague had saved and others have deleted", "^k.mine$",
           """sqlite3 n.db "create table n (no text primary key, note text); create table rowframe_receipts
    (row_name text primary key, version integer, saved_on text, receipt text); insert into rowframe_receipts values ('since', 1, '2020-01-01', '1')" &&
    rowframe --db n.db --select 'select * from n' -o n.kvr && """ + edits("n.kvr", "report.no[report.InsertRow(0)] = 'k'") +
           "cp n.kvr mine.kvr && " + edits("mine.kvr", "report.note[1] = 'mine'") +
           """rowframe n.kvr --db n.db --update && sqlite3 n.db 'delete from n' && ! rowframe mine.kvr --db n.db --update &&
    rowframe mine.kvr --db n.db --update --keep mine && sqlite3 n.db 'select * from n'""")
    prints("a key that a trigger has changed stays so when a colleague saves a copy of the row", "^K.mine$",
           """sqlite3 n.db "create table n (no text primary key, note text);
    create trigger up after insert on n begin update n set no = upper(no) where rowid = new.rowid; end;
    create table rowframe_receipts (row_name text primary key, version integer, saved_on text, receipt text);
    insert into rowframe_receipts values ('since', 1, '2020-01-01', '1')" &&
    rowframe --db n.db --select 'select * from n' -o n.kvr && """ + edits("n.kvr", "report.no[report.InsertRow(0)] = 'k'") +
           "cp n.kvr mine.kvr && " + edits("mine.kvr", "report.note[1] = 'mine'") +
           """rowframe n.kvr --db n.db --update && rowframe mine.kvr --db n.db --update && sqlite3 n.db 'select * from n'""")
    works("a foreign host", f"python3 {source}/tests/foreign_host.py {programs}/librowframe.so sales.srf sales.db")


def run(number):
    name, command, judge = checks[number]
    folder = pathlib.Path(work, str(number))
    shutil.copytree(prepared, folder, symlinks=True)
    done = subprocess.run(["bash", "-o", "pipefail", "-c", command], cwd=folder, capture_output=True, stdin=subprocess.DEVNULL)
    done.stdout, done.stderr = (output.decode(errors="replace") for output in (done.stdout, done.stderr))
    shutil.rmtree(folder)
    if judge(done):
        return True
    print(f"FAILED: {name}\n{command}\nends with {done.returncode}\n{done.stdout[-1000:]}{done.stderr[-1000:]}", flush=True)
    return False


with tempfile.TemporaryDirectory() as work:
    os.umask(0o022) # some files are for other users
    os.chmod(work, 0o755)
    os.environ |= {"PATH": f"{programs}:{os.environ['PATH']}", "QT_QPA_PLATFORM": "offscreen"}
    prepared = pathlib.Path(work, "prepared")
    fill(prepared)
    with concurrent.futures.ThreadPoolExecutor(4) as threads:
        results = list(threads.map(run, (i for i, check in enumerate(checks) if wanted in check[0])))

print(f"{results.count(True)} passed, {results.count(False)} failed")
sys.exit(not results or not all(results))
