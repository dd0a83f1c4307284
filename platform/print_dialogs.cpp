/*
 * Shows Qt's own print dialog for a CVPrintChoice and returns what the user made of it. The
 * settings are carried into a QPrinter, the dialog works on that printer, and after OK they are
 * read from it in the opposite direction, so a field written before the dialog needs its
 * counterpart after it. The page set goes another way, through a combo box found inside the
 * dialog. The rest wraps a QProgressDialog that lives as long as its CVProgressDialog.
 */
#include "platform/print_dialogs.h"

#include "platform/application.h"
#include "platform/dialogs/modal.h"

#include <QComboBox>
#include <QPrintDialog>
#include <QPrinter>
#include <QProgressDialog>

namespace {
QString toQt(std::u16string_view text) {
    return QStringView(text).toString();
}

struct DuplexCode {
    int code;
    QPrinter::DuplexMode mode;
};
// Searched by code before the dialog and by mode after it, so each code and each mode may stand
// here only once.
constexpr DuplexCode kDuplexCodes[] = {{0, QPrinter::DuplexAuto},
                                       {1, QPrinter::DuplexNone},
                                       {2, QPrinter::DuplexShortSide},
                                       {3, QPrinter::DuplexLongSide}};
} // namespace

std::optional<CVPrintChoice> cvAskHowToPrint(const CVPrintChoice& before) {
    cvEnsureApplication();
    const CVPrinterSettings& settings = before.settings;
    QPrinter printer;
    printer.setPrinterName(toQt(settings.printer));
    printer.setOutputFileName(toQt(settings.fileName));
    printer.setCopyCount(std::max(settings.copies, 1));
    printer.setCollateCopies(before.isCollated);
    printer.setPageOrientation(settings.isLandscape ? QPageLayout::Landscape : QPageLayout::Portrait);
    // Qt answers Custom for a code it does not know; the printer then keeps the paper it already
    // has.
    if (settings.paperCode > 0 && QPageSize::id(settings.paperCode) != QPageSize::Custom)
        printer.setPageSize(QPageSize(QPageSize::id(settings.paperCode)));
    for (const DuplexCode& duplex : kDuplexCodes) {
        if (duplex.code == settings.duplex)
            printer.setDuplex(duplex.mode);
    }
    if (settings.color != 0)
        printer.setColorMode(settings.color == 2 ? QPrinter::GrayScale : QPrinter::Color);

    QPrintDialog dialog(&printer);
    if (before.pageCount > 0)
        dialog.setMinMax(1, before.pageCount);
    dialog.setOption(QAbstractPrintDialog::PrintPageRange, true);
    // They would only reach a job that the toolkit itself sends to the spooler.
    for (const char* name : {"pagesRadioButton", "pagesLineEdit", "reverse"})
        if (auto* control = dialog.findChild<QWidget*>(QLatin1String(name)))
            control->hide();
    // Swaps 1 and 2 and leaves 0 alone: (3 - 1) % 3 = 2, (3 - 2) % 3 = 1, 3 % 3 = 0. It undoes
    // itself, so it serves both to set the box and to read it.
    const auto inOtherOrder = [](int set) { return (3 - set) % 3; }; // the list has the odd pages first
    auto* pageSet = dialog.findChild<QComboBox*>(QStringLiteral("pageSetCombo"));
    if (pageSet)
        pageSet->setCurrentIndex(inOtherOrder(int(before.pageSet)));
    dialog.setMinimumWidth(60 * dialog.fontMetrics().averageCharWidth()); // names of printers and files are long
    if (cvRunModal(dialog, {}) != QDialog::Accepted)
        return {};

    // Custom paper, tray, quality and scale are not read back from the dialog; they pass through
    // from the old choice.
    CVPrintChoice choice = before;
    choice.settings.printer = printer.printerName().toStdU16String();
    choice.settings.fileName = printer.outputFileName().toStdU16String();
    choice.settings.copies = printer.copyCount();
    choice.isCollated = printer.collateCopies();
    choice.settings.isLandscape = printer.pageLayout().orientation() == QPageLayout::Landscape;
    if (const int code = printer.pageLayout().pageSize().windowsId(); code > 0)
        choice.settings.paperCode = code;
    for (const DuplexCode& duplex : kDuplexCodes) {
        if (duplex.mode == printer.duplex())
            choice.settings.duplex = duplex.code;
    }
    // A colour left open (0) stays open unless grey was chosen. Otherwise the answer is 2 for grey
    // and 1 for colour.
    if (printer.colorMode() == QPrinter::GrayScale || settings.color != 0)
        choice.settings.color = printer.colorMode() == QPrinter::GrayScale ? 2 : 1;
    if (pageSet && pageSet->isEnabled())
        choice.pageSet = CVPageSet(inOtherOrder(pageSet->currentIndex()));
    const bool isRange = printer.printRange() == QPrinter::PageRange;
    choice.pages = isRange ? printer.pageRanges().toString().toStdU16String() : std::u16string();
    return choice;
}

// Nobody shall look for its button with the hourglass.
class CVProgressDialog::Window : public QProgressDialog {
public:
    // Override cursors form a stack, so the destructor has to take off exactly the one put on
    // here.
    Window() { QGuiApplication::setOverrideCursor(Qt::ArrowCursor); }
    ~Window() override { QGuiApplication::restoreOverrideCursor(); }
};

CVProgressDialog::CVProgressDialog(std::u16string_view caption, std::function<void()> cancel, bool isModal) {
    cvEnsureApplication();
    m_window = std::make_unique<Window>();
    m_window->setWindowTitle(toQt(caption));
    // An empty range makes Qt show a busy bar without a percentage.
    m_window->setRange(0, 0);
    m_window->setMinimumDuration(0);
    if (isModal)
        m_window->setWindowModality(Qt::ApplicationModal);
    QObject::connect(m_window.get(), &QProgressDialog::canceled, std::move(cancel));
}

// Stands here because unique_ptr can delete a Window only where that class is complete.
CVProgressDialog::~CVProgressDialog() = default;

void CVProgressDialog::show(std::u16string_view text) {
    m_window->setLabelText(toQt(text));
    m_window->show();
}
