#!/usr/bin/python3
"""Letters as people make them in a word processor, each beside that program's own PDF of the same RTF file:
letters.py PROGRAM [LETTER...]

Every word must stand within 4 mm of where it stands there, and be seen. With LETTERS_KEEP=FOLDER, the files stay there
with a picture of both pages side by side."""
import base64
import html
import os
import re
import struct
import subprocess
import sys
import tempfile
import unittest
import zlib
from pathlib import Path

PROGRAM = os.path.abspath(sys.argv[1])
FONTS = ["/usr/share/fonts/truetype/dejavu", "/usr/share/fonts/truetype/liberation"]
FARTHEST = 4 / 25.4 * 72  # points
NAMESPACES = " ".join(f'xmlns:{name}="urn:oasis:names:tc:opendocument:xmlns:{kind}:1.0"' for name, kind in {
    "office": "office", "style": "style", "text": "text", "table": "table", "draw": "drawing",
    "fo": "xsl-fo-compatible", "svg": "svg-compatible"}.items())
WORDS = ("We are glad that your daughter sings with us and hope to see you all at the summer concert in the old hall near "
         "the river where everybody can have tea and cakes before the music begins at seven sharp ")


def png(color=b"\xf0\xb0\xc0"):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", 8, 4, 8, 2, 0, 0, 0)) +
            chunk(b"IDAT", zlib.compress((b"\0" + color * 8) * 4)) + chunk(b"IEND", b""))


class Letter:
    """Styles are made where they are used, as word processors do."""
    def __init__(self, body, header="", footer="", page=""):
        self.styles = []
        self.body, self.header, self.footer = (part(self) if callable(part) else part for part in (body, header, footer))
        self.page = page

    def style(self, family, *properties):
        parent = 'style:parent-style-name="Graphics"' if family == "graphic" else ""
        self.styles.append(f'<style:style style:name="S{len(self.styles)}" style:family="{family}" {parent}>{"".join(properties)}</style:style>')
        return f"S{len(self.styles) - 1}"

    def p(self, content, look="", letters="", more=""):
        name = self.style("paragraph", f"<style:paragraph-properties {look}>{more}</style:paragraph-properties>",
                          f"<style:text-properties {letters}/>")
        return f'<text:p text:style-name="{name}">{content}</text:p>'

    def span(self, content, letters):
        return f'<text:span text:style-name="{self.style("text", f"<style:text-properties {letters}/>")}">{content}</text:span>'

    def picture(self, width, height, wrap, across="from-left", down="from-top", x=0., y=0., anchor="paragraph",
                rel="paragraph", down_rel=None, gap=0., more=""):
        name = self.style("graphic", f'<style:graphic-properties style:wrap="{wrap}" style:horizontal-pos="{across}" '
                          f'style:horizontal-rel="{rel}" style:vertical-pos="{down}" style:vertical-rel="{down_rel or rel}" '
                          f'fo:margin="{gap}cm" {more}/>')
        return (f'<draw:frame draw:style-name="{name}" text:anchor-type="{anchor}" svg:x="{x}cm" svg:y="{y}cm" '
                f'svg:width="{width}cm" svg:height="{height}cm"><draw:image><office:binary-data>'
                f'{base64.b64encode(png()).decode()}</office:binary-data></draw:image></draw:frame>')

    def box(self, content, width, height, x, y, look=""):
        name = self.style("graphic", '<style:graphic-properties style:wrap="parallel" style:horizontal-pos="from-left" style:horizontal-rel="paragraph" '
                          f'style:vertical-pos="from-top" style:vertical-rel="paragraph" fo:padding="0.15cm" {look}/>')
        return (f'<draw:frame draw:style-name="{name}" text:anchor-type="paragraph" svg:x="{x}cm" svg:y="{y}cm" svg:width="{width}cm">'
                f'<draw:text-box fo:min-height="{height}cm">{content}</draw:text-box></draw:frame>')

    def table(self, rows, widths, **look):
        """A row is (its look, cells), and a cell (its look, content) or None where one above or beside it goes on."""
        columns = "".join(f'<table:table-column table:style-name="{self.style("table-column", f"<style:table-column-properties style:column-width={chr(34)}{width}cm{chr(34)}/>")}"/>'
                          for width in widths)
        text = ""
        for row_look, cells in rows:
            name = self.style("table-row", f"<style:table-row-properties {row_look}/>")
            text += f'<table:table-row table:style-name="{name}">'
            for cell in cells:
                if cell is None:
                    text += "<table:covered-table-cell/>"
                    continue
                cell_look, span, content = cell
                name = self.style("table-cell", f'<style:table-cell-properties fo:padding="0.1cm" fo:border="0.5pt solid #000000" {cell_look}/>')
                text += f'<table:table-cell table:style-name="{name}" {span}>{content}</table:table-cell>'
            text += "</table:table-row>"
        name = self.style("table", f'<style:table-properties style:width="{sum(widths)}cm" table:align="left"/>')
        return f'<table:table table:style-name="{name}">{columns}{text}</table:table>'

    def fodt(self):
        def part(kind, content):
            return (f'<style:{kind}-style><style:header-footer-properties fo:min-height="0cm" fo:margin-bottom="0.5cm" '
                    f'fo:margin-top="0.5cm"/></style:{kind}-style>') if content else ""
        return (f'<?xml version="1.0" encoding="UTF-8"?><office:document {NAMESPACES} office:version="1.3" '
                'office:mimetype="application/vnd.oasis.opendocument.text"><office:font-face-decls>'
                '<style:font-face style:name="Liberation Serif" svg:font-family="&apos;Liberation Serif&apos;"/>'
                '</office:font-face-decls><office:styles><style:default-style style:family="paragraph">'
                '<style:text-properties style:font-name="Liberation Serif" fo:font-size="12pt" fo:language="en" fo:country="GB"/>'
                f'</style:default-style><style:style style:name="Graphics" style:family="graphic"/></office:styles><office:automatic-styles>{"".join(self.styles)}'
                '<style:page-layout style:name="page"><style:page-layout-properties fo:page-width="21cm" '
                f'fo:page-height="29.7cm" fo:margin="2cm" {self.page}/>{part("header", self.header)}{part("footer", self.footer)}'
                '</style:page-layout></office:automatic-styles><office:master-styles><style:master-page style:name="Standard" '
                f'style:page-layout-name="page">{f"<style:header>{self.header}</style:header>" if self.header else ""}'
                f'{f"<style:footer>{self.footer}</style:footer>" if self.footer else ""}</style:master-page></office:master-styles>'
                f'<office:body><office:text>{self.body}</office:text></office:body></office:document>')


