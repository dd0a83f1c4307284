// What all layouts need for one column: its size, heading, attributes and name.
#pragma once

#include "rf/gen/context.h"

// For columns of a select. Columns are numbered from 1, rows side by side from 0.
int64_t rfSyntaxGenColumnWidth(const RFSyntaxGenContext&, const CVColumnDesc&);
// From the database's catalogue; 0: not given.
int64_t rfSyntaxGenDisplayHeight(const RFSyntaxGenContext&, const CVColumnDesc&);
int64_t rfSyntaxGenObjectHeight(const RFSyntaxGenContext&, const CVColumnDesc&);
std::u16string rfSyntaxGenHeading(const RFSyntaxGenContext&, const CVColumnDesc&); // empty: none
int64_t rfSyntaxGenHeadingLineCount(const RFSyntaxGenContext&, const CVColumnDesc&);
std::u16string rfSyntaxGenLabel(const RFSyntaxGenContext&, const CVColumnDesc&);
int rfAlignmentOf(CVJustification, int otherwise);

// The edit attributes of a column without an edit style.
enum class RFDefaultEdits { none, limitAndCase, form, tabular };
void rfSyntaxGenWriteEditing(RFSyntaxGenContext&, const CVColumnDesc&, RFDefaultEdits);

// The name that a column gets in the report, unless another object has it.
std::u16string rfSyntaxGenNameOf(const RFSyntaxGenContext&, int number, bool isHeading = false, int row = -1);
// Writes the name and returns it. When another object has that name, writes a new one if `makesUnique`, or else
// nothing.
std::u16string rfSyntaxGenWriteName(RFSyntaxGenContext&, int number, bool isHeading, int row, bool makesUnique);
bool rfSyntaxGenComparesBinary(const RFSyntaxGenContext&, const CVColumnDesc&);

// For columns of a description. `usualLength` is used for columns without a length.
int64_t rfSyntaxGenColumnWidth(const RFSyntaxGenContext&, const RFDescColumn&, int usualLength = 0);
// Begins the object, which is a column or a computed field.
void rfSyntaxGenBeginField(RFSyntaxGenContext&, const RFDescColumn&, std::u16string_view band);
void rfSyntaxGenWriteFieldFont(RFSyntaxGenContext&, const RFDescColumn&);
