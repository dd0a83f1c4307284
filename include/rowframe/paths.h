/* Property paths: `report.amount.Primary[3]` is one call for each step, from an object that stands for the report. Each
 * step before the last gives a new object; the last one reads or writes a value. docs/interfaces.md has the words. */
#ifndef ROWFRAME_PATHS_H
#define ROWFRAME_PATHS_H

#include "call.h"

#ifdef __cplusplus
extern "C" {
#endif

/* How far a path has come. Each one is the host's, also those that steps give, until rfDestroyObjectStorage. It may
 * outlive its report or object: steps from it fail then. */
typedef struct RFObjectStorage RFObjectStorage;

/* For the report of a window or, with 0, for the report given as `data_store`. The context, or else that of the
 * report, hears of errors. */
RF_API RFObjectStorage* rfCreateObjectStorage(RFWindow window, void* data_store, RFContext* context);
/* For the object that an event is about; with null for a column, or with 0 too for "rowframe". */
RF_API RFObjectStorage* rfNewRfoObject(RFInstance* instance, const RFObjectInfo* object, int16_t column);
RF_API int32_t rfDestroyObjectStorage(RFCall* call); /* (object) */

/* These give 1, or 0 with the call's error, whose text begins with the name. `wanted` is a number: not 0 for the last
 * step of a read. `indexes` is an array of `count` numbers. */
RF_API int32_t rfGetProperty(RFCall* call);                    /* (object, name, wanted) */
RF_API int32_t rfGetPropertyItem(RFCall* call);                /* (object, name, count, indexes, wanted) */
RF_API int32_t rfSetProperty(RFCall* call, int32_t always_2);  /* (object, name, value) */
RF_API int32_t rfSetPropertyItem(RFCall* call);                /* (object, name, count, indexes, value) */
RF_API int32_t rfInvokeMethod(RFCall* call, int32_t argument); /* (object, name, ...) of a hosted control */

#ifdef __cplusplus
}
#endif
#endif
