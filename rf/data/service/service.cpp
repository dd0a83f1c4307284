/*
 * Finds the WSDL that a definition names, calls its methods, turns the returned texts into items
 * and reports failures. An engine must connect first, because that fills the method which its
 * calls and its users read. Engines of one instance share the client kept in the instance's
 * states, and new connection settings replace that client for engines made later. The host is
 * asked through an event whether an address may be called. The check at compile time uses neither
 * an engine nor the client.
 */
#include "rf/data/service/service.h"

#include "include/rowframe.h"
#include "platform/process/module.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/rounding.h"
#include "runtime/log.h"
#include "runtime/settings.h"

namespace {

constexpr size_t kLongestLocation = 256, kLongestMessage = 2048, kLongestCompileError = 255;

// Kept in the instance's states. The client has default settings until
// rfTableSetWebServiceConnection puts another in its place.
struct RFWebServiceRuntime {
    std::shared_ptr<ShrSoapClient> client = std::make_shared<ShrSoapClient>();
};

// Assemblies are not supported. Their name is taken for that of the WSDL file they were generated from.
std::string locationOf(const RFWebServiceDef& clause) {
    return ShrToUtf8(clause.location.empty() ? clause.assembly : clause.location);
}

// True for a relative file name that leads to nothing from the current folder. The error code
// keeps exists from throwing, and a failed look counts as not found.
bool isUnplaced(const std::string& location) {
    std::error_code ignored;
    const std::filesystem::path file = ShrWsdlFile(location);
    return !ShrIsWebAddress(location) && file.is_relative() && !std::filesystem::exists(file, ignored);
}

// A file may lie in a folder that is a library of the report.
std::string placed(const RFInstance& instance, const std::string& location) {
    std::error_code ignored;
    // The first library that has the file wins. If "a" lacks "orders.wsdl" and "b" has it, the
    // result is "b/orders.wsdl"; if none has it, the location comes back unchanged.
    if (isUnplaced(location))
        for (const std::u16string& library : instance.libraries)
            if (const auto file = std::filesystem::path(ShrToUtf8(library)) / ShrWsdlFile(location);
                exists(file, ignored))
                return file;
    return location;
}

std::u16string shownLocation(const RFWebServiceDef& clause) {
    // The login is taken off first, since this text ends up in messages, the log and the host's
    // event.
    const std::string location = ShrWithoutLogin(locationOf(clause));
    const bool isAddress = ShrIsWebAddress(location) || ShrWsdlFile(location) != location;
    // The cut applies to the location alone, so with the nine characters of the prefix the text
    // can reach 265.
    return (isAddress ? u"" : u"Assembly:") + ShrFromUtf8(location).substr(0, kLongestLocation);
}

std::u16string faultOf(const RFWebServiceDef& clause) {
    const std::string location = ShrToUtf8(clause.location);
    if (location.empty() || isUnplaced(location)) // the report has no libraries yet
        return {};
    try {
        // The callback throws where a file would have to be fetched, so compiling does not wait
        // for the web. Looking up the operation also finds a method or class name that the WSDL
        // lacks.
        ShrWsdl(location, [](const std::string&) -> ShrWsdlSource {
            throw ShrSoapCancel();
        }).operation(ShrToUtf8(clause.method), ShrToUtf8(clause.className));
    } catch (const ShrSoapError& error) {
        return error.text().substr(0, kLongestCompileError);
    } catch (const ShrSoapCancel&) {
        // The WSDL needs a file from the web, and is checked by the first call.
    }
    return {};
}

// The report whose events the host handles: the nearest parent with a handler, or else the outermost one.
RFInstance& reportThatIsHeard(RFInstance& instance) {
    RFInstance* const parent = instance.events.handler ? nullptr : rfNestedParent(instance);
    return parent ? reportThatIsHeard(*parent) : instance;
}

bool isService(const RFUpdateMethod& method) {
    return method.isDefined && method.kind == RFMethodKind::webService;
}

} // namespace

bool rfUpdatesByService(const RFTable& table) {
    return isService(table.deleteMethod) || isService(table.insertMethod) || isService(table.updateMethod);
}

// Returns the first fault found, with the retrieve's clause checked before those of delete, insert
// and update. An empty text means no fault was found.
std::u16string rfCompileGenerateWSAssemblies(const RFTable& table) {
    std::vector<const RFWebServiceDef*> clauses;
    if (table.kind == RFTableKind::webService)
        clauses.push_back(&table.webService);
    for (const RFUpdateMethod* method : {&table.deleteMethod, &table.insertMethod, &table.updateMethod})
        if (isService(*method))
            clauses.push_back(&method->webService);
    if (clauses.empty())
        return {};
    // With a design tool loaded, unfinished definitions are compiled, so this check is optional.
    if (const std::u16string wish = ShrProfileGetString(u"row frame", u"GenerateWSAssembliesOnCompile");
        cvIsModuleLoaded("cvrfp") && wish != u"yes" && wish != u"YES")
        return {};
    for (const RFWebServiceDef* clause : clauses)
        if (std::u16string fault = faultOf(*clause); !fault.empty())
            return fault;
    return {};
}

bool rfTableSetWebServiceConnection(RFTable& table, ShrSoapSettings settings) {
    if (table.kind != RFTableKind::webService && !rfUpdatesByService(table))
        return false;
    // The client is replaced rather than changed, so an engine that already holds the old one
    // finishes with the old settings.
    table.instance.states.of<RFWebServiceRuntime>().client = std::make_shared<ShrSoapClient>(std::move(settings));
    return true;
}

