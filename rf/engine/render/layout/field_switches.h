// What word processors say behind the name of a field: how its value is shown.
//
//     MERGEFIELD amount \# "#,##0.00"      MERGEFIELD due \@ "d MMMM yyyy"
//     MERGEFIELD town \* Upper             MERGEFIELD title \b "Dear " \f ","
#pragma once

#include "runtime/value/value.h"

#include <string>
#include <string_view>

struct RFInstance;

// The text as the report shows the value, shown as the switches want it. What they ask beyond that has no effect.
std::u16string rfAsSwitchesWant(RFInstance&, std::u16string_view switches, const RFValueView& value,
                                std::u16string text);
// The pattern of a date: as ours, but for the capitals that tell months from minutes and the hours of a day from
// others.
std::u16string rfPatternOfWordProcessor(std::u16string_view picture);
