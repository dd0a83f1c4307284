// What the columns of a report answer to in a file that names its fields.
#pragma once

#include "rf/output/import/named/name_mapping.h"
#include "rf/output/import/named/select_answer.h"

class RFRowframe;

enum class RFFileFormat { text, dbase, xml, json };

// By the number of the column. Those that an import cannot fill have no names.
std::vector<RFColumnNames> rfNamesOfColumns(RFRowframe& report, RFFileFormat format,
                                            std::span<const std::u16string> fields);

// Whether the select gives the column a name of its own. That alone counts then, and the file must have it.
bool rfIsNamedBySelect(const RFColumnDef& column);

// What the select says by the column's name, unless a field is called just so.
std::optional<RFSelectAnswer> rfAnswerOf(const RFColumnDef& column, int number, std::span<const std::u16string> fields);
