// Reading a posted context. A browser can send anything.
#include "rf/output/web/page_context.h"

#include "runtime/text/scanner.h"
#include "runtime/text/text.h"
#include "runtime/value/number_text.h"

#include <algorithm>

namespace {

using Token = ShrTokenClass;

// In the order of RFWebKeyword
constexpr std::u16string_view kKeywords[] = {
    u"AppendRow",  u"CurrentCol",  u"CurrentKey", u"CurrentRow",  u"DeleteRow",   u"InsertRow", u"ModifyRow",
    u"ModifyRowF", u"PageFirst",   u"PageLast",   u"PageNext",    u"PagePrior",   u"Post",      u"Query",
    u"QueryClear", u"QueryModeOn", u"QuerySort",  u"QuerySortOn", u"Retrieve",    u"Row",       u"Seal",
    u"Seen",       u"SelectRow",   u"Sort",       u"SortString",  u"UnModifyRow", u"Update"};
// A failed search in rfWebKeywordOf gives the index one past the table, so that index has to be
// the value of unknown.
static_assert(std::size(kKeywords) == size_t(RFWebKeyword::unknown));

// "~060" is the one escape of a context that the scanner does not know.
std::u16string withAngleBrackets(std::u16string_view text) {
    constexpr std::u16string_view kEscape = u"~060";
    std::u16string plain;
    while (!text.empty()) {
        const bool isBracket = text.starts_with(kEscape);
        // Any other tilde takes the next character along, so an escaped tilde does not start an
        // escape: "~~060" is copied as "~~" and "060" and gets no bracket.
        const std::u16string_view piece = text.substr(0, isBracket ? kEscape.size() : text.front() == u'~' ? 2 : 1);
        plain += isBracket ? u"<" : piece;
        text.remove_prefix(piece.size());
    }
    return plain;
}

// An entry that lacks an argument makes the whole context wrong: passing over it would lose a change.
class ContextReader {
public:
    explicit ContextReader(std::u16string_view text) : m_scanner(text) {}

    // Takes a group with a word and the first row, then optionally one with the head and the
    // history, and behind that optionally one with the changes. A missing optional group is no
    // error, a broken one gives nullopt. The result is moved out of m_context, so a reader serves
    // for one call.
    std::optional<RFActionContext> read() {
        bool isSound = open() && m_scanner.expect(Token::word) && integer(m_context.firstRow) && close();
        if (isSound && open()) {
            isSound = head() && entries(m_context.history);
            // Both groups deliver a sort string through sortText. Swapping away that of the
            // history before the changes are read keeps the known sort apart from a new one.
            m_context.knownSort.swap(m_context.sortText);
            if (isSound && open())
                isSound = entries(m_context.changes);
        }
        return isSound ? std::optional(std::move(m_context)) : std::nullopt;
    }

private:
    bool open() { return m_scanner.expect(Token::open); }
    bool close() { return m_scanner.expect(Token::close); }

    bool integer(int& number) {
        const bool isNegative = m_scanner.accept(u'-');
        const auto digits = m_scanner.next(Token::integer);
        constexpr int kLargest = INT32_MAX - 1; // people count rows from 1
        // The limit applies before the cast, as converting a double beyond the range of int is
        // undefined. 9999999999 becomes 2147483646, so that adding 1 still fits.
        if (digits)
            number = int(std::min<double>(rfReadNumber(*digits).value_or(kLargest), kLargest)) * (isNegative ? -1 : 1);
        return digits.has_value();
    }

    bool text(std::optional<std::u16string>& text) {
        const auto quoted = m_scanner.next(Token::quoted);
        return quoted && (text = *quoted, true);
    }

    // Splits one quoted text at its blanks. What is no number from 1 to below 2^47 is dropped
    // without failing the context: "12 0 7" gives 12 and 7. The limit of five counts names already
    // in the context, so a second Post entry shares it.
    bool names() {
        constexpr double kTooLarge = double(int64_t(1) << 47);
        constexpr size_t kMost = 5;
        std::optional<std::u16string> list;
        if (!text(list))
            return false;
        for (std::u16string_view rest = *list; !rest.empty() && m_context.names.size() < kMost;) {
            const std::u16string_view name = rest.substr(0, rest.find(u' '));
            rest.remove_prefix(std::min(name.size() + 1, rest.size()));
            if (const double number = rfReadNumber(name).value_or(0); number >= 1 && number < kTooLarge)
                m_context.names.push_back(int64_t(number));
        }
        return true;
    }

