/*
 * Asks how to print in a dialog built from a table, and shows the progress of long work.
 * PrintDialog fills its lists from the report's settings and the printer's abilities. Each change
 * comes in through noticed, which refreshes the lists first and the page numbers after them. Lists
 * hold plain positions, so m_codes keeps the code behind each entry, and chosen turns positions
 * back into settings. Only accept writes the result. The progress window is a narrow line that
 * leaves the keyboard to the window where the user works.
 */
#include "platform/printing/print_dialogs.h"

#include "platform/desktop/application.h"
#include "platform/dialogs/dialog.h"
#include "platform/dialogs/file_box.h"
#include "platform/dialogs/modal.h"
#include "platform/dialogs/spoken_fields.h"
#include "resources/dialogs/tables.h"

#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QWindow>

#include <algorithm>
#include <map>

namespace {
using namespace printDialog;

// Stands for code 0, which leaves the matter to the printer.
const CVPrinterChoice kAsPrinter{0, u"As the printer has it"};
constexpr int kMostCopies = 9999, kMostPages = 999'999;

// Offers what the chosen printer can do, and what the report asks for: another printer changes none of its settings.
class PrintDialog final : CVDialogOwner {
public:
    explicit PrintDialog(const CVPrintChoice& before)
        : m_choice(before), m_printers(cvPrinterNames()), m_dialog(kTable, *this) {
        std::vector<CVListEntry> names;
        for (const std::u16string& name : m_printers)
            names.push_back({name});
        // This entry has no printer behind it. Its position equals m_printers.size(), and
        // isIntoFile knows it by that.
        names.push_back({u"PDF file"});
        m_dialog.setEntries(printer, names);
        const auto own = std::ranges::find(m_printers, before.settings.printer);
        const bool isFile = !before.settings.fileName.empty();
        // A printer that is not in the list gives the end position, which is the entry for the PDF
        // file; the same happens when there are no printers at all.
        m_dialog.setValue(printer, isFile ? int(m_printers.size()) : int(own - m_printers.begin()));

        offer(orientation, {{0, u"Portrait"}, {1, u"Landscape"}}, before.settings.isLandscape);
        m_dialog.setRange(copies, 1, kMostCopies);
        m_dialog.setValue(copies, std::max(before.settings.copies, 1));
        m_dialog.setValue(isCollated, before.isCollated);
        // Here codes and positions agree, which lets accept read the position directly.
        offer(pageSet, {{0, u"All"}, {1, u"Even pages"}, {2, u"Odd pages"}}, int(before.pageSet));
        // Needs the printer to be selected already, and has to come before countPages: that calls
        // chosen, whose lookup in m_codes throws for a list not yet offered.
        offerAbilities(before.settings);
        for (const int page : {from, to})
            m_dialog.setEnabled(page, false);
        countPages();
        m_dialog.setShown(isShown, m_shown.from > 0);
        const std::u16string trouble = m_printers.empty() ? cvSpoolerTrouble() : std::u16string();
        m_dialog.setText(whyNone, trouble.empty() ? trouble : u"No printer: " + trouble);
        m_dialog.setShown(whyNone, !trouble.empty());
    }

    // Any end other than OK drops m_choice, so accept may leave it half changed when it returns
    // false.
    std::optional<CVPrintChoice> run() { return m_dialog.run() == kOkButton ? std::optional(m_choice) : std::nullopt; }

private:
    void noticed(int id, CVNotice notice) override {
        // chosen still reads the codes of the old lists here, so what the user had set is carried
        // over before offer replaces them.
        if (id == printer && notice == CVNotice::selected)
            offerAbilities(withoutOwn(chosen()));
        // Runs after the new lists are in place, because the number of pages depends on paper,
        // orientation and printer as chosen.
        if ((id == printer || id == paper || id == orientation) && notice == CVNotice::selected)
            countPages();
        if (id == hasRange && notice == CVNotice::clicked)
            for (const int page : {from, to})
                m_dialog.setEnabled(page, m_dialog.value(hasRange) != 0);
        if (id == isShown && notice == CVNotice::clicked)
            chooseShown();
        if (id == kCancelButton && notice == CVNotice::clicked)
            m_dialog.end(kCancelButton);
        // If accept returns false, the dialog stays open with everything as the user set it.
        if (id == kOkButton && notice == CVNotice::clicked && accept())
            m_dialog.end(kOkButton);
    }

