/*
 * Holds the 3D view's attributes in one table that serves parsing, requests and writing alike.
 * `isGiven` ties them together: parsing the statement or a first Modify sets it, and until then
 * Describe answers "?" and WriteSyntax writes nothing. Most attributes ask for a repaint when they
 * change.
 */
#include "rf/engine/definition/settings/viewport3d.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/report/shown_changes.h"

namespace {

using View = RFViewport3D;

// For what changes the picture itself. The animation settings and `turnsToClickedPage` go without
// it, since a new value leaves the current picture as it is.
constexpr RFAttribute shown(RFAttribute attribute) {
    return attribute.alwaysWritten().refreshes(RFModifyEffect::repaint);
}

// Properties start out null, so a fallback is named here, such as 100 for `scaling.width`;
// integers have theirs in the class, such as 500 for `cameraDistance`. `focalPage` belongs to the
// running view and is therefore kept out of the statement.
constexpr RFAttribute kViewport[] = {
    shown(integer<&View::cameraDistance>(u"camera.distance")),
    shown(integer<&View::cameraElevation>(u"camera.elevation")),
    shown(integer<&View::cameraRotation>(u"camera.rotation")),
    integer<&View::animationDuration>(u"animation.duration").alwaysWritten(),
    integer<&View::animationTransitions>(u"animation.transitions").alwaysWritten(),
    integer<&View::turnsToClickedPage>(u"current.page.on.click").alwaysWritten(),
    shown(integer<&View::pagesWidth>(u"pages.width")),
    shown(integer<&View::pagesHeight>(u"pages.height")),
    shown(integer<&View::perspective>(u"perspective")),
    shown(integer<&View::quality>(u"quality")),
    shown(integer<&View::isOrthogonal>(u"orthogonal")),
    shown(integer<&View::refreshesOnMouseOver>(u"refresh.on.mouseover")),
    shown(property<&View::visiblePages>(u"pages.total.visible").otherwise(1)),
    shown(property<&View::focalPosition>(u"pages.focal.position").otherwise(1)),
    shown(property<&View::reflection>(u"reflection")),
    shown(property<&View::rotationX>(u"rotation.x")),
    shown(property<&View::rotationY>(u"rotation.y")),
    shown(property<&View::rotationZ>(u"rotation.z")),
    shown(property<&View::scalingWidth>(u"scaling.width").otherwise(100)),
    shown(property<&View::scalingHeight>(u"scaling.height").otherwise(100)),
    shown(property<&View::translationX>(u"translation.x")),
    shown(property<&View::translationY>(u"translation.y")),
    shown(property<&View::translationZ>(u"translation.z")),
    shown(property<&View::transparency>(u"transparency")),
    shown(integer<&View::focalPage>(u"pages.focal.page")).notInStatement().unwritten().unlisted(),
};

} // namespace

const RFAttributeTable& RFViewport3D::attributes() const {
    // Built at the first call and shared by all viewports, so it must hold nothing that belongs to
    // one report.
    static const RFAttributeTable table({own<RFViewport3D>(kViewport)});
    return table;
}

RFOutcome RFViewport3D::Describe(RFDescribeContext& context, std::u16string_view name) const {
    if (isGiven)
        return RFObject::Describe(context, name);
    context.answerText(u"?");
    return RFOutcome::done;
}

// Whatever the base class makes of the name, the request counts as giving the viewport: from then
// on Describe looks names up and the statement is written with the definition.
RFOutcome RFViewport3D::Modify(RFModifyContext& context, std::u16string_view name) {
    isGiven = true;
    context.instance.states.of<RFShownChanges>().isSceneRequest = true;
    return RFObject::Modify(context, name);
}

void RFViewport3D::WriteSyntax(RFSyntaxWriter& writer) const {
    if (!isGiven)
        return;
    writer.raw(u"viewport3d(");
    attributes().write(writer, *this);
    writer.raw(u"\r\n) ");
}

bool rfSyntaxParseViewport3D(RFCompileContext& context) {
    RFViewport3D& viewport = context.instance.report->viewport3D;
    // Set before the attributes are read, so an empty statement gives a viewport with defaults
    // too.
    viewport.isGiven = true;
    return viewport.attributes().parse(context, viewport);
}
