/*
 * Exports the stored rows of a report through PrimaryRows, a source from which ShrExport reads
 * columns, rows and totals. rfSaveRowsAs serves a report whose rows are all there, or its only
 * chart; rfSavePassingRows serves a retrieve, where next() replaces one portion of rows by
 * another. The constructor of PrimaryRows settles which columns are saved and in what order, and
 * afterwards only names, formats and the marks for days may change. Workbooks are treated apart
 * throughout, as only they get number formats, printed headings, computed fields and totals.
 */
#include "rf/output/saveas/stored_data.h"

#include "include/rowframe.h"
#include "rf/data/database/retrieve/open_columns.h"
#include "rf/engine/definition/generated_names.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/format_of_all_rows.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/expr/shared_fields.h"
#include "rf/engine/objects/captions.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/objects/rich_content.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/render/direction.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/store/row_identity.h"
#include "rf/engine/rows/totals/deciding_columns.h"
#include "rf/gen/pages/select_page.h"
#include "rf/output/bands/reading.h"
#include "rf/output/saveas/facade.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/drivers/fetched_row.h"
#include "runtime/format/sheet_format.h"
#include "runtime/region.h"
#include "runtime/text/characters.h"
#include "runtime/text/number_input.h"
#include "runtime/text/page_words.h"
#include "runtime/text/text.h"
#include "runtime/value/decimal_places.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

