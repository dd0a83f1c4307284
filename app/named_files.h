// Files that a report itself names, and would write when somebody clicks a button or imports rows.
#pragma once

class Report;

// Leaves only those that do no harm, whoever wrote the report: a PDF file for its print, a log or text for the trace of
// an import, in a folder where people keep documents. Warns of the others.
void refuseStrangeFiles(Report& report);
