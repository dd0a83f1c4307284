// Stands in for the modules of a development environment that bring help, display formats and source control. Its host
// context is a record, through which it reaches the library and tells what it was asked.
#include "tests/chart_module/page_modules.h"

#include "include/rowframe/graph_pages.h"

#include <initializer_list>

#pragma GCC visibility push(default)
extern "C" {

int32_t CV_HelpForDialogEx(PageHost* host, int32_t topic) {
    return host->helpTopic = topic;
}

void shFormatLoad(RFWindow, PageHost* host, void*, void*, const char16_t*, RFWindow list, int32_t kind) {
    for (const char16_t* format : {u"[General]", kind == 'Q' ? u"0.0 \"t\"" : u"@@@"})
        host->send(list, ZIV_LIST_ADD, 0, reinterpret_cast<int64_t>(format));
}

const char16_t* shFormatDlg(RFWindow, PageHost*, void*, void*, const char16_t*, const char16_t*, int32_t kind) {
    return kind == 'Q' ? u"0.000" : nullptr;
}

int32_t exportedObjects = 0;

int32_t IsGetSourceControlValid() {
    return 1;
}

int32_t IsObjectFileExported(const char16_t*, const char16_t* entry, int32_t) {
    return entry[0] == u'k'; // it keeps those already
}

int32_t ExportObjectFile(const char16_t* library, const char16_t*, int32_t isReport) {
    return exportedObjects += library && isReport == 1;
}
}
#pragma GCC visibility pop