namespace {

// Decides for the saved columns and also for the headings of a crosstab, which name their values
// only if several are saved.
bool isSaved(const RFColumnDef& column) {
    return !column.isDeleted() && !column.flags.has(RFColumnFlag::notFetched) && !column.isBlob() &&
           column.type != RFValueType::timestamp && !column.name.starts_with(kUnseenColumn);
}

// The column's own format; without one, all its decimals are shown.
std::u16string numberFormatOf(const ShrExportColumn& column, std::u16string_view format) {
    if (!rfIsNumeric(column.type))
        return {};
    const bool showsPoint = format.find(u".#") != format.npos; // behind a whole number, as spreadsheets read it
    // A format that is missing, has ".#" or cannot be translated falls through to the decimals: a
    // scale of 2 gives "0.00", a scale of 0 no format at all.
    if (const auto own = format.empty() || showsPoint ? std::nullopt : shrSheetFormat(format, *ShrUserRegion()))
        return *own;
    return column.scale > 0 ? u"0." + std::u16string(size_t(column.scale), u'0') : u"";
}

// People see the words of a column that knows yes and no, and formulas its 1 and 0. Empty for other columns.
std::u16string formatOfAnswers(const RFColumnDef& column) {
    const std::vector<RFCodeTableEntry> codes = rfReadCodeTable(column.values);
    const auto wordOf = [&](std::u16string_view value) {
        const auto code = std::ranges::find(codes, value, &RFCodeTableEntry::value);
        // The word is put in quotation marks within the format, so one that holds such a mark
        // itself cannot be used.
        return code == codes.end() || code->display.find(u'"') != std::u16string::npos ? u""
                                                                                       : u'"' + code->display + u'"';
    };
    const std::u16string yes = wordOf(u"1"), no = wordOf(u"0");
    // Needs exactly the codes 1 and 0. With the words Yes and No the result is "Yes";"Yes";"No",
    // quotation marks included.
    if (!rfIsNumeric(column.type) || codes.size() != 2 || yes.empty() || no.empty())
        return {};
    return yes + u';' + yes + u';' + no; // of numbers above, below and at 0
}

// Empty when the object is missing or no one format holds for all rows.
std::u16string formatInReport(RFInstance& instance, const RFDataGob* object) {
    return rfFormatOfAllRows(instance, object ? object->format : nullptr).value_or(u"");
}

// A text without a tab is one piece, and so is an empty text; a tab at the end gives an empty last
// piece.
void forEachPiece(std::u16string_view text, const std::function<void(std::u16string_view)>& take) {
    for (size_t tab; (tab = text.find(u'\t')) != text.npos; text.remove_prefix(tab + 1))
        take(text.substr(0, tab));
    take(text);
}

// What makes each value column of a crosstab: "2026 Q1", and with several values that are saved "2026 Q1 amount".
std::vector<std::u16string> crosstabHeadings(const RFTable& table, std::span<const RFColumnDef> columns) {
    std::vector<std::u16string> headings;
    // The first line of the data has one key for each value column, so it sets how many headings
    // there are.
    if (!table.crosstabData.empty()) // from the innermost keys on
        forEachPiece(table.crosstabData[0], [&](std::u16string_view key) { headings.emplace_back(key); });
    // More keys than columns cannot be matched, and the subspan further down would start before
    // the first column.
    if (headings.size() > columns.size())
        return {};
    // Skips the line that was read above. The minimum keeps the offset valid when there are no
    // lines at all.
    for (const std::u16string& level : std::span(table.crosstabData).subspan(std::min<size_t>(1, headings.size()))) {
        size_t next = 0;
        forEachPiece(level, [&](std::u16string_view keyAndSpan) { // "2026 4"
            // Without a blank the position is the end of the text, so the whole piece is the key
            // and no number follows it.
            const size_t blank = std::min(keyAndSpan.rfind(u' '), keyAndSpan.size());
            // "2026 4" puts "2026 " in front of the next four headings, so "Q1" becomes "2026 Q1".
            // A span that is too long stops at the last heading.
            for (int span = rfReadLeadingInteger(keyAndSpan.substr(blank)); span > 0 && next < headings.size(); --span)
                headings[next++].insert(0, std::u16string(keyAndSpan.substr(0, blank)) + u' ');
        });
    }
    // Several values under one key repeat its heading, so the first run of equal headings tells
    // how many values there are: "Q1", "Q1", "Q2", "Q2" gives 2.
    const auto firstOfNextGroup =
        std::ranges::find_if(headings, [&](const std::u16string& heading) { return heading != headings.front(); });
    const auto valueCount = size_t(firstOfNextGroup - headings.begin());
    // The value columns are the last ones of the table; the first group of them stands for all
    // groups.
    const auto values = columns.subspan(columns.size() - headings.size()).first(valueCount);
    const bool namesValues = std::ranges::count_if(values, isSaved) > 1;
    for (size_t i = 0; i < headings.size(); ++i) {
        // Asked before the name of the value is added, as the heading would no longer be blank
        // after that.
        if (headings[i].find_first_not_of(u' ') == std::u16string::npos)
            headings[i] = u"–"; // rows without a key
        if (namesValues)
            headings[i] += u' ' + values[i % valueCount].name;
    }
    return headings;
}

// A visibility that depends on the row does not hide an object here. Only a constant one is
// evaluated, so the first row can speak for all.
bool isHidden(RFInstance& instance, const RFGob& object) {
    return object.isLeftOut ||
           (object.visible && object.visible->isConstant() && !rfIsVisible(instance, object, kFirstRow));
}

// What a workbook has behind the columns: the fields that are computed for each row.
std::vector<const RFComputeGob*> savedFields(RFInstance& instance) {
    std::vector<const RFComputeGob*> fields;
    for (const auto& object : instance.report->detail->objects)
        if (object->kind == RFObjectKind::compute && !isHidden(instance, *object))
            fields.push_back(static_cast<const RFComputeGob*>(&*object));
    return fields;
}

// "sum(amount for all)", and "if(count(amount for all) = 0, 0 / 0, sum(amount for all))".
bool isSum(const RFExprNode& tree) {
    const bool isChoice = !tree.aggregate && tree.operands.size() == 3;
    // In the second form the sum is the last of three operands; the other two only deal with the
    // case that nothing was counted.
    const RFExprNode& total = isChoice ? *tree.operands.back() : tree;
    // Operations are compared by address, not by name.
    return total.operation == &rfExprOperation(rfexpr::kSum) ||
           total.operation == &rfExprOperation(rfexpr::kDecimalSum);
}

// Lays out the saved columns first and the computed fields behind them. The lists of marks and
// words run parallel to m_numbers, so index i means the same saved column in each, while a field
// has its place at m_numbers.size() plus its own index. The table is held by reference and must
// outlive the source.
class PrimaryRows final : public ShrExportSource {
public:
    // Whoever opens a workbook wants to read; everything else may be read back by a program.
    PrimaryRows(const RFColumnTable& table, ShrExportFormat format, bool hasFields, std::function<bool()> next = {})
        : m_table(table), m_rows(table.primary), m_next(std::move(next)),
          m_isWorkbook(ShrExportKindOf(format) == ShrExportKind::workbook), m_hasFields(hasFields) {
        const ShrExportKind kind = ShrExportKindOf(format);
        const bool isWorkbook = m_isWorkbook;
        const bool hasZones = kind == ShrExportKind::lines || kind == ShrExportKind::records; // cells hold none
        // Column 0 is left out here and in the loop below, which starts at 1.
        const std::vector<std::u16string> keys =
            crosstabHeadings(*table.instance.report->table, std::span(table.columns).subspan(1));
        // With 10 columns and 4 crosstab headings this is 6, so the numbers 6 to 9 take their
        // names from the headings. Without a crosstab it equals the count, and no column does.
        const int firstValue = table.count() - int(keys.size());
        for (int number = 1; number < table.count(); ++number) {
            const RFColumnDef& column = table.columns[size_t(number)];
            const bool isBinary = column.flags.has(RFColumnFlag::binaryHex); // no text in a table that a script makes
            // Columns are skipped before anything is added, which keeps the parallel lists of
            // equal length.
            if (!isSaved(column) || (isBinary && format == ShrExportFormat::sql))
                continue;
            if (isWorkbook && hasFields && column.object && isHidden(table.instance, *column.object))
                continue; // people mail what they see
            m_numbers.push_back(number);
            m_words.emplace_back();
            const int scale = column.scale < kMostDecimalPlaces ? column.scale : 0; // else the values tell
            // A column whose format calls isdate( holds days as text, so asDay may turn its values
            // into dates.
            m_areDays.push_back(isWorkbook && column.object && column.object->format &&
                                column.object->format->source.find(u"isdate(") != std::u16string::npos);
            m_isRich.push_back(isWorkbook && column.object && rfShowsRichText(table.instance, *column.object));
            columns.push_back(
                {.name = number < firstValue ? rfSavedName(column, number) : keys[size_t(number - firstValue)],
                 .type = column.type,
                 .length = std::max(int(column.length) - 1, 0),
                 .scale = scale,
                 .isMoment = hasZones && table.rows().moments.contains(number),
                 .isKey = rfIsKey(column),
                 .isNumbered = column.flags.has(RFColumnFlag::identity)});
            columns.back().format = isWorkbook ? formatOfAnswers(column) : u"";
            // Remembered because setFormats must not replace the words by a number format later. A
            // number format is looked for only where there are no words.
            m_showsAnswers.push_back(!columns.back().format.empty());
            if (!m_showsAnswers.back())
                columns.back().format = numberFormatOf(columns.back(), formatInReport(table.instance, column.object));
        }
        if (isWorkbook && hasFields)
            nameAsPrinted([&](const RFColumnDef& column) {
                // The distance from the first column gives the number, so headingOf must get a
                // column of this table and not a copy.
                const bool isKey = &column - table.columns.data() >= firstValue; // of a crosstab
                const bool hasLevels = table.instance.report->table->crosstabData.size() > 1;
                const std::u16string printed =
                    isKey ? u"" : rfPrintedHeading(*table.instance.report, column.name, nullptr);
                // An empty result makes nameAsPrinted keep the name the column has. That is wanted
                // for columns without an object and for crosstabs with several levels, whose
                // headings already join all keys.
                return !column.object || (isKey && hasLevels) || !printed.empty()
                           ? printed
                           : rfSpokenName(table.instance, *column.object, kFirstRow);
            });
        if (isWorkbook && hasFields)
            addFields();
    }

