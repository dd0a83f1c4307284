// How the reader puts paragraphs, cells, sections, boxes and notes together.
#include "platform/richtext/rtf_reader.h"
#include "platform/richtext/rtf_words.h"

namespace {

// Gathers the finished pieces of an RTF text into blocks: paragraphs go to the text, into an open
// cell or into a frame, and cells are collected into rows. takeParagraph closes the paragraph
// being filled, with the state of the current group, and endParagraph or endCell decides where it
// goes. Inner tables wait in m_openRows, one entry for each depth, until their rows move into the
// cell around them. A box or note is read aside: beginAside puts the surroundings away in m_aside,
// endAside brings them back and places what was read. A section is written onto the blocks from
// m_sectionBegin on when it ends.
std::shared_ptr<const CVRichPicture> pictureIn(const std::vector<CVRichBlock>& blocks) {
    for (const CVRichBlock& block : blocks)
        for (const CVRichRun& run : block.paragraph.runs)
            if (run.picture)
                return run.picture;
    return nullptr;
}

} // namespace

// In the same cell, or else right before.
CVParagraph* CVRtfReader::previousParagraph() {
    std::vector<CVRichBlock>& blocks = m_now.tableDepth > 0 ? openRow(m_now.tableDepth).cell : m_text.blocks;
    // A block with cells is a table row or a frame, so it counts as no neighbour and nothing is
    // joined across it.
    return blocks.empty() || !blocks.back().cells.empty() ? nullptr : &blocks.back().paragraph;
}

// Paragraphs with the same lines around them are framed as one.
void CVRtfReader::joinLines(CVParagraphFormat& format) {
    using enum CVParagraphBit;
    RFFlags<CVParagraphBit> lines;
    for (const CVParagraphBit bit : {lineAbove, lineBelow, linesBeside})
        lines.set(bit, format.onPaper.has(bit));
    CVParagraph* const previous = previousParagraph();
    // The exchange stands first, so that the lines are remembered also where there is no paragraph
    // before. They are kept as the paragraph stated them, not as changed below: a third paragraph
    // with the same lines still matches the second, whose upper line is gone by then.
    if (std::exchange(m_linesBefore, lines) != lines || !previous)
        return;
    previous->format.onPaper.set(lineBelow, false);
    format.onPaper.set(lineAbove, false);
}

// An item that says nothing stands as its list does. So does one that LibreOffice wrote: behind the indent of its style
// comes the sum of both.
void CVRtfReader::indentItem(CVParagraphFormat& format) const {
    const auto list = m_lists.find(format.list);
    // An indent that was named behind the list's own wins, and a level that the list does not have
    // leaves the format as it is.
    if (m_now.namesIndent != m_now.namesIndentOfItem || list == m_lists.end() ||
        size_t(format.listLevel) >= list->second.levels.size())
        return;
    const CVListLevel& level = list->second.levels[size_t(format.listLevel)];
    format.leftIndent = level.leftIndent.value_or(format.leftIndent);
    format.firstIndent = level.firstIndent.value_or(format.firstIndent);
}

