namespace Tq5.Security;

/// <summary>What a layer check does to the world. Whatever is left empty is done the usual way.</summary>
public sealed class PatchLayerCheckOptions {
    public Func<string, List<TreeEntry>>? Walk;
    public Func<string, IReadOnlyCollection<string>, List<TreeEntry>>? Confirm;
    public Func<string, bool>? Exists;

    /// <summary>Gets the path and the most bytes that it may have.</summary>
    public Func<string, long, byte[]>? ReadFile;

    /// <summary>Milliseconds.</summary>
    public Action<int>? Sleep;
    public Action<string>? Log;

    /// <summary>A listed file that may not be absent. Usually every one may: it comes when it is needed, or is the shipped one.</summary>
    public Func<PatchManifestMember, bool>? MustExist;
}
