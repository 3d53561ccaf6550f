/*
 * Turns a byte range of an installer into unpacked bytes, read forward only. The factories at the
 * end pick the stream class. Stored, LZMA and deflate blocks are handled on the caller's thread,
 * the packed ones through a one-piece buffer into a decoder that writes straight into the caller's
 * memory. Chunked data is indexed first, then read on the caller's thread, decoded by several
 * tasks at once and handed out in file order. Damage is reported by throwing, but a short read
 * just means that the data is over, which readExactly turns into an error.
 */
#include "formats/archives/nsis_streams.h"

#include <lzma.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <future>
#include <queue>
#include <thread>
#include <utility>

namespace vyr::formats::nsis {

static constexpr std::size_t kPiece = 0x100000;
static constexpr std::size_t kPropertiesSize = 5;
static constexpr std::size_t kLargestChunk = 0x40000000; // unpacked

InFile::InFile(const std::string& path) : source_(path) {
    if (!source_.good()) throw Error(ErrorKind::Io, "cannot open " + path);
}

void InFile::readAt(std::uint64_t offset, std::span<std::uint8_t> to) {
    // Compared in two steps because offset plus length could wrap around. With a size of 100,
    // offset 90 and 20 bytes wanted, 20 > 10 throws; an empty read at offset 100 passes.
    if (offset > size() || to.size() > size() - offset)
        throw Error(ErrorKind::Truncated, "unexpected end of installer");
    if (!source_.read(offset, to)) throw Error(ErrorKind::Io, "read error");
}

std::uint32_t InFile::u32At(std::uint64_t offset) {
    std::array<std::uint8_t, 4> b;
    readAt(offset, b);
    // The top byte is cast first, since shifting it by 24 as an int would reach the sign bit.
    return b[0] | b[1] << 8 | b[2] << 16 | static_cast<std::uint32_t>(b[3]) << 24;
}

void readExactly(Stream& stream, std::span<std::uint8_t> to) {
    // One call is enough, without a loop, because a stream gives fewer bytes than asked for only
    // at its end.
    if (stream.read(to) != to.size())
        throw Error(ErrorKind::Truncated, "data stream ended early (truncated or corrupt installer)");
}

namespace {

// --- One stream in one piece -------------------------------------------------------------------------------

class StoredStream : public Stream {
public:
    StoredStream(InFile& file, std::uint64_t start, std::uint64_t end)
        : file_(file), pos_(start), end_(end) {}
    std::size_t read(std::span<std::uint8_t> to) override {
        // Clipping to what is left makes a read at the end return 0 instead of running into the
        // data that follows. Needs start <= end.
        to = to.first(std::min<std::uint64_t>(to.size(), end_ - pos_));
        file_.readAt(pos_, to);
        pos_ += to.size();
        return to.size();
    }
    std::uint64_t inputPos() const override { return pos_; }

private:
    InFile& file_;
    std::uint64_t pos_, end_;
};

// The packed bytes of a block, a piece at a time.
class Input {
public:
    Input(InFile& file, std::uint64_t start, std::uint64_t end) : file_(file), pos_(start), end_(end) {}
    // Never empty before the block's end.
    std::span<const std::uint8_t> rest() {
        // Refills only once every byte of the piece has been used, so nothing the decoder left
        // over is lost. A refill invalidates the span returned before.
        if (used == buffer_.size() && pos_ < end_) {
            buffer_.resize(std::min<std::uint64_t>(end_ - pos_, kPiece));
            file_.readAt(pos_, buffer_);
            pos_ += buffer_.size();
            used = 0;
        }
        return std::span(buffer_).subspan(used);
    }
    // pos_ is already behind the whole buffered piece, so the unread part is taken off: a piece of
    // 500 from offset 1000 with 200 used gives 1500 - 300 = 1200.
    std::uint64_t position() const { return pos_ - (buffer_.size() - used); }

