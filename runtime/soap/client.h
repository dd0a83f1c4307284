// Calling web services: SOAP 1.1 and 1.2 over HTTP, with literal messages, as a WSDL 1.1 document describes them.
// A client keeps the descriptions that it has read and the connections that it has opened.
#pragma once

#include "runtime/soap/answer.h"
#include "runtime/soap/error.h"
#include "runtime/soap/request.h"

#include <functional>

struct ShrSoapSettings : ShrHttpSettings {
    std::string endpoint; // in the place of the address in the description
};

// An operation with the description that it lives on.
struct ShrSoapMethod : ShrSoapOperation {
    std::shared_ptr<const ShrWsdl> description;
    std::string home;      // an address of the one host that may be given the login
    bool isChange = false; // see ShrHttpRequest
};

// Both calls throw ShrSoapError and ShrSoapCancel.
class ShrSoapClient {
public:
    explicit ShrSoapClient(ShrSoapSettings settings = {}) : m_settings(std::move(settings)) {}

    // Asked before each request, also where a server sends one on. Without it all are made.
    std::function<bool(const std::string& address)> mayCall;

    ShrSoapMethod method(const std::string& location, std::string_view name, std::string_view port,
                         const ShrKeepsWaiting& keepsWaiting = {});
    // The answer needs the method for as long as it is read.
    ShrSoapAnswer call(const ShrSoapMethod& method, std::span<const ShrSoapArgument> arguments,
                       const ShrKeepsWaiting& keepsWaiting = {});

private:
    struct Description {
        std::shared_ptr<ShrWsdl> wsdl;
        bool isFromFiles = true;
    };

    Description read(const std::string& location, const ShrKeepsWaiting&);
    ShrHttpAnswer fetch(ShrHttpRequest request, const std::string& home, const ShrKeepsWaiting&);

    const ShrSoapSettings m_settings;
    ShrHttpClient m_http;
    std::map<std::string, Description> m_descriptions;
};
