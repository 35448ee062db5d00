using Engine;
using Vexmoor.Base;

namespace Client.Content;

public enum FileDownloadState { Queued, Downloading, Cancelling }

/// <summary>A file that somebody has asked the running game for, and who waits for it.</summary>
public sealed partial class FileDownloadJobInfo : IPool, IDisposable, IRenewed {
    int _fileNameIndex, _refCount;

    /// <summary>The job that fetches it; -1 for none.</summary>
    public int JobGuid = -1;

    /// <summary>Of everybody who waits: name, size, and whether it failed.</summary>
    public Action<string, int, bool>? Callback;

    public FileDownloadState State;
    public bool IsHigh;

    /// <summary>Nobody waits for it.</summary>
    public bool IsBackground;

    /// <summary>Seconds since the start of the program; -1 before.</summary>
    public float StartDownloadTime = -1;

    /// <summary>Nobody waits any more, while its job runs.</summary>
    public bool IsCancelled;

    public string FileName { get => FileNameCache.GetFileName(_fileNameIndex) ?? ""; set => _fileNameIndex = FileNameCache.GetOrRegisterIndex(value); }

    /// <summary>How many wait.</summary>
    public int Refs => _refCount;
    public void AddRef() => _refCount++;
    public void RemoveRef() => _refCount = Math.Max(_refCount - 1, 0);

    public void StartDownload(int jobGuid) {
        if (State != FileDownloadState.Queued) return;
        (JobGuid, State, StartDownloadTime) = (jobGuid, FileDownloadState.Downloading, (float)Time.Real);
    }

    public partial void Renew();
    public void Revive() { }
    public void Dispose() => Renew();
}
