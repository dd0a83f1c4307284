/* Controls of the host's own inside a report: as OLE objects, in blob columns, and as custom objects. A stored object
 * is the name of its class and its bytes; a control only shows them. docs/hosted.md tells the whole story, and
 * examples/table_control.c is a control. */
#ifndef ROWFRAME_HOSTED_H
#define ROWFRAME_HOSTED_H

#include "call.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- What a control gets ---- */

/* Valid while it draws. An area is left, top, right and bottom in pixels from the control's corner; colours are
 * 0x00BBGGRR. Texts stay texts in PDF files. */
typedef struct RFControlCanvas RFControlCanvas;
struct RFControlCanvas {
    int32_t width, height, dots_per_inch;
    int32_t sharpness; /* so many pixels of a picture can be told apart in one of these: more than 1 on paper */
    void (*fill)(const RFControlCanvas*, const int32_t area[4], uint32_t color);
    /* One line. Alignment: 0 left, 1 right, 2 centred. */
    void (*text)(const RFControlCanvas*, const int32_t area[4], const char16_t* text, int32_t points, int32_t alignment,
                 uint32_t color);
    void (*picture)(const RFControlCanvas*, const int32_t area[4], const RFCanvas* pixels); /* stretched */
    void* device;
};

/* The canvas of a computed field "paint(...)", for the host's function that its expression calls: getpaintdc() gives
 * its number. Areas count from the corner of the page or window; getpaintrectx(), getpaintrecty(), getpaintrectwidth()
 * and getpaintrectheight() tell where the field stands. 1, or 0 when no field with that number is painted now. */
RF_API int32_t rfGetPaintCanvas(int32_t number, RFControlCanvas* canvas);

/* What a control tells or asks its report. The other codes stand in docs/hosted.md. */
enum { RF_NOTICE_REPAINT = 0, RF_NOTICE_CHANGED = 10 /* its bytes */, RF_NOTICE_DEACTIVATE = 81 };
typedef struct RFControlNotice {
    int32_t code, unused;
    union {
        RFWindow window;
        int32_t number;
        int32_t rectangle[4];
    };
} RFControlNotice;

/* Valid as long as the control. */
typedef struct RFControlSite {
    int32_t (*notify)(RFControlNotice* notice, void* record); /* RF_ole_control_notify */
    void* record;
    const char16_t* client_name; /* of the document */
    const char16_t* owner_name;
    int32_t display_type, contents_allowed, link_update_options;
} RFControlSite;

/* ---- What a control is ---- */

enum {
    RF_CONTROL_TAKES_HEADINGS = 1, /* as the first line of a text table */
    RF_CONTROL_TAKES_CELLS = 2     /* rows come through set_cell */
};
enum { RF_TABLE_TEXT = 1, RF_TABLE_RTF = 2 };
enum { RF_CONTROL_CLOSE, RF_CONTROL_OPEN, RF_CONTROL_FRAME_ACTIVE, RF_CONTROL_RESIZED };
enum { RF_CONTROL_BUSY = -4149 }; /* an answer to RF_CONTROL_CLOSE: it is asked once more, later */

/* Only the class name and create must be there. Answers are 1 for done and 0 for refused. A control may do anything in
 * any call, even end the report. */
