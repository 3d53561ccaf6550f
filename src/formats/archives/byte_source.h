// Random access to a run of bytes: a file, a part of one, or a view of a disc image's sectors.
#pragma once

#include <cstdint>
#include <fstream>
#include <memory>
#include <mutex>
#include <span>
#include <string>

namespace vyr::formats {

class ByteSource {
public:
    virtual ~ByteSource() = default;
    virtual std::uint64_t size() const = 0;
    // Fills the buffer, or returns false and leaves anything in it.
    virtual bool read(std::uint64_t offset, std::span<std::uint8_t> to) = 0;
};

// May be read by several threads at once.
class FileSource : public ByteSource {
public:
    explicit FileSource(const std::string& path);
    bool good() const { return good_; } // could it be opened?
    std::uint64_t size() const override { return size_; }
    bool read(std::uint64_t offset, std::span<std::uint8_t> to) override;

private:
    std::ifstream file_;
    std::uint64_t size_ = 0;
    bool good_ = false;
    std::mutex mutex_;
};

// A window on another source, which must outlive it.
class SubSource : public ByteSource {
public:
    SubSource(ByteSource& base, std::uint64_t start, std::uint64_t length)
        : base_(base), start_(start), length_(length) {}
    std::uint64_t size() const override { return length_; }
    bool read(std::uint64_t offset, std::span<std::uint8_t> to) override;

private:
    ByteSource& base_;
    std::uint64_t start_, length_;
};

} // namespace vyr::formats
