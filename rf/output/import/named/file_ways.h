// The ways in which days and numbers can be written, and what a text tells of them.
#pragma once

#include "runtime/text/readings.h"

#include <bitset>

struct RFFileWays {
    using Orders = std::bitset<3>; // of days, by ShrDateOrder
    using Points = std::bitset<2>; // signs before fractions
    static constexpr Orders kDayFirst = 0b001, kMonthFirst = 0b010, kYearFirst = 0b100;
    static constexpr Points kPoint = 0b01, kComma = 0b10;

    Orders orders = 0b111;
    Points points = 0b11;

    // Only those are left in which the value can be read, too.
    void see(const ShrDateReadings& day);
    void see(const ShrNumberReadings& number);
    void add(const RFFileWays& other); // the same for all values of a field
    // The same for what tells less. Where it would leave none, it is about something else.
    void narrow(const RFFileWays& fact);
};

// "5/1/2026" and "2026-01-05", and not "5 Jan 2026": that is the same in all orders.
std::optional<ShrDateReadings> rfDayInNumbers(std::u16string_view text, const ShrDateOrders& orders);
// "Date (DD/MM/YYYY)" and "January 5, 2026" have an order of days. None for any other heading.
RFFileWays::Orders rfOrdersNamed(std::u16string_view heading);
// "Created (UTC)", and not "Time, GMT-05:00"
bool rfIsOfGreenwich(std::u16string_view heading);
// "CET" and "PST" stand where one puts the day first, and the month. None for any other word.
RFFileWays::Orders rfOrdersBeside(std::u16string_view zone);
// "Descrição": only those who speak English put the month first.
bool rfIsInOtherLanguage(std::u16string_view heading);
// "9:05 PM" and "$5.00", where a day has 24 hours and money is in euros
bool rfIsOfOtherRegion(std::u16string_view value, const ShrRegion& region);
// "1767607811" and "1767607811250": seconds or milliseconds since 1970, as no day is written so.
bool rfCountsSeconds(std::u16string_view day);
