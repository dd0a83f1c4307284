/*
 * Finds what a field in a letter shows for one row, and how much room it has there. The name
 * decides the way: behind the live mark stands a merge rule or a live field, and any other name is
 * an input field or a column of the table. Such a value is read as shown text, freed from padding
 * and then put into the form that the field's switches ask for. Rules come back to the same entry
 * point for the fields they contain, so these get the same treatment.
 */
#include "rf/engine/render/layout/letter_fields.h"

#include "platform/richtext/merge_rule.h"
#include "platform/richtext/rtf.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/alignment.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/render/layout/field_switches.h"
#include "rf/engine/render/layout/letters.h"
#include "rf/engine/render/layout/live_fields.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/number_input.h"
#include "runtime/text/padding.h"
#include "runtime/text/text.h"
#include "runtime/text/written_language.h"

const RFDataGob* rfLetterFieldNamed(const RFInstance& instance, std::u16string_view name) {
    const RFColumnTable& table = *instance.columns;
    // An input field wins over a column of the same name. The result is null for a column without
    // an object too, so callers that get null still have to ask the table.
    if (const RFGob* object = instance.report->FindObjectByName(ShrLower(name)); object && rfIsInputField(*object))
        return static_cast<const RFDataGob*>(object);
    const int column = table.numberOf(name);
    return column ? table.columns[size_t(column)].object : nullptr;
}

namespace {

std::u16string withLineEnds(std::u16string_view text, char16_t lineEnd) {
    std::u16string result;
    // The first half of a pair is skipped and the second replaced, so that a pair gives one line
    // end and not two. With a blank as `lineEnd`, "a\r\nb\rc" becomes "a b c".
    for (size_t i = 0; i < text.size(); ++i)
        if (!text.substr(i).starts_with(u"\r\n"))
            result += text[i] == u'\r' || text[i] == u'\n' ? lineEnd : text[i];
    return result;
}

// The column that a field shows; 0 for none.
int columnOf(const RFInstance& instance, std::u16string_view name) {
    const RFDataGob* field = rfLetterFieldNamed(instance, name);
    // A name without an object may still be a column of the table. An object that is no column,
    // such as a computed field, gives 0.
    return !field                                ? instance.columns->numberOf(name)
           : field->kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(field)->column
                                                 : 0;
}

// Of a column or computed field, before any format.
RFValue plainValueOf(RFInstance& instance, std::u16string_view name, int row) {
    const RFDataGob* field = rfLetterFieldNamed(instance, name);
    if (field && field->kind == RFObjectKind::compute)
        return rfExprEvaluate(*static_cast<const RFComputeGob*>(field)->expression, {instance, *instance.columns, row});
    const int column = columnOf(instance, name);
    // Column 0 stands for none and gives an empty value instead of an item.
    return column > 0 ? RFValue(instance.columns->primary.item(row, column)) : RFValue();
}

// Reads what a rule compares with as people here write it, or else as in the letter's language or a database.
bool isMeantBy(RFInstance& instance, std::u16string_view name, std::u16string_view text, int language, int row) {
    const RFValue value = plainValueOf(instance, name, row);
    // An empty value matches only an empty text, and nothing is parsed for it.
    if (value.isNull())
        return text.empty();
    if (rfIsText(value.type()))
        return ShrWithoutPadding(value.view().text) == ShrWithoutPadding(text);
    // The first reading that succeeds decides, even if the comparison then fails. If the region
    // reads "1.500" as 1500, the letter's language is not tried, though the value may be 1.5. A
    // text that none of the three can read matches nothing.
    std::optional<RFValue> meant = ShrParseValue(text, value.type(), instance.formats.region());
    if (!meant && language != 0)
        meant = ShrParseValue(text, value.type(), *ShrRegion::named(ShrFromUtf8(shrLanguageOfNumber(language))));
    if (!meant)
        meant = RFValue::parse(text, value.type());
    return meant && rfCompareValues(*meant, value) == 0;
}

// Databases fill some columns with blanks to the last place, which would be a gap in the letter.
bool isPadded(const RFInstance& instance, std::u16string_view name, int row) {
    const int column = columnOf(instance, name);
    const RFValueView item = instance.columns->primary.item(row, column);
    // A text one short of the column's length counts as filled up: with a length of 11, ten
    // characters that end in a blank are padded, nine are not. A shorter text keeps its blanks,
    // since they were not added to fill the column.
    return !item.isNull() && rfIsText(item.type) && item.text.ends_with(u' ') &&
           int64_t(item.text.size()) + 1 >= instance.columns->columns[size_t(column)].length;
}

std::u16string answerOf(RFInstance& instance, const CVMergeRule& rule, int language, int row) {
    // Both functions refer to the arguments of this call and hold good only while it runs. Of a
    // field within the rule only the text is used; its colour and its wish to remove the line are
    // dropped.
    return rule.answer(
        {.text =
             [&](const CVMergeField& field) {
                 return rfLetterFieldValue(instance,
                                           {.field = field.name, .switches = field.switches, .language = language}, row)
                     .text;
             },
         .isMeantBy = [&](const CVMergeField& field,
                          std::u16string_view text) { return isMeantBy(instance, field.name, text, language, row); }});
}

// The value of an input field, which may also name a column of the table that has no object.
CVRichText::FieldValue valueOf(RFInstance& instance, std::u16string_view name, int row) {
    if (instance.report->settings.richText.showsInputFieldNames && !instance.units.isOnPaper())
        return {std::u16string(name)};
    RFShownText shown;
    const RFDataGob* field = rfLetterFieldNamed(instance, name);
    if (!field) {
        const int column = instance.columns->numberOf(name);
        // Without an object there is no format to follow, so the item is written with an empty
        // one. Line ends become blanks, as in a field of one line.
        if (const RFValueView item = instance.columns->primary.item(row, column); !item.isNull())
            instance.formats.format({}, item, shown.text);
        return {withLineEnds(shown.text, u' ')};
    }
    std::u16string text;
    // A hidden field or a row that does not exist leaves the text empty. It then counts as blank
    // below and may take its line out of the letter.
    if (instance.columns->primary.isRow(row) && rfIsVisible(instance, *field, row))
        text = rfShowsRichText(instance, *field) ? rfRichTextOf(instance, *field, row).plainText()
                                                 : field->GetText(instance, row, shown);
    const bool isBlank = text.find_first_not_of(u' ') == text.npos;
    // Only multiline fields keep their line ends. A format colour of 0 means that the format sets
    // none, and the letter's own colour is left to apply.
    return {withLineEnds(text, field->options.has(RFDataOption::multiline) ? u'\n' : u' '),
            isBlank && field->options.has(RFDataOption::lineRemove),
            shown.formatColor ? std::optional(shown.formatColor) : std::nullopt};
}

} // namespace

