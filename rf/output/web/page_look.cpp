/*
 * Writes style rules into an RFMarkup: boxes on a page to read, default looks of controls, and a
 * media block that turns bands made for paper into stacks for a narrow screen. The functions keep
 * nothing between calls, but rfWriteLookOnPhones reads the frame and accent variables that
 * rfWriteLookOfControls sets, so both need the same owner. Where two rules weigh the same the
 * later one wins, so the general layout comes first and special kinds of page follow.
 */
#include "rf/output/web/page_look.h"

#include "platform/draw/look.h"
#include "rf/output/bands/narrow_lines.h"
#include "rf/output/web/markup.h"
#include "rf/output/web/script/client_script.h"

#include <algorithm>

namespace {

std::u16string colorText(CVSystemColor color) {
    return rfWebColorText(GetSysColor(color));
}

// Within quotes, and within the element of a style sheet.
std::u16string cssText(std::u16string_view words) {
    // A raw line break would end a quoted string in a style sheet, so each becomes a space; a CR
    // LF pair gives two.
    std::u16string text;
    for (const char16_t c : words) {
        if (c == u'\n' || c == u'\r')
            text += u' ';
        else if (c == u'<')
            text += u"\\3c ";
        else
            (text += c == u'"' || c == u'\\' ? u"\\" : u"") += c;
    }
    // The space behind `\3c ` ends the escape: a less-than sign before B becomes `\3c B`, where
    // `\3cB` would name another character.
    return text;
}

} // namespace

void rfWriteBoxesToRead(RFMarkup& out, std::u16string_view boxes) {
    // appearance:none removes the browser's own box, so the marks are background images, which
    // print-color-adjust keeps on paper. `boxes` must be one selector, since attributes are put
    // right behind it: in a comma list they would reach only the last part.
    out << boxes << u"{appearance:none;box-sizing:border-box;border:1px solid " << colorText(CVLook::kPaleText)
        << u";border-radius:2px;background:#fff center/9px no-repeat;print-color-adjust:exact}\r\n"
        << boxes << u"[type=radio]{border-radius:50%}\r\n"
        << boxes << u"[type=radio]:checked{background-image:radial-gradient(circle,#000 2.6px,transparent 3.6px)}\r\n"
        << boxes << u"[type=checkbox]:checked{background-image:url(\"data:image/svg+xml,%3Csvg xmlns="
        << u"'http://www.w3.org/2000/svg' viewBox='0 0 9 9'%3E%3Cpath d='M1 4.5l2.5 2.5L8 1.5' fill='none' "
        << u"stroke='black' stroke-width='1.6'/%3E%3C/svg%3E\")}\r\n"
        << boxes << u"[aria-checked=mixed]{background-image:linear-gradient(#000,#000);background-size:7px 2px}\r\n";
}

void rfWriteLookOfControls(RFMarkup& out, std::u16string_view owner, CVSize air) {
    const std::u16string frame = colorText(CVLook::kFrame), accent = colorText(CVLook::kAccent);
    out << owner << u"{--rf-frame:" << frame << u";--rf-accent:" << accent << u";accent-color:" << accent;
    // A height of 2 and a width of 4 give `2px 4px` and, for the reach, `-2px -4px`. At width 0
    // neither is written, whatever the height.
    if (air.width > 0) // the text stays at its place
        out << u";--rf-air:" << air.height << u"px " << air.width << u"px;--rf-reach:-" << air.height << u"px -"
            << air.width << u"px";
    // A selector in :where weighs nothing, so the plain frames yield to what the definition sets.
    // The focus outline and the read-only rule name the owner outside :where and do weigh. The
    // arrows have an empty alternative text, so that screen readers take the order from aria-sort
    // alone.
    out << u"}\r\n"
        // on one line, behind which a long style sheet may be cut
        << u"@media screen{:where(" << owner << u") :where(input,select,textarea){border-radius:4px}:where(" << owner
        << u") :where(button,input[type=button]){border:1px solid " << frame
        << u";border-radius:4px;background-color:#fff;cursor:pointer}:where(" << owner
        << u") :where(button,input[type=button]):hover:enabled{border-color:" << accent << u"}" << owner
        << u" :is(input,select,textarea,button,th>*):focus-visible{outline:2px solid " << accent
        << u";outline-offset:0}" << owner
        << u" .rfopen input:not([readonly],:focus):hover{background-color:#8882}"
        // What is locked looks like a text.
        << owner << u" :is(input,textarea)[readonly]{border-color:transparent}" << owner
        << u" th>[role=button]{cursor:pointer;overflow:visible}" << owner
        << u" [aria-sort=ascending]>:after{content:\" \\2191\" / \"\"}" << owner
        << u" [aria-sort=descending]>:after{content:\" \\2193\" / \"\"}}\r\n";
}

