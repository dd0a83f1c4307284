// What the model tells and asks a report whose rows, and perhaps columns, are worked out from other rows: a crosstab.
#pragma once

#include "rf/engine/report/instance.h"

#include <span>

class RFColumnTable;
struct ShrDbColumn;

inline constexpr int kMostCrosstabColumns = 300;

class RFDerivation {
public:
    virtual ~RFDerivation() = default;

    // The report whose columns and objects are the templates of those shown. Requests about objects go there. Null
    // when there is none, and in static mode.
    virtual RFInstance* designCopy() const = 0;
    virtual bool isInStaticMode() const = 0;

    // The hidden report that a retrieve of these columns fills.
    virtual std::shared_ptr<RFInstance> sourceFor(std::span<const ShrDbColumn> result) = 0;
    // From now on these are the source rows. Throws when the host destroyed the report.
    virtual void RebuildDerivedData(std::shared_ptr<RFInstance> source) = 0;
    virtual void FreeDerivedSourceRows() = 0;
    virtual RFColumnTable* sourceTable() const = 0; // null before there are any

    // Nested in another report, it has a source and columns of its own for each row of the parent.
    struct Parked {
        virtual ~Parked() = default;
    };
    virtual std::unique_ptr<Parked> park() = 0;
    // Takes the parked state back for the rows that the table has just been given; null when they are new. True when
    // the report has other objects now.
    virtual bool resume(std::unique_ptr<Parked>) = 0;
    // Works the rows out again when the crosstab got other rows, columns or values in its definition while they were
    // parked. Throws when the host destroyed the report.
    virtual void catchUp() = 0;

    virtual int rowKeyCount() const = 0;  // the first columns, which name the rows
    virtual bool foundNoKeys() const = 0; // for columns: the retrieve brought no rows
    // The column shows this value, from 1; and has this key at a level that counts from the innermost, from 1.
    virtual bool IsDerivedColumn(int column, int value) const = 0;
    virtual bool MatchDerivedColumn(int column, int value, int level, std::u16string_view key) const = 0;
};

struct RFDerivationHolder {
    std::unique_ptr<RFDerivation> derivation;
};

// Null for a report that holds its own rows.
inline RFDerivation* rfDerivationOf(const RFInstance& instance) {
    const RFDerivationHolder* holder = instance.states.find<RFDerivationHolder>();
    return holder ? holder->derivation.get() : nullptr;
}

inline RFInstance* rfDesignCopyOf(const RFInstance& instance) {
    const RFDerivation* derivation = rfDerivationOf(instance);
    return derivation ? derivation->designCopy() : nullptr;
}
