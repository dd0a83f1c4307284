// The elements of an XHTML page: filled from texts of attributes, and written so that browsers read the same tree as
// XML and as HTML.
#pragma once

#include "rf/output/web/markup.h"
#include "runtime/xml/document.h"

// A page that becomes XML data is marked where its rows differ.
inline constexpr char16_t kRowMark = 1;                        // in names, around the place of a row in its line
inline constexpr std::u16string_view kValueText = u"value";    // the name of a text node that is the object's value
inline constexpr std::u16string_view kOfRow = u"x.";           // before the name of an attribute that a row gives
inline constexpr std::u16string_view kMarkup = u"valueishtml"; // on an element whose content is the value
inline constexpr std::u16string_view kPlusIcon = u"{$plusicon}", kMinusIcon = u"{$minusicon}"; // the style sheet's

// The name that such an element has in a line whose first row has that number on the page.
std::u16string rfWithRowNumbers(std::u16string_view name, int firstRow);

// Sets what a text like  a=1 b='x y' nowrap  names, in lower case and behind the prefix. What is no name of XML is
// passed over, and so is a bare name that ends the text.
void rfApplyAttributeText(ShrXmlNode& element, std::u16string_view text, std::u16string_view prefix = {});

// Empty elements of HTML are closed at once, all others by an end tag. Comments and instructions are left out.
void rfAppendXhtml(RFMarkup& page, const ShrXmlNode&);
// For content that is written piece by piece.
void rfAppendStartTag(RFMarkup& page, const ShrXmlNode& element);
// As it stands, but for what XML cannot hold.
void rfAppendRawText(RFMarkup& page, std::u16string_view text);
