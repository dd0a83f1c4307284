// A template as the export walks it: every node knows where its value comes from, and whether it repeats.
#pragma once

#include "rf/output/xml/export_context.h"
#include "rf/output/xml/values.h"
#include "runtime/xml/document.h"

struct RFXMLFailure {
    std::u16string message;
};

struct RFXMLItem {
    using Kind = ShrXmlNode::Kind;
    static constexpr size_t kNoBand = SIZE_MAX;
    struct Attribute {
        std::u16string name;
        RFXMLValue value;
    };

    bool isText() const { return kind == Kind::text || kind == Kind::cdata; }
    bool isNested() const { return value.kind == RFXMLValue::Kind::nested; }
    bool holdsBand() const;             // itself, or further down
    const RFXMLValue* onlyText() const; // null when the element holds anything else, or nothing

    Kind kind = Kind::element;
    std::u16string name = {};
    RFXMLValue value = {};

    // Of an element
    std::vector<Attribute> attributes = {};
    std::vector<RFXMLItem> children = {};
    size_t bandStart = kNoBand; // the children from here on repeat
    int bandLevel = 0;          // for each group of this level; kEveryRow when there is no band further in
    bool holdsText = false;
    bool isNillable = false;
    std::u16string_view schemaType = u"xs:string";

    static constexpr int kEveryRow = -1;
};

struct RFXMLReadTemplate {
    // Throws RFXMLFailure when the template is no XML.
    explicit RFXMLReadTemplate(const RFXMLExportContext&);

    ShrXmlDeclaration declaration;
    std::optional<ShrXmlDocumentType> type;
    std::vector<RFXMLItem> remarks; // comments and instructions around the root
    RFXMLItem root;
    // So many children of the root stand again for each outermost group, with the band in or behind them.
    size_t headerCount = 0;
};

// From the columns and groups of the report.
RFXMLItem rfXmlDefaultTemplate(const RFXMLExportContext&);
bool rfXmlHeadsGroups(const RFXMLExportContext&);
// Fills in schemaType and isNillable.
void rfXmlChooseTypes(const RFXMLExportContext&, RFXMLItem& root);
