/*
 * Picks the folder for the user's files and the folder of shipped portable content, and turns
 * paths inside the latter into a movable form and back. prefPath() answers from VYR_PREF_DIR when
 * that is set; otherwise findUserFolder() tries the --user-dir folder or the marker's folder, then
 * what goes with portable content, then the system's folder, where the files of an older folder
 * are taken over. The first two are used only if a probe file can be written there. Results are
 * kept in function statics, so setUserDir() and migrationAllowed have to be settled before the
 * first call that needs them.
 */
#include "platform/base/user_folders.h"

#include "formats/data/files.h"
#include "platform/base/environment.h"
#include "platform/base/safefs.h"

#include <SDL3/SDL_filesystem.h>
#include <SDL3/SDL_log.h>
#include <SDL3/SDL_stdinc.h>

#include <cerrno>

#include <sys/stat.h>
#include <unistd.h>

namespace vyr::platform {

namespace fs = std::filesystem;

namespace {

// The parent folder under which migrateOldPrefFolder() looks for the older files.
constexpr const char* kOldPrefOrg = "vyr-mac";
constexpr std::string_view kPortablePrefix = "@portable/";

// Made on first use, so it does not depend on the order in which globals are set up. Empty means
// that no folder was given.
std::string& cliUserDir() {
    static std::string dir;
    return dir;
}

// False for a missing path. An unreadable folder also gives the end iterator, so the error is
// looked at last, after the iterator has been made; otherwise such a folder would pass as empty.
bool isEmptyDir(const fs::path& path) {
    std::error_code failed;
    return formats::isFolder(path) && fs::directory_iterator(path, failed) == fs::directory_iterator() &&
           !failed;
}

// SDL hands over the text, which is freed here after it has been copied. Null becomes an empty
// text, and then nothing is migrated.
std::string systemPrefPath() {
    char* path = SDL_GetPrefPath("Corvane", "Torvana");
    const std::string text = path ? path : "";
    SDL_free(path);
    return text.empty() ? text : user_data_detail::migrateOldPrefFolder(text);
}

// A chosen folder that can't be written is logged and passed over, so a bad --user-dir does not
// stop the program from keeping files.
std::string findUserFolder() {
    const UserDirChoice choice = chooseUserDir("", cliUserDir(), user_data_detail::appContainerDir());
    if (choice.source != UserDirSource::None) {
        const char* label = choice.source == UserDirSource::CommandLine ? "--user-dir" : "portable marker";
        if (user_data_detail::writableDir(choice.folder)) {
            SDL_Log("User data: %s -> %s", label, choice.folder.c_str());
            return user_data_detail::withSlash(choice.folder);
        }
        SDL_Log(
            "User data: %s %s is not usable (cannot create or write there); using the normal folder instead",
            label, choice.folder.c_str());
    }
    // With portable content the system's folder is not used, even when portableWritableDir() is
    // empty: nothing is kept then, and no older folder is moved.
    return portableDir().empty() ? systemPrefPath() : portableWritableDir();
}

// The temporary folder is shared: only a folder of this user's own, closed to others, will do.
bool privateDir(const fs::path& folder) {
    // The result is not looked at, because the folder may be there from an earlier run. The tests
    // below decide.
    mkdir(folder.c_str(), 0700);
    struct stat info{};
    // lstat looks at the name itself, so a symbolic link is refused even if it leads to a folder.
    // chmod comes after the owner test and closes a folder that existed with wider rights, which
    // mkdir leaves as they are.
    return lstat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == geteuid() &&
           chmod(folder.c_str(), 0700) == 0 && user_data_detail::writableDir(folder);
}

std::string findPortableWritable() {
    const fs::path container = user_data_detail::appContainerDir();
    const fs::path beside = container / "Corvane Data";
    // An empty container would make the path relative to the working directory, so it is tested
    // before writableDir() can create anything.
    if (!container.empty() && user_data_detail::writableDir(beside)) {
        SDL_Log("Portable mode: settings and saves in %s", beside.c_str());
        return user_data_detail::withSlash(beside);
    }
    std::error_code unknown;
    const fs::path temporary = fs::temp_directory_path(unknown) / "Corvane Data";
    // When the temporary folder is unknown, the path is only the relative "Corvane Data". The
    // error has to be tested first, since privateDir() creates the folder.
    if (!unknown && privateDir(temporary)) {
        SDL_Log("Portable mode: %s is not writable; settings and saves in %s", beside.c_str(),
                temporary.c_str());
        return user_data_detail::withSlash(temporary);
    }
    SDL_Log("Portable mode: no writable folder (tried %s); settings are not kept", beside.c_str());
    return {};
}

// VYR_PORTABLE_DIR replaces the "portable" folder beside the program. A folder named that way may
// be empty, but the program's own needs at least one entry.
std::string findPortable() {
    const std::string named = environment("VYR_PORTABLE_DIR");
    const char* base = SDL_GetBasePath();
    if (named.empty() && !base) return {};
    const fs::path folder = named.empty() ? fs::path(base) / "portable" : fs::path(named);
    if (!formats::isFolder(folder)) return {};
    if (named.empty()) {
        std::error_code unreadable;
        // An empty "portable" folder is no content; portableMarkerPresent() takes one in the
        // container folder as a marker instead. An unreadable folder is turned down too.
        if (fs::directory_iterator(folder, unreadable) == fs::directory_iterator() || unreadable) return {};
    }
    // contractPortablePath() compares this text by prefix, so "." and ".." are taken out and the
    // slash at the end is made certain.
    const std::string result = user_data_detail::withSlash(folder.lexically_normal());
    SDL_Log("Portable mode: read-only content in %s", result.c_str());
    return result;
}

} // namespace

// An empty text leaves an earlier folder in force. The path is made absolute now, so that a later
// change of the working directory can't move it; if that fails, it is kept as given.
void setUserDir(const std::string& dir) {
    if (dir.empty()) return;
    std::error_code failed;
    const fs::path absolute = fs::absolute(dir, failed);
    cliUserDir() = failed ? dir : absolute.string();
}

// VYR_PREF_DIR is read on each call and comes before the static. While it is set, findUserFolder()
// does not run from here, so nothing is probed or migrated.
std::string prefPath() {
    if (const std::string named = environment("VYR_PREF_DIR"); !named.empty()) {
        safefs::ensureDir(named);
        return user_data_detail::withSlash(named);
    }
    static const std::string folder = findUserFolder();
    return folder;
}

// Returns the first source that applies without testing that its folder can be written;
// findUserFolder() does that. The latter passes an empty override, as prefPath() has already dealt
// with VYR_PREF_DIR.
UserDirChoice chooseUserDir(const std::string& override, const std::string& userDir,
                            const fs::path& container) {
    if (!override.empty()) return {override, UserDirSource::Override};
    if (!userDir.empty()) return {userDir, UserDirSource::CommandLine};
    if (portableMarkerPresent(container)) return {container / "UserData", UserDirSource::Marker};
    return {{}, UserDirSource::None};
}

// A marker is a regular file of any content or an empty folder with one of these names. A
// "portable" folder with something in it is not one, since findPortable() may read it as content.
// The first match is stored in which; without a match, which is left unchanged.
bool portableMarkerPresent(const fs::path& folder, std::string* which) {
    if (folder.empty()) return false;
    for (const char* name : {"portable.txt", "portable.txt.txt", "portable"}) {
        std::error_code ignored;
        const fs::path marker = folder / name;
        if (!fs::is_regular_file(marker, ignored) && !isEmptyDir(marker)) continue;
        if (which) *which = name;
        return true;
    }
    return false;
}

std::string portableDir() {
    static const std::string folder = findPortable();
    return folder;
}

std::string portableWritableDir() {
    static const std::string folder = findPortableWritable();
    return folder;
}

std::string portablePath(const std::string& relative) {
    const std::string folder = portableDir();
    std::error_code ignored;
    return !folder.empty() && fs::exists(folder + relative, ignored) ? folder + relative : "";
}

// With content in "/opt/v/portable/", "@portable/maps/a" becomes "/opt/v/portable/maps/a". Without
// portable content such a path gives an empty text; a text without the prefix is returned
// unchanged.
std::string expandPortablePath(const std::string& stored) {
    if (!stored.starts_with(kPortablePrefix)) return stored;
    const std::string folder = portableDir();
    return folder.empty() ? "" : folder + stored.substr(kPortablePrefix.size());
}

std::string contractPortablePath(const std::string& path) {
    const std::string folder = portableDir();
    // Every text starts with an empty one, so without the first test all paths would get the
    // prefix when there is no portable content. As the folder ends in a slash,
    // "/opt/v/portable2/a" does not match "/opt/v/portable/".
    if (folder.empty() || !path.starts_with(folder)) return path;
    return std::string(kPortablePrefix) + path.substr(folder.size());
}

namespace user_data_detail {

// The folder that holds the application: beside its bundle where there is one.
fs::path appContainerDir() {
    const char* base = SDL_GetBasePath();
    if (!base) return {};
    fs::path folder = fs::path(base).lexically_normal();
    // A path that ends in a slash has no file name; parent_path() then takes off just the slash,
    // so that the climb below starts at the folder itself.
    if (!folder.has_filename()) folder = folder.parent_path();
    // Climbs until a folder ends in ".app": "/Applications/X.app/Contents/Resources" gives
    // "/Applications". The root is its own parent, which ends the loop, and then the starting
    // folder is returned.
    for (fs::path at = folder; !at.empty() && at != at.parent_path(); at = at.parent_path())
        if (at.extension() == ".app") return at.parent_path();
    return folder;
}

// Creates the folder if need be and tries a real write, so a call can leave a new folder behind.
bool writableDir(const fs::path& folder) {
    if (!safefs::ensureDir(folder)) return false;
    const fs::path probe = folder / ".write-test";
    const std::uint8_t ok[] = {'o', 'k'};
    std::string error;
    std::error_code ignored;
    // Others may remove it at once. A full disk still holds the user's files.
    const bool usable = safefs::writeRaw(probe, ok, error) || errno == ENOSPC || errno == EDQUOT;
    // Comes after errno has been read, because removing a file can change it. It also clears away
    // a probe that was only partly written.
    fs::remove(probe, ignored);
    return usable;
}

// Empty stays empty, as that stands for "no folder"; a slash would turn it into the root.
std::string withSlash(std::string text) {
    if (!text.empty() && !text.ends_with('/') && !text.ends_with('\\')) text += '/';
    return text;
}

// For a newDir of "/d/Corvane/Torvana/", group is "/d" and old is "/d/vyr-mac/Torvana". Tries a
// rename, then a checked copy, and otherwise goes on using the old folder.
std::string migrateOldPrefFolder(const std::string& newDir) {
    fs::path fresh = newDir;
    if (!fresh.has_filename()) fresh = fresh.parent_path();
    const fs::path group = fresh.parent_path().parent_path();
    const fs::path old = group / kOldPrefOrg / fresh.filename();
    if (group.empty() || !formats::isFolder(old)) return newDir;
    // Such a run must leave the user's folders as they are, yet still see the user's files.
    if (!migrationAllowed) {
        SDL_Log("User data: %s not moved (test / one-frame run); reading it in place", old.c_str());
        return withSlash(old);
    }
    std::error_code ignored, moveFailed;
    // A new folder with files in it wins and the two are not merged. An empty one does not count,
    // since SDL_GetPrefPath() creates the folder it returns.
    if (fs::exists(fresh, ignored) && !isEmptyDir(fresh)) {
        SDL_Log("User data: both %s and %s exist; using the new one", old.c_str(), fresh.c_str());
        return newDir;
    }

    // remove() deletes a folder only when it is empty, so no files can be lost here.
    fs::remove(fresh, ignored);
    fs::rename(old, fresh, moveFailed);
    if (!moveFailed) {
        SDL_Log("User data: moved %s to %s", old.c_str(), fresh.c_str());
        // Goes only if nothing else is left in it; otherwise the call fails and the error is
        // ignored.
        fs::remove(group / kOldPrefOrg, ignored);
        return newDir;
    }

    // A rename can't cross file systems, for example, while a copy can.
    std::string copyError;
    std::uintmax_t files = 0, bytes = 0;
    if (!copyTreeVerified(old, fresh, copyError, files, bytes)) {
        // A partial copy has to go: the next run would find the new folder filled and prefer it to
        // the complete old one. It is made again empty below, so the next run can try once more.
        fs::remove_all(fresh, ignored);
        SDL_Log("User data: could not move %s to %s (%s), nor copy it (%s); using the old folder",
                old.c_str(), fresh.c_str(), moveFailed.message().c_str(), copyError.c_str());
        fs::create_directories(fresh, ignored);
        return withSlash(old);
    }
    // The old files are deleted only after the copy has succeeded. If that fails, the next run
    // finds both folders and takes the new one.
    std::error_code removeFailed;
    fs::remove_all(old, removeFailed);
    if (removeFailed)
        SDL_Log("User data: copied %s to %s (%ju files, %ju bytes; the move failed: %s); could not delete "
                "the old "
                "folder (%s) - left as it is",
                old.c_str(), fresh.c_str(), files, bytes, moveFailed.message().c_str(),
                removeFailed.message().c_str());
    else
        SDL_Log("User data: copied %s to %s (%ju files, %ju bytes; the move failed: %s) and deleted the old "
                "folder",
                old.c_str(), fresh.c_str(), files, bytes, moveFailed.message().c_str());
    fs::remove(group / kOldPrefOrg, ignored);
    return newDir;
}

} // namespace user_data_detail

} // namespace vyr::platform