    // Takes the headings that people see, where those tell the columns apart.
    void nameAsPrinted(const std::function<std::u16string(const RFColumnDef&)>& headingOf) {
        std::vector<std::u16string> names;
        for (size_t i = 0; i < m_numbers.size(); ++i) {
            std::u16string heading = headingOf(m_table.columns[size_t(m_numbers[i])]);
            std::ranges::replace_if(heading, ShrIsBlank, u' '); // they may have several lines
            const auto areBlanks = [](char16_t a, char16_t b) { return a == u' ' && b == u' '; };
            // A heading of two lines, "Net" CR LF "amount", first gets two blanks and then keeps
            // one: "Net amount".
            heading.erase(std::ranges::unique(heading, areBlanks).begin(), heading.end());
            names.push_back(heading.empty() ? columns[i].name : heading);
        }
        // All or nothing: if two headings are equal, every column keeps its former name.
        if (std::set(names.begin(), names.end()).size() == names.size())
            for (size_t i = 0; i < names.size(); ++i)
                columns[i].name = names[i];
    }

    // Texts that are days, in columns whose type the database does not know.
    void findDaysIn(const std::vector<bool>& byNumber) {
        for (size_t i = 0; i < m_numbers.size(); ++i)
            m_areDays[i] = byNumber[size_t(m_numbers[i])];
    }

