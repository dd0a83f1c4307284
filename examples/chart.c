/* A host that reads and styles the chart of a report, and then fills one of its own. */
#include <rowframe/graph.h>

#include <stdio.h>

/* Prints the chart of a compiled report as text, then builds a second chart without a report and
   prints it the same way. The report carries its own data, so nothing is retrieved. The
   notification handler colours one series, and it is registered before the chart is first printed.
   Both charts pass through print_chart, which needs nothing but the graph handle. */
static const char16_t definition[] =
    u"release 25;"
    u"table(column=(type=char(9) name=region dbname='region') column=(type=char(9) name=fruit dbname='fruit')"
    u"      column=(type=number name=amount dbname='amount'))"
    u"data('North', 'pears', 2, 'North', 'apples', 1, 'South', 'pears', 4, 'North', 'pears', 10,)"
    u"graph(band=foreground name=sales x='0' y='0' width='2000' height='1200' graphtype='7' backcolor='16777215'"
    u"      series='region' category='fruit' category.sort='1' values='sum(amount for graph)')";

static void print(const char16_t* text) {
    /* Units outside ASCII become question marks, so the output does not depend on the locale. */
    while (*text)
        putchar(*text < 128 ? *text : '?'), text++;
}

static void print_chart(RFGraph graph) {
    /* Series and points both count from 1, so the loops include the count itself. */
    for (int32_t series = 1; series <= ZIV_GetSeriesCount(graph); series++) {
        uint32_t color = 0;
        ZIV_GetSeriesColor(graph, series, &color);
        print(ZIV_GetSeriesName(graph, series));
        printf(" (%06X):", (unsigned)color);
        for (int32_t point = 1; point <= ZIV_GetItemCount(graph, series); point++) {
            /* A series need not have a value in each category: the data give South pears but no
               apples. North has pears twice, and the sum makes them 2 + 10 = 12. */
            if (ZIV_ItemIsNull(graph, series, point))
                continue;
            putchar(' ');
            print(ZIV_GetCategoryLabel(graph, point));
            printf("=%g", ZIV_GetItemNumber(graph, series, point, ZIV_OF_VALUE));
        }
        putchar('\n');
    }
}

static RFGraph chart_of(RFWindow window) {
    /* The message result is an integer that carries the graph handle. It is asked for anew at each
       use, since the chart may have been rebuilt. */
    return (RFGraph)(intptr_t)rfSendMessage(window, RFM_GETGRAPH, 0, (intptr_t)u"sales");
}

/* The report builds its chart anew whenever its rows change, and says so: the time to style it. */
static int64_t hear(RFWindow window, uint32_t message, uint32_t event, RFWindow sender, void* data,
                    RFInstance* report) {
    (void)message, (void)sender, (void)data, (void)report;
    /* The upper 16 bits of event hold the code that is compared; other notices change nothing. */
    if (event >> 16 == 2328)
        ZIV_SetSeriesColor(chart_of(window), ZIV_GetSeriesByName(chart_of(window), u"North"), 0xFF0000);
    return 0;
}

int main(void) {
    RFInstance* report = rfCompile(definition, NULL, NULL);
    RFWindow window = rfCreateWindow(NULL, NULL, RF_DATA_STORE, 0, 0, 0, 0, 0, NULL, NULL, report);
    if (!window)
        return 1;
    rfSetEventFlags(window, ~0u, ~0u, NULL);
    DS_SetNotifyFunc(report, hear);
    print_chart(chart_of(window));
    rfFree(report);

    BGRGRAPHSETTINGS settings = {.use_defaults = 1, .width = 400, .height = 300, .background = 0xFFFFFF};
    RFGraph own = ZIV_ReCreateGraph(NULL, NULL, &settings);
    /* Each type number goes with the member that is filled beside it: 2 with long_integer, 3 with
       real. */
    RFGraphValue point[2] = {{.value.long_integer = 2026, .type = 2}, {.value.real = 1.5f, .type = 3}};
    ZIV_InsertItemObData(own, ZIV_CreateSeries(own, u"Growth", 0), 0, point, 2);
    print_chart(own);
    return ZIV_DestroyGraph(own);
}
