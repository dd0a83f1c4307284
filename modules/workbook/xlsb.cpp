// xlsb: the parts of an xlsx package, with binary records in place of XML.
#include "modules/workbook/package.h"
#include "modules/workbook/workbook.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/text.h"

#include <map>

namespace {

using u8 = uint8_t;
using u16 = uint16_t;
using u32 = uint32_t;

// The record that ends a list has the number behind the one that begins it.
enum Record : u16 {
    kRow = 0,
    kNumberCell = 5,
    kTextCell = 6,
    kFont = 43,
    kNumberFormat = 44,
    kFill = 45,
    kBorder = 46,
    kCellStyle = 47,
    kNamedStyle = 48,
    kColumn = 60,
    kSheet = 129,
    kBook = 131,
    kSheetViews = 133,
    kBookViews = 135,
    kSheetView = 137,
    kSheetEntries = 143,
    kSheetData = 145,
    kDimensions = 148,
    kPane = 151,
    kBookProperties = 153,
    kSheetEntry = 156,
    kBookView = 158,
    kStyleSheet = 278,
    kColumns = 390,
    kFills = 603,
    kFonts = 611,
    kBorders = 613,
    kNumberFormats = 615,
    kCellStyles = 617,
    kNamedStyles = 619,
    kBaseStyles = 626,
};

// The format at place 1 gets the number 164, the first that is not kept for built-in formats.
constexpr u16 kFirstOwnFormat = 163;

// Seven bits in each byte; the eighth says that more follow.
void addCount(std::string& bytes, size_t count) {
    // The lowest bits go first: 278 becomes 0x96, 0x02, and a number below 128 stays one byte.
    for (; count >= 0x80; count >>= 7)
        bytes += char(count | 0x80);
    bytes += char(count);
}

template <typename... Fields>
std::string record(u16 type, const Fields&... fields) {
    // The size stands before the content, so the content has to be complete first. Fields follow
    // each other without names or gaps, so the type of each argument decides how many bytes it
    // takes.
    std::string content, bytes;
    ShrAppendAll(content, fields...);
    addCount(bytes, type);
    addCount(bytes, content.size());
    return bytes + content;
}

template <typename... Fields>
std::string list(Record begin, const std::string& records, const Fields&... fields) {
    // The fields belong to the record that begins the list and are written before `records`,
    // though they come last among the arguments.
    return record(begin, fields...) + records + record(u16(begin + 1));
}

std::string counted(std::u16string_view text) {
    std::string bytes;
    // The count is of UTF-16 units, not of bytes: "Normal" has 6 and takes 12 bytes behind it.
    ShrAppendAll(bytes, u32(text.size()), ShrBytesOf(text));
    return bytes;
}

std::string zeros(size_t count) {
    return std::string(count, '\0');
}

enum Alignment : u8 { kGeneral, kLeft, kRight = 3 };

std::string cellStyle(u16 parent, u16 numberFormat, Alignment alignment = kGeneral, u8 indent = 0) {
    constexpr u16 kLockedAtBottom = 0x1010, kHasAlignment = 4;
    // Sixteen bytes in all; the seven zeros choose the first font, fill and border, and no
    // rotation. The last field tells what the style sets itself: 1 for a number format, 4 for an
    // alignment, so 5 for a format at the left.
    return record(kCellStyle, parent, numberFormat, zeros(7), indent, u16(kLockedAtBottom | alignment),
                  u16((numberFormat != 0) | (alignment == kGeneral ? 0 : kHasAlignment)));
}

struct CellFormat {
    std::u16string text;
    Alignment alignment = kGeneral;
    u8 indent = 0;
};

// Of a text; headings are bold, above a line.
std::string textStyle(bool isHeading, Alignment alignment, u8 indent) {
    // The same sixteen bytes as in cellStyle, with the font and border written out: a heading
    // takes number 1 of each, which stylesPart makes the bold font and the line below.
    constexpr u16 kLockedAtBottom = 0x1010, kHasAlignment = 4, kHasFontAndBorder = 2 | 8;
    return record(kCellStyle, u16(0), u16(0), u16(isHeading), u16(0), u16(isHeading), u8(0), indent,
                  u16(kLockedAtBottom | alignment), u16(kHasAlignment | (isHeading ? kHasFontAndBorder : 0)));
}

// Behind the styles of the formats. Texts keep off the numbers before them.
enum TextLook : u32 { kHeading, kHeadingBesideNumbers, kHeadingOfNumbers, kTextBesideNumbers, kTextLookCount };

std::string textStyles() {
    // The order must be that of TextLook, because styleOfText finds a style by its place.
    return textStyle(true, kLeft, 0) + textStyle(true, kLeft, 1) + textStyle(true, kRight, 0) +
           textStyle(false, kLeft, 1);
}

std::string font(u16 weight) {
    // Heights of fonts count in twentieths of a point.
    constexpr u16 kElevenPoints = 220;
    return record(kFont, kElevenPoints, u16(0), weight, zeros(15), counted(u"Calibri"));
}

// The styles of the cells: one for each format, then those of texts.
std::string stylesPart(const std::vector<CellFormat>& cellFormats) {
    constexpr u16 kNormalWeight = 400, kBoldWeight = 700, kNoParent = 0xFFFF;
    constexpr u32 kNoPattern = 0, kGrayPattern = 17;
    std::string formats, styles = cellStyle(0, 0);
    // Place 0 is the general format: it needs no number format, and its style is already there.
    // Every other format gets its style at its own place, so a place in m_formats is also the
    // style number that a cell names.
    for (u16 format = 1; format < cellFormats.size(); ++format) {
        const auto& [text, alignment, indent] = cellFormats[format];
        formats += record(kNumberFormat, u16(kFirstOwnFormat + format), counted(text));
        styles += cellStyle(0, kFirstOwnFormat + format, alignment, indent);
    }
    styles += textStyles();
    const std::string borders =
        record(kBorder, zeros(51)) + record(kBorder, zeros(11), u8(1), zeros(39)); // a thin line below
    // Excel keeps the first two fills for these patterns, so both are there although the cells use
    // only the first.
    const std::string fills = record(kFill, kNoPattern, zeros(64)) + record(kFill, kGrayPattern, zeros(64));
    const std::string normal = record(kNamedStyle, u32(0), u16(1), u8(0), u8(0xFF), counted(u"Normal"));
    // Each list begins with its count, which must match the records in it: seven formats make six
    // number formats, and eleven cell styles with the four of texts.
    return list(kStyleSheet, list(kNumberFormats, formats, u32(cellFormats.size() - 1)) +
                                 list(kFonts, font(kNormalWeight) + font(kBoldWeight), u32(2)) +
                                 list(kFills, fills, u32(2)) + list(kBorders, borders, u32(2)) +
                                 list(kBaseStyles, cellStyle(kNoParent, 0), u32(1)) +
                                 list(kCellStyles, styles, u32(cellFormats.size() + kTextLookCount)) +
                                 list(kNamedStyles, normal, u32(1)));
}

std::string bookPart(std::u16string_view sheetName) {
    constexpr u8 kShowsBarsAndTabs = 0x78;
    const std::string view = record(kBookView, zeros(8), u32(16000), u32(9000), u32(600), zeros(8), kShowsBarsAndTabs);
    // rId1 is the id that writePackage gives to the sheet.
    const std::string sheet = record(kSheetEntry, u32(0), u32(1), counted(u"rId1"), counted(sheetName));
    return list(kBook, record(kBookProperties, zeros(12)) + list(kBookViews, view) + list(kSheetEntries, sheet));
}

// With headings the first row stays when the others scroll.
std::string viewOf(bool hasHeadings, bool isFromRight) {
    constexpr u16 kUsualView = 0x03DC, kFromRight = 0x20, kWholeSize = 100;
    constexpr u32 kLowerPane = 2;
    constexpr u8 kIsFrozen = 3, kAutomaticColor = 64;
    // No columns and one row stay above the split, and row 1 is the first below it.
    const std::string pane =
        hasHeadings ? record(kPane, 0.0, 1.0, u32(1), u32(0), kLowerPane, kIsFrozen) : std::string();
    const u16 look = isFromRight ? kUsualView | kFromRight : kUsualView;
    return list(kSheetViews, list(kSheetView, pane, look, zeros(12), kAutomaticColor, zeros(3), kWholeSize, zeros(10)));
}

// Book, sheet and styles all end in "bin". The default names the type of the book, so the other
// two need their own entries, with the same paths as in writePackage.
constexpr const char* kTypesOfParts =
    R"(<Default Extension="bin" ContentType="application/vnd.ms-excel.sheet.binary.macroEnabled.main"/>)"
    R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>)"
    R"(<Override PartName="/xl/worksheets/sheet1.bin" ContentType="application/vnd.ms-excel.worksheet"/>)"
    R"(<Override PartName="/xl/styles.bin" ContentType="application/vnd.ms-excel.styles"/>)";

