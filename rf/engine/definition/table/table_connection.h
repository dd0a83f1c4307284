// How a table reaches its database, and what is going on there.
#pragma once

#include "runtime/database/transaction.h"

#include <memory>
#include <string>

class RFRetrieveBase;

struct RFTableConnection {
    CVTransaction* transaction = nullptr; // the host's; it lives longer than the table uses it
    ShrDbLogin login;
    bool hasDatabase() const { return transaction || login.isComplete(); }

    // The last database error; it stays until the next one.
    int32_t errorCode = 0;
    std::u16string errorText;

    // The retrieve that runs, or that has more rows to come.
    std::shared_ptr<RFRetrieveBase> retrieve;
};
