"""A host in Python, with the library, its headers and the binder alone:  python_host.py LIBRARY SOURCES"""
import concurrent.futures
import contextlib
import ctypes
import datetime
import gc
import json
import os
import pathlib
import shutil
import signal
import sqlite3
import subprocess
import sys
import tempfile
import threading
import unittest
from decimal import Decimal

sys.dont_write_bytecode = True
sys.path.insert(0, sys.argv[2] + "/examples")
import rowframe

rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
VALUE_AXIS = 2
BOX = 'x="0" y="0" width="300" height="70"'
COLUMNS = """column=(type=long update=yes key=yes name=id dbname="id" initial="7")
  column=(type=char(10) update=yes name=city dbname="city") column=(type=decimal(2) update=yes name=amount dbname="amount")
  column=(type=date update=yes name=day dbname="day")"""
EMPTY = f"""release 25; rowframe() detail(height=80)
table({COLUMNS} retrieve="select id, city, amount, day from sales" update="sales" updatewhere=0)
text(band=header name=title text="Sales" {BOX})
column(band=detail id=2 name=city tabsequence=10 {BOX})
column(band=detail id=3 name=amount tabsequence=20 format="#,##0.00 'net'" {BOX})
compute(band=detail name=twice expression="id * 2" {BOX})"""
SALES = EMPTY + """ data(1, "Bern", 1200.50, 2024-01-31, 2, "Oslo", 7, null, 3, "Rome", 0.10, null)"""


def written(call, size=100):
    """What a call writes into a buffer."""
    buffer = rowframe.buffer(size)
    call(buffer)
    return rowframe.read_text(buffer)


class WithSales(unittest.TestCase):
    def setUp(self):
        self.report = self.enterContext(rf.open(SALES))

    def fails(self, number, action):
        with self.assertRaises(rowframe.Error) as caught:
            action()
        self.assertEqual(caught.exception.number, number)


