// Columns, the objects that show them and the fields that are computed from them, as the client script knows them.
#include "rf/output/web/script/client_script.h"

#include "rf/engine/expr/evaluate.h"
#include "rf/engine/expr/format_of_all_rows.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_rules.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/current/validation_message.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/item_preparer.h"
#include "rf/output/web/page_parts.h"
#include "rf/output/web/script/regional_formats.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Stands in the script where there is no function or format. The C++ code compares with it too, to
// learn that an expression could not be translated.
constexpr std::u16string_view kNull = u"null";
constexpr std::u16string_view kOfServer = u"undefined"; // a format that only the server can compute

// The section holds the functions that are named beside it and has to be written to the script
// before they are used.
struct ClientType {
    std::u16string_view section, parse, test, format;
    std::u16string_view usualFormat = {};
    int bits = -1; // of the largest number
};

// Types that the default takes have neither a parser nor a test in the script, only the formatting
// of strings. Where bits stays -1, the script is given no limit.
ClientType clientTypeOf(RFValueType type) {
    constexpr std::u16string_view kNumbers = u"NumberManagement", kDates = u"DatetimeManagement";
    switch (type) {
    case RFValueType::number:
        return {kNumbers, u"RF_FloatParse", u"RF_IsNumber", u"RF_FormatNumber"};
    case RFValueType::decimal:
        return {kNumbers, u"RF_FloatParse", u"RF_IsNumber", u"RF_FormatNumber", {}, 109};
    case RFValueType::real:
        return {kNumbers, u"RF_FloatParse", u"RF_IsNumber", u"RF_FormatNumber", {}, 128};
    case RFValueType::longInteger:
        return {kNumbers, u"RF_IntParse", u"RF_IsNumber", u"RF_FormatNumber", {}, 31};
    case RFValueType::unsignedLong:
        return {kNumbers, u"RF_IntParse", u"RF_IsNonNegativeNumber", u"RF_FormatNumber", {}, 32};
    case RFValueType::datetime:
        return {kDates, u"RF_DatetimeParse", u"RF_IsDatetime", u"RF_FormatDate", u"[SHORTDATE] [TIME]"};
    case RFValueType::date:
        return {kDates, u"RF_DateParse", u"RF_IsDate", u"RF_FormatDate", u"[SHORTDATE]"};
    case RFValueType::time:
        return {kDates, u"RF_TimeParse", u"RF_IsTime", u"RF_FormatDate", u"[TIME]"};
    case RFValueType::string:
    case RFValueType::timestamp:
        return {u"StringManagement", u"RF_StringParse", u"RF_IsString", u"RF_FormatString"};
    default:
        return {u"StringManagement", kNull, kNull, u"RF_FormatString"};
    }
}

// Formats are compared as script text, so the quotes belong to the word. A missing format counts
// as general.
bool isGeneral(std::u16string_view quotedFormat) {
    return quotedFormat == kNull || ShrEqualsIgnoringCase(quotedFormat, u"\"[general]\"");
}

// What a computed field reads, also through other ones. Those come before it.
struct Sources {
    std::set<int> columns;
    std::vector<const RFComputeGob*> fields;
    bool areOfOneRow = true;

    Sources(const RFRowframe& report, const RFComputeGob& field) { add(report, field); }

private:
    void add(const RFRowframe& report, const RFComputeGob& field) {
        // Fields that refer to one another in a circle end here, and one that is used twice is
        // entered once.
        if (!m_seen.insert(&field).second)
            return;
        if (field.expression->tree) {
            const RFExprReferences used = rfExprCollectReferences(*field.expression->tree);
            columns.insert(used.columns.begin(), used.columns.end());
            // One aggregate or one look at another row anywhere along the way makes the whole
            // field depend on more than its own row.
            areOfOneRow &= !used.hasAggregate && !used.readsOtherRows;
            for (const std::u16string& name : used.computedFields)
                if (const auto* other = dynamic_cast<const RFComputeGob*>(report.FindObjectByName(name)))
                    add(report, *other);
        }
        // Entered after the fields that it reads, which gives the order. A field without a parsed
        // expression is entered too, and it is left to DefineClientCompute to fail on it.
        fields.push_back(&field);
    }
    // Declared last, yet ready when the constructor calls add, as members are made before its body
    // runs.
    std::set<const RFComputeGob*> m_seen;
};

} // namespace

