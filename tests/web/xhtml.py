"""Pages as XHTML and as XML with a style sheet: read by xmllint, transformed by xsltproc and by Chromium, and edited."""
import html.parser
import re
import subprocess
import xml.etree.ElementTree as etree

from browser import *
from editing import ORDERS, WithOrders, at, button
from selenium.webdriver.support.ui import Select

XSL = "{http://www.w3.org/1999/XSL/Transform}"
HOSTILE = "</script><img src=x onerror=alert(1)>'\"\\ {1 div 0} }{ {$pagerow} --> ]]> &lt; é"
PUBLISHING = " ".join(f"rowframe.{kind}gen.publishpath='{FOLDER}/files' rowframe.{kind}gen.resourcebase='/files'"
                      for kind in ("css", "js", "xml", "xslt")) + " rowframe.htmlgen.objectname='htmlrf' "


def judged(*command, text=None):
    result = subprocess.run(command, input=text, capture_output=True, text=True)
    assert result.returncode == 0 and not result.stderr, result.stderr
    return result.stdout


class Fields(html.parser.HTMLParser):
    """All elements and texts of each band, by its id, without what only says how they look. XML has a page's rows behind
    its other bands, its style sheet counts the tab stops from the page's first, its lists offer an empty choice, and its
    script marks them."""

    def __init__(self, markup):
        super().__init__()
        self.found, self.bands = [], {}
        self.feed(re.search(r'<form name="htmlrf_dataForm".*?</form>', markup, re.S)[0])
        stops = sorted({int(each[1]["tabindex"]) for each in self.found if each[0] != "text" and int(each[1].get("tabindex", -1)) > 0})
        for kind, content in self.found:
            if kind != "text" and int(content.get("tabindex", -1)) > 0:
                content["tabindex"] = stops.index(int(content["tabindex"]))
            if kind == "div" and "bandid" in content and "gobname" not in content:
                band = self.bands.setdefault(content["id"], [])
            if kind != "form" and (kind, content) != ("option", {"value": ""}):
                band.append((kind, content))

    def handle_starttag(self, tag, attributes):
        kept = {name: value or (name if name in ("checked", "selected", "readonly", "disabled") else "")
                for name, value in sorted(attributes) if name not in ("class", "style", "rfsort", "rfsorttype", "aria-selected")}
        if "href" in kept:
            kept["href"] = urllib.parse.unquote(kept["href"])
        self.found.append((tag, kept))

    def handle_data(self, text):
        self.found.append(("text", text))


class Published(WithOrders):
    answer = "xmlweb"
    settings = PUBLISHING

    def page(self, answer=None):
        self.text = self.report.Describe("rowframe.data." + (answer or self.answer))
        judged("xmllint", "--noout", "-", *(FOLDER / "files").glob("*.x[ms]l"), text=self.text)
        return self.text

    def field(self, name):
        return super().field("htmlrf_" + (name[:-2] if re.fullmatch(r"(next|prior|first|last|append|insert|delete|update)_0", name) else name))

    def make(self, definition):
        self.definition = definition
        self.load()

    def files(self):
        return [FOLDER / re.search(r'"/(files/[^"]*\.%s)"' % ending, self.text)[1] for ending in ("xsl", "xml")]


class AsXhtml(Published):
    answer = "xhtml"

    def test_changes_are_checked_computed_and_saved(self):
        self.open(ORDERS)
        self.press("next_0")
        self.type("price_1", "-1")
        self.assertEqual(self.refusal(), "No price: -1")
        self.type("price_1", "1000")
        self.assertEqual((self.value("price_1"), self.value("total_1")), ("1,000.00", "$4,000.00"))
        self.type("name_1", HOSTILE)
        self.field("paid_1").click()
        chromium.find_elements(By.NAME, "htmlrf_size_1")[1].click()
        Select(self.field("state_1")).select_by_visible_text("R&D")
        Select(self.field("town_1")).select_by_visible_text("Rome")
        self.assertEqual(self.press("update_0"), 1)
        self.assertEqual(self.select("select name, price, paid, size, state, town from orders where id = 5"),
                         [(HOSTILE, 1000, "Y", "L", "rd", 3)])
        self.assertEqual((self.ids(), self.value("name_1")), (["4", "5", "6"], HOSTILE))
        self.assertTrue(self.field("paid_1").is_selected())
        if "PICTURES" in os.environ:
            chromium.save_screenshot(os.environ["PICTURES"] + "/" + type(self).__name__ + ".png")

    def test_a_tall_computed_field_shows_all_its_lines(self):
        self.open(ORDERS + f"""compute(band=detail name=tall expression="name + '~r~n' + name" {at(1110, 90, 2, 42)})""")
        self.type("name_0", "One")
        self.assertEqual((self.value("tall_0"), self.value("tall_1")), ("One\nOne", "Item 2\nItem 2"))
        area = self.field("tall_0")
        self.assertEqual((area.tag_name, area.get_attribute("readonly")), ("textarea", "true"))

    def test_an_edit_is_still_there_for_who_comes_back(self):
        (FOLDER / "elsewhere.html").write_text("<p>Elsewhere")
        self.open(ORDERS)
        self.type("amount_1", "9")
        self.type("due_1", "2025-02-03")
        chromium.get(ADDRESS + "elsewhere.html")
        chromium.back()
        WebDriverWait(chromium, 60, 0.02).until(lambda _: offer())
        offer("Put it back")
        self.assertEqual(self.value("amount_1"), "9")
        self.type("price_1", "3")
        self.assertEqual(self.press("update_0"), 1)
        self.assertEqual(self.select("select id, due, price from orders where amount = 9"), [(2, "2025-02-03", 3)])
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.js("return document.activeElement.name") == "htmlrf_amount_1")

    def test_what_nobody_typed_stays_as_it_is(self):
        self.add_a_letter_to_texts("update_0")

    def test_a_long_list_stands_beside_the_page_once(self):
        self.choose_from_long_list("update_0")
        self.assertNotIn("Place 89", self.page())

    def test_a_text_keeps_its_first_line_feed(self):
        self.database.execute("update orders set note = ? where id = 2", ("\nsecond",))
        self.open(ORDERS)
        self.assertEqual((self.value("note_0"), self.value("note_1")), ("a", "\nsecond"))

    def test_what_is_typed_while_a_post_runs_is_kept(self):
        self.open(ORDERS)
        self.posting(lambda: self.type_after("update_0", amount_1="5", amount_2="6"))
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.value("amount_1") == "5")
        self.assertEqual(self.press("update_0"), 1)
        self.assertEqual(self.select("select id, amount from orders where amount <> 4"), [(2, 5), (3, 6)])


