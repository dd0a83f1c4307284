// Slots: the nodes of a tree.
#include "rf/api/slots/adapters.h"

namespace RFSemanticFunctions {

// The lambda brings a call with arguments into the shape rfSlotAnswers takes, a callable on the
// report. It holds row and level by reference, so it must run before this function returns.
int32_t TreeExpand(RFInstance* instance, int32_t row, int32_t level, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.TreeExpand(row, level); });
}

int32_t TreeCollapse(RFInstance* instance, int32_t row, int32_t level, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.TreeCollapse(row, level); });
}

// The call needs no row or level, so the member function itself serves as the callable.
int32_t TreeExpandAll(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, &RFRowframe::TreeExpandAll);
}

int32_t TreeCollapseAll(RFInstance* instance, int32_t* result) {
    return rfSlotAnswers(instance, result, &RFRowframe::TreeCollapseAll);
}

int32_t TreeExpandRecursive(RFInstance* instance, int32_t row, int32_t level, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.TreeExpandRecursive(row, level); });
}

int32_t TreeCollapseRecursive(RFInstance* instance, int32_t row, int32_t level, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return report.TreeCollapseRecursive(row, level); });
}

int32_t TreeExpandLevel(RFInstance* instance, int32_t level, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.TreeExpandLevel(level); });
}

int32_t TreeCollapseLevel(RFInstance* instance, int32_t level, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) { return report.TreeCollapseLevel(level); });
}

// There are two outputs: the flag gets the state of the node, while the report's own answer goes
// back through rfSlotAnswers.
int32_t TreeIsExpanded(RFInstance* instance, int32_t row, int32_t level, int32_t* flag, int32_t* result) {
    return rfSlotAnswers(instance, result, [&](RFRowframe& report) {
        // Starts as false, so that the flag gets a defined value even when the report leaves this
        // variable alone.
        bool isExpanded = false;
        const int answer = report.TreeIsExpanded(row, level, isExpanded);
        rfPut(flag, isExpanded);
        return answer;
    });
}

// Any value but 0 selects the node: 1 and -1 both arrive as true, 0 arrives as false.
int32_t TreeSelectNode(RFInstance* instance, int32_t row, int32_t level, int32_t isSelected, int32_t* result) {
    return rfSlotAnswers(instance, result,
                         [&](RFRowframe& report) { return report.TreeSelectNode(row, level, isSelected != 0); });
}

} // namespace RFSemanticFunctions
