// Texts and computed fields, and the one way in which all objects show their lettering.
#include "platform/draw/text/lines.h"
#include "platform/draw/text/text.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/long_text.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/objects/object_font.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/objects/whole_numbers.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/layout/text_over_pages.h"
#include "rf/engine/render/paint/items/rich_texts.h"
#include "rf/engine/render/paint/marks/warnings.h"
#include "rf/engine/render/paint/service.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/tree_geometry.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <deque>

namespace {

// The background of a slanting text is turned with it, clockwise on the device.
double turnOfGround(const CVFont& font) {
    // The escapement counts tenths of a degree counter-clockwise, so 450 becomes -45.
    return rfIsSlanting(font) ? -font.spec().escapement / 10. : 0;
}

bool isHeading(const RFGob& object) {
    return object.kind == RFObjectKind::text && object.band->kind == RFBandKind::header;
}

// Devices that host functions may draw on. Painting may nest: a handle is a place in the list, from 1.
thread_local std::deque<RFPaintDevice> openDevices;

// Keeps a device in the list for as long as it lives. Openings must end in the reverse order,
// since the destructor removes the last entry; a copy would remove one entry too many.
class OpenDevice {
public:
    // Adding at the end of a deque leaves references to its other elements valid, so a pointer
    // from rfPaintDevice survives a nested opening.
    OpenDevice(RFInstance& instance, CVDevice& device) { openDevices.push_back({instance, device}); }
    ~OpenDevice() { openDevices.pop_back(); }
    OpenDevice(const OpenDevice&) = delete;
    // This is the object's own handle only while no later device is open, so it has to be read
    // before painting nests.
    int32_t handle() const { return int32_t(openDevices.size()); }
};

// Whether a visible part of the text is cut. Blank lines, the descenders of the last line and a quarter of a letter's
// width do not count.
bool isCut(const RFRenderingEngine::Text& text, CVSize drawn) {
    const CVTextMetrics& metrics = text.font.metrics();
    // The extra descent lets the lowest line hang below the rectangle without counting as cut.
    const CVSize room{text.rect.width(), text.rect.height() + metrics.descent};
    // The size as drawn is a cheap first test. Only if it is too high is the text measured again
    // without its outer blanks, which decides.
    if (!text.flags.has(CVTextBit::singleLine))
        return drawn.height > room.height &&
               cvMeasureText(ShrTrim(text.text), room.width, text.font, text.flags, text.breaks).height > room.height;
    // The descent counts twice here, because room already includes it once. A rectangle 10 high
    // with a descent of 3 tolerates a line of 16.
    if (drawn.height > room.height + metrics.descent) // the line is centred in an object that is too low for it
        return true;
    // With a width of 100 and letters of 8 on average, up to 102 is accepted.
    const int widest = room.width + metrics.averageCharWidth / 4;
    const std::u16string_view seen = ShrTrim(text.text);
    // The tests run from cheap to costly. The drawn width may include blanks, so the trimmed text
    // is measured by itself before the line breaker is asked whether it fits elsewhere.
    return drawn.width > widest && text.font.textExtent(seen).width > widest &&
           !CVLineBreaker(text.font, text.flags, text.breaks).fitsElsewhere(seen, room.width);
}

} // namespace

const RFPaintDevice* rfPaintDevice(int32_t handle) {
    // Handles come from host code, so 0, negative numbers and places beyond the list give null. A
    // handle kept after its device was closed gives null too, unless another device has since been
    // opened at the same depth.
    return handle > 0 && size_t(handle) <= openDevices.size() ? &openDevices[size_t(handle) - 1] : nullptr;
}

CVTextFlags RFPaintService::lineFlags(const CVFont& font, const CVRect& rect, bool wraps) const {
    const int line = font.metrics().height + font.metrics().externalLeading;
    // Several lines need room for one and a half: with a line of 16, from 24 on. Upright fonts
    // stack their lines across the width, so there the width counts. Lower objects get a single
    // line, even if wrapping was asked for.
    if ((rfIsUpright(font) ? rect.width() : rect.height()) >= line + line / 2)
        return wraps ? CVTextFlags(CVTextBit::wordBreak) : CVTextFlags();
    // A text that can grow begins at the top of its rectangle. Single lines beside it also begin there, and are not
    // centred.
    const bool beginsAbove = m_place.hasGrowingText && rect.height() >= font.metrics().height;
    CVTextFlags flags = CVTextBit::singleLine;
    // On screen a single line stays at the top; on paper it is centred unless it stands beside a
    // text that can grow.
    flags.set(CVTextBit::verticalCenter, m_instance.units.isOnPaper() && !beginsAbove);
    return flags;
}

