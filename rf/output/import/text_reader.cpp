// Lines of fields with tabs, commas or semicolons between them. A field that begins with a double quote runs to the
// next one that is not doubled, across separators and line ends.
#include "rf/output/import/readers.h"

#include "platform/files.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/import.h"
#include "rf/output/import/long_text.h"
#include "runtime/log.h"
#include "runtime/text/characters.h"
#include "runtime/text/text.h"

namespace {

// Keeps the whole source in m_text and takes fields from its front, so there is no way back to an
// earlier row. If headings reorder the columns, m_isLeftOut tells ReadField which fields to pass
// over and m_nextColumns tells NextColumn where the remaining ones go; the two must agree.
class RFImportDataTXT final : public RFImportData {
public:
    using RFImportData::RFImportData;

    int NextRow() override {
        // Unread fields are read rather than searched for a line end, since a quoted field may
        // contain line ends.
        while (!m_text.isAtLineEnd())
            readNext();
        // Takes one line end at most, be it CR, LF or both, so that a blank line remains a row of
        // its own.
        m_text.accept(u'\r');
        m_text.accept(u'\n');
        m_fieldsRead = 0;
        // Once rows are known to follow a run of blank lines, the run is not searched again for
        // each of them. Reading a field resets this.
        m_hasMoreRows = m_hasMoreRows || hasRowsLeft();
        return m_hasMoreRows && m_text.has(1) ? 0 : kEndOfData;
    }

    int NextColumn(int column) override {
        return m_nextColumns.empty() ? RFImportData::NextColumn(column) : m_nextColumns[size_t(column)];
    }

    RFImportField ReadField() override {
        RFImportField field = readNext();
        // With the second of three fields left out, the second call reads that field, drops it and
        // returns the third. Fields beyond the headings are not dropped here.
        while (field.result == 0 && m_fieldsRead < m_isLeftOut.size() && m_isLeftOut[m_fieldsRead++])
            field = readNext();
        return field;
    }

private:
    RFImportField readNext() {
        if (m_text.isAtLineEnd())
            return {RFImportField::kEndOfRow};
        m_hasMoreRows = false;
        if (!m_text.accept(u'"'))
            return {0, takeField()};
        m_unquoted.clear();
        // A quote followed by another one is taken as a single character, so "a""b" gives a"b.
        // Without a closing quote, the field runs to the end of the text.
        while (m_text.has(1) && (!m_text.accept(u'"') || m_text.isAt(u'"')))
            m_unquoted += m_text.take(1);
        takeField(); // what stands behind the closing quote does not count
        return {0, m_unquoted};
    }

    int openSource() override {
        if (settings.source == RFImportSettings::Source::none)
            return RF_IMPORT_BAD_REQUEST;
        if (settings.source == RFImportSettings::Source::file) {
            std::optional<std::string> bytes = cvReadFile(settings.text);
            // An empty file is reported like one that cannot be read.
            if (!bytes || bytes->empty())
                return RF_IMPORT_NO_TEXT;
            m_text = RFLongText(ShrTextPieces(std::move(*bytes)));
            return 0;
        }
        std::optional<std::u16string> text = rfImportReadText(settings);
        if (!text)
            return RF_IMPORT_NO_TEXT;
        m_text = RFLongText(std::move(*text));
        return 0;
    }

    int SkipToStartRow() override {
        // The separator must be known before the headings are read, as they are split by it.
        if (settings.flags & RF_IMPORT_CSV)
            m_separator = rfSeparatorOf(m_text.beginning(), *settings.region);
        // Headings are looked at only if exactly one line is skipped and the first field belongs
        // to the first column. Otherwise their positions would not line up with the table.
        if (settings.startRow == 2 && settings.startColumn == 1 && settings.firstTarget == 1 && settings.instance)
            readHeadings(settings.instance->columns->owner());
        const int result = RFImportData::SkipToStartRow();
        // A single line end, or nothing at all, is no row.
        return result == 0 && !m_text.has(2) && m_text.isAtLineEnd() ? kEndOfData : result;
    }

