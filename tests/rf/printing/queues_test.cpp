// Reports on real print queues: what comes out is what was asked for, or somebody is told.
#include "platform/printing/printers.h"
#include "resources/dialogs/tables.h"
#include "rf/engine/render/layout/label_layout.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/output/print/print_request.h"
#include "runtime/reason.h"
#include "tests/rf/definition/compiled_report.h"
#include "tests/rf/host/hosted_report.h"
#include "tests/support/print_server.h"
#include "tests/support/scripted_user.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstdio>
#include <unistd.h>

namespace {
using testing::HasSubstr;
using testing::Not;

// Runs a shell command and returns its standard output. The bytes are appended by count, not as a
// C string, so zero bytes survive; the chart test reads a binary picture this way.
std::string outputOf(const std::string& command) {
    std::string output;
    FILE* pipe = popen(command.c_str(), "r");
    char buffer[4096];
    for (size_t count; (count = fread(buffer, 1, sizeof buffer, pipe)) > 0;)
        output.append(buffer, count);
    pclose(pipe);
    return output;
}

// One word of a printed page, placed by the left and upper edge of its box.
struct Word {
    double x, y; // in points from the corner of the paper
    std::string text;
};
using Page = std::vector<Word>;

// Reads a PDF back through pdftotext, whose -bbox output has a line for each page and each word. A
// page line opens a new entry and the word lines after it go into that entry, so a blank sheet
// stays in the result as an empty page.
std::vector<Page> pagesOf(const std::filesystem::path& pdf) {
    std::vector<Page> pages;
    std::istringstream lines(outputOf("pdftotext -bbox " + pdf.string() + " - 2>/dev/null"));
    for (std::string line; std::getline(lines, line);) {
        if (line.find("<page ") != line.npos)
            pages.emplace_back();
        Word word = {};
        char text[100] = {};
        // The two starred fields are read and dropped, and sscanf does not count them, so a word
        // line gives 3. The text ends at the closing tag or after 99 characters, which leaves room
        // in the buffer for the final zero.
        if (std::sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%*f\" yMax=\"%*f\">%99[^<]", &word.x,
                        &word.y, text) == 3) {
            word.text = text;
            pages.back().push_back(word);
        }
    }
    return pages;
}

// The first word of each page
std::string summaryOf(const std::vector<Page>& pages) {
    std::string summary;
    // A blank page becomes "-", so that sheets left empty on purpose can be expected too: three
    // pages with p1, nothing and p2 give "p1 - p2".
    for (const Page& page : pages)
        summary += (summary.empty() ? "" : " ") + (page.empty() ? "-" : page.front().text);
    return summary;
}

// Compares words in the order in which pdftotext lists them. The sizes are asserted before
// anything is indexed; such a failure leaves this function but not the test that called it.
void expectSamePages(const std::vector<Page>& printed, const std::vector<Page>& expected, const std::string& where) {
    // There are 72 points to an inch of 25.4 mm, so this is about 1.42 points.
    constexpr double kHalfMillimetre = 0.5 / 25.4 * 72;
    ASSERT_EQ(printed.size(), expected.size()) << where;
    for (size_t page = 0; page < expected.size(); ++page) {
        ASSERT_EQ(printed[page].size(), expected[page].size()) << where << ", page " << page + 1;
        for (size_t i = 0; i < expected[page].size(); ++i) {
            const Word &word = printed[page][i], &other = expected[page][i];
            EXPECT_EQ(word.text, other.text) << where << ", page " << page + 1;
            EXPECT_LT(std::hypot(word.x - other.x, word.y - other.y), kHalfMillimetre)
                << where << ", page " << page + 1 << ": " << word.text;
        }
    }
}

// Rows of which 100 take three pages, with their page number in front.
struct Report : CompiledReport {
    // With units=3 a length of 1500 is 15 mm. An A4 page of 29700 less two margins of 1500 and a
    // header of 700 leaves 26000, room for 41 rows of 623, so 100 rows fall into 41, 41 and 18.
    // The settings come after print.paper.size=9 so that a test can name another size. Changing a
    // height here moves the page breaks that several tests count on.
    explicit Report(const std::string& settings, int rows = 100, const std::string& margins = "1500")
        : CompiledReport("rowframe(units=3 print.margin.left=" + margins + " print.margin.top=" + margins +
                             " print.margin.right=" + margins + " print.margin.bottom=" + margins +
                             " print.paper.size=9 " + settings +
                             ") header(height=700) detail(height=623) export.pdf(method=2 nativepdf.customsize=4)",
                         "compute(band=header x=\"0\" y=\"0\" width=\"3000\" height=\"500\" font.height=\"-10\" "
                         "font.face=\"Arial\""
                         " expression=\"'p' + page()\") "
                         "compute(band=detail x=\"0\" y=\"50\" width=\"3000\" height=\"500\" font.height=\"-10\" "
                         "font.face=\"Arial\""
                         " expression=\"'Row ' + getrow()\") "
                         "compute(band=detail x=\"8000\" y=\"50\" width=\"3000\" height=\"500\" font.height=\"-10\" "
                         "font.face=\"Arial\""
                         " alignment=\"1\" format=\"#,##0.00\" expression=\"getrow() * 1234.5\")") {
        // An EXPECT, because the fatal assertions of googletest return from their function and
        // cannot be used in a constructor.
        EXPECT_TRUE(*this) << error;
        for (int row = 0; row < rows; ++row)
            instance->columns->primary.NewRow();
    }

