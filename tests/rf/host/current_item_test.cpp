// The current item, and texts that are typed into it.
#include "tests/rf/host/hosted_report.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr char16_t kStaff[] = uR"rf(release 25;
table(column=(type=char(5) name=name dbname="name")
  column=(type=long name=age dbname="age" validation="dec(gettext()) < 120")
  column=(type=decimal(2) name=pay dbname="pay" validation="dec(gettext()) >= 0" validationmsg="No	'Not ' + gettext()")
  column=(type=date name=born dbname="born")
  column=(type=char(1) name=shift dbname="shift" values="Day	d/Night	n/"))
detail(height=80)
column(band=detail id=1 name=who x="0" y="0" width="300" height="70" tabsequence=20 edit.required=yes edit.nilisnull=yes)
column(band=detail id=2 x="0" y="0" width="300" height="70" tabsequence=10 protect="0	if(name = 'Cy', 1, 0)")
column(band=detail id=3 x="0" y="0" width="300" height="70" tabsequence=30)
column(band=detail id=4 x="0" y="0" width="300" height="70" tabsequence=40)
column(band=detail id=5 x="0" y="0" width="300" height="70" tabsequence=50 edit.codetable=yes edit.validatecode=yes)
data("Ann", 30, 1.5, null, "d", "Bob", 40, 2.5, null, "d", "Cy", 50, 3.5, null, "d"))rf";

enum Column : int16_t { kName = 1, kAge, kPay, kBorn, kShift };

struct CurrentItem : testing::Test {
    void type(int row, int16_t column, const char16_t* text) {
        ASSERT_EQ(rfSetCurrentRowCol(window, row, column), 0);
        ASSERT_EQ(rfSetCurrentText(window, text), 0);
        staff.heard.clear();
    }
    std::string text() const {
        std::u16string text(size_t(rfGetCurrentTextLength(window)) + 1, u'?');
        rfGetCurrentText(window, text.data(), int16_t(text.size()));
        return ShrToUtf8(text.c_str());
    }
    int64_t accept() const { return staff.send(RFM_ACCEPTTEXT); }

    HostedReport staff{kStaff};
    const RFWindow window = staff.window;
};

TEST_F(CurrentItem, BeginsAtTheFirstStopAndPassesOverProtectedItems) {
    EXPECT_EQ(staff.currentRow(), 1);
    EXPECT_EQ(staff.currentColumn(), kAge);
    EXPECT_EQ(rfSetCurrentRowCol(window, 1, 0), 0);
    EXPECT_THAT(staff.heard, IsEmpty());

    staff.during = [](int event, const int64_t* arguments) {
        if (event == RF_ITEM_FOCUS_CHANGED) {
            EXPECT_EQ(std::u16string(objectArgument(arguments[1]).name), u"who");
        }
    };
    EXPECT_EQ(rfSetCurrentRowCol(window, 3, kAge), 0);
    EXPECT_EQ(staff.currentColumn(), kName);
    EXPECT_THAT(staff.heard, ElementsAre(RF_ROW_FOCUS_CHANGING, RF_ROW_FOCUS_CHANGED, RF_ITEM_FOCUS_CHANGED));
}

TEST_F(CurrentItem, AHostSaysWhyItRefusesAValue) {
    EXPECT_EQ(rfRefuseItem(window, u"Nothing is changing."), RF_FAILED);
    type(1, kAge, u"90");
    staff.during = [&](int event, const int64_t*) {
        if (event == RF_ITEM_CHANGING) {
            EXPECT_EQ(rfRefuseItem(window, u"Nobody here is that old."), 0);
            rfSetRC(window, 0, nullptr); // as hosts do that answer each event
        }
    };
    EXPECT_EQ(accept(), RF_FAILED);
    EXPECT_EQ(rfGetFailureKind(), RF_FAILURE_RULE);
    EXPECT_EQ(staff.message(), "Nobody here is that old.");
    staff.during = nullptr;
    staff.answers[RF_ITEM_CHANGING] = 1;
    EXPECT_EQ(accept(), RF_FAILED);
    EXPECT_EQ(staff.message(), "Item '90' does not pass the validation test.");
}

TEST_F(CurrentItem, LeavesAColumnThatLeavesTheTabOrder) {
    EXPECT_EQ(staff.send(RFM_SETTABORDER, kAge, 0), 10);
    EXPECT_EQ(staff.currentColumn(), kName);
    EXPECT_EQ(rfSetCurrentRowCol(window, 1, kAge), RF_WRONG_TYPE);
    EXPECT_EQ(staff.send(RFM_SETTABORDER, kAge, 20), 0);
}

TEST_F(CurrentItem, TheHostHearsWhenTheLastRowGoes) {
    std::vector<int64_t> rows;
    staff.during = [&](int event, const int64_t* arguments) {
        if (event == RF_ROW_FOCUS_CHANGED)
            rows.push_back(arguments[0]);
    };
    rfInsertRow(window, 1);
    rfRowsDiscard(window, 1, 99, RF_PRIMARY);
    EXPECT_EQ(rfSetCurrentText(window, u"x"), RF_NO_CURRENT);
    rfInsertRow(window, 0);
    EXPECT_THAT(rows, ElementsAre(0, 1)) << "a record that has another one above it stays the current one";
}

