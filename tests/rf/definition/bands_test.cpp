/*
 * Compiles small reports and checks how their bands and groups are stored, written back, described
 * and modified. CompiledReport puts its first string before a table of two columns and its second
 * behind it. Statements about groups go into the second string, because their by lists refer to
 * columns of that table. A request then runs against the compiled report, and its outcome is read
 * through describe, written, effects or rest.
 */
#include "tests/rf/definition/compiled_report.h"

namespace {

// Keeps the stored order and sorts nothing, so comparing the result with 0, 1, 2 checks the order
// as well as the numbers.
std::vector<int> headerIndexes(RFRowframe& report) {
    std::vector<int> indexes;
    for (const auto& header : report.headers)
        indexes.push_back(header->index);
    return indexes;
}

} // namespace

TEST(Bands, HeadersStandInTheOrderOfTheirNumbers) {
    // The number in the text is one more than the index: header[3] comes first here and still ends
    // at index 2. The header without a number is the first one, and it is written as header[1]
    // because there are several.
    CompiledReport report("header[3](height=30) header(height=10 color=\"255\") header[2](height=20)");
    ASSERT_TRUE(report) << report.error;
    EXPECT_EQ(headerIndexes(report.report()), (std::vector{0, 1, 2}));
    EXPECT_EQ(report.describe("header[2].height"), "20");
    EXPECT_EQ(report.describe("header[3].height"), "30");
    EXPECT_EQ(report.describe("header[4].height"), "?!");
    EXPECT_EQ(report.written(*report.report().headers[0]), "header[1](height=10 color=\"255\" )\r\n");
    EXPECT_EQ(report.written(*report.report().headers[1]), "header[2](height=20 )\r\n");
}

TEST(Bands, ASecondHeaderStatementStartsAgain) {
    // Nothing of the first statement survives, neither its color nor its autosize. A single header
    // is written without a number.
    CompiledReport report("header(height=10 color=\"255\" height.autosize=yes) header(height=12)");
    ASSERT_TRUE(report) << report.error;
    EXPECT_EQ(report.written(*report.report().headers[0]), "header(height=12 )\r\n");
}

