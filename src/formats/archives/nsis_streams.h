// The unpacked data of an installer as streams that are read once, from start to end.
#pragma once

#include "formats/archives/byte_source.h"
#include "formats/archives/nsis.h"

#include <memory>
#include <span>

namespace vyr::formats::nsis {

class InFile {
public:
    explicit InFile(const std::string& path);
    std::uint64_t size() const { return source_.size(); }
    void readAt(std::uint64_t offset, std::span<std::uint8_t> to);
    std::uint32_t u32At(std::uint64_t offset);

private:
    FileSource source_;
};

class Stream {
public:
    virtual ~Stream() = default;
    // The bytes produced: all that were asked for, unless the data ends.
    virtual std::size_t read(std::span<std::uint8_t> to) = 0;
    virtual std::uint64_t inputPos() const = 0; // where in the installer it reads
};

// The file must outlive the stream.
std::unique_ptr<Stream> makeBlockStream(InFile& file, Compression compression, std::uint64_t start,
                                        std::uint64_t end);
std::unique_ptr<Stream> makeSolidStream(InFile& file, const Archive& archive, std::int32_t threads);

// Throws when the stream ends before the buffer is full.
void readExactly(Stream& stream, std::span<std::uint8_t> to);

} // namespace vyr::formats::nsis
