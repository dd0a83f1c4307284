/*
 * Reads the instructions of merge fields and IF rules, and works out what a rule answers for given
 * values. CVMergeRule::read cuts an instruction into parts with takePart and accepts it if the
 * comparison, the parts and what follows them are of known kinds. A nested field stays in its part
 * as text between its marks. Later, filled and fieldNames go through the parts with forEachPiece
 * and read nested fields again, so they depend on the check that read has made with isKnown.
 */
#include "platform/richtext/merge_rule.h"

#include "platform/richtext/rich_text.h"

#include <QString>

namespace {

constexpr std::u16string_view kUnclear = u"\\\r"; // marks, and paragraphs
constexpr std::u16string_view kOtherQuotes = u"\u201C\u201D\u201E";
constexpr char16_t kOpeningQuote = u'\u201C', kClosingQuote = u'\u201D';

QString toQt(std::u16string_view text) {
    return QStringView(text).toString();
}

bool isLook(char16_t c) {
    return c >= kCVFirstLook && c <= kCVLastLook;
}

std::u16string withoutLooks(std::u16string text) {
    std::erase_if(text, isLook);
    return text;
}

size_t leadOf(std::u16string_view part) {
    return size_t(std::ranges::find_if_not(part, [](char16_t c) { return c == u' ' || isLook(c); }) - part.begin());
}

// The next word, or what stands in quotes; a field belongs to it with all that it has.
std::optional<std::u16string> takePart(std::u16string_view& rest) {
    // The lead is dropped even when no part can be taken, but nothing else is. So the next call
    // fails at the same place, on which CVMergeRule::read relies, and isInAnswer can see what
    // stopped it.
    rest.remove_prefix(leadOf(rest));
    if (rest.starts_with(u'\\')) // a switch, with which the rule ends
        return {};
    const bool isCurly = rest.starts_with(kOpeningQuote), isQuoted = isCurly || rest.starts_with(u'"');
    const char16_t last = isCurly ? kClosingQuote : isQuoted ? u'"' : u' ';
    int depth = 0;
    // The end may reach the size, where a space is assumed: that ends a last bare word, but not an
    // open quote. Inside a nested field the depth is above 0, so its spaces and quotes end
    // nothing.
    for (size_t end = isQuoted; end <= rest.size(); ++end) {
        const char16_t c = end < rest.size() ? rest[end] : u' ';
        depth += c == kCVInnerField ? 1 : c == kCVInnerFieldEnd ? -1 : 0;
        if (depth == 0 && !isQuoted && kOtherQuotes.find(c) != kOtherQuotes.npos)
            return {};
        if (depth != 0 || c != last)
            continue;
        // From "f" "Mrs" this takes f and leaves the second quote for the next call. Empty quotes
        // are a valid empty part, while an empty bare word means that nothing is left.
        std::u16string part(rest.substr(isQuoted, end - isQuoted));
        if (!isQuoted && part.empty())
            return {};
        rest.remove_prefix(std::min(end + isQuoted, rest.size()));
        return part;
    }
    return {};
}

// Calls back with each text and each instruction of a field. False when it is asked to stop, or a field has no end.
bool forEachPiece(std::u16string_view part, const std::function<bool(std::u16string_view piece, bool isField)>& take) {
    while (!part.empty()) {
        const bool isField = part.front() == kCVInnerField;
        size_t end = 0;
        // For a field, end == 0 lets the loop step over the opening mark before the depth is above
        // 0, and it then stops behind the matching end. Text runs up to the next opening mark.
        for (int depth = 0; end < part.size() && (isField ? end == 0 || depth > 0 : part[end] != kCVInnerField); ++end)
            depth += part[end] == kCVInnerField ? 1 : part[end] == kCVInnerFieldEnd ? -1 : 0;
        if (isField && part[end - 1] != kCVInnerFieldEnd)
            return false;
        if (!take(isField ? part.substr(1, end - 2) : part.substr(0, end), isField))
            return false;
        part.remove_prefix(end);
    }
    return true;
}

bool isKnown(std::u16string_view part) {
    // A nested rule is checked by CVMergeRule::read, which comes back here for its parts, and so
    // on down to the innermost.
    return forEachPiece(part, [](std::u16string_view piece, bool isField) {
        return isField ? !CVMergeField::read(piece).name.empty() || CVMergeRule::read(piece)
                       : piece.find_first_of(kUnclear) == piece.npos;
    });
}

// No value can choose a picture or a look.
std::u16string asPlainText(std::u16string text) {
    std::erase_if(text, [](char16_t c) { return c >= kCVFirstPicture && c <= kCVLastLook; });
    return text;
}

std::u16string filled(std::u16string_view part, const CVMergeRule::Values& values) {
    std::u16string text;
    forEachPiece(part, [&](std::u16string_view piece, bool isField) {
        const CVMergeField field = isField ? CVMergeField::read(piece) : CVMergeField();
        // The answer of a nested rule keeps its looks, since the field values in it have been
        // through asPlainText already. Its optional is not tested, because isKnown has accepted
        // the same piece.
        text += !isField             ? std::u16string(piece)
                : field.name.empty() ? CVMergeRule::read(piece)->answer(values)
                                     : asPlainText(values.text(field));
        return true;
    });
    return text;
}

// A part that is nothing but a field stands for its value, too.
bool isMeantBy(std::u16string_view part, std::u16string_view text, const CVMergeRule::Values& values) {
    int pieces = 0;
    CVMergeField field;
    forEachPiece(part, [&](std::u16string_view piece, bool isField) {
        ++pieces;
        field = isField ? CVMergeField::read(piece) : CVMergeField();
        return true;
    });
    // An empty part has no pieces, and a nested rule leaves the name empty, so neither passes for
    // a lone field.
    return pieces == 1 && !field.name.empty() && values.isMeantBy(field, text);
}

} // namespace