    // The owner adds what its decoder consumed of the span from rest(), and must do so before
    // calling rest() again.
    std::size_t used = 0; // of the piece in the buffer

private:
    InFile& file_;
    std::uint64_t pos_, end_;
    std::vector<std::uint8_t> buffer_;
};

class LzmaDecoder {
public:
    // Sets up a raw decoder, as the data has only the five property bytes and no container header.
    // Without a known size the stream can end only by its own mark; with one, the extended filter
    // also ends it at that size.
    LzmaDecoder(std::span<const std::uint8_t> properties, std::uint64_t knownSize = UINT64_MAX) {
        std::array<lzma_filter, 2> filters{{{LZMA_FILTER_LZMA1, nullptr}, {LZMA_VLI_UNKNOWN, nullptr}}};
        if (lzma_properties_decode(&filters[0], nullptr, properties.data(), kPropertiesSize) == LZMA_OK) {
            if (knownSize != UINT64_MAX) {
                auto& options = *static_cast<lzma_options_lzma*>(filters[0].options);
                lzma_set_ext_size(options, knownSize);
                // Clears the permission for an end mark, so the data has to close exactly at the
                // known size.
                options.ext_flags = 0;
                filters[0].id = LZMA_FILTER_LZMA1EXT;
            }
            ready_ = lzma_raw_decoder(&stream_, filters.data()) == LZMA_OK;
        }
        // The properties call allocated the options and the decoder no longer needs them. After a
        // failure this is null, which free accepts.
        std::free(filters[0].options);
        if (!ready_) {
            // The destructor does not run for an object whose constructor throws, so the stream
            // has to be ended here.
            lzma_end(&stream_);
            throw Error(ErrorKind::Corrupt, "unsupported LZMA properties");
        }
    }
    ~LzmaDecoder() { lzma_end(&stream_); }
    LzmaDecoder(const LzmaDecoder&) = delete;
    LzmaDecoder& operator=(const LzmaDecoder&) = delete;

    struct Step {
        std::size_t used, written;
    };
    Step decode(std::span<const std::uint8_t> in, std::span<std::uint8_t> out) {
        stream_.next_in = in.data();
        stream_.avail_in = in.size();
        stream_.next_out = out.data();
        stream_.avail_out = out.size();
        const lzma_ret state = lzma_code(&stream_, LZMA_RUN);
        // LZMA_BUF_ERROR only says that no progress was possible. It passes as a step of 0 bytes,
        // and the callers decide whether that is the end.
        if (state != LZMA_OK && state != LZMA_STREAM_END && state != LZMA_BUF_ERROR)
            throw Error(ErrorKind::Corrupt, "LZMA data error (corrupt installer)");
        ended = state == LZMA_STREAM_END;
        return {in.size() - stream_.avail_in, out.size() - stream_.avail_out};
    }

    bool ended = false; // by its own mark, or at the known size

private:
    lzma_stream stream_ = LZMA_STREAM_INIT;
    bool ready_ = false;
};

std::array<std::uint8_t, kPropertiesSize> propertiesAt(InFile& file, std::uint64_t start, std::uint64_t end) {
    if (end - start < kPropertiesSize) throw Error(ErrorKind::Corrupt, "LZMA block too short");
    std::array<std::uint8_t, kPropertiesSize> properties;
    file.readAt(start, properties);
    return properties;
}

class LzmaStream : public Stream {
public:
    LzmaStream(InFile& file, std::uint64_t start, std::uint64_t end)
        : decoder_(propertiesAt(file, start, end)), input_(file, start + kPropertiesSize, end) {}
    std::size_t read(std::span<std::uint8_t> to) override {
        std::size_t done = 0;
        while (done < to.size() && !finished_) {
            const auto in = input_.rest();
            const auto [used, written] = decoder_.decode(in, to.subspan(done));
            input_.used += used;
            done += written;
            // Data without an end mark is over when there is no input left and the decoder gives
            // nothing more. Empty input alone is not enough, as output may still be held back. A
            // stream cut short therefore shows up as a short read, not as an exception.
            finished_ = decoder_.ended || (in.empty() && written == 0);
        }
        return done;
    }
    std::uint64_t inputPos() const override { return input_.position(); }

private:
    LzmaDecoder decoder_;
    Input input_;
    bool finished_ = false;
};

class InflateStream : public Stream { // of deflated data without a header
public:
    InflateStream(InFile& file, std::uint64_t start, std::uint64_t end) : input_(file, start, end) {
        // Negative window bits tell zlib to expect raw deflate data, without header or checksum.
        if (inflateInit2(&stream_, -MAX_WBITS) != Z_OK) throw Error(ErrorKind::Io, "zlib init failed");
    }
    ~InflateStream() override { inflateEnd(&stream_); }
    // zlib's inner state points back to its z_stream, so a copied or moved one would not work.
    InflateStream(const InflateStream&) = delete;
    InflateStream& operator=(const InflateStream&) = delete;

