// Writing an installer's files. Data that several files share is unpacked once.
#include "formats/archives/nsis.h"
#include "formats/archives/nsis_streams.h"
#include "formats/archives/target_path.h"
#include "formats/archives/zip.h"
#include "formats/text/text_tools.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <map>
#include <memory>
#include <span>
#include <system_error>

namespace vyr::formats::nsis {

namespace fs = std::filesystem;

namespace {

// Files are grouped by the offset of their data, and each group is one job. runJobs opens the
// installer and picks the reader for its layout, copyJob moves a job's data in pieces, and a
// Receiver takes them: a Writer puts them on disk for extract, a Collector keeps them in memory
// for readFile. A Receiver sees begin, then data, then end for one job after another, and a false
// from it stops the run. Failures travel as exceptions, which extract turns into its result and
// readFile lets through.
constexpr std::size_t kPiece = 0x100000, kSkipPiece = 0x10000;
constexpr std::uint64_t kReportEvery = 0x400000;
constexpr std::uint32_t kPackedBlock = 0x80000000;
constexpr std::uint64_t kUnchecked = 512; // bytes at the installer's start, which signing it may change

using Jobs = std::map<std::uint64_t, std::vector<const File*>>; // by data offset

// What becomes of the data. Each function may stop the run with false.
struct Receiver {
    virtual ~Receiver() = default;
    virtual bool begin(const std::vector<const File*>& /*files*/) { return true; }
    // The bytes hold only during the call, as copyJob reuses its buffer.
    virtual bool data(std::span<const std::uint8_t> bytes) = 0;
    virtual bool end() { return true; }

    std::uint64_t inputPos = 0; // of the stream, after its latest read
};

// Copies a file's data: `size` bytes, or all there is when the size is not known.
bool copyJob(Stream& stream, const std::vector<const File*>& files, const std::uint64_t* size,
             std::uint64_t largest, Receiver& receiver) {
    if (!receiver.begin(files)) return false;
    std::vector<std::uint8_t> buffer(size ? std::min<std::uint64_t>(*size, kPiece) : kPiece);
    for (std::uint64_t done = 0; !size || done < *size;) {
        const auto piece =
            std::span(buffer).first(size ? std::min<std::uint64_t>(*size - done, kPiece) : kPiece);
        const std::size_t count = stream.read(piece);
        receiver.inputPos = stream.inputPos();
        done += count;
        // With a known size each piece must come full: 2.5 MiB is read as 1, 1 and 0.5 MiB, and a
        // short read means damage. Without one, a short read is the normal end and leaves the loop
        // below.
        if (size && count < piece.size())
            throw Error(ErrorKind::Truncated, "data stream ended early (truncated or corrupt installer)");
        // This comes before the receiver gets the piece, so nothing beyond the limit is written.
        if (done > largest) throw Error(ErrorKind::Corrupt, "implausible file size");
        if (count > 0 && !receiver.data(piece.first(count))) return false;
        if (count < piece.size()) break;
    }
    return receiver.end();
}

bool runBlocks(InFile& file, const Archive& archive, const Jobs& jobs, Receiver& receiver) {
    for (const auto& [offset, files] : jobs) {
        const auto past = [] { return Error(ErrorKind::Truncated, "file data runs past the archive end"); };
        // The offset comes from the script and may use all 64 bits. Testing it alone first keeps
        // the sum below from wrapping round to a small number that would pass.
        if (offset > archive.dataEnd) throw past();
        const std::uint64_t start = archive.fileDataStart + offset;
        if (start + 4 > archive.dataEnd) throw past();
        const std::uint32_t word = file.u32At(start);
        const std::uint64_t size = word & ~kPackedBlock;
        if (size > archive.dataEnd - start - 4) throw past();
        const bool packed = word & kPackedBlock;
        const auto stream = makeBlockStream(file, packed ? archive.compression : Compression::Stored,
                                            start + 4, start + 4 + size);
        // The word gives the block's length in the installer, which is the file's size only when
        // the block is stored. A packed one is read to its end, with 64 times dataEnd as the
        // limit.
        if (!copyJob(*stream, files, packed ? nullptr : &size, archive.dataEnd * 64, receiver)) return false;
    }
    return true;
}

bool runSolid(InFile& file, const Archive& archive, const Jobs& jobs, std::int32_t threads,
              Receiver& receiver) {
    const auto stream = makeSolidStream(file, archive, threads);
    auto skip = [&, buffer = std::vector<std::uint8_t>(kSkipPiece)](std::uint64_t count) mutable {
        for (std::uint64_t now; count > 0; count -= now) {
            now = std::min<std::uint64_t>(count, kSkipPiece);
            readExactly(*stream, std::span(buffer).first(now));
        }
    };
    const std::size_t prefix = archive.layout == Layout::Chunked64 ? 8 : 4;
    // Offsets count from the end of the header: with 1000 bytes of header and a prefix of 4,
    // offset 0 is byte 1004 of the stream.
    skip(prefix + archive.headerSize);
    std::uint64_t pos = 0;
    for (const auto& [offset, files] : jobs) {
        // The stream only runs forward, and the map hands out the jobs by rising offset. 100 bytes
        // at offset 0 end at 4 + 100 = 104, so a next job at 50 lies behind; its offset - pos
        // would wrap to a huge skip.
        if (offset < pos) throw Error(ErrorKind::Corrupt, "overlapping file data");
        skip(offset - pos);
        std::array<std::uint8_t, 8> bytes{};
        readExactly(*stream, std::span(bytes).first(prefix));
        // The top bit is not part of a 4-byte size. 10 27 00 80 becomes 10 27 00 00, and read from
        // the highest byte down that is 0x2710 = 10000.
        if (prefix == 4) bytes[3] &= 0x7f;
        std::uint64_t size = 0;
        for (std::size_t i = 8; i-- > 0;) size = size << 8 | bytes[i];
        if (size > archive.dataEnd * 64) throw Error(ErrorKind::Corrupt, "implausible file size");
        if (!copyJob(*stream, files, &size, size, receiver)) return false;
        pos = offset + prefix + size;
    }
    return true;
}

// False when the receiver stopped it.
bool runJobs(const Archive& archive, const Jobs& jobs, std::int32_t threads, Receiver& receiver) {
    InFile file(archive.path);
    return archive.layout == Layout::NonSolid ? runBlocks(file, archive, jobs, receiver)
                                              : runSolid(file, archive, jobs, threads, receiver);
}

void ensureFolder(const fs::path& folder) {
    // Whether the folder is there afterwards decides, not the error code, so one that something
    // else made in the meantime will do. The code only supplies the message.
    std::error_code failed, ignored;
    fs::create_directories(folder, failed);
    if (!fs::is_directory(folder, ignored))
        throw Error(ErrorKind::Io, "cannot create " + folder.string() + ": " + failed.message());
}

// It serves one extraction and keeps references to the arguments of extract, so it must not
// outlast that call. output_ and unfinished_ belong to the job at hand.
class Writer : public Receiver {
public:
    Writer(const Archive& archive, const ExtractOptions& options, std::string root, ExtractResult& result,
           const std::function<bool(const Progress&)>& report)
        : archive_(archive), options_(options), target_(std::move(root)), result_(result), report_(report) {
        inputPos = archive.dataStart;
        progress.bytesTotal = archive.dataEnd - archive.dataStart;
    }
    ~Writer() override {
        std::error_code ignored;
        // The name is empty before the first job and after each rename, so this removes only what
        // a cancelled or failed job left.
        if (!unfinished_.empty()) fs::remove(unfinished_, ignored);
    }

