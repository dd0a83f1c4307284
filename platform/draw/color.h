// Colours as the engine keeps them: 0x00BBGGRR. What is drawn see-through carries a transparency beside its colour:
// from 0, opaque, to 100, invisible.
#pragma once

#include <cstdint>

using CVColor = std::uint32_t;

constexpr CVColor cvRgb(int red, int green, int blue) {
    return CVColor(red | green << 8 | blue << 16);
}
constexpr int cvRed(CVColor color) {
    return int(color & 255);
}
constexpr int cvGreen(CVColor color) {
    return int(color >> 8 & 255);
}
constexpr int cvBlue(CVColor color) {
    return int(color >> 16 & 255);
}

// What is seen of a colour on another one, through which so many percent of that show.
constexpr CVColor cvSeenOn(CVColor ground, CVColor color, int transparency) {
    const auto mix = [transparency](int part, int below) { return part + (below - part) * transparency / 100; };
    return cvRgb(mix(cvRed(color), cvRed(ground)), mix(cvGreen(color), cvGreen(ground)),
                 mix(cvBlue(color), cvBlue(ground)));
}

constexpr CVColor kBlack = cvRgb(0, 0, 0);
constexpr CVColor kWhite = cvRgb(255, 255, 255);

// The numbers are stored in definitions.
enum class CVSystemColor {
    scrollBar = 0,
    background = 1,
    activeCaption = 2,
    inactiveCaption = 3,
    menu = 4,
    window = 5,
    windowFrame = 6,
    menuText = 7,
    windowText = 8,
    captionText = 9,
    activeBorder = 10,
    inactiveBorder = 11,
    appWorkspace = 12,
    highlight = 13,
    highlightText = 14,
    buttonFace = 15,
    buttonShadow = 16,
    grayText = 17,
    buttonText = 18,
    inactiveCaptionText = 19,
    buttonHighlight = 20,
    darkShadow = 21,
    light = 22,
    infoText = 23,
    infoBackground = 24,
};

// The same colours on every system, so that a report looks the same. Black for an unknown number.
CVColor GetSysColor(CVSystemColor color);

enum class CVSystemMetric {
    frameWidth,
    frameHeight,
    paddedBorder,
    border,
    scrollBarWidth,
    scrollBarHeight,
    screenWidth
};
int GetSystemMetrics(CVSystemMetric metric);
