/* Report files, libraries of reports, and the storages that both are made of (docs/report-files.md). */
#ifndef ROWFRAME_STORAGE_H
#define ROWFRAME_STORAGE_H

#include "../rowframe.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Storages ---- */
/* A storage is a tree of named storages and streams. Each is an object whose first word leads to its functions. They
 * answer 0, or one of the codes below. Whoever gets an object releases it once.
 *
 * A host may hand in a storage of its own. Saving needs its CreateStream, CreateStorage and OpenStream, and Write;
 * loading its CopyTo, or else OpenStream and Read, which find all but nested reports and embedded objects. */

enum {
    RF_STG_FAILED = -2147467259,            /* 0x80004005 */
    RF_STG_NOT_IMPLEMENTED = -2147467263,   /* 0x80004001 */
    RF_STG_INVALID_FUNCTION = -2147287039,  /* 0x80030001 */
    RF_STG_NOT_FOUND = -2147287038,         /* 0x80030002 */
    RF_STG_NO_MEMORY = -2147287032,         /* 0x80030008 */
    RF_STG_INVALID_POINTER = -2147287031,   /* 0x80030009 */
    RF_STG_INVALID_PARAMETER = -2147286953, /* 0x80030057 */
    RF_STG_INVALID_NAME = -2147286788       /* 0x800300FC */
};

typedef struct RFStorage {
    const struct RFStorageFunctions* functions;
} RFStorage;
typedef struct RFStream {
    const struct RFStreamFunctions* functions;
} RFStream;

typedef struct RFStorageStat {
    char16_t* name; /* to be given to free(); none when bit 0 of the flags is set */
    uint32_t type;  /* 1 storage, 2 stream */
    uint64_t size;
    uint32_t times[6];
    uint32_t mode, locks_supported;
    uint8_t class_id[16];
    uint32_t state_bits, reserved;
} RFStorageStat;

/* Modes are ignored. A stream is read from its start on, and written at its end. */
typedef struct RFStreamFunctions {
    int32_t (*QueryInterface)(RFStream*, const void* id, void** object);
    uint32_t (*AddRef)(RFStream*);
    uint32_t (*Release)(RFStream*);
    int32_t (*Read)(RFStream*, void* bytes, uint32_t count, uint32_t* read);
    int32_t (*Write)(RFStream*, const void* bytes, uint32_t count, uint32_t* written);
    int32_t (*Seek)(RFStream*, int64_t move, uint32_t origin, uint64_t* position); /* not implemented */
    int32_t (*SetSize)(RFStream*, uint64_t size);                                  /* the length stays */
    int32_t (*CopyTo)(RFStream*, RFStream* target, uint64_t count, uint64_t* read, uint64_t* written);
    int32_t (*Commit)(RFStream*, uint32_t flags); /* not implemented, like Revert and Clone */
    int32_t (*Revert)(RFStream*);
    int32_t (*LockRegion)(RFStream*, uint64_t offset, uint64_t count, uint32_t type); /* invalid, like UnlockRegion */
    int32_t (*UnlockRegion)(RFStream*, uint64_t offset, uint64_t count, uint32_t type);
    int32_t (*Stat)(RFStream*, RFStorageStat*, uint32_t flags);
    int32_t (*Clone)(RFStream*, RFStream** clone);
} RFStreamFunctions;

/* Creating replaces an element of the same name. MoveElementTo and Revert to SetElementTimes are not implemented. */
typedef struct RFStorageFunctions {
    int32_t (*QueryInterface)(RFStorage*, const void* id, void** object);
    uint32_t (*AddRef)(RFStorage*);
    uint32_t (*Release)(RFStorage*);
    int32_t (*CreateStream)(RFStorage*, const char16_t* name, uint32_t mode, uint32_t zero, uint32_t zero_too,
                            RFStream** stream);
    int32_t (*OpenStream)(RFStorage*, const char16_t* name, void* none, uint32_t mode, uint32_t zero,
                          RFStream** stream);
    int32_t (*CreateStorage)(RFStorage*, const char16_t* name, uint32_t mode, uint32_t zero, uint32_t zero_too,
                             RFStorage** storage);
    int32_t (*OpenStorage)(RFStorage*, const char16_t* name, RFStorage* none, uint32_t mode, void* none_too,
                           uint32_t zero, RFStorage** storage);
    int32_t (*CopyTo)(RFStorage*, uint32_t zero, const void* none, void* none_too, RFStorage* target);
    int32_t (*MoveElementTo)(RFStorage*, const char16_t* name, RFStorage* target, const char16_t* new_name,
                             uint32_t flags);
    int32_t (*Commit)(RFStorage*, uint32_t flags); /* of a root: writes the file. Nothing else does. */
    int32_t (*Revert)(RFStorage*);
    int32_t (*EnumElements)(RFStorage*, uint32_t zero, void* none, uint32_t zero_too, void** elements);
    int32_t (*DestroyElement)(RFStorage*, const char16_t* name);
    int32_t (*RenameElement)(RFStorage*, const char16_t* name, const char16_t* new_name);
    int32_t (*SetElementTimes)(RFStorage*, const char16_t* name, const void* created, const void* read,
                               const void* changed);
    int32_t (*SetClass)(RFStorage*, const void* id);
    int32_t (*SetStateBits)(RFStorage*, uint32_t bits, uint32_t mask);
    int32_t (*Stat)(RFStorage*, RFStorageStat*, uint32_t flags);
} RFStorageFunctions;

