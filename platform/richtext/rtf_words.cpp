/*
 * Turns the control words of RTF into changes of a CVRtfReader. A table leads from the name of a
 * word to a small function, which gets the reader and the number behind the word. Most of these
 * functions only note something: in m_now, the state of the present group, or in a list, row,
 * cell, tab or picture that is being gathered. A later word, such as "cellx", "tx" or "listid",
 * then stores what was gathered and starts afresh, so the order of words in the text matters.
 * Beside the table stand two tests that sort words by their names, and a few conversions.
 */
#include "platform/richtext/rtf_words.h"

#include <utility>

namespace {

// Bounds against texts that name no end of them. Further tabs and levels are left out, and a
// deeper table counts as one of the eighth depth. Nine levels agree with "ilvl", which is held
// between 0 and 8.
constexpr size_t kMostTabs = 64, kMostLevels = 9, kDeepestTable = 8;

// Words for formats of a paragraph that nobody here reads. Those at the end stand for all words that begin so.
constexpr std::u16string_view kOfParagraphs[] = {
    u"s",
    u"ql",
    u"ltrpar",
    u"sb",
    u"sa",
    u"li",
    u"ri",
    u"fi",
    u"sl",
    u"keep",
    u"keepn",
    u"widctlpar",
    u"nowidctlpar",
    u"hyphpar",
    u"noline",
    u"lin",
    u"rin",
    u"outlinelevel",
    u"brsp",
    u"shading",
    u"cbpat",
    u"cfpat",
    u"sbauto",
    u"saauto",
    u"lisb",
    u"lisa",
    u"cufi",
    u"culi",
    u"curi",
    u"itap",
    u"box",
    u"spv",
    u"adjustright",
    u"pararsid",
    u"aspalpha",
    u"aspnum",
    u"faauto",
    u"fahang",
    u"wrapdefault",
    u"dropcapli",
    u"dropcapt",
    u"absw",
    u"absh",
    u"dxfrtext",
    u"dfrmtxtx",
    u"dfrmtxty",
    u"contextualspace",
    u"nocwrap",
    u"nosnaplinegrid",
    u"tb",
};
// Compared with the start of a word, so "brdr" stands for "brdrt", "brdrw" and "brdrcf" alike. A
// short entry added here also takes in every other word that begins with it.
constexpr std::u16string_view kBeginningsOfParagraphs[] = {u"brdr", u"phm",    u"phpg", u"phcol", u"pvm",
                                                           u"pvpg", u"pvpara", u"pos",  u"bg"};

// Numbers come from the text and may be as large as an int. Held within these bounds on both
// sides, they can be added, subtracted or multiplied by 5 in the functions below.
int length(int twips) {
    return std::clamp(twips, -CVRtfWords::kLongest, CVRtfWords::kLongest);
}

// Of a list, which counts on from there.
int firstNumber(int number) {
    // Well below the largest int of about 2.1 thousand million, so that counting on from it does
    // not overflow.
    constexpr int kFarthest = 1'000'000'000;
    return std::clamp(number, -kFarthest, kFarthest);
}

} // namespace

// Takes the word as it stands in the text, with its backslash and number, and cuts off both: in
// "\li720" the first digit is at 3, which leaves the 2 characters "li". Without a number the cut
// is at the end. The word must have at least its first character, as substr throws on an empty
// one.
bool CVRtfWords::isOfParagraph(std::u16string_view word) {
    word = word.substr(1, std::min(word.find_first_of(u"-0123456789"), word.size()) - 1);
    // Short words such as "s" must match as a whole, or "super" would count as a word of
    // paragraphs.
    return std::ranges::count(kOfParagraphs, word) > 0 ||
           std::ranges::any_of(kBeginningsOfParagraphs,
                               [&](std::u16string_view start) { return word.starts_with(start); });
}

// Unlike isOfParagraph(), this takes the bare name and its number apart. A word of the first list
// or with one of the beginnings counts whatever its number is, those of kWhenZero only with 0:
// "sb" with 0 gives true, with 120 false.
bool CVRtfWords::saysMore(std::u16string_view word, int number) {
    constexpr std::u16string_view kWords[] = {
        u"s",     u"cs",        u"ds",         u"ts",     u"rtlch",  u"ltrch",           u"ab",
        u"ai",    u"afs",       u"caps",       u"ql",     u"ltrpar", u"contextualspace", u"keep",
        u"keepn", u"widctlpar", u"lang",       u"langnp", u"scaps",  u"expnd",           u"expndtw",
        u"cbpat", u"dropcapt",  u"charscalex", u"box",    u"itap"};
    constexpr std::u16string_view kWhenZero[] = {u"cf", u"sb", u"sa", u"li", u"ri", u"fi", u"sl"}; // against a style
    constexpr std::u16string_view kBeginnings[] = {u"brdr", u"brsp", u"abs", u"pos", u"ph", u"pv", u"uldash"};
    return std::ranges::count(kWords, word) > 0 ||
           std::ranges::any_of(kBeginnings, [&](std::u16string_view start) { return word.starts_with(start); }) ||
           (number == 0 && std::ranges::count(kWhenZero, word) > 0);
}

// Old fonts of signs have their bullets at places of their own.
char16_t CVRtfWords::bullet(char16_t c) {
    // Such fonts have their signs from U+F000 to U+F0FF, in the area for private use, where other
    // fonts show nothing useful. Each of these becomes the same round bullet, whatever sign it
    // was, as does the middle dot.
    return c == u'\u00B7' || (c >= 0xF000 && c < 0xF100) ? u'\u2022' : c;
}

// The last form is also the answer for numbers that are not listed, decimal ones among them, so a
// caller must sort those out before.
std::u16string_view CVRtfWords::pageNumberForm(int numbers) {
    return numbers == CVListLevel::upperRoman     ? u" \\* ROMAN"
           : numbers == CVListLevel::lowerRoman   ? u" \\* roman"
           : numbers == CVListLevel::upperLetters ? u" \\* ALPHABETIC"
                                                  : u" \\* alphabetic";
}

// The functions have no state of their own and all take the same two arguments, so that a plain
// pointer to each fits into the table. What differs between similar words is a template argument:
// "li" and "fi" are one function with other members.
struct CVRtfActions {
    using Reader = CVRtfReader;
    using Action = Reader::Action;
    using Target = Reader::Target;
    using From = Reader::Hanging::From;
    using Side = CVHangingPlace::Side;

