// The three generations of .xls: BIFF2 is a bare worksheet, BIFF5 and BIFF8 are workbooks in a compound file. Only the
// last knows Unicode.
#include "platform/files.h"
#include "runtime/export/records.h"
#include "runtime/export/sheet_cell.h"
#include "runtime/export/writers.h"
#include "runtime/storage/storage.h"
#include "runtime/text/code_page.h"

#include <unordered_map>

namespace {

using u8 = uint8_t;
using u16 = uint16_t;
using u32 = uint32_t;

// Names that end in 2 belong to BIFF2, kEnd serves every form, and the rest stand in workbooks
// alone.
enum Record : u16 {
    kDimensions2 = 0x0000,
    kNumber2 = 0x0003,
    kLabel2 = 0x0004,
    kBegin2 = 0x0009,
    kEnd = 0x000A,
    kColumnWidth2 = 0x0024,
    kFont = 0x0031,
    kContinue = 0x003C,
    kWindow = 0x003D,
    kCodePage = 0x0042,
    kColumnInfo = 0x007D,
    kSheetEntry = 0x0085,
    kCellStyle = 0x00E0,
    kSharedStrings = 0x00FC,
    kSharedLabel = 0x00FD,
    kDimensions = 0x0200,
    kNumber = 0x0203,
    kLabel = 0x0204,
    kSheetWindow = 0x023E,
    kNamedStyle = 0x0293,
    kNumberFormat = 0x041E,
    kBegin = 0x0809,
};

constexpr u16 kWorkbookPart = 5, kSheetPart = 16;
constexpr int kUnitsPerCharacter = 256;
// BIFF2 stores the length of a label in one byte, which 255 just fills.
constexpr size_t kLongestLabel = 255, kLongestString = 32767;

// The texts of a BIFF8 workbook, each once. A record holds 8,224 bytes: a text that goes on in the next one says again
// there how its characters are stored.
class SharedStrings {
public:
    // Gives the number of the text, counted from 0 in the order of first appearance; a repetition
    // adds only to the uses. "a", "b", "a" gives 0, 1, 0, with three uses and two texts.
    u32 add(std::u16string_view text) {
        ++m_uses;
        const auto [entry, isNew] = m_numbers.try_emplace(std::u16string(text), u32(m_numbers.size()));
        if (isNew)
            append(text);
        return entry->second;
    }

    // Fills in both counts, known only after the last add, and writes the table: the first record
    // under its own type, the others as continuations of it.
    void writeTo(std::string& bytes) {
        ShrOverwrite(m_records[0], 0, m_uses);
        ShrOverwrite(m_records[0], sizeof(m_uses), u32(m_numbers.size()));
        for (const std::string& record : m_records)
            ShrAppendRecord(bytes, &record == m_records.data() ? kSharedStrings : kContinue, record);
    }

private:
    // Seven bytes take the length (2), the mark of the width (1) and two UTF-16 units (4), so the
    // length is never parted from its text and even a surrogate pair fits in the first piece.
    static constexpr size_t kRecordSize = 8224, kRoomToBegin = 7;
    static constexpr u8 kIsWide = 1;

    size_t room() const { return kRecordSize - m_records.back().size(); }

    void append(std::u16string_view text) {
        if (room() < kRoomToBegin)
            m_records.emplace_back();
        ShrAppend(m_records.back(), u16(text.size()));
        // One turn for each record that the text touches. With 5,000 units as the very first text,
        // 10 bytes of the record are taken, so (8,214 - 1) / 2 = 4,106 units fit, and the other
        // 894 go behind a new mark in the next record.
        for (;; m_records.emplace_back()) {
            size_t count = std::min(text.size(), (room() - 1) / sizeof(char16_t));
            // A low surrogate at the cut belongs to the unit before it, so the pair moves on
            // together.
            if (count < text.size() && (text[count] & 0xFC00) == 0xDC00)
                --count; // readers decode each piece by itself
            ShrAppendAll(m_records.back(), kIsWide, ShrBytesOf(text.substr(0, count)));
            text.remove_prefix(count);
            if (text.empty())
                return;
        }
    }

    std::unordered_map<std::u16string, u32> m_numbers;
    // Eight bytes are kept free in front for the two counts that writeTo overwrites.
    std::vector<std::string> m_records = {std::string(2 * sizeof(u32), '\0')};
    u32 m_uses = 0;
};

// One sheet, and before it in the stream the globals that describe it. The two generations differ
// in field widths and in texts: BIFF8 cells hold a number into m_strings, BIFF5 cells the encoded
// text itself.
class Workbook {
public:
    Workbook(ShrExportJob& job, bool isBiff8) : m_job(job), m_isBiff8(isBiff8) {}

