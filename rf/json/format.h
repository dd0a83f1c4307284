// Rows as JSON texts (docs/json.md): export.h writes them straight from the buffers; import.h has the module cvjson
// parse one, finds each value's column (placing.h) and appends the rows (row_loader.h). This is what both ways share.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"

// What a document with a header says that it is.
inline constexpr std::u16string_view kJsonDataObjectIdentity = u"70c86603-983b-4bd9-adbc-259436e43cbd";
inline constexpr std::u16string_view kJsonModelStoreIdentity = u"6476d6ed-1e62-4441-a5bb-9a6ac62d0256";

// In a document of all changes: who sends it, and for each row who it is there and which blobs it has got. Others pass
// over them.
inline constexpr std::u16string_view kJsonSender = u"sender", kJsonNotes = u"notes", kJsonBlobs = u"blobs";

// In the order of a document.
inline constexpr RFBufferKind kJsonBuffers[] = {RFBufferKind::primary, RFBufferKind::filtered, RFBufferKind::deleted};
std::u16string_view rfJsonBufferKey(RFBufferKind);
std::u16string_view rfJsonTypeName(RFValueType);

// Empty for the slot that a computed or deleted column has left.
std::u16string_view rfJsonColumnName(const RFColumnDef&);

// Of a range of rows or columns, whose end may be left open.
constexpr bool rfJsonIsOrdered(int first, int last) {
    return last <= 0 || last >= first;
}

// Crosstabs, composites, embedded objects and letters have no rows that could travel.
bool rfJsonServes(const RFInstance&);

// The drop-down report of a column; null when there is none. Throws when the report ended while that was loaded.
RFInstance* rfJsonChild(RFInstance& parent, std::u16string_view name);
