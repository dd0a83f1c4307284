// The chapters of the reference that are made from tables.
#pragma once

void rfPrintContents(); // links to all statements
void rfPrintStatements();
void rfPrintFunctions();

// For tests, a line for each row of the operation table that has a name: "left<TAB>sn<TAB>text, number<TAB>browser".
// The last word tells who computes it in a field of a live page.
void rfPrintOperations();
