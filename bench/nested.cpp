// 1,000 customers of 20 orders from SQLite to PDF as nested reports, beside the same rows as one grouped report. And
// one screen of a folded tree of 100,000 rows, beside one of 100.
#include "bench/ratio.h"
#include "runtime/text/text.h"

#include <rowframe.h>

#include <filesystem>
#include <fstream>
#include <sqlite3.h>
#include <string>
#include <unistd.h>
#include <vector>

namespace {

// Times a nested report against a grouped one over the same orders, and a paint of a tree over
// many rows against one over few. Folder puts an SQLite database into a temporary directory and
// opens windows on it, orders() and field() build the report definitions as text, and the
// benchmarks hand two closures to compareWithYardstick. A Folder has to outlive its windows, as
// its destructor deletes the database. Whoever calls open() owns the window and frees it through
// rfFree(rfGetProgram(window)).
struct Folder {
    Folder() {
        // path is declared last but has an initializer, so it is set before this body runs.
        std::filesystem::create_directory(path);
        sqlite3* database = nullptr;
        sqlite3_open((path / "orders.db").c_str(), &database);
        // n / 20 is integer division, so orders 0 to 19 belong to customer 0 and the 100,000
        // orders make 5,000 customers. The customers table keeps 0 to 999 of them. Without the
        // index, the select for one customer would scan all orders.
        sqlite3_exec(database, R"(
            CREATE TABLE orders (id INTEGER PRIMARY KEY, customer INTEGER, product TEXT, amount REAL);
            CREATE INDEX by_customer ON orders (customer);
            INSERT INTO orders WITH RECURSIVE c(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM c WHERE n < 99999)
                SELECT n, n / 20, 'Product ' || (n % 97), n * 0.25 FROM c;
            CREATE TABLE customers AS SELECT DISTINCT customer FROM orders WHERE customer < 1000)",
                     nullptr, nullptr, nullptr);
        sqlite3_close(database);
    }
    ~Folder() { std::filesystem::remove_all(path); }

    RFWindow open(const std::string& definition, uint32_t style = RF_DATA_STORE) const {
        RFInstance* instance = rfCompile(ShrFromUtf8(definition).c_str(), nullptr, nullptr);
        const std::u16string library = path.u16string();
        const char16_t* const libraries[] = {library.c_str()};
        rfSetLibrary(instance, libraries, 1);
        const RFWindow window = rfCreateWindow(nullptr, nullptr, style, 0, 0, 800, 600, 0, nullptr, nullptr, instance);
        rfSetDBvendor(window, u"SQLite");
        rfSetDBdatabase(window, (path / "orders.db").u16string().c_str());
        return window;
    }

    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("rowframe-bench-nested-" + std::to_string(getpid()));
};

std::string field(const std::string& band, const std::string& expression, int place, int y = 0) {
    return "compute(band=" + band + " expression=\"" + expression + "\" x=\"" + std::to_string(40 + place * 150) +
           "\" y=\"" + std::to_string(y) + R"(" width="140" height="18" font.face="DejaVu Sans" font.height="-9") )";
}

// settings lands inside rowframe(...), condition after WHERE and arguments at the end of
// table(...), so callers can append more bands and fields. The order by customer keeps a
// customer's rows together, which grouping by customer needs.
std::string orders(const std::string& settings, const std::string& condition, const std::string& arguments = {}) {
    return "release 25; rowframe(units=1 " + settings + R"() detail(height=20)
        table(column=(type=long name=id dbname="id") column=(type=long name=customer dbname="customer")
              column=(type=char(20) name=product dbname="product") column=(type=number name=amount dbname="amount")
              retrieve="SELECT id, customer, product, amount FROM orders WHERE )" +
           condition + " ORDER BY customer\" " + arguments + ") " + field("detail", "id", 0) +
           field("detail", "product", 1) + field("detail", "amount", 2);
}

void nestedToPdf(benchmark::State& state) {
    const Folder folder;
    // The stream is a temporary that closes at the end of this statement, so orders.srf is
    // complete before the nested report needs it. Its summary matches the group trailer below.
    std::ofstream(folder.path / "orders.srf") << orders("", "customer = :c", R"(arguments=(("c", number)))") +
                                                     "summary(height=20) " + field("summary", "sum(amount for all)", 2);
    const std::string nested = R"(release 25; rowframe(units=1) detail(height=40 height.autosize=yes)
        table(column=(type=long name=customer dbname="customer") retrieve="SELECT customer FROM customers")
        report(band=detail dataobject="orders" nest_arguments=(("customer")) x="0" y="20" width="500" height="20"
               height.autosize=yes) )" +
                               field("detail", "customer", 0);
    const std::string grouped = orders("", "customer < 1000") +
                                R"(group(level=1 header.height=20 trailer.height=20 by=("customer")) )" +
                                field("header.1", "customer", 0) + field("trailer.1", "sum(amount for group 1)", 2);
    // Compiling, retrieving, writing and freeing are all timed. The nested report has 1,000 outer
    // rows and the grouped one 20,000, so 1,000 is the floor for both. SkipWithError does not
    // leave the closure, so the window is freed after a failure too.
    const auto print = [&](const std::string& definition) {
        const RFWindow window = folder.open(definition);
        if (rfRetrieve(window, nullptr, 0) < 1000 ||
            rfSavePdf(window, (folder.path / "out.pdf").u16string().c_str()) != 1)
            state.SkipWithError("the PDF was not written");
        rfFree(rfGetProgram(window));
    };
    compareWithYardstick(
        state, [&] { print(nested); }, [&] { print(grouped); });
}
BENCHMARK(nestedToPdf)->Iterations(5)->Unit(benchmark::kMillisecond);

void screenOfFoldedTree(benchmark::State& state) {
    const Folder folder;
    std::vector<uint32_t> pixels(800 * 600);
    const RFCanvas canvas{pixels.data(), 800, 600, 800 * sizeof(uint32_t)};
    // Both have 50 nodes, of which 30 are seen.
    const auto treeOf = [&](int rows) {
        // 100,000 rows give int(id / 2000) and 100 rows give int(id / 2), so the last id, 99,999
        // or 99, falls into node 49 either way. Fewer than 50 rows would make the divisor 0.
        const std::string node = "int(id / " + std::to_string(rows / 50) + ")";
        const RFWindow window =
            folder.open(orders("processing=8 hidegrayline=yes", "id < " + std::to_string(rows)) +
                            "group(level=1 header.height=20 trailer.height=0 by=(\"" + node +
                            "\")) tree(type=1 indent=20 showconnectlines=yes) " + field("header.1", node, 0) +
                            field("header.1", "count(id for group 1)", 1),
                        RF_VERTICAL_BAR);
        if (rfRetrieve(window, nullptr, 0) != rows)
            state.SkipWithError("the rows did not come");
        return window;
    };
    // Both trees are filled before the timing starts, so the closures time painting alone.
    const RFWindow large = treeOf(100000), small = treeOf(100);
    compareWithYardstick(
        state, [&] { rfPaintDC(large, &canvas, nullptr); }, [&] { rfPaintDC(small, &canvas, nullptr); });
    rfFree(rfGetProgram(large));
    rfFree(rfGetProgram(small));
}
BENCHMARK(screenOfFoldedTree)->Iterations(200)->Unit(benchmark::kMicrosecond);

} // namespace

BENCHMARK_MAIN();