// Everything that is said once for the next paragraph is taken by exchange, so that it cannot
// reach a second one. m_now stays, because a following paragraph goes on with the same format.
// Whoever calls this must store the result, since the runs have left m_paragraph.
CVParagraph CVRtfReader::takeParagraph() {
    CVParagraph paragraph = std::exchange(m_paragraph, {});
    paragraph.format = m_now.paragraph;
    indentItem(paragraph.format);
    // Some word processors say it in the group of the first words, and mean the whole paragraph.
    const CVParagraphFormat inGroup = std::exchange(m_linesInGroup, {});
    constexpr RFFlags<CVParagraphBit> kLines{CVParagraphBit::lineAbove, CVParagraphBit::lineBelow,
                                             CVParagraphBit::linesBeside};
    // Lines that the paragraph names itself win over those of the group. An empty paragraph takes
    // none, but what the group said is used up all the same.
    if (!paragraph.runs.empty() && inGroup.onPaper.hasAny(kLines) && !paragraph.format.onPaper.hasAny(kLines)) {
        paragraph.format.onPaper = paragraph.format.onPaper | inGroup.onPaper;
        paragraph.format.lineColor = inGroup.lineColor;
        paragraph.format.linePadding = inGroup.linePadding;
    }
    paragraph.format.startsPage |= std::exchange(m_startsPage, false);
    paragraph.format.usualTab = m_usualTab;
    paragraph.endFormat = m_now.format;
    // Only direct neighbours of one style are joined. A paragraph that does not ask for it stores
    // nullopt and so breaks the chain, even if the next has the old style again.
    const std::optional<int> style = m_now.joinsItsLike ? std::optional(m_now.style) : std::nullopt;
    if (CVParagraph* previous = previousParagraph(); previous && style && style == m_joiningStyle)
        previous->format.joinsNext = paragraph.format.joinsPrevious = true;
    m_joiningStyle = style;
    // Needs the lines that were taken from the group above, or else it would compare the wrong
    // ones.
    joinLines(paragraph.format);
    endPlace(paragraph);
    // countedAs is counted from 1, and 0 means no numbering.
    const Numbering* numbering = m_now.countedAs ? &m_numberings[size_t(m_now.countedAs) - 1] : nullptr;
    const bool isCounted = numbering && numbering->level.numbers != CVListLevel::bullet;
    // With a start of 3 the first item gets 3 + 0 and the next 3 + 1. A paragraph without a
    // number, a bullet too, sets the count back, so that the item behind it is 3 again.
    const int number = isCounted ? numbering->level.start + m_itemNumber : 0;
    m_itemNumber = isCounted ? m_itemNumber + 1 : 0;
    // A marker that the text brought along stays, but its paragraph has been counted above.
    if (numbering && paragraph.marker.empty())
        paragraph.marker = isCounted
                               ? numbering->before + cvListNumber(number, numbering->level.numbers) + numbering->behind
                               : u"\u2022";
    return paragraph;
}

// Inside the instruction of a field the end of a paragraph is only a character of it. In the text,
// the depth of the current group decides between the open cell and the text itself.
void CVRtfReader::endParagraph() {
    if (m_now.target == Target::instruction && m_field)
        m_field->instruction += u'\r';
    if (!isInText())
        return;
    if (m_now.tableDepth > 0) {
        CVParagraph paragraph = takeParagraph();
        endInnerRows(m_now.tableDepth);
        return openRow(m_now.tableDepth).cell.push_back({std::move(paragraph)});
    }
    // A paragraph outside of tables ends the row that is still open. This also leaves at least one
    // entry in m_openRows, which the next line needs for front().
    endRow(1);
    std::ranges::move(std::exchange(m_openRows.front().cell, {}), std::back_inserter(m_text.blocks)); // without a cell
    CVParagraph paragraph = takeParagraph();
    if (m_now.frame && !isEdited() && !m_aside)
        putInFrame(std::move(paragraph));
    else
        m_text.blocks.push_back({std::move(paragraph)});
}

// Neighbours with the same place share a frame, which is as high as its text.
void CVRtfReader::putInFrame(CVParagraph paragraph) {
    const Hanging& hanging = *m_now.frame;
    const CVRect& edges = hanging.edges;
    const CVHangingPlace place{.corner = {edges.left, edges.top},
                               .across = hanging.across,
                               .down = hanging.down,
                               .sideAcross = hanging.sideAcross,
                               .sideDown = hanging.sideDown};
    const CVSize size{edges.width(), edges.height()};
    std::vector<CVRichBlock>& blocks = m_text.blocks;
    // Size and place must both be the same as in the last block. Anything in between, even an
    // ordinary paragraph, makes a new frame.
    if (blocks.empty() || blocks.back().frame != size || blocks.back().frameLook != place)
        blocks.push_back({.cells = {{.right = size.width}}, .height = size.height, .frame = size, .frameLook = place});
    blocks.back().cells.front().blocks.push_back({std::move(paragraph)});
}