class AsXml(AsXhtml):
    answer = "xmlweb"

    def test_a_browser_without_xslt_says_why_it_shows_nothing(self):
        added = chromium.execute_cdp_cmd("Page.addScriptToEvaluateOnNewDocument", {"source": "delete window.XSLTProcessor"})
        self.addCleanup(chromium.execute_cdp_cmd, "Page.removeScriptToEvaluateOnNewDocument", added)
        self.open(ORDERS)
        self.assertIn("does not transform XML", self.js("return document.body.innerText"))


class AsInlineXml(AsXhtml):
    answer = "xmlweb"
    settings = PUBLISHING + "rowframe.xmlgen.inline='1'"
    is_fresh = True


class Transformed(Published):
    LINKS = (f"""compute(band=detail name=link expression="name" html.link="a\t'show/' + name" html.linkargs="id='id'" """
             f"""html.appendedhtml="a\t'title=row' + string(id)" {at(1110, 50)})"""
             f"""compute(band=detail name=bold expression="'<b>' + string(id) + '</b>'" html.valueishtml="1" {at(1170, 50)})""")

    def setUp(self):
        super().setUp()
        self.database.execute("update orders set name = ?, note = ?, paid = 'Y', size = 'L', state = ? where id = 5",
                              (HOSTILE + "\x01", "a\nb", "'\""))
        self.database.execute("update orders set size = null, state = null, town = 9, paid = null where id = 6")
        self.database.execute("insert into towns values (4, ?)", (HOSTILE,))

    def compare(self, stylesheet=None, arranged=list):
        wanted = Fields(self.page("xhtml")).bands
        self.page("xmlweb")
        own, data = self.files()
        found = Fields(judged("xsltproc", stylesheet or own, data)).bands
        self.assertEqual(list(found), sorted(wanted, key=lambda band: "_detail_" in band))
        for band in wanted:
            # A short last page is filled with empty bands, which have the number of the last.
            content = [each for index, each in enumerate(found[band]) if not index or each != found[band][0]]
            self.assertEqual(arranged(content), arranged(wanted[band]))
        return own

    def test_one_style_sheet_serves_all_pages(self):
        self.make(ORDERS + self.LINKS)
        first = shutil.copy(self.compare(), FOLDER / "first.xsl")
        self.assertEqual(len(re.findall('match="htmlrf_(?:price|link|size|state)', first.read_text())), 4)
        for row in (3, 6):
            self.report.SetHTMLAction("", "(htmlrf %d)" % row)
            self.compare(first)
        self.report.Reset()
        self.compare(first)

    def test_an_export_template_changes_both_alike(self):
        template = quoted("""<form name="htmlrf_dataForm"><div class="htmlrf_detail_0" __cvband="detail" lang="de">
            <input name="htmlrf_name" title="{1 div 0} }{"/><input type="text" name="htmlrf_state"/>
            <div class="htmlrf_size"><input type="checkbox" name="htmlrf_size"/>Large</div>
            <div class="htmlrf_paid"><input type="radio" name="htmlrf_paid" value="Y"/>Yes<input type="radio" name="htmlrf_paid" value="N"/>No</div>
            </div></form>""")
        self.make(ORDERS + f' export.xhtml(usetemplate="t" template=(name="t" xhtml={template}))')
        first = shutil.copy(self.compare(), FOLDER / "designed.xsl")
        self.report.SetHTMLAction("", "(htmlrf 3)")
        self.compare(first)
        page = self.page("xhtml")
        self.assertEqual([page.count(each) for each in ('lang="de"', 'title="{1 div 0} }{"', "Yes", "__cvband")], [3, 3, 3, 0])

    def test_colours_of_rows_need_no_template_each(self):
        self.make(ORDERS.replace('checkbox.text="Paid"', 'checkbox.text="Paid" color="0\tid * 1000"').replace('pageSize="3"', ""))
        self.compare()
        # The first row has the look of its class, all others share a second template.
        self.assertEqual(len(re.findall('match="htmlrf_paid', self.files()[0].read_text())), 2)
        self.assertEqual(len(set(re.findall(r'color:(#\w+);', " ".join(re.findall("<htmlrf_paid[^>]*>", self.files()[1].read_text()))))), 6)

    def test_groups_protected_rows_and_rows_side_by_side(self):
        grouped = f"""group(level=1 header.height=20 trailer.height=20 by=("paid"))
            compute(band=header.1 name=head expression="paid" {at(0, 50)})
            compute(band=trailer.1 name=tail expression="count(id for group 1)" {at(0, 50)})"""
        self.make(ORDERS.replace("tabsequence=80", 'tabsequence=80 protect="0\tmod(id,2)"').replace('pageSize="3"', "") + grouped)
        self.compare()
        self.make(ORDERS.replace("units=1", "units=1 rows_per_detail=2") +
                  f'column(band=detail id=2 name=beside row_in_detail=2 tabsequence=140 {at(1110, 50)})')
        self.compare()
        self.assertIn('name="htmlrf_beside_5"', self.page("xhtml"))


    def test_pictures_buttons_and_shapes_are_those_of_their_row(self):
        self.make(ORDERS + f"""rectangle(band=detail name=box x="1110" y="0" width="9" height="9")
            bitmap(band=detail name=icon filename="a.gif\t'{{1 div 0}}' + string(id) + '.gif'" x="1120" y="0" width="20" height="9")
            bitmap(band=detail name=logo filename="b.gif" html.appendedhtml="title='{{b}}' lang=de" x="1120" y="10" width="20" height="9")
            button(band=detail name=hidden text="Go" action="0" visible="1\tmod(id, 2)" {at(1150, 50)})
            button(band=detail name=named text="a\t'No ' + string(id)" action="0" {at(1210, 50)})
            button(band=detail name=plain text="All" action="0" {at(1270, 20)})""")
        self.compare(arranged=lambda band: sorted(band, key=repr))  # what all rows share stands in front


