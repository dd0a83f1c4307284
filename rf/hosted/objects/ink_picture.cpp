/*
 * Defines the attributes of ink pictures, paints them, and turns pen positions into ink points.
 * Painting goes from back to front: background colour, picture blob, then strokes, which come from
 * the sketch while the user draws in that row and otherwise from the row's blob. The pen and the
 * points made here use the same ink units as the stored strokes, so input can be added to them
 * directly. Colours may be stored unresolved and are resolved when used.
 */
#include "rf/hosted/objects/ink_picture.h"

#include "platform/desktop/desktop.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/report/colors.h"
#include "rf/hosted/controls/container.h"

#include <cmath>

namespace {

using Ink = RFInkPicGob;

// Definitions count rows from 1, Describe and Modify from 0.
constexpr RFAttributeCodec kRowInDetail = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // A definition's 1 and Modify's 0 both store 0. A missing number becomes -1 and is
        // refused. The subtraction is done in 64 bits because the smallest 32-bit number would
        // overflow.
        const std::optional<int32_t> given = context.readInteger();
        const int64_t row = int64_t(given.value_or(-1)) - (context.isModifying() ? 0 : 1);
        // Assigning and then comparing refuses rows that do not fit in 16 bits.
        return row >= 0 && row < std::max(1, context.instance.rowsPerDetail) &&
               (*static_cast<int16_t*>(member) = int16_t(row)) == row;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerInteger(*static_cast<const int16_t*>(member));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        // With one row per detail, the only possible value is the first row, so it is left out.
        if (writer.instance.rowsPerDetail != 1)
            writer.integer(name, *static_cast<const int16_t*>(member) + 1);
    }};
// Reads the text, so that the statement parses on, and drops it.
constexpr RFAttributeCodec kPassedOver = {
    [](RFCompileContext& context, const RFAttribute&, void*) { return context.readText().has_value(); }};

constexpr RFAttribute kRow[] = {
    custom<&RFBlobSource::rowInDetail>(u"row_in_detail", kRowInDetail).refreshes(RFModifyEffect::repaint)};
constexpr RFAttribute kPicture[] = {
    property<&RFBlobSource::pictureColumn>(u"backimage", RFExprKind::text).isRequired()};

// Here "enabled" is a plain yes or no kept in isEnabled, not the inherited property of that name.
constexpr RFAttribute kInk[] = {
    yesNo<&Ink::hasEraserEnd>(u"inkpic.autoerase"),
    integer<&Ink::backColor>(u"inkpic.backcolor"),
    yesNo<&Ink::showsWhileDrawn>(u"inkpic.dynamicrendering").otherwise(1).alwaysWritten(),
    yesNo<&Ink::hasHighContrast>(u"inkpic.highcontrastink").otherwise(1).alwaysWritten(),
    yesNo<&Ink::takesInk>(u"inkpic.inkenabled").otherwise(1).alwaysWritten(),
    yesNo<&Ink::isEnabled>(u"enabled").otherwise(1).alwaysWritten(),
    yesNo<&Ink::isAntialiased>(u"ink.antialiased"),
    yesNo<&Ink::ignoresPressure>(u"ink.ignorepressure"),
    integer<&Ink::collectionMode>(u"inkpic.collectionmode"),
    integer<&Ink::editMode>(u"inkpic.editmode"),
    integer<&Ink::eraserWidth>(u"inkpic.eraserwidth"),
    integer<&Ink::eraserMode>(u"inkpic.erasermode"),
    integer<&Ink::marginX>(u"inkpic.marginx"),
    integer<&Ink::marginY>(u"inkpic.marginy"),
    integer<&Ink::pictureSizeMode>(u"inkpic.picturesizemode"),
    integer<&Ink::inkColor>(u"ink.color"),
    integer<&Ink::inkHeight>(u"ink.height"),
    integer<&Ink::inkWidth>(u"ink.width"),
    integer<&Ink::penTip>(u"ink.pentip"),
    integer<&Ink::transparency>(u"ink.transparency"),
    custom(u"template", kPassedOver).statementOnly().unwritten(),
    custom(u"ink.fittocurve", kPassedOver).answersOnly().notDescribable(),
    custom(u"ink.rasteroperation", kPassedOver).answersOnly().notDescribable(),
};

