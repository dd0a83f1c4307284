// The text of a page. What a reader finds and copies is what is seen: letters outside the clip are left out, and those
// of which only a sliver shows count as blanks.
#include "platform/pdf/page_device.h"

#include "platform/draw/sheet_target.h"

#include <QPainterPath>

namespace cvpdf {
namespace {
constexpr double kBoldStroke = 1.0 / 30; // of the em, around letters that are bold though their font is not
// Of the em: how far the middle of small letters lies above the base line, and how far ink may lie from there.
constexpr double kMiddle = 0.3, kReach = 0.7, kOverhang = 0.1;

// The height of an em as drawn: 20 pixels at a vertical scale of 0.5 are 10.
double sizeOf(const CVPlacedGlyphs& glyphs) {
    return glyphs.font.pixelSize() * glyphs.scale.height();
}

// The room of a letter or of several, with its centre in the middle of small letters.
QRectF roomOf(QPointF start, double width, double size) {
    // A letter 6 wide and 10 high that starts at (100, 200) gets the room from (99, 190) to (107,
    // 204). Its centre is at 197, which is 3 above the base line.
    return {start.x() - kOverhang * size, start.y() - (kMiddle + kReach) * size, width + 2 * kOverhang * size,
            2 * kReach * size};
}

double advanceOf(const CVPlacedGlyphs& glyphs, std::size_t glyph) {
    QPointF advance;
    glyphs.font.advancesForGlyphIndexes(&glyphs.indexes[glyph], &advance, 1);
    return advance.x() * glyphs.scale.width();
}

// Plain glyphs stand from left to right, so the first and the last are the ends. Others may stand
// in another order and are searched by x. There must be at least one glyph.
std::pair<std::size_t, std::size_t> endsOf(const CVPlacedGlyphs& glyphs) {
    if (!glyphs.plain.empty())
        return {0, glyphs.positions.size() - 1};
    const auto [left, right] = std::ranges::minmax_element(glyphs.positions, {}, &QPointF::x);
    return {left - glyphs.positions.begin(), right - glyphs.positions.begin()};
}
} // namespace

// Lines in the same face as the one before skip the search. Letters are built once for a face, and
// as lastLetters points into the map, its entries must stay where they are.
PlainLetters& Resources::lettersOf(const CVFont& font) {
    if (lastLetters.first != &font.face())
        lastLetters = {&font.face(), &letters.try_emplace(&font.face(), font, fonts).first->second};
    return *lastLetters.second;
}

// Glyph 0 is the box that fonts show for what they lack. The first such character is kept for
// good, while lacksFonts may still turn true later, so the early return for boxes needs both to be
// known.
void Resources::noteBox(const CVPlacedGlyphs& glyphs, std::size_t glyph, const QRawFont& own) {
    if (glyphs.indexes[glyph] != 0 || (missing && lacksFonts))
        return;
    // A glyph that stands for no character is noted as U+FFFD.
    const char32_t character = QStringView(glyphs.meaning(glyph)).toUcs4().value(0, 0xFFFD);
    missing = missing.value_or(character);
    // Beside a script that nobody can draw, plain letters may be boxes, too.
    lacksFonts |= character > U' ' && character <= U'~' && (cvIsStandIn(own) || !own.supportsCharacter(character));
}

// Font and style are references, so a Line must not outlive the call that made it. Lines that wait
// are stored as LastText, with copies.
struct PageDevice::Line {
    const CVFont& font;
    QPointF start;
    const CVLineStyle& style;

