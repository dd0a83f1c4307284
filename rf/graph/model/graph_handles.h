// The charts that hosts may know of. A handle is a number that is never given twice, so that one whose chart is gone
// finds nothing.
#pragma once

#include <cstdint>
#include <memory>

class BGRGRAPH;

enum class BGRHandle : uintptr_t { none = 0 };

// Keeps the chart until it is destroyed by its handle. Whoever works on it holds it meanwhile.
BGRHandle zivRegisterGraph(std::shared_ptr<BGRGRAPH>);
std::shared_ptr<BGRGRAPH> zivFindGraph(BGRHandle);
bool zivDestroyGraph(BGRHandle);
BGRHandle zivLastGraph(); // also when it is gone