    // Takes the formats of the page. They may change with the last row, but a workbook only changes formats that a
    // column already has: one that may come later is "General" until then.
    void setFormats(std::span<const std::u16string> byNumber) {
        for (size_t i = 0; i < m_numbers.size(); ++i) {
            if (m_showsAnswers[i])
                continue;
            const std::u16string& onPage = byNumber[size_t(m_numbers[i])];
            // Looks at the format before it is replaced. A column that had "0.00" and now gets
            // none becomes "General", so it still has a format that a later call can change.
            const bool hasOne = !columns[i].format.empty() ||
                                (rfIsNumeric(columns[i].type) && !onPage.empty() && onPage != u"[general]");
            columns[i].format = numberFormatOf(columns[i], onPage);
            if (columns[i].format.empty() && hasOne)
                columns[i].format = u"General";
        }
    }

    // Those at the end of the page, each below what it ends with.
    std::vector<ShrExportTotal> totals() const override {
        RFInstance& instance = m_table.instance;
        const RFBand& summary = *instance.report->summary;
        // Only workbooks with fields have totals, and without a row there is nothing to evaluate
        // them at.
        if (!m_isWorkbook || !m_hasFields || summary.height <= 0 || m_rows.rowCount() == 0)
            return {};
        std::map<int, size_t> places; // by the right end of what stands in the rows
        // If two columns end at the same place, the first one keeps it, as try_emplace does not
        // overwrite.
        for (size_t i = 0; i < m_numbers.size(); ++i)
            if (const RFColumnGob* const object = m_table.columns[size_t(m_numbers[i])].object;
                object && object->band == instance.report->detail.get()) // the key of a group is as wide as the page
                places.try_emplace(object->designedRight(), i);
        // The fields follow with the same indexes that addFields gave them.
        for (size_t i = 0; const RFComputeGob* const field : savedFields(instance))
            places.try_emplace(field->designedRight(), m_numbers.size() + i++);
        std::vector<ShrExportTotal> totals(columns.size());
        RFValue label = RFValueView::ofText(shrPageWords().total);
        bool hasTotal = false;
        for (const auto& object : summary.objects) {
            if (object->kind != RFObjectKind::compute || isHidden(instance, *object))
                continue;
            const auto& total = static_cast<const RFComputeGob&>(*object);
            const auto place = places.find(total.designedRight());
            // Evaluated at the last row, where the end of the report stands.
            const RFValue value = rfExprEvaluate(*total.expression, {instance, m_table, m_rows.rowCount() - 1});
            // A numeric total needs a column or field with exactly the same right end; without one
            // it is left out. A text takes the place of the usual label, and the last such text
            // wins.
            if (place != places.end() && rfIsNumeric(total.valueType())) {
                totals[place->second] = {value, isSum(*total.expression->tree)};
                hasTotal = true;
            } else if (rfIsText(value.type())) {
                label = value;
            }
        }
        // The label goes into the first column, unless a total stands there already.
        if (hasTotal && totals[0].value.isNull())
            totals[0].value = label;
        return hasTotal ? totals : std::vector<ShrExportTotal>();
    }