    // Exports the report and reads the pages back, as a measure for what the queues print. The
    // file has a fixed name in the temporary folder and is deleted once it has been read.
    std::vector<Page> inPdf() {
        const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "rowframe_queues.pdf";
        EXPECT_TRUE(rfPdfSaveAs(*instance, file.u16string()));
        const std::vector<Page> pages = pagesOf(file);
        std::filesystem::remove(file);
        return pages;
    }
    // Why nothing is printed; empty when something is.
    std::string print() {
        // Opened before Print, so that a reason given during the call is there to be asked for
        // afterwards. The text "no reason" shows up when a print fails without giving one.
        const ShrReasonScope call;
        return report().Print({}) ? "" : "failed: " + ShrToUtf8(call.reason(u"no reason"));
    }
};

class Queues : public testing::Test {
protected:
    // All tests share this server. A test therefore has to fetch the jobs it sends and undo what
    // it changes, or a later one finds a queue that is not idle or a printer it does not expect.
    PrintServer& server = PrintServer::instance();

    // The space at the end lets further settings be appended directly.
    static std::string on(const std::string& queue) { return "print.printername=\"" + queue + "\" "; }
};

TEST_F(Queues, GetThePagesOfThePdf) {
    const std::vector<Page> expected = Report("").inPdf();
    ASSERT_EQ(summaryOf(expected), "p1 p2 p3");
    // The three queues differ in what they can do, but words may not move by half a millimetre
    // between them and the exported PDF.
    for (const std::string queue : {"Desk", "Hall", "Lobby"}) {
        Report report(on(queue));
        ASSERT_EQ(report.print(), "");
        expectSamePages(pagesOf(server.nextJob(queue).pdf), expected, queue);
    }
}

TEST_F(Queues, BeginEachCopyOnASheetOfItsOwn) {
    struct Case {
        std::string settings;
        const char *queue, *pages, *options;
    };
    // Three pages on both sides fill one sheet and the front of a second. The second copy would
    // start on the back of p3, so a blank page goes in between; with the range "1-2" the copy ends
    // on a back and needs none. Collated copies are all in the document, which is why the job says
    // copies=1. The space after the digit keeps copies=10 from matching.
    const Case cases[] = {
        {"print.copies=2", "Desk", "p1 p2 p3 p1 p2 p3", "copies=1 "},
        {"print.copies=2", "Hall", "p1 p2 p3 - p1 p2 p3", "copies=1 "}, // which prints on both sides
        {"print.copies=2 print.duplex=1", "Hall", "p1 p2 p3 p1 p2 p3", "Duplex=None"},
        {"print.copies=2 print.duplex=2", "Lobby", "p1 p2 p3 - p1 p2 p3", "two-sided-short-edge"},
        {"print.copies=2 print.duplex=3 print.page.range=\"1-2\"", "Hall", "p1 p2 p1 p2", "Duplex=DuplexNoTumble"},
        {"print.copies=2 print.collate=no", "Hall", "p1 p2 p3", "copies=2 "}, // sheet by sheet
        // On the backs of "p1 p3 p1 p3", which somebody has turned
        {"print.copies=2 print.duplex=1 print.page.rangeinclude=1", "Hall", "p2 - p2", "copies=1 "},
    };
    // In the last case p3 has no page for its back, so a blank sheet passes in its place before
    // the second p2. After the last p2 nothing follows that would need one.
    for (const Case& test : cases) {
        Report report(on(test.queue) + test.settings);
        ASSERT_EQ(report.print(), "") << test.settings;
        const PrintedJob job = server.nextJob(test.queue);
        EXPECT_EQ(summaryOf(pagesOf(job.pdf)), test.pages) << test.queue << " " << test.settings;
        EXPECT_THAT(job.options, HasSubstr(test.options)) << test.queue << " " << test.settings;
    }
    const std::filesystem::path file = std::filesystem::path(testing::TempDir()) / "rowframe_copies.pdf";
    std::filesystem::remove(file);
    Report report("print.copies=2 print.collate=no print.filename=\"" + file.string() + "\"");
    ASSERT_EQ(report.print(), "");
    // A file has no printer behind it to repeat sheets, so uncollated copies are written out page
    // by page.
    EXPECT_EQ(summaryOf(pagesOf(file)), "p1 p1 p2 p2 p3 p3");
    std::filesystem::remove(file);
}