TEST(Bands, StatementsOfThePresentation) {
    // Which properties a band takes depends on the processing of the rowframe: text in the detail
    // compiles with processing=7 and fails without it, while height.autosize fails there. The
    // rowframe statement stands before the band in each of those cases.
    struct {
        const char* statements;
        bool compiles;
    } cases[] = {
        {"detail(height=-5)", true},
        {"detail(height=(7))", true},
        {"detail(height=tall)", false},
        {"detail(height 5)", false},
        {"detail(hight=5)", false},
        {"detail(height.autosize=maybe)", false},
        {"detail(text=\"x\")", false},
        {"detail[2](height=5)", false},
        {"summary(text=\"x\")", false},
        {"rowframe(processing=7) detail(height=5 text=\"x\")", true},
        {"rowframe(processing=7) detail(text=)", false},
        {"rowframe(processing=7) detail(height.autosize=yes)", false},
        {"rowframe(processing=7) header(pointer=\"x\")", false},
        {"rowframe(processing=7) footer(color=\"255\")", false},
        {"rowframe(processing=7) summary(pointer=\"x\" height=3)", true},
        {"rowframe(processing=7) summary(height.autosize=yes)", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(bool(CompiledReport(c.statements)), c.compiles) << c.statements;
}

TEST(Bands, Requests) {
    CompiledReport report("detail(height=50 gradient.scale=\"30\" pointer=\"hand.cur\")");
    ASSERT_TRUE(report) << report.error;
    EXPECT_TRUE(report.instance->tracksPointer);
    // The changes run in order on one report, so a later answer builds on the earlier ones. The
    // height stays 60 after -1 and "tall", although both requests succeed; only the request
    // without an equals sign fails. A negative height is thus refused here, while the statement
    // detail(height=-5) compiles.
    report.expectAnswers({
        {"detail.height = 60", true, "detail.height", "60"},
        {"detail.height = -1", true, "detail.height", "60"}, // refused without an error
        {"detail.height = tall", true, "detail.height", "60"},
        {"detail.height 70", false, "detail.height", "60"},
        {"detail.height.autosize = yes", true, "detail.height.autosize", "yes"},
        {"detail.height.autosize = 1", false, "detail.height.autosize", "yes"},
        {"detail.color = 255", true, "detail.color", "255"},
        {"detail.mode = 1", false, "detail.mode", "?!"},
        {"detail.text = \"x\"", true, "detail.text", ""},
        {"detail.pointer = \"wait.cur\"", true, "detail.pointer", "wait.cur"},
        {"summary.text = \"x\"", false, "summary.text", "?!"},
        {"footer.transparency = 5", true, "summary.transparency", "?"},
    });
    // The order of the properties is fixed and does not follow the order of the requests.
    EXPECT_EQ(report.written(*report.report().detail),
              "detail(height=60 color=\"255\" gradient.scale=\"30\" pointer=\"wait.cur\" height.autosize=yes )\r\n");
}

TEST(Bands, ImpossibleHeightsLeaveTheNextStatementAlone) {
    CompiledReport report("");
    // The word that is no height is consumed and nothing behind it, so the caller can go on with
    // the next request. In the second request the value is missing altogether, and no effect may
    // be reported.
    ASSERT_TRUE(report.modify("detail.height = tall detail.color=1"));
    EXPECT_EQ(report.rest, " detail.color=1");
    ASSERT_TRUE(report.modify("detail.height = detail.color=1"));
    EXPECT_TRUE(report.effects.word() == 0);
}

TEST(Bands, References) {
    CompiledReport report("header[2](height=5)", "group(level=4 by=(1)) group(level=2 by=(2))");
    ASSERT_TRUE(report) << report.error;
    RFRowframe& frame = report.report();
    auto band = [&](const char16_t* text, bool isModifying) {
        RFCompileContext compiling(*report.instance, text);
        RFModifyContext modifying(*report.instance, text);
        return rfSyntaxParseBandRef(isModifying ? modifying : compiling);
    };
    // Names are matched without regard to case. Only header[2] is declared, and it still stands at
    // index 1 and not at index 0.
    EXPECT_EQ(band(u"Detail", false), frame.detail.get());
    EXPECT_EQ(band(u"header", false), frame.headers[0].get());
    EXPECT_EQ(band(u"header[2]", false), frame.headers[1].get());
    EXPECT_EQ(band(u"header[3]", false), nullptr);
    EXPECT_EQ(band(u"detail[1]", false), nullptr);
    EXPECT_EQ(band(u"middle", false), nullptr);
    // Group bands are numbered by position after sorting, not by the level in the text: level 2
    // becomes group 1 and level 4 becomes group 2, so there is no trailer.3.
    EXPECT_EQ(band(u"header.1", true), &frame.groups[0]->header);
    EXPECT_EQ(band(u"trailer.2", true), &frame.groups[1]->trailer);
    EXPECT_EQ(band(u"trailer.3", true), nullptr);

    // The null check has to come before the first reference to the background. Later references
    // must return the same band and not a new one.
    EXPECT_EQ(frame.background, nullptr);
    RFBand* background = band(u"background", false);
    EXPECT_EQ(background, frame.background.get());
    EXPECT_EQ(band(u"background", true), background);
}

TEST(Groups, StatementsAndOrder) {
    // Levels only give the order: 3 and 5 become 1 and 2. Column numbers in the by list are
    // written as names, so by=(1, 2) turns into "name" "city", and a sort without a direction gets
    // an A. A height that was not given is written as 0.
    CompiledReport report("", "group(level=5 by=(\"left(name, 1)\" 2) header.height=20 header.color=\"255\" "
                              "trailer.pointer=\"hand.cur\" sort=\"city\" newpage=yes) "
                              "group(by=(1, 2) level=3 header.suppress=yes sort=\"name D\")");
    ASSERT_TRUE(report) << report.error;
    const auto& groups = report.report().groups;
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(report.written(*groups[0]), "group(level=1 header.height=0 trailer.height=0 header.suppress=yes "
                                          "by=(\"name\" \"city\" ) sort=\"name D\" )\r\n");
    EXPECT_EQ(report.written(*groups[1]),
              "group(level=2 header.height=20 trailer.height=0 by=(\"left(name, 1)\" \"city\" ) header.color=\"255\" "
              "trailer.pointer=\"hand.cur\" sort=\"city A\" newpage=yes )\r\n");

    // The table has two columns, so the numbers 0 and 3 in a by list both refer to nothing.
    for (const char* wrong :
         {"group(level=1)", "group(by=(1))", "group(level=0 by=(1))", "group(level=1 by=())", "group(level=1 by=(0))",
          "group(level=1 by=(3))", "group(level=1 by=(1) header.mode=\"1\")"})
        EXPECT_FALSE(CompiledReport("", wrong)) << wrong;
    EXPECT_FALSE(CompiledReport("group(level=1 by=(1))")) << "the table comes first";
}

TEST(Groups, Requests) {
    CompiledReport report("", "group(level=1 by=(1)) group(level=2 by=(2) header.height=20)");
    ASSERT_TRUE(report) << report.error;
    EXPECT_EQ(report.describe("header.2.height"), "20");
    EXPECT_EQ(report.describe("header.0.height"), "0");
    EXPECT_EQ(report.describe("header.3.height"), "?!");
    EXPECT_EQ(report.describe("header.1.mode"), "");
    EXPECT_EQ(report.describe("trailer.1.newpage"), "?!");
    // Unlike the detail band, a group header takes a negative height from a request.
    EXPECT_TRUE(report.modify("header.2.height = -3"));
    EXPECT_EQ(report.describe("header.2.height"), "-3");
    EXPECT_TRUE(report.modify("trailer.1.color = 255"));
    EXPECT_EQ(report.describe("trailer.1.color"), "255");
    // Header and trailer of one group keep separate colors, so setting the trailer's leaves this
    // one unset.
    EXPECT_EQ(report.describe("header.1.color"), "?");
    EXPECT_FALSE(report.modify("header.1.level = 3"));
}
