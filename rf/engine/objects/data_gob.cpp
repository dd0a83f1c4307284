// What columns and computed fields have in common.
#include "rf/engine/definition/bands/band.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/report/instance.h"

using rfattribute::ownerAs;

namespace {

// The styles in which width.autosize is a mode kept in widthAutosizeMode instead of a flag.
bool isGridStyle(const RFInstance& instance) {
    return instance.presentation == RFPresentation::grid || instance.presentation == RFPresentation::treeGrid;
}

bool isRichText(const RFInstance& instance) {
    return instance.presentation == RFPresentation::richText;
}

// Statements may give any attribute; requests know only those that mean something in the report's style.
bool isKnown(const RFInstance& instance, std::u16string_view name) {
    // A name that is not known here makes the request fail before the attribute is looked up. In a
    // grid "width.autosize" passes and "multiline" does not; in rich text all three pass.
    if (name == u"multiline" || name == u"lineremove")
        return isRichText(instance);
    return name != u"width.autosize" || isRichText(instance) || isGridStyle(instance);
}

// A way of sizing in the grid styles, otherwise a switch.
constexpr RFAttributeCodec kWidthAutosize = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        RFDataGob& object = *ownerAs<RFDataGob>(owner);
        if (isGridStyle(context.instance)) {
            auto mode = context.readInteger();
            // Only the two lowest bits count, which keeps the mode between 0 and 3: 5 becomes 1,
            // and 4 becomes 0.
            if (mode)
                object.widthAutosizeMode = int16_t(*mode & 3);
            return mode.has_value();
        }
        // Outside the grids, statements say yes or no while requests give a number, of which any
        // but 0 means on. Without a readable value the flag stays as it was and the parse fails.
        std::optional<bool> isOn;
        if (!context.isModifying())
            isOn = context.readBoolean();
        else if (auto number = context.readInteger())
            isOn = *number != 0;
        if (isOn)
            object.flags.set(RFObjectFlag::widthAutosize, *isOn);
        return isOn.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        const RFDataGob& object = *ownerAs<RFDataGob>(owner);
        bool isOn = object.flags.has(RFObjectFlag::widthAutosize);
        // The flag turns into 1 or 0, so the answer is a number in every style.
        context.answerInteger(isGridStyle(context.instance) ? object.widthAutosizeMode : isOn);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        const RFDataGob& object = *ownerAs<RFDataGob>(owner);
        // Grids write the mode even when it is 0; the other styles write the attribute only when
        // it is on.
        if (isGridStyle(writer.instance))
            writer.integer(name, object.widthAutosizeMode);
        else if (object.flags.has(RFObjectFlag::widthAutosize))
            writer.word(name, u"yes");
    },
};

// The first three are bits of the options and read the same in every style; only the width needs a
// codec that looks at the report.
constexpr RFAttribute kData[] = {
    yesNoFlag<&RFDataGob::options>(u"crosstab.repeat", RFDataOption::crosstabRepeat)
        .alwaysWritten()
        .statementOnly()
        .unlisted(),
    yesNoFlag<&RFDataGob::options>(u"multiline", RFDataOption::multiline),
    yesNoFlag<&RFDataGob::options>(u"lineremove", RFDataOption::lineRemove),
    custom(u"width.autosize", kWidthAutosize).refreshes(RFModifyEffect::gridAutosize),
};

} // namespace

std::span<const RFAttribute> rfDataAttributes() {
    return kData;
}

RFProperty rfSyntaxDefaultDisplayFormat(RFCompileContext& context, RFValueType type) {
    // Types other than time and datetime, plain dates among them, get the general format.
    std::u16string_view format = type == RFValueType::time       ? u"[time]"
                                 : type == RFValueType::datetime ? u"[shortdate] [time]"
                                                                 : u"[general]";
    // A format that does not compile leaves the object without one instead of failing the
    // statement.
    return context.compileProperty(format, RFExprKind::displayFormat).value_or(nullptr);
}

// Hides the attributes that mean nothing in the style, and leaves all else to the base class.
RFOutcome RFDataGob::Describe(RFDescribeContext& context, std::u16string_view name) const {
    return isKnown(context.instance, name) ? RFTextualGob::Describe(context, name) : RFOutcome::failed;
}

// Uses the same test as Describe, so what cannot be asked for cannot be changed either.
RFOutcome RFDataGob::Modify(RFModifyContext& context, std::u16string_view name) {
    return isKnown(context.instance, name) ? RFTextualGob::Modify(context, name) : RFOutcome::failed;
}

void RFDataGob::afterChange(RFModifyContext& context, const RFAttribute& attribute) {
    // A new x can change the order of the grid's columns. In the detail band sorting them again is
    // enough; a move in any other band asks for a rebuild.
    if (band && attribute.name == u"x")
        context.effects.set(band->kind == RFBandKind::detail ? RFModifyEffect::gridResort
                                                             : RFModifyEffect::gridRebuild);
    if (attribute.name == u"visible" && rfIsGrid(context.instance.presentation))
        context.effects.set(RFModifyEffect::gridRebuild);
    if (attribute.name == u"width") {
        // The width kept for the grid is dropped, so that it does not outlive the one just set.
        gridWidth.reset();
        context.effects.set(RFModifyEffect::gridAutosize);
    }
    // The base class runs in every case, as the effects above only add to its own.
    RFTextualGob::afterChange(context, attribute);
}
