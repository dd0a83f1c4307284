// A buffer of a report as a result set. It holds no rows: each call reads what is there at that moment.
#include "rf/api/design/template_objects.h"
#include "rf/api/items.h"
#include "rf/api/result_sets/result_sets.h"
#include "rf/api/slots/interface_id.h"
#include "rf/engine/query/query_mode.h"

namespace {

// Presents one buffer of a report as a reference-counted ICV_ResultSet. Values leave through out
// pointers, and the returned code tells whether the call succeeded. The typed getters meet in get,
// which checks the column and its type, reads the item and hands it to a lambda; the text getters
// share getText on top of that. Before the report is touched, m_live has to confirm that it still
// exists.
constexpr RFGuid kResultSetId = {0xD8B27656, 0x393B, 0x11D2, {0x92, 0xD4, 0x08, 0x00, 0x09, 0xDC, 0x1C, 0x95}};

// Zero for a type that the table does not list. When several codes share a type, the first entry
// wins.
int16_t rfValueTypeToResultSetType(RFValueType type) {
    const auto found = std::ranges::find(kResultSetTypes, type, &RFResultSetType::type);
    return found == std::end(kResultSetTypes) ? 0 : found->code;
}

// A missing text becomes a null pointer, while an empty text still becomes a string object, so the
// host can tell null from empty.
void putText(IRF_String** out, const std::optional<std::u16string>& text) {
    if (out)
        *out = text ? &(new RFStringObject(*text))->facet : nullptr;
}

class RFResultSetImpl {
public:
    RFResultSetImpl(RFInstance& instance, int buffer);
    static RFResultSetImpl* of(ICV_ResultSet* self) { return decltype(facet)::find(self); }

    int32_t QueryInterface(const RFGuid* id, void** found) {
        const bool isKnown = rfAsksFor(id, kResultSetId);
        rfPut(found, isKnown ? static_cast<ICV_ResultSet*>(&facet) : nullptr);
        // A reference is taken only when a pointer was handed out. With a null found the call
        // merely answers whether the interface is known.
        if (isKnown && found)
            AddRef();
        return isKnown ? RF_S_OK : RF_E_NOINTERFACE;
    }
    int32_t AddRef() { return ++m_count; }
    int32_t Release() {
        // The new count is kept in a local, because the member is gone after the delete. The
        // atomic decrement lets just one caller see zero.
        const int32_t left = --m_count;
        if (left == 0)
            delete this;
        return left;
    }

    int32_t GetRowCount(int32_t* count) {
        if (!IsValid() || !table().buffer(m_buffer))
            return RF_E_FAIL;
        const RFDataRows data(m_instance);
        rfPut(count, table().buffer(m_buffer)->rowCount());
        return RF_S_OK;
    }
    int32_t GetColumnCount(int32_t* count) {
        if (!IsValid())
            return RF_E_FAIL;
        // Column 0 is not shown to hosts: a table count of 4 means three columns, numbered 1 to 3,
        // as in hasColumn.
        rfPut(count, table().count() - 1);
        return RF_S_OK;
    }
    int32_t GetColumnMetaData(int32_t number, IRF_String** name, int64_t* reserved, int16_t* type, int32_t* length,
                              int32_t* moreReserved) {
        if (!hasColumn(number))
            return RF_E_INVALIDARG;
        const RFColumnDef& column = table().columns[size_t(number)];
        const int16_t code = rfValueTypeToResultSetType(column.type);
        putText(name, column.name.empty() ? std::nullopt : std::optional(column.name));
        rfPut(reserved, 0);
        rfPut(type, code);
        // For a decimal this carries the scale. For text the declared length is reduced by one, so
        // 11 is reported as 10, and 0 stays 0 instead of becoming -1. Other types give their
        // declared length.
        rfPut(length, code == RF_SET_DECIMAL ? column.scale : std::max(int(column.length) - (code == RF_SET_CHAR), 0));
        rfPut(moreReserved, 0);
        return RF_S_OK;
    }

