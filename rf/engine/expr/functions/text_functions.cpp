// Texts: parts, places, case and filling. Parts of a text are views of it; only what must be made new takes memory.
#include "rf/engine/expr/functions/operations.h"
#include "runtime/text/code_page.h"
#include "runtime/text/text.h"

#include <algorithm>

using namespace rfexpr;

namespace {

// Limits a count or a position to the length of a text. Fractions are cut, and anything below 1 is 0.
size_t countWithin(double count, size_t length) {
    // The upper limit is tested before the cast, because a double too large for size_t must not be
    // converted. NaN fails both comparisons and becomes 0. With a length of 10, 3.7 gives 3 and 12
    // gives 10.
    return count >= double(length) ? length : count >= 1 ? size_t(count) : 0;
}

// When no memory is given, the result is null, not a shorter text.
std::u16string_view filled(RFExprEvaluator& e, size_t length, auto characterAt) {
    char16_t* text = e.texts.allocate(length);
    if (!text)
        return kNullText;
    for (size_t i = 0; i < length; ++i)
        text[i] = characterAt(i);
    return {text, length};
}

// Joins texts, or bytes, of which one is replaced.
template <typename Characters>
std::pair<Characters, Characters> aroundReplaced(Characters text, double start, double count) {
    // Start counts from 1. For "abcdef" with start 3 and count 2, begin is 2 and end 4, which
    // leaves "ab" and "ef". Count is limited to what is left behind begin, so end cannot pass the
    // text and substr cannot throw.
    size_t begin = countWithin(start - 1, text.size());
    size_t end = begin + countWithin(count, text.size() - begin);
    return {text.substr(0, begin), text.substr(end)};
}

double length(std::u16string_view text) {
    return double(text.size());
}
double firstCharacter(std::u16string_view text) {
    return text.empty() ? 0 : text[0];
}

std::u16string_view character(RFExprEvaluator& e, double code) {
    // Code 0 gives the empty text, not a text holding a zero character.
    char16_t c = char16_t(rfToInteger(code));
    return c == 0 ? u"" : filled(e, 1, [c](size_t) { return c; });
}

std::u16string_view left(std::u16string_view text, double count) {
    return text.substr(0, countWithin(count, text.size()));
}

// A negative count means no limit.
std::u16string_view right(std::u16string_view text, double count) {
    // Counts between -1 and 0 do not reach the case without limit: -0.5 is cut to 0 and gives the
    // empty text.
    return count <= -1 ? text : text.substr(text.size() - countWithin(count, text.size()));
}

std::u16string_view middle(std::u16string_view text, double start, std::optional<double> count) {
    // A start below 1 counts as 1 without shortening the count. "abcdef" with start 3 and count 2
    // gives "cd".
    std::u16string_view rest = text.substr(countWithin(start - 1, text.size()));
    return count ? left(rest, *count) : rest;
}

std::u16string_view replace(RFExprEvaluator& e, std::u16string_view text, double start, double count,
                            std::u16string_view replacement) {
    auto [before, behind] = aroundReplaced(text, start, count);
    return e.texts.join({before, replacement, behind});
}

std::u16string_view fill(RFExprEvaluator& e, std::u16string_view pattern, double count) {
    constexpr int kLongest = 32000;
    // Fractions are cut only after this test: -0.5 counts as 0 and 32000.9 as 32000, while -1,
    // 32001 and NaN give null.
    if (!(count > -1 && count < kLongest + 1))
        return kNullText;
    // The pattern starts over at its end: "ab" with count 5 gives "ababa". An empty one is caught
    // first, as the remainder by its size would divide by zero.
    return pattern.empty() ? u"" : filled(e, size_t(count), [=](size_t i) { return pattern[i % pattern.size()]; });
}

std::u16string_view space(RFExprEvaluator& e, double count) {
    constexpr int kLongest = 10'000'000;
    if (count > kLongest)
        return kNullText;
    // Anything below 1, and NaN, gives one blank, not the empty text.
    return filled(e, count >= 1 ? size_t(count) : 1, [](size_t) { return u' '; });
}

std::u16string_view withoutLeadingBlanks(std::u16string_view text) {
    // For a text of blanks only, find_first_not_of gives npos, which would make substr throw; the
    // limit turns it into the empty text.
    return text.substr(std::min(text.find_first_not_of(u' '), text.size()));
}

std::u16string_view withoutOuterBlanks(std::u16string_view text) {
    return withoutLeadingBlanks(rfWithoutTrailingBlanks(text));
}

std::u16string_view lower(RFExprEvaluator& e, std::u16string_view text) {
    return e.texts.copy(ShrLowerLocale(text));
}

std::u16string_view upper(RFExprEvaluator& e, std::u16string_view text) {
    return e.texts.copy(ShrUpperLocale(text));
}

std::u16string_view capitalized(RFExprEvaluator& e, std::u16string_view text) {
    const std::u16string capital = ShrUpperLocale(text), small = ShrLowerLocale(text);
    // Only a blank starts a new word: "o'neil-smith jr" becomes "O'neil-smith Jr". Both converted
    // texts are read at the index of the original, which relies on the conversions keeping its
    // length.
    return filled(e, text.size(), [&](size_t i) { return i == 0 || text[i - 1] == u' ' ? capital[i] : small[i]; });
}

// Places in texts count from 1. 0: not there.

template <typename Characters>
double positionIn(Characters text, Characters wanted, std::optional<double> start) {
    constexpr int kFurthestStart = 32767;
    // Start is clamped before the cast, so 0 and negative numbers search from the first character
    // and 40000 searches from place 32767. In "banana", "an" with start 3 is sought from index 2,
    // found at index 3 and reported as 4.
    size_t from = size_t(std::clamp<double>(start.value_or(1), 1, kFurthestStart)) - 1;
    if (wanted.empty() || from >= text.size())
        return 0;
    size_t found = text.find(wanted, from);
    return found == text.npos ? 0 : double(found + 1);
}

double position(std::u16string_view text, std::u16string_view wanted, std::optional<double> start) {
    return positionIn(text, wanted, start);
}

// The last place of a text that lies wholly within the first characters.
double lastPosition(std::u16string_view text, std::u16string_view wanted, std::optional<double> end) {
    constexpr int kFurthestEnd = 32767;
    // Cutting the text first keeps out a hit that reaches past end: in "banana", "an" with end 4
    // is found in "bana" at place 2, without end at 4. The limit of 32767 applies only when end is
    // given.
    if (end)
        text = left(text, std::min<double>(*end, kFurthestEnd));
    if (wanted.empty() || text.empty())
        return 0;
    size_t found = text.rfind(wanted);
    return found == text.npos ? 0 : double(found + 1);
}

// The same functions counting in bytes of the user's code page. A character that the limits cut in two is left out.

std::u16string_view textOfBytes(RFExprEvaluator& e, std::string_view bytes) {
    constexpr char16_t kBroken = u'\uFFFD';
    std::u16string text = ShrMultiByteToWide(bytes);
    size_t begin = std::min(text.find_first_not_of(kBroken), text.size());
    // With nothing but broken characters, begin is the size and npos + 1 wraps to 0. The max below
    // then makes the length 0 instead of letting it wrap to a huge number.
    size_t end = text.find_last_not_of(kBroken) + 1;
    return e.texts.copy(std::u16string_view(text).substr(begin, std::max(begin, end) - begin));
}

// Nothing when the code page lacks a character of the text.
std::optional<std::string> bytesOf(std::u16string_view text) {
    std::string bytes = ShrWideToMultiByte(text);
    // Relies on the conversion writing '?' for what it cannot express: "a?" keeps its one question
    // mark, while a character that is lost adds another to the bytes and the counts differ.
    const bool isWhole = std::ranges::count(bytes, '?') == std::ranges::count(text, u'?');
    return isWhole ? std::optional(std::move(bytes)) : std::nullopt;
}

// Stays apart from 0, which stands for an empty text or for not found.
constexpr double kNotConverted = -1;

double byteLength(std::u16string_view text) {
    const auto bytes = bytesOf(text);
    return bytes ? double(bytes->size()) : kNotConverted;
}
double firstByte(std::u16string_view text) {
    const auto bytes = bytesOf(text);
    // The cast keeps bytes above 127 positive where char is signed: 0xE9 gives 233, not -23.
    return !bytes ? kNotConverted : bytes->empty() ? 0 : uint8_t(bytes->front());
}

std::u16string_view characterOfByte(RFExprEvaluator& e, double code) {
    char byte = char(rfToInteger(code));
    return byte == 0 ? u"" : textOfBytes(e, {&byte, 1});
}

double bytePosition(std::u16string_view text, std::u16string_view wanted, std::optional<double> start) {
    const auto bytes = bytesOf(text), wantedBytes = bytesOf(wanted);
    return bytes && wantedBytes ? positionIn<std::string_view>(*bytes, *wantedBytes, start) : kNotConverted;
}

std::u16string_view leftBytes(RFExprEvaluator& e, std::u16string_view text, double count) {
    // A text that cannot be converted counts as empty here, so the result is empty.
    const std::string bytes = bytesOf(text).value_or("");
    return textOfBytes(e, std::string_view(bytes).substr(0, countWithin(count, bytes.size())));
}

std::u16string_view rightBytes(RFExprEvaluator& e, std::u16string_view text, double count) {
    const std::string bytes = bytesOf(text).value_or("");
    size_t taken = count <= -1 ? bytes.size() : countWithin(count, bytes.size());
    return textOfBytes(e, std::string_view(bytes).substr(bytes.size() - taken));
}

std::u16string_view middleBytes(RFExprEvaluator& e, std::u16string_view text, double start,
                                std::optional<double> count) {
    const std::string bytes = bytesOf(text).value_or("");
    std::string_view rest = std::string_view(bytes).substr(countWithin(start - 1, bytes.size()));
    return textOfBytes(e, count ? rest.substr(0, countWithin(*count, rest.size())) : rest);
}

std::u16string_view replaceBytes(RFExprEvaluator& e, std::u16string_view text, double start, double count,
                                 std::u16string_view replacement) {
    const auto bytes = bytesOf(text);
    // The replacement is only tested for the code page; it is joined as it was, without a way
    // through bytes.
    if (!bytes || !bytesOf(replacement))
        return u"";
    auto [before, behind] = aroundReplaced(std::string_view(*bytes), start, count);
    return e.texts.join({textOfBytes(e, before), replacement, textOfBytes(e, behind)});
}

std::u16string_view fillBytes(RFExprEvaluator& e, std::u16string_view pattern, double count) {
    constexpr int kLongest = 64000;
    if (!(count > -1 && count < kLongest + 1)) // refuses NaN as well
        return kNullText;
    const std::string bytes = bytesOf(pattern).value_or("");
    std::string result;
    // Appends whole patterns and cuts the surplus below: 3 bytes with count 7 grow to 9 and are
    // cut to 7. Without the test for an empty pattern the loop would not end.
    while (!bytes.empty() && result.size() < size_t(count))
        result += bytes;
    return textOfBytes(e, std::string_view(result).substr(0, size_t(count)));
}

// The operand letters must agree with the parameters of the function: those behind | belong to
// optional ones, so "sn|n" fits middle with its optional count. The functions that count in bytes
// are left to the server.
constexpr RFExprOperation kTextFunctions[] = {
    {u"ASC", 92, "s", kNumber, call<firstCharacter>, ofLevel4(u"(%1.charCodeAt(0) || 0)"), u"asc( s )"},
    {u"ASCA", 298, "s", kNumber, call<firstByte>, kByServer, u"ascA( s )"},
    {u"CHAR", 93, "N", kText, call<character>, ofLevel4(u"RF_Char(%1)"), u"char( x )"},
    {u"CHARA", 297, "N", kText, call<characterOfByte>, kByServer, u"charA( x )"},
    {u"FILL", 95, "sN", kText, call<fill>, orNull(u"RF_Fill(%1, %2)"), u"fill( s, x )"},
    {u"FILLA", 278, "sN", kText, call<fillBytes>, kByServer, u"fillA( s, x )"},
    {u"LASTPOS", 272, "ss|n", kNumber, call<lastPosition>, u"RF_LastPos(%1, %2[, %3])", u"lastpos( s, s, x )"},
    {u"LEFT", 96, "sn", kText, call<left>, u"%1.substring(0,%2)", u"left( s, n )"},
    {u"LEFTA", 279, "sn", kText, call<leftBytes>, kByServer, u"leftA( s, n )"},
    {u"LEFTTRIM", 99, "s", kText, call<withoutLeadingBlanks>, u"RF_LeftTrim(%1)", u"leftTrim( s )"},
    {u"LEN", 97, "s", kNumber, call<length>, u"%1.length", u"len( s )"},
    {u"LENA", 277, "s", kNumber, call<byteLength>, kByServer, u"lenA( s )"},
    {u"LOWER", 98, "s", kText, call<lower>, u"RF_Lower(%1)", u"lower( s )"},
    {u"MID", 100, "sn|n", kText, call<middle>, u"RF_Mid(%1, %2[, %3])", u"mid( s, start, len )"},
    {u"MIDA", 281, "sn|n", kText, call<middleBytes>, kByServer, u"midA( s, start, len )"},
    {u"POS", 101, "ss|n", kNumber, call<position>, u"RF_Pos(%1, %2[, %3])", u"pos( s, s, x )"},
    {u"POSA", 282, "ss|n", kNumber, call<bytePosition>, kByServer, u"posA( s, s, x )"},
    {u"REPLACE", 102, "snns", kText, call<replace>, u"RF_Replace(%1, %2, %3, %4)", u"replace( s, x, y, s )"},
    {u"REPLACEA", 283, "snns", kText, call<replaceBytes>, kByServer, u"replaceA( s, x, y, s )"},
    {u"RIGHT", 103, "sn", kText, call<right>, u"RF_Right(%1, %2)", u"right( s, n )"},
    {u"RIGHTA", 280, "sn", kText, call<rightBytes>, kByServer, u"rightA( s, n )"},
    {u"RIGHTTRIM", 104, "s", kText, call<rfWithoutTrailingBlanks>, u"RF_RightTrim(%1)", u"rightTrim( s )"},
    {u"SPACE", 105, "N", kText, call<space>, orNull(u"RF_Space(%1)"), u"space( x )"},
    {u"TRIM", 106, "s", kText, call<withoutOuterBlanks>, u"RF_Trim( %1)", u"trim( s )"},
    {u"UPPER", 107, "s", kText, call<upper>, u"RF_Upper(%1)", u"upper( s )"},
    {u"WORDCAP", 188, "s", kText, call<capitalized>, u"RF_WordCap(%1)", u"wordcap( s )"},
};

} // namespace

std::span<const RFExprOperation> rfTextFunctions() {
    return kTextFunctions;
}
