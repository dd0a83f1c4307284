/*
 * Sends single HTTP requests through libcurl and takes addresses apart with its URL functions.
 * ShrHttpClient::fetch puts one Transfer on the multi handle of the client, drives it in short
 * steps so that the caller can cancel, and then turns the outcome into an answer or an exception.
 * The multi handle outlives the transfers and keeps their connections for later requests. A client
 * runs one transfer at a time, because progress and results are read for the whole handle.
 * Redirects are not followed here but reported in sentOn.
 */
#include "runtime/soap/http.h"

#include "runtime/soap/curl.h"
#include "runtime/soap/error.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <strings.h>
#include <utility>

namespace {

// 256 * 1048576 = 268435456 bytes.
constexpr size_t kLongestAnswer = 256 << 20;
constexpr int kPause = 50; // milliseconds between two looks at whoever waits

const ShrCurl& curl() {
    return ShrCurl::loaded();
}

template <auto Free>
struct Freeing {
    // Free names a member of ShrCurl, so the function is fetched from the loaded table when
    // something is freed.
    void operator()(auto* pointer) const { (curl().*Free)(pointer); }
};
using Address = std::unique_ptr<CURLU, Freeing<&ShrCurl::url_cleanup>>;

// Gives null for a text that libcurl does not take as a whole address. No scheme is guessed, so a
// bare host name fails too.
Address parsed(const std::string& text) {
    Address address(curl().url());
    return curl().url_set(address.get(), CURLUPART_URL, text.c_str(), 0) == CURLUE_OK ? std::move(address) : nullptr;
}

// The text belongs to libcurl's allocator, so it is copied and then freed by curl_free.
std::string partOf(const Address& address, CURLUPart which, unsigned flags = 0) {
    char* part = nullptr;
    curl().url_get(address.get(), which, &part, flags);
    const std::unique_ptr<char, Freeing<&ShrCurl::free>> owner(part);
    return part ? part : "";
}

// Names match in any case, and an unknown one throws instead of falling back to another method.
unsigned long methodOf(const std::string& name) {
    constexpr std::pair<const char*, unsigned long> kMethods[] = {{"", CURLAUTH_BASIC},
                                                                  {"basic", CURLAUTH_BASIC},
                                                                  {"digest", CURLAUTH_DIGEST},
                                                                  {"ntlm", CURLAUTH_NTLM},
                                                                  {"negotiate", CURLAUTH_NEGOTIATE}};
    for (const auto& [known, method] : kMethods)
        if (strcasecmp(name.c_str(), known) == 0)
            return method;
    throw ShrSoapError("There is no authentication \"" + name + "\".");
}

// One request on its way. It leaves its connection to the client.
class Transfer {
public:
    Transfer(CURLM* client, const ShrHttpSettings& settings, const ShrHttpRequest& request)
        : m_client(client), m_isChange(request.isChange) {
        // When this throws, the destructor does not run, but the members still free what they own.
        if (!m_handle || !client)
            throw std::bad_alloc();
        setRequest(request);
        setWay(settings);
        if (request.isChange)
            forbidRepeat();
        // A method without a user is enough, as negotiate can use the login that the system
        // already holds.
        if (request.logsIn && (!settings.user.empty() || !settings.authentication.empty())) {
            set(CURLOPT_HTTPAUTH, methodOf(settings.authentication));
            set(CURLOPT_USERNAME, settings.user.c_str());
            set(CURLOPT_PASSWORD, settings.password.c_str());
        }
        curl().multi_add_handle(m_client, m_handle.get());
    }
    // Runs before the members are destroyed, so the handle leaves the client before it is cleaned
    // up. This also ends a transfer that was cancelled halfway.
    ~Transfer() { curl().multi_remove_handle(m_client, m_handle.get()); }

    // Not a mere question: each call moves the transfer on. An error of the multi handle ends the
    // loop as well.
    bool isRunning() const {
        int running = 0;
        return curl().multi_perform(m_client, &running) == CURLM_OK && running > 0;
    }

