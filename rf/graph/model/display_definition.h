// How one kind of text of a chart looks, and what it says.
#pragma once

#include "platform/draw/text/font.h"
#include "rf/graph/model/graph_codes.h"
#include "rf/graph/model/graph_colors.h"
#include "runtime/format/display_format.h"

#include <array>
#include <memory>

struct BGRShownText {
    std::u16string text;
    uint32_t formatColor = 0; // that the display format names; 0 for none
};

class QMCPPDISPLAYDEF {
public:
    QMCPPDISPLAYDEF(); // in the default font, with the general format

    QMCPPDRAWCONTEXT colors;
    BGRAlignment alignment = BGRAlignment::left;
    BGRVerticalAlignment verticalAlignment = BGRVerticalAlignment::bottom;
    bool isAutoSized = true; // the height of the font follows the size of the chart
    CVFontSpec font;
    int32_t fontOrientation = 0;
    std::array<uint8_t, 3> fontPrecisions = {3, 0x30, 2}; // output, clipping and quality: only kept for hosts
    std::u16string expression;                            // over the columns of the anchor

    // As hosts get it: "[General]" and "[TIME]" stand in for each other, as the data type asks.
    const std::u16string& displayFormat() const { return m_format; }
    RFValueType dataType() const { return m_dataType; }
    // The type none keeps the present one. False when the text is no format for the type: the old text stays then.
    bool SetDisplayFormat(std::u16string_view text, RFValueType type = RFValueType::none);
    // For texts whose expression decides about the type only later.
    void keepDisplayFormat(std::u16string_view text, RFValueType type = RFValueType::none);
    bool IsValidFormat(std::u16string_view text, RFValueType type = RFValueType::none) const;

    // A value of any type, in the general format when the display format does not fit it.
    BGRShownText Format(const RFValueView&) const;

private:
    std::u16string m_format;
    RFValueType m_dataType = RFValueType::string;
    mutable std::shared_ptr<const ShrDisplayFormat> m_prepared;
    mutable RFValueType m_preparedFor = RFValueType::none;
};

// Without a height. The user's settings may name its face: [Graph] FontName.
CVFontSpec zivGetDefaultFont();
std::u16string zivGetDefaultNumberFormat();
