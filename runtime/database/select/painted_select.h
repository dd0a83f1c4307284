// Selects that were put together on a screen are kept as a list of their parts:
//
//     CVSELECT( COLUMN(NAME="emp.id") COMPUTE(NAME="pay * 12") WHERE(EXP1="emp.id" OP=">" EXP2=":low" LOGIC="and")
//               WHERE(EXP1="emp.dept" OP="in" NEST=CVSELECT(...)) GROUP(NAME="...") HAVING(...) )
//     ORDER(NAME="emp.id" ASC=yes) ARG(NAME="low" TYPE=number)
//
// The tables are those that the columns belong to, unless TABLE(NAME="...") names them.
#pragma once

#include "runtime/database/dialects/sql_writer.h"

#include <optional>
#include <string>
#include <string_view>

bool ShrIsPaintedSelect(std::u16string_view text);
// The select in SQL. Nothing when the text does not follow the form.
std::optional<std::u16string> ShrSelectToSql(std::u16string_view text, const ShrSqlWriter& writer);
