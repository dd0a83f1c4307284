#include "platform/richtext/qt_document.h"

#include "platform/draw/qt_shapes.h"

#include <QAbstractTextDocumentLayout>
#include <QImage>
#include <QPainter>
#include <QTextCursor>
#include <QTextList>
#include <QTextTable>
#include <QUrl>

#include <cmath>

namespace {

// What Qt's formats have no place for.
enum Property {
    kHalfPoints = QTextFormat::UserProperty,
    kFamily,
    kField,
    kPictureFile,
    kCellRight,
    kRowLeft,
    kCellGap,
    kMarker,
    kFirstNumber, // of a list
    kFieldName    // of one that stands by its name; letters that are typed beside it inherit this, too
};
constexpr int kFieldObject = QTextFormat::UserObject + 1;
constexpr QChar kFieldMark = QChar::ObjectReplacementCharacter;

constexpr Qt::AlignmentFlag kAlignments[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter, Qt::AlignJustify};
constexpr QTextOption::TabType kTabTypes[] = {QTextOption::LeftTab, QTextOption::RightTab, QTextOption::CenterTab,
                                              QTextOption::DelimiterTab};
constexpr std::pair<CVBorderSide, QTextFormat::Property> kBorders[] = {
    {CVBorderSide::top, QTextFormat::TableCellTopBorder},
    {CVBorderSide::left, QTextFormat::TableCellLeftBorder},
    {CVBorderSide::bottom, QTextFormat::TableCellBottomBorder},
    {CVBorderSide::right, QTextFormat::TableCellRightBorder},
};
constexpr int kOneLine = 240;
constexpr char16_t kEmptyField = u'\u200B'; // a format needs a character to hang on

// The marker of an item, such as 12 and ")".
struct Numbering {
    int number = 1;
    QString behind = QStringLiteral(".");
};

// Nothing for other markers, like letters, 1.2 or endless digits, which nobody counts.
std::optional<Numbering> numberingOf(const QString& marker) {
    constexpr qsizetype kMostDigits = 9; // whoever counts on from there stays within an int
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto end = std::ranges::find_if_not(marker, isDigit);
    if (marker.isEmpty())
        return Numbering();
    const qsizetype length = end - marker.begin();
    if (length == 0 || length > kMostDigits || std::any_of(end, marker.end(), isDigit))
        return std::nullopt;
    return Numbering{marker.left(length).toInt(), marker.mid(length)};
}

std::optional<CVColor> colorOf(const QBrush& brush) {
    const QColor color = brush.color();
    return brush.style() == Qt::NoBrush ? std::nullopt : std::optional(cvRgb(color.red(), color.green(), color.blue()));
}

QTextCharFormat fieldFormat(QTextCharFormat format, const QString& name) {
    format.setObjectType(kFieldObject);
    format.setProperty(kFieldName, name);
    return format;
}

// Draws the name of a field on a ground of its own.
class FieldPainter final : public QObject, public QTextObjectInterface {
public:
    using QObject::QObject;

    void* qt_metacast(const char* name) override { // what Qt's compiler would write for the interface
        return std::string_view(name) == qobject_interface_iid<QTextObjectInterface*>()
                   ? static_cast<QTextObjectInterface*>(this)
                   : QObject::qt_metacast(name);
    }
    QSizeF intrinsicSize(QTextDocument* document, int, const QTextFormat& format) override {
        const QFontMetricsF font(fontOf(*document, format));
        return {font.horizontalAdvance(format.stringProperty(kFieldName)) + 2 * kRim, font.ascent()};
    }
    void drawObject(QPainter* painter, const QRectF& rect, QTextDocument* document, int,
                    const QTextFormat& format) override {
        const QFont font = fontOf(*document, format);
        painter->fillRect(rect.adjusted(0, 0, 0, QFontMetricsF(font).descent()), QColor(225, 225, 225));
        painter->setFont(font);
        painter->setPen(Qt::black);
        painter->drawText(rect.bottomLeft() + QPointF(kRim, 0), format.stringProperty(kFieldName));
    }

private:
    static constexpr int kRim = 2;
    static QFont fontOf(const QTextDocument& document, const QTextFormat& format) {
        return format.toCharFormat().font().resolve(document.defaultFont());
    }
};

class Filler {
public:
    Filler(QTextDocument& document, double pixelsPerInch, CVShownFields fields)
        : m_document(document), m_pixelsPerInch(pixelsPerInch), m_fields(fields), m_cursor(&document) {}

