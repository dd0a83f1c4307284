"""Random changes to the rows of a report, and the same to lists in Python:  rows.py LIBRARY SOURCES [SEED [RUNS]]

After each step buffers, ids, statuses, original values, selection, groups and totals must agree."""
import functools
import itertools
import random
import sys
from decimal import Decimal

sys.dont_write_bytecode = True
sys.path.insert(0, sys.argv[2] + "/examples")
import rowframe

rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
PLACE = 'alignment="0" border="0" color="0" x="0" y="0" width="9" height="9"'
COLUMNS = {"k": "long", "g": "char(9)", "n": "number", "d": "decimal(2)", "s": "char(9)"}
VALUES = [list(range(20)), ["a", "b", "c"], [1.5, 2.0, -3.0], [Decimal("0.25"), Decimal(10)], ["x", "y", ""]]
COMPUTED = {"total": "sum(n)", "so_far": "cumulativesum(k)", "below": "k[1]", "of_group": "sum(d for group 1)",
            "last": "last(k for group 2)"}
FILTERS = {"": lambda row: True, "k > 5": lambda row: row[0] is not None and row[0] > 5, "isnull(g)": lambda row: row[1] is None,
           "s = 'x' or n > 0": lambda row: row[4] == "x" or (row[2] or 0) > 0, "1 = 2": lambda row: False}
SORTS = {"": [], "k a": [(0, 1)], "g a s d": [(1, 1), (4, -1)], "d d, k * -1 a": [(3, -1), (0, -1)]}
PRIMARY, DELETED, FILTERED = range(3)
BUFFERS = ["Primary", "Delete", "Filter"]


def definition(storage, rows=()):
    columns = " ".join(f'column=(type={kind} update=yes name={name} dbname="{name}")' for name, kind in COLUMNS.items())
    shown = "\n".join([f"column(band=detail id={number} name={name} tabsequence={number} {PLACE})"
                       for number, name in enumerate(COLUMNS, 1)]
                      + [f'compute(band=detail name={name} expression="{text}" {PLACE})' for name, text in COMPUTED.items()])
    data = ", ".join("null" if item is None else f'"{item}"' if isinstance(item, str) else str(item)
                     for row in rows for item in row)
    return f"""release 25; rowframe() detail(height=9) table({columns} update="t" data.storage={storage})
group(level=1 by=("g") header.height=9 trailer.height=9) group(level=2 by=("s") header.height=9 trailer.height=9)
{shown} {f"data({data})" if rows else ""}"""


class Row(list):
    """Its items, and what is known of them."""
    id, isNew, isModified, isSelected, wasSent = 0, False, False, False, False

    def __init__(self, items, **marks):
        super().__init__(items)
        self.originals = {}
        vars(self).update(marks)

    def change(self, column, value):
        if not self.isNew:
            self.originals.setdefault(column, self[column])
        self[column], self.isModified = value, True

    def before(self):
        return [self.originals.get(column, item) for column, item in enumerate(self)]

    def status(self):
        return 2 * self.isNew + self.isModified


def in_order(keys):
    """Nulls come first in both directions."""
    def compare(row, other):
        for column, direction in keys:
            a, b = row[column], other[column]
            if a != b:
                return (b is None) - (a is None) if None in (a, b) else direction * (1 if a > b else -1)
        return 0
    return functools.cmp_to_key(compare)


