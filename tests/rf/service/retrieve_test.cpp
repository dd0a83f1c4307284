#include "platform/desktop/application.h"
#include "platform/desktop/timer.h"
#include "platform/files.h"
#include "platform/process/library_call.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/soap/client.h"
#include "runtime/soap/error.h"
#include "runtime/soap/wsdl.h"
#include "tests/rf/service/service.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

const std::string kAll = "1,Zoë <&> 東京,12.5,2024-01-31;2,null,0.05,null;3,Cup,null,null;4,Pot,null,null";
const std::string kNumber = R"(arguments=(("n", number)))", kText = R"(arguments=(("t", string)))";

TEST(ServiceRetrieve, FillsTheSourceOfACrosstab) {
    ServiceReport report("long key, long value", clause("items"), kNumber,
                         R"x(rowframe(processing=4 crosstab.dynamic=yes) crosstab(band=foreground crosstabonly=yes
                             rows="year(day)" columns="id > 2" values="sum(id for crosstab)"))x");
    EXPECT_EQ(report.retrieved({u"0"}), "null,2,7;2024,1,null");
    ServiceReport named(
        "long key, long value",
        clause("items", "soap11?wsdl", R"x(structurename="item(nr System.Int32, day System.DateTime)")x"), kNumber,
        R"x(rowframe(processing=4 crosstab.dynamic=yes) crosstab(band=foreground crosstabonly=yes
                            rows="year(day)" columns="nr > 2" values="sum(nr for crosstab)"))x");
    EXPECT_EQ(named.retrieved({u"0"}), "null,2,7;2024,1,null");

    for (const auto& [method, value] :
         {std::pair("long", u"9007199254740993"), {"exact", u"12345678901234.000000001"}}) {
        const std::string field = std::string("echo_") + method + "Result";
        ServiceReport exact(
            "long key, long value", clause(std::string("echo_") + method), R"(arguments=(("n", decimal)))",
            "rowframe(processing=4 crosstab.dynamic=yes) crosstab(band=foreground crosstabonly=yes rows=\"" + field +
                R"x(" columns="'all'" values="count(1 for crosstab)"))x");
        EXPECT_EQ(exact.retrieved({value}), ShrToUtf8(value) + ",1");
    }
}

TEST(ServiceRetrieve, NestedReportsWaitForTheirOwnerAndTellItsHost) {
    const SoapServer& server = SoapServer::get();
    for (const std::string method : {"items", "missing"}) {
        std::ofstream(server.file("child.srf")) << "release 25; rowframe() table(" << columnsOf("long id")
                                                << " webservice=" << clause(method) << kNumber << ")";
        ServiceReport parent(
            "long id", clause("item"), kNumber,
            R"(detail(height=80) report(band=detail name=child dataobject="child" nest_arguments=(("id"))
                                x="0" y="0" width="90" height="70"))");
        const std::u16string folder = ShrFromUtf8(server.file(""));
        const char16_t* libraries[] = {folder.c_str()};
        rfSetLibrary(parent.instance, libraries, 1);
        const auto childRows = [&] {
            return RFNestedReport(*parent.instance->report->nestedReports[0], 0).child().report->RowCount();
        };
        server.traffic();
        parent.instance->report->InsertRow(0, RF_PRIMARY);
        EXPECT_EQ(childRows(), 0);
        EXPECT_EQ(server.traffic(), "");
        EXPECT_EQ(parent.retrieve({u"3"}), method == "items" ? 1 : RF_FAILED);
        EXPECT_EQ(childRows(), method == "items" ? 2 : 0);
        EXPECT_EQ(parent.failed, method == "items" ? "" : "Connect 0 Primary missing");
    }
}

