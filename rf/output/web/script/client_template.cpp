/*
 * Cuts the text of the script library into named sections once, and writes them out for a page
 * with conditions decided and arguments filled in. The reader turns a section into pieces, each
 * with a mask of the conditions it needs, and the map of sections is built at first use and kept.
 * RFClientTemplate works out the page's mask when it is made, and ExpandSection writes the pieces
 * whose bits are all set in it. rfSectionWith scans the same text to tell which section declares a
 * function. The names in both maps are views into that one static text, which has to live as long
 * as they do.
 */
#include "rf/output/web/script/client_template.h"
#include "platform/rows_by.h"

#include "runtime/text/characters.h"
#include "runtime/text/pieces.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <unordered_map>

namespace {

using Args = const RFWebGenArgs&;
struct Condition {
    std::u16string_view name;
    bool (*holds)(Args);
};
// kAutoSelect is the bit of the first row below, so AUTOSELECT must stay first. kNever must stay
// clear of the rows: they take bits 0 to 21 now, and a 32nd row would reach it.
constexpr uint32_t kAutoSelect = 1, kNever = 1u << 31;
// A piece can ask only for bits that are set, so an opposite needs a row of its own. XMLEVENTS and
// NOTXMLEVENTS are not full opposites: without clientEvents both fail.
constexpr Condition kConditions[] = {
    {u"AUTOSELECT", [](Args) { return false; }}, // of one expansion
    {u"INPUTFORM", [](Args a) { return a.inputForm; }},
    {u"CLIENTVALIDATION", [](Args a) { return a.clientValidation; }},
    {u"CLIENTEVENTS", [](Args a) { return a.clientEvents; }},
    {u"CLIENTSCRIPTABLE", [](Args a) { return a.clientScriptable; }},
    {u"CLIENTFORMATTING", [](Args a) { return a.clientFormatting; }},
    {u"CLIENTCOMPUTEDFIELDS", [](Args a) { return a.clientComputedFields; }},
    {u"JAVASCRIPT40", [](Args a) { return a.scriptLevel4; }},
    {u"NOTJAVASCRIPT40", [](Args a) { return !a.scriptLevel4; }},
    {u"4GLWEB", [](Args a) { return a.fourGLWeb; }},
    {u"NOT4GLWEB", [](Args a) { return !a.fourGLWeb; }},
    {u"XMLWEB", [](Args a) { return a.xmlWeb; }},
    {u"NOTXMLWEB", [](Args a) { return !a.xmlWeb; }},
    {u"XMLEVENTS", [](Args a) { return a.xmlWeb && a.clientEvents; }},
    {u"NOTXMLEVENTS", [](Args a) { return !a.xmlWeb && a.clientEvents; }},
    {u"SHAREDATARENDERING", [](Args a) { return a.shareDataRendering; }},
    {u"QUERYMODERENDERING", [](Args a) { return a.queryModeRendering; }},
    {u"ROWFOCUSINDICATOR", [](Args a) { return a.rowFocusIndicator; }},
    {u"DYNAMICEVENTHOOK", [](Args a) { return a.dynamicEventHook; }},
    {u"CLIENTCALLBACK", [](Args a) { return a.clientCallbackable || a.xmlWeb; }},
    {u"TREEVIEW", [](Args a) { return a.treeView; }},
    {u"NOTTREEVIEW", [](Args a) { return !a.treeView; }},
};

// The place in the table gives the bit, so INPUTFORM is 2. An unknown name gets kNever, and the
// text under it is not written for any page.
uint32_t bitOf(std::u16string_view condition) {
    const auto found = std::ranges::find(kConditions, ShrUpper(condition), &Condition::name);
    return found == std::end(kConditions) ? kNever : 1u << (found - kConditions);
}

// A text and the argument behind it, when all of the conditions hold.
struct Piece {
    uint32_t conditions = 0;
    std::u16string text = {};
    char16_t argument = 0;
};
using Section = std::vector<Piece>;

class TemplateReader {
public:
    explicit TemplateReader(std::u16string_view text) : m_rest(text) {}

