/*
 * Sets one paragraph into lines of placed pieces. The runs are first cut into atoms with known
 * widths, then lines are filled one after another around the pictures that already take up room,
 * and the atoms of each line are aligned, reordered by direction and turned into pieces. Until a
 * line is done, places count from the side where the paragraph begins, the right one for text that
 * runs from the right. The last step of addLine() turns them into real ones, so frames and hanging
 * pictures, which have real places from the start, are added after it. Filling, tabs and alignment
 * share the right edge in m_right, which must belong to the part of the line at hand.
 */
#include "platform/richtext/paragraph_setter.h"

#include "platform/draw/text/glyphs.h"
#include "platform/richtext/directions.h"
#include "platform/rows_by.h"

#include <QFontMetricsF>
#include <QTextBoundaryFinder>

#include <cmath>

namespace {

using Kind = CVRichPiece::Kind;

// The line spacing that stands for a single line where it is a multiple: 360 gives one and a half.
constexpr int kOneLine = 240;
constexpr double kLargestFont = 16000, kMostKerning = 0.01; // the second is a share of a line
constexpr CVColor kMarkColor = cvRgb(128, 128, 160);

// What is never divided while it fits a line: a word with the blanks behind it, a tab, a line feed, a picture, or a
// field with a width of its own.
struct Atom {
    enum class Kind { word, tab, lineFeed, picture, box };
    Kind kind;
    // Points into the paragraph or to the marker of the Setter. Atoms are of one run when these
    // addresses are equal, so runs must not move while atoms exist.
    const CVRichRun* run;
    CVFont font;
    // A view into the text of the run, not a copy. Words of one run therefore lie side by side in
    // memory, which joined() needs.
    std::u16string_view text = {};
    // Blanks behind a word may hang over the end of a line, so they are taken off before its width
    // is compared with the room.
    double width = 0, blanks = 0; // the second is a part of the first
    // False for the rest of a word that began in an atom before, be it in another style or another
    // direction.
    bool mayBeginLine = true;
    double x = 0;
    int level = 0; // see directions.h
    CVTabStop::Leader leader = {};
};

// Where the word ends that begins a text.
size_t wordEnd(std::u16string_view text) {
    size_t end = 0;
    while (end < text.size() && text[end] != u' ' && text[end] != u'\t' && text[end] != u'\n') {
        const char16_t c = text[end++];
        // A hyphen ends a word only with something before it and a letter behind it: "well-known"
        // is cut after "well-", while "-x" and "3-5" stay whole.
        if (c == u'-' && end > 1 && end < text.size() && QChar::isLetter(text[end]))
            return end;
        if (c >= 0x0E00 && (c < 0x1E00 || c >= 0x2E80)) { // scripts that are written without blanks
            // The search for a place to break gets the text from its beginning to at most 40 units
            // behind this sign, and not past a tab or line feed, so that long paragraphs are not
            // copied for each word. The result is at least 1, also where no boundary is found, or
            // the caller would not get on.
            const std::u16string_view near = text.substr(0, std::min(text.find_first_of(u"\t\n"), end + 40));
            QTextBoundaryFinder finder(QTextBoundaryFinder::Line, QStringView(near).toString());
            return size_t(std::max<qsizetype>(finder.toNextBoundary(), 1));
        }
    }
    // Blanks behind the word go with it. A text that begins with blanks gives an atom of blanks
    // alone, and where nothing else follows the end of the text counts.
    return std::min(text.find_first_not_of(u' ', end), text.size());
}

bool hasLetters(std::u16string_view text) {
    // Half of a surrogate pair tells nothing about its sign, so it counts as a letter and the text
    // is left to the device.
    return std::ranges::any_of(
        text, [](char16_t c) { return QChar::isLetterOrNumber(c) || QChar::isMark(c) || QChar::isSurrogate(c); });
}

// Blanks and signs alone do not tell a device that they run from the right.
std::u16string mirrored(std::u16string_view signs) {
    // Both the order and the shape are turned: a blank with "(" behind it becomes ")" with a blank
    // behind it, which can then be drawn from the left.
    std::u16string text(signs.rbegin(), signs.rend());
    for (char16_t& c : text)
        c = char16_t(QChar::mirroredChar(c));
    return text;
}

// Places count in the paragraph's own direction. What runs against it changes places, from the inside out.
void turnAround(std::span<Atom> atoms, int paragraphLevel) {
    // Each round turns the stretches of at least this level within their own bounds, deepest
    // first, so that what is nested is turned again with what holds it. Two atoms at 10 and 30
    // with widths of 20 and 5 fill 10 to 35; turned, the first stands at 15 and the second at 10.
    const int deepest = atoms.empty() ? 0 : std::ranges::max_element(atoms, {}, &Atom::level)->level;
    for (int level = deepest; level > paragraphLevel; --level) {
        for (auto first = atoms.begin(); first != atoms.end();) {
            const auto end = std::find_if(first, atoms.end(), [&](const Atom& atom) { return atom.level < level; });
            double left = HUGE_VAL, right = -HUGE_VAL;
            for (const Atom& atom : std::span(first, end)) {
                left = std::min(left, atom.x);
                right = std::max(right, atom.x + atom.width);
            }
            for (Atom& atom : std::span(first, end))
                atom.x = left + right - atom.x - atom.width;
            // An atom below this level makes an empty stretch. It must be stepped over, or the
            // loop would stand still.
            first = end == first ? end + 1 : end;
        }
    }
}

// Words of one run and direction are drawn as one text.
std::vector<Atom> joined(std::span<const Atom> atoms) {
    std::vector<Atom> result;
    for (const Atom& atom : atoms) {
        Atom* last = result.empty() ? nullptr : &result.back();
        if (last && last->kind == Atom::Kind::word && atom.kind == last->kind && atom.run == last->run &&
            atom.level == last->level) {
            // The view is simply made longer, which is right only because the words follow each
            // other in the run. Blanks are cut by align() from the last atom of a part alone, so
            // no gap arises between two that are joined.
            last->text = {last->text.data(), last->text.size() + atom.text.size()};
            last->width += atom.width;
        } else {
            result.push_back(atom);
        }
    }
    return result;
}

// Sets a single paragraph and is used once: set() fills the members that the other methods read.
// It keeps references to the paragraph, the look, the lines and the room, which must outlive it.
class Setter {
public:
    Setter(const CVParagraph& paragraph, const CVRichLook& look, double left, double right,
           std::vector<CVRichLayout::Line>& lines, CVHangingRoom& room)
        : m_paragraph(paragraph), m_format(paragraph.format), m_look(look), m_origin(left),
          m_left(std::max(0., pixels(m_format.leftIndent + m_format.linePadding.left))), m_width(right - left),
          m_end(std::max(m_left + 1, m_width - pixels(m_format.rightIndent + m_format.linePadding.right))),
          m_right(m_end), m_lines(lines), m_room(room) {}

