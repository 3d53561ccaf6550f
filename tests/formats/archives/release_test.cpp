/*
 * Checks what the program makes of two JSON texts from the net: the record of a release and the
 * manifest of an art pack. Both parsers take the text, the address it came from, an object to fill
 * and an error text, and return false with an exact message when the text is unusable. Single bad
 * entries in a list are dropped instead, and links are resolved against the given address. Two
 * version comparisons and the choice of a release file for a platform are tested on their own,
 * without parsing.
 */
#include "formats/archives/art_pack_manifest.h"
#include "formats/archives/release.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <format>
#include <tuple>

using namespace vyr::formats;

// The tag loses its "v", and the number 1 does not count as true for "draft". Of the four assets
// one is left: the second has an ftp link, the third no name and the fourth is no object. Its
// relative link replaces all behind the last slash of the address once "?x=1" is gone, so "latest"
// gives way to "files/a.zip".
TEST(Release, ReadsTheRecord) {
    ReleaseInfo info;
    std::string error;
    ASSERT_TRUE(parseReleaseInfo(
        R"({"tag_name":"v1.2.0","name":"One","html_url":"file:///etc/passwd","draft":1,"prerelease":true,
            "assets":[{"name":"a.zip","browser_download_url":"files/a.zip","size":12},
                      {"name":"b.zip","browser_download_url":"ftp://x/b.zip"},{"name":""},7]})",
        "https://host/releases/latest?x=1", info, error))
        << error;
    EXPECT_EQ(info.version, "1.2.0");
    EXPECT_EQ(info.htmlUrl, "");
    EXPECT_TRUE(info.prerelease);
    EXPECT_FALSE(info.draft);
    // ASSERT ends the test here on a wrong count, since the next line would otherwise read beyond
    // the vector.
    ASSERT_EQ(info.assets.size(), 1);
    EXPECT_EQ(info.assets[0].url, "https://host/releases/files/a.zip");

    // The record and the error text of the successful call are used again, so each failure has to
    // replace the old message. In the last case the brace at offset 0 is accepted and the missing
    // key is noticed at offset 1.
    const std::pair<const char*, const char*> failures[]{
        {"[]", "the release info is not a JSON object"},
        {"{}", "no tag_name"},
        {R"({"message":"Not Found"})", "GitHub: Not Found"},
        {R"({"tag_name":"release-5"})", "the tag \"release-5\" is not a version"},
        {"{", "expected a string at offset 1"},
    };
    for (const auto& [text, expected] : failures) {
        EXPECT_FALSE(parseReleaseInfo(text, "", info, error));
        EXPECT_EQ(error, expected);
    }
}

// Parts compare as numbers, so 10 is above 9, and absent parts count as 0. A pre-release lies
// below its release, a number in it below a word, and a shorter one below its longer continuation.
// Text behind "+" has no weight. The last pair has more digits than a 64-bit integer holds, so a
// conversion to integers would lose the difference.
TEST(Release, OrdersVersions) {
    const std::tuple<const char*, const char*, int> cases[]{
        {"V1.2.0", "1.2", 0},
        {"1.10.0", "1.9.9", 1},
        {"1.0.0-alpha", "1.0.0", -1},
        {"1.0.0-alpha.1", "1.0.0-alpha.beta", -1},
        {"1.0.0-alpha.beta", "1.0.0-alpha", 1},
        {"1.0.0+5", "1.0.0", 0},
        {"1.0.0-rc.010", "1.0.0-rc.10", 0},
        {"1.2a", "1.2", 0},
        {"0.0.99999999999999999999999", "0.0.99999999999999999999998", 1},
    };
    for (const auto& [a, b, order] : cases) {
        EXPECT_EQ(compareSemver(a, b), order) << a << " " << b;
        // Swapping the sides must turn the sign, which catches rules that look at one side only.
        EXPECT_EQ(compareSemver(b, a), -order) << b << " " << a;
    }
}

TEST(Release, ChoosesTheFileForThePlatform) {
    // Takes the names by value because it moves them into the release. The conditional yields a
    // std::string, so the chosen name is copied out before the local release is destroyed. An
    // empty result stands for a negative index, that is, no suitable file.
    const auto chosen = [](std::vector<std::string> names, const PlatformId& platform) {
        ReleaseInfo release;
        for (std::string& name : names) release.assets.push_back({std::move(name), "https://x"});
        const int index = selectReleaseAsset(release, platform);
        return index < 0 ? "" : release.assets[static_cast<std::size_t>(index)].name;
    };
    const PlatformId mac{"macos", "x86_64"}, linux{"linux", "x86_64"};
    // A file that names the processor is preferred to the universal one and to the one without a
    // processor, though both come earlier in the list.
    EXPECT_EQ(chosen({"corvane-macos.zip", "corvane-macos-universal.dmg", "corvane-macos-x64.zip",
                      "corvane-macos-amd64.zip"},
                     mac),
              "corvane-macos-x64.zip");
    // Each name fails for one reason: another processor, another system, an art pack, another
    // program's name, or an ending that is no package. No file is better than a wrong one.
    EXPECT_EQ(chosen({"corvane-macos-arm64.zip", "corvane-linux-x64.tar.gz", "corvane-artpack-macos.zip",
                      "other-macos.zip", "corvane-macos.txt"},
                     mac),
              "");
    // Case is ignored in the match, but the name comes back as it was written. Without a processor
    // in its name the file is still good enough when nothing better exists.
    EXPECT_EQ(chosen({"Corvane-MacOS.ZIP"}, mac), "Corvane-MacOS.ZIP");
    EXPECT_EQ(chosen({"Corvane-0.0.6-windows-x64.zip", "Corvane-0.0.6-linux-x86_64.tar.gz"}, linux),
              "Corvane-0.0.6-linux-x86_64.tar.gz");
}

