/*
 * Carries out what keys and buttons of the window mean to the program, and switches a report
 * between its look in a window and on paper. takeKey and takeButton act on what WindowInput holds,
 * or leave the event to the report by returning false. Printing and saving to a file first go
 * through acceptTypedText and then run under an OwnSize, which gives the report its own zoom and
 * paper look until it is destroyed. The preview uses the same steps, but stays until leavePreview
 * undoes them.
 */
#include "app/window/window_input.h"

#include "app/codes.h"
#include "app/events.h"
#include "app/failures.h"
#include "app/report.h"
#include "app/text.h"

#include <rowframe/dialogs.h>
#include <rowframe/editing.h>
#include <rowframe/files.h>

#include <bit>
#include <stdexcept>

namespace {

// What rfModify answers is freed unread, so callers do not learn whether the change took hold.
void modify(RFWindow window, const std::string& change) {
    rfStgFree(window, rfModify(window, toUtf16(change).c_str()));
}

void zoomTo(RFWindow window, const std::string& percent) {
    if (answerTo(window, "rowframe.zoom") != percent)
        modify(window, "rowframe.zoom=" + percent);
}

// Set by takeButton just before a preview opens. While it is empty, as for a report that opened as
// pages, leavePreview keeps the zoom as it is.
std::string zoomBeforePreview;

bool isPreviewed(RFWindow window) {
    return answerTo(window, "rowframe.print.preview") == "yes";
}

// False when no preview is on: takeKey then passes Esc on, and takeButton goes on to open one. So
// the same button opens and closes it.
bool leavePreview(RFWindow window) {
    if (!isPreviewed(window))
        return false;
    modify(window, "rowframe.print.preview=no");
    // Only after preview=no, since showAs takes the window for paper as long as a preview is on.
    showAs(window, Medium::window);
    if (!zoomBeforePreview.empty())
        zoomTo(window, zoomBeforePreview);
    return true;
}

void print(RFWindow window, uint32_t message) {
    if (!acceptTypedText(window))
        return;
    // Lives to the end of the function, so the message is handled while the paper look is on.
    const OwnSize size(window);
    rfSendMessage(window, message, 0, 0);
}

// Yes and no are words on paper, and boxes to tick in a window. Of these columns the select's page has named the edit
// style so.
std::string changeOfAnswers(RFWindow window, Medium medium) {
    // The way back from boxes to words. It is gathered when the window look is made, and handed
    // out once, by the next call for another medium.
    static std::string asWords;
    if (medium != Medium::window)
        return std::exchange(asWords, "");
    std::string change;
    for (const std::string& name : split(answerTo(window, "rowframe.objects"), '\t')) {
        const auto answer = [&](const char* attribute) { return answerTo(window, name + attribute); };
        const std::string words = answer(".values");
        // Only columns that can be typed into and know both codes: "yes\t1/no\t0/" has "\t1/" and
        // "\t0/". The slash keeps a code such as 10 from passing for 1.
        if (answer(".edit.name") != "yes or no" || answer(".edit.style") != "edit" || answer(".tabsequence") == "0" ||
            words.find("\t1/") == words.npos || words.find("\t0/") == words.npos)
            continue;
        // On and off store the codes 1 and 0 that the words stood for, so the data stay the same.
        change += name + ".checkbox.text='' " + name + ".checkbox.on='1' " + name + ".checkbox.off='0' ";
        if (answer(".validation") == "?") // the column may be null
            change += name + ".checkbox.other='null!' ";
        asWords += name + ".edit.codetable=yes " + name + ".edit.validatecode=yes " + name +
                   ".edit.focusrectangle=no " + name + ".values='" + words + "' ";
    }
    return change;
}

} // namespace

WindowInput& windowInput() {
    static WindowInput input;
    return input;
}

void showAs(RFWindow window, Medium medium) {
    // A preview shows pages inside the window: page numbers, the day and words stay.
    if (medium == Medium::window && isPreviewed(window))
        medium = Medium::paper;
    // The tildes escape quotes, as this text is set between quotes itself. One row gives "1 row",
    // five give "5 rows", and query mode gives nothing.
    constexpr char kRowCount[] = "if(describe(~'rowframe.querymode~') = ~'yes~', ~'~', "
                                 "string(rowcount()) + if(rowcount() = 1, ~' row~', ~' rows~'))";
    const std::string text = medium != Medium::window ? "today()" : kRowCount;
    std::string change, sheet;
    // Takes sheet by reference and so asks for the current suffix: none, then _1, _2 and on, until
    // a page number is missing.
    const auto has = [&](const std::string& name) { return answerTo(window, name + sheet + ".type") == "compute"; };
    for (int next = 1; has("rowframe_page"); sheet = "_" + std::to_string(next++)) {
        change += "rowframe_page" + sheet + ".visible=" + (medium == Medium::paper ? "1 " : "0 ");
        if (has("rowframe_day"))
            change += "rowframe_day" + sheet + ".expression='" + text + "' ";
    }
    change += changeOfAnswers(window, medium);
    if (!change.empty())
        modify(window, change);
}

// What is only meant for paper is not seen in the window meanwhile.
OwnSize::OwnSize(RFWindow window) : m_window(window), m_before(answerTo(window, "rowframe.zoom")) {
    // Redrawing stops before the first change and starts after the last one in the destructor, so
    // the switch is not seen.
    rfSendMessage(m_window, RF_WM_SETREDRAW, 0, 0);
    zoomTo(m_window, windowInput().zoom);
    showAs(m_window, Medium::paper);
}