class Xlsb final : public Workbook {
public:
    explicit Xlsb(std::u16string_view file) : m_file(file) {
        // These come first and in their order, since addNumber takes the value of a ShrCellFormat
        // as the number of its style.
        for (const std::string_view format : kShrCellFormats)
            m_formats.push_back({ShrFromUtf8(format), m_formats.empty() ? kGeneral : kLeft}); // times as texts
    }

    void keepHeadings() override { m_hasHeadings = true; }
    void setTitle(std::u16string_view title) override { m_title = title; }
    void beginAtRight() override { m_isFromRight = true; }
    void setFormat(int column, std::u16string_view format) override {
        // A column keeps its place when it gets another format. Cells written before hold only the
        // number of the style, and the styles are made in save, so they take the new look too.
        const auto [own, isNew] = m_ownFormats.try_emplace(column, u32(m_formats.size()));
        if (isNew)
            m_formats.emplace_back();
        const bool isWord = showsWords(format);
        // Words stand at the left and need the indent to keep off numbers that end at the right
        // just before them. Column 0 asks for column -1, which has no format, and gets none.
        m_formats[own->second] = {std::u16string(format), isWord ? kLeft : kGeneral,
                                  u8(isWord && endsAtRight(column - 1))};
    }
    void setWidth(int column, int characters) override {
        m_widths[column] = characters;
        m_lastColumn = std::max(m_lastColumn, column);
    }
    void addText(int row, int column, std::u16string_view text) override {
        // The record of a row has to come before its cells.
        moveTo(row, column);
        m_rows.add(record(kTextCell, u32(column), styleOfText(row, column), counted(text)));
    }
    void addNumber(int row, int column, const ShrCellNumber& number) override {
        moveTo(row, column);
        const auto own = m_ownFormats.find(column);
        // Only a number without a format of its own takes that of the column; one with another
        // format keeps it.
        const bool isPlain = number.format == ShrCellFormat::general && own != m_ownFormats.end();
        m_rows.add(record(kNumberCell, u32(column), isPlain ? own->second : u32(number.format), number.value));
    }
    void beginTotals() override {} // like the others, and as they are today
    // Writes the value that the caller has summed up, not a formula.
    void addSum(int row, int column, double number) override { addNumber(row, column, {number}); }