class Documents(Published):
    """The texts that style sheets and scripts of others rely on."""
    SMALL = f"""release 25; rowframe(units=1 htmlrf=yes) header(height=20) detail(height=20)
        table(column=(type=char(9) name=name dbname="name") column=(type=char(1) name=paid dbname="paid")
              column=(type=char(1) name=size dbname="size" values="Small\tS/Large\tL/")
              column=(type=char(1) name=state dbname="state" values="Open\to/It's\t'/"))
        text(band=header name=title text="Staff" html.link="top?x=Staff&y=1" {at(0, 50)})
        column(band=detail id=1 tabsequence=50 {at(0, 50)}) column(band=detail id=2 tabsequence=20 checkbox.text="" checkbox.on="Y" checkbox.off="N" {at(60, 50)})
        column(band=detail id=3 tabsequence=30 radiobuttons.columns=2 {at(120, 50)}) column(band=detail id=4 tabsequence=40 ddlb.limit=0 {at(180, 50)})
        rectangle(band=detail name=box x="300" y="0" width="9" height="9") htmlgen(pageSize="2")
        data("Ann", "Y", "S", "o", "<&>", "N", "", "?", "Cy", "N", "L", "'")"""

    def documents(self):
        self.report = rf.open(self.SMALL)
        self.modify("rowframe.xhtmlgen.browser='Mozilla/5.0' " + self.settings)
        self.page()
        stylesheet, data = (etree.parse(file).getroot() for file in self.files())
        return stylesheet, re.sub(r'^<\?xml .*?\?><\?xml-stylesheet type="text/xsl" href="/files/\w+\.xsl"\?>', "", self.files()[1].read_text())

    def test_the_data_names_bands_and_fields(self):
        self.assertEqual(self.documents()[1], '<htmlrf><band_header row="0"><htmlrf_title_a>Staff</htmlrf_title_a></band_header>'
            '<detail row="0"><htmlrf_name>Ann</htmlrf_name><htmlrf_paid>Y</htmlrf_paid><htmlrf_size>S</htmlrf_size><htmlrf_state>o</htmlrf_state></detail>'
            '<detail row="1"><htmlrf_name>&lt;&amp;&gt;</htmlrf_name><htmlrf_paid>N</htmlrf_paid><htmlrf_size></htmlrf_size><htmlrf_state notinoption="true">?</htmlrf_state></detail></htmlrf>')

    def test_the_style_sheet_has_a_template_for_each_name(self):
        stylesheet = self.documents()[0]
        names = [each.get("match") or each.get("name") for each in stylesheet.findall(XSL + "template")]
        self.assertEqual(names, "htmlrf band_header htmlrf_title_a detail htmlrf_name htmlrf_paid htmlrf_size_tabindex htmlrf_size "
                                "htmlrf_state_option htmlrf_state".split())

        def instructions(name):
            template = stylesheet.findall(XSL + "template")[names.index(name)]
            return [" ".join([each.tag.removeprefix(XSL), *(each.get(key) for key in ("name", "select", "test") if each.get(key)), (each.text or "").strip()]).strip()
                    for each in template.iter() if each.tag.startswith(XSL)][1:]

        row_tests = lambda variable, index: [f"if ${variable}=0 {index}", f"if ${variable}=1 {index + 5}"]
        value = ["param pagerow", "attribute value", "value-of text()", "attribute tabindex"]
        for name, expected in {
            "htmlrf": ["apply-templates *[not(self::detail)]", "apply-templates detail", "sort @row"],
            "htmlrf_title_a": ["attribute href top?x=", "value-of text()", "value-of text()"],
            "detail": ["variable pagerow position()-1", "apply-templates", "with-param pagerow $pagerow"],
            "htmlrf_name": value + row_tests("pagerow", 5),
            "htmlrf_paid": value + row_tests("pagerow", 2) + ["if text()='Y'", "attribute checked checked"],
            "htmlrf_size_tabindex": ["param tabrow"] + row_tests("tabrow", 3),
            "htmlrf_state_option": ["param elect", "param notinoption", "if $elect='o'", "attribute selected selected", 'if $elect="\'"',
                                    "attribute selected selected", "if $notinoption='true'", "value-of $elect", "if not(node())",
                                    "attribute selected selected"],
            "htmlrf_state": ["param pagerow", "attribute tabindex", *row_tests("pagerow", 4), "call-template htmlrf_state_option",
                             "with-param elect text()", "with-param notinoption @notinoption"],
        }.items():
            with self.subTest(name):
                self.assertEqual(instructions(name), expected)
        detail = stylesheet.find(XSL + "template[@match='detail']/div")
        self.assertEqual([each.get("class") for each in detail.iter("div")], ["htmlrf_detail_{$pagerow}", "htmlrf_box_{$pagerow}"])


