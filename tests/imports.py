#!/usr/bin/env python3
"""imports.py PROGRAM [WORDS...]: the files of imports/, each imported as a person would at the first try.

A case is one file, the table that takes it, and what must happen:

    # What is special, or who writes such files
    in     de_DE                                    the region of the user, and behind it the time zone
    table  payments(id integer primary key, ...)   behind it also other statements, after a semicolon
    select * from payments                          behind it also other words of the command line
    file   name.csv (cp1252, crlf, no end)          its encoding if it is not UTF-8, its line ends, and no end of the last line
        Its lines, four blanks further in
    asks   item as "Item -Total"                    nothing is saved, and this is printed: it is taken for the next try
    refuses some of its words                       nothing is saved
    saves  day | item                               the rows of these columns, blanks around values included
        2026-01-05 | Tea

LAST stands for the year of the last 31 December.
WORDS choose the cases whose title has one of them, and say what the program printed.
"""
import concurrent.futures
import datetime
import os
import pathlib
import re
import sqlite3
import subprocess
import sys
import tempfile

program, chosen = os.path.abspath(sys.argv[1]), sys.argv[2:]
last = (datetime.date.today() + datetime.timedelta(days=1)).year - 1


def cases():
    """Each case as its title and its parts: a word, what stands behind it, and the lines below it."""
    for file in sorted(pathlib.Path(__file__).with_name("imports").glob("*.txt")):
        for text in re.split(r"^# ", file.read_bytes().decode().replace("LAST-", f"{last}-"), flags=re.M)[1:]:
            title, *lines = text.rstrip("\n").split("\n")
            parts = []
            for line in lines:
                if line and not line.startswith("    "):
                    word, _, rest = line.partition(" ")
                    parts.append((word, rest.strip(), []))
                else:
                    parts[-1][2].append(line[4:])
            yield title, {word: (rest, "\n".join(below)) for word, rest, below in parts}


def write(folder, said, text):
    name, how = re.fullmatch(r"(.*?)(?: \(([^()]*)\))?", said).groups("")
    how = how.split(", ")
    text += "" if "no end" in how else "\n"
    encoding = next((word for word in how if word not in ("", "crlf", "no end")), "utf-8")
    (folder / name).write_bytes((text.replace("\n", "\r\n") if "crlf" in how else text).encode(encoding))
    return name


def with_answer(select, answer, columns):
    """A printed select is taken as it is; of a single column, it takes the place of the one that is there."""
    if answer.startswith("select "):
        return answer
    select = select.replace("*", ", ".join(name if name.isidentifier() else f'"{name}"' for name in columns), 1)
    column = re.escape(answer.split(" as ")[0])
    changed, count = re.subn(rf'(?<=[ ,]){column}( as "[^"]*")?(?=,| from )', lambda _: answer, select, count=1)
    assert count, f"the select has no {column}"
    return changed


def fits(found, text, kind):
    if isinstance(found, (int, float)) and not kind.startswith(("varchar", "text")):
        return text != "" and abs(found - float(text)) < 1e-9
    return (found or "") == text.replace("\\r", "\r").replace("\\n", "\n")


def bring(case):
    """What is wrong with it, if anything, and all that the program said."""
    parts = case[1]
    select, *more = re.fullmatch(r"(.*? from \S+)((?: --\S+)*)", "select " + parts["select"][0]).groups()
    with tempfile.TemporaryDirectory(dir="/dev/shm" if os.path.isdir("/dev/shm") else None) as home:
        folder = pathlib.Path(home)
        name = write(folder, *parts["file"])
        table = sqlite3.connect(folder / "a.db")
        table.executescript("create table " + parts["table"][0])
        rows_of = parts["table"][0].split("(")[0]
        kinds = {name: kind.lower() for _, name, kind, *_ in table.execute(f"pragma table_info({rows_of})")}
        region, *zone = parts["in"][0].split()
        environment = {**os.environ, "LC_ALL": region + ".UTF-8", "TZ": "".join(zone) or "UTC"}
        said = []

        def brings(select):
            done = subprocess.run([program, "--db", "a.db", "--select", select, "--import", name, "--update", *more[0].split()], cwd=home,
                                  env=environment, stdin=subprocess.DEVNULL, stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True)
            said.append(done.stdout)
            return done.returncode == 0

        saved = brings(select)
        for word in ("asks", "refuses"):
            if word in parts and saved:
                return "saved without a question", said
            if word in parts and parts[word][0] not in said[0]:
                return f"does not print: {parts[word][0]}", said
        if "asks" in parts:
            saved = brings(with_answer(select, parts["asks"][0], kinds))
        if saved == ("refuses" in parts):
            return "refused", said
        if "saves" not in parts:
            return "", said
        columns, rows = parts["saves"]
        columns = columns.split(" | ")
        quoted = ", ".join(f'"{column}"' for column in columns)
        rows = [(row + " ").split(" | ") for row in rows.rstrip("\n").split("\n")] if rows else []
        found = table.execute(f"select {quoted} from {rows_of} order by rowid").fetchall()
        table.close()
    for number, (row, right) in enumerate(zip(found, rows), 1):
        right[-1] = right[-1].removesuffix(" ")
        for column, value, text in zip(columns, row, right + [""] * len(columns)):
            if not fits(value, text, kinds[column]):
                return f"row {number}, {column}: {value!r} instead of {text!r}", said
    return "" if len(found) == len(rows) else f"{len(found)} rows instead of {len(rows)}", said


found = [case for case in cases() if not chosen or any(word.lower() in case[0].lower() for word in chosen)]
assert found
with concurrent.futures.ThreadPoolExecutor(4) as pool:
    wrong = 0
    for case, (fault, said) in zip(found, pool.map(bring, found)):
        if fault or chosen:
            print(f"{case[0]}: {fault or 'right'}\n" + "".join(f"    {line}\n" for text in said for line in text.splitlines()))
        wrong += bool(fault)
print(f"{len(found)} files, {wrong} wrong")
sys.exit(bool(wrong))
