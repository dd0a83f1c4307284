// Whatever compiles and whatever Modify accepts is written so that it compiles to the same report again.
#include "rf/api/assembly.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/definition/writer.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/host/hosted_report.h"

#include <gmock/gmock.h>

#include <cmath>
#include <pthread.h>

namespace {

using Text = std::u16string;

const Text kBox = uR"( x="1" y="2" width="30" height="40" )";
const Text kA = uR"(column=(type=char(10) name=a dbname="a") )";
const Text kB = uR"(column=(type=long name=b dbname="b") )";
const Text kTable = u"table(" + kA + kB + u") ";
const Text kGroups = kTable + u"group(level=1 by=(1)) group(level=2 by=(2)) ";

// What went wrong on the way through the written text; empty when nothing did.
std::string roundTrip(const RFInstance& instance) {
    const Text written = rfSyntaxOf(*instance.report);
    Text error;
    const auto again = rfCompile(written, error);
    if (!again)
        return ShrToUtf8(error);
    const Text second = rfSyntaxOf(*again->report);
    const size_t at = size_t(std::ranges::mismatch(written, second).in1 - written.begin());
    const size_t from = at - std::min<size_t>(at, 20);
    return second == written ? "" : ShrToUtf8(written.substr(from, 60) + u" became " + second.substr(from, 60));
}

TEST(DefinitionEdges, RequestsAndTheirAnswers) {
    const Text text = u"text(band=detail name=t text=\"x\" color=\"5\"" + kBox + u")";
    struct {
        Text definition, request, question;
        std::string answer; // a part of it, for the whole definition
        bool isRefused = false;
    } const cases[] = {
        {kGroups, u"create text(band=header.1 name=t text=\"x\"" + kBox + u")", u"t.band", "header.1"},
        {kGroups, u"create text(band=trailer.2 name=t text=\"x\"" + kBox + u")", u"t.band", "trailer.2"},
        {uR"(table(column=(type=long name="my col" dbname="a")) column(id=1)" + kBox + u")", u"", u"#1.name", "my col"},
        {kTable + text, u"t.x=\"\" t.color=\"\"", u"t.x t.color", "1\n5"},
        {kTable + u"text(band=detail name=t text=\"x\"" + kBox + u")", u"t.text=\"\"", u"rowframe.syntax", "text=\"\""},
        {kTable, u"rowframe.print.scale=40000", u"rowframe.print.scale", "0"},
        {u"table(" + kA + u"updatewhere=-1 filter(=\"a>''\")", u"", u"rowframe.table.updatewhere", "0"},
        {uR"(table(column=(type=datetime name=d dbname="d")) data(10:20:30))", u"", u"rowframe.syntax.data",
         "data(1900-01-01 10:20:30:000000,) "},
        {kTable + text + u"compute(band=detail name=f expression=\"b+1\"" + kBox + u")", u"table(" + kA + u")",
         u"rowframe.visualobjects", "t"},
        {u"rowframe(processing=1)" + kTable + u"text(band=header name=t text=\"x\"" + kBox + u") column(id=2" + kBox +
             uR"() column(id=1 x="50" y="2" width="30" height="40"))",
         u"table(" + kA + u")", u"rowframe.visualobjects", "a"},
        {kTable + u"viewport3d(pages.width=77)", u"", u"evaluate(\"v3dgetpagewidth()\",1)", "77"},
        {u"rowframe(units=1)" + kTable + u"button(band=detail name=o defaultpicture=yes action=\"15\"" + kBox + u")",
         u"o.originalsize=yes", u"o.width", "21"},
        {kGroups + u"tree() text(band=header.1 name=t text=\"x\"" + kBox + u")", u"", u"t.band", "tree.level.1"},
        {u"table(column=(type=char(9) name=a dbname=\"a\" values=\"x//y\t1/z/\"))", u"", u"rowframe.syntax", "z/\""},
        {u"table(" + kA + u"sort=\"nosuch\")", u"", u"rowframe.syntax", "sort=\"nosuch A\""},
        {kTable, u"rowframe.table.sort=\" \"", u"rowframe.table.sort", " "},
        {u"rowframe(processing=2)" + kTable, u"", u"rowframe.syntax", "label.name=\"\""},
        {kTable + u"tree(selectnodebymouse=no)", u"", u"rowframe.syntax", "rtollayout=no"},
        {u"table(" + kB + u"filter=\"b>1\")", u"rowframe.table.filter=", u"rowframe.table.filter", "b>1"},
        {kTable + u"column(id=1" + kBox + u")", u"a.ddlb.autofill=yes", u"a.name", "a", true},
        {kTable + u"import.xml(tracefile=\"f\")", u"rowframe.import.xml.tracefile=", u"rowframe.import.xml.tracefile",
         "", true},
        {kTable, u"rowframe.export.pdf.nativepdf.useprintspec=true", u"rowframe.export.pdf.nativepdf.useprintspec", "!",
         true},
        {kTable + u"export.pdf(nativepdf.author=\"a\") export.pdf(method=2)", u"",
         u"rowframe.export.pdf.nativepdf.author", "a"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(ShrToUtf8(test.definition + u" / " + test.request));
        const HostedReport host((u"release 25; " + test.definition).c_str());
        if (!host.instance)
            continue;
        EXPECT_EQ(host.modify(test.request.c_str()).empty(), !test.isRefused);
        if (test.question == u"rowframe.syntax")
            EXPECT_THAT(host.describe(test.question.c_str()), testing::HasSubstr(test.answer));
        else
            EXPECT_EQ(host.describe(test.question.c_str()), test.answer);
        EXPECT_EQ(roundTrip(*host.instance), "");
    }
}

TEST(DefinitionEdges, EveryAttributeSurvivesAwkwardValues) {
    const std::pair<Text, Text> subjects[] = {
        {u"rowframe", u""},
        {u"o", u"text(band=detail name=o text=\"x\"" + kBox + u")"},
        {u"o", u"compute(band=detail name=o expression=\"b\"" + kBox + u")"},
        {u"o", u"column(band=detail name=o id=1" + kBox + u")"},
        {u"o", u"button(band=detail name=o" + kBox + u")"},
        {u"o", u"roundrectangle(band=detail name=o" + kBox + u")"},
        {u"o", u"bitmap(band=detail name=o filename=\"f\"" + kBox + u")"},
        {u"o", uR"(line(band=detail name=o x1="1" y1="2" x2="3" y2="4"))"},
    };
    for (const auto& [name, statement] : subjects) {
        const Text definition = u"release 25; " + kTable + statement;
        Text error;
        const auto plain = rfCompile(definition, error);
        ASSERT_TRUE(plain) << ShrToUtf8(statement);
        const RFObject* object = plain->report.get();
        if (!statement.empty())
            object = plain->report->FindObjectByName(name);
        object->attributes().forEachAttribute(
            [&, &name = name, &statement = statement](std::u16string_view attribute, const RFAttribute& row) {
                for (const char16_t* value : {u"\"\"", u"-1", u"40000", u"\"a ~\"b\""}) {
                    if (!row.modifiable)
                        return;
                    const auto instance = rfCompile(definition, error);
                    const Text request = name + u"." + Text(attribute) + u"=" + value;
                    rfInstanceModify(*instance, request);
                    EXPECT_EQ(roundTrip(*instance), "") << ShrToUtf8(statement.substr(0, 8) + u" " + request);
                }
            });
    }
}

const Text kRows = u"release 25; rowframe(units=1) detail(height=20) footer(height=20) table(" + kB + u") ";

Text field(int number, const Text& expression) {
    return u"compute(band=detail name=c" + ShrIntegerText(number) + u" expression=\"" + expression + u"\"" + kBox +
           u")";
}

TEST(DefinitionEdges, ADataStoreHasTheHeightItIsGiven) {
    const HostedReport host((kRows + u"data(1,2,3,4,5,6,7,8,9,10,11,12)").c_str());
    EXPECT_EQ(host.modify(u"rowframe.datastoreheight=120"), "");
    EXPECT_EQ(host.describe(u"rowframe.lastrowonpage"), "5");
    EXPECT_THAT(host.describe(u"rowframe.storagefull"),
                testing::MatchesRegex("Total:[1-9].*,Count:.*,Alloc:.*,Free:0"));
}

TEST(DefinitionEdges, TotalsOfThePageFollowTheItems) {
    const HostedReport host((kRows + field(0, u"sum(b for page)") + u"data(1,2,3)").c_str());
    const int16_t total = rfGetColumnNumber(host.window, u"c0");
    EXPECT_EQ(host.item(1, total), "6");
    const int32_t ten = 10;
    rfSetItemLong(host.window, 1, 1, &ten);
    EXPECT_EQ(host.item(1, total), "15");
}

TEST(DefinitionEdges, QuestionsAboutPagesLayTheRowsOut) {
    const std::pair<Text, std::string> cases[] = {{u"sum(b for page)", "15"}, {u"pagecount()", "3"}, {u"c0 + 1", "4"}};
    for (const auto& [expression, answer] : cases) {
        const HostedReport host((kRows + field(0, u"page()") + u"data(1,2,3,4,5,6,7,8,9,10,11,12)").c_str());
        host.modify(u"rowframe.datastoreheight=120");
        EXPECT_EQ(host.describe((u"evaluate(\"" + expression + u"\",12)").c_str()), answer);
    }
}

TEST(DefinitionEdges, SortKeysSeeNoOtherRow) {
    const HostedReport host((kRows + u"data(3,1,2)").c_str());
    host.modify(u"rowframe.table.sort=\"b[1] a\"");
    host.instance->report->Sort();
    EXPECT_EQ(host.rows(), "3 1 2");
}

TEST(DefinitionEdges, WhatIsNoNumberIsRefused) {
    const HostedReport host(uR"(release 25; table(column=(type=number name=n dbname="n")) data(1))");
    for (const double value : {double(NAN), double(INFINITY), DBL_MAX})
        EXPECT_EQ(rfSetItemDouble(host.window, 1, 1, &value), RF_WRONG_TYPE);
    EXPECT_EQ(host.rows(), "1");
}

TEST(DefinitionEdges, AVarianceThatOverflowsIsNull) {
    const HostedReport host((uR"(release 25; table(column=(type=decimal(0) name=d dbname="d")) )" +
                             field(0, u"if(isnull(var(d for all)), 'null', 'some')") +
                             u"data(100000000000000000000000, 900000000000000000000000)")
                                .c_str());
    EXPECT_EQ(host.describe(u"evaluate(\"c0\",1)"), "null");
}

TEST(DefinitionEdges, AFieldIsEvaluatedOnceForARow) {
    Text fields = field(0, u"b");
    for (int i = 1; i <= 60; ++i)
        fields += field(i, u"c" + ShrIntegerText(i - 1) + u"*2-c" + ShrIntegerText(i - 1));
    const HostedReport host((kRows + fields + u"data(3,4)").c_str());
    EXPECT_EQ(host.describe(u"evaluate(\"c60\",1) evaluate(\"sum(c60 for all)\",1)"), "3\n7");
}

TEST(DefinitionEdges, TheDeepestExpressionsFitASmallStack) {
    const auto work = [](void*) -> void* {
        const auto nested = [](const Text& open, int levels, const Text& inside) {
            Text text;
            for (int i = 0; i < levels; ++i)
                text += open;
            return text + inside + Text(size_t(levels), u')');
        };
        Text fields = field(0, u"b");
        for (int i = 1; i <= 30; ++i)
            fields += field(i, nested(u"abs(", 240, u"c" + ShrIntegerText(i - 1)));
        Text error;
        const auto instance = rfCompile(kRows + fields + u"data(3)", error);
        EXPECT_EQ(ShrToUtf8(rfInstanceDescribe(*instance, u"evaluate(\"c5\",1)")), "3");
        rfInstanceDescribe(*instance, u"evaluate(\"c30\",1)");
        EXPECT_TRUE(rfInstanceModify(*instance, u"c0.expression=\"" + nested(u"abs(", 5000, u"b") + u"\""));
        return nullptr;
    };
#if defined(__SANITIZE_ADDRESS__)
    constexpr size_t kStack = 8 << 20; // the sanitizer puts guards around every local
#else
    constexpr size_t kStack = 1 << 20;
#endif
    pthread_attr_t settings;
    pthread_attr_init(&settings);
    pthread_attr_setstacksize(&settings, kStack);
    pthread_t thread;
    ASSERT_EQ(pthread_create(&thread, &settings, work, nullptr), 0);
    pthread_join(thread, nullptr);
    pthread_attr_destroy(&settings);
}

} // namespace
