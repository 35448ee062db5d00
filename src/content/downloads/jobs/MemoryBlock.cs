using Engine;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>
/// What a download hands to the thread that writes: some bytes of a file, or, without bytes, word that the file has ended.
/// From then on it belongs to that thread.
/// </summary>
public sealed partial class MemoryBlock : IPool, IDisposable, IRenewed {
    readonly DownloadMeta own = new();

    /// <summary>The one that was handed over before it.</summary>
    public MemoryBlock? Next;

    public byte[]? Data;

    /// <summary>How many bytes count.</summary>
    public int Size;

    /// <summary>Where they belong in the file.</summary>
    public int Offset;

    public nint FilePtr;

    /// <summary>The block's own copy of the file's record. After the end of a file it tells how that went.</summary>
    public DownloadMeta? Meta;

    /// <summary>The record of the job itself, which tells its blocks from those of others.</summary>
    internal DownloadMeta? Record;

    /// <summary>Where the bytes lie, when it isn't the usual place for what is on its way.</summary>
    internal string? Path;

    /// <summary>Hears of the end of the file.</summary>
    public Action<DownloadMeta>? Callback;

    public long PushToQueueTicks;

    /// <summary>The file has ended.</summary>
    public bool IsComplete;

    /// <summary>It is whole, as far as the download knows: look at it and put it into its place.</summary>
    public bool NeedsChecksum;

    /// <summary>It is not whole, and what has come of it stays for the next time.</summary>
    public bool KeepsRest;

    public bool AllocateBuffer(bool forceAllocate) {
        ReleaseBuffer();
        if ((Data = DownloadBufferFactory.Instance.GetBuffer(forceAllocate)) == null) return false;
        Size = Data.Length;
        return true;
    }

    public void ReleaseBuffer() {
        if (Data == null) return;
        DownloadBufferFactory.Instance.Recycle(Data);
        (Data, Size) = (null, 0);
    }

    public void SetMeta(DownloadMeta? meta) {
        if (meta == null) {
            Meta = null;
            return;
        }
        if (meta.FileNameIndex == 0) {
            AssetLogger.ReleaseLogError($"[SetMeta] Error: meta is null: {meta}, hashcode: {meta.GetHashCode()}");
            return;
        }
        (Meta = own).Clone(Record = meta);
    }

    // ---- the end of a file, on the thread that writes ----

    /// <summary>Puts the file into its place, or drops what came of it, and tells whoever waits.</summary>
    public void OnWriteComplete() {
        if (Meta is not { } meta) return;
        string coming = meta.GetRemoteCachePath(), temp = Path ?? coming;
        bool isChunk = meta.ChunkIndex >= 0;            // stays there, to be joined with the others
        string place = isChunk ? coming : meta.GetLocalPersistentPath();
        if (!meta.Error && NeedsChecksum) {
            var outcome = Check(meta, temp);
            if (outcome == EDownloadError.NoError && temp != place) outcome = Install(meta, temp, place);
            meta.SetErrorType(outcome);
        }
        // Another download of the same file may have found this one's bytes, and put them into their place.
        if (meta.GetErrorType() == EDownloadError.FileMissing && PatchMetaCalculateUtils.ValidateFile(place, meta.FileSize, meta.Checksum1, meta.Checksum2))
            meta.SetErrorType(EDownloadError.NoError);
        if ((!KeepsRest || temp != coming) && (meta.Error || !NeedsChecksum && !isChunk)) DeleteTempFile(temp);
        Callback.Tell(meta);
    }

    // The download has compared the bytes with the checksum as they came. What is left is whether all of them lie there.
    static EDownloadError Check(DownloadMeta meta, string temp) {
        try {
            if (meta.FileSize == 0) File.Create(temp).Dispose();
            var file = new FileInfo(temp);
            if (!file.Exists) {
                AssetLogger.ReleaseLogError("[MemoryBlock] Temp file not found: " + temp);
                return EDownloadError.FileMissing;
            }
            if (file.Length == meta.FileSize) return EDownloadError.NoError;
            AssetLogger.ReleaseLogError("[MemoryBlock] Checksum validation failed for " + meta.FileName);
            return EDownloadError.ChecksumError;
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"[MemoryBlock] Checksum validation {e.GetType().Name} for {meta.FileName}: {e.Message}");
            return FileFault.Of(e);
        }
    }

    static EDownloadError Install(DownloadMeta meta, string temp, string place) {
        try { return RuntimeUtils.ReplaceFile(temp, place) ? EDownloadError.NoError : EDownloadError.IOError; } catch (Exception e) {
            AssetLogger.ReleaseLogError($"[MemoryBlock] Failed to move file {meta.FileName}: {e.Message}");
            return FileFault.Of(e);
        }
    }

    /// <summary>What can't be deleted now goes with its folder.</summary>
    public static void DeleteTempFile(string tempPath) {
        try { File.Delete(tempPath); } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogWarning($"[MemoryBlock] {tempPath} stays for now: {e.Message}");
        }
    }

    public partial void Renew();
    public void Revive() { }

    public void Dispose() {
        ReleaseBuffer();
        Renew();
    }
}
