// Rich text in Qt's text document, where it is edited, and back. For the platform itself.
#pragma once

#include "platform/richtext/rich_text.h"

#include <QTextCharFormat>
#include <QTextDocument>

// Nothing is left to undo, and the document counts as unchanged.
void cvFillDocument(QTextDocument&, const CVRichText&, double pixelsPerInch);
CVRichText cvTextOfDocument(const QTextDocument&, double pixelsPerInch);

CVRichFormat cvFormatOf(const QTextCharFormat&);
// To be merged into what a text has: only the styles of the mask are said, and nothing that the format leaves open.
QTextCharFormat cvToQt(const CVRichFormat&, double pixelsPerInch,
                       RFFlags<CVTextStyle> mask = RFFlags<CVTextStyle>::fromWord(0xFF));
CVAlignment cvAlignmentOf(const QTextBlockFormat&);
Qt::Alignment cvToQt(CVAlignment);
