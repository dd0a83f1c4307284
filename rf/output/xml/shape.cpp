/*
 * Turns a read template into a tree of shapes that tells which elements may stand where and how
 * they repeat. Elements are converted recursively, and a nested report is folded into the element
 * that holds it, by way of the same conversion for its own root. Namespaces are resolved in a last
 * pass over the finished tree, because they depend on the declarations of the elements around.
 */
#include "rf/output/xml/shape.h"

#include "rf/output/xml/rows.h"

#include <algorithm>

namespace {

RFXMLShape shapeOf(const RFXMLItem&);

RFXMLShape rootShapeOf(const RFXMLReadTemplate& read) {
    RFXMLShape shape = shapeOf(read.root);
    const auto header = std::span(read.root.children).first(read.headerCount);
    shape.repeatsEach = read.headerCount > 0;
    // Text among the header items does not count: a single element simply repeats, while two or
    // more may also alternate.
    shape.repeatsAll = std::ranges::count(header, RFXMLItem::Kind::element, &RFXMLItem::kind) > 1;
    return shape;
}

void addNested(RFXMLShape& holder, const RFXMLReadTemplate& read, bool isAlone) {
    RFXMLShape nested = rootShapeOf(read);
    // A nested report alone in its element gives it the content and the repetition, while the
    // element keeps its own name and attributes. Beside other content, the nested children join
    // the others in no fixed order, and their band is not kept.
    if (isAlone) {
        nested.name = holder.name;
        nested.attributes = holder.attributes;
        nested.declarations = holder.declarations;
        holder = std::move(nested);
        return;
    }
    holder.isMixed = holder.hasAnyOrder = true;
    std::ranges::move(nested.children, std::back_inserter(holder.children));
}

void addAttribute(RFXMLShape& shape, const RFXMLItem::Attribute& attribute) {
    shape.attributes.push_back(attribute.name);
    if (attribute.name == u"xmlns" || attribute.name.starts_with(u"xmlns:"))
        shape.declarations[attribute.name] = attribute.value.text;
}

RFXMLShape shapeOf(const RFXMLItem& element) {
    RFXMLShape shape = {.name = element.name,
                        .isMixed = element.holdsText,
                        .isEmpty = element.children.empty(),
                        .isNillable = element.isNillable,
                        .type = element.schemaType};
    for (const RFXMLItem::Attribute& attribute : element.attributes)
        addAttribute(shape, attribute);
    if (const RFXMLReadTemplate* nested = rfXmlLeadingNested(element))
        for (const RFXMLItem::Attribute& attribute : nested->root.attributes)
            if (!rfXmlHasAttribute(element, attribute.name))
                addAttribute(shape, attribute);

    for (size_t i = 0; i < element.children.size(); ++i) {
        const RFXMLItem& child = element.children[i];
        // Text has no shape, so the index is translated: in text, element, text, band element, the
        // band starts at 3 in the template but at 1 here.
        if (i == element.bandStart)
            shape.bandStart = shape.children.size();
        if (child.kind == RFXMLItem::Kind::element)
            shape.children.push_back(shapeOf(child));
        else if (child.value.nested)
            addNested(shape, *child.value.nested, element.children.size() == 1);
    }
    return shape;
}

// The map is passed by value, so what an element declares reaches its descendants but not its
// siblings.
void findNamespaces(RFXMLShape& shape, std::map<std::u16string, std::u16string> declared) {
    for (const auto& [attribute, uri] : shape.declarations)
        declared[attribute] = uri;
    const size_t colon = shape.name.find(u':');
    // "a:b" looks up xmlns:a, and a plain name xmlns. An undeclared one yields an empty URI, that
    // is, no namespace.
    shape.namespaceUri = declared[colon == shape.name.npos ? u"xmlns" : u"xmlns:" + shape.name.substr(0, colon)];
    for (RFXMLShape& child : shape.children)
        findNamespaces(child, declared);
}

} // namespace

RFXMLShape RFXMLShape::of(const RFXMLExportContext& context, const RFXMLReadTemplate& read) {
    RFXMLShape shape = rootShapeOf(read);
    shape.name = context.qualified(shape.name);
    // With groups the children before the band repeat even if the header count is zero.
    shape.repeatsEach |= rfXmlHeadsGroups(context);
    findNamespaces(shape, {{context.namespaceAttribute(), context.namespaceUri}});
    return shape;
}
