// The table that spreadsheets put on the clipboard beside their text. A cell has all its lines and blanks there, and a
// date its value.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct ShrHtmlCell {
    std::u16string text;
    std::optional<double> value = {}; // of a number; of a date the days since 1899-12-30
};

// All lines are equally long. Nothing when the page has anything else than one table.
using ShrHtmlTable = std::vector<std::vector<ShrHtmlCell>>;
std::optional<ShrHtmlTable> ShrReadHtmlTable(std::u16string_view page);
