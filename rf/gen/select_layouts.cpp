// The columns of a select side by side, as a form, or one below the other.
#include "rf/gen/fields.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Adds the width of a few letters.
int64_t widened(int64_t width, size_t length, int64_t extraLetters) {
    // The average letter is width / length, rounded down, and at most five are added. With width
    // 100, length 10 and 1 extra letter, 100 / 10 = 10 is taken min(5, 10 / 5 + 1) = 3 times,
    // which gives 130. Length 0 must be caught first, as it would divide by zero.
    return length == 0 ? width
                       : width + width / int64_t(length) * std::min<int64_t>(5, int64_t(length) / 5 + extraLetters);
}

// Leaves the parenthesis of the column open. What is written next becomes its attributes, until
// finishColumn closes it.
void beginColumn(RFSyntaxGenContext& run, int number, int64_t x, int64_t y, RFSyntaxGenSize size) {
    run.write(u"\r\ncolumn(band=detail id={} ", number);
    run.writePlace(x, y, size);
}

// The column shows this one of the rows side by side.
void writeRow(RFSyntaxGenContext& run, int row) {
    // Rows count from 0 here and from 1 in the definition, so row 0 becomes row_in_detail=1.
    if (run.style.rowsPerDetail != 1)
        run.write(u"row_in_detail={} ", row + 1);
}

void finishColumn(RFSyntaxGenContext& run, int number, int row, int alignment) {
    // The alignment, font and name come last, after the tab stop and the edit style, and the
    // parenthesis ends the object that beginColumn opened.
    run.write(u"alignment=\"{}\" ", alignment);
    rfSyntaxGenWriteColumnFont(run, &run.columns[size_t(number) - 1]);
    rfSyntaxGenWriteName(run, number, false, row, false);
    run.write(u")");
}

// Goes on with the object that run.writeTextObject has just begun and closes it, so nothing may be
// written between the two calls.
void finishText(RFSyntaxGenContext& run, int number, int row, int alignment) {
    rfSyntaxGenWriteHeadingFont(run, alignment);
    rfSyntaxGenWriteName(run, number, true, row, true);
    run.write(u")");
}

// The tab key stops at columns that can be edited or take criteria.
class TabStops {
public:
    void write(RFSyntaxGenContext& run, const CVColumnDesc& column, bool takesCriteria) {
        const bool isLong = column.type == CVColumnType::binary || column.type == CVColumnType::longText;
        // In a cloud, long texts are barred as well as binary columns. Elsewhere a binary column
        // is barred unless rfSyntaxGenComparesBinary accepts it.
        const bool isBarred = run.source == RFColumnSource::cloud
                                  ? isLong
                                  : column.type == CVColumnType::binary && !rfSyntaxGenComparesBinary(run, column);
        // Criteria open a column even if the result cannot be updated. Otherwise the result must
        // be updatable and the column neither an identity nor computed. A row version gets no stop
        // in either case.
        const bool isOpen = takesCriteria || (run.isUpdatable && !column.isIdentity && !column.isComputed);
        if (isOpen && !isBarred && column.type != CVColumnType::rowVersion)
            run.writeTabSequence(m_last += 10);
    }

private:
    // The last number given out. It grows by 10 just for columns that get a stop. The layouts keep
    // one TabStops for all rows side by side, so with 3 open columns the second row starts at 40.
    int64_t m_last = 0;
};

