# Starts servers and games for checks that are hard on them, and counts what held. One sources it:  . kit/setup/stage.sh
#   draw N                     a number below N, in $drawn; the same SEED=… gives the same ones again
#   begin NAME COMMAND ...     starts it beside the others, with its log in $stage/NAME.log
#   alone_with NAME COMMAND... the same without any environment, and with a folder of its own for what it keeps
#   held COMMAND ...           what begins so has its threads held up for 20 ms at random moments, as on a machine with more to do than cores
#   says NAME TEXT [SECONDS [TIMES]]   waits until it has written that since its start (a pattern of grep -E), two minutes without a number
#   pause NAME, wake NAME      it stands still, as a machine that hangs; it goes on
#   slay NAME                  ends it as a loss of power does
#   finish NAME [SECONDS]      asks it to end, as service managers do; gives its exit code, or 124 after 20 s
#   finish_itself NAME [SEC]   waits until it has ended by itself, a minute without a number; gives its exit code
#   check WHAT COMMAND ...     counts whether the command succeeds
#   verdict                    the last line, "N passed, M failed"
# Whatever still runs at the end of the script is ended with it.

stage=$(mktemp -d)
SEED=${SEED:-$(od -An -N2 -tu2 /dev/urandom | tr -d ' ')}
RANDOM=$SEED passed=0 failed=0
declare -A pids=()
trap 'for name in "${!pids[@]}"; do slay "$name"; done; rm -rf "$stage"' EXIT
trap 'exit 130' INT TERM
echo "SEED=$SEED"

draw() { drawn=$((RANDOM % $1)); }

begin() {
    local name=$1; shift
    : >"$stage/$name.log"                                   # before it begins: whoever waits for what it says would find no log, or that of its last life
    "$@" >>"$stage/$name.log" 2>&1 </dev/null &
    pids[$name]=$!
}

alone_with() {
    local name=$1; shift
    mkdir -p "$stage/$name"
    begin "$name" env -i XDG_DATA_HOME="$stage/$name" "$@"
}

# It is compiled already, so that nothing but the checkout is needed; other processors than the usual one need a compiler.
held() {
    local library=$stage/held.so
    if [ "$(uname -m)" != x86_64 ]; then cc -shared -fPIC -o "$library" kit/setup/held.c || exit
    else base64 -d <<'END' | gunzip >"$library"
H4sIAAAAAAACA71UO28TQRCeuzPBBKyEBEMQIlyBIYBYfBaREIogIjxcICSEQgGFfWdfchb3ML6ziKskXfxP6Gjog0hDhShpkChAIl0EgoIiZjc3G+8tPkKB+CTvdzM7szPemZ3lW3dvq4oCHBpcg7
4EMIs8mhF1VyBD1xwc2rHdB+loqkmG0ZiY35C4P5bkCUxCV5J+6h5+W5DkLPL9z1F9CP4eGG4nnibkSzNiywqgfnn+w9M/nTMinCXiWIqexRmjkYpq8v6h5ga1J5VFO4oang1hJ6yZrgvt0LXtJt1e
Go/N9uMZHCuCXh0QrzdtHaZroU7XkVOz9IvJDtva/NijKDxiMjty8x0VH5S7X41X3e31T1Tz5S3VNPIz1CK3cBy6G6uvK9/8mW6eUM3qz+aJHDwbXtfvUcuX1LL7/vHG9+1eINaV985zlHmNyigPoz
yJfBB5YrdfY1TH+/ViKCIfgf7/5/fO8EaB/wLelzKOYqJnkO/MzV3Vp27aVsP0daNESqR40bh8oW5bRqltnEMVAAmdMGpFpgVk0W8TxwwdIPWOH3a8mKMWkJbtmqTpRkAie4mutlNZaJm0bZiF6TVq
1DmIYgsrDIHUAs+z/egf/F9Wnx+9XsDroEvv+DQk65SV/PN4hir1AeeqUHdF8Of9cBL3VKmvOE8OeG8iCvTHRt0NqU84F4X8DwyIfz4xK4RE1KS/PGc4X5L8+Rz4bR6k5D+NOjVt/kqQ7/86xtak/u
X+W9K7y0r5lzG+/C6rqJhKib87p/Gb+6+h/5o2ON+MJD/E+PI9c/+zKfcnsjbgnl6gsrLH/f8C7pe311AHAAA=
END
    fi
    LD_PRELOAD=$library exec "$@"
}

# Whoever has died says nothing more, so nobody waits for it. On a busy machine a start alone takes more than half a minute.
says() {
    [ "$(timeout "${3:-120}" grep -m "${4:-1}" -cE -- "$2" < <(exec tail -n +1 -f --pid="${pids[$1]}" "$stage/$1.log" 2>/dev/null))" = "${4:-1}" ]
}

pause() { kill -STOP "${pids[$1]}"; }
wake() { kill -CONT "${pids[$1]}"; }

slay() {
    { kill -KILL "${pids[$1]}" && wait "${pids[$1]}"; } 2>/dev/null
    unset "pids[$1]"
}

finish() {
    local code pid=${pids[$1]}
    kill -TERM "$pid" 2>/dev/null
    if timeout "${2:-20}" tail -f --pid="$pid" /dev/null 2>/dev/null; then wait "$pid"; code=$?; else code=124; slay "$1"; fi
    unset "pids[$1]"
    return $code
}

finish_itself() {
    local code pid=${pids[$1]}
    timeout "${2:-60}" tail -f --pid="$pid" /dev/null 2>/dev/null || { slay "$1"; return 124; }
    wait "$pid"; code=$?
    unset "pids[$1]"
    return $code
}

check() {
    local what=$1; shift
    if "$@"; then passed=$((passed + 1)); else
        failed=$((failed + 1))
        echo "FAILED $what"
        tail -n 15 "$stage"/*.log 2>/dev/null
    fi
}

verdict() {
    echo "$passed passed, $failed failed"
    [ $failed = 0 ] && [ $passed != 0 ]
}
