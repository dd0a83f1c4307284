/*
 * Asks for the file to save chart data to or to import from, and turns the positions chosen in the
 * box into the codes that the rest of the program works with.
 */
#include "rf/graph/dialogs/file_dialogs.h"

#include "platform/dialogs/file_box.h"
#include "rf/engine/report/messages.h"

std::optional<BGRSaveRequest> zivSaveGraphDataDialog(bool withHeadings) {
    constexpr int kText = 1, kUnicode = 1, kFirstExcel12 = 13;
    // Runs parallel to the choices below: Unicode LE is at position 1 and yields 8. Both lists
    // must change together.
    constexpr int kEncodings[] = {2, 8, 9, 4};
    const std::optional<CVFileAnswer> answer =
        cvAskForFile({.title = rfLoadMessage(RFMessage::saveChartTitle),
                      .isSaving = true,
                      .types = cvFileTypes(rfLoadMessage(RFMessage::saveChartTypes), u'|'),
                      .start = {.type = kText, .choice = kUnicode, .isTicked = withHeadings},
                      .choiceLabel = u"Encoding:",
                      .choices = {u"ANSI/DBCS", u"Unicode LE", u"Unicode BE", u"UTF8"},
                      .checkBoxLabel = u"Header&s"});
    if (!answer)
        return std::nullopt;
    // File types are counted from 1 in the box, but their codes have gaps: 1 becomes 2, 12 becomes
    // 13 and 13 becomes 16. A negative choice falls back on the first encoding.
    return BGRSaveRequest{answer->file, answer->type + (answer->type < kFirstExcel12 ? 1 : 3), answer->isTicked,
                          kEncodings[std::max(answer->choice, 0)]};
}

std::u16string zivAskImportFile() {
    const auto answer = cvAskForFile({.title = rfLoadMessage(RFMessage::chartImportTitle),
                                      .types = cvFileTypes(rfLoadMessage(RFMessage::chartImportTypes), u'\t')});
    return answer ? answer->file : u"";
}
