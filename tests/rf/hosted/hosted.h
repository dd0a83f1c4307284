// What the tests of rich text, blobs, ink and controls share.
#pragma once

#include "examples/table_control.h"
#include "include/rowframe/files.h"
#include "include/rowframe/interfaces.h"
#include "rf/control/rowframe_ctrl.h"
#include "rf/engine/objects/blob_source.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/editing/form.h"
#include "tests/rf/files/saved_report.h"

using testing::HasSubstr;
using testing::Not;

// Gets the function table twice, once to find the slot and once to pass it as the first argument.
// At least one further argument is needed, or a comma is left over.
#define CALL_SLOT(name, ...) CreateSemanticFunctions()->slots->name(CreateSemanticFunctions(), __VA_ARGS__)

// What a program that we did not write prints.
inline std::string outputOf(const Folder& folder, const std::string& command) {
    // The parentheses send the output of a whole chain of commands to the file. A failing command
    // fails the test, but what it printed is still returned.
    EXPECT_EQ(std::system(("cd '" + folder.path + "' && (" + command + ") >output").c_str()), 0) << command;
    return folder.read("output");
}

// The text of each page.
inline std::vector<std::string> pdfPages(const HostedReport& report) {
    const Folder folder;
    EXPECT_GE(rfSavePdf(report.window, (folder / "report.pdf").c_str()), 0);
    std::istringstream text(outputOf(folder, "pdftotext -layout report.pdf -"));
    std::vector<std::string> pages;
    // The form feed ends a page rather than parting two, so "a\fb\f" gives two pages and no empty
    // third.
    for (std::string page; std::getline(text, page, '\f');)
        pages.push_back(page);
    return pages;
}

struct Screen {
    explicit Screen(const HostedReport& report) {
        // 1600 is the length of a row in bytes, 400 pixels of 4 bytes.
        const RFCanvas canvas{pixels.data(), 400, 200, 1600};
        rfPaintDC(report.window, &canvas, nullptr);
    }
    uint32_t at(int x, int y) const { return pixels[size_t(y * 400 + x)] & 0xFFFFFF; } // 0xRRGGBB
    // Counts opaque pixels only. White includes those that were never painted, as the canvas
    // starts out white.
    int count(uint32_t color) const { return int(std::ranges::count(pixels, 0xFF000000 | color)); }
    bool operator==(const Screen&) const = default;

    std::vector<uint32_t> pixels = std::vector<uint32_t>(400 * 200, 0xFFFFFFFF);
};

// Rows of 80 pixels with a number, a name and a blob that the object shows at x 100, 200 wide.
inline std::u16string blobReport(const std::string& object,
                                 const std::string& table = ") data(1, \"Ann\", 2, \"Bob\")") {
    // The object must come with its parenthesis open, since its last attributes are added here,
    // and the table text has to start by closing the column list. A key clause is added only if
    // the object brings none.
    return ShrFromUtf8("release 25; rowframe(units=1) header(height=0) detail(height=80) table("
                       "column=(type=long name=id dbname=\"docs.id\" key=yes update=yes) column=(type=char(20) "
                       "name=name dbname=\"docs.name\" update=yes) "
                       "column=(type=blob name=body dbname=\"docs.body\") " +
                       table + " column(band=detail id=2 tabsequence=10 x=\"0\" y=\"0\" width=\"90\" height=\"20\") " +
                       object +
                       " name=shown band=detail id=3 table=\"docs\" x=\"100\" y=\"0\" width=\"200\" height=\"78\"" +
                       (object.find("keyclause") == object.npos ? " keyclause=\"id = :id\")" : ")"));
}

inline RFItem& blobItem(const HostedReport& report, int row) {
    // Tests count rows from one, the buffer from zero; column 3 is the blob.
    return report.instance->columns->primary.row(row - 1).item(3);
}

inline void putBlob(const HostedReport& report, int row, std::string_view bytes) {
    rfMakeBlobCell(blobItem(report, row)).content = RFKeptBytes(bytes);
}

inline std::string blobOf(const HostedReport& report, int row) {
    const RFBlobCell* cell = rfBlobCell(blobItem(report, row));
    // A row without a blob gives an empty string, one whose content cannot be read the word
    // "unreadable", so the two can be told apart.
    return cell ? cell->content.read().value_or("unreadable") : "";
}
