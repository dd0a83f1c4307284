// What the name of a column in a select answers, where a file leaves it open. A minus takes off what stands behind it:
//
//     item as "Item -Total"                     lines with Total for an item are no rows
//     item as "Item -Total ..."                 the same with a number behind it: "Total 1 June"
//     price as "Price -"                        lines without a price are no rows
//     item as "Item -State=FAILED"              neither are those with FAILED in another field
//     item as "Item +Total"                     lines with Total for an item are rows
//     item as "Item +"                          all lines are rows
//     day as "Day +..."                         a line that begins blank goes on with what stands above
//     id as "Number +1000000"                   each number is so much higher: another shop has the same ones
//     day as "Day -saved"                       rows that the database has already are left out
//     day as "Day +saved"                       they are saved once more
//     day as "Day -saved -changed"              the same where somebody has changed them since
//     born as "Born -future"                    12.03.38 is a day of 1938, and with a plus one of 2038; so is 24.12.
//                                               one of last year in January
//     at as "Date +Time"                        the time of day has a field of its own
//     at as "at -UTC"                           1780568430000 is told by the clocks here, and with a plus in UTC
//     amount as "Paid in -Paid out"             the amounts have two fields
//     amount as "Amount +Kind=IN -Kind=OUT"     beside OUT they went out, and another word is refused
//     amount as "Amount +CR"                    what has CR behind it came in, and what has nothing went out
//     amount as "Amount +Kind=CR -Kind="        the same in another field
//     amount as "Amount +"                      they are right as they stand
#pragma once

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <vector>

class RFColumnTable;
class RFRowframe;
struct RFColumnDef;

struct RFSelectAnswer {
    struct Part {
        std::u16string text;
        bool isTaken; // else it is added
        bool operator==(const Part&) const = default;
    };
    std::u16string field; // that has the values
    std::vector<Part> parts = {};
    bool isRight = false;
    // With a word of its own, true behind a minus
    std::optional<bool> leavesOutSaved = {};   // rows that the database has already
    std::optional<bool> leavesOutChanged = {}; // of these, those that somebody has changed since
    std::optional<bool> isPast = {};           // no day lies ahead: 12.03.38 is one of 1938
    std::optional<bool> isOwnTime = {};        // moments are counted by the clocks here, and not by those of Greenwich

    bool leavesOut(std::u16string_view text) const; // a line with this text
    bool goesOn() const { return std::ranges::count(parts, Part{u"...", false}) > 0; }
    bool operator==(const RFSelectAnswer&) const = default;
    std::u16string name() const;
};

// Nothing for an ordinary name.
std::optional<RFSelectAnswer> rfReadAnswer(std::u16string_view name);

// How an answer names a line and those like it: tomorrow "Total 1 June" has another day.
std::u16string rfNameOfLines(std::u16string_view text);
bool rfIsLineNamed(std::u16string_view text, std::u16string_view name);
// In any case of letters. A printed select has ’ for an apostrophe, which would end its quotes on a command line.
bool rfIsAsSaid(std::u16string_view text, std::u16string_view said);

// A column's name in the database: the select that is there may call it something else.
std::u16string rfStoredName(const RFColumnDef& column);
// "amount as "Amount +"", as it stands in a select.
std::u16string rfColumnAs(RFRowframe& report, int column, std::u16string_view name);
// The select of the report with other names for some columns. Of one that is long, or has several tables, only these.
std::u16string rfSelectAs(RFRowframe& report, const std::map<int, std::u16string>& names);