def around(**picture):
    """A letter whose first paragraph has a picture, as one that somebody inserts there."""
    return lambda letter: (letter.p(letter.picture(**picture) + "Ann Reed") + letter.p("3 Mill Lane") + letter.p("York") +
                           letter.p("Dear Ann,") + letter.p(WORDS * 3, 'fo:text-align="justify"') + letter.p("Yours") +
                           letter.p("The choir"))


def later(**picture):
    """The picture hangs on a paragraph in the middle."""
    return lambda letter: (letter.p("Ann Reed") + letter.p("3 Mill Lane") + letter.p(WORDS * 2, 'fo:margin-bottom="0.3cm"') +
                           letter.p(letter.picture(**picture) + WORDS * 3) + letter.p("Yours") + letter.p("The choir"))


def lines(count):
    """So many that what follows them stands near the end of the page, or on the next one."""
    return lambda letter: "".join(letter.p(f"line {number}") for number in range(count))


def in_columns(letter, content):
    return f'<text:section text:style-name="{letter.style("section", COLUMNS)}" text:name="News">{content}</text:section>'


LETTER_TEXT = lambda letter: letter.p("Ann Reed") + letter.p("3 Mill Lane") + letter.p("Dear Ann,") + letter.p(WORDS * 3) + letter.p("Yours")
COLUMNS = ('<style:section-properties text:dont-balance-text-columns="false"><style:columns fo:column-count="2" fo:column-gap="1cm">'
           '<style:column style:rel-width="1*" fo:end-indent="0.5cm"/><style:column style:rel-width="1*" fo:start-indent="0.5cm"/>'
           "</style:columns></style:section-properties>")
