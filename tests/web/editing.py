"""People edit a live page with keys and mouse; then the database is read."""
import concurrent.futures
import datetime
import http.client
import re
import socket
import subprocess
import unittest
import unittest.mock as mock
import urllib.request

from browser import *
from selenium.common.exceptions import UnexpectedAlertPresentException
from selenium.webdriver.common.action_chains import ActionChains
from selenium.webdriver.support.ui import Select


def at(x, width, y=2, height=20):
    return f'x="{x}" y="{y}" width="{width}" height="{height}" font.face="DejaVu Sans" font.height="-9" background.mode="1"'


def button(name, action, place):
    return f'button(band=footer name={name} text="{name}" action="{action}" {at(place * 70, 66)})'


THIS_YEAR = datetime.date.today().year
BUTTONS = "next 4 prior 5 first 6 last 7 delete 10 append 11 insert 12 update 13 retrieve 2 query 18 order 19 clear 20".split()
(FOLDER / "towns.srf").write_text(f"""release 25; rowframe(units=1) detail(height=20)
table(column=(type=long name=id dbname="id") column=(type=char(20) name=town dbname="town") retrieve="select id, town from towns")
column(band=detail id=2 {at(0, 90, 0)})""")
ORDERS = f"""release 25; rowframe(units=1 htmlrf=yes) header(height=24) detail(height=48) footer(height=26)
table(column=(type=long key=yes update=yes name=id dbname="id")
  column=(type=char(200) update=yes name=name dbname="name")
  column=(type=decimal(2) update=yes name=price dbname="price" validation="real(gettext()) > 0"
          validationmsg="'No price: ' + gettext()")
  column=(type=long update=yes name=amount dbname="amount" initial="1")
  column=(type=date update=yes name=due dbname="due")
  column=(type=char(1) update=yes name=paid dbname="paid" initial="N")
  column=(type=char(1) update=yes name=size dbname="size" values="Small\tS/Large\tL/")
  column=(type=char(2) update=yes name=state dbname="state" values="Open\top/R&D\trd/Done\tdo/")
  column=(type=long update=yes name=town dbname="town")
  column=(type=char(7) update=yes name=phone dbname="phone")
  column=(type=char(99) update=yes name=note dbname="note")
  column=(type=char(9) update=yes name=secret dbname="secret")
  column=(type=char(1) update=yes name=grade dbname="grade" values="Good\tg/Poor\tp/")
  retrieve="select id, name, price, amount, due, paid, size, state, town, phone, note, secret, grade from orders order by id"
  update="orders" updatewhere=0 updatekeyinplace=yes)
text(band=header name=title text="Orders" {at(0, 100)})
column(band=detail id=1 tabsequence=10 protect="0\tif(isrownew(),0,1)" {at(0, 33)})
column(band=detail id=2 tabsequence=20 edit.required=yes edit.nilisnull=yes {at(36, 96)})
column(band=detail id=3 tabsequence=30 format="#,##0.00" alignment="1" {at(136, 80)})
column(band=detail id=4 tabsequence=40 {at(220, 44)})
compute(band=detail name=total expression="price * amount" format="$#,##0.00;[red]-0.00" {at(268, 92)})
column(band=detail id=5 tabsequence=50 editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes {at(364, 92)})
column(band=detail id=6 tabsequence=60 checkbox.text="Paid" checkbox.on="Y" checkbox.off="N" {at(460, 68)})
column(band=detail id=7 tabsequence=70 radiobuttons.columns=1 {at(532, 80, 2, 42)})
column(band=detail id=8 tabsequence=80 ddlb.limit=0 {at(616, 80)})
column(band=detail id=9 tabsequence=90 ddrf.name=towns ddrf.displaycolumn=town ddrf.datacolumn=id {at(700, 92)})
column(band=detail id=10 tabsequence=100 editmask.mask="###-####" {at(796, 80)})
column(band=detail id=11 tabsequence=110 edit.autovscroll=yes {at(880, 104, 2, 42)})
column(band=detail id=12 tabsequence=120 edit.password=yes {at(988, 56)})
column(band=detail id=13 tabsequence=130 edit.codetable=yes edit.validatecode=yes {at(1048, 56)})
{" ".join(button(BUTTONS[i], BUTTONS[i + 1], i // 2) for i in range(0, len(BUTTONS), 2))}
htmlgen(pageSize="3")"""
HOSTILE = "</script><img src=x onerror=alert(1)>'\"\\ ~n --> ]]> \u2028 &lt; é"


def type_after(button, texts):
    """Before the answer comes. The last text is still being typed then."""
    chromium.execute_script("""arguments[0].click();
        for (var [field, text] of arguments[1]) {
            field.focus();
            field.value = text;
            field.dispatchEvent(new Event('input', {bubbles: true}));
        }""", button, texts)


class WithOrders(BrowserTest):
    def setUp(self):
        super().setUp()
        self.make_database("""create table towns(id, town); insert into towns values (1, 'Bern'), (2, 'Oslo'), (3, 'Rome');
            create table orders(id integer primary key, name, price numeric, amount, due date, paid, size, state, town, phone,
                                note, secret, grade);""")
        self.database.executemany("insert into orders values (?, ?, 2.5, 4, '2024-01-31', 'N', 'S', 'op', 1, '5551234', 'a', 's', 'g')",
                                  [(id, "Item %d" % id) for id in range(1, 8)])

    def ids(self):
        return self.js("return [...document.querySelectorAll('[gobname=id]')].map(each => each.value ?? each.textContent)")

    def add_a_letter_to_texts(self, update):
        """In a low and a high field; all else is saved as it was."""
        for text in "Flat 2\n22 Mill Lane", "\nsecond line", "old\r\nends", "Salt &amp; Pepper", "x&nbsp;y &lt;", "  two  blanks ":
            self.database.execute("update orders set name = ?, note = ? where id = 1", [text, text])
            self.open(ORDERS)
            for name in "name_0", "note_0":
                self.field(name).click()
                chromium.switch_to.active_element.send_keys(Keys.CONTROL, Keys.END, Keys.NULL, "!")
            self.assertEqual(self.press(update), 1)
            self.assertEqual(self.select("select name, note from orders where id = 1"), [(text + "!",) * 2])

    def choose_from_long_list(self, update):
        places = "".join(f"Place {code}\t{code}/" for code in range(10, 90))
        self.open(ORDERS.replace("Open\top/R&D\trd/Done\tdo/", places))
        for row, place in ("state_0", "Place 42"), ("state_2", "Place 10"):
            self.field(row).send_keys(place, Keys.TAB)
        self.assertEqual(self.press(update), 1)
        self.assertEqual(self.select("select state from orders where id < 4"), [("42",), ("op",), ("10",)])
        self.assertEqual([Select(self.field(f"state_{row}")).first_selected_option.text for row in range(3)], ["Place 42", "op", "Place 10"])
        self.field("state_0").click()
        self.assertIn("Place 89", [option.text for option in Select(self.field("state_0")).options])

    def type_after(self, button, **texts):
        type_after(self.field(button), [[self.field(name), text] for name, text in texts.items()])


class Editing(WithOrders):
    def setUp(self):
        super().setUp()
        self.open(ORDERS)

    def choose(self, name, row, text):
        if self.field(f"{name}_{row}").tag_name == "select":
            return Select(self.field(f"{name}_{row}")).select_by_visible_text(text)
        self.field(f"{name}_{row}_dArrow").click()
        chromium.find_element(By.XPATH, f"//div[@id='htmlrf_{name}_ddrf']//*[text()='{text}']").click()

    def test_every_edit_style_reaches_the_database(self):
        self.type("name_1", HOSTILE)
        self.type("price_1", "1,200.5")
        self.assertEqual((self.value("price_1"), self.value("total_1"), self.value("total_0")), ("1,200.50", "$4,802.00", "$10.00"))
        self.type("amount_1", "-1")
        self.assertEqual((self.value("total_1"), self.field("total_1").value_of_css_property("color")), ("-1200.50", "rgba(255, 0, 0, 1)"))
        self.type("due_1", "20250203" if self.has_callback else "2025-02-03", Keys.ENTER)
        self.field("paid_1").click()
        chromium.find_element(By.CSS_SELECTOR, "[name=htmlrf_size_1][value=L]").click()
        self.choose("state", 1, "R&D")
        self.choose("town", 1, "Rome")
        self.type("phone_1", "12x34567" if self.has_callback else "1234567")
        self.type("note_1", "two" + Keys.ENTER + "lines")
        self.type("secret_1", "hush")
        self.type("grade_1", "p")
        self.assertEqual([self.value(name + "_1") for name in ("due", "phone", "grade")], ["2025-02-03", "123-4567", "Poor"])
        for action in "next", "prior":
            self.assertEqual(self.press(action), 0)
        self.assertEqual((self.value("name_1"), self.select("select price from orders where id = 2")), (HOSTILE, [(2.5,)]))
        self.assertEqual(self.press("update"), 1)
        self.assertEqual(self.select("select * from orders where name not like 'Item%' or amount <> 4"),
                         [(2, HOSTILE, 1200.5, -1, "2025-02-03", "Y", "L", "rd", 3, "1234567", "two\nlines", "hush", "p")])

    def test_what_nobody_typed_stays_as_it_is(self):
        self.add_a_letter_to_texts("update")

    def test_rows_come_and_go_across_pages(self):
        self.press("next")
        self.assertEqual(self.ids(), ["4", "5", "6"])
        self.field("name_4").click()
        self.assertEqual(self.press("delete"), 1)
        self.field("name_3").click()
        self.press("insert")
        self.type("id_3", "30")
        self.type("name_3", "Inserted")
        self.press("append")
        self.assertEqual(self.ids(), ["6", "7", ""])
        self.type("id_7", "80")
        self.type("amount_7", "")
        self.type("name_7", "Appended", then="")  # the button takes what is still being typed
        self.press("first")
        self.press("last")
        self.assertEqual((self.ids(), self.press("update")), (["6", "7", "80"], 1))
        self.assertEqual(self.select("select id, name, amount from orders where id > 3"),
                         [(4, "Item 4", 4), (6, "Item 6", 4), (7, "Item 7", 4), (30, "Inserted", 1), (80, "Appended", None)])

    def test_what_is_refused_stays_in_its_field(self):
        for name, text, message in (("price_0", "-3", "No price: -3"), ("name_0", "", "Value required for this item."),
                                    ("amount_0", "1.5", "Item '1.5' does not pass the validation test.\nOnly whole numbers fit here. Write it like 12."),
                                    ("amount_0", "2147483648", "Item '2147483648' does not pass the validation test.\nThat number does not fit here. Write it like 12."),
                                    ("grade_0", "x", "Item 'x' does not pass the validation test.")):
            before = self.value(name)
            self.type(name, text)
            self.assertEqual(self.refusal(), message)
            WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.switch_to.active_element == self.field(name))
            self.assertEqual(self.js("return getSelection().toString()"), text)  # the next one takes its place
            self.field("update").click()
            self.assertEqual(self.refusal(), message)
            self.field(name).send_keys(Keys.ESCAPE, Keys.TAB)
            self.assertEqual(self.value(name), before)
        self.assertTrue(self.field("id_0").get_property("readOnly") if self.browser else not chromium.find_elements(By.NAME, "id_0"))


class FreshReports(Editing):
    is_fresh = True


