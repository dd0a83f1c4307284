/*
 * Writes the rows of a report by walking the template's items with a range of rows. Plain items
 * take a row of their range once, while the items from bandStart on are repeated for each part
 * into which endOfGroup divides it. rfXmlWriteRows opens the root element and hands its content to
 * a Walker, which first finds where groups begin if the template has header items. A nested report
 * gets a Walker of its own on the same writer, so its content lands in the element that is open at
 * that moment.
 */
#include "rf/output/xml/rows.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/data_work.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

#include <algorithm>
#include <climits>

namespace {

using Kind = RFXMLItem::Kind;

// What does not repeat shows the first of them.
struct Rows {
    // The end is the row behind the last. In an empty range plain items are still written, for row
    // `first`, but bands are not.
    int first, end;
    bool isBand = false; // a band repeats for them
};

class Walker {
public:
    Walker(ShrXmlWriter& writer, RFInstance& instance, bool hasSchema)
        : m_writer(writer), m_instance(instance), m_texts(instance), m_hasSchema(hasSchema) {}

    // Names that `holder` has are left out, since they are in the same start tag already and XML
    // forbids an attribute twice.
    void attributes(const RFXMLItem& element, int row, const RFXMLItem* holder = nullptr) {
        for (const RFXMLItem::Attribute& attribute : element.attributes)
            if (!holder || !rfXmlHasAttribute(*holder, attribute.name))
                m_writer.attribute(attribute.name, m_texts.of(attribute.value, row, false));
    }

    void rootContent(const RFXMLReadTemplate& read) {
        const bool isComposite = m_instance.presentation == RFPresentation::composite;
        const Rows all = {0, isComposite ? 0 : m_instance.columns->primary.rowCount()};
        if (read.headerCount > 0)
            findGroups(all.end);
        Rows group = {0, 0};
        // With 5 rows and outermost groups beginning at rows 0 and 3, the header items are written
        // for rows 0 to 2 and again for 3 and 4; the rest follows once, for all 5. The test stands
        // at the end so that a report without rows still gets its header items.
        do {
            group = {group.end, read.headerCount > 0 ? endOfGroup({group.end, all.end}, 0) : all.end};
            children(read.root, 0, read.headerCount, group);
        } while (group.end < all.end);
        children(read.root, read.headerCount, read.root.children.size(), all);
    }

private:
    // By the values: after edits the report's own breaks may be stale, and a row would get the header of another group.
    void findGroups(int rowCount) {
        m_outermostBeginning.assign(size_t(rowCount), INT_MAX);
        // The keys are copied first, as evaluating them may run a function of the host that
        // changes the groups.
        std::vector<std::pair<int, RFProperty>> keys;
        for (const auto& group : m_instance.report->groups)
            for (const RFProperty& key : group->breaks)
                keys.emplace_back(group->level, key);
        // Each row keeps the lowest level whose key changes there, and INT_MAX if none does. With
        // region at level 0 and city at level 1, the rows (N, a), (N, b), (S, b) give 0, 1, 0.
        for (const auto& [level, key] : keys) {
            RFValue before;
            for (int row = 0; key && row < rowCount; ++row) {
                RFValue value = rfExprEvaluate(*key, {m_instance, *m_instance.columns, row});
                // Two nulls belong to one group, and a null differs from any value;
                // rfCompareValues gets no nulls.
                const bool isSame = value.isNull() || before.isNull() ? value.isNull() == before.isNull()
                                                                      : rfCompareValues(value, before) == 0;
                if (int& outermost = m_outermostBeginning[size_t(row)]; !isSame)
                    outermost = std::min(outermost, level);
                before = std::move(value);
            }
        }
    }

    // A beginning further out ends the inner groups too, hence the <=. The result lies at least
    // one row on unless the range is empty, so the loops of the callers come to an end. For levels
    // other than kEveryRow findGroups must have run.
    int endOfGroup(Rows range, int level) const {
        const auto begins = [&](int row) { return m_outermostBeginning[size_t(row)] <= level; };
        int row = std::min(range.first + 1, range.end);
        while (level != RFXMLItem::kEveryRow && row < range.end && !begins(row))
            ++row;
        return row;
    }

    void children(const RFXMLItem& parent, size_t from, size_t to, Rows range) {
        // The clamp fits the band to the slice: if it begins behind `to`, all items are plain, and
        // if it begins before `from`, all repeat.
        const size_t band = std::clamp(parent.bandStart, from, to);
        nodes(parent, from, band, range);
        for (Rows part = {0, range.first}; band < to && part.end < range.end;) {
            RFDataWork::stopIfGivenUp();
            part = {part.end, endOfGroup({part.end, range.end}, parent.bandLevel), true};
            nodes(parent, band, to, part);
        }
    }

