/*
 * Drives a preview queue with a clock that the tests move by hand, so that the order of jobs and
 * the age of a wish can be checked exactly. look() asks for a picture that is on the screen,
 * foresee() for one made ahead. next() ends the running job before it takes another, while
 * instead() leaves it running and tells what should take its place, with an empty string for no
 * job.
 */
#include "platform/previews/preview_queue.h"

#include <gtest/gtest.h>

using namespace vyr::platform;

namespace {

class Previews : public testing::Test {
protected:
    void look(const char* key) { queue.ask(key, {}, PreviewShot::Overview, false, now); }
    void foresee(const char* key) { queue.ask(key, {}, PreviewShot::Overview, true, now); }
    std::string next() { // once the one before is finished
        // The first call comes before anything was started, so finish() has to bear an idle queue.
        queue.finish();
        return instead();
    }
    std::string instead() {
        const PreviewQueue::Job* job = queue.next(now);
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
    // Both were asked for at 10000; at 11501 the look has lapsed, but the foreseen one stays.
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

TEST_F(Previews, WhatNobodyLooksAtMakesWay) {
    for (const char* key : {"3d", "later"}) foresee(key);
    EXPECT_EQ(next(), "3d");
    EXPECT_EQ(instead(), ""); // goes on
    look("a");
    look("b");
    EXPECT_EQ(instead(), "b");
    now += 400; // a slow frame: both are still on the screen
    look("a");
    look("b");
    EXPECT_EQ(instead(), "");
    now += 400;
    look("c");
    EXPECT_EQ(instead(), "c");
    EXPECT_EQ(next(), "a");
    EXPECT_EQ(next(), "b"); // begun before: worth finishing
    EXPECT_EQ(next(), "3d");
    EXPECT_EQ(next(), "later");
}

} // namespace