CVColor RFPaintService::textColor(const RFLetteredGob& object, CVColor formatColor) const {
    // The selection wins over the colours of format, theme and object, so that the text stands out
    // from the selection's fill.
    if (m_place.isHighlighted)
        return m_style.selectionText.value_or(
            GetSysColor(m_place.isInCellRange ? CVSystemColor::window : CVSystemColor::highlightText));
    // Zero means that the format gave no colour.
    if (formatColor != 0)
        return formatColor;
    const int32_t own = rfInstanceEvalInteger(m_instance, rowOf(object), object.color, kWindowTextColor);
    // The theme gets the designed property, not the row's value, to decide whether its colour
    // applies. Without a theme colour the evaluated one remains.
    return rfThemeColorFor(object.color, themeTextColor(object)).value_or(rfResolveColor(uint32_t(own)));
}

RFThemeColor RFPaintService::themeTextColor(const RFLetteredGob& object) const {
    // Buttons come first, so the colours of the controls win even if the theme also has a style
    // for the kind. A group box gets to its own test only when it has no such style.
    if (m_style.controls && object.kind == RFObjectKind::button)
        return m_style.controls->pushButtons.text;
    if (const RFObjectStyle* style = m_style.of(object.kind))
        return isHeading(object) && m_style.headerText ? m_style.headerText : style->text;
    if (m_style.controls && object.kind == RFObjectKind::groupBox &&
        uint32_t(rfDesignedValue(object.color)) & kWindowTextColor)
        return m_style.controls->colors.text;
    return std::nullopt;
}

// Returns the colour painted, or nothing if what lies beneath shows through. Highlighted places
// are left alone because their ground would cover the selection colour, which paintMarkedObject
// fills in before the object is visited.
std::optional<CVColor> RFPaintService::paintGround(const RFLetteredGob& object, const CVRect& rect,
                                                   const Lettering& lettering) {
    const int row = rowOf(object);
    const RFObjectStyle* style = m_style.of(object.kind);
    // Headings of a grid have no background of their own, because the theme paints the header.
    if (m_place.isHighlighted || (style && isHeading(object) && rfIsGrid(m_instance.presentation)))
        return std::nullopt;
    CVBackground ground = rfReadBackground(m_instance, row, object.background);
    const bool isPlain = !ShrBackgroundNeedsPaint(ground);
    // Only plain grounds can be left out here; one that needs its own painting is drawn whatever
    // its mode.
    if (isPlain && (ground.hasNoColor || rfInstanceEvalInteger(m_instance, row, object.background.mode) == kSeeThrough))
        return std::nullopt;
    // The theme replaces a plain colour only, and only where rfThemeColorFor gives one.
    if (style && isPlain)
        ground.color = rfThemeColorFor(object.background.color, style->background).value_or(ground.color);
    const double turn = turnOfGround(object.fontAt(m_instance, row));
    // A plain rectangle that is not turned needs just a fill. Otherwise the ground turns about the
    // same point as the text, which depends on the flags and alignment of the lettering.
    if (isPlain && turn == 0)
        m_device.fillRect(rect, ground.color);
    else
        rfPaintBackground(m_instance, m_device, ground, CVShape::rectangle(rect), turn,
                          rfTextRotationOrigin(rect, lettering.flags | rfAlignmentFlags(lettering.alignment)));
    return ground.color;
}

void RFPaintService::paintText(const RFLetteredGob& object, const Lettering& lettering) {
    if (lettering.text.empty())
        return;
    // Rich text has its own painter, but while definitions are shown the source of the field is
    // drawn as ordinary text.
    if (rfShowsRichText(m_instance, object) && !m_instance.report->settings.showsDefinition) {
        if (endsBelowBand(lettering.rect))
            rfWarnOfLowBand(m_instance, object, rfRichTextOf(m_instance, object, m_place.row).plainText());
        // Without a highlight no colour is passed, and the text keeps its own colours.
        return rfPaintRichText(m_instance, m_device, object, m_place.row, lettering.rect,
                               m_place.isHighlighted ? std::optional(textColor(object)) : std::nullopt);
    }
    const int row = rowOf(object);
    // Highlighted text is drawn with transparency 0, whatever the object asks for.
    drawText(object, lettering.text, lettering.rect,
             {object.fontAt(m_instance, row), flagsOf(lettering), textColor(object, lettering.formatColor),
              m_place.isHighlighted ? 0 : rfInstanceEvalInteger(m_instance, row, object.effects.transparency)});
}

