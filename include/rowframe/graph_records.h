/* The records that hosts exchange with charts (rowframe/graph.h). All of them are packed. */
#ifndef ROWFRAME_GRAPH_RECORDS_H
#define ROWFRAME_GRAPH_RECORDS_H

#include "../rowframe.h"

typedef struct RFGraphHandle* RFGraph; /* one chart; never an address */

#pragma pack(push, 1)

/* A value of a script. Types 1 and 9 (16 bits), 2 and 10 (32 bits) and 3 (float) lie in the record. For 4 (double),
 * 5 (RFDecimalValue), 6 (text) and 12, 13, 14 (date, time, both: RFDateTimeValue) it holds an address. */
typedef struct {
    union {
        int16_t integer;
        uint16_t unsigned_integer;
        int32_t long_integer;
        uint32_t unsigned_long;
        float real;
        const void* address;
    } value;
    uint16_t flags; /* bit 0: null */
    uint16_t type;
} RFGraphValue;

typedef struct {
    int32_t height; /* in pixels: of a line, or below 0 of the characters alone */
    int32_t width;
    int32_t escapement, orientation; /* tenths of a degree */
    int32_t weight;
    uint8_t italic, underline, strike_out, charset, out_precision, clip_precision, quality, pitch_and_family;
    char16_t face[32];
} RFGraphFont;

/* How one text of a chart looks. Texts that a chart puts into a record stay its own, until it changes them. */
typedef struct {
    uint8_t unused[8];
    uint32_t color, background;
    int16_t fill;
    int32_t auto_size; /* the height of the font follows the size of the chart, and reads as 0 */
    int32_t alignment; /* 0 left, 1 centred, 2 right */
    RFGraphFont font;
    const char16_t* format;
    const char16_t* expression;
} RFGraphText;

typedef struct {
    const char16_t* title;
    int32_t auto_scale;
    double minimum, maximum; /* of numbers, without automatic scaling */
    double round_to;
    int16_t major_divisions, minor_divisions;
    int32_t value_type, scale_type;
    int32_t frame, primary_line, secondary_line, major_grid_line, minor_grid_line, drop_lines, origin_line;
    int32_t major_tic, minor_tic;
    int32_t shade_back_edge;
    RFGraphText labels, title_text;
    int32_t data_type;
    int32_t round_to_unit;
    int16_t label_every_n;
    RFDateTimeValue minimum_date_time, maximum_date_time;
} RFGraphAxisSettings;

typedef struct {
    int32_t use_defaults; /* then only window, size, colour and background count */
    uint64_t window;
    int32_t graph_type, new_3d_rendering;
    int32_t width, height;
    const char16_t* title;
    uint32_t color, shade, background;
    uint8_t unused1[12];
    int32_t border, null_data_plot_option;
    int16_t overlap, gap, elevation, rotation, perspective, depth;
    RFGraphAxisSettings series_axis, category_axis, value_axis;
    RFGraphText unused2, title_text;
    uint8_t unused3[2];
    int32_t legend;
    RFGraphText legend_text;
    int32_t series_sort, category_sort;
    RFGraphText pie_text;
} BGRGRAPHSETTINGS;

#pragma pack(pop)

#endif
