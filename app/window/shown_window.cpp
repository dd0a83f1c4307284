#include "app/window/shown_window.h"

#include "app/codes.h"
#include "app/events.h"
#include "app/progress.h"
#include "app/text.h"
#include "app/window/row_buttons.h"
#include "app/window/window_input.h"

#include <rowframe/dialogs.h>
#include <rowframe/editing.h>
#include <rowframe/rich_text.h>

#include <stdexcept>
#include <unistd.h>
#include <utility>

namespace {

// The window asks only for items that somebody passed. The first one that must not stay empty, and refuses to, becomes
// the current one, and a message says so.
bool askForRequiredValues(RFWindow window) {
    int32_t row = 1;
    int16_t column = 1;
    char16_t name[RF_NAME_LENGTH] = {};
    const auto findNext = [&] { return rfFindRequired(window, RF_PRIMARY, &row, &column, name, 1) >= 0 && row > 0; };
    for (; findNext(); ++column)
        if (rfSetCurrentRowCol(window, row, column) >= 0 && rfSendMessage(window, RFM_ACCEPTTEXT, 0, 0) < 0)
            return false;
    return true;
}

// While this lives, errors come in no box: the user has read them, and tries the same again.
class KnownErrors {
public:
    explicit KnownErrors(bool areKnown) { events().areErrorsKnown = areKnown; }
    ~KnownErrors() { events().areErrorsKnown = false; }
    KnownErrors(const KnownErrors&) = delete;
};

// Decides each time that the user has closed the window. Nothing is saved, or given up, without a word from them. It
// comes back when a text is refused or changes cannot be saved; who closes it again as it is is asked whether to give
// them up.
class Closing {
public:
    Closing(Report& report, AtClosing aim) : m_report(report), m_aim(aim) {}

    bool end() {
        m_wasEverEdited |= events().wasEdited;
        if (!takeText() || !takeChanges())
            return false;
        const bool isWithRows = windowInput().isLetterWithRows();
        // If the user now saves the letter as RTF, its rows are in no file.
        return windowInput().takeLetter() && (windowInput().isLetterWithRows() == isWithRows || takeChanges());
    }
    const std::string& failure() const { return m_failure; }

    // While people work on: what is typed into fields, and the letter around them.
    void saveShown() {
        if (!acceptTypedText(m_report.window()))
            return;
        m_wasEverEdited |= std::exchange(events().wasEdited, false);
        if (m_aim == AtClosing::save)
            m_failure = saveChanges();
        else if (!saveFileOfWindow(m_report.window()))
            tellWhatIsNotSaved();
        windowInput().saveLetter();
    }

    void tellWhatIsNotSaved() const {
        if (m_aim == AtClosing::ask && m_report.changeCount() > 0 && !windowInput().isLetterWithRows())
            rfAskUser(m_report.window(),
                      windowInput().hasDatabase
                          ? u"What you typed into fields is not saved: for that the program must be started with "
                            "--update."
                          : u"What you typed into fields is not saved: these rows have no database here.",
                      nullptr);
    }

private:
    bool takeText() {
        const bool isKnown = m_isTextRefused && !events().wasEdited;
        {
            const KnownErrors errors(isKnown);
            m_isTextRefused = !acceptTypedText(m_report.window());
        }
        if (m_isTextRefused && isKnown)
            m_isTextRefused = !mayLoseText();
        return !m_isTextRefused;
    }

    bool takeChanges() {
        const bool isKnown = !m_failure.empty() && !events().wasEdited;
        if (m_aim == AtClosing::save && m_failure.empty()) {
            const Answer answer = askToSave();
            if (answer != Answer::save)
                return answer == Answer::giveUp;
        }
        if (m_aim == AtClosing::save) {
            const KnownErrors errors(isKnown);
            m_failure = saveChanges();
        }
        const bool isNews = !isKnown && !m_failure.empty();
        const bool matters = m_aim == AtClosing::save ||
                             (m_aim == AtClosing::ask && m_wasEverEdited && !windowInput().isLetterWithRows());
        const int64_t changes = matters ? m_report.changeCount() : 0;
        return changes == 0 || (!isNews && mayLose(changes));
    }

