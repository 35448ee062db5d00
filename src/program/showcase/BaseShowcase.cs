/*
 * Puts the program's basic services to work in two strands that run side by side. Each update uses
 * a pooled event, the timers and a pooled object, and counts the memory they take. Meanwhile a
 * routine goes through jobs, log, table, archive and downloads in turn, and yields while other
 * threads work. Both strands write to one page, and results are compared with what is expected; a
 * mismatch is logged and the run goes on. Whether a game already runs around it decides who
 * starts, updates and stops the job queue and the log.
 */
using System.Collections;
using System.Diagnostics;
using System.IO.Compression;
using System.Net.Http.Headers;
using Client.Base;
using Client.Content;
using Engine;
using Engine.Graphics;
using Engine.Scenes;
using GlobalEvent;
using Vexmoor;
using Vexmoor.Base;
using Vexmoor.MuliThreadJobWork;
using Vexmoor.Runtime.Resource.JobManagerSystem;
using ZkAsset;

namespace Client.Showcase;

/// <summary>
/// What every other part stands on, at work: events, timers, pools, jobs, the log, tables, downloads and archives.
/// Without a window it runs for 10,000 frames, then the program ends.
/// </summary>
public sealed partial class BaseShowcase : Component {
    /// <summary>
    /// The first 1,000 frames stay out of the memory count, since first use compiles code and fills
    /// pools.
    /// </summary>
    const int Frames = 10000, WarmFrames = 1000;

    readonly GlobalEventDispatcher<GlobalEventArgBase> bus = new();
    readonly ArrayObjectPoolFactory<GlobalEventArgBase> bells = ArrayObjectPoolFactory<GlobalEventArgBase>.New(Bell.Id + 1);
    BasePage page = null!;
    Vexmoor.Base.Timer? timer;
    string folder = "";
    int frames, events, firings;
    long allocated;
    bool told;
    bool isAlone;                                       // a game around it has its own log and jobs, and goes on with them

    protected override void OnCreated() {
        isAlone = !NewResourceManager.Instance.IsInited;            // asked only now: the last scene may have had it until then
        page = new(Transform, "What carries the rest", "Jobs", "Log", "Table", "Download", "Archive", "Events");
        folder = Directory.CreateTempSubdirectory("showcase").FullName;
        // Adds up strokes, not calls; each frame's bell has one stroke, so the sum must equal the
        // frame count at the end.
        bus.RegisterEvent(Bell.Id, new(bell => events += ((Bell)bell!).Strokes), false);
        TimerManager.Instance.Init();
        timer = TimerProxy.AddTimer(() => firings++, 0.1f, -1, false);
    }

    protected override void OnStart() => StartRoutine(Tell());

    /// <summary>
    /// Only the work between the two readings of this thread's allocation counter is measured. Text
    /// for the page is built after that, since a new string would count as new memory.
    /// </summary>
    protected override void OnUpdate() {
        long before = GC.GetAllocatedBytesForCurrentThread();
        var bell = bells.Get(Bell.Id, typeof(Bell))!;
        bell.Init(1);
        bus.DispatchEvent(Bell.Id, bell);
        bells.Return(Bell.Id, bell);
        TimerProxy.OnTickAlone();
        var boat = HObjectPool<Boat>.Pop();
        boat.Position = frames;
        HObjectPool<Boat>.Push(boat);
        if (++frames > WarmFrames) allocated += GC.GetAllocatedBytesForCurrentThread() - before;

        if (frames % 30 == 0) page.Tell("Events", Figures);
        // Needs both: if the tour is still busy at frame 10,000, the run goes on until it is told.
        if (frames >= Frames && told && App.Options.Mode == AppMode.Headless) App.Quit();
    }

    string Figures => $"{frames:N0} frames: {events:N0} events, {firings:N0} timers and {frames:N0} pooled boats took {allocated} bytes of new memory";

    protected override void OnDestroyed() {
        Log.Info(Figures);
        TimerProxy.RemoveTimer(timer);
        if (isAlone) {                                  // else a player may leave at any time
            Expect(events == frames && firings > 0 && allocated == 0, "events, timers and pools");
            Expect(told, "the end of the tour");
            MuliThreadJobWork.Instance.Uninit();
        }
        Directory.Delete(folder, true);
    }

    // ---- The tour

    IEnumerator Tell() {
        yield return RunJobs();                         // first, for its workers write many lines
        yield return WriteLog();
        yield return KeepTable();
        Unpack();
        yield return Download(1);
        // Set after the first download, so that a run without a window need not sit through the
        // slow repeat.
        told = true;
        yield return Download(32);                      // once more, so slowly that one sees it
    }

