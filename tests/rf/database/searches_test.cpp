// What people look for in a search form, as the databases find it.
#include "rf/engine/query/query_mode.h"
#include "runtime/text/text.h"
#include "tests/rf/database/report.h"

namespace {

class Searches : public ReportTest {};
ROWFRAME_ON_EVERY_DATABASE(Searches);

TEST_P(Searches, FindPartsOfTextsInAnyCaseWhereAWebPageAsks) {
    // PostgreSQL gets an enum, so that a part such as app must be found in a type that has no LIKE
    // of its own. The other databases keep the moods as short texts.
    if (isPostgres())
        database.run(u"create type mood as enum ('Happy', 'Sad')");
    database.run(std::u16string(u"create table t (id integer primary key, name varchar(30), mood ") +
                 (isPostgres() ? u"mood" : u"varchar(9)") +
                 u"); insert into t values (1, 'Villa Casa', 'Happy'), (2, 'CASA 100%', 'Sad'), (3, 'Casino', 'Sad')");
    compile(u"column=(type=long name=id dbname=\"id\" key=yes) column=(type=char(30) name=name dbname=\"name\") "
            u"column=(type=char(9) name=mood dbname=\"mood\") retrieve=\"select id, name, mood from t\") "
            u"detail(height=9) column(band=detail id=2 x=\"0\" y=\"0\" "
            u"width=\"90\" height=\"9\") column(band=detail id=3 x=\"90\" y=\"0\" width=\"90\" height=\"9\"");
    RFQueryMode& query = RFQueryMode::of(report().instance);
    // Here casa finds Villa Casa and CASA 100%. An underscore counts as itself: as a wildcard,
    // cas_ would find all three rows instead of none. With an equals sign in front the whole text
    // is compared, so = Casino finds one row.
    const struct {
        int column;
        const char16_t* typed;
        int found;
    } cases[] = {{2, u"casa", 2}, {2, u"0%", 1}, {2, u"= Casino", 1}, {2, u"cas_", 0}, {3, u"app", 1}, {3, u"SAD", 2}};
    for (const auto& each : cases) {
        ASSERT_TRUE(query.Toggle());
        query.findsParts = true;
        // One query object serves all cases, so what the last case typed must go before the next
        // text is accepted.
        query.Clear();
        EXPECT_TRUE(query.AcceptCriteriaText(each.typed, each.column, 0));
        query.Toggle();
        EXPECT_EQ(report().Retrieve(), each.found) << ShrToUtf8(each.typed);
    }
}

} // namespace
