namespace Vexmoor;

/// <summary>The published versions, as the network lists them; the newest is the last.</summary>
public sealed class VersionInfoTree {
    public VersionInfo[] versions = [];
}

/// <summary>A version, the one that it builds on, and the lists of its files.</summary>
public sealed class VersionInfo {
    public string version = "", lastVersion = "";
    public long size;
    public PatchInfo[] patch = [];
}

/// <summary>A list of files, which lies on the network under its checksum.</summary>
public sealed class PatchInfo {
    /// <summary>Its length stands in offset.</summary>
    public long len, offset;
    public string md5 = "", name = "";
}

/// <summary>A file, and where it lies in the package of a version.</summary>
public readonly record struct VersionData(string name, uint offset, uint len, string md5, string version, string dynamicResKey = "");