constexpr RFAttribute kAccessibility[] = {
    property<&RFAccessibility::description>(u"accessibledescription", RFExprKind::text).notDescribable(),
    property<&RFAccessibility::name>(u"accessiblename", RFExprKind::text).notDescribable(),
    integer<&RFAccessibility::role>(u"accessiblerole").notDescribable(),
};

uint16_t penSize(int32_t given) {
    // 0 and negative sizes mean the usual 53; sizes above 65535 are limited to that, not wrapped.
    return given > 0 ? uint16_t(std::min(given, UINT16_MAX)) : RFInkPen().width;
}

CVColor strongestOn(CVColor ground) {
    // Weights the channels by how bright they look. Yellow (255, 255, 0) gives 225 and so black
    // ink; pure blue gives 29 and so white.
    const int brightness = (cvRed(ground) * 299 + cvGreen(ground) * 587 + cvBlue(ground) * 114) / 1000;
    return brightness < 128 ? kWhite : kBlack;
}

} // namespace

const RFAttributeTable& RFInkPicGob::attributes() const {
    static const RFAttributeTable table =
        rfObjectAttributes({}, {group<&Ink::tooltip>(rfTooltipAttributes()), rfBlobColumnSection(), ofBlobSource(kRow),
                                own(rfBoxAttributes()), rfBorderSection(), rfBlobPlaceSection(), ofBlobSource(kPicture),
                                own(kInk), group<&Ink::accessibility>(kAccessibility).listedAt(0)});
    return table;
}

// For ink pictures, "hidesnaked" is valid only in definitions.
RFOutcome RFInkPicGob::Describe(RFDescribeContext& context, std::u16string_view name) const {
    return name == u"hidesnaked" ? RFOutcome::failed : RFBlobGob::Describe(context, name);
}

RFOutcome RFInkPicGob::Modify(RFModifyContext& context, std::u16string_view name) {
    return name == u"hidesnaked" ? RFOutcome::failed : RFBlobGob::Modify(context, name);
}

void RFInkPicGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // After Modify, the member holds the resolved colour. Colours set in other ways are not
    // resolved here, so pen() and Paint() resolve them again.
    if (int32_t* color = attribute.name == u"ink.color"          ? &inkColor
                         : attribute.name == u"inkpic.backcolor" ? &backColor
                                                                 : nullptr)
        *color = int32_t(rfResolveColor(uint32_t(*color)));
    RFBlobGob::afterChange(context, attribute);
}

bool RFInkPicGob::takesPen() const {
    // Erasing works even when only gestures are collected; drawing does not. In kSelect, the pen
    // is never taken.
    return isEnabled && takesInk && (editMode == kErase || (editMode == kDraw && collectionMode != kGesturesOnly));
}

RFInkPen RFInkPicGob::pen() const {
    // The order follows the fields of RFInkPen. Transparency is limited before the cast, so 300
    // becomes 255 and not 44.
    return {rfResolveColor(uint32_t(inkColor)),
            penSize(inkWidth),
            penSize(inkHeight),
            penTip == 1,
            uint8_t(std::clamp<int>(transparency, 0, UINT8_MAX)),
            isAntialiased};
}

// The margins, in pixels of a screen, keep the pen away from the edges.
RFInkPoint RFInkPicGob::pointAt(RFInstance& instance, const CVRect& place, CVPoint point,
                                std::optional<double> pressure) const {
    const double scale = kInkUnitsPerInch / rfRichLook(instance).pixelsPerInch;
    const auto within = [&](int position, int size, int margin) {
        // A margin is at most half the size. In a width of 100, a margin of 10 moves position 3 to
        // 10 and 97 to 90, while a margin of 80 counts as 50 and puts every point in the middle.
        margin = std::clamp(margin, 0, std::max(0, size / 2));
        // std::clamp needs its lower limit to be no greater than the upper one, which the inner
        // max ensures even for a place without size.
        return int32_t(std::lround(std::clamp(position, margin, std::max(margin, size - margin)) * scale));
    };
    // A pressure of 0.5 gives 512, the usual one, which is also used for a mouse or when pressure
    // is ignored.
    return {within(point.x - place.left, place.width(), marginX), within(point.y - place.top, place.height(), marginY),
            pressure && !ignoresPressure ? uint16_t(std::clamp(*pressure, 0., 1.) * RFInkPoint::kFullPressure)
                                         : RFInkPoint::kUsualPressure};
}

