// The binary spreadsheet formats are runs of records: a type and a length of 16 bits each, then the fields.
#pragma once

#include "runtime/storage/bytes.h"

template <typename... Fields>
void ShrAppendRecord(std::string& bytes, uint16_t type, const Fields&... fields) {
    const size_t start = bytes.size();
    ShrAppendAll(bytes, type, uint16_t(0), fields...);
    ShrOverwrite(bytes, start + sizeof(type), uint16_t(bytes.size() - start - 2 * sizeof(uint16_t)));
}
