/*
 * Gives the rows of a dBASE file as values by name, on top of the reader from rfMakeDbaseReader.
 * The constructor opens the file and splits its fields into names and leftOut; next() then takes
 * one row and keeps the texts of the fields in names. m_result carries the reader's last answer
 * from one call to the next.
 */
#include "rf/output/import/import.h"
#include "rf/output/import/named/named_rows.h"
#include "rf/output/import/readers.h"
#include "runtime/text/text.h"

namespace {

class DbaseRows final : public RFNamedRows {
public:
    explicit DbaseRows(const RFNamedRequest& request) {
        hasNames = request.hasNames;
        std::u16string file = request.file;
        RFImportSettings settings({.text = file.data(), .flags = RF_IMPORT_FILE | RF_IMPORT_DBASE});
        ShrRegion region = request.region;
        region.shortDate = u"yyyy-mm-dd"; // its dates are certain
        settings.region = std::make_shared<ShrRegion>(std::move(region));
        m_reader = rfMakeDbaseReader(std::move(settings));
        m_result = m_reader->Open();
        // A file without rows is accepted: the end is kept in m_result, and the first next()
        // returns false.
        if (m_result != 0 && m_result != RFImportData::kEndOfData)
            throw RFUnreadableFile(m_result, u"it is no dBASE file, or a damaged one");
        for (const RFImportData::NamedField& field : m_reader->fields()) {
            if (!field.isRead)
                leftOut.push_back(field.name);
            else
                names.push_back(field.name);
            m_isRead.push_back(field.isRead);
        }
    }

    bool next() override {
        // Open() has brought the first row already, so the first call only counts it. After the
        // end the reader is not asked again.
        if (m_row++ > 0 && m_result == 0)
            m_result = m_reader->NextRow();
        if (m_result == RFImportData::kEndOfData)
            return false;
        if (m_result != 0)
            throw RFUnreadableFile(m_result, place() + u" is cut off");
        m_texts.clear();
        // Fields are read in turn, so one that is left out must be read, too, or the texts behind
        // it would come under wrong names.
        for (const bool isRead : m_isRead)
            if (const RFImportField field = m_reader->ReadField(); isRead)
                m_texts.emplace_back(field.text);
        // A code page chosen in the settings decides how such text is read, so the doubt counts
        // only without one.
        if (!m_hasCodePage && !m_reader->doubtfulText().empty())
            throw RFUnreadableFile(RF_IMPORT_DAMAGED,
                                   place() + u": the file does not name the code page of \"" +
                                       std::u16string(m_reader->doubtfulText()) +
                                       u"\". Save it in UTF-8, or name the code page in the setting CodePage");
        values.clear();
        for (const std::u16string& text : m_texts)
            values.push_back({text.empty() ? RFNamedValue::Kind::empty : RFNamedValue::Kind::text, text});
        return true;
    }

    Place at() const override { return {u"row", m_row}; }

private:
    const bool m_hasCodePage = rfIsCodePageChosen(); // office programs write that of DOS
    std::unique_ptr<RFImportData> m_reader;
    int m_result = 0, m_row = 0;
    std::vector<bool> m_isRead; // by field
    std::vector<std::u16string> m_texts;
};

} // namespace

std::unique_ptr<RFNamedRows> rfOpenDbaseRows(const RFNamedRequest& request) {
    return std::make_unique<DbaseRows>(request);
}
