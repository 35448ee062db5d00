using System.Diagnostics;
using System.Text;
using System.Threading.Channels;
using Engine;
using Vexmoor;

namespace Bench;

public static class LogBench {
    const int Threads = 4, LinesEach = 25000;

    [Bench("base/log", "100,000 lines from four threads until they lie on the disk, beside a queue with one writer")]
    public static void Run(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("log").FullName;
        var console = Console.Out;
        using var printed = new StreamWriter(folder + "/console");
        Console.SetOut(printed);                        // half a million lines are nothing to read, and the queue prints none
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        (double Waited, double Whole) ours = (double.MaxValue, double.MaxValue), plain = ours;
        int arrived = 0, plainArrived = 0;
        try {
            for (int round = 0; round < 5; round++) {
                GS_Debug.InitLogging(true, true, $"{folder}/{round}");
                ours = Best(ours, Write(static text => GS_Debug.Log(text), static () => { App.RunFrames(1); GS_Debug.UnregisterLogMessageReceive(); }));
                arrived = Whole(GS_Debug.m_kFilePath!);

                var lines = Channel.CreateUnbounded<string>(new() { SingleReader = true });
                string path = $"{folder}/plain{round}";
                var writer = Task.Run(async () => {
                    using var file = new StreamWriter(path, false, Encoding.UTF8);
                    await foreach (string line in lines.Reader.ReadAllAsync()) file.WriteLine(line);
                });
                plain = Best(plain, Write(text => lines.Writer.TryWrite(text), () => { lines.Writer.Complete(); writer.Wait(); }));
                plainArrived = Whole(path);
            }
        } finally {
            App.Stop();
            Console.SetOut(console);
            Directory.Delete(folder, true);
        }
        report.Line($"callers wait {BenchReport.Text(ours.Waited)}, with the queue {BenchReport.Text(plain.Waited)}; all is on the disk after {BenchReport.Text(ours.Whole)}, with the queue {BenchReport.Text(plain.Whole)}");
        report.Line($"{arrived} and {plainArrived} of {Threads * LinesEach} lines arrived whole");
    }

    static (double, double) Best((double Waited, double Whole) a, (double Waited, double Whole) b) => (Math.Min(a.Waited, b.Waited), Math.Min(a.Whole, b.Whole));

    static int Whole(string path) => File.ReadLines(path).Count(l => l.StartsWith("line ", StringComparison.Ordinal) && l.EndsWith("汉字🙂", StringComparison.Ordinal));

    /// <summary>The seconds that a thread waits, on average, and those until everything is written.</summary>
    static (double, double) Write(Action<string> write, Action finish) {
        double waited = 0;
        using var start = new Barrier(Threads + 1);
        var threads = Enumerable.Range(0, Threads).Select(thread => new Thread(() => {
            var lines = Enumerable.Range(0, LinesEach).Select(i => $"line {thread} {i} 汉字🙂").ToArray();
            start.SignalAndWait();
            long begin = Stopwatch.GetTimestamp();
            foreach (var line in lines) write(line);
            double seconds = Stopwatch.GetElapsedTime(begin).TotalSeconds;
            lock (start) waited += seconds / Threads;
        })).ToList();
        threads.ForEach(t => t.Start());
        start.SignalAndWait();
        long first = Stopwatch.GetTimestamp();
        threads.ForEach(t => t.Join());
        finish();
        return (waited, Stopwatch.GetElapsedTime(first).TotalSeconds);
    }
}