// Nobody gets another one's letter on the back of theirs.
TEST_F(Queues, GiveEachReaderPaperOfTheirOwn) {
    // These parts of a definition are joined in different ways below. The group starts a new page
    // for each name, and resetpagecount=yes, added by some cases, is what makes a name a reader
    // with sheets of their own.
    const std::string invoices = "group(level=1 by=(\"name\") header.height=0 trailer.height=0 newpage=yes ";
    const std::string line = "compute(band=detail name=who x=\"0\" y=\"0\" width=\"3000\" height=\"500\" "
                             "font.face=\"Arial\" font.height=\"-10\" expression=\"name + city\") ";
    // The settings of a case close the bracket of rowframe themselves and leave that of detail
    // open; the ")" which follows them in the loop closes it.
    const std::string letters = "processing=7) detail(text=\"{\\rtf1{\\field{\\*\\fldinst MERGEFIELD who}}}\"";
    struct Case {
        std::string settings, behind, pages;
    };
    // A detail of 150 mm leaves room for one row on a page. Ann has both sides of a sheet, Bob one
    // side, so a blank page keeps Cid1 off his back. The page range counts without such blanks: 2
    // is Ann3, 4 and 5 are Cid1 and Cid2. With processing=7 each row is a letter of its own, so
    // even the two for Ann are kept apart.
    const Case cases[] = {
        {") detail(height=15000", line + invoices + "resetpagecount=yes)", "Ann1 Ann3 Bob1 - Cid1 Cid2"},
        {") detail(height=15000", line + invoices + ")", "Ann1 Ann3 Bob1 Cid1 Cid2"},
        {"print.page.range=\"2,4-5\") detail(height=15000", line + invoices + "resetpagecount=yes)",
         "Ann3 - Cid1 Cid2"},
        {letters, line, "Ann1 - Ann3 - Bob1 - Cid1 - Cid2"},
        // Odd pages, then even ones on the back of the same sheets
        {"print.duplex=1 print.page.rangeinclude=2) detail(height=15000", line + invoices + "resetpagecount=yes)",
         "Ann1 Bob1 Cid1"},
        {"print.duplex=1 print.page.rangeinclude=1) detail(height=15000", line + invoices + "resetpagecount=yes)",
         "Ann3 - Cid2"},
    };
    // In the last two cases front and back are counted by reader, not through the report: Cid1 is
    // the fourth page and still a front. Bob has no back, so a blank holds his place and Cid2
    // meets the sheet of Cid1.
    for (const Case& test : cases) {
        const HostedReport report(
            ShrFromUtf8("release 25; rowframe(units=3 print.paper.size=9 print.margin.left=1500 print.margin.top=1500 "
                        "print.margin.bottom=1500 " +
                        on("Hall") + test.settings + ")" + kTwoColumns + test.behind +
                        "data(\"Ann\", 1, \"Ann\", 3, \"Bob\", 1, \"Cid\", 1, \"Cid\", 2)"));
        ASSERT_TRUE(report.instance->report->Print({}));
        EXPECT_EQ(summaryOf(pagesOf(server.nextJob("Hall").pdf)), test.pages) << test.settings << test.behind;
    }
}

TEST_F(Queues, AreAskedByTheirOwnNames) {
    struct Case {
        const char *settings, *queue, *options;
    };
    // Small tray numbers are matched to what the queue calls its trays, while numbers from 256 on
    // count its own list: Auto is 256, so 258 is 2Tray. A custom size that is a known paper goes
    // by its name, as 148 x 210 mm does with A5, and another one is spelled out in millimetres.
    const Case cases[] = {
        {"print.paper.source=1", "Hall", "InputSlot=Main"},
        {"print.paper.source=2", "Hall", "InputSlot=2Tray"},
        {"print.paper.source=4", "Hall", "InputSlot=Bypass"},
        {"print.paper.source=258", "Hall", "InputSlot=2Tray"},
        {"print.paper.source=1", "Desk", "PageSize=A4"}, // its only tray
        {"print.paper.size=11", "Hall", "PageSize=A5"},
        {"print.color=2", "Hall", "ColorModel=Gray"},
        {"print.paper.size=256 print.custompage.width=148 print.custompage.length=210", "Desk", "PageSize=A5"},
        {"print.paper.size=256 print.custompage.width=100 print.custompage.length=150", "Desk", "Custom.100x150mm"},
    };
    for (const Case& test : cases) {
        Report report(on(test.queue) + test.settings, 1);
        ASSERT_EQ(report.print(), "") << test.settings;
        EXPECT_THAT(server.nextJob(test.queue).options, HasSubstr(test.options)) << test.settings;
    }
}

// A sheet of labels has no margins, and its labels do not move for a border that the printer cannot reach.
TEST_F(Queues, MeetTheStickersOfALabelSheet) {
    // Three labels of 70 mm across fill the 210 mm of A4 and eight of 37 mm take 296 of its 297
    // mm. The 24 rows are thus exactly one sheet.
    const std::string labels = "processing=2 label.width=7000 label.height=3700 label.columns=3 label.rows=8 ";
    const std::vector<Page> expected = Report(labels + "label.sheet=yes ", 24, "0").inPdf();
    ASSERT_EQ(expected.size(), 1u);
    // The stickers must be met with either setting, since the paper is a whole A4 sheet in both
    // cases.
    for (const char* sheet : {"yes", "no"}) {
        Report report(on("Desk") + labels + "label.sheet=" + sheet, 24, "0");
        ASSERT_EQ(report.print(), "");
        const PrintedJob job = server.nextJob("Desk");
        EXPECT_THAT(job.options, HasSubstr("PageSize=A4"));
        expectSamePages(pagesOf(job.pdf), expected, sheet);
    }
}

