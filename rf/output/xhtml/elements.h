// The elements of an XHTML page: filled from texts of attributes, and written so that browsers read the same tree as
// XML and as HTML.
#pragma once

#include "runtime/xml/document.h"

// Sets what a text like  a=1 b='x y' nowrap  names, in lower case and behind the prefix. What is no name of XML is
// passed over, and so is a bare name that ends the text.
void rfApplyAttributeText(ShrXmlNode& element, std::u16string_view text, std::u16string_view prefix = {});

// Empty elements of HTML are closed at once, all others by an end tag. Comments and instructions are left out.
void rfAppendXhtml(std::u16string& page, const ShrXmlNode&);
// For content that is written piece by piece.
void rfAppendStartTag(std::u16string& page, const ShrXmlNode& element);
// As it stands, but for what XML cannot hold.
void rfAppendRawText(std::u16string& page, std::u16string_view text);
