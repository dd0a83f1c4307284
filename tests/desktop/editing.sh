#!/usr/bin/env bash
# editing.sh BIN SOURCES: people at a real X server, with a window manager, work in the program and in two hosts.
source "$(dirname "$0")/desktop.sh"

echo "An order is entered, refused once at closing, and saved"
/usr/bin/python3 "$sources/examples/make_sales.py" "$work/sales.db"
"$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" -o "$work/orders.pdf" >/dev/null 2>&1
pdftotext -layout "$work/orders.pdf" - | grep -E '501 +Fjord Supplies' >/dev/null || { echo "paper shows no customer"; exit 1; }

start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show --update -o "$work/edited.csv"
click 858 105
xdotool key alt+n type --delay 1 $'sola\tm\t20261224\t3\t19.5\t'
xdotool key Right Tab space shift+Tab shift+Tab shift+Tab 0
sleep 1 # closing does not queue behind the keys
xdotool key alt+F4
until_true "the refusal is shown" is_active "Rowframe Error"
xdotool key Return
until_true "the window is back" is_active Orders
xdotool key BackSpace 7
sleep 1
close_saving
end
saved=$(/usr/bin/python3 -c 'import sqlite3, sys
print(*sqlite3.connect(sys.argv[1]).execute("SELECT * FROM orders WHERE id = 513").fetchone())' "$work/sales.db")
grep -q "Monitor.*2026-12-24" "$work/edited.csv" || { echo "the file is older than the window"; exit 1; }
[ "$saved" = "513 6 Monitor 2026-12-24 7 19.5 E Y" ] || { echo "saved: $saved"; exit 1; }

echo "Closing saves the good rows, and asks before the others are lost"
query() { /usr/bin/python3 -c 'import sqlite3, sys
with sqlite3.connect(sys.argv[1]) as database: print(*(row[0] for row in database.execute(sys.argv[2])))' "$work/sales.db" "$1"; }
query "CREATE TRIGGER few BEFORE UPDATE ON orders WHEN NEW.quantity > 99 BEGIN SELECT RAISE(ABORT, 'too many'); END"
start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show --update
xdotool key Tab F4 Down Return Tab Tab type --delay 1 $'11\r12\r999'
sleep 1
close_saving
until_true "the refusal is shown" is_active "Rowframe Error"
[ "$(query "SELECT quantity FROM orders WHERE id < 504")" = "11 12 4" ] || { echo "good rows are not saved"; exit 1; }
xdotool key Return
until_true "the window is back" is_active Orders
xdotool key alt+F4
until_true "it asks" is_active Rowframe
xdotool search --onlyvisible --name '^Orders$' >/dev/null || { echo "its rows cannot be seen"; exit 1; }
xdotool key Return
until_true "the careless answer loses nothing" is_active Orders
xdotool key alt+F4
until_true "it asks again" is_active Rowframe
xdotool key alt+w
until_true "it ends" is_gone $pid
wait $pid && { echo "it counts as saved"; exit 1; }
grep -q "1 changed row: too many" "$work/said" || { cat "$work/said"; exit 1; }

start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show
xdotool key Down Up Down Tab Tab Tab 7
sleep 1
xdotool key alt+F4
until_true "it asks without --update, too" is_active Rowframe
xdotool key Escape
until_true "the window is back" is_active Orders
xdotool key alt+s
until_true "the button tells how to save" is_active "Rowframe Error"
xdotool key Return
until_true "the window is back again" is_active Orders
xdotool key alt+F4
until_true "it asks once more" is_active Rowframe
xdotool key alt+w
end
[ "$(query "SELECT quantity FROM orders WHERE id < 504")" = "11 12 4" ] || { echo "who only looks has saved"; exit 1; }

echo "A table of --select takes new rows and gives up old ones; paper does not grow with the window"
orders=(--db "$work/sales.db" --arg 3
  --select "select id, customer, product, quantity from orders where customer = :customer")
start rowframe "$bin/rowframe" "${orders[@]}" --show --update -o "$work/orders.pdf"
xdotool key Down alt+d alt+n Tab type --delay 1 $'Lamp\t5\t'
xdotool key ctrl+plus ctrl+plus
sleep 1
close_saving
end
[ "$(query "SELECT id || product FROM orders WHERE customer = 3 AND id > 501 ORDER BY id" | tr -d ' 0-9')" = "NotebookLamp" ] ||
  { echo "the table has other rows"; exit 1; }
"$bin/rowframe" "${orders[@]}" --style grid -o "$work/same.pdf" >/dev/null
cmp <(pdftotext -bbox "$work/orders.pdf" - | grep "<word") <(pdftotext -bbox "$work/same.pdf" - | grep "<word") ||
  { echo "paper is another"; exit 1; }

echo "Who has paid is ticked and found, and stands on paper in words"
query "CREATE TABLE members (name VARCHAR(20) PRIMARY KEY, paid BOOLEAN)"
query "INSERT INTO members VALUES ('Ann', 0), ('Bob', 0)"
start rowframe "$bin/rowframe" --db "$work/sales.db" --select "select * from members" --show --update -o "$work/members.pdf"
xdotool key Tab space ctrl+s
sleep 1
xdotool key alt+i Tab space alt+i
sleep 1
xdotool key alt+F4
end
[ "$(pdftotext -layout "$work/members.pdf" - | grep -oE "Ann +Yes|Bob" | tr -d ' ')" = "AnnYes" ] ||
  { echo "paper has others"; exit 1; }
start rowframe "$bin/rowframe" --db "$work/sales.db" --select "select * from members" --show --filter "name = 'Bob'" -o "$work/all.csv"
xdotool key alt+i Tab type Bob
xdotool key alt+i
sleep 1
xdotool key alt+c
sleep 1
xdotool key alt+F4
end
[ "$(grep -cE "Ann|Bob" "$work/all.csv")" = 2 ] || { echo "Clear Filter leaves some out"; exit 1; }

echo "It is searched, sorted by its headings, saved in between, and closed without saving"
start rowframe "$bin/rowframe" --db "$work/sales.db" --select "select id, product, quantity from orders where id < 506" --show --update
click 65 18 # the heading of the products
xdotool key ctrl+f
until_true "it asks for a text" is_active Find
xdotool type --delay 1 $'standing\r'
until_true "the window is back" is_active rowframe
sleep 1
xdotool key ctrl+z Tab type --delay 1 $'77\t'
xdotool key ctrl+s type --delay 1 $'Lost\t'
sleep 1
xdotool key alt+F4
until_true "it asks" is_active Rowframe
xdotool key alt+w
end
[ "$(query "SELECT product || quantity FROM orders WHERE id < 506 AND (quantity = 77 OR product = 'Lost')")" = "Standing desk77" ] ||
  { echo "the database has other rows"; exit 1; }

echo "A date that is none can be given up, after the message once"
start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show --update
xdotool key Tab Tab type --delay 1 2026-02-31
sleep 1
xdotool key alt+F4
until_true "the refusal is shown" is_active "Rowframe Error"
xdotool key Return
until_true "the window is back" is_active Orders
xdotool key alt+F4
until_true "it asks" is_active Rowframe
xdotool key alt+w
end

echo "A letter that was written in the window is kept in its file, also by who reads it over once more"
cp "$sources/examples/"{thanks,letter}.* "$work"
# write_letter TITLE DEFINITION OPTION...
write_letter() {
  start "$1" "$bin/rowframe" "$work/$2" --show "${@:3}"
  xdotool key F2 ctrl+Home type --delay 1 "Zurich: "
  for answer in Escape Return; do
    sleep 1
    xdotool key alt+F4
    until_true "it asks" is_active Rowframe
    xdotool key $answer
  done
  end
}
write_letter rowframe thanks.srf --db "$work/sales.db"
write_letter Reminders letter.srf
grep -q "Zurich: " "$work/thanks.rtf" || { echo "the letter is as it was"; exit 1; }
"$bin/rowframe" "$work/letter.srf" -o "$work/letter.pdf" >/dev/null
pdftotext "$work/letter.pdf" - | grep -q "Zurich: Ann" || { echo "the letter in its definition is as it was"; exit 1; }

echo "Words for one go elsewhere than those for all, and where a folder is gone the window stays"
mkdir "$work/club"
printf '%s' '{\rtf1 Dear all\par}' >"$work/club/dear.rtf"
cat >"$work/club/dear.srf" <<'SRF'
release 25;
rowframe(processing=7 print.documentname="Dear" richtext.initialfile="dear.rtf")
table(column=(type=char(9) name=name dbname="name")) data("Ann", "Bob")
SRF
# save_as FILE: from the question on
save_as() {
  until_true "it asks whether, or tells why not" is_active Rowframe
  xdotool key alt+a
  until_true "it asks for a file" is_active "Save As"
  xdotool key ctrl+a type "$1"
  sleep 0.5
  until_true "the name is taken" answered "Save As"
}
start Dear "$bin/rowframe" "$work/club/dear.srf" --show --filter "name = 'Ann'"
xdotool key F2 sleep 0.3 key ctrl+Home type "Happy birthday, "
xdotool key ctrl+s
save_as "$work/birthday"
until_true "the window is back" is_active Dear
xdotool key ctrl+Home type "Ann: "
xdotool key ctrl+s sleep 1 key alt+F4
end
grep -q "Ann: Happy birthday, Dear all" "$work/birthday.srf" || { cat "$work/birthday.srf"; exit 1; }
[ "$(cat "$work/club/dear.rtf")" = '{\rtf1 Dear all\par}' ] || { cat "$work/club/dear.rtf"; exit 1; }

cp "$work/club/dear.srf" "$work/club/autumn.srf"
start Dear "$bin/rowframe" "$work/club/dear.srf" --show
xdotool key F2 sleep 0.3 key ctrl+Home type "Mine: "
xdotool key ctrl+s
until_true "it asks whose letter that is" is_active Rowframe
xdotool key Return
until_true "the key Enter leaves the shared letter alone" is_active "Save As"
xdotool key ctrl+a type "$work/mine"
sleep 0.5
until_true "the name is taken" answered "Save As"
until_true "the window is back" is_active Dear
xdotool key alt+F4
end
grep -q "Mine: Dear all" "$work/mine.srf" || { cat "$work/mine.srf"; exit 1; }

start Dear "$bin/rowframe" "$work/club/autumn.srf" --show
xdotool key F2 sleep 0.3 key ctrl+Home type "Autumn: "
xdotool key ctrl+s
until_true "it asks whose letter that is" is_active Rowframe
xdotool key alt+s
until_true "the window is back" is_active Dear
xdotool key ctrl+Home type "Late "
xdotool key ctrl+s sleep 1 key alt+F4
end
grep -q "Late Autumn: Dear all" "$work/club/autumn.rtf" || { cat "$work/club/autumn.rtf"; exit 1; }
grep -q 'initialfile="autumn.rtf"' "$work/club/autumn.srf" || { cat "$work/club/autumn.srf"; exit 1; }
[ "$(cat "$work/club/dear.rtf")" = '{\rtf1 Dear all\par}' ] || { cat "$work/club/dear.rtf"; exit 1; }

start Dear "$bin/rowframe" "$work/club/dear.srf" --show
xdotool key F2 sleep 0.3 key ctrl+Home type "Spring: "
rm -r "$work/club"
sleep 1
xdotool key alt+F4
until_true "it asks" is_active Rowframe
xdotool key Return sleep 1
save_as "$work/spring.rtf"
end
grep -q "Spring: Dear all" "$work/spring.rtf" || { cat "$work/spring.rtf"; exit 1; }

echo "A letter in one file with its rows keeps there what is typed into its fields"
"$bin/rowframe" "$sources/examples/letter.srf" -o "$work/letter.kvr" >/dev/null
start Reminders "$bin/rowframe" "$work/letter.kvr" --show
xdotool key ctrl+a type "Eve"
xdotool key ctrl+s sleep 1 key ctrl+a type "Eva"
sleep 1
"$bin/rowframe" "$work/letter.kvr" -o "$work/letter.csv" >/dev/null
grep -q "Eve" "$work/letter.csv" || { cat "$work/letter.csv"; exit 1; }
close_saving
end
"$bin/rowframe" "$work/letter.kvr" -o "$work/letter.csv" >/dev/null
grep -q "Eva" "$work/letter.csv" || { cat "$work/letter.csv"; exit 1; }

echo "On a dense screen the whole window can be seen"
QT_SCALE_FACTOR=2 start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show
eval "$(xdotool getactivewindow getwindowgeometry --shell)"
[ $((X + WIDTH)) -le 1024 ] && [ $((Y + HEIGHT)) -le 768 ] || { echo "it ends at $((X + WIDTH)),$((Y + HEIGHT))"; exit 1; }
xdotool key alt+F4
end

echo "A form that is wider than most is seen whole where the screen has room"
start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show --modify "save.x='900'"
eval "$(xdotool getactivewindow getwindowgeometry --shell)"
[ "$WIDTH" -ge 984 ] || { echo "it is $WIDTH wide"; exit 1; }
xdotool key alt+F4
end

echo "Where nothing saves the rows, Ctrl+S says so"
start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show --modify "destroy save"
xdotool key ctrl+End space ctrl+s
until_true "it says so" is_active "Rowframe Error"
xdotool key Return
until_true "the window is back" is_active Orders
xdotool key alt+F4
until_true "it asks" is_active Rowframe
xdotool key alt+w
end
start Orders "$bin/rowframe" "$sources/examples/orders.srf" --db "$work/sales.db" --show --update \
  --modify "destroy save" --modify "rowframe.table.updatetable=''"
xdotool key ctrl+End space ctrl+s
until_true "it says that the report cannot" is_active "Rowframe Error"
kill $pid

echo "Who wants to type into a report with others inside is told why it cannot be"
start "Customers and their sales" "$bin/rowframe" "$sources/examples/nested/customers.srf" --db "$work/sales.db" --show --update
until_true "it says so" grep "into which nobody can type" "$work/said"
kill $pid

echo "In a Qt program a form and its list stay together, what is refused is told once, and one Save writes both"
start Orders "$bin/example-desk" "$sources/examples/shop" "$work/sales.db"
click 100 143
click 460 152
xdotool type --delay 1 $'0\t'
until_true "the refusal is shown" is_active "Rowframe Error"
xdotool key Return
until_true "the window is back" is_active Orders
xdotool type --delay 1 $'8\t'
click 34 14
xdotool type --delay 1 $'Sol\tMon\t'
click 100 167
click 460 152
xdotool key 0
click 100 191
until_true "the refusal is shown" is_active "Rowframe Error"
xdotool key Return
until_true "the window is back" is_active Orders
click 85 14 # deletes the order that the form shows
until_true "it asks" is_active Delete
xdotool key alt+y
until_true "the window is back" is_active Orders
xdotool key ctrl+s
sleep 1
xdotool key alt+F4
end
[ "$(query "SELECT quantity || product FROM orders WHERE id IN (504, (SELECT max(id) FROM orders))")" = "8Monitor 1Monitor" ] ||
  { echo "the orders are other ones"; exit 1; }
[ "$(query "SELECT id FROM orders WHERE id IN (505, 506)")" = 506 ] || { echo "another order is deleted"; exit 1; }

"$bin/rowframe" --db "$work/sales.db" --style grid -o "$work/grid.srf" --select "SELECT id, customer, quantity FROM sales"
hosts=("$bin/example-qt-window $work grid")
[ -n "${ROWFRAME_NO_PYTHON:-}" ] || hosts+=("/usr/bin/python3 -B $sources/examples/"{pyqt,tk}_window.py)
for host in "${hosts[@]}"; do
  echo "A table in a window of its host shows what is refused, and closing saves: $host"
  LD_LIBRARY_PATH=$bin start Sales $host "$work/sales.db"
  quantity=$((RANDOM % 900 + 13))
  click 260 60
  xdotool type --delay 1 $quantity
  query "ALTER TABLE sales RENAME TO away"
  xdotool key alt+F4
  until_true "the refusal is shown" is_active "Rowframe Error"
  query "ALTER TABLE away RENAME TO sales"
  xdotool key Return
  until_true "the window is back" is_active Sales
  xdotool key alt+F4
  end
  [ "$(query "SELECT quantity FROM sales WHERE id = 1002")" = $quantity ] || { echo "it is not saved"; exit 1; }
done

echo "An Xlib host hands the keys over and gets them back"
start "Xlib host" "$bin/example-xlib-host"
until_true "report has the keys" clicked 300 60 "report has the keys"
xdotool type $'Ayr\t'
said "report: Ayr"
said "host has the keys"
xdotool key h
said "host: h"
: >"$work/said"
xdotool key F2
until_true "the keys go back to the report" grep -qa "report has the keys" "$work/said"
xdotool key Tab
until_true "the host has them again" grep -qa "host has the keys" "$work/said"
xdotool key q
end

echo "So does a Qt host; dead keys work, and two columns keep two layouts"
setxkbmap de
start "Qt host" "$bin/qt_host"
click 60 30
xdotool key dead_acute e Tab Tab o k Return
said "report: é"
said "host: ok"
setxkbmap us,ru
click 300 30
sleep 1
tab=23 f=41
keys g1 $f
click 60 30
said "report: а"
keys g0 $tab
until_true "the second column is Russian again" has_layout 1
click 100 30 # not where the last one was: the two would be a double click
until_true "the first column is English again" has_layout 0
xdotool key alt+F4
end

echo "A window that was busy finds several keys at once, and a dead key among them stays in its place"
setxkbmap de
start "Qt host" "$bin/qt_host"
click 60 30
sleep 1
xdotool key x BackSpace
sleep 1
kill -STOP $pid
xdotool key L u dead_acute i s Tab C a f dead_acute e Tab
kill -CONT $pid
said "report: Luís"
said "report: Café"
xdotool key alt+F4
end

echo "Who writes Arabic does so in the next column, too"
setxkbmap ara,us
start "Qt host" "$bin/qt_host"
sheen=39
click 60 30
sleep 1
keys $sheen $tab
said "report: س"
: >"$work/said"
sleep 1
keys $sheen $tab
said "report: س"
xdotool key alt+F4
end