void rfWriteLookOnPhones(RFMarkup& out, const RFPhonePage& page) {
    constexpr int kEdges = 32, kUsualPhone = 480;
    // A band is a span right in the owner or its form, or a row of .rfrows; a line is a band
    // without data-flat; an item stands in a line directly or in one of its cells. Since :is takes
    // the weight of its heaviest part, these selectors weigh the same for spans and rows.
    const std::u16string owner(page.owner),
        band = rfJoined(u":is(", owner, u">span,", owner, u">form>span,", owner, u" .rfrows tr)"),
        line = band + u":not([data-flat])",
        cell(page.headings.empty() ? u":is(td,th)" : u"td"), // else each value has its heading beside it
        item = rfJoined(u":is(", line, u">:not(td,th),", line, u'>', cell, u">*)");
    const auto rule = [&](std::initializer_list<std::u16string_view> selector, std::u16string_view declarations) {
        for (const std::u16string_view part : selector)
            out << part;
        out << u'{' << declarations << u"}\r\n";
    };
    const std::u16string paleLine = u"border-top:1px solid " + colorText(CVLook::kPaleLine);
    // On paper fields are too small for a finger, also where all of them fit.
    const int width = std::max(page.width + kEdges, page.hasFields ? kUsualPhone : 0);
    // The limit is the page's width plus 32, at least 480 with fields and at most 600: a page of
    // 300 gives 332, or 480 with fields, and one of 700 gives 600.
    out << u"@media screen and (max-width:" << std::min(width, kWidestPhone) << u"px){\r\n";
    // Letters of 9 points are as large then as those of the telephone itself. Where several stand side by side as on
    // paper, they need the room.
    const bool isAsOnPaper = page.headings.empty() && !page.hasPairs && !page.isOfLabels;
    // Nine points are 12 pixels: 1.3 makes them 15.6, and 1.15 makes them 13.8.
    rule({owner}, isAsOnPaper ? u"zoom:1.15;width:auto!important;height:auto!important"
                              : u"zoom:1.3;width:auto!important;height:auto!important");
    if (page.isFromRight)
        rule({owner}, u"direction:rtl");
    // The flex column also makes `order` work, by which a flat title below moves to the front.
    rule({owner, u",", owner, u">form"}, u"display:flex;flex-direction:column");
    // What differs between bands comes from variables with a fallback: a band without --rf-band is
    // a wrapping flex box, and the column template counts only where the band asks for a grid.
    rule({line}, u"position:relative!important;top:auto!important;height:auto!important;overflow:clip!important;"
                 u"display:var(--rf-band,flex);grid-template-columns:repeat(" +
                     ShrIntegerText(RFNarrowPlace::kColumns) +
                     u",minmax(0,1fr));flex-wrap:wrap;align-items:center;gap:6px var(--rf-gap,10px);padding:6px "
                     u"4px;box-sizing:border-box;background-image:none");
    rule({item},
         u"position:relative!important;inset:auto!important;max-width:var(--rf-most,100%);box-sizing:border-box;"
         u"grid-area:var(--rf-at,auto);justify-self:var(--rf-side,auto)");
    rule({line, u"[data-newpage]:not(:first-child)"}, u"margin-top:24px;padding-top:24px;" + paleLine);
    rule({line, u"[data-later]"}, u"display:none");
    const std::u16string side = page.isFromRight ? u"text-align:right" : u"text-align:left";
    // Only texts without child elements lose their size here. The side has no !important, so an
    // alignment set on the element itself holds.
    rule({item, u":is(span,div):not(:has(*))"}, u"width:auto!important;height:auto!important;line-height:1.2!important;"
                                                u"white-space:var(--rf-wrap,normal);word-break:normal;" +
                                                    side);
    rule({item, u":is(input:not([type=button]),textarea)"}, u"text-align:left!important");
    const std::u16string field = item + u":is(input:not([type=checkbox],[type=radio],[type=button]),textarea,select)";
    // The fallback is 0px with its unit, since calc cannot take a bare 0 from a percentage.
    rule({field},
         u"width:calc(100% - var(--rf-space,0px))!important;margin:0!important;box-sizing:border-box!important");
    rule({field, u":not([readonly])"}, u"min-height:34px;padding:4px 8px!important;"
                                       u"border:1px solid var(--rf-frame)!important;border-radius:4px");
    rule({field, u"[readonly]"}, u"padding:0!important;border:0!important");
    rule({item, u":is(textarea)"}, u"height:auto!important;field-sizing:content");
    // Texts of one line stand in the middle, as in the other fields. The selector weighs as much as theirs.
    rule({item, u":is(textarea:not([type=button])):not([readonly])"},
         u"min-height:34px!important;padding:8px!important");
    // Boxes and their words follow each other.
    rule({item, u":has(>[type=checkbox],>label)"}, u"display:flex;flex-wrap:wrap;gap:4px 18px;align-items:center;"
                                                   u"width:auto!important;height:auto!important;min-height:24px");
    rule({item, u">label"}, u"display:flex;gap:6px;align-items:center");
    rule({u":is(", item, u",", item, u">label)>:is(input,span)"},
         u"position:static!important;width:auto!important;height:auto!important");
    // Boxes match the rule above as inputs too; the attribute makes this selector heavier, so they
    // get 17 pixels instead of auto.
    rule({u":is(", item, u",", item, u">label)>:is([type=checkbox],[type=radio])"},
         u"width:17px!important;height:17px!important");
    rule({item, u":not(:focus)"}, u"outline:none!important");
    rule({item, u"[type=button]"}, u"min-height:32px;width:auto!important;padding:1px 11px");
    rule({item, u"[role=heading]"}, u"flex:0 0 100%");
    rule({item, u":is(img,svg)"}, u"height:auto!important");
    rule({item, u">img"}, u"max-width:100%;height:auto"); // of a live page
    rule({item, u":is(hr)"}, u"width:auto!important;height:0!important;margin:0!important;"
                             u"display:var(--rf-rule,none)!important");
    // A cell counts as empty when it has no child elements but lines and empty spans. Text right
    // in a cell does not count, so it must stand within an element.
    rule({item, u":is(div:empty),", line, u">", cell, u":not(:has(>:not(hr,span:empty)))"}, u"display:none!important");
    if (!page.hasPairs) // else an empty value keeps its place beside its label
        rule({item, u":is(span:empty)"}, u"display:none!important");

    // A title that stands before the bands comes first, and the band below it has nothing else.
    rule({line, u":not(:has(>:not(hr,div:empty,td,th),>", cell, u">:not(hr,span:empty)))"}, u"display:none!important");
    rule({band, u"[data-flat]:has(>[role=heading])"},
         u"order:-1;position:relative!important;height:auto!important;padding:6px 4px;box-sizing:border-box");
    rule({band, u"[data-flat]>[role=heading]"},
         u"position:static!important;width:auto!important;height:auto!important");

    if (page.isDrawing) {
        rule({band, u",", band, u">span"}, u"position:static!important;width:auto!important;height:auto!important");
        rule({owner, u" img"}, u"width:100%!important;height:auto!important");
    }
    // Label and value fill the two grid columns in turn. If an empty value vanished, the next
    // label would slip into its column.
    if (page.hasPairs) {
        rule({line}, u"display:grid;grid-template-columns:34% minmax(0,1fr);align-items:baseline");
        rule({line, u">[role=heading]"}, u"grid-column:1/-1");
        rule({line, u"+", line}, paleLine);
    }
    if (page.isOfLabels) {
        rule({line}, u"row-gap:2px!important;padding:0 4px!important");
        // With --rf-begin at 1px an item gets a line of 1 pixel and 8 pixels of room above it;
        // without it both are 0.
        rule({line, u">span"}, u"border-top:var(--rf-begin,0) solid " + colorText(CVLook::kPaleLine) +
                                   u"!important;padding-top:calc(8*var(--rf-begin,0px))!important");
    }
    if (page.headings.empty()) {
        out << u"}\r\n";
        return;
    }
    rule({owner, u" .rfrows tr"}, paleLine);
    rule({line, u">td"}, u"display:flex;flex:0 0 100%;align-items:baseline;gap:10px");
    rule({line, u">td:has([type=checkbox],[type=radio])"}, u"align-items:center");
    rule({line, u">td,", line, u">td>*"}, u"min-width:0;font-size:9pt!important;line-height:1.2!important");
    rule({line, u">td:before"}, u"flex:0 0 34%;font:9pt Arial,sans-serif;color:" + colorText(CVLook::kPaleText));
    // A total tells what it is of in its first cell, as does one that spans several columns. Those behind it say in
    // which column they stand.
    constexpr std::u16string_view kPlain = u":not([colspan],[data-column])";
    // nth-child counts cells, not columns: behind a cell over columns 1 and 2, the second cell
    // stands in column 3. Cells with colspan or data-column are therefore left out here, and
    // data-column has its own selector below. In a total, td:has(*)~td takes only cells behind the
    // first filled one.
    const std::u16string all = rfJoined(line, u":not([data-total])>td", kPlain),
                         further = rfJoined(line, u"[data-total]>td:has(*)~td", kPlain);
    // Columns count from 0 here but from 1 in the page: headings[0] goes to nth-child(1) and to
    // data-column 1.
    for (size_t column = 0; column < page.headings.size(); ++column) {
        const std::u16string number = ShrIntegerText(int(column + 1));
        rule({u":is(", all, u",", further, u"):nth-child(", number, u"):before,", line, u">td[data-column=\"", number,
              u"\"]:before"},
             rfJoined(u"content:\"", cssText(page.headings[column]), u'"'));
    }
    // Headings by which people sort stay, as buttons.
    rule({owner, u" thead:not(:has([role=button]))"}, u"display:none!important");
    rule({owner, u" thead tr"}, u"position:relative!important;top:auto!important;height:auto!important;display:flex;"
                                u"flex-wrap:wrap;gap:6px;padding:6px 4px;box-sizing:border-box");
    rule({owner, u" th>:not([role=button])"}, u"display:none");
    rule({owner, u" th>[role=button]"},
         u"position:static!important;width:auto!important;height:auto!important;white-space:nowrap;padding:2px 8px;"
         u"border:1px solid var(--rf-frame);border-radius:14px;font-weight:normal");
    rule({owner, u" th[aria-sort]>[role=button]"},
         u"color:#fff;background:var(--rf-accent);border-color:var(--rf-accent)");
    out << u"}\r\n";
}
