// The reader of XML: it chooses between template and places, maps the template's items to columns, and tells the user
// and the trace what went wrong. Charts have no report, and so neither template nor trace.
#include "platform/files.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/import.h"
#include "rf/output/import/readers.h"
#include "rf/output/import/xml_rows.h"
#include "rf/output/xml/template_language.h"
#include "runtime/log.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {

using Text = std::u16string_view;

constexpr Text kErrorCaption = u"XML Import Error", kParserCaption = u"XML Parser Error";
constexpr Text kPlace = u"Line %ld, column %ld";
constexpr Text kCannotLoad = u"The XML document cannot be read.";
constexpr Text kNoTemplate = u"There is no import template '%s', or it is empty.";
constexpr Text kBrokenTemplate = u"The import template is not well-formed.";
constexpr Text kBadRange = u"The import names rows, columns or a source that cannot be used.";
constexpr Text kNothingMapped = u"No item of the import template names a column that can be imported.";

// All lines of the trace are comments, in case a program reads the file.
constexpr Text kTraceMark = u"# ", kTraceStart = u"XML import starts.";
constexpr Text kTraceTemplate = u"Template: %s";
constexpr Text kTraceByPlace = u"No template. The fields of each row go to %d columns in their order.";
constexpr Text kTraceMapping = u"Items of the template:";
constexpr Text kTraceText = u"%s", kTraceAttribute = u"%s, attribute %s";
constexpr Text kTraceMapped = u"    goes to column %d, %s";
constexpr Text kTraceUnmapped = u"    dropped: '%s' is no column that can be imported";
constexpr Text kTraceMarker = u"    dropped: it marks a band";
constexpr Text kTraceTaken = u"    dropped: column %d, %s, has an item already";

// Open does all the work: it chooses a finder, runs the whole document through it and keeps the
// rows. NextRow, ReadField and NextColumn then only walk over m_rows. With a template, m_columns
// runs parallel to the fields of each row: field i belongs to column m_columns[i]. Without one it
// stays empty, and the base class counts the columns.
class RFImportDataXML final : public RFImportData {
public:
    using RFImportData::RFImportData;

    // A failing source ends the call before any row is skipped. After load the first row is
    // already the current one, since m_row starts at 0.
    int Open() override {
        if (settings.endRow < settings.startRow)
            return RF_IMPORT_BAD_REQUEST;
        const int result = openSource();
        return result != 0 ? result : SkipToStartRow();
    }

    // The step comes before the test, so with 3 rows the calls from rows 0 and 1 return 0 and the
    // one from row 2 returns kEndOfData. The field count starts anew for each row.
    int NextRow() override {
        m_field = 0;
        return ++m_row < m_rows.count() ? 0 : kEndOfData;
    }

    // Needs a current row, for m_row is not checked here. Each read moves m_field on by one, and
    // NextColumn relies on that. At the end of the row m_field stays put, so asking again gives
    // the same answer.
    RFImportField ReadField() override {
        if (m_field == m_rows.row(m_row).size())
            return {RFImportField::kEndOfRow};
        const RFXMLRows::Field field = m_rows.row(m_row)[m_field++];
        m_text = ShrFromUtf8(std::string_view(m_rows.texts).substr(field.at, field.size));
        return {0, m_text};
    }

    // Usually ReadField has moved m_field on already, and the next entry of m_columns is the
    // answer. With m_columns {3, 1}, after column 3 was read m_field is 1 and the result is 1. If
    // column 1 is then passed over unread, the call with 1 finds m_columns[1] == 1, moves on to 2
    // and ends the row. This comparison needs each column to be listed once, which map sees to.
    int NextColumn(int column) override {
        if (m_columns.empty())
            return RFImportData::NextColumn(column);
        // The loop asks again, without reading, when a column has ceased to be importable.
        m_field += m_field < m_columns.size() && column == m_columns[m_field];
        return m_field < m_columns.size() ? m_columns[m_field] : kNextRowBegins;
    }

    // Only a value that atoi reads as 1 turns this off; a variable that is unset, empty or no
    // number leaves it on.
    bool hasPlainNumbers() const override {
        const char* regional = std::getenv("CV_XML_IMPORT_REGIONAL");
        return !regional || std::atoi(regional) != 1;
    }

private:
    // Needs settings.instance, which charts lack, so callers test it first or run only where a
    // template was named.
    const std::vector<RFColumnDef>& columns() const { return settings.instance->columns->owner().columns; }
    const RFXMLImport& importSettings() const { return *settings.instance->report->output->xmlImport; }

