// Worker threads that build sprites ahead of need. They only ever call prepare(); textures, and everything
// else of the cache, belong to the main thread. What both share is in Async, under its mutex.
#pragma once

#include "render/sprites/sprite_cache.h"

#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>
#include <unordered_set>
#include <utility>

namespace vyr::render {

struct SpriteCache::Async {
    struct Job {
        std::int64_t key;
        std::int32_t frame;
        std::int32_t house;
        bool grey;
    };

    std::mutex mutex;
    std::condition_variable work; // there are jobs, or it is time to stop
    std::condition_variable done; // a build has ended
    std::list<Job> jobs;          // the front is next
    std::unordered_map<std::int64_t, std::list<Job>::iterator> queued;
    std::unordered_set<std::int64_t> building;
    std::unordered_map<std::int64_t, std::pair<std::int32_t, Prepared>> results; // with the frame number
    std::vector<std::thread> threads;
    std::uint64_t generation = 0; // builds of an older one are dropped
    bool stop = false;

    // Of the main thread alone: what get() has taken in this frame, and sprites as the file has them, for the
    // few frames until better ones are there.
    std::uint64_t spentNs = 0;
    std::unique_ptr<SpriteCache> plain;

    void removeJob(std::int64_t key) {
        if (const auto job = queued.extract(key)) jobs.erase(job.mapped());
    }
    void putFirst(const Job& job) {
        removeJob(job.key);
        jobs.push_front(job);
        queued.emplace(job.key, jobs.begin());
    }
};

} // namespace vyr::render
