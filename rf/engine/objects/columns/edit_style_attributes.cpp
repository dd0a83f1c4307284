/*
 * Builds the tables that tie attribute names such as edit.limit or ddrf.lines to values in a
 * column, for reading syntax, answering requests and writing syntax again. A row joins a name, a
 * codec and a function that turns the column into the address of the value; for a value of one
 * style that function answers null while the column has another. The helpers at the top make such
 * rows at compile time, and rfEditStyleSections groups them into sections with a test of when they
 * are written. While syntax is read, RFEditStyleReader::prepare has to move the column to the
 * attribute's style first, or the address is null.
 */
#include "rf/engine/objects/columns/column_attributes.h"
#include "runtime/text/text.h"

#include <algorithm>

using rfattribute::ownerAs;

namespace {

// Lies below 32767, the most that an int16_t holds, so that a number cut down to it can be
// narrowed without wrapping. kCapped stops at it, while kLines takes anything above it as 0.
constexpr int32_t kLargestLimit = 32000;

// Members of the settings of one style: there only while the column has that style.
template <auto Member>
void* settingOf(void* owner) {
    using Settings = decltype(rfattribute::classOf(Member));
    // The type of the settings is taken from the member pointer, so a row cannot test for one
    // style and then reach into another. Null means that the column does not have this value at
    // the moment.
    auto* settings = std::get_if<Settings>(&ownerAs<RFColumnGob>(owner)->edit.settings);
    return settings ? &(settings->*Member) : nullptr;
}

// Takes a row that another helper has made, keeps its name and codec, and replaces the function
// that finds the value. That is why many rows give the same member twice: the inner helper chooses
// the codec by it, and this one the way from the column to the settings.
template <auto Member>
constexpr RFAttribute setting(RFAttribute row) {
    row.member = settingOf<Member>;
    return row.refreshes(RFModifyEffect::editor);
}

template <RFEditStyle Style>
constexpr RFAttribute ofOptions(RFAttribute row) {
    // The address is that of the whole set of options, from which the codec picks its bits. The
    // styles share this one set: edit.required and ddlb.required are the same bit, and the test of
    // the style decides which of the two names reaches it.
    row.member = [](void* owner) -> void* {
        RFColumnEdit& edit = ownerAs<RFColumnGob>(owner)->edit;
        return edit.style() == Style ? &edit.options : nullptr;
    };
    return row.refreshes(RFModifyEffect::editor);
}

template <RFEditStyle Style>
constexpr RFAttribute option(std::u16string_view name, RFEditOption bit) {
    return ofOptions<Style>(yesNoFlag<&RFColumnEdit::options>(name, bit)).alwaysWritten();
}

// One attribute can stand for several bits here: with the word suggestappend,
// ddlb.autocompletemode means both `suggest` and `append`.
template <RFEditStyle Style>
constexpr RFAttribute optionWords(std::u16string_view name, std::span<const RFKeyword> words) {
    return ofOptions<Style>(choiceOfFlags<&RFColumnEdit::options>(name, words)).alwaysWritten();
}

template <RFEditStyle Style>
constexpr RFAttribute focusRectangle(std::u16string_view name) {
    // The fallback is yes, in line with the usual options of the styles that have this attribute.
    // RFColumnEdit::number has no place for this bit, so it does not survive a way through the
    // number and depends on the attribute.
    return ofOptions<Style>(yesNoFlag<&RFColumnEdit::options>(name, RFEditOption::focusRectangle)).otherwise(1);
}

// The row arrives as a copy that keeps its codec and its way to the value, so both names read and
// change the same bits. Only the first name is written, or the value would stand in the syntax
// twice.
constexpr RFAttribute alias(std::u16string_view name, RFAttribute row) {
    row.name = name;
    return row.unwritten();
}

// Numbers above what fits count as the largest.
constexpr RFAttributeCodec kCapped = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // The number is clamped before it is narrowed: 40000 becomes 32000, where a plain cast
        // would give -25536. Negative numbers are kept down to -32768. When no integer can be
        // read, the member keeps its value and the attribute fails.
        auto value = context.readInteger();
        if (value)
            *static_cast<int16_t*>(member) = int16_t(std::clamp<int32_t>(*value, INT16_MIN, kLargestLimit));
        return value.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerInteger(*static_cast<const int16_t*>(member));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
        // A value equal to the fallback is left out unless the row asks for it, so a fallback has
        // to be what a reader assumes when the attribute is missing.
        int16_t value = *static_cast<const int16_t*>(member);
        if (attribute.writesFallback || value != attribute.fallback)
            writer.integer(name, value);
    }};

