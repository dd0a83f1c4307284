// One graph of a report on paper of its own.
#pragma once

#include <string_view>

class RFRowframe;

// The pages of the report with nothing on them but this graph, as hosts have styled it. False when there is no such
// graph or the file was not written.
bool rfSaveGraphAsPdf(RFRowframe&, std::u16string_view name, std::u16string_view file);
