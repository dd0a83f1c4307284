#!/usr/bin/python3
"""Writes PDFs with the program and reads them back with other people's readers:  pdfs.py PROGRAM [FONT_FOLDER...]

The program sees only the fonts of the set-up, and those of the folders named."""
import os
import re
import sqlite3
import struct
import subprocess
import sys
import tempfile
import unicodedata
import unittest
import unittest.mock
import zlib
from pathlib import Path

PROGRAM = os.path.abspath(sys.argv[1])
FONTS = ["/usr/share/fonts/truetype/dejavu", "/usr/share/fonts/truetype/liberation", *sys.argv[2:]]
TABLE = 'table(column=(type=long name=n dbname="n"))'


def place(x=0, y=0, width=400, height=20, points=9, face="Arial"):
    return f'x="{x}" y="{y}" width="{width}" height="{height}" font.face="{face}" font.height="-{points}"'


def texts(lines, more="", **look):
    """A report of one text below the other."""
    objects = [f'text(band=header name=t{i} text="{line}" {place(10, 30 * i, **look)} {more})' for i, line in enumerate(lines)]
    return f"rowframe(units=1) header(height={30 * len(lines)}) {TABLE} " + " ".join(objects)


EMOJI = "<alias binding='same'><family>emoji</family><prefer><family>Squares</family></prefer></alias>"


def png(width, height, line):
    """A picture of such lines; a point has red, green, blue and how much of the ground it covers."""
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", width, height, 8, 6, 0, 0, 0)) +
            chunk(b"IDAT", zlib.compress((b"\0" + line) * height)) + chunk(b"IEND", b""))


def red_square_font(character):
    """A font like those of colour emoji, with a red picture for one character."""
    picture = png(100, 100, b"\xff\0\0\xff" * 100)
    glyph = struct.pack(">BBbbBI", 100, 100, 0, 85, 100, len(picture)) + picture
    line = struct.pack(">bbB9x", 85, -15, 100)
    name = "Squares".encode("utf-16-be")
    tables = {
        b"CBDT": struct.pack(">I", 0x30000) + glyph,
        b"CBLC": struct.pack(">IIIIII", 0x30000, 1, 56, 24, 1, 0) + line + line + struct.pack(">HHBBBB", 1, 1, 100, 100, 32, 1) +
                 struct.pack(">HHI", 1, 1, 8) + struct.pack(">HHIII", 1, 17, 4, 0, len(glyph)),
        b"cmap": struct.pack(">HHHHI", 0, 1, 3, 10, 12) + struct.pack(">HHIIIIII", 12, 0, 28, 0, 1, ord(character), ord(character), 1),
        b"head": struct.pack(">IIIIHH16x4h5h", 0x10000, 0x10000, 0, 0x5F0F3CF5, 0, 1000, 0, -150, 1000, 850, 0, 8, 2, 0, 0),
        b"hhea": struct.pack(">IhhhH22xH", 0x10000, 850, -150, 0, 1000, 2),
        b"hmtx": struct.pack(">HhHh", 1000, 0, 1000, 0),
        b"maxp": struct.pack(">IH", 0x5000, 2),
        b"name": struct.pack(">9H", 0, 1, 18, 3, 1, 0x409, 1, len(name), 0) + name,
    }
    directory, body = struct.pack(">IH6x", 0x10000, len(tables)), b""
    for tag, data in tables.items():
        directory += tag + struct.pack(">III", 0, 12 + 16 * len(tables) + len(body), len(data))
        body += data + b"\0" * (-len(data) % 4)
    return directory + body


