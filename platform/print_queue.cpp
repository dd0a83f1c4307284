/*
 * Finds out what one print queue can do and translates the numeric codes of the settings into the
 * spooler's words. The constructor asks once and keeps the queue's information, its tray names and
 * whether it prints on both sides by itself; the other methods build on that. Paper and tray are
 * resolved in mediaFor and trayFor, which objectionTo uses to refuse a job and optionsFor uses to
 * write its options, so both judge a setting alike. For a queue that is not known, usual values
 * stand in and nothing is refused.
 */
#include "platform/print_queue.h"

#include "platform/application.h"
#include "platform/spooler.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {
constexpr double kUsualBorder = 4.2; // millimetres that printers leave white
constexpr int kFirstTray = 256;      // codes from here on count the queue's own trays

// Each tray has many names. The first one is for queues that do not tell theirs.
struct TrayNames {
    int code;
    // Places that a row does not fill are null, and a search has to skip them.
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

// In these three lists the place is the code less one: duplex 2 takes the second entry,
// "two-sided-short-edge".
constexpr std::array kSides = {"one-sided", "two-sided-short-edge", "two-sided-long-edge"};
constexpr std::array kColors = {"color", "monochrome"};
// Qualities 3 and 4 both come out as 3, the lowest step written here.
constexpr std::array kQualities = {"5", "4", "3", "3"};

template <size_t Count>
void append(QStringList& options, const char* name, const std::array<const char*, Count>& values, int code) {
    // Code 0 and codes beyond the list add no option, which leaves the matter to the printer.
    if (code > 0 && code <= int(Count))
        options << QLatin1String(name) + QLatin1String(values[size_t(code - 1)]);
}

bool isAsLarge(const QPageSize& one, const QPageSize& other) {
    constexpr double kTolerance = 1; // millimetre; the spooler rounds to whole points
    // Width is compared with width and height with height, so a sheet lying on its side does not
    // match an upright one. A4 in whole points is 595 x 842, or 209.9 x 297.0 mm, and still counts
    // as 210 x 297.
    const QSizeF difference = one.size(QPageSize::Millimeter) - other.size(QPageSize::Millimeter);
    return std::abs(difference.width()) < kTolerance && std::abs(difference.height()) < kTolerance;
}

bool isWithin(const QPageSize& paper, const QPageSize& smallest, const QPageSize& largest) {
    const QSizeF size = paper.size(QPageSize::Point), most = largest.size(QPageSize::Point);
    // expandedTo takes the larger of each measure, so the result equals the size only if neither
    // measure is below the smallest paper. boundedTo does the same for the largest. An empty
    // largest size sets no upper limit.
    return size.expandedTo(smallest.size(QPageSize::Point)) == size && (most.isEmpty() || size.boundedTo(most) == size);
}

QString measuresOf(const QPageSize& paper, const QString& between) {
    const QSizeF size = paper.size(QPageSize::Millimeter);
    // Rounding to tenths removes the traces of point units: 209.97 becomes "210", while 215.9
    // stays as it is.
    return QString::number(std::round(size.width() * 10) / 10) + between +
           QString::number(std::round(size.height() * 10) / 10);
}
} // namespace

CVPrintQueue::CVPrintQueue(std::u16string_view printer) : m_name(QStringView(printer).toString()) {
    cvEnsureApplication();
    m_info = QPrinterInfo::printerInfo(m_name);
    if (!isKnown())
        return;
    // "InputSlot/Media Source: *Auto Main 2Tray", with a star at the usual choice
    const CVSpoolerAnswer answer =
        cvAskSpoolerSeldom(QStringLiteral("lpoptions"), {QStringLiteral("-p"), m_name, QStringLiteral("-l")});
    for (const QString& line : QString::fromUtf8(answer.text).split(u'\n')) {
        const QString keyword = line.section(u'/', 0, 0);
        // The line above gives the keyword InputSlot and the choices "*Auto", "Main" and "2Tray".
        QStringList choices = line.section(QStringLiteral(": "), 1).split(u' ', Qt::SkipEmptyParts);
        // The comparison by ending also takes keywords with a prefix before "Duplex". A starred
        // choice such as "*DuplexNoTumble" means both sides, "*None" one side. If several lines
        // match, the last one decides.
        if (keyword.endsWith(QStringLiteral("Duplex")))
            m_isTwoSided = std::ranges::any_of(
                choices, [](const QString& choice) { return choice.startsWith(QStringLiteral("*Duplex")); });
        // The order of the queue is kept, because the code of a tray is its place in this list.
        if (keyword == QStringLiteral("InputSlot"))
            m_trays = choices.replaceInStrings(QStringLiteral("*"), QString());
    }
}