TEST_F(Queues, EndEveryJobInPaperOrASentence) {
    // The print server shows root alone the printers that are denied to them.
    const std::string denied = geteuid() == 0 ? "Not allowed to print." : "There is no printer \"Hall\".";
    // The before and after fields are shell commands for the print server. The second puts right
    // what the first has changed.
    struct Case {
        std::string before, settings, reason, after;
    };
    const Case cases[] = {
        {"cupsreject Hall", on("Hall"), "\"Hall\" did not take the report: Destination \"Hall\" is not accepting jobs.",
         "cupsaccept Hall"},
        {"lpadmin -p Hall -u deny:$(id -un)", on("Hall"), denied, "lpadmin -p Hall -u allow:all"},
        {"cupsdisable -r 'No toner' Hall", on("Hall"), "\"Hall\" is stopped: No toner.", "cupsenable Hall"},
        {"", on("Cellar"), "There is no printer \"Cellar\".", ""},
        {"", "print.filename=\"/nowhere/report.pdf\" ", "No such file or directory", ""},
        {"", on("Hall") + "print.paper.source=3", "has no tray 3. It has 256 Auto, 257 Main, 258 2Tray, 259 Bypass.",
         ""},
        {"", on("Desk") + "print.paper.source=2", "has no tray 2.", ""},
        {"", on("Desk") + "print.duplex=3", "\"Desk\" prints on one side only.", ""},
        {"", on("Desk") + "print.color=1", "\"Desk\" has no colours.", ""},
        {"", on("Desk") + "print.paper.size=8", "\"Desk\" has no paper of 297 x 420 mm.", ""},
        {"", on("Desk") + "print.paper.size=256 print.custompage.width=50 print.custompage.length=25",
         "\"Desk\" has no paper of 50 x 25 mm.", ""},
        {"", on("Desk") + "print.paper.size=9 processing=2 label.width=8900 label.height=3600 label.rows=1 ",
         "mm. The labels make a strip of that size. With label.sheet=yes they come on whole sheets", ""},
    };
    // No scripted user is at hand here, so a request that the printer cannot meet ends with a
    // reason instead of a question.
    for (const Case& test : cases) {
        if (!test.before.empty())
            server.run(test.before);
        // EXPECT and not ASSERT: a fatal failure would skip the command after it and leave the
        // queue closed for the tests that follow.
        EXPECT_THAT(Report(test.settings, 1).print(), HasSubstr(test.reason));
        if (!test.after.empty())
            server.run(test.after);
    }
    // Making Last the default and then deleting it leaves the server without a default printer. A
    // report that names no printer must then fail and list those there are.
    server.run("lpadmin -p Last -E -v keep:/Last -m raw && lpadmin -d Last && lpadmin -x Last");
    EXPECT_THAT(Report("", 1).print(), HasSubstr("There are Desk, Hall, Lobby"));
    server.run("lpadmin -d Desk");
    EXPECT_EQ(Report("", 1).print(), "");
    // Takes the one job that was meant to go through, so that the check below finds a job only if
    // a refused report has left one.
    server.nextJob("Desk");
    for (const char* queue : {"Desk", "Hall", "Lobby"})
        EXPECT_TRUE(server.isIdle(queue)) << queue;
}

// Its greys could not be told apart.
TEST_F(Queues, WithoutColoursGetHatchedCharts) {
    // Prints a chart, turns the page into a grey picture and counts the dots that are neither
    // black nor white. Smoothing is switched off, because soft edges would add greys of their own.
    const auto greysOn = [&](const std::string& queue, const std::string& settings) {
        CompiledReport report("rowframe(units=1 " + on(queue) + settings + ") summary(height=400)",
                              "data(\"Ann\", 3, \"Bob\", 5) graph(band=summary name=chart graphtype=\"2\" x=\"0\" "
                              "y=\"0\" width=\"400\" height=\"400\" category=\"name\" values=\"city\")");
        EXPECT_TRUE(report) << report.error;
        EXPECT_TRUE(report.report().Print({}));
        const std::string picture =
            outputOf("pdftoppm -r 72 -gray -aa no -aaVector no " + server.nextJob(queue).pdf.string());
        // The first 20 bytes hold the text header of the picture and perhaps a few dots of the
        // upper edge, which do not matter to the count.
        return std::ranges::count_if(picture.substr(20), [](char dot) { return dot != '\0' && dot != '\xFF'; });
    };
    // Desk has no colours and Hall is told not to use them, so both get black hatching on white.
    // Hall with its colours shows that the count does find filled areas.
    EXPECT_LT(greysOn("Desk", ""), 10);
    EXPECT_LT(greysOn("Hall", "print.color=2"), 10);
    EXPECT_GT(greysOn("Hall", ""), 1000);
    // With a file name the pages go into that file, so what Desk can do does not count.
    EXPECT_TRUE(cvPrinterMetrics({.printer = u"Desk", .fileName = u"chart.pdf"}).isColor)
        << "which Desk does not print";
}

// Two sizes of one total, in a field that has room for neither
TEST_F(Queues, GetNoNumberThatIsCut) {
    // Prints one right-aligned field and returns its text. The only row is number 1, so the
    // default expression gives 2713621.
    const auto printed = [&](const std::string& width, const std::string& height,
                             const std::string& value = "2713620 + getrow()") {
        CompiledReport report("rowframe(units=1 " + on("Desk") + "print.margin.left=50) detail(height=60)",
                              "compute(band=detail x=\"0\" y=\"0\" width=\"" + width + "\" height=\"" + height +
                                  "\" font.height=\"-10\" font.face=\"Arial\" alignment=\"1\" format=\"#,##0\" "
                                  "expression=\"" +
                                  value + "\")");
        report.instance->columns->primary.NewRow();
        EXPECT_TRUE(report.report().Print({}));
        const std::vector<Page> pages = pagesOf(server.nextJob("Desk").pdf);
        // A number broken over two lines is read as several words and so cannot pass for a whole
        // one.
        return pages.at(0).size() == 1 ? pages[0][0].text : "several words";
    };
    // Width 80 has room as it is, and 45 has it in smaller letters, even where the height would
    // allow a second line. At 30 the number gives way to ###, since part of a number could be
    // taken for another one.
    EXPECT_EQ(printed("80", "20"), "2,713,621");
    EXPECT_EQ(printed("45", "20"), "2,713,621") << "in smaller letters";
    EXPECT_EQ(printed("45", "50"), "2,713,621") << "on one line";
    EXPECT_EQ(printed("30", "20"), "###");
    EXPECT_EQ(printed("45", "20", "string(2713621, '#,##0')"), "2,713,621") << "written as a text";
}

