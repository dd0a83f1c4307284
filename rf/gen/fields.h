// What the layouts share about one column: its room, its heading, its clauses and its name.
#pragma once

#include "rf/gen/context.h"

// Of a select. Columns are numbered from 1, rows side by side from 0.
int64_t rfSyntaxGenColumnWidth(const RFSyntaxGenContext&, const CVColumnDesc&);
int64_t rfSyntaxGenDisplayHeight(const RFSyntaxGenContext&, const CVColumnDesc&); // 0: it has none of its own
int64_t rfSyntaxGenObjectHeight(const RFSyntaxGenContext&, const CVColumnDesc&);
std::u16string rfSyntaxGenHeading(const RFSyntaxGenContext&, const CVColumnDesc&); // empty: none
int64_t rfSyntaxGenHeadingLineCount(const RFSyntaxGenContext&, const CVColumnDesc&);
std::u16string rfSyntaxGenLabel(const RFSyntaxGenContext&, const CVColumnDesc&);
int rfAlignmentOf(CVJustification, int otherwise);

// What a column says when it has no edit style.
enum class RFDefaultEdits { none, limitAndCase, form, tabular };
void rfSyntaxGenWriteEditing(RFSyntaxGenContext&, const CVColumnDesc&, RFDefaultEdits);

// The name that a column gets in the report, unless it is taken.
std::u16string rfSyntaxGenNameOf(const RFSyntaxGenContext&, int number, bool isHeading = false, int row = -1);
// Nothing is written for a name that is taken, unless another may be made. Gives what was written.
std::u16string rfSyntaxGenWriteName(RFSyntaxGenContext&, int number, bool isHeading, int row, bool makesUnique);
bool rfSyntaxGenComparesBinary(const RFSyntaxGenContext&, const CVColumnDesc&);

// Of a description. A column without a length counts as that many characters.
int64_t rfSyntaxGenColumnWidth(const RFSyntaxGenContext&, const RFDescColumn&, int usualLength = 0);
// Its object is a column or a computed field.
void rfSyntaxGenBeginField(RFSyntaxGenContext&, const RFDescColumn&, std::u16string_view band);
void rfSyntaxGenWriteFieldFont(RFSyntaxGenContext&, const RFDescColumn&);
