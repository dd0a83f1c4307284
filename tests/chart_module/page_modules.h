/*
 * Gives page modules a send function and a place for the help topic.
 */
#pragma once

#include <cstdint>

struct PageHost {
    int64_t (*send)(uint32_t window, uint32_t message, int64_t first, int64_t second);
    int32_t helpTopic = 0;
};
