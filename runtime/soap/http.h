// Requests over HTTP and HTTPS, and nothing else. Connections are kept from one request to the next.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct ShrHttpSettings {
    std::string user, password, authentication;
    std::string clientCertificate, authorities; // PEM files
    std::string proxy, proxyUser, proxyPassword;
    int proxyPort = 0;
    int seconds = 100;
};

struct ShrHttpRequest {
    std::string address;
    bool logsIn = false;
    std::vector<std::string> headers;
    std::string body;      // none: a GET
    bool isChange = false; // it is never sent again for want of an answer: it may have been done
};

struct ShrHttpAnswer {
    long status = 0;
    std::string address; // that was asked
    std::string sentOn;  // the address that the server sends the request on to, if it does
    std::string body;
};

// Asked several times a second while an answer is awaited. False cancels.
using ShrKeepsWaiting = std::function<bool()>;

class ShrHttpClient {
public:
    ShrHttpClient();
    // Throws ShrSoapError when no whole answer came, and ShrSoapCancel.
    ShrHttpAnswer fetch(const ShrHttpSettings&, const ShrHttpRequest&, const ShrKeepsWaiting&);

private:
    std::unique_ptr<void, void (*)(void*)> m_connections;
};

bool ShrIsWebAddress(std::string_view location);
bool ShrIsSameHost(const std::string& address, const std::string& other);             // with the same scheme and port
std::string ShrHostOf(const std::string& address);                                    // "shop.example:8080"; or empty
std::string ShrResolveAddress(const std::string& base, const std::string& reference); // empty when it is none
std::string ShrUnescapeAddress(const std::string& text);                              // "%20" is a blank
std::string ShrWithoutLogin(std::string_view location);                               // to be shown
