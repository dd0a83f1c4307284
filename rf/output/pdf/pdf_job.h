// Writes a report as a PDF document through the PDF module.
#pragma once

#include "rf/output/pdf/pdf_module.h"
#include "rf/output/print/print_job.h"

// True when the document is complete: under its name, or in the request. Otherwise nothing is left behind.
bool rfRunNativePdfJob(RFInstance& instance, RFNativePdfRequest& request, RFPrintJob::Painter painter = {});

// Saves the report as its PDF settings say. False when a password or restriction was refused: such a document must not
// be written open. Every method of the settings leads here; "distill" and "xslfop" print the report into the document.
bool rfPdfSaveAs(RFInstance& instance, std::u16string_view file);
// Whether the PDF settings ask for documents that can be read aloud. A printer's own documents cannot.
bool rfPdfIsReadAloud(const RFInstance& instance);
// The same with the paper and the pages that the report is printed with.
bool rfPdfPrint(RFInstance& instance, std::u16string_view file, std::u16string_view printOf);
std::vector<std::byte> rfPdfSaveToBlob(RFInstance& instance); // empty: failed
