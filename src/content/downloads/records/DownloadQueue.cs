using Engine;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>How files are asked for.</summary>
public enum DownloadQueueType {
    /// <summary>One file, in pieces.</summary>
    LargeFile,
    /// <summary>Files that lie next to each other.</summary>
    ContinuousBlock,
    /// <summary>Files that don't, in one request.</summary>
    MultiRange,
    SingleFile
}

/// <summary>One request that waits for its turn.</summary>
public sealed partial class DownloadQueue : IPool, IDisposable, IRenewed {
    int _packageNameIndex;

    public int QueueId;
    public DownloadQueueType Type = DownloadQueueType.SingleFile;
    public List<PatchMeta>? Files;
    public bool IsHigh;

    public string PackageName { set => _packageNameIndex = FileNameCache.GetOrRegisterIndex(value); }

    public partial void Renew();
    public void Revive() { }

    public void Dispose() {
        ListPool<PatchMeta>.Push(Files);
        Renew();
    }
}
