// The engine's own pictures for the actions of buttons, drawn at any size.
#include "rf/engine/objects/kinds/button.h"
#include "rf/engine/render/paint/parts.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace {

// Outline coordinates run from 0 to this value, and a coordinate equal to it falls on the far edge
// of the square. Changing it rescales every picture, so the outlines would have to be redrawn with
// it.
constexpr int kRaster = 16;

// Filled outlines on a raster of 16 by 16: "x,y x,y x,y; x,y ..."
struct ActionPicture {
    RFButtonAction action;
    std::string_view outlines;
};

// Shared, so that both kinds of retrieving show the same arrow above a bar.
constexpr std::string_view kRetrieve = "6,1 10,1 10,7 13,7 8,12 3,7 6,7; 2,13 14,13 14,15 2,15";

// The lookup takes the first entry with a matching action. An action without an entry draws
// nothing.
constexpr ActionPicture kPictures[] = {
    {RFButtonAction::retrieveYielding, kRetrieve},
    {RFButtonAction::retrieve, kRetrieve},
    {RFButtonAction::cancel, "2,4 4,2 14,12 12,14; 12,2 14,4 4,14 2,12"},
    {RFButtonAction::nextPage, "4,2 12,8 4,14"},
    {RFButtonAction::priorPage, "12,2 4,8 12,14"},
    {RFButtonAction::firstRow, "2,2 4,2 4,14 2,14; 14,2 5,8 14,14"},
    {RFButtonAction::lastRow, "12,2 14,2 14,14 12,14; 2,2 11,8 2,14"},
    {RFButtonAction::sort, "1,2 8,2 8,4 1,4; 1,7 6,7 6,9 1,9; 1,12 4,12 4,14 1,14; "
                           "11,2 13,2 13,10 15,10 12,14 9,10 11,10"},
    {RFButtonAction::filter, "1,2 15,2 10,8 10,13 6,15 6,8"},
    {RFButtonAction::deleteRow, "2,7 14,7 14,10 2,10"},
    {RFButtonAction::appendRow, "2,2 14,2 14,4 2,4; 7,6 9,6 9,9 12,9 12,11 9,11 9,14 7,14 7,11 4,11 4,9 7,9"},
    {RFButtonAction::insertRow, "2,12 14,12 14,14 2,14; 7,2 9,2 9,5 12,5 12,7 9,7 9,10 7,10 7,7 4,7 4,5 7,5"},
    {RFButtonAction::update, "1,8 3,6 6,9 13,2 15,4 6,13"},
    {RFButtonAction::saveRowsAs, "1,1 4,1 4,15 1,15; 12,1 15,4 15,15 12,15; 4,7 12,7 12,9 4,9; 4,13 12,13 12,15 4,15; "
                                 "9,1 11,1 11,5 9,5"},
    {RFButtonAction::print, "4,1 12,1 12,5 4,5; 1,6 15,6 15,12 13,12 13,10 3,10 3,12 1,12; 4,11 12,11 12,15 4,15"},
    {RFButtonAction::preview,
     "2,1 11,1 11,4 9,4 9,3 4,3 4,13 7,13 7,15 2,15; 7,8 11,5 14,8 11,12; 13,10 15,14 14,15 11,12"},
    {RFButtonAction::previewWithRulers, "1,1 15,1 15,4 4,4 4,15 1,15; 7,7 14,7 14,14 7,14"},
    {RFButtonAction::queryMode, "4,5 4,3 6,1 10,1 12,3 12,6 9,9 9,11 7,11 7,8 10,5 10,4 9,3 7,3 6,4 6,5; "
                                "7,13 9,13 9,15 7,15"},
    {RFButtonAction::querySort, "1,5 1,3 3,1 6,1 8,3 8,5 5,8 5,10 3,10 3,7 6,4 6,3 3,3 3,5; 3,12 5,12 5,14 3,14; "
                                "11,2 13,2 13,10 15,10 12,14 9,10 11,10"},
    {RFButtonAction::queryClear, "1,5 1,3 3,1 6,1 8,3 8,5 5,8 5,10 3,10 3,7 6,4 6,3 3,3 3,5; 3,12 5,12 5,14 3,14; "
                                 "8,9 9,8 15,14 14,15; 14,8 15,9 9,15 8,14"},
};

// Takes a number off the front of the view together with the one character behind it, so repeated
// calls walk through the outline: "10,7 13,7" gives 10 and leaves "7 13,7". Without a leading
// digit the result is 0, and a character is still consumed, so the caller's loop always ends.
int takeNumber(std::string_view& text) {
    int number = 0;
    for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
        number = number * 10 + (text[0] - '0');
    text.remove_prefix(std::min<size_t>(1, text.size())); // the separator behind the number
    return number;
}

} // namespace

// Fits the picture into the largest square centred in the area. An unlisted action or an area
// without width or height leaves the device untouched.
void rfDrawActionPicture(CVDevice& device, const CVRect& area, RFButtonAction action, CVColor color) {
    const auto* picture = std::ranges::find(kPictures, action, &ActionPicture::action);
    const int size = std::min(area.width(), area.height());
    if (picture == std::end(kPictures) || size <= 0)
        return;
    // An area of 40 by 20 gives a square of 20 that starts 10 from the left.
    const int left = area.left + (area.width() - size) / 2, top = area.top + (area.height() - size) / 2;
    std::string_view outlines = picture->outlines;
    while (!outlines.empty()) {
        // Without a further semicolon, find returns npos, and the minimum makes the rest of the
        // text the last outline.
        const size_t end = std::min(outlines.find(';'), outlines.size());
        std::string_view outline = outlines.substr(0, end);
        // Skips the semicolon and exactly one space. Outlines joined without that space would lose
        // their first digit.
        outlines.remove_prefix(std::min(end + 2, outlines.size()));
        std::vector<CVPoint> points;
        while (!outline.empty()) {
            // Declarators are evaluated in order, so x is read before y. As two arguments of one
            // call, the order would not be fixed.
            const int x = takeNumber(outline), y = takeNumber(outline);
            // Multiplies before dividing to keep the precision: 6 at a size of 20 gives 120 / 16 =
            // 7, while 6 / 16 would already be 0.
            points.push_back({left + x * size / kRaster, top + y * size / kRaster});
        }
        device.drawPolygon(points, CVPen::none(), CVBrush::solid(color));
    }
}
