/*
 * Reads the attributes of a picture object and, if it is to have the original size of its picture,
 * fits the object to the file. afterChange starts this: the file name is evaluated, the picture is
 * loaded, and its size in pixels plus a margin becomes width and height in report units. Without
 * originalSize a change goes straight on to RFBoxGob.
 */
#include "rf/engine/objects/kinds/picture.h"

#include "platform/draw/pictures/picture.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/picture_files.h"
#include "runtime/text/text.h"

namespace {

// An empty value takes the colour away.
bool parseTransparentColor(RFCompileContext& context, const RFAttribute& attribute, void* member) {
    // Outside a modification an empty string goes to the ordinary parser like any other value.
    if (context.isModifying()) {
        if (auto text = context.scanner.next(ShrTokenClass::quoted); text && text->empty()) {
            static_cast<RFProperty*>(member)->reset();
            return true;
        }
        // The token was read only to look at it. If it were not given back, kProperty.parse would
        // start behind the value.
        context.scanner.unget();
    }
    return rfattribute::kProperty.parse(context, attribute, member);
}

constexpr RFAttribute kFileName[] = {property<&RFBitmapGob::fileName>(u"filename", RFExprKind::text)};

constexpr RFAttribute kPicture[] = {
    property<&RFBitmapGob::stretch>(u"stretch").unlisted().notDescribable(),
    property<&RFBitmapGob::border>(u"border").refreshes(RFModifyEffect::horizontalExtent),
    {.name = u"transparentcolor",
     .codec = &kPropertyReadBy<parseTransparentColor>,
     .member = rfattribute::memberOf<&RFBitmapGob::transparentColor>,
     .fallback = kNoTransparentColor},
    property<&RFBitmapGob::invert>(u"invert"),
    property<&RFBitmapGob::rotation>(u"rotation"),
    property<&RFBitmapGob::page>(u"page"),
};

constexpr RFAttribute kHtml[] = {property<&RFBitmapGob::appendedHtml>(u"html.appendedhtml", RFExprKind::text)};

constexpr RFAttribute kEnd[] = {
    answeredAsNumber<&RFBitmapGob::originalSize>(u"originalsize"),
    yesNoFlag<&RFBitmapGob::flags>(u"focusrectangle", RFObjectFlag::focusRectangle),
    tabSequence<&RFBitmapGob::tabSequence>(),
    enabled<&RFBitmapGob::enabled>(),
};

} // namespace

const RFAttributeTable& RFBitmapGob::attributes() const {
    static const RFAttributeTable table = rfObjectAttributes(
        {}, {group<&RFBitmapGob::tooltip>(rfTooltipAttributes()).listedAt(1),
             group<&RFBitmapGob::effects>(rfEffectsAttributes()).notListed(), own(kFileName), own(rfBoxAttributes()),
             own(kPicture), group<&RFBitmapGob::htmlLink>(rfHtmlLinkAttributes()).listedAt(0), own(kHtml),
             group<&RFBitmapGob::accessibility>(rfAccessibilityAttributes()).listedAt(0), own(kEnd)});
    return table;
}

int RFBitmapGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitBitmap(*this);
}

void RFBitmapGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // The attribute is not looked at, so a width set by hand is replaced again while originalSize
    // is on. The base call comes after this and finds the new size.
    if (originalSize)
        rfTakePictureSize(context, *this, fileName);
    RFBoxGob::afterChange(context, attribute);
}

void rfTakePictureSize(RFCompileContext& context, RFBoxGob& object, const RFProperty& fileName) {
    // The object gets one size for all rows, so the file name of the first row decides, even if
    // the name is an expression.
    const std::u16string name(rfInstanceEvalStringProperty(context.instance, kFirstRow, fileName));
    if (const CVPicture picture = CVPicture::load(rfPictureFile(context.instance, name)))
        rfTakePictureSize(context, object, picture.size());
}

void rfTakePictureSize(RFCompileContext& context, RFBoxGob& object, CVSize pixels) {
    RFInstance& instance = context.instance;
    auto constant = [&](int32_t units, RFAxis axis) {
        return *context.compileProperty(ShrIntegerText(units), RFExprKind::longInteger, axis);
    };
    // A picture of 100 by 40 makes the object 105 by 45 pixels.
    int width = pixels.width + kPictureMargin;
    int height = pixels.height + kPictureMargin;
    // Each side is compared in pixels by itself. One that already fits keeps its property, even if
    // that is an expression.
    if (object.GetWidth(instance, kFirstRow) != width)
        object.width = constant(instance.units.fromPixelsX(width), RFAxis::horizontal);
    if (object.GetHeight(instance, kFirstRow) != height)
        object.height = constant(instance.units.fromPixelsY(height), RFAxis::vertical);
}
