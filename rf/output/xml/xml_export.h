// The rows of a report as an XML document, with its schema or DTD.
#pragma once

#include "rf/engine/definition/object.h"
#include "rf/engine/report/above/save_as.h"

// 1 or -1. The template says in which encoding; a schema or DTD of its own goes beside the file.
int rfSaveAsXmlWithSchema(RFRowframe&, const RFSaveAsInfo&);

// "data.xml", "data.xmldtd", "data.xmlschema" and "data.xslfo": empty when the export fails.
std::span<const RFAttribute> rfXmlAnswers();
