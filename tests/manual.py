#!/usr/bin/env python3
"""manual.py BIN_FOLDER SOURCE_FOLDER: what the README and the manual show is true, and no example draws a warning.

Recipes run twice, with the sample and with a reader's own tables.
"""
import csv
import functools
import itertools
import os
import pathlib
import re
import shlex
import sqlite3
import subprocess
import sys
import tempfile
import textwrap

import manual_answers
import manual_tables

programs, source = (pathlib.Path(word).resolve() for word in sys.argv[1:3])
results = []
say = str # or, while a reader's own tables are tried, what tells a recipe in their names


def check(what, is_true, details=""):
    results.append(is_true)
    if not is_true:
        print(f"FAILED: {what}\n{details}")


# Fonts that this machine lacks, and what an import was told to leave out.
EXPECTED_REMARK = re.compile(".*(No installed font can show|which no installed font can show|These lines are left out).*\n")


def run(command):
    """The command succeeds, and has no remarks."""
    done = subprocess.run(command, shell=True, text=True, capture_output=True, stdin=subprocess.DEVNULL)
    remarks = EXPECTED_REMARK.sub("", done.stderr)
    check(command, done.returncode == 0 and not remarks, remarks)


def sales():
    return say("out/sales.db")


def plain(rows):
    """Values as a file has them, whatever their types."""
    def text(value):
        try:
            return f"{float(value):.9g}"
        except (TypeError, ValueError):
            return re.sub("( 00:00)?:00$", "", value or "")
    return sorted([text(value) for value in row] for row in rows)


def check_rows(what, found, wanted):
    found, wanted = plain(found), plain(wanted)
    differences = (pair for pair in itertools.zip_longest(found, wanted) if pair[0] != pair[1])
    check(what, found == wanted, "\n".join(f"found  {one}\nwanted {other}" for one, other in itertools.islice(differences, 5)))


def found_by(select, arguments):
    names = dict.fromkeys(re.findall(r"(?<!:):(\w+)", re.sub("'.*?'", "", select)))
    return sqlite3.connect(sales()).execute(select, dict(zip(names, arguments)))


def check_select(what, select, arguments=(), condition=None):
    """The program has the same rows as the database, and they are those that the page promises."""
    where = re.sub(r"(\d+-\d+-\d+)", r"'\1'", condition or "")
    wanted = found_by(f"select * from ({select}) where {where}" if where else select, arguments).fetchall()
    given = " ".join(f"--arg {shlex.quote(argument)}" for argument in arguments) + (f" --filter {shlex.quote(condition)}" if condition else "")
    run(f"rowframe --db {sales()} {given} --no-headings -o figures.csv --select {shlex.quote(select)}")
    answers = {say(question): answer for question, answer in manual_answers.ANSWERS.items()}
    if "random()" not in select:
        with open("figures.csv", newline="", encoding="utf-8") as file:
            check_rows(what, (row or [""] for row in csv.reader(file)), wanted)
    if answer := answers.get(what):
        check_rows(what, wanted, answer(manual_answers.Tables(sqlite3.connect(sales())), *arguments))
    return what in answers


def check_total(page, select, arguments):
    """That of all amounts stands on the page."""
    found = found_by(select, arguments)
    columns = [column[0] for column in found.description]
    if say("amount") in columns:
        total = sum(row[columns.index(say("amount"))] or 0 for row in found)
        text = subprocess.run(["pdftotext", "-layout", page, "-"], text=True, capture_output=True, check=True).stdout
        line = rf"^ *(Total|Grand Total) .* ({total:,.2f}|{total:,.0f})$" # the catalog of one page wants whole amounts
        check(f"{page} has the total", re.search(line, text, re.M) is not None, f"{total:,.2f}\n{text[-600:]}")


