#!/usr/bin/env python3
"""manual.py BIN_FOLDER SOURCE_FOLDER: what the README and the manual show is true, and no example draws a warning."""
import os
import pathlib
import re
import subprocess
import sys
import tempfile
import textwrap

programs, source = (pathlib.Path(word).resolve() for word in sys.argv[1:3])
results = []


def check(what, is_true, details=""):
    results.append(is_true)
    if not is_true:
        print(f"FAILED: {what}\n{details}")


def run(command):
    """The command succeeds, and says nothing but what it wrote."""
    done = subprocess.run(command, shell=True, text=True, capture_output=True, stdin=subprocess.DEVNULL)
    remarks = [line for line in done.stderr.splitlines() if not line.startswith("Wrote ")]
    check(command, done.returncode == 0 and not remarks, done.stderr)


def blocks(text):
    """(language, code) of every fenced or indented block."""
    fenced = re.compile(r"^```(\w*)\n(.*?)^```", re.M | re.S)
    yield from fenced.findall(text)
    for code in re.findall(r"\n\n((?:    .*\n+)+)", fenced.sub("", text)):
        yield "", textwrap.dedent(code)


def squeezed(text):
    return " ".join(text.split())


def check_page(page, examples):
    text = page.read_text()
    for target in re.findall(r"\]\(([^)#:]+)[)#]", text):
        check(f"{page.name} links to {target}", (page.parent / target).exists())
    for language, code in blocks(text):
        if code.startswith("release "):
            pathlib.Path("shown.srf").write_text(code)
            run(f"rowframe shown.srf --describe rowframe.units # {page.name}: {squeezed(code)[:60]}")
        elif language == "srf":
            check(f"{page.name} quotes an example", squeezed(code) in examples, code)
        elif language != "text": # commands for servers and files of the reader's own stand in blocks of that name
            for command in re.findall(r"^rowframe .*", code.replace("\\\n", " "), re.M):
                run(command.replace("--show", "-o window.png"))


def check_example(example):
    text = example.read_text()
    if "arguments=" in text and example.parent.name != "guide":
        return run(f"rowframe {example} --describe rowframe.units")
    database = "--db out/sales.db" if re.search(r"retrieve *=|dataobject=", text) else ""
    if not database or re.search(r"from +sales|dataobject=", text, re.I):
        run(f"rowframe {example} {database} {'--arg 2026-01-01' * (':since' in text)} -o example.pdf")


with tempfile.TemporaryDirectory() as work:
    os.chdir(work)
    os.environ["PATH"] = f"{programs}:{os.environ['PATH']}"
    os.symlink(source / "examples", "examples")
    subprocess.run(["python3", "examples/make_sales.py", "out/sales.db"], check=True)
    examples = sorted((source / "examples").rglob("*.srf"))
    for example in examples:
        check_example(example)
    quotable = squeezed(" ".join(example.read_text() for example in examples))
    for page in [source / "README.md", *sorted((source / "docs").glob("*.md"))]:
        check_page(page, quotable)
    made = subprocess.run([programs / "reference"], text=True, capture_output=True, check=True).stdout
    check("the reference is up to date", made == (source / "docs/reference.md").read_text(),
          f"Make it anew: {programs}/reference > docs/reference.md")

print(f"{results.count(True)} passed, {results.count(False)} failed")
sys.exit(not all(results))
