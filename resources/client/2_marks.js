// The marks on elements: the report $N, the row, the column, the object $G and its band $1. Pages with DYNAMICEVENTHOOK
// have them too, but for the first. A section's text begins right behind its name.

// Controls; $0 is 1 for upper and 2 for lower case, $S holds the values of a check box.
#s InputEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#if AUTOSELECT  autoselect=1#eif#es
#s InputEventsEdit rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#if AUTOSELECT  autoselect=1#eif casetype=$0#es
#s InputEventsWithAcceptText rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#es
#s InputEventsCalendar rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#if AUTOSELECT  autoselect=1#eif iscalendar=1#es
#s InputEventsRadio rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#es
#s InputEventsCheckbox rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1$S#es
#s ReadOnlyRadioEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1 cvnetreadonly=1#es
#s ReadOnlyCheckboxEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1$S cvnetreadonly=1#es

// Fields with a frame, and that frame in the page of $S.
#s InputEventsDDRFText rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#if AUTOSELECT  autoselect=1#eif isddrf=1#es
#s InputEventsDDRFTextIE6 rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#if AUTOSELECT  autoselect=1#eif isddrf=1#es
#s InputEventsDDRF rflist=$S rflistrows=$0#es

// What is only clicked; $A is the key of a heading that sorts, $S its type.
#s TextEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#es
#s TextEventsSort rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1 rfsort="$A" rfsorttype="$S"#es
#s AnchorEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#es
#s ImgEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1#es
#s ComputeEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1 iscomp=1#es
#s RegionEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{@row+$I}"#eif bandid=$1#if XMLWEB  row="$R"#eif#es
#s DoubleClickedEvent rfdoubleclick=1#es
#s RButtonDownEvent rfrightbutton=1#es

// Buttons with the action $A.
#s ButtonEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1 rfaction="$A"#es
#s DetailBandButtonEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1 rfaction="$A"#es
#s ImageButtonEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1 rfaction="$A"#es
#s CSPagingButtonEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif gobname="$G" bandid=$1 rfaction="$A" rfclientpaging=1#es

// The icons of a tree.
#s TVExpandIconEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif id="$S" rftree=expand#es
#s TVCollapseIconEvents rf=$N #if NOTXMLWEB rowno=$R#eif#if XMLWEB rowno="{../@row+$I}"#eif id="$S" rftree=collapse#es

// Ids
#s CellControlId ID="$N_$R_$C" #es
#s DDRFCellControlId DDRFID="$N_$R_$C" #es
