/* Rows as files that other programs open, and rows from such files. docs/files.md tells what each type can hold. */
#ifndef ROWFRAME_FILES_H
#define ROWFRAME_FILES_H

#include <rowframe.h>

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Saving ---- */

/* A type below 0 is the same with a line of headings. Numbers that name no type give text. */
enum {
    RF_SAVE_ASK = 0, /* the user chooses; also when there is no file name */
    RF_SAVE_BIFF2 = 1,
    RF_SAVE_TEXT = 2,
    RF_SAVE_CSV = 3,
    RF_SAVE_SYLK = 4,
    RF_SAVE_WKS = 5,
    RF_SAVE_WK1 = 6,
    RF_SAVE_DIF = 7,
    RF_SAVE_DBASE2 = 8,
    RF_SAVE_DBASE3 = 9,
    RF_SAVE_SQL = 10,
    RF_SAVE_CLIPBOARD = 11,
    RF_SAVE_REPORT = 12,
    RF_SAVE_WMF = 13,
    RF_SAVE_HTML_TABLE = 14,
    RF_SAVE_BIFF5 = 15,
    RF_SAVE_HTML_PAGE = 16,
    RF_SAVE_XML = 17,
    RF_SAVE_XSLFO = 18,
    RF_SAVE_PDF = 19,
    RF_SAVE_BIFF8 = 20,
    RF_SAVE_EMF = 21,
    RF_SAVE_XLSX = 22,
    RF_SAVE_XLSB = 23,
    RF_SAVE_ASK_DATA_TYPES = 888, /* with shorter lists to choose from */
    RF_SAVE_ASK_COMMON_TYPES = 999
};

enum {
    RF_NO_ENCODING = -1,
    RF_CODE_PAGE = 2,
    RF_UTF8 = 4,
    RF_UTF16LE = 8,
    RF_UTF16BE = 9,
    RF_WITH_FIELDS = 0x4000, /* added to one of them: an xlsx or xlsb also gets the computed fields of each row */
    RF_RESOLVE_ONLY = 0x8000 /* added to one of them: nothing is written, the request gets what the user chose */
};

enum { RF_NOT_CHOSEN = -2 }; /* the user cancelled, or there is none */

#pragma pack(push, 1)
/* For RFM_SAVEAS. */
typedef struct RFSaveAsRequest {
    char16_t file[256];
    int32_t type;
    int32_t encoding;
    void* blob; /* of a PDF document that is made in memory; for rfStgFree */
    int32_t blob_length;
} RFSaveAsRequest;
#pragma pack(pop)

/* RFM_SAVEAS for names of any length. Gives the number of rows, or 1 for PDF, xlsx and xlsb. After RF_FAILED an older
 * file is as it was, and the log tells why. */
RF_API int32_t rfSaveAs(RFWindow window, const char16_t* file, int32_t type, int32_t encoding);

/* ---- Importing ---- */

enum {
    RF_IMPORT_CLIPBOARD = 0x0001,
    RF_IMPORT_STRING = 0x0002,    /* `text` holds the rows */
    RF_IMPORT_BY_ENDING = 0x0004, /* `text` names a file, whose ending tells the format */
    RF_IMPORT_FILE = 0x0008,
    RF_IMPORT_TABS = 0x0100,
    RF_IMPORT_DBASE = 0x0200,
    RF_IMPORT_XML = 0x0400,
    RF_IMPORT_CSV = 0x0800
};

