/*
 * Decides whether a report may call a web service or read a settings file, and remembers each
 * answer until the program ends. agreeAsTold enters what the command line allows and has to come
 * first; after that mayCallService and mayReadSettings look a name up, and ask the user only if it
 * has no answer yet and the program shows windows. They share one Consent, and the question about
 * one kind lists what was agreed to of the other, since settings that are read may go out with a
 * call.
 */
#include "app/consent.h"

#include "app/progress.h"
#include "app/text.h"

#include <rowframe/dialogs.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <map>
#include <stdexcept>

namespace {

using Answers = std::map<std::string, bool>; // by host, or by file
// An entry with false is an answer as well: that name was refused, and nobody is asked about it
// again.
struct Consent {
    Answers services, files;
    bool canAsk = false;
    std::string refused; // service
};

Consent& consent() {
    static Consent theConsent;
    return theConsent;
}

// One file gets one key, however its path is written: relative, with dots or through links. It
// need not exist. Where the path cannot be resolved, the name stands as it was given.
std::string placeOf(const std::string& file) {
    std::error_code error;
    const std::filesystem::path absolute = std::filesystem::absolute(file, error);
    const std::filesystem::path place = std::filesystem::weakly_canonical(absolute, error);
    return error ? file : place.string();
}

// Those that the user has agreed to, as the end of a sentence.
std::string listed(const std::string& before, const Answers& answers) {
    std::string list;
    for (const auto& [name, isAgreed] : answers)
        if (isAgreed)
            list += (list.empty() ? before : ", ") + name;
    return list;
}

// The answer that was given for the name; where there is none, that of a user.
bool isAgreed(Answers& answers, const std::string& name, RFWindow window, const std::string& question,
              const char16_t* button) {
    // try_emplace leaves an answer that is there alone and enters a refusal for a new name. If
    // nobody can be asked, that refusal stays; any result of the box but 1 leaves it at that too.
    const auto [entry, isNew] = answers.try_emplace(name, false);
    if (isNew && consent().canAsk)
        entry->second = rfAskUser(window, toUtf16(question).c_str(), button) == 1;
    return entry->second;
}

} // namespace

void agreeAsTold(const Options& options) {
    for (std::string host : options.services) {
        // An entry with a scheme or a path could not equal the bare host that mayCallService looks
        // up.
        if (host.find('/') != host.npos)
            throw std::runtime_error("--service takes the name of a host: --service shop.example");
        // The map compares names exactly, so Shop.Example:80 has to become shop.example. A port
        // such as :8080 stays, because the colon belongs to the endings below.
        std::ranges::transform(host, host.begin(), [](unsigned char c) { return char(std::tolower(c)); });
        for (const std::string_view usualPort : {":80", ":443"}) // which addresses leave out
            if (host.ends_with(usualPort))
                host.resize(host.size() - usualPort.size());
        consent().services[host] = true;
    }
    for (const std::string& file : options.settings)
        consent().files[placeOf(file)] = true;
    consent().canAsk = options.shows;
}

bool mayCallService(RFWindow window, const std::string& host) {
    const std::string question = "This report wants to call a web service at " + host +
                                 ", and may send it what the report reads" +
                                 listed(", also the settings in ", consent().files) + ".";
    const bool isGiven = isAgreed(consent().services, host, window, question, u"&Call It");
    if (!isGiven)
        consent().refused = host;
    return isGiven;
}

bool mayReadSettings(RFWindow window, const std::string& file) {
    const std::string place = placeOf(file);
    // Looked up before isAgreed enters the file, so that the warning comes once for a file and not
    // at each reading.
    const bool isFirst = !consent().files.contains(place);
    const std::string question = "This report wants to read the settings in " + place +
                                 ". If there is a password, it may show it" +
                                 listed(", and send it to the web service at ", consent().services) + ".";
    const bool isGiven = isAgreed(consent().files, place, window, question, u"&Read Them");
    if (isFirst && !isGiven)
        Progress::say("rowframe: warning: the report does without the settings in " + place +
                      ", which may hold a password. If it may read them, add --settings " + file);
    return isGiven;
}

std::string agreedAddresses() {
    std::string addresses;
    // Consent is for a host, whatever the scheme, so each one agreed to gives two addresses; a
    // refused one adds nothing.
    for (const auto& [host, isAgreed] : consent().services)
        addresses += isAgreed ? " http://" + host + " https://" + host : "";
    return addresses;
}

void adviseOnServices() {
    if (const std::string& host = consent().refused; !host.empty())
        Progress::say("rowframe: if you agree that the web service at " + host + " is called, add --service " + host);
}