// The dialog offers what a printer can do, by its own names. Another printer changes nothing that the report asks for.
TEST_F(Queues, AreChosenInTheDialog) {
    using namespace printDialog;
    ScriptedUser user;
    Report report(on("Desk"));
    // The steps are handed over before Print is called, because the dialog is open only while that
    // call runs.
    user.inNextDialog([&] {
        EXPECT_THAT(user.entries(printer), testing::ElementsAre("Desk", "Hall", "Lobby", "PDF file"));
        // Desk has a single tray and prints on one side, so there is nothing to choose. Picking
        // Hall must fill the lists anew.
        EXPECT_FALSE(user.isEnabled(tray));
        EXPECT_THAT(user.entries(sides), testing::ElementsAre("As the printer has it", "One side"));
        user.pick(printer, u"Hall");
        EXPECT_THAT(user.entries(tray),
                    testing::ElementsAre("As the printer has it", "Auto", "Main", "2Tray", "Bypass"));
        user.pick(tray, u"2Tray");
        user.click(hasRange);
        user.click(from);
        // Selects the number that is already in the field, so that the 2 replaces it. The end of
        // the range is left alone, which gives p2 and p3.
        user.press("Ctrl+A");
        user.type(u"2");
        user.press("Return");
    });
    EXPECT_TRUE(report.report().Print({.asksUser = true}));
    const PrintedJob job = server.nextJob("Hall");
    EXPECT_EQ(summaryOf(pagesOf(job.pdf)), "p2 p3");
    EXPECT_THAT(job.options, HasSubstr("InputSlot=2Tray"));
    EXPECT_EQ(report.describe("print.paper.size"), "9");
    EXPECT_THAT(user.messages, testing::IsEmpty());
}

TEST_F(Queues, GetThePagesThatAreShown) {
    using namespace printDialog;
    // A page holds 41 rows. Rows 30 to 60 lie on the first two pages and print both whole, while
    // rows 50 to 60 lie on the second alone.
    for (const auto& [first, last, pages] : {std::tuple(0, 20, "p1"), {30, 60, "p1 p2"}, {50, 60, "p2"}}) {
        ScriptedUser user;
        Report report(on("Desk"));
        report.instance->view.firstRow = first, report.instance->view.lastRow = last;
        user.inNextDialog([&] {
            user.click(isShown);
            user.press("Return");
        });
        EXPECT_TRUE(report.report().Print({.asksUser = true}));
        EXPECT_EQ(summaryOf(pagesOf(server.nextJob("Desk").pdf)), pages);
    }
}

TEST_F(Queues, GetNothingOfPagesThatAReportLacks) {
    ScriptedUser user;
    // The report has three pages, so the range 7-9 picks none. That must not reach the queue as an
    // empty job, and the user is told.
    EXPECT_FALSE(Report(on("Desk") + "print.page.range=\"7-9\"").report().Print({}));
    EXPECT_TRUE(server.isIdle("Desk"));
    EXPECT_THAT(user.messages, testing::ElementsAre(HasSubstr("Nothing is printed")));
}

// What users keep for a queue with lpoptions is for jobs that say nothing.
TEST_F(Queues, GetWhatTheReportAsksForWhateverWasSaved) {
    server.run("lpoptions -p Hall -o PageSize=A5 -o media=A5 -o Duplex=DuplexTumble -o ColorModel=RGB");
    struct Case {
        const char *settings, *options;
    };
    // The first three cases print the same settings and look for one option each. The last asks
    // for nothing about sides, so there the saved Duplex stays.
    const Case cases[] = {{"print.duplex=1 print.color=2", "PageSize=A4"},
                          {"print.duplex=1 print.color=2", "Duplex=None"},
                          {"print.duplex=1 print.color=2", "ColorModel=Gray"},
                          {"", "Duplex=DuplexTumble"}};
    for (const Case& test : cases) {
        EXPECT_EQ(Report(on("Hall") + test.settings, 1).print(), "");
        const std::string options = server.nextJob("Hall").options;
        EXPECT_THAT(options, HasSubstr(test.options)) << test.settings;
        // Holds in every case, since the report itself asks for paper 9, which is A4.
        EXPECT_THAT(options, Not(HasSubstr("PageSize=A5")));
    }
    // The saved options would otherwise apply to later jobs on Hall.
    server.run("lpoptions -x Hall");
}

