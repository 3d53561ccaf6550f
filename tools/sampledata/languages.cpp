/*
 * Turns the English texts of the sample game into French, German, Spanish and Russian and writes
 * them below a root folder, with interface pictures, fonts and marker sounds. For each language
 * textsOf walks gameTexts, asks translated for the wording, drops what comes back empty and
 * converts the rest to the code page of that language; writeLanguages packs the result into a UIB
 * file. translated searches kRows by the English text, after taking out what varies: mission
 * numbers, player counts and house names. The column order of kRows is shared by these steps and
 * must not change in one place alone.
 */
#include "sampledata/languages.h"

#include "formats/text/languages.h"
#include "sampledata/art/art.h"
#include "sampledata/texts.h"
#include "sampledata/writers/bytes_writer.h"
#include "sampledata/writers/font_writer.h"
#include "sampledata/writers/r16_writer.h"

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
    // The search key, compared as a whole with the text from gameTexts once a house name in it has
    // become "%". If a word, a capital or a full stop changes there, it has to change here too, or
    // the row is no longer found and the text drops out of the translated files without a message.
    std::string_view english;
    // The place in this array is the column number that translated and textsOf work with: 0
    // French, 1 German, 2 Spanish, 3 Russian. kWords follows the same order, and the number 3 is
    // written out in several tests for Russian, so a further language cannot simply go in the
    // middle. A row with fewer than four texts still compiles; the rest are empty and then count
    // as not translated.
    std::array<std::string_view, 4> texts; // French, German, Spanish, Russian
};
// Searched from the top, so of two rows with the same English text only the first would count, and
// keys that share a wording share its translation. Where the English has "%", each translation has
// it exactly once, because translated fills in a single one. The last row serves texts that are
// nothing but a house name: "Ilvar" becomes "%", finds that row and comes out as "Ilvar", or as
// "Илвар" in Russian.
constexpr Row kRows[] = {
    {"You may not build any more units or buildings at this time.",
     {"Vous ne pouvez plus rien construire pour le moment.", "Im Augenblick kann nichts mehr gebaut werden.",
      "De momento no se puede construir nada más.", "Сейчас больше ничего построить нельзя."}},
    {"Ready", {"Prêt", "Fertig", "Listo", "Готово"}},
    {"Hold", {"En pause", "Angehalten", "En pausa", "Пауза"}},
    {"Unexplored ground",
     {"Terrain inexploré", "Unerforschtes Gebiet", "Terreno sin explorar", "Неразведанная земля"}},
    {"Neutral unit", {"Unité neutre", "Neutrale Einheit", "Unidad neutral", "Нейтральный юнит"}},
    {"Enemy unit", {"Unité ennemie", "Feindliche Einheit", "Unidad enemiga", "Вражеский юнит"}},
    {"Neutral building", {"Bâtiment neutre", "Neutrales Gebäude", "Edificio neutral", "Нейтральное здание"}},
    {"Enemy building", {"Bâtiment ennemi", "Feindliches Gebäude", "Edificio enemigo", "Вражеское здание"}},
    {"Repair a building",
     {"Réparer un bâtiment", "Gebäude reparieren", "Reparar un edificio", "Починить здание"}},
    {"Sell a building", {"Vendre un bâtiment", "Gebäude verkaufen", "Vender un edificio", "Продать здание"}},
    {"Show the map", {"Afficher la carte", "Karte zeigen", "Mostrar el mapa", "Показать карту"}},
    {"Guard", {"Garder", "Bewachen", "Vigilar", "Охранять"}},
    {"Retreat", {"Repli", "Rückzug", "Retirada", "Отступить"}},
    {"Power", {"Énergie", "Energie", "Energía", "Энергия"}},
    {"Few worms", {"Peu de vers", "Wenige Würmer", "Pocos gusanos", "Мало червей"}},
    {"Some worms", {"Quelques vers", "Einige Würmer", "Algunos gusanos", "Есть черви"}},
    {"Many worms", {"Beaucoup de vers", "Viele Würmer", "Muchos gusanos", "Много червей"}},
    {"Crates", {"Caisses", "Kisten", "Cajas", "Ящики"}},
    {"Gameplay", {"Jeu", "Spiel", "Juego", "Игра"}},
    {"The best", {"Les meilleurs", "Die Besten", "Los mejores", "Лучшие"}},
    {"Name", {"Nom", "Name", "Nombre", "Имя"}},
    {"Rank", {"Grade", "Rang", "Rango", "Звание"}},
    {"House", {"Maison", "Haus", "Casa", "Дом"}},
    {"Mission", {"Mission", "Mission", "Misión", "Миссия"}},
    {"Score", {"Score", "Punkte", "Puntos", "Счёт"}},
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
     {"Bilan de l'escarmouche", "Gefechtswertung", "Resultado de la escaramuza", "Итоги схватки"}},
    {"Players", {"Joueurs", "Spieler", "Jugadores", "Игроки"}},
    {"Computer", {"Ordinateur", "Computer", "Ordenador", "Компьютер"}},
    {"Player", {"Joueur", "Spieler", "Jugador", "Игрок"}},
    {"Casualties", {"Pertes", "Verluste", "Bajas", "Потери"}},
    {"Buildings", {"Bâtiments", "Gebäude", "Edificios", "Здания"}},
    {"Resources", {"Ressources", "Rohstoffe", "Recursos", "Ресурсы"}},
    {"Inflicted", {"Infligées", "Zugefügt", "Causadas", "Врага"}},
    {"Received", {"Subies", "Erlitten", "Sufridas", "Свои"}},
    {"Razed", {"Rasés", "Zerstört", "Arrasados", "Снесено"}},
    {"Lost", {"Perdus", "Verloren", "Perdidos", "Потеряно"}},
    {"Mined", {"Récolté", "Ernte", "Recogido", "Добыто"}},
    {"The sample game", {"Le jeu d'exemple", "Das Beispielspiel", "El juego de ejemplo", "Игра-образец"}},
    {"Rules and battlefields",
     {"Règles et champs de bataille", "Regeln und Schlachtfelder", "Reglas y campos de batalla",
      "Правила и поля боя"}},
    {"written by code", {"écrits par du code", "von Code geschrieben", "escritos por código", "написал код"}},
    {"Pictures", {"Images", "Bilder", "Imágenes", "Картинки"}},
    {"drawn by code",
     {"dessinées par du code", "von Code gezeichnet", "dibujadas por código", "нарисовал код"}},
    {"Sounds and music", {"Sons et musique", "Geräusche und Musik", "Sonidos y música", "Звуки и музыку"}},
    {"played by code", {"joués par du code", "von Code gespielt", "tocados por código", "сыграл код"}},
    {"Thank you for playing",
     {"Merci d'avoir joué", "Danke fürs Spielen", "Gracias por jugar", "Спасибо за игру"}},
    {"New campaign", {"Nouvelle campagne", "Neue Kampagne", "Nueva campaña", "Новая кампания"}},
    {"Campaign", {"Campagne", "Kampagne", "Campaña", "Кампания"}},
    {"Skirmish and network",
     {"Escarmouche, réseau", "Gefecht & Netzwerk", "Escaramuza y red", "Схватка и сеть"}},
    {"Credits", {"Crédits", "Mitwirkende", "Créditos", "Авторы"}},
    {"Leave", {"Quitter", "Verlassen", "Salir", "Выйти"}},
    {"Play against", {"Jouer contre", "Gegner", "Jugar contra", "Соперник"}},
    {"The computer", {"L'ordinateur", "Computer", "El ordenador", "Компьютер"}},
    {"Players nearby", {"Joueurs proches", "Spieler in der Nähe", "Jugadores cercanos", "Игроки рядом"}},
    {"Players far away", {"Joueurs lointains", "Spieler in der Ferne", "Jugadores lejanos", "Игроки вдали"}},
    {"By telephone", {"Par téléphone", "Per Telefon", "Por teléfono", "По телефону"}},
    {"Back", {"Retour", "Zurück", "Atrás", "Назад"}},
    {"Go on", {"Continuer", "Weiter", "Continuar", "Продолжить"}},
    {"Done", {"Terminé", "Fertig", "Listo", "Готово"}},
    {"Start", {"Jouer", "Start", "Empezar", "Начать"}},
    {"Play", {"Écouter", "Abspielen", "Escuchar", "Слушать"}},
    {"Silence", {"Silence", "Stille", "Silencio", "Тишина"}},
    {"Survival", {"Survie", "Überleben", "Supervivencia", "Выживание"}},
    {"Continue", {"Continuer", "Weiter", "Continuar", "Дальше"}},
    {"Load", {"Charger", "Laden", "Cargar", "Загрузить"}},
    {"Save", {"Sauver", "Speichern", "Guardar", "Сохранить"}},
    {"Delete", {"Supprimer", "Löschen", "Borrar", "Удалить"}},
    {"Yes", {"Oui", "Ja", "Sí", "Да"}},
    {"No", {"Non", "Nein", "No", "Нет"}},
    {"Options", {"Options", "Optionen", "Opciones", "Настройки"}},
    {"Briefing", {"Briefing", "Einsatz", "Informe", "Задание"}},
    {"Restart", {"Recommencer", "Neu beginnen", "Reiniciar", "Заново"}},
    {"More missions", {"Autres missions", "Weitere Missionen", "Más misiones", "Другие миссии"}},
    {"How hard?", {"Difficulté", "Schwierigkeit", "Dificultad", "Сложность"}},
    {"Easy", {"Facile", "Leicht", "Fácil", "Лёгкий"}},
    {"Normal", {"Normal", "Normal", "Normal", "Обычный"}},
    {"Hard", {"Difficile", "Schwer", "Difícil", "Сложный"}},
    {"Settings", {"Réglages", "Einstellungen", "Ajustes", "Настройки"}},
    {"Original look", {"Aspect d'origine", "Originalgrafik", "Aspecto original", "Старый вид"}},
    {"New look", {"Nouvel aspect", "Neue Grafik", "Aspecto nuevo", "Новый вид"}},
    {"Game options", {"Options du jeu", "Spieloptionen", "Opciones del juego", "Настройки игры"}},
    {"Game speed", {"Vitesse", "Spieltempo", "Velocidad", "Скорость"}},
    {"Scrolling", {"Défilement", "Scrollen", "Cámara", "Прокрутка"}},
    {"Music", {"Musique", "Musik", "Música", "Музыка"}},
    {"Sounds", {"Sons", "Sound", "Sonidos", "Звуки"}},
    {"Skirmish", {"Escarmouche", "Gefecht", "Escaramuza", "Схватка"}},
    {"Colour", {"Couleur", "Farbe", "Color", "Цвет"}},
    {"The desert", {"Le désert", "Die Wüste", "El desierto", "Пустыня"}},
    {"Worms", {"Vers", "Würmer", "Gusanos", "Черви"}},
    {"Map", {"Carte", "Karte", "Mapa", "Карта"}},
    {"Units", {"Unités", "Einheiten", "Unidades", "Юниты"}},
    {"Tech level", {"Technologie", "Techstufe", "Tecnología", "Техуровень"}},
    {"Money", {"Argent", "Geld", "Dinero", "Деньги"}},
    {"Opponents", {"Adversaires", "Gegner", "Rivales", "Противники"}},
    {"Choose a mission", {"Choisir une mission", "Mission wählen", "Elegir misión", "Выбор миссии"}},
    {"Load a game", {"Charger une partie", "Spiel laden", "Cargar partida", "Загрузить игру"}},
    {"Save the game", {"Sauvegarder la partie", "Spiel speichern", "Guardar partida", "Сохранить игру"}},
    {"Delete a game", {"Supprimer une partie", "Spielstand löschen", "Borrar partida", "Удалить игру"}},
    {"There are no saved games.",
     {"Aucune partie sauvegardée.", "Es gibt keine Spielstände.", "No hay partidas guardadas.",
      "Сохранённых игр нет."}},
    {"Give the game a name first.",
     {"Donnez d'abord un nom à la partie.", "Geben Sie dem Spielstand erst einen Namen.",
      "Antes ponle un nombre a la partida.", "Сначала назовите игру."}},
    {"Write over the older game?",
     {"Remplacer l'ancienne partie ?", "Alten Spielstand überschreiben?", "¿Reemplazar la partida anterior?",
      "Записать поверх старой игры?"}},
    {"Delete this game?",
     {"Supprimer cette partie ?", "Diesen Spielstand löschen?", "¿Borrar esta partida?",
      "Удалить эту игру?"}},
    {"Leave this mission?",
     {"Quitter cette mission ?", "Diese Mission verlassen?", "¿Salir de esta misión?", "Покинуть миссию?"}},
    {"Begin this mission again?",
     {"Recommencer cette mission ?", "Diese Mission neu beginnen?", "¿Empezar la misión de nuevo?",
      "Начать миссию заново?"}},
    {"Leave the campaign?",
     {"Quitter la campagne ?", "Die Kampagne verlassen?", "¿Salir de la campaña?", "Покинуть кампанию?"}},
    {"Try this mission again?",
     {"Retenter cette mission ?", "Diese Mission noch einmal versuchen?", "¿Intentar la misión otra vez?",
      "Попробовать ещё раз?"}},
    {"Paused", {"Pause", "Pause", "Pausa", "Пауза"}},
    {"Lead house %?",
     {"Diriger la maison % ?", "Haus % anführen?", "¿Dirigir la casa %?", "Возглавить дом %?"}},
    {"Choose your house",
     {"Choisissez votre maison", "Wählen Sie Ihr Haus", "Elige tu casa", "Выберите свой дом"}},
    {"Choose the next battle",
     {"Choisissez la prochaine bataille", "Wählen Sie die nächste Schlacht", "Elige la próxima batalla",
      "Выберите следующий бой"}},
    {"Total", {"Total", "Gesamt", "Total", "Всего"}},
    {"Harvest", {"Récolte", "Ernte", "Cosecha", "Добыча"}},
    {"Light Infantry", {"Infanterie légère", "Leichte Infanterie", "Infantería ligera", "Лёгкая пехота"}},
    {"Trooper", {"Soldat lance-roquettes", "Raketensoldat", "Soldado lanzacohetes", "Ракетчик"}},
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
    {"Missile Tank", {"Char lance-missiles", "Raketenpanzer", "Tanque lanzamisiles", "Ракетный танк"}},
    {"Sonic Tank", {"Char sonique", "Schallpanzer", "Tanque sónico", "Звуковой танк"}},
    {"Devastator", {"Dévastateur", "Verwüster", "Devastador", "Опустошитель"}},
    {"Deviator", {"Déviateur", "Deviator", "Desviador", "Девиатор"}},
    {"Harvester", {"Collecteur", "Sammler", "Recolector", "Харвестер"}},
    {"MCV", {"VCM", "MBF", "VCM", "МСЦ"}},
    {"Carryall", {"Transporteur", "Lufttransporter", "Transporte aéreo", "Транспортник"}},
    {"Ornithopter", {"Ornithoptère", "Ornithopter", "Ornitóptero", "Орнитоптер"}},
    {"Frigate", {"Frégate", "Fregatte", "Fragata", "Фрегат"}},
    {"Sandworm", {"Ver des sables", "Sandwurm", "Gusano de arena", "Песчаный червь"}},
    {"Concrete", {"Béton", "Beton", "Hormigón", "Бетон"}},
    {"Construction Yard",
     {"Chantier de construction", "Bauhof", "Patio de construcción", "Строительный двор"}},
    {"Wind Trap", {"Piège à vent", "Windfalle", "Trampa de viento", "Ветроловушка"}},
    {"Refinery", {"Raffinerie", "Raffinerie", "Refinería", "Завод"}},
    {"Silo", {"Silo", "Silo", "Silo", "Хранилище"}},
    {"Barracks", {"Caserne", "Kaserne", "Cuartel", "Казармы"}},
    {"Light Factory", {"Usine légère", "Leichte Fabrik", "Fábrica ligera", "Лёгкая фабрика"}},
    {"Heavy Factory", {"Usine lourde", "Schwere Fabrik", "Fábrica pesada", "Тяжёлая фабрика"}},
    {"High Tech Factory", {"Usine de pointe", "Hightech-Fabrik", "Fábrica avanzada", "Авиазавод"}},
    {"Outpost", {"Avant-poste", "Außenposten", "Puesto avanzado", "Аванпост"}},
    {"Star Port", {"Astroport", "Raumhafen", "Puerto estelar", "Космопорт"}},
    {"Repair Pad",
     {"Aire de réparation", "Reparaturplattform", "Plataforma de reparación", "Ремонтная площадка"}},
    {"Research Centre",
     {"Centre de recherche", "Forschungszentrum", "Centro de investigación", "Научный центр"}},
    {"Palace", {"Palais", "Palast", "Palacio", "Дворец"}},
    {"Medium Gun Turret", {"Tourelle", "Geschützturm", "Torreta", "Орудийная башня"}},
    {"Large Gun Turret", {"Tourelle lance-roquettes", "Raketenturm", "Torreta de cohetes", "Ракетная башня"}},
    {"Wall", {"Mur", "Mauer", "Muro", "Стена"}},
    {"Twin Shelves", {"Plateaux jumeaux", "Zwillingsplateaus", "Mesetas gemelas", "Две гряды"}},
    {"The Narrow Pass", {"Le col étroit", "Der enge Pass", "El paso estrecho", "Узкий проход"}},
    {"Long Sands", {"Sables sans fin", "Endloser Sand", "Arenas sin fin", "Бескрайние пески"}},
    {"Broken Ridge", {"La crête brisée", "Zerklüfteter Grat", "Cresta quebrada", "Разбитый хребет"}},
    {"Dust Bowl", {"Cuvette de poussière", "Staubkessel", "Cuenca de polvo", "Пыльная чаша"}},
    {"Two Mesas", {"Deux mesas", "Zwei Tafelberge", "Dos cerros", "Два останца"}},
    {"Evening Flats", {"La plaine du soir", "Abendebene", "Llano del ocaso", "Вечерняя равнина"}},
    {"The Cauldron", {"Le chaudron", "Der Kessel", "El caldero", "Котёл"}},
    {"Far Shelters", {"Abris lointains", "Ferne Zuflucht", "Refugios lejanos", "Дальние укрытия"}},
    {"Stone Garden", {"Le jardin de pierre", "Steingarten", "Jardín de piedra", "Сад камней"}},
    {"Green Hollow", {"Le vallon vert", "Grüne Senke", "Hondonada verde", "Зелёная лощина"}},
    {"Old Quarry", {"La vieille carrière", "Alter Steinbruch", "Cantera vieja", "Старый карьер"}},
    {"First Frost", {"Premières gelées", "Erster Frost", "Primera helada", "Первые морозы"}},
    {"Three Wells", {"Trois puits", "Drei Brunnen", "Tres pozos", "Три колодца"}},
    {"Crossroads", {"Le carrefour", "Wegkreuzung", "Encrucijada", "Перекрёсток"}},
    {"Four Winds", {"Les quatre vents", "Vier Winde", "Cuatro vientos", "Четыре ветра"}},
    {"The Great Erg", {"Le grand erg", "Der große Erg", "El gran erg", "Великий эрг"}},
    {"Corner Forts", {"Forts d'angle", "Eckfestungen", "Fuertes de esquina", "Угловые форты"}},
    {"Sunken Plain", {"La plaine engloutie", "Versunkene Ebene", "Llano hundido", "Низина"}},
    {"Quiet Valleys", {"Vallées tranquilles", "Stille Täler", "Valles tranquilos", "Тихие долины"}},
    {"Open Range", {"Grands espaces", "Offenes Land", "Campo abierto", "Простор"}},
    {"Two Fords", {"Les deux gués", "Zwei Furten", "Dos vados", "Два брода"}},
    {"Ring of Rock", {"L'anneau de roche", "Felsenring", "Anillo de roca", "Каменное кольцо"}},
    {"Six Camps", {"Six camps", "Sechs Lager", "Seis campamentos", "Шесть лагерей"}},
    {"Ash Fields", {"Champs de cendres", "Aschefelder", "Campos de ceniza", "Поля пепла"}},
    {"The Last Market", {"Le dernier marché", "Der letzte Markt", "El último mercado", "Последний рынок"}},
    {"Wheel", {"La roue", "Das Rad", "La rueda", "Колесо"}},
    {"Scattered Shelves",
     {"Plateaux épars", "Verstreute Plateaus", "Mesetas dispersas", "Разбросанные гряды"}},
    {"Deep Desert", {"Au cœur du désert", "Tiefe Wüste", "Desierto profundo", "Глубокая пустыня"}},
    {"Eight Gates", {"Huit portes", "Acht Tore", "Ocho puertas", "Восемь ворот"}},
    {"High Noon", {"En plein midi", "Zwölf Uhr mittags", "Mediodía", "Полдень"}},
    {"A small camp of the % stands in our way. Send out the harvester, train soldiers and drive them off the "
     "field.",
     {"Un petit camp des % nous barre la route. Envoyez le collecteur, entraînez des soldats et chassez "
      "l'ennemi.",
      "Ein kleines Lager der % versperrt uns den Weg. Schicken Sie den Sammler los, bilden Sie Soldaten aus "
      "und vertreiben Sie den Feind.",
      "Un pequeño campamento de los % nos cierra el paso. Envía el recolector, entrena soldados y échalos de "
      "ahí.",
      "Небольшой лагерь дома % стоит у нас на пути. Отправьте харвестер, обучите солдат и прогоните врага."}},
    {"The enemy's camp lies in the far corner. Scouts can find it.",
     {"Le camp ennemi est dans le coin opposé. Des éclaireurs le trouveront.",
      "Das feindliche Lager liegt in der Ecke gegenüber. Späher finden es.",
      "El campamento enemigo está en la esquina opuesta. Los exploradores darán con él.",
      "Лагерь врага в дальнем углу. Разведчики его найдут."}},
    {"We need money more than land. Put 7000 credits aside and keep the % away from the harvesters.",
     {"L'argent compte plus que la terre. Mettez 7000 crédits de côté et éloignez les % des collecteurs.",
      "Geld brauchen wir dringender als Land. Legen Sie 7000 Credits zurück und halten Sie die % von den "
      "Sammlern fern.",
      "Necesitamos dinero más que tierras. Reúne 7000 créditos y mantén a los % lejos de los recolectores.",
      "Деньги нам нужнее земли. Накопите 7000 кредитов и не подпускайте дом % к харвестерам."}},
    {"A silo keeps what the refinery cannot hold.",
     {"Un silo garde ce qui ne tient plus dans la raffinerie.",
      "Ein Silo fasst, was in die Raffinerie nicht mehr passt.",
      "Un silo guarda lo que no cabe en la refinería.",
      "Что не помещается на заводе, остаётся в хранилище."}},
    {"The % have dug in. Build light vehicles and tear the base down.",
     {"Les % se sont retranchés. Construisez des véhicules légers et rasez la base.",
      "Die % haben sich verschanzt. Bauen Sie leichte Fahrzeuge und reißen Sie die Basis nieder.",
      "Los % se han atrincherado. Construye vehículos ligeros y arrasa la base.",
      "Дом % укрепился. Постройте лёгкие машины и сровняйте базу с землёй."}},
    {"Turrets see a long way. Come from two sides.",
     {"Les tourelles voient loin. Attaquez de deux côtés.",
      "Geschütztürme sehen weit. Greifen Sie von zwei Seiten an.",
      "Las torretas ven lejos. Ataca por dos lados.", "Башни видят далеко. Зайдите с двух сторон."}},
    {"Friends hold a corner of this field and cannot hold it long. Break the % together with them.",
     {"Des amis tiennent un coin du terrain, mais plus pour longtemps. Écrasez les % à leurs côtés.",
      "Freunde halten eine Ecke des Feldes, aber nicht mehr lange. Besiegen Sie die % an ihrer Seite.",
      "Unos amigos defienden una esquina, pero no resistirán mucho. Lucha a su lado y acaba con los %.",
      "Союзники держат угол поля, но долго не продержатся. Вместе с ними разбейте дом %."}},
    {"Our friends fight for themselves. Do not wait for them.",
     {"Nos amis se battent à leur façon. Ne les attendez pas.",
      "Unsere Freunde kämpfen auf eigene Faust. Warten Sie nicht auf sie.",
      "Nuestros amigos luchan por su cuenta. No los esperes.", "Союзники воюют сами по себе. Не ждите их."}},
    {"The % throw everything at us. Hold the shelf for ten minutes until the column is through.",
     {"Les % jettent toutes leurs forces contre nous. Tenez le plateau dix minutes, le temps que la "
      "colonne passe.",
      "Die % werfen uns alles entgegen, was sie haben. Halten Sie das Plateau zehn Minuten lang, bis die "
      "Kolonne durch ist.",
      "Los % lanzan todo contra nosotros. Resiste diez minutos en la meseta, hasta que pase la columna.",
      "Дом % бросил на нас все силы. Держите гряду десять минут, пока не пройдёт колонна."}},
    {"Walls and guns cost less than tanks.",
     {"Les murs et les canons coûtent moins que les chars.",
      "Mauern und Geschütze kosten weniger als Panzer.",
      "Los muros y los cañones cuestan menos que los tanques.", "Стены и орудия дешевле танков."}},
    {"The % build tanks without a pause. Take the middle of the field first, then their factories.",
     {"Les % construisent des chars sans relâche. Prenez d'abord le centre du terrain, puis leurs "
      "usines.",
      "Die % bauen Panzer ohne Pause. Nehmen Sie erst die Mitte des Feldes, dann ihre Fabriken.",
      "Los % fabrican tanques sin descanso. Toma primero el centro y luego sus fábricas.",
      "Дом % строит танки без передышки. Сначала займите середину поля, затем вражеские фабрики."}},
    {"The starport sells what the factory cannot build yet.",
     {"L'astroport vend ce que l'usine ne sait pas encore construire.",
      "Der Raumhafen verkauft, was die Fabrik noch nicht bauen kann.",
      "El puerto estelar vende lo que la fábrica aún no puede construir.",
      "В космопорте продаётся то, чего фабрика ещё не строит."}},
    {"The fields here are the richest of all. Put 16000 credits aside while the % try to stop us.",
     {"Ces champs sont les plus riches de tous. Mettez 16000 crédits de côté pendant que les % tentent de "
      "nous arrêter.",
      "Die Felder hier sind die reichsten von allen. Legen Sie 16000 Credits zurück, während die % uns "
      "aufhalten wollen.",
      "Estos campos son los más ricos de todos. Reúne 16000 créditos mientras los % intentan detenernos.",
      "Здешние поля богаче всех. Накопите 16000 кредитов, пока дом % пытается нас остановить."}},
    {"Carryalls lift harvesters over long ways.",
     {"Les transporteurs emportent les collecteurs au loin.",
      "Lufttransporter tragen Sammler über weite Strecken.",
      "Los transportes aéreos llevan lejos a los recolectores.",
      "Транспортники переносят харвестеры на дальние расстояния."}},
    {"The last shelf before the capital. The % will use all they have, and so shall we.",
     {"Le dernier plateau avant la capitale. Les % jetteront tout ce qu'ils ont dans la bataille, et nous "
      "aussi.",
      "Das letzte Plateau vor der Hauptstadt. Die % werden alles einsetzen, was sie haben, und wir auch.",
      "La última meseta antes de la capital. Los % usarán todo lo que tienen, y nosotros también.",
      "Последняя гряда перед столицей. Дом % пустит в ход всё, что имеет, и мы тоже."}},
    {"The palace gives each house a weapon of its own.",
     {"Le palais donne à chaque maison sa propre arme.", "Der Palast gibt jedem Haus eine eigene Waffe.",
      "El palacio da a cada casa un arma propia.", "Дворец даёт каждому дому своё оружие."}},
    {"One palace is left to the %. When it falls, this war is over.",
     {"Il ne reste qu'un palais aux %. Quand il tombera, la guerre sera finie.",
      "Den % ist nur ein Palast geblieben. Fällt er, ist dieser Krieg vorbei.",
      "A los % solo les queda un palacio. Cuando caiga, la guerra habrá terminado.",
      "У дома % остался один дворец. Когда он падёт, война закончится."}},
    {"Only the palace counts. Strike where it stands.",
     {"Seul le palais compte. Frappez-le en plein cœur.", "Nur der Palast zählt. Schlagen Sie dort zu.",
      "Solo cuenta el palacio. Golpea allí.", "Важен только дворец. Бейте по нему."}},
    {"Enemy raiders land every two minutes.",
     {"Un commando ennemi atterrit toutes les deux minutes.",
      "Alle zwei Minuten landet ein feindlicher Stoßtrupp.", "Cada dos minutos aterriza un comando enemigo.",
      "Каждые две минуты высаживается вражеский десант."}},
    {"Enemy raiders land every three minutes.",
     {"Un commando ennemi atterrit toutes les trois minutes.",
      "Alle drei Minuten landet ein feindlicher Stoßtrupp.", "Cada tres minutos aterriza un comando enemigo.",
      "Каждые три минуты высаживается вражеский десант."}},
    {"Enemy raiders land every four minutes.",
     {"Un commando ennemi atterrit toutes les quatre minutes.",
      "Alle vier Minuten landet ein feindlicher Stoßtrupp.",
      "Cada cuatro minutos aterriza un comando enemigo.",
      "Каждые четыре минуты высаживается вражеский десант."}},
    {"Enemy raiders land every five minutes.",
     {"Un commando ennemi atterrit toutes les cinq minutes.",
      "Alle fünf Minuten landet ein feindlicher Stoßtrupp.",
      "Cada cinco minutos aterriza un comando enemigo.", "Каждые пять минут высаживается вражеский десант."}},
    {"Enemy raiders are landing in the desert.",
     {"Un commando ennemi atterrit dans le désert.", "Ein feindlicher Stoßtrupp landet in der Wüste.",
      "Un comando enemigo aterriza en el desierto.", "В пустыне высаживается вражеский десант."}},
    {"%", {"%", "%", "%", "%"}}};
