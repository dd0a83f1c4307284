// The columns of a description side by side, with the totals of a crosstab, as a form, or one below the other.
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/gen/fields.h"
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr size_t kLongestName = 38, kLongestNumberedHeading = 35;

void writeHeadingName(RFSyntaxGenContext& run, const RFDescColumn& column, int row) {
    if (run.style.rowsPerDetail == 1)
        run.write(u" name={}_t)", column.objectName.substr(0, kLongestName));
    else
        run.write(u" name={}_t_{})", column.objectName.substr(0, kLongestNumberedHeading), row + 1);
}

void writeIfGiven(RFSyntaxGenContext& run, std::u16string_view name, const RFDescText& text) {
    if (text)
        run.writeQuoted(name, *text);
}

void writeHeaders(RFSyntaxGenContext& run) {
    constexpr int kMostLevels = 1000;
    const RFSyntaxGenStyle& style = run.style;
    const RFInstance* const source = run.description->sourceReport;
    const auto heightOf = [&](int64_t lines, int level) -> int64_t {
        if (!source)
            return run.headingLines(lines) + style.headerTop + style.headerBottom;
        for (const auto& header : source->report->headers)
            if (run.description->takesHeaderLevels && header->index + 1 == level)
                return header->height;
        return source->report->headers.front()->height;
    };
    for (int level = 1; style.headerLevels >= 2 && level <= std::min(style.headerLevels, kMostLevels); ++level)
        run.write(u"\r\nheader[{}](height={})", level, heightOf(1, level));
    if (style.headerLevels >= 2)
        return;
    int64_t lines = 1;
    for (const RFDescColumn& column : run.description->columns)
        lines = std::max(lines, rfLineCount(column.label.value_or(u"")));
    run.write(u"\r\nheader(height={})", heightOf(lines, 0));
}

// The width from the attributes, but at least that of the label, and that of "Grand Total" where the column shows it.
int64_t ownWidth(const RFSyntaxGenContext& run, const RFDescColumn& column, bool holdsTotal) {
    int64_t width = rfSyntaxGenAttrToInt(column.attributes->width);
    if (!run.description->headings.font)
        return width;
    const CVFont font = rfSyntaxGenCreateDescFont(run, *run.description->headings.font);
    width = std::max(width, run.unitsX(font.textExtent(column.label.value_or(u"")).width));
    return holdsTotal ? std::max(width, run.unitsX(font.textExtent(u"GrandWWWTotal").width)) : width;
}

int64_t rfSyntaxGenWriteTotalColumn(RFSyntaxGenContext& run, const RFDescColumn& column, int64_t x) {
    const RFDescAttributes& own = *column.attributes;
    int64_t width = ownWidth(run, column, &column == &run.description->columns.front());
    if (run.style.processing == RFPresentation::crosstab)
        width =
            std::max(std::min<int64_t>(width, run.style.widestColumn), run.measureHeading(column.labelOrName()).width);
    run.write(uR"(x="{}" y="{}" height="{}" width="{}" )", x, own.y, own.height, width);
    writeIfGiven(run, u"format", own.format);
    rfSyntaxGenWriteDescEditStyle(run, own.editStyle);
    rfSyntaxGenWriteDescFont(run, own.font, false);
    writeIfGiven(run, u"border", own.border);
    writeIfGiven(run, u"alignment", own.alignment);
    writeIfGiven(run, u"color", own.color);
    writeIfGiven(run, u"background.mode", own.backgroundMode);
    writeIfGiven(run, u"background.color", own.backgroundColor);
    run.write(u" name={} )", column.objectName);
    return width;
}

int64_t rfSyntaxGenWriteTotalCompute(RFSyntaxGenContext& run, const RFDescColumn& column, int64_t x, int64_t least) {
    const RFDescAttributes& own = *column.attributes;
    const int64_t width = std::max(least, ownWidth(run, column, &column == &run.description->columns.back()));
    run.write(uR"(x="{}" y="{}" height="{}"  width= "{}" )", x, own.y, own.height, width);
    writeIfGiven(run, u"format", own.format);
    rfSyntaxGenWriteDescFont(run, own.font, own.isBold);
    run.write(uR"(border="{}" alignment="{}" color="{}" background.mode="{}" background.color="{}"  name={} ))",
              own.border.value_or(u"0"), own.alignment.value_or(u"0"), own.color.value_or(u"0"),
              own.backgroundMode.value_or(u"0"), own.backgroundColor.value_or(u"0"), column.objectName);
    return width;
}

