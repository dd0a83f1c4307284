// A DTD: the root, then the elements with children from the last to the first, then the leaves. Each name is declared
// once, so elements that share a name get a declaration that all of them meet.
#include "rf/output/xml/shape.h"

#include <algorithm>
#include <map>
#include <utility>

namespace {

using Names = std::vector<std::u16string>;

void addOnce(Names& names, const std::u16string& name) {
    if (std::ranges::find(names, name) == names.end())
        names.push_back(name);
}

// Gives "(#PCDATA)" without names and "(#PCDATA | a | b)*" with a and b. XML demands the star as
// soon as a mixed model names elements.
std::u16string mixedModel(const Names& names) {
    std::u16string model = u"(#PCDATA";
    for (const std::u16string& name : names)
        model += u" | " + name;
    return model + (names.empty() ? u")" : u")*");
}

// Nothing for one that is mixed, or a leaf.
std::optional<std::u16string> orderedModel(const RFXMLShape& shape) {
    if (shape.isMixed || shape.isLeaf())
        return std::nullopt;
    if (shape.hasBand() && shape.children.size() == 1)
        return u"(" + shape.children[0].name + u"*)";
    std::u16string model = u"(";
    // Children a, b, c with bandStart 1 give "(a, (b, c)*)"; without a band, repeatsEach gives
    // "(a*, b*, c*)". The inner bracket opens by bandStart and closes by hasBand(), so the two
    // must agree.
    for (size_t i = 0; i < shape.children.size(); ++i) {
        model += (i > 0 ? u", " : u"") + std::u16string(i == shape.bandStart ? u"(" : u"") + shape.children[i].name;
        model += shape.repeatsEach && !shape.hasBand() ? u"*" : u"";
    }
    return model + (shape.hasBand() ? u")*)" : u")") + (shape.repeatsAll ? u"*" : u"");
}

// Collects the whole tree before it declares anything, since a declaration depends on all elements
// of that name. It keeps pointers into the tree, which must stay unchanged until write returns.
class DtdWriter {
public:
    std::u16string write(const RFXMLShape& root) {
        collect(root);
        declareParents(root);
        for (const std::u16string& name : m_leaves)
            declare(name);
        return m_text;
    }

private:
    // A name may be a leaf in one place and a parent in another. It then stands in m_leaves too,
    // but declareParents gets to it first.
    void collect(const RFXMLShape& shape) {
        m_uses[shape.name].push_back(&shape);
        if (shape.isLeaf())
            addOnce(m_leaves, shape.name);
        for (const RFXMLShape& child : shape.children)
            collect(child);
    }

    void declareParents(const RFXMLShape& shape) {
        if (!shape.isLeaf())
            declare(shape.name);
        for (auto child = shape.children.rbegin(); child != shape.children.rend(); ++child)
            declareParents(*child);
    }

    void declare(const std::u16string& name) {
        // Taking the uses out marks the name as declared: a later call finds an empty list and
        // returns.
        const std::vector<const RFXMLShape*> uses = std::exchange(m_uses[name], {});
        if (uses.empty())
            return;
        std::optional<std::u16string> model = orderedModel(*uses[0]);
        Names children, attributes;
        for (const RFXMLShape* use : uses) {
            // One use that differs gives up the order for all of them. Uses with "(a, b)" and
            // "(a)" end as "(#PCDATA | a | b)*", and so does a name that is a leaf elsewhere.
            if (orderedModel(*use) != model)
                model.reset();
            for (const RFXMLShape& child : use->children)
                addOnce(children, child.name);
            for (const std::u16string& attribute : use->attributes)
                addOnce(attributes, attribute);
        }
        m_text += u"<!ELEMENT " + name + u" " + model.value_or(mixedModel(children)) + u">\r\n";
        if (attributes.empty())
            return;
        m_text += u"<!ATTLIST " + name;
        for (const std::u16string& attribute : attributes) {
            // An attribute is required only if each use has it; one use without it makes it
            // implied.
            const auto hasIt = [&](const RFXMLShape* use) { return std::ranges::count(use->attributes, attribute); };
            m_text +=
                u"\r\n\t" + attribute + (std::ranges::all_of(uses, hasIt) ? u" CDATA #REQUIRED" : u" CDATA #IMPLIED");
        }
        m_text += u">\r\n";
    }

    std::map<std::u16string, std::vector<const RFXMLShape*>> m_uses;
    Names m_leaves;
    std::u16string m_text;
};

} // namespace

std::u16string rfXmlDtdText(const RFXMLShape& root) {
    return DtdWriter().write(root);
}