FULL = {"width": 17, "height": 3}
LOGO = {"width": 6, "height": 3}
BOX = 'fo:border="1pt solid #000000" fo:padding="0.3cm"'

LETTERS = {
    "banner_parallel": Letter(around(**FULL, wrap="parallel")),
    "banner_dynamic": Letter(around(**FULL, wrap="dynamic")),
    "banner_none": Letter(around(**FULL, wrap="none")),
    "banner_behind": Letter(around(**FULL, wrap="run-through", more='style:run-through="background"')),
    "logo_centred_dynamic": Letter(around(**LOGO, wrap="dynamic", across="center")),
    "logo_centred_none": Letter(around(**LOGO, wrap="none", across="center")),
    "logo_centred_both": Letter(around(**LOGO, wrap="parallel", across="center")),
    "logo_left": Letter(around(**LOGO, wrap="dynamic", across="left", gap=0.3)),
    "logo_right": Letter(around(**LOGO, wrap="dynamic", across="right", gap=0.3)),
    "logo_right_of_page": Letter(around(**LOGO, wrap="parallel", across="right", down="top", rel="page")),
    "logo_at_page_corner": Letter(around(**LOGO, wrap="parallel", x=14, y=1, rel="page")),
    "text_left_of_it": Letter(around(**LOGO, wrap="left", x=4)),
    "text_right_of_it": Letter(around(**LOGO, wrap="right", x=7)),
    "text_over_it": Letter(around(**LOGO, wrap="run-through", x=2, more='style:run-through="foreground"')),
    "page_behind": Letter(around(width=21, height=29.7, wrap="run-through", rel="page", more='style:run-through="background"')),
    "as_a_character": Letter(around(width=2, height=1, wrap="none", anchor="as-char", down="top", rel="baseline")),
    "at_a_character": Letter(later(**LOGO, wrap="parallel", x=3, y=0.5, anchor="char")),
    "later_left": Letter(later(**LOGO, wrap="parallel", across="left", gap=0.5)),
    "later_centred": Letter(later(**LOGO, wrap="parallel", across="center", y=1)),
    "later_none": Letter(later(**LOGO, wrap="none", across="center", y=0)),
    "later_on_page": Letter(later(**LOGO, wrap="parallel", x=12, y=8, rel="page")),
    "later_in_margins": Letter(later(**LOGO, wrap="parallel", across="right", down="bottom", rel="page-content")),
    "header_logo": Letter(LETTER_TEXT, lambda l: l.p(l.picture(**LOGO, wrap="parallel", across="right") + "St Mary School") + l.p("York")),
    "header_logo_above_box": Letter(lambda l: l.p(l.box(l.p("Your doctor") + l.p("Dr Weiss"), 6, 2, 11, 0) + "Ann Reed") + l.p("York"), lambda l: l.p(l.picture(2, 2, "none", across="right"))),
    "header_through": Letter(LETTER_TEXT, lambda l: l.p(l.picture(**LOGO, wrap="run-through", across="right") + "St Mary School")),
    "header_banner": Letter(LETTER_TEXT, lambda l: l.p(l.picture(**FULL, wrap="none", across="center") + "St Mary School")),
    "header_as_character": Letter(LETTER_TEXT, lambda l: l.p(l.picture(17, 3, "none", anchor="as-char", down="top", rel="baseline"))),
    "header_page_behind": Letter(LETTER_TEXT, lambda l: l.p(l.picture(21, 29.7, "run-through", rel="page", more='style:run-through="background"') + "St Mary School")),
    "footer_logo": Letter(LETTER_TEXT, "", lambda l: l.p(l.picture(3, 1, "parallel", across="left") + "Registered charity") + l.p("York")),
    "coloured_paragraphs": Letter(lambda l: l.p("Dear parents,") + l.p("Meeting on 12 March", 'fo:background-color="#1f5a7a" fo:text-align="center"', 'fo:color="#ffffff" fo:font-size="18pt"') +
                                  l.p(WORDS, 'fo:background-color="#ffffcc" fo:margin-left="1cm" fo:margin-right="1cm" fo:margin-top="0.3cm"') + l.p("Yours")),
    "bordered_paragraphs": Letter(lambda l: l.p("Dear parents,") + l.p(WORDS, BOX) + l.p("Between", 'fo:margin-top="0.3cm" fo:margin-bottom="0.3cm"') +
                                  l.p("One", BOX + ' fo:background-color="#ffffcc" style:join-border="true"') + l.p("Two", BOX + ' fo:background-color="#ffffcc"') + l.p("Yours")),
    "text_boxes": Letter(lambda l: l.p(l.box(l.p("in the") + l.p("margin"), 1.6, 2, -1.8, 0) + "Ann Reed") + l.p(WORDS * 2) +
                         l.p(l.box(l.p("Tickets") + l.p("at the door"), 5, 2, 5, 1, 'fo:border="1pt solid #000000" fo:background-color="#1f5a7a"') + WORDS * 3)),
    "text_box_below_the_text": Letter(lambda l: l.p(l.box(l.p("Bank of York"), 8, 1, 4, 26) + "Ann Reed") + lines(60)(l)),
    "spaced_and_small": Letter(lambda l: l.p(l.span("Spaced headline", 'fo:letter-spacing="0.15cm"')) + l.p(l.span("Saint Mary School of Music", 'fo:font-variant="small-caps"') + " in York") +
                               l.p(l.span(WORDS, 'fo:letter-spacing="0.03cm"')) + l.p("Yours")),
    "heights_of_rows": Letter(lambda l: l.table([
        ('style:min-row-height="1.5cm"', [('style:vertical-align="top"', "", l.p("top")), ('style:vertical-align="middle"', "", l.p("middle")), ('style:vertical-align="bottom"', "", l.p("bottom"))]),
        ('style:row-height="1cm"', [("", "", l.p("exact"))] * 3),
        ("", [("", "", l.p("usual"))] * 3)], [5, 5, 5]) + l.p("Yours")),
    "merged_cells": Letter(lambda l: l.table([
        ("", [("", 'table:number-rows-spanned="2"', l.p("both rows") + l.p("with") + l.p("more") + l.p("lines")), ("", 'table:number-columns-spanned="2"', l.p("two columns")), None]),
        ("", [None, ("", "", l.p("b")), ("", "", l.p("c"))]),
        ("", [("", "", l.p("x")), ("", "", l.p("y")), ("", "", l.p("z"))])], [5, 5, 5]) + l.p("Yours")),
    "long_table": Letter(lambda l: l.table([("", [("", "", l.p(f"{kind} {i}")) for kind in ("Item", "Value")]) for i in range(60)], [8, 8])),
    "newspaper_columns": Letter(lambda l: l.p("Dear parents,") + in_columns(l, l.p(WORDS * 4) + l.p("More news")) + l.p("Yours")),
    "columns_with_headlines": Letter(lambda l: l.p("Dear parents,") + in_columns(l, l.p("News", 'fo:margin-top="0.6cm"') + l.p(WORDS * 4)) + l.p("Yours")),
    "columns_over_pages": Letter(lambda l: lines(30)(l) + in_columns(l, "".join(l.p(f"{i} {WORDS}") for i in range(14))) + l.p("Yours")),
    "columns_with_pictures": Letter(lambda l: l.p("News", "", 'fo:font-size="24pt"') + in_columns(l, l.p(l.picture(4, 3, "parallel", across="left") + WORDS * 3) + l.p(l.picture(8, 2, "none", across="center") + WORDS * 2)) + l.p("End")),
    "wider_lines": Letter(lambda l: "".join(l.p(WORDS * 3, 'fo:line-height="115%" fo:margin-bottom="0.25cm"', 'fo:font-size="11pt"') for _ in range(12))),
    "picture_at_end_of_page": Letter(lambda l: lines(46)(l) + l.p(l.picture(**LOGO, wrap="none", across="center") + WORDS * 4) + l.p("Yours")),
    "pictures_on_second_page": Letter(lambda l: lines(55)(l) + l.p(l.picture(**LOGO, wrap="parallel", x=5, y=4) + WORDS * 8) + l.p("Yours"),
                                      lambda l: l.p(l.picture(**LOGO, wrap="parallel", across="right") + "St Mary School"),
                                      lambda l: l.p(l.picture(**LOGO, wrap="parallel", across="left") + "York")),
    "picture_in_cell": Letter(lambda l: l.table([("", [("", "", l.p(l.picture(2, 2, "parallel", across="left") + WORDS)), ("", "", l.p("b"))])], [11, 5])),
    "two_logos": Letter(lambda l: l.p(l.picture(3, 3, "parallel", across="left") + l.picture(3, 3, "parallel", across="right") + "St Mary School", 'fo:text-align="center"') + l.p("York", 'fo:text-align="center"') + l.p(WORDS * 2)),
    "indents_beside_logo": Letter(lambda l: l.p(l.picture(**LOGO, wrap="parallel", across="left") + "To bring") + l.p(WORDS, 'fo:margin-left="2cm" fo:text-indent="-1cm"') + l.p("a<text:tab/>b<text:tab/>c")),
}


