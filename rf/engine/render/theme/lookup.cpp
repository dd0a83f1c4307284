/*
 * Reads the theme's style for a report into an RFReportStyle. The lookup goes from the theme to a
 * root style, from there to parts for objects, bands and columns, and a style that is switched off
 * ends up as an empty optional, like one that is missing. Controls are read apart from the root
 * style, so they can be flat while the rest keeps its definition. No result is kept here: each
 * call searches the theme again.
 */
#include "rf/engine/render/theme/lookup.h"

#include "platform/draw/desktop_colors.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/rendering_engine.h"
#include "rf/engine/report/instance.h"
#include "runtime/text/pieces.h"
#include "runtime/text/text.h"
#include "runtime/theme.h"

namespace {

using Style = ShrTheme::Style;

constexpr std::u16string_view kUsualStyle = u"report", kControls = u"controls";

// Null on paper and without a theme. Callers must test this before they use the result.
const ShrTheme* themeInForce(const RFInstance& instance) {
    return instance.units.isOnPaper() ? nullptr : rfRendererOf(instance).theme();
}

std::optional<Style> ifEnabled(Style style) {
    return style.isEnabled() ? std::optional(std::move(style)) : std::nullopt;
}

// The first one that the user names and the theme has. The list of a drop-down looks the same under every report.
std::optional<Style> findRootStyle(const RFInstance& instance) {
    const ShrTheme* theme = themeInForce(instance);
    if (!theme)
        return std::nullopt;
    // Without names the loop is skipped and a drop-down goes straight to the usual style.
    std::u16string_view names = instance.isDropDownChild ? u"" : theme->styleNames();
    while (!names.empty()) {
        const std::u16string_view name = ShrTrim(ShrTakePiece(names, u','));
        // For the names "controls, blue" the first is passed over, because that style describes
        // controls and not reports. If blue exists but is switched off, the search ends with
        // nothing; neither a later name nor the usual style steps in.
        if (!ShrEqualsIgnoringCase(name, kControls) && theme->style(name).exists())
            return ifEnabled(theme->style(name));
    }
    return ifEnabled(theme->style(kUsualStyle));
}

// Empty for the presentations that have no style of their own.
std::u16string_view nameOf(RFPresentation presentation) {
    switch (presentation) {
    case RFPresentation::simple:
        return u"tabular";
    case RFPresentation::grid:
        return u"grid";
    case RFPresentation::crosstab:
        return u"crosstab";
    case RFPresentation::tree:
        return u"treeview";
    default:
        return {};
    }
}

bool hasGridStyle(RFPresentation presentation) {
    return presentation == RFPresentation::grid || presentation == RFPresentation::crosstab;
}

// Any border text other than always or never, in upper or lower case, leaves the usual border of
// the kind.
RFObjectStyle readObjectStyle(const Style& style, RFObjectStyle::Border usualBorder) {
    const std::u16string_view border = style.text(u"border");
    return {.text = style.color(u"text"),
            .background = style.color(u"background"),
            .border = ShrEqualsIgnoringCase(border, u"always")  ? RFObjectStyle::Border::always
                      : ShrEqualsIgnoringCase(border, u"never") ? RFObjectStyle::Border::never
                                                                : usualBorder,
            .borderColor = style.color(u"border.color").value_or(kBlack)};
}

// Grids and crosstabs may have their own styles for objects. One that is switched off is not replaced by the style of
// the report.
std::optional<RFObjectStyle> findObjectStyle(const Style& root, RFPresentation presentation, RFObjectKind kind) {
    const std::u16string_view name = kind == RFObjectKind::bitmap ? u"picture" : rfObjectKeyword(kind);
    // The part in the style of the grid wins as soon as it exists, even if it is switched off.
    // Buttons are left out of this and come from the root.
    Style owner = root;
    if (hasGridStyle(presentation) && kind != RFObjectKind::button &&
        root.part(nameOf(presentation)).part(name).exists())
        owner = root.part(nameOf(presentation));
    // Both levels are tested, since an object part can be enabled inside a grid style that is not.
    if (!owner.isEnabled() || !owner.part(name).isEnabled())
        return std::nullopt;
    using Border = RFObjectStyle::Border;
    // A group box has its border unless the style says never.
    return readObjectStyle(owner.part(name), kind == RFObjectKind::groupBox ? Border::always : Border::asDefined);
}

// Filling the style and looking it up with of() both go through this table. A kind without an
// entry here gets no style.
constexpr std::pair<RFObjectKind, std::optional<RFObjectStyle> RFReportStyle::*> kObjectStyles[] = {
    {RFObjectKind::column, &RFReportStyle::column},  {RFObjectKind::compute, &RFReportStyle::compute},
    {RFObjectKind::text, &RFReportStyle::text},      {RFObjectKind::groupBox, &RFReportStyle::groupBox},
    {RFObjectKind::bitmap, &RFReportStyle::picture}, {RFObjectKind::button, &RFReportStyle::button},
    {RFObjectKind::graph, &RFReportStyle::graph},    {RFObjectKind::tableBlob, &RFReportStyle::blob},
    {RFObjectKind::inkPicture, &RFReportStyle::ink}, {RFObjectKind::ole, &RFReportStyle::ole},
};

void readBands(const Style& root, RFPresentation presentation, RFReportStyle& result) {
    if (const std::optional<Style> own = ifEnabled(root.part(nameOf(presentation)))) {
        result.header = own->color(u"header");
        result.detail = own->color(u"detail");
        result.footer = own->color(u"footer");
        result.summary = own->color(u"summary");
        // For other presentations grid stays empty, which is different from a grid with both lines
        // switched on.
        if (hasGridStyle(presentation)) {
            result.headerText = own->color(u"header.text");
            // Lines show unless the style switches them off.
            result.grid = {own->isOn(u"lines.horizontal", true), own->isOn(u"lines.vertical", true),
                           own->color(u"lines")};
        }
    }
    // Header and selection colours come from the style of grids, also for reports without a grid; crosstabs have their
    // own.
    const bool isCrosstab = presentation == RFPresentation::crosstab;
    if (const std::optional<Style> grid =
            ifEnabled(root.part(nameOf(isCrosstab ? presentation : RFPresentation::grid)))) {
        result.bareHeader = grid->color(u"header");
        result.selection = grid->color(u"selection");
        result.selectionText = grid->color(u"selection.text");
    }
}

// The column part and the named part inside it must both be enabled.
std::optional<Style> findColumnPart(const std::optional<Style>& root, std::u16string_view name) {
    return root && root->part(u"column").isEnabled() ? ifEnabled(root->part(u"column").part(name)) : std::nullopt;
}

RFPartPictures readPictures(const std::optional<Style>& style) {
    if (!style)
        return {};
    return {CVPicture::load(style->file(u"picture.on")), CVPicture::load(style->file(u"picture.off")),
            CVPicture::load(style->file(u"picture.other"))};
}

// Colours that the style does not set stay unchanged.
RFControlColors readColors(const std::optional<Style>& style, RFControlColors colors) {
    constexpr std::pair<std::u16string_view, CVColor RFControlColors::*> kKeys[] = {
        {u"face", &RFControlColors::face},   {u"field", &RFControlColors::field},
        {u"frame", &RFControlColors::frame}, {u"accent", &RFControlColors::accent},
        {u"text", &RFControlColors::text},   {u"disabled", &RFControlColors::disabled},
    };
    for (const auto& [key, member] : kKeys)
        colors.*member = (style ? style->color(key) : std::nullopt).value_or(colors.*member);
    return colors;
}

RFControlColors usualColors() {
    using enum CVSystemColor;
    // With desktop colours off, the defaults written in RFControlColors apply.
    if (!CVDesktopColors::areOn())
        return {};
    // Filled by position: face, field, frame, accent, text, disabled. A new order of the fields in
    // RFControlColors needs the same order here, as all have one type and the compiler would not
    // notice.
    return {GetSysColor(buttonFace), GetSysColor(window),     GetSysColor(buttonShadow),
            GetSysColor(highlight),  GetSysColor(buttonText), GetSysColor(grayText)};
}

// Needs a theme in force, which rfThemeGetReportStyle tests before the call.
std::optional<RFCtrlDrawService> findControls(const RFInstance& instance, const std::optional<Style>& root) {
    const std::optional<Style> controls = ifEnabled(themeInForce(instance)->style(kControls));
    if (!controls)
        return std::nullopt;
    // Three layers: the accent of a check box comes from the column's checkbox part, else from the
    // controls style, else from the usual colours.
    const RFControlColors usual = readColors(controls, usualColors());
    return RFCtrlDrawService{
        .pixel = rfZoomedMetric(instance, {1, 1}).width,
        .colors = usual,
        .pushButtons = readColors(root ? ifEnabled(root->part(u"button")) : std::nullopt, usual),
        .checkBoxes = readColors(findColumnPart(root, u"checkbox"), usual),
        .radioButtons = readColors(findColumnPart(root, u"radiobutton"), usual),
    };
}

} // namespace

