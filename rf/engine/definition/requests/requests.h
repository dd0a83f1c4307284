// Questions and changes by property path, the way hosts and scripts speak to a running report:
// "rowframe.color title.font.height #3.dbname" and "title.text='Sales' destroy line_1".
#pragma once

#include "rf/engine/definition/attributes/contexts.h"

#include <optional>
#include <string>
#include <string_view>

struct RFDescribeResult {
    std::u16string text;           // an answer a line; "!" behind the last one when an item could not be answered
    const RFGob* object = nullptr; // what the last item asked about
    int column = 0;
    bool isAnswered = true; // every item of the request
};
RFDescribeResult rfInstanceDescribeEx(RFInstance&, std::u16string_view request);
std::u16string rfInstanceDescribe(RFInstance&, std::u16string_view request);

class RFGob;
class RFRowframe;

// Nothing when all statements were applied, otherwise the error. The statements before a wrong one stay applied.
std::optional<std::u16string> rfInstanceModify(RFInstance&, std::u16string_view request);

// The statements of a request that change what the report consists of. Each is positioned behind its verb.
bool rfModifyTable(RFModifyContext&);         // TABLE(...)
bool rfModifyCreateColumn(RFModifyContext&);  // CREATE tablecolumn(...)
bool rfModifyDestroyColumn(RFModifyContext&); // DESTROY column name
void rfModifyDestroyObject(RFModifyContext&, RFGob&);
void rfModifyFindColumnObjects(const RFRowframe&); // anew, when objects went or columns have new numbers

// Brings everything that follows from the definition up to date, once for a whole request.
void rfModifyRefresh(RFModifyContext&);
// Grid columns and labels follow the requests made so far. Not while a function of the host runs in the middle of a
// walk over the objects: what it asks for waits for the next layout.
void rfArrangeObjects(RFRowframe&);