    // What several words share
    template <Target kTarget>
    static void enter(Reader& r, int) {
        r.m_now.target = kTarget;
    }
    // Those of characters, sections and tables count from 0, too.
    static void leaveOtherStyle(Reader& r, int) {
        // Without this, character style 0 in the style sheet would be taken for paragraph style 0.
        // In the text itself the target is another one, and these words change nothing.
        if (r.m_now.target == Target::styles)
            r.m_now.target = Target::skipped;
    }
    static void beginMarker(Reader& r, int) {
        // Asked and noticed while the target is still that of the text, before the marker gets one
        // of its own.
        if (r.isInText())
            r.noticeContent();
        r.m_now.target = Target::marker;
    }
    // The text of a box leaves the stream of the text around it. While a text is edited the whole
    // group is kept as it was instead, whatever kind of aside it would be.
    template <Reader::Aside::Kind kKind>
    static void stepAside(Reader& r, int) {
        // Read later by endShape(), which then has nothing to tell, and by placeOfShape(), which
        // chooses the usual gaps by it.
        r.m_shape.hasText = true;
        r.m_now.isInShape = false; // a picture in the text of a box is none that hangs
        r.beginAside(r.isEdited() ? Reader::Aside::Kind::kept : kKind, r.m_now.begin);
    }
    template <char16_t kCharacter>
    static void type(Reader& r, int) {
        r.putText(kCharacter);
    }
    // The number turns the style on or off, as in "b" and "b0". A word without a number must
    // therefore reach this with one other than 0.
    template <CVTextStyle kStyle>
    static void style(Reader& r, int isOn) {
        r.m_now.format.styles.set(kStyle, isOn != 0);
    }
    // A letter is raised or lowered, never both.
    template <CVTextStyle kStyle>
    static void shift(Reader& r, int isOn) {
        // Both are cleared first, so "sub" after "super" leaves only the lower one, and a 0 behind
        // either of them ends both. How far "up" and "dn" move the letters is not kept, only
        // whether they do.
        r.m_now.format.styles.set(CVTextStyle::superscript, false);
        r.m_now.format.styles.set(CVTextStyle::subscript, false);
        r.m_now.format.styles.set(kStyle, isOn != 0);
    }
    template <CVFontFamily kFamily>
    static void family(Reader& r, int) {
        // The entry is made here if the font has none yet. The number of the font must come before
        // its family, as chooseFont() notes it in m_describedFont.
        r.m_fonts[r.m_describedFont].family = kFamily;
    }
    template <int kShift>
    static void channel(Reader& r, int value) {
        // Each part of a colour is added to what the others have said, red lowest: red 255, green
        // 128 and blue 0 give 0x0080FF. As the bits are only added, a new colour has to begin from
        // an empty m_color.
        r.m_color = r.m_color.value_or(0) | CVColor(value & 255) << kShift;
    }
    template <auto kMember, auto kValue>
    static void mark(Reader& r, int) {
        r.m_now.paragraph.*kMember = kValue;
    }
    template <auto kMember>
    static void measure(Reader& r, int twips) {
        r.m_now.paragraph.*kMember = length(twips);
    }
    // In the table of lists the indent belongs to the level described last, and also goes to the
    // paragraph of the present state, as elsewhere.
    template <auto kMember, auto kOfLevel>
    static void indent(Reader& r, int twips) {
        if (r.m_now.target == Target::lists && !r.m_list.levels.empty())
            r.m_list.levels.back().*kOfLevel = length(twips);
        // Which mark is set depends on the order of the words: "li" before "ls" is an indent of
        // the paragraph itself, "li" behind it is one of the list item. So this has to look at the
        // list before "ls" changes it.
        measure<kMember>(r, twips);
        (r.m_now.paragraph.list == 0 ? r.m_now.namesIndent : r.m_now.namesIndentOfItem) = true;
    }
    template <CVTabStop::Kind kKind>
    static void tabKind(Reader& r, int) {
        r.m_tab.kind = kKind;
    }
    template <CVTabStop::Leader kLeader>
    static void tabLeader(Reader& r, int) {
        r.m_tab.leader = kLeader;
    }
    // 0 stands for no ground at all, and is not looked up among the colours.
    static void ground(Reader& r, int number) { r.m_now.format.ground = number ? r.color(number) : std::nullopt; }
    static void hide(Reader& r, int isOn) { r.m_now.isHidden = isOn != 0; }
    // With the number for no language the one before stays, so the text does not lose what is
    // known of it.
    static void language(Reader& r, int number) {
        constexpr int kNone = 1024; // of texts whose spelling nobody checks
        r.m_now.language = number == kNone ? r.m_now.language : number;
    }
    // For words that are known but need no change. They must be listed all the same: readers of
    // RTF skip a group marked with "\*" if they do not know its word, and "shppict" and "shpinst"
    // have pictures and shapes in theirs.
    static void nothing(Reader&, int) {}

    // Of the first section
    template <auto kEdge>
    static void pageEdge(Reader& r, int twips) {
        // Behind the head the page stays as it is, since the later sections are told as
        // differences from it. Negative edges become 0.
        if (r.isInHead())
            r.m_text.page.*kEdge = length(std::max(twips, 0));
    }

    // The edge is also kept in m_paper, apart from the page, because a section may change the page
    // and "sectd" must find the edge of the whole text again.
    template <auto kEdge>
    static void paperEdge(Reader& r, int twips) {
        r.m_paper.*kEdge = length(std::max(twips, 0));
        pageEdge<kEdge>(r, twips);
    }
    // A later section keeps how far its edge is from that of the first one, with an inch for an
    // edge that nobody named. If the first has 1800 and this one 1440, it is -360.
    template <auto kEdge, auto kSide>
    static void moveEdge(Reader& r, std::optional<int> edge) {
        const std::optional<int> first = r.m_text.page.*kEdge;
        r.m_section.*kSide = edge.value_or(kTwipsPerInch) - first.value_or(kTwipsPerInch);
    }
    template <auto kEdge, auto kSide>
    static void sectionEdge(Reader& r, int twips) {
        // The page must be set first: for the first section the difference below then comes out as
        // 0.
        pageEdge<kEdge>(r, twips);
        if (r.isInText())
            moveEdge<kEdge, kSide>(r, length(std::max(twips, 0)));
    }

    // Once turned, the page stays so, and sections behind the head do not turn it.
    static void turnPage(Reader& r, int) { r.m_text.page.isLandscape |= r.isInHead(); }