    ShrHttpAnswer answer(const std::string& asked) {
        int left = 0;
        const CURLMsg* end = curl().multi_info_read(m_client, &left);
        // No message means that the transfer never came to an end of its own, so it counts as
        // failed.
        const CURLcode code = end ? end->data.result : CURLE_FAILED_INIT;
        // Comes about when receive takes fewer bytes than it was offered.
        if (code == CURLE_WRITE_ERROR)
            throw ShrSoapError("The answer of " + ShrWithoutLogin(asked) + " is too long.");
        // Comes from the callback in forbidRepeat, which stops a second sending.
        if (code == CURLE_ABORTED_BY_CALLBACK)
            throw ShrSoapError(ShrWithoutLogin(asked) + " hung up without an answer. It may have made the change.",
                               ShrFailureKind::uncertain);
        // The longer text may quote the address of a proxy, login and all.
        const bool mayBeShown = m_error[0] && !std::strchr(m_error, '@');
        if (code != CURLE_OK)
            throw ShrSoapError(ShrWithoutLogin(asked) + ": " + (mayBeShown ? m_error : curl().easy_strerror(code)),
                               kindOfBreak(code));
        const char* sentOn = nullptr;
        curl().easy_getinfo(m_handle.get(), CURLINFO_RESPONSE_CODE, &m_answer.status);
        curl().easy_getinfo(m_handle.get(), CURLINFO_REDIRECT_URL, &sentOn);
        // The pointer belongs to the handle, so the text is copied. It is null when the answer is
        // no redirect.
        m_answer.sentOn = sentOn ? sentOn : "";
        m_answer.address = asked;
        // Moves the body out, so this may be called once per transfer.
        return std::move(m_answer);
    }

private:
    // Whoever was to change something may have done so once it was asked.
    ShrFailureKind kindOfBreak(CURLcode code) const {
        // With such an address nothing was sent, and another attempt would fail the same way.
        if (code == CURLE_UNSUPPORTED_PROTOCOL || code == CURLE_URL_MALFORMAT)
            return ShrFailureKind::other;
        // The time stays 0 until the request is about to be sent. A refused connection is thus
        // "disconnected" even for a change, while a break after that point is "uncertain".
        double untilAsked = 0;
        curl().easy_getinfo(m_handle.get(), CURLINFO_PRETRANSFER_TIME, &untilAsked);
        return m_isChange && untilAsked > 0 ? ShrFailureKind::uncertain : ShrFailureKind::disconnected;
    }

    // The value passes through variable arguments unconverted, hence the 1L and the casts to long
    // at the callers.
    void set(CURLoption option, auto value) { curl().easy_setopt(m_handle.get(), option, value); }
    void setIfAny(CURLoption option, const std::string& text) {
        if (!text.empty())
            set(option, text.c_str());
    }

    void setRequest(const ShrHttpRequest& request) {
        set(CURLOPT_URL, request.address.c_str());
        for (const std::string& header : request.headers)
            m_headers.reset(curl().slist_append(m_headers.release(), header.c_str()));
        set(CURLOPT_HTTPHEADER, m_headers.get());
        // A body makes the request a POST; without one it is a GET. libcurl does not copy the
        // body, so the request must live as long as the transfer.
        if (!request.body.empty()) {
            set(CURLOPT_POSTFIELDS, request.body.data());
            set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(request.body.size()));
        }
        set(CURLOPT_WRITEFUNCTION, receive);
        set(CURLOPT_WRITEDATA, &m_answer.body);
        set(CURLOPT_ERRORBUFFER, m_error);
    }

    // libcurl tries again by itself when a connection that it had kept ends in silence. After a demand to log in it may
    // go on.
    void forbidRepeat() {
        set(CURLOPT_PREREQDATA, &m_isUnanswered);
        set(
            CURLOPT_PREREQFUNCTION, +[](void* isUnanswered, char*, char*, int, int) {
                // Called just before each sending. The first finds false, sets true and goes on.
                // If a header arrives, the flag is false again and a second sending, such as one
                // with a login, may pass. If none has arrived, the second finds true and is
                // aborted.
                return std::exchange(*static_cast<bool*>(isUnanswered), true) ? CURL_PREREQFUNC_ABORT
                                                                              : CURL_PREREQFUNC_OK;
            });
        set(CURLOPT_HEADERDATA, &m_isUnanswered);
        set(
            CURLOPT_HEADERFUNCTION, +[](char*, size_t, size_t count, void* isUnanswered) {
                *static_cast<bool*>(isUnanswered) = false;
                // Anything but the full count would break off the transfer. Headers of a proxy's
                // CONNECT answer are suppressed below, as they would clear the flag though the
                // server itself has said nothing.
                return count;
            });
        set(CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    }

    void setWay(const ShrHttpSettings& settings) {
        set(CURLOPT_PROTOCOLS_STR, "http,https");
        set(CURLOPT_ACCEPT_ENCODING, "");
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_TIMEOUT, long(settings.seconds));
        setIfAny(CURLOPT_SSLCERT, settings.clientCertificate);
        setIfAny(CURLOPT_CAINFO, settings.authorities);
        // Switches off the default folder of certificates, so that the named file alone decides
        // whom to trust.
        if (!settings.authorities.empty())
            set(CURLOPT_CAPATH, static_cast<const char*>(nullptr));
        // Without a proxy in the settings, libcurl goes by the proxy variables of the environment.
        if (settings.proxy.empty())
            return;
        set(CURLOPT_PROXY, settings.proxy.c_str());
        set(CURLOPT_NOPROXY, ""); // whatever the environment says
        set(CURLOPT_PROXYPORT, long(settings.proxyPort));
        setIfAny(CURLOPT_PROXYUSERNAME, settings.proxyUser);
        setIfAny(CURLOPT_PROXYPASSWORD, settings.proxyPassword);
    }

    // Returning less than count makes libcurl stop with CURLE_WRITE_ERROR. No exception may leave
    // this function, since its caller is C code.
    static size_t receive(char* bytes, size_t, size_t count, void* target) noexcept {
        std::string& body = *static_cast<std::string*>(target);
        try {
            // Tested before appending, so the body does not grow beyond the limit.
            return body.size() + count > kLongestAnswer ? 0 : (body.append(bytes, count), count);
        } catch (const std::bad_alloc&) {
            return 0;
        }
    }