    bool isIntoFile() const { return m_dialog.value(printer) >= int(m_printers.size()); }

    // A range that reaches to the last page goes on doing so.
    void countPages() {
        // A count of 0 means that the number of pages is not known; the upper limit is then
        // kMostPages.
        m_shown = m_choice.countPages(chosen());
        const int lastPage = m_shown.all > 0 ? m_shown.all : kMostPages;
        // Judged by the old last page, before the limits change. If 10 pages become 12, a range up
        // to 10 now ends at 12, while one up to 5 still ends at 5. On the first call m_lastPage is
        // 0 and the end is set in any case.
        const bool reachesEnd = m_lastPage == 0 || m_dialog.value(to) >= m_lastPage;
        for (const int page : {from, to})
            m_dialog.setRange(page, 1, lastPage);
        if (reachesEnd)
            m_dialog.setValue(to, lastPage);
        m_lastPage = lastPage;
        // The pages shown may have other numbers after a new count, so a ticked box sets its range
        // again.
        if (m_dialog.value(isShown) != 0)
            chooseShown();
    }

    // Sets the range to the pages that are shown, so that the user need not find them out.
    void chooseShown() {
        // Ticking takes over the pages shown; unticking goes back to all pages without a range.
        // The fields are locked in both cases: first because the box rules them, then because no
        // range is active.
        const bool isChosen = m_dialog.value(isShown) != 0;
        m_dialog.setValue(hasRange, isChosen);
        m_dialog.setValue(from, isChosen ? m_shown.from : 1);
        m_dialog.setValue(to, isChosen ? m_shown.to : m_lastPage);
        for (const int page : {from, to})
            m_dialog.setEnabled(page, false);
    }

    // What only the last printer had says nothing to another.
    static CVPrinterSettings withoutOwn(CVPrinterSettings settings) {
        // Codes from kFirstOwnPaper and kFirstOwnTray on are counted by each printer for itself,
        // so the same number could mean something else on the next one. They fall back to 0.
        settings.paperCode = settings.paperCode < kFirstOwnPaper ? settings.paperCode : 0;
        settings.paperSource = settings.paperSource < kFirstOwnTray ? settings.paperSource : 0;
        return settings;
    }

    // Fills a list and selects the given code. A code missing from the choices gets an entry of
    // its own at the front, so a wish the printer cannot meet stays visible and is not silently
    // changed. The search for the position therefore finds it in every case.
    void offer(int list, std::vector<CVPrinterChoice> choices, int code) {
        if (std::ranges::find(choices, code, &CVPrinterChoice::code) == choices.end())
            choices.insert(choices.begin(), {code, u"As the report has it"});
        std::vector<CVListEntry> entries;
        // Has to keep the same order and length as the entries, since chosen uses a position in
        // the one as an index into the other.
        m_codes[list].clear();
        for (const CVPrinterChoice& choice : choices) {
            entries.push_back({choice.name});
            m_codes[list].push_back(choice.code);
        }
        m_dialog.setEntries(list, entries);
        m_dialog.setValue(list, int(std::ranges::find(m_codes[list], code) - m_codes[list].begin()));
        // With a single entry there is nothing to decide.
        m_dialog.setEnabled(list, entries.size() > 1);
    }

