// The transactions that hosts hand over.
#pragma once

#include "runtime/database/transaction.h"

class RFRowframe;

CVTransaction* rfLiveTransaction(const void* address); // null when there is none, or the host has freed it
// The report uses this transaction from now on, or none for null. RF_UNKNOWN for an address that is no transaction.
int rfLendTransaction(RFRowframe&, const void* address);
