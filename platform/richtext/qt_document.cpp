/*
 * Carries rich text into a QTextDocument for editing and takes it out again, whole or as an
 * excerpt. Filler writes paragraphs and tables with Qt's formats and puts what Qt has no place for
 * into properties of its own; Taker reads both and builds the text anew. Filling numbers the
 * paragraphs, and a Given, held as a property of the document, remembers how they come back when
 * untouched. Taking finds them by these numbers, so an unchanged paragraph keeps its place in the
 * origin and a changed one loses its end. Both ways must use the same pixels per inch and walk the
 * paragraphs in the same order.
 */
#include "platform/richtext/qt_document.h"

#include "platform/draw/qt_shapes.h"
#include "platform/richtext/qt_properties.h"
#include "platform/richtext/rtf.h"
#include "platform/richtext/rtf_origin.h"
#include "platform/rows_by.h"

#include <QAbstractTextDocumentLayout>
#include <QImage>
#include <QPainter>
#include <QTextCursor>
#include <QTextList>
#include <QTextTable>
#include <QUrl>

#include <climits>
#include <cmath>
#include <map>
#include <set>

namespace {

// Qt looks up the handler that measures and draws an object by this number, and runsOf tells by it
// that a character is an object and not text.
constexpr int kFieldObject = QTextFormat::UserObject + 1;
constexpr QChar kFieldMark = QChar::ObjectReplacementCharacter;

// The index here is the value of CVTabStop::Kind. Filler looks up by it and Taker searches for the
// type and takes the index as the kind, so the order must follow the enum. The assertion notices a
// missing entry, but not two that are swapped.
constexpr QTextOption::TabType kTabTypes[] = {QTextOption::LeftTab, QTextOption::RightTab, QTextOption::CenterTab,
                                              QTextOption::DelimiterTab};
static_assert(std::size(kTabTypes) == cvValueCount<CVTabStop::Kind>());
constexpr std::pair<CVBorderSide, QTextFormat::Property> kBorders[] = {
    {CVBorderSide::top, QTextFormat::TableCellTopBorder},
    {CVBorderSide::left, QTextFormat::TableCellLeftBorder},
    {CVBorderSide::bottom, QTextFormat::TableCellBottomBorder},
    {CVBorderSide::right, QTextFormat::TableCellRightBorder},
};
// The line spacing that counts as one line when it is a multiple. 360 becomes 360 * 100 / 240 =
// 150 percent for Qt, and Taker turns 150 percent back into 360.
constexpr int kOneLine = 240;
constexpr char16_t kEmptyText = u'\u200B'; // a format needs a character to hang on

// What a document was filled with. A paragraph that is still the same keeps its place in the origin.
struct Given {
    std::shared_ptr<const CVRtfOrigin> origin;
    std::shared_ptr<const CVRichLists> lists;
    // The index is the number that Filler gave the block as kParagraph. Without an origin this
    // stays empty, and findPlaces then finds nothing to compare with.
    std::vector<CVParagraph> paragraphs = {};
};
using GivenPointer = std::shared_ptr<const Given>;
using PicturePointer = std::shared_ptr<const CVRichPicture>;
using KeptPointer = std::shared_ptr<const std::u16string>;
using RowPointer = std::shared_ptr<const CVRichBlock>;
// The value under this name must be a GivenPointer exactly, with its const, because value() gives
// null for a QVariant that holds another type of pointer.
constexpr const char* kGivenProperty = "given";

// Puts a single object character into the text, which the user can select or delete as a whole.
// The label is what gets drawn; name and result are carried along unseen, for Taker::objectOf to
// read. An empty name means that it is no field but something kept.
void insertField(QTextCursor& cursor, QTextCharFormat format, const QString& name, const QString& label,
                 const QString& result = {}) {
    format.setObjectType(kFieldObject);
    format.setProperty(kField, name);
    format.setProperty(kResult, result);
    format.setProperty(kLabel, label);
    cursor.insertText(QString(kFieldMark), format);
}

// Draws the name of a field, or what is in a frame, on a ground of its own.
class FieldPainter final : public QObject, public QTextObjectInterface {
public:
    using QObject::QObject;

