// Expressions of a definition that do not compile. The report goes on without them, so somebody must be told.
#pragma once

#include <string>
#include <vector>

struct RFInstance;

struct RFFaultyExpression {
    std::u16string text; // 'total, line 12: expression="totl" does not compile. Nothing is called "totl"; ...'
    bool leavesGap;      // nothing counts in its place: a total is missing on the page, or a group
};
// Those that only name another faulty one are left out: it is the one to mend.
std::vector<RFFaultyExpression> rfFaultyExpressions(RFInstance&);
// Of those that leave a gap, also in nested reports: a line for each.
std::u16string rfGapsOnPages(RFInstance&);
