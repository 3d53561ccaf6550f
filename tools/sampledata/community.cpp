/*
 * Adds extra missions to an installation by borrowing: maps and scripts are copied from campaign
 * missions that are already there, while the ini texts come from tables. kMissions fills
 * data/Missions, kFiles holds text files for anywhere below the root, and kLocalRows holds the
 * translations that go beside the missions. writeCommunityMissions walks the tables in that order,
 * then copies the scripts and binary files that go with the texts. The tables are tied together by
 * names alone, so a mission renamed in one has to be renamed wherever else it is mentioned.
 */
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

// One mission in data/Missions. The stem names its three files, so T1 gives T1.MAP, T1.MIS and
// T1.ini, and it is also the name by which kLocalRows, config.ini and the arc files refer to the
// mission. The views point at string literals, which live as long as the program, so a row owns
// nothing.
struct MissionRow {
    std::string_view stem;
    std::string_view battlefield; // mission of the campaign whose map and script it takes
    // The whole ini file, kept here in UTF-8 whatever the code page of the file that is written.
    std::string_view ini;
    // The code page of the written file. A western one has no Cyrillic letters, so a row with
    // Russian text must name another: T1 takes kCyrillic, B1 and B2 take kUtf8. The other rows are
    // plain ASCII and can leave the default.
    int codepage = lang::kWestern;
};
// Several rows may borrow the same battlefield, as T1 and SL1 both do with V1V1, since each gets
// its own copy. A briefing is a single ini value and may hold no line break; underscores stand
// where its paragraphs and list items begin. The rows on V2V1, V2V2 and M2V1 all ask for 7000
// credits, and so do their translations, so a new sum has to be changed in each of them. SideId is
// 1 for the rows on the M battlefields and 0 for the rest.
constexpr MissionRow kMissions[] = {
    // Loose: named in Russian, with a French translation beside it.
    {"T1", "V1V1",
     "[Basic]\nName=Жёлтые пески\nAuthor=Иван\nSideId=0\nBriefing=_Держите гребень._Потом идите на "
     "юго-восток.\n"
     "[Text]\n1=Подкрепление прибыло\n[Sides]\n0=Пустынники\n1=Красные\n",
     lang::kCyrillic},
    // Put in order by their titles: a step with two versions, a part of a mission, a bonus.
    {"SL1", "V1V1",
     "[Basic]\nName=Saltline - Landfall - Velantis Mission 1\nAuthor=Ann\nSideId=0\n"
     // Longer than the briefing page.
     "Briefing=The line is drawn in salt. East of it nobody has ever harvested, and nobody there has "
     "ever seen our colours.__You hold the north-western corner: a yard, a refinery, barracks and "
     "two harvesters. Two tanks, a trike and three riflemen came with you. That will do for the first "
     "minutes, and for no longer.__Scouts report:_- a Morvaskar camp in the south-eastern corner, "
     "without turrets or walls;_- two fields beside our rock, one in the east, one in the south;_- "
     "the richest field of all in the middle, where everybody sees who harvests.__The Morvaskar "
     "train few soldiers and mend nothing, but they do not wait for you. Every four minutes their "
     "raiders land in the open desert before our base. The first are riflemen. After a quarter of an "
     "hour they bring rockets, and they do not stop coming.__So train soldiers from the first "
     "minute. Keep a dozen at home and send the next dozens across the field together, never one by "
     "one. A rifle is slow work against a yard; let many fire at once.__Supplies come only once, "
     "after six minutes: a quad and a rocket soldier. After that you live on what you dig.__Mind the "
     "mounds in the sand. They burst under whoever drives over them.__What you may build: barracks, "
     "both factories, an outpost and turrets. Nobody here makes tanks yet; take care of the two you "
     "have.__How it ends: the line is ours when the last building of their camp has fallen. It is "
     "theirs when nothing of ours is left.__One more thing. The last commander who came here wrote "
     "home that the place was quiet. That was his last letter. Post guards.__Good luck. The line is "
     "yours now.\n"},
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

// A text file that is written as it stands. Unlike the ini of a MissionRow it is not recoded, so
// accents and Cyrillic letters reach the disk in UTF-8.
struct FileRow {
    std::string_view path; // below the installation
    std::string_view text;
};
// The IronCoast files answer to keys in the IC rows of kMissions: CampaignFolder gives the folder,
// PlayersFile the file in Players, IntelId the start of the names in Intel/Entries. Names do not
// match letter for letter: arc1.txt has IC02X for the mission IC02x and arc3.txt has ic03 for
// IC03, so they meet only when case is ignored. Arc lines end in \r\n, and whoever splits them at
// \n must drop the \r. The missions under campaigns have no map of their own; BaseMap names the
// one they use.
constexpr FileRow kFiles[] = {
    {"CustomCampaignData/IronCoast/SplashArtData/config.ini",
     "[Misc]\nArcs=3\n[IC01]\nTitle=Landfall: the first day\n[IC02]\nIndex=5\n[IC02x]\nIndex=5\n"},
    {"CustomCampaignData/IronCoast/SplashArtData/arc1.txt", "IC01\r\nIC02\r\nIC02X\r\n"},
    {"CustomCampaignData/IronCoast/SplashArtData/arc3.txt", "ic03\r\n"},
    {"CustomCampaignData/IronCoast/Players/p.ini", "[Player0]\nname=Osmara\n[Player1]\nname=Kestrin\n"},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.txt", "The beach is guarded."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.fr.txt", "La plage est gardée."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.de.txt", "Der Strand ist bewacht."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.es.txt", "La playa está vigilada."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_1.ru.txt", "Берег охраняется."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.txt", "Their harbour lies behind the cliff."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.fr.txt", "Leur port se cache derrière la falaise."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.de.txt", "Ihr Hafen liegt hinter der Klippe."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.es.txt", "Su puerto está detrás del acantilado."},
    {"CustomCampaignData/IronCoast/Intel/Entries/IC_3.ru.txt", "Их гавань лежит за утёсом."},
    {"rules.ini", "[Vars]\nSandwormAppetite=4\n"},
    {"campaigns/sample/campaign.ini", "[Campaign]\nAllMissionsOpen=yes\n"},
    {"campaigns/sample/alpha.ini",
     "[Basic]\nName=First Light - Mission "
     "1\nAuthor=Corvane\nSideId=0\nBaseMap=V1V1\nBriefing=Hold the shelf until you can take theirs.\n"},
    {"campaigns/emperor/gate.ini",
     "[Basic]\nName=The Guard - The Gate - Mission 1\nAuthor=Corvane\nSideId=0\nBaseMap=V1V2\n"
     "Briefing=Nobody passes the gate. Whoever camps before it moves on, or is moved.\n"},
    {"campaigns/emperor/road.ini",
     "[Basic]\nName=The Guard - The Road - Mission 2\nAuthor=Corvane\nSideId=0\nBaseMap=V2V1\n"
     "Briefing=The road must be open before the supplies come, and they must be paid: put 7000 credits "
     "aside.\n"},
    {"campaigns/emperor/well.ini",
     "[Basic]\nName=The Guard - The Well - Mission 3\nAuthor=Corvane\nSideId=0\nBaseMap=V3V1\n"
     "Briefing=Hold the well. The others are thirsty too, until their base is gone.\n"},
    {"campaigns/emperor/hall.ini",
     "[Basic]\nName=The Guard - The Hall - Mission 4\nAuthor=Corvane\nSideId=0\nBaseMap=V4V1\n"
     "Briefing=The last of them sit in their hall, and they will not wait for you.\n"},
};

// The same missions in other languages.
struct LocalText {
    // The briefing can be left out, as in {"La plage"}. It is then empty, and the written file
    // still has a line "Briefing=" with nothing after it.
    std::string_view name, briefing = {};
};
// One mission in four languages; each LocalText becomes a small ini file with just a name and a
// briefing.
struct LocalRow {
    // Without a suffix, because the language and .ini are appended: "data/Missions/SL, 4" becomes
    // "data/Missions/SL, 4.fr.ini". For a row of kMissions this is data/Missions/ and the stem, in
    // the same spelling.
    std::string_view mission; // below the installation
    // The rows are filled by position, so the order matters. Two texts that change places still
    // compile, and each then goes out under the other's language.
    LocalText french, german, spanish, russian;
};
// There is a row for each of the twelve entries of kMissions and for the five missions under
// campaigns, which makes 17 rows and 68 files. Nothing checks this: a mission added above without
// a row here simply gets no translations. T1 has only a name in Russian, as its own ini already
// holds the Russian briefing. Facts told in a briefing are repeated in each language, such as the
// raids every four minutes and the supplies after six in SL1, so a change to one text has to be
// carried through the others.
constexpr LocalRow kLocalRows[] = {
    {"campaigns/sample/alpha",
     {"L'aube - Mission 1", "Tenez le plateau, puis prenez le leur."},
     {"Erstes Licht - Mission 1", "Halten Sie das Plateau, bis Sie ihres nehmen können."},
     {"Primera luz - Misión 1", "Defiende la meseta hasta que puedas tomar la suya."},
     {"Первый свет - Миссия 1", "Удержите гряду, а затем возьмите чужую."}},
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
     {"La Garde - Le puits - Mission 3",
      "Tenez le puits. Les autres auront soif, eux aussi, tant que leur base est debout."},
     {"Die Garde - Der Brunnen - Mission 3",
      "Halten Sie den Brunnen. Auch die anderen haben Durst, solange ihre Basis steht."},
     {"La Guardia - El pozo - Misión 3",
      "Defiende el pozo. Los demás también tienen sed mientras su base siga en pie."},
     {"Стража - Колодец - Миссия 3", "Удержите колодец. Другие тоже хотят пить, пока стоит их база."}},
    {"campaigns/emperor/hall",
     {"La Garde - La grande salle - Mission 4",
      "Les derniers d'entre eux sont dans leur grande salle, et ils ne vous attendront pas."},
     {"Die Garde - Die Halle - Mission 4",
      "Die Letzten von ihnen sitzen in ihrer Halle, aber sie warten nicht auf Sie."},
     {"La Guardia - El salón - Misión 4", "Los últimos están en su salón, pero no te esperarán."},
     {"Стража - Чертог - Миссия 4", "Последние из них сидят в своём чертоге, но ждать вас не станут."}},
    {"data/Missions/T1",
     {"Les sables jaunes", "Tenez la crête._Puis marchez vers le sud-est."},
     {"Gelber Sand", "Halten Sie den Grat._Dann geht es nach Südosten."},
     {"Arenas amarillas", "Defiende la cresta._Luego avanza hacia el sureste."},
     {"Жёлтые пески"}},
    {"data/Missions/SL1",
     {"Saltline - À terre - Mission 1",
      "La frontière est tracée dans le sel. À l'est, personne n'a jamais récolté et personne n'a "
      "jamais vu nos couleurs.__Vous tenez le coin nord-ouest : un chantier, une raffinerie, une "
      "caserne et deux collecteurs. Deux chars, un trike et trois fusiliers vous accompagnent. Cela "
      "suffira pour les premières minutes, pas plus.__Rapport des éclaireurs :_- un camp des "
      "Morvaskar dans le coin sud-est, sans tourelles ni murs ;_- deux champs près de notre plateau, "
      "l'un à l'est, l'autre au sud ;_- le champ le plus riche au milieu, où tout le monde voit qui "
      "récolte.__Les Morvaskar entraînent peu de soldats et ne réparent rien, mais ils ne vous "
      "attendront pas. Toutes les quatre minutes, un commando atterrit dans le désert devant notre "
      "base. Les premiers n'ont que des fusils. Au bout d'un quart d'heure, ils apportent des "
      "roquettes, et ils ne cessent plus de venir.__Entraînez donc des soldats dès la première "
      "minute. Gardez-en une douzaine à la base et envoyez les suivants ensemble, jamais un par un. "
      "Un fusil seul ne fait pas grand-chose contre un chantier : faites tirer tout le monde à la "
      "fois.__Le ravitaillement ne vient qu'une fois, au bout de six minutes : un quad et un soldat "
      "lance-roquettes. Ensuite, vous vivrez de ce que vous récoltez.__Attention aux monticules dans "
      "le sable. Ils éclatent sous ceux qui roulent dessus.__Ce que vous pouvez construire : des "
      "casernes, les deux usines, un avant-poste et des tourelles. Personne ici ne fabrique encore "
      "de chars ; prenez soin des deux vôtres.__Comment cela finira : la frontière est à nous quand "
      "le dernier bâtiment de leur camp est tombé. Elle est à eux quand il ne nous reste rien.__Une "
      "dernière chose. Le commandant qui vous a précédé écrivait aux siens que l'endroit était "
      "tranquille. Ce fut sa dernière lettre. Postez des sentinelles.__Bonne chance. La frontière "
      "est à vous."},
     {"Saltline - Landung - Mission 1",
      "Die Grenze ist mit Salz gezogen. Östlich davon hat noch nie jemand geerntet, und niemand dort "
      "kennt unsere Farben.__Sie halten die nordwestliche Ecke: einen Bauhof, eine Raffinerie, eine "
      "Kaserne und zwei Sammler. Zwei Panzer, ein Trike und drei Schützen sind bei Ihnen. Das "
      "reicht für die ersten Minuten, länger nicht.__Die Späher melden:_- ein Lager der Morvaskar in "
      "der südöstlichen Ecke, ohne Türme und Mauern;_- zwei Felder neben unserem Fels, eines im "
      "Osten, eines im Süden;_- das reichste Feld in der Mitte, wo jeder sieht, wer erntet.__Die "
      "Morvaskar bilden wenige Soldaten aus und reparieren nichts, aber sie warten nicht auf Sie. "
      "Alle vier Minuten landet ein Stoßtrupp in der offenen Wüste vor unserer Basis. Die ersten "
      "haben nur Gewehre. Nach einer Viertelstunde bringen sie Raketen mit, und sie kommen immer "
      "wieder.__Bilden Sie also von der ersten Minute an Soldaten aus. Behalten Sie ein Dutzend zu "
      "Hause und schicken Sie die nächsten gemeinsam los, nie einzeln. Ein Gewehr allein richtet "
      "gegen einen Bauhof wenig aus; lassen Sie viele zugleich schießen.__Nachschub kommt nur "
      "einmal, nach sechs Minuten: ein Quad und ein Raketensoldat. Danach leben Sie von dem, was Sie "
      "ernten.__Vorsicht bei den Hügeln im Sand. Sie platzen unter jedem, der darüberfährt.__Was Sie "
      "bauen dürfen: Kasernen, beide Fabriken, einen Außenposten und Türme. Panzer baut hier noch "
      "niemand; geben Sie auf Ihre beiden acht.__Wie es endet: Die Grenze gehört uns, wenn das "
      "letzte Gebäude ihres Lagers gefallen ist. Sie gehört ihnen, wenn von uns nichts mehr übrig "
      "ist.__Noch etwas. Der letzte Kommandant hier schrieb nach Hause, es sei ruhig. Es war sein "
      "letzter Brief. Stellen Sie Wachen auf.__Viel Glück. Die Grenze gehört jetzt Ihnen."},
     {"Saltline - Desembarco - Misión 1",
      "La frontera está trazada con sal. Al este nadie ha recolectado jamás, y allí nadie conoce "
      "nuestros colores.__Ocupas la esquina noroeste: un patio, una refinería, un cuartel y dos "
      "recolectores. Te acompañan dos tanques, un triciclo y tres fusileros. Bastará para los primeros "
      "minutos, no para más.__Los exploradores informan:_- un campamento de los Morvaskar en la "
      "esquina sureste, sin torretas ni muros;_- dos campos junto a nuestra roca, uno al este y otro "
      "al sur;_- el campo más rico en el centro, donde todos ven quién recolecta.__Los Morvaskar "
      "entrenan pocos soldados y no reparan nada, pero no te esperarán. Cada cuatro minutos un "
      "comando aterriza en el desierto, delante de nuestra base. Los primeros solo llevan fusiles. "
      "Pasado un cuarto de hora traen cohetes, y no dejan de venir.__Así que entrena soldados desde "
      "el primer minuto. Deja una docena en casa y manda a los siguientes juntos, nunca de uno en "
      "uno. Un solo fusil hace poco contra un patio: que disparen muchos a la vez.__Los suministros "
      "llegan una sola vez, a los seis minutos: un quad y un soldado lanzacohetes. Después vivirás "
      "de lo que recolectes.__Cuidado con los montículos de arena. Revientan bajo quien pasa por "
      "encima.__Lo que puedes construir: cuarteles, las dos fábricas, un puesto avanzado y torretas. "
      "Aquí nadie fabrica tanques todavía; cuida los dos que tienes.__Cómo termina: la frontera es "
      "nuestra cuando caiga el último edificio de su campamento. Es suya cuando no nos quede "
      "nada.__Una cosa más. El último comandante que vino aquí escribió a casa que esto era "
      "tranquilo. Fue su última carta. Pon centinelas.__Buena suerte. La frontera es tuya."},
     {"Saltline - Высадка - Миссия 1",
      "Граница проведена солью. К востоку от неё никто никогда ничего не добывал, и наших цветов там "
      "ещё не видели.__Вы держите северо-западный угол: строительный двор, завод, казармы и два "
      "харвестера. С вами два танка, трайк и три стрелка. На первые минуты этого хватит, дольше - "
      "нет.__Разведка докладывает:_- в юго-восточном углу лагерь дома Морваскар, без башен и стен;_- "
      "рядом с нашей грядой два поля, одно на востоке, другое на юге;_- самое богатое поле "
      "посередине, где каждый видит, кто добывает.__Дом Морваскар обучает мало солдат и ничего не "
      "чинит, но ждать вас не станет. Каждые четыре минуты в открытой пустыне перед нашей базой "
      "высаживается десант. Первые придут с винтовками. Через четверть часа они привезут ракеты, и "
      "приходить не перестанут.__Поэтому обучайте солдат с первой минуты. Дюжину держите дома, а "
      "следующих отправляйте вместе, а не по одному. Одна винтовка мало что сделает со строительным "
      "двором: пусть стреляют все сразу.__Припасы придут один раз, через шесть минут: квад и "
      "ракетчик. Дальше живёте тем, что добудете.__Берегитесь бугров в песке. Они лопаются под тем, "
      "кто на них наедет.__Что можно строить: казармы, обе фабрики, аванпост и башни. Танков здесь "
      "пока не делают, берегите свои два.__Чем всё кончится: граница наша, когда падёт последнее "
      "здание их лагеря. Она их, когда у нас не останется ничего.__И ещё одно. Прошлый командир "
      "написал отсюда домой, что здесь тихо. Это было его последнее письмо. Выставьте "
      "часовых.__Удачи. Теперь граница ваша."}},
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

// Copies one file and makes the folders above the target first, since copy_file does not create
// them and would fail for a new folder such as Mod/data/bin. Both calls throw on failure, so a
// missing source ends the whole run, and what was written before it stays on disk.
void copyFile(const fs::path& from, const fs::path& to) {
    fs::create_directories(to.parent_path());
    // Without this option a second run into the same installation would throw at the first copy
    // that already exists.
    fs::copy_file(from, to, fs::copy_options::overwrite_existing);
}

} // namespace

