#include "platform/draw/text/glyphs.h"

#include "platform/desktop/application.h"

#include <QCoreApplication>
#include <QTextLayout>
#include <QThread>

#include <cmath>

namespace {
constexpr int kUsualLineHeight = 16;
constexpr std::size_t kShapedTexts = 4096;
constexpr int kLargeSize = 256;

// Word processors file known faces under any family.
CVFontFamily familyOf(const CVFontSpec& spec) {
    constexpr std::pair<const char*, CVFontFamily> kKnown[] = {
        {"Courier", CVFontFamily::modern},        {"Consolas", CVFontFamily::modern},
        {"Lucida Console", CVFontFamily::modern}, {"Times", CVFontFamily::roman},
        {"Georgia", CVFontFamily::roman},         {"Cambria", CVFontFamily::roman},
        {"Garamond", CVFontFamily::roman},        {"Book Antiqua", CVFontFamily::roman},
        {"Palatino", CVFontFamily::roman},        {"Arial", CVFontFamily::swiss},
        {"Helvetica", CVFontFamily::swiss},       {"Calibri", CVFontFamily::swiss},
        {"Verdana", CVFontFamily::swiss},         {"Tahoma", CVFontFamily::swiss},
        {"Segoe UI", CVFontFamily::swiss},        {"Trebuchet", CVFontFamily::swiss},
        {"Aptos", CVFontFamily::swiss},           {"Century Gothic", CVFontFamily::swiss}};
    const QString face = QString::fromStdU16String(spec.face);
    for (const auto& [name, family] : kKnown)
        if (face.contains(QLatin1String(name), Qt::CaseInsensitive))
            return family;
    return spec.family;
}

// Faces that definitions name everywhere and that few Linux systems have, by what looks and measures most like them.
QStringList familiesOf(const CVFontSpec& spec) {
    QStringList families;
    if (!spec.face.empty())
        families << QString::fromStdU16String(spec.face);
    const CVFontFamily family = familyOf(spec);
    const bool isFixed = spec.pitch == CVFontPitch::fixed || family == CVFontFamily::modern;
    if (isFixed)
        return families << QStringLiteral("Liberation Mono") << QStringLiteral("DejaVu Sans Mono");
    if (family == CVFontFamily::roman)
        return families << QStringLiteral("Liberation Serif") << QStringLiteral("DejaVu Serif Condensed");
    return families << QStringLiteral("Liberation Sans") << QStringLiteral("DejaVu Sans Condensed");
}

// For each size the system looks for a face anew, among all that are installed. The one that it found first comes in
// any size at once.
QRawFont inSize(int pixels, QFont font) {
    font.setPixelSize(kLargeSize);
    QRawFont found = QRawFont::fromFont(font);
    found.setPixelSize(pixels);
    return found;
}

QFont makeFont(const CVFontSpec& spec) {
    cvEnsureApplication();
    QFont font(familiesOf(spec));
    // Whole pixels across, so that lines are crisp; fractions along, so that every resolution breaks lines alike.
    font.setHintingPreference(QFont::PreferVerticalHinting);
    // A font of pictures for one size has none that could grow, or go into a PDF.
    font.setStyleStrategy(QFont::StyleStrategy(QFont::NoSubpixelAntialias | QFont::ForceOutline));
    font.setWeight(QFont::Weight(spec.weight <= 0 ? int(QFont::Normal) : std::min(spec.weight, 1000)));
    font.setItalic(spec.isItalic);
    if (spec.height < 0) {
        font.setPixelSize(-spec.height);
    } else {
        constexpr int kSample = 1000;
        const QRawFont sample = inSize(kSample, font);
        const int wanted = spec.height ? spec.height : kUsualLineHeight;
        font.setPixelSize(std::max(1, int(std::lround(wanted * kSample / (sample.ascent() + sample.descent())))));
    }
    return font;
}

QSizeF scaleOf(const CVFontSpec& spec, const QRawFont& font) {
    const double height = spec.exactSize > 0 ? spec.exactSize / font.pixelSize() : 1;
    if (spec.width <= 0)
        return {height, height};
    return {std::clamp(spec.width / std::max(font.averageCharWidth(), 1.0), 0.01, 40.0), height};
}

// Text that is set one character after the other, from left to right, each with a glyph of its own.
bool isPlainCharacter(char16_t c) {
    struct Range {
        char16_t first, last;
    };
    constexpr Range ranges[] = {{u' ', u'~'},           {u'\u00A0', u'\u00AC'}, {u'\u00AE', u'\u02FF'},
                                {u'\u0370', u'\u0482'}, {u'\u048A', u'\u052F'}, {u'\u1E00', u'\u1FFF'},
                                {u'\u2010', u'\u2027'}, {u'\u2030', u'\u205E'}, {u'\u2070', u'\u20CF'},
                                {u'\u2100', u'\u23FF'}};
    return std::ranges::any_of(ranges, [c](const Range& range) { return c >= range.first && c <= range.last; });
}

// In a line that is read from the right, the full stop of a Latin sentence stands at its left. A number or a single
// word looks the same in both directions.
bool isTurned(std::u16string_view text) {
    const auto isLetter = [](char16_t c) { return QChar::isLetter(c); };
    return std::ranges::any_of(text, isLetter) ? !std::ranges::all_of(text, isLetter)
                                               : !text.empty() && !QChar::isDigit(text.back()) && text.back() != u')';
}

// Fonts belong to the thread that uses them. Those of the main thread stay, and those of an application that has ended:
// there is nothing left that could free them.
struct ThreadFonts {
    int application = cvEndedApplications();
    std::unordered_map<const CVFont::Face*, std::unique_ptr<CVGlyphs>> fonts;
    const CVFont::Face* lastFace = nullptr;
    CVGlyphs* last = nullptr;
};

struct ThreadFontsOwner {
    ThreadFonts* fonts = new ThreadFonts;
    bool isMainThread = QThread::currentThread() == QCoreApplication::instance()->thread();
    ~ThreadFontsOwner() {
        // That need not be the first thread of the process: it may end early, and its fonts are no leak then.
        [[maybe_unused]] static ThreadFonts* volatile kept = nullptr;
        if (isMainThread)
            kept = fonts;
        else
            delete fonts;
    }
};
} // namespace

