#include "rf/gen/fields.h"

#include "rf/engine/definition/generated_names.h"
#include "runtime/database/describe/describe.h"
#include "runtime/database/dialects/sql_writer.h"
#include "runtime/text/characters.h"
#include "runtime/text/page_words.h"
#include "runtime/text/text.h"

#include <algorithm>

namespace {

// The width for the widest values and the heading. Numbers are measured in bold, because totals below them are bold.
int64_t fittingWidth(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    CVFontSpec bold = run.columnFont.font->spec();
    bold.weight = 700;
    const CVFont font = column.isNumeric() ? CVFont(bold) : *run.columnFont.font;
    int widest = 0;
    for (const std::u16string& text : column.widestTexts)
        widest = std::max(widest, font.textExtent(text).width);
    // Other devices, such as printers, may draw text a little wider.
    const auto roomy = [&](int64_t width) { return width + width / 16 + run.unitsX(2 * run.columnFont.averageWidth); };
    const int64_t heading =
        run.style.type == RFStyleType::form ? 0 : run.measureHeading(rfSyntaxGenHeading(run, column)).width;
    return roomy(std::max(run.unitsX(widest), heading));
}

int64_t widthByType(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    int64_t characters = column.length ? column.length : 8;
    int wider = 1;
    switch (column.type) {
    case CVColumnType::text:
        characters += std::min<int64_t>(5, characters / 5 + 1);
        break;
    case CVColumnType::number:
        characters = 20;
        break;
    case CVColumnType::decimal:
    case CVColumnType::integer:
    case CVColumnType::unsignedInteger:
    case CVColumnType::date:
        characters = 12;
        break;
    case CVColumnType::time:
        characters = 10;
        break;
    case CVColumnType::datetime:
        characters = 22;
        break;
    case CVColumnType::real:
        characters = 15;
        break;
    default:
        wider = column.type == CVColumnType::binary;
    }
    return run.unitsX(characters * (run.columnFont.averageWidth + wider));
}

// Whether a point in the name belongs to the column's name or alias, as in "Art.-Nr.", and does not end a table's name.
bool hasWholeName(const CVColumnDesc& column) {
    const bool isQualified =
        column.baseName.empty() ? !column.name.ends_with(u'.') : column.name.ends_with(u'.' + column.baseName);
    return column.isComputed || !isQualified;
}

std::u16string_view plainName(const CVColumnDesc& column) {
    return std::u16string_view(column.name).substr(hasWholeName(column) ? 0 : column.name.rfind(u'.') + 1);
}

// A number for columns whose names differ only in signs, which the report's names cannot have. It does not depend on
// the order in the select: exported files have the report's names, and an import would otherwise exchange values.
std::u16string numberAmongAlike(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    if (!run.hasShortNames) // in definitions for hosts, these numbers follow the order of the select
        return {};
    const std::u16string_view name = plainName(column);
    const auto comesBefore = [&](const CVColumnDesc& described) {
        const std::u16string_view other = plainName(described);
        return other.size() == name.size() && other < name && !ShrEqualsIgnoringCase(other, name) &&
               rfGenTableName({.name = other, .isWhole = true}) == rfGenTableName({.name = name, .isWhole = true});
    };
    const auto before = std::ranges::count_if(run.columns, comesBefore);
    return before == 0 ? std::u16string() : u"_" + ShrIntegerText(int64_t(before));
}

// "sum_amount" for "sum(amount)", on the pages of `--select`.
std::u16string nameForReport(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    const bool isCalculation = column.isComputed && column.name.find_first_of(u"()*/+=|") != column.name.npos;
    if (!run.hasShortNames || !isCalculation)
        return column.name + numberAmongAlike(run, column);
    std::u16string name;
    for (const char16_t c : column.name)
        if (ShrIsAlphabetic(c) || ShrIsDigit(c))
            name += c;
        else if (!name.ends_with(u'_'))
            name += u'_';
    name.resize(name.find_last_not_of(u'_') + 1);
    const auto isNamedSo = [&](const CVColumnDesc& other) { return ShrEqualsIgnoringCase(other.name, name); };
    while (std::ranges::any_of(run.columns, isNamedSo)) // by the select itself
        name += u"_1";
    return name;
}

bool hasNamesake(const RFSyntaxGenContext& run, const CVColumnDesc& column, bool isOfItsTable = false) {
    return std::ranges::any_of(run.columns, [&](const CVColumnDesc& other) {
        return &other != &column && ShrEqualsIgnoringCase(plainName(other), plainName(column)) &&
               (!isOfItsTable || other.tableName == column.tableName);
    });
}

// The table's name, as a line above the heading, when other tables have a column of the same name. For a table that is
// joined with itself, it is the alias.
std::u16string tableBefore(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    if (column.tableName.empty() || !(run.hasShortNames ? hasNamesake(run, column) : run.tableCount > 1))
        return {};
    const bool isJoinedWithItself = !column.tableAlias.empty() && hasNamesake(run, column, true);
    return (isJoinedWithItself ? column.tableAlias : column.tableName) + u"\r\n";
}

// Short forms that every reader knows in capitals.
constexpr std::u16string_view kInCapitals[] = {u"bic",  u"cnpj", u"cpf", u"ean", u"gtin",  u"iban",  u"id",
                                               u"isbn", u"issn", u"nif", u"nip", u"pesel", u"regon", u"sku",
                                               u"tva",  u"url",  u"vat", u"vin", u"wkn"};

// "Unit Price", and "Cena jednostkowa": most languages have a capital only where a heading begins. German has one for
// every noun.
bool writesEachWordLarge() {
    const std::u16string_view language = shrPageWords().language;
    return language == u"en" || language == u"de";
}

// The heading for a column name such as sold_at. On the pages of `--select`, words with capitals and names with blanks
// stay as they are, such as kWh, PLZ and "davon MwSt.". In definitions for hosts every name is normalised.
std::u16string headingOf(const RFSyntaxGenContext& run, std::u16string_view name) {
    if (!run.hasShortNames)
        return ShrNameNormalize(name);
    if (name.find(u' ') != name.npos)
        return std::u16string(name);
    const bool isLarge = writesEachWordLarge();
    std::u16string heading;
    for (size_t end; !name.empty(); name.remove_prefix(end)) {
        end = std::max<size_t>(std::min(name.find_first_of(u"_\r\n"), name.size()), 1);
        const std::u16string_view word = name.substr(0, end);
        heading += std::ranges::count(kInCapitals, word) > 0 ? ShrUpper(word)
                   : ShrLower(word) != word                  ? std::u16string(word)
                   : heading.empty() || isLarge              ? ShrNameNormalize(word)
                   : word == u"_"                            ? u" "
                                                             : std::u16string(word);
    }
    return heading;
}

} // namespace

