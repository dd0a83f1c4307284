/*
 * Turns a report into text: its syntax, and the answers that list its objects, bands and data. One
 * RFSyntaxWriter is passed from part to part and collects the syntax in its result; a rich-text
 * report branches off into writeLetter. The writer may be bound to the design copy, so columns and
 * objects can come from another instance than the bands. Its column numbers have to be set before
 * any part is written. The name lists are joined by tabs, and making one can give names to objects
 * and columns that have none.
 */
#include "rf/engine/definition/writer.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/table/data_statement.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/edit_text.h"
#include "rf/engine/objects/kinds/compute.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/remaining_rows.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"

namespace {

// Asked both when writing and when listing, so a copy is neither in the syntax nor among the
// names.
bool isLabelCopy(const RFGob& object) {
    return object.flags.has(RFObjectFlag::labelCopy);
}

// A band may be missing, which callers pass as null; then nothing is written.
void writeObjects(RFSyntaxWriter& writer, const RFBand* band) {
    if (!band)
        return;
    for (const auto& object : band->objects)
        if (!isLabelCopy(*object))
            object->WriteSyntax(writer);
}

void writeAllObjects(RFSyntaxWriter& writer, const RFRowframe& report) {
    writeObjects(writer, report.background.get());
    for (const auto& header : report.headers)
        writeObjects(writer, header.get());
    for (const auto* band : {&report.summary, &report.footer, &report.detail, &report.foreground})
        writeObjects(writer, band->get());
    for (const auto& group : report.groups) {
        writeObjects(writer, &group->header);
        writeObjects(writer, &group->trailer);
    }
}

class NameList {
public:
    // The tab goes in front of every name but the first, so the list neither begins nor ends with
    // one.
    void add(std::u16string_view name) {
        if (!m_text.empty())
            m_text += u'\t';
        m_text += name;
    }
    // Moves the text out, so this is the last call on a list.
    std::u16string take() { return std::move(m_text); }

private:
    std::u16string m_text;
};

const std::u16string& nameOf(RFRowframe& report, RFGob& object) {
    // The new name is stored and indexed at once, so a name handed out in a list can be used to
    // find the object afterwards.
    if (object.name.empty()) {
        object.name = report.makeUniqueName();
        report.IndexObjectName(object);
    }
    return object.name;
}

void listObjects(RFRowframe& report, NameList& names, RFBand* band) {
    if (!band)
        return;
    for (const auto& object : band->objects)
        if (!isLabelCopy(*object) && object->kind != RFObjectKind::crosstab)
            names.add(nameOf(report, *object));
}

// A column is listed with its object when both have the same name.
bool isListedAsObject(const RFColumnDef& column) {
    return column.object && ShrEqualsIgnoringCase(column.object->name, column.name);
}

void listColumns(RFRowframe& report, NameList& names) {
    RFColumnTable& table = *report.instance.columns;
    for (int number = 1; number < table.count(); ++number) {
        RFColumnDef& column = table.columns[number];
        if (column.isDeleted())
            continue;
        // The name has to be there before isListedAsObject compares it with that of the object.
        if (column.name.empty())
            column.name = report.makeUniqueName();
        if (!isListedAsObject(column))
            names.add(column.name);
    }
}

// The fields of the rich-text style: those that show columns come first.
void listFields(RFRowframe& report, NameList& names) {
    // Goes through the objects once for each kind, since one pass would mix columns and computes
    // in the order of the objects.
    for (const RFObjectKind kind : {RFObjectKind::column, RFObjectKind::compute})
        report.forEachObject([&](RFGob& object) {
            if (object.kind == kind)
                names.add(nameOf(report, object));
        });
}

// Deleted columns are not written, and those behind them move up.
std::vector<int> writtenNumbers(const RFColumnTable& table) {
    // Indexed by the old number, with 0 for slot 0 and for deleted columns. With four columns of
    // which the second is deleted the list is 0, 1, 0, 2, 3.
    std::vector<int> numbers = {0};
    int written = 0;
    for (int number = 1; number < table.count(); ++number)
        numbers.push_back(table.columns[number].isDeleted() ? 0 : ++written);
    // An empty list means that no column is deleted and the numbers hold as they are, so a reader
    // of the list must test for that before indexing it.
    return written == table.count() - 1 ? std::vector<int>() : numbers;
}

std::u16string numbered(std::u16string_view before, size_t number, std::u16string_view after = {}) {
    return std::u16string(before) + ShrIntegerText(int64_t(number)) + std::u16string(after);
}

// Headers and footers have a height when the text of the letter begins or ends at a distance from them.
void writeLetterText(RFSyntaxWriter& writer, std::u16string_view keyword, const RFBand& band) {
    writer.raw(u" " + std::u16string(keyword) + u"(text=\"" + rfSyntaxEscapeText(band.text()) + u"\"");
    if (band.height != 0)
        writer.raw(u" height=" + ShrIntegerText(band.height));
    writer.raw(u")\r\n");
}

void writeFieldOptions(RFSyntaxWriter& writer, const RFDataGob& field) {
    writer.word(u"lineremove", field.options.has(RFDataOption::lineRemove) ? u"yes" : u"no");
    writer.word(u"multiline", field.options.has(RFDataOption::multiline) ? u"yes" : u"no");
    writer.word(u"width.autosize", field.flags.has(RFObjectFlag::widthAutosize) ? u"yes" : u"no");
}

void writeFieldLook(RFSyntaxWriter& writer, const RFDataGob& field) {
    writer.property(u"width", field.width.get());
    writer.property(u"alignment", field.alignment.get());
    writer.property(u"format", field.format.get());
}

// The text of the letter finds a field by its name, so a name that differs from the column's is written.
void rfSyntaxWriteRichTextColumn(RFSyntaxWriter& writer, const RFColumnGob& field) {
    // Without deleted columns the list is empty and the field's own number counts.
    const int number = writer.columnNumbers.empty() ? field.column : writer.columnNumbers[size_t(field.column)];
    // A field whose column is deleted gets 0 here and is left out, as is one without a column.
    if (number < 1)
        return;
    writer.raw(u"column(");
    // Looks the column up by its old number, because the table still has its deleted columns; only
    // the id that is written uses the new number.
    if (!field.name.empty() && field.name != writer.instance.columns->columns[size_t(field.column)].name)
        writer.word(u"name", field.name);
    writer.integer(u"id", number);
    writeFieldLook(writer, field);
    writer.property(u"visible", field.visible.get());
    // In the syntax 0 stands for a field outside the tab order.
    writer.integer(u"tabsequence", field.tabSequence == kNotInTabOrder ? 0 : field.tabSequence);
    writeFieldOptions(writer, field);
    writer.raw(u")\r\n");
}

void rfSyntaxWriteRichTextCompute(RFSyntaxWriter& writer, const RFComputeGob& field) {
    writer.raw(u"compute(");
    if (!field.name.empty())
        writer.word(u"name", field.name);
    writeFieldOptions(writer, field);
    writeFieldLook(writer, field);
    writer.property(u"expression", field.expression.get());
    writer.property(u"visible", field.visible.get());
    writer.raw(u")\r\n");
}

// The rich-text style has three texts, its table and its input fields.
void writeLetter(RFSyntaxWriter& writer, const RFRowframe& report) {
    // Detail, footer and the first header are used without a test, so a rich-text report must have
    // them.
    writeLetterText(writer, u"detail", *report.detail);
    writeLetterText(writer, u"header", *report.headers.front());
    writeLetterText(writer, u"footer", *report.footer);
    report.table->WriteSyntax(writer);
    for (const auto& group : report.groups)
        group->WriteSyntax(writer);
    report.forEachObject([&](RFGob& object) {
        if (object.kind == RFObjectKind::column)
            rfSyntaxWriteRichTextColumn(writer, static_cast<const RFColumnGob&>(object));
    });
    report.forEachObject([&](RFGob& object) {
        if (object.kind == RFObjectKind::compute)
            rfSyntaxWriteRichTextCompute(writer, static_cast<const RFComputeGob&>(object));
    });
}

} // namespace