    // Qt asks a handler for its interface through qobject_cast, which ends up here with the
    // interface's identifier. Without this answer the layout would refuse the handler, as the
    // class has no Q_OBJECT and Q_INTERFACES.
    void* qt_metacast(const char* name) override { // what Qt's compiler would write for the interface
        return std::string_view(name) == qobject_interface_iid<QTextObjectInterface*>()
                   ? static_cast<QTextObjectInterface*>(this)
                   : QObject::qt_metacast(name);
    }
    QSizeF intrinsicSize(QTextDocument* document, int, const QTextFormat& format) override {
        const QFontMetricsF font(fontOf(*document, format));
        const QStringList lines = linesOf(format);
        double width = 0;
        // An empty line counts as 0 wide, without the rims, so an object with an empty label takes
        // no room in its line.
        for (const QString& line : lines)
            width = std::max(width, line.isEmpty() ? 0 : font.horizontalAdvance(line) + 2 * kRim);
        // The object stands on the baseline of its line, so the height ends at the last baseline:
        // one ascent, plus a line spacing for each further line. The last descent is left out here
        // and painted over by drawObject.
        return {width, font.ascent() + font.lineSpacing() * double(lines.size() - 1)};
    }
    void drawObject(QPainter* painter, const QRectF& rect, QTextDocument* document, int,
                    const QTextFormat& format) override {
        const QFont font = fontOf(*document, format);
        const QFontMetricsF metrics(font);
        // The ground reaches below the given rectangle by the descent that intrinsicSize leaves
        // out. Otherwise letters such as g would hang out of the grey.
        painter->fillRect(rect.adjusted(0, 0, 0, metrics.descent()), QColor(225, 225, 225));
        painter->setFont(font);
        painter->setPen(Qt::black);
        QPointF baseline = rect.topLeft() + QPointF(kRim, metrics.ascent());
        for (const QString& line : linesOf(format)) {
            painter->drawText(baseline, line);
            baseline.ry() += metrics.lineSpacing();
        }
    }

private:
    static constexpr int kRim = 2;
    // An empty label still gives one line, so that the height stays that of a line and the number
    // of further lines is 0, not -1.
    static QStringList linesOf(const QTextFormat& format) {
        const QString name = format.stringProperty(kLabel);
        return name.isEmpty() ? QStringList(QString()) : name.split(u'\n');
    }
    static QFont fontOf(const QTextDocument& document, const QTextFormat& format) {
        // What the format does not say of the font comes from the document's default font, as it
        // does for the ordinary text around the object.
        return format.toCharFormat().font().resolve(document.defaultFont());
    }
};

// Kept as one letter of a font of signs: {\f1\'a8}
bool isSign(const CVRichRun& run) {
    // Of kLetter just the length counts, its digits standing for whichever two are there. In
    // {\f1\'a8} the number begins at 3 and ends before 4, and 4 plus the 5 characters of kLetter
    // make the full length of 9. Anything longer is more than one letter.
    constexpr std::u16string_view kBegin = u"{\\f", kLetter = u"\\'a8}";
    const std::u16string_view kept = run.kept ? std::u16string_view(*run.kept) : u"";
    const size_t letter = kept.find_first_not_of(u"-0123456789", kBegin.size());
    return kept.starts_with(kBegin) && letter != kept.npos && kept.size() == letter + kLetter.size() &&
           kept.substr(letter).starts_with(u"\\'");
}

// A picture, or what is kept as it is. Of that, only signs are a text, too.
void insertObject(QTextCursor& cursor, const CVRichRun& run, QTextCharFormat format, double pixelsPerInch) {
    // This comes before the choice below, so that a picture that is also kept as it is takes its
    // source along when the format is merged into the image's.
    if (run.kept)
        format.setProperty(kKept, QVariant::fromValue(run.kept));
    const QString text = QString::fromStdU16String(run.text);
    // The text is shown in either case, but it becomes the result just for a sign. Of other kept
    // things Taker therefore gets an empty text, and what is drawn for them does not turn into
    // text of the document.
    if (!run.picture)
        return insertField(cursor, format, {}, text, isSign(run) ? text : QString());
    const CVRichPicture& picture = *run.picture;
    QTextImageFormat image;
    image.merge(format);
    // The name is the address of the shared picture, so runs that share one picture share one
    // resource. The property below holds a pointer to it as well, from which Taker gets the
    // picture back without going through Qt's image.
    image.setName(QStringLiteral("picture:%1").arg(quintptr(&picture)));
    image.setWidth(picture.size.width * pixelsPerInch / kTwipsPerInch);
    image.setHeight(picture.size.height * pixelsPerInch / kTwipsPerInch);
    image.setProperty(kPicture, QVariant::fromValue(run.picture));
    cursor.document()->addResource(QTextDocument::ImageResource, QUrl(image.name()), picture.picture.qt());
    cursor.insertImage(image);
}

// Tries the kinds in a fixed order: picture or kept source, then field, then plain text. A run
// with kept source is inserted as an object even if it has a text, since plain text would lose the
// source.
void insertRun(QTextCursor& cursor, const CVRichRun& run, double pixelsPerInch, CVShownFields fields) {
    QTextCharFormat format = cvToQt(run.format, pixelsPerInch);
    if (run.picture || run.kept)
        return insertObject(cursor, run, std::move(format), pixelsPerInch);
    const QString text = QString::fromStdU16String(run.text), field = QString::fromStdU16String(run.field);
    if (!field.isEmpty()) {
        // A live field shows its text even where names are asked for. The result passed below is
        // the text in both cases, so the choice of what is shown does not change what Taker reads.
        const bool isNamed = fields == CVShownFields::names && !field.startsWith(kCVLiveField);
        format.setProperty(kSwitches, QString::fromStdU16String(run.switches));
        return insertField(cursor, std::move(format), field, isNamed ? field : text, text);
    }
    // Qt would begin a new block at a line feed, so a break within a paragraph goes in as a line
    // separator. An empty run becomes one invisible character, which carries its format; runsOf
    // undoes both.
    cursor.insertText(text.isEmpty() ? QString(QChar(kEmptyText)) : QString(text).replace(u'\n', QChar::LineSeparator),
                      format);
}

// Writes a text into a document at one cursor that moves along. It holds a reference to the text,
// which must outlive it. The numbers and lists it has met stay with it, so one Filler serves one
// text.
class Filler {
public:
    Filler(QTextDocument& document, const CVRichText& text, double pixelsPerInch, CVShownFields fields)
        : m_text(text), m_pixelsPerInch(pixelsPerInch), m_fields(fields), m_cursor(&document) {}

    void fill() {
        std::span<const CVRichBlock> blocks = m_text.blocks;
        while (!blocks.empty()) {
            // Neighbouring blocks that have cells are the rows of one table. If the first block
            // has none, end is the beginning and rows is 0: it is a paragraph, and max() below
            // still moves on by one block.
            const auto end = std::ranges::find_if(blocks, [](const CVRichBlock& block) { return block.cells.empty(); });
            const size_t rows = size_t(end - blocks.begin());
            rows > 0 ? addTable(blocks.first(rows)) : addParagraph(blocks[0].paragraph);
            blocks = blocks.subspan(std::max<size_t>(rows, 1));
        }
    }

