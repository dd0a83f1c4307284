#include "platform/printing/print_queue.h"

#include "platform/desktop/application.h"
#include "platform/printing/spooler.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace {
constexpr double kUsualBorder = 4.2; // millimetres that printers leave white
constexpr double kTolerance = 1;     // millimetre; the spooler rounds to whole points

// Each tray has many names. The first one is for queues that do not tell theirs.
struct TrayNames {
    int code;
    std::array<const char*, 7> names;
};
constexpr TrayNames kTrayNames[] = {
    {1, {"Upper", "Top", "Tray1", "1Tray", "Cassette1", "Main"}},
    {2, {"Lower", "Bottom", "Tray2", "2Tray", "Cassette2"}},
    {3, {"Middle", "Center"}},
    {4, {"Manual", "ManualFeed", "Bypass", "ByPassTray", "MultiPurpose", "Multipurpose"}},
    {5, {"Envelope", "EnvFeed"}},
    {6, {"Envelope", "EnvManual"}},
    {7, {"Auto", "Automatic", "AutoSelect", "Default"}},
    {8, {"Tractor"}},
    {11, {"LargeCapacity"}},
    {14, {"Cassette", "Main"}},
};

bool isAsLarge(const QPageSize& one, const QPageSize& other) {
    const QSizeF difference = one.size(QPageSize::Millimeter) - other.size(QPageSize::Millimeter);
    return std::abs(difference.width()) < kTolerance && std::abs(difference.height()) < kTolerance;
}

bool isWithin(const QPageSize& paper, const QPageSize& smallest, const QPageSize& largest) {
    const QSizeF size = paper.size(QPageSize::Millimeter), most = largest.size(QPageSize::Millimeter);
    const QSizeF larger = size + QSizeF(kTolerance, kTolerance), smaller = size - QSizeF(kTolerance, kTolerance);
    return larger.expandedTo(smallest.size(QPageSize::Millimeter)) == larger &&
           (most.isEmpty() || smaller.boundedTo(most) == smaller);
}

QString measuresOf(const QPageSize& paper, const QString& between) {
    const QSizeF size = paper.size(QPageSize::Millimeter);
    return QString::number(std::round(size.width() * 10) / 10) + between +
           QString::number(std::round(size.height() * 10) / 10);
}
// "has no tray 3. It has 256 Auto, 257 Main."
QString lacking(const char* thing, int code, const std::vector<CVPrinterChoice>& choices) {
    QStringList names;
    for (const CVPrinterChoice& choice : choices)
        names << QString::number(choice.code) + u' ' + QString::fromStdU16String(choice.name);
    return QStringLiteral("has no ") + QLatin1String(thing) + u' ' + QString::number(code) +
           (names.isEmpty() ? QStringLiteral(".") : QStringLiteral(". It has ") + names.join(u", ") + u'.');
}

// What a job may ask for, in the general word and in those of drivers.
struct Wish {
    const char* word;
    std::array<const char*, 5> driverWords;
};
constexpr Wish kSides[] = {
    {"one-sided", {"None"}}, {"two-sided-short-edge", {"DuplexTumble"}}, {"two-sided-long-edge", {"DuplexNoTumble"}}};
constexpr Wish kColors[] = {{"color", {"RGB", "CMYK", "CMY", "Color"}},
                            {"monochrome", {"Gray", "Grayscale", "KGray", "Black", "Mono"}}};
constexpr Wish kQualities[] = {{"5", {"High"}}, {"4", {"Normal"}}, {"3", {"Draft"}}, {"3", {"Draft"}}};

QStringList wordsFor(const char* option, std::span<const Wish> wishes, int code, const char* driverOption,
                     const QMap<QString, QStringList>& driverWords) {
    if (code < 1 || code > int(wishes.size()))
        return {};
    const Wish& wish = wishes[size_t(code - 1)];
    QStringList words{QLatin1String(option) + u'=' + QLatin1String(wish.word)};
    for (const auto& [keyword, choices] : driverWords.asKeyValueRange())
        for (const char* word : wish.driverWords)
            if (word && keyword.endsWith(QLatin1String(driverOption)) && choices.contains(QLatin1String(word)))
                return words << keyword + u'=' + QLatin1String(word);
    return words;
}
} // namespace

