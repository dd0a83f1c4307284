// What Describe and Modify know of the part of a report that is in view, in a window or its print preview.
#pragma once

#include "rf/engine/definition/attributes/attributes.h"

std::span<const RFAttribute> rfScrollAnswers();

// A window lays its rows out only when somebody looks.
void rfBringViewUpToDate(RFInstance&);
