/*
 * Measures the resource system from the bottom up: hashing a path, loading the index, reading out
 * of a pack, and whole requests for texts and for objects. The benches with files each open a
 * Game, which starts a headless engine on a temporary folder and removes both at the end. They
 * write their index, packs or built content there first and only then initialise the singleton
 * under test, which they shut down again before the folder goes. Where a figure needs a yardstick,
 * the same bytes are also read in the plainest way.
 */
using System.Diagnostics;
using Builder;
using Client.Content;
using Engine;
using Vexmoor;
using ZkAsset;

namespace Bench;

public static class ResourceBench {
    [Bench("resource/key", "the key of a path, which every request needs")]
    public static void Keys(BenchReport report) {
        const string path = "UI_Sys_Main_MainMenuWidget.prefab";
        report.Line($"one key: {BenchReport.Text(report.Time(static () => MurmurHash.GetLowerHashCode(path)))}");
        report.Allocated("one key", static () => MurmurHash.GetLowerHashCode(path));
    }

    [Bench("resource/index", "an index of 300,000 records is read and made ready, beside reading its file and touching every byte")]
    public static unsafe void Index(BenchReport report) {
        using var game = new Game();
        // The fixed seed gives the same keys in each run, so that figures of different runs can be
        // compared.
        var random = new Random(1);
        ulong Key() => (ulong)random.NextInt64();
        var files = Enumerable.Range(0, 60_000).Select(_ => Key()).ToArray();
        // 250,000 records share 60,000 files, so about four assets point to the same one. With the
        // 50,000 records below that makes 300,000.
        var bundles = Enumerable.Range(0, 250_000).Select(_ => new IndexRecord(Key(), LoadType.Texture, 0, files[random.Next(files.Length)], Key())).ToList();
        var bytes = Enumerable.Range(0, 50_000).Select(_ => { ulong key = Key(); return new IndexRecord(Key(), LoadType.Txt, 0, key, key); }).ToList();
        string file = Path.Combine(game.Vfs, AssetMetaMapper.FileName);
        PackFiles.WriteIndex(file, bundles, bytes, []);
        long sum = 0;
        double ready = report.Time("reading and indexing", static () => AssetMetaMapper.Instance.Load(true));
        // The file is read anew in each round, as the index load does too, so the ratio compares
        // the work done on top of reading.
        double touched = report.Time("reading and touching", () => {
            var view = LoadBytesUtils.LoadDataFromFilePath(file, false);
            var data = new ReadOnlySpan<byte>((void*)view.pointer, view.length);
            for (int i = 0; i < data.Length; i++) sum += data[i];
            // The view is unmanaged memory that the garbage collector does not free, so each round
            // has to give back its own.
            LoadBytesUtils.ReleaseUnmanagedView(ref view);
        });
        report.Line($"so it takes {ready / touched:0.00} times as long");
        // The lookups move about within the first 1,000 bundle records, and drawing the random
        // number is part of the time. The allocation below uses one fixed record instead.
        report.Line($"finding a record: {BenchReport.Text(report.Time(() => AssetMetaMapper.Instance.GetAssetMeta(bundles[random.Next(1000)].Asset)))}");
        report.Allocated("finding a known record", () => AssetMetaMapper.Instance.GetAssetMeta(bundles[5].Asset));
        AssetMetaMapper.Instance.Uninit();
    }

    [Bench("resource/packs", "a file of 64 KiB out of a pack of 200, beside one that lies alone")]
    public static void Packs(BenchReport report) {
        using var game = new Game();
        var random = new Random(1);
        // Keys run from 1 to 200 while the list counts from 0, so the file with key 150 is
        // content[149]. Both sides of the comparison therefore read the same 64 KiB.
        var content = Enumerable.Range(1, 200).Select(i => { var data = new byte[64 << 10]; random.NextBytes(data); return ((ulong)i, data); }).ToList();
        var meta = new BytesFileMeta { FileNameHash = 150, VFSNameHash = 0xabc };
        PackFiles.WritePack(meta.VFSFullPath, content);
        string alone = game.Vfs + "/alone";
        File.WriteAllBytes(alone, content[149].Item2);
        report.Compare("out of the pack", () => Sum(VFSLoader.LoadDataViewFromVFS(meta)),
            "alone", () => Sum(LoadBytesUtils.LoadDataFromFilePath(alone, false)));
        // Adds up eight bytes at a time, 8,192 steps for 64 KiB, so that the data is really
        // touched on both sides. A rest of fewer than eight bytes would be left out. It also
        // releases the view, which the caller must not use afterwards.
        static unsafe long Sum(Vexmoor.Base.UnmanagedDataView view) {
            long sum = 0;
            foreach (long part in new ReadOnlySpan<long>((void*)view.pointer, view.length / 8)) sum += part;
            LoadBytesUtils.ReleaseUnmanagedView(ref view);
            return sum;
        }
    }

