// Reports with one group, with title, date and totals, or as a tree. Selects and descriptions differ only in where the
// data of a field come from.
#include "rf/gen/fields.h"

#include <algorithm>

namespace {

// A column in the one form that both layouts work with. Exactly one of the two pointers is set,
// and the writing functions test them to tell a select from a description.
struct Field {
    int number;
    const CVColumnDesc* column;      // of a select
    const RFDescColumn* description; // of a description
    std::u16string name, heading;
    bool isGrouping, isNumeric;
    int alignment, headingAlignment;
    // height is that of the column object, ownHeight the one that may stretch a band. Fields of a
    // description have an ownHeight of 0, so wherever a maximum is taken with it the band keeps
    // its starting height.
    int64_t width, height, ownHeight, headingLines;

    // A numeric column that forms the groups is a key, so it gets no sums.
    bool hasTotals() const { return isNumeric && !isGrouping; }
};

// Numbers count from 1 in the order of the columns, because the style names its group columns by
// them and writeColumn writes them as ids. The fields point into the context, whose columns must
// stay in place as long as the fields are used.
std::vector<Field> fieldsOf(const RFSyntaxGenContext& run) {
    const auto isGrouping = [&](int number) { return std::ranges::count(run.style.groupColumns, number) > 0; };
    std::vector<Field> fields;
    for (const CVColumnDesc& column : run.columns) {
        const int number = int(fields.size()) + 1;
        fields.push_back({number, &column, nullptr, run.columnNames[fields.size()], rfSyntaxGenHeading(run, column),
                          isGrouping(number), column.isNumeric(), rfAlignmentOf(column.justification, 0),
                          rfAlignmentOf(column.headingJustification, run.style.headingAlignment),
                          rfSyntaxGenColumnWidth(run, column), rfSyntaxGenObjectHeight(run, column),
                          rfSyntaxGenDisplayHeight(run, column), rfSyntaxGenHeadingLineCount(run, column)});
    }
    // Without a description the span is empty and the loop adds nothing.
    for (const RFDescColumn& column :
         run.description ? std::span(run.description->columns) : std::span<RFDescColumn>()) {
        const int number = int(fields.size()) + 1;
        // The second rfIsNumeric is the alignment: true becomes 1, which writeTotal also gives to
        // the sums, and false becomes 0.
        fields.push_back({number, nullptr, &column, column.objectName, column.labelOrName(), isGrouping(number),
                          rfIsNumeric(column.type), rfIsNumeric(column.type), run.style.headingAlignment,
                          rfSyntaxGenColumnWidth(run, column, 8), run.fieldHeight(), 0,
                          rfLineCount(column.label.value_or(u""))});
    }
    return fields;
}

// The header height must come complete with its margins, while the margins of the group header and
// of the detail are added here. A caller that adds those as well counts them twice.
void writeBands(RFSyntaxGenContext& run, int64_t header, int64_t groupHeader, int64_t trailer, int64_t detail) {
    const RFSyntaxGenStyle& style = run.style;
    run.write(u"\r\nheader(height={})", header);
    run.write(u"\r\ngroup(level=1 header.height={} trailer.height={} newpage={} resetpagecount={} by=(",
              style.headerTop + groupHeader + style.headerBottom, trailer, style.newPage, style.resetPageCount);
    for (const std::u16string& name : rfSyntaxGenGroupNames(run, false))
        run.write(u" \"{}\"", name);
    run.write(u"))\r\ndetail(height={})", detail + style.detailTop + style.detailBottom);
}

void writeColumn(RFSyntaxGenContext& run, const Field& field, int64_t x, int64_t y, int64_t width, int alignment) {
    run.write(field.column || field.isGrouping ? u"\r\n" : u"");
    // A grouping column stands once in the header of its group, the others are repeated with each
    // row.
    const std::u16string_view band = field.isGrouping ? u"header.1" : u"detail";
    if (field.description)
        rfSyntaxGenBeginField(run, *field.description, band);
    else
        run.write(u"column(band={} id={} ", band, field.number);
    run.writePlace(x, y, {width, field.height});
    if (field.column)
        rfSyntaxGenWriteEditing(run, *field.column, RFDefaultEdits::limitAndCase);
    run.write(u"alignment=\"{}\" ", alignment);
    if (field.column) {
        rfSyntaxGenWriteColumnFont(run, field.column);
        rfSyntaxGenWriteName(run, field.number, false, 1, false);
    } else {
        rfSyntaxGenWriteFieldFont(run, *field.description);
        if (field.description->expression) // columns get their name from the table
            run.write(u" name={} ", field.name);
    }
    run.write(u")");
}

// Writes a heading at least as wide as its column. Returns the width without the indent.
int64_t writeHeading(RFSyntaxGenContext& run, const Field& field, int64_t x, int64_t y, int64_t width,
                     int64_t indent = 0) {
    const RFSyntaxGenSize size = run.measureHeading(field.heading);
    // A column 200 wide with a heading that measures 260 and an indent of 40 gets a text object
    // 300 wide, and 260 is returned. The caller advances by that, so the next column starts beyond
    // the longer heading.
    width = std::max(width, size.width);
    run.writeTextObject(u"header", field.heading, x, y, {width + indent, size.height});
    if (!field.column)
        run.write(u"name={}_t ", field.name);
    rfSyntaxGenWriteHeadingFont(run, field.headingAlignment);
    if (field.column)
        rfSyntaxGenWriteName(run, field.number, true, 1, false);
    run.write(u")");
    return width;
}

// The range becomes the end of the expression, as in "sum(price for group 1)". The place takes
// over x and width of the column, so that the sum stands right below its values.
void writeTotal(RFSyntaxGenContext& run, const Field& field, int64_t x, std::u16string_view band,
                std::u16string_view range) {
    run.write(u"\r\ncompute(band={} ", band);
    run.writePlace(x, run.style.detailTop, {field.width, run.fieldHeight()});
    run.write(u"alignment=\"1\" expression=\"sum({} for {})\" ", field.name, range);
    rfSyntaxGenWriteBoldFont(run);
    // The sum of a select's column is shown in the format of the column.
    if (field.column && !field.column->format.empty())
        run.writeQuoted(u"format", field.column->format);
    run.write(u")");
}

// Horizontal lines above and below the headings.
void writeRules(RFSyntaxGenContext& run, int64_t top, int64_t headerHeight, int64_t width) {
    // With a screenY of 96 this is 4. The lower line then starts 5 units above the end of the
    // header, which leaves one unit free below it.
    const int thickness = run.style.units.screenY * 5 / 100;
    for (const int64_t y : {top + run.unitsX(1), headerHeight - run.unitsY(thickness + 1)})
        run.write(u"\r\nrectangle(band=header x='0' y='{}' height='{}' width='{}' brush.hatch='6' brush.color='0' "
                  u"pen.style='5'"
                  u" pen.width='10' pen.color='553648127' background.mode='1' background.color='553648127')",
                  y, run.unitsY(thickness), width);
}

// Closes the object as well, so it has to be the last call for it.
void finishBold(RFSyntaxGenContext& run) {
    rfSyntaxGenWriteBoldFont(run);
    run.write(u")");
}

void writePageNumber(RFSyntaxGenContext& run) {
    const std::u16string page = rfLoadMessage(RFMessage::pageWord), of = rfLoadMessage(RFMessage::ofWord);
    run.write(u"\r\ncompute(band=footer ");
    // The width is measured with five digits for each number, since the real ones are known only
    // when the report is shown.
    run.writePlace(run.unitsX(1), run.unitsY(1), run.measureHeading(page + u" 99999 " + of + u" 99999"));
    run.write(u"alignment=\"0\" expression=\"'{} ' + page() + ' {} ' + pagecount()\" ", page, of);
    finishBold(run);
}

// The lines are those of the title and one for the date. With a title of two lines that makes 3,
// and the date starts below two line heights; without a title it is 1, and the date starts at the
// top.
void writeTitleAndDate(RFSyntaxGenContext& run, int64_t lines) {
    if (run.style.title) {
        const RFSyntaxGenSize size = run.measureHeading(*run.style.title);
        run.writeTextObject(u"header", *run.style.title, 0, run.unitsY(1), {2 * size.width, size.height});
        run.write(u"alignment=\"0\" ");
        finishBold(run);
    }
    run.write(u"\r\ncompute(band=header ");
    run.writePlace(0, run.unitsY((lines - 1) * run.headingFont.lineHeight + 1),
                   run.measureHeading(u"January 16, 1992         "));
    run.write(u"alignment=\"0\" format='[shortdate]'expression=\"today()\" ");
    finishBold(run);
}

} // namespace

