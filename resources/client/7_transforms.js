// The place of a report that the browser builds from XML, and the script that builds it: $A is the address of the style
// sheet, $B that of the rows or the rows themselves, $D the name of its CSS, $0 the depth of its tree.

#s TransformMSXML40
<div id="$N">Rowframe output goes here</div>
<script language="JavaScript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, false);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXSLfile = "$A";
var rfXMLfile = "$B";
rfxml_$N.rfXML = rfxml_$N.loadDocument(rfXMLfile);
#if TREEVIEW
rfxml_$N.rfXSLT = rfxml_$N.createXSLT();
rfxml_$N.restoreTreeContext();
rfxml_$N.renderTreeView();
#endif
#if NOTTREEVIEW
rfxml_$N.rfXSL = rfxml_$N.loadDocument(rfxml_$N.rfXSLfile);
rfxml_$N.rfXSLT = rfxml_$N.createXSLT();
rfxml_$N.doTransform();
#endif
</script>
#es

#s TransformInlineMSXML40
<div id="$N">Rowframe output goes here</div>
<script language="JavaScript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, false);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXSLfile = "$A";
var rfXMLstr = "$B";
rfxml_$N.rfXML = rfxml_$N.loadDocumentString(rfXMLstr);
#if TREEVIEW
rfxml_$N.rfXSLT = rfxml_$N.createXSLT();
rfxml_$N.restoreTreeContext();
rfxml_$N.renderTreeView();
#endif
#if NOTTREEVIEW
rfxml_$N.rfXSL = rfxml_$N.loadDocument(rfxml_$N.rfXSLfile);
rfxml_$N.rfXSLT = rfxml_$N.createXSLT();
rfxml_$N.doTransform();
#endif
</script>
#es

#s TransformMSXML25
<div id="$N">Rowframe output goes here</div>
<script language="JavaScript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, true, false);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXSLfile = "$A";
var rfXMLfile = "$B";
rfxml_$N.rfXML = rfxml_$N.loadDocument(rfXMLfile);
rfxml_$N.rfXSL = rfxml_$N.loadDocument(rfxml_$N.rfXSLfile);
rfxml_$N.doTransform();
</script>
#es

#s TransformMozilla
<div id="$N">Rowframe output goes here</div>
<script language="JavaScript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, true);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXSLfile = "$A";
var rfXMLfile = "$B";
rfxml_$N.rfXML = rfxml_$N.loadDocument(rfXMLfile);
rfxml_$N.rfXSL = rfxml_$N.loadStylesheet(rfxml_$N.rfXSLfile);
rfxml_$N.doTransform();
</script>
#es

#s TransformInlineMozilla
<div id="$N">Rowframe output goes here</div>
<script language="JavaScript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, true);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXSLfile = "$A";
var rfXMLstr = "$B";
rfxml_$N.rfXML = rfxml_$N.loadDocumentString(rfXMLstr);
rfxml_$N.rfXSL = rfxml_$N.loadStylesheet(rfxml_$N.rfXSLfile);
rfxml_$N.doTransform();
</script>
#es

