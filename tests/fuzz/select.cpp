// Whatever is called a select can be read: its tree hangs together, and somebody can say what its columns and arguments
// are.
#include "rf/gen/pages/values/compared.h"
#include "tests/fuzz/text.h"

#include <cstdlib>

// Reads the input as SQL and aborts when the tree breaks its own rules. The names and column texts
// checked must point into sql itself, not at copies, so sql has to outlive the tree. The same text
// then goes through RFSelectValues over a small database, where the results are dropped and only
// getting through counts.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // An in-memory SQLite database lasts as long as its connection, so both are static and the
    // tables are made once per process.
    static CVTransaction transaction(ShrDbLogin{u"SQLite", u"", u"", u"", u":memory:", u"", u"", u""});
    static const bool isReady =
        ShrDbConnect(transaction) &&
        ShrDbExecuteImmediate(transaction, u"create table o (id integer primary key, a integer, d date)") &&
        ShrDbExecuteImmediate(transaction,
                              u"create table p (id integer primary key, o integer references o, b integer)") &&
        ShrDbExecuteImmediate(transaction, u"create view v as select * from o join p on o.id = p.o");
    const std::u16string sql = fuzzText(data, size);
    const ShrSqlTree tree = ShrSqlRead(sql);
    const auto isWithin = [&](std::u16string_view text) {
        return text.empty() || (text.data() >= sql.data() && text.data() + text.size() <= sql.data() + sql.size());
    };
    for (size_t i = 0; i < tree.nodes.size(); ++i) {
        const ShrSqlNode& node = tree.nodes[i];
        // Operands stand before the node that uses them: node 3 may name 0 to 2, but not itself or
        // 4, which rules out cycles.
        for (const int operand : node.operands)
            if (operand < 0 || size_t(operand) >= i)
                std::abort();
        // The comparison is signed, so a select of -1 passes here, while a column.value of -1
        // becomes a huge size_t below and aborts.
        if ((node.kind == ShrSqlNode::Kind::column && !isWithin(node.name)) || node.select >= int(tree.selects.size()))
            std::abort();
    }
    for (const ShrSqlSelect& select : tree.selects)
        for (const ShrSqlColumn& column : select.columns)
            if (!isWithin(column.text) || size_t(column.value) >= tree.nodes.size())
                std::abort();
    RFCatalogue catalogue(transaction);
    RFSelectValues values(catalogue, sql);
    values.result();
    rfComparedArguments(values, catalogue.dialect().product);
    return isReady ? 0 : (std::abort(), 0);
}
