using System.Diagnostics;

namespace Engine;

/// <summary>The clocks of the program.</summary>
public static class Time {
    /// <summary>Game time never moves on by more in one frame.</summary>
    internal const float LongestDelta = 0.5f;

    static readonly Stopwatch watch = Stopwatch.StartNew();
    static double offset, exact, atFrameStart, game, sceneLoad, dueFixed;

    /// <summary>The delta time: game seconds of this frame, also in its fixed steps; those take <see cref="FixedDelta"/> each.</summary>
    public static float Delta { get; private set; }

    /// <summary>Real seconds of this frame.</summary>
    public static float RealDelta { get; private set; }

    /// <summary>The time scale: how fast game time runs, up to 100 times; 0 stops it, never the updates.</summary>
    public static float Scale { get; set => field = value > 0 ? Math.Min(value, 100) : 0; } = 1;

    /// <summary>The fixed timestep, in game seconds. A new length begins anew: what a longer step has kept waiting is dropped.</summary>
    public static float FixedDelta {
        get;
        set {
            field = value > 0.0001f ? value : 0.0001f;
            dueFixed = Math.Min(dueFixed, field);
        }
    } = 0.02f;

    /// <summary>Rises by 1 with each frame.</summary>
    public static int Frame { get; private set; }

    /// <summary>Game seconds since the start, constant within a frame; any thread.</summary>
    public static double Game => Volatile.Read(ref game);

    /// <summary>Real seconds since the start, right now; any thread.</summary>
    public static double Real => IsExact ? Volatile.Read(ref exact) : watch.Elapsed.TotalSeconds - offset;

    /// <summary>Real seconds since the start, as this frame began; any thread.</summary>
    public static double RealAtFrameStart => Volatile.Read(ref atFrameStart);

    /// <summary>Game seconds since the last scene took the place of the others.</summary>
    public static double SinceSceneLoad => game - sceneLoad;

    /// <summary>Frames of exact length, on a clock that moves with them.</summary>
    internal static bool IsExact { get; private set; }

    internal static void Reset() {
        offset = watch.Elapsed.TotalSeconds;
        (exact, atFrameStart, game, sceneLoad, dueFixed) = (0, 0, 0, 0, 0);
        (Delta, RealDelta, Scale, FixedDelta, Frame, IsExact) = (0, 0, 1, 0.02f, 0, false);
    }

    internal static void SetExact(bool on) {
        if (on == IsExact) return;
        if (on) exact = Real; else offset = watch.Elapsed.TotalSeconds - exact;
        IsExact = on;
    }

    internal static void BeginFrame(float? exactDelta) {
        if (exactDelta is { } step) exact += step;
        double now = Real;
        RealDelta = exactDelta ?? (Frame == 0 ? 1 / 60f : (float)(now - atFrameStart));         // the start took its time, but nothing has moved yet
        Volatile.Write(ref atFrameStart, now);
        Delta = Math.Min(RealDelta, LongestDelta) * Scale;
        Volatile.Write(ref game, game + Delta);
        dueFixed += Delta;
        Frame++;
    }

    /// <summary>True as often as a fixed step is due.</summary>
    internal static bool TakeFixedStep() {
        if (dueFixed < FixedDelta - 1e-6) return false;
        dueFixed -= FixedDelta;
        return true;
    }

    internal static void MarkSceneLoad() => sceneLoad = game;
}