// Columns and objects are those of the writer's report, which may be the design copy of this one.
void RFRowframe::WriteSyntax(RFSyntaxWriter& writer) const {
    // Comes first, because what is written later translates its column numbers with this list. It
    // is made from the columns of the writer's instance, which need not be those of this report.
    writer.columnNumbers = writtenNumbers(*writer.instance.columns);
    writer.raw(u"release 25;\r\n");
    rfSyntaxWriteRowframe(writer, *this);
    // The rich-text style ends here: its objects are written as fields by writeLetter, and sparse,
    // output settings, tree and 3D view are not written.
    if (instance.presentation == RFPresentation::richText)
        return writeLetter(writer, *this);
    for (const auto& header : headers)
        header->WriteSyntax(writer);
    summary->WriteSyntax(writer);
    footer->WriteSyntax(writer);
    detail->WriteSyntax(writer);
    table->WriteSyntax(writer);
    for (const auto& group : groups)
        group->WriteSyntax(writer);

    // Bands, table and groups above are those of this report, while the objects come from the
    // report of the writer's instance.
    writeAllObjects(writer, *writer.instance.report);
    if (!settings.sparse.empty()) {
        writer.raw(u"sparse(");
        writer.quoted(u"names", settings.sparse);
        writer.raw(u")\r\n");
    }
    output->forEach([&](const RFOutputSetting& setting) { setting.WriteSyntax(writer); });
    if (tree)
        tree->WriteSyntax(writer);
    viewport3D.WriteSyntax(writer);
}

