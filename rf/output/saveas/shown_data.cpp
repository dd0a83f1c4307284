/*
 * Saves the lines that a report shows, either as a table of texts in an export format or as plain
 * text with separators chosen by the caller. Both ways go through forEachLine, which treats all
 * rows as one page, and both run within rfWriteFile. saveTable collects the lines in a
 * ShrValueTable and leaves the file to ShrExport; writePlainText joins them into one string and
 * writes it at once.
 */
#include "rf/output/saveas/shown_data.h"

#include "include/rowframe.h"
#include "platform/files.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/wait_cursor.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/bands/shown_lines.h"
#include "rf/output/saveas/facade.h"
#include "rf/output/web/page_parts.h"
#include "runtime/export/encoded_text.h"
#include "runtime/log.h"
#include "runtime/reason.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

constexpr int kTypeNotServed = -3;

bool isLineBreak(char16_t c) {
    return c == u'\r' || c == u'\n';
}

// The file is one page with all rows, whatever expressions ask.
void forEachLine(RFInstance& instance, bool hasHeadings, const std::function<void(RFShownLine&)>& take) {
    // Must live for the whole loop, as it sets the rows from 0 to the row count as the page being
    // written.
    const RFWritingPage page(instance, 0, instance.columns->primary.rowCount(), 0);
    rfForEachShownLine(instance, hasHeadings, take);
}

// CR LF and LF CR are one break.
std::u16string onOneLine(std::u16string_view text) {
    std::u16string line;
    for (size_t at = 0; at < text.size(); ++at) {
        line += isLineBreak(text[at]) ? u' ' : text[at];
        // Only two different characters are taken as a pair: "a\r\nb" becomes "a b", but two LF in
        // a row are two breaks and give two blanks.
        if (isLineBreak(text[at]) && at + 1 < text.size() && isLineBreak(text[at + 1]) && text[at + 1] != text[at])
            ++at;
    }
    return line;
}

void fitToFormat(std::u16string& text, ShrExportFormat format) {
    // A tab within a value would look like the end of a field in a text file.
    if (format == ShrExportFormat::text)
        std::ranges::replace(text, u'\t', u' ');
    if (ShrExportKindOf(format) == ShrExportKind::lines)
        text = onOneLine(text);
}

int saveTable(RFInstance& instance, const RFSaveAsInfo& info, ShrExportFormat format) {
    // Databases need a name for each column, and would cut a text at the column's length.
    const bool isDatabase = ShrExportKindOf(format) == ShrExportKind::records;
    ShrValueTable table;
    bool hasNames = false;
    forEachLine(instance, info.hasHeadings, [&](RFShownLine& line) {
        // Only a heading that comes before all rows can name the columns, and only the first one.
        // Later headings become rows of text.
        const bool namesColumns = line.isHeading && !hasNames && table.rows.empty();
        hasNames |= namesColumns;
        // Lines may have different numbers of texts, so the table grows to the longest and never
        // shrinks.
        table.columns.resize(std::max(table.columns.size(), line.texts.size()));
        for (size_t at = 0; !isDatabase && at < line.widths.size(); ++at)
            table.columns[at].length = std::max(table.columns[at].length, line.widths[at]);
        std::vector<RFValue> values;
        for (size_t at = 0; at < line.texts.size(); ++at) {
            std::u16string text = std::move(line.texts[at]).value_or(u"");
            fitToFormat(text, format);
            // An empty text is stored as a null string, not as a text of length 0.
            if (namesColumns)
                table.columns[at].name = std::move(text);
            else
                values.emplace_back(text.empty() ? RFValueView(RFValueType::string) : RFValueView::ofText(text));
        }
        if (!namesColumns)
            table.rows.push_back(std::move(values));
    });
    // A report without any line still gives a table with one column.
    if (table.columns.empty())
        table.columns.emplace_back();
    // Fills only the gaps: if the second of three columns has no heading, it becomes "col_2".
    for (size_t at = 0; isDatabase && at < table.columns.size(); ++at)
        if (table.columns[at].name.empty())
            table.columns[at].name = u"col_" + ShrIntegerText(int(at) + 1);
    // hasNames tells what was found, not what was asked for: headings that were wanted but never
    // came are not announced.
    return ShrExport(format, table, {info.file, hasNames, info.encoding}) ? 1 : RF_FAILED;
}

} // namespace

int rfSaveShownAs(RFRowframe& report, RFSaveAsInfo info, bool resolvesOnly) {
    if (info.choice == RFSaveAsChoice::all)
        info.choice = RFSaveAsChoice::withHeadings;
    if (!rfResolveSaveAs(report.instance, info))
        return RF_NOT_CHOSEN;
    if (resolvesOnly)
        return 1;
    const RFSaveAsType* const type = rfSaveAsType(report.instance, info.format);
    if (!type || info.format == RF_SAVE_XML)
        return kTypeNotServed;
    // Types without a table go the usual way. That resolves the request again, but one that is
    // complete by now is not asked about twice.
    if (!type->table)
        return rfSaveReportAs(report, std::move(info));
    const RFCursor cursor(report.instance);
    const RFFileWork work(report.instance);
    return rfWriteFile(info.file, [&] { return saveTable(report.instance, info, *type->table); });
}

static int writePlainText(RFRowframe& report, std::u16string_view file, const RFPlainTextForm& form) {
    CVOutputFile output{std::u16string(file)};
    // Found out before the lines are composed, which is the long part.
    if (!output.isOpen())
        return RF_FAILED;
    std::u16string all;
    forEachLine(report.instance, true, [&](const RFShownLine& line) {
        bool hasFields = false;
        for (const std::optional<std::u16string>& text : line.texts) {
            // An empty heading still gives a field, so the headings stay above their columns;
            // other places without a text are left out.
            if (line.isPageBreak || !(text || line.isHeading))
                continue;
            hasFields = true;
            all += form.quote;
            if (text)
                all += form.keepsLineBreaks ? *text : onOneLine(*text);
            // With a quote of " and a separator of ; the texts a and b give "a";"b"; and then the
            // line end.
            all.append(form.quote).append(form.separator);
        }
        // A line that gave no field, such as a page break, leaves no empty line behind.
        if (hasFields)
            all += form.lineEnd;
    });
    // Looks at the whole text at once, so there is one warning for each file. The file is written
    // all the same.
    if (ShrLosesCharacters(all, form.encoding))
        ShrLog(ShrLogSeverity::warning, std::u16string(file) + u": characters that the code page lacks became \"?\"");
    return output.write(ShrEncodedText(all, form.encoding)) && output.commit() ? 1 : RF_FAILED;
}

int rfSaveAsPlainText(RFRowframe& report, std::u16string_view file, const RFPlainTextForm& form) {
    if (file.empty())
        return ShrNoteReason(u"No file is named."), RF_FAILED;
    const RFFileWork work(report.instance);
    return rfWriteFile(file, [&] { return writePlainText(report, file, form); });
}
