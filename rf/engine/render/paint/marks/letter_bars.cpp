/*
 * Measures, paints and hit-tests the bars in the header and footer of a letter window. The height
 * function decides which bars a band has, and painting stacks them by the same settings, so a bar
 * added to one must be added to the other. Painting and hit-testing share one list of tool places,
 * which keeps the visible buttons and the clickable ones alike. The status text and its bar also
 * depend on the editing state kept in the instance.
 */
#include "rf/engine/render/paint/marks/letter_bars.h"

#include "platform/draw/text/text.h"
#include "platform/richtext/rtf.h"
#include "platform/rows_by.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

namespace {

constexpr int kToolBar = 30, kRuler = 20, kTabBar = 12, kStatusBar = 22, kToolWidth = 68;
// The order must match RFLetterTool, since a place in this list is cast to the enumeration; the
// assertion checks only the number. Saving must stay last, because rfLetterTools hides it by
// shortening the list.
constexpr std::u16string_view kTools[] = {u"&First", u"&Previous", u"&Next", u"&Last", u"P&rint", u"&Save"};
static_assert(std::size(kTools) == cvValueCount<RFLetterTool>());
constexpr CVTextFlags kCentred = {CVTextBit::center, CVTextBit::verticalCenter, CVTextBit::singleLine};

CVRect toolRect(size_t tool) {
    // Buttons are 68 wide with gaps of 4, so tool 2 begins at 4 + 2 * 72 = 148.
    return CVRect::at(4 + int(tool) * (kToolWidth + 4), 3, kToolWidth, kToolBar - 7);
}

CVColor shadow() {
    return GetSysColor(CVSystemColor::buttonShadow);
}

void paintTools(CVDevice& device, const RFInstance& instance) {
    for (const RFLetterToolPlace& tool : rfLetterTools(instance)) {
        device.drawShape(CVShape::roundRectangle(tool.rect, {6, 6}), CVPen::solid(shadow()), CVBrush::solid(kWhite));
        ShrDrawText(device, tool.label, tool.rect, CVFont({.height = -12}), kCentred, kBlack);
    }
}

void paintRuler(CVDevice& device, const CVRect& bar, int left, double unit) {
    // Each mark is computed from the left end, so rounding does not add up along the ruler. The
    // unit, in pixels, must be positive, or the loop would never reach the right edge.
    for (int quarter = 0; left + quarter * unit / 4 < bar.right; ++quarter) {
        // Whole units get a mark of 6, halves 4 and quarters 2. With left at 20 and a unit of 96,
        // quarter 3 stands at 92.
        const int x = left + int(quarter * unit / 4), length = quarter % 4 == 0 ? 6 : quarter % 2 == 0 ? 4 : 2;
        // Ends one pixel above the bottom, where nextBar has drawn the shadow line.
        device.fillRect({x, bar.bottom - 1 - length, x + 1, bar.bottom - 1}, kBlack);
        if (quarter % 4 == 0)
            ShrDrawText(device, ShrIntegerText(quarter / 4), {x - 12, bar.top, x + 13, bar.bottom - 7},
                        CVFont({.height = -10}), kCentred, kBlack);
    }
}

// Marks the tab stops of all paragraphs of the letter.
void paintTabStops(CVDevice& device, const CVRect& bar, int left, double pixelsPerInch, const CVRichText& text) {
    using Kind = CVTabStop::Kind;
    for (const CVRichBlock& block : text.blocks) {
        for (const CVTabStop& tab : block.paragraph.format.tabs) {
            // Positions are in twips, 1440 to the inch: 720 at 96 pixels per inch is 48 pixels
            // from the left.
            const int x = left + int(tab.position * pixelsPerInch / kTwipsPerInch);
            device.fillRect({x - 1, bar.top + 2, x + 1, bar.bottom - 3}, kBlack);
            // The foot shows the kind: it points right for a left tab, left for a right tab, and
            // to both sides for the others.
            device.fillRect({x - (tab.kind == Kind::left ? 1 : 5), bar.bottom - 5,
                             x + (tab.kind == Kind::right ? 1 : 5), bar.bottom - 3},
                            kBlack);
        }
    }
}

RFLetterInHand inHand(const RFInstance& instance) {
    // Without a stored state, or where the form's habits do not ask for it, the default says that
    // nothing is edited and no bar is due.
    const auto* letter = instance.states.find<RFLetterInHand>();
    return letter && rfFormHabits(instance).writersSeeTheirReach() ? *letter : RFLetterInHand();
}

// Tells in how many letters a text will stand. Rows that are filtered out count, too. With one row there is no number,
// because other rows may be retrieved later.
std::u16string reachOf(const RFInstance& instance) {
    const int count = instance.columns->primary.rowCount() + instance.columns->filtered.rowCount();
    return count > 1 ? u"What you write here stands in all " + ShrIntegerText(count) + u" letters"
                     : u"What you write here stands in the letter of everybody who gets it";
}

} // namespace