QPageSize CVPrintQueue::paperFor(const CVPrinterSettings& settings) const {
    // Measures come in tenths of a millimetre, so 2100 is 210 mm. ExactMatch keeps Qt from
    // replacing them with a standard paper of nearly the same size.
    if (settings.customPaper.width > 0 && settings.customPaper.height > 0)
        return QPageSize(QSizeF(settings.customPaper.width / 10.0, settings.customPaper.height / 10.0),
                         QPageSize::Millimeter, {}, QPageSize::ExactMatch);
    if (settings.paperCode > 0)
        if (const QPageSize::PageSizeId id = QPageSize::id(settings.paperCode); id != QPageSize::Custom)
            return QPageSize(id);
    // Also reached by a positive code that Qt does not know: the queue's usual paper then, or A4
    // as a last resort.
    return isKnown() && m_info.defaultPageSize().isValid() ? m_info.defaultPageSize() : QPageSize(QPageSize::A4);
}

QMarginsF CVPrintQueue::borderOf(const QPageSize& paper) const {
    if (!isKnown())
        return {kUsualBorder, kUsualBorder, kUsualBorder, kUsualBorder};
    QPrinter printer(m_info);
    // The margins can differ from paper to paper, so it is set before they are read. A margin of
    // 12 points becomes 12 * 25.4 / 72 = 4.23 mm.
    printer.setPageSize(paper);
    return printer.pageLayout().minimumMargins() * (25.4 / 72); // given in points
}

bool CVPrintQueue::hasColor() const {
    return !isKnown() || m_info.supportedColorModes().contains(QPrinter::Color);
}

bool CVPrintQueue::hasBothSides() const {
    // The long edge answers for both ways of turning; objectionTo relies on this for duplex 2 too.
    return !isKnown() || m_info.supportedDuplexModes().contains(QPrinter::DuplexLongSide);
}

bool CVPrintQueue::printsInColor(const CVPrinterSettings& settings) const {
    return settings.color != 2 && hasColor();
}

bool CVPrintQueue::printsBothSides(const CVPrinterSettings& settings) const {
    // With 0 the queue's own habit counts, as the constructor read it; 1 is one side, 2 and 3 are
    // both.
    return settings.duplex == 0 ? m_isTwoSided : settings.duplex > 1;
}

std::vector<CVPrinterChoice> CVPrintQueue::papers() const {
    std::vector<CVPrinterChoice> papers;
    // Settings name a paper by its code, so one without a code could not be chosen and is left
    // out.
    for (const QPageSize& paper : m_info.supportedPageSizes())
        if (paper.windowsId() > 0)
            papers.push_back({paper.windowsId(), paper.name().toStdU16String()});
    return papers;
}

std::vector<CVPrinterChoice> CVPrintQueue::trays() const {
    std::vector<CVPrinterChoice> trays;
    // The first tray gets 256, the second 257; trayFor turns this back into a place.
    for (const QString& name : m_trays)
        trays.push_back({kFirstTray + int(trays.size()), name.toStdU16String()});
    return trays;
}

// The paper by the queue's own name.
std::optional<QString> CVPrintQueue::mediaFor(const CVPrinterSettings& settings) const {
    const QPageSize paper = paperFor(settings);
    const QList<QPageSize> offered = m_info.supportedPageSizes();
    // Paper is sought by size and not by name, since a queue may call the same sheet by a key of
    // its own.
    const auto found = std::ranges::find_if(offered, [&](const QPageSize& one) { return isAsLarge(one, paper); });
    if (found != offered.end())
        return found->key();
    // A queue that lists no papers is given the standard key, as there is nothing to compare with.
    if (paper.id() != QPageSize::Custom && offered.isEmpty())
        return paper.key();
    const bool isInRange = m_info.supportsCustomPageSizes() &&
                           isWithin(paper, m_info.minimumPhysicalPageSize(), m_info.maximumPhysicalPageSize());
    // Reached when no listed paper fits. Labels of 100 x 62.5 mm become "Custom.100x62.5mm" if the
    // queue takes free sizes in that range, or if it lists no papers at all.
    if (offered.isEmpty() || isInRange)
        return QStringLiteral("Custom.") + measuresOf(paper, QStringLiteral("x")) + QStringLiteral("mm");
    return {};
}

