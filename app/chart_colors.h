// Calmer colours than those that the library gives to series.
#pragma once

#include <rowframe.h>

void colorChart(RFWindow window, const char16_t* name);
