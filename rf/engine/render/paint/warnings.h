// What makes a page come out wrong although painting goes on. The log hears of it once for each object.
#pragma once

#include "platform/draw/text/text.h"

#include <string_view>

class RFBand;
class RFGob;
struct RFInstance;

void rfWarnOfMissingCharacter(RFInstance&, const RFGob&, std::optional<char32_t> missing);
void rfWarnOfMissingPicture(RFInstance&, const RFGob&, std::u16string_view file);
void rfWarnOfUnprintedColor(RFInstance&, int row, const RFBand&);
void rfWarnOfCutReport(RFInstance&, const RFGob&, std::u16string_view why);
// For whatever an object shows on paper.
void rfWarnOfCutNumber(RFInstance&, const RFGob&, const CVFont&, std::u16string_view text, const CVRect&, CVTextFlags);

// Before a report is first painted: expressions that did not compile, objects in a band without height.
void rfWarnOfDefinition(RFInstance&);
// Before it is printed, unless it counts its sheets across itself.
void rfWarnOfSheetsAcross(RFInstance&);
// The same for labels, which do not go on over other sheets.
void rfWarnOfCutLabels(RFInstance&);