class Paging(Published):
    def serve(self):
        form, answer = requests.get(timeout=60)
        self.report.SetHTMLAction(form["htmlrf_action"], form["htmlrf_context"])
        answer.put(self.page())
        return self.text

    def shows(self, ids):
        WebDriverWait(chromium, 60, 0.02).until(lambda _: self.ids() == ids.split())

    def test_a_callback_brings_data_alone_until_the_style_sheets_change(self):
        self.settings += "rowframe.htmlgen.pagingmethod=1"
        self.database.execute("update orders set paid = 'Y', price = 2.5 where id = 4")
        self.database.execute("update orders set price = -1 where id = 5")  # in red
        self.open(ORDERS)
        self.js("window.isSame = true")
        self.type("name_0", "Changed")
        self.field("next_0").click()
        self.assertRegex(self.serve(), r"(?s)^<\?xml.*<!\[CDATA\[.*\]\]></htmlrf>$")
        self.shows("4 5 6")
        for name, ids in ("next_0", "7"), ("prior_0", "4 5 6"):
            self.field(name).click()
            self.assertRegex(self.serve(), r"^<\?xml")
            self.shows(ids)
        self.assertTrue(self.js("return window.isSame"))
        self.type("amount_0", "8")
        self.assertEqual(self.value("total_0"), "$20.00")
        self.modify("name.color=255")
        self.field("next_0").click()
        self.assertEqual(self.serve(), "<XSL-Required />")
        self.serve()
        self.shows("7")
        self.press("update_0")
        self.assertEqual(self.select("select name, amount from orders where id in (1, 4)"), [("Changed", 4), ("Item 4", 8)])

    def test_groups_keep_their_place_on_pages_of_the_browser(self):
        self.settings += "rowframe.htmlgen.pagingmethod=2"
        self.database.execute("update orders set town = id / 5")
        self.open(ORDERS + f'''group(level=1 header.height=20 trailer.height=20 by=("town"))
            compute(band=header.1 name=head expression="town" {at(0, 50)}) compute(band=trailer.1 name=tail expression="id" {at(0, 50)})''')
        self.field("next_0").click()
        bands = self.js("return [...document.querySelectorAll('[id^=htmlrf_][bandid]:not([gobname])')].map(each => [each.getBoundingClientRect().y, each.id])")
        self.assertEqual([id.removeprefix("htmlrf_") for y, id in sorted(bands)],
                         "header detail_3 grouptrailer1_3 groupheader1_4 detail_4 detail_5 footer".split())
        self.assertEqual(self.value("id_1"), "5")

    def test_headers_tell_the_page_that_the_browser_shows(self):
        self.settings += "rowframe.htmlgen.pagingmethod=2"
        self.open(ORDERS + f"""header[2](height=20) header[3](height=20) text(band=header[3] name=under text="Under" {at(0, 50)})
            compute(band=header name=number expression="page()" {at(300, 50)})
            compute(band=header[2] name=ids expression="string(id) + ': ' + string(sum(id for page))" {at(0, 90)})
            compute(band=footer name=lowest expression="id" {at(400, 50)})""")
        shown = lambda: self.js("""return ["number", "ids", "lowest"].map(name => document.querySelector(`[gobname=${name}]`))
            .map(each => each.value ?? each.textContent)""")
        self.assertEqual((self.ids(), shown()), (["1", "2", "3"], ["1", "1: 6", "3"]))
        self.field("next_0").click()
        self.assertEqual((self.ids(), shown()), (["4", "5", "6"], ["2", "4: 15", "6"]))
        tops = self.js("return ['number', 'ids', 'under', 'id'].map(name => document.querySelector(`[gobname=${name}]`).getBoundingClientRect().y)")
        self.assertEqual(tops, sorted(set(tops)))
        self.field("next_0").click()
        self.assertEqual((self.ids(), shown()), (["7"], ["3", "7: 7", "7"]))
        self.field("last_0").click()
        self.assertEqual((self.ids(), shown()), (["5", "6", "7"], ["2", "5: 18", "7"]))

    def test_rows_side_by_side_are_paged_in_the_browser(self):
        self.settings += "rowframe.htmlgen.pagingmethod=2"
        self.open(ORDERS.replace("units=1", "units=1 rows_per_detail=2").replace('pageSize="3"', 'pageSize="2"') +
                  f'column(band=detail id=2 name=beside row_in_detail=2 tabsequence=140 {at(1110, 50)})')
        beside = lambda: [each.get_property("value") for each in chromium.find_elements(By.CSS_SELECTOR, "[gobname=beside]")]
        self.assertEqual((self.ids(), beside()), (["1", "3"], ["Item 2", "Item 4"]))
        self.field("next_0").click()
        self.assertEqual((self.ids(), beside()), (["5", "7"], ["Item 6"]))
        self.type("beside_1", "Changed")
        self.assertEqual(self.press("update_0"), 1)
        self.assertEqual(self.select("select id from orders where name = 'Changed'"), [(6,)])
        self.database.execute("delete from orders where id > 6")
        self.load()
        self.show(self.page())
        self.field("append_0").click()
        self.assertEqual((self.ids(), beside()), (["5", ""], ["Changed"]))
        self.type("id_2", "8")
        self.type("name_2", "Eighth")
        self.assertEqual(self.press("update_0"), 1)
        self.assertEqual(self.select("select id from orders where id > 5"), [(6,), (8,)])

    def test_scripts_and_short_reports_need_no_server_either(self):
        self.settings += "rowframe.htmlgen.pagingmethod=2"
        self.open(ORDERS)
        self.assertEqual(self.js("return htmlrf.ScrollNextPage()"), 1)
        self.shows("4 5 6")
        self.database.execute("delete from orders where id > 2")
        self.load()
        self.show(self.page())
        for name in "next", "last", "prior":
            self.field(name + "_0").click()
            self.shows("1 2")
        self.field("append_0").click()
        self.type("id_2", "3")
        self.field("append_0").click()
        self.assertEqual(self.ids(), ["2", "3", ""])

    def test_the_browser_pages_sorts_and_adds_rows_alone(self):
        self.settings += "rowframe.htmlgen.pagingmethod=2"
        self.open(ORDERS.replace("units=1", "units=1 processing=1"))
        self.type("name_1", "Changed")
        self.field("price_1").click()
        self.field("next_0").click()
        self.shows("4 5 6")
        self.assertEqual(self.js("return document.activeElement.name"), "htmlrf_price_1")
        for _ in range(2):
            chromium.find_element(By.CSS_SELECTOR, "[rfsort]").click()
        self.shows("4 3 1")  # by name, downwards
        self.field("append_0").click()
        self.assertEqual((self.ids(), self.value("name_1"), self.value("amount_2")), (["1", "2", ""], "Changed", "1"))
        self.type("id_2", "8")
        self.type("name_2", "New")
        if "PICTURES" in os.environ:
            chromium.save_screenshot(os.environ["PICTURES"] + "/grid.png")
        self.assertEqual(self.press("update_0"), 1)
        self.assertEqual(self.select("select id, name, amount from orders where name not like 'Item%'"), [(2, "Changed", 4), (8, "New", 1)])
        self.assertEqual(self.select("select count(*) from orders"), [(8,)])


