# Shared by ./play and ./test: finds what the machine lacks, and installs it or says how.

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
    [ ${#missing[@]} -gt 0 ] || return 0
    local install="apt-get install -y --no-install-recommends ${missing[*]}" as=""
    if ! command -v apt-get >/dev/null; then
        echo "These libraries are missing; install what your system calls them: ${missing[*]}" >&2
        exit 1
    fi
    if [ "$(id -u)" != 0 ]; then
        if command -v sudo >/dev/null && sudo -n true 2>/dev/null; then as="sudo "
        else echo "Some libraries are missing. Install them and run this again:  sudo $install" >&2; exit 1; fi
    fi
    echo "Installing ${missing[*]}"
    { ${as}apt-get update -q && ${as}env DEBIAN_FRONTEND=noninteractive $install; } >/tmp/install.$$ 2>&1 || {
        cat /tmp/install.$$ >&2; rm -f /tmp/install.$$
        echo "That failed. By hand:  sudo $install" >&2
        exit 1
    }
    rm -f /tmp/install.$$
}

needs_graphics() {
    needs_libraries libEGL.so.1 libegl1 libGL.so.1 libgl1 libEGL_mesa.so.0 libgl1-mesa-dri libXi.so.6 libxi6 libXcursor.so.1 libxcursor1 \
        libvlc.so.5 "libvlc5 vlc-plugin-base"      # films
}

# unchanged STAMP PATHS ...: true when nothing there is newer than the last good build.
unchanged() {
    local stamp=$1; shift
    [ -f "$stamp" ] && [ -z "$(find "$@" -newer "$stamp" -print -quit)" ]
}
