// What the reader notes of a text that is edited: where each paragraph stands, and what nobody here can edit.
#include "platform/richtext/rtf_reader.h"
#include "platform/richtext/rtf_words.h"

#include <QStringList>

namespace {

// Each row of an inner table ends with a group for programs that know none. The writer knows that.
size_t behindNestedRow(std::u16string_view text, size_t begin) {
    return text.substr(begin).starts_with(u"{\\nonesttables") ? text.find(u'}', begin) + 1 : begin;
}

} // namespace

// What is seen of a frame or a note while somebody edits the text around it.
std::u16string CVRtfReader::labelOf(const CVRichText& text) {
    constexpr qsizetype kMostLines = 12, kLongestLine = 60;
    QStringList lines;
    for (const QString& line : QStringView(text.plainText()).toString().split(QStringLiteral("\r\n")))
        if (const QString seen = line.simplified(); !seen.isEmpty() && lines.size() < kMostLines)
            lines.append(seen.size() > kLongestLine ? seen.left(kLongestLine) + u'\u2026' : seen);
    return lines.join(u'\n').toStdU16String();
}

// Notes where the first paragraph begins. Before it stands the head, with the tables of the whole text.
void CVRtfReader::beginBody() {
    if (!m_origin || m_origin->headEnd > 0)
        return;
    m_origin->headEnd = std::max<size_t>(m_topBegin, 1);
    m_place = {};
    m_place.isBegun = true;
    m_place.begin = uint32_t(m_topBegin);
}

void CVRtfReader::beginFormat() {
    if (!m_origin || m_aside || !isInText())
        return;
    beginBody();
    endRowDefinition();
    if (!std::exchange(m_place.hasFormat, true))
        m_place.format = uint32_t(m_wordBegin);
}

// Notes where a paragraph begins that has no format of its own: it goes on with that of the last one.
void CVRtfReader::noticeContent() {
    if (!m_origin || m_aside)
        return;
    beginBody();
    endRowDefinition();
    if (!std::exchange(m_place.hasFormat, true)) {
        m_place.format = uint32_t(std::max<size_t>(m_topBegin, m_place.begin));
        m_place.isWhole = false;
    }
    m_place.isWhole = m_place.isWhole && m_place.isBegun && m_place.isPlain;
}

void CVRtfReader::endPlace(CVParagraph& paragraph) {
    if (!m_origin || m_aside)
        return;
    noticeContent();
    Place place = std::exchange(m_place, {});
    place.begin = uint32_t(behindNestedRow(m_all, place.begin));
    if (place.isBegun)
        paragraph.place = {place.begin, place.format, place.isWhole ? uint32_t(m_wordBegin) : 0};
}

// After a row of a table the next paragraph begins anew.
void CVRtfReader::forgetPlace() {
    if (!m_aside)
        m_place = {};
}

void CVRtfReader::beginRowDefinition() {
    if (!m_origin || m_aside || !isInText())
        return;
    beginBody();
    const bool isFirst = m_place.isBegun && !m_place.hasFormat && m_paragraph.runs.empty();
    m_rowDefinition = isFirst ? m_place.begin : m_wordBegin;
}

void CVRtfReader::endRowDefinition() {
    if (!m_rowDefinition || m_aside)
        return;
    m_row.definition = m_all.substr(*m_rowDefinition, m_wordBegin - *m_rowDefinition);
    m_rowDefinition.reset();
    m_place = {};
    m_place.isBegun = m_outer.size() == 1;
    m_place.begin = uint32_t(m_wordBegin);
}

void CVRtfReader::keepWord(std::u16string_view word) {
    constexpr size_t kLongest = 600;
    const bool isInLead = !m_place.hasFormat && !m_aside && m_outer.size() == 1;
    if (m_origin->headEnd == 0 || m_rowDefinition || !isInText() || isInLead)
        return;
    std::u16string& others = CVRtfWords::isOfParagraph(word) ? m_now.paragraph.others : m_now.format.others;
    if (others.size() < kLongest && !others.ends_with(word))
        others += word;
}

void CVRtfReader::keepGroup(size_t begin, std::u16string label, std::shared_ptr<const CVRichPicture> picture) {
    const bool isInLead = !m_place.hasFormat && m_outer.size() == 2 && label.empty() && !picture;
    if (!m_origin || m_aside || m_origin->headEnd == 0 || isInLead)
        return;
    noticeContent();
    const State& around = begin < m_wordBegin ? m_outer.back() : m_now; // a group that ends, or a word
    m_paragraph.runs.push_back({std::move(label),
                                formatIn(around),
                                {},
                                std::move(picture),
                                std::make_shared<const std::u16string>(m_all.substr(begin, position() - begin))});
}

// A row of an inner table is kept with all its texts, as one paragraph of the cell around it.
void CVRtfReader::endNestedRow() {
    m_nestedRow = 0;
    if (!isEdited())
        m_row = std::move(m_outerRow);
    if (!m_origin || m_aside || !m_place.isBegun || m_outer.size() != 2)
        return;
    const size_t begin = behindNestedRow(m_all, m_place.begin);
    const std::u16string_view row = m_all.substr(begin, position() - begin);
    CVParagraph paragraph;
    paragraph.runs.push_back({labelOf({{{std::exchange(m_paragraph, {})}}}),
                              m_outer.back().format,
                              {},
                              {},
                              std::make_shared<const std::u16string>(row)});
    m_openRows.front().cell.push_back({std::move(paragraph)});
    m_place = {};
}

void CVRtfReader::keepOrigin() {
    CVRtfOrigin& origin = *m_origin;
    beginBody();
    origin.text = m_all;
    const bool isClosed = m_outer.empty(); // or else the text was cut off
    origin.end = isClosed ? position() - 1 : m_all.size();
    origin.tail = isClosed && m_place.isBegun ? m_place.begin : origin.end;
    const size_t firstGroup = m_all.find(u'{', 1);
    origin.newTables = origin.fontsEnd > 0 ? origin.fontsEnd + 1 : std::min(firstGroup, origin.headEnd);
    for (const auto& [number, font] : m_fonts) // those of signs have no name, so that no letters are written in them
        origin.fonts[number] = {faceOf(font), font.family};
    origin.colors = m_colors;
    m_text.origin = m_origin;
}