class Shapes(Published):
    TABLE = """table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=long name=town dbname="town")
        retrieve="select id, (id + 2) / 3 from orders order by id" update="orders")"""

    def test_a_tree_opens_closes_and_stays_so_over_a_post(self):
        self.is_fresh = True
        for level, ids in (1, ""), (2, "1234567"):
            self.open(f"""release 25; rowframe(units=1 processing=8) detail(height=24) footer(height=26) {self.TABLE}
                tree(type=1 indent=20 defaultexpandtolevel={level}) group(level=1 header.height=24 trailer.height=0 by=("town"))
                column(band=header.1 id=2 {at(20, 50)}) column(band=detail id=1 tabsequence=10 {at(40, 50)})
                {button("first", 6, 0)} {button("append", 11, 1)}""")
            self.assertEqual(self.ids(), list(ids))
        icon = lambda name: chromium.find_element(By.ID, "htmlrf_" + name).click()
        icon("minusicon1_0")
        icon("minusicon1_3")
        icon("plusicon1_0")
        self.assertEqual(self.ids(), list("1237"))
        self.press("first_0")
        self.assertEqual(self.ids(), list("1237"))
        self.press("append_0")
        self.assertEqual(self.ids(), [*"1237", ""])
        if "PICTURES" in os.environ:
            chromium.save_screenshot(os.environ["PICTURES"] + "/tree.png")

    def test_nodes_in_nodes_have_their_own_icons_and_totals(self):
        for name in ["open", "shut2", *("leaf%d" % id for id in range(1, 8))]:
            (FOLDER / (name + ".gif")).write_text("a picture")
        for style in 8, 9:
            self.open(f"""release 25; rowframe(units=1 processing={style}) detail(height=24) {self.TABLE}
                tree(type=1 indent=20 defaultexpandtolevel=3 showtreenodeicon=yes level=(treenodeiconname="open.gif" collapsedtreenodeiconname="shut.gif\t'shut' + string(town) + '.gif'")
                     level=(treenodeiconname="open.gif") level=(treenodeiconname="a.gif\t'leaf' + string(id) + '.gif'"))
                group(level=1 header.height=24 trailer.height=24 by=("town")) group(level=2 header.height=24 trailer.height=0 by=("mod(id, 3) > 0"))
                column(band=header.1 id=2 {at(60, 50)}) compute(band=header.2 name=kind expression="mod(id, 3)" {at(60, 50)})
                compute(band=trailer.1 name=total expression="sum(id for group 1)" {at(60, 50)}) column(band=detail id=1 {at(80, 50)})""")
            icons = lambda: self.js("return [...document.querySelectorAll('img')].map(each => each.getAttribute('src')).filter(each => /^(open|shut|leaf)/.test(each))")
            totals = lambda: [each.text for each in chromium.find_elements(By.CSS_SELECTOR, "[gobname=total]")]
            with self.subTest(style):
                self.assertEqual((self.ids(), totals()), (list("1234567"), ["6", "15", "7"]))
                self.assertEqual(icons()[:6], "open.gif open.gif leaf1.gif leaf2.gif open.gif leaf3.gif".split())
                chromium.find_element(By.ID, "htmlrf_minusicon2_0").click()
                self.assertEqual((self.ids(), icons()[:4]), (list("34567"), "open.gif open.gif leaf3.gif open.gif".split()))
                chromium.find_element(By.ID, "htmlrf_minusicon1_3").click()
                self.assertEqual((self.ids(), totals()), (["3", "7"], ["6", "15", "7"]))
                self.assertEqual(icons()[3], "shut2.gif")

    def test_group_boxes_have_their_frame_in_every_row_of_a_tree(self):
        for self.answer in "xhtml", "xmlweb":
            for self.browser in CHROMIUM, MSIE6:
                self.open(f"""release 25; rowframe(units=1 processing=8) detail(height=60) {self.TABLE}
                    tree(type=1 defaultexpandtolevel=2) group(level=1 header.height=24 trailer.height=0 by=("town"))
                    groupbox(band=detail name=box text="Box" border="2" {at(40, 200, 2, 50)})""")
                frames = chromium.find_elements(By.CSS_SELECTOR, "[gobname=box]")
                self.assertEqual([(frame.size["width"], frame.value_of_css_property("border-left-style")) for frame in frames], [(202, "solid")] * 7)

    def test_a_picture_may_have_the_name_of_an_icon(self):
        self.answer = "xmlweb"
        (FOLDER / "own.gif").write_text("a picture")
        self.open(f"""release 25; rowframe(units=1 processing=8) detail(height=24) {self.TABLE}
            bitmap(band=detail name=expdicon1 filename="own.gif" x="0" y="0" width="9" height="9")""")
        self.assertEqual(len(chromium.find_elements(By.CSS_SELECTOR, "[src='own.gif']")), 7)

    def test_objects_keep_their_places_whatever_they_are_called(self):
        for self.answer in "xhtml", "xmlweb":
            self.open(f"""release 25; rowframe(units=1) header(height=24) detail(height=24) summary(height=24) {self.TABLE}
                group(level=1 header.height=0 trailer.height=24 by=("town")) text(band=header name=id_0 text="  a  b " {at(300, 50)})
                column(band=detail id=1 {at(10, 50)}) column(band=detail id=2 name=id_1 {at(80, 50)})
                compute(band=trailer.1 name=id_2 expression="sum(id for group 1)" {at(150, 50)})
                groupbox(band=summary name=id_3 text="Box" border="2" {at(220, 50, 0, 24)})""")
            places = self.js("""let left = document.getElementById("htmlrf_rowframe").getBoundingClientRect().left;
                return [...document.querySelectorAll("[gobname]")].map(each => each.getAttribute("gobname") + Math.round(each.getBoundingClientRect().left - left))""")
            self.assertEqual(sorted(places), sorted(["id_0300", *["id10", "id_180"] * 7, *["id_2150"] * 3, "id_3220"]))
            self.assertEqual(self.js("return document.querySelector('[gobname=id_0]').innerText"), "  a  b ")
            if self.answer == "xhtml":
                self.assertEqual(self.js("return document.body.firstElementChild.id"), "htmlrf_rowframe")
            box = chromium.find_element(By.CSS_SELECTOR, "[gobname=id_3]")
            bottom = lambda element: element.rect["y"] + element.rect["height"]
            self.assertLessEqual(bottom(box), bottom(box.find_element(By.XPATH, "..")))

    def test_objects_lie_over_those_before_them(self):
        for self.answer in "xhtml", "xmlweb":
            self.open(f"""release 25; rowframe(units=1) detail(height=24) {self.TABLE} column(band=detail id=1 name=below {at(10, 50)})
                rectangle(band=detail name=cover brush.color="255" x="30" y="2" width="50" height="20") column(band=detail id=2 name=above {at(60, 50)})""")
            seen = self.js("""let left = document.getElementById("htmlrf_rowframe").getBoundingClientRect(), at = x =>
                document.elementFromPoint(left.x + x, left.y + 8).getAttribute("gobname"); return [at(15), at(40), at(70)]""")
            self.assertEqual(seen, ["below", "cover", "above"], self.answer)

    def test_no_grid_line_cuts_a_heading_of_a_crosstab(self):
        subprocess.run([sys.executable, SOURCES / "examples/make_sales.py", FOLDER / "sales.db"], check=True, capture_output=True)
        login = [rowframe.text("SQLite"), rowframe.text(str(FOLDER / "sales.db"))]
        rf.rfTransactionConnect(sales := rf.rfCreateTransaction((ctypes.c_void_p * 8)(*map(ctypes.addressof, login))))
        self.addCleanup(rf.rfFreeTransaction, sales)
        self.transaction = sales
        for self.answer in "xhtml", "xmlweb":
            self.open((SOURCES / "examples/crosstab.srf").read_text())
            cut = self.js("""let lines = [...document.querySelectorAll("[class*=_vr]")].map(each => each.getBoundingClientRect());
                return Object.fromEntries([...document.querySelectorAll("[gobname]")].map(each => [each.textContent.trim(), each.getBoundingClientRect()])
                    .map(([text, box]) => [text, lines.some(line => line.left > box.left + 4 && line.left < box.right - 4 && line.top < box.bottom && line.bottom > box.top)]))""")
            self.assertEqual([cut[text] for text in ("First half", "Second half", "Q1", "Monitor")], [False] * 4)

    def test_a_nested_report_grows_its_band_and_moves_what_is_below(self):
        (FOLDER / "lines.srf").write_text(f"""release 25; rowframe(units=2) detail(height=250)
            table(column=(type=long name=line dbname="id") retrieve="select id from orders where id <= :last" arguments=(("last", number)))
            column(band=detail id=1 {at(0, 900, 0, 200)})""")
        for self.answer in ("xhtml", "xmlweb"):
            self.open(f"""release 25; rowframe(units=1) detail(height=44 height.autosize=yes) {self.TABLE}
                report(band=detail name=lines dataobject="lines" x="0" y="0" width="100" height="20" height.autosize=yes
                       nest_arguments=(("id")))
                column(band=detail id=1 tabsequence=10 {at(0, 50, 22)})""")
            boxes = self.js("return ['lines_2_detail_2', 'detail_2', 'detail_3'].map(id => document.getElementById('htmlrf_' + id))"
                            ".concat(document.querySelector('#htmlrf_detail_2 > [gobname=id]')).map(each => each.getBoundingClientRect())")
            last_line, band, next_band, below = boxes
            self.assertAlmostEqual(last_line["bottom"] - band["top"], 72, delta=1)
            self.assertLessEqual(last_line["bottom"], below["top"])
            self.assertLessEqual(below["bottom"], band["bottom"])
            self.assertAlmostEqual(band["bottom"], next_band["top"], delta=1)

    def test_every_row_has_its_hairline(self):
        self.transaction = None
        for units, height, pixel in (1, 21, 1), (2, 213, 10), (2, 207, 10), (3, 501, 26):
            for self.answer in "html", "xhtml", "xmlweb":
                self.make(f"""release 25; rowframe(units={units}) detail(height={height}) table(column=(type=long name=n dbname="n"))
                    line(band=detail x1="0" y1="{height - pixel}" x2="{20 * height}" y2="{height - pixel}" pen.width="1" pen.style="0") data({"1," * 40})""")
                self.show(self.report.Describe("rowframe.data." + self.answer))
                top = self.js("return document.querySelector('hr').parentNode.getBoundingClientRect().top")
                picture = chromium.execute_cdp_cmd("Page.captureScreenshot", {"captureBeyondViewport": True, "clip": {"x": 30, "y": top, "width": 1, "height": 900, "scale": 1}})
                dark = chromium.execute_async_script("""let image = new Image(), done = arguments[1];
                    image.onload = () => {
                        let canvas = Object.assign(document.createElement('canvas'), {width: 1, height: 900}).getContext('2d');
                        canvas.drawImage(image, 0, 0);
                        done([...canvas.getImageData(0, 0, 1, 900).data].filter((_, index) => index % 4 == 0).map(red => red < 128));
                    };
                    image.src = 'data:image/png;base64,' + arguments[0];""", picture["data"])
                with self.subTest((units, height, self.answer)):
                    self.assertEqual(sum(now and not before for before, now in zip([False, *dark], dark)), 40)

    def test_rows_of_other_heights_keep_their_order(self):
        for group in "", f"""group(level=1 header.height=20 trailer.height=20 by=("town")) column(band=header.1 id=2 {at(0, 50, 0)})
                              column(band=trailer.1 id=2 {at(0, 50, 0)})""":
            seen = []
            for self.answer in ("xhtml", "xmlweb"):
                self.open(f"""release 25; rowframe(units=1) header(height=20) detail(height=20 height.autosize=yes) summary(height=20) footer(height=20)
                    table(column=(type=long name=id dbname="id") column=(type=long name=town dbname="town") column=(type=char(99) name=note dbname="note")
                        retrieve="select id, (id + 2) / 3, substr('a note that wraps over several lines of text', 1, id % 3 * 20) from orders order by id")
                    text(band=header name=head text="Head" {at(0, 50, 0)}) text(band=summary name=sum text="Sum" {at(0, 50, 0)})
                    text(band=footer name=foot text="Foot" {at(0, 50, 0)}) column(band=detail id=3 height.autosize=yes {at(60, 60, 0)}) {group}""")
                seen.append(self.js("""return Array.from(document.querySelectorAll("[id^=htmlrf_][bandid]")).map(each =>
                    [Math.round(each.getBoundingClientRect().top), each.id]).sort((a, b) => a[0] - b[0])"""))
            self.assertEqual(len({top for top, _ in seen[0]}), 16 if group else 10)
            self.assertEqual(*seen)

    def test_a_nested_report_has_a_client_object_whose_posts_are_those_of_the_page(self):
        (FOLDER / "parts.srf").write_text(f"""release 25; rowframe(units=1) detail(height=20)
            table(column=(type=long name=part dbname="id") column=(type=char(1) name=size dbname="size" values="Small~tS/Large~tL/"))
            column(band=detail id=1 {at(0, 50, 0)}) column(band=detail id=2 radiobuttons.columns=2 {at(60, 150, 0)}) data(1, "S", 2, "L")""".replace("~t", "\t"))
        for self.answer in ("xhtml", "xmlweb"):
            self.open(f"""release 25; rowframe(units=1 htmlrf=yes) detail(height=44 height.autosize=yes) {self.TABLE}
                report(band=detail name=parts dataobject="parts" x="0" y="0" width="300" height="20" height.autosize=yes)""")
            self.js("window.heard = []; htmlrf_parts_1_Clicked = (...details) => { heard.push(details); };")
            chromium.find_elements(By.CSS_SELECTOR, "[rf=htmlrf_parts_1][gobname=part]")[1].click()
            self.assertEqual(self.js("return heard"), [[2, "part"]])
            self.assertEqual(len(chromium.find_elements(By.CSS_SELECTOR, ".parts_1_band_0 :checked, .parts_1_band_1 :checked")), 2)
            self.assertEqual(self.posting(lambda: self.js("htmlrf_parts_1.ScrollNextPage()")), 0)

    def test_what_slides_stays_clear_of_a_nested_tree(self):
        self.answer = "xhtml"
        (FOLDER / "folded.srf").write_text(f"""release 25; rowframe(units=1 processing=8) detail(height=24) {self.TABLE}
            tree(type=1 defaultexpandtolevel=1) group(level=1 header.height=24 trailer.height=0 by=("town"))
            column(band=header.1 id=2 {at(20, 50)}) column(band=detail id=1 {at(40, 50)})""")
        self.open(f"""release 25; rowframe(units=1) detail(height=44 height.autosize=yes) {self.TABLE}
            report(band=detail name=tree dataobject="folded" x="0" y="0" width="100" height="20" height.autosize=yes)
            text(band=detail name=after text="After" slideup=directlyabove {at(0, 50, 22)})""")
        tree, after = (chromium.find_element(By.CLASS_NAME, "htmlrf_%s_0" % name).rect for name in ("tree", "after"))
        self.assertEqual(tree["height"], 240)
        self.assertGreaterEqual(after["y"], tree["y"] + tree["height"])


