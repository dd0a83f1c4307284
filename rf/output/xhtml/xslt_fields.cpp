/*
 * Takes from an object's element what may change from row to row and leaves a skeleton that can
 * serve as an XSLT template. The constructor works out the kind from tags and attributes, finds
 * the row's place in the marked names and, unless the object is fixed, walks the element with
 * take(). That walk moves value, markup, row attributes and tab index into the field and leaves
 * marks where a template has to fill them in again. The element itself is changed, so it must be
 * compared or copied only afterwards.
 */
#include "rf/output/xhtml/xslt_fields.h"

#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/web/markup.h"
#include "runtime/value/number_text.h"

#include <algorithm>

namespace {

using Kind = RFXSLTField::Kind;
using Text = std::u16string_view;

constexpr int kTabIndexes = 32768;

// Judges the element itself first, then its children in order, and the first child that gives a
// kind decides. A span around an input therefore takes the kind of the input. The content of a
// link is not looked at: a span whose first telling child is a link is an anchor.
Kind kindOf(const ShrXmlNode& element) {
    const auto type = element.attribute(u"type");
    if (element.name == u"select")
        return Kind::dropDownList;
    if (element.name == u"input")
        return type == u"radio"                         ? Kind::radioButtons
               : type == u"checkbox"                    ? Kind::checkBox
               : type == u"text" || type == u"password" ? Kind::textInput
                                                        : Kind::fixed;
    if (element.name != u"div" && element.name != u"span" && element.name != u"textarea")
        return Kind::fixed;
    if (element.attribute(kMarkup))
        return Kind::text;
    for (const ShrXmlNode& child : element.children) {
        if (!child.isElement() && child.name == kValueText)
            return Kind::text;
        if (const Kind kind = child.isElement() ? kindOf(child) : Kind::fixed; kind != Kind::fixed)
            return kind;
        if (child.name == u"a")
            return Kind::anchor;
    }
    return Kind::fixed;
}

// The place between the marks of a name; nothing when there are none.
std::optional<int> placeIn(Text name) {
    const size_t at = name.find(kRowMark);
    return at == name.npos ? std::nullopt : std::optional(int(rfReadLeadingInteger(name.substr(at + 1))));
}

} // namespace

bool rfServesOtherPages(const RFXHTMLGenArgs& args) {
    return args.pagingMethod == RFHtmlPaging::callback;
}

void rfTakeRowAttributes(ShrXmlNode& element, std::vector<ShrXmlAttribute>& taken, int number,
                         const RFXHTMLGenArgs& args) {
    // The outermost element has number 0 and gets the bare prefix. Inner ones get "x1.", "x2." and
    // so on, so that a test with starts-with picks the attributes of one element alone.
    const std::u16string prefix = number ? rfJoined(u'x', number, u'.') : std::u16string(kOfRow);
    const size_t before = taken.size();
    std::erase_if(element.attributes, [&](const ShrXmlAttribute& attribute) {
        const bool isOfRow = attribute.name.starts_with(kOfRow);
        if (isOfRow || attribute.name == u"style")
            taken.push_back({prefix + attribute.name.substr(isOfRow ? kOfRow.size() : 0), attribute.value});
        return isOfRow || attribute.name == u"style";
    });
    // When other pages are served, the outermost element is marked even if this row gave nothing:
    // a later row may bring attributes, and the style sheet is not made again for it.
    if (taken.size() > before || (number == 0 && rfServesOtherPages(args)))
        element.setAttribute(kRowAttributes, prefix);
}

RFXSLTField::RFXSLTField(ShrXmlNode& element, const RFXHTMLGenArgs& args, const Line& line)
    : kind(kindOf(element)), name(element.value), mayDiffer(element.attribute(kBand) == u"detail"), m_args(args),
      m_line(line) {
    element.removeAttribute(kBand);
    for (const Text attribute : {u"class", u"name", u"id"})
        if (const auto found = placeIn(element.attribute(attribute).value_or(u""))) {
            place = *found;
            isOfRow = true;
            break;
        }
    isOfRow |= line.isDetail;
    // An otherwise fixed element in a row that may differ altogether becomes a button, which gives
    // it an element of its own in the data. Other fixed elements keep their content for the band's
    // template.
    if (kind == Kind::fixed && line.isDetail && mayDiffer)
        kind = Kind::button;
    if (kind == Kind::fixed)
        return;
    take(element);
    // This has to follow the walk, because isChosen is final only when the last button has been
    // seen.
    if (std::vector<std::u16string> tested; kind == Kind::radioButtons)
        markUntested(element, tested);
}