    // Formats a paragraph from another text. It joins the document's own list of the same number, if one is left.
    void formatAlone(QTextCursor at, CVParagraph paragraph) {
        const auto isIn = [&](const QTextList* list) {
            return list && list->format().intProperty(kList) == paragraph.format.list &&
                   list->format().intProperty(kListLevel) == paragraph.format.listLevel;
        };
        // The search goes through the whole document from its start and takes the first item with
        // the same list number and level. It must come before the new format is set, which may
        // take the last such item out of its list.
        QTextBlock item = paragraph.format.list ? at.document()->begin() : QTextBlock();
        while (item.isValid() && !isIn(item.textList()))
            item = item.next();
        QTextBlockFormat format = formatOf(paragraph);
        // The number that formatOf gave counts in the other text and would point to a wrong
        // paragraph here. The block keeps the one it had; if it had none, the invalid value clears
        // the property and the paragraph counts as new.
        format.setProperty(kParagraph, at.blockFormat().property(kParagraph));
        // The index of a list makes the block an item of it, and -1 makes it an item of none.
        format.setObjectIndex(item.isValid() ? item.textList()->objectIndex() : -1);
        at.setBlockFormat(format); // at once: a list that loses its last item is gone
        m_cursor = at;
        setEndFormat(paragraph.endFormat);
        if (!item.isValid() && !paragraph.marker.empty())
            joinList(paragraph.format);
    }

private:
    // From twips, 1440 to the inch, to pixels: at 96 pixels per inch 720 twips are 48 pixels.
    // Taker::twips is the inverse and rounds to whole twips.
    double pixels(int twips) const { return twips * m_pixelsPerInch / kTwipsPerInch; }

    // Taker::formatOf reads back what is set here, so a change on one side needs its counterpart
    // on the other. Each call uses up one paragraph number and must happen once for each
    // paragraph, in the order of the text.
    QTextBlockFormat formatOf(const CVParagraph& paragraph) {
        const CVParagraphFormat& format = paragraph.format;
        QTextBlockFormat block;
        block.setAlignment(cvToQt(format.alignment));
        // Ours count in the direction of writing.
        block.setLeftMargin(pixels(format.isRightToLeft ? format.rightIndent : format.leftIndent));
        block.setRightMargin(pixels(format.isRightToLeft ? format.leftIndent : format.rightIndent));
        if (paragraph.marker.empty())
            block.setTextIndent(pixels(format.firstIndent));
        else // Qt puts the marker before the text, where there is room without a hanging indent
            block.setProperty(kFirstIndent, format.firstIndent);
        block.setTopMargin(pixels(format.seenBefore()));
        block.setBottomMargin(pixels(format.seenAfter()));
        // Taker adds the property to the margin and takes its mere presence for joinsPrevious. It
        // is therefore set even if the space is 0; the same holds for the space after.
        if (format.joinsPrevious)
            block.setProperty(kUnseenBefore, format.spaceBefore);
        if (format.joinsNext)
            block.setProperty(kUnseenAfter, format.spaceAfter);
        // Three cases share one number. A positive multiple is a share of the line, a negative
        // number a fixed height and another positive one a least height: -300 gives exactly 300
        // twips in pixels. With 0 nothing is set and Qt's own height stays.
        if (format.isSpacingMultiple && format.lineSpacing > 0)
            block.setLineHeight(format.lineSpacing * 100. / kOneLine, QTextBlockFormat::ProportionalHeight);
        else if (format.lineSpacing != 0)
            block.setLineHeight(pixels(std::abs(format.lineSpacing)), format.lineSpacing < 0
                                                                          ? QTextBlockFormat::FixedHeight
                                                                          : QTextBlockFormat::MinimumHeight);
        if (format.startsPage)
            block.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
        if (format.onPaper.word())
            block.setProperty(kOnPaper, int(format.onPaper.word()));
        if (format.lineColor)
            block.setProperty(kLineColor, *format.lineColor);
        if (format.ground)
            block.setBackground(cvToQt(*format.ground));
        if (format.isRightToLeft)
            block.setLayoutDirection(Qt::RightToLeft);
        QList<QTextOption::Tab> tabs;
        QString leaders;
        for (const CVTabStop& tab : format.tabs) {
            tabs.append({pixels(tab.position), kTabTypes[size_t(tab.kind)], u'.'});
            // One character for each tab, also where the leader is 0, because Taker pairs leaders
            // and tabs by their index.
            leaders += QChar(char16_t(tab.leader));
        }
        block.setTabPositions(tabs);
        block.setProperty(kLeaders, leaders);
        if (!format.others.empty())
            block.setProperty(kOthers, QString::fromStdU16String(format.others));
        // Such a paragraph is no item of a QTextList, whose format would hold list and level, so
        // the block itself keeps them. paragraphOf looks here if the block has no list.
        if (paragraph.marker.empty() && format.list != 0) { // an item that shows none
            block.setProperty(kList, format.list);
            block.setProperty(kListLevel, format.listLevel);
        }
        block.setProperty(kParagraph, m_paragraphs++);
        return block;
    }

    // A cell's first block holds the format of the cell.
    void setEndFormat(const CVRichFormat& format) {
        if (!m_cursor.currentTable() ||
            m_cursor.block() != m_cursor.currentTable()->cellAt(m_cursor).firstCursorPosition().block())
            m_cursor.setBlockCharFormat(cvToQt(format, m_pixelsPerInch));
    }

    void addParagraph(const CVParagraph& paragraph) {
        // A new document, a new cell and the place behind a table each come with an empty block,
        // which the next paragraph uses up. Inserting one there would leave an empty paragraph
        // before it.
        if (!std::exchange(m_isInEmptyBlock, false))
            m_cursor.insertBlock(QTextBlockFormat());
        m_cursor.setBlockFormat(formatOf(paragraph));
        setEndFormat(paragraph.endFormat);
        if (!paragraph.marker.empty())
            joinList(paragraph.format);
        for (const CVRichRun& run : paragraph.runs)
            insertRun(m_cursor, run, m_pixelsPerInch, m_fields);
    }

