namespace Client.Content;

public enum DownloadCheckType { Timeout, Stuck, Failed }

/// <summary>What somebody who watches over downloads is told.</summary>
public sealed class DownloadCheckResult {
    int _keyIndex;

    public DownloadCheckType Type;
    public string Message = "";

    /// <summary>The file.</summary>
    public string Key { set => _keyIndex = FileNameCache.GetOrRegisterIndex(value); }

    public override string ToString() => $"{Type} {FileNameCache.GetFileName(_keyIndex)}: {Message}";
}