TEST(ServiceRetrieve, TakesEveryShapeOfResult) {
    const struct {
        std::string columns, method, more, arguments;
        const char16_t* argument;
        std::string rows;
    } cases[] = {
        {kItemColumns, "items", "", kNumber, nullptr, kAll},
        {kItemColumns, "items", "", kNumber, u"9", ""},
        {"char(9) name, long id", "items", "", kNumber, u"3", "Cup,3;Pot,4"},
        {"long a, char(9) b, number c, date d, long e", "item", "", kNumber, u"2", "2,null,0.05,null,null"},
        {kItemColumns, "item", "", kNumber, u"9", ""},
        {"char(9) name", "names", "", R"(arguments=(("ids", numberlist)))", u"2, 4", "null;Pot"},
        {"char(9) name, long id, char(9) note, date d", "item", "", kNumber, u"1", "Zoë <&> 東京,1,12.50,2024-01-31"},
        {"long key, long id", "item", "", kNumber, u"3", "null,3"},
        {"long id", "between", "", kNumber, u"3", "3;4"},
        {"char(9) name", "fields", "", kNumber, u"3", "Cup"},
        {"long n", "successor", "", kNumber, u"3", "4"},
        {"long n", "split", "", kText, u"a b c", "3"},
        {"char(9) word", "split", "resultsetparm=1", kText, u"a b", "a;b"},
        {"char(9) word", "split", R"(inputparms="System.String[]:words,System.String:text" resultsetparm=0)", kText,
         u"c d", "c;d"},
        {"long n", "echo_text", "", kText, u"no number", "null"},
    };
    for (const char* wsdl : {"soap11?wsdl", "soap12?wsdl"})
        for (const auto& each : cases) {
            ServiceReport report(each.columns, clause(each.method, wsdl, each.more), each.arguments);
            EXPECT_EQ(report.retrieved({each.argument}), each.rows) << wsdl << " " << each.method;
        }
}

TEST(ServiceRetrieve, ValuesGoAndComeBackExactly) {
    const struct {
        std::string method, column, argument;
        const char16_t* value;
        const char* refused = nullptr;
    } cases[] = {
        {"flag", "long", "number", u"1"},
        {"flag", "long", "number", u"0"},
        {"tiny", "long", "number", u"127"},
        {"tiny", "long", "number", u"128", "cannot take"},
        {"octet", "ulong", "number", u"255"},
        {"short", "long", "number", u"32767"},
        {"word", "ulong", "number", u"65535"},
        {"int", "long", "number", u"-214748364"},
        {"int", "long", "number", u"1.5", "cannot take"},
        {"uint", "ulong", "number", u"4294967295"},
        {"long", "decimal(0)", "decimal", u"-9223372036854775807"},
        {"ulong", "decimal(0)", "decimal", u"18446744073709551615"},
        {"single", "real", "number", u"0.25"},
        {"double", "number", "number", u"0.1234567890123456"},
        {"exact", "decimal(10)", "decimal", u"12345678901234.0000000001"},
        {"text", "char(0)", "string", u" </value>&amp;\r\n\t]]> \U0001F600 "},
        {"text", "char(0)", "string", u"a\u0001", "cannot take"},
        {"moment", "datetime", "datetime", u"2015-03-04 05:06:07.000123"},
        {"moment", "time", "time", u"10:11:12"},
        {"day", "date", "date", u"1999-12-31"},
        {"clock", "time", "time", u"23:59:59.500000"},
        {"span", "number", "number", u"90061.5"},
        {"int", "long", "number", nullptr},
    };
    for (const auto& each : cases) {
        ServiceReport report(each.column + " a", clause("echo_" + each.method),
                             "arguments=((\"a\", " + each.argument + "))");
        if (each.refused)
            EXPECT_THAT(report.retrieved({each.value}), HasSubstr(each.refused)) << each.method;
        else
            EXPECT_EQ(report.retrieved({each.value}), each.value ? ShrToUtf8(each.value) : "null") << each.method;
    }
}

