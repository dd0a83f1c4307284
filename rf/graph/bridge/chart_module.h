// The module voR3EVUZIV draws 3-D charts that ask for it. It is not ours and need not be there. Its fonts are records,
// and what it draws on is a canvas as large as the chart.
#pragma once

#include "include/rowframe/graph_records.h"

struct BGRChartModule {
    using Handle = void*;
    using Text = const char16_t*;
    using Font = const RFGraphFont*;
    using CreateChart = Handle(Handle session, int32_t series, float valueEnd, float valueStart, float origin,
                               float barWidth, float barDepth, float depthStart, float depthEnd, int32_t seriesAgain,
                               float categoryStart, float categoryEnd, int32_t points, int32_t divisions, int32_t zero);
    using CreateSeries = void(Handle, int32_t series, int32_t points, float depth, int32_t isOverlay);
    using CreateSolid = void(Handle, int32_t series, int32_t point, float x, float y, float extent, uint32_t color,
                             uint8_t alpha, Text label, Font, int32_t zero);
    using CreatePoint = void(Handle, int32_t series, int32_t point, float x, float y, uint32_t color, uint8_t alpha,
                             Text label, Font, int32_t zero);
    using CreateTic = void(Handle, int32_t index, Text shown, Font, uint32_t color, uint32_t background, Text full);
    using CreateTitle = void(Handle, Text, Font, uint32_t color, uint32_t background);

    Handle session = nullptr;
    void (*DestroyChart)(Handle);
    void (*ShowChart)(Handle, const RFCanvas*, int32_t x, int32_t y, int32_t width, int32_t height);
    void (*SetView)(Handle, float elevation, float rotation, float perspective);
    void (*SetBkColor)(Handle, uint32_t);
    int32_t (*GetClickedObject)(Handle, int32_t pointX, int32_t pointY, int32_t x, int32_t y, int32_t width,
                                int32_t height, int32_t* series, int32_t* point);

    Handle (*CreatePieChart)(Handle session, int32_t series);
    void (*CreatePieChartSeries)(Handle, int32_t series, int32_t points, float radius, int32_t depth, int32_t step);
    void (*CreatePieSlice)(Handle, int32_t series, int32_t point, float start, float end, int32_t dx, int32_t dy,
                           uint32_t color, uint8_t alpha, Text label, Font, uint32_t textColor, uint32_t background);

    CreateChart *CreateColumnChart, *CreateBarChart, *CreateLineChart, *CreateAreaChart;
    CreateSeries *CreateColumnChartSeries, *CreateBarChartSeries, *CreateAreaChartSeries;
    void (*CreateLineChartSeries)(Handle, int32_t series, int32_t points, float depth);
    CreateSolid *CreateColumn, *CreateBar;
    CreatePoint *CreateLine, *CreateArea;
    CreateTic* createTic[3];     // by axis
    CreateTitle* createTitle[3]; // by axis
};

// Looked for once. Null when it is missing, lacks an entry point or gives no session.
const BGRChartModule* zivLoadDirectXChart();
// A module that was missing is looked for again next time.
void zivResetDirectXInstaller();
