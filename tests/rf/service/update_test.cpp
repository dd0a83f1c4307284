#include "rf/engine/report/rowframe.h"
#include "rf/engine/rows/store/items.h"
#include "tests/rf/service/service.h"

#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

std::string method(const std::string& verb, const std::string& name, const std::string& arguments) {
    return verb + ".type=WS " + verb + ".webservice=" + clause(name) + " " + verb + ".arguments=(" + arguments + ") ";
}
std::string inserts() {
    return method(
        "insert", "add",
        R"(("name", COLUMN=("name", NEW, IN)), ("price", COMPUTE=("gross")), ("id", COLUMN=("id", NEW, OUT)))");
}
std::string updates() {
    return method(
        "update", "change",
        R"(("id", COLUMN=("id", ORIG, IN)), ("name", COLUMN=("name", NEW, INOUT)), ("before", COLUMN=("name", ORIG, IN)))");
}
std::string deletes() {
    return method("delete", "remove", R"(("id", COLUMN=("id", ORIG, IN)), ("reason", EXPRESSION=("'no ' + name")))");
}

class Shop : public ServiceReport {
public:
    explicit Shop(const std::string& methods)
        : ServiceReport(
              "long id, char(20) name, decimal(2) price", clause("items"), methods,
              R"(compute(band=detail name=gross expression="price * 2" format="$0" x="0" y="0" width="9" height="9"))") {
        EXPECT_EQ(retrieve(), 4);
        SoapServer::get().calls();
    }
    void rename(int row, const char16_t* name) const { rfSetItemString(window, row, 2, name); }
    int changed() const { return rfTableModifiedCount(*instance->columns) + rfRowCount(window, RF_DELETED); }
};

TEST(ServiceUpdate, DeletesInsertsAndUpdates) {
    Shop shop(inserts() + updates() + deletes());
    shop.rename(2, u"jug");
    shop.rename(4, nullptr);
    shop.instance->report->DeleteRow(3, RF_PRIMARY);
    const int row = shop.instance->report->InsertRow(0, RF_PRIMARY);
    shop.rename(row, u"<new>");
    shop.instance->columns->primary.SetItem(row - 1, 3, RFValueView::ofNumber(1.25));
    rfSetFilter(shop.window, u"isNull(id) or id <> 4");
    std::vector<int64_t> counts;
    shop.during = [&](int event, const int64_t* told) {
        if (event == RF_UPDATE_END)
            counts.assign(told, told + 3);
    };
    EXPECT_EQ(rfUpdate(shop.window), 0) << shop.message();
    EXPECT_EQ(SoapServer::get().calls(), "remove 3 no Cup|change 2 None>jug|add <new> 2.5|change 4 Pot>None");
    EXPECT_EQ(counts, (std::vector<int64_t>{1, 2, 1}));
    EXPECT_EQ(shop.table(), "1,Zoë <&> 東京,12.5;2,JUG,0.05;100,<new>,1.25");
    EXPECT_EQ(shop.changed(), 0);
}

TEST(ServiceUpdate, AfterAFailureOnlyTheRestIsSent) {
    Shop shop(updates() + deletes());
    shop.instance->report->DeleteRow(1, RF_PRIMARY);
    shop.rename(1, u"a");
    shop.rename(2, u"bad");
    shop.rename(3, u"c");
    EXPECT_EQ(rfUpdate(shop.window), RF_SERVICE_FAILED);
    EXPECT_EQ(shop.failed, "Update 2 Primary change");
    EXPECT_EQ(shop.error, "No such name: « bad »");
    EXPECT_THAT(shop.message(), HasSubstr("Operation: Update\r\nRow: 2\r\nBuffer: Primary\r\nWS Info: http://"));
    EXPECT_EQ(size_t(rfGetDBErrorLength(shop.window)), ShrFromUtf8(shop.message()).size());
    EXPECT_THAT(shop.heard, Not(Contains(RF_UPDATE_END)));
    EXPECT_EQ(shop.item(2, 2), "bad");
    SoapServer::get().calls();

    shop.rename(2, u"b");
    EXPECT_EQ(rfUpdate(shop.window), 0);
    EXPECT_EQ(SoapServer::get().calls(), "change 3 Cup>b|change 4 Pot>c");
}

TEST(ServiceUpdate, AChangeIsSentAgainOnlyWhenTheServerAsks) {
    const SoapServer& server = SoapServer::get();
    Shop shop(updates());
    shop.rename(3, u"hang up");
    EXPECT_EQ(rfUpdate(shop.window), RF_SERVICE_FAILED);
    EXPECT_THAT(shop.error, HasSubstr("may have made the change"));
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_UNCERTAIN);
    EXPECT_EQ(server.calls(), "unanswered");

    shop.connect({.endpoint = ShrFromUtf8(server.address("redirect?" + server.address("digest"))).c_str(),
                  .user = u"ann",
                  .password = u"secret",
                  .authentication = u"digest"});
    shop.rename(3, u"mug");
    EXPECT_EQ(rfUpdate(shop.window), 0) << shop.error;
    EXPECT_EQ(server.calls(), "change 3 Cup>mug");
}

TEST(ServiceUpdate, RowsWithoutAMethodStayUnsaved) {
    Shop shop(updates());
    shop.rename(3, u"mug");
    shop.instance->report->DeleteRow(4, RF_PRIMARY);
    shop.rename(shop.instance->report->InsertRow(0, RF_PRIMARY), u"new");
    EXPECT_EQ(rfUpdate(shop.window), 0);
    EXPECT_EQ(SoapServer::get().calls(), "change 3 Cup>mug");
    EXPECT_EQ(shop.changed(), 2);
}

TEST(ServiceUpdate, AWrongArgumentFailsTheRowBeforeTheCall) {
    for (const char* arguments : {R"(("nothing", COLUMN=("id", NEW, IN)))", R"(("id", COLUMN=("name", NEW, IN)))",
                                  R"(("id", COLUMN=("id", NEW, INOUT)))", R"(("name", COMPUTE=("missing")))"}) {
        Shop shop(method("update", "change", arguments));
        shop.rename(3, u"mug");
        EXPECT_EQ(rfUpdate(shop.window), RF_SERVICE_FAILED) << arguments;
        EXPECT_EQ(SoapServer::get().calls(), "");
        EXPECT_EQ(shop.changed(), 1);
    }
}

TEST(ServiceUpdate, TheHostMayEndTheReportWhenItHearsOfAFailure) {
    Shop shop(updates());
    shop.rename(3, u"bad");
    shop.during = [&](int event, const int64_t*) { event == RF_WEB_SERVICE_ERROR&& rfFree(shop.instance); };
    EXPECT_LT(rfUpdate(shop.window), 0);
}

} // namespace
