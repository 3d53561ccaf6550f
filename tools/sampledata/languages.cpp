#include "sampledata/languages.h"

#include "formats/text/languages.h"
#include "sampledata/texts.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/font_writer.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <utility>

namespace sampledata {

namespace fs = std::filesystem;
namespace lang = vyr::formats::lang;

namespace {

// By the English text, with "%" for the name of a house. What has no row stays English.
struct Row {
    std::string_view english;
    std::array<std::string_view, 4> texts; // French, German, Spanish, Russian
};
constexpr Row kRows[] = {
    {"You may not build any more units or buildings at this time.",
     {"Vous ne pouvez plus rien construire pour le moment.", "Im Augenblick kann nichts mehr gebaut werden.",
      "De momento no se puede construir nada más.", "Сейчас больше ничего построить нельзя."}},
    {"Ready", {"Prêt", "Bereit", "Listo", "Готово"}},
    {"Hold", {"En attente", "Angehalten", "En espera", "Пауза"}},
    {"Unexplored ground",
     {"Terrain inexploré", "Unerforschtes Gelände", "Terreno inexplorado", "Неразведанная земля"}},
    {"Neutral unit", {"Unité neutre", "Neutrale Einheit", "Unidad neutral", "Нейтральный отряд"}},
    {"Enemy unit", {"Unité ennemie", "Feindliche Einheit", "Unidad enemiga", "Вражеский отряд"}},
    {"Neutral building", {"Bâtiment neutre", "Neutrales Gebäude", "Edificio neutral", "Нейтральное здание"}},
    {"Enemy building", {"Bâtiment ennemi", "Feindliches Gebäude", "Edificio enemigo", "Вражеское здание"}},
    {"Repair a building",
     {"Réparer un bâtiment", "Ein Gebäude reparieren", "Reparar un edificio", "Починить здание"}},
    {"Sell a building",
     {"Vendre un bâtiment", "Ein Gebäude verkaufen", "Vender un edificio", "Продать здание"}},
    {"Show the map", {"Afficher la carte", "Die Karte zeigen", "Mostrar el mapa", "Показать карту"}},
    {"Guard", {"Garder", "Bewachen", "Guardia", "Охрана"}},
    {"Retreat", {"Retraite", "Rückzug", "Retirada", "Отход"}},
    {"Power", {"Énergie", "Energie", "Energía", "Энергия"}},
    {"No worms", {"Pas de vers", "Keine Würmer", "Sin gusanos", "Без червей"}},
    {"Few worms", {"Peu de vers", "Wenige Würmer", "Pocos gusanos", "Мало червей"}},
    {"Some worms", {"Quelques vers", "Einige Würmer", "Algunos gusanos", "Есть черви"}},
    {"Many worms", {"Beaucoup de vers", "Viele Würmer", "Muchos gusanos", "Много червей"}},
    {"Crates", {"Caisses", "Kisten", "Cajas", "Ящики"}},
    {"No crates", {"Pas de caisses", "Keine Kisten", "Sin cajas", "Без ящиков"}},
    {"Gameplay", {"Jeu", "Spiel", "Juego", "Игра"}},
    {"The best", {"Les meilleurs", "Die Besten", "Los mejores", "Лучшие"}},
    {"Name", {"Nom", "Name", "Nombre", "Имя"}},
    {"Rank", {"Grade", "Rang", "Rango", "Звание"}},
    {"House", {"Maison", "Haus", "Casa", "Дом"}},
    {"Mission", {"Mission", "Mission", "Misión", "Миссия"}},
    {"Score", {"Score", "Punkte", "Puntos", "Очки"}},
    {"Sand Flea", {"Puce des sables", "Sandfloh", "Pulga de arena", "Песчаная блоха"}},
    {"Water Carrier", {"Porteur d'eau", "Wasserträger", "Aguador", "Водонос"}},
    {"Scout", {"Éclaireur", "Späher", "Explorador", "Разведчик"}},
    {"Sergeant", {"Sergent", "Feldwebel", "Sargento", "Сержант"}},
    {"Lieutenant", {"Lieutenant", "Leutnant", "Teniente", "Лейтенант"}},
    {"Captain", {"Capitaine", "Hauptmann", "Capitán", "Капитан"}},
    {"Major", {"Commandant", "Major", "Comandante", "Майор"}},
    {"Colonel", {"Colonel", "Oberst", "Coronel", "Полковник"}},
    {"General", {"Général", "General", "General", "Генерал"}},
    {"Marshal", {"Maréchal", "Marschall", "Mariscal", "Маршал"}},
    {"Governor", {"Gouverneur", "Statthalter", "Gobernador", "Наместник"}},
    {"Ruler of the Desert",
     {"Maître du désert", "Herrscher der Wüste", "Señor del desierto", "Владыка пустыни"}},
    {"Skirmish score",
     {"Score de l'escarmouche", "Punkte des Gefechts", "Puntos de la escaramuza", "Счет схватки"}},
    {"Players", {"Joueurs", "Spieler", "Jugadores", "Игроки"}},
    {"Computer", {"Ordinateur", "Computer", "Ordenador", "Компьютер"}},
    {"Player", {"Joueur", "Spieler", "Jugador", "Игрок"}},
    {"Casualties", {"Pertes", "Verluste", "Bajas", "Потери"}},
    {"Buildings", {"Bâtiments", "Gebäude", "Edificios", "Здания"}},
    {"Resources", {"Ressources", "Rohstoffe", "Recursos", "Ресурсы"}},
    {"Inflicted", {"Infligées", "Zugefügt", "Causadas", "Нанесено"}},
    {"Received", {"Subies", "Erlitten", "Sufridas", "Понесено"}},
    {"Razed", {"Rasés", "Zerstört", "Arrasados", "Снесено"}},
    {"Lost", {"Perdus", "Verloren", "Perdidos", "Утрачено"}},
    {"Mined", {"Récolté", "Geerntet", "Extraído", "Добыто"}},
    {"The sample game", {"Le jeu d'exemple", "Das Beispielspiel", "El juego de muestra", "Пробная игра"}},
    {"Rules and battlefields",
     {"Règles et champs de bataille", "Regeln und Schlachtfelder", "Reglas y campos de batalla",
      "Правила и поля боя"}},
    {"written by code",
     {"écrits par du code", "von Code geschrieben", "escritos por código", "написаны кодом"}},
    {"Pictures", {"Images", "Bilder", "Imágenes", "Картины"}},
    {"drawn by code",
     {"dessinées par du code", "von Code gezeichnet", "dibujadas por código", "нарисованы кодом"}},
    {"Sounds and music", {"Sons et musique", "Klänge und Musik", "Sonidos y música", "Звуки и музыка"}},
    {"played by code", {"joués par du code", "von Code gespielt", "tocados por código", "сыграны кодом"}},
    {"Thank you for playing",
     {"Merci d'avoir joué", "Danke fürs Spielen", "Gracias por jugar", "Спасибо за игру"}},
    {"Play against", {"Jouer contre", "Spielen gegen", "Jugar contra", "Играть против"}},
    {"How hard?", {"Difficulté", "Wie schwer?", "Dificultad", "Сложность"}},
    {"Easy", {"Facile", "Leicht", "Fácil", "Легко"}},
    {"Normal", {"Normal", "Normal", "Normal", "Обычно"}},
    {"Hard", {"Difficile", "Schwer", "Difícil", "Трудно"}},
    {"Settings", {"Réglages", "Einstellungen", "Ajustes", "Настройки"}},
    {"Original look", {"Aspect d'origine", "Altes Aussehen", "Aspecto original", "Старый вид"}},
    {"New look", {"Nouvel aspect", "Neues Aussehen", "Aspecto nuevo", "Новый вид"}},
    {"Game options", {"Options du jeu", "Spieloptionen", "Opciones", "Настройки игры"}},
    {"Game speed", {"Vitesse du jeu", "Spieltempo", "Velocidad", "Скорость игры"}},
    {"Scrolling", {"Défilement", "Rollen", "Desplazamiento", "Прокрутка"}},
    {"Music", {"Musique", "Musik", "Música", "Музыка"}},
    {"Sounds", {"Sons", "Klänge", "Sonidos", "Звуки"}},
    {"Skirmish", {"Escarmouche", "Gefecht", "Escaramuza", "Схватка"}},
    {"Colour", {"Couleur", "Farbe", "Color", "Цвет"}},
    {"The desert", {"Le désert", "Die Wüste", "El desierto", "Пустыня"}},
    {"Worms", {"Vers", "Würmer", "Gusanos", "Черви"}},
    {"Map", {"Carte", "Karte", "Mapa", "Карта"}},
    {"Units", {"Unités", "Einheiten", "Unidades", "Войска"}},
    {"Tech level", {"Technologie", "Technik", "Tecnología", "Уровень"}},
    {"Credits", {"Crédits", "Credits", "Créditos", "Кредиты"}},
    {"Opponents", {"Adversaires", "Gegner", "Rivales", "Противники"}},
    {"Choose a mission",
     {"Choisissez une mission", "Wählt eine Mission", "Elige una misión", "Выберите миссию"}},
    {"Load a game", {"Charger une partie", "Ein Spiel laden", "Cargar una partida", "Загрузить игру"}},
    {"Save the game",
     {"Sauvegarder la partie", "Das Spiel speichern", "Guardar la partida", "Сохранить игру"}},
    {"Delete a game", {"Supprimer une partie", "Ein Spiel löschen", "Borrar una partida", "Удалить игру"}},
    {"There are no saved games.",
     {"Aucune partie sauvegardée.", "Es gibt keine gespeicherten Spiele.", "No hay partidas guardadas.",
      "Сохраненных игр нет."}},
    {"Give the game a name first.",
     {"Donnez d'abord un nom à la partie.", "Gebt dem Spiel erst einen Namen.",
      "Antes da un nombre a la partida.", "Сначала назовите игру."}},
    {"Write over the older game?",
     {"Remplacer l'ancienne partie ?", "Das ältere Spiel überschreiben?", "¿Reemplazar la partida anterior?",
      "Заменить прежнюю игру?"}},
    {"Delete this game?",
     {"Supprimer cette partie ?", "Dieses Spiel löschen?", "¿Borrar esta partida?", "Удалить эту игру?"}},
    {"Leave this mission?",
     {"Quitter cette mission ?", "Diese Mission verlassen?", "¿Dejar esta misión?", "Покинуть миссию?"}},
    {"Begin this mission again?",
     {"Recommencer cette mission ?", "Diese Mission neu beginnen?", "¿Empezar de nuevo la misión?",
      "Начать миссию заново?"}},
    {"Leave the campaign?",
     {"Quitter la campagne ?", "Den Feldzug verlassen?", "¿Dejar la campaña?", "Покинуть кампанию?"}},
    {"Try this mission again?",
     {"Retenter cette mission ?", "Diese Mission noch einmal?", "¿Intentar de nuevo la misión?",
      "Попробовать еще раз?"}},
    {"Paused", {"Pause", "Pause", "Pausa", "Пауза"}},
    {"Lead house %?",
     {"Mener la maison % ?", "Das Haus % führen?", "¿Dirigir la casa %?", "Возглавить дом %?"}},
    {"Choose your house",
     {"Choisissez votre maison", "Wählt euer Haus", "Elige tu casa", "Выберите свой дом"}},
    {"Choose the next battle",
     {"Choisissez la prochaine bataille", "Wählt die nächste Schlacht", "Elige la próxima batalla",
      "Выберите следующий бой"}},
    {"Total", {"Total", "Gesamt", "Total", "Всего"}},
    {"Harvest", {"Récolte", "Ernte", "Cosecha", "Добыча"}},
    {"Light Inf", {"Infanterie légère", "Leichte Infanterie", "Infantería ligera", "Легкая пехота"}},
    {"Trooper", {"Soldat lourd", "Raketensoldat", "Soldado pesado", "Ракетчик"}},
    {"Engineer", {"Ingénieur", "Ingenieur", "Ingeniero", "Инженер"}},
    {"Thumper", {"Marteleur", "Klopfer", "Martilleador", "Колотушка"}},
    {"Grenadier", {"Grenadier", "Grenadier", "Granadero", "Гренадер"}},
    {"Saboteur", {"Saboteur", "Saboteur", "Saboteador", "Диверсант"}},
    {"Trike", {"Trike", "Trike", "Triciclo", "Трайк"}},
    {"Raider", {"Pillard", "Räuber", "Asaltante", "Рейдер"}},
    {"Stealth Raider", {"Pillard furtif", "Tarnräuber", "Asaltante invisible", "Рейдер-невидимка"}},
    {"Quad", {"Quad", "Quad", "Quad", "Квад"}},
    {"Combat Tank", {"Char de combat", "Kampfpanzer", "Tanque de combate", "Боевой танк"}},
    {"Siege Tank", {"Char de siège", "Belagerungspanzer", "Tanque de asedio", "Осадный танк"}},
    {"Missile Tank", {"Lance-missiles", "Raketenpanzer", "Tanque lanzamisiles", "Ракетный танк"}},
    {"Sonic Tank", {"Char sonique", "Schallpanzer", "Tanque sónico", "Звуковой танк"}},
    {"Devastator", {"Dévastateur", "Verwüster", "Devastador", "Опустошитель"}},
    {"Deviator", {"Déviateur", "Abweicher", "Desviador", "Девиатор"}},
    {"Harvester", {"Collecteur", "Sammler", "Recolector", "Харвестер"}},
    {"Mcv", {"Véhicule de base", "Basisfahrzeug", "Vehículo de base", "Мобильная база"}},
    {"Carryall", {"Transporteur", "Lufttransporter", "Transporte aéreo", "Транспортник"}},
    {"Ornithopter", {"Ornithoptère", "Ornithopter", "Ornitóptero", "Орнитоптер"}},
    {"Frigate", {"Frégate", "Fregatte", "Fragata", "Фрегат"}},
    {"Sandworm", {"Ver des sables", "Sandwurm", "Gusano de arena", "Песчаный червь"}},
    {"Concrete", {"Béton", "Beton", "Hormigón", "Бетон"}},
    {"Construction Yard", {"Chantier", "Bauhof", "Centro de construcción", "Стройплощадка"}},
    {"Wind Trap", {"Piège à vent", "Windfalle", "Trampa de viento", "Ветроловушка"}},
    {"Refinery", {"Raffinerie", "Raffinerie", "Refinería", "Завод"}},
    {"Silo", {"Silo", "Silo", "Silo", "Силос"}},
    {"Barracks", {"Caserne", "Kaserne", "Cuartel", "Казармы"}},
    {"Light Factory", {"Usine légère", "Leichte Fabrik", "Fábrica ligera", "Легкая фабрика"}},
    {"Heavy Factory", {"Usine lourde", "Schwere Fabrik", "Fábrica pesada", "Тяжелая фабрика"}},
    {"High Tech Factory", {"Usine de pointe", "Hochtechnikfabrik", "Fábrica avanzada", "Авиазавод"}},
    {"Outpost", {"Avant-poste", "Außenposten", "Puesto avanzado", "Аванпост"}},
    {"Star Port", {"Astroport", "Raumhafen", "Puerto estelar", "Космопорт"}},
    {"Repair Pad",
     {"Aire de réparation", "Reparaturplattform", "Plataforma de reparación", "Ремонтная площадка"}},
    {"Research Centre",
     {"Centre de recherche", "Forschungszentrum", "Centro de investigación", "Центр исследований"}},
    {"Palace", {"Palais", "Palast", "Palacio", "Дворец"}},
    {"Medium Gun Turret", {"Tourelle", "Geschützturm", "Torreta", "Орудийная башня"}},
    {"Large Gun Turret", {"Tourelle à roquettes", "Raketenturm", "Torreta de cohetes", "Ракетная башня"}},
    {"Wall", {"Mur", "Mauer", "Muro", "Стена"}},
    {"Twin Shelves", {"Les deux plateaux", "Zwei Hochflächen", "Dos mesetas", "Две гряды"}},
    {"The Narrow Pass", {"Le col étroit", "Der enge Pass", "El paso estrecho", "Узкий проход"}},
    {"Long Sands", {"Les longs sables", "Langer Sand", "Arenas largas", "Долгие пески"}},
    {"Broken Ridge", {"La crête brisée", "Gebrochener Grat", "Cresta rota", "Сломанный гребень"}},
    {"Dust Bowl", {"Cuvette de poussière", "Staubkessel", "Cuenca de polvo", "Пыльная чаша"}},
    {"Two Mesas", {"Deux mesas", "Zwei Tafelberge", "Dos cerros", "Два останца"}},
    {"Evening Flats", {"La plaine du soir", "Abendebene", "Llano del ocaso", "Вечерняя равнина"}},
    {"The Cauldron", {"Le chaudron", "Der Kessel", "El caldero", "Котел"}},
    {"Far Shelters", {"Abris lointains", "Ferne Zuflucht", "Refugios lejanos", "Дальние укрытия"}},
    {"Stone Garden", {"Le jardin de pierre", "Steingarten", "Jardín de piedra", "Сад камней"}},
    {"Green Hollow", {"Le vallon vert", "Grüne Senke", "Hondonada verde", "Зеленая лощина"}},
    {"Old Quarry", {"La vieille carrière", "Alter Steinbruch", "Cantera vieja", "Старый карьер"}},
    {"First Frost", {"Premier gel", "Erster Frost", "Primera helada", "Первый мороз"}},
    {"Three Wells", {"Trois puits", "Drei Brunnen", "Tres pozos", "Три колодца"}},
    {"Crossroads", {"Le carrefour", "Kreuzweg", "Encrucijada", "Перекресток"}},
    {"Four Winds", {"Les quatre vents", "Vier Winde", "Cuatro vientos", "Четыре ветра"}},
    {"The Great Erg", {"Le grand erg", "Der große Erg", "El gran erg", "Великий эрг"}},
    {"Corner Forts", {"Forts d'angle", "Eckfestungen", "Fuertes de esquina", "Угловые форты"}},
    {"Sunken Plain", {"La plaine engloutie", "Versunkene Ebene", "Llano hundido", "Низина"}},
    {"Quiet Valleys", {"Vallées tranquilles", "Stille Täler", "Valles tranquilos", "Тихие долины"}},
    {"Open Range", {"Le grand large", "Offenes Land", "Campo abierto", "Простор"}},
    {"Basin (two fords)",
     {"Le bassin (deux gués)", "Becken (zwei Furten)", "Cuenca (dos vados)", "Котловина (два брода)"}},
    {"Ring of Rock", {"L'anneau de roche", "Felsenring", "Anillo de roca", "Каменное кольцо"}},
    {"Six Camps", {"Six camps", "Sechs Lager", "Seis campamentos", "Шесть лагерей"}},
    {"Ash Fields", {"Champs de cendre", "Aschefelder", "Campos de ceniza", "Поля пепла"}},
    {"The Last Market", {"Le dernier marché", "Der letzte Markt", "El último mercado", "Последний рынок"}},
    {"Wheel", {"La roue", "Rad", "Rueda", "Колесо"}},
    {"Scattered Shelves",
     {"Plateaux épars", "Verstreute Hochflächen", "Mesetas dispersas", "Разбросанные гряды"}},
    {"Deep Desert", {"Le grand désert", "Tiefe Wüste", "Desierto profundo", "Глубокая пустыня"}},
    {"Eight Gates", {"Huit portes", "Acht Tore", "Ocho puertas", "Восемь ворот"}},
    {"High Noon", {"Plein midi", "Hoher Mittag", "Mediodía", "Полдень"}},
    {"A small camp of the % stands in our way. Send out the harvester, train soldiers and drive them off the "
     "field.",
     {"Un petit camp des % nous barre la route. Envoyez le collecteur, formez des soldats et chassez-les du "
      "terrain.",
      "Ein kleines Lager der % steht uns im Weg. Schickt den Sammler aus, bildet Soldaten aus und vertreibt "
      "sie vom Feld.",
      "Un pequeño campamento de los % nos cierra el paso. Enviad el recolector, entrenad soldados y "
      "expulsadlos.",
      "Небольшой лагерь дома % стоит у нас на пути. Отправьте харвестер, обучите солдат и прогоните их с "
      "поля."}},
    {"The enemy's camp lies in the far corner. Scouts can find it.",
     {"Le camp ennemi est dans le coin opposé. Des éclaireurs le trouveront.",
      "Das Lager des Feindes liegt in der fernen Ecke. Späher finden es.",
      "El campamento enemigo está en la esquina lejana. Los exploradores lo hallarán.",
      "Лагерь врага в дальнем углу. Разведчики его найдут."}},
    {"We need money more than land. Put 7000 credits aside and keep the % away from the harvesters.",
     {"L'argent compte plus que la terre. Mettez 7000 crédits de côté et tenez les % loin des collecteurs.",
      "Geld brauchen wir mehr als Land. Legt 7000 Credits zurück und haltet die % von den Sammlern fern.",
      "Necesitamos dinero más que tierra. Reunid 7000 créditos y alejad a los % de los recolectores.",
      "Деньги нужнее земли. Накопите 7000 кредитов и не подпускайте дом % к харвестерам."}},
    {"A silo keeps what the refinery cannot hold.",
     {"Un silo garde ce que la raffinerie ne peut contenir.",
      "Ein Silo fasst, was die Raffinerie nicht halten kann.",
      "Un silo guarda lo que no cabe en la refinería.", "Силос хранит то, что не вмещает завод."}},
    {"The % have dug in behind guns. Build light vehicles, find a way round and tear the base down.",
     {"Les % se sont retranchés derrière des canons. Construisez des véhicules légers, contournez-les et "
      "rasez la base.",
      "Die % haben sich hinter Geschützen verschanzt. Baut leichte Fahrzeuge, findet einen Umweg und reißt "
      "die Basis nieder.",
      "Los % se han atrincherado tras sus cañones. Construid vehículos ligeros, dad un rodeo y arrasad la "
      "base.",
      "Дом % укрылся за орудиями. Постройте легкие машины, найдите обход и снесите базу."}},
    {"Turrets see a long way. Come from two sides.",
     {"Les tourelles voient loin. Venez de deux côtés.", "Türme sehen weit. Kommt von zwei Seiten.",
      "Las torretas ven lejos. Venid por dos lados.", "Башни видят далеко. Зайдите с двух сторон."}},
    {"Friends hold a corner of this field and cannot hold it long. Break the % together with them.",
     {"Des amis tiennent un coin du terrain, mais pas pour longtemps. Brisez les % avec eux.",
      "Freunde halten eine Ecke dieses Feldes, aber nicht mehr lange. Schlagt die % mit ihnen zusammen.",
      "Unos amigos defienden una esquina y no resistirán mucho. Acabad con los % junto a ellos.",
      "Друзья держат угол поля, но долго не продержатся. Разбейте дом % вместе с ними."}},
    {"Our friends fight for themselves. Do not wait for them.",
     {"Nos amis se battent pour eux-mêmes. Ne les attendez pas.",
      "Unsere Freunde kämpfen für sich selbst. Wartet nicht auf sie.",
      "Nuestros amigos luchan por su cuenta. No los esperéis.", "Друзья воюют сами по себе. Не ждите их."}},
    {"The % throw everything at us. Hold the shelf for twelve minutes until the column is through.",
     {"Les % jettent toutes leurs forces contre nous. Tenez le plateau douze minutes, le temps que la "
      "colonne passe.",
      "Die % werfen uns alles entgegen. Haltet die Hochfläche zwölf Minuten, bis die Kolonne durch ist.",
      "Los % lanzan todo contra nosotros. Resistid doce minutos en la meseta hasta que pase la columna.",
      "Дом % бросает на нас все силы. Держите гряду двенадцать минут, пока не пройдет колонна."}},
    {"Walls and guns cost less than tanks.",
     {"Les murs et les canons coûtent moins que les chars.",
      "Mauern und Geschütze kosten weniger als Panzer.",
      "Los muros y los cañones cuestan menos que los tanques.", "Стены и орудия дешевле танков."}},
    {"Now the % build tanks of their own. Take the middle of the field first, then their factories.",
     {"Les % construisent maintenant leurs propres chars. Prenez d'abord le centre du terrain, puis leurs "
      "usines.",
      "Jetzt bauen die % eigene Panzer. Nehmt erst die Mitte des Feldes, dann ihre Fabriken.",
      "Ahora los % fabrican sus propios tanques. Tomad primero el centro y luego sus fábricas.",
      "Теперь и дом % строит танки. Сначала займите середину поля, затем их фабрики."}},
    {"The starport sells what the factory cannot build yet.",
     {"L'astroport vend ce que l'usine ne sait pas encore construire.",
      "Der Raumhafen verkauft, was die Fabrik noch nicht bauen kann.",
      "El puerto estelar vende lo que la fábrica aún no puede hacer.",
      "Космопорт продает то, чего фабрика еще не строит."}},
    {"The fields here are the richest of all. Put 12000 credits aside while the % try to stop us.",
     {"Ces champs sont les plus riches de tous. Mettez 12000 crédits de côté pendant que les % tentent de "
      "nous arrêter.",
      "Die Felder hier sind die reichsten von allen. Legt 12000 Credits zurück, während die % uns aufhalten "
      "wollen.",
      "Estos campos son los más ricos. Reunid 12000 créditos mientras los % intentan detenernos.",
      "Здешние поля богаче всех. Накопите 12000 кредитов, пока дом % пытается нас остановить."}},
    {"Carryalls lift harvesters over long ways.",
     {"Les transporteurs portent les collecteurs sur de longues distances.",
      "Lufttransporter tragen Sammler über weite Wege.",
      "Los transportes aéreos llevan lejos a los recolectores.",
      "Транспортники переносят харвестеры на дальние расстояния."}},
    {"The last shelf before their capital. The % will use all they have, and so shall we.",
     {"Le dernier plateau avant leur capitale. Les % useront de tout ce qu'ils ont, et nous aussi.",
      "Die letzte Hochfläche vor ihrer Hauptstadt. Die % werden alles einsetzen, und wir ebenso.",
      "La última meseta antes de su capital. Los % usarán todo lo que tienen, y nosotros también.",
      "Последняя гряда перед их столицей. Дом % пустит в ход все, что имеет, и мы тоже."}},
    {"The palace gives each house a weapon of its own.",
     {"Le palais donne à chaque maison une arme à elle.", "Der Palast gibt jedem Haus eine eigene Waffe.",
      "El palacio da a cada casa un arma propia.", "Дворец дает каждому дому свое оружие."}},
    {"One palace is left to the %. When it falls, this war is over.",
     {"Il ne reste qu'un palais aux %. Quand il tombera, cette guerre sera finie.",
      "Den % ist ein Palast geblieben. Wenn er fällt, ist dieser Krieg vorbei.",
      "A los % les queda un palacio. Cuando caiga, esta guerra habrá terminado.",
      "У дома % остался один дворец. Когда он падет, война закончится."}},
    {"Only the palace counts. Strike where it stands.",
     {"Seul le palais compte. Frappez là où il se dresse.", "Nur der Palast zählt. Schlagt zu, wo er steht.",
      "Solo cuenta el palacio. Golpead donde está.", "Важен только дворец. Бейте туда, где он стоит."}},
    {"%", {"%", "%", "%", "%"}}};
constexpr std::pair<std::string_view, std::string_view> kHouses[] = {
    {"Velantis", "Велантис"}, {"Morvaskar", "Морваскар"}, {"Ilvar", "Илвар"}};

// Empty when there is no row for it.
std::string translated(std::string text, std::size_t column) {
    constexpr std::string_view kNumbered = "Mission ";
    if (text.starts_with(kNumbered))
        return translated("Mission", column) + " " + text.substr(kNumbered.size());
    std::string_view name;
    for (const auto& [english, russian] : kHouses)
        if (const std::size_t at = text.find(english); at != std::string::npos) {
            text.replace(at, english.size(), "%");
            name = column == 3 ? russian : english;
        }
    const auto row = std::ranges::find(kRows, text, &Row::english);
    if (row == std::end(kRows)) return {};
    std::string result(row->texts[column]);
    if (const std::size_t at = result.find('%'); at != std::string::npos) result.replace(at, 1, name);
    return result;
}

Texts textsOf(lang::Id id) {
    const std::size_t column = lang::isRussian(id) ? 3 : static_cast<std::size_t>(id) - 1;
    Texts texts;
    for (const auto& [key, english] : gameTexts())
        if (const std::string text = translated(english, column); !text.empty())
            texts.emplace_back(key, lang::toCodepage(text, lang::codepageOf(id)));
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
