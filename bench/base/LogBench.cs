/*
 * Races three loggers over one load: GS_Debug, NLog behind an asynchronous wrapper, and a bare
 * channel with one writing task. Each way opens a log at a path and returns two actions, one that
 * writes a line and one that finishes. Run starts a way, lets Write time the pair, then has Check
 * read the file back. The finishing action may return only when everything is in the file, since
 * the second time and Check both depend on it. The ways take turns within a round, so a busy spell
 * on the machine doesn't fall on one alone.
 */
using System.Diagnostics;
using System.Globalization;
using System.Text;
using System.Threading.Channels;
using Engine;
using NLog;
using NLog.Config;
using NLog.Targets;
using NLog.Targets.Wrappers;
using Vexmoor;

namespace Bench;

public static class LogBench {
    const int Threads = 4, LinesEach = 25000, Rounds = 25;

    [Bench("base/log", "100,000 messages from four threads until they lie on the disk, each with its time and kind, beside NLog and a bare queue")]
    public static void Run(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("log").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        // Static state, so the finally block sets it again whatever happens in the rounds.
        Engine.Log.PrintsInfo = false;                  // as in the program: the console is for mistakes
        var ways = new (string Name, Func<string, (Action<string> Write, Action Finish)> Start)[] { ("ours", Ours), ("NLog", Library), ("the queue", Queue) };
        var best = ways.Select(static _ => (Waited: double.MaxValue, Whole: double.MaxValue)).ToArray();
        try {
            for (int round = 0; round < Rounds; round++) {
                for (int i = 0; i < ways.Length; i++) {
                    // The way is a single digit at the end, so names can't collide: round 1 with
                    // way 2 gives "12", round 12 with way 0 gives "120".
                    string path = $"{folder}/{round}{i}";
                    var (write, finish) = ways[i].Start(path);
                    var (waited, whole) = Write(write, finish);
                    // The two minima are kept apart and may come from different rounds.
                    best[i] = (Math.Min(best[i].Waited, waited), Math.Min(best[i].Whole, whole));
                    // Our logger is asked which file it wrote, while the others write to exactly
                    // the path they are given. Reading back happens outside the measured time.
                    Check(ways[i].Name, i == 0 ? GS_Debug.m_kFilePath! : path);
                }
            }
        } finally {
            Engine.Log.PrintsInfo = true;
            App.Stop();
            Directory.Delete(folder, true);
        }
        for (int i = 0; i < ways.Length; i++) {
            // The other's time divided by ours: 0.30 s against 0.20 s prints 1.50, so above 1 ours
            // is the faster.
            string beside = i == 0 ? "" : $": ours {best[i].Whole / best[0].Whole:0.00} times as fast";
            report.Line($"{ways[i].Name}: callers wait {BenchReport.Text(best[i].Waited)}, all is on the disk after {BenchReport.Text(best[i].Whole)}{beside}");
        }
    }

    static (Action<string>, Action) Ours(string path) {
        GS_Debug.InitLogging(true, true, path);
        return (static text => GS_Debug.Log(text), static () => { App.RunFrames(1); GS_Debug.UnregisterLogMessageReceive(); });
    }

    static (Action<string>, Action) Library(string path) {
        var file = new FileTarget {
            FileName = path, Layout = @"${longdate}${newline}类型:${level}${newline}${message}",
            Encoding = Encoding.UTF8, LineEnding = LineEndingMode.LF, KeepFileOpen = true, AutoFlush = false
        };
        var setting = new LoggingConfiguration();
        // Grow lets the queue pass 10,000 entries instead of dropping messages or holding the
        // callers back; a dropped one would make Check throw.
        setting.AddRuleForAllLevels(new AsyncTargetWrapper(file, 10000, AsyncTargetWrapperOverflowAction.Grow));
        // A factory of its own, so that Shutdown flushes and closes this round's file and touches
        // no other NLog logger.
        var logs = new LogFactory { Configuration = setting };
        var log = logs.GetLogger("bench");
        return (text => log.Info(text), logs.Shutdown);
    }

    static (Action<string>, Action) Queue(string path) {
        // Without a bound TryWrite succeeds until the channel is completed, so its result can be
        // ignored. SingleReader holds because only the task below reads.
        var lines = Channel.CreateUnbounded<(DateTime Time, string Text)>(new() { SingleReader = true });
        var writer = Task.Run(async () => {
            using var file = new StreamWriter(path, false, Encoding.UTF8);
            await foreach (var (time, text) in lines.Reader.ReadAllAsync()) {
                file.WriteLine(time.ToString("yyyy-MM-dd HH:mm:ss.fff", CultureInfo.InvariantCulture));
                file.WriteLine("类型:Info");
                file.WriteLine(text);
            }
        });
        // The time is taken in the caller, as part of what it waits for. Complete lets the reader
        // drain what is left and leave its loop; Wait returns after the StreamWriter is disposed,
        // and so flushed, and rethrows what the task threw.
        return (text => lines.Writer.TryWrite((DateTime.Now, text)), () => { lines.Writer.Complete(); writer.Wait(); });
    }

    /// <summary>
    /// A message counts only if its line has both its beginning and its end, so a torn, mixed or
    /// wrongly encoded line is missed and the count falls short. The order of the messages isn't
    /// compared.
    /// </summary>
    static void Check(string name, string path) {
        var lines = File.ReadAllLines(path);
        int whole = lines.Count(static l => l.StartsWith("line ", StringComparison.Ordinal) && l.EndsWith("汉字🙂", StringComparison.Ordinal));
        int kinds = lines.Count(static l => l.StartsWith("类型:", StringComparison.Ordinal));
        if ((whole, kinds) != (Threads * LinesEach, Threads * LinesEach))
            throw new InvalidDataException($"{name}: {whole} messages and {kinds} kinds of {Threads * LinesEach} arrived whole");
    }

    /// <summary>The seconds that a thread waits, on average, and those until everything is written.</summary>
    static (double, double) Write(Action<string> write, Action finish) {
        double waited = 0;
        // Four writers and the calling thread: nobody passes until all lines are built, so making
        // the strings stays out of both times.
        using var start = new Barrier(Threads + 1);
        var threads = Enumerable.Range(0, Threads).Select(thread => new Thread(() => {
            var lines = Enumerable.Range(0, LinesEach).Select(i => $"line {thread} {i} 汉字🙂").ToArray();
            start.SignalAndWait();
            long begin = Stopwatch.GetTimestamp();
            foreach (var line in lines) write(line);
            double seconds = Stopwatch.GetElapsedTime(begin).TotalSeconds;
            // Adding to a double isn't atomic, hence the lock. A quarter of each thread's time
            // adds up to the average: 2, 4, 4 and 6 s give 4 s.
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
