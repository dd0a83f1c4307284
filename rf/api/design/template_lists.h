// The export settings as chains of lists for design tools. They are objects of their own; those of a report write every
// change into its definition.
#pragma once

#include "include/rowframe/templates.h"

struct RFInstance;

struct RFReportLists {
    IRF_DataTemplateList* exports;
    IRF_DataTemplateList* imports;
};
// The lists of a report. They show what its definition says now, and belong to it.
RFReportLists rfReportTemplateLists(RFInstance&);
