"""Five technicians work with copies of an office's lists for some days:  technicians.py LIBRARY SOURCES SERVER [SEED [DAYS]]

Each has a laptop, which is a process with a memory of its own. They keep report files, which the program saves, or send full states or
change blobs to the office. Requests and answers get lost, colleagues go on with somebody's file, older files come back, and laptops
and the office's program start anew. SERVER starts the database, whose tables are in technicians.sql, and which notes all that it hears.

Nobody types the same text twice. Each evening everybody saves, does what the manual advises when that is refused, and then:

- No new row came twice, and nothing is gone that nobody has deleted.
- Whoever replaced or deleted a text had been shown it.
- What somebody was told is saved has been in the table, and nothing waits for good.

Each fault is told with all that was done to its row."""
import collections
import ctypes
import itertools
import multiprocessing
import os
import pathlib
import random
import re
import shutil
import subprocess
import sys
import tempfile

import psycopg2

sys.dont_write_bytecode = True
LIBRARY, SOURCES, SERVER = map(os.path.abspath, sys.argv[1:4])
SEED, DAYS = (int(word) for word in sys.argv[4:] + ["2", "2"][len(sys.argv) - 4:])
sys.path.insert(0, SOURCES + "/examples")
import rowframe

PEOPLE = "anna", "ben", "carla", "dave", "eva"
# What tells a row from all others, and what people change in it.
NAMES = {"visits": "subject", "parts": "serial", "devices": "serial"}
ITEMS = {"visits": ("note", "km"), "parts": ("quantity",), "devices": ("remark", "pressure")}
NUMBERS = "km", "quantity", "pressure"
REMARKS = "tight", "Öl gewechselt", "wymieniono uszczelkę", "νέο φίλτρο", "更换", "it's \"100%\" \\ done;"
PROGRAM = os.path.join(os.path.dirname(LIBRARY), "rowframe")
LOGIN = "@login.txt"
Row = collections.namedtuple("Row", "items waits is_new is_deleted")  # an item is what is shown, and what the database had


# On the laptops and in the office

def shown_by(made):
    rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, made)
    return rowframe.Report(rf, made)


def restored(state, own=None):
    made = rf.methods.RestoreFullState(own, state, len(state))[1]
    return made and shown_by(made)


def bytes_of(block, length, *_):
    return ctypes.string_at(block, length) if length > 0 else b""


def parts_of(report, row):
    """The nested report of a visit."""
    parts = report.AcquireNestedInstance("used", row)[0]
    return rowframe.Report(rf, parts) if parts else None


class Laptop:
    """Has one list open. A row is known by its path: its own name, behind that of its visit if it is a part."""

    def open(self, file, table):
        self.table = table
        if file.endswith(".kvr"):
            self.report = shown_by(rf.rfLoadFile(file, None))
            rf.rfLoadUnsavedData(file, self.report.GetWindow())
        else:
            self.report = restored(pathlib.Path(file).read_bytes())

    def keep(self, file):
        if file.endswith(".kvr"):
            rf.rfSaveAs(self.report.GetWindow(), file, 12, 0)
        else:
            pathlib.Path(file).write_bytes(bytes_of(*self.report.GetFullState()))

    def rows(self):
        return self.rows_of(self.report, self.table, ())

    def rows_of(self, report, table, outer):
        rows, window = {}, report.GetWindow()
        for buffer in rf.RF_DELETED, rf.RF_PRIMARY:
            for row in range(1, rf.rfRowCount(window, buffer) + 1):
                items = {}
                for item in (NAMES[table], *ITEMS[table]):
                    column = rf.rfGetColumnNumber(window, item)
                    items[item] = tuple(rf.rfGetItemText(window, row, column, buffer, original) for original in (0, 1))
                path = *outer, items[NAMES[table]][0]
                is_deleted, status = buffer == rf.RF_DELETED, rf.rfGetItemStatus(window, row, 0, buffer)
                rows[path] = Row(items, is_deleted or status != rf.RF_NOT_MODIFIED, status >= rf.RF_NEW, is_deleted)
                if table == "visits" and not is_deleted and (parts := parts_of(report, row)):
                    rows.update(self.rows_of(parts, "parts", path))
        return rows

    def place(self, path):
        """The report that has the row, and where."""
        report, name = self.report, NAMES[self.table]
        if len(path) > 1:
            report, name = parts_of(*self.place(path[:1])), NAMES["parts"]
        return report, next(row for row in range(1, report.RowCount() + 1) if getattr(report, name)[row] == path[-1])

    def set(self, path, item, text):
        report, row = self.place(path)
        rf.rfSetItemText(report.GetWindow(), row, rf.rfGetColumnNumber(report.GetWindow(), item), text)

    def add(self, outer, items):
        report = parts_of(*self.place(outer)) if outer else self.report
        row = report.InsertRow(0)
        for item, text in items.items():
            rf.rfSetItemText(report.GetWindow(), row, rf.rfGetColumnNumber(report.GetWindow(), item), text)

    def delete(self, path):
        report, row = self.place(path)
        report.DeleteRow(row)

    def request(self, way):
        return bytes_of(*(self.report.GetFullState() if way == "state" else self.report.GetChangeBlob(0)))

    def hear(self, way, answer):
        if way == "state":
            self.report = restored(answer, self.report)
        else:
            self.report.SetChangeBlob(answer, len(answer), 0)


