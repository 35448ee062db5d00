// Whoever looks at the clock may be held up right after that, as on a machine with more to do than cores: once in 5,000 times, for 20 ms. "held" in
// stage.sh has this beside a program. It carries it compiled for the usual processor, by:
//   cc -Os -shared -fPIC -nostdlib -fno-asynchronous-unwind-tables -Wl,-z,noseparate-code,-z,norelro,--build-id=none -s held.c -o held.so
#include <sys/syscall.h>
#include <unistd.h>

int clock_gettime(int clock, void *time) {
    static unsigned looks;
    int answer = syscall(SYS_clock_gettime, clock, time);
    if ((looks = looks * 1664525 + 1013904223) < 0xFFFFFFFF / 5000) usleep(20000);
    return answer;
}
