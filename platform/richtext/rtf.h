// The Rich Text Format: fonts, styles, colours, alignment, indents, spacing, tabs, breaks, lists, plain tables, PNG and
// JPEG pictures, input fields, Unicode and code pages. Everything else is passed over; no file or address that a text
// names is ever opened.
#pragma once

#include "platform/richtext/rich_text.h"

enum class CVRtfPart : std::int8_t { body, header, footer };

// A text's own page numbers are fields, too, of names that no other field has.
struct CVPageField {
    std::u16string_view instruction, name;
};
inline constexpr CVPageField kCVPageNumber{u"PAGE", u"#page"}, kCVPageCount{u"NUMPAGES", u"#pages"};

bool cvIsRtf(std::u16string_view text);
// Never fails: of a damaged text comes what can be read, and what is no RTF at all is plain text.
CVRichText cvReadRtf(std::u16string_view text, CVRtfPart part = CVRtfPart::body);
CVRichText cvReadRtfFile(std::string_view bytes, CVRtfPart part = CVRtfPart::body);
// All in ASCII.
std::string cvWriteRtf(const CVRichText& text);
// A text as it stands between control words: nothing in it can become one.
std::string cvEscapeRtf(std::u16string_view text);