int cvWholePixels(double width) {
    return int(std::ceil(width - 0.01));
}

CVGlyphs::CVGlyphs(const CVFontSpec& spec)
    : m_font(makeFont(spec)), m_raw(inSize(m_font.pixelSize(), m_font)),
      m_large(inSize(std::max(m_font.pixelSize(), kLargeSize), m_font)), m_scale(scaleOf(spec, m_raw)),
      m_extra(spec.characterExtra), m_isUnderlined(spec.isUnderlined), m_isStruckOut(spec.isStruckOut),
      m_isStandIn(cvIsStandIn(m_raw)) {
    if (spec.characterExtra)
        m_font.setLetterSpacing(QFont::AbsoluteSpacing, spec.characterExtra / m_scale.width());
}

CVGlyphs& CVGlyphs::of(const CVFont& font) {
    thread_local ThreadFontsOwner owner;
    if (owner.fonts->application != cvEndedApplications())
        owner.fonts = new ThreadFonts;
    ThreadFonts& known = *owner.fonts;
    const CVFont::Face* face = &font.face();
    if (known.lastFace != face) {
        std::unique_ptr<CVGlyphs>& glyphs = known.fonts[face];
        if (!glyphs)
            glyphs = std::make_unique<CVGlyphs>(face->spec);
        known.last = glyphs.get();
        known.lastFace = face;
    }
    return *known.last;
}

