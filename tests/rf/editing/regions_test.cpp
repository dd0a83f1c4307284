// What a region shows can be typed as it stands there, into fields and masks alike, and is the same value again.
#include "rf/engine/report/instance.h"
#include "tests/rf/editing/form.h"

namespace {

// Shows dates, times and numbers in the manner of many regions, types each shown text into another
// row and expects the same value there. The table of kinds becomes a form of two rows: the first
// holds the values to be shown, the second holds different ones that the typing must replace. For
// each region the test builds a new form, sets the region and walks through the columns from left
// to right, taking the text from row 1 and entering it in row 2.
struct Kind {
    const char *name, *type, *value, *other, *mask, *editFormat = nullptr;
};
// A kind with a null mask gets no masked column, and an editFormat applies only to the plain
// field. In each entry other differs from value, so a field that ignored the typing would be
// noticed.
constexpr Kind kKinds[] = {
    {"day", "date", "1926-03-05", "2020-10-11", "[date]"},
    {"moment", "datetime", "2026-03-05 14:30:05", "2020-10-11 00:00:00", nullptr},
    {"clock", "time", "14:30:05", "01:02:03", "[time]"},
    {"night", "time", "00:15:00", "01:02:03", "[time]"},
    {"price", "decimal(2)", "1234567.5", "1", "#,##0.00"},
    {"debt", "decimal(2)", "-12.25", "1", "#,##0.00"},
    {"weight", "number", "0.125", "1", "#,##0.000"},
    {"dollars", "decimal(2)", "-1234.5", "1", nullptr, "$#,##0.00"},
    {"tons", "number", "1234.5", "1", nullptr, "#,##0.0 t"},
    {"may", "date", "2026-05-10", "2020-10-11", nullptr, "d mmm yyyy"},
    {"november", "date", "2026-11-10", "2020-10-11", nullptr, "mmmm d, yyyy"},
};

constexpr const char16_t* kRegions[] = {u"en_US", u"en_GB", u"en_IN", u"hi_IN", u"de_DE", u"de_CH", u"fr_FR", u"fr_CA",
                                        u"fr_CH", u"es_ES", u"es_MX", u"it_IT", u"pt_BR", u"nl_NL", u"sv_SE", u"da_DK",
                                        u"fi_FI", u"lt_LT", u"pl_PL", u"cs_CZ", u"hu_HU", u"hr_HR", u"bg_BG", u"el_GR",
                                        u"uk_UA", u"ru_RU", u"tr_TR", u"ar_EG", u"ar_SA", u"fa_IR", u"he_IL", u"th_TH",
                                        u"vi_VN", u"id_ID", u"ja_JP", u"ko_KR", u"zh_CN", u"zh_TW"};

// In the second row, each item once by a field and once by a mask.
std::u16string definition() {
    std::vector<FormColumn> columns;
    std::string values, others;
    for (const Kind& kind : kKinds) {
        // One kind gives up to two columns, such as day and day_masked, and adds its value once
        // for each so that the data stays in step with the columns.
        for (const bool isMasked : {false, true}) {
            if (isMasked && !kind.mask)
                continue;
            const std::string name = kind.name + std::string(isMasked ? "_masked" : "");
            columns.push_back({name, kind.type,
                               isMasked          ? std::string("editmask.mask=\"") + kind.mask + "\""
                               : kind.editFormat ? std::string("edit.format=\"") + kind.editFormat + "\""
                                                 : std::string()});
            values += kind.value + std::string(", ");
            others += kind.other + std::string(", ");
        }
    }
    return formOf(columns, "data(" + values + others + ")");
}

} // namespace

TEST(Regions, TakeTheirOwnTextsBack) {
    for (const char16_t* region : kRegions) {
        Form form(definition());
        form.instance->formats.setRegion(ShrRegion::named(region));
        form.press("Down");
        // Describing a column past the last one gives "!", which ends the loop.
        for (int16_t column = 1; form.describe((u"#" + ShrIntegerText(column) + u".name").c_str()) != "!"; ++column) {
            const std::string name = form.describe((u"#" + ShrIntegerText(column) + u".name").c_str());
            std::string shown = form.describe(ShrFromUtf8("evaluate(\"string(" + name + ")\", 1)").c_str());
            // A field with an edit format shows a text of its own while edited, so that text is
            // read from the editor in row 1 and not from string().
            if (form.describe(ShrFromUtf8(name + ".edit.format").c_str()) != "?") {
                form.press("Up");
                shown = form.edited();
                form.press("Down");
            }
            // The tab ends the entry and moves to the next column, which keeps the cursor in step
            // with the loop.
            form.type(ShrFromUtf8(shown) + u"\t");
            EXPECT_EQ(form.item(2, column), form.item(1, column)) << ShrToUtf8(region) << " " << name << ": " << shown;
            // A failure stays set for the whole test, so later regions stop after their first
            // column too.
            if (::testing::Test::HasFailure())
                break;
        }
    }
}
