/*
 * Lists the printers, works out the sheet a job draws on, and prints by way of a PDF file. The
 * lists come from lpstat and are remembered for a short time. metricsOf gives the sheet in its
 * true size and enlarged adapts it to the scale; callers draw on the enlarged sheet, while the PDF
 * page keeps the true one. A CVPrinter takes sheets between beginSheet and endSheet, and finish
 * closes the file and, unless the user named a file, hands it to lp.
 */
#include "platform/printers.h"

#include "platform/application.h"

#include <QFileInfo>
#include <QPageSize>
#include <QPrinter>
#include <QPrinterInfo>
#include <QProcess>
#include <QStandardPaths>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <mutex>

namespace {
constexpr int kSpoolerPatience = 30'000; // milliseconds
constexpr double kUsualBorder = 4.2;     // millimetres that printers leave white

QString toQt(std::u16string_view text) {
    return QStringView(text).toString();
}

// The output of a command of the spooler, in English; nothing when it fails or does not exist.
std::optional<QByteArray> ask(const QString& command, const QStringList& arguments) {
    // Trying to start what is not there would cost a descriptor.
    if (QStandardPaths::findExecutable(command).isEmpty())
        return {};
    QProcess process;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // The callers read the answer by its wording, which would otherwise follow the language of the
    // system.
    environment.insert(QStringLiteral("LC_ALL"), QStringLiteral("C"));
    process.setProcessEnvironment(environment);
    process.start(command, arguments, QIODevice::ReadOnly);
    // waitForFinished is also false when the command could not start. A command still running
    // after the time limit is killed when the QProcess goes out of scope.
    if (!process.waitForFinished(kSpoolerPatience) || process.exitStatus() != QProcess::NormalExit ||
        process.exitCode() != 0)
        return {};
    return process.readAllStandardOutput();
}

// Printers seldom come and go, while a server may lay out many reports in a second: an answer serves for a while.
std::optional<QByteArray> askAboutPrinters(const QString& option) {
    using Clock = std::chrono::steady_clock;
    struct Answer {
        std::optional<QByteArray> text;
        Clock::time_point validUntil;
    };
    // The lock is held while lpstat runs, so threads that ask at the same moment wait and then
    // share the one answer.
    static std::mutex mutex;
    static std::map<QString, Answer> answers;
    const std::lock_guard lock(mutex);
    // Another spooler may have been installed meanwhile.
    const QFileInfo command(QStandardPaths::findExecutable(QStringLiteral("lpstat")));
    // Path and size of the command are part of the key: an lpstat at another place or of another
    // size gets a fresh entry. References into a std::map stay valid as it grows.
    Answer& answer = answers[option + command.filePath() + QString::number(command.size())];
    // A new entry has the clock's zero point as its limit and is filled at once. The 30 seconds
    // start after the command has ended, and a failure is remembered for as long as an answer.
    if (Clock::now() >= answer.validUntil)
        answer = {ask(QStringLiteral("lpstat"), {option}), Clock::now() + std::chrono::seconds(30)};
    return answer.text;
}

// Custom paper goes first, then the code, then the usual paper of the printer, then A4. The result
// is as the paper is defined; metricsOf turns it.
QPageSize pageSizeOf(const CVPrinterSettings& settings) {
    if (settings.customPaper.width > 0 && settings.customPaper.height > 0)
        return QPageSize(QSizeF(settings.customPaper.width / 10.0, settings.customPaper.height / 10.0),
                         QPageSize::Millimeter, {}, QPageSize::ExactMatch);
    if (settings.paperCode > 0) {
        if (const QPageSize::PageSizeId id = QPageSize::id(settings.paperCode); id != QPageSize::Custom)
            return QPageSize(id);
    }
    const QPrinterInfo info = QPrinterInfo::printerInfo(toQt(settings.printer));
    return info.isNull() || !info.defaultPageSize().isValid() ? QPageSize(QPageSize::A4) : info.defaultPageSize();
}

QMarginsF bordersOf(const CVPrinterSettings& settings) {
    const QPrinterInfo info = QPrinterInfo::printerInfo(toQt(settings.printer));
    if (info.isNull())
        return {kUsualBorder, kUsualBorder, kUsualBorder, kUsualBorder};
    QPrinter printer(info);
    // The paper has to be set before the margins are read, as they may depend on it.
    printer.setPageSize(pageSizeOf(settings));
    return printer.pageLayout().minimumMargins() * (25.4 / 72); // given in points
}

CVDeviceMetrics metricsOf(const CVPrinterSettings& settings) {
    cvEnsureApplication();
    // At 600 pixels per inch, 210 mm are 4960.6 pixels, rounded to 4961.
    const auto pixels = [](double millimetres) { return int(std::lround(millimetres * kPaperResolution / 25.4)); };
    QSizeF paper = pageSizeOf(settings).size(QPageSize::Millimeter);
    // A file has no edge that a printer cannot reach, so the whole paper is printable.
    QMarginsF border = settings.fileName.empty() ? bordersOf(settings) : QMarginsF();
    // Paper of a size of its own, such as a band of labels, may be wider than long without lying on its side.
    const bool isWide = paper.width() > paper.height();
    // Standard paper is turned whenever its shape differs from the orientation asked for. Custom
    // paper is turned only to make it wide: 100 x 50 mm in portrait stays 100 x 50, and 50 x 100
    // in landscape becomes 100 x 50.
    if (settings.customPaper.width > 0 ? settings.isLandscape && !isWide : settings.isLandscape != isWide) {
        paper.transpose();
        // The margins go along with a quarter turn to the left: the old top edge becomes the left
        // one, the old right edge the top.
        border = {border.top(), border.right(), border.bottom(), border.left()};
    }
    CVDeviceMetrics metrics{CVDeviceKind::printer, kPaperResolution, kPaperResolution};
    metrics.paper = {pixels(paper.width()), pixels(paper.height())};
    metrics.offset = {pixels(border.left()), pixels(border.top())};
    // Taken as what is left of the rounded paper, so offset, printable area and far border add up
    // to it exactly.
    metrics.printable = {metrics.paper.width - metrics.offset.x - pixels(border.right()),
                         metrics.paper.height - metrics.offset.y - pixels(border.bottom())};
    metrics.isColor = settings.color != 2;
    return metrics;
}

// The paper and where it comes from, as the spooler names them.
QString mediaOf(const CVPrinterSettings& settings) {
    struct Tray {
        int code;
        const char* name;
    };
    constexpr Tray kTrays[] = {{1, "Upper"},    {2, "Lower"}, {3, "Middle"},  {4, "Manual"},         {5, "Envelope"},
                               {6, "Envelope"}, {7, "Auto"},  {8, "Tractor"}, {11, "LargeCapacity"}, {14, "Cassette"}};
    QStringList media;
    if (settings.customPaper.width > 0 && settings.customPaper.height > 0)
        media << QStringLiteral("Custom.%1x%2mm")
                     .arg(settings.customPaper.width / 10.0)
                     .arg(settings.customPaper.height / 10.0);
    else if (settings.paperCode > 0)
        media << pageSizeOf(settings).key();
    // A tray code that is not in the table is dropped, and the printer chooses. If there is no
    // paper either, the result is empty and no media option is sent.
    if (const auto tray = std::ranges::find(kTrays, settings.paperSource, &Tray::code); tray != std::end(kTrays))
        media << QString::fromLatin1(tray->name);
    return media.join(u',');
}

double scaleOf(const CVPrinterSettings& settings) {
    return settings.scale > 0 ? settings.scale / 100.0 : 1;
}

// With a scale of 50 percent a sheet takes twice as much in both directions.
CVDeviceMetrics enlarged(CVDeviceMetrics metrics, double factor) {
    // Only lengths grow; the resolution stays. With factor 2 a width of 4961 becomes 9922.
    for (int* length : {&metrics.paper.width, &metrics.paper.height, &metrics.printable.width,
                        &metrics.printable.height, &metrics.offset.x, &metrics.offset.y})
        *length = int(std::lround(*length * factor));
    return metrics;
}
} // namespace

