#include "platform/previews/preview_queue.h"

#include <gtest/gtest.h>

#include <initializer_list>

using namespace vyr::platform;

namespace {

class Previews : public testing::Test {
protected:
    // The pages ask in every frame, then one step is done. Returns whose it was; "" for nobody's.
    std::string frame(std::initializer_list<const char*> shown, int ms = 20) {
        now += static_cast<std::uint64_t>(ms);
        for (const char* key : shown) queue.ask(key, {}, PreviewShot::Overview, false, now);
        PreviewQueue::Job* job = queue.next(now, held);
        if (!job) return "";
        std::string key = job->key;
        if (++job->steps == 5) queue.finish();
        return key;
    }
    // Frames until the next picture is finished.
    std::string finished(std::initializer_list<const char*> shown) {
        for (int i = 0; i < 500; ++i)
            for (const std::string key = frame(shown); !key.empty() && !queue.holds(key);) return key;
        return "none";
    }

    PreviewQueue queue;
    std::uint64_t now = 10'000;
    bool held = false;
};

TEST_F(Previews, SeveralPicturesOnOnePageAreAllFinished) {
    const std::string first = finished({"a", "b", "c"});
    EXPECT_NE(first, "none");
    EXPECT_NE(finished({"a", "b", "c"}), "none");
}

TEST_F(Previews, WhatIsNewOnTheScreenComesFirstAndTheRestBeginsAgain) {
    while (frame({"a"}).empty()) {
    }
    frame({"a"});
    EXPECT_EQ(finished({"b"}), "b");
    for (int i = 1; i <= 5; ++i) EXPECT_EQ(frame({"a"}), "a") << i;
    EXPECT_TRUE(queue.empty());
}

TEST_F(Previews, NothingBeginsWhileTheMouseIsInUse) {
    for (int i = 0; i < 100; ++i) {
        queue.mouseMoved(now);
        EXPECT_EQ(frame({"a"}), "");
    }
    held = true;
    for (int i = 0; i < 100; ++i) EXPECT_EQ(frame({"a"}), "");
    held = false;
    EXPECT_EQ(frame({"a"}), "a");
    held = true; // what has begun goes on
    EXPECT_EQ(frame({"a"}), "a");
}

TEST_F(Previews, WhatIsNoLongerLookedAtIsDropped) {
    queue.ask("gone", {}, PreviewShot::Overview, false, now);
    queue.ask("later", {}, PreviewShot::Overview, true, now);
    now += 1501;
    queue.next(now, true);
    EXPECT_FALSE(queue.holds("gone"));
    EXPECT_TRUE(queue.holds("later"));
}

TEST_F(Previews, APictureMadeAheadGoesFirstOnceItIsLookedAt) {
    for (const char* key : {"a", "b"}) queue.ask(key, {}, PreviewShot::Overview, true, now);
    EXPECT_EQ(finished({"b"}), "b");
    EXPECT_EQ(finished({}), "a");
}

} // namespace
