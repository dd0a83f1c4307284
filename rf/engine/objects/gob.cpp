/*
 * Carries graphic objects through their life: a statement is read and checked, the object joins
 * its band and may widen the report, it registers what its expressions read, and on release the
 * layout, the display and the dependency lists let go of it. A change comes as a pair:
 * beforeChange has the object drawn again while the old values hold, afterChange brings extent,
 * layout and dependencies up to date and has it drawn with the new ones. Boxes answer for place
 * and size in two ways, evaluated for a row or taken from constants alone.
 */
#include "rf/engine/objects/gob.h"
#include "platform/rows_by.h"

#include "platform/draw/color.h"
#include "rf/engine/definition/bands/band.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/dependencies.h"
#include "rf/engine/report/above/display.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <algorithm>

namespace {

// The words stand in the order of the numbers of RFObjectKind, because the kind picks its word by
// position. A word out of place would give other kinds a wrong keyword, both in written statements
// and in answers.
constexpr CVRowsBy<RFObjectKind, std::u16string_view> kKeywords({
    u"bitmap",
    u"column",
    u"compute",
    u"ellipse",
    u"line",
    u"rectangle",
    u"roundrectangle",
    u"text",
    u"tableblob",
    u"graph",
    u"crosstab",
    u"report",
    u"ole",
    u"button",
    u"groupbox",
    u"inkpic",
    u"custom",
});

// What a border of each style adds to the width of an object, in pixels.
int32_t borderAllowance(int32_t style) {
    switch (style) {
    case 1:
        return 4;
    case 2:
        return 1;
    case 3:
        // The sizing frame follows the system's metrics, so the same definition can need a
        // different width on another machine.
        return GetSystemMetrics(CVSystemMetric::frameWidth) + GetSystemMetrics(CVSystemMetric::paddedBorder);
    case 5:
    case 6:
        return 2;
    // Style 0 lands here, and so does 4: an underline adds nothing to the width.
    default:
        return 0;
    }
}

} // namespace

int32_t rfDesignedValue(const RFProperty& property) {
    // An expression is not evaluated, its fallback stands for it. A missing property takes the
    // same way as a null fallback and ends as 0; a fraction is cut off, so 12.7 gives 12.
    double value = property ? property->fallback.view().asNumber() : kNullNumber;
    return value == kNullNumber ? 0 : int32_t(value);
}

std::u16string_view rfObjectKeyword(RFObjectKind kind) {
    return kKeywords[kind];
}

bool RFGob::readAttributes(RFCompileContext& context) {
    return attributes().parse(context, *this);
}

bool RFGob::finishStatement(RFCompileContext& context) {
    // Overriding classes make their own checks first and call this last, so a refused statement
    // leaves the instance as it was.
    noticePointer(context.instance);
    return true;
}

void RFGob::WriteSyntax(RFSyntaxWriter& writer) const {
    writer.raw(rfObjectKeyword(kind));
    writer.raw(u"(");
    attributes().write(writer, *this);
    writer.raw(u")\r\n");
}

void RFGob::noticePointer(RFInstance& instance) const {
    // This only ever switches tracking on. Taking the pointer away from an object does not switch
    // it off again, as others may still need it.
    instance.tracksPointer |= pointer || flags.hasAny({RFObjectFlag::moveable, RFObjectFlag::resizeable});
}

void RFGob::join(RFCompileContext& context) {
    // A group box is drawn with its border inside; only a later change of it counts.
    widenContent(context.instance, kind == RFObjectKind::groupBox ? 0 : designedBorder());
}

void RFGob::Bind(RFCompileContext& context) {
    rfInstanceRegisterObjectDependencies(context.instance, *this);
}

void RFGob::Release(RFInstance& instance) {
    // The refresh has to come before the layout and the display forget the object.
    rfInstanceRefreshObject(instance, *this);
    instance.layout->forget(*this);
    instance.display->forget(*this);
    rfInstanceUnregisterObjectDependencies(instance, *this);
}

void RFGob::beforeChange(RFModifyContext& context, const RFAttribute&) {
    // Without a band the object has no place yet, so there is nothing to draw again.
    if (band)
        rfInstanceRefreshObject(context.instance, *this);
}

void RFGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    if (!band)
        return;
    auto& effects = context.effects;
    // Scrolling is affected only if the report really became wider; a change that stays within the
    // present content width sets nothing.
    if (attribute.effects.has(RFModifyEffect::horizontalExtent) && widenContent(context.instance, designedBorder()))
        effects.set(RFModifyEffect::scroll);
    // New content matters for the layout only if the object grows with it, and a vertical move or
    // resize only if the band fits its height to its objects.
    bool isTaller = attribute.effects.has(RFModifyEffect::contentHeight) && flags.has(RFObjectFlag::heightAutosize);
    if (isTaller || (attribute.axis == RFAxis::vertical && band->heightAutosize))
        effects.set(RFModifyEffect::relayout);
    // However many attributes of the object change in this context, it is listed once.
    if (attribute.effects.has(RFModifyEffect::editor) && !context.outerInstance &&
        std::ranges::find(context.changedObjects, this) == context.changedObjects.end())
        context.changedObjects.push_back(this);

    context.instance.layout->objectsChanged();
    noticePointer(context.instance);
    if (context.changesExpression) {
        rfInstanceUnregisterObjectDependencies(context.instance, *this);
        rfInstanceRegisterObjectDependencies(context.instance, *this);
    }
    rfInstanceRefreshObject(context.instance, *this);
}

