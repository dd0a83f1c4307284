// What the numbers mean by which definitions name styles and actions. docs/reference.md has all of them.
#pragma once

// rowframe.processing
inline constexpr char kRowsStyle[] = "0", kGridStyle[] = "1", kLabelStyle[] = "2", kCrosstabStyle[] = "4",
                      kCompositeStyle[] = "5", kLetterStyle[] = "7", kTreeStyle[] = "8", kTreeGridStyle[] = "9";

// The action of a button
inline constexpr char kNoAction[] = "0", kRetrieveTellingRows[] = "1", kRetrieve[] = "2", kSort[] = "8",
                      kDeleteRow[] = "10", kAppendRow[] = "11", kInsertRow[] = "12", kSave[] = "13",
                      kSaveRowsAs[] = "14", kPrint[] = "15", kPreview[] = "16", kSearch[] = "18", kClearSearch[] = "20";