    std::unordered_map<std::u16string_view, Section> readAll() {
        std::unordered_map<std::u16string_view, Section> sections;
        // The line break is part of the mark, so "#s " within a line starts nothing, and the first
        // section needs a line break before it too. Of two sections with one name, emplace keeps
        // the first.
        for (size_t start; (start = m_rest.find(u"\n#s ")) != m_rest.npos;) {
            m_rest.remove_prefix(start + std::size(u"\n#s ") - 1);
            const std::u16string_view name = takeName();
            accept(u"\n");
            sections.emplace(name, readSection());
        }
        return sections;
    }

private:
    bool accept(std::u16string_view word) {
        return m_rest.starts_with(word) && (m_rest.remove_prefix(word.size()), true);
    }
    std::u16string_view takeName() {
        const auto belongs = [](char16_t c) { return ShrIsLetter(c) || ShrIsDigit(c) || c == u'_'; };
        const std::u16string_view name(m_rest.begin(), std::ranges::find_if_not(m_rest, belongs));
        m_rest.remove_prefix(name.size());
        return name;
    }
    // Without a line break the minimum is size - 1, and all the rest goes. On an empty rest both
    // values are the largest size_t, and adding 1 wraps to 0, so nothing is removed.
    void skipLine() { m_rest.remove_prefix(std::min(m_rest.find(u'\n'), m_rest.size() - 1) + 1); }

    Section readSection() {
        Section pieces(1);
        // Each entry includes the conditions around it, so closing a block is a plain pop.
        // INPUTFORM (2) inside CLIENTEVENTS (8) gives 10. The 0 at the bottom stays, for text
        // under no condition.
        std::vector<uint32_t> open = {0};
        while (!m_rest.empty() && !accept(u"#es")) {
            // Must be found out before accept() consumes the mark. #ifdef and #endif take the rest
            // of their line with them, while #if and #eif work within a line and leave what
            // follows as text.
            const bool isBlock = m_rest.starts_with(u"#ifdef ") || m_rest.starts_with(u"#endif");
            if (accept(u"#ifdef ") || accept(u"#if ")) {
                open.push_back(open.back() | bitOf(takeName()));
                accept(u" ");
            } else if (open.size() > 1 && (accept(u"#endif") || accept(u"#eif"))) {
                open.pop_back();
            } else if (!takeCharacter(pieces.back())) {
                // A plain character keeps the current piece growing. An argument or a mark goes on
                // to start a new piece with the conditions now open.
                continue;
            }
            if (isBlock)
                skipLine();
            pieces.push_back({open.back()});
        }
        std::erase_if(pieces, [](const Piece& piece) { return piece.text.empty() && !piece.argument; });
        return pieces;
    }

    // True when it was an argument.
    bool takeCharacter(Piece& piece) {
        // A "$" at the very end of the text is plain, so there is a character to read after it.
        // "$$" and "$#" give the bare sign, which lets a text contain "#if " without opening a
        // condition.
        const bool isMarked = m_rest.size() > 1 && accept(u"$");
        const char16_t c = m_rest.front();
        m_rest.remove_prefix(1);
        if (isMarked && c != u'$' && c != u'#')
            return piece.argument = c, true;
        if (c == u'\n')
            piece.text += u'\r';
        return piece.text += c, false;
    }

    std::u16string_view m_rest;
};

const std::u16string& templateText() {
    static const std::u16string text = ShrFromUtf8(kClientTemplateText);
    return text;
}

const Section* findSection(std::u16string_view name) {
    static const auto sections = TemplateReader(templateText()).readAll();
    // Every row asks for the same few again, and hashing a name takes longer than writing its section.
    thread_local std::array<const decltype(sections)::value_type*, 32> recent = {};
    // Length plus first character picks the slot: "RowCreation" is 11 + 82 = 93, slot 29. Names
    // can share a slot, as RF_Sign and RF_Fill do, so the full name is compared before use and the
    // later one replaces the earlier. The map is not changed once built, so the pointers stay
    // valid.
    auto& known = recent[(name.size() + (name.empty() ? 0 : name.front())) % recent.size()];
    if (!known || known->first.size() != name.size() ||
        std::memcmp(known->first.data(), name.data(), name.size() * sizeof(char16_t))) {
        const auto found = sections.find(name);
        known = found == sections.end() ? nullptr : &*found;
    }
    return known ? &known->second : nullptr;
}

// These lists set the order in which rfClientLibrary writes the sections. A name that the text
// does not have adds nothing and gives no error.
constexpr std::u16string_view kCommon[] = {
    u"CommonClass", u"RF_ShowCodeTableDisplayValue", u"RF_Between", u"RF_BetweenByFunc", u"RF_In", u"RF_InByFunc"};
constexpr std::u16string_view kDate[] = {
    u"DatetimeManagement", u"RF_FormatDate",   u"RF_DaysAfter",    u"RF_SecondsAfter",    u"RF_DatetimeToDate",
    u"RF_DatetimeToTime",  u"RF_RelativeDate", u"RF_RelativeTime", u"RF_DatetimeCompare", u"RF_DateCompare",
    u"RF_TimeCompare",     u"RF_DayNumber",    u"RF_DayName"};
constexpr std::u16string_view kNumber[] = {u"NumberManagement", u"RF_FormatNumber", u"RF_Fact", u"RF_Sign",
                                           u"RF_Truncate"};
constexpr std::u16string_view kString[] = {u"StringManagement", u"RF_FormatString", u"RF_LeftTrim", u"RF_RightTrim",
                                           u"RF_ConvertLike",   u"RF_Fill",         u"RF_Mid",      u"RF_Replace",
                                           u"RF_Right",         u"RF_Space",        u"RF_WordCap"};

} // namespace

