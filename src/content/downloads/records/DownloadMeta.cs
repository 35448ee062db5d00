namespace Client.Content;

/// <summary>A file on its way, or a piece of a large one: where it lies while it comes, where it goes, and what became of it.</summary>
public sealed partial class DownloadMeta : PatchMeta {
    /// <summary>-1 for a whole file, else the number of the piece.</summary>
    public int ChunkIndex = -1;

    string? _localPersistPath, _remoteCachePath;
    EDownloadError _error;

    public bool Error => _error != EDownloadError.NoError;
    public bool IsAbort => _error == EDownloadError.Abort;

    public EDownloadError GetErrorType() => _error;
    public void SetErrorType(EDownloadError error) => _error = error;

    /// <summary>In the patch folder.</summary>
    public string GetLocalPersistentPath() => _localPersistPath ??= RuntimeUtils.CombinationFullPatchPath(FileName);

    /// <summary>While it comes.</summary>
    public string GetRemoteCachePath() => _remoteCachePath ??= RuntimeUtils.CombinationFullDownloadPath(FileName);

    public bool CheckExistInRemoteCache() => File.Exists(GetRemoteCachePath());

    /// <summary>Begins with what the record of the file says.</summary>
    public void Init(PatchMeta meta) {
        Renew();
        Take(meta);
    }

    /// <summary>For files that are no part of a patch: where it goes, and where it lies while it comes.</summary>
    public void SetPlaces(string whole, string coming) => (_localPersistPath, _remoteCachePath) = (whole, coming);

    /// <summary>Makes the folders for both places. The job does so, since a disk may take its time.</summary>
    public void MakeDir() {
        Directory.CreateDirectory(Path.GetDirectoryName(GetLocalPersistentPath())!);
        Directory.CreateDirectory(Path.GetDirectoryName(GetRemoteCachePath())!);
    }

    /// <summary>Takes over all but the outcome. The paths come along, since every block that is written asks for them.</summary>
    public void Clone(DownloadMeta meta) {
        if (meta.FileNameIndex == 0) AssetLogger.ReleaseLog($"[Clone] hashcode: {meta.GetHashCode()}");
        Take(meta);
        (ChunkIndex, _localPersistPath, _remoteCachePath, _error) = (meta.ChunkIndex, meta._localPersistPath, meta._remoteCachePath, EDownloadError.NoError);
    }

    public override partial void Renew();
}
