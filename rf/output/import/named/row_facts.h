// What a file shows, whatever it means: collected while its rows are read, and finished behind the last one. Then it
// changes no more.
#pragma once

#include "rf/data/database/told_columns.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/named/field_facts.h"
#include "rf/output/import/named/file_sums.h"

#include <set>

bool rfNamesSum(std::u16string_view text); // "Total", "Summe:"

class RFRowFacts {
public:
    struct Field {
        static constexpr size_t kUnread = SIZE_MAX; // a document tells its name alone
        size_t number;
        int column;          // of the report; 0 when the field is left out
        std::u16string name; // as the select calls the column, or else the file
        std::optional<RFSelectAnswer> answer = {};
        bool isRight() const { return answer && answer->isRight; } // by a plus
        bool goesOn() const { return answer && answer->goesOn(); }
        // The select tells what went out: "amount -" only says that lines without an amount are no rows.
        bool hasSides() const {
            return answer && (answer->isRight || (!answer->parts.empty() && !answer->parts[0].text.empty()));
        }
    };
    // The amounts come first among the numbers.
    struct Fields {
        std::vector<Field> numbers, texts, leftOut;
        std::vector<Field> keyNumbers;
        std::vector<int> empty; // columns that no field fits
        size_t amounts = 0;
        uint64_t keys = 0;              // a bit for each field; also for the numbers that a line begins with
        uint64_t sides = 0;             // the fields of an amount that has two, as the select says
        bool areWhole = false;          // and may be something else
        int emptyAmount = 0;            // a column of numbers that no field fits
        bool isEmptyForCertain = false; // it is for amounts, and no other one has any
    };
    RFRowFacts(RFRowframe& report, const RFNamedRows& rows, Fields fields);

    void addRow(int row);          // where the file is now
    void addLeftOut(bool isNamed); // a line that is no row stands here
    void finish(bool isText, std::vector<std::u16string> strangers);

    const RFFileAmounts& amounts() const { return m_amounts; }
    const RFDecimal& sum(size_t amount) const { return m_sums[amount]; }
    size_t amountCount() const { return m_fields.amounts; }
    const Field& amount(size_t number) const { return m_fields.numbers[number]; }
    bool isMoney(size_t amount) const;
    std::vector<std::u16string> currenciesLeftOut() const; // "Currency has EUR and USD"
    std::vector<std::u16string> emptyColumns() const;      // that nothing is called like

protected:
    struct LeftOut {
        std::vector<std::u16string> words;
        std::vector<uint8_t> byRow; // the number of the word, from 1
        bool isRead = true;         // until it has too many words
        bool areDays = true, areTimes = true, isEmpty = true;
        bool hasNumbers = false;
        int64_t read(std::u16string_view text);
        void readClock(std::u16string_view text);
        std::u16string_view wordAt(size_t row) const { // empty for none, and a number
            return byRow[row] == 0 ? std::u16string_view() : words[byRow[row] - 1];
        }
        bool isNumber() const { return isRead && hasNumbers && words.empty(); }
        bool areSides() const; // IN and OUT, or one of them
    };
    using Named = RFFileSums::Named;
    static constexpr uint64_t kAll = ~uint64_t(0);

    // The columns
    const RFColumnDef& columnOf(int column) const { return m_table.columns[size_t(column)]; }
    std::u16string storedName(int column) const { return rfStoredName(columnOf(column)); }
    bool isKey(int column) const { return columnOf(column).flags.has(RFColumnFlag::key); }

    bool staysEmpty(int column) const; // neither a key nor the database's to fill
    // "Order date" and "Delivery date", where the table has a date.
    std::vector<std::u16string> fieldsLike(int column) const;

    // The file
    bool isWrittenByHand() const { return m_isWrittenByHand; }
    // Numbers, and behind them the fields that are left out.
    const Field& fieldOf(size_t number) const {
        const size_t count = m_fields.numbers.size();
        return number < count ? m_fields.numbers[number] : m_fields.leftOut[number - count];
    }
    bool isDay(const Field& field) const;
    bool hasHeadings() const;

