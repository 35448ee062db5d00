using System.Diagnostics;
using System.Text;
using Engine;
using Vexmoor;

namespace Bench;

public static class LogBench {
    const int Threads = 4, LinesEach = 25000;

    [Bench("base/log", "100,000 lines from four threads, beside a writer that flushes each line")]
    public static void Run(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("log").FullName;
        var console = Console.Out;
        using var printed = new StreamWriter(folder + "/console") { AutoFlush = true };
        Console.SetOut(printed);                        // half a million lines are nothing to read
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        double ours = double.MaxValue, plain = double.MaxValue;
        long arrived = 0;
        try {
            for (int round = 0; round < 5; round++) {
                GS_Debug.InitLogging(true, true, $"{folder}/{round}");
                ours = Math.Min(ours, Write(static text => GS_Debug.Log(text)));
                App.RunFrames(1);
                GS_Debug.UnregisterLogMessageReceive();
                arrived = File.ReadLines(GS_Debug.m_kFilePath!).Count(l => l.StartsWith("line ", StringComparison.Ordinal) && l.EndsWith("汉字🙂", StringComparison.Ordinal));

                using var file = new StreamWriter($"{folder}/plain{round}", false, Encoding.UTF8) { AutoFlush = true };
                var writer = TextWriter.Synchronized(file);
                plain = Math.Min(plain, Write(writer.WriteLine));
            }
        } finally {
            App.Stop();
            Console.SetOut(console);
            Directory.Delete(folder, true);
        }
        report.Line($"callers wait {BenchReport.Text(ours)}, with the plain writer {BenchReport.Text(plain)}: {ours / plain:0.000} of its time");
        report.Line($"{arrived} of {Threads * LinesEach} lines arrived whole");
    }

    /// <summary>The seconds that a thread waits, on average.</summary>
    static double Write(Action<string> write) {
        double waited = 0;
        using var start = new Barrier(Threads);
        var threads = Enumerable.Range(0, Threads).Select(thread => new Thread(() => {
            var lines = Enumerable.Range(0, LinesEach).Select(i => $"line {thread} {i} 汉字🙂").ToArray();
            start.SignalAndWait();
            long begin = Stopwatch.GetTimestamp();
            foreach (var line in lines) write(line);
            double seconds = Stopwatch.GetElapsedTime(begin).TotalSeconds;
            lock (start) waited += seconds / Threads;
        })).ToList();
        threads.ForEach(t => t.Start());
        threads.ForEach(t => t.Join());
        return waited;
    }
}