std::u16string cvDefaultPrinterName() {
    // "system default destination: NAME"
    const std::optional<QByteArray> answer = askAboutPrinters(QStringLiteral("-d"));
    if (!answer)
        return {};
    // An answer without a colon names no printer.
    const qsizetype colon = answer->indexOf(": ");
    return colon < 0 ? std::u16string() : QString::fromUtf8(answer->mid(colon + 2).trimmed()).toStdU16String();
}

std::vector<std::u16string> cvPrinterNames() {
    std::vector<std::u16string> names;
    const std::optional<QByteArray> answer = askAboutPrinters(QStringLiteral("-e"));
    if (!answer)
        return names;
    // May ask lpstat a second time, with another option. The lock is free again by now, as
    // askAboutPrinters holds it only during its own call.
    const std::u16string first = cvDefaultPrinterName();
    for (const QByteArray& line : answer->split('\n')) {
        const std::u16string name = QString::fromUtf8(line.trimmed()).toStdU16String();
        // The default printer goes to the front, the others keep the order in which lpstat lists
        // them.
        if (!name.empty())
            names.insert(name == first ? names.begin() : names.end(), name);
    }
    return names;
}

std::optional<CVSize> cvPaperSize(int code, int dpiX, int dpiY) {
    const QPageSize::PageSizeId id = QPageSize::id(code);
    if (id == QPageSize::Custom)
        return {};
    const QSizeF millimetres = QPageSize(id).size(QPageSize::Millimeter);
    // Width goes by the horizontal resolution, height by the vertical: A4 at 600 in both gives
    // 4961 x 7016.
    return CVSize{int(std::lround(millimetres.width() * dpiX / 25.4)),
                  int(std::lround(millimetres.height() * dpiY / 25.4))};
}