class Slots(WithSales):
    def test_slots_have_their_numbers(self):
        names = list(rf.methods.slots)
        self.assertEqual([names[n] for n in (17, 31, 76, 96, 120, 134, 156, 184, 197)], [
            "GetChild", "ResetUpdate", "InsertRowInBuffer", "Retrieve", "SetItemFromText", "Update",
            "rfrte_check_tblcol_compute", "SendMessage", "ObjectGone"])

    def test_missing_reports_leave_out_parameters_alone(self):
        result, answer = ctypes.c_int32(5), ctypes.c_void_p(5)
        self.assertEqual((rf.methods.ResetColumnValues(None, 1, ctypes.byref(result)), result.value), (0, -13))
        self.assertEqual((rf.methods.Describe(None, "x", ctypes.byref(answer)), answer.value), (0, 5))
        self.assertEqual((rf.tools.GetColumnNumber(None, "id"), rf.tools.GetDBErrorLength(None)), (0, -5))
        self.assertEqual((rf.tools.GetColumnName(self.report, 5, ctypes.byref(answer)), answer.value), (1, 5))

    def test_values_go_in_as_python_has_them(self):
        self.report.amount[1] = True  # in a column that keeps yes and no as numbers
        self.assertEqual(self.report.amount[1], 1)
        report, window = self.report, self.report.GetWindow()
        self.assertEqual([rf.rfSetItemLong(window, 1, 1, 5), rf.rfSetItemDecimal(window, 1, 3, Decimal("2.50")),
                          rf.rfSetItemDateTime(window, 1, 4, datetime.date(2024, 2, 29))], [0, 0, 0])
        self.assertEqual(report.Data[1], [[5, "Bern", Decimal("2.50"), datetime.date(2024, 2, 29)]])
        with rf.open("""release 25; table(column=(type=char(40) name=a dbname="a") retrieve="select :n || :d || :t"
                arguments=(("n", decimal), ("d", date), ("t", string)))""") as asking:
            asking.SetTransactionTexts(":memory:", "SQLite", None, None, None, None, None, "")
            self.assertEqual(asking.Retrieve(0, (Decimal("-12.50"), datetime.date(2024, 2, 29), None)), 1, rf.rfGetFailure())
            self.assertEqual(asking.Retrieve(0, (1.5, datetime.date(2024, 2, 29), 7)), 1, rf.rfGetFailure())
            self.assertEqual(asking.a[1], "1.52024-02-297")
        for mistake in (lambda: report.SetFilter(5), lambda: rf.rfSetItemLong(window, 1, 1, "5"), lambda: report.SetRow("1"),
                        lambda: report.Retrieve(0, "USA"), lambda: report.SetNotifyFunc(5), lambda: report.SetFilter(),
                        lambda: rf.rfSetItemDateTime(window, 1, 4, 2024), lambda: rf.rfGetItemDouble(window, 1, 1, 5, 0, 0)):
            self.assertRaises(TypeError, mistake)
        self.assertEqual(report.Find("ctiy = 'Oslo'", 1, 3), rf.RF_UNKNOWN)
        self.assertIn('Nothing is called "ctiy"', rf.rfGetFailure())

    def test_a_function_answers_events(self):
        def refuse_two(event, arguments):
            return 1 if event == rf.RF_ROW_FOCUS_CHANGING and list(arguments)[1] == 2 else None
        self.report.listen(refuse_two)
        del refuse_two
        gc.collect()
        self.assertEqual([(self.report.SetRow(row), self.report.GetRow())[1] for row in (2, 3)], [1, 3])

    def test_a_handler_that_fails_says_no(self):
        report, window = self.report, self.report.GetWindow()

        def hear(event, arguments):
            if event in (rf.RF_ITEM_CHANGING, rf.RF_ROW_FOCUS_CHANGING):
                int("null!")
        report.listen(hear)
        rf.rfSetCurrentText(window, "Graz")
        with self.assertRaisesRegex(ValueError, "null!"):
            rf.rfWinProc(window, rf.RFM_ACCEPTTEXT, 0, 0)
        self.assertRaises(ValueError, report.SetRow, 2)
        self.assertEqual((report.city[1], report.GetRow()), ("Bern", 1))

        def gross(amount: Decimal) -> Decimal:
            return amount / 0
        with rf.open(SALES.replace("id * 2", "gross(amount)"), rf.functions(gross)) as page:
            self.assertRaises(ArithmeticError, rf.pdf, page)

    def test_a_text_that_is_set_is_a_text(self):
        for text in "About ~20", "Ann ~tcustomer", 'say "yes"', '"', "C:\\new", "yes", "Really?!":
            self.report.title.text = text
            self.assertEqual(self.report.title.text.value, text)

    def test_a_page_without_its_total_is_none(self):
        with rf.open(SALES.replace("id * 2", "sum(amunt for all)")) as report:
            self.assertRaisesRegex(rowframe.Error, 'twice, line [0-9]+: .*did you mean "amount"', rf.pdf, report)

    def test_computed_amounts_add_up_with_those_of_the_table(self):
        with rf.open(SALES.replace("id * 2", "amount * 0.19")) as report:
            self.assertEqual(str(report.amount[1] + report.twice[1]), "1428.595")
        with rf.open(SALES.replace("decimal(2)", "number").replace("id * 2", "amount * 2")) as report:
            self.assertEqual(repr(report.twice[1]), "2401.0")

    def test_mistakes_are_called_by_their_names(self):
        for action, told in [(lambda: setattr(self.report.title, "widht", 300), 'did you mean "width"'),
                             (lambda: self.report.city[9], "no such row"),
                             (lambda: rf.select("select 1 as a", ":memory:", modify="a.widht=9"), 'did you mean "width"'),
                             (lambda: rf.select("select :a as a", ":memory:", 1, 2), "The report takes a.")]:
            self.assertRaisesRegex(rowframe.Error, told, action)
        with rf.open(EMPTY) as report:
            self.assertEqual((report.Data.value, report.city.Primary.value, self.report.city.Filter.value), ([], [], []))

    def test_a_login_can_be_read(self):
        with rf.open(SALES) as report:
            rf.rfSetDBserver(report.GetWindow(), "office")
            self.assertEqual(written(lambda to: rf.rfGetDBserver(report.GetWindow(), to, 4)), "off")
            self.assertEqual(rf.rfGetDBserverLength(report.GetWindow()), 6)

    def test_a_copy_of_the_module_finds_the_headers_by_the_path(self):
        folder = self.enterContext(tempfile.TemporaryDirectory())
        shutil.copy(rowframe.__file__, folder)
        script = "import rowframe, sys; print(rowframe.__file__, rowframe.Library(sys.argv[1]).home)"
        run = subprocess.run([sys.executable, "-c", script, sys.argv[1]], cwd=folder, capture_output=True, text=True,
                             env=os.environ | {"PYTHONPATH": sys.argv[2] + "/examples"})
        self.assertEqual(run.stdout.split(), [folder + "/rowframe.py", sys.argv[2]], run.stderr)

    def test_a_report_needs_no_window(self):
        with rowframe.Report(rf, rf.methods.Compile(SALES, None)) as bare:
            self.assertEqual((bare.InitRuntime(), bare.GetWindow(), bare.Describe("title.text")), (1, 0, "Sales"))
            self.assertEqual((bare.SetSort("id d"), bare.Sort(), bare.GetRowIdFromRow(1, 0)), (1, 1, 3))
            self.assertEqual(self.report.MoveRows(1, 1, 0, bare, 4, 0, rf.RF_COPY), 0)
            self.assertEqual((bare.RowCount(), bare.ModifiedCount(), bare.Find("city = 'Oslo'", 1, 4)), (4, 1, 2))

    def test_items_from_and_to_text(self):
        report = self.report
        for column, text, result in [(1, "abc", -5), (1, "12x", -5), (4, "2024-02-30", -5), (9, "1", -2),
                                     (1, " 12 ", 0), (4, "2025-03-04", 0), (3, "12345678901234567.8", 0)]:
            self.assertEqual(report.SetItemFromText(1, column, 0, text), result, text)
        self.assertEqual(report.Data[1], [[12, "Bern", Decimal("12345678901234567.80"), datetime.date(2025, 3, 4)]])
        self.assertEqual(report.SetItemDecimalFromText(2, 3, "1999.9", 0), 0)
        self.assertEqual(str(report.amount[2]), "1999.90")
        self.assertEqual(written(lambda to: report.GetItemFormattedText(2, 3, to, 100, 0, 0)), "1,999.90 net")
        self.assertEqual(report.GetItemFormattedTextLength(2, 3, 0, 0), 12)
        self.assertEqual((report.SetItemNull(2, 2), report.IsItemNull(2, 2, 0, 0), report.IsItemNull(2, 2, 0, 1)),
                         (0, (1, 0), (0, 0)))
        self.assertEqual(written(lambda to: report.DescribeObject("DAY", to), 1024), "1\tday\t4")

    def test_changes_travel_as_a_blob(self):
        self.report.city[2] = "Lima"
        blob, length, rows = self.report.GetChangeBlob(0)
        with rf.open(SALES) as other:
            received = ctypes.string_at(blob, length)
            self.assertEqual((rows, other.SetChangeBlob(received, length, 0), other.city[2]), (1, 0, "Lima"))
            for damaged in received[9:], received[:-9], b"x" * 99:
                self.assertEqual(other.SetChangeBlob(damaged, len(damaged), 0), -1)
                self.assertIn("damaged", rf.rfGetFailure())
        self.report.FreeBlock(blob)

    def test_a_server_takes_rows_from_a_client_and_no_definition(self):
        self.report.city[2] = "Lima"
        self.report.Modify('create compute(band=detail name=leak expression="profilestring(\'/etc/os-release\', \'\', \'ID\', \'\')"'
                           ' alignment="0" x="0" y="0" width="9" height="9")')
        self.assertTrue(self.report.Describe("leak.expression").startswith("profilestring"))
        block, length, _ = self.report.GetFullState()
        with rf.open(SALES) as server:
            made = rowframe.Report(rf, server.RestoreFullState(block, length)[1])
            self.assertEqual((made.city[2], made.Describe("leak.expression")), ("Lima", "!"))
            made.Free()
        self.report.FreeBlock(block)

    def test_passwords_stay_inside(self):
        self.report.SetTransactionTexts("db", "ODBC", "secret", "me", "secret", None, None, "")
        self.assertEqual([written(lambda to: get(to, 50)) for get in (
            self.report.GetDBlogid, self.report.GetDBlogpass, self.report.GetDBdatabasepass)], ["me", "", ""])
        name = "rowframe.export.pdf.nativepdf.userpassword"
        self.report.rowframe.export.pdf.nativepdf.userpassword = "sesame"
        copied = '%s="%s"' % (name, self.report.Describe(name))
        self.assertNotIn("sesame", copied + self.report.Describe("rowframe.syntax"))
        self.assertIsNone(self.report.Modify(copied))
        document, length = self.report.SaveAsPDFBlob(rf.RF_SAVE_PDF, None)
        self.assertIn(b"/Encrypt", ctypes.string_at(document, length))
        self.report.FreeBlock(document)
        with rf.open(SALES) as other:  # neither an open file, nor one that the mask unlocks
            self.assertIsNotNone(other.Modify(copied))
            self.assertEqual(other.SaveAsPDFBlob(rf.RF_SAVE_PDF, None), (None, 0))

    def test_a_report_may_be_of_another_country(self):
        report, file = self.report, pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()), "sales.txt")
        shown = lambda: written(lambda to: report.GetItemFormattedText(1, 3, to, 100, 0, 0))
        saved = lambda: report.SaveAs(2, str(file), rf.RF_UTF8) and file.read_text().split("\t")[2]
        report.SetHostText("de_DE")
        self.assertEqual((shown(), saved()[:6]), ("1.200,50 net", "1200,5"))
        self.assertEqual((report.SetItemFromText(1, 4, 0, "3.4.2025"), report.day[1]), (0, datetime.date(2025, 4, 3)))
        report.SetOutputLocale("en_US")
        self.assertEqual((shown(), saved()[:6]), ("1.200,50 net", "1200.5"))
        report.SetHostText(None)
        self.assertEqual(shown(), "1,200.50 net")

    def test_expressions_are_checked(self):
        check = lambda text: written(lambda to: self.report.VerifyFilter(text, to, 100))
        self.assertEqual([check(text) for text in ("id > 1", "sum(id) > 1", "id + 1")], [
            "", "Expression cannot contain an aggregate function.", "Expression does not evaluate to true/false."])
        self.assertEqual([self.report.VerifyExpression(text, kind, None, 0) for text, kind in [
            ("id + 1", 2), ("id +", 2), ("city", 2), ("day", 7), ("0\tid", 36)]], [1, 0, 0, 1, 1])
        self.assertEqual(written(lambda to: rf.tools.GetFunctionNames(0, to, 20)), "abs( x )\tacos( x )")
        self.assertIn("sum( #x for group 2 )", written(lambda to: rf.tools.GetFunctionNames(2, to, 9000), 9000))

    def test_an_entry_tells_what_it_needs(self):
        library = os.path.join(self.enterContext(tempfile.TemporaryDirectory()), "all.cvl")
        with rf.open(SALES.replace("id * 2", "if(id in (1) and (Greet('no(') > ''), 1, 2)")
                     .replace('update="sales"', 'sort="rank(id) A" update="sales"')
                     .replace("name=city tab", "name=city ddrf.name=cities ddrf.datacolumn=a ddrf.displaycolumn=b tab")
                     .replace("text(band", f'bitmap(band=header filename="logo.png" {BOX}) text(band')) as report:
            self.assertEqual(rf.rfSaveRfoFile(report, library, "sales", 1), 1)
        found = rf.tools.InfoResourceNames(None, None, library, "sales")
        texts = ctypes.POINTER(ctypes.c_void_p).from_address(found)
        self.assertEqual([rowframe.read_text(text) for text in texts[:ctypes.c_int32.from_address(found + 8).value]],
                         ["logo.png", "cities.rfo", "greet.fun", "rank.fun"])
        rf.rfStgFree(0, found)

    def test_fields_of_rich_text_need_no_band(self):
        made = rf.methods.Compile(f'release 25; rowframe(processing=7) table({COLUMNS}) compute(name=c expression="id")', None)
        with rowframe.Report(rf, made) as letter:
            self.assertEqual(letter.c.expression.value, "id")


