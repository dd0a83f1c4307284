/*
 * Describes the edit styles in one table and derives the rest from it: the names, the number in
 * which a style and its options are packed, and the rules for attributes of several styles in one
 * column. RFEditStyleReader is called with prepare before each attribute is read and with finish
 * after the last. In between it keeps what was read for each style apart, in m_others, and has the
 * settings of one style at a time in the column. At the end it chooses the style that the column
 * keeps.
 */
#include "platform/rows_by.h"
#include "rf/engine/objects/columns/column_attributes.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

using enum RFEditStyle;
using enum RFEditOption;

constexpr int kHighestBit = 31;

struct Style {
    std::u16string_view name, prefix; // of "edit.style" and of its attributes
    RFEditControl control;
    RFFlags<RFEditStyle> goesAfter; // attributes of these styles may stand before its own
    RFFlags<RFEditOption> usual;
    // The place in the list fixes the bit, so an entry must not move. `none` holds a place open:
    // with it, `displayOnly` is the eleventh entry for ink edit as it is for edit, which is bit 21
    // in both.
    RFEditOption stored[15]; // from the highest bit of the number down
};

// In the order of RFEditStyle's bits.
constexpr Style kStyles[] = {
    {u"edit",
     u"edit.",
     {.form = RFEditForm::field, .isPlainText = true},
     richText,
     {autoSelect, focusRectangle},
     {upperCase, lowerCase, autoSelect, password, autoHScroll, autoVScroll, hScrollBar, vScrollBar, codeTable,
      validateCode, displayOnly, nilIsNull, required, useEllipsis}},
    {u"ddlb",
     u"ddlb.",
     {.form = RFEditForm::list, .isList = true},
     richText,
     {},
     {sorted, allowEdit, autoHScroll, vScrollBar, showList, useAsBorder, upperCase, lowerCase, nilIsNull, required,
      append, suggest, validation}},
    {u"checkbox",
     u"checkbox.",
     {.form = RFEditForm::checkBox, .isChoice = true},
     richText,
     scale,
     {leftText, hasOther, threeD, scale}},
    {u"radiobuttons",
     u"radiobuttons.",
     {.form = RFEditForm::radioButtons, .isChoice = true, .hasButtons = true},
     {inkEdit, richText},
     scale,
     {leftText, threeD, scale}},
    {u"ddrf",
     u"ddrf.",
     {.form = RFEditForm::reportList, .isList = true, .listsReport = true},
     richText,
     {useAsBorder, autoRetrieve},
     {allowEdit, autoHScroll, vScrollBar, showList, upperCase, lowerCase, hScrollBar, hSplitScroll, nilIsNull, required,
      useAsBorder, autoRetrieve, append, suggest, validation}},
    {u"editmask",
     u"editmask.",
     {.form = RFEditForm::mask, .hasMask = true},
     {inkEdit, richText},
     focusRectangle,
     {required, autoSkip, spin, displayOnly, codeTable, useFormat, calendar, useEllipsis}},
    {u"inkedit",
     u"inkedit.",
     {.form = RFEditForm::field, .isPlainText = true},
     richText,
     autoSelect,
     {upperCase, lowerCase, autoSelect, none, autoHScroll, autoVScroll, hScrollBar, vScrollBar, none, none, displayOnly,
      nilIsNull, required}},
    {u"richtext",
     u"richedit.",
     {.form = RFEditForm::richText, .isRichText = true},
     {},
     {autoSelect, focusRectangle},
     // Two bits stand for `required`.
     {autoSelect, autoHScroll, autoVScroll, hScrollBar, vScrollBar, displayOnly, nilIsNull, required, none, none, none,
      none, required}},
};
// Counts are compared here, not the order. The settings in the variant must also follow the order
// of the rows, because control and settingsOf use one index for both.
static_assert(std::size(kStyles) == std::variant_size_v<RFEditStyleSettings> &&
                  !cvHasName<RFEditStyle(1 << std::size(kStyles))>(),
              "Each style has its settings and a row.");
// Eight styles take bits 0 to 7 and fifteen options bits 31 to 17, so bits 8 to 16 are free.
static_assert(std::size(kStyles) <= kHighestBit + 1 - std::size(Style().stored), "The options' bits stand above.");

// Needs exactly one bit: for 0 the index would be 32, far behind the table.
const Style& rowOf(RFEditStyle style) {
    return kStyles[std::countr_zero(uint32_t(style))];
}

// The position is found from the address, so the row has to be the one in kStyles and not a copy.
RFEditStyle styleOf(const Style& row) {
    return RFEditStyle(1u << (&row - kStyles));
}