class Tabular {
public:
    explicit Tabular(RFSyntaxGenContext& run) : m_run(run), m_style(run.style), m_description(*run.description) {}

    void writeObjects() {
        m_x = m_style.leftMargin;
        for (int row = 0; row < std::max(m_style.rowsPerDetail, 1); ++row, m_x += m_style.leftMargin)
            for (RFDescColumn& column : m_description.columns)
                if (!column.isHidden)
                    writeWithHeading(column, row);
    }

private:
    void writeWithHeading(RFDescColumn& column, int row) {
        const RFSyntaxGenSize label = m_run.measureHeading(column.labelOrName());
        int64_t width = rfSyntaxGenColumnWidth(m_run, column);
        if (m_style.processing == RFPresentation::grid || m_style.processing == RFPresentation::crosstab)
            width = std::max(width, label.width);
        m_run.write(u"\r\n");
        rfSyntaxGenBeginField(m_run, column, u"detail");
        width = column.expression ? writeComputed(column, width) : writeColumn(column, row, width);
        if (column.attributes)
            column.width = int32_t(width);

        width = std::max(width, label.width);
        const std::u16string band =
            m_style.headerLevels < 2 ? u"header" : u"header[" + ShrIntegerText(m_style.headerLevels) + u"]";
        const int64_t height = m_description.headings.height ? m_description.headings.height : label.height;
        m_run.writeTextObject(band, column.label ? *column.label : ShrDoubled(ShrNameNormalize(column.name), u"&"), m_x,
                              m_style.headerTop, {width, height});
        rfSyntaxGenWriteHeadingFont(m_run, m_style.headingAlignment);
        m_run.write(m_style.type == RFStyleType::crosstab ? u" alignment=\"0\" " : u"");
        writeHeadingName(m_run, column, row);
        m_x += width + m_style.horizontalSpread;
    }

    void writePlace(int64_t width) {
        m_run.writePlace(m_x, m_style.detailTop,
                         {width, m_description.fields.height ? m_description.fields.height : m_run.fieldHeight()});
    }

    int64_t writeComputed(const RFDescColumn& column, int64_t width) {
        if (column.attributes)
            return rfSyntaxGenWriteTotalCompute(m_run, column, m_x, width);
        writePlace(width);
        rfSyntaxGenWriteFieldFont(m_run, column);
        m_run.write(u" name={} )", column.objectName);
        return width;
    }

    int64_t writeColumn(const RFDescColumn& column, int row, int64_t width) {
        if (column.attributes)
            return rfSyntaxGenWriteTotalColumn(m_run, column, m_x);
        writePlace(width);
        if (m_style.rowsPerDetail != 1)
            m_run.write(u"row_in_detail={} ", row + 1);
        if (!m_style.isReport && m_style.type != RFStyleType::crosstab)
            m_run.writeTabSequence(m_lastTab += 10);
        m_run.write(u"alignment=\"{}\" ", int(rfIsNumeric(column.type)));
        rfSyntaxGenWriteFieldFont(m_run, column);
        if (m_style.rowsPerDetail == 1)
            m_run.write(u"name={} )", column.objectName);
        else
            m_run.write(u"name={}_{} )", column.objectName.substr(0, kLongestName), row + 1);
        return width;
    }

    RFSyntaxGenContext& m_run;
    const RFSyntaxGenStyle& m_style;
    RFResultDescription& m_description;
    int64_t m_x = 0, m_lastTab = 0;
};

// The first columns of a crosstab are its rows' keys, the others its values. Every key but the last gets a group.
class CrosstabTotals {
public:
    explicit CrosstabTotals(RFSyntaxGenContext& run)
        : m_run(run), m_description(*run.description), m_crosstab(run.style.crosstab),
          m_keyCount(std::min(m_crosstab.rowCount, int(m_description.columns.size()))),
          m_givenHeight(std::max(m_description.fields.height, m_description.headings.height)) {}

