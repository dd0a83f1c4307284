// What the writer and the reader of dBASE files agree on.
#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace dbase {

constexpr char kVersion2 = 2, kVersion3 = 3, kVersion3WithMemo = char(0x83);
constexpr char kEndOfFields = 0x0D, kEndOfFile = 0x1A, kDeleted = '*';
constexpr int kFieldsOfVersion2 = 32;

// Byte 29 of version 3 may name the code page of the texts.
constexpr std::pair<uint8_t, int> kCodePages[] = {{0x01, 437},  {0x02, 850},  {0x03, 1252}, {0x57, 1252}, {0x64, 852},
                                                  {0x65, 866},  {0x78, 950},  {0x79, 949},  {0x7A, 936},  {0x7B, 932},
                                                  {0x7C, 874},  {0x7D, 1255}, {0x7E, 1256}, {0xC8, 1250}, {0xC9, 1251},
                                                  {0xCA, 1254}, {0xCB, 1253}};

// What becomes of the names of columns: capital letters, digits and "_", at most ten. Those that would be alike get
// numbers, the same in whatever order the columns stand.
std::vector<std::u16string> fieldNames(const std::vector<std::u16string>& names);

} // namespace dbase