static std::u16string syntaxOf(const RFRowframe& report, bool writesWhatCounts) {
    const RFInstance* const design = rfDesignCopyOf(report.instance);
    // Only the writer is bound to the design copy when there is one; WriteSyntax still runs on the
    // report that was passed in.
    RFSyntaxWriter writer(design ? *design : report.instance);
    // Has to be set before WriteSyntax, since the parts write themselves during that call.
    writer.writesWhatCounts = writesWhatCounts;
    report.WriteSyntax(writer);
    return std::move(writer.result);
}

std::u16string rfSyntaxOf(const RFRowframe& report) {
    return syntaxOf(report, false);
}

std::u16string rfSyntaxThatCountsOf(const RFRowframe& report) {
    return syntaxOf(report, true);
}

// Copies by writing the syntax and compiling it again, so the copy has only what the syntax
// carries: deleted columns are gone and those behind them have new numbers. The text that the
// compiler fills in is dropped, so a caller has only the returned pointer to go by.
std::unique_ptr<RFInstance> rfCopyDefinition(const RFInstance& instance) {
    std::u16string ignored;
    return rfCompileOwn(instance.extensions, rfSyntaxOf(*instance.report), ignored, instance.host);
}

std::u16string rfSyntaxDataOf(const RFRowframe& report) {
    // The rows not yet retrieved are fetched first, so that the data is complete. If that fails
    // the answer is empty and not a part of the rows.
    if (!rfRetrieveRemainingRows(report.instance))
        return {};
    const RFDataRows rows(report.instance); // the data: criteria of query mode do not fit the types of their columns
    RFSyntaxWriter writer(report.instance);
    rfSyntaxWriteData(writer);
    return std::move(writer.result);
}

std::u16string rfDescribeObjectNames(const RFRowframe& described, bool isVisualOnly) {
    RFRowframe& report = *described.instance.report; // which is changed: objects without a name get one
    NameList names;
    // Fields are listed before columns here. This gives unnamed objects their names first, and
    // listColumns then compares with those.
    if (report.instance.presentation == RFPresentation::richText) {
        listFields(report, names);
        if (!isVisualOnly)
            listColumns(report, names);
        return names.take();
    }
    if (!isVisualOnly)
        listColumns(report, names);
    // The order of the bands is part of the answer: background, headers, detail, footer, summary,
    // the groups from the outermost list entry on, and the foreground last.
    listObjects(report, names, report.background.get());
    for (const auto& header : report.headers)
        listObjects(report, names, header.get());
    for (const auto* band : {&report.detail, &report.footer, &report.summary})
        listObjects(report, names, band->get());
    for (const auto& group : report.groups) {
        listObjects(report, names, &group->header);
        listObjects(report, names, &group->trailer);
    }
    listObjects(report, names, report.foreground.get());
    return names.take();
}

std::u16string rfDescribeBandNames(const RFRowframe& report) {
    NameList names;
    if (report.background)
        names.add(u"background");
    // A single header is called plain "header". With several, each is numbered from 1 by its
    // index, so index 0 becomes header[1].
    if (report.headers.size() == 1) {
        for (std::u16string_view name : {u"header", u"detail", u"summary", u"footer"})
            names.add(name);
    } else {
        for (const auto& header : report.headers)
            names.add(numbered(u"header[", size_t(header->index) + 1, u"]"));
        for (std::u16string_view name : {u"detail", u"summary", u"footer"})
            names.add(name);
    }
    // Levels count from 1. With two groups the names are header.1, trailer.1, header.2, trailer.2;
    // in a tree tree.level.1 stands in place of header.1.
    for (size_t level = 1; level <= report.groups.size(); ++level) {
        names.add(numbered(report.tree ? u"tree.level." : u"header.", level));
        names.add(numbered(u"trailer.", level));
    }
    if (report.foreground)
        names.add(u"foreground");
    return names.take();
}

std::u16string rfDescribeDataText(const RFRowframe& report) {
    RFInstance& instance = report.instance;
    // A failed retrieval and a table without rows both give an empty text.
    if (!rfRetrieveRemainingRows(instance))
        return {};
    const RFColumnTable& table = *instance.columns;
    std::u16string text;
    for (int row = 0; row < table.primary.rowCount(); ++row) {
        if (row > 0)
            text += u"\r\n";
        // A flag is needed because column 1 may itself be skipped; testing the column number would
        // then put a tab at the start of the line.
        bool isFirst = true;
        for (int column = 1; column < table.count(); ++column) {
            if (table.columns[column].isDeleted() || table.columns[column].isBlob())
                continue;
            if (!isFirst)
                text += u'\t';
            isFirst = false;
            const RFColumnGob* object = table.columns[column].object;
            const RFValueView item = table.primary.item(row, column);
            std::u16string shown;
            if (object)
                shown = rfInstanceFormatItem(instance, row, item, *object);
            else if (!item.isNull())
                instance.formats.format({}, item, shown);
            text += shown;
        }
    }
    return text;
}
