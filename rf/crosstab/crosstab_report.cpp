#include "rf/crosstab/crosstab_report.h"

#include "rf/crosstab/generator.h"
#include "rf/crosstab/grid.h"
#include "rf/crosstab/surroundings.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/expr/functions/operations.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/render/grid/grid_columns.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/wait_cursor.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/engine/rows/operations/sort_order.h"
#include "rf/engine/rows/totals/object_rows.h"
#include "rf/engine/rows/totals/totals.h"
#include "runtime/log.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <deque>
#include <map>
#include <numeric>
#include <set>

namespace {

void warn(RFInstance& instance, RFMessage message) {
    rfShowMessage(instance, rfLoadMessage(message));
    instance.stopIfEnded();
}

// The message for users does not tell the reason, so that it is logged.
void refuse(RFInstance& instance, const std::u16string& reason) {
    ShrLog(ShrLogSeverity::error, reason);
    warn(instance, RFMessage::refreshCrosstab);
}

std::u16string faultOf(RFInstance& source, const RFCrosstabTexts& texts) {
    const std::pair<std::u16string_view, std::u16string_view> lists[] = {
        {u"rows", texts.rows}, {u"columns", texts.columns}, {u"values", texts.values}};
    for (const auto& [name, text] : lists) {
        std::u16string message;
        if (!rfExprCompile(*source.names, text, RFExprKind::list, RFExprForm::whole, message))
            return u"crosstab: " + std::u16string(name) + u"=\"" + std::u16string(text) + u"\" does not compile. " +
                   message + rfExprRemark(source, text);
    }
    return u"crosstab: it wants rows, columns and values.";
}

RFCrosstabShape shapeOf(const RFInstance& source, const RFCrosstabLists& lists, RFCrosstabKeys keys) {
    const auto typeOf = [&](const RFProperty& shown) -> RFCrosstabShape::Type {
        return {rfCrosstabTypeOf(source, *shown),
                source.columns->columns[size_t(rfCrosstabMatchSourceColumn(source, *shown))].scale};
    };
    RFCrosstabShape shape{{}, {}, std::move(keys)};
    for (const RFProperty& row : lists.rows)
        shape.rowTypes.push_back(typeOf(row));
    for (const RFProperty& value : lists.values)
        shape.valueTypes.push_back(typeOf(value));
    return shape;
}

bool holds(RFValueType column, RFCrosstabShape::Type cells) {
    const RFValueType cell = cells.type;
    const auto isDate = [](RFValueType type) { return type == RFValueType::date || type == RFValueType::datetime; };
    return column == cell || (rfIsNumeric(column) && rfIsNumeric(cell)) || (isDate(column) && isDate(cell));
}

// The message for users does not mention the totals, so that the log does.
void warnOfMissingKeys(RFInstance& instance, const RFCrosstabGrid& grid) {
    ShrLog(ShrLogSeverity::warning, u"This crosstab shows the first " + ShrIntegerText(int64_t(grid.keys.size())) +
                                        u" of " + ShrIntegerText(grid.keyCount) +
                                        u" keys, and its totals are of these alone.");
    warn(instance, RFMessage::crosstabTooWide);
}

// The value as a total of the rows of its cell. Empty when that takes more than a change at its ends.
std::u16string asTotalOfCell(RFInstance& source, const RFPropertyExpr& value) {
    std::u16string text(ShrTrim(value.source));
    if (value.tree->aggregate)
        text.pop_back();
    else if (rfExprContainsAggregate(*value.tree))
        return {};
    else
        text.insert(0, rfIsNumeric(value.tree->type) ? u"sum(" : u"max(");
    text += u" for crosstab)";
    std::u16string message;
    return rfExprCompile(*source.names, text, RFExprKind::list, RFExprForm::whole, message) ? text : u"";
}

// What looks like the figures of the cells, and is something else.
void tellOfDoubtfulValues(RFInstance& instance, RFInstance& source, const RFCrosstabLists& lists,
                          const RFCrosstabGrid& grid) {
    struct Told {
        std::set<std::u16string> values;
    };
    for (const RFProperty& value : lists.values) {
        const bool isOfAll = rfExprContainsAggregate(*value->tree) && !rfHasObjectTotal(*value->tree);
        if ((!isOfAll && value.get() != grid.hidesRows) ||
            !instance.states.of<Told>().values.insert(value->source).second)
            continue;
        const std::u16string meant = asTotalOfCell(source, *value);
        ShrLog(ShrLogSeverity::warning,
               u"crosstab: values=" + ShrNamed(ShrTrim(value->source)) +
                   (isOfAll ? u" is the total of all rows, the same in every cell."
                            : u" shows the last row of each cell, and leaves out the others.") +
                   (meant.empty() ? u" A total of the cell's own rows ends in \"for crosstab)\"."
                                  : u" Did you mean " + ShrNamed(meant) + u"?"));
    }
}

// What a total such as crosstabsum(2) asks for in vain: a value or a level that the crosstab does not have. Empty:
// nothing.
std::u16string missingIn(const RFCrosstabLists& lists, const RFExprNode& node) {
    const auto lacks = [](int32_t number, const std::vector<RFProperty>& list) {
        return number < 1 || size_t(number) > list.size();
    };
    const bool isTotal = node.operation->syntax == RFExprSyntax::crosstab;
    if (isTotal && lacks(node.number, lists.values))
        return u"value " + ShrIntegerText(node.number) + u", and values= has " +
               ShrIntegerText(int64_t(lists.values.size()));
    if (isTotal && !node.operation->operands.empty() && lacks(node.level, lists.columns))
        return u"level " + ShrIntegerText(node.level) + u", and columns= has " +
               ShrIntegerText(int64_t(lists.columns.size()));
    std::u16string missing;
    for (size_t i = 0; i < node.operands.size() && missing.empty(); ++i)
        missing = missingIn(lists, *node.operands[i]);
    if (missing.empty() && node.aggregate && node.aggregate->argument)
        missing = missingIn(lists, *node.aggregate->argument);
    return missing;
}

void tellOfTotalsOfNothing(RFInstance& instance, const RFCrosstabLists& lists) {
    instance.report->forEachObject([&](RFGob& object) {
        object.attributes().forEachProperty(object, [&](RFProperty& property, const RFAttribute&) {
            const std::u16string missing =
                property && property->tree ? missingIn(lists, *property->tree) : std::u16string();
            if (!missing.empty())
                rfTellDoubt(instance, rfNameForAuthors(instance, object) + u": " + ShrNamed(property->source) +
                                          u" asks for " + missing + u". It adds up nothing.");
        });
    });
}

// Without a key over them, all columns look alike.
void tellOfHeadings(RFInstance& instance, const RFInstance& design) {
    bool isNamed = false, hasHeadings = false;
    design.report->forEachObject([&](const RFGob& object) {
        const bool isHeading = object.kind == RFObjectKind::text && object.band->kind == RFBandKind::header;
        hasHeadings |= isHeading;
        isNamed |= isHeading &&
                   static_cast<const RFTextGob&>(object).text->source.find_first_of(u"@\t") != std::u16string::npos;
    });
    if (hasHeadings && !isNamed)
        rfTellDoubt(instance, u"crosstab: No heading has an \"@\", so nothing says what each column is. Write "
                              u"text=\"@key\" over the value.");
}

// Whether the column can hold the value. Small differences are allowed, because sums of fractions are not exact.
bool holds(const RFColumnDef& column, const RFValue& value) {
    constexpr double kNoise = 1e-9;
    if (value.isNull() || value.view().type == column.type)
        return true;
    const std::optional<RFValue> fitting =
        column.type == RFValueType::decimal
            ? RFValue(RFValueView::ofDecimal(value.view().asDecimal().rounded(column.scale)))
            : value.convertedTo(column.type);
    if (!fitting || !rfIsNumeric(column.type))
        return fitting && rfCompareValues(value, *fitting) == 0;
    const double number = value.view().asNumber();
    return std::abs(fitting->view().asNumber() - number) <= kNoise * std::max(1.0, std::abs(number));
}

template <typename Take>
void forEachItem(const RFCrosstabGrid& grid, const RFCrosstabShape& shape, std::span<const int> placeOfGroup,
                 Take take) {
    auto key = grid.rowKeys.begin();
    for (int row = 0; row < grid.rowCount; ++row)
        for (int column = 1; column <= shape.rowColumnCount(); ++column)
            take(row, column, *key++);
    auto value = grid.values.begin();
    for (const RFCrosstabGrid::Cell& cell : grid.cells)
        for (int index = 0, place = placeOfGroup[size_t(cell.group)]; index < shape.valueCount(); ++index, ++value)
            if (place >= 0)
                take(cell.row, shape.columnOf(place, index), *value);
}

// 0.1 + 0.2 is 0.30000000000000004. A column that is declared with decimals gets 0.3, and some more places than it
// shows: an average may have them.
RFValue withoutNoise(const RFColumnDef& column, const RFValue& value) {
    constexpr int kMorePlaces = 6;
    if (column.scale == 0 || column.type != RFValueType::number || value.isNull() ||
        value.type() != RFValueType::number)
        return value;
    std::array<char, 400> text; // the largest number has 309 digits
    const auto end = std::to_chars(text.begin(), text.end(), value.view().asNumber(), std::chars_format::fixed,
                                   column.scale + kMorePlaces);
    double rounded = 0;
    std::from_chars(text.data(), end.ptr, rounded);
    return RFValueView::ofNumber(rounded);
}

} // namespace