// Returns its width.
int64_t writeTabularColumn(RFSyntaxGenContext& run, int number, int row, int64_t x, TabStops& tabStops) {
    const RFSyntaxGenStyle& style = run.style;
    const CVColumnDesc& column = run.columns[size_t(number) - 1];
    const std::u16string heading = rfSyntaxGenHeading(run, column);
    const RFSyntaxGenSize headingSize = run.measureHeading(heading);
    int64_t width = rfSyntaxGenColumnWidth(run, column);
    // In these styles the field itself becomes as wide as its heading with some letters to spare.
    // In others the field keeps its own width, and a wider heading only moves the next column.
    if (style.type == RFStyleType::tabular || style.processing == RFPresentation::grid ||
        style.processing == RFPresentation::crosstab)
        width = std::max(width, widened(headingSize.width, heading.size(), 1));

    // The heights must agree with those in rfSyntaxGenTabular, which sets the height of the band:
    // in a query each field has the common field height.
    beginColumn(run, number, x, style.detailTop,
                {width, style.isQuery ? run.fieldHeight() : rfSyntaxGenObjectHeight(run, column)});
    writeRow(run, row);
    tabStops.write(run, column, style.isQuery);
    rfSyntaxGenWriteEditing(run, column, RFDefaultEdits::tabular);
    finishColumn(run, number, row, style.isQuery ? 0 : rfAlignmentOf(column.justification, 0));
    // Without a heading there is no text object, and the field alone decides where the next column
    // starts.
    if (heading.empty())
        return width;
    // The field is already written, so this widens just the heading and the step to the next
    // column. A field of 80 under a heading of 120 keeps 80, while the caller moves on by 120 and
    // the spread.
    width = std::max(width, headingSize.width);
    run.writeTextObject(u"header", heading, x, style.headerTop, {width, headingSize.height});
    finishText(run, number, row, rfAlignmentOf(column.headingJustification, style.headingAlignment));
    return width;
}

// The fields of a form that stand one below the other.
struct Strip {
    // The number counts from 1, as in the definition, so the column is run.columns[number - 1].
    struct Field {
        int number;
        std::u16string label;
        int64_t y, labelHeight;
    };
    std::vector<Field> fields;
    // Each is the widest of its kind in the strip, so that fields and labels line up below each
    // other. A side without labels stays 0.
    int64_t leftLabels = 0, columns = 0, rightLabels = 0; // widths
    int64_t bottom = 0;
};

// Takes columns from first on until the bottom reaches the vertical size; 0 or less means no
// limit. The size is tested before a field is added, so the last one may reach beyond it: with a
// size of 100, a top of 0 and steps of 40, the bottoms are 40, 80 and 120, and the strip has three
// fields. The first is taken without a test, so that the loop in rfSyntaxGenFreeform moves on.
Strip measureStrip(const RFSyntaxGenContext& run, size_t first) {
    const RFSyntaxGenStyle& style = run.style;
    Strip strip{.bottom = style.detailTop};
    const auto hasRoom = [&] { return style.verticalSize <= 0 || strip.bottom < style.verticalSize; };
    for (size_t i = first; i < run.columns.size() && (i == first || hasRoom()); ++i) {
        const CVColumnDesc& column = run.columns[i];
        // Ampersands are doubled just in a label made from the column. A label that is given is
        // taken as it stands.
        const std::u16string label =
            column.label.empty() ? ShrDoubled(rfSyntaxGenLabel(run, column), u"&") : column.label;
        const RFSyntaxGenSize size = run.measureHeading(label);
        // A reference, so that the next line widens the side on which this label stands.
        int64_t& labels = column.labelPosition == CVJustification::right ? strip.rightLabels : strip.leftLabels;
        labels = std::max(labels, widened(size.width, label.size(), 2));
        strip.columns = std::max(strip.columns, rfSyntaxGenColumnWidth(run, column));
        strip.fields.push_back({int(i) + 1, label, strip.bottom, size.height});
        // The taller of field and label sets the step, so that neither runs into the next field.
        strip.bottom += std::max(rfSyntaxGenObjectHeight(run, column), size.height) + style.verticalSpread;
    }
    return strip;
}

