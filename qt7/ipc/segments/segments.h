// Shared memory and the semaphores that guard it.
#pragma once
#include <cstddef>
#include <cstdint>

namespace qt7 {

// Ids and results below 0 are failures; errno says why.
int MakeShm(std::size_t size, int32_t key);  // takes a segment that exists as it is
int GetShm(std::size_t size, int32_t key);
void* ShmAttach(int segment);  // null when it can't be attached
int ShmDetach(const void* address);
int RemoveShm(int segment);
std::size_t segment_size(int segment);  // 0 when there is none

int MakeSem(int32_t key, int count);  // all free; -2 for more than 25
int LockMem(int set, int number);     // a process that dies gives back what it holds
int UnlockMem(int set, int number);
int RemoveSem(int set);

// Holds semaphore 0 of a set; without a set there is nobody to keep out.
class SegmentLock {
 public:
  static constexpr int kNoSet = -1;
  explicit SegmentLock(int set) : set_(set), held_(set == kNoSet || LockMem(set, 0) == 0) {}
  ~SegmentLock() { release(); }
  SegmentLock(const SegmentLock&) = delete;
  SegmentLock& operator=(const SegmentLock&) = delete;
  bool held() const { return held_; }
  bool release() {
    const bool released = held_ && (set_ == kNoSet || UnlockMem(set_, 0) == 0);
    held_ = false;
    return released;
  }

 private:
  int set_;
  bool held_;
};

// A record that lies in a segment of the instance once the program has attached, before that in the
// program itself. Its first word is the id of the semaphore set that guards it.
template <typename Area>
class InstanceArea {
 public:
  Area* get() const { return in_use_; }
  Area* operator->() const { return in_use_; }
  int set() const { return in_use_ == &own_ ? SegmentLock::kNoSet : in_use_->semaphore; }

  // The result of work done under the lock, lock_error when that can't be had or given back.
  template <typename Work>
  int locked(int lock_error, Work work) {
    SegmentLock lock(set());
    if (!lock.held()) return lock_error;
    const int result = work(*in_use_);
    return lock.release() ? result : lock_error;
  }

  void use(Area* area) {  // null: back to the program's own
    own_ = Area{};
    in_use_ = area ? area : &own_;
  }
  bool attach(int segment) {
    if (segment_size(segment) < sizeof(Area)) return false;
    void* address = ShmAttach(segment);
    if (!address) return false;
    detach();
    attached_ = static_cast<Area*>(address);
    segment_ = segment;
    use(attached_);
    return true;
  }
  void detach() {
    if (!attached_) return;
    if (in_use_ == attached_) use(nullptr);
    ShmDetach(attached_);
    attached_ = nullptr;
  }
  // For the creator: removes the attached segment and its semaphores. Processes that have it
  // attached keep it until they let it go.
  int remove() {
    if (!attached_) return 0;
    const int set = attached_->semaphore;
    detach();
    const int segment_result = RemoveShm(segment_);
    const int set_result = RemoveSem(set);
    return segment_result ? segment_result : set_result;
  }

 private:
  Area own_{};
  Area* in_use_ = &own_;
  Area* attached_ = nullptr;
  int segment_ = -1;
};

}  // namespace qt7
