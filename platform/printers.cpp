#include "platform/printers.h"

#include "platform/application.h"
#include "platform/files.h"

#include <QPageSize>
#include <QPrinter>
#include <QPrinterInfo>
#include <QProcess>
#include <QTemporaryFile>

#include <cmath>

namespace {
constexpr int kResolution = 600;
constexpr int kSpoolerPatience = 30'000; // milliseconds
constexpr double kUsualBorder = 4.2;     // millimetres that printers leave white

QString toQt(std::u16string_view text) {
    return QStringView(text).toString();
}

// The output of a command of the spooler, in English; nothing when it fails or does not exist.
std::optional<QByteArray> ask(const QString& command, const QStringList& arguments) {
    QProcess process;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("LC_ALL"), QStringLiteral("C"));
    process.setProcessEnvironment(environment);
    process.start(command, arguments, QIODevice::ReadOnly);
    if (!process.waitForFinished(kSpoolerPatience) || process.exitStatus() != QProcess::NormalExit ||
        process.exitCode() != 0)
        return {};
    return process.readAllStandardOutput();
}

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
    printer.setPageSize(pageSizeOf(settings));
    return printer.pageLayout().minimumMargins() * (25.4 / 72); // given in points
}

CVDeviceMetrics metricsOf(const CVPrinterSettings& settings) {
    const auto pixels = [](double millimetres) { return int(std::lround(millimetres * kResolution / 25.4)); };
    QSizeF paper = pageSizeOf(settings).size(QPageSize::Millimeter);
    QMarginsF border = settings.fileName.empty() ? bordersOf(settings) : QMarginsF();
    if (settings.isLandscape != (paper.width() > paper.height())) {
        paper.transpose();
        border = {border.top(), border.right(), border.bottom(), border.left()};
    }
    CVDeviceMetrics metrics{CVDeviceKind::printer, kResolution, kResolution};
    metrics.paper = {pixels(paper.width()), pixels(paper.height())};
    metrics.offset = {pixels(border.left()), pixels(border.top())};
    metrics.printable = {metrics.paper.width - metrics.offset.x - pixels(border.right()),
                         metrics.paper.height - metrics.offset.y - pixels(border.bottom())};
    metrics.isColor = settings.color != 2;
    return metrics;
}

// With a scale of 50 percent a sheet takes twice as much in both directions.
CVDeviceMetrics enlarged(CVDeviceMetrics metrics, double factor) {
    for (int* length : {&metrics.paper.width, &metrics.paper.height, &metrics.printable.width,
                        &metrics.printable.height, &metrics.offset.x, &metrics.offset.y})
        *length = int(std::lround(*length * factor));
    return metrics;
}
} // namespace

std::u16string cvDefaultPrinterName() {
    // "system default destination: NAME"
    const std::optional<QByteArray> answer = ask(QStringLiteral("lpstat"), {QStringLiteral("-d")});
    if (!answer)
        return {};
    const qsizetype colon = answer->indexOf(": ");
    return colon < 0 ? std::u16string() : QString::fromUtf8(answer->mid(colon + 2).trimmed()).toStdU16String();
}

std::vector<std::u16string> cvPrinterNames() {
    std::vector<std::u16string> names;
    const std::optional<QByteArray> answer = ask(QStringLiteral("lpstat"), {QStringLiteral("-e")});
    if (!answer)
        return names;
    const std::u16string first = cvDefaultPrinterName();
    for (const QByteArray& line : answer->split('\n')) {
        const std::u16string name = QString::fromUtf8(line.trimmed()).toStdU16String();
        if (!name.empty())
            names.insert(name == first ? names.begin() : names.end(), name);
    }
    return names;
}

CVPrinter::CVPrinter(const CVPrinterSettings& settings) : m_settings(settings) {
    cvEnsureApplication();
    const CVDeviceMetrics sheet = metricsOf(settings);
    if (settings.scale > 0)
        m_scale = settings.scale / 100.0;
    m_metrics = enlarged(sheet, 1 / m_scale);
    CVPdfOptions options;
    options.page = sheet.paper;
    options.dpi = kResolution;
    options.title = settings.documentName;
    m_pages = std::make_unique<CVPdfFile>(options);
}

CVDevice* CVPrinter::beginSheet() {
    CVDevice* device = m_pages->beginSheet();
    if (!device)
        return nullptr;
    device->scale(m_scale, m_scale);
    device->translate(m_metrics.offset.x, m_metrics.offset.y);
    return device;
}

bool CVPrinter::endSheet() {
    return m_pages->endSheet();
}

bool CVPrinter::finish() {
    if (!m_pages->finish())
        return false;
    const std::span<const std::byte> document = m_pages->bytes();
    return m_settings.fileName.empty() ? sendToSpooler(document) : cvReplaceFile(m_settings.fileName, document);
}

bool CVPrinter::sendToSpooler(std::span<const std::byte> document) const {
    QTemporaryFile file; // only its owner can read it
    if (!file.open())
        return false;
    const auto* bytes = static_cast<const char*>(static_cast<const void*>(document.data()));
    if (file.write(bytes, qint64(document.size())) != qint64(document.size()) || !file.flush())
        return false;

    QStringList arguments{QStringLiteral("-d"), toQt(m_settings.printer), QStringLiteral("-t"),
                          toQt(m_settings.documentName)};
    const auto option = [&](const QString& text) { arguments << QStringLiteral("-o") << text; };
    if (m_settings.copies > 1) {
        arguments << QStringLiteral("-n") << QString::number(m_settings.copies);
        option(QStringLiteral("collate=false"));
    }
    if (m_settings.customPaper.width > 0 && m_settings.customPaper.height > 0)
        option(QStringLiteral("media=Custom.%1x%2mm")
                   .arg(m_settings.customPaper.width / 10.0)
                   .arg(m_settings.customPaper.height / 10.0));
    else if (m_settings.paperCode > 0)
        option(QStringLiteral("media=") + pageSizeOf(m_settings).key());
    struct Choice {
        int value;
        std::vector<const char*> options;
    };
    const Choice choices[] = {
        {m_settings.duplex, {"sides=one-sided", "sides=two-sided-short-edge", "sides=two-sided-long-edge"}},
        {m_settings.color, {"print-color-mode=color", "print-color-mode=monochrome"}},
        {m_settings.quality, {"print-quality=5", "print-quality=4", "print-quality=3", "print-quality=3"}},
    };
    for (const Choice& choice : choices) {
        if (choice.value > 0 && choice.value <= int(choice.options.size()))
            option(QString::fromLatin1(choice.options[std::size_t(choice.value - 1)]));
    }
    arguments << QStringLiteral("--") << file.fileName();
    return ask(QStringLiteral("lp"), arguments).has_value();
}
