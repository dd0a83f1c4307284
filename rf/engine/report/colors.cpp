/*
 * Turns a stored colour into one to paint with, and tells whether it comes from the desktop. Marks
 * are tested first, then the index bit; what has neither is plain RGB.
 */
#include "rf/engine/report/colors.h"

#include <algorithm>

namespace {

struct Mark {
    uint32_t bit;
    CVSystemColor color;
};
// The first one that is set counts.
constexpr Mark kMarks[] = {
    {1u << 30, CVSystemColor::window},
    {1u << 28, CVSystemColor::appWorkspace},
    {1u << 29, CVSystemColor::window},
    {kButtonFaceColor, CVSystemColor::buttonFace},
    {kWindowTextColor, CVSystemColor::windowText},
};

constexpr uint32_t kIsIndex = 1u << 27;
constexpr uint32_t kSystemColors = 128;
constexpr CVColor kPurple = cvRgb(128, 0, 128);
constexpr CVColor kLinkColors[] = {cvRgb(0, 0, 255), cvRgb(255, 0, 0), kPurple, kPurple}; // from index 128

} // namespace

CVColor rfResolveColor(uint32_t stored) {
    for (const Mark& mark : kMarks)
        if (stored & mark.bit)
            return GetSysColor(mark.color);
    if (!(stored & kIsIndex))
        return stored & 0xFFFFFF;
    uint32_t index = stored & 0xFFFF;
    if (index < kSystemColors)
        return GetSysColor(CVSystemColor(index));
    // Index 129 gives 129 - 128 = 1, the second link colour; 132 is past the table and gives
    // white.
    return index - kSystemColors < std::size(kLinkColors) ? kLinkColors[index - kSystemColors] : kWhite;
}

bool rfIsSystemColor(uint32_t stored) {
    const bool isMarked = std::ranges::any_of(kMarks, [&](const Mark& mark) { return stored & mark.bit; });
    // Link colours, from index 128 on, are fixed values and so do not count.
    return isMarked || (stored & kIsIndex && (stored & 0xFFFF) < kSystemColors);
}