// Depths count from 1, so 0 must not come here. Missing levels are made on the way. The reference
// holds only until a deeper row is opened, because the vector may move its entries then.
CVRtfReader::OpenRow& CVRtfReader::openRow(size_t depth) {
    m_openRows.resize(std::max(m_openRows.size(), depth));
    return m_openRows[depth - 1];
}

// Those that somebody forgot to end.
void CVRtfReader::endInnerRows(size_t depth) {
    // Works from the innermost outwards. With three rows open and a depth of 1, the third goes
    // into the cell of the second, which thereby has something to close, and then the second into
    // that of the first.
    while (m_openRows.size() > depth) {
        OpenRow& row = m_openRows.back();
        // Text behind the last finished cell becomes a cell of its own, so that it is not lost
        // with the entry.
        if (!row.cell.empty())
            row.cells.push_back(std::exchange(row.cell, {}));
        endRow(m_openRows.size());
        m_openRows.pop_back();
    }
}

void CVRtfReader::endCell(size_t depth) {
    // Once a row is full, the paragraph stays open and its text runs on into whatever is ended
    // next.
    if (!isInText() || openRow(depth).cells.size() == kMostCells)
        return;
    CVParagraph paragraph = takeParagraph();
    // The inner rows must be in the cell before it is asked whether a table stands last in it.
    endInnerRows(depth);
    OpenRow& row = openRow(depth);
    const bool isBehindTable = !row.cell.empty() && !row.cell.back().cells.empty() && !row.cell.back().frame;
    if (!isBehindTable || !paragraph.runs.empty()) // a cell must end with one, which nobody sees then
        row.cell.push_back({std::move(paragraph)});
    row.cells.push_back(std::exchange(row.cell, {}));
}

static void joinCells(std::vector<CVTableCell>& cells) {
    // From right to left, so that erasing moves no cell that is still to be looked at, and a chain
    // folds up in order: of A, B and C, where B and C go on, C joins B first and then both join A,
    // whose right edge becomes that of C. The first cell has nothing to its left and is not asked.
    for (size_t i = cells.size(); i-- > 1;) {
        if (!cells[i].goesOnFromLeft)
            continue;
        CVTableCell& first = cells[i - 1];
        first.right = cells[i].right;
        for (CVRichBlock& block : cells[i].blocks)
            if (!block.isEmpty())
                first.blocks.push_back(std::move(block));
        cells.erase(cells.begin() + std::ptrdiff_t(i));
    }
}

// The measures of a row may stand before or behind its texts.
void CVRtfReader::endRow(size_t depth) {
    endInnerRows(depth);
    std::vector<std::vector<CVRichBlock>> cells = std::exchange(openRow(depth).cells, {});
    if (cells.empty())
        return;
    // A copy, because the next row may come without measures and then uses these again.
    CVRichBlock row = m_row;
    // The texts decide how many cells there are: measures without a text fall away, and texts
    // without measures get an empty one.
    row.cells.resize(cells.size());
    int left = row.left;
    for (size_t i = 0; i < cells.size(); ++i) {
        CVTableCell& cell = row.cells[i];
        cell.blocks = std::move(cells[i]);
        // Right edges must grow. From a left edge of 0, stated edges of 2000, 1500 and 0 become
        // 2000, 3440 and 4880, as one that does not lie further right is put an inch behind the
        // last.
        left = cell.right = cell.right > left ? cell.right : left + kTwipsPerInch;
    }
    if (!isEdited())
        joinCells(row.cells);
    (depth > 1 ? openRow(depth - 1).cell : m_text.blocks).push_back(std::move(row));
}

void CVRtfReader::breakPage() {
    if (!isInText())
        return;
    if (!m_paragraph.runs.empty()) {
        endParagraph();
        m_place.isBegun = true;
        m_place.begin = uint32_t(m_wordBegin);
    }
    // Set only now: the paragraph that was just ended would have taken the flag for itself. It
    // waits for the next takeParagraph.
    m_startsPage = true;
}