    bool write() {
        const std::string cells = sheet(); // first: it gathers the shared strings
        ShrStorage root(ShrStorageForm::compound);
        root.createStream(m_isBiff8 ? u"Workbook" : u"Book", globals() + cells);
        return ShrSaveStorage(root, m_job.options.file);
    }

private:
    // Own formats start at 164, because entry 0 of kShrCellFormats uses number format 0 and needs
    // no record.
    static constexpr u16 kFirstCellStyle = 15, kFirstOwnFormat = 163, kUnicodePage = 1200;

    std::string begin(u16 part) const {
        constexpr u16 kBuild = 0x0DBB, kYear = 1996;
        std::string bytes;
        if (m_isBiff8)
            ShrAppendRecord(bytes, kBegin, u16(0x0600), part, kBuild, kYear, u32(0), u32(6));
        else
            ShrAppendRecord(bytes, kBegin, u16(0x0500), part, kBuild, kYear);
        return bytes;
    }

    // Of plain letters, behind a count of the given width.
    template <typename Count>
    std::string name(std::string_view text) const {
        std::string bytes;
        // BIFF8 wants a byte here that says how the characters are stored; 0 means one byte each.
        // "Arial" with a one-byte count becomes 7 bytes there and 6 in BIFF5.
        ShrAppendAll(bytes, Count(text.size()), std::string(m_isBiff8, '\0'), text);
        return bytes;
    }

    void addStyle(std::string& bytes, u16 numberFormat, bool isForCells) const {
        constexpr u16 kLockedCell = 0x0001, kLockedStyle = 0xFFF5, kUsualColors = 0x20C0;
        constexpr u8 kAlignBottom = 0x20;
        const u16 kind = isForCells ? kLockedCell : kLockedStyle;
        const u8 ownParts = numberFormat ? 0x04 : 0;
        // The types of the arguments set the layout: 20 bytes in BIFF8, 16 in BIFF5.
        if (m_isBiff8)
            ShrAppendRecord(bytes, kCellStyle, u16(0), numberFormat, kind, kAlignBottom, u16(0), ownParts, uint64_t(0),
                            kUsualColors);
        else
            ShrAppendRecord(bytes, kCellStyle, u16(0), numberFormat, kind, kAlignBottom, ownParts, u32(kUsualColors),
                            u32(0));
    }

    void addStyles(std::string& bytes) const {
        constexpr u16 kFonts = 4, kTenPoints = 200, kTextColor = 0x7FFF, kNormalWeight = 400, kBuiltIn = 0x8000;
        for (int font = 0; font < kFonts; ++font)
            ShrAppendRecord(bytes, kFont, kTenPoints, u16(0), kTextColor, kNormalWeight, u16(0), u32(0),
                            name<u8>("Arial"));
        for (u16 format = 1; format < std::size(kShrCellFormats); ++format)
            ShrAppendRecord(bytes, kNumberFormat, u16(kFirstOwnFormat + format),
                            m_isBiff8 ? name<u16>(kShrCellFormats[format]) : name<u8>(kShrCellFormats[format]));
        // Cells name a style by its place in this list, so exactly kFirstCellStyle entries must
        // come before those for cells. Format 2 then has style 17 and number format 165.
        for (int style = 0; style < kFirstCellStyle; ++style)
            addStyle(bytes, 0, false);
        for (u16 format = 0; format < std::size(kShrCellFormats); ++format)
            addStyle(bytes, format ? kFirstOwnFormat + format : 0, true);
        ShrAppendRecord(bytes, kNamedStyle, kBuiltIn, u8(0), u8(0xFF));
    }

    std::string globals() {
        constexpr u16 kShowsBarsAndTabs = 0x38;
        std::string bytes = begin(kWorkbookPart);
        ShrAppendRecord(bytes, kCodePage, m_isBiff8 ? kUnicodePage : u16(m_codePage));
        ShrAppendRecord(bytes, kWindow, u32(0), u16(0x4000), u16(0x2000), kShowsBarsAndTabs, u32(0), u16(1), u16(600));
        addStyles(bytes);
        // The entry's first field, behind the type and length of the record; it holds 0 until the
        // sheet's place is known.
        const size_t sheetPosition = bytes.size() + 2 * sizeof(u16);
        ShrAppendRecord(bytes, kSheetEntry, u32(0), u16(0), name<u8>("Sheet1"));
        // sheet() must have run by now, or the table would lack its texts.
        if (m_isBiff8)
            m_strings.writeTo(bytes);
        ShrAppendRecord(bytes, kEnd);
        // write() appends the sheet directly, so it begins where the globals end.
        ShrOverwrite(bytes, sheetPosition, u32(bytes.size()));
        return bytes;
    }

