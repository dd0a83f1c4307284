// The attributes of columns that stand in files of their own.
#pragma once

#include "rf/engine/objects/columns/column.h"

#include <bitset>
#include <map>

// The keywords of all edit styles ("edit.limit"), in the order written, then those of the ink settings.
std::vector<RFAttributeSection> rfEditStyleSections();

// Attributes of the table column behind the object: answered and changed here, written with the table.
std::span<const RFAttribute> rfTableColumnAttributes();

// The style that an attribute belongs to; nothing for one that all styles share.
std::optional<RFEditStyle> rfEditStyleOfAttribute(std::u16string_view name);

// As "edit.style" answers it.
std::u16string_view rfEditStyleName(RFEditStyle);

// A mask has arrows or a calendar, not both: what a request just set decides.
void rfSeparateSpinAndCalendar(RFColumnEdit&, std::u16string_view changedAttribute);

// "text TAB on/text TAB off/...": the text is what each value of a check box shows.
std::u16string rfColumnCheckBoxCodeTable(const RFColumnEdit&);

// Reads the style attributes of one statement. They may belong to several styles in some combinations; one style is
// chosen in the end.
class RFEditStyleReader {
public:
    explicit RFEditStyleReader(RFColumnGob& column) : m_column(column) {}

    // To be called before the value of an attribute is read into the column. False when the attribute does not go with
    // those before it.
    bool prepare(std::u16string_view attribute);
    // Leaves the chosen style in the column. Gives the attribute that it lacks, if it does.
    std::u16string_view finish();

private:
    struct Editing {
        RFColumnEdit edit;
        int16_t limit = 0;
        int16_t imeMode = 0;
    };
    RFEditStyle chosen() const;
    void moveTo(RFEditStyle);

    RFColumnGob& m_column;
    RFEditStyle m_current = RFEditStyle::edit;
    std::map<RFEditStyle, Editing> m_others; // what was read for other styles
    RFFlags<RFEditStyle> m_seen;
    std::bitset<8> m_given; // of the attributes that a style cannot do without
};
