#include "rf/engine/objects/columns/column_attributes.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <utility>

namespace {

// Which attributes go together

struct StyleRule {
    std::u16string_view prefix;
    RFEditStyle style;
    RFFlags<RFEditStyle> excludedBy; // attributes of these styles, when they were given before
};

constexpr RFFlags<RFEditStyle> allBut(std::initializer_list<RFEditStyle> styles) {
    return RFFlags<RFEditStyle>::fromWord(uint8_t(~RFFlags<RFEditStyle>(styles).word()));
}

using enum RFEditStyle;

constexpr StyleRule kStyleRules[] = {
    {u"checkbox.", checkBox, allBut({checkBox, richText})},
    {u"ddrf.", dropDownRowframe, allBut({dropDownRowframe, richText})},
    {u"ddlb.", dropDownList, allBut({dropDownList, richText})},
    {u"edit.", edit, allBut({edit, richText})},
    {u"radiobuttons.", radioButtons, allBut({radioButtons, inkEdit, richText})},
    {u"editmask.", editMask, allBut({editMask, inkEdit, richText})},
    {u"inkedit.", inkEdit, allBut({inkEdit, richText})},
    {u"richedit.", richText, allBut({richText})},
};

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
// Those of them that do not make the column one of their style.
constexpr std::u16string_view kUnmarked[] = {u"edit.useellipsis", u"editmask.useformat", u"editmask.useellipsis"};

struct RequiredAttribute {
    std::u16string_view name;
    RFEditStyle style;
};
constexpr RequiredAttribute kRequired[] = {
    {u"checkbox.text", checkBox},
    {u"checkbox.on", checkBox},
    {u"checkbox.off", checkBox},
    {u"ddrf.name", dropDownRowframe},
    {u"ddrf.displaycolumn", dropDownRowframe},
    {u"ddrf.datacolumn", dropDownRowframe},
};

// When attributes of several styles were given, the first of these wins.
constexpr RFEditStyle kPrecedence[] = {radioButtons, dropDownList, checkBox, dropDownRowframe,
                                       editMask,     inkEdit,      richText, edit};

const StyleRule* ruleOf(std::u16string_view attribute) {
    auto found = std::find_if(std::begin(kStyleRules), std::end(kStyleRules),
                              [&](const StyleRule& rule) { return attribute.starts_with(rule.prefix); });
    return found == std::end(kStyleRules) || attribute == u"edit.name" ? nullptr : &*found;
}

bool contains(std::span<const std::u16string_view> names, std::u16string_view name) {
    return std::find(names.begin(), names.end(), name) != names.end();
}

template <size_t... Index>
RFEditStyleSettings settingsOf(RFEditStyle style, std::index_sequence<Index...>) {
    RFEditStyleSettings settings;
    ((uint8_t(style) == 1 << Index ? void(settings.emplace<Index>()) : void()), ...);
    return settings;
}

RFEditStyleSettings defaultSettings(RFEditStyle style) {
    return settingsOf(style, std::make_index_sequence<std::variant_size_v<RFEditStyleSettings>>());
}

void clear(RFEditSettings& settings) {
    settings.focusRectangle = false;
}
void clear(RFRichEditSettings& settings) {
    settings.focusRectangle = false;
}
void clear(RFDropDownSettings& settings) {
    settings.percentWidth = 0;
}
void clear(RFEditMaskSettings& settings) {
    settings.focusRectangle = false;
}
void clear(RFInkEditSettings& settings) {
    settings.flags = {};
    settings.zoomFactor = 0;
}
void clear(auto&) {}

} // namespace

std::optional<RFEditStyle> rfEditStyleOfAttribute(std::u16string_view name) {
    const StyleRule* rule = ruleOf(name);
    return rule ? std::optional(rule->style) : std::nullopt;
}

RFEditStyleSettings rfClearedEditSettings(RFEditStyle style) {
    RFEditStyleSettings settings = defaultSettings(style);
    std::visit(
        [](auto& cleared) {
            cleared.options = {};
            clear(cleared);
        },
        settings);
    return settings;
}

void rfSeparateSpinAndCalendar(RFEditMaskSettings& mask, std::u16string_view attribute) {
    constexpr std::u16string_view kNeedSpin[] = {u"editmask.codetable", u"editmask.spinincr", u"editmask.spinrange"};
    if (attribute == u"editmask.ddcalendar") {
        mask.options.set(RFEditMaskOption::spin, false);
    } else if (attribute == u"editmask.spin") {
        mask.options.set(RFEditMaskOption::calendar, false);
    } else if (contains(kNeedSpin, attribute)) {
        mask.options.set(RFEditMaskOption::spin);
        mask.options.set(RFEditMaskOption::calendar, false);
    }
}

std::u16string rfColumnCheckBoxCodeTable(const RFCheckBoxSettings& settings) {
    const auto doubled = [](std::u16string_view text) { return ShrDoubled(text, u"/"); };
    std::u16string text = doubled(settings.text) + u'\t';
    std::u16string table = text + doubled(settings.on) + u'/' + text + doubled(settings.off);
    if (settings.options.has(RFCheckBoxOption::hasOther))
        table += u'/' + text + doubled(settings.other);
    return table;
}

bool RFEditStyleReader::prepare(std::u16string_view attribute) {
    const StyleRule* rule = ruleOf(attribute);
    if (!rule)
        return true;
    RFFlags<RFEditStyle> excludedBy = rule->excludedBy;
    if (contains(kUnguarded, attribute))
        excludedBy = {};
    else if (attribute.ends_with(u".imemode"))
        excludedBy = {checkBox, radioButtons};
    if (m_seen.hasAny(excludedBy))
        return false;

    if (!contains(kUnmarked, attribute))
        m_seen.set(rule->style);
    for (size_t i = 0; i < std::size(kRequired); ++i)
        if (kRequired[i].name == attribute)
            m_given.set(i);
    moveTo(rule->style);
    return true;
}

std::u16string_view RFEditStyleReader::finish() {
    auto chosen = std::find_if(std::begin(kPrecedence), std::end(kPrecedence),
                               [&](RFEditStyle style) { return style == edit || m_seen.has(style); });
    moveTo(*chosen);
    m_column.namesEditStyle = m_seen.has(*chosen);
    for (size_t i = 0; i < std::size(kRequired); ++i)
        if (kRequired[i].style == *chosen && !m_given.test(i))
            return kRequired[i].name;

    if (auto* settings = std::get_if<RFEditSettings>(&m_column.edit))
        if (settings->options.has(RFEditOption::validateCode))
            settings->options.set(RFEditOption::codeTable);
    if (auto* mask = m_column.editAs<RFEditMaskSettings>())
        m_column.limit = mask->spinIncrement;
    return {};
}

void RFEditStyleReader::moveTo(RFEditStyle style) {
    if (style == m_current)
        return;
    m_others[m_current] = {std::move(m_column.edit), m_column.limit, m_column.imeMode};
    auto known = m_others.find(style);
    Editing editing = known != m_others.end() ? std::move(known->second) : Editing{defaultSettings(style)};
    if (known == m_others.end() && style == radioButtons)
        editing.limit = 1;
    m_column.edit = std::move(editing.edit);
    m_column.limit = editing.limit;
    m_column.imeMode = editing.imeMode;
    m_current = style;
}
