// What the operators and functions of expressions are in the client script. Where the script's own operator would give
// another result than the engine, a function of the library stands in.
#include "rf/engine/expr/functions/operations.h"
#include "rf/output/web/script/expr_script.h"

#include <algorithm>

namespace {

using enum RFScriptForm::Trait;

// Names for the third entry of a row, parted by a blank where a form has more than one.
// RFExprScriptWriter does not go by them: it looks for the "RF_" names in the script text itself,
// so a changed form must be right in both places.
constexpr std::u16string_view kDates = u"DatetimeManagement", kNumbers = u"NumberManagement",
                              kTexts = u"StringManagement", kDateOrder = u"DatetimeManagement RF_DatetimeCompare",
                              kTimeOrder = u"DatetimeManagement RF_TimeCompare";

// A row has the token, the script, library names and traits. "[,%3]" is written only when there is
// a third operand, and "%*" stands for the second and all later ones, each after a comma. Forms
// built from operators have outer brackets, so that they stay whole as an operand of another form.
// mayGiveNull belongs to a form that can give null for operands that are not null; without it the
// result would be used untested. isChain lets a form with two places take more operands.
// needsLevel4 makes the translation fail for a client that lacks it.
constexpr RFScriptForm kForms[] = {
    // Comparisons of numbers, texts, times and dates
    {0, u"(%1 < %2)"},
    {1, u"(%1 <= %2)"},
    {2, u"(%1 != %2)"},
    {3, u"(%1 == %2)"},
    {4, u"(%1 > %2)"},
    {5, u"(%1 >= %2)"},
    {6, u"(RF_TextCompare(%1,%2) < 0)", kTexts},
    {7, u"(RF_TextCompare(%1,%2) <= 0)", kTexts},
    {8, u"(RF_TextCompare(%1,%2) != 0)", kTexts},
    {9, u"(RF_TextCompare(%1,%2) == 0)", kTexts},
    {10, u"(RF_TextCompare(%1,%2) > 0)", kTexts},
    {11, u"(RF_TextCompare(%1,%2) >= 0)", kTexts},
    {12, u"(RF_TimeCompare(%1,%2) < 0)", kTimeOrder},
    {13, u"(RF_TimeCompare(%1,%2) <= 0)", kTimeOrder},
    {14, u"(RF_TimeCompare(%1,%2) != 0)", kTimeOrder},
    {15, u"(RF_TimeCompare(%1,%2) == 0)", kTimeOrder},
    {16, u"(RF_TimeCompare(%1,%2) > 0)", kTimeOrder},
    {17, u"(RF_TimeCompare(%1,%2) >= 0)", kTimeOrder},
    {18, u"(RF_DatetimeCompare(%1,%2) < 0)", kDateOrder},
    {19, u"(RF_DatetimeCompare(%1,%2) <= 0)", kDateOrder},
    {20, u"(RF_DatetimeCompare(%1,%2) != 0)", kDateOrder},
    {21, u"(RF_DatetimeCompare(%1,%2) == 0)", kDateOrder},
    {22, u"(RF_DatetimeCompare(%1,%2) > 0)", kDateOrder},
    {23, u"(RF_DatetimeCompare(%1,%2) >= 0)", kDateOrder},
    {271, u"(RF_RightTrim(%1) == RF_RightTrim(%2))", u"RF_RightTrim"},

    // Tests
    {44, u"(%1 && %2)", {}, isChain},
    {45, u"(%1 || %2)", {}, isChain},
    {46, u"(!%1)"},
    {254, u"RF_Between(%1,%2,%3)", u"RF_Between"},
    {256, u"RF_BetweenByFunc(%1,%2,%3, RF_DatetimeCompare)", u"DatetimeManagement RF_BetweenByFunc RF_DatetimeCompare"},
    {257, u"RF_BetweenByFunc(%1,%2,%3, RF_TimeCompare)", u"DatetimeManagement RF_BetweenByFunc RF_TimeCompare"},
    {249, u"RF_In(%1%*)", u"RF_In"},
    {252, u"RF_InByFunc(%1, RF_DatetimeCompare%*)", u"DatetimeManagement RF_InByFunc RF_DatetimeCompare"},
    {253, u"RF_InByFunc(%1, RF_TimeCompare%*)", u"DatetimeManagement RF_InByFunc RF_TimeCompare"},
    {248, u"RF_ConvertLike(%2[,%3]).test(%1)", u"RF_ConvertLike", needsLevel4},
    {146, u"RF_ConvertMatch(%2).test(%1)", kTexts, needsLevel4},
    {149, u"RF_IsNumber(%1)"},
    {154, u"RF_IsDate(%1)", kDates},
    {150, u"RF_IsTime(%1)", kDates},
    {245, u"(exprCtx.rf.rows[exprCtx.row][0].status % 2 == 1)"},
    {246, u"(exprCtx.rf.rows[exprCtx.row][0].status >= 2)"},

    // Numbers. All are doubles here, kept at the digits that a double holds exactly.
    {47, u"(-%1)"},
    {48, u"RF_Decimal(%1 * %2)"},
    {49, u"RF_DecimalSum(%1, %2)", {}, isChain},
    {50, u"RF_DecimalSum(%1, -(%2))"},
    {51, u"RF_Quotient(%1, %2)", {}, mayGiveNull},
    {159, u"RF_Power(%1, %2)", kNumbers, mayGiveNull},
    {115, u"RF_DecimalMod(%1, %2)", kNumbers, mayGiveNull},
    {138, u"Math.abs(%1)"},
    {275, u"Math.acos(%1)"},
    {274, u"Math.asin(%1)"},
    {273, u"Math.atan(%1)"},
    {109, u"Math.cos(%1)"},
    {120, u"Math.sin(%1)"},
    {122, u"Math.tan(%1)"},
    {108, u"Math.ceil(RF_Decimal(%1))"},
    {110, u"Math.exp(%1)"},
    {112, u"Math.floor(RF_Decimal(%1))"},
    {113, u"Math.log(%1)"},
    {114, u"RF_LogTen(%1)", u"RF_LogTen"},
    {121, u"RF_Finite(Math.sqrt(%1))", {}, mayGiveNull},
    {116, u"(Math.PI * %1)"},
    {117, u"Math.ceil(Math.random() * %1)"},
    {118, u"RF_Round( %1, %2)"},
    {119, u"RF_Sign(%1)", u"RF_Sign"},
    {123, u"RF_Truncate(%1, %2)", u"RF_Truncate"},
    {111, u"RF_Fact(%1)", u"RF_Fact", mayGiveNull},
    {269, u"((%1&255)+(256*(%2&255))+(65536*(%3&255)))"},
    {142, u"RF_ParseFloatString(%1)", kNumbers},
    {164, u"RF_ParseFloatString(%1, true)", kNumbers},
    {163, u"RF_ParseIntString(%1)", kNumbers, mayGiveNull},
    {165, u"RF_ParseIntString(%1, true)", kNumbers, mayGiveNull},
    {190, u"exprCtx.rf.rowCount"},
    {243, u"1"},
    {244, u"1"},
    {158, u"%4"},

    // Texts
    {94, u"(%1 + %2)", {}, isChain},
    {92, u"(%1.charCodeAt(0) || 0)", {}, needsLevel4},
    {93, u"RF_Char(%1)", kTexts, needsLevel4},
    {95, u"RF_Fill(%1, %2)", u"RF_Fill", mayGiveNull},
    {96, u"%1.substring(0,%2)"},
    {97, u"%1.length"},
    {98, u"RF_Lower(%1)"},
    {107, u"RF_Upper(%1)"},
    {99, u"RF_LeftTrim(%1)", u"RF_LeftTrim"},
    {104, u"RF_RightTrim(%1)", u"RF_RightTrim"},
    {106, u"RF_Trim( %1)"},
    {100, u"RF_Mid(%1, %2[, %3])", u"RF_Mid"},
    {101, u"RF_Pos(%1, %2[, %3])", kTexts},
    {272, u"RF_LastPos(%1, %2[, %3])", kTexts},
    {102, u"RF_Replace(%1, %2, %3, %4)", u"RF_Replace"},
    {103, u"RF_Right(%1, %2)", u"RF_Right"},
    {105, u"RF_Space(%1)", u"RF_Space", mayGiveNull},
    {188, u"RF_WordCap(%1)", u"RF_WordCap"},
    {147, u"exprCtx.currentText"},
    {157, u"%4"},
    {166, u"%1"},

    // Dates and times
    {124, u"%1.day", kDates, mayGiveNull},
    {128, u"(%1.month + 1)", kDates},
    {131, u"(%1.year + 1900)", kDates},
    {132, u"%1.hour", kDates, mayGiveNull},
    {133, u"%1.min", kDates, mayGiveNull},
    {136, u"%1.sec", kDates, mayGiveNull},
    {125, u"RF_DayNumber(%1)", u"DatetimeManagement RF_DayNumber"},
    {127, u"RF_DayName(%1)", u"DatetimeManagement RF_DayName"},
    {126, u"RF_DaysAfter(%1, %2)", u"DatetimeManagement RF_DaysAfter"},
    {137, u"RF_SecondsAfter(%1, %2)", u"DatetimeManagement RF_SecondsAfter"},
    {160, u"RF_DateParse(%1)", kDates, mayGiveNull},
    {161, u"RF_DatetimeParse(%1)", kDates, mayGiveNull},
    {162, u"RF_TimeParse(%1)", kDates, mayGiveNull},
    {176, u"RF_DatetimeToDate(%1)", u"DatetimeManagement RF_DatetimeToDate"},
    {178, u"RF_DatetimeToTime(%1)", u"DatetimeManagement RF_DatetimeToTime", mayGiveNull},
    {177, u"RF_CheckedDate(%1, %2, %3)", kDates, mayGiveNull},
    {179, u"(new RF_DatetimeClass(%1[,%2]))", kDates},
    {130, u"RF_Today()", kDates},
    {134, u"RF_Now()", kDates},
    {129, u"RF_RelativeDate(%1, %2)", u"DatetimeManagement RF_RelativeDate", mayGiveNull},
    {135, u"RF_RelativeTime(%1, %2)", u"DatetimeManagement RF_RelativeTime", mayGiveNull},
};

// The forms for decimals and for bytes, and others that the script does not tell apart.
struct Alias {
    // The token that is looked up, and the one whose row it uses instead.
    int token, sameAs;
};
// An alias takes over the whole row, traits included: 296 becomes RF_Quotient as 51 does and may
// give null, and 298 needs level 4 like 92. Several may share a row, as 333 and 251 do with RF_In.
// The second number must be a token of kForms, because an alias of an alias is not followed.
constexpr Alias kAliases[] = {
    {286, 0},   {287, 1},   {288, 2},   {289, 3},  {290, 4},  {291, 5},   {292, 47},  {310, 138}, {333, 249},
    {251, 249}, {334, 254}, {255, 254}, {293, 48}, {294, 49}, {295, 50},  {296, 51},  {324, 115}, {284, 164},
    {298, 92},  {297, 93},  {278, 95},  {279, 96}, {277, 97}, {281, 100}, {282, 101}, {283, 102}, {280, 103},
};

} // namespace

// Gives the row for an operation by its token alone; name and operands play no part. The pointer
// leads into a constant table, so it stays valid as long as the program runs and nobody has to
// free it.
const RFScriptForm* rfScriptFormOf(const RFExprOperation& operation) {
    const auto alias = std::ranges::find(kAliases, operation.token, &Alias::token);
    // An alias wins over a row of its own: a token listed in kAliases never reaches a row that
    // kForms might have for it. Token 286 is looked up as 0 and gets "(%1 < %2)"; 44 has no alias
    // and is looked up as it is.
    const int token = alias == std::end(kAliases) ? operation.token : alias->sameAs;
    // The first match counts, so a second row with the same token would have no effect. The search
    // runs from the start each time, and the order of the rows is therefore free.
    const auto form = std::ranges::find(kForms, token, &RFScriptForm::token);
    // A token without a row gives a null pointer, which the caller has to expect.
    return form == std::end(kForms) ? nullptr : form;
}
