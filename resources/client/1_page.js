// What one page says about its report. Texts arrive as strings of the script, with their quotes.

#s ControlCreation
var $N = new HTRF_RowframeClass("$N");
#es

// Counts of shown, deleted, filtered and modified rows; $4 rows in a line; $A the sort; $B whether objects have places;
// $D the way of paging; $9 whether anything waits to be saved, on whatever page; $S the colour of selected rows.
#s ControlState
$N.rowCount = $0; $N.rowsPerDetail = $4; $N.b4GLWeb = $5; $N.bHasRowFocusIndicator = $6;
$N.bSelectNodeByMouse = $7; $N.bReadOnly = $8; $N.isChanged = $9; $N.selectedRowColor = "$S"; $N.pagingMode = $D;
#ifdef CLIENTSCRIPTABLE
$N.deletedCount = $1; $N.filteredCount = $2; $N.modifiedCount = $3; $N.sortString = $A; $N.bStylePositioning = $B;
$N.bScriptable = true;
#endif
#if CLIENTEVENTS $N.bClientEvents = true; #eif#if CLIENTVALIDATION $N.bClientValidation = true; #eif
#es

// $0 the presentation style, $1 the markup (0 HTML, 1 XHTML, 2 XML), $R the current row; then what users are told.
#s ControlInfo
$N.processing = $0; $N.renderFormat = $1; $N.printPreview = $5; $N.currentRow = $R;
$N.messages = {required: $A, invalid: $B, noCriterion: $D};
#es

// That of the current row, without which the server did not save.
#s MissingItem
$N.missingColumn = $C;
#es

// [row, reason]
#s RefusedRows
$N.refusals = [$A];
#es

#s RowFocusIndicator
$N.indicator = {x: $0, y: $1, isFrame: $5};
#es

// $0 is the number of this page, $B when it was made, $D the names of posts that were saved lately.
#s AssignContext
$N.context = $A; $N.page = $0; $N.madeAt = $B; $N.saved = [$D];
#es

// Where rows of page $0 stand now that cannot be known by their keys: their numbers there and here, or -1.
#s FoundRows
$N.answered = $0; $N.found = new Map([$A]);
#es

#s QueryModeOn
$N.bQueryMode = true;
#es

// The rows are only those that fit.
#s RowsOfSearch
$N.isSearched = true;
#es

#s QuerySortOn
$N.bQuerySort = true;
#es

#s ShareData
if (typeof $M != "undefined") $N.share($M);
#es

#s NSLayerFormCtrl
$N.layerForms[$4] = "$N_dataForm";
#es

#s FormFieldAssign
#ifdef NOT4GLWEB
$N.assignForm("$N");
#endif
#es

// $A is the name of the report whose page this one stands in.
#s NestedFormFieldAssign
$N.owner = $A;
$N.assignForm("$A");
#es

// The page holds the rows from $0 up to, but without, $1.
#s ControlCompletion
$N.complete($0, $1#if NOT4GLWEB , "$N_dataForm"#eif);
#ifdef DYNAMICEVENTHOOK
$N.hookElementsEvent();
#endif
#es

#s IntlDateFormats
var RF_shortDateFormat = $A, RF_longDateFormat = $B, RF_timeFormat = $D, RF_dateNames = $E, RF_minutesOfZone = $0, RF_language = $S;
#es

// What people write there beside it: the words of days, times and money, other ways to write numbers, and the signs that
// keyboards have in the place of plain ones.
#s IntlInput
var RF_words = $A, RF_currencies = $B, RF_numberWays = $D, RF_keyboardSigns = $E, RF_firstDayOfWeek = $0, RF_hasBothOrders = $5, RF_hasBritishWays = $6, RF_otherYear = $1;
#es

#s IntlNumberFormats
var RF_posCurrencyFormat = $A, RF_negCurrencyFormat = $B, RF_decimalChar = $D, RF_thousandsChar = $E, RF_currencySymbol = $S, RF_farGroupDigits = $0;
#es

// Calls that the renderer finishes
#s RowCreation
$N.rows[$R] = HTRF_Row(#es
#s ClientSideRowCreation
$N.newRowText = "HTRF_Row(#es
#s RowInfoCreation
$N.setRowInfo($R,#es
#s RowInfoCreationWithKey
$N.setRowInfo($R,$N.rows[$R][0].key#es
#s ColumnCreation
$N.cols[$C] = new HTRF_ColumnClass(#es

// Objects, named $G. $0 its place in a line, $1 its band, $3 the longest text, $4 the digits behind the point, $A the
// colour of its letters; $S is the function that formats, $D and $E are formats or functions that give one.
#s DefineColumnGob
$N.gobs[$G] = new HTRF_GobClass($G, {column: $C, rowInDetail: $0, band: $1, limit: $3, scale: $4, bRequired: $5,
  bNilIsNull: $6, bFocusRect: $7, bCalendar: $8, bMasked: $9, color: "$A", format: $S, displayFormat: $D, editFormat: $E});
#es

#s DefineComputeGob
$N.gobs[$G] = new HTRF_GobClass($G, {band: $1, computeFunction: $B, color: "$A", format: $S, displayFormat: $D});
#es

#s DependentColumn
$N.cols[$C].objects.push($N.gobs[$G]);
#es

#s DependentCompute
$N.cols[$C].computes.push($N.gobs[$G]);
#es

// Only the server computes $G; $5 when it depends on other rows, too.
#s DependentServerCompute
$N.cols[$C].serverComputes.push({name: $G, isOfRows: $5});
#es

#s EditmaskFunctions
$N.gobs[$G].setMask($E, $S);
#es

#s ColumnClassDisplayAndDataValues
$N.cols[$C].codes[$0] = [$D, $E];
#es

#s CodeTableFunctions
$N.gobs[$G].useCodeTable($N.cols[$C].codes, $D);
#es

#s ExprFunction
function $S(exprCtx) {
    var result;
$B    return result;
}
#es

// The list of object $G in the page of $S: its elements' ids begin with $A, those of its $0 rows with $B.
#s DropDownRFFrame
$S.gobs[$G].frame = new HTRF_DropDownFrame($S, "$A", "$B", $0);#es
