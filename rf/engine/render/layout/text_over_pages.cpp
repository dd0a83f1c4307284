/*
 * Splits growing text at page ends so that no line is cut. RFTextOverPages::of() decides whether
 * plain text needs this and fixes the lengths, from which part() computes the lines of each page
 * and height() the total with the empty room. Rich text goes through its own layout object
 * instead, which is told where the pages end. Both start from the object's top on the strip, so
 * the band must have a place or a measured top first.
 */
#include "rf/engine/render/layout/text_over_pages.h"

#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/layout/geometry.h"
#include "rf/engine/render/layout/layout_service.h"
#include "rf/engine/render/layout/sliding_objects.h"
#include "rf/engine/render/layout/strip.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

// Copies of a label are excluded, as are objects in bands that do not belong to the rows, such as
// page headers.
bool rfMayGoOverPages(const RFGob& object) {
    using enum RFBandKind;
    const RFBandKind band = object.band->kind;
    const bool isText = object.isField() || object.kind == RFObjectKind::text || object.kind == RFObjectKind::tableBlob;
    return isText && object.flags.has(RFObjectFlag::heightAutosize) && object.band->heightAutosize &&
           !object.labelOriginal && (band == detail || band == groupHeader || band == groupTrailer || band == summary);
}

// The page height must be at least 1, because it is used as a divisor. With pages of 1000 and a
// top of 2930 the room is 70: a text at 40 with lines of 20 needs 80 for its first two lines, so
// the band is better off on the next page.
bool rfPageEndDisturbs(RFInstance& instance, const RFBand& band, int row, int32_t top) {
    constexpr int kLeastLines = 2;
    const int32_t room = instance.pages.pageHeight - top % instance.pages.pageHeight;
    int32_t firstLines = INT32_MAX;
    for (const auto& object : band.objects) {
        if (!rfIsVisibleInLine(instance, *object, row))
            continue;
        const RFRect rect = rfObjectRowRect(instance, *object, row);
        if (!rfMayGoOverPages(*object)) {
            // An object that ends exactly at the page end is not cut.
            if (rect.top < room && rect.bottom > room)
                return true;
        } else if (object->kind != RFObjectKind::tableBlob) {
            const int32_t line = static_cast<const RFTextualGob&>(*object).lineHeight(instance, row);
            // The smallest value counts, so one text that gets its first lines onto the page is
            // enough to keep the band there.
            firstLines = std::min(firstLines, rect.top + std::min(rect.height(), kLeastLines * line));
        }
    }
    return firstLines != INT32_MAX && firstLines > room;
}

namespace {
int32_t topOnStrip(RFInstance& instance, const RFGob& object, int row) {
    const std::optional<int32_t> band = rfBandTopOnStrip(instance, *object.band, row);
    // A result of -1 means that the band is not shown with the row.
    return band ? *band + rfObjectRowY(instance, object, row) : -1;
}
} // namespace

std::optional<RFTextOverPages> RFTextOverPages::of(RFInstance& instance, const RFGob& object, int row) {
    const int32_t pageHeight = instance.pages.pageHeight;
    // Rows noted as low drop out here before anything is measured, which keeps the usual case
    // cheap.
    if (!instance.units.isOnPaper() || pageHeight < 1 || !rfMayGoOverPages(object) ||
        rfLayoutOf(instance).sliding.isLowItem(object, row) || rfShowsRichText(instance, object) ||
        object.kind == RFObjectKind::tableBlob || !instance.columns->primary.isRow(row))
        return std::nullopt;
    const int32_t top = topOnStrip(instance, object, row);
    const int32_t textHeight = rfLayoutOf(instance).sliding.autoHeight(object, row);
    if (top < 0 || textHeight <= pageHeight - top % pageHeight)
        return std::nullopt;
    const int32_t lineHeight = static_cast<const RFTextualGob&>(object).lineHeight(instance, row);
    // Higher lines would make the room for whole lines on a page 0, and height() divides by it.
    if (lineHeight < 1 || lineHeight > pageHeight)
        return std::nullopt;
    return RFTextOverPages(top, textHeight, lineHeight, pageHeight);
}

// With pages of 1000, a top of 900 and lines of 30, the first page has room for 100, of which 90
// hold whole lines; further pages hold 990. The initializers build on each other, so the members
// must stay declared in this order.
RFTextOverPages::RFTextOverPages(int32_t top, int32_t textHeight, int32_t lineHeight, int32_t pageHeight)
    : m_top(top), m_textHeight(textHeight), m_pageHeight(pageHeight), m_roomOnFirst(pageHeight - top % pageHeight),
      m_onFirst(m_roomOnFirst - m_roomOnFirst % lineHeight), m_onAnyOther(pageHeight - pageHeight % lineHeight) {}

RFTextOverPages::Part RFTextOverPages::part(int32_t pagesBefore) const {
    if (pagesBefore < 1)
        return {0, m_onFirst, 0};
    // In that example the second page begins at 100 with a shift of 100 - 90 = 10, and the third
    // at 1100 with 1100 - 90 - 990 = 20.
    const int32_t top = m_roomOnFirst + (pagesBefore - 1) * m_pageHeight;
    return {top, top + m_onAnyOther, top - m_onFirst - (pagesBefore - 1) * m_onAnyOther};
}

int32_t RFTextOverPages::height() const {
    // The shift of the last page is the room left empty in total. A text of 1200 gives (1200 - 90
    // - 1) / 990 + 1 = 2 and so 1220. The -1 keeps a text that exactly fills its last page from
    // counting another one.
    return m_textHeight + part((m_textHeight - m_onFirst - 1) / m_onAnyOther + 1).shift;
}

RFTextOverPages::Part RFTextOverPages::partOnPageAt(int32_t stripY) const {
    return part(stripY / m_pageHeight - m_top / m_pageHeight);
}

std::shared_ptr<CVRichLayout> rfRichTextOverPages(RFInstance& instance, const RFGob& object, int row) {
    const int32_t pageHeight = instance.pages.pageHeight;
    const bool isBroken = instance.units.isOnPaper() && pageHeight > 0 && rfMayGoOverPages(object) &&
                          instance.columns->primary.isRow(row);
    const int32_t top = isBroken ? topOnStrip(instance, object, row) : -1;
    std::shared_ptr<CVRichLayout> text = rfLayOutRichText(instance, object, row);
    // Only the room on the first page depends on the row; all further pages are full ones.
    if (top >= 0)
        text->breakOverPages(pageHeight - top % pageHeight, pageHeight);
    else
        text->joinPages();
    return text;
}

int32_t rfRichTextHeightOverPages(RFInstance& instance, const RFGob& object, int row) {
    const int32_t inOnePiece = rfLayoutOf(instance).sliding.autoHeight(object, row);
    // Empty text stays at 0 without being laid out, and breaking never makes the height smaller
    // than in one piece.
    return inOnePiece == 0 ? 0 : std::max(inOnePiece, rfRichTextOverPages(instance, object, row)->height());
}