    void offerAbilities(const CVPrinterSettings& settings) {
        // For a file no printer is asked; m_printers has no element at that position.
        const CVPrinterAbilities abilities =
            isIntoFile() ? CVPrinterAbilities{} : cvPrinterAbilities(m_printers[size_t(m_dialog.value(printer))]);
        const auto withUsual = [](std::vector<CVPrinterChoice> choices) {
            choices.insert(choices.begin(), kAsPrinter);
            return choices;
        };
        const bool hasOwnSize = settings.customPaper.width > 0;
        // For a size of the report's own the list is passed empty. offer then adds the report's
        // entry alone and locks the list, so no paper code can be picked beside the custom size.
        offer(paper, hasOwnSize ? std::vector<CVPrinterChoice>() : withUsual(abilities.papers), settings.paperCode);
        offer(tray, withUsual(abilities.trays), settings.paperSource);
        std::vector<CVPrinterChoice> ways = {kAsPrinter, {1, u"One side"}};
        // The long edge comes first though its code is 3. This is harmless because selections are
        // read through m_codes and not by position.
        if (abilities.hasBothSides) {
            ways.push_back({3, u"Both sides, turned over the long edge"});
            ways.push_back({2, u"Both sides, turned over the short edge"});
        }
        offer(sides, isIntoFile() ? std::vector{kAsPrinter} : ways, settings.duplex);
        std::vector<CVPrinterChoice> shades = {kAsPrinter, {2, u"Grey"}};
        if (abilities.hasColor)
            shades.push_back({1, u"In colour"});
        offer(colors, shades, settings.color);
    }

    CVPrinterSettings chosen() const {
        CVPrinterSettings settings = m_choice.settings;
        // A negative value, with nothing selected, reads as the first entry.
        const auto codeOf = [&](int list) { return m_codes.at(list)[size_t(std::max(m_dialog.value(list), 0))]; };
        settings.paperCode = codeOf(paper);
        settings.isLandscape = codeOf(orientation) != 0;
        settings.paperSource = codeOf(tray);
        settings.duplex = codeOf(sides);
        settings.color = codeOf(colors);
        settings.copies = m_dialog.value(copies);
        // For a file the former printer name stays in the settings.
        if (!isIntoFile())
            settings.printer = m_printers[size_t(m_dialog.value(printer))];
        return settings;
    }

    // False when the user thinks again about the file.
    bool accept() {
        m_choice.settings = chosen();
        // A file name from an earlier job must not survive when a printer is chosen now; it would
        // send the pages into that file.
        m_choice.settings.fileName.clear();
        if (isIntoFile()) {
            const std::optional<CVFileAnswer> answer = cvAskForFile(
                {.title = u"Print to file", .isSaving = true, .types = {{u"PDF", u"*.pdf"}}}, m_dialog.asParent());
            if (!answer)
                return false;
            m_choice.settings.fileName = answer->file;
        }
        m_choice.isCollated = m_dialog.value(isCollated) != 0;
        m_choice.pageSet = CVPageSet(m_dialog.value(pageSet));
        // Empty pages mean no range. Otherwise the text is first and last page, such as "3-7".
        m_choice.pages.clear();
        if (m_dialog.value(hasRange) != 0)
            m_choice.pages = QStringLiteral("%1-%2").arg(m_dialog.value(from)).arg(m_dialog.value(to)).toStdU16String();
        return true;
    }

    CVPrintChoice m_choice;
    // Constant, because positions in the printer list serve as indices into it as long as the
    // dialog lives.
    const std::vector<std::u16string> m_printers;
    std::map<int, std::vector<int>> m_codes; // of the entries of each list
    int m_lastPage = 0;
    CVPageCount m_shown;
    // Declared last, so that it is built after the members that noticed reads and is destroyed
    // before them.
    CVDialog m_dialog;
};
} // namespace

std::optional<CVPrintChoice> cvAskHowToPrint(const CVPrintChoice& before) {
    cvEnsureApplication();
    return PrintDialog(before).run();
}

// Behind a question that was just answered, no window has the focus yet: then it is the only one that can be seen.
static QWindow* windowAtWork() {
    if (QWindow* const window = QGuiApplication::focusWindow())
        return window;
    QWindowList windows = QGuiApplication::topLevelWindows();
    windows.removeIf([](const QWindow* window) { return !window->isVisible(); });
    // With several visible windows nothing tells which one is meant, so there is none.
    return windows.size() == 1 ? windows.front() : nullptr;
}

