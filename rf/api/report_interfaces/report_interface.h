// The objects behind the interfaces of include/rowframe/engine.h. Their members are the slots.
#pragma once

#include "include/rowframe/engine.h"
#include "rf/api/slots/facet.h"
#include "rf/api/slots/slot.h"

IRowframeEx* rfMakeExtendedInterface(RFInstance*);
IBaseRowframe* rfMakeBaseInterface(RFInstance*);
IRestRowframe* rfMakeRestInterface(RFInstance*);
ISettings* GetSettingsInstance();

// The common base of these interfaces. The report may be destroyed at any time, and the host deletes these objects.
template <typename Interface, typename Object>
class RFReportInterface {
public:
    RFReportInterface(RFInstance* instance, decltype(Interface::slots) table)
        : facet(static_cast<Object*>(this), table) {
        if (rfLiveReport(instance))
            m_instance = RFInstanceRef(*instance);
    }
    static Object* of(Interface* self) { return decltype(facet)::find(self); }

    int32_t Destroy(int32_t frees) {
        m_instance = {};
        if (frees & 1)
            delete static_cast<Object*>(this);
        return 0;
    }
    int32_t DeleteThis() { return Destroy(1); }

    RFFacet<Interface, Object> facet;

protected:
    // Null when the report was destroyed.
    RFInstance* instance() const { return m_instance.get(); }

private:
    RFInstanceRef m_instance;
};