TEST(ServiceRetrieve, ReadsWhatOtherServersWrite) {
    const struct {
        ShrSoapKind kind;
        RFValueType type;
        const char *text, *value;
    } cases[] = {
        {ShrSoapKind::dateTime, RFValueType::datetime, "2015-03-04T05:06:07.1234567+01:00",
         "2015-03-04 05:06:07.123456"},
        {ShrSoapKind::dateTime, RFValueType::datetime, " 2015-03-04T05:06:07Z\n", "2015-03-04 05:06:07"},
        {ShrSoapKind::dateTime, RFValueType::date, "2015-03-04T23:00:00-08:00", "2015-03-04"},
        {ShrSoapKind::dateTime, RFValueType::datetime, "2015-03", "none"},
        {ShrSoapKind::date, RFValueType::date, "2015-03-04-05:00", "2015-03-04"},
        {ShrSoapKind::character, RFValueType::string, "233", "é"},
        {ShrSoapKind::duration, RFValueType::number, "-P0Y1DT1M", "-86460"},
        {ShrSoapKind::duration, RFValueType::number, "P1M", "none"},
        {ShrSoapKind::real, RFValueType::decimal, "1.5E3", "1500"},
        {ShrSoapKind::real, RFValueType::number, "NaN", "none"},
        {ShrSoapKind::integer, RFValueType::longInteger, "+7", "7"},
        {ShrSoapKind::integer, RFValueType::longInteger, "5000000000", "none"},
    };
    for (const auto& each : cases) {
        const auto value = ShrSoapReadValue(each.text, {each.kind}, each.type);
        EXPECT_EQ(value ? ShrToUtf8(value->view().asText()) : "none", each.value) << each.text;
    }
}

TEST(ServiceRetrieve, KeepsDescriptionAndConnection) {
    ServiceReport report(kItemColumns, clause("items"), "retrieve.asneeded=yes");
    SoapServer::get().traffic();
    for (int round = 0; round < 3; ++round)
        EXPECT_EQ(report.retrieved(), kAll);
    EXPECT_EQ(SoapServer::get().traffic(), "(connection)|(wsdl)");
}

TEST(ServiceRetrieve, TheProgramNeedsNoDatabase) {
    const std::string definition = SoapServer::get().file("items.srf"), output = SoapServer::get().file("output");
    const std::string program = std::filesystem::canonical("/proc/self/exe").replace_filename("rowframe");
    const auto run = [&](const std::string& method) {
        std::ofstream(definition) << "release 25; rowframe() table(" << columnsOf("long id, char(9) name")
                                  << " webservice=" << clause(method) << kNumber << ")";
        const int status =
            std::system((program + " " + definition + " --arg 3 --service 127.0.0.1:" + SoapServer::get().ports[0] +
                         " >" + output + " 2>&1")
                            .c_str());
        return (status == 0 ? "" : "failed: ") + cvReadFile(ShrFromUtf8(output)).value_or("");
    };
    EXPECT_THAT(run("items"), testing::EndsWith("3\tCup\n4\tPot\n"));
    EXPECT_THAT(run("none"), testing::MatchesRegex("failed: rowframe: .*items.srf: the rows could not be retrieved: "
                                                   "The service has no method \"none\".\n"));
}

std::string compileError(const std::string& service) {
    char16_t error[256] = {};
    rfFree(rfCompile(
        ShrFromUtf8("release 25; rowframe() table(" + columnsOf("long a") + " webservice=" + service + ")").c_str(),
        error, nullptr));
    return ShrToUtf8(error);
}

