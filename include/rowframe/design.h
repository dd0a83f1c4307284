/* What design tools read of a compiled definition: packed records (design_records.inc), checks of expressions, and
 * lists.
 *
 *     rfInfoBegin(report, &context);
 *     for (int more = rfInfoRegionFirst(&context, &region); more; more = rfInfoRegionNext(&context, &region))
 *         for (const void* object = rfInfoGetFirstObject(&context); object; object = rfInfoGetNextObject(&context))
 *             if (rfInfoGetObjectType(&context, object) == RF_OBJECT_TEXT)
 *                 rfInfoText(&context, object, &text);
 *     rfInfoEnd(&context);
 *
 * All that the records point to lives until rfInfoEnd. */
#ifndef ROWFRAME_DESIGN_H
#define ROWFRAME_DESIGN_H

#include "interfaces.h"
#include "templates.h"

#ifdef __cplusplus
extern "C" {
#endif

#pragma pack(push, 1)
#define RF_RECORD(record, size) typedef struct record {
#define RF_END(record)                                                                                                 \
    }                                                                                                                  \
    record;
#define RF_TEXT(offset, name, attribute) const char16_t* name;
#define RF_CHARACTERS(offset, name, count, attribute) char16_t name[count];
#define RF_NUMBER(offset, type, name, attribute) type name;
#define RF_FLAG(offset, name, bit) int32_t name;
#define RF_VALUE_TYPE(offset, name, attribute) uint16_t name;
#define RF_BLOCK(offset, record, name, prefix) record name;
#define RF_OWN(offset, type, name) type name;
#define RF_GAP(offset, size) uint8_t gap_##offset[size];
#include "design_records.inc"

typedef struct RFInfoContext {
    RFInstance* report;
    void *heap, *pool, *allocations, *regions; /* the library's */
    const void* object;                        /* where the walks are */
    int16_t column;
    const RFTreeInfo* tree; /* null unless the groups are a tree */
} RFInfoContext;
#pragma pack(pop)

enum {
    RF_REGION_HEADER = 1,
    RF_REGION_DETAIL = 2,
    RF_REGION_SUMMARY = 3,
    RF_REGION_FOOTER = 4,
    RF_REGION_GROUP_HEADER = 5,
    RF_REGION_GROUP_TRAILER = 6,
    RF_REGION_BACKGROUND = 7,
    RF_REGION_FOREGROUND = 8
};
enum {
    RF_OBJECT_BITMAP = 0,
    RF_OBJECT_COLUMN = 1,
    RF_OBJECT_COMPUTE = 2,
    RF_OBJECT_OVAL = 3,
    RF_OBJECT_LINE = 4,
    RF_OBJECT_RECT = 5,
    RF_OBJECT_ROUND_RECT = 6,
    RF_OBJECT_TEXT = 7,
    RF_OBJECT_BLOB = 8,
    RF_OBJECT_GRAPH = 9,
    RF_OBJECT_CROSSTAB = 10,
    RF_OBJECT_REPORT = 11,
    RF_OBJECT_OLE = 12,
    RF_OBJECT_BUTTON = 13,
    RF_OBJECT_GROUP_BOX = 14,
    RF_OBJECT_INKPIC = 15,
    RF_OBJECT_WPF = 16
};

/* The first fills the context, the last frees all that the records point to. */
RF_API void rfInfoBegin(RFInstance* instance, RFInfoContext* context);
RF_API void rfInfoEnd(RFInfoContext* context);

/* The report as a whole, and its table. */
RF_API void rfInfoRowframe(RFInfoContext* context, RFRowframeInfo* info);
RF_API void rfInfoTable(RFInfoContext* context, RFTableInfo* info);
RF_API const char16_t* rfInfoSparse(RFInfoContext* context);
RF_API uint16_t rfInfoProcessType(RFInstance* instance);     /* `processing` of the definition */
RF_API const void* rfInfoTableExtract(RFInstance* instance); /* stands for its columns; nothing to look into */
/* The report file that the definition came from. The first name counts. */
RF_API void rfInfoSetKVRFileName(RFInstance* instance, const char16_t* file);
RF_API int32_t rfInfoGetRFWidth(RFWindow window); /* in pixels */

/* 1 for one more, else 0. The walk over the columns ends before the first blob. */
RF_API int32_t rfInfoGetFirstColumn(RFInfoContext* context, RFColumnInfo* info);
RF_API int32_t rfInfoGetNextColumn(RFInfoContext* context, RFColumnInfo* info);
RF_API int32_t rfInfoRegionFirst(RFInfoContext* context, RFRegionInfo* info);
RF_API int32_t rfInfoRegionNext(RFInfoContext* context, RFRegionInfo* info);
/* The objects of the region that was given last. */
RF_API const void* rfInfoGetFirstObject(RFInfoContext* context);
RF_API const void* rfInfoGetNextObject(RFInfoContext* context);
RF_API int32_t rfInfoGetObjectType(RFInfoContext* context, const void* object); /* RF_OBJECT_..., or -1 */

