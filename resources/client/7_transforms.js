// The place of a report that the browser builds from XML, and the script that builds it: $A is the address of the style
// sheet, $B that of the rows or the rows themselves, $D the name of its CSS, $0 the depth of its tree.

#s TransformMSXML40
<div id="$N">Rowframe output goes here</div>
<script type="text/javascript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, false);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXML = rfxml_$N.loadDocument("$B");
rfxml_$N.rfXSLfile = "$A";
#if TREEVIEW rfxml_$N.restoreTreeContext(); rfxml_$N.renderTreeView();#eif#if NOTTREEVIEW rfxml_$N.doTransform();#eif
</script>
#es

#s TransformInlineMSXML40
<div id="$N">Rowframe output goes here</div>
<script type="text/javascript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, false);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXML = rfxml_$N.loadDocumentString("$B");
rfxml_$N.rfXSLfile = "$A";
#if TREEVIEW rfxml_$N.restoreTreeContext(); rfxml_$N.renderTreeView();#eif#if NOTTREEVIEW rfxml_$N.doTransform();#eif
</script>
#es

#s TransformMSXML25
<div id="$N">Rowframe output goes here</div>
<script type="text/javascript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, true, false);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXML = rfxml_$N.loadDocument("$B");
rfxml_$N.rfXSLfile = "$A";
#if TREEVIEW rfxml_$N.restoreTreeContext(); rfxml_$N.renderTreeView();#eif#if NOTTREEVIEW rfxml_$N.doTransform();#eif
</script>
#es

#s TransformMozilla
<div id="$N">Rowframe output goes here</div>
<script type="text/javascript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, true);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXML = rfxml_$N.loadDocument("$B");
rfxml_$N.rfXSLfile = "$A";
#if TREEVIEW rfxml_$N.restoreTreeContext(); rfxml_$N.renderTreeView();#eif#if NOTTREEVIEW rfxml_$N.doTransform();#eif
</script>
#es

#s TransformInlineMozilla
<div id="$N">Rowframe output goes here</div>
<script type="text/javascript">
var rfxml_$N = null;
rfxml_$N = new XMLRF_RendererClass($N, "$N", "$D", $0, false, true);
if ($N != null) $N.xmlRenderer = rfxml_$N;
rfxml_$N.rfXML = rfxml_$N.loadDocumentString("$B");
rfxml_$N.rfXSLfile = "$A";
#if TREEVIEW rfxml_$N.restoreTreeContext(); rfxml_$N.renderTreeView();#eif#if NOTTREEVIEW rfxml_$N.doTransform();#eif
</script>
#es
