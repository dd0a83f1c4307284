// The five tables in which a database says how its columns are shown. They are only read.
#include "runtime/database/describe/describe.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <charconv>
#include <ranges>

namespace {

// Reads the digits at the start and ignores what follows, so 12abc gives 12. Empty texts, texts
// that do not begin with a number and numbers too large for 64 bits give 0, since from_chars then
// leaves the number as it was.
int64_t numberIn(std::u16string_view text) {
    const std::string digits = ShrToUtf8(ShrTrim(text));
    int64_t number = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), number);
    return number;
}

// Nulls and columns that the table lacks read as empty.
struct Row {
    std::map<std::u16string, std::u16string> values;

    // Column names must be asked for in lower case, as rowOf stores them so.
    std::u16string stored(const std::u16string& column) const {
        const auto found = values.find(column);
        return found == values.end() ? u"" : found->second;
    }
    // Anybody who can write to the tables may have written these texts, so they must not hold expressions.
    std::u16string text(const std::u16string& column) const { return rfSyntaxPlainText(stored(column)); }
    std::u16string name(const std::u16string& column) const { return std::u16string(ShrTrim(text(column))); }
    // Larger numbers lose their upper bits, so the 32-bit flags of edit styles are read with
    // numberIn instead.
    int16_t number(const std::u16string& column) const { return int16_t(numberIn(text(column))); }
    bool isYes(const std::u16string& column) const { return ShrLower(text(column)).starts_with(u'y'); }
};

class Reader {
public:
    explicit Reader(CVTransaction& transaction) : m_transaction(transaction) {}

    std::vector<Row> rowsOf(std::u16string_view catalog) {
        // A table that does not exist gives no rows and is no failure. After a failure each
        // further call gives none at once, so callers may read several tables and look at the
        // outcome at the end.
        if (!m_transaction.succeeded() || !m_transaction.connection->hasTable(catalog))
            return {};
        const auto statement = ShrDbPrepare(m_transaction, u"select * from " + std::u16string(catalog));
        if (!statement)
            return {};
        statement->readAs({});
        std::vector<Row> rows;
        if (statement->execute({})) {
            const std::vector<ShrDbColumn> columns = statement->describe();
            statement->fetchAs(std::vector(columns.size(), ShrDbWanted{RFValueType::string}));
            while (statement->fetch())
                rows.push_back(rowOf(columns, statement->row()));
        }
        // Running out of rows is the good end. Any other status, be it from execute or from a
        // fetch, fails the transaction and throws away the rows read so far.
        if (statement->status == ShrDbOutcome::kNoRow)
            return rows;
        m_transaction.fail(*statement);
        return {};
    }

    // Rows that name an owner come last, so that they go over those that speak of every table of that name.
    std::vector<Row> rowsAbout(std::u16string_view catalog, const std::u16string& owner) {
        std::vector<Row> rows = rowsOf(catalog);
        std::ranges::stable_partition(rows, [&](const Row& row) { return row.name(owner).empty(); });
        return rows;
    }

private:
    static Row rowOf(const std::vector<ShrDbColumn>& columns, std::span<const RFValueView> values) {
        Row row;
        for (size_t i = 0; i < columns.size(); ++i)
            if (!values[i].isNull())
                row.values[ShrLower(columns[i].name)] = values[i].text;
        return row;
    }

    CVTransaction& m_transaction;
};

CVCatalogs readCatalogs(Reader& reader) {
    CVCatalogs catalogs;
    for (const Row& row : reader.rowsOf(u"cv_validations"))
        catalogs.validations[row.name(u"cvv_name")] = {row.stored(u"cvv_vald"), row.stored(u"cvv_msg")};
    for (const Row& row : reader.rowsOf(u"cv_formats"))
        catalogs.formats[row.name(u"cvf_name")] = row.text(u"cvf_frmt");
    // An edit style may be spread over several rows. Their flags are joined, and pieces of one
    // setting are strung together in the order of cve_seqn: ab with 1 and cd with 2 make abcd.
    // Without the sorting the pieces would come in whatever order the database gives.
    std::vector<Row> settings = reader.rowsOf(u"cv_edit_styles");
    std::ranges::stable_sort(settings, {}, [](const Row& row) { return row.number(u"cve_seqn"); });
    for (const Row& row : settings) {
        CVEditStyle& style = catalogs.editStyles[row.name(u"cve_name")];
        style.flags |= uint32_t(numberIn(row.text(u"cve_flag")));
        const std::u16string setting = ShrLower(row.name(u"cve_work"));
        const bool hasTabs = setting == u"values"; // between words and codes
        style.settings[setting] += hasTabs ? row.stored(u"cve_edit") : row.text(u"cve_edit");
    }
    return catalogs;
}

// A height of 0 means that the row sets no font.
std::optional<CVFontSpec> fontOf(const Row& row, const std::u16string& prefix) {
    if (row.number(prefix + u"_fhgt") == 0)
        return std::nullopt;
    // One byte holds the family in its upper four bits and the pitch in its lower four: 34 gives
    // family 2 and pitch 2. A family above 5 or a pitch above 2 becomes 0.
    const int pitchAndFamily = uint8_t(row.number(prefix + u"_fptc"));
    const int family = pitchAndFamily >> 4, pitch = pitchAndFamily & 15;
    return CVFontSpec{.face = row.name(prefix + u"_ffce").substr(0, 31),
                      .height = row.number(prefix + u"_fhgt"),
                      .weight = row.number(prefix + u"_fwgt"),
                      .isItalic = row.isYes(prefix + u"_fitl"),
                      .isUnderlined = row.isYes(prefix + u"_funl"),
                      .charset = uint8_t(row.number(prefix + u"_fchr")),
                      .family = CVFontFamily(family <= 5 ? family : 0),
                      .pitch = CVFontPitch(pitch <= 2 ? pitch : 0)};
}

