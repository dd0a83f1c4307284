// What a select answers by the names of its columns, where a file leaves it open:
//
//     item as "item - Total"     the row "Total" is no record
//     item as "item +"           all rows are records
#pragma once

#include <optional>
#include <string>
#include <vector>

struct RFColumnDef;

struct RFSelectAnswer {
    std::u16string name;                 // of the field
    std::vector<std::u16string> without; // what stands behind each minus
    bool isWhole = false;                // ends with a plus

    bool takesOff(std::u16string_view text) const;
};

// Nothing for an ordinary name.
std::optional<RFSelectAnswer> rfReadAnswer(std::u16string_view name);

// "select item as "name"": the column by its name in the database, as the select that is there may call it something
// else.
std::u16string rfSelectAs(const RFColumnDef& column, std::u16string_view name);