void RFXSLTField::takeAttributes(ShrXmlNode& element) {
    rfTakeRowAttributes(element, attributes, m_elements++, m_args);
    const auto takeOne = [&](Text attribute) {
        if (const auto text = element.attribute(attribute)) {
            attributes.push_back({std::u16string(attribute), std::u16string(*text)});
            element.removeAttribute(attribute);
        }
    };
    if (m_line.isRepeated && element.name == u"a")
        takeOne(u"href"), takeOne(u"target");
    if (kind == Kind::button && element.name == u"img")
        takeOne(u"src");
}

// The index grows with the row, by the count of columns.
void RFXSLTField::takeTabIndex(ShrXmlNode& element) {
    const auto index = std::ranges::find(element.attributes, Text(u"tabindex"), &ShrXmlAttribute::name);
    // A negative index is the same in all rows and stays as it is.
    if (!isOfRow || index == element.attributes.end() || index->value.starts_with(u'-') || m_line.row < 0)
        return;
    // Reckons back to row 0. With 4 columns, index 14 in row 3 gives 14 - 12 = 2. Index 5 in row
    // 10 gives -35, and the second step brings it back into range as 32733.
    const int64_t first = rfReadLeadingInteger(index->value) - int64_t(m_line.row) * m_args.instance->columns->count();
    tabIndex = int((first % kTabIndexes + kTabIndexes) % kTabIndexes);
    *index = {std::u16string(kTabIndexHere), {}};
}

void RFXSLTField::takeInput(ShrXmlNode& input) {
    const auto text = input.attribute(u"value");
    // Radio buttons keep their value attribute, since the template tests each button against its
    // own. The field's value is then that of the checked button.
    if (kind != Kind::radioButtons) {
        value = text.value_or(u"");
        input.removeAttribute(u"value");
    }
    isChosen |= input.attribute(u"checked").has_value();
    if (kind == Kind::radioButtons && input.attribute(u"checked"))
        value = text.value_or(u"");
    input.removeAttribute(u"checked");
    // Where "checkvalue" is used, the test does not depend on the state of this row's box. Without
    // it, an unchecked box that holds "N" leads to the test "anything but N".
    const auto on = rfServesOtherPages(m_args) ? input.attribute(u"checkvalue") : std::nullopt;
    testedValue = on.value_or(value);
    testsForIt = isChosen || on;
}

void RFXSLTField::takeList(ShrXmlNode& list) {
    list.children.remove_if([&](ShrXmlNode& option) {
        const std::u16string data(option.attribute(u"value").value_or(u""));
        // The value is read before the entry may be removed below, so a selected value that is
        // missing from the list still reaches the data.
        if (option.attribute(u"selected"))
            value = data;
        option.removeAttribute(u"selected");
        if (option.attribute(u"notinoption")) {
            // A list without an empty entry gets one in the browser.
            if (!data.empty())
                attributes.push_back({u"notinoption", u"true"});
            return true;
        }
        return false;
    });
}

// Marks radio buttons that are never tested for the value: the second of two with one value, and one without a value
// while no button is chosen.
void RFXSLTField::markUntested(ShrXmlNode& element, std::vector<std::u16string>& tested) const {
    for (ShrXmlNode& child : element.children) {
        if (child.name == u"input" && child.attribute(u"type") == u"radio") {
            const std::u16string data(child.attribute(u"value").value_or(u""));
            // An empty value is tested as "no content", and the data has no content while nothing
            // is chosen. Without the mark such a button would then appear checked.
            if (std::ranges::count(tested, data) > 0 || (data.empty() && !isChosen))
                child.setAttribute(kUntested, {});
            tested.push_back(data);
        } else if (child.isElement()) {
            markUntested(child, tested);
        }
    }
}

void RFXSLTField::take(ShrXmlNode& element) {
    takeAttributes(element);
    takeTabIndex(element);
    if (kind == Kind::anchor && element.name == u"a" && !m_line.isRepeated)
        name = element.attribute(u"name").value_or(name);
    if (element.name == u"select")
        return takeList(element);
    // Markup moves to the data as a whole and is not walked, so the elements inside it get no
    // numbers.
    if (element.attribute(kMarkup)) {
        element.removeAttribute(kMarkup);
        element.setAttribute(kMarkupHere, {});
        return markup.splice(markup.end(), element.children);
    }
    if (element.name == u"input")
        return takeInput(element);
    for (ShrXmlNode& child : element.children) {
        if (child.isElement())
            take(child);
        else if (child.name == kValueText)
            value = std::exchange(child.value, {});
    }
}