// The pointer leads into this RFReportStyle and is valid no longer than the style and its optional
// are.
const RFObjectStyle* RFReportStyle::of(RFObjectKind kind) const {
    for (const auto& [candidate, member] : kObjectStyles)
        if (candidate == kind && this->*member)
            return &*(this->*member);
    return nullptr;
}

RFReportStyle rfThemeGetReportStyle(const RFInstance& instance) {
    RFReportStyle result;
    if (!themeInForce(instance))
        return result;
    const std::optional<Style> root = findRootStyle(instance);
    // Comes before the test of root, so that a theme without a report style still changes the
    // controls.
    result.controls = findControls(instance, root);
    if (!root)
        return result;
    for (const auto& [kind, member] : kObjectStyles)
        result.*member = findObjectStyle(*root, instance.presentation, kind);
    readBands(*root, instance.presentation, result);
    result.checkBoxes = readPictures(findColumnPart(root, u"checkbox"));
    result.radioButtons = readPictures(findColumnPart(root, u"radiobutton"));
    if (const std::optional<Style> dropDown = findColumnPart(root, u"dropdown")) {
        result.arrow = CVPicture::load(dropDown->file(u"picture"));
        result.arrowBackground = dropDown->color(u"background");
    }
    return result;
}

bool rfThemeHasReportStyle(const RFInstance& instance) {
    return findRootStyle(instance).has_value();
}

RFThemeColor rfThemeColorFor(const RFProperty& defined, RFThemeColor ofTheme) {
    // A colour that is not defined at all is treated like a constant one. For an expression the
    // result is empty, and the caller keeps the definition's colour.
    return !defined || defined->isConstant() ? ofTheme : std::nullopt;
}

RFThemeColor rfThemeGetBackground(const RFInstance& instance) {
    const std::optional<Style> root = findRootStyle(instance);
    return root ? root->color(u"background") : std::nullopt;
}