void rfWarnOfColumnLimit(RFInstance& instance) {
    warn(instance, RFMessage::crosstabTooWide);
}

// False when the host has rebuilt or emptied the crosstab in the event.
bool RFCrosstabRF::SetDerivedMessage(RFMessage message, uint32_t rebuild) {
    if (rebuild == m_rebuilds && rfInstanceWantsEvent(m_instance, RFEventCode::crosstabMessage)) {
        const std::u16string text = rfLoadMessage(message);
        m_instance.lastMessage = text;
        m_instance.report->FireEvent(RFEventCode::crosstabMessage, {std::u16string_view(text)});
        if (m_instance.lastMessage == text)
            m_instance.lastMessage.clear();
    }
    return rebuild == m_rebuilds;
}

void RFCrosstabRF::tellOfNewColumns() {
    SetDerivedMessage(RFMessage::calculatingCrosstabColumns, m_rebuilds);
}

void RFCrosstabRF::RebuildDerivedData(std::shared_ptr<RFInstance> source) {
    const uint32_t rebuild = ++m_rebuilds;
    if (m_source != source) // another report has retrieved the rows for this one
        m_sourceSelect = m_instance.report->table->source;
    m_source = source;
    RFColumnTable& rows = *source->columns;
    if (rows.primary.rowCount() + rows.filtered.rowCount() == 0 || m_instance.columns->rows().isInPass())
        return;
    const RFCursor patience(m_instance);
    lendHost(*source);
    source->totals->markStale();
    const RFCrosstabGob& object = *rfFindCrosstabObject(m_instance);
    if (!object.filter.empty() && source->report->SetFilter(object.filter) < 0)
        return refuse(m_instance, u"crosstab: filter=" + ShrNamed(object.filter) + u" is no condition for the rows.");
    rfArrangeRows(*source->report);
    if (rows.primary.rowCount() == 0) {
        m_instance.columns->rows().reset();
        return m_instance.columns->leaveCurrentItem();
    }
    const std::optional<RFCrosstabLists> lists = RFCrosstabLists::compile(*source, object.lists);
    if (!lists)
        return refuse(m_instance, faultOf(*source, object.lists));

    RFCrosstabGrid grid(*source, *lists);
    if (!calculate(grid, *source, rebuild))
        return;
    const bool isDynamic = m_instance.report->settings.hasDynamicCrosstab;
    RFInstance& templates = m_design ? *m_design : m_instance;
    tellOfDoubtfulValues(m_instance, *source, *lists, grid);
    tellOfTotalsOfNothing(templates, *lists);
    if (isDynamic)
        tellOfHeadings(m_instance, templates);
    // These events come before the table changes, so that the host never sees an unfinished crosstab.
    if (!SetDerivedMessage(RFMessage::populatingCrosstab, rebuild) ||
        (isDynamic && !SetDerivedMessage(RFMessage::buildingCrosstab, rebuild)))
        return;
    RFCrosstabShape shape = shapeOf(*source, *lists, grid.keys);
    shape.keyCount = grid.keyCount;
    const int wantedColumns = shape.columnOf(1, 0) - 1;
    if (!grid.keys.empty() &&
        !(isDynamic ? fillDynamicTable(std::move(shape), grid) : fillStaticTable(std::move(shape), grid)))
        refuse(m_instance, isDynamic ? u"The table of this crosstab wants " + ShrIntegerText(wantedColumns) +
                                           u" columns: one for each of its rows= and of its values=."
                                     : u"The columns that this crosstab keeps do not fit its rows and values; "
                                       u"crosstab.dynamic=yes makes them anew.");
    else if (grid.isTruncated())
        warnOfMissingKeys(m_instance, grid);
}