class Paths(WithSales):
    def test_reading(self):
        report = self.report
        report.city[1] = "Graz"
        report.SelectRow(3, 1)
        self.assertEqual(report.amount.Primary[3], Decimal("0.10"))
        self.assertEqual(report.city.Primary.Original.value, ["Bern", "Oslo", "Rome"])
        self.assertEqual(report.Data[9, 2, 2, 1], [[2, "Oslo"], [3, "Rome"]])
        self.assertEqual((report.Data[2, 4], report.twice[2, 3], report.twice[1]), (None, [4, 6], 2))
        self.assertEqual((report.id.Selected.value, len(report.Data.Selected.value)), ([3], 1))
        report.DeleteRow(2)
        self.assertEqual(report.city.Delete.value, ["Oslo"])
        self.assertEqual((report.city.width.value, report.rowframe.detail.height.value), ("300", "80"))

    def test_errors(self):
        report = self.report
        for number, action in [
            (20536, lambda: report.nothing.color.value), (20539, lambda: report.city.nothing.value),
            (20538, lambda: report.Data[1, 1, 1]), (20538, lambda: report.city[1, 2, 3]), (20559, lambda: report.Data[1, 0]),
            (20559, lambda: report.Data[1, 5, 2, 6]), (20560, lambda: report.Data[4]), (20560, lambda: report.city[0]),
            (20506, lambda: report.id[4]), (20539, lambda: report.city.Filter[1]), (20539, lambda: report.title.text[1]),
            (20539, lambda: report.city.Delete.Primary.value), (20539, lambda: report.twice.Filter.value),
        ]:
            self.fails(number, action)

    def test_writing(self):
        report = self.report
        report.city.Primary = ["a", "b"]
        report.Data[5, 2] = "e"
        report.Data[2, 2, 2, 3] = ["x", 5]
        report.Data[3] = (30, "y", None, datetime.date(2020, 1, 2))
        self.assertEqual([row[:3] for row in report.Data.value], [
            [1, "a", Decimal("1200.5")], [2, "x", 5], [30, "y", None], [7, None, None], [7, "e", None]])
        report.SelectRow(2, 1), report.SelectRow(4, 1)
        report.id.Selected = 9
        report.city.Selected = ["p", "q"]
        report.city.Filter[1] = "hidden"
        self.assertEqual((report.id.Primary.value, report.city[4], report.FilteredCount()), ([1, 9, 30, 9, 7], "q", 1))
        report.city.Primary.Original[1] = "old"
        self.assertEqual((report.city[1], report.city.Original[1]), ("a", "old"))
        report.Data = [[8, "z", 1.5, None]]
        self.assertEqual((report.RowCount(), report.DeletedCount(), report.GetItemStatus(1, 0, 0)), (1, 0, rf.RF_NEW_MODIFIED))

    def test_what_does_not_fit_leaves_the_rows_alone(self):
        before = self.report.Data.value
        good = [4, "a", 1, None]
        for number, value in [(20539, [good, good[:3]]), (20537, [good, [4, 5, 1, None]]), (20539, []), (20539, 5),
                              (20539, [1, "a", 1, None, 2]), (20537, [good, [4, "a", [1], None]])]:
            self.fails(number, lambda: setattr(self.report, "Data", value))
        self.fails(20560, lambda: self.report.city.__setitem__(-1, "x"))
        self.fails(20559, lambda: self.report.Data.__setitem__((1, 1, 1, 2), [1, "a", 2]))
        self.assertEqual((self.report.Data.value, self.report.ModifiedCount()), (before, 0))

    def test_a_quote_changes_nothing_else(self):
        for text in ['x" city.width="1', '"x" city.width="1"', 'x\\" city.width="1', "ends in ~", '~~" city.width="1']:
            self.report.title.tag = text
            self.assertEqual(self.report.city.width.value, "300", text)
        self.fails(20539, lambda: setattr(self.report.title, "tag='' city.width", 1))
        self.report.city.font.weight = 700
        self.assertEqual(self.report.Describe("city.font.weight"), "700")

    def test_a_chart_answers_into_a_buffer_and_with_kinds(self):
        graph = rf.ZIV_CreateGraph(None, None, 0, 400, 300)
        rf.ZIV_SetAxisMinMaxVal(graph, VALUE_AXIS, 2.0, 8.0)
        buffer = rowframe.buffer(9)
        self.assertEqual(rf.ZIV_GetAxisMinValString(graph, VALUE_AXIS, buffer, 9), "2")
        self.assertEqual(rowframe.read_text(buffer), "2")
        pointer = [rowframe.Value(type=rf.RF_TYPE_INTEGER) for _ in range(2)]
        self.assertEqual(rf.call(rf.fngrObjectAtPointer, self.report, "nothing", *pointer), 0)
        rf.ZIV_DestroyGraph(graph)

    def test_a_path_fails_once_its_object_is_gone(self):
        text, item = self.report.title.text, self.report.city.Primary
        self.report.Modify("destroy title")
        self.fails(20539, lambda: text.value)
        self.report.Free()
        self.fails(20539, lambda: item[1])

    def test_events_hand_out_objects(self):
        seen = []

        @rf.callbacks["RFNotify"]
        def hear(window, _message, event, _same, host, _report):
            if event >> 16 == rf.RF_ITEM_FOCUS_CHANGED:
                arguments = (ctypes.c_int64 * 8).from_address(rf.rfGetNotifyArgs(window, None))
                seen.append((host, report.path_of(arguments[1]).Primary[arguments[0]]))
            return 0
        with rf.open(SALES.replace("id * 2", "unknown(id)"), context=0x1234) as report:  # any pointer of the host's own
            report.SetNotifyFunc(hear)
            report.SetRow(2)
        self.assertEqual(seen, [(0x1234, "Oslo")])


class Children(unittest.TestCase):
    def setUp(self):
        self.folder = self.enterContext(tempfile.TemporaryDirectory())
        pathlib.Path(self.folder, "cities.srf").write_text(f"""release 25; rowframe() detail(height=80)
            table(column=(type=char(10) name=code dbname="code") column=(type=char(20) name=land dbname="land"))
            column(band=detail id=2 name=land {BOX}) data("Bern", "Schweiz", "Oslo", "Norge")""")
        self.report = self.enterContext(rf.open(SALES.replace(
            "name=city tab", "name=town ddrf.name=cities ddrf.datacolumn=code ddrf.displaycolumn=land tab")))
        library = rowframe.text(self.folder)
        self.report.SetLibrary((ctypes.c_void_p * 1)(ctypes.addressof(library)), 1)

    def test_paths_lead_into_drop_downs(self):
        report = self.report
        for name in "town", "city", "#2":  # the object, its column, and the column's number
            self.assertEqual(getattr(report, name).Object.land.Primary.value, ["Schweiz", "Norge"], name)
        report.town.Object.Data[3] = ["Rome", "Italia"]
        report.town.Object.land.width = 500
        self.assertEqual(report.Describe("evaluate('lookupdisplay(city)', 3)"), "Italia")
        child, _ = report.GetChild("TOWN")
        self.assertEqual((rf.methods.RowCount(child), rf.methods.Describe(child, "land.width")), (3, "500"))
        self.assertEqual((report.CountDropDownChildren(), report.GetDropDownChildren()), (1, child))
        self.assertEqual((report.GetDropDownChildNames(), report.GetChild("amount")), ("town", (None, 0)))
        self.assertRaises(rowframe.Error, lambda: report.amount.Object.land[1])

    def test_paths_lead_into_the_nested_report_of_each_row(self):
        report = self.report
        self.assertEqual(report.Modify(f'create report(band=detail name=inner dataobject="cities" {BOX})') or "", "")
        first, second = report.inner[1].Object, report.inner[2].Object
        second.land[1] = "Suisse"
        self.assertEqual([first.land[1], second.land[1], report.inner[3].Object.land[1]], ["Schweiz", "Suisse", "Schweiz"])
        self.assertRaises(rowframe.Error, lambda: report.inner[4].Object.land[1])
        report.DeleteRow(2)
        self.assertEqual(first.land[2], "Norge")

    def test_a_report_for_a_nested_one_means_the_row_that_it_shows(self):
        report = self.report
        self.assertEqual(report.Modify(f'create report(band=detail name=inner dataobject="cities" {BOX})') or "", "")
        kept = rowframe.Report(rf, report.AcquireNestedInstance("inner", 1)[0])
        report.AcquireNestedInstance("inner", 2)
        kept.land[1] = "Suisse"
        self.assertEqual([report.inner[row].Object.land[1] for row in (1, 2)], ["Schweiz", "Suisse"])

    def test_a_path_fails_once_its_drop_down_is_gone(self):
        lands = self.report.town.Object.land.Primary
        self.report.town.ddrf.name = "missing"
        self.assertEqual(self.report.CountDropDownChildren(), 0)
        self.assertRaises(rowframe.Error, lambda: lands[1])


class Criteria(unittest.TestCase):
    def setUp(self):
        self.file = file = os.path.join(self.enterContext(tempfile.TemporaryDirectory()), "sales.db")
        database = sqlite3.connect(file)
        database.executescript("""create table sales(id integer, city text, amount numeric, day date);
            insert into sales values (1, 'Bern', 1, null), (2, 'Oslo', 2, null), (3, 'Rome', 3, null)""")
        database.close()
        texts = [rowframe.text("SQLite"), rowframe.text(file)]
        transaction = rf.rfCreateTransaction((ctypes.c_void_p * 8)(*map(ctypes.addressof, texts)))
        rf.rfTransactionConnect(transaction)
        self.addCleanup(rf.rfFreeTransaction, transaction)
        self.report = self.enterContext(rf.open(EMPTY))
        self.report.SetTransaction(transaction)

    def test_paths_mean_the_data_in_query_mode(self):
        report = self.report
        self.assertEqual((report.Retrieve(0, None), report.QueryModeCanChange(), report.IsQueryMode()), (3, 1, 0))
        report.rowframe.querymode = "yes"
        self.assertEqual([report.SetQueryCriteria(3, 0, text) != 0 for text in ("> x", "> 1")], [True, False])
        self.assertEqual((report.AcceptCriteriaText(0, 2, "<> Rome"), report.IsQueryMode()), (1, 1))
        report.city[1] = "Graz"
        self.assertEqual((report.city.Primary.value, report.twice[3]), (["Graz", "Oslo", "Rome"], 6))
        report.rowframe.querymode = "no"
        self.assertEqual((report.city[1], report.Retrieve(0, None), report.city[1]), ("Graz", 1, "Oslo"))

    def test_a_host_asks_with_a_grid_of_its_own(self):
        report, typed, seen = self.report, ["like %o%"], []
        face, italic = rowframe.text('A "B"'), rowframe.text("1")
        font = (ctypes.c_void_p * 10)(*[None] * 3, ctypes.addressof(italic), *[None] * 5, ctypes.addressof(face))

        def ask(_, select, answer):
            with rf.open(report.SyntaxFromColumns(select, font)) as grid:
                report.CopyColumnDbNames(grid)
                if typed:
                    grid.SetQueryCriteria(2, 0, typed.pop())
                report.StoreQueryCriteriaData(grid)
                seen.append((grid.IsQueryMode(), grid.column_2_t.text.value, grid.column_2.font.italic.value))
                self.select = rowframe.text(grid.GetSQLText()[0])
            ctypes.c_void_p.from_address(answer).value = ctypes.addressof(self.select)
            return 1
        report.city.criteria.dialog = "yes"
        report.SetCriteriaCallback(ask)
        for transaction in "with what is typed", "with what was kept", "with the report's own login":
            if "login" in transaction:
                report.ResetTransaction()
                report.SetTransactionTexts(self.file, "SQLite", None, None, None, None, None, "")
            self.assertEqual((report.Retrieve(0, None), report.city.Primary.value), (2, ["Oslo", "Rome"]))
        self.assertEqual((seen, report.SyntaxFromColumns(None, None)), ([(1, "city", "1")] * 3, None))


