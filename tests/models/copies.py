"""People work in copies of one report, and an office saves what they send:  copies.py LIBRARY SOURCES [FIRST [COUNT]]

Requests and answers get lost, come late or twice; programs end, and open an older file; people go on with a copy of a colleague's
file or state, or hand their changes on; the table refuses what it likes. In some histories there is no office, and everybody saves a
file on a machine of their own. Nobody writes the same text twice, so the table itself tells what has happened to each of them:

- No row stands there twice, and what was replaced or deleted does not come back.
- Only who has been shown a text replaces it, unless updatewhere=0 says otherwise.
- What somebody has typed stays in the copy until it is saved, or was given up. What counts as saved has been in the table.
- Who is refused has a reason, and in the evening, when everybody does as the manual says, nothing is left to save.

Each kind of fault is told with the shortest way there that was found."""
import collections
import ctypes
import itertools
import os
import pathlib
import pickle
import random
import re
import sqlite3
import struct
import sys
import tempfile

sys.dont_write_bytecode = True
sys.path.insert(0, sys.argv[2] + "/examples")
import rowframe
from histories import apart, tell

rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
ITEMS = "title", "work", "note", "ink"
EVENING = 24
FORMS = {bytes: "", str: " as JSON", bytearray: " as full state"}
DEFINITION = f"""release 25; rowframe(units=1) detail(height=24)
table(retrieve="select no, title, work, note, stamp from visit {{hidden}} order by {{order}}" update="visit" updatewhere={{where}}
  column=(type=long name=no dbname="no" {{no_key}}) column=(type=char(20) name=title dbname="title" update=yes {{title_key}})
  {" ".join(f'column=(type=char(20) name={name} dbname="{name}" update=yes)' for name in (*ITEMS[1:3], "stamp"))}
  column=(type=blob name=ink dbname="ink"))
{" ".join(f'column(band=detail name={name} id={n} x="{99 * n}" y="0" width="90" height="20")' for n, name in enumerate(ITEMS[:3], 2))}
inkpic(name=ink band=detail id=6 table="visit" keyclause="{{key}} = :{{key}}" backimage="" x="0" y="0" width="90" height="20")"""


class Fault(Exception):
    """What is wrong, and what tells it."""


def check(what, *wrong):
    if WORLD:
        WORLD.looked.add(what)
    if any(wrong):
        raise Fault(what, *wrong)


def drawn(text):
    """Ink that holds the text."""
    return b"RFIK\1\0" + text.encode().ljust(4) + struct.pack("<HHBBBIiiH", 100, 100, 0, 0, 0, 1, 9, 9, 500)


def named_in(why):
    """The titles, and other words: B20 is no part of B200."""
    return set(re.findall(r"\w+", why or ""))


def reasons_in(why):
    """Each with its advice."""
    return re.split(r"\. (?!Delete it here|If it is another|The same holds)", why or "")


def is_typed(text):
    """And not filled in by a trigger: nobody needs to see that before typing there."""
    return text and text[0] != "T"


WORLD = None  # of the process


