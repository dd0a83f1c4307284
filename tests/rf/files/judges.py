"""judges.py tables|pictures FOLDER: programs that we did not write read our files. Prints what is wrong."""
import csv
import datetime as dt
import pathlib
import re
import subprocess
import sys

import dbfread
import olefile
import openpyxl
import xlrd

folder = pathlib.Path(sys.argv[2])
faults = []

NAMES = ["id", "note", "amount", "price", "day", "hour", "moment"]
LONG = "".join(f"αβγ{i % 10}-" for i in range(3000))
ROWS = [
    [1, "plain", 0.1, 1234.5, dt.date(2024, 2, 29), dt.time(8, 5), dt.datetime(1999, 12, 31, 23, 59, 58)],
    [2] + [None] * 6,
    [-3, "\"say\" it's; a,b \\", -1e21, -0.05, dt.date(1850, 1, 2), dt.time(23, 59, 59, 250000),
     dt.datetime(2024, 1, 31, 10, 20, 30, 500000)],
    [4, "two\nlines\tand a tab", 12345.125, 0, None, None, None],
    [5, "Ελλάδα"] + [None] * 4 + [dt.datetime.max],
    [6, "=1+1"] + [None] * 5,
    [7, LONG] + [None] * 5,
]


def as_text(value):
    text = str(value)
    return text.rstrip("0") if getattr(value, "microsecond", 0) else text


def as_cell(value):
    if type(value) is dt.date:
        return as_text(value) if value.year < 1900 else value
    return value.replace(microsecond=value.microsecond // 1000 * 1000)


def as_old_cell(value):
    return as_cell(value) if type(value) is dt.date else as_text(value)


def compare(name, rows, moment=as_cell, longest=None, headings=NAMES, text=str):
    def expected(value):
        if isinstance(value, str):
            return text(value[:longest])
        return moment(value) if isinstance(value, (dt.date, dt.time)) else value

    def seen(value):
        is_day = isinstance(value, dt.datetime) and value.time() == dt.time()
        return value.date() if is_day else None if value == "" else value

    wanted = [headings] + [[expected(value) for value in row] for row in ROWS]
    rows = [[seen(value) for value in row] for row in rows]
    if len(rows) != len(wanted):
        faults.append(f"{name}: {len(rows)} lines")
    faults.extend(f"{name}: {ascii(a)[:300]} is not {ascii(b)[:300]}" for a, b in zip(rows, wanted) if a != b)


def convert(files, to):
    subprocess.run(["soffice", f"-env:UserInstallation=file://{folder}/profile", "--headless", "--convert-to",
                    to, "--outdir", folder / "seen", *[folder / name for name in files]],
                   check=True, capture_output=True, env={"PATH": "/usr/bin:/bin", "LANG": "C.UTF-8", "HOME": str(folder)})


def read_xlsx(file):
    return [[("formula", cell.value) if cell.data_type == "f" else cell.value for cell in row]
            for row in openpyxl.load_workbook(file).active.iter_rows()]


def read_xls(name, **options):
    def value(cell):
        if cell.ctype != xlrd.XL_CELL_DATE:
            return cell.value
        moment = xlrd.xldate_as_datetime(cell.value, 0)
        return moment.time() if cell.value < 1 else moment

    sheet = xlrd.open_workbook(folder / name, logfile=sys.stderr, **options).sheet_by_index(0)
    return [[value(cell) for cell in row] for row in sheet.get_rows()]


def tables():
    for name, separator in (("csv.csv", ","), ("text.txt", "\t")):
        with open(folder / name, newline="", encoding="utf-8") as file:
            head, *rows = csv.reader(file, delimiter=separator)
        compare(name, [head] + [[float(text) if text and i in (0, 2, 3) else text for i, text in enumerate(row)]
                                for row in rows], as_text)

    for name, stream in (("biff5.xls", "Book"), ("biff8.xls", "Workbook")):
        if not olefile.OleFileIO(str(folder / name)).exists(stream):
            faults.append(f"{name} lacks its stream")
    compare("biff2", read_xls("biff2.xls", encoding_override="cp1253"), as_text, 255)
    compare("biff5", read_xls("biff5.xls"), longest=255)
    compare("biff8", read_xls("biff8.xls"))
    compare("xlsx", read_xlsx(folder / "xlsx.xlsx"))

    table = dbfread.DBF(folder / "dbase.dbf")
    compare("dbase", [table.field_names] + [list(row.values()) for row in table],
            lambda value: value if type(value) is dt.date else as_text(value), 254, [name.upper() for name in NAMES])

    convert(["biff5.xls", "biff8.xls", "xlsb.xlsb", "sylk.slk", "dif.dif", "wks.wks", "wk1.wk1"], "xlsx")
    seen = lambda name: read_xlsx(folder / "seen" / f"{name}.xlsx")
    compare("biff5 by LibreOffice", seen("biff5"), longest=255)
    for name in ("biff8", "xlsb", "sylk"):
        compare(f"{name} by LibreOffice", seen(name))
    # LibreOffice takes every DIF file for a western one.
    compare("dif", seen("dif"), as_text, text=lambda text: text.encode("cp1253").decode("cp1252"))
    label = lambda code_page: lambda text: re.sub("[\n\t]", " ", text).encode(code_page, "replace").decode(code_page)
    compare("wks", seen("wks"), as_old_cell, 239, text=label("cp850"))
    compare("wk1", seen("wk1"), lambda value: value if value == dt.time(8, 5) else as_old_cell(value), 239,
            text=label("cp437"))


def pictures():
    convert(["emf.emf", "wmf.wmf"], "pdf")
    for kind in ("emf", "wmf"):
        pdf = folder / "seen" / f"{kind}.pdf"
        boxes = subprocess.run(["pdftotext", "-bbox", pdf, "-"], check=True, capture_output=True).stdout.decode()
        words = {word: [float(n) for n in box] for *box, word in
                 re.findall(r'xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)<', boxes)}
        missing = [word for word in ("Heading", "first", "Ελλάδα", "last", "Footer", "Turned") if word not in words]
        if missing:
            faults.append(f"{kind} lacks {missing} among {list(words)}")
            continue
        left, top, right, bottom = words["Turned"]
        if bottom - top < 2 * (right - left):
            faults.append(f"{kind}: the text is not turned")
        if abs((words["last"][1] - words["first"][1]) * 96 / 72 - 2 * 30) > 1.5:
            faults.append(f"{kind}: the rows are not 30 pixels apart")
        # For the test to look at. The picture stands in the middle of the page.
        subprocess.run(["pdftoppm", "-png", "-r", "96", "-singlefile", pdf, pdf.with_suffix("")], check=True)


{"tables": tables, "pictures": pictures}[sys.argv[1]]()
sys.exit("\n".join(faults) or 0)