// The codec casts the address to int16_t without a check. The member that the function finds must
// have exactly that type; a wider or narrower one would be misread and overwritten.
constexpr RFAttribute capped(std::u16string_view name, void* (*member)(void*)) {
    return RFAttribute{.name = name, .codec = &kCapped, .member = member}.alwaysWritten().refreshes(
        RFModifyEffect::editor);
}

template <typename Settings>
constexpr RFAttribute imeMode(std::u16string_view name) {
    // The mode is kept in the column and not in the settings, so the style has to be tested here
    // by hand. RFEditStyleReader::moveTo swaps it along with the style, which keeps the mode given
    // for one style from leaking into another.
    return capped(name, [](void* owner) -> void* {
        RFColumnGob& column = *ownerAs<RFColumnGob>(owner);
        return column.editAs<Settings>() ? &column.imeMode : nullptr;
    });
}

// The longest input belongs to the column: it is answered and changed under the name of any style.
constexpr RFAttribute limit(std::u16string_view name) {
    return capped(name, rfattribute::memberOf<&RFColumnGob::limit>);
}

// A name is written bare when it is a word.
template <bool KeepsQuotedCase>
constexpr RFAttributeCodec kName = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // A bare word is tried first and goes to lower case. A quoted name goes to lower case too,
        // unless KeepsQuotedCase: then Orders in quotes stays Orders, while the bare word Orders
        // becomes orders. With neither token the member is left as it was.
        auto name = context.scanner.next(ShrTokenClass::word);
        bool isWord = name.has_value();
        if (!name)
            name = context.scanner.next(ShrTokenClass::quoted);
        if (name)
            *static_cast<std::u16string*>(member) =
                isWord || !KeepsQuotedCase ? ShrLower(*name) : std::u16string(*name);
        return name.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerText(*static_cast<const std::u16string*>(member));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        const auto& text = *static_cast<const std::u16string*>(member);
        // Reading a bare word lowers its case, so a name goes out bare only if it is one whole
        // word and already in lower case. Orders, a name with a blank, and an empty name are
        // quoted; otherwise they would come back changed or not at all.
        ShrTokenizer scanner(text);
        if (scanner.next(ShrTokenClass::word) == text && ShrLower(text) == text)
            writer.word(name, text);
        else
            writer.quoted(name, text);
    }};

template <auto Member, bool KeepsQuotedCase = false>
constexpr RFAttribute name(std::u16string_view name) {
    return setting<Member>({.name = name, .codec = &kName<KeepsQuotedCase>});
}

// Requests may also give numbers in quotes.
constexpr int kUpper = int(RFEditOption::upperCase), kLower = int(RFEditOption::lowerCase);
// Words and digits lead to the same bits: upper and 1 are one choice, and any and 0 stand for
// neither bit.
constexpr RFKeyword kCase[] = {{u"any", 0}, {u"upper", kUpper}, {u"lower", kLower},
                               {u"0", 0},   {u"1", kUpper},     {u"2", kLower}};

constexpr int kSuggest = int(RFEditOption::suggest), kAppend = int(RFEditOption::append);
// The digits add up like the bits they stand for: 1 is `suggest`, 2 is `append`, 3 is both. The
// older-looking pair no and yes has the value 0 for both words, so yes does not switch completion
// on.
constexpr RFKeyword kCompletion[] = {{u"none", 0},
                                     {u"suggest", kSuggest},
                                     {u"append", kAppend},
                                     {u"suggestappend", kSuggest | kAppend},
                                     {u"no", 0, false},
                                     {u"yes", 0, false},
                                     {u"0", 0},
                                     {u"1", kSuggest},
                                     {u"2", kAppend},
                                     {u"3", kSuggest | kAppend}};

// Edit

constexpr auto editOption = option<RFEditStyle::edit>;

