/*
 * Compares and hashes by value all that instances must agree in to share one draw, and cuts it
 * down to the four fields that a whole range of draws shares.
 */
namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>What instances have in common that one draw can show.</summary>
public struct BatchInfoKey : IEquatable<BatchInfoKey> {
    public uint BatchMaterialID, BatchMeshID;
    public int SubMeshIndex;
    public CustomLightingMode LightingMode;
    public int ShadowCastingMode;
    public bool ReceiveShadows, FlipWinding;
    public byte Layer;
    public uint RenderingLayerMask;

    public readonly DrawRangeInfoKey GetDrawRangeInfoKey() =>
        new() { ShadowCastingMode = ShadowCastingMode, RenderingLayerMask = RenderingLayerMask, Layer = Layer, ReceiveShadows = ReceiveShadows };

    /// <summary>
    /// A field left out here would let instances that need different draws count as equal. What
    /// enters the hash must be compared here too, as equal keys need equal hashes.
    /// </summary>
    public readonly bool Equals(BatchInfoKey other) =>
        BatchMaterialID == other.BatchMaterialID && BatchMeshID == other.BatchMeshID && SubMeshIndex == other.SubMeshIndex
        && LightingMode == other.LightingMode && ShadowCastingMode == other.ShadowCastingMode && ReceiveShadows == other.ReceiveShadows
        && FlipWinding == other.FlipWinding && Layer == other.Layer && RenderingLayerMask == other.RenderingLayerMask;

    public override readonly bool Equals(object? obj) => obj is BatchInfoKey other && Equals(other);

    public override readonly int GetHashCode() {
        int hash = 6749 ^ (int)BatchMaterialID;
        // Multiplying before each field is mixed in makes its position count: submesh 1 in layer 0
        // differs from submesh 0 in layer 1.
        foreach (int part in (ReadOnlySpan<int>)[
            (int)BatchMeshID, SubMeshIndex, (int)LightingMode, ShadowCastingMode,
            ReceiveShadows ? 1 : 0, FlipWinding ? 1 : 0, Layer, (int)RenderingLayerMask,
        ])
            hash = unchecked(hash * 397) ^ part;
        return hash;
    }
}
