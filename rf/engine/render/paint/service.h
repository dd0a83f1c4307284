// One pass of painting over a report. Bands come in a fixed order; for each band the objects paint themselves through
// the visits, in their places for the row.
#pragma once

#include "platform/draw/text/text.h"
#include "rf/engine/objects/columns/column_text.h"
#include "rf/engine/objects/gob.h"
#include "rf/engine/objects/visitor.h"
#include "rf/engine/render/band_places.h"
#include "rf/engine/render/paint/backgrounds.h"
#include "rf/engine/render/paint/borders.h"
#include "rf/engine/render/paint/items/repeated_values.h"
#include "rf/engine/render/paint/parts.h"
#include "rf/engine/render/paint_service.h"
#include "rf/engine/render/theme/lookup.h"
#include "rf/engine/report/instance.h"

#include <optional>
#include <unordered_map>
#include <vector>

class RFLetteredGob;
class RFMarks;
class RFShapeGob;
class RFTextualGob;
struct RFStripBand;

class RFPaintService final : public IRFVisitor {
public:
    RFPaintService(RFInstance& instance, CVDevice& device, const CVRegion& update);

    int VisitRowframe(RFRowframe&) override;

private:
    // Bands (bands.cpp). Those of groups and the summary are painted with the rows.
    int VisitGroup(RFGroup&) override { return 1; }
    int VisitSummaryBand(RFBand&) override { return 1; }
    int VisitBackgroundBand(RFBand&) override;
    int VisitDetailBand(RFBand&) override;
    int VisitFooterBand(RFBand&) override;
    int VisitForegroundBand(RFBand&) override;
    int VisitHeaderBand(RFBand&) override;

    // Objects, in items/: texts.cpp, columns.cpp, shapes.cpp, pictures.cpp, buttons.cpp, nested_reports.cpp
    int VisitBitmap(RFBitmapGob&) override;
    int VisitButton(RFButtonGob&) override;
    int VisitColumn(RFColumnGob&) override;
    int VisitCompute(RFComputeGob&) override;
    int VisitEllipse(RFEllipseGob&) override;
    int VisitGroupBox(RFGroupBoxGob&) override;
    int VisitLine(RFLineGob&) override;
    int VisitRect(RFRectGob&) override;
    int VisitReport(RFReportGob&) override;
    int VisitRoundRect(RFRoundRectGob&) override;
    int VisitText(RFTextGob&) override;
    int visitAdded(RFAddedGob&) override;

    // The band being painted.
    struct Place {
        CVPoint origin; // the point on the device from which its objects are placed
        CVRect clip;    // objects are cut here
        int row = 0;    // counted from 0; of several in a line the first one
        int rowsInLine = 1;
        bool isHighlighted = false;  // the row is selected
        bool isInCellRange = false;  // or the cell
        bool isSelectedNode = false; // of a tree
        bool hasGrowingText = false;
    };

    void paintPane(RFRowframe&, bool isSecond);
    void paintFixedBand(RFBand&, const CVRect& rect, int row);
    void paintStripBand(const RFStripBand&);
    void paintBandBackground(const RFBand&, int row, const CVRect& rect, bool isHighlighted);
    RFThemeColor themeColorOf(const RFBand&) const;
    void paintPageLine(int32_t y, int row);
    void paintObjects(RFBand&, const Place&);
    const std::vector<bool>& objectsBeside(const RFBand&, const Place&);
    void paintGridLines();
    void paintCurrentRowMark(); // row_mark.cpp

    // Trees (tree_marks.cpp)
    bool isSelectedNode(const RFStripBand&) const;
    void paintTreeMarks(const RFStripBand&, const Place&);

    // Focus, pointer and selected cells (marks.cpp)
    const RFMarks* marks() const; // none outside a window
    bool hasFocus(const RFGob&) const;
    bool isHot(const RFGob&) const;
    void paintMarkedObject(RFGob&);
    void paintFocus(const RFGob&, const CVRect& place);
    void paintChoiceFocus(const RFColumnGob&, const RFChoice&);

    // The row for which the properties of an object are evaluated here.
    int rowOf(const RFGob&) const;
    bool isOnPaper() const { return m_instance.units.isOnPaper(); }
    bool needsPaint(const CVRect& rect) const {
        return m_updateBounds.intersects(rect) && (m_isUpdateWhole || m_update.intersects(rect));
    }

    // Tells the device which object is painted, if it is an RFPaintWitness. Its constructor begins the object, its
    // destructor ends it.
    class Told {
    public:
        Told(RFPaintWitness* witness, const RFBand& band, const RFGob* object, int row) : m_witness(witness) {
            if (witness)
                witness->begin(band, object, row);
        }
        ~Told() {
            if (m_witness)
                m_witness->end();
        }
        Told(const Told&) = delete;

    private:
        RFPaintWitness* const m_witness;
    };

    // While it exists, drawing is clipped at the band if `drawn` is not inside of it.
    class Cut {
    public:
        Cut(RFPaintService& service, const CVRect& drawn, bool isTurned = false);

    private:
        std::optional<CVSavedState> m_saved;
    };