class Office:
    """Answers what it has now, and why not all is saved."""

    def __init__(self):
        self.kept = {}  # by lists and their owners

    def fresh(self, name, owner):
        return rf.retrieve(name + ".srf", LOGIN, *([] if name == "devices" else [owner]))

    def state(self, name, owner):
        return bytes_of(*self.fresh(name, owner).GetFullState())

    def save_state(self, name, owner, request):
        report = restored(request, self.fresh(name, owner))
        if not report:
            return b"", rf.rfGetFailure()
        for row in range(1, report.RowCount() + 1) if name == "visits" and len(request) % 2 else ():
            parts_of(report, row)  # a host may look before it logs in
        report.SetTransactionTexts(*rowframe.login(LOGIN))
        why = rf.rfGetFailure() if report.Update(0, 0) != 0 else ""
        for row in range(1, report.RowCount() + 1) if name == "visits" and not why else ():
            if parts_of(report, row).Update(0, 0) != 0:
                why += rf.rfGetFailure()
        return bytes_of(*report.GetFullState()), why

    def save_blob(self, name, owner, request):
        if (name, owner) not in self.kept:
            self.kept[name, owner] = self.fresh(name, owner)
        report, why = self.kept[name, owner], ""
        if report.SetChangeBlob(request, len(request), 0) != 0:
            report.Retrieve(0 if name == "devices" else 1, [owner])
            why = rf.rfGetFailure() if report.SetChangeBlob(request, len(request), 0) != 0 else ""
        if report.Update(0, 0) != 0:
            why += rf.rfGetFailure()
        return bytes_of(*report.GetChangeBlob(0)), why


def work(kind, memory, pipe, far_end):
    global rf
    far_end.close()  # so that the pipe ends with the test
    os.environ["XDG_STATE_HOME"] = memory
    rf = rowframe.Library(LIBRARY, SOURCES + "/include")
    one = kind()
    while True:
        deed, *given = pipe.recv()
        pipe.send(getattr(one, deed)(*given))


class Machine:
    """A process in which a Laptop or an Office works: it has their methods."""

    def __init__(self, kind, name):
        self.kind, self.memory, self.number = kind, os.path.abspath(name), 1
        self.start()

    def start(self):
        self.pipe, theirs = multiprocessing.Pipe()
        self.process = multiprocessing.Process(target=work, args=(self.kind, self.memory, theirs, self.pipe), daemon=True)
        self.process.start()
        theirs.close()

    def restart(self):
        self.process.kill()
        self.process.join()
        self.start()

    def __getattr__(self, deed):
        def ask(*given):
            self.pipe.send((deed, *given))
            return self.pipe.recv()
        return ask


# What everybody believes, and what the tables have heard