CVPrintQueue::CVPrintQueue(std::u16string_view printer) : m_name(QStringView(printer).toString()) {
    cvEnsureApplication();
    const std::vector<std::u16string> printers = cvPrinterNames();
    if (std::ranges::find(printers, printer) == printers.end()) // Qt waits for a silent spooler as long as it likes
        return;
    m_info = QPrinterInfo::printerInfo(m_name);
    if (!isKnown())
        return;
    // "InputSlot/Media Source: *Auto Main 2Tray", with a star at the usual choice
    const CVSpoolerAnswer answer =
        cvAskSpooler(QStringLiteral("lpoptions"), {QStringLiteral("-p"), m_name, QStringLiteral("-l")});
    for (const QString& line : QString::fromUtf8(answer.text).split(u'\n')) {
        const QString keyword = line.section(u'/', 0, 0);
        QStringList choices = line.section(QStringLiteral(": "), 1).split(u' ', Qt::SkipEmptyParts);
        if (keyword.endsWith(QStringLiteral("Duplex")))
            m_isTwoSided = std::ranges::any_of(
                choices, [](const QString& choice) { return choice.startsWith(QStringLiteral("*Duplex")); });
        m_words[keyword] = choices.replaceInStrings(QStringLiteral("*"), QString());
    }
}

QPageSize CVPrintQueue::paperFor(const CVPrinterSettings& settings) const {
    if (settings.customPaper.width > 0 && settings.customPaper.height > 0)
        return QPageSize(QSizeF(settings.customPaper.width / 10.0, settings.customPaper.height / 10.0),
                         QPageSize::Millimeter, {}, QPageSize::ExactMatch);
    if (const std::optional<QPageSize> own = ownPaper(settings.paperCode))
        return *own;
    if (settings.paperCode > 0)
        if (const QPageSize::PageSizeId id = QPageSize::id(settings.paperCode); id != QPageSize::Custom)
            return QPageSize(id);
    return isKnown() && m_info.defaultPageSize().isValid() ? m_info.defaultPageSize() : QPageSize(QPageSize::A4);
}

QMarginsF CVPrintQueue::borderOf(const QPageSize& paper) const {
    if (!isKnown())
        return {kUsualBorder, kUsualBorder, kUsualBorder, kUsualBorder};
    QPrinter printer(m_info);
    printer.setPageSize(paper);
    return printer.pageLayout().minimumMargins() * (25.4 / 72); // given in points
}

bool CVPrintQueue::hasColor() const {
    return !isKnown() || m_info.supportedColorModes().contains(QPrinter::Color);
}

bool CVPrintQueue::hasBothSides() const {
    return !isKnown() || m_info.supportedDuplexModes().contains(QPrinter::DuplexLongSide);
}

bool CVPrintQueue::printsInColor(const CVPrinterSettings& settings) const {
    return settings.color != 2 && hasColor();
}

bool CVPrintQueue::printsBothSides(const CVPrinterSettings& settings) const {
    return settings.duplex == 0 ? m_isTwoSided : settings.duplex > 1;
}

// A paper goes by the code that every driver knows, if that code means this paper and no other of its size.
std::vector<CVPrinterChoice> CVPrintQueue::papers() const {
    std::vector<CVPrinterChoice> papers;
    for (const QPageSize& paper : m_info.supportedPageSizes()) {
        const bool isUsual = paper.id() != QPageSize::Custom && paper.windowsId() > 0 &&
                             offered(QPageSize(paper.id())).value_or(QPageSize()).key() == paper.key();
        papers.push_back(
            {isUsual ? paper.windowsId() : kFirstOwnPaper + int(papers.size()), paper.name().toStdU16String()});
    }
    return papers;
}

std::optional<QPageSize> CVPrintQueue::ownPaper(int code) const {
    const QList<QPageSize> papers = m_info.supportedPageSizes();
    const int place = code - kFirstOwnPaper;
    return place >= 0 && place < papers.size() ? std::optional(papers[place]) : std::nullopt;
}

// The queue's paper of this name, or else any of its size: there may be several, such as one without a border.
std::optional<QPageSize> CVPrintQueue::offered(const QPageSize& paper) const {
    const QList<QPageSize> papers = m_info.supportedPageSizes();
    auto found = std::ranges::find_if(papers, [&](const QPageSize& one) { return one.key() == paper.key(); });
    if (found == papers.end())
        found = std::ranges::find_if(papers, [&](const QPageSize& one) { return isAsLarge(one, paper); });
    return found == papers.end() ? std::nullopt : std::optional(*found);
}

std::vector<CVPrinterChoice> CVPrintQueue::trays() const {
    std::vector<CVPrinterChoice> trays;
    for (const QString& name : trayNames())
        trays.push_back({kFirstOwnTray + int(trays.size()), name.toStdU16String()});
    return trays;
}

