// What only the user knows of a file. Nothing is decided here: each question sees the facts alone, and is printed with
// the select that answers it, for the files to come as well. questions.cpp has the table of them, and what they say of
// columns that stay empty; line_questions.cpp of lines that are no records, and side_questions.cpp of signs.
#pragma once

#include "rf/output/import/import_doubts.h"
#include "rf/output/import/named/row_facts.h"

class RFFileQuestions : public RFRowFacts {
public:
    using RFRowFacts::RFRowFacts;

    void ask(RFImportDoubts& doubts, bool haveAllRows) const;

    // For a line that was refused. Empty where it begins like records, with a day, a time or a number, unless it is
    // none for certain.
    std::u16string selectWithout(bool isNone) const;
    // For lines that have one of these words there, or nothing for an empty one.
    std::u16string selectWithout(size_t field, const std::set<std::u16string>& words) const;

    // For rows that were saved before, in the column of their day if they have one.
    std::u16string selectSaved(int day, bool isLeftOut, std::optional<bool> areChangedLeftOut = {}) const;

private:
    struct Asked {
        RFImportDoubts& doubts;
        std::set<size_t> lines = {}; // that a question was about
        std::set<int> columns = {};  // the same
        bool isAboutSigns = false;
    };
    struct Question;
    static const Question kQuestions[];

    // Neither asked about before, nor a row as the select says.
    bool isOpen(const Asked& asked, size_t row) const { return !isRightLine(row) && !asked.lines.contains(row); }

    void askForFile(Asked& asked) const;
    void askForList(Asked& asked) const;
    void askForForeign(Asked& asked) const;
    void askForLike(Asked& asked) const;
    void askForDays(Asked& asked) const;
    void askForTimes(Asked& asked) const;
    void askForKeys(Asked& asked) const;
    bool tellsRows(const Field& field) const;
    const Field* numbersOfRows() const;
    void askForKeyless(Asked& asked) const;
    void askForPart(Asked& asked) const;
    void askForOtherKind(Asked& asked) const;
    void askForTable(Asked& asked) const;
    void askForEnd(Asked& asked) const;
    void askForLines(Asked& asked) const;
    void askForBalances(Asked& asked) const;
    void askForNotCounted(Asked& asked) const;
    void askForAccount(Asked& asked) const;
    void askForMerged(Asked& asked) const;
    void askForLeftOut(Asked& asked) const;
    void askForPair(Asked& asked) const;
    void askForEmpty(Asked& asked) const;
    void askForCourse(Asked& asked) const;
    void askForWords(Asked& asked) const;

    void askWhich(Asked& asked, int column, const std::vector<std::u16string>& names) const;
    void askWhetherRows(Asked& asked, const std::set<size_t>& lines, const std::u16string& why) const;

    // How a message names lines
    const Field* nameFieldOf(size_t row) const; // or null
    std::u16string numberOf(size_t row) const;
    std::u16string placeOf(size_t row) const;

    // The selects that answer
    // With more parts in the name of the column. Empty where it would not be read like that.
    std::u16string nameWith(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const;
    RFSelectAnswer answerOf(const Field& field) const; // that the select has, or none yet
    std::u16string spell(const RFSelectAnswer& answer) const;
    std::u16string select(const Field& field, const std::vector<RFSelectAnswer::Part>& parts) const;
    std::u16string ifRight(const Field& field) const;
    std::u16string ifLinesAreRight(const std::set<size_t>& lines) const;
    bool areParts(const std::set<size_t>& lines) const;
    std::u16string leaveOutWithout(const Field& field) const;
    std::vector<RFSelectAnswer::Part> statesOf(const std::set<size_t>& lines) const;
    struct LineNames {
        std::map<int, std::u16string> columns = {};
        std::set<std::u16string> names = {}; // in quotes
    };
    LineNames nameLines(const std::set<size_t>& lines, const std::set<size_t>& rows = {}) const;
    std::u16string leaveOutNamed(const std::set<size_t>& lines, const std::set<size_t>& unsure = {}) const;
    std::u16string selectSides(size_t amount, size_t side, const std::set<size_t>& out) const;
    std::u16string selectSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const;

    // Lines
    RFFileSums findOtherLines() const;
    bool isDayOff() const;
    bool isNamedByOthers(size_t line) const;

    // Signs
    bool isPair(size_t one, size_t other) const;
    std::vector<size_t> amountsWithoutSides(const Asked& asked) const;
    std::pair<size_t, RFFileAmounts::Course> courseBeside(size_t amount) const;
    void askForSide(RFImportDoubts& doubts, size_t amount, size_t side) const;
    bool tellsSides(size_t amount, size_t side, const RFFileAmounts::Course& course) const;
};
