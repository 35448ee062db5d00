using System.Numerics;

namespace Vexmoor.CustomScene.Runtime.Grass;

/// <summary>A layer of grass for a view that looks what it sees of it.</summary>
public struct GrassCullingJobInput {
    public GrassBatchElement Layer;
    /// <summary>The place of the first grass of its piece.</summary>
    public int GrassDataOffset;
    /// <summary>The box of the mesh.</summary>
    public Vector3 GrassBoundsCenter, GrassBoundsExtent;
    /// <summary>Metres from the eye beyond which its shader draws none; 0 when it doesn't say.</summary>
    public float Far;
}
