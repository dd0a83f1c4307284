/*
 * Builds the table through which the attributes of RFHTMLGen are read, asked for and written. Each
 * entry ties a name to a member, and a codec or kind tells how its value is treated. Members of
 * RFHTMLGen itself are joined by own, those inside selfLink and runtime by group, which names the
 * member to go through. The runtime entries carry marks that keep them out of definitions, since a
 * host sets them on a running report.
 */
#include "rf/engine/definition/output/html_gen.h"

#include "rf/engine/objects/html_link.h"

namespace {

using Gen = RFHTMLGen;
using Runtime = RFHtmlGenRuntimeOptions;

// The name is in lower case and the spelling has the capitals; apart from case the two are the
// same word.
template <auto Member>
constexpr RFAttribute yesNoProperty(std::u16string_view name, std::u16string_view spelling) {
    return property<Member>(name, RFExprKind::boolean).spelled(spelling);
}

template <auto Member>
constexpr RFAttribute textProperty(std::u16string_view name, std::u16string_view spelling) {
    return property<Member>(name, RFExprKind::text).spelled(spelling);
}

// The numbers must match RFHtmlPaging, since the codec stores them straight into that member. The
// "!" does not matter when a request is compared, but a description gives it back: a quoted
// "callback" stores 1 and is answered as "Callback!".
constexpr RFKeyword kPaging[] = {{u"PostBack!", 0}, {u"Callback!", 1}, {u"XMLClientSide!", 2}};

// The names run alphabetically through kBeforeLink, kLink and kBehindLink, so a new attribute
// belongs in the list where its name falls.
constexpr RFAttribute kBeforeLink[] = {
    property<&Gen::browser>(u"browser", RFExprKind::text).takesNoExpression(),
    yesNoProperty<&Gen::clientComputedFields>(u"clientcomputedfields", u"clientComputedFields"),
    yesNoProperty<&Gen::clientEvents>(u"clientevents", u"clientEvents"),
    yesNoProperty<&Gen::clientFormatting>(u"clientformatting", u"clientFormatting"),
    yesNoProperty<&Gen::clientScriptable>(u"clientscriptable", u"clientScriptable"),
    yesNoProperty<&Gen::clientValidation>(u"clientvalidation", u"clientValidation"),
    textProperty<&Gen::commonJSFile>(u"commonjsfile", u"commonJSFile"),
    textProperty<&Gen::dateJSFile>(u"datejsfile", u"dateJSFile"),
    yesNoProperty<&Gen::encodeSelfLinkArgs>(u"encodeselflinkargs", u"encodeSelfLinkArgs"),
    yesNoProperty<&Gen::firstOnPage>(u"firstonpage", u"firstOnPage"),
    yesNoProperty<&Gen::generateDDRFFrames>(u"generateddrfframes", u"generateDDRFFrames"),
    yesNoProperty<&Gen::generateJavaScript>(u"generatejavascript", u"generateJavaScript"),
    textProperty<&Gen::htmlVersion>(u"htmlversion", u"htmlVersion"),
    yesNoProperty<&Gen::netscapeLayers>(u"netscapelayers", u"netscapeLayers"),
    textProperty<&Gen::numberJSFile>(u"numberjsfile", u"numberJSFile"),
    textProperty<&Gen::objectName>(u"objectname", u"objectName"),
    property<&Gen::pageSize>(u"pagesize").spelled(u"pageSize"),
    enumeration<&Gen::paging>(u"pagingmethod", kPaging).spelled(u"pagingMethod"),
    textProperty<&Gen::resourceBase>(u"resourcebase", u"resourceBase"),
};

// These entries work on an RFHtmlLink, not on an RFHTMLGen, so they can only enter the table
// through a group that leads to selfLink.
constexpr RFAttribute kLink[] = {
    textProperty<&RFHtmlLink::link>(u"selflink", u"selfLink"),
    custom(u"selflinkargs", rfHtmlLinkArguments).spelled(u"selfLinkArgs"),
};

// Members of RFHTMLGen again. They stand apart from kBeforeLink only because the two link
// attributes come between "resourcebase" and "stringjsfile".
constexpr RFAttribute kBehindLink[] = {
    textProperty<&Gen::stringJSFile>(u"stringjsfile", u"stringJSFile"),
    property<&Gen::tabIndexBase>(u"tabindexbase").spelled(u"tabIndexBase"),
    textProperty<&Gen::userJSFile>(u"userjsfile", u"userJSFile"),
};

template <auto Member>
constexpr RFAttribute runtimeSwitch(std::u16string_view name) {
    // Such a switch is reached by a request, while a definition neither contains it nor gets it
    // when it is written. Unlike runtimeText, this does not ask for bad values to be ignored.
    return yesNo<Member>(name).notInStatement().unwritten().unlisted();
}

// A request without a text leaves the old one.
template <auto Member>
constexpr RFAttribute runtimeText(std::u16string_view name) {
    return text<Member>(name).notInStatement().unwritten().unlisted().ignoresBadValues();
}

// The entry for "fourglweb" is written out because runtimeSwitch would also make it unlisted.
// Three entries add notDescribable, the one for bands of zero height and the two icon addresses: a
// host can set them but not ask for them.
constexpr RFAttribute kRuntime[] = {
    yesNo<&Runtime::fourGLWeb>(u"fourglweb").notInStatement().unwritten(),
    runtimeSwitch<&Runtime::disableDataContext>(u"disabledatacontext"),
    runtimeSwitch<&Runtime::disableRowSelectedState>(u"disablerowselectedstate"),
    runtimeSwitch<&Runtime::controlDisable>(u"controldisable"),
    runtimeSwitch<&Runtime::displayOnly>(u"displayonly"),
    runtimeSwitch<&Runtime::renderBackground>(u"renderbackground"),
    runtimeSwitch<&Runtime::renderForeground>(u"renderforeground"),
    runtimeSwitch<&Runtime::renderGraph>(u"rendergraph"),
    runtimeSwitch<&Runtime::renderGobsInZeroHeightBand>(u"rendergobsinzeroheightband").notDescribable(),
    runtimeSwitch<&Runtime::queryModeRendering>(u"querymoderendering"),
    runtimeSwitch<&Runtime::shareDataRendering>(u"sharedatarendering"),
    runtimeSwitch<&Runtime::shareDataRenderingAsSlave>(u"sharedatarenderingasslave"),
    runtimeSwitch<&Runtime::cvNetButtonRendering>(u"cvnetbuttonrendering"),
    runtimeSwitch<&Runtime::cvNetReadOnlyEvents>(u"cvnetreadonlyevents"),
    runtimeSwitch<&Runtime::standardCompliant>(u"standardcompliant"),
    runtimeSwitch<&Runtime::clientCallbackable>(u"clientcallbackable"),
    runtimeSwitch<&Runtime::pageCallbackRendering>(u"pagecallbackrendering"),
    runtimeSwitch<&Runtime::highlightText>(u"highlighttext"),
    runtimeSwitch<&Runtime::suppressEditEditFormat>(u"suppressediteditformat"),
    runtimeSwitch<&Runtime::suppressDynamicOptions>(u"suppressdynamicoptions"),
    runtimeSwitch<&Runtime::dynamicEventHook>(u"dynamiceventhook"),
    runtimeSwitch<&Runtime::doubleClickedEvent>(u"doubleclickedevent"),
    runtimeSwitch<&Runtime::rButtonDownEvent>(u"rbuttondownevent"),
    runtimeSwitch<&Runtime::controlsAsCvStyle>(u"controlsascvstyle"),
    runtimeSwitch<&Runtime::scriptCallbackDDRF>(u"scriptcallbackddrf"),
    runtimeText<&Runtime::masterObjectName>(u"masterobjectname"),
    runtimeText<&Runtime::exemptedScriptCallbackDDRF>(u"exemptedscriptcallbackddrf"),
    runtimeText<&Runtime::treeViewMinusIconUrl>(u"treeviewminusiconurl").notDescribable(),
    runtimeText<&Runtime::treeViewPlusIconUrl>(u"treeviewplusiconurl").notDescribable(),
};

} // namespace

// The table is built at the first call and then shared by all RFHTMLGen objects. That works
// because it holds no values, only the way to each member; the object itself is passed in with
// every describe, modify, parse or write. The order of the four parts keeps the link attributes at
// their alphabetical place and puts the runtime ones last.
const RFAttributeTable& RFHTMLGen::attributes() const {
    static const RFAttributeTable table({
        own<RFHTMLGen>(kBeforeLink),
        group<&RFHTMLGen::selfLink>(kLink).listedAt(0),
        own<RFHTMLGen>(kBehindLink),
        group<&RFHTMLGen::runtime>(kRuntime).listedAt(0),
    });
    return table;
}
