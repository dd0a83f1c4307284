#pragma once

#include "rf/output/xml/template.h"
#include "runtime/xml/writer.h"

#include <span>

// Comments and instructions.
void rfXmlWriteRemarks(ShrXmlWriter&, const RFXMLReadTemplate&);
// The root of the template with all rows in it, under this name. Attributes of the template go over the given ones.
void rfXmlWriteRows(ShrXmlWriter&, const RFXMLExportContext&, const RFXMLReadTemplate&, std::u16string_view rootName,
                    std::span<const ShrXmlAttribute> attributes);

// The template of a nested report whose root lends the element its attributes; null for most elements.
const RFXMLReadTemplate* rfXmlLeadingNested(const RFXMLItem& element);
bool rfXmlHasAttribute(const RFXMLItem& element, std::u16string_view name);