// What is said of the next one belongs to no paragraph.
void CVRtfReader::endSection() {
    // Must come first, so that the last paragraph is among the blocks that get this section.
    breakPage();
    if (m_aside || m_now.target != Target::text)
        return;
    if (m_now.isWanted) {
        m_place.hasFormat = false;
        setInSection();
    }
    // Counted also while nothing is wanted, because headers and footers are assigned by this
    // number.
    ++m_section.number;
    m_isFirstPageOther = false;
}

void CVRtfReader::setInSection() {
    // It is printed on the paper of the first one. Pages that lie on their side are upright there.
    CVTextSection section = m_section;
    // On a page 12000 wide and 16000 high, a section of 13000 loses 1000 at its right. One of
    // 16000 is not below the height and stays as it is, and so does any section if the height is
    // unknown.
    if (m_sectionWidth && m_text.page.width && *m_sectionWidth < m_text.page.height.value_or(0))
        section.right -= *m_sectionWidth - *m_text.page.width;
    for (CVRichBlock& block : std::span(m_text.blocks).subspan(std::min(m_sectionBegin, m_text.blocks.size())))
        block.section = section;
    m_sectionBegin = m_text.blocks.size();
    settleFirstPage();
}

// A section that goes on where another one ends needs even columns there.
// Its header and footer are others, or empty, only if the section says so.
void CVRtfReader::settleFirstPage() {
    const auto isOwn = [&](const auto& part) { return part->isOfFirstPage && part->section == m_section.number; };
    std::vector<std::shared_ptr<const CVSectionPart>>& parts = m_text.sectionParts;
    // Whether the first page differs may be said behind its header, so parts are gathered first
    // and dropped here if it does not.
    if (!m_isFirstPageOther)
        return void(std::erase_if(parts, isOwn));
    // An empty part says that the first page has none.
    for (const CVRichPart kind : {CVRichPart::header, CVRichPart::footer})
        if (std::ranges::none_of(parts, [&](const auto& part) { return isOwn(part) && part->text.part == kind; }))
            parts.push_back(
                std::make_shared<const CVSectionPart>(CVSectionPart{m_section.number, true, {.part = kind}}));
}

void CVRtfReader::balanceColumns() {
    // While something is read aside, m_text.blocks holds its content, where m_sectionBegin means
    // nothing. At 0 there is no section before.
    if (m_sectionBegin == 0 || m_aside)
        return;
    // Goes back to the nearest block with one column, even through several sections.
    for (size_t i = m_sectionBegin; i-- > 0 && m_text.blocks[i].section.columns.count > 1;)
        m_text.blocks[i].section.columns.isBalanced = true;
}

void CVRtfReader::beginAside(Aside::Kind kind, size_t begin) {
    // One thing is read aside at a time: a note within a box, say, simply becomes part of the box.
    if (m_aside || !isInText())
        return;
    // Before m_aside is set, since afterwards no places are noted. The place saved below is then
    // already complete.
    noticeContent();
    const CVRect& edges = m_shape.edges;
    const bool isFrame = kind == Aside::Kind::box && !edges.isEmpty();
    m_aside = Aside{kind,
                    m_outer.size(),
                    begin,
                    std::exchange(m_now.tableDepth, 0),
                    std::exchange(m_paragraph, {}),
                    std::exchange(m_text.blocks, {}),
                    std::exchange(m_openRows, std::vector<OpenRow>(1)),
                    std::exchange(m_row, {}),
                    m_place,
                    isFrame ? std::optional(CVSize{edges.width(), edges.height()}) : std::nullopt,
                    placeOfShape(),
                    cellOfBox()};
    if (kind == Aside::Kind::box) // its text begins anew, also where nobody says so
        m_now.paragraph = {};
}

