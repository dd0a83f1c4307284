"""A host that believes what events and answers tell knows its reports:  believed.py LIBRARY SOURCES [FIRST [COUNT]]

It does thirty things at random with one report, with two that share their rows, or with a master and its detail as the
manual has them. After each it compares what it believes with what the reports answer: which rows there are, what is
changed, and which record is the current one. After a commit the table must have what was saved, after a rollback the rows
must be what they were. Colleagues add words to the list of another report, and each retrieve brings them. Wrong beliefs are told
with the shortest way there that was found."""
import datetime
import itertools
import pathlib
import random
import re
import shutil
import sqlite3
import sys
import tempfile

sys.dont_write_bytecode = True
sys.path.insert(0, sys.argv[2] + "/examples")
import rowframe
from histories import tell

rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
FORM_HABITS = 1 << 26
DEEDS = 30
FIELDS = {"no": "long key=yes {}", "name": "char(20)", "pieces": 'long validation="long(gettext()) < 90"', "price": "decimal(2)",
          "day": "date", "owner": 'long initial=":owner"', "state": "char(9)", "kind": "long"}
SHOWN = "name", "pieces", "price", "day", "kind"
BUTTONS = {"New": 11, "Delete": 10}
LISTS = {"kind": "ddrf.name=words ddrf.displaycolumn=word ddrf.datacolumn=id"}
WORDS = """release 25; rowframe(units=1) detail(height=24)
table(retrieve="select id, word from words" column=(type=long name=id dbname="id") column=(type=char(20) name=word dbname="word"))
column(band=detail id=2 x="0" y="0" width="90" height="20")"""
DEFINITION = f"""release 25; rowframe(units=1) header(height=24) detail(height=24)
table(retrieve="select {', '.join(FIELDS)} from thing where owner = :owner order by no" arguments=(("owner", number))
  {" ".join(f'column=(type={kind} update=yes name={name} dbname="{name}")' for name, kind in FIELDS.items())}
  update="thing" updatewhere={{}})
{" ".join(f'column(band=detail name={name} id={n} x="{99 * n}" y="0" width="90" height="20" tabsequence={n} {LISTS.get(name, "")})'
           for n, name in enumerate(FIELDS, 1) if name in SHOWN)}
{" ".join(f'button(band=header text="&{word}" action="{action}" x="{90 * action}" y="0" width="80" height="20" enabled=yes)'
           for word, action in BUTTONS.items())}"""
TABLE = """create table thing(no integer primary key autoincrement, name text, pieces int check (pieces <> 30), price real, day date,
    owner int, state text default 'new', kind int)"""
NUMBERS, DAYS = [1, 2, 5, 7, 30, None], [datetime.date(2026, 1, 31), datetime.date(2026, 2, 28), None]
SETTERS = {"Long": ("pieces", NUMBERS), "ULong": ("kind", NUMBERS), "Real": ("pieces", NUMBERS), "Double": ("price", NUMBERS),
           "Decimal": ("price", NUMBERS), "DateTime": ("day", DAYS)}
TEXTS = {**{str(n): n for n in range(99)}, "null!": None, "1/31/2026": DAYS[0], "2/28/2026": DAYS[1]}  # and what they are in a row
FILTERS = {"": lambda row: True, "pieces > 4": lambda row: (row["pieces"] or 0) > 4, "isnull(day)": lambda row: row["day"] is None,
           "pieces = 77": lambda row: False}
REFUSALS = [(rf.RF_ROW_FOCUS_CHANGING, 1), (rf.RF_ITEM_CHANGING, 1), (rf.RF_ITEM_CHANGING, 2), (rf.RF_RETRIEVE_START, 1), (rf.RF_UPDATE_START, 1)]


class Row(dict):
    """Its items by column."""

    def __init__(self, items, status=3):
        super().__init__(items)
        self.status = status  # as rfGetItemStatus has it
        self.is_written = False  # as it is now, in the work that is not committed
        self.before = None  # what the database has filled in since the last commit

    def put(self, column, value):
        self[column], self.is_written = value, False
        self.status |= 1


