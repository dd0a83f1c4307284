// How the rooms above add to the model: each kind of addition is a row in one of these tables. rf/api/assembly.cpp
// fills them, and every instance is made with them.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/report/rowframe.h"

#include <memory>
#include <span>

class RFDisplay;
class RFLayout;
class RFPreviewMode;
struct RFDataAccess;
struct RFDataSource;
struct RFFileAccess;
struct RFImageKind;
struct RFPrintRequest;
struct RFSaveAsType;
struct RFStatement;
struct RFStoredPart;
struct RFUserQuestions;

// What a presentation style does beyond showing bands. Each step may be missing.
struct RFStyle {
    RFPresentation presentation;
    void (*finishDefinition)(RFRowframe&) = nullptr;                        // all statements are read, all names known
    void (*start)(RFRowframe&) = nullptr;                                   // the report is made ready for use
    void (*arrangeObjects)(RFRowframe&, RFFlags<RFModifyEffect>) = nullptr; // after requests with these effects
};

struct RFExtensions {
    std::span<const RFStatement> statements; // beyond those of the model: settings, or a kind of object
    std::span<const RFStyle> styles;
    std::span<const RFDataSource> dataSources; // the first that serves a table is taken
    const RFAttributeTable& reportAnswers;     // to "rowframe.NAME"; they go before those of the model
    std::span<const RFSaveAsType> saveAsTypes;
    std::span<const RFImageKind> imageKinds;   // how added kinds of object lie in a compiled image
    std::span<const RFStoredPart> storedParts; // what travels in a report file beside definition and rows

    // The few calls that run upward
    std::unique_ptr<RFLayout> (*makeLayout)(RFInstance&);
    std::unique_ptr<RFDisplay> (*makeDisplay)(RFInstance&);
    std::unique_ptr<RFPreviewMode> (*makePreview)(RFInstance&);
    void (*bringViewUpToDate)(RFInstance&); // the layout, and which rows are in view
    int (*retrieveDataTable)(RFRowframe&, int32_t table, bool isLinked);
    void (*endReport)(RFInstance&); // with its window
    const RFDataAccess& data;
    const RFFileAccess& files;
    const RFUserQuestions& ask;
    bool (*print)(RFRowframe&, const RFPrintRequest&);
    // A report that this one names, not yet made ready for use. Null when there is none.
    std::unique_ptr<RFInstance> (*loadReport)(const RFInstance& parent, std::u16string_view name);
};

// Does a step of the report's style, if it has one.
template <typename Step, typename... Arguments>
void rfRunStyleStep(RFRowframe& report, Step RFStyle::*step, Arguments... arguments) {
    for (const RFStyle& style : report.instance.extensions.styles)
        if (style.presentation == report.instance.presentation && style.*step)
            return (style.*step)(report, arguments...);
}