    // Gives the place below the paragraph, its space included. Lines are added behind those that
    // are there, and only the new ones are changed.
    double set(double top) {
        if (!m_paragraph.marker.empty()) {
            // The marker is a run of its own that ends with a tab, which leads to the indent. It
            // must be complete before addAtoms(), because atoms keep its address and views into
            // its text.
            m_marker = {m_paragraph.marker + u'\t',
                        m_paragraph.runs.empty() ? m_paragraph.endFormat : m_paragraph.runs[0].format};
            // A marker looks like the first run without its styles, so a bold first word does not
            // make a bold number. Size and styles of its own replace this only where it has a
            // size.
            m_marker.format.styles = {};
            if (const CVRichFormat& own = m_paragraph.markerFormat; own.halfPoints > 0) {
                m_marker.format.halfPoints = own.halfPoints;
                m_marker.format.styles = own.styles;
            }
            // The marker gets its levels as if it were a paragraph by itself, so its signs do not
            // change the directions in the text.
            addAtoms(m_marker, cvDirectionLevels({.format = m_format, .runs = {m_marker}}));
        }
        const std::vector<int8_t> allLevels = cvDirectionLevels(m_paragraph);
        std::span levels(allLevels);
        for (const CVRichRun& run : m_paragraph.runs) {
            addAtoms(run, levels);
            // A picture takes up one level besides those of its text. The levels may be empty,
            // when all runs in the paragraph's direction, hence the limit.
            levels = levels.subspan(std::min(levels.size(), run.text.size() + (run.picture ? 1 : 0)));
        }
        std::vector<CVRichPiece> pictures;
        // Pictures are hung before the first line is filled, because fillLine() asks the room what
        // they leave free. They count from the top of the paragraph, above its space.
        for (const CVRichRun* run : m_hanging) {
            const auto [left, pictureTop, right, bottom, wrap] =
                m_room.hang(*run->picture->place, {pixels(run->picture->size.width), pixels(run->picture->size.height)},
                            {m_origin, m_origin + m_width}, top);
            pictures.push_back({.kind = Kind::hanging,
                                .x = left,
                                .top = pictureTop,
                                .width = right - left,
                                .height = bottom - pictureTop,
                                .run = run});
        }
        const double paragraphTop = top;
        const bool hasLineAbove = m_format.onPaper.has(CVParagraphBit::lineAbove);
        const bool hasLineBelow = m_format.onPaper.has(CVParagraphBit::lineBelow);
        const double spaceAbove =
            std::max(0., pixels(m_format.seenBefore() + (hasLineAbove ? m_format.linePadding.top : 0)));
        top += spaceAbove;
        const size_t firstLine = m_lines.size();
        size_t first = 0;
        // Runs at least once, so an empty paragraph has a line, too, and the first line used below
        // exists.
        do {
            // The first indent may be negative, for a marker that stands out to the left, but the
            // line does not begin before the edge of the paragraph.
            const double begin = first == 0 ? std::max(0., m_left + pixels(m_format.firstIndent)) : m_left;
            // This may move top down past pictures, so the line must be added with the value it
            // leaves.
            const std::vector<Part> parts = fillLine(first, begin, top);
            first = parts.back().end;
            top += addLine(parts, top);
            m_lines.back().startsPage = m_lines.size() == firstLine + 1 && m_format.startsPage;
        } while (first < m_atoms.size());
        m_lines[firstLine].startsParagraph = true;
        m_lines[firstLine].spaceAbove = spaceAbove;
        // Frames and grounds are made while a line has just its own height. hangOn() may then
        // stretch the first line up over a picture, and they do not grow with it.
        finishLines(std::span(m_lines).subspan(firstLine));
        hangOn(m_lines[firstLine], std::move(pictures), paragraphTop);
        return top + std::max(0., pixels(m_format.seenAfter() + (hasLineBelow ? m_format.linePadding.bottom : 0)));
    }

private:
    void finishLines(std::span<CVRichLayout::Line> lines) const {
        using enum CVParagraphBit;
        constexpr int kGap = 20; // between a text and the lines around it
        const RFFlags<CVParagraphBit> own = m_format.onPaper;
        for (size_t i = 0; i < lines.size(); ++i) {
            const bool isFirst = i == 0, isLast = i + 1 == lines.size(), isSecondLast = i + 2 == lines.size();
            // Of five lines that must not leave one alone, the first holds the second and the
            // fourth holds the last. The last line stays with what follows only if the whole
            // paragraph does.
            lines[i].staysWithNext =
                own.has(staysWithNext) ||
                (!isLast && (own.has(staysWhole) || (own.has(leavesNoLineAlone) && (isFirst || isSecondLast))));
            CVBorderSides sides;
            sides.set(CVBorderSide::top, isFirst && own.has(lineAbove));
            sides.set(CVBorderSide::bottom, isLast && own.has(lineBelow));
            // Lines beside the text run along every line, while those above and below belong to
            // the first and the last one.
            for (const CVBorderSide side : {CVBorderSide::left, CVBorderSide::right})
                sides.set(side, own.has(linesBeside));
            const CVRect& padding = m_format.linePadding;
            const auto beside = [&](int side) {
                // With a frame line on any side the text keeps at least the gap from both sides;
                // without, the padding counts as it is.
                return pixels(sides == CVBorderSides() ? side : std::max(side, kGap));
            };
            const double left = beside(padding.left), right = beside(padding.right);
            const double above = isFirst && own.has(lineAbove) ? pixels(std::max(padding.top, kGap)) : 0;
            const double below = isLast && own.has(lineBelow) ? pixels(std::max(padding.bottom, kGap)) : 0;
            // The indents change sides in text from the right. In a width of 400 with the text
            // from 30 to 390, the area begins at 30, or at 10 when turned, and is 360 wide in both
            // cases, before the padding. Its top counts from that of the line.
            CVRichPiece area{.x = m_origin + (m_format.isRightToLeft ? m_width - m_end : m_left) - left,
                             .top = -above,
                             .width = m_end - m_left + left + right,
                             .height = lines[i].height + above + below,
                             .sides = sides};
            if (m_format.ground) {
                // The ground goes before the pieces that the line has, the frame behind them.
                area.kind = Kind::ground;
                area.style.color = *m_format.ground;
                lines[i].pieces.insert(lines[i].pieces.begin(), area);
            }
            if (sides == CVBorderSides())
                continue;
            area.kind = Kind::frame;
            area.style.color = m_format.lineColor.value_or(kBlack);
            lines[i].pieces.push_back(std::move(area));
        }
    }

