"""The script's functions and formats give the engine's results: both compute the same fields from the same rows."""
import itertools
import math
import re
import subprocess
import unittest
from datetime import datetime, timedelta

from browser import *

COLUMNS = {"n": "number", "m": "decimal(3)", "k": "long", "s": "char(60)", "u": "char(60)", "d": "date", "t": "time", "w": "datetime"}
ROWS = """1234.565, 1.150, 3, "hello big  World ", "Zoë Ångström", 2024-02-29, 13:05:09.012345, 1999-12-31 23:59:59,
    -0.004, -2.675, -1, " 1,234.50", "1234.5", 2023-01-01, 00:00:00, 2024-01-31 00:00:00,
    0, 0, 0, "", "", 1900-01-01, 12:00:00, 2000-02-29 12:30:00,
    999.995, 100000.1, 7, "2/29/2024 1:05 pm", "ΟΔΟΣ ΟΔΥΣΣΕΑΣ", 9999-12-31, 23:59:59, 2024-07-04 01:02:03,
    -8, 0.1, 2, "(12)", "co-op", 2021-10-10, 07:00:00, 2021-10-10 07:00:00,
    1e22, 12.5, 170, "ß 50%", "Straße", 2000-01-01, 01:01:01, 2000-01-01 00:00:01,
    0.00000001234, 0.001, 1, "Feb 3, 21", "coop", 2000-01-01, 01:01:01, 2000-01-01 00:00:01,
    1.21, 1.1, 2, "éclair", "e", 2024-12-30, 23:59:59.999999, 2024-12-30 18:00:00,
    null, null, null, null, null, null, null, null"""
EXPRESSIONS = """relativedate(today(), k); n + k - 1; n * 2; n / k; -n; n ^ 2; n ^ (1 / 3); mod(k, 2); m * k; m + 0.2d; m - 100000d; mod(m, 0.05d); abs(m)
    round(n, 2); round(m, 2); truncate(n, 1); truncate(k + 1.35, 2); int(n); ceiling(n); sign(n); sqrt(n); fact(k); logten(abs(k) + 1); pi(k); rgb(k, 2, 3)
    if(n > 0, 'up', 'down'); if(isnull(n / k), 1, 0); n between 0 and 1000; k in (1, 2, n); not k in (3); isnull(k) or k in (7)
    n > 0 and k > 0 and m > 0; s = 'hello big  World'; s > 'Hello'; s <> upper(s); s like '%b_g%'; s like '%!%' escape '!'
    match(s, '^[a-z]+ .*d $'); match(s, '(12)'); isnumber(s); isdate(s); istime(s); number(s); real(s); long(s); integer(s); dec(s)
    s + n; k + s + d; s + w; left(s, k); right(s, k); mid(s, k); mid(s, k, 4); replace(s, k, 2, '*'); pos(s, 'l'); pos(s, 'o', k)
    pos(s, ''); lastpos(s, 'l'); lastpos(s, 'l', k); len(s); asc(s); char(k + 64); fill(s, k); '[' + space(k) + ']'; upper(s); lower(s)
    wordcap(s); '[' + trim(s) + lefttrim(s) + righttrim(s) + ']'; string(n); string(m); string(d); string(w); string(t)
    string(n, '0.0;(0.0);zero;none'); string(d, 'yyyy'); string(s, '@-@'); string(k > 2); string(n > 0, '0.0') + (k > 2); year(d) + month(d) + day(d); hour(t) + minute(w) + second(t)
    match(u, 'n$'); match(u, '.?o+p$'); match(u, '[^a-z-]'); match(u, ''); match(u, 'o*?'); match(s, '[]%(]'); match(s, '^$'); match(s, '0$a'); match('*', u + '?*'); match(s, '1\\\\,')
    dayname(d); daynumber(d); daysafter(d, w); secondsafter(t, time(w)); relativedate(d, k); relativedate(w, -400); relativetime(t, k)
    date(s); time(s); datetime(s); date(w); date(2024, k, 31); datetime(d, t); d > w; d = date(w); t < 12:00:00
    d between 2021-01-01 and 2024-02-29; d in (2023-01-01, 2021-10-10); getrow() + rowcount() + k; c1 * 2; c0; string(c0); d = today()
    if(isnull(d), today(), d); string(if(k > 1, today(), d)); string(today(), 'yyyy-mm-dd') + k; if(k > 1, string(today(), '[general]'), s); s + today(); if(k > 1, s > '', n > 0); if(isrownew(), 0, k)"""
