/*
 * Counts and saves the changes in reports that are nested in a report's rows, at any depth. Both
 * functions hand a visitor to forEachNested, which walks the tree and calls it for each nested
 * instance. One adds up the changes, the other saves them and gathers the refusals.
 */
#include "app/rows/nested_changes.h"

#include "app/events.h"
#include "app/text.h"

#include <rowframe/interfaces.h>

#include <functional>

namespace {

using Visit = std::function<void(RFInstance*, RFWindow, const std::string& object)>;

void forEachNested(RFInstance* instance, RFWindow window, const Visit& visit) {
    ICV_RF_ExternalFunctions* const tools = CreateExternalFunctions();
    for (const std::string& object : split(answerTo(window, "rowframe.visualobjects"), '\t')) {
        if (answerTo(window, object + ".type") != "report")
            continue;
        // Those of rows that are filtered out count, too.
        const std::string filter = rfRowCount(window, RF_FILTERED) > 0 ? answerTo(window, "rowframe.table.filter") : "";
        // Without its filter the loop below, which runs over the primary rows, can reach the
        // hidden ones too. The filter is read beforehand because it is put back after the loop.
        if (!filter.empty())
            rfSetFilter(window, u"");
        // The same variable is passed for row after row and released once behind the loop, so a
        // visitor must not keep the instance.
        RFInstance* nested = nullptr;
        for (int row = 1; row <= rfRowCount(window, RF_PRIMARY); row++) {
            RFWindow nestedWindow = 0;
            tools->slots->AcquireNestedInstance(tools, instance, toUtf16(object).c_str(), row, &nested, &nestedWindow);
            if (!nested)
                break;
            visit(nested, nestedWindow, object);
            forEachNested(nested, nestedWindow, visit);
        }
        if (nested)
            tools->slots->ReleaseNestedInstance(tools, nullptr, nested, 0);
        if (!filter.empty())
            rfSetFilter(window, toUtf16(filter).c_str());
    }
    tools->slots->Release(tools);
}

} // namespace

int64_t nestedChangeCount(const Report& report) {
    int64_t count = 0;
    const Visit visit = [&](RFInstance*, RFWindow nested, const std::string&) { count += changeCountOf(nested); };
    forEachNested(report.instance(), report.window(), visit);
    return count;
}

std::string saveNestedChanges(const Report& report) {
    std::string refusal;
    const Visit visit = [&](RFInstance* instance, RFWindow nested, const std::string& object) {
        if (changeCountOf(nested) == 0)
            return;
        listenTo(instance);
        const bool isSaved = rfUpdate(nested) >= 0;
        const std::string reason = toUtf8(rfGetFailure());
        // Success alone is not enough: a reason that comes with it is reported as well.
        if (isSaved && reason.empty()) // or else a row that cannot be deleted has come back
            return;
        constexpr std::string_view kOfThisReport = " Nothing was saved."; // others may be saved all the same
        // The refusals are joined by blanks, each behind its object's name: "list: Value missing.
        // Nothing was saved." ends as "list: Value missing."
        refusal += (refusal.empty() ? "" : " ") + object + ": " + reason;
        if (refusal.ends_with(kOfThisReport))
            refusal.resize(refusal.size() - kOfThisReport.size());
    };
    forEachNested(report.instance(), report.window(), visit);
    return refusal;
}
