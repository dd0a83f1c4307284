#pragma once

// Every type of value, and all that an update needs.
inline constexpr char16_t kGoods[] = uR"rf(release 25;
table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=char(20) update=yes name=name dbname="name")
  column=(type=decimal(2) update=yes name=price dbname="price") column=(type=date update=yes name=day dbname="day")
  column=(type=number name=weight dbname="weight")
  retrieve="select id, name, price, day, weight from goods where name <> :without order by id"
  arguments=(("without", string)) update="goods" updatewhere=1)
detail(height=80)
column(band=detail id=2 x="0" y="0" width="300" height="70")
compute(band=detail name=left_out x="310" y="0" width="300" height="70" expression="without"))rf";

// Something of every record that an image has.
inline constexpr char16_t kEverything[] = uR"rf(release 25;
rowframe(units=1 timer_interval=500 color=255 print.documentname="Paper" print.page.range="1-2" pointer="Cross!"
  ole.client.class="class" selected.mouse=yes print.columns=2 print.columns.width=300)
header[1](height=20 color="255") header[3](height=30) summary(height=10) footer(height=11 pointer="Beam!")
detail(height=25 height.autosize=yes)
table(column=(type=long key=yes identity=yes name=id dbname="t.id" validation="id > 0" validationmsg="'no'")
  column=(type=char(10) update=yes name=name dbname="t.name" dbalias="n" initial="x" values="A	a/")
  column=(type=decimal(2) name=price dbname="t.price") column=(type=datetime name=seen dbname="t.seen")
  column=(type=real name="Odd Name" dbname="t.odd") column=(type=timestamp name=stamp dbname="t.stamp")
  retrieve="select * from t where id in (:ids) and seen > :since" arguments=(("ids", numberlist, "more"), ("since", date))
  insert.method.type=SP insert.method="add" insert.method.arguments=(("a", COLUMN=("id", NEW, INOUT)),
    ("b", EXPRESSION=("price * 2")), ("c", COMPUTE=("total")), ("d", UNUSED))
  delete.method.type=WS delete.webservice=(wsdl="w" method="drop" resultsetparm=0)
  update="t" updatewhere=2 updatekeyinplace=yes sort="name DS, #5 A, price * 2 D" filter="name <> 'z' \\s"
  language="sql" sort.sequence="seq" crosstabdata(1)="one")
data(1, "a", 1.50, 2024-01-31 10:20:30:000123, 0.5, "0x01", 2, null, null, null, null, null)
group(level=1 header.height=12 trailer.height=13 by=("name", "id > 1") newpage=yes sort="sum(price for group 1) D"
  header.color="77")
group(level=2 header.height=1 trailer.height=2 by=(1) resetpagecount=yes header.suppress=yes)
compute(band=summary name=total x="1" y="1" width="50" height="9" expression="sum(price for all distinct id) + later")
compute(band=trailer.1 name=later x="1" y="1" width="50" height="9" crosstab.repeat=yes
  expression="case(id when 1, 3 to 4 then large(price, id, 2 for group 1) when is > 9 then cumulativesum(price) else 0)")
compute(band=footer name=broken x="1" y="1" width="50" height="9" expression="no_such_thing + 1")
compute(band=header[3] name=mixed x="1" y="1" width="50" height="9"
  expression="if(name like 'a%' and id in (1, 2), string(seen[-1]), string(2024-01-01)) + string(count(id for page))")
text(band=header name=title text="Größe 漢" x="10	10 + id" y="2" width="30" height="9" font.face="Serif" tabsequence=5
  html.link="there" html.linkargs="a='id' | b='name'" tooltip.tip="tip")
line(band=background name=rule x1="0" y1="1" x2="90" y2="1" pen.width="2")
rectangle(band=foreground name=box x="1" y="2" width="3" height="4" brush.hatch="6")
roundrectangle(band=detail name=rounded x="1" y="2" width="3" height="4" ellipseheight="5" ellipsewidth="6")
ellipse(band=header.2 name=round x="1" y="2" width="3" height="4")
groupbox(band=detail name=frame text="Frame" x="1" y="2" width="3" height="4")
bitmap(band=detail name=picture filename="none.png" x="1" y="2" width="3" height="4" stretch="1")
button(band=detail name=push text="Push" x="1" y="2" width="3" height="4" enabled=no action="3")
column(band=detail id=1 name=as_edit x="1" y="2" width="3" height="4" edit.format="0" accelerator="k")
column(band=detail id=2 name=as_list x="1" y="2" width="3" height="4" ddlb.limit=3)
column(band=detail id=5 name=as_box x="1" y="2" width="3" height="4" checkbox.text="t" checkbox.on="1" checkbox.off="0")
column(band=detail id=2 name=as_radio x="1" y="2" width="3" height="4" radiobuttons.columns=2)
column(band=detail id=2 name=as_child x="1" y="2" width="3" height="4" ddrf.name=kinds ddrf.displaycolumn=a ddrf.datacolumn=b)
column(band=detail id=4 name=as_mask x="1" y="2" width="3" height="4" editmask.mask="dd.mm." editmask.ddcalendar=yes)
column(band=detail id=2 name=as_ink x="1" y="2" width="3" height="4" inkedit.limit=4 ink.color=9)
column(band=detail id=2 name=as_rich x="1" y="2" width="3" height="4" richedit.limit=4)
sparse(names="name	id")
htmltable(border="1" stylesheet="p {}") htmlgen(selflink="me" selflinkargs="a='id'" pagingmethod=1)
export.xml(usetemplate="one" metadatatype=1 template=(name="one" xml="<a/>" encoding="UTF-8") template=(name="two" xml="<b/>"))
import.xml(trace=yes tracefile="log") export.pdf(method=2 nativepdf.author="me" nativepdf.subject="")
export.xhtml(template=(name="page" xhtml="<p/>"))
tree(type=1 indent=7 defaultexpandtolevel=2 rtollayout=yes level=(expandedtreenodeiconname="a.png") level=())
viewport3d(camera.distance=9 rotation.x="5"))rf";
