// dBASE II and III files. Nothing that a header says is believed before it is checked.
#include "platform/files.h"
#include "rf/output/import/readers.h"
#include "runtime/export/dbase_format.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <vector>

namespace {

// Both versions keep the type of a field in byte 11 of its entry, behind the name.
constexpr size_t kTypeAt = 11, kDateWidth = 8;

// openSource reads the whole file, fills m_fields from the header and goes on to the first record.
// After that NextRow moves from record to record, and ReadField cuts one field after another out
// of it.
class RFImportDataDBF final : public RFImportData {
public:
    using RFImportData::RFImportData;

    bool hasPlainNumbers() const override { return true; }

    int NextRow() override {
        do {
            if (m_rest.left() == 0 || (m_rest.left() == 1 && m_bytes.back() == dbase::kEndOfFile))
                return kEndOfData;
            // openSource has made sure that a record has at least one byte, so an empty one means
            // that the file ends in the middle of a record.
            m_record = m_rest.take(size_t(m_recordLength));
            if (m_record.empty())
                return RF_IMPORT_DAMAGED;
        } while (m_record[0] == dbase::kDeleted);
        m_nextField = 0;
        return 0;
    }

    // Behind the last field there are empty ones.
    RFImportField ReadField() override {
        if (m_nextField == m_fields.size())
            return {};
        const Field& field = m_fields[m_nextField++];
        const std::string_view bytes = m_record.substr(field.offset, field.width);
        m_text = field.type == 'D' ? dateText(bytes) : plainText(field.type, bytes);
        const bool isForeign = std::ranges::any_of(bytes, [](char c) { return uint8_t(c) > 0x7F; });
        // Keeps the first text whose encoding is uncertain: it has bytes above 0x7F, the header
        // names no code page, and the text written as UTF-8 does not give these bytes again. Not
        // compared for equality, as plainText cuts blanks off the end.
        if (isForeign && !m_codePage && m_doubtfulText.empty() && !bytes.starts_with(ShrToUtf8(m_text)))
            m_doubtfulText = m_text;
        return {0, m_text};
    }

    std::u16string_view doubtfulText() const override { return m_doubtfulText; }

    // Fields of a type that plainText does not read are listed too, with false; their values stay
    // empty.
    std::vector<NamedField> fields() const override {
        std::vector<NamedField> named;
        for (const Field& field : m_fields)
            named.push_back({plainText('C', field.name), field.type == 'D' || isPlain(field.type)});
        return named;
    }

private:
    struct Field {
        std::string name;
        char type;
        size_t offset, width;
    };

    static bool isPlain(char type) { return std::string_view("CLNF").find(type) != std::string_view::npos; }

    int openSource() override {
        std::optional<std::string> bytes = cvReadFile(settings.text);
        if (!bytes)
            return RF_IMPORT_NO_DBASE_FILE;
        // m_rest and m_record look into m_bytes, which must not change from here on.
        m_bytes = std::move(*bytes);
        m_rest = ShrByteReader(m_bytes);
        if (m_bytes.empty())
            return RF_IMPORT_DAMAGED;
        if (m_bytes[0] == dbase::kVersion2)
            readHeader2();
        else if (m_bytes[0] == dbase::kVersion3 || m_bytes[0] == dbase::kVersion3WithMemo)
            readHeader3();
        else
            return RF_IMPORT_NOT_DBASE;
        // dateText cuts its parts at 0, 4 and 6, and substr throws when it starts behind the end.
        const bool hasShortDate = std::ranges::any_of(
            m_fields, [](const Field& field) { return field.type == 'D' && field.width < kDateWidth; });
        // With the last field inside the record, ReadField can cut out any field without a check
        // of its own.
        if (!m_rest.isSound() || m_recordLength < 1 || fieldsEnd() > size_t(m_recordLength) || hasShortDate)
            return RF_IMPORT_DAMAGED;
        return NextRow();
    }

    // Byte 0 of a record marks deleted rows, so fields start at 1. Widths of 10 and 8 give the
    // offsets 1 and 11, and an end of 19.
    size_t fieldsEnd() const { return m_fields.empty() ? 1 : m_fields.back().offset + m_fields.back().width; }