def check_statements(code):
    """Each select of a page gives what its remark says."""
    database, titles = sqlite3.connect(sales()), []
    for remark, statement in re.findall(r"(?:^-- (.*)\n)?((?:^(?!--).+\n)+?)(?<=;\n)", code, re.M):
        titles = remark.split("; ") if remark else titles
        if not statement.startswith(("SELECT", "WITH")) or not titles:
            database.executescript(statement)
            if say is not str:
                manual_tables.more(database, statement)
            continue
        title = titles.pop(0)
        check(f"{title} has an answer", check_select(title, statement.rstrip(";\n")))


def blocks(text):
    """(language, code) of every fenced or indented block, as a reader comes to them."""
    for found in re.finditer(r"^```(\w*)\n(.*?)^```|(?<=\n\n)((?:    [^\n]*\n+)+)", text, re.M | re.S):
        language, fenced, indented = found.groups()
        yield (language, fenced) if indented is None else ("", textwrap.dedent(indented))


def squeezed(text):
    return " ".join(text.split())


WIDEST_CODE = 96 # what a page on the web shows without scrolling

# What the manual's pieces of code take for granted.
C_SURROUNDINGS = """#include <stddef.h>
#include <stdio.h>
%s
int fail(const char*);
RFCanvas canvas;
RFInfoContext context;
RFRegionInfo region;
RFTextInfo text;
int shown(char16_t* definition, char16_t* error, char16_t* name, RFInstance* report, RFWindow window, void* widget,
          RFWindowProcedure hear) {{
%s
} return 0; }
"""
PYTHON_SURROUNDINGS = """import sys
sys.path.insert(0, "examples")
import rowframe
rf = rowframe.Library("build/release/bin/librowframe.so", "include")
report = rf.open(open("examples/sales.srf").read())
report.SetTransactionTexts("out/sales.db", "SQLite", None, None, None, None, None, "")
report.Retrieve(0, None)
"""


def check_c(code):
    headers = [*(source / "include").glob("*.h"), *(source / "include/rowframe").glob("*.h")]
    pathlib.Path("shown.c").write_text(C_SURROUNDINGS % ("\n".join(f'#include "{file}"' for file in headers), code))
    compile_only = f"cc -std=c11 -fsyntax-only -Wall -Werror -Wno-unused-variable -I{source}/include"
    run(f"{compile_only} shown.c # {squeezed(code)[:60]}")


def check_python(code):
    if "ROWFRAME_NO_PYTHON" not in os.environ:
        pathlib.Path("shown.py").write_text(PYTHON_SURROUNDINGS + code)
        run(f"QT_QPA_PLATFORM=offscreen python3 shown.py # {squeezed(code)[:60]}") # nobody would close a window


def check_licences():
    """Every library that is needed stands on the page."""
    named = set(re.findall(r"`(lib[^`]+)`", (source / "docs/licences.md").read_text()))
    for file in [*programs.glob("*.so"), *programs.glob("rowframe*")]:
        needs = subprocess.run(["readelf", "-d", file], text=True, capture_output=True, check=True).stdout
        for library in re.findall(r"\(NEEDED\).*\[(lib(?!rowframe).*)\.so", needs):
            check(f"docs/licences.md names {library}, which {file.name} needs", library in named)


def check_session(session):
    """What follows "> " is typed. The hosts in C and in Python answer alike."""
    typed = "".join(re.findall("^> (.*\n)", session, re.M))
    answers = re.sub("^> .*\n", "> ", session, flags=re.M) + "> \n"
    hosts = ["example-shop", "python3 examples/shop/shop.py"]
    for host in hosts[:1 if "ROWFRAME_NO_PYTHON" in os.environ else 2]:
        subprocess.run(["python3", "examples/make_sales.py", "out/session.db"], check=True)
        done = subprocess.run(f"{host} examples/shop out/session.db", shell=True, text=True, capture_output=True, input=typed)
        check(host, (done.returncode, done.stdout) == (0, answers), done.stdout + done.stderr)