    void write() {
        const int64_t bandHeight = (m_givenHeight ? m_givenHeight : m_run.headingLines(1)) * 3 / 2;
        const RFInstance* const source = m_description.sourceReport;
        const int64_t sourceHeight = source ? source->report->summary->height : 0;
        m_run.write(u"\r\nsummary(height={})", sourceHeight > 1 ? sourceHeight : bandHeight);
        for (int level = 1; level <= m_keyCount; ++level) {
            if (level < m_keyCount)
                m_run.write(u"\r\ngroup(level={} header.height=1 trailer.height={}  by=( \"{}\"))", level, bandHeight,
                            m_description.columns[size_t(level) - 1].objectName);
            m_x = m_run.style.leftMargin;
            for (int index = 0; index < int(m_description.columns.size()); ++index) {
                const RFDescColumn& column = m_description.columns[size_t(index)];
                if (column.isHidden)
                    continue;
                m_width = std::max(rfSyntaxGenColumnWidth(m_run, column, 8),
                                   m_run.measureHeading(column.labelOrName()).width);
                if (index == level - 1)
                    writeLabels(column, level);
                else if (index >= m_keyCount)
                    writeTotals(
                        column, level,
                        size_t(column.value.value_or((index - m_keyCount) % std::max(m_crosstab.valueCount, 1))));
                m_x += m_width + m_run.style.horizontalSpread;
            }
        }
    }

private:
    // Level 0 is the summary.
    void beginField(int level) {
        level ? m_run.write(u"\r\ncompute(band=trailer.{} ", level) : m_run.write(u"\r\ncompute(band=summary ");
        m_run.writePlace(m_x, m_run.style.detailTop, {m_width, m_givenHeight ? m_givenHeight : m_run.fieldHeight()});
        m_run.write(u"alignment=\"1\" ");
    }

    void finishField(const RFDescLook& look) {
        rfSyntaxGenWriteBoldFont(m_run, look.font);
        rfSyntaxGenWriteDescLook(m_run, look);
        m_run.write(u")");
    }

    void writeLabels(const RFDescColumn& column, int level) {
        const RFDescLook &headings = m_description.headings, &fields = m_description.fields;
        const std::optional<RFDescFont>& font = headings.font ? headings.font : fields.font;
        if (level < m_keyCount) {
            beginField(level);
            m_run.write(uR"(expression="{} + ~" Total~"" )",
                        rfIsText(column.type) ? column.objectName : u"string(" + column.objectName + u")");
            finishField({font, fields.background, fields.color});
        }
        if (level == 1) {
            beginField(0);
            m_run.write(uR"(expression="~"Grand Total~"")");
            finishField({font, headings.background ? headings.background : fields.background,
                         headings.color ? headings.color : fields.color});
        }
    }

    void writeTotals(const RFDescColumn& column, int level, size_t value) {
        const std::u16string name = value < m_crosstab.computations.size() ? m_crosstab.computations[value] : u"";
        if (!rfSyntaxGenHasTotals(name))
            return;
        const bool isCount = name == u"count"; // the total of counts is their sum
        const std::u16string function = isCount ? u"sum" : name;
        const auto writeTotal = [&](const std::u16string& scope) {
            if (column.mean)
                m_run.write(u"expression=\"sum({} {}) / sum({} {})\" ", column.mean->sum, scope, column.mean->count,
                            scope);
            else
                m_run.write(u"expression=\"{}({} {})\" ", function, column.objectName, scope);
        };
        if (level < m_keyCount) {
            beginField(level);
            writeTotal(u"for group " + ShrIntegerText(level) + (isCount ? u" " : u""));
            finishTotal(column, false);
        }
        if (level == 1) {
            beginField(0);
            writeTotal(u"for all ");
            finishTotal(column, true);
        }
    }

    void finishTotal(const RFDescColumn& column, bool hasBorder) {
        const RFDescLook& fields = m_description.fields;
        if (!column.attributes)
            return finishField(
                {fields.font, fields.background, fields.color, hasBorder ? fields.border : std::nullopt});
        const RFDescAttributes& own = *column.attributes;
        rfSyntaxGenWriteDescFont(m_run, own.font, true);
        if (own.backgroundMode && own.backgroundColor)
            rfSyntaxGenWriteDescLook(m_run,
                                     {.background = RFDescBackground{*own.backgroundMode, *own.backgroundColor}});
        writeIfGiven(m_run, u"format", own.format);
        writeIfGiven(m_run, u"alignment", own.alignment);
        rfSyntaxGenWriteDescLook(m_run, {.color = own.color, .border = own.border});
        m_run.write(u")");
    }

    RFSyntaxGenContext& m_run;
    const RFResultDescription& m_description;
    const RFStyleCrosstab& m_crosstab;
    const int m_keyCount;
    const int64_t m_givenHeight;
    int64_t m_x = 0, m_width = 0;
};

