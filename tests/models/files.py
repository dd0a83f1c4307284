"""Random tables travel through files and back:  files.py LIBRARY SOURCES [SEED [RUNS]]

Rows must come back as they were, in every region. Changes that took a detour must reach the database as they would have
without it."""
import ctypes
import datetime as dt
import functools
import json
import os
import random
import re
import shutil
import sqlite3
import struct
import sys
import tempfile
from decimal import Decimal

sys.dont_write_bytecode = True
sys.path.insert(0, sys.argv[2] + "/examples")
import rowframe

rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
WORDS = ["a", " ", "Größe", "東京", "العربية", "😀", "\t", '"', '""', ",", ";", "\r\n", "\n", "=1+1", "+1", "-1,5", "'", "~", "\\",
         "<b>", "&amp;", "]]>", "null!", "00012", "2024-01-31", "\x01", "\u2028", "%s"]
DAYS = [dt.date(1, 1, 1), dt.date(99, 5, 6), dt.date(1900, 2, 28), dt.date(2024, 2, 29), dt.date(9999, 12, 31)]
TIMES = [dt.time(), dt.time(8, 5), dt.time(10, 20, 30, 500000), dt.time(23, 59, 59, 999999), dt.time(0, 0, 0, 1)]
DIGITS = [1, 8, 18, 28]
REGIONS = ["en_US", "de_DE", "ar_EG"]


def words(dice):
    return "".join(dice.choices(WORDS, k=dice.choice([0, 1, 2, 5, 30])))


def shortest(value):
    """The number with the fewest digits that single precision takes for this one: 9.2, not 9.199999809."""
    single = struct.pack("f", value)
    nearest = struct.unpack("f", single)[0]
    return next(found for digits in range(1, 10) if struct.pack("f", found := float(f"{nearest:.{digits}g}")) == single)


# By kind of column. The first ones lose digits in JSON.
KINDS = {
    "number": lambda dice: dice.choice([0.0, 1 / 3, -1e21, 5e-324, 1.7e308, dice.uniform(-1e6, 1e6)]),
    "real": lambda dice: shortest(dice.uniform(-1, 1) * 10 ** dice.randint(-20, 20)),
    "char(500)": words,
    "long": lambda dice: dice.choice([0, -2**31, 2**31 - 1]),
    "ulong": lambda dice: dice.choice([0, 2**31, 2**32 - 1]),
    "decimal(2)": lambda dice: Decimal(dice.randint(-10**dice.choice(DIGITS), 10**28)).scaleb(-2),
    "date": lambda dice: dice.choice(DAYS),
    "time": lambda dice: dice.choice(TIMES),
    "datetime": lambda dice: dt.datetime.combine(dice.choice(DAYS), dice.choice(TIMES)),
}


def item(dice, kind):
    return None if dice.random() < 0.15 else KINDS[kind](dice)


def opened(kinds, table=""):
    columns = " ".join(f'column=(type={kind} update=yes name=c{number} dbname="c{number}" {"key=yes" * (number == 0)})'
                       for number, kind in enumerate(kinds))
    return rf.open(f"release 25; rowframe() detail(height=9) table({columns} {table})")


def expect(what, found, expected):
    if found != expected:
        sys.exit(f"{what}\n  found    {found!a}\n  expected {expected!a}")


def rows_of(report):
    return report.Data.value if report.RowCount() else []


class Request(ctypes.Structure):
    _pack_ = 1
    _fields_ = [("text", ctypes.c_void_p), ("flags", ctypes.c_int16), ("start_row", ctypes.c_int32), ("end_row", ctypes.c_int32),
                ("start_column", ctypes.c_int16), ("end_column", ctypes.c_int16), ("first_target", ctypes.c_int16)]


def imported(report, file, flags, start):
    text = rowframe.text(file)
    request = Request(ctypes.addressof(text), flags, start)
    return rf.rfSendMessage(report.GetWindow(), rf.RFM_IMPORTFILE, 0, ctypes.addressof(request))


def kept(kind, value):
    """What the format can hold of a value."""
    if not isinstance(value, str):
        return value
    if kind == rf.RF_IMPORT_DBASE:
        value = value.encode()[:254].decode(errors="ignore").rstrip(" ")
    if kind == rf.RF_IMPORT_XML:
        value = re.sub("[\0-\x08\x0b\x0c\x0e-\x1f]", "", value)
    return value or None  # an empty field is null


FORMATS = [(rf.RF_SAVE_TEXT, rf.RF_IMPORT_TABS), (rf.RF_SAVE_CSV, rf.RF_IMPORT_CSV), (rf.RF_SAVE_DBASE3, rf.RF_IMPORT_DBASE),
           (rf.RF_SAVE_XML, rf.RF_IMPORT_XML), (rf.RF_SAVE_CLIPBOARD, rf.RF_IMPORT_TABS)]


def values_return(dice, folder):
    kinds = dice.choices(list(KINDS), k=dice.randint(1, 6))
    rows = [[item(dice, kind) for kind in kinds] for _ in range(dice.randint(1, 9))]
    region = dice.choice(REGIONS)
    for type, kind in FORMATS:
        isClipboard, hasHeadings = type == rf.RF_SAVE_CLIPBOARD, type in (rf.RF_SAVE_TEXT, rf.RF_SAVE_CSV) and dice.random() < 0.5
        file = "" if isClipboard else folder + "/rows"
        with opened(kinds) as source, opened(kinds) as copy:
            source.SetHostText(region), copy.SetHostText(region)
            source.Data = rows
            encoding = dice.choice([rf.RF_UTF8, rf.RF_UTF16LE, rf.RF_UTF16BE]) if hasHeadings else rf.RF_UTF8
            if rf.rfSaveAs(source.GetWindow(), file, -type if hasHeadings else type, encoding) < 0:
                sys.exit(f"type {type} is not saved")
            place = rf.RF_IMPORT_CLIPBOARD if isClipboard else rf.RF_IMPORT_FILE
            expect(f"rows of type {type}", imported(copy, file, kind | place, 1 + hasHeadings), len(rows))
            expect(f"type {type} in {region}", rows_of(copy), [[kept(kind, value) for value in row] for row in rows])