def check_server(command):
    """It says where it serves."""
    if "ROWFRAME_NO_PYTHON" not in os.environ:
        server = subprocess.Popen(command.split(), stdout=subprocess.PIPE, text=True)
        check(command, server.stdout.readline().startswith("http://"))
        server.kill()


@functools.cache
def places(page):
    """What a link may name behind "#": headings, as web pages of the manual spell them, and marks."""
    text = re.sub(r"^```.*?^```", "", page.read_text(), flags=re.M | re.S)
    headings = [re.sub(r"<.*?>|[^\w -]", "", heading.lower()) for heading in re.findall(r"^#+ (.*)", text, re.M)]
    return {heading.replace(" ", "-") for heading in headings} | set(re.findall(r'<a id="(.*?)">', text))


def check_links(page):
    text = re.sub(r"^```.*?^```|`.*?`", "", page.read_text(), flags=re.M | re.S)
    for target, place in re.findall(r"\]\(([^)#:]*)#?([^):]*)\)", text):
        file = page.parent / target if target else page
        check(f"{page.name} links to {target}", file.exists())
        if place and file.exists():
            check(f"{page.name} links to {target}#{place}", place in places(file))


def check_page(page, examples):
    text = page.read_text()
    check_links(page)
    for first, second in re.findall(r"(?<=\n\n)(\|.*)\n(.*)", text):
        check(f"{page.name} has tables that hang together", second.startswith("|---"), first)
    if page.name != "architecture.md" and page.parent.name != "functions":
        for line in "".join(code for _, code in blocks(text)).splitlines():
            check(f"{page.name} shows a line of code that readers see whole", len(line) <= WIDEST_CODE, line)
    for command in re.findall(r"\| `(rowframe [^`]+)` \|", text):
        check_command(command)
    for language, code in blocks(text):
        if check_recipe(page, language, code, examples):
            continue
        if language in ("srf", "cpp"):
            check(f"{page.name} quotes an example", squeezed(code) in examples, code)
        elif language == "session":
            check_session(code)
        elif language in ("c", "python") and squeezed(code) in examples:
            continue # it runs with its host
        elif language == "c" and "int main(" in code: # a whole program, which the commands behind it build and run
            pathlib.Path("first.c").write_text(code)
            run("c++ -std=c++20 -x c++ -fsyntax-only -I. -Iinclude first.c")
        elif language == "c" or code.startswith("RF"):
            check_c(code)
        elif language == "python":
            check_python(code)
        elif code.startswith("python3 "):
            check_server(code.replace("\\\n", " "))


made_for_the_sample = {"examples"} # and what is made out of them


def expanded(word):
    """With what the shell puts there for $(...)."""
    return re.sub(r"\$\((.*?)\)", lambda inner: subprocess.run(inner[1], shell=True, text=True, capture_output=True).stdout.strip(), word)


def check_command(command):
    """It runs, and its rows are those that somebody who asks so wants."""
    words = [expanded(word) for word in shlex.split(command)]
    options = {name: [value for word, value in itertools.pairwise(words) if word == name]
               for name in ("--db", "--select", "--arg", "-o", ">", "--import", "--group-by", "--total", "--filter")}
    made = options["-o"] + options[">"] + words[-1:] * (words[0] == "cp")
    if say is not str and made_for_the_sample & {word.split("/")[0] for word in words if word not in made}:
        return made_for_the_sample.update(made)
    made_for_the_sample.difference_update(made)
    run(command.replace("--show", "-o window.png"))
    if options["--db"] == [sales()] and options["--select"] and not options["--import"]:
        what = " ".join(options["--filter"] or made) or squeezed(command)
        isAnswered = check_select(what, options["--select"][0], options["--arg"], *options["--filter"])
        check(f"{what} has an answer", isAnswered or not options["--filter"])
        isAdded = options["--total"] == [say("amount")] or (options["--group-by"] and not options["--total"])
        if isAdded and "".join(made).endswith(".pdf"):
            check_total(made[0], options["--select"][0], options["--arg"])


