// One text means one value, wherever it comes from and wherever the program runs.
#include "rf/api/items.h"
#include "rf/data/database/retrieve/arguments.h"
#include "rf/engine/rows/operations/initial_values.h"
#include "runtime/log.h"
#include "runtime/settings.h"
#include "tests/rf/files/saved_report.h"

namespace {

// Counts the warnings that are logged, so a test can tell from the count before and after a
// reading whether it was told of a doubt.
struct Warnings final : ShrLogAppender {
    void write(const ShrLogRecord& record) override { count += record.severity == ShrLogSeverity::warning; }
    int count = 0;
};

// The second static adds the appender on the first call and not again, so one warning raises the
// count by one. Both branches of the return give the same object; the condition only makes use of
// isHeard.
Warnings& warnings() {
    static Warnings all;
    static const bool isHeard = (ShrAddLogAppender(all), true);
    return isHeard ? all : all;
}

enum class Kind : uint8_t { amount, day };

// Three decimals are enough for the finest amounts of the cases, -0.125 and 31.500. An argument
// does not get its type from here: asArgument declares it as number.
std::u16string typeOf(Kind kind) {
    return kind == Kind::amount ? u"decimal(3)" : u"date";
}

// A missing value and a null both become "refused", so a way that leaves a null behind compares
// equal to one that gives nothing back.
std::string textOf(const std::optional<RFValue>& value) {
    return !value || value->isNull() ? "refused" : ShrToUtf8(value->view().asText());
}

// The definition declares one argument, and {&given, 1} hands over one text for it. Without a list
// there is no first value to look at, so an empty optional goes to textOf.
std::string asArgument(Kind kind, const std::u16string& text) {
    const std::u16string type = kind == Kind::amount ? u"number" : u"date";
    const SavedReport report(
        u"release 25; table(column=(type=long name=v dbname=\"v\") retrieve=\"select :a\" arguments=((\"a\", " + type +
        u")))");
    const std::optional<std::u16string> given = text;
    const auto read = rfInstanceArgumentsFromTexts(*report.instance, RFArgumentTexts::passed, {&given, 1});
    return textOf(read ? std::optional((*read)[0].values[0]) : std::nullopt);
}

// The row starts with a null. If the text is not stored, that null is still there and is given as
// "refused".
std::string asItem(Kind kind, const std::u16string& text) {
    SavedReport report(tableOf(typeOf(kind) + u" v"));
    report.add({nullptr});
    rfReportSetItemFromText(*report.instance->report, {RF_PRIMARY, 1, 1}, text.c_str());
    return textOf(RFValue(report.instance->columns->primary.item(0, 1)));
}

// The text goes into the definition as it stands, so a case must not hold a double quote, which
// would end the initial value early.
std::string asFirstValue(Kind kind, const std::u16string& text) {
    const SavedReport report(tableOf(typeOf(kind) + u" v initial=\"" + text + u"\""));
    rfTableAppendInitialRow(*report.instance->columns, RFBufferKind::primary, RFEmptyInitial::isText);
    return textOf(RFValue(report.instance->columns->primary.item(0, 1)));
}

// The text stands in single quotes inside a call in double quotes, so a case must hold neither.
// For an amount isnumber is asked first, and a text that is no number gives an empty string, which
// is returned as "refused".
std::string inExpression(Kind kind, const std::u16string& text) {
    const SavedReport report(tableOf(u"long v"));
    const std::u16string call = kind == Kind::amount
                                    ? u"if(isnumber('" + text + u"'), string(dec('" + text + u"')), '')"
                                    : u"string(date('" + text + u"'), 'yyyy-mm-dd')";
    std::string value = report.describe((u"evaluate(\"" + call + u"\", 0)").c_str());
    const size_t point = value.find_first_not_of("-0123456789"); // it is written as the region does
    if (kind == Kind::amount && point != value.npos)
        value.replace(point, value.find_first_of("0123456789", point) - point, ".");
    return value.empty() ? "refused" : value;
}

// The buffer is read only if the import answers exactly one row, as otherwise there may be no item
// to read.
std::string inFile(Kind kind, const std::u16string& text, const std::string& name, const std::string& before,
                   const std::string& behind) {
    const Folder folder;
    const SavedReport report(tableOf(typeOf(kind) + u" v"));
    const std::u16string file = folder.write(name, before + ShrToUtf8(text) + behind);
    return rfImportByName(report.window, file.c_str(), 1) == 1
               ? textOf(RFValue(report.instance->columns->primary.item(0, 1)))
               : "refused";
}

// The quotes keep a text such as "1,234.50" in one field. The first line names the column.
std::string inCsv(Kind kind, const std::u16string& text) {
    return inFile(kind, text, "t.csv", "v\n\"", "\"\n");
}

// The text is not escaped, so a case must hold no double quote or backslash. "1234.5" gives [{"v":
// "1234.5"}].
std::string inJson(Kind kind, const std::u16string& text) {
    return inFile(kind, text, "t.json", R"([{"v": ")", "\"}]");
}

constexpr std::pair<const char*, std::string (*)(Kind, const std::u16string&)> kWays[] = {
    {"argument", asArgument},     {"item", asItem}, {"first value", asFirstValue},
    {"expression", inExpression}, {"CSV", inCsv},   {"JSON", inJson},
};

