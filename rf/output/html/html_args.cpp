/*
 * Settles the settings of one HTML page as it begins. Switches and numbers come from the report's
 * definition, then the detected browser writes over what concerns script, style sheet and level 4.
 * A browser outside the table keeps what was there before. The steps depend on their order: the
 * table replaces hasStyleSheet as the definition set it, and the last step needs the final
 * generateScript.
 */
#include "rf/output/html/html_args.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <climits>

namespace {

using Browser = RFWebBrowser::Kind;
// With withLayers the script is of level 4, but objects get places only if the definition turns
// netscapeLayers on.
enum class Level4 { no, yes, withLayers };
struct Ability {
    Browser browser;
    int from, to; // versions
    bool script, styleSheet;
    Level4 level4;
};
// Other versions leave it to the definition.
constexpr Ability kAbilities[] = {
    {Browser::msie, 0, 2, false, false, Level4::no},
    {Browser::msie, 3, 3, true, true, Level4::no},
    {Browser::msie, 4, 9, true, true, Level4::yes},
    {Browser::netscape, 1, 3, true, false, Level4::no},
    {Browser::netscape, 4, 4, true, true, Level4::withLayers},
    {Browser::netscape, 5, 9, true, true, Level4::yes},
    {Browser::opera, INT_MIN, INT_MAX, true, false, Level4::no},
};

} // namespace

RFHTMLGenArgs::RFHTMLGenArgs(RFInstance& instance) : RFWebGenArgs(instance), isLive(instance.report->settings.isHtml) {
    const RFHTMLGen& gen = *instance.report->output->htmlGen;
    const RFHTMLTable& table = *instance.report->output->htmlTable;
    if (objectName.empty())
        objectName = u"htmlrf";
    noWrap = rfWebSwitch(instance, table.isNotWrapped, false);
    hasStyleSheet = rfWebSwitch(instance, table.generatesCss, false);
    // A live page takes a border only with gridStyle; otherwise border stays kUnset.
    if (!isLive || gridStyle)
        border = rfInstanceEvalInteger(instance, kFirstRow, table.border, kUnset);
    cellSpacing = rfInstanceEvalInteger(instance, kFirstRow, table.cellSpacing, kUnset);
    cellPadding = rfInstanceEvalInteger(instance, kFirstRow, table.cellPadding, kUnset);
    hasWidth = rfInstanceEvalInteger(instance, kFirstRow, table.width) != kUnset;

    browser = RFWebBrowser::detect(rfInstanceEvalStringProperty(instance, kFirstRow, gen.browser));
    // The ranges of one browser do not overlap, so one row at most applies: version 4 of netscape
    // finds only the one with layers.
    for (const Ability& ability : kAbilities) {
        if (ability.browser != browser.kind || browser.version < ability.from || browser.version > ability.to)
            continue;
        generateScript = ability.script;
        hasStyleSheet = ability.styleSheet;
        scriptLevel4 = ability.level4 != Level4::no;
        isLevel4 = ability.level4 == Level4::yes || (scriptLevel4 && rfWebSwitch(instance, gen.netscapeLayers, false));
    }
    if (browser.kind == Browser::none && rfInstanceEvalStringProperty(instance, kFirstRow, gen.htmlVersion) == u"4.0")
        generateScript = hasStyleSheet = scriptLevel4 = isLevel4 = true;
    if (isLive && !generateScript)
        inputForm = false;
}
