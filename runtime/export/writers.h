// One function for each format. The table has been found to fit; false leaves an older file as it was.
#pragma once

#include "runtime/export/job.h"

bool ShrWriteTabbedText(ShrExportJob&); // separated_text.cpp
bool ShrWriteCsv(ShrExportJob&);
bool ShrWriteClipboard(ShrExportJob&);
bool ShrWriteDif(ShrExportJob&); // interchange.cpp
bool ShrWriteSylk(ShrExportJob&);
bool ShrWriteSql(ShrExportJob&); // sql_script.cpp
bool ShrWriteWks(ShrExportJob&); // worksheet.cpp
bool ShrWriteWk1(ShrExportJob&);
bool ShrWriteDbase2(ShrExportJob&); // dbase.cpp
bool ShrWriteDbase3(ShrExportJob&);
bool ShrWriteBiff2(ShrExportJob&); // biff.cpp
bool ShrWriteBiff5(ShrExportJob&);
bool ShrWriteBiff8(ShrExportJob&);
bool ShrWriteXlsx(ShrExportJob&); // workbook_module.cpp
bool ShrWriteXlsb(ShrExportJob&);
bool ShrWriteXmlTable(ShrExportJob&); // xml_table.cpp