    std::size_t read(std::span<std::uint8_t> to) override {
        std::size_t done = 0;
        while (done < to.size() && !finished_) {
            const auto in = input_.rest(); // may be empty while the decoder still holds output
            // The cap keeps the length within zlib's 32-bit counter; the loop serves larger
            // requests in several rounds.
            const auto out = to.subspan(done, std::min<std::size_t>(to.size() - done, 0x40000000));
            stream_.next_in = const_cast<Bytef*>(in.data());
            stream_.avail_in = static_cast<uInt>(in.size());
            stream_.next_out = out.data();
            stream_.avail_out = static_cast<uInt>(out.size());
            const int state = inflate(&stream_, Z_NO_FLUSH);
            if (state != Z_OK && state != Z_STREAM_END && state != Z_BUF_ERROR)
                throw Error(ErrorKind::Corrupt, "deflate data error (corrupt installer)");
            const std::size_t written = out.size() - stream_.avail_out;
            input_.used += in.size() - stream_.avail_in;
            done += written;
            finished_ = state == Z_STREAM_END || (in.empty() && written == 0);
        }
        return done;
    }
    std::uint64_t inputPos() const override { return input_.position(); }

private:
    z_stream stream_{};
    Input input_;
    bool finished_ = false;
};

// --- One stream cut into pieces that are packed one by one -------------------------------------------------

// Does the chunk end as it should after that many bytes?
bool endsAt(const std::vector<std::uint8_t>& packed, std::size_t size) {
    // The spare byte makes sure that a full buffer is not what stops the decoder before it can
    // report the end.
    std::vector<std::uint8_t> out(size + 1);
    LzmaDecoder decoder(packed, size);
    // A data error just means that this size does not fit: `ended` is then still false.
    try {
        decoder.decode(std::span(packed).subspan(kPropertiesSize), out);
    } catch (const Error&) {
    }
    return decoder.ended;
}

// Where a chunk without a mark at its end is over. Only a second look tells a whole one from one cut short,
// and the bits that close it often pass for some more zeros: of all sizes that fit the roundest is right,
// since chunks are cut at round sizes. The last one has any size, but nobody reads what it has too many.
std::size_t sizeWithoutMark(const std::vector<std::uint8_t>& packed, std::size_t most, bool last) {
    std::size_t best = most;
    // Tries the size as decoded and then one byte less, which the second test leaves in `best`.
    // The check for 0 keeps the decrement from wrapping.
    if (!endsAt(packed, best) && (best == 0 || !endsAt(packed, --best)))
        throw Error(ErrorKind::Truncated, "LZMA chunk truncated");
    while (!last && best > 0) {
        // Clears the lowest set bit. From 0x8003 the candidates are 0x8002, then 0x8000, then 0,
        // which ends the search. Every probe decodes the chunk anew, and the first size that does
        // not fit stops it.
        const std::size_t rounder = best & (best - 1);
        if (rounder == 0 || !endsAt(packed, rounder)) break;
        best = rounder;
    }
    return best;
}

// Each chunk brings its own properties and gets its own decoder, so calls share no state and can
// run side by side.
std::vector<std::uint8_t> decodeChunk(const std::vector<std::uint8_t>& packed, bool last) {
    if (packed.size() < kPropertiesSize) throw Error(ErrorKind::Corrupt, "LZMA chunk too short");
    LzmaDecoder decoder(packed);
    std::vector<std::uint8_t> out(std::max<std::size_t>(2 * packed.size(), 2 * kPiece));
    std::size_t in = kPropertiesSize, written = 0;
    for (;;) {
        if (written == out.size()) {
            if (out.size() >= kLargestChunk)
                throw Error(ErrorKind::Corrupt, "LZMA data error (corrupt installer)");
            out.resize(out.size() * 2);
        }
        const auto step = decoder.decode(std::span(packed).subspan(in), std::span(out).subspan(written));
        in += step.used;
        written += step.written;
        if (decoder.ended) break;
        // All input is used and there is room left, so the decoder has given all it can. Had the
        // output been full, more could be waiting, and the loop would grow the buffer and go on.
        if (in == packed.size() && written < out.size()) {
            written = sizeWithoutMark(packed, written, last);
            break;
        }
        // Without progress despite free room the loop would never end.
        if (step.used == 0 && step.written == 0 && written < out.size())
            throw Error(ErrorKind::Corrupt, "LZMA decoder stalled");
    }
    out.resize(written);
    return out;
}

class ChunkedStream : public Stream {
public:
    // Walks the whole table before anything is decoded: 8 skipped bytes, then a 3-byte size before
    // each chunk, until a size of 0. With start 100 and a first size of 50, the chunk lies at 111
    // and the next size at 161.
    ChunkedStream(InFile& file, std::uint64_t start, std::uint64_t end, std::size_t readAhead)
        : file_(file), readAhead_(readAhead) {
        const auto past = [](const char* what) {
            return Error(ErrorKind::Truncated, std::string(what) + " runs past the archive end");
        };
        if (end < start + 11) throw past("chunk table");
        for (end_ = start + 8;;) {
            std::array<std::uint8_t, 3> b;
            file_.readAt(end_, b);
            const std::uint32_t size = b[0] | b[1] << 8 | b[2] << 16;
            if (size == 0) break;
            if (end_ + 3 + size > end) throw past("chunk");
            chunks_.push_back({end_ + 3, size});
            // The next round reads another size field, so its three bytes have to fit as well.
            if (end_ + 3 + size + 3 > end) throw past("chunk table");
            end_ += 3 + size;
        }
    }
    ~ChunkedStream() override {
        // Lets running tasks finish. wait() does not rethrow, so errors in chunks that nobody read
        // are dropped.
        for (; !pending_.empty(); pending_.pop()) pending_.front().wait();
    }
    ChunkedStream(const ChunkedStream&) = delete;
    ChunkedStream& operator=(const ChunkedStream&) = delete;