    enum class Answer { goBack, save, giveUp };
    Answer askToSave() const {
        const int64_t changes = m_report.changeCount();
        if (changes == 0)
            return Answer::save;
        const std::string text = countedRows(changes, " changed") + (changes == 1 ? " is" : " are") + " not saved yet.";
        return Answer(rfAskUser(m_report.window(), toUtf16(text).c_str(), u"&Save and Close\nClose &Without Saving"));
    }

    // The good rows are saved without those that are refused. Gives what kept some from being saved.
    std::string saveChanges() {
        if (m_report.changeCount() == 0)
            return {};
        if (m_report.hasService() && !askForRequiredValues(m_report.window()))
            return "a required value is missing, so the changes were not saved";
        try {
            m_report.update();
        } catch (const std::runtime_error& error) {
            return error.what();
        }
        const int64_t refused = m_report.changeCount();
        return refused == 0 ? "" : withDatabaseError("not saved: " + countedRows(refused, " changed"));
    }

    bool mayLose(int64_t changes) const {
        const std::string text =
            withDatabaseError(countedRows(changes, " changed") + (changes == 1 ? " is not saved" : " are not saved"));
        return rfAskUser(m_report.window(), toUtf16(text + ".\n\nClose the window all the same?").c_str(),
                         u"Close &Without Saving") != 0;
    }

    // A text that is no value of its item.
    bool mayLoseText() const {
        const RFWindow window = m_report.window();
        const auto editor = RFWindow(rfSendMessage(window, RFM_GETEDITORWINDOW, 0, 0));
        if (!rfAskUser(window, u"What was typed last does not fit its item.\n\nClose the window all the same?",
                       u"Close &Without It"))
            return false;
        rfSendMessage(editor, RF_EM_SETMODIFY, 0, 0);
        return true;
    }

    Report& m_report;
    const AtClosing m_aim;
    std::string m_failure; // of the last try to save
    bool m_isTextRefused = false, m_wasEverEdited = false;
};

} // namespace

void showWindow(Report& report, AtClosing aim) {
    WindowInput& input = windowInput();
    events().isShowing = true;
    input.leavesPreview = report.answerTo("rowframe.print.preview") != "yes";
    input.zoom = report.answerTo("rowframe.zoom");
    Closing closing(report, aim);
    const bool isLetter = report.answerTo("rowframe.processing") == kLetterStyle;
    if (isLetter)
        rfSendMessage(report.window(), RF_RT_SETSETTING, RF_RT_SAVE_BUTTON, 1);
    if (isLetter || !hasSaveButton(report)) // which Ctrl+S would press
        input.saveShown = [&] { closing.saveShown(); };
    showAs(report.window(), Medium::window);
    if (aim == AtClosing::save && !isLetter && report.answerTo("rowframe.print.preview") == "yes")
        Progress::say("rowframe: warning: this report is shown as pages, into which nobody can type. It has other "
                      "reports inside, is one of labels, or says print.preview=yes");
    rfSetEventFlags(report.window(), ~0u, ~uint32_t(RF_WANTS_SQL_PREVIEW), nullptr);
    do {
        events().wasEdited = false;
        if (rfShowWindow(report.window()) < 0)
            throw std::runtime_error("there is no display to show a window on: write a .pdf or .png instead");
    } while (!closing.end());
    input.saveShown = nullptr;
    events().isShowing = false;
    rfSendMessage(report.window(), RF_WM_SHOWWINDOW, 0, 0);
    if (report.answerTo("rowframe.querymode") == "yes") // files want the rows
        report.modify("rowframe.querymode=no");
    showAs(report.window(), Medium::paper);
    if (report.answerTo("rowframe.zoom") != input.zoom)
        report.modify("rowframe.zoom=" + input.zoom);
    events().areErrorsKnown = !closing.failure().empty();
    if (!closing.failure().empty())
        throw std::runtime_error(closing.failure());
}

void tellWithoutTerminal(const std::string& failure) {
    if (isatty(STDERR_FILENO) || events().areErrorsKnown)
        return;
    const Report none({"--show", "release 25; table(column=(type=long name=n dbname='n'))"}, Report::Seen::inWindow);
    rfAskUser(none.window(), toUtf16(failure).c_str(), nullptr);
}
