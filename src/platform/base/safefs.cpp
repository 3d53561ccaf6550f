/*
 * Replaces files in whole steps, and copies and deletes folder trees. writeFileVerified ties most
 * of it together: it makes the folder, writes a temporary file beside the target, reads it back,
 * lets movePath put it in place and reads the target again. writeRaw flushes the data to the disk
 * before that rename, and movePath syncs the folder after its own, so a new name does not get
 * there ahead of its contents. Except for the removals, failures come back as false with a text.
 */
#include "platform/base/safefs.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <format>
#include <memory>

#include <unistd.h>

namespace vyr::platform {

namespace fs = std::filesystem;

namespace {

// Drops the result of fclose, which is fine for reading. The writers below close by hand, because
// a late write error can show up only there.
struct CloseFile {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<std::FILE, CloseFile>;

// The same folder means the same file system, which a rename in one step needs. The process id
// keeps two programs apart: "a/b.dat" in process 412 becomes "a/b.dat.tmp412".
fs::path temporaryBeside(const fs::path& target) {
    return target.native() + ".tmp" + std::to_string(getpid());
}

void removeQuietly(const fs::path& path) {
    std::error_code ignored;
    fs::remove(path, ignored);
}

// A rename is on the disk only when its folder is.
void syncFolderOf(const fs::path& path) {
    // A bare file name has no parent path; it lies in the current folder.
    const fs::path folder = path.has_parent_path() ? path.parent_path() : ".";
    if (const File dir{std::fopen(folder.c_str(), "r")}) fsync(fileno(dir.get()));
}

bool copySynced(const fs::path& from, const fs::path& to) {
    const File in{std::fopen(from.c_str(), "rb")};
    std::FILE* out = in ? std::fopen(to.c_str(), "wb") : nullptr;
    if (!out) return false;
    std::array<char, 65536> piece;
    bool ok = true;
    while (ok) {
        const std::size_t got = std::fread(piece.data(), 1, piece.size(), in.get());
        if (got == 0) break;
        ok = std::fwrite(piece.data(), 1, got, out) == got;
    }
    // fread returns 0 at the end and on an error alike; only ferror tells them apart.
    ok = !std::ferror(in.get()) && ok;
    ok = std::fflush(out) == 0 && ok;
    ok = fsync(fileno(out)) == 0 && ok;
    // The call stands before "&& ok" so that the file is closed even after an earlier failure.
    return std::fclose(out) == 0 && ok;
}

bool sameSize(const fs::path& a, const fs::path& b) {
    std::error_code errorA, errorB;
    const auto sizeA = fs::file_size(a, errorA), sizeB = fs::file_size(b, errorB);
    return !errorA && !errorB && sizeA == sizeB;
}

// Compares size first, then every byte, and sets the error text for whichever check fails.
bool holdsExactly(const fs::path& path, std::span<const std::uint8_t> expected, std::string& error) {
    std::error_code ignored;
    if (!fs::is_regular_file(path, ignored)) {
        error = "the file does not exist after writing";
        return false;
    }
    safefs::Bytes found;
    if (!safefs::readAll(path, found, &error)) return false;
    if (found.size() != expected.size()) {
        error = std::format("only {} of {} bytes were written", found.size(), expected.size());
        return false;
    }
    if (!std::ranges::equal(found, expected)) {
        error = "the data read back differs from what was written";
        return false;
    }
    return true;
}

} // namespace

bool safefs::ensureDir(fs::path folder, std::string* error) {
    // "a/b/" ends in an empty name, so its parent "a/b" is the folder meant. An empty path is the
    // current folder and needs nothing.
    if (!folder.has_filename()) folder = folder.parent_path();
    if (folder.empty()) return true;
    std::error_code ignored, reason;
    if (fs::is_directory(folder, ignored)) return true;
    fs::create_directories(folder, reason);
    // Whether the folder is there decides, not what the call reported: another process may have
    // made it meanwhile.
    if (fs::is_directory(folder, ignored)) return true;
    if (error) *error = reason ? reason.message() : "the folder was not created";
    return false;
}

bool safefs::writeRaw(const fs::path& path, std::span<const std::uint8_t> bytes, std::string& error) {
    std::FILE* file = std::fopen(path.c_str(), "wb");
    if (!file) {
        error = "cannot create " + path.string();
        return false;
    }
    bool ok = bytes.empty() || std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size();
    ok = std::fflush(file) == 0 && ok;
    ok = fsync(fileno(file)) == 0 && ok;
    ok = std::fclose(file) == 0 && ok;
    if (!ok) error = "writing failed (disk full or no permission?)";
    return ok;
}

bool safefs::readAll(const fs::path& path, Bytes& out, std::string* error) {
    const File file{std::fopen(path.c_str(), "rb")};
    if (!file) {
        if (error) *error = "cannot open " + path.string();
        return false;
    }
    // Cleared only once the file is open, so a failed open leaves the caller's data alone. After a
    // read error it holds the part read so far.
    out.clear();
    std::array<std::uint8_t, 65536> piece;
    while (const std::size_t got = std::fread(piece.data(), 1, piece.size(), file.get()))
        out.insert(out.end(), piece.begin(), piece.begin() + static_cast<std::ptrdiff_t>(got));
    if (!std::ferror(file.get())) return true;
    if (error) *error = "read error in " + path.string();
    return false;
}

// Tries a plain delete first. If that fails, it makes the folders inside writable, since deleting
// an entry needs write permission on its folder, and tries once more. symlink_status keeps links
// out of this, so folders they point to retain their permissions.
void safefs::removeTree(const fs::path& folder) {
    std::error_code failed, ignored;
    fs::remove_all(folder, failed);
    if (!failed) return;
    // What somebody copied from a disc lies in folders that may not be written.
    for (fs::recursive_directory_iterator entry(folder, failed), end; !failed && entry != end;
         entry.increment(failed))
        if (entry->symlink_status(ignored).type() == fs::file_type::directory)
            fs::permissions(entry->path(), fs::perms::owner_write, fs::perm_options::add, ignored);
    fs::remove_all(folder, ignored);
}

// Only regular files get the fallback by copy; for a folder a failed rename is final. If the copy
// fails too, the error is still that of the first rename.
bool safefs::movePath(const fs::path& from, const fs::path& to, std::string& error) {
    std::error_code reason, ignored;
    const bool isFile = fs::is_regular_file(from, ignored);
    fs::rename(from, to, reason);
    if (!reason) {
        syncFolderOf(to);
        return true;
    }
    // Some network file systems report an error for a rename that did happen.
    if (!fs::exists(from, ignored) && fs::exists(to, ignored)) return true;
    error = reason.message();
    if (!isFile) return false;

    // Another file system, perhaps: bring a copy next to the target, then replace it in one step.
    const fs::path copy = temporaryBeside(to.native() + ".copy");
    if (copySynced(from, copy) && sameSize(from, copy)) {
        fs::rename(copy, to, reason);
        if (!reason) {
            syncFolderOf(to);
            // The target is complete by now, so a source that cannot be deleted does not make the
            // move a failure.
            removeQuietly(from);
            return true;
        }
    }
    removeQuietly(copy);
    return false;
}

bool safefs::writeFileVerified(const fs::path& target, std::span<const std::uint8_t> bytes,
                               std::string& error, const WriteHooks* hooks) {
    if (target.empty()) {
        error = "no file name";
        return false;
    }
    std::string reason;
    if (!ensureDir(target.parent_path(), &reason)) {
        error = "cannot create the folder " + target.parent_path().string() + " (" + reason + ")";
        return false;
    }

    const fs::path temporary = temporaryBeside(target);
    const bool written =
        hooks && hooks->write ? hooks->write(temporary, bytes, reason) : writeRaw(temporary, bytes, reason);
    if (!written) {
        error = reason.empty() ? "writing failed" : reason;
    } else if (holdsExactly(temporary, bytes, error)) {
        // Until this rename the old target is untouched, so any earlier failure costs only the
        // temporary file.
        if (movePath(temporary, target, reason)) return holdsExactly(target, bytes, error);
        error = "cannot replace " + target.string() + " (" + reason + ")";
    }
    removeQuietly(temporary);
    return false;
}

bool writeFileAtomic(const std::string& target, std::span<const std::uint8_t> bytes, std::string& error) {
    std::string reason;
    if (safefs::writeFileVerified(target, bytes, reason)) return true;
    error = "cannot write " + target + ": " + reason;
    return false;
}

// Checks each regular file of the source for a counterpart of equal size, then counts those in the
// copy. Contents are not compared. On success the two totals describe the source.
bool user_data_detail::copyTreeVerified(const fs::path& from, const fs::path& to, std::string& error,
                                        std::uintmax_t& files, std::uintmax_t& bytes) {
    files = bytes = 0;
    std::error_code failed;
    fs::copy(from, to, fs::copy_options::recursive, failed);
    if (failed) {
        error = "copy: " + failed.message();
        return false;
    }

    fs::recursive_directory_iterator it(from, failed);
    for (; !failed && it != fs::recursive_directory_iterator(); it.increment(failed)) {
        std::error_code ignored, sizeFailed;
        if (!it->is_regular_file(ignored)) continue;
        const fs::path copy = to / it->path().lexically_relative(from);
        const std::uintmax_t size = it->file_size(sizeFailed);
        const bool there = fs::is_regular_file(copy, ignored);
        // Skipped when the first size query failed, because a second successful one would clear
        // that error.
        const std::uintmax_t copySize = there && !sizeFailed ? fs::file_size(copy, sizeFailed) : 0;
        if (sizeFailed) {
            error = "verify: " + copy.string() + " (" + sizeFailed.message() + ")";
            return false;
        }
        if (!there || copySize != size) {
            error = "verify: " + copy.string() + " missing or a different size";
            return false;
        }
        ++files;
        bytes += size;
    }

    std::uintmax_t copied = 0;
    if (!failed) it = fs::recursive_directory_iterator(to, failed);
    for (; !failed && it != fs::recursive_directory_iterator(); it.increment(failed)) {
        std::error_code ignored;
        copied += it->is_regular_file(ignored) ? 1 : 0;
    }
    // An error also ends the loops, so without this check a listing that broke off would pass for
    // a complete one.
    if (failed) {
        error = "verify: " + failed.message();
        return false;
    }
    // The first loop finds what is missing, this what is extra: 3 files in the source and 4 in the
    // copy fail.
    if (copied != files) {
        error = std::format("verify: {} files in the copy, {} expected", copied, files);
        return false;
    }
    return true;
}

} // namespace vyr::platform