    int rowCount() const override { return m_rows.rowCount(); }
    // Without a function all rows are there from the start, so there is never a next portion.
    bool next() const override {
        if (!m_next)
            return false;
        const bool isInPass = m_pass.has_value();
        // The pass belongs to the rows that are about to go. It ends before they are replaced and
        // begins anew on the new ones, after the last portion too.
        m_pass.reset(); // the rows are replaced
        const bool hasMore = m_next();
        if (isInPass)
            m_pass.emplace(*m_table.instance.columns);
        return hasMore;
    }
    void readRow(int row, std::span<RFValueView> values) const override {
        // Asked at each row, so a long export ends soon after it is given up.
        RFDataWork::stopIfGivenUp();
        // The fields fill the places behind the columns. Where there are none, this part of the
        // row is empty.
        readFields(row, values.subspan(m_numbers.size()));
        for (size_t i = 0; i < m_numbers.size(); ++i) {
            values[i] = m_rows.item(row, m_numbers[i]);
            if (columns[i].isMoment)
                values[i] = m_table.forOthers(m_numbers[i], values[i]);
            if (m_isWorkbook && !values[i].isNull())
                values[i] = asDay(i, values[i]);
            if (!m_isRich[i] || values[i].isNull())
                continue;
            // The value is only a view, so the plain text is kept in m_words. It holds until the
            // next row is read.
            m_words[i] = rfReportRichTextPlainText(m_table.instance, values[i].asText());
            values[i] = RFValueView::ofText(m_words[i]);
        }
    }

private:
    void addFields() {
        // Runs once, at the end of the constructor, so the columns are complete and each field
        // gets its index behind them.
        RFInstance& instance = m_table.instance;
        for (const RFComputeGob* const field : savedFields(instance)) {
            const std::u16string heading = rfPrintedHeading(*instance.report, field->name, field);
            // A quotient of decimals has more digits than a workbook keeps.
            const RFValueType type = rfIsNumeric(field->valueType()) ? RFValueType::number : field->valueType();
            m_fields.push_back(field->expression);
            columns.push_back({.name = heading.empty() ? field->name : heading, .type = type});
            columns.back().format = numberFormatOf(columns.back(), formatInReport(instance, field));
        }
        m_results.resize(m_fields.size());
        // Begins only now, so a source without fields has no pass, and next() does not start one
        // either.
        m_pass.emplace(*instance.columns);
    }

    // As pages show it: without a time at midnight.
    RFValueView asDay(size_t column, const RFValueView& value) const {
        constexpr size_t kDay = std::u16string_view(u"2026-01-31").size();
        if (value.type == RFValueType::datetime && value.dateTime.hasDate() && ShrDbIsMidnight(value.dateTime))
            return RFValueView::ofDateTime(value.dateTime.dateOnly(), RFValueType::date);
        // Only a text of exactly ten characters is tried: "2026-01-31" becomes a date, while one
        // with a time behind it, or one that does not parse, stays a text.
        if (m_areDays[column] && rfIsText(value.type) && value.text.size() == kDay)
            if (const std::optional<RFValue> day = RFValue::parse(value.text, RFValueType::date))
                return RFValueView::ofDateTime(day->view().dateTime, RFValueType::date);
        return value;
    }

