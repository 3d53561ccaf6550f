// Single bytes of the templates file with a meaning of their own, by their place in the file. Those
// marked (?) are worked out from unused bytes and still have to be checked against a real file.
#pragma once

namespace vyr::game {

enum class Special {
    UnitCount = 45188,
    BuildingCount = 46195,
    CarryallGroup = 132596, // what computer players build
    CrateEffects = 132596,  // + 53 reveal, 54 money, 55 shroud, 56 stealth, 58 explosion
    FactoryGroups = 132597, // six building groups
    RefineryGroup = 132603,
    BlastGroup = 132604,           // destroyed buildings of this group blow up
    IgnoredBuildingGroup = 132605, // hunting armies pass it by
    FactoryGroups2 = 132606,       // three building groups
    FrigateType = 132610,
    McvType = 132611,
    HarvesterType = 132612,
    CarryallType = 132613,
    OrnithopterType = 132614,
    MissileType = 132615,
    SaboteurType = 132616,
    StealthInfantryType = 132617,
    BlastWeapon = 132618,
    CrateWeapon = 132619,
    DebrisCount = 132620,   // (?)
    DebrisWeapons = 132621, // (?) a list
    SpiceWeapon = 132646,
    SelfDestructWeapon = 132647,
    ExplodingUnitWeapon = 132648, // (?)
    DamageSmoke = 132655,
    UnitDeathExplosion = 132656, // (?)
    MissileTrail = 132657,
    MissileSecondImpact = 132658,
    BloomGrowth = 132659,
    DockingAnimation = 132660,
    HarvestDust = 132661, // eight, by the compass
    WormSigns = 132669,   // six
    ThumperBeat = 132675,
    Unloading = 132676,
    SmallSelfDestructs = 132677, // three
    LargeSelfDestruct = 132680,
    WorkingFrames = 132938, // by building art
    BuildUpFrames = 133038, // by building art
    CrateUnitGroups = 133139,
};

} // namespace vyr::game