// Papers that no driver but its own has a code for.
TEST_F(Queues, OfPhotosAndLabelsGetTheirOwnPapers) {
    using namespace printDialog;
    // Paper sizes are given in points. A6 and A6.Full measure the same, so the right one can be
    // found by its name alone, not by its width and height.
    server.addPrinter("Photo",
                      {{"A6", "", 298, 420}, {"Photo4x6", "Photo 10 x 15", 288, 432}, {"A6.Full", "A6 full", 298, 420}},
                      612);
    // In points 62 x 29 mm come to about 175 x 82.
    server.addPrinter("Roll", {{"W62H29", "62 x 29", 175, 82}, {"W62H100", "62 x 100", 175, 283}}, 175);
    {
        ScriptedUser user;
        Report report(on("Desk"));
        for (const auto& [name, media] :
             {std::pair(u"Photo 10 x 15", "PageSize=Photo4x6"), {u"A6 full", "PageSize=A6.Full"}}) {
            user.inNextDialog([&] {
                user.pick(printer, u"Photo");
                user.pick(paper, name);
                user.press("Return");
            });
            EXPECT_TRUE(report.report().Print({.asksUser = true}));
            EXPECT_THAT(server.nextJob("Photo").options, HasSubstr(media));
        }
        // The second column of the report ends 110 mm from the margin, while the photo papers are
        // only 102 and 105 mm wide.
        EXPECT_THAT(user.messages, testing::Each(HasSubstr("wider than the paper")));
    }
    // Labels for a roll 62 mm wide: the first are 60 mm across and fit upright, the second are 100
    // mm wide and 60 mm high and have to be turned.
    const std::string labels = "processing=2 label.sheet=no label.rows=1 label.columns=1 label.width=6000 ",
                      along = "processing=2 label.sheet=no label.rows=1 label.columns=1 label.width=10000 "
                              "label.height=6000 ";
    struct Case {
        std::string settings, media, size;
    };
    // Paper 257 is the first in the printer's own list. With size 0 the paper follows from the
    // label, and 100 x 62 mm finds W62H100 although its sides are the other way round. The sizes
    // are patterns because a measure may be rounded to either of two neighbouring points.
    const Case cases[] = {
        {"print.paper.size=256 print.custompage.width=62 print.custompage.length=45 ", "Custom.62x45mm", "17[56]"},
        {"print.paper.size=257 ", "W62H29", "17[45]"},
        {"print.paper.size=0 " + labels + "label.height=4500 ", "Custom.", "17[45]"},
        {"print.paper.size=256 print.custompage.width=100 print.custompage.length=62 ", "W62H100", "17[45] x 28[34]"},
        {"print.paper.size=0 " + along, "W62H100", "17[45] x 28[34]"},
        {"print.paper.size=256 print.custompage.width=62 print.custompage.length=100 " + along, "W62H100",
         "17[45] x 28[34]"},
    };
    for (const Case& test : cases) {
        ASSERT_EQ(Report(test.settings + on("Roll"), 1, "0").print(), "") << test.settings;
        const PrintedJob job = server.nextJob("Roll");
        EXPECT_THAT(job.options, HasSubstr("PageSize=" + test.media)) << test.settings;
        EXPECT_THAT(outputOf("pdfinfo " + job.pdf.string()), testing::ContainsRegex("Page size: *" + test.size));
    }
    {
        // The report starts out on Desk, so its label has to be laid out again for the paper of
        // the roll that is picked in the dialog.
        ScriptedUser user;
        Report report(on("Desk") + "print.paper.size=0 " + along, 1, "0");
        user.inNextDialog([&] {
            user.pick(printer, u"Roll");
            user.press("Return");
        });
        EXPECT_TRUE(report.report().Print({.asksUser = true}));
        EXPECT_THAT(server.nextJob("Roll").options, HasSubstr("PageSize=W62H100"));
        EXPECT_THAT(user.messages, testing::IsEmpty());
    }
    // Also as a sheet of one label, on paper that is longer than wide.
    server.addPrinter("Spool", {{"W62H100", "62 x 100", 175, 283}}, 175);
    const std::string asSheet = "processing=2 label.sheet=yes label.rows=1 label.columns=1 label.width=9800 "
                                "label.height=6000 print.paper.size=0 ";
    ASSERT_EQ(Report(asSheet + on("Spool"), 1, "0").print(), "");
    const std::vector<Page> turned = pagesOf(server.nextJob("Spool").pdf);
    // Asking for this orientation outright must give the same pages as leaving it open. The pages
    // of the first job were read before this one is sent.
    ASSERT_EQ(Report(asSheet + "print.orientation=1 " + on("Spool"), 1, "0").print(), "");
    expectSamePages(turned, pagesOf(server.nextJob("Spool").pdf), "turned");
    server.removePrinter("Spool");
    EXPECT_THAT(Report(on("Roll") + "print.paper.size=260 ", 1).print(),
                HasSubstr("has no paper 260. It has 257 62 x 29, 258 62 x 100."));
    // Other tests expect Desk, Hall and Lobby to be the only printers, so those added here have to
    // go.
    server.removePrinter("Photo");
    server.removePrinter("Roll");
}

// Fan-fold paper lies as its name says, 14 7/8 by 11 inches.
TEST_F(Queues, OfContinuousFormsPrintAcrossThem) {
    // In points 14 7/8 inches are 1071 and 11 inches are 792. The paper is wider than high without
    // being turned, and the page of the job must keep that order.
    server.addPrinter("Matrix", {{"FanFoldUS", "", 1071, 792}}, 0);
    ASSERT_EQ(Report(on("Matrix") + "print.paper.size=39 ", 1).print(), "");
    const PrintedJob job = server.nextJob("Matrix");
    EXPECT_THAT(outputOf("pdfinfo " + job.pdf.string()), testing::ContainsRegex("Page size: *107[01].* x 792"));
    EXPECT_THAT(job.options, HasSubstr("PageSize=FanFoldUS"));
    server.removePrinter("Matrix");
}