FORMATS = {
    "n": """[general]|0|0.00|#,##0.00|#,###|#.##|$#,##0.00;($#,##0.00)|0.0;[red]-0.0;'nil';'none'|0%|0.00E+00|##0.0e-0|000-0000|'No.' 0\\x
            |[currency]|General|yyyy|.0#|0.0 "a;b"|[blue]0""",
    "m": "0.00|#,##0.0|[general]|[currency]",
    "s": "[general]|(@@@) @@-@|@;'no text'|'fixed'|0.00",
    "d": "[general]|[shortdate]|[longdate]|d.m.yy|dd mmm yyyy|dddd, mmmm d;'no date'|ddd|yyyy-mm-dd hh:mm|#,##0",
    "t": "[time]|h:mm am/pm|hh:mm:ss.fff|h A/P|mm:ss.000000|h:m:s",
    "w": "[general]|[shortdate] [time]|yyyy-mm-ddThh:mm:ss|m/d h:mm AM/PM|qqq",
}
CASES = [(each.strip(), "[general]") for line in EXPRESSIONS.replace(";(", "\0(").replace(";z", "\0z").replace(";n", "\0n").splitlines()
         for each in (part.replace("\0", ";") for part in line.split(";"))]
CASES += [(column, each.strip()) for column, formats in FORMATS.items() for each in formats.split("|")]


# What stands for an operand of each type, in calls of the operation table.
OPERANDS = {"n": "kn", "N": "nmk", "m": "m", "s": "su", "d": "dw", "t": "t", "T": "tw", "x": "nsd",
            "b": ["k > 0", "s = u", "isnull(t)"]}


def calls(name, letters, usage):
    """Three calls of an operation, each with other columns."""
    required, optional = (letters + "|").split("|")[:2]
    for turn, count in itertools.product(range(3), {len(required), len(required + optional)}):
        types = (required + optional)[:count].replace("xx", "nN")  # the branches of a choice are alike
        operands = [OPERANDS[letter][(turn + place) % len(OPERANDS[letter])] for place, letter in enumerate(types)]
        if usage.endswith("for range"):
            yield f"{name}({', '.join(operands * 2 + ['1']) if 'place' in usage else operands[0]} for all)"
        elif usage == "column":
            yield f"{name}({operands[0]})"
        elif "when" in usage:
            yield f"case({operands[0]} when {operands[0]} then 'same' else 'other')"
        elif re.match("[^a-z]|and|or$", name):
            yield f"{operands[0]} {name} {operands[1]}"
        elif name == "not":
            yield f"not {operands[0]}"
        elif name in ("in", "like", "between"):
            yield f"{operands[0]} {name} " + {"in": "({})", "like": "{}", "between": "{} and {}"}[name].format(*operands[1:])
        elif operands:
            yield f"{name}({', '.join(operands)})"
        else:  # fields without a column never change
            yield f"if(isnull(k), {name}(), {name}())"


def is_same(case, row, engine, script):
    """Where doubles are added up, what lies behind their first 15 digits says nothing."""
    if engine == script:
        return True
    try:
        if re.search("now|today|c0", case[0]):  # the clock goes on meanwhile
            form = "%m/%d/%Y %H:%M:%S" if "/" in engine else "%H:%M:%S"
            return abs(datetime.strptime(engine, form) - datetime.strptime(script, form)) < timedelta(minutes=1)
        return math.isclose(float(engine), float(script), rel_tol=1e-14, abs_tol=1e-15)
    except (TypeError, ValueError):
        return False


