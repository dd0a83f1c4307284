/*
 * Collects the styles of a page's elements and writes them as a style sheet with few repetitions.
 * apply() is called for each element: it gets the shared rule for the look from ruleFor(), and
 * writes position and size as a separate rule for the element's class. WriteString() then puts out
 * the shared rules followed by the places, and turns marked class names into one selector for each
 * line of rows. documentText() reads that same text back into XML, so the two depend on one
 * format: selectors, braces and a line break behind each rule.
 */
#include "rf/output/xhtml/css_writer.h"
#include "rf/output/web/css.h"
#include "rf/output/xhtml/elements.h"
#include "runtime/text/pieces.h"
#include "runtime/value/number_text.h"
#include "runtime/xml/characters.h"
#include "runtime/xml/writer.h"

#include <algorithm>

namespace {

// Old browsers take only so many selectors in a rule, and a file can only be cut between rules.
constexpr size_t kLongestSelectors = 16'000;

void writePlace(RFMarkup& out, const RFXHTMLStyle& given) {
    const RFWebStyle& style = given.style;
    const bool isInPixels = given.isInPixels;
    // An element without a place is positioned relatively even if it is absolute, and its offsets
    // are left out below.
    out.ascii(style.isAbsolute && style.isPlaced ? "position:absolute;" : "position:relative;");
    if (style.x != kUnset && style.isPlaced)
        out.ascii(given.isFromRight ? "right:" : "left:") << RFLengthText{style.x, isInPixels} << u';';
    if (style.y != kUnset && style.isPlaced)
        out << u"top:" << RFLengthText{style.y, isInPixels} << u';';
    if (style.isWidthInPercent)
        out << u"width:" << style.width << u"%;";
    else if (style.width != kUnset)
        out << u"width:" << RFLengthText{style.width, isInPixels} << u';';
    if (style.height != kUnset)
        out << u"height:" << RFLengthText{style.height, isInPixels} << u';';
}

// Declarations of the template replace the computed ones. One without a value removes it.
std::u16string merged(std::u16string_view computed, std::u16string_view designed) {
    RFMarkup kept, added;
    std::vector<std::u16string> names;
    while (!designed.empty()) {
        std::u16string_view value = ShrTakePiece(designed, u';');
        if (value.find(u':') == value.npos)
            break;
        // The name is noted before its value is checked, so a declaration with an empty or refused
        // value still removes the computed one. Computed "color:red;width:5px;" with designed
        // "color:;width:9px" gives "width:9px;".
        std::u16string& name = names.emplace_back(ShrTakePiece(value, u':'));
        std::erase_if(name, [](char16_t c) { return c <= u' '; });
        // The leading hyphen of a vendor's property is no start for an XML name, so it is skipped
        // for the check. Braces and line breaks are refused because they would end a rule early,
        // here and where the sheet is taken apart again.
        if (!ShrIsXmlBlank(value) && ShrIsXmlName(name.starts_with(u'-') ? name.substr(1) : name) &&
            value.find_first_of(u"<>{}\r\n") == value.npos)
            added << name << u':' << value << u';';
    }
    while (!computed.empty()) {
        const std::u16string_view declaration = ShrTakePiece(computed, u';');
        if (std::ranges::count(names, declaration.substr(0, declaration.find(u':'))) == 0)
            kept << declaration << u';';
    }
    return rfJoined(kept, added);
}

} // namespace

size_t RFCSSWriter::ruleFor(const RFXHTMLStyle& given) {
    const RFWebLook& look = given.style;
    // Covers only a part of what makes up a look, so different ones can share a hash; the loop
    // compares them in full.
    const size_t hash = (reinterpret_cast<size_t>(look.font) * 31 + look.textColor) * 31 + look.backgroundColor;
    for (auto [known, end] = m_looks.equal_range(hash); known != end; ++known)
        if (known->second.look == look && known->second.more == given.more && known->second.designed == given.designed)
            return known->second.rule;

    const std::u16string declarations =
        merged(rfJoined(rfCssOf(look, {.browser = m_browser, .growsByBorders = !m_browser.isMsie()}), given.more),
               given.designed);
    // Different looks can come to the same declarations and then share a rule. The number is an
    // index into m_rules, so a new entry has to be followed by its push_back before anything else
    // is added.
    const auto [numbered, isNew] = m_ruleNumbers.try_emplace(declarations, m_rules.size());
    if (isNew)
        m_rules.push_back({declarations, {}});
    m_looks.emplace(hash, Look{look, std::u16string(given.more), std::u16string(given.designed), numbered->second});
    return numbered->second;
}

