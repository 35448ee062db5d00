using static Client.Scripts.Lua;

namespace Client.Scripts;

// An endless loop would hold the whole program, which then can't even be closed. So a timer looks whether frames still come.
public sealed unsafe partial class LuaEnv {
    const int ByCount = 8, StepsLeft = 200_000_000;     // a second or more of nothing but Lua: who waits for files or a busy machine takes fewer

    readonly Lock watching = new();
    Timer? watch;
    nint hook;
    long lastFrame;

    /// <summary>Milliseconds without a frame, after which a script that goes on and on gets an error.</summary>
    internal int Patience { get; set; } = 5000;

    /// <summary>Learns how Lua calls the function that the prelude has set, and lets it rest.</summary>
    void TakeHook() {
        hook = lua_gethook(State);
        lua_sethook(State, 0, 0, 0);
    }

    /// <summary>Frames come, so nothing runs for ever.</summary>
    internal void NoteFrame() {
        lock (watching) {
            lastFrame = Environment.TickCount64;
            watch ??= new Timer(static env => ((LuaEnv)env!).LookForFrame(), this, Patience, Math.Min(Patience, 1000));
            if (lua_gethookcount(State) == StepsLeft) lua_sethook(State, 0, 0, 0);
        }
    }

    void LookForFrame() {
        lock (watching) {
            if (watch == null || Environment.TickCount64 - lastFrame < Patience || lua_gethook(State) != 0) return;
            lua_sethook(State, hook, ByCount, StepsLeft);   // the one call that Lua allows from outside while it runs
        }
    }

    void EndWatch() {
        lock (watching) {
            watch?.Dispose();
            watch = null;
        }
    }
}