// Translates an expression to a function of the script and returns its name, or "null" if there is
// no expression or it cannot be translated. The function is written to out at once, so callers
// must not be in the middle of a statement.
std::u16string RFClientScript::WriteExprFunction(RFMarkup& out, std::u16string_view object, std::u16string_view purpose,
                                                 const RFProperty& expression) {
    if (!expression)
        return std::u16string(kNull);
    // Also true for validateMsg, so a rule and its message are translated with the same settings.
    const bool isOfRule = purpose.starts_with(u"validate");
    RFExprScriptWriter writer((m_args.scriptLevel4 ? RFExprScript::plain : RFExprScript::needsLevel4) |
                              (isOfRule ? RFExprScript::plain : RFExprScript::needsTypedText));
    const std::optional<std::u16string> statements = writer.Translate(*expression, u"result");
    // Not a failure of the page: the script carries a comment with the source of the expression,
    // and the caller decides what "null" means for it.
    if (!statements) {
        out << u"// could not generate " << purpose << u" expression function for " << RFScriptText{object, 0}
            << u"\r\n";
        RFExprScriptWriter::WriteSourceComment(out, *expression);
        return std::u16string(kNull);
    }
    for (const std::u16string_view section : writer.sections)
        WriteScriptFunction(out, section);
    std::u16string name = rfScriptIdentifier(rfJoined(m_args.objectName, u'_', object, u'_', purpose));
    // Different names can become the same identifier. A second r_a_compute becomes r_a_compute_,
    // and a third gets two underscores.
    while (!m_functions.insert(name).second)
        name += u'_';
    sections.ExpandSection(out, u"ExprFunction", {.b = *statements, .s = name});
    return name;
}

// A string of the script, the name of a function, or "null".
std::u16string RFClientScript::formatOf(RFMarkup& out, const RFDataGob& object, const RFProperty& format,
                                        std::u16string_view purpose) {
    // A format that is the same for all rows is written as a string; otherwise the script gets a
    // function that finds it.
    if (const std::optional<std::u16string> common = rfFormatOfAllRows(m_instance, format))
        return rfScriptString(*common);
    return WriteExprFunction(out, nameOf(object), purpose, format);
}

RFClientScript::Formats RFClientScript::formatsOf(RFMarkup& out, const RFDataGob& object, RFValueType type) {
    if (!m_args.clientFormatting)
        return {};
    const ClientType client = clientTypeOf(type);
    WriteScriptFunction(out, client.section);
    WriteScriptFunction(out, client.format);
    // The steps below build on each other: the format of the object, then that of its edit style,
    // then the mask, and at last what is usual for the type.
    Formats formats{std::u16string(client.format), formatOf(out, object, object.format, u"dispformat")};
    if (const auto* column = dynamic_cast<const RFColumnGob*>(&object)) {
        if (const auto* edit = column->editAs<RFEditSettings>(); edit && !m_args.suppressEditEditFormat)
            if (!m_args.hasResourceCallback || !rfIsNumeric(type))
                formats.edit = formatOf(out, object, edit->format, u"editformat");
        constexpr int kFirstRow = 0;
        // Only if the edit style gave no format. Whether percents are shown is judged by the first
        // row alone.
        if (formats.edit == kNull && rfIsNumeric(type) && rfShowsPercents(m_instance, kFirstRow, *column))
            formats.edit = rfScriptString(kRFExactPercents);
        // A mask replaces whatever edit format was found so far. It serves for display as well,
        // unless the column is told to use its own format and that is not the general one.
        if (const auto* mask = column->editAs<RFEditMaskSettings>(); mask && mask->mask) {
            formats.edit = formatOf(out, object, mask->mask, u"editformat");
            if (!column->edit.has(RFEditOption::useFormat) || isGeneral(formats.display))
                formats.display = formats.edit;
        }
    }
    // The object has a format that could not be translated. It must be marked before the next
    // step, which would otherwise show a date in the usual way although another was asked for.
    if (object.format && formats.display == kNull)
        formats.display = kOfServer;
    if (formats.display == kNull && !client.usualFormat.empty())
        formats.display = rfScriptString(client.usualFormat);
    return formats;
}