    // Qt counts a list without levels; one that begins anew below another item is one of its own.
    void joinList(const CVParagraphFormat& paragraph) {
        const CVRichLists noLists;
        const CVRichLists& known = m_text.lists ? *m_text.lists : noLists;
        const auto found = known.find(paragraph.list);
        if (found == known.end() || found->second.levels.empty())
            return;
        // A level deeper than the list knows takes the look of its deepest one.
        const size_t level = std::min(size_t(paragraph.listLevel), found->second.levels.size() - 1);
        std::map<size_t, QTextList*>& levels = m_lists[found->second.counter];
        // An item ends the lists of the levels below it. With levels 0, 1, 0, 1 the third item
        // drops the list of level 1, so the fourth creates a new one that counts from the start,
        // while the third goes on with the list of the first. The map goes by counter, so lists
        // that share one go on with each other's items.
        levels.erase(levels.upper_bound(level), levels.end());
        if (const auto list = levels.find(level); list != levels.end())
            return list->second->add(m_cursor.block());
        const CVListLevel& look = found->second.levels[level];
        QTextListFormat format;
        format.setProperty(kList, paragraph.list);
        format.setProperty(kListLevel, paragraph.listLevel);
        // The margin of the block already holds the indent, and Qt would add that of the list to
        // it.
        format.setIndent(0);
        constexpr QTextListFormat::Style kStyles[] = {QTextListFormat::ListDecimal, QTextListFormat::ListUpperRoman,
                                                      QTextListFormat::ListLowerRoman, QTextListFormat::ListUpperAlpha,
                                                      QTextListFormat::ListLowerAlpha};
        const bool isBullet = look.numbers == CVListLevel::bullet || look.numbers == CVListLevel::none;
        format.setStyle(isBullet ? QTextListFormat::ListDisc
                                 : kStyles[size_t(look.numbers) < std::size(kStyles) ? look.numbers : 0]);
        // The level's own number stands in the text as the character with the value of the level.
        // For level 0 a text of bracket, number, bracket gives both brackets as prefix and suffix.
        // Characters below a space in front are not part of a plain prefix, as the numbers of
        // other levels are written that way, so then no prefix is set.
        if (const size_t number = look.text.find(char16_t(level)); number != look.text.npos) {
            format.setNumberSuffix(QString::fromStdU16String(look.text.substr(number + 1)));
            if (std::ranges::none_of(look.text.substr(0, number), [](char16_t c) { return c < u' '; }))
                format.setNumberPrefix(QString::fromStdU16String(look.text.substr(0, number)));
        }
        levels[level] = m_cursor.createList(format);
    }

    // Rows may divide a table at different places: a cell takes as many columns as any row has below it.
    void addTable(std::span<const CVRichBlock> rows) {
        // The right edges of the cells in all rows, sorted and without duplicates; each makes one
        // column. Rows with edges 1000, 3000 and 2000, 3000 give three columns.
        std::set<int> edges;
        for (const CVRichBlock& row : rows)
            for (const CVTableCell& cell : row.cells)
                edges.insert(cell.right);
        // A table with too many columns is halved by rows until each part has few enough or is a
        // single row. The parts are tables of their own, so no cell is merged across the cut.
        if (constexpr size_t kMostColumns = 100; edges.size() > kMostColumns && rows.size() > 1) {
            addTable(rows.first(rows.size() / 2));
            return addTable(rows.subspan(rows.size() / 2));
        }
        QTextTableFormat format;
        QList<QTextLength> widths;
        // A column is as wide as the distance from the edge before: from a left of 0, edges 1000
        // and 3000 give 1000 and 2000 twips. An edge left of the first row's beginning gives 0 and
        // not a negative width.
        for (int left = rows[0].left; const int edge : edges)
            widths.append(QTextLength(QTextLength::FixedLength, pixels(std::max(edge - std::exchange(left, edge), 0))));
        format.setColumnWidthConstraints(widths);
        format.setBorderCollapse(true);
        format.setBorder(0);
        format.setCellSpacing(0);
        if (rows[0].isRightToLeft)
            format.setLayoutDirection(Qt::RightToLeft);
        QTextTable* table = m_cursor.insertTable(int(rows.size()), int(widths.size()), format);
        for (size_t row = 0; row < rows.size(); ++row) {
            // The row as it was, without what its cells contain, since that lives in the document
            // from here on and Taker puts it back. Cells of the row share this one object, so what
            // is noted in it further down is also seen through cells filled earlier.
            auto look = std::make_shared<CVRichBlock>(rows[row]);
            for (CVTableCell& cell : look->cells)
                cell.blocks.clear();
            int column = 0;
            for (const CVTableCell& cell : rows[row].cells) {
                const bool isLast = &cell == &rows[row].cells.back();
                // The column behind the cell is the number of edges up to its right one: with
                // edges 1000, 2000, 3000 a cell that ends at 2000 ends before column 2. The last
                // cell takes the remaining columns, as the grid has no gaps; its true edge stays
                // in the row's copy.
                const int end =
                    isLast ? int(edges.size()) : int(std::distance(edges.begin(), edges.upper_bound(cell.right)));
                // A cell that ends no further right than the one before it still gets a column, so
                // that it has a place of its own.
                const int width = std::max(end - column, 1);
                const QTextTableCell above = row > 0 ? table->cellAt(int(row) - 1, column) : QTextTableCell();
                // Qt merges rectangles, so a cell goes on from above just if it has the same first
                // column and the same width as the one there.
                if (above.isValid() && goesOnWith(rows[row], cell) && above.column() == column &&
                    above.columnSpan() == width) {
                    CVTableCell& kept = look->cells[size_t(&cell - rows[row].cells.data())];
                    // The merged cell has no place in the document, so its empty paragraphs stay
                    // in the row's copy with the number of the first. The count moves on past
                    // them, or the numbers behind would no longer match the order of the given
                    // text.
                    kept.blocks = cell.blocks;
                    kept.firstParagraph = m_paragraphs;
                    m_paragraphs += int(cell.blocks.size());
                    // The cell above reports the row where it begins. If that is row 0 and this is
                    // row 2, the merge spans 2 - 0 + 1 = 3 rows.
                    table->mergeCells(above.row(), column, int(row) - above.row() + 1, width);
                } else {
                    table->mergeCells(int(row), column, 1, width);
                    fillCell(table->cellAt(int(row), column), look, cell);
                }
                column = std::max(end, column + 1);
            }
        }
        // Qt keeps an empty block behind the table, which serves the paragraph that follows. If
        // none follows, it stays as it is, and isOnlyBesideTable leaves it out later.
        m_cursor.movePosition(QTextCursor::End);
        m_isInEmptyBlock = true;
    }

