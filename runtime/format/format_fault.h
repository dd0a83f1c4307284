#pragma once

#include "runtime/value/value.h"

#include <string>
#include <string_view>

// What is wrong with a display format for values of the type (none: of any), for people who write one: a sentence.
// Empty when nothing is. Formats that fit no value are ignored, and one with a decimal comma shows 5.00 as 005.
std::u16string ShrFaultOfFormat(std::u16string_view format, RFValueType type);