    bool begin(const std::vector<const File*>& files) override {
        paths_.clear();
        for (const File* file : files) {
            paths_.push_back(target_.of(
                std::string_view(file->path).substr(options_.stripPrefix ? options_.prefix.size() : 0)));
            ensureFolder(fs::path(paths_.back()).parent_path());
        }
        unfinished_ = paths_.front() + ".part"; // a film from before stays until the new one is whole
        output_.reset(std::fopen(unfinished_.c_str(), "wb"));
        if (!output_) throw Error(ErrorKind::Io, "cannot write " + paths_.front());
        progress.currentFile = files.front()->path;
        return report();
    }
    bool data(std::span<const std::uint8_t> bytes) override {
        if (std::fwrite(bytes.data(), 1, bytes.size(), output_.get()) != bytes.size()) failed();
        progress.bytesWritten += bytes.size();
        // Data that several files share counts once here, while the number of files includes every
        // copy.
        result_.bytes += bytes.size();
        sinceReport_ += bytes.size();
        if (sinceReport_ < kReportEvery) return true;
        sinceReport_ = 0;
        return report();
    }
    bool end() override {
        // release gives up the pointer first, so output_ cannot close the file a second time when
        // fclose fails. Closing comes before the rename, which needs the complete data.
        if (std::fclose(output_.release()) != 0) failed(); // a full disk often shows only now
        std::error_code error;
        fs::rename(unfinished_, paths_.front(), error);
        if (error) throw Error(ErrorKind::Io, "cannot write " + paths_.front() + ": " + error.message());
        unfinished_.clear();
        // The copies are taken from the renamed file, so a failure here leaves that first one in
        // place.
        for (const std::string& path : std::span(paths_).subspan(1)) {
            fs::copy_file(paths_.front(), path, fs::copy_options::overwrite_existing, error);
            if (error) throw Error(ErrorKind::Io, "cannot write " + path + ": " + error.message());
        }
        progress.filesDone += paths_.size();
        result_.files = progress.filesDone;
        return report();
    }