class SameAsEngine(BrowserTest):
    """The browser stands in another country than the server."""

    @classmethod
    def setUpClass(cls):
        chromium.execute_cdp_cmd("Emulation.setTimezoneOverride", {"timezoneId": "Pacific/Kiritimati"})
        chromium.execute_cdp_cmd("Emulation.setLocaleOverride", {"locale": "tr_TR"})

    def results(self, cases, locale=None):
        """What engine and script make of each case in each row; of the script "server" where it has none."""
        box = 'x="0" y="0" width="300" height="20" font.height="-9"'
        self.definition = "\n".join([
            "release 25; rowframe(units=1 htmlrf=yes) detail(height=20) table(",
            *(f'column=(type={type} name={name} dbname="{name}")' for name, type in COLUMNS.items()), ")",
            f"column(band=detail id=1 tabsequence=10 {box})",
            *(f"compute(band=detail name=c{index} expression={quoted(expression)} format={quoted(format)} {box})"
              for index, (expression, format) in enumerate(cases)), f"data({ROWS})"])
        self.load()
        if locale:
            self.report.SetOutputLocale(locale)
        self.show(self.page())
        results = self.js("""return [...document.querySelectorAll('[gobname^=c]')].map(field => {
            var gob = htmlrf.gobs[field.getAttribute('gobname')], exprCtx = htmlrf.contextOf(+field.getAttribute('rowno'));
            return [+field.getAttribute('gobname').slice(1), exprCtx.row, field.value,
                    gob ? gob.textOf(gob.compute(exprCtx), exprCtx) : 'server'];
        })""")
        self.assertEqual(len(results), len(cases) * len(ROWS.splitlines()))
        return [(cases[case], row, engine, script) for case, row, engine, script in results]

    def compare(self, cases, locale=None):
        different = ["%s in row %d: engine %r, script %r" % result for result in self.results(cases, locale) if not is_same(*result)]
        self.assertFalse(different, "\n".join(different))

    def test_all_of_the_operation_table(self):
        operations = subprocess.check_output([LIBRARY.parent / "reference", "operations"], text=True).splitlines()
        cases = {"browser": set(), "server": set()}
        for name, letters, usage, place in (line.split("\t") for line in operations):
            if letters == "|n":  # of another row
                cases["server"].update((call, "[general]") for call in calls(name, "n", usage))
                letters = ""
            if name != "bitmap" and "p" not in letters:  # these show pictures
                cases[place].update((call, "[general]") for call in calls(name, letters, usage))
        self.compare(sorted(cases["browser"]))
        self.assertEqual({script for *ignored, script in self.results(sorted(cases["server"]))}, {"server"})

    def test_a_rule_refuses_nothing_that_the_engine_takes(self):
        self.open("""release 25; rowframe(units=1 htmlrf=yes) detail(height=20) table(
            column=(type=char(9) name=a dbname="a" validation="gettext() <> min(b for all)")
            column=(type=char(9) name=b dbname="b" validation="gettext() <> 'Bern'" validationmsg="'not ' + min(b for all)"))
            column(band=detail id=1 tabsequence=10 x="0" y="0" width="99" height="20")
            column(band=detail id=2 tabsequence=20 x="0" y="0" width="99" height="20") data("Chur", "Basel")""")
        told = self.js("return ['a', 'b'].map(name => htmlrf.convert(htmlrf.gobs[name], 0, 'Bern').message || 'taken')")
        self.assertEqual(told, ["taken", "Item 'Bern' does not pass the validation test."])

    def test_a_format_that_only_the_server_knows_stays_with_what_it_shows(self):
        self.open("""release 25; rowframe(units=1 htmlrf=yes) detail(height=20) table(column=(type=number update=yes name=x dbname="x"))
            column(band=detail id=1 tabsequence=10 x="0" y="0" width="99" height="20" format="0.00~tif(min(x for all) > 0, '0.000', '0.0')")
            compute(band=detail name=c expression="x" x="99" y="0" width="99" height="20" format="0.00~tif(min(x for all) > 0, '0.000', '0.0')")
            data(1, 2)""")
        self.type("x_0", "5")
        self.field("x_1").click()
        self.field("x_0").click()
        self.assertEqual(self.value("x_1"), "2.000")
        self.assertEqual(self.js("return [...document.querySelectorAll('[gobname=c]')].map(field => field.textContent)"),
                         ["1.000 before the change", "2.000"])

    def test_expressions_and_formats(self):
        self.compare(CASES)

    def test_formats_of_another_region(self):
        self.compare([case for case in CASES if case[0] in COLUMNS], "de_DE")

    def test_numbers_in_texts_of_other_regions(self):
        texts = ("999.125", " -1250.00", "12,5", "12,345", "12 pieces", "1.250 kg", "1 250 kg", "1,5 kg", "5-7 boxes", "2 500 ml", "5 100 W", "12.05.2026", "1.5em", "-3-4", "--3 x", "e5 x", ".5 kg", "1.250-1.300 m", "(12) x",
                 "50 % less", "1e3x", "2024-02-29", "12.", "-", "x 12", "1.234.567,5 m", "1,234,567.5 m")
        for region in "pl_PL", "de_DE", "en_US", "de_CH":
            self.compare([(f"{name}(if(k > 0, '{text}', ''))", "[general]") for text in texts
                          for name in ("number", "real", "dec", "long", "integer", "isnumber")], region)

    def test_a_rule_reads_the_number_that_the_column_takes(self):
        self.definition = """release 25; rowframe(units=1 htmlrf=yes) detail(height=20) table(
            column=(type=long update=yes name=a dbname="a" validation="number(gettext()) <= 100"))
            column(band=detail id=1 tabsequence=10 x="0" y="0" width="99" height="20") data(7)"""
        self.load()
        self.report.SetOutputLocale("pt_PT")
        self.show(self.page())
        taken = self.js("return ['2.000', '2000', '99'].map(text => !htmlrf.convert(htmlrf.gobs.a, 0, text).message)")
        self.assertEqual(taken, [False, False, True])

    def test_a_number_too_large_for_its_column_is_refused_by_both(self):
        types = "number", "real", "decimal(2)", "long", "ulong"
        texts = "1e32", "1e33", "-3e38", "1e39", "1e309", "-1", "2147483647", "2147483648", "-2147483648", "-2147483649", "4294967296"
        self.open("\n".join([
            "release 25; rowframe(units=1 htmlrf=yes) detail(height=20) table(",
            *(f'column=(type={type} name=c{index} dbname="c{index}")' for index, type in enumerate(types)), ")",
            *(f'column(band=detail id={index + 1} tabsequence=10 x="0" y="0" width="99" height="20")' for index in range(len(types))),
            f"data({', '.join('0' * len(types))})"]))
        for index, type in enumerate(types):
            for text in texts:
                taken = self.js("return !htmlrf.convert(htmlrf.gobs['c' + arguments[0]], 0, arguments[1]).message", index, text)
                result = self.report.SetHTMLAction("", f"(htmlrf 0)(0 )((ModifyRow 0 () (({index + 1} 0 '{text}'))))")
                self.assertEqual(taken, result == 0, (type, text))

    def test_a_criterion_is_taken_by_both_or_by_none(self):
        types = "long", "number", "char(40)", "date"
        plain = """5| 5 |-5|+5|- 5|.5|5.|1.5|1,5|1.2.3|.|-|1e3|1e|1e+|$5|5%|(5)|null|NULL|nullx|:id|: id|:1|abc|a b|'5'|"5"|'5|'a'b|'a' |'it~'s'
            |~|'~'|'a~'|2024-02-29|1 and 4|1 or 4|between 1 and 4|(1, 2)|!|!5|<|<<5|=>5|==5|>=|like|like5|liked|likes it|in|inn|india|not|nothing|not 5|not abc|and|or|order|android""".split("|")
        texts = [prefix + text.strip("\n") for text in plain
                 for prefix in ("", "=", "> ", "<>", " <= ", "like ", "LIKE", "not like ", "not  like", "not ", "and ", "or ", "or>", "and like ", "or not ", "or in ")]
        texts += """>1 and <4|>1 and |in (1, 2)|in(1,2)|IN ( 1 ,-2 )|in (1,)|in ()|in 1|in (1) x|in (1 2)|in (a, b)|in (a b)|in ('a b', "c")|in ('a'b)|in (1.5, 1e3)
            |in (1,5)|in (1.2.3)|in (null)|in (:id)|in (a-b)|in (a_1, b2)|in ('~'')|in ('a''b')|'a''b'|'a'' b|in (a|not in (1)|not in a|is null|IS  not null|is nullx|is not|or in (1, 2)|or (in 1)|and and 5|or or|and or 5""".replace("\n", "").split("|")
        self.make_database("create table t (c0, c1, c2, c3)")
        self.definition = "\n".join([
            "release 25; rowframe(units=1 htmlrf=yes) detail(height=20) table(",
            *(f'column=(type={type} name=c{index} dbname="c{index}")' for index, type in enumerate(types)),
            'retrieve="select c0, c1, c2, c3 from t where c0 <> :id" arguments=(("id", number)))',
            *(f'column(band=detail id={index + 1} tabsequence=10 x="0" y="0" width="99" height="20")' for index in range(len(types)))])
        transaction, self.transaction = self.transaction, None
        self.load()
        self.report.SetTransaction(transaction)
        self.modify("rowframe.querymode=yes")
        different = []
        for other, (index, type) in itertools.product((0, 2), enumerate(types)):
            self.report.SetHTMLAction("", f"(htmlrf 0)(0 )((Query {other} () ((4 0 'x'))))")
            self.show(self.page())
            taken = self.js("return arguments[1].map(text => !htmlrf.convert(htmlrf.gobs['c' + arguments[0]], 1, text).message)", index, texts)
            for text, isTaken in zip(texts, taken):
                posted = text.replace("~", "~~").replace("'", "~'").replace('"', '~"').replace("<", "~060")
                result = self.report.SetHTMLAction("", f"(htmlrf 0)(0 )((Query 1 () (({index + 1} 0 '{posted}'))))")
                self.report.SetHTMLAction("", f"(htmlrf 0)(0 )((Query 1 () (({index + 1} 1 ))))")
                if isTaken != (result == 0):
                    different.append((other, type, text, "browser" if isTaken else "engine"))
        self.assertFalse(different, "\n".join(map(str, different)))

    def test_rows_as_xml_are_transformed(self):
        self.open('release 25; rowframe(htmlrf=yes) table(column=(type=long name=n dbname="n"))')
        (FOLDER / "rows.xsl").write_text("""<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
            <xsl:output method="html"/><xsl:template match="/"><p><xsl:for-each select="//n">
            <xsl:value-of select="."/></xsl:for-each></p></xsl:template></xsl:stylesheet>""")
        self.assertEqual(self.js("""var place = Object.assign(document.body.appendChild(document.createElement('div')), {id: 'x'});
            var renderer = new XMLRF_RendererClass(htmlrf, 'x', 'x', 0, false, true);
            renderer.rfXML = renderer.loadDocumentString(
                '<r>' + [2, 1, 3].map((n, at) => `<detail at="${at}" row="${at}"><n>${n}</n></detail>`).join('') + '</r>');
            renderer.rfXSLfile = 'rows.xsl';
            return [1, 2].map(() => (renderer.sort('n', 'number'), place.textContent.trim()));"""),
                         ["123", "321"] if self.js("return !!window.XSLTProcessor") else
                         ["This browser cannot show the report: it does not transform XML."] * 2)


unittest.main()
