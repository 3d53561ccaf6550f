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
    {"SL2A", "V2V1",
     "[Basic]\nName=Saltline - Two Roads - Velantis Mission 2a\nAuthor=Ann\nSideId=0\nBriefing=Put 7000 "
     "credits aside.\n"},
    {"SL2B", "V2V2",
     "[Basic]\nName=Saltline - Two Roads - Velantis Mission 2b\nAuthor=Ann\nSideId=0\nBriefing=Put 7000 "
     "credits aside.\n"},
    {"SL3", "V3V1", "[Basic]\nName=Saltline - Velantis Mission 3 (Part 1)\nAuthor=Ann\nSideId=0\n"},
    {"SL, 4", "V4V1", "[Basic]\nName=Saltline - Velantis Bonus\nAuthor=Ann\nSideId=0\n"},
    {"B1", "M1V1", "[Basic]\nName=Берег - Миссия 1\nSideId=1\n", lang::kUtf8},
    {"B2", "M2V1", "[Basic]\nName=Берег - Миссия 2\nSideId=1\nBriefing=Накопите 7000 кредитов.\n",
     lang::kUtf8},
    // Put in order by arc files, with rules, colours and names of its own.
    {"IC01", "V1V2",
     "[Basic]\nName=The Beach\nSideId=0\nMusic=AMBUSH.AUD\n"
     "[Data]\nCampaignFolder=IronCoast\nModsFolder=Mod\nPlayersFile=p.ini\nColoursFile=c.bin\nIntelId=IC\n"
     "[Vars]\nCrateCash=250\n"},
    {"IC02", "V2V1",
     "[Basic]\nName=The Cliff\nSideId=0\nBriefing=Put 7000 credits "
     "aside.\n[Data]\nCampaignFolder=IronCoast\nModsFolder=Mod\n"},
    {"IC02x", "V2V2",
     "[Basic]\nName=The Cliff, by night\nSideId=0\nBriefing=Put 7000 credits "
     "aside.\n[Data]\nCampaignFolder=IronCoast\n"},
    {"IC03", "V3V1", "[Basic]\nName=The Harbour\nSideId=0\n[Data]\nCampaignFolder=IronCoast\n"},
};

struct FileRow {
    std::string_view path; // below the installation
    std::string_view text;
};
constexpr FileRow kFiles[] = {
    {"CustomCampaignData/IronCoast/SplashArtData/config.ini",
     "[Misc]\nArcs=3\n[IC01]\nTitle=Landfall: the first day\n[IC02]\nIndex=5\n[IC02x]\nIndex=5\n"},
    {"CustomCampaignData/IronCoast/SplashArtData/arc1.txt", "IC01\r\nIC02\r\nIC02X\r\n"},
    {"CustomCampaignData/IronCoast/SplashArtData/arc3.txt", "ic03\r\n"},
    {"CustomCampaignData/IronCoast/Players/p.ini", "[Player0]\nname=Osmara\n[Player1]\nname=Kestrin\n"},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.txt", "The beach is mined."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.fr.txt", "La plage est minée."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.de.txt", "Der Strand ist vermint."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.es.txt", "La playa está minada."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.ru.txt", "Берег заминирован."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.txt", "Their harbour lies behind the cliff."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.fr.txt", "Leur port se cache derrière la falaise."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.de.txt", "Ihr Hafen liegt hinter der Klippe."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.es.txt", "Su puerto está detrás del acantilado."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.ru.txt", "Их гавань лежит за утёсом."},
    {"rules.ini", "[Vars]\nSandwormAppetite=4\n"},
    {"campaigns/sample/campaign.ini", "[Campaign]\nAllMissionsOpen=yes\n"},
    {"campaigns/sample/alpha.ini", "[Basic]\nName=First Light - Mission "
                                   "1\nAuthor=Corvane\nSideId=0\nBaseMap=V1V1\nBriefing=Hold the shelf.\n"},
    {"campaigns/emperor/gate.ini",
     "[Basic]\nName=The Guard - The Gate - Mission 1\nAuthor=Corvane\nSideId=0\nBaseMap=V1V2\n"
     "Briefing=Nobody passes the gate. Whoever camps before it moves on, or is moved.\n"},
    {"campaigns/emperor/road.ini",
     "[Basic]\nName=The Guard - The Road - Mission 2\nAuthor=Corvane\nSideId=0\nBaseMap=V2V1\n"
     "Briefing=The road must be open before the supplies come, and they must be paid: put 7000 credits "
     "aside.\n"},
    {"campaigns/emperor/well.ini",
     "[Basic]\nName=The Guard - The Well - Mission 3\nAuthor=Corvane\nSideId=0\nBaseMap=V3V1\n"
     "Briefing=Hold the well. The others are thirsty too.\n"},
    {"campaigns/emperor/hall.ini",
     "[Basic]\nName=The Guard - The Hall - Mission 4\nAuthor=Corvane\nSideId=0\nBaseMap=V4V1\n"
     "Briefing=The last of them sit in their hall and wait for you.\n"},
};

