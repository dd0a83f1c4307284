/*
 * Copies an object's name, column number and tab position into a record for the host. The name is
 * the object's own where it has one; otherwise it is derived from the column number or, if there
 * is a host, made up and kept in the object. The record points to the name stored beside it, so it
 * can be read only as long as its RFHostObject lives.
 */
#include "rf/engine/report/host/host_object.h"

#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <bit>

namespace {

int16_t columnOf(const RFGob* object) {
    return object && object->kind == RFObjectKind::column ? static_cast<const RFColumnGob*>(object)->column : 0;
}

// The name by which Describe and Modify find the object.
std::u16string nameOf(const RFGob* object) {
    if (!object)
        return u"rowframe";
    // A host with scripts starts paths from it, so it needs a name.
    if (object->name.empty() && !columnOf(object) && object->band && object->band->instance.host) {
        RFRowframe& report = *object->band->instance.report;
        // Asking for the name changes the object here: the new name is kept and indexed, so the
        // next call finds it there.
        RFGob& unnamed = const_cast<RFGob&>(*object);
        unnamed.name = report.makeUniqueName();
        report.IndexObjectName(unnamed);
    }
    // An unnamed column 3 becomes "#3".
    return object->name.empty() && columnOf(object) ? u"#" + ShrIntegerText(columnOf(object)) : object->name;
}

} // namespace

// The name must be declared before the record, which takes its address during construction.
RFHostObject::RFHostObject(const RFGob* object)
    : m_name(nameOf(object)), m_record{m_name.c_str(), columnOf(object),
                                       int16_t(object ? rfTabSequence(*object) : kNotInTabOrder)} {}

RFHostObject::RFHostObject(const RFColumnDef& column, int number) : RFHostObject(column.object) {
    if (column.object)
        return;
    m_name = column.name.empty() ? u"#" + ShrIntegerText(number) : column.name;
    // The assignment may have moved the characters, so the address is taken anew.
    m_record.name = m_name.c_str();
    m_record.column = int16_t(number);
}

int64_t RFHostObject::asArgument() const {
    return std::bit_cast<int64_t>(record());
}
