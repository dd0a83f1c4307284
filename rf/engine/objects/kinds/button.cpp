/*
 * Makes up the push button: its attributes, whether it can be pressed in a row, and the size it
 * may take from its picture. Whether it is enabled is held in two members, a property for an
 * expression and a flag for a plain yes or no; answering, writing and isEnabled let the property
 * decide when there is one. After a change the picture size is taken first, and the common
 * handling follows.
 */
#include "rf/engine/objects/kinds/button.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"

using rfattribute::ownerAs;

namespace {

constexpr CVSize kActionPictureSize = {16, 16};

// Yes or no, or an expression that decides for each row.
constexpr RFAttributeCodec kButtonEnabled = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* owner) {
        RFButtonGob& button = *ownerAs<RFButtonGob>(owner);
        auto isEnabled = rfReadYesNoOrNothing(context);
        // What is not a plain yes or no is read as a property. The flag keeps its value then, but
        // has no say while the property exists.
        if (!isEnabled)
            return rfattribute::kProperty.parse(context, attribute, &button.enabled);
        button.isEnabledByDefault = *isEnabled;
        // An expression left from before would go on deciding over the new yes or no.
        button.enabled = nullptr;
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const RFButtonGob& button = *ownerAs<RFButtonGob>(owner);
        context.answerProperty(button.enabled.get(), button.isEnabledByDefault ? u"1" : u"0");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        const RFButtonGob& button = *ownerAs<RFButtonGob>(owner);
        // Writing keeps the form that was given: an expression goes out as a property, a plain
        // choice as the word yes or no, which reading takes back into the flag.
        if (button.enabled)
            writer.property(name, button.enabled.get());
        else
            writer.word(name, button.isEnabledByDefault ? u"yes" : u"no");
    },
    [](const RFAttribute& attribute, void* owner, const RFPropertyVisitor& visit) {
        visit(ownerAs<RFButtonGob>(owner)->enabled, attribute);
    }};

constexpr RFAttribute kAction[] = {
    property<&RFButtonGob::fileName>(u"filename", RFExprKind::text),
    property<&RFButtonGob::action>(u"action"),
    property<&RFButtonGob::verticalAlignment>(u"vtextalign"),
    property<&RFButtonGob::horizontalAlignment>(u"htextalign"),
};

// A wider button does not widen the report.
constexpr RFAttribute kWidth[] = {property<&RFButtonGob::width>(u"width", RFExprKind::longInteger, RFAxis::horizontal)};

// The border is read from a statement but not written out again, which loses nothing in the
// picture, since a button answers 0 for its border style in every row.
constexpr RFAttribute kFace[] = {
    property<&RFButtonGob::color>(u"color"),
    property<&RFButtonGob::text>(u"text", RFExprKind::text),
    answeredAsNumber<&RFButtonGob::defaultPicture>(u"defaultpicture"),
    answeredAsNumber<&RFButtonGob::originalSize>(u"originalsize"),
    answeredAsNumber<&RFButtonGob::suppressEventProcessing>(u"suppresseventprocessing"),
    custom(u"enabled", kButtonEnabled),
    property<&RFButtonGob::border>(u"border").statementOnly().unwritten(),
    property<&RFButtonGob::transparentColor>(u"transparentcolor").otherwise(kNoTransparentColor),
    property<&RFButtonGob::rotation>(u"rotation"),
    property<&RFButtonGob::page>(u"page"),
};

constexpr RFAttribute kEnd[] = {tabSequence<&RFButtonGob::tabSequence>()};

} // namespace

const RFAttributeTable& RFButtonGob::attributes() const {
    // Built at the first call and then shared by all buttons. Only the first three of the box
    // attributes are taken over, and the button brings its own width.
    static const RFAttributeTable table = rfObjectAttributes(
        {}, {group<&RFButtonGob::font>(rfFontAttributes()).listedAt(4),
             group<&RFButtonGob::tooltip>(rfTooltipAttributes()).listedAt(3),
             group<&RFButtonGob::effects>(rfEffectsAttributes()).listedAt(2),
             group<&RFButtonGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1), own(kAction),
             own(rfBoxAttributes().first(3)), own(kWidth), own(kFace),
             group<&RFButtonGob::accessibility>(rfAccessibilityAttributes()).listedAt(0), own(kEnd)});
    return table;
}

int RFButtonGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitButton(*this);
}

bool RFButtonGob::isEnabled(RFInstance& instance, int row) const {
    using enum RFButtonAction;
    constexpr RFButtonAction kChangeRows[] = {deleteRow, appendRow, insertRow};
    // These actions are barred before the enabled expression is looked at: in a read-only report,
    // action 10 gives false even where that expression gives 1. Action 13 is not among them, so it
    // goes by the button's own setting. In query mode, or where the form habits do not keep
    // read-only rows, nothing is barred.
    if (instance.report->settings.isReadOnly && !instance.isQueryMode && rfFormHabits(instance).readOnlyRowsStay() &&
        std::ranges::count(kChangeRows, RFButtonAction(rfInstanceEvalInteger(instance, row, action))))
        return false;
    return enabled ? rfInstanceEvalInteger(instance, row, enabled) != 0 : isEnabledByDefault;
}

void RFButtonGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // Runs after a change to any attribute, not just to the file name, so switching originalSize
    // on takes effect at once.
    if (originalSize && !defaultPicture)
        rfTakePictureSize(context, *this, fileName);
    if (originalSize && defaultPicture) {
        // The button has one size for all rows, so the action is evaluated in the first row only,
        // even if an expression gives others elsewhere.
        const int32_t code = rfInstanceEvalInteger(context.instance, kFirstRow, action);
        // Only codes 1 to 20 count as having a picture. Action 8 makes the button 16 by 16, while
        // 0 or 21 leaves its size alone.
        if (code > int32_t(RFButtonAction::none) && code <= int32_t(RFButtonAction::queryClear))
            rfTakePictureSize(context, *this, kActionPictureSize);
    }
    // Comes last, so that layout and drawing already find the size taken from the picture.
    RFLetteredGob::afterChange(context, attribute);
}
