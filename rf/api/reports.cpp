// Exported functions: reports come and go, answer questions and are changed.
#include "rf/api/entry.h"
#include "rf/engine/common/totals/totals.h"
#include "rf/engine/definition/band.h"
#include "rf/engine/definition/compiler.h"
#include "rf/engine/definition/requests.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/render/row_geometry.h"
#include "runtime/text/text.h"

#include <algorithm>

// Exported functions that compile, free, describe and change reports. Those that work on an
// existing report's content hand a fallback result and a lambda to rfWithWindow or rfWithReport. A
// report from rfCompile belongs to the host until rfFree or DS_Destroy. Texts returned by
// rfDescribe and rfModify are new arrays that the host gives back through rfStgFree.
static constexpr size_t kErrorLength = 255;

char16_t* rfNewHostText(std::u16string_view text) {
    char16_t* copy = new char16_t[text.size() + 1];
    std::copy(text.begin(), text.end(), copy);
    copy[text.size()] = u'\0';
    return copy;
}

// Writes the whole buffer, with zeros after the text. A text that fills the capacity gets no
// terminator: with capacity 5, "ab" is followed by three zeros, but "abcde" by none. Callers that
// need a terminator must cut the text first.
void rfCopyToHost(std::u16string_view text, char16_t* buffer, int64_t capacity) {
    if (!buffer || capacity <= 0)
        return;
    const size_t length = std::min(text.size(), size_t(capacity));
    std::copy_n(text.begin(), length, buffer);
    std::fill(buffer + length, buffer + capacity, u'\0');
}

RFInstance* rfCompile(const char16_t* definition, char16_t* error, void* host) {
    std::u16string message;
    RFInstance* report = nullptr;
    try {
        report = rfCompile(rfHostText(definition), message, static_cast<VmContext*>(host)).release();
    } catch (const std::exception&) {
        message = u"Out of memory.";
    }
    if (error && !report) {
        // The cut to 254 characters leaves room for at least one zero. All 255 characters are
        // written, so the host's buffer must have that size; after a success it is left untouched.
        rfCopyToHost(std::u16string_view(message).substr(0, kErrorLength - 1), error, kErrorLength);
    }
    return report;
}

// Returns 1 when the report was destroyed, and 0 for a handle that is not a living report.
int32_t rfFree(RFInstance* report) {
    if (!rfInstanceIsAlive(report))
        return 0;
    rfDestroyReport(*report);
    return 1;
}

RFInstance* rfGetProgram(RFWindow window) {
    return rfControlReport(window);
}

char16_t* rfDescribe(RFWindow window, const char16_t* request) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& rowframe) {
        return rfNewHostText(rfInstanceDescribe(rowframe.instance, rfHostText(request)));
    });
}

char16_t* rfModify(RFWindow window, const char16_t* request) {
    return rfWithWindow<char16_t*>(window, nullptr, [&](RFRowframe& rowframe) -> char16_t* {
        // Null tells the host that there was no error, so only an error text has to be freed.
        const auto error = rfInstanceModify(rowframe.instance, rfHostText(request));
        return error ? rfNewHostText(*error) : nullptr;
    });
}

void rfStgFree(RFWindow, char16_t* text) {
    delete[] text;
}

void DS_Destroy(RFInstance* report) {
    rfFree(report);
}

int16_t RF_User_Prompts_Are_NOT_Allowed(RFInstance* report) {
    return rfWithReport<int16_t>(
        report, 0, [](RFRowframe& rowframe) { return rowframe.instance.isQuiet || rowframe.instance.isDataStore; });
}

int16_t rfPosition(RFWindow window, const char16_t* object, const char16_t* band, int16_t toFront) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [&](RFRowframe& rowframe) -> int {
        RFGob* moved = rowframe.FindObjectByName(ShrLower(rfHostText(object)));
        // An object is not moved while a pass over the rows is running.
        if (!moved || !moved->band || rowframe.instance.columns->rows().isInPass())
            return RF_UNKNOWN;
        RFModifyContext context(rowframe.instance, rfHostText(band));
        RFBand* target = rfSyntaxParseBandRef(context);
        // Without a valid band the object stays in its own band and changes only its place in the
        // order there.
        if (!target)
            target = moved->band;
        // Ownership passes from the old band to the target, which has to be settled before this
        // step because it may come from moved->band. From here on, object means the unlinked
        // object and not the name.
        std::unique_ptr<RFGob> object = moved->band->UnlinkGob(*moved);
        if (toFront)
            target->AppendGob(std::move(object));
        else
            target->PrependGob(std::move(object));
        // Set by hand, because the object was moved directly between the bands.
        context.effects = {RFModifyEffect::relayout, RFModifyEffect::gridRebuild, RFModifyEffect::labels};
        rfModifyRefresh(context);
        return 0;
    });
}

int16_t rfGroupCalc(RFWindow window) {
    return rfWithWindow<int16_t>(window, RF_UNKNOWN, [](RFRowframe& rowframe) -> int {
        RFInstance& instance = rowframe.instance;
        if (instance.presentation == RFPresentation::richText)
            return RF_UNKNOWN;
        if (rowframe.groups.empty())
            return 0;
        instance.totals->markStale();
        instance.totals->rebuildGroups(RFTotals::GroupOrder::sort);
        instance.isLayoutStale = true;
        // With redraw off the groups are already rebuilt, but the layout, the scroll position and
        // the repaint wait; isLayoutStale records that.
        if (instance.isRedrawOff)
            return 0;
        rowframe.Relayout(true);
        // The top position must be set before the visible rows are computed from the view.
        instance.view.scrollY = 0;
        rfInstanceComputeVisibleRows(instance);
        instance.renderer->InvalidateAll();
        return 0;
    });
}
