/*
 * Takes rows of the last import out of the report again, if the file repeats them or the table has
 * them from before. Both ways begin at the firstRow kept in RFImportDoubts, gather row numbers,
 * tell the user about them and discard them last, since row numbers no longer hold after that.
 * What the select decides is carried out at once. What it leaves open is put into the same
 * RFImportDoubts, with ready selects as answers, and rfAskAboutSaved reads them from there when
 * the rows are to be saved.
 */
#include "rf/output/import/named/saved_before.h"

#include "include/rowframe/files.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/import/earlier_import.h"
#include "rf/output/import/import_doubts.h"
#include "rf/output/import/named/name_mapping.h"
#include "rf/output/import/named/questions.h"
#include "runtime/text/text.h"

#include <algorithm>

// The rows, targets and questions are held by reference or as a span and must outlive this object.
// The doubts belong to the states of the instance, which is how rfAskAboutSaved can find them
// later.
RFSavedBefore::RFSavedBefore(RFRowframe& report, const RFNamedRows& rows, std::span<const RFImportTarget> targets,
                             const RFFileQuestions& questions)
    : m_report(report), m_rows(rows), m_targets(targets), m_questions(questions),
      m_doubts(report.instance.states.of<RFImportDoubts>()) {}

bool RFSavedBefore::isKey(const RFImportTarget& target) const {
    return m_report.instance.columns->columns[size_t(target.column)].flags.has(RFColumnFlag::key);
}

const RFImportTarget* RFSavedBefore::numbered() const {
    const auto isNumbered = [this](const RFImportTarget& target) {
        return isKey(target) &&
               m_report.instance.columns->columns[size_t(target.column)].flags.has(RFColumnFlag::identity);
    };
    const auto target = std::ranges::find_if(m_targets, isNumbered);
    return target == m_targets.end() ? nullptr : &*target;
}

// Goes from the back, so that the rows still to be discarded keep their numbers. DiscardRows
// counts from 1 and includes both ends: for 2, 5, 6, 7 it gets 6 to 8, then 3 to 3. No row may be
// in the list twice, as the second call would hit the row that moved up. An empty list does
// nothing.
void RFSavedBefore::discard(std::vector<int> rows) {
    std::ranges::sort(rows);
    for (size_t end = rows.size(), begin = end; end > 0; end = begin) { // those side by side together
        while (begin > 0 && rows[end - 1] - rows[begin - 1] == int(end - begin))
            --begin;
        m_report.DiscardRows(rows[begin] + 1, rows[end - 1] + 1);
    }
}

// With all that they have, they count once. Of two that share a key alone, only the user knows which one counts.
int RFSavedBefore::leaveOutRepeated() {
    const RFColumnTable& table = *m_report.instance.columns;
    const RFRepeatedRows repeated = rfFindRepeatedRows(table, rfRowsSince(table, m_doubts.firstRow));
    // Rows with the same key and other values stay in the report. One such pair is told, and new
    // numbers are offered only if the key is one that the database can give.
    if (const auto& other = repeated.other) {
        const RFImportTarget* const number = numbered();
        m_doubts.add(rfPlaceInFile(m_report, other->first) + u" has the key of " +
                     rfPlaceInFile(m_report, other->second) + u", and other values. Take one of them out of the file" +
                     (number ? u", or give all rows new numbers: " +
                                   rfSelectAs(m_report, {{number->column, std::u16string(kRFNewNumbers)}})
                             : u""));
    }
    // The places are looked up before discard, while the row numbers still fit.
    std::vector<std::u16string> places;
    for (const int row : repeated.same)
        places.push_back(rfPlaceInFile(m_report, row));
    if (!places.empty())
        ShrLog(ShrLogSeverity::warning, u"These lines are there twice, and count once: " + rfListOfNames(places));
    discard(repeated.same);
    return int(repeated.same.size());
}

void RFSavedBefore::prepareQuestion(int day) {
    const bool hasKey = std::ranges::any_of(m_targets, [this](const auto& target) { return isKey(target); });
    const RFImportTarget* const number = numbered();
    // Column 0 and an empty name mean that there is no such key. selectNumbers relies on this and
    // then offers no numbers.
    m_doubts.earlier = {.day = day,
                        .leaveOut = m_questions.selectSaved(day, true),
                        .saveAll = hasKey ? u"" : m_questions.selectSaved(day, false), // the database has each key once
                        .leaveOutChanged = m_questions.selectSaved(day, true, true),
                        .saveChanged = m_questions.selectSaved(day, true, false),
                        .number = number ? number->column : 0,
                        .nameOfNumber = number ? m_rows.names[number->field] : u""};
}