// Upper case on purpose: the parser is expected to give the digits back in lower case.
static const std::string kSum(64, 'A');

// Gives a valid manifest with more fields at its end. A key that is repeated there must win over
// the earlier one; the tests below rely on this to spoil or replace a single field.
static std::string manifestWith(const std::string& more) {
    return std::format(R"({{"name":"pack","version":"1","size":5,"sha256":"{}","file":"pack.zip"{}}})", kSum,
                       more.empty() ? "" : "," + more);
}

TEST(ArtPackManifest, ReadsPackAndExtras) {
    ArtPackManifest manifest;
    std::string error;
    // A pattern for extras: the words in capitals are replaced below. The search respects case, so
    // it finds the value NAME and not the key "name".
    const std::string extra =
        manifestWith(R"("min_engine":"","for3d":true,"install":"INSTALL","name":"NAME")");
    const auto extraNamed = [&](const char* name, const char* install) {
        std::string text = extra;
        text.replace(text.find("NAME"), 4, name);
        return text.replace(text.find("INSTALL"), 7, install);
    };
    // Of five extras two remain: the second "voices" is a duplicate, "driver" is no known way to
    // install, and "../up" is no valid name. The ftp link and the empty link are dropped as well,
    // and "url" is added behind the list "urls".
    ASSERT_TRUE(parseArtPackManifest(
        manifestWith(
            R"("min_engine":"0.0.4","license":"cc0-1.0","urls":["https://a/x.zip","ftp://b",""],"url":"/y.zip",
                     "extras":[)" +
            extraNamed("voices", "ai-voices") + "," + extraNamed("voices", "") + "," +
            extraNamed("other", "driver") + "," + extraNamed("../up", "") + "," + extraNamed("models", "") +
            "]"),
        "https://host/dir/manifest.json?q", manifest, error))
        << error;
    // There is no title in the text, so the name takes its place.
    EXPECT_EQ(manifest.title, "pack");
    EXPECT_EQ(manifest.licence, "cc0-1.0");
    EXPECT_EQ(manifest.sha256, std::string(64, 'a'));
    EXPECT_THAT(manifest.urls, testing::ElementsAre("https://a/x.zip", "https://host/y.zip"));
    ASSERT_EQ(manifest.extras.size(), 2);
    EXPECT_EQ(manifest.extras[0].install, kInstallVoices);
    EXPECT_EQ(manifest.extras[1].name, "models");
    // The extra has an empty "min_engine" and inherits the one of the pack.
    EXPECT_EQ(manifest.extras[1].minEngine, "0.0.4");
    // "file" serves only when no link is given: the pack above has links and does not list
    // pack.zip, while this extra has none.
    EXPECT_THAT(manifest.extras[1].urls, testing::ElementsAre("https://host/dir/pack.zip"));
    // Addresses are compared, so the result must be the entry within the manifest and not a copy;
    // the pack itself is found by the same call.
    EXPECT_EQ(manifest.item("models"), &manifest.extras[1]);
    EXPECT_EQ(manifest.item("pack"), &manifest);
    EXPECT_EQ(manifest.item(""), nullptr);
}

// Each case spoils one field of a valid manifest, so the message can come from that field only. A
// size in quotes counts as missing, and a file name with a folder gives no link.
TEST(ArtPackManifest, SaysWhatIsWrong) {
    const std::pair<std::string, const char*> cases[]{
        {"[]", "the manifest is not a JSON object"},
        {manifestWith(R"("format":2)"), "unsupported manifest format 2 (a newer Corvane is needed)"},
        {manifestWith(R"("name":"..")"), "bad or missing pack name"},
        {manifestWith(R"("name":"a b")"), "bad or missing pack name"},
        {manifestWith(R"("version":"")"), "missing version"},
        {manifestWith(R"("size":"5")"), "missing size"},
        {manifestWith(R"("sha256":"abc")"), "bad sha256"},
        {manifestWith(R"("file":"sub/pack.zip")"), "no download URL"},
    };
    for (const auto& [text, expected] : cases) {
        ArtPackManifest manifest;
        std::string error;
        EXPECT_FALSE(parseArtPackManifest(text, "https://host/", manifest, error)) << text;
        EXPECT_EQ(error, expected);
    }
}

TEST(ArtPackManifest, ResolvesAddresses) {
    const std::tuple<const char*, const char*, const char*> cases[]{
        {"https://host/dir/file?x=/y", "new", "https://host/dir/new"},
        {"https://host/dir/file", "/new", "https://host/new"},
        {"https://host", "new", "https://host/new"},
        {"https://host#part", "/new", "https://host/new"},
        {"https://host/dir/", "mailto:x", "mailto:x"},
        {"https://host/dir/", "a/b:c", "https://host/dir/a/b:c"},
        {"nowhere", "new", "new"},
    };
    for (const auto& [base, reference, url] : cases) EXPECT_EQ(resolveUrl(base, reference), url) << base;
}

TEST(ArtPackManifest, OrdersVersions) {
    EXPECT_EQ(compareVersions("1.10", "1.9"), 1);
    EXPECT_EQ(compareVersions("1.2", "1.2.0"), 0);
    EXPECT_EQ(compareVersions("1.2a", "1.2"), 0);
    // A part without leading digits counts as 0, hence less than 1.
    EXPECT_EQ(compareVersions("a", "1"), -1);
}