int64_t rfSyntaxGenColumnWidth(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    int64_t width = run.unitsX(int64_t(column.displayWidth) * CVFont().metrics().averageCharWidth * 2 / 64);
    if (column.displayWidth == 0)
        width = std::min<int64_t>(column.widestTexts.empty() ? widthByType(run, column) : fittingWidth(run, column),
                                  run.style.widestColumn);
    return run.style.isQuery ? std::max(width, run.unitsX(run.style.units.screenX)) : width;
}

int64_t rfSyntaxGenColumnWidth(const RFSyntaxGenContext& run, const RFDescColumn& column, int usualLength) {
    const int64_t length = column.length > 0 ? column.length : usualLength;
    return std::min<int64_t>(column.width ? column.width : run.unitsX(length * run.columnFont.averageWidth),
                             run.style.widestColumn);
}

void rfSyntaxGenBeginField(RFSyntaxGenContext& run, const RFDescColumn& column, std::u16string_view band) {
    if (column.expression)
        run.write(u"compute(band={} expression = \"{}\" ", band, *column.expression);
    else
        run.write(u"column(band={} id={} ", band, column.id);
}

void rfSyntaxGenWriteFieldFont(RFSyntaxGenContext& run, const RFDescColumn& column) {
    if (!column.expression)
        return rfSyntaxGenWriteColumnFont(run);
    rfSyntaxGenWriteBoldFont(run, run.description->fields.font);
    rfSyntaxGenWriteDescLook(run, run.description->fields);
}

int64_t rfSyntaxGenDisplayHeight(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    return run.unitsY(int64_t(column.displayHeight) * CVFont().metrics().height * 2 / 128);
}

int64_t rfSyntaxGenObjectHeight(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    return column.displayHeight ? rfSyntaxGenDisplayHeight(run, column) : run.fieldHeight();
}