class Hosts(unittest.TestCase):
    def test_a_context_has_functions_and_hears_errors(self):
        kept = []

        @rf.callbacks["RFHostFunction"]
        def greet(_, address):
            call = rowframe.Call.from_address(address)
            call.result = rf.to_value("Hello " + rf.from_value(call.arguments[0]), kept)

        @rf.callbacks["RFErrorEvent"]
        def substitute(_, address):
            call = rowframe.Call.from_address(address)
            call.result = rf.to_value(call.error, kept)
            return rf.RF_ACTION_SUBSTITUTE

        context = rf.rfCreateContext()
        rf.rfContextAddFunction(context, "Greet", 'polite "ones"', rf.RF_TYPE_TEXT, (ctypes.c_uint16 * 1)(rf.RF_TYPE_TEXT), 1, greet, None)
        rf.rfContextSetErrorEvent(context, substitute, None)
        rf.rfSetNewSolution(1)
        with rf.open(SALES.replace("id * 2", "greet(city)"), context) as report, tempfile.NamedTemporaryFile() as groups:
            self.assertEqual(rf.rfUpdateDependentGroups(groups.name), 1)
            with open(groups.name) as file:
                self.assertEqual(json.load(file), ['polite "ones"'])
            self.assertEqual((report.twice[2], report.Data[9]), ("Hello Oslo", 20560))
            self.assertRaises(rowframe.Error, report.city.__setitem__, 1, 5)
            rf.rfFreeContext(context)
            self.assertEqual(report.twice[2], None)

    def test_a_process_that_is_forked_while_threads_draw_draws(self):
        def draw(size):
            with rf.open(SALES.replace('text="Sales"', f'text="{size}" font.face="Arial" font.height="-{8 + size % 40}"')) as report:
                return rf.pdf(report)[:5] == b"%PDF-"

        ended, sizes = threading.Event(), iter(range(10**6))
        threads = [threading.Thread(target=lambda: all(draw(next(sizes)) and not ended.is_set() for _ in sizes)) for _ in range(3)]
        for thread in threads:
            thread.start()
        answers = []
        for size in range(30):
            if (child := os.fork()) == 0:
                signal.alarm(20)
                os._exit(0 if draw(size) else 1)
            answers.append(os.waitpid(child, 0)[1])
        ended.set()
        for thread in threads:
            thread.join()
        self.assertEqual(answers, [0] * 30)

    def test_expressions_call_functions_by_their_hints(self):
        def gross(amount: float) -> float:
            return amount and amount * 2

        def due(day: datetime.date, days: int) -> str:
            return f"until {day + datetime.timedelta(days)}"
        with rf.open(SALES.replace("id * 2", "gross(amount) + gross(1)"), rf.functions(gross, due)) as report:
            self.assertEqual(report.twice.Primary.value, [2403, 16, Decimal("2.2")])
            self.assertEqual(report.Describe("evaluate(\"due(day, 2) + due(2026-12-31, 1)\", 1)"), "until 2024-02-02until 2027-01-01")

    def test_shared_rows_stay_while_a_page_is_made_of_them(self):
        context, answers = rf.rfCreateContext(), []
        self.addCleanup(rf.rfFreeContext, context)

        @rf.callbacks["RFHostFunction"]
        def interrupt(_, address):
            if not answers:
                answers.append(act(owner, peer))
            rowframe.Call.from_address(address).result = rf.to_value(1, [])

        rf.rfContextAddFunction(context, "interrupt", "", rf.RF_TYPE_LONG, None, 0, interrupt, None)
        for act, answer in [(lambda owner, peer: peer.ShareDataOff(), -5), (lambda owner, peer: owner.ShareDataOff(), -5),
                            (lambda owner, peer: owner.Free(), 1)]:
            answers.clear()
            with rf.open(SALES) as owner, rf.open(EMPTY.replace("id * 2", "interrupt()"), context) as peer:
                peer.ShareData(owner)
                document, _ = peer.SaveAsPDFBlob(rf.RF_SAVE_PDF, None)
                peer.FreeBlock(document)
                self.assertEqual((answers, peer.city.Primary.value), ([answer], ["Bern", "Oslo", "Rome"]))
                self.assertEqual((peer.InsertRow(1), peer.DeleteRow(2), peer.ShareDataOff()), (1, 1, 0))

    def test_a_function_may_replace_what_it_is_called_for(self):
        context, deeds = rf.rfCreateContext(), []
        self.addCleanup(rf.rfFreeContext, context)

        @rf.callbacks["RFHostFunction"]
        def interrupt(_, address):
            if deeds:
                deeds.pop()()
            rowframe.Call.from_address(address).result = rf.to_value(1, [])

        rf.rfContextAddFunction(context, "interrupt", "", rf.RF_TYPE_LONG, None, 0, interrupt, None)
        with rf.open(SALES.replace("id * 2", "interrupt()"), context) as report:
            report.SetSort("interrupt() a, id d")
            deeds.append(lambda: report.SetSort("city d"))
            self.assertEqual((report.Sort(), report.id.Primary.value), (1, [3, 2, 1]))
            self.assertEqual((report.Sort(), report.id.Primary.value), (1, [3, 2, 1]))
            deeds.append(lambda: report.Modify('table(column=(type=date name=id dbname="id"))'))
            self.assertRaises(rowframe.Error, lambda: report.twice[1])
            self.assertEqual((report.InsertRow(0), report.twice[1]), (1, 1))

    def test_callbacks_stand_in_for_functions_and_files(self):
        kept, asked = [], []

        @rf.callbacks["RFFunctionCallback"]
        def run(_report, name, address):
            rowframe.Call.from_address(address).result = rf.to_value(rowframe.read_text(name).upper(), kept)
            return 1

        @rf.callbacks["RFResourceCallback"]
        def find(name, buffer, _capacity, _flag, _host):
            asked.append(rowframe.read_text(name))
            file = rowframe.text(sys.argv[2] + "/examples/hills.png")
            ctypes.memmove(buffer, file, len(file))
            return 1

        context, never = rf.rfCreateContext(), rf.callbacks["RFHostFunction"](lambda *_: asked.append("function"))
        self.addCleanup(rf.rfFreeContext, context)
        rf.rfContextAddFunction(context, "greet", "", rf.RF_TYPE_TEXT, None, 0, never, None)
        with rf.open(SALES.replace("id * 2", "greet()"), context) as report:
            report.SetHostFunctionCallback(run), report.SetResourceCallback(find)
            self.assertEqual((report.twice[1], report.SetRowFocusIndicatorByName("hand", 9)), ("GREET", 1))
        self.assertEqual(asked, ["hand"])

    def test_reports_share_a_transaction(self):
        file = os.path.join(self.enterContext(tempfile.TemporaryDirectory()), "sales.db")
        others = sqlite3.connect(file)
        others.execute("create table sales(id integer, city text, amount numeric, day date)")
        stored = lambda: others.execute("select city from sales").fetchall()
        texts = [rowframe.text("SQLite"), rowframe.text(file)]
        transaction = rf.rfCreateTransaction((ctypes.c_void_p * 8)(*map(ctypes.addressof, texts)))
        self.assertEqual(rf.rfTransactionConnect(transaction), 0)
        with rf.open(EMPTY) as writer, rf.open(EMPTY) as reader:
            self.assertEqual([each.SetTransaction(transaction) for each in (writer, reader)], [0, 0])
            self.assertEqual(reader.SetTransaction(0x1234), rf.RF_UNKNOWN)
            writer.Data = [[1, "Bern", 2, None]]
            self.assertEqual((writer.Update(0, 0), reader.Retrieve(0, None), stored()), (0, 1, []))
            self.assertEqual((rf.rfTransactionCommit(transaction), stored()), (0, [("Bern",)]))
            self.assertEqual(rf.rfTransactionExecute(transaction, "delete from nowhere"), rf.RF_FAILED)
            self.assertIn("nowhere", rf.rfTransactionError(transaction))
            rf.rfTransactionExecute(transaction, "delete from sales")
            self.assertEqual((rf.rfFreeTransaction(transaction), stored()), (1, [("Bern",)]))
            self.assertEqual((rf.rfTransactionCommit(transaction), reader.Retrieve(0, None)), (rf.RF_UNKNOWN, -1))
        others.close()

    def test_a_select_and_a_file_come_with_their_rows(self):
        folder = pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()))
        (folder / "sales.srf").write_text(EMPTY.replace(" from sales", " from sales where id >= :least")
                                          .replace("update=\"sales\"", "arguments=((\"least\", number)) update=\"sales\""))
        file = str(folder / "sales.db")
        with contextlib.closing(sqlite3.connect(file)) as others:
            others.executescript("""create table sales(id integer primary key, city text, amount numeric, day date);
                insert into sales values(1, 'Bern', 1.5, '2026-01-31'), (2, 'Oslo', 2, null), (3, 'Oslo', 3, null)""")
        with rf.select("select id, city, day from sales where city = :one or day = :two", file, "Oslo", datetime.date(2026, 1, 31)) as page:
            self.assertEqual(page.Data.value, [[1, "Bern", datetime.date(2026, 1, 31)], [2, "Oslo", None], [3, "Oslo", None]])
            self.assertTrue(rf.pdf(page).startswith(b"%PDF"))
            self.assertEqual(page.id_t.text.value, "ID")
            page.city[2] = "Rome"
            rf.update(page)
            for name in "sales.pdf", "sales.png", "sales.xlsx":
                rf.write(page, folder / name)
                self.assertGreater((folder / name).stat().st_size, 1000)
            rf.write(page, folder / "sales.csv")
            self.assertEqual((folder / "sales.csv").read_text("utf-8").splitlines()[2], "2,Rome,")
            self.assertRaisesRegex(rowframe.Error, "nowhere", rf.write, page, "/nowhere/sales.pdf")
        with rf.select("select id from sales where id > 9", file) as none:
            self.assertEqual(rf.json(none), "[]")
        with rf.retrieve(folder / "sales.srf", file, 2) as report:
            self.assertEqual(report.city.Primary.value, ["Rome", "Oslo"])
        with rf.made(rf.rfOpenSelect("select id from sales", None, None)) as rows:
            rows.SetTransactionTexts(*rowframe.login(file))
            self.assertEqual(rf.rfRetrieve(rows.GetWindow(), None, 0), 3)
        for fails, reason in ((lambda: rf.select("select nothing from sales", file), "nothing"),
                              (lambda: rf.select("select id from sales", file, modify="id.nothing=1"), "syntax"),
                              (lambda: rf.retrieve(folder / "none.srf", file), "none"),
                              (lambda: rf.retrieve(folder / "sales.srf", file, "many"), "argument 1")):
            with self.assertRaisesRegex(rowframe.Error, reason):
                fails()

    def test_dictionaries_become_a_page_and_lose_nothing(self):
        day = datetime.date(2026, 1, 2)
        for name, given, expected in (("days", [day, None], [day, None]), ("amounts", [Decimal("747.5"), 2], [747.5, 2]),
                                      ("long ones", [Decimal("12345678901234567.89")], ["12345678901234567.89"]),
                                      ("many kinds", [day, 3, "x"], ["2026-01-02", "3", "x"]), ("gaps", [float("nan"), 1.5], [None, 1.5]),
                                      ('a "name"', [datetime.datetime(2026, 1, 2, 3, 4)], [datetime.datetime(2026, 1, 2, 3, 4)])):
            with self.subTest(name), rf.rows({name: each} for each in given) as page:
                self.assertEqual(page.Data.value, [[each] for each in expected])
        with rf.rows([{"id": 1}, {"id": 2, "city": "Bern"}], title="Cities") as page:
            self.assertEqual(json.loads(rf.json(page)), [{"id": 1, "city": None}, {"id": 2, "city": "Bern"}])
            self.assertRaisesRegex(rowframe.Error, "UPDATE", rf.update, page)
        self.assertRaises(rowframe.Error, rf.rows, [])

    def test_a_path_leads_to_what_a_rollback_has_left(self):
        transaction = rf.rfCreateTransaction(["SQLite", ":memory:"])
        self.addCleanup(rf.rfFreeTransaction, transaction)
        self.assertEqual(rf.rfTransactionConnect(transaction), 0)
        rf.rfTransactionExecute(transaction, "create table customers(id integer primary key, name text)")
        rf.rfTransactionCommit(transaction)
        with rf.open("""release 25; table(column=(type=long name=id dbname="id" key=yes identity=yes update=yes)
                column=(type=char(9) name=name dbname="name" update=yes)
                retrieve="select id, name from customers" update="customers" updatewhere=1)""") as customers:
            customers.SetTransaction(transaction)
            customers.name[customers.InsertRow(0)] = "Ann"
            self.assertEqual((customers.Update(0, 1), customers.id[1]), (0, 1))
            self.assertEqual(rf.rfTransactionRollback(transaction), 0)
            self.assertIsNone(customers.id[1], "somebody else may get that number")

    def test_a_host_may_drop_the_rows_of_which_one_is_refused(self):
        with rf.open("""release 25; table(column=(type=long name=id dbname="id" key=yes update=yes) retrieve="select 1 as id"
                update="nowhere" updatewhere=1)""") as report:
            report.SetTransactionTexts(":memory:", "SQLite", None, None, None, None, None, "")
            report.listen(lambda event, arguments: report.Reset() and 1 if event == rf.RF_DB_ERROR else None)
            report.id[report.InsertRow(0)] = 5
            self.assertEqual(report.Update(0, 0), -1)
            self.assertIn("nowhere", rf.rfGetFailure())
            self.assertEqual(report.RowCount(), 0)

    def test_who_says_that_a_new_row_is_another_one_saves_it_from_a_report_file(self):
        """Two people go on with copies of an empty list, and both enter a visit to the same customer."""
        folder = self.enterContext(tempfile.TemporaryDirectory())
        program, database = pathlib.Path(sys.argv[1]).with_name("rowframe"), folder + "/visits.db"

        def run(person, *words):
            environment = {**os.environ, "XDG_STATE_HOME": f"{folder}/{person}"}
            return subprocess.run([program, *words, "--db", database, "-o", f"{folder}/{person}.kvr"],
                                  env=environment, capture_output=True, text=True).stderr

        def enter(person, subject, km=21):
            file = f"{folder}/{person}.kvr"
            with rf.made(rf.rfLoadFile(file, None)) as visits:
                rf.rfLoadUnsavedData(file, visits.GetWindow())
                row = visits.RowCount() or visits.InsertRow(0)
                visits.customer[row], visits.km[row], visits.subject[row] = "K-7", km, subject
                self.assertGreaterEqual(rf.rfSaveAs(visits.GetWindow(), file, 12, 0), 0)

        with contextlib.closing(sqlite3.connect(database)) as tables:
            tables.execute("create table visits(id integer primary key autoincrement, customer text, km integer, subject text)")
            for person, subject in ("anna", "Boiler"), ("ben", "Pump"):
                run(person, "--select", "select * from visits")
                enter(person, subject)
            self.assertEqual(run("anna", folder + "/anna.kvr", "--update"), "")
            for _ in range(2):
                self.assertIn("may have been saved before", run("ben", folder + "/ben.kvr", "--update"))
            enter("ben", "Pump")
            self.assertEqual(run("ben", folder + "/ben.kvr", "--update"), "")
            self.assertEqual(tables.execute("select subject from visits").fetchall(), [("Boiler",), ("Pump",)])
            # What the select wants of all its rows does not make two of them alike.
            tables.execute("alter table visits add technician text")
            for person, subject, km in ("anna", "Lamp", 5), ("ben", "Door", 8):
                run(person, "--select", "select * from visits where technician = :technician", "--arg", "zoe")
                enter(person, subject, km)
            for person in "anna", "ben":
                self.assertEqual(run(person, f"{folder}/{person}.kvr", "--update"), "")
            self.assertEqual(tables.execute("select count(*) from visits where technician = 'zoe'").fetchone(), (2,))

    def test_the_driver_module_makes_every_connection_of_its_road(self):
        folder = self.enterContext(tempfile.TemporaryDirectory())
        file = os.path.join(folder, "sales.db")
        with contextlib.closing(sqlite3.connect(file)) as database:
            database.executescript("create table sales(id integer unique, city varchar(9))")
        # A copy of the library has no modules beside it.
        bare = rowframe.Library(shutil.copy(sys.argv[1], folder), sys.argv[2] + "/include")

        def connected(library, vendor):
            texts = [rowframe.text(vendor), rowframe.text(file)]
            transaction = library.rfCreateTransaction((ctypes.c_void_p * 8)(*map(ctypes.addressof, texts)))
            self.addCleanup(library.rfFreeTransaction, transaction)
            return library.rfTransactionConnect(transaction), transaction

        self.assertEqual(connected(bare, "SQLite")[0], 0)
        result, transaction = connected(bare, "ADO SQLite")
        self.assertEqual(result, rf.RF_FAILED)
        self.assertIn("cvDBDriver.so", bare.rfTransactionError(transaction))

        # Only on this road does a unique index make a generated report updatable.
        for vendor, has_key in ("SQLite", False), ("ADO SQLite", True):
            made = ctypes.c_void_p()
            rf.tools.SyntaxFromSQL(None, None, connected(rf, vendor)[1], "select * from sales", None, "style(type=grid)",
                                   rowframe.buffer(256), ctypes.byref(made))
            self.assertEqual("key=yes" in rowframe.read_text(made), has_key)

    def test_a_list_is_a_data_table(self):
        class Tables:
            rows, heard = [["1", "Bern"], ["2", "Oslo"]], []

            def Retrieve(self, functions, handle, _table):
                for items in self.rows:
                    row = functions.InsertRow(handle, 0, 0)
                    for column, text in enumerate(items, 1):
                        functions.SetItemString(handle, row, column, 0, text)
                    functions.SetItemStatus(handle, row, 0, 0, rf.RF_NOT_MODIFIED)
            RetrieveLinked = Retrieve

            def Update(self, functions, handle):
                self.rows[:] = [[functions.GetItemText(handle, row + 1, column, 0, 0) for column in (1, 2)]
                                for row in range(functions.RowCount(handle))]

            def ItemChanged(self, _report, row, column):
                self.heard.append(("item", row, column))

            def RowFocusChanging(self, _report, new, old):
                self.heard.append(("row", new, old))

        tables = rf.implement("IRFDataTables", Tables())
        rf.rfSetDataTables(tables)
        self.addCleanup(rf.rfSetDataTables, None)
        with rf.open(EMPTY) as linked, rf.open(EMPTY) as bound:
            self.assertEqual((linked.DataTableRetrieveLinked(0, 1), linked.city.Primary.value), (0, ["Bern", "Oslo"]))
            linked.city[2] = "Lima"
            self.assertEqual((linked.Update(0, 0), Tables.rows, Tables.heard), (0, [["1", "Bern"], ["2", "Lima"]], []))
            bound.DataTableRetrieve(0, 1)
            bound.SetItemFromText(1, 2, 0, "Graz"), bound.SetRow(2)
            bound.id[2] = 5
            self.assertEqual(Tables.heard, [("item", 1, 2), ("row", 2, 1), ("item", 2, 1)])