    // Nobody can type into a part of a merged cell that word processors hide. A row needs a cell of its own.
    static bool goesOnWith(const CVRichBlock& row, const CVTableCell& cell) {
        const auto isMerged = [](const CVTableCell& one) {
            return one.merged == CVTableCell::Merged::withAbove &&
                   std::ranges::all_of(one.blocks, &CVRichBlock::isEmpty);
        };
        // If the whole row went on from above, no cell would begin in it, and addRows finds the
        // row's format in a cell that does.
        return isMerged(cell) && !std::ranges::all_of(row.cells, isMerged);
    }

    // Sets the look of the cell first and then fills it, beginning with the empty block that Qt
    // made. The row hangs on the cell's format, where addRows looks for it.
    void fillCell(QTextTableCell target, const RowPointer& row, const CVTableCell& cell) {
        QTextTableCellFormat format;
        format.setProperty(kRow, QVariant::fromValue(row));
        format.setTopPadding(pixels(cell.paddingTop.value_or(0)));
        // Left and right fall back to the gap of the row if the cell names no padding of its own,
        // top and bottom to 0.
        format.setLeftPadding(pixels(cell.paddingLeft.value_or(row->cellGap)));
        format.setBottomPadding(pixels(cell.paddingBottom.value_or(0)));
        format.setRightPadding(pixels(cell.paddingRight.value_or(row->cellGap)));
        for (const auto& [side, border] : kBorders)
            format.setProperty(border, qreal(cell.borders.has(side)));
        format.setBorderStyle(QTextFrameFormat::BorderStyle_Solid);
        if (cell.borderColor)
            format.setBorderBrush(cvToQt(*cell.borderColor));
        if (cell.ground)
            format.setBackground(cvToQt(*cell.ground));
        if (!cell.blocks.empty()) // which has no other place for this
            format.merge(cvToQt(cell.blocks[0].paragraph.endFormat, m_pixelsPerInch));
        target.setFormat(format);
        m_cursor = target.firstCursorPosition();
        m_isInEmptyBlock = true;
        cvForEachParagraph(cell.blocks, [&](const CVParagraph& paragraph) { addParagraph(paragraph); });
    }

    const CVRichText& m_text;
    const double m_pixelsPerInch;
    const CVShownFields m_fields;
    QTextCursor m_cursor;
    // True while the cursor stands in a block that was not yet used for a paragraph.
    bool m_isInEmptyBlock = true;
    std::map<int, std::map<size_t, QTextList*>> m_lists; // the last of each level
    // The number of the next paragraph in the order of the text, also counting those in merged
    // cells that get no block.
    int m_paragraphs = 0;
};

// Reads a document back into a text. Next to it grows a list of sources, one for each paragraph in
// the order in which they are taken, so one Taker serves one walk through a document.
class Taker {
public:
    explicit Taker(double pixelsPerInch) : m_pixelsPerInch(pixelsPerInch) {}

    // Each paragraph gets the place of the given one from which it may have come.
    CVRichText take(const QTextDocument& document) {
        CVRichText text;
        for (QTextFrame::iterator at = document.rootFrame()->begin(); !at.atEnd(); ++at) {
            if (const auto* table = qobject_cast<const QTextTable*>(at.currentFrame()))
                addRows(text, *table);
            else if (at.currentBlock().isValid() && !isOnlyBesideTable(at))
                text.blocks.push_back({paragraphOf(at.currentBlock())});
        }
        return text;
    }

    // What stands between two places of the document.
    static std::vector<CVRichRun> runsOf(const QTextBlock& block, int begin, int end) {
        std::vector<CVRichRun> runs;
        for (QTextBlock::iterator at = block.begin(); !at.atEnd(); ++at) {
            const QTextFragment fragment = at.fragment();
            if (fragment.position() >= end || fragment.position() + fragment.length() <= begin)
                continue;
            const QTextCharFormat format = fragment.charFormat();
            // Cuts the fragment to what is asked for. One at 10 with 5 characters, asked for from
            // 12 to 14, skips 2 and takes 14 - 10 - 2 = 2 characters.
            const int first = std::max(begin - fragment.position(), 0);
            QString text = fragment.text().mid(first, std::max(end - fragment.position() - first, 0));
            // An empty run that insertRun wrote as an invisible character becomes empty again
            // here, but is still added for its format.
            text.replace(QChar::LineSeparator, u'\n').remove(QChar(kEmptyText));
            if (format.isImageFormat() || format.objectType() == kFieldObject)
                runs.insert(runs.end(), size_t(text.size()), objectOf(format));
            else
                runs.push_back({text.toStdU16String(), cvFormatOf(format)});
        }
        return runs;
    }

    CVParagraph paragraphOf(const QTextBlock& block) {
        CVParagraph paragraph{formatOf(block.blockFormat()), {}, {}, cvFormatOf(block.charFormat())};
        if (block.charFormat().hasProperty(kRow))
            paragraph.endFormat.ground.reset(); // it is the cell's
        const QTextFormat item = block.textList() ? QTextFormat(block.textList()->format()) : block.blockFormat();
        paragraph.format.list = item.intProperty(kList);
        paragraph.format.listLevel = item.intProperty(kListLevel);
        // Filler keeps the first indent of an item in a property, as Qt places the marker by
        // itself; the text indent that formatOf read says nothing of it.
        if (block.textList())
            paragraph.format.firstIndent = block.blockFormat().intProperty(kFirstIndent);
        paragraph.runs = runsOf(block, 0, INT_MAX);
        const QTextBlockFormat format = block.blockFormat();
        // A block that the user makes by dividing another takes over its format and thus its
        // number. Duplicates are expected here and sorted out by findPlaces.
        m_sources.push_back(format.hasProperty(kParagraph) ? format.intProperty(kParagraph) : -1);
        return paragraph;
    }