std::u16string rfSyntaxGenHeading(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    const std::u16string heading =
        !column.heading.empty() && !run.style.isQuery
            ? ShrDbExpandText(column.heading)
            : ShrDoubled(headingOf(run, tableBefore(run, column)) + headingOf(run, plainName(column)), u"&");
    // "Compute 0001" is a server's name for a column without a name.
    return run.source != RFColumnSource::classic && heading.starts_with(u"Compute ") ? u"" : rfSyntaxPlainText(heading);
}

int64_t rfSyntaxGenHeadingLineCount(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    if (!column.heading.empty() && !run.style.isQuery)
        return rfLineCount(ShrDbExpandText(column.heading));
    return run.tableCount > 1 ? 2 : 1;
}

std::u16string rfSyntaxGenLabel(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    return column.label.empty() ? rfSyntaxPlainText(headingOf(run, plainName(column))) + u":" : column.label;
}

int rfAlignmentOf(CVJustification side, int otherwise) {
    return side >= CVJustification::left && side <= CVJustification::centre ? int(side) - int(CVJustification::left)
                                                                            : otherwise;
}

void rfSyntaxGenWriteEditing(RFSyntaxGenContext& run, const CVColumnDesc& column, RFDefaultEdits defaults) {
    const bool takesCriteria = defaults == RFDefaultEdits::tabular && run.style.isQuery;
    if (column.isBitmap && !takesCriteria)
        run.write(u"bitmapname=yes ");
    if (!column.format.empty() && !takesCriteria)
        run.writeQuoted(u"format", column.format);
    if (rfSyntaxGenWriteEditStyle(run, column.editStyleName) || defaults == RFDefaultEdits::none)
        return;

    const bool isCloud = run.source == RFColumnSource::cloud;
    if (column.isText() && defaults == RFDefaultEdits::tabular && column.displayWidth && !isCloud)
        run.write(u"edit.autohscroll=yes ");
    else if (column.isText())
        run.write(u"edit.limit={} ", takesCriteria || column.length == 0 ? 0 : column.length - 1);
    if (column.letterCase == CVLetterCase::upper || column.letterCase == CVLetterCase::lower)
        run.write(u"edit.case={} ", column.letterCase == CVLetterCase::upper ? u"upper" : u"lower");
    const bool isLong = column.type == CVColumnType::binary || (isCloud && column.type == CVColumnType::longText);
    if (isLong && defaults != RFDefaultEdits::limitAndCase)
        run.write(column.allowsNulls ? u"edit.autohscroll=yes edit.nilisnull=yes " : u"edit.autohscroll=yes ");
}

std::u16string rfSyntaxGenNameOf(const RFSyntaxGenContext& run, int number, bool isHeading, int row) {
    const CVColumnDesc& column = run.columns[size_t(number) - 1];
    return rfGenTableName(
        {.name = nameForReport(run, column),
         .table = column.tableName,
         .number = number,
         .isComputed = column.isComputed && !column.isNamed,
         .isQualified = run.hasShortNames ? hasNamesake(run, column) : run.tableCount > 1 || run.style.qualifiesNames,
         .isHeading = isHeading,
         .row = row,
         .rowCount = run.style.rowsPerDetail,
         .isWhole = hasWholeName(column)});
}

std::u16string rfSyntaxGenWriteName(RFSyntaxGenContext& run, int number, bool isHeading, int row, bool makesUnique) {
    std::u16string name = rfSyntaxGenNameOf(run, number, isHeading, row);
    // In Describe and Modify "rowframe" means the whole report, and in expressions "not" is an operator.
    const bool isReserved = name == u"rowframe" || name == u"not";
    if (isReserved || run.names.contains(name)) {
        if (!makesUnique || (run.style.type == RFStyleType::crosstab && !isReserved))
            return {};
        name = rfGenUniqueName(name, isHeading,
                               [&](std::u16string_view other) { return run.names.contains(std::u16string(other)); });
    }
    run.names.insert(name);
    run.write(u" name={} ", name);
    return name;
}

bool rfSyntaxGenComparesBinary(const RFSyntaxGenContext& run, const CVColumnDesc& column) {
    if (run.source == RFColumnSource::cloud)
        return column.comparesBinaryInWhere;
    return run.transaction->connection && run.transaction->connection->writer().dialect().comparesLongTexts;
}
