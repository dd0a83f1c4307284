// How a table reaches its database: through the transaction that the host gave it, or by logging in itself.
#pragma once

#include "runtime/database/transaction.h"

struct RFTableConnection {
    CVTransaction* transaction = nullptr; // the host's; it lives longer than the table uses it
    ShrDbLogin login;

    // The last database error, for those who ask during and after its event.
    int32_t errorCode = 0;
    std::u16string errorText;
};
