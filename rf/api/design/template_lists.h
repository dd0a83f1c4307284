// The export settings as chains of lists for design tools. They are objects of their own; those of a report write every
// change into its definition.
#pragma once

#include "include/rowframe/templates.h"

struct RFInstance;

struct RFReportLists {
    IRF_DataTemplateList* exports;
    IRF_DataTemplateList* imports;
};
// They show what the definition says now, and stay the report's.
RFReportLists rfReportTemplateLists(RFInstance&);