CVDeviceMetrics cvPrinterMetrics(const CVPrinterSettings& settings) {
    return enlarged(metricsOf(settings), 1 / scaleOf(settings));
}

CVPrinter::CVPrinter(const CVPrinterSettings& settings) : m_settings(settings), m_scale(scaleOf(settings)) {
    // Kept apart from m_metrics because the page of the file must have the real size of the paper,
    // whatever the scale.
    const CVDeviceMetrics sheet = metricsOf(settings);
    m_metrics = enlarged(sheet, 1 / m_scale);
    CVPdfOptions options;
    options.page = sheet.paper;
    options.dpi = kPaperResolution;
    options.title = settings.documentName;
    options.isColor = sheet.isColor;
    // Without a file name the pages go to a temporary file. It is declared before m_pages, so the
    // writer is destroyed first and the file after it.
    if (settings.fileName.empty())
        m_spoolFile.emplace(u".pdf");
    m_pages = std::make_unique<CVPdfFile>(m_spoolFile ? m_spoolFile->name() : settings.fileName, options);
}

CVDevice* CVPrinter::beginSheet() {
    CVDevice* device = m_pages->beginSheet();
    if (!device)
        return nullptr;
    // The offset is already enlarged, so the scale has to be set before it. At 50 percent a border
    // of 99 pixels is held as 198, and the scale of 0.5 brings it back to 99.
    device->scale(m_scale, m_scale);
    device->translate(m_metrics.offset.x, m_metrics.offset.y);
    return device;
}

bool CVPrinter::endSheet() {
    // Set even if the sheet fails, so finish still tries to close the file and reports how that
    // went.
    m_hasSheets = true;
    return m_pages->endSheet();
}

bool CVPrinter::finish() {
    if (!m_spoolFile)
        return m_pages->finish();
    // A spooled job without sheets counts as done and sends nothing. Otherwise the file must be
    // complete before lp reads it.
    return !m_hasSheets || (m_pages->finish() && sendToSpooler());
}

bool CVPrinter::sendToSpooler() const {
    // QProcess passes each entry as one argument without a shell, so names with spaces need no
    // quotes.
    QStringList arguments{QStringLiteral("-d"), toQt(m_settings.printer), QStringLiteral("-t"),
                          toQt(m_settings.documentName)};
    const auto option = [&](const QString& text) { arguments << QStringLiteral("-o") << text; };
    if (m_settings.copies > 1) {
        arguments << QStringLiteral("-n") << QString::number(m_settings.copies);
        option(QStringLiteral("collate=false"));
    }
    if (const QString media = mediaOf(m_settings); !media.isEmpty())
        option(QStringLiteral("media=") + media);
    struct Choice {
        int value;
        std::vector<const char*> options;
    };
    // The place in each list is the value less one. The value 0 and values beyond the list send no
    // option.
    const Choice choices[] = {
        {m_settings.duplex, {"sides=one-sided", "sides=two-sided-short-edge", "sides=two-sided-long-edge"}},
        {m_settings.color, {"print-color-mode=color", "print-color-mode=monochrome"}},
        {m_settings.quality, {"print-quality=5", "print-quality=4", "print-quality=3", "print-quality=3"}},
    };
    for (const Choice& choice : choices) {
        if (choice.value > 0 && choice.value <= int(choice.options.size()))
            option(QString::fromLatin1(choice.options[std::size_t(choice.value - 1)]));
    }
    // After "--" lp takes nothing more for an option, however the file is called.
    arguments << QStringLiteral("--") << toQt(m_spoolFile->name());
    // True means that lp took the job, not that it has been printed.
    return ask(QStringLiteral("lp"), arguments).has_value();
}