// Above and below as well, and only where letters are. The foot of the paper may be either side of a wide page.
TEST_F(Queues, AskBeforeTheyLoseLettersAtAnEdge) {
    // A top margin of 1 mm puts the letters where Desk cannot print, and 7 mm are enough. On the
    // left 9 mm do for an upright page but not for a wide one, where that side may be the foot of
    // the paper with its broader border; 15 mm are enough there too.
    const std::pair<std::string, bool> cases[] = {
        {"print.margin.left=1500 print.margin.top=100", true},
        {"print.margin.left=1500 print.margin.top=700", false},
        {"print.margin.left=900 print.margin.top=700", false},
        {"print.margin.left=900 print.margin.top=700 print.orientation=1", true},
        {"print.margin.left=1500 print.margin.top=700 print.orientation=1", false},
    };
    for (const auto& [margins, loses] : cases) {
        ScriptedUser user;
        CompiledReport report("rowframe(units=3 " + on("Desk") + margins + ") header(height=700)",
                              "text(band=header text=\"Sales\" x=\"0\" y=\"0\" width=\"3000\" height=\"500\" "
                              "font.height=\"-10\" font.face=\"Arial\") data(\"Ann\", 3)");
        ASSERT_TRUE(report) << report.error;
        // An answer is prepared only where a question is expected.
        if (loses)
            user.inNextMessageBox([&] { user.press("Escape"); });
        EXPECT_EQ(report.report().Print({}), !loses) << margins;
        EXPECT_EQ(user.messages.size(), size_t(loses)) << margins;
        // Fetches the printed job, so that the queue is idle at the end unless a declined one got
        // through.
        if (!loses)
            server.nextJob("Desk");
    }
    EXPECT_TRUE(server.isIdle("Desk"));
}

// Somebody at the window decides whether the job goes all the same.
TEST_F(Queues, AskPeopleAboutWhatTheyCannotDo) {
    ScriptedUser user;
    Report report(on("Desk") + "print.duplex=3", 1);
    user.inNextMessageBox([&] { user.press("Escape"); });
    EXPECT_FALSE(report.report().Print({}));
    EXPECT_TRUE(server.isIdle("Desk"));
    // The first answer is not remembered: the same report asks again, and this time the job goes
    // out.
    user.inNextMessageBox([&] { user.press("Alt+Y"); });
    EXPECT_TRUE(report.report().Print({}));
    server.nextJob("Desk");
    const std::string question = "The printer \"Desk\" prints on one side only. Print nevertheless?";
    EXPECT_THAT(user.messages, testing::ElementsAre(question, question));
}

// What nobody wants is asked about first, with a button for what would help.
TEST_F(Queues, OfferToFitAReportIntoThePaper) {
    ScriptedUser user;
    // The second text ends 235 mm from the margin, on paper that is 210 mm wide.
    CompiledReport wide(
        "rowframe(units=3 print.paper.size=9 print.margin.left=1500 print.margin.top=1500 " + on("Desk") +
            ") header(height=700)",
        "text(band=header text=\"p1\" x=\"0\" y=\"0\" width=\"3000\" height=\"500\") "
        "text(band=header text=\"End\" x=\"22000\" y=\"0\" width=\"1500\" height=\"500\") data(\"Ann\", 3)");
    ASSERT_TRUE(wide) << wide.error;
    const std::string question = "The report is wider than the paper: each page takes 2 sheets.";
    // Escape prints nothing, Alt+F shrinks the report to one sheet and Alt+A prints it on two.
    // Return does the same as Alt+F, so fitting is the default button. All four go through one
    // report, so anything left over from one answer would show in the next.
    for (const auto& [key, pages] : {std::pair("Escape", 0), {"Alt+F", 1}, {"Alt+A", 2}, {"Return", 1}}) {
        user.inNextMessageBox([&] { user.press(key); });
        EXPECT_EQ(wide.report().Print({}), pages > 0) << key;
        if (pages == 0)
            continue;
        const std::vector<Page> printed = pagesOf(server.nextJob("Desk").pdf);
        ASSERT_EQ(printed.size(), size_t(pages)) << key;
        // The margin of 15 mm is about 42.5 points. The content shrinks but the margin does not
        // shrink with it.
        EXPECT_NEAR(printed.front().front().x, 15 / 25.4 * 72, 3) << key << " leaves the margin as wide";
    }
    EXPECT_THAT(user.messages, testing::Each(question));
    // Fitting holds for the one job and leaves the report's own scale alone.
    EXPECT_EQ(wide.describe("print.scale"), "0");
}