// False when the host has started another rebuild meanwhile.
bool RFCrosstabRF::calculate(RFCrosstabGrid& grid, const RFInstance& source, uint32_t rebuild) {
    if (!SetDerivedMessage(RFMessage::calculatingCrosstabColumns, rebuild))
        return false;
    const std::u16string& order = rfFindCrosstabObject(m_instance)->columnOrder;
    std::u16string unused;
    grid.CollectColumnKeys(
        m_instance.report->settings.hasDynamicCrosstab,
        order.empty() ? nullptr : rfExprCompile(*source.names, order, RFExprKind::any, RFExprForm::whole, unused));
    m_instance.stopIfEnded();
    if (!SetDerivedMessage(RFMessage::calculatingCrosstabRows, rebuild))
        return false;
    grid.FillRows();
    m_instance.stopIfEnded();
    return true;
}

bool RFCrosstabRF::fitsTemplates(const RFCrosstabShape& shape) const {
    return m_design && m_design->columns->count() >= shape.columnOf(1, 0);
}

bool RFCrosstabRF::fillDynamicTable(RFCrosstabShape shape, const RFCrosstabGrid& grid) {
    if (!m_design)
        m_design = rfCopyDefinition(m_instance);
    if (!fitsTemplates(shape))
        return false;
    m_instance.columns->rows().reset();
    m_instance.columns->leaveCurrentItem();
    m_shape = std::move(shape);
    m_instance.report->table->crosstabData = rfCrosstabWriteDataTexts(m_shape.keys, m_shape.valueCount());
    copyTemplatesAgain();
    std::vector<int> places(grid.keys.size());
    std::iota(places.begin(), places.end(), 0);
    putRows(grid, places);
    rfDropDownAutoRetrieve(m_instance);
    return true;
}

