// The order in which the values of a column stand where they head something: groups, the lines and columns of a
// crosstab, and the categories of a chart. It is that which the select asks for; else that of time or numbers, where
// all values have one; else the alphabet.
#pragma once

#include "rf/gen/pages/columns.h"

class RFDataBuffer;
struct RFPageMaterial;

// A key of the select's "order by".
struct RFAskedKey {
    int column = 0; // by its number; 0: something that the select does not show
    bool isDescending = false;
    bool isCalculated = false; // from the column: "case size when 'S' then 1 else 2 end"
};

std::set<std::u16string> rfValuesOf(const RFDataBuffer& rows, const RFPageColumn&);

// The months or the days of the week, in small letters, when all values are such names. Otherwise empty.
std::vector<std::u16string> rfCalendarOf(const std::set<std::u16string>& values);
// An expression that puts texts such as "Jan 2026", "Q1 2025" and "5-9" in their order. Empty where the alphabet does.
std::u16string rfNaturalKey(std::u16string_view shown, const std::set<std::u16string>& values);
// An expression that puts these texts in this order, and new ones behind them.
std::u16string rfKeyInOrder(std::u16string_view shown, const std::vector<std::u16string>& values);

// The sort of the rows that brings those of each group together. Empty without groups.
std::u16string rfOrderByGroups(const RFPageMaterial&);
// What the groups of a column go by in the place of their names: the first of their rows, where the select asks for an
// order of rows. Empty otherwise.
std::u16string rfOrderOfGroups(const RFPageMaterial&, const RFPageColumn& group);

// An order of keys with which all lines agree, where each line has some of them. Empty when two lines disagree.
struct RFKeyInLine {
    std::u16string line, key;
};
std::vector<std::u16string> rfAgreedOrder(const std::vector<RFKeyInLine>& rows);