    // Compares the checksum that closes the installer. False when that was cancelled.
    bool check() {
        if (!archive_.hasChecksum) return true;
        InFile file(archive_.path);
        std::vector<std::uint8_t> piece;
        uLong sum = 0;
        for (std::uint64_t at = kUnchecked; at < archive_.dataEnd; at += piece.size()) {
            piece.resize(std::min<std::uint64_t>(archive_.dataEnd - at, kReportEvery));
            file.readAt(at, piece);
            // crc32 carries on from the sum it is given, so pieces of 4 MiB give the same value as
            // one pass over everything from byte 512 to dataEnd.
            sum = crc32(sum, piece.data(), static_cast<uInt>(piece.size()));
            if (!report()) return false;
        }
        if (sum == file.u32At(archive_.dataEnd)) return true;
        // Whether installers in this layout count alike is not known; their chunks show damage by themselves.
        if (archive_.layout != Layout::Chunked64)
            throw Error(ErrorKind::Corrupt, "wrong checksum (damaged installer)");
        result_.checksumDiffers = true;
        return true;
    }

    Progress progress;

private:
    [[noreturn]] void failed() const {
        throw Error(ErrorKind::Io, "write error (disk full?) on " + progress.currentFile);
    }
    bool report() {
        progress.bytesDone = inputPos > archive_.dataStart ? inputPos - archive_.dataStart : 0;
        return !report_ || report_(progress);
    }

    const Archive& archive_;
    const ExtractOptions& options_;
    TargetPaths target_;
    ExtractResult& result_;
    const std::function<bool(const Progress&)>& report_;
    std::vector<std::string> paths_; // of the files that share the data; the first is written, then copied
    std::string unfinished_;
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> output_{nullptr, std::fclose};
    std::uint64_t sinceReport_ = 0;
};

} // namespace

ExtractResult extract(const Archive& archive, const std::string& target, const ExtractOptions& options,
                      const std::function<bool(const Progress&)>& progress) {
    ExtractResult result;
    try {
        Jobs jobs;
        std::uint64_t count = 0;
        for (const File& file : archive.files) {
            if (!startsWithNoCase(file.path, options.prefix) || (options.filter && !options.filter(file)))
                continue;
            const std::string_view written =
                std::string_view(file.path).substr(options.stripPrefix ? options.prefix.size() : 0);
            // Both forms must come back unchanged, because cutting the prefix can expose a
            // beginning that was harmless inside the full path.
            if (file.path.empty() || zip::safeRelativePath(file.path) != file.path || written.empty() ||
                zip::safeRelativePath(written) != written)
                throw Error(ErrorKind::Corrupt, "unsafe path in installer: " + file.path);
            // The jobs point into archive.files, which must not change until the run is over.
            jobs[file.dataOffset].push_back(&file);
            count++;
        }
        if (count == 0) throw Error(ErrorKind::Unsupported, "no files to extract");
        ensureFolder(target);
        std::string root = fs::absolute(target).lexically_normal().string();
        while (root.size() > 1 && root.ends_with('/')) root.pop_back();
        Writer writer(archive, options, std::move(root), result, progress);
        writer.progress.filesTotal = count;
        // The checksum goes first, so a mismatch that throws does so before any file is written.
        // Both calls return false only when the progress function asked to stop, since failures
        // throw; that is why not ok means cancelled in the next line.
        result.ok = writer.check() && runJobs(archive, jobs, options.threads, writer);
        result.cancelled = !result.ok;
        if (result.cancelled) result.error = "cancelled";
    } catch (const Error& error) {
        result.error = error.what();
        result.kind = error.kind;
    } catch (const std::exception& error) {
        result.error = error.what();
        result.kind = ErrorKind::Io;
    }
    return result;
}

// In a solid layout everything before the file is unpacked and dropped first, so reading many
// files one by one repeats that work. The installer's checksum is not compared here.
std::vector<std::uint8_t> readFile(const Archive& archive, const File& file) {
    struct Collector : Receiver {
        bool data(std::span<const std::uint8_t> piece) override {
            bytes.insert(bytes.end(), piece.begin(), piece.end());
            return true;
        }
        std::vector<std::uint8_t> bytes;
    } collector;
    runJobs(archive, {{file.dataOffset, {&file}}}, 0, collector);
    return std::move(collector.bytes);
}

} // namespace vyr::formats::nsis
