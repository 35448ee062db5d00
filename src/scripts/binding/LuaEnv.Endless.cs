using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using static Client.Scripts.Lua;

namespace Client.Scripts;

// An endless loop would hold the whole program, which then can't even be closed. So a watchdog looks whether frames still come.
public sealed unsafe partial class LuaEnv {
    const int ByCount = 8, FewestSteps = 10, MostSteps = 100_000, LapTime = 5;      // one step may take long: a lap has as many as fit into some milliseconds
    const long EnoughSteps = 200_000_000;               // a second or more of nothing but Lua: who waits for files or a busy machine takes fewer
    const int LongestWait = 6;                          // times the patience, for few steps: on a busy machine a single picture may take long
    const int SingleStops = 2;                          // in a frame: they end who runs on, and the next one all that wait for it, too

    /// <summary>How the error ends that a script gets then.</summary>
    internal const string RunsOn = "this runs on and on: it was stopped and isn't called again";
    /// <summary>How that of a recursion without end ends.</summary>
    internal const string CallsItself = ": this calls itself without end, and isn't called again";

    readonly Lock watching = new();
    Timer? watch;
    long lastFrame, firstLap, lastLap, steps;
    int lap, laps, lapsSeen, stops;
    string stoppedAt = "";

    /// <summary>Milliseconds without a frame, after which a script that goes on and on gets an error.</summary>
    internal int Patience { get; set; } = 5000;

    bool IsLate => Environment.TickCount64 - lastFrame >= Patience;

    /// <summary>Frames come, so nothing runs for ever.</summary>
    internal void NoteFrame() {
        lock (watching) {
            lastFrame = Environment.TickCount64;
            laps = stops = 0;
            steps = 0;
            watch ??= new Timer(static env => ((LuaEnv)env!).LookForFrame(), this, Patience, Math.Min(Patience, 1000));
        }
    }

    void LookForFrame() {
        lock (watching) {
            if (watch == null || !IsLate) return;
            nint thread = State;
            // Who has stood still since the last look waits for a coroutine, and only then can it be looked for from here.
            if (laps == lapsSeen && IsCounted(thread)) while (ResumedBy(thread) is var inner and not 0) thread = inner;
            lapsSeen = laps;
            if (!IsCounted(thread)) lua_sethook(thread, &CountLap, ByCount, lap = FewestSteps);      // which Lua allows at any moment
        }
    }

    static bool IsCounted(nint thread) => lua_gethook(thread) != 0 && !LuaAllocations.KeepsPlace(thread);

    /// <summary>The coroutine that a thread waits for: "resume" has it as its first argument, a function of "wrap" as its own value.</summary>
    static nint ResumedBy(nint thread) => lua_tothread(thread, 1) is var resumed and not 0 ? resumed : lua_tothread(thread, Registry - 1);

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    static void CountLap(nint state, nint place) {
        var env = Of(state);
        long now = Environment.TickCount64;
        if (env.laps++ == 0) env.firstLap = env.lastLap = now;
        env.steps += env.lap;
        env.lap = now - env.lastLap > LapTime ? Math.Max(FewestSteps, env.lap / 10) : Math.Min(MostSteps, env.lap * 10);
        env.lastLap = now;
        if (env.IsLate && env.steps < EnoughSteps && now - env.firstLap < LongestWait * env.Patience) {
            lua_sethook(state, &CountLap, ByCount, env.lap);
            return;
        }
        lua_sethook(state, null, 0, 0);
        if (!env.IsLate) return;
        env.laps = 0;
        env.steps = 0;
        env.stoppedAt = PlaceOf(state);
        // Who catches the error gets the next one at once, until the host has control.
        if (++env.stops > SingleStops)
            for (nint waiting = env.State; waiting != 0 && waiting != state; waiting = ResumedBy(waiting))
                lua_sethook(waiting, RaiseAtStep, ByCount, 1);
        lua_sethook(state, RaiseAtStep, ByCount, 1);
    }

    // The innermost script that isn't part of this binding.
    static string PlaceOf(nint state) {
        Site site;
        for (int level = 0; lua_getstack(state, level, &site) != 0; level++) {
            fixed (byte* what = "Sl\0"u8) lua_getinfo(state, what, &site);
            if (site.Line > 0 && !LuaException.IsOwn(site.File)) return $"{site.File}:{site.Line}";
        }
        return "";
    }

    /// <summary>Where a function begins.</summary>
    internal string PlaceOf(LuaFunction function) {
        Site site;
        function.Push(State);
        fixed (byte* what = ">S\0"u8) lua_getinfo(State, what, &site);
        return $"{site.File}:{site.FirstLine}";
    }

    /// <summary>The host has control. The first place says more than the last.</summary>
    string TellStop(nint state) {
        if (stops <= SingleStops || depth <= 1) lua_sethook(state, null, 0, 0);
        return $"{stoppedAt}: {RunsOn}";
    }

    void EndWatch() {
        lock (watching) {
            watch?.Dispose();
            watch = null;
        }
    }
}