    // There are 1440 twips in an inch: 720 of them are 48 pixels at 96 to the inch.
    double pixels(int twips) const { return twips * m_look.pixelsPerInch / kTwipsPerInch; }
    static double widthOf(std::u16string_view text, const CVFont& font) { return CVGlyphs::of(font).width(text); }

    CVFont fontOf(const CVRichFormat& format) const {
        using enum CVTextStyle;
        // Face and family are taken together, from the run if it names a face and else from the
        // look, so that they fit each other.
        const CVRichFormat& named = format.face.empty() ? m_look.format : format;
        const int halfPoints = format.halfPoints          ? format.halfPoints
                               : m_look.format.halfPoints ? m_look.format.halfPoints
                                                          : kCVUsualHalfPoints;
        const double share = format.styles.hasAny({subscript, superscript}) ? 2. / 3 : 1;
        // Half a point is ten twips. At 96 pixels to the inch, 24 half points are 16 pixels, and
        // as a superscript 10.67. The height is then rounded to 11, and the exact size is kept
        // beside it; for whole sizes that is 0, as the height says it already.
        const double size = std::clamp(pixels(halfPoints * 10) * share, 1., kLargestFont);
        return CVFont({.face = named.face,
                       .height = -int(std::lround(size)),
                       .weight = format.styles.has(bold) ? 700 : 400,
                       .isItalic = format.styles.has(italic),
                       .isUnderlined = format.styles.has(underlined),
                       .isStruckOut = format.styles.has(struckOut),
                       .family = named.family,
                       .characterExtra = int(std::lround(pixels(format.letterGap))),
                       .exactSize = size == std::round(size) ? 0 : size});
    }

    // Letters without a colour are white on a dark ground.
    CVColor colorOf(const CVRichFormat& format) const {
        constexpr int kDarkest = 62; // of 255
        // The nearest ground counts: that of the run, then of the paragraph, then of the look.
        const auto ground = format.ground ? format.ground : m_format.ground ? m_format.ground : m_look.ground;
        // The weights add up to 256 and follow how bright the eye sees each colour. Full blue
        // gives 28 and counts as dark, full red gives 75 and does not.
        const bool isDark =
            ground && (cvRed(*ground) * 76 + cvGreen(*ground) * 151 + cvBlue(*ground) * 29) / 256 <= kDarkest;
        return format.color ? *format.color : isDark ? kWhite : m_look.format.color.value_or(kBlack);
    }

    // Decides the height and the baseline of a line. The pieces themselves take their height and
    // ascent from metrics(), on paper, too.
    CVGlyphs::Height heightOf(const CVFont& font) const {
        const CVTextMetrics& metrics = font.metrics();
        return m_look.isOnPaper
                   ? CVGlyphs::of(font).exactHeight()
                   : CVGlyphs::Height{double(metrics.ascent), double(metrics.descent), double(metrics.externalLeading)};
    }

    CVRichLook::FieldRoom roomOf(const CVRichRun& run) const {
        return !run.field.empty() && m_look.roomOf ? m_look.roomOf(run.field) : CVRichLook::FieldRoom();
    }

