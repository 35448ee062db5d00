/*
 * Lays out a package of random bytes, serves it, and fetches its files by two routes. FetchOurs
 * goes through DownloadQueues and the job worker; FetchOther sends range requests with HttpClient.
 * World owns the app, the server and the folders for one comparison, and both routes write below
 * its patch folder, so they must run one after the other. Compare runs each once unmeasured, then
 * lets them take turns and keeps the best figures.
 */
using System.Buffers;
using System.Buffers.Binary;
using System.Diagnostics;
using System.Net.Http.Headers;
using System.Security.Cryptography;
using Client.Content;
using Delivery;
using Engine;
using Vexmoor.MuliThreadJobWork;

namespace Bench;

/// <summary>
/// Downloads from a server on this machine, written and compared with their checksums, beside the base library's client with as many connections.
/// </summary>
public static class DownloadBench {
    /// <summary>
    /// Block is the unit of the allocation figures; FetchOther rents a buffer of four, 128 KiB.
    /// </summary>
    const int Rounds = 3, Block = 32_768;

    [Bench("downloads/small", "5,000 files of 4 to 36 KB, all in one package")]
    public static void Small(BenchReport report) {
        // A fixed seed gives the same sizes in each run. The upper bound is exclusive, so they go
        // from 4,000 to 35,999.
        var random = new Random(1);
        Compare(report, [.. Enumerable.Range(0, 5000).Select(_ => random.Next(4_000, 36_000))]);
    }

    [Bench("downloads/large", "one file of 500 MB")]
    public static void Large(BenchReport report) => Compare(report, [500_000_000]);

    static void Compare(BenchReport report, int[] sizes) {
        using var world = new World(sizes);
        // A single file makes a single batch, so further connections would have nothing to fetch.
        int connections = sizes.Length == 1 ? 1 : DownloadConst.MaxConcurrentJobsDm;
        // One unmeasured turn each, so that compiling and first connections don't count.
        world.FetchOurs();
        world.FetchOther(connections);
        double ours = double.MaxValue, other = double.MaxValue;
        long oursAllocated = long.MaxValue, otherAllocated = long.MaxValue;
        for (int i = 0; i < Rounds; i++) {
            Measure(world.FetchOurs, ref ours, ref oursAllocated);
            Measure(() => world.FetchOther(connections), ref other, ref otherAllocated);
        }
        double megabytes = world.Total / 1e6;
        report.Line($"ours {megabytes / ours:0} MB/s, the base library's client with {connections} connections {megabytes / other:0} MB/s: "
            + $"{other / ours:0.00} times as fast");
        // The last, partly filled block counts too: 500,000,000 bytes are 15,258 full blocks and a
        // rest, so 15,259. It also keeps the divisor above zero.
        var blocks = world.Total / Block + 1;
        report.Line("new memory for each block of 32 KiB, with that of the server in this process: "
            + $"ours {oursAllocated / blocks}, the other {otherAllocated / blocks} bytes");
    }

    /// <summary>
    /// Counts allocations of the whole process, because the work runs on other threads. The exact
    /// count is taken before the clock starts and after it is read, so its cost stays out of the
    /// time. The best time and the least memory may come from different rounds.
    /// </summary>
    static void Measure(Action fetch, ref double best, ref long least) {
        long before = GC.GetTotalAllocatedBytes(true), start = Stopwatch.GetTimestamp();
        fetch();
        best = Math.Min(best, Stopwatch.GetElapsedTime(start).TotalSeconds);
        least = Math.Min(least, GC.GetTotalAllocatedBytes(true) - before);
    }

    /// <summary>A package that holds files of these sizes one after another, and its server.</summary>
    sealed class World : IDisposable {
        const string Package = "p-bench";

        readonly string folder = Directory.CreateTempSubdirectory("downloads").FullName;
        readonly DeliveryServer server;
        readonly List<PatchMeta> files = [];
        readonly HttpClient client = new();