    int32_t GetString(int32_t row, int32_t column, IRF_String** value) {
        // The column is checked before typeOf, which indexes without a check. Unlike the other
        // getters, this one refuses a column of another type instead of succeeding without a
        // value.
        return hasColumn(column) && typeOf(column) == RFValueType::string
                   ? getText(row, column, RFValueType::string, value)
                   : RF_E_INVALIDARG;
    }
    int32_t GetDateTime(int32_t row, int32_t column, IRF_String** value) {
        return getText(row, column, RFValueType::datetime, value);
    }
    int32_t GetDate(int32_t row, int32_t column, IRF_String** value) {
        return getText(row, column, RFValueType::date, value);
    }
    int32_t GetTime(int32_t row, int32_t column, IRF_String** value) {
        return getText(row, column, RFValueType::time, value);
    }
    int32_t GetDecimal(int32_t row, int32_t column, IRF_String** value) {
        return getText(row, column, RFValueType::decimal, value);
    }
    int32_t GetDouble(int32_t row, int32_t column, double* value, int32_t* isNull) {
        // Set beforehand, because get can return before the lambda runs. For a column that is not
        // numeric the call succeeds, isNull is 0 and value stays as the host left it.
        rfPut(isNull, 0);
        return get(row, column, RFValueType::number, [&](const RFValueView& item) {
            rfPut(isNull, item.isNull());
            rfPut(value, item.isNull() ? 0.0 : item.asNumber());
        });
    }
    int32_t GetBlob() { return RF_E_NOTIMPL; }
    int32_t IsReadOnly(int32_t* isReadOnly) { return rfPut(isReadOnly, 1), RF_S_OK; }

    RFFacet<ICV_ResultSet, RFResultSetImpl> facet;

private:
    bool IsValid() const { return m_live.get() != nullptr; }
    RFColumnTable& table() const { return *m_instance.columns; }
    bool hasColumn(int32_t number) const { return IsValid() && number >= 1 && number < table().count(); }
    RFValueType typeOf(int32_t column) const { return table().columns[size_t(column)].type; }

    template <typename Take>
    int32_t get(int32_t row, int32_t column, RFValueType wanted, Take take) {
        if (!hasColumn(column))
            return RF_E_INVALIDARG;
        // Numeric types stand in for one another, so GetDouble also reads a decimal column. Other
        // types must match exactly; a mismatch counts as success but leaves the value untouched.
        if (rfIsNumeric(wanted) ? !rfIsNumeric(typeOf(column)) : typeOf(column) != wanted)
            return RF_S_OK;
        const RFDataRows data(m_instance);
        const RFItemAnswer<RFValue> item = rfReportItem(*m_instance.report, {m_buffer, row, column});
        if (!item.isDone())
            return RF_E_INVALIDARG;
        take(item.value.view());
        return RF_S_OK;
    }
    int32_t getText(int32_t row, int32_t column, RFValueType wanted, IRF_String** out) {
        return get(row, column, wanted, [&](RFValueView item) {
            // A column of another numeric type is converted first, so that the host gets the text
            // of a decimal.
            if (wanted == RFValueType::decimal && !item.isNull())
                item = RFValueView::ofDecimal(item.asDecimal());
            putText(out, item.isNull() ? std::nullopt : std::optional(item.asText()));
        });
    }

    // Usable only while m_live still finds the report; after that the reference leads nowhere.
    RFInstance& m_instance;
    const RFInstanceRef m_live;
    const int m_buffer;
    // The first reference belongs to whoever calls rfCreateResultSet, and Release gives it up.
    std::atomic<int32_t> m_count = 1;
};

constexpr ICV_ResultSetSlots kSlots = {
#define RF_BODIES RFResultSetImpl
#define RF_SLOTS "include/rowframe/slots/ICV_ResultSet.inc"
#include "rf/api/slots/table.inc"
};

RFResultSetImpl::RFResultSetImpl(RFInstance& instance, int buffer)
    : facet(this, &kSlots), m_instance(instance), m_live(instance), m_buffer(buffer) {}

} // namespace

ICV_ResultSet* rfCreateResultSet(RFRowframe& report, int buffer) {
    // The set is bound to the instance that owns the rows, so its validity follows the life of
    // that instance.
    return &(new RFResultSetImpl(report.rowOwner().instance, buffer))->facet;
}
