/*
 * Indexes a template page by attributes of its elements and carries the designer's changes into
 * generated ones. Load parses the text and fills two indexes of pointers into the parser's own
 * document. MergeTree and mergeAttributes look a key up there and copy attributes over; MergeTree
 * also goes down to named children and, where template and row use different kinds of input,
 * rebuilds the box from the designer's controls. A rebuild clears the box, so what is needed of it
 * is copied beforehand.
 */
#include "rf/output/xhtml/export_template.h"

#include "rf/engine/definition/output/output_settings.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/above/derivation.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/report/rowframe.h"
#include "rf/output/web/markup.h"
#include "runtime/text/pieces.h"
#include "runtime/xml/characters.h"
#include "runtime/xml/parser.h"

#include <algorithm>

namespace {

// These belong to the row, not to the design.
constexpr std::u16string_view kOwnAttributes[] = {u"name",    u"src",   u"id",    u"style",   u"value",
                                                  u"checked", u"rowno", u"xmlns", u"__cvband"};

std::u16string_view valueOf(const ShrXmlNode& element, std::u16string_view attribute) {
    return element.attribute(attribute).value_or(u"");
}

// The classes of the designer. The engine's own class stays: it gives the element its place.
void addClasses(ShrXmlNode& target, std::u16string_view classes, std::u16string_view key) {
    // A name that has the key behind an underscore anywhere in it is left out as well: for the key
    // price, form_price is skipped and bold is added.
    while (!classes.empty()) {
        const std::u16string_view name = ShrTakePiece(classes, u' ');
        if (!name.empty() && name != key && name.find(rfJoined(u'_', key)) == name.npos)
            target.setAttribute(u"class", rfJoined(valueOf(target, u"class"), u' ', name));
    }
}

bool isChoice(const ShrXmlNode& input) {
    return valueOf(input, u"type") == u"checkbox" || valueOf(input, u"type") == u"radio";
}

void copyAttributes(ShrXmlNode& target, const ShrXmlNode& designed, std::u16string_view key) {
    const bool knowsNoCodes = isChoice(designed) && !isChoice(target); // a click would clear the column
    for (const auto& [name, value] : designed.attributes) {
        if (!ShrIsXmlName(name) || std::ranges::count(kOwnAttributes, name) || (knowsNoCodes && name == u"type"))
            continue;
        // An attribute that the designer left empty is taken off the generated element.
        if (name != u"class")
            value.empty() ? target.removeAttribute(name) : void(target.setAttribute(name, value));
        else if (designed.attribute(u"id") || designed.attribute(u"name"))
            addClasses(target, value, key);
    }
}

void setChecked(ShrXmlNode& input, bool isChecked) {
    isChecked ? void(input.setAttribute(u"checked", u"checked")) : input.removeAttribute(u"checked");
}

// The words that follow an input, or else stand before it.
std::u16string labelOf(const ShrXmlNode& input) {
    // The input is found by its address and must be among its parent's children. In the sequence
    // input, Yes, input, No the first input gets Yes and the second No.
    const std::list<ShrXmlNode>& siblings = input.parent->children;
    const auto at = std::ranges::find_if(siblings, [&](const ShrXmlNode& node) { return &node == &input; });
    const std::u16string after = std::next(at) == siblings.end() ? u"" : std::next(at)->text();
    return after.empty() && at != siblings.begin() ? std::prev(at)->text() : after;
}

// The designer's controls flow in the box of the object. They keep the marks by which the script knows them.
ShrXmlNode& addInput(ShrXmlNode& box, const std::vector<ShrXmlAttribute>& marks, const ShrXmlNode& designed,
                     std::u16string_view key) {
    ShrXmlNode& input = box.addElement(u"input");
    input.attributes = marks;
    // Class and style came with the marks of the generated control and go before the designer's
    // attributes are added. copyAttributes may add classes again, but no style, since that is one
    // of kOwnAttributes.
    input.removeAttribute(u"class");
    input.removeAttribute(u"style");
    copyAttributes(input, designed, key);
    return input;
}

// Puts the designer's controls into the box, with the words around them.
void designBox(ShrXmlNode& box, const std::vector<ShrXmlAttribute>& marks, const ShrXmlNode& designed,
               std::u16string_view key, auto fill) {
    // A parent whose class is the control's name holds a group, and all its children are taken
    // over. Otherwise only the control itself is, without the text beside it.
    const bool isGroup = valueOf(*designed.parent, u"class") == valueOf(designed, u"name");
    // The old children end here, so marks and the values that fill uses have to be copies.
    box.children.clear();
    for (const ShrXmlNode& node : designed.parent->children) {
        if (!isGroup && &node != &designed)
            continue;
        if (node.isElement() && node.name == u"input")
            fill(addInput(box, marks, node, key), node);
        else
            node.name == u"br" ? box.addElement(u"br") : box.addText(node.text());
    }
}

void makeRadioButtons(ShrXmlNode& box, const ShrXmlNode& checkBox, const ShrXmlNode& designed,
                      std::u16string_view key) {
    // Copied because checkBox is a child of the box that designBox clears. Each button takes its
    // value from the template here, as copyAttributes leaves values out, and the one that equals
    // the held value is checked: with B held, of A and B the second.
    const std::u16string held(valueOf(checkBox, u"value"));
    designBox(box, std::vector(checkBox.attributes), designed, key, [&](ShrXmlNode& button, const ShrXmlNode& its) {
        setChecked(button.setAttribute(u"value", valueOf(its, u"value")), valueOf(its, u"value") == held);
    });
}

// The value of the chosen radio button, or of the check box.
std::u16string heldValue(const ShrXmlNode& box) {
    // A check box gives its value whether or not it is checked, a radio button only when it is.
    // With none checked the result is empty.
    for (const ShrXmlNode& node : box.elements())
        if (node.name == u"input" && (valueOf(node, u"type") == u"checkbox" || node.attribute(u"checked")))
            return std::u16string(valueOf(node, u"value"));
    return u"";
}

// The check box stands for the radio button with the same label, or else for the first one.
void makeCheckBox(ShrXmlNode& box, const ShrXmlNode& designed, std::u16string_view key) {
    const std::u16string label = labelOf(designed), held = heldValue(box);
    std::vector<const ShrXmlNode*> buttons;
    // A button with the designer's label goes to the front, others to the back. With Yes=Y, No=N
    // and the label No the list is N, Y, so N becomes the checked value and Y the unchecked one.
    for (const ShrXmlNode& node : box.elements())
        if (node.name == u"input")
            buttons.insert(labelOf(node) == label ? buttons.begin() : buttons.end(), &node);
    const std::vector<ShrXmlAttribute> marks = buttons.front()->attributes;
    const std::u16string on(valueOf(*buttons.front(), u"value"));
    const std::u16string off(buttons.size() > 1 ? valueOf(*buttons[1], u"value") : u"");
    designBox(box, marks, designed, key, [&](ShrXmlNode& input, const ShrXmlNode&) {
        input.setAttribute(u"value", held).setAttribute(u"checkvalue", on).setAttribute(u"uncheckvalue", off);
        setChecked(input, !held.empty() && held == on);
    });
}

// A field that takes any value in the place of a check box or of radio buttons
void makeField(ShrXmlNode& box, const ShrXmlNode& choice, const ShrXmlNode& designed, std::u16string_view key) {
    // Read from the whole box, since the choice at hand may be a radio button that is not the
    // checked one.
    const std::u16string held = heldValue(box);
    designBox(box, std::vector(choice.attributes), designed, key, [&](ShrXmlNode& field, const ShrXmlNode&) {
        for (const std::u16string_view mark : {u"checked", u"checkvalue", u"uncheckvalue"})
            field.removeAttribute(mark);
        field.setAttribute(u"value", held);
    });
}

// The input takes the value of the selected option, not the words that the list shows; with
// several selected the last one counts. The options may go only after that.
void makeTextInput(ShrXmlNode& list) {
    list.name = u"input";
    for (const ShrXmlNode& option : list.elements())
        if (option.attribute(u"selected"))
            list.setAttribute(u"value", valueOf(option, u"value"));
    list.children.clear();
}

} // namespace