// Measures all fields first, because the bands are written with their heights before any object
// that stands in them. Columns, totals and headings then share one x that runs from left to right.
void rfSyntaxGenGroup(RFSyntaxGenContext& run) {
    const RFSyntaxGenStyle& style = run.style;
    const std::vector<Field> fields = fieldsOf(run);
    const int64_t titleLines = 1 + (style.title ? rfLineCount(*style.title) : 0);
    // These are the least heights; a field can raise them but not lower them.
    int64_t lines = 1, detail = run.fieldHeight(), groupHeader = run.headingLines(1);
    for (const Field& field : fields) {
        lines = std::max(lines, field.headingLines);
        detail = std::max(detail, field.ownHeight);
        groupHeader = std::max(groupHeader, field.isGrouping ? field.ownHeight : 0);
    }
    const bool hasTotals = std::ranges::any_of(fields, &Field::hasTotals);
    const int64_t lineAndHalf = run.headingLines(1) * 3 / 2;
    if (hasTotals)
        run.write(u"\r\nsummary(height={})", lineAndHalf);
    run.write(u"\r\nfooter(height={})", lineAndHalf);
    writePageNumber(run);
    // The share of screenY makes room for the two lines of writeRules around the headings.
    const int64_t header = run.headingLines(titleLines + lines) + run.unitsY(style.units.screenY * 8 / 100) +
                           style.headerTop + style.headerBottom;
    writeBands(run, header, groupHeader, hasTotals ? lineAndHalf : 0, detail);

    // A sixteenth of screenY puts the headings below the upper line: with 96 that is 6 units, and
    // the line is 4 thick.
    const int64_t headingY = run.headingLines(titleLines) + run.unitsY(style.units.screenY / 16) + style.headerTop;
    int64_t x = style.leftMargin;
    for (const Field& field : fields) {
        writeColumn(run, field, x, style.detailTop, field.width, field.alignment);
        if (field.hasTotals()) {
            writeTotal(run, field, x, u"trailer.1", u"group 1");
            writeTotal(run, field, x, u"summary", u"all");
        }
        // Only a column of a select can go without a heading. It then takes just its own width.
        const bool hasHeading = !field.column || !field.heading.empty();
        x += (hasHeading ? writeHeading(run, field, x, headingY, field.width) : field.width) + style.horizontalSpread;
    }
    // The lines have to wait for the loop, since x is the full width of the report only after it.
    writeRules(run, run.headingLines(titleLines), header, x);
    writeTitleAndDate(run, titleLines);
}

