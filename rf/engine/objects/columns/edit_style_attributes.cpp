#include "rf/engine/objects/columns/column_attributes.h"
#include "runtime/text/text.h"

#include <algorithm>

using rfattribute::ownerAs;

namespace {

constexpr int32_t kLargestLimit = 32000;

// Members of the settings of one style: there only while the column has that style.
template <auto Member>
void* settingOf(void* owner) {
    using Settings = decltype(rfattribute::classOf(Member));
    auto* settings = std::get_if<Settings>(&ownerAs<RFColumnGob>(owner)->edit);
    return settings ? &(settings->*Member) : nullptr;
}

template <auto Member>
constexpr RFAttribute setting(RFAttribute row) {
    row.member = settingOf<Member>;
    return row.refreshes(RFModifyEffect::editor);
}

template <auto Member, typename Bit>
constexpr RFAttribute option(std::u16string_view name, Bit bit) {
    return setting<Member>(yesNoFlag<Member>(name, bit)).alwaysWritten();
}

template <auto Member>
constexpr RFAttribute optionWords(std::u16string_view name, std::span<const RFKeyword> words) {
    return setting<Member>(choiceOfFlags<Member>(name, words)).alwaysWritten();
}

template <auto Member>
constexpr RFAttribute focusRectangle(std::u16string_view name) {
    return setting<Member>(yesNo<Member>(name)).otherwise(1);
}

constexpr RFAttribute alias(std::u16string_view name, RFAttribute row) {
    row.name = name;
    return row.unwritten();
}

// Numbers above what fits count as the largest.
constexpr RFAttributeCodec kCapped = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        auto value = context.readInteger();
        if (value)
            *static_cast<int16_t*>(member) = int16_t(std::clamp<int32_t>(*value, INT16_MIN, kLargestLimit));
        return value.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerInteger(*static_cast<const int16_t*>(member));
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute& attribute, const void* member) {
        int16_t value = *static_cast<const int16_t*>(member);
        if (attribute.writesFallback || value != attribute.fallback)
            writer.integer(name, value);
    }};

constexpr RFAttribute capped(std::u16string_view name, void* (*member)(void*)) {
    return RFAttribute{.name = name, .codec = &kCapped, .member = member}.alwaysWritten().refreshes(
        RFModifyEffect::editor);
}