class World:
    """What one history shares: the database, and the transaction through which the host sees it."""

    def __init__(self, rnd, folder):
        self.kind, self.where, self.identity = rnd.choice(["one", "shared", "detail"]), rnd.randrange(3), rnd.choice(["identity=yes", ""])
        self.style, self.names, self.is_refused = rnd.choice([0, rf.RF_DATA_STORE]), (f"n{n}" for n in itertools.count(10)), False
        file = tempfile.mktemp(dir=folder)
        self.database = sqlite3.connect(file, isolation_level=None, detect_types=sqlite3.PARSE_DECLTYPES)
        self.database.execute(TABLE)
        self.database.execute("create table words(id integer primary key, word text)")
        self.database.execute("insert into words values (1, 'word 1')")
        self.database.execute("pragma busy_timeout = 0")
        self.words = 1
        for n, name in enumerate("abcdefghi", 1):
            items = n, name, n, n, DAYS[n % 3], 0 if n < 6 else n % 3 + 1, "old", n % 4
            self.database.execute("insert into thing values (?, ?, ?, ?, ?, ?, ?, ?)", items)
        self.committed = self.stored()
        self.table = dict(self.committed)  # as the transaction has it
        self.transaction = rf.rfCreateTransaction(["SQLite", file])
        rf.rfTransactionConnect(self.transaction)

    def stored(self):
        return {row[0]: dict(zip(FIELDS, row)) for row in self.database.execute("select * from thing")}