    [Bench("resource/requests", "2,000 assets are asked for at once")]
    public static void Requests(BenchReport report) {
        using var game = new Game();
        const int count = 2000;
        var pack = new List<(ulong, byte[])>();
        var records = new List<IndexRecord>();
        for (int i = 0; i < count; i++) {
            // The record is found by the hash of the very name that is asked for below, and the
            // same key marks the content in the pack. The number 0xabc in the record has to match
            // the pack's file name, abc.bytes.
            ulong key = MurmurHash.GetLowerHashCode($"note{i}.txt");
            pack.Add((key, System.Text.Encoding.UTF8.GetBytes($"note {i}")));
            records.Add(new(key, LoadType.Txt, 0, key, 0xabc));
        }
        PackFiles.WritePack(game.Vfs + "/abc.bytes", pack);
        PackFiles.WriteIndex(Path.Combine(game.Vfs, AssetMetaMapper.FileName), [], records, []);
        NewResourceManager.Instance.Init();
        for (int round = 0; round < 3; round++) {
            int answered = 0, frames = 0;
            (double Milliseconds, int Count) slowest = default;
            // ToList sends all requests now; without it the query would stay lazy and nothing
            // would be asked for. The watch starts afterwards, so the asking itself is not in the
            // time.
            var handles = Enumerable.Range(0, count).Select(i => NewResourceManager.Instance.AsyncLoadAsset($"note{i}.txt", _ => answered++)).ToList();
            var watch = Stopwatch.StartNew();
            // Answers come while Update runs. The limit on frames ends the loop even if some never
            // arrive, and the report then shows fewer than 2,000.
            while (answered < count && frames++ < 1000) {
                NewResourceManager.Instance.Update(0.016f);
                // Time and count are kept as a pair, so the report names the number of starts that
                // belongs to the slowest frame.
                if (AssetLoader.Instance.LastStart.Milliseconds > slowest.Milliseconds) slowest = AssetLoader.Instance.LastStart;
            }
            report.Line($"{(round == 0 ? "first time" : "again")}: {answered} answers in {frames} frames and {watch.Elapsed.TotalMilliseconds:0.0} ms; "
                + $"the slowest frame started {slowest.Count} in {slowest.Milliseconds:0.00} ms, and {count / 10} have to in each");
            // Giving back comes after the report and so stays out of the time. The forced deferred
            // delete keeps it from spilling into the first frames of the next round.
            foreach (var handle in handles) handle.Dispose();
            AssetLoader.Instance.HandleDeferredDelete(true);
        }
        report.Allocated("an idle frame", static () => NewResourceManager.Instance.Update(0.0001f));
        NewResourceManager.Instance.Uninit();
    }

    [Bench("resource/objects", "400 copies of 16 templates, with meshes and materials of their own, come out of packs")]
    public static void Objects(BenchReport report) {
        using var game = new Game();
        string source = game.Folder + "/in";
        Directory.CreateDirectory(source + "/game");
        for (int i = 0; i < 16; i++) {
            // The size grows with the number, so the 16 meshes differ from each other and each
            // template has one of its own.
            File.WriteAllText($"{source}/game/shape{i}.mesh.json", $$"""{ "shapes": [ { "shape": "Sphere", "size": [{{i + 1}}, 1, 1] } ] }""");
            File.WriteAllText($"{source}/game/look{i}.json", """{ "type": "Material", "shader": "Standard" }""");
            File.WriteAllText($"{source}/game/thing{i}.object.json", $$"""
                {
                    "components": [ { "type": "MeshRenderer", "mesh": "game/shape{{i}}.mesh.json", "material": "game/look{{i}}.json" } ],
                    "children": [ { "name": "light" } ]
                }
                """);
        }
        // The build turns the sources into packs in the game folder, so it has to be finished
        // before the manager starts.
        new ContentBuild(source, game.Folder, game.Folder + "/cache", "", static _ => { }).Run();
        RuntimeConst.SetFolders(game.Vfs, game.Folder + "/patch");
        NewResourceManager.Instance.Init();
        for (int round = 0; round < 4; round++) {
            int answered = 0, frames = 0;
            double slowest = 0, whole = 0;
            // 400 requests over 16 names ask for each template 25 times.
            var handles = Enumerable.Range(0, 400).Select(i => NewResourceManager.Instance.AsyncLoadAsset($"thing{i % 16}.prefab", _ => answered++)).ToList();
            while (answered < handles.Count && frames++ < 10000) {
                // A frame here is the manager's update and the engine's frame together, as a load
                // can cost time in either.
                long start = Stopwatch.GetTimestamp();
                NewResourceManager.Instance.Update(0.016f);
                App.RunFrames(1);
                double spent = Stopwatch.GetElapsedTime(start).TotalMilliseconds;
                (slowest, whole) = (Math.Max(slowest, spent), whole + spent);
            }
            report.Line($"{(round == 0 ? "first time, code compiled too" : "again")}: {answered} copies in {frames} frames, "
                + $"{whole:0.0} ms in all, the slowest frame took {slowest:0.00} ms");
            foreach (var handle in handles) handle.Dispose();
            // Handles go first, then the pooled copies, then what was waiting for deletion, so
            // that the next round does not start with copies left in the pools.
            PrefabPoolManager.Instance.ClearAllPools();
            AssetLoader.Instance.HandleDeferredDelete(true);
        }
        NewResourceManager.Instance.Uninit();
    }

    // A game folder of its own, and an engine without a window.
    sealed class Game : IDisposable {
        public string Folder { get; } = Directory.CreateTempSubdirectory("bench").FullName;

        public Game() {
            App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Folder + "/user" });
            Directory.CreateDirectory(Vfs);
            // The folders must be set before a bench loads anything, as the resource code finds
            // its files through them.
            RuntimeConst.SetFolders(Vfs, Folder + "/patch");
        }

        public string Vfs => Folder + "/VFS";

        public void Dispose() {
            // The engine stops first, because it may still use files in the folder that is deleted
            // next.
            App.Stop();
            Directory.Delete(Folder, true);
        }
    }
}