class World:
    """What all have in common: the table, and what has happened to its texts."""

    def __init__(self, seed, file):
        rnd = random.Random(seed)
        self.where, self.order, self.has_titles_as_keys = rnd.randrange(3), rnd.choice(["no", "title"]), rnd.random() < .3
        self.hides_done, self.writes_small = rnd.random() < .3, rnd.random() < .3
        self.is_far = rnd.random() < .2  # everybody saves for themselves
        self.fills_in = random.Random(-seed).random() < .4
        self.has_receipts = random.Random(f"receipts {seed}").random() < .5
        self.is_apart = self.is_far and not self.has_receipts  # nobody can know what others have saved
        self.has_host = not self.is_far and rnd.random() < .5
        self.habit = rnd.choice(["stays", "retrieves each time", "is made anew each time"])
        self.is_shared, self.forms = rnd.random() < .3, rnd.randint(1, 3)
        self.file = file
        self.looked, self.people, self.offices, self.host, self.held, self.way = set(), {}, {}, None, [], [str(self)]
        self.table = {}  # the items by titles
        self.past = collections.defaultdict(set)  # texts that were replaced, by (title, item)
        self.here, self.savers = [], collections.defaultdict(list)  # whose programs run, and by texts, whose did when they were saved
        self.gone = set()  # titles
        self.given_up = set()  # texts over which their writers have typed
        self.written, self.passed = set(), set()  # texts in a transaction that is not over, and in earlier ones
        self.shown = {}  # by texts, what had been shown in their items to who typed them
        self.unwanted = collections.defaultdict(set)  # by titles, what had been shown to who deleted the row
        self.deleters = collections.defaultdict(set)  # by titles, which begin with the name of who has entered the row
        key = " unique" * self.has_titles_as_keys
        self.ask(f"create table visit(no integer primary key autoincrement, title text{key}, work text check (work not like '%bad'), "
                 "note text, ink blob, stamp text)")
        if self.has_receipts:
            self.ask("create table rowframe_receipts (row_name char(32) not null primary key, version integer not null, "
                     "saved_on char(10) not null, receipt text not null)")
            self.ask("insert into rowframe_receipts values ('since', 1, '2020-01-01', '1')")  # the table has been there for long
        if self.writes_small:
            self.ask("create trigger small after insert on visit begin update visit set note = lower(note) where no = new.no; end")
        if self.fills_in:
            self.ask("create trigger made after insert on visit begin "
                     "update visit set work = coalesce(work, 'T' || no), stamp = title where no = new.no; end")
            self.ask("create trigger changed after update of work, note, ink on visit begin "
                     "update visit set stamp = coalesce(new.work, '') || coalesce(new.note, '') where no = new.no; end")
        for n in range(1, rnd.randint(2, 4) * (random.Random(~seed).random() < .9)):
            self.ask("insert into visit(title, work, note, ink) values (?, ?, ?, ?)", f"J{n}", f"O{n}", f"P{n}", drawn(f"Q{n}"))
        self.look()

    def __getstate__(self):
        """What the next programs find."""
        return {**vars(self), "offices": {}, "host": None, "held": [], "numbers": None}

    def __str__(self):
        office = "everybody saves a file on a machine of their own" if self.is_far else \
            f"the office's copy {self.habit}{', for all' * self.is_shared}{', in a transaction of its host' * self.has_host}"
        return (f"updatewhere={self.where}, order by {self.order}, {'titles are keys' if self.has_titles_as_keys else 'numbered rows'}"
                f"{', done rows are hidden' * self.hides_done}{', a trigger writes notes small' * self.writes_small}{', triggers fill in work and stamps' * self.fills_in}"
                f"{', the database keeps receipts' * self.has_receipts}; {office}")

    def ask(self, statement, *values):
        database = sqlite3.connect(self.file, isolation_level=None)
        try:
            return database.execute(statement, values).fetchall()
        finally:
            database.close()

    def look(self):
        """Compares the table with what it was."""
        rows = self.ask("select title, work, note, ink, stamp from visit")
        titles = [row[0] for row in rows]
        self.stamps = {row[0]: row[4] for row in rows}
        check("a row stands there twice", [title for title in titles if titles.count(title) > 1])
        found = {row[0]: dict(zip(ITEMS, (row[0], row[1], row[2] and row[2].capitalize(), row[3] and row[3][6:10].decode().strip())))
                 for row in rows}
        # Another machine may have a new row that was saved and deleted here.
        check("a deleted row has come back", [title for title in found if title in self.gone and not (self.is_apart and title[0] != "J")])
        for title, items in found.items():
            for item, text in items.items():
                before = self.table.get(title, {}).get(item)
                if text == before:
                    continue
                # Where nothing is compared, nobody else can know that another machine had saved it, or a colleague for its writer.
                is_apart = any(title in each.apart for each in self.people.values())
                is_known = self.where or (self.here in self.savers[text] if self.is_apart else not is_apart)
                check("a text has come back that was replaced", [text] * bool(is_known and text in self.past[title, item]))
                self.savers[text].append(self.here)
                check("a text is gone", [before] * (text is None))
                check("somebody has replaced a text unseen",
                      [before, text] * bool(is_typed(before) and self.where and before not in self.shown.get(text, {before})))
                self.past[title, item].add(before)
        for title in self.table.keys() - found.keys():
            unseen = [text for item, text in self.table[title].items() if is_typed(text) and self.where and (self.where == 1 or item == "ink")]
            check("a row is gone that nobody has deleted", [title] * (title not in self.unwanted))
            check("somebody has deleted a text unseen", [text for text in unseen if text not in self.unwanted[title]])
            self.gone.add(title)
        self.table = found

    def was_there(self, title, item, text):
        return text == self.table.get(title, {}).get(item) or text in self.past[title, item] | self.given_up or title in self.gone

    def connected(self, copy):
        if self.host:
            copy.SetTransaction(self.host)
        else:
            copy.SetTransactionTexts(*rowframe.login(self.file))
        return copy

    def settle(self, is_kept=True):
        """The host ends its transaction."""
        if is_kept:  # the transaction may have replaced them itself
            self.given_up |= self.written
            self.passed |= self.written
        self.written = set()
        if self.host:
            (rf.rfTransactionCommit if is_kept else rf.rfTransactionRollback)(self.host)
        for copy in self.held:
            if is_kept:
                copy.ResetUpdate()
        self.held = []


