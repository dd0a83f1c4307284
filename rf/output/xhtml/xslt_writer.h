// Parts a page into an XSLT style sheet, which makes any page of the report, and XML data with the rows of this one:
//
//   <NAME>
//     <band_header row="0"><NAME_title>Orders</NAME_title></band_header>
//     <detail row="20"><NAME_qty>7</NAME_qty> ...</detail>
//
// Each object has one template, made from the first row that shows it. A row whose element is of another kind, as a
// list that is text where it is protected, has a template of its own, and its data says so with "variant". Where rows
// stand side by side, "place" tells the second and later ones from the first. What else a row gives its element (a
// colour, a link, attributes of the definition) goes with the data too. The browser numbers what it shows with
// $pagerow, the first row of the line, counted from the top of the page.
#pragma once

#include "rf/output/xhtml/xslt_fields.h"
#include "runtime/xml/writer.h"

#include <unordered_map>

struct RFXSLTBand {
    std::u16string name; // "detail", or that of a band which stands there once
    int row = 0;
    std::optional<int> at = {};                   // nothing: it stands on every page
    std::optional<int> depth = {};                // in a tree: the count of nodes around it
    std::optional<int> node = {};                 // the number of the node that it heads
    std::optional<std::pair<int, int>> page = {}; // it stands on those that begin with one of these rows
    bool hasData = true;                          // false: other pages will need its templates
    bool isSpare = false;                         // the pattern of rows that the browser adds
};

class RFXSLTWriter {
public:
    explicit RFXSLTWriter(const RFXHTMLGenArgs&);

    void TranslateNode(ShrXmlNode& band, const RFXSLTBand&); // uses the nodes up
    void FillDataRows();                                     // a short last page is as high as the others

    // The bands stand in `holder`, an element of the frame. To be asked once, when there are no more.
    std::string stylesheetText(const ShrXmlNode& frame, const ShrXmlNode& holder);
    // The script stands in it for the answer to a callback.
    std::string GetDataDocumentText(std::u16string_view stylesheetAddress, std::u16string_view script = {});
    // The foreground lies over the page and is part of neither document.
    std::u16string GetFragmentText() const;

private:
    using Field = RFXSLTField;
    using Text = std::u16string_view;

    // The first element of its look, and what serves others like it.
    struct Look {
        Look(const ShrXmlNode& element, int variant) : variant(variant) { example.addCopy(element); }
        bool isLike(const ShrXmlNode&) const;

        ShrXmlNode example{ShrXmlNode::Kind::document};
        const int variant;
        ShrXmlNode* copy = nullptr; // of a band, in its template
        bool hasFields = false;
        std::u16string testedValue = {}; // of a check box
        bool testsForIt = false;         // false: for any other value
    };
    using Looks = std::list<Look>;
    struct TabStop {
        ShrXmlNode* holder;
        int first;
        Text row; // the variable
    };

    // Bands
    Look& bandFor(const std::u16string& name, ShrXmlNode& band);
    void PlaceStaticElement(const ShrXmlNode&, const Field&);
    bool BuildTreeToggleTemplate(ShrXmlNode& icon);
    void CopyForeground(ShrXmlNode& band, int row);
    void addBandCalls(ShrXmlNode& holder) const;

    // Objects
    void translateField(ShrXmlNode& element, bool hasData);
    Look& FindTemplate(const Field&, const ShrXmlNode& element, const std::u16string& name);
    std::u16string GetShortName(const std::u16string& key);

    // Templates (xslt_templates.cpp)
    void copyNode(ShrXmlNode& to, const ShrXmlNode&, const Field&);
    ShrXmlNode& copyElement(ShrXmlNode& to, const ShrXmlNode&, const Field&) const;
    std::u16string ProtectBraces(const ShrXmlAttribute&, const Field&) const;
    void BuildTextInputTemplate(ShrXmlNode& input, const ShrXmlNode& source, const Field&);
    void BuildCheckBoxTemplate(ShrXmlNode& input, const ShrXmlNode& source, const Field&);
    void BuildRadioButtonTemplate(ShrXmlNode& input, const ShrXmlNode& source, const Field&);
    void BuildDropDownTemplate(ShrXmlNode& list, const ShrXmlNode& source, const Field&);
    void BuildAnchorTemplate(ShrXmlNode& anchor, const ShrXmlNode& source, const Field&) const;
    void addTabIndex(ShrXmlNode& control, const ShrXmlNode& source, const Field&);
    void addRowTests(const TabStop&) const;
    std::pair<ShrXmlNode*, bool> addNamedTemplate(const std::u16string& name); // and whether it is new

    const RFXHTMLGenArgs& m_args;
    ShrXmlNode m_stylesheet{ShrXmlNode::Kind::element, u"xsl:stylesheet"};
    ShrXmlNode m_fragment{ShrXmlNode::Kind::element, u"div"};
    ShrXmlWriter m_data{{.expandsEmptyTags = true}};

    std::unordered_map<std::u16string, Looks> m_bands, m_fields; // by the names in their templates' matches
    std::unordered_map<std::u16string, ShrXmlNode*> m_named;
    std::unordered_map<std::u16string, std::u16string> m_shortNames;
    std::vector<TabStop> m_tabStops;
    int m_bandNumber = 0, m_openNodes = 0, m_details = 0;

    int m_variant = 0; // of the template being built
    // The band at hand
    Look* m_band = nullptr;
    bool m_isNewBand = false, m_hasShortNames = false;
    Field::Line m_line{};
};

// XPath has no escapes.
std::u16string rfXPathLiteral(std::u16string_view text);
// Adds an instruction of XSLT, and gives it.
ShrXmlNode& rfAddXsl(ShrXmlNode& to, std::u16string_view instruction,
                     std::initializer_list<std::pair<std::u16string_view, std::u16string_view>> attributes = {});
