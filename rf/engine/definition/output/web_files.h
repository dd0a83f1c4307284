// What a generated web page is made of: its table, and the files that go with it.
#pragma once

#include "rf/engine/definition/output/output_setting.h"

class RFHTMLTable : public RFOutputSetting {
public:
    RFHTMLTable() : RFOutputSetting(u"htmltable") {}
    const RFAttributeTable& attributes() const override;

    RFProperty generatesCss, isNotWrapped, border, cellSpacing, cellPadding, width;
    std::u16string styleSheet;
};

// Where a kind of generated file is put and where pages look for it.
class RFPublishedFile : public RFOutputSetting {
public:
    using RFOutputSetting::RFOutputSetting;
    const RFAttributeTable& attributes() const override;

    RFProperty publishPath, resourceBase;
};

class RFCSSGen : public RFPublishedFile {
public:
    RFCSSGen() : RFPublishedFile(u"cssgen") {}
    const RFAttributeTable& attributes() const override;

    RFProperty isForSession; // every session gets a style sheet of its own
};

class RFJSGen : public RFPublishedFile {
public:
    RFJSGen() : RFPublishedFile(u"jsgen") {}
};

class RFXSLTGen : public RFPublishedFile {
public:
    RFXSLTGen() : RFPublishedFile(u"xsltgen") {}
};

class RFXMLGen : public RFPublishedFile {
public:
    RFXMLGen() : RFPublishedFile(u"xmlgen") {}
    const RFAttributeTable& attributes() const override;

    RFProperty isInline; // the data stands in the page
};

class RFXHTMLGen : public RFOutputSetting {
public:
    RFXHTMLGen() : RFOutputSetting(u"xhtmlgen", u") ") {}
    const RFAttributeTable& attributes() const override;

    RFProperty browser;
};
