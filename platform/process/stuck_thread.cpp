#include "platform/process/stuck_thread.h"

#include <cinttypes>
#include <cstdio>
#include <fstream>
#include <poll.h>
#include <string>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <unistd.h>

namespace {

// The number of the system call in which the thread waits, and its arguments; "running" when it does not.
std::string stateOf(pid_t thread) {
    std::ifstream file("/proc/self/task/" + std::to_string(thread) + "/syscall");
    std::string state;
    std::getline(file, state);
    return state;
}

// The thread may go on meanwhile and leave its memory, so the kernel reads it.
int onlyFileOf(uintptr_t list) {
    pollfd first = {.fd = -1, .events = 0, .revents = 0};
    const iovec here = {&first, sizeof first}, there = {reinterpret_cast<void*>(list), sizeof first};
    return process_vm_readv(getpid(), &here, 1, &there, 1, 0) == sizeof first ? first.fd : -1;
}

int waitedFor(const std::string& state) {
    long call = -1;
    uintptr_t first = 0, second = 0;
    if (std::sscanf(state.c_str(), "%ld %" SCNxPTR " %" SCNxPTR, &call, &first, &second) != 3)
        return -1;
    switch (call) {
    case SYS_read:
    case SYS_write:
    case SYS_recvfrom:
    case SYS_recvmsg:
    case SYS_sendto:
    case SYS_sendmsg:
    case SYS_connect:
        return int(first);
#ifdef SYS_poll
    case SYS_poll:
#endif
    case SYS_ppoll:
        return second == 1 ? onlyFileOf(first) : -1;
    default:
        return -1;
    }
}

} // namespace

bool cvCutConnectionOf(pid_t thread) {
    const std::string state = stateOf(thread);
    const int kept = dup(waitedFor(state)); // or its number might mean another file by now
    if (kept < 0)
        return false;
    const bool isCut = stateOf(thread) == state && shutdown(kept, SHUT_RDWR) == 0;
    close(kept);
    return isCut;
}
