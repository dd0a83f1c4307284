/* Script functions for the editor of the current item. The first argument of each is the control (rowframe/call.h).
 * All give 1. Their result is an integer, -1 without an editor, unless noted; it is marked null after a null argument.
 * Positions and lines count from 1. */
#ifndef ROWFRAME_EDIT_FUNCTIONS_H
#define ROWFRAME_EDIT_FUNCTIONS_H

#include "call.h"

#ifdef __cplusplus
extern "C" {
#endif

RF_API int16_t RF_CanUndo(RFCall* call); /* a boolean */
RF_API int16_t RF_Undo(RFCall* call);    /* 1, or -1 when there is nothing to undo */

/* The number of characters that they worked on. */
RF_API int16_t RF_Clear(RFCall* call);
RF_API int16_t RF_Copy(RFCall* call);
RF_API int16_t RF_Cut(RFCall* call);
RF_API int16_t RF_Paste(RFCall* call);
RF_API int16_t RF_ReplaceText(RFCall* call); /* (control, text) for the selection */
RF_API int16_t RF_SelectText(RFCall* call);  /* (control, start, length) */
RF_API int16_t RF_SelectedLength(RFCall* call);

RF_API int16_t RF_Position(RFCall* call);      /* where the selection begins; without one, where the cursor stands */
RF_API int16_t RF_SelectedStart(RFCall* call); /* the same */
RF_API int16_t RF_SelectedLine(RFCall* call);  /* the line of the cursor */
RF_API int16_t RF_LineCount(RFCall* call);     /* 0 for an empty text */
RF_API int16_t RF_Scroll(RFCall* call); /* (control, lines): the first line in view; -1 in an editor of one line */

RF_API int16_t RF_SelectedText(RFCall* call); /* a text */
RF_API int16_t RF_TextLine(RFCall* call);     /* that of the caret's line; nothing is selected afterwards */

#ifdef __cplusplus
}
#endif
#endif
