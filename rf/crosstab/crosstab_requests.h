// Describe and Modify of "rowframe.crosstab.…".
#pragma once

#include "rf/engine/definition/attributes/attributes.h"

std::span<const RFAttribute> rfCrosstabRequests();
