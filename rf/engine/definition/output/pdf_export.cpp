/*
 * Binds the words of the PDF export statement to the fields of RFPDFExport through one table,
 * kPdf, which serves reading, answering and writing. Most rows use stock codecs; print settings,
 * passwords and restrictions have their own, because a wrong value in a request must leave a mark
 * in the object. For passwords that mark is isRefused, for restrictions a text that cannot be
 * parsed, and isProtectionSound looks for both. startStatement and settle fix the export method
 * before and after the words of a statement are taken.
 */
#include "rf/engine/definition/output/pdf_export.h"

#include "runtime/text/text.h"

#include <algorithm>

namespace {

using enum RFPdfRestriction;

struct RestrictionName {
    std::u16string_view name;
    RFPdfRestriction restriction;
};
// A name counts with its "!" included, and in upper or lower case alike. The same table decides
// whether a list is accepted and which flags it sets, so a new restriction needs a row here and a
// bit in the enum.
constexpr RestrictionName kRestrictions[] = {
    {u"noprint!", noPrint},
    {u"nohiresprint!", noHighResolutionPrint},
    {u"nomodify!", noModify},
    {u"noassemble!", noAssemble},
    {u"noannots!", noAnnotations},
    {u"noforms!", noForms},
    {u"nocopy!", noCopy},
    {u"noaccessible!", noAccessibility},
    {u"plainmetadata!", plainMetadata},
};

// Kept in place of a refused list. It must never become a name in kRestrictions: the protection
// counts as unsound just because this text fails to parse.
constexpr std::u16string_view kWrongRestrictions = u"error";

constexpr RFKeyword kMethods[] = {{u"Distill!", 0}, {u"XSLFOP!", 1}, {u"NativePDF!", 2}};
constexpr RFKeyword kPaperSizes[] = {
    {u"Default", 0},         {u"A1 594 x 841 mm", 1},      {u"A2 420 x 594 mm", 2},     {u"A3 297 x 420 mm", 3},
    {u"A4 210 x 297 mm", 4}, {u"letter 8 1/2 x 11 in", 5}, {u"Legal 8 1/2 x 14 in", 6},
};
constexpr RFKeyword kYesNo[] = {{u"yes", 1}, {u"no", 0}};
constexpr RFKeyword kOrientations[] = {{u"Default", 0}, {u"Landscape", 1}, {u"Portrait", 2}};

// The member has three states: 1 for yes, 0 for no and -1 for not set or set wrongly.
constexpr RFAttributeCodec kUsesPrintSettings = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        std::optional<bool> uses;
        // A definition takes whatever readBoolean understands, and a value it cannot read becomes
        // 0 without an error. A request has to say yes or no; with any other word the member turns
        // to -1 and the request fails.
        if (!context.isModifying())
            uses = context.readBoolean();
        else if (const auto word = context.readWord(); word == u"yes" || word == u"no")
            uses = word == u"yes";
        *static_cast<int32_t*>(member) = uses ? int32_t(*uses) : context.isModifying() ? -1 : 0;
        return uses || !context.isModifying();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        int32_t uses = *static_cast<const int32_t*>(member);
        context.answerText(uses == 1 ? u"yes" : uses == 0 ? u"no" : u"!");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        // What was not set is settled by being written, so that the report and its text agree.
        int32_t& uses = *static_cast<int32_t*>(const_cast<void*>(member));
        // This turns -1 into 0 in the object itself, although the member comes in as const. A
        // report that answered "!" before it was written answers "no" afterwards.
        uses = uses == 1;
        writer.word(name, uses ? u"yes" : u"no");
    }};

// What Describe answers for a password. No password has these characters: a host that copies settings into another
// report is refused there, and gets neither an open file nor one that this text unlocks.
constexpr std::u16string_view kHiddenPassword = u"••••••••";

bool modifyPassword(RFPDFExport::Password& password, std::optional<std::u16string> text) {
    // The hidden text sent back to a report that has a password leaves that password as it is.
    // Without one it falls through to the check below, which refuses it because its characters are
    // not ASCII.
    if (text == kHiddenPassword && password.text)
        return true;
    // The check has to come before the move in the next line, which empties the text. A missing
    // text is no error: it removes the password and lifts an earlier refusal.
    password.isRefused = text && !rfPdfIsValidPassword(*text);
    password.text = password.isRefused ? std::nullopt : std::move(text);
    return !password.isRefused;
}

// Definitions may name the protection but not give it: a value behind the "=" fails them.
constexpr RFAttributeCodec kPassword = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        return !context.isModifying() ||
               modifyPassword(*static_cast<RFPDFExport::Password*>(member), context.readText()) ||
               context.refuse(u"Passwords of PDF files have the characters of ASCII alone.");
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        if (const auto& text = static_cast<const RFPDFExport::Password*>(member)->text)
            context.answerText(text->empty() ? u"" : kHiddenPassword);
    },
    nullptr};