class XhtmlFeatures(Published):
    answer = "xhtml"

    def test_a_report_from_right_to_left_is_placed_by_its_right_edge(self):
        self.make(ORDERS)
        self.report.SetRightToLeft(1)
        self.show(self.page())
        frame = chromium.find_element(By.ID, "htmlrf_rowframe").rect
        name = self.field("name_0").rect
        self.assertAlmostEqual(frame["x"] + frame["width"] - name["x"] - name["width"], 36, delta=1)
        self.assertLess(self.field("price_0").rect["x"], name["x"])

    def test_a_band_without_height_has_its_objects_for_scripts_only(self):
        flat = ORDERS.replace("header(height=24)", "header(height=0)")
        titles = lambda: chromium.find_elements(By.CSS_SELECTOR, "[gobname=title]")
        self.open(flat)
        self.assertEqual([(each.get_property("textContent"), each.is_displayed()) for each in titles()], [("Orders", False)])
        self.assertEqual(*(chromium.find_element(By.ID, "htmlrf_" + id).rect["y"] for id in ("rowframe", "detail_0")))
        self.settings += "rowframe.htmlgen.rendergobsinzeroheightband=no"
        self.open(flat)
        self.assertEqual(titles(), [])

    def test_the_foreground_lies_over_the_page(self):
        self.settings += "rowframe.htmlgen.renderforeground=yes"
        self.open(ORDERS + f'text(band=foreground name=over text="Over {{1}}" {at(7, 90, 40)})')
        over, frame = chromium.find_element(By.CSS_SELECTOR, "[gobname=over]"), chromium.find_element(By.ID, "htmlrf_rowframe")
        self.assertEqual(over.text, "Over {1}")
        self.assertEqual([over.rect[side] - frame.rect[side] for side in "xy"], [7, 40])

    def test_numbers_are_typed_as_the_host_has_them_shown(self):
        self.make(ORDERS)
        self.report.SetOutputLocale("de_DE")
        self.show(self.page())
        self.type("price_1", "1.012,5")
        self.assertEqual((self.value("price_0"), self.value("price_1")), ("2,50", "1.012,50"))
        self.press("update")
        self.assertEqual(self.select("select price from orders where id = 2"), [(1012.5,)])

    def test_criteria_narrow_and_sort_the_rows(self):
        self.settings += "rowframe.htmlgen.querymoderendering=yes"
        self.open(ORDERS.replace('protect="0\tif(isrownew(),0,1)"', "").replace(" order by id", ""))
        self.press("order")
        Select(self.field("id_0")).select_by_visible_text("Descending")
        self.type("id_1", "in (2, 5, 6)")
        self.type("name_1", "not like %5")
        self.press("query")
        self.assertEqual((self.press("retrieve"), self.ids()), (2, ["6", "2"]))

    def test_an_old_browser_edits_and_marks_the_current_row(self):
        self.browser = MSIE6
        self.settings += "rowframe.htmlgen.dynamiceventhook=yes"
        self.make(ORDERS)
        self.report.SetRowFocusIndicator(None, 1)
        self.show(self.page())
        self.type("amount_2", "8")
        self.assertEqual(self.value("total_2"), "$20.00")
        self.assertEqual(*(chromium.find_element(By.ID, "htmlrf_" + id).rect["y"] for id in ("rowfocusindicator_top", "detail_2")))

    def test_a_page_without_script_shows_its_rows(self):
        self.settings += "rowframe.htmlgen.generatejavascript='0'"
        self.open(ORDERS)
        self.assertIn("Item 2", self.js("return document.body.innerText"))


