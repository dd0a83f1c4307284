// One function for each format. The table has been found to fit; false leaves an older file as it was.
#pragma once

#include "runtime/export/job.h"

#define SHR_EXPORT_FORMAT(name, kind, write, ...) bool write(ShrExportJob&);
#include "runtime/export/formats.inc"