CVTextFlags RFPaintService::flagsOf(const Lettering& lettering) const {
    const bool isAtSide = lettering.alignment == RFAlignment::left || lettering.alignment == RFAlignment::right;
    // In a mirrored report left and right change places by 1 - alignment, which works because
    // their values are 0 and 1. Other alignments stay as they are.
    const bool changesSides = isAtSide && rfIsMirrored(m_instance);
    return lettering.flags | rfAlignmentFlags(changesSides ? 1 - lettering.alignment : lettering.alignment);
}

// The one route for plain lettering: first direction and page part, then numbers that must fit,
// then drawing, and at last the warnings. Rectangle and look are copies, so the changes made here
// do not reach the caller.
void RFPaintService::drawText(const RFLetteredGob& object, std::u16string_view shown, CVRect rect, TextLook look) {
    const int row = rowOf(object);
    const CVFont& font = look.font;
    CVTextFlags& flags = look.flags;
    flags.set(CVTextBit::rightToLeft, rfReadsFromRight(shown));
    flags.set(CVTextBit::kept, rfLiesInItem(m_instance, object, row, shown));
    // Holds the device's state if a clip is set below, and restores it on return. It also tells
    // later that only a part of the text was meant to be seen.
    std::optional<CVSavedState> saved;
    if (const auto overPages = RFTextOverPages::of(m_instance, object, m_place.row)) {
        const RFTextOverPages::Part part = overPages->partOnPageAt(m_instance.view.scrollY);
        saved.emplace(m_device);
        // The clip must be set before rect.top is shifted, since the part is measured from the
        // unshifted top. With a top of 100, a part from 0 to 300 and a shift of -300, the clip
        // runs from 100 to 400 and the text begins at -200.
        m_device.clip(CVRect{m_place.clip.left, rect.top + part.top, m_place.clip.right, rect.top + part.bottom});
        rect.top += part.shift;
    }
    const std::optional<CVLineBreaks> breaks = rfLineBreaksOfWindow(m_instance, row, object.font);
    const std::optional<RFWholeNumber> number = rfFitNumber(m_instance, object, font, shown, rect, flags);
    // A fitted number is a single line in its own font, so wrapping, ellipsis and the kept flag
    // are taken back.
    if (number) {
        flags.set(CVTextBit::wordBreak, false);
        flags.set(CVTextBit::endEllipsis, false);
        flags.set(CVTextBit::kept, false);
        flags.set(CVTextBit::singleLine);
        // With an ascent of 12 in the object's font and 9 in the number's, the top moves down by
        // 3.
        if (!flags.has(CVTextBit::verticalCenter)) // has the same baseline as other texts in its row
            rect.top += font.metrics().ascent - number->font.metrics().ascent;
        if (isOnPaper())
            rfWarnOfNarrowField(m_instance, object, shown, number->isReadable());
    }
    // The breaks are passed as a pointer, so they have to outlive this text.
    const RFRenderingEngine::Text text{
        number ? number->text : shown, rect, number ? number->font : font, flags, look.color, look.transparency,
        breaks ? &*breaks : nullptr};
    // Turned text gets no test for being cut, because that test compares the drawn size with an
    // upright rectangle.
    if (font.spec().escapement != 0)
        rfRendererOf(m_instance).DrawEscapedText(m_device, text);
    else if (const CVSize drawn = rfRendererOf(m_instance).DrawText(m_device, text); isOnPaper() && !saved) {
        // Descenders may hang below the band: a top of 90, a height of 20 and a descent of 4 end
        // at 106. Running out of the band is reported rather than being cut, so one text does not
        // give both warnings.
        if (rect.top + drawn.height - font.metrics().descent > m_place.clip.bottom)
            rfWarnOfLowBand(m_instance, object, shown);
        else if (!number && isCut(text, drawn))
            rfWarnOfCutText(m_instance, object, shown);
    }
    // Looks at the text as drawn, thus at the fitted number if there is one, and does so on screen
    // as well as on paper.
    rfWarnOfMissingCharacter(m_instance, object, cvMissingCharacter(text.text, rect.width(), font, flags, text.breaks));
}

void RFPaintService::showDefinition(Lettering& lettering, std::u16string_view definition) const {
    lettering.text = definition;
    // Without noPrefix an "&" in the source of an expression would be taken as a mnemonic mark.
    lettering.flags = {CVTextBit::singleLine, CVTextBit::noPrefix};
}