/* An object that is gone, or of another kind, gives a record of zeros. */
RF_API void rfInfoBitmap(RFInfoContext* context, const void* object, RFBitmapInfo* info);
RF_API void rfInfoColumn(RFInfoContext* context, const void* object, RFColumnObjectInfo* info);
RF_API void rfInfoCompute(RFInfoContext* context, const void* object, RFComputeInfo* info);
RF_API void rfInfoOval(RFInfoContext* context, const void* object, RFShapeInfo* info);
RF_API void rfInfoLine(RFInfoContext* context, const void* object, RFLineInfo* info);
RF_API void rfInfoRect(RFInfoContext* context, const void* object, RFShapeInfo* info);
RF_API void rfInfoRoundRect(RFInfoContext* context, const void* object, RFRoundRectInfo* info);
RF_API void rfInfoText(RFInfoContext* context, const void* object, RFTextInfo* info);
RF_API void rfInfoBlob(RFInfoContext* context, const void* object, RFTableBlobInfo* info);
RF_API void rfInfoGraph(RFInfoContext* context, const void* object, RFGraphInfo* info);
RF_API void rfInfoCrosstab(RFInfoContext* context, const void* object, RFCrosstabInfo* info);
RF_API void rfInfoReport(RFInfoContext* context, const void* object, RFNestedReportInfo* info);
RF_API void rfInfoOle(RFInfoContext* context, const void* object, RFOleInfo* info);
RF_API void rfInfoButton(RFInfoContext* context, const void* object, RFButtonInfo* info);
RF_API void rfInfoGroupBox(RFInfoContext* context, const void* object, RFGroupBoxInfo* info);
RF_API void rfInfoInkpic(RFInfoContext* context, const void* object, RFInkPicInfo* info);
RF_API void rfInfoWpf(RFInfoContext* context, const void* object, RFWpfInfo* info);

/* A text to be checked against the columns and objects of a report. */
typedef struct RFExprCheck {
    RFInstance* report;
    const char16_t* source;
    char16_t error[256];
    int16_t error_position;
} RFExprCheck;
/* 1, or 0 with the error. */
RF_API int32_t rfInfoVerifyCompute(RFExprCheck* check);
RF_API int32_t rfInfoVerifyFilter(RFExprCheck* check);
/* Expressions between commas. Null with the error; else their texts, or their compiled form, which the report keeps. */
RF_API RFTextList* rfInfoVerifyStmt(RFExprCheck* check);
RF_API const void* rfInfoParseStmt(RFExprCheck* check);

/* How each function of expressions is called, for totals of a group level from 1, -2 of pages, -3 of crosstabs, else of
 * all rows. The texts go into a list box or, without one, into a list for rfStgFree. */
RF_API void rfInfoFunctions(void* heap, RFWindow list_box, int16_t level, int32_t* count, RFTextList** list);
/* The pictures, reports (NAME.rfo) and functions of the host (NAME.fun) that an entry of a library needs. */
RF_API RFTextList* rfInfoResourceNames(void* heap, void* pool, const char16_t* library, const char16_t* entry);

/* While this is on, each rfCompile with a context notes the groups of the host's functions that the definition calls.
 */
RF_API void rfSetNewSolution(int32_t is_on);

typedef struct IProtoStreamAllocator IProtoStreamAllocator;
#define RF_INTERFACE IProtoStreamAllocator
#define RF_SLOTS "slots/IProtoStreamAllocator.inc"
#include "interface.inc"

#define RF_NO_NODE UINT64_C(0xFFFFFFFF)
#pragma pack(push, 1)
/* A node is the address of the next one, or RF_NO_NODE, and behind it a text. */
typedef struct RFDependentGroups {
    int32_t count;
    IProtoStreamAllocator* allocator;
    uint64_t first, last;
} RFDependentGroups;
#pragma pack(pop)
/* Both end the list. Give each node and the header to its allocator's Free, then call Release. */
RF_API RFDependentGroups* rfGetDependentGroups(void);
RF_API int32_t rfUpdateDependentGroups(const char16_t* json_file); /* 1, or 0 when it cannot be written */
/* Of the entry that was saved into a library last. Gives its time too. */
RF_API uint32_t rfGetLastCompiledRfEntryInfo(uint64_t* position, int32_t* length, uint32_t* time);

#ifdef __cplusplus
}
#endif
#endif