// Apart from the format, the input method's mode and the limit, these rows are bits in the
// column's options. When syntax is read, edit.validatecode brings edit.codetable with it:
// RFEditStyleReader::finish sets the second bit when it finds the first.
constexpr RFAttribute kEdit[] = {
    setting<&RFEditSettings::format>(property<&RFEditSettings::format>(u"edit.format", RFExprKind::displayFormat)),
    focusRectangle<RFEditStyle::edit>(u"edit.focusrectangle"),
    editOption(u"edit.autohscroll", RFEditOption::autoHScroll),
    editOption(u"edit.autoselect", RFEditOption::autoSelect),
    editOption(u"edit.autovscroll", RFEditOption::autoVScroll),
    optionWords<RFEditStyle::edit>(u"edit.case", kCase),
    editOption(u"edit.codetable", RFEditOption::codeTable),
    editOption(u"edit.displayonly", RFEditOption::displayOnly),
    editOption(u"edit.hscrollbar", RFEditOption::hScrollBar),
    imeMode<RFEditSettings>(u"edit.imemode"),
    limit(u"edit.limit"),
    editOption(u"edit.password", RFEditOption::password),
    editOption(u"edit.vscrollbar", RFEditOption::vScrollBar),
    editOption(u"edit.validatecode", RFEditOption::validateCode),
    editOption(u"edit.nilisnull", RFEditOption::nilIsNull),
    editOption(u"edit.required", RFEditOption::required),
    editOption(u"edit.useellipsis", RFEditOption::useEllipsis),
};

// Drop-down list

constexpr auto listOption = option<RFEditStyle::dropDownList>;
// Has a name of its own so that the table can hold it twice, once as it is and once through alias
// as ddlb.autofill.
constexpr RFAttribute kListCompletionMode =
    optionWords<RFEditStyle::dropDownList>(u"ddlb.autocompletemode", kCompletion);

constexpr RFAttribute kDropDownList[] = {
    listOption(u"ddlb.allowedit", RFEditOption::allowEdit),
    listOption(u"ddlb.validation", RFEditOption::validation),
    kListCompletionMode,
    alias(u"ddlb.autofill", kListCompletionMode),
    listOption(u"ddlb.autohscroll", RFEditOption::autoHScroll),
    imeMode<RFDropDownListSettings>(u"ddlb.imemode"),
    limit(u"ddlb.limit"),
    listOption(u"ddlb.showlist", RFEditOption::showList),
    listOption(u"ddlb.sorted", RFEditOption::sorted),
    listOption(u"ddlb.useasborder", RFEditOption::useAsBorder),
    listOption(u"ddlb.vscrollbar", RFEditOption::vScrollBar),
    optionWords<RFEditStyle::dropDownList>(u"ddlb.case", kCase),
    listOption(u"ddlb.nilisnull", RFEditOption::nilIsNull),
    listOption(u"ddlb.required", RFEditOption::required),
};

// Check box

constexpr RFAttributeCodec kOther = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        // The text is read before anything is changed, so a failure leaves both the text and the
        // option as they were.
        auto text = context.readText();
        if (!text)
            return false;
        auto& edit = *static_cast<RFColumnEdit*>(member);
        std::get<RFCheckBoxSettings>(edit.settings).other = std::move(*text);
        // The option, and not the text, says that there is a third state. An empty text is a
        // possible third value and must not be taken for a missing one.
        edit.options.set(RFEditOption::hasOther);
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        // The pointer from `as` is used without a test: the row in kCheckBox gives this codec an
        // address for check boxes alone.
        context.answerText(static_cast<const RFColumnEdit*>(member)->as<RFCheckBoxSettings>()->other);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        const auto& edit = *static_cast<const RFColumnEdit*>(member);
        // Without the test, a check box with two states would be written with an empty third
        // value, and reading that would give it a third state.
        if (edit.has(RFEditOption::hasOther))
            writer.quoted(name, edit.as<RFCheckBoxSettings>()->other);
    }};

constexpr auto checkBoxOption = option<RFEditStyle::checkBox>;
constexpr RFAttribute kCheckBoxThreeD = checkBoxOption(u"checkbox.threed", RFEditOption::threeD);

// These texts are written even when they are empty, because RFEditStyleReader::finish demands
// text, on and off of a check box and reports the first one that is absent.
template <auto Member>
constexpr RFAttribute checkBoxText(std::u16string_view name) {
    return setting<Member>(text<Member>(name)).alwaysWritten();
}