def check_recipe(page, language, code, examples):
    """What readers do at a terminal, with their tables in the place of ours. False is said of other code."""
    if code.startswith("release ") and squeezed(code) not in examples: # those have their files beside them
        pathlib.Path("shown.srf").write_text(say(code))
        run(f"rowframe shown.srf --describe rowframe.units # {page.name}: {squeezed(code)[:60]}")
        return True
    if language in ("csv", "json"): # is imported by the commands behind it
        pathlib.Path(f"new.{language}").write_text(say(code))
    elif language == "sql":
        check_statements(say(code))
    elif language == "":
        built = r"|cc first\.c |\./first" if say is str and "ROWFRAME_NO_PYTHON" not in os.environ else ""
        line = r"""(?:"[^"]*"|'[^']*'|[^"'\n])*""" # what stands in quotes may have several
        commands = re.findall(rf"^(?:rowframe |sed -i |cp -r examples/{built}){line}", code.replace("\\\n", " "), re.M)
        for command in commands:
            check_command(say(command))
        return bool(commands)
    return language in ("h", "text", "csv", "json", "sql") # declarations, and what is for servers and files of the reader's own


def check_options(page):
    """What stands in a table to be added to a command, or to be written behind --modify."""
    lines = "".join(re.findall(r"^\|.*\n", page.read_text(), re.M))
    for option in re.findall(r"`(--(?!arg|import)[\w-]+ [^`]+|gr_1[^`]+=[^`]+)`", lines):
        rows = "* from orders" if re.search(r"paid|shipping|price", option) else "* from sales"
        if option.startswith("gr_1"):
            option, rows = f'--style graph --modify "{option}"', "region, amount from sales"
        select = f'--select "select {rows}"' * ("--select" not in option)
        if not re.search(r"\$\(|\.\.\.|&&|zoom", option): # the last one is for a window
            output = "" if ">" in option else "-o option.pdf"
            check_command(say(f"rowframe --db out/sales.db {output} {select} " + option.replace("\\|", "|")))


def check_own_tables(pages, examples):
    """Other names, whole amounts, days with times, several years, other scripts, long texts, nothing, and a thousand rows."""
    global say
    say = manual_tables.told
    os.mkdir("own")
    os.chdir("own")
    os.symlink(source / "examples", "examples") # pictures
    subprocess.run(["python3", source / "examples/make_sales.py", sales()], check=True)
    manual_tables.make(sales())
    for page in pages:
        check_options(page)
    for page in pages:
        for language, code in blocks(page.read_text()):
            check_recipe(page, language, code, examples)
    os.chdir("..")
    say = str


def check_map():
    """The folders, files and names that the way through the code goes by are there."""
    folders = "app bench cmake docs include modules platform resources rf runtime tests tools vm".split()
    files = [file for folder in folders for file in (source / folder, *(source / folder).rglob("*"))]
    paths = "\n".join(f"/{file.relative_to(source)}{'/' * file.is_dir()}\n" for file in files)
    code = "\n".join(file.read_text() for file in files if file.suffix in (".cpp", ".h", ".cmake"))
    words = set(re.findall(r"\w+", code))
    for place in re.findall(r"`([^`\n]+)`", (source / "docs/architecture.md").read_text()):
        if re.fullmatch(r"[\w/]+(/|\.h|\.cpp|\.cmake)", place):
            check(f"the map shows {place}", f"/{place}\n" in paths)
        for name in re.findall(r"\b(?:RF|rf|CV)[A-Z]\w+", place):
            check(f"the map names {name}", name in words)


def check_endings(pages):
    """The manual names every type of file that the program writes."""
    manual = "\n".join(page.read_text() for page in pages if page.name != "architecture.md")
    refused = subprocess.run("rowframe examples/labels.srf -o labels.none", shell=True, text=True, capture_output=True).stderr
    for ending in re.findall(r" (\.\w+)", refused):
        check(f"the manual names {ending}", re.search(rf"`\{ending}`|-o \w+\{ending}\b", manual) is not None)


