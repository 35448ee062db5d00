using System.Numerics;
using Engine;
using Vexmoor.TerrainColliderBake;

namespace Client.Stage;

/// <summary>The colliders that a streamed terrain has round the player.</summary>
[Stored]
public sealed partial class StreamingTerrainColliderConfig {
    public bool enable = true;
    public LayerMask terrainLayerMask;
    /// <summary>The number of that layer. The mask of one of the first five would be taken for the number of another one.</summary>
    internal int Layer {
        get {
            int bits = terrainLayerMask.Bits;
            int layer = BitOperations.TrailingZeroCount(bits), count = BitOperations.PopCount((uint)bits);
            if (count > 1) Log.Error($"The ground to touch needs one layer, not {count}: it goes on \"{Layers.Name(layer)}\"");
            return bits == 0 ? 0 : layer;
        }
    }

    public BakeMode bakeMode = BakeMode.GPU;
    public int patchSize = 5;
    /// <summary>In pixels of the height map.</summary>
    public int gridPixelSizeX = 17, gridPixelSizeZ = 17;
    /// <summary>Metres along x and z; at 0 there are no colliders.</summary>
    public Vector2 terrainSize;
    public float terrainHeight;
    /// <summary>Its corner in the world.</summary>
    public Vector3 terrainPositionOffset;
}
