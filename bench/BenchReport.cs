using System.Diagnostics;

namespace Bench;

/// <summary>Marks a public static method that takes a <see cref="BenchReport"/>.</summary>
[AttributeUsage(AttributeTargets.Method)]
public sealed class BenchAttribute(string name, string shows) : Attribute {
    public string Name => name;
    public string Shows => shows;
}

/// <summary>Measures ours and the usual alternative by turns, so that a busy machine slows both, and prints the ratio.</summary>
public sealed class BenchReport {
    /// <summary>Seconds for each call: the best of several rounds, each at least a twentieth of a second long.</summary>
    public double Time(Action work, int rounds = 7) {
        long calls = Warm(work);
        double best = double.MaxValue;
        for (int i = 0; i < rounds; i++) best = Math.Min(best, Once(work, calls));
        return best;
    }

    /// <summary>Prints how many times as fast ours is as the other one.</summary>
    public double Compare(string what, Action ours, string otherName, Action other, int rounds = 7) {
        long callsOurs = Warm(ours), callsOther = Warm(other);
        double bestOurs = double.MaxValue, bestOther = double.MaxValue;
        for (int i = 0; i < rounds; i++) {
            bestOurs = Math.Min(bestOurs, Once(ours, callsOurs));
            bestOther = Math.Min(bestOther, Once(other, callsOther));
        }
        double ratio = bestOther / bestOurs;
        Line($"{what}: {Text(bestOurs)}, {otherName} {Text(bestOther)}: {ratio:0.00} times as fast");
        return ratio;
    }

    /// <summary>Prints the managed bytes that a call takes once it is warm, on all threads together.</summary>
    public long Allocated(string what, Action work, int calls = 100) {
        for (int i = 0; i < 50; i++) work();
        Thread.Sleep(50);                               // the compiler's own threads come to rest
        long least = long.MaxValue;
        for (int round = 0; round < 5; round++) {
            long before = GC.GetTotalAllocatedBytes(true);
            for (int i = 0; i < calls; i++) work();
            least = Math.Min(least, GC.GetTotalAllocatedBytes(true) - before);
        }
        long each = least / calls;
        Line($"{what}: {each} bytes allocated a call");
        return each;
    }

    public void Line(string text) => Console.WriteLine("  " + text);

    public static string Text(double seconds) => seconds switch {
        < 1e-6 => $"{seconds * 1e9:0.0} ns",
        < 1e-3 => $"{seconds * 1e6:0.0} us",
        < 1 => $"{seconds * 1e3:0.00} ms",
        _ => $"{seconds:0.00} s"
    };

    static long Warm(Action work) {
        long calls = 1;
        for (int i = 0; i < 3; i++) work();
        while (Once(work, calls) * calls < 0.05) calls *= 2;
        return calls;
    }

    static double Once(Action work, long calls) {
        long start = Stopwatch.GetTimestamp();
        for (long i = 0; i < calls; i++) work();
        return Stopwatch.GetElapsedTime(start).TotalSeconds / calls;
    }
}