constexpr RFAttribute kCheckBox[] = {
    checkBoxOption(u"checkbox.lefttext", RFEditOption::leftText),
    checkBoxOption(u"checkbox.scale", RFEditOption::scale),
    kCheckBoxThreeD,
    alias(u"checkbox.3d", kCheckBoxThreeD),
    checkBoxText<&RFCheckBoxSettings::text>(u"checkbox.text"),
    checkBoxText<&RFCheckBoxSettings::on>(u"checkbox.on"),
    checkBoxText<&RFCheckBoxSettings::off>(u"checkbox.off"),
    {.name = u"checkbox.other",
     .codec = &kOther,
     .member = [](void* owner) -> void* {
         // The codec needs the text in the settings and the bit in the options, so it is handed
         // the whole edit style and not one member.
         RFColumnEdit& edit = ownerAs<RFColumnGob>(owner)->edit;
         return edit.as<RFCheckBoxSettings>() ? &edit : nullptr;
     }},
};

// Radio buttons

constexpr auto radioOption = option<RFEditStyle::radioButtons>;
constexpr RFAttribute kRadioThreeD = radioOption(u"radiobuttons.threed", RFEditOption::threeD);

// The number of columns in which the buttons stand is kept in the column's limit, so
// radiobuttons.columns and a name such as edit.limit reach the same number.
// RFEditStyleReader::moveTo starts it at 1 for radio buttons.
constexpr RFAttribute kRadioButtons[] = {
    limit(u"radiobuttons.columns"),
    radioOption(u"radiobuttons.lefttext", RFEditOption::leftText),
    radioOption(u"radiobuttons.scale", RFEditOption::scale),
    kRadioThreeD,
    alias(u"radiobuttons.3d", kRadioThreeD),
};

// Drop-down rowframe

// More lines than a list can have mean no limit.
constexpr RFAttributeCodec kLines = {[](RFCompileContext& context, const RFAttribute&, void* member) {
                                         // Unlike kCapped, this turns what is too large into 0 and
                                         // not into the largest number: 25 stays 25, 32000 stays
                                         // 32000, 32001 becomes 0, and so does -3. Answering and
                                         // writing are borrowed from kCapped, so the member must
                                         // be an int16_t here as well.
                                         auto value = context.readInteger();
                                         if (value)
                                             *static_cast<int16_t*>(member) =
                                                 int16_t(*value > kLargestLimit ? 0 : std::max(*value, 0));
                                         return value.has_value();
                                     },
                                     kCapped.describe, kCapped.write};

constexpr auto dropDownOption = option<RFEditStyle::dropDownRowframe>;
constexpr RFAttribute kDropDownCompletionMode =
    optionWords<RFEditStyle::dropDownRowframe>(u"ddrf.autocompletemode", kCompletion);

// The name of the report keeps the case in which it was quoted; the names of its data and display
// columns go to lower case in any form. RFEditStyleReader::finish demands these three names, while
// the options may be left out.
constexpr RFAttribute kDropDownRowframe[] = {
    dropDownOption(u"ddrf.allowedit", RFEditOption::allowEdit),
    dropDownOption(u"ddrf.validation", RFEditOption::validation),
    dropDownOption(u"ddrf.autohscroll", RFEditOption::autoHScroll),
    dropDownOption(u"ddrf.autoretrieve", RFEditOption::autoRetrieve),
    dropDownOption(u"ddrf.useasborder", RFEditOption::useAsBorder),
    kDropDownCompletionMode,
    alias(u"ddrf.autofill", kDropDownCompletionMode),
    optionWords<RFEditStyle::dropDownRowframe>(u"ddrf.case", kCase),
    name<&RFDropDownSettings::dataColumn>(u"ddrf.datacolumn"),
    name<&RFDropDownSettings::displayColumn>(u"ddrf.displaycolumn"),
    dropDownOption(u"ddrf.hscrollbar", RFEditOption::hScrollBar),
    dropDownOption(u"ddrf.hsplitscroll", RFEditOption::hSplitScroll),
    imeMode<RFDropDownSettings>(u"ddrf.imemode"),
    limit(u"ddrf.limit"),
    name<&RFDropDownSettings::name, true>(u"ddrf.name"),
    dropDownOption(u"ddrf.nilisnull", RFEditOption::nilIsNull),
    capped(u"ddrf.percentwidth", settingOf<&RFDropDownSettings::percentWidth>),
    setting<&RFDropDownSettings::lines>({.name = u"ddrf.lines", .codec = &kLines}),
    dropDownOption(u"ddrf.required", RFEditOption::required),
    dropDownOption(u"ddrf.showlist", RFEditOption::showList),
    dropDownOption(u"ddrf.vscrollbar", RFEditOption::vScrollBar),
};