// A name as the English texts spell it, then in Cyrillic; the other three languages keep the first
// spelling. There is one Russian form for each house, although Russian changes the endings of
// names. The Russian sentences therefore put a form of "дом" before the "%", which takes the
// ending instead: "Дом % укрепился" becomes "Дом Велантис укрепился". A new Russian sentence that
// names a house has to be built the same way.
constexpr std::pair<std::string_view, std::string_view> kHouses[] = {
    {"Velantis", "Велантис"}, {"Morvaskar", "Морваскар"}, {"Ilvar", "Илвар"}};

// Empty when there is no row for it.
std::string translated(std::string text, std::size_t column) {
    // The blank at the end matters. "Mission 4" starts with this prefix and leads to a second call
    // with plain "Mission", which does not, so that call goes on to the table and ends there.
    // Without the blank the function would call itself for ever.
    constexpr std::string_view kNumbered = "Mission ";
    // One row for the word is enough for any number of missions. In column 2, "Mission 4" gives
    // "Misión", a blank and the remaining "4". Whatever follows the prefix is copied as it stands,
    // so a title in words after it would stay English.
    if (text.starts_with(kNumbered))
        return translated("Mission", column) + " " + text.substr(kNumbered.size());
    // A title with a player count at its end is translated in pieces, so kRows needs the title
    // alone and not a row for each count. A text with this ending must also hold " (" before the
    // number; otherwise the substr below has no valid start and throws.
    if (constexpr std::string_view kPlayers = " players)"; text.ends_with(kPlayers)) {
        // In the order of Row::texts. Each word brings its own blank in front and the bracket
        // behind, because the piece with the number stops right after the digit and nothing is
        // added after the word. The Russian entry is the form for five and more.
        constexpr std::string_view kWords[] = {" joueurs)", " Spieler)", " jugadores)", " игроков)"};
        // "Two Mesas (2 players)" is 21 characters long. The first " (" is at 9 and the ending
        // takes 9, so end is 12 and number becomes the three characters " (2". As the first " ("
        // is taken, the title itself must not contain one.
        const std::size_t note = text.find(" ("), end = text.size() - kPlayers.size();
        const std::string number = text.substr(note, end - note);
        // Russian has one form after 2 to 4 and another from 5 on. number holds a blank, a bracket
        // and then the digit, so number[2] is the digit: '2' picks " игрока)" and '8' picks "
        // игроков)". One character is looked at, so the rule holds for counts of a single digit
        // from 2 up.
        const std::string_view word =
            column == 3 && number[2] < '5' ? std::string_view(" игрока)") : kWords[column];
        // The title goes through this function again and needs a row of its own. "Two Mesas (2
        // players)" comes out as "Deux mesas (2 joueurs)" in column 0 and as "Два останца (2
        // игрока)" in column 3.
        return translated(text.substr(0, note), column) + number + std::string(word);
    }
    // Stays empty when the text names no house. The row found then has no "%" either, so the empty
    // name is never put in.
    std::string_view name;
    // Taking the name out lets one row serve all three houses. The loop does not stop at the first
    // hit, replaces one occurrence of each name and remembers one name, so a text may mention a
    // single house, and only once. The text is a parameter by value, so the entry in gameTexts
    // keeps its wording.
    for (const auto& [english, russian] : kHouses)
        if (const std::size_t at = text.find(english); at != std::string::npos) {
            text.replace(at, english.size(), "%");
            // Picked here, while it is known which house was found; after the replacement the text
            // no longer tells.
            name = column == 3 ? russian : english;
        }
    const auto row = std::ranges::find(kRows, text, &Row::english);
    // The empty result tells textsOf to write no entry for this key. The English is not handed
    // back in its place, as it would then look like a translation and end up in the file.
    if (row == std::end(kRows)) return {};
    std::string result(row->texts[column]);
    // Puts back the name that was taken out above. "Lead house Ilvar?" was searched as "Lead house
    // %?", the Russian column gives "Возглавить дом %?", and this makes it "Возглавить дом
    // Илвар?". The sign is a single byte that cannot be part of a Cyrillic letter in UTF-8, so a
    // search by bytes finds the right place.
    if (const std::size_t at = result.find('%'); at != std::string::npos) result.replace(at, 1, name);
    return result;
}

