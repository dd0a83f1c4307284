// The source rows of a crosstab. They are in a hidden report and stay there until the next retrieve.
#include "rf/crosstab/crosstab_report.h"
#include "rf/data/database/connection.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/doubts.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/node.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/query/result_table.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/totals/totals.h"
#include "rf/gen/generate.h"
#include "runtime/database/procedure.h"
#include "runtime/database/select/painted_select.h"
#include "runtime/database/select/sql_text.h"
#include "runtime/text/guess.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The columns of the select. It is prepared with default arguments, and procedures are only described, never executed.
// Nothing when the database refuses it.
std::optional<std::vector<ShrDbColumn>> describeSelect(const RFTable& table, CVTransaction& transaction) {
    std::optional<std::u16string> sql = table.source;
    if (ShrIsPaintedSelect(*sql))
        sql = transaction.connection ? ShrSelectToSql(*sql, transaction.connection->writer()) : std::nullopt;
    const auto tried = sql ? rfDescribableStatement(*sql, transaction, table.arguments) : std::nullopt;
    if (!tried)
        return std::nullopt;
    const bool isProcedure = table.kind == RFTableKind::procedure;
    const auto statement = (isProcedure ? ShrDbPrepareProcedure : ShrDbPrepare)(transaction, tried->sql);
    if (!statement)
        return std::nullopt;
    std::vector<ShrDbColumn> result = isProcedure ? statement->describe() : rfDescribeByValues(*statement, {});
    return statement->succeeded() && !result.empty() ? std::optional(std::move(result)) : std::nullopt;
}

// That which the crosstab shows.
std::optional<std::u16string> totalOfLine(const RFInstance& instance) {
    for (const auto& object : instance.report->detail->objects)
        if (const auto* compute = dynamic_cast<const RFComputeGob*>(object.get());
            compute && compute->expression && rfExprCollectReferences(*compute->expression->tree).hasCrosstabFunction)
            return compute->expression->source;
    return std::nullopt;
}

// Names may differ from those of the select. But one that there belongs to another column has changed places, and would
// turn the crosstab round.
void tellOfSwappedNames(RFInstance& instance, std::span<const RFColumnDef> columns) {
    const auto isOf = [](std::u16string_view name) {
        return [name](const RFColumnDef& column) { return ShrEqualsIgnoringCase(column.databaseName, name); };
    };
    const auto swapped = std::ranges::find_if(columns, [&](const RFColumnDef& column) {
        return !isOf(column.name)(column) && std::ranges::any_of(columns, isOf(column.name));
    });
    if (swapped == columns.end())
        return;
    std::u16string names;
    for (const RFColumnDef& column : columns)
        names += (names.empty() ? u"" : u", ") + column.databaseName;
    rfTellDoubt(instance, u"crosstab: sourcenames= gives the column " + swapped->databaseName +
                              u" of the select the name of another one, " + swapped->name +
                              u". The names count in the order of the select: " + ShrNamed(names) + u".");
}

} // namespace

void RFCrosstabRF::lendHost(RFInstance& other) const {
    other.host = m_instance.host;
    other.libraries = m_instance.libraries;
    const RFInstance& holder = rfCallbackHolder(m_instance, &RFHostSettings::runFunction);
    if (const RFHostSettings* settings = holder.states.find<RFHostSettings>())
        other.states.of<RFHostSettings>() = *settings;
}

std::shared_ptr<RFInstance> RFCrosstabRF::newSource(std::vector<RFColumnDef> columns) const {
    std::shared_ptr<RFInstance> source = rfNewInstance(m_instance.extensions, nullptr);
    lendHost(*source);
    source->report->table = std::make_unique<RFTable>(*source);
    source->columns = std::make_unique<RFColumnTable>(*source);
    std::move(columns.begin() + 1, columns.end(), std::back_inserter(source->columns->columns));
    source->columns->columnsChanged();
    source->columns->arguments = m_instance.columns->arguments;
    return source;
}

RFInstance& RFCrosstabRF::startSource(std::vector<RFColumnDef> columns) {
    m_source = newSource(std::move(columns));
    m_sourceSelect = m_instance.report->table->source;
    renameSourceColumns();
    return *m_source;
}

