/*
 * Searches a list entry by entry through its virtual functions, and works out where the list fits
 * on the screen. Items come in window coordinates and are converted before they are compared with
 * the monitor's edges.
 */
#include "rf/control/edit/choice_list.h"

#include "runtime/text/folding.h"

// The whole text must match, case included, unlike in the prefix searches.
int RFChoiceList::findText(std::u16string_view wanted) {
    for (int index = 0, end = count(); index < end; ++index)
        if (text(index) == wanted)
            return index;
    return -1;
}

int RFChoiceList::findPrefix(std::u16string_view prefix, int from, int end) {
    // The end is exclusive and limited to the count, and a negative start becomes 0.
    end = std::min(end, count());
    for (int index = std::max(from, 0); index < end; ++index)
        if (shrBeginsWith(text(index), prefix))
            return index;
    return -1;
}

int RFChoiceList::findCodePrefix(std::u16string_view prefix) {
    for (int index = 0, end = count(); index < end; ++index)
        if (shrBeginsWith(code(index), prefix))
            return index;
    return -1;
}

namespace {

CVRect onScreen(const CVWindow& window, const CVRect& item) {
    const CVPoint corner = window.toScreen({item.left, item.top});
    return CVRect::at(corner.x, corner.y, item.width(), item.height());
}

} // namespace

int rfRoomBeside(const CVWindow& window, const CVRect& item) {
    const CVRect screen = window.screenAround({item.left, item.top}), cell = onScreen(window, item);
    // On a screen from 0 to 1080, a cell from 700 to 720 has 360 below and 700 above, so the
    // answer is 700.
    return std::max(screen.bottom - cell.bottom, cell.top - screen.top);
}

CVRect rfPlaceDropDown(const CVWindow& window, const CVRect& item, CVSize size, bool endsWithItem) {
    const CVRect screen = window.screenAround({item.left, item.top}), cell = onScreen(window, item);
    // Limited to the screen first, since the clamp below needs a right limit that is not left of
    // the left one.
    const int width = std::min(size.width, screen.width()), height = std::min(size.height, screen.height());
    const int left = std::clamp(endsWithItem ? cell.right - width : cell.left, screen.left, screen.right - width);
    // For that cell a height of 400 would end at 1120, so the list goes above, at 300.
    const int top = cell.bottom + height <= screen.bottom ? cell.bottom : std::max(screen.top, cell.top - height);
    return CVRect::at(left, top, width, height);
}
