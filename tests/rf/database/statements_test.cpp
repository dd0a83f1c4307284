// The statements that write rows, made without a database.
#include "rf/api/assembly.h"
#include "rf/data/database/update/statement_builder.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"
#include "runtime/text/text.h"

#include <gtest/gtest.h>

namespace {

using Kind = ShrDbStatementKind;
using Filling = RFStoredColumns::Filling;

// The numbers are those of the columns in the definition, counted from 1, and serve as indexes
// into the columns, the targets and the fillings. Slot 0 of the targets and fillings belongs to no
// column.
enum Column { id = 1, name, pay, note };
// The note has no update=yes, so it appears in no expected statement. The text ends inside the
// table clause: each case adds its own settings, and the loop closes the bracket.
constexpr std::u16string_view kColumns = uR"(column=(type=long name=id dbname="emp.id" key=yes update=yes)
    column=(type=char(20) name=name dbname="emp.name" update=yes) column=(type=decimal(2) name=pay dbname="pay" update=yes)
    column=(type=char(20) name=note dbname="emp.Order") retrieve="select 1" update="emp" )";

struct Case {
    Kind kind;
    std::u16string_view update; // as the definition says it
    std::u16string_view product;
    bool binds;
    std::vector<std::pair<Column, std::u16string_view>> changes; // of the row 1|Ann|1000.5|x, or to a new one
    std::string expected;                                        // the values behind the text
    std::vector<Filling> fillings = {};
    ShrDbTarget pay = {};
};

// An obstacle takes the place of the whole text, so a case can expect either SQL with its bound
// values behind bars or the reason for having none. When nothing is to be written, the result is
// an empty text.
std::string textOf(const RFRowStatement& statement) {
    std::u16string text = statement.sql;
    for (const ShrDbBind& bind : statement.values)
        text += u"|" + (bind.value.isNull() ? std::u16string(u"null") : bind.value.asText());
    return ShrToUtf8(statement.obstacle.empty() ? text : statement.obstacle);
}