    // Fields go by position, unless a heading is the name of a column that stands elsewhere. Then all go where their
    // headings say, and those that name no column are left out.
    void readHeadings(const RFColumnTable& table) {
        const auto mayBeFilled = [&](int column) {
            return column < table.count() && rfIsImportable(table.columns[size_t(column)]);
        };
        std::vector<int> named; // by field; 0: none
        std::u16string strangers, surplus;
        bool isInOrder = true, namesAny = false;
        int inPlace = 0;
        for (RFImportField field = readNext(); field.result == 0; field = readNext()) {
            // Moves on to the column that this field would fill by position. If columns 1 and 3
            // can be filled but 2 cannot, the second field belongs to 3.
            do
                ++inPlace;
            while (inPlace < table.count() && !mayBeFilled(inPlace));
            const std::u16string heading(ShrTrim(field.text));
            const int column = table.numberOf(heading);
            named.push_back(column > 0 && mayBeFilled(column) ? column : 0);
            if (named.back() == 0) {
                std::u16string& list = inPlace < table.count() ? strangers : surplus;
                list.append(list.empty() ? u"\"" : u", \"").append(heading).append(u"\"");
                continue;
            }
            // Two headings for one column are ambiguous. Nothing has been set yet, so all fields
            // go by position.
            if (std::ranges::count(named, column) > 1)
                return;
            namesAny = true;
            // Only headings that name a column can break the order. A strange one keeps its field
            // in place as long as the others are in theirs.
            isInOrder &= column == inPlace;
        }
        const auto tell = [](const std::u16string& headings, const char16_t* fate) {
            if (!headings.empty())
                ShrLog(ShrLogSeverity::warning, u"The report has no column " + headings + u": these values " + fate);
        };
        if (namesAny) { // other headings are for people
            tell(strangers, isInOrder ? u"go to the column in their place." : u"are left out.");
            tell(surplus, u"are left out.");
        }
        if (isInOrder)
            return;
        // Builds a chain that starts at entry 0. Fields named 2, none and 1 give entry 0 the value
        // 2 and entry 2 the value 1, while entry 1 still ends the row; the middle field is left
        // out.
        m_nextColumns.assign(table.columns.size(), kNextRowBegins);
        int last = 0;
        for (const int column : named) {
            m_isLeftOut.push_back(column == 0);
            if (column != 0)
                last = m_nextColumns[size_t(last)] = column;
        }
    }

    // Blank lines at the end are no rows, unless each row has a single field, which may be empty.
    bool hasRowsLeft() {
        size_t lineEnds = 0;
        // Looks ahead without taking anything. If only line ends remain, the count reaches the end
        // of the text and there are no more rows.
        while (settings.endColumn > settings.startColumn && m_text.has(lineEnds + 1) &&
               RFLongText::isLineEnd(m_text[lineEnds]))
            ++lineEnds;
        return m_text.has(lineEnds + 1);
    }

    std::u16string_view takeField() {
        size_t count = 0;
        // Stops before a line end but takes the separator, so the line end is left for NextRow.
        // After a separator at the end of a line, the next read reports the end of the row, not an
        // empty field.
        while (m_text.has(count + 1) && m_text[count] != m_separator && !RFLongText::isLineEnd(m_text[count]))
            ++count;
        const std::u16string_view field = m_text.take(count);
        m_text.accept(m_separator);
        return field;
    }

    char16_t m_separator = u'\t';
    std::vector<int> m_nextColumns; // by column, as the headings name them
    std::vector<bool> m_isLeftOut;  // by field
    size_t m_fieldsRead = 0;        // of the row
    bool m_hasMoreRows = false;     // behind blank lines
    RFLongText m_text;
    std::u16string m_unquoted;
};

} // namespace

char16_t rfSeparatorOf(std::u16string_view text, const ShrRegion& region) {
    int commas = 0, semicolons = 0;
    bool isQuoted = false;
    // Only the first line counts, but a line end within quotes does not end it.
    for (size_t i = 0; i < text.size() && (isQuoted || (text[i] != u'\r' && text[i] != u'\n')); ++i) {
        // With a decimal comma, a comma between two digits is part of a number: "1,5;2,5" counts
        // no commas and one semicolon.
        const bool isInNumber = region.decimalPoint == u',' && i > 0 && ShrIsDigit(text[i - 1]) &&
                                i + 1 < text.size() && ShrIsDigit(text[i + 1]);
        // A doubled quote switches twice and so changes nothing.
        isQuoted = isQuoted != (text[i] == u'"');
        commas += !isQuoted && text[i] == u',' && !isInNumber;
        semicolons += !isQuoted && text[i] == u';';
    }
    // A tie goes to the comma, also when the line has neither.
    return semicolons > commas ? u';' : u',';
}

std::unique_ptr<RFImportData> rfMakeTextReader(RFImportSettings settings) {
    return std::make_unique<RFImportDataTXT>(std::move(settings));
}
