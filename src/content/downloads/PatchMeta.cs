namespace Client.Content;

/// <summary>A file that the delivery network has, and where its bytes lie there.</summary>
public sealed class PatchMeta {
    public string FileName = "", PackageName = "";
    public uint FileSize, Version, PatchVersion, Offset;
    public ushort DynamicId;
}

/// <summary>What package sizes are summed up from.</summary>
public readonly record struct PatchMetaSummary(string FileName, ushort DynamicId, uint FileSize);
