#!/usr/bin/env python3
"""ordinary_days.py PROGRAM [FIRST LAST [FOLDER]]: lists as tills and people write them, imported day after day.

Each seed is a week of three firms, in languages that the program does not know. A list has records, and what stands around
them: totals, balances, days off, words for the reader. The program may ask: then the first printed select that is true is
taken, and kept for the next days. A day fails where other records are saved than the list has, or where no select helps.
With a FOLDER the files and tables stay there.
"""
import collections
import concurrent.futures
import datetime
import os
import pathlib
import random
import re
import sqlite3
import subprocess
import sys
import tempfile

program = pathlib.Path(sys.argv[1]).resolve()
first, last = (int(word) for word in (sys.argv[2:4] or (1, 4)))

BASQUE = dict(
    region="eu_ES", separator=";", comma=True, day="%Y/%m/%d", sign="%s €",
    till=["Eguna", "Artikulua", "Kopurua", "Guztira"], bills=["Bezeroa", "Eguna", "Zerbitzua", "Zenbatekoa"],
    cash=["Eguna", "Azalpena", "Sarrerak", "Irteerak", "Saldoa"],
    items=["Kafesnea", "Tortilla pintxoa", "Zuritoa", "Gilda", "Eguneko menua", "Txakolina (kopa)"], discount="Deskontua",
    people=["Ane Etxeberria", "Hotel Arrano", "Iker"], came=["Egunaren salmenta", "Aurrerakina"], went=["Argindarra", "Ogia", "Postari"],
    total=["Guztira", "Eguneko guztira", "Denera"], part="Azpitotala", ways=["Eskudirua", "Txartela"],
    opening="Hasierako saldoa", closing="Amaierako saldoa", closed="Itxita")
MALAY = dict(
    region="ms_MY", separator=",", comma=False, day="%d/%m/%Y", sign="RM%s",
    till=["Tarikh", "Barang", "Kuantiti", "Jumlah"], bills=["Pelanggan", "Tarikh", "Perkara", "Harga"],
    cash=["Tarikh", "Butiran", "Masuk", "Keluar", "Baki"],
    items=["Periuk tekanan 6L", "Senduk kayu", "Kuali besi", "Cawan", "Pisau dapur"], discount="Diskaun",
    people=["Puan Aminah", "Kedai Ros", "Encik Lim"], came=["Jualan", "Bayaran Encik Lim"], went=["Sewa", "Elektrik", "Minyak"],
    total=["Jumlah", "JUMLAH BESAR", "Jumlah keseluruhan"], part="Jumlah kecil", ways=["Tunai", "Kad"],
    opening="Baki awal", closing="Baki akhir", closed="Tutup")
GREEK = dict(
    region="el_GR", separator=";", comma=True, day="%d/%m/%Y", sign="%s €",
    till=["Ημερομηνία", "Είδος", "Ποσότητα", "Αξία"], bills=["Πελάτης", "Ημερομηνία", "Περιγραφή", "Ποσό"],
    cash=["Ημερομηνία", "Αιτιολογία", "Έσοδα", "Έξοδα", "Υπόλοιπο"],
    items=["Ψωμί χωριάτικο", "Κουλούρι", "Τυρόπιτα", "Μπουγάτσα", "Καφές"], discount="Έκπτωση",
    people=["Μαρία Παππά", "Ξενοδοχείο Άλφα", "κ. Νίκος"], came=["Εισπράξεις ημέρας", "Παραγγελία γάμου"], went=["Αλεύρι", "Βενζίνη", "Γάλα"],
    total=["Σύνολο", "ΣΥΝΟΛΟ ΗΜΕΡΑΣ", "Γενικό σύνολο"], part="Μερικό σύνολο", ways=["Μετρητά", "Κάρτα"],
    opening="Από μεταφορά", closing="Σε μεταφορά", closed="Κλειστά")


