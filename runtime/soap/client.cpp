/*
 * Finds operations in WSDL descriptions and calls them over HTTP. Descriptions are kept by
 * location, so a second method from the same place needs no new reading. Reading and calling both
 * go through fetch, which follows redirects itself in order to ask for permission and decide about
 * the login at each step.
 */
#include "runtime/soap/client.h"

ShrHttpAnswer ShrSoapClient::fetch(ShrHttpRequest request, const std::string& home,
                                   const ShrKeepsWaiting& keepsWaiting) {
    constexpr int kMostRedirects = 8;
    constexpr long kSeeOther = 303, kNotLoggedIn = 401;
    const std::string asked = request.address;
    // The first request and eight redirects make nine requests at most.
    for (int redirects = 0; redirects <= kMostRedirects; ++redirects) {
        if (mayCall && ShrIsWebAddress(request.address) && !mayCall(request.address))
            throw ShrSoapError("Nobody has agreed to call " + ShrWithoutLogin(request.address) + ".");
        // Decided anew for each address, so that a redirect to another host does not carry the
        // login along.
        request.logsIn = ShrIsSameHost(request.address, m_settings.endpoint.empty() ? home : m_settings.endpoint);
        ShrHttpAnswer answer = m_http.fetch(m_settings, request, keepsWaiting);
        if (answer.status == kNotLoggedIn && !request.logsIn && !m_settings.user.empty())
            throw ShrSoapError(ShrWithoutLogin(request.address) +
                               " wants a login. It is another host than the one that was named: name it as the "
                               "endpoint.");
        if (answer.sentOn.empty())
            return answer;
        request.address = answer.sentOn;
        // Status 303 asks for a plain GET, which is what a request without a body becomes. Other
        // redirects send the body again.
        if (answer.status == kSeeOther)
            request.body.clear();
    }
    throw ShrSoapError(ShrWithoutLogin(asked) + " sends the request on without end.");
}

ShrSoapClient::Description ShrSoapClient::read(const std::string& location, const ShrKeepsWaiting& keepsWaiting) {
    Description description;
    description.wsdl = std::make_shared<ShrWsdl>(location, [&](const std::string& address) {
        // One document fetched from the web is enough to make the whole description count as not
        // from files.
        description.isFromFiles = false;
        ShrHttpAnswer answer = fetch({address}, location, keepsWaiting);
        if (answer.status / 100 != 2)
            throw ShrSoapError(ShrWithoutLogin(address) + " answers with HTTP status " + std::to_string(answer.status) +
                               ".");
        return ShrWsdlSource{std::move(answer.address), std::move(answer.body)};
    });
    return description;
}

ShrSoapMethod ShrSoapClient::method(const std::string& location, std::string_view name, std::string_view port,
                                    const ShrKeepsWaiting& keepsWaiting) {
    // One that has failed is read anew the next time.
    auto known = m_descriptions.extract(location);
    const Description description = known ? known.mapped() : read(location, keepsWaiting);
    // May throw; the description has then been taken out of the map and is not put back.
    ShrSoapMethod method = {description.wsdl->operation(name, port), description.wsdl};
    m_descriptions[location] = description;
    // Files have no host, so the address that they name counts as home. This must be read before
    // the endpoint replaces it.
    method.home = description.isFromFiles ? method.address : location;
    if (!m_settings.endpoint.empty())
        method.address = m_settings.endpoint;
    return method;
}

ShrSoapAnswer ShrSoapClient::call(const ShrSoapMethod& method, std::span<const ShrSoapArgument> arguments,
                                  const ShrKeepsWaiting& keepsWaiting) {
    ShrHttpRequest request = ShrSoapRequest(method, arguments);
    // Keeps libcurl from repeating the request unasked, and marks a break after sending as
    // uncertain.
    request.isChange = method.isChange;
    return ShrSoapAnswer(method, fetch(std::move(request), method.home, keepsWaiting));
}