    bool save() override {
        constexpr u16 kIsOwnWidth = 2;
        // Without any cell m_row is still -1, and the size becomes that of row 0 alone.
        const std::string size = record(kDimensions, u32(0), u32(std::max(m_row, 0)), u32(0), u32(m_lastColumn));
        std::string columns;
        // Widths count in 256ths of a character, and 182 of them are the margin of a cell: 10
        // characters give 2742.
        for (const auto& [column, characters] : m_widths)
            columns += record(kColumn, u32(column), u32(column), u32(characters * 256 + 182), u32(0), kIsOwnWidth);
        columns = columns.empty() ? "" : list(kColumns, columns);
        const std::string views = m_hasHeadings || m_isFromRight ? viewOf(m_hasHeadings, m_isFromRight) : "";
        const std::string sheet = record(kSheet) + size + views + columns + record(kSheetData);
        // Closes what `sheet` opens, behind the last row. No cell may follow, so save ends the use
        // of the object.
        m_rows.add(record(kSheetData + 1) + record(kSheet + 1));
        return writePackage(
            m_file, {"bin", kTypesOfParts, bookPart(sheetNameOf(m_title)), stylesPart(m_formats), sheet}, m_rows);
    }

private:
    // True for a column whose own format shows numbers. A column without one counts as beginning
    // at the left, whatever its cells hold.
    bool endsAtRight(int column) const {
        const auto own = m_ownFormats.find(column);
        return own != m_ownFormats.end() && m_formats[own->second].alignment == kGeneral;
    }

    u32 styleOfText(int row, int column) const {
        const bool isBesideNumbers = endsAtRight(column - 1);
        // Styles of texts lie behind all formats, so a column must get its first format before any
        // text is written. With seven formats a heading has style 7; an eighth would take that
        // number and change the look of cells already there.
        const u32 looks = u32(m_formats.size());
        if (m_hasHeadings && row == 0)
            return looks + (endsAtRight(column) ? kHeadingOfNumbers
                            : isBesideNumbers   ? kHeadingBesideNumbers
                                                : kHeading);
        return isBesideNumbers ? looks + kTextBesideNumbers : 0;
    }

    // A row names the columns that it may use, in spans of at most 1,024.
    void moveTo(int row, int column) {
        constexpr int kSpan = 1024;
        constexpr u16 kUsualHeight = 300;
        // Comes before the return, since later cells of the same row can reach further to the
        // right.
        m_lastColumn = std::max(m_lastColumn, column);
        if (row == m_row)
            return;
        m_row = row;
        std::string spans;
        // With 2000 as the last column the spans are 0 to 1023 and 1024 to 2000, and the count
        // below is 2000 / 1024 + 1 = 2.
        for (int first = 0; first <= m_lastColumn; first += kSpan)
            ShrAppendAll(spans, u32(first), u32(std::min(first + kSpan - 1, m_lastColumn)));
        m_rows.add(record(kRow, u32(row), u32(0), kUsualHeight, zeros(3), u32(m_lastColumn / kSpan + 1), spans));
    }

    const std::u16string m_file;
    std::u16string m_title;
    std::vector<CellFormat> m_formats; // all that cells have, by their styles
    // Values are places in m_formats, which only grows, so they stay right.
    std::map<int, u32> m_ownFormats;   // by column
    std::map<int, int> m_widths;
    SheetRows m_rows;
    bool m_hasHeadings = false, m_isFromRight = false;
    // No row has the number -1, so the first cell makes moveTo write a record even for row 0.
    int m_row = -1, m_lastColumn = 0;
};

} // namespace

std::unique_ptr<Workbook> makeXlsb(std::u16string_view file) {
    // Touches no file yet: a path that cannot be written shows only in what save returns.
    return std::make_unique<Xlsb>(file);
}