class Reasons(WithSales):
    # They give something back, after a failure too, and leave its reason.
    FREE = """rfDefaultArgsFree rfDeleteCrosstabSourceList rfDestroyObjectStorage rfEndCall rfFreeMetaFile rfInfoEnd
        rfStgFree rfSyntaxFree ZIV_FreePropertyPages""".split()

    OLD = 'There is no report "old" in /nowhere.'

    def setUp(self):
        super().setUp()
        self.addCleanup(rf.rfSetDataStoreHWndBehavior, 1)

    def told(self, function, *first):
        """What a function answers to nothing but nulls and zeros, and the reason that is told then."""
        rf.rfLoadLibrary(["/nowhere"], 1, "old", None)
        self.assertEqual(rf.rfGetFailure(), self.OLD)
        answer = function.function(*first, *(each.ctype().value for each in function.parameters[len(first):]))
        return answer, rf.rfGetFailure()

    def test_every_function_forgets_older_reasons_and_has_its_own(self):
        for name in sorted(set(rf.declarations) - {"rfGetFailure", "rfGetFailureKind"} - set(self.FREE)):
            function = getattr(rf, name)
            answer, reason = self.told(function)
            self.assertNotEqual(reason, self.OLD, name)
            is_failure = answer is not None and answer < 0 or answer is None and function.result != "void"
            self.assertTrue(reason or not is_failure, name)

    def test_every_slot_forgets_older_reasons(self):
        for interface in rf.methods, rf.tools:
            for name, slot in interface.slots.items():
                if not name.startswith(("Free", "Release", "Destr")):
                    self.assertNotEqual(self.told(slot, interface._as_parameter_)[1], self.OLD, name)

    def test_reasons_are_words_for_people(self):
        report, window = self.report, self.report.GetWindow()
        json = rf.interface("IRowframeEx", rf.CreateRowframeInterface(report, rf.RF_EXTENDED_INTERFACE))
        self.addCleanup(json.DeleteThis)
        for action, reason in (
                (lambda: report.city[99], "There is no such row."),
                (lambda: report.ctiy[1], 'Nothing is called "ctiy".'),
                (lambda: report.city.widht.value, '"city" has no attribute "widht"; did you mean "width"?'),
                (lambda: json.ImportJson14("{bad"), "Invalid JSON: Missing a name for object member (character 2)."),
                (lambda: json.ImportJson14("3"), "The document holds no rows."),
                (lambda: rf.rfSetCurrentRowCol(window, 1, 4), "The tab key passes over this column."),
                (lambda: rf.rfWinProc(window, rf.RFM_PRINTCANCEL, 0, 0), "The report is not being printed.")):
            with contextlib.suppress(rowframe.Error):
                self.assertLess(action(), 0, reason)
            self.assertEqual(rf.rfGetFailure(), reason)


