/*
 * Writes a whole report as a PDF with each object but one graph hidden, through a guard whose
 * lifetime spans the save and which puts visibility back at the end.
 */
#include "rf/graph/report/graph_pdf.h"

#include "rf/engine/report/above/layout.h"
#include "rf/engine/report/rowframe.h"
#include "rf/graph/report/graph_object.h"
#include "rf/output/pdf/pdf_job.h"

#include <unordered_map>

namespace {

// Meanwhile the host hears of the pages, and may change or destroy objects and the report.
class OthersHidden {
public:
    OthersHidden(RFInstance& instance, const RFGob& shown)
        : m_instance(instance),
          m_never(*RFCompileContext(instance, {}).compileProperty(u"0", RFExprKind::longInteger)) {
        instance.report->forEachObject([&](RFGob& object) {
            if (&object != &shown)
                m_before[&object] = std::exchange(object.visible, m_never);
        });
        instance.layout->objectsChanged();
    }

    ~OthersHidden() {
        m_instance.report->forEachObject([&](RFGob& object) {
            // An object whose visibility no longer equals the compiled 0 was changed by the host
            // during the save, and that change stays. Walking the report's objects anew also
            // avoids touching those destroyed meanwhile, whose addresses may still be keys in
            // m_before.
            if (object.visible == m_never)
                object.visible = m_before[&object];
        });
        m_instance.layout->objectsChanged();
        m_instance.isLayoutStale = true;
    }

private:
    RFInstance& m_instance;
    const RFProperty m_never;
    std::unordered_map<const RFGob*, RFProperty> m_before;
};

} // namespace

bool rfSaveGraphAsPdf(RFRowframe& report, std::u16string_view name, std::u16string_view file) {
    const RFGraphGob* graph = rfFindGraphObject(report, name);
    if (!graph || file.empty())
        return false;
    const OthersHidden hidden(report.instance, *graph);
    return rfPdfSaveAs(report.instance, file);
}
