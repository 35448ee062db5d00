using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// Of what the program has, scripts hold a few bytes, and the program holds a number of what scripts have. So neither collector
// knows how much it could free: here each is told when the other side has grown.
public sealed unsafe partial class LuaEnv {
    const int StepOfCollector = 5, RoundIsOver = 1, StepsAtOnce = 4, SpareObjects = 10_000;
    const long Spare = 64 << 20;

    long leastHost = GC.GetTotalMemory(false), leastScripts = long.MaxValue;
    int leastObjects, hostRounds, rounds, added;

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
        Follow(State);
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
        if ((++added & 255) == 0 && State != 0) Follow(state);
    }

    /// <summary>Has the scripts' collector work for a moment when the program has grown since its last round.</summary>
    void Follow(nint state) {
        if (rounds == 0) {
            bool hasGrown = Translator.Count > 2 * leastObjects + SpareObjects;
            if (hostRounds != GC.CollectionCount(0)) {  // else the figure would count what is garbage already
                hostRounds = GC.CollectionCount(0);
                long host = GC.GetTotalMemory(false);
                leastHost = Math.Min(leastHost, host);
                hasGrown |= host > leastHost + Math.Max(leastHost / 2, Spare);
            }
            if (!hasGrown) return;
            rounds = 2;                                 // the second finds what was dropped during the first
        }
        for (int i = 0; i < StepsAtOnce && rounds > 0; i++) if (lua_gc(state, StepOfCollector, 0, 0, 0) == RoundIsOver) rounds--;
        if (rounds == 0) (leastObjects, leastHost) = (Translator.Count, GC.GetTotalMemory(false));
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
