// One call of a method for each changed row. A service takes nothing back, so what was written counts as saved even
// when a later row fails.
#include "rf/data/service/service.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/operations/being_saved.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/log.h"

namespace {

// Writes deleted rows first, then the primary and the filtered ones, and stops at the first
// failure. Rows that are done are collected in m_settled, and resetSavedRows settles just those,
// so the failed row and those after it keep their changes.
class RFUpdateWS final : public RFUpdateBase {
public:
    explicit RFUpdateWS(RFRowframe& report)
        : m_report(report), m_columns(*report.instance.columns),
          m_delete(report.instance, u"Delete", report.table->deleteMethod, m_counts.deleted),
          m_insert(report.instance, u"Insert", report.table->insertMethod, m_counts.inserted),
          m_update(report.instance, u"Update", report.table->updateMethod, m_counts.updated) {}

    bool Prepare() override { return true; }
    bool Run() override {
        // Both objects last until the three buffers are done, and are released on failure and
        // exceptions too.
        const RFRowPass pass(m_columns);
        const RFRowsBeingSaved saving(m_report.instance);
        return WriteRows(m_columns.deleted) && WriteRows(m_columns.primary) && WriteRows(m_columns.filtered);
    }
    const RFUpdateCounts& counts() const override { return m_counts; }
    // True after a failed run as well, if a row was settled before the failure.
    bool hasChangedItems() const override { return !m_settled.empty(); }
    bool savesInParts() const override { return true; }

    void resetSavedRows() override {
        for (RFDataBuffer* rows : m_columns.buffers()) {
            // Goes from last to first, so that the indexes still to come stay right if settling
            // takes a row out of the buffer. Rows are recognised by address and so must not move
            // between Run and this.
            for (int index = rows->rowCount() - 1; index >= 0; --index)
                if (m_settled.contains(&rows->row(index)))
                    rows->settleRow(index);
        }
    }

private:
    // A copy: host code may change the table meanwhile.
    struct Entry {
        Entry(RFInstance& instance, std::u16string_view operation, const RFUpdateMethod& method, int& count)
            : operation(operation), method(method),
              engine(instance, method.webService, RFWebServiceEngine::Use::changing), count(count) {}

        const std::u16string_view operation;
        const RFUpdateMethod method;
        RFWebServiceEngine engine;
        int& count;
        bool wasMissed = false;
    };

    // New is tested first, so a new row that was also modified is inserted. An unchanged row gives
    // null, and WriteRows passes over it.
    Entry* entryFor(const RFRow& row) { return row.isNew() ? &m_insert : row.isModified() ? &m_update : nullptr; }

    bool WriteRows(RFDataBuffer& rows) {
        const bool areDeleted = rows.GetKind() == RFBufferKind::deleted;
        for (int index = 0; index < rows.rowCount(); ++index) {
            RFRow& row = rows.row(index);
            // A row left out is not settled either, so its changes remain.
            if (m_columns.rows().ledger.account(row.id).isLeftOut)
                continue;
            if (areDeleted && row.isNew()) { // the row was never sent to the service
                row.flags.set(RFRowFlag::written);
                // Settled without a call, and not counted among the deleted rows.
                m_settled.insert(&row);
                continue;
            }
            if (Entry* entry = areDeleted ? &m_delete : entryFor(row); entry && !writeRow(*entry, rows, index))
                return false;
        }
        return true;
    }

    bool writeRow(Entry& entry, RFDataBuffer& rows, int index) {
        // True lets the other rows go on. This row is neither counted nor settled and keeps its
        // change.
        if (!entry.method.isDefined) {
            // The exchange lets one warning through per operation: fifty deleted rows without a
            // delete method give one line.
            if (!std::exchange(entry.wasMissed, true))
                ShrLog(ShrLogSeverity::warning, u"Some changes stay unsaved: the definition has no method for \"" +
                                                    ShrLower(entry.operation) + u"\".");
            return true;
        }
        try {
            // Connects at the first row that needs the method, so an operation without rows loads
            // no WSDL.
            if (!entry.engine.isConnected())
                entry.engine.Connect();
            // The arguments are built before the call, so a parameter without a value fails before
            // the service has changed something.
            CopyOutputs(entry, entry.engine.Invoke(arguments(entry, rows, index)), rows, index);
        } catch (const ShrSoapError& error) {
            const bool isConnected = entry.engine.isConnected();
            // Index 4 is reported as row 5. A failed connect belongs to no row, hence 0.
            entry.engine.reportError(isConnected ? entry.operation : u"Connect", isConnected ? index + 1 : 0, rows,
                                     error);
            return false;
        }
        ++entry.count;
        // Reached only when the call and the copying of its outputs have succeeded. The row is
        // fetched by index again, since host code may have run in between.
        rows.row(index).flags.set(RFRowFlag::written);
        m_settled.insert(&rows.row(index));
        return true;
    }