    // A row
    static uint64_t filledOf(const RFNamedRows& rows);
    static bool isNumbered(std::u16string_view text);
    static bool isFilled(uint64_t filled, const Field& field) {
        return (~filled & RFFileAmounts::bitOf(field.number)) == 0;
    }
    RFValueView itemAt(size_t row, const Field& field) const;
    std::u16string_view textAt(size_t row, const Field& field) const;
    Named nameOf(size_t row) const;
    bool isCalledSum(size_t row) const;
    bool isRightLine(size_t row) const;
    bool isRecord(size_t row) const;
    bool hasAmount(size_t row) const;
    bool isAlone(size_t row) const;
    bool lacksBeginning(size_t row) const;
    bool lacksDay(size_t row) const;
    bool isBeginningAbove(size_t row) const;
    bool hasAll(size_t row) const;         // that records have
    bool isLikeLeftOut(size_t row) const { // as the sum of somebody who is new today
        return !hasAll(row) && m_leftOutByName.contains(m_amounts.filled(row));
    }
    bool isOdd(size_t row) const;
    std::array<uint64_t, 3> filledBy(const std::set<size_t>& lines) const;
    const Field* lackingOf(uint64_t filled, uint64_t ofOthers) const; // what the others have; or null
    const Field* lackingOf(const std::set<size_t>& lines) const {     // of all of them
        const std::array<uint64_t, 3> filled = filledBy(lines);
        return lackingOf(filled[1], filled[2]);
    }

    // A number, or an amount
    bool hasSigns(size_t number) const {
        return m_amounts.hasAny(number, [](int64_t amount) { return amount < 0; });
    }
    bool hasNone(size_t number) const {
        return !m_amounts.hasAny(number, [](int64_t amount) { return amount != 0; });
    }
    bool hasFractions(size_t number) const {
        return m_amounts.hasAny(number, [](int64_t amount) { return amount % RFFileAmounts::kOne != 0; });
    }

    RFRowframe& m_report;
    const RFColumnTable& m_table;
    const RFNamedRows& m_rows; // the last one
    Fields m_fields;
    std::vector<std::u16string> m_strangers; // names of fields without a column, and of parts of a document
    mutable RFToldColumns m_emptyColumns;
    std::u16string m_otherKind;     // the place of a record that has nothing but a key
    bool m_hasKnownKind = false;    // others have more
    const Field* m_first = nullptr; // of the texts and days, in the file
    std::set<int> m_days;           // columns
    std::vector<LeftOut> m_leftOut;
    std::map<size_t, std::vector<std::u16string>>
        m_placesLeftOut;                // of lines with a number there, and no amount; blank where it is alone
    std::set<uint64_t> m_leftOutByName; // the fields that such lines fill: sums, or headings
    std::optional<size_t> m_belowBlank; // the first row below a blank line that has no digit
    size_t m_end = 0;                   // the first row below the last blank line, or none
    uint64_t m_ofRecords = kAll;        // the fields that each record fills
    RFFileAmounts m_amounts;            // numbers, and behind them the fields that are left out
    std::u16string m_unit;              // "line"
    int m_firstRow = -1;

private:
    bool isBeside(size_t row, std::u16string_view state) const;
    bool isNameWrittenOnce() const;
    bool hasBothSides(size_t row) const;

    std::vector<std::pair<const Field*, std::u16string>> m_right; // names of lines that the select says to be rows
    uint64_t m_stamps = kAll; // the fields that have a time with seconds, or a long code, in each row
    bool m_isText = false, m_isWrittenByHand = false;
    bool m_haveOneSide = false;   // most records, of an amount that has two
    bool m_isWrittenOnce = false; // the name of a person stands above merged cells
    std::vector<RFDecimal> m_sums = std::vector<RFDecimal>(m_fields.amounts);
    std::vector<int64_t> m_units; // of the last row
};
