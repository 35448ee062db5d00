/*
 * Names a bundle with its slot and load type; LoadGroupProperty carries one beside its priority.
 */
namespace ZkAsset;

/// <summary>A bundle in one slot of the manifest. The name alone says which bundle it is.</summary>
public struct AssetBundleInfo : IEquatable<AssetBundleInfo> {
    public string? abName;
    public string? slotKey;
    public LoadType loadType;

    /// <summary>
    /// With a null abName and slotKey "s" this is false, yet the value equals default, so == can't
    /// test for emptiness.
    /// </summary>
    public readonly bool IsEmpty => string.IsNullOrEmpty(abName) && string.IsNullOrEmpty(slotKey);

    public readonly string? GetBundleName() => abName;
    public readonly LoadType GetLoadType() => loadType;

    public static bool operator ==(AssetBundleInfo a, AssetBundleInfo b) => a.Equals(b);
    public static bool operator !=(AssetBundleInfo a, AssetBundleInfo b) => !a.Equals(b);

    public readonly bool Equals(AssetBundleInfo other) => string.Equals(abName, other.abName);
    public override readonly bool Equals(object? obj) => obj is AssetBundleInfo other && Equals(other);
    /// <summary>
    /// Must use only what Equals compares, or equal values would hash apart.
    /// </summary>
    public override readonly int GetHashCode() => abName?.GetHashCode() ?? 0;
}
