#include "rf/engine/objects/columns/column.h"

#include "rf/engine/definition/mistakes.h"
#include "rf/engine/objects/columns/column_attributes.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/common_attributes.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/form_habits.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

#include <algorithm>

using rfattribute::NumberCodecs, rfattribute::ownerAs;

namespace {

RFColumnDef& definitionOf(RFInstance& instance, const RFColumnGob& column) {
    return instance.columns->columns[size_t(column.column)];
}

constexpr RFAttributeCodec kId = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto id = context.readInteger();
        const RFColumnTable* table = context.instance.columns.get();
        if (!table)
            return context.refuse(u"The table statement must stand before the columns that show it.");
        if (!id || !table->isColumn(*id))
            return id && context.refuse(u"The table has no column " + ShrIntegerText(*id) + u", but " +
                                        ShrIntegerText(table->count() - 1) + u" of them, counted from 1.");
        ownerAs<RFColumnGob>(owner)->column = int16_t(*id);
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerInteger(ownerAs<RFColumnGob>(owner)->column);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        size_t id = size_t(ownerAs<RFColumnGob>(owner)->column);
        writer.integer(name, id < writer.columnNumbers.size() ? writer.columnNumbers[id] : int64_t(id));
    }};

// Counted from 1 in definitions. Old ones name one row more than there is.
constexpr RFAttributeCodec kRowInDetail = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto row = context.readInteger();
        if (!row || *row < 1 || *row > context.instance.rowsPerDetail + 1)
            return false;
        ownerAs<RFColumnGob>(owner)->rowInDetail = *row - 1;
        return true;
    },
    nullptr,
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        if (writer.instance.rowsPerDetail != 1)
            writer.integer(name, ownerAs<RFColumnGob>(owner)->rowInDetail + 1);
    }};

constexpr RFAttributeCodec kAccelerator = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        auto text = context.readText();
        if (!text || (text->size() != 1 && !context.isModifying()))
            return false;
        *static_cast<char16_t*>(member) = text->empty() ? u'\0' : text->front();
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        char16_t key = *static_cast<const char16_t*>(member);
        context.answerText(key ? std::u16string_view(&key, 1) : u"?");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        char16_t key = *static_cast<const char16_t*>(member);
        if (key)
            writer.quoted(name, std::u16string_view(&key, 1));
    }};

// In definitions and requests 0 stands for a column that the tab key passes over.
constexpr RFAttributeCodec kColumnTabSequence = {
    [](RFCompileContext& context, const RFAttribute& attribute, void* owner) {
        int16_t position = 0;
        if (!NumberCodecs<int16_t>::integer.parse(context, attribute, &position) ||
            (context.isModifying() && context.instance.presentation == RFPresentation::crosstab))
            return false;
        ownerAs<RFColumnGob>(owner)->tabSequence = position == 0 ? kNotInTabOrder : position;
        context.instance.report->hasTabOrder |= context.isModifying();
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        int16_t position = ownerAs<RFColumnGob>(owner)->tabSequence;
        context.answerInteger(position == kNotInTabOrder ? 0 : position);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        int16_t position = ownerAs<RFColumnGob>(owner)->tabSequence;
        writer.integer(name, position == kNotInTabOrder ? 0 : position);
    }};

constexpr RFAttributeCodec kEditStyle = {
    nullptr,
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        context.answerText(rfEditStyleName(ownerAs<RFColumnGob>(owner)->edit.style()));
    },
    nullptr,
};

constexpr RFAttribute kPlace[] = {
    custom(u"id", kId).isRequired().notModifiable(),
    custom(u"row_in_detail", kRowInDetail).statementOnly(),
};

constexpr RFAttribute kLook[] = {
    property<&RFColumnGob::color>(u"color"),
    property<&RFColumnGob::border>(u"border").refreshes(RFModifyEffect::horizontalExtent),
    property<&RFColumnGob::border>(u"accent").refreshes(RFModifyEffect::horizontalExtent).unlisted().unwritten(),
    property<&RFColumnGob::alignment>(u"alignment").refreshes(RFModifyEffect::editor),
    property<&RFColumnGob::format>(u"format", RFExprKind::displayFormat).refreshes(RFModifyEffect::contentHeight),
    property<&RFColumnGob::protect>(u"protect").otherwise(u"0"),
    yesNoFlag<&RFColumnGob::options>(u"bitmapname", RFDataOption::isPicture),
    custom<&RFColumnGob::accelerator>(u"accelerator", kAccelerator),
};