// Gives the pairs of key and text for one language, in the order of gameTexts. The result can be
// shorter than gameTexts, since untranslated entries are left out, so the two must not be matched
// by position.
Texts textsOf(lang::Id id) {
    // Needs French, German and Spanish to have the values 1, 2 and 3 in lang::Id, which gives the
    // columns 0, 1 and 2; every Russian id shares column 3. An id with the value 0 would wrap
    // round to a huge column and read outside the row, so this must not be called for such an id.
    const std::size_t column = lang::isRussian(id) ? 3 : static_cast<std::size_t>(id) - 1;
    Texts texts;
    // The key is passed on unchanged, and only the wording is used for the search. The conversion
    // comes last, because the rows and the house names have to be compared and joined in one
    // encoding first; after toCodepage the bytes depend on the language.
    for (const auto& [key, english] : gameTexts())
        if (const std::string text = translated(english, column); !text.empty())
            texts.emplace_back(key, lang::toCodepage(text, lang::codepageOf(id)));
    return texts;
}

// A sound file without samples: it marks a folder as one of voices.
void writeSilence(const fs::path& path) {
    // The whole file is the twelve bytes written here, 2 + 4 + 4 + 1 + 1, with nothing after them.
    // The widths and the order of the calls make up the header, so none of them can be left out or
    // swapped, even though there is nothing to play.
    ByteWriter sound;
    sound.u16(22050);
    sound.u32(0);
    sound.u32(0);
    sound.u8(2);
    sound.u8(99);
    writeFile(path, sound.bytes);
}

} // namespace

