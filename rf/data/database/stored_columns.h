// How the table that a report updates keeps its columns, and how their values get into a statement.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/exact_values.h"

class RFRowframe;

class RFStoredColumns {
public:
    RFStoredColumns(const RFRowframe& rowframe, CVTransaction& transaction);

    // Asks the database once, for all columns.
    const ShrDbTarget& operator[](int column);

    // When the database puts something into a column by itself: if an INSERT leaves it out, also because it can
    // hold no null, or with every change of the row. The numbers are those of ShrSqlDialect::filledColumnsQuery.
    enum class Filling : uint8_t { never = 0, whenLeftOut = 1, whenNull = 2, always = 3 };
    Filling fillingOf(int column);
    // After a change anything may be in its row.
    bool hasTriggers();
    bool mayChangeKeys(); // that an INSERT wrote
    // Any column of the table, as the database spells it: always filled.
    bool isRefreshed(const std::u16string& storedName);

    // A value of the type may stand in the database with more digits, or in another spelling.
    static bool isApproximate(RFValueType type);

    ShrDbBind bindFor(int column, const RFValueView& value);
    // What has to stand around a column and around the value that it is compared with. By meaning, 0.1 is also the
    // nearest real and a date has any spelling, but no index helps.
    struct Cast {
        std::u16string_view open, close;
    };
    Cast castFor(int column, const RFValueView& value, bool isByMeaning);
    // Takes the value, and finds a row when the clocks showed it twice. Empty where that cannot be.
    std::u16string_view repeatedTimeQuery(int column, const RFValueView& value);
    // Appends "?" and adds the value to `values`; without these a literal. False when the database has no safe way to
    // write that. The value is one that bindFor gave.
    bool append(std::u16string& sql, int column, const ShrDbBind& bind, std::vector<ShrDbBind>* values = nullptr) const;

private:
    static constexpr int kKeysToo = 4;
    void findFillings();

    const RFColumnTable& m_columns;
    const std::u16string& m_table;
    CVTransaction& m_transaction;
    std::vector<ShrDbTarget> m_targets; // by column
    std::vector<Filling> m_fillings;    // by column
    std::vector<std::u16string> m_refreshed;
    bool m_hasTriggers = false, m_mayChangeKeys = false;
};
