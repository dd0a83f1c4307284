// What a definition says about the report as a whole, by subject. Sizes are in report units unless told otherwise.
#pragma once

#include "rf/engine/expr/property.h"

#include <cstdint>
#include <optional>
#include <string>

// Colours with this bit stand for the window colour of the system.
inline constexpr int32_t kWindowColor = 1 << 30;

// Plain values: the report has no row that they could depend on.
struct RFReportBackground {
    int16_t brushMode = 0;
    int32_t color = kWindowColor;
    int16_t transparency = 0;

    int32_t gradientColor = 0x808080;
    int16_t gradientTransparency = 0, gradientAngle = 0, gradientRepetitionMode = 0;
    int32_t gradientRepetitionCount = 0, gradientRepetitionLength = 100;
    int16_t gradientFocus = 0, gradientScale = 100, gradientSpread = 100;

    std::u16string pictureFile;
    int16_t pictureMode = 0;
    int16_t pictureScaleX = 100, pictureScaleY = 100;
    int16_t pictureClipLeft = 0, pictureClipRight = 0, pictureClipTop = 0, pictureClipBottom = 0;
    int16_t pictureBlur = 0, pictureTransparency = 0;
};

struct RFPrintSettings {
    std::u16string documentName, printerName, fileName;
    int32_t marginLeft = 0, marginRight = 0, marginTop = 0, marginBottom = 0;

    // Codes of the printer driver; 0 leaves the choice to the printer.
    int16_t orientation = 0, paperSize = 0, paperSource = 0, quality = 0, color = 0, duplex = 0;
    int16_t copies = 1;
    int16_t scale = 0; // percent
    int32_t customPageWidth = 0, customPageLength = 0;

    std::u16string pageRange;
    int16_t pageRangeInclude = 0; // all pages of the range, the even or the odd ones

    // Newspaper columns: the rows continue in the next column of the same page.
    int16_t columns = 1;
    int32_t columnsWidth = 0;

    bool isCollated = true;
    bool asksFirst = false;  // for the printer
    bool hasButtons = false; // buttons appear in print
    bool hasBackground = false;
    bool clipsText = false;
    bool overridesPrintJob = false;
    bool mayUseDefaultPrinter = false;

    bool previewHasButtons = false;
    bool previewHasOutline = true;
    bool previewHasBackground = false;
    bool previewHasRulers = false;
    int previewZoom = 100;
    bool previewFitsWindow = false; // the zoom follows the size of the window
};

struct RFLabelSettings {
    enum class Shape : int16_t { oval = 3, rectangle = 5, roundRectangle = 6 };

    std::u16string name;
    int16_t width = 0, height = 0;
    int16_t rows = 0, rowsSpacing = 0, columns = 0, columnsSpacing = 0;
    bool isTopDown = false; // fills columns before rows
    bool isSheet = false;
    Shape shape = Shape::roundRectangle;
    int16_t ellipseHeight = 0, ellipseWidth = 0;
};

struct RFRichTextSettings {
    std::u16string initialFile;
    int32_t backColor = kWindowColor, inputFieldBackColor = kWindowColor;
    bool hasHeaderFooter = true, wrapsWords = true, hasPopMenu = true;
    bool showsPictureFrames = false, showsInputFieldNames = false, showsInputFields = false;
    bool showsTabs = false, showsSpaces = false, showsReturns = false, showsControlCharacters = false;
    bool hasTabBar = false, hasRulerBar = false, hasToolBar = false, hasStatusBar = false;
    bool isDisplayOnly = false;
    bool hasSaveButton = false; // in the toolbar: the host saves the letter

    bool showsTools() const { return hasToolBar || hasSaveButton; }
};

struct RFGridSettings {
    int16_t lines = 0;
    int32_t lineColor = -1;
    int16_t rowResize = 0;
    bool movesColumns = true;
};

// The host's help for the report's dialogs.
struct RFHelpSettings {
    int16_t command = 0;
    std::u16string file;
    std::u16string typeId, importFile, retrieveArgument, retrieveCriteria, saveAs, setCrosstab, setFilter, setSort,
        setSortExpression;
};

struct RFReportSettings {
    RFReportBackground background;
    RFPrintSettings print;
    RFLabelSettings label;
    RFRichTextSettings richText;
    RFGridSettings grid;
    RFHelpSettings help;

    RFProperty pointer;
    int32_t timerInterval = 0; // milliseconds
    int16_t exportFormat = 1;
    int16_t fontBias = 0;
    int32_t viewWidth = 0, viewHeight = 0; // of a report without a window; 0: as large as its content
    int32_t storagePageSize = 8192;        // answered to hosts that ask; the memory of the rows does not depend on it
    std::u16string oleClientClass, oleClientName;
    std::u16string sparse; // names of columns that show repeated values once, separated by tabs

    std::optional<bool> selectsByMouse; // nothing: grids do
    bool hasDynamicCrosstab = false;    // its columns follow the data
    bool isHtml = false;
    bool isReadOnly = false;
    bool hidesGrayLine = false;
    bool showsBackColorOnXP = false;
    bool showsDefinition = false;
    bool scrollsByPage = false;
    bool replacesTabWithSpace = false;
    bool pushesCutControlToNextPage = false;
    bool isModified = false; // the definition is no longer the one that was compiled
};
