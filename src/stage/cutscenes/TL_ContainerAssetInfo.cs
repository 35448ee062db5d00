namespace TL_Timeline;

/// <summary>An asset, and the number that its load is given back by.</summary>
public sealed class TL_ContainerAssetInfo<T>(long id, T asset) {
    public readonly T m_kContainerAsset = asset;
    public readonly long m_uId = id;
}
