/*
 * Evaluates the settings of a report's web page into plain values, and keeps what the report has
 * to remember from page to page. The constructor of RFWebGenArgs reads the properties for the
 * first row, in an order that matters, since later values use earlier ones. RFWebGenState::of
 * gives the state kept with the instance, which also follows changes of its rows. Beside it, one
 * table for the whole process, under a mutex, notes by generation whether a page was saved.
 * Browser detection and the page step are worked out here too.
 */
#include "rf/output/web/web_args.h"

#include "include/rowframe/web.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/columns/tab_order.h"
#include "rf/engine/report/above/row_digest.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/changes/receipts.h"
#include "rf/engine/rows/operations/row_changes.h"
#include "rf/output/web/markup.h"
#include "rf/output/web/posts/known_pages.h"
#include "runtime/settings.h"
#include "runtime/value/number_text.h"

#include <algorithm>
#include <random>

namespace {

struct FollowingState final : RFRowDigest {
    void rowsChanged(const RFRowsEvent& event) override {
        // Once the rows are replaced, the old position means nothing, so the next page starts at
        // the top. Other changes leave it alone.
        if (event.change == RFRowsChange::replaced)
            page.firstRow = 0;
    }
    RFWebGenState page;
};

struct KeptState {
    explicit KeptState(RFInstance& instance) { instance.states.of<RFRowDigests>().add(state); }
    // Initialized before the constructor's body runs, so the digests are given a finished object.
    // It is shared because they and this struct both refer to it.
    const std::shared_ptr<FollowingState> state = std::make_shared<FollowingState>();
};

// Reports on different threads use this one table, so each access to areSaved takes the mutex
// first.
struct Pages {
    std::mutex mutex;
    RFNewest<int32_t, bool, 100'000> areSaved; // by their generations
};
Pages& pagesOfProcess() {
    static Pages pages;
    return pages;
}

int numberBehind(std::u16string_view text, size_t position) {
    // substr() throws for a position behind the end, which a text that stops right after the
    // searched word would give; the limit makes that an empty text instead.
    return rfReadLeadingInteger(text.substr(std::min(position, text.size())));
}

int pageSizeOf(RFInstance& instance) {
    // A negative size counts as 0, which means all rows on one page.
    return std::max(rfInstanceEvalInteger(instance, kFirstRow, instance.report->output->htmlGen->pageSize), 0);
}

} // namespace

RFWebGenState& RFWebGenState::of(RFInstance& instance) {
    return instance.states.of<KeptState>(instance).state->page;
}

void RFWebGenState::renewGeneration(RFInstance& instance) {
    std::random_device device;
    // Starting at 1 leaves 0 to the state that has had no generation yet.
    const int32_t generation = std::uniform_int_distribution<int32_t>(1, INT32_MAX)(device);
    of(instance).generation = generation;
    RFKnownPages::of(instance).add(generation);
    const std::scoped_lock lock(pagesOfProcess().mutex);
    // The entry has to exist with false: isSurelyUnsaved tells a page known to be unsaved from one
    // that it does not know.
    pagesOfProcess().areSaved.open(generation) = false;
}

bool RFWebGenState::isSurelyUnsaved(int32_t generation) {
    const std::scoped_lock lock(pagesOfProcess().mutex);
    const bool* const isSaved = pagesOfProcess().areSaved.find(generation);
    // A generation without an entry, made elsewhere or forgotten, gives false, because nothing is
    // sure about it.
    return isSaved && !*isSaved;
}

void RFWebGenState::noteSaved(int32_t generation) {
    const std::scoped_lock lock(pagesOfProcess().mutex);
    pagesOfProcess().areSaved.open(generation) = true;
}

RFWebBrowser RFWebBrowser::detect(std::u16string_view text) {
    constexpr std::u16string_view kCompatible = u"(compatible;";
    const size_t open = text.find(u'(');
    if (!text.starts_with(u"Mozilla") || open == text.npos)
        return {};
    if (text.substr(open).starts_with(kCompatible)) {
        // The 1 skips the blank behind the semicolon. "Mozilla/4.0 (compatible; MSIE 6.0)" leaves
        // "MSIE 6.0)".
        const std::u16string_view real = text.substr(std::min(open + kCompatible.size() + 1, text.size()));
        // Opera has to be looked for before MSIE, since it can name itself behind an MSIE that it
        // pretends to be. std::size() counts the closing null of the literal, which here steps
        // over the one character between name and number: "Opera 8" is read from "8".
        if (const size_t opera = real.find(u"Opera"); opera != real.npos)
            return {Kind::opera, numberBehind(real, opera + std::size(u"Opera"))};
        return real.starts_with(u"MSIE") ? RFWebBrowser{Kind::msie, numberBehind(real, std::size(u"MSIE"))}
                                         : RFWebBrowser{};
    }
    if (const int version = numberBehind(text, std::size(u"Mozilla")); version <= 4)
        return {Kind::netscape, version};
    // Without "Netscape" the inner find() gives npos, and so does the outer one, which makes the
    // version 6. "Netscape/7.1" gives 7.
    const size_t slash = text.find(u'/', text.find(u"Netscape"));
    return {Kind::netscape, slash == text.npos ? 6 : numberBehind(text, slash + 1)};
}

bool rfWebSwitch(RFInstance& instance, const RFProperty& setting, bool otherwise) {
    return setting ? rfInstanceEvalBooleanProperty(instance, kFirstRow, setting) : otherwise;
}