void RFCSSWriter::apply(ShrXmlNode& element, std::u16string_view className, const RFXHTMLStyle& given) {
    if (given.style.hasOwnDirection || given.style.isRightToLeft)
        element.setAttribute(u"dir", given.style.hasOwnDirection ? u"auto" : u"rtl");
    element.setAttribute(u"class", className);
    if (m_linesShareRules && className.find(kRowMark) != className.npos)
        element.setAttribute(u"class", rfJoined(className, u' ', rfWithRowNumbers(className, 0)));
    const size_t rule = ruleFor(given);
    if (given.isOfRow && given.designed.empty()) {
        const RFWebStyle& at = given.style;
        // Rows repeat the same look and place with other class names. The first one gets the
        // rules; a later one carries that class beside its own and adds nothing to the sheet.
        // Designed elements are left out, as their declarations are not part of this key.
        const auto [first, isNew] = m_firstRows.try_emplace(
            {rule, at.x, at.y, at.width, at.height, at.isPlaced, at.isAbsolute, at.isWidthInPercent, given.isFromRight},
            className);
        if (!isNew) {
            element.setAttribute(u"class", rfJoined(className, u' ', first->second));
            return;
        }
    }
    writePlace(m_place.clear(), given);
    if (!given.designed.empty()) {
        // Merged again, because ruleFor() did so only for the look: a designed width also has to
        // replace the one written here. The result is a string of its own, so the buffer can be
        // cleared after it.
        const std::u16string place = merged(m_place.view(), given.designed);
        m_place.clear() << place;
    }
    if (!given.isOfRow) {
        if (const auto known = m_classes.find(className); known != m_classes.end()) {
            // The class already has its rules from another element. If this one differs, it gets
            // all its declarations inline, where they outrank the class. "all:revert" has to come
            // first, since it would undo whatever stood before it.
            if (known->second.first != rule || known->second.second != m_place.view())
                element.setAttribute(u"style", rfJoined(u"all:revert;", m_rules[rule].declarations, m_place));
            return;
        }
        m_classes.try_emplace(std::u16string(className), rule, m_place.view());
    }
    ((m_rules[rule].selectors += u'.') += className) += u',';
    addRule(className, m_place.view());
}

void RFCSSWriter::addRule(std::u16string_view className, std::u16string_view declarations) {
    m_places << u'.' << className << u'{' << declarations << u"}\n";
}

std::u16string RFCSSWriter::WriteString(int pageRows, int rowsInLine) const {
    // If lines share their rules, the first line is enough, because apply() gives the elements a
    // class with row number 0.
    pageRows = m_linesShareRules ? rowsInLine : pageRows;
    RFMarkup out, selectors;
    const auto addSelector = [&](std::u16string_view selector) {
        const size_t mark = selector.find(kRowMark);
        if (mark == selector.npos) {
            selectors << selector << u',';
            return;
        }
        const size_t end = selector.find(kRowMark, mark + 1);
        const std::u16string_view before = selector.substr(0, mark), behind = selector.substr(end + 1);
        // The number behind the mark is the row within the line. With 2 rows in a line and 6 on
        // the page, 1 gives the selectors for 1, 3 and 5. rowsInLine has to be above 0, or the
        // loop would not advance.
        for (int row = rfReadLeadingInteger(selector.substr(mark + 1)); row < pageRows; row += rowsInLine)
            selectors << before << row << behind << u',';
    };
    const auto addRule = [&](std::u16string_view declarations) {
        for (std::u16string_view rest = selectors.view(); !rest.empty() && !declarations.empty();) {
            // Each selector ends in a comma, so the last character is a valid cut if none is found
            // from 16,000 on. 40,000 characters make three rules with the same declarations. Empty
            // declarations write nothing.
            const size_t end = std::min(rest.find(u',', kLongestSelectors), rest.size() - 1);
            out << rest.substr(0, end) << u'{' << declarations << u"}\n";
            rest.remove_prefix(end + 1);
        }
        selectors.clear();
    };
    for (const SharedRule& rule : m_rules) {
        for (std::u16string_view rest = rule.selectors; !rest.empty();)
            addSelector(ShrTakePiece(rest, u','));
        addRule(rule.declarations);
    }
    // Without marks there is nothing to repeat, and the places can go out as they are. They stand
    // behind the shared rules in both cases, so that they win where both set a property.
    if (m_places.view().find(kRowMark) == std::u16string_view::npos)
        return (out << m_places).release();
    for (std::u16string_view rest = m_places.view(); !rest.empty();) {
        std::u16string_view rule = ShrTakePiece(rest, u'\n');
        addSelector(ShrTakePiece(rule, u'{'));
        // The last character is the closing brace, which the lambda writes itself.
        addRule(rule.substr(0, rule.size() - 1));
    }
    return out.release();
}

std::u16string RFCSSWriter::documentText() const {
    ShrXmlDocument document;
    ShrXmlNode& root = document.top->addElement(u"Stylesheet");
    const std::u16string text = WriteString();
    // ".a,.b{color:red;}" becomes a rule with two selectors and a declaration element named color
    // with the text "red". The line break is taken off at the end of each round, or it would begin
    // the next selector.
    for (std::u16string_view rest = text; !rest.empty();) {
        ShrXmlNode& rule = root.addElement(u"rule");
        for (std::u16string_view selectors = ShrTakePiece(rest, u'{'); !selectors.empty();)
            rule.addElement(u"selector").addText(ShrTakePiece(selectors, u','));
        ShrXmlNode& list = rule.addElement(u"declarations");
        for (std::u16string_view declarations = ShrTakePiece(rest, u'}'); !declarations.empty();) {
            std::u16string_view value = ShrTakePiece(declarations, u';');
            ShrXmlNode& property = list.addElement(ShrXmlName(ShrTakePiece(value, u':')));
            property.addText(value);
        }
        ShrTakePiece(rest, u'\n');
    }
    return ShrXmlDocumentText(document);
}

size_t rfCssSplitPoint(std::string_view text) {
    constexpr size_t kLargestFile = 0x2C000;
    // Gives the length of the first part. A text of 300,000 bytes is cut behind the first line
    // break from byte 100,000 on, and as rules end in line breaks, none is torn apart. A text
    // within the limit, or without such a break, stays whole.
    const size_t end = text.size() > kLargestFile ? text.find('\n', text.size() / 3) : text.npos;
    return end == text.npos ? text.size() : end + 1;
}
