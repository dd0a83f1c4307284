// Data about the columns of the updated table that the definition does not contain. The database is asked when they are
// needed.
#pragma once

#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/transaction.h"

#include <optional>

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

// For a select that is shown: as the report's database has its names.
ShrSqlWriter rfWriterFor(RFRowframe& report);

// A text with a time zone becomes local time. True when the database uses another time zone and would store another
// moment.
bool rfHasOtherClocks(RFRowframe& report, int column);
inline constexpr std::u16string_view kRFOtherClocks =
    u"it would become another moment, as the database goes by other clocks than yours. Where MariaDB does not know "
    u"your time zone, mariadb-tzinfo-to-sql loads it";
