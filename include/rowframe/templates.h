/* The export settings of a report as lists that a design tool edits: a chain of XML templates, PDF options and XHTML
 * templates, and apart from it the choice for imports. Those of rfInfoRowframe change their report at once.
 *
 * Getters give texts without counting the caller, and null for none; setters count themselves. A list owns the
 * templates that can be reached from its first one. */
#ifndef ROWFRAME_TEMPLATES_H
#define ROWFRAME_TEMPLATES_H

#include "../rowframe.h"

#ifdef __cplusplus
extern "C" {
#endif

enum { RF_LIST_XML = 0, RF_LIST_PDF = 1, RF_LIST_XHTML = 2 };

typedef struct IRF_String IRF_String;
typedef struct IRF_DataTemplateList IRF_DataTemplateList;
typedef struct IRF_ExportDataXMLTemplateListProp IRF_ExportDataXMLTemplateListProp;
typedef struct IRF_ExportDataPDFProperties IRF_ExportDataPDFProperties;
typedef struct IRF_ExportDataXMLTemplate IRF_ExportDataXMLTemplate;
typedef struct IRF_ImportDataXMLTemplate IRF_ImportDataXMLTemplate;
typedef struct IRF_ExportDataXHTMLTemplate IRF_ExportDataXHTMLTemplate;

#define RF_INTERFACE IRF_String
#define RF_SLOTS "slots/IRF_String.inc"
#include "interface.inc"

#define RF_INTERFACE IRF_DataTemplateList
#define RF_SLOTS "slots/IRF_DataTemplateList.inc"
#include "interface.inc"

#define RF_INTERFACE IRF_ExportDataXMLTemplateListProp
#define RF_SLOTS "slots/IRF_ExportDataXMLTemplateListProp.inc"
#include "interface.inc"

#define RF_INTERFACE IRF_ExportDataPDFProperties
#define RF_SLOTS "slots/IRF_ExportDataPDFProperties.inc"
#include "interface.inc"

#define RF_INTERFACE IRF_ExportDataXMLTemplate
#define RF_SLOTS "slots/IRF_ExportDataXMLTemplate.inc"
#include "interface.inc"

#define RF_INTERFACE IRF_ImportDataXMLTemplate
#define RF_SLOTS "slots/IRF_ImportDataXMLTemplate.inc"
#include "interface.inc"

#define RF_INTERFACE IRF_ExportDataXHTMLTemplate
#define RF_SLOTS "slots/IRF_ExportDataXHTMLTemplate.inc"
#include "interface.inc"

/* All are the caller's: texts and lists until Release, templates until Remove or until they are linked into a list. */
RF_API IRF_String* rfCreateString(const char16_t* text);
/* "UTF-16LE": of XML for which no template says otherwise. Gives 0, or a negative status. */
RF_API int32_t rfXMLGetDefaultEncoding(IRF_String** encoding);
RF_API IRF_DataTemplateList* CreateExportDataList(void);
RF_API IRF_DataTemplateList* CreateImportDataList(void);
RF_API IRF_ExportDataXMLTemplate* CreateXMLTemplate(void);
RF_API IRF_ExportDataXHTMLTemplate* CreateXHTMLTemplate(void);

#ifdef __cplusplus
}
#endif
#endif