RFClientTemplate::RFClientTemplate(const RFWebGenArgs& args) : m_args(args) {
    for (const Condition& condition : kConditions)
        m_conditions |= uint32_t(condition.holds(args)) << (&condition - kConditions);
}

void RFClientTemplate::ExpandSection(RFMarkup& out, std::u16string_view name, const RFHTMLTemplateArgs& args) const {
    const Section* section = findSection(name);
    if (!section)
        return;
    const uint32_t holding = m_conditions | (args.autoSelect ? kAutoSelect : 0);
    for (const Piece& piece : *section) {
        // Skips a piece that needs any bit not held: for a piece with 10 on a page with 2, 8 is
        // left over.
        if (piece.conditions & ~holding)
            continue;
        out << piece.text;
        // clang-format off
        switch (const char16_t c = piece.argument) {
        case u'A': out << args.a; break;
        case u'B': out << args.b; break;
        case u'C': out << args.column; break;
        case u'D': out << args.d; break;
        case u'E': out << args.e; break;
        case u'G': out << args.object; break;
        case u'I': out << args.rowOffset; break;
        case u'M': out << m_args.masterObjectName; break;
        case u'N': out << m_args.objectName; break;
        case u'R': out << args.row; break;
        case u'S': out << args.s; break;
        default:
            // $7 is flags[2]. A letter without a case writes nothing, though the text before it
            // has already gone out.
            if (c >= u'0' && c <= u'4')
                out << args.numbers[c - u'0'];
            else if (c >= u'5' && c <= u'9')
                out.ascii(args.flags[c - u'5'] ? "true" : "false");
        }
        // clang-format on
    }
}

std::u16string_view rfSectionWith(std::u16string_view function) {
    static const auto sections = [] {
        std::unordered_map<std::u16string_view, std::u16string_view> byFunction;
        std::u16string_view section;
        for (std::u16string_view rest = templateText(); !rest.empty();) {
            std::u16string_view line = ShrTakePiece(rest, u'\n');
            // Only a line that begins with "function " counts, under the last "#s" line before it.
            // That line is taken whole as the name, so nothing may follow the name there, or
            // ExpandSection would not find it.
            const std::u16string_view keyword = ShrTakePiece(line, u' ');
            if (keyword == u"#s")
                section = line;
            else if (keyword == u"function")
                byFunction.emplace(line.substr(0, line.find(u'(')), section);
        }
        return byFunction;
    }();
    const auto found = sections.find(function);
    return found == sections.end() ? std::u16string_view() : found->second;
}

std::span<const std::u16string_view> rfSectionsOfFile(RFScriptFile file) {
    // In the order of RFScriptFile. The last file has no sections, so WriteScriptFunction finds
    // none in it.
    constexpr CVRowsBy<RFScriptFile, std::span<const std::u16string_view>> kFiles(
        {kCommon, kDate, kNumber, kString, {}});
    return kFiles[file];
}

std::u16string rfClientLibrary(std::span<const RFScriptFile> files, RFWebGenArgs args) {
    // `args` is a copy, so the caller's flags stay as they are. The flags must be set before
    // `sections` is made, because its constructor fixes the mask. Text under NOTXMLWEB drops out,
    // and flags not named here, such as clientEvents, follow the caller.
    args.xmlWeb = args.inputForm = args.rowFocusIndicator = args.dynamicEventHook = true;
    args.clientCallbackable = args.shareDataRendering = args.queryModeRendering = true;
    const RFClientTemplate sections(args);
    RFMarkup library;
    sections.ExpandSection(library, u"CommonClassHeader");
    for (const RFScriptFile file : files)
        for (const std::u16string_view name : rfSectionsOfFile(file))
            sections.ExpandSection(library, name);
    return std::u16string(library.view());
}
