#include "rf/output/xml/shape.h"

#include "rf/output/xml/rows.h"

#include <algorithm>

namespace {

RFXMLShape shapeOf(const RFXMLItem&);

RFXMLShape rootShapeOf(const RFXMLReadTemplate& read) {
    RFXMLShape shape = shapeOf(read.root);
    const auto header = std::span(read.root.children).first(read.headerCount);
    shape.repeatsEach = read.headerCount > 0;
    shape.repeatsAll = std::ranges::count(header, RFXMLItem::Kind::element, &RFXMLItem::kind) > 1;
    return shape;
}

void addNested(RFXMLShape& holder, const RFXMLReadTemplate& read, bool isAlone) {
    RFXMLShape nested = rootShapeOf(read);
    if (isAlone) {
        nested.name = holder.name;
        nested.attributes = holder.attributes;
        holder = std::move(nested);
        return;
    }
    holder.isMixed = holder.hasAnyOrder = true;
    std::ranges::move(nested.children, std::back_inserter(holder.children));
}

RFXMLShape shapeOf(const RFXMLItem& element) {
    RFXMLShape shape = {.name = element.name,
                        .isMixed = element.holdsText,
                        .isEmpty = element.children.empty(),
                        .isNillable = element.isNillable,
                        .type = element.schemaType};
    for (const RFXMLItem::Attribute& attribute : element.attributes)
        shape.attributes.push_back(attribute.name);
    if (const RFXMLReadTemplate* nested = rfXmlLeadingNested(element))
        for (const RFXMLItem::Attribute& attribute : nested->root.attributes)
            if (!rfXmlHasAttribute(element, attribute.name))
                shape.attributes.push_back(attribute.name);

    for (size_t i = 0; i < element.children.size(); ++i) {
        const RFXMLItem& child = element.children[i];
        if (i == element.bandStart)
            shape.bandStart = shape.children.size();
        if (child.kind == RFXMLItem::Kind::element)
            shape.children.push_back(shapeOf(child));
        else if (child.value.nested)
            addNested(shape, *child.value.nested, element.children.size() == 1);
    }
    return shape;
}

} // namespace

RFXMLShape RFXMLShape::of(const RFXMLExportContext& context, const RFXMLReadTemplate& read) {
    RFXMLShape shape = rootShapeOf(read);
    shape.name = context.qualified(shape.name);
    shape.repeatsEach |= rfXmlHeadsGroups(context);
    return shape;
}
