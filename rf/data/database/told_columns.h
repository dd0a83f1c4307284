// Data about the columns of the updated table that the definition does not contain. The database is asked when they are
// needed.
#pragma once

#include "runtime/database/transaction.h"

#include <optional>
#include <string>
#include <vector>

class RFRowframe;

class RFToldColumns {
public:
    using Ask = std::vector<std::u16string> (*)(CVTransaction&, std::u16string_view table);
    explicit RFToldColumns(Ask ask) : m_ask(ask) {}

    // Whether the database names the column in its answer.
    bool has(RFRowframe& report, int column);

private:
    Ask m_ask;
    std::optional<std::vector<std::u16string>> m_names;
};

// As the report's database writes them; without one, as most do.
struct RFNamesInSelect {
    std::vector<std::u16string> columns; // by number
    std::u16string table;                // that is updated
    size_t longest = 0;                  // that a select may give to a column, in bytes: a database may cut it
};
const RFNamesInSelect& rfNamesInSelect(RFRowframe& report);

// Columns for which the select gives a text, and no column of a table. MariaDB takes "amount" for one.
struct RFTextInSelect {
    int column;
    std::u16string written;
    std::u16string name; // as this database writes it; empty for a text on every database
};
std::vector<RFTextInSelect> rfTextsInSelect(RFRowframe& report);

// A text with a time zone becomes local time. True when the database uses another time zone and would store another
// moment.
bool rfHasOtherClocks(RFRowframe& report, int column);
inline constexpr std::u16string_view kRFOtherClocks =
    u"it would become another moment, as the database goes by other clocks than yours. Where MariaDB does not know "
    u"your time zone, mariadb-tzinfo-to-sql loads it";
