/*
 * Throws handles, messages and numbers that make no sense at the exported window procedures and
 * helper functions. One form with an editable list supplies a live editor and a live list, which
 * then get whole ranges of messages. Where an answer is fixed it is compared; elsewhere the test
 * is passed by getting through to the end.
 */
#include "tests/rf/editing/form.h"

namespace {

TEST(EditingExports, AnswerNonsense) {
    Form form(formOf({{"a", "char(9)", "ddlb.allowedit=yes", R"(values="x/y/")"}}, R"(data("x",))"));
    const auto editor = RFWindow(form.send(RFM_GETEDITORWINDOW)), list = RFWindow(form.toEditor(RF_EM_GETLIST));
    for (const auto procedure : {rfWinProcEdit, rfWinProcStatic, rfWinProcListbox}) {
        // form.window is alive but of another kind, and the calls further down still need the
        // form.
        for (const RFWindow wrong : {RFWindow(0), form.window, RFWindow(-1)})
            EXPECT_EQ(procedure(wrong, RF_WM_DESTROY, 0, 0), 0);
        for (uint32_t message = 0; message < 1300; ++message)
            for (const RFWindow window : {editor, list})
                procedure(window, message, 0, 0);
    }
    // INT64_MAX overflows as soon as something is added to it, or is cut when it is narrowed.
    for (const int64_t number : {int64_t(-7), int64_t(99), INT64_MAX}) {
        for (const uint32_t message :
             {RF_EM_SETSEL, RF_EM_LINESCROLL, RF_EM_LINEINDEX, RF_EM_LINELENGTH, RF_EM_LINEFROMCHAR})
            form.toEditor(message, number, number);
        for (const uint32_t message : {RFLBM_SETCURSEL, RFLBM_SHOWINDEX, RFLBM_FINDCHAR, RFLBM_GETTEXT})
            rfSendMessage(list, message, number, 0);
    }
    EXPECT_EQ(rfAdoptWindow(RF_QT_WIDGET, 0, nullptr), 0u);
    EXPECT_EQ(rfAdoptWindow(RF_X11_WINDOW, 12345, nullptr), 0u);
    EXPECT_EQ(rfAdoptWindow(77, 1, nullptr), 0u);
    EXPECT_EQ(rfLBSortCmp(nullptr, u"a"), -1);
    EXPECT_EQ(rfSelectNormalizeComp(form.instance, nullptr, nullptr), 0);
    EXPECT_EQ(rfSelectNormalizeComp(nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(rfSpreadSheetInitSort(nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(rfSpreadSheetModifyXSort(form.instance, nullptr, nullptr), 0);
    EXPECT_EQ(rfProcessMessages(), 1);
}

} // namespace