std::unique_ptr<RFXHTMLTemplateParser> RFXHTMLTemplateParser::of(RFInstance& instance) {
    RFInstance* design = rfDesignCopyOf(instance);
    RFInstance& owner = design && !design->report->output->xhtmlExport->templates.empty() ? *design : instance;
    const RFXHTMLExport& settings = *owner.report->output->xhtmlExport;
    const std::u16string_view name = rfInstanceEvalStringProperty(owner, kFirstRow, settings.useTemplate);
    const RFExportTemplate* found = name.empty() ? nullptr : rfFindTemplate(settings.templates, name);
    if (!found)
        return nullptr;
    std::u16string error;
    auto parser = Load(static_cast<const RFXHTMLTemplate*>(found)->xhtml, error);
    if (!parser) {
        rfShowMessage(instance, error, rfLoadMessage(RFMessage::xmlErrorTitle));
        instance.stopIfEnded();
    }
    return parser;
}

std::unique_ptr<RFXHTMLTemplateParser> RFXHTMLTemplateParser::Load(std::u16string_view text, std::u16string& error) {
    ShrParsedXml parsed = ShrParseXml(text);
    if (!parsed) {
        error = parsed.error->text();
        return nullptr;
    }
    auto parser = std::make_unique<RFXHTMLTemplateParser>();
    parser->m_document = std::move(parsed.document);
    const ShrXmlNode& root = *parser->m_document.root();
    const std::u16string_view name = valueOf(root, u"name");
    // For a root named page_dataForm the prefix is page. A name without that ending part leaves it
    // empty.
    if (const size_t end = name.find(u"_dataForm"); end != name.npos)
        parser->m_prefix = name.substr(0, end);
    parser->addToIndex(root);
    return parser;
}

