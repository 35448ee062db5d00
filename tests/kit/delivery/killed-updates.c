// Loaded into the game by killed-updates: ends it right before its n-th change of a file of its patches. Half of a write still happens.
#define _GNU_SOURCE
#include <dlfcn.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/types.h>
#include <unistd.h>

static int done;

static int is_watched(const char *path) { return path && (strstr(path, "/data/patch") || strstr(path, "/private/tq5-")); }

static int is_last(const char *what, const char *path) {
    if (!is_watched(path)) return 0;
    int number = __atomic_add_fetch(&done, 1, __ATOMIC_SEQ_CST);
    const char *log = getenv("WRITES_LOG"), *at = getenv("DIE_AT_WRITE");
    if (log) { FILE *to = fopen(log, "a"); if (to) { fprintf(to, "%d %s %s\n", number, what, path); fclose(to); } }
    return at && atoi(at) == number;
}

static void die(void) { kill(getpid(), SIGKILL); for (;;) pause(); }

static const char *path_of(int file, char *path) {
    char link[40];
    snprintf(link, sizeof link, "/proc/self/fd/%d", file);
    ssize_t length = readlink(link, path, 4095);
    path[length < 0 ? 0 : length] = 0;
    return path;
}

#define REAL(name) ((typeof(&name))dlsym(RTLD_NEXT, #name))

int rename(const char *from, const char *to) { if (is_last("rename", to)) die(); return REAL(rename)(from, to); }
int unlink(const char *path) { if (is_last("unlink", path)) die(); return REAL(unlink)(path); }
int ftruncate64(int file, off64_t length) { char path[4096]; if (is_last("truncate", path_of(file, path))) die(); return REAL(ftruncate64)(file, length); }
int ftruncate(int file, off_t length) { char path[4096]; if (is_last("truncate", path_of(file, path))) die(); return REAL(ftruncate)(file, length); }
ssize_t pwrite64(int file, const void *bytes, size_t count, off64_t offset) {
    char path[4096];
    if (is_last("write", path_of(file, path))) { REAL(pwrite64)(file, bytes, count / 2, offset); die(); }
    return REAL(pwrite64)(file, bytes, count, offset);
}
ssize_t pwrite(int file, const void *bytes, size_t count, off_t offset) {
    char path[4096];
    if (is_last("write", path_of(file, path))) { REAL(pwrite)(file, bytes, count / 2, offset); die(); }
    return REAL(pwrite)(file, bytes, count, offset);
}
