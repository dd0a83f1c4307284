/*
 * Turns drawing calls into metafile records and leaves the bytes of each record to the derived
 * form. The members remember which brush, font, text colour, mix and fill rule were set last, so a
 * record is added only where a call changes one of them. All of these are set before beginClip():
 * restoring after the clip brings back the saved state, and what was set in between would be lost
 * while the members still claimed it.
 */
#include "runtime/metafile/metafile.h"

#include "platform/rows_by.h"
#include "runtime/storage/bytes.h"

#include <utility>

CVSize ShrMetafile::hundredthsOfMillimetre() const {
    // Rounds to the nearest at 96 pixels per inch: 100 pixels give 254048 / 96 = 2646.
    const auto length = [](int pixels) { return (pixels * 2540 + 48) / 96; };
    return {length(size.width), length(size.height)};
}

void ShrMetafile::begin() {
    constexpr Record kBackgroundMode{18, 0x0102}, kTextAlignment{22, 0x012E}, kStretchMode{21, 0x0107};
    constexpr int kTransparent = 1, kOnBaseline = 24, kKeepsColors = 3;
    addNumber(kBackgroundMode, kTransparent);
    addNumber(kTextAlignment, kOnBaseline);
    addNumber(kStretchMode, kKeepsColors);
    // The null pen keeps slot 0 for good, so polygons get no outline and replace() looks for slots
    // from 1 on.
    addNullPen(0);
    addObjectNumber(kSelect, 0);
}

// Selects the new object before deleting the old one, which is then no longer in use. With the
// brush in 1 and the font in 2, a new brush takes 3 and frees 1 for the next object.
void ShrMetafile::replace(int& slot, auto add) {
    int unused = 1;
    while (unused == m_brushSlot || unused == m_fontSlot)
        ++unused;
    add(unused);
    addObjectNumber(kSelect, unused);
    if (const int old = std::exchange(slot, unused); old >= 0)
        addObjectNumber(kDelete, old);
}

void ShrMetafile::useBrush(CVColor color, Mix mix) {
    constexpr Record kMixMode{20, 0x0104};
    constexpr CVRowsBy<Mix, int> kMixModes({13, 9, 6});
    if (std::exchange(m_brush, color) != color)
        replace(m_brushSlot, [&](int slot) { addBrush(slot, color); });
    if (std::exchange(m_mix, mix) != mix)
        addNumber(kMixMode, kMixModes[mix]);
}

void ShrMetafile::useFont(const CVFontSpec& font, CVColor color) {
    if (m_mix != Mix::covers)
        useBrush(*m_brush, Mix::covers);
    if (std::exchange(m_font, font) != font)
        replace(m_fontSlot, [&](int slot) { addFont(slot, font); });
    if (std::exchange(m_textColor, color) != color)
        addColor(kTextColor, color);
}

void ShrMetafile::beginClip() {
    constexpr Record kSave{33, 0x001E}, kIntersect{30, 0x0416}, kExclude{29, 0x0415};
    if (!clip)
        return;
    addWithoutFields(kSave);
    addRect(kIntersect, clip->bounds);
    for (const CVRect& hole : clip->holes)
        addRect(kExclude, hole);
}

void ShrMetafile::endClip() {
    constexpr Record kRestore{34, 0x0127};
    if (clip)
        addNumber(kRestore, -1);
}

void ShrMetafile::fill(std::span<const Polygon> polygons, bool isWinding) {
    constexpr Record kFillRule{19, 0x0106};
    constexpr size_t kMostPolygons = 2000; // counts have 16 bits; so many are only the dashes of a line
    if (std::exchange(m_isWinding, isWinding) != isWinding)
        addNumber(kFillRule, isWinding ? 2 : 1);
    beginClip();
    // Of 4500 polygons come records of 2000, 2000 and 500, all under one clip.
    for (size_t first = 0; first < polygons.size(); first += kMostPolygons)
        addPolygons(polygons.subspan(first, std::min(kMostPolygons, polygons.size() - first)));
    endClip();
}

void ShrMetafile::bitmap(const CVRect& target, CVSize pixels, std::string_view lines, BitmapRole role) {
    constexpr CVRowsBy<BitmapRole, uint32_t> kOperations({0x00CC0020, 0x008800C6, 0x00EE0086}); // copy, and, or
    constexpr uint32_t kHeaderSize = 40;
    std::string header;
    ShrAppendAll(header, kHeaderSize, pixels.width, pixels.height, uint16_t(1), uint16_t(24), uint32_t(0),
                 uint32_t(lines.size()));
    header.resize(kHeaderSize);
    if (m_mix != Mix::covers)
        useBrush(*m_brush, Mix::covers);
    // Readers only know a mask for what it is when its picture follows at once.
    if (role != BitmapRole::behindMask)
        beginClip();
    addBitmap(target, pixels, header, lines, kOperations[role]);
    // A mask leaves its clip open, and the picture behind it closes it, so the two calls must come
    // as a pair.
    if (role != BitmapRole::mask)
        endClip();
}