CVMergeField CVMergeField::read(std::u16string_view instruction) {
    // From MERGEFIELD "First name" \* Upper come the name First name and the switches \* Upper.
    // Runs of white space shrink to one space first, even in a quoted name.
    const QString words = toQt(instruction).simplified(), rest = words.section(u' ', 1);
    if (words.section(u' ', 0, 0).compare(u"MERGEFIELD", Qt::CaseInsensitive) != 0)
        return {};
    const qsizetype switches = words.indexOf(QStringLiteral(" \\"));
    return {(rest.startsWith(u'"') ? rest.section(u'"', 1, 1) : rest.section(u' ', 0, 0)).toStdU16String(),
            switches < 0 ? std::u16string() : words.mid(switches + 1).toStdU16String()};
}

std::optional<CVMergeRule> CVMergeRule::read(std::u16string_view instruction) {
    const std::u16string_view whole = instruction;
    const auto takePlain = [&] {
        const auto part = takePart(instruction);
        return part ? std::optional(withoutLooks(*part)) : part;
    };
    // An answer has the look that goes on from what stands before it.
    const auto takeAnswer = [&] {
        const size_t length = whole.size() - instruction.size();
        auto answer = takePart(instruction);
        // Searches backwards for the nearest look, up to and including one right in front of the
        // answer. The length had to be taken before takePart moved the instruction on.
        const std::u16string_view before = whole.substr(0, length + leadOf(whole.substr(length)));
        const auto look = std::ranges::find_if(before.rbegin(), before.rend(), isLook);
        if (answer && look != before.rend())
            answer->insert(0, 1, *look);
        return answer;
    };
    // The order matters, as each call goes on where the one before it stopped.
    const auto word = takePlain(), left = takePlain(), comparison = takePlain(), right = takePlain();
    const auto then = takeAnswer(), otherwise = takeAnswer();
    const QString rest = toQt(withoutLooks(std::u16string(instruction))).simplified().toUpper();
    const bool isIf = word && toQt(*word).compare(u"IF", Qt::CaseInsensitive) == 0;
    // Once a part fails, those behind it fail too. So a first answer proves that the left side,
    // the comparison and the right side are there and can be dereferenced. The second answer may
    // be missing; if it was there but unreadable, rest is not empty and the rule is refused.
    if (!isIf || !then || (*comparison != u"=" && *comparison != u"<>") || right->find_first_of(u"*?") != right->npos ||
        !(rest.isEmpty() || rest == QStringLiteral("\\* MERGEFORMAT")))
        return {};
    CVMergeRule rule;
    rule.m_left = *left;
    rule.m_right = *right;
    rule.m_then = *then;
    rule.m_otherwise = otherwise.value_or(u"");
    rule.m_wantsEqual = *comparison == u"=";
    for (const std::u16string* part : {&rule.m_left, &rule.m_right, &rule.m_then, &rule.m_otherwise})
        if (!isKnown(*part))
            return {};
    return rule;
}

bool CVMergeRule::isInAnswer(std::u16string_view begun) {
    int depth = 0;
    // Goes back to the innermost field that is still open and drops what stands before its
    // content, so that the parts counted below belong to that field.
    for (size_t i = begun.size(); i-- > 0 && depth >= 0;) {
        depth += begun[i] == kCVInnerFieldEnd ? 1 : begun[i] == kCVInnerField ? -1 : 0;
        if (depth < 0)
            begun.remove_prefix(i + 1);
    }
    int parts = 0;
    while (takePart(begun))
        ++parts;
    constexpr int kBeforeAnswers = 4; // IF, and what is compared
    // An open quote stops takePart and stays at the front. For IF x = "f" "M four parts are
    // complete and "M is left, so this is true; for IF x = "f there are three, so it is false.
    return parts >= kBeforeAnswers && (begun.starts_with(u'"') || begun.starts_with(kOpeningQuote));
}

std::vector<std::u16string> CVMergeRule::fieldNames() const {
    std::vector<std::u16string> names;
    // Names come from the comparison first and then from the answers, and a field used twice is
    // named twice.
    for (const std::u16string* part : {&m_left, &m_right, &m_then, &m_otherwise})
        forEachPiece(*part, [&](std::u16string_view piece, bool isField) {
            const std::u16string name = isField ? CVMergeField::read(piece).name : std::u16string();
            if (!name.empty())
                names.push_back(name);
            else if (isField)
                std::ranges::copy(read(piece)->fieldNames(), std::back_inserter(names));
            return true;
        });
    return names;
}

bool CVMergeRule::areEqual(const Values& values) const {
    const std::u16string left = filled(m_left, values), right = filled(m_right, values);
    // The filled texts are compared with their case. If they differ, a side that is a lone field
    // may still match by its plain value.
    return left == right || isMeantBy(m_left, right, values) || isMeantBy(m_right, left, values);
}

std::u16string CVMergeRule::answer(const Values& values) const {
    // With <> the rule wants false, so unequal sides give the first answer.
    return filled(areEqual(values) == m_wantsEqual ? m_then : m_otherwise, values);
}
