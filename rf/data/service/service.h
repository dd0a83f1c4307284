// Rows that are retrieved from a web service and saved to it. runtime/soap/ makes the calls; here the table's clauses
// are bound to the service's methods, and texts are converted to items.
#pragma once

#include "rf/engine/definition/table/web_service_clause.h"
#include "rf/engine/report/above/data_source.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/soap/client.h"

#include <set>

std::shared_ptr<RFRetrieveBase> rfMakeServiceRetrieve(RFRowframe&, bool tellsEveryRow);
std::unique_ptr<RFUpdateBase> rfMakeServiceUpdate(RFRowframe&);
// Checks the WSDL files of the table and returns the error. Files on the web are checked by the first call.
std::u16string rfCompileGenerateWSAssemblies(const RFTable&);

inline constexpr RFDataSource kWebServiceSource = {rfMakeServiceRetrieve, rfMakeServiceUpdate,
                                                   rfCompileGenerateWSAssemblies};

// False for a table that names no web service.
bool rfTableSetWebServiceConnection(RFTable&, ShrSoapSettings);
bool rfUpdatesByService(const RFTable&);

// One method of a report's service, for one retrieve or update. It outlives the report.
class RFWebServiceEngine {
public:
    enum class Use { reading, changing };
    RFWebServiceEngine(RFInstance& instance, RFWebServiceDef clause, Use use);

    // Both throw ShrSoapError and ShrSoapCancel.
    void Connect(const ShrKeepsWaiting& keepsWaiting = {});
    ShrSoapAnswer Invoke(std::span<const ShrSoapArgument> arguments, const ShrKeepsWaiting& keepsWaiting = {});

    bool isConnected() const { return m_method.has_value(); }
    const ShrSoapMethod& method() const { return *m_method; }
    const RFWebServiceDef& clause() const { return m_clause; }
    // Null, with a warning, when the column cannot hold it.
    RFValue itemOf(ShrSoapAnswer::Text text, const ShrSoapField& field, const RFColumnDef& column);

    // Tells the host, or else the log. Rows count from 1 here; 0 is none.
    void reportError(std::u16string_view operation, int row, const RFDataBuffer& buffer,
                     const ShrSoapError& error) const;

private:
    ShrSoapClient& client();
    bool mayCall(const std::string& address) const;

    RFInstance& m_instance;
    const RFWebServiceDef m_clause;
    const Use m_use;
    const std::shared_ptr<ShrSoapClient> m_client;
    std::optional<ShrSoapMethod> m_method;
    std::set<std::u16string> m_warnedColumns;
};
