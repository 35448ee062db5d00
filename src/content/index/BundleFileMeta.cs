/*
 * Fills in the bundle-specific parts of a stored record: pack extension and variant suffix.
 */
namespace Client.Content;

/// <summary>An asset in a bundle.</summary>
public sealed class BundleFileMeta : StoredFileMeta {
    public override bool IsBundle => true;
    protected override string PackExtension => ".bundle";
    /// <summary>
    /// Null means no variant name, so not even the dot is added.
    /// </summary>
    protected override string Variant => RuntimeUtils.GetVariantNameById(DynamicResId) is { } name ? "." + name : "";
}
