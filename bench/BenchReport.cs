using System.Diagnostics;

namespace Bench;

/// <summary>
/// Measures work once it is warm: when further rounds no longer make it faster. Ours and the usual alternative run by turns, so that
/// a busy machine slows both, and a ratio is printed only when both gave the same answer.
/// </summary>
public sealed class BenchReport {
    const double RoundSeconds = 0.02;
    const int Rounds = 15, RoundsTogether = 5, MostWarming = 30;

    /// <summary>What the command line says after the name of the figure.</summary>
    public static string[] Words { get; set; } = [];

    /// <summary>How long a call takes.</summary>
    public Figure Time(Action work) => Measure(work)[0];

    /// <summary>Prints how long a call takes.</summary>
    public Figure Time(string what, Action work) {
        var figure = Time(work);
        Line($"{what}: {figure}");
        return figure;
    }

    /// <summary>Prints how many times as fast ours is as the other one.</summary>
    public void Compare<T>(string what, Func<T> ours, string otherName, Func<T> other) {
        T answer = ours(), otherAnswer = other();
        if (!EqualityComparer<T>.Default.Equals(answer, otherAnswer)) {
            Line($"{what}: no figure, ours answers {answer}, {otherName} {otherAnswer}");
            return;
        }
        T last = answer;
        var figures = Measure(() => last = ours(), () => last = other());
        GC.KeepAlive(last);
        Line($"{what}: {figures[0]}, {otherName} {figures[1]}: {figures[1].Best / figures[0].Best:0.00} times as fast");
    }

    /// <summary>The same for work that leaves its answer somewhere: it is read after each of the two has run once.</summary>
    public void Compare<T>(string what, Action ours, string otherName, Action other, Func<T> answer) {
        bool isFirst = true, isOther = true;
        T mine = default!, theirs = default!;
        Compare(what,
            () => { ours(); return isFirst ? Read(ref isFirst, ref mine) : mine; }, otherName,
            () => { other(); return isOther ? Read(ref isOther, ref theirs) : theirs; });
        T Read(ref bool isNew, ref T into) { isNew = false; return into = answer(); }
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

    public void Title(string text) => output.WriteLine(text);

    public void Line(string text) => output.WriteLine("  " + text);

    static TextWriter output = Console.Out;

    /// <summary>What the measured code itself says is left out from now on, but for its errors.</summary>
    public static void Silence() {
        output = Console.Out;
        Console.SetOut(TextWriter.Null);
    }

    public static string Text(double seconds) => seconds switch {
        < 1e-6 => $"{seconds * 1e9:0.0} ns",
        < 1e-3 => $"{seconds * 1e6:0.0} us",
        < 1 => $"{seconds * 1e3:0.00} ms",
        _ => $"{seconds:0.00} s"
    };

    /// <summary>For a figure its spread too.</summary>
    public static string Text(Figure figure) => figure.ToString();

    static Figure[] Measure(params Action[] works) {
        var calls = works.Select(CallsOfRound).ToArray();
        double[][] Run(int rounds) {
            var times = works.Select(_ => new double[rounds]).ToArray();
            for (int r = 0; r < rounds; r++) for (int w = 0; w < works.Length; w++) times[w][r] = Once(works[w], calls[w]);
            return times;
        }
        // The compiler replaces its first code while this runs, so a few rounds more than the first that bring nothing.
        var best = Run(RoundsTogether).Select(static t => t.Min()).ToArray();
        for (int i = 0, still = 0; i < MostWarming && still < 5; i++) {
            var next = Run(RoundsTogether).Select(static t => t.Min()).ToArray();
            still = next.Zip(best).All(static p => p.First > p.Second * 0.97) ? still + 1 : 0;
            best = [.. next.Zip(best, Math.Min)];
        }
        return [.. Run(Rounds).Select(static t => { Array.Sort(t); return new Figure(t[0], t[t.Length * 3 / 4]); })];
    }

    static long CallsOfRound(Action work) {
        long calls = 1;
        for (int i = 0; i < 3; i++) work();
        while (Once(work, calls) * calls < RoundSeconds) calls *= 2;
        return calls;
    }

    static double Once(Action work, long calls) {
        long start = Stopwatch.GetTimestamp();
        for (long i = 0; i < calls; i++) work();
        return Stopwatch.GetElapsedTime(start).TotalSeconds / calls;
    }
}