class Book:
    """A cell is (table, name of the row, item)."""

    def __init__(self, server):
        self.shown = collections.defaultdict(set)  # texts by (person, cell)
        self.typed = collections.defaultdict(list)  # by (cell, text), what had been shown there to each who typed it
        self.unwanted = collections.defaultdict(list)  # by (table, name), the same of all items to each who deleted the row
        self.had = collections.defaultdict(set)  # texts by cells of the tables
        self.forgotten = set()  # rows that were new in an older file which comes back on another laptop
        self.given_up = set()  # texts over which somebody typed before they were saved, with their cells
        self.promised = []  # what people were told since yesterday
        self.diary, self.faults, self.heard = [], 0, 0
        self.database = psycopg2.connect(server + " dbname=postgres")
        self.database.autocommit = True
        self.ask("create role office login superuser password 'x'")
        self.ask(pathlib.Path(__file__).with_suffix(".sql").read_text())
        if HAS_RECEIPTS:
            self.ask("create table rowframe_receipts (row_name char(32) not null primary key, version integer not null, "
                     "saved_on char(10) not null, receipt text not null)")
            self.ask("insert into rowframe_receipts values ('since', 1, '2020-01-01', '1')")  # the table has been there for long

    def ask(self, statement, *values):
        cursor = self.database.cursor()
        cursor.execute(statement, values or None)
        return cursor.fetchall() if cursor.description else []

    def names(self):
        """Of all rows that are there, with their tables."""
        return [(table, name) for table, column in NAMES.items() for name, in self.ask(f"select {column} from {table}")]

    def note(self, who, *words):
        self.diary.append(" ".join(map(str, (who, *words))))

    def fault(self, what, name, *more):
        self.faults += 1
        print(f"{what}: {name}", *more, *(line for line in self.diary if name in line), sep="\n   ", flush=True)

    def listen(self):
        entries = self.ask("select number, who, place, deed, old, new from heard where number > %s order by number", self.heard)
        for self.heard, who, table, deed, old, new in entries:
            name = (new or old)[NAMES[table]]
            changes = (f"{item} {old and old[item]} -> {new and new[item]}" for item in ITEMS[table])
            self.note(f"[{table}]", deed.lower(), name, *changes)
            if deed == "INSERT" and self.had[table, name, NAMES[table]] and table != "devices" and (table, name) not in self.forgotten:
                self.fault("a row came twice", name)
            if deed == "DELETE" and who == "office":
                self.look_at_deletion(table, name, old)
            for item in (NAMES[table], *ITEMS[table]) if new else ():
                before, after = old and old[item], str(new[item])
                if before not in (None, new[item]) and who == "office" and not any(
                        str(before) in shown for shown in self.typed[(table, name, item), after]):
                    self.fault("a text was replaced unseen", name, f"{item} {before} became {after}")
                self.had[table, name, item].add(after)

    def is_replaced(self, cell, text, now):
        """Whether the text was saved before, or a colleague who went on with the file has typed over it, and another one is saved since."""
        self.listen()
        return now in self.had[cell] and (text in self.had[cell] or (cell, text) in self.given_up)

    def look_at_deletion(self, table, name, old):
        texts = {item: str(old[item]) for item in ITEMS[table] if old[item] is not None}
        was_shown = any(all(text in shown[item] for item, text in texts.items()) for shown in self.unwanted[table, name])
        if not self.unwanted[table, name]:
            self.fault("nobody has deleted this row", name)
        elif not was_shown and WHERE == 1:
            self.fault("a row was deleted with a text that its deleter was not shown", name)

    def is_as_deleted(self, table, name):
        """Two people may enter the same device, and one of them deletes theirs before the other one is saved."""
        return table != "devices" or self.ask("""select 1 from heard, devices where place = 'devices' and deed = 'DELETE' and serial = %s
            and old->>'serial' = serial and old->>'remark' is not distinct from remark""", name)

    def compare(self):
        """What people were told with what has happened."""
        self.listen()
        there = self.names()
        for table, name in {each for each in there if there.count(each) > 1}:
            self.fault("a row is there twice", name)
        for (table, name, item), text in self.promised:
            if item and text not in self.had[table, name, item] and ((table, name, item), text) not in self.given_up:
                self.fault("what counts as saved was never there", name, f"{item} {text}")
            if not item and (table, name) in there and (table, name) not in self.forgotten and self.is_as_deleted(table, name):
                self.fault("what counts as deleted is there", name)
        self.promised = []


