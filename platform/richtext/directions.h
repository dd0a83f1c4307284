// Which way the letters of a paragraph run when it mixes scripts that are written from the left and from the right.
#pragma once

#include "platform/richtext/rich_text.h"

// Unicode's embedding level of every code unit of the runs, with one for each picture: odd ones run from the right.
// Empty when all runs from the left.
std::vector<std::int8_t> cvDirectionLevels(const CVParagraph&);
