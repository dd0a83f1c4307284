/*
 * Reads, compares and writes the blobs of a report's rows, with a statement for each blob.
 * ExpandKeyClause turns the key clause of an object into a condition with bound values, and select
 * and update build their statements on it. The public methods walk through m_sources and rely on
 * these two. What went wrong is left in the outcome that the class inherits, and failedStatement
 * shows the statement tried last. Before a blob is overwritten or its row deleted, the stored
 * bytes can be compared with those seen earlier, so that a change by somebody else becomes a
 * conflict.
 */
#include "rf/data/database/update/blobs.h"

#include "rf/data/database/connection.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/ledger.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/database/drivers/blob_value.h"
#include "runtime/text/text.h"

namespace {

// Setting bit 0x20 turns A-Z into a-z, so one range covers both: 0x41 becomes 0x61. Characters
// from 128 on count as letters, which admits names with accents. A digit or "_" may not begin a
// name.
bool beginsName(char16_t c) {
    return ((c | 0x20) >= u'a' && (c | 0x20) <= u'z') || c >= 128;
}

// The length of the name at the start of the text, 2 for "id = 5" and 0 when none stands there.
// Digits may come first, so that the number after ":#" is read in the same way.
size_t nameLength(std::u16string_view text) {
    const auto isInName = [](char16_t c) {
        return beginsName(c) || (c >= u'0' && c <= u'9') || c == u'_' || c == u'$';
    };
    return size_t(std::ranges::find_if_not(text, isInName) - text.begin());
}

// "3" gives column 3, and a text that begins with a letter is looked up as a name. What is neither
// gives 0, so the caller has to test the result with isColumn.
int columnOf(const RFColumnTable& table, std::u16string_view name) {
    if (!name.empty() && beginsName(name[0]))
        return table.numberOf(name);
    const std::optional<RFValue> number = RFValue::parse(name, RFValueType::longInteger);
    return number ? number->view().longInteger : 0;
}

// The name may be a value of the row, so it is quoted unless it is a plain name: it must not be able to add SQL.
std::u16string asOneName(const ShrSqlWriter& writer, std::u16string_view name) {
    // The name must not be empty, since its first character is read.
    return beginsName(name[0]) && nameLength(name) == name.size() ? writer.name(name) : writer.spelled(name);
}

} // namespace

RFBlobStatements::RFBlobStatements(RFRowframe& report, CVTransaction& transaction)
    : m_instance(report.instance), m_transaction(transaction), m_runner(transaction) {
    for (const RFGob* object : rfBlobObjects(report))
        m_sources.push_back(*rfBlobSourceOf(*object));
}

// The column must be a valid number and the connection open, as neither is tested here.
std::u16string RFBlobStatements::nameOf(int column) const {
    const RFColumnDef& definition = m_instance.columns->columns[size_t(column)];
    return m_transaction.connection->writer().lastName(definition.databaseName.empty() ? definition.name
                                                                                       : definition.databaseName);
}

