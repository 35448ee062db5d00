using Vexmoor;
using Vexmoor.Base;

namespace Client.Content;

/// <summary>Writes all downloads, block by block in the order they were handed over, and finishes each file. It has a thread of its own.</summary>
public sealed class JobWriteFileThread : RS_JobFileWorker {
    const int ThreadWaitTime = 5;                       // milliseconds, until it looks whether it should end
    const int GoOn = 1, BeginAnew = 2;                  // ways to open a file for writing

    readonly Dictionary<DownloadMeta, OpenFile> _pathFPtr = new(ReferenceEqualityComparer.Instance);          // by the record of their job
    Thread? thread;
    volatile bool isStopping;

    public void Start() {
        m_eKind = JobKindDefine.JobKind.WriteFile;
        isStopping = false;
        thread = new Thread(Action) { IsBackground = true, Name = "download-write" };
        thread.Start();
    }

    /// <summary>Waits until everything is written.</summary>
    public void Stop() {
        isStopping = true;
        thread?.Join();
        thread = null;
    }

    public override void Action() {
        while (true) {
            bool isLast = isStopping;                   // asked first: what was handed over before it is still written
            var block = Reverse(FetchWriteList(ThreadWaitTime));
            if (block == null && isLast) break;
            while (block != null) {
                var next = block.Next;
                try {
                    if (block.IsComplete) Complete(block);
                    else WriteBlock(block);
                } catch (Exception e) {                 // of a callback, mostly; later downloads need this thread
                    AssetLogger.ReleaseLogError($"[JobWriteFileThread] {block.Meta?.FileName}: {e}");
                }
                RecycleBlock(block);
                block = next;
            }
        }
        foreach (var file in _pathFPtr.Values) if (file.Handle != 0) FileStreamNI.CloseFile(file.Handle);
        _pathFPtr.Clear();
    }

    static MemoryBlock? Reverse(MemoryBlock? newest) {
        MemoryBlock? oldest = null;
        while (newest != null) (oldest, newest.Next, newest) = (newest, oldest, newest.Next);
        return oldest;
    }

    // A write that fails is remembered until the file ends: its requester then hears of the disk, and no server is blamed.
    void WriteBlock(MemoryBlock block) {
        if (block.Meta is not { FileNameIndex: > 0 } meta) {
            AssetLogger.ReleaseLogError("[JobWriteFileThread] FileName is null or empty, recycling block");
            return;
        }
        if (!_pathFPtr.TryGetValue(block.Record!, out var file)) _pathFPtr[block.Record!] = file = Open(meta, block.Offset);
        if (file.Fault != EDownloadError.NoError) return;
        if (FileStreamNI.SeekTo(file.Handle, block.Offset, 0) >= 0 && FileStreamNI.WriteFile(file.Handle, block.Data!, block.Size) == block.Size) return;
        file.Fault = Fault("Write error for", meta);
        _pathFPtr[block.Record!] = file;
    }

    // Whoever fetches a file that is on its way already writes one of his own. What an earlier attempt has left there goes.
    OpenFile Open(DownloadMeta meta, int offset) {
        string place = meta.GetRemoteCachePath();
        var file = new OpenFile { Path = place };
        for (int i = 1; IsWritten(file.Path); i++) file.Path = $"{place}.{i}";
        try {
            if (offset > 0 && file.Path != place) File.Copy(place, file.Path, overwrite: true);
            // Where nothing is left, another download has had the file: the rest alone would be none.
            if (offset > 0 && !File.Exists(file.Path)) throw new FileNotFoundException("The beginning has gone");
            if ((file.Handle = FileStreamNI.OpenFile(file.Path, offset == 0 ? BeginAnew : GoOn)) == 0) file.Fault = Fault("GetPointByPath failed", meta);
        } catch (Exception e) when (e is IOException or UnauthorizedAccessException) {
            AssetLogger.ReleaseLogError($"[JobWriteFileThread] {meta.FileName} can't go on: {e.Message}");
            file.Fault = e is FileNotFoundException ? EDownloadError.FileMissing : FileFault.Of(e);
        }
        return file;
    }

    bool IsWritten(string path) => _pathFPtr.Values.Any(file => file.Path == path);

    static EDownloadError Fault(string what, DownloadMeta meta) {
        string why = FileStreamNI.GetLastError();
        var fault = FileFault.Of(why);
        if (fault == EDownloadError.InsufficientDisk) what = "Disk full error while writing";
        if (fault == EDownloadError.PermissionError) what = "Permission denied while writing";
        AssetLogger.ReleaseLogError($"[JobWriteFileThread] {what} {meta.FileName}: {why}");
        return fault;
    }

    void Complete(MemoryBlock block) {
        if (block.Meta is { } meta && _pathFPtr.Remove(block.Record!, out var file)) {
            block.Path = file.Path;
            // Some disks tell only now that they are full.
            if (file.Handle != 0 && FileStreamNI.CloseFile(file.Handle) != 0 && file.Fault == EDownloadError.NoError)
                file.Fault = Fault("Close error for", meta);
            if (file.Fault != EDownloadError.NoError && !meta.Error) meta.SetErrorType(file.Fault);
        } else block.KeepsRest |= block.Meta is { } other && IsWritten(other.GetRemoteCachePath());
        block.OnWriteComplete();
    }

    public override void RecycleToPool() => HObjectPool<JobWriteFileThread>.Push(this);

    struct OpenFile {
        public string Path;
        public nint Handle;
        public EDownloadError Fault;
    }
}
