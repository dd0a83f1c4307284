// Rows as a template says. The document is laid over the template, element by element; what has no place there is
// passed over. Each innermost marked element begins a row. Values before it hold for the rows to come, those in and
// behind it for the rows so far, each as far as its own element and band reach.
#include "rf/output/import/xml_rows.h"

#include "rf/output/xml/template_language.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

using Kind = ShrXmlNode::Kind;
using Choice = std::function<bool(const RFXMLTemplateItem&)>;
constexpr size_t kNone = SIZE_MAX;

// Fields are numbered in the order of the template.
struct Pattern {
    std::string name;
    std::vector<std::pair<std::string, size_t>> attributes;
    std::vector<Pattern> children;
    std::vector<size_t> texts = {kNone}; // before each child, and behind the last
    size_t firstField = 0, endField = 0;
    size_t bandStart = kNone;

    bool isRow = false;
    size_t renewsUpTo = 0; // at its start the fields from its first up to this one are forgotten
};

class RowsByTemplate final : public RFXMLRowFinder {
public:
    RowsByTemplate(const ShrXmlNode& root, const Choice& isWanted) {
        m_root = read(root, u"", isWanted);
        findRow(m_root, m_root.endField);
    }

    RFXMLRows takeRows() override { return std::move(m_rows); }

private:
    struct Open {
        const Pattern* pattern;
        size_t next = 0; // of its children
        size_t textAt = 0;
    };
    struct Held {
        RFXMLRows::Field value;
        size_t fromRow = 0;
    };

    Pattern read(const ShrXmlNode& element, std::u16string location, const Choice& isWanted) {
        location += u"/" + element.name;
        const auto offer = [&](const std::u16string& name, std::u16string_view text) {
            if (!isWanted({location, name, std::u16string(ShrTrim(rfXmlExpressionIn(text).value_or(text)))}))
                return kNone;
            m_held.emplace_back();
            return m_held.size() - 1;
        };
        Pattern pattern = {.name = ShrToUtf8(element.localName()), .firstField = m_held.size()};
        for (const ShrXmlAttribute& attribute : element.attributes)
            if (const size_t field = offer(attribute.name, attribute.value); field != kNone)
                pattern.attributes.emplace_back(ShrToUtf8(attribute.name), field);
        for (const ShrXmlNode& child : element.children) {
            if ((child.kind == Kind::text || child.kind == Kind::cdata) && pattern.texts.back() == kNone)
                pattern.texts.back() = offer({}, child.value);
            if (!child.isElement())
                continue;
            if (pattern.bandStart == kNone && std::ranges::any_of(child.attributes, rfXmlIsBandMarker))
                pattern.bandStart = pattern.children.size();
            pattern.children.push_back(read(child, location, isWanted));
            pattern.texts.push_back(kNone);
        }
        pattern.endField = m_held.size();
        return pattern;
    }

    static bool holdsBand(const Pattern& pattern) {
        return pattern.bandStart != kNone || std::ranges::any_of(pattern.children, holdsBand);
    }

    // Without any marker, a row is the innermost element that holds all fields.
    void findRow(Pattern& pattern, size_t reach) {
        pattern.renewsUpTo = reach;
        const bool isMarked = holdsBand(m_root);
        const auto inner = std::ranges::find_if(pattern.children, [&](const Pattern& child) {
            return isMarked ? holdsBand(child) : child.firstField == 0 && child.endField == m_held.size();
        });
        Pattern* band = pattern.bandStart == kNone ? nullptr : &pattern.children[pattern.bandStart];
        if (band)
            band->renewsUpTo = pattern.endField;
        if (inner != pattern.children.end())
            return findRow(*inner, std::max(inner->renewsUpTo, inner->endField));
        Pattern& row = band ? *band : pattern;
        row.isRow = true;
        m_firstRowField = row.firstField;
    }

    // Names may repeat, so the search goes on from the last match: to the end, through the band, through the rest.
    static const Pattern* childFor(Open& parent, std::string_view name) {
        const std::vector<Pattern>& children = parent.pattern->children;
        for (const size_t from : {parent.next, parent.pattern->bandStart, size_t(0)})
            for (size_t i = from; i < children.size(); ++i)
                if (children[i].name == name) {
                    parent.next = i + 1;
                    return &children[i];
                }
        return nullptr;
    }

    void open(std::string_view name, std::span<const Attribute> attributes) override {
        const Pattern* pattern = m_strangers > 0 ? nullptr : &m_root;
        if (pattern && !m_open.empty()) {
            endText();
            pattern = childFor(m_open.back(), name);
        }
        if (!pattern)
            return void(++m_strangers);
        for (size_t field = pattern->firstField; field < pattern->renewsUpTo; ++field)
            m_held[field] = {{}, m_rows.count()};
        if (pattern->isRow)
            beginRow();
        for (const auto& [wanted, field] : pattern->attributes)
            if (const auto found = std::ranges::find(attributes, wanted, &Attribute::name); found != attributes.end()) {
                set(field, {m_rows.texts.size(), found->value.size()});
                m_rows.texts += found->value;
            }
        m_open.push_back({pattern, 0, m_rows.texts.size()});
    }

    void close() override {
        if (m_strangers > 0)
            return void(--m_strangers);
        endText();
        m_open.pop_back();
        if (!m_open.empty())
            m_open.back().textAt = m_rows.texts.size();
    }

    size_t textField() const { return m_open.back().pattern->texts[m_open.back().next]; }

    void addText(std::string_view piece) override {
        if (m_strangers == 0 && textField() != kNone)
            m_rows.texts += piece;
    }

    void endText() {
        if (const size_t at = m_open.back().textAt; textField() != kNone)
            set(textField(), {at, m_rows.texts.size() - at});
    }

    void beginRow() {
        for (size_t field = 0; field < m_held.size(); ++field)
            m_rows.fields.push_back(field < m_firstRowField ? m_held[field].value : RFXMLRows::Field());
        m_rows.ends.push_back(m_rows.fields.size());
    }

    void set(size_t field, RFXMLRows::Field value) {
        Held& held = m_held[field];
        held.value = value;
        for (; field >= m_firstRowField && held.fromRow < m_rows.count(); ++held.fromRow)
            m_rows.fields[held.fromRow * m_held.size() + field] = value;
    }

    std::vector<Held> m_held; // by field
    Pattern m_root;
    size_t m_firstRowField = 0;
    std::vector<Open> m_open;
    int m_strangers = 0; // open elements that have no place in the template
    RFXMLRows m_rows;
};

} // namespace

std::unique_ptr<RFXMLRowFinder> rfXmlRowsByTemplate(const ShrXmlNode& root, const Choice& isWanted) {
    return std::make_unique<RowsByTemplate>(root, isWanted);
}