// Takes args by value, so the test set in d does not reach the caller, which uses the same
// arguments again.
void RFClientScript::writeCodeTable(RFMarkup& out, const RFColumnGob& object, RFHTMLTemplateArgs args) {
    const std::vector<RFCodeTableEntry>& entries = object.codeTable(m_instance).entries;
    if (!object.edit.has(RFEditOption::codeTable) || entries.empty())
        return;
    WriteScriptFunction(out, u"RF_ShowCodeTableDisplayValue");
    // Entries are numbered from 0 in the order of the code table.
    for (int index = 0; const RFCodeTableEntry& entry : entries)
        sections.ExpandSection(out, u"ColumnClassDisplayAndDataValues",
                               {.column = args.column,
                                .numbers = {index++},
                                .d = rfScriptString(entry.display),
                                .e = rfScriptString(entry.value)});
    // Typed text is checked against the table only where the style has a mask or asks for such a
    // check.
    args.d = object.edit.control().hasMask || object.edit.has(RFEditOption::validateCode)
                 ? u"RF_IsValidDisplayOrDataValue"
                 : kNull;
    sections.ExpandSection(out, u"CodeTableFunctions", args);
}

void RFClientScript::writeOptions(RFMarkup& out, const RFColumnGob& column, std::span<const RFWebListEntry> entries) {
    const std::u16string list =
        rfJoined(m_args.objectName, u'.', rfScriptIdentifier(nameOf(column)), std::u16string_view(u"_options"));
    out << list << u" = [";
    for (const RFWebListEntry& entry : entries)
        out.ascii(&entry == entries.data() ? " [" : ", [")
            << RFScriptText{entry.display} << u',' << RFScriptText{entry.data} << u']';
    out << u" ];\r\n";
    out << m_args.objectName << u".setOptions(" << RFScriptText{nameOf(column)} << u',' << list << u");\r\n";
}

void RFClientScript::DefineClientColumnObject(RFMarkup& out, const RFColumnGob& object) {
    const RFColumnDef& column = m_instance.columns->columns[size_t(object.column)];
    const auto* mask = object.editAs<RFEditMaskSettings>();
    // Edit fields and masks can be told to hide the focus; other styles are reported as showing
    // it.
    const bool mayHideFocus = mask || object.editAs<RFEditSettings>();
    const Formats formats = formatsOf(out, object, column.type);
    const std::u16string name = rfScriptString(nameOf(object));
    const std::u16string color = rfWebColorText(uint32_t(rfDesignedValue(object.color)));
    // The fourth number limits what can be entered: for text the length less 1, so 11 gives 10,
    // and for other types the bits of the largest number. The fifth is the scale, which only
    // decimals have; others get -1.
    RFHTMLTemplateArgs args{.column = object.column,
                            .object = name,
                            .numbers = {object.rowInDetail, RFWebBand::of(*object.band).kind,
                                        RFWebBand::of(*object.band).level,
                                        rfIsText(column.type) ? int(column.length) - 1 : clientTypeOf(column.type).bits,
                                        column.type == RFValueType::decimal ? column.scale : -1},
                            .flags = {rfRefusesNull(object, column.values), rfEmptyTextIsNull(object),
                                      !mayHideFocus || object.edit.has(RFEditOption::focusRectangle),
                                      object.edit.has(RFEditOption::calendar), mask != nullptr},
                            .a = color,
                            .d = formats.display,
                            .e = formats.edit,
                            .s = formats.function};
    sections.ExpandSection(out, u"DefineColumnGob", args);
    // A constant mask is written as the script's own form of it. For one that is an expression,
    // the first row decides the kind, and the function or text found as edit format stands for the
    // mask.
    if (mask && mask->mask && m_args.hasResourceCallback) {
        const RFClientMask client = rfClientMask(rfInstanceEvalStringProperty(m_instance, kFirstRow, mask->mask),
                                                 column.type, m_instance.formats.region());
        sections.ExpandSection(out, u"EditmaskFunctions",
                               {.object = name,
                                .e = mask->mask->isConstant() ? rfScriptString(client.mask) : formats.edit,
                                .s = rfScriptString(client.kind)});
    }
    writeCodeTable(out, object, args);
    sections.ExpandSection(out, u"DependentColumn", args);
    m_defined.insert(&object);
}