// Attributes that may stand beside those of other styles.
constexpr std::u16string_view kUnguarded[] = {
    u"edit.useellipsis",
    u"editmask.ddcal_textcolor",
    u"editmask.ddcal_titletextcolor",
    u"editmask.ddcal_backcolor",
    u"editmask.ddcal_titlebackcolor",
    u"editmask.ddcal_trailingtextcolor",
    u"editmask.spinincr",
    u"editmask.spinrange",
    u"editmask.useformat",
    u"editmask.useellipsis",
    u"inkedit.status",
};
// The unguarded ones that do not make the column one of their style.
constexpr std::u16string_view kUnmarked[] = {u"edit.useellipsis", u"editmask.useformat", u"editmask.useellipsis"};

struct RequiredAttribute {
    std::u16string_view name;
    RFEditStyle style;
};
// The index of a row is also its bit in m_given, which prepare sets and finish tests.
constexpr RequiredAttribute kRequired[] = {
    {u"checkbox.text", checkBox},
    {u"checkbox.on", checkBox},
    {u"checkbox.off", checkBox},
    {u"ddrf.name", dropDownRowframe},
    {u"ddrf.displaycolumn", dropDownRowframe},
    {u"ddrf.datacolumn", dropDownRowframe},
};

const Style* styleOfAttribute(std::u16string_view name) {
    // The dot in the prefix matters: without it, editmask.mask would be taken for an attribute of
    // edit, which comes first in the table.
    const auto found = std::ranges::find_if(kStyles, [&](const Style& row) { return name.starts_with(row.prefix); });
    return found == std::end(kStyles) || name == u"edit.name" ? nullptr : found;
}

bool contains(std::span<const std::u16string_view> names, std::u16string_view name) {
    return std::find(names.begin(), names.end(), name) != names.end();
}

template <size_t... Index>
RFEditStyleSettings settingsOf(RFEditStyle style, std::index_sequence<Index...>) {
    // Starts with the first alternative and replaces it with the one whose index matches the
    // style's bit; each is built with its own defaults.
    RFEditStyleSettings settings;
    ((uint32_t(style) == 1u << Index ? void(settings.emplace<Index>()) : void()), ...);
    return settings;
}

} // namespace

RFColumnEdit RFColumnEdit::usual(RFEditStyle style) {
    return {settingsOf(style, std::make_index_sequence<std::size(kStyles)>()), rowOf(style).usual};
}

// The base for ofNumber, where a bit that is not set has to mean no. The usual options would
// otherwise stay on, and so would the defaults of the settings that are reset below.
RFColumnEdit RFColumnEdit::cleared(RFEditStyle style) {
    RFColumnEdit edit = usual(style);
    edit.options = {};
    if (auto* list = std::get_if<RFDropDownSettings>(&edit.settings)) {
        list->percentWidth = 0;
    } else if (auto* ink = std::get_if<RFInkEditSettings>(&edit.settings)) {
        ink->flags = {};
        ink->zoomFactor = 0;
    }
    return edit;
}

const RFEditControl& RFColumnEdit::control() const {
    return kStyles[settings.index()].control;
}

uint32_t RFColumnEdit::number() const {
    auto number = uint32_t(style());
    // A check box with `leftText` and `scale` gives bits 31 and 28 and the style's own 4, together
    // 0x90000004.
    for (int bit = kHighestBit; RFEditOption option : rowOf(style()).stored)
        number |= uint32_t(has(option)) << bit--;
    return number;
}

std::optional<RFColumnEdit> RFColumnEdit::ofNumber(uint32_t number) {
    const uint32_t style = number & ((1u << std::size(kStyles)) - 1);
    // A number without a style, or with two such as 3, is refused. Bits between the styles and the
    // options are ignored.
    if (!std::has_single_bit(style))
        return std::nullopt;
    RFColumnEdit edit = cleared(RFEditStyle(style));
    // Walks the same list as number does. For rich text, bit 24 or bit 19 is enough to set
    // `required`, and number writes both.
    for (int bit = kHighestBit; RFEditOption option : rowOf(RFEditStyle(style)).stored)
        if (number >> bit-- & 1)
            edit.options.set(option);
    return edit;
}

std::u16string_view rfEditStyleName(RFEditStyle style) {
    return rowOf(style).name;
}

std::optional<RFEditStyle> rfEditStyleOfAttribute(std::u16string_view name) {
    const Style* row = styleOfAttribute(name);
    return row ? std::optional(styleOf(*row)) : std::nullopt;
}