    // The levels begin with those of this run; without any, all has the paragraph's.
    void addAtoms(const CVRichRun& run, std::span<const int8_t> levels) {
        const CVFont font = fontOf(run.format);
        // Reads the first level at the time of the call, so the levels must have been moved on to
        // the text of this atom.
        const auto add = [&](Atom atom) {
            atom.level = levels.empty() ? m_format.isRightToLeft : levels.front();
            m_atoms.push_back(std::move(atom));
        };
        // A hanging picture takes no room among the words and makes no atom; set() hangs it once
        // all runs are read.
        if (run.picture && run.picture->place && !run.kept)
            return m_hanging.push_back(&run);
        if (run.picture)
            return add({Atom::Kind::picture, &run, font, {}, pixels(run.picture->size.width)});
        std::u16string_view rest = run.text;
        // What has no room in the place of its field flows on like any text.
        const int width = roomOf(run).width;
        // A field keeps its fixed width only if its text has no tab or line feed and fits. An
        // empty field is a box in any case, so that its place is still known.
        const bool isBox = width > 0 && rest.find_first_of(u"\t\n") == rest.npos && widthOf(rest, font) <= width;
        if (isBox || (rest.empty() && !run.field.empty()))
            return add({Atom::Kind::box, &run, font, rest, double(width)});
        // A word may change its style half way.
        bool mayBeginLine = m_atoms.empty() || m_atoms.back().kind != Atom::Kind::word || m_atoms.back().blanks > 0;
        // A word whose direction changes half way gives an atom for each stretch of one level, and
        // only the first may begin a line. The counter holds what is left of the word; the next
        // one is looked for when it reaches 0.
        for (size_t leftOfWord = 0; !rest.empty(); mayBeginLine = leftOfWord == 0) {
            const bool isWord = rest[0] != u'\t' && rest[0] != u'\n';
            if (leftOfWord == 0)
                leftOfWord = isWord ? wordEnd(rest) : 1;
            // Without levels the word is taken as a whole. With them, there must be one for every
            // sign that is left in the run.
            size_t length = levels.empty() ? leftOfWord : 1;
            while (length < leftOfWord && levels[length] == levels[0])
                ++length;
            if (isWord)
                add(word(run, font, rest.substr(0, length), mayBeginLine));
            else
                add({rest[0] == u'\t' ? Atom::Kind::tab : Atom::Kind::lineFeed, &run, font});
            rest.remove_prefix(length);
            levels = levels.subspan(std::min(length, levels.size()));
            leftOfWord -= length;
        }
    }

    static Atom word(const CVRichRun& run, const CVFont& font, std::u16string_view text, bool mayBeginLine) {
        // Where all is blank, nothing is found, and adding 1 to that gives 0: the whole text
        // counts as blanks.
        const double blanks = widthOf(text.substr(text.find_last_not_of(u' ') + 1), font);
        return {Atom::Kind::word, &run, font, text, widthOf(text, font), blanks, mayBeginLine};
    }

    // The atoms between two edges: the whole line, or what stands on one side of a picture.
    struct Part {
        // Indices into the atoms, the end not included, and edges in the paragraph's own
        // direction. The left one has the indent in it.
        size_t first, end;
        double left, right;
    };

    // Asks the pictures for room, and moves down to where a word has some.
    std::vector<Part> fillLine(size_t first, double begin, double& top) {
        const CVFont font = first < m_atoms.size() ? m_atoms[first].font : fontOf(m_paragraph.endFormat);
        const bool isPicture = first < m_atoms.size() && m_atoms[first].kind == Atom::Kind::picture;
        // The room is asked for with the height of the first atom, as the others of the line are
        // not known yet.
        const double height = isPicture ? pixels(m_atoms[first].run->picture->size.height) : font.metrics().height;
        // Places count in the paragraph's own direction.
        const auto turned = [&](CVStrip strip) {
            // In a width of 400, a strip from 50 to 150 becomes one from 250 to 350. Turning twice
            // gives the first one again.
            return m_format.isRightToLeft ? CVStrip{m_width - strip.end, m_width - strip.begin} : strip;
        };
        const auto [left, right] = turned({0, m_end});
        for (;;) {
            const CVStrip line{m_origin + left, m_origin + right};
            std::vector<CVStrip> strips = m_room.stripsOf(line, top, height);
            // Text from the right fills the strip at the right first.
            if (m_format.isRightToLeft)
                std::ranges::reverse(strips);
            if (!m_look.wraps && !strips.empty())
                strips.erase(strips.begin(), strips.end() - 1);
            // If this is no lower than top, there is nowhere to move down to, and the text must
            // stand here even if it is too wide.
            const double next = m_room.nextEnd(line, top, height);
            std::vector<Part> parts;
            for (const CVStrip& strip : strips) {
                const auto [from, to] = turned({strip.begin - m_origin, strip.end - m_origin});
                // Each strip goes on with the atom at which the one before it stopped.
                const size_t at = parts.empty() ? first : parts.back().end;
                // Indents count from a picture where the text begins behind one.
                m_begin = parts.empty() ? from : 0;
                // fillPart() and what it calls measure against this, so it is set before each
                // strip.
                m_right = to;
                const double x = parts.empty() ? from + begin : from;
                const size_t end = x < to || next == top ? fillPart(at, x, next == top) : at;
                // A strip that no word fits into makes no part. An empty paragraph gets one all
                // the same, since its line needs a place.
                if (end > at || m_atoms.empty())
                    parts.push_back({at, end, x, to});
                if (end == m_atoms.size() || (end > at && m_atoms[end - 1].kind == Atom::Kind::lineFeed))
                    break;
            }
            if (!parts.empty())
                return parts;
            // Moves the caller's top as well; the loop then tries again with the strips of that
            // height.
            top = next;
        }
    }

