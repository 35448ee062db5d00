/*
 * Measures pools, events and timers in three benches. Run sets a pool's Pop and Push against new
 * objects and reports what the pools allocate. RunLives keeps thousands of timers alive at once
 * through Live, so that the collector's pauses show as well as the average cost. RunEvents needs a
 * started app; it compares dispatching with a plain C# event, then ticks a crowd of timers.
 */
using System.Diagnostics;
using Engine;
using GlobalEvent;
using Vexmoor.Base;
using Timer = Vexmoor.Base.Timer;

namespace Bench;

public static class PoolBench {
    /// <summary>
    /// Holds a single number, so the pool's own work dominates what is measured.
    /// </summary>
    sealed class Record : IPool, IDisposable {
        public int Number;
        public void Revive() { }
        public void Dispose() => Number = 0;
    }

    sealed class Message : GlobalEventArgBase {
        public int Number;
        public override int EventType => 1;
        /// <summary>
        /// Only an int is taken over: Init(1) stores 1, while a string or a long stores 0.
        /// </summary>
        public override void Init<T>(T value) => Number = value is int number ? number : 0;
    }

    [Bench("base/pools", "taking and returning, beside new objects")]
    public static void Run(BenchReport report) {
        Func<int> ours = static () => {
            var record = HObjectPool<Record>.Pop();
            int number = record.Number = 5;
            HObjectPool<Record>.Push(record);
            return number;
        };
        // Storing each new object in a captured variable makes it escape, so the allocation can't
        // be optimised away.
        Record? last = null;
        report.Compare("pooled object", ours, "new", () => (last = new Record { Number = 5 }).Number);
        Func<long> timer = static () => {
            var timer = HObjectPool<Timer>.Pop();
            timer.TimerId = 5;
            long id = timer.TimerId;
            HObjectPool<Timer>.Push(timer);
            return id;
        };
        Timer? lastTimer = null;
        report.Compare("pooled timer", timer, "new", () => (lastTimer = new Timer { TimerId = 5 }).TimerId);
        // Counts as a use of both variables after the comparisons, so the stores into them keep a
        // purpose.
        GC.KeepAlive((last, lastTimer));
        report.Compare("pooled list of 16", static () => {
            var list = ListPool<int>.Pop();
            for (int i = 0; i < 16; i++) list.Add(i);
            int count = list.Count;
            ListPool<int>.Push(list);
            return count;
        }, "new", static () => {
            // Room for 16 from the start, so the new list is not charged for growing.
            var list = new List<int>(16);
            for (int i = 0; i < 16; i++) list.Add(i);
            return list.Count;
        });

        report.Allocated("pooled object", () => ours());
        report.Allocated("list pool", static () => ListPool<int>.Push(ListPool<int>.Pop(32)));
        report.Allocated("dictionary pool", static () => {
            var map = DictionaryPool<long, int>.Pop();
            for (int i = 0; i < 10; i++) map[i] = i;
            DictionaryPool<long, int>.Push(map);
        });
        // Made outside the measured action, which leaves it empty again, so each call starts from
        // the same state. The values run from 0 to 9, so the early return is not taken and Clear
        // is reached.
        var list = new LinkedListNoGC<int>();
        report.Allocated("linked list", () => {
            for (int i = 0; i < 10; i++) list.AddLast(i);
            list.Remove(5);
            list.RemoveFirst();
            foreach (int value in list) if (value < 0) return;
            list.Clear();
        });
    }

    /// <summary>
    /// 100 a frame for 60 frames means 6,000 timers alive at once, and 20,000 frames make 2,000,000
    /// in a run. The text of the bench below repeats these numbers.
    /// </summary>
    const int EachFrame = 100, Lives = 60, Frames = 20000;

    [Bench("base/pools/life", "100 timers made in each frame that live for 60, over 20,000 frames, beside new objects: with what the collector takes")]
    public static void RunLives(BenchReport report) {
        (double, double, double) most = (double.MaxValue, double.MaxValue, double.MaxValue);
        var (pooled, made) = (most, most);
        // Both kinds run in each round, and Least keeps the smallest of each of the three figures
        // on its own, so a printed line may mix rounds.
        for (int round = 0; round < 5; round++) {
            pooled = Least(pooled, Live(static () => HObjectPool<Timer>.Pop(), static timer => HObjectPool<Timer>.Push(timer)));
            // Nothing to give back here: overwriting the slot drops the last reference and leaves
            // the timer to the collector.
            made = Least(made, Live(static () => new Timer(), static _ => { }));
        }
        report.Line($"pooled: {Told(pooled)}");
        report.Line($"new: {Told(made)}");

        static string Told((double Each, double Stopped, double Longest) life) =>
            $"{BenchReport.Text(life.Each)} each, the collector stopped it for {BenchReport.Text(life.Stopped)}, "
            + $"the longest frame {BenchReport.Text(life.Longest)}";
        static (double, double, double) Least((double, double, double) a, (double, double, double) b) =>
            (Math.Min(a.Item1, b.Item1), Math.Min(a.Item2, b.Item2), Math.Min(a.Item3, b.Item3));
    }

