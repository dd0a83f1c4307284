/* New definitions, from a select or from a description of columns (docs/generating.md).
 *
 * Texts that these functions give are the host's, who frees them with rfSyntaxFree. Heaps and pools may be null. */
#ifndef ROWFRAME_GENERATE_H
#define ROWFRAME_GENERATE_H

#include <rowframe/arguments.h>

#ifdef __cplusplus
extern "C" {
#endif

#pragma pack(push, 1)
/* Values are texts as definitions hold them; null is "not given". */
typedef struct {
    const char16_t *height, *width, *weight, *italic, *underline, *strikethrough, *charset, *pitch, *family, *face;
} RFDescFontRecord;

typedef struct {
    const char16_t *mode, *color;
} RFDescBackgroundRecord;

/* What the generator reads of the design records of a column and of a computed field. */
typedef struct {
    uint8_t other1[16];
    const char16_t* format;
    RFDescFontRecord font;
    uint8_t other2[32];
    RFDescBackgroundRecord background;
    uint8_t other3[192];
    const char16_t *color, *width, *height, *x, *y, *alignment, *border;
    uint8_t other4[56];
    uint32_t edit_flags;
    uint8_t other5[8];
    const char16_t *drop_down_name, *display_column /* or a mask's spin range */, *data_column,
        *edit_format /* or mask */;
    uint8_t other6[12];
    int16_t percent_width, limit /* or the columns of radio buttons, or a mask's spin increment */;
} RFDescColumnRecord;

typedef struct {
    uint8_t other1[8];
    int32_t is_bold;
    uint8_t other2[4];
    RFDescFontRecord font;
    uint8_t other3[32];
    RFDescBackgroundRecord background;
    uint8_t other4[192];
    const char16_t *color, *x, *y, *width, *height, *format, *other5, *alignment, *border;
} RFDescComputeRecord;

typedef struct {
    uint8_t other[14];
    int32_t first, second; /* both 0: each header is as high as that of the source report's level */
} RFDescHeaderLevels;

/* The look of a report that exists. */
typedef struct {
    RFInstance* source_report;
    const RFDescHeaderLevels* header_levels;
    const RFDescFontRecord* heading_font;
    const RFDescBackgroundRecord* heading_background;
    const char16_t *heading_color, *heading_border;
    int32_t heading_height;
    const RFDescFontRecord* column_font;
    const RFDescBackgroundRecord* column_background;
    const char16_t* column_color;
    int32_t column_height;
    const char16_t* column_border;
} RFResultSetDescExtra;

typedef struct {
    char16_t name[512], alias[512];
    char16_t object_name[512]; /* filled by the generator */
    uint8_t type;              /* as rfGetItemType gives it */
    int32_t length;
    const char16_t* label;
    int16_t decimals;
    int32_t width;                 /* 0: by the length */
    const char16_t* expression;    /* makes it a computed field */
    const void* const* attributes; /* leads to an RFDescColumnRecord or RFDescComputeRecord */
    int32_t is_key;
} RFResultSetColumn;

/* As many RFResultSetColumn follow as it counts. Zero all of it before filling it. */
typedef struct {
    const RFResultSetDescExtra* extra;
    int16_t count;
    const char16_t *assembly, *name_space, *class_name, *method, *method_definition, *structure_name, *input_parameters,
        *wsdl;
    int32_t result_set_parameter;
} RFResultSetDesc;
#pragma pack(pop)

/* Null when it fails; `error` has room for 256 characters and tells why. A select is generated in spite of a wrong
 * style string, and `error` says so. Nothing that changes data is run, but a procedure is called. */
RF_API char16_t* rfSyntaxFromSQL(void* heap, void* pool, void* transaction, const char16_t* sql,
                                 const RFArgumentInfo* arguments, const char16_t* style, char16_t* error);
/* The same for a transaction that goes through the driver module. */
RF_API char16_t* rfNewDriverSyntaxFromSql(void* heap, void* pool, void* transaction, const char16_t* sql,
                                          const RFArgumentInfo* arguments, const char16_t* style, char16_t* error);
/* The same for a transaction that holds a server's description of the select. */
RF_API char16_t* rfCloudSyntaxFromSql(void* heap, void* pool, void* transaction, const char16_t* sql,
                                      const RFArgumentInfo* arguments, const char16_t* style, char16_t* error);
RF_API char16_t* rfSyntaxFromDesc(void* heap, void* pool, RFResultSetDesc* description, const char16_t* sql,
                                  const RFArgumentInfo* arguments, const char16_t* style, char16_t* error,
                                  void* context);
RF_API void rfSyntaxFree(void* heap, char16_t* text);

/* The statement with a literal in the place of every ":name". Null when it names an argument that there is not.
 * `first_unused` becomes the index of an argument that it does not name, -1 for none, -2 when it fails. */
RF_API char16_t* rfDefaultArgs(void* heap, const char16_t* sql, void* transaction, const RFArgumentInfo* arguments,
                               int16_t* first_unused);
RF_API void rfDefaultArgsFree(void* heap, char16_t* text);

/* The name that the generator gives a column, or its heading, in the row `index` of `count` rows side by side. With
 * two tables or more the table's name stands before it. Columns without a name go by their number. */
typedef struct {
    const char16_t *name, *table;
    int32_t is_computed, is_named;
} RFResultColumnName;
RF_API char16_t* rfGenTableName(void* heap, void* pool, int32_t is_heading, int32_t index, int32_t count,
                                const RFResultColumnName* column, int32_t tables, int32_t number);
RF_API char16_t* rfGenXTableName(void* heap, void* pool, int32_t is_heading, int32_t index, int32_t count,
                                 const char16_t* name, int32_t number);

/* ---- Pages for people, as the program's --select makes them (docs/generating.md) ----
 *
 * A report without columns, which its select tells while it runs. Connect and retrieve it like any other; the select
 * runs once. To see or save the rows, compile rfSelectDefinition, and give them to that page by rfTakeSelectedRows.
 * Null when the text is no select. Without arguments, the words behind its colons are some: their values are what they
 * are compared with. */
typedef struct {
    const char16_t* style; /* a word of --style, with " edited" behind it for people who add rows; or a style string */
    const char16_t* group_by;
    const char16_t* title;
    const char16_t* totals;
} RFSelectLook;
RF_API RFInstance* rfOpenSelect(const char16_t* sql, const RFArgumentInfo* arguments, const RFSelectLook* look);
/* The next retrieve writes its rows into a file as they come, and holds none of them: there may be any number. The type
 * is that of a file of lines or a workbook, below 0 for one with headings, or this one. Such a select has no page. Any
 * other report may do the same with its rows. Below 0 when the type or the report must know all of them: a definition
 * may sort, filter or nest. */
enum { RF_ROWS_AS_JSON = 1000 };
RF_API int32_t rfPassRowsTo(RFInstance* instance, const char16_t* file, int32_t type, int32_t encoding);
/* The same for a host that takes the rows itself. Its function is called for each portion, at least once, with the
 * handle of a report that has these rows for as long as the call lasts. 0 ends the retrieve, which fails then. */
typedef int32_t (*RFTakeRows)(void* context, RFWindow rows);
RF_API int32_t rfPassRowsOn(RFInstance* instance, RFTakeRows take, void* context);
/* From now on, a retrieve gives so many rows at most, and the database is asked for no others. A host that only adds
 * rows wants none: 0 tells what the columns are, however many rows the table has. Below 0 for all. */
RF_API int32_t rfSetMostRows(RFInstance* instance, int32_t rows);
/* The definition of a page that fits its rows, to be given back with rfSyntaxFree. Null before they were retrieved. */
RF_API char16_t* rfSelectDefinition(RFInstance* select);
/* The same for a page that rfModify will change by this text: its columns have room for the formats that they get. */
RF_API char16_t* rfSelectDefinitionFor(RFInstance* select, const char16_t* changes);
/* A report with that definition gets the rows; the select has none afterwards. 0, or RF_FAILED when it had none. */
RF_API int32_t rfTakeSelectedRows(RFWindow page, RFInstance* select);

#ifdef __cplusplus
}
#endif
#endif
