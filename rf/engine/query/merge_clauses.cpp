/*
 * Puts conditions and an order into the text of a select by finding positions in it and joining
 * the pieces around them. rfIsPainterSelect decides between two forms: SQL, where the ShrSql
 * functions find the clauses, and the stored form of the painters, where PainterSelect finds items
 * and counts parentheses. What is added must already be in the form of the select, as nothing is
 * converted here. An empty addition gives the select back unchanged.
 */
#include "rf/engine/query/merge_clauses.h"

#include "runtime/database/select/sql_text.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <initializer_list>

namespace {

constexpr std::u16string_view kPainterSelect = u"cvselect(";

std::u16string join(std::initializer_list<std::u16string_view> parts) {
    std::u16string text;
    for (std::u16string_view part : parts)
        text += part;
    return text;
}

// With "select a from t where x = 1 or y = 2 order by a" and "z = 3" the result is "select a from
// t where (x = 1 or y = 2) and z = 3 order by a". The new conditions go in without parentheses, so
// a caller has to bracket an "or" of its own.
std::u16string mergeSqlWhere(std::u16string_view sql, std::u16string_view conditions) {
    const size_t where = ShrSqlFindClause(sql, u"where"), end = ShrSqlFindEndOfConditions(sql);
    const std::u16string_view rest = sql.substr(end);
    if (where == sql.npos)
        return join({ShrSqlOpenEnded(sql.substr(0, end)), u" where ", conditions, rest.empty() ? u"" : u" ", rest});
    const size_t start = where + std::u16string_view(u"where").size();
    const std::u16string_view old = sql.substr(start, end - start);
    // Otherwise the new conditions would belong to the last alternative only.
    if (ShrSqlFindClause(old, u"or") != old.npos)
        return join({sql.substr(0, start), u" (", ShrSqlOpenEnded(ShrTrim(old)), u") and ", conditions, u" ", rest});
    return join({ShrSqlOpenEnded(sql.substr(0, end)), u" and ", conditions, u" ", rest});
}

// Walks through a stored select from item to item.
class PainterSelect {
public:
    explicit PainterSelect(std::u16string_view text) : m_text(text), m_lower(ShrLower(text)) {}

    size_t find(std::u16string_view item, size_t from = 0) const { return m_lower.find(item, from); }

    struct Stop {
        size_t position = 0;
        std::u16string_view item; // empty at the end of the text
        // ORDER( and ARG( stand behind the parenthesis that closes the select, GROUP( and HAVING(
        // before it. The end of the text counts as behind it, too.
        bool closesSelect() const { return item != u"group(" && item != u"having("; }
    };
    // The first of the items that follow the conditions. Selects nested in conditions are passed over.
    Stop findAfterConditions(size_t from) const {
        for (size_t i = from; i < m_text.size(); i++) {
            if (startsAt(i, u"nest")) {
                i = endOfNested(i);
                continue;
            }
            for (std::u16string_view item : {u"order(", u"group(", u"having(", u"arg("}) {
                if (startsAt(i, item))
                    return {i, item};
            }
        }
        return {m_text.size(), {}};
    }

    // The n-th closing parenthesis before a position, counted backwards from 1.
    size_t closingBefore(size_t position, int n) const {
        // The character at the position itself is not looked at. With fewer than n parentheses the
        // answer is 0.
        while (position > 0) {
            if (m_text[--position] == u')' && --n == 0)
                return position;
        }
        return 0;
    }

    size_t afterLastColumn() const {
        size_t last = 0;
        for (std::u16string_view item : {u"column(", u"compute("}) {
            size_t found = m_lower.rfind(item);
            if (found != m_lower.npos)
                last = std::max(last, found + item.size());
        }
        return last;
    }

private:
    bool startsAt(size_t position, std::u16string_view item) const {
        return std::u16string_view(m_lower).substr(position).starts_with(item);
    }