# What these programs write into the RTF themselves, by hand.
HEAD = r"{\rtf1\ansi\deff0{\fonttbl{\f0 Arial;}}\paperw11906\paperh16838\margl1440\margr1440\margt1440\margb1440 "
ROW = r"\trowd\trgaph100\cellx4000\cellx8000\pard\intbl Chair\cell 9.00\cell\row "


def listed(number, list_id):
    level = r"{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}{\levelnumbers\'01;}}"
    return rf"{{\list\listtemplateid{number}{level}\listid{list_id}}}", rf"{{\listoverride\listid{list_id}\listoverridecount0\ls{number}}}"


LISTS = list(zip(listed(1, 1209297301), listed(2, 1954746191)))
ITEM = r"\pard\fi-400\li400\ls{} item\par "
WRITTEN = {
    "table_in_the_margin": r"\pard Before\par\trowd\trgaph108\trleft-900\cellx3000\cellx9000\pard\intbl One\cell Two\cell\row\pard After\par",
    "rows_without_rims": r"\pard Before\par " + ROW * 40 + r"\pard After\par",
    "tables_in_cells": r"\trowd\cellx8000\pard\intbl\itap2 One\nestcell{\nonesttables\par}Two\nestcell{\nonesttables\par}"
                       r"{\*\nesttableprops\trowd\cellx2000\cellx4000\nestrow}\pard\intbl\cell\row\pard After\par",
    "rows_over_two_pages": (r"\trowd\cellx2000\cellx8000\pard\intbl Row\cell " + WORDS * 3 + r"\cell\row ") * 9,
    "columns_of_a_whole_page": r"\sectd\cols3\colsx400 " + (WORDS + r"\par ") * 25,
    "cells_joined_across": r"\trowd\clmgf\cellx1000\clmrg\cellx4000\pard\intbl One two three four\cell\cell\row\pard After\par",
    "spaces_at_the_end_of_a_page": r"\pard\sa500 " + r"Line\par " * 60,
    "space_above_a_new_page": r"One\par\page\pard\sb600 Two\par",
    "last_line_with_its_spacing": r"\pard\sl480\slmult1 " + r"Line\par " * 60,
    "larger_of_two_spaces": r"\htmautsp " + r"\pard\sb300\sa300 Point\par " * 10,
    "silent_paragraphs": r"{\stylesheet{\sa400 Normal;}{\s1\sbasedon0 Plain;}{\s2\tqc\tx2000 Head;}}\pard\plain\s1 One\par Two\par\pard\plain\s2\tqc\tx5000\tab Middle\par",
    "styles_named_last": r"{\stylesheet{\sa200 Normal;}{\s1\sbasedon0 Plain;}}\pard\plain\qr\s1{\s1 Falmouth}\par",
    "styles_of_letters": r"{\stylesheet{\s0\fs24 Normal;}{\cs9\super\sbasedon10 Note;}{\s1\b\fs36\sbasedon0 Title;}}\pard\plain\s1\b\fs36 Water in small towns\par",
    "lists_with_large_numbers": rf"{{\*\listtable{''.join(LISTS[0])}}}{{\*\listoverridetable{''.join(LISTS[1])}}}" + ITEM.format(1) * 3 + ITEM.format(2) * 2,
    "items_whose_list_says_where": r"{\stylesheet{\s0 Normal;}{\s26\sbasedon0\li720 Item;}}{\*\listtable{\list\listtemplateid1{\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}"
                                   r"{\levelnumbers\'01;}\fi-360\li720}\listid7}}{\*\listoverridetable{\listoverride\listid7\listoverridecount0\ls1}}"
                                   r"\pard\plain\s26\li720\ri0\lin720\rin0\fi0{\listtext\pard\plain 1.\tab}\ilvl0\ls1 \li1440\ri0\lin1440\rin0\fi-360 Tea\par\pard\plain\ls1 Cake\par",
    "letters_on_a_dark_ground": r"{\colortbl;\red128\green0\blue0;}\trowd\clcbpat1\cellx6000\pard\intbl Concert\cell\row\pard\cbpat1 Tonight\par",
    "table_wider_than_its_sheet": r"Before\par\trowd\cellx7000\cellx65000\pard\intbl Day\cell Song\cell\row\pard After\par",
    "old_numbering_without_a_group": r"\pard One\par\pard\pn\pnlvlblt Two\par\pard Three\par",
    "old_link": r'See {\field{\*\fldinst HYPERLINK "http://a.b"}{\fldrslt \*\cs5{here}}} now\par',
    "page_number_in_a_frame": r"{\footer\pard\pvpara\phmrg\posxc\posy0{\field{\*\fldinst PAGE}{\fldrslt 1}}\par\pard Foot\par}One\par",
    "broken_line_that_is_stretched": r"\expshrtn\pard\qj One two three four five six seven\line eight\par",
    "tab_in_the_margin": r"\pard\tqr\tx10000\tab Right\par",
    "headers_of_sections": r"\sectd{\header\pard School\par}Dear Ann\par\sect\sectd\sbkpage{\header\pard Reply form\par}{\footer\pard Foot\par}I come\par\page more\par"
                           r"\sect\sectd\sbkpage\titlepg{\headerf\pard First\par}third\par\page rest\par",
    "margins_of_sections": r"\sectd Dear Ann\par\sect\sectd\sbkpage\marglsxn3000\margrsxn3000 " + WORDS * 3 + r"\par\sect\sectd\sbkpage Yours\par",
    "higher_margins_of_a_section": r"\sectd Dear Ann\par\sect\sectd\sbkpage\margtsxn3000\margbsxn4000 " + (WORDS + r"\par ") * 22,
    "turned_cells": r"\trowd\trgaph100\trrh2400\clvertalc\cltxbtlr\cellx800\clvertalc\cltxtbrl\cellx1600\cellx5000\pard\intbl\qc Upwards\cell Downwards\cell Plain\cell\row\pard After\par",
    "picture_in_wide_lines": r"\pard\sl480\slmult1{\pict\pngblip\picwgoal3000\pichgoal3000 " + png().hex() + r"}\par\pard After\par",
}


