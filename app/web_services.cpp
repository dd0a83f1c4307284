/*
 * Decides host by host whether a report may call a web service, and remembers the decisions while
 * the program runs. agreeToServices has to run first: it enters the hosts from the command line
 * and notes whether there is a window to ask in. Later mayCallService looks a host up and may ask
 * about a new one, and adviseOnServices names the last one refused.
 */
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

} // namespace

void agreeToServices(const Options& options) {
    for (std::string host : options.services) {
        if (host.find('/') != host.npos)
            throw std::runtime_error("--service takes the name of a host: --service shop.example");
        // "Shop.Example:443" is entered as "shop.example", since the lookup goes by the exact
        // text.
        std::ranges::transform(host, host.begin(), [](unsigned char c) { return char(std::tolower(c)); });
        for (const std::string_view usualPort : {":80", ":443"}) // which addresses leave out
            if (host.ends_with(usualPort))
                host.resize(host.size() - usualPort.size());
        services().known[host] = true;
    }
    services().isReportRead = !isReportFile(options.report);
    services().canAsk = options.shows;
}

bool mayCallService(RFWindow window, const std::string& host, bool isOfReport) {
    if (isOfReport && services().isReportRead)
        return true;
    // A new host is entered as refused, so the question comes once and later calls get the stored
    // answer.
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