void RFCrosstabRF::copyTemplatesAgain() {
    if (m_shape.keys.empty() || !fitsTemplates(m_shape))
        return;
    const std::shared_ptr<RFInstance> design = m_design;
    lendHost(*design);
    rfCrosstabCopyTemplates(m_instance, *design, m_shape);
    m_asCopied = RFCrosstabArrangement(m_instance);
    m_instance.totals->markStale();
    m_instance.isLayoutStale = true;
}

void RFCrosstabRF::followTemplates() {
    const RFCrosstabArrangement copied = m_asCopied, dragged(m_instance);
    copyTemplatesAgain();
    dragged.repeatChangesTo(copied, m_instance);
}

// The heights of bands are changed only in the crosstab itself, and copied to the design copy here.
const RFInstance& RFCrosstabRF::looks() {
    if (!m_design)
        return m_instance;
    const RFRowframe& own = *m_instance.report;
    RFRowframe& templates = *m_design->report;
    for (size_t level = 0; level < std::min(own.headers.size(), templates.headers.size()); ++level)
        templates.headers[level]->height = own.headers[level]->height;
    templates.detail->height = own.detail->height;
    templates.summary->height = own.summary->height;
    return *m_design;
}

// Whether the columns that are there can hold such keys and values.
static bool hasTypesOf(const RFCrosstabShape& shape, const RFColumnTable& table) {
    for (int column = 0; column + 1 < table.count(); ++column) {
        const int value = column - shape.rowColumnCount();
        if (!holds(table.columns[size_t(column) + 1].type,
                   value < 0 ? shape.rowTypes[size_t(column)] : shape.valueTypes[size_t(value % shape.valueCount())]))
            return false;
    }
    return true;
}

// For each key its place among those that have columns; -1: none. Keys with the same text, such as null and "", take
// theirs in order.
static std::vector<int> placesOf(const RFCrosstabKeys& keys, const RFCrosstabKeys& stored) {
    std::map<std::vector<std::u16string>, std::deque<int>> free;
    for (size_t group = 0; group < stored.size(); ++group)
        free[stored[group].texts].push_back(int(group));
    std::vector<int> places;
    for (const RFCrosstabKey& key : keys) {
        std::deque<int>& groups = free[key.texts];
        places.push_back(groups.empty() ? -1 : groups.front());
        if (!groups.empty())
            groups.pop_front();
    }
    return places;
}

// Fills the existing columns. Keys without a column are left out.
bool RFCrosstabRF::fillStaticTable(RFCrosstabShape shape, const RFCrosstabGrid& grid) {
    const RFColumnTable& table = *m_instance.columns;
    const int valueColumns = table.count() - shape.columnOf(0, 0), groupCount = valueColumns / shape.valueCount();
    if (groupCount <= 0 || valueColumns % shape.valueCount() != 0 || !hasTypesOf(shape, table))
        return false;
    auto stored = rfCrosstabReadDataTexts(m_instance.report->table->crosstabData, groupCount, shape.valueCount());
    if (!stored || stored->front().levelCount() != grid.keys.front().levelCount())
        return false;
    const std::vector<int> places = placesOf(grid.keys, *stored);
    bool fits = true;
    forEachItem(grid, shape, places, [&](int, int column, const RFValue& value) {
        fits = fits && holds(table.columns[size_t(column)], value);
    });
    if (!fits)
        return false;
    if (const auto left = std::ranges::count(places, -1); left > 0)
        ShrLog(ShrLogSeverity::warning, u"This crosstab keeps its columns and has none for " + ShrIntegerText(left) +
                                            u" of the keys, so their values are missing, in the totals too.");
    shape.keys = std::move(*stored);
    m_shape = std::move(shape);
    m_instance.columns->rows().reset();
    m_instance.columns->leaveCurrentItem();
    putRows(grid, places);
    return true;
}

