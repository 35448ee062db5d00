using System.Diagnostics;
using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// Of what the program has, scripts hold a few bytes, and the program holds a number of what scripts have. So neither collector
// knows how much it could free: here each is told when the other side has grown.
public sealed unsafe partial class LuaEnv {
    const int StepOfCollector = 5, SizeOfSteps = 11, RoundIsOver = 1, StepsAtOnce = 1000, SpareObjects = 10_000;
    // A step looks through 300 values; the usual one, twenty times as many, takes as long as a frame of a quiet scene.
    const int SmallSteps = 9, LittleWork = 4;
    const long Spare = 64 << 20, SpareScripts = 1 << 20;
    static readonly long share = Stopwatch.Frequency / 10_000;      // of a frame, for the scripts' collector: a tenth of a millisecond

    long leastHost = GC.GetTotalMemory(false), leastScripts = long.MaxValue;
    long scriptsAfterRound;
    int leastObjects, hostRounds, rounds, added;        // rounds: still to go because the program has grown
    bool isGoingRound;

    /// <summary>Memory in use by the scripts, in bytes.</summary>
    public long Memory => State == 0 ? 0 : lua_gc(State, 3, 0, 0, 0) * 1024L + lua_gc(State, 4, 0, 0, 0);

    /// <summary>Once a frame: gives back what the program has dropped of the scripts, and has both sides look for more if there may be much.</summary>
    public void Tick() {
        GiveBack();
        if (State == 0) return;
        NoteFrame();
        long scripts = Memory;
        leastScripts = Math.Min(leastScripts, scripts);
        if (scripts > 3 * leastScripts + Spare) {
            leastScripts = scripts;
            GC.Collect(GC.MaxGeneration, GCCollectionMode.Forced, blocking: false);
            rounds = 4;                                 // while its finalisers queue what goes
        }
        isGoingRound |= scripts > scriptsAfterRound + scriptsAfterRound / 2 + SpareScripts;
        if (isGoingRound || rounds > 0 || HasHostGrown()) TakeShare();
    }

    /// <summary>
    /// A round of the collector goes through all that scripts hold. It is spread over many frames; only scripts that make more
    /// than that share keeps up with have it work between their own lines.
    /// </summary>
    void TakeShare() {
        long end = Stopwatch.GetTimestamp() + share;
        do Step(State); while (isGoingRound && Stopwatch.GetTimestamp() < end);
        long room = isGoingRound ? 2 * scriptsAfterRound + 2 * SpareScripts - Memory : 0;
        if (room > 1024) lua_gc(State, StepOfCollector, (int)-(room / 1024), 0, 0);
    }

    void Step(nint state) {
        isGoingRound = lua_gc(state, StepOfCollector, 0, 0, 0) != RoundIsOver;
        if (isGoingRound) return;
        scriptsAfterRound = Memory;
        if (rounds > 0 && --rounds == 0) (leastObjects, leastHost) = (Translator.Count, GC.GetTotalMemory(false));
    }

    /// <summary>Scripts that hold more than this get an error; 2 GB unless set.</summary>
    public void SetMemoryLimit(long bytes) {
        if (!IsOpen("state")) return;
        lua_rawgeti(State, Registry, Slot.Limit);
        lua_pushinteger(State, bytes / 1024);
        Check(lua_pcallk(State, 1, 0, 0, 0, 0));
    }

    public void FullGc() {
        if (State != 0) lua_gc(State, 2, 0, 0, 0);
    }

    /// <summary>Scripts get another object of the program: they may do so for long within one frame.</summary>
    internal void OnObjectAdded(nint state) {
        if ((++added & 255) != 0 || State == 0 || rounds == 0 && !HasHostGrown()) return;
        for (int i = 0; i < StepsAtOnce && rounds > 0; i++) Step(state);
    }

    /// <summary>Whether the program has grown since the scripts' collector last went round; it is to go round then.</summary>
    bool HasHostGrown() {
        bool hasGrown = Translator.Count > 2 * leastObjects + SpareObjects;
        if (hostRounds != GC.CollectionCount(0)) {      // else the figure would count what is garbage already
            hostRounds = GC.CollectionCount(0);
            long host = GC.GetTotalMemory(false);
            leastHost = Math.Min(leastHost, host);
            hasGrown |= host > leastHost + Math.Max(leastHost / 2, Spare);
        }
        if (hasGrown) rounds = 2;                       // the second finds what was dropped during the first
        return hasGrown;
    }

    /// <summary>What finalisers and workers have queued.</summary>
    void GiveBack() {
        if (released.IsEmpty) return;
        lock (releasing)
            while (released.TryDequeue(out var reference)) Release(reference.Number, reference.IsShared);
    }

    /// <summary>For scripts that are about to be told that they use too much.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static int Relieve(nint state) {
        try {
            GC.Collect();
            GC.WaitForPendingFinalizers();
            Of(state).GiveBack();
            return 0;
        } catch (Exception e) { return Raise(state, e); }
    }
}
