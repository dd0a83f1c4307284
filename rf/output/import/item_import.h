// A text on its way from a file into an item: converted, checked as typed texts are, and stored. Both kinds of import
// use it, by position and by name, so that a value gets the same answer from each format.
#pragma once

#include "rf/engine/report/instance.h"
#include "rf/engine/report/messages.h"
#include "rf/engine/rows/store/column_table.h"
#include "rf/engine/rows/store/given_item.h"
#include "runtime/text/number_input.h"

#include <functional>
#include <map>
#include <optional>

class RFRowframe;

class RFItemImport {
public:
    using Text = std::optional<std::u16string_view>; // nothing: null
    // What does not fit a column whole: digits behind the point, the time of a day, a word that a box does not know.
    enum class Misfit { adapted, refused };

    // The place in the source is only asked for when a value is refused.
    RFItemImport(RFRowframe& report, ShrRegion region, Misfit misfit, std::function<std::u16string()> place);
    ~RFItemImport();

    RFColumnTable& table() const { return *m_table; } // of the report that owns the rows
    int columnCount() const;
    bool isFilled(int column) const; // calculated columns and blobs are not
    bool takesAnyText(int column) const;
    bool isTooLong(int column, std::u16string_view text) const; // also an empty one
    int digitsKept(int column) const;                           // behind the point; below 0 where that is not known
    bool isWhole(int column) const { return digitsKept(column) == 0; }
    bool isCode(int column, std::u16string_view text) const;

    void beginRow(); // with the first values of all columns
    void beginCriteria(int row) { m_row = row; }
    int row() const { return m_row; }
    // False ends the import.
    bool put(int column, std::u16string_view text);
    bool putNull(int column, RFNullKind kind = RFNullKind::given);
    bool refuse(int column, std::u16string_view text, std::u16string_view why);

    void finish(); // the rows are shown, and the first item that was left out is chosen

    std::map<int, std::u16string> names; // by column, where its own has more than that
    std::u16string nameOf(int column) const {
        const auto name = names.find(column);
        return name == names.end() ? table().columns[size_t(column)].name : name->second;
    }
    RFValueType typeOf(int column) const { return table().columns[size_t(column)].type; }

private:
    struct Target;

    void findTargets();
    std::optional<RFValue> parse(std::u16string_view text, RFValueType type, int digitsKept = kShrAnyDigits) const;
    std::optional<RFValueView> convert(int column, Text text) const;
    bool meetsRules(int column, Text text, const RFValueView& value) const;
    template <typename Work>
    std::invoke_result_t<Work> whileChecking(Text text, Work work) const;
    std::optional<std::u16string> listedValue(int column, std::u16string_view text) const;
    bool putCode(int column, Text text);
    bool reject(int column, const std::optional<std::u16string>& text, RFMessage message, std::u16string_view why = {});
    std::u16string complaint(int column, Text text, RFMessage message) const;
    std::u16string reason(int column, Text text, RFMessage message, std::u16string_view why) const;
    std::u16string wordsOf(int column) const;
    std::u16string wanted(int column, std::u16string_view text) const;

    RFRowframe& m_report;
    RFInstance& m_instance;
    const ShrRegion m_region;
    const Misfit m_misfit;
    const std::function<std::u16string()> m_place;
    const bool m_takesCriteria;
    RFColumnTable* m_table = nullptr;
    std::vector<Target> m_targets; // by column
    int m_row = 0;
    std::pair<int32_t, int> m_firstGap; // id of the row, and column; where users went on without a value
};
