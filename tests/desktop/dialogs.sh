#!/usr/bin/env bash
# dialogs.sh BIN SOURCES: at a real X server, somebody works in the program and its dialogs, partly without a mouse.
source "$(dirname "$0")/desktop.sh"

cat >"$work/letters.srf" <<'SRF'
release 25;
rowframe(units=1 print.documentname="Letters") header(height=40) detail(height=20)
table(column=(type=char(1) name=letter dbname="letter" update=yes) column=(type=long name=id dbname="id" key=yes)
  retrieve="select letter, id from letters where id >= :first" arguments=(("first", number)) update="letters")
button(band=header text="&Sort" action="8" x="5" y="5" width="80" height="28" enabled=yes)
column(band=detail id=1 x="5" y="0" width="80" height="18" tabsequence=10)
SRF
sql() { /usr/bin/python3 -c 'import sqlite3, sys
with sqlite3.connect(sys.argv[1]) as db: print(*(row[0] for row in db.execute(sys.argv[2])))' "$work/letters.db" "$1"; }
sql "create table letters as select 'a' letter, 1 id union select 'd', 2 union select 'b', 3 union select 'c', 4"

start "Specify Retrieval Arguments" "$bin/rowframe" "$work/letters.srf" --db "$work/letters.db" --show --update
xdotool key 2 Return
until_true "the rows are shown" is_active Letters
sleep 0.5
click 40 18
until_true "the sort dialog opens" is_active "Specify Sort Columns"
sleep 0.5
dialog=$(xdotool getactivewindow)
xdotool mousemove --window "$dialog" 40 46 mousedown 1 sleep 0.2 \
  mousemove --window "$dialog" 300 110 sleep 0.2 mouseup 1 sleep 0.2 key Return
until_true "the dialog closes" is_active Letters
sleep 0.5
xdotool key ctrl+a z # into what is the first row now
sleep 1
close_saving
end
[ "$(sql "select letter from letters order by id")" = "a d z c" ] || { sql "select letter from letters order by id"; exit 1; }

echo "Without a mouse, rows are sorted and the nodes of a tree opened"
start Letters "$bin/rowframe" "$work/letters.srf" --db "$work/letters.db" --arg 1 --show --update
xdotool key alt+s
until_true "the sort dialog opens" is_active "Specify Sort Columns"
sleep 0.5
xdotool key Down space Tab space Return # the second column becomes the key, and descends
until_true "the dialog closes" is_active Letters
sleep 0.5
xdotool key ctrl+a e
sleep 1
close_saving
end
[ "$(sql "select letter from letters order by id")" = "a d z e" ] || { sql "select letter from letters order by id"; exit 1; }
sql "update letters set letter = 'c' where id = 4"

echo "Where a dialog has too little room, it is scrolled"
QT_SCALE_FACTOR=3 start Letters "$bin/rowframe" "$work/letters.srf" --db "$work/letters.db" --arg 1 --show --update
xdotool key alt+s
until_true "the sort dialog opens" is_active "Specify Sort Columns"
sleep 0.5
eval "$(xdotool getactivewindow getwindowgeometry --shell)"
[ "$WIDTH" -le 1024 ] && [ "$HEIGHT" -le 768 ] || { echo "the dialog is ${WIDTH}x$HEIGHT"; exit 1; }
xdotool key Down space Tab space Return
until_true "the dialog closes" is_active Letters
sleep 0.5
xdotool key ctrl+a f
sleep 1
close_saving
end
[ "$(sql "select letter from letters order by id")" = "a d z f" ] || { sql "select letter from letters order by id"; exit 1; }
sql "update letters set letter = 'c' where id = 4"

cat >"$work/parts.srf" <<'SRF'
release 25;
rowframe(units=1 processing=8 print.documentname="Parts") header(height=0) detail(height=20)
table(column=(type=long name=id dbname="id" key=yes) column=(type=char(9) name=kind dbname="kind")
  column=(type=char(9) name=name dbname="name" update=yes) update="parts"
  retrieve="select id, kind, name from parts order by kind, id")
group(level=1 header.height=20 trailer.height=0 by=("kind"))
tree(type=1 indent=20 defaultexpandtolevel=1)
column(band=header.1 id=2 x="30" y="0" width="80" height="18")
column(band=detail id=3 x="50" y="0" width="80" height="18" tabsequence=10)
SRF
sql "create table parts as select 1 id, 'bolt' kind, 'a' name union select 2, 'nut', 'b' union select 3, 'nut', 'c'"
start Parts "$bin/rowframe" "$work/parts.srf" --db "$work/letters.db" --show --update
xdotool key Down Down Right Down Down ctrl+a x
sleep 1
close_saving
end
[ "$(sql "select name from parts order by id")" = "a b x" ] || { sql "select name from parts order by id"; exit 1; }

# Measuring its text for the generator must not cost the window its display.
start rowframe env -u QT_QPA_PLATFORM "$bin/rowframe" --db "$work/letters.db" --select "select letter, id from letters" \
  --style graph --show
xdotool key alt+F4
end

echo "Closing the window keeps changes that cannot be saved, until somebody gives them up"
# close_refused KEY: for the message that says why
close_refused() {
  sleep 1 # closing does not queue behind the keys
  xdotool key alt+F4
  until_true "it asks, or tells what was wrong" is_active 'Rowframe.*'
  ! is_active Rowframe || xdotool key Return # saves
  until_true "the failure is shown" is_active "Rowframe Error"
  xdotool key "$1"
}
is_back() { until_true "the window is back" is_active Letters; sleep 0.5; }
start Letters "$bin/rowframe" "$work/letters.srf" --db "$work/letters.db" --arg 1 --show --update
sql "create trigger guard before update on letters begin select raise(abort, 'locked for today'); end"
xdotool key ctrl+a y
close_refused Return
is_back
xdotool key Down ctrl+a x
close_refused Return
is_back
sql "drop trigger guard"
xdotool key alt+F4
end
[ "$(sql "select letter from letters order by id")" = "y d x c" ] || { sql "select letter from letters order by id"; exit 1; }

start Letters "$bin/rowframe" "$work/letters.srf" --db "$work/letters.db" --arg 1 --show --update
sql "create trigger guard before update on letters begin select raise(abort, 'locked for today'); end"
xdotool key ctrl+a w
close_refused Return
is_back
xdotool key alt+F4
until_true "it asks" is_active Rowframe
xdotool key alt+w
until_true "it ends" is_gone $pid
! wait $pid || { echo "lost changes count as success"; exit 1; }
grep -q "locked for today" "$work/said"

echo "One refused row is given up while closing, and the others are saved"
sql "drop trigger guard"
sql "create trigger guard before update on letters when new.letter = 'q' begin select raise(abort, 'no q'); end"
start Letters "$bin/rowframe" "$work/letters.srf" --db "$work/letters.db" --arg 1 --show --update
xdotool key ctrl+a q Down ctrl+a f
close_refused alt+u
end
[ "$(sql "select letter from letters order by id")" = "y d f c" ] || { sql "select letter from letters order by id"; exit 1; }

echo "Esc ends a save that waits for somebody else's lock, and nothing is lost"
start Letters "$bin/rowframe" "$work/letters.srf" --db "$work/letters.db" --arg 1 --show --update
xdotool key ctrl+a k
sleep 1
/usr/bin/python3 -c 'import sqlite3, sys, time
db = sqlite3.connect(sys.argv[1], isolation_level=None)
db.execute("begin immediate")
print("locked", flush=True)
time.sleep(60)' \
  "$work/letters.db" >"$work/lock" &
locker=$!
until_true "somebody has the lock" grep -q locked "$work/lock"
close_saving
until_true "the save tells that it waits" xdotool search --onlyvisible --name "^Saving changes$"
xdotool key Escape
is_back
kill $locker
xdotool key alt+F4
end
[ "$(sql "select letter from letters order by id")" = "k d f c" ] || { sql "select letter from letters order by id"; exit 1; }

echo "Somebody waits for the rows of a select, has enough of them, and sees those that had come, but wants no file of them"
echo old >"$work/part.json"
start Retrieving "$bin/rowframe" --db "$work/letters.db" --show -o "$work/part.json" \
  --select "with recursive n (i) as (select 1 union all select i + 1 from n) select i from n"
xdotool key Escape
until_true "the rows are shown" is_active rowframe
xdotool key alt+F4
until_true "it asks whether to write them" is_active "Rowframe Error"
xdotool key alt+n
until_true "it ends" is_gone $pid
! wait $pid && [ "$(cat "$work/part.json")" = old ] || { cat "$work/said"; head -c 99 "$work/part.json"; exit 1; }

echo "Who changed nothing hears nothing of saving"
"$bin/rowframe" --db "$work/letters.db" --select "select count(*) as n from letters" -o "$work/count.srf"
start rowframe "$bin/rowframe" "$work/count.srf" --db "$work/letters.db" --show --update
xdotool key alt+F4
end

echo "Enter leads from row to row in a generated grid, also in a column of long texts"
sql "create table notes (id integer primary key, note varchar(200))"
sql "insert into notes values (1, 'a'), (2, 'b'), (3, 'c')"
start rowframe "$bin/rowframe" --db "$work/letters.db" --select "select id, note from notes" --show --update
xdotool key ctrl+a type first
xdotool key Return ctrl+a type second
xdotool key Return ctrl+a type third
xdotool key shift+Return End type !
sleep 1
close_saving
end
[ "$(sql "select note from notes order by id")" = "first second! third" ] || { sql "select note from notes order by id"; exit 1; }

echo "Selected cells are copied and pasted; a drag that begins in the editor is over with its button"
start rowframe "$bin/rowframe" --db "$work/letters.db" --select "select id, note from notes" --show --update
grid=$(xdotool getactivewindow)
# drag Y1 Y2: down the column of notes
drag() {
  xdotool mousemove --window "$grid" 115 "$1" mousedown 1 sleep 0.2 mousemove --window "$grid" 120 $(($1 + 12)) sleep 0.2 \
    mousemove --window "$grid" 125 "$2" sleep 0.3 mouseup 1 sleep 0.2
}
drag 40 80
drag 60 80
xdotool key ctrl+c
click 115 40
xdotool key ctrl+a ctrl+v
sleep 1
close_saving
end
[ "$(sql "select note from notes order by id")" = "second! third third" ] || { sql "select note from notes"; exit 1; }

echo "A select asks for its arguments, too, and Reload for others"
start "Specify Retrieval Arguments" \
  "$bin/rowframe" --db "$work/letters.db" --select "select id, note from notes where id = :id" --show --update
xdotool type 5/3/2026 # may be two days
xdotool key Return
until_true "it tells why not" is_active "Rowframe Error"
xdotool key Return
until_true "it asks once more" is_active "Specify Retrieval Arguments"
sleep 0.5
xdotool key 2 Return
until_true "the rows are shown" is_active rowframe
sleep 0.5
xdotool key alt+r
until_true "it asks again" is_active "Specify Retrieval Arguments"
sleep 0.5
xdotool key ctrl+a 3 Return
until_true "the others are shown" is_active rowframe
sleep 0.5
xdotool key ctrl+a x
sleep 1
close_saving
end
[ "$(sql "select note from notes order by id")" = "second! third x" ] || { sql "select note from notes"; exit 1; }

echo "Ctrl+S saves into the report file that somebody takes along"
"$bin/rowframe" --db "$work/letters.db" --select "select id, note from notes" -o "$work/away.kvr"
start rowframe "$bin/rowframe" "$work/away.kvr" --show -o "$work/away.kvr"
xdotool key Tab ctrl+a type offline
xdotool key ctrl+s
sleep 1
kill -9 $pid && wait $pid 2>/dev/null || true
"$bin/rowframe" "$work/away.kvr" | grep -q offline || { "$bin/rowframe" "$work/away.kvr"; exit 1; }

echo "What was typed there outlives the end of the program, once the row is left"
start rowframe "$bin/rowframe" "$work/away.kvr" --show -o "$work/away.kvr"
xdotool key Tab ctrl+a type ended
xdotool key Return
sleep 1
kill -9 $pid && wait $pid 2>/dev/null || true
"$bin/rowframe" "$work/away.kvr" | grep -q ended || { "$bin/rowframe" "$work/away.kvr"; exit 1; }

echo "What the database refuses of a nested report is told, and the window opens"
sql "create table lamps (no integer primary key, note integer, part text)"
sql "insert into lamps values (1, 1, 'lamp')"
"$bin/rowframe" --db "$work/letters.db" --select "select no, part from lamps where note = :note" --arg 1 -o "$work/lamps.srf"
"$bin/rowframe" --db "$work/letters.db" --select "select id, note from notes" -o "$work/whole.srf"
echo 'report(band=detail name=used dataobject="lamps" nest_arguments=(("id")) x="6000" y="0" width="9000" height="900")' \
  >>"$work/whole.srf"
"$bin/rowframe" "$work/whole.srf" --db "$work/letters.db" -o "$work/whole.kvr"
sanitizer=$(ldd "$bin/librowframe.so" | awk '/libasan/ { print $3 }') # has to be loaded first
LD_PRELOAD=$sanitizer ASAN_OPTIONS=detect_leaks=0 PYTHONPATH="$sources/examples" \
  /usr/bin/python3 -B - "$bin/librowframe.so" "$sources/include" "$work/whole.kvr" <<'PY'
import rowframe, sys
rf, file = rowframe.Library(*sys.argv[1:3]), sys.argv[3]
report = rowframe.Report(rf, rf.rfLoadFile(file, None))
window = rf.rfCreateWindow(None, None, rf.RF_DATA_STORE, 0, 0, 0, 0, 0, None, None, report)
rf.rfLoadData(file, window)
rowframe.Report(rf, report.AcquireNestedInstance("used", 1)[0]).part[1] = "bulb"
rf.rfSaveAs(window, file, 12, 0)
PY
sql "update lamps set part = 'tube'"
start "Rowframe Error" "$bin/rowframe" "$work/whole.kvr" --db "$work/letters.db" --show --update
xdotool key Return
until_true "the rows are shown" is_active rowframe
kill -9 $pid && wait $pid 2>/dev/null || true

echo "A new row is not saved without the values that it requires; Esc leads back from the preview, and typing goes on after a PDF"
cat >"$work/people.srf" <<'SRF'
release 25;
rowframe(units=1 print.documentname="People") header(height=40) detail(height=20)
table(column=(type=long name=id dbname="id" key=yes update=yes) column=(type=char(9) name=name dbname="name" update=yes)
  retrieve="select id, name from people" update="people")
button(band=header text="&New" action="11" x="5" y="5" width="80" height="28" enabled=yes)
button(band=header text="Preview" action="16" x="95" y="5" width="80" height="28" enabled=yes)
button(band=header text="&Save as" action="14" x="185" y="5" width="80" height="28" enabled=yes)
column(band=detail id=1 x="5" y="0" width="80" height="18" tabsequence=10)
column(band=detail id=2 x="95" y="0" width="80" height="18" tabsequence=20 edit.required=yes edit.nilisnull=yes)
SRF
sql "create table people (id integer, name text check (name <> '?'))"
sql "insert into people values (1, 'Ann')"
start People "$bin/rowframe" "$work/people.srf" --db "$work/letters.db" --show --update
click 130 18
sleep 1
xdotool key Escape
sleep 0.5
xdotool key Tab alt+s
until_true "it asks for a file" is_active "Save As"
xdotool type "$work/people.pdf"
until_true "the name is taken" answered "Save As"
until_true "the file is there" test -s "$work/people.pdf"
until_true "the window has the keys again" is_active People
sleep 1
xdotool key ctrl+a type Eve
xdotool key alt+n 2
close_refused Return
until_true "the window is back" is_active People
sleep 0.5
xdotool type Bo
sleep 1
xdotool key alt+F4
end
[ "$(sql "select id || name from people order by id")" = "1Eve 2Bo" ] || { sql "select id || name from people"; exit 1; }

echo "Imported rows that the database refuses are mended in the window"
printf 'id,name\n3,?\n4,Dan\n' >"$work/new.csv"
start People "$bin/rowframe" "$work/people.srf" --db "$work/letters.db" --import "$work/new.csv" --show --update
close_refused Return
until_true "the window is back" is_active People
sleep 0.5
xdotool type Cy
sleep 1
xdotool key alt+F4
end
[ "$(sql "select id || name from people order by id")" = "1Eve 2Bo 3Cy 4Dan" ] || { sql "select id || name from people"; exit 1; }

echo "What an import had to guess is said before its rows are seen, and then the user decides"
printf 'id,name\n5,NULL\n' >"$work/new.csv"
start "Rowframe Error" "$bin/rowframe" "$work/people.srf" --db "$work/letters.db" --import "$work/new.csv" --show --update
xdotool key Return
until_true "the rows are shown" is_active People
sleep 0.5
close_saving
end
[ "$(sql "select name from people where id = 5")" = NULL ] || { sql "select id || name from people"; exit 1; }

echo "What somebody has scrolled to is printed alone"
cat >"$work/bills.srf" <<'SRF'
release 25;
rowframe(units=1 print.documentname="Bills" print.paper.size=9) header(height=20) detail(height=500)
table(column=(type=char(9) name=name dbname="name")) group(level=1 by=("name") newpage=yes resetpagecount=yes)
data("Ann", "Bob", "Cy")
column(band=detail id=1 x="5" y="5" width="80" height="18")
SRF
start Bills "$bin/rowframe" "$work/bills.srf" --show
xdotool mousemove --window "$(xdotool getactivewindow)" 100 100 click --repeat 50 5
sleep 0.5
xdotool key ctrl+p
until_true "it asks" is_active Print
xdotool key alt+e Return
until_true "it asks for a file" is_active "Print to file"
xdotool key ctrl+a type "$work/bill.pdf"
until_true "the file is named" answered "Print to file"
has_last_bill() { [ "$(pdftotext "$work/bill.pdf" - | xargs)" = Cy ]; }
until_true "one bill is printed" has_last_bill
xdotool key alt+F4
end

echo "An icon whose window cannot open tells why, and so does one whose file cannot be written at the end"
start "Rowframe Error" "$bin/rowframe" "$work/gone.srf" --show
xdotool key Return
until_true "it ends" is_gone $pid
! wait $pid
mkdir "$work/stick"
start Bills "$bin/rowframe" "$work/bills.srf" --show -o "$work/stick/bills.kvr"
rm -r "$work/stick"
xdotool key alt+F4
until_true "it tells" is_active "Rowframe Error"
xdotool key Return
until_true "it ends" is_gone $pid
! wait $pid

echo "A letter is saved with its header, and not over what somebody else has written"
cat >"$work/thanks.srf" <<'SRF'
release 25;
rowframe(processing=7 print.documentname="Thanks" richtext.initialfile="thanks.rtf")
table(column=(type=char(9) name=name dbname="name")) data("Ann", "Bob")
SRF
printf '%s' '{\rtf1{\header\pard Mill\par}\pard Dear all\par}' >"$work/thanks.rtf"
for theirs in "" '{\rtf1 Theirs}'; do
  start Thanks "$bin/rowframe" "$work/thanks.srf" --show
  xdotool key F2 sleep 0.3 key ctrl+End type ", bye"
  xdotool key F2 sleep 0.3 key End type " Ltd"
  sleep 0.5
  xdotool key Escape alt+F4
  until_true "it asks" is_active Rowframe
  sleep 0.5
  [ -z "$theirs" ] || printf '%s' "$theirs" >"$work/thanks.rtf"
  xdotool key Return
  [ -z "$theirs" ] || { sleep 1.5; xdotool key alt+w; }
  end
  [ -n "$theirs" ] || grep -q "Mill Ltd.*Dear all, bye" "$work/thanks.rtf" || { cat "$work/thanks.rtf"; exit 1; }
done
[ "$(cat "$work/thanks.rtf")" = "$theirs" ] || { cat "$work/thanks.rtf"; exit 1; }
