#include "rf/engine/render/paint/items/rich_texts.h"

#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/layout/text_over_pages.h"
#include "rf/engine/render/paint/marks/letter_bars.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/rowframe.h"

namespace {

// Draws only the lines that are on this page: clipped lines would still be found by a text search in a PDF.
void draw(CVDevice& device, const CVRichLayout& text, CVPoint corner, const CVRect& area,
          std::optional<CVColor> color) {
    const CVSavedState saved(device);
    device.clip(area);
    const CVRect seen = device.clipBounds();
    text.draw(device, corner, seen.top + 1, seen.bottom, color);
}

} // namespace

void rfPaintRichText(RFInstance& instance, CVDevice& device, const RFGob& object, int row, const CVRect& place,
                     std::optional<CVColor> color) {
    const std::shared_ptr<CVRichLayout> text = rfRichTextOverPages(instance, object, row);
    draw(device, *text, {place.left, place.top}, place, color);
    rfWarnOfMissingCharacter(instance, object, text->missingCharacter());
    const int belowLetters = instance.units.printerY / 24; // three points
    if (instance.units.isOnPaper() && !object.flags.has(RFObjectFlag::heightAutosize) &&
        text->height() > place.height() + belowLetters)
        rfWarnOfCutText(instance, object, rfRichTextOf(instance, object, row).plainText());
}

void rfPaintLetterBand(RFInstance& instance, CVDevice& device, const RFBand& band, int row, CVPoint origin,
                       const CVRect& rect) {
    const RFLetter letter = rfLayOutLetter(instance, band, row);
    const RFRowframe& report = *instance.report;
    if (!instance.units.isOnPaper() || report.settings.print.hasBackground)
        device.fillRect(rect, rfResolveColor(uint32_t(report.settings.richText.backColor)));
    CVPoint corner{origin.x + letter.corner.x, origin.y + letter.corner.y};
    // A footer is at the lower end of its band, not directly below the text.
    if (band.kind == RFBandKind::footer && instance.units.isOnPaper())
        corner.y = std::max(corner.y, rect.bottom - letter.text->height());
    // What hangs in a letter may be anywhere on the sheet, but its lines are only those of this page.
    const bool isOnPaper = instance.units.isOnPaper();
    if (isOnPaper && band.kind == RFBandKind::detail)
        letter.text->draw(device, corner, rect.top + 1, std::min(rect.bottom, rfBandPlaces(instance).rows.bottom));
    else
        draw(device, *letter.text, corner, isOnPaper ? device.clipBounds() : rect, std::nullopt);
    rfWarnOfMissingCharacterInLetter(instance, letter.text->missingCharacter());
    // The ground of the letter has covered it.
    if (letter.headerOfFirstPage && letter.corner.y > 0 && report.settings.print.hasBackground)
        draw(device, *letter.headerOfFirstPage, {corner.x, corner.y - letter.headerOfFirstPage->height()},
             {device.clipBounds().left, origin.y, device.clipBounds().right, corner.y}, std::nullopt);
    rfPaintLetterBars(device, band, rect, origin.x + letter.corner.x);
}
