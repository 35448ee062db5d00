using System.Diagnostics;
using Vexmoor;

namespace Client.Content;

/// <summary>A range of a package on the delivery network.</summary>
public struct RemoteMeta {
    int _fileNameIndex, _savePathIndex;

    public DateTime? time;

    /// <summary>0 means up to the end.</summary>
    public long size;

    public long offset;
    public uint patchVerison;
    public Stopwatch? sw;

    /// <summary>Whose file it is, when it doesn't come from the servers of the patches.</summary>
    public IFileServer? server;

    public string? filename { readonly get => FileNameCache.GetFileName(_fileNameIndex); set => _fileNameIndex = FileNameCache.GetOrRegisterIndex(value); }
    public string? savePath { set => _savePathIndex = FileNameCache.GetOrRegisterIndex(value); }

    public readonly string GetFileName() => filename ?? "";

    public string GetSavePath() {
        if (_savePathIndex == 0) savePath = Path.Combine(AppConst.RemotePath, GetFileName());
        return FileNameCache.GetFileName(_savePathIndex)!;
    }

    /// <summary>On the server in use. Packages of this patch begin with "p", those of the release with "r"; others have no address.</summary>
    public readonly string GetDownLoadUrl() {
        if (server != null) return server.GetDownLoadUrl();
        string name = GetFileName();
        bool isPatch = name.StartsWith("p-", StringComparison.Ordinal) || name.StartsWith("po-", StringComparison.Ordinal);
        if (!isPatch && !name.StartsWith("r-", StringComparison.Ordinal) && !name.StartsWith("ro-", StringComparison.Ordinal)) return "";
        return CdnUrlManager.Instance.GetRemotePatchMetaUrl(name, GameVersionProxy.RemoteGameVersion, isPatch ? GameVersionProxy.RemotePatchVersion : 0);
    }

    /// <summary>The server of this address has failed; the next attempt asks another.</summary>
    public readonly void LeaveServer(string url) { if (server != null) server.Leave(url); else CdnUrlManager.Instance.SwitchToNextCdn(url); }

    public override readonly string ToString() => "|" + time;
}
