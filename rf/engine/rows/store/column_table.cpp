/*
 * Ties the columns of a report to a row store that several reports may show; the first report in
 * the store's list owns the rows. The three buffers keep raw pointers into the current store, so
 * each change of m_rows has to be followed by bindBuffers. Query mode swaps a second store into
 * m_rows, in which data columns hold text. Values enter through makeItem, which lets fitToColumn
 * convert them to the type that the store has for the column, so the store must know its columns
 * before items are made.
 */
#include "rf/engine/rows/store/column_table.h"

#include "rf/engine/definition/table/table.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "runtime/text/folding.h"
#include "runtime/text/text.h"
#include "runtime/value/clocks.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// The rounding error of a calculation is no fraction: 0.29 * 100 is 28.999999999999996.
bool isWhole(const RFValueView& value, const RFDecimal& rounded) {
    // The tolerance grows with the number: near 29 it is about 2.6e-14, while the error in
    // 28.999999999999996 is about 3.6e-15. A real fraction such as 28.5 is far outside it.
    constexpr double kNoise = 4 * std::numeric_limits<double>::epsilon();
    const double number = value.asNumber();
    return value.type == RFValueType::decimal ? rounded == value.decimal
                                              : std::fabs(rounded.toDouble() - number) <= kNoise * std::fabs(number);
}

} // namespace

RFColumnTable::RFColumnTable(RFInstance& instance)
    : primary(*this, RFBufferKind::primary), deleted(*this, RFBufferKind::deleted),
      filtered(*this, RFBufferKind::filtered), instance(instance) {
    RFColumnDef header;
    header.type = RFValueType::rowHeader;
    columns.push_back(std::move(header));
    showRows(std::make_shared<RFShownRows>());
}

RFColumnTable::~RFColumnTable() {
    // Brings the data rows back into m_rows, so that leaveRows gives up those and, if this table
    // owns them, takes them from the other reports.
    if (m_showsCriteria)
        exchangeCriteriaRows();
    leaveRows();
}

void RFColumnTable::leaveRows() {
    if (!m_rows)
        return;
    // Ownership has to be read while m_rows is still set. The local pointer keeps the store alive
    // during the loop below, in which the other reports let go of it, the last in the list first.
    const bool ownedThem = ownsRows();
    const std::shared_ptr<RFRowStore> rows = std::exchange(m_rows, nullptr)->store;
    rows->removeReport(*this);
    // When the report that owns the rows goes, no other report shows them any more. During a pass over the rows they
    // have to stay, and the next report owns them.
    while (ownedThem && !rows->isInPass() && !rows->reports().empty())
        rows->reports().back()->showRows(std::make_shared<RFShownRows>());
}

void RFColumnTable::leaveOthers() {
    // Both the data rows and the criteria rows can be shared. Peers are dismissed only by the
    // owning instance and outside a pass; otherwise this table takes itself off the list. m_rows
    // stays set either way.
    for (const std::shared_ptr<RFShownRows>& shown : {m_rows, m_parkedRows}) {
        if (!shown)
            continue;
        RFRowStore& rows = *shown->store;
        if (&rows.reports().front()->instance == &instance && !rows.isInPass())
            rfDismissPeers(rows);
        if (rows.reports().size() > 1)
            rows.removeReport(*this);
    }
}

void RFColumnTable::showRows(std::shared_ptr<RFShownRows> rows) {
    // The old store must be left before m_rows is replaced, as leaveRows works on m_rows.
    leaveRows();
    m_rows = std::move(rows);
    m_rows->store->addReport(*this);
    bindBuffers();
    leaveCurrentItem();
}

void RFColumnTable::bindBuffers() {
    for (RFDataBuffer* buffer : buffers()) {
        buffer->m_shown = m_rows.get();
        buffer->m_store = m_rows->store.get();
        buffer->m_rows = &rows().rows(buffer->m_kind);
    }
}

// The table stays among the reports of both stores.
void RFColumnTable::exchangeCriteriaRows() {
    if (!m_parkedRows) {
        // The new store has no columns yet; they are set at the end, and again on each later
        // entry, because columns may have changed while the data rows were shown.
        m_parkedRows = std::make_shared<RFShownRows>();
        m_parkedRows->store->addReport(*this);
    }
    std::swap(m_rows, m_parkedRows);
    m_showsCriteria = !m_showsCriteria;
    bindBuffers();
    if (m_showsCriteria)
        columnsChanged();
}

void RFColumnTable::dropCriteriaRows() {
    if (!m_showsCriteria)
        m_parkedRows = nullptr;
}

void RFColumnTable::leaveCurrentItem() {
    currentRow = -1;
    currentColumn = 0;
    currentObject = nullptr;
    typed.reset();
}

RFValueView RFColumnTable::forOthers(int column, RFValueView item) const {
    // Columns listed in the store's moments get a zone; for the other datetime columns a zone is
    // removed, so that the reader doesn't shift them.
    if (item.type == RFValueType::datetime && !item.isNull())
        item.dateTime = rows().moments.contains(column) ? shrWithZone(item.dateTime) : item.dateTime.withoutZone();
    return item;
}

