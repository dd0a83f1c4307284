// What a column shows of its items: RFColumnGob::GetText.
#pragma once

#include "runtime/format/display_format.h"

#include <optional>
#include <string>
#include <string_view>

class RFColumnGob;
struct RFInstance;
struct RFShownText;

// What a column shows for any value. The row is -1 for a value of no shown row.
std::u16string_view rfShownValue(RFInstance&, const RFColumnGob&, int row, const RFValueView&, RFShownText& buffer);

// The texts of a column row after row. Most columns show a value in one display format and nothing else: it is looked
// up once. Valid until the definition changes.
class RFShownItems {
public:
    RFShownItems(RFInstance&, const RFColumnGob&);

    // The same as GetText.
    std::u16string_view text(int row, RFShownText& buffer) const;

private:
    RFInstance& m_instance;
    const RFColumnGob& m_column;
    std::optional<ShrDisplayFormat> m_format; // none: the long way
};

// What items are measured and drawn with in reports that replace tabs.
std::u16string rfWithBlanksForTabs(std::u16string_view text);

// Whether the item shows a number and nothing else, which stays on one line however wide it is: so its height is known
// before it is written.
bool rfIsNumberAlone(RFInstance&, const RFColumnGob&, int row);
