// What a select answers by the names of its columns, where a file leaves it open:
//
//     item as "item - Total"     the row "Total" is no record
//     item as "item +"           all rows are records
//     item as "item ..."         a line with nothing but an item goes on with that above it
//     amount as "In - Out"       what went out has a field of its own
//     amount as "amount - Sent"  another field says "Sent" of what went out
//     amount as "- amount"       all went out but what has a sign
//     amount as "amount +"       they are as they should be
#pragma once

#include <optional>
#include <string>
#include <vector>

struct RFColumnDef;

struct RFSelectAnswer {
    std::u16string name;                 // of the field
    std::vector<std::u16string> without; // what stands behind each minus
    bool isWhole = false;                // ends with a plus
    bool isOut = false;                  // begins with a minus
    bool goesOn = false;                 // has three dots behind it

    bool takesOff(std::u16string_view text) const;
};

// Nothing for an ordinary name.
std::optional<RFSelectAnswer> rfReadAnswer(std::u16string_view name);

// "select item as "name"": the column by its name in the database, as the select that is there may call it something
// else.
std::u16string rfSelectAs(const RFColumnDef& column, std::u16string_view name);
