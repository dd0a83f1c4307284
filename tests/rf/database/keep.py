"""Keeps what copies of a report send and store, as the library of this build writes it, so that every later one goes on
reading it: keep.py LIBRARY SOURCES FOLDER, once for each release, into a new folder beside the older ones in kept/.
An office hands out its full state. The laptop mends and signs the first job, deletes the second, adds a gate, and sends
that; then it paints the first job, saves a report file, and is closed. The office has saved by then, and answers."""
import ctypes
import pathlib
import sqlite3
import struct
import sys
import tempfile

sys.dont_write_bytecode = True
library, sources, folder = map(pathlib.Path, sys.argv[1:])
sys.path.insert(0, str(sources / "examples"))
import rowframe

rf = rowframe.Library(library.absolute(), sources / "include")
JOBS = """release 25; rowframe(units=1) detail(height=24)
table(column=(type=long name=no dbname="no" key=yes identity=yes) column=(type=char(20) name=title dbname="title" update=yes)
column=(type=char(20) name=work dbname="work" update=yes) column=(type=blob name=signature dbname="signature")
retrieve="select no, title, work from job order by no" update="job" updatewhere=1)
inkpic(name=signature band=detail id=4 table="job" keyclause="no = :no" backimage="" x="0" y="0" width="90" height="20")"""


def ink(letters):
    return b"RFIK\1\0" + letters.encode().ljust(4) + struct.pack("<HHBBBIiiH", 100, 100, 0, 0, 0, 1, 9, 9, 500)


def retrieved(definition):
    report = rf.open(definition)
    rf.rfSetDBvendor(report.GetWindow(), "SQLite"), rf.rfSetDBdatabase(report.GetWindow(), file)
    report.Retrieve(0, [])
    return report


def sign(row, letters):
    pathlib.Path(work, "ink").write_bytes(ink(letters))
    laptop.InkPictureLoad("signature", row, work + "/ink", 0, 0)


def keep(name, block):
    (folder / name).write_bytes(ctypes.string_at(*block[:2]))


folder.mkdir(parents=True)
(folder / "jobs.srf").write_text(JOBS)
with tempfile.TemporaryDirectory() as work:
    file = work + "/jobs.db"
    database = sqlite3.connect(file, isolation_level=None)
    database.execute("create table job(no integer primary key autoincrement, title text, work text, signature blob)")
    for job in ("roof", ink("Ann")), ("door", None), ("wall", ink("Bob")):
        database.execute("insert into job(title, signature) values (?, ?)", job)
    office = retrieved(JOBS)
    block, length, _ = office.GetFullState()
    made = rf.methods.RestoreFullState(None, ctypes.c_void_p(block), length)[1]
    rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, made)
    laptop = rowframe.Report(rf, made)
    laptop.work[1] = "mended"
    sign(1, "Cleo")
    laptop.DeleteRow(2)
    gate = laptop.InsertRow(0)
    laptop.title[gate], laptop.work[gate] = "gate", "new"
    sign(gate, "Dan")
    changes = laptop.GetChangeBlob(0)
    keep("changes", changes)
    laptop.work[1] = "painted"
    keep("state", laptop.GetFullState())
    rf.rfSaveAs(laptop.GetWindow(), str(folder / "jobs.kvr"), 12, 0)
    office.SetChangeBlob(ctypes.c_void_p(changes[0]), changes[1], 0), office.Update(0, 0)
    keep("answer", office.GetChangeBlob(0))

    database.executescript("delete from job; insert into job(no, title) values (1, 'roof'), (2, 'door'), (3, 'wall')")
    plain = retrieved(JOBS[:JOBS.index("inkpic")])
    plain.work[1] = "mended"
    plain.DeleteRow(2)
    plain.title[plain.InsertRow(0)] = "gate"
    rows = rf.interface("IRowframeEx", rf.CreateRowframeInterface(plain, rf.RF_EXTENDED_INTERFACE))
    (folder / "changes.json").write_text(rows.ExportJson14(1, 1))
