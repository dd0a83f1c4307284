// What the rows of a file show only together: sums and balances among them, and amounts without their signs. Nothing is
// decided here. Each is a doubt, with the select that answers it for the files to come as well.
// line_questions.cpp asks for lines that are no records, side_questions.cpp for signs.
#pragma once

#include "rf/output/import/import_doubts.h"
#include "rf/output/import/named/file_sums.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/select_answer.h"

#include <array>
#include <map>
#include <optional>
#include <set>

bool rfNamesSum(std::u16string_view text); // "Total", "Summe:"

class RFRowQuestions {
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
        bool hasSides() const { return answer && (answer->isRight || !answer->parts[0].text.empty()); }
    };
    // The amounts come first among the numbers.
    struct Fields {
        std::vector<Field> numbers, texts, leftOut;
        size_t amounts = 0;
        uint64_t keys = 0;              // a bit for each field; also for the numbers that a line begins with
        uint64_t sides = 0;             // the fields of an amount that has two, as the select says
        bool areWhole = false;          // and may be something else
        int emptyAmount = 0;            // a column of numbers that no field fits
        bool isEmptyForCertain = false; // it is for amounts, and no other one has any
    };
    RFRowQuestions(RFRowframe& report, Fields fields);

    void addRow(int row, const RFNamedRows& rows);
    void addLeftOut(const RFNamedRows& rows, bool isNamed); // a line that is no row stands here
    const RFFileAmounts& amounts() const { return m_amounts; }
    const RFDecimal& sum(size_t amount) const { return m_sums[amount]; }
    size_t amountCount() const { return m_fields.amounts; }
    const Field& amount(size_t number) const { return m_fields.numbers[number]; }
    bool isMoney(size_t amount) const;

    // For a line that was refused. Empty where it begins like records, with a day, a time or a number, unless it is
    // none for certain.
    std::u16string selectWithout(const RFNamedRows& rows, bool isNone = false) const;

    // What a program wrote is believed.
    // Its fields are many, or hold what nobody writes by hand.
    bool isOfProgram() const { return m_hasManyFields || (m_stamps != 0 && m_amounts.rows() > 0); }

    // Programs write no sums among their records, but for those that are called so.
    void askForRows(RFImportDoubts& doubts, bool isWrittenByHand);
    void askForLeftOut(RFImportDoubts& doubts) const;
    bool askForPair(RFImportDoubts& doubts) const;
    void askForSigns(RFImportDoubts& doubts) const;

