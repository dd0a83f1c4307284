/*
 * Asks ICU for names of languages and guesses the language of a text from its letters. For the
 * guess, letters are counted by script and set against the scripts that ICU lists for the claimed
 * language; only a majority of foreign letters overrules the claim. Failures of ICU give an empty
 * name or leave the claim as it is.
 */
#include "runtime/text/written_language.h"

#include "runtime/text/text.h"

#include <unicode/uloc.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <array>
#include <map>
#include <span>

namespace {

constexpr int kLongestName = 100;

// Scripts that one language is written in.
constexpr std::pair<UScriptCode, const char*> kOwnScripts[] = {
    {USCRIPT_HEBREW, "he"},   {USCRIPT_GREEK, "el"},    {USCRIPT_HANGUL, "ko"},   {USCRIPT_HIRAGANA, "ja"},
    {USCRIPT_KATAKANA, "ja"}, {USCRIPT_ARMENIAN, "hy"}, {USCRIPT_GEORGIAN, "ka"}, {USCRIPT_THAI, "th"},
};

// U16_NEXT moves i on by one unit or by a pair. Digits, blanks and punctuation belong to the
// common or inherited script and are left out, so they sway no majority.
std::map<UScriptCode, int> lettersOf(std::u16string_view text) {
    std::map<UScriptCode, int> letters;
    for (size_t i = 0; i < text.size();) {
        UChar32 letter = 0;
        U16_NEXT(text.data(), i, text.size(), letter);
        UErrorCode status = U_ZERO_ERROR;
        const UScriptCode script = uscript_getScript(letter, &status);
        if (script > USCRIPT_INHERITED)
            ++letters[script];
    }
    return letters;
}

} // namespace

std::string shrLanguageTag(std::u16string_view name) {
    UErrorCode status = U_ZERO_ERROR;
    std::array<char, kLongestName> tag{};
    const std::string locale = ShrToUtf8(name);
    // Must come first: the conversion below is lenient (strict is false) and could make a tag of a
    // name that is no language.
    if (*uloc_getISO3Language(locale.c_str()) == '\0')
        return {};
    uloc_toLanguageTag(locale.c_str(), tag.data(), int32_t(tag.size() - 1), false, &status);
    return U_SUCCESS(status) ? tag.data() : "";
}

std::string shrLanguageOfNumber(int number) {
    UErrorCode status = U_ZERO_ERROR;
    std::array<char, kLongestName> name{};
    uloc_getLocaleForLCID(uint32_t(number), name.data(), int32_t(name.size() - 1), &status);
    return U_SUCCESS(status) ? name.data() : "";
}

std::string shrLanguageOfText(std::u16string_view text, const std::string& language) {
    std::array<UScriptCode, 10> codes{};
    UErrorCode status = U_ZERO_ERROR;
    const int32_t count = uscript_getCode(language.c_str(), codes.data(), int32_t(codes.size()), &status);
    // Empty when ICU knows no scripts for the language; the claim then stands.
    const std::span own(codes.data(), U_SUCCESS(status) ? size_t(count) : 0);
    const auto isOwn = [own](const auto& letters) { return std::ranges::count(own, letters.first) > 0; };

    std::map<UScriptCode, int> letters = lettersOf(text);
    int known = 0, foreign = 0;
    for (const auto& some : letters)
        (isOwn(some) ? known : foreign) += some.second;
    // A tie keeps the claim. Past this point at least one foreign letter exists, so max_element
    // below has something to find.
    if (own.empty() || foreign <= known)
        return language;
    std::erase_if(letters, isOwn);
    // Chinese characters may outnumber the Hiragana: 6 against 2 would otherwise give "und-Hani".
    if (letters.contains(USCRIPT_HIRAGANA)) // Japanese has Chinese letters, too
        return "ja";
    const UScriptCode script =
        std::ranges::max_element(letters, {}, [](const auto& some) { return some.second; })->first;
    const auto* only = std::ranges::find(kOwnScripts, script, [](const auto& entry) { return entry.first; });
    return only != std::end(kOwnScripts) ? only->second : std::string("und-") + uscript_getShortName(script);
}
