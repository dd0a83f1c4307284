// A number or date that lacks digits reads as another one. What is too wide for its field is written in smaller
// letters, and as "###" where nobody could read them: on the screen, on paper and wherever else a report is painted.
#pragma once

#include "platform/draw/text/text.h"

#include <optional>
#include <string>
#include <string_view>

class RFGob;
struct RFInstance;

struct RFWholeNumber {
    CVFont font;
    int percent; // of the field's own letters; 0 where nobody could read it
    std::u16string_view text;
    bool isReadable() const { return percent > 0; }
};

// Nothing for a text that is no number or is turned, and for a number that fits as it is.
std::optional<RFWholeNumber> rfFitNumber(const RFInstance&, const RFGob&, const CVFont&, std::u16string_view text,
                                         const CVRect&, CVTextFlags);