class Office:
    """Has a copy that saves what others send."""

    def __init__(self):
        self.renew()

    def renew(self):
        WORLD.settle()
        key = ITEMS[0] if WORLD.has_titles_as_keys else "no"
        self.copy = WORLD.connected(rf.open(DEFINITION.format(
            hidden="where work is null or work not like '%done'" * WORLD.hides_done, order=WORLD.order, where=WORLD.where, key=key,
            no_key="" if key == "title" else "key=yes identity=yes", title_key="key=yes" * (key == "title"))))
        return self.retrieve()

    def retrieve(self):
        WORLD.settle()
        return f"the office retrieves {self.copy.Retrieve(0, [])} rows"

    def take(self, request):
        """Gives the copy that has the changes then, and why it does not have all."""
        if not isinstance(request, bytearray):
            return self.copy, None if takes(self.copy, request) else rf.rfGetFailure()
        copy = restored(bytes(request), self.copy)
        return (WORLD.connected(copy), None) if copy else (None, rf.rfGetFailure())

    def save(self, request, typed=frozenset()):
        """As the manual says. Gives what is answered, and why not all is saved."""
        if WORLD.habit != "stays":
            self.renew() if WORLD.habit.startswith("is made") else self.retrieve()
        copy, why = self.take(request)
        if not copy:
            return None, why
        if copy.Update(0, int(bool(WORLD.host))) != 0:
            return copy, f"{why or ''} {rf.rfGetFailure()}".strip()
        if WORLD.host:
            WORLD.held.append(copy)
            WORLD.written |= typed
        return copy, why


def extended(copy):
    return rf.interface("IRowframeEx", rf.CreateRowframeInterface(copy, rf.RF_EXTENDED_INTERFACE))


def told_by(copy, rnd, forms):
    """Its changes, or its answer: as a change blob, as JSON, or as a full state."""
    block, length, _ = copy.GetChangeBlob(0)
    if length <= 0:
        return b""
    form = rnd.randrange(min(WORLD.forms, forms))
    return [lambda: ctypes.string_at(block, length), lambda: extended(copy).ExportJson14(1, 1), lambda: bytearray(state_of(copy))][form]()


def takes(copy, told):
    if isinstance(told, str):
        return extended(copy).ImportJsonChecked7(told, ctypes.c_void_p()) >= 0
    return not told or copy.SetChangeBlob(told, len(told), 0) == 0


def state_of(copy):
    block, length, _ = copy.GetFullState()
    return ctypes.string_at(block, length)


def restored(state, own=None):
    made = rf.methods.RestoreFullState(own, state, len(state))[1]
    return made and shown_by(made)


def shown_by(made):
    rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, made)
    return rowframe.Report(rf, made)