// Builds two texts side by side: `sql` with "?" for the database and `shown` with the values for
// messages. With 7 in column id, "id = :id" becomes "id = ?" and "id = 7". An unknown name or a
// blob as key is reported through fail and gives nothing.
std::optional<RFBlobStatements::Condition>
RFBlobStatements::ExpandKeyClause(const RFBlobSource& source, const RFDataBuffer& rows, int row, bool original) {
    const RFColumnTable& table = *m_instance.columns;
    Condition condition;
    for (std::u16string_view rest = source.keyClause; !rest.empty();) {
        if (rest.size() < 2 || rest[0] != u':' || !(rest[1] == u'#' || beginsName(rest[1]))) {
            // A quoted text is copied as a whole, so that a colon in it starts no parameter; if
            // its quote is never closed, find gives npos and the minimum takes the rest of the
            // clause. "::" is copied as a pair, or the type in "id::text" would be read as a
            // column name.
            const size_t plain = rest[0] == u'\''          ? std::min(rest.find(u'\'', 1), rest.size() - 1) + 1
                                 : rest.starts_with(u"::") ? 2
                                                           : 1;
            condition.sql += rest.substr(0, plain);
            condition.shown += rest.substr(0, plain);
            rest.remove_prefix(plain);
            continue;
        }
        rest.remove_prefix(rest[1] == u'#' ? 2 : 1);
        const std::u16string_view name = rest.substr(0, nameLength(rest));
        rest.remove_prefix(name.size());
        const int column = columnOf(table, name);
        if (!table.isColumn(column) || table.columns[size_t(column)].isBlob()) {
            fail(-1, u"The key clause names \"" + std::u16string(name) + u"\", which is no column that can be a key.");
            return std::nullopt;
        }
        // The values are added in the order of their "?", on which the binding depends.
        condition.values.push_back(
            {rows.item(row, column, original), table.columns[size_t(column)].flags.has(RFColumnFlag::binaryHex)});
        condition.sql += u'?';
        // A value that cannot be written as a literal is shown as "?"; the statement itself is not
        // affected.
        if (!m_transaction.connection->writer().appendLiteral(condition.shown, condition.values.back()))
            condition.shown += u'?';
    }
    return condition;
}

// No result means failure, reported through the outcome. Empty bytes mean that the row was not
// found or that its blob is empty, and callers cannot tell these two apart.
std::optional<RFKeptBytes> RFBlobStatements::select(const RFBlobSource& source, const std::u16string& column,
                                                    const RFDataBuffer& rows, int row, bool original) {
    const std::optional<Condition> condition = ExpandKeyClause(source, rows, row, original);
    const std::u16string head = column + u" FROM " + m_transaction.connection->writer().name(source.table) + u" WHERE ";
    // Set before anything is sent, so that each failure below has its statement. If the clause
    // could not be expanded, it is shown as it was written.
    failedStatement = u"SELECTBLOB " + head + (condition ? condition->shown : source.keyClause);
    if (!condition)
        return std::nullopt;
    ShrDbStatement* const statement = m_runner.prepare(u"SELECT " + head + condition->sql);
    if (!statement)
        return fail(m_transaction), std::nullopt;
    constexpr ShrDbWanted kWanted[] = {{RFValueType::blob}};
    statement->fetchAs(kWanted);
    std::optional<RFKeptBytes> bytes;
    if (statement->execute(condition->values) && statement->fetch())
        bytes.emplace(ShrDbBlobBytes(statement->row()[0]));
    else if (statement->status == kNoRow)
        bytes.emplace();
    else
        fail(*statement);
    // The bytes have been taken from the row by now, and the cursor is closed after a failure as
    // well.
    statement->closeCursor();
    return bytes;
}

bool RFBlobStatements::SelectBlobs(RFDataBuffer& rows, int row) {
    const RFRowPass pass(*m_instance.columns);
    for (const RFBlobSource& source : m_sources) {
        if (!m_instance.columns->isColumn(source.column) ||
            !m_instance.columns->columns[size_t(source.column)].isBlob())
            continue;
        const std::u16string pictureColumn(rfInstanceEvalStringProperty(m_instance, row, source.pictureColumn));
        // Tested for each blob and after the expression was evaluated, because nameOf and the
        // writer go through this pointer.
        if (!m_transaction.connection)
            return fail(-1, u"The connection was closed.");
        const std::optional<RFKeptBytes> content = select(source, nameOf(source.column), rows, row);
        // Without a picture column the picture is empty bytes and no failure. The same value
        // stands in when the content failed, which the next test catches.
        const std::optional<RFKeptBytes> picture =
            content && !pictureColumn.empty()
                ? select(source, asOneName(m_transaction.connection->writer(), pictureColumn), rows, row)
                : RFKeptBytes();
        if (!content || !picture)
            return false;
        // A row without blob and picture gets no cell, so the item stays as it was.
        if (!content->isEmpty() || !picture->isEmpty())
            rfMakeBlobCell(rows.row(row).item(source.column)) = {*content, *picture};
    }
    return true;
}

