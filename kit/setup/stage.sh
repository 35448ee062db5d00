# Starts servers and games for checks that are hard on them, and counts what held. One sources it:  . kit/setup/stage.sh
#   draw N                     a number below N, in $drawn; the same SEED=… gives the same ones again
#   begin NAME COMMAND ...     starts it beside the others, with its log in $stage/NAME.log
#   alone_with NAME COMMAND... the same without any environment, and with a folder of its own for what it keeps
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
    "$@" >"$stage/$name.log" 2>&1 </dev/null &
    pids[$name]=$!
}

alone_with() {
    local name=$1; shift
    mkdir -p "$stage/$name"
    begin "$name" env -i XDG_DATA_HOME="$stage/$name" "$@"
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
