#include "sampledata/community.h"

#include "formats/text/languages.h"
#include "sampledata/writers/bytes_writer.h"

#include <format>
#include <string>
#include <string_view>
#include <utility>

namespace sampledata {

namespace fs = std::filesystem;
namespace lang = vyr::formats::lang;

namespace {

struct MissionRow {
    std::string_view stem;
    std::string_view battlefield; // mission of the campaign whose map and script it takes
    std::string_view ini;
    int codepage = lang::kWestern;
};
constexpr MissionRow kMissions[] = {
    // Loose: named in Russian, with a French translation beside it.
    {"T1", "V1V1",
     "[Basic]\nName=Жёлтые пески\nAuthor=Иван\nSideId=0\nBriefing=_Держите гребень._Потом идите на север.\n"
     "[Text]\n1=Подкрепление прибыло\n[Sides]\n0=Пустынники\n1=Красные\n",
     lang::kCyrillic},
    // Put in order by their titles: a step with two versions, a part of a mission, a bonus.
    {"SL1", "V1V1",
     "[Basic]\nName=Saltline - Landfall - Velantis Mission 1\nAuthor=Ann\nSideId=0\n"
     // Longer than the briefing page.
     "Briefing=The line is drawn in salt. East of it nobody has ever harvested, and nobody there has ever "
     "seen "
     "our colours.__You land at dawn with what two carriers can lift. There is rock enough for a yard and a "
     "refinery; build them before noon, while the wind still hides your dust.__Scouts report:_- a Morvaskar "
     "camp behind the northern ridge, two turrets, no walls;_- open sand to the south, rich but restless. "
     "Something moves under it;_- an old trade road in the east. Whoever holds it sees every column that "
     "comes "
     "and goes.__Keep your harvesters near the rock until the turrets are silent. Infantry can climb the "
     "ridge, "
     "tanks cannot: send the tanks around by the road, and let them arrive late rather than alone.__The "
     "people "
     "of the line watch what you do. They sell fuel to whoever pays, but they follow only who comes back for "
     "his own. If a carrier is lost, go and fetch its crew.__Supplies come once, at the second hour. After "
     "that "
     "you live on what you dig. Count your shells, and count them again before the night.__When the camp has "
     "fallen, light the beacon on the ridge. The fleet waits for it and lands nowhere else. Do not keep it "
     "waiting: the storm that follows the salt wind takes no sides.__One more thing. The last commander who "
     "came here wrote home that the place was quiet. That was his last letter. Post guards."
     "__What you may build: barracks, a light factory and turrets. The heavy factory comes with the second "
     "landing.__What you may not lose: the yard. There is no other this side of the line.__What they will "
     "try: "
     "engineers, in the hour before dawn, always in pairs.__Good luck. The line is yours now.\n"},
    {"SL2A", "V2V1", "[Basic]\nName=Saltline - Two Roads - Velantis Mission 2a\nAuthor=Ann\nSideId=0\n"},
    {"SL2B", "V2V2", "[Basic]\nName=Saltline - Two Roads - Velantis Mission 2b\nAuthor=Ann\nSideId=0\n"},
    {"SL3", "V3V1", "[Basic]\nName=Saltline - The Well - Velantis Mission 3 (Part 1 of 2)\nSideId=0\n"},
    {"SL, last", "V4V1", "[Basic]\nName=Saltline - Velantis Bonus\nSideId=0\n"},
    {"B1", "M1V1", "[Basic]\nName=Берег - Миссия 1\nSideId=1\n", lang::kUtf8},
    {"B2", "M2V1", "[Basic]\nName=Берег - Миссия 2\nSideId=1\n", lang::kUtf8},
    // Put in order by arc files, with rules, colours and names of its own.
    {"IC01", "V1V2",
     "[Basic]\nName=The Beach\nSideId=0\nMusic=AMBUSH.AUD\n"
     "[Data]\nCampaignFolder=IronCoast\nModsFolder=Mod\nPlayersFile=p.ini\nColoursFile=c.bin\nIntelId=IC\n"
     "[Vars]\nCrateCash=250\n"},
    {"IC02", "V2V1", "[Basic]\nName=The Cliff\nSideId=0\n[Data]\nCampaignFolder=IronCoast\nModsFolder=Mod\n"},
    {"IC02x", "V2V2", "[Basic]\nName=The Cliff, by night\nSideId=0\n[Data]\nCampaignFolder=IronCoast\n"},
    {"IC03", "V3V1", "[Basic]\nName=The Harbour\nSideId=0\n[Data]\nCampaignFolder=IronCoast\n"},
};

struct FileRow {
    std::string_view path; // below the installation
    std::string_view text;
};
constexpr FileRow kFiles[] = {
    {"data/Missions/T1.fr.ini",
     "[Basic]\nName=Les sables jaunes\nAuthor=\n[Text]\n1=Des renforts arrivent\n"},
    {"CustomCampaignData/IronCoast/SplashArtData/config.ini",
     "[Misc]\nArcs=3\n[IC01]\nTitle=Landfall: the first day\n[IC02]\nIndex=5\n[IC02x]\nIndex=5\n"},
    {"CustomCampaignData/IronCoast/SplashArtData/arc1.txt", "IC01\r\nIC02\r\nIC02X\r\n"},
    {"CustomCampaignData/IronCoast/SplashArtData/arc3.txt", "ic03\r\n"},
    {"CustomCampaignData/IronCoast/Players/p.ini",
     "[Player0]\nname=The Landing\n[Player1]\nname=Coast Guard\n"},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.txt", "The beach is mined."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.txt", "Their harbour lies behind the cliff."},
    {"rules.ini", "[Vars]\nSandwormAppetite=4\n"},
    {"campaigns/sample/campaign.ini", "[Campaign]\nAllMissionsOpen=yes\n"},
    {"campaigns/sample/alpha.ini", "[Basic]\nName=First Light - Mission "
                                   "1\nAuthor=Corvane\nSideId=0\nBaseMap=V1V1\nBriefing=Hold the shelf.\n"},
    {"campaigns/emperor/gate.ini",
     "[Basic]\nName=The Guard - The Gate - Mission 1\nSideId=0\nBaseMap=V1V2\n"
     "Briefing=Nobody passes the gate. Whoever camps before it moves on, or is moved.\n"},
    {"campaigns/emperor/road.ini", "[Basic]\nName=The Guard - The Road - Mission 2\nSideId=0\nBaseMap=V2V1\n"
                                   "Briefing=The road must be open before the supplies come.\n"},
    {"campaigns/emperor/well.ini", "[Basic]\nName=The Guard - The Well - Mission 3\nSideId=0\nBaseMap=V3V1\n"
                                   "Briefing=Hold the well. The others are thirsty too.\n"},
    {"campaigns/emperor/hall.ini", "[Basic]\nName=The Guard - The Hall - Mission 4\nSideId=0\nBaseMap=V4V1\n"
                                   "Briefing=The last of them sit in their hall and wait for you.\n"},
};

// The same missions in other languages: name and briefing.
struct LocalRow {
    std::string_view file, name, briefing;
};
constexpr LocalRow kLocalRows[] = {
    {"sample/alpha.fr", "L'aube - Mission 1", "Tenez le plateau."},
    {"sample/alpha.de", "Erstes Licht - Mission 1", "Halten Sie das Plateau."},
    {"sample/alpha.es", "Primera luz - Misión 1", "Defiende la meseta."},
    {"sample/alpha.ru", "Первый свет - Миссия 1", "Удержите гряду."},
    {"emperor/gate.fr", "La Garde - La porte - Mission 1",
     "Personne ne passe la porte. Qui campe devant devra partir, de gré ou de force."},
    {"emperor/gate.de", "Die Garde - Das Tor - Mission 1",
     "Niemand kommt durch das Tor. Wer davor lagert, zieht weiter, oder wir helfen nach."},
    {"emperor/gate.es", "La Guardia - La puerta - Misión 1",
     "Nadie cruza la puerta. Quien acampe delante se irá, por las buenas o por las malas."},
    {"emperor/gate.ru", "Стража - Ворота - Миссия 1",
     "Никто не пройдёт через ворота. Кто встал перед ними лагерем, уйдёт сам, или ему помогут."},
    {"emperor/road.fr", "La Garde - La route - Mission 2",
     "La route doit être libre avant l'arrivée du ravitaillement."},
    {"emperor/road.de", "Die Garde - Die Straße - Mission 2",
     "Die Straße muss frei sein, bevor der Nachschub kommt."},
    {"emperor/road.es", "La Guardia - El camino - Misión 2",
     "El camino debe quedar libre antes de que lleguen los suministros."},
    {"emperor/road.ru", "Стража - Дорога - Миссия 2", "Дорога должна быть свободна до прихода припасов."},
    {"emperor/well.fr", "La Garde - Le puits - Mission 3", "Tenez le puits. Les autres ont soif, eux aussi."},
    {"emperor/well.de", "Die Garde - Der Brunnen - Mission 3",
     "Halten Sie den Brunnen. Auch die anderen haben Durst."},
    {"emperor/well.es", "La Guardia - El pozo - Misión 3", "Defiende el pozo. Los demás también tienen sed."},
    {"emperor/well.ru", "Стража - Колодец - Миссия 3", "Удержите колодец. Другие тоже хотят пить."},
    {"emperor/hall.fr", "La Garde - La grande salle - Mission 4",
     "Les derniers d'entre eux vous attendent dans leur grande salle."},
    {"emperor/hall.de", "Die Garde - Die Halle - Mission 4",
     "Die Letzten von ihnen sitzen in ihrer Halle und warten auf Sie."},
    {"emperor/hall.es", "La Guardia - El salón - Misión 4", "Los últimos están en su salón y te esperan."},
    {"emperor/hall.ru", "Стража - Чертог - Миссия 4", "Последние из них сидят в своём чертоге и ждут вас."},
};

void copyFile(const fs::path& from, const fs::path& to) {
    fs::create_directories(to.parent_path());
    fs::copy_file(from, to, fs::copy_options::overwrite_existing);
}

} // namespace

