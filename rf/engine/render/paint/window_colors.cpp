/*
 * Decides whether a report may take the colours of the desktop, and hands the answer to the base
 * class when the object is built. Two functions call each other: one takes a report and asks the
 * other about its objects, which goes back to the first for a nested report. What travels down is
 * the ground, the colour that lies below, replaced at each level that has a background of its own.
 * One object that mixes system and fixed colours settles the answer for the whole report.
 */
#include "rf/engine/render/paint/window_colors.h"

#include "rf/engine/objects/kinds/shapes.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint/items/added_object.h"
#include "rf/engine/render/theme/lookup.h"
#include "rf/engine/report/colors.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

namespace {

constexpr int kHollow = 7; // of brushes

// The colour below the objects of a band or object: its own background, or else what is below it.
uint32_t groundUnder(const RFBackground& background, uint32_t below) {
    const uint32_t own = background.color ? uint32_t(rfDesignedValue(background.color)) : kNoColor;
    // Reads as (no colour or see-through) ? below : own. A colour that is not set counts as no
    // colour.
    return own & kNoColor || rfDesignedValue(background.mode) == kSeeThrough ? below : own;
}

bool isOfSystem(const RFProperty& color) {
    return !color || rfIsSystemColor(uint32_t(rfDesignedValue(color)));
}

bool suitsAnyDesktop(const RFInstance& instance, uint32_t below);

bool suitsAnyDesktop(const RFInstance& instance, const RFGob& object, uint32_t reportGround) {
    const uint32_t below = groundUnder(object.band->background, reportGround);
    if (object.kind == RFObjectKind::report) {
        const RFInstance* child = static_cast<const RFReportGob&>(object).loadedChild();
        return !child || suitsAnyDesktop(*child, below);
    }
    const bool isButton = object.kind == RFObjectKind::button;
    if (isButton && rfThemeGetReportStyle(instance).controls)
        return true; // the theme sets both colours of a button
    // Texts of other objects may be in front of the shape.
    if (const auto* shape = dynamic_cast<const RFShapeGob*>(&object))
        return !shape->brush.hatch || rfDesignedValue(shape->brush.hatch) >= kHollow || isOfSystem(shape->brush.color);
    if (const auto* added = dynamic_cast<const RFAddedGob*>(&object))
        return added->suitsAnyDesktop(below);
    const auto* lettered = dynamic_cast<const RFLetteredGob*>(&object);
    if (!lettered)
        return true;
    // Both of the system or both fixed: fixed black on fixed white passes, but a system text
    // colour on fixed white fails, as it may be light too.
    return isOfSystem(lettered->color) ==
           rfIsSystemColor(groundUnder(lettered->background, isButton ? kButtonFaceColor : below));
}

bool suitsAnyDesktop(const RFInstance& instance, uint32_t below) {
    const uint32_t own = uint32_t(instance.report->settings.background.color);
    const uint32_t ground = own & kNoColor ? below : own;
    bool suits = rfIsSystemColor(ground) && !rfThemeHasReportStyle(instance) &&
                 instance.presentation != RFPresentation::richText;
    // After the first failure the walk goes on, but && keeps further objects from being tested.
    if (suits)
        instance.report->forEachObject(
            [&](const RFGob& object) { suits = suits && suitsAnyDesktop(instance, object, ground); });
    return suits;
}

} // namespace

RFWindowColors::RFWindowColors(const RFInstance& instance)
    : CVDesktopColors(!instance.units.isOnPaper() && suitsAnyDesktop(instance, 0)) {}