    void fill(std::span<const CVRichBlock> blocks) {
        while (!blocks.empty()) {
            const size_t cells = blocks[0].cells.size();
            size_t count = 1;
            while (cells > 0 && count < blocks.size() && blocks[count].cells.size() == cells)
                ++count;
            cells > 0 ? addTable(blocks.first(count)) : addParagraph(blocks[0].paragraph);
            blocks = blocks.subspan(count);
        }
    }

private:
    double pixels(int twips) const { return twips * m_pixelsPerInch / kTwipsPerInch; }

    QTextBlockFormat formatOf(const CVParagraph& paragraph) const {
        const CVParagraphFormat& format = paragraph.format;
        QTextBlockFormat block;
        block.setAlignment(cvToQt(format.alignment));
        block.setLeftMargin(pixels(format.leftIndent));
        block.setRightMargin(pixels(format.rightIndent));
        block.setTextIndent(pixels(format.firstIndent));
        block.setTopMargin(pixels(format.spaceBefore));
        block.setBottomMargin(pixels(format.spaceAfter));
        if (format.isSpacingMultiple && format.lineSpacing > 0)
            block.setLineHeight(format.lineSpacing * 100. / kOneLine, QTextBlockFormat::ProportionalHeight);
        else if (format.lineSpacing != 0)
            block.setLineHeight(pixels(std::abs(format.lineSpacing)), format.lineSpacing < 0
                                                                          ? QTextBlockFormat::FixedHeight
                                                                          : QTextBlockFormat::MinimumHeight);
        if (format.startsPage)
            block.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
        if (format.isRightToLeft)
            block.setLayoutDirection(Qt::RightToLeft);
        QList<QTextOption::Tab> tabs;
        for (const CVTabStop& tab : format.tabs)
            tabs.append({pixels(tab.position), kTabTypes[size_t(tab.kind)], u'.'});
        block.setTabPositions(tabs);
        if (!paragraph.marker.empty())
            block.setProperty(kMarker, QString::fromStdU16String(paragraph.marker));
        return block;
    }

    void addParagraph(const CVParagraph& paragraph) {
        if (!std::exchange(m_isInEmptyBlock, false))
            m_cursor.insertBlock(QTextBlockFormat());
        m_cursor.setBlockFormat(formatOf(paragraph));
        if (!m_cursor.currentTable() ||
            m_cursor.block() != m_cursor.currentTable()->cellAt(m_cursor).firstCursorPosition().block())
            m_cursor.setBlockCharFormat(
                cvToQt(paragraph.endFormat, m_pixelsPerInch)); // a cell's first block holds its format
        joinList(paragraph.format.list, QString::fromStdU16String(paragraph.marker));
        for (const CVRichRun& run : paragraph.runs)
            run.picture ? addPicture(*run.picture) : addText(run);
    }

    // A list that begins anew, or goes on behind other text, is one of its own.
    void joinList(CVListKind kind, const QString& marker) {
        const int number = numberingOf(marker).value_or(Numbering()).number;
        const bool goesOn = m_list && (kind == CVListKind::bullets || marker.isEmpty() || !numberingOf(marker) ||
                                       number == m_list->format().intProperty(kFirstNumber) + m_list->count());
        QTextListFormat format;
        format.setProperty(kFirstNumber, number);
        format.setStyle(kind == CVListKind::numbers ? QTextListFormat::ListDecimal : QTextListFormat::ListDisc);
        format.setIndent(0);
        if (kind == CVListKind::none)
            m_list = nullptr;
        else if (goesOn && m_list->format().style() == format.style())
            m_list->add(m_cursor.block());
        else
            m_list = m_cursor.createList(format);
    }

    void addText(const CVRichRun& run) {
        QTextCharFormat format = cvToQt(run.format, m_pixelsPerInch);
        if (!run.field.empty() && m_fields == CVShownFields::names)
            return m_cursor.insertText(QString(kFieldMark),
                                       fieldFormat(std::move(format), QString::fromStdU16String(run.field)));
        if (!run.field.empty())
            format.setProperty(kField, QString::fromStdU16String(run.field));
        const QString text = run.text.empty() ? QString(QChar(kEmptyField)) : QString::fromStdU16String(run.text);
        m_cursor.insertText(QString(text).replace(u'\n', QChar::LineSeparator), format);
    }

