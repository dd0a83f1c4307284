#!/usr/bin/env bash
# install.sh BUILD_FOLDER SOURCE_FOLDER: what is installed into an empty folder serves a host, however that finds it.
set -euo pipefail
build=$1 source=$2
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cd "$work"
export QT_QPA_PLATFORM=offscreen

(umask 077 && cmake --install "$build" --prefix "$work/first" >/dev/null)
[ -z "$(find first ! -perm -o=r -o -type d ! -perm -o=x)" ] # everybody may use it
mv first prefix # nothing may remember where it was put
examples=prefix/share/doc/rowframe/examples
python3 $examples/make_sales.py sales.db
[ -s prefix/share/doc/rowframe/docs/guide.md ]
prefix/bin/rowframe --version | grep -qE '^rowframe [0-9]+\.[0-9]+\.[0-9]+( \([0-9a-f]+, [0-9]{4}-[0-9]{2}-[0-9]{2}(, changed)?\))?$'
library=$(find "$work/prefix" -name librowframe.so)
readelf -d "$library" | grep -qE 'SONAME.*librowframe\.so\.[0-9]'

mkdir project
cat >project/CMakeLists.txt <<END
cmake_minimum_required(VERSION 3.20)
project(host C)
find_package(rowframe 1 REQUIRED)
add_executable(host $source/examples/host.c)
target_link_libraries(host rowframe::rowframe)
END
cmake -S project -B built -DCMAKE_PREFIX_PATH="$work/prefix" >/dev/null
cmake --build built >/dev/null
built/host $examples/sales.srf sales.db cmake.pdf

cc "$source/examples/host.c" -o host $(PKG_CONFIG_PATH=${library%/*}/pkgconfig pkg-config --cflags --libs rowframe)
LD_LIBRARY_PATH=${library%/*} ./host $examples/sales.srf sales.db pkg-config.pdf
for file in cmake.pdf pkg-config.pdf; do
    pdftotext $file text.txt
    grep -q 'Sales by region' text.txt
done

module=$(find prefix -path '*dist-packages/rowframe.py')
PYTHONPATH=${module%/*} /usr/bin/python3 -c 'import rowframe; rowframe.Library()'
grep -q '^\.B .*import FILE' "$(find prefix -name rowframe.1)"

rm "${library%/*}/rowframe/VERAZ.so"
if prefix/bin/rowframe $examples/labels.srf -o labels.pdf 2>said.txt; then exit 1; fi
grep -q 'rowframe/VERAZ.so' said.txt
echo "installed, found and used"
