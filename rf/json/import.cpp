/*
 * Brings JSON text into the row buffers of a report. rfJsonImport refuses unusable ranges, parses
 * the text and hands the root to an Import object, which sorts it by its shape. Arrays and
 * documents with a header go through a placing, which pairs values with columns, into a row
 * loader; a flat object becomes one row made by the report's own InsertRow. Values that do not fit
 * are collected in the caller's error list and do not stop the import. Child reports are filled
 * after the main one but notified before it.
 */
#include "rf/json/import.h"

#include "include/rowframe/engine.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/exceptions.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/known_rows.h"
#include "rf/engine/rows/current/typed_text.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/json/changes.h"
#include "rf/json/format.h"
#include "rf/json/values.h"
#include "runtime/module.h"

namespace {

using Way = RFJsonImportRequest::Way;

enum class DocumentKind { unknown, array, dataObject, modelStore, flatObject };
// Unscoped, so that the integer read from the document can be compared with the names directly: 0
// is by position, 1 is by meta index.
enum MappingMethod { kByPosition, kByMetaIndex };

DocumentKind GetDocumentKind(const JsonNode& root) {
    if (root.kind == JsonKind::array)
        return DocumentKind::array;
    const JsonNode* member = root.FindMember(u"version");
    const double version = member ? rfJsonNumber(*member).value_or(0) : 0;
    // The range test comes first so that the cast to float gets a small number. The cast forgives
    // tiny errors of the writing program: 1.00000001 becomes 1 and passes, 1.5 does not. A version
    // written as a string counts as 0.
    if (version > 0 && version < 2 && float(version) == 1) {
        const std::optional<std::u16string_view> identity = root.GetMemberString(u"identity");
        if (identity == kJsonDataObjectIdentity)
            return DocumentKind::dataObject;
        if (identity == kJsonModelStoreIdentity)
            return DocumentKind::modelStore;
    }
    // An object whose header was not accepted gets here too. With version 2 and a nested body it
    // is unknown because of the container; with version 2 and just plain values it counts as a
    // flat object, the version being one of its values.
    for (const JsonNode& value : root)
        if (value.isContainer())
            return DocumentKind::unknown;
    return root.GetCount() > 0 ? DocumentKind::flatObject : DocumentKind::unknown;
}

// A report that gets rows. Hosts are notified only after all rows were added, because they may then destroy any report
// or free the JSON text.
class RFJsonImportScope {
public:
    explicit RFJsonImportScope(RFInstance& instance) : m_instance(instance) {}

    // Throws when the report has ended, which a notification of another report may have caused.
    // The check must stay ahead of any other use of the instance.
    void Refresh() const {
        m_instance.stopIfEnded();
        const RFDataRows dataRows(m_instance);
        rfInstanceHiddenRowsChanged(m_instance);
        rfInstanceRowsChanged(m_instance, {RFRowsChange::inserted});
        RFRowframe& report = *m_instance.report;
        if (!report.groups.empty() || !report.rowOwner().groups.empty())
            report.Sort(); // new rows go to their groups
    }

private:
    RFInstance& m_instance;
};

// Lives for a single import. It keeps references to the caller's request and error list, so it
// must not outlast the call that made it.
class Import {
public:
    Import(RFRowframe& report, const RFJsonImportRequest& request, RFJsonErrorList& errors)
        : m_instance(report.instance), m_request(request), m_errors(errors), m_scope(m_instance) {}

    int run(const JsonNode& root) {
        const DocumentKind kind = GetDocumentKind(root);
        const bool isFlat = kind == DocumentKind::flatObject;
        // A flat object is matched by its names, so byPosition refuses it, and oneRow refuses
        // whatever is not a flat object. byName takes all known kinds.
        if (kind == DocumentKind::unknown || m_request.way == (isFlat ? Way::byPosition : Way::oneRow))
            return RF_JSON_UNKNOWN_DOCUMENT;
        const RFDataRows dataRows(m_instance);
        // Nothing has been changed yet at this point, so the import can still fail as a whole.
        if (m_instance.columns->rows().isInPass())
            return RF_FAILED;
        if (isFlat) {
            const int row = InsertKeyedRow(root);
            // InsertKeyedRow gives a row number, but callers of byName expect a count: row 7
            // becomes 1, while a negative code passes through unchanged.
            return m_request.way == Way::oneRow ? row : std::min(row, 1);
        }
        // A data object with a sender is taken as a set of changes if the request covers the whole
        // document and the columns match. That way returns without the refresh below. Otherwise
        // the document is loaded like any other data object.
        if (kind == DocumentKind::dataObject && root.FindMember(kJsonSender)) {
            if (wantsAll() && rfJsonHasColumnsOf(m_instance, root, m_request.way == Way::byPosition))
                return rfJsonTakeChanges(m_instance, root, placingFor(m_instance), m_errors);
            rfJsonTellLeftOut(root, m_errors);
        }
        const int result = kind == DocumentKind::array ? ImportArray(root) : importWithHeader(root, kind);
        // Runs also when the result is an error code, since children or other buffers may have
        // received rows.
        refresh();
        return result;
    }

private:
    // A number for which the table has no buffer counts as no choice, and buffer() then falls back
    // to the primary one.
    bool namesBuffer() const { return m_instance.columns->buffer(m_request.buffer) != nullptr; }
    bool wantsAll() const {
        // A start of -1, 0 or 1 means the beginning, and an end below 1 means no end. A range from
        // 1 to 5 is not whole, even if the document has just three rows.
        const auto isWhole = [](const auto& range) { return range.first <= 1 && range.last < 1; };
        return !namesBuffer() && isWhole(m_request.rows) && isWhole(m_request.columns) && m_request.columns.target <= 1;
    }
    RFBufferKind buffer() const { return namesBuffer() ? RFBufferKind(m_request.buffer) : RFBufferKind::primary; }