    void addPicture(const CVRichPicture& picture) {
        QTextImageFormat format;
        format.setName(QStringLiteral("picture:%1").arg(++m_pictures));
        format.setWidth(pixels(picture.size.width));
        format.setHeight(pixels(picture.size.height));
        format.setProperty(kPictureFile, QByteArray::fromStdString(picture.file));
        m_document.addResource(QTextDocument::ImageResource, QUrl(format.name()), picture.picture.qt());
        m_cursor.insertImage(format);
    }

    void addTable(std::span<const CVRichBlock> rows) {
        QTextTableFormat format;
        QList<QTextLength> widths;
        for (int left = rows[0].left; const CVTableCell& cell : rows[0].cells)
            widths.append(QTextLength(QTextLength::FixedLength, pixels(cell.right - std::exchange(left, cell.right))));
        format.setColumnWidthConstraints(widths);
        format.setBorderCollapse(true);
        format.setBorder(0);
        format.setCellSpacing(0);
        const QTextTable* table = m_cursor.insertTable(int(rows.size()), int(widths.size()), format);
        for (size_t row = 0; row < rows.size(); ++row)
            for (size_t column = 0; column < rows[row].cells.size(); ++column)
                fillCell(table->cellAt(int(row), int(column)), rows[row], column);
        m_cursor.movePosition(QTextCursor::End);
        m_isInEmptyBlock = true;
        m_list = nullptr;
    }

    void fillCell(QTextTableCell target, const CVRichBlock& row, size_t column) {
        const CVTableCell& cell = row.cells[column];
        QTextTableCellFormat format;
        format.setProperty(kRowLeft, row.left);
        format.setProperty(kCellGap, row.cellGap);
        format.setProperty(kCellRight, cell.right);
        format.setLeftPadding(pixels(row.cellGap));
        format.setRightPadding(pixels(row.cellGap));
        for (const auto& [side, border] : kBorders)
            format.setProperty(border, qreal(cell.borders.has(side)));
        format.setBorderStyle(QTextFrameFormat::BorderStyle_Solid);
        if (cell.ground)
            format.setBackground(cvToQt(*cell.ground));
        target.setFormat(format);
        m_cursor = target.firstCursorPosition();
        m_isInEmptyBlock = true;
        m_list = nullptr;
        for (const CVParagraph& paragraph : cell.paragraphs)
            addParagraph(paragraph);
    }

    QTextDocument& m_document;
    const double m_pixelsPerInch;
    const CVShownFields m_fields;
    QTextCursor m_cursor;
    bool m_isInEmptyBlock = true;
    QTextList* m_list = nullptr;
    int m_pictures = 0;
};

class Taker {
public:
    explicit Taker(double pixelsPerInch) : m_pixelsPerInch(pixelsPerInch) {}

    CVRichText take(const QTextDocument& document) const {
        CVRichText text;
        for (QTextFrame::iterator at = document.rootFrame()->begin(); !at.atEnd(); ++at) {
            if (const auto* table = qobject_cast<const QTextTable*>(at.currentFrame()))
                addRows(text, *table);
            else if (at.currentBlock().isValid() && !isOnlyBesideTable(at))
                text.blocks.push_back({paragraphOf(at.currentBlock())});
        }
        return text;
    }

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

    static CVBorderSides bordersOf(const QTextTableCellFormat& format) {
        CVBorderSides sides;
        for (const auto& [side, border] : kBorders)
            sides.set(side, format.doubleProperty(border) > 0);
        return sides;
    }

    void addRows(CVRichText& text, const QTextTable& table) const {
        for (int row = 0; row < table.rows(); ++row) {
            CVRichBlock& block = text.blocks.emplace_back();
            for (int column = 0; column < table.columns(); ++column) {
                const QTextTableCell source = table.cellAt(row, column);
                const QTextTableCellFormat format = source.format().toTableCellFormat();
                block.left = format.intProperty(kRowLeft);
                block.cellGap = format.intProperty(kCellGap);
                CVTableCell& cell = block.cells.emplace_back();
                cell = {format.intProperty(kCellRight), bordersOf(format), colorOf(format.background()), {}};
                for (QTextFrame::iterator at = source.begin(); !at.atEnd(); ++at)
                    if (at.currentBlock().isValid())
                        cell.paragraphs.push_back(paragraphOf(at.currentBlock()));
            }
        }
    }