class Firm:
    """How one firm writes its lists for a week. A list gives its lines, each with the record that it is, or None."""

    def __init__(self, words, seed):
        self.words, self.random = words, random.Random(seed)
        self.total = self.random.choice([None, *words["total"]])
        self.sign = self.random.choice(["%s", words["sign"]])
        self.isFirst, self.isOnce, self.hasParts, self.hasWays, self.isDated, self.hasBalances, self.hasSums = (
            self.random.random() < share for share in (.5, .3, .5, .2, .5, .5, .4))
        self.balance = self.random.randint(300, 900)

    def amount(self, value, sign=True):
        text = f"{value:,.2f}"
        text = text.translate(str.maketrans(",.", ".,")) if self.words["comma"] else text
        return self.sign % text if sign else text

    def some(self, texts, most):
        return self.random.sample(texts, min(len(texts), self.random.randint(1, most)))

    def till(self, day):
        """Day, item, pieces and amount; below them the total, and how it was paid."""
        written, total, lines = day.strftime(self.words["day"]), 0, []
        if self.random.random() < .1:
            return [([written, self.words["closed"], "", ""], None)]
        for item in self.some(self.words["items"], 5):
            pieces = self.random.randint(1, 30)
            value = pieces * self.random.choice([1.5, 2.2, 14.5])
            total += value
            lines.append(([written, item, str(pieces), self.amount(value)], (str(day), item, pieces, value)))
        if self.random.random() < .15:
            total -= 1
            lines.append(([written, self.words["discount"], "", self.amount(-1)], (str(day), self.words["discount"], None, -1)))
        below = lambda word, value: ([word, "", "", self.amount(value)] if self.isFirst else ["", word, "", self.amount(value)], None)
        if self.total:
            lines.append(below(self.total, total))
            if self.hasWays:
                cash = round(total * .3, 2)
                lines += [below(self.words["ways"][0], cash), below(self.words["ways"][1], total - cash)]
        return lines

    def bills(self, day):
        """Customer, day, item and amount; a customer may be written once, and have a total."""
        written, total, lines = day.strftime(self.words["day"]), 0, []
        for customer in self.some(self.words["people"], 3):
            part = 0
            for i, item in enumerate(self.some(self.words["items"], 3)):
                value = self.random.randint(100, 90000) / 100
                part += value
                lines.append((["" if i and self.isOnce else customer, written, item, self.amount(value)], (customer, str(day), item, value)))
            total += part
            if self.hasParts:
                lines.append((["", "", self.words["part"], self.amount(part)], None))
        if self.total:
            lines.append(([self.total, "", "", self.amount(total)] if self.isFirst else ["", "", self.total, self.amount(total)], None))
        return lines

    def cash(self, day):
        """Day, text, what came in, what went out, and the balance; balances and sums around them."""
        written, sums, lines = day.strftime(self.words["day"]), [0, 0], []
        around = lambda word, *amounts: ([written if self.isDated else "", word, *amounts], None)
        if self.hasBalances:
            lines.append(around(self.words["opening"], "", "", self.amount(self.balance, False)))
        for text in self.some(self.words["came"] + self.words["went"], 4):
            isOut = text in self.words["went"]
            value = round(self.balance * self.random.uniform(.02, .3), 2)
            self.balance = round(self.balance + (-value if isOut else value), 2)
            sums[isOut] += value
            amounts = ["", self.amount(value, False)] if isOut else [self.amount(value, False), ""]
            lines.append(([written, text, *amounts, self.amount(self.balance, False)], (str(day), text, -value if isOut else value)))
        if self.hasSums:
            lines.append(around(self.total or self.words["total"][0], *(self.amount(value, False) for value in sums), ""))
        if self.hasBalances:
            lines.append(around(self.words["closing"], "", "", self.amount(self.balance, False)))
        return lines


def marksOf(select):
    return re.findall(r' ([-+])(.*?)(?= [-+]|")', select)


