namespace Client.Content;

/// <summary>A file that is read as it is.</summary>
public sealed class BytesFileMeta : StoredFileMeta {
    public override bool IsBundle => false;
    protected override string PackExtension => ".bytes";
}
