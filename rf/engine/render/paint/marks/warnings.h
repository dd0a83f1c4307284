// Log warnings about what makes a page look wrong although painting goes on. Each object is warned of once.
#pragma once

#include <optional>
#include <string_view>

class RFBand;
class RFGob;
class RFReportGob;
struct RFInstance;

void rfWarnOfMissingCharacter(RFInstance&, const RFGob&, std::optional<char32_t> missing);
void rfWarnOfMissingCharacterInLetter(RFInstance&, std::optional<char32_t> missing);
void rfWarnOfMissingPicture(RFInstance&, const RFGob&, std::u16string_view file);
// For a background colour that is not printed. `hidingObject` is the object of a nested report that hides the colours
// of its bands, or null.
void rfWarnOfUnprintedColor(RFInstance&, int row, const RFBand&, const RFReportGob* hidingObject);
void rfWarnOfCutReport(RFInstance&, const RFGob&, std::u16string_view why);
// For values of a chart outside the range of their axis.
void rfWarnOfCutChart(RFInstance&, const RFGob&, std::u16string_view range);
void rfWarnOfDisorderedDates(RFInstance&, const RFGob&);
// For a number on paper that is written in smaller letters, or not at all.
void rfWarnOfNarrowField(RFInstance&, const RFGob&, std::u16string_view number, bool isReadable);
// The same for a text that does not fit.
void rfWarnOfCutText(RFInstance&, const RFGob&, std::u16string_view text, std::u16string_view why = u"It is too small");
// For what reaches below the end of its band, with its text if it has one.
void rfWarnOfLowBand(RFInstance&, const RFGob&, std::u16string_view text = {});

// Before a report is first painted: expressions that did not compile, objects in a band without height.
void rfWarnOfDefinition(RFInstance&);
// Before a report is printed that is wider than one sheet, unless its definition shows the number of sheets across.
void rfWarnOfSheetsAcross(RFInstance&);
bool rfIsWiderThanMeant(RFInstance&);
// Before pages are printed, for what begins in their margins: a form for the whole sheet needs margins of 0.
void rfWarnOfMargins(RFInstance&);
// The same where rows stand side by side in columns of the page, each so many pixels wide.
void rfWarnOfCutColumns(RFInstance&, int32_t width);
// The same for labels, which do not go on over other sheets.
void rfWarnOfCutLabels(RFInstance&);
