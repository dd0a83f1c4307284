/*
 * Stores the view size and derives the page height: what headers and footer leave free, cut to
 * whole rows when these are equally high.
 */
#include "rf/engine/render/view.h"

#include "rf/engine/common/instance.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/render/geometry.h"
#include "runtime/settings.h"

#include <algorithm>

void RFRowframe::SetViewSize(int32_t width, int32_t height) {
    instance.view.width = std::max(width, 0);
    instance.view.height = height;

    static const bool separatesHeaders = ShrProfileGetInt(u"cv", u"DetailPos", 0) == 1;
    const int32_t gap = separatesHeaders || rfIsGrid(instance.presentation) ? 1 : 0;
    int32_t above = 0;
    for (const auto& header : headers)
        above += rfBandHeightInPixels(instance, *header) + gap;
    const int32_t below = rfBandHeightInPixels(instance, *footer);
    // Bands that leave no room are not subtracted: height 100, headers 120 and footer 30 give 70.
    int32_t rows = above < height ? height - above : height;
    if (below < rows)
        rows -= below;

    const bool rowsAreAlike = !detail->heightAutosize && !instance.hasOwnRowHeights;
    if (rowsAreAlike && !instance.units.isPrinting) {
        // Zero must not reach the remainder below; 205 with rows of 20 becomes 200.
        const int32_t rowHeight = instance.units.toPixelsY(detail->height);
        if (rowHeight > 0 && rowHeight < rows)
            rows -= rows % rowHeight;
    }
    instance.pages.pageHeight = rows;
}