    // A picture that a text stands below stays on one page with it.
    static void hangOn(CVRichLayout::Line& line, std::vector<CVRichPiece> pictures, double paragraphTop) {
        // Concerns pictures placed from the text that lie wholly between the top of the paragraph
        // and the line, with a pixel of tolerance.
        const bool isBelow = std::ranges::any_of(pictures, [&](const CVRichPiece& picture) {
            return picture.run->picture->place->down == CVHangingPlace::From::text &&
                   picture.top + picture.height <= line.top + 1 && picture.top >= paragraphTop;
        });
        if (isBelow) {
            // The line is stretched up to the top of the paragraph, and its pieces are moved down
            // within it by as much, so they stay in place. From a top of 180 and a height of 20,
            // with the paragraph at 100, come a top of 100 and a height of 100. The space above is
            // then inside the line and must not count again.
            const double shift = line.top - paragraphTop;
            for (CVRichPiece& piece : line.pieces) {
                piece.top += shift;
                piece.baseline += shift;
            }
            line.top -= shift;
            line.height += shift;
            line.spaceAbove = 0;
        }
        for (CVRichPiece& picture : pictures) {
            // Pieces count from the top of their line, so this has to follow its move. Pictures
            // are added after the shift and are not moved twice.
            picture.top -= line.top;
            line.pieces.push_back(std::move(picture));
        }
    }

    // Gives the atom that begins the next part or line. A word that is wider than this is broken if it must stand here.
    size_t fillPart(size_t first, double x, bool mustStand) {
        size_t lastBreak = first;
        for (size_t i = first; i < m_atoms.size(); ++i) {
            Atom& atom = m_atoms[i];
            atom.x = x;
            // The line feed belongs to the line that it ends.
            if (atom.kind == Atom::Kind::lineFeed)
                return i + 1;
            // The width of a tab depends on where it stands, so it is found anew each time the
            // atom is tried.
            if (atom.kind == Atom::Kind::tab)
                setTab(i, x);
            if (atom.mayBeginLine)
                lastBreak = i;
            // What is too long goes on from the last atom that may begin a line. If that is the
            // first one, nothing fits: its own index tells the caller to look elsewhere, unless it
            // must stand here, and then it is broken.
            if (m_look.wraps &&
                isTooLong(std::span(m_atoms).subspan(first, i + 1 - first), x + atom.width - atom.blanks))
                return lastBreak > first || !mustStand ? lastBreak : breakInside(i, i == first);
            x += atom.width;
        }
        return m_atoms.size();
    }

    // Word processors move pairs of letters such as "We" closer together. We draw them as wide as they are, but a line
    // holds as many words as there.
    bool isTooLong(std::span<const Atom> atoms, double end) const {
        const double excess = end - m_right - 0.5;
        // Only a close case is worth measuring twice. On a line of 500 pixels, an end 2.5 over is
        // looked at, and one more than 5 over is too long at once; half a pixel is forgiven
        // beforehand.
        if (excess <= 0 || excess > kMostKerning * (m_right - atoms.front().x))
            return excess > 0;
        double saved = 0;
        for (const Atom& atom : atoms) {
            QFont font = CVGlyphs::of(atom.font).font();
            const QString text = QStringView(atom.text).toString();
            const double kerned = QFontMetricsF(font).horizontalAdvance(text);
            font.setKerning(false);
            const double plain = QFontMetricsF(font).horizontalAdvance(text);
            // The share that kerning saves is applied to the atom's own width: 98 instead of 100
            // saves 1 of 50. Tabs and pictures have no text and save nothing.
            saved += plain > 0 ? atom.width * (1 - kerned / plain) : 0;
        }
        return excess > saved;
    }

    // Breaks a word that is wider than the whole line.
    size_t breakInside(size_t index, bool isAlone) {
        // A copy, because the atom is replaced below and the insertion may move all of them.
        const Atom whole = m_atoms[index];
        // Anything but a word stands as it is, though it is too wide.
        if (whole.kind != Atom::Kind::word)
            return index + 1;
        size_t count = CVGlyphs::of(whole.font).fitting(whole.text, m_right - whole.x);
        // With other atoms before it, the word may still move to the next line as a whole.
        if (count == 0 && !isAlone)
            return index;
        // At least one sign is taken, and a surrogate pair is not torn apart here, so each line
        // gets on even where there is room for nothing.
        count = std::max<size_t>(count, QChar::isHighSurrogate(whole.text[0]) ? 2 : 1);
        if (count >= whole.text.size())
            return index + 1;
        m_atoms[index] = word(*whole.run, whole.font, whole.text.substr(0, count), whole.mayBeginLine);
        m_atoms[index].x = whole.x;
        m_atoms[index].level = whole.level;
        Atom rest = whole;
        rest.text.remove_prefix(count);
        // The rest gets what is left of the width and is not measured again. It keeps the blanks
        // at the end and is given its place when the next part is filled.
        rest.width -= m_atoms[index].width;
        m_atoms.insert(m_atoms.begin() + ptrdiff_t(index) + 1, rest);
        return index + 1;
    }