    // Of each paragraph, where it stood among the given; -1 for new ones.
    const std::vector<int>& sources() const { return m_sources; }

private:
    int twips(double pixels) const { return int(std::lround(pixels * kTwipsPerInch / m_pixelsPerInch)); }

    // Qt keeps a paragraph before and behind every table, and those that we made all have an alignment.
    static bool isOnlyBesideTable(const QTextFrame::iterator& at) {
        const QTextBlock block = at.currentBlock();
        const auto isInTable = [](const QTextBlock& other) {
            return other.isValid() && QTextCursor(other).currentTable();
        };
        return block.length() == 1 && !block.blockFormat().hasProperty(QTextFormat::BlockAlignment) &&
               (isInTable(block.next()) || isInTable(block.previous()));
    }

    void addRows(CVRichText& text, const QTextTable& table) {
        for (int row = 0; row < table.rows(); ++row) {
            // Looks for the first cell that begins in this row, since a merged one reports the row
            // above and holds the format of that row. A row in which no cell holds a row of ours
            // is left out.
            int own = 0; // a cell that does not go on from above
            while (own + 1 < table.columns() && table.cellAt(row, own).row() != row)
                ++own;
            const auto look = table.cellAt(row, own).format().property(kRow).value<RowPointer>();
            if (!look)
                continue;
            CVRichBlock& block = text.blocks.emplace_back(*look);
            QTextTableCell source = table.cellAt(row, 0);
            for (CVTableCell& cell : block.cells) {
                // Blocks that are already in the copy are those of a merged cell, which the
                // document does not show. Their numbers must be added here to keep the sources in
                // step with the paragraphs.
                for (size_t i = 0; i < cell.blocks.size(); ++i)
                    m_sources.push_back(cell.firstParagraph + int(i));
                // A cell that began further up gives nothing here, as its contents were taken with
                // its first row.
                for (QTextFrame::iterator at = source.begin(); source.row() == row && !at.atEnd(); ++at)
                    if (at.currentBlock().isValid())
                        cell.blocks.push_back({paragraphOf(at.currentBlock())});
                // Steps over all the columns of the cell, so that the cells of the row and those
                // of the table advance together.
                source = table.cellAt(row, source.column() + source.columnSpan());
            }
        }
    }

    CVParagraphFormat formatOf(const QTextBlockFormat& block) const {
        CVParagraphFormat format{.alignment = cvAlignmentOf(block),
                                 .leftIndent = twips(block.leftMargin()),
                                 .rightIndent = twips(block.rightMargin()),
                                 .firstIndent = twips(block.textIndent()),
                                 .spaceBefore = twips(block.topMargin()) + block.intProperty(kUnseenBefore),
                                 .spaceAfter = twips(block.bottomMargin()) + block.intProperty(kUnseenAfter),
                                 .joinsPrevious = block.hasProperty(kUnseenBefore),
                                 .joinsNext = block.hasProperty(kUnseenAfter)};
        const double height = block.lineHeight();
        switch (block.lineHeightType()) {
        case QTextBlockFormat::ProportionalHeight:
            format.lineSpacing = int(std::lround(height * kOneLine / 100));
            format.isSpacingMultiple = true;
            break;
        case QTextBlockFormat::FixedHeight:
        case QTextBlockFormat::MinimumHeight:
            // The sign tells the two apart again: a fixed height becomes negative, a least height
            // positive.
            format.lineSpacing = twips(block.lineHeightType() == QTextBlockFormat::FixedHeight ? -height : height);
            break;
        }
        format.startsPage = block.pageBreakPolicy() & QTextFormat::PageBreak_AlwaysBefore;
        format.onPaper = RFFlags<CVParagraphBit>::fromWord(std::uint8_t(block.intProperty(kOnPaper)));
        if (block.hasProperty(kLineColor))
            format.lineColor = block.property(kLineColor).toUInt();
        format.isRightToLeft = block.layoutDirection() == Qt::RightToLeft;
        // The margins were read as left and right on the page; in a paragraph from right to left
        // they change places, which undoes the exchange in Filler.
        if (format.isRightToLeft)
            std::swap(format.leftIndent, format.rightIndent);
        const QString leaders = block.stringProperty(kLeaders);
        for (const QTextOption::Tab& tab : block.tabPositions()) {
            const auto kind = CVTabStop::Kind(std::ranges::find(kTabTypes, tab.type) - kTabTypes);
            const qsizetype number = qsizetype(format.tabs.size());
            // A tab without a character in the leaders, such as one added later, gets the leader
            // 0.
            format.tabs.push_back({twips(tab.position), kind,
                                   CVTabStop::Leader(number < leaders.size() ? leaders[number].unicode() : 0)});
        }
        format.others = block.stringProperty(kOthers).toStdU16String();
        return format;
    }

    // Properties that the object does not have come back as null pointers or empty strings, so one
    // function serves pictures, fields and kept source.
    static CVRichRun objectOf(const QTextCharFormat& format) {
        CVRichRun run{{}, cvFormatOf(format)};
        run.picture = format.property(kPicture).value<PicturePointer>();
        run.kept = format.property(kKept).value<KeptPointer>();
        run.field = format.stringProperty(kField).toStdU16String();
        run.text = format.stringProperty(kResult).toStdU16String();
        run.switches = format.stringProperty(kSwitches).toStdU16String();
        return run;
    }