// Uses the original key, under which the database still knows a row whose key was edited. A blob
// that could not be read is left out of the map, which differs from an entry with empty bytes.
std::map<int, RFKeptBytes> RFBlobStatements::ReadBlobs(const RFDataBuffer& rows, int row) {
    std::map<int, RFKeptBytes> blobs;
    for (const RFBlobSource& source : m_sources)
        if (std::optional<RFKeptBytes> content = select(source, nameOf(source.column), rows, row, true))
            blobs[source.column] = std::move(*content);
    return blobs;
}

// Whether the database still has the blob that was retrieved, or has the new one already. Anything else is a conflict.
bool RFBlobStatements::isAsBefore(const RFBlobSource& source, const RFBlobCell& cell, const RFDataBuffer& rows, int row,
                                  bool original) {
    // Nothing to compare: the blob was not changed here, or it is not known what it was before.
    if (!cell.isChanged || (!cell.stored && cell.expected.empty()))
        return true;
    const std::optional<RFKeptBytes> found = select(source, nameOf(source.column), rows, row, original);
    if (!found)
        return false;
    const std::optional<std::string> bytes = found->read();
    const auto isExpected = [&] {
        // Digests in `expected` take precedence over the stored bytes, and one match among them is
        // enough.
        return cell.expected.empty() ? bytes == cell.stored->read()
                                     : std::ranges::count(cell.expected, rfBlobDigest(*bytes)) > 0;
    };
    // `bytes` is tested first because two empty optionals compare equal, so two failed reads would
    // pass as the same blob, and because isExpected dereferences it.
    return (bytes && (bytes == cell.content.read() || isExpected())) ||
           fail(CVTransaction::kRowConflict, rfLoadMessage(RFMessage::rowChangedBeforeUpdate),
                ShrFailureKind::conflict);
}

// Cells without expected digests pass unchecked. The search ends at the first blob that fails, so
// the outcome tells about that one.
bool RFBlobStatements::CheckSeen(const RFDataBuffer& rows, int row) {
    return std::ranges::all_of(m_sources, [&](const RFBlobSource& source) {
        const RFBlobCell* const cell = rfBlobCell(rows.row(row).item(source.column));
        if (!cell || cell->expected.empty())
            return true;
        const std::optional<RFKeptBytes> found = select(source, nameOf(source.column), rows, row, true);
        return found && (std::ranges::count(cell->expected, rfBlobDigest(found->read().value_or(""))) > 0 ||
                         fail(CVTransaction::kRowConflict, rfLoadMessage(RFMessage::rowChangedBeforeUpdate),
                              ShrFailureKind::conflict));
    });
}

bool RFBlobStatements::isBlobOf(std::u16string_view table, std::u16string_view storedColumn) const {
    const ShrSqlWriter& writer = m_transaction.connection->writer();
    return std::ranges::any_of(m_sources, [&](const RFBlobSource& source) {
        return ShrEqualsIgnoringCase(source.table, table) && writer.isNameOf(nameOf(source.column), storedColumn);
    });
}

// Reads with the original key, as the row has not been moved yet. Afterwards the cells hold what
// has to be written once the row is inserted again.
bool RFBlobStatements::prepareMove(RFDataBuffer& rows, int row, bool checks) {
    for (const RFBlobSource& source : m_sources) {
        RFItem& item = rows.row(row).item(source.column);
        // A changed blob keeps the content from here and is at most checked. One listed in `saved`
        // is read again like an unchanged one.
        if (const RFBlobCell* cell = rfBlobCell(item); cell && cell->isChanged && !isSaved(rows, row, source.column)) {
            if (checks && !isAsBefore(source, *cell, rows, row, true))
                return false;
            continue;
        }
        const std::optional<RFKeptBytes> content = select(source, nameOf(source.column), rows, row, true);
        if (!content)
            return false;
        // An existing cell is overwritten even with empty bytes, since the blob may have been
        // emptied meanwhile; without a cell, an empty blob needs none.
        if (rfBlobCell(item) || !content->isEmpty())
            rfMakeBlobCell(item).content = *content;
    }
    return true;
}