void writeStackedColumn(RFSyntaxGenContext& run, size_t index, int64_t x, int64_t y, int64_t tabSequence = 0) {
    const RFDescColumn& column = run.description->columns[index];
    run.write(u"\r\n");
    rfSyntaxGenBeginField(run, column, u"detail");
    run.writePlace(x, y, {rfSyntaxGenColumnWidth(run, column), run.fieldHeight()});
    if (tabSequence && !column.expression)
        run.writeTabSequence(tabSequence);
    run.write(u"alignment=\"{}\" ", int(column.type == RFValueType::number));
    rfSyntaxGenWriteFieldFont(run, column);
}

void writeFormField(RFSyntaxGenContext& run, size_t index, int row, int64_t x, int64_t y, int64_t labelWidth) {
    const RFDescColumn& column = run.description->columns[index];
    const int64_t labelHeight = run.measure(column.name, run.columnFont).height;
    run.writeTextObject(u"detail",
                        column.label ? *column.label : ShrDoubled(ShrNameNormalize(column.name), u"&") + u":", x, y,
                        {labelWidth, labelHeight});
    rfSyntaxGenWriteHeadingFont(run, run.style.headingAlignment);
    writeHeadingName(run, column, row);

    const int64_t tabSequence = 10 * int64_t(size_t(row) * run.description->columns.size() + index + 1);
    writeStackedColumn(run, index, x + labelWidth + run.style.horizontalSpread, y,
                       run.style.isReport ? 0 : tabSequence);
    if (run.style.rowsPerDetail == 1)
        return run.write(u" name={})", column.objectName);
    run.write(u" name={}_{}", column.objectName.substr(0, kLongestName), row + 1);
    if (!column.expression) // computed fields have no such attribute
        run.write(u" row_in_detail={}", row + 1);
    run.write(u")");
}

} // namespace

bool rfSyntaxGenHasTotals(std::u16string_view function) {
    constexpr std::u16string_view kFunctions[] = {u"sum", u"max", u"min", u"count", u"avg"};
    return std::ranges::find(kFunctions, function) != std::end(kFunctions);
}

void rfSyntaxGenTabularFromDesc(RFSyntaxGenContext& run) {
    writeHeaders(run);
    const RFInstance* const source = run.description->sourceReport;
    run.write(u"\r\ndetail(height={})", source ? source->report->detail->height
                                               : run.fieldHeight() + run.style.detailTop + run.style.detailBottom);
    Tabular(run).writeObjects();
}

void rfSyntaxGenCrosstabFromDesc(RFSyntaxGenContext& run) {
    rfSyntaxGenTabularFromDesc(run);
    if (!run.style.crosstab.computations.empty())
        CrosstabTotals(run).write();
}

void rfSyntaxGenFreeformFromDesc(RFSyntaxGenContext& run) {
    const RFSyntaxGenStyle& style = run.style;
    const std::vector<RFDescColumn>& columns = run.description->columns;
    // The widths of labels and fields in a strip are those of the widest ones from its first field on.
    std::vector<int64_t> labelWidths(columns.size() + 1), fieldWidths(columns.size() + 1);
    const int64_t colon = run.measure(u": ", run.columnFont).width;
    for (size_t i = columns.size(); i-- > 0;) {
        labelWidths[i] =
            std::max(labelWidths[i + 1], colon + run.measure(columns[i].labelOrName(), run.columnFont).width);
        fieldWidths[i] = std::max(fieldWidths[i + 1], rfSyntaxGenColumnWidth(run, columns[i]));
    }
    int64_t x = style.leftMargin, bottom = 0;
    for (int row = 0; row < std::max(style.rowsPerDetail, 1); ++row, x += style.leftMargin) {
        for (size_t first = 0, next = 0; first < columns.size(); first = next) {
            int64_t y = style.detailTop;
            do {
                writeFormField(run, next++, row, x, y, labelWidths[first]);
                y += style.verticalSpread + run.fieldHeight();
            } while (next < columns.size() && (style.verticalSize <= 0 || y < style.verticalSize));
            x += style.horizontalSpread + fieldWidths[first] + labelWidths[first];
            bottom = std::max(bottom, y);
        }
    }
    run.write(u"\r\ndetail(height={})", bottom + style.detailBottom);
}

void rfSyntaxGenColumnsOnlyFromDesc(RFSyntaxGenContext& run) {
    int64_t y = 0;
    for (size_t i = 0; i < run.description->columns.size(); ++i) {
        writeStackedColumn(run, i, run.style.leftMargin, run.style.detailTop + y);
        run.write(u" name={} )", run.description->columns[i].objectName);
        y += run.fieldHeight() + run.style.verticalSpread;
    }
    run.write(u"\r\ndetail(height={})", y);
}
