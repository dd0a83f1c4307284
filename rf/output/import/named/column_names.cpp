#include "rf/output/import/named/column_names.h"

#include "rf/engine/definition/bands/band.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/objects/columns/column.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/output/import/import.h"
#include "rf/output/saveas/data_renderer.h"
#include "runtime/export/dbase_format.h"
#include "runtime/text/text.h"
#include "runtime/xml/characters.h"

#include <algorithm>

namespace {

std::u16string textOf(const RFGob* object) {
    if (!object || object->kind != RFObjectKind::text)
        return {};
    const RFProperty& text = static_cast<const RFTextGob*>(object)->text;
    return text && text->isConstant() ? text->source : std::u16string();
}

// What the report prints over or beside a column: "city_t" belongs to "city". Where several columns share a name, it is
// the text that begins where the column does.
std::u16string headingOf(const RFRowframe& report, const RFColumnDef& column) {
    if (std::u16string text = textOf(report.FindObjectByName(column.name + u"_t")); !text.empty())
        return text;
    for (const auto& header : report.headers)
        for (const auto& object : header->objects)
            if (column.object && object->GetUnitX(report.instance) == column.object->GetUnitX(report.instance))
                if (std::u16string text = textOf(&*object); !text.empty())
                    return text;
    return {};
}

// Names that are alike in their first letters get numbers. These say which is which only where all of them are there.
std::vector<std::u16string> namesInDbase(const std::vector<std::u16string>& names,
                                         std::span<const std::u16string> fields) {
    std::vector<std::u16string> cut, numbered = dbase::fieldNames(names);
    for (const std::u16string& name : names)
        cut.push_back(dbase::fieldNames({name}).front());
    const auto isThere = [&](size_t column) { return std::ranges::count(fields, numbered[column]) > 0; };
    std::vector<std::u16string> certain = numbered;
    for (size_t i = 0; i < names.size(); ++i)
        for (size_t other = 0; other < names.size(); ++other)
            if (cut[i] == cut[other] && !isThere(other))
                certain[i] = cut[i];
    return certain;
}

} // namespace

std::vector<RFColumnNames> rfNamesOfColumns(RFRowframe& report, RFFileFormat format,
                                            std::span<const std::u16string> fields) {
    const RFColumnTable& table = *report.instance.columns;
    std::vector<RFColumnNames> names(table.columns.size());
    std::vector<int> filled;
    std::vector<std::u16string> saved;
    for (int number = 1; number < table.count(); ++number) {
        const RFColumnDef& column = table.columns[size_t(number)];
        if (!rfIsImportable(column))
            continue;
        filled.push_back(number);
        saved.push_back(rfSavedName(column, number));
        names[size_t(number)] = {saved.back(), column.name, column.databaseAlias, headingOf(report, column)};
        if (format == RFFileFormat::xml || format == RFFileFormat::json) // they name columns as the report does
            std::swap(names[size_t(number)][0], names[size_t(number)][1]);
    }
    if (format == RFFileFormat::xml)
        for (RFColumnNames& all : names)
            for (std::u16string& name : all)
                name = name.empty() ? name : ShrXmlName(name);
    if (format != RFFileFormat::dbase)
        return names;
    const std::vector<std::u16string> certain = namesInDbase(saved, fields);
    for (size_t i = 0; i < filled.size(); ++i) {
        RFColumnNames& all = names[size_t(filled[i])];
        for (std::u16string& name : all)
            name = name.empty() ? name : dbase::fieldNames({name}).front();
        all.front() = certain[i];
    }
    return names;
}
