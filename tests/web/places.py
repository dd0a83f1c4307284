"""Objects stand where the report puts them, as the browser measures it."""
import base64
import os
import random
import re
import subprocess
import unittest

os.environ["ENHANCED_GRID"] = "yes"
from browser import *

TABLE = """table(column=(type=char(9) name=land dbname="land") column=(type=char(999) name=word dbname="word")
    column=(type=long name=n dbname="n"))"""

PUBLISHING = "".join(f"rowframe.{kind}gen.publishpath='{FOLDER}' rowframe.{kind}gen.resourcebase='/' " for kind in ("css", "js"))


def at(x, y, width, height):
    return f'x="{x}" y="{y}" width="{width}" height="{height}" font.face="DejaVu Sans" font.height="-9" background.mode="1"'


class Places(BrowserTest):
    def boxes(self, text=None, selector="span, td, th"):
        """Of the innermost elements with a text, from the corner of the report: left, top, width and height."""
        return self.js("""var origin = document.querySelector('body > div, body > table').getBoundingClientRect();
            return [...document.querySelectorAll(arguments[1])]
                .filter(each => arguments[0] == null || (each.textContent.replace(/\\s/g, ' ').trim() == arguments[0] && !each.querySelector(arguments[1])))
                .map(each => each.getBoundingClientRect())
                .map(box => [box.left - origin.left, box.top - origin.top, box.width, box.height].map(Math.round))""", text, selector)

    def test_bands_and_groups_in_every_unit(self):
        for units, size in (1, lambda pixels: pixels), (2, lambda pixels: round(pixels * 1000 / 96)), (3, lambda pixels: round(pixels * 2540 / 96)):
            box = lambda *pixels: at(*map(size, pixels))
            for self.browser, self.settings in (CHROMIUM, ""), (MSIE6, ""), ("", "rowframe.htmlgen.htmlversion='4.0'"):
                self.open(f"""release 25; rowframe(units={units}) header(height={size(48)}) detail(height={size(24)})
                    summary(height={size(24)}) {TABLE}
                    group(level=1 header.height={size(24)} trailer.height={size(36)} by=("land"))
                    text(band=header text="Title && more" {box(96, 12, 192, 24)})
                    line(band=header x1="0" y1="{size(42)}" x2="{size(288)}" y2="{size(42)}" pen.style="0" pen.width="{size(2)}")
                    column(band=header.1 id=1 {box(0, 0, 96, 18)}) column(band=detail id=2 {box(24, 6, 96, 18)})
                    compute(band=trailer.1 expression="sum(n for group 1)" {box(192, 12, 48, 18)})
                    compute(band=summary expression="sum(n for all)" {box(192, 0, 48, 18)})
                    data("A", "one", 1, "A", "two", 2, "B", "three", 40)""")
                self.assertEqual([self.boxes(text) for text in ("Title & more", "A", "two", "3", "B", "three", "43")],
                                 [[[96, 12, 192, 24]], [[0, 48, 96, 18]], [[24, 102, 96, 18]], [[192, 132, 48, 18]],
                                  [[0, 156, 96, 18]], [[24, 186, 96, 18]], [[192, 240, 48, 18]]])
                self.assertEqual(self.boxes(selector="hr"), [[0, 42, 288, 2]])

    def test_bands_grow_with_their_texts(self):
        long = " ".join(["several words"] * 12 + ["endless" * 9])
        self.open(f"""release 25; rowframe(units=1) detail(height=20 height.autosize=yes) {TABLE}
            compute(band=detail expression="word" height.autosize=yes {at(0, 0, 150, 18)})
            line(band=detail x1="0" y1="19" x2="150" y2="19" slideup=directlyabove) data("A", "{long}", 1, "A", "below", 2)""")
        self.assertGreater(self.boxes(long)[0][3], 90)
        self.assertAlmostEqual(self.boxes(selector="hr")[0][1], self.boxes(long)[0][3], delta=2)
        self.assertGreaterEqual(self.boxes("below")[0][1], self.boxes(long)[0][3])
        self.assertTrue(self.js("return [...document.querySelectorAll('span')].every(each => each.scrollHeight <= each.clientHeight + 8 && each.scrollWidth <= each.clientWidth)"))

    def test_long_texts_keep_their_last_line(self):
        pick = random.Random(7)
        texts = [" ".join("".join(pick.choices("abcdefghilmnoprstuvwy", k=pick.randint(3, 12))) for _ in range(pick.randint(1, 15))) for _ in range(300)]
        rows = ", ".join(f'"A", "{text}", 1' for text in texts)
        self.settings = PUBLISHING
        for page in "data.html", "data.xhtml":
            for points in 7, 10:
                self.definition = f"""release 25; rowframe(units=1) detail(height=20 height.autosize=yes) {TABLE}
                    compute(band=detail expression="word" height.autosize=yes x="0" y="0" width="95" height="18"
                        font.face="Liberation Sans" font.height="-{points}") data({rows})"""
                self.load()
                self.show(self.report.Describe("rowframe." + page))
                cut = self.js("""return [...document.querySelectorAll('span > span, div > div')].filter(each => !each.firstElementChild)
                    .filter(each => each.scrollHeight > each.clientHeight + 3).map(each => each.textContent)""")
                self.assertEqual(cut, [], (page, points))

    def test_texts_are_as_they_are_painted(self):
        shutil.copy(SOURCES / "examples/hills.png", FOLDER)
        look = 'font.face="Liberation Sans" font.height="-10" format="#,##0.00"'
        self.settings = PUBLISHING
        fits = " ".join(f'bitmap(band=detail filename="hills.png" stretch="{mode}" x="{100 * mode}" y="60" width="30" height="50")' for mode in range(4))
        for page in "data.html", "data.xhtml":
            self.definition = f"""release 25; rowframe(units=1) detail(height=120) {TABLE}
                compute(band=detail expression="1234567.89" x="0" y="0" width="60" height="20" {look})
                compute(band=detail expression="1234567.89" x="100" y="0" width="20" height="20" {look})
                compute(band=detail expression="'secret'" transparency="100" x="200" y="0" width="90" height="20" {look})
                column(band=detail id=2 righttoleft=1 x="300" y="0" width="190" height="20" {look})
                column(band=detail id=1 righttoleft=1 x="100" y="30" width="90" height="20" {look})
                {fits} data("Lis S.A.", "0100 234 5678", 1)"""
            self.load()
            self.show(self.report.Describe("rowframe." + page))
            body = self.js("return document.body.innerText")
            self.assertIn("1,234,567.89", body)
            self.assertIn("##", body)
            self.assertNotIn("secret", body)
            self.assertTrue(self.js("return [...document.querySelectorAll('*')].filter(each => each.textContent.trim() == '1,234,567.89').every(each => each.scrollWidth <= each.clientWidth)"))
            for words in "0100 234 5678", "Lis S.A.":
                self.assertLess(*self.js("""var text = [...document.querySelectorAll('*')].findLast(each => each.textContent.trim() == arguments[0]).firstChild;
                    return [0, text.length - 1].map(at => { var range = document.createRange(); range.setStart(text, at); range.setEnd(text, at + 1); return range.getBoundingClientRect().left; })""", words))
            self.assertEqual(self.js("return [...document.images].map(each => getComputedStyle(each).objectFit)"), ["fill"] + ["contain"] * 3, page)
            self.assertEqual([size[2:] for size in self.boxes(selector="img")], [[30, 50], [30, 50], [66, 50], [30, 50]], page)

    def test_a_page_has_the_zoom_of_the_preview(self):
        long = " ".join(["several words"] * 6)
        for self.browser, name, zoom in (CHROMIUM, "html", 1), (CHROMIUM, "html", 2), ("", "html", 2), (CHROMIUM, "xhtml", 2):
            self.settings = PUBLISHING + f"rowframe.print.preview=yes rowframe.print.preview.zoom={zoom * 100}"
            self.definition = f"""release 25; rowframe(units=1) detail(height=24 height.autosize=yes) {TABLE}
                column(band=detail id=2 height.autosize=yes {at(24, 0, 192, 18)}) data("A", "{long}", 1, "A", "next", 1)"""
            self.load()
            self.show(self.report.Describe("rowframe.data." + name))
            tall, below = (chromium.find_element(By.XPATH, f"//*[text()='{text}']") for text in (long, "next"))
            self.assertAlmostEqual(tall.size["width"], 192 * zoom, delta=20 * zoom)
            if self.browser: # a plain table leaves the letters to the browser
                self.assertEqual(tall.value_of_css_property("font-size"), f"{12 * zoom}px")
                self.assertGreater(tall.size["height"], 30 * zoom)
            self.assertGreaterEqual(below.location["y"], tall.location["y"] + tall.size["height"])

    def test_a_picture_that_is_higher_than_its_band_is_whole(self):
        shutil.copy(SOURCES / "examples/hills.png", FOLDER)
        self.settings = PUBLISHING
        self.definition = f"""release 25; rowframe(units=1) header(height=30) detail(height=20) {TABLE}
            bitmap(band=header filename="hills.png" stretch="1" x="20" y="2" width="300" height="20") data("A", "a", 1)"""
        for page in "data.html", "data.xhtml":
            self.load()
            self.show("<!doctype html>" + self.report.Describe("rowframe." + page))
            left, top, width, height = self.boxes(selector="img")[0]
            self.assertGreater(height, 60)
            self.assertEqual(self.js(f"return document.elementFromPoint({left + width / 2}, {top + height - 3}).tagName"), "IMG", page)

    def test_a_small_picture_stands_at_its_place(self):
        shutil.copy(SOURCES / "examples/hills.png", FOLDER)
        self.definition = f"""release 25; rowframe(units=1) detail(height=60) {TABLE}
            bitmap(band=detail filename="hills.png" x="20" y="30" width="12" height="9") data("A", "a", 1)"""
        self.load()
        self.show("<!doctype html>" + self.page())
        self.assertEqual(self.boxes(selector="img"), [[20, 30, 12, 9]])

    def test_letters_of_another_font_take_no_more_room(self):
        self.open(f"""release 25; rowframe(units=1) detail(height=20 height.autosize=yes) {TABLE}
            column(band=detail id=2 height.autosize=yes x="0" y="0" width="150" height="20" font.face="Liberation Sans" font.height="-12")
            data("A", "{'سلام عليكم ' * 30}", 1)""")
        self.assertLess(self.js("var text = document.querySelector('span > span'); return text.scrollHeight - text.clientHeight"), 5)

    def test_turned_words_stand_as_on_paper(self):
        self.settings = PUBLISHING
        for page in "data.html", "data.xhtml":
            objects = " ".join(f'text(band=header text="Turned{turn}" font.escapement="{turn}" {at(150 * n, 100, 120, 110)})'
                               for n, turn in enumerate((450, 3300, 900, 2700)))
            self.definition = f'release 25; rowframe(units=1) header(height=400) {TABLE} {objects} data("A", "word", 1)'
            self.load()
            self.show(self.report.Describe("rowframe." + page))
            places = self.js("""const origin = document.querySelector('body > div').getBoundingClientRect(), range = document.createRange();
                const words = [], walk = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
                for (let node; node = walk.nextNode();) if (node.data.includes("Turned")) {
                    range.selectNodeContents(node);
                    const box = range.getBoundingClientRect();
                    words.push([box.left - origin.left, box.top - origin.top, box.right - origin.left, box.bottom - origin.top]);
                }
                return words""")
            for n, (left, top, right, bottom) in enumerate(places[:2]):  # in the middle
                self.assertAlmostEqual((left + right) / 2, 150 * n + 60, delta=2)
                self.assertAlmostEqual((top + bottom) / 2, 155, delta=2)
            (left, _, right, bottom), (low, top, high, _) = places[2:]  # from the lower end, and from the upper one
            self.assertAlmostEqual(left, 300, delta=3), self.assertAlmostEqual(bottom, 210, delta=2), self.assertLess(right - left, 20)
            self.assertAlmostEqual(high, 570, delta=3), self.assertAlmostEqual(top, 100, delta=2), self.assertLess(high - low, 20)

    def test_boxes_on_a_page_to_read_do_not_look_closed(self):
        """Browsers draw those that take no input in grey, with a grey tick."""
        self.definition = f"""release 25; rowframe(units=1) detail(height=40) {TABLE} data("A", "word", 1)
            column(band=detail id=3 {at(0, 0, 80, 18)} checkbox.text="Paid" checkbox.on="1" checkbox.off="0")"""
        self.load()
        self.show(self.report.Describe("rowframe.data.htmltable"))
        look = self.js("""const box = document.querySelector("input"), look = getComputedStyle(box);
            return [box.checked, box.disabled, look.appearance, look.backgroundImage.includes("black")]""")
        self.assertEqual(look, [True, True, "none", True])

    def test_a_place_for_one_line_shows_one_line(self):
        self.open(f"""release 25; rowframe(units=1) detail(height=60) {TABLE} column(band=detail id=2 {at(0, 0, 150, 18)})
            column(band=detail id=2 {at(0, 20, 150, 36)}) data("A", "one~ntwo", 1)""")
        self.assertEqual(self.js("return [...document.querySelectorAll('span > span')].map(each => each.innerText)"), ["one two", "one\ntwo"])

    def test_labels_and_rows_side_by_side(self):
        rows = ", ".join(f'"A", "w{n}", {n}' for n in range(5))
        self.open(f"""release 25; rowframe(units=1 processing=2 label.width=100 label.height=40 label.rows=2 label.columns=2
            label.rows.spacing=10 label.columns.spacing=20) detail(height=40) {TABLE}
            compute(band=detail expression="word" {at(5, 5, 80, 18)}) data({rows})""")
        self.assertEqual([box[:2] for n in range(5) for box in self.boxes(f"w{n}")], [[5, 5], [125, 5], [5, 55], [125, 55], [5, 105]])
        self.open(f"""release 25; rowframe(units=1 rows_per_detail=2) detail(height=20) {TABLE}
            column(band=detail id=2 row_in_detail=1 {at(0, 0, 80, 18)}) column(band=detail id=2 name=second row_in_detail=2 {at(100, 0, 80, 18)})
            data({rows})""")
        self.assertEqual([box[:2] for n in range(5) for box in self.boxes(f"w{n}")], [[0, 0], [100, 0], [0, 20], [100, 20], [0, 40]])

    def test_objects_slide_on_every_label(self):
        self.open(f"""release 25; rowframe(units=1 processing=2 label.width=200 label.height=60 label.rows=1 label.columns=2
            label.columns.spacing=0) detail(height=60) {TABLE}
            column(band=detail id=1 {at(0, 0, 90, 18)}) column(band=detail id=3 slideleft=yes {at(100, 0, 50, 18)})
            column(band=detail id=2 height.autosize=yes {at(0, 20, 90, 18)})
            compute(band=detail expression="'z' + land" slideup=directlyabove {at(0, 40, 90, 18)}) data("A", "", 7, "A", "", 7)""")
        first, second = self.boxes("7")
        self.assertLess(first[0], 40)
        self.assertEqual((second[0] - first[0], [box[1] for box in self.boxes("zA")]), (200, [20, 20]))

    def test_cells_that_overlap_are_moved_apart(self):
        self.browser = ""
        self.open(f"""release 25; rowframe(units=1) header(height=24) detail(height=48) {TABLE}
            text(band=header text="wide" {at(0, 0, 384, 24)}) text(band=detail text="tall" {at(0, 0, 96, 48)})
            text(band=detail text="left" {at(96, 0, 144, 24)}) text(band=detail text="right" {at(192, 0, 144, 24)})
            text(band=detail text="low" {at(96, 24, 144, 24)}) data("A", "a", 1)""")
        (wide,), (tall,), (left,), (right,), (low,) = map(self.boxes, ("wide", "tall", "left", "right", "low"))
        self.assertEqual((tall[1], left[1], low[0], tall[1] + tall[3]), (left[1], right[1], left[0], low[1] + low[3]))
        self.assertGreaterEqual(right[0], left[0] + left[2])
        for box, share in (tall, 2 / 8), (left, 3 / 8), (right, 3 / 8):
            self.assertAlmostEqual(box[2] / wide[2], share, delta=0.02)

    def test_a_grid_keeps_its_columns(self):
        for self.browser, lines, nested in (CHROMIUM, 0, 9), (CHROMIUM, 4, 9), ("", 0, 0):
            self.open(f"""release 25; rowframe(units=1 processing=1 grid.lines={lines}) header(height=24) detail(height=24) footer(height=24) {TABLE}
                text(band=header text="Land" {at(0, 0, 96, 24)}) text(band=header text="Word" {at(96, 0, 192, 24)})
                text(band=header text="N" {at(288, 0, 96, 24)}) column(band=detail id=1 {at(0, 0, 96, 24)})
                column(band=detail id=2 {at(96, 0, 192, 24)}) column(band=detail id=3 {at(288, 0, 96, 24)})
                text(band=footer text="end" {at(0, 0, 96, 24)}) data("A", "one", 1, "B", null, 2)""")
            self.assertEqual(len(self.boxes(selector="td table")), nested)
            for heading, value in ("Land", "B"), ("Word", "one"), ("N", "2"):
                self.assertEqual(self.boxes(heading)[0][0], self.boxes(value)[0][0])
            self.assertAlmostEqual(self.boxes("one")[0][2] / self.boxes("A")[0][2], 2, delta=0.15)

    def test_no_grid_line_cuts_a_heading_of_a_crosstab(self):
        subprocess.run([sys.executable, SOURCES / "examples/make_sales.py", FOLDER / "sales.db"], check=True, capture_output=True)
        subprocess.run([LIBRARY.parent / "rowframe", SOURCES / "examples/crosstab.srf", "--db", FOLDER / "sales.db",
                        "--modify", "rowframe.grid.lines=0", "-o", FOLDER / "x.html"], check=True, capture_output=True)
        chromium.get((FOLDER / "x.html").as_uri())
        (heading,), lines = self.boxes("Second half")[:1], self.boxes(selector="span > div")
        edges = {left + width for left, top, width, _ in lines if top == 0}
        self.assertTrue(any(heading[0] + 4 < edge < heading[0] + heading[2] - 4 for edge in edges))
        level = [left + width for left, top, width, height in lines if top <= heading[1] < top + height]
        self.assertFalse([edge for edge in level if heading[0] + 4 < edge < heading[0] + heading[2] - 4])

    def test_group_boxes_end_with_their_band(self):
        for y in 0, 10:
            boxes = " ".join(f'groupbox(band=detail text="Box" border="{border}" {at(130 * border, y, 100, 60)})' for border in (2, 5, 6))
            self.open(f"""release 25; rowframe(units=1) detail(height={y + 60}) {TABLE} {boxes} data("A", "a", 1)""")
            frames = [box for box in self.boxes(selector="span div") if box[3] > 30]
            self.assertEqual([top + height for _, top, _, height in frames], [y + 60] * 3)

    def test_shapes_have_the_colour_that_is_painted(self):
        self.open(f"""release 25; rowframe(units=1) header(height=90) detail(height=20) {TABLE}
            rectangle(band=header x="0" y="0" width="50" height="20" pen.style="5" brush.hatch="6" brush.color="255" background.color="65280")
            rectangle(band=header x="0" y="30" width="50" height="20" pen.style="5" brush.hatch="8" brush.color="255" background.color="65280")
            rectangle(band=header x="0" y="60" width="50" height="20" pen.style="5" brush.hatch="7" brush.color="255" background.color="65280")
            rectangle(band=header x="0" y="60" width="50" height="20")""")
        self.assertEqual(self.js("return [...document.querySelectorAll('span > div')].map(each => getComputedStyle(each).backgroundColor)"),
                         ["rgb(255, 0, 0)", "rgb(0, 255, 0)"] + ["rgba(0, 0, 0, 0)"] * 2)

    def test_graphs_and_rich_text_appear(self):
        self.settings = "rowframe.htmlgen.rendergraph=yes"
        self.open(f"""release 25; rowframe(units=1) detail(height=30) summary(height=220) {TABLE}
            column(band=detail id=2 richedit.limit=0 {at(0, 0, 200, 28)})
            graph(band=summary name=chart graphtype="7" category="land" values="sum(n for graph)" x="20" y="10" width="300" height="200")
            data("A", {quoted(r"{" + chr(92) + "rtf1 plain {" + chr(92) + "b <bold>}}")}, 1, "B", "two", 2)""")
        self.assertEqual(self.boxes(selector="img"), [[20, 70, 300, 200]])
        self.assertEqual(self.js("return document.images[0].naturalWidth"), 600)  # sharp on any screen
        self.assertEqual(chromium.find_element(By.XPATH, "//*[text()='<bold>']").value_of_css_property("font-weight"), "700")

    def test_a_host_may_keep_the_picture_of_a_graph_report(self):
        def keep(picture, name, row, address, capacity):
            png, length = ctypes.c_void_p.from_address(picture).value, ctypes.c_int32.from_address(picture + 8).value
            (FOLDER / "kept.png").write_bytes(ctypes.string_at(png, length))
            ctypes.memmove(address, rowframe.text("kept.png"), 18)
            return 1

        self.settings = "rowframe.htmlgen.rendergraph=yes"
        self.definition = f"""release 25; rowframe(units=1 processing=3) {TABLE}
            graph(band=background name=chart graphtype="7" category="land" values="sum(n for graph)" x="0" y="0" width="9" height="9"
                  sizetodisplay=1) data("A", "a", 1)"""
        self.load()
        callback = rf.callbacks["RFWebImageCallback"](keep)
        self.report.SetWebImageCallback(callback)
        self.show(self.page())
        self.assertEqual(self.js("return [document.images[0].getAttribute('src'), document.images[0].naturalWidth]"), ["kept.png", 640])

    def test_the_program_writes_a_page_with_its_pictures(self):
        (FOLDER / "own").mkdir()
        shutil.copy(SOURCES / "examples/hills.png", FOLDER / "own")
        (FOLDER / "own/r.srf").write_text(f"""release 25; rowframe(units=1) detail(height=60) {TABLE}
            column(band=detail id=2 tabsequence=10 {at(70, 5, 90, 18)}) bitmap(band=detail filename="hills.png" x="0" y="0" width="60" height="50")
            data("A", "Zürich", 1)""")
        subprocess.run([LIBRARY.parent / "rowframe", FOLDER / "own/r.srf", "-o", FOLDER / "r.html"], check=True, capture_output=True)
        chromium.get((FOLDER / "r.html").as_uri())
        self.assertEqual((self.boxes("Zürich"), self.boxes(selector="img")), ([[70, 5, 90, 18]], [[0, 0, 60, 50]]))

    def test_the_program_writes_a_table_that_can_be_read_aloud(self):
        (FOLDER / "t.srf").write_text(f"""release 25; rowframe(units=1) header(height=60) detail(height=20) summary(height=20) {TABLE}
            group(level=1 header.height=20 trailer.height=0 by=("land"))
            column(band=detail id=3 {at(200, 0, 50, 18)}) column(band=detail id=2 {at(100, 0, 90, 18)}) column(band=header.1 id=1 {at(0, 0, 90, 18)})
            line(band=header x1="0" y1="58" x2="250" y2="58")
            text(band=header text="Size" {at(200, 40, 50, 18)}) text(band=header text="Land" {at(0, 40, 90, 18)}) text(band=header text="Name" {at(100, 40, 90, 18)})
            compute(band=summary expression="sum(n for all)" {at(200, 0, 50, 18)})
            text(band=header text="Lands" x="0" y="0" width="200" height="30" font.face="DejaVu Sans" font.height="-14") data("A", "one", 1, "B", "two", 2)""")
        subprocess.run([LIBRARY.parent / "rowframe", FOLDER / "t.srf", "-o", FOLDER / "t.html"], check=True, capture_output=True)
        chromium.get((FOLDER / "t.html").as_uri())
        nodes = chromium.execute_cdp_cmd("Accessibility.getFullAXTree", {})["nodes"]
        heard = [(each["role"]["value"], each["name"]["value"]) for each in nodes if not each["ignored"] and each.get("name")]
        self.assertIn(("heading", "Lands"), heard)
        self.assertEqual([name for role, name in heard if role == "columnheader"], ["Land", "Name", "Size"])
        self.assertEqual(self.js("return [document.documentElement.lang, document.title, document.querySelectorAll('[role=main]').length]"), ["en", "t", 1])
        self.assertEqual(self.js("return [...document.querySelectorAll('tr')].map(row => [...row.cells].map(cell => cell.textContent.trim() + cell.colSpan).join())"),
                         ["Land1,Name1,Size1", "A1,1,1", "1,one1,11", "B1,1,1", "1,two1,21", "1,1,31"])
        self.assertEqual(self.js("return document.body.innerText.split(/\\s+/).slice(0, 4)"), ["Lands", "Land", "Name", "Size"])
        self.assertEqual([self.boxes(text) for text in ("Size", "two", "3")], [[[200, 40, 50, 18]], [[100, 120, 90, 18]], [[200, 140, 50, 18]]])

    def test_each_invoice_on_a_page_has_a_table_that_can_be_read_aloud(self):
        subprocess.run([LIBRARY.parent / "rowframe", SOURCES / "examples/invoice/invoice.srf", "--import", SOURCES / "examples/invoice/invoices.csv",
                        "-o", FOLDER / "i.html"], check=True, capture_output=True)
        chromium.get((FOLDER / "i.html").as_uri())
        first = self.js("return [...document.querySelector('table').rows].map(row => [...row.cells].map(cell => cell.innerText.trim().replace(/\\s+/g, ' ')))")
        self.assertEqual(first[0], ["Item", "Quantity", "Price", "Amount"])
        self.assertRegex(" ".join(first[-1]), r"^Net [\d.,]+ VAT 20 % [\d.,]+ To pay £ [\d.,]+ Please pay by")
        self.assertEqual(self.js("return [...document.querySelectorAll('table')].filter(each => each.querySelectorAll('th').length != 4).length"), 0)
        self.assertEqual(self.js("return document.querySelectorAll('table').length"),
                         len({line.split(",")[0] for line in (SOURCES / "examples/invoice/invoices.csv").read_text().splitlines()[1:]}))

    def test_a_written_page_fits_a_telephone(self):
        """Without a script. An empty value keeps its place beside its label, and a total has the heading of its column."""
        chromium.execute_cdp_cmd("Emulation.setDeviceMetricsOverride", {"width": 390, "height": 844, "deviceScaleFactor": 2, "mobile": True})
        self.addCleanup(chromium.execute_cdp_cmd, "Emulation.clearDeviceMetricsOverride", {})
        labels = "".join(f'text(band=detail text="{word}:" {at(0, 20 * n, 90, 18)}) column(band=detail id={n + 1} {at(300, 20 * n, 200, 18)})'
                         for n, word in enumerate(("Land", "Word", "Size")))
        headings = "".join(f'text(band=header text="{word}" {at(200 * n, 0, 90, 18)}) column(band=detail id={n + 1} {at(200 * n, 0, 90, 18)})'
                           for n, word in enumerate(("Land", "Word", "Size")))
        total = f'text(band=summary text="All" {at(0, 0, 90, 18)}) compute(band=summary expression="sum(n for all)" {at(400, 0, 90, 18)})'
        for name, bands in ("form", "detail(height=60)" + TABLE + labels), ("list", "header(height=20) detail(height=20) summary(height=20)" + TABLE + headings + total):
            (FOLDER / "f.srf").write_text(f'release 25; rowframe(units=1) {bands} data("A", null, 7)')
            subprocess.run([LIBRARY.parent / "rowframe", FOLDER / "f.srf", "-o", FOLDER / "f.html"], check=True, capture_output=True)
            chromium.get((FOLDER / "f.html").as_uri())
            self.assertEqual(self.js("return document.documentElement.scrollWidth"), 390, name)
            if name == "form":
                self.assertLess(abs(self.boxes("Size:")[0][1] - self.boxes("7")[0][1]), 5)
            else:
                self.assertEqual(self.js("return [...document.querySelectorAll('td')].filter(each => each.textContent.trim() == '7')"
                                         ".map(each => getComputedStyle(each, '::before').content)"), ['"Size"', '"Size"'])

    def test_a_table_of_a_select_reads_well_on_a_telephone(self):
        """It has one title, whatever paper it is for, no hole below it, and a heading before each total of a group."""
        chromium.execute_cdp_cmd("Emulation.setDeviceMetricsOverride", {"width": 390, "height": 844, "deviceScaleFactor": 2, "mobile": True})
        self.addCleanup(chromium.execute_cdp_cmd, "Emulation.clearDeviceMetricsOverride", {})
        subprocess.run([sys.executable, SOURCES / "examples/make_sales.py", FOLDER / "t.db"], check=True, stdout=subprocess.DEVNULL)
        more = ", ".join(f"product || customer as p{n}" for n in range(12))
        subprocess.run([LIBRARY.parent / "rowframe", "--db", FOLDER / "t.db", "--select", f"select customer, sold, quantity, amount, {more} from sales",
                        "--group-by", "customer", "--title", "Sold", "-o", FOLDER / "t.html"], check=True, capture_output=True)
        chromium.get((FOLDER / "t.html").as_uri())
        titles, gap, totals = self.js("""const shown = [...document.querySelectorAll(".rfbands *")].filter(each => !each.children.length && each.getBoundingClientRect().height > 1);
            const titles = shown.filter(each => each.textContent.trim() == "Sold" && each.closest("[role=heading]"));
            const after = shown[shown.indexOf(titles[0]) + 1].getBoundingClientRect().top - titles[0].getBoundingClientRect().bottom;
            const cells = [...document.querySelector("[data-total] [data-column]").parentElement.cells].filter(each => each.textContent.trim());
            return [titles.length, after, cells.map(each => getComputedStyle(each, "::before").content)]""")
        self.assertEqual((titles, totals), (1, ["none", '"Quantity"', '"Amount"']))
        self.assertLess(gap, 60)

    def printed(self):
        (FOLDER / "p.pdf").write_bytes(base64.b64decode(chromium.execute_cdp_cmd("Page.printToPDF", {})["data"]))
        return FOLDER / "p.pdf"

    def test_groups_are_printed_on_sheets_of_their_own_and_pale_words_stay_pale(self):
        pale = 230 * 0x10101
        self.settings = PUBLISHING
        self.definition = f"""release 25; rowframe(units=1) header(height=20) detail(height=20) {TABLE}
            group(level=1 header.height=20 trailer.height=0 by=("land"))
            group(level=2 header.height=0 trailer.height=0 by=("word") newpage=yes)
            text(band=header text="Head" color="{pale}" {at(0, 0, 90, 18)}) column(band=header.1 id=1 color="{pale}" {at(0, 0, 90, 18)})
            column(band=detail id=3 color="{pale}" {at(0, 0, 90, 18)})
            data("A", "a", 1, "A", "a", 2, "A", "b", 3, "B", "b", 4)"""
        for page in "data.htmltable", "data.html", "data.xhtml":
            self.load()
            self.show("<!doctype html>" + self.report.Describe("rowframe." + page))
            text = subprocess.run(["pdftotext", self.printed(), "-"], check=True, capture_output=True, text=True).stdout
            self.assertEqual([re.findall(r"\b[AB\d]\b", sheet) for sheet in text.split("\f")[:-1]], [["A", "1", "2"], ["3"], ["B", "4"]], page)
            picture = subprocess.run(["pdftoppm", "-gray", "-singlefile", "-r", "50", self.printed()], check=True, capture_output=True).stdout
            self.assertGreater(min(picture[20:]), 200, page)

    def test_no_row_is_cut_when_a_page_is_printed(self):
        rows = ", ".join(f'"A", "w", {number}' for number in range(1000, 1150))
        (FOLDER / "p.srf").write_text(f"""release 25; rowframe(units=1) header(height=33) detail(height=33) {TABLE}
            text(band=header text="N" {at(0, 8, 50, 18)}) column(band=detail id=3 {at(0, 8, 50, 18)})
            text(band=header text="Word" {at(60, 8, 50, 18)}) column(band=detail id=2 {at(60, 8, 50, 18)}) data({rows})""")
        subprocess.run([LIBRARY.parent / "rowframe", FOLDER / "p.srf", "-o", FOLDER / "p.html"], check=True, capture_output=True)
        chromium.get((FOLDER / "p.html").as_uri())
        text = subprocess.run(["pdftotext", "-bbox", self.printed(), "-"], check=True, capture_output=True, text=True).stdout
        pages = [[float(top) for top in re.findall(r'yMin="([\d.]+)"[^>]*>1\d\d\d<', page)] for page in text.split("<page ")[1:]]
        self.assertEqual([page.count(">N<") for page in text.split("<page ")[1:]], [1] * len(pages), "the headings stand on each")
        self.assertEqual((sum(map(len, pages)), len(pages) > 3), (150, True))
        self.assertLess(max(abs(below - above - 33 * 72 / 96) for page in pages for above, below in zip(page, page[1:])), 0.5)

    def test_the_program_keeps_the_rows_and_the_letters_of_a_grid(self):
        (FOLDER / "g.srf").write_text(f"""release 25; rowframe(units=1 processing=1) detail(height=40) {TABLE}
            column(band=detail id=2 x="0" y="5" width="90" height="18") data("A", "one", 1, "A", "two", 2)""")
        subprocess.run([LIBRARY.parent / "rowframe", FOLDER / "g.srf", "-o", FOLDER / "g.html"], check=True, capture_output=True)
        chromium.get((FOLDER / "g.html").as_uri())
        self.assertEqual([self.boxes(word)[0][1] for word in ("one", "two")], [5, 45])
        self.assertIn("sans-serif", chromium.find_element(By.XPATH, "//span[text()='one']").value_of_css_property("font-family"))


unittest.main()
