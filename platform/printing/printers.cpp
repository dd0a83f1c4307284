#include "platform/printing/printers.h"

#include "platform/printing/print_queue.h"
#include "platform/printing/spooler.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {
QString toQt(std::u16string_view text) {
    return QStringView(text).toString();
}

int pixels(double millimetres) {
    return int(std::lround(millimetres * kPaperResolution / 25.4));
}

double scaleOf(const CVPrinterSettings& settings) {
    return settings.scale > 0 ? settings.scale / 100.0 : 1;
}

bool isTurned(const CVPrinterSettings& settings, const QPageSize& paper) {
    // A paper that is no common one, such as a label, may be wider than long without lying on its side.
    const QSizeF size = paper.size(QPageSize::Millimeter);
    const bool isWide = size.width() > size.height();
    const bool isCommon = settings.customPaper.width == 0 && paper.id() != QPageSize::Custom;
    return isCommon ? settings.isLandscape != isWide : settings.isLandscape && !isWide;
}

// The sheet as the printer has it.
CVDeviceMetrics metricsOf(const CVPrinterSettings& settings) {
    const CVPrintQueue queue(settings.printer);
    const QPageSize page = queue.paperFor(settings);
    QSizeF paper = page.size(QPageSize::Millimeter);
    if (isTurned(settings, page))
        paper.transpose();
    return {CVDeviceKind::printer,
            kPaperResolution,
            kPaperResolution,
            {pixels(paper.width()), pixels(paper.height())},
            settings.fileName.empty() ? queue.printsInColor(settings) : settings.color != 2};
}

// What of the sheet the printer can reach. A hair's breadth beyond it no letter is lost.
CVRect reachedOf(const CVPrinterSettings& settings, CVSize sheet) {
    constexpr double kHair = 0.3; // millimetres
    const CVPrintQueue queue(settings.printer);
    const QPageSize paper = queue.paperFor(settings);
    QMarginsF border = queue.borderOf(paper) - kHair;
    if (isTurned(settings, paper)) { // each printer to its own side, and the back of a sheet to the other one
        const double beside = std::max(border.top(), border.bottom()), above = std::max(border.left(), border.right());
        border = {beside, above, beside, above};
    }
    return {pixels(border.left()), pixels(border.top()), sheet.width - pixels(border.right()),
            sheet.height - pixels(border.bottom())};
}

// With a scale of 50 percent a sheet takes twice as much in both directions.
CVDeviceMetrics enlarged(CVDeviceMetrics metrics, double factor) {
    metrics.size = {int(std::lround(metrics.size.width * factor)), int(std::lround(metrics.size.height * factor))};
    return metrics;
}
} // namespace

std::u16string cvDefaultPrinterName() {
    // "system default destination: NAME"
    const CVSpoolerAnswer answer = cvAskSpooler(QStringLiteral("lpstat"), {QStringLiteral("-d")});
    const qsizetype colon = answer.isGood ? answer.text.indexOf(": ") : -1;
    return colon < 0 ? std::u16string() : QString::fromUtf8(answer.text.mid(colon + 2).trimmed()).toStdU16String();
}

std::vector<std::u16string> cvPrinterNames() {
    std::vector<std::u16string> names;
    const CVSpoolerAnswer answer = cvAskSpooler(QStringLiteral("lpstat"), {QStringLiteral("-e")});
    if (!answer.isGood)
        return names;
    const std::u16string first = cvDefaultPrinterName();
    for (const QByteArray& line : answer.text.split('\n')) {
        const std::u16string name = QString::fromUtf8(line.trimmed()).toStdU16String();
        if (!name.empty())
            names.insert(name == first ? names.begin() : names.end(), name);
    }
    return names;
}

std::u16string cvSpoolerTrouble() {
    const CVSpoolerAnswer answer = cvAskSpooler(QStringLiteral("lpstat"), {QStringLiteral("-e")});
    if (!answer.isGood)
        return QString::fromUtf8(answer.text).trimmed().toStdU16String();
    return answer.text.trimmed().isEmpty() && cvIsSpoolerStopped() ? u"The print service is not running."
                                                                   : std::u16string();
}

void cvForgetPrinters() {
    cvForgetSpoolerAnswers();
}

CVPrinterAbilities cvPrinterAbilities(std::u16string_view printer) {
    const CVPrintQueue queue(printer);
    return {queue.papers(), queue.trays(), queue.hasColor(), queue.hasBothSides()};
}

