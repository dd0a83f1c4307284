/*
 * Calls the exported dialog functions with window number 77, which no test here creates, with null
 * pointers and with messages for which no dialog is open. Each call must return its fixed answer
 * for nothing done instead of touching a report or waiting for a person.
 */
#include "include/rowframe/dialogs.h"

#include <gtest/gtest.h>

namespace {

TEST(DialogExports, AnswerNonsense) {
    for (const auto procedure : {rfFilterDlgProc, rfModifyExprDlgProc, RF_SortDlgProc, rfSelectArgDlgProc, rfQryDlgProc,
                                 RF_SubClassArgEditProc, RF_Print_Filename_Proc, RF_QMXcritDlgProc})
        for (uint32_t message = 0; message < 300; ++message)
            EXPECT_EQ(procedure(77, message, 1, 0), 0);
    // These two procedures answer 1 and not 0, so they stand apart from the loop.
    EXPECT_EQ(rfMessageBoxDlgProc(77, RF_WM_COMMAND, 1, 0), 1);
    EXPECT_EQ(rfControlStyleDlgProc(77, 5, 0, 0), 1);
    EXPECT_EQ(rfControlFlags() + rfControlInfo() + rfControlStyle(), 0);
    EXPECT_EQ(rfCanChangeQryMode(77, nullptr), RF_UNKNOWN);
    EXPECT_EQ(rfExprDialog(77, nullptr, nullptr, nullptr, 0), RF_UNKNOWN);
    EXPECT_EQ(rfAskUser(77, nullptr, nullptr), RF_UNKNOWN);
    EXPECT_EQ(rfAskForFile(77, nullptr, nullptr), nullptr);
    EXPECT_EQ(rfFindText(77, nullptr), RF_UNKNOWN);
    EXPECT_EQ(rfSortForUser(77, nullptr), RF_UNKNOWN);
    EXPECT_EQ(rfRetrieveForUser(77, nullptr, 1), RF_UNKNOWN);
    EXPECT_EQ(rfFilterForUser(77, nullptr), RF_UNKNOWN);
    EXPECT_EQ(rfSettleConflicts(77, 5), RF_UNKNOWN);
    EXPECT_EQ(rfValidationExprDialog(77, nullptr, nullptr, nullptr, 0), RF_UNKNOWN);
    EXPECT_EQ(rfQryDialog(77, nullptr, nullptr, nullptr, nullptr), nullptr);
    // A page of zeros has no window, select or place for criteria, and must be answered like a
    // null page.
    RFCriteriaPage page{};
    EXPECT_EQ(rfInvokeCriteriaUpdate(nullptr) + rfInvokeCriteriaUpdate(&page), 0);
}

} // namespace