def words_of(pdf):
    """Each word with its page, the left edge and the middle of its height, and how much it differs from its ground."""
    text = run("pdftotext", "-bbox", pdf, "-").stdout
    words = []
    for page, content in enumerate(text.split("<page ")[1:]):
        picture = subprocess.run(["pdftoppm", "-r", "72", "-gray", "-f", str(page + 1), "-singlefile", pdf], check=True, capture_output=True).stdout
        width = int(picture.split(None, 3)[1])
        pixels = picture[-width * int(picture.split(None, 3)[2]):]
        for left, top, right, bottom, word in re.findall(r'<word xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)</word>', content):
            edges = [max(0, int(float(edge))) for edge in (left, top, right, bottom)]
            inside = b"".join(pixels[y * width + edges[0]:y * width + edges[2]] for y in range(edges[1] + 2, edges[3] - 2)) or b"\0"
            words.append((html.unescape(word), page, float(left), (float(top) + float(bottom)) / 2, max(inside) - min(inside)))
    return words


def differences(expected, found):
    """Words that stand elsewhere, are hidden or missing: the nearest of the same text is taken."""
    left, faults = list(found), []
    for word, page, x, y, contrast in expected:
        same = [one for one in left if one[0] == word]
        if not same:
            faults.append(f"{word}: missing")
            continue
        nearest = min(same, key=lambda one: (one[1] != page, abs(one[2] - x) + abs(one[3] - y)))
        left.remove(nearest)
        if nearest[1] != page or max(abs(nearest[2] - x), abs(nearest[3] - y)) > FARTHEST:
            faults.append(f"{word}: {(nearest[2] - x) / 72 * 25.4:+.1f} mm across, {(nearest[3] - y) / 72 * 25.4:+.1f} mm down"
                          + (f", page {nearest[1] + 1} for {page + 1}" if nearest[1] != page else ""))
        elif nearest[4] < contrast / 3:
            faults.append(f"{word}: hidden")
    return faults + [f"{one[0]}: too much" for one in left]


