#include "platform/previews/preview_queue.h"

#include <gtest/gtest.h>

using namespace vyr::platform;

namespace {

class Previews : public testing::Test {
protected:
    void look(const char* key) { queue.ask(key, {}, PreviewShot::Overview, false, now); }
    void foresee(const char* key) { queue.ask(key, {}, PreviewShot::Overview, true, now); }
    std::string next() {
        const auto job = queue.take(now);
        return job ? job->key : "";
    }

    PreviewQueue queue;
    std::uint64_t now = 10'000;
};

TEST_F(Previews, WhatIsNewOnTheScreenComesFirst) {
    foresee("later");
    look("a");
    look("b");
    look("a"); // the page asks in every frame
    EXPECT_EQ(next(), "b");
    EXPECT_EQ(next(), "a");
    EXPECT_EQ(next(), "later");
    EXPECT_EQ(next(), "");
}

TEST_F(Previews, WhatIsNoLongerLookedAtIsDropped) {
    look("gone");
    foresee("later");
    now += 1501;
    EXPECT_EQ(next(), "later");
    EXPECT_FALSE(queue.holds("gone"));
}

TEST_F(Previews, APictureMadeAheadGoesFirstOnceItIsLookedAt) {
    for (const char* key : {"a", "b", "c"}) foresee(key);
    look("b");
    EXPECT_EQ(next(), "b");
    EXPECT_EQ(next(), "a");
    EXPECT_EQ(next(), "c");
}

} // namespace
