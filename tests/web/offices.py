"""What people write into pages means the same as in windows and files: tests/rf/editing/offices_test.cpp reads the same texts."""
import datetime

from selenium.common.exceptions import NoAlertPresentException

from browser import *

KINDS = {"share": ("decimal(4)", "7"), "pieces": ("long", "7"), "price": ("decimal(2)", "7"), "weight": ("number", "7"), "day": ("date", "1999-01-02"),
         "clock": ("time", "01:02:03"), "moment": ("datetime", "1999-01-02 03:04:05")}
SHARE = 'format="0.##%"'
FORM = "release 25; rowframe(units=1 htmlrf=yes) detail(height=30) table(%s) %s data(%s)" % (
    " ".join(f'column=(type={type} update=yes name={name} dbname="{name}")' for name, (type, _) in KINDS.items()),
    " ".join(f'column(band=detail id={id} tabsequence={id} x="{200 * id - 200}" y="0" width="190" height="24" {SHARE * (id == 1)})' for id in range(1, 8)),
    ", ".join(value for _, value in KINDS.values()))
PLAIN = "var value = RF_PlainText(htmlrf.GetItem(1, arguments[0])); return value.replace(/:(\\d{6})$/, (all, part) => +part ? '.' + part : '')"


def regions():
    texts = {}
    for line in (SOURCES / "tests/offices/typed_texts.txt").read_text().splitlines():
        kind, _, rest = line.partition(" ")
        if " = " in rest and not line.startswith("#"):
            text, _, value = rest.rpartition(" = ")
            texts[region].append((kind, text, value.split(", ")[0].replace("@", str(datetime.date.today().year))))
        elif line and not line.startswith("#"):
            region = line
            texts[region] = []
    return texts


class Offices(BrowserTest):
    def test_what_people_write_means_the_same_on_pages(self):
        for region, texts in regions().items():
            self.definition = FORM
            self.load()
            self.report.SetOutputLocale(region)
            self.show(self.page())
            for kind, text, value in texts:
                with self.subTest(region=region, kind=kind, text=text):
                    before = self.js(PLAIN, kind)
                    self.type(kind + "_0", text)
                    try:
                        chromium.switch_to.alert.accept()
                        found = "-"
                        self.field(kind + "_0").send_keys(Keys.ESCAPE, Keys.TAB)
                    except NoAlertPresentException:
                        found = self.js(PLAIN, kind)
                    self.assertEqual(found, value)
                    self.assertTrue(value != "-" or self.js(PLAIN, kind) == before)

    def test_a_calendar_begins_with_the_first_day_of_the_region(self):
        for region, first in ("de_DE", "Mo"), ("en_US", "Su"), ("ar_SA", "ال"):
            self.definition = FORM
            self.load()
            self.report.SetOutputLocale(region)
            self.show(self.page())
            days = self.js("RF_Calendar.draw(document, RF_Today(), null, () => 0); return [...document.querySelectorAll('table')].pop().rows[1].cells[0].textContent")
            self.assertEqual(days, first)

    def test_long_numbers_keep_their_digits(self):
        self.open(FORM.replace("decimal(2)", "decimal(0)").replace("data(7, 7, 7,", "data(7, 7, 9007199254740993,"))
        self.field("price_0").click()
        self.assertEqual(self.value("price_0"), "9007199254740993")
        self.field("price_0").send_keys(Keys.END, Keys.BACKSPACE, "5", Keys.TAB)
        self.assertEqual((self.js(PLAIN, "price"), self.value("price_0").replace(",", "")), ("9007199254740995",) * 2)


if __name__ == "__main__":
    unittest.main()
