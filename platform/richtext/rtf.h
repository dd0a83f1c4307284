// The Rich Text Format: fonts, styles, colours, alignment, indents, spacing, tabs, breaks, lists, tables, pictures,
// fields, footnotes, Unicode and code pages. Everything else is passed over; no file or address that a text names is
// ever opened.
#pragma once

#include "platform/richtext/rich_text.h"

// The first page of a letter may have a header and a footer of its own.
enum class CVRtfPart : std::int8_t { body, header, footer, firstHeader, firstFooter };

// Whoever edits a text writes it back. It has what nobody can edit here, as runs that are kept, and its origin.
// A text that was the header or footer of another one stands where that did.
enum class CVRtfUse : std::int8_t { show, showAsHeader, showAsFooter, edit };

// A field that a text fills by itself, like PAGE or DATE: its name is this mark and its instruction. No column has
// such a name.
inline constexpr char16_t kCVLiveField = u'#';

bool cvIsRtf(std::u16string_view text);
// A file that a report names may be anything, a list of passwords too: whoever shows it asks first.
bool cvIsRtfFile(std::string_view bytes);
// A file that was cut off has lost its end. One document may stand behind another: only the first is shown.
enum class CVRtfEnd : std::int8_t { proper, cutOff, beforeAnother };
CVRtfEnd cvEndOfRtf(std::u16string_view text);
// Never fails: of a damaged text comes what can be read, and what is no RTF at all is plain text.
CVRichText cvReadRtf(std::u16string_view text, CVRtfPart part = CVRtfPart::body, CVRtfUse use = CVRtfUse::show);
CVRichText cvReadRtfFile(std::string_view bytes, CVRtfPart part = CVRtfPart::body);
// The RTF of a file as a text, with all that is in it.
std::u16string cvRtfOfFile(std::string_view bytes);
// Word processors store each picture once more, for programs that know no other form, and many times as large. The text
// without these.
std::u16string cvRtfWithoutSecondPictures(std::u16string_view text);
// The header or footer of a text as one of its own, with that of the first page beside it; or that of the first page
// alone. Empty when there is none.
std::u16string cvRtfOfPart(std::u16string_view text, CVRtfPart part);
// The other way round: the text with what was written in such a header or footer. An empty one goes.
std::u16string cvRtfWithPart(std::u16string_view text, CVRtfPart part, std::u16string_view written);
// At once, however long their pictures are: it is asked for whatever is painted.
bool cvIsSameRtf(std::u16string_view text, std::u16string_view other);
// All in ASCII.
std::string cvWriteRtf(const CVRichText& text);
// A text as it stands between control words: nothing in it can become one.
std::string cvEscapeRtf(std::u16string_view text);
