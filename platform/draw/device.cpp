/*
 * Holds fixed system measures, the same on every desktop, and the drawing helpers that any device
 * gets by way of its own fillRect and drawPicture. The shorter forms of drawPicture fill in the
 * natural size, then the whole picture as source.
 */
#include "platform/draw/device.h"

#include "platform/draw/pictures/picture.h"

int GetSystemMetrics(CVSystemMetric metric) {
    switch (metric) {
    case CVSystemMetric::frameWidth:
    case CVSystemMetric::frameHeight:
    case CVSystemMetric::paddedBorder:
        return 4;
    case CVSystemMetric::border:
        return 1;
    case CVSystemMetric::scrollBarWidth:
    case CVSystemMetric::scrollBarHeight:
        return 17;
    case CVSystemMetric::screenWidth:
        return 1920;
    }
    return 0;
}

void CVDevice::drawPicture(const CVPicture& picture, CVPoint at) {
    const CVSize size = picture.size();
    drawPicture(picture, CVRect::at(at.x, at.y, size.width, size.height));
}

void CVDevice::drawPicture(const CVPicture& picture, const CVRect& target) {
    const CVSize size = picture.size();
    drawPicture(picture, target, {0, 0, size.width, size.height});
}

void CVDevice::drawFocusRect(const CVRect& rect) {
    if (rect.isEmpty())
        return;
    const CVColor color = GetSysColor(CVSystemColor::windowText);
    const auto dot = [&](int x, int y) {
        // The place on the device decides, not the distance from the corner, so the dots alternate
        // around the corners as well.
        if ((x + y) % 2 == 0)
            fillRect(CVRect::at(x, y, 1, 1), color);
    };
    for (int x = rect.left; x < rect.right; ++x) {
        dot(x, rect.top);
        dot(x, rect.bottom - 1);
    }
    // The rows above have drawn the corners already.
    for (int y = rect.top + 1; y < rect.bottom - 1; ++y) {
        dot(rect.left, y);
        dot(rect.right - 1, y);
    }
}