int rfLetterBarsHeight(const RFBand& band) {
    const RFRichTextSettings& settings = band.instance.report->settings.richText;
    // Only the first band of its kind carries bars, so further headers and footers get no height.
    if (band.instance.units.isOnPaper() || band.instance.view.isWhole || band.index > 0 ||
        band.kind == RFBandKind::detail)
        return 0;
    // A bool times a height gives either the height or 0. Editing brings the status bar even if
    // the settings leave it out.
    if (band.kind == RFBandKind::footer)
        return (settings.hasStatusBar || inHand(band.instance).hasBar) * kStatusBar;
    // Tools and ruler without tab stops, for example, give 30 + 20 = 50.
    return settings.showsTools() * kToolBar + settings.hasRulerBar * kRuler + settings.hasTabBar * kTabBar;
}

void rfPaintLetterBars(CVDevice& device, const RFBand& band, const CVRect& bandRect, int textLeft) {
    const int height = rfLetterBarsHeight(band);
    if (height == 0)
        return;
    RFInstance& instance = band.instance;
    const RFRichTextSettings& settings = instance.report->settings.richText;
    // In a footer the bar ends at the lower edge of the band; in a header the bars go down from
    // its top.
    int y = band.kind == RFBandKind::footer ? bandRect.bottom - height : bandRect.top;
    const auto nextBar = [&](int barHeight) {
        // Braces evaluate from left to right, so the top takes the old y before the bottom
        // advances it. With parentheses that order would not be guaranteed.
        const CVRect bar{bandRect.left, y, bandRect.right, y += barHeight};
        device.fillRect(bar, GetSysColor(CVSystemColor::buttonFace));
        device.fillRect({bar.left, bar.bottom - 1, bar.right, bar.bottom}, shadow());
        return bar;
    };
    if (band.kind == RFBandKind::footer) {
        // Rows count from 0 but are shown from 1: row 0 of 12 reads "1 / 12".
        const std::u16string status = inHand(instance).isWritten
                                          ? reachOf(instance)
                                          : ShrIntegerText(instance.columns->currentRow + 1) + u" / " +
                                                ShrIntegerText(instance.columns->primary.rowCount());
        ShrDrawText(device, status, nextBar(kStatusBar), CVFont({.height = -12}), kCentred, kBlack);
        return;
    }
    const double inch = rfRichLook(instance).pixelsPerInch;
    if (settings.showsTools()) {
        nextBar(kToolBar);
        paintTools(device, instance);
    }
    // For units other than thousandths of an inch the ruler counts centimetres: 96 pixels per inch
    // give about 37.8 for each.
    if (settings.hasRulerBar)
        paintRuler(device, nextBar(kRuler), textLeft,
                   instance.units.kind == RFUnitKind::thousandthsInch ? inch : inch / 2.54);
    // The stops come from the detail's rich text, which is parsed anew at each painting.
    if (settings.hasTabBar)
        paintTabStops(device, nextBar(kTabBar), textLeft, inch, cvReadRtf(instance.report->detail->text()));
}

std::vector<RFLetterToolPlace> rfLetterTools(const RFInstance& instance) {
    std::vector<RFLetterToolPlace> tools;
    const RFRichTextSettings& settings = instance.report->settings.richText;
    // Without the save button the loop ends one earlier, at 5 of the 6 tools.
    if (instance.presentation == RFPresentation::richText && !instance.units.isOnPaper() && settings.showsTools())
        for (size_t tool = 0; tool < std::size(kTools) - !settings.hasSaveButton; ++tool)
            tools.push_back({RFLetterTool(tool), kTools[tool], toolRect(tool)});
    return tools;
}

// Hidden tools are not in the list and so cannot be hit. A point in the gap between two buttons
// gives nothing.
std::optional<RFLetterTool> rfLetterToolAt(const RFInstance& instance, CVPoint point) {
    for (const RFLetterToolPlace& place : rfLetterTools(instance))
        if (place.rect.contains(point))
            return place.tool;
    return std::nullopt;
}