    // Parentheses in quoted texts do not count.
    size_t endOfNested(size_t from) const {
        int depth = 0;
        bool isQuoted = false;
        // Counting starts at the next "="; without one the rest of the text is passed over.
        for (size_t i = std::min(m_text.find(u'=', from), m_text.size()); i < m_text.size(); i++) {
            if (m_text[i] == u'\'')
                isQuoted = !isQuoted;
            else if (!isQuoted && m_text[i] == u'(')
                depth++;
            else if (!isQuoted && m_text[i] == u')' && --depth <= 0)
                return i;
        }
        return m_text.size();
    }

    // Only viewed, so the text must outlive the object. Positions found in m_lower are used here,
    // which needs both to have the same length.
    std::u16string_view m_text;
    std::u16string m_lower;
};

std::u16string mergePainterWhere(std::u16string_view text, std::u16string_view conditions) {
    PainterSelect select(text);
    size_t where = select.find(u"where(");
    if (where != text.npos) {
        PainterSelect::Stop stop = select.findAfterConditions(where);
        std::u16string_view rest = text.substr(stop.position);
        // Before an ORDER( the nearest parenthesis closes the select and the second one the last
        // WHERE(; before a GROUP( the nearest one closes the WHERE( itself. So "where(a))
        // order(b)" is cut behind "a" and becomes "where(a LOGIC = " and ") new) order(b)", with
        // the parenthesis of the select written anew.
        size_t end = select.closingBefore(stop.position, stop.closesSelect() ? 2 : 1);
        return join({text.substr(0, end), u" LOGIC = \" and \") ", conditions, stop.closesSelect() ? u")" : u"",
                     rest.empty() ? u"" : u" ", rest});
    }

    PainterSelect::Stop stop = select.findAfterConditions(select.afterLastColumn());
    size_t place = stop.position;
    if (stop.closesSelect() && !stop.item.empty()) {
        place = select.closingBefore(stop.position, 1);
    } else if (stop.item.empty()) {
        std::u16string_view end = text.substr(0, text.find_last_not_of(u' ') + 1);
        int closings = 0;
        while (end.ends_with(u')') || end.ends_with(u' ')) {
            closings += end.ends_with(u')');
            end.remove_suffix(1);
        }
        // The conditions go behind the first parenthesis of the closing run, which ends the last
        // item: in "column(a))" that is 1 from the end, in a run of four it is 3. A single
        // parenthesis gets them in front of it.
        place = select.closingBefore(text.size(), closings >= 3 ? closings - 1 : 1);
    }
    return join({text.substr(0, place), u" ", conditions, u" ", text.substr(place)});
}

} // namespace

bool rfIsPainterSelect(std::u16string_view select) {
    return ShrEqualsIgnoringCase(select.substr(0, kPainterSelect.size()), kPainterSelect);
}

std::u16string rfMergeWhereClause(std::u16string_view select, std::u16string_view conditions) {
    if (conditions.empty())
        return std::u16string(select);
    return rfIsPainterSelect(select) ? mergePainterWhere(select, conditions) : mergeSqlWhere(select, conditions);
}

std::u16string rfMergeOrderBy(std::u16string_view select, std::u16string_view order) {
    if (order.empty())
        return std::u16string(select);
    if (rfIsPainterSelect(select)) {
        size_t old = PainterSelect(select).find(u"order(");
        return old == select.npos ? join({select, u" ", order}) : join({select.substr(0, old), order});
    }
    if (const size_t old = ShrSqlFindClause(select, u"order by"); old != select.npos) {
        // The "by" is looked up and 2 is its length, so the select keeps its own spacing between
        // the two words.
        const size_t list = old + ShrSqlFindClause(select.substr(old), u"by") + 2;
        return join({select.substr(0, list), u" ", order});
    }
    // A new order stands before what limits the rows.
    const size_t end = ShrSqlFindBehindTables(select, {u"limit", u"offset", u"fetch", u"for"});
    const std::u16string_view rest = select.substr(end);
    return join({ShrSqlOpenEnded(select.substr(0, end)), u" order by ", order, rest.empty() ? u"" : u" ", rest});
}