OwnSize::~OwnSize() {
    showAs(m_window, Medium::window);
    zoomTo(m_window, m_before);
    rfSendMessage(m_window, RF_WM_SETREDRAW, 1, 0);
}

// Exceptions end here as a message box, and the window stays open.
static void orTell(RFWindow window, const std::function<void()>& save) {
    try {
        save();
    } catch (const std::exception& error) {
        std::u16string text = toUtf16(withWaitingErrors(error.what()));
        if (text.starts_with(u"could")) // on a terminal it follows the program's name
            text[0] = u'C';
        rfAskUser(window, text.c_str(), nullptr);
    }
}

// True means that the matter is settled, even when the text was refused or saving failed and a box
// said so.
bool saveFileOfWindow(RFWindow window) {
    if (!windowInput().saveFile)
        return false;
    if (!acceptTypedText(window))
        return true;
    const OwnSize size(window);
    orTell(window, windowInput().saveFile);
    return true;
}

static void saveAs(RFWindow window) {
    if (!acceptTypedText(window))
        return;
    // The message only fills in what the user chose; the writing is left to WindowInput::save.
    RFSaveAsRequest request{.type = RF_SAVE_ASK, .encoding = RF_UTF8 | RF_RESOLVE_ONLY};
    const int64_t answer = rfSendMessage(window, RFM_SAVEAS, 0, std::bit_cast<int64_t>(&request));
    if (answer == RF_NOT_CHOSEN)
        return;
    const OwnSize size(window);
    orTell(window, [&] {
        // Thrown inside orTell, so that it is told like any other failure to save.
        if (answer < 0)
            throw std::runtime_error("the name of the file is too long");
        windowInput().save({toUtf8(request.file), request.type, request.encoding});
    });
}

// An editor without changes has nothing to refuse. That is why Closing clears its modified flag
// once the user gives the text up.
bool acceptTypedText(RFWindow window) {
    const auto editor = RFWindow(rfSendMessage(window, RFM_GETEDITORWINDOW, 0, 0));
    return rfSendMessage(editor, RF_EM_GETMODIFY, 0, 0) == 0 || rfSendMessage(window, RFM_ACCEPTTEXT, 0, 0) >= 0;
}

// Ctrl+S goes to the report when saveShown is not set. Held keys are compared as a whole, so Ctrl
// with another one does not count.
bool takeKey(RFWindow window, int64_t key, int64_t held) {
    constexpr int64_t kEscape = 27, kControl = 2;
    if (key == 'S' && held == kControl && windowInput().saveShown)
        return windowInput().saveShown(), true;
    if (key == 'P' && held == kControl)
        return print(window, RFM_PRINTDIALOG), true;
    return key == kEscape && windowInput().leavesPreview && leavePreview(window);
}

void tellWhetherFiltered(RFWindow window) {
    // filterBefore counts as soon as it is set, even to an empty text.
    const bool areLeftOut = windowInput().hasCriteria || windowInput().filterBefore;
    if (answerTo(window, "rowframe_clear.type") == "button")
        modify(window, areLeftOut ? "rowframe_clear.visible=1" : "rowframe_clear.visible=0");
}

// The report itself forgets the search.
static void showAllRows(RFWindow window) {
    WindowInput& input = windowInput();
    input.hasCriteria = false;
    if (!input.filterBefore || !acceptTypedText(window))
        return;
    modify(window, "rowframe.querymode=no"); // else the criteria would be filtered
    rfFilterForUser(window, toUtf16(*input.filterBefore).c_str());
    input.filterBefore.reset();
    events().haveRowsCome = true;
}

bool takeButton(RFWindow window, const RFObjectInfo& button) {
    const std::string name = toUtf8(button.name), action = answerTo(window, name + ".action");
    // In query mode the data are the criteria: "\t\t\n" holds none, "\t>5\t" does. This comes
    // before showAllRows, which clears the flag again.
    if (answerTo(window, "rowframe.querymode") == "yes" && acceptTypedText(window))
        windowInput().hasCriteria = answerTo(window, "rowframe.data").find_first_not_of("\t\r\n") != std::string::npos;
    if (action == kClearSearch)
        showAllRows(window);
    if (name == "rowframe_find") // a button below the rows
        return rfFindText(window, nullptr), true;
    // Before the questions about a database, since a report file takes changes without one.
    if (action == kSave && saveFileOfWindow(window))
        return true;
    if (!windowInput().hasDatabase &&
        (action == kRetrieveTellingRows || action == kRetrieve || action == kSave || action == kSearch))
        return rfAskUser(window, u"These rows have no database here: name it with --db.", nullptr), true;
    if (!windowInput().mayUpdate && action == kSave)
        return rfAskUser(window, u"Nothing is saved here. For that the program must be started with --update.",
                         nullptr),
               true;
    if (action == kSaveRowsAs)
        return saveAs(window), true;
    if (action == kPrint)
        return print(window, RFM_PRINT), true;
    // Other actions are left to the report. A preview that is already on ends here, and the report
    // must not see the button, or it would act on it as well.
    if (action != kPreview || leavePreview(window))
        return action == kPreview;
    zoomBeforePreview = answerTo(window, "rowframe.zoom"); // the report goes there
    zoomTo(window, windowInput().zoom);
    showAs(window, Medium::paper);
    // The report opens the preview itself, now that zoom and look are ready.
    return false;
}
