/*
 * Walks the properties of a report, gathers those whose expression is still deferred, and words
 * each as a sentence that tells the author where it stands. A Collector serves one call: isNew
 * decides what is told, add files it as a fault of its own or as the consequence of another faulty
 * field, and run moves one of the two lists out. rfGapsOnPages then keeps those that leave a gap
 * and goes down into nested reports.
 */
#include "rf/engine/definition/faulty_expressions.h"

#include "rf/engine/definition/bands/group.h"
#include "rf/engine/definition/mistakes.h"
#include "rf/engine/expr/explain.h"
#include "rf/engine/objects/nested/report_object.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <set>

namespace {
class Collector {
public:
    explicit Collector(RFInstance& instance) : m_instance(instance) {}

    std::vector<RFFaultyExpression> run() {
        std::set<std::pair<const RFGob*, std::u16string_view>> copies;
        m_instance.report->forEachObject([&](RFGob& object) {
            object.attributes().forEachProperty(object, [&](RFProperty& property, const RFAttribute& attribute) {
                // Copies of one designed object would repeat the same fault, so the pair of first
                // copy and attribute lets one of them through.
                if (isNew(property) && !object.flags.has(RFObjectFlag::labelCopy) &&
                    copies.insert({&rfFirstCopyOf(m_instance, object), attribute.name}).second)
                    add(rfNameForAuthors(m_instance, object), attribute.name, *property);
            });
        });
        // Groups come before the walk over the report, so that a break is told with its group,
        // level 0 as "group 1", and m_seen keeps the later walk from telling it again without an
        // owner.
        for (const auto& group : m_instance.report->groups)
            for (const RFProperty& property : group->breaks)
                if (isNew(property))
                    add(u"group " + ShrIntegerText(group->level + 1), u"by", *property);
        // The others belong to the report, its bands and the validation rules of its columns.
        m_instance.report->forEachProperty([&](RFProperty& property, const RFAttribute& attribute) {
            if (isNew(property))
                add(u"", attribute.name, *property);
        });
        // Two that name each other are the ones to mend.
        return m_own.empty() ? std::move(m_consequences) : std::move(m_own);
    }

private:
    // Asking also marks: a second question about the same expression answers false, even if the
    // caller dropped the first.
    bool isNew(const RFProperty& property) {
        return property && property->deferred && m_seen.insert(&*property).second;
    }

    void add(const std::u16string& owner, std::u16string_view attribute, const RFPropertyExpr& property) {
        const std::u16string place = property.line > 1 ? u"line " + ShrIntegerText(property.line) : u"";
        std::u16string text = owner + (owner.empty() || place.empty() ? u"" : u", ") + place;
        text += text.empty() ? u"" : u": ";
        const bool isRule = attribute.empty();
        text += isRule ? u"The validation \"" + property.source + u"\" does not compile." +
                             rfExprRemark(m_instance, property.source)
                       : std::u16string(attribute) + u"=\"" + property.source + u"\" does not compile. " +
                             rfExprExplain(m_instance, attribute, property);
        // What is searched begins behind the first tab. Without a tab, npos + 1 is 0 and the whole
        // source is searched.
        const std::u16string_view source = property.source;
        auto& list =
            rfFaultyFieldIn(m_instance, source.substr(source.find(u'\t') + 1)).empty() ? m_own : m_consequences;
        list.push_back({std::move(text), !isRule && rfHasNoDefault(property.expected)});
    }

    RFInstance& m_instance;
    std::set<const RFPropertyExpr*> m_seen;
    std::vector<RFFaultyExpression> m_own, m_consequences;
};
} // namespace

std::vector<RFFaultyExpression> rfFaultyExpressions(RFInstance& instance) {
    return Collector(instance).run();
}

std::u16string rfGapsOnPages(RFInstance& instance) {
    std::u16string gaps;
    const auto add = [&](const std::u16string& text) { gaps += (gaps.empty() || text.empty() ? u"" : u"\n") + text; };
    for (const RFFaultyExpression& fault : rfFaultyExpressions(instance))
        if (fault.leavesGap)
            add(fault.text);
    // The nested reports are gathered first, and the recursion begins when the walk has ended.
    std::vector<RFReportGob*> nested;
    instance.report->forEachObject([&](RFGob& object) {
        if (RFReportGob* const report = rfAsNestedReport(&object); report && !report->labelOriginal)
            nested.push_back(report);
    });
    // Each level puts its name in front, as in "outer: inner: ...", but only before the first line
    // of what the child returns.
    for (RFReportGob* const report : nested)
        if (RFInstance* const child = report->child())
            if (const std::u16string inside = rfGapsOnPages(*child); !inside.empty())
                add(report->dataObject + u": " + inside);
    return gaps;
}
