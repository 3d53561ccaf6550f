/*
 * Shares a list of jobs among threads through one atomic counter; a job that throws moves the
 * counter to the end, so waiting jobs are skipped while running ones finish.
 */
#include "sampledata/parallel.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>

namespace sampledata {

void runAll(const std::vector<std::function<void()>>& jobs) {
    std::atomic<std::size_t> next = 0;
    std::mutex mutex;
    std::exception_ptr failure;
    const auto work = [&] {
        for (std::size_t job = next++; job < jobs.size(); job = next++) {
            try {
                jobs[job]();
            } catch (...) {
                const std::lock_guard lock(mutex);
                if (!failure) failure = std::current_exception();
                next = jobs.size();
            }
        }
    };
    {
        // Leaving this block joins the threads, so failure is read only after the last write.
        std::vector<std::jthread> workers;
        for (unsigned i = 0; i < std::max(std::thread::hardware_concurrency(), 1u); ++i)
            workers.emplace_back(work);
    }
    if (failure) std::rethrow_exception(failure);
}

} // namespace sampledata
