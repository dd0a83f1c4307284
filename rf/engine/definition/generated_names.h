// Names for the columns and objects of generated definitions.
#pragma once

#include <functional>
#include <string>
#include <string_view>

struct RFNameSource {
    std::u16string_view name;  // as the select or the database gives it, perhaps with the table before a point
    std::u16string_view table; // that the column comes from
    int number = 0;            // of the column, for those without a name
    bool isComputed = false;   // calculated by the select, and not named there
    bool isQualified = false;  // several tables: the table's name stands before it
    bool isHeading = false;    // the heading of the column
    int row = -1;              // from 0, of several rows side by side
    int rowCount = 1;
    bool isWhole = false; // a point in the name does not end the name of a table
};

// Columns that a select reads for new rows alone are called so. People do not see them, nor does any file of rows.
inline constexpr std::u16string_view kUnseenColumn = u"rowframe_column";

// In lower case, of letters, digits, "_" and "$".
std::u16string rfGenTableName(const RFNameSource& source);
// The first of "base_1", "base_2" ... that is not taken.
std::u16string rfGenUniqueName(std::u16string_view base, bool isHeading,
                               const std::function<bool(std::u16string_view)>& isTaken);
