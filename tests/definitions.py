#!/usr/bin/env python3
"""definitions.py BIN_FOLDER SOURCE_FOLDER: a definition that the program writes is short, and shows what it was made from."""
import os
import pathlib
import re
import shutil
import subprocess
import sys
import tempfile

programs, source = (pathlib.Path(word).resolve() for word in sys.argv[1:3])
SELECT = "select id, region, product, sold, quantity > 5 as many, amount from sales"
GENERATED = {  # style: select
    "tabular": SELECT, "grid": SELECT, "form": SELECT, "label": SELECT, "group": SELECT, "tree": SELECT, "gridtree": SELECT,
    "richtext": SELECT + " limit 3", "graph": "select region, sum(amount) from sales group by region",
    "crosstab": "select region, product, amount from sales",
    "style(type=tabular) column(color=255 border=2) text(font.height=12)": SELECT,
}
failures = 0


def run(*words):
    done = subprocess.run([programs / "rowframe", *words], text=True, capture_output=True, stdin=subprocess.DEVNULL)
    if done.returncode != 0:
        raise SystemExit(f"FAILED: {words}\n{done.stderr}")
    return done.stdout


def shown(prefix):
    """What the last call drew: its pages and its web page."""
    files = sorted(pathlib.Path().glob(f"{prefix}*"))
    contents = [file.read_bytes().replace(prefix.encode(), b"") for file in files]
    for file in files:
        file.unlink()
    return contents


def settings(text):
    return len(re.findall(r"[\w.]+ *=(?=[\w\"(-])", text))


def check(name, report, call, most):
    """Not every setting can be left out; `most` may stay."""
    global failures
    whole = run(*report, *call, "--describe", "rowframe.syntax", *([] if call else ["--describe", "rowframe.syntax.data"]),
                "-o", "written.srf")
    pathlib.Path("whole.srf").write_text(whole)
    # A composite has no page of its own, and a kept report no rows of the composite.
    outputs = ["png"] if "dataobject=" in whole else ["png", "html"]
    for definition in "whole", "written":
        run(f"{definition}.srf", *call, *(word for kind in outputs for word in ("-o", f"{definition}-page.{kind}")))
    run("written.srf", *call, "-o", "again.srf")
    written = pathlib.Path("written.srf").read_text()
    for what, is_true in {
        "shows the same": shown("whole-page") == shown("written-page"),
        "is written alike again": written == pathlib.Path("again.srf").read_text(),
        f"is short: {settings(written)} of {settings(whole)}": settings(written) <= most(settings(whole)),
        "has short lines": all(len(line) <= 120 or settings(line) < 3 for line in written.splitlines()),
    }.items():
        if not is_true:
            failures += 1
            print(f"FAILED: {name} {what}")
    for file in ("whole.srf", "written.srf", "again.srf"):
        pathlib.Path(file).unlink()


with tempfile.TemporaryDirectory() as work:
    shutil.copytree(source / "examples", f"{work}/examples")
    os.chdir(f"{work}/examples")
    database = "--db", "sales.db"
    subprocess.run([sys.executable, "make_sales.py", "sales.db"], check=True)
    for style, select in GENERATED.items():
        groups = ["--group-by", "region"] if style in ("group", "tree", "gridtree") else []
        check(style, ["--select", select, "--style", style, *groups], database, lambda whole: 0.85 * whole)
    for example in sorted(pathlib.Path().rglob("*.srf")):
        text = example.read_text()
        os.chdir(example.parent)
        needs_database = re.search(r"retrieve *=|dataobject=", text)
        arguments = ["--arg", "2026-01-01"] if ":since" in text else []
        call = ["--db", f"{work}/examples/sales.db", *arguments] if needs_database else []
        if "arguments=" not in text or arguments:
            check(example, [example.name], call, lambda _: 1.2 * settings(text) + 5)  # as a person wrote it
        os.chdir(f"{work}/examples")

sys.exit(failures > 0)
