// Rows as JSON texts (docs/json.md): export.h writes them straight from the buffers; import.h has the module cvjson
// parse one, finds each value's column (placing.h) and appends the rows (row_loader.h). This is what both ways share.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

// The "identity" of documents with a header.
inline constexpr std::u16string_view kJsonDataObjectIdentity = u"70c86603-983b-4bd9-adbc-259436e43cbd";
inline constexpr std::u16string_view kJsonModelStoreIdentity = u"6476d6ed-1e62-4441-a5bb-9a6ac62d0256";

// Members of a document of all changes: the sender, and for each row its identity and changed blobs. Other programs
// ignore them.
inline constexpr std::u16string_view kJsonSender = u"sender", kJsonNotes = u"notes", kJsonBlobs = u"blobs";

// In the order of a document.
inline constexpr RFBufferKind kJsonBuffers[] = {RFBufferKind::primary, RFBufferKind::filtered, RFBufferKind::deleted};
std::u16string_view rfJsonBufferKey(RFBufferKind);
std::u16string_view rfJsonTypeName(RFValueType);

// Empty for the slot that a computed or deleted column has left.
std::u16string_view rfJsonColumnName(const RFColumnDef&);

// Whether a range of rows or columns is valid. Its end may be open.
constexpr bool rfJsonIsOrdered(int first, int last) {
    return last <= 0 || last >= first;
}

// Crosstabs, composites, embedded objects and rich text reports have no rows to export or import.
bool rfJsonServes(const RFInstance&);

// The drop-down report of a column, or null. Throws when the host destroyed the report while the drop-down report was
// loaded.
RFInstance* rfJsonChild(RFInstance& parent, std::u16string_view name);
