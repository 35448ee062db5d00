namespace Client.Content;

/// <summary>A record that still lies in its file: what is asked for is read there. It lives as long as that file is open.</summary>
public readonly struct PatchMetaSummary(int offset, PatchMetaContainer? container) {
    readonly PatchMetaContainer? _container = container;

    /// <summary>Of the record within the file.</summary>
    public readonly int Offset = offset;

    public PatchMetaContainer? Container => _container;
    public string FileName => _container?.ReadFileNameAt(Offset) ?? "";
    public uint FileSize => _container?.ReadFileSizeAt(Offset) ?? 0;
    public ushort DynamicId => _container?.ReadDynamicIdAt(Offset) ?? 0;

    /// <summary>Size and checksum are equal.</summary>
    public bool IsSame(PatchMetaSummary other) =>
        _container != null && other._container != null && _container.CompareChecksumBytes(Offset, other._container, other.Offset);
}
