/* Making crosstabs from a report with a crosstab statement, and giving them other lists. See docs/crosstabs.md.
 *
 * A function that makes one answers its hidden window and puts the new report into `made`; the host destroys it. It
 * answers 0 and changes nothing when the report has no crosstab statement or a list does not compile. */
#ifndef ROWFRAME_CROSSTABS_H
#define ROWFRAME_CROSSTABS_H

#include <rowframe.h>

#ifdef __cplusplus
extern "C" {
#endif

/* An event, bit 13 of the first mask: its argument is a text that tells the next step of working a crosstab out. */
enum { RF_CROSSTAB_MESSAGE = 2338 };

/* A static one, with columns for the keys of the rows that the report has now; 0 when it has none. */
RF_API RFWindow rfCrosstabDef(RFInstance* instance, RFInstance** made);
/* A dynamic one, which needs no rows. */
RF_API RFWindow rfCrosstabDefDynamic(RFInstance* instance, RFInstance** made);

/* New lists beside an old crosstab, whose columns give their look to those that show the same expression. It ends with
 * that crosstab. A `source` is a report whose columns the lists name; without one it is the source of `compiler`, or
 * else of the old crosstab. Null when a list is empty or does not compile. */
typedef struct RFCrosstabModel RFCrosstabModel;
RF_API RFCrosstabModel* rfCrosstabBuildModel(RFInstance* old_crosstab, const char16_t* columns, const char16_t* rows,
                                             const char16_t* values, RFInstance* source, RFInstance* compiler);
/* The report gets the lists as well. In a dynamic crosstab the old columns also give their names; a static one is made
 * for the rows of the source. */
RF_API RFWindow rfCrosstabModifyDynamic(RFInstance* instance, RFInstance** made, RFCrosstabModel* model,
                                        RFInstance* source);
RF_API RFWindow rfCrosstabModifyStatic(RFInstance* instance, RFInstance** made, RFCrosstabModel* model,
                                       RFInstance* source);

/* Frees the source names of an RFCrosstabInfo. */
RF_API void rfDeleteCrosstabSourceList(RFInstance* instance, const void* list);

/* The order of two source rows, counted from 1, by one level of the keys, counted from 0: -1, 0 or 1. */
typedef struct RFCrosstabSortContext {
    RFInstance* report;
    int32_t by_column;
    int16_t column_level;
    int32_t by_row;
    int16_t row_level;
} RFCrosstabSortContext;
RF_API int32_t rfCrosstabSortCmp(const RFCrosstabSortContext* context, int32_t row, int32_t other_row);

/* Of the dialog of rfCrosstabDLG, as the procedures of rowframe/dialogs.h. */
RF_API int64_t rfCrosstabDlgProc(RFWindow dialog, uint32_t message, int64_t first, int64_t second);

#ifdef __cplusplus
}
#endif
#endif