// emplace keeps what is there, and a parent is entered before its children, so the outer element
// wins. A box whose class is an object's name thus hides the control inside it in m_byAnything,
// while m_byName still finds the control. A class attribute is entered as one whole, blanks
// included.
void RFXHTMLTemplateParser::addToIndex(const ShrXmlNode& element) {
    for (const std::u16string_view attribute : {u"name", u"src", u"id", u"class"})
        if (const std::u16string_view value = valueOf(element, attribute); !value.empty())
            m_byAnything.emplace(value, &element);
    if (const std::u16string_view name = valueOf(element, u"name"); !name.empty())
        m_byName.emplace(name, &element);
    for (const ShrXmlNode& child : element.elements())
        addToIndex(child);
}

const ShrXmlNode* RFXHTMLTemplateParser::FindElement(const Index& index, std::u16string_view key) const {
    // With the prefix page, the key price is sought as page_price first and as price after that.
    auto found = index.find(rfJoined(m_prefix, u'_', key));
    if (found == index.end())
        found = index.find(key);
    return found == index.end() ? nullptr : found->second;
}

std::u16string_view RFXHTMLTemplateParser::ReadStyle(std::u16string_view key) const {
    const ShrXmlNode* element = FindElement(m_byAnything, key);
    return element ? valueOf(*element, u"style") : u"";
}

bool RFXHTMLTemplateParser::IsElementIdentified(std::u16string_view key) const {
    const ShrXmlNode* element = FindElement(m_byAnything, key);
    return element && (!valueOf(*element, u"id").empty() ||
                       (!valueOf(*element, u"name").empty() && !valueOf(*element, u"class").empty()));
}

void RFXHTMLTemplateParser::mergeAttributes(ShrXmlNode& generated, std::u16string_view key) const {
    if (const ShrXmlNode* designed = FindElement(m_byAnything, key))
        copyAttributes(generated, *designed, key);
}

void RFXHTMLTemplateParser::MergeTree(ShrXmlNode& generated, std::u16string_view key) const {
    // A link is sought under the key with _a behind it, and only among names. Without a match it
    // keeps its attributes, but its children are still visited.
    if (generated.name == u"a") {
        if (const ShrXmlNode* designed = FindElement(m_byName, rfJoined(key, u"_a")))
            copyAttributes(generated, *designed, key);
    } else if (const ShrXmlNode* designed = FindElement(generated.attribute(u"name") ? m_byName : m_byAnything, key)) {
        // The list becomes an input before the element names are compared below, so a text input
        // of the template then matches it.
        if (generated.name == u"select" && valueOf(*designed, u"type") == u"text")
            makeTextInput(generated);
        // A protected row may show as text what the template has as a control.
        if (generated.name == designed->name || !designed->attribute(u"name") == !generated.attribute(u"name"))
            copyAttributes(generated, *designed, key);
    }

    // Sought by name even when the generated element has none, since a box without a name may hold
    // the control that has it.
    const ShrXmlNode* control = FindElement(m_byName, key);
    const std::u16string_view wanted = control ? valueOf(*control, u"type") : u"";
    for (ShrXmlNode& child : generated.children) {
        if (!child.isElement() || (generated.name != u"a" && !child.attribute(u"name")))
            continue;
        const std::u16string_view type = valueOf(child, u"type");
        // Each of the three rebuilding functions clears the children that this loop runs over, so
        // the loop must end with the call. A wanted type that is not empty also means that control
        // is not null.
        if (type == u"checkbox" && wanted == u"radio")
            return makeRadioButtons(generated, child, *control, key);
        if (type == u"radio" && wanted == u"checkbox")
            return makeCheckBox(generated, *control, key);
        if (isChoice(child) && !wanted.empty() && control->name == u"input" && !isChoice(*control))
            return makeField(generated, child, *control, key);
        MergeTree(child, key);
    }
}