TEST(ServiceRetrieve, ReadsLocalDescriptionsInRpcStyleWithImports) {
    const SoapServer& server = SoapServer::get();
    const auto write = [&](const std::string& use, const std::string& transport = "http") {
        std::ofstream(server.file("types.xsd")) << R"(<schema xmlns="http://www.w3.org/2001/XMLSchema">
            <simpleType name="word"><restriction base="string"/></simpleType></schema>)";
        std::ofstream(server.file("rpc.wsdl"))
            << R"(<definitions xmlns="http://schemas.xmlsoap.org/wsdl/" xmlns:s="http://schemas.xmlsoap.org/wsdl/soap/"
            xmlns:t="urn:t" xmlns:x="http://www.w3.org/2001/XMLSchema" targetNamespace="urn:t">
            <types><x:schema targetNamespace="urn:t"><x:include schemaLocation="types.xsd"/></x:schema></types>
            <message name="in"><part name="value" type="t:word"/></message>
            <message name="out"><part name="echo_textResult" type="x:string"/></message>
            <portType name="p"><operation name="echo_text"><input message="t:in"/><output message="t:out"/></operation></portType>
            <binding name="b" type="t:p"><s:binding style="rpc" transport="http://schemas.xmlsoap.org/soap/)"
            << transport << R"("/><operation name="echo_text"><input><s:body namespace="urn:shop" use=")" << use
            << R"("/></input><output><s:body use="literal"/></output></operation></binding>
            <service name="s"><port name="p" binding="t:b"><s:address location=")"
            << server.address("lenient") << R"("/></port></service></definitions>)";
    };
    write("literal");
    ServiceReport report("char(9) a", R"((assembly="rpc.wsdl" method="echo_text"))", kText);
    EXPECT_THAT(report.retrieved({u"hi"}), HasSubstr("cannot be read"));
    EXPECT_EQ(report.location, "Assembly:rpc.wsdl");
    const std::u16string folder = ShrFromUtf8(server.file(""));
    const char16_t* libraries[] = {folder.c_str()};
    rfSetLibrary(report.instance, libraries, 1);
    EXPECT_EQ(report.retrieved({u"hi"}), "hi");

    server.traffic();
    EXPECT_EQ(compileError(clause("echo_text", server.file("rpc.wsdl"))), "");
    EXPECT_EQ(compileError(clause("missing")), "");
    EXPECT_EQ(server.traffic(), "");
    EXPECT_EQ(compileError(clause("missing", "file://" + server.file("rpc%2Ewsdl"))),
              "The service has no method \"missing\".");
    EXPECT_THAT(compileError(clause("echo_text", server.file("none.wsdl"))), HasSubstr("cannot be read"));
    write("encoded");
    EXPECT_THAT(compileError(clause("echo_text", server.file("rpc.wsdl"))), HasSubstr("SOAP encoding"));
    write("literal\"/><multipartRelated a=\"");
    EXPECT_THAT(compileError(clause("echo_text", server.file("rpc.wsdl"))), HasSubstr("MIME"));
    write("literal", "jms");
    EXPECT_THAT(compileError(clause("echo_text", server.file("rpc.wsdl"))), HasSubstr("soap/jms"));
}

TEST(ServiceRetrieve, SaysWhatWasWrongWithTheAnswer) {
    const SoapServer& server = SoapServer::get();
    const std::pair<std::string, std::string> cases[] = {
        {"http://127.0.0.1:" + std::to_string(freePort()) + "/", "connect"},
        {server.address("silent"), "timed out"},
        {server.address("page"), "answers with <html>"},
        {server.address("nowhere"), "HTTP status 404"},
        {server.address("cut"), "remaining to read"},
        {server.address("unfinished"), "is damaged"},
        {server.address("entity"), "is damaged"},
        {server.address("other"), "not that of the method"},
        {server.address("endless"), "too long"},
        {server.address("redirect?file:///etc/passwd"), "no http or https address"},
        {"file:///etc/passwd", "no http or https address"},
    };
    for (const auto& [endpoint, text] : cases) {
        ServiceReport report(kItemColumns, clause("items"));
        report.connect({.endpoint = ShrFromUtf8(endpoint).c_str(), .seconds = text == "timed out" ? 3 : 0});
        EXPECT_EQ(report.retrieve(), RF_FAILED);
        EXPECT_THAT(report.error, HasSubstr(text));
        EXPECT_THAT(ShrToUtf8(rfGetFailure()), HasSubstr(text)) << "though the host shows no message box";
        const bool isCut = text == "connect" || text == "timed out" || text == "remaining to read";
        EXPECT_EQ(rfGetFailureKind() == RF_FAILURE_DISCONNECTED, isCut) << text;
        EXPECT_EQ(report.failed, "Retrieve 0 Primary items");
        EXPECT_EQ(report.table(), "");
        EXPECT_THAT(report.heard, Not(Contains(RF_RETRIEVE_END)));
    }
}