    // The trace is opened first, so that it can tell of the choice and of every failure after it.
    // Preparing has to come before load, because read hands the parser the finder made there.
    int openSource() override {
        std::u16string name;
        if (settings.instance) {
            openTrace();
            const RFProperty choice = importSettings().useTemplate;
            name = rfInstanceEvalStringProperty(*settings.instance, kFirstRow, choice);
        }
        const int result = name.empty() ? prepareByPlace() : prepareTemplate(name);
        return result != 0 ? result : load();
    }

    // The names are turned into XML names, as they are compared with those of elements. Entry i
    // stands for column i + 1, since the loop leaves out column 0. Without an instance the list is
    // empty and only places count.
    int prepareByPlace() {
        std::vector<RFXMLNamedColumn> named;
        for (size_t number = 1; settings.instance && number < columns().size(); ++number)
            named.push_back({ShrToUtf8(ShrXmlName(columns()[number].name)), rfIsImportable(columns()[number])});
        trace(kTraceByPlace, std::ranges::count(named, true, &RFXMLNamedColumn::isImportable));
        if (settings.endColumn < settings.startColumn)
            return fail(RF_IMPORT_BAD_REQUEST, kBadRange);
        m_finder = rfXmlRowsByPlace(std::move(named), size_t(settings.endColumn));
        return 0;
    }

    // A template that is missing and one that is empty get the same message. One that does not
    // parse is reported with the parser's line and column.
    int prepareTemplate(const std::u16string& name) {
        trace(kTraceTemplate, name);
        const auto* chosen =
            static_cast<const RFXMLTemplate*>(rfFindTemplate(importSettings().choices(*settings.instance), name));
        if (!chosen || chosen->xml.empty())
            return fail(RF_IMPORT_BAD_TEMPLATE, rfFormatMessage(kNoTemplate, {name}));
        const ShrParsedXml parsed = ShrParseXml(chosen->xml);
        if (!parsed)
            return fail(RF_IMPORT_BAD_TEMPLATE, kBrokenTemplate, parsed.error);
        // Only columns from firstTarget on can receive a field. If none of them is importable the
        // request is at fault, not the template, so this is told before any item is mapped.
        if (std::ranges::none_of(columns() | std::views::drop(settings.firstTarget), rfIsImportable))
            return fail(RF_IMPORT_BAD_REQUEST, kBadRange);

        trace(kTraceMapping);
        // The finder offers the items while it is being built. Each time map returns true it has
        // added a column, and the finder gives that item the next field, which keeps m_columns and
        // the fields in step.
        m_finder = rfXmlRowsByTemplate(*parsed.document.root(), [this](const auto& item) { return map(item); });
        // A row now has exactly the mapped fields, so a range of columns asked for by place no
        // longer applies.
        settings.startColumn = 1;
        settings.endColumn = int(m_columns.size());
        return m_columns.empty() ? fail(RF_IMPORT_BAD_TEMPLATE, kNothingMapped) : 0;
    }

    // By its own name, else by that of its object, as the export finds it. 0 for none.
    int columnNamed(Text name) const {
        // The first pass covers all columns before the second begins. If column 2 has an object
        // called "total" and column 5 is itself named "total", the answer is 5. Among equals the
        // lowest number wins.
        for (const bool byObject : {false, true})
            for (size_t number = size_t(settings.firstTarget); number < columns().size(); ++number)
                if (const RFColumnDef& column = columns()[number];
                    rfIsImportable(column) && name == (byObject && column.object ? column.object->name : column.name))
                    return int(number);
        return 0;
    }

    // Returns whether the item gets a field. The first item for a column keeps it: if two items
    // name column 3, the second returns false and m_columns holds 3 once.
    bool map(const RFXMLTemplateItem& item) {
        trace(item.name.empty() ? kTraceText : kTraceAttribute, item.location, item.name);
        // An empty name is not looked up, or it could match a column without a name.
        const int column = item.name == kBandAttribute || item.columnName.empty() ? 0 : columnNamed(item.columnName);
        if (column == 0) {
            trace(item.name == kBandAttribute ? kTraceMarker : kTraceUnmapped, item.columnName);
            return false;
        }
        const bool isTaken = std::ranges::count(m_columns, column) > 0;
        trace(isTaken ? kTraceTaken : kTraceMapped, column, columns()[size_t(column)].name);
        if (!isTaken)
            m_columns.push_back(column);
        return !isTaken;
    }

