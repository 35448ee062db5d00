# Shared by ./play and ./test: finds what the machine lacks, and installs it or says how.

# alone LOCK COMMAND...: one at a time in this checkout; a second one waits. What the command leaves running, such as the compiler's
# server, doesn't have the lock.
alone() {
    local lock=artifacts/$1.lock; shift
    mkdir -p artifacts
    command -v flock >/dev/null || { "$@"; return; }
    {
        flock -n 8 || { echo "Waiting for another one that builds or tests here" >&2; flock 8; }
        { "$@"; } 8>&-
    } 8>"$lock"
}

# patiently COMMAND...: waits while another package manager is at work, as one often is on a fresh machine.
patiently() {
    local said=$(mktemp) code tries
    for tries in $(seq 120); do
        code=0
        "$@" >"$said" 2>&1 || code=$?
        [ $code != 0 ] && grep -qE 'Could not get lock|Unable to (acquire|lock)|is locked by' "$said" || break
        [ "$tries" != 1 ] || echo "Waiting for another package manager" >&2
        sleep 5
    done
    cat "$said"; rm -f "$said"
    return $code
}

# needs_dotnet: the SDK that global.json asks for.
needs_dotnet() {
    if command -v dotnet >/dev/null && dotnet --version >/dev/null 2>&1; then return; fi
    echo "The .NET 10 SDK is missing. Install it from https://dotnet.microsoft.com/download/dotnet/10.0 and run this again." >&2
    exit 1
}

# needs_libraries FILE PACKAGES ...: Debian packages that bring shared libraries.
needs_libraries() {
    [ "$(uname -s)" = Linux ] || return 0
    local missing=() known
    known=$(/sbin/ldconfig -p 2>/dev/null || ldconfig -p)
    while [ $# -gt 0 ]; do
        case "$known" in *"$1"*) ;; *) missing+=("$2") ;; esac
        shift 2
    done
    [ ${#missing[@]} -eq 0 ] || install_packages "${missing[@]}"
}

# install_packages PACKAGES ...: those of Debian, or says what is missing, and ends.
install_packages() {
    local install="apt-get install -y --no-install-recommends $*" as=""
    if ! command -v apt-get >/dev/null; then
        echo "These are missing; install what your system calls them: $*" >&2
        exit 1
    fi
    if [ "$(id -u)" != 0 ]; then
        if command -v sudo >/dev/null && sudo -n true 2>/dev/null; then as="sudo "
        else echo "Something is missing. Install it and run this again:  sudo $install" >&2; exit 1; fi
    fi
    echo "Installing $*"
    { patiently ${as}apt-get update -q && patiently ${as}env DEBIAN_FRONTEND=noninteractive $install; } >/tmp/install.$$ || {
        cat /tmp/install.$$ >&2; rm -f /tmp/install.$$
        echo "That failed. By hand:  sudo $install" >&2
        exit 1
    }
    rm -f /tmp/install.$$
}

# The system notes all libraries in one file; as long as that stays as it was, so do they.
needs_graphics() {
    local seen=artifacts/graphics.seen
    [ ! -f $seen ] || [ ! -f /etc/ld.so.cache ] || [ /etc/ld.so.cache -nt $seen ] || return 0
    needs_libraries libEGL.so.1 libegl1 libGL.so.1 libgl1 libEGL_mesa.so.0 libgl1-mesa-dri libXi.so.6 libxi6 libXcursor.so.1 libxcursor1 \
        libvlc.so.5 "libvlc5 vlc-plugin-base libvlc-bin"      # films; with the last, the first film needn't load every plugin to know it
    mkdir -p artifacts
    touch $seen
}

# unchanged STAMP PATHS ...: true when nothing there is newer than the last good build.
unchanged() {
    local stamp=$1; shift
    [ -f "$stamp" ] && [ -z "$(find "$@" -newer "$stamp" -print -quit)" ]
}