int rfWebPageStep(RFInstance& instance) {
    // Calculated in 64 bits, as the product can exceed an int. 20 lines with 3 rows each make 60
    // rows; a label sheet makes 3, one detail whatever the page size; 0 lines stay 0. The limit of
    // half the int range leaves room to add a first row to the step.
    const int64_t lines = pageSizeOf(instance), perLine = std::max(instance.rowsPerDetail, 1);
    const bool isSheet = instance.presentation == RFPresentation::label && perLine > 1;
    return int(std::min<int64_t>((isSheet ? std::min<int64_t>(lines, 1) : lines) * perLine, INT32_MAX / 2));
}

bool rfWebEngineSwitch(std::u16string_view name, bool otherwise) {
    return ShrProfileIsOn(u"DataStore Behavior", name, otherwise);
}

RFWebGenArgs::RFWebGenArgs(RFInstance& instance)
    : RFHtmlGenRuntimeOptions(instance.report->output->htmlGen->runtime), instance(&instance) {
    const RFHTMLGen& gen = *instance.report->output->htmlGen;
    const auto text = [&](const RFProperty& setting) {
        return std::u16string(rfInstanceEvalStringProperty(instance, kFirstRow, setting));
    };
    // Has to be set before the script files, because ResolveResourcePath puts it before their
    // names.
    resourceBase = text(gen.resourceBase);
    // In the order of RFScriptFile, whose values index this array.
    scriptFiles = {text(gen.commonJSFile), text(gen.dateJSFile), text(gen.numberJSFile), text(gen.stringJSFile),
                   text(gen.userJSFile)};
    for (std::u16string& file : scriptFiles)
        if (!file.empty())
            file = ResolveResourcePath(file);
    if (const std::u16string name = text(gen.objectName); !name.empty())
        objectName = rfScriptVariable(name);
    if (!masterObjectName.empty())
        masterObjectName = rfScriptVariable(masterObjectName);
    if (treeViewMinusIconUrl.empty())
        treeViewMinusIconUrl = u"./fn1498minusxp.bmp";
    if (treeViewPlusIconUrl.empty())
        treeViewPlusIconUrl = u"./fn1499plusxp.bmp";
    const auto* host = instance.states.find<RFHostSettings>();
    hasResourceCallback = host && host->resolveResource;

    const bool isPreview = instance.units.isPreview;
    // A form needs at least one column among the tab stops; other objects there are not enough.
    // hasLayout() reads the instance, which the initializer list has already set, and renderGraph
    // of the base class.
    inputForm = !isPreview && !displayOnly && hasLayout() &&
                std::ranges::any_of(rfTabStops(*instance.report),
                                    [](const RFGob* stop) { return stop->kind == RFObjectKind::column; });
    gridStyle = rfIsGrid(instance.presentation);
    treeView = instance.presentation == RFPresentation::tree || instance.presentation == RFPresentation::treeGrid;
    const RFRowIndicator& indicator = instance.view.rowIndicator;
    rowFocusIndicator = !isPreview && (indicator.kind == RFRowIndicator::Kind::frame || indicator.picture);
    // The user's settings can only turn this on: a report that has it already keeps it.
    dynamicEventHook |= rfWebEngineSwitch(u"HTMLDynamicEventHook");

    generateScript = rfWebSwitch(instance, gen.generateJavaScript, true);
    dropDownFrames = rfWebSwitch(instance, gen.generateDDRFFrames, true);
    clientEvents = rfWebSwitch(instance, gen.clientEvents, true);
    clientValidation = rfWebSwitch(instance, gen.clientValidation, true);
    clientFormatting = rfWebSwitch(instance, gen.clientFormatting, true);
    clientComputedFields = rfWebSwitch(instance, gen.clientComputedFields, true);
    clientScriptable = rfWebSwitch(instance, gen.clientScriptable, false);
    encodeSelfLinkArgs = rfWebSwitch(instance, gen.encodeSelfLinkArgs, true);
    pagingMethod = gen.paging;
    pageSize = pageSizeOf(instance);
    tabIndexBase = rfInstanceEvalInteger(instance, kFirstRow, gen.tabIndexBase);
}

bool RFWebGenArgs::hasLayout() const {
    using enum RFPresentation;
    const RFPresentation style = instance->presentation;
    return style != ole && style != richText && (style != graph || renderGraph);
}

bool RFWebGenArgs::hasListener() const {
    // Arguments made by the default constructor belong to no report and have no instance.
    const auto* host = instance ? instance->states.find<RFHostSettings>() : nullptr;
    return host && host->webTextCallback;
}

void RFWebGenArgs::tellHost(int32_t kind, std::u16string_view text) const {
    if (!hasListener())
        return;
    // The view need not end in a null, so the callback gets a copy that does. The report may have
    // ended during the call, hence the check right after it.
    instance->states.find<RFHostSettings>()->webTextCallback(nullptr, kind, std::u16string(text).c_str());
    instance->stopIfEnded();
}

std::u16string RFWebGenArgs::ResolveResourcePath(std::u16string_view address) const {
    // "//" anywhere in the address leaves it as it is. Otherwise "res" and "a.js" give "res/a.js",
    // and so do "res/" and "a.js".
    if (resourceBase.empty() || address.find(u"//") != address.npos)
        return std::u16string(address);
    const bool hasSlash = resourceBase.ends_with(u'/') || address.starts_with(u'/');
    return resourceBase + (hasSlash ? u"" : u"/") + std::u16string(address);
}

std::u16string RFWebGenArgs::ResolveResourceName(std::u16string_view name) const {
    std::u16string address = hasResourceCallback ? instance->report->ResolveResourceName(name) : std::u16string(name);
    // Done to the callback's answer as well as to the plain name, since an address in a page wants
    // forward slashes.
    std::ranges::replace(address, u'\\', u'/');
    return address;
}
