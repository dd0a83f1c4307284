/*
 * Shapes one line of text with Qt and hands out its glyphs in runs of one font. Shaping lays the
 * line out and gathers the glyphs in one list. Unless the order is `any`, findMeanings() then
 * pairs them with characters: it asks the line again for the glyphs of one letter at a time and
 * looks these up in the list. take() moves the meanings out of that list, so it comes last and
 * once. The formats choose other fonts for slanted letters and joined emoji.
 */
#include "platform/draw/text/shaped_text.h"

#include <QFontMetricsF>
#include <QGlyphRun>

#include <algorithm>
#include <cmath>
#include <span>

namespace {
// Asking for the glyphs of one letter walks the whole line. No sheet shows a longer one; of such only letters that have
// a glyph of their own are told.
constexpr qsizetype kLongestAskedLine = 2000;

constexpr QChar kJoiner(0x200D), kAsEmoji(0xFE0F);

// `run` counts into Shaping::m_runs, and the position is that of the layout until take() relates
// it to the base line.
struct Glyph {
    int run = 0;
    quint32 index = 0;
    QPointF position;
    bool isTaken = false; // by a cluster
    bool isMark = false;
    std::u16string meaning = {};
};

// Characters and the glyphs that show them together: a letter with its accents, a ligature, a syllable.
struct Cluster {
    // Both count UTF-16 units of m_text, with `end` behind the last. The glyphs below are places
    // in m_glyphs and hold until findMeanings() reorders that list.
    qsizetype start = 0, end = 0;
    std::vector<std::size_t> glyphs = {}; // in the order of writing
    double left = 0;
};

class Shaping {
public:
    Shaping(std::u16string_view text, const QFont& font, bool isRightToLeft, CVGlyphOrder order)
        : m_text(QStringView(text).toString()), m_layout(m_text, font), m_order(order) {
        QTextOption option(Qt::AlignLeft | Qt::AlignAbsolute);
        option.setWrapMode(QTextOption::NoWrap);
        option.setTextDirection(isRightToLeft ? Qt::RightToLeft : Qt::LeftToRight);
        m_layout.setTextOption(option);
        m_layout.setFormats(cvLettersOfOtherFonts(m_text, font));
        // Keeps the shaped text after endLayout(), as findClusters() asks the line about one
        // letter after another.
        m_layout.setCacheEnabled(true);
        m_layout.beginLayout();
        m_line = m_layout.createLine();
        m_layout.endLayout();
        if (m_line.isValid() && !text.empty())
            m_runs = m_line.glyphRuns();
        for (int run = 0; run < m_runs.size(); ++run) {
            const QList<quint32> indexes = m_runs[run].glyphIndexes();
            const QList<QPointF> positions = m_runs[run].positions();
            for (qsizetype i = 0; i < indexes.size(); ++i)
                m_glyphs.push_back({run, indexes[i], loweredToItsLetter(positions[i], m_runs[run].rawFont())});
        }
    }

    // The order of steps matters: clusters name glyphs by their place in m_glyphs, so nothing may
    // move before all are shared out, and joinWords() needs the neighbours of the final order.
    void findMeanings() {
        if (m_text.size() > kLongestAskedLine)
            return findOwnGlyphs();
        std::vector<Cluster> clusters = findClusters();
        for (Cluster& cluster : clusters)
            shareOut(cluster);
        // A glyph that no character claimed must still be drawn. It forms a cluster of its own,
        // and its meaning stays empty.
        for (std::size_t i = 0; i < m_glyphs.size(); ++i) {
            if (!m_glyphs[i].isTaken)
                clusters.push_back({0, 0, {i}, m_glyphs[i].position.x()});
        }
        if (m_order == CVGlyphOrder::seen)
            std::ranges::stable_sort(clusters, {}, &Cluster::left);
        std::vector<Glyph> ordered;
        for (const Cluster& cluster : clusters) {
            // Each glyph stands in exactly one cluster, as isTaken sees to it, so none is moved
            // twice or lost.
            for (std::size_t glyph : cluster.glyphs)
                ordered.push_back(std::move(m_glyphs[glyph]));
        }
        m_glyphs = std::move(ordered);
        joinWords();
    }