constexpr RFAttribute kEditName[] = {
    text<&RFColumnGob::editName>(u"edit.name").otherwise(u"?"),
    custom(u"edit.style", kEditStyle).answersOnly(),
};

constexpr RFAttribute kCriteria[] = {
    yesNoFlag<&RFColumnGob::options>(u"criteria.required", RFDataOption::criteriaRequired).alwaysWritten(),
    yesNoFlag<&RFColumnGob::options>(u"criteria.override_edit", RFDataOption::criteriaOverridesEdit).alwaysWritten(),
    yesNoFlag<&RFColumnGob::options>(u"useinternalleading", RFDataOption::useInternalLeading)
        .notInStatement()
        .unwritten(),
};

constexpr RFAttribute kTabSequenceRow[] = {custom(u"tabsequence", kColumnTabSequence)};

void keepInkInBytes(decltype(RFColumnGob::ink)& ink) {
    if (!ink)
        return;
    ink->transparency &= UINT8_MAX;
    ink->rasterOperation &= UINT8_MAX;
}

} // namespace

const RFAttributeTable& RFColumnGob::attributes() const {
    static const RFAttributeTable table = [] {
        std::vector<RFAttributeSection> sections = {
            own(kPlace),         own(rfBoxAttributes()),      own(kLook),
            rfHtmlLinkSection(), own(rfHtmlTextAttributes()), own(kEditName),
        };
        std::ranges::copy(rfEditStyleSections(), std::back_inserter(sections));
        sections.insert(sections.end(),
                        {own(kCriteria), own(rfDataAttributes()),
                         group<&RFColumnGob::background>(rfBackgroundAttributes(), u"background.").listedAt(1),
                         group<&RFColumnGob::effects>(rfEffectsAttributes()).notListed(),
                         group<&RFColumnGob::tooltip>(rfTooltipAttributes()).listedAt(2),
                         group<&RFColumnGob::font>(rfFontAttributes()).listedAt(3), own(kTabSequenceRow),
                         group<&RFColumnGob::accessibility>(rfAccessibilityAttributes()).listedAt(0),
                         own(rfTableColumnAttributes())});
        return rfObjectAttributes({RFObjectFlag::rightToLeft, RFObjectFlag::heightAutosize}, sections);
    }();
    return table;
}

int RFColumnGob::Accept(IRFVisitor& visitor) {
    return visitor.VisitColumn(*this);
}

bool RFColumnGob::readAttributes(RFCompileContext& context) {
    band = context.instance.report->detail.get();
    RFEditStyleReader styles(*this);
    while (auto word = context.scanner.next(ShrTokenClass::word)) {
        std::u16string name = ShrLower(*word);
        context.scanner.unget();
        if (name.starts_with(u"ink.") && !ink)
            ink.emplace();
        if (name == u"edit.format" && column == 0)
            return context.refuse(u"\"id\" must stand before \"edit.format\".");
        if (!styles.prepare(name))
            return context.refuse(
                u"\"" + name +
                u"\" belongs to another editor than what stands before it. A column has one: take the other's out.");
        if (attributes().parseOne(context, *this) != RFOutcome::done)
            return false;
    }
    if (context.scanner.peek() != ShrTokenClass::close)
        return context.refuse(rfMistakeInStatement(context));
    if (column == 0)
        return context.refuse(u"\"id\" is missing: the number of the table's column that is shown.");
    const std::u16string_view missing = styles.finish();
    return missing.empty() || context.refuse(u"\"" + std::u16string(missing) + u"\" is missing.");
}

bool RFColumnGob::finishStatement(RFCompileContext& context) {
    const RFColumnDef& definition = definitionOf(context.instance, *this);
    if (name.empty())
        name = definition.name;
    if (!format)
        format = rfSyntaxDefaultDisplayFormat(context, definition.type);
    if (definition.compute) {
        tabSequence = kNotInTabOrder;
        if (definition.compute->kind == RFExprKind::bitmap)
            options.set(RFDataOption::isPicture);
    }
    keepInkInBytes(ink);
    return RFDataGob::finishStatement(context);
}

void RFColumnGob::join(RFCompileContext& context) {
    RFDataGob::join(context);
    RFColumnDef& definition = definitionOf(context.instance, *this);
    if (definition.object)
        definition.hasSeveralObjects = true;
    else
        definition.object = this;
    if (editAs<RFCheckBoxSettings>())
        definition.values = rfColumnCheckBoxCodeTable(edit);
}

