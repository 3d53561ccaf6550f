// What the explosions and weapons of the game's data shall look like, told by their names.
#include "render/effects/effects.h"

#include <array>
#include <string_view>

namespace vyr::render {

namespace {

enum class Match { Is, Begins, Contains };

// Letter case counts in all three ways. Begins also accepts a name that equals the text, so a
// prefix rule covers the bare name too.
bool matches(std::string_view name, std::string_view text, Match how) {
    return how == Match::Is       ? name == text
           : how == Match::Begins ? name.starts_with(text)
                                  : name.contains(text);
}

// One line of the table below: how a name is recognised and what the effect becomes. Rules that
// leave out the last two fields get the plain size and suppress the game's picture.
struct ExplosionRule {
    std::string_view text;
    Match how;
    ExClass look;
    float scale = 1;
    // Independent of the look: EX_GREENEXP has no effect class and yet replaces the picture, while
    // EX_WORM has a class and leaves the picture in place.
    bool replaces = true; // the game's own picture
};

// The first that fits decides.
constexpr ExplosionRule kExplosions[] = {
    {"EX_HARV", Match::Is, ExClass::None, 1, false},
    {"EX_REF", Match::Is, ExClass::Ref},
    {"EX_DHM", Match::Is, ExClass::Dhm},
    {"EX_SPICEBLOOM", Match::Is, ExClass::SpiceBloom},
    {"EX_BUILDING", Match::Is, ExClass::Blast, 0.9f},
    {"EX_ZAZIVUVUR", Match::Is, ExClass::Blast, 2.4f},
    {"EX_DEVDEATH", Match::Is, ExClass::Blast, 1.7f},
    {"EX_WHITEN1", Match::Is, ExClass::White},
    {"EX_BANG11", Match::Is, ExClass::Bang, 0.8f},
    {"EX_BANG14", Match::Is, ExClass::Bang, 1.15f},
    {"EX_BANG", Match::Begins, ExClass::Bang},
    {"EX_155MMGUN", Match::Is, ExClass::Gun155},
    {"EX_GREENEXP", Match::Is, ExClass::None},
    {"EX_DEVIATE", Match::Is, ExClass::Deviate},
    {"EX_DEVASTATOR", Match::Is, ExClass::Devastator},
    {"EX_NEW ROCKET", Match::Is, ExClass::Rocket, 1.25f},
    {"EX_TANKGUN", Match::Is, ExClass::TankGun},
    {"EX_ROCKET", Match::Is, ExClass::Rocket, 0.9f},
    {"EX_BAZOOKA", Match::Is, ExClass::Rocket, 0.9f},
    {"EX_GRENADE", Match::Is, ExClass::Rocket, 0.9f},
    {"EX_WALL", Match::Is, ExClass::Rocket, 1.1f},
    {"EX_MG", Match::Is, ExClass::BulletHit},
    {"EX_HMG", Match::Is, ExClass::BulletHit},
    {"MUZ_", Match::Begins, ExClass::Muzzle},
    {"EX_TRIKEM", Match::Is, ExClass::Muzzle},
    {"EX_FLASH", Match::Is, ExClass::Muzzle},
    {"EX_SMOKE3", Match::Is, ExClass::Smoke3},
    {"EX_TRAIL", Match::Begins, ExClass::Puff},
    {"EX_SMOKE", Match::Begins, ExClass::Puff},
    {"EX_PUFF", Match::Is, ExClass::Puff},
    {"EX_THPUFF", Match::Is, ExClass::ThPuff},
    {"EX_WORM", Match::Is, ExClass::Worm, 1, false},
    {"EX_WORMDUST", Match::Is, ExClass::WormDust},
    {"EX_WORMSN", Match::Begins, ExClass::WormSign},
    {"EX_HARVDUST", Match::Begins, ExClass::HarvestDust},
    {"EX_FLAME", Match::Begins, ExClass::Flame},
    {"EX_DEVSPARK", Match::Begins, ExClass::DevSpark},
};

// The weapon's counterpart to ExplosionRule; it picks a look and nothing else.
struct WeaponRule {
    std::string_view text;
    Match how;
    WeaponClass look;
};

// Here too the first match wins, so the order carries meaning: a name such as "155MM GUN" fits
// both "155MM" and "MM GUN", and becomes artillery because that rule stands earlier.
constexpr WeaponRule kWeapons[] = {
    {"SOUND", Match::Is, WeaponClass::Sonic},         {"DEVASTATOR", Match::Is, WeaponClass::Devastator},
    {"DEVIATOR", Match::Is, WeaponClass::Deviator},   {"DEVBULLET", Match::Is, WeaponClass::Devastator},
    {"ROCKET", Match::Contains, WeaponClass::Rocket}, {"BAZOOKA", Match::Is, WeaponClass::Rocket},
    {"NON HOMING", Match::Is, WeaponClass::Rocket},   {"MTANK", Match::Begins, WeaponClass::Rocket},
    {"HYDRA", Match::Is, WeaponClass::Rocket},        {"155MM", Match::Begins, WeaponClass::Artillery},
    {"GRENADE", Match::Is, WeaponClass::Artillery},   {"SPICEEXPL", Match::Is, WeaponClass::Artillery},
    {"MM GUN", Match::Contains, WeaponClass::Cannon}, {"BULLET14", Match::Is, WeaponClass::Cannon},
    {"DEBRIS", Match::Begins, WeaponClass::Debris},   {"ORNIBOMB", Match::Is, WeaponClass::Bomb},
    {"DHBOMB", Match::Is, WeaponClass::Bomb},         {"LMG", Match::Is, WeaponClass::SmallArms},
    {"HMG", Match::Is, WeaponClass::SmallArms},       {"M_LMG", Match::Is, WeaponClass::SmallArms},
    {"M_HMG", Match::Is, WeaponClass::SmallArms},     {"DALVIS", Match::Begins, WeaponClass::SmallArms},
};

} // namespace

// Turns names into tables once, so that later lookups go by index. The explosion lists are
// appended to and must be empty beforehand, or their entries would no longer line up with the
// templates' numbering.
void Effects::classify() {
    for (const std::string& name : templates_.explosionNames) {
        // What a name without a rule gets: no effect of ours, and the game's own picture stays.
        ExplosionRule found{"", Match::Is, ExClass::None, 1, false};
        // Stopping at the first hit is what lets an exact rule overrule a prefix: EX_BANG11 gets
        // scale 0.8 and never reaches the general EX_BANG rule. New exact names must therefore go
        // above the prefix they share.
        for (const ExplosionRule& rule : kExplosions)
            if (matches(name, rule.text, rule.how)) {
                found = rule;
                break;
            }
        // Exactly one entry goes into each of the four lists per name, matched or not, so that one
        // explosion number fits them all.
        exClasses_.push_back(found.look);
        exScales_.push_back(found.scale);
        drawsExplosion.push_back(found.replaces);
        // "EX_HARVDUST" has 11 letters, so index 11 is the character right after it: EX_HARVDUST5
        // gives direction 5. A missing character, or one outside 0 to 7, gives 0.
        const char digit = found.look == ExClass::HarvestDust && name.size() > 11 ? name[11] : '0';
        harvestDirections_.push_back(digit >= '0' && digit <= '7' ? static_cast<std::uint8_t>(digit - '0')
                                                                  : 0);
    }

    weaponClasses.fill(WeaponClass::None);
    spiceWeapon_ = static_cast<std::int8_t>(templates_.special(formats::Special::SpiceWeapon));
    for (int i = 0; i < 64; ++i) {
        const std::string_view name = templates_.weaponName(i);
        WeaponClass& look = weaponClasses[static_cast<std::size_t>(i)];
        for (const WeaponRule& rule : kWeapons)
            if (!name.empty() && matches(name, rule.text, rule.how)) {
                look = rule.look;
                break;
            }
        // Comes after the rules so that the weapon the data names as its spice weapon gets the
        // bloom, even if its name has matched something else, such as SPICEEXPL with artillery.
        if (i == spiceWeapon_) look = WeaponClass::SpiceBloom;
        // The lowest number wins if several weapons bear this name, because the field is no longer
        // negative after the first.
        if (grenadeWeapon_ < 0 && name == "GRENADE") grenadeWeapon_ = i;
    }
    // The words may stand anywhere in the name, so variants with something before or after them
    // count as wheeled too.
    for (int type = 0; type < 60; ++type) {
        const std::string_view name = templates_.unitName(type);
        wheeled_[static_cast<std::size_t>(type)] =
            name.contains("TRIKE") || name.contains("RAIDER") || name.contains("QUAD");
    }
}

} // namespace vyr::render