class ResultSets(WithSales):
    def test_a_buffer_is_read_value_by_value(self):
        rows, result = self.report.CreateResultSet(rf.RF_PRIMARY)
        self.addCleanup(rows.Release)

        def taken(text):
            return text and (text.GetText(), text.Release())[0]
        self.assertEqual((result, rows.GetRowCount(), rows.GetColumnCount()), (0, 3, 4))
        described = [rows.GetColumnMetaData(column) for column in (2, 3)]
        self.assertEqual([(taken(name), kind, length) for name, _, kind, length, _ in described],
                         [("city", rf.RF_SET_CHAR, 10), ("amount", rf.RF_SET_DECIMAL, 2)])
        self.assertEqual([taken(rows.GetString(2, 2)), taken(rows.GetDecimal(1, 3)), taken(rows.GetDate(1, 4)),
                          taken(rows.GetDate(2, 4)), rows.GetDouble(3, 1)], ["Oslo", "1200.5", "2024-01-31", None, (3, 0)])
        self.report.city[2] = "Lima"
        self.assertEqual(taken(rows.GetString(2, 2)), "Lima")

    def test_a_set_of_the_host_becomes_a_report(self):
        columns = [("a.id", rf.RF_SET_INTEGER, 0), ("b.id", rf.RF_SET_BOOLEAN, 0), ('1st "name~', rf.RF_SET_CHAR, 20),
                   ("Column", rf.RF_SET_DECIMAL, 3), (None, rf.RF_SET_DATETIME, 0), ("photo", rf.RF_SET_BLOB, 0)]
        row = [7, 1, "Zoë", "12345678901234567890.125", "2024-01-31 10:20:30.25"]

        def put(kind, place, value):
            kind.from_address(place).value = value

        def put_text(place, text):
            put(ctypes.c_void_p, place, text and rf.rfCreateString(text)._as_parameter_.value)

        class Set:
            def GetRowCount(self, count):
                put(ctypes.c_int32, count, 2)

            def GetColumnCount(self, count):
                put(ctypes.c_int32, count, len(columns))

            def GetColumnMetaData(self, column, name, _, kind, length, __):
                put_text(name, columns[column - 1][0])
                put(ctypes.c_int16, kind, columns[column - 1][1])
                put(ctypes.c_int32, length, columns[column - 1][2])

            def GetDouble(self, number, column, value, is_null):
                put(ctypes.c_double, value, row[column - 1])
                put(ctypes.c_int32, is_null, number == 2)

            def GetString(self, number, column, value):
                put_text(value, row[column - 1] if number == 1 else None)
            GetDecimal = GetDateTime = GetString

        instance, result = rf.methods.CreateFromResultSet(0, None, rf.implement("ICV_ResultSet", Set()))
        with rowframe.Report(rf, instance) as made:
            self.assertEqual((result, [made.Describe(f"#{number}.name") for number in range(1, 7)]),
                             (0, ["id", "id_1", "cst__name_", "column_c", "col5", "photo"]))
            self.assertEqual([made.id[1], made.id_1[1], made.cst__name_[1], made.column_c[1], made.col5[1]],
                             [7, 1, "Zoë", Decimal(row[3]), datetime.datetime(2024, 1, 31, 10, 20, 30, 250000)])
            self.assertEqual([made.id[2], made.cst__name_[2]], [None, None])
        columns[0] = "odd", 8, 0
        self.assertEqual(rf.methods.CreateFromResultSet(0, None, rf.implement("ICV_ResultSet", Set())), (None, rf.RF_UNKNOWN))


