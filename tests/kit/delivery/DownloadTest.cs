/*
 * Gives download tests an engine without a window, one package of random bytes, two servers that
 * offer it and a running job system. A test cuts files out of the package with Record, starts its
 * downloads, lets Run pass frames until they are through, and compares the result with
 * AssertIsHere. Much of what is set here is static, such as limits, versions and server addresses,
 * so Dispose resets it, and tests that share it must not run side by side.
 */
using Client.Content;
using Delivery;
using Engine;
using Vexmoor.MuliThreadJobWork;

namespace Kit.Tests;

/// <summary>A package on two servers of its own, and the job system that fetches from them.</summary>
public abstract class DownloadTest : IDisposable {
    protected const string Package = "p-world";
    protected readonly string Folder = Directory.CreateTempSubdirectory("download").FullName;
    protected readonly List<string> Errors = [];
    internal readonly DeliveryServer First, Second;
    protected readonly byte[] Content = new byte[400_000];
    /// <summary>
    /// Field initializers run before the constructor, so this holds the limits as they were before
    /// Reload and SetPatience.
    /// </summary>
    readonly (int, int, int, int, int, bool) limits = Limits;

    protected DownloadTest() {
        App.Start(new AppOptions { Mode = AppMode.Headless, PersistentFolder = Folder + "/user", ShippedFolder = Folder });
        // Messages can come from the threads of the workers, hence the lock around the list.
        Log.Written += (text, _, kind) => { if (kind is LogKind.Error or LogKind.Exception) lock (Errors) Errors.Add(text); };
        RuntimeConst.SetFolders(Folder + "/VFS", Folder + "/patch");
        (GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion) = (1, 2);
        // The fixed seed gives the same bytes, and so the same checksums, in each run.
        new Random(1).NextBytes(Content);
        Put(Package, Content);
        (First, Second) = (new(Folder + "/delivery"), new(Folder + "/delivery"));
        UseServers(First, Second);
        DownloadConst.Reload();
        // Comes after Reload, so that these seconds are the ones that count.
        SetPatience(10);
        RS_JobFileWorker.ForceAllocateBuffer = false;
        DownloadBufferFactory.Instance.Init();
        RS_JobFileWorker.InitJobSystem();
    }

    public virtual void Dispose() {
        // The job system ends first, while its servers still answer; the folder goes last, once
        // nothing reads from it or writes to it.
        RS_JobFileWorker.DisposeJobSystem();
        First.Dispose();
        Second.Dispose();
        Limits = limits;
        CdnUrlManager.Instance.SetConnectCdnUrl([]);
        (GameVersionProxy.RemoteGameVersion, GameVersionProxy.RemotePatchVersion) = (0, 0);
        App.Stop();
        Directory.Delete(Folder, true);
        GC.SuppressFinalize(this);
    }

    /// <summary>How many seconds a server may say nothing. Also a right one is slow on a busy machine, so only tests of silence are short of it.</summary>
    protected static void SetPatience(int seconds) => (DownloadConst.ConnectionTimeoutSeconds, DownloadConst.ReadTimeoutSeconds) = (seconds, seconds);

    /// <summary>
    /// Reads and writes six limits as one value. Getter and setter must list them in the same
    /// order, as four of the neighbours are of the same type and a swap would still compile.
    /// </summary>
    static (int, int, int, int, int, bool) Limits {
        get => (
            DownloadConst.ConnectionTimeoutSeconds, DownloadConst.ReadTimeoutSeconds, DownloadConst.JobMaxRetry,
            DownloadConst.ChunkSize, DownloadConst.LargeFileThreshold, DownloadConst.SequenceDownloadEnabled);
        set => (
            DownloadConst.ConnectionTimeoutSeconds, DownloadConst.ReadTimeoutSeconds, DownloadConst.JobMaxRetry,
            DownloadConst.ChunkSize, DownloadConst.LargeFileThreshold, DownloadConst.SequenceDownloadEnabled) = value;
    }

    internal static void UseServers(params DeliveryServer[] servers) =>
        CdnUrlManager.Instance.SetConnectCdnUrl(servers.Select(static server => server.Address));

    protected void Put(string package, byte[] content) {
        // The "1" and "P2" in the path go with the remote versions 1 and 2 set in the constructor.
        string path = $"{Folder}/delivery/{LauncherConfig.ZoneName}/1/P2/Package/{package}";
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllBytes(path, content);
    }

    /// <summary>The record of a part of the package.</summary>
    protected PatchMeta Record(string name, int offset, int size, bool isRight = true) {
        // With isRight false each bit of the second checksum is turned over, so it can't match,
        // while the first one stays right.
        ChecksumUtils.CalculateChecksum(Content, offset, size, out ulong checksum1, out ulong checksum2);
        return new PatchMeta {
            FileName = name, PackageName = Package, Offset = (uint)offset, FileSize = (uint)size,
            Checksum1 = checksum1, Checksum2 = isRight ? checksum2 : ~checksum2
        };
    }

    protected string PathOf(string name) => Path.Combine(Folder, "patch", name);

    /// <summary>It lies in its place, with exactly its bytes, and nothing of it among the downloads.</summary>
    protected void AssertIsHere(PatchMeta file) {
        Assert.True(File.ReadAllBytes(PathOf(file.FileName)).AsSpan().SequenceEqual(Content.AsSpan((int)file.Offset, (int)file.FileSize)), file.FileName);
        // The second half matters too: a file that was copied and not moved would leave its
        // download behind.
        Assert.False(File.Exists(RuntimeUtils.CombinationFullDownloadPath(file.FileName)));
    }

    /// <summary>Frames until it holds.</summary>
    protected static void Run(Func<bool> until) => Assert.True(App.RunUntil(() => {
        // The job system gets its turn before the condition is checked in each frame, so that the
        // condition sees its latest results.
        MuliThreadJobWork.Instance.Update();
        return until();
    }), "it didn't come to that in time");
}