class Person:
    """Somebody with a copy of the report. The methods without a docstring are what people do; they tell it in words."""

    def __init__(self, name):
        self.name, self.requests, self.answers, self.copy = name, [], [], None
        self.refused = set()  # titles of rows that nobody has set since
        self.found = {}  # by titles, the ink that the office may have had when the row was refused
        self.taken = set()  # titles of rows that a colleague has changed
        self.apart = set()  # those that both have retrieved: the office takes them for two
        self.misled = set()  # titles of rows that were refused for what the host has taken back since
        self.left = set()  # titles of rows that were given up here: somebody may change them before that is sent
        self.begin()
        self.morning(None)

    def begin(self):
        owner = "" if WORLD.is_shared else self.name
        if owner not in WORLD.offices:
            WORLD.offices[owner] = Office()
        self.office = WORLD.offices[owner]

    def __getstate__(self):
        return {**vars(self), "office": None, "copy": None, "closed": self.state()}

    def state(self):
        return pickle.dumps((state_of(self.copy), self.seen, self.typed, self.deleted)) if self.copy else self.closed

    def open(self, state):
        block, self.seen, self.typed, self.deleted = pickle.loads(state)
        self.copy = restored(block)
        return "the program is closed, and opened from "

    def other(self):
        return next((each for each in WORLD.people.values() if each is not self), self)

    def shown(self):
        """The texts by (title, item), and those on which changes rest. Of two rows, which a colleague's may be, the first one counts."""
        shown, known = {}, {}
        for place in range(self.copy.RowCount(), 0, -1):
            title = self.copy.title[place]
            for item in (*ITEMS[:3], "stamp"):
                shown[title, item] = getattr(self.copy, item)[place]
                known[title, item] = getattr(self.copy, item).Original[place]
            ink = rf.methods.InkPictureGetBlob(self.copy, "ink", place)[0]
            shown[title, "ink"] = known[title, "ink"] = ink and ctypes.string_at(ink + 10, 4).decode().strip()
        return [{key: text and text.capitalize() if key[1] == "note" else text for key, text in each.items()} for each in (shown, known)]

    def see(self):
        shown, known = self.shown()
        for texts in shown, known:
            for key, text in texts.items():
                self.seen[key].add(text)
        return shown

    def look(self):
        """Whether the copy has what was typed, and the table what counts as saved."""
        shown = self.see()
        rows = [(self.copy.title[place], rf.rfGetItemStatus(self.copy.GetWindow(), place, 0, 0)) for place in range(1, self.copy.RowCount() + 1)]
        # Without a typed key, only who saves a colleague's new row can tell which of the numbered ones it is.
        known = [(title, status > 1 and not WORLD.has_titles_as_keys) for title, status in rows]
        check("a copy has a row twice", [title for title, is_new in known if known.count((title, is_new)) > 1])
        rows = dict(reversed(rows))
        for (title, item), text in list(self.typed.items()):
            was_there = WORLD.was_there(title, item, text)
            check("what somebody has typed is gone", [text] * (not was_there and shown.get((title, item)) != text))
            if rows.get(title, 0) == 0:
                check("what counts as saved was never in the table", [text] * (not was_there))
                del self.typed[title, item]
        saved = [(title, item, text) for (title, item), text in shown.items() if rows[title] == 0 and text and item in ITEMS]
        check("what is shown as saved was never in the table", [text for *key, text in saved if not WORLD.was_there(*key, text)])
        for title in [title for title in self.deleted if title in rows]:  # it has come back, to be seen before it is deleted
            self.deleted.remove(title)
            self.left.add(title)

    def touched(self):
        return {title for title, _ in self.typed} | self.deleted

    def place(self, title):
        return self.copy.Find(f"title = '{title}'", 1, self.copy.RowCount())

    def is_new(self, title):
        return rf.rfGetItemStatus(self.copy.GetWindow(), self.place(title), 0, 0) > 1

    def titles(self):
        return [self.copy.title[place] for place in range(1, self.copy.RowCount() + 1)]

    def value(self):
        return f"{self.name}{next(WORLD.numbers)}"

    def some(self, rnd):
        """One of the rows, and rather an own one."""
        return max(self.titles(), key=lambda title: random.Random(f"{title} {rnd.random()}").random() + (title[0] == self.name) / 2, default=None)

    def put(self, title, item, text):
        if item == "ink":
            pathlib.Path(file := WORLD.file + ".ink").write_bytes(drawn(text))
            self.copy.InkPictureLoad(item, self.place(title), file, 0, 0)
        else:
            getattr(self.copy, item)[self.place(title)] = text
        self.refused.discard(title)
        WORLD.shown[text] = set(self.seen[title, item]) | {None}
        if (title, item) in self.typed:
            WORLD.given_up.add(self.typed[title, item])
        self.typed[title, item] = text
        self.seen[title, item].add(text)
        return f"{title} gets the {item} {text}"

    def insert(self, rnd):
        title, place = self.value(), self.copy.InsertRow(rnd.choice([0, 1]))
        self.copy.title[place] = self.typed[title, "title"] = title
        WORLD.shown[title] = {None}
        return f"new row {title}; {self.put(title, 'note', self.value())}"

    def same(self, rnd):
        titles = [title for title in self.other().titles() if title not in self.titles()] if self.other().copy and WORLD.has_titles_as_keys else []
        if not titles:
            return self.insert(rnd)
        title, place = rnd.choice(titles), self.copy.InsertRow(0)
        self.copy.title[place] = self.typed[title, "title"] = title
        return f"new row with the same key as another, {title}; {self.put(title, 'note', self.value())}"

    def change(self, rnd, ending=""):
        title = self.some(rnd)
        return self.put(title, "work" if ending else rnd.choice(ITEMS[1:]), self.value() + ending) if title else self.insert(rnd)

    def spoil(self, rnd):
        return self.change(rnd, " bad") + ", which the table refuses"

    def finish(self, rnd):
        return self.change(rnd, " done")

    def delete(self, rnd):
        title = self.some(rnd)
        return self.drop(title) if title else self.insert(rnd)

    def drop(self, title):
        WORLD.unwanted[title].update(*(self.seen[title, item] for item in ITEMS))
        if not (self.is_new(title) and WORLD.is_apart):  # nobody can know by which number another machine has saved a new row
            self.deleted.add(title)
        WORLD.deleters[title].add(self.name)
        self.give_up(title)
        return f"{title} is deleted"

    def give_up(self, title):
        """The new row leaves this copy. If the table has it, it stays there."""
        self.copy.DeleteRow(self.place(title))
        self.left.add(title)
        self.typed = {key: text for key, text in self.typed.items() if key[0] != title}
        return f"{title} is given up here"

    def keep(self, rnd):
        self.kept = self.state()
        return "the program keeps its full state in a file"

    def reopen(self, rnd):
        return self.open(self.state()) + "its own full state"

    def old(self, rnd):
        return self.open(self.kept) + "the file that it kept"

    def morning(self, rnd):
        way, self.source = self.office.retrieve(), (self.name, len(WORLD.way))
        self.take_over(pickle.dumps((state_of(self.office.copy), collections.defaultdict(set), {}, set())))
        return f"{way}, and hands out its full state"

    def take_over(self, state):
        """Late answers to somebody else are none for this one."""
        self.requests, self.answers, self.kept = [], [], state
        if self.name in WORLD.here:
            self.open(state)
        else:
            self.closed = state

    def share(self, rnd):
        self.source, self.left = self.other().source, self.left | self.other().left
        self.take_over(rnd.choice([self.other().state(), self.other().kept]))
        return f"goes on with a copy of {self.other().name}'s state"

    def file(self, rnd):
        if WORLD.is_far:
            return self.share(rnd)
        file = WORLD.file + ".kvr"
        rf.rfSaveAs(self.other().copy.GetWindow(), file, 12, 0)
        self.source, self.left = self.other().source, self.left | self.other().left
        self.take_over(self.other().state())
        self.copy = shown_by(rf.rfLoadFile(file, None))
        rf.rfLoadUnsavedData(file, self.copy.GetWindow())
        self.keep(rnd)
        return f"opens a copy of {self.other().name}'s report file"

    def both(self, rnd):
        way = self.morning(rnd)
        for each in WORLD.people.values():
            each.source = self.source
            each.take_over(self.kept)
        return f"{way}, one to all"

    def hand(self, rnd):
        other, before = self.other(), self.state()
        message = told_by(other.copy, rnd, 2) if other.copy else None
        if other is self or not message:
            return "no changes of a colleague can go on here"
        shown = self.see()
        if not takes(self.copy, message):
            return f"{self.open(before)}its own full state, as it cannot take a colleague's changes"
        for key, text in shown.items():
            if key[0] not in other.touched():  # what the colleague has saved meanwhile may be shown no more
                self.seen[key].discard(text)
        shown, theirs = self.see(), other.shown()[0]
        # A message tells all that its sender wants: what they have given up since the last one goes here, too.
        self.typed = {key: text for key, text in self.typed.items()
                      if key[0] in self.titles() or not (other.name in WORLD.deleters[key[0]] or key[0] in other.deleted)}
        self.typed.update({key: text for key, text in other.typed.items() if self.name not in WORLD.deleters[key[0]]
                           or key[0][0] == "J" and not (key[0] in self.deleted and text in WORLD.unwanted[key[0]])
                           if key not in self.typed or shown.get(key) != self.typed[key]})  # or it was typed over here since
        self.deleted |= other.deleted
        self.taken |= other.touched()
        for each in self, other:
            each.apart |= other.touched() if other.source != self.source else other.apart
        for (title, item), texts in other.seen.items():  # of other rows nothing comes, and ink only when it was changed
            if title in other.touched() and (item != "ink" or (title, item) in other.typed) and shown.get((title, item)) == theirs.get((title, item)):
                self.seen[title, item] |= texts
        return f"{other.name}'s changes go on here"

    def send(self, rnd, is_answered=True, times=1, is_kept=True, is_held=False):
        request, reasons, way, typed = told_by(self.copy, rnd, 3), self.reasons(), "nothing to send", dict(self.typed)
        if WORLD.is_far:
            return self.save_file(reasons)
        for _ in range(times * bool(request)):
            copy, why = self.office.save(request, {*self.typed.values()})
            check("somebody is refused without a reason", self.needless(why, reasons))
            self.refused |= self.touched() & named_in(why)
            self.hear(why or "")
            way = f"sent{FORMS[type(request)]}, {f'and refused: {why}' if why else 'and saved'}"
        if request and not is_held:
            WORLD.settle(is_kept)
            way += "; the host rolls back" * (not is_kept)
        if request and copy:
            self.requests.append(request)
            self.answers.append((told_by(copy, rnd, 2), {title: self.found[title] for title in self.found.keys() & named_in(why)}))
            if is_answered:
                takes(self.copy, self.answers[-1][0])
                way += "; answered"
                # A row that was never there may still come from somebody else who has it, and what they have added to it stays. Who
                # wants to delete what the office does not show is rid of it.
                hidden = named_in(" ".join(part for part in reasons_in(why) if "not in this list" in part))
                self.deleted = {title for title in self.deleted & WORLD.table.keys() - hidden if title[0] == "J" or title not in named_in(why)}
        if request and is_answered and is_kept and not why and not is_held:
            WORLD.look()
            shown = self.shown()[0]
            check("what is shown as saved was typed over before that",
                  [(key, shown[key], WORLD.table[key[0]][key[1]]) for key in typed if key in shown and key[0] in WORLD.table
                   and shown[key] not in {WORLD.table[key[0]][key[1]], *WORLD.past[key], *WORLD.passed}])
        if request and why:
            self.misled = self.misled - named_in(why) if is_kept else self.misled | named_in(why)
        if request and why and is_answered:
            way += self.mend(why, rnd)
        return way

    def lose(self, rnd):
        return f"{self.send(rnd, is_answered=False)}; the answer is lost"

    def twice(self, rnd):
        return f"{self.send(rnd, times=2)}, and all that once more"

    def undo(self, rnd):
        return self.send(rnd, is_kept=False)

    def hold(self, rnd):
        return f"{self.send(rnd, is_answered=False, is_held=True)}; not committed yet, and the answer is lost"

    def save_file(self, reasons):
        WORLD.connected(self.copy)
        why = rf.rfGetFailure() if self.copy.Update(0, 0) != 0 else None
        check("somebody is refused without a reason", self.needless(why, reasons))
        self.hear(why or "")
        self.deleted &= WORLD.table.keys()  # the same row may still come from another machine that has it as a new one
        self.open(self.state())
        return f"the file is saved{f', and refused: {why}{self.mend(why, None)}' if why else ''}"

    def needless(self, why, reasons):
        """Each row that is named needs a reason of its own."""
        named = named_in(why) & (self.touched() | self.left)
        return [why] * bool(why and not (reasons and named <= reasons))

    def reasons(self):
        """Rows that the table may refuse: they break a rule, or have something that this copy has not shown, or are gone."""
        rows = self.touched() | self.left
        unseen = [title for title in rows for item, text in WORLD.table.get(title, {}).items()
                  if is_typed(text) and text not in self.seen[title, item] and WORLD.where and
                  ((WORLD.where == 1 and item != "ink") or (title, item) in self.typed or title in self.deleted | self.left)]
        unseen += [title for (title, item), text in self.typed.items()  # what a colleague has handed on rests on what they were shown
                   if is_typed(found := WORLD.table.get(title, {}).get(item)) and found not in {text, *WORLD.shown[text]}]
        # No other machine can know that a trigger has made a stamp, and nobody else.
        unseen += [title for title in rows if WORLD.where == 1 and (WORLD.is_apart or title in self.apart) and WORLD.stamps.get(title) not in self.seen[title, "stamp"]]
        unseen += [title for title in self.deleted for text in WORLD.table.get(title, {}).values()
                   if is_typed(text) and text not in WORLD.unwanted[title]]
        gone = [title for title in rows if title in WORLD.gone or title[0] in WORLD.deleters[title]]
        doubts = [title for title, item in self.typed if item == "title" and title in WORLD.table] if WORLD.is_apart else []
        # The office does not show the row any more, unless that is by the work of who has sent it.
        hidden = [title for title in rows if WORLD.hides_done and (work := WORLD.table.get(title, {}).get("work") or "").endswith("done")
                  and (work[0] != self.name or title in self.taken | self.apart)]
        bad = [title for (title, _), text in self.typed.items() if "bad" in text]
        return rows if WORLD.held else {*unseen, *gone, *doubts, *hidden, *bad, *((self.refused | self.misled) & rows)}

    def hear(self, why):
        """What was committed meanwhile may be the reason, or what the office has written in a transaction that is not over. Until
        somebody corrects the row, its conflict is told as it was then."""
        WORLD.look()
        news = named_in(" ".join(part for part in reasons_in(why) if "after it was read here" in part))
        self.found.update((title, {WORLD.table[title]["ink"], *WORLD.written}) for title in WORLD.table.keys() & news)

    def mend(self, why, rnd):
        """What the manual advises."""
        done, parts = [], reasons_in(why)
        self.see()
        for (title, item), text in list(self.typed.items()):
            reason = " ".join(part for part in parts if title in named_in(part))
            if self.place(title) <= 0 or not reason:
                continue
            if "bad" in text:
                done.append(self.put(title, item, self.value()))
            elif "saved before" in reason and title not in WORLD.table:
                done.append(self.put(title, item, self.value()) if item != "title" else "")
            elif title in WORLD.gone or any(words in reason for words in ("deleted the row", "saved before", "has the same", "not in this list")):
                done.append(self.give_up(title) if self.is_new(title) else self.drop(title))
            elif "changed" in reason and item != "title":
                if item == "ink":  # which nobody can ask for, but the message names it
                    self.seen[title, item] |= self.found.get(title, {WORLD.table.get(title, {}).get(item)})
                done.append(self.put(title, item, self.value()))
        return f"; {', '.join(done) or 'it waits'}"

    def colleague(self, rnd):
        WORLD.settle()
        title, item, text = self.some(rnd), rnd.choice(ITEMS[1:]), f"C{next(WORLD.numbers)}"
        if title not in WORLD.table:
            return "a colleague looks at the table"
        WORLD.shown[text] = {WORLD.table[title][item]}
        WORLD.ask(f"update visit set {item} = ? where title = ?", drawn(text) if item == "ink" else text, title)
        return f"a colleague gives {title} the {item} {text}"

    def late(self, rnd):
        """The reason of a refusal comes with its answer."""
        answer, found = rnd.choice(self.answers or [(None, {})])
        if not answer or not takes(self.copy, answer):
            return "an earlier answer comes, or not"
        for title, inks in found.items():
            self.seen[title, "ink"] |= inks
        self.refused |= found.keys() & self.touched()  # what was set before does not count as an answer to that
        return "an earlier answer comes"

    def again(self, rnd):
        if not self.requests:
            return "no request comes once more"
        copy, why = self.office.save(rnd.choice(self.requests))
        self.hear(why or "")
        WORLD.settle()
        return f"an earlier request comes once more{f', and is refused: {why}' if why else ''}"

    def retrieve(self, rnd):
        return self.office.retrieve()

    def renew(self, rnd):
        return f"the office's copy is made anew; {self.office.renew()}"

    def rest(self, rnd):
        check("work is never saved", [*self.typed.values()],
              [title for title in self.deleted & WORLD.table.keys() if not (WORLD.hides_done and "done" in str(WORLD.table[title]["work"]))])
        return "all is saved"


