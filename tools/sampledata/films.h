// The films: short scenes that show their frame number, as digits and as bars, with a click each second.
#pragma once

#include "sampledata/writers/vqa_writer.h"

#include <span>
#include <string>
#include <vector>

namespace sampledata {

struct FilmRow {
    std::string file; // without its ending
    std::string title;
    int seconds = 2;
    double soundSeconds = 2; // 0: silent
    int house = 0;           // its colours
};
const std::vector<FilmRow>& filmRows();

Film makeFilm(const FilmRow& row);

} // namespace sampledata