void RFColumnGob::Release(RFInstance& instance) {
    RFColumnDef& definition = definitionOf(instance, *this);
    if (definition.object == this)
        definition.object = nullptr;
    RFDataGob::Release(instance);
}

// A table column that no object shows answers its own attributes, and those of objects that have a meaning without one.
RFOutcome RFColumnGob::describeHidden(RFDescribeContext& context, std::u16string_view attribute) const {
    static const RFAttributeTable table({own(rfTableColumnAttributes())});
    RFOutcome outcome = attribute == u"attributes" ? RFOutcome::notMine : table.describe(context, *this, attribute);
    if (outcome != RFOutcome::notMine)
        return outcome;
    if (attribute == u"name") {
        context.answerText(definitionOf(context.instance, *this).name);
        return RFOutcome::done;
    }
    if (attribute == u"visible") {
        context.answerText(u"0");
        return RFOutcome::done;
    }
    constexpr std::u16string_view kAnswered[] = {u"attributes",      u"type",          u"id", u"accessiblerole",
                                                 u"inkedit.factoid", u"inkedit.status"};
    size_t start = context.answer.size();
    outcome = attributes().describe(context, *this, attribute);
    if (outcome == RFOutcome::done && std::ranges::find(kAnswered, attribute) == std::end(kAnswered)) {
        context.answer.resize(start);
        context.answerText(u"?");
    }
    return outcome;
}

RFOutcome RFColumnGob::Describe(RFDescribeContext& context, std::u16string_view attribute) const {
    if (!band)
        return describeHidden(context, attribute);
    // Answered for any style, where it is off
    constexpr std::u16string_view kAlwaysKnown[] = {u"edit.useellipsis", u"editmask.useformat",
                                                    u"editmask.useellipsis"};
    if (rfEditStyleOfAttribute(attribute) != edit.style() &&
        std::ranges::find(kAlwaysKnown, attribute) != std::end(kAlwaysKnown)) {
        context.answerYesNo(false);
        return RFOutcome::done;
    }
    if ((attribute.starts_with(u"editmask.ddcal_") && !edit.has(RFEditOption::calendar)) ||
        (attribute == u"radiobuttons.columns" && !editAs<RFRadioButtonsSettings>())) {
        context.answerText(u"?");
        return RFOutcome::done;
    }
    return RFDataGob::Describe(context, attribute);
}

RFOutcome RFColumnGob::Modify(RFModifyContext& context, std::u16string_view attribute) {
    static const RFAttributeTable table({own(rfTableColumnAttributes())});
    if (!band)
        return table.modify(context, *this, attribute);

    // Setting an attribute of another style gives the column that style; a bad value leaves it as it was.
    auto style = rfEditStyleOfAttribute(attribute);
    bool keepsStyle = !style || *style == edit.style() || attribute.ends_with(u".limit") ||
                      attribute == u"radiobuttons.columns" || attribute == u"inkedit.status";
    const RFColumnEdit oldEdit = edit;
    if (!keepsStyle)
        edit = rfFormHabits(context.instance).changedStylesAreUsual() ? RFColumnEdit::usual(*style)
                                                                      : RFColumnEdit::cleared(*style);
    bool getsInk = attribute.starts_with(u"ink.") && !ink;
    if (getsInk)
        ink.emplace().isAntialiased = false;

    RFOutcome outcome = RFDataGob::Modify(context, attribute);
    const auto* mask = attribute == u"editmask.mask" ? editAs<RFEditMaskSettings>() : nullptr;
    if (outcome == RFOutcome::done && mask && mask->mask && mask->mask->isConstant() &&
        !rfIsMaskOf(context.instance, *this, mask->mask->source)) {
        context.refuse(rfUnusableMask(mask->mask->source));
        outcome = RFOutcome::failed;
    }
    if (outcome != RFOutcome::done) {
        edit = oldEdit;
        if (getsInk)
            ink.reset();
        return outcome;
    }
    namesEditStyle |= style.has_value();
    if (!keepsStyle && *style == RFEditStyle::radioButtons)
        limit = std::max<int16_t>(limit, 1);
    if (editAs<RFEditMaskSettings>())
        rfSeparateSpinAndCalendar(edit, attribute);
    keepInkInBytes(ink);
    if (attribute.starts_with(u"checkbox.") && editAs<RFCheckBoxSettings>())
        definitionOf(context.instance, *this).values = rfColumnCheckBoxCodeTable(edit);
    return outcome;
}
