/* The interfaces through which a host reaches every method of a report (docs/interfaces.md). Their slots stand in the
 * lists of slots/:
 *
 *     ICV_RF_SemanticFunctions* methods = CreateSemanticFunctions();
 *     int32_t count;
 *     methods->slots->RowCount(methods, report, &count);
 *     methods->slots->Release(methods);
 */
#ifndef ROWFRAME_INTERFACES_H
#define ROWFRAME_INTERFACES_H

#include "call.h"
#include "generate.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct RFObjectStorage RFObjectStorage; /* paths.h */
typedef struct ICV_ResultSet ICV_ResultSet;     /* services.h */
typedef struct RFWebServiceConnection RFWebServiceConnection;

/* Texts in one block, for rfStgFree. */
typedef struct RFTextList {
    const char16_t* const* texts;
    int32_t count;
} RFTextList;

/* What PrepareWindowClass completes. */
typedef struct RFWindowClass {
    const char16_t* name;
    uint32_t style, extended_style;
    void* parameter;
    void* other;
} RFWindowClass;

enum { RF_NO_GRAPH = -14, RF_DECIMAL_LENGTH = 41 };

/* Writes the file behind the name of a picture or of settings, and answers 1; or 0 when the name is the file. */
typedef int32_t (*RFResourceCallback)(const char16_t* name, char16_t* buffer, int32_t capacity, uint8_t flag,
                                      void* host);
/* Runs a function of the report's context in its place. Answers 0 to leave it to that function. */
typedef int32_t (*RFFunctionCallback)(RFInstance* instance, const char16_t* name, RFCall* call);
/* Gives the select with the criteria that users asked for, and answers 1; anything else ends the retrieve. */
typedef int32_t (*RFCriteriaCallback)(RFInstance* instance, const char16_t* select, const char16_t** changed);

typedef struct ICV_RF_SemanticFunctions ICV_RF_SemanticFunctions;
#define RF_INTERFACE ICV_RF_SemanticFunctions
#define RF_SLOTS "slots/ICV_RF_SemanticFunctions.inc"
#include "interface.inc"

typedef struct ICV_RF_ExternalFunctions ICV_RF_ExternalFunctions;
#define RF_INTERFACE ICV_RF_ExternalFunctions
#define RF_SLOTS "slots/ICV_RF_ExternalFunctions.inc"
#include "interface.inc"

/* They hold no state: one serves all reports, and releasing it twice does no harm. */
RF_API ICV_RF_SemanticFunctions* CreateSemanticFunctions(void);
RF_API ICV_RF_ExternalFunctions* CreateExternalFunctions(void);

/* ---- Data tables ---- */

typedef struct RFGuid {
    uint32_t first;
    uint16_t second, third;
    uint8_t rest[8];
} RFGuid;
enum { RF_S_OK = 0, RF_E_NOINTERFACE = -2147467262, RF_E_FAIL = -2147467259 };

typedef struct IRowframeFunctions IRowframeFunctions;
#define RF_INTERFACE IRowframeFunctions
#define RF_SLOTS "slots/IRowframeFunctions.inc"
#include "interface.inc"

typedef struct IRFDataTables IRFDataTables;
#define RF_INTERFACE IRFDataTables
#define RF_SLOTS "slots/IRFDataTables.inc"
#include "interface.inc"

/* For all reports of the process, until it is given null. It stays the host's. */
RF_API void rfSetDataTables(IRFDataTables* tables);

#ifdef __cplusplus
}
#endif
#endif