    // Null values never come here. What ShrCellNumberOf takes as a number is stored with the style
    // of its format, the rest as text in the first cell style.
    void addCell(std::string& bytes, u16 line, u16 column, const RFValueView& value) {
        m_job.noteNumber(value);
        if (const std::optional<ShrCellNumber> number = ShrCellNumberOf(value))
            return ShrAppendRecord(bytes, kNumber, line, column, u16(kFirstCellStyle + int(number->format)),
                                   number->value);
        const std::u16string text = ShrValueText(value);
        if (m_isBiff8)
            return ShrAppendRecord(bytes, kSharedLabel, line, column, kFirstCellStyle,
                                   m_strings.add(m_job.cut(text, kLongestString)));
        const std::string label = m_job.encoded(text, m_codePage, kLongestLabel);
        ShrAppendRecord(bytes, kLabel, line, column, kFirstCellStyle, u16(label.size()), label);
    }

    std::string sheet() {
        constexpr u16 kSelectedWithGrid = 0x06B6;
        std::string bytes = begin(kSheetPart);
        // Widths are in 1/256 of a character, with 255 added: 10 characters give 2,815.
        for (int column = 0; column < m_job.columnCount(); ++column)
            ShrAppendRecord(bytes, kColumnInfo, u16(column), u16(column),
                            u16(m_job.columnWidth(column) * kUnitsPerCharacter + kUnitsPerCharacter - 1),
                            kFirstCellStyle, u32(0));
        if (m_isBiff8)
            ShrAppendRecord(bytes, kDimensions, u32(0), u32(m_job.lineCount()), u16(0), u16(m_job.columnCount()),
                            u16(0));
        else
            ShrAppendRecord(bytes, kDimensions, u16(0), u16(m_job.lineCount()), u16(0), u16(m_job.columnCount()),
                            u16(0));
        m_job.forEachCell([&](int line, int column, const RFValueView& value) {
            if (!value.isNull())
                addCell(bytes, u16(line), u16(column), value);
        });
        ShrAppendRecord(bytes, kSheetWindow, kSelectedWithGrid, u32(0), u32(m_isBiff8 ? 64 : 0),
                        std::string(m_isBiff8 ? 8 : 0, '\0'));
        ShrAppendRecord(bytes, kEnd);
        return bytes;
    }

    ShrExportJob& m_job;
    const bool m_isBiff8;
    // Read once, so that the labels and the code page record agree.
    const int m_codePage = ShrUserCodePage();
    SharedStrings m_strings;
};

} // namespace

// Builds the whole file as one run of records, with the headings put in framed cells ahead of the
// data.
bool ShrWriteBiff2(ShrExportJob& job) {
    constexpr u8 kPlain = 0, kCentredInFrame = 0x7A;
    std::string bytes;
    const auto addLabel = [&](int line, int column, u8 look, std::u16string_view text) {
        const std::string label = job.encoded(text, kUserCodePage, kLongestLabel);
        ShrAppendRecord(bytes, kLabel2, u16(line), u16(column), u16(0), look, u8(label.size()), label);
    };
    ShrAppendRecord(bytes, kBegin2, u16(2), kSheetPart);
    ShrAppendRecord(bytes, kDimensions2, u16(0), u16(job.lineCount()), u16(0), u16(job.columnCount()));
    for (int column = 0; column < job.columnCount(); ++column) {
        ShrAppendRecord(bytes, kColumnWidth2, u8(column), u8(column),
                        u16(job.columnWidth(column) * kUnitsPerCharacter));
        if (job.options.hasHeadings)
            addLabel(0, column, kCentredInFrame, job.source.columns[size_t(column)].name);
    }
    job.forEachCell([&](int line, int column, const RFValueView& value) {
        if (value.isNull() || (line == 0 && job.options.hasHeadings))
            return;
        if (rfIsNumeric(value.type))
            ShrAppendRecord(bytes, kNumber2, u16(line), u16(column), u16(0), kPlain, value.asNumber());
        else
            addLabel(line, column, kPlain, ShrValueText(value, job.options.decimalPoint));
    });
    ShrAppendRecord(bytes, kEnd);
    return cvReplaceFile(job.options.file, std::as_bytes(std::span(bytes)));
}

bool ShrWriteBiff5(ShrExportJob& job) {
    return Workbook(job, false).write();
}

bool ShrWriteBiff8(ShrExportJob& job) {
    return Workbook(job, true).write();
}
