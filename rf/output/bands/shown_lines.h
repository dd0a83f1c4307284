// What a report shows, as lines of texts that stand in columns: for saving it as a table or as plain text.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

struct RFInstance;

// Objects side by side in one band. A band has a line between any two of its objects' upper and lower edges.
struct RFShownLine {
    std::vector<std::optional<std::u16string>> texts; // nothing where no object stands
    std::vector<int> widths = {}; // in characters, of the objects of the first row; empty in other lines
    bool isHeading = false;       // of a header; of summary and footer when there are headings
    bool isPageBreak = false;     // the detail band once more, without a row
};

// From the top. Without headings the report's header is left out. Throws when a function of the host destroyed the
// report.
void rfForEachShownLine(RFInstance&, bool hasHeadings, const std::function<void(RFShownLine&)>& take);
