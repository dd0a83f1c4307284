// Saving what a report shows: the render request of the extended interface, and plain text.
#include "include/rowframe/files.h"
#include "tests/rf/json/json_report.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sstream>
#include <unistd.h>

namespace {

// Objects begin at 0, 100 and 200, which makes three columns of text. The second name has a line
// break and a tab in it, which would tear a line apart if they were written as they are, and one
// text is hidden and must not appear.
constexpr char16_t kPay[] = uR"x(release 25; rowframe(units=1) header(height=20) detail(height=20) summary(height=20)
    table(column=(type=char(9) name=name dbname="name") column=(type=long name=pay dbname="pay")
          column=(type=char(1) name=kind dbname="kind" values="Staff	s/Guest	g/"))
    group(level=1 trailer.height=20 by=("kind") newpage=yes)
    text(band=header text="&Name" x="0" y="0" width="90" height="18")
    text(band=header text="Pay" x="230" y="0" width="40" height="18")
    column(band=detail id=1 accelerator="n" name=name x="0" y="0" width="90" height="18")
    column(band=detail id=3 x="100" y="0" width="90" height="18" edit.codetable=yes)
    column(band=detail id=2 name=pay x="200" y="0" width="90" height="18" format="0.00")
    text(band=detail text="hidden" visible="0" x="300" y="0" width="90" height="18")
    compute(band=trailer.1 expression="sum(pay for group 1)" x="200" y="0" width="90" height="18")
    compute(band=summary expression="sum(pay for all)" x="200" y="0" width="90" height="18" format="0.0")
    data("Ann", 10, "g", "Bo~r~nb~tc", 20, "s"))x";

struct SavingWhatIsShown : testing::Test {
    // Removing a file that does not exist is no error, so tests that write nothing need no care
    // here.
    ~SavingWhatIsShown() override { std::filesystem::remove(path); }

    // The slot answers through its last argument; a 0 would mean that it never did.
    int render(int type) {
        int32_t result = 0;
        shown.slots.RenderRequest(shown.json, shown.instance, type, path.u16string().c_str(), RF_UTF8, &result);
        return result;
    }
    void modify(const char16_t* request) { EXPECT_EQ(shown.modify(request), ""); }
    std::string saved() const {
        std::ostringstream bytes;
        bytes << std::ifstream(path).rdbuf();
        return bytes.str();
    }

    JsonReport shown{std::u16string(kPay)};
    const std::filesystem::path path = testing::TempDir() + "rowframe-shown-" + std::to_string(getpid());
};

TEST_F(SavingWhatIsShown, TextHasFormatsWordsAndTotalsUnderTheirColumns) {
    // Line break and tab in the name have become single blanks. The totals stand in the third
    // column, under pay, and have their own formats: 10 and 20 without one, 30.0 with "0.0".
    const std::string rows = "Ann\tGuest\t10.00\r\n\t\t10\r\n\t\t\r\nBo b c\tStaff\t20.00\r\n\t\t20\r\n\t\t30.0\r\n";
    // A negative type writes the headings as well. None stands above the kind, so its cell is
    // empty.
    ASSERT_EQ(render(-RF_SAVE_TEXT), 1);
    EXPECT_EQ(saved(), "Name\t\tPay\r\n" + rows);
    ASSERT_EQ(render(RF_SAVE_TEXT), 1);
    EXPECT_EQ(saved(), rows);
}

TEST_F(SavingWhatIsShown, TheFileIsOnePage) {
    // The group asks for a new page, yet the file counts as one: page 1 of 1, with 10 + 20 = 30 as
    // its sum.
    modify(uR"x(create compute(band=summary expression="page() + '/' + pagecount() + ' ' + sum(pay for page)"
               x='0' y='0' width='90' height='18'))x");
    ASSERT_EQ(render(RF_SAVE_TEXT), 1);
    EXPECT_THAT(saved(), testing::EndsWith("1/1 30\t\t30.0\r\n"));
}