void RFInkPicGob::paintPicture(RFInstance& instance, CVDevice& device, const CVRect& place,
                               const RFKeptBytes& kept) const {
    // An unreadable blob is treated like an empty one: no picture is drawn, and the ink still
    // appears.
    const std::string bytes = kept.read().value_or("");
    const CVPicture picture = bytes.empty() ? CVPicture() : CVPicture::load(std::as_bytes(std::span(bytes)));
    if (!picture)
        return;
    const double scale = rfRichLook(instance).pixelsPerInch / instance.units.screenY;
    CVRect rect =
        CVRect::at(place.left, place.top, int(picture.size().width * scale), int(picture.size().height * scale));
    // A picture larger than the place gets a negative shift and sticks out evenly on both sides;
    // the clip set in Paint() cuts it off. Any mode other than the three named here is fitted.
    if (pictureSizeMode == kCentred)
        rect = rect.moved((place.width() - rect.width()) / 2, (place.height() - rect.height()) / 2);
    else if (pictureSizeMode != kAsItIs)
        rect = pictureSizeMode == kStretched ? place : rfFittedRect(picture.size(), place);
    device.drawPicture(picture, rect);
}

void RFInkPicGob::Paint(RFInstance& instance, int firstRow, CVDevice& device, const CVRect& place) {
    const int row = rfRowOfBlob(*this, firstRow);
    // Transparent ink needs a colour to mix with, so white stands in when there is no background,
    // even over a picture.
    const CVColor ground = backColor != 0 ? rfResolveColor(uint32_t(backColor)) : kWhite;
    const CVSavedState saved(device);
    device.clip(place);
    if (backColor != 0)
        device.fillRect(place, ground);
    if (const RFBlobCell* cell = rfBlobCellOf(instance, *this, row))
        paintPicture(instance, device, place, cell->picture);
    const std::optional<std::string> bytes = bytesOf(instance, row);
    // This is a copy, so the changes for high contrast below touch neither the sketch nor the
    // blob. An empty blob gives ink without strokes and draws nothing more; damaged bytes give
    // nothing and lead to the labelled frame.
    std::optional<RFInk> ink = sketch && sketch->row == row ? sketch->ink : bytes ? RFInk::read(*bytes) : std::nullopt;
    if (ink && hasHighContrast && !instance.units.isPrinting && cvWantsHighContrast())
        for (RFInkStroke& stroke : ink->strokes) {
            // Transparency is cleared too, as mixing with the ground would weaken the contrast
            // again.
            stroke.pen.color = strongestOn(ground);
            stroke.pen.transparency = 0;
        }
    if (ink)
        ink->draw(device, {place.left, place.top}, rfRichLook(instance).pixelsPerInch, ground);
    else
        rfDrawLabelledFrame(instance, device, place, u"Ink");
}

void rfImageInkPicture(RFImageRecord record, RFInkPicGob& ink) {
    // Offsets are fixed by the image format and each group must end before the next begins: seven
    // numbers of four bytes from 48 reach 76, where the pointer is.
    rfImageBox(record);
    record.texts(16, ink.table, ink.keyClause);
    record.expressions(24, {u"backimage", u"border"});
    record.int16s(32, ink.column, ink.rowInDetail);
    record.int32s(36, ink.hasEraserEnd, ink.backColor);
    record.int16s(44, ink.collectionMode, ink.editMode);
    record.int32s(48, ink.showsWhileDrawn, ink.isEnabled, ink.eraserWidth, ink.hasHighContrast, ink.takesInk,
                  ink.marginX, ink.marginY);
    // Works on a copy, so that an empty result leaves the object's pointer as it was.
    RFProperty pointer = ink.pointer; // ink pictures have another place for the pointer
    record.expression(76, pointer, RFExprKind::pointer);
    if (pointer)
        ink.pointer = pointer;
    record.int16s(80, ink.eraserMode, ink.pictureSizeMode);
    record.int32s(84, ink.isAntialiased, ink.ignoresPressure, ink.inkColor, ink.inkHeight, ink.inkWidth);
    record.int16s(104, ink.penTip, ink.transparency);
    rfImageAccessibility(record.at(116), ink.accessibility);
}