def run(*command, **options):
    return subprocess.run(command, check=True, capture_output=True, encoding="utf-8", errors="replace", **options)


def convert(kind, files, folder):
    run("soffice", f"-env:UserInstallation=file://{os.path.abspath('profile')}", "--headless", "--convert-to", kind, "--outdir", folder, *files)


def print_letter(rtf, pdf):
    folders = "".join(f"<dir>{folder}</dir>" for folder in FONTS)
    Path("fonts.conf").write_text(f"<fontconfig>{folders}<cachedir>{os.getcwd()}/cache</cachedir></fontconfig>")
    Path("letter.srf").write_text(f'release 25; rowframe(processing=7 richtext.initialfile="{rtf}") '
                                  'table(column=(type=char(9) name=a dbname="a") retrieve="select 1 as a")')
    return run(PROGRAM, "letter.srf", "--db", ":memory:", "-o", pdf,
               env=dict(os.environ, FONTCONFIG_FILE=os.path.abspath("fonts.conf"), QT_QPA_PLATFORM="offscreen")).stderr


def draw_both(name):
    for kind in ("theirs", "ours"):
        run("pdftoppm", "-r", "60", "-png", "-singlefile", f"{kind}/{name}.pdf", f"{kind}/{name}")
    run("convert", f"theirs/{name}.png", f"ours/{name}.png", "-bordercolor", "black", "-border", "1", "+append", f"{name}.png")