// Edit mask

constexpr auto maskOption = option<RFEditStyle::editMask>;

template <auto Color>
constexpr RFAttribute calendarColor(std::u16string_view name) {
    // The colours lie one level deeper, in the calendar inside the mask's settings, where
    // settingOf cannot reach. The row that `integer` makes is therefore kept for its codec, and
    // its function is replaced by one that takes both steps.
    RFAttribute row = integer<Color>(name);
    row.member = [](void* owner) -> void* {
        auto* mask = std::get_if<RFEditMaskSettings>(&ownerAs<RFColumnGob>(owner)->edit.settings);
        return mask ? &(mask->calendar.*Color) : nullptr;
    };
    // The fallback is read from a fresh RFCalendarColors, so it follows the defaults of that type
    // and cannot drift away from them when one is changed.
    return row.otherwise(RFCalendarColors().*Color).refreshes(RFModifyEffect::editor);
}

// The edit mask's rows are cut into several tables because two of them, kCalendar and kSpin, are
// written only with their option. What editmask.readonly sets is `displayOnly`, which
// rfIsDisplayOnly disregards while the mask also has `spin`.
constexpr RFAttribute kEditMask[] = {
    focusRectangle<RFEditStyle::editMask>(u"editmask.focusrectangle").alwaysWritten(),
    maskOption(u"editmask.autoskip", RFEditOption::autoSkip),
    maskOption(u"editmask.required", RFEditOption::required),
    maskOption(u"editmask.readonly", RFEditOption::displayOnly),
    maskOption(u"editmask.codetable", RFEditOption::codeTable),
    maskOption(u"editmask.ddcalendar", RFEditOption::calendar),
};

// The calendar option decides about writing alone. The functions in these rows test for an edit
// mask and nothing more, so the colours can be asked for and changed while the calendar is off,
// and they are kept until it is on.
constexpr RFAttribute kCalendar[] = {
    setting<&RFEditMaskSettings::isCalendarRight>(
        yesNo<&RFEditMaskSettings::isCalendarRight>(u"editmask.ddcal_alignright")),
    calendarColor<&RFCalendarColors::text>(u"editmask.ddcal_textcolor"),
    calendarColor<&RFCalendarColors::background>(u"editmask.ddcal_backcolor"),
    calendarColor<&RFCalendarColors::titleText>(u"editmask.ddcal_titletextcolor"),
    calendarColor<&RFCalendarColors::titleBackground>(u"editmask.ddcal_titlebackcolor"),
    calendarColor<&RFCalendarColors::trailingText>(u"editmask.ddcal_trailingtextcolor"),
};

constexpr RFAttribute kSpinAndFormat[] = {
    maskOption(u"editmask.spin", RFEditOption::spin),
    maskOption(u"editmask.useformat", RFEditOption::useFormat),
};

// The increment has a second use: at the end of reading, RFEditStyleReader::finish copies it into
// the column's limit, in place of a limit that was there before. There is no editmask.limit among
// these rows.
constexpr RFAttribute kSpin[] = {
    capped(u"editmask.spinincr", settingOf<&RFEditMaskSettings::spinIncrement>),
    setting<&RFEditMaskSettings::spinRange>(text<&RFEditMaskSettings::spinRange>(u"editmask.spinrange"))
        .otherwise(u"?")
        .answersEscaped(),
};

constexpr RFAttribute kMask[] = {
    setting<&RFEditMaskSettings::mask>(property<&RFEditMaskSettings::mask>(u"editmask.mask", RFExprKind::text)),
    imeMode<RFEditMaskSettings>(u"editmask.imemode"),
    maskOption(u"editmask.useellipsis", RFEditOption::useEllipsis),
};

// Ink edit

