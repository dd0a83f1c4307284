// Which rows of a file are records. What its numbers prove to be a sum is left out, and what only may be one is a
// doubt.
#pragma once

#include "rf/output/import/import_doubts.h"
#include "rf/output/import/item_import.h"
#include "rf/output/import/named/file_sums.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/named/select_answer.h"

#include <algorithm>

class RFRowJudge {
public:
    struct Target {
        size_t field;
        int column;
        std::u16string name;                  // of the field
        std::optional<RFSelectAnswer> answer; // of the select
    };
    RFRowJudge(const RFItemImport& items, std::vector<Target> targets, bool isFromProgram);

    bool hasAnswers() const {
        return std::ranges::any_of(m_targets, [](const Target& one) { return one.answer.has_value(); });
    }
    // What the select says is no record. Its amounts count all the same: they tell which others are summands.
    using AmountReader = std::function<RFValue(size_t field, std::u16string_view text)>;
    bool leavesOut(const RFNamedRows& rows, const AmountReader& read);
    // The row that has just been imported.
    void add(const RFNamedRows& rows);
    // Call this while the rows stand as in their file. Gives the ids of those that must go.
    std::vector<int32_t> judge(RFImportDoubts& doubts, char16_t decimalPoint);

private:
    using Texts = std::vector<std::u16string>;
    void addRow(const RFNamedRows& rows, int item);
    const RFColumnDef& columnOf(const Target& target) const;
    std::u16string_view textOf(size_t row, const Target& target) const;
    RFFileKnowledge::Name nameOf(size_t row) const;
    std::u16string placeOf(size_t row) const; // line 7 "Total"
    void ask(const RFFileSums& sums, RFImportDoubts& doubts) const;
    std::u16string selectWithout(const std::vector<size_t>& rows, const std::vector<size_t>& others) const;
    void addUp(RFImportDoubts& doubts, char16_t decimalPoint) const;

    const RFItemImport& m_items;
    const std::vector<Target> m_targets;
    std::vector<const Target*> m_texts;
    std::vector<const Target*> m_numbers; // amounts, and behind them whole numbers
    size_t m_amountCount;
    bool m_isWary;
    uint64_t m_certainFields = 0;
    RFFileAmounts m_amounts;
    std::u16string m_unit;
    std::vector<std::u16string> m_leftOut;
};
