// The driver for "ADO SQLite" and "ADO ODBC". Its settings stand in docs/connecting.md.
#include "runtime/database/drivers/driver_module.h"
#include "runtime/database/drivers/drivers.h"
#include "runtime/text/text.h"

namespace {

// Pairs the opener found in CreateDBDriver with the settings parsed once here. Both are const, so
// a driver keeps its database kind and its settings for life.
class Driver final : public DBDriver::IDBDriver {
public:
    Driver(ShrDbOpener open, std::u16string_view settings) : m_open(open), m_settings(settings) {}

    ShrDbRules rules() const override {
        const bool quotes = m_settings.isOn(u"DelimitIdentifier");
        // Binding needs DisableBind to be present and off: leaving the setting out has the same
        // effect as turning it on.
        return {
            .bindsValues = m_settings.text(u"DisableBind") && !m_settings.isOn(u"DisableBind"),
            .bindsBesideLists = !m_settings.isOn(u"DisableBindWhenListInArgs"),
            .keepsNullComparisons = m_settings.isOn(u"GenerateEqualsNull"),
            .writesEmptyAsNull = true,
            .quotesEveryName = quotes,
            .quote = quotes ? chosenQuote() : u'\0',
            .reading = {.trimsTexts = m_settings.isOn(u"TrimSpaces"),
                        .hasDecimalComma = m_settings.text(u"DecimalSeparator") == u","},
            .batchesRows = false,
            .trustsUnknownCounts = true,
            .isBusyWhileFetching = true,
            .checksCalls = true,
            .callsNothingIfUnable = true,
        };
    }

    std::shared_ptr<ShrDbConnection> Connect(CVTransaction& transaction) override { return m_open(transaction); }

    std::vector<std::u16string> keyColumns(ShrDbConnection& connection, std::u16string_view owner,
                                           std::u16string_view table) override {
        const std::vector<std::u16string> key = connection.primaryKey(owner, table);
        // The primary key wins; unique columns are looked up only for a table that reports none.
        return key.empty() ? connection.uniqueColumns(owner, table) : key;
    }

private:
    char16_t chosenQuote() const {
        // A missing setting gives no quote character, and an empty or blank one the double quote.
        // Of a longer text only the first unit counts, so "[]" gives "[".
        const auto quote = m_settings.text(u"IdentifierQuoteChar");
        return !quote ? u'\0' : quote->empty() || quote->front() == u' ' ? u'"' : quote->front();
    }

    const ShrDbOpener m_open;
    const ShrDbParameters m_settings;
};

} // namespace

DBDriver::IDBDriver* CreateDBDriver(const char16_t* dbms, const char16_t* dbParm) {
    const std::u16string_view name = ShrTrim(dbms);
    // The last word decides: "ADO SQLite" looks up "SQLite". Without a space rfind gives npos,
    // which wraps to 0 with the 1 added, so the whole name is looked up.
    const ShrDbOpener open = ShrDbOpenerOf(name.substr(name.rfind(u' ') + 1));
    return open ? new Driver(open, dbParm) : nullptr;
}