// There are three cases. If no target says anything about saved rows, the question is prepared for
// later and nothing goes. If the first that does says to keep them, nothing goes and nothing is
// asked. If it says to leave them out, they are looked for now.
int RFSavedBefore::leaveOutEarlier() {
    const std::vector<int> all = rfRowsSince(*m_report.instance.columns, m_doubts.firstRow);
    const int day = rfDayOfImport(*m_report.instance.columns, all);
    const auto isSaid = [](const RFImportTarget& target) { return target.said && target.said->leavesOutSaved; };
    const auto said = std::ranges::find_if(m_targets, isSaid);
    if (said == m_targets.end())
        prepareQuestion(day);
    if (said == m_targets.end() || !*said->said->leavesOutSaved)
        return 0;
    RFEarlierRows earlier = rfFindEarlierRows(m_report, all, day, RFEarlierRows::Among::all);
    // Thrown before anything is discarded here, as without a comparison the select cannot be
    // obeyed.
    if (!earlier.obstacle.empty())
        throw RFUnreadableFile(RF_IMPORT_REJECTED, rfTellEarlierRows(m_report, earlier, all, day));
    const std::optional<bool> areChangedLeftOut = said->said->leavesOutChanged;
    // Rows that are alike but have another value become a question only if the select is silent
    // about them and the file has others besides.
    const bool isOpen = !earlier.alike.empty() && !areChangedLeftOut && earlier.hasOthers;
    if (isOpen)
        m_doubts.add(rfTellEarlierRows(m_report, {.alike = earlier.alike}, all, day) + u". If it is: " +
                     m_questions.selectSaved(day, true, true) + u". If it is another one: " +
                     m_questions.selectSaved(day, true, false));
    // Rows that are alike stay while the question is open, or if the select keeps them. Otherwise
    // they go too: with 2 rows found and 1 alike, 3 are left out, but 2 while it is open.
    if (isOpen || areChangedLeftOut == false)
        earlier.alike.clear();
    std::vector<int> rows = earlier.rows;
    rows.insert(rows.end(), earlier.alike.begin(), earlier.alike.end());
    if (!rows.empty())
        ShrLog(ShrLogSeverity::warning, u"These lines are left out: " + rfTellEarlierRows(m_report, earlier, all, day));
    // Comes after the message, which still needs the old row numbers. The known rows are moved out
    // last, for the check when the rest is saved.
    discard(rows);
    rfCheckWhenSaved(m_report, m_doubts.firstRow, day, std::move(earlier.known));
    return int(rows.size());
}

// Two shops may have the same numbers for other sales.
static std::u16string selectNumbers(RFRowframe& report, int column, const std::u16string& field) {
    std::u16string ways;
    if (column != 0)
        ways =
            u". If they are others, with new numbers: " + rfSelectAs(report, {{column, std::u16string(kRFNewNumbers)}});
    // A 0 stands for no offer: no column, no field in the file, or no free range found. With a
    // field "Order" and 5000 free, the select reads "Order +5000".
    if (const int64_t free = column == 0 || field.empty() ? 0 : rfFreeNumbers(report, column); free != 0)
        ways +=
            u". With numbers that stay apart: " + rfSelectAs(report, {{column, field + u" +" + ShrIntegerText(free)}});
    return ways + u". To change what is there: docs/importing.md#change-rows-that-are-there";
}

std::u16string rfAskAboutSaved(const RFRowframe& report) {
    const RFImportDoubts* const last = report.instance.states.find<RFImportDoubts>();
    // Nothing is asked without an import, or where leaveOutEarlier found an answer in the select
    // and so prepared no question.
    if (!last || !last->earlier)
        return {};
    const RFImportDoubts::Earlier& asked = *last->earlier;
    const RFColumnTable& table = *report.instance.columns;
    const std::vector<int> rows = rfRowsSince(table, last->firstRow);
    RFRowframe& own = *report.instance.report;
    const RFEarlierRows earlier = rfFindEarlierRows(own, rows, asked.day, RFEarlierRows::Among::latest);
    // All three must hold for silence: the comparison was possible, nothing is alike, and the rows
    // are not the same. Even then the known rows are handed on, to be checked when saving.
    if (earlier.obstacle.empty() && earlier.alike.empty() && !rfAreTheSame(table, earlier, rows, asked.day)) {
        rfCheckWhenSaved(own, last->firstRow, asked.day, earlier.known);
        return {};
    }
    const bool isOpen = !earlier.alike.empty() && earlier.hasOthers;
    // While rows with another value are in doubt, the select offered must also say what happens to
    // them, so the longer one is taken.
    const std::u16string& leaveOut = isOpen ? asked.leaveOutChanged : asked.leaveOut;
    std::u16string told = rfTellEarlierRows(report, earlier, rows, asked.day);
    if (!leaveOut.empty())
        told += u". To leave out what is there, also in the next file: " + leaveOut;
    if (isOpen)
        told += u". Where those with another value are others: " + asked.saveChanged;
    if (!earlier.changed.empty())
        told += selectNumbers(own, asked.number, asked.nameOfNumber);
    // saveAll is empty where the table has a key, and the offer is then dropped.
    return told + (asked.saveAll.empty() ? u"" : u". To save all: " + asked.saveAll);
}
