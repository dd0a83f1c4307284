// What makes a page come out wrong although painting goes on. The log hears of it once for each object.
#pragma once

#include <string_view>

class CVFont;
class RFGob;
struct RFInstance;

void rfWarnOfMissingCharacters(RFInstance&, const RFGob&, const CVFont&, std::u16string_view text);
void rfWarnOfMissingPicture(RFInstance&, const RFGob&, std::u16string_view file);
