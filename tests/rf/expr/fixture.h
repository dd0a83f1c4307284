// A small table, and a way to write expressions with their values as a list.
#pragma once

#include "rf/api/assembly.h"
#include "rf/engine/expr/context.h"
#include "rf/engine/expr/evaluate.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/store/column_table.h"
#include "runtime/text/text.h"
#include "vm/context.h"

#include <gtest/gtest.h>

#include <map>

// Computed fields by name, in place of a report's objects.
class TestNames : public RFExprContext {
public:
    using RFExprContext::RFExprContext;

    // Compiles against this same object, so an expression can use the fields added before it. A
    // name that exists already is replaced, which lets a test close a ring: b is made from a, then
    // a is added again from b.
    void add(std::u16string name, std::u16string_view expression) {
        std::u16string message;
        fields[name] = rfExprCompile(*this, expression, RFExprKind::any, RFExprForm::whole, message);
        EXPECT_EQ(message, u"");
    }
    // The pointer is borrowed from the map and lasts until the field is replaced, unless someone
    // shares it.
    const RFPropertyExpr* computedField(std::u16string_view name) const override {
        auto found = fields.find(std::u16string(name));
        return found == fields.end() ? nullptr : found->second.get();
    }
    int groupCount() const override { return 2; }
    // Columns 1 and 3 belong to the first value of the crosstab.
    bool isGeneratedColumn(int column, int value) const override { return value == 1 && (column == 1 || column == 3); }
    // With a level and a text, column 3 alone belongs to "east", so its sum in row 0 is the amount
    // 12.5.
    bool isGeneratedColumn(int column, int value, int level, std::u16string_view text) const override {
        return value == 1 && level == 1 && column == 3 && text == u"east";
    }

    std::map<std::u16string, std::shared_ptr<RFPropertyExpr>> fields;
};

class ExprTest : public testing::Test {
public:
    ExprTest();

    // "null", "error: ..." or the value as plain text.
    std::string evaluate(std::u16string_view expression, int row = 0);
    std::string compileError(std::u16string_view expression, RFExprKind kind = RFExprKind::any,
                             RFExprForm form = RFExprForm::whole);
    std::shared_ptr<RFPropertyExpr> compile(std::u16string_view expression, RFExprKind kind = RFExprKind::any,
                                            RFExprForm form = RFExprForm::whole);

    struct Case {
        std::u16string_view expression;
        std::string_view expected;
        int row = 0;
    };
    // A failed case does not stop those behind it, and its message names the expression and the
    // row, counted from 0.
    void check(std::initializer_list<Case> cases) {
        for (const Case& c : cases)
            EXPECT_EQ(evaluate(c.expression, c.row), c.expected) << ShrToUtf8(c.expression) << ", row " << c.row;
    }

    RFInstance instance{rfExtensions()};
    // Both pointers are borrowed from the instance above, which owns the objects, so a test that
    // replaces them there must set these again.
    RFColumnTable* table;
    TestNames* names;
};