TEST(ServiceRetrieve, ARemoteDescriptionReachesNoFile) {
    const SoapServer& server = SoapServer::get();
    std::ofstream(server.file("shop.wsdl")) << server.fetch("soap11?wsdl");
    EXPECT_EQ(ServiceReport(kItemColumns, clause("items", server.file("shop.wsdl"))).retrieved(), kAll);
    EXPECT_EQ(ServiceReport(kItemColumns, clause("items", "importing?soap11%3Fwsdl")).retrieved(), kAll);
    for (const std::string start : {"importing?file://", "importing?", "redirect?file://"}) {
        ServiceReport report(kItemColumns, clause("items", start + server.file("shop.wsdl")));
        EXPECT_EQ(report.retrieve(), RF_FAILED) << start;
        EXPECT_EQ(report.failed, "Connect 0 Primary items");
    }
}

TEST(ServiceRetrieve, ADescriptionWithoutEndIsGivenUp) {
    for (const int depth : {1, 250}) {
        int fetched = 0;
        const auto next = [&](const std::string& address) {
            std::string text = "<import location='" + std::to_string(++fetched) + "'/>";
            for (int level = 0; level < depth; ++level)
                text = "<types>" + text + "</types>";
            return ShrWsdlSource{address, "<definitions>" + text + "</definitions>"};
        };
        EXPECT_THROW(ShrWsdl("http://localhost/", next).operation("items", ""), ShrSoapError);
    }
}

TEST(ServiceRetrieve, TheLoginGoesToOneHostAndIntoNoText) {
    const SoapServer& server = SoapServer::get();
    ServiceReport report(kItemColumns, clause("items", "private?wsdl"));
    EXPECT_THAT(report.retrieved(), HasSubstr("401"));
    report.connect({.user = u"ann", .password = u"secret", .domain = u"home"});
    server.traffic();
    EXPECT_EQ(report.retrieved(), kAll);
    EXPECT_THAT(server.traffic(), HasSubstr("(login home\\ann:secret)"));

    // The description names another host, and so does a redirect.
    ServiceReport elsewhere(kItemColumns,
                            clause("items", server.otherAddress("importing?" + server.address("soap11%3Fwsdl"))));
    elsewhere.connect({.user = u"ann", .password = u"secret"});
    EXPECT_EQ(elsewhere.retrieved(), kAll);
    EXPECT_EQ(server.traffic(), "(connection)|(login ann:secret)|(connection)|(wsdl)");
    elsewhere.connect({.endpoint = ShrFromUtf8(server.otherAddress("redirect?" + server.address("private"))).c_str(),
                       .user = u"ann",
                       .password = u"secret"});
    EXPECT_THAT(elsewhere.retrieved(), HasSubstr("wants a login. It is another host"));

    ServiceReport inAddress(kItemColumns,
                            clause("items", "http://ann:secret@127.0.0.1:" + server.ports[0] + "/nowhere"));
    EXPECT_THAT(inAddress.retrieved(), HasSubstr("404"));
    EXPECT_THAT(inAddress.message() + inAddress.location, Not(HasSubstr("secret")));
    ServiceReport withSlash(kItemColumns, clause("items", "http://ann:x/secret@127.0.0.1/"));
    EXPECT_THAT(withSlash.retrieved() + withSlash.location,
                testing::AllOf(HasSubstr("failed"), Not(HasSubstr("secret"))));
    report.connect({.proxy = u"http://bob:x/secret@127.0.0.1"});
    EXPECT_THAT(report.retrieved(), testing::AllOf(HasSubstr("proxy"), Not(HasSubstr("secret"))));
}

TEST(ServiceRetrieve, GoesThroughProxyAndChecksCertificates) {
    const SoapServer& server = SoapServer::get();
    ServiceReport report(kItemColumns, clause("items"));
    report.connect({.endpoint = u"http://127.0.0.1:1/soap11",
                    .proxy = u"127.0.0.1",
                    .proxy_user = u"bob",
                    .proxy_password = u"p",
                    .proxy_port = uint16_t(std::stoi(server.ports[1]))});
    EXPECT_EQ(report.retrieved(), kAll);
    EXPECT_THAT(server.traffic(), HasSubstr("(proxy bob:p)"));

    const std::u16string endpoint = ShrFromUtf8("https://127.0.0.1:" + server.ports[2] + "/soap11"),
                         own = ShrFromUtf8(server.file("client.pem")), trusted = ShrFromUtf8(server.file("server.crt"));
    report.connect({.endpoint = endpoint.c_str(), .client_certificate = own.c_str()});
    EXPECT_THAT(report.retrieved(), HasSubstr("certificate"));
    report.connect({.endpoint = endpoint.c_str(), .authorities = trusted.c_str()});
    EXPECT_EQ(report.retrieve(), RF_FAILED);
    report.connect({.endpoint = endpoint.c_str(), .client_certificate = own.c_str(), .authorities = trusted.c_str()});
    EXPECT_EQ(report.retrieved(), kAll);
}

