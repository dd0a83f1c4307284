// A table as plain XML: the children of the root are its rows, theirs the fields.
#include "platform/files.h"
#include "runtime/export/writers.h"
#include "runtime/xml/characters.h"
#include "runtime/xml/writer.h"

bool ShrWriteXmlTable(ShrExportJob& job) {
    // What is not UTF-16 is written as UTF-8, whatever the options say. The writer and the
    // declaration get the same name and so agree.
    const std::u16string encoding = job.options.encoding == ShrEncoding::utf16LowFirst    ? u"UTF-16"
                                    : job.options.encoding == ShrEncoding::utf16HighFirst ? u"UTF-16BE"
                                                                                          : u"UTF-8";
    // Made once, in the order of the columns, and used by position for each row. Columns of the
    // same name give elements of the same name.
    std::vector<std::u16string> names;
    for (const ShrExportColumn& column : job.source.columns)
        names.push_back(column.name.empty() ? u"column" : ShrXmlName(column.name));
    CVOutputFile file(job.options.file);
    if (!file.isOpen())
        return false;
    ShrXmlWriter writer(file, encoding, {.indents = true});
    writer.declaration({.encoding = encoding});
    writer.startElement(u"rows");
    job.forEachRow([&](ShrExportJob::Line values) {
        writer.startElement(u"row");
        for (size_t i = 0; i < values.size(); i++) {
            writer.startElement(names[i]);
            // Nulls are not skipped, so the place of a field in its row still tells its column.
            writer.text(ShrValueText(values[i]));
            writer.endElement();
        }
        writer.endElement();
    });
    writer.endElement();
    // The file is committed only after the writer has finished without an error.
    return writer.finish() && file.commit();
}