// The regions disagree on purpose: point and comma change places, and "5/3/2026" is 3 May by
// m/d/yyyy but 5 March by d/m/yyyy. A reading that silently followed the region would differ
// between them.
constexpr const char16_t* kRegions[] = {
    u"",
    u"[intl]\nsDecimal=.\nsThousand=,\nsShortDate=m/d/yyyy\nsCurrency=$",
    u"[intl]\nsDecimal=,\nsThousand=.\nsShortDate=dd.mm.yyyy\nsCurrency=\u20AC",
    u"[intl]\nsDecimal=.\nsThousand=\u2019\nsShortDate=dd.mm.yyyy\nsCurrency=CHF",
    u"[intl]\nsDecimal=\u066B\nsThousand=\u066C\nsShortDate=d/m/yyyy",
    u"[intl]\nsDecimal=.\nsThousand=,\nsShortDate=yyyy/mm/dd\nsCurrency=\u00A5",
};

TEST(Readings, ATextMeansTheSameEverywhereOrIsRefusedOrTold) {
    // "31.500" has to be 31.5 even where the point parts thousands, while "1,250" may be 1250 or
    // 1.25 and so has no expected value.
    constexpr struct {
        Kind kind;
        const char16_t* text;
        const char* value; // null: it can mean two things
    } cases[] = {
        {Kind::amount, u"1234.5", "1234.5"},
        {Kind::amount, u"-0.125", "-0.125"},
        {Kind::amount, u"1,234.50", "1234.5"},
        {Kind::amount, u"1.234,50", "1234.5"},
        {Kind::amount, u"1 234,50", "1234.5"},
        {Kind::amount, u"1\u2019234.50", "1234.5"},
        {Kind::amount, u"1.234,50 \u20AC", "1234.5"},
        {Kind::amount, u"25,00 EUR", "25"},
        {Kind::amount, u"$25.00", "25"},
        {Kind::amount, u"1 250,50 z\u0142", "1250.5"},
        {Kind::amount, u"Fr. 12.50", "12.5"},
        {Kind::amount, u"US$.50", "0.5"},
        {Kind::amount, u"Rs.500", "500"},
        {Kind::amount, u"INR.500", "refused"},
        {Kind::amount, u"kr.-30", "-30"},
        {Kind::amount, u"19,-", "19"},
        {Kind::amount, u"12,34,567", "1234567"},
        {Kind::amount, u"31.500", "31.5"},
        {Kind::amount, u"1,250", nullptr},
        {Kind::amount, u"1.2.3", "refused"},
        {Kind::amount, u"12 monkeys", "refused"},
        {Kind::day, u"2026-03-05", "2026-03-05"},
        {Kind::day, u"20260305", "2026-03-05"},
        {Kind::day, u"5.3.2026", "2026-03-05"},
        {Kind::day, u"5 March 2026", "2026-03-05"},
        {Kind::day, u"2026\u5E743\u67085\u65E5", "2026-03-05"},
        {Kind::day, u"31/03/2026", "2026-03-31"},
        {Kind::day, u"5/3/2026", nullptr},
        {Kind::day, u"30.2.2026", "refused"},
    };
    for (const auto& [kind, text, expected] : cases)
        for (const char16_t* const region : kRegions)
            for (const auto& [way, read] : kWays) {
                const ShrSettingsOverride user{std::u16string_view(region)};
                // Taken after the region is set and just before the reading, so only warnings from
                // here on count as told.
                const int before = warnings().count;
                const std::string value = read(kind, text);
                const bool isTold = warnings().count > before;
                // A way may refuse a text that another way reads; what fails is a value that is
                // given without a warning and is not the expected one. With a null as expected
                // value, only a refusal or a warning passes.
                EXPECT_TRUE(value == "refused" || isTold || (expected && value == expected))
                    << ShrToUtf8(text) << " as " << way << " is " << value << " in " << ShrToUtf8(region);
            }
}

// "12.500" of a program means the same in every country. A person may mean more by it where points part thousands.
TEST(Readings, ArgumentsMeanWhatTheirWriterMeans) {
    const ShrSettingsOverride german(u"[intl]\nsDecimal=,\nsThousand=.");
    const SavedReport report(u"release 25; table(column=(type=long name=v dbname=\"v\") retrieve=\"select :a\" "
                             u"arguments=((\"a\", decimal)))");
    const auto read = [&](std::u16string text, RFArgumentTexts writer) {
        const std::optional<std::u16string> given = std::move(text);
        const auto list = rfInstanceArgumentsFromTexts(*report.instance, writer, {&given, 1});
        return list ? ShrToUtf8((*list)[0].values[0].view().asText()) : "refused";
    };
    // In this region "12.500" could also be 12500, so it is refused when written and 12.5 when
    // passed. "12.50" has two digits behind the point, which cannot be a group of thousands, so
    // both agree. "ja" is an answer only when written.
    for (const auto& [text, passed, written] :
         {std::tuple(u"12.500", "12.5", "refused"), std::tuple(u"12.50", "12.5", "12.5"),
          std::tuple(u"1.234,5", "1234.5", "1234.5"), std::tuple(u"ja", "refused", "1")}) {
        EXPECT_EQ(read(text, RFArgumentTexts::passed), passed);
        EXPECT_EQ(read(text, RFArgumentTexts::written), written);
    }
}

} // namespace
