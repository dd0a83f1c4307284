/* Rows without a database: web services, result sets, and the component server (docs/services.md). The methods that
 * take these records stand in slots/ICV_RF_SemanticFunctions.inc. */
#ifndef ROWFRAME_SERVICES_H
#define ROWFRAME_SERVICES_H

#include "interfaces.h"
#include "templates.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Web services ---- */

enum {
    RF_SERVICE_FAILED = -17,      /* what an update answers */
    RF_WEB_SERVICE_ERROR = 1537,  /* event: operation, row, buffer, location, method, text; 1: no message box */
    RF_WEB_SERVICE_CALLING = 1538 /* event: address, method, 0 when a report inside yours names it, its host
                                      ("shop.example:8080"), by which you decide; 1: do not call it */
};

/* For SetWebServiceConnection, which copies it. Null texts and zeros stand for the usual. */
struct RFWebServiceConnection {
    const char16_t* endpoint; /* in the place of the address that the WSDL names */
    const char16_t *user, *password, *domain;
    const char16_t* authentication;     /* "basic", which is the usual, "digest", "ntlm" or "negotiate" */
    const char16_t* client_certificate; /* a PEM file with its key */
    const char16_t* authorities;        /* a PEM file of those who vouch for servers, in the place of the system's */
    const char16_t *proxy, *proxy_user, *proxy_password;
    uint16_t proxy_port;
    uint8_t uses_own_login; /* the login of the session, by "negotiate" */
    int32_t seconds;        /* that one call may take; 100 are usual */
};

/* ---- Result sets ---- */

enum { RF_E_INVALIDARG = -2147024809, RF_E_NOTIMPL = -2147467263 };
enum {
    RF_SET_INTEGER = 1,
    RF_SET_LONG = 2,
    RF_SET_REAL = 3,
    RF_SET_NUMBER = 4,
    RF_SET_DECIMAL = 5,
    RF_SET_CHAR = 6,
    RF_SET_BOOLEAN = 7,
    RF_SET_UNSIGNED_INTEGER = 9,
    RF_SET_UNSIGNED_LONG = 10,
    RF_SET_BLOB = 11,
    RF_SET_DATE = 12,
    RF_SET_TIME = 13,
    RF_SET_DATETIME = 14
};

#define RF_INTERFACE ICV_ResultSet
#define RF_SLOTS "slots/ICV_ResultSet.inc"
#include "interface.inc"

/* ---- The component server ---- */

enum { RF_NO_SERVER = -10, RF_NO_SERVER_FUNCTION = -11, RF_SERVER_REFUSED = -12 }; /* of SendResultSetToServer */
enum { RF_SERVER_DONE = 1000 };
enum {
    RF_SERVER_TEXT = 0,      /* UTF-8 without an end mark; dates and times are ISO texts */
    RF_SERVER_LONG_TEXT = 2, /* the same, from 255 bytes on */
    RF_SERVER_LONG = 8,
    RF_SERVER_REAL = 9,
    RF_SERVER_NUMBER = 10,
    RF_SERVER_DATETIME = 12,
    RF_SERVER_DECIMAL = 17
};

typedef struct RFServerDateTime {
    int32_t days;  /* since 1 January 1900 */
    int32_t ticks; /* of the day, 300 to a second */
} RFServerDateTime;

typedef struct RFServerDecimal {
    uint8_t precision, scale, is_negative;
    uint8_t digits[32]; /* the amount without its point, as a binary number with the highest byte first */
} RFServerDecimal;

/* All but the first answer RF_SERVER_DONE. What is bound is read by TolSendData; an indicator of -1 means null. */
typedef struct RFComponentServer {
    int32_t (*TolInTolvane)(void); /* whether the host runs inside the server now */
    int32_t (*TolBeginResults)(int16_t columns);
    int32_t (*TolDescribeCol)(int32_t column, int32_t flags, const char16_t* name, int32_t type, int32_t length,
                              int32_t precision, int32_t scale, int32_t is_nullable);
    int32_t (*TolBindCol)(int32_t column, int32_t flags, int32_t type, void* buffer, int32_t size, int32_t* length,
                          int16_t* indicator);
    int32_t (*TolSendData)(void);
    int32_t (*TolEndResults)(int32_t rows);
} RFComponentServer;

/* For all reports of the process, until it is given null. The record is copied. */
RF_API void rfSetComponentServer(const RFComponentServer* server);

#ifdef __cplusplus
}
#endif
#endif