def answer(said, select, records, came):
    """The first select that the program offers and that says nothing untrue: "-word" leaves lines out, "+word" says that they are records."""
    texts = {text for record in records for text in record if isinstance(text, str)}
    isRecord = lambda word: word in texts or word.endswith("...") and any(text.startswith(word[:-3]) for text in texts)
    asked = re.search(r'Line \d+, "([^"]*)"', said)

    def isTrue(mark, word):
        if word in ("", "..."): # each line without this value, or with that of the line above
            return mark == "-" or not asked or isRecord(asked[1])
        return isRecord(word) if mark == "+" else not isRecord(word) and word != came

    for way in re.findall(r'select (?:(?!\bselect ).)*? from list\b|\w+ as "[^"]*"(?!,| from )', said):
        if not way.startswith("select "):
            way = re.sub(rf'\b{way.split()[0]}( as "[^"]*")?(?=,| from )', lambda _, way=way: way, select, count=1)
        if way != select and all(isTrue(*mark) for mark in marksOf(way) if mark not in marksOf(select)):
            return way
    return None


def rounded(rows):
    return [tuple(round(value, 2) if isinstance(value, float) else value for value in row) for row in rows]


def week(words, kind, seed, folder):
    """What became of each day, and the story of those that failed."""
    firm = Firm(words, f"{words['region']} {kind} {seed}")
    headings = words[kind]
    columns = {"till": ["day date", "item varchar(40)", "pieces integer", "amount decimal(10,2)"],
               "bills": ["customer varchar(40)", "day date", "item varchar(40)", "amount decimal(10,2)"],
               "cash": ["day date", "item varchar(40)", "amount decimal(10,2)"]}[kind]
    names = [column.split()[0] for column in columns]
    shown = headings[:2] + [f"{headings[2]} -{headings[3]}"] if kind == "cash" else headings
    select = "select id, " + ", ".join(f'{name} as "{heading}"' for name, heading in zip(names, shown)) + " from list"
    database = folder / f"{words['region']}-{kind}-{seed}.db"
    table = sqlite3.connect(database)
    table.execute(f"create table list (id integer primary key, {', '.join(columns)})")
    table.commit()
    results = []
    for number in range(7):
        lines = getattr(firm, kind)(datetime.date(2026, 1 + seed % 12, 3) + datetime.timedelta(number))
        file = database.with_name(f"{database.stem}-{number + 1}.csv")
        quoted = lambda text: f'"{text}"' if words["separator"] in text else text
        file.write_text("".join(words["separator"].join(map(quoted, line)) + "\n" for line in [headings, *(line for line, _ in lines)]))
        wanted, story = [record for _, record in lines if record], file.read_text()
        while select:
            done = subprocess.run([program, "--db", database, "--select", select, "--import", file, "--update"], capture_output=True,
                                  text=True, env=os.environ | {"LC_ALL": f"{words['region']}.UTF-8", "QT_QPA_PLATFORM": "offscreen"})
            story += f"$ {select}\n{done.stderr}"
            if done.returncode == 0:
                break
            select = answer(done.stderr, select, wanted, headings[2])
        if not select:
            return results + [("no way out", story)]
        saved = rounded(table.execute(f"select {', '.join(names)} from list order by id"))
        table.execute("delete from list")
        table.commit()
        isRight = saved == rounded(wanted)
        results.append(("right" if isRight else "WRONG", story if isRight else f"{story}saved  {saved}\nwanted {wanted}\n"))
    return results


def main(folder):
    jobs = [(words, kind, seed, folder) for seed in range(first, last + 1) for words in (BASQUE, MALAY, GREEK) for kind in ("till", "bills", "cash")]
    with concurrent.futures.ThreadPoolExecutor(4) as threads:
        results = [result for days in threads.map(lambda job: week(*job), jobs) for result in days]
    for result, story in results:
        if result != "right":
            print(f"{result}:\n{story}")
    print(*(f"{number} {result}" for result, number in collections.Counter(result for result, _ in results).items()), sep=", ")
    return any(result != "right" for result, _ in results)


if len(sys.argv) > 4:
    sys.exit(main(pathlib.Path(sys.argv[4])))
with tempfile.TemporaryDirectory() as work:
    sys.exit(main(pathlib.Path(work)))
