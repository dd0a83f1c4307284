// Records the pages of a document that is read aloud, too: each object that is painted gets its place among titles,
// headings, tables and paragraphs, in the order in which people read them.
#pragma once

#include "platform/draw/recording.h"
#include "rf/engine/render/paint_service.h"
#include "rf/output/bands/reading.h"

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class RFReadRecorder final : public CVRecorder, public RFPaintWitness {
public:
    explicit RFReadRecorder(const CVDeviceMetrics&);
    ~RFReadRecorder() override;

    void beginSheet();
    // Those that came up since the last call.
    std::vector<CVElement> takeElements() { return std::exchange(m_new, {}); }

    void begin(const RFBand&, const RFGob*, int row) override;
    void end() override;
    void beginParagraph(int number, const CVTextCell* around) override;

private:
    // What is painted belongs to an element, or is decoration.
    struct Part {
        int element = 0;
        bool isPicture = false;
    };
    using Line = std::map<const RFGob*, Part>; // the objects of a band in a row

    struct Plan;  // what is known of a report
    struct Shown; // a report as it is read; a nested one for each row of its parent

    Part partOf(const RFBand&, const RFGob*, int row, int parent);
    void beginPage(Shown&);
    void beginReport(Shown&);
    Line readLine(Shown&, const RFBand&, int row);
    void readHeadings(Shown&, const RFBand&, int row, Line&);
    void readRows(Shown&, std::vector<const RFGob*> objects, int row, CVElementKind cells, Line&);
    void readRow(Shown&, std::span<const RFGob* const> objects, int row, CVElementKind cells, Line&);
    void readFreely(Shown&, const std::vector<const RFGob*>& objects, int row, int parent, Line&);
    std::optional<Part> readDrawing(RFInstance&, const RFGob&, int firstRow, int parent);
    int cellOf(int text, const CVTextCell& cell);
    int add(CVElement element);
    Plan& planOf(RFInstance&);
    void tell();

    std::map<const RFInstance*, std::unique_ptr<Plan>> m_plans;
    std::map<std::pair<const RFInstance*, int>, std::unique_ptr<Shown>> m_shown; // by the element that holds it
    std::vector<Part> m_open;                                                    // the innermost last
    std::vector<CVElement> m_new;
    std::map<std::pair<int, int>, int> m_paragraphs;     // by the element of their text and their number
    std::map<std::pair<int, int>, int> m_tables, m_rows; // of texts; each row's first cell is behind it
    int m_count = 0;                                     // of all elements
};
