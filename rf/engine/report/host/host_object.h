// An object of the report as hosts get it: with an event, or to drag it about. It is a copy, so it stays readable
// whatever becomes of the object.
#pragma once

#include "include/rowframe.h"

#include <string>

struct RFColumnDef;
class RFGob;

class RFHostObject {
public:
    // Without an object it stands for the report as a whole.
    explicit RFHostObject(const RFGob* object);
    // The object that shows the column; the column itself when there is none.
    RFHostObject(const RFColumnDef& column, int number);
    RFHostObject(const RFHostObject&) = delete;

    const RFObjectInfo* record() const { return &m_record; }
    int64_t asArgument() const; // of an event

private:
    std::u16string m_name;
    RFObjectInfo m_record;
};