void RFCrosstabRF::renameSourceColumns() {
    if (!m_source || rfFindCrosstabObject(m_instance)->sourceNames.empty())
        return;
    const std::vector<std::u16string> names = rfInstanceGetCrosstabDef(m_instance);
    const std::span<RFColumnDef> columns = std::span(m_source->columns->columns).subspan(1);
    if (names.size() != columns.size())
        return rfTellDoubt(m_instance, u"crosstab: sourcenames= does not count. It must have a name for each of the " +
                                           ShrIntegerText(std::ssize(columns)) + u" columns of the select.");
    for (size_t i = 0; i < names.size(); ++i)
        columns[i].name = ShrLower(names[i]);
    tellOfSwappedNames(m_instance, columns);
}

void RFCrosstabRF::giveTemplates(std::u16string RFCrosstabGob::*text, const std::u16string& value) {
    for (const RFInstance* instance : {&m_instance, m_design.get()})
        if (instance)
            rfFindCrosstabObject(*instance)->*text = value;
}

void RFCrosstabRF::setSourceNames(const std::u16string& names) {
    giveTemplates(&RFCrosstabGob::sourceNames, names);
    renameSourceColumns();
}

int RFCrosstabRF::filterSource(std::u16string_view condition) {
    const std::shared_ptr<RFInstance> source = m_source;
    if (source && source->report->SetFilter(condition) < 0)
        return RF_FAILED;
    giveTemplates(&RFCrosstabGob::filter, std::u16string(condition));
    if (source)
        showRowsOf(source);
    return source ? source->columns->filtered.rowCount() : 0;
}

std::optional<std::u16string> RFCrosstabRF::lineKeyOf(std::u16string_view called) const {
    const auto isCalled = [&](const RFColumnDef& column) { return ShrEqualsIgnoringCase(column.name, called); };
    const std::vector<RFColumnDef>& own = m_instance.columns->columns;
    if (!m_source || std::ranges::none_of(m_source->columns->columns, isCalled) ||
        std::any_of(own.begin() + 1, own.begin() + m_shape.columnOf(0, 0), isCalled))
        return std::u16string(called);
    const auto lists = RFCrosstabLists::compile(*m_source, rfFindCrosstabObject(m_instance)->lists);
    for (size_t i = 0; lists && i < lists->values.size(); ++i)
        for (const int column : rfExprCollectReferences(*lists->values[i]->tree).columns)
            if (isCalled(m_source->columns->columns[size_t(column)]))
                return totalOfLine(m_instance).value_or(u"crosstabsum(" + ShrIntegerText(int64_t(i) + 1) + u")");
    return std::nullopt;
}

// Keeps the existing source and its rows if the result has the same types, because the host may want to add the new
// rows.
std::shared_ptr<RFInstance> RFCrosstabRF::sourceFor(std::span<const ShrDbColumn> result) {
    const std::u16string& select = m_instance.report->table->source;
    const auto table = rfInstanceCreateTableFromResultSet(m_instance, result, int(ShrSqlParseTables(select).size()));
    const bool adds =
        m_source && m_source->columns->primary.rowCount() > 0 &&
        std::ranges::equal(m_source->columns->columns, table->columns, {}, &RFColumnDef::type, &RFColumnDef::type);
    if (!adds)
        startSource(std::move(table->columns));
    m_sourceSelect = select;
    m_source->columns->arguments = m_instance.columns->arguments;
    return m_source;
}

void RFCrosstabRF::FreeDerivedSourceRows() {
    if (m_source)
        m_source = newSource(m_source->columns->columns);
    ++m_rebuilds;
}

bool RFCrosstabRF::hasCurrentSource() const {
    return m_source && m_sourceSelect == m_instance.report->table->source;
}

std::shared_ptr<RFInstance> RFCrosstabRF::GetDerivedSource() {
    RFRowframe& report = *m_instance.report;
    if (hasCurrentSource() && (m_source->columns->primary.rowCount() > 0 || m_instance.isRetrieving))
        return m_source;
    const RFTableConnection& connection = report.table->connection;
    const bool hasSelect = report.table->kind == RFTableKind::select || report.table->kind == RFTableKind::procedure;
    if (hasSelect && connection.hasDatabase()) {
        const RFDbContext context = RFDbContext::open(report);
        if (const auto result = context ? describeSelect(*report.table, *context) : std::nullopt) {
            m_source = nullptr;
            return sourceFor(*result);
        }
    }
    return hasCurrentSource() ? m_source : nullptr;
}

std::shared_ptr<RFInstance> rfCrosstabSourceOf(RFInstance& instance) {
    RFCrosstabRF* const crosstab = RFCrosstabRF::of(instance);
    return crosstab ? crosstab->GetDerivedSource() : std::shared_ptr<RFInstance>(std::shared_ptr<void>(), &instance);
}
