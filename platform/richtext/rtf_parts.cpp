// A letter with its header and footer, as one text again.
#include "platform/richtext/rtf_reader.h"

#include <QString>

namespace {

// Puts an edited header or footer back into the text it belongs to. Both are read for editing,
// which gives each an origin with its tables and the bounds of its body. If the numbers of the
// part mean the same in the whole text, its body is taken over as it stands; otherwise rewriteFor
// writes it anew and extends the tables of the whole. A last reader then finds the old part, which
// is replaced, or the new one is put behind the head.
CVRichText readToEdit(std::u16string_view text) {
    return cvReadRtf(text, CVRtfPart::body, CVRtfUse::edit);
}

// Of an emptied letter, too: an empty file would be none.
std::u16string rtfOf(std::u16string_view plainText) {
    return QString::fromStdString(cvWriteRtf(CVRichText::ofPlainText(plainText))).toStdU16String();
}

// Fonts, colours and lists go by numbers, which mean the same where one has all that the other has.
bool hasTablesOf(const CVRichText& text, const CVRichText& part) {
    // Both must have been read for editing, as other texts may have no origin.
    const CVRtfOrigin &own = *text.origin, &other = *part.origin;
    const CVRichLists none;
    const CVRichLists &ownLists = text.lists ? *text.lists : none, &otherLists = part.lists ? *part.lists : none;
    return std::ranges::all_of(other.fonts,
                               [&](const auto& font) {
                                   const auto found = own.fonts.find(font.first);
                                   return found != own.fonts.end() && found->second == font.second;
                               }) &&
           other.colors.size() <= own.colors.size() &&
           std::ranges::equal(other.colors, std::span(own.colors).first(other.colors.size())) &&
           std::ranges::all_of(otherLists, [&](const auto& list) {
               const auto found = ownLists.find(list.first);
               return list.second.isByMarkers ||
                      (found != ownLists.end() && found->second.levels == list.second.levels);
           });
}

std::u16string_view bodyOf(const CVRichText& text) {
    // A view into the origin's own copy of the text, which lasts as long as that origin. The
    // closing brace is left out.
    return text.origin->part(text.origin->headEnd, text.origin->end);
}

// The same words, with the numbers of another text's tables. What these lack is added to the text.
std::u16string rewriteFor(std::u16string& text, const CVRichText& whole, CVRichText part) {
    auto origin = std::make_shared<CVRtfOrigin>(*whole.origin);
    // The writer now starts from the tables of the whole text, while nothing from behind its last
    // paragraph is carried along.
    origin->tail = origin->end;
    part.origin = origin;
    // The places point into the part's old text and would mean other words in this origin.
    cvForEachParagraph(part.blocks, [](CVParagraph& paragraph) { paragraph.place = {}; });
    const std::u16string written = QString::fromStdString(cvWriteRtf(part)).toStdU16String();
    const CVRichText read = readToEdit(written);
    // The new head, with whatever was added, before the old body. This changes the caller's text,
    // so positions found in it earlier no longer hold.
    text = std::u16string(read.origin->part(0, read.origin->headEnd)) +
           std::u16string(whole.origin->part(whole.origin->headEnd, whole.origin->text.size()));
    return std::u16string(bodyOf(read));
}

} // namespace

static std::u16string withOnePart(std::u16string_view text, CVRtfPart part, std::u16string_view written) {
    std::u16string whole = cvIsRtf(text) ? std::u16string(text.substr(text.find(u'{'))) : rtfOf(text);
    // What nobody changed leaves the text exactly as it was. This also covers a part that is
    // missing and stays empty.
    if (cvRtfOfPart(whole, part) == written)
        return whole;
    std::u16string body;
    if (!written.empty()) {
        const CVRichText own = readToEdit(whole), other = readToEdit(cvIsRtf(written) ? written : u"{\\rtf1 }");
        body = hasTablesOf(own, other) ? std::u16string(bodyOf(other)) : rewriteFor(whole, own, other);
    }
    // Made only now, because rewriteFor may have lengthened the head. What part() returns points
    // into whole and gives the position directly.
    CVRtfReader reader(whole, part, CVRtfUse::show, false);
    reader.read();
    const std::u16string_view old = reader.part();
    if (old.data() != whole.data()) { // there is one
        const size_t begin = size_t(old.data() - whole.data());
        // Without a space the first letters would join the word before them: \header and Hello
        // would become \headerHello.
        const bool isWordOpen = whole[begin - 1] != u' ' && !body.starts_with(u'\\') && !body.starts_with(u'{');
        return whole.replace(begin, old.size(), isWordOpen ? u' ' + body : body);
    }
    if (body.empty())
        return whole;
    // Looked up anew in the present text, for the same reason.
    const size_t begin = readToEdit(whole).origin->headEnd;
    return whole.insert(begin, (part == CVRtfPart::header ? u"{\\header " : u"{\\footer ") + body + u'}');
}

std::u16string cvRtfWithPart(std::u16string_view text, CVRtfPart part, std::u16string_view written) {
    std::u16string whole = withOnePart(text, part, written);
    if (part != CVRtfPart::header && part != CVRtfPart::footer)
        return whole;
    const CVRtfPart first = part == CVRtfPart::header ? CVRtfPart::firstHeader : CVRtfPart::firstFooter;
    // The text of a header may carry that of the first page as a group, just as cvRtfOfPart builds
    // it. If there is none, the one in the whole text is left alone.
    const std::u16string ofFirstPage = cvRtfOfPart(written, first);
    return ofFirstPage.empty() ? whole : withOnePart(whole, first, ofFirstPage);
}
