// dBASE II and III. Fields have a fixed width, so the rows are measured before they are written.
#include "platform/files.h"
#include "runtime/export/dbase_format.h"
#include "runtime/export/writers.h"
#include "runtime/storage/bytes.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <numeric>

namespace {

// Turns a table into a dBASE II or III file in two passes over its rows. The constructor declares
// one field for each column and widens it to the longest text that the rows bring. Then write()
// puts out the header, which states these widths, and walks the rows again to fill each text up to
// its field. Both passes get their texts from textOf(), so what was measured is what is written,
// and the source has to give the same rows twice.
constexpr size_t kLongestName = 10, kLongestText = 254, kDateWidth = 8;

// For a number, width covers wholeDigits, the point and decimals together, and widen() keeps it
// so. Widths count bytes of the encoded text.
struct Field {
    std::string name;
    char type = 'C';
    size_t width = 1;
    size_t decimals = 0;
    size_t wholeDigits = 1; // with the sign
};

// Replaces what is neither a letter nor a digit by "_" and puts "F" before a name that does not
// begin with a letter: "2nd qty" becomes "F2ND_QTY", an empty name "F". The length is left to
// madeUnique().
std::u16string fieldName(std::u16string_view name) {
    std::u16string plain;
    for (char16_t c : name)
        plain += ShrIsLetter(c) || ShrIsDigit(c) ? ShrUpper(c) : u'_';
    return !plain.empty() && ShrIsLetter(plain[0]) ? plain : u"F" + plain;
}

// Cuts as well as fills: a text longer than the width loses its end.
std::string padded(std::string text, size_t width, char filler) {
    text.resize(width, filler);
    return text;
}

class Writer {
public:
    Writer(ShrExportJob& job, char version) : m_job(job), m_version(version), m_codePage(job.codePage()) {
        declareFields();
        job.forEachRow([&](ShrExportJob::Line values) {
            for (size_t i = 0; i < values.size(); ++i)
                widen(m_fields[i], textOf(m_fields[i], values[i]));
        });
    }

    bool write() {
        // The limit counts the byte in front of the fields too, as recordLength() does.
        const size_t longestRecord = m_version == dbase::kVersion2 ? 1000 : INT16_MAX;
        // Widths are final once the constructor is done, so a table that is too wide is refused
        // before the output file is set up.
        if (recordLength() > longestRecord)
            return m_job.refuse(u"a file of this type holds at most " + ShrIntegerText(int64_t(longestRecord)) +
                                u" bytes in a row");
        CVOutputFile file(m_job.options.file);
        if (!file.write(m_version == dbase::kVersion2 ? header2() : header3()))
            return false;
        std::string record;
        m_job.forEachRow([&](ShrExportJob::Line values) {
            // The first byte of a record is its mark: a blank for a valid one, kDeleted for a
            // deleted one.
            record = ' ';
            for (size_t i = 0; i < values.size(); ++i)
                record += filled(m_fields[i], textOf(m_fields[i], values[i]));
            file.write(record);
        });
        // The end mark comes behind the last record, and the file is committed only if that mark
        // could be written.
        return file.write(std::string(1, dbase::kEndOfFile)) && file.commit();
    }

private:
    void declareFields() {
        std::vector<std::u16string> names;
        for (const ShrExportColumn& column : m_job.source.columns)
            names.push_back(column.name);
        // Names are made for the whole table at once, since whether one needs a number depends on
        // the others.
        names = dbase::fieldNames(names);
        for (size_t i = 0; i < names.size(); ++i) {
            const ShrExportColumn& column = m_job.source.columns[i];
            Field& field = m_fields.emplace_back(Field{ShrToUtf8(names[i])});
            if (rfIsNumeric(column.type)) {
                field.type = 'N';
                field.decimals = column.type == RFValueType::decimal ? size_t(column.scale) : 0;
                // Reserves room for a zero with its decimals, even if there are no rows: a scale
                // of 2 gives 1 + 1 + 2 = 4 bytes, as for "0.00".
                widen(field, "0");
            } else if (m_version == dbase::kVersion2) {
                // Such a field stays of type C and one byte wide until the rows widen it.
                continue; // it knows no dates, and its records have no room to spare
            } else if (column.type == RFValueType::date) {
                field.type = 'D';
                field.width = kDateWidth;
            } else if (rfIsText(column.type)) {
                // A length of 0 means no limit and starts at 1 here. The declared length counts
                // characters but the width counts bytes, so the rows may still widen the field, up
                // to the limit in textOf().
                field.width = std::clamp<size_t>(size_t(column.length), 1, kLongestText);
            }
        }
    }

    std::string textOf(const Field& field, const RFValueView& value) {
        std::string text = m_job.encoded(ShrValueText(value), m_codePage, kLongestText);
        // A date is stored as eight digits: "2024-01-31" becomes "20240131", which is just
        // kDateWidth.
        if (field.type == 'D')
            std::erase(text, '-');
        return text;
    }

    // Tells numbers with plain digits from nulls, whose text is empty, and from those with an
    // exponent. The latter two have no decimals to line up and count with their whole length only.
    static bool isWrittenOut(const Field& field, const std::string& text) {
        return field.type == 'N' && !text.empty() && text.find('e') == text.npos;
    }

