/*
 * Answers what colour a part of the system has, either from a fixed table or from the palette of
 * the desktop. A flag for each thread decides which. CVDesktopColors sets it for as long as it
 * lives and then puts back what was there, so these objects nest and must end in the reverse order
 * of their making.
 */
#include "platform/draw/desktop_colors.h"
#include "platform/desktop/application.h"

#include <QGuiApplication>
#include <QPalette>

#include <array>
#include <utility>

namespace {

// An entry that names no share takes the colour of its role unchanged.
struct SystemColor {
    CVColor usual;
    QPalette::ColorRole onDesktop;
    int share = 100; // percent of that, on the ground of fields
};

// Lines and pale texts can be seen on every desktop: with high contrast, the shades of a palette are all one.
constexpr int kPaleLine = 20, kLine = 45, kPale = 60, kStrong = 75;

// By their numbers
constexpr std::array<SystemColor, 25> kColors = {{
    {cvRgb(200, 200, 200), QPalette::Text, kPaleLine},
    {kBlack, QPalette::Shadow},
    {cvRgb(153, 180, 209), QPalette::Highlight},
    {cvRgb(191, 205, 219), QPalette::Mid},
    {cvRgb(240, 240, 240), QPalette::Window},
    {kWhite, QPalette::Base},
    {cvRgb(100, 100, 100), QPalette::Text, kStrong},
    {kBlack, QPalette::WindowText},
    {kBlack, QPalette::Text},
    {kBlack, QPalette::HighlightedText},
    {cvRgb(180, 180, 180), QPalette::Mid},
    {cvRgb(244, 247, 252), QPalette::Midlight},
    {cvRgb(171, 171, 171), QPalette::Dark},
    {cvRgb(0, 120, 215), QPalette::Highlight},
    {kWhite, QPalette::HighlightedText},
    {cvRgb(240, 240, 240), QPalette::Button},
    {cvRgb(160, 160, 160), QPalette::Text, kLine},
    {cvRgb(109, 109, 109), QPalette::Text, kPale},
    {kBlack, QPalette::ButtonText},
    {kBlack, QPalette::WindowText},
    {kWhite, QPalette::Light},
    {cvRgb(105, 105, 105), QPalette::Text, kStrong},
    {cvRgb(227, 227, 227), QPalette::Midlight},
    {kBlack, QPalette::ToolTipText},
    {cvRgb(255, 255, 225), QPalette::ToolTipBase},
}};

// Other threads start with false, so they keep the fixed colours while a window is painted in this
// one.
thread_local bool followsDesktop = false;

// Without a display there are no desktop colours, unless the host has set a palette.
bool hasDesktop() {
    return QCoreApplication::testAttribute(Qt::AA_SetPalette) || cvHasDisplay();
}

} // namespace

// With false it switches the desktop colours off within an outer object that had them on.
CVDesktopColors::CVDesktopColors(bool areWanted) : m_before(std::exchange(followsDesktop, areWanted && hasDesktop())) {}

CVDesktopColors::~CVDesktopColors() {
    followsDesktop = m_before;
}

bool CVDesktopColors::areOn() {
    return followsDesktop;
}

CVColor GetSysColor(CVSystemColor color) {
    // A negative number turns into a huge one here, so the one comparison below catches both ends.
    const auto index = std::size_t(color);
    if (index >= kColors.size())
        return kBlack;
    if (!followsDesktop)
        return kColors[index].usual;
    const QPalette palette = QGuiApplication::palette();
    const QColor full = palette.color(QPalette::Active, kColors[index].onDesktop);
    const QColor ground = palette.color(QPalette::Active, QPalette::Base);
    // The share counts from the ground towards the colour, so a line stands out on dark desktops
    // too. At 45 percent, black on white gives 255 - 114 = 141, and white on black gives 114.
    const auto mixed = [&](int part, int below) { return below + (part - below) * kColors[index].share / 100; };
    return cvRgb(mixed(full.red(), ground.red()), mixed(full.green(), ground.green()),
                 mixed(full.blue(), ground.blue()));
}
