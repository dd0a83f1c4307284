#include "platform/draw/device.h"

#include "platform/draw/pictures/picture.h"

#include <array>

CVColor GetSysColor(CVSystemColor color) {
    static constexpr std::array<CVColor, 25> colors = {
        cvRgb(200, 200, 200),
        kBlack,
        cvRgb(153, 180, 209),
        cvRgb(191, 205, 219),
        cvRgb(240, 240, 240),
        kWhite,
        cvRgb(100, 100, 100),
        kBlack,
        kBlack,
        kBlack,
        cvRgb(180, 180, 180),
        cvRgb(244, 247, 252),
        cvRgb(171, 171, 171),
        cvRgb(0, 120, 215),
        kWhite,
        cvRgb(240, 240, 240),
        cvRgb(160, 160, 160),
        cvRgb(109, 109, 109),
        kBlack,
        kBlack,
        kWhite,
        cvRgb(105, 105, 105),
        cvRgb(227, 227, 227),
        kBlack,
        cvRgb(255, 255, 225),
    };
    const auto index = std::size_t(color);
    return index < colors.size() ? colors[index] : kBlack;
}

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
    const auto dot = [&](int x, int y) {
        if ((x + y) % 2 == 0)
            fillRect(CVRect::at(x, y, 1, 1), kBlack);
    };
    for (int x = rect.left; x < rect.right; ++x) {
        dot(x, rect.top);
        dot(x, rect.bottom - 1);
    }
    for (int y = rect.top + 1; y < rect.bottom - 1; ++y) {
        dot(rect.left, y);
        dot(rect.right - 1, y);
    }
}