// Expects the campaign to be in place under root: the maps and scripts of the battlefields named
// in the tables, and VARS.BIN and COLOURS.BIN in data/bin. These are read from disk and not made
// here, so this has to run after whatever writes them.
void writeCommunityMissions(const fs::path& root) {
    const fs::path missions = root / "data" / "Missions";
    // The scripts of the campaign carry an underscore that its maps lack: V1V1 has V1V1.MAP but
    // _V1V1.MIS. The lambda gives the source only; the copies are named without the underscore.
    const auto script = [&](std::string_view mission) {
        return missions / ("_" + std::string(mission) + ".MIS");
    };
    // For SL2B this copies V2V2.MAP to SL2B.MAP and _V2V2.MIS to SL2B.MIS, then writes SL2B.ini.
    // No stem equals the name of a battlefield, so a copy never replaces a file that a later row
    // still has to read, and the order of the rows does not matter here. Keep it so when adding
    // one.
    for (const MissionRow& row : kMissions) {
        const std::string stem(row.stem);
        copyFile(missions / (std::string(row.battlefield) + ".MAP"), missions / (stem + ".MAP"));
        copyFile(script(row.battlefield), missions / (stem + ".MIS"));
        // Turns the UTF-8 of the table into the row's code page. For T1 each Cyrillic letter, two
        // bytes in the table, becomes a single byte in the file, so the ini can no longer be read
        // as UTF-8.
        writeFile(missions / (stem + ".ini"), lang::recode(row.ini, lang::kUtf8, row.codepage));
    }
    for (const FileRow& row : kFiles) writeFile(root / row.path, row.text);
    // Writes four files for each row: campaigns/emperor/gate gives gate.fr.ini, gate.de.ini,
    // gate.es.ini and gate.ru.ini beside gate.ini. Only the first element spells out std::pair;
    // the braced ones take their type from it, so it has to stay in front. The suffixes are paired
    // with the fields here, and a further language needs a new field in LocalRow, a text in the
    // rows and a pair in this list. The texts stay in UTF-8, also for T1, whose own ini does not.
    for (const LocalRow& row : kLocalRows)
        for (const auto& [language, text] :
             {std::pair{"fr", row.french}, {"de", row.german}, {"es", row.spanish}, {"ru", row.russian}})
            writeFile(root / std::format("{}.{}.ini", row.mission, language),
                      std::format("[Basic]\nName={}\nBriefing={}\n", text.name, text.briefing));
    // Only the script is copied: alpha.ini comes from kFiles and names its map with BaseMap=V1V1.
    // The script must be of that same mission, or it would run on a map it was not made for.
    copyFile(script("V1V1"), root / "campaigns/sample/alpha.MIS");
    // These pairs repeat the BaseMap of each ini in kFiles: gate has V1V2, road V2V1, well V3V1
    // and hall V4V1. Change a battlefield in both places, or map and script come from different
    // missions. The first part of a pair is the file name, which kFiles and kLocalRows use as
    // well.
    for (const auto& [mission, battlefield] :
         {std::pair{"gate", "V1V2"}, {"road", "V2V1"}, {"well", "V3V1"}, {"hall", "V4V1"}})
        copyFile(script(battlefield), root / "campaigns/emperor" / (std::string(mission) + ".MIS"));

    // The folder that CampaignFolder=IronCoast names in the IC rows, and the one under which
    // kFiles puts the texts of that campaign. All three must keep the same name.
    const fs::path coast = root / "CustomCampaignData/IronCoast";
    // Mod is the folder given by ModsFolder in IC01 and IC02; IC02x and IC03 do not name it.
    // Inside it the path data/bin is repeated as it is below the root. The file is an unchanged
    // copy, so its values are those of the installation.
    copyFile(root / "data/bin/VARS.BIN", coast / "Mod/data/bin/VARS.BIN");
    // IC01 asks for this file as ColoursFile=c.bin while it is written as C.BIN, so here too the
    // name is found only when case is ignored. The content is again the same as in data/bin.
    copyFile(root / "data/bin/COLOURS.BIN", coast / "Colours/C.BIN");
}

} // namespace sampledata