    CVParagraphFormat formatOf(const QTextBlockFormat& block) const {
        const bool isMultiple = block.lineHeightType() == QTextBlockFormat::ProportionalHeight;
        CVParagraphFormat format{
            .alignment = cvAlignmentOf(block),
            .leftIndent = twips(block.leftMargin()),
            .rightIndent = twips(block.rightMargin()),
            .firstIndent = twips(block.textIndent()),
            .spaceBefore = twips(block.topMargin()),
            .spaceAfter = twips(block.bottomMargin()),
            .lineSpacing = isMultiple ? int(std::lround(block.lineHeight() * kOneLine / 100))
                                      : twips(block.lineHeight()) *
                                            (block.lineHeightType() == QTextBlockFormat::FixedHeight ? -1 : 1),
            .isSpacingMultiple = isMultiple,
            .startsPage = block.pageBreakPolicy().testFlag(QTextFormat::PageBreak_AlwaysBefore),
            .isRightToLeft =
                block.hasProperty(QTextFormat::LayoutDirection) && block.layoutDirection() == Qt::RightToLeft};
        for (const QTextOption::Tab& tab : block.tabPositions())
            format.tabs.push_back(
                {twips(tab.position), CVTabStop::Kind(std::ranges::find(kTabTypes, tab.type) - kTabTypes)});
        return format;
    }

    // Numbers are counted anew; other markers stay as they came.
    static std::u16string markerOf(const QTextBlock& block, const QTextList& list) {
        const QString given = block.blockFormat().stringProperty(kMarker);
        const auto numbering = numberingOf(given);
        if (list.format().style() != QTextListFormat::ListDecimal || !numbering)
            return (given.isEmpty() ? QString(QChar(0x2022)) : given).toStdU16String();
        const int number = list.format().intProperty(kFirstNumber) + list.itemNumber(block);
        return (QString::number(number) + numbering->behind).toStdU16String();
    }

    CVParagraph paragraphOf(const QTextBlock& block) const {
        CVParagraph paragraph{formatOf(block.blockFormat()), {}, {}, cvFormatOf(block.charFormat())};
        if (const QTextList* list = block.textList()) {
            paragraph.format.list =
                list->format().style() == QTextListFormat::ListDecimal ? CVListKind::numbers : CVListKind::bullets;
            paragraph.marker = markerOf(block, *list);
        }
        for (QTextBlock::iterator at = block.begin(); !at.atEnd(); ++at) {
            const QTextCharFormat format = at.fragment().charFormat();
            QString text = at.fragment().text().replace(QChar::LineSeparator, u'\n').remove(QChar(kEmptyField));
            if (format.isImageFormat())
                paragraph.runs.insert(paragraph.runs.end(), size_t(text.size()),
                                      {.picture = pictureOf(format.toImageFormat())});
            else if (format.objectType() == kFieldObject)
                paragraph.runs.insert(paragraph.runs.end(), size_t(text.size()),
                                      {{}, cvFormatOf(format), format.stringProperty(kFieldName).toStdU16String()});
            else
                paragraph.runs.push_back(
                    {text.toStdU16String(), cvFormatOf(format), format.stringProperty(kField).toStdU16String()});
        }
        return paragraph;
    }

    std::shared_ptr<const CVRichPicture> pictureOf(const QTextImageFormat& format) const {
        const std::string file = format.property(kPictureFile).toByteArray().toStdString();
        const CVPicture picture = CVPicture::load(std::as_bytes(std::span(file)));
        return picture ? std::make_shared<CVRichPicture>(
                             CVRichPicture{file, picture, {twips(format.width()), twips(format.height())}})
                       : nullptr;
    }

    const double m_pixelsPerInch;
};

} // namespace

void cvFillDocument(QTextDocument& document, const CVRichText& text, double pixelsPerInch, CVShownFields fields) {
    document.setUndoRedoEnabled(false);
    document.clear();
    if (fields == CVShownFields::names && !document.documentLayout()->handlerForObject(kFieldObject))
        document.documentLayout()->registerHandler(kFieldObject, new FieldPainter(&document));
    Filler(document, pixelsPerInch, fields).fill(text.blocks);
    document.setUndoRedoEnabled(true);
    document.setModified(false);
}

