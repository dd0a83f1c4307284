/* The interfaces that work on one report as a whole; above all, its rows as JSON (docs/json.md):
 *
 *     IRowframeEx* json = CreateRowframeInterface(report, RF_EXTENDED_INTERFACE);
 *     const char16_t* text = json->slots->ExportJson16(json);
 *     json->slots->DeleteThis(json);
 *
 * Each may outlive its report, and says so by its results. Destroy is DeleteThis when bit 0 of its argument is set;
 * otherwise the object stays, but has no report any more.
 */
#ifndef ROWFRAME_ENGINE_H
#define ROWFRAME_ENGINE_H

#include "../rowframe.h"

#ifdef __cplusplus
extern "C" {
#endif

enum { RF_REST_INTERFACE = 0, RF_EXTENDED_INTERFACE = 1, RF_BASE_INTERFACE = 2 };
enum { RF_REST_UPDATE = 0, RF_REST_RETRIEVE = 1, RF_REST_RETRIEVE_OR_UPDATE = 2 }; /* types of command */

enum { RF_JSON_ALL = -1 }; /* in the place of a buffer, row or column that is not given */

/* Why an import added nothing. RF_FAILED: the rows are being sorted, filtered or saved just now. */
enum {
    RF_JSON_BEYOND_ROWS = -2,      /* the document ends before the first row that was asked for */
    RF_JSON_BAD_RANGE = -3,        /* the error text is left alone */
    RF_JSON_INVALID = -4,          /* no JSON; or, without an error text, the module cvjson.so is missing */
    RF_JSON_UNKNOWN_DOCUMENT = -5, /* JSON, but not of rows */
    RF_JSON_WRONG_STYLE = -6,      /* a crosstab, composite, embedded object or letter */
    RF_JSON_NO_REPORT = -7,
    RF_JSON_UNKNOWN_MAPPING = -8
};

typedef struct IRowframeEx IRowframeEx;
#define RF_INTERFACE IRowframeEx
#define RF_SLOTS "slots/IRowframeEx.inc"
#include "interface.inc"

typedef struct IBaseRowframe IBaseRowframe;
#define RF_INTERFACE IBaseRowframe
#define RF_SLOTS "slots/IBaseRowframe.inc"
#include "interface.inc"

typedef struct IDataCommand IDataCommand;
#define RF_INTERFACE IDataCommand
#define RF_SLOTS "slots/IDataCommand.inc"
#include "interface.inc"

typedef struct IRestRowframe IRestRowframe;
#define RF_INTERFACE IRestRowframe
#define RF_SLOTS "slots/IRestRowframe.inc"
#include "interface.inc"

typedef struct ISettings ISettings;
#define RF_INTERFACE ISettings
#define RF_SLOTS "slots/ISettings.inc"
#include "interface.inc"

/* An IRestRowframe, IRowframeEx or IBaseRowframe; null for any other type. */
RF_API void* CreateRowframeInterface(RFInstance* instance, int16_t type);
RF_API ISettings* CreateDotNetDataStoreSettings(void);

/* Not in this build: there is no cloud client, and these give null. A select that one has protected is loaded as it
 * stands, and fails at the database. */
RF_API void* NewOrDefaultRowframeRetrieve(void);
RF_API void* NewOrDefaultRowframeReselectRow(void);
RF_API void* NewOrDefaultRowframeUpdate(void);
RF_API void* NewOrDefaultSyntaxFromSQL(void);

#ifdef __cplusplus
}
#endif
#endif
