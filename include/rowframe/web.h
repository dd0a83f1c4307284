/* Reports as web pages, and what browsers post back. docs/web.md tells the whole way. A page itself is the answer to
 * "rowframe.data.html" or "rowframe.data.htmltable", or a file of the types RF_SAVE_HTML_PAGE and RF_SAVE_HTML_TABLE.
 */
#ifndef ROWFRAME_WEB_H
#define ROWFRAME_WEB_H

#include <rowframe.h>

#ifdef __cplusplus
extern "C" {
#endif

/* 1 chooses a group of the client script, or turns a switch on. */
typedef struct RFJSFileOptions {
    int32_t common, date, number, string;
    int32_t client_events, client_scriptable, script_level_4;
} RFJSFileOptions;
/* Writes the client script as a file that pages name in htmlgen(commonJSFile= ...). 0; 0x80000000 when the file cannot
 * be made; 0x80004005 without a name or options, and when writing failed. An older file stays as it was then. */
RF_API int32_t rfGenJSFile(const char16_t* file, const RFJSFileOptions* options);

/* For the slot SetWebImageCallback: the host keeps the picture of a graph, writes the address under which it will serve
 * it, and answers 1. The row counts from 0. Without a callback the picture stands in the page itself. */
typedef struct RFWebPicture {
    const void* png;
    int32_t length, width, height;
} RFWebPicture;
typedef int32_t (*RFWebImageCallback)(const RFWebPicture* picture, const char16_t* object, int32_t row,
                                      char16_t* address, int32_t capacity);

/* For the slot SetReportHostValue: hears of the client script and the style sheets of each page while it is made, so
 * that a host which takes a page apart can place them itself. They stand in the page all the same. */
enum RFWebTextKind {
    RF_WEB_SCRIPT = 0,
    RF_WEB_STYLES = 1,
    RF_WEB_SCRIPT_FILES = 2 /* addresses, each with a line feed behind it */
};
typedef void (*RFWebTextCallback)(void* reserved, int32_t kind, const char16_t* text);

#ifdef __cplusplus
}
#endif

#endif
