// Lines that would be saved twice: they stand in the file twice, or the table has them already. What the select says of
// them is done here, and what it leaves open becomes a question with the selects that answer it.
#pragma once

#include "rf/output/import/named/amount_signs.h"

#include <functional>
#include <span>
#include <string>

class RFFileQuestions;
class RFImportDoubts;
class RFRowframe;

class RFSavedBefore {
public:
    RFSavedBefore(RFRowframe& report, const RFNamedRows& rows, std::span<const RFImportTarget> targets,
                  const RFFileQuestions& questions);

    // They give the number of rows that went.
    int leaveOutRepeated();
    int leaveOutEarlier();

private:
    bool isKey(const RFImportTarget& target) const;
    const RFImportTarget* numbered() const; // the key that the database could give, or null
    void prepareQuestion(int day);
    void discard(std::vector<int> rows);

    RFRowframe& m_report;
    const RFNamedRows& m_rows;
    const std::span<const RFImportTarget> m_targets;
    const RFFileQuestions& m_questions;
    RFImportDoubts& m_doubts;
};

// Of the last import, for who saves its rows unseen. Empty when the table has none of them.
std::u16string rfAskAboutSaved(const RFRowframe& report);