typedef struct RFHostedControl {
    const char16_t* class_name;
    const char16_t* user_type; /* as people call it */
    uint32_t flags;
    void* user;
    void* (*create)(void* user, const RFControlSite* site);
    void (*destroy)(void* control);
    int32_t (*load)(void* control, const void* bytes, uint32_t length);
    const void* (*save)(void* control, uint32_t* length); /* the bytes stay the control's */
    void (*draw)(void* control, const RFControlCanvas* canvas);

    /* The rows of an OLE object's range: UTF-8 text, or cells counted from 1. */
    int32_t (*set_table)(void* control, int32_t format, const char* text);
    int32_t (*set_cell)(void* control, int32_t row, int32_t column, const RFHostValue* value);

    /* These two set the call's result; rfCallAlloc gives memory for it. */
    int32_t (*get_property)(void* control, const char16_t* name, RFCall* call);
    int32_t (*invoke)(void* control, const char16_t* name, const RFHostValue* arguments, int32_t count, RFCall* call);
    int32_t (*set_property)(void* control, const char16_t* name, const RFHostValue* value);

    /* The argument is the verb for RF_CONTROL_OPEN, the host's code for RF_CONTROL_FRAME_ACTIVE, the frame mode for
     * RF_CONTROL_RESIZED. While it is open it gets mouse and keys, as RF_WM_... messages. */
    int32_t (*activate)(void* control, int32_t request, int32_t argument);
    int32_t (*mouse)(void* control, uint32_t message, int32_t x, int32_t y);
    int32_t (*key)(void* control, int32_t key, const char16_t* text);
} RFHostedControl;

/* The table is copied, and takes the place of one with the same class name. Names ignore case. 1, or 0. */
RF_API int32_t rfRegisterControl(const RFHostedControl* control);
RF_API int32_t rfUnregisterControl(const char16_t* class_name);

/* ---- OLE objects and blobs ---- */

/* Gives an OLE object its contents; they travel in report files. 0, or RF_FAILED when there is no such object. */
RF_API int16_t rfOleEmbed(RFWindow window, const char16_t* object, const char16_t* class_name, const void* bytes,
                          uint32_t length);
/* Orders two rows, counted from 0, by the groupby list of an OLE object. */
typedef struct RFOleSortContext {
    const char16_t* object; /* its name */
    RFInstance* report;
} RFOleSortContext;
RF_API int32_t rfOleSortCmp(const RFOleSortContext* context, int32_t row, int32_t other_row);

#pragma pack(push, 1)
typedef struct RFOleControlInfo {
    RFInstance* report;
    uint64_t window;
    uint64_t frame_child; /* the host's: placed when a control asks for room at the borders */
    const void* object;   /* that is open; null for none */
    void* container;
    int32_t host_value;   /* the host's: given to a control that asks for it (event 2344) */
    int64_t stored_value; /* by a control (event 2345) */
    uint16_t frame_mode;  /* the host's: the top window is the frame */
    uint8_t unused[16];
} RFOleControlInfo;
#pragma pack(pop)

enum {
    RF_EVENT_OLE_ACTIVATED = 2342,
    RF_EVENT_OLE_NOTICE = 2343,
    RF_EVENT_OLE_VALUE_ASKED = 2344,
    RF_EVENT_OLE_VALUE_STORED = 2345,
    RF_EVENT_OLE_OPENING = 2352,
    RF_EVENT_OLE_FRAME_INACTIVE = 2353,
    RF_EVENT_OLE_FRAME_ACTIVE = 2354
};
enum {
    RFM_HOSTEDOBJECTCHANGED = 1352, /* the bytes of the open control go into its object or row */
    RFM_OLEDEACTIVATE = 1360        /* (0, a window that is closed afterwards, or 0) */
};

RF_API RFOleControlInfo* rfOleGetControlInfo(RFWindow window); /* null before the first control */
/* 1 when no control is open any more; 0 when none was, or when it is busy. */
RF_API int32_t rfOleDeactivate(RFWindow window, int32_t is_retry, RFWindow window_to_close);
/* These tell the open control that the host's frame is active or not, or has another size. */
RF_API void rfOleIPactivate(RFWindow window, int32_t code);
RF_API int32_t rfOleIPResize(RFWindow window);
/* OLE objects get their rows anew, or lose their controls. Not 0 when the report has none. */
RF_API int32_t rfOleReset(RFWindow window, int32_t releases);
/* What an RFControlSite gives to its control. */
RF_API int32_t RF_ole_control_notify(RFControlNotice* notice, void* record);

#ifdef __cplusplus
}
#endif
#endif
