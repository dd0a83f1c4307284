/*
 * Makes the parts that a report has from the start, and finds bands, objects and expressions in
 * them. The walks over objects and expressions both rest on the walk over bands, so a band added
 * there reaches them too. The methods for names share one index, whose keys are views of the
 * objects' own names: an object must be forgotten before its name changes or it goes.
 */
#include "rf/engine/report/rowframe.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/bands/tree.h"
#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/columns/drop_down_report.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/report/host/host_settings.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "vm/context.h"

RFRowframe::RFRowframe(RFInstance& instance)
    : instance(instance), detail(std::make_unique<RFBand>(instance, RFBandKind::detail)),
      summary(std::make_unique<RFBand>(instance, RFBandKind::summary)),
      footer(std::make_unique<RFBand>(instance, RFBandKind::footer)), output(std::make_unique<RFOutputSettings>()) {
    // Added here because a braced initializer would have to copy the unique_ptr.
    headers.push_back(std::make_unique<RFBand>(instance, RFBandKind::header));
}

// Defined where the groups, table, tree and output settings are complete types, which their
// unique_ptrs need for deleting them.
RFRowframe::~RFRowframe() = default;

int RFRowframe::Accept(IRFVisitor& visitor) {
    return visitor.VisitRowframe(*this);
}

std::u16string RFRowframe::ResolveResourceName(std::u16string_view name) const {
    std::u16string own(name); // the host may change the definition that it stands in
    if (name.empty())
        return own;
    std::optional<std::u16string> resolved;
    const RFInstance* owner = rfDropDownOwner(instance);
    const RFInstance& holder = rfCallbackHolder(owner ? *owner : instance, &RFHostSettings::resolveResource);
    // A callback that is set has the last word: when it gives nothing, the name stays as it is and
    // the other host is not asked.
    if (const auto* given = holder.states.find<RFHostSettings>(); given && given->resolveResource) {
        constexpr int32_t kLongestPath = 4096;
        std::u16string file(kLongestPath, u'\0');
        // Reading up to the first zero cuts off the unused rest of the buffer.
        if (given->resolveResource(own.c_str(), file.data(), kLongestPath, 0, instance.host.given()))
            resolved = file.c_str();
    } else if (instance.host) {
        resolved = instance.host->VmResolveResourceName(own);
    }
    // The host may have ended the report during the call; from here on only locals are used.
    instance.stopIfEnded();
    return std::move(resolved).value_or(std::move(own));
}

void RFRowframe::forEachBand(const std::function<void(RFBand&)>& visit) const {
    if (background)
        visit(*background);
    for (const auto& header : headers)
        visit(*header);
    for (const auto* band : {&detail, &summary, &footer, &foreground})
        if (*band)
            visit(**band);
    // Each group gives both its bands before the next one: outer header, outer trailer, inner
    // header, inner trailer.
    for (const auto& group : groups) {
        visit(group->header);
        visit(group->trailer);
    }
}

void RFRowframe::forEachObject(const std::function<void(RFGob&)>& visit) const {
    forEachBand([&](RFBand& band) {
        for (const auto& object : band.objects)
            visit(*object);
    });
}

void RFRowframe::forEachProperty(const RFPropertyVisitor& visit) {
    attributes().forEachProperty(*this, visit);
    for (const auto& group : groups)
        group->attributes().forEachProperty(*group, visit);
    forEachBand([&](RFBand& band) {
        // The groups had their turn above; of their bands only the objects are still to be
        // visited.
        if (band.kind != RFBandKind::groupHeader && band.kind != RFBandKind::groupTrailer)
            band.attributes().forEachProperty(band, visit);
        for (const auto& object : band.objects)
            object->attributes().forEachProperty(*object, visit);
    });
    // Columns have no attribute to pass, so an empty one stands in; being static, it outlives the
    // call.
    static const RFAttribute kColumnProperty;
    for (RFColumnDef& column : instance.columns->columns)
        for (RFProperty* property : {&column.validation, &column.validationMessage})
            if (*property)
                visit(*property, kColumnProperty);
}

void RFRowframe::IndexObjectName(RFGob& object) {
    if (object.name.empty())
        return;
    m_objectsByName.erase(object.name); // the key must be the name of the object found
    m_objectsByName.emplace(object.name, &object);
}

void RFRowframe::forgetObjectName(const RFGob& object) {
    auto found = m_objectsByName.find(object.name);
    // With two objects of one name, forgetting the earlier must not drop the later, which holds
    // the entry.
    if (found != m_objectsByName.end() && found->second == &object)
        m_objectsByName.erase(found);
}

std::u16string RFRowframe::makeUniqueName() {
    std::u16string name;
    // With obj_1 and obj_2 taken, the first call gives obj_3, and the next one starts at obj_4.
    do
        name = u"obj_" + ShrIntegerText(++m_lastMadeName);
    while (FindObjectByName(name) || (instance.columns && instance.columns->numberOf(name) != 0));
    return name;
}

RFGob* RFRowframe::FindObjectByName(std::u16string_view name) const {
    auto found = m_objectsByName.find(name);
    return found == m_objectsByName.end() ? nullptr : found->second;
}
