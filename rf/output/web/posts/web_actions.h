// What a browser asks of a report: the name of an action, and the context of the page that it shows.
#pragma once

#include <string_view>

class RFRowframe;

// See rfSetHTMLAction in include/rowframe/web.h.
int rfPerformWebAction(RFRowframe&, std::u16string_view action, std::u16string_view context);
