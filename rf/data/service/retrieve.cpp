// Retrieves rows from a web service. One call of a method returns all rows.
#include "platform/desktop/application.h"
#include "rf/data/service/fields.h"
#include "rf/data/service/service.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/rowframe.h"

namespace {

// The names in "System.Int32:id,System.String:name".
std::vector<std::string> parameterNames(const std::string& list) {
    std::vector<std::string> names;
    // An empty list splits into no entries, which listParameters takes as a definition without a
    // list.
    for (const auto entry : std::views::split(list, ',')) {
        const std::u16string text = ShrFromUtf8(std::string_view(entry.begin(), entry.end()));
        // Without a colon rfind gives npos, and npos + 1 wraps to 0, so "id" is taken whole.
        names.push_back(ShrToUtf8(ShrTrim(std::u16string_view(text).substr(text.rfind(u':') + 1))));
    }
    return names;
}

// Does the whole retrieve in Run, so FetchRows and hasMoreRows have nothing left to do. Other code
// can run while it waits for the service. It therefore remembers the column table it began with
// and gives up when the instance has another.
class RFRetrieveWS final : public RFRetrieveBase {
public:
    RFRetrieveWS(RFRowframe& report, bool letsUsersIn)
        : m_instance(report.instance), m_columns(m_instance.columns.get()), m_letsUsersIn(letsUsersIn),
          m_engine(m_instance, report.table->webService, RFWebServiceEngine::Use::reading) {}

    // Returns 1 when the rows are stored, 0 when the retrieve was cancelled or its column table
    // replaced, and kServiceFailed once an error has been reported.
    int Run(int) override {
        const ShrKeepsWaiting waits = [this] { return keepsWaiting(); };
        try {
            m_engine.Connect(waits);
            // The table may have been replaced during the connect, and the steps below use
            // m_columns without looking again.
            if (!keepsWaiting())
                return 0;
            // Must follow Connect, which fills the method read here, and precede resultParameter
            // and arguments, which read the list and the return value found here.
            listParameters();
            // Looked up before the call, so that a result parameter the method lacks fails without
            // calling the service.
            const ShrSoapField* result = resultParameter();
            const ShrSoapAnswer answer = m_engine.Invoke(arguments(), waits);
            if (!keepsWaiting())
                return 0;
            makeRoom();
            storeRows(answer, result);
            return 1;
        } catch (const ShrSoapCancel&) {
            return 0;
        } catch (const ShrSoapError& error) {
            // Until the method is known the failure counts as one of connecting. Row 0 leaves the
            // row out of the message.
            m_engine.reportError(m_engine.isConnected() ? u"Retrieve" : u"Connect", 0, m_instance.columns->primary,
                                 error);
            return kServiceFailed;
        }
    }
    bool FetchRows(int) override { return true; }
    bool hasMoreRows() const override { return false; }

private:
    bool keepsWaiting() {
        // Messages come first, because handling them may cancel the retrieve, end the report or
        // replace its table, which the lines below then notice.
        if (m_letsUsersIn && !cvProcessMessages())
            cancel();
        m_instance.stopIfEnded();
        return !isCancelled() && m_instance.columns.get() == m_columns;
    }

    // The parameters in the order of the definition's list. Without a list: first the input parameters, then the output
    // parameters behind the return value.
    void listParameters() {
        const ShrSoapMethod& method = m_engine.method();
        m_parameters = parameterNames(ShrToUtf8(m_engine.clause().inputParameters));
        const bool isListed = !m_parameters.empty();
        for (const ShrSoapField& field : method.input.parameters.fields)
            if (!isListed && !field.isAttribute)
                m_parameters.push_back(field.name);
        for (const ShrSoapField& field : method.output.parameters.fields) {
            // A field that is also an input is already listed or is covered by the definition's
            // list. With inputs id, total and outputs GetResult, total, note, GetResult becomes
            // the return value and the list reads id, total, note.
            if (method.input.find(field.name))
                continue;
            if (!m_returned)
                m_returned = &field;
            else if (!isListed)
                m_parameters.push_back(field.name);
        }
        // The first output field is the return value, even if it has the name of a parameter.
        if (!m_returned && !method.output.parameters.fields.empty())
            m_returned = &method.output.parameters.fields.front();
    }