class Copy:
    """A list that somebody has: a report file, or a full state of which the office hears by states or by change blobs."""

    def __init__(self, person, way, name, owner, file):
        self.person, self.laptop, self.way, self.name, self.owner, self.file = person, LAPTOPS[person], way, name, owner, file
        self.table = "devices" if name == "devices" else "visits"
        self.typed = {}  # by (path, item), until somebody says that it is saved
        self.deleted = set()  # paths, until then
        self.backup = None

    def __str__(self):
        return f"day {day}, {self.person}, {self.file}:"

    def cell(self, path, item):
        return "parts" if len(path) > 1 else self.table, path[-1], item

    def is_new(self, path):
        return (path, NAMES[self.cell(path, "")[0]]) in self.typed

    def open(self):
        self.laptop.open(self.file, self.table)
        self.look()

    def look(self):
        self.rows = self.laptop.rows()
        for path, row in self.rows.items():
            for item, texts in row.items.items():
                BOOK.shown[self.person, self.cell(path, item)].update(texts)
        for (path, item), text in self.typed.items():
            now = self.rows[path].items[item][0] if path in self.rows else None
            if now is None or self.rows[path].waits and now != text and not BOOK.is_replaced(self.cell(path, item), text, now):
                BOOK.fault("what somebody has typed is gone", path[-1], f"{self} {item} {text}")

    # What people do in it

    def work(self):
        self.open()
        for _ in range(rnd.randint(1, 4)):
            paths = [path for path, row in self.rows.items() if not row.is_deleted]
            deed = rnd.choice([self.change, self.change, self.change, self.add, self.add, self.delete])
            deed(rnd.choice(paths)) if paths else self.add(())
            self.look()
        self.laptop.keep(self.file)

    def text(self, item):
        number = next(COUNTER)
        return f"{number}.5" if item in NUMBERS else f"{rnd.choice(REMARKS)} {self.person[0]}{number}"

    def change(self, path):
        item = rnd.choice(ITEMS[self.cell(path, "")[0]])
        self.set(path, item, self.text(item))

    def set(self, path, item, text):
        self.laptop.set(path, item, text)
        self.believe(path, item, text)

    def believe(self, path, item, text):
        cell = self.cell(path, item)
        BOOK.given_up.add((cell, self.typed.get((path, item))))
        BOOK.typed[cell, text].append(set(BOOK.shown[self.person, cell]))
        self.typed[path, item] = text
        BOOK.note(self, "/".join(path), "gets the", item, text)

    def add(self, beside):
        name = f"{self.person[0]}{next(COUNTER)}"
        outer = beside[:1] if self.name == "visits" and rnd.random() < .5 else ()
        if outer:
            items = {"serial": name, "article": rnd.choice(["Filter", "Pump", "Valve"]), "quantity": self.text("quantity")}
        elif self.table == "visits":
            items = {"subject": name, "customer": f"K-{rnd.randint(1, 8)}", "note": self.text("note")}
        else:
            shared = f"GT-{day}-{rnd.randint(1, 3)}"  # two people may type the same key
            items = {"serial": name if (shared,) in self.rows else shared, "model": "Boiler", "remark": self.text("remark")}
        table = "parts" if outer else self.table
        path = *outer, items[NAMES[table]]
        self.laptop.add(outer, items)
        for item in (NAMES[table], *ITEMS[table]):
            if item in items:
                self.believe(path, item, items[item])

    def delete(self, path):
        for each in self.rows:
            if each[:len(path)] == path:
                table, name, _ = self.cell(each, "")
                BOOK.unwanted[table, name].append({item: set(BOOK.shown[self.person, (table, name, item)]) for item in ITEMS[table]})
        if not self.is_new(path):
            self.deleted.add(path)
        BOOK.note(self, "/".join(path), "is deleted")
        self.leave(path)

    def leave(self, path):
        self.laptop.delete(path)
        self.typed = {key: text for key, text in self.typed.items() if key[0][:len(path)] != path}

    # How it is saved

    def send(self, loss=""):
        """Why not all is saved. None when no answer comes."""
        if self.way == "file":
            environment = {**os.environ, "XDG_STATE_HOME": self.laptop.memory}
            run = subprocess.run([PROGRAM, self.file, "--db", LOGIN, "--update", "-o", self.file],
                                 env=environment, capture_output=True, text=True)
            why = run.stderr.strip() if run.returncode else ""
            self.laptop.open(self.file, self.table)
        else:
            request, answer, why = self.laptop.request(self.way), b"", ""
            if request and loss != "request":
                answer, why = getattr(OFFICE, f"save_{self.way}")(self.name, self.owner, request)
            if answer and not loss:
                self.laptop.hear(self.way, answer)
            self.laptop.keep(self.file)
            if loss:
                BOOK.note(self, "the", loss, "is lost, with", *{path[-1] for path, _ in self.typed})
                return None
        self.rows = self.laptop.rows()
        sent = {path[-1] for path in (*self.deleted, *(path for path, _ in self.typed))}
        BOOK.note(self, "sends", *sent, "and is told:", why or "saved")
        waiting = [path[-1] for path, row in self.rows.items() if row.waits]
        if waiting and not why:
            BOOK.fault("this waits, though all counts as saved", waiting[0])
        self.believe_saved(why)
        self.look()
        return why

    def is_given_away(self, visit, why):
        """A colleague has it now, with its parts, and the office says so."""
        return "not in this list, or no longer" in why and visit in why and BOOK.ask(
            "select 1 from visits where subject = %s and technician <> %s", visit, self.owner)

    def believe_saved(self, why):
        """What waits no more. A deleted row may also have come back."""
        self.deleted = {path for path in self.deleted if not self.is_given_away(path[0], why)}
        saved = {key for key in self.typed if key[0] not in self.rows or not self.rows[key[0]].waits}
        BOOK.promised += [(self.cell(*key), self.typed.pop(key)) for key in saved]
        BOOK.promised += [(self.cell(path, ""), "") for path in self.deleted - self.rows.keys()]
        self.deleted = {path for path in self.deleted & self.rows.keys() if self.rows[path].is_deleted}

    def settle(self):
        self.open()
        for _ in range(6):
            why = self.send()
            if not why:
                return
            self.mend(why)
        BOOK.fault("this cannot be saved", next((path[-1] for path, row in self.rows.items() if row.waits), "?"), why)

    def mend(self, why):
        """As the manual advises: what a colleague has saved or deleted leaves the copy, and all else is set once more."""
        there = BOOK.names()
        BOOK.listen()
        gone = ", ".join(re.findall(r"has deleted the row: ([^.]*)", why)).split(", ")

        def is_settled(path):
            table, name, _ = self.cell(path, "")
            if name in gone or self.is_given_away(path[0], why):
                return True
            if not self.rows[path].is_new:
                return (table, name) not in there
            return (table, name) in there or table != "devices" and name in BOOK.had[table, name, NAMES[table]]
        refused = [path for path, row in self.rows.items() if row.waits and not row.is_deleted and path[-1] in why]
        for path in sorted(refused, key=len, reverse=True):
            if is_settled(path) or is_settled(path[:1]):
                BOOK.note(self, "/".join(path), "is given up")
                self.leave(path)
            else:
                mine = {item: text for (each, item), text in self.typed.items() if each == path}
                # A visit that could not be deleted has come back with the changes of its parts.
                mine = mine or {item: text for item, (text, before) in self.rows[path].items.items() if text != before}
                for item, text in mine.items():
                    self.set(path, item, text)
        self.look()
        self.laptop.keep(self.file)

    # What happens to it

    def lose_request(self):
        self.send("request")

    def lose_answer(self):
        self.send("answer")

    def belief(self):
        return dict(self.typed), set(self.deleted)

    def keep_backup(self):
        self.backup, self.laptop_of_backup = (self.file + ".old", self.belief()), self.laptop.number
        shutil.copy(self.file, self.backup[0])

    def restore_backup(self):
        if self.backup:
            BOOK.note(self, "an older file comes back, with", *{path[-1] for path, _ in self.backup[1][0]})
            shutil.copy(self.backup[0], self.file)
            self.typed, self.deleted = (each.copy() for each in self.backup[1])
            if self.laptop_of_backup != self.laptop.number and not HAS_RECEIPTS:
                BOOK.forgotten.update(self.cell(path, "")[:2] for path, _ in self.typed if self.is_new(path))

    def hand_on(self):
        """A colleague goes on with a copy of the file."""
        colleague = rnd.choice([person for person in PEOPLE if person != self.person])
        file = f"{next(COUNTER)}-{self.file.split('-', 1)[1]}"
        shutil.copy(self.file, file)
        copy = Copy(colleague, self.way, self.name, self.owner, file)
        copy.typed, copy.deleted = self.belief()
        BOOK.note(copy, "is a copy of", self.file, "with", *{path[-1] for path, _ in self.typed})
        COPIES.append(copy)
        copy.work()

    def restart_laptop(self):
        self.laptop.restart()

    def get_new_laptop(self):
        """The files are still there. Nothing there tells what was saved of them and deleted since."""
        self.laptop.number += 1
        shutil.rmtree(self.laptop.memory, ignore_errors=True)
        self.laptop.restart()

    def restart_office(self):
        OFFICE.restart()


