#pragma once

#include <functional>
#include <vector>

namespace sampledata {

// On all cores. The first failure is thrown once all have stopped.
void runAll(const std::vector<std::function<void()>>& jobs);

} // namespace sampledata
