/*
 * Turns the JSON text of a manifest into a checked ArtPackManifest, and compares dotted version
 * numbers. parseArtPackManifest() reads the root object as the main pack and the items of "extras"
 * as further packs, both through parseItem(), which resolves download addresses against the
 * manifest's own address and ends with problemOf(). A problem in the main pack fails the whole
 * parse, while an extra with a problem is left out.
 */
#include "formats/archives/art_pack_manifest.h"

#include "formats/archives/json.h"
#include "formats/text/text_tools.h"

#include <algorithm>
#include <utility>

namespace vyr::formats {

using json::Value;

// The main pack is tried first, so it hides an extra of the same name. A pointer to an extra
// points into `extras` and is lost when that vector grows.
const ArtPackManifest* ArtPackManifest::item(std::string_view wanted) const {
    if (name == wanted) return this;
    const auto found = std::ranges::find(extras, wanted, &ArtPackManifest::name);
    return found != extras.end() ? &*found : nullptr;
}

// "." and ".." need their own test because the permitted characters would let them through, and as
// folder names they mean the current and the parent folder.
bool isSafePackName(std::string_view name) {
    return !name.empty() && name.size() <= 64 && name != "." && name != ".." &&
           std::ranges::all_of(
               name, [](char c) { return isLetter(c) || isDigit(c) || c == '-' || c == '.' || c == '_'; });
}

bool isAbsoluteHttp(std::string_view url) {
    return url.starts_with("https://") || url.starts_with("http://");
}

std::string resolveUrl(std::string_view base, std::string_view reference) {
    const std::string own(reference);
    if (reference.empty() || isAbsoluteHttp(reference)) return own;
    const std::size_t colon = reference.find(':');
    // A colon before the first slash ends a scheme, so "ftp:x" stays whole while "a/b:c" is
    // relative. Without a slash, find() gives npos, which is greater than the colon's position.
    if (colon != std::string_view::npos && reference.find('/') > colon) return own; // another scheme
    const std::size_t scheme = base.find("://");
    if (scheme == std::string_view::npos) return own;
    const std::size_t host = scheme + 3;
    // The query and fragment go first, or a slash inside them would pass for the end of the folder
    // below.
    base = base.substr(0, base.find_first_of("?#", host));
    const std::size_t path = base.find('/', host);
    // When the base has no path, npos makes substr() keep the whole base.
    if (reference.starts_with('/')) return std::string(base.substr(0, path)) + own;
    if (path == std::string_view::npos) return std::string(base) + "/" + own;
    return std::string(base.substr(0, base.rfind('/') + 1)) + own;
}

namespace {

// Gives the first problem found, or an empty string for a usable item. Upper-case hash digits
// would fail here, which is why parseItem() lowers them first.
std::string problemOf(const ArtPackManifest& item) {
    if (!isSafePackName(item.name)) return "bad or missing pack name";
    if (item.version.empty()) return "missing version";
    if (item.size == 0) return "missing size";
    if (item.sha256.size() != 64 || item.sha256.find_first_not_of("0123456789abcdef") != std::string::npos)
        return "bad sha256";
    if (item.urls.empty()) return "no download URL";
    return {};
}

std::vector<std::string> stringsOf(const Value& object, std::string_view name) {
    std::vector<std::string> strings;
    const Value* list = json::field(object, name);
    if (!list) return strings;
    // A value that is no array has no items and gives an empty list, as a missing member does.
    for (const Value& one : list->items)
        if (one.kind == Value::Kind::String) strings.push_back(one.string);
    return strings;
}

std::string parseItem(const Value& object, std::string_view manifestUrl, ArtPackManifest& item) {
    item.name = json::str(object, "name");
    item.title = json::str(object, "title");
    item.version = json::str(object, "version");
    item.file = json::str(object, "file");
    item.sha256 = lowerCase(json::str(object, "sha256"));
    item.minEngine = json::str(object, "min_engine");
    item.licence = json::str(object, "licence");
    if (item.licence.empty()) item.licence = json::str(object, "license");
    item.page = json::str(object, "page");
    item.size = json::size(object, "size");
    item.contains = stringsOf(object, "contains");
    if (item.title.empty()) item.title = item.name;

    std::vector<std::string> addresses = stringsOf(object, "urls");
    addresses.push_back(json::str(object, "url"));
    // A missing "url" arrives as an empty string. It has to go before the next test, or the file
    // name would not get its turn as the address.
    std::erase(addresses, "");
    if (addresses.empty() && !item.file.contains('/')) addresses.push_back(item.file);
    // Addresses that do not end up as http or https are dropped. If none is left, problemOf()
    // reports "no download URL".
    for (const std::string& address : addresses)
        if (std::string url = resolveUrl(manifestUrl, address); isAbsoluteHttp(url))
            item.urls.push_back(std::move(url));
    return problemOf(item);
}

} // namespace

// When this returns false, `manifest` may be partly filled.
bool parseArtPackManifest(std::string_view text, std::string_view manifestUrl, ArtPackManifest& manifest,
                          std::string& error) {
    manifest = {};
    Value root;
    if (!json::parse(text, root, error)) return false;
    if (root.kind != Value::Kind::Object) {
        error = "the manifest is not a JSON object";
        return false;
    }
    // The clamp keeps the cast within the range of int32_t: 5e10 becomes 1000000000 and is then
    // refused. Without a number here the default format of 1 stands.
    if (const Value* format = json::field(root, "format"); format && format->kind == Value::Kind::Number)
        manifest.format = static_cast<std::int32_t>(std::clamp(format->number, -1e9, 1e9));
    if (manifest.format != 1) {
        error =
            "unsupported manifest format " + std::to_string(manifest.format) + " (a newer Corvane is needed)";
        return false;
    }
    if (std::string problem = parseItem(root, manifestUrl, manifest); !problem.empty()) {
        error = std::move(problem);
        return false;
    }
    const Value* extras = json::field(root, "extras");
    if (!extras) return true;
    for (const Value& object : extras->items) {
        ArtPackManifest extra;
        // A name already taken by the main pack or an earlier extra is skipped, so the first one
        // counts and item() stays unambiguous.
        if (!parseItem(object, manifestUrl, extra).empty() || manifest.item(extra.name)) continue;
        extra.isExtra = true;
        extra.description = json::str(object, "description");
        extra.requirements = json::str(object, "requires");
        extra.install = json::str(object, "install");
        // An extra with an unknown kind of install is dropped without failing the others.
        if (!extra.install.empty() && extra.install != kInstallVoices) continue;
        const Value* for3d = json::field(object, "for3d");
        extra.for3d = for3d && for3d->boolean;
        if (extra.minEngine.empty()) extra.minEngine = manifest.minEngine;
        manifest.extras.push_back(std::move(extra));
    }
    return true;
}

// The numbers between the dots, up to the first other character.
static std::vector<std::uint64_t> numbersOf(std::string_view version) {
    std::vector<std::uint64_t> numbers;
    std::uint64_t number = 0;
    bool digitLast = false;
    for (const char c : version) {
        if (!isDigit(c) && c != '.') break;
        digitLast = isDigit(c);
        if (digitLast)
            number = number * 10 + static_cast<std::uint64_t>(c - '0');
        else
            numbers.push_back(std::exchange(number, 0));
    }
    // Adds the number after the last dot. "1.12b" gives 1 and 12, "1." gives 1 and 0, and a text
    // that begins with a letter gives no numbers.
    if (digitLast || !numbers.empty()) numbers.push_back(number);
    return numbers;
}

int compareVersions(std::string_view a, std::string_view b) {
    std::vector<std::uint64_t> first = numbersOf(a), second = numbersOf(b);
    // The shorter list is filled up with zeros, so "1.2" equals "1.2.0". Comparing numbers and not
    // text puts "1.10" after "1.9".
    const std::size_t count = std::max(first.size(), second.size());
    first.resize(count);
    second.resize(count);
    return first < second ? -1 : first > second ? 1 : 0;
}

} // namespace vyr::formats
