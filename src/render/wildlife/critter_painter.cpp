/*
 * Poses an animal, rasterises it as a body or a shadow and copies the result into a picture that
 * owns its pixels. The same drawing code serves paint(), which runs in the caller's thread, and
 * the helper, which takes the jobs queued by ask() and leaves pictures for take(). The lock covers
 * the queue, the finished list and the stop flag but not the drawing, so the caller need not wait
 * for that. ask(), take() and the destructor look at the thread without the lock and so belong to
 * one thread.
 */
#include "render/wildlife/critter_painter.h"

#include <utility>

namespace vyr::render {

namespace {

bool draw(const CritterPose& pose, int maxSize, WildMesh& mesh, WildRaster& raster, CritterPicture& picture) {
    const Wildlife::Critter& c = pose.critter;
    mesh.clear();
    Wildlife::pose(c, mesh, pose.detail);
    WildRaster::Sprite sprite;
    bool drawn = false;
    if (pose.isShadow) {
        const bool hawk = c.kind == Wildlife::Kind::Hawk;
        drawn = raster.shadow(mesh, pose.view, -1e9f, pose.fracX, pose.fracY, hawk ? 0.27f : 0.24f,
                              hawk ? 0.8f : 0.45f, sprite, maxSize);
    } else {
        WildView view = pose.view;
        if (Wildlife::flies(c)) {
            view.shadowStrength = 0;
            view.groundClip = false;
        }
        drawn = raster.body(mesh, view, pose.fracX, pose.fracY, sprite, maxSize);
    }
    if (!drawn) return false;
    picture.seed = c.seed;
    picture.isShadow = pose.isShadow;
    picture.time = pose.time;
    picture.zoom = pose.view.scale;
    picture.fracX = pose.fracX;
    picture.fracY = pose.fracY;
    picture.width = sprite.width;
    picture.height = sprite.height;
    picture.originX = sprite.originX;
    picture.originY = sprite.originY;
    picture.pixels.assign(sprite.pixels,
                          sprite.pixels + static_cast<std::ptrdiff_t>(4) * sprite.width * sprite.height);
    return true;
}

} // namespace

CritterPainter::~CritterPainter() {
    if (!thread_.joinable()) return;
    {
        const std::lock_guard lock(mutex_);
        stop_ = true;
    }
    wake_.notify_one();
    thread_.join();
}

bool CritterPainter::paint(const CritterPose& pose, int maxSize, CritterPicture& picture) {
    return draw(pose, maxSize, mesh_, raster_, picture);
}

void CritterPainter::ask(const CritterPose& pose, int maxSize) {
    if (!thread_.joinable()) thread_ = std::thread([this] { work(); });
    {
        const std::lock_guard lock(mutex_);
        jobs_.push_back({pose, maxSize});
    }
    wake_.notify_one();
}

std::vector<CritterPicture> CritterPainter::take() {
    if (!thread_.joinable()) return {};
    const std::lock_guard lock(mutex_);
    return std::exchange(finished_, {});
}

void CritterPainter::work() {
    // The helper has its own raster and mesh, as paint() may be using the members at the same
    // moment.
    WildRaster raster;
    WildMesh mesh;
    std::unique_lock lock(mutex_);
    while (true) {
        wake_.wait(lock, [&] { return stop_ || !jobs_.empty(); });
        // Tested before the queue is taken, so jobs not yet begun are dropped at the end.
        if (stop_) return;
        const std::vector<Job> jobs = std::exchange(jobs_, {});
        lock.unlock();
        std::vector<CritterPicture> pictures;
        for (const Job& job : jobs) {
            CritterPicture picture;
            // A job that draws nothing leaves no picture, so take() can give fewer than were asked
            // for.
            if (draw(job.pose, job.maxSize, mesh, raster, picture)) pictures.push_back(std::move(picture));
        }
        lock.lock();
        for (CritterPicture& picture : pictures) finished_.push_back(std::move(picture));
    }
}

} // namespace vyr::render
