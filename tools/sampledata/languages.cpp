#include "sampledata/languages.h"

#include "formats/text/languages.h"
#include "sampledata/texts.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/font_writer.h"

#include <array>
#include <string>
#include <string_view>

namespace sampledata {

namespace fs = std::filesystem;
namespace lang = vyr::formats::lang;

namespace {

// By key of the game's texts. What has no row stays English.
struct Row {
    std::string_view key;
    std::array<std::string_view, 4> texts; // French, German, Spanish, Russian
};
constexpr Row kRows[] = {
    {"Ready", {"Prêt", "Bereit", "Listo", "Готово"}},
    {"Hold", {"En attente", "Angehalten", "En espera", "Пауза"}},
    {"Guard", {"Garder", "Bewachen", "Guardia", "Охрана"}},
    {"Retreat", {"Retraite", "Rückzug", "Retirada", "Отход"}},
    {"Power", {"Énergie", "Energie", "Energía", "Энергия"}},
    {"Repair", {"Réparer un bâtiment", "Ein Gebäude reparieren", "Reparar un edificio", "Починить здание"}},
    {"SellBuilding", {"Vendre un bâtiment", "Ein Gebäude verkaufen", "Vender un edificio", "Продать здание"}},
    {"MapToggle", {"Afficher la carte", "Die Karte zeigen", "Mostrar el mapa", "Показать карту"}},
    {"Unrevealed",
     {"Terrain inexploré", "Unerforschtes Gelände", "Terreno inexplorado", "Неразведанная земля"}},
    {"EnemyUnit", {"Unité ennemie", "Feindliche Einheit", "Unidad enemiga", "Вражеский отряд"}},
    {"EnemyStructure", {"Bâtiment ennemi", "Feindliches Gebäude", "Edificio enemigo", "Вражеское здание"}},
    {"HARVESTER", {"Collecteur", "Sammler", "Recolector", "Харвестер"}},
    {"REFINERY", {"Raffinerie", "Raffinerie", "Refinería", "Завод"}},
    {"BARRACKS", {"Caserne", "Kaserne", "Cuartel", "Казармы"}},
    {"map_2PLAY1", {"Les deux plateaux", "Zwei Hochflächen", "Dos mesetas", "Две гряды"}},
    {"VM1Text2",
     {"Un petit camp nous barre la route. Chassez l'ennemi du terrain.",
      "Ein kleines Lager steht uns im Weg. Vertreibt den Feind vom Feld.",
      "Un pequeño campamento nos cierra el paso. Expulsad al enemigo.",
      "Небольшой лагерь стоит у нас на пути. Прогоните врага с поля."}},
};

Texts textsOf(lang::Id id) {
    const std::size_t column = lang::isRussian(id) ? 3 : static_cast<std::size_t>(id) - 1;
    Texts texts;
    for (const Row& row : kRows) {
        textNumber(row.key); // each row must translate something
        texts.emplace_back(row.key, lang::toCodepage(row.texts[column], lang::codepageOf(id)));
    }
    return texts;
}

// A sound file without samples: it marks a folder as one of voices.
void writeSilence(const fs::path& path) {
    ByteWriter sound;
    sound.u16(22050);
    sound.u32(0);
    sound.u32(0);
    sound.u8(2);
    sound.u8(99);
    writeFile(path, sound.bytes);
}

} // namespace

void writeLanguages(const fs::path& root) {
    const fs::path data = root / "data", russian = root / "ru-pc";
    for (const lang::Id id : {lang::Id::French, lang::Id::German, lang::Id::Spanish}) {
        const std::string name = lang::info(id).shortName;
        writeFile(data / "UI_DATA" / ("Text" + name + ".UIB"), uibFile(textsOf(id)));
        writeSilence(data / ("GAMESFX" + name) / "silence.aud");
    }

    writeFile(russian / "Ui_data" / "Text.uib", uibFile(textsOf(lang::Id::RussianPc)));
    writeSilence(russian / "gamesfx" / "silence.aud");
    writeFonts(russian, lang::kCyrillic);
    const Texts fixes{{"Hold", lang::toCodepage("Остановлено", lang::kCyrillic)}};
    writeFile(russian / "ru-fixes" / "Text.uib", uibFile(fixes));

    writeSilence(root / "voices" / "GAMESFX" / "silence.aud");
    writeFile(root / "voices" / "text_ru.tsv", "# Key, a tab, the text in UTF-8\nReady\tВсё готово\n"
                                               "map_2PLAY1\tБлизнецы\n");
}

} // namespace sampledata
