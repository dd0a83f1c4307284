/*
 * Pairs the fields of a service's answer with a table's columns and describes such fields as
 * database columns. Binding goes by name first and by position second, and yields indexes that
 * also fit the texts of an answer's rows. Describing takes types from the fields and scales from
 * the rows, then lets a structure text choose names and order. Nothing is kept between calls.
 */
#include "rf/data/service/fields.h"
#include "platform/rows_by.h"

#include "runtime/text/text.h"

namespace {

// Gives fields.size() when nothing matches, so the result must be compared with the size before it
// is used as an index.
size_t namesakeOf(const RFColumnDef& column, std::span<const ShrSoapField> fields) {
    const std::u16string_view name = column.databaseName.empty() ? column.name : column.databaseName;
    const auto isNamesake = [&](const ShrSoapField& field) {
        return ShrEqualsIgnoringCase(ShrFromUtf8(field.name), name);
    };
    return size_t(std::ranges::find_if(fields, isNamesake) - fields.begin());
}

// The scale of a decimal column that holds all digits of the number, or 0 when a double holds them.
int scaleFor(std::string_view number, ShrSoapKind kind) {
    // The length counts a sign too: "-123456789012345" has 16 characters and gets scale 2, while
    // the same digits without the sign get 0.
    constexpr size_t kDigitsOfDouble = 15;
    constexpr int kUsualScale = 2;
    if (kind == ShrSoapKind::decimal)
        return std::max(RFDecimal::fromText(number).scale(), kUsualScale);
    return kind == ShrSoapKind::integer && number.size() > kDigitsOfDouble ? kUsualScale : 0;
}

// The structure's names come from the definition, their types from the service's present description.
std::vector<ShrDbColumn> columnsOfStructure(std::u16string_view members, const std::vector<ShrDbColumn>& fields) {
    std::vector<ShrDbColumn> columns;
    for (size_t start = 0, end = 0; end != members.npos; start = end + 1) {
        end = members.find(u',', start);
        const std::u16string_view member = ShrTrim(members.substr(start, end - start));
        // Cuts at a blank or the closing parenthesis, so "id System.Int32" gives "id".
        const std::u16string_view name = member.substr(0, member.find_first_of(u" )"));
        if (name.empty())
            continue;
        auto field =
            std::ranges::find_if(fields, [&](const ShrDbColumn& own) { return ShrEqualsIgnoringCase(own.name, name); });
        // A name that no field has takes the field at its own position, and beyond the last field
        // a text column.
        if (field == fields.end() && columns.size() < fields.size())
            field = fields.begin() + std::ssize(columns);
        columns.push_back(field == fields.end() ? ShrDbColumn{.name = {}, .type = ShrDbType::text} : *field);
        columns.back().name = name;
    }
    return columns.empty() ? fields : columns;
}

} // namespace

std::vector<RFFieldOfColumn> rfBindFields(const RFColumnTable& table, std::span<const ShrSoapField> fields) {
    std::vector<RFFieldOfColumn> bound;
    std::vector<bool> isNamed(fields.size());
    for (int number = 1; number < table.count(); ++number) {
        if (const RFColumnDef& column = table.columns[size_t(number)]; column.isFetched()) {
            const size_t namesake = namesakeOf(column, fields);
            const bool hasOne = namesake < fields.size();
            // The position counts fetched columns only. With columns a, b, c and fields c, x, y,
            // column a gets field 0, b gets 1, and c gets 0 by name.
            bound.push_back({number, hasOne ? namesake : bound.size(), hasOne});
            if (hasOne)
                isNamed[namesake] = true;
        }
    }
    // This needs a second pass, because a later column may claim a field by name. In the example
    // above a is dropped, and b keeps x.
    std::erase_if(bound, [&](const RFFieldOfColumn& each) {
        return !each.isByName && (each.field >= fields.size() || isNamed[each.field]);
    });
    return bound;
}

std::vector<ShrDbColumn> rfDescribeFields(std::span<const ShrSoapField> fields, const ShrSoapAnswer& answer,
                                          const ShrSoapField* result, std::u16string_view structure) {
    using enum ShrDbType;
    constexpr CVRowsBy<ShrSoapKind, ShrDbType> kTypes(
        {text, text, number, number, number, number, datetime, date, time, number, text});
    std::vector<ShrDbColumn> columns;
    for (const ShrSoapField& field : fields)
        columns.push_back({.name = ShrFromUtf8(field.name), .type = kTypes[field.type->kind]});
    answer.forEachRow(result, [&](std::span<const ShrSoapAnswer::Text> texts) {
        // The largest scale among the rows wins, so one long number is enough to widen its column.
        for (size_t i = 0; i < texts.size(); ++i)
            if (texts[i])
                columns[i].scale = std::max(columns[i].scale, scaleFor(*texts[i], fields[i].type->kind));
    });
    const size_t open = structure.find(u'(');
    return open == structure.npos ? columns : columnsOfStructure(structure.substr(open + 1), columns);
}
