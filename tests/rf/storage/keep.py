"""Keeps files as the library of this build writes them, so that every later one goes on opening them:
keep.py LIBRARY SOURCES FOLDER, once for each release, into a new folder beside the older ones in kept/."""
import pathlib
import re
import sqlite3
import subprocess
import sys
import tempfile

sys.dont_write_bytecode = True
library, sources, folder = map(pathlib.Path, sys.argv[1:])
sys.path.insert(0, str(sources / "examples"))
import rowframe

rf = rowframe.Library(library.absolute(), sources / "include")
definitions = {path.stem: path.read_text("utf-8") for path in (sources / "examples").glob("*.srf")}
written_out = (sources / "tests/rf/storage/definitions.h").read_text("utf-8")
definitions |= {name.lower(): text for name, text in re.findall(r'k(\w+)\[\] = uR"rf\((.*?)\)rf"', written_out, re.S)}
definitions["goods"] += ' data(1, "nail", 0.05, 2024-02-29, 1.5, 2, "", null, null, null, 3, "Größe 漢", -7, 1999-12-31, 0)'

folder.mkdir(parents=True)
sales = tempfile.NamedTemporaryFile(suffix=".db")
subprocess.run([sys.executable, sources / "examples/make_sales.py", sales.name], check=True)
with sqlite3.connect(sales.name) as database:
    database.execute("delete from sales where rowid not in (select rowid from sales limit 20)")
reports = str(folder / "reports.cvl")
for name in sorted(definitions):
    report = rf.open(definitions[name])
    if "FROM sales" in definitions[name]:
        rf.rfSetDBvendor(report.GetWindow(), "SQLite"), rf.rfSetDBdatabase(report.GetWindow(), sales.name)
        assert report.Retrieve(0, []) > 0, name
    keep = rf.rfSaveLibrary if pathlib.Path(reports).exists() else lambda *one: rf.rfSaveRfoFile(*one, 1)
    assert keep(report, reports, name) == 1, name
    assert rf.rfSaveAs(report.GetWindow(), str(folder / f"{name}.kvr"), rf.RF_SAVE_REPORT, 0) >= 0, name
compound = str(folder / "compound.kvr")
report = rf.open(definitions["goods"])
assert rf.rfSaveFile(compound, definitions["goods"], report, None, None) == 1
assert rf.rfSaveData(compound, report.GetWindow()) == 0