TEST(Statements, AreMadeOfRowsAlone) {
    const std::string set = "UPDATE emp SET name = ? WHERE id = ? ";
    // Two digits behind the point can hold 0.5, a scale of 0 cannot: the case with that scale gets
    // an obstacle instead of a rounded value.
    const ShrDbTarget cents = {ShrDbType::number, ShrDbDigits::upToScale, 2};
    // The database makes id when it is left out and fills name and pay when they are null, so a
    // new row without values needs no column at all.
    const std::vector<Filling> allFilled = {Filling::never, Filling::whenLeftOut, Filling::whenNull, Filling::whenNull};
    // The WHERE clause takes the old values: with updatewhere=0 the key, with 1 also the columns
    // that may be updated, with 2 the key and the changed columns. So changing name and emptying
    // pay under 1 binds Eve and null first, then 1, Ann and 1000.5.
    const Case cases[] = {
        {Kind::remove, u"updatewhere=0", u"SQLite", true, {}, "DELETE FROM emp WHERE id = ? |1"},
        {Kind::remove,
         u"updatewhere=1",
         u"SQLite",
         false,
         {},
         "DELETE FROM emp WHERE id = 1 AND name = 'Ann' AND pay = 1000.5 "},
        {Kind::update, u"updatewhere=0", u"SQLite", true, {{name, u"Eve"}}, set + "|Eve|1"},
        {Kind::update,
         u"updatewhere=1",
         u"SQLite",
         true,
         {{name, u"Eve"}, {pay, u""}},
         "UPDATE emp SET name = ?, pay = ? WHERE id = ? AND name = ? AND pay = ? |Eve|null|1|Ann|1000.5"},
        {Kind::update,
         u"updatewhere=2",
         u"PostgreSQL",
         false,
         {{name, u"E\\ve'"}},
         "UPDATE emp SET name = E'E\\\\ve''' WHERE id = 1 AND name = 'Ann' "},
        {Kind::update,
         u"updatewhere=0 updatekeyinplace=yes",
         u"SQLite",
         true,
         {{id, u"2"}},
         "UPDATE emp SET id = ? WHERE id = ? |2|1"},
        // A key that was set to what it was is no change, and nobody may write the note.
        {Kind::update, u"updatewhere=0", u"SQLite", true, {{id, u"1"}, {note, u"y"}}, ""},
        {Kind::update,
         u"updatewhere=0",
         u"SQLite",
         true,
         {{pay, u"0.5"}},
         "UPDATE emp SET pay = ? WHERE id = ? |0.5|1",
         {},
         cents},
        {Kind::update,
         u"updatewhere=0",
         u"SQLite",
         true,
         {{pay, u"0.5"}},
         "Column pay cannot hold 0.5 exactly.",
         {},
         {ShrDbType::number, ShrDbDigits::upToScale, 0}},
        {Kind::insert,
         u"",
         u"SQLite",
         true,
         {{id, u"7"}, {name, u"Eve"}},
         "INSERT INTO emp ( id, name, pay ) VALUES ( ?, ?, ? )|7|Eve|null"},
        {Kind::insert,
         u"",
         u"SQLite",
         false,
         {{id, u"7"}, {name, u"Eve"}},
         "INSERT INTO emp ( id, name ) VALUES ( 7, 'Eve' )"},
        // The database makes the key, and fills in what can hold no null.
        {Kind::insert,
         u"",
         u"MariaDB",
         true,
         {{name, u"Eve"}},
         "INSERT INTO emp ( name ) VALUES ( ? )|Eve",
         {Filling::never, Filling::whenLeftOut, Filling::whenLeftOut, Filling::whenNull}},
        {Kind::insert, u"", u"SQLite", true, {}, "INSERT INTO emp DEFAULT VALUES", allFilled},
        {Kind::insert, u"", u"SQLite", true, {{note, u"x"}}, "No column of the new row is written.", allFilled},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.expected);
        std::u16string error;
        const auto instance =
            rfCompile(u"release 25; table(" + std::u16string(kColumns) + std::u16string(test.update) + u")", error);
        ASSERT_TRUE(instance) << ShrToUtf8(error);
        RFDataBuffer& rows = instance->columns->primary;
        // Text that cannot be read as the column's type becomes a null of that type, so the cases
        // can give all values as plain text.
        const auto value = [&](int column, std::u16string_view text) {
            const RFValueType type = instance->columns->columns[size_t(column)].type;
            return RFValue::parse(text, type).value_or(RFValue(RFValueView(type)));
        };
        rows.NewRow();
        // A row to be inserted starts empty and new. For the other kinds SetItem lays down what
        // the database is supposed to hold, before any change is made.
        if (test.kind == Kind::insert)
            rows.setRowStatus(0, RFRowStatus::isNew);
        else
            for (const auto& [column, text] : {std::pair(id, u"1"), {name, u"Ann"}, {pay, u"1000.5"}, {note, u"x"}})
                rows.SetItem(0, column, value(column, text));
        // The old values must survive beside the new ones, as the WHERE clause is made of them:
        // Eve goes into SET while Ann stays for the comparison.
        for (const auto& [column, text] : test.changes)
            rows.SetItemKeepOriginal(0, column, value(column, text));

        const ShrSqlWriter writer(ShrSqlDialectOf(test.product));
        // Targets and fillings are given by hand, so no connection is needed to learn them. The
        // fourth target is that of pay.
        RFStoredColumns stored(*instance->report, writer, {{{}, {}, {}, test.pay}, test.fillings});
        ShrDbRules rules;
        rules.bindsValues = test.binds;
        const RFStatementBuilder builder(*instance->report->table, *instance->columns, stored, rules);
        EXPECT_EQ(textOf(builder.change(test.kind, {rows, 0})), test.expected);
    }
}

} // namespace