class OldBrowserWithFrames(Editing):
    browser, has_callback = MSIE6, True

    def test_the_calendar_picks_a_day(self):
        self.field("due_2").click()
        below = "return document.getElementById('htmlrf_calFrame').getBoundingClientRect().top - document.querySelector('[name=due_2]').getBoundingClientRect().bottom"
        self.js("document.body.style.paddingBottom = '2000px'; scrollTo(0, 60)")
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js("return scrollY == 60") and abs(self.js(below)) < 1)
        self.js("document.body.style.paddingBottom = ''")
        chromium.switch_to.frame("htmlrf_calFrame")
        chromium.find_element(By.XPATH, "//td[text()='\u203a']").click()
        chromium.find_element(By.XPATH, "//td[text()='14']").click()
        chromium.switch_to.default_content()
        self.field("state_2").send_keys(Keys.DOWN)
        self.press("update")
        self.assertEqual(self.select("select due, state from orders where id = 3"), [("2024-02-14", "rd")])


class MarksOnly(Editing):
    browser, settings = MSIE6, "rowframe.htmlgen.dynamiceventhook=yes"


class PlainTable(Editing):
    browser = ""


class ScriptInFiles(Editing):
    has_callback = True
    settings = " ".join(f"rowframe.htmlgen.{group}jsfile='{group}.js'" for group in ("common", "date", "number", "string"))

    def setUp(self):
        for bit, group in enumerate(("common", "date", "number", "string")):
            self.assertEqual(rf.tools.GenerateScriptFile(str(FOLDER / (group + ".js")), 1 << bit, 3), 0)
        super().setUp()
        self.assertNotIn("function RF_", self.page())


