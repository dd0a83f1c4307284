// Rows that move between a report and its host without a database: as result sets, and to the component server.
#pragma once

#include "include/rowframe/services.h"
#include "rf/api/entry.h"

// A result set that reads the present rows of a buffer. The caller owns its only reference.
ICV_ResultSet* rfCreateResultSet(RFRowframe& report, int buffer);

// A report with the columns and rows of the set. It takes the place of the window's report, or else of `old`.
int rfCreateFromResultSet(RFWindow window, RFInstance* old, ICV_ResultSet& set, RFInstance*& made);

int rfSendRowsToComponentServer(RFRowframe& report, int buffer);

// How values of one type travel in a result set.
struct RFResultSetType {
    int16_t code;
    RFValueType type;
    int32_t (*ICV_ResultSetSlots::*getText)(ICV_ResultSet*, int32_t, int32_t, IRF_String**); // none: as a double
};
inline constexpr RFResultSetType kResultSetTypes[] = {
    {RF_SET_CHAR, RFValueType::string, &ICV_ResultSetSlots::GetString},
    {RF_SET_NUMBER, RFValueType::number},
    {RF_SET_DATETIME, RFValueType::datetime, &ICV_ResultSetSlots::GetDateTime},
    {RF_SET_DATE, RFValueType::date, &ICV_ResultSetSlots::GetDate},
    {RF_SET_TIME, RFValueType::time, &ICV_ResultSetSlots::GetTime},
    {RF_SET_BLOB, RFValueType::blob},
    {RF_SET_DECIMAL, RFValueType::decimal, &ICV_ResultSetSlots::GetDecimal},
    {RF_SET_REAL, RFValueType::real},
    {RF_SET_LONG, RFValueType::longInteger},
    {RF_SET_UNSIGNED_LONG, RFValueType::unsignedLong},
    // Further pairs for one direction: the first entry with a code or type is used.
    {RF_SET_CHAR, RFValueType::ink},
    {RF_SET_INTEGER, RFValueType::longInteger},
    {RF_SET_UNSIGNED_INTEGER, RFValueType::longInteger},
    {RF_SET_BOOLEAN, RFValueType::number},
};