    // What a band has behind its inner rows shows the last of them.
    void nodes(const RFXMLItem& parent, size_t from, size_t to, Rows range) {
        // In a band for rows 3 to 6 whose children are a name, an element with an inner band and a
        // total, the name shows row 3, the element gets all four rows and the total shows row 6.
        Rows behind = range;
        for (size_t i = from; i < to; ++i) {
            const RFXMLItem& item = parent.children[i];
            const bool hasInnerRows = range.isBand && range.end - range.first > 1 && item.holdsBand();
            node(parent, item, hasInnerRows ? range : behind);
            if (hasInnerRows)
                behind.first = range.end - 1;
        }
    }

    void node(const RFXMLItem& parent, const RFXMLItem& item, Rows range) {
        if (item.kind == Kind::element)
            element(item, range);
        else if (item.isNested())
            nested(parent, item.value, range.first);
        else if (item.kind == Kind::text)
            m_writer.text(m_texts.of(item.value, range.first, m_hasSchema));
        else if (item.kind == Kind::cdata)
            m_writer.cdata(m_texts.of(item.value, range.first, false));
        else
            m_writer.node(ShrXmlNode(item.kind, item.name, item.value.text));
    }

    void element(const RFXMLItem& item, Rows range) {
        m_writer.startElement(item.name, item.holdsText);
        attributes(item, range.first);
        // The text is fetched before anything is written inside the element, since xsi:nil has to
        // go into the start tag.
        if (const RFXMLValue* value = item.onlyText()) {
            const std::u16string_view text = m_texts.of(*value, range.first, m_hasSchema);
            if (text.empty() && item.isNillable && !rfXmlHasAttribute(item, u"xsi:nil"))
                m_writer.attribute(u"xsi:nil", u"true");
            m_writer.text(text);
        } else {
            children(item, 0, item.children.size(), range);
        }
        m_writer.endElement();
    }

    void nested(const RFXMLItem& holder, const RFXMLValue& value, int row) {
        RFReportGob* object = rfAsNestedReport(m_instance.report->FindObjectByName(value.text));
        // The report may have changed since the template was read. If the object is gone, or holds
        // another child than the one read, nothing is written for it.
        if (!value.nested || !object)
            return;
        const RFNestedReport nested(*object, row);
        if (!nested || object->childNumber() != value.childNumber)
            return;
        // The failure of a nested report ends the whole walk, not just this element.
        if (!nested.entry().failure.empty())
            throw RFXMLFailure{nested.entry().failure};
        const RFRowPass pass(*nested.child().columns);
        const auto read = value.readAgain ? value.readAgain(nested.child()) : value.nested;
        Walker walker(m_writer, nested.child(), m_hasSchema);
        // As the first child, the nested report finds the holder's start tag still open, and the
        // attributes of its own root go there, because that root is not written as an element. The
        // comparison uses value.nested, as `read` may be a fresh copy.
        if (rfXmlLeadingNested(holder) == value.nested.get())
            walker.attributes(read->root, 0, &holder);
        rfXmlWriteRemarks(m_writer, *read);
        walker.rootContent(*read);
    }

    ShrXmlWriter& m_writer;
    RFInstance& m_instance;
    RFXMLValueTexts m_texts;
    const bool m_hasSchema;
    std::vector<int> m_outermostBeginning; // by row: the level of a group
};

} // namespace

const RFXMLReadTemplate* rfXmlLeadingNested(const RFXMLItem& element) {
    return element.children.empty() ? nullptr : element.children[0].value.nested.get();
}

bool rfXmlHasAttribute(const RFXMLItem& element, std::u16string_view name) {
    return std::ranges::find(element.attributes, name, &RFXMLItem::Attribute::name) != element.attributes.end();
}

void rfXmlWriteRemarks(ShrXmlWriter& writer, const RFXMLReadTemplate& read) {
    for (const RFXMLItem& remark : read.remarks)
        writer.node(ShrXmlNode(remark.kind, remark.name, remark.value.text));
}

// The root gets the name given here, not the one in the template. Where an attribute is in both
// the list and the template, the template's wins.
void rfXmlWriteRows(ShrXmlWriter& writer, const RFXMLExportContext& context, const RFXMLReadTemplate& read,
                    std::u16string_view rootName, std::span<const ShrXmlAttribute> attributes) {
    Walker walker(writer, context.instance, context.hasSchema());
    writer.startElement(rootName, read.root.holdsText);
    for (const ShrXmlAttribute& attribute : attributes)
        if (!rfXmlHasAttribute(read.root, attribute.name))
            writer.attribute(attribute.name, attribute.value);
    walker.attributes(read.root, 0);
    walker.rootContent(read);
    writer.endElement();
}