class XmlFeatures(XhtmlFeatures):
    answer = "xmlweb"


class TwoProcesses(unittest.TestCase):
    PUBLISHER = """if True:
        import pathlib, re, sys
        library, sources, folder, name, definition, settings = sys.argv[1:]
        sys.path.insert(0, sources + "/examples")
        import rowframe
        report = rowframe.Library(pathlib.Path(library), pathlib.Path(sources, "include")).open(definition)
        assert not report.Modify(settings)
        print(flush=True)
        input()
        for _ in range(100):
            page = report.Describe("rowframe.data.xmlweb")
            texts = {file: pathlib.Path(folder, file).read_text() for file in re.findall('"/(files/[^"]*)"', page)}
            assert len(texts) == 5 and all(texts.values()), texts.keys()
            assert re.findall("Owner.", "".join(texts.values())) == [name] * 4
        """

    def test_neither_gets_the_rows_of_the_other(self):
        def start(name):
            definition = f"""release 25; rowframe(units=1 htmlrf=yes) detail(height=24) htmlgen(pageSize="2")
                table(column=(type=char(9) name=name dbname="name")) column(band=detail id=1 tabsequence=10 {at(0, 90)})
                data("{name}", "{name}", "{name}")"""
            return subprocess.Popen([sys.executable, "-B", "-c", self.PUBLISHER, LIBRARY, SOURCES, FOLDER, name, definition, PUBLISHING],
                                    stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True)

        before = set(FOLDER.glob("files/*.xml"))
        with start("OwnerA") as one, start("OwnerB") as other:
            one.stdout.readline(), other.stdout.readline()
            for each in one, other:
                print(file=each.stdin, flush=True)
            self.assertEqual((one.wait(), other.wait()), (0, 0))
        self.assertEqual(len(set(FOLDER.glob("files/*.xml")) - before), 2)


unittest.main()
