/*
 * Moves the program over to a data folder and rebuilds what is read from it: font, text renderer,
 * previews, cursors, sounds and music. loadData does the switch; it tries the font before it takes
 * the old objects down, so a folder whose font fails leaves the loaded game in place. keepDataDir
 * then remembers a folder in the settings, and both can bring in two values of an older game
 * through importOldSettings. startupMovie relies on loadedDataDir, which is set only once the font
 * has loaded.
 */
#include "formats/data/files.h"
#include "formats/data/names.h"
#include "platform/app/app.h"
#include "platform/base/environment.h"
#include "platform/base/numbers.h"
#include "platform/base/output_size.h"
#include "platform/data/data_folder.h"
#include "platform/data/game_text.h"
#include "platform/data/language.h"
#include "platform/ui/modern_text.h"
#include "render/text/translate.h"

#include <algorithm>
#include <fstream>

namespace vyr::platform {

namespace names = formats::names;

// Replaces everything that depends on the data folder. Whoever refers to a thing loses it before it goes.
bool App::loadData(const std::string& dataDir) {
    // Folders and language change together, so the same call with the old folder undoes the switch
    // when the font fails.
    const auto use = [this](const std::string& folder) {
        useFoldersOf(folder);
        applyLanguage(settings, folder, options.ps1, appMoviesDir(options.gameDataRoot));
    };
    use(dataDir);
    render::setUiLanguage(settings.textLanguage()); // messages and pages may come before the first frame
    loadedLanguageKey = languageKey(settings);
    try {
        gameFont = loadGameFont(dataDir, false);
    } catch (const std::exception& error) {
        SDL_Log("Font: %s", error.what());
        menu->pageMessage = trs("The game data cannot be used: %s", error.what());
        use(loadedDataDir); // the game that is loaded goes on as before
        return false;
    }
    if (settings.graphics == Settings::k3dLook && !Settings::modelPackInstalled()) {
        SDL_Log("Graphics: 3D needs the Corvane 3D art pack (artpacks/<name>/ with models/ and DATA/) - none "
                "installed, using Enhanced");
        settings.graphics = Settings::kEnhancedLook;
    }
    loadedDataDir = dataDir;

    // The ui and the menu hold plain pointers to these objects, so the pointers are cleared first.
    // The previews were built with a reference to the text renderer and therefore go before it is
    // replaced.
    ui->textRenderer = nullptr;
    menu->previews = nullptr;
    previews.reset();
    text = std::make_unique<render::TextRenderer>(renderer, gameFont);
    ui->textRenderer = text.get();
    previews = std::make_unique<GraphicsPreviews>(renderer, *text);
    previews->setData(dataDir, loadedLanguageKey,
                      environmentOr("VYR_PREVIEWS_DIR", interactive ? Settings::previewCacheDir() : ""),
                      settings.textLanguage());
    previews->painterArguments = options.args;
    previews->painterArguments.insert(previews->painterArguments.end(), {"--data", dataDir});
    previews->synchronous = !interactive && !switchValue("VYR_PREVIEWS_ASYNC");

    menu->previews = previews.get();
    menu->setData(dataDir);
    movies->setData(dataDir);
    loadCursors(dataDir);
    if (audio) {
        soundBank = std::make_unique<SoundBank>(dataDir);
        soundBank->startPrefetch();
        music = options.noMusic ? MusicPlayer() : MusicPlayer(dataDir);
        // An empty key makes updateMenuSound start the menu's track again on the new player, even
        // if page and track are the same as before.
        menuMusicKey.clear();
    }
    // importOldSettings sets gameSpeedStored even when it finds no file, so this happens once and
    // not at each load.
    if (interactive && !settings.gameSpeedStored) ownChange([&] { importOldSettings(dataDir); });
    SDL_Log("Game data: %s", dataDir.c_str());
    return true;
}

// The sample game is never the player's own choice: data put in place later is played at once.
void App::keepDataDir(const std::string& dataDir) {
    if (!interactive || isSampleGame(dataDir)) return;
    if (settings.dataDir.empty() || isSampleGame(settings.dataDir)) { // what the sample game left behind goes
        const Settings fresh;
        settings.introSeen = false;
        // Only values that are both still at their defaults are replaced: whoever has changed one
        // of them keeps the two.
        if (settings.gameSpeed == fresh.gameSpeed && settings.scrollRate == fresh.scrollRate)
            importOldSettings(dataDir);
    }
    settings.dataDir = dataDir;
}

void App::loadCursors(const std::string& dataDir) {
    // If loading fails, cursors stays empty and the system cursor is shown again, which an earlier
    // successful load may have hidden.
    cursors.reset();
    try {
        cursors = std::make_unique<render::CursorRenderer>(
            renderer, formats::findFileNoCase(dataDir, names::kPointers));
        SDL_HideCursor();
    } catch (const std::exception& error) {
        SDL_Log("Cursors: %s (using the system cursor)", error.what());
        SDL_ShowCursor();
    }
}

// The first start takes two values over from the older game's own settings.
void App::importOldSettings(const std::string& dataDir) {
    // The file is looked for beside the data folder, in its parent.
    const std::string path = formats::findFileNoCase(dataDir + "/..", names::kOwnSettings);
    if (!path.empty()) {
        std::ifstream in(path, std::ios::binary);
        bool first = true;
        for (std::string line; std::getline(in, line); first = false) {
            // A UTF-8 byte order mark would otherwise become part of the first key, which would
            // then match nothing.
            if (first && line.starts_with("\xEF\xBB\xBF")) line.erase(0, 3);
            // The stream is binary, so lines that end in CR LF still carry the CR, which would end
            // up behind the number.
            if (line.ends_with('\r')) line.pop_back();
            const std::size_t equals = line.find('=');
            if (equals == std::string::npos) continue;
            // The key is a view into line and holds only until the next line is read. "Name=5" has
            // its sign at 4, which gives the key "Name" and the value 5; lines without a sign or a
            // number are passed over.
            const std::string_view key = std::string_view(line).substr(0, equals);
            const auto value = intFrom(line.substr(equals + 1));
            if (!value) continue;
            // The command line has the last word.
            if (key == names::kOwnGameSpeed && !options.settings.contains("gameSpeed"))
                settings.gameSpeed = std::clamp(*value, Settings::kMinGameSpeed, Settings::kMaxGameSpeed);
            if (key == names::kOwnScrollRate)
                settings.scrollRate = std::clamp(*value, Settings::kMinScrollRate, Settings::kMaxScrollRate);
        }
        SDL_Log("Imported GameSpeed %d / ScrollRate %d from %s", settings.gameSpeed, settings.scrollRate,
                path.c_str());
    }
    settings.gameSpeedStored = true;
}

void App::drawLoading(const std::string& detail) {
    beginFrame();
    const SDL_Point size = drawingSize(renderer);
    const auto w = static_cast<float>(size.x), h = static_cast<float>(size.y);
    // Text doubles in size from 1100 pixels of height: 1080 gives 1, 1440 gives 2.
    const float s = size.y >= 1100 ? 2 : 1;
    const ModernText modern(*ui, settings.graphics != Settings::kOriginalLook);
    SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
    SDL_RenderClear(renderer);
    ui->gradient({0, 0, w, h}, 0xff0a121a, 0xff000000);
    ui->text(render::tr("Loading"), w / 2, h / 2 - ui->textHeight(2 * s), 0xff8cd6ff, 2 * s, Align::Centre);
    ui->text(detail, w / 2, h / 2 + 6 * s, 0xff7c9cb0, s, Align::Centre);
    presentFrame();
}

void App::startupMovie() {
    if (loadedDataDir.empty()) return;
    if (const std::string& name = options.movie; !name.empty()) {
        // A name with a dot or a slash is taken as a path; one without is looked up by name and
        // house.
        const bool isFile = name.find_first_of("./") != std::string::npos;
        if (!(isFile ? movies->playFile(name) : movies->play(name, options.movieHouse, true)))
            SDL_Log("--movie %s: cannot play it", name.c_str());
        return;
    }
    // A game or a lobby must not wait behind the introduction.
    if (!interactive || !options.map.empty() || options.load >= 0 || !settings.introOnStartup ||
        runningGame || netConnect)
        return;
    if (settings.introSeen) {
        movies->play(names::kShortIntro, 0, false);
    } else if (movies->play(names::kIntro[0], 0, false)) {
        // The second part is queued, and the introduction marked as seen, only if the first part
        // could start. Otherwise the next start tries again.
        movies->queue(names::kIntro[1], 0);
        ownChange([&] { settings.introSeen = true; });
    }
}

} // namespace vyr::platform