    CVGlyphs& glyphs() const { return CVGlyphs::of(font); }
};

// Decides when a line is written. Where the page must be opaque, pale lines become text with
// shapes above it, and lines whose number is in m_lastTexts wait for writeLastTexts. The others
// are written at once.
void PageDevice::drawTextLine(std::u16string_view text, double x, double baseline, const CVFont& font,
                              const CVLineStyle& given) {
    if (text.empty() || given.transparency >= 100)
        return;
    CVLineStyle style = given;
    if (!m_resources.isColor)
        style.color = cvGrayedLetter(style.color);
    const Line line{font, {x, baseline}, style};
    if (m_resources.isOpaque && style.transparency > 0)
        return writePaleLine(text, line);
    if (m_resources.isOpaque) {
        // The count is raised for waiting lines, too. The numbers come from an earlier drawing of
        // the same page, and a line that was not counted would shift those after it.
        if (m_lastTexts.contains(++m_textCount)) {
            // Kept with the transform, clip and element of this moment, since these will have
            // changed when the line is written.
            m_waitingTexts.push_back({std::u16string(text), x, baseline, font, style, m_places.transform(),
                                      m_places.clipOnPage(), m_element});
            return;
        }
        // The ground learns the line's number and room here, before later marks can cover it.
        m_ground.addText(m_textCount, onPage(smallLetters(text, line)));
    }
    writeLine(text, line);
}

// Tries the short way of showPlainLetters first. If that declines, the line is placed glyph by
// glyph, with lines such as underlines drawn as rectangles. The fill is set beforehand, as both
// ways rely on it.
void PageDevice::writeLine(std::u16string_view text, const Line& line) {
    beginMark(true);
    setFill(line.style.color, line.style.transparency);
    // Comes before the letters, because the blank it may write has to stand between the last line
    // and this one.
    if (m_resources.isRead)
        keepApart(text, line);
    // Asked until one line is lost. noteReach assigns its result, so without this check a later
    // line that fits would wipe out the loss.
    if (!m_resources.reached.isEmpty() && !m_resources.losesText)
        noteReach(text, line);
    if (showPlainLetters(text, line))
        return;
    line.glyphs().place(
        text, line.style, [this, &line](const CVPlacedGlyphs& glyphs) { showGlyphs(glyphs, line); },
        [this, &line](double below, double width, double thickness) {
            beginMark(true);
            add({line.start.x(), line.start.y() + below, width, thickness}, "re f");
        },
        m_resources.isRead ? CVGlyphOrder::read : CVGlyphOrder::seen);
}

// The text itself stands on white; on other grounds there are shapes above it.
void PageDevice::writePaleLine(std::u16string_view text, const Line& line) {
    CVLineStyle style = line.style;
    // Takes the transparency and sets it to 0 in one step, so writeLine gets a solid colour. The
    // given colour and transparency stay in line.style for showOnGround.
    style.color = cvSeenOn(kWhite, style.color, std::exchange(style.transparency, 0));
    writeLine(text, {line.font, line.start, style});
    QPainterPath letters;
    line.glyphs().place(
        text, style,
        [&](const CVPlacedGlyphs& glyphs) {
            for (std::size_t i = 0; i < glyphs.indexes.size(); ++i) {
                const QPointF at = line.start + glyphs.positions[i];
                // Glyph outlines lie around their own origin, so they are scaled first and then
                // moved to their place on the line.
                letters.addPath(QTransform(glyphs.scale.width(), 0, 0, glyphs.scale.height(), at.x(), at.y())
                                    .map(glyphs.font.pathForGlyph(glyphs.indexes[i])));
            }
        },
        [&](double below, double width, double thickness) {
            letters.addRect(line.start.x(), line.start.y() + below, width, thickness);
        });
    beginMark(false);
    // Letters inside the clip may have been written without it, but the shapes need it.
    sayClip();
    showOnGround(letters, line.style.color, line.style.transparency);
}

// These lines go straight to writeLine, as drawTextLine would count them again and hold them back.
// The saved state keeps the clip and transform of one from reaching the next.
void PageDevice::writeLastTexts() {
    for (const LastText& last : std::exchange(m_waitingTexts, {})) {
        CVSavedState saved(*this);
        // The clip was kept in page coordinates, so it is set before the transform. Being owed, it
        // is written by the next sayClip.
        m_places.clip(last.clip);
        m_states.back().owesClip = true;
        transform(last.transform);
        m_element = last.element;
        writeLine(last.text, {last.font, {last.x, last.baseline}, last.style});
    }
}

// Most lines need nothing but the codes of their letters, and no clip cuts them.
bool PageDevice::showPlainLetters(std::u16string_view text, const Line& line) {
    // Word gaps and text from right to left need places for single glyphs, which codes alone do
    // not give.
    if (line.style.wordGap != 0 || line.style.isRightToLeft)
        return false;
    PlainLetters& letters = m_resources.lettersOf(line.font);
    const std::optional<PlainLetters::Line> plain = letters.write(text);
    const TextObject::Look& look = letters.look();
    // Nothing may have been written when this returns false, because writeLine then writes the
    // whole line in the other way.
    if (!plain || !isInsideClip(roomOf(line.start, plain->width, look.size)))
        return false;
    setEmboldened(letters.isEmboldened(), look.size, line.style.color);
    m_text.showLine(look, m_states.back().font, plain->codes, line.start);
    return true;
}

// The room of small letters, without what reaches above and below them.
QRectF PageDevice::smallLetters(std::u16string_view text, const Line& line) const {
    // Half the ascent stands for the height of small letters: with an ascent of 12 and a base line
    // at 100, the room goes from 94 to 100.
    const double height = line.font.metrics().ascent / 2.;
    return {line.start.x(), line.start.y() - height, line.glyphs().width(text, line.style.isRightToLeft), height};
}

// Text is lost when the room of its small letters is not wholly within what is reached. An empty
// room loses nothing.
void PageDevice::noteReach(std::u16string_view text, const Line& line) {
    const QRectF seen = onPage(smallLetters(text, line));
    m_resources.losesText = !seen.isEmpty() && !m_resources.reached.contains(seen);
}

// Touching edges count as inside. For turned text the box around the room is compared, so the
// answer may be no though the letters would fit.
bool PageDevice::isInsideClip(const QRectF& room) const {
    const QRectF& clip = m_places.clipOnPage();
    const QRectF whole = m_places.transform().mapRect(room);
    return whole.left() >= clip.left() && whole.right() <= clip.right() && whole.top() >= clip.top() &&
           whole.bottom() <= clip.bottom();
}

// The centre decides. Left and top edges belong to the clip, right and bottom ones do not. With
// clips from 0 to 100 and from 100 to 200, a letter centred at 100 is thus whole in the second
// alone and is not found twice.
PageDevice::Sight PageDevice::sightOf(const QRectF& letter) const {
    const QRectF& clip = m_places.clipOnPage();
    const QPointF centre = m_places.transform().map(letter.center());
    if (centre.x() >= clip.left() && centre.x() < clip.right() && centre.y() >= clip.top() &&
        centre.y() < clip.bottom())
        return Sight::whole;
    return clip.intersects(m_places.transform().mapRect(letter)) ? Sight::sliver : Sight::hidden;
}

void PageDevice::showGlyphs(const CVPlacedGlyphs& glyphs, const Line& line) {
    beginMark(true);
    if (const Fonts::Use& use = m_resources.fonts.of(glyphs.font); use.font->canBeEmbedded())
        return writeGlyphs(glyphs, use, line);
    sayClip();
    for (std::size_t i = 0; i < glyphs.indexes.size(); ++i) {
        const double width = advanceOf(glyphs, i);
        const Sight sight = sightOf(roomOf(line.start + glyphs.positions[i], width, sizeOf(glyphs)));
        // Comes before noteBox, so that a box outside the clip does not count as missing.
        if (sight == Sight::hidden)
            continue;
        m_resources.noteBox(glyphs, i, line.glyphs().ownFont());
        drawGlyph(glyphs, i, line);
        if (sight == Sight::whole && !glyphs.meaning(i).empty())
            standIn(glyphs.meaning(i), line.start + glyphs.positions[i], {width, sizeOf(glyphs)}, line);
    }
}

void PageDevice::writeGlyphs(const CVPlacedGlyphs& glyphs, const Fonts::Use& use, const Line& line) {
    Font& font = *use.font;
    const TextObject::Look look = lookOf(glyphs, use);
    const std::size_t count = glyphs.indexes.size();
    const auto roomOfGlyph = [&](std::size_t i) {
        // Advances are parts of the em: 0.5 at size 12 and a stretch of 0.9 makes 5.4.
        const double width = font.advance(glyphs.indexes[i]) * look.size * look.stretch;
        return roomOf(line.start + glyphs.positions[i], width, look.size);
    };
    const auto sightOfGlyph = [&](std::size_t i) { return sightOf(roomOfGlyph(i)); };
    const auto [leftmost, rightmost] = endsOf(glyphs);
    // If the box around both end glyphs is inside, so are those between them. This saves a test
    // for each glyph and the writing of the clip.
    const bool isInside = isInsideClip(roomOfGlyph(leftmost) | roomOfGlyph(rightmost));
    if (!isInside)
        sayClip();
    // Between two centres within a rectangle the others lie within it as well. The clip is needed
    // all the same, as the edges of letters may stick out.
    const bool isWhole =
        isInside || (sightOfGlyph(leftmost) == Sight::whole && sightOfGlyph(rightmost) == Sight::whole);
    setEmboldened(use.isEmboldened, look.size, line.style.color);
    TextObject::Selected& selected = m_states.back().font;
    std::u16string words;
    // Gathered in a loop of its own, because the words have to be written ahead of the glyphs they
    // stand for.
    for (std::size_t i = 0; glyphs.hasMarks && i < count; ++i)
        words += isWhole || sightOfGlyph(i) == Sight::whole ? glyphs.meaning(i) : u"";
    const bool isInWords = glyphs.hasMarks && beginWords(words);
    for (std::size_t i = 0; i < count; ++i) {
        const Sight sight = isWhole ? Sight::whole : sightOfGlyph(i);
        if (sight == Sight::hidden)
            continue;
        std::u16string_view meaning = sight == Sight::whole ? glyphs.meaning(i) : u" ";
        // Counts UTF-16 units, so a single character made of two gets there as well and comes back
        // whole.
        if (m_resources.isRead && meaning.size() > 1)
            meaning = splitFromRight(glyphs.indexes[i], meaning, look, line.start + glyphs.positions[i]);
        m_resources.noteBox(glyphs, i, line.glyphs().ownFont());
        // A glyph without characters, such as a mark whose meaning another glyph carries, is drawn
        // as a shape and adds nothing to the text.
        if (meaning.empty())
            drawGlyph(glyphs, i, line);
        else
            m_text.show(look, selected, glyphs.indexes[i], meaning, line.start + glyphs.positions[i]);
    }
    // The open string must end before the marked content around it can.
    m_text.endString();
    if (isInWords)
        endWords();
}

// Readers that go by places would take the letters of a joined form from left to right. So the first ones stand above
// its right part, unseen, and the form itself for the last one.
std::u16string_view PageDevice::splitFromRight(quint32 glyph, std::u16string_view meaning, TextObject::Look look,
                                               QPointF at) {
    if (!QStringView(meaning).isRightToLeft())
        return meaning;
    State& state = m_states.back();
    // Ended before the mode changes, since an operator cannot stand within a string.
    m_text.endString();
    m_content += "3 Tr\n";
    const qsizetype count = QStringView(meaning).toUcs4().size();
    // A form 9 wide for three characters has parts of 3: the first character goes to 6, the second
    // to 3, and the last is returned for the form itself at 0.
    look.stretch /= double(count);
    const double part = look.font->advance(glyph) * look.size * look.stretch;
    for (qsizetype left = count - 1; left > 0; --left) {
        const std::size_t units = QChar::isHighSurrogate(meaning.front()) ? 2 : 1;
        m_text.show(look, state.font, glyph, meaning.substr(0, units), at + QPointF(part * double(left), 0));
        meaning.remove_prefix(units);
    }
    m_text.endString();
    // The mode was changed behind the back of the state, so it is set again from what the state
    // says.
    m_content += state.isEmboldened ? "2 Tr\n" : "0 Tr\n";
    return meaning;
}

// Readers that go by places would take marks above and below letters for words of their own. Some lose what follows
// marked content within other.
bool PageDevice::beginWords(std::u16string_view words) {
    if (!m_resources.isRead) {
        graphics() += "/Span << /ActualText " + textString(words) + " >> BDC\n";
        return true;
    }
    if (m_element == 0 || QStringView(words).isRightToLeft())
        return false;
    endMark();
    markElement(m_element, "/ActualText " + textString(words));
    return true;
}

// After this no mark is open where the structure is read. The next run opens its own, as
// showGlyphs starts with beginMark.
void PageDevice::endWords() {
    if (m_resources.isRead)
        endMark();
    else
        graphics() += "EMC\n";
}

// As a shape or a picture, which is no text.
void PageDevice::drawGlyph(const CVPlacedGlyphs& glyphs, std::size_t glyph, const Line& line) {
    const QPointF at = line.start + glyphs.positions[glyph];
    const QTransform place(glyphs.scale.width(), 0, 0, glyphs.scale.height(), at.x(), at.y());
    if (m_resources.fonts.of(glyphs.font).font->hasColors()) {
        // The box of a coloured glyph is given in ems, so it grows to the font's pixels before it
        // is scaled and moved like an outline.
        const QTransform ems = QTransform::fromScale(glyphs.font.pixelSize(), glyphs.font.pixelSize());
        placePicture(m_resources.pictures.add(glyphs.font, glyphs.indexes[glyph]),
                     (ems * place).mapRect(Pictures::kGlyphBox));
    } else if (const QPainterPath shape = glyphs.font.pathForGlyph(glyphs.indexes[glyph]); !shape.isEmpty()) {
        addPath(place.map(shape));
        graphics() += "f\n";
    }
}

// Who does not go by places would join the last word of a line and the first one of the next.
void PageDevice::keepApart(std::u16string_view text, const Line& line) {
    const double size = line.font.metrics().height, gap = line.style.wordGap * double(std::ranges::count(text, u' '));
    const QPointF step = line.start - m_textEnd;
    // With a height of 16, a line that starts less than 2 beside and 8 above or below the last end
    // continues it.
    const bool isNear = std::abs(step.x()) < size / 8 && std::abs(step.y()) < size / 2;
    // The exchange comes first so that it runs for near lines, too. A new element gets no blank,
    // as it is apart already.
    if (std::exchange(m_textElement, m_element) == m_element && !isNear)
        standIn(u" ", line.start, {0, size}, line);
    // Word gaps are not in the measured width: three blanks with a gap of 2 add 6.
    m_textEnd = line.start + QPointF(line.glyphs().width(text, line.style.isRightToLeft) + gap, 0);
}

// Blanks as wide as the letter carry the characters of one that was drawn.
void PageDevice::standIn(std::u16string_view meaning, QPointF at, QSizeF letter, const Line& line) {
    const bool hasOwn = m_resources.fonts.of(line.glyphs().ownFont()).font->canBeEmbedded();
    const QRawFont& own = hasOwn ? line.glyphs().ownFont() : CVGlyphs::of(CVFont()).ownFont();
    Font& font = *m_resources.fonts.of(own).font;
    const quint32 blank = own.glyphIndexesForString(QStringLiteral(" ")).value(0);
    // Without a blank that has a width there is nothing to stretch, and the division below would
    // fail.
    if (!font.canBeEmbedded() || blank == 0 || font.advance(blank) <= 0)
        return;
    const QList<uint> characters = QStringView(meaning).toUcs4();
    const double width = letter.width() / double(characters.size());
    // Two characters for a letter 10 wide get 5 each. A blank of 0.25 em at height 20 is 5 wide,
    // so the stretch is 1. The least of 0.1 serves keepApart, which asks for no width.
    const TextObject::Look look{&font, letter.height(), std::max(width / (font.advance(blank) * letter.height()), 0.1)};
    for (char32_t character : characters) {
        const auto units = QChar::fromUcs4(character);
        m_text.show(look, m_states.back().font, blank, {units.begin(), units.end()}, at);
        at.rx() += width;
    }
    m_text.endString();
}

void PageDevice::setEmboldened(bool isEmboldened, double size, CVColor color) {
    State& state = m_states.back();
    // The mode is written just when it changes: 2 fills and strokes, 0 fills.
    if (std::exchange(state.isEmboldened, isEmboldened) != isEmboldened)
        m_content += isEmboldened ? "2 Tr\n" : "0 Tr\n";
    if (!isEmboldened)
        return;
    // Set even if the mode stays, as colour or size may differ from the last letters. At size 12
    // the stroke is 0.4 wide, half of it outside the outline.
    setStroke(color, state.transparency);
    appendOperation(m_content, {size * kBoldStroke}, "w [] 0 d");
}

} // namespace cvpdf