/* What RFM_IMPORTFILE answers in place of the number of rows. */
enum {
    RF_IMPORT_NO_ROWS = -1,
    RF_IMPORT_NO_TEXT = -2, /* the file is empty or cannot be read; no text is on the clipboard */
    RF_IMPORT_BAD_REQUEST = -3,
    RF_IMPORT_REJECTED = -4, /* a value; the rows up to its own have been added */
    RF_IMPORT_NO_DBASE_FILE = -5,
    RF_IMPORT_DAMAGED = -7,
    RF_IMPORT_BAD_ENDING = -8,
    RF_IMPORT_CANCELLED = -9, /* by the user or another thread; the rows up to there have been added */
    RF_IMPORT_NOT_DBASE = -10,
    RF_IMPORT_BAD_XML = -11,
    RF_IMPORT_BAD_TEMPLATE = -12,
    RF_IMPORT_CROSSTAB = -13,
    RF_IMPORT_NO_MEMORY = -15,
    RF_IMPORT_BAD_NAMES = -16 /* rfImportByName: none fits a column, or two fit the same */
};

#pragma pack(push, 1)
/* Rows and columns count from 1; an end of 0 is no limit. With flags below 0 nothing is imported: the request gets what
 * the user chooses, and `text` must have room for 260 characters. With RF_IMPORT_BY_ENDING the ending in `text` becomes
 * lower case, and the flags say which format it was. */
typedef struct RFImportRequest {
    char16_t* text;
    int16_t flags;
    int32_t start_row, end_row;
    int16_t start_column, end_column;
    int16_t first_target; /* the report's column that gets the first field */
} RFImportRequest;

/* Rows from a .csv, .txt, .dbf or .xml file, or from a .json file with an array of them. Each value goes into the
 * column that its field is named for: as the database or the report names it, or as its heading is printed. What fits
 * no column is left out with a warning. Without names, the fields of CSV, tabs and JSON go to the columns in their
 * order. Gives the number of rows; after a failure rfGetFailure tells the place and the reason, and the rows before it
 * stay. What had to be guessed is answered to rowframe.import.doubts: ask before you save rows that nobody has seen. */
RF_API int32_t rfImportByName(RFWindow window, const char16_t* file, int32_t has_names);

/* ---- Rows from a host's arrays (RFM_LOADTYPEDROWS) ---- */

enum {
    RF_TYPED_TEXT = 1,
    RF_TYPED_DOUBLE = 2,
    RF_TYPED_DATETIME = 3, /* these three are date records whose month counts from 1 */
    RF_TYPED_DATE = 4,
    RF_TYPED_TIME = 5,
    RF_TYPED_INT16 = 6,
    RF_TYPED_INT32 = 7,
    RF_TYPED_LONG = 8
};
enum { RF_TYPED_MISFIT = -10, RF_TYPED_OTHER_COLUMNS = -11, RF_TYPED_UNREADABLE = -12 };

#define RF_TYPED_ALLOWED 0x000000C1u /* without these flags nothing is loaded */
#define RF_TYPED_REFRESH 0x40000000u /* sort and filter afterwards */
#define RF_TYPED_REPLACE 0x80000000u /* discard all rows, and check the columns first */

typedef struct {
    uint8_t unused[4];
    int16_t type;
    uint8_t spare[2];
} RFTypedColumn;

typedef struct RFTypedRows {
    int16_t column_count;
    int32_t row_count;
    const void* const* const* rows; /* rows[row][column] points to a value, or is null */
    const RFTypedColumn* columns;
    uint32_t flags;
} RFTypedRows;
#pragma pack(pop)

/* The import dialog needs no hook here: this does nothing, and gives 0. */
RF_API int64_t RF_ImportDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);

/* ---- The whole report as one picture ---- */

typedef struct RFMetafilePicture {
    int32_t mapping_mode;  /* 8: it may be stretched */
    int32_t width, height; /* tenths of a millimetre */
    const uint8_t* bytes;  /* a Windows metafile without the placeable header */
    uint32_t size;
} RFMetafilePicture;

/* A width and a height in pixels replace the report's own size, unless one is 0. Null when the picture would be larger
 * than 32,767 pixels. Record and bytes are the caller's until rfFreeMetaFile. */
RF_API RFMetafilePicture* rfMetaFile(RFWindow window, int32_t ignored, int32_t width, int32_t height);
RF_API void rfFreeMetaFile(RFMetafilePicture* picture);

#ifdef __cplusplus
}
#endif

#endif
