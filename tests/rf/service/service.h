// The service of server.py, and reports over it.
#pragma once

#include "include/rowframe/services.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/soap/http.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/support/server_home.h"

#include <csignal>
#include <fstream>
#include <thread>

class SoapServer {
public:
    static const SoapServer& get() {
        static const SoapServer server;
        return server;
    }
    ~SoapServer() { m_home.end(m_process); }

    std::string file(const std::string& name) const { return m_home.folder / name; }
    std::string address(const std::string& path) const { return "http://127.0.0.1:" + ports[0] + "/" + path; }
    std::string otherAddress(const std::string& path) const { return "http://127.0.0.1:" + ports[1] + "/" + path; }
    std::string fetch(const std::string& path) const { return ShrHttpClient().fetch({}, {address(path)}, {}).body; }
    // Since either was last asked for.
    std::string calls() const { return fetch("log"); }
    std::string traffic() const { return fetch("log?traffic"); }

    std::string ports[3];

private:
    SoapServer() {
        setenv("no_proxy", "*", 1);
        const std::string script = std::getenv("ROWFRAME_SOURCES") + std::string("/tests/rf/service/server.py");
        m_process = m_home.start("/usr/bin/python3", {"-B", script, m_home.folder});
        for (int tries = 0; tries < 1200 && !(std::ifstream(file("ports")) >> ports[0] >> ports[1] >> ports[2]);
             ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        EXPECT_NE(ports[2], "") << std::ifstream(m_home.log()).rdbuf();
    }

    ServerHome m_home{"root", SIGKILL};
    pid_t m_process = 0;
};

inline std::string clause(const std::string& method, std::string wsdl = "soap11?wsdl", const std::string& more = "") {
    if (wsdl.find_first_of(":/") > wsdl.find('?'))
        wsdl = SoapServer::get().address(wsdl);
    return "(wsdl=\"" + wsdl + "\" method=\"" + method + "\" " + more + ")";
}

// "long id, char(10) name"
inline std::string columnsOf(const std::string& list) {
    std::string text;
    std::istringstream words(list);
    for (std::string type, name; words >> type && std::getline(words >> std::ws, name, ',');)
        text += "column=(type=" + type + " update=yes name=" + name + " dbname=\"" + name + "\")\n";
    return text;
}

inline const std::string kItemColumns = "long id, char(20) name, decimal(2) price, date day";

class ServiceReport : public HostedReport {
public:
    ServiceReport(const std::string& columns, const std::string& service, const std::string& more = "",
                  const std::string& objects = "")
        : HostedReport(ShrFromUtf8("release 25; rowframe() table(" + columnsOf(columns) + " webservice=" + service +
                                   " " + more + ") " + objects)) {
        rfSetEventFlags(window, ~0u, ~0u, nullptr);
        answers[RF_WEB_SERVICE_ERROR] = 1;
        during = [this](int event, const int64_t* told) {
            if (event != RF_WEB_SERVICE_ERROR)
                return;
            failed = textArgument(told[0]) + " " + std::to_string(told[1]) + " " + textArgument(told[2]) + " " +
                     textArgument(told[4]);
            location = textArgument(told[3]);
            error = textArgument(told[5]);
        };
    }

    int retrieve(std::vector<const char16_t*> arguments = {}) {
        error.clear();
        return rfRetrieve(window, arguments.data(), int32_t(arguments.size()));
    }
    int connect(const RFWebServiceConnection& connection) const {
        int32_t result = 0;
        ICV_RF_SemanticFunctions* methods = CreateSemanticFunctions();
        methods->slots->SetWebServiceConnection(methods, instance, &connection, &result);
        return result;
    }
    // "1,a;2,null", or what went wrong.
    std::string retrieved(std::vector<const char16_t*> arguments = {}) {
        return retrieve(std::move(arguments)) < 0 ? "failed: " + error : table();
    }
    std::string table() const {
        const RFDataBuffer& rows = instance->columns->primary;
        std::string text;
        for (int row = 0; row < rows.rowCount(); ++row)
            for (int column = 1; column < instance->columns->count(); ++column) {
                const RFValueView value = rows.item(row, column);
                text += (column > 1 ? "," : row > 0 ? ";" : "") + (value.isNull() ? "null" : ShrToUtf8(value.asText()));
            }
        return text;
    }

    std::string failed, location, error; // of the last event
};