    // The range matters by position alone; by name it is ignored.
    RFJsonPlacing placingFor(const RFInstance& instance, const RFJsonColumnRange& range = {}) const {
        return m_request.way == Way::byPosition ? RFJsonPlacing::byPosition(*instance.columns, range)
                                                : RFJsonPlacing::byName(*instance.columns);
    }

    int missing(std::u16string_view node) {
        m_errors.Add(RFMessage::jsonNoNode, node);
        return RF_JSON_UNKNOWN_DOCUMENT;
    }

    int ImportArray(const JsonNode& rows) {
        return RFJsonRowLoader(m_instance, placingFor(m_instance, m_request.columns), m_errors)
            .LoadRows(&rows, buffer(), m_request.rows);
    }

    int importWithHeader(const JsonNode& root, DocumentKind kind) {
        // With byName the document's own method is not read. The value kByPosition then just means
        // "no meta index", and placingFor still goes by the names.
        const std::optional<int32_t> method =
            m_request.way == Way::byPosition ? root.GetMemberInt(u"mapping-method") : kByPosition;
        if (!method)
            return missing(u"mapping-method");
        if (method != kByPosition && method != kByMetaIndex)
            return RF_JSON_UNKNOWN_MAPPING;
        const std::u16string_view name = kind == DocumentKind::dataObject ? u"dataobject" : u"modelstore";
        const JsonNode* body = root.FindMember(name);
        if (!body || body->kind != JsonKind::object)
            return missing(name);
        const JsonNode* metaColumns = body->FindMember(u"meta-columns");
        if (method == kByMetaIndex && (!metaColumns || metaColumns->GetCount() == 0)) {
            m_errors.Add(RFMessage::jsonNoMetaColumns);
            return RF_JSON_UNKNOWN_DOCUMENT;
        }
        RFJsonPlacing placing = method == kByMetaIndex
                                    ? RFJsonPlacing::byMetaIndex(*m_instance.columns, m_request.columns, *metaColumns)
                                    : placingFor(m_instance, m_request.columns);
        if (kind == DocumentKind::modelStore)
            return ImportModelStore(*body, std::move(placing));
        const int result = ImportDataObject(*body, std::move(placing));
        // Children are loaded whatever the result for the main report is, and their rows are not
        // counted in it. A request that names a buffer leaves them untouched.
        if (const JsonNode* children = body->FindMember(u"rfchilds"); children && !namesBuffer())
            LoadChildren(*children);
        return result;
    }

    // Reports invalid rows, also those outside the range, before any value is read.
    void tellBadRows(const JsonNode& body, std::u16string_view name) {
        const JsonNode* rows = body.FindMember(name);
        if (!rows)
            return;
        int number = 0;
        // The loader skips such rows without a message, so this is where they get one. Numbers
        // start at 1, as in the loader's messages.
        for (const JsonNode& row : *rows)
            if (++number; !RFJsonStatusRow::of(row))
                m_errors.Add(RFMessage::jsonItemNotValid, number, name);
    }

    int ImportModelStore(const JsonNode& body, RFJsonPlacing placing) {
        const JsonNode* rows = body.FindMember(u"rows");
        if (!rows)
            return missing(u"rows");
        tellBadRows(body, u"rows");
        // The request's own number is passed instead of buffer(), because the loader tells a
        // request for all buffers from one for the primary buffer.
        return RFJsonRowLoader(m_instance, std::move(placing), m_errors)
            .LoadModelRows(*rows, m_request.buffer, m_request.rows);
    }

    int ImportDataObject(const JsonNode& body, RFJsonPlacing placing) {
        for (const RFBufferKind kind : kJsonBuffers)
            tellBadRows(body, rfJsonBufferKey(kind));
        RFJsonRowLoader loader(m_instance, std::move(placing), m_errors);
        // The code stays if the range starts beyond the rows of all buffers that were tried. The
        // first real count lifts it to 0 before adding. With a range from row 3, five primary rows
        // give 3, and a single deleted row gives the code again, which is ignored: the result is
        // 3.
        int result = RF_JSON_BEYOND_ROWS;
        for (const RFBufferKind kind : {RFBufferKind::primary, RFBufferKind::deleted, RFBufferKind::filtered}) {
            if (namesBuffer() && kind != buffer())
                continue;
            const int added = loader.loadStatusRows(body.FindMember(rfJsonBufferKey(kind)), kind, m_request.rows);
            if (added >= 0)
                result = std::max(result, 0) + added;
        }
        return result;
    }

