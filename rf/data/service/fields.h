// The fields of a service's answer as the columns of a table.
#pragma once

#include "rf/engine/rows/store/column_table.h"
#include "runtime/database/statement.h"
#include "runtime/soap/answer.h"

struct RFFieldOfColumn {
    int column;
    size_t field;
    bool isByName;
};

// A column takes its namesake; without one, the field in its own position, unless that is another column's namesake.
std::vector<RFFieldOfColumn> rfBindFields(const RFColumnTable& table, std::span<const ShrSoapField> fields);

// For the source of a crosstab, which no definition describes: columns that hold every digit of the answer's rows.
// A structure like "(id System.Int32, name System.String)" names them; otherwise there is one for each field.
std::vector<ShrDbColumn> rfDescribeFields(std::span<const ShrSoapField> fields, const ShrSoapAnswer& answer,
                                          const ShrSoapField* result, std::u16string_view structure);
