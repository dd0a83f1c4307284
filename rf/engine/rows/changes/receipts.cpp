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

const RFReceipts::Customer* RFReceipts::find(const Name& name) const {
    const auto found = m_customers.find(name);
    return found == m_customers.end() ? nullptr : &found->second;
}

RFReceipts::Customer& RFReceipts::open(const Name& name) {
    constexpr size_t kMostCustomers = 10'000; // most of them never come back
    const auto [customer, isNew] = m_customers.try_emplace(name);
    if (isNew) {
        m_order.push_back(name);
        if (m_order.size() > kMostCustomers) {
            m_customers.erase(m_order.front());
            m_order.pop_front();
        }
    }
    return customer->second;
}

void RFReceipts::keep(const std::u16string& place, const RFRowLabel& row, Receipt receipt) {
    const std::scoped_lock lock(m_mutex);
    Customer& customer = open({place, row.copy});
    receipt.moment = ++m_moment;
    if (Receipt& known = customer.rows[row.number]; row.version >= known.version)
        known = std::move(receipt);
    if (const auto refusal = customer.refusals.find(row.number);
        refusal != customer.refusals.end() && refusal->second.version <= row.version)
        customer.refusals.erase(refusal);
}

std::optional<RFReceipts::Receipt> RFReceipts::find(const std::u16string& place, const RFRowLabel& row) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = find({place, row.copy});
    if (!customer || !customer->rows.contains(row.number))
        return std::nullopt;
    return customer->rows.at(row.number);
}

std::map<int32_t, RFReceipts::Receipt> RFReceipts::deletions(const std::u16string& place, uint64_t copy) const {
    const std::scoped_lock lock(m_mutex);
    std::map<int32_t, Receipt> deletions;
    if (const Customer* const customer = find({place, copy}))
        std::ranges::copy_if(customer->rows, std::inserter(deletions, deletions.end()),
                             [](const auto& row) { return row.second.isDeletion; });
    return deletions;
}

void RFReceipts::refuse(const std::u16string& place, const RFRowLabel& row, RFRowVersion found) {
    const std::scoped_lock lock(m_mutex);
    if (Refusal& known = open({place, row.copy}).refusals[row.number]; row.version >= known.version)
        known = {row.version, std::move(found), ++m_moment};
}

std::map<int32_t, RFReceipts::Refusal> RFReceipts::refusals(const std::u16string& place, uint64_t copy) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = find({place, copy});
    return customer ? customer->refusals : std::map<int32_t, Refusal>();
}

bool RFReceipts::isLate(const std::u16string& place, uint64_t copy, int32_t message) const {
    const std::scoped_lock lock(m_mutex);
    const Customer* const customer = find({place, copy});
    return customer && message < customer->lastMessage;
}

void RFReceipts::begin(const std::u16string& place, uint64_t copy, int32_t message,
                       const std::vector<int32_t>& numbers) {
    const std::scoped_lock lock(m_mutex);
    Customer& customer = open({place, copy});
    customer.lastMessage = std::max(customer.lastMessage, message);
    const auto isOver = [&](const auto& row) { return !std::ranges::binary_search(numbers, row.first); };
    std::erase_if(customer.rows, isOver);
    std::erase_if(customer.refusals, isOver);
}

void RFReceipts::end(const std::u16string& place, uint64_t copy, int32_t lastMessage) {
    const std::scoped_lock lock(m_mutex);
    Customer& customer = open({place, copy});
    customer.lastMessage = std::max(customer.lastMessage, lastMessage + 1);
}