    CVShapedText take() {
        CVShapedText shaped{{}, m_line.isValid() ? m_line.naturalTextWidth() : 0, m_order};
        int present = -1;
        bool isBoxes = false;
        for (Glyph& glyph : m_glyphs) {
            if (std::exchange(present, glyph.run) != glyph.run) {
                const QRawFont font = m_runs[glyph.run].rawFont();
                isBoxes = cvIsStandIn(font);
                shaped.runs.push_back({isBoxes ? QRawFont::fromFont(m_layout.font()) : font});
            }
            CVShapedText::Run& run = shaped.runs.back();
            run.indexes.push_back(isBoxes ? 0 : glyph.index);
            run.positions.push_back(glyph.position - QPointF(m_line.x(), m_line.ascent()));
            run.hasMarks |= glyph.isMark;
            if (m_order != CVGlyphOrder::any)
                run.meanings.push_back(std::move(glyph.meaning));
        }
        return shaped;
    }

private:
    // Qt reads the points at which some fonts join accents to letters upside down: these accents then float above the
    // line by twice the height of an "x", where such points lie.
    QPointF loweredToItsLetter(QPointF position, const QRawFont& font) const {
        // With an "x" of height 5, a glyph 10 above the base line passes the limit of 7.5 and
        // comes down by 10, onto the line. One at 7 stays.
        const double height = font.xHeight(), rise = m_line.y() + m_line.ascent() - position.y();
        return rise > 1.5 * height && height > 0 ? position + QPointF(0, 2 * height) : position;
    }

    // If "fi" is drawn as one glyph, "f" takes it first. Then "i" finds the same glyph, which is
    // allowed because its run is flagged as a split ligature. So "i" makes no cluster but extends
    // the former one to both letters.
    std::vector<Cluster> findClusters() {
        std::vector<Cluster> clusters;
        for (int start = 0, end = 0; start < m_text.size() && !m_glyphs.empty(); start = end) {
            end = std::max(m_layout.nextCursorPosition(start), start + 1);
            Cluster cluster{start, end};
            bool joinsFormer = false;
            for (const QGlyphRun& part : m_line.glyphRuns(start, end - start)) {
                const bool mayJoin = !clusters.empty() && part.flags().testFlag(QGlyphRun::SplitLigature);
                const std::span former = mayJoin ? clusters.back().glyphs : std::span<std::size_t>();
                const QList<quint32> indexes = part.glyphIndexes();
                const QList<QPointF> positions = part.positions();
                for (qsizetype i = 0; i < indexes.size(); ++i) {
                    // Only x is compared, since the glyphs in m_glyphs may have been lowered and
                    // these have not.
                    const std::optional<std::size_t> glyph = find(indexes[i], positions[i].x(), former);
                    if (glyph && std::exchange(m_glyphs[*glyph].isTaken, true))
                        joinsFormer = true;
                    else if (glyph)
                        cluster.glyphs.push_back(*glyph);
                }
            }
            // What a letter brings beside a shared glyph goes to the former cluster too. A letter
            // for which no glyph is found makes no cluster.
            if (joinsFormer) {
                clusters.back().end = end;
                clusters.back().glyphs.insert(clusters.back().glyphs.end(), cluster.glyphs.begin(),
                                              cluster.glyphs.end());
            } else if (!cluster.glyphs.empty()) {
                clusters.push_back(std::move(cluster));
            }
        }
        return clusters;
    }

    // The nearest such glyph of the line that is still free, or that may be shared.
    std::optional<std::size_t> find(quint32 index, double x, std::span<const std::size_t> shared) const {
        std::optional<std::size_t> nearest;
        const auto distance = [&](std::size_t glyph) { return std::abs(m_glyphs[glyph].position.x() - x); };
        // A letter that comes twice has two glyphs with the same index; the distance tells which
        // one is meant.
        for (std::size_t i = 0; i < m_glyphs.size(); ++i) {
            if (m_glyphs[i].index != index || (m_glyphs[i].isTaken && std::ranges::find(shared, i) == shared.end()))
                continue;
            if (!nearest || distance(i) < distance(*nearest))
                nearest = i;
        }
        return nearest;
    }

