// Pictures that are the pages of one document, each in a file: "sales-1.png", "sales-2.png". The files know it, so that
// pages that are left over are told from pictures that somebody has named so.
#pragma once

#include "platform/draw/pictures/picture.h"

bool cvSavePage(const CVPicture& page, std::u16string_view file);
bool cvIsPageFile(std::u16string_view file);