    void LoadChildren(const JsonNode& children) {
        if (children.kind != JsonKind::object)
            return;
        for (const JsonNode& rows : children) {
            const std::u16string_view name = rows.GetMemberName();
            RFInstance* const child = rfJsonChild(m_instance, name);
            // run() checked the main report alone, so a child in a pass has to be caught here. It
            // costs one error, and the other children are still loaded.
            if (!child || child->columns->rows().isInPass()) {
                m_errors.Add(RFMessage::jsonNoChild, name);
                continue;
            }
            RFJsonRowLoader(*child, placingFor(*child), m_errors, name).LoadRows(&rows, RFBufferKind::primary);
            m_children.emplace_back(*child);
        }
    }

    // Inserts a row like the host does, with initial values and events.
    int InsertKeyedRow(const JsonNode& object) {
        const RFBufferKind kind = buffer();
        // Conversion comes before the insert, because the insert runs events in which the host may
        // end the report or free the text.
        const auto values = RFJsonRowLoader(m_instance, placingFor(m_instance), m_errors).valuesOf(object, kind);
        rfAcceptTypedTexts(m_instance);
        m_instance.stopIfEnded();
        // The id that the next new row will get, read right before the insert. It is the means to
        // find the row again after the events.
        const int32_t id = m_instance.columns->rows().lastId() + 1;
        const int number = m_instance.report->InsertRow(m_request.before, int(kind));
        m_instance.stopIfEnded();
        if (number < 1)
            return number;

        RFColumnTable& table = m_instance.columns->owner();
        RFDataBuffer& rows = table.buffer(kind);
        // An event may have moved the row, so its number is trusted only if the id there matches.
        // If row 5 was inserted and the host then deleted row 2, the search finds the id at index
        // 3, and row 4 is returned.
        const int index = rows.isRowNumber(number) && rows.row(number - 1).id == id ? number - 1 : rows.FindRowById(id);
        if (index < 0) // the host deleted it in an event
            return RF_FAILED;
        for (const auto& [column, value] : values)
            if (table.isColumn(column))
                rows.SetItem(index, column, value);
        // With values the row counts as an unchanged row of the database and is noted as claimed,
        // like the loader's rows that are not new. Without values it stays as the insert left it.
        if (!values.empty()) {
            rfJsonApplyStatus(rows.row(index).flags, kind, int(RFRowStatus::notModified));
            table.instance.states.of<RFKnownRows>().noteClaimed(rows.row(index));
        }
        refresh();
        return index + 1;
    }

    void refresh() const {
        for (const RFJsonImportScope& child : m_children) {
            try {
                child.Refresh();
            } catch (const RFInvalidObjectException&) {
                // The host destroyed this drop-down report.
            }
        }
        m_scope.Refresh();
    }

    RFInstance& m_instance;
    const RFJsonImportRequest& m_request;
    RFJsonErrorList& m_errors;
    // Made from m_instance, and must therefore be declared after it.
    const RFJsonImportScope m_scope;
    std::vector<RFJsonImportScope> m_children;
};

} // namespace

RFJsonParser rfLoadJsonParser() {
    // The entry point is looked up once, and a failed lookup is kept as well. Each call still
    // creates a parser of its own.
    static const auto create = ShrModule("cvjson").entry<JsonParser*()>("CreateJsonParser");
    return {create ? create() : nullptr, {}};
}

int rfJsonImport(RFRowframe& report, const RFJsonImportRequest& request, RFJsonErrorList& errors) {
    if (!rfJsonServes(report.instance))
        return RF_JSON_WRONG_STYLE;
    // Columns are numbered from 1 to count() - 1: with a count of 4, target 3 is the last that
    // passes. A target that is not given passes too.
    if (!rfJsonIsOrdered(request.rows.first, request.rows.last) ||
        !rfJsonIsOrdered(request.columns.first, request.columns.last) ||
        request.columns.target >= report.instance.columns->count())
        return RF_JSON_BAD_RANGE;
    // Must live until run() has returned, because the nodes belong to it.
    const RFJsonParser parser = rfLoadJsonParser();
    if (!parser)
        return RF_JSON_INVALID;
    if (!parser->Parse(request.text ? request.text : u"")) {
        errors.Add(RFMessage::jsonNotValid, parser->GetErrorText());
        return RF_JSON_INVALID;
    }
    const RFDataWork work(report.instance, RFDataWork::Kind::leavesSource);
    const int result = Import(report, request, errors).run(parser->GetRoot());
    // Reached only if run() returns; an exception from an ended report skips it.
    work.finish();
    return result;
}
