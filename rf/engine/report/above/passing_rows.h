// Rows that a retrieve passes on as they come, so that there may be more than any memory holds. The report keeps none.
#pragma once

#include <climits>
#include <functional>

class RFColumnTable;

// Who only adds rows wants to know the columns: a retrieve then asks for a few of those that are there.
struct RFFewRows {
    int most = INT_MAX;
};

struct RFPassingRows {
    static constexpr int kAtOnce = 500;
    bool keepsLook = false; // the rows go into a file that shows numbers as a page would
    // Gets the first rows. `next` puts the next ones in their place, and is false behind the last. False when writing
    // them failed. When the retrieve was given up or failed, the file is not kept (CVFileConsent).
    std::function<bool(const RFColumnTable& rows, const std::function<bool()>& next)> take;
};