    void setTab(size_t index, double x) {
        Atom& atom = m_atoms[index];
        const double indent = m_begin + m_left;
        // Takes the first stop that is more than half a pixel further on, which is the nearest one
        // as long as the stops are in ascending order.
        const auto stop =
            std::ranges::find_if(m_format.tabs, [&](const CVTabStop& tab) { return pixels(tab.position) > x + 0.5; });
        const bool isBehindMarker = atom.run == &m_marker; // other stops are for what stands before it
        // With an indent of 48 and the text at 20, a stop at 30 wins in the text, but the tab
        // behind a marker goes on to 48.
        const bool isBeforeIndent =
            x + 0.5 < indent && (isBehindMarker || stop == m_format.tabs.end() || pixels(stop->position) > indent);
        if (isBeforeIndent || stop == m_format.tabs.end()) { // a hanging indent is a stop, too
            // At least one twip, since this divides. With stops every 48 pixels, a tab at 100
            // leads to 144 and is 44 wide.
            const double usual = pixels(std::max(m_format.usualTab, 1));
            atom.width = (isBeforeIndent ? indent : (std::floor((x + 0.5) / usual) + 1) * usual) - x;
            // An earlier try in another strip may have left a leader here.
            atom.leader = CVTabStop::Leader::none;
            return;
        }
        const double position = pixels(stop->position);
        if (m_look.wraps && position > m_right) { // a header may have those of wider paper
            const double end = m_room.reachOf({m_origin, m_origin + m_width}).end - m_origin;
            // Widens the room for the rest of this part only. Alignment goes back to the edge that
            // the strip had, which addLine() takes from the part.
            m_right = position > end ? m_right : stop->kind == CVTabStop::Kind::right ? position : end;
        }
        const double room = std::min(position, m_look.wraps ? m_right : HUGE_VAL) - x;
        // The text behind the tab takes its share of the room. From 100 to a right stop at 400, a
        // text of 80 leaves 220 for the tab, at a centred stop 260. If the text needs more than
        // there is, the tab shrinks to nothing.
        atom.width = std::max(0., room - widthBeforeStop(index + 1, stop->kind));
        atom.leader = stop->leader;
    }

    double widthBeforeStop(size_t index, CVTabStop::Kind kind) const {
        double width = 0;
        // Measures up to the next tab or line feed. A left stop needs nothing of this and gives 0.
        for (; kind != CVTabStop::Kind::left && index < m_atoms.size(); ++index) {
            const Atom& atom = m_atoms[index];
            if (atom.kind == Atom::Kind::tab || atom.kind == Atom::Kind::lineFeed)
                break;
            // Of "1,234.50" the part before the last sign, "1,234", stands before a decimal stop.
            // A text without such a sign ends at the stop, as at a right one.
            if (const size_t point = atom.text.find_last_of(u".,");
                kind == CVTabStop::Kind::decimal && point != atom.text.npos)
                return width + widthOf(atom.text.substr(0, point), atom.font);
            width += atom.width;
        }
        return kind == CVTabStop::Kind::center ? width / 2 : width;
    }

    // Moves the atoms to where the alignment wants them. Gives what is added to every blank.
    double align(std::span<Atom> atoms, bool isLast) const {
        if (atoms.empty())
            return 0;
        Atom& last = atoms.back();
        const double rest = m_right - (last.x + last.width - last.blanks);
        // A line that was let in for its kerning may be a little too long. That stays negative, so
        // a justified line has its blanks narrowed: 3 pixels over with 6 blanks take half a pixel
        // from each. Anything longer is left where it is.
        const double free = rest < -kMostKerning * (m_right - atoms.front().x) ? 0 : rest; // see isTooLong
        // Blanks at the end are dropped before blanks are counted, or they would take up a share
        // of the free room. In the last part of the paragraph they stay.
        if (!isLast && last.kind == Atom::Kind::word) {
            last.text = last.text.substr(0, last.text.find_last_not_of(u' ') + 1);
            last.width -= std::exchange(last.blanks, 0);
        }
        const CVAlignment side = m_format.alignment;
        const CVAlignment far = m_format.isRightToLeft ? CVAlignment::left : CVAlignment::right;
        // Places count from where the paragraph begins, so it is the far side that uses up all the
        // free room, the left one in text from the right.
        double shift = side == far ? free : side == CVAlignment::center ? free / 2 : 0, gap = 0;
        const auto blanksIn = [](const Atom& atom) {
            return atom.kind == Atom::Kind::word ? double(std::ranges::count(atom.text, u' ')) : 0;
        };
        const auto lastTab = std::ranges::find(atoms.rbegin(), atoms.rend(), Atom::Kind::tab, &Atom::kind);
        // Only what follows the last tab is stretched, so that text at a tab stop keeps its place.
        // Without tabs these are all atoms.
        atoms = side == CVAlignment::justified ? atoms.last(size_t(lastTab - atoms.rbegin())) : atoms;
        if (side == CVAlignment::justified && !isLast &&
            (last.kind != Atom::Kind::lineFeed || m_look.habits.stretchesBrokenLines)) {
            double blanks = 0;
            for (const Atom& atom : atoms)
                blanks += blanksIn(atom);
            gap = blanks > 0 ? free / blanks : 0;
        }
        // Each word grows by the gaps of its own blanks and moves by those of the words before it.
        for (Atom& atom : atoms) {
            atom.x += shift;
            atom.width += gap * blanksIn(atom);
            shift += gap * blanksIn(atom);
        }
        return gap;
    }