        public World(int[] sizes) {
            App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = folder + "/user", ShippedFolder = folder });
            RuntimeConst.SetFolders(folder + "/VFS", folder + "/patch");
            (GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion) = (1, 1);
            // FetchOther asks for the same 1/P1/Package path, so the two have to change together.
            string package = $"{folder}/delivery/{LauncherConfig.ZoneName}/1/P1/Package/{Package}";
            Directory.CreateDirectory(Path.GetDirectoryName(package)!);
            using (var to = File.Create(package))
                for (int i = 0; i < sizes.Length; i++) {
                    byte[] data = new byte[sizes[i]];
                    // Seeded with the index, so the bytes differ between files but repeat from run
                    // to run.
                    new Random(i).NextBytes(data);
                    ChecksumUtils.CalculateChecksum(data, 0, data.Length, out ulong checksum1, out ulong checksum2);
                    // Total still excludes this file, so it is the file's offset: sizes 5000 and
                    // 7000 give offsets 0 and 5000. Offsets are uint, so the package must stay
                    // below 4 GiB.
                    files.Add(new() {
                        FileName = $"{i % 100}/{i}", PackageName = Package, FileSize = (uint)data.Length, Offset = (uint)Total,
                        Checksum1 = checksum1, Checksum2 = checksum2,
                    });
                    to.Write(data);
                    Total += data.Length;
                }
            server = new(folder + "/delivery");
            // Needs the server to exist, since the address comes from it.
            CdnUrlManager.Instance.SetConnectCdnUrl([server.Address]);
            DownloadConst.Reload();
            DownloadBufferFactory.Instance.Init();
            RS_JobFileWorker.InitJobSystem();
        }

        public long Total { get; private set; }

        public void FetchOurs() {
            Clean();
            // Set before any job starts, because End may lower it at once.
            int left = files.Count, failed = 0;
            // Called as each file ends, perhaps on several threads. A failure is counted before
            // left goes down, so whoever sees left at 0 also sees all the failures.
            void End(DownloadMeta file) {
                if (file.Error) Interlocked.Increment(ref failed);
                Interlocked.Decrement(ref left);
            }
            var queues = new DownloadQueues();
            queues.OrganizeFilesByPriority(files, DownloadManager.PRIORITY_HIGH);
            while (queues.TryTake(0, out var queue)) {
                if (queue!.Type == DownloadQueueType.LargeFile) {
                    new LargeFileDownload(queue.Files![0], true, null, End).Start();
                    continue;
                }
                foreach (var batch in Batches(queue.Files!)) {
                    // One range from the start of the first file to the end of the last: files at
                    // 0 and 5000 with sizes 5000 and 7000 give offset 0 and size 12,000. This
                    // relies on a batch being in package order.
                    var source = new RemoteMeta {
                        filename = Package, offset = batch[0].Offset, size = batch[^1].Offset + batch[^1].FileSize - batch[0].Offset,
                    };
                    MuliThreadJobWork.Instance.AddJob(RS_JobFileWorker.DownLoad(source, batch, End, true)!, true);
                }
            }
            // This thread has to keep calling Update while the jobs run, so it polls instead of
            // blocking. The sleep can add a little to the measured time.
            while (Volatile.Read(ref left) > 0) {
                MuliThreadJobWork.Instance.Update();
                Thread.Sleep(1);
            }
            // A run with failures throws, so its time never enters the result.
            if (failed > 0) throw new InvalidOperationException($"{failed} files did not come");
        }

        // As the launcher makes them.
        static IEnumerable<List<DownloadMeta>> Batches(List<PatchMeta> files) {
            var batch = new List<DownloadMeta>();
            long size = 0;
            foreach (var file in files) {
                var record = new DownloadMeta();
                record.Init(file);
                batch.Add(record);
                // A batch closes once it reaches the limit, so it may exceed it by part of its
                // last file: with a limit of 100, sizes 60, 60 and 60 give batches of 120 and 60.
                if ((size += file.FileSize) < (long)DownloadConst.DownloadRequestLimitSize) continue;
                // The caller keeps this list while its download runs, so a new one is begun
                // instead of clearing it.
                yield return batch;
                (batch, size) = ([], 0);
            }
            // The last files seldom reach the limit exactly; without this they would not be
            // fetched.
            if (batch.Count > 0) yield return batch;
        }

        // Asks for the same ranges, and compares each file while it is written, as whoever needs it fast would.
        public void FetchOther(int connections) {
            Clean();
            string url = $"{CdnUrlManager.Instance.GetReachableCdnUrl()}/1/P1/Package/{Package}";
            Parallel.ForEachAsync(Batches(files), new ParallelOptions { MaxDegreeOfParallelism = connections }, async (batch, cancel) => {
                // The end of an HTTP range is inclusive, hence the 1 less: 12,000 bytes from 0 are
                // 0 to 11,999.
                var range = new RangeHeaderValue(batch[0].Offset, batch[^1].Offset + batch[^1].FileSize - 1);
                using var request = new HttpRequestMessage(HttpMethod.Get, url) { Headers = { Range = range } };
                // Returns once the headers are there, so the body is streamed and not first
                // gathered in memory.
                using var response = await client.SendAsync(request, HttpCompletionOption.ResponseHeadersRead, cancel);
                using var from = await response.Content.ReadAsStreamAsync(cancel);
                using var digest = IncrementalHash.CreateHash(HashAlgorithmName.MD5);
                byte[] block = ArrayPool<byte>.Shared.Rent(Block * 4);
                foreach (var file in batch) {
                    string path = Path.Combine(folder, "patch", file.FileName);
                    Directory.CreateDirectory(Path.GetDirectoryName(path)!);
                    using var to = File.OpenHandle(path, FileMode.Create, FileAccess.Write, preallocationSize: file.FileSize);
                    // Reads no further than the end of this file, since the next one follows in
                    // the same stream. Asking for at least one byte makes an early end of the
                    // stream throw instead of looping on zero.
                    for (long written = 0; written < file.FileSize;) {
                        int count = await from.ReadAtLeastAsync(block.AsMemory(0, (int)Math.Min(block.Length, file.FileSize - written)), 1, true, cancel);
                        digest.AppendData(block, 0, count);
                        await RandomAccess.WriteAsync(to, block.AsMemory(0, count), written, cancel);
                        written += count;
                    }
                    // Also resets the digest, so that the next file of the batch starts afresh.
                    if (BinaryPrimitives.ReadUInt64BigEndian(digest.GetHashAndReset()) != file.Checksum1) throw new InvalidDataException(file.FileName);
                }
                ArrayPool<byte>.Shared.Return(block);
            }).Wait();
        }

        /// <summary>
        /// Gives each fetch an empty folder, so no route finds files from the one before. The
        /// folder must exist by then, as Delete throws otherwise.
        /// </summary>
        void Clean() {
            Directory.Delete(folder + "/patch", true);
            Directory.CreateDirectory(folder + "/patch");
        }

        /// <summary>
        /// The job system, server and app are stopped before the folder that they work in is
        /// deleted.
        /// </summary>
        public void Dispose() {
            RS_JobFileWorker.DisposeJobSystem();
            server.Dispose();
            client.Dispose();
            App.Stop();
            Directory.Delete(folder, true);
        }
    }
}
