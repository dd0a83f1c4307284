// Everything that a transaction does up to the next commit or rollback. Whoever has written something in it may ask
// later what has become of that.
#pragma once

#include <atomic>
#include <memory>

struct ShrDbPieceOfWork {
    enum class End { none, committed, takenBack };
    std::atomic<End> end = End::none; // others may ask on their own thread
};
using ShrDbKeptPiece = std::shared_ptr<const ShrDbPieceOfWork>;
