// A value on its way from a field into its column. What it may mean, the other values of the file tell.
#pragma once

#include "rf/data/database/told_columns.h"
#include "rf/output/import/item_import.h"
#include "rf/output/import/named/amount_signs.h"
#include "runtime/database/describe/table_columns.h"

// What the database knows of the table.
struct RFColumnsOfDatabase {
    RFToldColumns json{ShrDbJsonColumns}, untyped{ShrDbUntypedColumns}, naming{ShrDbNamingColumns},
        dayTexts{ShrDbDayTextColumns}, datedTexts{ShrDbDatedTextColumns};
};

class RFFieldValues {
public:
    RFFieldValues(RFRowframe& report, const RFNamedRows& rows, const ShrRegion& region, RFColumnsOfDatabase& columns,
                  RFUnclearValues& unclear, RFItemImport& items)
        : m_report(report), m_rows(rows), m_region(region), m_columns(columns), m_unclear(unclear), m_items(items) {}

    // False when it is refused, for a reason that is noted.
    bool put(RFImportTarget& target, const RFAmountSigns::Amount& amount, const RFNamedValue& value);

private:
    bool putNumber(const RFAmountSigns::Amount& amount, int column, std::u16string_view text);
    bool putReading(int column, std::u16string_view text, const RFUnclearValues::Reading& reading);
    bool isSaidBeside(size_t field);
    bool isDayAmongTexts(RFImportTarget& target, std::u16string_view text);
    [[noreturn]] void refuseSeveral(int column) const;

    RFRowframe& m_report;
    const RFNamedRows& m_rows;
    const ShrRegion& m_region;
    RFColumnsOfDatabase& m_columns;
    RFUnclearValues& m_unclear;
    RFItemImport& m_items;
    bool m_isNoDayTold = false;
};