CVTextMetrics CVGlyphs::metrics() const {
    CVTextMetrics metrics;
    metrics.ascent = int(std::lround(m_raw.ascent()));
    metrics.descent = int(std::lround(m_raw.descent()));
    metrics.height = metrics.ascent + metrics.descent;
    metrics.internalLeading = std::max(0, metrics.height - m_font.pixelSize());
    metrics.externalLeading = std::max(0, int(std::lround(m_raw.leading())));
    metrics.averageCharWidth = std::max(1, int(std::lround(m_raw.averageCharWidth() * m_scale.width())));
    metrics.maxCharWidth = std::max(1, int(std::lround(m_raw.maxCharWidth() * m_scale.width())));
    return metrics;
}

CVGlyphs::Height CVGlyphs::exactHeight() const {
    const double scale = m_scale.height() * m_raw.pixelSize() / m_large.pixelSize();
    return {m_large.ascent() * scale, m_large.descent() * scale, m_large.leading() * scale};
}

const CVGlyphs::Page& CVGlyphs::readPage(int number) {
    const double scale = m_scale.width() * m_raw.pixelSize() / m_large.pixelSize();
    Page& page = *(m_pages[std::size_t(number)] = std::make_unique<Page>());
    if (m_isStandIn)
        return page;
    for (int i = 0; i < kPageSize; ++i) {
        const char16_t character = char16_t(number * kPageSize + i);
        if (!isPlainCharacter(character))
            continue;
        const QList<quint32> index = m_raw.glyphIndexesForString(QString(QChar(character)));
        if (index.size() != 1 || index[0] == 0) // another font has it
            continue;
        page[std::size_t(i)] = {index[0], float(m_large.advancesForGlyphIndexes(index)[0].x() * scale + m_extra)};
    }
    return page;
}

std::optional<double> CVGlyphs::plainWidth(std::u16string_view text) {
    double width = 0;
    for (char16_t c : text) {
        const Glyph* glyph = plainGlyph(c);
        if (!glyph)
            return std::nullopt;
        width += glyph->advance;
    }
    return width;
}

double CVGlyphs::width(std::u16string_view text, bool isRightToLeft) {
    const std::optional<double> plain = plainWidth(text);
    return plain ? *plain : shaped(text, isRightToLeft).width * m_scale.width();
}

std::size_t CVGlyphs::fitting(std::u16string_view text, double width) {
    double used = 0;
    std::size_t count = 0;
    for (; count < text.size(); ++count) {
        const Glyph* glyph = plainGlyph(text[count]);
        if (!glyph)
            break;
        used += glyph->advance;
        if (used > width)
            return count;
    }
    if (count == text.size())
        return count;

    width /= m_scale.width();
    text = text.substr(0, std::size_t(std::max(width, 0.0)) + 16); // more never fits
    QTextLayout layout(QStringView(text).toString(), m_font);
    layout.setFormats(cvLettersOfOtherFonts(layout.text(), m_font));
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    line.setLineWidth(width);
    layout.endLayout();
    // The first letter stands there in any case, and the last one may hang over a little.
    const bool isOneLetter = line.textLength() <= layout.nextCursorPosition(0);
    return isOneLetter && line.naturalTextWidth() > width ? 0 : std::size_t(line.textLength());
}

std::optional<char32_t> CVGlyphs::missing(std::u16string_view text) {
    // The shapes of a long text do not tell what each stands for.
    if (constexpr std::size_t kLongest = 1000; text.size() > kLongest) {
        const std::size_t half = text.size() / 2 + QChar::isLowSurrogate(text[text.size() / 2]);
        const std::optional<char32_t> first = missing(text.substr(0, half));
        return first ? first : missing(text.substr(half));
    }
    const auto hasBox = [](const CVShapedText::Run& run) { return std::ranges::count(run.indexes, 0u) > 0; };
    if (std::ranges::all_of(text, [this](char16_t c) { return plainGlyph(c); }) ||
        std::ranges::none_of(shaped(text, false).runs, hasBox))
        return std::nullopt;
    for (const CVShapedText::Run& run : shaped(text, false, CVGlyphOrder::seen).runs) {
        for (std::size_t i = 0; i < run.indexes.size(); ++i) {
            if (run.indexes[i] == 0 && !run.meanings[i].empty())
                return QStringView(run.meanings[i]).toUcs4().front();
        }
    }
    return U'\uFFFD';
}

