// Objects that show rich text: columns of that edit style, computed fields of richtext() and richtextfile(), and blobs
// of the file type rtf.
#pragma once

#include "platform/richtext/layout.h"
#include "rf/engine/objects/gob.h"

bool rfShowsRichText(const RFInstance&, const RFGob&);
// The row counts from 0. When a line shows several rows, it is the first of them.
CVRichText rfRichTextOf(RFInstance&, const RFGob&, int row);
// In the object's width, as it was last broken over pages. The last layout of each object is kept, because it is needed
// several times in succession.
std::shared_ptr<CVRichLayout> rfLayOutRichText(RFInstance&, const RFGob&, int row);
// What the text needs, or the object's own height if that is its least.
int32_t rfRichTextHeight(RFInstance&, const RFGob&, int row);

// At the report's present resolution and zoom.
CVRichLook rfRichLook(const RFInstance&);
// The same with the object's width, and the font and colour that its text leaves open.
CVRichLook rfRichLook(RFInstance&, const RFGob&, int row);
// Empty when the host has switched rich text off.
std::u16string rfReportRichTextPlainText(RFInstance&, std::u16string_view richText);