    void readFields(int row, std::span<RFValueView> values) const {
        // Covers the fields of one row, so it is made anew for each row.
        const RFSharedFields shared(m_table.instance, row);
        for (size_t i = 0; i < values.size(); ++i) {
            const RFValue result = rfExprEvaluate(*m_fields[i], {m_table.instance, m_table, row});
            // A result that does not convert to the type of its column becomes null.
            m_results[i] = result.convertedTo(columns[m_numbers.size() + i].type).value_or(RFValue());
            // The view points into m_results, which got its size once and does not move. The next
            // row overwrites it.
            values[i] = m_results[i].view();
        }
    }

    const RFColumnTable& m_table;
    const RFDataBuffer& m_rows;
    const std::function<bool()> m_next;
    // For each saved column its number in the table.
    std::vector<int> m_numbers;
    std::vector<bool> m_isRich, m_showsAnswers, m_areDays;
    const bool m_isWorkbook, m_hasFields;
    std::u16string m_hidden;                     // names of columns
    mutable std::vector<std::u16string> m_words; // of rich texts in the last row
    std::vector<RFProperty> m_fields;            // computed for each row, behind the columns
    mutable std::vector<RFValue> m_results;
    // Can change because ShrExport reads through const functions, while a new portion needs a new
    // pass.
    mutable std::optional<RFRowPass> m_pass;
};

} // namespace

// A locale set by the host for output goes before the region of the report's formats.
char16_t rfDecimalPointOf(const RFInstance& instance) {
    const auto* host = instance.states.find<RFHostSettings>();
    return shrTypedPoint(host && host->outputLocale ? *ShrRegion::named(*host->outputLocale)
                                                    : instance.formats.region());
}

// The alias wins. Otherwise the last part of the database name counts, so "orders.amount" gives
// "amount", and a column without any name gets its number, as in "col_3".
std::u16string rfSavedName(const RFColumnDef& column, int number) {
    if (!column.databaseAlias.empty())
        return column.databaseAlias;
    const std::u16string& name = column.databaseName.empty() ? column.name : column.databaseName;
    return name.empty() ? u"col_" + ShrIntegerText(number) : ShrSqlSplitName(name).back().text;
}

static std::u16string textOf(const RFInstance& instance, const RFGob* object) {
    if (!object || object->kind != RFObjectKind::text)
        return {};
    const RFProperty& text = static_cast<const RFTextGob*>(object)->text;
    // A text that is computed has no one wording for all rows, so it counts as empty.
    return text && text->isConstant() ? rfPrintedCaption(instance, text->source) : std::u16string();
}

std::u16string rfPrintedHeading(const RFRowframe& report, const std::u16string& name, const RFGob* field) {
    // The text object named after the column goes first, such as "amount_t" for "amount". An empty
    // text there does not end the search.
    if (std::u16string text = textOf(report.instance, report.FindObjectByName(name + u"_t")); !text.empty())
        return text;
    for (const auto& header : report.headers)
        for (const auto& object : header->objects)
            if (field && object->GetUnitX(report.instance) == field->GetUnitX(report.instance))
                if (std::u16string text = textOf(report.instance, &*object); !text.empty())
                    return text;
    return {};
}

// Where a report shows its rows only as a chart, people want the figures that they see.
static RFAddedGob* onlyChart(RFRowframe& report) {
    std::vector<RFAddedGob*> charts;
    bool hasFields = false;
    report.forEachObject([&](RFGob& object) {
        hasFields |= object.isField();
        if (object.kind == RFObjectKind::graph)
            charts.push_back(static_cast<RFAddedGob*>(&object));
    });
    // Gives nothing if there are several charts, or if even one field shows values beside the
    // chart.
    return charts.size() == 1 && !hasFields ? charts[0] : nullptr;
}

// True for a missing or constant property, and for an expression whose deciding columns can be
// told.
static bool isOfRowAlone(const RFProperty& property) {
    return !property || property->isConstant() ||
           (property->tree && rfDecidingColumns(std::array<const RFExprNode*, 1>{property->tree.get()}));
}

