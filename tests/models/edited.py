"""An edited report shows what a new one with the same rows shows:  edited.py LIBRARY SOURCES [SEED [RUNS]]

Totals, groups and the places of rows are kept from one look to the next. After random edits the totals, the window and the
printed pages must be those of a report that has kept nothing."""
import ctypes
import pathlib
import random
import re
import sys
import tempfile
from decimal import Decimal

sys.dont_write_bytecode = True
sys.path.insert(0, sys.argv[2] + "/examples")
import rowframe

rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
WIDTH, HEIGHT = 900, 500
FONT = 'alignment="0" font.face="DejaVu Sans" font.height="-8" background.mode="1"'
COLUMNS = {"region": "char(9)", "city": "long", "amount": "decimal(2)", "pieces": "long", "note": "char(0)"}
WORDS = "paper lamp chair desk monitor notebook shelf".split()
COMPUTED = {
    "so_far": "cumulativesum(amount for all)", "so_far_here": "cumulativesum(amount for group 2)", "before": "amount[-1]",
    "part": "percent(amount for group 1)", "each": "amount / pieces", "of_each": "sum(each for group 1)", "row": "getrow()",
    "kinds": "count(note for group 1 distinct)", "mean": "avg(pieces for group 2)", "first": "first(amount for group 1)",
    "most": "max(amount for all)", "middle": "median(pieces for group 1)", "behind": "sum(amount[1] for group 1)",
    "many": "sum(if(pieces > 3, amount, 0) for group 1)", "chain": "of_each + so_far", "all_rows": "sum(amount for all)"}
SORTS = ["region a, city a", "region d, city a", "pieces d"]
FILTERS = ["", "amount > 3", "pieces < 7", "amount > avg(amount for all)"]


class Canvas(ctypes.Structure):
    _fields_ = [("pixels", ctypes.c_void_p)] + [(name, ctypes.c_int32) for name in ("width", "height", "bytes_per_line")]


def definition(grows, has_groups, new_page):
    """Without its rows. Rows are as high as their notes, or all alike; without groups they stand on one long page,
    and then no look depends on the row."""
    auto = "height.autosize=yes" if grows else ""
    columns = " ".join(f'column=(type={kind} update=yes name={name} dbname="{name}")' for name, kind in COLUMNS.items())
    shown = [f'column(band=detail id={number} name={name} x="{60 * number - 60}" y="0" width="60" height="14" {auto} {FONT})'
             for number, name in enumerate(COLUMNS, 1)]
    color = "0~tif(amount > avg(pieces for all), 255, 0)" if has_groups else "0"
    shown += [f'compute(band=detail name={name} expression="{text}" format="0.000" x="{300 + 36 * number}" y="0" width="36" '
              f'height="12" color="{color}" {FONT})'
              for number, (name, text) in enumerate(COMPUTED.items())]
    bands = {"footer": "string(pagecount()) + ' ' + string(sum(amount for page))"}
    groups = f"""group(level=1 by=("region") header.height=18 trailer.height=18 newpage={new_page})
group(level=2 by=("city") header.height=0 trailer.height=18)"""
    if has_groups:
        bands |= {"header.1": "string(region) + ' on page ' + string(page())", "trailer.1": "sum(amount for group 1)",
                  "trailer.2": "sum(amount for group 2) / all_rows"}
    shown += [f'compute(band={band} expression="{text}" x="0" y="0" width="300" height="14" {FONT})' for band, text in bands.items()]
    text = "\n".join([f"""release 25; rowframe(units=1 print.orientation=1 print.margin.top=300) detail(height=16 {auto}) footer(height=18)
table({columns} update="t")""", groups * has_groups] + shown)
    return text if has_groups else re.sub("for group [12]", "for all", text)


def written(item):
    return "null" if item is None else f'"{item}"' if isinstance(item, str) else str(item)