class Host:
    """A report, and what its host believes of it."""

    def __init__(self, world, shares=None):
        self.world, self.detail, self.owner, self.refuses, self.told = world, None, 0, {}, []
        self.rows = shares.rows if shares else {"Primary": [], "Delete": [], "Filter": []}
        self.filter = shares.filter if shares else [FILTERS[""]]
        self.current, self.column, self.heard, self.words = None, 0, None, [0]  # how many its list knows
        self.added, self.removed = [], []  # rows, by its user
        self.report = rowframe.Report(rf, rf.rfCompile(DEFINITION.format(world.identity, world.where), rowframe.buffer(256), None))
        self.window = rf.rfCreateWindowEx(FORM_HABITS, None, None, world.style, 0, 0, 500, 200, 0, None, None, self.report)
        self.report.Modify("rowframe.nouserprompt=yes")
        rf.rfSetLibrary(self.report, [FOLDER], 1)
        self.report.SetTransaction(world.transaction)
        self.report.listen(self.hear)
        if shares:
            self.words = shares.words
            shares.report.ShareData(self.report)

    def ask(self, name, *arguments):
        return getattr(rf, "rf" + name)(self.window, *arguments)

    def send(self, message, first=0, second=0):
        return rf.rfSendMessage(self.window, message, first, second)

    def unsaved(self):
        return self.send(rf.RFM_MODIFIEDCOUNT) + self.send(rf.RFM_DELETEDCOUNT)

    def hear(self, event, arguments):
        answer = 1 if event == rf.RF_ROW_FOCUS_CHANGING and self.detail and self.detail.unsaved() else self.refuses.pop(event, 0)
        if event == rf.RF_ROW_FOCUS_CHANGED:
            self.heard = arguments[0]
            if self.detail:
                if self.current:  # or it was deleted, with all that belongs to it
                    self.told.append(("unsaved rows of the detail, dropped unasked", 0, self.detail.unsaved()))
                self.detail.show(self.report.no[self.heard] or -1 if self.heard else -1)
        if event == rf.RF_ITEM_FOCUS_CHANGED:
            self.column = arguments[2]
        if event == rf.RF_ITEM_CHANGING and answer == 0:
            text = rowframe.read_text(arguments[2])
            self.rows["Primary"][arguments[0] - 1].put(list(FIELDS)[arguments[3] - 1], TEXTS.get(text, text))
        self.world.is_refused |= answer != 0 or event == rf.RF_ITEM_REFUSED
        return answer

    def look(self):
        """What is believed, and what the report answers."""
        yield from self.told
        for buffer, (name, rows) in enumerate(self.rows.items()):
            found = [dict(zip(FIELDS, row)) for row in getattr(self.report.Data, name).value] if self.ask("RowCount", buffer) else []
            put_in_order(rows, [row["name"] for row in found])  # where they stand is the report's affair
            yield f"the rows ({name})", list(map(dict, rows)), found
        shown = self.rows["Primary"]
        yield "which rows are changed", [row.status for row in shown], [self.ask("GetItemStatus", n, 0, 0) for n in range(1, len(shown) + 1)]
        for n, row in enumerate(shown, 1):
            word = "" if row["kind"] is None else f"word {row['kind']}" if 0 < row["kind"] <= self.words[0] else str(row["kind"])
            yield "the word in a list", word, self.report.Describe(f"evaluate('lookupdisplay(kind)', {n})")
        place = self.send(rf.RFM_GETROW)
        if self.heard is not None:
            self.current = shown[self.heard - 1] if self.heard else None
        believed, self.current = self.current, shown[place - 1] if place else None  # the truth, from here on
        self.heard, self.told = None, []
        yield "the current record", believed and believed["name"], self.current and self.current["name"]
        yield "the current item", self.column if place else 0, self.send(rf.RFM_GETCOLUMN)

    # Its deeds give what they were about, and the answer.
    def any(self, rnd, buffer="Primary"):
        return rnd.randint(1, len(self.rows[buffer]) + 1)

    def sort(self, rnd):
        keys = rnd.choice(["", "name a", "name d"])
        return keys, self.ask("SetSort", keys)

    def go(self, rnd):
        row, column = self.any(rnd), rnd.randint(3, 6)
        return row, column, self.ask("SetCurrentRowCol", row, column)

    def find(self, rnd):
        names = [row["name"] for row in self.rows["Primary"]]
        name = rnd.choice([*filter(None, names), "nobody"])
        answer = self.ask("Find", f"name = '{name}'", 1, len(names))
        self.told.append(("what is found", names.index(name) + 1 if name in names else 0, answer))
        return name, answer and self.send(rf.RFM_SCROLLTOROW, 0, answer)

    def filter_rows(self, rnd):
        condition = rnd.choice([*FILTERS, "", ""])
        answer = self.ask("SetFilter", condition)
        if answer >= 0:
            self.filter[0] = FILTERS[condition]
            self.hide(self.rows["Primary"] + self.rows["Filter"])
        return condition, answer

    def hide(self, rows):
        self.rows["Primary"][:] = filter(self.filter[0], rows)
        self.rows["Filter"][:] = itertools.filterfalse(self.filter[0], rows)

    def insert(self, rnd):
        before = self.any(rnd)
        return before, self.add(self.ask("InsertRow", before), Row({**dict.fromkeys(FIELDS), "owner": self.owner}))

    def add(self, place, row):
        """The database numbers it."""
        row.update(name=next(self.world.names), no=None)
        self.rows["Primary"].append(row)
        return row["name"], self.ask("SetItemString", place, 2, row["name"]), self.ask("SetItemLong", place, 1, None)

    def delete(self, rnd):
        place = rnd.randint(0, len(self.rows["Primary"]))
        row = self.rows["Primary"][place - 1] if place else self.current
        if row is self.current:
            self.current = None
        answer = self.ask("DeleteRow", place)
        if answer == 1:
            self.rows["Primary"].remove(row)
            if row.status < 2 or row["no"] in self.world.table:
                self.rows["Delete"].append(row)
            row.is_written = False
        return place, answer

    def move(self, rnd):
        """Or copy, or bring a deleted row back."""
        source, mode = rnd.choice([("Primary", rf.RF_MOVE), ("Primary", rf.RF_COPY), ("Delete", rf.RF_MOVE)])
        row, before = self.any(rnd, source), self.any(rnd)
        answer = self.ask("RowsMove", row, row, source == "Delete", self.window, before, 0, mode)
        if answer == 0 and mode == rf.RF_COPY:
            self.add(before, Row(self.rows["Primary"][row - 1]))
        elif answer == 0:
            self.rows["Primary"].append(moved := self.rows[source].pop(row - 1))
            moved.is_written &= source == "Primary"
        return ["", "move", "copy"][mode], source, row, before, answer

    def set(self, rnd):
        kind = rnd.choice(list(SETTERS))
        column, values = SETTERS[kind]
        place, value = self.any(rnd), rnd.choice(values)
        answer = self.ask("SetItem" + kind, place, list(FIELDS).index(column) + 1, value)
        if answer == 0:
            self.rows["Primary"][place - 1].put(column, value)
        return kind, place, value, answer

    def type(self, rnd):
        """A text that may stay there, waiting."""
        text = rnd.choice(["1", "5", "95", "null!", "1/31/2026", "much"]) if self.column != 2 else next(self.world.names)
        return text, self.ask("SetCurrentText", text), self.send(rnd.choice([rf.RFM_ACCEPTTEXT, rf.RFM_RESETEDITTEXT, 0]))

    def press_new(self, rnd):
        """And type its name."""
        count = self.ask("RowCount", 0)
        self.send(rf.RF_WM_SYSCHAR, ord("n"))
        if self.ask("RowCount", 0) == count:
            return "nothing"
        self.rows["Primary"].append(row := Row({**dict.fromkeys(FIELDS), "owner": self.owner}))
        self.added.append(row)
        name = next(self.world.names)
        if self.send(rf.RFM_GETROW) == count + 1:
            self.ask("SetCurrentText", name), self.send(rf.RFM_ACCEPTTEXT)
        if row["name"] is None:
            row["name"] = name
            self.ask("SetItemString", count + 1, 2, name)
        return name

    def press_delete(self, rnd):
        count, row = self.ask("RowCount", 0), self.current
        self.send(rf.RF_WM_SYSCHAR, ord("d"))
        if self.ask("RowCount", 0) == count:
            return "nothing"
        self.removed.append(row)
        self.take(row, "Primary")
        if row.status < 2 or row["no"] in self.world.table:
            self.rows["Delete"].append(row)
        row.is_written = False
        return row["name"]

    def undo(self, rnd):
        answer = self.send(rf.RF_WM_UNDO)
        self.follow_undo()
        for row, found in zip(self.rows["Filter"], self.report.Data.Filter.value if self.rows["Filter"] else []):
            items = dict(zip(FIELDS, found))  # no event tells of a row that nobody sees
            row.is_written &= items == row
            row.update(items)
        for buffer, name in (rf.RF_PRIMARY, "Primary"), (rf.RF_FILTERED, "Filter"):
            for n, row in enumerate(self.rows[name], 1):
                row.status = self.ask("GetItemStatus", n, 0, buffer)  # nor whether a change is left
        return answer

    def follow_undo(self):
        """Rows that users have added go, and those that they deleted come back."""
        names = [row[1] for row in self.report.Data.Primary.value] if self.ask("RowCount", 0) else []
        for row in reversed(self.added):
            if [each["name"] for each in self.rows["Primary"]].count(row["name"]) > names.count(row["name"]):
                self.take(row, "Primary")
                if row["no"] in self.world.table:
                    self.rows["Delete"].append(row)
                    row.is_written = False
        for row in [row for row in self.removed if row["name"] in names]:
            self.removed = [each for each in self.removed if each is not row]
            self.take(row, "Delete")
            self.take(row, "Primary")  # the host may have brought it back before
            self.rows["Primary"].append(row)
        put_in_order(self.rows["Primary"], names)

    def take(self, row, buffer):
        self.rows[buffer][:] = [each for each in self.rows[buffer] if each is not row]

    def refuse(self, rnd):
        event, answer = rnd.choice(REFUSALS)
        self.refuses[event] = answer
        return event, answer

    def retrieve(self, rnd):
        must_save = self.world.table != self.world.committed or (self.detail and self.detail.unsaved())
        return "saves first" if must_save else self.show(self.owner)

    def show(self, owner):
        if owner != self.owner:
            self.send(rf.RFM_RESET)
            for rows in self.rows.values():
                rows.clear()
        answer = rf.rfRetrieve(self.window, [owner], 1)
        if answer >= 0:
            self.owner, self.words[0] = owner, self.world.words
            for host in self.world.hosts:
                if host.rows is self.rows:
                    host.added, host.removed = [], []
            self.rows["Delete"].clear()
            self.hide([Row(items, 0) for items in self.world.table.values() if items["owner"] == owner])
        return answer

    def colleague(self, rnd):
        """Somebody else adds a word, unless our work keeps them waiting."""
        try:
            self.world.database.execute("insert into words values (?, ?)", (self.world.words + 1, f"word {self.world.words + 1}"))
            self.world.words += 1
        except sqlite3.OperationalError as waits:
            return waits

    def write(self, rnd):
        """The transaction has all changes then, unless something was refused."""
        table, self.world.is_refused = self.world.table, False
        answer, why = self.send(rf.RFM_UPDATE, 0, 1), rf.rfGetFailure()
        rows = self.rows["Primary"] + self.rows["Filter"]
        changed = [row for row in rows if not row.is_written and (row.status != 2 or row["no"] in table) and (row.status & 1 or table.get(row["no"]) != row)]
        if not self.world.is_refused:
            self.told.append(("whether it can be saved", all(row["pieces"] != 30 for row in changed) or why, answer == 0 or why))
        if answer != 0:
            return answer
        for row in self.rows["Delete"]:
            table.pop(row["no"], None)
        for row in changed:
            if row["no"] not in table:
                row.before = row.before or {column: row[column] for column in ("no", "state")}
                row["no"], row["state"] = self.number_of(row["name"]), row["state"] or "new"
                self.told.append(("whether a new row has a number of its own", False, row["no"] is None or row["no"] in table))
            table[row["no"]] = dict(row)
            row.is_written = True
        return answer

    def number_of(self, name):
        """By the report, which has it from the database."""
        for buffer in (rf.RF_PRIMARY, rf.RF_FILTERED):
            for row in getattr(self.report.Data, ["Primary", "Delete", "Filter"][buffer]).value if self.ask("RowCount", buffer) else []:
                if row[1] == name:
                    return row[0]

    def save(self, rnd):
        """As the manual does."""
        if any(host.write(rnd) for host in self.world.owners) or rf.rfTransactionCommit(self.world.transaction):
            return self.roll_back(rnd)
        self.world.committed = dict(self.world.table)
        self.told.append(("the table", self.world.committed, self.world.stored()))
        for host in self.world.owners:
            host.ask("ClearOriginalValues")
            host.rows["Delete"].clear()
            for row in host.rows["Primary"] + host.rows["Filter"]:
                row.status = 2 if row.status == 2 and row["no"] not in self.world.table else 0  # nobody has touched it
                row.is_written, row.before = False, None
        return "saved"

    def roll_back(self, rnd):
        self.world.table = dict(self.world.committed)
        answer = rf.rfTransactionRollback(self.world.transaction)
        for host in self.world.owners:
            host.rows["Delete"][:] = [row for row in host.rows["Delete"] if not row.before or row.before["no"] in self.world.table]
            for row in sum(host.rows.values(), []):
                row.update(row.before or {})
                row.is_written, row.before = False, None
        return "rolled back", answer


