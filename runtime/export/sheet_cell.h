// Values as spreadsheets know them: a text, or a number whose format may make it a date or a time.
#pragma once

#include "platform/rows_by.h"
#include "runtime/value/value.h"

#include <optional>
#include <string_view>

enum class ShrCellFormat { general, date, time, dateTime, exactTime, exactDateTime };
// In the same order. Spreadsheets show no more than thousandths of a second.
inline constexpr std::string_view kShrCellFormats[] = {"General",      "yyyy\\-mm\\-dd",
                                                       "hh:mm:ss",     "yyyy\\-mm\\-dd\\ hh:mm:ss",
                                                       "hh:mm:ss.000", "yyyy\\-mm\\-dd\\ hh:mm:ss.000"};
static_assert(std::size(kShrCellFormats) == cvValueCount<ShrCellFormat>());

struct ShrCellNumber {
    double value = 0; // dates count days, times are fractions of a day
    ShrCellFormat format = ShrCellFormat::general;
};

// Nothing for what must be a text: also days before March 1900, about which spreadsheets disagree.
std::optional<ShrCellNumber> ShrCellNumberOf(const RFValueView& value);