TEST_F(SavingWhatIsShown, AnObjectThatTheFirstRowHidesKeepsItsColumn) {
    // In the first row pay is 10, so "pay > 10" hides it and its cell stays empty; the second row
    // shows 20.00 in the same column.
    modify(u"pay.visible='1\tif(pay > 10, 1, 0)'");
    ASSERT_EQ(render(RF_SAVE_TEXT), 1);
    EXPECT_THAT(saved(), testing::StartsWith("Ann\tGuest\t\r\n"));
    EXPECT_THAT(saved(), testing::HasSubstr("\tStaff\t20.00\r\n"));
}

TEST_F(SavingWhatIsShown, ObjectsInOneColumnStandSideBySide) {
    // The mark begins at 30, inside the 0 to 90 of the name, and gets a column of its own behind
    // it.
    modify(u"create text(band=detail text='!' x='30' y='0' width='20' height='18')");
    ASSERT_EQ(render(RF_SAVE_TEXT), 1);
    EXPECT_THAT(saved(), testing::StartsWith("Ann\t!\tGuest\t10.00\r\n"));
}

TEST_F(SavingWhatIsShown, EveryTableTypeIsServed) {
    for (int type : {1, 3, 4, 5, 6, 7, 8, 9, 10, 15, 20}) {
        for (int signedType : {type, -type}) {
            EXPECT_EQ(render(signedType), 1) << signedType;
            // Some types write two bytes a letter. The length 9 is given because the zero bytes
            // would otherwise end the text.
            EXPECT_THAT(saved(), testing::AnyOf(testing::HasSubstr("Guest"),
                                                testing::HasSubstr(std::string("G\0u\0e\0s\0t", 9))))
                << signedType;
        }
    }
    EXPECT_EQ(render(-RF_SAVE_XLSX), 1);
    // A workbook of this kind is a zip archive, and those begin with "PK".
    EXPECT_THAT(saved(), testing::StartsWith("PK"));
}

TEST_F(SavingWhatIsShown, ColumnsOfASheetAreAsWideAsTheirObjects) {
    modify(u"name.width='96' pay.width='192' pay.x='204'");
    ASSERT_EQ(render(-RF_SAVE_SYLK), 1);
    // The records give first column, last column and width in letters: 96 pixels make 13 and 192
    // make 26.
    EXPECT_THAT(saved(), testing::AllOf(testing::HasSubstr("F;W1 1 13\r\n"), testing::HasSubstr("F;W3 3 26\r\n")));
}

TEST_F(SavingWhatIsShown, XmlAndUnknownTypesAreNotServed) {
    EXPECT_EQ(render(17), -3);
    EXPECT_EQ(render(30), -3);
    // Checked before the last request, which is served and may write a file.
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_EQ(render(RF_SAVE_HTML_TABLE), 2);
}

TEST_F(SavingWhatIsShown, PlainTextFillsGapsOnlyAroundTheRows) {
    // Header, rows and summary get empty cells for their gaps, the group totals do not. The line
    // break becomes a blank, but the tab stays, as it is not the separator here.
    ASSERT_EQ(rfSaveAsAscii(shown.window, path.u16string().c_str(), u";", u"'", u"\n", 0), 1);
    EXPECT_EQ(saved(), "'Name';'';'Pay';\n'Ann';'Guest';'10.00';\n'10';\n'Bo b\tc';'Staff';'20.00';\n'20';\n"
                       "'';'';'30.0';\n");
    // With 1 as the last argument the line break is kept, and without a separator the cells touch.
    ASSERT_EQ(rfSaveAsAscii(shown.window, path.u16string().c_str(), nullptr, nullptr, nullptr, 1), 1);
    EXPECT_THAT(saved(), testing::HasSubstr("Bo\r\nb\tcStaff"));
    EXPECT_EQ(rfSaveAsAscii(shown.window, u"/no/such/folder/a.txt", nullptr, nullptr, nullptr, 0), RF_FAILED);
}

} // namespace
