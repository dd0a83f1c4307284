// Whatever a browser posts, no protected value changes, no list gets a value that it lacks, no row loses the key it was
// retrieved with, none comes or goes without a button for it, and the next page can be made. The first line of the
// input is the action.
#include "rf/api/assembly.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests/requests.h"
#include "rf/engine/query/query_mode.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/html/html_pages.h"
#include "rf/output/web/posts/web_actions.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

// Compiles a small editable page, performs the posted action on it and then checks the rows
// against what the page lets a browser do. The definition and the checks depend on each other: pay
// is 7 in each row of data and protected, the keys are 1, 2 and 3, and kind offers only A and P.
// Changing one of these means changing its check below.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    std::u16string error;
    const auto instance = rfCompile(rfExtensions(), uR"x(release 25; rowframe(htmlrf=yes) detail(height=80)
        table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(9) update=yes name=s dbname="s")
              column=(type=date update=yes name=d dbname="d") column=(type=long update=yes name=pay dbname="pay")
              column=(type=char(9) update=yes name=kind dbname="kind" values="Adult~tA/Pupil~tP/")
              retrieve="select id, s, d, pay, kind from t" update="t")
        column(band=detail id=1 tabsequence=5 x="0" y="0" width="90" height="70")
        column(band=detail id=2 tabsequence=10 x="100" y="0" width="90" height="70")
        column(band=detail id=3 tabsequence=20 x="200" y="0" width="90" height="70")
        column(band=detail id=4 tabsequence=30 protect="1" x="300" y="0" width="90" height="70")
        column(band=detail id=5 tabsequence=40 ddlb.allowedit=no x="600" y="0" width="90" height="70")
        button(band=detail name=remove action="10" x="400" y="0" width="90" height="70")
        button(band=detail name=add action="11" x="500" y="0" width="90" height="70")
        htmlgen(pageSize="2" browser="Mozilla/5.0 (X11)") data(1, "a", 2024-01-31, 7, "A", 2, "b", null, 7, "P", 3, null, null, 7, null))x",
                                    error);
    if (!instance)
        std::abort();
    instance->isDataStore = instance->isQuiet = true;
    instance->report->InitRuntime();
    // Inputs of odd length keep the two buttons. For even ones their actions are set to 0, and
    // then no row may be added or deleted.
    const bool hasButtons = size % 2;
    if (!hasButtons)
        rfInstanceModify(*instance, u"remove.action=0 add.action=0");

    const std::u16string text = fuzzText(data, std::min<size_t>(size, 4000));
    // Without a line break find gives npos, and the whole text is the action with an empty post.
    // Otherwise the post starts with the break itself: "a\nb" splits into "a" and "\nb".
    const size_t end = std::min(text.find(u'\n'), text.size());
    rfPerformWebAction(*instance->report, text.substr(0, end), text.substr(end));
    if (rfGenerateHTMLPage(*instance->report).empty())
        std::abort();

    const RFDataRows dataRows(*instance);
    const RFDataBuffer& rows = instance->columns->primary;
    // The definition brings three rows, so more than three means that one was added without a
    // button.
    if (!hasButtons && (rows.rowCount() > 3 || instance->columns->deleted.rowCount() > 0)) // a retrieve may find none
        std::abort();
    for (int row = 0; row < rows.rowCount(); ++row) {
        const bool isNew = rows.row(row).isNew();
        const RFValueView pay = rows.item(row, 4);
        // The keys in data count up from 1 in step with the row ids, so the two can be compared
        // directly. A new row has no retrieved key and is left out.
        if (!isNew && rows.item(row, 1, true).asNumber() != rows.row(row).id)
            std::abort();
        // A row added by the action must still have null in pay, since the post may not fill a
        // protected column either.
        if (isNew ? !pay.isNull() : pay.asNumber() != 7)
            std::abort();
        // Null is allowed because the third row starts with it.
        const RFValueView kind = rows.item(row, 5);
        if (!kind.isNull() && kind.text != u"A" && kind.text != u"P")
            std::abort();
    }
    return 0;
}