// The same missions in other languages.
struct LocalText {
    std::string_view name, briefing = {};
};
struct LocalRow {
    std::string_view mission; // below the installation
    LocalText french, german, spanish, russian;
};
constexpr LocalRow kLocalRows[] = {
    {"campaigns/sample/alpha",
     {"L'aube - Mission 1", "Tenez le plateau."},
     {"Erstes Licht - Mission 1", "Halten Sie das Plateau."},
     {"Primera luz - Misión 1", "Defiende la meseta."},
     {"Первый свет - Миссия 1", "Удержите гряду."}},
    {"campaigns/emperor/gate",
     {"La Garde - La porte - Mission 1",
      "Personne ne passe la porte. Qui campe devant devra partir, de gré ou de force."},
     {"Die Garde - Das Tor - Mission 1",
      "Niemand kommt durch das Tor. Wer davor lagert, zieht weiter, oder wir helfen nach."},
     {"La Guardia - La puerta - Misión 1",
      "Nadie cruza la puerta. Quien acampe delante se irá, por las buenas o por las malas."},
     {"Стража - Ворота - Миссия 1",
      "Никто не пройдёт через ворота. Кто встал перед ними лагерем, уйдёт сам, или ему помогут."}},
    {"campaigns/emperor/road",
     {"La Garde - La route - Mission 2",
      "La route doit être libre avant l'arrivée du ravitaillement. Mettez 7000 crédits de côté."},
     {"Die Garde - Die Straße - Mission 2",
      "Die Straße muss frei sein, bevor der Nachschub kommt. Legen Sie 7000 Credits zurück."},
     {"La Guardia - El camino - Misión 2",
      "El camino debe quedar libre antes de que lleguen los suministros. Reúne 7000 créditos."},
     {"Стража - Дорога - Миссия 2",
      "Дорога должна быть свободна до прихода припасов. Накопите 7000 кредитов."}},
    {"campaigns/emperor/well",
     {"La Garde - Le puits - Mission 3", "Tenez le puits. Les autres ont soif, eux aussi."},
     {"Die Garde - Der Brunnen - Mission 3", "Halten Sie den Brunnen. Auch die anderen haben Durst."},
     {"La Guardia - El pozo - Misión 3", "Defiende el pozo. Los demás también tienen sed."},
     {"Стража - Колодец - Миссия 3", "Удержите колодец. Другие тоже хотят пить."}},
    {"campaigns/emperor/hall",
     {"La Garde - La grande salle - Mission 4",
      "Les derniers d'entre eux vous attendent dans leur grande salle."},
     {"Die Garde - Die Halle - Mission 4", "Die Letzten von ihnen sitzen in ihrer Halle und warten auf Sie."},
     {"La Guardia - El salón - Misión 4", "Los últimos están en su salón y te esperan."},
     {"Стража - Чертог - Миссия 4", "Последние из них сидят в своём чертоге и ждут вас."}},
    {"data/Missions/T1",
     {"Les sables jaunes", "Tenez la crête._Puis marchez vers le nord."},
     {"Gelber Sand", "Halten Sie den Grat._Dann geht es nach Norden."},
     {"Arenas amarillas", "Defiende la cresta._Luego avanza hacia el norte."},
     {"Жёлтые пески"}},
    {"data/Missions/SL1",
     {"Saltline - À terre - Mission 1",
      "La frontière est tracée dans le sel. À l'est, personne n'a jamais récolté et personne n'a jamais vu "
      "nos couleurs.__Vous débarquez à l'aube avec ce que deux transporteurs peuvent soulever. Il y a assez "
      "de roche pour un chantier et une raffinerie : construisez-les avant midi, tant que le vent cache "
      "encore votre poussière.__Rapport des éclaireurs :_- un camp des Morvaskar derrière la crête nord, "
      "deux tourelles, pas de murs ;_- au sud, du sable à perte de vue, riche mais agité. Quelque chose "
      "bouge là-dessous ;_- à l'est, une ancienne route marchande. Qui la tient voit passer toutes les "
      "colonnes.__Gardez vos collecteurs près de la roche tant que les tourelles tirent. L'infanterie peut "
      "franchir la crête, pas les chars : faites-les passer par la route, et qu'ils arrivent en retard "
      "plutôt que seuls.__Les gens de la frontière vous observent. Ils vendent du carburant à qui paie, mais "
      "ne suivent que ceux qui reviennent chercher les leurs. Si un transporteur tombe, allez récupérer son "
      "équipage.__Le ravitaillement ne vient qu'une fois, à la deuxième heure. Ensuite, vous vivrez de ce "
      "que vous récoltez. Comptez vos obus, et recomptez-les avant la nuit.__Une fois le camp tombé, allumez "
      "la balise sur la crête. La flotte l'attend et ne se posera nulle part ailleurs. Ne la faites pas "
      "patienter : la tempête qui suit le vent de sel ne choisit pas son camp.__Une dernière chose. Le "
      "commandant qui vous a précédé écrivait aux siens que l'endroit était tranquille. Ce fut sa dernière "
      "lettre. Postez des sentinelles.__Ce que vous pouvez construire : une caserne, une usine légère et des "
      "tourelles. L'usine lourde arrivera avec le second débarquement.__Ce que vous ne devez pas perdre : le "
      "chantier. Il n'y en a pas d'autre de ce côté de la frontière.__Ce qu'ils tenteront : des ingénieurs, "
      "une heure avant l'aube, toujours par deux.__Bonne chance. La frontière est à vous."},
     {"Saltline - Landung - Mission 1",
      "Die Grenze ist mit Salz gezogen. Östlich davon hat noch nie jemand geerntet, und niemand dort kennt "
      "unsere Farben.__Sie landen im Morgengrauen mit dem, was zwei Transporter tragen können. Der Fels "
      "reicht für einen Bauhof und eine Raffinerie. Bauen Sie beides vor Mittag, solange der Wind Ihren "
      "Staub noch verbirgt.__Die Späher melden:_- ein Lager der Morvaskar hinter dem Nordgrat, zwei Türme, "
      "keine Mauern;_- offener Sand im Süden, ergiebig, aber unruhig. Darunter bewegt sich etwas;_- eine "
      "alte Handelsstraße im Osten. Wer sie hält, sieht jede Kolonne kommen und gehen.__Lassen Sie die "
      "Sammler in der Nähe der Felsen, bis die Türme schweigen. Infanterie kommt über den Grat, Panzer "
      "nicht: Schicken Sie die Panzer über die Straße, und lieber spät als allein.__Die Leute an der Grenze "
      "beobachten Sie genau. Treibstoff verkaufen sie jedem, der zahlt, aber sie folgen nur dem, der seine "
      "Leute nicht zurücklässt. Geht ein Transporter verloren, holen Sie die Besatzung.__Nachschub kommt nur "
      "einmal, in der zweiten Stunde. Danach leben Sie von dem, was Sie ernten. Zählen Sie Ihre Granaten, "
      "und vor der Nacht zählen Sie noch einmal.__Ist das Lager gefallen, entzünden Sie das Leuchtfeuer auf "
      "dem Grat. Die Flotte wartet darauf und landet nirgendwo sonst. Lassen Sie sie nicht warten: Der "
      "Sturm, "
      "der auf den Salzwind folgt, kennt weder Freund noch Feind.__Noch etwas. Der letzte Kommandant hier "
      "schrieb nach Hause, es sei ruhig. Es war sein letzter Brief. Stellen Sie Wachen auf.__Was Sie bauen "
      "dürfen: Kaserne, leichte Fabrik und Türme. Die schwere Fabrik kommt mit der zweiten Landung.__Was Sie "
      "nicht verlieren dürfen: den Bauhof. Diesseits der Grenze gibt es keinen anderen.__Was der Feind "
      "versuchen wird: Ingenieure, in der Stunde vor Sonnenaufgang, immer zu zweit.__Viel Glück. Die Grenze "
      "gehört jetzt Ihnen."},
     {"Saltline - Desembarco - Misión 1",
      "La frontera está trazada con sal. Al este nadie ha recolectado jamás, y allí nadie conoce nuestros "
      "colores.__Desembarcas al amanecer con lo que cabe en dos transportes. Hay roca suficiente para un "
      "patio y una refinería: constrúyelos antes del mediodía, mientras el viento aún oculte tu polvo.__Los "
      "exploradores informan:_- un campamento de los Morvaskar tras la cresta norte, con dos torretas y sin "
      "muros;_- arena abierta al sur, rica pero inquieta. Algo se mueve ahí debajo;_- una antigua ruta "
      "comercial al este. Quien la domina ve pasar todas las columnas.__Mantén los recolectores cerca de la "
      "roca hasta que callen las torretas. La infantería puede trepar por la cresta; los tanques, no. "
      "Mándalos por la ruta, y más vale que lleguen tarde que solos.__La gente de la frontera te observa. "
      "Vende combustible a quien pague, pero solo sigue a quien vuelve a por los suyos. Si pierdes un "
      "transporte, ve a buscar a la tripulación.__Los suministros llegan una sola vez, a la segunda hora. "
      "Después vivirás de lo que recolectes. Cuenta tus proyectiles, y vuelve a contarlos antes de que "
      "anochezca.__Cuando caiga el campamento, enciende la baliza de la cresta. La flota la espera y no "
      "aterrizará en ningún otro sitio. No la hagas esperar: la tormenta que sigue al viento de sal no "
      "distingue bandos.__Una cosa más. El último comandante que vino aquí escribió a casa que esto era "
      "tranquilo. Fue su última carta. Pon centinelas.__Lo que puedes construir: cuartel, fábrica ligera y "
      "torretas. La fábrica pesada llegará con el segundo desembarco.__Lo que no puedes perder: el patio. No "
      "hay otro a este lado de la frontera.__Lo que intentarán: ingenieros, una hora antes del alba, siempre "
      "en parejas.__Buena suerte. La frontera es tuya."},
     {"Saltline - Высадка - Миссия 1",
      "Граница проведена солью. К востоку от неё никто никогда ничего не добывал, и наших цветов там ещё не "
      "видели.__Вы высаживаетесь на рассвете с тем, что подняли два транспортника. Скалы хватит на "
      "строительный двор и завод: поставьте их до полудня, пока ветер скрывает вашу пыль.__Разведка "
      "докладывает:_- за северным хребтом лагерь дома Морваскар, две башни, стен нет;_- на юге открытые "
      "пески, богатые, но неспокойные. Под ними что-то движется;_- на востоке старый торговый путь. Кто его "
      "держит, видит каждую колонну.__Держите харвестеры у скал, пока башни не замолчат. Пехота пройдёт "
      "через хребет, танки - нет: пустите их в обход по дороге, и пусть лучше опоздают, чем придут "
      "одни.__Жители границы следят за вами. Топливо они продают любому, кто платит, но идут только за тем, "
      "кто не бросает своих. Если потеряете транспортник, вернитесь за экипажем.__Припасы придут один раз, "
      "на втором часу. Дальше живёте тем, что добудете. Пересчитайте снаряды, а перед ночью пересчитайте ещё "
      "раз.__Когда лагерь падёт, зажгите маяк на хребте. Флот ждёт его и больше нигде не сядет. Не "
      "заставляйте его ждать: буря, что идёт за соляным ветром, не разбирает, кто свой, кто чужой.__И ещё "
      "одно. Прошлый командир написал отсюда домой, что здесь тихо. Это было его последнее письмо. Выставьте "
      "часовых.__Что можно строить: казармы, лёгкую фабрику и башни. Тяжёлая фабрика прибудет со второй "
      "высадкой.__Что нельзя потерять: строительный двор. Другого по эту сторону границы нет.__Чего ждать от "
      "врага: инженеров, за час до рассвета, всегда парами.__Удачи. Теперь граница ваша."}},
    {"data/Missions/SL2A",
     {"Saltline - Deux routes - Mission 2a", "Mettez 7000 crédits de côté."},
     {"Saltline - Zwei Wege - Mission 2a", "Legen Sie 7000 Credits zurück."},
     {"Saltline - Dos rutas - Misión 2a", "Reúne 7000 créditos."},
     {"Saltline - Две дороги - Миссия 2a", "Накопите 7000 кредитов."}},
    {"data/Missions/SL2B",
     {"Saltline - Deux routes - Mission 2b", "Mettez 7000 crédits de côté."},
     {"Saltline - Zwei Wege - Mission 2b", "Legen Sie 7000 Credits zurück."},
     {"Saltline - Dos rutas - Misión 2b", "Reúne 7000 créditos."},
     {"Saltline - Две дороги - Миссия 2b", "Накопите 7000 кредитов."}},
    {"data/Missions/SL3",
     {"Saltline - Mission 3 (partie 1)"},
     {"Saltline - Mission 3 (Teil 1)"},
     {"Saltline - Misión 3 (parte 1)"},
     {"Saltline - Миссия 3 (часть 1)"}},
    {"data/Missions/SL, 4",
     {"Saltline - Mission bonus"},
     {"Saltline - Bonusmission"},
     {"Saltline - Misión extra"},
     {"Saltline - Бонусная миссия"}},
    {"data/Missions/B1",
     {"Берег - Mission 1"},
     {"Берег - Mission 1"},
     {"Берег - Misión 1"},
     {"Берег - Миссия 1"}},
    {"data/Missions/B2",
     {"Берег - Mission 2", "Mettez 7000 crédits de côté."},
     {"Берег - Mission 2", "Legen Sie 7000 Credits zurück."},
     {"Берег - Misión 2", "Reúne 7000 créditos."},
     {"Берег - Миссия 2", "Накопите 7000 кредитов."}},
    {"data/Missions/IC01", {"La plage"}, {"Der Strand"}, {"La playa"}, {"Взморье"}},
    {"data/Missions/IC02",
     {"La falaise", "Mettez 7000 crédits de côté."},
     {"Die Klippe", "Legen Sie 7000 Credits zurück."},
     {"El acantilado", "Reúne 7000 créditos."},
     {"Утёс", "Накопите 7000 кредитов."}},
    {"data/Missions/IC02x",
     {"La falaise, de nuit", "Mettez 7000 crédits de côté."},
     {"Die Klippe bei Nacht", "Legen Sie 7000 Credits zurück."},
     {"Acantilado de noche", "Reúne 7000 créditos."},
     {"Утёс ночью", "Накопите 7000 кредитов."}},
    {"data/Missions/IC03", {"Le port"}, {"Der Hafen"}, {"El puerto"}, {"Гавань"}},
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
        for (const auto& [language, text] :
             {std::pair{"fr", row.french}, {"de", row.german}, {"es", row.spanish}, {"ru", row.russian}})
            writeFile(root / std::format("{}.{}.ini", row.mission, language),
                      std::format("[Basic]\nName={}\nBriefing={}\n", text.name, text.briefing));
    copyFile(script("V1V1"), root / "campaigns/sample/alpha.MIS");
    for (const auto& [mission, battlefield] :
         {std::pair{"gate", "V1V2"}, {"road", "V2V1"}, {"well", "V3V1"}, {"hall", "V4V1"}})
        copyFile(script(battlefield), root / "campaigns/emperor" / (std::string(mission) + ".MIS"));

    const fs::path coast = root / "CustomCampaignData/IronCoast";
    copyFile(root / "data/bin/VARS.BIN", coast / "Mod/data/bin/VARS.BIN");
    copyFile(root / "data/bin/COLOURS.BIN", coast / "Colours/C.BIN");
}

} // namespace sampledata