    // Each glyph gets a character, and the last one those that are left. What only tells how to join has no room of its
    // own, whatever its glyph says. Read from the right, a letter has its accents with it: they do not stand behind it.
    void shareOut(Cluster& cluster) {
        const QStringView text = QStringView(m_text).sliced(cluster.start, cluster.end - cluster.start);
        const bool isTurned = text.isRightToLeft() && m_order == CVGlyphOrder::seen;
        const bool isWhole = text.isRightToLeft() && m_order == CVGlyphOrder::read;
        const QList<uint> characters = text.toUcs4();
        // Three characters on two glyphs: the first goes to glyph 0, the others to glyph 1. One
        // character on two glyphs leaves the second without a meaning. A joiner at 1 goes to glyph
        // 0, with the sign it follows. There must be at least one glyph, which findClusters()
        // ensures.
        for (qsizetype i = 0; i < characters.size(); ++i) {
            const bool isJoiner = i > 0 && (characters[i] == kJoiner.unicode() || characters[i] == kAsEmoji.unicode());
            const std::size_t place =
                isWhole ? 0 : std::min(std::size_t(isJoiner ? i - 1 : i), cluster.glyphs.size() - 1);
            std::u16string& meaning = m_glyphs[cluster.glyphs[place]].meaning;
            const auto units = QChar::fromUcs4(characters[i]);
            // Turned text puts each character in front of the former ones, but both halves of a
            // surrogate pair go in together and keep their order.
            meaning.insert(isTurned ? meaning.begin() : meaning.end(), units.begin(), units.end());
        }
        // Must come before the glyphs are reversed: the first one is still the first written, and
        // all others count as marks.
        cluster.left = m_glyphs[cluster.glyphs.front()].position.x();
        for (std::size_t glyph : std::span(cluster.glyphs).subspan(1))
            m_glyphs[glyph].isMark = true;
        if (isTurned)
            std::ranges::reverse(cluster.glyphs);
    }

    // Some readers turn the words from right to left back only as far as the font stays the same. So the blanks between
    // such words come from the font of their letters.
    void joinWords() {
        const auto isRightToLeft = [](const Glyph& glyph) { return QStringView(glyph.meaning).isRightToLeft(); };
        // The first and the last glyph lack a neighbour. Of two blanks in a row the second stays
        // as it is, since the blank before it is not read from the right.
        for (std::size_t i = 1; i + 1 < m_glyphs.size(); ++i) {
            Glyph& glyph = m_glyphs[i];
            const Glyph &former = m_glyphs[i - 1], &next = m_glyphs[i + 1];
            if (glyph.meaning != u" " || !isRightToLeft(former))
                continue;
            const QRawFont font = m_runs[former.run].rawFont();
            if (cvIsStandIn(font) || font != m_runs[next.run].rawFont())
                continue;
            // Glyph 0 would be a box, so a font without a blank changes nothing.
            if (const quint32 blank = font.glyphIndexesForString(QStringLiteral(" ")).value(0)) {
                glyph.run = former.run;
                glyph.index = blank;
            }
        }
    }