    // Word processors measure lines in these, which makes half a line on a page.
    double wholeTwips(double height, double rounding) const {
        // The rounding is added before cutting off: with 0.75, 275.3 twips become 276 and 275.2
        // become 275. On a screen heights stay as they are.
        const double twip = pixels(1);
        return m_look.isOnPaper ? std::floor(height / twip + rounding) * twip : height;
    }

    // A multiple is one of the letters; a picture among them stays as it is.
    void setHeight(CVRichLayout::Line& line, double& baseline, double below, double letters) const {
        constexpr double kShareAbove = 0.8; // of an exact height
        const int spacing = m_format.lineSpacing;
        const double natural = wholeTwips(baseline + below, 0.75);
        line.height = natural;
        if (m_format.isSpacingMultiple && spacing > 0) {
            // Letters 20 high at a spacing of 360 add 10, and beside a picture 100 high it is
            // still 10. What is added goes below the baseline; what a spacing under 240 takes away
            // comes off above it.
            const double more = wholeTwips(letters * spacing / kOneLine, 0.01) - letters;
            line.height += more;
            line.spacing = std::max(more, 0.);
            baseline += std::min(more, 0.);
        } else if (spacing < 0) {
            // Negative means an exact height, whatever is in the line: -300 is 20 pixels at 96 to
            // the inch, with the baseline at 16.
            line.height = pixels(-spacing);
            baseline = line.height * kShareAbove;
        } else {
            // Otherwise the spacing is the least height, and what it adds goes above the letters.
            // At 0 the line keeps its own height.
            line.height = std::max(natural, pixels(spacing));
            baseline += line.height - natural;
        }
        line.height = std::max(line.height, 1.);
    }

    // Gives its height.
    double addLine(const std::vector<Part>& parts, double top) {
        const std::span<Atom> atoms =
            std::span(m_atoms).subspan(parts.front().first, parts.back().end - parts.front().first);
        const bool isLast = parts.back().end == m_atoms.size();
        // Stands in for the atoms of an empty line when its height is measured. It has no run and
        // must not reach addPieces().
        const Atom end{Atom::Kind::lineFeed, nullptr,
                       atoms.empty() ? fontOf(m_paragraph.endFormat) : atoms.back().font};
        double above = heightOf(end.font).ascent, below = 0, aboveLetters = above;
        for (const Atom& atom : atoms.empty() ? std::span(&end, 1) : std::span<const Atom>(atoms)) {
            const CVGlyphs::Height metrics = heightOf(atom.font);
            above = std::max(above, atom.kind == Atom::Kind::picture ? pixels(atom.run->picture->size.height)
                                                                     : metrics.ascent);
            aboveLetters = std::max(aboveLetters, metrics.ascent);
            below = std::max(below, metrics.descent + metrics.leading);
        }
        CVRichLayout::Line& line = m_lines.emplace_back();
        line.top = top;
        double baseline = above;
        setHeight(line, baseline, below, wholeTwips(aboveLetters + below, 0.75));
        for (const Part& part : parts) {
            const std::span<Atom> own = std::span(m_atoms).subspan(part.first, part.end - part.first);
            // Filling has left the edge of the last strip here, perhaps widened by a tab; align()
            // needs that of this part.
            m_right = part.right;
            const double gap = align(own, part.end == m_atoms.size());
            // Joining comes after the alignment, which needs single atoms, and before the turning,
            // so that each text to be drawn is turned as one.
            std::vector<Atom> shown = joined(own);
            turnAround(shown, m_format.isRightToLeft);
            for (const Atom& atom : shown)
                addPieces(line, atom, baseline, gap);
        }
        if (isLast && m_look.showsReturns)
            addMark(line, u'\u00B6', atoms.empty() ? m_left : atoms.back().x + atoms.back().width, baseline, end.font);
        // From here on places are real ones. The line must hold only pieces that still count in
        // the paragraph's direction.
        for (CVRichPiece& piece : line.pieces)
            piece.x = m_origin + (m_format.isRightToLeft ? m_width - piece.x - piece.width : piece.x);
        return line.height;
    }

