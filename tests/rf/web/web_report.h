// A report without a window, asked for pages and given actions as a host would.
#pragma once

#include "include/rowframe/web.h"
#include "rf/api/assembly.h"
#include "rf/api/entry.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/output/web/page_context.h"
#include "runtime/text/text.h"

#include <gmock/gmock.h>

struct WebReport {
    // Throws with the compiler's message when nothing could be built, so no object with a null
    // instance comes out of here. The request runs last, on a report whose runtime is up; the
    // default empty one goes through modify too and has to be accepted.
    explicit WebReport(std::string_view definition, std::string_view request = {}) {
        std::u16string error;
        instance = rfCompile(rfExtensions(), ShrFromUtf8(definition), error);
        if (!instance)
            throw std::runtime_error(ShrToUtf8(error));
        instance->isDataStore = true;
        instance->report->InitRuntime();
        modify(request);
    }

    void modify(std::string_view request) {
        // A result that tests true means failure. It is recorded together with the request, and
        // the test runs on.
        EXPECT_FALSE(rfInstanceModify(*instance, ShrFromUtf8(request))) << request;
    }
    std::string ask(std::string_view request) { return ShrToUtf8(rfInstanceDescribe(*instance, ShrFromUtf8(request))); }
    std::string page() { return ask("rowframe.data.html"); }
    // The converted strings are temporaries that live until the call returns, so the pointers are
    // valid no longer than that.
    int64_t post(std::string_view action, std::string_view context) {
        return rfSetHTMLAction(rfHandleOf(*instance), ShrFromUtf8(action).c_str(), ShrFromUtf8(context).c_str());
    }
    // As its page carries it.
    std::string context() {
        RFMarkup context;
        RFWebGenArgs args(*instance);
        args.objectName = u"htmlrf";
        rfAppendPageContext(context, args);
        return ShrToUtf8(context.view());
    }
    // "1,Ann|2,Bob"
    std::string rows() {
        std::string text = ask("rowframe.data");
        // Carriage returns go first, so that a "\r\n" between rows leaves a single bar. A value
        // that holds a comma or a bar itself cannot be told from two.
        std::erase(text, '\r');
        std::ranges::replace(text, '\t', ',');
        std::ranges::replace(text, '\n', '|');
        // One closing bar is dropped, so a final line break does not look like another row, and no
        // rows give an empty text.
        return text.ends_with('|') ? text.substr(0, text.size() - 1) : text;
    }

    // Sole owner: a report can be moved or assigned anew, but not copied.
    std::unique_ptr<RFInstance> instance;
};

// The third column is closed in a row named "shut"; the fourth is not shown.
inline constexpr char kPeople[] = R"x(release 25; rowframe(units=1 htmlrf=yes) header(height=20) detail(height=20)
    table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(8) update=yes name=name dbname="name")
          column=(type=long update=yes name=pay dbname="pay" initial="5") column=(type=long update=yes name=rank dbname="rank")
          retrieve="select * from people" update="people")
    text(band=header name=title text="People" x="0" y="0" width="90" height="18")
    column(band=detail id=1 x="0" y="0" width="90" height="18")
    column(band=detail id=2 tabsequence=10 x="100" y="0" width="90" height="18")
    column(band=detail id=3 tabsequence=20 protect="0	if(name = 'shut', 1, 0)" x="200" y="0" width="90" height="18")
    data(1, "Ann", 10, 1, 2, "shut", 20, 1, 3, "Cy", 30, 1))x";
