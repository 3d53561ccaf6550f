/*
 * Applies the key and value pairs of a mission to the game's rules. applyMissionVars looks each
 * key up in kRules, whose entries point at a member of Vars or RulesExt, and std::visit hands that
 * target to Setter, which parses the value and stores it. Rules without a pair keep the value they
 * came with, and when a key occurs twice the later pair wins.
 */
#include "formats/text/text_tools.h"
#include "platform/data/game_data.h"

#include <SDL3/SDL_log.h>

#include <algorithm>
#include <array>
#include <variant>

namespace vyr::platform {

namespace {

using formats::Vars;
using game::RulesExt;

// A type of its own, because a plain pointer to a byte member would select Setter's number
// overload and a value such as "yes" would be parsed as a number. Exactly one of the two pointers
// is set, which the on() overloads ensure.
struct Switch { // a truth value kept in a byte
    std::uint8_t Vars::* inVars = nullptr;
    std::uint8_t RulesExt::* inExt = nullptr;
};
using Target = std::variant<std::int32_t Vars::*, std::uint8_t Vars::*, std::int32_t RulesExt::*,
                            std::uint8_t RulesExt::*, Switch>;
// The key is compared without regard to case. The type of the target alone decides how the value
// is parsed, so a new rule needs only a line in the table.
struct Rule {
    std::string_view key;
    Target target;
};

constexpr Switch on(std::uint8_t Vars::* member) {
    return {member, nullptr};
}
constexpr Switch on(std::uint8_t RulesExt::* member) {
    return {nullptr, member};
}

// Named because applyMissionVars treats this rule differently depending on where the pairs come
// from.
constexpr std::string_view kEndlessKey = "infinitespice";

// A byte member that means yes or no has to be wrapped in on(); without it the entry still
// compiles but takes numbers.
const std::array kRules{
    Rule{"harvestunloaddelay", &Vars::harvestunloaddelay},
    Rule{"harvestblobvalue", &Vars::harvestblobvalue},
    Rule{"harvestloadspicedelay", &Vars::harvestloadspicedelay},
    Rule{"starportupdatedelay", &Vars::starportupdatedelay},
    Rule{"starportstockincreasedelay", &Vars::starportstockincreasedelay},
    Rule{"starportstockincreaseprob", &Vars::starportstockincreaseprob},
    Rule{"starportcostvariationpercent", &Vars::starportcostvariationpercent},
    Rule{"starportfrigatedelay", &Vars::starportfrigatedelay},
    Rule{"refineryexplosionoffsetx", &Vars::refineryexplosionoffsetx},
    Rule{"refineryexplosionoffsety", &Vars::refineryexplosionoffsety},
    Rule{"harvesterdrivedistance", &Vars::harvesterdrivedistance},
    Rule{"repairdrivedistance", &Vars::repairdrivedistance},
    Rule{"buildingrepairvalue", &Vars::buildingrepairvalue},
    Rule{"unitrepairvalue", &Vars::unitrepairvalue},
    Rule{"singleplayerdelay", &Vars::singleplayerdelay},
    Rule{"numberofdalvis", &Vars::numberofdalvis},
    Rule{"sandwormappetite", &Vars::sandwormappetite},
    Rule{"sandworminitialsleep", &Vars::sandworminitialsleep},
    Rule{"sandwormfedsleep", &Vars::sandwormfedsleep},
    Rule{"sandwormshotsleep", &Vars::sandwormshotsleep},
    Rule{"numberofcrates", &Vars::numberofcrates},
    Rule{"cratesperplayer", on(&Vars::cratesperplayer)},
    Rule{"devastatorexplodedelay", &Vars::devastatorexplodedelay},
    Rule{"ignoredistance", &Vars::ignoredistance},
    Rule{"cratecash", &Vars::cratecash},
    Rule{"showwarnings", on(&Vars::showwarnings)},
    Rule{"zazivuvuraccuracy", &Vars::zazivuvuraccuracy},

    Rule{kEndlessKey, on(&RulesExt::infiniteSpice)},
    Rule{"buildingsalwaysneedprerequisites", on(&RulesExt::buildingsAlwaysNeedPrerequisites)},
    Rule{"guardmoderadius", &RulesExt::guardModeRadius},
    Rule{"costpercentageeasy", &RulesExt::costPercentEasy},
    Rule{"costpercentagehard", &RulesExt::costPercentHard},
    Rule{"buildspeedpercentageeasy", &RulesExt::buildSpeedPercentEasy},
    Rule{"buildspeedpercentagehard", &RulesExt::buildSpeedPercentHard},
    Rule{"returncreditstospicestorage", on(&RulesExt::returnCreditsToSpiceStorage)},
    Rule{"infantryreleaselimit", &RulesExt::infantryReleaseLimit},
    Rule{"infantryreleasechance", &RulesExt::infantryReleaseChance},
    Rule{"uncloakremainingstealthunit", on(&RulesExt::uncloakRemainingStealthUnit)},
    Rule{"showneutralbecomehostilemsg", on(&RulesExt::showNeutralBecomeHostileMsg)},
    Rule{"intervalsareoffbyonetick", on(&RulesExt::intervalsAreOffByOneTick)},
};

// Lives only for one std::visit call, as it holds references to the rules and to the value.
struct Setter {
    Vars& vars;
    RulesExt& ext;
    const std::string& value;

    // Numbers too large for a rule keep their low bits.
    template<class T> void operator()(T Vars::* member) const {
        // The cast fits the number to the member's type: 300 stored in a byte becomes 44.
        vars.*member = static_cast<T>(formats::leadingNumber(value));
    }
    template<class T> void operator()(T RulesExt::* member) const {
        ext.*member = static_cast<T>(formats::leadingNumber(value));
    }
    // The four words are matched in any case and everything else switches the rule off, so "Yes"
    // gives 1, while "2" or an empty value gives 0 even if the rule was on before.
    void operator()(Switch rule) const {
        const bool isOn = std::ranges::any_of(std::array{"1", "on", "yes", "true"}, [&](const char* word) {
            return formats::sameNoCase(value, word);
        });
        (rule.inVars ? vars.*rule.inVars : ext.*rule.inExt) = isOn;
    }
};

} // namespace

void applyMissionVars(const formats::IniPairs& vars, Vars& rules, RulesExt& rulesExt, bool fromMission) {
    for (const auto& [key, value] : vars) {
        const auto rule = std::ranges::find_if(
            kRules, [&](const Rule& known) { return formats::sameNoCase(known.key, key); });
        // An unknown key is logged and skipped, and the pairs after it still apply.
        if (rule == kRules.end())
            SDL_Log("Mission rule %s=%s: not supported yet", key.c_str(), value.c_str());
        else if (fromMission || rule->key != kEndlessKey)
            std::visit(Setter{rules, rulesExt, value}, rule->target);
    }
}

} // namespace vyr::platform