    std::vector<ShrSoapArgument> arguments(const Entry& entry, const RFDataBuffer& rows, int index) const {
        std::vector<ShrSoapArgument> arguments;
        for (const RFMethodArgument& source : entry.method.arguments) {
            const std::string name = ShrToUtf8(source.name);
            // Checked before the call, because CopyOutputs could only find out after the service
            // had made its change. It also relies on this check when it uses the field.
            if (isOutput(source) && !entry.engine.method().output.find(name))
                throw ShrSoapError("The method \"" + entry.engine.method().name + "\" gives no \"" + name + "\" back.");
            // Parameters that are output only or unused are not sent.
            if (source.direction != RFMethodDirection::out && source.kind != RFMethodArgumentKind::unused)
                arguments.push_back({name, {valueOf(source, rows, index)}});
        }
        return arguments;
    }

    // Takes the item of the row for a column, in its original or present version, the expression
    // of the named compute object for a compute, and otherwise the argument's own expression. A
    // column or compute that does not exist also falls back to that expression, and without one
    // the row fails.
    RFValue valueOf(const RFMethodArgument& source, const RFDataBuffer& rows, int index) const {
        RFProperty expression = source.expression;
        if (source.kind == RFMethodArgumentKind::column && m_columns.isColumn(source.column))
            return rows.item(index, source.column, source.version == RFValueVersion::original);
        if (source.kind == RFMethodArgumentKind::compute)
            if (const RFGob* field = m_report.FindObjectByName(ShrLower(source.valueName));
                field && field->kind == RFObjectKind::compute)
                expression = static_cast<const RFComputeGob*>(field)->expression;
        if (!expression)
            throw ShrSoapError("The report has no value for the parameter \"" + ShrToUtf8(source.name) + "\".");
        // Evaluated for this very row and buffer, so a deleted or filtered row gives its own
        // values.
        RFValue value = rfExprEvaluate(*expression, {m_report.instance, m_columns, index, rows.GetKind()});
        m_report.instance.stopIfEnded();
        return value;
    }

    // An argument that is not tied to an existing column has no place for a returned value,
    // whatever its direction.
    bool isOutput(const RFMethodArgument& argument) const {
        return argument.kind == RFMethodArgumentKind::column && argument.direction != RFMethodDirection::in &&
               m_columns.isColumn(argument.column);
    }

    // Runs before writeRow marks the row as written, so a value that the service returns, such as
    // a number for a new row, is settled along with the row's other changes.
    void CopyOutputs(Entry& entry, const ShrSoapAnswer& answer, RFDataBuffer& rows, int index) {
        for (const RFMethodArgument& target : entry.method.arguments) {
            if (!isOutput(target))
                continue;
            // Found for certain, because arguments() has thrown if the method's output lacks this
            // name.
            const ShrSoapField& field = *entry.engine.method().output.find(ShrToUtf8(target.name));
            rows.SetItem(index, target.column,
                         entry.engine.itemOf(answer.textOf(field), field, m_columns.columns[size_t(target.column)]));
        }
    }

    RFRowframe& m_report;
    RFColumnTable& m_columns;
    // Declared before the entries, whose counters refer into it.
    RFUpdateCounts m_counts;
    Entry m_delete, m_insert, m_update;
    std::unordered_set<const RFRow*> m_settled; // rows that need no call any more
};

} // namespace

// One service method is enough for an update object. Changes of a kind that has no method are then
// passed over with a warning.
std::unique_ptr<RFUpdateBase> rfMakeServiceUpdate(RFRowframe& report) {
    return rfUpdatesByService(*report.table) ? std::make_unique<RFUpdateWS>(report) : nullptr;
}