    // What is told instead of drawn
    static constexpr char16_t kPageBorder[] = u"a border of its pages", kDropCapital[] = u"a large first letter",
                              kGround[] = u"a ground of its pages", kFormula[] = u"a formula",
                              kWideLetters[] = u"letters of another width";
    // The names are static arrays because a string literal cannot be a template argument. Outside
    // the text, as in a part that is skipped, nothing is missed.
    template <const char16_t* kName>
    static void miss(Reader& r, int) {
        if (r.isInText())
            r.m_text.notDrawn.insert(kName);
    }

    template <auto kEdge>
    static void shapeEdge(Reader& r, int twips) {
        r.m_shape.edges.*kEdge = length(twips);
    }

    template <auto kAxis, auto kFrom>
    static void hangShape(Reader& r, int) {
        r.m_shape.*kAxis = kFrom;
    }

    // The frame around a paragraph. A sign before its height says that it is exact.
    static Reader::Hanging& frame(Reader& r) {
        // The first word about a frame makes it, whichever it is, and "pard" takes it away. Until
        // another word says so, its height is counted from the margin.
        return r.m_now.frame ? *r.m_now.frame : r.m_now.frame.emplace(Reader::Hanging{.down = From::margin});
    }
    // Moves the opposite edge along, so that a size which was named before is kept. After
    // "absw3000" the edges are 0 and 3000, and "posx500" makes them 500 and 3500. With sizeFrame()
    // the words may thus come in either order.
    template <auto kEdge, auto kOtherEdge>
    static void moveFrame(Reader& r, int twips) {
        CVRect& edges = frame(r).edges;
        // This needs the old edge and must stand before the line that replaces it.
        edges.*kOtherEdge += length(twips) - edges.*kEdge;
        edges.*kEdge = length(twips);
    }
    // The near edge stays where it is, and the far one is put at the size from it: with 500 on the
    // left, "absw3000" gives 3500 on the right.
    template <auto kEdge, auto kOtherEdge>
    static void sizeFrame(Reader& r, int twips) {
        CVRect& edges = frame(r).edges;
        edges.*kOtherEdge = edges.*kEdge + std::abs(length(twips));
    }
    template <auto kAxis, auto kFrom>
    static void hangFrame(Reader& r, int) {
        frame(r).*kAxis = kFrom;
    }

    // Only notes the side. The edges still give the size, and the distance if there is one.
    template <auto kAxis, auto kSide>
    static void alignFrame(Reader& r, int) {
        frame(r).*kAxis = kSide;
    }

    // Writes ';' before a name and '=' before its value, so that all properties of a shape come to
    // stand in one string, in the form for which Shape::value() searches.
    template <char16_t kMark>
    static void describeShape(Reader& r, int) {
        r.m_now.target = Target::shape;
        r.m_shape.said += kMark;
    }

    // Lists
    template <int kNumbers>
    static void numberPages(Reader& r, int) {
        r.m_pageNumbers = kNumbers;
    }
    template <int kNumbers>
    static void numberItems(Reader& r, int) {
        // Changes the numbering that countItem() added last, so a word such as "pnucrm" works only
        // behind one such as "pnlvlbody".
        if (!r.m_numberings.empty())
            r.m_numberings.back().level.numbers = kNumbers;
    }
    // This stands in a group of its own, and counts for the paragraph around it.
    template <int kNumbers>
    static void countItem(Reader& r, int) {
        // Works only in a group that "pn" or a similar word has opened.
        if (r.m_now.target != Target::other)
            return;
        r.m_numberings.push_back({{kNumbers, 1, {}}});
        // The place in m_numberings is counted from 1, as 0 means that the paragraph has no
        // number. It goes to the state around this group, because the paragraph is written there.
        if (!r.m_outer.empty())
            r.m_outer.back().countedAs = int(r.m_numberings.size());
    }
    static void beginLevel(Reader& r, int) {
        if (r.m_list.levels.size() < kMostLevels)
            r.m_list.levels.emplace_back();
    }
    // The same word serves two tables. For a list it is the start of the level at hand; for a
    // paragraph's number it is put behind the earlier ones, so that the place in m_otherStarts is
    // the level.
    static void startLevelAt(Reader& r, int start) {
        if (r.m_now.target == Target::lists && !r.m_list.levels.empty())
            r.m_list.levels.back().start = firstNumber(start);
        else if (r.m_now.target == Target::listNumbers)
            r.m_otherStarts.push_back(firstNumber(start));
    }
    static void chooseFont(Reader& r, int number) {
        r.chooseFont(number);
        // Set here and not in the reader's own chooseFont(), which resetCharacters() also calls
        // for the usual font. Such a font is not the text's own choice, and inherit() may still
        // replace it by that of a style.
        r.m_now.hasOwnFont = true;
        // The marker was read before its font was known, so its characters are converted again
        // now.
        if (r.m_now.target == Target::lists && !r.m_list.levels.empty()) // that of the marker, which stands before it
            for (char16_t& c : r.m_list.levels.back().text)
                c = r.inMarker(c);
    }
    // Both tables name lists by this number. In the table of lists it comes when the levels are
    // complete, and the list is stored with it; in the other one joinList() needs it to find that
    // list.
    static void nameList(Reader& r, int id) {
        r.m_listId = id;
        if (r.m_now.target != Target::lists)
            return;
        // Lists count from 1 upwards here, while one that starts anew gets a negative counter in
        // joinList(), so the two kinds never meet.
        r.m_list.counter = int(r.m_listsById.size()) + 1;
        // With the first character 2, the two that follow it are kept, and the semicolon that ends
        // the text in the file is cut off. An empty text has no first character, so it is asked
        // for before that is read.
        for (CVListLevel& level : r.m_list.levels) { // its first character is its length
            level.text =
                level.text.substr(std::min<size_t>(1, level.text.size()), level.text.empty() ? 0 : level.text[0]);
            std::ranges::transform(level.text, level.text.begin(), CVRtfWords::bullet);
        }
        r.m_listsById[id] = std::exchange(r.m_list, {});
    }
    // Paragraphs name a list by its number, which may start it at another item.
    static void joinList(Reader& r, int number) {
        // In a paragraph the word only chooses a list. What follows is for the table that gives
        // these numbers their lists.
        if (r.m_now.target != Target::listNumbers)
            return void(r.m_now.paragraph.list = number);
        const auto list = r.m_listsById.find(r.m_listId);
        // Taken out before anything can return, or the starts of a number that is left out would
        // go to the next one.
        const std::vector<int> starts = std::exchange(r.m_otherStarts, {});
        if (list == r.m_listsById.end() || number < 1)
            return;
        // A copy, so that other starts for this number do not change the list for the rest that
        // use it.
        CVRichList& named = r.m_lists[number] = list->second;
        for (size_t level = 0; level < std::min(starts.size(), named.levels.size()); ++level)
            named.levels[level].start = starts[level];
        // Numbers without starts of their own share the counter of their list, and go on counting
        // where another of them stopped. Number 3 with a start gets the counter -3 and counts for
        // itself.
        if (!starts.empty())
            named.counter = -number;
    }

