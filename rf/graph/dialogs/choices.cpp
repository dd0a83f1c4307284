/*
 * Builds the lists offered by the property pages as pairs of a code, which goes into the graph,
 * and an entry, which the user sees. The order of the codes written here is the order on screen
 * and is independent of their numeric values. Most texts come from name tables or messages, while
 * colours and line styles also get a small picture drawn on the spot. Nothing is kept between
 * calls, so a page can ask again whenever the data type or chart type has changed.
 */
#include "rf/graph/dialogs/choices.h"

#include "platform/draw/painter_device.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/messages.h"
#include "rf/graph/dialogs/type_icons.h"
#include "rf/graph/model/axis.h"
#include "rf/graph/model/graph_names.h"

#include <algorithm>

namespace {

BGRChoices named(const BGREnumeration& names, std::initializer_list<int> codes) {
    BGRChoices choices;
    for (const int code : codes)
        choices.push_back({code, {names.nameOf(code)}});
    return choices;
}

// Angles in tenths of a degree, indexed by the code of their name: 1 is 450, or 45 degrees, and 3
// is 3150, or 315 degrees. The last two are not in ascending order, which zivNearestRotation has
// to respect.
constexpr int kQuarterTurn = 900, kRotations[] = {0, 450, kQuarterTurn, 3150, 3 * kQuarterTurn};

struct NamedColor {
    std::u16string_view name;
    uint32_t color;
};
// Red is in the lowest byte and blue in the third, hence 0x0000FF for red. Entries that stand for
// system colours are resolved only when the list is built.
constexpr NamedColor kColors[] = {
    {u"Black", 0x000000},
    {u"White", 0xFFFFFF},
    {u"Red", 0x0000FF},
    {u"Fuchsia", 0xFF00FF},
    {u"Lime", 0x00FF00},
    {u"Yellow", 0x00FFFF},
    {u"Blue", 0xFF0000},
    {u"Aqua", 0xFFFF00},
    {u"Maroon", 0x000080},
    {u"Purple", 0x800080},
    {u"Green", 0x008000},
    {u"Olive", 0x008080},
    {u"Navy", 0x800000},
    {u"Teal", 0x808000},
    {u"Gray", 0x808080},
    {u"Silver", 0xC0C0C0},
    {u"Window Text", kWindowTextColor},
    {u"Window Background", 0x40000000},
    {u"Button Face", 0x04000000},
};

// The code keeps the full value, flags included, while the swatch paints only the lower 24 bits. A
// transparent colour gets a grey cross-hatch, as it has no colour to show.
BGRChoice colorChoice(std::u16string_view name, uint32_t color) {
    constexpr CVSize kSwatch = {20, 12};
    CVPictureDevice swatch(kSwatch);
    swatch.drawShape({{0, 0, kSwatch.width, kSwatch.height}}, CVPen::solid(kBlack),
                     color & kTransparentColor ? CVBrush{CVBrushStyle::diagonalCross, 0xC0C0C0}
                                               : CVBrush::solid(color & 0xFFFFFF));
    return {int32_t(color), {std::u16string(name), swatch.picture()}};
}

} // namespace

BGRChoices zivGraphTypeChoices() {
    BGRChoices choices;
    // Names are consecutive messages in the order of this list, not of the type codes: type 11 is
    // the fourth entry and takes chartTypeNames + 3. Moving a type means moving its message too.
    for (const int type : {0, 1, 6, 11, 12, 13, 15, 2, 7, 16, 14, 4, 9, 3, 8, 5, 10})
        choices.push_back(
            {type,
             {rfLoadMessage(RFMessage::chartTypeNames + int(choices.size())), zivGraphTypeIcon(BGRGraphType(type))}});
    return choices;
}

BGRChoices zivSortChoices() {
    return named(kSortNames, {0, 1, 2});
}

BGRChoices zivLegendChoices() {
    return named(kLegendPlaceNames, {0, 4, 3, 1, 2});
}

BGRChoices zivDataTypeChoices(bool withTexts) {
    return withTexts ? named(kDataTypeNames, {1, 2, 4, 5, 3}) : named(kDataTypeNames, {2, 4, 5, 3});
}