class Letters(unittest.TestCase):
    def test_words_stand_where_the_word_processor_has_them(self):
        keep = os.environ.get("LETTERS_KEEP")
        with tempfile.TemporaryDirectory() as scratch:
            os.chdir(keep or scratch)
            names = CHOSEN or [*LETTERS, *WRITTEN]
            for folder in ("made", "theirs", "ours"):
                Path(folder).mkdir(exist_ok=True)
            made = [name for name in names if name in LETTERS]
            for name in made:
                Path(f"made/{name}.fodt").write_text(LETTERS[name].fodt(), encoding="utf-8")
            if made:
                convert("rtf", [f"made/{name}.fodt" for name in made], "made")
            for name in set(names) - set(made):
                Path(f"made/{name}.rtf").write_text(HEAD + WRITTEN[name] + "}")
            convert("pdf", [f"made/{name}.rtf" for name in names], "theirs")
            for name in names:
                with self.subTest(name):
                    said = print_letter(f"made/{name}.rtf", f"ours/{name}.pdf")
                    if keep:
                        draw_both(name)
                    faults = differences(words_of(f"theirs/{name}.pdf"), words_of(f"ours/{name}.pdf"))
                    self.assertFalse(faults, f"{len(faults)} words, such as {'; '.join(faults[:5])}. {said}")


if __name__ == "__main__":
    CHOSEN = sys.argv[2:]
    unittest.main(argv=sys.argv[:1])
