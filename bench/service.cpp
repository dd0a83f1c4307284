// A recorded answer of 100,000 structures becomes rows, next to libcurl and libxml2 fetching and walking it.
#include "bench/ratio.h"
#include "platform/files.h"
#include "rf/api/assembly.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <fstream>
#include <libxml/parser.h>
#include <thread>
#include <unistd.h>

namespace {

// Times a report's Retrieve from a SOAP web service against a bare libcurl fetch and libxml2 walk
// of the same bytes. A detached thread on the loopback interface plays the service and sends one
// prepared answer to each connection. The steps depend on each other: the server's address goes
// into the WSDL text, the WSDL's file name goes into the report definition, and only then can the
// instance retrieve. The row count is checked once, after the timing.
constexpr int kRows = 100'000;

// Row 1000 becomes id 1000, "Customer 7000" and price 1.25, since 1000 % 999 is 1. The header is
// joined last because Content-Length needs the size of the finished body.
std::string recordedAnswer() {
    std::string body = R"(<e:Envelope xmlns:e="http://schemas.xmlsoap.org/soap/envelope/"><e:Body><itemsResponse>)";
    for (int row = 0; row < kRows; ++row)
        body += "<item><id>" + std::to_string(row) + "</id><name>Customer " + std::to_string(row * 7) +
                "</name><price>" + std::to_string(row % 999) + ".25</price><sold>2024-03-15T10:20:30.5</sold></item>";
    body += "</itemsResponse></e:Body></e:Envelope>";
    return "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) + "\r\n\r\n" + body;
}

// Gives its address, and answers every request alike until the program ends.
std::string startServer() {
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    // The port is left at zero, so bind takes a free one. getsockname then writes the chosen port
    // back into address, where the returned URL finds it.
    sockaddr_in address = {.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof(address);
    void* generic = &address;
    bind(listener, static_cast<sockaddr*>(generic), size);
    getsockname(listener, static_cast<sockaddr*>(generic), &size);
    // Listening starts before the thread does, so a client that connects before the first accept
    // waits in the queue instead of being refused.
    listen(listener, 1);
    // The capture builds the answer once, before the thread starts, and the lambda owns it. The
    // detached thread can therefore use it after this function has returned.
    std::thread([listener, answer = recordedAnswer()] {
        for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client)) {
            char request[4096];
            recv(client, request, sizeof(request), 0);
            // With MSG_NOSIGNAL a client that has hung up makes send fail, where SIGPIPE would end
            // the whole benchmark.
            send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
            // Reads until the client closes its side. Closing a socket with unread bytes can reset
            // the connection and cost the client the end of the answer.
            while (recv(client, request, sizeof(request), 0) > 0) {
            }
        }
    }).detach();
    return "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
}

std::string description(const std::string& address) {
    return R"(<definitions xmlns="http://schemas.xmlsoap.org/wsdl/" xmlns:s="http://schemas.xmlsoap.org/wsdl/soap/"
      xmlns:t="urn:t" xmlns:x="http://www.w3.org/2001/XMLSchema" targetNamespace="urn:t">
      <types><x:schema targetNamespace="urn:t"><x:element name="itemsResponse"><x:complexType><x:sequence>
        <x:element name="item" maxOccurs="unbounded"><x:complexType><x:sequence><x:element name="id" type="x:int"/>
        <x:element name="name" type="x:string"/><x:element name="price" type="x:decimal"/><x:element name="sold" type="x:dateTime"/>
      </x:sequence></x:complexType></x:element></x:sequence></x:complexType></x:element></x:schema></types>
      <message name="in"/><message name="out"><part name="parameters" element="t:itemsResponse"/></message>
      <portType name="p"><operation name="items"><input message="t:in"/><output message="t:out"/></operation></portType>
      <binding name="b" type="t:p"><s:binding transport="http://schemas.xmlsoap.org/soap/http"/><operation name="items"/></binding>
      <service name="s"><port name="p" binding="t:b"><s:address location=")" +
           address + R"("/></port></service></definitions>)";
}

// Recursion goes down to children and the loop goes along siblings, so the stack grows with the
// depth of the tree and not with the 100,000 items. The siblings <id>12</id><name>Customer
// 84</name> give 2 + 11 = 13. A null node gives 0, which covers empty elements and a document
// without a root.
size_t walk(const xmlNode* node) {
    size_t characters = 0;
    for (; node; node = node->next)
        characters += node->type == XML_TEXT_NODE ? size_t(xmlStrlen(node->content)) : walk(node->children);
    return characters;
}

void fetchAndWalk(const std::string& address) {
    std::string body;
    CURL* curl = curl_easy_init();
    curl_easy_setopt(curl, CURLOPT_URL, address.c_str());
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &body);
    // The plus sign turns the lambda into a plain function pointer, which the variadic
    // curl_easy_setopt needs. Returning count tells libcurl that all bytes were taken; any other
    // number would abort the transfer.
    const auto receive =
        +[](char* bytes, size_t, size_t count, std::string* all) { return all->append(bytes, count), count; };
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, receive);
    curl_easy_perform(curl);
    curl_easy_cleanup(curl);
    xmlDoc* document = xmlReadMemory(body.data(), int(body.size()), nullptr, nullptr, XML_PARSE_COMPACT);
    benchmark::DoNotOptimize(walk(xmlDocGetRootElement(document)));
    xmlFreeDoc(document);
}

void retrieveFromService(benchmark::State& state) {
    // Must come before the first request: it keeps libcurl from sending loopback traffic through a
    // proxy named in the environment.
    setenv("no_proxy", "*", 1);
    const std::string address = startServer();
    const CVTempFile wsdl;
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before the definition that names it is compiled.
    std::ofstream(wsdl.path()) << description(address);
    std::u16string error;
    const auto instance = rfCompile(uR"(release 25; table(column=(type=long name=id dbname="id")
        column=(type=char(30) name=name dbname="name") column=(type=decimal(2) name=price dbname="price")
        column=(type=datetime name=sold dbname="sold") webservice=(method="items" wsdl=")" +
                                        wsdl.name() + u"\"))",
                                    error);
    compareWithYardstick(
        state, [&] { instance->report->Retrieve(false, nullptr); }, [&] { fetchAndWalk(address); });
    if (instance->report->RowCount() != kRows)
        state.SkipWithError("the rows did not come");
}
BENCHMARK(retrieveFromService)->Iterations(8);

} // namespace

BENCHMARK_MAIN();
