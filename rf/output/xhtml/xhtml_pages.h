// A live page as XHTML with files for its rules and script, or as XML data with an XSLT style sheet that the browser
// applies. The renderer builds each band as a tree, which the export template may change; it is then written as text
// (elements.h) or parted into data and templates (xslt_writer.h); publishing.h puts the files in their places.
#pragma once

#include <optional>
#include <span>
#include <string>

class RFRowframe;
struct RFAttribute;

// The answers "data.xhtml" and "data.xmlweb". Nothing when a file could not be published; empty for a report that has
// no such page. May run functions of the host, and throws when one destroyed the report.
std::optional<std::u16string> rfGenerateXHTML(const RFRowframe&, bool asXml);
std::span<const RFAttribute> rfXhtmlAnswers();

// The page of one row, for a designer to edit, and its rules as XML.
struct RFBuiltTemplate {
    std::u16string document, styleSheet;
};
std::optional<RFBuiltTemplate> rfBuildXHTMLTemplateText(RFRowframe&);