CVRichText cvTextOfDocument(const QTextDocument& document, double pixelsPerInch) {
    return Taker(pixelsPerInch).take(document);
}

QString cvMarkedFieldsOf(const QTextCursor& selection) {
    QString marked = selection.selectedText();
    bool hasFields = false;
    for (int i = int(marked.size()) - 1; i >= 0; --i) {
        QTextCursor at(selection);
        at.setPosition(selection.selectionStart() + i + 1); // a cursor has the format of what stands before it
        const QTextCharFormat format = at.charFormat();
        if (marked[i] != kFieldMark || format.objectType() != kFieldObject)
            continue;
        marked.insert(i + 1, format.stringProperty(kFieldName) + kFieldMark);
        hasFields = true;
    }
    return hasFields ? marked.replace(QChar::ParagraphSeparator, u'\n').replace(QChar::LineSeparator, u'\n')
                     : QString();
}

QString cvWithoutFieldMarks(QString marked) {
    return marked.remove(kFieldMark);
}

void cvInsertMarkedFields(QTextCursor& cursor, const QString& marked) {
    cursor.beginEditBlock();
    cursor.removeSelectedText();
    bool isField = false;
    for (const QString& part : marked.split(kFieldMark)) {
        if (std::exchange(isField, !isField))
            cursor.insertText(QString(kFieldMark), fieldFormat(cursor.charFormat(), part));
        else
            cursor.insertText(part);
    }
    cursor.endEditBlock();
}

CVRichFormat cvFormatOf(const QTextCharFormat& source) {
    using enum CVTextStyle;
    CVRichFormat format{.face = source.fontFamilies().toStringList().value(0).toStdU16String(),
                        .family = CVFontFamily(source.intProperty(kFamily)),
                        .halfPoints = source.intProperty(kHalfPoints),
                        .color = colorOf(source.foreground()),
                        .ground = colorOf(source.background())};
    format.styles.set(bold, source.fontWeight() >= QFont::Bold);
    format.styles.set(italic, source.fontItalic());
    format.styles.set(underlined, source.fontUnderline());
    format.styles.set(struckOut, source.fontStrikeOut());
    format.styles.set(subscript, source.verticalAlignment() == QTextCharFormat::AlignSubScript);
    format.styles.set(superscript, source.verticalAlignment() == QTextCharFormat::AlignSuperScript);
    return format;
}

QTextCharFormat cvToQt(const CVRichFormat& source, double pixelsPerInch, RFFlags<CVTextStyle> mask) {
    using enum CVTextStyle;
    QTextCharFormat format;
    if (!source.face.empty()) {
        format.setFontFamilies({QString::fromStdU16String(source.face)});
        format.setProperty(kFamily, int(source.family));
    }
    if (source.halfPoints > 0) {
        format.setProperty(kHalfPoints, source.halfPoints);
        format.setProperty(QTextFormat::FontPixelSize,
                           std::max(1, int(std::lround(source.halfPoints * pixelsPerInch / 144))));
    }
    if (source.color)
        format.setForeground(cvToQt(*source.color));
    if (source.ground)
        format.setBackground(cvToQt(*source.ground));
    if (mask.has(bold))
        format.setFontWeight(source.styles.has(bold) ? QFont::Bold : QFont::Normal);
    if (mask.has(italic))
        format.setFontItalic(source.styles.has(italic));
    if (mask.has(underlined))
        format.setFontUnderline(source.styles.has(underlined));
    if (mask.has(struckOut))
        format.setFontStrikeOut(source.styles.has(struckOut));
    if (mask.hasAny({subscript, superscript}))
        format.setVerticalAlignment(source.styles.has(superscript) ? QTextCharFormat::AlignSuperScript
                                    : source.styles.has(subscript) ? QTextCharFormat::AlignSubScript
                                                                   : QTextCharFormat::AlignNormal);
    return format;
}

CVAlignment cvAlignmentOf(const QTextBlockFormat& block) {
    const auto found =
        std::ranges::find_if(kAlignments, [&](Qt::AlignmentFlag side) { return block.alignment().testFlag(side); });
    return found == std::end(kAlignments) ? CVAlignment::left : CVAlignment(found - kAlignments);
}

Qt::Alignment cvToQt(CVAlignment alignment) {
    return kAlignments[size_t(alignment)] | Qt::AlignAbsolute;
}
