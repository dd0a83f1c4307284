// Attributes of Describe and Modify for the part of a report that is in view, in a window or its print preview.
#pragma once

#include "rf/engine/definition/attributes/attributes.h"

std::span<const RFAttribute> rfScrollAnswers();

// Lays the rows out if that is due, and measures all of them, for exact positions.
void rfBringViewUpToDate(RFInstance&);