// Places the fields by the widths that measureStrip found. With left labels of 50, columns of 100
// and a spread of 8, the fields start at x + 50 + 4 = x + 54 and the right labels at x + 50 + 16 +
// 100 = x + 166.
void writeStrip(RFSyntaxGenContext& run, const Strip& strip, int row, int64_t x, TabStops& tabStops) {
    const int64_t spread = run.style.horizontalSpread;
    for (const Strip::Field& field : strip.fields) {
        const CVColumnDesc& column = run.columns[size_t(field.number) - 1];
        if (column.labelPosition == CVJustification::right)
            run.writeTextObject(u"detail", field.label, x + strip.leftLabels + 2 * spread + strip.columns, field.y,
                                {strip.rightLabels, field.labelHeight});
        else
            run.writeTextObject(u"detail", field.label, x, field.y, {strip.leftLabels, field.labelHeight});
        finishText(run, field.number, 0, run.style.headingAlignment);

        beginColumn(run, field.number, x + strip.leftLabels + spread / 2, field.y,
                    {rfSyntaxGenColumnWidth(run, column), rfSyntaxGenObjectHeight(run, column)});
        writeRow(run, row);
        tabStops.write(run, column, false);
        rfSyntaxGenWriteEditing(run, column, RFDefaultEdits::form);
        finishColumn(run, field.number, 0, rfAlignmentOf(column.justification, 2));
    }
}

} // namespace

// Goes over the columns twice: first for the tallest field and the heading with the most lines,
// because both bands are written before the objects, then to write the columns from left to right.
void rfSyntaxGenTabular(RFSyntaxGenContext& run) {
    const RFSyntaxGenStyle& style = run.style;
    int64_t height = run.fieldHeight(), lines = 1;
    for (const CVColumnDesc& column : run.columns) {
        height = std::max(height, style.isQuery ? 0 : rfSyntaxGenDisplayHeight(run, column));
        lines = std::max(lines, rfSyntaxGenHeadingLineCount(run, column));
    }
    run.write(u"\r\nheader(height={})", run.headingLines(lines) + style.headerTop + style.headerBottom);
    run.write(u"\r\ndetail(height={})", height + style.detailTop + style.detailBottom);

    TabStops tabStops;
    int64_t x = style.leftMargin;
    // The columns are repeated for each row side by side, with another left margin between two
    // rows. A count below 1 still gives one row.
    for (int row = 0; row < std::max(style.rowsPerDetail, 1); ++row, x += style.leftMargin)
        for (int number = 1; number <= int(run.columns.size()); ++number)
            x += writeTabularColumn(run, number, row, x, tabStops) + style.horizontalSpread;
}

// Fills strips from left to right, each as high as the style allows. The detail band is written
// last, because its height follows from the lowest bottom of all strips.
void rfSyntaxGenFreeform(RFSyntaxGenContext& run) {
    const RFSyntaxGenStyle& style = run.style;
    TabStops tabStops;
    int64_t x = style.leftMargin, bottom = 0;
    for (int row = 0; row < std::max(style.rowsPerDetail, 1); ++row, x += style.leftMargin) {
        for (size_t next = 0; next < run.columns.size();) {
            const Strip strip = measureStrip(run, next);
            writeStrip(run, strip, row, x, tabStops);
            x += style.horizontalSpread + strip.columns + strip.rightLabels + strip.leftLabels;
            bottom = std::max(bottom, strip.bottom);
            // A strip has at least one field, so this ends after the last column.
            next += strip.fields.size();
        }
    }
    run.write(u"\r\ndetail(height={})", bottom + style.detailBottom);
}

// Writes the fields one below the other without labels, tab stops or rows side by side. With
// heights of 60 and a spread of 10 they stand at 0, 70 and 140 below the detail's top margin.
void rfSyntaxGenColumnsOnly(RFSyntaxGenContext& run) {
    int64_t y = 0;
    for (int number = 1; number <= int(run.columns.size()); ++number) {
        const CVColumnDesc& column = run.columns[size_t(number) - 1];
        const int64_t height = rfSyntaxGenObjectHeight(run, column);
        beginColumn(run, number, run.style.leftMargin, y + run.style.detailTop,
                    {rfSyntaxGenColumnWidth(run, column), height});
        rfSyntaxGenWriteEditing(run, column, RFDefaultEdits::none);
        finishColumn(run, number, -1, rfAlignmentOf(column.justification, 2));
        y += height + run.style.verticalSpread;
    }
    run.write(u"\r\ndetail(height={})", y);
}
