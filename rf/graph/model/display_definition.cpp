/*
 * Turns a value into chart text by way of a display format that matches the value's type.
 * SetDisplayFormat and keepDisplayFormat store text and type, and both pass the text through
 * formatFor, so the general and the time format change places with the type. Format prepares the
 * stored text at first use and keeps the result until the text or the type of the values changes.
 */
#include "rf/graph/model/display_definition.h"

#include "rf/engine/report/messages.h"
#include "runtime/settings.h"
#include "runtime/text/text.h"

namespace {

constexpr std::u16string_view kTimeFormat = u"[TIME]";

// An empty text gets the usual format of the type. "[TIME]" for a number becomes the general
// format, and the general format for a time becomes "[TIME]"; other texts pass unchanged.
std::u16string formatFor(std::u16string_view text, RFValueType type) {
    const std::u16string general = zivGetDefaultNumberFormat();
    if (type == RFValueType::time)
        return std::u16string(text.empty() || ShrEqualsIgnoringCase(text, general) ? kTimeFormat : text);
    return text.empty() || ShrEqualsIgnoringCase(text, kTimeFormat) ? general : std::u16string(text);
}

} // namespace

CVFontSpec zivGetDefaultFont() {
    return {.face = ShrProfileGetString(u"Graph", u"FontName", rfLoadMessage(RFMessage::defaultFace)),
            .charset = 0,
            .family = CVFontFamily::swiss,
            .pitch = CVFontPitch::variable};
}

std::u16string zivGetDefaultNumberFormat() {
    return rfLoadMessage(RFMessage::generalFormat);
}

QMCPPDISPLAYDEF::QMCPPDISPLAYDEF() : font(zivGetDefaultFont()), m_format(zivGetDefaultNumberFormat()) {}

bool QMCPPDISPLAYDEF::IsValidFormat(std::u16string_view text, RFValueType type) const {
    type = type == RFValueType::none ? m_dataType : type;
    // Types beyond time are turned down before anything is prepared for them.
    return type <= RFValueType::time && ShrDisplayFormat::prepare(formatFor(text, type), type);
}

bool QMCPPDISPLAYDEF::SetDisplayFormat(std::u16string_view text, RFValueType type) {
    const bool isValid = IsValidFormat(text, type);
    // A refused text still brings its type: m_format is then adapted to that type, so a general
    // format becomes "[TIME]" for time.
    keepDisplayFormat(isValid ? text : m_format, type);
    return isValid;
}

void QMCPPDISPLAYDEF::keepDisplayFormat(std::u16string_view text, RFValueType type) {
    if (type != RFValueType::none && type <= RFValueType::time)
        m_dataType = type;
    // The text may be a view of m_format itself; formatFor builds a new string before the old one
    // is replaced.
    m_format = formatFor(text, m_dataType);
    // Prepared from the old text, so Format must prepare again.
    m_prepared = nullptr;
}

BGRShownText QMCPPDISPLAYDEF::Format(const RFValueView& value) const {
    if (value.type == RFValueType::none)
        return {};
    // Just one type is cached, so values of alternating types prepare the format each time.
    if (!m_prepared || m_preparedFor != value.type) {
        auto prepared = ShrDisplayFormat::prepare(formatFor(m_format, value.type), value.type);
        if (!prepared)
            prepared = ShrDisplayFormat::prepare(formatFor({}, value.type), value.type);
        // Not even the general format fits: the value's plain text is shown, without a format
        // colour.
        if (!prepared)
            return {value.asText()};
        m_prepared = std::make_shared<ShrDisplayFormat>(std::move(*prepared));
        m_preparedFor = value.type;
    }
    BGRShownText shown;
    shown.formatColor = m_prepared->format(value, shown.text);
    return shown;
}