std::u16string cvPrinterObjection(const CVPrinterSettings& settings) {
    return CVPrintQueue(settings.printer).objectionTo(settings).toStdU16String();
}

std::optional<CVSize> cvPaperSize(int code, int dpiX, int dpiY) {
    const QPageSize::PageSizeId id = QPageSize::id(code);
    if (id == QPageSize::Custom)
        return {};
    const QSizeF millimetres = QPageSize(id).size(QPageSize::Millimeter);
    return CVSize{int(std::lround(millimetres.width() * dpiX / 25.4)),
                  int(std::lround(millimetres.height() * dpiY / 25.4))};
}

int cvPaperCode(CVSize size, int dpi) {
    const auto [shorter, longer] = std::minmax(size.width, size.height);
    const QSizeF millimetres(shorter * 25.4 / dpi, longer * 25.4 / dpi);
    const QPageSize::PageSizeId id = QPageSize::id(millimetres, QPageSize::Millimeter, QPageSize::FuzzyMatch);
    return id == QPageSize::Custom ? 0 : QPageSize::windowsId(id);
}

CVDeviceMetrics cvPrinterMetrics(const CVPrinterSettings& settings) {
    return enlarged(metricsOf(settings), 1 / scaleOf(settings));
}

CVRect cvPrintedArea(const CVPrinterSettings& settings) {
    return reachedOf(settings, metricsOf(settings).size);
}

CVPrinter::CVPrinter(const CVPrinterSettings& settings, std::function<bool()> mayLoseText)
    : m_settings(settings), m_mayLoseText(std::move(mayLoseText)), m_scale(scaleOf(settings)) {
    const CVDeviceMetrics sheet = metricsOf(settings);
    m_metrics = enlarged(sheet, 1 / m_scale);
    CVPdfOptions options;
    options.page = sheet.size;
    options.dpi = kPaperResolution;
    options.title = settings.documentName;
    options.isColor = sheet.isColor;
    options.printOf = settings.printOf;
    if (settings.fileName.empty()) {
        m_spoolFile.emplace(u".pdf");
        m_printsBothSides = CVPrintQueue(settings.printer).printsBothSides(settings);
        options.reached = reachedOf(settings, sheet.size);
    }
    m_pages = std::make_unique<CVPdfFile>(m_spoolFile ? m_spoolFile->name() : settings.fileName, options);
}

CVDevice* CVPrinter::beginSheet() {
    CVDevice* device = m_pages->beginSheet();
    if (device)
        device->scale(m_scale, m_scale);
    return device;
}

bool CVPrinter::endSheet() {
    ++m_sheets;
    return m_pages->endSheet();
}

// The back of the page before stays empty.
bool CVPrinter::beginPaper() {
    const bool isOnBack = m_printsBothSides && m_sheets % 2 != 0;
    return !isOnBack || (beginSheet() && endSheet());
}

bool CVPrinter::finish() {
    if (!m_spoolFile)
        return m_pages->finish();
    if (m_sheets > 0 && m_pages->losesText() && m_mayLoseText && !m_mayLoseText())
        return false;
    return m_sheets == 0 || (m_pages->finish() && sendToSpooler());
}

bool CVPrinter::sendToSpooler() {
    QStringList arguments{QStringLiteral("-d"), toQt(m_settings.printer), QStringLiteral("-t"),
                          toQt(m_settings.documentName)};
    if (m_settings.copies > 1)
        arguments << QStringLiteral("-n") << QString::number(m_settings.copies);
    for (const QString& option : CVPrintQueue(m_settings.printer).optionsFor(m_settings))
        arguments << QStringLiteral("-o") << option;
    arguments << QStringLiteral("--") << toQt(m_spoolFile->name());
    const CVSpoolerAnswer answer = cvGiveToSpooler(arguments);
    if (!answer.isGood) {
        // "/usr/bin/lp: Error - The printer or class does not exist."
        QString complaint = QString::fromUtf8(answer.text).trimmed();
        for (const char* prefix : {"lp: ", "Error - "})
            if (const qsizetype at = complaint.indexOf(QLatin1String(prefix)); at >= 0)
                complaint.remove(0, at + qsizetype(std::strlen(prefix)));
        m_refusal = complaint.toStdU16String();
    }
    return answer.isGood;
}