class Run:
    def __init__(self, seed):
        self.random = random.Random(seed)
        self.storage = self.random.choice(["memory", "disk"])
        self.start = [self.items() for _ in range(self.random.choice([0, 1, 5, 60]))]
        self.report, self.peer = (rf.open(definition(self.storage, rows)) for rows in (self.start, ()))
        self.rows = [[Row(items, id=number) for number, items in enumerate(self.start, 1)], [], []]
        self.filter, self.isFilterNew, self.sort, self.isShared = "", False, "", False

    def items(self):
        return [self.random.choice([None, *values]) for values in VALUES]

    def expect(self, what, found, expected):
        if found != expected:
            raise AssertionError(f"{what}\n  found    {found!r}\n  expected {expected!r}")

    # Each step returns what the report answered, and what it should have.

    def insert(self, by, rows):
        before = self.random.randrange(len(rows) + 2)
        found, place = by.InsertRow(before), before if 1 <= before <= len(rows) else len(rows) + 1
        rows.insert(place - 1, Row([None] * len(COLUMNS), isNew=True, id=by.GetRowIdFromRow(place, PRIMARY)))
        return found, place

    def delete(self, by, rows):
        number = self.random.randrange(len(rows) + 1)
        if number == len(rows):
            return by.DeleteRow(number + 1), -1
        row = rows.pop(number)
        self.rows[DELETED] += [] if row.isNew and not row.wasSent else [row]
        return by.DeleteRow(number + 1), 1

    def change(self, by, rows):
        number, column = self.random.randrange(len(rows)), self.random.randrange(len(COLUMNS))
        value = self.items()[column]
        rows[number].change(column, value)
        if value is None:
            return by.SetItemNull(number + 1, column + 1), 0
        return by.SetItemFromText(number + 1, column + 1, PRIMARY, str(value)), 0

    def type(self, by, rows):
        """What was typed is accepted before rows change places."""
        number, column = self.random.randrange(len(rows)), self.random.randrange(len(COLUMNS))
        value = self.items()[column]
        if value in (None, "", rows[number][column]):
            return 0, 0
        by.SetRow(number + 1), by.SetColumn(column + 1), by.SetCurrentText(str(value))
        rows[number].change(column, value)
        return self.random.choice([self.apply_filter, self.insert])(by, rows)

    def set_status(self, by, rows):
        number, status = self.random.randrange(len(rows)), self.random.randrange(4)
        row = rows[number]
        if status == 0:
            row.isModified, row.originals = False, {}
        row.isNew = row.isNew if status == 0 else status >= 2
        row.isModified = row.isModified or status in (1, 3)
        return by.SetItemStatus(number + 1, 0, PRIMARY, status), 0

    def move(self, by, _, mode=rf.RF_MOVE):
        source, target = self.random.choices(range(3), [4, 1, 1], k=2)
        here, there = self.rows[source], self.rows[target]
        if not here:
            return 0, 0
        first = self.random.randrange(len(here))
        end, before = min(first + self.random.randint(1, 5), len(here)), self.random.randint(0, len(there))
        answer = by.MoveRows(first + 1, end, source, by, before + 1, target, mode)
        moved = here[first:end]
        if mode == rf.RF_COPY:
            there[before:before] = [Row(row, isNew=True, isModified=True, id=by.GetRowIdFromRow(before + 1 + number, target))
                                    for number, row in enumerate(moved)]
        elif here is not there or not first <= before <= end:
            del here[first:end]
            place = before - len(moved) if here is there and before > first else before
            there[place:place] = moved
        return answer, 0

    def copy(self, by, rows):
        return self.move(by, rows, rf.RF_COPY)

    def discard(self, by, _):
        buffer = self.random.choice([number for number in range(3) if self.rows[number]])
        first = self.random.randrange(len(self.rows[buffer]))
        del self.rows[buffer][first:first + 2]
        return by.DiscardRows(first + 1, first + 2, buffer), 0

    def set_filter(self, by, rows):
        self.filter, self.isFilterNew = self.random.choice(list(FILTERS)), True
        self.expect("SetFilter", by.SetFilter(self.filter), 0)
        return self.apply_filter(by, rows)

    def apply_filter(self, by, rows):
        hidden = self.rows[FILTERED]
        comeBack = self.isFilterNew and bool(hidden)
        if comeBack:
            rows += hidden
            hidden.clear()
        keeps = FILTERS[self.filter]
        hidden += [row for row in reversed(rows) if not keeps(row)]
        rows[:] = [row for row in rows if keeps(row)]
        self.isFilterNew = False
        answer = by.Filter()
        if comeBack:  # each to a place of its own, which is taken as it is; sorted rows are sorted again
            for buffer in (PRIMARY, FILTERED):
                ids = [by.GetRowIdFromRow(number, buffer) for number in range(1, len(self.rows[buffer]) + 1)]
                self.rows[buffer].sort(key=lambda row: ids.index(row.id) if row.id in ids else len(ids))
            self.expect("sorted rows", list(map(list, rows)), list(map(list, sorted(rows, key=in_order(SORTS[self.sort])))))
        return answer, 1

    def set_sort(self, by, rows):
        self.sort = self.random.choice(list(SORTS))
        rows.sort(key=in_order(SORTS[self.sort]))
        self.expect("SetSort", by.SetSort(self.sort), 1)
        return by.Sort(), int(bool(self.sort))

    def select(self, _, rows):
        number = self.random.randrange(len(rows))
        rows[number].isSelected = not rows[number].isSelected
        return self.report.SelectRow(number + 1, rows[number].isSelected), 0

    def share(self, *_):
        self.isShared = not self.isShared
        return self.peer.ShareData(self.report) if self.isShared else self.peer.ShareDataOff(), 0

    def reset_update(self, by, _):
        self.rows[DELETED].clear()
        for row in self.rows[PRIMARY] + self.rows[FILTERED]:
            row.originals, row.isNew, row.isModified = {}, row.isNew and not row.isModified, False
        return by.ResetUpdate(), 0

    def send_changes(self, *_):
        """Another copy of the report as it was at first takes over all rows that were touched, also those that are as they
        were again: nobody has said yet that what went before is not saved."""
        block, length, count = self.report.GetChangeBlob(0)
        touched = [[row for row in rows if row.status() or row.wasSent or rows is self.rows[DELETED]] for rows in self.rows]
        for row in itertools.chain(*touched):
            row.wasSent = True
        if not count:
            return sum(map(len, touched)), 0
        with rf.open(definition(self.storage, self.start)) as other:
            self.expect("SetChangeBlob", other.SetChangeBlob(block, length, 0), 0)
            self.report.FreeBlock(block)
            for buffer, rows in enumerate(touched):
                found = [each for each in self.rows_of(other, buffer) if each[2] or buffer == DELETED]
                expected = [self.plain((list(row), row.before(), row.status() or int(buffer != DELETED))) for row in rows]
                found = sorted(map(self.plain, found))
                # What counts as saved again, and a new row that is gone, may be left out: the other copy forgets it.
                for text, row in list(zip(expected, rows)):
                    if (not row.status() or (buffer == DELETED and row.isNew)) and expected.count(text) > found.count(text):
                        expected.remove(text)
                self.expect(f"changed rows, {BUFFERS[buffer]}", found, sorted(expected))
        return count, sum(map(len, touched))

    @staticmethod
    def plain(row):
        return str([[str(item + 0) if isinstance(item, float) else str(item.normalize()) if isinstance(item, Decimal) else item
                     for item in items] for items in row[:2]] + [row[2]])

    def rows_of(self, report, buffer):
        count = [report.RowCount, report.DeletedCount, report.FilteredCount][buffer]()
        columns = [getattr(getattr(report, name), BUFFERS[buffer]) for name in COLUMNS] if count else []
        return [(list(items), list(originals), report.GetItemStatus(number, 0, buffer)) for number, (items, originals) in
                enumerate(zip(zip(*(column.value for column in columns)), zip(*(column.Original.value for column in columns))), 1)]

    def check(self, report):
        for buffer, rows in enumerate(self.rows):
            self.expect(BUFFERS[buffer], self.rows_of(report, buffer), [(list(row), row.before(), row.status()) for row in rows])
            self.expect("ids", [report.GetRowIdFromRow(number, buffer) for number in range(1, len(rows) + 1)], [row.id for row in rows])
        rows = self.rows[PRIMARY]
        self.expect("selected", [self.report.IsSelected(number) for number in range(1, len(rows) + 1)], [row.isSelected for row in rows])
        for number in self.random.sample(range(len(rows)), min(4, len(rows))):
            group, inner = self.group_of(number, [1]), self.group_of(number, [1, 4])
            keys = [row[0] for row in inner if row[0] is not None]
            self.expect(f"totals of row {number + 1}", [getattr(report, name)[number + 1] for name in COMPUTED], [
                sum(row[2] or 0 for row in rows), sum(row[0] or 0 for row in rows[:number + 1]),
                rows[number + 1][0] if number + 1 < len(rows) else None, sum(row[3] or 0 for row in group), keys[-1] if keys else None])

    def group_of(self, number, columns):
        groups = itertools.groupby(enumerate(self.rows[PRIMARY]), key=lambda row: [row[1][column] for column in columns])
        return next([row for _, row in group] for group in (list(each) for _, each in groups) if number <= group[-1][0])

    def run(self, steps):
        names = [step.__name__ for step in steps]
        done = []
        try:
            self.check(self.report)
            for name in self.random.choices(names, list(steps.values()), k=120):
                if not self.rows[PRIMARY] and name not in ("insert", "share", "set_filter", "move"):
                    continue
                by = self.random.choice([self.report, self.peer]) if self.isShared else self.report
                done.append(name + " by the peer" * (by is self.peer))
                self.expect("answer", *getattr(self, name)(by, self.rows[PRIMARY]))
                for report in [self.report, self.peer][:1 + self.isShared]:
                    self.check(report)
        except AssertionError as error:
            sys.exit(f"after {', '.join(done[-9:])}: {error}")
        finally:
            self.peer.Free(), self.report.Free()


STEPS = {Run.insert: 6, Run.delete: 5, Run.change: 12, Run.type: 5, Run.set_status: 3, Run.move: 6, Run.copy: 2, Run.discard: 2,
         Run.set_filter: 4, Run.apply_filter: 2, Run.set_sort: 4, Run.select: 3, Run.share: 2, Run.reset_update: 1,
         Run.send_changes: 3}
seed, runs = (int(word) for word in (sys.argv[3:] + ["1", "12"][len(sys.argv) - 3:]))
for number in range(seed, seed + runs):
    print("seed", number, flush=True)
    Run(number).run(STEPS)
