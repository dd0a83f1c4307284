/*
 * Sorts the texts of a template into kinds of values, and later gives each value's text for one
 * row. RFXMLValue::ofObject and ofExpression do the sorting; RFXMLValueTexts::of then picks a
 * helper by kind whenever a row is written. What the helpers convert or format goes into the one
 * buffer m_text, so the view from one call does not survive the next. Numbers, dates and times get
 * forms that do not hang on the region, while the text of a computed field keeps the field's own
 * format. A missing row, a null or an unusable column mostly ends as empty text, not as an error.
 */
#include "rf/output/xml/values.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/blob_source.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/group_box.h"
#include "rf/engine/objects/kinds/picture.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "runtime/value/datetime_text.h"

#include <algorithm>

namespace {

// Such as a postcode or a telephone number: "01067" is not 1067, nor "030-1234" the difference.
bool isOfNumbersAlone(const RFExprNode& node) {
    const int token = node.operation->token;
    const bool isNumber = token == rfexpr::kNumberLiteral || token == rfexpr::kDecimalLiteral;
    // A leaf that is no number, such as a column, has no operands and must fail here, since all_of
    // over nothing is true. An operation with a name does not count either, even when its operands
    // are numbers.
    return isNumber || (!node.operands.empty() && node.operation->name.empty() &&
                        std::ranges::all_of(node.operands, [](const auto& part) { return isOfNumbersAlone(*part); }));
}

} // namespace

std::optional<RFXMLValue> RFXMLValue::ofObject(RFInstance& instance, std::u16string_view text) {
    const RFGob* object = instance.report->FindObjectByName(ShrLower(ShrTrim(text)));
    // No value at all means that no object has this name. An object without a text of its own
    // gives an empty literal instead, at the end of the switch.
    if (!object)
        return std::nullopt;
    const auto evaluated = [](Kind kind, RFProperty property) { return RFXMLValue{kind, {}, 0, std::move(property)}; };
    switch (object->kind) {
    case RFObjectKind::column:
        return ofColumn(static_cast<const RFColumnGob*>(object)->column);
    case RFObjectKind::compute: {
        const auto& field = *static_cast<const RFComputeGob*>(object);
        // When only the definition is shown, the field stands for the source of its expression and
        // is not evaluated for a row.
        if (instance.report->settings.showsDefinition)
            return ofLiteral(field.expression->source);
        return RFXMLValue{.kind = Kind::compute, .property = field.expression, .format = field.format};
    }
    case RFObjectKind::text:
        return evaluated(Kind::caption, static_cast<const RFTextGob*>(object)->text);
    case RFObjectKind::button:
        return evaluated(Kind::caption, static_cast<const RFButtonGob*>(object)->text);
    case RFObjectKind::groupBox:
        return evaluated(Kind::caption, static_cast<const RFGroupBoxGob*>(object)->text);
    case RFObjectKind::bitmap:
        return evaluated(Kind::pictureName, static_cast<const RFBitmapGob*>(object)->fileName);
    case RFObjectKind::report:
        return RFXMLValue{Kind::nested, object->name};
    default:
        const RFBlobSource* source = rfBlobSourceOf(*object);
        return source ? RFXMLValue{.kind = Kind::blob, .column = source->column} : RFXMLValue();
    }
}

RFXMLValue RFXMLValue::ofExpression(RFInstance& instance, std::u16string_view text) {
    std::u16string message;
    RFProperty expression = rfExprCompile(*instance.names, text, RFExprKind::any, RFExprForm::whole, message);
    // The message is dropped on purpose: a text that does not compile is simply a literal.
    // "030-1234" does compile, as a difference of two numbers, and is kept as written by the last
    // test.
    if (!expression || !expression->tree || isOfNumbersAlone(*expression->tree))
        return ofLiteral(text);
    // A column is written the same way whether an object shows it or not.
    const int column = rfExprPlainColumn(*expression->tree);
    return column != 0 ? ofColumn(column) : RFXMLValue{.kind = Kind::expression, .property = std::move(expression)};
}

// The view may point into the value, into the column's data or into m_text, so the value has to
// outlive it too.
std::u16string_view RFXMLValueTexts::of(const RFXMLValue& value, int row, bool isTyped) {
    using enum RFXMLValue::Kind;
    switch (value.kind) {
    case literal:
        return value.text;
    case column:
        return columnText(value.column, row, isTyped);
    case blob:
        return blobText(value.column, row);
    case compute:
    case expression:
        return expressionText(value, row, isTyped);
    case caption:
    case pictureName: {
        m_text = rfInstanceEvalStringProperty(m_instance, row, value.property);
        // A file name becomes part of an address, so "img\a.bmp" is written as "img/a.bmp".
        if (value.kind == pictureName)
            std::ranges::replace(m_text, u'\\', u'/');
        return m_text;
    }
    case nested:
        break;
    }
    return {};
}