void CVRtfReader::endAside() {
    // While m_aside is still set, so that this last paragraph goes to the content and neither into
    // a frame nor into the notes of places.
    if (!m_paragraph.runs.empty())
        endParagraph();
    endRow(1);
    // Cleared before keepGroup is called, which does nothing while it is set.
    Aside aside = *std::exchange(m_aside, {});
    std::vector<CVRichBlock> content = std::exchange(m_text.blocks, std::move(aside.blocks));
    m_paragraph = std::move(aside.paragraph);
    m_openRows = std::move(aside.openRows);
    m_row = std::move(aside.row);
    m_place = aside.place;
    if (aside.kind == Aside::Kind::kept)
        return keepGroup(aside.begin, labelOf({content}), pictureIn(content));
    // The open rows must be back by now, or the cell would be looked for in those of the content.
    // The paragraph around is still unfinished, so a box lands before it.
    std::vector<CVRichBlock>& blocks = aside.kind == Aside::Kind::note ? m_notes
                                       : aside.tableDepth > 0          ? openRow(aside.tableDepth).cell
                                                                       : m_text.blocks;
    // Without measures of its own, the text of a box simply flows into its surroundings.
    if (aside.kind == Aside::Kind::box && aside.frame && !content.empty()) {
        aside.cellLook.right = aside.frame->width;
        aside.cellLook.blocks = std::move(content);
        blocks.push_back({.cells = {std::move(aside.cellLook)},
                          .height = aside.frame->height,
                          .frame = aside.frame,
                          .frameLook = aside.look});
        return;
    }
    std::ranges::move(content, std::back_inserter(blocks));
}

// Notes are numbered where they are called, and where they begin.
void CVRtfReader::countNote() {
    // The call comes before beginNote counts, the number within the note after it: the first call
    // gives 0 + 1, and the note that follows shows 1 as well.
    const std::u16string number = cvListNumber(m_noteNumber + (m_aside ? 0 : 1), CVListLevel::decimal);
    m_noteCall = m_wordBegin;
    if (isEdited() && !m_aside)
        return keepGroup(m_wordBegin, number);
    for (const char16_t digit : number + (m_aside ? u" " : u""))
        put(digit);
}

// Whoever edits the text has its number and the note in one piece.
void CVRtfReader::beginNote() {
    ++m_noteNumber;
    std::vector<CVRichRun>& runs = m_paragraph.runs;
    const bool isCalled = !m_aside && !runs.empty() && runs.back().kept && runs.back().kept->starts_with(u"\\chftn");
    // Before beginAside takes the paragraph away. The kept piece then begins at the call instead
    // of the note's group and covers both.
    if (isCalled)
        runs.pop_back();
    beginAside(isEdited() ? Aside::Kind::kept : Aside::Kind::note, isCalled ? m_noteCall : m_now.begin);
}

void CVRtfReader::putPageNumber() {
    if (!isInText() || !isShown())
        return;
    noticeContent();
    // The 1 is only what stands there until the text fills in the live field.
    m_paragraph.runs.push_back({u"1", currentFormat(), u"#PAGE"});
}

void CVRtfReader::keepSectionPart(CVRtfPart part) {
    const bool isOfFirstPage = part == CVRtfPart::firstHeader || part == CVRtfPart::firstFooter;
    // A second reader made from this one reads the part on its own. This one then passes over the
    // group, as enterPart finds it unwanted.
    m_text.sectionParts.push_back(std::make_shared<const CVSectionPart>(
        CVSectionPart{m_section.number, isOfFirstPage, CVRtfReader(*this, part).read()}));
}

void CVRtfReader::enterPart(CVRtfPart part) {
    if (m_partsBegin == 0 && isInHead())
        m_partsBegin = m_topBegin;
    const bool isOfFirstSection = m_section.number == 0;
    if (!isOfFirstSection && m_part == CVRtfPart::body && m_use == CVRtfUse::show && isInText() && !m_aside)
        keepSectionPart(part);
    // Only a part before the first block of the first section is the one asked for. Later ones
    // belong to other sections.
    m_now.isWanted = part == m_part && m_text.blocks.empty() && isOfFirstSection;
    if (!m_now.isWanted)
        m_now.target = Target::skipped;
    else if (m_partBegin == 0)
        m_partBegin = position();
}