class Service(unittest.TestCase):
    SLOW = "with recursive n(i) as (select 1 union all select i + 1 from n where i < 1000000000) select max(i), '', 0 from n"
    ANSWERS = {  # what is asked for, and how the answer begins
        "select id, city, amount from sales": "%PDF", SLOW: "The work was cancelled.",
        "select id, ctiy, amount from sales": "Select Error: no such column: ctiy",
        "select id, city, amount from sails": "Select Error: no such table: sails",
        "select 'x', 'y', 'z'": "Select Error: Row 1: \"x\" does not fit"}

    def answer(self, select, transaction, folder):
        columns = "".join(f'column=(type={kind} name={name} dbname="{name}")' for kind, name in (
            ("long", "id"), ("char(20)", "city"), ("number", "amount")))
        with rf.open(f'release 25; detail(height=80) table({columns} retrieve="{select}") column(band=detail id=2 {BOX})') as report:
            window, answers = report.GetWindow(), []
            rf.rfSetTrans(window, transaction)
            limit = threading.Timer(0.5, lambda: answers.append(rf.rfDBCancel(window)))
            limit.start()
            rows, reason = rf.rfRetrieve(window, None, 0), rf.rfGetFailure()
            limit.cancel()
            limit.join()
            if rows < 0 or 1 in answers:
                return reason
            file = pathlib.Path(folder, f"{threading.get_ident()}.pdf")
            return rf.rfGetFailure() if rf.rfSavePdf(window, str(file)) < 0 else file.read_bytes()[:4].decode()

    def test_everybody_gets_a_page_or_the_reason(self):
        """A hundred people ask eight threads that share a connection. Who waits too long for the others hears that."""
        with tempfile.TemporaryDirectory() as folder, concurrent.futures.ThreadPoolExecutor(8) as threads:
            with contextlib.closing(sqlite3.connect(folder + "/sales.db")) as database:
                database.execute("create table sales (id integer, city text, amount real)")
                database.execute("insert into sales values (1, 'Bern', 1.5)")
                database.commit()
            transaction = rf.rfCreateTransaction(["SQLite", folder + "/sales.db"] + [None] * 6)
            self.assertEqual(rf.rfTransactionConnect(transaction), 0)
            asked = [select for select in self.ANSWERS for _ in range(4 if select == self.SLOW else 24)]
            answers = list(threads.map(lambda select: self.answer(select, transaction, folder), asked))
            for select, answer in zip(asked, answers):
                self.assertTrue(answer.startswith((self.ANSWERS[select], "The work was cancelled.")), (select, answer))
            self.assertIn("%PDF", answers)
            self.assertEqual(rf.rfFreeTransaction(transaction), 1)


class Windows(unittest.TestCase):
    HOST = """import os, sys; sys.path.insert(0, sys.argv[2] + "/examples"); import rowframe
from PyQt6 import sip, QtWidgets
application, rf = QtWidgets.QApplication([]), rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
widget = QtWidgets.QWidget(); place = rf.rfAdoptWindow(rf.RF_QT_WIDGET, sip.unwrapinstance(widget), None)
with rf.select("select id, product from orders where customer = :one", sys.argv[3], 5, style="grid", inside=place) as orders:
    orders.product[rf.rfInsertRow(orders.GetWindow(), 0)] = "lamp"; rf.update(orders)"""

    def test_a_row_that_is_added_in_a_window_belongs_to_its_select(self):
        file = self.enterContext(tempfile.TemporaryDirectory()) + "/orders.db"
        with contextlib.closing(sqlite3.connect(file, isolation_level=None)) as database:
            database.execute("create table orders(id integer primary key, product text, customer integer)")
            ran = subprocess.run([sys.executable, "-B", "-c", self.HOST, *sys.argv[1:3], file], capture_output=True, text=True)
            self.assertEqual(database.execute("select * from orders").fetchall(), [(1, "lamp", 5)], ran.stderr)


class Crowded(unittest.TestCase):
    HOST = """import os, resource, sys; sys.path.insert(0, sys.argv[2] + "/examples"); import rowframe
rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
report, file = rf.open('release 25; detail(height=80) table(column=(type=long name=id dbname="id")) text(band=detail text="Bern" %s)'), sys.argv[3]
window, open_files = report.GetWindow(), []
resource.setrlimit(resource.RLIMIT_NOFILE, (64, 64))
try:
    while True: open_files.append(os.open("/dev/null", os.O_RDONLY))
except OSError: os.close(open_files.pop())
print(rf.rfSavePdf(window, file), rf.rfGetFailure(), os.path.exists(file))
for each in open_files: os.close(each)
print(rf.rfSavePdf(window, file), os.path.exists(file))""" % BOX

    def test_a_host_with_one_free_file_goes_on(self):
        with tempfile.TemporaryDirectory() as folder:
            ran = subprocess.run([sys.executable, "-c", self.HOST, *sys.argv[1:3], folder + "/page.pdf"], capture_output=True)
            self.assertEqual(ran.stdout.decode().split("\n")[:2],
                             ["-1 Nothing can be drawn: Too many open files False", "1 True"], ran.stderr)


class Servers(unittest.TestCase):
    JOBS = """release 25; table(column=(type=long name=no dbname="no" key=yes identity=yes)
        column=(type=char(9) name=title dbname="title" update=yes) retrieve="select no, title from job" update="job" updatewhere=1)"""
    OFFICE = """import sys; sys.path.insert(0, sys.argv[2] + "/examples"); import ctypes, rowframe
rf = rowframe.Library(sys.argv[1], sys.argv[2] + "/include")
office, changes = rf.open(sys.argv[4]), sys.stdin.buffer.read(); window = office.GetWindow()
rf.rfSetDBvendor(window, "SQLite"), rf.rfSetDBdatabase(window, sys.argv[3]), office.Retrieve(0, [])
print(office.SetChangeBlob(changes, len(changes), 0), office.Update(0, 0), rf.rfGetFailure())"""

    STATELESS = """import sys; sys.path.insert(0, sys.argv[2] + "/examples"); import rowframe
rf, state = rowframe.Library(sys.argv[1], sys.argv[2] + "/include"), sys.stdin.buffer.read()
window = rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, rf.methods.RestoreFullState(None, state, len(state))[1])
rf.rfSetDBvendor(window, "SQLite"), rf.rfSetDBdatabase(window, sys.argv[3]); print(rf.rfUpdate(window), rf.rfGetFailure())"""

    def setUp(self):
        self.file = self.enterContext(tempfile.TemporaryDirectory()) + "/jobs.db"
        self.database = self.enterContext(contextlib.closing(sqlite3.connect(self.file, isolation_level=None)))
        self.database.executescript(
            "create table job (no integer primary key, title text); insert into job values (1, 'roof'), (2, 'door')")
        self.laptop = self.enterContext(rf.open(self.JOBS))
        window = self.laptop.GetWindow()
        rf.rfSetDBvendor(window, "SQLite"), rf.rfSetDBdatabase(window, self.file), self.laptop.Retrieve(0, [])
        self.laptop.title[1] = "tower"
        self.laptop.title[self.laptop.InsertRow(0)] = "gate"

    def send(self, script, block, length, _=0):
        office = [sys.executable, "-B", "-c", script, *sys.argv[1:3], self.file, self.JOBS]
        return subprocess.run(office, input=ctypes.string_at(block, length), capture_output=True).stdout.decode().strip()

    def titles(self):
        return [title for title, in self.database.execute("select title from job")]

    def test_what_a_server_saved_before_it_was_ended_is_not_saved_twice(self):
        self.assertEqual(self.send(self.OFFICE, *self.laptop.GetChangeBlob(0)), "0 0")  # and the answer gets lost
        self.laptop.title[1] = "castle"
        self.assertEqual(self.send(self.OFFICE, *self.laptop.GetChangeBlob(0)), "0 0")
        self.assertEqual(self.titles(), ["castle", "door", "gate"])

    def test_a_server_that_keeps_nothing_finds_out_what_it_has_saved(self):
        self.assertEqual(self.send(self.STATELESS, *self.laptop.GetFullState()), "0")  # and the answer gets lost
        self.laptop.title[1] = "castle"
        self.assertEqual(self.send(self.STATELESS, *self.laptop.GetFullState()), "0")
        self.assertEqual(self.titles(), ["castle", "door", "gate"])


