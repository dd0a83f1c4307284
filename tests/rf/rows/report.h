// A report with a few columns and rows, made without a definition.
#pragma once

#include "rf/api/assembly.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/column_table.h"

struct TestColumn {
    std::u16string_view name;
    RFValueType type;
    RFFlags<RFColumnFlag> flags = RFColumnFlag::updatable;
    std::u16string_view initial = {};
};

struct TestReport {
    explicit TestReport(std::initializer_list<TestColumn> columns) {
        instance.isQuiet = true;
        instance.columns = std::make_unique<RFColumnTable>(instance);
        instance.names = std::make_unique<RFExprContext>(instance);
        instance.report = std::make_unique<RFRowframe>(instance);
        for (const TestColumn& column : columns) {
            RFColumnDef& added = table().columns.emplace_back();
            added.name = column.name;
            added.type = column.type;
            added.flags = column.flags;
            added.initial = column.initial;
            added.scale = column.type == RFValueType::decimal ? 2 : 0;
            added.length = 11;
        }
    }

    RFColumnTable& table() { return *instance.columns; }
    RFRowframe& report() { return *instance.report; }

    // A row as it comes from a database. Empty texts are null.
    void add(std::initializer_list<std::u16string_view> values) {
        int row = table().primary.rowCount();
        int column = 0;
        table().primary.NewRow();
        for (std::u16string_view value : values) {
            column++;
            if (!value.empty())
                table().primary.SetItem(row, column, *RFValue::parse(value, table().columns[column].type));
        }
    }

    // The values of a column from the first row to the last, separated by commas; "-" is null.
    std::u16string column(int number, RFBufferKind kind = RFBufferKind::primary) {
        std::u16string text;
        RFDataBuffer& buffer = table().buffer(kind);
        for (int row = 0; row < buffer.rowCount(); row++) {
            RFValueView item = buffer.item(row, number);
            text += (row ? u"," : u"") + (item.isNull() ? u"-" : item.asText());
        }
        return text;
    }

    RFInstance instance{rfExtensions()};
};
