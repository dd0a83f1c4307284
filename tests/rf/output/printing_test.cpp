/*
 * Prints small compiled reports and checks what reaches the spooler, what lands in a file and what
 * is refused. The fixture puts shell scripts in the place of lpstat and lp, so that the arguments
 * of a job can be read back from a file. Its print() makes a report with one row from a settings
 * string, sends it and returns those arguments. The tests that print into files look at the bytes
 * on disk, because an existing file is replaced in some cases and kept in others.
 */
#include "platform/file_error.h"
#include "platform/files.h"
#include "resources/dialogs/tables.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/pdf/pdf_job.h"
#include "rf/output/print/print_request.h"
#include "runtime/text/text.h"
#include "tests/rf/definition/compiled_report.h"
#include "tests/support/own_commands.h"
#include "tests/support/scripted_user.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {
// A spooler of our own with one printer, "Desk"; it writes down what it was asked.
class Printing : public testing::Test {
protected:
    void SetUp() override {
        m_commands.set("lpstat", "case $1 in -e) echo Desk;; -d) echo 'system default destination: Desk';; esac");
        m_commands.set("lp", "echo \"$@\" > " + m_job.string());
    }

    // What the spooler got; "failed" without a job.
    std::string print(const std::string& settings) {
        // A job left by an earlier call would otherwise be read as the result of a print that
        // failed.
        std::filesystem::remove(m_job);
        CompiledReport report("rowframe(units=1 " + settings + ") header(height=20) detail(height=50)");
        report.instance->columns->primary.NewRow();
        const bool isPrinted = report.report().Print({.showsProgress = true});
        std::ifstream stream(m_job);
        const std::string job(std::istreambuf_iterator<char>(stream), {});
        // Success must go with a recorded job. A print into a file sends none, so settings that
        // name a file are expected to succeed without one.
        EXPECT_EQ(isPrinted, !job.empty() || settings.find("filename") != settings.npos);
        return isPrinted ? job : "failed";
    }

    // Declared before m_job, whose path is made from the folder: members are initialised in this
    // order.
    const OwnCommands m_commands;
    const std::filesystem::path m_job = m_commands.folder / "job";
};

TEST_F(Printing, GoesToTheReportsPrinter) {
    EXPECT_NE(print("print.documentname=\"May\"").find("-d Desk -t May"), std::string::npos);
    EXPECT_NE(print("print.printername=\"Desk\"").find("-d Desk -t Rowframe"), std::string::npos);
    EXPECT_EQ(print("print.printername=\"Gone\""), "failed") << "no other printer without leave";
    EXPECT_NE(print("print.printername=\"Gone\" print.canusedefaultprinter=yes").find("-d Desk"), std::string::npos);
}

TEST_F(Printing, LeavesCopiesToThePrinterUnlessTheyAreCollated) {
    EXPECT_NE(print("print.copies=3 print.collate=no").find("-n 3"), std::string::npos);
    // Collated copies are laid out in the document itself. If the spooler were asked for three as
    // well, nine would come out.
    EXPECT_EQ(print("print.copies=3 print.collate=yes").find("-n 3"), std::string::npos);
}

TEST_F(Printing, NamesPaperAndTray) {
    EXPECT_NE(print("print.paper.size=9 print.paper.source=4").find("media=A4,Manual"), std::string::npos);
    EXPECT_NE(print("print.paper.size=256 print.custompage.width=100 print.custompage.length=50")
                  .find("media=Custom.100x50mm"),
              std::string::npos);
}

TEST_F(Printing, GoesIntoAFile) {
    const std::filesystem::path file = m_commands.folder / "out.prn";
    EXPECT_EQ(print("print.filename=\"" + file.string() + "\""), "");
    EXPECT_GT(std::filesystem::file_size(file), 500u);
    EXPECT_EQ(print("print.filename=\"" + file.string() + "\""), "") << "again";

    // A PDF header does not make a file replaceable: neither the plain text nor the content that
    // starts like a PDF may change.
    for (const std::string content : {"years of work", "%PDF-1.7\n%\xE2\xE3\xCF\xD3\nyears of work"}) {
        const std::filesystem::path thesis = m_commands.folder / "thesis";
        std::ofstream(thesis) << content;
        CompiledReport report("rowframe(units=1 print.filename=\"" + thesis.string() + "\") detail(height=50)");
        EXPECT_FALSE(report.report().Print({}));
        EXPECT_EQ(cvReadFile(thesis.u16string()), content);
    }
}