class Features(WithOrders):
    def test_without_script_buttons_are_links(self):
        self.browser, self.is_fresh = "", True
        self.settings = "rowframe.htmlgen.generatejavascript='0' rowframe.htmlgen.cvnetbuttonrendering=yes"
        self.open(ORDERS.replace("button(band=footer name=delete", "button(band=detail name=delete").replace('y="2" width="66"', 'y="24" width="66"'))
        self.assertEqual(self.js("return document.scripts.length"), 0)
        self.press("next")
        self.press("delete_4")
        self.assertEqual(self.press("update"), 1)
        self.assertEqual(self.select("select group_concat(id) from orders"), [("1,2,3,4,6,7",)])

    def test_criteria_narrow_and_sort_the_rows(self):
        self.settings = "rowframe.htmlgen.querymoderendering=yes"
        for self.is_fresh in False, True:
            self.open(ORDERS.replace('protect="0\tif(isrownew(),0,1)"', "").replace(" order by id", ""))
            self.press("order")
            Select(self.field("id_0")).select_by_visible_text("Descending")
            self.type("id_1", "> x")
            self.assertEqual(self.refusal(), "Specified criterion is invalid.")
            self.type("id_1", "in (2, 5, 6)")
            self.type("name_1", "not like %5")
            self.assertEqual((self.press("retrieve"), self.ids()), (0, ["6", "2"]))
            self.type("amount_1", "5")
            self.press("first")
            self.assertEqual((self.ids(), self.press("update"), self.ids()), (["6", "2"], 1, ["6", "2"]))
            for action in "query", "clear", "query":
                self.press(action)
            self.assertEqual((len(self.ids()), self.press("retrieve")), (3, 7))
        self.assertEqual(self.select("select id from orders where amount = 5"), [(2,)])

    def test_a_part_of_a_text_is_found_in_any_case(self):
        self.settings = "rowframe.htmlgen.querymoderendering=yes"
        self.database.execute("update orders set name = '100% Casa_Verde' where id = 5")
        for self.is_fresh in False, True:
            for typed, found in (("casa", ["5"]), ("0% C", ["5"]), ("_v", ["5"]), ("'casa'", ["5"]), ("= casa", []), ("= Item 3", ["3"]), ("ITEM", ["1", "2", "3"])):
                self.open(ORDERS)
                self.press("query")
                self.type("name_0", typed)
                self.press("query")
                self.assertEqual(self.ids(), found, typed)

    def test_every_edit_style_takes_a_criterion(self):
        self.settings, self.is_fresh = "rowframe.htmlgen.querymoderendering=yes", True
        self.database.execute("""update orders set amount = id + 3, paid = 'Y', size = 'L', state = 'rd', town = 3, due = '2025-05-06',
                                 phone = '7771234', note = 'zz', grade = 'p' where id in (2, 5, 6)""")
        self.open(ORDERS)
        self.press("query")
        for name, text in dict(amount="> 6", due="2025-05-06", phone="7771234", note="like z%", grade="p").items():
            self.type(name + "_0", text)
        self.field("paid_0").click()
        chromium.find_element(By.CSS_SELECTOR, "[name=htmlrf_size_0][value=L]").click()
        Select(self.field("state_0")).select_by_visible_text("R&D")
        Select(self.field("town_0")).select_by_visible_text("Rome")
        self.press("query")
        self.assertEqual((self.press("retrieve"), self.ids()), (2, ["5", "6"]))

    def test_what_is_typed_into_a_mask_means_the_same_as_in_a_window(self):
        cases = [("date", "dd.mm.yyyy", "05.04.2026", "2026-04-05"), ("date", "dd.mm.yyyy", "5/4/26", "2026-04-05"), ("date", "ddmmyy", "311299", "1999-12-31"),
                 ("date", "mm/dd/yyyy", "04/05/2026", "2026-04-05"), ("date", "yyyymmdd", "20260405", "2026-04-05"), ("date", "mm/yyyy", "04/2026", "2026-04-30"),
                 ("date", "dd mmm yyyy", "5 Apr 2026", "2026-04-05"), ("date", "dd.mm.yy", "05.04.38", "1938-04-05"), ("time", "hhmm", "0930", "09:30:00"),
                 ("time", "h:mm am/pm", "1:45 pm", "13:45:00"), ("datetime", "hh:mm dd.mm.yyyy", "13:45 05.04.2026", "2026-04-05 13:45:00"),
                 ("datetime", "ddmmyyyy hhmm", "05042026 1345", "2026-04-05 13:45:00"), ("decimal(4)", "0.00%", "12.5", 0.125), ("decimal(2)", "#,##0.00", "1,234.5", 1234.5),
                 ("decimal(2)", "#,##0.00 kg", "1,234.5 kg", 1234.5), ("decimal(2)", "EUR 0.00", "EUR 7.5", 7.5), ("decimal(2)", "0.00 kg", "3", 3),
                 ("date", "dd.mm.yyyy", "۰۵.۰۴.۲۰۲۶", "2026-04-05"), ("decimal(2)", "#,##0.00", "٧.٥", 7.5),
                 ("date", "yyyy-mm-dd", "31.12.2026", "2026-12-31"), ("date", "yyyy-mm-dd", "04/05/2026", "2026-04-05"), ("date", "dd.mm.yyyy", "2026-12-31", "2026-12-31"),
                 ("date", "dd.mm.yyyy", "12/31/2026", "2026-12-31"), ("date", "[date]", "31.12.2026", "2026-12-31"),
                 ("date", "dd.mm.yyyy", "21.10.", f"{THIS_YEAR}-10-21"), ("date", "yyyy-mm-dd", "21.10.", f"{THIS_YEAR}-10-21"),
                 ("date", "yyyy-mm-dd", "3.4.2026", "2026-04-03"), ("date", "[date]", "3.4.2026", "2026-04-03"), ("date", "mm.dd.yyyy", "3.4.2026", "2026-03-04"),
                 ("datetime", "yyyy-mm-dd hh:mm", "31.12.2026 13:45", "2026-12-31 13:45:00"), ("time", "hh:mm", "14h05", "14:05:00"),
                 ("date", "dd/mm/yyyy", "July 12, 2026", "2026-07-12")]
        names = ", ".join(f"c{index}" for index in range(len(cases)))
        held = {"date": "'1938-01-30'", "time": "'01:00:00'", "datetime": "'2000-01-01 00:00:00'"}
        self.make_database(f"create table t(id, {names}); insert into t values (1, {', '.join(held.get(case[0], '1') for case in cases)})")
        self.open(f"""release 25; rowframe(units=1 htmlrf=yes) detail(height=400) footer(height=26) table(column=(type=long key=yes update=yes name=id dbname="id")
            {"".join(f'column=(type={case[0]} update=yes name=c{index} dbname="c{index}")' for index, case in enumerate(cases))}
            retrieve="select id, {names} from t" update="t") {button("update", 13, 0)}
            {"".join(f'column(band=detail id={index + 2} tabsequence={index + 1}0 editmask.mask="{case[1]}" editmask.ddcalendar={"yes" if case[0] == "date" else "no"} {at(100, 150, index * 24)})' for index, case in enumerate(cases))}""")
        for index, case in enumerate(cases):
            self.type(f"c{index}_0", case[2])
        self.assertEqual(self.press("update"), 1)
        self.assertEqual(list(zip(cases, self.select(f"select {names} from t")[0])), [(case, case[3]) for case in cases])
        for field in "c0_0", "c5_0":  # whose mask has no day
            self.field(field).click()
            chromium.switch_to.frame("htmlrf_calFrame")
            chromium.find_element(By.XPATH, "//td[text()='7']").click()
            chromium.switch_to.default_content()
        self.press("update")
        self.assertEqual(self.select("select c0, c5 from t"), [("2026-04-07", "2026-04-07")])

    def test_what_could_be_another_value_is_refused(self):
        cases = [("date", "yyyy-mm-dd", "31.12.26", "2026-12-31"), ("date", "dd.mm.yyyy", "31.13.2026", "31.12.2026"),
                 ("decimal(2)", "#,##0.00", "0,99", "1,234.50"), ("decimal(2)", "#,##0.00", "1.234,56", "1,234.50"), ("decimal(2)", "0.00", "1.239", "1234.50"),
                 ("long", "##0", "1.5", "12"), ("time", "hh:mm", "25:00", "13:45")]
        names = ", ".join(f"c{index}" for index in range(len(cases)))
        self.make_database(f"create table t(id, {names}); insert into t (id) values (1)")
        self.open(f"""release 25; rowframe(units=1 htmlrf=yes) detail(height=300) footer(height=26) table(column=(type=long key=yes update=yes name=id dbname="id")
            {"".join(f'column=(type={case[0]} update=yes name=c{index} dbname="c{index}")' for index, case in enumerate(cases))}
            retrieve="select id, {names} from t" update="t") {button("update", 13, 0)}
            {"".join(f'column(band=detail id={index + 2} tabsequence={index + 1}0 editmask.mask="{case[1]}" {at(100, 150, index * 24)})' for index, case in enumerate(cases))}""")
        for index, (kind, mask, typed, example) in enumerate(cases):
            self.type(f"c{index}_0", typed)
            refusal = self.refusal()
            self.assertIn(f"Item '{typed}' does not pass", refusal)
            self.assertIn(f"Write it like {example}.", refusal)
            self.field(f"c{index}_0").send_keys(Keys.ESCAPE)

    def test_a_date_is_read_in_the_order_in_which_it_is_shown(self):
        cases = [("dd.mm.yyyy", "05.04.2026", "2026-04-05"), ("mm/dd/yyyy", "04/05/2026", "2026-04-05"),
                 ("mm/dd/yyyy", "5.4.2026", "2026-04-05"), ("mm.dd.yyyy", "04.05.2026", "2026-04-05"), ("yy-dd-mm", "26-05-04", "2026-04-05"),
                 ("dd/mm/yyyy", "5.4.", f"{THIS_YEAR}-04-05"), ("dd/mm/yyyy", "05/04/2026 10:20", "2026-04-05 10:20:00"), ("dd/mm/yyyy", "April 5, 2026", "2026-04-05"),
                 ("hh:mm", "10:20", None), ("mmm yyyy", "May 2026", None)]
        for shown, typed, stored in cases:
            with self.subTest(shown, typed=typed):
                self.database.execute("update orders set due = '2024-01-31'")
                orders = ORDERS.replace("type=date", "type=datetime") if " " in (stored or " ") else ORDERS
                self.open(orders.replace('editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes', f'edit.format="{shown}"')
                          .replace('dbname="due"', 'dbname="due" validation="month(date(gettext())) = 4"'))
                self.type("due_1", typed)
                if stored:
                    self.press("update")
                    self.assertEqual(self.select("select due from orders where id = 2"), [(stored,)])
                else:
                    self.assertIn(typed, self.refusal())

    def test_a_date_may_be_typed_as_its_item_shows_it(self):
        for shown, edited, typed in (("dd.mm.yyyy", "31.01.2024", "5.4.2026"), ("dd/mm/yyyy", "31/01/2024", "05/04/2026"),
                                     ("d mmm yyyy", "31 Jan 2024", "5 Apr 2026"), ("dd.mm.", "01/31/2024", "4/5/2026")):
            with self.subTest(shown):
                self.database.execute("update orders set due = '2024-01-31'")
                self.open(ORDERS.replace('editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes', f'format="{shown}"'))
                self.field("due_1").click()
                self.assertEqual(self.js("return document.activeElement.value"), edited)
                self.type("due_1", typed)
                self.press("update")
                self.assertEqual(self.select("select due from orders where id = 2"), [("2026-04-05",)])

    def test_what_only_the_server_computes_says_that_it_is_of_before_a_change(self):
        def shown(name):
            return [(each.get_property("textContent"), each.value_of_css_property("opacity"))
                    for each in chromium.find_elements(By.CSS_SELECTOR, f"[gobname={name}]")]

        kind = "case(amount when 4 then 'four' else 'more')"
        self.open(ORDERS + f'''compute(band=footer name=pieces expression="sum(amount for all)" {at(1060, 40)})
            compute(band=detail name=kind expression="{kind}" {at(1110, 40)})''')
        before = [("28", "1")], [("four", "1")] * 3
        self.type("name_1", "Other")
        self.assertEqual((shown("pieces"), shown("kind")), before)
        for pieces in "5", "6":
            self.type("amount_1", pieces)
            self.assertEqual(shown("pieces"), [("28 before the change", "0.5")])
            self.assertEqual(shown("kind"), [("four", "1"), ("four before the change", "0.5"), ("four", "1")])
        self.press("next")
        self.press("prior")
        self.assertEqual((shown("pieces"), shown("kind")), ([("30", "1")], [("four", "1"), ("more", "1"), ("four", "1")]))

    def test_a_posted_order_stays(self):
        self.settings = "rowframe.htmlgen.clientscriptable='1'"
        for self.is_fresh in False, True:
            self.open(ORDERS)
            self.js("htmlrf.SetSort('amount A, id D')")
            self.posting(lambda: self.js("htmlrf.Sort()"))
            self.press("next")
            self.assertEqual(self.ids(), ["4", "3", "2"])
            self.press("append")
            self.press("first")
            self.assertEqual(self.ids(), ["7", "6", "5"])

    def test_names_of_the_page_make_no_client_object(self):
        for name in "class", "name", "location", "Map", "RF_Page", "my-report":
            self.settings = f"rowframe.htmlgen.objectname='{name}'"
            self.open(ORDERS)
            self.type("amount_0", "10")
            self.assertEqual((self.value("total_0"), self.js("return document.forms[0].name")),
                             ("$25.00", (name + "_" if "-" not in name else "my_report") + "_submitForm"))

    def test_the_host_hears_script_and_styles(self):
        heard = []
        listener = rf.callbacks["RFWebTextCallback"](lambda reserved, kind, text: heard.append((kind, rowframe.read_text(text))))
        self.browser, self.has_callback, self.settings = MSIE6, True, "rowframe.htmlgen.userjsfile='/own.js'"
        (FOLDER / "own.js").write_text("var own = 1;")
        self.open(ORDERS)
        self.report.SetReportHostValue(listener)
        page = self.page()
        self.assertEqual([kind for kind, _ in heard], [rf.RF_WEB_STYLES] + [rf.RF_WEB_SCRIPT_FILES, rf.RF_WEB_SCRIPT] * 2 + [rf.RF_WEB_SCRIPT])
        self.assertEqual((heard[1][1], heard[3][1]), ("/own.js\n", ""))
        for (_, text), part in zip((heard[0], heard[2], heard[4], heard[5]), ("{", "htmlrf.rows[2] = ", "htmlrf.complete(", "].frame = ")):
            self.assertIn(part, text)
            self.assertIn(text.strip().splitlines()[-1], page)

    def test_the_pages_own_script_has_its_say(self):
        self.settings = "rowframe.htmlgen.clientscriptable='1' rowframe.htmlgen.doubleclickedevent=yes"
        self.open(ORDERS)
        self.report.SetRowFocusIndicator(None, 1)
        self.show(self.page() + """<script>var heard = [];
            function htmlrf_ItemChanged(row, name, text) { heard.push([row, name, text]); return text == "no" ? 2 : 0; }
            function htmlrf_DoubleClicked(row, name) { heard.push(name); }</script>""")
        self.type("name_2", "no")
        webdriver.ActionChains(chromium).double_click(chromium.find_element(By.CSS_SELECTOR, "[gobname=title]")).perform()
        self.assertEqual((self.js("return heard"), self.value("name_2")), ([[3, "name", "no"], "title"], "Item 3"))
        top = lambda id: chromium.find_element(By.ID, id).rect["y"]
        self.assertEqual(top("htmlrf_rowfocusindicator_top"), top("htmlrf_detail_2"))
        self.js("htmlrf.SetItem(1, 'amount', 10); htmlrf.SelectRow(2, true); htmlrf.SetSort('amount A, id D')")
        self.assertEqual(self.value("total_0"), "$25.00")
        self.assertEqual(self.posting(lambda: self.js("htmlrf.Sort()")), 1)
        self.assertEqual((self.ids(), self.report.IsSelected(6), self.report.amount[7]), (["7", "6", "5"], 1, 10))

    def test_the_page_goes_on_when_its_own_script_fails(self):
        self.open(ORDERS)
        self.show(self.page() + "<script>function htmlrf_ItemChanged(row, name, text) { if (text == 'fail') throw text; }</script>")
        self.type("name_2", "fail", then="")
        self.assertEqual(self.js("try { htmlrf.AcceptText() } catch (failure) { return failure }"), "fail")
        self.type("name_2", "Fine")
        self.assertEqual((self.press("update"), self.select("select name from orders where id = 3")), (1, [("Fine",)]))

    def test_two_reports_of_a_page_share_their_rows(self):
        self.settings = "rowframe.htmlgen.sharedatarendering=yes"
        self.open(ORDERS)
        master = self.page()
        self.modify("rowframe.htmlgen.objectname='second-one' rowframe.htmlgen.sharedatarenderingasslave=yes "
                    "rowframe.htmlgen.masterobjectname='htmlrf'")
        self.show(master + self.page())
        chromium.find_element(By.ID, "second_one_0_4").send_keys(Keys.END, "0", Keys.TAB)
        self.assertEqual([each.get_property("value") for each in chromium.find_elements(By.NAME, "total_0")], ["$100.00"] * 2)
        self.type("phone_0", "7654321")
        self.assertIn("(10 0 '7654321')", self.js("return second_one.GetFullContext()"))
        self.assertEqual([each.get_property("value") for each in chromium.find_elements(By.NAME, "phone_0")], ["765-4321"] * 2)
        self.assertIn("(4 0 '40')", self.js("return htmlrf.GetFullContext()"))

    def test_what_is_typed_into_one_report_outlasts_the_save_of_another(self):
        notes = rf.open(f"""release 25; rowframe(units=1 htmlrf=yes) header(height=24) detail(height=24)
            table(column=(type=long key=yes name=id dbname="id") column=(type=char(99) update=yes name=remark dbname="remark")
                retrieve="select id, remark from notes order by id" update="notes" updatewhere=0)
            column(band=detail id=2 tabsequence=10 {at(0, 200)}) {button("keep", 13, 0).replace("footer", "header").replace('y="66"', 'y="2"')}""")
        self.addCleanup(rf.rfFree, notes)
        self.database.executescript("create table notes(id integer primary key, remark); insert into notes values (1, 'a'), (2, 'b')")
        notes.SetTransaction(self.transaction)
        self.assertEqual(notes.Retrieve(0, None), 2)
        notes.Modify("rowframe.htmlgen.selflink='/' rowframe.htmlgen.objectname='notes' rowframe.htmlgen.browser=" + quoted(self.browser))
        self.others, self.page = {"notes": notes}, lambda: BrowserTest.page(self) + notes.Describe("rowframe.data.html")
        self.open(ORDERS)
        self.type("remark_0", "first")
        self.type("remark_1", "second", then="")  # and goes straight to the other report's button
        self.type("amount_0", "9")
        self.assertEqual((self.press("update"), self.select("select amount from orders where id = 1")), (1, [(9,)]))
        self.assertEqual((self.value("remark_0"), self.value("remark_1")), ("first", "second"))
        self.type("amount_1", "8", then="")
        self.assertEqual((self.press("keep"), self.select("select remark from notes")), (1, [("first",), ("second",)]))
        self.assertEqual((self.value("amount_1"), self.value("total_1"), self.press("update")), ("8", "$20.00", 1))
        self.assertEqual(self.select("select amount from orders where id < 4"), [(9,), (8,), (4,)])

    def test_a_callback_brings_the_next_rows(self):
        self.open(ORDERS)
        self.js("htmlrf.callback = (...request) => window.request = request")
        self.type("amount_0", "9")
        self.field("next").click()
        self.assertEqual(self.report.SetHTMLAction(*self.js("return request")), 0)
        self.modify("rowframe.htmlgen.pagecallbackrendering=yes")
        self.js("htmlrf.replaceRows(arguments[0]); htmlrf.callback = null", self.page())
        self.modify("rowframe.htmlgen.pagecallbackrendering=no")
        self.assertTrue(self.js("return htmlrf.HasChanges()"))  # on the page before
        self.type("amount_3", "8")
        self.assertEqual(self.value("total_3"), "$20.00")
        self.press("update")
        self.assertEqual(self.select("select id, amount from orders where amount <> 4"), [(1, 9), (4, 8)])

    def test_rows_of_a_grid_are_edited_and_deleted(self):
        for self.browser, self.has_callback in (CHROMIUM, False), (CHROMIUM, True), ("Mozilla/4.7 [en] (Win98)", False):
            self.settings = "rowframe.htmlgen.netscapelayers='1'"
            self.open(ORDERS.replace("htmlrf=yes", "htmlrf=yes processing=%d" % (self.browser == CHROMIUM)))
            self.type("amount_0", "2", then="")
            self.assertEqual(self.press("delete"), 1)
            self.type("amount_0", "3")
            self.assertEqual((self.value("total_0"), self.press("update")), ("$7.50", 1))
        self.assertEqual(self.select("select id, amount from orders"), [(4, 3), (5, 4), (6, 4), (7, 4)])

    def test_a_failed_update_keeps_the_changes_and_saves_none(self):
        self.is_fresh = True
        self.open(ORDERS.replace('protect="0\tif(isrownew(),0,1)"', "").replace('action="13"', 'action="13" defaultpicture=yes'))
        self.type("amount_0", "9")
        self.type("id_1", "3")
        self.assertEqual((self.press("update"), self.select("select max(amount) from orders")), (-1, [(4,)]))
        self.assertEqual(self.js("return document.images[0].naturalWidth"), 16)
        self.type("id_1", "20")
        self.assertEqual(self.press("update"), 1)
        self.assertEqual(self.select("select id, amount from orders where id in (1, 2, 20)"), [(1, 9), (20, 4)])

    def test_a_drop_down_report_is_a_fragment(self):
        self.open(ORDERS)
        self.show(self.report.GenerateHTMLFragment(rowframe.text("town")))
        self.assertEqual(chromium.find_element(By.ID, "htmlrf_town_detail_2").text, "Rome")
        self.assertEqual([self.report.GenerateHTMLFragment(rowframe.text(name)) for name in ("state", "none")], [None, None])

    def test_hostile_texts_run_no_script(self):
        evil, codes = quoted(HOSTILE), quoted(HOSTILE.replace("/", "//") + "\t" + HOSTILE.replace("/", "//") + "/b\tb/")
        literal = "'" + HOSTILE.replace("~", "~~").replace("'", "~'") + " */'"
        for self.browser, self.has_callback in (CHROMIUM, False), (MSIE6, True), ("", False):
            self.transaction, self.settings = None, "rowframe.htmlgen.clientscriptable='1'"
            self.open(f"""release 25; rowframe(units=1 htmlrf=yes) detail(height=24)
                table(column=(type=char(99) key=yes name=a dbname="a" initial={evil} validation={quoted("gettext() <> " + literal)})
                  column=(type=char(99) name=b dbname="b" values={codes}) column=(type=char(99) name=c dbname="c" values={codes})
                  column=(type=char(99) name=d dbname="d") column=(type=char(99) name=link dbname="link") sort={quoted("b + " + literal)})
                column(band=detail id=1 tabsequence=10 format={evil} {at(0, 90)})
                column(band=detail id=2 tabsequence=20 ddlb.limit=0 {at(100, 90)})
                column(band=detail id=3 tabsequence=30 radiobuttons.columns=2 {at(200, 90)})
                column(band=detail id=4 tabsequence=40 checkbox.text={evil} checkbox.on={evil} checkbox.off="n" {at(300, 90)})
                compute(band=detail name=e expression={quoted("b + " + literal)} {at(400, 90)})
                text(band=detail name=f text={evil} html.link="\tb" html.linktarget={evil} {at(500, 90)} font.face="x\tb")
                text(band=detail name=g text="link" html.link="\tlink" {at(600, 90)})
                button(band=detail name=update text={evil} action="13" {at(700, 90)})
                data({evil}, {evil}, {evil}, "n", " Java~tScript:alert(1)")""")
            self.assertEqual(self.js("return [document.querySelectorAll('img[src=x]').length, document.links.length]"), [0, 1])
            self.assertEqual(self.js("return htmlrf.rows[0].slice(1, 4)"), [HOSTILE] * 3)
            self.js("document.querySelector('[type=checkbox]').click()")
            self.press("update_0")
            self.assertEqual(self.report.d[1], HOSTILE)


