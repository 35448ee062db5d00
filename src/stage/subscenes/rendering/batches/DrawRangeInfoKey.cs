/*
 * Compares render settings by value, so that BatchManager finds the draw range of a batch in its
 * map. Equality and hash use the same five fields; a field added to one belongs in the other too.
 */
namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>The settings by which views choose what they draw.</summary>
public struct DrawRangeInfoKey : IEquatable<DrawRangeInfoKey> {
    public int ShadowCastingMode;
    public uint RenderingLayerMask;
    public byte Layer;
    public bool ReceiveShadows, StaticShadowCaster;

    public readonly bool Equals(DrawRangeInfoKey other) =>
        ShadowCastingMode == other.ShadowCastingMode && RenderingLayerMask == other.RenderingLayerMask && Layer == other.Layer
        && ReceiveShadows == other.ReceiveShadows && StaticShadowCaster == other.StaticShadowCaster;

    public override readonly bool Equals(object? obj) => obj is DrawRangeInfoKey other && Equals(other);

    /// <summary>
    /// Multiplying between the fields makes their order count, and the product may wrap around.
    /// </summary>
    public override readonly int GetHashCode() {
        int hash = 6749 ^ ShadowCastingMode;
        foreach (int part in (ReadOnlySpan<int>)[(int)RenderingLayerMask, Layer, ReceiveShadows ? 1 : 0, StaticShadowCaster ? 1 : 0])
            hash = unchecked(hash * 397) ^ part;
        return hash;
    }
}