    IEnumerator WriteLog() {
        if (isAlone) GS_Debug.InitLogging(true, true, folder + "/Logs");
        // Shares writing and deletion too, because the log may hold this file open. Moving to the
        // end keeps earlier entries out of the count.
        using var file = new FileStream(GS_Debug.m_kFilePath!, FileMode.Open, FileAccess.Read, FileShare.ReadWrite | FileShare.Delete);
        file.Seek(0, SeekOrigin.End);
        GS_Debug.Log("The lighthouse is lit");
        const int count = 5;
        var boats = Task.Run(() => {
            for (int i = 1; i <= count; i++) GS_Debug.LogFormat(LogKind.Info, true, "Boat {0} is back", i);
        });
        yield return Until(() => boats.IsCompleted);
        if (isAlone) GS_Debug.UnregisterLogMessageReceive();
        Log.Flush();
        GS_Debug.WriteAllLog();
        // Reads on from the position set before the boats were logged, so pending entries have to
        // be written out first.
        string[] lines = new StreamReader(file).ReadToEnd().Split('\n');
        // Each entry has a line with its time, one with its kind, and its text.
        var boatLines = Enumerable.Range(2, Math.Max(0, lines.Length - 2)).Where(i => lines[i].StartsWith("Boat ", StringComparison.Ordinal));
        // The time is the last word of the line two above each boat. Indexes start at 2 so that i
        // - 2 stays valid, and Math.Max turns a text of one line into an empty range instead of an
        // exception.
        Say("Log", string.Join('\n', boatLines.Select(i => $"{lines[i - 2].Split(' ')[^1]}  {lines[i]}")));
        Expect(lines.Count(l => l.StartsWith("Boat ", StringComparison.Ordinal)) == count, "the log file");
    }

    IEnumerator RunJobs() {
        const int count = 40, portion = 16;
        var queue = MuliThreadJobWork.Instance;
        if (isAlone) queue.Init(Environment.ProcessorCount, portion);
        // Workers raise done, hence Interlocked; the other counters change only in the delivery
        // callbacks.
        int done = 0, delivered = 0, last = -1;
        var portions = new List<int>();
        for (int i = 0; i < count; i++) {
            queue.AddJob(new Counting { Done = () => Interlocked.Increment(ref done) }, _ => {
                // A new frame number opens a new portion, and last starts at -1 so that the first
                // delivery opens one too. Forty jobs at no more than 16 a frame could give 16, 16,
                // 8.
                if (last != frames) portions.Add(0);
                (last, portions[^1]) = (frames, portions[^1] + 1);
                delivered++;
            }, true);
        }
        if (isAlone) queue.Update();                    // starts the workers; delivery waits until all have finished
        yield return Until(() => done == count);
        // Yields before each update, so that the deliveries of two updates fall in different
        // frames and count as separate portions.
        while (delivered < count) {
            yield return null;
            if (isAlone) queue.Update();
            page.Fill("Jobs", (float)delivered / count);
        }
        Say("Jobs", $"{count} came back to the main thread in portions of {string.Join(", ", portions)}");
        // The portion size is checked only if it was set here; a game around it may use another.
        Expect(!isAlone || portions.Max() <= portion, "the job queue");
    }

    IEnumerator KeepTable() {
        const string name = "showcase.db";
        var tables = SqliteManager.Instance;
        tables.ConnectOrCreateDataBase(name);
        var table = tables.OpenDataBase(name)!;
        table.CreateTableIfNotExists("boat", ["name", "crew"], ["TEXT", "INTEGER"]).Close();
        // Clears rows that an interrupted run may have left, which would spoil the exact
        // comparison at the end.
        table.DeleteContents("boat").Close();
        table.Insert("boat", ["'Swallow'", "2"]).Close();
        // This name has an apostrophe inside its quotes, and the last check wants it back
        // unchanged.
        table.Insert("boat", ["'Old Tom's'", "3"]).Close();
        table.Insert("boat", ["'Heron'", "1"]).Close();
        yield return null;
        var found = new List<(string First, string Second)> { ("boat", "crew") };
        // The reader is closed with this statement, before the database is closed and its file
        // deleted.
        using (var rows = table.SelectOrderDESC("boat", "crew"))
            while (rows.Read()) found.Add((rows.GetString(0), $"{rows.GetInt32(1)}"));
        page.List("Table", found);
        tables.CloseDataBase(name);
        File.Delete(tables.dbFolderPath + name);        // it lay among those of the player
        Expect(found is [_, ("Old Tom's", "3"), ("Swallow", "2"), ("Heron", "1")], "the table");
    }

