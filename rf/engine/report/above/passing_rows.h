// Rows that a retrieve passes on as they come, so that there may be more than any memory holds. The report keeps none.
#pragma once

#include <functional>

class RFColumnTable;

struct RFPassingRows {
    static constexpr int kAtOnce = 500;
    bool keepsLook = false; // whoever takes them shows numbers as a page would
    // Gets the first of them. `next` brings others in their place, and is false behind the last. What was given up or
    // could not be read gets no file: the files ask for consent. False when it has failed itself.
    std::function<bool(const RFColumnTable& rows, const std::function<bool()>& next)> take;
};
