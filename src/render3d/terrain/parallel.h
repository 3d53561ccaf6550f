// Work in independent parts, done on several threads at once.
#pragma once

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

namespace vyr::render3d {

// Calls work(0) to work(parts - 1) and returns when all are done. What one of them throws, this throws.
template<class Work> void inParallel(int parts, const Work& work) {
    std::atomic<int> next = 0;
    std::exception_ptr failure;
    std::mutex failing;
    const auto run = [&] {
        try {
            for (int part = next++; part < parts; part = next++) work(part);
        } catch (...) {
            const std::lock_guard lock(failing);
            if (!failure) failure = std::current_exception();
        }
    };
    {
        const int threads =
            std::min({parts, 8, static_cast<int>(std::max(1u, std::thread::hardware_concurrency()))});
        std::vector<std::jthread> others;
        for (int i = 1; i < threads; ++i) others.emplace_back(run);
        run();
    }
    if (failure) std::rethrow_exception(failure);
}

// Calls work(row) for each row from `first` to `last`; few rows are not worth a thread.
template<class Work> void eachRow(int first, int last, const Work& work) {
    constexpr int kBand = 64;
    inParallel((last - first + kBand) / kBand, [&](int band) {
        for (int row = first + kBand * band; row <= std::min(last, first + kBand * (band + 1) - 1); ++row)
            work(row);
    });
}

} // namespace vyr::render3d
