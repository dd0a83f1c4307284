// Writes the objects of a band, each by its kind. Shapes, group boxes, graphs, nested reports and embedded objects are
// left out.
#pragma once

#include "rf/output/bands/item_preparer.h"
#include "rf/output/xslfo/writer.h"

#include <array>

class RFButtonGob;
class RFComputeGob;

class RFXSLFOObjects {
public:
    RFXSLFOObjects(RFInstance&, RFXSLFO&);

    // Both in thousandths of an inch, for a row counted from 0.
    int32_t heightOf(const RFBand&, int row);
    int32_t writeBand(const RFBand&, int row, int rowLimit, int64_t top); // gives the room that it took

    int64_t contentWidth = 0;

private:
    struct Item {
        RFXSLFOStyle style;
        int64_t top;
        std::u16string_view text;
        int row;
    };

    int32_t inInches(int32_t length) const;
    int32_t number(const RFProperty&, int row) const;
    Item prepare(const RFGob&, int row, int64_t bandTop);
    int32_t wrapHeight(const RFGob&, Item&) const;
    bool isWritten(const RFGob&, int row) const;
    void write(const RFGob&, Item&);
    void writeText(const RFGob&, Item&, std::u16string_view text);
    void writeCompute(const RFComputeGob&, Item&);
    void writeColumn(const RFColumnGob&, Item&);
    void writeCheckBox(const RFColumnGob&, const Item&);
    void writeRadioButtons(const RFColumnGob&, const Item&);
    void writeButton(const RFButtonGob&, const Item&);
    void writePicture(const Item&, std::u16string_view file, bool isButton);

    RFInstance& m_instance;
    RFXSLFO& m_writer;
    RFItemPreparer m_preparer;
    std::u16string m_plainText; // of the rich text that was prepared last
    std::unordered_map<const RFGob*, std::array<RFXSLFO::Memory, 2>> m_memories; // without and with the Unicode font
};