class Offices(unittest.TestCase):
    """Laptops send their changes to the office's copy, which saves them."""
    JOBS = """release 25; detail(height=20) table(retrieve="select no, title, hours from job where hours < 9" update="job" updatewhere=2
        column=(type=long name=no dbname="no" key=yes identity=yes)
        column=(type=char(9) name=title dbname="title" update=yes) column=(type=long name=hours dbname="hours" update=yes))"""

    def setUp(self):
        self.file = self.enterContext(tempfile.TemporaryDirectory()) + "/jobs.db"
        self.database = self.enterContext(contextlib.closing(sqlite3.connect(self.file, isolation_level=None)))
        self.database.executescript("""create table job (no integer primary key autoincrement, title text, hours int);
            insert into job (title, hours) values ('roof', 1), ('door', 2)""")
        self.office, self.laptop, self.colleague = [self.copy() for _ in range(3)]

    def copy(self, state=None, office=None):
        if state is None:
            copy = self.enterContext(rf.open(self.JOBS))
        else:
            made = rf.methods.RestoreFullState(office, state, len(state))[1]
            rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, made)
            copy = self.enterContext(rowframe.Report(rf, made))
        rf.rfSetDBvendor(copy.GetWindow(), "SQLite"), rf.rfSetDBdatabase(copy.GetWindow(), self.file)
        state or copy.Retrieve(0, [])
        return copy

    def send(self, sender, to=None):
        block, length, _ = sender.GetChangeBlob(0)
        return (to or self.office).SetChangeBlob(ctypes.string_at(block, length), length, 0) if length > 0 else None

    def save(self, sender, is_answered=True):
        self.assertEqual(self.send(sender), 0)
        self.assertEqual(self.office.Update(0, 0), 0, rf.rfGetFailure())
        is_answered and self.send(self.office, sender)

    def jobs(self):
        return self.database.execute("select title, hours from job order by no").fetchall()

    def test_what_the_office_types_is_not_overwritten(self):
        self.office.hours[1], self.laptop.title[1] = 5, "tower"
        self.assertEqual(self.send(self.laptop), -1)
        self.assertEqual(rf.rfGetFailureKind(), rf.RF_FAILURE_LOCKED)
        self.assertIn("Somebody else is changing the row", rf.rfGetFailure())
        self.assertEqual((self.office.Update(0, 0), self.jobs()[0]), (0, ("roof", 5)))
        self.save(self.laptop)
        self.assertEqual(self.jobs()[0], ("tower", 5))

    def test_changes_that_a_colleague_hands_on_are_saved_once(self):
        self.laptop.title[self.laptop.InsertRow(0)] = "gate"
        self.send(self.laptop, self.colleague)
        self.save(self.colleague)
        self.database.execute("update job set title = 'big gate' where title = 'gate'")
        self.save(self.laptop)
        self.assertEqual([title for title, _ in self.jobs()], ["roof", "door", "big gate"])
        self.assertEqual([self.send(each) for each in (self.colleague, self.laptop)], [None, None])

    def test_who_has_sent_changes_and_saves_them_as_well_saves_them_once(self):
        for is_late, titles in (False, ["tower", "door", "gate"]), (True, ["castle", "door", "gate", "gate"]):
            self.laptop.title[1], self.laptop.title[self.laptop.InsertRow(0)] = titles[0], "gate"
            late = ctypes.string_at(*self.laptop.GetChangeBlob(0)[:2])
            is_late or self.save(self.laptop, is_answered=False)
            self.assertEqual(self.laptop.Update(0, 0), 0, rf.rfGetFailure())
            self.assertEqual(self.office.SetChangeBlob(late, len(late), 0), 0)
            self.assertEqual(self.office.Update(0, 0), 0, rf.rfGetFailure())
            self.assertEqual([title for title, _ in self.jobs()], titles)
        self.colleague.title[2], self.colleague.title[self.colleague.InsertRow(0)] = "gate", "lift"
        for each in self.copy(ctypes.string_at(*self.colleague.GetFullState()[:2])), self.colleague:
            self.assertEqual(each.Update(0, 0), 0, rf.rfGetFailure())
        self.assertEqual([title for title, _ in self.jobs()], ["castle", "gate", "gate", "gate", "lift"])

    def test_such_a_row_stands_there_once_when_its_number_is_known(self):
        row = self.laptop.InsertRow(0)
        self.laptop.title[row], self.laptop.hours[row] = "gate", 1
        self.save(self.laptop, is_answered=False)
        colleague = self.copy(ctypes.string_at(*self.copy().GetFullState()[:2]))
        rf.rfSetDBdatabase(colleague.GetWindow(), "elsewhere.db")  # where nobody knows what was saved
        self.send(self.laptop, colleague)
        self.assertEqual(colleague.RowCount(), 4)
        self.save(colleague)
        self.assertEqual((colleague.RowCount(), colleague.no[3]), (3, 3))

    def test_what_a_colleague_changes_in_such_a_row_is_saved(self):
        row = self.laptop.InsertRow(0)
        self.laptop.title[row] = "gate"
        self.send(self.laptop, self.colleague)
        self.colleague.title[row] = "big gate"
        self.save(self.laptop)
        self.save(self.colleague)
        self.assertEqual([title for title, _ in self.jobs()], ["roof", "door", "big gate"])

    def test_a_colleague_who_saved_an_earlier_change_keeps_what_the_table_made_of_it(self):
        self.database.execute("create trigger more after update of title on job begin update job set hours = 5 where no = new.no; end")
        self.laptop.title[1] = "tower"
        self.send(self.laptop, self.colleague)
        self.laptop.title[1] = "castle"
        self.save(self.colleague)
        colleague = self.copy(ctypes.string_at(*self.colleague.GetFullState()[:2]))
        self.send(self.laptop, colleague)
        self.assertEqual((colleague.title[1], colleague.hours[1]), ("castle", 5))

    def test_who_deletes_what_a_colleague_has_typed_over_their_own_has_seen_both(self):
        self.colleague.title[1], self.laptop.title[1] = "tower", "castle"
        self.save(self.colleague)
        self.send(self.laptop, self.colleague)
        self.colleague.DeleteRow(1)
        self.save(self.colleague)
        self.assertEqual(self.jobs(), [("door", 2)])

    def test_an_older_file_undoes_nothing(self):
        row = self.laptop.InsertRow(0)
        self.laptop.title[row], self.laptop.hours[row] = "gate", 1
        file = ctypes.string_at(*self.laptop.GetFullState()[:2])
        self.laptop.hours[row] = 2
        self.save(self.laptop)
        older = self.copy(file)
        self.save(older)
        self.assertEqual(self.jobs()[2:], [("gate", 2)])
        self.assertEqual(older.hours[row], 2)

    def test_an_older_file_takes_no_later_row_from_a_colleague(self):
        file = ctypes.string_at(*self.laptop.GetFullState()[:2])
        self.laptop.title[self.laptop.InsertRow(0)] = "gate"
        self.send(self.laptop, self.colleague)
        older = self.copy(file)
        older.title[older.InsertRow(0)] = "tower"
        self.send(older, self.colleague)
        self.assertEqual({self.colleague.title[n] for n in range(3, self.colleague.RowCount() + 1)}, {"gate", "tower"})

    def test_what_is_typed_into_an_older_file_is_not_taken_for_what_was_saved(self):
        file = ctypes.string_at(*self.laptop.GetFullState()[:2])
        self.laptop.title[1] = "tower"
        self.save(self.laptop)
        older = self.copy(file)
        older.hours[1] = 5
        self.save(self.copy(ctypes.string_at(*older.GetFullState()[:2])))
        self.assertEqual(self.jobs()[0], ("tower", 5))

    def test_a_row_that_its_change_takes_out_of_the_select_is_saved(self):
        self.laptop.hours[1] = 9
        self.save(self.laptop, is_answered=False)
        self.assertEqual(self.office.Retrieve(0, []), 1)
        self.save(self.laptop)
        self.assertIsNone(self.send(self.laptop))
        rf.rfSaveAs(self.laptop.GetWindow(), file := self.file + ".kvr", 12, 0)
        rf.rfLoadUnsavedData(file, self.colleague.GetWindow())  # who opens the report file knows the row as well
        self.colleague.title[1] = "tower"
        self.save(self.colleague)
        self.assertEqual(self.jobs()[0], ("tower", 9))
        self.laptop.DeleteRow(1)
        self.save(self.laptop)
        self.assertEqual(self.jobs(), [("door", 2)])

    def test_rows_that_came_into_the_select_since_it_was_retrieved_are_saved(self):
        self.database.executescript("insert into job (title, hours) values ('gate', 3), ('lift', 4)")
        laptop = self.copy()
        laptop.title[3], laptop.title[4] = "big gate", "old lift"
        self.save(laptop)
        self.assertEqual(self.jobs()[2:], [("big gate", 3), ("old lift", 4)])
        self.database.execute("insert into job (title, hours) values ('tower', 5)")
        laptop = self.copy()
        laptop.title[5] = "castle"
        state = ctypes.string_at(*laptop.GetFullState()[:2])
        self.assertTrue(rf.methods.RestoreFullState(self.office, state, len(state))[1])
        self.database.execute("update job set hours = 9 where title = 'tower'")  # which the select leaves out
        self.office.Retrieve(0, [])
        self.assertEqual(self.send(laptop), -1)
        self.assertEqual(self.copy(state, self.office).Update(0, 0), -1)
        self.assertIn("not in this list", rf.rfGetFailure())
        self.assertEqual(self.jobs()[4], ("tower", 9))

    def test_a_commit_saves_no_row_that_was_refused(self):
        self.database.execute("create unique index one on job (title)")
        host = rf.rfCreateTransaction(("SQLite", self.file))
        rf.rfTransactionConnect(host), self.office.SetTransaction(host)
        try:
            self.laptop.hours[1], self.colleague.title[2] = 5, "roof"
            self.assertEqual((self.send(self.laptop), self.office.Update(0, 1)), (0, 0))
            self.assertEqual((self.send(self.colleague), self.office.Update(0, 1)), (0, -1))
            rf.rfTransactionCommit(host), self.office.ResetUpdate()
            self.assertEqual((self.send(self.colleague), self.office.Update(0, 1)), (0, -1), "it is still to be saved")
            self.assertEqual(self.jobs(), [("roof", 5), ("door", 2)])
        finally:
            rf.rfFreeTransaction(host)


unittest.main(argv=sys.argv[:1])
