#!/usr/bin/env python3
"""Writes letters and other documents, one of each kind, as flat OpenDocument files into the current folder."""
import base64
import struct
import zlib

NAMES = {
    "office": "office:1.0", "style": "style:1.0", "text": "text:1.0", "table": "table:1.0", "draw": "drawing:1.0",
    "fo": "xsl-fo-compatible:1.0", "svg": "svg-compatible:1.0"}
SPACES = "".join(f' xmlns:{name}="urn:oasis:names:tc:opendocument:xmlns:{space}"' for name, space in NAMES.items())
PAGE = ('<style:page-layout-properties fo:page-width="21cm" fo:page-height="29.7cm" fo:margin-top="2cm" '
        'fo:margin-bottom="2cm" fo:margin-left="2.5cm" fo:margin-right="2cm"/>')
BORDER = 'fo:border="0.5pt solid #000000" fo:padding="0.15cm"'


def style(name, family, properties="", parent="Standard"):
    return f'<style:style style:name="{name}" style:family="{family}" style:parent-style-name="{parent}">{properties}</style:style>'


def letters(look):
    return f"<style:text-properties {look}/>"


def lines(look):
    return f"<style:paragraph-properties {look}/>"


STYLES = (
    '<style:default-style style:family="paragraph"><style:text-properties style:font-name="Liberation Serif" '
    'fo:font-family="\'Liberation Serif\'" fo:font-size="12pt"/></style:default-style>'
    + '<style:style style:name="Standard" style:family="paragraph">' + lines('fo:margin-bottom="0.15cm"') + "</style:style>"
    + style("Big", "paragraph", letters('fo:font-size="18pt" fo:color="#204080"'))
    + style("BigItalic", "paragraph", letters('fo:font-style="italic"'), "Big")
    + '<style:style style:name="Graphics" style:family="graphic"/>'
    + '<text:notes-configuration text:note-class="footnote" style:num-format="1"/>')
LOOKS = (
    style("Centred", "paragraph", lines('fo:text-align="center"'))
    + style("FromRight", "paragraph", lines('fo:text-align="end" style:writing-mode="rl-tb"'))
    + style("Underline", "paragraph", lines('fo:border-bottom="1pt solid #cc0000" fo:keep-with-next="always" fo:padding="0.1cm"'))
    + style("NewPage", "paragraph", lines('fo:break-before="page"'))
    + '<style:style style:name="Bold" style:family="text">' + letters('fo:font-weight="bold"') + "</style:style>"
    + '<style:style style:name="Small" style:family="text">' + letters('fo:font-variant="small-caps" fo:letter-spacing="0.05cm"') + "</style:style>"
    + '<style:style style:name="Cell" style:family="table-cell"><style:table-cell-properties ' + BORDER + "/></style:style>"
    + '<style:style style:name="Head" style:family="table-cell"><style:table-cell-properties ' + BORDER + ' fo:background-color="#dde6f0"/></style:style>')


def write(name, body, looks="", master=""):
    with open(name + ".fodt", "w", encoding="utf-8") as file:
        file.write(f'''<?xml version="1.0" encoding="UTF-8"?>
<office:document{SPACES} xmlns:xlink="http://www.w3.org/1999/xlink" office:version="1.2"
 office:mimetype="application/vnd.oasis.opendocument.text"><office:styles>{STYLES}</office:styles>
<office:automatic-styles><style:page-layout style:name="Sheet">{PAGE}</style:page-layout>{LOOKS}{looks}</office:automatic-styles>
<office:master-styles><style:master-page style:name="Standard" style:page-layout-name="Sheet">{master}</style:master-page></office:master-styles>
<office:body><office:text>{body}</office:text></office:body></office:document>''')


def p(text="", look="Standard"):
    return f'<text:p text:style-name="{look}">{text}</text:p>'


def span(text, look):
    return f'<text:span text:style-name="{look}">{text}</text:span>'


# Lists: each level is the form of its numbers, how many levels they show, and its indent.
def list_style(name, *levels):
    xml = f'<text:list-style style:name="{name}">'
    for level, (numbers, shown, behind, indent) in enumerate(levels, 1):
        kind, look = (("bullet", 'text:bullet-char="•"') if numbers == "•" else
                      ("number", f'style:num-format="{numbers}" text:display-levels="{shown}" style:num-suffix="{behind}"'))
        xml += (f'<text:list-level-style-{kind} text:level="{level}" {look}><style:list-level-properties '
                'text:list-level-position-and-space-mode="label-alignment"><style:list-level-label-alignment '
                f'text:label-followed-by="listtab" fo:text-indent="-1cm" fo:margin-left="{indent}cm"/>'
                f"</style:list-level-properties></text:list-level-style-{kind}>")
    return xml + "</text:list-style>"


def items(name, *texts, more=""):
    return (f'<text:list text:style-name="{name}" {more}>' +
            "".join(f"<text:list-item>{text}</text:list-item>" for text in texts) + "</text:list>")


