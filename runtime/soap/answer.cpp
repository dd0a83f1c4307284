/*
 * Parses the XML body of an HTTP answer into a flat list of nodes that share one string, then
 * reads rows of texts out of it. The constructor does all the parsing and checking and leaves
 * m_holder at the element that holds the parameters. The reading methods start there and follow
 * child and next links, with index 0 as the end of every chain. The texts that they hand out are
 * views into m_texts, so they are good only while the answer lives.
 */
#include "runtime/soap/answer.h"

#include "runtime/soap/error.h"
#include "runtime/xml/parser.h"

namespace {

// The parameter itself, or the element of the array that it is.
const ShrSoapField& rowOf(const ShrSoapField& parameter) {
    // A parameter that is itself repeated is already the row; otherwise an element that its type
    // names takes its place.
    return !parameter.isRepeated && parameter.type->element() ? *parameter.type->element() : parameter;
}

// A simple value counts as a row with one column, itself. The span then points at the caller's
// object and must not outlive it.
std::span<const ShrSoapField> fieldsOf(const ShrSoapField& row) {
    return row.type->kind == ShrSoapKind::structure ? row.type->fields : std::span(&row, 1);
}

} // namespace

// Keeps local names, and the texts of elements that hold nothing else.
class ShrSoapAnswer::Reader final : public ShrXmlListener {
public:
    // Node 0 is made here, even if no XML is read afterwards: the reading methods look at
    // m_nodes[0] when m_holder is 0.
    explicit Reader(ShrSoapAnswer& answer) : m_nodes(answer.m_nodes), m_texts(answer.m_texts) { m_nodes.resize(1); }

    // Attributes go in before their element, so that the element is the last node and its text can
    // grow at the end of m_texts. <a x="1">hi</a> gives node 1 for x, node 2 for a with child 1,
    // and the string "x1ahi".
    void startElement(std::string_view name, std::span<const Attribute> attributes) override {
        m_open.push_back({0, 0});
        for (const auto& [whole, value] : attributes)
            if (!whole.starts_with("xmlns"))
                add(m_open.back(), whole, value).isAttribute = true;
        const Index firstAttribute = m_open.back().node;
        // The index that the add below is about to give to the element. Until here the field held
        // the first attribute.
        m_open.back().node = Index(m_nodes.size());
        // The parent is the last entry but one; the entry for the document at the bottom makes
        // sure that there is one.
        Node& element = add(m_open.end()[-2], name, {});
        element.child = firstAttribute;
        // The prefix is not compared with a namespace: "nil" under whatever prefix counts.
        element.isNil = std::ranges::any_of(attributes, [](const Attribute& each) {
            return each.name.ends_with(":nil") && (each.value == "true" || each.value == "1");
        });
        m_takesText = true;
    }
    void endElement() override {
        // Text behind a child is dropped, as the last node is then no longer the parent.
        m_open.pop_back();
        m_takesText = false;
    }
    void text(std::string_view piece) override {
        // Several pieces may come for one element. They join up because nothing else has been
        // appended since its name.
        if (m_takesText)
            m_nodes.back().textEnd = uint32_t(m_texts.append(piece).size());
    }

private:
    struct Open {
        Index node; // while its attributes are added: the first of them
        Index lastChild;
    };

    // Sets the link that leads to the new node, then appends the node. The link must be written
    // first, since emplace_back may move the nodes. Attributes and child elements end up in one
    // chain, attributes first, because lastChild stays when the attributes are done.
    Node& add(Open& parent, std::string_view name, std::string_view text) {
        const Index index = Index(m_nodes.size());
        const bool isOfNewElement = &parent == &m_open.back();
        (parent.lastChild ? m_nodes[parent.lastChild].next
         : isOfNewElement ? parent.node
                          : m_nodes[parent.node].child) = index;
        parent.lastChild = index;
        Node& node = m_nodes.emplace_back(Node{.name = uint32_t(m_texts.size())});
        // Cuts the prefix: "soap:Body" becomes "Body". Without a colon, npos + 1 is 0 and the name
        // stays whole.
        node.text = uint32_t(m_texts.append(name.substr(name.find(':') + 1)).size());
        node.textEnd = uint32_t(m_texts.append(text).size());
        return node;
    }

    std::vector<Node>& m_nodes;
    std::string& m_texts;
    std::vector<Open> m_open = {{0, 0}};
    bool m_takesText = false;
};

