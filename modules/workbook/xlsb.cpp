// xlsb: the parts of an xlsx package, with binary records in place of XML.
#include "modules/workbook/workbook.h"
#include "platform/files.h"
#include "runtime/storage/bytes.h"
#include "runtime/storage/zip_file.h"
#include "runtime/text/text.h"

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
    kBookViews = 135,
    kSheetEntries = 143,
    kSheetData = 145,
    kDimensions = 148,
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

constexpr u32 kFormatCount = std::size(kShrCellFormats);
constexpr u16 kFirstOwnFormat = 163;

// Seven bits in each byte; the eighth says that more follow.
void addCount(std::string& bytes, size_t count) {
    for (; count >= 0x80; count >>= 7)
        bytes += char(count | 0x80);
    bytes += char(count);
}

template <typename... Fields>
std::string record(u16 type, const Fields&... fields) {
    std::string content, bytes;
    ShrAppendAll(content, fields...);
    addCount(bytes, type);
    addCount(bytes, content.size());
    return bytes + content;
}

template <typename... Fields>
std::string list(Record begin, const std::string& records, const Fields&... fields) {
    return record(begin, fields...) + records + record(u16(begin + 1));
}

std::string counted(std::u16string_view text) {
    std::string bytes;
    ShrAppendAll(bytes, u32(text.size()), ShrBytesOf(text));
    return bytes;
}

std::string zeros(size_t count) {
    return std::string(count, '\0');
}

std::string cellStyle(u16 parent, u16 numberFormat) {
    constexpr u16 kLockedAtBottom = 0x1010;
    return record(kCellStyle, parent, numberFormat, zeros(8), kLockedAtBottom, u16(numberFormat != 0));
}

std::string stylesPart() {
    constexpr u16 kElevenPoints = 220, kNormalWeight = 400, kNoParent = 0xFFFF;
    constexpr u32 kNoPattern = 0, kGrayPattern = 17;
    std::string formats, styles = cellStyle(0, 0);
    for (u16 format = 1; format < kFormatCount; ++format) {
        formats += record(kNumberFormat, u16(kFirstOwnFormat + format), counted(ShrFromUtf8(kShrCellFormats[format])));
        styles += cellStyle(0, kFirstOwnFormat + format);
    }
    const std::string font = record(kFont, kElevenPoints, u16(0), kNormalWeight, zeros(15), counted(u"Calibri"));
    const std::string fills = record(kFill, kNoPattern, zeros(64)) + record(kFill, kGrayPattern, zeros(64));
    const std::string normal = record(kNamedStyle, u32(0), u16(1), u8(0), u8(0xFF), counted(u"Normal"));
    return list(kStyleSheet, list(kNumberFormats, formats, kFormatCount - 1) + list(kFonts, font, u32(1)) +
                                 list(kFills, fills, u32(2)) + list(kBorders, record(kBorder, zeros(51)), u32(1)) +
                                 list(kBaseStyles, cellStyle(kNoParent, 0), u32(1)) +
                                 list(kCellStyles, styles, kFormatCount) + list(kNamedStyles, normal, u32(1)));
}

std::string bookPart() {
    constexpr u8 kShowsBarsAndTabs = 0x78;
    const std::string view = record(kBookView, zeros(8), u32(16000), u32(9000), u32(600), zeros(8), kShowsBarsAndTabs);
    const std::string sheet = record(kSheetEntry, u32(0), u32(1), counted(u"rId1"), counted(u"Sheet1"));
    return list(kBook, record(kBookProperties, zeros(12)) + list(kBookViews, view) + list(kSheetEntries, sheet));
}

constexpr std::string_view kDeclaration = R"(<?xml version="1.0" encoding="UTF-8" standalone="yes"?>)";

std::string contentTypes() {
    return std::string(kDeclaration) +
           R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">)"
           R"(<Default Extension="bin" ContentType="application/vnd.ms-excel.sheet.binary.macroEnabled.main"/>)"
           R"(<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>)"
           R"(<Override PartName="/xl/worksheets/sheet1.bin" ContentType="application/vnd.ms-excel.worksheet"/>)"
           R"(<Override PartName="/xl/styles.bin" ContentType="application/vnd.ms-excel.styles"/></Types>)";
}

std::string relationships(std::initializer_list<std::pair<std::string, std::string>> kindsAndTargets) {
    std::string xml(kDeclaration);
    xml += R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)";
    int id = 0;
    for (const auto& [kind, target] : kindsAndTargets)
        xml += R"(<Relationship Id="rId)" + std::to_string(++id) +
               R"(" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/)" + kind +
               R"(" Target=")" + target + R"("/>)";
    return xml + "</Relationships>";
}

class Xlsb final : public Workbook {
public:
    explicit Xlsb(std::u16string_view file) : m_file(file) {}

    void setWidth(int column, int characters) override {
        constexpr u16 kIsOwnWidth = 2;
        m_columns += record(kColumn, u32(column), u32(column), u32(characters * 256 + 182), u32(0), kIsOwnWidth);
        m_lastColumn = std::max(m_lastColumn, column);
    }
    void addText(int row, int column, std::u16string_view text) override {
        moveTo(row, column);
        m_cells += record(kTextCell, u32(column), u32(0), counted(text));
    }
    void addNumber(int row, int column, const ShrCellNumber& number) override {
        moveTo(row, column);
        m_cells += record(kNumberCell, u32(column), u32(number.format), number.value);
    }

    bool save() override {
        const std::string size = record(kDimensions, u32(0), u32(std::max(m_row, 0)), u32(0), u32(m_lastColumn));
        const std::string columns = m_columns.empty() ? "" : list(kColumns, m_columns);
        const ShrZipEntry parts[] = {
            {"[Content_Types].xml", contentTypes()},
            {"_rels/.rels", relationships({{"officeDocument", "xl/workbook.bin"}})},
            {"xl/workbook.bin", bookPart()},
            {"xl/styles.bin", stylesPart()},
            {"xl/_rels/workbook.bin.rels",
             relationships({{"worksheet", "worksheets/sheet1.bin"}, {"styles", "styles.bin"}})},
            {"xl/worksheets/sheet1.bin", list(kSheet, size + columns + list(kSheetData, m_cells))},
        };
        const std::optional<std::string> image = ShrZipImage(parts);
        return image && cvReplaceFile(m_file, std::as_bytes(std::span(*image)));
    }

private:
    // A row names the columns that it may use, in spans of at most 1,024.
    void moveTo(int row, int column) {
        constexpr int kSpan = 1024;
        constexpr u16 kUsualHeight = 300;
        m_lastColumn = std::max(m_lastColumn, column);
        if (row == m_row)
            return;
        m_row = row;
        std::string spans;
        for (int first = 0; first <= m_lastColumn; first += kSpan)
            ShrAppendAll(spans, u32(first), u32(std::min(first + kSpan - 1, m_lastColumn)));
        m_cells += record(kRow, u32(row), u32(0), kUsualHeight, zeros(3), u32(m_lastColumn / kSpan + 1), spans);
    }

    const std::u16string m_file;
    std::string m_columns, m_cells;
    int m_row = -1, m_lastColumn = 0;
};

} // namespace

std::unique_ptr<Workbook> makeXlsb(std::u16string_view file) {
    return std::make_unique<Xlsb>(file);
}