// Spin and calendar exclude each other, and the attribute that came last decides. Its name alone
// counts, not the value it was given.
void rfSeparateSpinAndCalendar(RFColumnEdit& edit, std::u16string_view attribute) {
    constexpr std::u16string_view kNeedSpin[] = {u"editmask.codetable", u"editmask.spinincr", u"editmask.spinrange"};
    if (attribute == u"editmask.ddcalendar") {
        edit.options.set(spin, false);
    } else if (attribute == u"editmask.spin") {
        edit.options.set(calendar, false);
    } else if (contains(kNeedSpin, attribute)) {
        edit.options.set(spin);
        edit.options.set(calendar, false);
    }
}

std::u16string rfColumnCheckBoxCodeTable(const RFColumnEdit& edit) {
    const RFCheckBoxSettings& box = *edit.as<RFCheckBoxSettings>();
    const auto doubled = [](std::u16string_view text) { return ShrDoubled(text, u"/"); };
    // The slash separates the entries, so one inside a text is doubled: the text A/B with on 1 and
    // off 0 gives A//B, tab, 1, slash, A//B, tab, 0.
    std::u16string text = doubled(box.text) + u'\t';
    std::u16string table = text + doubled(box.on) + u'/' + text + doubled(box.off);
    if (edit.has(hasOther))
        table += u'/' + text + doubled(box.other);
    return table;
}

bool RFEditStyleReader::prepare(std::u16string_view attribute) {
    const Style* row = styleOfAttribute(attribute);
    if (!row)
        return true;
    const RFEditStyle style = styleOf(*row);
    const bool isImeMode = attribute.ends_with(u".imemode");
    const auto isExcludedBy = [&](const Style& other) {
        // edit.limit may follow an attribute of rich text, but not the other way round, and
        // ddlb.limit may not follow checkbox.text. An attribute for the input method's mode is
        // stopped only by check boxes and radio buttons.
        return isImeMode ? other.control.isChoice : &other != row && !row->goesAfter.has(styleOf(other));
    };
    if (!contains(kUnguarded, attribute))
        for (const Style& other : kStyles)
            if (m_seen.has(styleOf(other)) && isExcludedBy(other))
                return false;

    // Comes after the refusals, so a refused attribute leaves no trace. An unmarked one still
    // moves the column below, so that its value finds its settings.
    if (!contains(kUnmarked, attribute))
        m_seen.set(style);
    for (size_t i = 0; i < std::size(kRequired); ++i)
        if (kRequired[i].name == attribute)
            m_given.set(i);
    // Has to happen before the attribute is read: its value can be reached only while the column
    // has that style.
    moveTo(style);
    return true;
}

// When attributes of several styles were given, radio buttons win, and a plain field comes last.
RFEditStyle RFEditStyleReader::chosen() const {
    if (m_seen.has(radioButtons))
        return radioButtons;
    for (const Style& row : std::span(kStyles).subspan(1))
        if (m_seen.has(styleOf(row)))
            return styleOf(row);
    return edit;
}

std::u16string_view RFEditStyleReader::finish() {
    // An attribute that was read last may have left the column in a style that is not the chosen
    // one, so the column is moved once more.
    const RFEditStyle style = chosen();
    moveTo(style);
    m_column.namesEditStyle = m_seen.has(style);
    // Only what the chosen style demands is looked for. The name of the first missing attribute is
    // returned, and the steps below are then skipped; an empty result means success.
    for (size_t i = 0; i < std::size(kRequired); ++i)
        if (kRequired[i].style == style && !m_given.test(i))
            return kRequired[i].name;

    if (m_column.edit.has(validateCode))
        m_column.edit.options.set(codeTable);
    if (auto* mask = m_column.editAs<RFEditMaskSettings>())
        m_column.limit = mask->spinIncrement;
    return {};
}

void RFEditStyleReader::moveTo(RFEditStyle style) {
    if (style == m_current)
        return;
    // The current style is parked before the other is looked up, so a return to it later finds
    // what was read so far. This also overwrites the emptied entry that an earlier return has left
    // behind.
    m_others[m_current] = {std::move(m_column.edit), m_column.limit, m_column.imeMode};
    auto known = m_others.find(style);
    Editing editing = known != m_others.end() ? std::move(known->second) : Editing{RFColumnEdit::usual(style)};
    if (known == m_others.end() && style == radioButtons)
        editing.limit = 1;
    m_column.edit = std::move(editing.edit);
    m_column.limit = editing.limit;
    m_column.imeMode = editing.imeMode;
    m_current = style;
}
