// Writes every page of a report as a picture file.
#pragma once

#include <optional>
#include <string_view>

class RFRowframe;

// "sales.png" for a single page, else "sales-1.png", "sales-2.png" ... Gives the number of pages; nothing when a file
// could not be written.
std::optional<int> rfSaveAsPictures(RFRowframe& report, std::u16string_view file, int dotsPerInch);