bool RFColumnTable::hasSameColumns(const RFColumnTable& other) const {
    auto matches = [](const RFColumnDef& a, const RFColumnDef& b) {
        auto isDate = [](RFValueType type) { return type == RFValueType::datetime || type == RFValueType::date; };
        return a.type == b.type || (isDate(a.type) && isDate(b.type));
    };
    return std::equal(columns.begin(), columns.end(), other.columns.begin(), other.columns.end(), matches);
}

bool RFColumnTable::canUpdate() const {
    const RFRowframe* report = instance.report.get();
    return (report && report->table && !report->table->updateTable.empty()) ||
           std::any_of(columns.begin(), columns.end(),
                       [](const RFColumnDef& column) { return column.flags.has(RFColumnFlag::updatable); });
}

int RFColumnTable::numberOf(std::u16string_view name) const {
    const auto numberWhere = [&](auto isSame) {
        for (int number = 1; number < count(); number++)
            if (!columns[number].isDeleted() && isSame(columns[number].name, name))
                return number;
        return 0;
    };
    // The looser comparison runs only after all columns failed the stricter one, so an earlier
    // column that is merely similar can't hide a better match. The search starts at 1, which
    // leaves 0 free to mean none.
    const int number = numberWhere(ShrEqualsIgnoringCase);
    return number ? number : numberWhere(shrIsSameText); // "YÜK_ADI" for yük_adı
}

RFDataBuffer& RFColumnTable::buffer(RFBufferKind kind) {
    switch (kind) {
    case RFBufferKind::deleted:
        return deleted;
    case RFBufferKind::filtered:
        return filtered;
    default:
        return primary;
    }
}

RFDataBuffer* RFColumnTable::buffer(int number) {
    return number >= 0 && number <= int(RFBufferKind::filtered) ? &buffer(RFBufferKind(number)) : nullptr;
}

void RFColumnTable::columnsChanged() {
    std::vector<RFValueType> types;
    // In query mode the row header, which is the first type pushed, and deleted columns keep their
    // own types.
    for (const RFColumnDef& column : columns)
        types.push_back(m_showsCriteria && !types.empty() && !column.isDeleted() ? RFValueType::string : column.type);
    rows().setColumns(std::move(types));
}

void RFColumnTable::syncColumns() {
    // With rows present only a different number of columns is noticed here. A changed type needs
    // an explicit call of columnsChanged.
    if (!rows().isEmpty() && rows().columns().size() == columns.size())
        return;
    columnsChanged();
    if (rows().isEmpty() && ownsRows() && !m_showsCriteria && instance.report && instance.report->table)
        rows().setOnDisk(instance.report->table->isStoredOnDisk);
}

std::optional<RFValue> RFColumnTable::fitToColumn(int column, const RFValueView& value) const {
    const std::vector<RFValueType>& stored = rows().columns(); // none before the first row
    // The store's type goes before the definition's: in query mode a number column holds text.
    const RFValueType type = size_t(column) < stored.size() ? stored[column] : columns[column].type;
    if (value.isNull())
        return RFValueView(type);
    if (type == RFValueType::decimal && rfIsNumeric(value.type)) {
        const RFDecimal rounded = value.asDecimal().rounded(columns[column].scale);
        // Digits beyond a positive scale are rounded away, but at scale 0 a fraction is refused:
        // 12.349 fits a scale of 2, while 2.5 doesn't fit a scale of 0.
        const bool fits = !rounded.isNull() && (columns[column].scale > 0 || isWhole(value, rounded));
        return fits ? std::optional<RFValue>(RFValueView::ofDecimal(rounded)) : std::nullopt;
    }
    // Hosts that only know signed numbers pass a large unsigned one as a negative number with the same bits.
    if (type == RFValueType::unsignedLong && rfIsNumeric(value.type) && value.asNumber() < 0) {
        // -1 becomes 4294967295. A number that doesn't convert to a signed long gives nothing.
        std::optional<RFValue> negative = RFValue(value).convertedTo(RFValueType::longInteger);
        return negative ? RFValue(RFValueView::ofUnsignedLong(uint32_t(negative->view().longInteger))) : negative;
    }
    // The reverse case keeps the bits too: 4294967295 becomes -1.
    if (type == RFValueType::longInteger && value.type == RFValueType::unsignedLong)
        return RFValueView::ofLong(int32_t(value.unsignedLong));
    return RFValue(value).convertedTo(type);
}

RFItem RFColumnTable::makeItem(int column, const RFValueView& value) {
    // A value that already has the column's type is stored as it is, so a decimal isn't rounded to
    // the scale here. One that doesn't fit leaves a default item, without telling the caller.
    if (value.type == rows().columns()[column] || value.isNull())
        return rows().makeItem(value);
    std::optional<RFValue> fitting = fitToColumn(column, value);
    return fitting ? rows().makeItem(*fitting) : RFItem();
}
