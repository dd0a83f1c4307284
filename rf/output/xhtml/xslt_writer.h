// Takes the bands of a page as XHTML, and parts them into XML data and an XSLT style sheet that puts them together
// again.
//
//   <NAME firstRow="20">                                 what the browser shows from which row on
//     <detail row="20" at="20">                          a band; "at" is its place, which a sort in the browser changes
//       <NAME_qty readonly="readonly">7</NAME_qty>       an object: its value, and what else may differ by row
//
// Each object has one template. One whose elements differ in kind from row to row, as a list that is text where it is
// protected, has one for each kind, and its data says which with "variant".
#pragma once

#include "rf/output/xhtml/xhtml_args.h"
#include "runtime/xml/writer.h"

#include <unordered_map>

struct RFXSLTBand {
    std::u16string name; // of its element in the data
    int row = 0;
    std::optional<int> at = {};    // nothing: it stands on every page
    std::optional<int> depth = {}; // in a tree: the count of nodes around it
    std::optional<int> node = {};  // the number of the node that it heads
    bool hasData = true;           // false: other pages will need its templates
    bool isSpare = false;          // the pattern of rows that the browser adds
};

class RFXSLTWriter {
public:
    explicit RFXSLTWriter(const RFXHTMLGenArgs&);

    // The `value` of each child of the band names its element in the data. The nodes are used up.
    void TranslateNode(ShrXmlNode& band, const RFXSLTBand&);
    void FillDataRows(); // a short last page is as high as the others

    // The bands stand in `holder`, an element of the frame.
    std::string stylesheetText(ShrXmlNode& frame, ShrXmlNode& holder) const;
    // The script stands in it for the answer to a callback.
    std::string dataText(std::u16string_view stylesheetAddress, std::u16string_view frameStyle,
                         const std::vector<int32_t>& openNodes, std::u16string_view script = {});

private:
    void translateField(ShrXmlNode& element);
    void takeData(ShrXmlNode& element, bool isOutermost);
    void takeAttributes(ShrXmlNode& element, bool isOutermost);
    void takeChoice(ShrXmlNode& input);
    void takeList(ShrXmlNode& list);
    int variantOf(const std::u16string& name, const ShrXmlNode& element, bool isBand);

    const RFXHTMLGenArgs& m_args;
    ShrXmlWriter m_data, m_templates;
    std::unordered_map<std::u16string, std::unordered_map<std::u16string, int>> m_variants; // by name and shape
    std::u16string m_shape;
    int m_row = 0, m_openNodes = 0, m_details = 0;

    // Of the object at hand
    std::vector<ShrXmlAttribute> m_attributes;
    std::u16string m_value;
    std::list<ShrXmlNode> m_markup;
    bool m_hasRadioButtons = false, m_hasChosen = false;
};