class Window:
    def __init__(self, text, rows):
        error = rowframe.buffer(256)
        items = ", ".join(written(item) for row in rows for item in row)
        report = rf.rfCompile(f"{text}\ndata({items})" if rows else text, error, None)
        if not report:
            raise rowframe.Error(rowframe.read_text(error))
        self.window = rf.rfCreateWindow(None, None, rf.RF_VERTICAL_BAR, 0, 0, WIDTH, HEIGHT, 0, None, None, report)
        self.report = rowframe.Report(rf, report)

    def rows(self):
        return list(zip(*(getattr(self.report, name).Primary.value for name in COLUMNS))) if self.report.RowCount() else []

    def picture(self):
        pixels = (ctypes.c_uint32 * (WIDTH * HEIGHT))()
        rf.rfPaintDC(self.window, Canvas(ctypes.addressof(pixels), WIDTH, HEIGHT, 4 * WIDTH), None)
        return bytes(pixels)

    def picture_at(self, row):
        for each in (1, self.report.RowCount(), row):  # the way there decides where in the window it stands
            self.report.SetRow(each), self.report.SendMessage(rf.RFM_SCROLLTOROW, 0, each)
        return self.picture()

    def pages(self):
        with tempfile.TemporaryDirectory() as folder:
            rf.rfSavePictures(self.window, folder + "/page.png", 40)
            return {file.name: file.read_bytes() for file in pathlib.Path(folder).iterdir()}


class Run:
    def __init__(self, seed):
        self.random = random.Random(seed)
        self.text = definition(self.random.random() < 0.6, self.random.random() < 0.6, self.random.choice(["yes", "no"]))
        count = self.random.choice([5, 40, 40, 100, 2500])  # of long lists, totals keep parts
        rows = sorted(([self.item(column) for column in range(len(COLUMNS))] for _ in range(count)),
                      key=lambda row: (row[0] or "", row[1] or 0))
        self.edited = Window(self.text, rows)

    def item(self, column):
        if self.random.random() < 0.07:
            return None
        return [lambda: self.random.choice("abcd"), lambda: self.random.randint(1, 3),
                lambda: Decimal(self.random.randint(-500, 2000)) / 100, lambda: self.random.randint(1, 9),
                lambda: " ".join(self.random.choices(WORDS, k=self.random.choice([1, 1, 5, 20])))][column]()

    def change(self, row):
        column = self.random.randrange(len(COLUMNS))
        item = self.item(column)
        if item is None:
            self.edited.report.SetItemNull(row, column + 1)
        else:
            self.edited.report.SetItemFromText(row, column + 1, rf.RF_PRIMARY, str(item))

    def step(self):
        report, rows = self.edited.report, self.edited.report.RowCount()
        row = self.random.randint(1, max(rows, 1))
        what = self.random.choices(["change", "insert", "delete", "move", "sort", "filter"], [12, 3, 3, 3, 1, 1])[0]
        if what == "insert" or rows == 0:
            self.change(report.InsertRow(row))
        elif what == "change":
            self.change(row)
        elif what == "delete":
            report.DeleteRow(row)
        elif what == "move":
            before = self.random.randint(1, rows + 1)
            report.MoveRows(row, min(row + 3, rows), rf.RF_PRIMARY, report, before, rf.RF_PRIMARY, rf.RF_MOVE)
        elif what == "sort":
            report.SetSort(self.random.choice(SORTS)), report.Sort()
        else:
            report.SetFilter(self.random.choice(FILTERS)), report.Filter()
        return f"{what} {row}"

    def difference(self):
        rows = self.edited.rows()
        if not rows:
            return None
        fresh = Window(self.text, rows)
        both = [self.edited, fresh]
        try:
            for row in self.random.sample(range(1, len(rows) + 1), min(len(rows), 9)):
                for name in COMPUTED:
                    found, expected = (getattr(each.report, name)[row] for each in both)
                    if found != expected and abs(float(found or 0) - float(expected or 0)) > 1e-9:
                        return f"{name} of row {row} is {found}, not {expected}"
            row = self.random.randint(1, len(rows))
            if len({each.picture_at(row) for each in both}) > 1:
                return f"another picture at row {row}"
            if len(rows) < 200 and self.random.random() < 0.2 and self.edited.pages() != fresh.pages():
                return "other pages"
        finally:
            fresh.report.Free()

    def run(self):
        done = []
        for _ in range(30):
            done.append(self.step())
            if self.random.random() < 0.5:
                self.edited.picture()  # now everything is kept
            if self.random.random() < 0.5 and (wrong := self.difference()):
                sys.exit(f"after {', '.join(done[-9:])}: {wrong}")
        self.edited.report.Free()


seed, runs = (int(word) for word in (sys.argv[3:] + ["1", "8"][len(sys.argv) - 3:]))
for number in range(seed, seed + runs):
    print("seed", number, flush=True)
    Run(number).run()
