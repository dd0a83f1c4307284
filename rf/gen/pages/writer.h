// Writes the definition of a page. Places and sizes are in points, and objects are written in reading order. For
// languages that are written from right to left, everything is mirrored.
#pragma once

#include "platform/draw/look.h"
#include "rf/gen/pages/columns.h"
#include "rf/gen/pages/lettering.h"
#include "runtime/text/page_words.h"

inline constexpr int kUsualPoints = CVLook::kPoints, kFooterPoints = CVLook::kFooterPoints;

struct RFPlace {
    double x = 0, y = 0, width = 0, height = 0;
};

// The alignment of a text. Numbers are aligned right in every language, so that their digits are in line.
enum class RFSide : uint8_t { begin, end, right, centre };

struct RFPageLook {
    double points = kUsualPoints;
    bool isBold = false;
    RFSide side = RFSide::begin;
    bool isPale = false;
};

// What a page gets later on. Otherwise it has the paper that is usual in the user's country, and lies as its rows need.
struct RFWishedPaper {
    int code = 0, columns = 1; // as in a newspaper
    std::optional<bool> isLandscape = {};
    // In points. A size of its own lies as it is.
    std::optional<double> width = {}, left = {}, right = {};
};

class RFPageWriter {
public:
    // `kMargin` is the margin of the paper. Objects also keep a distance from the left and upper edges, because a
    // window has no margins.
    static constexpr double kMargin = CVLook::kPageMargin, kEdge = CVLook::kEdge;

    RFPageWriter(std::u16string_view face, bool isFromRight, std::u16string table, const RFWishedPaper& paper);

    const ShrPageWords& words = shrPageWords();
    std::u16string totalOf(std::u16string_view name) const; // "Total Ayr"
    // The same as an expression, of a column and how it is shown.
    std::u16string totalOf(std::u16string_view column, std::u16string_view shown) const;
    const std::u16string face;
    const bool isFromRight;
    std::u16string table;                  // its statement
    double margin = kMargin, edge = kEdge; // to be changed before anything is written
    double mirroredWidth = 0;              // likewise; 0 for the room on the sheet
    bool isTurnedWhole = false;            // likewise: the report mirrors itself, as trees can
    int sheetsAcross = 1;                  // likewise: each has the title and the page number
    bool hasSheetsAcross = false;          // where nobody knows how many
    int percentOnPaper = 100;              // of the size in a window
    // Of what begins each further sheet: where nothing is cut into sheets it would stand there twice.
    static constexpr std::u16string_view kOnFurtherSheets = u" visible=\"0~tif(pagecountacross() > 1, 1, 0)\"";
    double sheetWidth() const { return room() + edge; } // from the left edge of one sheet to that of the next

    double room(bool isLandscape) const; // width between the margins
    void turn(bool isLandscape);         // before anything is written
    double room() const { return room(m_isLandscape); }
    RFLettering letters(double points, bool isBold = false) const { return {face, points, isBold}; }

    // `more` has further attributes.
    void band(std::u16string_view name, double height, std::u16string_view more = {});
    void group(int level, std::u16string_view by, double header, double trailer, std::u16string_view order = {});
    void text(std::u16string_view band, std::u16string_view words, const RFPlace&, const RFPageLook& = {},
              std::u16string_view more = {});
    void compute(std::u16string_view band, std::u16string_view expression, const RFPlace&, const RFPageLook& = {},
                 std::u16string_view more = {});
    void column(std::u16string_view band, const RFPageColumn&, const RFPlace&, const RFPageLook&,
                std::u16string_view more = {});
    void rule(std::u16string_view band, double left, double right, double y, double thickness, bool isPale = false,
              std::u16string_view more = {});
    void statement(std::u16string_view text) { m_objects.append(u"\r\n").append(text); }
    // Attributes of the whole report.
    void say(std::u16string_view attributes) { m_settings.append(u" ").append(attributes); }

    // Return the height that they need.
    double title(std::u16string_view band, std::u16string_view words);
    double footer(double widthOfRows);
    void pageNumber(const RFPlace&, RFSide, int sheet = 0);
    double widthOfPageNumber() const;
    void day(const RFPlace&, int sheet = 0);

    std::u16string page(RFPresentation, std::u16string_view title) const;

    static int64_t length(double points); // in the units of the page, thousandths of a centimetre
    static double points(int64_t length) { return double(length) * 72 / 2540; }

private:
    double leftOf(double x, double width) const;
    void object(std::u16string_view kind, std::u16string_view band, const RFPlace&, const RFPageLook&,
                std::u16string_view more);

    const RFWishedPaper m_wished;
    const int m_paper; // its code
    bool m_isLandscape = false;
    std::u16string m_settings, m_bands, m_groups, m_objects;
};

// "Page 1 of 3" of "Page # of #"
std::u16string rfWithNumbers(std::u16string_view words, std::u16string_view first, std::u16string_view second = {});
std::u16string rfQuotedAttribute(std::u16string_view name, std::u16string_view value); // with a blank before it
std::u16string rfFormatAttribute(std::u16string_view format); // may have a tab and an expression
