using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// An endless loop would hold the whole program, which then can't even be closed. So a timer looks whether frames still come.
public sealed unsafe partial class LuaEnv {
    const int ByCount = 8, StepsInLap = 100_000, MostLaps = 2000;   // a second or more of nothing but Lua: who waits for files or a busy machine takes fewer

    /// <summary>How the error ends that a script gets then.</summary>
    internal const string RunsOn = "this runs on and on: it was stopped and isn't called again";

    readonly Lock watching = new();
    Timer? watch;
    long lastFrame, firstLap;
    int laps, lapsSeen;

    /// <summary>Milliseconds without a frame, after which a script that goes on and on gets an error.</summary>
    internal int Patience { get; set; } = 5000;

    bool IsLate => Environment.TickCount64 - lastFrame >= Patience;

    /// <summary>Frames come, so nothing runs for ever.</summary>
    internal void NoteFrame() {
        lock (watching) {
            lastFrame = Environment.TickCount64;
            laps = 0;
            watch ??= new Timer(static env => ((LuaEnv)env!).LookForFrame(), this, Patience, Math.Min(Patience, 1000));
        }
    }

    void LookForFrame() {
        lock (watching) {
            if (watch == null || !IsLate) return;
            nint thread = State;
            // Who has stood still since the last look waits for a coroutine, and only then can it be looked for from here.
            if (laps == lapsSeen && lua_gethook(thread) != 0) while (ResumedBy(thread) is var inner and not 0) thread = inner;
            lapsSeen = laps;
            if (lua_gethook(thread) == 0) lua_sethook(thread, &CountLap, ByCount, StepsInLap);      // which Lua allows at any moment
        }
    }

    /// <summary>The coroutine that a thread waits for: "resume" has it as its first argument, a function of "wrap" as its own value.</summary>
    static nint ResumedBy(nint thread) => lua_tothread(thread, 1) is var resumed and not 0 ? resumed : lua_tothread(thread, Registry - 1);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void CountLap(nint state, nint place) {
        var env = Of(state);
        long now = Environment.TickCount64;
        if (env.laps++ == 0) env.firstLap = now;
        if (env.IsLate && env.laps < MostLaps && now - env.firstLap < 2 * env.Patience) return;     // with objects to make, few steps take long
        lua_sethook(state, null, 0, 0);
        if (!env.IsLate) return;
        env.laps = 0;
        lua_rawgeti(state, Registry, Slot.Stop);        // has Lua itself raise the error
        lua_pcallk(state, 0, 0, 0, 0, 0);
    }

    void EndWatch() {
        lock (watching) {
            watch?.Dispose();
            watch = null;
        }
    }
}