TEST_F(CurrentItem, TextsBecomeValuesOrAreRefused) {
    const struct {
        int16_t column;
        const char16_t* typed;
        const char* stored; // none: refused
        const char* message = "";
    } cases[] = {
        {kName, u"Alice", "Alice"},
        {kName, u"Alicia", nullptr, "Item 'Alicia' does not pass the validation test."},
        {kName, u"", nullptr, "Value required for this item."},
        {kAge, u"31.00", "31"},
        {kAge, u"130", nullptr, "Item '130' does not pass the validation test."},
        {kAge, u"-3000000000", nullptr, "Item '-3000000000' does not pass the validation test."},
        {kPay, u"7.255", "7.26"},
        {kPay, u"-1", nullptr, "Not -1"},
        {kBorn, u"soon", nullptr, "Item 'soon' does not pass the validation test."},
        {kShift, u"Night", "n"},
        {kShift, u"x", nullptr, "Item 'x' does not pass the validation test."},
        {kShift, u"NULL!", "null"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(ShrToUtf8(one.typed));
        const std::string before = staff.item(1, one.column);
        type(1, one.column, one.typed);
        EXPECT_EQ(staff.item(1, one.column), before);
        EXPECT_EQ(accept(), one.stored ? 1 : RF_FAILED);
        EXPECT_EQ(staff.item(1, one.column), one.stored ? one.stored : before);
        EXPECT_THAT(staff.heard, ElementsAre(one.stored ? RF_ITEM_CHANGING : RF_ITEM_REFUSED));
        if (!one.stored) {
            EXPECT_EQ(staff.message(), one.message);
            EXPECT_EQ(text(), ShrToUtf8(one.typed)) << "stays for another try";
        }
        staff.send(RFM_RESETEDITTEXT);
    }
}

TEST_F(CurrentItem, TheHostHasTheLastWord) {
    const struct {
        const char16_t* typed;
        int changing, refused;
        int accepted;
        const char *stored, *text;
    } cases[] = {
        {u"31", 1, 1, RF_FAILED, "30", "31"}, {u"31", 1, 3, 1, "30", "30"},    {u"31", 2, 0, 1, "30", "30"},
        {u"130", 0, 3, 1, "30", "30"},        {u"130", 0, 2, 1, "130", "130"}, {u"old", 0, 2, RF_FAILED, "130", "old"},
    };
    for (const auto& one : cases) {
        staff.answers = {{RF_ITEM_CHANGING, one.changing}, {RF_ITEM_REFUSED, one.refused}};
        type(1, kAge, one.typed);
        EXPECT_EQ(accept(), one.accepted);
        EXPECT_EQ(staff.item(1, kAge), one.stored);
        EXPECT_EQ(text(), one.text);
    }
    EXPECT_EQ(staff.message(), "Item '31' does not pass the validation test.") << "refused, and told by the host";
}

TEST_F(CurrentItem, TheSameValueIsNoChange) {
    type(2, kPay, u"2.50");
    EXPECT_EQ(accept(), 1);
    EXPECT_THAT(staff.heard, IsEmpty());
    EXPECT_EQ(rfGetItemStatus(window, 2, 0, RF_PRIMARY), RF_NOT_MODIFIED);
}

TEST_F(CurrentItem, AnEmptyRequiredItemIsRefusedWithoutTyping) {
    rfSetCurrentRowCol(window, 1, kName);
    rfSetItemString(window, 1, kName, nullptr);
    std::string told;
    staff.during = [&](int, const int64_t* arguments) { told = textArgument(arguments[2]); };
    EXPECT_EQ(accept(), RF_FAILED);
    EXPECT_EQ(told, "null!");
    char16_t buffer[4];
    EXPECT_EQ(rfGetCurrentText(window, buffer, 4), RF_NULL);
}

TEST_F(CurrentItem, ATextIsAcceptedBeforeItsRowMoves) {
    type(2, kName, u"Zoe");
    EXPECT_EQ(rfSetSort(window, u"name d"), 1);
    EXPECT_EQ(staff.rows(), "Zoe Cy Ann");

    type(1, kName, u"far too long");
    EXPECT_EQ(rfSetCurrentRowCol(window, 2, 0), RF_FAILED);
    EXPECT_EQ(rfSetSort(window, u"name a"), RF_FAILED);
    EXPECT_EQ(rfSetFilter(window, u"age > 99"), RF_FAILED);
    EXPECT_EQ(rfRowsMove(window, 1, 1, RF_PRIMARY, window, 9, RF_PRIMARY, RF_MOVE), RF_UNKNOWN);
    EXPECT_EQ(staff.rows(), "Zoe Cy Ann");
}

TEST_F(CurrentItem, ATextNeverLandsInAnotherRow) {
    type(2, kName, u"Zoe");
    rfDeleteRow(window, 2);
    EXPECT_EQ(accept(), 1);
    EXPECT_EQ(staff.rows(), "Ann Cy");

    type(1, kName, u"Zoe");
    staff.during = [&](int event, const int64_t*) {
        if (event == RF_ITEM_CHANGING)
            rfInsertRow(window, 1);
    };
    EXPECT_EQ(accept(), 1);
    EXPECT_EQ(staff.rows(), "null Zoe Cy");
}

TEST_F(CurrentItem, ANewValueTakesThePlaceOfWhatWasTyped) {
    type(1, kName, u"Zoe");
    rfSetItemString(window, 1, kName, u"Eve");
    EXPECT_EQ(text(), "Eve");
}

} // namespace