    /// <summary>
    /// The array is a ring with a stretch of EachFrame slots for each frame. A stretch comes round
    /// again after Lives frames, which is how long its timers live.
    /// </summary>
    static (double Each, double Stopped, double Longest) Live(Func<Timer> take, Action<Timer> give) {
        var alive = new Timer?[EachFrame * Lives];
        // Clears away garbage from the run before, so that its collection isn't charged to this
        // one; the pause total is read only afterwards.
        GC.Collect();
        var paused = GC.GetTotalPauseDuration();
        long first = Stopwatch.GetTimestamp(), last = first, longest = 0;
        for (int frame = 0; frame < Frames; frame++) {
            // Frame 61 gives 61 % 60 = 1 and so starts at slot 100, the stretch that frame 1
            // filled.
            int from = frame % Lives * EachFrame;
            // The old hundred go back before new ones are taken, so the pool can serve the frame
            // from them. During the first 60 frames the slots are still null and nothing is
            // returned.
            for (int i = from; i < from + EachFrame; i++) if (alive[i] is { } old) give(old);
            for (int i = from; i < from + EachFrame; i++) (alive[i] = take()).TimerId = i;
            // The end of one frame is the start of the next, so no time falls between frames, and
            // last ends up as the end of the whole run.
            long now = Stopwatch.GetTimestamp();
            (longest, last) = (Math.Max(longest, now - last), now);
        }
        // Divides by all timers made: 0.1 s over 2,000,000 is 50 ns each. The pauses are those
        // since the collection above.
        return (Stopwatch.GetElapsedTime(first, last).TotalSeconds / Frames / EachFrame,
            (GC.GetTotalPauseDuration() - paused).TotalSeconds, (double)longest / Stopwatch.Frequency);
    }

    [Bench("base/events", "100 handlers of an event, 1,000 timers")]
    public static void RunEvents(BenchReport report) {
        string folder = Directory.CreateTempSubdirectory("events").FullName;
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder });
        try {
            int sum = 0;
            GlobalEventManager.Init(8);
            // The 1 here has to agree with Message.EventType, the registered handlers and the
            // GetReuseArg call.
            GlobalEventManager.SetTypeMapping(new() { [1] = typeof(Message) });
            Action<Message>? plain = null;
            // Both sides get 100 handlers that add to the same sum, so one dispatch with Number 1
            // adds 100 either way.
            for (int i = 0; i < 100; i++) {
                GlobalEventManager.RegisterEvent(1, arg => sum += ((Message)arg!).Number);
                plain += message => sum += message.Number;
            }
            Action dispatch = static () => {
                var message = GlobalEventManager.GetReuseArg(1)!;
                message.Init(1);
                GlobalEventManager.DispatchEvent(message);
            };
            // The last function hands over the sum and sets it back to 0, so what one side added
            // doesn't leak into the next reading.
            report.Compare("dispatch", dispatch, "C# event with a new argument",
                () => plain!(new Message { Number = 1 }), () => { int seen = sum; sum = 0; return seen; });
            report.Allocated("dispatch", dispatch);

            var timers = TimerManager.Instance;
            // i % 7 spreads the second argument over 0 to 0.06, so the timers don't all share one
            // value.
            for (int i = 0; i < 1000; i++) timers.AddTimer(() => sum++, i % 7 * 0.01f, -1, false);
            App.RunFrames(1);
            report.Line($"tick of 1,000 timers: {BenchReport.Text(report.Time(timers.OnTick))}");
            // Created once out here, so that the measured action allocates no delegate of its own.
            Action fire = () => sum++;
            report.Allocated("tick of 1,000 timers, one of them new", () => {
                timers.AddTimer(fire, 0, 1, false);
                timers.OnTick();
            });
        } finally {
            // Handlers are dropped before the app stops, and both happen even if a measurement
            // throws.
            GlobalEventManager.UnInit();
            App.Stop();
            Directory.Delete(folder, true);
        }
    }
}