    /// <summary>
    /// Fetches 4 MiB as four ranges of 1,048,576 bytes at once into one buffer. The number handed
    /// to the server is divided by slower: 32 gives 131,072.
    /// </summary>
    IEnumerator Download(int slower) {
        const int size = 4 << 20, ranges = 4, part = size / ranges;
        var file = new byte[size];
        new Random(1).NextBytes(file);
        string served = Directory.CreateDirectory(folder + "/served").FullName;
        File.WriteAllBytes(served + "/harbour.pack", file);
        using var server = PracticeDelivery.Open(served, size / slower);
        // Without a server only this routine ends; the tour goes on and still counts as told.
        if (server == null) {
            Say("Download", "There is no delivery server beside this program");
            yield break;
        }
        var received = new byte[size];
        // ToArray starts the four fetches now and keeps their tasks; a lazy sequence would fetch
        // again at each enumeration. The ranges do not overlap, so the buffer needs no lock.
        var parts = Enumerable.Range(0, ranges).Select(i => Fetch(server.Address + "/harbour.pack", received, i * part, part)).ToArray();

        var watch = Stopwatch.StartNew();
        long before = GlobalDownRateLimiter.Instance.GetTotalDownloadedBytes();
        while (!parts.All(p => p.IsCompleted)) {
            double until = watch.Elapsed.TotalSeconds + 0.1;
            yield return Until(() => watch.Elapsed.TotalSeconds > until || parts.All(p => p.IsCompleted));
            long bytes = GlobalDownRateLimiter.Instance.GetTotalDownloadedBytes() - before;
            // The average since the start, not the speed of the moment: 2,097,152 bytes after 2
            // seconds give 1,024 KiB/s.
            JobDefine.DownSpeed = (float)(bytes / 1024.0 / watch.Elapsed.TotalSeconds);
            Say("Download", $"{bytes * 100 / size} % of 4 MiB\n{JobDefine.DownSpeed:N0} KiB/s");
            page.Fill("Download", (float)bytes / size);
        }
        // A failed fetch counts as completed too, so the loop above still ends; its exception
        // comes to light here.
        foreach (var fetch in parts) if (fetch.Exception is { } e) Log.Exception(e.InnerException!);
        Expect(received.AsSpan().SequenceEqual(file), "the downloaded file");
    }

    static async Task Fetch(string address, byte[] into, int from, int length) {
        // Both ends of an HTTP range are inclusive, hence the - 1: the second part asks for bytes
        // 1048576 to 2097151.
        using var answer = await MultiCdnGateRouter.SharedInstance.ReqDataAsync(address, new RangeHeaderValue(from, from + length - 1), default);
        await using var body = await answer.Content.ReadAsStreamAsync();
        // Ends when the body is over or the part is full, since reading into an empty slice gives
        // 0. The limiter is awaited after each read, so it can hold back the next one.
        for (int at = 0, count; (count = await body.ReadAsync(into.AsMemory(from + at, length - at))) > 0; at += count)
            await GlobalDownRateLimiter.Instance.WaitIfNeeded(count, (int)LoadGroupTag.Default, false);
    }

    void Unpack() {
        string[] names = ["harbour/pier.txt", "harbour/lantern.txt", "../outside.txt"];
        var packed = new MemoryStream();
        using (var archive = new ZipArchive(packed, ZipArchiveMode.Create, leaveOpen: true))
            foreach (var name in names) {
                // An archive in the making takes one open entry at a time, so each writer is
                // closed before the next entry begins.
                using var text = new StreamWriter(archive.CreateEntry(name).Open());
                text.Write($"This is {name}");
            }
        int refused = ZipUtils.UnZip(packed.ToArray(), folder + "/unpacked", true);
        var files = Directory.GetFiles(folder + "/unpacked", "*", SearchOption.AllDirectories);
        bool IsThere(string name) => files.Any(file => file.EndsWith(name, StringComparison.Ordinal));
        page.List("Archive", [("file", ""), .. names.Select(name => (name, IsThere(name) ? "unpacked" : "refused"))]);
        // The third name climbs out of the unpack folder to the one above; it must be counted as
        // refused and leave no file there.
        Expect(files.Length == 2 && refused == 1 && !File.Exists(folder + "/outside.txt"), "the archive");
    }

    void Say(string part, string text) {
        Log.Info($"{part}: {text}");
        page.Tell(part, text);
    }

    static void Expect(bool holds, string what) {
        if (!holds) Log.Error($"Not as expected: {what}");
    }

    /// <summary>Waits for other threads; test runs make frames much faster than these can work.</summary>
    static Wait Until(Func<bool> done) => new Condition(done);

    /// <summary>
    /// Asks, sleeps 1 ms if the answer is no, and asks again. So done may run twice per check and
    /// must have no side effects.
    /// </summary>
    sealed class Condition(Func<bool> done) : Wait {
        public override bool IsOver(double gameTime, double realTime) {
            if (!done()) Thread.Sleep(1);
            return done();
        }
    }

    sealed class Bell : GlobalEventArgBase {
        public const int Id = 1;
        public int Strokes;
        public override int EventType => Id;
        /// <summary>
        /// Overwrites what the pooled bell carried before; a value that is not an int gives 0
        /// strokes.
        /// </summary>
        public override void Init<T>(T value) => Strokes = value is int strokes ? strokes : 0;
    }

    sealed class Boat : IPool, IDisposable {
        public int Position;
        public void Revive() { }
        public void Dispose() => Position = 0;
    }

    sealed class Counting : MJ_JobWorker {
        public required Action Done;

        public override void Action() {
            m_iFrameMs = 0;
            Thread.Sleep(5);
            // Marked finished before it is counted, so that once the count reaches 40 no job is
            // still unfinished.
            SetFinish();
            Done.Tell();
        }

        /// <summary>
        /// Each job is made with new for a single use, so there is no pool to go back to.
        /// </summary>
        public override void RecycleToPool() { }
    }
}
