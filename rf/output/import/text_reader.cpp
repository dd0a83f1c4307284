// Lines of fields with tabs or commas between them. A field that begins with a double quote runs to the next one that
// is not doubled, across separators and line ends.
#include "rf/output/import/readers.h"

namespace {

class RFImportDataTXT final : public RFImportData {
public:
    using RFImportData::RFImportData;

    int NextRow() override {
        while (!isAtLineEnd())
            ReadField();
        accept(u'\r');
        accept(u'\n');
        return m_rest.empty() ? kEndOfData : 0;
    }

    RFImportField ReadField() override {
        if (isAtLineEnd())
            return {RFImportField::kEndOfRow};
        if (!accept(u'"'))
            return {0, takeField()};
        m_unquoted.clear();
        while (true) {
            m_unquoted += take(std::min(m_rest.find(u'"'), m_rest.size()));
            if (!accept(u'"') || !accept(u'"'))
                break;
            m_unquoted += u'"';
        }
        takeField(); // what stands behind the closing quote does not count
        return {0, m_unquoted};
    }

private:
    int OpenSource() override {
        if (settings.source == RFImportSettings::Source::none)
            return RF_IMPORT_BAD_REQUEST;
        std::optional<std::u16string> text = rfImportReadText(settings);
        if (!text)
            return RF_IMPORT_NO_TEXT;
        m_rest = m_text = std::move(*text);
        return 0;
    }

    int SkipToStartRow() override {
        const int result = RFImportData::SkipToStartRow();
        return result == 0 && m_rest.size() <= 1 && isAtLineEnd() ? kEndOfData : result;
    }

    bool isAtLineEnd() const { return m_rest.empty() || m_rest[0] == u'\r' || m_rest[0] == u'\n'; }

    std::u16string_view take(size_t count) {
        const std::u16string_view taken(m_rest.data(), count);
        m_rest.remove_prefix(count);
        return taken;
    }

    bool accept(char16_t c) { return m_rest.starts_with(c) && !take(1).empty(); }

    std::u16string_view takeField() {
        size_t count = 0;
        while (count < m_rest.size() && m_rest[count] != m_separator && m_rest[count] != u'\r' &&
               m_rest[count] != u'\n')
            ++count;
        const std::u16string_view field = take(count);
        accept(m_separator);
        return field;
    }

    const char16_t m_separator = settings.flags & RF_IMPORT_CSV ? u',' : u'\t';
    std::u16string m_text, m_unquoted;
    std::u16string_view m_rest;
};

} // namespace

std::unique_ptr<RFImportData> rfMakeTextReader(RFImportSettings settings) {
    return std::make_unique<RFImportDataTXT>(std::move(settings));
}
