// What the ending of a file's name means, in any case. Both throw when it means nothing, and name those that do.
#pragma once

#include "app/options.h"

#include <optional>

Output outputTo(const std::string& file);
// The same for kinds of file that a Save As dialog of the library does not have. Nothing for all others.
std::optional<Output> outputBeyondDialog(const std::string& file);

// Whether a file has the rows and nothing of their page.
bool holdsPlainRows(const Output& output);
// Whether a file shows the computed fields, and not the rows of the database alone.
bool showsFields(const Output& output);
// Whether a type of rfSaveAs holds the whole report, nested ones and all, and not its rows alone.
bool isOfWholeReport(int saveAsType);
// In UTF-8, unless nothing in a file of the type could say so.
int usualEncoding(int saveAsType);

enum class ImportType { rows, json };
ImportType importTypeOf(const std::string& file);
