#include "app/web_services.h"

#include "app/progress.h"
#include "app/report.h"
#include "app/text.h"

#include <rowframe/dialogs.h>

#include <algorithm>
#include <cctype>
#include <map>

namespace {

struct Services {
    std::map<std::string, bool> known; // by host: whether the user has agreed
    bool isReportRead = false, canAsk = false;
    std::string refused;
};

Services& services() {
    static Services theServices;
    return theServices;
}

// "shop.example:8080" of "https://Shop.example:8080/items?wsdl"
std::string hostOf(std::string address) {
    if (const size_t scheme = address.find("://"); scheme != address.npos)
        address.erase(0, scheme + 3);
    address.resize(std::min(address.find_first_of("/?#"), address.size()));
    std::ranges::transform(address, address.begin(), [](unsigned char c) { return char(std::tolower(c)); });
    return address;
}

} // namespace

void agreeToServices(const Options& options) {
    for (const std::string& service : options.services)
        services().known[hostOf(service)] = true;
    services().isReportRead = !isReportFile(options.report);
    services().canAsk = options.shows;
}

bool mayCallService(RFWindow window, const std::string& address, bool isOfReport) {
    if (isOfReport && services().isReportRead)
        return true;
    const std::string host = hostOf(address);
    const auto [entry, isNew] = services().known.try_emplace(host, false);
    if (isNew && services().canAsk) {
        const std::string question =
            "This report wants to call a web service at " + host + ", and may send it what the report reads.";
        entry->second = rfAskUser(window, toUtf16(question).c_str(), u"&Call It") == 1;
    }
    if (!entry->second)
        services().refused = host;
    return entry->second;
}

void adviseOnServices() {
    if (const std::string& host = services().refused; !host.empty())
        Progress::say("rowframe: if you agree that the web service at " + host + " is called, add --service " + host);
}