class Habits(WithOrders):
    """What people do with pages, besides filling them in."""

    def test_a_long_list_stands_on_the_page_once(self):
        self.choose_from_long_list("update")
        self.assertEqual(self.page().count("Place 89"), 1)

    def test_an_edit_is_still_there_for_who_comes_back(self):
        (FOLDER / "elsewhere.html").write_text("<p>Elsewhere")
        self.open(ORDERS.replace('pageSize="3"', 'pageSize="7"'))
        self.type("amount_1", "9")
        self.type("due_1", "2025-02-03")
        Select(self.field("state_1")).select_by_visible_text("R&D")
        self.type("name_2", "Half", then="")
        chromium.get(ADDRESS.replace("127.0.0.1", "localhost") + "elsewhere.html")  # another site
        chromium.back()
        self.assertEqual((self.value("amount_1"), offer()), ("4", "You typed this here before: Amount 9, Due 2025-02-03, State R&D, Name Half. "))
        offer("Put it back")
        self.assertEqual([self.value(name) for name in ("amount_1", "due_1", "state_1", "name_2")], ["9", "2025-02-03", "rd", "Half"])
        self.press("update")
        self.assertEqual(self.select("select name, amount, due, state from orders where amount = 9 or name = 'Half'"),
                         [("Item 2", 9, "2025-02-03", "rd"), ("Half", 4, "2024-01-31", "op")])

    def test_an_edit_is_still_there_when_its_post_reached_nobody(self):
        self.open(ORDERS)
        self.type("amount_1", "9")
        self.js("HTMLFormElement.prototype.submit = () => location = arguments[0]", ADDRESS + "gone.html")
        self.field("update").click()
        WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.current_url.endswith("gone.html"))
        self.assertIn("404", chromium.get_log("browser")[0]["message"])
        chromium.back()
        offer("Put it back")
        self.assertEqual(self.value("amount_1"), "9")
        self.press("update")
        self.assertEqual((self.select("select id from orders where amount = 9"), offer()), ([(2,)], None))

    def test_the_next_page_stands_where_this_one_did(self):
        chromium.set_window_size(900, 300)
        self.addCleanup(chromium.set_window_size, 1300, 900)
        self.open(ORDERS.replace('pageSize="3"', 'pageSize="7"'))
        self.type("amount_5", "9")
        self.js("addEventListener('pagehide', () => sessionStorage.setItem('before', scrollY))")
        self.press("update")
        self.assertEqual(self.js("return [scrollY > 0, scrollY - sessionStorage.getItem('before'), document.activeElement.name]"),
                         [True, 0, "due_5"])
        self.press("append")
        self.assertEqual(self.js("return document.activeElement.name"), "id_7")

    def test_nothing_is_sent_twice(self):
        self.open(ORDERS)
        self.js("htmlrf.callback = () => new Promise(answer => { window.sent = (window.sent || 0) + 1; window.answer = answer })")
        webdriver.ActionChains(chromium).double_click(self.field("append")).perform()
        self.assertEqual(self.js("return sent"), 1)
        self.js("answer(); htmlrf.callback = null; HTMLFormElement.prototype.submit = () => sent++")  # which the user stops
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js("return !htmlrf.bSubmitted"))
        webdriver.ActionChains(chromium).double_click(self.field("append")).perform()
        self.js("htmlrf.submittedAt -= 5000")
        self.field("append").click()
        self.assertIn("Send it again?", self.refusal())
        self.assertEqual(self.js("return sent"), 3)

    def test_what_was_saved_and_is_sent_again_is_saved_once(self):
        self.open(ORDERS.replace('pageSize="3"', 'pageSize="9"'))
        self.press("append")
        self.type("name_7", "Eighth")
        self.js("htmlrf.callback = (...request) => window.request = request")
        self.field("update").click()
        post = self.js("return request")
        self.assertEqual([self.report.SetHTMLAction(*post), self.page() and self.report.SetHTMLAction(*post)], [1, 1])
        self.assertEqual(self.report.SetHTMLAction("", post[1]), 1)  # by a page that saw no answer
        self.assertEqual(self.select("select count(*) from orders where name = 'Eighth'"), [(1,)])

    def test_who_is_second_in_a_row_is_told(self):
        self.open(ORDERS.replace("updatewhere=0", "updatewhere=1"))
        self.type("amount_1", "9")
        self.database.execute("update orders set amount = 77 where id = 2")
        self.assertEqual((self.press("update"), self.reason),
                         (-1, '"2 Item 2" has been changed by somebody else since the page was made. What you typed there is not saved: Amount 9.'))
        self.assertEqual((self.value("amount_1"), self.js("return htmlrf.HasChanges()")), ("77", False))
        self.type("amount_1", "9")
        self.field("paid_1").click()
        self.database.execute("update orders set amount = 78 where id = 2")
        self.is_fresh = True
        self.assertEqual((self.press("update"), self.reason),
                         (-1, '"2 Item 2" has been changed by somebody else since the page was made. What you typed there is not saved: Amount 9, Paid yes.'))

    def place(self):
        """The record and the column with the cursor."""
        return self.js("""const now = document.activeElement, row = now.getAttribute("rowno");
            const id = row && document.querySelector(`[gobname=id][rowno="${row}"]`);
            return id ? [id.value ?? id.textContent, now.getAttribute("gobname")] : null""")

    def notice(self):
        """What stands there for everybody to read."""
        status = WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.find_elements(By.CSS_SELECTOR, "[role=status]"))[0]
        WebDriverWait(chromium, 60, 0.02).until(lambda _: status.text)
        return status.text if status.value_of_css_property("position") == "fixed" else ""

    def test_who_saves_stays_with_his_record(self):
        by_name = ORDERS.replace("order by id", "order by name")
        for self.is_fresh in False, True:
            for definition in by_name, by_name.replace('pageSize="3"', 'pageSize="1"'), by_name.replace('pageSize="3"', ""):
                with self.subTest(is_fresh=self.is_fresh, page=definition[-14:]):
                    self.database.execute("delete from orders")
                    self.database.executemany("insert into orders(id, name, amount) values (?, ?, 4)", [(id, "Item %d" % id) for id in range(1, 8)])
                    self.open(definition)
                    if "pageSize" in definition:
                        self.press("next")
                    here = self.js("return htmlrf.firstRow") + (1 if "pageSize" not in definition else 0)
                    record = here + 1
                    self.type("amount_%d" % here, "9", then="")
                    self.database.execute("insert into orders(id, name) values (50, 'A'), (51, 'B')")  # before it
                    self.assertEqual((self.press("update"), self.place()), (1, [str(record), "amount"]))
                    self.database.execute("delete from orders where id in (50, 51)")
                    self.posting(lambda: (self.field("retrieve").click()))
                    self.assertEqual(self.place(), [str(record), "amount"])
                    name = chromium.switch_to.active_element.get_attribute("name").replace("amount", "name")
                    self.type(name, "Z", then="")  # now it is the last
                    self.assertEqual((self.press("update"), self.place()), (1, [str(record), "name"]))
                    self.press("append")
                    chromium.switch_to.active_element.send_keys("70", Keys.TAB, "C")  # the first
                    self.assertEqual((self.press("update"), self.place()), (1, ["70", "name"]))
                    self.database.execute("delete from orders where id = 70")
                    self.press("update")
                    self.assertEqual((self.place(), self.notice()), (None, "The row in which you were is not here any more."))

    def test_a_conflict_takes_nothing_along(self):
        self.open(ORDERS.replace("updatewhere=0", "updatewhere=1").replace('pageSize="3"', 'pageSize="9"'))
        for row, amount in (0, "10"), (2, "30"), (5, "60"), (6, "70"):
            self.type("amount_%d" % row, amount)
        self.type("note_2", "mine")
        self.type("secret_2", "hush")
        self.press("next")  # so that the page knows of them from the server
        self.type("amount_4", "50")
        self.database.execute("update orders set amount = 77 where id = 3")
        self.database.execute("delete from orders where id = 6")
        self.is_fresh = True
        self.assertEqual((self.press("update"), self.reason),
                         (-1, '"3 Item 3" has been changed by somebody else since the page was made. What you typed there is not saved: Amount 30, Note mine.\n'
                              '"6" has gone since the page was made. What you typed there is not saved: Amount 60.'))
        self.assertEqual([self.value("amount_%d" % row) for row in range(6)], ["10", "4", "77", "4", "50", "70"])
        self.assertEqual((self.press("update"), self.select("select id, amount from orders where amount > 4")),
                         (1, [(1, 10), (3, 77), (5, 50), (7, 70)]))

    def test_who_loads_anew_is_asked_first(self):
        self.open(ORDERS)
        self.type("amount_1", "9", then="")
        self.field("retrieve").click()
        box = chromium.switch_to.alert
        self.assertIn("What is not saved will be dropped.", box.text)
        box.dismiss()
        self.assertEqual(self.value("amount_1"), "9")
        self.posting(lambda: (self.field("retrieve").click(), chromium.switch_to.alert.accept()))
        self.assertEqual((self.value("amount_1"), self.place()), ("4", ["2", "amount"]))
        self.press("retrieve")

    def test_nobody_deletes_a_row_that_he_has_not_chosen(self):
        self.open(ORDERS)
        self.field("delete").click()
        self.assertIn("Click into the row", self.refusal())
        self.field("name_1").click()
        self.press("delete")
        self.assertEqual(self.ids(), ["1", "3", "4"])

    def test_a_new_row_needs_its_required_values(self):
        self.open(ORDERS.replace('pageSize="3"', 'pageSize="9"'))
        self.press("append")
        self.type("amount_7", "5")
        self.field("update").click()
        self.assertEqual(self.refusal(), "Value required for this item.")
        self.assertEqual(self.js("return document.activeElement.name"), "name_7")
        chromium.switch_to.active_element.send_keys("Eighth")
        self.assertEqual((self.press("update"), self.select("select name, amount from orders where id > 7")), (1, [("Eighth", 5)]))

    def test_what_an_old_row_has_always_lacked_keeps_nobody_from_correcting_it(self):
        self.database.execute("update orders set name = null where id < 3")
        self.open(ORDERS)
        self.field("name_0").click()
        self.type("amount_0", "5")
        self.assertEqual(self.press("update"), 1)
        self.assertEqual(self.select("select id, name from orders where amount = 5"), [(1, None)])

    def test_a_required_value_that_the_page_cannot_see_is_asked_for_by_the_server(self):
        self.open(ORDERS)
        self.press("append")
        self.type("amount_7", "5")
        self.press("first")
        self.type("amount_0", "6")
        self.assertEqual((self.press("update"), self.reason), (-1, "Value required for this item."))
        self.assertEqual(self.js("var now = document.activeElement; return [now.name, now.getAttribute('aria-invalid')]"), ["name_7", "true"])
        self.assertEqual((self.value("amount_7"), self.select("select amount from orders where id = 1")), ("5", [(4,)]))
        self.type("name_7", "Eighth")
        self.assertFalse(chromium.find_elements(By.CSS_SELECTOR, "[aria-invalid]"))
        self.assertEqual((self.press("update"), self.select("select id, amount from orders where amount > 4")), (1, [(1, 6), (8, 5)]))

    def test_a_refusal_says_what_would_do(self):
        self.open(ORDERS.replace("char(200)", "char(8)"))
        for name, text, hint in (("name_0", "Much too long", "It has 13 letters, and there is room for 8."),
                                 ("due_0", "31.12.26", "Write it like 2026-12-31.")):
            self.type(name, text)
            self.assertEqual(self.refusal(), f"Item '{text}' does not pass the validation test.\n{hint}")
            self.field(name).send_keys(Keys.ESCAPE, Keys.TAB)

    def test_an_emptied_item_is_null_or_required(self):
        self.open(ORDERS.replace("edit.required=yes edit.nilisnull=yes", "edit.required=yes").replace("ddrf.name=towns", "ddrf.name=towns ddrf.allowedit=yes")
                  .replace("name=amount", '''name=amount validation="isrownew() or gettext() <> ''"'''))
        self.type("name_0", "")
        self.assertEqual(self.refusal(), "Value required for this item.")
        self.field("name_0").send_keys(Keys.ESCAPE, Keys.TAB)
        Select(self.field("town_0")).select_by_visible_text("")
        self.type("amount_0", "")
        self.assertEqual(self.refusal(), "Value required for this item.")
        self.field("amount_0").send_keys(Keys.ESCAPE, Keys.TAB)
        self.press("update")
        self.assertEqual(self.select("select name, town from orders where id = 1"), [("Item 1", None)])

    def test_who_leaves_with_changes_is_asked(self):
        self.open(ORDERS)
        asks = lambda: not self.js("return dispatchEvent(new Event('beforeunload', {cancelable: true}))")
        self.assertEqual((asks(), self.js("return htmlrf.HasChanges()")), (False, False))
        self.type("amount_0", "9")
        self.assertEqual((asks(), self.js("return htmlrf.HasChanges()")), (True, True))
        self.press("next")
        self.assertTrue(asks())  # for the page before
        self.press("update")
        self.assertFalse(asks())
        self.press("delete")
        self.assertTrue(asks())

    def test_who_stops_a_post_and_leaves_is_asked_too(self):
        self.open(ORDERS)
        self.type("amount_0", "9")
        self.js("HTMLFormElement.prototype.submit = () => {}")
        self.field("update").click()
        self.assertEqual(self.js("""return [1, 2].map(() => dispatchEvent(new Event('beforeunload', {cancelable: true})))"""), [True, False])

    def test_what_is_typed_while_a_post_runs_is_kept(self):
        self.open(ORDERS)
        self.type("amount_0", "9")
        self.assertEqual(self.posting(lambda: self.type_after("update", amount_1="5", amount_2="6")), 1)
        self.assertEqual((self.select("select id, amount from orders where amount <> 4"), self.value("total_1")), ([(1, 9)], "$12.50"))
        self.assertEqual(self.js("return [document.activeElement.name, document.activeElement.value]"), ["amount_2", "6"])
        self.posting(lambda: self.type_after("delete", amount_1="7", amount_0="8"))  # the third row goes, and its text before
        self.assertEqual(self.press("update"), 1)
        self.assertEqual(self.select("select id, amount from orders where id < 4"), [(1, 8), (2, 7)])
        self.js("htmlrf.callback = (...request) => window.request = request")
        self.type_after("update", amount_2="10", amount_0="11")
        self.report.SetHTMLAction(*self.js("return request"))
        self.modify("rowframe.htmlgen.pagecallbackrendering=yes")
        self.js("htmlrf.replaceRows(arguments[0]); htmlrf.callback = null", self.page())
        self.modify("rowframe.htmlgen.pagecallbackrendering=no")
        self.press("update")
        self.assertEqual(self.select("select id, amount from orders where amount > 9"), [(1, 11), (4, 10)])

    def test_what_a_browser_fills_in_is_saved(self):
        self.open(ORDERS)
        self.field("name_0").click()
        self.js("""for (var [field, text] of arguments[0]) {
                field.value = text;
                for (var type of ["input", "change"])
                    field.dispatchEvent(new Event(type, {bubbles: true}));
            }""", [[self.field(name), text] for name, text in dict(name_0="Anna", phone_0="7654321", note_0="Bern").items()])
        self.press("update")
        self.assertEqual(self.select("select name, phone, note from orders where id = 1"), [("Anna", "7654321", "Bern")])

    def test_what_is_typed_into_a_row_that_goes_is_told(self):
        self.open(ORDERS)
        self.field("name_1").click()
        with self.assertRaisesRegex(UnexpectedAlertPresentException, "The row in which you typed this has changed or gone: 5"):
            self.posting(lambda: self.type_after("delete", amount_1="5"))

    def heard(self, *roles):
        """What a screen reader is told of the first such elements."""
        nodes = chromium.execute_cdp_cmd("Accessibility.getFullAXTree", {})["nodes"]
        all = [(each["role"]["value"], each["name"]["value"]) for each in nodes if not each["ignored"] and each.get("name")]
        return [name for role, name in all if role in roles]

    def test_boxes_are_called_by_their_words_and_take_clicks_on_them(self):
        for self.browser in CHROMIUM, "":
            self.open(ORDERS)
            self.assertEqual(sorted(self.heard("radio", "checkbox")), ["Large"] * 3 + ["Paid"] * 3 + ["Small"] * 3)
            for words in "Large", "Paid":
                chromium.find_elements(By.XPATH, f"//*[text()='{words}']")[1].click()
            self.assertEqual(self.press("update"), 1)
            self.assertEqual(self.select("select id from orders where size = 'L' and paid = 'Y'"), [(2,)])
            self.database.execute("update orders set size = 'S', paid = 'N'")

    def test_lists_far_down_a_page_are_told_to_a_reader_later(self):
        self.database.executemany("insert into orders(id, name, state, town) values (?, 'Late', 'rd', 2)", [(id,) for id in range(8, 11)])
        self.open(ORDERS.replace('pageSize="3"', ""))
        quiet = lambda row="": len(chromium.find_elements(By.CSS_SELECTOR, f"[rowno{row}] > option[aria-selected]"))
        self.assertEqual((quiet("='4'"), quiet("='9'"), Select(self.field("state_9")).first_selected_option.text), (0, 2, "R&D"))
        Select(self.field("state_9")).select_by_visible_text("Done")
        self.assertEqual(quiet("='9'"), 1)
        WebDriverWait(chromium, 60, 0.02).until(lambda _: quiet() == 0)
        self.press("update")
        self.assertEqual(self.select("select id from orders where state = 'do'"), [(10,)])

    def test_a_button_that_is_pressed_by_its_key_leaves_the_focus_where_it_was(self):
        self.open(ORDERS.replace('text="update"', 'text="&Save"'))
        save = lambda: ActionChains(chromium).key_down(Keys.ALT).send_keys("s").key_up(Keys.ALT).perform()
        self.type("price_1", "0", then="")
        save()
        self.assertEqual(self.refusal(), "No price: 0")
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js("return document.activeElement.name") == "price_1")  # told once
        self.type("price_1", "3", then="")
        self.posting(save)
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js("return document.activeElement.name") == "price_1")
        self.assertEqual(self.select("select price from orders where id = 2"), [(3,)])
        chromium.switch_to.active_element.send_keys(Keys.TAB)
        self.assertEqual(self.js("return document.activeElement.name"), "amount_1")

    def test_the_tab_key_goes_the_way_of_the_definition(self):
        for change, way in ("", "id_0 name_0 price_0"), (("tabsequence=20", "tabsequence=35"), "id_0 price_0 name_0"):
            self.open(ORDERS.replace(*change) if change else ORDERS)
            self.field("id_0").click()
            names = []
            for _ in range(3):
                names.append(self.js("return document.activeElement.name"))
                chromium.switch_to.active_element.send_keys(Keys.TAB)
            self.assertEqual(" ".join(names), way)

    def test_prices_and_answers_are_read_as_people_write_them(self):
        self.database.execute("update orders set grade = 1")
        self.open(ORDERS.replace('dbname="grade" values="Good\tg/Poor\tp/"', 'dbname="grade" values="Yes\t1/No\t0/"')
                  .replace('type=char(1) update=yes name=grade', 'type=long update=yes name=grade'))
        self.type("price_0", "19.-")
        self.type("grade_0", "no")
        self.assertEqual((self.value("price_0"), self.value("grade_0")), ("19.00", "No"))
        self.type("grade_1", "perhaps")
        self.assertIn("Write it like Yes or No.", self.refusal())
        self.field("grade_1").send_keys(Keys.ESCAPE)
        self.type("grade_2", "y")
        self.assertEqual(self.value("grade_2"), "Yes")
        self.press("update")
        self.assertEqual(self.select("select price, grade from orders where id = 1"), [(19, 0)])

    def test_buttons_with_pictures_have_names_and_fields_say_that_they_are_required(self):
        self.open(ORDERS.replace('button(band=footer name=update text="update"', 'button(band=footer name=update text="" accessiblename="Save all" defaultpicture=yes')
                  .replace('button(band=footer name=delete text="delete"', 'button(band=footer name=delete text="" defaultpicture=yes tooltip.tip="Takes a row away"'))
        self.assertEqual([name for name in self.heard("button") if name in ("Save all", "Delete", "insert")], ["Delete", "insert", "Save all"])
        self.assertEqual([self.field(name).get_attribute("title") for name in ("update", "delete")], ["Save all", "Takes a row away"])
        self.assertEqual([self.field(name).get_attribute("aria-required") for name in ("name_0", "note_0")], ["true", None])

    def test_fields_have_labels_and_buttons_have_keys(self):
        self.open(ORDERS.replace(f'text="Orders" {at(0, 100)}', f'text="R&D name" {at(36, 96)}')
                  .replace('text="update"', 'text="&Save"').replace("tabsequence=40", 'tabsequence=40 accessiblename="Pieces" tooltip.tip="Of one kind"'))
        words = "return [...arguments].map(each => ['aria-label', 'title', 'accesskey'].map(name => each.getAttribute(name)))"
        self.assertEqual(self.js(words, self.field("name_0"), self.field("amount_2"), self.field("update")),
                         [["R&D name", None, None], ["Pieces", "Of one kind", None], [None, None, "S"]])
        self.open(f"""release 25; rowframe(units=1 htmlrf=yes) header(height=24) detail(height=72)
table(column=(type=long name=a dbname="id") column=(type=char(200) name=b dbname="name") column=(type=char(99) name=c dbname="note")
  retrieve="select id, name, note from orders") text(band=header text="Orders" {at(0, 100)})
text(band=detail text="Number" {at(0, 60)}) text(band=detail text="Name:" {at(100, 60)})
column(band=detail id=1 tabsequence=1 {at(0, 90, 24)}) column(band=detail id=2 tabsequence=2 {at(100, 90, 24)})
text(band=detail text="Note" {at(0, 60, 48)}) column(band=detail id=3 tabsequence=3 {at(64, 126, 48)})""")
        self.assertEqual([self.field(name).get_attribute("aria-label") for name in ("a_0", "b_0", "c_0")], ["Number", "Name", "Note"])

    def test_a_report_from_the_right_says_its_language_and_stands_at_the_right(self):
        for self.browser in CHROMIUM, "":
            self.open(f"""release 25; rowframe(units=1 htmlrf=yes) header(height=24) detail(height=24)
table(column=(type=long name=id dbname="id") column=(type=char(200) name=name dbname="name") retrieve="select id, 'שרה' from orders")
text(band=header text="מספר" {at(120, 60)}) column(band=detail id=1 {at(120, 60)})
text(band=header text="שם" {at(0, 100)}) column(band=detail id=2 {at(0, 100)})""")
            headings = self.js("""const words = document.createRange(), end = document.body.getBoundingClientRect().right;
                return [...document.querySelectorAll("th")].map(each => (words.selectNodeContents(each),
                    [each.closest("[lang]").lang, each.textContent.trim(), end - words.getBoundingClientRect().right < 20]))""")
            self.assertEqual(headings, [["he", "מספר", True], ["he", "שם", False]])