TEST(ServiceRetrieve, TheHostMayCancelOrEndTheReportWhileItWaits) {
    const CVLibraryCall call; // as every host comes in
    cvEnsureApplication();
    for (const bool ends : {false, true}) {
        ServiceReport report(kItemColumns, clause("items"));
        EXPECT_EQ(report.retrieved(), kAll);
        report.connect({.endpoint = ShrFromUtf8(SoapServer::get().address("silent")).c_str()});
        CVTimer later([&] { ends ? rfFree(report.instance) : rfDBCancel(report.window); });
        later.startOnce(std::chrono::milliseconds(500));
        EXPECT_LE(report.instance->report->Retrieve(true), 0);
        EXPECT_EQ(report.error, ""); // the time limit would have been one
        EXPECT_TRUE(ends || report.instance->report->RowCount() == 4) << "the old rows stay";
    }
}

TEST(ServiceRetrieve, AnotherHostIsAskedForThatARequestIsSentOnTo) {
    const SoapServer& server = SoapServer::get();
    const std::string first = server.address("redirect?" + server.otherAddress("soap11"));
    ShrSoapClient client({.endpoint = first});
    std::vector<std::string> asked;
    client.mayCall = [&](const std::string& address) {
        asked.push_back(address);
        return ShrIsSameHost(address, first);
    };
    const ShrSoapMethod method = client.method(server.address("soap11?wsdl"), "items", "");
    server.traffic();
    EXPECT_THROW(client.call(method, {}), ShrSoapError);
    EXPECT_THAT(asked, testing::ElementsAre(server.address("soap11?wsdl"), first, server.otherAddress("soap11")));
    EXPECT_THAT(server.traffic(), Not(HasSubstr("soap11")));
}

TEST(ServiceRetrieve, TheHostOfARequestIsTheOneThatIsCalled) {
    constexpr std::pair<const char*, const char*> kHosts[] = {
        {"https://Shop.example/items?wsdl", "shop.example"},
        {"http://shop.example:80", "shop.example"},
        {"http://evil.example:8080?@shop.example/items", "evil.example:8080"},
        {"http://evil.example#@shop.example/items", "evil.example"},
        {"http://shop.example:8080@evil.example/", "evil.example"},
        {"http://shop.example%2f@evil.example/", "evil.example"},
        {"http:///evil.example/shop.example", "evil.example"},
        {"http://2130706433/shop.example", "127.0.0.1"},
        {"http://[::1]:8080/@shop.example", "[::1]:8080"},
    };
    for (const auto& [address, host] : kHosts) {
        EXPECT_EQ(ShrHostOf(address), host) << address;
        EXPECT_EQ(ShrHostOf(ShrWithoutLogin(address)), host) << address;
    }
    EXPECT_EQ(ShrWithoutLogin("https://ann:secret@shop.example/items?a=b@c"), "https://shop.example/items?a=b@c");
    EXPECT_EQ(ShrWithoutLogin("https://ann:sec/ret@shop.example/"), "https://shop.example/");
}

TEST(ServiceRetrieve, TheHostMayRefuseTheCall) {
    const SoapServer& server = SoapServer::get();
    ServiceReport report("long id", clause("items"));
    report.answers[RF_WEB_SERVICE_CALLING] = 1;
    server.traffic();
    EXPECT_EQ(report.retrieve(), RF_FAILED);
    EXPECT_NE(report.error.find("Nobody has agreed to call http://127.0.0.1"), std::string::npos) << report.error;
    EXPECT_EQ(server.traffic().find("soap11"), std::string::npos);
}

} // namespace
