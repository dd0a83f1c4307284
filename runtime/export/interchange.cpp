// DIF and SYLK: the two forms in which spreadsheets hand cells to each other as text.
#include "runtime/export/sheet_cell.h"
#include "runtime/export/text_output.h"
#include "runtime/export/writers.h"

namespace {

// Writes a table as DIF or SYLK, both of them lines of text that go through ShrTextOutput into the
// file. DIF states the size in its head and then gives the cells in strict order, line by line, so
// nulls need a place too. SYLK first lists formats, bounds and column widths, and then gives each
// cell with its own position. Either writer stops early if the file does not open, and ends with
// the commit.
void addDifItem(ShrTextOutput& out, std::string_view topic, int number, std::u16string_view text) {
    out << topic << "\r\n0," << number << "\r\n";
    out.addQuoted(text);
    out.endLine();
}

// A cell takes two lines: 12.5 becomes "0,12.5" and "V", a text "1,0" and the text in quotes.
// Nulls are written as empty texts, for leaving one out would shift the cells behind it.
void addDifCell(ShrTextOutput& out, const RFValueView& value) {
    if (!value.isNull() && rfIsNumeric(value.type)) {
        out << "0," << ShrValueText(value) << "\r\nV";
    } else {
        out << "1,0\r\n";
        out.addQuoted(ShrValueText(value));
    }
    out.endLine();
}

// A record is one line, and semicolons part its fields. Quotes within a text need nothing: the last one ends it.
std::u16string sylkText(std::u16string_view text) {
    std::u16string escaped = u"\"";
    for (size_t i = 0; i < text.size(); ++i) {
        const char16_t c = text[i];
        // A semicolon is doubled: "a;b" becomes "a;;b". A break gives one escape, whether it is
        // CR, LF or both, because the CR of a pair is dropped and its LF writes the escape. Other
        // control characters but the tab become blanks.
        if (c == u';')
            escaped += u";;";
        else if (c == u'\n' || (c == u'\r' && !text.substr(i).starts_with(u"\r\n")))
            escaped += u"\x1B :";
        else if (c != u'\r')
            escaped += c < u' ' && c != u'\t' ? u' ' : c;
    }
    return escaped + u'"';
}

// Positions come in from 0 and are written from 1. A date or time is stored as a number, so a
// format record for the same position goes ahead of it.
void addSylkCell(ShrTextOutput& out, int line, int column, const RFValueView& value) {
    const std::optional<ShrCellNumber> number = ShrCellNumberOf(value);
    const bool isMoment = number && number->format != ShrCellFormat::general;
    // The format's number is its place among the "P;P" lines that ShrWriteSylk writes from
    // kShrCellFormats, so that order must match ShrCellFormat.
    if (isMoment)
        out << "F;P" << int(number->format) << ";Y" << line + 1 << ";X" << column + 1 << "\r\n";
    out << "C;Y" << line + 1 << ";X" << column + 1 << ";K";
    if (number)
        out << ShrValueText(isMoment ? RFValueView::ofNumber(number->value) : value);
    else
        out << sylkText(ShrValueText(value));
    out.endLine();
}

} // namespace

bool ShrWriteDif(ShrExportJob& job) {
    CVOutputFile file(job.options.file);
    if (!file.isOpen())
        return false;
    ShrTextOutput out(job, job.options.encoding, &file);
    addDifItem(out, "TABLE", 1, job.tableName());
    addDifItem(out, "VECTORS", job.columnCount(), u"");
    addDifItem(out, "TUPLES", job.lineCount(), u"");
    addDifItem(out, "DATA", 0, u"");
    job.forEachCell([&](int, int column, const RFValueView& value) {
        // Each line of the table, the headings too, begins with this mark.
        if (column == 0)
            out << "-1,0\r\nBOT\r\n";
        addDifCell(out, value);
    });
    out << "-1,0\r\nEOD\r\n";
    return out.commit();
}

bool ShrWriteSylk(ShrExportJob& job) {
    CVOutputFile file(job.options.file);
    if (!file.isOpen())
        return false;
    // A wish for UTF-16 falls back to the code page here.
    const bool isUtf8 = job.options.encoding == ShrEncoding::utf8;
    ShrTextOutput out(job, isUtf8 ? ShrEncoding::utf8 : ShrEncoding::codePage, &file);
    out << "ID;PROWFRAME;N;E\r\n";
    for (std::string_view format : kShrCellFormats)
        out << "P;P" << format << "\r\n";
    out << "B;Y" << job.lineCount() << ";X" << job.columnCount() << "\r\n";
    for (int column = 0; column < job.columnCount(); ++column)
        out << "F;W" << column + 1 << ' ' << column + 1 << ' ' << job.columnWidth(column) << "\r\n";
    job.forEachCell([&](int line, int column, const RFValueView& value) {
        // A null can be left out, since the other cells name their own positions.
        if (!value.isNull())
            addSylkCell(out, line, column, value);
    });
    out << "E\r\n";
    return out.commit();
}