void writeCommunityMissions(const fs::path& root) {
    const fs::path missions = root / "data" / "Missions";
    const auto script = [&](std::string_view mission) {
        return missions / ("_" + std::string(mission) + ".MIS");
    };
    for (const MissionRow& row : kMissions) {
        const std::string stem(row.stem);
        copyFile(missions / (std::string(row.battlefield) + ".MAP"), missions / (stem + ".MAP"));
        copyFile(script(row.battlefield), missions / (stem + ".MIS"));
        writeFile(missions / (stem + ".ini"), lang::recode(row.ini, lang::kUtf8, row.codepage));
    }
    for (const FileRow& row : kFiles) writeFile(root / row.path, row.text);
    for (const LocalRow& row : kLocalRows)
        writeFile(root / "campaigns" / (std::string(row.file) + ".ini"),
                  std::format("[Basic]\nName={}\nBriefing={}\n", row.name, row.briefing));
    copyFile(script("V1V1"), root / "campaigns/sample/alpha.MIS");
    for (const auto& [mission, battlefield] :
         {std::pair{"gate", "V1V2"}, {"road", "V2V1"}, {"well", "V3V1"}, {"hall", "V4V1"}})
        copyFile(script(battlefield), root / "campaigns/emperor" / (std::string(mission) + ".MIS"));

    const fs::path coast = root / "CustomCampaignData/IronCoast";
    copyFile(root / "data/bin/VARS.BIN", coast / "Mod/data/bin/VARS.BIN");
    copyFile(root / "data/bin/COLOURS.BIN", coast / "Colours/C.BIN");
}

} // namespace sampledata