    // Finds the field that holds the rows. A negative number in the clause means the return value,
    // others count from 0 in m_parameters. Null means that the output fields together make up the
    // row.
    const ShrSoapField* resultParameter() const {
        const ShrSoapMethod& method = m_engine.method();
        const int32_t number = m_engine.clause().resultSetParameter;
        const ShrSoapField* result = number < 0 ? m_returned
                                     : size_t(number) < m_parameters.size()
                                         ? method.output.find(m_parameters[size_t(number)])
                                         : nullptr;
        if (!result)
            throw ShrSoapError("The method \"" + method.name + "\" gives nothing back" +
                               (number < 0 ? "." : " in parameter " + std::to_string(number) + "."));
        // Some services return the fields of a structure without the structure itself.
        const bool isOneValue = !result->isRepeated && result->type->kind != ShrSoapKind::structure;
        const std::span<const ShrSoapField> all = method.output.parameters.fields;
        const std::vector<RFFieldOfColumn> bound = rfBindFields(*m_columns, all);
        // Output fields id and name with columns of the same names bind twice, so the result is
        // null. A lone output field that fits its column just by position stays the result.
        const bool wantsMore = bound.size() > 1 || (bound.size() == 1 && bound[0].isByName);
        return number < 0 && isOneValue && wantsMore ? nullptr : result;
    }

    // Hands the table's arguments to the parameters in order. When the arguments run out first,
    // the remaining parameters are left out of the call.
    std::vector<ShrSoapArgument> arguments() const {
        const ShrSoapMethod& method = m_engine.method();
        std::vector<ShrSoapArgument> arguments;
        auto given = m_columns->arguments.begin();
        for (size_t number = 0; number < m_parameters.size(); ++number) {
            const std::string& name = m_parameters[number];
            const ShrSoapField* input = method.input.find(name);
            // The parameter that brings the rows uses up no argument. If it is also an input with
            // an element type, it is sent as an empty array.
            if (int32_t(number) == m_engine.clause().resultSetParameter) {
                if (input && input->type->element())
                    arguments.push_back({name, {}, true});
            } else if ((input || !method.output.find(name)) && given != m_columns->arguments.end()) {
                arguments.push_back({name, given->values, given->isArray});
                ++given;
            }
        }
        if (given != m_columns->arguments.end())
            throw ShrSoapError("The method \"" + method.name + "\" has no parameter for the argument \"" +
                               ShrToUtf8(given->name) + "\".");
        return arguments;
    }

    // Without a derivation the rows go straight into the report's table. With one they go into a
    // source table described from this answer, from which the derived data is then rebuilt.
    void storeRows(const ShrSoapAnswer& answer, const ShrSoapField* result) {
        const std::span<const ShrSoapField> fields = ShrSoapRowFields(m_engine.method(), result);
        RFDerivation* const derivation = rfDerivationOf(m_instance);
        const std::u16string& structure = m_instance.report->table->webService.structureName;
        const std::shared_ptr<RFInstance> source =
            derivation ? derivation->sourceFor(rfDescribeFields(fields, answer, result, structure)) : nullptr;
        RFColumnTable& table = source ? *source->columns : *m_columns;
        // Bound anew, since the table and the row's fields can differ from those that
        // resultParameter compared.
        const std::vector<RFFieldOfColumn> bound = rfBindFields(table, fields);
        answer.forEachRow(result, [&](std::span<const ShrSoapAnswer::Text> texts) {
            RFRow& row = table.primary.NewRow();
            for (const auto& [column, field, isByName] : bound)
                row.item(column) =
                    table.rows().makeItem(m_engine.itemOf(texts[field], fields[field], table.columns[size_t(column)]));
        });
        if (derivation)
            derivation->RebuildDerivedData(source);
    }

    RFInstance& m_instance;
    // Compared with the instance's present table in keepsWaiting, and not owned here.
    RFColumnTable* const m_columns;
    const bool m_letsUsersIn;

    RFWebServiceEngine m_engine;
    std::vector<std::string> m_parameters; // in the order of the method's declaration
    // Points into the method that m_engine holds, so another Connect would invalidate it.
    const ShrSoapField* m_returned = nullptr;
};

} // namespace

std::shared_ptr<RFRetrieveBase> rfMakeServiceRetrieve(RFRowframe& report, bool tellsEveryRow) {
    if (report.table->kind != RFTableKind::webService)
        return nullptr;
    // The wish to be told of every row also decides whether messages are processed during the
    // wait.
    return std::make_shared<RFRetrieveWS>(report, tellsEveryRow);
}