    // Goes the other way round for long lines: finds the glyph that each font has for every
    // distinct character. A glyph that belongs to no single character, such as a ligature, is told
    // as U+FFFD.
    void findOwnGlyphs() {
        QList<uint> characters = m_text.toUcs4();
        std::ranges::sort(characters);
        characters.erase(std::unique(characters.begin(), characters.end()), characters.end());
        std::vector<std::pair<QRawFont, QHash<quint32, std::u16string>>> fonts;
        for (Glyph& glyph : m_glyphs) {
            const QRawFont font = m_runs[glyph.run].rawFont();
            auto known = std::ranges::find_if(fonts, [&](const auto& entry) { return entry.first == font; });
            if (known == fonts.end()) {
                known = fonts.insert(known, {font, {}});
                // The characters are sorted, so if two share a glyph the higher one replaces the
                // lower.
                for (char32_t character : characters) {
                    const QString letter = QString::fromUcs4(&character, 1);
                    known->second.insert(font.glyphIndexesForString(letter).value(0), letter.toStdU16String());
                }
                // Glyph 0 is the box for whatever the font lacks, so it must not be told as one of
                // those characters.
                known->second.remove(0);
            }
            glyph.meaning = known->second.value(glyph.index, u"\uFFFD");
        }
        std::ranges::stable_sort(m_glyphs, {}, [](const Glyph& glyph) { return glyph.position.x(); });
    }

    QString m_text;
    QTextLayout m_layout;
    CVGlyphOrder m_order;
    QTextLine m_line;
    QList<QGlyphRun> m_runs;
    std::vector<Glyph> m_glyphs;
};

using Formats = QList<QTextLayout::FormatRange>;

Formats uprightLetters(const QString& text, const QFont& font) {
    QFont upright(font);
    upright.setItalic(false);
    const QFontMetricsF slanted(font), straight(upright);
    QTextCharFormat format;
    format.setFontItalic(false);
    Formats ranges;
    for (int at = 0, end = 0; at < text.size(); at = end) {
        const bool isPair = text[at].isHighSurrogate() && at + 1 < text.size();
        const uint letter = isPair ? QChar::surrogateToUcs4(text[at], text[at + 1]) : text[at].unicode();
        end = at + (isPair ? 2 : 1);
        if (letter < 0x80 || slanted.inFontUcs4(letter) || !straight.inFontUcs4(letter))
            continue;
        // Neighbouring letters share one range: those at 3, 4 and 5 end up as start 3 and length
        // 3.
        if (!ranges.isEmpty() && ranges.last().start + ranges.last().length == at)
            ranges.last().length = end - ranges.last().start;
        else
            ranges.append({at, end - at, format});
    }
    return ranges;
}

bool isSign(QChar c) {
    return c.isSurrogate() || (c >= QChar(0x2190) && c <= QChar(0x2BFF));
}

// Needs `at` above 0, as it looks at the unit before. The skin tones, U+1F3FB to U+1F3FF, are
// written as 0xD83C and then 0xDFFB or higher.
bool joinsBefore(const QString& text, int at) {
    const bool isSkin = text[at - 1] == QChar(0xD83C) && text[at] >= QChar(0xDFFB);
    return text[at] == kJoiner || text[at] == kAsEmoji || isSkin;
}

Formats joinedEmoji(const QString& text) {
    QTextCharFormat format;
    format.setFontFamilies({QStringLiteral("emoji")});
    Formats ranges;
    for (int at = 0, end = 0; at < text.size(); at = end) {
        end = at + 1;
        if (!isSign(text[at]))
            continue;
        // A row of signs gets the emoji font only if something in it joins. U+2764 at 2 with
        // U+FE0F behind it gives a range from 2 of length 2; alone it keeps the font of the text.
        bool isJoined = false;
        for (; end < text.size() && (isSign(text[end]) || joinsBefore(text, end)); ++end)
            isJoined |= joinsBefore(text, end);
        if (isJoined)
            ranges.append({at, end - at, format});
    }
    return ranges;
}
} // namespace

Formats cvLettersOfOtherFonts(const QString& text, const QFont& font) {
    return joinedEmoji(text) + (font.italic() ? uprightLetters(text, font) : Formats());
}

bool cvIsStandIn(const QRawFont& font) {
    return !font.isValid() || (font.supportsCharacter(0x10FFFFu) && font.fontTable("head").isEmpty());
}

CVShapedText cvShapeText(std::u16string_view text, const QFont& font, bool isRightToLeft, CVGlyphOrder order) {
    Shaping shaping(text, font, isRightToLeft, order);
    if (order != CVGlyphOrder::any)
        shaping.findMeanings();
    return shaping.take();
}