    // Tables
    static void beginRow(Reader& r, int) {
        // Called before the old row is cleared. The usual cell is cleared, too, or the padding
        // that "trpaddl" gave to one row would go on in the next.
        r.beginRowDefinition();
        r.m_row = {};
        r.m_cellLook = r.m_usualCell = {};
        r.m_borderSide = {};
    }
    // The words for the look of a line are the same for cells and paragraphs. This one turns them
    // to the cell by emptying the lines of the paragraph, and linesOfParagraph() turns them back
    // by emptying m_borderSide.
    template <CVBorderSide kSide>
    static void borderSide(Reader& r, int) {
        r.m_borderSide = kSide;
        r.m_linesOfParagraph = {};
    }
    // Needs no question whose line it is: of the two sets one is empty, and adding it changes
    // nothing. The lines of the paragraph are used up here, so a second word for the same line
    // adds none.
    static void border(Reader& r, int) {
        r.m_cellLook.borders = r.m_cellLook.borders | r.m_borderSide;
        r.m_now.paragraph.onPaper = r.m_now.paragraph.onPaper | std::exchange(r.m_linesOfParagraph, {});
    }
    // A cell has one width for all its lines, that of the top one. Other sides are passed over, as
    // are the lines of paragraphs.
    static void lineWidth(Reader& r, int twips) {
        if (r.m_borderSide == CVBorderSide::top)
            r.m_cellLook.borderWidth = std::clamp(twips, 0, 255);
    }
    // One colour serves all lines of a cell, or of a paragraph when no side of a cell is being
    // described, so the last one named wins.
    static void lineColor(Reader& r, int number) {
        (r.m_borderSide == CVBorderSides() ? r.m_now.paragraph.lineColor : r.m_cellLook.borderColor) = r.color(number);
    }
    template <CVParagraphBit kBit>
    static void paragraphBit(Reader& r, int) {
        r.m_now.paragraph.onPaper.set(kBit);
    }
    // Words for the look of these lines may follow.
    template <CVParagraphBit... kLines>
    static void linesOfParagraph(Reader& r, int) {
        // The lines are kept twice: border() empties the first set when it draws them, while
        // padLines() still needs to know the second behind it.
        r.m_borderSide = {};
        r.m_linesOfParagraph = r.m_describedLines = {kLines...};
    }
    static void padLines(Reader& r, int twips) {
        using enum CVParagraphBit;
        CVRect& padding = r.m_now.paragraph.linePadding;
        // For a line of a cell this distance has no meaning here, and the paragraph must not get
        // it.
        if (r.m_borderSide != CVBorderSides())
            return;
        if (r.m_describedLines.has(lineAbove))
            padding.top = length(twips);
        if (r.m_describedLines.has(lineBelow))
            padding.bottom = length(twips);
        // The two sides are one line to a paragraph, so a distance for either is that of both.
        if (r.m_describedLines.has(linesBeside))
            padding.left = padding.right = length(twips);
    }
    template <auto kSide>
    static void pad(Reader& r, int twips) {
        r.m_cellLook.*kSide = std::max(length(twips), 0);
    }
    // Goes into the cell at hand and into the pattern for those behind it. A word for a single
    // cell, which pad() reads, changes just that one.
    template <auto kSide>
    static void padAll(Reader& r, int twips) {
        r.m_cellLook.*kSide = r.m_usualCell.*kSide = std::max(length(twips), 0);
    }
    template <CVAlignment kAlignment>
    static void alignRow(Reader& r, int) {
        r.m_row.alignment = kAlignment;
    }
    template <CVTextTurn kTurn>
    static void turnCell(Reader& r, int) {
        r.m_cellLook.turn = kTurn;
    }
    template <CVCellPlace kPlace>
    static void placeInCell(Reader& r, int) {
        r.m_cellLook.place = kPlace;
    }
    // The right edge is the last that is said of a cell, so all words for its look must come
    // before. The next one begins as a copy of the usual cell, with the padding of the row but
    // without the lines, ground or turn of this one.
    static void endCellLook(Reader& r, int right) {
        r.m_cellLook.right = length(right);
        if (r.m_row.cells.size() < CVRtfReader::kMostCells)
            r.m_row.cells.push_back(std::exchange(r.m_cellLook, r.m_usualCell));
    }

    static const std::unordered_map<std::u16string_view, Action>& table();
};

