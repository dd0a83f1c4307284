/*
 * Passes unknown windows, null names and extreme numbers to the calls for saving, importing and
 * pictures, and expects an answer instead of a crash.
 */
#include "tests/rf/files/saved_report.h"

#include <climits>

TEST_F(Files, NonsenseIsRefused) {
    EXPECT_EQ(rfSaveAs(0, u"f", RF_SAVE_CSV, RF_UTF8), RF_UNKNOWN);
    EXPECT_EQ(rfImportByName(0, u"f.csv", 1), RF_UNKNOWN);
    EXPECT_EQ(rfMetaFile(12345, 0, 0, 0), nullptr);
    rfFreeMetaFile(nullptr);
    EXPECT_EQ(RF_ImportDlgProc(12345, 272, -1, -1), 0);

    SavedReport report(tableOf(u"long id"));
    EXPECT_EQ(rfSaveAs(report.window, nullptr, RF_SAVE_CSV, 0), RF_NOT_CHOSEN);
    EXPECT_EQ(rfImportByName(report.window, nullptr, 1), RF_IMPORT_BAD_ENDING);
    EXPECT_EQ(report.save(folder / "f", INT_MIN, INT_MAX), 0);
    EXPECT_EQ(rfMetaFile(report.window, 0, -5, INT_MAX), nullptr);
    // Limits far outside the text are not refused: the range covers its one row, and the negative
    // target still lets it in.
    EXPECT_EQ(report.import(u"1", RF_IMPORT_STRING, {.start_row = INT_MIN, .end_row = INT_MAX, .first_target = -7}), 1);
    EXPECT_EQ(report.send(RFM_LOADTYPEDROWS), RF_FAILED);
    RFImportRequest textless = {nullptr, RF_IMPORT_BY_ENDING};
    EXPECT_EQ(report.send(RFM_IMPORTFILE, 0, std::bit_cast<int64_t>(&textless)), RF_IMPORT_BAD_ENDING);
}
