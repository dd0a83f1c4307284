// Texts and computed fields, and the one way in which all objects show their lettering.
#include "platform/draw/text.h"
#include "rf/engine/common/colors.h"
#include "rf/engine/common/column_table.h"
#include "rf/engine/common/instance.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/compute.h"
#include "rf/engine/objects/text.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/rendering_engine.h"

namespace {

constexpr CVTextFlags alignmentFlags(int alignment) {
    constexpr CVTextFlags flags[] = {{}, CVTextBit::right, CVTextBit::center, CVTextBit::justify};
    return alignment >= 0 && alignment < 4 ? flags[alignment] : CVTextFlags();
}

// Turned texts turn with their ground, clockwise on the device.
double turnOf(const CVFont& font) {
    return -font.spec().escapement / 10.;
}

} // namespace

CVTextFlags RFPaintService::lineFlags(const CVFont& font, const CVRect& rect, bool wraps) const {
    const int line = font.metrics().height + font.metrics().externalLeading;
    if (rect.height() >= line + line / 2)
        return wraps ? CVTextFlags(CVTextBit::wordBreak) : CVTextFlags();
    CVTextFlags flags = CVTextBit::singleLine;
    if (m_instance.units.isPrinting)
        flags.set(CVTextBit::verticalCenter);
    return flags;
}

CVColor RFPaintService::textColor(const RFLetteredGob& object) const {
    if (m_place.isHighlighted)
        return GetSysColor(CVSystemColor::highlightText);
    return rfResolveColor(uint32_t(rfInstanceEvalInteger(m_instance, object.color)));
}

std::optional<CVColor> RFPaintService::paintGround(const RFLetteredGob& object, const CVRect& rect,
                                                   const Lettering& lettering) {
    if (m_place.isHighlighted)
        return std::nullopt;
    const CVBackground ground = rfReadBackground(m_instance, object.background);
    const bool isPlain = !ShrBackgroundNeedsPaint(ground);
    if (isPlain && (ground.hasNoColor || rfInstanceEvalInteger(m_instance, object.background.mode) == 1))
        return std::nullopt;
    const double turn = turnOf(object.GetFont(m_instance));
    if (isPlain && turn == 0)
        m_device.fillRect(rect, ground.color);
    else
        rfPaintBackground(m_instance, m_device, ground, CVShape::rectangle(rect), turn,
                          rfTextRotationOrigin(rect, lettering.flags | alignmentFlags(lettering.alignment)));
    return ground.color;
}

void RFPaintService::paintText(const RFLetteredGob& object, const Lettering& lettering) {
    if (lettering.text.empty())
        return;
    const CVFont& font = object.GetFont(m_instance);
    CVTextFlags flags = lettering.flags | alignmentFlags(lettering.alignment);
    if (lettering.isRightToLeft)
        flags.set(CVTextBit::rightToLeft);
    const bool hasOwnColor = lettering.formatColor != 0 && !m_place.isHighlighted;
    const RFRenderingEngine::Text text{lettering.text,
                                       lettering.rect,
                                       font,
                                       flags,
                                       hasOwnColor ? lettering.formatColor : textColor(object),
                                       rfInstanceEvalInteger(m_instance, object.effects.transparency)};
    if (font.spec().escapement != 0)
        m_instance.renderer->DrawEscapedText(m_device, text);
    else
        m_instance.renderer->DrawText(m_device, text);
}

int RFPaintService::VisitText(RFTextGob& object) {
    paintTextObject(object, {});
    return 1;
}

int RFPaintService::VisitCompute(RFComputeGob& object) {
    if (object.expression)
        paintTextObject(object, CVTextBit::noPrefix);
    return 1;
}

void RFPaintService::paintTextObject(const RFTextualGob& object, CVTextFlags flags) {
    const int border = object.GetBorderStyle(m_instance);
    const CVFont& font = object.GetFont(m_instance);
    const bool isTurned = font.spec().escapement != 0;
    const std::optional<CVRect> place = findPlace(object, border, isTurned);
    if (!place)
        return;
    const Cut cut(*this, InflateByBorder(m_instance, *place, border), isTurned);
    Lettering lettering{.rect = *place,
                        .flags = flags | lineFlags(font, *place, true),
                        .alignment = rfInstanceEvalInteger(m_instance, object.alignment),
                        .isRightToLeft = object.flags.has(RFObjectFlag::rightToLeft)};
    paintGround(object, *place, lettering);
    lettering.text = object.GetText(m_instance, m_place.row, m_text);
    lettering.formatColor = m_text.formatColor;
    paintText(object, lettering);
    DrawBorder(m_device, m_instance, *place, {.border = border});
}
