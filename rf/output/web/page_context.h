// A live page needs nothing of the report that made it: it carries the changes that the report knew then, and posts
// them back together with its own. This is that text, written and read.
//
//   (name firstRow)(generation ENTRY...)(ENTRY...)        the page, the history, the changes made in the browser
//   (ModifyRow 3 ((1 0 '17')) ((2 0 'O~'Neil')(4 1 )))     row, keys, values; an item is (column isNull 'text')
#pragma once

#include "rf/output/web/markup.h"
#include "rf/output/web/web_args.h"

#include <map>
#include <optional>

class RFColumnTable;
struct RFRow;

void rfAppendPageContext(RFMarkup&, const RFWebGenArgs&);
// The generation and the history, without the parentheses around them.
void rfAppendRowChanges(RFMarkup&, const RFWebGenArgs&);
// The key by which the row is found again, as it was retrieved. That of a new row is null, and its number counts.
void rfAppendRowKey(RFMarkup&, const RFColumnTable&, const RFRow&);
void rfAppendContextItem(RFMarkup&, int column, const RFValueView&);
// Between single quotes.
struct RFContextText {
    std::u16string_view text;
    void writeTo(RFMarkup&) const;
};

// Of actions and of entries.
enum class RFWebKeyword {
    appendRow,
    currentCol,
    currentKey,
    currentRow,
    deleteRow,
    insertRow,
    modifyRow,
    modifyRowF,
    pageFirst,
    pageLast,
    pageNext,
    pagePrior,
    post,
    query,
    queryClear,
    queryModeOn,
    querySort,
    querySortOn,
    retrieve,
    row,
    seal,
    seen,
    selectRow,
    sort,
    sortString,
    unmodifyRow,
    update,
    unknown,
};
RFWebKeyword rfWebKeywordOf(std::u16string_view word);
// As hosts know it; empty for an unknown one.
std::u16string_view rfWebNameOf(RFWebKeyword);

struct RFActionChange {
    struct Item {
        int column = 0;
        std::optional<std::u16string> text; // nothing: null
    };
    using Items = std::vector<Item>;

    RFWebKeyword kind = RFWebKeyword::unknown;
    int row = -1; // from 0
    Items keys = {}, values = {};
    int rowId = -1;
    bool selects = false;

    bool isCriteria() const { return kind == RFWebKeyword::query || kind == RFWebKeyword::querySort; }
};

// Nothing in it is checked against any report yet.
struct RFActionContext {
    static std::optional<RFActionContext> Parse(std::u16string_view);

    int firstRow = -1;
    int32_t generation = 0;
    std::vector<RFActionChange> history, changes;
    int actionRow = -1, currentRow = -1, currentColumn = -1;
    // Rows that the next page must find again: their ids, by their numbers on the page that was posted; 0 for one that
    // has gone. In one of them somebody works.
    std::map<int, int32_t> followed;
    int workedRow = -1;
    std::optional<std::u16string> sortText, knownSort; // asked for now, and before
    std::optional<std::u16string> seal;                // see history_seal.h
    std::optional<std::u16string> seen;                // see seen_rows.h
    std::vector<int64_t> names;                        // of the post, see post_names.h
    RFWebGenState posted;                              // of pages that are transformed in the browser
};
