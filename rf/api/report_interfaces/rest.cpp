// IRestRowframe, its commands and its settings. This build has no REST client, so the methods send nothing and fail.
#include "rf/api/report_interfaces/report_interface.h"
#include "rf/data/rest/rest_source.h"

namespace {

// Gives hosts the REST interface, its data commands and the settings object, each as slots backed
// by a C++ object. Commands can be created, cached and released, but retrieving or executing ends
// in RF_FAILED. Commands live in shared pointers: one from CreateDataCommand owns itself until the
// host deletes it, while one from GetDataCommand belongs to the interface and, when there is a
// live report, to that report's state. The settings are a single object for the whole process.
class CDataCommand {
public:
    CDataCommand();
    static CDataCommand* of(IDataCommand* self) { return decltype(facet)::find(self); }

    // Only bit 0 of frees releases the command; with the bit clear nothing happens.
    int32_t Destroy(int32_t frees) { return frees & 1 ? DeleteThis() : 0; }
    // The exchange empties the member first, and the old pointer dies at the end of the statement,
    // so no member is touched after the command may be gone. A command from GetDataCommand has
    // nothing here and stays alive.
    int32_t DeleteThis() { return std::exchange(heldByHost, nullptr), 0; }
    int32_t Execute(void*, void*, void*) { return rfRefuse(RF_FAILED, kNoRestClient); }
    int32_t GetResultCode() { return RF_FAILED; }

    RFFacet<IDataCommand, CDataCommand> facet;
    std::shared_ptr<CDataCommand> heldByHost;
};

constexpr IDataCommandSlots kCommandSlots = {
#define RF_BODIES CDataCommand
#define RF_SLOTS "include/rowframe/slots/IDataCommand.inc"
#include "rf/api/slots/table.inc"
};

CDataCommand::CDataCommand() : facet(this, &kCommandSlots) {}

// Null for a type outside the range, whose two ends are both valid. The type is not stored, so
// commands of different types behave alike.
std::shared_ptr<CDataCommand> makeCommand(int32_t type) {
    return type >= RF_REST_UPDATE && type <= RF_REST_RETRIEVE_OR_UPDATE ? std::make_shared<CDataCommand>() : nullptr;
}

// Hosts go on using a cached command when they have deleted its interface.
struct CommandsOfReport {
    // Entries are only added, so a cached command outlives its interface for as long as the report
    // keeps this state.
    std::vector<std::shared_ptr<CDataCommand>> all;
};

class CRestRowframeImp : public RFReportInterface<IRestRowframe, CRestRowframeImp> {
public:
    using RFReportInterface::RFReportInterface;

    int32_t Retrieve(const RFRetrieveArgs*, int32_t) { return rfRefuse(RF_FAILED, kNoRestClient); }
    int32_t RetrieveGuarded(const RFRetrieveArgs* arguments, int32_t count) { return Retrieve(arguments, count); }
    int32_t RetrieveWithModel(RFInstance* instance, void*, int32_t, const RFRetrieveArgs*) {
        return rfSlotDoes(instance, rfRestRetrieveWithModel) ? rfRefuse(RF_FAILED, kNoRestClient) : RF_FAILED;
    }

    IDataCommand* GetDataCommand(int32_t type, void*, void*) {
        // The first valid type decides: later calls get the same command whatever type they ask
        // for. An invalid type leaves m_command null, so a later call can still make one.
        if (!m_command && (m_command = makeCommand(type)) && instance())
            instance()->states.of<CommandsOfReport>().all.push_back(m_command);
        return m_command ? &m_command->facet : nullptr;
    }
    IDataCommand* CreateDataCommand(int32_t type) {
        const std::shared_ptr<CDataCommand> command = makeCommand(type);
        // The command points to itself, which keeps it alive when the local pointer goes out of
        // scope.
        return command ? &(command->heldByHost = command)->facet : nullptr;
    }
    int32_t CommandOperation1(void* first, void* second, void* third) {
        // Only a command cached by GetDataCommand counts; without one the answer is 0 and not a
        // failure.
        return m_command ? m_command->Execute(first, second, third) : 0;
    }
    int32_t CommandOperation2(void* first, void* second, void* third) {
        return CommandOperation1(first, second, third);
    }
    int32_t CommandOperation3(void* first, void* second, void* third) {
        return CommandOperation1(first, second, third);
    }

private:
    std::shared_ptr<CDataCommand> m_command;
};

constexpr IRestRowframeSlots kRestSlots = {
#define RF_BODIES CRestRowframeImp
#define RF_SLOTS "include/rowframe/slots/IRestRowframe.inc"
#include "rf/api/slots/table.inc"
};

class CSettings {
public:
    // Ignores the interface pointer, so the slots reach this one object whichever ISettings they
    // are called with.
    static CSettings* of(ISettings*) {
        static CSettings theSettings;
        return &theSettings;
    }

    // Frees nothing, because the object is static. Both texts are emptied, while the switch and
    // the two numbers keep their values.
    int32_t Destroy(int32_t) { return SetFirstText(nullptr), SetSecondText(nullptr); }
    int32_t DeleteThis() { return Destroy(1); }
    int32_t GetSwitch() { return rfRestSettings().isOn; }
    int32_t SetSwitch(int32_t isOn) { return rfRestSettings().isOn = isOn, 0; }
    // The pointer is good only until the text is set again or Destroy empties it.
    const char16_t* GetFirstText() { return m_firstText.c_str(); }
    int32_t SetFirstText(const char16_t* text) { return m_firstText = rfHostText(text), 0; }
    const char16_t* GetSecondText() { return m_secondText.c_str(); }
    int32_t SetSecondText(const char16_t* text) { return m_secondText = rfHostText(text), 0; }
    int32_t Reserved8() { return 0; }
    int32_t Reserved9() { return 0; }
    int32_t GetRequestValue() { return m_requestValue; }
    int32_t SetRequestValue(int32_t value) { return m_requestValue = value, 0; }
    int32_t GetHttpsValue() { return m_httpsValue; }
    int32_t SetHttpsValue(int32_t value) { return m_httpsValue = value, 0; }

private:
    std::u16string m_firstText, m_secondText;
    int32_t m_requestValue = 3'600'000, m_httpsValue = 0;
};

constexpr ISettingsSlots kSettingsSlots = {
#define RF_BODIES CSettings
#define RF_SLOTS "include/rowframe/slots/ISettings.inc"
#include "rf/api/slots/table.inc"
};

} // namespace

IRestRowframe* rfMakeRestInterface(RFInstance* instance) {
    return &(new CRestRowframeImp(instance, &kRestSlots))->facet;
}

ISettings* GetSettingsInstance() {
    static ISettings theSettings = {&kSettingsSlots};
    return &theSettings;
}