// Finds the row by its present key, so the row itself must have been written before its blobs.
bool RFBlobStatements::update(const RFBlobSource& source, const RFBlobCell& cell, const RFDataBuffer& rows, int row) {
    std::optional<Condition> condition = ExpandKeyClause(source, rows, row);
    const std::u16string table = m_transaction.connection->writer().name(source.table), column = nameOf(source.column);
    failedStatement =
        u"UPDATEBLOB " + column + u" FROM " + table + u" WHERE " + (condition ? condition->shown : source.keyClause);
    if (!condition)
        return false;
    const std::optional<std::string> bytes = cell.content.read();
    if (!bytes)
        return fail(-1, u"The temporary file of the blob cannot be read.");
    ShrDbStatement* const statement =
        m_runner.prepare(u"UPDATE " + table + u" SET " + column + u" = ? WHERE " + condition->sql);
    if (!statement)
        return fail(m_transaction);
    const std::u16string digits = ShrHexFromBytes(*bytes);
    // The blob goes to the front because its "?" in SET precedes those of the WHERE. It is bound
    // as hexadecimal digits, two for each byte, and `true` marks it as such.
    condition->values.insert(condition->values.begin(), {RFValueView::ofText(digits), true});
    if (!statement->executeFully(condition->values))
        return fail(*statement);
    // Several rows have been overwritten by now, so the caller has to roll back.
    if (statement->affectedRows > 1)
        return fail(-1, rfLoadMessage(RFMessage::keyNotUnique), ShrFailureKind::duplicate);
    if (statement->affectedRows != 0)
        return true;
    // Some databases do not count a row that held the same bytes already.
    const std::u16string failed = failedStatement;
    // Empty bytes are excluded because select also gives empty bytes for a missing row, which
    // would then pass as written.
    const bool mayBeSame = m_transaction.connection->writer().dialect().countsChangesOnly && !bytes->empty();
    const std::optional<RFKeptBytes> stored = mayBeSame ? select(source, column, rows, row) : std::nullopt;
    // The select has put its own statement there, but the error is about the UPDATE.
    failedStatement = failed;
    return (stored && stored->read() == bytes) || fail(-1, rfLoadMessage(RFMessage::blobWithoutRow));
}

// A blob is due when it was changed and is not in `saved`, or when its row is new. Emptying a blob
// that held bytes is written too, while one that was empty and still is gets skipped. Stops at the
// first failure and leaves it to the caller to undo the blobs written before.
bool RFBlobStatements::UpdateBlobs(RFDataBuffer& rows, int row, bool isInserted, bool checks) {
    for (const RFBlobSource& source : m_sources) {
        const RFBlobCell* cell = rfBlobCell(rows.row(row).item(source.column));
        // A null blob stays null when the user has drawn something and deleted it again.
        const bool isStillEmpty =
            cell && cell->content.isEmpty() && (isInserted || (cell->stored && cell->stored->isEmpty()));
        const bool isChanged = cell && cell->isChanged && !isSaved(rows, row, source.column);
        const bool isDue = cell && (isChanged || isInserted) && !isStillEmpty;
        // A new row has no earlier blob to compare. A conflict found here keeps its own status,
        // unlike a failed write, which gets kWriteFailed.
        if (isDue && checks && !isInserted && !isAsBefore(source, *cell, rows, row, false))
            return false;
        if (isDue && !update(source, *cell, rows, row)) {
            status = kWriteFailed;
            return false;
        }
    }
    return true;
}