// Rows that pass by are written before later ones are known, so formats and fields may not depend
// on other rows. With fields wanted, an only chart rules it out too, because its figures need all
// rows.
bool rfHasRowsAloneInWorkbook(RFInstance& instance, bool hasFields) {
    const auto hasOwnFormat = [](const RFColumnDef& column) {
        return !column.object || isOfRowAlone(column.object->format);
    };
    const auto isOwn = [](const RFComputeGob* field) {
        return isOfRowAlone(field->expression) && isOfRowAlone(field->format);
    };
    return std::ranges::all_of(instance.columns->columns, hasOwnFormat) &&
           (!hasFields || (!onlyChart(*instance.report) && std::ranges::all_of(savedFields(instance), isOwn)));
}

int rfSaveRowsAs(RFRowframe& report, const RFSaveAsInfo& info) {
    RFInstance& instance = report.instance;
    // The format must name a type that has a table; neither pointer is checked here.
    const RFSaveAsType& type = *rfSaveAsType(instance, info.format);
    const RFDataRows dataRows(instance);
    const int rows = report.RowCount();
    const ShrExportOptions options{info.file,
                                   info.hasHeadings,
                                   info.encoding,
                                   rfDecimalPointOf(instance),
                                   rfRunsFromRight(instance),
                                   rfTitleOfFile(instance, info.file)};
    const ShrExportKind kind = ShrExportKindOf(*type.table);
    // The figures of the chart replace the rows only in a workbook that is saved with fields. If
    // the chart gives no table, the rows are saved as usual.
    RFAddedGob* const drawing = kind == ShrExportKind::workbook && info.hasFields ? onlyChart(report) : nullptr;
    const std::optional<ShrValueTable> chart = drawing ? drawing->shownTable(instance) : std::nullopt;
    if (chart ? !ShrExport(*type.table, *chart, options)
              : !ShrExport(*type.table, PrimaryRows(*instance.columns, *type.table, info.hasFields), options))
        return RF_FAILED;
    // The rule belongs to the type, so the export itself is the same for both kinds of result.
    return type.rules.has(RFSaveAsRule::givesOne) ? 1 : rows;
}

bool rfSavePassingRows(RFInstance& instance, const RFColumnTable& rows, const std::function<bool()>& next,
                       const RFSaveAsInfo& info) {
    const ShrExportFormat format = *rfSaveAsType(instance, info.format)->table;
    const ShrExportKind kind = ShrExportKindOf(format);
    ShrExportOptions options{info.file,
                             info.hasHeadings,
                             info.encoding,
                             rfDecimalPointOf(instance),
                             rfRunsFromRight(instance),
                             rfTitleOfFile(instance, info.file)};
    const bool isSelect = instance.states.find<RFOpenColumns>(); // its rows tell what they look like
    // Other cases need no look at the passing rows, so the source is complete as it is built.
    if (!isSelect || kind != ShrExportKind::workbook)
        return ShrExport(format, PrimaryRows(rows, format, info.hasFields, next), options);
    // The function below needs the table that it is itself a part of, so it goes through this
    // pointer. The pointer is set before the export can ask for more rows.
    PrimaryRows* source = nullptr;
    // Built without fields even if info asks for them. The headings are taken from the look
    // further down instead.
    PrimaryRows table(rows, format, false, [&] {
        // Has to see the present rows before next() replaces them, as the final look depends on
        // all portions.
        rfSeePassingRows(instance);
        if (next())
            return true;
        // After the last portion the look covers every row, so formats and direction are set once
        // more. This is why options is not const.
        const RFPassedLook look = rfLookOfPassedRows(instance);
        source->setFormats(look.formats);
        options.isFromRight = look.isFromRight;
        return false;
    });
    source = &table;
    // The look at the first portion gives the formats, days and headings with which the file
    // begins.
    const RFPassedLook look = rfLookOfPassedRows(instance);
    source->setFormats(look.formats);
    source->findDaysIn(look.mayHoldDays);
    if (info.hasFields)
        table.nameAsPrinted(
            [&](const RFColumnDef& column) { return look.headings[size_t(&column - rows.columns.data())]; });
    return ShrExport(format, table, options);
}