// Nothing when it has no such tray, an empty name when there is nothing to choose.
std::optional<QString> CVPrintQueue::trayFor(int code) const {
    constexpr int kOnlyOne = 1, kAutomatic = 7;
    // On a known queue without a list of trays, the first tray and the automatic choice can only
    // mean the one it has.
    if (code == 0 || (isKnown() && m_trays.isEmpty() && (code == kOnlyOne || code == kAutomatic)))
        return QString();
    // With two trays, 257 gives the second and 258 nothing.
    if (code >= kFirstTray)
        return code - kFirstTray < m_trays.size() ? std::optional(m_trays[code - kFirstTray]) : std::nullopt;
    const auto names = std::ranges::find(kTrayNames, code, &TrayNames::code);
    if (names == std::end(kTrayNames))
        return {};
    if (!isKnown())
        return QString::fromLatin1(names->names.front());
    // The names form the outer loop, so their order in the table decides and not the order of the
    // trays: for code 1 a queue with "Main" and "Tray1" gives "Tray1".
    for (const char* name : names->names)
        for (const QString& tray : m_trays)
            if (name && tray.compare(QLatin1String(name), Qt::CaseInsensitive) == 0)
                return tray;
    return {};
}

// Gives the first reason why the queue would not print the job as asked, or an empty string. The
// state is asked anew each time, while paper, trays, sides and colour are judged by what the
// constructor learned.
QString CVPrintQueue::objectionTo(const CVPrinterSettings& settings) const {
    if (!isKnown())
        return {};
    const QString printer = QStringLiteral("The printer \"") + m_name + QStringLiteral("\" ");
    // "printer Hall disabled since Monday -", and the reason in a line of its own
    const QString state =
        QString::fromUtf8(cvAskSpooler(QStringLiteral("lpstat"), {QStringLiteral("-p"), m_name}).text);
    if (state.contains(QStringLiteral(" disabled since ")))
        return printer + QStringLiteral("is stopped: ") + state.section(u'\n', 1, 1).trimmed() + u'.';
    if (!mediaFor(settings))
        return printer + QStringLiteral("has no paper of ") + measuresOf(paperFor(settings), QStringLiteral(" x ")) +
               QStringLiteral(" mm.");
    if (!trayFor(settings.paperSource)) {
        QStringList trays;
        for (const CVPrinterChoice& tray : this->trays())
            trays << QString::number(tray.code) + u' ' + QString::fromStdU16String(tray.name);
        return printer + QStringLiteral("has no tray ") + QString::number(settings.paperSource) +
               (trays.isEmpty() ? QStringLiteral(".") : QStringLiteral(". It has ") + trays.join(u", ") + u'.');
    }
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
    // Without a wish for paper none is named, and the queue takes its usual one instead of the
    // fallback from paperFor.
    if (settings.customPaper.width > 0 || settings.paperCode > 0)
        media << mediaFor(settings).value_or(QString());
    // A known queue gets its tray as an option of its own. For an unknown one the tray joins the
    // paper: code 9 with tray 1 gives "media=A4,Upper".
    if (const QString tray = trayFor(settings.paperSource).value_or(QString()); isKnown() && !tray.isEmpty())
        options << QStringLiteral("InputSlot=") + tray;
    else
        media << tray;
    // Wishes that could not be resolved left empty names behind, which would put stray commas into
    // the list.
    media.removeAll(QString());
    if (!media.isEmpty())
        options << QStringLiteral("media=") + media.join(u',');
    append(options, "sides=", kSides, settings.duplex);
    append(options, "print-color-mode=", kColors, settings.color);
    append(options, "print-quality=", kQualities, settings.quality);
    return options;
}