// Writes two kinds of tree. In a grid the grouping columns stand below one another, and there are
// no lines around the headings; otherwise they share one row of the group header. Neither kind has
// totals or a title.
void rfSyntaxGenTree(RFSyntaxGenContext& run) {
    const RFSyntaxGenStyle& style = run.style;
    const std::vector<Field> fields = fieldsOf(run);
    const bool isGrid = style.processing == RFPresentation::treeGrid;
    const int64_t indent = run.unitsY(style.treeIndent), line = run.headingLines(1);
    run.write(u"\r\ntree(type=1 showconnectlines={} showleafnodeconnectLines={} showtreenodeicon=no indent={}"
              u"  defaultexpandtolevel=1 {}StateIconAlignMode=0 )\r\n",
              style.showsTreeLines, style.showsTreeLines, indent, run.description ? u" " : u"");

    // In a grid the heights of the grouping columns are added up, hence the start at 0. With a
    // line of 70 and columns of 60 and 80 the group header is 70 + 80 = 150. Otherwise it is the
    // greatest height, and at least one line.
    int64_t lines = 1, detail = run.fieldHeight(), groupHeader = isGrid ? 0 : line;
    for (const Field& field : fields) {
        lines = std::max(lines, !field.isGrouping ? field.headingLines : run.tableCount > 1 ? 2 : 1);
        if (!field.isGrouping)
            detail = std::max(detail, field.ownHeight);
        else
            groupHeader = isGrid ? groupHeader + std::max(line, field.height) : std::max(groupHeader, field.ownHeight);
    }
    const int64_t header = run.headingLines(lines) + (isGrid ? 0 : run.unitsY(style.units.screenY * 8 / 100)) +
                           style.headerTop + style.headerBottom;
    writeBands(run, header, groupHeader, 0, detail);

    const int64_t headingY = style.headerTop + (isGrid ? 0 : run.unitsY(style.units.screenY / 16));
    // Details start one indent to the right of the group, but the headings start with the group.
    // The first heading is wider by that indent, which brings the second one above its column.
    int64_t groupX = run.unitsY(32) + style.leftMargin + indent, groupY = style.detailTop;
    int64_t headingX = groupX, detailX = groupX + indent;
    bool hasHeadings = false;
    for (const Field& field : fields) {
        if (field.isGrouping) {
            const int64_t width = isGrid ? run.columnFont.averageWidth : field.width;
            writeColumn(run, field, groupX, groupY, width, 0);
            groupX += field.column ? width + style.horizontalSpread : 0;
            // Moves down by no more than what was added to the group header for this column, so
            // that the stack fits into it.
            groupY += isGrid ? field.height : 0;
            continue;
        }
        // In a grid the column of a select is itself as wide as its heading. Elsewhere just the
        // heading grows.
        int64_t width =
            isGrid && field.column ? std::max(field.width, run.measureHeading(field.heading).width) : field.width;
        // Until a heading has been written the columns are aligned with 0, whatever their own
        // alignment is.
        writeColumn(run, field, detailX, style.detailTop, width, hasHeadings ? field.alignment : 0);
        if (!field.column || !field.heading.empty()) {
            // The exchange returns the old flag, so the first heading gets the indent and later
            // ones get 0. With a group at 100, an indent of 40 and a width of 200 the next heading
            // starts at 340 plus the spread, exactly like the next column, which counts from 140.
            const int64_t ownIndent = std::exchange(hasHeadings, true) ? 0 : indent;
            width = writeHeading(run, field, headingX, headingY, width, ownIndent);
            headingX += ownIndent;
        }
        detailX += width + style.horizontalSpread;
        headingX += width + style.horizontalSpread;
    }
    if (!isGrid)
        writeRules(run, 0, header, headingX);
}
