// How other rooms store their own data in a report file, as entries of RFExtensions::storedParts. Each function may be
// null. If one returns false, the save or load fails.
#pragma once

#include "rf/engine/report/extensions.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/storage/bytes.h"
#include "runtime/storage/storage.h"

#include <functional>

// One buffer of rows that has just been written or read.
struct RFStoredRows {
    RFInstance& instance;
    RFDataBuffer& buffer;
    // The storage for the streams of reports that belong to these rows, such as "neststg". Parts may keep it to read it
    // later.
    std::shared_ptr<ShrStorage> nested;
    bool hasStatus = false; // rows keep their ids and their status
};

struct RFStoredCell {
    RFInstance& instance;
    RFDataBuffer& buffer;
    int row, column;
};

enum class RFCellOutcome { notMine, done, failed };

struct RFStoredPart {
    // Reports that this one names, such as nested ones and drop-down lists: their definitions travel along.
    using ChildVisitor = std::function<void(std::u16string_view name, RFInstance& child)>;
    void (*forEachChild)(RFInstance&, const ChildVisitor&) = nullptr;
    // The rows of such reports, written and read with rfKVRWriteDataStream and rfKVRReadRows.
    bool (*saveRows)(const RFStoredRows&) = nullptr;
    bool (*loadRows)(const RFStoredRows&) = nullptr;

    // The item of a blob column, with its length. An item that no part handles is saved as null, and skipped when
    // loading. Bytes taken from the stream are valid until the next read.
    RFCellOutcome (*saveCell)(const RFStoredCell&, std::string& stream) = nullptr;
    RFCellOutcome (*loadCell)(const RFStoredCell&, ShrByteReader& stream) = nullptr;

    // Embedded objects, in "olestg". The id is that of a stored child's definition, -1 for the report itself.
    bool (*saveObjects)(RFInstance&, ShrStorage&, int id) = nullptr;
    void (*loadObjects)(RFInstance&, const ShrStorage&, int id) = nullptr;

    // A report that is derived from other rows saves those. The stream's columns then make the table that they are
    // loaded into, and loadRows derives the report again. Both give null for any other report.
    RFColumnTable* (*sourceToSave)(RFInstance&) = nullptr;
    RFColumnTable* (*sourceToLoad)(RFInstance&, const std::vector<RFColumnDef>& columns) = nullptr;
};

// Runs a step of all parts that have it, even after one has failed.
template <typename Step, typename... Arguments>
bool rfRunStoredParts(const RFInstance& instance, Step RFStoredPart::*step, Arguments&&... arguments) {
    bool isSound = true;
    for (const RFStoredPart& part : instance.extensions.storedParts) {
        if (!(part.*step))
            continue;
        if constexpr (std::is_void_v<decltype((part.*step)(arguments...))>)
            (part.*step)(arguments...);
        else
            isSound &= (part.*step)(arguments...);
    }
    return isSound;
}

// Returns the first result of a part that is not empty.
template <typename Result, typename... Parameters, typename... Arguments>
Result rfAskStoredParts(const RFInstance& instance, Result (*RFStoredPart::*step)(Parameters...),
                        Arguments&&... arguments) {
    for (const RFStoredPart& part : instance.extensions.storedParts)
        if (const Result answer = part.*step ? (part.*step)(arguments...) : Result(); answer != Result())
            return answer;
    return Result();
}
