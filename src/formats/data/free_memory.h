// Gives a vector's memory back. "list = {}" only empties it and keeps the room.
#pragma once

#include <vector>

namespace vyr::formats {

template<class T> void freeMemory(std::vector<T>& list) {
    std::vector<T>().swap(list);
}

} // namespace vyr::formats