// Five rows have room on a page that had four. The page that was asked for began with E.
TEST_F(Queues, PrintTheRowsOfTheChosenPagesWhenTheyAreMadeToFit) {
    ScriptedUser user;
    std::string rows;
    // Gives twelve rows, written as "A", 1, "B", 1 and so on up to L.
    for (char name = 'A'; name <= 'L'; ++name)
        rows += (rows.empty() ? "" : ", ") + ("\"" + std::string(1, name)) + "\", 1";
    CompiledReport wide("rowframe(units=3 print.paper.size=9 print.margin.left=1500 print.margin.top=1500 "
                        "print.page.range=\"2\" " +
                            on("Desk") + ") header(height=0) detail(height=6000)",
                        "column(band=detail id=1 x=\"0\" y=\"0\" width=\"3000\" height=\"500\") "
                        "text(band=detail text=\"End\" x=\"22000\" y=\"0\" width=\"1500\" height=\"500\") data(" +
                            rows + ")");
    ASSERT_TRUE(wide) << wide.error;
    // Page 2 has the rows E to H. On two sheets it comes as one that starts with E and one with
    // End alone. Made to fit, a page holds five rows, so E is now the last on page 1 and F to H
    // are on page 2. Both pages are printed, and they begin with A and F.
    for (const auto& [key, pages] : {std::pair("Alt+A", "E End"), {"Alt+F", "A F"}}) {
        user.inNextMessageBox([&] { user.press(key); });
        EXPECT_TRUE(wide.report().Print({}));
        EXPECT_EQ(summaryOf(pagesOf(server.nextJob("Desk").pdf)), pages) << key;
    }
    EXPECT_EQ(wide.describe("print.page.range"), "2");
}

TEST_F(Queues, GetLabelsOneByOneOnARoll) {
    server.addPrinter("Roll", {{"W62H29", "62 x 29", 175, 82}, {"W62H100", "62 x 100", 175, 283}}, 175);
    // Each label is 91.4 mm wide, more than the roll, so it is turned: 175 points of roll width
    // are 61.7 mm and its length becomes 91.4 mm. The roll's own papers 257 and 258 are kept as
    // asked, while A4 and size 0 give way to that measure.
    for (const auto& [paper, media] : {std::pair<std::string, const char*>("9", "Custom.61.7x91.4mm"),
                                       {"258", "W62H100"},
                                       {"257", "W62H29"},
                                       {"0", "Custom.61.7x91.4mm"}}) {
        ScriptedUser user;
        const HostedReport labels(
            ShrFromUtf8("release 25; rowframe(units=3 processing=2 print.orientation=2 print.margin.left=353 "
                        "print.margin.right=635 "
                        "print.margin.top=353 print.margin.bottom=635 label.width=9144 label.height=5334 label.rows=5 "
                        "label.columns=2 " +
                        on("Roll") + "print.paper.size=" + paper + ") detail(height=26670) " + kTwoColumns +
                        "column(band=detail id=1 x=\"282\" y=\"353\" width=\"8438\" height=\"500\" font.face=\"Arial\" "
                        "font.height=\"-9\") data(\"Ann\", 1, \"Bob\", 2, \"Cid\", 3)"),
            0);
        user.inNextMessageBox([&] { user.press("Return"); });
        EXPECT_TRUE(labels.instance->report->Print({})) << paper;
        const PrintedJob job = server.nextJob("Roll");
        // The definition sets two columns of five labels on a sheet, yet here every label has to
        // come as a page of its own.
        EXPECT_EQ(summaryOf(pagesOf(job.pdf)), "Ann Bob Cid") << paper;
        EXPECT_THAT(job.options, HasSubstr(media));
        // Printing one by one must not leave its single column behind in the report.
        EXPECT_EQ(labels.describe(u"rowframe.label.columns"), "2") << "as before";
    }
    server.removePrinter("Roll");
}

// Drivers of label printers often know a few sizes alone.
TEST_F(Queues, PutEachLabelOnTheOnlyPaperOfALabelPrinter) {
    // The one paper measures about 29 x 89 mm, so neither the A4 sheet nor a label of 91 x 53 mm
    // goes onto it as it is.
    server.addPrinter("Labels", {{"w81h252", "Address", 81, 252}}, 0);
    ScriptedUser user;
    const HostedReport labels(
        ShrFromUtf8("release 25; rowframe(units=3 processing=2 print.orientation=2 print.paper.size=9 label.width=9144 "
                    "label.height=5334 label.rows=5 label.columns=2 " +
                    on("Labels") + ") detail(height=26670) " + kTwoColumns +
                    "column(band=detail id=1 x=\"282\" y=\"353\" width=\"8438\" height=\"500\" font.face=\"Arial\" "
                    "font.height=\"-9\") data(\"Ann\", 1, \"Bob\", 2, \"Cid\", 3)"),
        0);
    user.inNextMessageBox([&] { user.press("Return"); });
    EXPECT_TRUE(labels.instance->report->Print({}));
    const PrintedJob job = server.nextJob("Labels");
    EXPECT_EQ(summaryOf(pagesOf(job.pdf)), "Ann Bob Cid");
    EXPECT_THAT(job.options, HasSubstr("w81h252"));
    EXPECT_THAT(user.messages, testing::ElementsAre("The printer \"Labels\" has no paper of 210 x 297 mm."));
    EXPECT_EQ(labels.describe(u"rowframe.print.scale"), "0") << "as before";

    labels.instance->report->settings.label.rows = 1; // the second sheet has Cid alone
    // Has to follow the change of label.rows, so that the layout is worked out from the new
    // number.
    rfPrepareLabelLayout(*labels.instance->report);
    // The range counts the sheets of the report, not the pieces of paper that come out. With one
    // row of two labels the first sheet has Ann and Bob; counted by labels, 2 would be Bob.
    labels.instance->report->settings.print.pageRange = u"2";
    user.inNextMessageBox([&] { user.press("Return"); });
    EXPECT_TRUE(labels.instance->report->Print({}));
    EXPECT_EQ(summaryOf(pagesOf(server.nextJob("Labels").pdf)), "Cid");
    server.removePrinter("Labels");
}
} // namespace
