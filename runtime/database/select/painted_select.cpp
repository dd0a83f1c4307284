/*
 * Turns the list of parts into one SQL statement in a single pass. ShrSelectToSql makes one
 * tokenizer and one outermost PaintedSelect, which reads its parentheses first and then what
 * follows them up to the end of the text. Each part is collected in the list or condition of its
 * clause, so sql() can write the clauses in SQL's order whatever order the parts came in. A nested
 * select is a further PaintedSelect on the same tokenizer, and its finished SQL becomes a plain
 * value of the outer one. A failure at any depth gives up the whole text.
 */
#include "runtime/database/select/painted_select.h"

#include "runtime/text/scanner.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <map>

namespace {

constexpr std::u16string_view kKeyword = u"CVSELECT";
constexpr int kDeepestNesting = 50;

class PaintedSelect {
public:
    PaintedSelect(ShrTokenizer& scanner, const ShrSqlWriter& writer, int depth)
        : m_scanner(scanner), m_writer(writer), m_depth(depth) {}

    // Behind the keyword: the parts in parentheses.
    bool read() {
        // The outermost select has depth 0, so 50 levels below it are read and the next one is
        // refused. This bounds the recursion through readValue().
        if (m_depth > kDeepestNesting || !m_scanner.expect(ShrTokenClass::open))
            return false;
        while (!m_scanner.expect(ShrTokenClass::close)) {
            if (!readPart())
                return false;
        }
        return true;
    }
    // Only the outermost select is followed by this. A nested one ends at its parenthesis, so its
    // order has to stand inside.
    bool readOrder() {
        while (!m_scanner.expect(ShrTokenClass::end)) {
            if (!readPart())
                return false;
        }
        return true;
    }

    std::optional<std::u16string> sql() const {
        if (m_columns.empty() || m_tables.empty())
            return std::nullopt;
        std::u16string sql = u"SELECT " + list(m_columns) + u" FROM " + list(m_tables);
        if (!m_where.empty())
            sql += u" WHERE " + m_where;
        if (!m_groups.empty())
            sql += u" GROUP BY " + list(m_groups);
        if (!m_having.empty())
            sql += u" HAVING " + m_having;
        if (!m_order.empty())
            sql += u" ORDER BY " + list(m_order);
        return sql;
    }

private:
    using Values = std::map<std::u16string, std::u16string, std::less<>>; // by name in lower case

    static std::u16string list(const std::vector<std::u16string>& parts) {
        std::u16string text;
        for (const std::u16string& part : parts)
            text += (text.empty() ? u"" : u", ") + part;
        return text;
    }

    bool readPart() {
        const auto word = m_scanner.next(ShrTokenClass::word);
        if (!word)
            return false;
        const std::u16string part = ShrLower(*word);
        const auto values = readValues();
        return values && add(part, *values);
    }

    // The values follow each other without commas. If a name comes twice, the later value replaces
    // the earlier one.
    std::optional<Values> readValues() {
        Values values;
        if (!m_scanner.expect(ShrTokenClass::open))
            return std::nullopt;
        while (!m_scanner.expect(ShrTokenClass::close)) {
            const auto word = m_scanner.next(ShrTokenClass::word);
            if (!word)
                return std::nullopt;
            const std::u16string name = ShrLower(*word);
            auto value = m_scanner.accept(u'=') ? readValue() : std::nullopt;
            if (!value)
                return std::nullopt;
            values[name] = std::move(*value);
        }
        return values;
    }

    std::optional<std::u16string> readValue() {
        // Asked before the loop below, which would take the keyword for an ordinary word. The
        // nested select moves the shared scanner behind its own closing parenthesis, where
        // readValues() goes on.
        if (m_scanner.acceptWord(kKeyword)) {
            PaintedSelect nested(m_scanner, m_writer, m_depth + 1);
            const auto sql = nested.read() ? nested.sql() : std::nullopt;
            return sql ? std::optional(u"(" + *sql + u")") : std::nullopt;
        }
        for (const ShrTokenClass tokenClass : {ShrTokenClass::quoted, ShrTokenClass::word, ShrTokenClass::integer}) {
            if (const auto value = m_scanner.next(tokenClass))
                return std::u16string(*value);
        }
        return std::nullopt;
    }

    bool add(std::u16string_view part, const Values& values) {
        const auto value = [&values](std::u16string_view name) {
            const auto found = values.find(name);
            return found == values.end() ? std::u16string() : found->second;
        };
        if (part == u"arg")
            return true;
        if (part == u"where" || part == u"having") {
            std::u16string& condition = part == u"where" ? m_where : m_having;
            // The order is fixed here, not by the text: EXP1="emp.id" OP=">" EXP2=":low"
            // LOGIC="and" gives "emp.id > :low and". With "logic" last, the next condition can be
            // appended directly behind it.
            for (const std::u16string_view name : {u"exp1", u"op", u"exp2", u"nest", u"logic"}) {
                const std::u16string text(ShrTrim(value(name)));
                if (!text.empty())
                    condition.append(condition.empty() ? u"" : u" ").append(text);
            }
            return true;
        }

        const std::u16string name = value(u"name");
        if (name.empty())
            return false;
        if (part == u"table") {
            // The first named table drops those that columns have brought so far, and the flag
            // keeps addTableOf() from adding more. After COLUMN(NAME="emp.id"),
            // TABLE(NAME="staff") leaves only "staff".
            if (std::exchange(m_namesTables, true) == false)
                m_tables.clear();
            m_tables.push_back(m_writer.name(name));
        } else if (part == u"column") {
            m_columns.push_back(m_writer.name(name));
            addTableOf(name);
        } else if (part == u"compute") {
            // An expression and not a name, so it goes in as it stands, without the writer.
            m_columns.push_back(name);
        } else if (part == u"group") {
            m_groups.push_back(name);
        } else if (part == u"order") {
            // Ascending unless the value is "no", so also when it is missing.
            m_order.push_back(name + (ShrEqualsIgnoringCase(value(u"asc"), u"no") ? u" DESC" : u" ASC"));
        } else {
            return false;
        }
        return true;
    }

    void addTableOf(std::u16string_view column) {
        // The last dot counts: "hr.emp.id" belongs to "hr.emp". A column without a dot brings no
        // table.
        const size_t dot = column.rfind(u'.');
        if (m_namesTables || dot == column.npos)
            return;
        std::u16string table = m_writer.name(column.substr(0, dot));
        if (std::find(m_tables.begin(), m_tables.end(), table) == m_tables.end())
            m_tables.push_back(std::move(table));
    }

    ShrTokenizer& m_scanner;
    const ShrSqlWriter& m_writer;
    const int m_depth;
    std::vector<std::u16string> m_columns, m_tables, m_groups, m_order;
    std::u16string m_where, m_having;
    bool m_namesTables = false;
};

} // namespace

bool ShrIsPaintedSelect(std::u16string_view text) {
    // Only the beginning is compared, so ShrSelectToSql() may still find that the text does not
    // follow the form.
    return ShrEqualsIgnoringCase(text.substr(0, kKeyword.size()), kKeyword);
}

std::optional<std::u16string> ShrSelectToSql(std::u16string_view text, const ShrSqlWriter& writer) {
    ShrTokenizer scanner(text);
    PaintedSelect select(scanner, writer, 0);
    if (!scanner.acceptWord(kKeyword) || !select.read() || !select.readOrder())
        return std::nullopt;
    return select.sql();
}