    std::size_t read(std::span<std::uint8_t> to) override {
        std::size_t done = 0;
        while (done < to.size()) {
            if (pos_ == current_.size()) {
                fill();
                if (pending_.empty()) break;
                auto next = std::move(pending_.front());
                pending_.pop();
                // Blocks until the chunk is decoded and rethrows its error on the reader's thread.
                current_ = next.get();
                pos_ = 0;
                taken_++;
                // Fills the slot just freed, so the tasks keep working while the caller uses this
                // chunk.
                fill();
            }
            const std::size_t count = std::min(current_.size() - pos_, to.size() - done);
            std::copy_n(current_.begin() + static_cast<std::ptrdiff_t>(pos_), count,
                        to.begin() + static_cast<std::ptrdiff_t>(done));
            pos_ += count;
            done += count;
        }
        return done;
    }
    std::uint64_t inputPos() const override {
        // Counts chunks taken over by the reader, not those read ahead, so the position moves a
        // chunk at a time and ends at the closing size field.
        return taken_ < chunks_.size() ? chunks_[taken_].offset : end_;
    }

private:
    struct Chunk {
        std::uint64_t offset;
        std::uint32_t size;
    };

    void fill() {
        for (; pending_.size() < readAhead_ && next_ < chunks_.size(); next_++) {
            std::vector<std::uint8_t> packed(chunks_[next_].size);
            // Only the caller's thread touches the file; a task gets its own copy of the packed
            // bytes.
            file_.readAt(chunks_[next_].offset, packed);
            // Without the async policy the library could put the decoding off until get(), and
            // nothing would run in parallel.
            pending_.push(std::async(std::launch::async,
                                     [bytes = std::move(packed), last = next_ + 1 == chunks_.size()] {
                                         return decodeChunk(bytes, last);
                                     }));
        }
    }

    InFile& file_;
    std::size_t readAhead_;
    std::vector<Chunk> chunks_;
    std::uint64_t end_ = 0;
    std::size_t next_ = 0, taken_ = 0, pos_ = 0; // pos_ in current_
    std::queue<std::future<std::vector<std::uint8_t>>> pending_;
    std::vector<std::uint8_t> current_;
};

} // namespace

std::unique_ptr<Stream> makeBlockStream(InFile& file, Compression compression, std::uint64_t start,
                                        std::uint64_t end) {
    switch (compression) {
    case Compression::Stored: return std::make_unique<StoredStream>(file, start, end);
    case Compression::Lzma: return std::make_unique<LzmaStream>(file, start, end);
    case Compression::Deflate: return std::make_unique<InflateStream>(file, start, end);
    case Compression::Bzip2:
        throw Error(ErrorKind::Unsupported, "BZIP2-compressed installers are not supported");
    }
    throw Error(ErrorKind::Unsupported, "unknown compression");
}

std::unique_ptr<Stream> makeSolidStream(InFile& file, const Archive& archive, std::int32_t threads) {
    if (archive.layout != Layout::Chunked64)
        return makeBlockStream(file, archive.compression, archive.dataStart, archive.dataEnd);
    // Must be at least 1: with 0 nothing would ever be queued and the stream would look empty.
    // hardware_concurrency may return 0 when the count is unknown.
    const std::size_t ahead =
        threads > 0 ? static_cast<std::size_t>(threads) : std::max(1u, std::thread::hardware_concurrency());
    return std::make_unique<ChunkedStream>(file, archive.dataStart, archive.dataEnd, ahead);
}

} // namespace vyr::formats::nsis