// Every column answers it.
constexpr RFAttributeCodec kFactoid = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        // In syntax the text has to be in the form that readText takes; a request that modifies
        // the column may also give a bare word. What the codec gets is the column itself and not
        // the factoid, which is why it looks up the settings on its own.
        auto text = context.readText();
        if (!text && context.isModifying())
            text = context.readWord();
        if (text)
            std::get<RFInkEditSettings>(ownerAs<RFColumnGob>(owner)->edit.settings).factoid = std::move(*text);
        return text.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        // A column of another style and an ink editor without a factoid get the same answer,
        // DEFAULT. The empty text in the settings stands for that default and is not shown as
        // such.
        auto* settings = ownerAs<RFColumnGob>(owner)->editAs<RFInkEditSettings>();
        bool isGiven = settings && !settings->factoid.empty();
        context.answerText(isGiven ? rfSyntaxEscapeText(settings->factoid) : u"DEFAULT");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        auto* settings = ownerAs<RFColumnGob>(owner)->editAs<RFInkEditSettings>();
        // An empty factoid is left out, so the word DEFAULT, which is merely an answer to
        // requests, does not get into the syntax as if it were a chosen one.
        if (settings && !settings->factoid.empty())
            writer.quoted(name, settings->factoid);
    }};

// The state of the recogniser: there is none without an open ink editor, and nobody can set it.
constexpr RFAttributeCodec kInkStatus = {
    [](RFCompileContext& context, const RFAttribute&, void*) { return context.readInteger().has_value(); },
    [](RFDescribeContext& context, const RFAttribute&, const void*) { context.answerInteger(0); },
    nullptr,
};

// Has no function to read, answer or write. The rows that use it make the names known without
// tying them to a value.
constexpr RFAttributeCodec kNothing = {};

constexpr auto inkOption = option<RFEditStyle::inkEdit>;

// These flags are a set of their own in the ink settings, apart from the column's options.
// RFColumnEdit::cleared therefore has to reset them separately.
constexpr RFAttribute inkFlag(std::u16string_view name, RFInkEditFlag flag) {
    return setting<&RFInkEditSettings::flags>(yesNoFlag<&RFInkEditSettings::flags>(name, flag));
}

// The focus rectangle is one of the ink flags here, while the other styles keep it among the
// options; the fallback is yes all the same. The case, the scroll bars and `required` are ordinary
// options, shared with the other styles.
constexpr RFAttribute kInkEdit[] = {
    inkFlag(u"inkedit.focusrectangle", RFInkEditFlag::focusRectangle).otherwise(1),
    inkOption(u"inkedit.autoselect", RFEditOption::autoSelect),
    inkOption(u"inkedit.displayonly", RFEditOption::displayOnly),
    inkOption(u"inkedit.hscrollbar", RFEditOption::hScrollBar),
    imeMode<RFInkEditSettings>(u"inkedit.imemode").notModifiable(),
    limit(u"inkedit.limit"),
    inkOption(u"inkedit.vscrollbar", RFEditOption::vScrollBar),
    inkOption(u"inkedit.nilisnull", RFEditOption::nilIsNull),
    inkOption(u"inkedit.required", RFEditOption::required),
    custom(u"inkedit.factoid", kFactoid).spelled(u"inkedit.Factoid").refreshes(RFModifyEffect::editor),
    inkFlag(u"inkedit.usemouseforinput", RFInkEditFlag::useMouseForInput).alwaysWritten(),
    inkFlag(u"inkedit.insertastext", RFInkEditFlag::insertAsText).alwaysWritten(),
    setting<&RFInkEditSettings::recognitionTimer>(
        integer<&RFInkEditSettings::recognitionTimer>(u"inkedit.recognitiontimer"))
        .alwaysWritten(),
    capped(u"inkedit.inkmode", settingOf<&RFInkEditSettings::inkMode>),
    inkOption(u"inkedit.autohscroll", RFEditOption::autoHScroll),
    inkOption(u"inkedit.autovscroll", RFEditOption::autoVScroll),
    optionWords<RFEditStyle::inkEdit>(u"inkedit.case", kCase),
    inkFlag(u"inkedit.editbar", RFInkEditFlag::editBar).alwaysWritten(),
    capped(u"inkedit.zoomfactor", settingOf<&RFInkEditSettings::zoomFactor>),
    custom(u"inkedit.status", kInkStatus),
    // Names without a meaning
    custom(u"inkedit.codetable", kNothing).answersOnly(),
    custom(u"inkedit.format", kNothing).answersOnly(),
    custom(u"inkedit.password", kNothing).answersOnly(),
    custom(u"inkedit.validatecode", kNothing).answersOnly(),
};

// Rich text

