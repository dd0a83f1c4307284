// Slots: definitions made from selects.
#include "rf/api/slots/adapters.h"
#include "rf/api/transactions.h"

namespace RFExternalFunctions {

int32_t SyntaxFromDesc(void* heap, void* pool, RFResultSetDesc* description, RFText select,
                       const RFArgumentInfo* arguments, RFText style, char16_t* error, char16_t** syntax,
                       void* context) {
    char16_t* made = rfSyntaxFromDesc(heap, pool, description, select, arguments, style, error, context);
    const bool isMade = made != nullptr;
    rfPutOwn(syntax, made);
    return isMade;
}

int32_t SyntaxFromSQL(void* heap, void* pool, void* transaction, RFText select, const RFArgumentInfo* arguments,
                      RFText style, char16_t* error, char16_t** syntax) {
    const CVTransaction* const live = rfLiveTransaction(transaction);
    char16_t* made = (live && live->driver ? rfNewDriverSyntaxFromSql
                                           : rfSyntaxFromSQL)(heap, pool, transaction, select, arguments, style, error);
    const bool isMade = made != nullptr;
    rfPutOwn(syntax, made);
    return isMade;
}

int32_t SyntaxFromSQLWithTransaction(void* transaction, RFText select, const RFArgumentInfo* arguments, RFText style,
                                     char16_t** error, char16_t** syntax) {
    char16_t message[256] = {};
    const int32_t isMade = SyntaxFromSQL(nullptr, nullptr, transaction, select, arguments, style, message, syntax);
    rfPutOwn(error, rfNewHostText(message));
    return isMade;
}

int32_t DefaultArgs(void* heap, RFText select, void* transaction, const RFArgumentInfo* arguments, int16_t* firstUnused,
                    char16_t** statement) {
    rfPutOwn(statement, rfDefaultArgs(heap, select, transaction, arguments, firstUnused));
    return 1;
}

} // namespace RFExternalFunctions
