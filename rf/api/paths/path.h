// Property paths, such as report.city.font, by which scripts of a host read and change a report step by step. steps.cpp
// finds out what a step means; reading.cpp and writing.cpp move the values of rows.
#pragma once

#include "include/rowframe/paths.h"
#include "platform/process/own_address.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/live.h"
#include "vm/call.h"
#include "vm/host.h"

enum class RFPathFlag : uint16_t {
    primary = 0x0010,
    current = 0x0020,
    selected = 0x0080,
    original = 0x0100,
    filter = 0x0200,
    deleted = 0x0400,
    nestedRow = 0x0800,
    compute = 0x1000,
    column = 0x2000,
    data = 0x4000,
    hostedControl = 0x8000,
};

enum class RFPathResult { done, noSuchName, wrongIndexes, wrongType, failed, noColumn, noRow, noNumber };

// The object or column that has a name now.
struct RFPathSubject {
    RFGob* object = nullptr;
    int column = 0; // a computed field has one too, from 1001 on
    explicit operator bool() const { return object || column; }
};
RFPathSubject rfFindPathSubject(const RFRowframe&, std::u16string_view name); // any case, or "#3"

// A path stores names and no pointers to objects, because a Modify may destroy objects between two steps.
struct RFPath {
    explicit RFPath(RFInstance& instance) : instance(&instance), known(instance), hostRow(instance) {}

    // False, without any change, for an unknown name.
    bool startAt(std::u16string_view name);
    bool isAlive() const { return known.get() && (subjectName.empty() || subject()); }
    RFRowframe& report() const { return *instance->report; }
    RFPathSubject subject() const { return rfFindPathSubject(report(), subjectName); }
    bool has(RFPathFlag flag) const { return flags.has(flag); }
    RFBufferKind buffer() const;

    RFInstance* instance;
    RFInstanceRef known;
    // In a nested report, the parent's row that is meant; none: the one that it shows.
    std::optional<RFNestedHostRow> hostRow;
    VmHost errorContext;
    std::u16string text;        // as Describe takes it: "city.font"
    std::u16string subjectName; // the column or object that it began with
    int parentRow = 0;          // the parent's row of a nested report, from 0
    RFFlags<RFPathFlag> flags;
};

struct RFObjectStorage : CVOwnAddress {
    explicit RFObjectStorage(RFPath path) : path(std::move(path)) {}
    const RFPath path;
    ShrLive<RFObjectStorage> live{this};
};

// Applies a keyword such as "primary" or "selected". False, without any change, if it is unknown or does not fit the
// keywords before it.
bool rfStorageApplyKeyword(RFPath&, std::u16string_view word);

// Rows from 0, columns from 1.
struct RFPathRange {
    int64_t firstRow = 0, lastRow = INT32_MAX;
    int firstColumn = 0, lastColumn = 0;
    int width() const { return lastColumn - firstColumn + 1; }
};
using RFPathIndexes = std::span<const uint32_t>;
// What the indexes of a path to rows mean. Columns are cut to those of the table, rows are not.
RFPathResult rfPathRange(const RFPath&, RFPathIndexes, RFPathRange&);
bool rfPathIsOneItem(const RFPath&, size_t indexCount);
bool rfStorageColumnsReadable(const RFColumnTable&, const RFPathRange&);
std::vector<int> rfPathSelectedRows(const RFPath&, int64_t firstRow);

// The steps. A read sets the result of the call; a write that the report refuses tells why.
RFPathResult rfPathGet(VmCall&, RFPath, std::u16string_view name, RFPathIndexes, bool isValueWanted);
RFPathResult rfPathSet(RFPath, std::u16string_view name, RFPathIndexes, const RFHostValue&, std::u16string& reason);
RFPathResult rfPathInvoke(VmCall&, const RFPath&, std::u16string_view method); // of a hosted control

RFPathResult rfStorageGetData(VmCall&, const RFPath&, RFPathIndexes);
RFPathResult rfStorageSetData(const RFPath&, RFPathIndexes, const RFHostValue&);

// The report of a drop-down column, or that of a nested object for the path's row. Null when there is none.
RFInstance* rfPathChild(const RFPath&);
