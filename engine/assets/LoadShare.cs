using System.Diagnostics;

namespace Engine.Assets;

/// <summary>
/// What comes and goes while somebody plays takes a small share of each frame, all kinds of it together: once that is used up, the next piece of work
/// waits for the next frame. Exact frames count pieces in place of time, so that all runs are alike.
/// </summary>
public static class LoadShare {
    const int MostRefusals = 3;                         // when much comes at once, it is wanted soon
    static readonly long most = Stopwatch.Frequency / 1000;

    static int frame = -1;
    static long spent;

    /// <summary>Whether a piece of work may begin now. The caller keeps count of how often it was refused.</summary>
    public static bool Allows(ref int refusals) {
        bool isUsedUp = frame == Time.Frame && (Time.IsExact || spent >= most) && !Asset.IsHurried;
        if (isUsedUp && refusals++ < MostRefusals) return false;
        refusals = 0;
        return true;
    }

    internal static void Forget() => (frame, spent) = (-1, 0);

    /// <summary>A piece of work is done that began at this time of the stopwatch.</summary>
    public static void Note(long begin) {
        if (frame != Time.Frame) (frame, spent) = (Time.Frame, 0);
        spent += Stopwatch.GetTimestamp() - begin;
    }
}