// Writes three separate sets below root: "data" with a file for each language side by side,
// "ru-pc" as a Russian folder of its own, and "voices" with a marker sound and a plain text file.
// The names differ in upper and lower case between the sets, as in "UI_DATA" and "Ui_data". On a
// file system that tells case apart these are different names, so they should not be evened out
// without checking what reads them.
void writeLanguages(const fs::path& root) {
    const fs::path data = root / "data", russian = root / "ru-pc";
    // Draws the interface for one language and stores it as an R16 file in the data folder. The
    // name goes into the file name and the number chooses the pictures; nothing checks that the
    // two belong together, so each call below has to pair them correctly.
    const auto writeInterface = [&](const std::string& name, int language) {
        writeFile(data / ("UI_" + name + ".R16"),
                  r16Bytes(interfaceFrames(language), spritePalette(), vyr::formats::R16Layout::Grouped));
    };
    // The numbers run in the order of the columns of kRows, each one higher: French is column 0
    // there and 1 here. They are plain integers and not lang::Id, so the compiler would not notice
    // a swap.
    writeInterface("FRE", 1);
    writeInterface("GER", 2);
    writeInterface("SPA", 3);
    // The Russian interface goes into the data folder beside the other three, although the Russian
    // texts, fonts and sound are written to "ru-pc" further down.
    writeInterface("RUS", 4);
    // Russian is not in this list, because its files go to another folder and carry no language
    // name. To add a language here, its id must also fit the column calculation in textsOf.
    for (const lang::Id id : {lang::Id::French, lang::Id::German, lang::Id::Spanish}) {
        // The same short name ends both the text file and the voice folder, which keeps the two
        // recognisable as one language. The interface files above spell their names out by hand
        // instead.
        const std::string name = lang::info(id).shortName;
        writeFile(data / "UI_DATA" / ("Text" + name + ".UIB"), uibFile(textsOf(id)));
        // Each language gets a voice folder of its own, "GAMESFX" plus the short name, and the
        // silent file gives that folder something to hold.
        writeSilence(data / ("GAMESFX" + name) / "silence.aud");
    }

    // The texts come from the same rows as the other languages, through column 3, but the file is
    // plainly "Text.uib" because the folder already stands for the language.
    writeFile(russian / "Ui_data" / "Text.uib", uibFile(textsOf(lang::Id::RussianPc)));
    writeSilence(russian / "gamesfx" / "silence.aud");
    // These fonts are made for the Cyrillic code page, the one the correction below is encoded in.
    // Text and font have to agree on it: the bytes of a text mean Russian letters only when the
    // font has those letters at the same codes.
    writeFonts(russian, lang::kCyrillic);
    // A second, tiny table with one entry. Its word differs from the "Пауза" that kRows has for
    // the English "Hold", so it can be seen which of the two files a shown word came from. It is
    // converted by hand, since it does not pass through textsOf.
    const Texts fixes{{"Hold", lang::toCodepage("Остановлено", lang::kCyrillic)}};
    // Kept in a folder of its own below "ru-pc", so it does not overwrite the full "Text.uib"
    // written above.
    writeFile(russian / "ru-fixes" / "Text.uib", uibFile(fixes));

    // This set has a voice folder and no UIB file at all; its few texts come from the text file
    // written next.
    writeSilence(root / "voices" / "GAMESFX" / "silence.aud");
    // Unlike the UIB files this one stays in UTF-8, as its first line says, and must not go
    // through toCodepage. Each entry is a key, a real tab and the text, closed by a line break;
    // the tab separates the two, so blanks inside a text do no harm. "Всё готово" differs from the
    // "Готово" in kRows, which again shows where a text was taken from.
    writeFile(root / "voices" / "text_ru.tsv", "# Key, a tab, the text in UTF-8\nReady\tВсё готово\n"
                                               "map_2PLAY1\tБлизнецы\n");
}

} // namespace sampledata
