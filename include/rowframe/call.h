/* Typed values, and the functions that take them: for hosts with a script language, and for those that want to offer
 * functions of their own to expressions. docs/interfaces.md says who frees what. */
#ifndef ROWFRAME_CALL_H
#define ROWFRAME_CALL_H

#include "../rowframe.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Values ---- */

/* Types, each with the member of RFHostValue that holds it. */
enum {
    RF_TYPE_INTEGER = 1,          /* integer */
    RF_TYPE_LONG = 2,             /* long_integer */
    RF_TYPE_REAL = 3,             /* real */
    RF_TYPE_DOUBLE = 4,           /* number */
    RF_TYPE_DECIMAL = 5,          /* decimal */
    RF_TYPE_TEXT = 6,             /* text */
    RF_TYPE_BOOLEAN = 7,          /* integer */
    RF_TYPE_ANY = 8,              /* of arrays, and of a null without a type */
    RF_TYPE_UNSIGNED_INTEGER = 9, /* unsigned_integer */
    RF_TYPE_UNSIGNED_LONG = 10,   /* unsigned_long; also a window, where a function takes a control */
    RF_TYPE_BLOB = 11,            /* pointer, to a 32-bit length and the bytes behind it */
    RF_TYPE_DATE = 12,            /* date_time, like the next two */
    RF_TYPE_TIME = 13,
    RF_TYPE_DATETIME = 14,
    RF_TYPE_CHARACTER = 18,     /* unsigned_integer */
    RF_TYPE_ENUMERATED = 16384, /* long_integer */
    RF_TYPE_DATA_STORE = 16528, /* pointer: an RFInstance, where a function takes a control */
    RF_TYPE_AUTOMATION = 16539, /* pointer: a hosted control */
    RF_TYPE_OBJECT = 16549,     /* pointer: an RFObjectStorage */
    RF_TYPE_STRUCTURE = 32768   /* array: its fields in order, under RF_FORM_POINTER */
};
/* How a value is held. RF_FORM_NULL is added to the others. The library reads only that bit and RF_FORM_ARRAY. */
enum {
    RF_FORM_NULL = 0x1,
    RF_FORM_SHORT = 0x0500,
    RF_FORM_REAL = 0x0900,
    RF_FORM_POINTER = 0x0D00,
    RF_FORM_DECIMAL = 0x0D3E,
    RF_FORM_LONG = 0x1D00,
    RF_FORM_ARRAY = 0x2D00
};

typedef struct RFHostArray RFHostArray;
typedef struct RFHostValue {
    union {
        void* pointer;
        int16_t integer;
        uint16_t unsigned_integer;
        int32_t long_integer;
        uint32_t unsigned_long;
        float real;
        const double* number;
        const RFDecimalValue* decimal;
        const RFDateTimeValue* date_time;
        const char16_t* text;
        RFHostArray* array;
    };
    uint16_t form;
    uint16_t type;
} RFHostValue;

struct RFHostArray {
    RFHostValue* items;
    int32_t count;
    int32_t first;      /* the index of items[0], as scripts count: 1 */
    int32_t dimensions; /* 1; rows are arrays in an array */
};

/* ---- Calls ---- */

typedef struct RFContext RFContext; /* a host's functions and its error event */

/* Why a step of a property path failed. */
enum {
    RF_ERROR_NUMBER = 20506, /* a number could not be read */
    RF_ERROR_NAME = 20536,   /* no column or object has the name */
    RF_ERROR_TYPE = 20537,   /* the value does not fit */
    RF_ERROR_INDEXES = 20538,
    RF_ERROR_ACCESS = 20539, /* anything else */
    RF_ERROR_COLUMN = 20559,
    RF_ERROR_ROW = 20560
};

/* One call of a function. Fill it with zeros, then give it the arguments, which stay yours; an argument by reference is
 * overwritten. What the library writes into the record lives until rfEndCall. */
typedef struct RFCall {
    RFContext* context; /* may be null */
    RFHostValue* arguments;
    int32_t count;
    int32_t error; /* 0, or RF_ERROR_... */
    const char16_t* error_text;
    RFHostValue result;
    void* memory;
} RFCall;

/* Frees the result, the error and what was written into arguments. The record can be used again. */
RF_API void rfEndCall(RFCall* call);
/* Memory that lives as long as the call: for the result of a host's own function. */
RF_API void* rfCallAlloc(RFCall* call, uint32_t size);

/* ---- Contexts ---- */

/* Give it to rfCompile as the host. Reports keep a freed context, but call the host through it no more. */
RF_API RFContext* rfCreateContext(void);
RF_API int32_t rfFreeContext(RFContext* context); /* 1, or 0 when there is no such context */

/* Reads the arguments and sets the result, which is copied as soon as it returns, and null unless its form is set. */
typedef void (*RFHostFunction)(void* user, RFCall* call);
/* A function for the expressions of reports that are compiled from now on. Several may share a name when the types of
 * their arguments differ; RF_TYPE_ANY takes every value. The group may be null: see rfGetDependentGroups. Gives 0. */
RF_API int32_t rfContextAddFunction(RFContext* context, const char16_t* name, const char16_t* group,
                                    uint16_t result_type, const uint16_t* argument_types, int32_t count,
                                    RFHostFunction function, void* user);

/* Hears of a failed step of a property path, by the call's error. To substitute, it sets the result of a read. */
enum { RF_ACTION_FAIL = 0, RF_ACTION_IGNORE = 1, RF_ACTION_SUBSTITUTE = 3 };
typedef int32_t (*RFErrorEvent)(void* user, RFCall* call);
RF_API int32_t rfContextSetErrorEvent(RFContext* context, RFErrorEvent event, void* user);

/* For reports that are made with the context from now on: their message boxes have the title, unless a report has its
 * own (message.title), and quiet reports show none. */
RF_API int32_t rfContextSetMessages(RFContext* context, const char16_t* title, int32_t is_quiet);
/* rfCompile with the context of a call, for a host's function that makes reports of its own. */
RF_API RFInstance* rfCompile2(const char16_t* definition, const RFCall* call);

#ifdef __cplusplus
}
#endif
#endif
