/*
 * Reads a release record in GitHub's JSON form, orders version texts and picks the file that suits
 * a platform. parseReleaseInfo fills the list of assets that selectReleaseAsset then rates one by
 * one through scoreOf. compareSemver needs no record and takes any two version texts. Nothing is
 * kept between calls.
 */
#include "formats/archives/release.h"

#include "formats/archives/art_pack_manifest.h"
#include "formats/archives/json.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

namespace vyr::formats {

// Settled when the program is compiled: a 32-bit x86 build says "x86" on a 64-bit computer too.
// With the empty architecture only files that name none, or "universal" alone, can suit.
PlatformId currentPlatform() {
#if defined(__x86_64__)
    return {"linux", "x86_64"};
#elif defined(__aarch64__)
    return {"linux", "arm64"};
#elif defined(__i386__)
    return {"linux", "x86"};
#else
    return {"linux", ""};
#endif
}

// Takes off one letter at most and returns a view into the argument, which must outlive it.
static std::string_view withoutV(std::string_view version) {
    return version.starts_with('v') || version.starts_with('V') ? version.substr(1) : version;
}

// The record is reset first and filled step by step, so after a failure it may hold a part, such
// as the tag alone.
bool parseReleaseInfo(std::string_view text, std::string_view baseUrl, ReleaseInfo& info,
                      std::string& error) {
    const auto fail = [&](std::string why) {
        error = std::move(why);
        return false;
    };
    info = {};
    json::Value root;
    if (!json::parse(text, root, error)) return false;
    if (root.kind != json::Value::Kind::Object) return fail("the release info is not a JSON object");
    info.tag = json::str(root, "tag_name");
    // GitHub answers a failed request with an object that has a "message" in place of a tag, which
    // tells the user more than the missing field.
    if (info.tag.empty()) {
        const std::string message = json::str(root, "message");
        return fail(message.empty() ? "no tag_name" : "GitHub: " + message);
    }
    info.version = withoutV(info.tag);
    // "v1.4.0" passes as "1.4.0"; "nightly" and "vnext" are refused, since compareSemver would
    // read their first part as 0.
    if (info.version.empty() || !isDigit(info.version[0]))
        return fail("the tag \"" + info.tag + "\" is not a version");

    // A flag that is absent counts as false.
    const auto flag = [&](std::string_view name) {
        const json::Value* member = json::field(root, name);
        return member && member->boolean;
    };
    info.name = json::str(root, "name");
    info.htmlUrl = json::str(root, "html_url");
    // An unusable page address is dropped without failing the whole record.
    if (!isAbsoluteHttp(info.htmlUrl)) info.htmlUrl.clear();
    info.publishedAt = json::str(root, "published_at");
    info.prerelease = flag("prerelease");
    info.draft = flag("draft");
    if (const json::Value* assets = json::field(root, "assets"))
        for (const json::Value& object : assets->items) {
            ReleaseAsset asset{json::str(object, "name"),
                               resolveUrl(baseUrl, json::str(object, "browser_download_url")),
                               json::size(object, "size")};
            // Skipped assets leave no gap, so an index into info.assets need not be the index in
            // the JSON.
            if (!asset.name.empty() && isAbsoluteHttp(asset.url)) info.assets.push_back(std::move(asset));
        }
    return true;
}

// --- Versions ----------------------------------------------------------------------------------------------

static std::vector<std::string_view> split(std::string_view text, char separator) {
    std::vector<std::string_view> parts;
    for (std::size_t end; (end = text.find(separator)) != std::string_view::npos;) {
        parts.push_back(text.substr(0, end));
        text.remove_prefix(end + 1);
    }
    // The rest is a part even when it is empty, so the result has at least one: "1." gives "1" and
    // "". The parts are views into the text.
    parts.push_back(text);
    return parts;
}

static int sign(std::strong_ordering order) {
    return order < 0 ? -1 : order > 0 ? 1 : 0;
}

// Numbers of any length; the empty text is 0.
static int compareNumeric(std::string_view a, std::string_view b) {
    // Without leading zeros the longer number is the larger, and equal lengths compare as text, so
    // nothing can overflow: "007" is below "10". A text of zeros has no other digit; the minimum
    // turns npos into its size and leaves it empty, equal to 0.
    a.remove_prefix(std::min(a.find_first_not_of('0'), a.size()));
    b.remove_prefix(std::min(b.find_first_not_of('0'), b.size()));
    return sign(a.size() != b.size() ? a.size() <=> b.size() : a <=> b);
}

static std::string_view leadingDigits(std::string_view text) {
    return text.substr(0, text.find_first_not_of("0123456789"));
}

// Parts of pre-releases: numbers come before words.
static int compareIdentifiers(std::string_view a, std::string_view b) {
    const auto isNumber = [](std::string_view text) {
        return !text.empty() && leadingDigits(text).size() == text.size();
    };
    // As numbers 9 comes before 10, which a comparison of texts would turn round.
    if (isNumber(a) && isNumber(b)) return compareNumeric(a, b);
    if (isNumber(a) != isNumber(b)) return isNumber(a) ? -1 : 1;
    // Words compare byte by byte, so capitals come first: "RC" is below "beta".
    return sign(a <=> b);
}

// Compares the dotted core first and looks at the pre-release parts only when the cores are equal.
int compareSemver(std::string_view a, std::string_view b) {
    struct Version {
        std::vector<std::string_view> core, prerelease; // the latter may be empty
    };
    const auto read = [](std::string_view text) {
        text = withoutV(text);
        // What follows "+" has no say in the order. It goes before the dash is sought, or the dash
        // in "1.0+a-b" would start a pre-release.
        text = text.substr(0, text.find('+'));
        const std::size_t dash = text.find('-');
        Version version{split(text.substr(0, dash), '.'), {}};
        if (dash != std::string_view::npos) version.prerelease = split(text.substr(dash + 1), '.');
        return version;
    };
    Version first = read(a), second = read(b);
    // The shorter core is filled up with empty parts, which count as 0, so "1.2" equals "1.2.0".
    const std::size_t count = std::max(first.core.size(), second.core.size());
    first.core.resize(count);
    second.core.resize(count);
    // Only the digits at the start of a part count here: "3b" is 3, and a part without any is 0.
    for (std::size_t i = 0; i < count; ++i)
        if (const int order = compareNumeric(leadingDigits(first.core[i]), leadingDigits(second.core[i])))
            return order;

    const auto &x = first.prerelease, &y = second.prerelease;
    // A version without pre-release parts is the newer one: for "1.0" against "1.0-rc" this gives
    // 1 - 0 = 1. When both have none it gives 0.
    if (x.empty() || y.empty()) return static_cast<int>(x.empty()) - static_cast<int>(y.empty());
    for (std::size_t i = 0; i < std::min(x.size(), y.size()); ++i)
        if (const int order = compareIdentifiers(x[i], y[i])) return order;
    // All shared parts are equal, so the longer list is newer: "1.0-rc.1" comes after "1.0-rc".
    return sign(x.size() <=> y.size());
}

// --- Files of a release ------------------------------------------------------------------------------------

namespace {

using Word = std::pair<std::string_view, std::string_view>;

// What names of files call them.
constexpr std::array kSystems{
    Word{"mac", "macos"},       Word{"osx", "macos"},     Word{"macos", "macos"},     Word{"win", "windows"},
    Word{"win32", "windows"},   Word{"win64", "windows"}, Word{"windows", "windows"}, Word{"linux", "linux"},
    Word{"android", "android"}, Word{"ios", "ios"},       Word{"ipados", "ios"}};
// "win32" is in both tables, as it names system and architecture at once; "win64" names only the
// system.
constexpr std::array kArchitectures{Word{"x64", "x86_64"}, Word{"amd64", "x86_64"}, Word{"x86_64", "x86_64"},
                                    Word{"x86", "x86"},    Word{"i386", "x86"},     Word{"i686", "x86"},
                                    Word{"win32", "x86"},  Word{"arm64", "arm64"},  Word{"aarch64", "arm64"},
                                    Word{"arm", "arm"},    Word{"armv7", "arm"},    Word{"armeabi", "arm"}};

// The score ranks the kinds of file within one system. It must stay below 10, the weight of a step
// of fit in scoreOf.
struct Ending {
    std::string_view os, text;
    int score;
};
// There is no ending for "ios", so selectReleaseAsset finds nothing there.
constexpr std::array kEndings{Ending{"macos", ".zip", 3},      Ending{"macos", ".dmg", 2},
                              Ending{"windows", ".zip", 3},    Ending{"windows", ".exe", 2},
                              Ending{"windows", ".msi", 2},    Ending{"linux", ".tar.gz", 3},
                              Ending{"linux", ".tgz", 3},      Ending{"linux", ".tar.xz", 2},
                              Ending{"linux", ".appimage", 1}, Ending{"android", ".apk", 3}};

std::string_view meaningOf(std::span<const Word> words, std::string_view token) {
    const auto found = std::ranges::find(words, token, &Word::first);
    return found != words.end() ? found->second : std::string_view();
}

// 0: not for this platform.
int scoreOf(std::string_view assetName, const PlatformId& platform) {
    // The tables hold lower-case words only, so the name has to be lowered before any test.
    const std::string name = lowerCase(assetName);
    if (!name.starts_with("corvane-")) return 0;
    const auto ending = std::ranges::find_if(
        kEndings, [&](const Ending& one) { return one.os == platform.os && name.ends_with(one.text); });
    if (ending == kEndings.end()) return 0;

    std::string separated = name;
    // The underscore is left alone, so that "x86_64" remains one token, while "linux-arm64.tar.gz"
    // gives "linux", "arm64", "tar" and "gz".
    std::ranges::replace_if(separated, [](char c) { return c == ' ' || c == '.'; }, '-');
    std::string_view os;
    // 1 when no architecture is named, 2 for "universal", 3 for the platform's own.
    int fit = 1;
    bool mismatch = false;
    for (const std::string_view token : split(separated, '-')) {
        if (token == "pack" || token == "artpack") return 0;
        // The first word that names a system decides; later ones are ignored.
        if (os.empty()) os = meaningOf(kSystems, token);
        if (token == "universal") fit = std::max(fit, 2);
        const std::string_view arch = meaningOf(kArchitectures, token);
        if (arch.empty()) continue;
        if (arch == platform.arch)
            fit = 3;
        else
            mismatch = true;
    }
    // A foreign architecture rules a file out unless the right one is named as well, so a file for
    // both "x86_64" and "arm64" suits either. "universal" does not outweigh it.
    if (os != platform.os || (mismatch && fit != 3)) return 0;
    // Fit counts before the kind of file: an ".appimage" for the exact architecture gets 1 + 30 =
    // 31, a universal ".tar.gz" 3 + 20 = 23.
    return ending->score + 10 * fit;
}

} // namespace

// Starting from 0 keeps out files that do not suit, and of equal scores the first in the list
// wins.
int selectReleaseAsset(const ReleaseInfo& release, const PlatformId& platform) {
    int best = -1, bestScore = 0;
    for (std::size_t i = 0; i < release.assets.size(); ++i)
        if (const int score = scoreOf(release.assets[i].name, platform); score > bestScore) {
            best = static_cast<int>(i);
            bestScore = score;
        }
    return best;
}

} // namespace vyr::formats
