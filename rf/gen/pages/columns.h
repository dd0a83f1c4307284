// What the page of a select knows of each column.
#pragma once

#include "rf/gen/context.h"

class RFColumnTable;

// The manual says in a sentence which number is what (docs/generating.md). It rests on the database's keys, and on a
// few words that a name may end with.
enum class RFColumnRole : uint8_t {
    label,   // a text, a moment, an answer
    key,     // a number that names something
    amount,  // adds up
    measure, // a price or a ratio of a row: adding it up says nothing, its average does
    figure,  // of several rows, such as an average or a rank: neither says anything
};

struct RFPageColumn {
    int number = 0; // in the table, from 1
    RFValueType type = RFValueType::none;
    std::u16string name;           // as expressions call it
    std::u16string heading, label; // of tables, and of forms
    std::u16string editing;        // its edit style, as the definition has it
    std::u16string words;          // that it shows for its values
    std::u16string format;         // behind a tab the expression that asks the rows of a later day
    bool hasOwnFormat = false;     // that the database keeps for it
    bool isComputed = false;
    bool hasOpenDecimals = false; // the database does not say how many there will be
    bool isCalculated = false;    // and most of them say little
    bool isBytes = false;
    bool isEdited = false;
    int alignment = 0;
    double ownWidth = 0; // points that the database keeps for it; 0: what its values need
    RFColumnRole role = RFColumnRole::label;
    std::u16string doubt;  // why it has no total, where people might expect one
    bool isChosen = false; // to be added up, whatever it holds
    int groupLevel = 0;    // of the group that it heads; 0 for a column of the rows

    // Once the rows are there
    bool holdsYears = false;                 // like "founded", whose name does not say so
    bool holdsDays = false;                  // moments, all of them at midnight
    bool holdsDates = false;                 // in texts: nobody knew it before the last row was there
    std::vector<std::u16string> widestTexts; // that it shows
    std::u16string total;                    // of all rows; empty when none is shown
    bool isFromRight = false;                // written in such a language

    bool isNumber() const { return role != RFColumnRole::label; }
    bool hasTotal() const { return role == RFColumnRole::amount && groupLevel == 0 && !holdsYears; }
    std::u16string shown() const; // an expression for the text that it shows
    std::u16string todaysFormat() const { return format.substr(0, format.find(u'\t')); }
    std::u16string usualNumber() const;    // as wide as most that people will write into such a column
    std::u16string formatWithNull() const; // for what heads a group, which would look like none without a name
};

std::u16string rfTextLiteral(std::u16string_view text);                     // for an expression
std::u16string rfFormatted(std::u16string_view format, const RFValueView&); // empty: as the type has it

// Where no row has shown what a column holds, what computes it may tell.
void rfFindUnknownTypes(RFSyntaxGenContext&);
// Of a run that has described its select, and whose table is written.
std::vector<RFPageColumn> rfPageColumns(RFSyntaxGenContext&);
// By its number, its name in the report, or the one that it has in the database. 0: the run has its error.
int rfFindPageColumn(RFSyntaxGenContext&, std::u16string_view wanted, std::u16string_view option);

struct RFSeenValues;
// Formats and widths come from the rows, which may pass by in portions.
class RFMeasuredRows {
public:
    RFMeasuredRows();
    ~RFMeasuredRows();
    void add(const std::vector<RFPageColumn>&, const RFColumnTable& rows);
    void describe(std::vector<RFPageColumn>&, const RFColumnTable& rows, bool showsTotals) const;

private:
    std::vector<RFSeenValues> m_values; // by column
};
