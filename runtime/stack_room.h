#pragma once

#include <cstddef>

// How many bytes of its stack this thread has left; 0 when nobody knows.
size_t ShrStackRoom();