// Keeps the units that fit the type. Code 0 is tested apart, being offered for dates and times
// only, and stands at the end because the axis page falls back on the last entry.
BGRChoices zivUnitChoices(RFValueType type) {
    BGRChoices choices = named(kUnitNames, {1, 2, 3, 4, 5, 6, 7, 8, 9, 0});
    std::erase_if(choices, [&](const BGRChoice& unit) {
        return unit.code == 0 ? !rfIsDateTime(type) : !zivUnitFitsType(BGRUnit(unit.code), type);
    });
    return choices;
}

BGRChoices zivScaleChoices(bool isPie) {
    return isPie ? named(kScaleNames, {0}) : named(kScaleNames, {0, 1, 2});
}

BGRChoices zivTickChoices() {
    return named(kTickNames, {0, 2, 1, 3});
}

BGRChoices zivLineChoices() {
    constexpr CVSize kSample = {36, 11};
    BGRChoices choices = named(kLineStyleNames, {5, 0, 1, 2, 3, 4});
    for (BGRChoice& choice : choices) {
        CVPictureDevice sample(kSample);
        // The code of a line style serves directly as the pen style. The white ground is made
        // transparent afterwards so that the sample suits a selected row as well.
        sample.drawLine({0, kSample.height / 2}, {kSample.width, kSample.height / 2}, {CVPenStyle(choice.code)});
        choice.entry.picture = sample.picture().withTransparentColor(kWhite);
    }
    return choices;
}

BGRChoices zivTextChoices(bool isPie) {
    return isPie ? named(kTextNames, {1, 8, 9}) : named(kTextNames, {1, 8, 2, 3, 4, 5, 6, 7});
}

BGRChoices zivFontStyleChoices() {
    return named(kFontStyleNames, {0, 1, 2, 3});
}

BGRChoices zivAlignmentChoices(bool isAutomatic) {
    return isAutomatic ? BGRChoices{{int(BGRAlignment::centre), {rfLoadMessage(RFMessage::automaticAlignment)}}}
                       : named(kAlignmentNames, {1, 0, 2});
}

// The codes start as indexes for the names and are then exchanged for the angles themselves, which
// is what the caller stores.
BGRChoices zivRotationChoices() {
    BGRChoices choices = named(kRotationNames, {0, 1, 2, 3, 4});
    for (BGRChoice& choice : choices)
        choice.code = kRotations[choice.code];
    return choices;
}

int zivNearestRotation(int escapement) {
    // Folds the angle into 0 to 3599, negative ones too: -450 becomes 3150. Only an exact 0 stays
    // upright. Otherwise 100 gives 450, 1000 gives 900, 2000 gives 2700 and 3200 gives 3150.
    const int angle = (escapement % 3600 + 3600) % 3600;
    return kRotations[angle == 0 ? 0 : angle <= 450 ? 1 : angle <= 1800 ? 2 : angle < 3150 ? 4 : 3];
}

BGRChoices zivColorChoices(uint32_t present, bool isBackground) {
    BGRChoices choices;
    // A transparent colour in use keeps its own value as the code, so that it can be found in the
    // list whatever its other bits are.
    if (isBackground)
        choices.push_back(colorChoice(u"Transparent", present & kTransparentColor ? present : kTransparentColor));
    for (const auto& [name, color] : kColors)
        choices.push_back(colorChoice(name, zivResolveSysColor(color)));
    // A colour not yet listed is added at the end, as the list could not show it as selected
    // otherwise. The comparison is with resolved colours, so a system colour matches by its
    // present value.
    if (std::ranges::count(choices, int32_t(present), &BGRChoice::code) == 0)
        choices.push_back(colorChoice(u"Custom", present));
    return choices;
}

std::vector<std::u16string> zivFormatChoices(RFValueType type) {
    if (type == RFValueType::number)
        return {u"[General]", u"[Currency]", u"0", u"0.00", u"#,##0", u"#,##0.00", u"0%", u"0.00%", u"0.00E+00"};
    // Tested before the wider rfIsDateTime, so that a time of day is offered no formats with a
    // date in them.
    if (type == RFValueType::time)
        return {u"[TIME]", u"hh:mm", u"hh:mm:ss", u"h:mm am/pm"};
    if (rfIsDateTime(type))
        return {u"[General]", u"[ShortDate]", u"[LongDate]", u"yyyy", u"mmm yyyy", u"d mmm", u"yyyy-mm-dd", u"hh:mm"};
    return {u"[General]"};
}
