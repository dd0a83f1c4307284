// What a report tells about its present state, and about itself as a whole.
#pragma once

#include "rf/engine/definition/attributes.h"

// Rows about the report object. Names without an answer are known, but fail.
std::span<const RFAttribute> rfReportAnswers();