    const double m_pixelsPerInch;
    std::vector<int> m_sources;
};

// What stands by its number alone must be written anew when any other number of its list is.
void forgetPlacesOfChangedLists(CVRichText& text, const std::vector<CVParagraph>& given,
                                const std::vector<int>& sources) {
    // Without lists the iterator is not compared with anything, as the test of text.lists comes
    // first.
    const auto isByMarkers = [&](const CVParagraph& paragraph) {
        const auto list = text.lists ? text.lists->find(paragraph.format.list) : CVRichLists::const_iterator();
        return text.lists && list != text.lists->end() && list->second.isByMarkers;
    };
    // Two passes are needed, as the change may show in a late item and the earlier ones of the
    // same list must be written anew as well. If the first of three items goes, the others now
    // have the markers 1 and 2 in place of 2 and 3, and the list counts as changed. The markers
    // must have been counted and the places found before.
    std::set<int> changed;
    size_t index = 0;
    cvForEachParagraph(text.blocks, [&](const CVParagraph& paragraph) {
        const int source = sources[index++];
        if (isByMarkers(paragraph) &&
            (paragraph.place.end == 0 || source < 0 || given[size_t(source)].marker != paragraph.marker))
            changed.insert(paragraph.format.list);
    });
    cvForEachParagraph(text.blocks, [&](CVParagraph& paragraph) {
        if (isByMarkers(paragraph) && changed.contains(paragraph.format.list))
            paragraph.place.end = 0;
    });
}

// The end of a section, with all that is said of the next one, stays when the paragraph behind it goes.
void keepSections(CVRichText& text, const Given& given, const std::vector<CVParagraph*>& found) {
    const auto endsSection = [&](const CVRtfPlace& place) {
        return given.origin &&
               given.origin->part(place.begin, place.format).find(u"\\sect") != std::u16string_view::npos;
    };
    // Goes backwards so that the nearest lost section end wins. If two paragraphs in a row are
    // gone, the later hands its place on first; for the earlier one the next paragraph then ends a
    // section already and is left alone.
    for (size_t i = found.size(); i-- > 0;) {
        const CVRtfPlace& gone = given.paragraphs[i].place;
        if (found[i] || !endsSection(gone))
            continue;
        const auto next = std::find_if(found.begin() + std::ptrdiff_t(i), found.end(), std::identity());
        // A paragraph in a cell cannot take over a section's end, so the next one must stand
        // directly in the text.
        const bool isInText = next != found.end() && std::ranges::any_of(text.blocks, [&](const CVRichBlock& block) {
                                  return &block.paragraph == *next;
                              });
        // Begin and format point to the source of the lost paragraph, where the end of the section
        // stands, and the end of 0 has the paragraph itself written anew.
        if (isInText && !endsSection((*next)->place))
            (*next)->place = {gone.begin, gone.format, 0};
    }
}

void findPlaces(CVRichText& text, const Given& given, const std::vector<int>& sources) {
    // For each given paragraph, the first one in the document that has its number, or null if it
    // is gone. The pointers lead into the text, whose blocks must not be added or removed
    // meanwhile.
    std::vector<CVParagraph*> found(given.paragraphs.size());
    size_t index = 0;
    cvForEachParagraph(text.blocks, [&](CVParagraph& paragraph) {
        const int source = sources[index++];
        // New paragraphs have -1. Numbers beyond the given ones occur when there was no origin and
        // nothing was remembered.
        if (source < 0 || size_t(source) >= found.size())
            return;
        if (found[size_t(source)]) { // it was divided, and only its beginning begins a page
            paragraph.format.startsPage = false;
            return;
        }
        found[size_t(source)] = &paragraph;
        const CVParagraph& before = given.paragraphs[size_t(source)];
        paragraph.place = before.place;
        // Compared with what came back right after filling, so what Qt rounds or joins does not
        // count as a change. A changed paragraph keeps its beginning in the origin and loses just
        // its end.
        if (paragraph.format != before.format || paragraph.runs != before.runs ||
            paragraph.endFormat != before.endFormat)
            paragraph.place.end = 0;
    });
    keepSections(text, given, found);
}

// The lists of another text get numbers that are free in the document. One that both have is the same.
void bringLists(CVRichText& excerpt, QTextDocument& document) {
    if (!excerpt.lists)
        return;
    const auto before = document.property(kGivenProperty).value<GivenPointer>();
    Given given = before ? *before : Given();
    CVRichLists lists = given.lists ? *given.lists : CVRichLists();
    // The loop relies on the numbers ascending, so that free ends up behind the highest. Lists 1
    // and 4 with counters 1 and 2 give 5 as the free number and 3 as the counter.
    int free = 1, counter = 1;
    for (const auto& [number, list] : lists) {
        free = number + 1;
        counter = std::max(counter, list.counter + 1);
    }
    std::map<int, int> numbers;
    for (const auto& [number, list] : *excerpt.lists) {
        const auto isSame = [&](const auto& known) { return known.second.levels == list.levels; };
        const auto own = lists.find(number);
        // The list with the same number is preferred if its levels are equal, then any other with
        // equal levels. What comes back into its own document thus keeps its numbers, even if
        // several lists look alike.
        const auto same = own != lists.end() && isSame(*own) ? own : std::ranges::find_if(lists, isSame);
        numbers[number] = same == lists.end() ? free : same->first;
        if (same == lists.end())
            lists[free++] = {list.levels, counter++, true};
    }
    cvForEachParagraph(excerpt.blocks, [&](CVParagraph& paragraph) {
        if (paragraph.format.list != 0)
            paragraph.format.list = numbers[paragraph.format.list];
    });
    excerpt.lists = given.lists = std::make_shared<const CVRichLists>(std::move(lists));
    // The Given is const and may be shared, so a changed copy takes its place. The excerpt gets
    // the same lists, by which Filler can look up the new numbers.
    document.setProperty(kGivenProperty, QVariant::fromValue(std::make_shared<const Given>(std::move(given))));
}

} // namespace