def connected(report, file):
    texts = [rowframe.text("SQLite"), rowframe.text(file)]
    transaction = rf.rfCreateTransaction((ctypes.c_void_p * 8)(*map(ctypes.addressof, texts)))
    expect("connect", (rf.rfTransactionConnect(transaction), report.SetTransaction(transaction)), (0, 0))
    return transaction


def update(report, file):
    """The table after it."""
    transaction = connected(report, file)
    expect("update", (report.Update(1, 0), rf.rfTransactionError(transaction)), (0, ""))
    rf.rfTransactionCommit(transaction)
    rf.rfFreeTransaction(transaction)
    with sqlite3.connect(file) as database:
        return sorted(map(repr, database.execute("select * from t")))


def in_store(report):
    rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, report)
    return rowframe.Report(rf, report)


def by_full_state(report, _empty):
    block, length, _ = report.GetFullState()
    copy = in_store(report.RestoreFullState(block, length)[1])
    report.FreeBlock(block)
    return copy


def by_change_blob(report, empty):
    block, length, rows = report.GetChangeBlob(0)
    if rows:
        expect("change blob", empty.SetChangeBlob(block, length, 0), 0)
        report.FreeBlock(block)
    return empty


def by_json(report, empty, only_changed):
    source, target = (rf.interface("IRowframeEx", rf.CreateRowframeInterface(each, 1)) for each in (report, empty))
    if text := source.ExportJson14(only_changed, 1):
        json.loads(text)
        expect("errors of the JSON import", target.ImportJson13(text), None)
    return empty


DETOURS = [by_full_state, by_change_blob, functools.partial(by_json, only_changed=0), functools.partial(by_json, only_changed=1)]


def change(dice, report, kinds):
    for number in range(dice.randint(1, 8)):
        count = report.RowCount()
        step = dice.random()
        if step < 0.25 and count:
            report.DeleteRow(dice.randint(1, count))
        elif step < 0.5:
            report.c0[report.InsertRow(dice.randint(0, count))] = 1000 + number
        elif step < 0.6:
            report.SetFilter(f"c0 > {dice.choice([2, 5, 999])}"), report.Filter()
        elif count:
            column = dice.randrange(len(kinds))
            value = 2000 + number if column == 0 else item(dice, kinds[column])
            getattr(report, f"c{column}")[dice.randint(1, count)] = value


def changes_arrive(dice, folder):
    kinds = ["long"] + dice.choices(list(KINDS)[2:], k=dice.randint(1, 4))
    table = f'retrieve="select * from t" update="t" updatewhere={dice.randint(0, 2)} updatekeyinplace={dice.choice(["yes", "no"])}'
    rows = [[number] + [item(dice, kind) for kind in kinds[1:]] for number in range(1, dice.randint(2, 9))]
    base, file = (f"{folder}/{name}" for name in ("base.db", "report.kvr"))
    if os.path.exists(base):
        os.remove(base)
    with sqlite3.connect(base) as database:
        columns = (f"c{number} {'integer' if kind.endswith('long') else 'text'}" for number, kind in enumerate(kinds))
        database.execute(f"create table t ({', '.join(columns)})")
    with opened(kinds, table) as writer:
        writer.Data = rows
        update(writer, base)
    with opened(kinds, table) as report:
        transaction = connected(report, base)
        expect("retrieve", (report.Retrieve(0, None), rows_of(report)), (len(rows), rows))
        change(dice, report, kinds)

        def saved(source):
            rf.rfSaveAs(source.GetWindow(), file, rf.RF_SAVE_REPORT, 0)
            with open(file, "rb") as bytes:
                return bytes.read()

        def opened_again():  # its rows come as saved ones, whatever the file has of unsaved work
            with in_store(rf.rfLoadFile(file, None)) as loaded:
                expect("load", rf.rfLoadData(file, loaded.GetWindow()), 0)
                expect("the rows of a report file", rows_of(loaded), rows_of(report))
                return saved(loaded)
        saved(report)
        expect("a report file that is saved again", opened_again() == opened_again(), True)

        after = []
        for number, detour in enumerate([lambda report, _: report, *DETOURS][::-1]):
            copied = shutil.copy(base, f"{folder}/{number}.db")  # what was saved into one is not saved there again
            with opened(kinds, table) as empty:
                copy = detour(report, empty)
                after.append(update(copy, copied))
                if copy not in (report, empty):
                    copy.Free()
        for detour, found in zip(DETOURS[::-1], after):
            expect(f"the table after {detour}", found, after[-1])
        rf.rfFreeTransaction(transaction)


seed, runs = (int(word) for word in (sys.argv[3:] + ["1", "40"][len(sys.argv) - 3:]))
with tempfile.TemporaryDirectory() as folder:
    for number in range(seed, seed + runs):
        print("seed", number, flush=True)
        values_return(random.Random(number), folder)
        changes_arrive(random.Random(number), folder)
