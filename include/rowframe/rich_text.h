/* The messages of letters and of editors of rich text, and what a host needs that shows a report of the rich-text style
 * in a word processor of its own (docs/rich-text.md). */
#ifndef ROWFRAME_RICH_TEXT_H
#define ROWFRAME_RICH_TEXT_H

#include "../rowframe.h"

#ifdef __cplusplus
extern "C" {
#endif

/* To the window of a letter: (first, second). A text that is pointed to lasts until the next one is asked for. */
enum {
    RF_RT_SETITEMTEXT = 3004, /* (0, text) as if typed into the current field; 0, or -3 without one */
    RF_RT_GETPAGECOUNT = 3010,
    RF_RT_PREVIEW = 3013, /* (on or off) */
    RF_RT_GETTEXT = 3048, /* (0, buffer with room for it and a zero) the RTF of the chosen part */
    RF_RT_GETTEXTLENGTH = 3049,
    RF_RT_SETPARTTEXT = 3050, /* (part, RTF) */
    RF_RT_ROWSCHANGED = 3051,
    RF_RT_GETPAGE = 3055,
    RF_RT_CHOOSEHEADER = 3057,
    RF_RT_CHOOSEFOOTER = 3058,
    RF_RT_CHOOSEDETAIL = 3059,
    RF_RT_CHOOSEDOCUMENT = 3060, /* all three in one RTF, as word processors save it; only to be read */
    RF_RT_SETSETTING = 3070,     /* (setting, value) */
    RF_RT_GETSETTING = 3071,     /* (setting) */
    RF_RT_COMPUTEDFIELD = 3095,  /* (0, RFRichTextCompute) only to the window of AttachRichTextWindow */
    RF_RT_GETROW = 3096,
    RF_RT_GETOBJECTUNDERMOUSE = 3098, /* points to its name */
    RF_RT_GETITEMTEXT = 3100,         /* points to that of the current field; 0 without one */
    RF_RT_GETITEMTEXTLENGTH = 3101,   /* -1 without one */
    RF_RT_READY = 3104,
    RF_RT_ATTACHED = 3106,
    RF_RT_GETPARTUNDERMOUSE = 3117,
    RF_RT_GOTOITEM = 3122 /* (column or, to keep it, less than 1; row) 1 or 0 */
};
enum { RF_RT_DETAIL, RF_RT_HEADER, RF_RT_FOOTER };
enum {
    RF_RT_WORD_WRAP = 3072,
    RF_RT_RETURNS_VISIBLE = 3073,
    RF_RT_SPACES_VISIBLE = 3074,
    RF_RT_TABS_VISIBLE = 3075,
    RF_RT_HEADER_FOOTER = 3076,
    RF_RT_INPUT_FIELDS_VISIBLE = 3077,
    RF_RT_PICTURE_FRAME = 3078,
    RF_RT_INPUT_FIELD_NAMES_VISIBLE = 3079,
    RF_RT_POP_MENU = 3080,
    RF_RT_BACK_COLOR = 3082,
    RF_RT_INPUT_FIELD_BACK_COLOR = 3083,
    RF_RT_TAB_BAR = 3084,
    RF_RT_RULER_BAR = 3085,
    RF_RT_TOOL_BAR = 3086,
    RF_RT_DISPLAY_ONLY = 3087,
    RF_RT_STATUS_BAR = 3089,
    RF_RT_CONTROL_CHARS_VISIBLE = 3128,
    /* The tool bar, with a button Save that does what Ctrl+S does: for hosts that save the letter when they hear of
     * that key (RF_KEY_PRESSED). It is no part of the definition. */
    RF_RT_SAVE_BUTTON = 3190
};

/* To the editor of the current item (RFM_GETEDITORWINDOW), which also answers RF_RT_GETTEXT and RF_RT_GETTEXTLENGTH.
 * The plain text is what its positions count; a paragraph ends with a line feed there. */
enum {
    RF_RT_SELECTNOTHING = 3022,
    RF_RT_SELECTALL = 3023,
    RF_RT_UNDO = 3041,
    RF_RT_LOADTEXT = 3140, /* (0, RTF) */
    RF_RT_GETPLAINLENGTH = 3158,
    RF_RT_GETPLAINTEXT = 3159 /* (capacity, buffer) */
};

#pragma pack(push, 1)

/* Of GetRichTextSettings. Its texts and lists are valid until the report ends or the definition changes. */
typedef struct RFRichTextHostSettings {
    int32_t input_field_back_color;
    uint8_t gap_4[12];
    int32_t word_wrap, picture_frame, returns_visible, spaces_visible, tabs_visible, input_fields_visible;
    int32_t input_field_names_visible, ruler_bar, tab_bar, tool_bar, header_footer, pop_menu;
    const char16_t *detail_text, *header_text, *footer_text, *initial_file;
    int32_t back_color;
    uint8_t gap_100[12];
    const char16_t* pointer;
    const void *computed_fields, *column_fields; /* the first of each list */
    uint8_t gap_136[8];
    int32_t units_per_inch, always_1, display_only, gap_156;
    int32_t margin_left, margin_top, margin_right, margin_bottom;
    uint8_t gap_176[8];
    int32_t paper_size, orientation;
    uint8_t gap_192[18];
    void* user; /* stays as it is */
    int32_t gap_218;
} RFRichTextHostSettings;

enum {
    RF_FIELD_NOT_LEFT = 0x01,
    RF_FIELD_TAKES_INPUT = 0x04,
    RF_FIELD_VISIBLE = 0x20,
    RF_FIELD_LINE_REMOVE = 0x40,
    RF_FIELD_FIXED_WIDTH = 0x80,
    RF_FIELD_MULTILINE = 0x100
};

typedef struct RFRichTextColumn {
    const char16_t* name;
    uint16_t flags;
    int16_t width;
    const void* field;
    const char16_t* format; /* stays as it is when there is none */
} RFRichTextColumn;

typedef struct RFRichTextCompute {
    const char16_t *name, *expression;
    uint16_t flags;
    int16_t width;
    const void* field;
    const char16_t* format;
} RFRichTextCompute;

typedef struct RFRichTextPrintInfo {
    const char16_t *page_range, *document_name, *printer_name, *file_name;
    int32_t margin_left, margin_right, margin_top, margin_bottom;
    int16_t copies, page_range_include, paper_size;
    int32_t custom_page_width, custom_page_length;
    int16_t paper_source, orientation;
    int32_t collate, prints_more, gap_74, prompt, no_user_prompt;
} RFRichTextPrintInfo;

#pragma pack(pop)

/* What the window of a letter does with a message, for hosts that handle some of its messages themselves. */
RF_API int64_t rfrte_WndProc(RFWindow window, uint32_t message, int64_t first, int64_t second);

/* The slots of the same names in ICV_RF_SemanticFunctions. rfrte_expr_compute and rfrte_format_column count rows from 0
 * and give texts that the host frees; all others count from 1. */
RF_API int32_t rfrte_check_tblcol_compute(void* ignored, RFInstance* instance, int16_t column, int32_t* flag);
RF_API int32_t rfrte_check_gobcol_update(void* ignored, const void* object, int32_t* flag);
RF_API int32_t rfrte_column(void* ignored, RFInstance* instance, const void* request, void* record);
RF_API int32_t rfrte_column_name(void* ignored, const void* objects, int16_t column, const char16_t** name);
RF_API int32_t rfrte_column_updateable(void* ignored, const void* objects, int16_t column, int32_t* flag);
RF_API int32_t rfrte_compute(void* ignored, RFInstance* instance, const void* request, void* record);
RF_API int32_t rfrte_delete_row(void* ignored, RFInstance* instance, int32_t row, int32_t* result);
RF_API int32_t rfrte_expr_compute(void* ignored, RFInstance* instance, const void* expression, int32_t row,
                                  int32_t marks_pages, void* value);
RF_API int32_t rfrte_format_column(void* ignored, RFInstance* instance, const char16_t* format, int16_t column,
                                   int32_t row, void* length, char16_t** text);
RF_API int32_t rfrte_get_initial_value(void* ignored, RFInstance* instance, int16_t column, void* entry);
RF_API int32_t rfrte_insert_row(void* ignored, RFInstance* instance, int32_t row, int32_t* result);
RF_API int32_t rfrte_next_column(void* ignored, const void* position, void** next);
RF_API int32_t rfrte_next_compute(void* ignored, const void* position, void** next);
RF_API int32_t rfrte_notify(void* ignored, RFInstance* instance, int32_t event, int32_t* answer);
RF_API int32_t rfrte_print_info(void* ignored, RFInstance* instance, void* record);
RF_API int32_t rfrte_printingmore_off(void* ignored, RFInstance* instance);
RF_API int32_t rfrte_print_cleanup(void* ignored, RFInstance* instance);
RF_API int32_t rfrte_print_info_set(void* ignored, RFInstance* instance, const void* record);
RF_API int32_t rfrte_print_info_set_margins(void* ignored, RFInstance* instance, const void* margins);
RF_API int32_t rfrte_print_preview_set(void* ignored, RFInstance* instance, int32_t is_on);
RF_API int32_t rfrte_retrieve_as_required(void* ignored, RFInstance* instance, int32_t* flag);
RF_API int32_t rfrte_retrieve_pending(void* ignored, RFInstance* instance, int32_t* result);
RF_API int32_t rfrte_set_notifyarg(void* ignored, RFInstance* instance, int32_t index, int64_t value, int32_t* result);
RF_API int32_t rfrte_set_notifyarg_rfo(void* ignored, RFInstance* instance, int32_t index, const void* objects,
                                       int32_t column, int32_t* result);
RF_API int32_t rfrte_set_units(void* ignored, RFInstance* instance, int32_t units_per_inch);
RF_API int32_t rfrte_terminate_check(void* ignored, RFInstance* instance, void* scratch, int32_t* result);
RF_API int32_t rfrte_terminate_save(void* ignored, RFInstance* instance, const void* scratch);
RF_API int32_t rfrte_update_inputfield(void* ignored, RFInstance* instance, int32_t row, int16_t column,
                                       const char16_t* text, const void* objects, int32_t tells_host, int32_t clears,
                                       int32_t* result);

#ifdef __cplusplus
}
#endif
#endif
