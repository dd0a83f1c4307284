/*
 * Measures and places turned text, and passes requests for the window on to the attached view;
 * while none is attached they are dropped. The theme comes and goes with the view: attachView
 * loads it, and reopenTheme attaches the same view again to read it anew. DrawEscapedText picks a
 * rectangle and a point to turn about, by whether the line is slanting or upright, before anything
 * is drawn. Requests to paint also stop at a report that is a data store, even if it has a view.
 */
#include "rf/engine/render/rendering_engine.h"

#include "rf/engine/objects/object_font.h"
#include "rf/engine/report/instance.h"
#include "runtime/settings.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {
// Whether turned texts rotate about the top of their rectangle. This is a setting that other programs use, too.
bool turnsAboutTheTop() {
    // Read once for the process, so a changed setting counts from the next start.
    static const bool isOn = ShrProfileGetInt(u"CV", u"CVESCAPEMENTMODE", 0) != 0;
    return isOn;
}

// The longest line that fits through the middle of a rectangle at the angle of the font.
int roomAlong(const CVRect& rect, const CVFont& font) {
    // The escapement is in tenths of a degree: 900 is a right angle.
    const double angle = font.spec().escapement * std::numbers::pi / 1800;
    const double across = std::abs(std::cos(angle)), up = std::abs(std::sin(angle));
    const int line = font.metrics().height;
    // A line of length n and height h takes n * across + h * up in width and n * up + h * across
    // in height; both are solved for n, and the smaller result fits. At 45 degrees, 200 x 100 with
    // a line of 20 gives 262 and 121, so 121. Neither divisor may be zero, so the font must be
    // slanting.
    return int(std::min((rect.width() - line * up) / across, (rect.height() - line * across) / up));
}

int widestWord(std::u16string_view text, const CVFont& font) {
    int widest = 0;
    for (size_t end = 0; !text.empty(); text.remove_prefix(std::min(end + 1, text.size()))) {
        end = std::min(text.find_first_of(u" \t\r\n"), text.size());
        widest = std::max(widest, font.textExtent(text.substr(0, end)).width);
    }
    return widest;
}
} // namespace

CVPoint rfTextRotationOrigin(const CVRect& rect, CVTextFlags flags) {
    const int middle = (rect.left + rect.right) / 2;
    if (turnsAboutTheTop())
        return {middle, rect.top};
    if (flags.has(CVTextBit::center) || !flags.has(CVTextBit::singleLine))
        return {middle, (rect.top + rect.bottom) / 2};
    return flags.has(CVTextBit::right) ? CVPoint{rect.right, rect.top} : CVPoint{rect.left, rect.bottom};
}

void RFRenderingEngine::attachView(RFReportView* view) {
    m_view = view;
    m_theme = view ? ShrTheme::load() : std::nullopt;
    if (view && !m_theme && m_prefersFlatControls)
        m_theme = ShrTheme::flatControls();
}

void RFRenderingEngine::preferFlatControls() {
    m_prefersFlatControls = true;
    reopenTheme();
}

void RFRenderingEngine::reopenTheme() {
    attachView(m_view);
    invalidateAll();
}

CVSize RFRenderingEngine::DrawText(CVDevice& device, const Text& text) {
    return ShrDrawText(device, text.text, text.rect, text.font, text.flags, text.color, text.transparency, text.breaks);
}

// Slanting and upright texts are not clipped at their rectangle, and upright ones are not wrapped.
CVSize RFRenderingEngine::DrawEscapedText(CVDevice& device, const Text& text) {
    CVRect rect = text.rect;
    CVTextFlags flags = text.flags;
    const bool isSlanting = rfIsSlanting(text.font);
    if (isSlanting)
        flags.set(CVTextBit::noClip);
    if (turnsAboutTheTop() || (isSlanting && flags.has(CVTextBit::singleLine)))
        return ShrDrawEscapedText(device, text.text, rect, text.font, flags, text.color,
                                  rfTextRotationOrigin(rect, flags), text.transparency);

    const CVPoint middle{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
    CVSize size{rect.width(), rect.height()};
    if (isSlanting) {
        // No narrower than the widest word, so that no word has to be broken; the text may then
        // leave the rectangle, and noClip lets it show.
        const int room = std::max(roomAlong(rect, text.font), widestWord(text.text, text.font));
        size = cvMeasureText(text.text, room, text.font, flags);
    } else if (rfIsUpright(text.font)) {
        // Upright text runs along the height, so 20 x 100 becomes 100 x 20 before it is turned
        // about the middle.
        size = {rect.height(), rect.width()};
        flags.set(CVTextBit::noClip);
        flags.set(CVTextBit::wordBreak, false);
    }
    rect = CVRect::at(middle.x - size.width / 2, middle.y - size.height / 2, size.width, size.height);
    return ShrDrawEscapedText(device, text.text, rect, text.font, flags, text.color, middle, text.transparency);
}

bool RFRenderingEngine::hasWindow() const {
    return m_view && !m_instance.isDataStore;
}

void RFRenderingEngine::Invalidate(const CVRect& area, bool erases) {
    if (m_instance.units.isOnPaper()) // the area is in coordinates of the sheet, not the window
        invalidateAll(erases);
    else if (hasWindow())
        m_view->Invalidate(area, erases);
}

void RFRenderingEngine::invalidateAll(bool erases) {
    if (hasWindow())
        m_view->invalidateAll(erases);
}

void RFRenderingEngine::ShowCurrentRow() {
    if (m_view)
        m_view->ShowCurrentRow();
}

void RFRenderingEngine::scrollToCurrentItem() {
    if (m_view)
        m_view->scrollToCurrentItem();
}

void RFRenderingEngine::editorChanged() {
    if (m_view)
        m_view->editorChanged();
}

void RFRenderingEngine::finishComposing() {
    if (m_view)
        m_view->finishComposing();
}

void RFRenderingEngine::finishWriting() {
    if (m_view)
        m_view->finishWriting();
}

void RFRenderingEngine::Update() {
    if (hasWindow())
        m_view->Update();
}

void RFRenderingEngine::invalidateLater(const CVRect& area, std::chrono::milliseconds delay) {
    // On paper the area does not fit the window, and unlike Invalidate this does not fall back to
    // all of it.
    if (hasWindow() && !m_instance.units.isOnPaper())
        m_view->invalidateLater(area, delay);
}
