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
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/rendering_engine.h"

#include <vector>

namespace {

constexpr CVTextFlags alignmentFlags(int alignment) {
    constexpr CVTextFlags flags[] = {{}, CVTextBit::right, CVTextBit::center, CVTextBit::justify};
    // Numbers outside 0 to 3 align left, like 0.
    return alignment >= 0 && alignment < 4 ? flags[alignment] : CVTextFlags();
}

// Turned texts turn with their ground, clockwise on the device.
double turnOf(const CVFont& font) {
    // The escapement is in tenths of a degree, counted the other way: 900 gives -90. An upright
    // font gives exactly 0, which paintGround tests for.
    return -font.spec().escapement / 10.;
}

// Devices that host functions may draw on. Painting may nest: a handle is a place in the list, from 1.
thread_local std::vector<CVDevice*> openDevices;

// Opens a device for as long as the object lives. The destructor removes the last entry, whichever
// it is, so these objects must end in reverse order, as local variables do; a copy would remove an
// entry twice.
class OpenDevice {
public:
    explicit OpenDevice(CVDevice& device) { openDevices.push_back(&device); }
    ~OpenDevice() { openDevices.pop_back(); }
    OpenDevice(const OpenDevice&) = delete;
    // The length of the list is this device's place only while no other has been opened after it,
    // so read it right after construction.
    int32_t handle() const { return int32_t(openDevices.size()); }
};

} // namespace

CVDevice* rfPaintDevice(int32_t handle) {
    // Handle 1 is the first entry. 0, negative numbers and places past the end give null, and
    // since the list is per thread, a handle means nothing on another thread.
    return handle > 0 && size_t(handle) <= openDevices.size() ? openDevices[size_t(handle) - 1] : nullptr;
}

CVTextFlags RFPaintService::lineFlags(const CVFont& font, const CVRect& rect, bool wraps) const {
    const int line = font.metrics().height + font.metrics().externalLeading;
    // Several lines need room for one and a half: with a line of 20, a height of 30 may wrap and
    // 29 is a single line.
    if (rect.height() >= line + line / 2)
        return wraps ? CVTextFlags(CVTextBit::wordBreak) : CVTextFlags();
    CVTextFlags flags = CVTextBit::singleLine;
    if (m_instance.units.isPrinting)
        flags.set(CVTextBit::verticalCenter);
    return flags;
}

CVColor RFPaintService::textColor(const RFLetteredGob& object) const {
    // The selection wins over the object's own colour, which is then not even evaluated.
    if (m_place.isHighlighted)
        return GetSysColor(CVSystemColor::highlightText);
    return rfResolveColor(uint32_t(rfInstanceEvalInteger(m_instance, object.color)));
}

std::optional<CVColor> RFPaintService::paintGround(const RFLetteredGob& object, const CVRect& rect,
                                                   const Lettering& lettering) {
    // A selected row gets no ground from its objects, so that what lies beneath stays visible.
    if (m_place.isHighlighted)
        return std::nullopt;
    const CVBackground ground = rfReadBackground(m_instance, object.background);
    const bool isPlain = !ShrBackgroundNeedsPaint(ground);
    // Mode 1 leaves out a plain colour only; a background that needs more than a fill is painted
    // in spite of it.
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
    if (lettering.text.empty() || m_repeated.hides(object))
        return;
    const CVFont& font = object.GetFont(m_instance);
    CVTextFlags flags = lettering.flags | alignmentFlags(lettering.alignment);
    if (lettering.isRightToLeft)
        flags.set(CVTextBit::rightToLeft);
    // A format colour of 0 means that the format has none. In a selected row it gives way to the
    // highlight colour.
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

// Without an expression there is nothing to show, and the later steps rely on this check, as
// paintTextObject follows the pointer untested. Values get noPrefix so that an ampersand in the
// data stays a character.
int RFPaintService::VisitCompute(RFComputeGob& object) {
    if (!object.expression)
        return 1;
    if (object.expression->kind == RFExprKind::bitmap)
        paintPictureField(object);
    else
        paintTextObject(object, CVTextBit::noPrefix);
    return 1;
}

void RFPaintService::paintPictureField(const RFComputeGob& field) {
    const int border = field.GetBorderStyle(m_instance);
    const std::optional<CVRect> place = findPlace(field, border);
    if (!place)
        return;
    const Cut cut(*this, InflateByBorder(m_instance, *place, border));
    // A hidden repeated value leaves out the picture but not the border. The text of the field is
    // the name of the picture's file.
    if (!m_repeated.hides(field))
        paintPicture(field.GetText(m_instance, m_place.row, m_text), *place, {});
    DrawBorder(m_device, m_instance, *place, {.border = border});
}

// A function of the host draws while the expression is evaluated; what it gives is shown as a text.
std::u16string_view RFPaintService::paintByHost(const RFComputeGob& field, const CVRect& place) {
    // Restores the device when the function returns, so neither the clipping below nor what the
    // host changes reaches later objects.
    CVSavedState saved(m_device);
    m_device.clip(place.intersected(m_place.clip));
    const OpenDevice open(m_device);
    // The host function finds the device and its rectangle in these fields, so they must be set
    // before GetText evaluates the expression.
    m_instance.drawing.paintDevice = open.handle();
    m_instance.drawing.paintX = place.left;
    m_instance.drawing.paintY = place.top;
    m_instance.drawing.paintWidth = place.width();
    m_instance.drawing.paintHeight = place.height();
    // Evaluation runs code of the host, which may end the instance. The guard must be asked before
    // m_instance is used again.
    const RFInstanceGuard guard(m_instance);
    const std::u16string_view text = field.GetText(m_instance, m_place.row, m_text);
    guard.requireAlive();
    // From here on rfPaintDevice gives null for the field, as the handle ends with this call.
    m_instance.drawing.paintDevice = 0;
    return text;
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
    // The ground must come before the text is fetched, because a host function draws during the
    // evaluation and would be covered otherwise.
    paintGround(object, *place, lettering);
    const auto* field = object.kind == RFObjectKind::compute ? static_cast<const RFComputeGob*>(&object) : nullptr;
    lettering.text = field && field->expression->kind == RFExprKind::paint
                         ? paintByHost(*field, *place)
                         : object.GetText(m_instance, m_place.row, m_text);
    // GetText has just been given m_text, so the colour must be read after it; earlier it would be
    // that of the object before.
    lettering.formatColor = m_text.formatColor;
    paintText(object, lettering);
    // The border comes last, so that neither ground nor letters cover it.
    DrawBorder(m_device, m_instance, *place, {.border = border});
}
