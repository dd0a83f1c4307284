/* The retrieval arguments of a report, as hosts hand them in and get them. */
#ifndef ROWFRAME_ARGUMENTS_H
#define ROWFRAME_ARGUMENTS_H

#include <rowframe.h>

/* A list has the code of its type plus 1. */
enum {
    RF_ARGUMENT_NUMBER = 1,
    RF_ARGUMENT_STRING = 3,
    RF_ARGUMENT_DATETIME = 5,
    RF_ARGUMENT_DATE = 7,
    RF_ARGUMENT_TIME = 9,
    RF_ARGUMENT_DECIMAL = 11
};

#pragma pack(push, 1)
typedef struct {
    char16_t name[128];
    uint8_t type;
    uint8_t unused[3];
    char16_t extra[100];
} RFArgumentEntry;

/* As many entries follow as it counts. */
typedef struct RFArgumentInfo {
    int16_t capacity, count;
} RFArgumentInfo;
#pragma pack(pop)

#endif