template <typename Settings>
constexpr RFAttribute imeMode(std::u16string_view name) {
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
template <typename Bit>
constexpr std::array<RFKeyword, 6> caseWords(Bit upper, Bit lower) {
    return {{{u"any", 0},
             {u"upper", int(upper)},
             {u"lower", int(lower)},
             {u"0", 0},
             {u"1", int(upper)},
             {u"2", int(lower)}}};
}

template <typename Bit>
constexpr std::array<RFKeyword, 10> completionWords(Bit suggest, Bit append) {
    int both = int(suggest) | int(append);
    return {{{u"none", 0},
             {u"suggest", int(suggest)},
             {u"append", int(append)},
             {u"suggestappend", both},
             {u"no", 0, false},
             {u"yes", 0, false},
             {u"0", 0},
             {u"1", int(suggest)},
             {u"2", int(append)},
             {u"3", both}}};
}

// Edit

constexpr auto kEditCase = caseWords(RFEditOption::upperCase, RFEditOption::lowerCase);

constexpr auto editOption = option<&RFEditSettings::options, RFEditOption>;

constexpr RFAttribute kEdit[] = {
    setting<&RFEditSettings::format>(property<&RFEditSettings::format>(u"edit.format", RFExprKind::displayFormat)),
    focusRectangle<&RFEditSettings::focusRectangle>(u"edit.focusrectangle"),
    editOption(u"edit.autohscroll", RFEditOption::autoHScroll),
    editOption(u"edit.autoselect", RFEditOption::autoSelect),
    editOption(u"edit.autovscroll", RFEditOption::autoVScroll),
    optionWords<&RFEditSettings::options>(u"edit.case", kEditCase),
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

constexpr auto kListCase = caseWords(RFDropDownListOption::upperCase, RFDropDownListOption::lowerCase);
constexpr auto kListCompletion = completionWords(RFDropDownListOption::suggest, RFDropDownListOption::append);
constexpr auto listOption = option<&RFDropDownListSettings::options, RFDropDownListOption>;
constexpr RFAttribute kListCompletionMode =
    optionWords<&RFDropDownListSettings::options>(u"ddlb.autocompletemode", kListCompletion);

constexpr RFAttribute kDropDownList[] = {
    listOption(u"ddlb.allowedit", RFDropDownListOption::allowEdit),
    listOption(u"ddlb.validation", RFDropDownListOption::validation),
    kListCompletionMode,
    alias(u"ddlb.autofill", kListCompletionMode),
    listOption(u"ddlb.autohscroll", RFDropDownListOption::autoHScroll),
    imeMode<RFDropDownListSettings>(u"ddlb.imemode"),
    limit(u"ddlb.limit"),
    listOption(u"ddlb.showlist", RFDropDownListOption::showList),
    listOption(u"ddlb.sorted", RFDropDownListOption::sorted),
    listOption(u"ddlb.useasborder", RFDropDownListOption::useAsBorder),
    listOption(u"ddlb.vscrollbar", RFDropDownListOption::vScrollBar),
    optionWords<&RFDropDownListSettings::options>(u"ddlb.case", kListCase),
    listOption(u"ddlb.nilisnull", RFDropDownListOption::nilIsNull),
    listOption(u"ddlb.required", RFDropDownListOption::required),
};

// Check box

constexpr RFAttributeCodec kOther = {
    [](RFCompileContext& context, const RFAttribute&, void* member) {
        auto text = context.readText();
        if (!text)
            return false;
        auto& settings = *static_cast<RFCheckBoxSettings*>(member);
        settings.other = std::move(*text);
        settings.options.set(RFCheckBoxOption::hasOther);
        return true;
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* member) {
        context.answerText(static_cast<const RFCheckBoxSettings*>(member)->other);
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* member) {
        const auto& settings = *static_cast<const RFCheckBoxSettings*>(member);
        if (settings.options.has(RFCheckBoxOption::hasOther))
            writer.quoted(name, settings.other);
    }};

constexpr auto checkBoxOption = option<&RFCheckBoxSettings::options, RFCheckBoxOption>;
constexpr RFAttribute kCheckBoxThreeD = checkBoxOption(u"checkbox.threed", RFCheckBoxOption::threeD);

template <auto Member>
constexpr RFAttribute checkBoxText(std::u16string_view name) {
    return setting<Member>(text<Member>(name)).alwaysWritten();
}

constexpr RFAttribute kCheckBox[] = {
    checkBoxOption(u"checkbox.lefttext", RFCheckBoxOption::leftText),
    checkBoxOption(u"checkbox.scale", RFCheckBoxOption::scale),
    kCheckBoxThreeD,
    alias(u"checkbox.3d", kCheckBoxThreeD),
    checkBoxText<&RFCheckBoxSettings::text>(u"checkbox.text"),
    checkBoxText<&RFCheckBoxSettings::on>(u"checkbox.on"),
    checkBoxText<&RFCheckBoxSettings::off>(u"checkbox.off"),
    {.name = u"checkbox.other",
     .codec = &kOther,
     .member = [](void* owner) -> void* {
         return std::get_if<RFCheckBoxSettings>(&ownerAs<RFColumnGob>(owner)->edit);
     }},
};

// Radio buttons

constexpr auto radioOption = option<&RFRadioButtonsSettings::options, RFRadioButtonsOption>;
constexpr RFAttribute kRadioThreeD = radioOption(u"radiobuttons.threed", RFRadioButtonsOption::threeD);

constexpr RFAttribute kRadioButtons[] = {
    limit(u"radiobuttons.columns"),
    radioOption(u"radiobuttons.lefttext", RFRadioButtonsOption::leftText),
    radioOption(u"radiobuttons.scale", RFRadioButtonsOption::scale),
    kRadioThreeD,
    alias(u"radiobuttons.3d", kRadioThreeD),
};

// Drop-down rowframe

// More lines than a list can have mean no limit.
constexpr RFAttributeCodec kLines = {[](RFCompileContext& context, const RFAttribute&, void* member) {
                                         auto value = context.readInteger();
                                         if (value)
                                             *static_cast<int16_t*>(member) =
                                                 int16_t(*value > kLargestLimit ? 0 : std::max(*value, 0));
                                         return value.has_value();
                                     },
                                     kCapped.describe, kCapped.write};

constexpr auto kDropDownCase = caseWords(RFDropDownOption::upperCase, RFDropDownOption::lowerCase);
constexpr auto kDropDownCompletion = completionWords(RFDropDownOption::suggest, RFDropDownOption::append);
constexpr auto dropDownOption = option<&RFDropDownSettings::options, RFDropDownOption>;
constexpr RFAttribute kDropDownCompletionMode =
    optionWords<&RFDropDownSettings::options>(u"ddrf.autocompletemode", kDropDownCompletion);

constexpr RFAttribute kDropDownRowframe[] = {
    dropDownOption(u"ddrf.allowedit", RFDropDownOption::allowEdit),
    dropDownOption(u"ddrf.validation", RFDropDownOption::validation),
    dropDownOption(u"ddrf.autohscroll", RFDropDownOption::autoHScroll),
    dropDownOption(u"ddrf.autoretrieve", RFDropDownOption::autoRetrieve),
    dropDownOption(u"ddrf.useasborder", RFDropDownOption::useAsBorder),
    kDropDownCompletionMode,
    alias(u"ddrf.autofill", kDropDownCompletionMode),
    optionWords<&RFDropDownSettings::options>(u"ddrf.case", kDropDownCase),
    name<&RFDropDownSettings::dataColumn>(u"ddrf.datacolumn"),
    name<&RFDropDownSettings::displayColumn>(u"ddrf.displaycolumn"),
    dropDownOption(u"ddrf.hscrollbar", RFDropDownOption::hScrollBar),
    dropDownOption(u"ddrf.hsplitscroll", RFDropDownOption::hSplitScroll),
    imeMode<RFDropDownSettings>(u"ddrf.imemode"),
    limit(u"ddrf.limit"),
    name<&RFDropDownSettings::name, true>(u"ddrf.name"),
    dropDownOption(u"ddrf.nilisnull", RFDropDownOption::nilIsNull),
    capped(u"ddrf.percentwidth", settingOf<&RFDropDownSettings::percentWidth>),
    setting<&RFDropDownSettings::lines>({.name = u"ddrf.lines", .codec = &kLines}),
    dropDownOption(u"ddrf.required", RFDropDownOption::required),
    dropDownOption(u"ddrf.showlist", RFDropDownOption::showList),
    dropDownOption(u"ddrf.vscrollbar", RFDropDownOption::vScrollBar),
};

// Edit mask

constexpr auto maskOption = option<&RFEditMaskSettings::options, RFEditMaskOption>;

template <auto Color>
constexpr RFAttribute calendarColor(std::u16string_view name) {
    RFAttribute row = integer<Color>(name);
    row.member = [](void* owner) -> void* {
        auto* mask = std::get_if<RFEditMaskSettings>(&ownerAs<RFColumnGob>(owner)->edit);
        return mask ? &(mask->calendar.*Color) : nullptr;
    };
    return row.otherwise(RFCalendarColors().*Color).refreshes(RFModifyEffect::editor);
}

constexpr RFAttribute kEditMask[] = {
    focusRectangle<&RFEditMaskSettings::focusRectangle>(u"editmask.focusrectangle").alwaysWritten(),
    maskOption(u"editmask.autoskip", RFEditMaskOption::autoSkip),
    maskOption(u"editmask.required", RFEditMaskOption::required),
    maskOption(u"editmask.readonly", RFEditMaskOption::readOnly),
    maskOption(u"editmask.codetable", RFEditMaskOption::codeTable),
    maskOption(u"editmask.ddcalendar", RFEditMaskOption::calendar),
};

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
    maskOption(u"editmask.spin", RFEditMaskOption::spin),
    maskOption(u"editmask.useformat", RFEditMaskOption::useFormat),
};

constexpr RFAttribute kSpin[] = {
    capped(u"editmask.spinincr", settingOf<&RFEditMaskSettings::spinIncrement>),
    setting<&RFEditMaskSettings::spinRange>(text<&RFEditMaskSettings::spinRange>(u"editmask.spinrange"))
        .otherwise(u"?")
        .answersEscaped(),
};

constexpr RFAttribute kMask[] = {
    setting<&RFEditMaskSettings::mask>(property<&RFEditMaskSettings::mask>(u"editmask.mask", RFExprKind::text)),
    imeMode<RFEditMaskSettings>(u"editmask.imemode"),
    maskOption(u"editmask.useellipsis", RFEditMaskOption::useEllipsis),
};

// Ink edit

// Every column answers it.
constexpr RFAttributeCodec kFactoid = {
    [](RFCompileContext& context, const RFAttribute&, void* owner) {
        auto text = context.readText();
        if (!text && context.isModifying())
            text = context.readWord();
        if (text)
            std::get<RFInkEditSettings>(ownerAs<RFColumnGob>(owner)->edit).factoid = std::move(*text);
        return text.has_value();
    },
    [](RFDescribeContext& context, const RFAttribute&, const void* owner) {
        auto* settings = ownerAs<RFColumnGob>(owner)->editAs<RFInkEditSettings>();
        bool isGiven = settings && !settings->factoid.empty();
        context.answerText(isGiven ? rfSyntaxEscapeText(settings->factoid) : u"DEFAULT");
    },
    [](RFSyntaxWriter& writer, std::u16string_view name, const RFAttribute&, const void* owner) {
        auto* settings = ownerAs<RFColumnGob>(owner)->editAs<RFInkEditSettings>();
        if (settings && !settings->factoid.empty())
            writer.quoted(name, settings->factoid);
    }};

// The state of the recogniser: there is none without an open ink editor, and nobody can set it.
constexpr RFAttributeCodec kInkStatus = {
    [](RFCompileContext& context, const RFAttribute&, void*) { return context.readInteger().has_value(); },
    [](RFDescribeContext& context, const RFAttribute&, const void*) { context.answerInteger(0); },
    nullptr,
};

constexpr RFAttributeCodec kNothing = {};

constexpr auto kInkCase = caseWords(RFInkEditOption::upperCase, RFInkEditOption::lowerCase);
constexpr auto inkOption = option<&RFInkEditSettings::options, RFInkEditOption>;
constexpr auto inkFlag = option<&RFInkEditSettings::flags, RFInkEditFlag>;

constexpr RFAttribute kInkEdit[] = {
    setting<&RFInkEditSettings::flags>(
        yesNoFlag<&RFInkEditSettings::flags>(u"inkedit.focusrectangle", RFInkEditFlag::focusRectangle))
        .otherwise(1),
    inkOption(u"inkedit.autoselect", RFInkEditOption::autoSelect),
    inkOption(u"inkedit.displayonly", RFInkEditOption::displayOnly),
    inkOption(u"inkedit.hscrollbar", RFInkEditOption::hScrollBar),
    imeMode<RFInkEditSettings>(u"inkedit.imemode").notModifiable(),
    limit(u"inkedit.limit"),
    inkOption(u"inkedit.vscrollbar", RFInkEditOption::vScrollBar),
    inkOption(u"inkedit.nilisnull", RFInkEditOption::nilIsNull),
    inkOption(u"inkedit.required", RFInkEditOption::required),
    custom(u"inkedit.factoid", kFactoid).spelled(u"inkedit.Factoid").refreshes(RFModifyEffect::editor),
    inkFlag(u"inkedit.usemouseforinput", RFInkEditFlag::useMouseForInput),
    inkFlag(u"inkedit.insertastext", RFInkEditFlag::insertAsText),
    setting<&RFInkEditSettings::recognitionTimer>(
        integer<&RFInkEditSettings::recognitionTimer>(u"inkedit.recognitiontimer"))
        .alwaysWritten(),
    capped(u"inkedit.inkmode", settingOf<&RFInkEditSettings::inkMode>),
    inkOption(u"inkedit.autohscroll", RFInkEditOption::autoHScroll),
    inkOption(u"inkedit.autovscroll", RFInkEditOption::autoVScroll),
    optionWords<&RFInkEditSettings::options>(u"inkedit.case", kInkCase),
    inkFlag(u"inkedit.editbar", RFInkEditFlag::editBar),
    capped(u"inkedit.zoomfactor", settingOf<&RFInkEditSettings::zoomFactor>),
    custom(u"inkedit.status", kInkStatus),
    // Names without a meaning
    custom(u"inkedit.codetable", kNothing).answersOnly(),
    custom(u"inkedit.format", kNothing).answersOnly(),
    custom(u"inkedit.password", kNothing).answersOnly(),
    custom(u"inkedit.validatecode", kNothing).answersOnly(),
};

// Rich text

constexpr auto richOption = option<&RFRichEditSettings::options, RFRichEditOption>;
constexpr auto kBothRequired =
    RFRichEditOption(uint32_t(RFRichEditOption::required) | uint32_t(RFRichEditOption::requiredToo));

constexpr RFAttribute kRichEdit[] = {
    focusRectangle<&RFRichEditSettings::focusRectangle>(u"richedit.focusrectangle"),
    richOption(u"richedit.autohscroll", RFRichEditOption::autoHScroll),
    richOption(u"richedit.autoselect", RFRichEditOption::autoSelect),
    richOption(u"richedit.autovscroll", RFRichEditOption::autoVScroll),
    richOption(u"richedit.displayonly", RFRichEditOption::displayOnly),
    richOption(u"richedit.hscrollbar", RFRichEditOption::hScrollBar),
    limit(u"richedit.limit"),
    richOption(u"richedit.vscrollbar", RFRichEditOption::vScrollBar),
    richOption(u"richedit.nilisnull", RFRichEditOption::nilIsNull),
    richOption(u"richedit.required", kBothRequired),
};

// Ink, whatever the style

template <auto Member>
constexpr RFAttribute ink(RFAttribute row) {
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
    section.isWritten = [](const RFObject& object) {
        return static_cast<const RFColumnGob&>(object).editAs<Settings>() != nullptr;
    };
    return section;
}

template <RFEditMaskOption Option>
RFAttributeSection maskSection(std::span<const RFAttribute> rows) {
    RFAttributeSection section = own(rows);
    section.isWritten = [](const RFObject& object) {
        auto* mask = static_cast<const RFColumnGob&>(object).editAs<RFEditMaskSettings>();
        return mask && mask->options.has(Option);
    };
    return section;
}

} // namespace

std::vector<RFAttributeSection> rfEditStyleSections() {
    return {styleSection<RFEditSettings>(kEdit),
            styleSection<RFRichEditSettings>(kRichEdit),
            styleSection<RFInkEditSettings>(kInkEdit),
            styleSection<RFDropDownListSettings>(kDropDownList),
            styleSection<RFCheckBoxSettings>(kCheckBox),
            styleSection<RFRadioButtonsSettings>(kRadioButtons),
            styleSection<RFDropDownSettings>(kDropDownRowframe),
            styleSection<RFEditMaskSettings>(kEditMask),
            maskSection<RFEditMaskOption::calendar>(kCalendar),
            styleSection<RFEditMaskSettings>(kSpinAndFormat),
            maskSection<RFEditMaskOption::spin>(kSpin),
            styleSection<RFEditMaskSettings>(kMask),
            own(kInk)};
}