ShrSoapAnswer::ShrSoapAnswer(const ShrSoapOperation& operation, const ShrHttpAnswer& answer)
    : m_parameters(operation.output.parameters) {
    // An operation without output may be answered by an empty body; m_holder then stays 0.
    const bool isGood = answer.status / 100 == 2, givesNothing = m_parameters.fields.empty();
    Reader reader(*this);
    if (isGood && givesNothing && answer.body.empty())
        return;
    const std::optional<ShrXmlError> error = ShrReadXml(ShrXmlInput::ofBytes(answer.body), reader);
    const Index body = child(find(m_nodes[0].child, "Envelope"), "Body");
    // Looked for before the status, since services send faults with status 500 and the text of the
    // fault says more.
    if (const Index fault = child(body, "Fault"); fault && !error)
        throw ShrSoapError(faultText(fault));
    const std::string from = ShrWithoutLogin(answer.address);
    if (!isGood)
        throw ShrSoapError(from + " answers with HTTP status " + std::to_string(answer.status) + ".");
    // Comes before the parse error: a web page that is no proper XML is better reported by its
    // root than as damaged.
    if (const Index root = m_nodes[0].child; root && name(root) != "Envelope")
        throw ShrSoapError(from + " answers with <" + std::string(name(root)) + ">, not with a SOAP envelope.");
    if (error)
        throw ShrSoapError("The answer of " + from + " is damaged: " + ShrToUtf8(error->text()));
    const std::optional<ShrSoapName>& wrapper = operation.output.wrapper;
    m_holder = wrapper ? child(body, wrapper->name) : body;
    // The body must be there in any case. If there is output, the wrapper must be there too, or
    // without a wrapper the first parameter. fields[0] is touched only when there are fields.
    if (!body || (!givesNothing && (!m_holder || (!wrapper && !child(body, m_parameters.fields[0].name)))))
        throw ShrSoapError("The answer of " + from + " is not that of the method \"" + operation.name + "\".");
}

std::string_view ShrSoapAnswer::name(Index index) const {
    const Node& node = m_nodes[index];
    return {m_texts.data() + node.name, node.text - node.name};
}

std::string_view ShrSoapAnswer::text(Index index) const {
    const Node& node = m_nodes[index];
    return {m_texts.data() + node.text, node.textEnd - node.text};
}

// Begins with the given node itself. Both kinds share one chain, so the kind is compared as well
// as the name.
ShrSoapAnswer::Index ShrSoapAnswer::find(Index from, std::string_view wanted, bool isAttribute) const {
    while (from && (m_nodes[from].isAttribute != isAttribute || name(from) != wanted))
        from = m_nodes[from].next;
    return from;
}

// SOAP 1.1 and 1.2 name the same things differently.
std::string ShrSoapAnswer::faultText(Index fault) const {
    // Texts for people come before codes. A missing element gives index 0, whose text is empty, so
    // the next one is tried.
    for (const Index said : {child(fault, "faultstring"), child(child(fault, "Reason"), "Text"),
                             child(fault, "faultcode"), child(child(fault, "Code"), "Value")})
        if (!text(said).empty())
            return std::string(text(said));
    return "The service answers with a fault that has no text.";
}

// Fields mostly come in the order of their type, so the search for each begins behind the last.
void ShrSoapAnswer::readFields(Index structure, std::span<const ShrSoapField> fields, std::span<Text> row) const {
    std::ranges::fill(row, std::nullopt);
    size_t next = 0;
    for (Index index = m_nodes[structure].child; index; index = m_nodes[index].next) {
        // With fields A, B, C and elements A, C: A matches at 0, then C is tried against B and
        // matches at 2, and the next search begins at A again. An unknown element tries each field
        // once and leaves the starting point where it was.
        for (size_t tried = 0; tried < fields.size(); ++tried) {
            const size_t field = next++ % fields.size();
            if (fields[field].name != name(index) || fields[field].isAttribute != m_nodes[index].isAttribute)
                continue;
            // Nil leaves the field null, and a later element of the same name does not replace a
            // text already taken.
            if (!m_nodes[index].isNil && !row[field])
                row[field] = text(index);
            break;
        }
    }
}

void ShrSoapAnswer::forEachRow(const ShrSoapField* parameter, const TakeRow& take) const {
    std::vector<Text> row(parameter ? fieldsOf(rowOf(*parameter)).size() : m_parameters.fields.size());
    if (!parameter) {
        readFields(m_holder, m_parameters.fields, row);
        return take(row);
    }
    const ShrSoapField& element = rowOf(*parameter);
    const bool isStructure = element.type->kind == ShrSoapKind::structure;
    // A parameter that is its own row lies directly in the holder; the elements of an array lie
    // one level deeper, in the element of the parameter.
    Index index = child(&element == parameter ? m_holder : child(m_holder, parameter->name), element.name);
    // A single simple value gives a row even when it is missing, with null in it. textOf also
    // finds it as an attribute.
    if (!element.isRepeated && !isStructure) {
        row[0] = textOf(element);
        return take(row);
    }
    for (; index; index = element.isRepeated ? find(m_nodes[index].next, element.name) : 0) {
        // A nil structure that stands alone gives no row, while a nil one in an array still gives
        // one.
        if (isStructure && m_nodes[index].isNil && !element.isRepeated)
            return;
        if (isStructure)
            readFields(index, element.type->fields, row);
        else
            row[0] = m_nodes[index].isNil ? Text() : text(index);
        // The same vector is filled again for the next row, so take must copy what it wants to
        // keep.
        take(row);
    }
}

// An empty element gives an empty text, not null; a missing or nil one gives null.
ShrSoapAnswer::Text ShrSoapAnswer::textOf(const ShrSoapField& parameter) const {
    const Index index = m_holder ? find(m_nodes[m_holder].child, parameter.name, parameter.isAttribute) : 0;
    return index && !m_nodes[index].isNil ? Text(text(index)) : std::nullopt;
}

// Picks the fields as forEachRow does, so that columns and texts have the same count and order.
std::span<const ShrSoapField> ShrSoapRowFields(const ShrSoapOperation& operation, const ShrSoapField* parameter) {
    return parameter ? fieldsOf(rowOf(*parameter)) : operation.output.parameters.fields;
}