MISHAPS = (Copy.lose_request, Copy.lose_answer, Copy.keep_backup, Copy.restore_backup, Copy.hand_on, Copy.restart_laptop,
           Copy.get_new_laptop, Copy.restart_office)


def make_lists():
    """As the office's people do."""
    for name, select, *arguments in (
            ("calls", "select * from visits where technician = :technician order by id", "anna"),
            ("parts", "select * from parts where visit = :visit order by id", "1"),
            ("devices", "select * from devices order by serial")):
        words = [word for argument in arguments for word in ("--arg", argument)]
        subprocess.run([PROGRAM, "--db", LOGIN, "--select", select, *words, "-o", name + ".srf"], check=True)
        file = pathlib.Path(name + ".srf")
        file.write_text(file.read_text().replace("updatewhere=1", f"updatewhere={WHERE}"))
    pathlib.Path("visits.srf").write_text(pathlib.Path("calls.srf").read_text() + """
report(band=detail name=used dataobject="parts" nest_arguments=(("id")) x="500" y="600" width="24000" height="600" height.autosize=yes)""")


def take_list(person, way, name):
    file = f"{next(COUNTER)}-{name}.{'kvr' if way == 'file' else 'state'}"
    if way == "file":
        words = [] if name == "devices" else ["--arg", person]
        subprocess.run([PROGRAM, name + ".srf", "--db", LOGIN, *words, "-o", file], check=True)
    else:
        pathlib.Path(file).write_bytes(OFFICE.state(name, person))
    return Copy(person, way, name, person, file)