class Pdfs(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        folder = tempfile.TemporaryDirectory()
        cls.addClassCleanup(folder.cleanup)
        os.chdir(folder.name)

    def run_program(self, definition, *options, fonts=(), file="a.pdf"):
        folders = "".join(f"<dir>{os.path.abspath(folder)}</dir>" for folder in [*FONTS, *fonts])
        Path("fonts.conf").write_text(f"<fontconfig>{folders}{EMOJI}<cachedir>{os.getcwd()}/cache</cachedir></fontconfig>")
        Path("a.srf").write_text("release 25; " + definition, encoding="utf-8")
        Path(file).unlink(missing_ok=True)
        environment = dict(os.environ, FONTCONFIG_FILE=os.path.abspath("fonts.conf"), QT_QPA_PLATFORM="offscreen")
        return subprocess.run([PROGRAM, "a.srf", *options, "-o", file], env=environment, capture_output=True, encoding="utf-8")

    def read(self, *command):
        done = subprocess.run(command, capture_output=True, encoding="utf-8", errors="replace")
        complaints = [line for line in done.stderr.splitlines() if line and "ICC support" not in line]
        self.assertEqual((done.returncode, complaints), (0, []), command)
        return done.stdout

    def pages(self, definition, *options, **fonts):
        """The words of each page; what the program said is kept."""
        done = self.run_program(definition, *options, **fonts)
        self.assertEqual(done.returncode, 0, done.stderr)
        self.said = done.stderr.splitlines()
        text = re.sub("[\u202a-\u202c]", "", self.read("pdftotext", "-layout", "a.pdf", "-"))
        return [" ".join(page.split()) for page in text.split("\f")[:-1]]

    def assert_all_readers_accept(self):
        self.read("qpdf", "--check", "a.pdf")
        self.read("pdftoppm", "-r", "20", "a.pdf", "seen")
        self.read("mutool", "draw", "-q", "-r", "20", "-o", "seen.ppm", "a.pdf")
        self.assertEqual(self.read("gs", "-q", "-dNOPAUSE", "-dBATCH", "-dPDFSTOPONWARNING", "-sDEVICE=nullpage", "a.pdf"), "")

    def assert_is_archive(self):
        classes = ":".join(f"/usr/share/java/{name}.jar" for name in (
            "preflight", "pdfbox2", "fontbox2", "xmpbox", "commons-logging", "javax.activation", "jaxb-api"))
        self.assertIn("is a valid PDF/A-1b file",
                      self.read("java", "-cp", classes, "org.apache.pdfbox.preflight.Validator_A1b", "a.pdf"))

    def word_widths(self):
        boxes = re.findall(r'xMin="(.*?)".*xMax="(.*?)".*>(.*)</word>', self.read("pdftotext", "-bbox", "a.pdf", "-"))
        return {word: float(right) - float(left) for left, right, word in boxes}

    def read_aloud(self, definition, *options):
        """What a reader of the accessible level hears: the kind of each element, then its words."""
        self.pages(definition, *options, "--modify", "rowframe.export.pdf.nativepdf.pdfstandard=1")
        self.assert_all_readers_accept()
        self.read("qpdf", "--qdf", "a.pdf", "plain.pdf")
        for content in re.findall(rb"/Contents.*?stream\n(.*?)endstream", Path("plain.pdf").read_bytes(), re.S):
            depth = 0
            for line in content.split(b"\n"):
                depth += line.endswith((b"BMC", b"BDC")) - (line == b"EMC")
                draws = line.endswith((b"re f", b")Tj", b" Do")) or line in (b"f", b"f*", b"S")
                self.assertTrue(depth > 0 or not draws, line)
            self.assertEqual(depth, 0)
        told = self.read("pdfinfo", "-struct-text", "a.pdf")
        return re.sub(r"\s+", " ", re.sub(r' \((?:block|inline)\)|:? *\n */.*|"', "", told)).strip()

    # Reading aloud

    def test_lists_are_heard_as_they_are_read(self):
        rows = "".join(f'"{"North" if i < 60 else "South"}", "item {i}", {i},' for i in range(1, 62))
        heard = self.read_aloud(
            "rowframe(units=1) header(height=60) detail(height=16) footer(height=20) "
            'table(column=(type=char(9) name=region dbname="a") column=(type=char(9) name=item dbname="b") '
            'column=(type=long name=n dbname="c")) '
            f'group(level=1 by=("region") header.height=20 trailer.height=0) summary(height=20) '
            f'text(band=header text="Item" {place(y=40, width=90)}) text(band=header text="Pieces" {place(100, 40, 90)}) '
            f'text(band=header name=t text="Stock" {place(points=16, height=30)}) '
            f"column(band=header.1 id=1 {place(width=90)}) column(band=detail id=3 {place(100, width=90, height=16)}) "
            f"column(band=detail id=2 {place(width=90, height=16)}) "
            f'compute(band=footer expression="page()" {place(width=90)}) '
            f'compute(band=summary expression="sum(n for all)" {place(100, width=90)}) data({rows})')
        items = [f"TR TD item {i} TD {i}" for i in range(1, 62)]
        self.assertEqual(heard, " ".join(["Document H1 Stock Table TR TH Item TH Pieces", "TR TD North TD", *items[:59],
                                          "TR TD South TD", *items[59:], "TR TD TD 1891 P 1"]))
        self.assertIn("Title:           Stock\n", self.read("pdfinfo", "a.pdf"))

    def test_each_invoice_has_a_table_of_its_own(self):
        heard = self.read_aloud(
            "rowframe(units=1) header(height=30) detail(height=16) "
            'table(column=(type=char(9) name=who dbname="a") column=(type=char(9) name=item dbname="b") '
            'column=(type=long name=n dbname="c")) group(level=1 by=("who") header.height=50 trailer.height=40) '
            'group(level=2 by=("who") header.height=20 trailer.height=0) '
            f'text(band=header text="Mill Lane" {place(points=16, height=30)}) '
            f'text(band=header.1 text="By post" {place(width=90)}) column(band=header.1 id=1 {place(y=20, points=12, height=30)}) '
            f'text(band=header.2 text="Item" {place(width=90)}) text(band=header.2 text="Pieces" {place(100, width=90)}) '
            f"column(band=detail id=2 {place(width=90, height=16)}) column(band=detail id=3 {place(100, width=90, height=16)}) "
            f'text(band=trailer.1 text="Net" {place(width=90)}) compute(band=trailer.1 expression="sum(n for group 1)" '
            f'{place(100, width=90)}) text(band=trailer.1 text="Thank you" {place(y=20, width=190)}) '
            'data("Ann", "lamp", 1, "Ann", "desk", 2, "Ben", "chair", 3)')
        self.assertEqual(heard, "Document H1 Mill Lane " + " ".join(
            f"P By post H2 {who} Table TR TH Item TH Pieces {rows} TR TD Net TD 3 TR TD Thank you"
            for who, rows in (("Ann", "TR TD lamp TD 1 TR TD desk TD 2"), ("Ben", "TR TD chair TD 3"))))

    def test_all_that_is_seen_is_heard(self):
        Path("a.ppm").write_bytes(b"P6 1 1 255 abc")
        Path("inner.srf").write_text('release 25; rowframe(units=1) header(height=20) detail(height=16) table(column=(type=char(9) '
                                     'name=a dbname="a") column=(type=long name=b dbname="b")) '
                                     f'text(band=header text="Item" {place(width=90)}) text(band=header text="Pieces" {place(100, 0, 90)}) '
                                     f'column(band=detail id=1 {place(width=90)}) column(band=detail id=2 {place(100, 0, 90)}) data("Lamp", 3)')
        heard = self.read_aloud(
            "rowframe(units=1) header(height=60) detail(height=120) table(column=(type=char(9) name=who dbname=\"a\") "
            'column=(type=char(1) name=paid dbname="b")) group(level=1 by=("who") header.height=0 trailer.height=0 newpage=yes) '
            f'text(band=header text="Account" {place(points=14, width=90)}) column(band=header id=1 {place(200, 0, 90)}) '
            f'bitmap(band=header filename="a.ppm" accessiblename="The shop" x="300" y="0" width="40" height="20") '
            f'bitmap(band=header filename="a.ppm" x="350" y="0" width="40" height="20") '
            f'report(band=detail name=r dataobject="inner" x="0" y="60" width="250" height="50") '
            f'column(band=detail id=2 checkbox.text="Paid" checkbox.on="Y" checkbox.off="N" {place(200, 0, 90)}) '
            f'text(band=detail text="Words that go on in the next line" {place(width=90, height=50)}) data("Ann", "Y", "Ben", "N")')
        self.assertEqual(heard, "Document " + " ".join(
            f"H1 Account P {who} Figure Sect P Words that go on in the next line P Paid Sect Table TR TH Item TH Pieces "
            "TR TD Lamp TD 3" for who in ("Ann", "Ben")))
        words = [bytes.fromhex(code).decode("utf-16") for code in
                 re.findall("/(?:Alt|ActualText) *<(.*?)>", Path("plain.pdf").read_text("latin-1"))]
        self.assertCountEqual(words, ["The shop", "\u2611 Paid", "The shop", "\u2610 Paid"])

    def test_a_value_is_heard_behind_its_label_and_a_blank_one_leaves_it_alone(self):
        labels = "".join(f'text(band=detail text="{word}:" {place(x, y, width=60)}) column(band=detail id={n} {place(*at, width=90)})'
                         for n, word, x, y, *at in ((1, "Name", 0, 0, 70, 0), (2, "Town", 0, 20, 70, 20),
                                                    (3, "Street", 0, 50, 0, 70), (4, "Phone", 200, 50, 200, 70)))
        columns = "".join(f'column=(type=char(9) name={name} dbname="{name}") ' for name in "abcd")
        heard = self.read_aloud(f'rowframe(units=1) detail(height=100) table({columns}) {labels} data("Ann", null, "Am Wall", "7 11")')
        self.assertEqual(heard, "Document Sect P Name: Span Ann P Town: P Street: Span Am Wall P Phone: Span 7 11")

    def test_the_lines_of_a_crosstab_have_headings_too(self):
        with sqlite3.connect("lines.db") as database:
            database.execute("create table sale (land varchar(9), year integer, n integer)")
            database.executemany("insert into sale values (?, ?, ?)", [("Peru", 2025, 3), ("Peru", 2026, 4), ("Togo", 2026, 5)])
        subprocess.run([PROGRAM, "--db", "lines.db", "--select", "select * from sale", "--style", "crosstab", "--total", "n", "-o", "a.pdf", "-o", "a.html",
                        "--modify", "rowframe.export.pdf.nativepdf.pdfstandard=1"], check=True, capture_output=True,
                       env=dict(os.environ, QT_QPA_PLATFORM="offscreen"))
        lines = ["Peru", "Togo", "Grand Total"]
        self.assertEqual(re.findall(r'/Scope /Row\s+"(.*?)"', self.read("pdfinfo", "-struct-text", "a.pdf")), lines)
        cells = re.findall("<TD[^>]* ROLE=rowheader.*?</TD>", Path("a.html").read_text("utf-8"), re.S)
        self.assertEqual([re.sub("<.*?>", "", cell).strip() for cell in cells], lines)

    def test_a_chart_tells_its_values_on_pages_too(self):
        chart = ('rowframe(units=1 processing=3) detail(height=0) table(column=(type=char(9) name=place dbname="place") '
                 'column=(type=long name=n dbname="n")) data("North", 120, "South", null) graph(band=background name=chart '
                 'category="place" values="n" title="Sales" x="0" y="0" width="400" height="300")')
        self.read_aloud(chart)
        words = re.findall("/Alt *<(.*?)>", Path("plain.pdf").read_text("latin-1"))
        self.assertEqual([bytes.fromhex(code).decode("utf-16") for code in words], ["Sales. North: 120; South: blank"])
        self.run_program(chart, file="a.html")
        self.assertIn('ALT="Sales. North: 120; South: blank"', Path("a.html").read_text("utf-8"))

    def test_tables_of_letters_are_heard_as_tables(self):
        row = r"\trowd\cellx2000\cellx6000\cellx8000\pard\intbl "
        inner = r"\pard\intbl\itap2 in\nestcell ner\nestcell{\*\nesttableprops\trowd\cellx1000\cellx2000\nestrow}\pard\intbl\cell"
        Path("a.rtf").write_text(rf"{{\rtf1 Before\par{row}One\par more\cell{inner}\cell\row{row}\cell Two\cell Three\cell\row\pard After\par}}")
        heard = self.read_aloud('rowframe(processing=7 richtext.initialfile="a.rtf") '
                                'table(column=(type=char(9) name=who dbname="who")) data("Ann")')
        self.assertEqual(heard, "Document Sect Sect P Before Table TR TD P One P more TD Table TR TD P in TD P ner TD "
                                "TR TD TD P Two TD P Three P After")

    def test_texts_from_the_right_are_heard_as_they_are_read(self):
        lines = ["תרומה (שנתית) #1 - ABC 12", "مرحبا بالعالم لا 123 Total", "فاتورة الإلكترونية ٢٠٢٦", "Total: שלום 12-15 סוף",
                 "שָׁלוֹם עִבְרִית"]
        heard = self.read_aloud(texts([*lines, "x\u030c and more"], width=750))
        self.assertEqual(heard.split(" P x")[0], "Document H1 " + " P ".join(lines))
        self.assertRegex(heard, "and more$")
        by_codes = " ".join(self.read("mutool", "draw", "-q", "-F", "txt", "a.pdf").split())
        by_places = re.sub("[\u202a-\u202c]", "", self.read("pdftotext", "a.pdf", "-"))
        for word in "תרומה (שנתית) #1", "مرحبا بالعالم لا", "الإلكترونية", "שָׁלוֹם עִבְרִית":
            self.assertIn(word, by_codes)
            self.assertIn(word.removesuffix(" #1"), by_places)

    def test_files_claim_the_language_of_their_words(self):
        hebrew, arabic = "סיכום שנתי של התרומות", "ملخص المبيعات"
        for user, language, words, claimed in [
                ("en_US.UTF-8", "", "Sales of the year", "en"), ("en_US.UTF-8", "", hebrew + " ABC", "he"),
                ("en_US.UTF-8", "", arabic, "und-Arab"), ("en_US.UTF-8", "ar_EG", arabic, "ar-EG"),
                ("fa_IR.UTF-8", "", arabic, "fa"), ("en_US.UTF-8", "", "2026", "en"), ("de_DE.UTF-8", "fr", "Total", "fr")]:
            definition = texts([words]).replace("table(", f'table(language="{language}" ' if language else "table(")
            with unittest.mock.patch.dict(os.environ, LC_ALL=user, LANG=user), self.subTest(user=user, words=words):
                self.pages(definition)
                self.read("qpdf", "--qdf", "a.pdf", "plain.pdf")
                self.assertEqual(re.search(r"/Lang \((.*?)\)", Path("plain.pdf").read_text("latin-1"))[1], claimed)
                self.assertEqual(self.run_program(definition, file="a.html").returncode, 0)
                self.assertIn(f'<HTML LANG="{claimed}"', Path("a.html").read_text("utf-8"))

    # Scripts

    def test_every_script_is_written(self):
        known = [chr(c) for c in range(0xA1, 0x20000) if unicodedata.category(chr(c))[0] in "LMNS"]
        rows = "".join(f'"{"".join(known[i:i + 6])}",' for i in range(0, len(known), 48))
        self.pages('rowframe(units=1) detail(height=16) table(column=(type=char(40) name=a dbname="a")) '
                   f"column(band=detail id=1 name=a {place(height=16)}) data({rows})")
        self.assertEqual(len(self.said), 1, self.said)
        self.assertRegex(self.said[0], r"^rowframe: warning: a.srf: a: No installed font .* U\+[0-9A-F]{4}")
        self.assert_all_readers_accept()

    def test_text_is_copied_as_it_was_written(self):
        lines = ["Grüße (a\\b) Ελλάδα Привет", "السلام عليكم لا إله", "שָׁלוֹם עוֹלָם", "नमस्ते दुनिया", "สวัสดีครับ",
                 "你好世界", "office e\u0301te\u0301", "".join(map(chr, range(0x100, 0x130))),
                 "".join(map(chr, range(0x410, 0x450)))]
        self.assertEqual(self.pages(texts(lines, width=750)), [" ".join(lines)])
        by_codes = self.read("mutool", "draw", "-q", "-F", "txt", "a.pdf")
        for line in lines[0], lines[5], lines[8]:
            self.assertIn(line, by_codes)

    def test_words_from_right_to_left_keep_to_one_font(self):
        # Firefox turns back only what stands in one font.
        self.pages(texts(["שלום עולם"]))
        self.assertEqual(len(self.read("pdffonts", "a.pdf").splitlines()[2:]), 1)

    def test_every_text_names_the_missing_character(self):
        rich = f'{{\\rtf1 {"a " * 20}\U0010FF23}}'
        for report in (texts(["a " * 2000 + "\U0010FF23"]), texts(["a"]) + f' compute(band=header expression="richtext(\'{rich}\')" {place()})',
                       f'rowframe(units=1 processing=7) {TABLE} detail(text="{rich}") data(1, 2,)'):
            self.pages(report)
            self.assertEqual(["U+10FF23" in line for line in self.said if "U+" in line], [True], self.said)

    def test_more_letters_than_codes(self):
        letters = "".join(map(chr, range(0x4E00, 0x4E00 + 9000)))
        rows = "".join(f'"{letters[i:i + 50]}",' for i in range(0, len(letters), 50))
        pages = self.pages('rowframe(units=1) detail(height=16) table(column=(type=char(50) name=a dbname="a")) '
                           f"column(band=detail id=1 {place(width=700, height=16)}) data({rows})")
        self.assertEqual("".join(pages).replace(" ", ""), letters)
        self.assert_all_readers_accept()

    def test_fonts_with_cubic_outlines(self):
        line = "Cubic (outlines) \u4F60\u597D"
        pages = self.pages(texts([line], face="Nimbus Sans"), fonts=["/usr/share/fonts/opentype/urw-base35"])
        self.assertEqual(pages, [line])
        self.assertRegex(self.read("pdffonts", "a.pdf"), r"\+NimbusSans-Regular +CID Type 0C")
        self.assert_all_readers_accept()

    def test_fonts_that_must_not_be_embedded_leave_their_text(self):
        font = Path("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf").read_bytes()
        for encoding in "ascii", "utf-16-be":
            font = font.replace("Liberation".encode(encoding), "Restricted".encode(encoding))
        font = bytearray(font)
        for table, offset, value in (b"OS/2", 8, 2), (b"head", 4, 9):  # the licence, and a version of its own
            struct.pack_into(">H", font, struct.unpack_from(">I", font, font.index(table) + 8)[0] + offset, value)
        os.mkdir("restricted")
        Path("restricted/a.ttf").write_bytes(font)
        self.assertEqual(self.pages(texts(["Hello world"], face="Restricted Sans"), fonts=["restricted"]), ["Hello world"])
        self.assertNotIn("Restricted", self.read("pdffonts", "a.pdf"))
        self.assert_all_readers_accept()

    def test_emoji_keep_their_colours(self):
        for emoji in "\U0001F9FE", "\u2764\uFE0F":  # the text's own font has the heart, but not in colour
            folder = f"squares{ord(emoji[0])}"
            os.mkdir(folder)
            Path(folder, "squares.ttf").write_bytes(red_square_font(emoji[0]))
            self.assertEqual(self.pages(texts([f"ok {emoji} end"], points=15, height=28), fonts=[folder]), [f"ok {emoji} end"])
            self.assert_all_readers_accept()
            self.read("pdftoppm", "-r", "96", "-singlefile", "a.pdf", "red")
            red = re.findall(b"[\xf0-\xff][\0-\x0f]{2}", Path("red.ppm").read_bytes())
            self.assertAlmostEqual(len(red), 20 * 20, delta=100)

    def test_metafiles_leave_emoji_to_their_readers(self):
        emoji = "\U0001F9FE"
        os.mkdir("emoji")
        Path("emoji/squares.ttf").write_bytes(red_square_font(emoji))
        for fonts, width, isSeen in ([], 400, True), (["emoji"], 40, False), (["emoji"], 400, True):
            done = self.run_program(texts([f"x \u05E9\u05DC\u05D5\u05DD 1234567890 {emoji}"], width=width), fonts=fonts, file="a.emf")
            self.assertEqual(done.returncode, 0, done.stderr)
            metafile = Path("a.emf").read_bytes()
            found = metafile.find(emoji.encode("utf-16-le"))
            self.assertEqual(found >= 0, isSeen, (fonts, width))
            self.assertEqual(metafile.find("\u05DC\u05D5".encode("utf-16-le")), -1)  # the word stays drawn
        self.assertGreater(struct.unpack_from("<i", metafile, found + 4)[0], 250)  # hundredths of a millimetre for it

    def test_an_archive_holds_no_boxes(self):
        archive = "--modify", "rowframe.export.pdf.nativepdf.pdfstandard=3"
        self.assertEqual(self.pages(texts(["ab"]), *archive), ["ab"])
        done = self.run_program(texts(["a\U0010FF23b"]), *archive)
        self.assertEqual((done.returncode, list(Path().glob("a.pdf*"))), (1, []))
        self.assertRegex(done.stderr, r"archive .* U\+10FF23")

    def test_no_mark_hides_a_value_in_an_archive(self):
        Path("stamp.png").write_bytes(png(2, 1, b"\xff\0\0\x80" b"\0\0\0\0"))
        marks = (f'text(band=foreground text="COPY" {place(0, 0, 400, 200, 100)} color="255" transparency="60") '
                 'bitmap(band=foreground filename="stamp.png" x="0" y="0" width="100" height="60")')
        for standard in "12":
            pages = self.pages('rowframe(units=1 print.background=yes) '
                               'detail(height=20 color="0~tif(mod(getrow(), 2) = 0, 8388608, 13434879)") '
                               f'{TABLE} column(band=detail id=1 {place()}) {marks} data(2044, 1374, 815,)',
                               "--modify", f"rowframe.export.pdf.nativepdf.pdfstandard={standard}")
            self.assertEqual(sorted(pages[0].split()), ["1374", "2044", "815", "COPY"])
            self.assert_all_readers_accept()
            self.assert_is_archive()

    def test_reports_from_the_right_begin_at_the_right_margin(self):
        margin, names = 42.5, 'select "פריט", "שנה", "סכום" from sale'
        database = sqlite3.connect("sale.db")
        database.execute('create table sale ("פריט" varchar(9), "שנה" integer, "סכום" integer)')
        database.executemany("insert into sale values ('Aa', ?, 7)", [(year,) for year in range(2001, 2041)])
        database.commit()
        wide = "select 'Aa' as \"פריט\", " + ", ".join(f"'{'x' * 30}{i}' as \"{'א' * 30}{i}\"" for i in range(10, 30))
        first, last = "x" * 30 + "10", "x" * 30 + "29"
        for style, select, words in [
                ("tabular", names, ["Aa", "2001", "7"]), ("grid", names, ["Aa", "2001", "7"]),
                ("crosstab", names + ' where "שנה" < 2004', ["Aa", "2001", "2002", "2003", "21"]),
                ("crosstab", names, ["Aa", "2001", "2002", "280"]), ("tabular", wide, ["Aa", first, last]),
                ("grid", wide, ["Aa", first, last])]:
            with self.subTest(style=style, words=words):
                command = [PROGRAM, "--db", "sale.db", "--select", select, "--style", style, "-o", "a.pdf",
                           *(["--total", "סכום"] if style == "crosstab" else [])]
                subprocess.run(command, env=dict(os.environ, QT_QPA_PLATFORM="offscreen"), check=True, capture_output=True)
                places = {}
                for number, page in enumerate(self.read("pdftotext", "-bbox", "a.pdf", "-").split("<page ")[1:]):
                    boxes = re.findall(r'xMin="(.*?)".*xMax="(.*?)".*>(.*)</word>', page)
                    width = float(re.match('width="(.*?)"', page)[1])
                    right = {word: float(end) for _, end, word in reversed(boxes)}
                    begin = max(right.values()) if style == "grid" else right["Aa"]  # which names the rows of each sheet
                    self.assertAlmostEqual(begin, width - margin, delta=3)
                    places |= {word: number * width - end for word, end in right.items() if word not in places}
                distances = [places[word] for word in words]
                self.assertEqual(distances, sorted(distances))
        command = [PROGRAM, "--db", "sale.db", "--select", names, "--style", "label", "-o", "a.pdf"]
        subprocess.run(command, env=dict(os.environ, QT_QPA_PLATFORM="offscreen"), check=True, capture_output=True)
        self.assertIn("2040", self.read("pdftotext", "a.pdf", "-"))

    # Sizes

    def test_letters_have_their_size(self):
        for points in 7, 8, 10, 11:
            self.pages(texts(["0123456789"], points=points))
            self.assertAlmostEqual(self.word_widths()["0123456789"], 5.5615 * points, delta=0.02)
        self.assertEqual(self.pages(texts(["Wide"], 'font.width="20"')), ["Wide"])
        self.assertGreater(self.word_widths()["Wide"], 55)
        self.assertEqual(self.pages(texts(["-1,234,567.89"], 'alignment="1"', width=86, points=10)), ["-1,234,567.89"])

    def test_paper_has_its_true_size(self):
        own = "export.pdf(nativepdf.useprintspec=yes)"
        for settings, export, size in [("", "", "595.28 x 841.89"), ("print.paper.size=9", own, "595.28 x 841.89"),
                                       ("print.paper.size=11 print.orientation=1", own, "595.28 x 419.53"),
                                       ("print.paper.size=1", own, "612 x 792"),
                                       ("print.paper.size=70", own, "297.64 x 419.53"),
                                       ("print.paper.size=5", "export.pdf()", "612 x 1008"),
                                       ("print.paper.size=5", "", "612 x 1008"), ("print.paper.size=11", "", "419.53 x 595.28"),
                                       ("print.paper.size=9 print.orientation=1", "export.pdf(method=2)", "841.89 x 595.28"),
                                       ("print.paper.size=5", "export.pdf(method=2 nativepdf.customsize=4)", "595.28 x 841.89"),
                                       ("print.paper.size=256 print.custompage.width=100 print.custompage.length=150", own,
                                        "283.46 x 425.19")]:
            self.pages(f"rowframe(units=1 {settings}) {export} {TABLE}")
            self.assertIn(size + " pts", self.read("pdfinfo", "a.pdf"))

    def test_distilled_reports_are_printed(self):
        for percent in 50, 200:
            self.assertEqual(["0123456789"], self.pages(texts(["0123456789"], points=10, width=200), "--modify",
                                                        f"rowframe.export.pdf.method=0 rowframe.print.scale={percent}"))
            self.assertAlmostEqual(self.word_widths()["0123456789"], 0.55615 * percent, delta=0.02)
        # On an endless band of labels a sheet ends with them: 3 of 100 pixels.
        labels = "processing=2 label.width=200 label.height=100 label.rows=3 label.columns=1 label.sheet=no print.paper.size=9"
        for export in "", "method=2 nativepdf.useprintspec=yes":
            self.assertEqual(["1 2 3", "4"], self.pages(f"rowframe(units=1 {labels}) export.pdf({export}) detail(height=100) "
                                                        f"{TABLE} column(band=detail id=1 {place()}) data(1, 2, 3, 4,)"))
            self.assertRegex(self.read("pdfinfo", "a.pdf"), r"59\d\.?\d* x 225 pts")

    def test_all_labels_are_on_the_paper(self):
        def labels(settings):
            return self.pages(f"rowframe(units=1 processing=2 print.paper.size=9 label.width=250 label.height=200 {settings}) export.pdf() "
                              f"detail(height=200) {TABLE} column(band=detail id=1 {place(width=90)}) data(1, 2, 3, 4, 5,)")
        self.assertEqual(labels("label.columns=4 label.rows=1 label.sheet=no print.orientation=1"), ["1 2 3 4", "5"])
        self.assertEqual(self.said, [])
        self.assertEqual(labels("label.columns=4 label.rows=1"), ["1 2 3 4", "5"])
        self.assertIn("labels reach beyond the paper", self.said[0])

    def test_what_a_label_has_no_room_for_is_told_once(self):
        def labels(height, more=""):
            self.pages(f"rowframe(units=1 processing=2 label.width=200 label.height={height} label.columns=2 label.rows=3) "
                       f"export.pdf() detail(height={height}) {TABLE} column(band=detail id=1 {place()} height.autosize=yes) "
                       f"text(band=detail name=town text=\"Ulm\" {place(y=20)} height.autosize=yes slideup=allabove) {more} data(1, 2, 3, 4, 5,)")
            return self.said
        self.assertEqual(labels(40), [])
        self.assertIn('town: The label is too low for "Ulm", which is cut', "".join(labels(20)))
        self.assertEqual(len(self.said), 1)
        below = labels(40, f'text(band=detail name=land text="D" {place(y=50)})')
        self.assertIn("land: It lies beyond the edge of its label", "".join(below))
        self.assertEqual(len(below), 1)

    def test_what_slides_out_of_its_band_is_told(self):
        objects = (f'column(band=detail id=1 height.autosize=yes {place(width=60)}) '
                   f'text(band=detail name=due text="To pay" slideup=directlyabove {place(y=20)})')
        table = 'table(column=(type=char(99) name=note dbname="note"))'
        for band, told in ("height=40", ["note", "due"]), ("height=40 height.autosize=yes", []):
            words = self.pages(f'rowframe(units=1) detail({band}) {table} {objects} data("short", "a note that takes several lines here",)')
            self.assertEqual([line.split(": Its band is too low")[0].split()[-1] for line in self.said], told)
            self.assertEqual(" ".join(words).count("To pay"), 1 if told else 2)

    def test_whatever_has_no_room_is_told_once(self):
        child = 'report(band=detail name=readings dataobject="child" x="0" y="0" width="200" height="{}")'
        rows = "".join(f"{n}, " for n in range(60))
        Path("child.srf").write_text(f"release 25; rowframe(units=1) detail(height=20) {TABLE} column(band=detail id=1 {place(width=90)}) data({rows})")
        picture = 'bitmap(band=detail name=logo filename="logo.png" x="0" y="{}" width="50" height="50")'
        self.pages(texts(["a"]))
        self.read("pdftoppm", "-r", "10", "-png", "-singlefile", "a.pdf", "logo")
        for band, objects, told in [("height=200", child.format(150), "readings: .*room for 7 of 60 rows"),
                                    ("height=1250 height.autosize=yes", child.format(1250) + " ", ""),
                                    ("height=100", picture.format(70), "logo: Its band is too low"),
                                    ("height=100", picture.format(50), ""),
                                    ("height=20", f'text(band=background name=terms text="Terms" {place(y=1200)})', 'terms: The paper is too low for "Terms"'),
                                    ("height=20", f'text(band=foreground name=terms text="Terms" {place(y=1000)})', "")]:
            self.pages(f"rowframe(units=1) export.pdf() detail({band}) {TABLE} {objects} data(1, 2,)")
            self.assertEqual(len(self.said), bool(told), (objects, self.said))
            self.assertRegex("".join(self.said), told or "^$")

    def test_thin_frames_are_seen_beside_their_ground(self):
        boxes = "".join(f'column(band=detail id=1 border="2" background.mode="0" background.color="16777215" {place(20 + 51 * i, 10, 40)}) '
                        for i in range(12))
        self.pages(f"rowframe(units=1) export.pdf() detail(height=40) {TABLE} {boxes} data(null,)")
        self.read("pdftoppm", "-r", "75", "-gray", "-singlefile", "a.pdf", "frames")
        _, size, _, pixels = Path("frames.pgm").read_bytes().split(b"\n", 3)
        width = int(size.split()[0])
        lines = [sum(pixel < 128 for pixel in pixels[at:at + width]) for at in range(0, len(pixels), width)]
        self.assertGreater(lines.count(2 * 12), 10, "both sides of each")

    def test_thin_lines_are_seen_at_the_foot_of_their_rows(self):
        self.pages(f'rowframe(units=1) export.pdf() detail(height=20) {TABLE} line(band=detail x1="0" x2="700" y1="20" y2="20" pen.width="1") '
                   f"data({'1, ' * 30})")
        for resolution in 72, 96, 110:
            self.read("pdftoppm", "-r", str(resolution), "-gray", "-singlefile", "a.pdf", "rules")
            _, size, _, pixels = Path("rules.pgm").read_bytes().split(b"\n", 3)
            down = [pixel < 128 for pixel in pixels[100::int(size.split()[0])]]
            self.assertEqual(sum(dark and not before for before, dark in zip(down, down[1:])), 30, resolution)

    def test_a_background_reaches_the_edges_of_the_paper(self):
        for ground in "color=255", "color=255 brushmode=1 gradient.color=200":
            for size in 9, 11:
                self.pages(f"rowframe(units=1 print.paper.size={size} print.background=yes {ground}) export.pdf() {TABLE}")
                self.read("pdftoppm", "-r", "144", "-singlefile", "a.pdf", "seen")
                _, extent, _, pixels = Path("seen.ppm").read_bytes().split(b"\n", 3)
                width, height = map(int, extent.split())
                for x, y in (width - 2, height // 2), (width // 2, height - 2):
                    self.assertLess(pixels[3 * (y * width + x) + 1], 9, (ground, size, x, y))

    def test_monochrome_is_grey(self):
        shapes = ('rectangle(band=detail x="0" y="0" width="90" height="90" brush.hatch="6" brush.color="255") '
                  'rectangle(band=detail x="100" y="0" width="90" height="90" brush.hatch="6" background.brushmode="1" '
                  'background.gradient.color="255" background.color="16711680")')
        for color in 1, 2:
            self.pages(f"rowframe(units=1 print.color={color}) export.pdf() detail(height=100) {TABLE} {shapes} data(1,)")
            self.read("pdftoppm", "-r", "20", "-singlefile", "a.pdf", "seen")
            pixels = Path("seen.ppm").read_bytes().split(b"\n", 3)[3]
            self.assertEqual(pixels[::3] == pixels[1::3] == pixels[2::3], color == 2)

    def test_users_have_settings_of_their_own(self):
        Path("settings.ini").write_text("[PDF Export]\nUse NativePDF=1\nApplication property=Ledger\n[cv]\nNativePDFAppName=Shop\n")
        with unittest.mock.patch.dict(os.environ, ROWFRAME_SETTINGS=os.path.abspath("settings.ini")):
            self.pages(f"rowframe(units=1 print.paper.size=5) export.pdf(nativepdf.customsize=4) {TABLE}")
        self.assertRegex(self.read("pdfinfo", "a.pdf"), r"(?s)Creator: +Ledger\n.*595\.28 x 841\.89 pts")

    def test_what_fits_the_paper_takes_one_sheet(self):
        margins = " ".join(f"print.margin.{side}=1500" for side in ("left", "right", "top", "bottom"))
        for export in "", "export.pdf(nativepdf.useprintspec=yes)":
            for x, width, sheets in (0, 18000, 2), (1230, 16770, 2), (0, 18200, 4):
                pages = self.pages(f"rowframe(units=3 print.paper.size=9 {margins}) {export} detail(height=26700) {TABLE} "
                                   f'column(band=detail id=1 alignment="1" {place(x, 0, width, 500)}) data(1001, 1002,)')
                self.assertEqual(len(pages), sheets, (export, width))
                self.assertEqual("".join(pages), "10011002")

    # Pages

    def test_a_wrong_page_range_is_refused(self):
        for wanted, pages in ("1, 3", 2), ("2;3", 0), ("1 bis 3", 0), ("all", 0):
            report = (f'rowframe(units=1 print.page.range="{wanted}") detail(height=800) {TABLE} '
                      f"column(band=detail id=1 {place()}) data(1, 2, 3,)")
            if pages:
                self.assertEqual(len(self.pages(report)), pages)
                continue
            done = self.run_program(report)
            self.assertEqual((done.returncode, wanted in done.stderr, Path("a.pdf").exists()), (1, True, False))

    def test_a_blank_end_begins_no_page(self):
        group = 'group(level=1 header.height=0 trailer.height=60 by=("n") newpage=yes resetpagecount=yes)'
        self.assertEqual(["1 a 1 of 1", "2 a 1 of 1", "3 a 1 of 1"], self.pages(
            f'rowframe(units=1) detail(height=1050) footer(height=20) {TABLE} {group} column(band=detail id=1 {place()}) '
            f'text(band=trailer.1 text="a" {place(height=16)}) '
            f'''compute(band=footer expression="page() + ' of ' + pagecount()" {place()}) data(1, 2, 3,)'''))

    def test_for_both_sides_each_reader_has_paper_of_their_own(self):
        group = 'group(level=1 header.height=0 trailer.height=0 by=("n") newpage=yes resetpagecount=yes)'
        for sides, pages in ("1", ["1", "2", "2", "3"]), ("3", ["1", "", "2", "2", "3"]):
            self.assertEqual(self.pages(f"rowframe(units=1 print.duplex={sides}) detail(height=800) {TABLE} {group} "
                                        f"column(band=detail id=1 {place()}) data(1, 2, 2, 3,)"), pages)

    def test_each_row_counts_on_one_page(self):
        footer = f'footer(height=20) {TABLE} compute(band=footer expression="sum(n for page)" {place()})'
        group = 'group(level=1 header.height=0 trailer.height=500 by=("n") %s)'
        for bands, totals in [("detail(height=0)", ["1111"]),
                              ("detail(height=0) " + group % "", ["11", "1100"]),
                              ("detail(height=0) " + group % "newpage=yes", ["1", "10", "100", "1000"]),
                              ("detail(height=1500)", ["1", "0", "10", "0", "100", "0", "1000", "0"])]:
            self.assertEqual(self.pages(f"rowframe(units=1) {footer} {bands} data(1, 10, 100, 1000,)"), totals, bands)

    def test_the_last_page_holds_something(self):
        for detail, pages in (1080, ["total 1 of 1"]), (1095, ["1 of 2", "total 2 of 2"]), (1103, ["1 of 2", "total 2 of 2"]):
            self.assertEqual(pages, self.pages(
                f'rowframe(units=1) detail(height={detail}) summary(height=60) footer(height=20) {TABLE} '
                f'text(band=summary text="total" {place(height=16)}) '
                f'''compute(band=footer expression="page() + ' of ' + pagecount()" {place()}) data(1,)'''), detail)

    def test_a_trailer_is_not_cut(self):
        for detail, pages in [(1080, ["a b", "a b"]), (1100, ["", "a b", "", "a b"]), (2220, ["", "", "a b"] * 2)]:
            self.assertEqual(pages, self.pages(
                f'rowframe(units=1) detail(height={detail}) {TABLE} group(level=1 header.height=0 trailer.height=40 by=("n")) '
                f'text(band=trailer.1 text="a" {place(height=16)}) text(band=trailer.1 text="b" {place(y=20, height=16)}) '
                'data(1, 2,)'), detail)

    def test_nothing_is_hidden_in_the_margins(self):
        self.assertEqual(["one", "two"], self.pages(
            "rowframe(units=1 processing=1 print.margin.left=40 print.margin.right=40) detail(height=20) "
            'table(column=(type=char(9) name=a dbname="a") column=(type=char(9) name=b dbname="b")) '
            f'column(band=detail id=1 {place(2, 0, 500)}) column(band=detail id=2 {place(504, 0, 500)}) data("one", "two",)'))
        self.assertEqual(self.pages(texts(["0123456789"], width=34)), ["01234"])

    # What is said

    def test_a_range_without_pages(self):
        done = self.run_program(texts(["a"]), "--modify", "rowframe.print.page.range='99'")
        self.assertEqual(done.returncode, 1)
        self.assertIn("No page", done.stderr)

    def test_pictures(self):
        self.pages(texts(["a"]))
        self.read("pdftoppm", "-r", "10", "-tiff", "-singlefile", "a.pdf", "scan")
        for file, warnings in ("scan.tif", 0), ("gone.png", 1):
            self.pages(f'rowframe(units=1) detail(height=20) {TABLE} '
                       f'bitmap(band=detail name=logo filename="{file}" x="0" y="0" width="20" height="20") data(1, 2,)')
            self.assertEqual([file in line for line in self.said], [True] * warnings)


unittest.main(argv=sys.argv[:1])
