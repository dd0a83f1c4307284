// The statement that a retrieve sends: the table's select or procedure call with the values of its arguments.
#pragma once

#include "runtime/database/transaction.h"

#include <optional>
#include <string>
#include <vector>

struct RFInstance;

struct RFRetrieveSql {
    std::u16string text;
    std::vector<ShrDbBind> values; // for the "?" in the text; they point into the table's arguments
};

// Nothing when an argument cannot be written for this database, or the table's text is no select.
std::optional<RFRetrieveSql> rfRetrieveBuildSql(const RFInstance& instance, const CVTransaction& transaction);
// Whether "is null" or "is not null" stands behind an argument. Such a place tells no type.
bool rfIsTestedForNull(std::u16string_view behind);
// The user is shown the select and adds criteria to it: it holds the values of its arguments then.
bool rfPromptsForCriteria(const RFInstance& instance);