    void addField(std::string_view name, char type, char width) {
        // A char may be signed: without the cast, a width of 200 would turn into a huge size.
        m_fields.push_back({std::string(name), type, fieldsEnd(), uint8_t(width)});
    }

    void readHeader2() {
        constexpr size_t kEntry = 16, kWidthAt = 12;
        m_rest.take(6);
        m_recordLength = m_rest.read<int16_t>();
        // The room for fields has a fixed size here. It is taken as a whole, so that m_rest stands
        // at the first record however few fields there are.
        std::string_view entries = m_rest.take(dbase::kFieldsOfVersion2 * kEntry + 1);
        for (; entries.size() > kEntry && entries[0] != dbase::kEndOfFields; entries.remove_prefix(kEntry))
            addField(entries.substr(0, kTypeAt), entries[kTypeAt], entries[kWidthAt]);
    }

    void readHeader3() {
        constexpr size_t kEntry = 32, kWidthAt = 16;
        m_rest.take(8);
        const size_t headerLength = m_rest.read<uint16_t>();
        m_recordLength = m_rest.read<int16_t>();
        m_rest.take(17);
        const uint8_t language = m_rest.read<uint8_t>();
        for (const auto& [known, codePage] : dbase::kCodePages)
            if (known == language)
                m_codePage = codePage;
        m_rest.take(2);
        // The first byte tells whether an entry or the end of the list follows. The rest of the
        // entry is therefore counted from 1, and its positions are one less.
        for (char first; (first = m_rest.read<char>()) != dbase::kEndOfFields && m_rest.isSound();)
            if (const std::string_view entry = m_rest.take(kEntry - 1); !entry.empty())
                addField(first + std::string(entry.substr(0, kTypeAt - 1)), entry[kTypeAt - 1], entry[kWidthAt - 1]);
        // Skips what the header has behind its fields. A length shorter than what was read already
        // asks for more bytes than there can be, which makes m_rest unsound and the file damaged.
        const size_t used = m_bytes.size() - m_rest.left();
        m_rest.take(headerLength >= used ? headerLength - used : SIZE_MAX);
    }

    // Blanks before a text belong to it.
    std::u16string plainText(char type, std::string_view bytes) const {
        if (!isPlain(type) || (type == 'L' && bytes == "?")) // nobody has answered yet
            return {};
        bytes = bytes.substr(0, bytes.find('\0'));
        bytes = bytes.substr(0, bytes.find_last_not_of(' ') + 1);
        const std::u16string text = m_codePage ? ShrMultiByteToWide(bytes, *m_codePage) : ShrDecodeText(bytes);
        return type == 'C' ? text : std::u16string(ShrTrim(text));
    }

    // In the order in which the region reads dates.
    std::u16string dateText(std::string_view bytes) const {
        // A blank month or day counts as the first: "2024" and four blanks are 2024/01/01.
        const auto part = [&](size_t at, size_t count) {
            return bytes.substr(at, count) == "  " ? u"01" : ShrMultiByteToWide(bytes.substr(at, count));
        };
        const std::u16string year = part(0, 4), month = part(4, 2), day = part(6, 2);
        if (ShrTrim(year).empty())
            return {};
        // The added m makes sure that a letter is found. With dd.MM.yyyy, 20240315 becomes
        // 15/03/2024.
        const std::u16string pattern = ShrLower(settings.region->shortDate) + u'm';
        const char16_t first = pattern[pattern.find_first_of(u"dmy")];
        return first == u'd'   ? day + u'/' + month + u'/' + year
               : first == u'y' ? year + u'/' + month + u'/' + day
                               : month + u'/' + day + u'/' + year;
    }

    std::string m_bytes;
    ShrByteReader m_rest{std::string_view()};
    std::vector<Field> m_fields;
    int m_recordLength = 0;
    std::optional<int> m_codePage; // when the file names one
    std::string_view m_record;
    size_t m_nextField = 0;
    std::u16string m_text, m_doubtfulText;
};

} // namespace

std::unique_ptr<RFImportData> rfMakeDbaseReader(RFImportSettings settings) {
    return std::make_unique<RFImportDataDBF>(std::move(settings));
}
