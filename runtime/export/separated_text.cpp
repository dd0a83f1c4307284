// Lines of fields with tabs or commas between them.
#include "platform/desktop/clipboard.h"
#include "runtime/export/text_output.h"
#include "runtime/export/writers.h"
#include "runtime/text/no_value.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// Between tabs, a quote only means something at the start of a field. Between commas it also tells a text from none.
template <char Separator>
bool needsQuotes(std::u16string_view text) {
    // Only CSV makes this difference. addLines() writes nothing between the commas for a null, so
    // an empty text goes out as "" to be told from it.
    if (Separator == ',' && (text.empty() || shrStandsForNoValue(text)))
        return true;
    uint16_t isFound = Separator == '\t' && text.starts_with(u'"');
    // In a comma field a quote counts wherever it stands. In a tabbed one its place at the start
    // was tested above, so the last test just repeats the one for the tab.
    for (char16_t c : text)
        isFound |= (c == Separator) | (c == u'\r') | (c == u'\n') | (c == (Separator == ',' ? u'"' : u'\t'));
    return isFound;
}

template <char Separator>
void addText(ShrTextOutput& out, std::u16string_view text) {
    if (needsQuotes<Separator>(text))
        out.addQuoted(text);
    else
        out << text;
}

template <char Separator>
void addLines(const ShrExportJob& job, ShrTextOutput& out) {
    const char16_t point = job.options.decimalPoint;
    // A plain point cannot make a number need quotes, so the number is written straight into the
    // buffer. With a decimal comma in CSV, 1,5 takes the way through addText() and becomes "1,5".
    const bool isPointPlain = point < 0x80 && point != Separator;
    job.forEachLine([&](ShrExportJob::Line values) {
        for (const RFValueView& value : values) {
            // The address tells the first field. Nulls get their separator too, so the columns
            // stay in line: three nulls in CSV give two commas.
            if (&value != values.data())
                out << Separator;
            if (value.isNull())
                continue;
            if (rfIsText(value.type))
                addText<Separator>(out, value.text);
            else if (isPointPlain)
                out.filledTo(ShrWriteValueText(out.room(kShrValueTextSize), value, char(point)));
            else
                addText<Separator>(out, ShrValueText(value, point));
        }
        out.endLine();
    });
}

template <char Separator>
bool writeFile(ShrExportJob& job) {
    CVOutputFile file(job.options.file);
    if (!file.isOpen())
        return false;
    ShrTextOutput out(job, job.options.encoding, &file);
    addLines<Separator>(job, out);
    return out.commit();
}

} // namespace

bool ShrWriteTabbedText(ShrExportJob& job) {
    return writeFile<'\t'>(job);
}

bool ShrWriteCsv(ShrExportJob& job) {
    return writeFile<','>(job);
}

bool ShrWriteClipboard(ShrExportJob& job) {
    // Without a file endLine() does not flush, so the whole table is still in text() below.
    // commit() would need a file.
    ShrTextOutput out(job, ShrEncoding::utf8, nullptr);
    addLines<'\t'>(job, out);
    cvSetClipboardText(ShrFromUtf8(out.text()));
    return true;
}