// The paper by the queue's own name. A label may lie along the roll: the spooler turns the page then.
std::optional<QString> CVPrintQueue::mediaFor(const CVPrinterSettings& settings) const {
    const QPageSize paper = paperFor(settings);
    const std::optional<QString> media = mediaOf(paper);
    return media ? media
                 : mediaOf(QPageSize(paper.size(QPageSize::Millimeter).transposed(), QPageSize::Millimeter, {},
                                     QPageSize::ExactMatch));
}

std::optional<QString> CVPrintQueue::mediaOf(const QPageSize& paper) const {
    const bool saysPapers = !m_info.supportedPageSizes().isEmpty();
    if (const std::optional<QPageSize> own = offered(paper))
        return own->key();
    if (paper.id() != QPageSize::Custom && !saysPapers)
        return paper.key();
    const bool isInRange = m_info.supportsCustomPageSizes() &&
                           isWithin(paper, m_info.minimumPhysicalPageSize(), m_info.maximumPhysicalPageSize());
    if (!saysPapers || isInRange)
        return QStringLiteral("Custom.") + measuresOf(paper, QStringLiteral("x")) + QStringLiteral("mm");
    return {};
}

// Nothing when it has no such tray, an empty name when there is nothing to choose.
std::optional<QString> CVPrintQueue::trayFor(int code) const {
    constexpr int kOnlyOne = 1, kAutomatic = 7;
    const QStringList trays = trayNames();
    if (code == 0 || (isKnown() && trays.isEmpty() && (code == kOnlyOne || code == kAutomatic)))
        return QString();
    if (code >= kFirstOwnTray)
        return code - kFirstOwnTray < trays.size() ? std::optional(trays[code - kFirstOwnTray]) : std::nullopt;
    const auto names = std::ranges::find(kTrayNames, code, &TrayNames::code);
    if (names == std::end(kTrayNames))
        return {};
    if (!isKnown())
        return QString::fromLatin1(names->names.front());
    for (const char* name : names->names)
        for (const QString& tray : trays)
            if (name && tray.compare(QLatin1String(name), Qt::CaseInsensitive) == 0)
                return tray;
    return {};
}

QString CVPrintQueue::objectionTo(const CVPrinterSettings& settings) const {
    if (!isKnown())
        return {};
    const QString printer = QStringLiteral("The printer \"") + m_name + QStringLiteral("\" ");
    // "printer Hall disabled since Monday -", and the reason in a line of its own
    const QString state =
        QString::fromUtf8(cvAskSpooler(QStringLiteral("lpstat"), {QStringLiteral("-p"), m_name}).text);
    if (state.contains(QStringLiteral(" disabled since ")))
        return printer + QStringLiteral("is stopped: ") + state.section(u'\n', 1, 1).trimmed() + u'.';
    if (settings.paperCode >= kFirstOwnPaper && !ownPaper(settings.paperCode))
        return printer + lacking("paper", settings.paperCode, papers());
    if (!mediaFor(settings))
        return printer + QStringLiteral("has no paper of ") + measuresOf(paperFor(settings), QStringLiteral(" x ")) +
               QStringLiteral(" mm.");
    if (!trayFor(settings.paperSource))
        return printer + lacking("tray", settings.paperSource, trays());
    if (settings.duplex > 1 && !hasBothSides())
        return printer + QStringLiteral("prints on one side only.");
    if (settings.color == 1 && !hasColor())
        return printer + QStringLiteral("has no colours.");
    return {};
}

QStringList CVPrintQueue::optionsFor(const CVPrinterSettings& settings) const {
    // Pages are as large as the paper. Nothing shall fit them into what the printer can reach.
    QStringList options{QStringLiteral("print-scaling=none")};
    if (settings.copies > 1)
        options << QStringLiteral("collate=false");
    QStringList media;
    // The pages were made for a paper, whoever chose it.
    if (settings.customPaper.width > 0 || settings.paperCode > 0 || m_info.defaultPageSize().isValid())
        media << mediaFor(settings).value_or(QString());
    if (m_words.contains(QStringLiteral("PageSize")) && !media.join(QString()).isEmpty())
        options << QStringLiteral("PageSize=") + media.front();
    if (const QString tray = trayFor(settings.paperSource).value_or(QString()); isKnown() && !tray.isEmpty())
        options << QStringLiteral("InputSlot=") + tray;
    else
        media << tray;
    media.removeAll(QString());
    if (!media.isEmpty())
        options << QStringLiteral("media=") + media.join(u',');
    return options << wordsFor("sides", kSides, settings.duplex, "Duplex", m_words)
                   << wordsFor("print-color-mode", kColors, settings.color, "ColorModel", m_words)
                   << wordsFor("print-quality", kQualities, settings.quality, "PrintQuality", m_words);
}
