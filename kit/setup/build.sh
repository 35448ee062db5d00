# Builds the game for ./play. When only files changed that the compiler read in the last whole build, just those calls of the compiler
# are repeated (Directory.Build.targets notes them), which takes a fraction of msbuild's walk over all projects. Everything else is a
# whole build: files that came or went, project files, and what no compiler reads.

state=artifacts/obj/play                                # built: all files with size and time; calls: the compiler's, in their order
program=artifacts/bin/Program/release
builder=artifacts/bin/Builder/release/Builder.dll

build_game() {
    mkdir -p $state
    find "$PWD"/{engine,src,kit,content,Directory.*,global.json} ! -name '.*' ! -name '*~' -type f -printf '%p\t%s %T@\n' >$state/found
    # The same list as at the last good build, in the same order: nothing has changed.
    if [ -f $state/built ] && [ -f $builder ] && [ -f $program/Program.dll ] && cmp -s $state/found $state/seen; then return; fi
    rm -f $state/seen
    LC_ALL=C sort $state/found >$state/now
    if [ -f $state/built ] && [ -f $builder ] && [ -f $program/Program.dll ]; then
        # What changed stands here twice, what came or went once.
        LC_ALL=C comm -3 $state/built $state/now | sed 's/^\t//; s/\t.*//' | LC_ALL=C sort >$state/different
        [ -s $state/different ] || { mv $state/found $state/seen; return; }
        grep -v "^$PWD/content/" $state/different >$state/code
        if [ ! -s $state/code ]; then build_content || return
        elif only_what_compilers_read; then repeat_calls && build_content || return
        else whole_build $(options_of_build) || return; fi
    else whole_build || return; fi
    mv $state/now $state/built
    mv $state/found $state/seen
}

only_what_compilers_read() {
    [ -z "$(uniq -u $state/code)" ] && ! grep -qvxFf <(sed 's/call$/reads/' $state/calls | xargs -d '\n' cat) $state/code
}

options_of_build() {
    grep -qE '\.(csproj|props|targets|json)$' $state/code || echo --no-restore
    # msbuild sees a change only by a newer time, which a file that was put back doesn't have.
    [ -z "$(uniq -d $state/code | xargs -d '\n' -I {} find {} ! -newer $state/built)" ] || echo --no-incremental
}

# Editors and ./test go by the solution: a project that is new joins it.
join_solution() {
    local project
    for project in {src,kit,tests}/*/*.csproj; do
        grep -qF "\"$project\"" Client.slnx || sed -i "s|^  <Folder Name=\"/${project%%/*}/\">|&\n    <Project Path=\"$project\" />|" Client.slnx
    done
}

whole_build() {
    join_solution
    rm -f $state/built                                  # so a failure is followed by another whole build
    touch $state/start
    dotnet build src/program/Program.csproj -c Release -v quiet -nologo -clp:NoSummary "$@" || return
    find artifacts/obj -path '*/release/compiler.call' -newer $state/start -printf '%T@ %p\n' | sort -n | cut -d ' ' -f 2- >$state/calls
}

repeat_calls() {
    local call reads assembly
    while read -r call; do
        reads=${call%call}reads assembly=$(sed -nE 's/^\/out:"?([^"]*)"?$/\1/p' "$call")
        if grep -qxFf $state/code "$reads" || uses_newer "$assembly" "$reads"; then compile "$call" "$assembly" || return; fi
    done <$state/calls
}

# uses_newer ASSEMBLY READS: whether one of our own assemblies among these is newer.
uses_newer() {
    local used
    while read -r used; do [ "$used" -nt "$1" ] && return; done < <(grep "^$PWD/artifacts/.*\.dll$" "$2")
    return 1
}

# compile CALL ASSEMBLY: the assembly then goes wherever a program has it.
compile() {
    local folder compiler made=${2%/*} name=${2##*/} place
    { read -r _ folder; read -r _ compiler; } <"$1"
    (cd "$folder" && dotnet "$compiler" /nologo /noconfig /shared "@$OLDPWD/$1") </dev/null || return
    # What it shows to others: only when that changes, they are compiled too.
    [ ! -f "$made/refint/$name" ] || cmp -s "$made/refint/$name" "$made/ref/$name" || cp "$made/refint/$name" "$made/ref/$name"
    for place in artifacts/bin/*/release; do
        [ ! -f "$place/$name" ] || cp --preserve=timestamps --remove-destination "$made/${name%dll}"{dll,pdb} "$place"      # a game that runs keeps the old ones
    done
}

build_content() { dotnet $builder content $program/content --types $program/Program.dll --cache artifacts/content --editors .; }

# Content may be built anew under a game that runs. What that reads stays as it was when it began: each state has a folder of its own, for as long as a game
# holds it. Large files are only linked, since a build moves new ones into their place; others it may write where they are.
keep_content() {
    local kept=artifacts/played all=$program/content one
    kept+=/$(cat $all/Recovery/{rodavadezov-tree.sha256,script-names.txt} | cksum | cut -d ' ' -f 1)
    if [ ! -d $kept ]; then
        rm -rf $kept.new
        mkdir -p $kept.new
        cp -al $all/. $kept.new &&
            (cd $all && find . -type f -size -1024k -exec cp -a --remove-destination --parents -t "$OLDPWD/$kept.new" {} +) &&
            mv $kept.new $kept || { rm -rf $kept.new; kept=$all; }              # a full disk: it plays all the same
    fi
    touch $kept
    echo $kept >$state/played
    for one in artifacts/played/*; do                   # one that is about to begin doesn't hold its folder yet
        [ -z "$(find $one -maxdepth 0 -mmin +1)" ] || ! flock -xn $one true || rm -rf $one
    done
}
