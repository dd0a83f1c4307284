// The object "report(": another report, named by its definition, that stands in a band. It has one child, which shows
// the rows of one row of the parent at a time (nested_report.h).
#pragma once

#include "rf/engine/objects/gob.h"
#include "rf/engine/report/instance.h"

#include <optional>

enum class RFReportOption : uint16_t { showsBackground = 0x2000, trailsFooter = 0x4000, startsPage = 0x8000 };

class RFReportGob : public RFBoxGob {
public:
    RFReportGob() : RFBoxGob(RFObjectKind::report) {}
    ~RFReportGob() override;

    const RFAttributeTable& attributes() const override;
    int Accept(IRFVisitor&) override;
    void join(RFCompileContext&) override;
    void Release(RFInstance&) override;
    void reportEnded() override { ResetNestedData(); }
    // 0 without rows; a grid that slides is as wide as its columns.
    int32_t GetRowWidth(RFInstance&, int row) const override;
    void afterChange(RFModifyContext&, const RFAttribute&) override;

    // The copies on a sheet of labels have no child: they show that of this object.
    RFReportGob& defined() const {
        return static_cast<RFReportGob&>(labelOriginal ? *labelOriginal : const_cast<RFReportGob&>(*this));
    }
    // Loaded on its first use. Null when that failed, and the user has been told once; or when the host ended it.
    // Throws when the parent ends meanwhile.
    RFInstance* child();
    RFInstance* loadedChild() const { return m_child.get(); }
    // The child goes, and with it the rows that it had for each row of the parent.
    void ResetNestedData();
    void allowNewLoad() { m_wasLoaded = loadedChild() != nullptr; }
    uint64_t childNumber() const { return m_childNumber; } // no two children ever have the same
    int numberInBand() const;                              // from 1, among those in bands of the same kind

    std::u16string dataObject, criteria;
    std::vector<RFProperty> arguments; // of the child's retrieve, evaluated for the parent's row
    RFFlags<RFReportOption> options = RFReportOption::trailsFooter;
    RFAccessibility accessibility;
    RFProperty enabled; // none: enabled
    int16_t tabSequence = 0;

protected:
    bool finishStatement(RFCompileContext&) override;

private:
    RFInstanceRef m_child; // ours, but hosts can get at it and end it
    uint64_t m_childNumber = 0;
    bool m_wasLoaded = false;
};

inline RFReportGob* rfAsNestedReport(const RFGob* object) {
    return object && object->kind == RFObjectKind::report ? static_cast<RFReportGob*>(const_cast<RFGob*>(object))
                                                          : nullptr;
}
