// Sales in a database, and crosstabs of them as hosts make them.
#pragma once

#include "include/rowframe/crosstabs.h"
#include "rf/engine/objects/kinds/text.h"
#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/rowframe.h"
#include "tests/rf/editing/form.h"
#include "tests/support/test_database.h"

// Puts seven sales into a test database, has crosstabs made of a report about them, and reads the
// results back as short texts. Lists goes into sourceReport, which Sales hosts and retrieves
// before it asks for the crosstab, and takeMade keeps nothing but the syntax of the window that
// was made. A test then hosts that syntax, retrieves again, and compares what cellsOf and
// headingsOf tell of it.
inline constexpr std::u16string_view kSales =
    uR"(create table sales (region varchar(20), city varchar(20), yr integer, q integer, sold date, price numeric(8,2), n integer);
        insert into sales values
          ('North', 'Oslo', 2023, 1, '2023-01-05', 1.25, 1), ('North', 'Oslo', 2023, 1, '2023-01-05', 2.5, 2),
          ('North', 'Bodo', 2023, 2, '2023-04-01', 1.25, 4), ('South', 'Rome', 2024, 1, '2024-02-01', 2.5, 8),
          ('South', 'Bari', 2023, 2, '2023-04-01', 7, 16),   ('North', 'Oslo', 2024, 3, '2024-07-09', 7, 32),
          (null, 'Nowhere', 2024, 1, null, null, 64))";

struct Lists {
    // The n of the seven rows are 1, 2, 4 and so on up to 64, so a sum tells which rows went into
    // it: North in 2023 gives 1 + 2 + 4 = 7, and South gives 8 in 2024 and 16 in 2023.
    std::string rows = "region", columns = "yr", values = "sum(n for crosstab)";
};

inline std::u16string sourceReport(const Lists& lists) {
    std::u16string text = formOf({{"region"},
                                  {"city"},
                                  {"yr", "long"},
                                  {"q", "long"},
                                  {"sold", "date"},
                                  {"price", "decimal(2)"},
                                  {"n", "long", "format=\"0.0\""}},
                                 "crosstab(band=foreground rows=\"" + lists.rows + "\" columns=\"" + lists.columns +
                                     "\" values=\"" + lists.values + "\")");
    // The six characters of "table(" are skipped, so that the retrieve stands inside the
    // parenthesis, before the first column.
    return text.insert(text.find(u"table(") + 6, u"retrieve=\"select * from sales\" ");
}

inline std::u16string syntaxOf(RFWindow window) {
    // The text is copied before it is given back to the window. A null counts as an empty syntax.
    char16_t* const text = rfDescribe(window, u"rowframe.syntax");
    const std::u16string copy = text ? text : u"";
    rfStgFree(window, text);
    return copy;
}

// Its definition; the crosstab is gone afterwards.
inline std::u16string takeMade(RFWindow window) {
    // The syntax has to be read first, because there is no window left to ask afterwards.
    const std::u16string syntax = syntaxOf(window);
    rfDestroyWindow(window);
    return syntax;
}

inline std::string evaluated(const HostedReport& host, const std::string& expression, int row = 1) {
    return host.describe(ShrFromUtf8("evaluate('" + expression + "', " + std::to_string(row) + ")").c_str());
}

// "North|3||3\n", with subtotals and totals.
inline std::string cellsOf(const HostedReport& host) {
    const std::vector<const RFDataGob*> heads = *host.instance->layout->shownGridColumns();
    std::string text;
    for (int row = 1; row <= rfRowCount(host.window, RF_PRIMARY); ++row)
        for (const RFDataGob* head : heads)
            text += evaluated(host, ShrToUtf8(head->name), row) + (head == heads.back() ? "\n" : "|");
    return text;
}

// The texts of a header from left to right, each with the number of columns under it if that is not 1: "2023*2|Total".
inline std::string headingsOf(const HostedReport& host, size_t header) {
    const std::vector<const RFDataGob*> heads = *host.instance->layout->shownGridColumns();
    std::map<int, std::string> texts;
    for (const auto& object : host.instance->report->headers.at(header)->objects) {
        const auto& text = dynamic_cast<const RFTextGob&>(*object);
        EXPECT_TRUE(text.text->isConstant());
        const auto span = std::ranges::count_if(heads, [&](const RFDataGob* head) {
            // A column stands under the text if it lies wholly between the text's left and right
            // edges as designed.
            return rfDesignedValue(head->x) >= rfDesignedValue(text.x) && head->designedRight() <= text.designedRight();
        });
        // The map is sorted by x, whatever the order of the objects. Texts that begin at the same
        // x are run together.
        texts[rfDesignedValue(text.x)] += ShrToUtf8(text.text->source) + (span == 1 ? "" : "*" + std::to_string(span));
    }
    std::string all;
    for (const auto& [x, text] : texts)
        all += (all.empty() ? "" : "|") + text;
    return all;
}

struct Sales {
    explicit Sales(TestDatabase& database) {
        database.run(kSales);
        transaction = database.connect();
    }

    int retrieve(const HostedReport& host) const {
        host.instance->report->SetTransaction(transaction.get());
        const int rows = rfRetrieve(host.window, nullptr, 0);
        // This happens also when the retrieve has failed, and its result is still what the caller
        // gets.
        ShrDbCommit(*transaction);
        return rows;
    }

    std::u16string crosstab(const Lists& lists, bool isDynamic = true) const {
        const HostedReport source(sourceReport(lists));
        retrieve(source);
        RFInstance* made = nullptr;
        // Both exports take the same arguments, and the source has its rows by now. The window
        // that they give is destroyed by takeMade.
        return takeMade((isDynamic ? rfCrosstabDefDynamic : rfCrosstabDef)(source.instance, &made));
    }

    std::unique_ptr<CVTransaction> transaction;
};

class Crosstab : public testing::Test {
protected:
    TestDatabase database{TestDatabaseKind::sqlite};
    Sales sales{database};
};
