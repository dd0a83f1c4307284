// Reads RTF, word by word. rtf_reader.cpp makes runs of letters and fields, rtf_blocks.cpp puts paragraphs, tables and
// sections together, rtf_shapes.cpp pictures and boxes, and rtf_words.cpp says what each word does.
#pragma once

#include "platform/richtext/rtf.h"
#include "platform/richtext/rtf_origin.h"

#include <set>
#include <unordered_map>

class CVRtfReader {
public:
    CVRtfReader(std::u16string_view text, CVRtfPart part, CVRtfUse use, bool isOfBytes);
    // Reads the group that begins where another reader stands, with the fonts, colours and styles that this one knows.
    CVRtfReader(const CVRtfReader& other, CVRtfPart part);
    CVRichText read();
    // After reading: what stood between the braces of the part, and where the first of all parts began.
    std::u16string_view part() const { return m_all.substr(m_partBegin, m_partEnd - m_partBegin); }
    size_t partsBegin() const { return m_partsBegin; }

private:
    friend struct CVRtfWords;
    friend struct CVRtfActions;
    static constexpr int kSymbolCharset = 2, kNoFont = -1;
    static constexpr size_t kMostCells = 256;
    enum class Target : std::int8_t {
        text,
        skipped, // but kept in a text that is edited
        dropped,
        fonts,
        colors,
        styles,
        lists,
        listNumbers,
        levelText,
        picture,
        shape, // what is said of it
        instruction,
        marker,
        textBefore, // the number of an item
        textBehind,
        other
    };
    // Where something hangs that lines go beside.
    struct Hanging {
        using From = CVHangingPlace::From;
        CVRect edges;
        From across = From::text, down = From::text;
        CVHangingPlace::Side sideAcross = {}, sideDown = {};
    };
    struct State {
        Target target = Target::text;
        size_t begin = 0; // of the group
        CVRichFormat format;
        CVParagraphFormat paragraph;
        int style = 0, countedAs = 0; // the second is a place in m_numberings, from 1
        int codePage = 0, substitutes = 1, language = 0;
        int signFont = kNoFont; // whose letters are signs
        bool hasOwnFont = false, isHidden = false, isWanted = true;
        bool namesIndent = false, namesIndentOfItem = false; // before its list, and behind that
        bool hasTabsOfStyle = false;                         // which those of the paragraph replace
        bool joinsItsLike = false;                           // without a space between paragraphs of its style
        bool isInCapitals = false;                           // whatever letters the text has
        bool isInSmallCapitals = false;
        bool isInShape = false;
        // Scripts that run from the right may have a look of their own, which goes before the other.
        bool runsFromTheRight = false;
        std::optional<bool> isBoldFromTheRight, isItalicFromTheRight;
        std::optional<int> halfPointsFromTheRight;
        std::optional<Hanging> frame; // of the paragraph, in the way of old programs
        size_t tableDepth = 0;        // 2 in a table that stands in a cell
    };
    struct Font {
        std::u16string face;
        CVFontFamily family = CVFontFamily::any;
        int charset = 1; // that of the whole text
    };
    struct Style {
        State look;
        int basis = -1;
    };
    // Of an item in the way of old programs, which say it in each paragraph.
    struct Numbering {
        CVListLevel level;
        std::u16string before, behind = u".";
    };
    struct Field {
        size_t depth, begin;
        std::u16string instruction = {}, name = {}, switches = {};
        int language = 0;
        std::shared_ptr<CVRuleLooks> looks = {};
        std::optional<size_t> look = {}; // of the last word
        size_t inner = 0;                // where the instruction of a field in this one begins, while it is read
        int signs = 0;                   // letters in a font of signs
        bool hasRun = false;
        std::optional<CVRichFormat> emptyFormat = {}; // that of an empty result
        std::optional<bool> isTicked = {};            // of a box to tick
        char16_t sign = 0;                            // that the instruction itself stands for
    };
    struct Place : CVRtfPlace {
        bool isBegun = false, hasFormat = false, isPlain = false, isWhole = true;
    };
    struct OpenRow {
        std::vector<std::vector<CVRichBlock>> cells = {};
        std::vector<CVRichBlock> cell = {}; // that is being read
    };
    // Text that stands beside the others, which wait here meanwhile.
    struct Aside {
        enum class Kind : std::int8_t {
            box,  // goes before the paragraph that it hangs on
            note, // goes to the end
            kept, // is only seen, by whoever edits the text
        };
        Kind kind;
        size_t depth, begin;
        size_t tableDepth;
        CVParagraph paragraph;
        std::vector<CVRichBlock> blocks;
        std::vector<OpenRow> openRows;
        CVRichBlock row;
        Place place;
        std::optional<CVSize> frame = {}; // of a box whose place is known
        CVHangingPlace look = {};
        CVTableCell cellLook = {};
    };
    using Action = void (*)(CVRtfReader&, int number);

    char16_t take();
    size_t position() const { return m_all.size() - m_rest.size(); }
    bool isEdited() const { return m_use == CVRtfUse::edit; }
    bool isShown() const { return m_now.isWanted && !m_now.isHidden; }
    bool isInText() const { return m_now.target == Target::text && m_now.isWanted; }

    void open();
    void close();
    void leaveTable(Target left);
    void readControl();
    bool beginsGroup() const; // the present word
    std::optional<int> readNumber();
    void readSymbol(char16_t c);
    void readBinary(int count);

    bool skipSubstitute() { return m_toSkip > 0 && m_toSkip-- > 0; }
    void putByte(char16_t byte);
    void putText(char16_t c);
    void putLetter(char16_t c);
    void flushBytes();
    void put(char16_t c);
    void putSign(int code);
    bool isOfSigns(char16_t c) const;
    char16_t inMarker(char16_t c) const;
    bool isInAnswer();
    void putInInstruction(char16_t c);
    char16_t knownSign(std::u16string_view font, int code);
    char16_t signOfField();