    // For a file the text of the settings is its path. Other sources give the text itself, and
    // when there is none only the result code says so, without a message.
    int load() {
        using enum RFImportSettings::Source;
        if (settings.source == none)
            return fail(RF_IMPORT_BAD_REQUEST, kBadRange);
        if (settings.source == file) {
            const ShrXmlFile opened(settings.text);
            return opened ? read(opened.input()) : fail(RF_IMPORT_BAD_XML, kCannotLoad);
        }
        const std::optional<std::u16string> given = rfImportReadText(settings);
        return given ? read(ShrXmlInput::ofUtf8(ShrToUtf8(*given))) : RF_IMPORT_NO_TEXT;
    }

    int read(ShrXmlInput input) {
        if (const std::optional<ShrXmlError> error = ShrReadXml(input, *m_finder))
            return fail(RF_IMPORT_BAD_XML, kCannotLoad, error);
        // Reached only after the whole document was parsed, so an error leaves m_rows empty. A
        // sound document without rows counts as the end of the data.
        m_rows = m_finder->takeRows();
        return m_rows.count() == 0 ? kEndOfData : 0;
    }

    // Without a trace file the import goes on, and trace does nothing.
    void openTrace() {
        if (!importSettings().traces || importSettings().traceFile.empty())
            return;
        const std::u16string name = settings.instance->report->ResolveResourceName(importSettings().traceFile);
        std::error_code ignored;
        const bool mayWait = std::filesystem::is_fifo(ShrToUtf8(name), ignored); // opening it could wait for ever
        // Lines are appended, so only a new file or one that begins with the line written below is
        // accepted; any other file stays untouched.
        if (mayWait || !cvIsNewOrBeginsWith(name, ShrToUtf8(std::u16string(kTraceMark) + std::u16string(kTraceStart))))
            return ShrLog(ShrLogSeverity::warning, u"No trace is written: " + name + u" is another kind of file.");
        m_trace.open(ShrToUtf8(name), std::ios::app);
        trace(kTraceStart);
    }

    // One line, whatever the names and texts hold.
    template <typename... Arguments>
    void trace(Text pattern, const Arguments&... arguments) {
        if (!m_trace.is_open())
            return;
        // The mark goes in front before the line breaks are taken out, so a message of several
        // lines, such as those of fail, still becomes a single comment.
        std::u16string line(kTraceMark);
        line += rfFormatMessage(pattern, {RFMessageArgument(arguments)...});
        m_trace << ShrToUtf8(ShrOnOneLine(line)) << "\r\n";
    }

    // Returns the given result, so that callers can report and leave in one statement. A parser
    // error changes the caption and adds its own text and place. Without an instance the result is
    // all that is told.
    int fail(int result, Text message, const std::optional<ShrXmlError>& error = {}) {
        std::u16string text(message);
        if (error)
            text += u"\r\n\r\n" + error->message + u"\r\n" + rfFormatMessage(kPlace, {error->line, error->column});
        const Text caption = error ? kParserCaption : kErrorCaption;
        trace(u"%s: %s", caption, text);
        if (RFInstance* instance = settings.instance) {
            // The title belongs to the instance, so it is borrowed for this message and put back.
            const std::u16string title = std::exchange(instance->messageTitle, caption);
            rfShowMessage(*instance, text);
            instance->stopIfEnded();
            instance->messageTitle = title;
        }
        return result;
    }

    std::ofstream m_trace;
    std::unique_ptr<RFXMLRowFinder> m_finder;
    std::vector<int> m_columns; // of the fields; none without a template
    RFXMLRows m_rows;
    // m_field is the number of fields already read in the row, and so the index of the next.
    size_t m_row = 0, m_field = 0;
    std::u16string m_text;
};

} // namespace

std::unique_ptr<RFImportData> rfMakeXmlReader(RFImportSettings settings) {
    return std::make_unique<RFImportDataXML>(std::move(settings));
}