// Texts that are empty in the row leave the column as it is, so a row for one owner changes just
// those that it fills in. The names of validation and edit style, the sizes, letter case, label
// position and bitmap mark are taken from each row even when empty.
void apply(const Row& row, const CVCatalogs& catalogs, CVColumnDesc& column) {
    static constexpr std::pair<const char16_t*, std::u16string CVColumnDesc::*> kTexts[] = {
        {u"cvc_labl", &CVColumnDesc::label},  {u"cvc_hdr", &CVColumnDesc::heading},
        {u"cvc_mask", &CVColumnDesc::format}, {u"cvc_init", &CVColumnDesc::initialValue},
        {u"cvc_cmnt", &CVColumnDesc::tag},
    };
    for (const auto& [name, member] : kTexts)
        if (std::u16string text = row.text(name); !text.empty())
            column.*member = std::move(text);
    // The mask may be the name of a format or a format itself. The loop has stored it as a format,
    // and if it is a known name, the format of that name replaces it here.
    if (const auto named = catalogs.formats.find(row.name(u"cvc_mask")); named != catalogs.formats.end())
        column.format = named->second;
    column.hasOwnFormat = !row.text(u"cvc_mask").empty();
    if (column.hasOwnFormat)
        column.widestTexts.clear(); // they were those of another format
    column.validationName = row.name(u"cvc_ptrn");
    column.editStyleName = row.name(u"cvc_edit");
    // Sets both sides, so it must come before cvc_hpos, which moves the heading alone. A 0 keeps
    // what the column has.
    if (const int16_t side = row.number(u"cvc_jtfy"))
        column.justification = column.headingJustification = CVJustification(side);
    if (const int16_t side = row.number(u"cvc_hpos"))
        column.headingJustification = CVJustification(side);
    column.labelPosition = CVJustification(row.number(u"cvc_lpos"));
    column.letterCase = CVLetterCase(row.number(u"cvc_case"));
    column.displayWidth = std::max<int>(row.number(u"cvc_wdth"), 0);
    column.displayHeight = std::max<int>(row.number(u"cvc_hght"), 0);
    column.isBitmap = row.isYes(u"cvc_bmap");
}

} // namespace

std::u16string_view CVEditStyle::text(std::u16string_view setting) const {
    const auto found = settings.find(setting);
    return found == settings.end() ? std::u16string_view() : found->second;
}

int64_t CVEditStyle::number(std::u16string_view setting) const {
    return numberIn(text(setting));
}

bool ShrDbLoadSelectAttributes(CVTransaction& transaction) {
    if (!transaction.connection)
        return true;
    // Drops the outcome of earlier work, since succeeded must speak of the reads below.
    transaction.clear();
    Reader reader(transaction);
    CVDescription& description = transaction.description;
    // Read once and then kept with the description. After a failure nothing is kept, so the next
    // call tries again.
    if (!description.catalogs) {
        CVCatalogs catalogs = readCatalogs(reader);
        if (!transaction.succeeded())
            return false;
        description.catalogs = std::move(catalogs);
    }
    const auto columnsOf = [&](const std::u16string& owner, const std::u16string& table) {
        // The filter runs while the caller loops, when the names passed in may be gone, so it
        // holds copies of them.
        return description.columns | std::views::filter([owner, table](const CVColumnDesc& column) {
                   return column.attributes && ShrEqualsIgnoringCase(column.tableName, table) &&
                          (owner.empty() || ShrEqualsIgnoringCase(column.attributes->owner, owner));
               });
    };
    // Name and owner are carried over, and the three fonts are replaced together, so a later row
    // without a font clears it.
    for (const Row& row : reader.rowsAbout(u"cv_tables", u"cvt_ownr"))
        for (CVColumnDesc& column : columnsOf(row.name(u"cvt_ownr"), row.name(u"cvt_tnam")))
            *column.attributes = {column.attributes->name, column.attributes->owner, fontOf(row, u"cvd"),
                                  fontOf(row, u"cvh"), fontOf(row, u"cvl")};
    for (const Row& row : reader.rowsAbout(u"cv_columns", u"cvc_ownr"))
        for (CVColumnDesc& column : columnsOf(row.name(u"cvc_ownr"), row.name(u"cvc_tnam")))
            if (ShrEqualsIgnoringCase(column.baseName, row.name(u"cvc_cnam")))
                apply(row, *description.catalogs, column);
    return transaction.succeeded();
}

// The pointer leads into the transaction's description and lasts no longer than its catalogs.
// Before ShrDbLoadSelectAttributes has read them, the answer is null.
const CVEditStyle* ShrDbGetEditStyle(const CVTransaction& transaction, const std::u16string& name) {
    const std::optional<CVCatalogs>& catalogs = transaction.description.catalogs;
    if (!catalogs || name.empty())
        return nullptr;
    const auto found = catalogs->editStyles.find(name);
    return found == catalogs->editStyles.end() ? nullptr : &found->second;
}