constexpr RFAttributeCodec kRestrictionList = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        if (!context.isModifying())
            return true;
        auto& restrictions = *static_cast<std::optional<std::u16string>*>(member);
        restrictions = context.readText();
        if (!restrictions || rfPdfParseRestrictions(*restrictions))
            return true;
        // The wrong list is not kept, but the member is not emptied either: an empty member would
        // mean that there are no restrictions, and the file would be made without them.
        restrictions = kWrongRestrictions;
        return context.refuse(u"Restrictions are names like noprint!, with commas between them.");
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        // The mark of a refused list does not parse, so the answer is "!" until a request brings a
        // proper list or takes it away.
        if (const auto& restrictions = *static_cast<const std::optional<std::u16string>*>(member))
            context.answerText(rfPdfParseRestrictions(*restrictions) ? std::u16string_view(*restrictions) : u"!");
    },
    nullptr};

constexpr RFAttribute kPdf[] = {
    enumeration<&RFPDFExport::method>(u"method", kMethods),
    switchProperty<&RFPDFExport::customPostScript>(u"distill.custompostscript").spelled(u"distill.customPostScript"),
    switchProperty<&RFPDFExport::printsXslFo>(u"xslfop.print"),
    code<&RFPDFExport::paperSize>(u"nativepdf.customsize", 6, kPaperSizes),
    code<&RFPDFExport::orientation>(u"nativepdf.customorientation", 2, kOrientations),
    code<&RFPDFExport::standard>(u"nativepdf.pdfstandard", 5),
    custom<&RFPDFExport::usesPrintSettings>(u"nativepdf.useprintspec", kUsesPrintSettings)
        .with([](RFAttribute& attribute) { attribute.words = kYesNo; }),
    code<&RFPDFExport::imageFormat>(u"nativepdf.imageformat", 2),
    optionalText<&RFPDFExport::subject>(u"nativepdf.subject"),
    optionalText<&RFPDFExport::keywords>(u"nativepdf.keywords"),
    optionalText<&RFPDFExport::author>(u"nativepdf.author"),
    custom<&RFPDFExport::masterPassword>(u"nativepdf.masterpassword", kPassword),
    custom<&RFPDFExport::userPassword>(u"nativepdf.userpassword", kPassword),
    custom<&RFPDFExport::restrictions>(u"nativepdf.restrictions", kRestrictionList),
};

} // namespace

// "noprint!, nocopy!" has 17 characters. The first round finds the comma at 8 and sets bit 0; the
// second starts at 9, finds no comma, trims the blank and sets bit 6; then start is 18 and the
// loop ends. A repeated name sets the same bit again.
std::optional<RFPdfRestrictions> rfPdfParseRestrictions(std::u16string_view list) {
    RFPdfRestrictions restrictions;
    // The "<=" gives the place behind a last comma a round of its own. Its name is empty and
    // unknown, so "noprint!," is refused, and so is an empty list.
    for (size_t start = 0; start <= list.size();) {
        size_t comma = std::min(list.find(u',', start), list.size());
        std::u16string_view name = ShrTrim(list.substr(start, comma - start));
        auto found =
            std::find_if(std::begin(kRestrictions), std::end(kRestrictions),
                         [&](const RestrictionName& known) { return ShrEqualsIgnoringCase(known.name, name); });
        if (found == std::end(kRestrictions))
            return std::nullopt;
        restrictions.set(found->restriction);
        start = comma + 1;
    }
    return restrictions;
}

bool rfPdfIsValidPassword(std::u16string_view password) {
    // The range runs from the blank to the tilde, so control characters fail. An empty password
    // passes.
    return std::all_of(password.begin(), password.end(), [](char16_t c) { return c >= u' ' && c <= u'~'; });
}

const RFAttributeTable& RFPDFExport::attributes() const {
    static const RFAttributeTable table({own<RFPDFExport>(kPdf)});
    return table;
}

// A new object stands at native and -1. Once a statement has begun, leaving these two words out
// means Distill and no.
void RFPDFExport::startStatement() {
    method = RFPdfMethod::distill;
    usesPrintSettings = 0;
}

// Fills in only what is absent. A text that was given but is empty has a value and stays.
// Passwords and restrictions are not carried over.
void RFPDFExport::keepTextsOf(const RFPDFExport& earlier) {
    for (const auto text : {&RFPDFExport::subject, &RFPDFExport::keywords, &RFPDFExport::author})
        if (!(this->*text))
            this->*text = earlier.*text;
}

// XSLFOP is read like the other methods but ends as Distill here, so only two methods remain after
// this call.
void RFPDFExport::settle() {
    if (method != RFPdfMethod::native)
        method = RFPdfMethod::distill;
}

// A refused password has lost its text, so isRefused is all that tells it from one never given.
// The list is parsed again instead, and having none is sound.
bool RFPDFExport::isProtectionSound() const {
    return !masterPassword.isRefused && !userPassword.isRefused &&
           (!restrictions || rfPdfParseRestrictions(*restrictions));
}