def check_expressions():
    """Those that are shown by what they are for work in the sales report."""
    table = re.search(r"\| to show \| write \|\n(.*?)\n\n", (source / "docs/definitions.md").read_text(), re.S)[1]
    for expression in re.findall(r"`([^`]+)`", table):
        request = f'evaluate("{expression}", 2)'
        answer = subprocess.run(["rowframe", "examples/sales.srf", "--db", "out/sales.db", "--describe", request],
                                text=True, capture_output=True)
        check(expression, answer.returncode == 0 and answer.stdout != "\n", answer.stderr)


def check_settings():
    """Whatever is read of the user's settings, and of an environment that is ours, is told: to users, or to hosts."""
    page = "".join((source / "docs" / name).read_text() for name in ("settings.md", "interfaces.md"))
    asked = r'ShrProfile\w+\(u"[\w ]+", u"(\w+)"|rfWebEngineSwitch\(u"(\w+)"|settingOf\(u"([\w ]+)"|getenv\("((?:RF|CV|ROWFRAME)_\w+)"'
    for file in (file for room in ("app", "rf", "runtime", "platform") for file in (source / room).rglob("*.cpp")):
        for name in filter(None, itertools.chain(*re.findall(asked, file.read_text()))):
            check(f"a list of settings names {name}, which {file.name} reads", re.search(rf"`[^`\n]*\b{name}\b", page) is not None)


def check_example(example):
    text = example.read_text()
    if "arguments=" in text and example.parent.name != "guide":
        return run(f"rowframe {example} --describe rowframe.units")
    database = "--db out/sales.db" if re.search(r"retrieve *=|dataobject=", text) else ""
    if not database or re.search(r"from +sales|dataobject=", text, re.I):
        output = "example.pdf" if "band=" in text else "example.csv" # nothing to be seen yet
        run(f"rowframe {example} {database} {'--arg 2026-01-01' * (':since' in text)} -o {output}")


with tempfile.TemporaryDirectory() as work:
    os.chdir(work)
    os.environ["PATH"] = f"{programs}:{os.environ['PATH']}"
    os.environ["LD_LIBRARY_PATH"] = str(programs)
    for folder in ("examples", "include"):
        os.symlink(source / folder, folder)
    os.makedirs("build/release")
    os.symlink(programs, "build/release/bin")
    subprocess.run(["python3", "examples/make_sales.py", "out/sales.db"], check=True)
    examples = sorted((source / "examples").rglob("*.srf"))
    for example in examples:
        check_example(example)
    hosts = [file for file in (source / "examples").rglob("*") if file.suffix in (".c", ".cpp", ".h", ".py")]
    quotable = squeezed(" ".join(example.read_text() for example in [*examples, *hosts]))
    pages = [source / "README.md", source / "examples/README.md", *sorted((source / "docs").rglob("*.md"))]
    for page in pages: # before one of them fills the catalog
        check_options(page)
    for page in pages:
        check_page(page, quotable)
    check_own_tables(pages, quotable)
    check_endings(pages)
    check_map()
    check_expressions()
    check_settings()
    made = subprocess.run([programs / "reference"], text=True, capture_output=True, check=True).stdout
    check("the reference is up to date", made == (source / "docs/reference.md").read_text(),
          f"Make it anew: {programs}/reference > docs/reference.md")
    run(f"{source}/tools/function-reference functions")
    for page in (source / "docs/functions").iterdir():
        made = pathlib.Path("functions", page.name)
        check(f"{page.name} is as tools/function-reference makes it", made.exists() and made.read_text() == page.read_text())
    if "ROWFRAME_NO_PYTHON" not in os.environ:  # the sanitizers bring libraries of their own
        check_licences()

print(f"{results.count(True)} passed, {results.count(False)} failed")
sys.exit(not all(results))
