// What somebody hears who chooses with closed eyes.
#include "tests/rf/reader/reader.h"

namespace {

const char* const kCodes = R"(values="One~t1/Two~t2/Three~t3/")";

TEST(Choosing, EachEntryIsToldAsSoonAsItIsReached) {
    ReadForm form(formOf({{"a", "char(1)", "ddlb.limit=0", kCodes}, {"b", "char(1)", "ddlb.limit=0", kCodes}},
                         R"(data("1", null,))"));
    const auto hears = [&](const char* keys, const char* expected) {
        form.press(keys);
        EXPECT_EQ(form.news().at(0), expected) << keys; // before what becomes of the item
    };
    hears("F4", "focus One=");
    EXPECT_EQ(form.root->focusChild()->text(QAccessible::Description), QStringLiteral("Open"));
    hears("Down", "focus Two=");
    EXPECT_TRUE(form.root->focusChild()->text(QAccessible::Description).isEmpty());
    hears("Return", "focus a=Two");
    hears("Down", "focus Three="); // closed
    hears("Tab", "focus b=");
    hears("F4", "b: Open"); // nothing is chosen yet
    hears("Down", "focus One=");
}

TEST(Choosing, ASpinFieldTellsWhatItHasComeTo) {
    ReadForm form(formOf({{"a", "long", R"(editmask.mask="#0" editmask.spin=yes editmask.spinrange="1~~9")"},
                          {"b", "date", R"(editmask.mask="yyyy-mm-dd" editmask.spin=yes)"},
                          {"c", "char(1)", "editmask.mask=\"x\" editmask.spin=yes editmask.codetable=yes", kCodes}},
                         R"(data(7, 2026-02-28, "1",))"));
    EXPECT_EQ(form[0]->role(), QAccessible::SpinBox);
    for (const char* heard : {"a is 8", "b is 2027-02-28", "c is Two"}) {
        form.press("Up");
        EXPECT_THAT(form.news(), Contains(heard));
        form.press("Tab");
    }
    form[0]->valueInterface()->setCurrentValue(3);
    form.wait();
    EXPECT_EQ(valueOf(form[0]), "3");
}

TEST(Choosing, ARadioButtonSaysWhatItChooses) {
    for (const auto& [own, name, description] :
         {std::tuple("", "One", "a"), {"accessiblename=\"Way\"", "Way", "One"}}) {
        ReadForm form(
            formOf({{"a", "char(1)", std::string("radiobuttons.columns=3 ") + own, kCodes}}, R"(data("1",))"));
        EXPECT_EQ(nameOf(form[0]), name);
        EXPECT_EQ(form[0]->text(QAccessible::Description).toStdString(), description);
    }
}

TEST(Choosing, ABoxWithoutACriterionIsNeitherOnNorOff) {
    std::u16string definition =
        formOf({{"a", "char(1)", R"(checkbox.text="Box" checkbox.on="Y" checkbox.off="N")"}}, R"(data("Y",))");
    ReadForm form(definition.insert(definition.find(u") column(band"), u"retrieve=\"SELECT a FROM t\""));
    ASSERT_EQ(form.modify(u"rowframe.querymode=yes"), "");
    EXPECT_TRUE(form[0]->state().checkStateMixed);
    form.act(form[0]);
    EXPECT_TRUE(form[0]->state().checked && !form[0]->state().checkStateMixed);
}

} // namespace