// Replaces the contents of the document. Undo is off meanwhile, which also empties its history, so
// the user cannot go back to before the filling.
void cvFillDocument(QTextDocument& document, const CVRichText& text, double pixelsPerInch, CVShownFields fields) {
    document.setUndoRedoEnabled(false);
    document.clear();
    // Registered once for each layout, as a document may be filled again. The painter belongs to
    // the document and is deleted with it.
    if (!document.documentLayout()->handlerForObject(kFieldObject))
        document.documentLayout()->registerHandler(kFieldObject, new FieldPainter(&document));
    Filler(document, text, pixelsPerInch, fields).fill();
    auto given = std::make_shared<Given>(Given{text.origin, text.lists});
    if (text.origin) {
        cvForEachParagraph(text.blocks, [&](const CVParagraph& paragraph) { given->paragraphs.push_back(paragraph); });
        Taker taker(pixelsPerInch);
        // Takes the text right back to learn how the untouched document reads. Pixels and Qt's
        // formats do not give back the same runs and numbers in every case, and without this step
        // paragraphs that nobody touched could seem changed. Marker and place stay those of the
        // given text.
        const CVRichText taken = taker.take(document);
        size_t index = 0;
        cvForEachParagraph(taken.blocks, [&](const CVParagraph& paragraph) {
            const int source = taker.sources()[index++];
            if (source < 0)
                return;
            CVParagraph& remembered = given->paragraphs[size_t(source)];
            remembered.format = paragraph.format;
            remembered.runs = paragraph.runs;
            remembered.endFormat = paragraph.endFormat;
        });
    }
    document.setProperty(kGivenProperty, QVariant::fromValue(GivenPointer(std::move(given))));
    document.setUndoRedoEnabled(true);
    document.setModified(false);
}

// The order matters: the items are counted first, as their markers are compared at the end, and
// the places are found before those of changed lists are forgotten. A document that was not filled
// here gives a text without origin and lists.
CVRichText cvTextOfDocument(const QTextDocument& document, double pixelsPerInch) {
    Taker taker(pixelsPerInch);
    CVRichText text = taker.take(document);
    const auto given = document.property(kGivenProperty).value<GivenPointer>();
    if (!given)
        return text;
    text.origin = given->origin;
    text.lists = given->lists;
    cvCountItems(text);
    findPlaces(text, *given, taker.sources());
    forgetPlacesOfChangedLists(text, given->paragraphs, taker.sources());
    return text;
}

// A sign is kept with the number of its font, which is another one elsewhere. What is not known stays behind.
static void freeSigns(std::vector<CVRichRun>& runs) {
    // Unknown things go first, while they can still be told by what is kept. Afterwards runs with
    // a text lose their kept source and go on as plain text, and those without one still have it.
    std::erase_if(runs, [](const CVRichRun& run) { return run.kept && run.text.starts_with(kCVUnknown); });
    for (CVRichRun& run : runs)
        if (!run.text.empty())
            run.kept.reset();
}

CVRichText cvExcerptOf(const QTextCursor& selection, double pixelsPerInch) {
    CVRichText excerpt;
    if (const auto given = selection.document()->property(kGivenProperty).value<GivenPointer>())
        excerpt.lists = given->lists;
    Taker taker(pixelsPerInch);
    const int begin = selection.selectionStart(), end = selection.selectionEnd();
    // The block that begins right at the end of the selection counts, too. With abc in a block at
    // 0 and the next at 4, a selection from 0 to 4 gives abc and an empty paragraph, which brings
    // the break between them along. Blocks in cells come as plain paragraphs.
    for (QTextBlock block = selection.document()->findBlock(begin); block.isValid() && block.position() <= end;
         block = block.next()) {
        CVParagraph& paragraph = excerpt.blocks.emplace_back(CVRichBlock{taker.paragraphOf(block)}).paragraph;
        // Format and list are those of the whole paragraph, but its runs are replaced by the part
        // that is selected.
        paragraph.runs = Taker::runsOf(block, begin, end);
        freeSigns(paragraph.runs);
    }
    return excerpt;
}

// The first and the last paragraph may join text that is already there and then keep its format.
// Pasting A and B between x and y gives xA and By, both formatted as xy was. What is inserted
// undoes in one step.
void cvInsertExcerpt(QTextCursor& cursor, CVRichText excerpt, double pixelsPerInch, CVShownFields fields) {
    bringLists(excerpt, *cursor.document());
    cursor.beginEditBlock();
    cursor.removeSelectedText();
    Filler filler(*cursor.document(), excerpt, pixelsPerInch, fields);
    // Read after the selection is gone, so that it is the format of the paragraph in which the
    // text is inserted.
    const QTextCharFormat endFormat = cursor.blockCharFormat();
    bool isWhole = cursor.atBlockStart();
    int left = 0;
    cvForEachParagraph(excerpt.blocks, [&](const CVParagraph&) { ++left; });
    const bool isSeveral = left > 1;
    cvForEachParagraph(excerpt.blocks, [&](CVParagraph& paragraph) {
        for (CVRichRun& run : paragraph.runs) {
            if (fields == CVShownFields::texts && run.text.empty()) // or nobody would see it
                run.text = std::exchange(run.field, {});
            insertRun(cursor, run, pixelsPerInch, fields);
        }
        const QTextCursor pasted(cursor.block());
        if (--left == 0) { // it joins what stands behind it
            // The last paragraph brings its own format just if it came after a break and nothing
            // stands behind it. A single one does not, and its text takes the paragraph format of
            // the place.
            if (isWhole && isSeveral && cursor.atBlockEnd())
                filler.formatAlone(pasted, paragraph);
            return;
        }
        // The new block starts with the format of the place, which the last paragraph keeps unless
        // it is formatted above.
        cursor.insertBlock(cursor.blockFormat(), endFormat);
        // Just the first paragraph can be in doubt, by whether it began at the start of a block.
        // Those after it follow a break that was inserted here and are whole.
        if (std::exchange(isWhole, true))
            filler.formatAlone(pasted, paragraph);
    });
    cursor.endEditBlock();
}