std::u16string_view RFXMLValueTexts::momentText(const RFValueView& value, bool isTyped) {
    if (value.type == RFValueType::date)
        return m_text = rfFormatIsoDate(value.dateTime);
    if (value.type == RFValueType::time)
        return m_text = rfDateTimeText(value.dateTime.timeOnly());
    // Only a value with both date and time heeds isTyped: the schema's type demands a time of day
    // even where the value has none to show.
    return m_text = rfFormatIsoDateTime(isTyped ? value.dateTime.withMidnight() : value.dateTime, isTyped);
}

std::u16string_view RFXMLValueTexts::columnText(int column, int row, bool isTyped) {
    const RFColumnTable& table = *m_instance.columns;
    // The order matters: the column's number is checked before it serves as an index. Blobs are
    // left to blobText.
    if (!table.primary.isRow(row) || !table.isColumn(column) || table.columns[size_t(column)].isBlob())
        return {};
    const RFValueView item = table.forOthers(column, table.primary.item(row, column));
    if (item.isNull())
        return {};
    if (rfIsText(item.type))
        return item.text;
    // Text was returned above without a copy; all other types are converted into m_text.
    return rfIsDateTime(item.type) ? momentText(item, isTyped) : m_text = item.asText();
}

std::u16string_view RFXMLValueTexts::blobText(int column, int row) {
    constexpr size_t kLongestStub = 4; // no more than a length, and no content
    RFBlobSource source;
    source.column = int16_t(column);
    const RFBlobCell* cell = rfBlobCellOf(m_instance, source, row);
    const std::string bytes = cell ? cell->content.read().value_or("") : "";
    m_text.clear();
    // Content becomes two hexadecimal digits a byte, so 0x1F gives "1F". A cell that is missing,
    // cannot be read or has at most four bytes gives empty text.
    if (bytes.size() > kLongestStub)
        for (const unsigned char byte : bytes)
            m_text += {u"0123456789ABCDEF"[byte >> 4], u"0123456789ABCDEF"[byte & 15]};
    return m_text;
}

std::u16string_view RFXMLValueTexts::expressionText(const RFXMLValue& source, int row, bool isTyped) {
    const RFEvalContext context{m_instance, *m_instance.columns, row};
    const bool isField = source.kind == RFXMLValue::Kind::compute;
    // A condition becomes the text "true" or "false", where each result other than 1 is false.
    // Being text, it passes through the format of a computed field like other text.
    const RFValue value =
        source.property->kind == RFExprKind::boolean
            ? RFValue(RFValueView::ofText(rfExprEvalBoolean(*source.property, context) == 1 ? u"true" : u"false"))
            : rfExprEvaluate(*source.property, context);
    const RFValueType type = value.type();
    if (rfIsNumeric(type) && !value.isNull()) {
        if (type == RFValueType::decimal && isTyped)
            return m_text = value.view().asText();
        // The empty format still writes the region's decimal point. Where that is a comma, "1,5"
        // becomes "1.5", so that readers elsewhere get the same number.
        m_instance.formats.format({}, value, m_text);
        std::ranges::replace(m_text, m_instance.formats.region().decimalPoint, u'.');
        return m_text;
    }
    // This stands before the test for null, so that the format of a computed field also sees a
    // null text. A typed time skips the format, because the schema allows only one form.
    if (isField && (rfIsText(type) || (type == RFValueType::time && !isTyped))) {
        const std::u16string format(rfInstanceEvalStringProperty(m_instance, row, source.format));
        if (type == RFValueType::time && format == u"[time]") // every region reads the form of all others
            return momentText(value, isTyped);
        m_instance.formats.format(format, value, m_text);
        return m_text;
    }
    if (value.isNull())
        return {};
    const std::shared_ptr<RFExprNode> tree = source.property->tree;
    // Today's date may come with a time of day, which is cut off here.
    if (tree && rfIsToday(*tree))
        return momentText(RFValueView::ofDateTime(value.view().dateTime.dateOnly()), isTyped);
    const bool isColumn = tree && rfExprPlainColumn(*tree) != 0;    // it may hold dates alone
    // An expression of this kind is written as date and time even when the value at hand is a date
    // alone, so that all rows have the same form. A plain column keeps the type of its value.
    if (source.property->kind == RFExprKind::datetime && !isColumn) // whether this value has a time or not
        return momentText(RFValueView::ofDateTime(value.view().dateTime), isTyped);
    return rfIsDateTime(type) ? momentText(value, isTyped) : m_text = value.view().asText();
}
