// What a host has left with a report through the interfaces: instance.states.of<RFHostSettings>().
#pragma once

#include "include/rowframe/interfaces.h"
#include "include/rowframe/web.h"
#include "runtime/host_function.h"

#include <optional>
#include <set>
#include <string>
#include <vector>

struct RFDateNames {
    std::vector<std::u16string> months, shortMonths, days, shortDays; // empty: those of the locale
};

struct RFHostSettings {
    ShrHostFunction<RFResourceCallback> resolveResource;
    ShrHostFunction<RFFunctionCallback> runFunction;
    ShrHostFunction<RFCriteriaCallback> askCriteria;

    // How numbers and dates are written into files and web pages. None: as the report shows them.
    std::optional<std::u16string> outputLocale;
    RFDateNames dateNames;

    // For web pages
    ShrHostFunction<RFWebTextCallback> webTextCallback;
    ShrHostFunction<RFWebImageCallback> webImageCallback;
    std::multiset<int32_t> markedGroupHeaders;

    std::u16string dataSource; // of a data-source object, with its option
    int32_t dataSourceOption = 0;

    bool hasRichTextEditors = true;

    // Only hosts look at these.
    int32_t webPage = 0;
    std::optional<uint32_t> style; // as they stored it
    int32_t value32 = 1;
    bool hasPendingEdit = false;
};
