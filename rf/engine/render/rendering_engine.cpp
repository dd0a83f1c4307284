#include "rf/engine/render/rendering_engine.h"

#include "rf/engine/objects/object_font.h"
#include "rf/engine/report/instance.h"
#include "runtime/settings.h"

namespace {
// Where other programs of the family turn their text.
bool turnsAboutTheTop() {
    static const bool isOn = ShrProfileGetInt(u"CV", u"CVESCAPEMENTMODE", 0) != 0;
    return isOn;
}
} // namespace

CVPoint rfTextRotationOrigin(const CVRect& rect, CVTextFlags flags) {
    const int middle = (rect.left + rect.right) / 2;
    if (turnsAboutTheTop())
        return {middle, rect.top};
    if (flags.has(CVTextBit::right))
        return {rect.right, rect.top};
    if (flags.has(CVTextBit::center))
        return {middle, (rect.top + rect.bottom) / 2};
    return {rect.left, rect.bottom};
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

CVSize RFRenderingEngine::DrawEscapedText(CVDevice& device, const Text& text) {
    if (!rfIsSlanting(text.font) && !turnsAboutTheTop()) {
        CVRect rect = text.rect;
        CVTextFlags flags = text.flags;
        const CVPoint middle{(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
        if (rfIsUpright(text.font)) { // in one piece, however long the object is
            rect = CVRect::at(middle.x - rect.height() / 2, middle.y - rect.width() / 2, rect.height(), rect.width());
            flags.set(CVTextBit::noClip);
            flags.set(CVTextBit::wordBreak, false);
        }
        return ShrDrawEscapedText(device, text.text, rect, text.font, flags, text.color, middle, text.transparency);
    }
    return ShrDrawEscapedText(device, text.text, text.rect, text.font, text.flags, text.color,
                              rfTextRotationOrigin(text.rect, text.flags), text.transparency);
}

bool RFRenderingEngine::hasWindow() const {
    return m_view && !m_instance.isDataStore;
}

void RFRenderingEngine::Invalidate(const CVRect& area, bool erases) {
    if (m_instance.units.isOnPaper()) // the area is one of the sheet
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

void RFRenderingEngine::Update() {
    if (hasWindow())
        m_view->Update();
}

void RFRenderingEngine::invalidateLater(const CVRect& area, std::chrono::milliseconds delay) {
    if (hasWindow() && !m_instance.units.isOnPaper())
        m_view->invalidateLater(area, delay);
}