constexpr auto richOption = option<RFEditStyle::richText>;
// The names start with richedit, though the style itself is called richtext. Its `required` has an
// effect through rfRefusesNull, but not through rfColumnIsRequired, which leaves rich texts out.
constexpr RFAttribute kRichEdit[] = {
    focusRectangle<RFEditStyle::richText>(u"richedit.focusrectangle"),
    richOption(u"richedit.autohscroll", RFEditOption::autoHScroll),
    richOption(u"richedit.autoselect", RFEditOption::autoSelect),
    richOption(u"richedit.autovscroll", RFEditOption::autoVScroll),
    richOption(u"richedit.displayonly", RFEditOption::displayOnly),
    richOption(u"richedit.hscrollbar", RFEditOption::hScrollBar),
    limit(u"richedit.limit"),
    richOption(u"richedit.vscrollbar", RFEditOption::vScrollBar),
    richOption(u"richedit.nilisnull", RFEditOption::nilIsNull),
    richOption(u"richedit.required", RFEditOption::required),
};

// Ink, whatever the style

template <auto Member>
constexpr RFAttribute ink(RFAttribute row) {
    // A column need not have ink settings, whatever its style. Without them the address is null
    // and the ink attributes are not there; the test has to come before the settings are
    // dereferenced.
    row.member = [](void* owner) -> void* {
        auto& ink = ownerAs<RFColumnGob>(owner)->ink;
        return ink ? &(*ink.*Member) : nullptr;
    };
    return row.alwaysWritten().refreshes(RFModifyEffect::editor);
}

constexpr RFAttribute kInk[] = {
    ink<&RFInkSettings::ignorePressure>(yesNo<&RFInkSettings::ignorePressure>(u"ink.ignorepressure")),
    ink<&RFInkSettings::fitToCurve>(yesNo<&RFInkSettings::fitToCurve>(u"ink.fittocurve")),
    ink<&RFInkSettings::isAntialiased>(yesNo<&RFInkSettings::isAntialiased>(u"ink.antialiased")),
    ink<&RFInkSettings::color>(integer<&RFInkSettings::color>(u"ink.color")),
    ink<&RFInkSettings::width>(integer<&RFInkSettings::width>(u"ink.width")),
    ink<&RFInkSettings::height>(integer<&RFInkSettings::height>(u"ink.height")),
    ink<&RFInkSettings::penTip>(integer<&RFInkSettings::penTip>(u"ink.pentip")),
    ink<&RFInkSettings::transparency>(integer<&RFInkSettings::transparency>(u"ink.transparency")),
    ink<&RFInkSettings::rasterOperation>(integer<&RFInkSettings::rasterOperation>(u"ink.rasteroperation")),
};

template <typename Settings>
RFAttributeSection styleSection(std::span<const RFAttribute> rows) {
    RFAttributeSection section = own(rows);
    // The test is a plain function without captures, so the type of the settings comes in as a
    // template argument. The cast is unchecked: a section made here may be used for columns and
    // for no other object.
    section.isWritten = [](const RFObject& object) {
        return static_cast<const RFColumnGob&>(object).editAs<Settings>() != nullptr;
    };
    return section;
}

template <RFEditOption Option>
RFAttributeSection optionSection(std::span<const RFAttribute> rows) {
    RFAttributeSection section = own(rows);
    // Looks at the bit and not at the style. That is enough for `calendar` and `spin`, since no
    // style but the edit mask has a row or a stored bit for them.
    section.isWritten = [](const RFObject& object) { return static_cast<const RFColumnGob&>(object).edit.has(Option); };
    return section;
}

} // namespace

std::vector<RFAttributeSection> rfEditStyleSections() {
    // The sections of the edit mask are in the order in which their rows depend on each other:
    // editmask.ddcalendar stands before the colours of the calendar, and editmask.spin before the
    // increment and the range. The ink settings come last and have no test of the style, since a
    // column of any style may have them.
    return {styleSection<RFEditSettings>(kEdit),
            styleSection<RFRichEditSettings>(kRichEdit),
            styleSection<RFInkEditSettings>(kInkEdit),
            styleSection<RFDropDownListSettings>(kDropDownList),
            styleSection<RFCheckBoxSettings>(kCheckBox),
            styleSection<RFRadioButtonsSettings>(kRadioButtons),
            styleSection<RFDropDownSettings>(kDropDownRowframe),
            styleSection<RFEditMaskSettings>(kEditMask),
            optionSection<RFEditOption::calendar>(kCalendar),
            styleSection<RFEditMaskSettings>(kSpinAndFormat),
            optionSection<RFEditOption::spin>(kSpin),
            styleSection<RFEditMaskSettings>(kMask),
            own(kInk)};
}
