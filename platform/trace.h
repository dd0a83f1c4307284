// What goes on, told on standard error to somebody who looks for a fault:
//
//     ROWFRAME_TRACE=keys,layout,statements rowframe orders.srf --db sales.db --show
#pragma once

#include <string>

enum class CVTraced { keys, layout, statements };

bool cvIsTraced(CVTraced);
void cvTellTrace(CVTraced, std::u16string_view line); // on one line, whatever it holds

// The line is only made when somebody wants to read it.
template <typename Line>
void cvTrace(CVTraced subject, Line line) {
    if (cvIsTraced(subject))
        cvTellTrace(subject, line());
}
