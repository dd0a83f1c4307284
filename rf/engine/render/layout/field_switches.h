// What word processors say behind the name of a field: how its value is shown.
//
//     MERGEFIELD amount \# "#,##0.00"      MERGEFIELD due \@ "d MMMM yyyy"
//     MERGEFIELD town \* Upper             MERGEFIELD title \b "Dear " \f ","
#pragma once

#include "runtime/value/value.h"

#include <string>
#include <string_view>

struct RFInstance;

// Applies the switches of a field. `text` is the value as the report shows it, and `language` has the names of months
// and days: 1036 for French, 0 for the report's own. Switches that are not known have no effect.
std::u16string rfAsSwitchesWant(RFInstance&, std::u16string_view switches, int language, const RFValueView& value,
                                std::u16string text);