const CVShapedText& CVGlyphs::shaped(std::u16string_view text, bool isRightToLeft, CVGlyphOrder order) {
    std::u16string key(text);
    key += isRightToLeft ? u'r' : u'l';
    auto found = m_shaped.find(key);
    if (found == m_shaped.end()) {
        if (m_shaped.size() >= kShapedTexts) {
            m_shapedBefore = std::move(m_shaped);
            m_shaped.clear();
        }
        auto older = m_shapedBefore.extract(key);
        found = older ? m_shaped.insert(std::move(older)).position
                      : m_shaped.emplace(key, cvShapeText(text, m_font, isRightToLeft, order)).first;
    }
    if (order != CVGlyphOrder::any && found->second.order != order)
        found->second = cvShapeText(text, m_font, isRightToLeft, order);
    return found->second;
}

void CVGlyphs::place(std::u16string_view text, const CVLineStyle& style, const Draw& draw, const DrawLine& drawLine,
                     CVGlyphOrder order) {
    if (m_indexes.size() < text.size()) {
        m_indexes.resize(text.size());
        m_positions.resize(text.size());
    }
    double x = 0;
    std::size_t count = 0;
    const bool needsOrder = style.isRightToLeft && isTurned(text);
    for (char16_t c : text) {
        const Glyph* glyph = needsOrder ? nullptr : plainGlyph(c);
        if (!glyph)
            break;
        m_indexes[count] = glyph->index;
        m_positions[count++] = {x, 0};
        x += glyph->advance + (c == u' ' ? style.wordGap : 0);
    }
    if (count == text.size() && !needsOrder)
        draw({m_raw, {m_indexes.data(), count}, {m_positions.data(), count}, m_scale, text});
    else
        x = placeShaped(shaped(text, style.isRightToLeft, order), style.wordGap, draw);
    if (!m_isUnderlined && !m_isStruckOut)
        return;

    const double thickness = std::max(1.0, std::round(m_raw.lineThickness()));
    if (m_isUnderlined)
        drawLine(std::round(std::max(1.0, m_raw.underlinePosition())), x, thickness);
    if (m_isStruckOut)
        drawLine(std::round(-m_raw.ascent() / 3), x, thickness);
}

double CVGlyphs::placeShaped(const CVShapedText& line, double wordGap, const Draw& draw) {
    // Wherever a blank ended up, a gap moves everything to the right of it. Characters that only say how to join words
    // have its glyph as well, but no room: the next letter stands on them.
    std::vector<double> blanks, places{line.width};
    for (const CVShapedText::Run& run : line.runs)
        std::ranges::transform(run.positions, std::back_inserter(places), &QPointF::x);
    const auto hasRoom = [&](double place) {
        return std::ranges::count_if(places, [&](double other) { return std::abs(other - place) < 0.01; }) == 1;
    };
    for (const CVShapedText::Run& run : line.runs) {
        if (wordGap == 0)
            break;
        const quint32 blank = run.font.glyphIndexesForString(QStringLiteral(" ")).value(0);
        for (std::size_t i = 0; i < run.indexes.size(); ++i) {
            if (run.indexes[i] == blank && hasRoom(run.positions[i].x()))
                blanks.push_back(run.positions[i].x());
        }
    }
    for (const CVShapedText::Run& run : line.runs) {
        std::vector<QPointF> positions = run.positions;
        for (QPointF& position : positions) {
            const auto before = std::ranges::count_if(blanks, [&](double blank) { return blank < position.x(); });
            position = {position.x() * m_scale.width() + double(before) * wordGap, position.y() * m_scale.height()};
        }
        draw({run.font, run.indexes, positions, m_scale, {}, run.meanings, run.hasMarks});
    }
    return line.width * m_scale.width() + double(blanks.size()) * wordGap;
}