// The clause is a copy and the client is fixed here, so later changes to the definition or the
// connection do not reach this engine.
RFWebServiceEngine::RFWebServiceEngine(RFInstance& instance, RFWebServiceDef clause, Use use)
    : m_instance(instance), m_clause(std::move(clause)), m_use(use),
      m_client(instance.states.of<RFWebServiceRuntime>().client) {}

// Engines share the client, so each sets its own check of addresses before it calls.
ShrSoapClient& RFWebServiceEngine::client() {
    // The check captures this engine and stays in the shared client afterwards. Calls must
    // therefore go through client() and not m_client, or the check of another engine, perhaps one
    // that is gone, would be asked.
    m_client->mayCall = [this](const std::string& address) { return mayCall(address); };
    return *m_client;
}

bool RFWebServiceEngine::mayCall(const std::string& address) const {
    constexpr int32_t kRefuses = 1;
    // The report that is asked may be another than this one; the third value of the event tells
    // the host whether they are the same.
    RFInstance& asked = rfReportOfHost(m_instance);
    const std::u16string shown = ShrFromUtf8(ShrWithoutLogin(address)), host = ShrFromUtf8(ShrHostOf(address));
    if (host.empty()) // nobody could agree to it
        return false;
    const int32_t answer = asked.report->FireEvent(RFEventCode::webServiceCalling,
                                                   {std::u16string_view(shown), std::u16string_view(m_clause.method),
                                                    &asked == &m_instance, std::u16string_view(host)});
    // The handler may have ended the report, so this comes before the answer is used.
    m_instance.stopIfEnded();
    return answer != kRefuses;
}

// If the first connect throws, m_method stays empty and isConnected stays false, by which callers
// tell a failed connect from a failed call.
void RFWebServiceEngine::Connect(const ShrKeepsWaiting& keepsWaiting) {
    if (locationOf(m_clause).empty())
        throw ShrSoapError("The definition names no WSDL for this.");
    m_method = client().method(placed(m_instance, locationOf(m_clause)), ShrToUtf8(m_clause.method),
                               ShrToUtf8(m_clause.className), keepsWaiting);
    // Set on the stored method, because Invoke passes that same object to the client.
    m_method->isChange = m_use == Use::changing;
}

// Needs a successful Connect, since the method is used without a check.
ShrSoapAnswer RFWebServiceEngine::Invoke(std::span<const ShrSoapArgument> arguments,
                                         const ShrKeepsWaiting& keepsWaiting) {
    return client().call(*m_method, arguments, keepsWaiting);
}

RFValue RFWebServiceEngine::itemOf(ShrSoapAnswer::Text text, const ShrSoapField& field, const RFColumnDef& column) {
    if (!text)
        return RFValueView(column.type);
    // No value means that the text does not fit the column's type, which is worth a warning. A
    // value that is null is an ordinary null and passes silently.
    std::optional<RFValue> value = ShrSoapReadValue(*text, *field.type, column.type);
    if (value && !value->isNull() && column.type == RFValueType::decimal)
        return RFValueView::ofDecimal(rfRoundedForColumn(m_instance, column, value->view().decimal));
    // The set lets one warning through per column and engine, so a thousand unfit texts in one
    // column give one line in the log.
    if (!value && m_warnedColumns.insert(column.name).second)
        ShrLog(ShrLogSeverity::warning, u"The service's \"" + ShrFromUtf8(field.name) +
                                            u"\" has values that the column \"" + column.name +
                                            u"\" cannot hold: they are null.");
    return value ? std::move(*value) : RFValue(RFValueView(column.type));
}

void RFWebServiceEngine::reportError(std::u16string_view operation, int row, const RFDataBuffer& buffer,
                                     const ShrSoapError& error) const {
    const std::u16string location = shownLocation(m_clause), text = error.text();
    // Row 3 adds a line "Row: 3", and row 0 adds none. The cut shortens the end of the error text
    // here, while the event below gets that text in full.
    const std::u16string message =
        rfFormatMessage(u"Operation: %s\r\n%sBuffer: %s\r\nWS Info: %s\r\nMethod: %s\r\nError message: %s",
                        {operation, row > 0 ? rfFormatMessage(u"Row: %ld\r\n", {row}) : u"", buffer.GetName(), location,
                         m_clause.method, text})
            .substr(0, kLongestMessage);
    // The message and the connection's error are stored before the event, so that a handler can
    // already read them.
    m_instance.lastMessage = message;
    m_instance.report->table->connection.errorCode = RF_FAILED;
    m_instance.report->table->connection.errorText = message;
    ShrNoteFailure(message, error.kind);
    ShrNoteServersWords();
    RFInstance& heard = reportThatIsHeard(m_instance);
    if (!rfInstanceWantsEvent(heard, RFEventCode::webServiceError))
        return ShrLog(ShrLogSeverity::error, message);
    // A handler that returns 0 leaves the telling to the message box; another result keeps it
    // away. When nobody wants the event, the message goes to the log and no box appears.
    if (heard.report->FireEvent(RFEventCode::webServiceError,
                                {operation, row, buffer.GetName(), std::u16string_view(location),
                                 std::u16string_view(m_clause.method), std::u16string_view(text)}) == 0)
        rfShowMessage(heard, message, u"Web Service Error");
    m_instance.stopIfEnded();
}
