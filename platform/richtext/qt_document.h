// Rich text in Qt's text document, where it is edited, and back. For the platform itself.
#pragma once

#include "platform/richtext/rich_text.h"

#include <QTextCharFormat>
#include <QTextCursor>
#include <QTextDocument>

// What fields show in a document, where each is edited as one letter.
enum class CVShownFields : std::uint8_t { texts, names };

// Nothing is left to undo, and the document counts as unchanged.
void cvFillDocument(QTextDocument&, const CVRichText&, double pixelsPerInch,
                    CVShownFields fields = CVShownFields::texts);
CVRichText cvTextOfDocument(const QTextDocument&, double pixelsPerInch);

// For the clipboard: what is selected, with its look. Where it ends within a paragraph, that joins the one around it.
CVRichText cvExcerptOf(const QTextCursor& selection, double pixelsPerInch);
void cvInsertExcerpt(QTextCursor& cursor, CVRichText excerpt, double pixelsPerInch, CVShownFields fields);

CVRichFormat cvFormatOf(const QTextCharFormat&);
// To be merged into what a text has: only the styles of the mask are said, and nothing that the format leaves open.
QTextCharFormat cvToQt(const CVRichFormat&, double pixelsPerInch,
                       RFFlags<CVTextStyle> mask = RFFlags<CVTextStyle>::fromWord(0xFF));
CVAlignment cvAlignmentOf(const QTextBlockFormat&);
Qt::Alignment cvToQt(CVAlignment);