class Application(unittest.TestCase):
    """The host among the examples, as it is started by whoever reads the manual."""

    def setUp(self):
        self.file = tempfile.mktemp(dir=FOLDER)
        subprocess.run([sys.executable, SOURCES / "examples/make_sales.py", self.file], check=True, stdout=subprocess.DEVNULL)
        self.start()
        self.database = sqlite3.connect(self.file, isolation_level=None)
        self.addCleanup(self.database.close)
        chromium.get(self.address)

    def start(self, *port, definition=SOURCES / "examples/orders.srf"):
        self.host, self.address = start_host(definition, self.file, *port)
        self.addCleanup(self.host.communicate)
        self.addCleanup(self.host.kill)

    def act(self, action):
        chromium.execute_script("window.isOld = true")
        action()
        WebDriverWait(chromium, 60, 0.02).until(
            lambda _: chromium.execute_script("return !window.isOld && document.readyState == 'complete'"))

    def press(self, name):
        self.act(chromium.find_element(By.NAME, name).click)

    def put_back(self):
        """What the page offers. It may ask the host for it."""
        WebDriverWait(chromium, 60, 0.02).until(lambda _: offer())
        offer("Put it back")
        WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.execute_script(
            "return !!window.RF_Page && !RF_Page.posting && document.readyState == 'complete' && !document.querySelector('.rfkept')"))

    def type(self, name, text):
        chromium.find_element(By.NAME, name).click()
        chromium.switch_to.active_element.send_keys(Keys.CONTROL, "a", Keys.NULL, text, Keys.TAB)

    def newest(self):
        return self.database.execute("select quantity, price from orders where id > 512").fetchall()

    def test_back_and_reload_make_no_second_order(self):
        self.press("add")
        self.type("price_12", "10")
        self.type("quantity_12", "5")
        self.press("save")
        self.assertEqual(self.newest(), [(5, 10)])
        for way in chromium.back, chromium.refresh:
            self.act(way)
            self.type("quantity_12", "6" if way == chromium.back else "7")
            self.press("save")
        self.assertEqual(self.newest(), [(7, 10)])

    def test_a_reload_shows_the_rows_as_they_are(self):
        self.type("quantity_0", "20")
        self.database.execute("update orders set quantity = 77 where id = 502")
        self.act(chromium.refresh)
        quantities = lambda: [chromium.find_element(By.NAME, name).get_property("value") for name in ("quantity_0", "quantity_1")]
        self.assertEqual((quantities()[1], offer()), ("77", "You typed this here before: Pieces 20. "))
        self.put_back()
        self.assertEqual(quantities(), ["20", "77"])
        self.press("save")
        self.assertEqual(self.database.execute("select quantity from orders where id < 503").fetchall(), [(20,), (77,)])

    def test_a_telephone_shows_all_of_a_page(self):
        """Nothing runs off the screen, and each value of a row stands beside its heading."""
        self.hold_telephone()
        self.act(chromium.refresh)
        outside, heading, beside = chromium.execute_script("""
            const boxes = Array.from(document.querySelectorAll("[gobname]"), each => each.getBoundingClientRect()).filter(box => box.width);
            const field = document.getElementsByName("quantity_0")[0], cell = field.parentElement;
            return [boxes.filter(box => box.left < 0 || box.right > 390).length + document.documentElement.scrollWidth - innerWidth,
                    getComputedStyle(cell, "::before").content, cell.getBoundingClientRect().height < 1.2 * field.getBoundingClientRect().height]""")
        self.assertEqual((outside, heading, beside), (0, '"Pieces"', True))
        self.type("quantity_0", "17")
        self.press("save")
        self.assertEqual(self.database.execute("select quantity from orders where id = 501").fetchone(), (17,))

    def hold_telephone(self):
        chromium.execute_cdp_cmd("Emulation.setDeviceMetricsOverride", {"width": 390, "height": 844, "deviceScaleFactor": 2, "mobile": True})
        self.addCleanup(chromium.execute_cdp_cmd, "Emulation.clearDeviceMetricsOverride", {})

    def test_a_telephone_has_wide_fields_and_a_search_of_one_line(self):
        self.hold_telephone()
        widths = "return [...document.querySelectorAll('[bandid=\"0\"]:is(input[type=text]:not([readonly]), select)')].map(each => each.getBoundingClientRect().width).filter(Boolean)"
        self.act(chromium.refresh)
        self.assertGreater(min(chromium.execute_script(widths)), 200)
        self.press("find")
        self.assertEqual(len(chromium.execute_script(widths)), 5)
        self.assertLessEqual(chromium.execute_script("return document.documentElement.scrollHeight"), 844)

    def test_locked_items_look_like_texts(self):
        """Nobody takes them for fields, and a locked box that nobody has answered is no No."""
        at = 'y="2" height="20" protect="0~tif(id = 501, 1, 0)"'
        (FOLDER / "bills.srf").write_text(f"""release 25; rowframe(units=1) header(height=24) detail(height=26)
            table(column=(type=long name=id dbname="id" key=yes) column=(type=decimal(2) name=price dbname="price" update=yes) column=(type=char(1) name=paid dbname="paid" update=yes)
              column=(type=char(1) name=shipping dbname="shipping" update=yes values="Post~tP/Express~tE/")
              retrieve="select id, price, paid, shipping from orders order by id" update="orders")
            button(band=header name=keep text="Keep" action="13" x="2" y="2" width="66" height="20")
            column(band=detail id=2 x="2" width="70" border="5" tabsequence=10 {at})
            column(band=detail id=3 x="99" width="40" tabsequence=20 checkbox.text="" checkbox.on="Y" checkbox.off="N" {at})
            column(band=detail id=4 x="150" width="90" tabsequence=30 ddlb.useasborder=yes {at})""")
        self.database.execute("update orders set paid = null where id < 503")
        self.database.execute("insert into orders(id, price) select id + 20, price from orders")
        self.start(definition=FOLDER / "bills.srf")
        for hold in lambda: None, self.hold_telephone:
            hold()
            chromium.get(self.address)
            frames, heights, boxes = chromium.execute_script("""
                const fields = ["price_0", "price_1"].map(name => document.getElementsByName(name)[0]);
                return [fields.map(field => getComputedStyle(field)).map(look => look.borderWidth == "0px" || look.borderColor == "rgba(0, 0, 0, 0)"),
                        fields.map(field => field.offsetHeight), ["paid_0", "paid_1"].map(name => document.getElementsByName(name)[0].indeterminate)]""")
            self.assertEqual((frames, boxes), ([True, False], [True, True]))
            middles = chromium.execute_script("""
                const word = document.createRange(), middle = each => (each.getBoundingClientRect().top + each.getBoundingClientRect().bottom) / 2;
                word.selectNodeContents(document.querySelector("[gobname=shipping][rowno='0']"));
                return [word, document.getElementsByName("price_0")[0]].map(middle)""")
            if hold != self.hold_telephone:  # there they stand below each other
                self.assertAlmostEqual(*middles, delta=2)
        self.assertGreaterEqual(heights[1], 34)  # for a finger, though the page is narrow
        chromium.execute_script("scrollTo(0, document.body.scrollHeight)")
        self.type("price_23", "7")
        save = WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.find_element(By.XPATH, "//button[.='Keep']"))
        WebDriverWait(chromium, 60, 0.02).until(lambda _: save.is_displayed())  # the report's own button is far away
        self.act(save.click)
        self.assertEqual(self.database.execute("select price from orders where id = 532").fetchone(), (7,))

    def test_an_invoice_keeps_its_lines_on_a_telephone(self):
        self.hold_telephone()
        invoice = SOURCES / "examples/invoice"
        subprocess.run([LIBRARY.parent / "rowframe", invoice / "invoice.srf", "--import", invoice / "invoices.csv", "-o", FOLDER / "invoice.html"], check=True)
        chromium.get(ADDRESS + "invoice.html")
        place = lambda text: chromium.find_element(By.XPATH, f"//span[text()='{text}']").rect
        town, number, item, amount, total = map(place, ("28195 Bremen", "Invoice 2026-101", "Desk lamp", "159.60", "£ 831.12"))
        self.assertLess(town["y"] + town["height"], number["y"])
        self.assertLess(abs(item["y"] - amount["y"]), 3)
        heading, price = place("Amount"), place("39.90")
        self.assertAlmostEqual(heading["x"] + heading["width"], amount["x"] + amount["width"], delta=5)
        self.assertLess(heading["y"] + heading["height"], amount["y"] + 1)
        self.assertGreater(amount["x"] - price["x"] - price["width"], 5)
        self.assertAlmostEqual(amount["x"] + amount["width"], total["x"] + total["width"], delta=5)
        self.assertEqual(chromium.execute_script("return document.documentElement.scrollWidth"), 390)

    def test_saved_is_not_said_of_what_is_typed_after_it(self):
        self.type("quantity_0", "20")
        self.press("save")
        said = lambda: (chromium.find_element(By.CSS_SELECTOR, "[role=alert]").text, chromium.title.startswith("Saved."))
        self.assertEqual(said(), ("Saved.", True))
        self.type("quantity_0", "21")
        WebDriverWait(chromium, 60, 0.02).until(lambda _: said() == ("", False))

    def test_all_that_was_typed_outlives_a_host_that_is_gone_for_a_while(self):
        """On the first page of the tab, and on one that knows of changes and a new row from those before it."""
        self.type("quantity_0", "20")
        self.save_in_vain()
        self.put_back()
        self.press("add")
        self.type("price_12", "10")
        self.save_in_vain()
        self.put_back()
        self.press("save")
        self.assertEqual(self.database.execute("select quantity from orders where id = 501 or price = 10").fetchall(), [(20,), (1,)])

    def test_what_was_typed_before_a_login_ended_is_there_behind_the_next_one(self):
        gate = start_gate(self.address)
        self.addCleanup(gate.server_close)
        self.addCleanup(gate.shutdown)

        def save_behind_a_login():
            gate.is_closed = True
            self.press("save")
            self.press("login")
            WebDriverWait(chromium, 60, 0.02).until(lambda _: offer())
            self.put_back()

        chromium.get("http://127.0.0.1:%d/" % gate.server_port)
        self.type("quantity_0", "20")
        save_behind_a_login()
        self.assertEqual(chromium.find_element(By.NAME, "quantity_0").get_property("value"), "20")
        self.press("add")  # now the host knows of the change
        self.type("price_12", "10")
        save_behind_a_login()
        self.restart()
        save_behind_a_login()
        self.assertEqual(self.database.execute("select count(*) from orders where quantity = 20 or price = 10").fetchone(), (0,))
        self.press("save")
        self.assertEqual(self.database.execute("select quantity from orders where id = 501 or price = 10").fetchall(), [(20,), (1,)])

    def test_what_was_typed_outlives_a_reload_also_of_a_host_that_was_started_anew(self):
        self.type("quantity_0", "20")
        self.act(chromium.refresh)
        self.put_back()
        self.press("add")
        self.type("price_12", "10")
        self.restart()
        self.act(chromium.refresh)
        self.put_back()
        self.press("save")
        self.assertEqual(self.database.execute("select quantity from orders where id = 501 or price = 10").fetchall(), [(20,), (1,)])

    def test_a_box_is_ticked_behind_a_reload_in_the_middle_of_a_word(self):
        def paid():
            return self.database.execute("select count(*) from orders where paid = 'Y'").fetchone()[0]

        before = paid()
        chromium.find_element(By.NAME, "quantity_0").click()
        chromium.switch_to.active_element.send_keys(Keys.CONTROL, "a", Keys.NULL, "20")
        self.act(chromium.refresh)
        self.put_back()
        box = chromium.find_element(By.NAME, "paid_1")
        box.click()
        change = 1 if box.is_selected() else -1
        self.press("save")
        self.assertEqual((paid() - before, self.database.execute("select quantity from orders where id = 501").fetchone()[0]), (change, 20))

    def restart(self):
        self.host.kill()
        self.host.wait()
        self.start(str(urllib.parse.urlsplit(self.address).port))

    def save_in_vain(self):
        self.host.kill()
        self.host.wait()
        chromium.execute_script("setTimeout(() => document.getElementsByName('save')[0].click())")
        WebDriverWait(chromium, 60, 0.02).until(lambda _: not chromium.find_elements(By.NAME, "save"))
        self.start(str(urllib.parse.urlsplit(self.address).port))
        self.act(chromium.back)
        WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.execute_script("return !!window.RF_Page && !RF_Page.posting"))

    def test_what_is_typed_while_a_post_runs_finds_its_row(self):
        """On whatever page that stands now, but not where somebody else has saved something meanwhile."""
        shutil.copy(SOURCES / "examples/customers.srf", FOLDER)
        (FOLDER / "queue.srf").write_text((SOURCES / "examples/orders.srf").read_text().replace("ORDER BY id", "ORDER BY quantity") + ' htmlgen(pageSize="5")')
        self.database.execute("update orders set quantity = id - 500")
        self.start(definition=FOLDER / "queue.srf")
        chromium.get(self.address)
        self.type("quantity_0", "50")  # it goes to the last page
        self.database.execute("update orders set price = 55 where id = 504")
        with self.assertRaisesRegex(UnexpectedAlertPresentException, "The row in which you typed this has changed or gone: 4\n"):
            save, *fields = (chromium.find_element(By.NAME, name) for name in ("save", "price_3", "price_1", "price_2"))
            self.act(lambda: type_after(save, list(map(list, zip(fields, "423")))))
        script = """return [document.activeElement.name, document.querySelector('[role=alert]').textContent,
            ...[0, 1, 2].map(row => parseFloat(document.getElementsByName('price_' + row)[0].value))]"""
        page = WebDriverWait(chromium, 60, 0.02, [UnexpectedAlertPresentException])  # the driver may tell of one box twice
        self.assertEqual(page.until(lambda _: chromium.execute_script(script)), ["price_1", "Saved.", 2, 3, 55])
        self.press("save")
        self.assertEqual(self.database.execute("select price from orders where id in (502, 503, 504)").fetchall(), [(2,), (3,), (55,)])

    def test_tabs_do_not_save_for_each_other(self):
        self.type("quantity_0", "11")
        first = chromium.current_window_handle
        chromium.switch_to.new_window("tab")
        chromium.get(self.address)
        self.type("quantity_1", "12")
        self.press("add")
        chromium.switch_to.window(first)
        self.press("save")
        self.assertEqual(self.database.execute("select id, quantity from orders where quantity in (11, 12)").fetchall(), [(501, 11)])
        chromium.switch_to.window(chromium.window_handles[1])
        address = chromium.current_url
        chromium.switch_to.new_window("tab")
        chromium.get(address)  # of another tab
        WebDriverWait(chromium, 60, 0.02).until(lambda _: chromium.current_url != address)
        for window in chromium.window_handles:
            if window != first:
                chromium.switch_to.window(window)
                chromium.close()
        chromium.switch_to.window(first)

    def test_another_site_may_lead_here_but_not_post(self):
        (FOLDER / "shop.html").write_text("""<a href="%s">Orders</a><form method=post action="%sABCDEFGHIJK">
            <input name=htmlrf_action value=Update><input name=htmlrf_context value="(htmlrf 0)(0 )((ModifyRow 0 () ((3 0 '99'))))">
            <button>Win</button></form>""" % (self.address, self.address))
        shop = ADDRESS.replace("127.0.0.1", "localhost") + "shop.html"
        chromium.get(shop)
        self.act(chromium.find_element(By.LINK_TEXT, "Orders").click)
        self.type("quantity_0", "11")
        self.press("save")
        self.assertEqual(chromium.find_element(By.CSS_SELECTOR, "[role=alert]").text, "Saved.")
        before = self.database.execute("select * from orders").fetchall()
        chromium.get(shop)
        self.act(chromium.find_element(By.TAG_NAME, "button").click)
        self.assertIn("403", chromium.find_element(By.TAG_NAME, "body").text)
        self.assertEqual(self.database.execute("select * from orders").fetchall(), before)

    def test_a_table_that_cannot_be_read_is_not_empty(self):
        self.type("quantity_0", "20")
        self.host.kill()
        self.host.wait()
        pathlib.Path(self.file).rename(self.file + "x")
        self.start(str(urllib.parse.urlsplit(self.address).port))
        chromium.execute_script("setTimeout(() => document.getElementsByName('save')[0].click())")
        WebDriverWait(chromium, 60, 0.02).until(lambda _: not chromium.find_elements(By.NAME, "save"))
        alert = lambda: chromium.find_element(By.CSS_SELECTOR, "[role=alert]").text
        self.assertIn("cannot be shown just now", alert())
        self.assertNotIn(self.file, chromium.page_source)
        pathlib.Path(self.file + "x").rename(self.file)
        self.act(chromium.back)
        self.put_back()
        self.press("save")
        self.assertEqual((alert(), self.database.execute("select quantity from orders where id = 501").fetchall()), ("Saved.", [(20,)]))

    def answer(self, path, method="GET", body=None, **headers):
        """With the page as its `text`."""
        connection = http.client.HTTPConnection(urllib.parse.urlsplit(self.address).netloc)
        connection.request(method, path, body, headers={name.replace("_", "-"): value for name, value in headers.items()})
        got = connection.getresponse()
        got.text = got.read().decode(errors="replace")
        return got

    def test_what_visitors_send_is_a_text(self):
        """Expressions would tell them the server's settings by the looks of the page."""
        answer = lambda browser: self.answer("/ABCDEFGHIJK", User_Agent=browser).text.count("absolute")
        plain = answer("x")
        self.assertNotEqual(answer(MSIE6), plain)
        secret = "if(1 = 1, 'Moz' + 'illa/4.0 (compatible; MS' + 'IE 6.0)', 'x')"
        for browser in "x~t" + secret, '"x~t%s"' % secret, "x\t" + secret:
            self.assertEqual(answer(browser), plain)

    def test_a_cookie_in_another_browser_shows_nothing_unsaved(self):
        """It comes there with a profile that was copied."""
        page = self.answer("/ABCDEFGHIJK", X_Forwarded_Proto="https", User_Agent=CHROMIUM)
        cookie, *rules = page.headers["Set-Cookie"].split("; ")
        self.assertIn("Secure", rules)
        self.answer("/ABCDEFGHIJK", "POST", "htmlrf_action=AppendRow&htmlrf_context=", Origin=self.address.strip("/"), Cookie=cookie, User_Agent=CHROMIUM)
        self.assertEqual(["price_12" in self.answer("/ABCDEFGHIJK", Cookie=cookie, User_Agent=browser).text for browser in (CHROMIUM, "another")], [True, False])

    def test_the_script_travels_once(self):
        page = self.answer("/ABCDEFGHIJK", User_Agent=CHROMIUM).text
        self.assertNotIn("RF_DateInput", page)
        script = self.answer("/" + re.search(r'SRC="([^"]+)"', page)[1])
        self.assertIn("immutable", script.headers["Cache-Control"])
        self.assertIn("HTRF_RowframeClass", script.text)

    def test_every_request_gets_an_answer(self):
        long = "1" * 5000
        origin = self.address.strip("/")
        self.assertEqual([self.answer(*line, **headers).status for *line, headers in (
            ("/", {"Host": "["}), ("/" + long, {}), ("/ABCDEFGHIJK", "POST", {"Origin": "http://["}),
            ("/ABCDEFGHIJK", "POST", {"Origin": origin, "Content_Length": long}))], [421, 404, 403, 413])

    def test_a_faulty_definition_is_told_to_who_starts_the_host(self):
        (FOLDER / "faulty.srf").write_text("release 25; nonsense")
        host = subprocess.run([sys.executable, "-B", SOURCES / "examples/web_host.py", LIBRARY, SOURCES / "include", FOLDER / "faulty.srf", self.file],
                              stderr=subprocess.PIPE, text=True)
        self.assertEqual(host.returncode, 1)
        self.assertIn("faulty.srf: Line 1", host.stderr)

    def test_it_works_beside_others(self):
        chromium.execute_script("document.cookie = 'prefs={\"lang\":\"de\"}'; document.cookie = 'broken'")
        self.press("add")
        self.assertEqual(len(chromium.find_elements(By.CSS_SELECTOR, "input[gobname=price]")), 13)
        self.assertNotIn("/", self.answer("/").headers["Location"])  # so any path of another server will do
        self.assertEqual([self.answer(path, Host=name).status for path, name in (("/", "evil.example"), ("/../out/sales.db", "localhost"), ("/orders.srf", "localhost"))],
                         [421, 404, 404])

    def test_only_pictures_of_the_page_are_given_out(self):
        folder = pathlib.Path(tempfile.mkdtemp(dir=FOLDER))
        for name in "my hills.png", "salaries.png":
            shutil.copy(SOURCES / "examples/hills.png", folder / name)
        (folder / "view.srf").write_text('release 25; rowframe(units=1) detail(height=60) table(column=(type=char(90) name=a dbname="a") '
                                         'retrieve="select product as a from orders where id = 501")'
                                         'bitmap(band=detail filename="my hills.png" x="0" y="0" width="90" height="50")'
                                         'column(band=detail id=1 x="100" y="0" width="90" height="50")')
        self.database.execute("update orders set product = '<IMG SRC=\"salaries.png\">' where id = 501")
        self.start(definition=folder / "view.srf")
        chromium.get(self.address)
        self.assertGreater(chromium.execute_script("return document.images[0].naturalWidth"), 0)
        cookie = "visitor=" + chromium.get_cookie("visitor")["value"]
        self.assertEqual([self.answer(path, Cookie=who).status for path, who in (("/my%20hills.png", cookie), ("/salaries.png", cookie), ("/my%20hills.png", "visitor=x"))],
                         [200, 404, 404])

    def test_what_two_people_change_alike_is_saved_and_what_others_changed_is_told(self):
        for mine, price, quantity, said in (("55", "55", "20", "Saved."), ("65", "66", "21", 'Nothing is saved yet. "501 ')):
            self.type("price_0", mine)
            self.type("quantity_1", quantity)
            self.database.execute("update orders set price = ? where id = 501", [price])
            self.press("save")
            self.assertIn(said, chromium.find_element(By.CSS_SELECTOR, "[role=alert]").text)
            self.press("save")
            self.assertEqual(self.database.execute("select price, quantity from orders where id < 503").fetchall(), [(float(price), mock.ANY), (mock.ANY, int(quantity))])

    def test_a_search_shows_what_it_finds(self):
        for way in "find", "reload":
            self.press("find")
            self.type("price_0", "> 500")
            self.act(chromium.refresh)  # also in the middle of it
            if way == "reload":
                self.restart()
                self.act(chromium.refresh)
                self.press("find")
            self.put_back()
            self.assertEqual(chromium.find_element(By.NAME, "price_0").get_property("value"), "> 500")
            self.press(way)
            prices = [float(each.get_property("value").replace(",", "")) for each in chromium.find_elements(By.CSS_SELECTOR, "input[gobname=price]")]
            self.assertEqual(len(prices), self.database.execute("select count(*) from orders where price > 500").fetchone()[0])

    def test_what_was_typed_outlives_a_tab_that_a_telephone_ends(self):
        self.type("quantity_0", "20")
        chromium.execute_script("""Object.defineProperty(document, "hidden", {value: true});
            document.dispatchEvent(new Event("visibilitychange"));
            for (const type of ["pagehide", "beforeunload"]) // which nobody hears of then
                addEventListener(type, event => event.stopImmediatePropagation(), true);""")
        self.act(chromium.refresh)
        self.put_back()
        self.assertEqual(chromium.find_element(By.NAME, "quantity_0").get_property("value"), "20")

    def test_what_failed_stays_in_sight(self):
        chromium.set_window_size(900, 300)
        self.addCleanup(chromium.set_window_size, 1300, 900)
        self.type("quantity_10", "20")
        self.type("quantity_11", "21")
        self.database.execute("update orders set quantity = 5 where id = 511")
        self.press("save")
        alert = chromium.find_element(By.CSS_SELECTOR, "[role=alert]")
        self.assertEqual(alert.text, "Nothing is saved yet. \"511 Olive Grove\" has been changed by somebody else since the page was made. "
                                     "What you typed there is not saved: Pieces 20.")
        self.assertEqual(chromium.execute_script("var box = arguments[0].getBoundingClientRect(); return [document.querySelector('.page').scrollTop > 50, box.top > 0, box.bottom < innerHeight]", alert),
                         [True] * 3)
        self.press("save")  # which it leaves free
        self.assertEqual(self.database.execute("select quantity from orders where id > 510").fetchall(), [(5,), (21,)])

    def test_a_hundred_people_are_served_beside_one_who_says_nothing(self):
        parts = urllib.parse.urlsplit(self.address)
        silent = socket.create_connection((parts.hostname, parts.port))
        self.addCleanup(silent.close)

        def page(_):
            with urllib.request.urlopen(self.address, timeout=60) as answer:
                return b"Save" in answer.read()

        with concurrent.futures.ThreadPoolExecutor(100) as people:
            self.assertEqual(list(people.map(page, range(100))), [True] * 100)

    def test_fields_of_a_kept_select_look_like_fields_and_no_message_covers_a_button(self):
        kept = FOLDER / "kept.srf"
        subprocess.run([LIBRARY.parent / "rowframe", "--select", "select id, product, quantity from orders", "--db", self.file, "-o", kept], check=True)
        buttons = " ".join(f'button(band=footer name={name} text="{name}" action="{action}" x="{place}" y="0" width="2000" height="600")'
                           for name, action, place in (("prior", 5, 0), ("next", 4, 2500), ("save", 13, 5000)))
        kept.write_text(kept.read_text() + buttons)
        self.start(definition=kept)
        chromium.get(self.address)
        tint = lambda: chromium.find_element(By.NAME, "product_3").value_of_css_property("background-color")
        plain = tint()
        self.assertNotEqual(plain, "rgba(0, 0, 0, 0)")
        ActionChains(chromium).move_to_element(chromium.find_element(By.NAME, "product_3")).perform()
        self.assertNotEqual(tint(), plain)
        self.addCleanup(chromium.set_window_size, 1300, 900)
        for height in range(420, 600, 30):
            chromium.set_window_size(500, height)
            self.type("quantity_0", str(height))
            self.press("save")
            self.assertEqual(chromium.execute_script("""const [report, said] = [".page", "[role=alert]"].map(each => document.querySelector(each).getBoundingClientRect());
                return said.height > 0 && said.bottom <= innerHeight && report.bottom <= said.top"""), True, height)

    def test_a_visitor_chooses_what_the_select_asks_for_and_saves(self):
        kept = FOLDER / "asked.srf"
        subprocess.run([LIBRARY.parent / "rowframe", "--db", self.file, "-o", kept, "--arg", "2026-01-01", "--arg", "x", "--select",
                        "select id, product, quantity from orders where ordered >= :since and product <> :not_this"], check=True)
        self.start(definition=kept)
        chromium.get(self.address + "?not_this=R%26D")
        day = chromium.find_element(By.NAME, "since")
        self.assertEqual(day.get_property("type"), "date")
        chromium.execute_script("arguments[0].value = '2026-01-01'", day)
        self.act(chromium.find_element(By.CSS_SELECTOR, ".asked button").click)
        self.type("quantity_0", "77")
        self.act(chromium.find_element(By.CSS_SELECTOR, ".save").click)
        self.assertEqual(self.database.execute("select count(*) from orders where quantity = 77").fetchone(), (1,))
        self.assertTrue(chromium.current_url.endswith("?since=2026-01-01&not_this=R%26D"), chromium.current_url)
        self.assertEqual(chromium.find_element(By.NAME, "quantity_0").get_property("value"), "77")
        self.type("quantity_0", "78")
        chromium.find_element(By.CSS_SELECTOR, ".asked button").click()
        chromium.switch_to.alert.dismiss()
        self.assertEqual(chromium.find_element(By.NAME, "quantity_0").get_property("value"), "78")

    def test_a_heading_sorts(self):
        for order in "asc", "desc":
            self.act(chromium.find_element(By.CSS_SELECTOR, "[gobname=price_t]").click)
            prices = [float(each.get_property("value").replace(",", "")) for each in chromium.find_elements(By.CSS_SELECTOR, "input[gobname=price]")]
            self.assertEqual(prices, sorted(prices, reverse=order == "desc"))

    def test_who_hears_the_page_knows_where_he_is_and_what_was_done(self):
        def keys(*pressed):
            ActionChains(chromium).send_keys(*pressed).perform()

        def hold_alt(key):
            self.act(ActionChains(chromium).key_down(Keys.ALT).send_keys(key).key_up(Keys.ALT).perform)

        def assert_heard(text, field):
            WebDriverWait(chromium, 10, 0.02).until(lambda _: text == chromium.execute_script(
                "return (document.querySelector('[role=status]') || {}).textContent"), text)
            self.assertEqual(chromium.execute_script("var now = document.activeElement; return now.name || now.textContent.trim()"), field)

        for _ in range(7):  # behind the buttons, the first heading
            keys(Keys.TAB)
        self.act(lambda: keys(Keys.ENTER))
        assert_heard("Sorted. ", "No.")
        nodes = chromium.execute_cdp_cmd("Accessibility.getFullAXTree", {})["nodes"]
        self.assertEqual([node["name"]["value"] for node in nodes if node["role"]["value"] == "columnheader"],
                         ["No.", "Customer", "Product", "Ordered", "Pieces", "Price", "Total", "Shipping", "Paid"])
        self.assertEqual(chromium.find_element(By.CSS_SELECTOR, "[aria-sort=ascending]").text, "No.")
        chromium.find_element(By.NAME, "price_10").click()
        assert_heard("Row 11 of 12", "price_10")
        hold_alt("n")
        assert_heard("New row. Row 13 of 13", "customer_12")
        hold_alt("s")
        assert_heard("Row 13 of 13", "customer_12")  # it waits to be filled in
        self.assertEqual(chromium.find_element(By.CSS_SELECTOR, "[role=alert]").text, "There was nothing to save.")
        hold_alt("d")
        assert_heard("Row deleted, not saved yet. Row 12 of 12", "customer_11")
        hold_alt("d")
        assert_heard("Row deleted, not saved yet. Row 11 of 11", "customer_10")
        self.act(lambda: (ActionChains(chromium).key_down(Keys.ALT).send_keys("r").key_up(Keys.ALT).perform(), chromium.switch_to.alert.accept()))
        assert_heard("Loaded anew. Row 11 of 12", "customer_10")


if __name__ == "__main__":
    unittest.main()