    bool head() {
        RFWebGenState& posted = m_context.posted;
        if (const auto word = m_scanner.next(Token::word); word == u"xml" || word == u"xsl") {
            posted.hasStyleSheet = word == u"xsl";
            if (!integer(posted.transformValues[0]) || !integer(posted.transformValues[1]) || !treeState())
                return false;
        }
        return integer(m_context.generation);
    }

    bool treeState() {
        while (open()) {
            const auto word = m_scanner.next(Token::word);
            if (word == u"tree") {
                for (int node = 0; integer(node);)
                    m_context.posted.treeNodes.push_back(node);
            } else if (word == u"SelectNode") {
                m_context.posted.selectedNode = m_scanner.next(Token::word).value_or(u"");
            }
            if (!word || !close())
                return false;
        }
        return true;
    }

    // An item is a group of column, null flag and, if the flag is 0, a quoted text. So 2 0 "x"
    // gives column 2 the text x, while 3 1 gives column 3 with no text to follow.
    bool items(RFActionChange::Items& list) {
        if (!open())
            return false;
        while (open()) {
            RFActionChange::Item& item = list.emplace_back();
            int isNull = 0;
            if (!integer(item.column) || !integer(isNull) || (!isNull && !text(item.text)) || !close())
                return false;
        }
        return close();
    }

    // The caller has read the opening of the list, and its closing is read here. An unknown word
    // passes if it has no arguments, since close() must follow at once.
    bool entries(std::vector<RFActionChange>& list) {
        while (open()) {
            const auto word = m_scanner.next(Token::word);
            if (!word || !entry({rfWebKeywordOf(*word)}, list) || !close())
                return false;
        }
        return close();
    }

    bool entry(RFActionChange change, std::vector<RFActionChange>& list) {
        using enum RFWebKeyword;
        // Moves the change away, so it must come last in a chain. The && before it keep a
        // half-read entry out of the list.
        const auto keep = [&] { return list.push_back(std::move(change)), true; };
        int flag = 0;
        switch (change.kind) {
        case currentCol:
            return integer(m_context.currentColumn);
        case currentRow:
            return integer(m_context.currentRow);
        case post:
            return names();
        case sortString:
            return text(m_context.sortText);
        case seal:
            return text(m_context.seal);
        case seen:
            return text(m_context.seen);
        case deleteRow:
            return items(change.keys) && keep();
        case insertRow:
            return integer(change.row) && items(change.values) && keep();
        case unmodifyRow:
            return integer(change.row) && keep();
        case modifyRow:
        case modifyRowF:
        case query:
        case querySort:
            return integer(change.row) && items(change.keys) && items(change.values) && keep();
        case selectRow:
            return items(change.keys) && integer(change.row) && integer(change.rowId) && integer(flag) &&
                   (change.selects = flag != 0, keep());
        case currentKey:
            return integer(change.row) && items(change.keys) && (m_context.workedRow = change.row, keep());
        case queryClear:
        case retrieve:
            return keep();
        case row:
            // The row may stand alone, and then no change is recorded. Otherwise a further group
            // encloses the list of keys, so two openings come in a row and two closings end them.
            return integer(change.row) &&
                   (m_context.actionRow = change.row, !open() || (items(change.keys) && close() && keep()));
        // Words without a case of their own, such as PageNext, are accepted but record nothing.
        default:
            return true;
        }
    }

    ShrTokenizer m_scanner;
    RFActionContext m_context;
};

} // namespace

RFWebKeyword rfWebKeywordOf(std::u16string_view word) {
    const auto isMeant = [&](std::u16string_view keyword) { return ShrEqualsIgnoringCase(keyword, word); };
    // For a word that is not in the table find_if gives its end, and that index is unknown. Case
    // does not matter: "currentrow" gives 3, the place of CurrentRow.
    return RFWebKeyword(std::ranges::find_if(kKeywords, isMeant) - kKeywords);
}

std::u16string_view rfWebNameOf(RFWebKeyword keyword) {
    return keyword == RFWebKeyword::unknown ? u"" : kKeywords[size_t(keyword)];
}

// The brackets are restored before scanning. The temporary text lives until the whole expression
// ends, thus through read().
std::optional<RFActionContext> RFActionContext::Parse(std::u16string_view text) {
    return ContextReader(withAngleBrackets(text)).read();
}