def table(rows, widths, look=""):
    looks = f'<style:style style:name="Table" style:family="table"><style:table-properties style:width="{sum(widths)}cm" {look}/></style:style>'
    columns = ""
    for number, width in enumerate(widths):
        looks += (f'<style:style style:name="Column{number}" style:family="table-column"><style:table-column-properties '
                  f'style:column-width="{width}cm"/></style:style>')
        columns += f'<table:table-column table:style-name="Column{number}"/>'
    return looks, f'<table:table table:style-name="Table">{columns}{"".join(rows)}</table:table>'


def row(*cells, look="Cell", first=""):
    return "<table:table-row>" + "".join(
        cell if cell.startswith("<table") else
        f'<table:table-cell table:style-name="{look}" {first if not number else ""}>{p(cell)}</table:table-cell>'
        for number, cell in enumerate(cells)) + "</table:table-row>"


def png(width, height, color):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    pixels = (b"\0" + bytes(color) * width) * height
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", width, height, 8, 2, 0, 0, 0)) +
            chunk(b"IDAT", zlib.compress(pixels)) + chunk(b"IEND", b""))


def picture(data, anchor="as-char", place=""):
    return (f'<draw:frame draw:style-name="Graphics" text:anchor-type="{anchor}" svg:width="3cm" svg:height="1.5cm" {place}>'
            f"<draw:image><office:binary-data>{base64.b64encode(data).decode()}</office:binary-data></draw:image></draw:frame>")


def note(number, text):
    return (f'<text:note text:id="note{number}" text:note-class="footnote"><text:note-citation>{number}</text:note-citation>'
            f"<text:note-body>{p(text)}</text:note-body></text:note>")


LOGO = b'''<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><rect width="40" height="20" fill="#204080"/></svg>'''

write("letterhead", p("Dear customer,") + "".join(p(f"Reason {i}. " + "We write because we can. " * 16) for i in range(14)) + p("Yours"),
      master=f'<style:header>{p("Mill and Co, page <text:page-number/> of <text:page-count/>")}</style:header>'
             f'<style:footer>{p("Account 42")}</style:footer>')
write("address",
      p('<draw:frame draw:style-name="Window" text:anchor-type="paragraph" svg:x="2.5cm" svg:y="4.5cm" svg:width="8cm" '
        f'svg:height="2.5cm"><draw:text-box>{p("Ann Lee")}{p("Mill Street 3")}</draw:text-box></draw:frame>') +
      p() * 5 + p(span("Your order", "Bold")) + p("Dear Ann, thank you.") +
      p('On <text:date text:date-value="2020-02-03">02/03/20</text:date>'),
      style("Window", "graphic", '<style:graphic-properties style:vertical-pos="from-top" style:vertical-rel="page" '
            'style:horizontal-pos="from-left" style:horizontal-rel="page" style:wrap="parallel" fo:border="none"/>', "Graphics"))
write("lists",
      p("Agenda") + items("Plain", p("one"), p("two") + items("Plain", p("below"), p("below too")), p("three")) +
      p("Between") + items("Plain", p("four"), more='text:continue-numbering="true"') +
      items("Chapters", p("first") + items("Chapters", p("part"), p("second part")), p("second") + items("Chapters", p("again"))) +
      items("Points", p("point"), p("another")),
      list_style("Plain", ("1", 1, ".", 1.2), ("a", 1, ")", 2.2)) + list_style("Points", ("•", 1, "", 1.2)) +
      list_style("Chapters", ("I", 1, ".", 1.2), ("1", 2, ".", 2.2)))
looks, cells = table([row("Article", "Number", "Price", look="Head"), row("Chair", "2", "40.00"),
                      row("Total", "<table:covered-table-cell/>", "80.00", first='table:number-columns-spanned="2"')], [6, 6, 4.5],
                     'table:align="left"')
write("table", p("Your invoice") + cells + p("Thank you"), looks)
looks, cells = table([row("ראשון", "שני", "שלישי")], [6, 4, 4.5], 'table:align="right" style:writing-mode="rl-tb"')
write("from_right", p("שלום לכולם", "FromRight") + cells + p("مرحبا بكم 123", "FromRight"), looks)
write("pictures", p("Drawn " + picture(LOGO)) + p("Painted " + picture(png(40, 20, (200, 30, 30)))) +
      p("Beside " + picture(png(40, 20, (30, 160, 30)), "paragraph", 'svg:x="8cm" svg:y="0cm"') + "it"))
write("notes", p("Prices" + note(1, "Without tax.") + " hold until May" + note(2, "Of this year.") + ".") + p("More"))
write("styles", p("From a style that is from another", "BigItalic") + p("Big", "Big") + p("Above a line", "Underline") +
      p('See <text:a xlink:href="http://example.com/">our page</text:a> for ' + span("more", "Small")))
write("pages", p("First") + p("Second", "NewPage") + p('Page <text:page-number style:num-format="i">i</text:page-number>'))
write("remarks", p('<text:bookmark-start text:name="here"/>Marked<text:bookmark-end text:name="here"/> and '
                   f'<office:annotation>{p("Really?")}</office:annotation>remarked') +
      p('<text:hidden-text text:string-value="never" text:condition="ooow:0" text:is-hidden="true"/>Seen'))
