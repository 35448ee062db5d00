namespace Vexmoor.CustomScene.Runtime.Rendering;

/// <summary>A mesh renderer of a piece, in native memory that jobs read.</summary>
public struct MeshRendererProxy {
    public uint BatchMeshID;
    public int ShadowCastingMode;
    public uint RenderingLayerMask;
    public Matrix3x4 ObjectToWorld, WorldToObject;
    public MeshRendererLightingInfo LightingData;
    /// <summary>Its part of the piece's draw infos.</summary>
    public int DrawInfoOffset, DrawInfoCount;
    public CustomLightingMode LightingMode;
    public bool ReceiveShadows;
    public byte Layer;
    /// <summary>Its bit among those that say what a view sees.</summary>
    public int VisibleIndex;
    public MeshRendererProxyState State;
}
