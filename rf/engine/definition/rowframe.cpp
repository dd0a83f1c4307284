/*
 * Creates the bands every report starts with, walks over all bands in a fixed order and finds
 * objects by name. The name index is filled by that same walk and holds plain pointers, so it must
 * be built again after objects go and before the next lookup.
 */
#include "rf/engine/definition/rowframe.h"

#include "rf/engine/definition/group.h"
#include "rf/engine/definition/table.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/render/sliding_objects.h"
#include "runtime/text/text.h"

RFRowframe::RFRowframe(RFInstance& instance)
    : instance(instance), detail(std::make_unique<RFBand>(instance, RFBandKind::detail)),
      summary(std::make_unique<RFBand>(instance, RFBandKind::summary)),
      footer(std::make_unique<RFBand>(instance, RFBandKind::footer)),
      sliding(std::make_unique<RFSlidingObjects>(instance)) {
    headers.push_back(std::make_unique<RFBand>(instance, RFBandKind::header));
}

RFRowframe::~RFRowframe() = default;

int RFRowframe::Accept(IRFVisitor& visitor) {
    return visitor.VisitRowframe(*this);
}

void RFRowframe::forEachBand(const std::function<void(RFBand&)>& visit) const {
    if (background)
        visit(*background);
    for (const auto& header : headers)
        visit(*header);
    // The loop goes over addresses because the owning pointers cannot be copied into a list. The
    // constructor leaves the foreground empty, hence the check.
    for (const auto* band : {&detail, &summary, &footer, &foreground})
        if (*band)
            visit(**band);
    for (const auto& group : groups) {
        visit(group->header);
        visit(group->trailer);
    }
}

// Of two objects with the same name, the one indexed last is found.
void RFRowframe::IndexObjectName(RFGob& object) {
    if (!object.name.empty())
        m_objectsByName.insert_or_assign(object.name, &object);
}

RFGob* RFRowframe::FindObjectByName(std::u16string_view name) const {
    auto found = m_objectsByName.find(name);
    return found == m_objectsByName.end() ? nullptr : found->second;
}

void RFRowframe::BuildNameIndex() {
    // Drops pointers to objects that are gone.
    m_objectsByName.clear();
    forEachBand([&](RFBand& band) {
        for (const auto& object : band.objects)
            IndexObjectName(*object);
    });
}
