/*
 * Gives the database tests a report that is ready to run and a written account of what it tells
 * its host. Compiling makes a new instance, gives it the login of the test database and ties a new
 * host to it; messages for the user are collected beside it. During a retrieve or update each
 * event is written down first, then the test's own action runs, and then the test's answer goes
 * back.
 */
#include "tests/rf/database/report.h"

#include "rf/api/assembly.h"
#include "rf/engine/definition/table/table.h"
#include "runtime/text/text.h"

// The handler keeps a pointer to this host, which therefore has to live as long as the instance
// sends events.
ReportHost::ReportHost(RFInstance& instance) {
    instance.events.mask1 = instance.events.mask2 = ~0u;
    instance.events.handler = [this](RFInstance& instance, RFEventCode code) { take(instance, code); };
}

void ReportHost::take(RFInstance& instance, RFEventCode code) {
    constexpr std::pair<RFEventCode, const char*> kNames[] = {
        {RFEventCode::retrieveStart, "start"},     {RFEventCode::retrieveEnd, "end"},
        {RFEventCode::retrieveRow, "row"},         {RFEventCode::updateStart, "update"},
        {RFEventCode::updateEnd, "updated"},       {RFEventCode::databaseError, "error"},
        {RFEventCode::sqlPreview, "preview"},      {RFEventCode::transactionMissing, "no transaction"},
        {RFEventCode::rowFocusChanged, "current"},
    };
    std::string event;
    for (const auto& [known, name] : kNames) {
        if (known == code)
            event = name;
    }
    // Zeros at the end are dropped, up to the first text or other number: 3, 0, 0 is written as
    // "end 3", and an end with zeros alone as "end".
    size_t count = instance.events.arguments.size();
    while (count > 0 && !instance.events.arguments[count - 1].isText &&
           instance.events.arguments[count - 1].number == 0)
        --count;
    for (size_t i = 0; i < count; ++i) {
        const RFEventArgument& argument = instance.events.arguments[i];
        event += " " + (argument.isText ? ShrToUtf8(argument.text) : std::to_string(argument.number));
    }
    heard.push_back(event);
    // The action may destroy the instance, so the answer is stored only if it still exists.
    // Answers are looked up after the action, which may thus set its own.
    const RFInstanceRef known(instance);
    if (actions[code])
        actions[code](instance);
    if (known.get())
        instance.events.answer = answers[code];
}

void ReportTest::compile(std::u16string_view statement, std::u16string_view settings) {
    std::u16string error;
    instance = rfCompile(u"release 25; table(" + std::u16string(statement) + u")", error);
    // A failed assertion leaves only this function; the calling test goes on.
    ASSERT_TRUE(instance) << ShrToUtf8(error);
    instance->report->table->connection.login = database.login(settings);
    host = std::make_unique<ReportHost>(*instance);
    rfSetMessageHandler([this](const RFInstance&, std::u16string_view, std::u16string_view text) {
        messages.push_back(ShrToUtf8(text));
    });
}

std::string ReportTest::rows(RFBufferKind kind) {
    const RFDataBuffer& buffer = table().buffer(kind);
    std::u16string text;
    for (int row = 0; row < buffer.rowCount(); ++row) {
        for (int column = 1; column < table().count(); ++column) {
            const RFValueView value = buffer.item(row, column);
            text += value.isNull() ? std::u16string(u"null") : value.asText();
            text += buffer.row(row).hasOriginal(column) ? u"*|" : u"|";
        }
        // Turns the bar behind the last item into the end of the line.
        text.back() = u'\n';
    }
    return ShrToUtf8(text);
}

// Text that cannot be parsed as the column's type becomes null.
void ReportTest::change(int row, int column, std::u16string_view text) {
    const RFValueType type = table().columns[column].type;
    table().primary.SetItemKeepOriginal(row, column, RFValue::parse(text, type).value_or(RFValue(RFValueView(type))));
}
