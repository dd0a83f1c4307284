#include "rf/engine/rows/changes/receipts.h"

#include "platform/keyed_hash.h"
#include "rf/engine/definition/rowframe.h"
#include "rf/engine/definition/table/table.h"
#include "rf/engine/objects/nested/nested_report.h"
#include "rf/engine/report/instance.h"
#include "rf/engine/rows/changes/row_record.h"
#include "runtime/database/transaction.h"
#include "runtime/text/text.h"

#include <algorithm>
#include <cstring>

std::string rfKeyDigest(const std::vector<RFValue>& key) {
    RF_MI_DATA_BLOB stream;
    for (const RFValue& value : key)
        rfWriteItem(stream, value);
    const std::vector<std::byte> bytes = stream.takeBytes();
    return rfBlobDigest({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

uint64_t rfNewCopyName() {
    uint64_t name = 0;
    while (name == 0)
        std::memcpy(&name, cvRandomKey().data(), sizeof(name));
    return name;
}

uint64_t rfCopyDigest(uint64_t name) {
    return std::stoull(cvKeyedHash("", ShrToUtf8(ShrIntegerText(int64_t(name)))).substr(0, 16), nullptr, 16);
}

uint64_t RFReceipts::process() {
    static const uint64_t name = rfNewCopyName();
    return name;
}

int64_t RFReceipts::now() const {
    const std::scoped_lock lock(m_mutex);
    return m_moment;
}

RFReceipts& RFReceipts::ofProcess() {
    static RFReceipts receipts;
    return receipts;
}

std::u16string RFReceipts::placeOf(RFColumnTable& table) {
    const RFTable* const definition = table.instance.rowframe ? table.instance.rowframe->table.get() : nullptr;
    if (definition) {
        const RFTableConnection& connection = rfConnectedReport(*table.instance.rowframe).table->connection;
        const ShrDbLogin& login = connection.transaction ? connection.transaction->login : connection.login;
        const std::u16string database = login.server.value_or(u"") + login.database.value_or(u"");
        const std::u16string parameters = login.parameters.value_or(u"");
        const std::u16string port(ShrDbParameters(parameters).text(u"Port").value_or(u""));
        if (!database.empty())
            return login.server.value_or(u"") + u'\n' + port + u'\n' + login.database.value_or(u"") + u'\n' +
                   definition->updateTable;
    }
    return ShrIntegerText(int64_t(table.rows().ledger.name())); // what nobody else can mean
}

void RFReceipts::introduce(uint64_t copy, std::vector<RFFormerCopy> formerCopies) {
    const std::scoped_lock lock(m_mutex);
    m_formerCopies.open(copy) = std::move(formerCopies);
}

std::pair<RFReceipts::Name, int32_t> RFReceipts::nameInFile(const std::u16string& place, const RFRowLabel& row) const {
    if (const std::vector<RFFormerCopy>* const copies = m_formerCopies.find(row.copy))
        for (const RFFormerCopy& former : *copies) // the oldest first
            if (row.number <= former.lastNumber)
                return {{place, former.copy}, row.number};
    return {{place, row.copy}, row.number};
}

std::optional<RFReceipts::Receipt> RFReceipts::findOfFile(const std::u16string& place, const RFRowLabel& row,
                                                          bool isNew) const {
    const std::scoped_lock lock(m_mutex);
    const FileRow* const known = m_fileRows.find(nameInFile(place, row));
    if (!known || known->savedFor == row.copy || !(isNew || known->receipt.isDeletion))
        return std::nullopt;
    Receipt receipt = known->receipt;
    receipt.version = RFRow::kNever;
    return receipt;
}

void RFReceipts::keep(const std::u16string& place, const RFRowLabel& row, Receipt receipt) {
    const std::scoped_lock lock(m_mutex);
    Customer& customer = m_customers.open({place, row.copy});
    receipt.moment = ++m_moment;
    if (FileRow& known = m_fileRows.open(nameInFile(place, row));
        known.savedFor != row.copy || row.version >= known.receipt.version)
        known = {row.copy, receipt};
    if (Receipt& known = customer.rows[row.number]; row.version >= known.version)
        known = std::move(receipt);
    if (const auto refusal = customer.refusals.find(row.number);
        refusal != customer.refusals.end() && refusal->second.version <= row.version)
        customer.refusals.erase(refusal);
}

std::optional<RFReceipts::Receipt> RFReceipts::find(const std::u16string& place, const RFRowLabel& row) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = m_customers.find({place, row.copy});
    if (!customer || !customer->rows.contains(row.number))
        return std::nullopt;
    return customer->rows.at(row.number);
}

std::map<int32_t, RFReceipts::Receipt> RFReceipts::deletions(const std::u16string& place, uint64_t copy) const {
    const std::scoped_lock lock(m_mutex);
    std::map<int32_t, Receipt> deletions;
    if (const Customer* const customer = m_customers.find({place, copy}))
        std::ranges::copy_if(customer->rows, std::inserter(deletions, deletions.end()),
                             [](const auto& row) { return row.second.isDeletion; });
    return deletions;
}

void RFReceipts::refuse(const std::u16string& place, const RFRowLabel& row, RFRowVersion found) {
    const std::scoped_lock lock(m_mutex);
    if (Refusal& known = m_customers.open({place, row.copy}).refusals[row.number]; row.version >= known.version)
        known = {row.version, std::move(found), ++m_moment};
}

std::map<int32_t, RFReceipts::Refusal> RFReceipts::refusals(const std::u16string& place, uint64_t copy) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = m_customers.find({place, copy});
    return customer ? customer->refusals : std::map<int32_t, Refusal>();
}

bool RFReceipts::isLate(const std::u16string& place, uint64_t copy, int32_t message) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = m_customers.find({place, copy});
    return customer && message < customer->lastMessage;
}

void RFReceipts::begin(const std::u16string& place, uint64_t copy, int32_t message,
                       const std::vector<int32_t>& numbers) {
    const std::scoped_lock lock(m_mutex);
    Customer& customer = m_customers.open({place, copy});
    customer.lastMessage = std::max(customer.lastMessage, message);
    const auto isOver = [&](const auto& row) { return !std::ranges::binary_search(numbers, row.first); };
    std::erase_if(customer.rows, isOver);
    std::erase_if(customer.refusals, isOver);
}

void RFReceipts::end(const std::u16string& place, uint64_t copy, int32_t lastMessage) {
    const std::scoped_lock lock(m_mutex);
    Customer& customer = m_customers.open({place, copy});
    customer.lastMessage = std::max(customer.lastMessage, lastMessage + 1);
}
