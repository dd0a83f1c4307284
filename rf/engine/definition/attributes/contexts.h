// What travels along while a definition is read, questioned, changed or written.
#pragma once

#include "rf/engine/expr/property.h"
#include "runtime/flags.h"
#include "runtime/text/scanner.h"

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class RFAttributeTable;
class RFGob;
class RFObject;
class RFExprContext;
struct RFInstance;

// Reads "(2)" behind an indexed name: "crosstabdata(2)=..." Without it the index stays as it was.
bool rfReadIndex(ShrTokenizer&, int& index);

// Reads the values of attributes, from a definition or from a Modify request. The two accept different things; the
// readers know which is running. Whatever cannot be read gives nothing and leaves the value unset.
class RFCompileContext {
public:
    RFCompileContext(RFInstance& instance, std::u16string_view text);
    virtual ~RFCompileContext() = default;

    virtual bool isModifying() const { return false; }

    std::optional<int32_t> readInteger();
    std::optional<bool> readBoolean();
    std::optional<std::u16string> readText(); // quoted
    std::optional<std::u16string> readWord(); // bare, lower-cased
    // A null property is a good answer: an empty text removes an expression.
    std::optional<RFProperty> readProperty(RFExprKind kind, RFAxis axis = RFAxis::none);
    // The same for a text that is never an expression.
    std::optional<RFProperty> readPlainProperty();
    // Makes the property of a text that has been read already.
    std::optional<RFProperty> compileProperty(std::u16string_view text, RFExprKind kind, RFAxis axis = RFAxis::none);
    // For texts that name what the same statement brings: compiled when the definition has been read. Null if empty.
    RFProperty deferProperty(std::u16string_view text, RFExprKind kind, RFAxis axis = RFAxis::none);

    // Compiles the deferred properties. One may name another that has yet to be compiled, so this is repeated while it
    // helps. What is left keeps its text and gives its default.
    void compileDeferred();

    // Keeps the first error only. Without a text the error is the syntax error with line and column.
    void fail(std::u16string message = {});
    std::u16string syntaxError() const; // "Line 3  Column 14: incorrect syntax."

    // What is wrong and how to mend it, which the error does not tell. The first remark counts. False, so that readers
    // can answer with it.
    bool refuse(std::u16string why);
    std::u16string reason() const; // the error with its remark
    std::u16string remark;
    bool acceptEquals(); // between a name and its value
    // Notes the form that a value should have, for the message about a mistake. The first note for a value counts.
    void want(std::u16string_view form);
    std::u16string_view wanted;

    RFInstance& instance;
    ShrTokenizer scanner;
    std::u16string error;

    bool isOfOlderRelease = false; // what was left out there keeps the meaning that it had
    int level = 0;                 // the number in brackets behind the statement's keyword: "header[2](...)"
    int index = 0;                 // the number in parentheses behind an indexed attribute: "crosstabdata(2)=..."

    const RFAttributeTable* lastTable = nullptr; // that was asked for an attribute

    // Properties whose text names something not known yet. They are compiled again at the end.
    struct Deferred {
        std::shared_ptr<RFPropertyExpr> property;
        size_t position; // in the definition
    };
    std::vector<Deferred> deferred;
    // Some property depends on the row.
    bool hasRowProperties = false;

private:
    std::optional<RFProperty> readBareProperty(RFExprKind kind, RFAxis axis);

    struct ConstantKey {
        std::u16string_view text; // lies in the property's own source
        RFExprKind kind;
        RFAxis axis;
        bool operator==(const ConstantKey&) const;
    };
    struct ConstantHash {
        size_t operator()(const ConstantKey&) const;
    };
    // A definition repeats few constants many times: each is held once.
    std::unordered_map<ConstantKey, RFProperty, ConstantHash> m_constants;
};

// What has to follow the statements of a Modify request.
enum class RFModifyEffect : uint32_t {
    relayout = 1 << 0,     // lay the report out again and keep the first visible row
    labels = 1 << 1,       // copy the label objects again
    gridAutosize = 1 << 2, // size grid columns to their content
    gridRebuild = 1 << 3,  // rebuild the grid column layout
    gridResort = 1 << 4,   // sort grid columns by position
    regroup = 1 << 5,      // totals and groups
    crosstabRebuild = 1 << 6,
    scroll = 1 << 8, // scroll bars
    stop = 1 << 9,   // no further statement
    bandHeight = 1 << 10,
    autosize = 1 << 11,
    cursor = 1 << 12,           // the pointer under the mouse
    contentWidth = 1 << 13,     // measure the widest object again
    repaint = 1 << 14,          // the whole window
    horizontalExtent = 1 << 15, // the object may now reach further right than any other
    recompileDrawing = 1 << 16, // pens, brushes and fonts are made anew
    contentHeight = 1 << 17,    // of an object that sizes itself
    editor = 1 << 18,           // of a column: it is made again
    currentItem = 1 << 19,      // its object may have been hidden
};

class RFModifyContext : public RFCompileContext {
public:
    using RFCompileContext::RFCompileContext;
    bool isModifying() const override { return !isCreating; }

    bool isCreating = false; // a whole statement is read, as in a definition
    bool changesExpression =
        false; // the attribute that just changed has or had one: its object may read other data now

    RFFlags<RFModifyEffect> effects;
    std::vector<RFGob*> changedObjects;  // their editors are made again
    RFInstance* outerInstance = nullptr; // the crosstab whose source report is being changed
};

// Collects the answers of a Describe request, each on a line of its own.
class RFDescribeContext {
public:
    RFDescribeContext(RFInstance& instance, std::u16string_view request) : instance(instance), scanner(request) {}

    void answerText(std::u16string_view text);
    void answerInteger(int64_t value);
    void answerYesNo(bool value) { answerText(value ? u"yes" : u"no"); }
    // The source text, quoted when it could be mistaken for something else; the fallback, or "?", for none.
    void answerProperty(const RFPropertyExpr* property, std::u16string_view fallback = {});
    // Names separated by tabs, in lower case.
    void answerNames(const std::vector<std::u16string_view>& names);

    RFInstance& instance;
    ShrTokenizer scanner;
    std::u16string answer;
    RFInstance* outerInstance = nullptr; // the crosstab that is answered through its source report
    int index = 0;                       // the number in parentheses behind an indexed attribute
    const RFGob* object = nullptr;       // what the last item asked about
    int column = 0;
};

// Writes definition text that compiles again to the same report.
class RFSyntaxWriter {
public:
    explicit RFSyntaxWriter(const RFInstance& instance) : instance(instance) {}

    void raw(std::u16string_view text) { result += text; }
    void word(std::u16string_view name, std::u16string_view value);   // name=value
    void integer(std::u16string_view name, int64_t value);            // name=12
    void quoted(std::u16string_view name, std::u16string_view value); // name="escaped"
    void property(std::u16string_view name, const RFPropertyExpr* property);

    // The expression with the numbers that columns get in the text.
    std::u16string renumbered(std::u16string_view expression) const;

    const RFInstance& instance;
    std::u16string result;
    bool writesWhatCounts = false; // numbers that are not set are written as the value they count as
    // The number that each column gets in the text, when deleted columns leave gaps. Otherwise empty.
    std::vector<int> columnNumbers;
};