private:
    struct LeftOut {
        std::vector<std::u16string> words;
        std::vector<uint8_t> byRow; // the number of the word, from 1
        bool isRead = true;         // until it has too many words
        bool hasNumbers = false;
        int64_t read(std::u16string_view text);
        bool isNumber() const { return isRead && hasNumbers && words.empty(); }
        bool areSides() const; // IN and OUT, or one of them
    };
    using Named = RFFileSums::Named;

    // Numbers, and behind them the fields that are left out.
    const Field& fieldOf(size_t number) const {
        const size_t count = m_fields.numbers.size();
        return number < count ? m_fields.numbers[number] : m_fields.leftOut[number - count];
    }
    RFValueView itemAt(size_t row, const Field& field) const;
    std::u16string_view textAt(size_t row, const Field& field) const;
    bool isDay(const Field& field) const;
    Named nameOf(size_t row) const;
    bool isCalledSum(size_t row) const;
    std::u16string numberOf(size_t row) const;
    using Names = std::map<const Field*, std::set<std::u16string>>; // of lines, by field
    static bool isShared(const Names& shared, const Field& field, const std::u16string& name) {
        const auto names = shared.find(&field);
        return names != shared.end() && names->second.contains(name);
    }
    Names sharedNamesOf(const std::set<size_t>& lines) const;
    const Field* nameFieldOf(size_t row, const Names& shared = {}) const; // or null
    std::u16string placeOf(size_t row, const Names& shared = {}) const;
    // With more parts in the name of the column. Empty where it would not be read like that.
    std::u16string nameWith(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const;
    std::u16string select(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const;
    bool isRightLine(size_t row) const;
    std::u16string ifRight(const Field& field) const;
    std::u16string ifLinesAreRight(const std::set<size_t>& lines) const;
    std::u16string leaveOutWithout(const Field& field) const;
    std::map<int, std::u16string> nameColumns(const std::set<size_t>& lines, const std::set<size_t>& rows) const;
    std::u16string selectNamed(const std::set<size_t>& lines, const std::set<size_t>& rows = {}) const;
    std::set<std::u16string> namesOf(const std::set<size_t>& lines, const Names& shared) const;
    std::u16string leaveOutNamed(const std::set<size_t>& lines, const std::set<size_t>& unsure = {}) const;
    std::array<uint64_t, 3> filledBy(const std::set<size_t>& lines) const;
    static bool isFilled(uint64_t filled, const Field& field) {
        return (~filled & RFFileAmounts::bitOf(field.number)) == 0;
    }
    const Field* lackingOf(uint64_t filled, uint64_t ofOthers) const; // what the others have; or null
    bool isRecord(size_t row) const { return m_records[row]; }
    bool isNameWrittenOnce() const;
    bool lacksBeginning(size_t row) const;
    bool lacksDay(size_t row) const;
    bool hasAmount(size_t row) const;
    bool isSentence(size_t row) const;
    bool isBeginningAbove(size_t row) const;
    bool hasHeadings() const;
    bool isAlone(size_t row) const;
    bool hasMoreSides(size_t row) const;
    bool isOdd(size_t row) const;
    void addNamesakes(std::set<size_t>& lines, const std::vector<bool>& counted) const;
    std::set<size_t> askForLines(RFImportDoubts& doubts, bool isWrittenByHand) const;
    void askForBalances(RFImportDoubts& doubts, const std::set<size_t>& known) const;
    void askForMerged(RFImportDoubts& doubts, const std::set<size_t>& known) const;
    bool isNamedByOthers(size_t line) const;
    RFFileAmounts::Course followPair(size_t one, size_t other) const;
    bool isPair(size_t one, size_t other) const;
    void askForSide(RFImportDoubts& doubts, size_t amount, size_t side) const;
    bool tellsSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const;
    bool hasSigns(size_t number) const {
        return m_amounts.hasAny(number, [](int64_t amount) { return amount < 0; });
    }
    bool hasBalance(size_t amount) const;
    bool hasNone(size_t number) const {
        return !m_amounts.hasAny(number, [](int64_t amount) { return amount != 0; });
    }
    bool hasFractions(size_t number) const {
        return m_amounts.hasAny(number, [](int64_t amount) { return amount % RFFileAmounts::kOne != 0; });
    }
    std::u16string selectSides(size_t amount, size_t side, const std::set<size_t>& out) const;
    std::u16string selectSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const;
    std::optional<bool> isNewestFirst() const;

    RFRowframe& m_report;
    const RFColumnTable& m_table;
    Fields m_fields;
    const Field* m_first = nullptr;                               // of the texts and days, in the file
    std::set<int> m_days;                                         // columns
    std::vector<bool> m_records;                                  // rows that begin with a number
    size_t m_numberedRows = 0, m_namedRows = 0;                   // that begin with one, or with any text
    std::vector<std::pair<const Field*, std::u16string>> m_right; // names of lines that the select says to be rows
    static constexpr uint64_t kAll = ~uint64_t(0);
    static constexpr size_t kManyFields = 13;
    uint64_t m_stamps = kAll; // the fields that have a time with seconds, or a long code, in each row
    bool m_hasManyFields = false;
    uint64_t m_ofRecords = kAll;          // the fields that each record fills
    std::array<size_t, 4> m_bySides = {}; // rows by how many of an amount's fields they fill
    mutable size_t m_longestName = 0;     // for a column, once it is known
    bool m_isBegunAbove = false;          // by a line that the select leaves out
    bool m_isWrittenOnce = false;         // the name of a person stands above merged cells
    bool m_hasLeftOut = false;            // sums, or headings
    size_t m_nameless = 0;                // rows without a text
    std::vector<LeftOut> m_leftOut;
    std::map<size_t, std::vector<std::u16string>>
        m_placesLeftOut;     // of lines with a number there, and no amount; blank where it is alone
    RFFileAmounts m_amounts; // numbers, and behind them the fields that are left out
    std::vector<RFDecimal> m_sums = std::vector<RFDecimal>(m_fields.amounts);
    std::vector<int64_t> m_units; // of the last row
    std::u16string m_unit;        // "line"
    int m_firstRow = -1;
};