int RFPaintService::VisitText(RFTextGob& object) {
    paintTextObject(object, {});
    return 1;
}

int RFPaintService::VisitCompute(RFComputeGob& object) {
    if (!object.expression)
        return 1;
    // While definitions are shown, a picture field is lettered like any other computed field.
    if (object.expression->kind == RFExprKind::bitmap && !m_instance.report->settings.showsDefinition)
        paintPictureField(object);
    else
        paintTextObject(object, CVTextBit::noPrefix);
    return 1;
}

void RFPaintService::paintPictureField(const RFComputeGob& field) {
    const RFBorderLook border = borderOf(field, field.GetBorderStyle(m_instance, m_place.row));
    const std::optional<CVRect> place = findPlace(field, border.border);
    if (!place)
        return;
    // Widened by the border, which is drawn outside of the place.
    const Cut cut(*this, InflateByBorder(m_instance, *place, border.border));
    paintPicture(field, field.GetText(m_instance, m_place.row, m_text), *place, {});
    DrawBorder(m_device, m_instance, *place, border);
}

// For computed fields that the host paints: its function draws while the expression is evaluated. What it returns is
// shown as text.
std::u16string_view RFPaintService::paintByHost(const RFComputeGob& field, const CVRect& place) {
    // Whatever the host changes in the device's state is undone on return. The clip keeps its
    // drawing inside the field and the visible area.
    CVSavedState saved(m_device);
    m_device.clip(place.intersected(m_place.clip));
    const OpenDevice open(m_instance, m_device);
    // The host function finds its device and place in these values, so they must be set before
    // GetText evaluates the expression.
    m_instance.drawing.paintDevice = open.handle();
    m_instance.drawing.paintX = place.left;
    m_instance.drawing.paintY = place.top;
    m_instance.drawing.paintWidth = place.width();
    m_instance.drawing.paintHeight = place.height();
    RFSharedFields::forget(); // cached values may depend on the place of another object
    const std::u16string_view text = field.GetText(m_instance, m_place.row, m_text);
    // Host code has just run and may have ended the report, so this is checked before the instance
    // is used further.
    m_instance.stopIfEnded();
    // From here on the handle is 0, for which rfPaintDevice gives null.
    m_instance.drawing.paintDevice = 0;
    return text;
}

// Paints from back to front: ground, text, border. The text is fetched before the ground, because
// its contents decide whether a ground is painted at all.
void RFPaintService::paintTextObject(const RFTextualGob& object, CVTextFlags flags) {
    const int row = m_place.row;
    const RFBorderLook border = borderOf(object, object.GetBorderStyle(m_instance, row));
    const CVFont& font = object.fontAt(m_instance, row);
    const bool isTurned = font.spec().escapement != 0;
    const std::optional<CVRect> place = findPlace(object, border.border, isTurned);
    if (!place)
        return;
    const Cut cut(*this, InflateByBorder(m_instance, *place, border.border), isTurned);
    Lettering lettering{.rect = *place,
                        .flags = flags | lineFlags(font, *place, true),
                        .alignment = rfInstanceEvalInteger(m_instance, row, object.alignment)};
    const auto* field = object.kind == RFObjectKind::compute ? static_cast<const RFComputeGob*>(&object) : nullptr;
    bool hasGround = true;
    if (field && m_instance.report->settings.showsDefinition) {
        showDefinition(lettering, field->expression->source);
    } else {
        const bool isByHost = field && field->expression->kind == RFExprKind::paint;
        lettering.text = isByHost ? paintByHost(*field, *place) : object.GetText(m_instance, row, m_text);
        // GetText leaves the format's colour in m_text, so this has to follow the call;
        // paintByHost goes through GetText as well.
        lettering.formatColor = m_text.formatColor;
        // If the host drew and returned no text, a ground would cover its drawing.
        hasGround = !isByHost || !lettering.text.empty();
    }
    // Declared out here because the converted caption must last until paintText is done.
    std::u16string printed;
    if (object.kind == RFObjectKind::text && isOnPaper() && lettering.text.find(u'&') != lettering.text.npos) {
        lettering.text = printed = rfPrintedCaption(m_instance, lettering.text);
        // The caption is already converted, so an "&" left in it is a character to print.
        lettering.flags.set(CVTextBit::noPrefix);
    }
    if (hasGround)
        paintGround(object, *place, lettering);
    paintText(object, lettering);
    if (field)
        paintFieldBorder(*place, border, RFControlState::disabled);
    else
        DrawBorder(m_device, m_instance, *place, border);
}
