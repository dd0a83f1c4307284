// Slots: result sets and web services.
#include "rf/api/result_sets/result_sets.h"
#include "rf/api/slots/adapters.h"
#include "rf/data/service/service.h"

namespace {

// Turns the host's record into settings with UTF-8 texts. The steps after the initializer adjust
// each other's results, so their order matters.
ShrSoapSettings settingsOf(const RFWebServiceConnection& given) {
    const auto text = [](RFText words) { return ShrToUtf8(rfHostText(words)); };
    ShrSoapSettings settings = {{.user = text(given.user),
                                 .password = text(given.password),
                                 .authentication = text(given.authentication),
                                 .clientCertificate = text(given.client_certificate),
                                 .authorities = text(given.authorities),
                                 .proxy = text(given.proxy),
                                 .proxyUser = text(given.proxy_user),
                                 .proxyPassword = text(given.proxy_password),
                                 .proxyPort = given.proxy_port},
                                text(given.endpoint)};
    // Domain "OFFICE" and user "ann" become "OFFICE\ann". This has to come before the own login
    // below, which clears the user; afterwards it would leave a name of "OFFICE\" behind.
    if (!text(given.domain).empty())
        settings.user = text(given.domain) + '\\' + settings.user;
    // The login of the running process replaces whatever name, password and method the record
    // gave.
    if (given.uses_own_login)
        settings.user.clear(), settings.password.clear(), settings.authentication = "negotiate";
    // Zero or a negative number keeps the default time of the settings.
    if (given.seconds > 0)
        settings.seconds = given.seconds;
    return settings;
}

} // namespace

namespace RFSemanticFunctions {

// Does not go through rfSlotAnswers, because `old` need not be a live report. The slot gives 1 in
// every case, and `result` tells how it went. A window must already have a report, and then `made`
// may be null.
int32_t CreateFromResultSet(RFWindow window, RFInstance* old, ICV_ResultSet* set, RFInstance** made, int32_t* result) {
    // Cleared first, so that a refused call does not leave an old pointer with the host.
    rfPut(made, nullptr);
    RFInstance* instance = nullptr;
    // Without `made` the host could not free a new data store.
    const bool isSound = set && set->slots && (window ? rfReportOfHandle(window) != nullptr : made != nullptr);
    rfPut(result,
          isSound ? rfCaught<int32_t>([&] { return rfCreateFromResultSet(window, old, *set, instance); }) : RF_UNKNOWN);
    // Only an instance that is still alive after the creation is handed out.
    rfPut(made, rfInstanceIsAlive(instance) ? instance : nullptr);
    return 1;
}

int32_t CreateResultSet(RFInstance* instance, int32_t rows, ICV_ResultSet** set, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        // The comma stores the new set and then answers 0. Without a place for it no set is
        // created, as nobody could free it.
        return set ? (*set = rfCreateResultSet(report, rows), 0) : RF_UNKNOWN;
    });
}

int32_t SendResultSetToServer(RFInstance* instance, int32_t rows, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return rfSendRowsToComponentServer(report, rows); });
}

int32_t SetWebServiceConnection(RFInstance* instance, const RFWebServiceConnection* connection, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) -> int {
        // The null check comes first, so settingsOf never reads a missing record. A null
        // connection and settings that are not accepted both answer RF_UNKNOWN.
        return connection && rfTableSetWebServiceConnection(*report.table, settingsOf(*connection)) ? 0 : RF_UNKNOWN;
    });
}

} // namespace RFSemanticFunctions