    CURLM* const m_client;
    ShrHttpAnswer m_answer;
    const bool m_isChange;
    // True from the sending of a request until its first header.
    bool m_isUnanswered = false;
    char m_error[CURL_ERROR_SIZE] = {};
    std::unique_ptr<curl_slist, Freeing<&ShrCurl::slist_free_all>> m_headers;
    // Declared last and so destroyed first, while the header list, error buffer and body that it
    // points to still exist.
    const std::unique_ptr<CURL, Freeing<&ShrCurl::easy_cleanup>> m_handle{curl().easy_init()};
};

CURLM* newClient() {
    // The static makes the global set-up run once, ahead of the first handle, even when several
    // threads create clients.
    [[maybe_unused]] static const CURLcode once = curl().global_init(CURL_GLOBAL_DEFAULT);
    return curl().multi_init();
}

} // namespace

ShrHttpClient::ShrHttpClient() : m_connections(newClient(), [](void* client) { curl().multi_cleanup(client); }) {}

ShrHttpAnswer ShrHttpClient::fetch(const ShrHttpSettings& settings, const ShrHttpRequest& request,
                                   const ShrKeepsWaiting& keepsWaiting) {
    if (!ShrIsWebAddress(request.address))
        throw ShrSoapError("\"" + ShrWithoutLogin(request.address) + "\" is no http or https address.");
    // Holds pointers into the request, which stays alive as the caller's argument until this
    // function returns.
    Transfer transfer(m_connections.get(), settings, request);
    while (transfer.isRunning()) {
        // Returns as soon as a connection has something to do, at the latest after the pause, so a
        // cancel is noticed within about 50 milliseconds.
        curl().multi_poll(m_connections.get(), nullptr, 0, kPause, nullptr);
        if (keepsWaiting && !keepsWaiting())
            throw ShrSoapCancel();
    }
    return transfer.answer(request.address);
}

bool ShrIsWebAddress(std::string_view location) {
    return std::ranges::any_of(std::array<std::string_view, 2>{"http://", "https://"}, [&](std::string_view start) {
        return location.size() > start.size() && strncasecmp(location.data(), start.data(), start.size()) == 0;
    });
}

// Scheme, host and port must all agree. The default port is filled in, so https without a port
// equals https with port 443, while http and https on one host differ. An address that cannot be
// parsed equals none, not even itself.
bool ShrIsSameHost(const std::string& address, const std::string& other) {
    const Address a = parsed(address), b = parsed(other);
    return a && b &&
           std::ranges::all_of(std::array{CURLUPART_SCHEME, CURLUPART_HOST, CURLUPART_PORT}, [&](CURLUPart part) {
               return strcasecmp(partOf(a, part, CURLU_DEFAULT_PORT).c_str(),
                                 partOf(b, part, CURLU_DEFAULT_PORT).c_str()) == 0;
           });
}

std::string ShrResolveAddress(const std::string& base, const std::string& reference) {
    const Address address = parsed(base);
    // Setting an address on a handle that already holds one resolves it against that: "c.xsd"
    // against "/a/b.wsdl" gives "/a/c.xsd". A full address replaces the base.
    if (!address || curl().url_set(address.get(), CURLUPART_URL, reference.c_str(), 0) != CURLUE_OK)
        return {};
    return partOf(address, CURLUPART_URL);
}

std::string ShrUnescapeAddress(const std::string& text) {
    // Length 0 lets libcurl measure the text itself.
    const std::unique_ptr<char, Freeing<&ShrCurl::free>> plain(curl().easy_unescape(nullptr, text.c_str(), 0, nullptr));
    return plain ? plain.get() : text;
}

std::string ShrHostOf(const std::string& address) {
    const Address whole = parsed(address);
    if (!whole)
        return {};
    // Leaves out a port that is the default of the scheme: for http, "Host:80" becomes "host" and
    // "Host:8080" becomes "host:8080".
    const std::string port = partOf(whole, CURLUPART_PORT, CURLU_NO_DEFAULT_PORT);
    std::string host = partOf(whole, CURLUPART_HOST, CURLU_PUNYCODE);
    // Lowers ASCII letters by hand, so the result does not depend on the locale.
    std::ranges::transform(host, host.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; });
    return port.empty() ? host : host + ":" + port;
}

std::string ShrWithoutLogin(std::string_view location) {
    const size_t scheme = location.find("://");
    if (scheme == location.npos)
        return std::string(location);
    if (const Address address = parsed(std::string(location))) {
        // A null value removes the part from the address.
        for (const CURLUPart login : {CURLUPART_USER, CURLUPART_PASSWORD, CURLUPART_OPTIONS})
            curl().url_set(address.get(), login, nullptr, 0);
        return partOf(address, CURLUPART_URL);
    }
    // The text may be no address because of a slash in its password.
    const size_t host = scheme + 3, at = location.rfind('@');
    return at == location.npos || at < host ? std::string(location)
                                            : std::string(location.substr(0, host)).append(location.substr(at + 1));
}
