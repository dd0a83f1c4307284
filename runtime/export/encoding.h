#pragma once

// Of a text file, by the numbers that hosts use. Without one, the user's code page counts.
enum class ShrEncoding { none = -1, codePage = 2, utf8 = 4, utf16LowFirst = 8, utf16HighFirst = 9 };
