/*
 * Has the sample game written into the folder given as the only argument; the exit code is 0 when
 * done, 1 after an exception and 2 on wrong usage.
 */
#include "sampledata/sample_game.h"

#include <cstdio>
#include <exception>

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fputs("usage: sampledata FOLDER\nWrites the sample game into FOLDER.\n", stderr);
        return 2;
    }
    try {
        sampledata::writeSampleGame(argv[1]);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "sampledata: %s\n", error.what());
        return 1;
    }
}
