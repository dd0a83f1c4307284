// The columns of a select's page: their roles, formats and widths.
#pragma once

#include "rf/gen/context.h"

#include <set>

class RFColumnTable;

// What the values of a column mean, from the select, the database's keys, and the few words that people have for
// amounts. The manual has the rule (docs/generating.md).
enum class RFColumnRole : uint8_t {
    label,   // a text, a date or time, or yes and no
    key,     // a number that names something
    amount,  // adds up
    measure, // of a row: a price, or an amount that nobody calls so. An average says something, a sum may not
    figure,  // of several rows, such as an average or a rank: neither sum nor average is useful
};

struct RFPageColumn {
    int number = 0; // in the table, from 1
    RFValueType type = RFValueType::none;
    std::u16string name;           // in expressions
    std::u16string heading, label; // the first for tables, the second for forms
    std::u16string editing;        // the attributes of its edit style
    std::u16string words;          // its code table
    std::u16string format;         // may have a tab and an expression that finds the format for later rows
    std::u16string wishedFormat;   // takes its place
    double wishedWidth = 0;        // in points; 0: by its values
    bool isHidden = false;
    bool hasOwnFormat = false; // from the database's catalogue
    bool isComputed = false;
    bool hasOpenDecimals = false; // the database does not say how many there will be
    bool isCalculated = false;    // by a division, for example: most of its decimals are not significant
    bool isBytes = false;
    bool isEdited = false;
    bool isRequired = false; // before a row is saved
    int alignment = 0;
    double ownWidth = 0; // in points, from the database's catalogue; 0: by its values
    RFColumnRole role = RFColumnRole::label;
    std::u16string doubt;     // why it has no total, where people might expect one
    bool isCount = false;     // of something
    bool isFlag = false;      // yes or no
    int groupLevel = 0;       // of the group by this column; 0: it is shown in the rows
    bool isGroupedBy = false; // the select has one row for each of its values, or several by other columns, too

    // Known after the rows were read
    bool holdsYears = false;                 // from 1800 to 2099, such as those of "founded", and no amounts
    bool holdsDays = false;                  // dates with a time that is always midnight
    bool holdsDates = false;                 // texts that are all dates
    bool holdsMonths = false;                // the select has made the first of its month of each day
    bool holdsNumbers = false;               // texts that are all numbers
    std::vector<std::u16string> widestTexts; // as shown, with formats and code table
    std::u16string total;                    // of all rows; empty when none is shown
    bool isFromRight = false;                // its texts are written from right to left

    bool isNumber() const { return role != RFColumnRole::label; }
    bool hasTotal() const { return role == RFColumnRole::amount && groupLevel == 0 && !isHidden; }
    std::u16string_view formatOfDays() const { return holdsMonths ? u"mmm yyyy" : u"[shortdate]"; }
    std::u16string shown() const; // an expression for the text that it shows
    std::u16string todaysFormat() const { return format.substr(0, format.find(u'\t')); }
    std::u16string usualNumber() const; // a sample that is as wide as most numbers that users will type
    std::u16string formatOfTotal() const { return u"[general]\tformatof(" + name + u")"; } // whatever the column gets
    std::u16string formatWithNull() const; // shows null as a dash, so that the header of such a group is not empty
};

std::u16string rfTextLiteral(std::u16string_view text); // for an expression
// As today's rows are shown. An empty format is the type's default.
std::u16string rfFormatted(std::u16string_view format, const RFValueView&);

// Finds the types of computed columns that the database does not describe, from their expressions.
void rfFindUnknownTypes(RFSyntaxGenContext&);
// The run must have described its select and written the table.
std::vector<RFPageColumn> rfPageColumns(RFSyntaxGenContext&);
// Of numbers that nobody calls amounts, only people know whether they add up: tells them how to say so,
// and what the page does with these numbers.
void rfTellOfUnsure(std::span<const RFPageColumn>, std::u16string_view whatItDoes = u"No total of ");
// Finds a column by its number, its name in the report, or its name in the database. Returns 0 and sets the run's error
// when there is none.
int rfFindPageColumn(RFSyntaxGenContext&, std::u16string_view wanted, std::u16string_view option);

// A format that shows up to ten bytes as digits, and otherwise their number.
std::u16string rfByteFormat(const std::u16string& name);

struct RFSeenValues;
// Collects from the rows what formats and widths need. The rows may come in portions. A user who does not want to wait
// for the last ones gets a page that suits the others.
class RFMeasuredRows {
public:
    RFMeasuredRows();
    ~RFMeasuredRows();
    void add(const std::vector<RFPageColumn>&, const RFColumnTable& rows);
    void describe(std::vector<RFPageColumn>&, const RFColumnTable& rows, bool showsTotals) const;

private:
    std::vector<RFSeenValues> m_values; // by column
};