// A line at the lower edge of the window where somebody waits, or below it.
class CVProgressDialog::Window : public QDialog {
public:
    Window(const QString& caption, std::function<void()> cancel, CVStillMeant isStillMeant) : m_home(windowAtWork()) {
        setObjectName(QStringLiteral("progress"));
        setWindowTitle(caption);
        auto* const line = new QHBoxLayout(this);
        auto* const work = new QLabel(caption, this);
        QFont bold = font();
        bold.setBold(true);
        work->setFont(bold);
        auto* const end = new QPushButton(QStringLiteral("Cancel"), this);
        end->setFocusPolicy(Qt::NoFocus);
        // The layout makes all three children of the dialog. m_text is a member all the same: it
        // is destroyed before the base class deletes its children, and takes itself off their
        // list. The stretch below gives it the spare width.
        for (QWidget* part : {static_cast<QWidget*>(work), static_cast<QWidget*>(&m_text), static_cast<QWidget*>(end)})
            line->addWidget(part);
        line->setContentsMargins(kMargin, 2, 2, 2);
        line->setStretch(1, 1);
        connect(end, &QPushButton::clicked, this, &QDialog::reject);
        // The button and Esc both end in rejected, so cancel is called from one place. It is
        // copied here, which must happen before it is moved away below.
        connect(this, &QDialog::rejected, this, cancel);
        // Whoever types goes on in their window. Keys that come while a desktop hands the focus back would be lost.
        // Before there is a window, the line is one, and takes the keys, for Esc.
        if (std::ranges::any_of(QGuiApplication::topLevelWindows(), &QWindow::isVisible)) {
            setAttribute(Qt::WA_ShowWithoutActivating);
            setWindowFlags(windowFlags() | Qt::WindowDoesNotAcceptFocus | Qt::FramelessWindowHint);
            cvSpeakOnceShown(*this);
            // Creates the native window; before that windowHandle would return null.
            winId();
            windowHandle()->setTransientParent(m_home); // the desktop keeps it in front of that
        }
        m_others.emplace(*this, std::move(cancel), std::move(isStillMeant));
        // The pointer must stay an arrow over the button, although the program shows an hourglass meanwhile.
        QGuiApplication::setOverrideCursor(Qt::ArrowCursor);
    }
    ~Window() override { QGuiApplication::restoreOverrideCursor(); }

    void tell(const QString& text) {
        // Later calls only change the text. A line that is already visible is neither moved nor
        // resized.
        m_text.setText(text);
        if (isVisible())
            return;
        // placeBelow reads the height, so the size has to be settled first.
        adjustSize();
        // m_home may be null, or its window gone meanwhile; the desktop then finds a place.
        if (m_home && testAttribute(Qt::WA_ShowWithoutActivating))
            placeBelow(m_home->frameGeometry(), m_home->screen()->availableGeometry());
        show();
    }

private:
    static constexpr int kMargin = 8;

    void placeBelow(const QRect& window, const QRect& room) {
        // At least the width the content needs or 60 percent of the window, at most the whole
        // window. For a window 1000 wide, a content of 300 gives 600, one of 700 gives 700, one of
        // 1200 gives 1000.
        const int width = std::min(std::max(sizeHint().width(), kShare * window.width() / 100), window.width());
        setGeometry(window.left(), std::min(window.bottom() + 1, room.bottom() + 1 - height()), width, height());
    }
    static constexpr int kShare = 60; // of the window, in percent: the text grows

    // Turns null by itself if that window is deleted while the work goes on.
    const QPointer<QWindow> m_home;
    QLabel m_text;
    std::optional<CVKeptInput> m_others;
};

CVProgressDialog::CVProgressDialog(std::u16string_view caption, std::function<void()> cancel,
                                   CVStillMeant isStillMeant) {
    // Must come first, since Qt allows no widget before the application object exists.
    cvEnsureApplication();
    m_window = std::make_unique<Window>(cvQtText(caption), std::move(cancel), std::move(isStillMeant));
}

// Written here because Window is complete only in this place, and unique_ptr needs that to delete
// it.
CVProgressDialog::~CVProgressDialog() = default;

void CVProgressDialog::show(std::u16string_view text) {
    m_window->tell(cvQtText(text));
}