// Made at the first call and then shared by all readers, which only read it. The keys are views of
// string literals, which live as long as the program, so nothing needs to own them.
const std::unordered_map<std::u16string_view, CVRtfActions::Action>& CVRtfActions::table() {
    using Format = CVParagraphFormat;
    using Bit = CVParagraphBit;
    using Aside = Reader::Aside::Kind;
    using enum CVTextStyle;
    constexpr Action skip = enter<Target::skipped>, drop = enter<Target::dropped>;
    // clang-format off
    static const std::unordered_map<std::u16string_view, Action> table = {
        {u"pgbrdrt", miss<kPageBorder>}, {u"pgbrdrb", miss<kPageBorder>}, {u"pgbrdrl", miss<kPageBorder>},
        {u"pgbrdrr", miss<kPageBorder>}, {u"dropcapt", miss<kDropCapital>}, 
        {u"viewbksp", [](Reader& r, int n) { if (n == 1) miss<kGround>(r, 0); }},
        {u"charscalex", [](Reader& r, int percent) { if (percent != 100) miss<kWideLetters>(r, 0); }},
        {u"moMath", [](Reader& r, int) { miss<kFormula>(r, 0); r.m_now.target = Target::skipped; }},

        // Where text goes
        {u"fonttbl", enter<Target::fonts>}, {u"colortbl", enter<Target::colors>}, {u"stylesheet", enter<Target::styles>},
        {u"pntext", beginMarker}, {u"listtext", beginMarker},
        {u"sn", describeShape<u';'>}, {u"sv", describeShape<u'='>}, {u"shppict", nothing}, {u"shpinst", nothing},
        {u"shp", [](Reader& r, int) {
             // From here on a picture takes the size and place of the shape, until stepAside()
             // ends that for the text in a box. The shape begins empty, so no property of the one
             // before is left.
             r.m_now.isInShape = true;
             r.m_shape = {};
             // While editing, the group is kept as it was written from its beginning, since a
             // shape cannot be written anew from what is read here.
             if (r.isEdited())
                 r.beginAside(Aside::kept, r.m_now.begin);
         }},
        {u"shpleft", shapeEdge<&CVRect::left>}, {u"shptop", shapeEdge<&CVRect::top>},
        {u"shpright", shapeEdge<&CVRect::right>}, {u"shpbottom", shapeEdge<&CVRect::bottom>},
        {u"shpbxpage", hangShape<&Reader::Shape::across, From::sheet>}, {u"shpbypage", hangShape<&Reader::Shape::down, From::sheet>},
        {u"shpbxmargin", hangShape<&Reader::Shape::across, From::margin>}, {u"shpbymargin", hangShape<&Reader::Shape::down, From::margin>},
        {u"shpbxcolumn", hangShape<&Reader::Shape::across, From::text>}, {u"shpbypara", hangShape<&Reader::Shape::down, From::text>},
        {u"shpwr", [](Reader& r, int n) { r.m_shape.wrap = n; }}, {u"shpwrk", [](Reader& r, int n) { r.m_shape.side = n; }},
        {u"shpfblwtxt", [](Reader& r, int n) { r.m_shape.isBehindText = n == 1; }},
        {u"do", [](Reader& r, int) {
             // This older kind of drawing does not set isInShape, so it does not itself make a
             // picture take the outline of a shape.
             r.m_shape = {};
             if (r.isEdited())
                 r.beginAside(Aside::kept, r.m_now.begin);
         }},
        {u"object", [](Reader& r, int) { if (r.isEdited()) r.beginAside(Aside::kept, r.m_now.begin); }},
        {u"shptxt", stepAside<Aside::box>}, {u"dptxbxtext", stepAside<Aside::box>},
        {u"footnote", [](Reader& r, int) { r.beginNote(); }},
        {u"chftn", [](Reader& r, int) { r.countNote(); }},
        {u"info", skip}, {u"objdata", skip}, {u"filetbl", skip}, {u"revtbl", skip}, {u"xe", skip}, {u"tc", skip},
        {u"nonshppict", drop}, {u"shprslt", drop},
        {u"titlepg", [](Reader& r, int) { (r.m_section.number == 0 ? r.m_text.page.isFirstOther : r.m_isFirstPageOther) = true; }},
        {u"margl", paperEdge<&CVPageSetup::left>}, {u"marglsxn", sectionEdge<&CVPageSetup::left, &CVTextSection::left>},
        {u"margt", paperEdge<&CVPageSetup::top>}, {u"margtsxn", sectionEdge<&CVPageSetup::top, &CVTextSection::top>},
        {u"margr", paperEdge<&CVPageSetup::right>}, {u"margrsxn", sectionEdge<&CVPageSetup::right, &CVTextSection::right>},
        {u"margb", paperEdge<&CVPageSetup::bottom>}, {u"margbsxn", sectionEdge<&CVPageSetup::bottom, &CVTextSection::bottom>},
        {u"paperw", pageEdge<&CVPageSetup::width>}, {u"pgwsxn", [](Reader& r, int twips) {
             pageEdge<&CVPageSetup::width>(r, twips);
             // The page has the width of the first section, but each section may have another,
             // which is kept apart from it.
             if (r.isInText())
                 r.m_sectionWidth = length(std::max(twips, 0));
         }},
        {u"paperh", pageEdge<&CVPageSetup::height>}, {u"pghsxn", pageEdge<&CVPageSetup::height>},
        {u"landscape", turnPage}, {u"lndscpsxn", turnPage},
        {u"headery", pageEdge<&CVPageSetup::headerTop>}, {u"footery", pageEdge<&CVPageSetup::footerBottom>},
        {u"headerl", skip}, {u"footerl", skip},
        {u"header", [](Reader& r, int) { r.enterPart(CVRtfPart::header); }},
        {u"headerr", [](Reader& r, int) { r.enterPart(CVRtfPart::header); }},
        {u"headerf", [](Reader& r, int) { r.enterPart(CVRtfPart::firstHeader); }},
        {u"footer", [](Reader& r, int) { r.enterPart(CVRtfPart::footer); }},
        {u"footerr", [](Reader& r, int) { r.enterPart(CVRtfPart::footer); }},
        {u"footerf", [](Reader& r, int) { r.enterPart(CVRtfPart::firstFooter); }},
        {u"field", [](Reader& r, int) { if (!r.m_field) r.m_field = Reader::Field{r.m_outer.size(), r.m_now.begin}; }},
        {u"fldinst", [](Reader& r, int) { r.beginInstruction(); }}, {u"fldrslt", [](Reader& r, int) { r.beginResult(); }},
        {u"fldedit", nothing},
        {u"flddirty", nothing}, {u"fldlock", nothing}, {u"fldpriv", nothing}, {u"result", nothing},
        {u"formfield", enter<Target::other>},
        {u"ffres", [](Reader& r, int n) { if (r.m_field && n <= 1) r.m_field->isTicked = n == 1; }}, // or else as usual
        {u"ffdefres", [](Reader& r, int n) { if (r.m_field && !r.m_field->isTicked) r.m_field->isTicked = n == 1; }},
        {u"chpgn", [](Reader& r, int) { r.putPageNumber(); }},
        {u"pgndec", numberPages<CVListLevel::decimal>}, {u"pgnucrm", numberPages<CVListLevel::upperRoman>},
        {u"pgnlcrm", numberPages<CVListLevel::lowerRoman>}, {u"pgnucltr", numberPages<CVListLevel::upperLetters>},
        {u"pgnlcltr", numberPages<CVListLevel::lowerLetters>},

        // Fonts, colours, code pages
        {u"ansicpg", [](Reader& r, int n) { r.m_codePage = n; }},
        {u"mac", [](Reader& r, int) { r.m_codePage = 10000; }},
        {u"pc", [](Reader& r, int) { r.m_codePage = 437; }},
        {u"pca", [](Reader& r, int) { r.m_codePage = 850; }},
        {u"deff", [](Reader& r, int n) { r.m_defaultFont = n; }},
        {u"f", chooseFont},
        {u"fcharset", [](Reader& r, int n) { r.m_fonts[r.m_describedFont].charset = n; }},
        {u"froman", family<CVFontFamily::roman>}, {u"fswiss", family<CVFontFamily::swiss>},
        {u"fmodern", family<CVFontFamily::modern>}, {u"fscript", family<CVFontFamily::script>},
        {u"red", channel<0>}, {u"green", channel<8>}, {u"blue", channel<16>},

        // Characters
        {u"uc", [](Reader& r, int n) {
             // So many characters behind each "u" are a substitute for programs without Unicode,
             // and are skipped: after "uc2" it is two of them. A text may say 0, when nothing is
             // skipped.
             r.m_now.substitutes = std::clamp(n, 0, 8);
             // One is what RTF takes if nobody says anything, so any other count is worth noting
             // for the origin of the text.
             if (r.m_origin && n != 1)
                 r.m_origin->changesSubstitutes = true;
         }},
        {u"u", [](Reader& r, int n) { r.put(char16_t(n)); r.m_toSkip = r.m_now.substitutes; }},
        {u"tab", type<u'\t'>}, {u"line", type<u'\n'>}, {u"bullet", type<u'\u2022'>},
        {u"emdash", type<u'\u2014'>}, {u"endash", type<u'\u2013'>}, {u"emspace", type<u'\u2003'>},
        {u"enspace", type<u'\u2002'>}, {u"lquote", type<u'\u2018'>}, {u"rquote", type<u'\u2019'>},
        {u"ldblquote", type<u'\u201C'>}, {u"rdblquote", type<u'\u201D'>},
        {u"zwnj", type<u'\u200C'>}, {u"zwj", type<u'\u200D'>}, {u"ltrmark", type<u'\u200E'>}, {u"rtlmark", type<u'\u200F'>},
        {u"plain", [](Reader& r, int) { r.resetCharacters(); r.endRowDefinition(); r.m_place.isPlain = true; }},
        {u"rtlch", [](Reader& r, int) { r.m_now.runsFromTheRight = true; }},
        {u"ltrch", [](Reader& r, int) { r.m_now.runsFromTheRight = false; }},
        {u"ab", [](Reader& r, int n) { r.m_now.isBoldFromTheRight = n != 0; }},
        {u"ai", [](Reader& r, int n) { r.m_now.isItalicFromTheRight = n != 0; }},
        {u"afs", [](Reader& r, int n) { r.m_now.halfPointsFromTheRight = std::clamp(n, 2, 1000); }},
        {u"b", style<bold>}, {u"i", style<italic>}, {u"strike", style<struckOut>}, {u"striked", style<struckOut>},
        {u"ul", style<underlined>}, {u"uld", style<underlined>}, {u"uldb", style<underlined>},
        {u"ulw", style<underlined>}, {u"ulth", style<underlined>}, {u"ulwave", style<underlined>},
        {u"uldash", style<underlined>}, {u"uldashd", style<underlined>}, {u"uldashdd", style<underlined>},
        {u"ulnone", [](Reader& r, int) { style<underlined>(r, 0); }},
        {u"super", shift<superscript>}, {u"up", shift<superscript>}, {u"sub", shift<subscript>}, {u"dn", shift<subscript>},
        {u"nosupersub", [](Reader& r, int) { shift<superscript>(r, 0); }},
        {u"caps", [](Reader& r, int isOn) { r.m_now.isInCapitals = isOn != 0; }},
        {u"scaps", [](Reader& r, int isOn) { r.m_now.isInSmallCapitals = isOn != 0; }},
        {u"expnd", [](Reader& r, int quarters) { r.m_now.format.letterGap = length(length(quarters) * 5); }},
        {u"expndtw", [](Reader& r, int n) { r.m_now.format.letterGap = length(n); }},
        {u"v", hide}, {u"deleted", hide}, // by somebody whose changes were tracked
        {u"deflang", [](Reader& r, int n) { r.m_usualLanguage = r.m_now.language = n; }},
        {u"lang", language}, {u"langnp", language},
        {u"fs", [](Reader& r, int n) { r.m_now.format.halfPoints = std::clamp(n, 2, 1000); }},
        {u"cf", [](Reader& r, int n) { r.m_now.format.color = r.color(n); }},
        {u"cb", ground}, {u"highlight", ground}, {u"chcbpat", ground},

        // Paragraphs
        {u"htmautsp", [](Reader& r, int) { r.m_text.habits.joinsSpaces = true; }},
        {u"expshrtn", [](Reader& r, int) { r.m_text.habits.stretchesBrokenLines = true; }},
        {u"par", [](Reader& r, int) { r.endParagraph(); }},
        {u"page", [](Reader& r, int) { r.breakPage(); }}, {u"sect", [](Reader& r, int) { r.endSection(); }},
        {u"sbknone", [](Reader& r, int) { r.m_startsPage = false; r.balanceColumns(); }},
        {u"sectd", [](Reader& r, int) {
             // In places such as a style sheet there is no section to set back.
             if (!r.isInText())
                 return;
             r.m_section.columns = {};
             r.m_sectionWidth = r.m_text.page.width;
             // Goes back to the edges of the whole text, not to those of the first section. If the
             // text has 1800 on the left and its first section 1440, a section that says nothing
             // more gets 360 on top of the first.
             moveEdge<&CVPageSetup::left, &CVTextSection::left>(r, r.m_paper.left);
             moveEdge<&CVPageSetup::right, &CVTextSection::right>(r, r.m_paper.right);
             moveEdge<&CVPageSetup::top, &CVTextSection::top>(r, r.m_paper.top);
             moveEdge<&CVPageSetup::bottom, &CVTextSection::bottom>(r, r.m_paper.bottom);
         }},
        {u"cols", [](Reader& r, int n) { if (r.isInText()) r.m_section.columns.count = std::clamp(n, 1, 20); }},
        {u"colsx", [](Reader& r, int n) { if (r.isInText()) r.m_section.columns.gap = std::clamp(n, 0, kTwipsPerInch * 4); }},
        {u"pard", [](Reader& r, int) {
             // Called while the old format is still there, before the lines below clear it.
             r.beginFormat();
             r.m_now.paragraph = {};
             r.m_now.frame.reset();
             // Marks about the paragraph go with its format. If hasTabsOfStyle stayed, the next
             // "tx" would throw away tabs that the new paragraph has named itself.
             r.m_now.joinsItsLike = r.m_now.hasTabsOfStyle = false;
             r.m_now.namesIndent = r.m_now.namesIndentOfItem = false;
             // Outside all tables again, so a paragraph in a cell has to say "intbl" or "itap"
             // anew behind this word.
             r.m_now.tableDepth = 0;
             // The numbering by "pn" ends, too, unless the new paragraph has a group of that kind.
             r.m_now.countedAs = 0;
         }},
        {u"s", [](Reader& r, int n) { r.applyStyle(n); }},
        {u"cs", leaveOtherStyle}, {u"ds", leaveOtherStyle}, {u"ts", leaveOtherStyle},
        {u"sbasedon", [](Reader& r, int n) {
             // The number is kept because applyStyle() looks at the basis again, to tell what a
             // style has from others.
             r.m_styles[r.m_now.style].basis = n;
             // Works for a basis that stands further up in the style sheet. As inherit() fills in
             // only what is not said yet, the style's own formats win if they come before this
             // word.
             if (const auto basis = r.lookOfBasis(n))
                 r.inherit(*basis);
         }},
        {u"ql", mark<&Format::alignment, CVAlignment::left>}, {u"qr", mark<&Format::alignment, CVAlignment::right>},
        {u"qc", mark<&Format::alignment, CVAlignment::center>}, {u"qj", mark<&Format::alignment, CVAlignment::justified>},
        {u"li", indent<&Format::leftIndent, &CVListLevel::leftIndent>}, {u"ri", measure<&Format::rightIndent>},
        {u"fi", indent<&Format::firstIndent, &CVListLevel::firstIndent>},
        {u"sb", measure<&Format::spaceBefore>}, {u"sa", measure<&Format::spaceAfter>}, {u"sl", measure<&Format::lineSpacing>},
        {u"slmult", [](Reader& r, int n) { r.m_now.paragraph.isSpacingMultiple = n != 0; }},
        {u"contextualspace", [](Reader& r, int) { r.m_now.joinsItsLike = true; }},
        {u"pagebb", mark<&Format::startsPage, true>},
        {u"keepn", paragraphBit<Bit::staysWithNext>}, {u"keep", paragraphBit<Bit::staysWhole>},
        {u"widctlpar", paragraphBit<Bit::leavesNoLineAlone>},
        {u"brdrt", linesOfParagraph<Bit::lineAbove>}, {u"brdrb", linesOfParagraph<Bit::lineBelow>},
        {u"brdrl", linesOfParagraph<Bit::linesBeside>}, {u"brdrr", linesOfParagraph<Bit::linesBeside>},
        {u"box", linesOfParagraph<Bit::lineAbove, Bit::lineBelow, Bit::linesBeside>},
        {u"posx", moveFrame<&CVRect::left, &CVRect::right>}, {u"posy", moveFrame<&CVRect::top, &CVRect::bottom>},
        {u"posnegx", moveFrame<&CVRect::left, &CVRect::right>}, {u"posnegy", moveFrame<&CVRect::top, &CVRect::bottom>},
        {u"posxc", alignFrame<&Reader::Hanging::sideAcross, Side::middle>}, {u"posyc", alignFrame<&Reader::Hanging::sideDown, Side::middle>},
        {u"posxr", alignFrame<&Reader::Hanging::sideAcross, Side::end>}, {u"posyb", alignFrame<&Reader::Hanging::sideDown, Side::end>},
        {u"posxo", alignFrame<&Reader::Hanging::sideAcross, Side::end>},
        {u"absw", sizeFrame<&CVRect::left, &CVRect::right>}, {u"absh", sizeFrame<&CVRect::top, &CVRect::bottom>},
        {u"phpg", hangFrame<&Reader::Hanging::across, From::sheet>}, {u"phmrg", hangFrame<&Reader::Hanging::across, From::margin>},
        {u"pvpg", hangFrame<&Reader::Hanging::down, From::sheet>}, {u"pvpara", hangFrame<&Reader::Hanging::down, From::text>},
        {u"brsp", padLines}, {u"cbpat", [](Reader& r, int n) { r.m_now.paragraph.ground = n ? r.color(n) : std::nullopt; }},
        {u"rtlpar", mark<&Format::isRightToLeft, true>}, {u"ltrpar", mark<&Format::isRightToLeft, false>},
        {u"tqr", tabKind<CVTabStop::Kind::right>}, {u"tqc", tabKind<CVTabStop::Kind::center>},
        {u"tqdec", tabKind<CVTabStop::Kind::decimal>},
        {u"tldot", tabLeader<CVTabStop::Leader::dots>}, {u"tlmdot", tabLeader<CVTabStop::Leader::middleDots>},
        {u"tlhyph", tabLeader<CVTabStop::Leader::hyphens>}, {u"tlul", tabLeader<CVTabStop::Leader::line>},
        {u"tlth", tabLeader<CVTabStop::Leader::thickLine>}, {u"tleq", tabLeader<CVTabStop::Leader::equalSigns>},
        {u"deftab", [](Reader& r, int n) { r.m_usualTab = std::clamp(n, 100, CVRtfWords::kLongest); }},
        {u"tx", [](Reader& r, int n) {
             // The position ends the description of a tab, so its kind and leader come first:
             // "tqr", "tldot" and "tx9000" make one right tab with dots at 9000. Then m_tab is
             // emptied, and the next begins as a plain one.
             r.m_tab.position = length(n);
             // Tabs of a style are replaced as a whole by the first one that the paragraph names,
             // not added to.
             if (std::exchange(r.m_now.hasTabsOfStyle, false))
                 r.m_now.paragraph.tabs.clear();
             if (r.m_now.paragraph.tabs.size() < kMostTabs)
                 r.m_now.paragraph.tabs.push_back(std::exchange(r.m_tab, {}));
         }},

        // Lists: as the tables of a text say, or in each paragraph
        {u"listtable", enter<Target::lists>}, {u"listoverridetable", enter<Target::listNumbers>},
        {u"list", [](Reader& r, int) { r.m_list = {}; }}, {u"listlevel", beginLevel}, {u"listid", nameList},
        {u"levelnfc", [](Reader& r, int n) { if (!r.m_list.levels.empty()) r.m_list.levels.back().numbers = n; }},
        {u"levelstartat", startLevelAt}, {u"leveltext", enter<Target::levelText>}, {u"levelnumbers", enter<Target::other>},
        {u"listname", enter<Target::other>},
        {u"ls", joinList}, {u"ilvl", [](Reader& r, int n) { r.m_now.paragraph.listLevel = std::clamp(n, 0, 8); }},
        {u"pn", [](Reader& r, int) { if (r.beginsGroup()) r.m_now.target = Target::other; }},
        {u"pnlvlblt", countItem<CVListLevel::bullet>},
        {u"pnlvlbody", countItem<CVListLevel::decimal>}, {u"pnlvl", countItem<CVListLevel::decimal>},
        {u"pndec", numberItems<CVListLevel::decimal>}, {u"pnucrm", numberItems<CVListLevel::upperRoman>},
        {u"pnlcrm", numberItems<CVListLevel::lowerRoman>}, {u"pnucltr", numberItems<CVListLevel::upperLetters>},
        {u"pnlcltr", numberItems<CVListLevel::lowerLetters>},
        {u"pnstart", [](Reader& r, int n) { if (!r.m_numberings.empty()) r.m_numberings.back().level.start = firstNumber(n); }},
        {u"pntxtb", enter<Target::textBefore>},
        {u"pntxta", [](Reader& r, int) {
             r.m_now.target = Target::textBehind;
             // What stood behind the number until now is cleared, so that the text of this group
             // takes its place instead of following it.
             if (!r.m_numberings.empty())
                 r.m_numberings.back().behind.clear();
         }},

        // Tables
        {u"trowd", beginRow}, {u"trleft", [](Reader& r, int n) { r.m_row.left = length(n); }},
        {u"trrh", [](Reader& r, int n) { r.m_row.height = length(n); }},
        {u"clvertalt", placeInCell<CVCellPlace::top>}, {u"clvertalc", placeInCell<CVCellPlace::middle>},
        {u"clvertalb", placeInCell<CVCellPlace::bottom>},
        {u"cltxbtlr", turnCell<CVTextTurn::upwards>}, {u"cltxtbrl", turnCell<CVTextTurn::downwards>},
        {u"clvmgf", [](Reader& r, int) { r.m_cellLook.merged = CVTableCell::Merged::withBelow; }},
        {u"clvmrg", [](Reader& r, int) { r.m_cellLook.merged = CVTableCell::Merged::withAbove; }},
        {u"clmrg", [](Reader& r, int) { r.m_cellLook.goesOnFromLeft = true; }},
        {u"trgaph", [](Reader& r, int n) { r.m_row.cellGap = length(std::max(n, 0)); }},
        {u"trqc", alignRow<CVAlignment::center>}, {u"trqr", alignRow<CVAlignment::right>},
        {u"trkeep", [](Reader& r, int) { r.m_row.staysWhole = true; }},
        {u"rtlrow", [](Reader& r, int) { r.m_row.isRightToLeft = true; }},
        {u"trpaddl", padAll<&CVTableCell::paddingLeft>}, {u"trpaddt", padAll<&CVTableCell::paddingTop>},
        {u"trpaddr", padAll<&CVTableCell::paddingRight>}, {u"trpaddb", padAll<&CVTableCell::paddingBottom>},
        // All programs read "clpadl" as the top padding and "clpadt" as the left one, against their names.
        {u"clpadl", pad<&CVTableCell::paddingTop>}, {u"clpadt", pad<&CVTableCell::paddingLeft>},
        {u"clpadr", pad<&CVTableCell::paddingRight>}, {u"clpadb", pad<&CVTableCell::paddingBottom>},
        {u"clbrdrt", borderSide<CVBorderSide::top>}, {u"clbrdrl", borderSide<CVBorderSide::left>},
        {u"clbrdrb", borderSide<CVBorderSide::bottom>}, {u"clbrdrr", borderSide<CVBorderSide::right>},
        {u"brdrs", border}, {u"brdrth", border}, {u"brdrdb", border}, {u"brdrdot", border}, {u"brdrdash", border},
        {u"brdrdashsm", border}, {u"brdrdashd", border}, {u"brdrdashdd", border}, {u"brdrtriple", border},
        {u"brdrhair", border}, {u"brdrw", lineWidth}, {u"brdrcf", lineColor},
        {u"clcbpat", [](Reader& r, int n) { r.m_cellLook.ground = r.color(n); }},
        {u"cellx", endCellLook},
        // Tables in cells are edited as little as frames are.
        {u"nesttableprops", [](Reader& r, int) {
             // The properties of an inner row come while the outer row is still being filled. Its
             // description is put aside here, as "trowd" in this group will overwrite m_row, and
             // the depth of the group is noted with it.
             r.m_nestedRow = r.m_outer.size();
             r.m_outerRow = r.m_row;
             // Only now, when the outer row is kept, is the rest of the group skipped.
             if (r.isEdited())
                 r.m_now.target = Target::skipped;
         }},
        {u"nonesttables", drop},
        {u"itap", [](Reader& r, int n) { if (!r.isEdited() && n > 0) r.m_now.tableDepth = std::min(size_t(n), kDeepestTable); }},
        {u"nestcell", [](Reader& r, int) { r.isEdited() ? r.putText(u'\t') : r.endCell(std::max<size_t>(r.m_now.tableDepth, 2)); }},
        {u"nestrow", [](Reader& r, int) { r.endRow(std::max<size_t>(r.m_now.tableDepth, 2)); }},
        {u"intbl", [](Reader& r, int) { r.endRowDefinition(); r.m_now.tableDepth = std::max<size_t>(r.m_now.tableDepth, 1); }},
        {u"cell", [](Reader& r, int) { r.endCell(1); }},
        {u"row", [](Reader& r, int) { r.endRowDefinition(); r.endRow(1); r.forgetPlace(); }},

        // Pictures
        {u"pict", [](Reader& r, int) {
             r.m_now.target = Target::picture;
             r.m_picture = {};
             // In percent, for pictures that name no scale. A 0 would shrink them to the smallest
             // size in endPicture().
             r.m_pictureScale = {100, 100};
             r.m_isMetafile = false;
             // A picture with an odd count of digits leaves a half behind, which would shift all
             // bytes of the next one.
             r.m_highDigit = -1;
         }},
        {u"wmetafile", [](Reader& r, int) { r.m_isMetafile = true; }},
        {u"picwgoal", [](Reader& r, int n) { r.m_picture.size.width = n; }},
        {u"pichgoal", [](Reader& r, int n) { r.m_picture.size.height = n; }},
        {u"picscalex", [](Reader& r, int n) { r.m_pictureScale.width = n; }},
        {u"picscaley", [](Reader& r, int n) { r.m_pictureScale.height = n; }},
    };
    // clang-format on
    return table;
}

// The way to the table for the reader, which has to ask with the bare name, without backslash and
// number, as these are the keys.
const std::unordered_map<std::u16string_view, CVRtfReader::Action>& CVRtfWords::actions() {
    return CVRtfActions::table();
}
