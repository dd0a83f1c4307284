// The mark of the current row, as the host chose it.
#include "platform/draw/pictures/picture.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/row_geometry.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <string_view>

namespace {

// "#" is black, "." white, a blank lets the ground through.
constexpr std::string_view kHand[] = {
    "   ####        ", "  #....######  ", " #..........#  ", "#.....######   ", "#.....####     ",
    "#........#     ", "#.....####     ", "#........#     ", " #....###      ", "  #####        ",
};

// Each character becomes one rectangle of 1 by 1, so the hand measures 15 by 10 and takes no part
// in the zoom here.
void drawHand(CVDevice& device, CVPoint at) {
    for (int y = 0; y < int(std::size(kHand)); ++y)
        for (int x = 0; x < int(kHand[y].size()); ++x)
            if (kHand[y][size_t(x)] != ' ')
                device.fillRect(CVRect::at(at.x + x, at.y + y, 1, 1), kHand[y][size_t(x)] == '#' ? kBlack : kWhite);
}

} // namespace

void RFPaintService::paintCurrentRowMark() {
    const RFRowIndicator& indicator = m_instance.view.rowIndicator;
    if (indicator.kind == RFRowIndicator::Kind::none || isOnPaper())
        return;
    std::optional<CVRect> row = rfInstanceGetRowRect(m_instance, m_instance.columns->currentRow);
    if (!row)
        return;
    CVSavedState saved(m_device);
    // The extra pixel above and below leaves room for the frame, which starts one pixel above its
    // row. Without it the first visible row would lose its upper line.
    m_device.clip(m_places.rows.grown(0, 1));
    // Taken before the frame case moves row->top, and shifted by the scroll position so that the
    // mark moves with the rows.
    const CVPoint corner{row->left + indicator.x - m_instance.view.scrollX, row->top + indicator.y};
    switch (indicator.kind) {
    case RFRowIndicator::Kind::frame:
        --row->top;
        // The frame needs focus and a report that can be edited, and gives way to grid lines.
        if (m_instance.view.hasFocus && !m_instance.report->settings.isReadOnly && !rfGridLinesVisible(m_instance) &&
            needsPaint(*row))
            m_device.drawFocusRect(*row);
        break;
    case RFRowIndicator::Kind::hand:
        drawHand(m_device, corner);
        break;
    default:
        // A kind that wants a picture but has none draws nothing.
        if (indicator.picture)
            m_device.drawPicture(*indicator.picture, corner);
    }
}
