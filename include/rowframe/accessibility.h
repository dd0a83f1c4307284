/* Screen readers find a report's window without any help from the host; docs/accessibility.md tells what they meet.
 * These are for hosts that want to walk the same tree themselves. */
#ifndef ROWFRAME_ACCESSIBILITY_H
#define ROWFRAME_ACCESSIBILITY_H

#include "../rowframe.h"
#ifdef __cplusplus
extern "C" {
#endif

/* The root of the window's tree; for Qt hosts a QAccessibleInterface*. It is the window's, and ends with it. Null for
 * what is no window of a report, and for a data store. */
RF_API void* CreateRowframeProvider(RFWindow window);
/* Stores the same root and gives 0. Without such a window the pointer stays as it is. */
RF_API int32_t CV_CreateRowframeAccessible(RFWindow window, void** accessible);
/* 1 until the root has been asked for, and once after each change of the rows' number or order or of the definition;
 * else 0, also for what is no window of a report. The root itself stays good. */
RF_API int32_t IsProviderInvalid(RFWindow window);

#ifdef __cplusplus
}
#endif
#endif