def put_in_order(rows, names):
    places = {name: iter([n for n, each in enumerate(names) if each == name]) for name in names}
    rows.sort(key=lambda row: next(places.get(row["name"], iter([])), len(names)))


HABITS = "filter_rows sort go find insert delete press_new press_delete press_delete move move set type undo undo refuse retrieve colleague save roll_back write".split()


def deeds_of(seed):
    rnd = random.Random(seed)
    return [(rnd.choice(HABITS), rnd.randint(0, 1), rnd.random()) for _ in range(DEEDS)]


def live(seed, deeds):
    """Gives what was looked at on the way, and what was wrong, with the way to it."""
    world = World(random.Random(seed), FOLDER)
    hosts = [Host(world)]
    if world.kind != "one":
        hosts.append(Host(world, hosts[0] if world.kind == "shared" else None))
    world.hosts = hosts
    world.owners = hosts if world.kind == "detail" else hosts[:1]
    hosts[0].detail = hosts[1] if world.kind == "detail" else None
    looked, wrong = set(), {}
    way = [f"{world.kind}, style={world.style} updatewhere={world.where} {world.identity}"]
    for deed, which, seed in [("retrieve", 0, 0), *deeds]:
        host = hosts[which % len(hosts)]
        way.append(f"{'AB'[hosts.index(host)]}: {deed} {getattr(host, deed)(random.Random(seed))}")
        for what, believed, found in [each for host in hosts for each in host.look()]:
            what = f"{what} after {deed}"
            looked.add(what)
            if believed == found:
                continue
            wrong.setdefault(what, [*way, f"believed {beyond(believed, found)}", f"found    {beyond(found, believed)}"])
            if not re.search("current|detail", what):  # the host cannot go on with that
                return looked, wrong
    return looked, wrong


def beyond(some, others):
    if isinstance(some, dict):
        some, others = (list(each.values()) for each in (some, others))
    return [each for each in some if each not in others] if isinstance(some, list) else some


FOLDER = tempfile.mkdtemp(prefix="believed-")
pathlib.Path(FOLDER, "words.srf").write_text(WORDS)
try:
    sys.exit(tell(live, deeds_of))
finally:
    shutil.rmtree(FOLDER)