    void addPieces(CVRichLayout::Line& line, const Atom& atom, double baseline, double gap) const {
        const CVRichRun& run = *atom.run;
        // The height of the whole line is for the ground; what follows sets its own.
        CVRichPiece piece{.x = atom.x, .width = atom.width, .height = line.height, .font = atom.font};
        const auto add = [&](Kind kind, CVColor color) {
            piece.kind = kind;
            piece.style.color = color;
            line.pieces.push_back(piece);
        };
        // What is marked in the text, such as words that were looked for, is so in a field, too.
        if (const auto ground = run.field.empty() || run.format.ground ? run.format.ground : m_look.fieldGround)
            add(Kind::ground, *ground);
        if (atom.kind == Atom::Kind::tab)
            addLeader(line, atom, baseline);
        if (atom.kind == Atom::Kind::tab || atom.kind == Atom::Kind::lineFeed) {
            if (atom.kind == Atom::Kind::tab ? m_look.showsTabs : m_look.showsReturns)
                addMark(line, atom.kind == Atom::Kind::tab ? u'\u00BB' : u'\u00AC', atom.x, baseline, atom.font);
            return;
        }
        // The marker is no part of the paragraph, and it is gone with the Setter, so no piece may
        // point to it.
        piece.run = &run == &m_marker ? nullptr : &run;
        piece.height = run.picture ? pixels(run.picture->size.height) : atom.font.metrics().height;
        piece.top = baseline - (run.picture ? piece.height : atom.font.metrics().ascent);
        if (run.picture) {
            add(Kind::picture, kBlack);
            if (m_look.framesPictures)
                add(Kind::frame, kMarkColor);
            return;
        }
        if (atom.kind == Atom::Kind::box) {
            // A field gives two pieces: this one with its run and full width but no text, and then
            // the text without a run, aligned within that width.
            add(Kind::text, kBlack); // the place of the field
            const CVAlignment side = roomOf(run).alignment;
            piece.run = nullptr;
            piece.width = widthOf(atom.text, atom.font);
            piece.x += (atom.width - piece.width) * (side == CVAlignment::right    ? 1
                                                     : side == CVAlignment::center ? 0.5
                                                                                   : 0);
        }
        const double rise = run.format.styles.has(CVTextStyle::superscript) ? 0.45
                            : run.format.styles.has(CVTextStyle::subscript) ? -0.2
                                                                            : 0;
        // Only the baseline moves, by a share of the font's already reduced height.
        piece.baseline = baseline - rise * piece.height;
        piece.text = atom.text;
        // Odd levels run from the right.
        piece.style = {.wordGap = atom.kind == Atom::Kind::word ? gap : 0, .isRightToLeft = atom.level % 2 == 1};
        // The text is turned by hand here, so it must then be drawn from the left, or it would be
        // turned twice.
        if (piece.style.isRightToLeft && atom.kind == Atom::Kind::word && !hasLetters(atom.text))
            piece.text = mirrored(atom.text), piece.style.isRightToLeft = false;
        add(Kind::text, colorOf(run.format));
        double blanks = 0;
        // Each mark stands behind the text before its blank, moved on by the gaps of the blanks
        // before that one.
        for (size_t at = atom.text.find(u' '); m_look.showsSpaces && at != atom.text.npos;
             at = atom.text.find(u' ', at + 1))
            addMark(line, u'\u00B7', piece.x + widthOf(atom.text.substr(0, at), atom.font) + gap * blanks++, baseline,
                    atom.font);
    }

    // Fills the room of a tab: a place to sign is a tab with a line, or one that is underlined.
    void addLeader(CVRichLayout::Line& line, const Atom& atom, double baseline) const {
        using Leader = CVTabStop::Leader;
        constexpr CVRowsBy<CVTabStop::Leader, char16_t> kSigns({u' ', u'.', u'\u00B7', u'-', u' ', u' ', u'='});
        const bool isLine = atom.leader == Leader::line || atom.leader == Leader::thickLine;
        // Without a leader a tab draws something only if it is underlined.
        if (atom.leader == Leader::none && !atom.run->format.styles.has(CVTextStyle::underlined))
            return;
        CVRichPiece piece{.x = atom.x, .width = atom.width, .font = atom.font};
        piece.height = atom.font.metrics().height;
        piece.top = baseline - atom.font.metrics().ascent;
        piece.baseline = baseline;
        piece.text = kSigns[atom.leader];
        piece.style.color = colorOf(atom.run->format);
        const double signWidth = widthOf(piece.text, atom.font);
        if (isLine || atom.leader == Leader::none) {
            CVFontSpec underlined = atom.font.spec();
            underlined.isUnderlined = true;
            piece.font = CVFont(underlined);
            // One sign in an underlined font is stretched over the tab: at a width of 4 in a tab
            // of 100, the gap is 96.
            piece.style.wordGap = atom.width - signWidth;
        } else if (signWidth > 0) { // one below the other in all lines
            // Signs stand at multiples of their width. A tab from 103 to 153 with signs of 4 gets
            // 12 of them from 104 on. If none fits, the text is empty.
            const double first = std::ceil(atom.x / signWidth);
            const double count = std::floor((atom.x + atom.width) / signWidth) - first;
            piece.x = first * signWidth;
            piece.text.assign(size_t(std::max(count, 0.)), piece.text[0]);
            piece.width = signWidth * double(piece.text.size());
        }
        line.pieces.push_back(std::move(piece));
    }

    static void addMark(CVRichLayout::Line& line, char16_t mark, double x, double baseline, const CVFont& font) {
        line.pieces.push_back(
            {.kind = Kind::mark, .x = x, .baseline = baseline, .text = {mark}, .font = font, .style = {kMarkColor}});
    }

    // The order of these members matters, as they are initialised in it: pixels() reads the look
    // for the indents, and the end of the line is worked out from the left edge and the width.
    const CVParagraph& m_paragraph;
    const CVParagraphFormat& m_format;
    const CVRichLook& m_look;
    const double m_origin, m_left, m_width, m_end;
    double m_begin = 0, m_right; // of the present part of a line; the first without its indent
    std::vector<CVRichLayout::Line>& m_lines;
    CVHangingRoom& m_room;
    std::vector<const CVRichRun*> m_hanging; // on this paragraph
    // Atoms point to this and to its text, so it must not change once they are made.
    CVRichRun m_marker;
    // breakInside() may add one in the middle, so the methods that fill a line pass indices on,
    // not references.
    std::vector<Atom> m_atoms;
};

} // namespace

double cvSetParagraph(const CVParagraph& paragraph, const CVRichLook& look, double left, double right, double top,
                      std::vector<CVRichLayout::Line>& lines, CVHangingRoom& room) {
    // The pieces that remain have copies of their text but may point to runs of the paragraph,
    // which must therefore stay where they are as long as the lines are used.
    return Setter(paragraph, look, left, right, lines, room).set(top);
}