// What the definition names may be somebody's document.
TEST_F(Printing, ADefinitionReplacesOnlyPrints) {
    const std::filesystem::path file = m_commands.folder / "invoice.pdf";
    const std::string named = "rowframe(units=1 print.filename=\"" + file.string() + "\") detail(height=50)";
    for (const char* aloud : {"", " export.pdf(nativepdf.pdfstandard=1)"}) {
        std::filesystem::remove(file);
        // All four are prepared while the file does not exist. The first three then print over one
        // another, even though the third has a summary band that the others lack.
        CompiledReport report(named + aloud), again(named + aloud), another(named + " summary(height=9)"), saved(named);
        for (CompiledReport* each : {&report, &again, &another, &saved}) {
            ASSERT_TRUE(*each) << each->error;
            each->instance->columns->primary.NewRow();
            each->report().InitRuntime();
        }
        EXPECT_TRUE(report.report().Print({}) && again.report().Print({}) && another.report().Print({})) << aloud;
        // An export under the same name counts as a document, not as a print: the next print has
        // to fail and leave its bytes as they are.
        ASSERT_TRUE(rfPdfSaveAs(*saved.instance, file.u16string()));
        const auto invoice = cvReadFile(file.u16string());
        CompiledReport theirs(named + aloud);
        theirs.instance->columns->primary.NewRow();
        theirs.report().InitRuntime();
        EXPECT_FALSE(theirs.report().Print({}));
        EXPECT_EQ(cvReadFile(file.u16string()), invoice);
        theirs.report().settings.print.fileName = (m_commands.folder / "other.pdf").u16string(); // by the host
        // The copy puts an exported document in the way once more, and now it may be replaced,
        // because the name no longer comes from the definition. On the second pass other.pdf
        // exists already, hence overwrite_existing.
        std::filesystem::copy_file(file, m_commands.folder / "other.pdf",
                                   std::filesystem::copy_options::overwrite_existing);
        EXPECT_TRUE(theirs.report().Print({}));
    }
}

TEST_F(Printing, AFileCanBeReadAloudWhereTheReportSaysSo) {
    const std::filesystem::path file = m_commands.folder / "out.pdf";
    for (const bool isReadAloud : {false, true}) {
        CompiledReport report(
            "rowframe(units=1 print.filename=\"" + file.string() +
                "\") detail(height=50) export.pdf(nativepdf.pdfstandard=" + (isReadAloud ? "1)" : "0)"),
            "text(band=detail text=\"May\" x=\"0\" y=\"0\" width=\"50\" height=\"20\")");
        ASSERT_TRUE(report) << report.error;
        report.instance->columns->primary.NewRow();
        EXPECT_TRUE(report.report().Print({}));
        // The /StructTreeRoot entry of a PDF leads to its structure tags. A file that cannot be
        // read counts as one without them.
        EXPECT_EQ(cvReadFile(file.u16string()).value_or("").find("/StructTreeRoot") != std::string::npos, isReadAloud);
    }
}

// Events can ask where the pages go; afterwards the settings are the report's again.
TEST_F(Printing, DistilledReportsArePrintedIntoTheDocument) {
    const auto save = [&](const std::string& folder, const std::string& exportSettings) {
        CompiledReport report("rowframe(units=1 print.printername=\"Gone\") header(height=20) detail(height=50) "
                              "export.pdf(" +
                              exportSettings + ")");
        // A reference, so that the handler sees the settings as they are during the print and the
        // check after saving sees what is left of them.
        const RFPrintSettings& print = report.report().settings.print;
        std::string seen;
        report.instance->events.mask1 = ~0u;
        report.instance->events.handler = [&](RFInstance&, RFEventCode code) {
            if (code == RFEventCode::printStart)
                seen = ShrToUtf8(print.printerName) + " " + std::filesystem::path(print.fileName).filename().string();
        };
        const bool isSaved = rfPdfSaveAs(*report.instance, (m_commands.folder / folder / "a").u16string());
        EXPECT_EQ(ShrToUtf8(print.printerName + print.fileName), "Gone");
        return (isSaved ? "saved " : "failed ") + seen;
    };
    // The handler saw another printer and the file a.pdf. With method=2 it sees the report's own
    // printer and no file name, hence the space at the end of the next result.
    EXPECT_EQ(save("", ""), "saved Varnholt Rowframe PS a.pdf");
    EXPECT_EQ(save("", "method=2"), "saved Gone ");
    EXPECT_EQ(save("", "distill.custompostscript=\"1\""), "failed ") << "that printer is not installed";
    const CVFileErrors errors;
    EXPECT_EQ(save("no such folder", ""), "failed ") << "before anything is printed";
    EXPECT_EQ(errors.first(), "No such file or directory");
}

TEST_F(Printing, FailsWithoutAPrinter) {
    m_commands.set("lpstat", "exit 1");
    EXPECT_EQ(print(""), "failed");
    // What lpstat writes to stderr becomes the reason in the dialog.
    m_commands.set("lpstat", "echo 'The scheduler is asleep.' >&2; exit 1");
    ScriptedUser user;
    CompiledReport report("rowframe(units=1) header(height=20) detail(height=50)");
    user.inNextDialog([&] {
        EXPECT_EQ(user.text(printDialog::whyNone), "No printer: The scheduler is asleep.");
        user.press("Escape");
    });
    EXPECT_FALSE(report.report().Print({.asksUser = true}));
}
} // namespace