DEEDS = "lose late again twice retrieve renew morning reopen old spoil colleague undo hold finish hand share file both night keep".split()
OFTEN = "insert send lose colleague".split()
MEETINGS = ("insert lose", "insert hand", "insert send old", "finish lose retrieve", "spoil hold send", "share change send",
            "both change send", "share insert send reopen", "file change send lose", "both delete send",
            "insert keep send delete old", "insert share send", "insert hand send night", "insert hand delete send", "insert share delete lose",
            "insert file delete send", "insert hand delete old keep send", "insert same send", "insert same share lose")


def deeds_of(seed):
    """Few kinds in one history, so that they meet often."""
    rnd = random.Random(seed)
    kinds = rnd.choice(MEETINGS).split() if rnd.random() < .4 else rnd.sample(["delete", *OFTEN * 3, *DEEDS], rnd.randint(2, 5))
    people = rnd.choice(["A", "AB", "AB"])
    return [(rnd.choice([*kinds, "change"]), rnd.choice(people), n + rnd.random()) for n in range(1, rnd.randint(8, 24))]


def day(world, deeds):
    """All programs start anew. Gives what is left to do, and what they remember."""
    global WORLD
    WORLD = world
    if world.has_host:
        world.host = rf.rfCreateTransaction(["SQLite", world.file])
        rf.rfTransactionConnect(world.host)
    names = world.here = sorted({name for _, name, _ in deeds[:1 if world.is_far else None]})
    if world.is_far:
        os.environ["XDG_STATE_HOME"] = f"{world.file}.{names[0]}"
        os.makedirs(os.environ["XDG_STATE_HOME"], exist_ok=True)
    try:
        for name in names:
            if name in world.people:
                world.people[name].begin()
                world.people[name].open(world.people[name].closed)
            else:
                world.people[name] = Person(name)
            world.people[name].look()
        for deed, name, number in deeds[:1] if world.is_far else deeds:
            deeds = deeds[1:]
            world.numbers = itertools.count(20 * int(number))
            world.way.append(f"{name}: {deed}")
            if deed == "night":
                world.settle()
                world.look()
                world.way[-1] = "all programs end, and start anew"
                break
            world.way[-1] = f"{name}: {getattr(world.people[name], deed)(random.Random(number))}"
            world.look()
            for each in names:
                world.people[each].look()
    except Fault as fault:
        return world.looked, {fault.args[0]: [*world.way, *map(str, filter(None, fault.args[1:]))]}, []
    return world, {}, deeds


def live(seed, deeds):
    """Gives what was looked at on the way, and what was wrong, with the way to it."""
    names = sorted({name for _, name, _ in deeds})
    deeds = [*deeds, *((deed, name, EVENING + n) for n, deed in enumerate(["send"] * 8 + ["rest"]) for name in names)]
    with tempfile.TemporaryDirectory(prefix="copies-") as folder:
        os.environ["XDG_STATE_HOME"] = folder
        world, wrong = World(seed, f"{folder}/visits.db"), {}
        while deeds:
            answer, status = apart(day, world, deeds)
            if status:
                ended = f"the program ended with status {status}"
                return {ended}, {ended: [str(world), *map(str, deeds)]}
            world, wrong, deeds = answer
    return (world, wrong) if wrong else (world.looked, wrong)


sys.exit(tell(live, deeds_of))