void RFClientScript::DefineClientCompute(RFMarkup& out, const RFComputeGob& field) {
    // Each field is tried once, whether it succeeds or not, as several others may read it. The
    // outcome is learned from isDefined.
    if (!m_tried.insert(&field).second)
        return;
    const std::u16string function = WriteExprFunction(out, nameOf(field), u"compute", field.expression);
    if (function == kNull)
        return;
    const Formats formats = formatsOf(out, field, field.valueType());
    // The value could be computed by the browser, but not be shown properly, so the field stays
    // with the server.
    if (formats.display == kOfServer)
        return;
    sections.ExpandSection(out, u"DefineComputeGob",
                           {.object = rfScriptString(nameOf(field)),
                            .numbers = {-1, RFWebBand::of(*field.band).kind},
                            .a = rfWebColorText(uint32_t(rfDesignedValue(field.color))),
                            .b = function,
                            .d = formats.display,
                            .s = formats.function});
    m_defined.insert(&field);
}

void RFClientScript::WriteClientColumn(RFMarkup& out, int number) {
    const RFColumnDef& column = m_instance.columns->columns[size_t(number)];
    const ClientType client = clientTypeOf(column.type);
    WriteScriptFunction(out, client.section);
    // Rule and message are written as functions before the section begins, because the call that
    // creates the column names them among its arguments.
    const std::u16string rule = WriteExprFunction(out, column.name, u"validate", column.validation);
    const std::u16string message = WriteExprFunction(
        out, column.name, u"validateMsg", rfValidationMessageExpression(m_instance, column.validationMessage));
    sections.ExpandSection(out, u"ColumnCreation", {.column = number});
    // Continues the call that the section ColumnCreation has opened. The last argument is the
    // initial value, or null without one, and closes it.
    out << RFScriptText{column.name, u'\''} << u',' << client.parse << u',' << client.test << u',' << rule << u','
        << message << u",null,";
    (column.initial.empty() ? out << kNull : out << RFScriptText{column.initial, u'\''}) << u");\r\n";
}

void RFClientScript::writeClientColumns(RFMarkup& out) {
    const RFRowframe& report = *m_instance.report;
    const RFColumnTable& table = *m_instance.columns;
    // Number 0 is no column, and numbers that are not in use are passed over.
    for (int column = 1; column < table.count(); ++column)
        if (table.isColumn(column))
            WriteClientColumn(out, column);
    report.forEachObject([&](RFGob& object) {
        if (object.kind == RFObjectKind::column && !object.labelOriginal)
            DefineClientColumnObject(out, static_cast<const RFColumnGob&>(object));
    });
    // Query mode has criteria where the rows would be, and the computed fields are left out of the
    // script.
    if (m_instance.isQueryMode)
        return;
    for (const RFComputeGob* field : report.computedFields) {
        // Gathers all columns on which the field depends, even through other fields, since a
        // change to any of them must reach it.
        const Sources sources(report, *field);
        // Without a column nothing that is typed can change the field.
        if (sources.columns.empty() || field->labelOriginal)
            continue;
        // One that reads a field which only the server can compute stays the server's as well.
        const bool isOfClient =
            m_args.clientComputedFields && std::ranges::all_of(sources.fields, [&](const RFComputeGob* each) {
                return DefineClientCompute(out, *each), isDefined(*each);
            });
        // True where a change reaches beyond the row in which it was made: the field reads other
        // rows or an aggregate, or it stands outside the detail band.
        const bool isOfRows = !sources.areOfOneRow || field->band->kind != RFBandKind::detail;
        // One entry for each column that the field depends on, so that a change there has the
        // field computed anew by the browser or by the server.
        for (const int column : sources.columns)
            sections.ExpandSection(out, isOfClient ? u"DependentCompute" : u"DependentServerCompute",
                                   {.column = column, .object = rfScriptString(nameOf(*field)), .flags = {isOfRows}});
    }
}
