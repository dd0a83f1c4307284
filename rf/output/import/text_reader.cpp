// Lines of fields with tabs or commas between them. A field that begins with a double quote runs to the next one that
// is not doubled, across separators and line ends.
#include "rf/output/import/readers.h"

#include "platform/files.h"
#include "runtime/text/code_page.h"

namespace {

class RFImportDataTXT final : public RFImportData {
public:
    using RFImportData::RFImportData;

    int NextRow() override {
        while (!isAtLineEnd())
            ReadField();
        accept(u'\r');
        accept(u'\n');
        return has(1) ? 0 : kEndOfData;
    }

    RFImportField ReadField() override {
        if (isAtLineEnd())
            return {RFImportField::kEndOfRow};
        if (!accept(u'"'))
            return {0, takeField()};
        m_unquoted.clear();
        while (true) {
            m_unquoted += take(std::min(m_rest.find(u'"'), m_rest.size()));
            if (m_rest.empty() && has(1))
                continue;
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
        if (settings.source == RFImportSettings::Source::file) {
            std::optional<std::string> bytes = cvReadFile(settings.text);
            if (!bytes || bytes->empty())
                return RF_IMPORT_NO_TEXT;
            m_file = ShrTextPieces(std::move(*bytes));
            return 0;
        }
        std::optional<std::u16string> text = rfImportReadText(settings);
        if (!text)
            return RF_IMPORT_NO_TEXT;
        m_rest = m_text = std::move(*text);
        return 0;
    }

    int SkipToStartRow() override {
        const int result = RFImportData::SkipToStartRow();
        return result == 0 && !has(2) && isAtLineEnd() ? kEndOfData : result;
    }

    // A long file is read on when its text runs out, which ends the views of what was taken.
    bool has(size_t count) {
        while (m_rest.size() < count) {
            const std::u16string more = m_file.next(std::max(kPiece, m_rest.size()));
            if (more.empty())
                return false;
            m_text = std::u16string(m_rest) + more;
            m_rest = m_text;
        }
        return true;
    }

    bool isAtLineEnd() { return !has(1) || m_rest[0] == u'\r' || m_rest[0] == u'\n'; }

    std::u16string_view take(size_t count) {
        const std::u16string_view taken(m_rest.data(), count);
        m_rest.remove_prefix(count);
        return taken;
    }

    bool accept(char16_t c) { return has(1) && m_rest[0] == c && !take(1).empty(); }

    std::u16string_view takeField() {
        size_t count = 0;
        while (has(count + 1) && m_rest[count] != m_separator && m_rest[count] != u'\r' && m_rest[count] != u'\n')
            ++count;
        const std::u16string_view field = take(count);
        accept(m_separator);
        return field;
    }

    static constexpr size_t kPiece = 1 << 16;
    const char16_t m_separator = settings.flags & RF_IMPORT_CSV ? u',' : u'\t';
    ShrTextPieces m_file;
    std::u16string m_text, m_unquoted;
    std::u16string_view m_rest;
};

} // namespace

std::unique_ptr<RFImportData> rfMakeTextReader(RFImportSettings settings) {
    return std::make_unique<RFImportDataTXT>(std::move(settings));
}