    static void widen(Field& field, const std::string& text) {
        field.width = std::max(field.width, text.size());
        if (!isWrittenOut(field, text))
            return;
        // Without a point the whole text counts as whole digits, and the inner min keeps the
        // subtraction for the decimals from going below 0.
        const size_t point = std::min(text.find('.'), text.size());
        field.wholeDigits = std::max(field.wholeDigits, point);
        field.decimals = std::max(field.decimals, text.size() - std::min(point + 1, text.size()));
        // Whole digits and decimals may come from different rows. "-12.5" needs 3 and 1, "1234"
        // needs 4 and 0; together they take 4 + 1 + 1 = 6 bytes, more than either text.
        field.width = std::max(field.width, field.wholeDigits + (field.decimals ? field.decimals + 1 : 0));
    }

    static std::string filled(const Field& field, std::string text) {
        if (field.type != 'N')
            return padded(std::move(text), field.width, ' ');
        // Gives the numbers of a field the same count of decimals. With one decimal and a width of
        // 6, "1234" becomes "1234.0" and "-12.5" becomes " -12.5". No digit is cut, as decimals is
        // the largest count that was measured.
        if (isWrittenOut(field, text) && field.decimals > 0) {
            if (text.find('.') == text.npos)
                text += '.';
            text.resize(text.find('.') + 1 + field.decimals, '0');
        }
        // The width must not be less than the text, or this unsigned difference wraps round.
        // Measuring the same texts beforehand ensures it.
        return std::string(field.width - text.size(), ' ') + text;
    }

    size_t recordLength() const {
        size_t length = 1;
        for (const Field& field : m_fields)
            length += field.width;
        return length;
    }

    std::string header2() const {
        // Eight bytes in front, 32 fields of 16 bytes and the end mark: 8 + 512 + 1 = 521. The
        // header has this size however few fields there are, so the records begin at a fixed
        // place.
        constexpr size_t kSize = 521;
        const RFDateTime today = RFDateTime::now();
        std::string bytes;
        ShrAppendAll(bytes, m_version, uint16_t(m_job.source.rowCount()), uint8_t(today.month + 1), today.day,
                     uint8_t(today.year() % 100), uint16_t(recordLength()));
        for (const Field& field : m_fields)
            ShrAppendAll(bytes, padded(field.name, kLongestName + 1, '\0'), field.type, uint8_t(field.width),
                         uint16_t(0), uint8_t(field.decimals));
        return padded(bytes + dbase::kEndOfFields, kSize, '\0');
    }

    std::string header3() const {
        constexpr size_t kEntry = 32;
        const RFDateTime today = RFDateTime::now();
        // Takes the first entry for the page, so 1252 gives 0x03 and not 0x57. A page that the
        // table lacks is written as 0.
        const auto named = std::ranges::find(dbase::kCodePages, m_codePage, &std::pair<uint8_t, int>::second);
        std::string bytes;
        // The part before the fields is as long as one entry, hence the 1 added to their number:
        // three fields make 32 * 4 + 1 = 129 bytes with the end mark. The 17 zeros bring the code
        // page's mark to byte 29.
        ShrAppendAll(bytes, m_version, uint8_t(today.yearSince1900), uint8_t(today.month + 1), today.day,
                     uint32_t(m_job.source.rowCount()), uint16_t(kEntry * (m_fields.size() + 1) + 1),
                     uint16_t(recordLength()), std::string(17, '\0'),
                     uint8_t(named == std::end(dbase::kCodePages) ? 0 : named->first), uint16_t(0));
        for (const Field& field : m_fields)
            ShrAppendAll(bytes, padded(field.name, kLongestName + 1, '\0'), field.type, uint32_t(0),
                         uint8_t(field.width), uint8_t(field.decimals), std::string(14, '\0'));
        return bytes + dbase::kEndOfFields;
    }

    ShrExportJob& m_job;
    const char m_version;
    const int m_codePage;
    // In the order of the columns: a value finds its field by index.
    std::vector<Field> m_fields;
};

} // namespace

// Hands out numbers in the order of the sorted original names, then puts each result back at its
// column. "Qty a" sorts before "Qty_a", so they become "QTY_A" and "QTY_A_2" whichever column
// stands first. Identical names keep the order of their columns.
std::vector<std::u16string> dbase::fieldNames(const std::vector<std::u16string>& names) {
    std::vector<size_t> order(names.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t index) { return std::u16string_view(names[index]); });
    std::vector<std::u16string> sorted, inPlace(names.size());
    for (const size_t index : order)
        sorted.push_back(fieldName(names[index]));
    sorted = ShrExportJob::madeUnique(std::move(sorted), kLongestName);
    for (size_t i = 0; i < order.size(); ++i)
        inPlace[order[i]] = sorted[i];
    return inPlace;
}

bool ShrWriteDbase2(ShrExportJob& job) {
    return Writer(job, dbase::kVersion2).write();
}

bool ShrWriteDbase3(ShrExportJob& job) {
    return Writer(job, dbase::kVersion3).write();
}
