// Importing from the older game's CD: most of the game lies in its installer's archive, the missions, music
// and films as plain files beside it.
#include "formats/archives/setup_archive.h"
#include "formats/archives/target_path.h"
#include "formats/data/names.h"
#include "formats/text/text_tools.h"
#include "platform/base/safefs.h"
#include "platform/data/cd_source.h"
#include "platform/data/data_folder.h"
#include "platform/data/import_folder.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <format>
#include <memory>
#include <stdexcept>
#include <system_error>
#include <vector>

namespace vyr::platform {

namespace fs = std::filesystem;
namespace names = formats::names;
namespace is3 = formats::is3;
using formats::sameNoCase, formats::startsWithNoCase;

namespace {

// Files of the disc are copied in pieces of 1 MiB, which bounds the buffer and lets a long copy
// report and be cancelled in between.
constexpr std::size_t kPiece = 0x100000;
// 64 MiB that must stay free on top of what the import writes.
constexpr std::uint64_t kSpareBytes = 0x4000000;

// Carries a message that is complete as it stands: import passes it on unchanged, while other
// exceptions from the writing get a prefix.
struct Failure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// One file to be written. If packed is null, discName names the source. packed points into the
// file list of Cd::archive, so that list must stay unchanged while jobs exist. readBytes counts
// towards the progress, writeBytes towards the space needed.
struct Job {
    std::string destination;           // below the import's folder
    const is3::File* packed = nullptr; // in the installer's archive
    std::string discName{};            // else a file of the disc
    std::uint64_t readBytes = 0;
    std::uint64_t writeBytes = 0;
};

// The archive holds the directory of the packed files, but their contents are read from
// archiveData later, so both have to live until the last job is written.
struct Cd {
    std::unique_ptr<Disc> disc;
    std::unique_ptr<formats::ByteSource> archiveData;
    is3::Archive archive;
};

Cd openCd(const std::string& source) {
    try {
        Cd cd{.disc = openDisc(source), .archiveData = nullptr, .archive = {}};
        const auto setup = std::ranges::find_if(
            cd.disc->items, [](const Disc::Item& item) { return sameNoCase(item.name, "SETUP/SETUP.Z"); });
        if (setup == cd.disc->items.end()) throw Failure("no SETUP/SETUP.Z: not the Torvana CD");
        cd.archiveData = cd.disc->open(setup->name);
        if (!cd.archiveData) throw Failure("cannot read SETUP/SETUP.Z");
        cd.archive = is3::open(*cd.archiveData);
        return cd;
    } catch (const std::exception& error) {
        // Failures thrown above pass through here too, so their texts only need to give the
        // reason.
        throw Failure(std::string("Not a usable Torvana CD: ") + error.what());
    }
}

// The game lies below the folder that holds its data folder, whatever that is called.
void planArchive(const is3::Archive& archive, std::vector<Job>& jobs) {
    // The sprite file shows which folder is the data folder. For a path without a slash, rfind
    // gives npos, and adding 1 wraps to 0, so the whole path is compared.
    const auto sprites = std::ranges::find_if(archive.files, [](const is3::File& file) {
        return sameNoCase(file.path.substr(file.path.rfind('/') + 1), names::kSprites);
    });
    if (sprites == archive.files.end())
        throw Failure("This CD contains no Torvana data (no DATA.R16 in SETUP.Z)");
    // With the sprites in "App/DATA", prefix is "App/" and dataName is "DATA/", so "App/DATA/x" is
    // planned as "data/x" and "App/y" as "y". Files outside "App/" are left out.
    const std::string& data = archive.directories[sprites->dirIndex];
    const std::string prefix = data.substr(0, data.rfind('/') + 1); // all of nothing without a "/"
    const std::string dataName = data.substr(prefix.size()) + "/";
    for (const is3::File& file : archive.files) {
        if (!startsWithNoCase(file.path, prefix)) continue;
        std::string path = file.path.substr(prefix.size());
        // A dataName of just "/" means that the sprites' folder has no name to replace, so the
        // path stays as it is.
        if (dataName != "/" && startsWithNoCase(path, dataName)) path.replace(0, dataName.size(), "data/");
        // One path that would leave the target folder fails the whole import, whereas planDisc
        // passes over such files.
        if (!safeRelative(path)) throw Failure("unsafe path in SETUP.Z: " + file.path);
        jobs.push_back({.destination = std::string(names::kGameFolder) + "/" + path,
                        .packed = &file,
                        .readBytes = file.packedSize,
                        .writeBytes = file.unpackedSize});
    }
}

void planDisc(const Disc& disc, std::vector<Job>& jobs) {
    const std::string game = names::kGameFolder;
    const std::array<std::pair<std::string_view, std::string>, 3> folders{
        {{"MISSIONS/", game + "/data/" + names::kMissions + "/"},
         {"MUSIC/", game + "/data/" + names::kMusic + "/"},
         {"MOVIES/", game + "/movies/"}}};
    std::array<std::size_t, 3> counts{};
    // The jobs present on entry are those of the archive, so planArchive has to run first for this
    // count to be right.
    const std::size_t packed = jobs.size();
    for (const Disc::Item& item : disc.items)
        for (std::size_t i = 0; i < folders.size(); i++) {
            const auto& [from, to] = folders[i];
            // The rest of the name keeps its spelling: "MISSIONS/A.TXT" goes to "A.TXT" in the
            // missions folder.
            if (!startsWithNoCase(item.name, from) || !safeRelative(item.name.substr(from.size()))) continue;
            jobs.push_back({.destination = to + item.name.substr(from.size()),
                            .discName = item.name,
                            .readBytes = item.size,
                            .writeBytes = item.size});
            counts[i]++;
        }
    if (counts[0] == 0) SDL_Log("CD import: no MISSIONS folder on the disc (the campaign will be missing)");
    SDL_Log("CD import: %zu files from SETUP.Z, %zu missions, %zu music, %zu movie files", packed, counts[0],
            counts[1], counts[2]);
}

// Makes a disc label fit for a folder name: "DISC:1 " becomes "DISC_1", which is then put in
// brackets. A label of nothing but spaces is erased completely, since npos + 1 is 0, and the name
// goes without brackets.
std::string folderName(std::string label) {
    std::ranges::replace_if(
        label,
        [](char c) {
            return !((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == ' ' ||
                     c == '-');
        },
        '_');
    label.erase(label.find_last_not_of(' ') + 1);
    const std::string name = std::string(names::kGameFolder) + " CD";
    return label.empty() ? name : name + " (" + label + ")";
}

// The folder is made first because the free space is asked for by its path. If the system cannot
// tell the space, the import goes on, and a full disk shows up as a write error instead.
void checkSpace(const std::string& root, std::uint64_t needed) {
    safefs::ensureDir(root);
    std::error_code unknown;
    const fs::space_info disk = fs::space(root, unknown);
    if (!unknown && disk.available < needed + kSpareBytes)
        throw Failure(std::format("Not enough free space: {} MB needed, {} MB free",
                                  (needed >> 20) + (kSpareBytes >> 20), disk.available >> 20));
}

// Writes jobs below the staging folder, one after another, and keeps the running progress. It sets
// cancelled before it throws, so that import can tell a cancelled run from a failed one. The Cd
// and the callback are held by reference and must outlive it.
class Writer {
public:
    Writer(Cd& cd, const std::string& staging, const ImportProgress& report)
        : cd_(cd), target_(staging), report_(report) {}

    void write(const Job& job) {
        progress.currentFile = job.destination;
        report();
        const std::string path = target_.of(job.destination);
        const fs::path parent = fs::path(path).parent_path();
        std::string error;
        if (!safefs::ensureDir(parent, &error))
            throw Failure("Cannot create " + parent.string() + ": " + error);
        // The pointer closes the file when an exception passes. On the normal way it is released
        // first, so that the file is closed once and the result of closing can be checked.
        std::unique_ptr<std::FILE, int (*)(std::FILE*)> out(std::fopen(path.c_str(), "wb"), std::fclose);
        if (!out) throw Failure("Cannot write " + path);
        const bool written = job.packed ? unpack(job, out.get()) : copy(job, out.get());
        const bool closed = std::fclose(out.release()) == 0; // a full disk often shows only now
        if (!written || !closed) throw Failure("Write error (disk full?) on " + job.destination);
        progress.filesDone++;
    }

    formats::nsis::Progress progress;
    bool cancelled = false;

private:
    // Without a callback the import cannot be cancelled.
    void report() {
        cancelled = report_ && !report_(progress);
        if (cancelled) throw Failure("Cancelled");
    }

    // Unpacks the file in memory as a whole, so the progress moves by whole files here. bytesDone
    // grows by the packed size, to match bytesTotal, and bytesWritten by the unpacked one.
    bool unpack(const Job& job, std::FILE* out) {
        const auto bytes = is3::readFile(*cd_.archiveData, *job.packed);
        progress.bytesDone += job.readBytes;
        progress.bytesWritten += bytes.size();
        return std::fwrite(bytes.data(), 1, bytes.size(), out) == bytes.size();
    }

    // Returns false for write errors alone; read errors throw, so that they are not mistaken for a
    // full disk. A file of 2.5 MiB takes pieces of 1, 1 and 0.5 MiB; an empty one skips the loop
    // and is still created.
    bool copy(const Job& job, std::FILE* out) {
        const auto file = cd_.disc->open(job.discName);
        if (!file) throw Failure("Cannot read " + job.discName + " on the CD");
        for (std::uint64_t done = 0; done < job.writeBytes;) {
            const auto piece =
                std::span(buffer_).first(std::min<std::uint64_t>(job.writeBytes - done, kPiece));
            if (!file->read(done, piece)) throw Failure("Read error on the CD: " + job.discName);
            if (std::fwrite(piece.data(), 1, piece.size(), out) != piece.size()) return false;
            done += piece.size();
            progress.bytesDone += piece.size();
            progress.bytesWritten += piece.size();
            report();
        }
        return true;
    }

    Cd& cd_;
    formats::TargetPaths target_;
    const ImportProgress& report_;
    std::vector<std::uint8_t> buffer_ = std::vector<std::uint8_t>(kPiece);
};

void import(const std::string& source, const std::string& currentDataDir, const std::string& importRoot,
            const ImportProgress& progress, ImportResult& result) {
    Cd cd = openCd(source);
    SDL_Log("CD %s: %s, SETUP.Z %zu files in %zu folders", source.c_str(), cd.disc->description.c_str(),
            cd.archive.files.size(), cd.archive.directories.size());
    std::vector<Job> jobs;
    planArchive(cd.archive, jobs);
    planDisc(*cd.disc, jobs);

    const std::string root = gameDataRoot(importRoot);
    if (root.empty()) throw Failure(kNoImportRoot);
    // The label alone names the folder, so the archive's size and the number of files go into the
    // identity: another disc with the same label is then not taken for this one if either differs.
    const ImportFolder folder = importFolder(
        root, folderName(cd.disc->label),
        std::format("cd={}\nsetup.z={}\nfiles={}\n", cd.disc->label, cd.archive.archiveSize, jobs.size()));
    if (reuseImport(folder, result)) return;

    Writer writer(cd, folder.staging, progress);
    std::uint64_t toWrite = 0;
    for (const Job& job : jobs) {
        // The progress is measured in bytes read, the disk space in bytes written; the two differ
        // for packed files.
        writer.progress.bytesTotal += job.readBytes;
        toWrite += job.writeBytes;
    }
    writer.progress.filesTotal = jobs.size();
    checkSpace(root, toWrite);
    try {
        for (const Job& job : jobs) writer.write(job);
    } catch (const std::exception& error) {
        clearStaging(folder);
        // The flag must be copied before the exception leaves, because timedImport sees only the
        // message.
        result.cancelled = writer.cancelled;
        if (dynamic_cast<const Failure*>(&error)) throw;
        throw Failure(std::string("Cannot unpack the CD: ") + error.what());
    }
    // Jobs from the archive report before they are written, so a last call is needed to show the
    // end. Its answer is ignored: all files are there by now.
    if (progress) progress(writer.progress);
    result.files = writer.progress.filesDone;
    result.bytes = writer.progress.bytesWritten;
    finishImport(folder, cd.disc->description + "\n",
                 std::format("The CD did not contain a complete {} data folder", names::kGameFolder), result);
    // The additions go into the final folder, so they have to wait until finishImport has moved it
    // into place.
    if (result.ok) bringAdditions(currentDataDir, folder);
}

} // namespace

ImportResult importCd(const std::string& source, const std::string& currentDataDir,
                      const std::string& importRoot, const ImportProgress& progress) {
    return timedImport(importRoot, progress, [&](ImportResult& result) {
        import(source, currentDataDir, importRoot, progress, result);
    });
}

} // namespace vyr::platform
