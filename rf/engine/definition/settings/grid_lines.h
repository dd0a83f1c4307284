#pragma once

// What "grid.lines" says. Open columns stand apart, and only their rows have lines between them, as in a table on
// paper. In a form, the text of an open field then has air within its frame.
enum class RFGridLines { all = 0, none = 1, onScreen = 2, onPaper = 3, open = 4 };
