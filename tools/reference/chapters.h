// The chapters of the reference that are made from tables.
#pragma once

void rfPrintStatements();
void rfPrintFunctions();