bool RFGob::widenContent(RFInstance& instance, int32_t borderStyle) const {
    // Only a constant 0 in visible keeps an object from counting. One that an expression hides
    // still takes its width, since it may show in some row.
    if (isLeftOut || rfIsHiddenByDesign(*this) ||
        flags.has(RFObjectFlag::sizeToDisplay)) // which takes what room there is
        return false;
    // With x 100, width 50 and border style 5, the right edge is 150 plus two pixels converted to
    // report units.
    int32_t right = designedRight() + instance.units.fromPixelsX(borderAllowance(borderStyle));
    if (right <= instance.contentWidth)
        return false;
    instance.contentWidth = right;
    return true;
}

int32_t RFBoxGob::GetX(RFInstance& instance, int row) const {
    return rfInstanceEvalCoordinate(instance, row, x);
}

int32_t RFBoxGob::GetY(RFInstance& instance, int row) const {
    return rfInstanceEvalCoordinate(instance, row, y);
}

int32_t RFBoxGob::GetWidth(RFInstance& instance, int row) const {
    // The width shown in a grid wins over the defined one, even over an expression. It is kept in
    // report units and so needs converting.
    return gridWidth ? instance.units.toPixelsX(*gridWidth) : rfInstanceEvalCoordinate(instance, row, width);
}

int32_t RFBoxGob::GetHeight(RFInstance& instance, int row) const {
    return rfInstanceEvalCoordinate(instance, row, height);
}

int32_t RFBoxGob::GetBorderStyle(RFInstance& instance, int row) const {
    return rfInstanceEvalInteger(instance, row, border);
}

int32_t RFBoxGob::GetUnitX(const RFInstance& instance) const {
    return rfCoordinateConstantToPixels(instance, x);
}

int32_t RFBoxGob::GetUnitWidth(const RFInstance& instance) const {
    return gridWidth ? instance.units.toPixelsX(*gridWidth) : rfCoordinateConstantToPixels(instance, width);
}

int32_t RFBoxGob::designedRight() const {
    // The sum is made in 64 bits, as two large values would overflow 32: x and width of 2000000000
    // each give 4000000000, which is then cut to 1073741823.
    const int64_t right = int64_t(rfDesignedValue(x)) + gridWidth.value_or(rfDesignedValue(width));
    return int32_t(std::clamp<int64_t>(right, INT32_MIN / 2, INT32_MAX / 2)); // a border is added to it
}

int32_t RFBoxGob::designedBorder() const {
    return rfDesignedValue(border);
}

bool RFBoxGob::finishStatement(RFCompileContext& context) {
    // The rich-text style lets the text place its fields.
    const bool isPlaced = context.instance.presentation == RFPresentation::richText && isField();
    // The refusal names the first missing one in this order. A field in the rich-text style passes
    // without them, and they then count as 0 in designed values.
    const std::pair<const RFProperty&, std::u16string_view> place[] = {
        {x, u"x"}, {y, u"y"}, {width, u"width"}, {height, u"height"}};
    for (const auto& [property, name] : place)
        if (!property && !isPlaced)
            return context.refuse(u"\"" + std::u16string(name) + u"\" is missing.");
    return RFGob::finishStatement(context);
}

void RFLetteredGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // Any change drops the font, whether or not it concerns lettering. It must happen before the
    // base class has the object drawn again, or the old font could still be used.
    m_fontGeneration = 0;
    RFBoxGob::afterChange(context, attribute);
}

bool RFTextualGob::finishStatement(RFCompileContext& context) {
    // A target means nothing without a link or arguments to go with it; either of the two is
    // enough to keep it.
    if (!htmlLink.link && htmlLink.argumentText.empty())
        htmlLink.target = nullptr;
    return RFLetteredGob::finishStatement(context);
}

bool rfIsHiddenByDesign(const RFGob& object) {
    // An expression with a fallback of 0 does not qualify, because its value may differ from row
    // to row.
    return object.visible && object.visible->isConstant() && rfDesignedValue(object.visible) == 0;
}

bool rfIsVisible(RFInstance& instance, const RFGob& object, int row) {
    // An object left out stays hidden whatever its visible says, and the expression is then not
    // even evaluated.
    return !object.isLeftOut && (!object.visible || rfInstanceEvalInteger(instance, row, object.visible) != 0);
}