    // The object's rectangle on the device; nothing when it needs no painting. Rotated texts reach anywhere.
    std::optional<CVRect> findPlace(const RFGob&, int border = 0, bool isTurned = false);
    // Whether a part of the object lies below its band on paper, where it is lost.
    bool endsBelowBand(const CVRect& drawn) const;

    // The look of a border with the colours of the theme.
    RFBorderLook borderOf(const RFGob&, int border) const;
    // The border of an item or computed field. With flat controls, a lowered border is drawn as the frame of an edit
    // field.
    void paintFieldBorder(const CVRect& rect, const RFBorderLook&, RFControlState);
    CVColor selectionColor() const {
        return m_style.selection.value_or(
            GetSysColor(m_place.isInCellRange ? CVSystemColor::windowText : CVSystemColor::highlight));
    }

    struct Lettering {
        std::u16string_view text;
        CVRect rect;
        CVTextFlags flags; // without the alignment
        int alignment = 0; // 0 left, 1 right, 2 centred, 3 justified
        CVColor formatColor = 0;
    };
    void paintTextObject(const RFTextualGob&, CVTextFlags flags);
    // Replaces the text by the object's definition, for reports that show definitions in place of values.
    void showDefinition(Lettering&, std::u16string_view definition) const;
    // Paints the background of an object. Returns its colour, if it has one.
    std::optional<CVColor> paintGround(const RFLetteredGob&, const CVRect& rect, const Lettering&);
    void paintText(const RFLetteredGob&, const Lettering&);
    CVTextFlags flagsOf(const Lettering&) const; // with the alignment
    struct TextLook {
        const CVFont& font;
        CVTextFlags flags;
        CVColor color;
        int transparency;
    };
    void drawText(const RFLetteredGob&, std::u16string_view text, CVRect rect, TextLook);
    CVColor textColor(const RFLetteredGob&, CVColor formatColor = 0) const;
    RFThemeColor themeTextColor(const RFLetteredGob&) const;
    // One line or several, as the height allows.
    CVTextFlags lineFlags(const CVFont&, const CVRect& rect, bool wraps) const;

    void paintPictureField(const RFComputeGob&);
    std::u16string_view paintByHost(const RFComputeGob&, const CVRect& place);

    struct ItemStyle;
    ItemStyle styleOf(const RFColumnGob&) const;
    bool isOpenField(const RFColumnGob&, int row) const;
    void paintFocusFrame(const CVRect&);
    Lettering letteringOf(const RFColumnGob&, const ItemStyle&) const;
    void paintItem(const RFColumnGob&, const ItemStyle&, const CVRect& place);
    // On paper most columns look the same in every row, except for their text: they have no frame, no background and no
    // expressions for their look. Font, colour and place of such a column are found once for each sheet.
    struct PlainColumn {
        RFShownItems items;
        bool isFixed;       // its height does not grow with its text
        CVRect place;       // in the band, as high as in the first row of the sheet
        int32_t lineHeight; // the height of an item whose text has one line
        const CVFont& font;
        CVTextFlags flags; // but for those that depend on the height
        bool wraps;
        CVColor color;
        int transparency;
    };
    // Nothing for a column that looks different from row to row: it is painted the full way.
    const std::optional<PlainColumn>& plainColumn(const RFColumnGob&);
    std::optional<PlainColumn> findPlainLook(const RFColumnGob&);
    bool paintPlainItem(const RFColumnGob&, const PlainColumn&);
    // Returns the room that the buttons leave for the text.
    CVRect paintItemButtons(const ItemStyle&, const CVRect& place, bool isRightToLeft, bool isHot);
    void paintChoices(const RFColumnGob&, const CVRect& place);
    void paintChoiceBox(const RFChoice&, bool isRadio, RFPartColors, bool isHot);

    void paintButtonPicture(const RFButtonGob&, const CVRect& face, bool isEnabled);

    struct PictureLook {
        std::optional<CVColor> transparentColor;
        int page = 0;
        CVPictureMode mode = CVPictureMode::original;
        int turn = 0; // degrees
        int transparency = 0;
        bool isDisabled = false;
        bool isOriginalSize = false; // the object took the size of its picture, and a margin
    };
    void paintPicture(const RFGob&, std::u16string_view file, const CVRect& rect, const PictureLook&);

    void paintShape(const RFShapeGob&, CVShape shape);

    RFInstance& m_instance;
    CVDevice& m_device;
    RFPaintWitness* const m_witness; // the device, if it is one
    const CVRegion m_update;
    const CVRect m_updateBounds;
    const bool m_isUpdateWhole; // nothing is left out within the bounds
    const RFBandPlaces m_places;
    const RFReportStyle m_style;
    RFRepeatedValues m_repeated;
    bool m_isSecondPane = false;
    std::unordered_map<const RFBand*, std::vector<bool>> m_objectsBeside; // in the present pane
    std::unordered_map<const RFColumnGob*, std::optional<PlainColumn>> m_plainColumns;
    Place m_place;
    std::optional<CVRect> m_focusFrame; // of the current item, which the row below must not cover
    RFShownText m_text;                 // the painted text; a member so that its memory is reused
};