void RFCrosstabRF::putRows(const RFCrosstabGrid& grid, std::span<const int> placeOfGroup) {
    RFDataBuffer& rows = m_instance.columns->primary;
    forEachItem(grid, m_shape, placeOfGroup, [&](int row, int column, const RFValue& value) {
        rows.PutItem(row, column, withoutNoise(m_instance.columns->columns[size_t(column)], value));
    });
    m_instance.totals->rowsChanged({RFRowsChange::inserted});
}

bool RFCrosstabRF::IsDerivedColumn(int column, int value) const {
    const int index = column - m_shape.columnOf(0, 0);
    return index >= 0 && index < int(m_shape.keys.size()) * m_shape.valueCount() &&
           index % m_shape.valueCount() + 1 == value;
}

bool RFCrosstabRF::MatchDerivedColumn(int column, int value, int level, std::u16string_view key) const {
    return IsDerivedColumn(column, value) &&
           rfCrosstabTotalTakes(m_shape.keys, size_t((column - m_shape.columnOf(0, 0)) / m_shape.valueCount()), level,
                                key);
}

bool RFCrosstabRF::redefine(const RFCrosstabTexts& texts) {
    const RFCursor patience(m_instance);
    const std::shared_ptr<RFInstance> source = GetDerivedSource();
    const auto lists = source ? RFCrosstabLists::compile(*source, texts) : std::nullopt;
    if (source && !lists)
        ShrLog(ShrLogSeverity::error, faultOf(*source, texts));
    if (!lists || m_instance.columns->rows().isInPass())
        return false;
    std::unique_ptr<RFInstance> design = rfGenerateCrosstab({m_instance, *source, *lists, nullptr, &looks()});
    if (!design)
        return false;
    rfCrosstabKeepSurroundings(looks(), *design);

    RFRowframe& report = *m_instance.report;
    RFCrosstabGob& object = *rfFindCrosstabObject(m_instance);
    if (object.lists.columns != texts.columns)
        object.columnOrder.clear();
    object.lists = texts;
    RFCrosstabGob& designed = *rfFindCrosstabObject(*design);
    designed.sourceNames = object.sourceNames;
    designed.filter = object.filter;
    designed.columnOrder = object.columnOrder;
    report.settings.hasDynamicCrosstab = true;
    report.table->crosstabData.clear();
    m_design = std::move(design);
    m_shape = shapeOf(*source, *lists, {rfCrosstabPlaceholderKey(rfCrosstabSplitList(texts.columns))});
    rfCrosstabCopyBands(m_instance, *m_design);
    copyTemplatesAgain();
    ++m_redefinitions;
    showRowsOf(source);
    return true;
}

// During a retrieve, the crosstab is built only after the last row.
void RFCrosstabRF::showRowsOf(const std::shared_ptr<RFInstance>& source) {
    RFRowframe& report = *m_instance.report;
    const uint32_t rebuild = ++m_rebuilds;
    if (!(report.table->connection.retrieve && report.table->connection.retrieve->hasMoreRows()) &&
        SetDerivedMessage(RFMessage::readingCrosstabData, rebuild)) {
        if (source->columns->primary.rowCount() > 0)
            RebuildDerivedData(source);
        else
            SetDerivedMessage(RFMessage::crosstabReady, rebuild);
    }
    rfArrangeRows(report);
    rfInstanceRowsChanged(m_instance, {RFRowsChange::replaced});
}

void rfFinishCrosstab(RFRowframe& report) {
    const RFCrosstabGob* object = rfFindCrosstabObject(report.instance);
    if (object && object->isOnly && !rfDerivationOf(report.instance))
        report.instance.states.of<RFDerivationHolder>().derivation = std::make_unique<RFCrosstabRF>(report.instance);
    rfBuildGridColumns(report);
}

void rfArrangeCrosstab(RFRowframe& report, RFFlags<RFModifyEffect> effects) {
    if (!effects.has(RFModifyEffect::crosstabRebuild))
        return rfArrangeGridColumns(report, effects);
    RFCrosstabRF::of(report.instance)->followTemplates();
    rfDropDownAutoRetrieve(report.instance);
}