CVRichText::FieldValue rfLetterFieldValue(RFInstance& instance, const CVRichRun& field, int row) {
    const std::u16string& name = field.field;
    // The rule is tried first, without the mark in front. What cannot be read as a rule falls
    // through to the live fields below.
    if (const auto rule = name.starts_with(kCVLiveField) ? CVMergeRule::read(name.substr(1)) : std::nullopt)
        return {answerOf(instance, *rule, field.language, row)};
    if (name.starts_with(kCVLiveField))
        return {rfLiveFieldText(instance, field, row)};
    CVRichText::FieldValue value = valueOf(instance, name, row);
    // Padding goes before the switches are applied, so that they work on the bare text.
    if (isPadded(instance, name, row))
        value.text = ShrWithoutPadding(value.text);
    if (!field.switches.empty())
        value.text = rfAsSwitchesWant(instance, field.switches, field.language,
                                      plainValueOf(instance, name, row).view(), value.text);
    return value;
}

CVRichLook::FieldRoom rfLetterFieldRoom(RFInstance& instance, std::u16string_view name, int row) {
    const RFDataGob* field = rfLetterFieldNamed(instance, name);
    // A field that grows in width or runs over several lines has no fixed room, and neither has a
    // name without an object.
    if (!field || field->flags.has(RFObjectFlag::widthAutosize) || field->options.has(RFDataOption::multiline))
        return {};
    // Width and alignment are evaluated for this row, since they may differ from row to row. Any
    // side but right or center is treated as left.
    const int32_t side = rfInstanceEvalInteger(instance, row, field->alignment);
    return {instance.units.toPixelsX(rfInstanceEvalInteger(instance, row, field->width)),
            CVAlignment(side == RFAlignment::right || side == RFAlignment::center ? side : RFAlignment::left)};
}