def correct():
    """Somebody in the office changes a text in the database itself, or gives a visit to another technician."""
    table, name = rnd.choice(BOOK.names())
    if table == "visits" and rnd.random() < .7:
        person = rnd.choice(PEOPLE)
        BOOK.note("office:", name, "is given to", person)
        return BOOK.ask("update visits set technician = %s where subject = %s", person, name)
    item, number = rnd.choice(ITEMS[table]), next(COUNTER)
    text = f"{number}.5" if item in NUMBERS else f"office {number}"
    BOOK.ask(f"update {table} set {item} = %s where {NAMES[table]} = %s", text, name)


rnd, day, COUNTER = random.Random(SEED), 0, itertools.count(100)
WHERE = rnd.choice([1, 1, 2])  # with 2, whoever deletes a row need not know its texts
HAS_RECEIPTS = SEED % 2 == 0  # in the database: what was saved and deleted since stays away, wherever an older file comes back
server = subprocess.Popen([SERVER], stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True)
folder = tempfile.TemporaryDirectory(prefix="technicians-")
try:
    login = server.stdout.readline().strip()
    os.chdir(folder.name)
    BOOK = Book(login)
    words = "Driver={PostgreSQL Unicode}", "SERVER=127.0.0.1", f"PORT={BOOK.database.info.port}", "DATABASE=postgres", "UID=office", "PWD=x"
    pathlib.Path("login.txt").write_text("\n".join(words))
    os.chmod("login.txt", 0o600)
    make_lists()
    OFFICE, LAPTOPS = Machine(Office, "office"), {person: Machine(Laptop, person) for person in PEOPLE}
    COPIES = [take_list(*each) for each in (
        ("anna", "file", "visits"), ("ben", "file", "visits"), ("carla", "state", "visits"), ("dave", "state", "visits"),
        ("eva", "blob", "calls"), ("anna", "blob", "devices"), ("ben", "file", "devices"), ("carla", "blob", "devices"),
        ("dave", "file", "devices"), ("eva", "state", "devices"))]
    for day in range(1, DAYS + 1):
        for copy in rnd.sample(COPIES, len(COPIES)):
            copy.work()
            rnd.choice(MISHAPS)(copy)
            if rnd.random() < .2:
                correct()
            if rnd.random() < .3:
                copy.settle()
        for copy in rnd.sample(COPIES, len(COPIES)):
            copy.settle()
        BOOK.compare()
        del COPIES[12:]  # the others have saved all, and take a new list
    print(f"{len(BOOK.typed)} texts of {DAYS} days: {BOOK.faults} faults")
finally:
    server.communicate("\n")
    folder.cleanup()
sys.exit(BOOK.faults > 0)