    CVRichFormat currentFormat() const;
    static CVRichFormat formatIn(const State& state);
    CVRichRun& runIn(const CVRichFormat& format);
    void beginInstruction();
    void noteLook(char16_t next);
    void beginResult();
    void endInstruction();
    void endField();
    void putPictureDigit(int digit);
    void endPicture();
    void endChoice(std::shared_ptr<const CVRichPicture> picture);

    CVParagraph takeParagraph();
    void joinLines(CVParagraphFormat& format);
    void indentItem(CVParagraphFormat& format) const;
    CVParagraph* previousParagraph();
    void endParagraph();
    OpenRow& openRow(size_t depth);
    void endCell(size_t depth);
    void endRow(size_t depth);
    void endInnerRows(size_t depth);
    void breakPage();
    void endSection();
    void balanceColumns();
    void settleFirstPage();
    void setInSection();
    void beginAside(Aside::Kind kind, size_t begin);
    void endAside();
    void countNote();
    void beginNote();
    void putPageNumber();

    // Of a text that is edited
    void beginFormat(); // of a paragraph, which is nothing's own before
    void noticeContent();
    void beginRowDefinition();
    void endRowDefinition();
    void endPlace(CVParagraph&);
    void forgetPlace();
    void endNestedRow();
    static std::u16string labelOf(const CVRichText& text);
    void keepWord(std::u16string_view word);
    void beginBody();
    void keepGroup(size_t begin, std::u16string label = {}, std::shared_ptr<const CVRichPicture> picture = {});
    void keepOrigin();

    static int codePageOf(int charset);
    static std::u16string faceOf(const Font& font);
    void chooseFont(int number);
    void resetCharacters();
    void applyStyle(int number);
    std::optional<State> lookOfBasis(int style) const;
    void inherit(const State& basis);
    void enterPart(CVRtfPart part);
    void keepSectionPart(CVRtfPart part);
    bool isInHead() const { return m_text.blocks.empty() && m_paragraph.runs.empty() && m_now.target == Target::text; }
    std::optional<CVColor> color(int number) const;

    const std::u16string_view m_all;
    std::u16string_view m_rest;
    const CVRtfPart m_part;
    const CVRtfUse m_use;
    const bool m_isOfBytes;
    State m_now;
    std::vector<State> m_outer;
    size_t m_wordBegin = 0, m_topBegin = 0; // of the present word, and of what it stands in outside of all groups
    bool m_mayBeUnknown = false;
    int m_toSkip = 0;
    std::string m_bytes; // in the code page; a character may have several

    int m_codePage = 1252, m_defaultFont = 0, m_describedFont = 0, m_usualLanguage = 0;
    std::map<int, Font> m_fonts;
    std::set<int> m_shownFonts;
    std::vector<std::optional<CVColor>> m_colors;
    std::optional<CVColor> m_color;
    std::map<int, Style> m_styles;

    std::map<int, CVRichList> m_listsById;
    CVRichLists m_lists;
    CVRichList m_list; // that is being described
    int m_listId = 0;
    std::vector<int> m_otherStarts; // of a list with another number
    std::vector<Numbering> m_numberings;

    CVRichText m_text;
    CVParagraph m_paragraph;
    CVParagraphFormat m_linesInGroup;  // of its first words
    std::optional<int> m_joiningStyle; // of the last paragraph
    bool m_startsPage = false;
    CVTextSection m_section; // the present one, whose first block this is
    size_t m_sectionBegin = 0;
    bool m_isFirstPageOther = false;   // in its header and footer
    std::optional<int> m_sectionWidth; // of its paper
    CVPageSetup m_paper;               // margins of sections that name none
    size_t m_partsBegin = 0, m_partBegin = 0, m_partEnd = 0;
    int m_itemNumber = 0, m_pageNumbers = CVListLevel::decimal;
    CVTabStop m_tab; // whose place comes next
    int m_usualTab = 720;
    std::optional<Field> m_field;
    std::optional<Aside> m_aside;
    std::vector<CVRichBlock> m_notes;
    int m_noteNumber = 0;
    size_t m_noteCall = 0; // where the last number stands
    CVRichPicture m_picture;
    CVSize m_pictureScale;
    bool m_isMetafile = false;
    // A picture that a word processor lets hang on a paragraph. It comes once more as the ground of the shape.
    struct Shape : Hanging {
        int wrap = 2, side = 0; // as the format counts them
        bool isBehindText = false, hasPicture = false, hasText = false;
        std::u16string said = {}; // as ";name=value"
        std::optional<int> value(std::u16string_view name) const;
        int twips(std::u16string_view name, int usual) const;
    } m_shape;
    CVHangingPlace placeOfShape() const;
    CVTableCell cellOfBox() const;
    void putLine();
    void endShape();
    void putInFrame(CVParagraph paragraph);
    int m_highDigit = -1;

    CVRichBlock m_row; // its measures
    CVTableCell m_cellLook, m_usualCell;
    CVBorderSides m_borderSide; // whose look comes next; none for borders of other things
    // The same of a paragraph, also while the look of its lines is described; all of the last one.
    RFFlags<CVParagraphBit> m_linesOfParagraph, m_describedLines, m_linesBefore;
    std::vector<OpenRow> m_openRows{1}; // that of the page, and those in its cells
    CVRichBlock m_outerRow;             // while one in a cell is described

    Place m_place; // of the paragraph that is being read
    std::optional<size_t> m_rowDefinition;
    size_t m_nestedRow = 0; // the depth of its definition, with which it ends
    std::shared_ptr<CVRtfOrigin> m_origin;
};