/* An empty platform-independent storage for the file; without a name, for a temporary one. Committed as it is, it is an
 * empty library. */
RF_API int32_t CVStgCreateDocfile(const char16_t* file, uint32_t mode, uint32_t reserved, RFStorage** storage);
/* A platform-independent or a compound file. Commit writes it in the form that it had, as a whole: what others saved
 * into the file since it was opened is lost. */
RF_API int32_t CVStgOpenStorage(const char16_t* file, RFStorage* priority, uint32_t mode, void* excluded,
                                uint32_t reserved, RFStorage** storage);

/* ---- Report files ---- */
/* Files and storages hold a definition and, apart from it, rows. A save that fails leaves a file as it was. */

/* The definition, without its rows; null on failure. One from a file also finds the definitions stored with it. */
RF_API RFInstance* rfLoadFile(const char16_t* file, void* host);
RF_API RFInstance* rfLoadStorage(RFStorage* storage, void* host);
RF_API RFInstance* rfLoadRF(RFInstance* instance, const char16_t* entry); /* one of those definitions */
/* The rows, in the place of the report's: 0, also when there is no such file or no rows were saved in it;
 * RF_NO_STORAGE when they are damaged or have other columns. */
RF_API int16_t rfLoadData(const char16_t* file, RFWindow window);
RF_API int16_t rfLoadDataProg(const char16_t* file, RFInstance* instance);
RF_API int16_t rfLoadDataStorage(RFStorage* storage, RFInstance* instance, int16_t saved_with_status);
RF_API void rfLoadDataOle(const char16_t* file, RFInstance* instance); /* the embedded objects */
RF_API int16_t rfGetKvrDataVersion(const char16_t* file);              /* 110 today; RF_FAILED without rows */
/* The rows as rfLoadData brings them, with the changes that nobody had saved: such rows are modified, new or deleted
 * again, and the next update saves them. */
RF_API int16_t rfLoadUnsavedData(const char16_t* file, RFWindow window);

/* The text as it is given and the report's image, as a new compound file or into a storage: 1. */
RF_API int16_t rfSaveFile(const char16_t* file, const char16_t* definition, RFInstance* instance, void* ignored,
                          void* ignored_too);
RF_API int16_t rfSaveStorage(RFStorage* storage, const char16_t* definition, RFInstance* instance, void* ignored,
                             void* ignored_too);
/* Into a file that exists or a storage: 0 or RF_NO_STORAGE. The window 0 takes the rows out. They are read again as not
 * modified. */
RF_API int16_t rfSaveData(const char16_t* file, RFWindow window);      /* all three buffers */
RF_API int16_t rfSaveDataStorage(RFStorage* storage, RFWindow window); /* the primary buffer */
RF_API int16_t rfSaveDataCopy(const char16_t* target_file, const char16_t* source_file, void* heap, void* pool);
RF_API int16_t rfSaveDataCopyStorage(RFStorage* target, RFStorage* source, void* heap, void* pool);
RF_API int16_t rfSaveOle(const char16_t* file, RFWindow window);     /* the embedded objects */
RF_API int16_t rfSaveObjects(const char16_t* file, RFWindow window); /* the definitions that the report names */

/* ---- Libraries ---- */
/* A library is a .cvl file or, for loading, a folder of NAME.srf files. Names of entries ignore case. */

/* From the first library that holds the entry. The report looks for those that it names in the same libraries. */
RF_API RFInstance* rfLoadLibrary(const char16_t* const* libraries, int16_t count, const char16_t* entry, void* host);
/* An image in memory. There is no length to check it against, so its container is trusted: never pass bytes from
 * outside. */
RF_API RFInstance* rfLoadMemory(const void* image, void* host);
/* 1, or 0 when nothing was saved. The library must exist, and keeps its other entries. For source control, a module
 * cvsc.so beside this library may export three functions. They are called in this order, and the last one only when the
 * first gives another value than 0 and the second 0; `is_report` is 1:
 *
 *     int32_t IsGetSourceControlValid(void);
 *     int32_t IsObjectFileExported(const char16_t* library, const char16_t* entry, int32_t is_report);
 *     int32_t ExportObjectFile(const char16_t* library, const char16_t* entry, int32_t is_report); */
RF_API int16_t rfSaveLibrary(RFInstance* instance, const char16_t* library, const char16_t* entry);
/* The same as a file of its own: a library of this one entry, or else a chain of blocks. */
RF_API int16_t rfSaveRfoFile(RFInstance* instance, const char16_t* file, const char16_t* entry, int32_t as_library);

#ifdef __cplusplus
}
#endif
#endif
