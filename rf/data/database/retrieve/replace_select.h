// Another select for the same columns.
#pragma once

#include <string_view>

class RFRowframe;

int rfReplaceSelect(RFRowframe&, std::u16string_view select);
